// Walks over the text of a file, paragraph by paragraph and run by run, and tells the builder what it meets. Notes,
// headers and text boxes are read when the place comes to which they belong.
#include <algorithm>
#include <numeric>
#include <set>

#include "document/model/FieldCodes.h"
#include "document/model/FieldTypes.h"
#include "document/model/StateFlags.h"
#include "formats/builder/LoadBuilder.h"
#include "formats/interchange/doc/Doc.h"
#include "formats/interchange/doc/DrawingReader.h"
#include "formats/interchange/doc/Escher.h"
#include "formats/interchange/doc/FormatReader.h"
#include "formats/interchange/doc/ReadRows.h"
#include "formats/interchange/doc/Settings.h"
#include "foundation/core/Host.h"
#include "foundation/core/Progress.h"
#include "foundation/managers/Fonts.h"
#include "foundation/text/Encoding.h"
#include "foundation/text/Tables.h"
#include "foundation/text/Text.h"

namespace worddoc {
namespace {

// Fields nested deeper than this in one passage are not opened in the builder; BeginField counts
// them, so that EndField can match their ends.
constexpr size_t DeepestField = 100;

bool HasText(TCpRange range) { return range.Length() > 0; }

// The constructor collects where bookmarks, notes, sections, headers and boxes are; Read then
// walks the main story. ReadPassage does the work for each story: it cuts a range into paragraphs,
// ReadRun cuts these into runs of one format, and ReadChars hands the characters to the builder. A
// note, a header or a box calls ReadPassage again in the middle of this. Each passage has its own
// paragraph, run and field state, while the builder, the events and the list of unread boxes are
// shared by all.
class TWordReader {
 public:
  TWordReader(TLoadContext& context, const TWordFile& file);
  void Read();

 private:
  // A stretch of one story while it is read. Another one, a note for example, may be read in the middle of it.
  struct TPassage {
    TWordStory Story;
    TCpRange Range;
    TParProps Par;
    TCharProps Chars;
    bool PageBreakBefore = false;                        // said by the frame of a drop cap
    // Filled by ReadPassage before the first paragraph is read, since BeginField must know at the
    // beginning that no end will come.
    std::set<uint32_t> Unended;                          // beginnings of fields that have neither a result nor an end
    std::vector<int> Fields;                             // the types of those that are open
    // While this is above zero, separators and ends of fields belong to the surplus ones and must
    // not touch those in Fields.
    size_t SurplusFields = 0;                            // open ones beyond the deepest
    // UINT32_MAX means there is none. FindCaption sets both anew for each paragraph, and either
    // both or neither.
    uint32_t Figure = UINT32_MAX, Caption = UINT32_MAX;  // anchors of a picture and of the box below it
  };
  // What happens in front of the character at a CP; of several, in this order.
  struct TEvent {
    uint32_t Cp;
    // The order of the values counts. At one CP a bookmark ends before the next begins, but an
    // empty one must begin before it ends, so its end has a kind of its own. Code that asks for
    // bookmarks compares with Footnote, so kinds of notes have to stay behind it.
    enum TKind { BookmarkEnd, BookmarkBegin, EmptyBookmarkEnd, Footnote, Endnote } Kind;
    size_t Index;  // of the bookmark or the note
    auto operator<=>(const TEvent&) const = default;
  };
  // Reference i belongs to text i. Read counts the notes that reached the builder, by which Read
  // finds out whether some were lost.
  struct TNotes {
    TPlc References;
    std::vector<TCpRange> Texts;
    size_t Read = 0;
  };

  void FindBookmarks();
  TNotes FindNotes(TWordStory story, TEvent::TKind kind);
  void FindSections();
  void FindHeaders();
  bool IsLastSectionSurplus() const;
  // Needs events_ to be sorted and gives a view into it, so nothing may be added once reading has
  // begun. Only the CPs are compared; the kinds and indexes keep the sorted order within the view.
  std::span<const TEvent> EventsAt(uint32_t cp) const {
    const auto [first, end] = std::equal_range(events_.begin(), events_.end(), TEvent{cp},
                                               [](const TEvent& a, const TEvent& b) { return a.Cp < b.Cp; });
    return {first, end};
  }

  void ReadPassage(TPassage passage);
  uint32_t FindParEnd(const TPassage& passage, uint32_t cp);
  bool StandsForParEnd(const TPassage& passage, uint32_t columnBreak);
  uint32_t ReadRun(TPassage& passage, uint32_t cp, uint32_t end);
  uint32_t HandleEvents(TPassage& passage, uint32_t cp, uint32_t end);
  void HandleBookmark(const TEvent& event);
  uint32_t ReadChars(TPassage& passage, uint32_t cp, uint32_t end);
  void AddText(const TPassage& passage, TCpRange range);
  void AddSymbol(const TCharProps& chars);
  void ReadControl(TPassage& passage, uint32_t cp);
  void AddPageBreak(TPassage& passage, uint32_t cp);
  void AddPicture(const TPassage& passage);
  std::u16string ReadFormResult(uint32_t place) const;
  std::vector<size_t> OldBoxesAt(const TPlc& anchors, uint32_t position);
  TBytes AnchorAt(const TPassage& passage, uint32_t cp) const;
  void FindCaption(TPassage& passage, uint32_t from, uint32_t to);
  void AddAnchored(TPassage& passage, uint32_t cp);
  void EndPar(TPassage& passage, uint32_t cp, const TSprms& sprms);
  bool EndsSection(const TPassage& passage, uint32_t cp) const;
  bool LooksTheSame(TCpRange a, TCpRange b) const;
  size_t SectionAt(uint32_t cp) const;
  int32_t LeftMargin(uint32_t cp) const;
  void FinishSection(size_t index);

  uint32_t BeginField(TPassage& passage, uint32_t cp);
  void EndField(TPassage& passage);
  uint32_t ReadNote(TPassage& passage, const TEvent& event, uint32_t end);
  TCpRange WithoutClosingMark(TCpRange range) const;
  bool HoldsText(TWordStory story, size_t box) const;
  void ReadBox(TWordStory story, size_t index, bool inCell, int32_t width = 0,
               std::unique_ptr<TShape> figure = nullptr);
  void ReadOtherBoxes(TWordStory story);

  TLoadContext& context_;
  TDocFiles& doc_;
  const TWordFile& file_;
  // Refers to the text within the file, which therefore has to outlive the reader.
  const std::u16string& text_;
  // Taken before any section is finished; ReadSection gets it as the base for the settings of
  // every section.
  const TSectionSettings ofDocument_;
  TFormatReader formats_;
  TDrawingReader drawings_;
  TLoadBuilder builder_;

  // Has to be declared before the notes: FindNotes adds to it while footnotes_ and endnotes_ are
  // being initialised.
  std::vector<TEvent> events_;
  std::vector<std::u16string> bookmarks_;
  // Between the two ends of that bookmark hidden characters don't count as lost.
  bool inPictureBullets_ = false;
  TNotes footnotes_, endnotes_;
  std::array<std::vector<TCpRange>, WordStoryCount> boxes_;  // one that was read is empty
  std::vector<uint32_t> sectionEnds_;                        // of all but the last
  // Holds at least one entry, and one more than sectionEnds_ unless Read has dropped a surplus
  // last section.
  std::vector<TSprms> sectionSprms_;
  // The text of a slot is at section * HeaderSlotCount + slot. FinishSection empties the entries
  // it has used.
  std::vector<TCpRange> headers_;  // for each section a text of each slot
  // What each slot showed last, to recognise a header that a later section merely repeats.
  std::array<TCpRange, HeaderSlotCount> inheritedHeaders_;
  bool continuous_ = false;  // the last section was
  // The first section whose headers haven't been given to the builder yet.
  size_t nextSection_ = 0;
  uint32_t nextProgress_ = 0;
  // A buffer used again for every run, by nested passages too. What is needed of it has to be
  // taken into passage.Chars at once.
  TSprms runSprms_;
};

TWordReader::TWordReader(TLoadContext& context, const TWordFile& file)
    : context_(context),
      doc_(context.Doc),
      file_(file),
      text_(file.Text),
      ofDocument_(*doc_.Sections[0]),
      formats_(context, file),
      drawings_(doc_, file),
      builder_(context),
      footnotes_(FindNotes(wsFootnotes, TEvent::Footnote)),
      endnotes_(FindNotes(wsEndnotes, TEvent::Endnote)) {
  FindBookmarks();
  // The notes came in during the initialisation and the bookmarks just now. EventsAt and ReadRun
  // search by halves, so this has to follow both.
  std::sort(events_.begin(), events_.end());
  FindSections();
  // Needs the sections, because each one takes its own set of slots from the texts.
  FindHeaders();
  for (const TWordStory story : {wsBoxes, wsHeaderBoxes}) {
    boxes_[story] = file.Parts(story, file.Plc(StoryPlaces[story].Texts, file.Old ? 0 : 22));
  }
}

// --- Where things are

void TWordReader::FindBookmarks() {
  bookmarks_ = ReadStrings(file_.Block(BookmarkNames), file_.Old, file_.CodePage);
  const TPlc starts = file_.Plc(BookmarkStarts, 4), ends = file_.Plc(BookmarkEnds, 0);
  for (size_t i = 0; i < std::min(starts.Count(), bookmarks_.size()); i++) {
    // The ends stand in their own order; the item of a start holds the index of its end.
    const size_t index = starts.Item(i).Word(0);
    // A missing end, or one before the start, makes the bookmark empty. With a start at 40 and an
    // end at 35, both become 40 and the end is noted as that of an empty one.
    const uint32_t start = starts.Position(i),
                   end = index < ends.Count() ? std::max(start, ends.Position(index)) : start;
    events_.push_back({start, TEvent::BookmarkBegin, i});
    events_.push_back({end, end == start ? TEvent::EmptyBookmarkEnd : TEvent::BookmarkEnd, i});
  }
}

// Runs while members are still being initialised, so it may use nothing but file_ and events_.
// There may be fewer texts than references; ReadNote checks that.
TWordReader::TNotes TWordReader::FindNotes(TWordStory story, TEvent::TKind kind) {
  TNotes notes{file_.Plc(StoryPlaces[story].References, 2), file_.Parts(story, file_.Plc(StoryPlaces[story].Texts, 0))};
  for (size_t i = 0; i < notes.References.Count(); i++) events_.push_back({notes.References.Position(i), kind, i});
  return notes;
}

void TWordReader::FindSections() {
  const TPlc table = file_.Plc(SectionTable, 12);
  for (size_t i = 0; i < table.Count(); i++) {
    // The item points into the main stream, where a word with the length stands in front of the
    // modifiers.
    const size_t at = table.Item(i).Long(2);
    sectionSprms_.push_back(
        ParseSprms(file_.Main.Part(at + 2, std::min<size_t>(file_.Main.Word(at), 2048)), file_.Old));
    // The start of a section is the end of the one before. The maximum keeps the ends in ascending
    // order, which the searches in EndsSection and SectionAt need: starts of 0, 50 and 40 give the
    // ends 50 and 50.
    if (i > 0) sectionEnds_.push_back(std::max(table.Position(i), i > 1 ? sectionEnds_.back() : 0));
  }
  // FinishSection is called for the last section in any case, so there has to be one.
  if (sectionSprms_.empty()) sectionSprms_.emplace_back();
}

void TWordReader::FindHeaders() {
  const std::vector<TCpRange> texts = file_.Parts(wsHeaders, file_.Plc(StoryPlaces[wsHeaders].Texts, 0));
  size_t next = 0;
  // An old file has only the texts that exist, and bits that say which these are.
  const auto take = [&](unsigned existing) {
    // A newer file spends one text on every slot, even if it is empty. An old one does so only
    // where the bit is set: with bits 101 the slots 0 and 2 get the first two texts, and slot 1
    // stays empty.
    for (int slot = 0; slot < HeaderSlotCount; slot++) {
      headers_.push_back((!file_.Old || existing >> slot & 1) && next < texts.size() ? texts[next++] : TCpRange());
    }
  };
  // The first set belongs to the whole document and holds the separators of the notes, those of
  // footnotes in the first half.
  take(file_.Block(Settings).Byte(1));
  constexpr uint32_t emptySeparator = 2;
  if (headers_[0].Length() == emptySeparator) doc_.NoteSeparators &= ~FootnoteSeparator;
  if (headers_[SeparatorCount / 2].Length() == emptySeparator) doc_.NoteSeparators &= ~EndnoteSeparator;
  // With the separators gone, index 0 is the first slot of the first section, as FinishSection
  // expects.
  headers_.clear();
  for (const TSprms& sprms : sectionSprms_) take(file_.Old ? ReadSection(sprms, ofDocument_).HeaderSlots : 0);
}

// --- The text

// A last section without even a paragraph is one too many.
bool TWordReader::IsLastSectionSurplus() const {
  const uint32_t end = file_.Stories[wsMain].To, start = sectionEnds_.empty() ? 0 : sectionEnds_.back();
  // The first condition also covers a document of one section, and keeps the look at the character
  // before within the text.
  return start > 0 && start == end && text_[start - 1] == wcPageBreak;
}

void TWordReader::Read() {
  TCpRange range = file_.Stories[wsMain];
  if (IsLastSectionSurplus()) {
    range.To = sectionEnds_.back();
    // Without its settings the last entry is that of the section before, which FinishSection below
    // then applies.
    sectionSprms_.pop_back();
  }
  ReadPassage({wsMain, range});
  for (const TEvent& event : EventsAt(range.To)) {
    if (range.To < file_.Stories[wsMain].To && event.Kind < TEvent::Footnote) HandleBookmark(event);  // in that section
  }
  // EndPar doesn't finish the last section, since nothing follows its last mark.
  FinishSection(sectionSprms_.size() - 1);
  // Boxes whose anchors were met have been emptied by now, so this brings only the ones that
  // remained.
  ReadOtherBoxes(wsBoxes);
  if (builder_.IsInFlow(false)) ReadOtherBoxes(wsHeaderBoxes);
  builder_.Finish();
  // A note is lost when its reference was passed over, as HandleEvents does within deleted text,
  // or when there is text of notes but not one of them was read.
  const bool notesLeft = footnotes_.Read < footnotes_.References.Count() ||
                         endnotes_.Read < endnotes_.References.Count() ||
                         (footnotes_.Read == 0 && file_.Stories[wsFootnotes].Length() > 2) ||
                         (endnotes_.Read == 0 && file_.Stories[wsEndnotes].Length() > 2);
  if (notesLeft) builder_.Lose();
  if (drawings_.LostLook) builder_.Lose(lkPictureLook);
  if (drawings_.LostDrawings) builder_.Lose(lkDrawings);
  if (file_.Stories[wsComments].Length() > 1) builder_.Lose(lkReview);
}

// The passage is taken by value, so that one read in the middle of another can't disturb the
// paragraph and the fields of the outer one.
void TWordReader::ReadPassage(TPassage passage) {
  const auto [from, to] = passage.Range;
  // Works as a stack. A separator or an end belongs to the innermost open field: of two beginnings
  // followed by one end, the first remains.
  std::vector<std::pair<uint32_t, bool>> open;  // fields, and whether they have a result
  for (uint32_t cp = from; cp < to; cp++) {
    if (text_[cp] == wcFieldBegin) open.emplace_back(cp, false);
    if (text_[cp] == wcFieldSeparator && !open.empty()) open.back().second = true;
    if (text_[cp] == wcFieldEnd && !open.empty()) open.pop_back();
  }
  for (const auto& [cp, hasResult] : open) {
    // One with a result but no end can be opened; the loop behind the paragraphs closes it.
    // Without a result, all that follows would be taken for its instruction.
    if (!hasResult) passage.Unended.insert(cp);
  }

  for (uint32_t cp = from; cp < to;) {
    const uint32_t mark = FindParEnd(passage, cp);
    const bool beginsColumn = mark < to && text_[mark] == wcColumnBreak;  // the next paragraph, which the break goes to
    // A mark belongs to the paragraph it ends, a column break to the next one. With a mark at 80
    // the paragraph ends at 81; with a column break there it ends at 80, and the next begins with
    // the break.
    const uint32_t end = std::min(mark + !beginsColumn, to);
    // The format is that of the mark. A passage without a closing mark takes it from its last
    // character.
    const TSprms sprms = file_.ParSprms(std::min(mark, to - 1));
    passage.Par = formats_.ParProps(sprms);
    TParFormat& format = passage.Par.Format;
    // The cells then pass through EndPar as ordinary paragraphs.
    if (builder_.HasFlatTables()) format.Set(ppInTable, 0);
    if (format[ppInTable] != 1) builder_.AbandonRow();
    FindCaption(passage, cp, end);
    while (cp < end) cp = ReadRun(passage, cp, end);
    // Gets the place of the mark instead of cp, so that it can tell a missing mark, which lies at
    // the end of the passage.
    EndPar(passage, mark, sprms);
    if (passage.Story == wsMain && cp >= nextProgress_) {
      // Reports at most once in 65536 characters.
      nextProgress_ = cp + (1 << 16);
      ReportProgress(static_cast<int64_t>(context_.Bytes.size() * cp / to));
    }
  }
  while (!passage.Fields.empty()) EndField(passage);
  // No character of this passage stands at its end, so ReadRun hasn't handled the bookmarks that
  // end there. Those that begin there belong to what follows.
  for (const TEvent& event : EventsAt(to)) {
    if (event.Kind == TEvent::BookmarkEnd) HandleBookmark(event);
  }
}

bool TWordReader::EndsSection(const TPassage& passage, uint32_t cp) const {
  // The same character is a page break and the end of a section; only the table of sections tells
  // them apart. It holds the CP behind the mark: for an end at 100 the mark is at 99.
  return passage.Story == wsMain && text_[cp] == wcPageBreak && std::ranges::binary_search(sectionEnds_, cp + 1);
}

// Where the paragraph's mark is; the end of the passage when it has none.
uint32_t TWordReader::FindParEnd(const TPassage& passage, uint32_t cp) {
  for (const uint32_t from = cp; cp < passage.Range.To; cp++) {
    const char16_t c = text_[cp];
    if (c == wcParEnd || c == wcCellEnd || (c == wcPageBreak && EndsSection(passage, cp))) break;
    // A break at the very beginning must not count. The paragraph would end where it began, and
    // ReadPassage would stay on the spot for ever.
    if (c == wcColumnBreak && cp > from && StandsForParEnd(passage, cp)) break;
  }
  return cp;
}

// LibreOffice writes a column break in the place of the mark in front of it: what stands behind it has another format.
bool TWordReader::StandsForParEnd(const TPassage& passage, uint32_t columnBreak) {
  const auto formatAt = [&](uint32_t cp) { return formats_.ParProps(file_.ParSprms(cp)).Format; };
  // A break that is the last character of the passage has nothing behind it to compare with.
  return columnBreak + 1 < passage.Range.To && formatAt(columnBreak) != formatAt(columnBreak + 1);
}

// These read from a CP on, at most up to an end, and answer how far they came.
uint32_t TWordReader::ReadRun(TPassage& passage, uint32_t cp, uint32_t end) {
  // Fills runSprms_ and answers where these modifiers stop being valid.
  const uint32_t runEnd = std::min(end, file_.CharSprms(cp, runSprms_));
  passage.Chars = formats_.CharProps(passage.Par, runSprms_, builder_.InField(ftToc));
  builder_.Filler.Format = passage.Chars.Format;
  if (passage.Chars.IsObject) builder_.Lose();
  if (passage.Chars.Boxed) builder_.Lose(lkBoxedText);
  if (passage.Chars.JoinsNext) builder_.Lose(lkRunInHeads);
  if (passage.Chars.HasUsersStyle) builder_.Lose(lkCharStyles);
  if (passage.Chars.Deleted || passage.Chars.Inserted) builder_.Lose(lkReview);
  while (cp < runEnd) {
    // A note may reach beyond the run and changes passage.Chars as well as the format of the
    // filler. So the run is left here, and the next call fetches its properties again.
    if (const uint32_t behindNote = HandleEvents(passage, cp, end); behindNote > cp) return behindNote;
    // ReadChars takes text in long stretches, which must not run over an event. In a run from 10
    // to 50 with a bookmark at 30 it is stopped at 30, the bookmark is handled, and the rest
    // follows.
    const auto next = std::ranges::upper_bound(events_, cp, {}, &TEvent::Cp);
    const uint32_t stop = next == events_.end() ? runEnd : std::min(runEnd, next->Cp);
    while (cp < stop) cp = ReadChars(passage, cp, stop);
  }
  return cp;
}

// Answers cp itself unless a note was read, and then the place behind its mark. A note that isn't
// allowed here is passed over, and its character is read like any other.
uint32_t TWordReader::HandleEvents(TPassage& passage, uint32_t cp, uint32_t end) {
  for (const TEvent& event : EventsAt(cp)) {
    if (event.Kind < TEvent::Footnote) {
      HandleBookmark(event);
    } else if (passage.Story == wsMain && builder_.AllowsNote() && !builder_.InInstruction() &&
               !passage.Chars.Deleted && (text_[cp] == wcNoteMark || text_[cp] >= u' ')) {
      return ReadNote(passage, event, end);
    }
  }
  return cp;
}

void TWordReader::HandleBookmark(const TEvent& event) {
  const std::u16string& name = bookmarks_[event.Index];
  const bool begins = event.Kind == TEvent::BookmarkBegin;
  if (name == u"_PictureBullets") inPictureBullets_ = begins;
  if (begins && builder_.InHeader()) builder_.Lose();
  if (begins)
    builder_.BeginBookmark(name);
  else
    builder_.EndBookmark(name);
}

uint32_t TWordReader::ReadChars(TPassage& passage, uint32_t cp, uint32_t end) {
  const TCharProps& chars = passage.Chars;
  const char16_t c = text_[cp];
  if (c == wcFieldBegin) return BeginField(passage, cp);
  uint32_t next = cp + 1;
  // Control characters go on even when they are deleted: ReadControl has to keep count of fields
  // and boxes.
  if (c < u' ') {
    ReadControl(passage, cp);
  } else if (chars.Deleted) {
    // revised away
  } else if (chars.Special && chars.Symbol >= u' ') {
    AddSymbol(chars);
  } else if (!chars.Special || c == u' ' || c > u')') {  // the others stand for dates and the like in old files
    while (!chars.Special && next < end && text_[next] >= u' ') next++;
    // Special characters come here one at a time, others as a stretch up to the next control
    // character or the end.
    AddText(passage, {cp, next});
  }
  const bool shows = c >= u' ' || c == wcPicture;
  // Hidden text goes to the builder like other text; here it is only noted that something is lost.
  if (chars.Hidden && shows && !builder_.InInstruction() && !inPictureBullets_) builder_.Lose(lkHiddenText);
  return next;
}

void TWordReader::AddText(const TPassage& passage, TCpRange range) {
  std::u16string text = text_.substr(range.From, range.Length());
  const int32_t charset = passage.Chars.Charset;
  const bool symbols = charset == SymbolCharset;
  // In such a file each unit of the text is still one byte of a code page, so the units are
  // narrowed to bytes again and decoded by the charset of the run.
  if (file_.Old && !file_.Asian) text = formats_.DecodeOldText(std::string(text.begin(), text.end()), charset);
  for (char16_t& c : text) {
    // 150 and 151 are the dashes of Windows-1252; as Unicode they would be control characters. In
    // a symbol font they may be signs of their own, so that case comes first.
    if (symbols)
      c = LetterOfSymbolFont(c);
    else if (c == 150 || c == 151)
      c = c == 150 ? u'–' : u'—';
  }
  // An instruction is code and gets its text directly; visible text goes through the filler, which
  // carries the format of the run.
  if (builder_.InInstruction())
    builder_.Text(text);
  else
    builder_.Filler.Text(text, passage.Chars.AsianFont);
}

void TWordReader::AddSymbol(const TCharProps& chars) {
  // Codes on this page are those of the font moved up by SymbolPage: SymbolPage + 0x41 becomes
  // 0x41. Others stay as they are.
  const bool onSymbolPage = chars.Symbol >= SymbolPage + u' ' && chars.Symbol <= SymbolPage + 0xFF;
  const char16_t code = onSymbolPage ? chars.Symbol - SymbolPage : chars.Symbol;
  // Within an instruction, or within a symbol field that the file has itself, a further field
  // around the character would be one too many.
  if (builder_.InInstruction() || builder_.InField(ftSymbol)) {
    builder_.Text({&code, 1});
  } else {
    // The code means something only together with its font, so the field names both.
    builder_.AddField(BuildSymbolField(code, FontManager->FontOf(chars.Format)->Name), {&code, 1});
  }
}

void TWordReader::ReadControl(TPassage& passage, uint32_t cp) {
  const char16_t c = text_[cp];
  // The separator of a surplus field would otherwise end the instruction of the deepest one that
  // is open.
  if (c == wcFieldSeparator && !passage.Fields.empty() && passage.SurplusFields == 0) builder_.EndInstruction();
  if (c == wcFieldEnd) {
    // The positions in this table count from the beginning of the story, not of the text.
    const TPlc table = file_.Plc(StoryPlaces[passage.Story].Fields, 2);
    const bool locked = table.ItemAt(cp - file_.Stories[passage.Story].From).Byte(1) & FieldIsLocked;
    // Has to come before EndField, which closes the field that the lock is for.
    if (locked && passage.SurplusFields == 0 && !passage.Fields.empty()) builder_.LockField();
    EndField(passage);
  }
  if (c == wcAnchor) AddAnchored(passage, cp);
  // Fields and anchors are dealt with above even if deleted: a field that was opened needs its
  // end, and the boxes of a deleted anchor have to be marked as done.
  if (passage.Chars.Deleted) return;
  const bool inTable = passage.Par.Format[ppInTable] == 1;
  switch (c) {
    case wcPicture:
      return AddPicture(passage);
    case wcNoteMark:
      if (builder_.InNote()) builder_.Special(scNoteMark);
      break;
    case wcTab:
      return builder_.Special(scTab);
    case wcLineBreak:
      return builder_.Special(scLineBreak);
    case wcPageBreak:
      if (!EndsSection(passage, cp)) AddPageBreak(passage, cp);
      break;
    case wcColumnBreak:
      return builder_.Break(scColumnBreak, inTable);
    case wcNoBreakHyphen:
      return builder_.Special(scNoBreakHyphen);
    case wcOptionalHyphen:
      if (!builder_.Filler.IsOpen() && cp + 1 < passage.Range.To && text_[cp + 1] == wcColumnBreak) return;
      return builder_.Special(scOptionalHyphen);
  }
}

// True for a paragraph with no content at all, too.
bool HoldsOnlyBookmarks(const TPar& par) {
  return std::all_of(par.Content.begin(), par.Content.end(), [](const TContentItem& item) {
    const TField* field = item.IsField() ? TField::FromHandle(item.Value) : nullptr;
    return item.IsProp() || (field && field->Kind == fkBookmark);
  });
}

// What stands behind a break that begins a paragraph, and be it the mark alone, stands on the next page: the break gets
// a paragraph of its own. In front of a table the mark is needed for that.
void TWordReader::AddPageBreak(TPassage& passage, uint32_t cp) {
  const bool inTable = passage.Par.Format[ppInTable] == 1;
  const bool isAlone = cp + 1 < passage.Range.To && text_[cp + 1] == wcParEnd;  // else a bookmark is the text's
  // Asked before the break is added, because afterwards the paragraph is no longer empty.
  const bool begins = (!builder_.Filler.IsOpen() || (isAlone && HoldsOnlyBookmarks(builder_.Filler.Par()))) &&
                      !builder_.InInstruction() && passage.Story == wsMain;
  builder_.Break(scPageBreak, inTable);
  if (!begins || !builder_.IsInFlow(inTable) || inTable || cp + 1 >= passage.Range.To) return;
  if (passage.Par.DropCap.Position != 0) return;
  // With the break at 70 and the mark at 71, the next paragraph begins at 72, and its format tells
  // whether a table follows.
  const uint32_t next = cp + 2;
  const bool beforeTable =
      isAlone && next < passage.Range.To && formats_.ParProps(file_.ParSprms(next)).Format[ppInTable] == 1;
  if (beforeTable) return;
  TParFormat own = DefaultParFormat();
  // A page break before the paragraph moves to the one that now holds the break. Left with the
  // rest, it would start yet another page.
  own.Set(ppPageBreakBefore, passage.Par.Format[ppPageBreakBefore]);
  passage.Par.Format.Set(ppPageBreakBefore, 0);
  builder_.EndPar(own);
}

// --- Pictures and text boxes

// What a list or a box of a form shows, which only its data say: the entry chosen, or whether there is a cross.
std::u16string TWordReader::ReadFormResult(uint32_t place) const {
  enum { typeAt = 4, nameAt = 10, textCount = 5 };
  enum { boxType = 1, listType = 2, asByDefault = 25 };
  const TBytes data{file_.Data.Part(size_t{place} + PictureHeaderSize, file_.Data.Long(place))};
  const int type = data.Byte(typeAt) & 3;
  // Data of another kind, or of a plain text field, give an empty result, which AddPicture takes
  // as a sign to go on without one.
  if (data.Long(0) != UINT32_MAX || (type != boxType && type != listType)) return {};
  // A text takes two bytes for each letter and four more, the first two of which hold the number
  // of letters. One of 3 letters at 10 ends at 20.
  const auto behindText = [&](size_t at) { return at + 4 + 2 * size_t{data.Word(at)}; };
  // The lowest two bits are the type, the five above them the choice. A byte of 5 is a box with a
  // cross; 14 is a list whose entry 3, the fourth, is chosen.
  size_t at = behindText(nameAt), chosen = data.Byte(typeAt) >> 2 & 31;
  // The word behind the name holds the default.
  if (chosen == asByDefault) chosen = data.Word(at);
  if (type == boxType) return chosen != 0 ? u"☒" : u"☐";
  // Passes the default, then the texts that stand in front of the entries.
  at += 2;
  for (int i = 0; i < textCount; i++) at = behindText(at);
  const std::vector<std::u16string> entries = ReadStrings({data.Part(at, data.Data.size())}, false, file_.CodePage);
  // A choice beyond the end of the list counts as no result.
  return chosen < entries.size() ? entries[chosen] : u"";
}

void TWordReader::AddPicture(const TPassage& passage) {
  const TCharProps& chars = passage.Chars;
  const int field = passage.Fields.empty() ? -1 : passage.Fields.back();
  if (chars.IsData && builder_.InInstruction() && !builder_.InInnerField()) {
    if (const std::u16string result = ReadFormResult(chars.PictureAt); !result.empty()) {
      // The choice takes the place of the field's code: the instruction is closed here, and what
      // follows is its result.
      builder_.KeepOnlyResult();
      builder_.EndInstruction();
      builder_.Text(result);
      return builder_.Lose(lkForms);
    }
  }
  if (builder_.InInstruction() || chars.IsData) {
    // A link has all of this in its code too; a field of a form doesn't.
    if (field != ftHyperlink && field != ftPageRef && field != ftNoteRef && field != ftRef) builder_.Lose();
    return;
  }
  // Without the special mark the character shows no picture. An object was already noted as lost
  // by ReadRun.
  if (!chars.Special || chars.IsObject) return;
  if (std::unique_ptr<TShape> picture = drawings_.ReadInlinePicture(chars.PictureAt, chars.PictureScale)) {
    builder_.AddShape(std::move(picture));
  } else if (field == ftIncludePicture) {
    builder_.Lose();
    // Keeps the size of a picture that can't be read, so that the field still has a result.
    builder_.AddBlankPicture(drawings_.InlineSize(chars.PictureAt, chars.PictureScale));
  } else if (field != ftShape) {  // where it only keeps room for a drawing
    builder_.Lose(lkPictures);
  }
}

// A drawing of Word 6 only says how many boxes it has. They come in the order of the drawings.
std::vector<size_t> TWordReader::OldBoxesAt(const TPlc& anchors, uint32_t position) {
  constexpr size_t countAt = 4;
  // The count comes from the file, so it is limited to the boxes there are.
  std::vector<size_t> boxes(std::min<size_t>(anchors.ItemAt(position).Word(countAt), boxes_[wsBoxes].size()));
  if (boxes.empty()) return boxes;
  size_t next = 0;
  // The counts of the drawings in front add up to the first index. If those have 2, 0 and this one
  // 3, its boxes are 2, 3 and 4.
  for (size_t i = 0; anchors.Position(i) < position; i++) next += anchors.Item(i).Word(countAt);
  std::iota(boxes.begin(), boxes.end(), next);
  return boxes;
}

// Only for files of the newer format; the anchors of old ones have another size, see AddAnchored.
TBytes TWordReader::AnchorAt(const TPassage& passage, uint32_t cp) const {
  return file_.Plc(StoryPlaces[passage.Story].Anchors, AnchorSize).ItemAt(cp - file_.Stories[passage.Story].From);
}

// The text of a box comes to stand in front of the paragraph. A picture above the box goes there with it, unless it
// would cover the text, or there are others, which may stand beside it.
void TWordReader::FindCaption(TPassage& passage, uint32_t from, uint32_t to) {
  // The passage lives on from paragraph to paragraph, so the finding of the last one has to go
  // first.
  passage.Figure = passage.Caption = UINT32_MAX;
  if (file_.Old || (passage.Story != wsMain && passage.Story != wsHeaders)) return;
  uint32_t figure = UINT32_MAX;
  std::vector<uint32_t> others;
  for (uint32_t cp = from; cp < to; cp++) {
    // Any field in the paragraph rules this out, and so does a deleted anchor or a second picture
    // below.
    if (text_[cp] == wcFieldBegin) return;
    if (text_[cp] != wcAnchor) continue;
    TSprms sprms;
    file_.CharSprms(cp, sprms);
    if (formats_.CharProps(passage.Par, sprms, false).Deleted) return;
    if (!drawings_.IsPicture(AnchorAt(passage, cp)))
      others.push_back(cp);
    else if (std::exchange(figure, cp) != UINT32_MAX)
      return;
  }
  if (figure == UINT32_MAX) return;
  const auto isCaption = [&](uint32_t cp) {
    const TBytes anchor = AnchorAt(passage, cp);
    return HoldsText(passage.Story == wsMain ? wsBoxes : wsHeaderBoxes, drawings_.OnlyBox(anchor)) &&
           drawings_.IsCaption(anchor, AnchorAt(passage, figure));
  };
  const auto caption = std::ranges::find_if(others, isCaption);
  if (caption == others.end()) return;
  // With the picture at 12 and its box at 15, AddAnchored does nothing at 12 and reads both at 15.
  passage.Figure = figure;
  passage.Caption = *caption;
}

void TWordReader::AddAnchored(TPassage& passage, uint32_t cp) {
  if (cp == passage.Figure) return;  // it comes with its caption
  const TPlc anchors = file_.Plc(StoryPlaces[passage.Story].Anchors, file_.Old ? OldAnchorSize : AnchorSize);
  const uint32_t position = cp - file_.Stories[passage.Story].From;
  const TBytes anchor = anchors.ItemAt(position);
  std::vector<size_t> boxes = file_.Old ? OldBoxesAt(anchors, position) : drawings_.TakeBoxes(anchor);
  const TWordStory story = passage.Story == wsMain ? wsBoxes : wsHeaderBoxes;
  // Drops boxes without text and those already read, so that boxes being empty below means there
  // is no text to place.
  std::erase_if(boxes, [&](size_t box) { return !HoldsText(story, box); });
  auto [pictures, group, captioned, link, size] =
      drawings_.ReadAnchored(anchor, !builder_.InField(ftShape), !boxes.empty());
  // The boxes stay in boxes_, so ReadOtherBoxes can still bring their text later.
  if (builder_.InInstruction()) return builder_.Lose(lkDrawings);
  if (passage.Chars.Deleted) pictures.clear();
  if (!link.empty() && !passage.Chars.Deleted) {
    builder_.AddLinkedPicture(link, size.cx, size.cy);
    builder_.Lose(lkPicturePlaces);
  }
  std::unique_ptr<TShape> figure;
  // Leaves an empty pointer behind in the list, which is why the loop below checks each picture.
  if (captioned && !pictures.empty()) figure = std::move(pictures.front());
  if (cp == passage.Caption) {
    auto above = drawings_.ReadAnchored(AnchorAt(passage, passage.Figure), true, false).Pictures;
    if (!above.empty()) figure = std::move(above.front());
  }
  for (std::unique_ptr<TShape>& picture : pictures) {
    if (picture) builder_.AddShape(std::move(picture), group);
  }
  for (const size_t box : boxes) {
    // Emptied, the box is skipped by ReadBox here and doesn't come back through ReadOtherBoxes.
    if (passage.Chars.Deleted) boxes_[story][box] = {};
    // Only the first box gets the figure; the exchange leaves nothing for the others.
    ReadBox(story, box, passage.Par.Format[ppInTable] == 1, size.cx, std::exchange(figure, nullptr));
  }
  // Reached with a figure only when there was no box to take it.
  if (figure) builder_.AddShape(std::move(figure));
  // The passages of the boxes have set the filler to their own formats, and the run goes on behind
  // the anchor.
  builder_.Filler.Format = passage.Chars.Format;
}

// The texts of headers and boxes have one more mark behind their last paragraph.
TCpRange TWordReader::WithoutClosingMark(TCpRange range) const {
  // Both of the last two characters have to be marks: a text with one mark keeps it, one of two
  // marks alone becomes a single empty paragraph.
  if (range.Length() >= 2 && text_[range.To - 1] == wcParEnd && text_[range.To - 2] == wcParEnd) range.To--;
  return range;
}

bool TWordReader::HoldsText(TWordStory story, size_t box) const {
  if (box >= boxes_[story].size()) return false;
  const auto [from, to] = boxes_[story][box];
  // Blanks and paragraph marks alone count as no text. Any other character counts, even the anchor
  // of a picture.
  return std::u16string_view(text_).substr(from, to - from).find_first_not_of(u"\r ") != std::u16string::npos;
}

// A figure stands above the text of its box.
void TWordReader::ReadBox(TWordStory story, size_t index, bool inCell, int32_t width, std::unique_ptr<TShape> figure) {
  if (!HoldsText(story, index)) return;
  // Emptied before it is read, so that an anchor within the box can't lead back into it.
  const TCpRange range = WithoutClosingMark(std::exchange(boxes_[story][index], {}));
  builder_.Lose(lkDrawings);
  if (!builder_.BeginTextBox(inCell, width)) return;
  // Asked now, because the shape is handed over in the next line.
  const bool ownPar = figure && figure->IsInline();
  if (figure) builder_.AddShape(std::move(figure));
  if (ownPar) {
    TParFormat format = DefaultParFormat();
    // The figure's paragraph is aligned like the first one of the text and kept on the same page
    // with it.
    format.Set(ppAlignment, formats_.ParProps(file_.ParSprms(range.From)).Format[ppAlignment]);
    format.Set(ppKeepWithNext, 1);
    builder_.EndPar(format);
  }
  ReadPassage({story, range});
  builder_.EndStory();
}

void TWordReader::ReadOtherBoxes(TWordStory story) {
  for (size_t index = 0; index < boxes_[story].size(); index++) ReadBox(story, index, false);
}

// --- The ends of paragraphs and sections

void TWordReader::EndPar(TPassage& passage, uint32_t cp, const TSprms& sprms) {
  TParProps& par = passage.Par;
  TParFormat& format = par.Format;
  // cp may lie at the end of the passage, where it stands for no mark at all; hasMark has to be
  // asked before the character is looked at.
  const bool hasMark = cp < passage.Range.To, endsCell = hasMark && text_[cp] == wcCellEnd;
  // Some programs count the end of the row above among the letters that were deleted at the beginning of a row.
  const bool keepsCells = endsCell && par.IsRowEnd && builder_.CellsEnded() > 0;
  // Left by a drop cap, whose paragraph ended without becoming one of its own.
  if (std::exchange(passage.PageBreakBefore, false)) format.Set(ppPageBreakBefore, 1);
  if (par.RightToLeft) builder_.Lose();
  if (par.IsInnerRowEnd) builder_.Lose(lkInnerTables);

  if (hasMark && EndsSection(passage, cp) && cp + 1 < passage.Range.To) {
    // Where the section can't be finished, nextSection_ stays as it is, and a later section
    // collects its headers.
    if (builder_.IsInFlow(builder_.CellsEnded() > 0 && format[ppInTable] == 1)) {
      FinishSection(SectionAt(cp));
    }
    builder_.EndSection(format);
  } else if (passage.Chars.Deleted && cp + 1 < passage.Range.To && !keepsCells) {
    // Without its mark the paragraph runs on into the next one, so nothing is ended. The last
    // paragraph of a passage has no next one and is ended all the same.
    return;
  } else if (endsCell && format[ppInTable] == 1) {
    // EndRow below works with this row, so it has to be set first.
    if (par.IsRowEnd) builder_.Row = ReadRow(sprms, file_.Old, LeftMargin(cp));
    if (par.IsRowEnd && !file_.Old && HasTurnedText(sprms)) builder_.Lose(lkTurnedText);
    if (par.IsRowEnd && HasDiagonals(sprms)) builder_.Lose(lkDiagonals);
    if (!par.IsRowEnd && builder_.CellsEnded() >= TRowFormat::MaxCells) builder_.Lose();
    if (par.IsRowEnd)
      builder_.EndRow();
    else
      builder_.EndCell(format);
  } else if (builder_.InInstruction() && hasMark) {
    // An instruction can't hold a paragraph, so a blank keeps the words on both sides of the mark
    // apart.
    builder_.Text(u" ");
    builder_.Lose();
  } else if (((endsCell && par.IsRowEnd) || par.IsInnerRowEnd) && builder_.Filler.IsEmpty()) {
    // of a table whose cells have become paragraphs
  } else if (builder_.EndDropCap(par.DropCap, format)) {
    // The drop cap joins the paragraph behind it, to which its page break has to be passed on.
    passage.PageBreakBefore = format[ppPageBreakBefore] == 1;
    return;
  } else {
    builder_.LeaveFrame(format, par.FrameSide, par.FrameWidth);
    builder_.EndPar(format);
  }
  if (par.Framed) builder_.Lose();
  if (par.InTableBesideText) builder_.Lose(lkTablesBesideText);
}

// Compares the text and the formats of two headers.
bool TWordReader::LooksTheSame(TCpRange a, TCpRange b) const {
  const std::u16string_view text = text_;
  const std::u16string_view first = text.substr(a.From, a.Length()), second = text.substr(b.From, b.Length());
  // From here on both have the same length, so one index serves for both.
  if (first != second) return false;
  const TPlc anchors = file_.Plc(StoryPlaces[wsHeaders].Anchors, AnchorSize);
  const uint32_t story = file_.Stories[wsHeaders].From;
  const auto same = [](const TSprms& one, const TSprms& other) {
    return std::ranges::equal(one, other, [](const TSprm& x, const TSprm& y) {
      return x.Code == y.Code && x.Operand.Data == y.Operand.Data;
    });
  };
  TSprms one, other;
  for (uint32_t i = 0; i < a.Length(); i++) {
    file_.CharSprms(a.From + i, one);
    file_.CharSprms(b.From + i, other);
    if (!same(one, other)) return false;
    if (first[i] == wcAnchor &&
        !drawings_.ShowTheSame(anchors.ItemAt(a.From + i - story), anchors.ItemAt(b.From + i - story)))
      return false;
    // The format of a paragraph is compared at its mark only, the one place that decides it.
    if ((first[i] == wcParEnd || first[i] == wcCellEnd) &&
        !same(file_.ParSprms(a.From + i), file_.ParSprms(b.From + i)))
      return false;
  }
  return true;
}

size_t TWordReader::SectionAt(uint32_t cp) const {
  // Finds the first section that ends behind cp. With ends at 100 and 250, the mark at 99 is in
  // section 0, CP 100 in section 1 and CP 300 in section 2.
  return static_cast<size_t>(std::ranges::lower_bound(sectionEnds_, cp + 1) - sectionEnds_.begin());
}

int32_t TWordReader::LeftMargin(uint32_t cp) const {
  // After a surplus section was dropped, the search may answer one more than there are settings.
  const size_t index = std::min(SectionAt(cp), sectionSprms_.size() - 1);
  return ReadSection(sectionSprms_[index], ofDocument_).Settings.PageSetup.Left;
}

// Gives the section that ends the settings and the headers of the file's section of that index. Those before it that
// couldn't end, within a table for example, leave it their headers.
void TWordReader::FinishSection(size_t index) {
  // A copy, since the modifiers that belong to the end of the section are added to it.
  TSprms sprms = sectionSprms_[index];
  // The last section has no entry among the ends and goes on to the end of the story.
  const uint32_t end =
      std::min(index < sectionEnds_.size() ? sectionEnds_[index] : UINT32_MAX, file_.Stories[wsMain].To);
  if (end > 0) file_.AddModifier(end - 1, sprms);
  const TWordSection section = ReadSection(sprms, ofDocument_);
  builder_.Section().AssignFormat(section.Settings);
  builder_.SetSectionStart(section.Start);
  if (section.HasPageBorders) builder_.Lose(lkPageBorders);
  if (section.AlignsPages) builder_.Lose(lkPageAlign);
  if (section.NumbersPagesByChapter) builder_.Lose(lkChapterPages);
  builder_.DashesPages = section.DashesPages;
  // Behind a section that began in the middle of a page our files repeat what is inherited.
  const bool repeats = std::exchange(continuous_, index > 0 && section.Start == sbContinuous) && !continuous_;

  for (size_t slot = 0; slot < HeaderSlotCount; slot++) {
    TCpRange range;
    // The last text found wins. If sections 2 and 3 couldn't end and 4 does, all three are looked
    // through; with texts in 2 and 4, that of 4 is used and a loss is noted.
    for (size_t each = nextSection_; each <= index; each++) {
      const TCpRange own = std::exchange(headers_[each * HeaderSlotCount + slot], {});
      if (HasText(own) && HasText(std::exchange(range, own))) builder_.Lose();
    }
    // The slot then has nothing of its own and is left untouched.
    if (!HasText(range)) continue;
    const TCpRange before = std::exchange(inheritedHeaders_[slot], range);
    // The section between already carries this text on, so it isn't given a second time.
    if (repeats && LooksTheSame(before, range)) continue;
    if (!builder_.BeginHeaderFooter(THeaderSlot(slot))) continue;
    ReadPassage({wsHeaders, WithoutClosingMark(range)});
    // When no header with text is left, the remaining boxes have no other place to go. They are
    // read before EndStory, so that they land in this header.
    if (!boxes_[wsHeaderBoxes].empty() &&
        std::none_of(headers_.begin() + static_cast<ptrdiff_t>(nextSection_ * HeaderSlotCount), headers_.end(),
                     HasText)) {
      ReadOtherBoxes(wsHeaderBoxes);
    }
    builder_.EndStory();
  }
  nextSection_ = index + 1;
}

// --- Fields and notes

uint32_t TWordReader::BeginField(TPassage& passage, uint32_t cp) {
  if (passage.Unended.contains(cp)) {
    builder_.Lose();
    // Only the mark is left out; the code behind it is read as ordinary text.
    return cp + 1;
  }
  if (passage.Fields.size() >= DeepestField) {
    passage.SurplusFields++;
    builder_.Lose();
    return cp + 1;
  }
  builder_.BeginInstruction();
  if (passage.Chars.Deleted) builder_.KeepOnlyResult();

  // Blanks in front of the keyword are skipped. It ends at a blank, a control character, a
  // backslash or a quotation mark: PAGE \* MERGEFORMAT gives PAGE.
  uint32_t first = cp + 1;
  while (first < passage.Range.To && text_[first] == u' ') first++;
  uint32_t last = first;
  while (last < passage.Range.To && text_[last] > u' ' && text_[last] != u'\\' && text_[last] != u'"') last++;
  int type = FieldNumber(WideToUtf8(std::u16string_view(text_).substr(first, last - first)));
  uint32_t next = cp + 1;
  if (type < 0) {
    // The table of fields knows what is meant: by a bookmark's name alone, or by a keyword in another language.
    const TPlc table = file_.Plc(StoryPlaces[passage.Story].Fields, 2);
    type = table.ItemAt(cp - file_.Stories[passage.Story].From).Byte(1);
    const std::u16string keyword = Utf8ToWide(FieldKeyword(type));
    if (type == ftBookmark || type == ftRef) {
      // The name of the bookmark is still to come, since next stays directly behind the beginning
      // of the field.
      builder_.Text(u"REF ");
    } else if (keyword != u"?" && keyword != u"=" && last > first) {
      builder_.Text(keyword + u" ");
      // The foreign word is skipped, as the known one replaces it. If SEITE is not recognised and
      // the table gives the type of PAGE, the instruction begins with PAGE.
      next = last;
    }
  }
  // An unknown type is kept too, so that the end of the field finds its entry.
  passage.Fields.push_back(type);
  return next;
}

void TWordReader::EndField(TPassage& passage) {
  // The surplus fields are the innermost, so their ends come first. Of 102 nested fields the first
  // two ends only count down. An end without an open field does nothing.
  if (passage.SurplusFields > 0) {
    passage.SurplusFields--;
  } else if (!passage.Fields.empty()) {
    passage.Fields.pop_back();
    builder_.EndField();
  }
}

uint32_t TWordReader::ReadNote(TPassage& passage, const TEvent& event, uint32_t end) {
  TNotes& notes = event.Kind == TEvent::Footnote ? footnotes_ : endnotes_;
  const bool automatic = text_[event.Cp] == wcNoteMark;
  // Remembered before the mark is added, so that BeginNoteAt knows where the mark begins.
  const int32_t unit = builder_.Filler.Par().Content.UnitCount();
  uint32_t cp = event.Cp + 1;
  if (automatic) {
    builder_.Special(scNoteMark);
  } else {
    // A mark of the author's own goes on as far as the style of references.
    ReadChars(passage, event.Cp, cp);
    // Goes on one character at a time, since each may have another format, and stops where another
    // event needs handling.
    while (passage.Chars.IsNoteReference && cp < end && text_[cp] >= u' ' && EventsAt(cp).empty()) {
      file_.CharSprms(cp, runSprms_);
      passage.Chars = formats_.CharProps(passage.Par, runSprms_, false);
      builder_.Filler.Format = passage.Chars.Format;
      if (passage.Chars.IsNoteReference) cp = ReadChars(passage, cp, cp + 1);
    }
  }
  builder_.BeginNoteAt(unit, automatic);
  if (event.Kind == TEvent::Endnote) builder_.SetEndnote();
  // Without a text the note stays empty, but it still has to be ended.
  if (event.Index < notes.Texts.size()) {
    ReadPassage({event.Kind == TEvent::Footnote ? wsFootnotes : wsEndnotes, notes.Texts[event.Index]});
  }
  builder_.EndStory();
  notes.Read++;
  return cp;
}

}  // namespace

bool Recognises(std::string_view bytes) {
  // The beginning of the main stream is enough to tell, so no more is asked for.
  const std::string start = ReadMainStream(TCompoundFile(bytes), FibSize);
  return IsMainStream({start});
}

// False means that nothing was loaded. The encryption has to be asked for first, because the
// tables and the text are of no use without it; the refusal is kept in the options even when no
// message is shown.
bool Read(TLoadContext& context) {
  TDocFiles& doc = context.Doc;
  const TCompoundFile container(context.Bytes);
  TWordFile file(container);
  if (file.HasFlag(ffEncrypted)) {
    context.Options.Refusal = "Le document " + Quoted(context.Options.FileName) +
                              " est un document MS Word crypté. Désolé, mais ces fichiers MS Word cryptés ne peuvent "
                              "pas être ouverts par Veltrano.";
    if (!doc.StateFlags[sfQuietLoad] && !context.Options.FromMemory) {
      Host().ShowMessageBox(context.Options.Refusal, bkInformation, bbOk);
    }
    doc.StateFlags.set(sfLoadErrorShown);
    return false;
  }
  // Without tables a complete file can't be read. One that is cut short or damaged goes on, to
  // rescue what there is.
  if (file.Table.Data.empty() && !container.IsCutShort() && !container.IsDamaged()) return false;
  ReadProperties(doc, file, container);
  // Only the properties were wanted, so this is a success.
  if (doc.StateFlags[sfSkipContent]) return true;
  // Has to come before TWordReader, whose constructor already works with the text and the stories.
  file.ReadText();
  context.CutShort = container.IsCutShort();
  // Asked after ReadText, so that damage found while reading the text is included.
  context.Damaged = container.IsDamaged() || file.Damaged;
  if (container.Contains(u"Macros")) context.Lose(lkMacros);
  TWordReader(context, file).Read();
  return true;
}

}  // namespace worddoc
