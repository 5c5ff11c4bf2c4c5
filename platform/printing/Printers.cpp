/*
 * Offers the system's print queues, and a printer that writes PDF files, through the printing
 * calls of Windows. Printer::All lists them and Printer::Find turns a name into one; OpenPrinterW
 * keeps the found printer in a handle. Settings travel as a DEVMODE: Defaults fills one, Merged
 * lays the caller's wishes over it as far as the printer can follow, and SheetFor reads the sheet
 * from the result. Paper is measured in tenths of a millimetre there, but in thousandths in the
 * forms that AddFormW stores for Merged.
 */
#include "platform/printing/Printers.h"

#include <QPageSize>
#include <cmath>
#include <cstring>
#include <map>

#include "platform/printing/Queues.h"
#include "platform/printing/Spooler.h"

namespace {

std::map<std::u16string, SIZE, std::less<>>& AddedForms() {
  static std::map<std::u16string, SIZE, std::less<>> forms;  // 0.001 mm
  return forms;
}

SIZE Tenths(const QPageSize& size) {
  QSizeF millimetres = size.size(QPageSize::Millimeter);
  return {static_cast<LONG>(std::lround(millimetres.width() * 10)),
          static_cast<LONG>(std::lround(millimetres.height() * 10))};
}

std::u16string Wide(const std::string& text) { return QString::fromStdString(text).toStdU16String(); }

// Sizes that are nearly those of a usual paper are taken for it.
QPageSize PaperOf(QSizeF millimetres) {
  return QPageSize(millimetres, QPageSize::Millimeter, {}, QPageSize::FuzzyMatch);
}

Printer MakeReal(std::shared_ptr<const PrintQueue> queue) {
  return {Wide(queue->Name()), Wide(queue->Description()), Wide(queue->Location()),
          Printer::Real,       queue->IsDefault(),         queue};
}

template <size_t size>
void CopyName(WCHAR (&to)[size], std::u16string_view from) {
  // The last place is kept for the zero: an array of 32 takes 31 units of the name.
  size_t length = std::min(from.size(), size - 1);
  std::copy_n(from.data(), length, to);
  std::fill(to + length, to + size, WCHAR{0});
}

std::u16string_view NameIn(const WCHAR (&text)[32]) {
  // A name that fills all 32 places has no zero; the search then stops at the end of the array.
  return {text, static_cast<size_t>(std::find(text, text + 32, WCHAR{0}) - text)};
}

// A caller's buffer: records first, the texts that they point to behind them.
class RecordBuffer {
 public:
  // Starts behind the records, whose number must thus be known beforehand. Without a buffer the
  // size is 0, so that nothing is written and only the need is counted.
  RecordBuffer(BYTE* buffer, size_t size, size_t records) : buffer_(buffer), size_(buffer ? size : 0), used_(records) {}
  void* Add(const void* bytes, size_t count) {
    // Rounds up to a multiple of 8, 13 to 16, so that a DEVMODE is as well aligned here as a text.
    size_t at = (used_ + 7) & ~size_t{7};
    // Grows even when there is no room, so Finish can tell the full need; after one failure the
    // later ones fail too.
    used_ = at + count;
    return Fits() ? std::memcpy(buffer_ + at, bytes, count) : nullptr;
  }
  WCHAR* Add(const std::u16string& text) { return static_cast<WCHAR*>(Add(text.c_str(), text.size() * 2 + 2)); }

  // Puts the records in place; tells the bytes needed either way.
  template <class Record>
  BOOL Finish(const std::vector<Record>& records, DWORD* needed) {
    *needed = static_cast<DWORD>(used_);
    if (!Fits()) return 0;
    if (!records.empty()) std::memcpy(buffer_, records.data(), records.size() * sizeof(Record));
    return 1;
  }

 private:
  bool Fits() const { return used_ <= size_; }

  BYTE* buffer_;
  size_t size_, used_;
};

PRINTER_INFO_2W Describe(const Printer& printer, RecordBuffer& buffer) {
  PRINTER_INFO_2W info;
  DEVMODEW mode = printer.Defaults();
  info.pPrinterName = buffer.Add(printer.name);
  info.pPortName = buffer.Add(printer.kind == Printer::Real ? u"CUPS:" : u"FILE:");
  info.pDriverName = buffer.Add(printer.queue ? Wide(printer.queue->Model()) : u"PDF");
  if (printer.queue && printer.queue->State() != IPP_PSTATE_IDLE)
    info.Status = printer.queue->State() == IPP_PSTATE_PROCESSING ? PRINTER_STATUS_PRINTING : PRINTER_STATUS_ERROR;
  info.pComment = buffer.Add(printer.comment);
  info.pLocation = buffer.Add(printer.location);
  info.pDevMode = static_cast<DEVMODEW*>(buffer.Add(&mode, sizeof mode));
  info.Attributes = printer.isDefault ? PRINTER_ATTRIBUTE_DEFAULT : 0;
  return info;
}

}  // namespace

// A default queue goes to the front and the PDF printer to the end. The latter is there even
// without a spooler, so the list is never empty and GetDefaultPrinterW may take the first.
std::vector<Printer> Printer::All() {
  std::vector<Printer> all;
  if (SpoolerAnswers()) {
    for (const auto& queue : PrintQueue::All())
      all.insert(queue->IsDefault() ? all.begin() : all.end(), MakeReal(queue));
  }
  all.push_back({PdfFilePrinter, u"", u"", AskedFile, all.empty() || !all[0].isDefault});
  return all;
}

// A name that ends in .pdf is taken for a file, even if a queue is called so, and the queues are
// not asked. A queue called PDF wins over the short name of the PDF printer; the call for that one
// ends at the first comparison.
std::optional<Printer> Printer::Find(std::u16string_view name) {
  Printer printer{std::u16string(name), u"", u"", Real, false};
  if (name == PdfFilePrinter)
    printer.kind = AskedFile;
  else if (QString::fromStdU16String(printer.name).endsWith(".pdf", Qt::CaseInsensitive))
    printer.kind = NamedFile;
  if (printer.kind != Real) return printer;
  for (Printer& real : All())
    if (real.kind == Real && real.name == name) return std::move(real);
  return name == u"PDF" ? Find(PdfFilePrinter) : std::nullopt;
}

bool Printer::HasDuplex() const { return queue && queue->Can("sides", "two-sided-long-edge"); }
bool Printer::HasColor() const { return !queue || queue->Can("print-color-mode", "color"); }

std::vector<Printer::Paper> Printer::Papers() const {
  std::vector<Paper> papers;
  auto add = [&](const QPageSize& size) {
    // 0 for a size without a Windows number; Merged passes over it when it looks for a code.
    papers.push_back({std::max(0, size.windowsId()), Tenths(size), size.name().toStdU16String()});
  };
  if (queue)
    for (const QSizeF size : queue->Papers()) add(PaperOf(size));
  if (!papers.empty()) return papers;
  for (int id = 0; id <= QPageSize::LastPageSize; ++id) {
    QPageSize size{QPageSize::PageSizeId(id)};
    if (id != QPageSize::Custom && size.windowsId() > 0) add(size);
  }
  return papers;
}

DEVMODEW Printer::Defaults() const {
  QPageSize paper(QPageSize::A4);
  if (queue)
    if (const QSizeF own = queue->UsualPaper(); !own.isEmpty()) paper = PaperOf(own);
  SIZE size = Tenths(paper);
  DEVMODEW mode;
  CopyName(mode.dmDeviceName, name);
  mode.dmFields = DM_ORIENTATION | DM_PAPERSIZE | DM_PAPERWIDTH | DM_PAPERLENGTH | DM_COPIES | DM_COLLATE | DM_COLOR |
                  DM_DUPLEX | DM_PRINTQUALITY | DM_YRESOLUTION;
  mode.dmOrientation = DMORIENT_PORTRAIT;
  mode.dmPaperSize = static_cast<short>(paper.windowsId() > 0 ? paper.windowsId() : DMPAPER_USER);
  mode.dmPaperWidth = static_cast<short>(size.cx);
  mode.dmPaperLength = static_cast<short>(size.cy);
  mode.dmScale = 100;
  mode.dmCopies = 1;
  mode.dmPrintQuality = mode.dmYResolution = 600;
  mode.dmColor = HasColor() ? DMCOLOR_COLOR : DMCOLOR_MONOCHROME;
  mode.dmDuplex = kind == Real ? 0 : DMDUP_SIMPLEX;
  mode.dmCollate = DMCOLLATE_TRUE;
  return mode;
}

DEVMODEW Printer::Merged(const DEVMODEW& wanted) const {
  DEVMODEW mode = Defaults();
  auto take = [&](DWORD field, short DEVMODEW::*value, bool can) {
    // Only fields that the caller marked as set count, and only values that pass the test; else
    // the default stays, as it does for fields not taken here, such as the resolution.
    if (wanted.dmFields & field && can) mode.*value = wanted.*value;
  };
  take(DM_ORIENTATION, &DEVMODEW::dmOrientation, true);
  take(DM_COPIES, &DEVMODEW::dmCopies, wanted.dmCopies > 0);
  take(DM_COLLATE, &DEVMODEW::dmCollate, true);
  take(DM_COLOR, &DEVMODEW::dmColor, wanted.dmColor == DMCOLOR_MONOCHROME || HasColor());
  take(DM_DUPLEX, &DEVMODEW::dmDuplex, wanted.dmDuplex == DMDUP_SIMPLEX || HasDuplex());

  // Paper by its measures, else by the name of a form, else by its code.
  std::vector<Paper> papers = Papers();
  SIZE size{};
  // Looks at the size anew at each step, so the first source that yields one wins. A caller who
  // changes the code but leaves both measures set gets the paper of the measures.
  auto missing = [&](DWORD field) { return (size.cx <= 0 || size.cy <= 0) && wanted.dmFields & field; };
  if (wanted.dmFields & DM_PAPERWIDTH && wanted.dmFields & DM_PAPERLENGTH)
    size = {wanted.dmPaperWidth, wanted.dmPaperLength};
  if (missing(DM_FORMNAME)) {
    std::u16string_view form = NameIn(wanted.dmFormName);
    for (const Paper& paper : papers)
      if (paper.name == form) size = paper.size;
    // An added form wins over the printer's own paper of that name. Its thousandths are rounded to
    // tenths: 210000 becomes 2100.
    if (auto added = AddedForms().find(form); added != AddedForms().end())
      size = {(added->second.cx + 50) / 100, (added->second.cy + 50) / 100};
  }
  if (missing(DM_PAPERSIZE))
    for (const Paper& paper : papers)
      if (paper.code && paper.code == wanted.dmPaperSize) size = paper.size;
  if (size.cx <= 0 || size.cy <= 0) return mode;

  // Less than half a millimetre apart counts as the same: 2159 and 2155 match, 2100 and 2105 do
  // not.
  auto same = std::find_if(papers.begin(), papers.end(), [&](const Paper& paper) {
    return std::abs(paper.size.cx - size.cx) < 5 && std::abs(paper.size.cy - size.cy) < 5;
  });
  // A printer that only knows its own papers keeps the one it has.
  if (same == papers.end() && queue && !queue->CanPrintOn(QSizeF(size.cx, size.cy) / 10)) return mode;
  mode.dmPaperSize = static_cast<short>(same != papers.end() && same->code ? same->code : DMPAPER_USER);
  mode.dmPaperWidth = static_cast<short>(size.cx);
  mode.dmPaperLength = static_cast<short>(size.cy);
  return mode;
}

Sheet Printer::SheetFor(const DEVMODEW& mode) const {
  QSizeF size(mode.dmPaperWidth / 10.0, mode.dmPaperLength / 10.0);
  const QMarginsF margins = queue ? queue->BordersOf(size) : QMarginsF();
  // Turned, 210 x 297 becomes 297 x 210; the old top comes to the left and the old right to the
  // top. Margins of 1, 2, 3, 4, clockwise from the left, become 2, 3, 4, 1.
  if (mode.dmOrientation != DMORIENT_LANDSCAPE) return {size, margins};
  // The sheet turned by a quarter.
  return {size.transposed(), {margins.top(), margins.right(), margins.bottom(), margins.left()}};
}

// ---------------------------------------------------------------------------------------------------------------------
// What the program calls

struct HPRINTER_ {
  // A copy, which also keeps its queue alive as long as the handle is open.
  Printer printer;
};

bool PrintsToFile(std::u16string_view name) {
  const std::optional<Printer> printer = Printer::Find(name);
  return printer && printer->kind != Printer::Real;
}

BOOL EnumPrintersW(DWORD, const WCHAR*, DWORD level, BYTE* buffer, DWORD size, DWORD* needed, DWORD* count) {
  *needed = *count = 0;
  if (level != 2) return 0;
  std::vector<Printer> all = Printer::All();
  std::vector<PRINTER_INFO_2W> infos;
  // Programs usually call twice: first without a buffer to learn the bytes needed, then with one
  // of that size. Both calls go the same way, and only the second gets past Finish.
  RecordBuffer room(buffer, size, all.size() * sizeof(PRINTER_INFO_2W));
  for (const Printer& printer : all) infos.push_back(Describe(printer, room));
  if (!room.Finish(infos, needed)) return 0;
  *count = static_cast<DWORD>(all.size());
  return 1;
}

BOOL GetDefaultPrinterW(WCHAR* name, DWORD* length) {
  const std::u16string found = Printer::All()[0].name;
  // Tells the length with its zero in any case: a name of 6 units sets 7, and room for 6 is
  // refused.
  DWORD room = std::exchange(*length, static_cast<DWORD>(found.size() + 1));
  if (!name || room < *length) return 0;
  std::copy_n(found.c_str(), found.size() + 1, name);
  return 1;
}

BOOL OpenPrinterW(const WCHAR* name, HPRINTER* handle, void*) {
  *handle = nullptr;
  std::optional<Printer> printer = name ? Printer::Find(name) : std::nullopt;
  if (printer) *handle = new HPRINTER_{*printer};
  return *handle != nullptr;
}

BOOL ClosePrinter(HPRINTER printer) {
  delete printer;
  return printer != nullptr;
}

// Shows no dialog. Without an output buffer it answers the size to reserve. Input and output may
// be the same structure, as Merged returns a finished copy before anything is overwritten.
LONG DocumentPropertiesW(HWND, HPRINTER printer, const WCHAR*, DEVMODEW* output, const DEVMODEW* input, DWORD mode) {
  if (!printer) return -1;
  if (!(mode & DM_OUT_BUFFER) || !output) return sizeof(DEVMODEW);
  *output = mode & DM_IN_BUFFER && input ? printer->printer.Merged(*input) : printer->printer.Defaults();
  return 1;
}

int DeviceCapabilitiesW(const WCHAR* device, const WCHAR*, WORD capability, WCHAR* output, const DEVMODEW*) {
  std::optional<Printer> printer = device ? Printer::Find(device) : std::nullopt;
  if (!printer) return -1;
  switch (capability) {
    case DC_FIELDS:
      return static_cast<int>(printer->Defaults().dmFields);
    case DC_DUPLEX:
      return printer->HasDuplex();
    case DC_COLORDEVICE:
      return printer->HasColor();
    case DC_COPIES:
      return printer->kind == Printer::Real ? 9999 : 1;
    case DC_COLLATE:
      return printer->kind == Printer::Real;
    case DC_PAPERS:
    case DC_PAPERSIZE:
    case DC_PAPERNAMES:
      break;
    default:
      return -1;
  }
  std::vector<Printer::Paper> papers = printer->Papers();
  // Without output only the number is told, by which the caller reserves room. The three lists
  // must keep the same order, for callers match them by index.
  for (size_t i = 0; output && i < papers.size(); ++i) {
    if (capability == DC_PAPERS) {
      output[i] = static_cast<WCHAR>(papers[i].code);
    } else if (capability == DC_PAPERSIZE) {
      POINT size{papers[i].size.cx, papers[i].size.cy};
      // A POINT takes 8 bytes and so 4 units of output: the third starts at unit 8. It is copied
      // as bytes, since output need only be aligned for WCHAR.
      std::memcpy(output + i * sizeof size / sizeof *output, &size, sizeof size);
    } else {
      std::u16string name = papers[i].name.substr(0, 63);
      name.resize(64);
      std::copy(name.begin(), name.end(), output + i * 64);
    }
  }
  return static_cast<int>(papers.size());
}

BOOL AddFormW(HPRINTER printer, DWORD level, const BYTE* bytes) {
  if (!printer || level != 1) return 0;
  auto form = reinterpret_cast<const FORM_INFO_1W*>(bytes);
  // A name that is already there keeps its first size, and the call fails.
  return form->pName && form->Size.cx > 0 && form->Size.cy > 0 && AddedForms().emplace(form->pName, form->Size).second;
}

BOOL DeleteFormW(HPRINTER printer, const WCHAR* name) { return printer && name && AddedForms().erase(name); }
