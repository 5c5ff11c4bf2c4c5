// Gathers the text of all stories in one piece, with the runs of its formats and the places of all that refers to it,
// and makes the streams of a file of that. It changes nothing in the document.
#include <algorithm>
#include <map>

#include "document/model/FieldCodes.h"
#include "document/model/FieldTypes.h"
#include "document/model/InnerFields.h"
#include "editing/text/BreakFormat.h"
#include "formats/Writing.h"
#include "formats/interchange/doc/Doc.h"
#include "formats/interchange/doc/DrawingWriter.h"
#include "formats/interchange/doc/FormatPages.h"
#include "formats/interchange/doc/FormatWriter.h"
#include "formats/interchange/doc/Settings.h"
#include "foundation/core/Errors.h"
#include "foundation/core/Progress.h"
#include "foundation/files/Files.h"
#include "foundation/managers/Fonts.h"
#include "foundation/settings/CollapsedHeadings.h"
#include "foundation/streams/CompoundFile.h"
#include "foundation/streams/PropertySet.h"
#include "foundation/text/Encoding.h"
#include "foundation/text/Text.h"

namespace worddoc {
namespace {

using namespace std::literals;

constexpr std::string_view DocumentClass = "\x06\x09\x02\0\0\0\0\0\xC0\0\0\0\0\0\0\x46"sv;

std::u16string Numbered(std::u16string name, std::initializer_list<int> numbers) {
  for (const int number : numbers) name += u"_" + Utf8ToWide(std::to_string(number));
  return name;
}

// The text in code page 1252; nothing when that lacks a character.
std::optional<std::string> Narrowed(std::u16string_view text) {
  std::string bytes(32, '\0');
  for (size_t i = 0; i < bytes.size(); i++) bytes[i] = static_cast<char>(0x80 + i);
  const std::u16string others = CodePageToWide(bytes, 1252);
  bytes.resize(text.size());
  for (size_t i = 0; i < text.size(); i++) {
    const bool same = text[i] < 0x80 || (text[i] >= 0xA0 && text[i] <= 0xFF);
    const size_t place = same ? 0 : others.find(text[i]);
    if (place == std::u16string::npos) return std::nullopt;
    bytes[i] = static_cast<char>(same ? text[i] : 0x80 + place);
  }
  return bytes;
}

class TWordWriter {
 public:
  TWordWriter(TDocFiles& doc, const TDocSavingOptions& options)
      : doc_(doc), options_(options), formats_(doc), rows_(doc) {}
  std::string Write();

 private:
  // --- The text
  void WriteNotes(TWordStory story);
  void WriteHeaders();
  void BeginStory(TWordStory story);
  void EndStory();
  void WriteRange(const TFragment& range);
  void WriteParagraph(int index, bool last);
  bool EndsSection(int par) const;
  bool JoinsNext(int par) const;
  bool IsSaidByNext(int par) const;
  bool IsSaidBySection(int par) const;
  bool BreaksBehindMark(int par) const;
  void WriteRowEnd(int index);
  void WriteSpecial(const TContentItem& item);
  void WriteMark(char16_t mark, const TSprmWriter& sprms);
  void WriteEmptyParagraph();
  void WriteDropCapMark(const TParFormat& format, const TDropCap& cap);
  void WritePicture(TShape& shape, bool hidden);
  void WriteChars(std::u16string_view text, const TSprmWriter& more = {});
  void WriteSpecialChar(char16_t code, TSprmWriter more = {});
  size_t StoryCp() const { return text_.size() - storyStart_; }

  // --- What brackets text
  void BeginField(const TField& field);
  void WriteNoteSymbol(const TField& field);
  void EndField(const TField& field);
  void WriteFieldChar(char16_t code, int value);
  void CloseFields();
  size_t BeginBookmark(std::u16string name);
  void EndBookmark(size_t index);
  void AddBookmark(std::u16string name) { EndBookmark(BeginBookmark(std::move(name))); }
  void WriteOwnBookmarks();

  // --- The streams
  void WriteTables(size_t charSize);
  void WriteSections();
  void WriteBookmarks();
  void PutBlock(TFibPlace place, std::string_view bytes);

  TDocFiles& doc_;
  const TDocSavingOptions& options_;
  TFormatWriter formats_;
  TFittedRows rows_;
  TDrawingWriter drawings_;
  TByteWriter main_{FibSize}, table_, data_;

  std::u16string text_;
  TFormatPages charPages_{false}, parPages_{true};
  std::map<std::string, size_t> hugeSprms_;   // where they are in the data stream
  std::map<const TShape*, size_t> pictures_;  // likewise
  bool hasPictures_ = false;

  // The state of what is written next.
  TWordStory story_ = wsMain;
  size_t storyStart_ = 0;
  TCharFormat format_;
  int style_ = 0;
  TFormatWriter::TReference reference_ = TFormatWriter::NoReference;
  std::pair<int, int32_t> tableIndent_ = {-1, 0};  // of the table that begins with that paragraph

  struct TWrittenStory {
    size_t Length = 0;
    TPlcWriter Fields, References;
    TByteWriter Texts;  // where its notes or headers begin
    std::vector<const TField*> Notes;
  };
  std::array<TWrittenStory, WordStoryCount> stories_;
  std::vector<std::pair<size_t, const TSection*>> sections_;  // with the CPs at which they begin
  std::vector<const TField*> openFields_;
  std::optional<TFormatRun> indexBegin_;  // see PutIndexBetweenBreaks
  const TField* noteSymbol_ = nullptr;    // which stands for the text inside
  std::map<const TField*, size_t> openBookmarks_;
  std::vector<std::u16string> bookmarkNames_;
  TPlcWriter bookmarkStarts_, bookmarkEnds_;
  int collapsedHeadings_ = 0;
};

std::string TWordWriter::Write() {
  doc_.UpdateFieldIndex();
  doc_.UpdateSectionRanges();
  sections_ = {{0, doc_.GetSection(0)}};
  WriteRange(doc_.GetMainTextRange());
  EndStory();
  WriteNotes(wsFootnotes);
  WriteHeaders();
  WriteNotes(wsEndnotes);
  if (text_.size() > stories_[wsMain].Length) WriteEmptyParagraph();

  const std::optional<std::string> narrow = Narrowed(text_);
  if (narrow)
    main_.Add(*narrow);
  else
    main_.Utf16(text_);
  WriteTables(narrow ? 1 : 2);

  const std::string summary = WriteSummary(doc_.Props), more = WriteDocumentSummary(doc_);
  std::vector<TCompoundStream> streams = {{u"WordDocument", main_.Data},
                                          {u"1Table", table_.Data},
                                          {SummaryInformation.StreamName, summary},
                                          {DocumentSummaryInformation.StreamName, more}};
  if (data_.Size() > 0) streams.push_back({u"Data", data_.Data});
  return WriteCompoundFile(streams, DocumentClass);
}

// --- Stories. All but the main text end with a paragraph that belongs to none of their notes or headers.

void TWordWriter::BeginStory(TWordStory story) {
  story_ = story;
  storyStart_ = text_.size();
}

void TWordWriter::EndStory() {
  if (story_ != wsMain) {
    stories_[story_].Texts.Long(StoryCp()).Long(StoryCp() + (story_ == wsHeaders ? 1 : 3));
    WriteEmptyParagraph();
  }
  stories_[story_].Length = StoryCp();
}

void TWordWriter::WriteNotes(TWordStory story) {
  if (stories_[story].Notes.empty()) return;
  BeginStory(story);
  for (const TField* note : stories_[story].Notes) {
    stories_[story].Texts.Long(StoryCp());
    WriteRange(NoteBodyRange(doc_, *note));
  }
  EndStory();
}

void TWordWriter::WriteHeaders() {
  if (doc_.StoryCounts[stHeadersFooters] == 0 && doc_.NoteSeparators == BothSeparators) return;
  BeginStory(wsHeaders);
  TByteWriter& starts = stories_[wsHeaders].Texts;
  // Without a text a separator is the usual line.
  for (int separator = 0; separator < SeparatorCount; separator++) {
    starts.Long(StoryCp());
    if (doc_.NoteSeparators & (separator < SeparatorCount / 2 ? FootnoteSeparator : EndnoteSeparator)) continue;
    WriteEmptyParagraph();
    WriteEmptyParagraph();
  }
  std::array<const TField*, HeaderSlotCount> inherited{};
  for (size_t i = 0; i < sections_.size(); i++) {
    // Some programs forget what a section inherits when the one before began in the middle of a page.
    const bool repeats = i >= 2 && BreakKindToWrite(doc_, *sections_[i - 2].second) == sbContinuous &&
                         doc_.GetPageSetupSection(*sections_[i].second) == sections_[i].second;
    const auto headers = HeadersToWrite(doc_, *sections_[i].second);
    for (size_t slot = 0; slot < HeaderSlotCount; slot++) {
      starts.Long(StoryCp());
      const auto own = std::ranges::find(headers, THeaderSlot(slot), &decltype(headers)::value_type::first);
      if (own != headers.end()) inherited[slot] = own->second;
      const TField* header = repeats || own != headers.end() ? inherited[slot] : nullptr;
      if (!header && own == headers.end()) continue;
      if (header) {
        WriteRange(NoteBodyRange(doc_, *header));
      } else {
        WriteEmptyParagraph();
      }
      WriteEmptyParagraph();
    }
  }
  EndStory();
}

// --- Paragraphs

void TWordWriter::WriteRange(const TFragment& range) {
  for (int par = range.Start.Par; par <= range.End.Par; par++) {
    if (doc_.IsRowEnd(par))
      WriteRowEnd(par);
    else if (!IsSaidByNext(par))
      WriteParagraph(par, par == range.End.Par);
    if (story_ == wsMain && !options_.ToMemory) ReportProgress(par);
  }
  if (doc_.IsRowEnd(range.End.Par)) {
    CloseFields();
    WriteEmptyParagraph();
  }
  while (!openBookmarks_.empty()) EndField(*openBookmarks_.begin()->first);
}

// The next paragraph is nothing but the end of the section, which is shown at the end of this one. LibreOffice would
// drop it, and lose the formats of the text above.
bool TWordWriter::EndsSection(int par) const {
  if (story_ != wsMain || par < 0 || par >= doc_.GetStoryEnd(stMainText)) return false;
  const TPar &text = *doc_.Pars[par], &end = *doc_.Pars[par + 1];
  return IsSectionBreakAlone(end) && !end.Has(pfFields) && text.Length() > 1 && text.EndsWithMark(scParEnd) &&
         text.GetChar(text.Length() - 2) != scPageBreak;
}

// Other programs show the mark behind a page break on the next page, as an empty line. So the paragraph of a break
// alone ends with the text that follows.
bool TWordWriter::JoinsNext(int par) const {
  if (EndsSection(par)) return true;
  const TPar& breaks = *doc_.Pars[par];
  if (story_ != wsMain || par >= doc_.GetStoryEnd(stMainText) || !IsPageBreak(breaks)) return false;
  if (breaks.GetText().find(scColumnBreak) != std::u16string::npos) return false;
  TPar& next = *doc_.Pars[par + 1];
  return next.Format[ppInTable] != 1 && !next.GetDropCap() && !IsSaidByNext(par);
}

// A single page break before a paragraph that begins a page by itself, as headings do: one of the two is enough. But a
// break that has a page for itself leaves it empty.
bool TWordWriter::IsSaidByNext(int par) const {
  const TPar& breaks = *doc_.Pars[par];
  if (par == 0) return false;
  const TPar& before = *doc_.Pars[par - 1];
  if (before.Length() > 1 && before.GetChar(before.Length() - 2) == scPageBreak) return false;
  if (const TSection* ended = before.GetSectionBreak(); ended && BreakKindToWrite(doc_, *ended) != sbContinuous)
    return false;
  return story_ == wsMain && par < doc_.GetStoryEnd(stMainText) && IsPageBreak(breaks) && breaks.Length() == 2 &&
         !breaks.Has(pfFields) && breaks.Format[ppPageBreakBefore] != 1 &&
         doc_.Pars[par + 1]->Format[ppPageBreakBefore] == 1;
}

// A page break directly before the end of a section whose next one begins a page. Here the two share a line; a Word
// file would have a page between them.
bool TWordWriter::IsSaidBySection(int par) const {
  const TPar& breaks = *doc_.Pars[par];
  return story_ == wsMain && par < doc_.GetStoryEnd(stMainText) && breaks.EndsWithMark(scSectionBreak) &&
         breaks.Length() > 1 && breaks.GetChar(breaks.Length() - 2) == scPageBreak &&
         BreakKindToWrite(doc_, *doc_.GetSection(par)) != sbContinuous;
}

// A page break between text and its mark, which would be an empty line on the next page, too: it begins the next
// paragraph.
bool TWordWriter::BreaksBehindMark(int par) const {
  const TPar& text = *doc_.Pars[par];
  if (story_ != wsMain || par >= doc_.GetStoryEnd(stMainText) || !text.EndsWithMark(scParEnd)) return false;
  if (text.OnlyBreaksBefore(text.Length() - 1) || text.GetChar(text.Length() - 2) != scPageBreak) return false;
  TPar& next = *doc_.Pars[par + 1];
  return next.Format[ppInTable] != 1 && next.Format[ppPageBreakBefore] != 1 && !next.GetDropCap();
}

void TWordWriter::WriteParagraph(int index, bool last) {
  TPar& par = *doc_.Pars[index];
  par.Normalize();
  int first = index, end = index;
  while (first > 0 && JoinsNext(first - 1)) first--;
  while (JoinsNext(end)) end++;
  TParFormat format = GetParFormatForOthers(doc_, end - EndsSection(end - 1));
  format.Set(ppPageBreakBefore, doc_.Pars[first]->Format[ppPageBreakBefore]);
  style_ = format[ppStyle];
  format_ = DefaultCharFormat();
  if (format[ppCollapsed] > 0 && format[ppOutlineLevel] < BodyText && format[ppInTable] != 1 && story_ == wsMain &&
      FilesKeepCollapsedHeadings()) {
    std::u16string name;
    do name = Numbered(u"_collapsedh", {++collapsedHeadings_});
    while (doc_.FindBookmark(name));
    AddBookmark(name);
  }

  std::vector<TFormatRun> runs = SplitIntoRuns(par, 0, par.Length(), true);
  PutIndexBetweenBreaks(doc_, runs, indexBegin_);
  PutTableBehindTitle(par, runs, indexBegin_);
  const auto isField = [](const TFormatRun& run) { return run.Item.IsField(); };
  const auto handleField = [&](const TContentItem& item) {
    if (const TField* field = TField::FromHandle(item.Value)) {
      if (item.Kind == tkFieldBegin)
        BeginField(*field);
      else
        EndField(*field);
    }
  };
  const char16_t code = par.GetLastChar();
  const bool hasMark = code == scParEnd || code == scCellEnd || code == scSectionBreak;
  const auto mark = hasMark ? std::find_if_not(runs.rbegin(), runs.rend(), isField).base() - 1 : runs.end();
  const bool breaksBehind = !last && BreaksBehindMark(index);
  const auto surplus = breaksBehind || IsSaidBySection(index)
                           ? std::find_if_not(std::reverse_iterator(mark), runs.rend(), isField).base() - 1
                           : runs.end();
  const TField* dropCap = story_ == wsMain && format[ppInTable] != 1 ? par.GetDropCap() : nullptr;
  for (auto run = runs.begin(); run != mark; ++run) {
    const TContentItem& item = run->Item;
    if (dropCap && item.IsTag(tkFieldEnd) && item.Value == dropCap->Handle()) {
      WriteDropCapMark(format, dropCap->DropCap);
      format.Set(ppPageBreakBefore, 0);
    } else if (item.IsField()) {
      // A field begins in the format of what it shows: other programs give that to a new result.
      const auto shown = item.Kind == tkFieldBegin ? std::find_if_not(run, runs.end(), isField) : runs.end();
      if (shown != runs.end()) format_ = shown->Format;
      handleField(item);
    } else if (!noteSymbol_ && run != surplus) {
      format_ = run->Format;
      if (item.IsText())
        WriteChars(item.Text);
      else
        WriteSpecial(item);
    }
  }

  // A field's end is a character, and can't follow a mark that a story or a cell has to end with.
  const std::span behind(hasMark ? mark + 1 : mark, runs.end());
  const bool closed = last || code == scCellEnd;
  for (const TFormatRun& run : behind) {
    if (closed && run.Item.Kind == tkFieldEnd && std::ranges::count(openFields_, TField::FromHandle(run.Item.Value)))
      handleField(run.Item);
  }
  if (last) CloseFields();
  if (hasMark)
    format_ =
        EndsSection(index - 1) ? doc_.Pars[index - 1]->GetPlainFormat(doc_.Pars[index - 1]->Length()) : mark->Format;
  if (last && story_ == wsMain) WriteOwnBookmarks();
  if (!last && format[ppInTable] != 1 && doc_.Pars[index + 1]->Format[ppInTable] == 1) {
    // In front of a table LibreOffice loses text whose run goes on to the mark, and gives other text the mark's format.
    const bool uniform = std::all_of(runs.begin(), mark,
                                     [&](const TFormatRun& run) { return isField(run) || run.Format == mark->Format; });
    if (!uniform) format_ = {};
    charPages_.EndRun();
  }
  const bool endsSection = code == scSectionBreak && !last;
  // LibreOffice forgets the formats of a run that reaches the next section: the mark between them stands apart.
  if (endsSection) charPages_.EndRun();
  if (end == index)
    WriteMark(code == scCellEnd ? wcCellEnd : endsSection ? wcPageBreak : wcParEnd, formats_.ParSprms(format));
  if (breaksBehind) WriteChars(std::u16string(1, wcPageBreak));
  if (endsSection) {
    charPages_.EndRun();
    sections_.emplace_back(text_.size(), doc_.GetSection(index + 1));
  }
  for (const TFormatRun& run : behind) {
    const TField* field = TField::FromHandle(run.Item.Value);
    if (field && (!closed || run.Item.Kind == tkFieldEnd || field->Kind == fkBookmark)) handleField(run.Item);
  }
}

void TWordWriter::WriteRowEnd(int index) {
  const TTable& table = doc_.GetTable(index);
  if (std::exchange(tableIndent_.first, table.First) != table.First) {
    tableIndent_.second = INT32_MAX;
    for (const TTable::TRow& row : table.Rows) {
      if (row.Row) tableIndent_.second = std::min(tableIndent_.second, row.Row->LeftEdge);
    }
  }
  style_ = 0;
  format_ = {};
  const TRowFormat* row = rows_.Get(index);
  WriteMark(wcCellEnd, TFormatWriter::RowSprms(row ? *row : TRowFormat(), tableIndent_.second));
  for (const auto& [kind, handle] : doc_.Pars[index]->Content.FieldTags()) {
    if (const TField* field = TField::FromHandle(handle)) {
      if (kind == tkFieldBegin)
        BeginField(*field);
      else
        EndField(*field);
    }
  }
}

void TWordWriter::WriteMark(char16_t mark, const TSprmWriter& sprms) {
  WriteChars({&mark, 1});
  if (sprms.Size() <= TFormatPages::LongestParSprms) return parPages_.AddRun(text_.size(), sprms.Data);
  const auto [huge, added] = hugeSprms_.emplace(sprms.Data.substr(2), data_.Size());
  if (added) data_.Word(huge->first.size()).Add(huge->first);
  TSprmWriter pointer;
  pointer.Add(sprms.Data.substr(0, 2));
  pointer.Put(sprmPHugePapx, static_cast<int64_t>(huge->second));
  parPages_.AddRun(text_.size(), pointer.Data);
}

void TWordWriter::WriteEmptyParagraph() {
  style_ = 0;
  format_ = {};
  WriteMark(wcParEnd, formats_.ParSprms({}));
}

// The letters of a drop cap stand in a frame, which is a paragraph of its own.
void TWordWriter::WriteDropCapMark(const TParFormat& format, const TDropCap& cap) {
  constexpr int inMargin = 2;
  TParFormat frame = DefaultParFormat();
  for (const TParProp prop : {ppStyle, ppPageBreakBefore}) frame.Set(prop, format[prop]);
  frame.Set(ppLeftIndent, format[ppLeftIndent] + std::min(0, format[ppFirstIndent]));
  frame.Set(ppKeepWithNext, 1);
  if (cap.VerticalOffset < 0)
    OverrideParProps(frame, {{ppLineSpacing, cap.VerticalOffset}, {ppLineSpacingMultiple, 0}});
  TSprmWriter sprms = formats_.ParSprms(frame);
  sprms.Put(sprmPPc, cap.Position == inMargin ? 0xA0 : 0x20);
  sprms.Put(sprmPDcs, cap.Position | cap.Lines << 3);
  if (cap.Distance > 0) sprms.Put(sprmPDxaFromText, cap.Distance);
  WriteMark(wcParEnd, sprms);
}

// --- Characters

void TWordWriter::WriteChars(std::u16string_view text, const TSprmWriter& more) {
  text_ += text;
  charPages_.AddRun(text_.size(), formats_.CharSprms(format_, style_, reference_).Data + more.Data);
}

void TWordWriter::WriteSpecialChar(char16_t code, TSprmWriter more) {
  more.Put(sprmCFSpec, 1);
  WriteChars({&code, 1}, more);
}

void TWordWriter::WriteSpecial(const TContentItem& item) {
  static constexpr std::pair<char16_t, char16_t> codes[] = {
      {scColumnBreak, wcColumnBreak},      {scLineBreak, wcLineBreak},
      {scPageBreak, wcPageBreak},          {scTab, wcTab},
      {scNoBreakHyphen, wcNoBreakHyphen},  {scNoBreakSpace, u'\u00A0'},
      {scOptionalHyphen, wcOptionalHyphen}};
  const char16_t special = item.PlainText();
  if (TShape* shape = special == scShape ? TShape::FromHandle(item.Value) : nullptr) WritePicture(*shape, false);
  if (special == scNoteMark) WriteSpecialChar(wcNoteMark);
  // LibreOffice loses a column break at the start of a section, unless there is text. Our reader drops it.
  if (special == scColumnBreak && sections_.back().first == text_.size())
    WriteChars(std::u16string(1, wcOptionalHyphen));
  for (const auto& [ours, theirs] : codes) {
    if (ours == special) WriteChars({&theirs, 1});
  }
}

void TWordWriter::WritePicture(TShape& shape, bool hidden) {
  if (!CanWriteShape(shape)) return;
  TSprmWriter sprms;
  const auto [place, added] = pictures_.emplace(&shape, data_.Size());
  sprms.Put(sprmCPicLocation, static_cast<int64_t>(place->second));
  if (hidden) sprms.Put(sprmCFVanish, 1);
  WriteSpecialChar(wcPicture, sprms);
  if (added) data_.Add(WriteInlinePicture(shape));
  hasPictures_ = true;
}

// --- Fields, notes, anchors and bookmarks

void TWordWriter::WriteFieldChar(char16_t code, int value) {
  constexpr int hasResult = 0x80;
  stories_[story_].Fields.Add(StoryCp()).Byte(code == wcFieldBegin ? code : code | hasResult).Byte(value);
  WriteSpecialChar(code);
}

void TWordWriter::BeginField(const TField& field) {
  if (field.Kind == fkField) {
    std::u16string code = u" " + GetWrittenCode(doc_, field) + u" ";
    std::erase_if(code, [](char16_t c) { return c < u' ' && c != wcTab; });
    if (field.Type == ftXE) {  // it shows nothing, and is in no table
      TSprmWriter hidden;
      hidden.Put(sprmCFFldVanish, 1);
      WriteSpecialChar(wcFieldBegin, hidden);
      WriteChars(code, hidden);
      return WriteSpecialChar(wcFieldEnd, hidden);
    }
    if (field.Type == ftSymbol && reference_ != TFormatWriter::NoReference) return WriteNoteSymbol(field);
    if (const std::u16string font = field.Type == ftSymbol ? ParseSymbolField(field.Code).Font : u""; !font.empty()) {
      formats_.UseFont(static_cast<int32_t>(FontManager->GetRegFont(font, 1)->Handle()));
    }
    // Under the present number of NOTEREF, LibreOffice looks for the note and doesn't find it.
    constexpr uint8_t formerNoteRef = 5;
    WriteFieldChar(wcFieldBegin, field.Type == ftNoteRef ? formerNoteRef : field.Type);
    for (const TCodePart& part : PartFieldCode(code)) {
      if (part.Kind == TCodePart::Text)
        WriteChars(part.Code);
      else if (part.Kind == TCodePart::FieldBegin)
        WriteFieldChar(wcFieldBegin, part.Type);
      else
        WriteFieldChar(wcFieldEnd, FieldIsInner);
    }
    WriteFieldChar(wcFieldSeparator, 0xFF);
    openFields_.push_back(&field);
  } else if (field.Kind == fkBookmark && !(field.Flags & ffHidden) && bookmarkNames_.size() < INT16_MAX) {
    openBookmarks_[&field] = BeginBookmark(field.Code);
  } else if (field.Kind == fkNoteRef && field.Related && story_ == wsMain) {
    TWrittenStory& notes = stories_[field.Related->Endnote ? wsEndnotes : wsFootnotes];
    notes.References.Add(StoryCp()).Word(field.Flags & ffAutoNumber);
    notes.Notes.push_back(field.Related);
    reference_ = field.Related->Endnote ? TFormatWriter::EndnoteReference : TFormatWriter::FootnoteReference;
  } else if (field.Kind == fkNoteMark) {
    reference_ = story_ == wsEndnotes ? TFormatWriter::EndnoteReference : TFormatWriter::FootnoteReference;
  } else if (field.Kind == fkShapeAnchor && field.Shape && CanWriteShape(*field.Shape)) {
    if (story_ != wsMain && story_ != wsHeaders) return WritePicture(*field.Shape, false);
    const TField link(fkField, ftHyperlink, field.Code);
    if (!field.Code.empty()) BeginField(link);
    drawings_.AddAnchor(*field.Shape, StoryCp(), story_ == wsHeaders);
    WriteSpecialChar(wcAnchor);
    if (!field.Code.empty()) EndField(link);
    hasPictures_ = true;
  }
}

// A note's reference has to be the mark itself, and not what begins a field.
void TWordWriter::WriteNoteSymbol(const TField& field) {
  const TSymbolField symbol = ParseSymbolField(field.Code);
  const TRegFont* font = symbol.Font.empty() ? FontManager->FontOf(format_) : FontManager->GetRegFont(symbol.Font, 1);
  const int64_t code = symbol.Code | (font->Symbol && symbol.Code < 0x100 ? SymbolPage : 0);
  TSprmWriter sprms;
  sprms.Put(sprmCSymbol, static_cast<int64_t>(formats_.UseFont(static_cast<int32_t>(font->Handle()))) | code << 16);
  WriteSpecialChar(u'(', sprms);
  noteSymbol_ = &field;
}

// Fields that overlap can't be written so: those that begin later end here too.
void TWordWriter::EndField(const TField& field) {
  if (field.Kind == fkNoteRef || field.Kind == fkNoteMark) reference_ = TFormatWriter::NoReference;
  if (noteSymbol_ == &field) noteSymbol_ = nullptr;
  if (const auto bookmark = openBookmarks_.extract(&field)) EndBookmark(bookmark.mapped());
  for (; std::ranges::count(openFields_, &field) > 0; openFields_.pop_back()) {
    WriteFieldChar(wcFieldEnd, FieldHasResult | (IsLockedForOthers(doc_, *openFields_.back()) ? FieldIsLocked : 0));
  }
}

void TWordWriter::CloseFields() {
  if (!openFields_.empty()) EndField(*openFields_.front());
}

size_t TWordWriter::BeginBookmark(std::u16string name) {
  bookmarkStarts_.Add(text_.size()).Long(0);
  bookmarkNames_.push_back(std::move(name));
  return bookmarkNames_.size() - 1;
}

void TWordWriter::EndBookmark(size_t index) {
  bookmarkStarts_.Items.SetWord(4 * index, bookmarkEnds_.Count());
  bookmarkEnds_.Add(text_.size());
}

// What the format has no place for; ReadPictureBullets and ReadOwnBookmarks take it back.
void TWordWriter::WriteOwnBookmarks() {
  if (const TDocPos caret = doc_.GetCaretInText(); KeepsCaret(doc_, options_) && caret != TDocPos()) {
    AddBookmark(Numbered(u"_CursorPos", {caret.Par, caret.Offset}));
  }
  if (const TWritingTarget& target = doc_.WritingTarget; KeepsWritingTarget(doc_, options_)) {
    AddBookmark(Numbered(u"_WritingTarget", {target.Kind, target.Value, target.Relation}));
  }
  if (formats_.PictureBullets().empty()) return;
  const size_t bookmark = BeginBookmark(u"_PictureBullets");
  for (TShape* bullet : formats_.PictureBullets()) WritePicture(*bullet, true);
  EndBookmark(bookmark);
}

// --- The streams

void TWordWriter::PutBlock(TFibPlace place, std::string_view bytes) {
  main_.SetLong(place.Offset, table_.Size());
  main_.SetLong(place.Offset + 4u, bytes.size());
  table_.Add(bytes);
}

void TWordWriter::WriteSections() {
  TPlcWriter table;
  int32_t begins = sbNextPage;  // as the section before has ended
  for (const auto& [start, section] : sections_) {
    TSectionSettings settings = *section;
    settings.PageSetup = PageSetupToWrite(doc_, *section);
    if (doc_.GetPageSetupSection(*section) != section) settings.PageSetup.TitlePage = 0;  // it begins no pages
    const std::string sprms = WriteSection(settings, std::exchange(begins, BreakKindToWrite(doc_, *section)));
    table.Add(start).Word(0).Long(main_.Size()).Zeros(6);
    main_.Word(sprms.size()).Add(sprms);
  }
  PutBlock(SectionTable, table.Finish(text_.size()));
}

void TWordWriter::WriteBookmarks() {
  if (bookmarkNames_.empty()) return;
  PutBlock(BookmarkNames, WriteStrings(bookmarkNames_));
  PutBlock(BookmarkStarts, bookmarkStarts_.Finish(text_.size()));
  PutBlock(BookmarkEnds, bookmarkEnds_.Finish(text_.size()));
}

void TWordWriter::WriteTables(size_t charSize) {
  const size_t textEnd = main_.Size();
  PutBlock(StyleSheet, formats_.StyleSheet());
  if (!drawings_.IsEmpty()) PutBlock(DrawingGroup, drawings_.WriteDrawingGroup(main_));
  for (const TWordStory story : {wsMain, wsFootnotes, wsHeaders, wsEndnotes}) {
    const TStoryPlaces& places = StoryPlaces[story];
    const TWrittenStory& written = stories_[story];
    main_.SetLong(places.Length.Offset, written.Length);
    PutBlock(places.Fields, written.Fields.Finish(written.Length));
    if (places.References.Offset) PutBlock(places.References, written.References.Finish(text_.size()));
    if (places.Texts.Offset) PutBlock(places.Texts, written.Texts.Data);
    if (places.Anchors.Offset) PutBlock(places.Anchors, drawings_.WriteAnchors(story == wsHeaders, text_.size()));
  }

  // The FIB counts each series of pages. The third is a cache of list numbers, with nothing in it.
  const auto putPages = [&](TFibPlace place, size_t countAt, const std::string& table) {
    PutBlock(place, table);
    main_.SetLong(countAt, table.size() / 8);
  };
  putPages(CharPages, 0x74, charPages_.Write(main_, charSize));
  putPages(ParPages, 0x80, parPages_.Write(main_, charSize));
  putPages(ListCachePages, 0x8C, TByteWriter().Long(FibSize).Long(textEnd).Long(main_.Size() / PageSize).Data);
  main_.Long(FibSize).Long(textEnd).Byte(254).Zeros(PageSize - 13).Long(0x01010102);

  WriteSections();
  WriteBookmarks();
  if (formats_.ListCount() > 0) {
    PutBlock(ListTable, formats_.WriteLists());
    PutBlock(ListOverrides, formats_.WriteListOverrides());
    PutBlock(ListNames, WriteStrings(std::vector<std::u16string>(formats_.ListCount())));
  }
  const size_t piece = charSize == 1 ? 2 * FibSize | NarrowPiece : FibSize;
  PutBlock(PieceTable, TByteWriter().Byte(2).Long(16).Long(0).Long(text_.size()).Word(0).Long(piece).Word(0).Data);
  PutBlock(FontTable, formats_.WriteFontTable());
  PutBlock(Settings, WriteDop(doc_));
  PutBlock(AssociatedTexts, WriteAssociatedTexts(doc_.Props));

  // Its versions, and the sizes of its own parts.
  constexpr std::pair<size_t, uint16_t> fixed[] = {
      {0, Word97Ident}, {fibVersion, 193}, {fibLanguage, 0x0409}, {0x0C, 0x65}, {0x20, 14},     {0x3E, 22},
      {0x98, 0xA4},     {0x3FA, 2},        {0x3FC, 0xD9},         {0x5BA, 2},   {0x5BC, 0x010C}};
  for (const auto& [at, value] : fixed) main_.SetWord(at, value);
  const bool isTemplate = LowerCaseW(ExtractFileExt(options_.FileName)) == u".dot";
  main_.SetWord(fibFlags, ffTable1 | ffExtendedChars | (hasPictures_ ? ffPictures : 0) | (isTemplate ? ffTemplate : 0));
  main_.SetLong(fibTextStart, FibSize);
  main_.SetLong(fibTextEnd, textEnd);
  main_.SetLong(0x40, main_.Size());
}

}  // namespace

std::string Write(TDocFiles& doc, const TDocSavingOptions& options) {
  if (!options.Range && !(options.Flags & (soSelectedShapes | soFieldsAsText)))
    return TWordWriter(doc, options).Write();
  return TWordWriter(*ExtractPart(doc, options), options).Write();
}

}  // namespace worddoc
