#include "commands/clipboard/ClipboardManager.h"

#include <algorithm>

#include "commands/CommandTable.h"
#include "commands/clipboard/Drops.h"
#include "document/model/Pictures.h"
#include "document/view/SelectionQueries.h"
#include "formats/ShownNumbers.h"
#include "formats/interchange/html/ClipboardPage.h"
#include "formats/paste/Copy.h"
#include "formats/pictures/PictureBytes.h"
#include "foundation/core/DocFormats.h"
#include "foundation/core/Errors.h"
#include "foundation/core/Host.h"
#include "foundation/files/Files.h"
#include "foundation/graphics/Bitmap.h"
#include "foundation/settings/EditOptions.h"
#include "foundation/settings/GeneralOptions.h"
#include "foundation/text/Encoding.h"
#include "platform/Clipboard.h"
#include "ui/framework/App.h"
#include "ui/framework/dialogs/MessageBoxes.h"

namespace {

constexpr char16_t FileSeparator = u'\0';  // which no path holds

struct TRegisteredFormats {
  UINT Rtf = RegisterClipboardFormatW(u"Rich Text Format");
  UINT Html = RegisterClipboardFormatW(u"HTML Format");
  UINT Png = RegisterClipboardFormatW(u"PNG");
  UINT Numbers = RegisterClipboardFormatW(u"Shown Numbers");
  UINT Items = RegisterClipboardFormatW(u"Text Without Numbers");
  UINT Cells = RegisterClipboardFormatW(u"Table Selection Type");
  // Only the presence of the others counts.
  UINT ColumnBlock = RegisterClipboardFormatW(u"Column Block");
  UINT PartialWords = RegisterClipboardFormatW(u"Non-whole Words");
  UINT FirstIsPart = RegisterClipboardFormatW(u"Begins Within Paragraph");
  UINT LastIsPart = RegisterClipboardFormatW(u"Ends Within Paragraph");
  UINT BeginsChapter = RegisterClipboardFormatW(u"Begins Above Heading");
};
const TRegisteredFormats& Registered() {
  static const TRegisteredFormats formats;
  return formats;
}

class TOpenClipboard {
 public:
  TOpenClipboard() {
    if (!OpenClipboard(App->Handle)) throw Exception("Le Presse-papiers est utilisé par un autre programme.");
  }
  ~TOpenClipboard() { CloseClipboard(); }
  TOpenClipboard(const TOpenClipboard&) = delete;
  TOpenClipboard& operator=(const TOpenClipboard&) = delete;
};

// The clipboard, as long as it is open.
class TClipboardData : public DataObject {
 public:
  std::vector<UINT> GetFormats() override { return GetClipboardFormats(); }
  std::string GetData(UINT format) override { return GetClipboardData(format); }

 private:
  const TOpenClipboard open_;
};

// HTML is offered without data, and made of the RTF when somebody wants it.
using TOffers = std::vector<std::pair<UINT, std::string>>;
std::string RenderHtml(DataObject& copied) {
  return html::MakeClipboardHtml(copied.GetData(Registered().Rtf), Utf8ToWide(copied.GetData(Registered().Numbers)));
}

struct TOfferedData : DataObject {
  TOffers Offers;
  std::vector<UINT> GetFormats() override {
    std::vector<UINT> formats;
    for (const auto& offer : Offers) formats.push_back(offer.first);
    return formats;
  }
  std::string GetData(UINT format) override {
    const auto found = std::ranges::find(Offers, format == CF_DIB ? CF_BITMAP : format, &TOffers::value_type::first);
    if (found == Offers.end()) return {};
    if (format == Registered().Html && found->second.empty()) found->second = RenderHtml(*this);
    return found->second;
  }
};

void Offer(TOffers offers) {
  const TOpenClipboard open;
  bool taken = EmptyClipboard();
  for (auto& [format, data] : offers) {
    taken = taken && (format == Registered().Html ? SetClipboardRenderer(format, RenderHtml)
                                                  : SetClipboardData(format, std::move(data)));
  }
  if (!taken) throw Exception("Le Presse-papiers refuse ces données.");
}

std::string BytesOf(std::u16string_view text) { return {reinterpret_cast<const char*>(text.data()), 2 * text.size()}; }

std::u16string ReadText(DataObject& source) {
  const std::string bytes = source.GetData(CF_UNICODETEXT);
  std::u16string text(bytes.size() / 2, u'\0');
  memcpy(text.data(), bytes.data(), 2 * text.size());
  std::erase(text, u'\0');  // one ends it, and there may be others
  std::ranges::replace(text, u'\u2028', u'\v');
  std::ranges::replace(text, u'\u2029', u'\r');
  return text;
}

// A primary language alone gets its usual country.
int32_t ReadLocale(DataObject& source) {
  const std::string bytes = source.GetData(CF_LOCALE);
  uint16_t locale = 0;
  if (bytes.size() >= sizeof locale) memcpy(&locale, bytes.data(), sizeof locale);
  return locale > 0 && locale < 0x400 ? locale | 0x400 : locale;
}

std::string ReadBitmapFile(DataObject& source) {
  if (std::string png = source.GetData(Registered().Png); !png.empty()) return png;
  const std::string bits = source.GetData(CF_DIB);
  try {
    TCustomMemoryStream from(bits.data(), static_cast<int64_t>(bits.size()));
    TBitmap bitmap;
    bitmap.ReadDIB(from, from.GetSize());
    TMemoryStream file;
    bitmap.SaveToStream(file);
    return std::string(file.Bytes());
  } catch (const std::exception&) {
    return {};
  }
}

// The one picture that is selected, or the first of those that float.
TShape* FindCopiedPicture(TDoc& doc) {
  TShape* shape = IsSingleObjectSelected(doc)                            ? doc.GetShapeAt(doc.Selection[0].Start)
                  : !doc.HasSelection() && !doc.SelectedShapes.IsEmpty() ? doc.SelectedShapes[0]
                                                                         : nullptr;
  return shape && !shape->IsHorizontalRule() ? shape : nullptr;
}

void OfferPicture(TOffers& offers, TDocGraphic& graphic) {
  if (std::string bytes = graphic.ReadData(); KindOfPicture(bytes) == pkPng) {
    offers.emplace_back(Registered().Png, std::move(bytes));
    return;
  }
  if (graphic.Kind == pkMetafile && !graphic.IsWindowsMetafile) offers.emplace_back(CF_ENHMETAFILE, graphic.ReadData());
  if (const std::unique_ptr<TBitmap> bitmap = graphic.GetBitmap()) {
    TMemoryStream bits;
    bitmap->WriteDIB(bits);
    offers.emplace_back(CF_BITMAP, bits.Bytes());
  }
}

TOffers MakeOffers(TDoc& doc, std::u16string_view plainText = {}) {
  TPasteData copied = CopySelection(doc);
  TOffers offers;
  offers.emplace_back(Registered().Rtf, std::move(copied.Data));
  if (TShape* picture = FindCopiedPicture(doc)) {
    OfferPicture(offers, *picture->Graphic);
    if (!plainText.empty()) offers.emplace_back(CF_UNICODETEXT, BytesOf(plainText));
  } else if (const std::u16string text = CopySelectionAsText(doc); !text.empty()) {
    offers.emplace_back(Registered().Html, "");
    if (const std::u16string numbers = GetShownNumbers(doc); !numbers.empty())
      offers.emplace_back(Registered().Numbers, WideToUtf8(numbers));
    if (std::u16string items = CopySelectionAsText(doc, false); items != text)
      offers.emplace_back(Registered().Items, WideToUtf8(items));
    offers.emplace_back(CF_UNICODETEXT, BytesOf(plainText.empty() ? text : plainText));
  }
  if (copied.ColumnBlock) offers.emplace_back(Registered().ColumnBlock, "1");
  if (copied.FirstIsPart) offers.emplace_back(Registered().FirstIsPart, "1");
  if (copied.LastIsPart) offers.emplace_back(Registered().LastIsPart, "1");
  if (copied.BeginsChapter) offers.emplace_back(Registered().BeginsChapter, "1");
  if (copied.PartialWords) offers.emplace_back(Registered().PartialWords, "1");
  if (copied.Cells != ccNone) offers.emplace_back(Registered().Cells, std::string(1, static_cast<char>(copied.Cells)));
  if (const int32_t language = doc.GetCaretCharFormat()[cpLanguage]; language != Unset) {
    offers.emplace_back(CF_LOCALE, std::string(reinterpret_cast<const char*>(&language), sizeof language));
  }
  return offers;
}

TCopiedCells ReadCells(DataObject& source) {
  const std::string cells = HasFormat(source, Registered().Cells) ? source.GetData(Registered().Cells) : "";
  return !cells.empty() && static_cast<uint8_t>(cells[0]) <= ccTable ? TCopiedCells(cells[0]) : ccNone;
}

// The first line, in quotes; empty when there is no text.
std::u16string MakeCaption(std::u16string_view text) {
  constexpr size_t Longest = 75;
  std::u16string_view line = text.substr(0, Longest);
  while (!line.empty() && line.front() <= u' ') line.remove_prefix(1);
  line = line.substr(0, line.find_first_of(u"\r\n"));
  while (!line.empty() && line.back() <= u' ') line.remove_suffix(1);
  if (line.empty()) return {};
  return u"\"" + std::u16string(line) + (text.size() > Longest ? u"...\"" : u"\"");
}

}  // namespace

TClipboardManager& GetClipboardManager() {
  static TClipboardManager manager;
  return manager;
}

// --- Any data: the clipboard's, or those of a drag

bool HasFormat(DataObject& source, UINT format) { return std::ranges::count(source.GetFormats(), format) > 0; }

std::vector<TClipFormat> ListClipFormats(DataObject& source) {
  const std::vector<UINT> offered = source.GetFormats();
  const auto has = [&](UINT format) { return std::find(offered.begin(), offered.end(), format) != offered.end(); };
  std::vector<TClipFormat> formats;
  if (has(Registered().Rtf)) formats.push_back(clRtf);
  if (has(Registered().Html)) formats.push_back(clHtml);
  if (has(Registered().Png) || has(CF_BITMAP) || has(CF_DIB)) {
    const bool before = formats == std::vector{clHtml} && html::HoldsOnlyPictures(source.GetData(Registered().Html));
    formats.insert(formats.end() - before, clBitmap);
  }
  if (has(CF_ENHMETAFILE)) formats.push_back(clMetafile);
  if (has(CF_HDROP) && !source.GetData(CF_HDROP).empty()) formats.push_back(clFiles);
  if (has(CF_UNICODETEXT)) formats.push_back(clText);
  return formats;
}

std::optional<TPasteData> ReadClipFormat(DataObject& source, TClipFormat format) {
  TPasteData data{.Cells = ReadCells(source)};
  data.ColumnBlock = HasFormat(source, Registered().ColumnBlock);
  data.FirstIsPart = HasFormat(source, Registered().FirstIsPart);
  data.LastIsPart = HasFormat(source, Registered().LastIsPart);
  data.BeginsChapter = HasFormat(source, Registered().BeginsChapter);
  data.PartialWords = HasFormat(source, Registered().PartialWords);
  if (format == clText) {
    data.Source = TPasteData::PlainText;
    data.Text = ReadText(source);
    if (HasFormat(source, Registered().Items)) data.Items = Utf8ToWide(source.GetData(Registered().Items));
    data.Language = ReadLocale(source);
  } else if (format == clRtf) {
    data.Data = source.GetData(Registered().Rtf);
  } else if (format == clHtml) {
    data.Source = TPasteData::Html;
    data.Data = source.GetData(Registered().Html);
  } else if (format == clBitmap || format == clMetafile) {
    data.Source = TPasteData::Picture;
    data.Data = format == clBitmap ? ReadBitmapFile(source) : source.GetData(CF_ENHMETAFILE);
  }
  if (data.Data.empty() && data.Text.empty()) return std::nullopt;
  return data;
}

std::unique_ptr<DataObject> OfferSelection(TDoc& doc) {
  auto data = std::make_unique<TOfferedData>();
  data->Offers = MakeOffers(doc);
  return data;
}

// --- What it holds

void TClipboardManager::LookUp() {
  if (std::exchange(lookedUp_, GetClipboardSequenceNumber()) == lookedUp_) return;
  TClipboardData clipboard;
  formats_ = ListClipFormats(clipboard);
  cells_ = ReadCells(clipboard);
}

const std::vector<TClipFormat>& TClipboardManager::GetFormats() { return LookUp(), formats_; }
TCopiedCells TClipboardManager::GetCopiedCells() { return LookUp(), cells_; }
bool TClipboardManager::IsOwner() const { return GetClipboardOwner() == App->Handle; }

std::optional<TPasteData> TClipboardManager::Read(TClipFormat format) {
  TClipboardData clipboard;
  return ReadClipFormat(clipboard, format);
}

std::optional<TPasteData> TClipboardManager::ReadBest() {
  for (const TClipFormat format : std::vector(GetFormats())) {
    if (std::optional<TPasteData> data = Read(format)) return data;
  }
  return std::nullopt;
}

std::vector<std::u16string> TClipboardManager::ReadFiles() {
  const TOpenClipboard open;
  return GetDroppedFiles(GetClipboardData(CF_HDROP));
}

// --- Copying

void TClipboardManager::Copy(TDoc& doc, std::u16string_view plainText) {
  Offer(MakeOffers(doc, plainText));
  fromEncrypted_ = doc.Format == dfCOD;
}

void TClipboardManager::SetUnicodeText(const TDoc& source, std::u16string_view text) {
  if (text.empty()) return;
  Offer({{CF_UNICODETEXT, BytesOf(text)}});
  fromEncrypted_ = source.Format == dfCOD;
}

void TClipboardManager::SetPartialWords(std::u16string_view text) {
  Offer({{CF_UNICODETEXT, BytesOf(text)}, {Registered().PartialWords, "1"}});
  fromEncrypted_ = false;
}

bool TClipboardManager::QueryClose() {
  if (!HoldsSecret()) return true;
  const TModalResult answer = Host().ShowOptionalMessageBox(
      omSecretOnClipboard,
      "Le Presse-papiers contient des données en clair copiées depuis un document crypté. Voulez-vous laisser ces "
      "données à la disposition d'autres applications ?",
      bkWarning, bbYes | bbNo | bbCancel);
  if (answer == mrCancel) return false;
  if (answer == mrNo) Offer({});
  fromEncrypted_ = false;
  return true;
}

// --- The history

bool TClipboardManager::CheckChanged() {
  if (!GetFormats().empty() && formats_[0] == clFiles) {  // they may have changed since they were copied last
    lastSeen_ = {.Source = TPasteData::File};
    for (const std::u16string& file : ReadFiles()) lastSeen_.Text += file + FileSeparator;
    return true;
  }
  const std::optional<TPasteData> now = ReadBest();
  if (!now) return false;
  const bool same = now->Source == lastSeen_.Source && now->Data == lastSeen_.Data && now->Text == lastSeen_.Text;
  lastSeen_ = *now;
  return !same;
}

static std::vector<std::u16string> FilesIn(const TPasteData& content) {
  std::vector<std::u16string> files;
  for (std::u16string_view rest = content.Text; !rest.empty(); rest.remove_prefix(files.back().size() + 1)) {
    files.emplace_back(rest.substr(0, rest.find(FileSeparator)));
  }
  return files;
}

void TClipboardManager::AddToHistory() {
  std::u16string caption;
  if (lastSeen_.Source == TPasteData::File) {  // as text they are addresses
    for (const std::u16string& file : FilesIn(lastSeen_))
      caption += (caption.empty() ? u"" : u", ") + ExtractFileName(file);
    caption = MakeCaption(caption);
  } else if (const std::optional<TPasteData> text = Read(clText)) {
    caption = MakeCaption(text->Text);
  }
  if (caption.empty()) {
    const bool picture = std::find(formats_.begin(), formats_.end(), clBitmap) != formats_.end() ||
                         lastSeen_.Source == TPasteData::Picture;
    caption = Utf8ToWide("Insert " + std::to_string(++unnamedItems_) + (picture ? " (image)" : ""));
  }
  History.push_front({std::move(caption), lastSeen_});
  TrimHistory();
}

void TClipboardManager::TrimHistory() {
  const int length = EditOptions.Flags & eoClipboardHistory ? GeneralOptions.Histories : 0;
  History.resize(std::min(History.size(), static_cast<size_t>(length)));
}

void TClipboardManager::PasteHistoryItem(size_t index) {
  TDoc* doc = GetCommandTargetDoc();
  if (!doc || index >= History.size() || IsRowEndOnlySelection(*doc)) return;
  const auto item = History.begin() + static_cast<ptrdiff_t>(index);
  std::rotate(History.begin(), item, item + 1);
  if (PasteSeen(*doc, History.front().Content)) PlayEventSound(esPasted);
}

bool PasteSeen(TDoc& doc, const TPasteData& content) {
  if (content.Source != TPasteData::File) return Paste(doc, content);
  const int32_t before = doc.GetLastOperationId();
  InsertFiles(doc, FilesIn(content), false);
  return doc.GetLastOperationId() != before;
}
