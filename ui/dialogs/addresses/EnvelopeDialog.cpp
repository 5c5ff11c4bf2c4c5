// The dialog "Enveloppes": one is printed, added to the document, or made a document of its own. When the selection
// lies on envelopes that the document has already, these can be printed as they are.
#include "commands/CommandTable.h"
#include "document/layout/FieldResults.h"
#include "document/model/StateFlags.h"
#include "editing/fields/FieldUpdate.h"
#include "editing/pages/Envelopes.h"
#include "formats/addresses/Addressee.h"
#include "formats/addresses/EnvelopeStyles.h"
#include "formats/paste/Copy.h"
#include "foundation/core/ValueScope.h"
#include "foundation/managers/Colors.h"
#include "foundation/settings/ToolOptions.h"
#include "foundation/text/Text.h"
#include "foundation/text/Units.h"
#include "platform/Look.h"
#include "platform/Nls.h"
#include "ui/FileCommandIds.h"
#include "ui/HelpTopics.h"
#include "ui/dialogs/Dialogs.h"
#include "ui/dialogs/addresses/AddressDialogs.h"
#include "ui/dialogs/formatting/FormatFields.h"
#include "ui/dialogs/printing/PrinterChoice.h"
#include "ui/dialogs/references/ReferenceDialogs.h"
#include "ui/framework/controls/Tabs.h"

namespace {

// Runs the envelope dialog from the first proposal to the output. RunEnvelopeDialog takes the
// addresses of a selected envelope or proposes one, then opens a form that writes size and places
// straight into the global EnvelopeOptions. Its two samples paint from these options and from the
// fields, so Update only has to invalidate them. Any result but OK puts the options back, except
// for what the address book and CSV dialogs have saved. After OK, Use and PrintsSelected decide
// between adding an envelope to a document, printing a lone one and printing pages that exist
// already. Lengths are in twips, 1440 to the inch.
constexpr int32_t LeastSize = 1440, MostSize = 31680, Whole = 10000;

// Where an address begins, in ten-thousandths of a side of the envelope.
struct TPlace {
  // Share is the option that holds the fraction, Side the one it is a fraction of. A share of 4000
  // on a width of 12000 twips stands for 4800 twips. Least and Most limit the share, not the
  // length.
  int32_t TEnvelopeOptions::*Share, TEnvelopeOptions::*Side;
  int32_t Least, Most;
};
// The order is that of places_: MakeFormatPage puts fields 0 and 1 under the recipient, 2 and 3
// under the sender.
constexpr TPlace Places[] = {
    {&TEnvelopeOptions::DA_Left, &TEnvelopeOptions::Width, 0, 8000},
    {&TEnvelopeOptions::DA_Top, &TEnvelopeOptions::Height, 4000, 8000},
    {&TEnvelopeOptions::RA_Left, &TEnvelopeOptions::Width, 0, 8000},
    {&TEnvelopeOptions::RA_Top, &TEnvelopeOptions::Height, 0, 2000},
};

// Keeps no document between paints: each one has Write fill a new TDoc, so a call to Invalidate is
// enough to show a change. Write must be set before the first paint, since calling an empty
// std::function throws.
class TEnvelopeSample : public TCustomControl {
 public:
  using TCustomControl::TCustomControl;
  std::function<void(TDoc& doc)> Write;

 protected:
  void Paint() override {
    const RECT client = GetClientRect();
    Canvas.FillRectWithColor(static_cast<TColor>(Look().Window), client);
    TDoc doc;
    Write(doc);
    const int32_t width = EnvelopeOptions.Width, height = EnvelopeOptions.Height;
    // The smaller scale lets the whole paper fit. In a client area of 300 by 200 pixels, an
    // envelope of 12000 by 6000 twips allows 36 dots per inch across and 48 down, so 36 is taken.
    // The lower limit of 1 covers a control without any size.
    doc.DpiX = doc.DpiY = std::max<int32_t>(1, std::min(client.right * 1440 / width, client.bottom * 1440 / height));
    // The zoom is a percentage of the screen's resolution: 36 dots per inch on a screen of 96 give
    // 37.
    doc.Zoom = std::max(1, doc.DpiX * 100 / ScreenPixelsPerInch);
    RECT paper{0, 0, doc.TwipsToPixelsX(width), doc.TwipsToPixelsY(height)};
    OffsetRect(&paper, (client.right - paper.right) / 2, (client.bottom - paper.bottom) / 2);
    const HDC dc = Canvas.GetHandle();
    const COLORREF white = ColorManager->ActivePalette()[crPaper];
    FillRoundRect(dc, paper, Look().Radius, white, Look().Border);
    // The clipping holds for the page only and keeps its contents off the border; the small frame
    // drawn afterwards is not bound by it.
    const int saved = SaveDC(dc);
    IntersectClipRect(dc, paper.left + Look().Radius, paper.top + Look().Line, paper.right - Look().Radius,
                      paper.bottom - Look().Line);
    doc.ArrangePages();
    doc.PaintPage(0, dc, paper.left, paper.top);
    RestoreDC(dc, saved);
    // The frame in the upper right corner is measured by the height of the paper: 120 pixels give
    // an inset of 7, a height of 20 and a width of 16.
    const int inset = (paper.bottom - paper.top) / 16, side = (paper.bottom - paper.top) / 6;
    FillRoundRect(
        dc, {paper.right - inset - side * 4 / 5, paper.top + inset, paper.right - inset, paper.top + inset + side}, 0,
        white, Look().Border);
  }
};

enum TEnvelopeUse { euPrint, euAdd, euNewDocument };

class TEnvelopeForm : public TQuestionForm {
 public:
  TEnvelopeForm(TDoc* doc, const TEnvelope& envelope, int selectedPages);
  TEnvelope GetEnvelope() const;
  bool PrintsSelected() const { return asTheyAre_->GetChecked(); }
  void Remember() const;

  // A plain OK prints; the two other buttons change this through Finish.
  TEnvelopeUse Use = euPrint;
  // The form's own set of styles, used by the samples and the final envelope alike, so that a font
  // chosen in ChooseFont shows in both.
  TStyleList Sheet = LoadEnvelopeStyles();
  TPrinterChoice Printer{*this};

 private:
  TLayout MakeAddressPage();
  TLayout MakeFormatPage();
  void ChooseAddress(TMemo& field, TAddressChoice choice);
  void ChooseFont(int styleId);
  void Finish(TEnvelopeUse use);
  void PaperChosen();
  void SizeChanged();
  void ShowPlaces();
  void Update();

  TMemo *address_, *sender_;
  TCheckBox *withSender_, *asTheyAre_;
  TChoiceBox* paper_;
  TLengthEdit *width_, *height_;
  std::array<TLengthEdit*, std::size(Places)> places_;
  TButton *add_, *newDocument_;
  std::array<TEnvelopeSample*, 2> samples_;  // beside the addresses, and beside the format
  const bool hasDocument_;
  // While this is set, SizeChanged and the handlers of the places return at once, so values
  // written by the code are not taken for input.
  bool showing_ = false;  // the fields are being filled
};

// Takes the number of pages that the selected envelopes cover, 0 when there are none. Handlers are
// attached and SizeChanged is called only once all controls exist, because Update touches nearly
// all of them.
TEnvelopeForm::TEnvelopeForm(TDoc* doc, const TEnvelope& envelope, int selectedPages)
    : TQuestionForm("Enveloppes"), hasDocument_(doc) {
  HelpContext = htEnvelopes;
  address_ = NewLinesField(this, envelope.Address, 330, 100);
  sender_ =
      NewLinesField(this, envelope.ReturnAddress.empty() ? EnvelopeOptions.RetAddr : envelope.ReturnAddress, 330, 80);
  // For an envelope read from the document, the box follows whether that one has a sender;
  // otherwise the remembered choice counts.
  withSender_ =
      AddCheck("E&xpéditeur :", selectedPages ? !envelope.ReturnAddress.empty() : EnvelopeOptions.ShowReturnAddress);
  asTheyAre_ = AddCheck(
      selectedPages > 1 ? "Imprimer les " + std::to_string(selectedPages) + " enveloppes du document telles &quelles"
                        : "Imprimer l'enveloppe du document telle &quelle",
      selectedPages > 0);
  for (TEnvelopeSample*& sample : samples_) {
    sample = new TEnvelopeSample(this);
    sample->SetSize(ScaleDialogUnit(220), ScaleDialogUnit(170));
    // The fields are read at each paint, not when the sample is made.
    sample->Write = [this](TDoc& lone) { MakeLoneEnvelope(lone, GetEnvelope(), Sheet); };
  }
  add_ = AddButton("A&jouter au document", [this] { Finish(euAdd); });
  newDocument_ = AddButton("Nou&veau document", [this] { Finish(euNewDocument); });
  std::vector<TLayout> rows{
      InPages(new TPageControl(this), {{"Adresses", InRow({MakeAddressPage(), TLayout(samples_[0]).Growing()})},
                                       {"Format", InRow({MakeFormatPage(), TLayout(samples_[1]).Growing()})},
                                       {"Impression", InColumn({Printer.GetLayout()})}})};
  // Without selected envelopes the box is unticked and left out of the layout, so PrintsSelected
  // stays false.
  if (selectedPages > 0) rows.push_back(asTheyAre_);
  DlgButtons->AtLeft = {add_, newDocument_};
  DlgButtons->OkCaption = "&Imprimer";
  Arrange(InColumn(std::move(rows)));

  address_->OnChange = sender_->OnChange = asTheyAre_->OnClick = [this](TComponent*) { Update(); };
  EnterWhenChosen(withSender_, sender_, [this] { Update(); });
  // Also fills the places and runs Update, which gives the controls their first state.
  SizeChanged();
  // With selected envelopes the address field starts disabled, so the print button gets the focus
  // instead.
  SetActiveControl(selectedPages > 0 ? static_cast<TWinControl*>(DlgButtons->Row[dbOk]) : address_);
}

TLayout TEnvelopeForm::MakeAddressPage() {
  return InColumn({Label("&Destinataire :"), address_,
                   InRow({AddButton("&Carnet d'adresses...", [this] { ChooseAddress(*address_, acRecipient); }),
                          AddButton("&Police...", [this] { ChooseFont(siEnvelopeAddress); })}),
                   withSender_, sender_,
                   InRow({AddButton("C&arnet d'adresses...", [this] { ChooseAddress(*sender_, acSender); }),
                          AddButton("P&olice...", [this] { ChooseFont(siEnvelopeReturn); })})});
}

TLayout TEnvelopeForm::MakeFormatPage() {
  paper_ = new TChoiceBox(this, {}, Unset);
  paper_->SetWidth(ScaleDialogUnit(240));
  // Each item carries its paper index, which PaperChosen uses to look up PaperSizes. CustomPaper
  // ends the list and stands for a size typed by hand.
  for (int i = EnvelopesStart; i <= CustomPaper; i++) paper_->Items.AddObject(GetPaperSizeName(i, true), i);
  paper_->OnChange = [this](TComponent*) { PaperChosen(); };
  width_ = new TLengthEdit(this, EnvelopeOptions.Width, LeastSize, MostSize);
  height_ = new TLengthEdit(this, EnvelopeOptions.Height, LeastSize, MostSize);
  width_->OnValChange = height_->OnValChange = [this](TComponent*) { SizeChanged(); };
  for (size_t i = 0; i < places_.size(); i++) {
    places_[i] = new TLengthEdit(this, 0, 0, MostSize);
    places_[i]->OnValChange = [this, i](TComponent*) {
      // Values set by ShowPlaces must not come back here, or rounding could shift the stored
      // share.
      if (showing_ || places_[i]->IsUndefined()) return;
      // 3000 twips on a side of 12000 become a share of 2500. The clamp then holds for the stored
      // share, even if the field shows a length outside its limits.
      const int32_t share = MulDiv(places_[i]->GetTwips(), Whole, EnvelopeOptions.*Places[i].Side);
      EnvelopeOptions.*Places[i].Share = std::clamp(share, Places[i].Least, Places[i].Most);
      Update();
    };
  }
  return InColumn(
      {InGroup("Taille", InColumn({InRow({Label("&Format :"), TLayout(paper_).Widening()}),
                                   InRow({Label("&Largeur :"), width_, Label("&Hauteur :"), height_})})),
       InGroup("Adresse du destinataire", InRow({Label("À &gauche :"), places_[0], Label("En ha&ut :"), places_[1]})),
       InGroup("Adresse de l'expéditeur", InRow({Label("À gau&che :"), places_[2], Label("En hau&t :"), places_[3]}))});
}

// Puts one address from a book into the field given. chosen may be read only after the dialog has
// returned true, which is why both calls are tested first.
void TEnvelopeForm::ChooseAddress(TMemo& field, TAddressChoice choice) {
  TAddresses chosen;
  if (!EnsureAddressBooks() || !ExecuteEditAddressBookDialog({}, chosen, choice)) return;
  field.SetTextW(chosen[0]);
  if (choice == acSender) withSender_->SetChecked(true);
  // The book buttons work even while the fields are disabled for printing as they are. An address
  // chosen then is meant to be used, so that mode is switched off.
  asTheyAre_->SetChecked(false);
  Update();
}

void TEnvelopeForm::ChooseFont(int styleId) {
  TDoc doc;
  // A lone envelope serves as the document that EditCharFormat needs, since the form may have been
  // opened without one.
  MakeLoneEnvelope(doc, GetEnvelope(), Sheet);
  TStyle& style = *Sheet[Sheet.IndexOfId(styleId)];
  TCharFormat format;
  style.ResolveFormat(&format, nullptr);
  if (!EditCharFormat(doc, format)) return;
  // The resolved format has a language too; it is unset again so that the style does not impose
  // one.
  format[cpLanguage] = Unset;
  style.CharFormat = format;
  StoreEnvelopeStyles(Sheet);
  Update();
}

// Adding and making a new document go through the click on OK, and so through the same checks. Use
// is set before it, because the click may close the form. If the form stays open, Use returns to
// euPrint; otherwise a later click on the print button would still add an envelope.
void TEnvelopeForm::Finish(TEnvelopeUse use) {
  Use = use;
  DlgButtons->Row[dbOk]->Click();
  if (ModalResult != mrOk) Use = euPrint;
}

void TEnvelopeForm::PaperChosen() {
  const auto index = static_cast<size_t>(paper_->GetSelectedObject());
  // A custom size has no entry to copy, so the present lengths stay.
  if (index == CustomPaper) return;
  {
    // Without the guard, setting the width would run SizeChanged with the new width and the old
    // height. The scope ends before the call below, which would otherwise return at once.
    const TValueScope showing(showing_, true);
    // The longer side becomes the width: a paper listed as 6000 by 12000 gives an envelope 12000
    // wide and 6000 high.
    width_->SetTwips(std::max(PaperSizes[index].Width, PaperSizes[index].Height));
    height_->SetTwips(std::min(PaperSizes[index].Width, PaperSizes[index].Height));
  }
  SizeChanged();
}

void TEnvelopeForm::SizeChanged() {
  if (showing_) return;
  // The clamp also keeps the options above zero, which the sample and the shares need as they
  // divide by them.
  EnvelopeOptions.Width = std::clamp(width_->GetTwips(), LeastSize, MostSize);
  EnvelopeOptions.Height = std::clamp(height_->GetTwips(), LeastSize, MostSize);
  const int paper = FindPaperSizeFrom13(EnvelopeOptions.Width, EnvelopeOptions.Height);
  // A negative index means that no listed paper has these measures.
  paper_->SelectObject(paper < 0 ? CustomPaper : paper);
  ShowPlaces();
  Update();
}

// They keep their shares of another size.
void TEnvelopeForm::ShowPlaces() {
  const TValueScope showing(showing_, true);
  for (size_t i = 0; i < places_.size(); i++) {
    // The reverse of what the handlers of the places compute: a share of 4000 on a height of 6000
    // gives 2400 twips.
    const auto length = [&](int32_t share) { return MulDiv(share, EnvelopeOptions.*Places[i].Side, Whole); };
    // The limits move with the size. For the recipient's top, a height of 6000 allows 2400 to 4800
    // twips, converted here to the unit of the field.
    places_[i]->Min = TwipsToMeasureUnits(length(Places[i].Least));
    places_[i]->Max = TwipsToMeasureUnits(length(Places[i].Most));
    places_[i]->SetTwips(length(EnvelopeOptions.*Places[i].Share));
  }
}

// Brings buttons and fields in line with the present input and has the samples repainted. Printing
// as they are needs no address, while the three other uses do; adding also needs an open document,
// and a new one needs a host that can make it.
void TEnvelopeForm::Update() {
  const bool own = !PrintsSelected(), addressed = own && !CleanAddress(address_->GetTextW()).empty();
  address_->SetEnabled(own);
  withSender_->SetEnabled(own);
  sender_->SetEnabled(own && withSender_->GetChecked());
  add_->SetEnabled(addressed && hasDocument_);
  newDocument_->SetEnabled(addressed && CommandHost.NewDocument);
  DlgButtons->Row[dbOk]->SetEnabled(addressed || !own);
  for (TEnvelopeSample* sample : samples_) sample->Invalidate();
}

TEnvelope TEnvelopeForm::GetEnvelope() const {
  // The sender's text stays in its field when the box is unticked; only the envelope goes without
  // it. Remember can therefore still save it.
  return {address_->GetTextW(), withSender_->GetChecked() ? sender_->GetTextW() : u""};
}

void TEnvelopeForm::Remember() const {
  EnvelopeOptions.LastAddr = CleanAddress(address_->GetTextW());
  EnvelopeOptions.RetAddr = CleanAddress(sender_->GetTextW());
  EnvelopeOptions.ShowReturnAddress = withSender_->GetChecked();
}

// The first and the last page, from 0.
std::pair<int, int> GetSelectedPages(TDoc& doc) {
  // The flags are declared first and so restored last: painting stays locked while the view mode
  // changes back.
  const TFlagScope quiet(doc, {sfDeferWindowUpdate, sfPaintLocked});
  const TTemporaryViewMode layout(doc, vmPageLayout);
  doc.PaginateAll();
  const TFragment range = doc.Selection.GetBounds();
  // Counting begins at the start of the section in which the selection begins, so that an envelope
  // selected only in its middle is printed from its first page.
  return {FindPageOf(doc, {doc.GetSection(range.Start.Par)->FirstPar, 0}), FindPageOf(doc, range.End)};
}

// An address that is selected in the letter, or stands at its head. The last one is proposed where nothing is written.
std::u16string ProposeAddress(TDoc* doc) {
  constexpr int MostLines = 10;
  // The difference must be below 10, so at most ten paragraphs count: 3 to 12 pass, 3 to 13 do
  // not. A longer selection is not even copied.
  const bool fits =
      doc && doc->HasSingleSelection() && doc->Selection[0].End.Par - doc->Selection[0].Start.Par < MostLines;
  const std::u16string selected = fits ? CleanAddress(CopySelectionAsText(*doc)) : u"";
  if (!selected.empty()) return selected;
  // A document counts as written when it has more than one paragraph, or when its only one is
  // longer than 1.
  const bool written = doc && (doc->GetStoryEnd(stMainText) > 0 || doc->GetParLength(0) > 1);
  return written ? FindAddressee(*doc, doc->Caret, CleanAddress(EnvelopeOptions.RetAddr)) : EnvelopeOptions.LastAddr;
}

void RunEnvelopeDialog(const TCommandCall& call) {
  TDoc* doc = call.Target;
  const auto selected = doc && doc->HasSelection() ? ReadEnvelope(*doc, doc->Selection[0].Start.Par) : std::nullopt;
  // The pair 0 and -1 makes the page count below come out as 0.
  const std::pair pages = selected ? GetSelectedPages(*doc) : std::pair(0, -1);
  TEnvelopeOptions before = EnvelopeOptions;  // the form works on the real ones, which the sample follows
  TEnvelopeForm form(doc, selected.value_or(TEnvelope{ProposeAddress(doc)}), pages.second - pages.first + 1);
  if (form.ShowModal() != mrOk) {
    // These three belong to dialogs opened from this one, which save at once; restoring them would
    // undo finished work there.
    before.LastAddrBook = EnvelopeOptions.LastAddrBook;
    before.CSVNames = EnvelopeOptions.CSVNames;
    before.CSVTemplate = EnvelopeOptions.CSVTemplate;
    EnvelopeOptions = before;
    return;
  }
  // When pages are printed as they are, the fields hold the addresses of the selected envelope,
  // which should not replace the remembered ones.
  if (!form.PrintsSelected()) form.Remember();
  if (form.Use == euNewDocument) doc = CommandHost.NewDocument(-1, {});
  if (form.Use != euPrint) {
    // The new document may be null, in which case nothing is made.
    if (doc) MakeEnvelope(*doc, form.GetEnvelope(), form.Sheet, true);
    return;
  }
  TPrintSetup setup{.Title = u"Enveloppe"};
  form.Printer.Accept(setup);
  // Declared outside the branches because the reference used for printing may point to it until
  // the end.
  TDoc lone;
  if (form.PrintsSelected())
    setup.Pages.push_back(pages);
  else
    MakeLoneEnvelope(lone, form.GetEnvelope(), form.Sheet);
  // doc cannot be null in the first case: PrintsSelected needs selected pages, and these come from
  // an open document.
  TDoc& printed = form.PrintsSelected() ? *doc : lone;
  PrintWithDate(printed, [&] { return PrintDocument(printed, setup); });
}

}  // namespace

void AddEnvelopeCommands() {
  static const TCommand commands[] = {{{cmEnvelopes}, Always, RunEnvelopeDialog}};
  AddCommands(commands);
}
