/*
 * Lists the installed printers, shows the state of the chosen one and puts the choice into the
 * print setup. The constructor fills the list and picks the printer used last; after that each
 * change of the list goes through ShowPrinter, which also sets the properties button and the file
 * box. Edits stay in the object until Accept, which copies them to the two variables shared by
 * later dialogs. A cancelled dialog therefore leaves those as they were.
 */
#include "ui/dialogs/printing/PrinterChoice.h"

#include <span>

#include "foundation/graphics/ScreenMeasures.h"
#include "ui/HelpTopics.h"

namespace {

std::u16string lastPrinter;
TPrinterChoice::TWishes lastWishes;

}  // namespace

// Never none: there is always the one that writes a file.
std::vector<TPrinterChoice::TPrinter> TPrinterChoice::ListPrinters() {
  constexpr DWORD Kinds = PRINTER_ENUM_LOCAL | PRINTER_ENUM_CONNECTIONS;
  DWORD needed = 0, count = 0;
  // The first call has no room for results and just reports how many bytes are needed.
  EnumPrintersW(Kinds, nullptr, 2, nullptr, 0, &needed, &count);
  // The division rounds down and the 1 makes up for it, so the buffer is large enough and never
  // empty. With 136 bytes per entry, 1000 needed bytes give 7 + 1 entries, or 1088 bytes.
  std::vector<PRINTER_INFO_2W> buffer(needed / sizeof(PRINTER_INFO_2W) + 1);
  if (!EnumPrintersW(Kinds, nullptr, 2, reinterpret_cast<BYTE*>(buffer.data()),
                     static_cast<DWORD>(buffer.size() * sizeof(PRINTER_INFO_2W)), &needed, &count)) {
    return {{PdfFilePrinter}};
  }
  std::vector<TPrinter> printers;
  // The buffer also holds the texts the entries point to, so just the first count elements are
  // entries. The texts are copied into TPrinter before the buffer goes away.
  for (const PRINTER_INFO_2W& info : std::span(buffer).first(count)) {
    printers.push_back({info.pPrinterName, info.pDriverName, info.pLocation, info.pComment, info.Status});
  }
  return printers;
}

TPrinterChoice::TPrinterChoice(TQuestionForm& form)
    : form_(form),
      printers_(ListPrinters()),
      wishes_(lastWishes),
      list_(new TComboBox(&form)),
      properties_(new TButton(&form)),
      toFile_(form.AddCheck("Imprimer dans un fic&hier")) {
  list_->SetStyle(csDropDownList);
  list_->SetWidth(ScaleDialogUnit(280));
  for (const TPrinter& printer : printers_) list_->Items.AddW(printer.Name);
  auto first = std::ranges::find(printers_, lastPrinter, &TPrinter::Name);
  // Reached the first time, or when the printer used last is no longer installed.
  if (first == printers_.end())  // the usual one leads the list, that of PDF files ends it
    first = std::ranges::find_if(printers_, [](const TPrinter& each) { return each.Name != PdfFilePrinter; });
  list_->SetItemIndex(first == printers_.end() ? 0 : static_cast<int>(first - printers_.begin()));
  list_->OnChange = [this](TComponent*) { ShowPrinter(); };
  properties_->SetCaption("P&ropriétés...");
  properties_->OnClick = [this](TComponent*) { EditProperties(); };
  for (TNonDlgLabel*& fact : facts_) {
    fact = new TNonDlgLabel(&form);
    fact->SetCaption("-");  // one line high
    fact->SetAutoSize(false);
    fact->SetWidth(list_->GetWidth());
  }
  ShowPrinter();
}

TLayout TPrinterChoice::GetLayout() {
  const auto none = [this] { return form_.Label(""); };
  return form_.InGroup("Imprimante", InGrid(3, {form_.Label("&Nom :"), TLayout(list_).Growing(), properties_,  //
                                                form_.Label("État :"), facts_[0], none(),                      //
                                                form_.Label("Type :"), facts_[1], none(),                      //
                                                form_.Label("Où :"), facts_[2], none(),                        //
                                                form_.Label("Commentaire :"), facts_[3], toFile_}));
}

bool TPrinterChoice::Can(WORD capability) const {
  // The PDF printer is ruled out before its driver is asked. The call returns -1 on failure, so
  // anything not above 0 counts as no.
  return Chosen().Name != PdfFilePrinter &&
         DeviceCapabilitiesW(Chosen().Name.c_str(), nullptr, capability, nullptr, nullptr) > 0;
}

void TPrinterChoice::ShowPrinter() {
  const TPrinter& printer = Chosen();
  // The error bit is tested first, since it can be set along with others; any other status counts
  // as printing.
  facts_[0]->SetCaption(printer.Status & PRINTER_STATUS_ERROR ? "Arrêtée"
                        : printer.Status                      ? "Impression en cours"
                                                              : "Prête");
  facts_[1]->SetTextW(printer.Type);
  facts_[2]->SetTextW(printer.Location);
  facts_[3]->SetTextW(printer.Comment);
  // The properties offer nothing but black and white, which is pointless without colour.
  properties_->SetEnabled(Can(DC_COLORDEVICE));
  // For the PDF printer the box is ticked and locked. Choosing another printer unticks it, even if
  // the user had ticked it before.
  toFile_->SetChecked(printer.Name == PdfFilePrinter);
  toFile_->SetEnabled(printer.Name != PdfFilePrinter);
}

void TPrinterChoice::EditProperties() {
  TQuestionForm form("Propriétés de l'imprimante");
  form.HelpContext = htPrint;
  TCheckBox* monochrome = form.AddCheck("Imprimer en &noir et blanc", wishes_.Monochrome);
  form.Arrange(InColumn({monochrome}));
  if (form.ShowModal() == mrOk) wishes_ = {monochrome->GetChecked()};
}

void TPrinterChoice::Accept(TPrintSetup& setup) {
  // The printer in the list is remembered even when the file box sends this job to the PDF
  // printer.
  lastPrinter = Chosen().Name;
  lastWishes = wishes_;
  setup.Printer = toFile_->GetChecked() ? PdfFilePrinter : Chosen().Name;
  if (WritesFile() || !wishes_.Monochrome) return;
  // The driver heeds dmColor only when its bit is set in dmFields.
  setup.Mode.dmFields |= DM_COLOR;
  setup.Mode.dmColor = DMCOLOR_MONOCHROME;
}
