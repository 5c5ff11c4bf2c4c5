/*
 * Reads what is to be pasted into a TPastedContent: as text, rows of values, a picture, or a
 * document of its own that is fitted to its place. ReadContent chooses by Data.Source, which its
 * helpers may change on the way: they replace Data, and where only text or values remain, they
 * drop Text.Doc. Place tells for which kind of place Text was read; IsFor compares it with the
 * present one, and ReadAgain renews both. The other methods describe the content or cut it into
 * pieces, and several of them need Text.Doc without asking for it.
 */
#include "formats/paste/PastedContent.h"

#include <algorithm>

#include "document/layout/FieldResults.h"
#include "document/model/FieldCodes.h"
#include "document/model/FieldTypes.h"
#include "document/model/ParKinds.h"
#include "document/model/StateFlags.h"
#include "document/view/CaretFormat.h"
#include "document/view/SelectionQueries.h"
#include "editing/Actions.h"
#include "editing/pages/NoteLook.h"
#include "editing/tables/QuotedLists.h"
#include "editing/text/BreakFormat.h"
#include "editing/text/CarriedPictures.h"
#include "editing/text/ManyEdits.h"
#include "editing/text/PartedPars.h"
#include "formats/FileFormats.h"
#include "formats/native/rtf/CopyLabel.h"
#include "formats/native/text/DrawnColumns.h"
#include "formats/native/text/TextWriter.h"
#include "formats/paste/Adoption.h"
#include "formats/paste/LetterColors.h"
#include "formats/paste/OrdinaryStyles.h"
#include "formats/paste/PasteCells.h"
#include "formats/paste/StylesThatMeet.h"
#include "formats/pictures/PictureBytes.h"
#include "foundation/core/DocFormats.h"
#include "foundation/core/ValueScope.h"
#include "foundation/managers/Fonts.h"
#include "foundation/settings/ProgramVersion.h"
#include "foundation/text/Tables.h"

namespace {

// Perhaps a mark and blanks, but neither text nor shapes.
bool IsEmpty(TPar& par) {
  par.Normalize();
  const auto isBlank = [](char16_t c) { return c == scParEnd || BlankChars.Contains(c); };
  return std::ranges::all_of(par.GetText(), isBlank) && !par.Has(pfAnchoredShapes);
}

// A section's end may have an empty paragraph without a mark behind it.
bool EndsPar(const TDoc& content) {
  const TPar& last = *content.Pars[content.GetStoryEnd(stMainText)];
  const char16_t mark = last.GetLastChar();
  return last.Length() == 0 || mark == scParEnd || mark == scRowEnd || mark == scSectionBreak;
}

// What lay under copied words; several cells may each have had another colour.
std::optional<TDocColor> ReadGround(const std::string& rtf, std::optional<TDocColor> unsaid) {
  const TCopyLabel label = ReadCopyLabel(rtf);
  // Cells with colours of their own answer nothing, even if the label names a ground or the caller
  // has one to offer.
  if (label.CellColor) return std::nullopt;
  return label.Ground ? label.Ground : unsaid;
}

// Cells of a spreadsheet come without a table of fonts. Their text takes font and size of the place; beside a heading,
// those of ordinary text.
void TakeFontOfPlace(TDocFiles& doc, const TCopyLabel& label, TDoc& content) {
  if (label.Fonts) return;
  TCharFormat there = GetFormatForText(doc);
  // Without a style for ordinary text, the first style serves, as IndexOfId may answer less than
  // 0.
  if (content.IsInTable(0) && IsHeading(*doc.Pars[doc.GetSelStartPos().Par]))
    doc.Styles[std::max(0, doc.Styles.IndexOfId(siNormal))]->ResolveFormat(&there, nullptr);
  // In a symbol font the letters would turn into signs, so the font is left alone there. The size
  // is still taken.
  if (!FontManager->FontOf(there)->Symbol) content.FormatFont(content.GetDocumentRange(), {{cpFont, there[cpFont]}});
  if (!label.FontSize) content.FormatFont(content.GetDocumentRange(), {{cpSize, there[cpSize]}});
}

// Values that fill a table look like those beside them, unless some of them have a font or size of their own. True when
// they do. Programs put an empty paragraph of another size behind their table.
bool TakeFontOfTable(TDocFiles& doc, TDoc& content) {
  // The first text found is the measure for the others. The loop ends with the table, so that a
  // paragraph behind it isn't compared, though it is formatted with the rest in the end. The
  // content must begin with a table.
  std::optional<TCharFormat> first;
  const int last = content.GetTable(0).Last;
  for (int par = 0; par <= last; par++) {
    content.Pars[par]->Normalize();
    int32_t offset = 0;
    for (const TContentItem& item : content.Pars[par]->Content) {
      if (item.IsText()) {
        // Offset counts what lies before the item, so one more is within it: items of 5 and 3
        // characters are asked at 1 and 6.
        const TCharFormat format = content.Pars[par]->GetPlainFormat(offset + 1);
        if (!first) first = format;
        if (format[cpFont] != (*first)[cpFont] || format[cpSize] != (*first)[cpSize]) return false;
      }
      offset += item.Length();
    }
  }
  const TCharFormat there = GetFormatForText(doc);
  if (!first || FontManager->FontOf(there)->Symbol || FontManager->FontOf(*first)->Symbol) return false;
  content.FormatFont(content.GetMainTextRange(), {{cpFont, there[cpFont]}, {cpSize, there[cpSize]}});
  return true;
}

// Who wrote a text, and when, stays as it is shown: the document into which it comes would answer otherwise.
void KeepOrigin(TDoc& content, const TDocProps& props) {
  // While this scope lasts, the fields are computed with the properties of the document into which
  // they come. A result that differs from the text shown locks the field, and an equal one leaves
  // it free.
  const TValueScope other(content.Props, props);
  for (int i = 0; i < content.FieldObjects.Count(); i++) {
    TField& field = *content.FieldObjects[i];
    if (!field.IsField(ftCreateDate) && !field.IsField(ftAuthor)) continue;
    const std::optional<TFieldResult> result = ComputeFieldResult(content, field);
    if (result && result->Text != content.GetText(content.GetFieldRange(field), stPlain)) field.Flags |= ffLocked;
  }
}

// On web pages the larger of two spaces counts. Where the document adds them up, that one alone comes.
void LeaveSmallerSpaces(TDoc& content) {
  for (int par = 1; par <= content.GetStoryEnd(stMainText); par++) {
    // With 10 above and 14 of its own, a paragraph keeps 4, and with 14 above and 10 of its own,
    // 0: both add up to 14. Only the space before is changed and only the space after is read from
    // the neighbour, so no step disturbs the next. Where a table begins or ends, or one of the two
    // is zero or less, both stay.
    const int32_t above = content.Pars[par - 1]->Format[ppSpaceAfter], own = content.Pars[par]->Format[ppSpaceBefore];
    if (content.IsInTable(par - 1) != content.IsInTable(par) || std::min(above, own) <= 0) continue;
    content.Pars[par]->Format.Set(ppSpaceBefore, std::max(0, own - above));
  }
}

// The paragraph.
int GetPlace(const TDocFiles& doc, const TPasteData& data) {
  return data.AtCaret ? doc.Caret.Par : GetFirstSelectedPar(doc);
}

// A prepared item counts as from here although it comes as a file. RTF does so if it is marked as
// own or names this program with its present version as generator; a copy that names another
// version is from elsewhere, unless it is marked.
TPastedOrigin FindOrigin(const TPasteData& data) {
  if (data.Source == TPasteData::File) return data.Prepared == piNone ? poFile : poHere;
  const bool isOwn = data.Source == TPasteData::Rtf &&
                     (data.Own || data.Data.find("{\\*\\generator " + GetProgramAndVersion()) != std::string::npos);
  return isOwn ? poHere : poElsewhere;
}

// What was copied where no text has a format looks like its new place. Whole lines of it stay lines.
void TakePlainText(TDocFiles& doc, TPastedContent& content) {
  const std::unique_ptr<TDoc> text = content.Read(doc, content.Data, true).Doc;
  // Nothing has been changed yet, so what can't be read here goes on as formatted text.
  if (!text) return;
  TPasteData& data = content.Data;
  // From here on, ReadContent takes its branch for plain text.
  data.Source = TPasteData::PlainText;
  data.Text = GatherText(*text, {});
  const bool areLines = text->GetStoryEnd(stMainText) > 0;
  if (areLines && !data.FirstIsPart) content.Origin = poLines;
  // A last line that is whole must end like one, or it would run into the words behind it.
  if (areLines && !data.LastIsPart && !data.Text.ends_with(u'\n')) data.Text += u'\n';
}

// Lines with equally many tabs. A single one without an end may be a piece of text: it needs cells that wait for it.
void FindValues(TDocFiles& doc, TPastedContent& content) {
  const std::u16string& text = content.Data.Text;
  TValues rows = ReadQuotedLines(text, u'\t');
  const size_t count = rows[0].size();
  // Two lines with one tab each make two rows of two values. If one of them has no tab, the counts
  // 2 and 1 differ, and all of it stays text.
  if (count < 2 || std::ranges::any_of(rows, [&](const auto& row) { return row.size() != count; })) return;
  if (text.find_first_of(u"\r\n") == text.npos && !HasCellsForLine(doc, static_cast<int>(count))) return;
  content.Values = std::move(rows);
  content.Filling.emplace();
}

// As the text or the formatted content that it holds.
void TakeFile(TPastedContent& content) {
  // A copy, because Data is replaced as a whole below and what was asked for has to be put back
  // into it.
  const TPasteData asked = content.Data;
  const bool plain = IsPlainText(content.Text.Doc->Format);
  const std::u16string text = plain ? GatherText(*content.Text.Doc, {}) : u"";
  if (plain && content.Origin == poFile) content.Origin = poLines;
  // Plain text with drawn columns goes the other way, as RTF, and keeps its document.
  if (plain && !HasDrawnColumns(text)) {
    content.Data = TPasteData::FromText(text);
    content.Data.IsTextFile = content.Origin == poLines;
    content.Text.Doc.reset();
  } else {
    content.Data = TPasteData::FromRtf(content.Text.Doc->WriteBytes(dfRTF));
  }
  TPasteData& data = content.Data;
  data.Prepared = asked.Prepared;
  data.Select = asked.Select;
  data.AtCaret = asked.AtCaret;
  data.BehindOther = asked.BehindOther;
  data.PartialWords = asked.Prepared == piNone || asked.Prepared == piKeepFont;  // a sign belongs to its word
}

// Programs may offer no plain text beside their own.
void TakeTextAlone(TPastedContent& content) {
  std::u16string text = GatherText(*content.Text.Doc, {});
  // Then the document stays, and the content goes on as formatted.
  if (text.find_first_not_of(u"\r\n ") == text.npos) return;  // a picture, say
  // Line ends behind the last words are dropped: of "abc" with a line end, the last other
  // character is at 2, and 3 remain.
  text.resize(text.find_last_not_of(u"\r\n") + 1);
  const TPasteMode mode = content.Data.Mode;
  content.Data = TPasteData::FromText(text);
  content.Data.Mode = mode;
  content.Text.Doc.reset();
}

// A whole table that comes to selected cells gives its values, and content without tables gives
// its text. Anything else stays formatted. In the first two cases Text.Doc is gone afterwards, so
// callers must not hold on to it.
void TakeCurrentFormat(TDocFiles& doc, TPastedContent& content) {
  if (content.Data.Mode != pmCurrentFormat || !content.Text.Doc) return;
  if (IsSelectionInTables(doc) && content.IsWholeTable())
    content.TakeValuesOfCells();
  else if (content.Text.Doc->TableRows.Count() == 0)
    TakeTextAlone(content);
}

// False when there is none.
bool ReadFormattedText(TDocFiles& doc, TPastedContent& content) {
  TPasteData& data = content.Data;
  content.Text = content.Read(doc, data, true);
  if (!content.Text.Doc) return false;
  TDoc& text = *content.Text.Doc;
  content.Place = content.GetPlaceKind(doc);
  content.Origin = FindOrigin(data);
  // As an unsigned number, a negative selection is larger than ccTable and is turned away together
  // with those that are too large.
  if (data.Cells == ccNone && static_cast<uint32_t>(text.TableSelection) <= ccTable)
    data.Cells = TCopiedCells(text.TableSelection);
  if (data.Cells == ccNone && !data.Own && data.Prepared == piNone && data.Source != TPasteData::File) {
    const bool comesToCells = content.Place->InCell || doc.IsRowEnd(doc.Caret.Par);
    // TakeFontOfTable changes the content, so it must be asked last. The common format below is
    // read after it and thus includes the change.
    const bool takesFonts = comesToCells && content.IsWholeTable() && TakeFontOfTable(doc, text);
    content.Filling = {takesFonts, text.GetCommonCharFormat(text.GetDocumentRange())};
  }
  // These are read once, whatever questions that takes.
  if (data.Source == TPasteData::Html || (data.Source == TPasteData::Rtf && content.Text.HasAsked)) {
    // Later readings, as by ReadAgain or TakeWords, take this RTF, and Own keeps them quiet. But
    // Own would also make FindOrigin answer poHere, so Origin and Filling have to be settled
    // before.
    data.Source = TPasteData::Rtf;
    data.Data = text.WriteBytes(dfRTF);
    data.Own = true;
  } else if (data.Source == TPasteData::File) {
    TakeFile(content);
  }
  const bool isKnown = content.Origin == poHere || content.Origin == poFile;
  // What comes from here or from a file lay on paper if its label says nothing; of other content,
  // the ground remains unknown. This reads the data after TakeFile has made RTF of a file.
  content.Ground = ReadGround(content.Data.Data, isKnown ? std::optional(PaperGround) : std::nullopt);
  // This comes last, as it may drop the document that the steps above use. The answer is still
  // true, because the text or values are then in the content.
  TakeCurrentFormat(doc, content);
  return true;
}

}  // namespace

std::optional<TPastedContent> ReadContent(TDocFiles& doc, TPasteData data) {
  TPastedContent content;
  content.Data = std::move(data);
  // A reference, so that each test below sees the source as the steps before have left it.
  const TPasteData::TSource& source = content.Data.Source;
  if (source == TPasteData::Html && content.Data.Mode == pmCurrentFormat) {
    content.Text = content.Read(doc, content.Data, true, false);  // no text needs the pictures that it names
    TakeCurrentFormat(doc, content);
    // If that didn't make plain text of it, ReadFormattedText below reads the page once more, this
    // time with questions allowed.
    if (source == TPasteData::PlainText) return content;
  }
  if (source == TPasteData::Rtf && !IsPlainText(doc.Format) && ReadCopyLabel(content.Data.Data).IsPlainText)
    TakePlainText(doc, content);
  if (source == TPasteData::PlainText) {
    if (content.Data.IsTextFile) content.Origin = poLines;
    // In a list, the items that were copied replace the text, and FindValues then looks at them.
    if (!content.Data.Items.empty() && doc.Pars[GetPlace(doc, content.Data)]->GetList())
      content.Data.Text = content.Data.Items;
    FindValues(doc, content);
  }
  // Taken after the steps above, which may have put the text there. A link is judged by this
  // alone.
  bool isOfUse = !content.Data.Text.empty();
  if (source == TPasteData::Picture) {
    content.Picture = std::make_unique<TShape>(doc);
    isOfUse = SetInsertedPicture(*content.Picture, content.Data.Data);
  } else if (source != TPasteData::PlainText && source != TPasteData::Link) {
    isOfUse = ReadFormattedText(doc, content);
  }
  if (!isOfUse) return std::nullopt;
  return content;
}

TPlaceKind TPastedContent::GetPlaceKind(TDocFiles& doc) const {
  const int place = GetPlace(doc, Data);
  // A selection counts as a place in a table only if it stays within one and the content doesn't
  // go above its rows. The mark at a row's end is never a place within a cell.
  const bool goesIntoTable = Data.AtCaret || (IsSelectionInOneTable(doc) && !ComesAboveRows(doc));
  return {doc.GetStory(place), doc.IsNotePar(place), goesIntoTable && doc.IsInTable(place) && !doc.IsRowEnd(place)};
}

bool TPastedContent::ComesAboveRows(const TDocFiles& doc) const {
  return IsOrdinary() && !Data.AtCaret && IsLeftAboveRows(doc);
}

bool TPastedContent::IsFor(TDocFiles& doc) const { return Text.Doc && Place == GetPlaceKind(doc); }

// The bytes and their source come from the parameter, but the place is found through the member
// Data, so that a piece can be read for the same place as the whole. The content itself isn't
// changed, and an empty answer means that nothing could be read.
TPastedText TPastedContent::Read(TDocFiles& doc, const TPasteData& data, bool tables, bool asks) const {
  const TPlaceKind place = GetPlaceKind(doc);
  const TCopyLabel label = ReadCopyLabel(data.Data);
  auto content = std::make_unique<TDoc>();
  TStateFlags& flags = content->StateFlags;
  flags.set(sfOffscreen).set(sfAllowFinalCellEnd).set(sfQuietLoad, data.Own || !asks);
  flags.set(sfPasteIntoSubStory, place.Story != stMainText);
  flags.set(sfPasteIntoHeaderFooter, place.Story == stHeadersFooters);
  flags.set(sfPasteIntoNote, place.InNote);
  flags.set(sfPasteIntoTable, place.InCell);
  flags.set(sfFlattenTables, place.InCell && !tables);

  TDocOpeningOptions options =
      TDocOpeningOptions::FromBytes(data.Data, data.Source == TPasteData::Html ? ClipboardHtml : FormatOfCopy(doc));
  // A file without bytes is opened by its name, which then stands in Text.
  if (data.Source == TPasteData::File && data.Data.empty()) options = {.FileName = data.Text};
  options.Flags = ofForPaste | ofReadOnly | (data.Prepared != piNone ? ofPreparedItem : ofNone);
  options.InsertInto = &doc;
  // The selection is only the caret while the document loads. It must be back before ReplacesAll
  // is asked below, and the scope also ends when loading fails.
  std::optional<TValueScope<TCompoundFragment>> atCaret;  // the selected text stays
  if (Data.AtCaret || Data.ColumnBlock) atCaret.emplace(doc.Selection, TFragment{doc.Caret, doc.Caret});
  if (!content->Load(options)) return {};
  atCaret.reset();
  // One empty paragraph without shapes counts as nothing, although it was loaded.
  if (content->Pars.Count() == 1 && content->GetParLength(0) == 0 && content->Shapes.Count() == 0) return {};
  if (data.Source == TPasteData::Html && doc.StateFlags[sfSpacesAddUp]) LeaveSmallerSpaces(*content);
  if (place.InCell) {
    StayOnPage(*content);
  } else if (!IsPlainText(content->Format) && place.Story == stMainText) {
    FollowPageBreaks(doc, *content);
  }
  // Neither plain text nor prepared items have their styles fitted to the document.
  if (!IsPlainText(content->Format) && data.Prepared == piNone) {
    const int par = GetPlace(doc, Data);
    const bool isText = place.Story == stMainText && !place.InCell;
    const bool isOrdinary = label.IsOrdinary.has_value();
    if (isOrdinary || data.Source == TPasteData::File)
      SayLetters(content->Styles, FindLettersByHand(*content, isOrdinary));
    LeaveNote(doc, *content, place.InNote);
    // Only a copy from here can tell whether its style was chosen; for others the question stays
    // open.
    const auto choseNormal = FindOrigin(data) == poHere ? std::optional(!label.IsNormal) : std::nullopt;
    std::u16string ordinary;
    // Within cells, notes and other stories, and for web pages, the name stays empty. FollowStyles
    // gets the paragraph of the place instead where it isn't ordinary main text.
    if (isText && data.Source != TPasteData::Html)
      ordinary = TakeOrdinaryStyles(doc, *content, choseNormal, Data.IsCollected);
    FollowStyles(doc, *content, data.OneOfSeveral, isText ? nullptr : doc.Pars[par], ordinary);
    if (!ReplacesAll(doc)) FollowNotes(doc, *content);
  }
  if (!content->Hyphenation.Automatic) {
    KeepWordsWhole(doc.Styles, *content, doc.Hyphenation.Automatic && data.Source == TPasteData::File);
  }
  if (data.Prepared == piNone) KeepOrigin(*content, doc.Props);
  if (data.Source == TPasteData::Rtf && data.Prepared == piNone) TakeFontOfPlace(doc, label, *content);
  if (doc.DefaultLanguage != 0) content->FormatFont(content->GetDocumentRange(), {{cpLanguage, doc.DefaultLanguage}});
  // Measured before the document is moved into the answer, since the pointer is null afterwards.
  TTableRooms rooms = GetTableRooms(*content, label.Width);
  return {std::move(content), std::move(rooms), options.AskedForPictures};
}

void TPastedContent::ReadAgain(TDocFiles& doc) {
  Text = Read(doc, Data, true);
  Place = GetPlaceKind(doc);
  // The document just read has its first paragraph again, even if LeaveMarkOfOtherWords had taken
  // it from the last one.
  BeginsLine = false;
}

bool TPastedContent::HoldsWords() const {
  if (!Text.Doc) return false;
  const TComingText text = Describe(*Text.Doc);
  return text.IsSingle && !text.HasMark;
}

bool TPastedContent::IsOneLine() const {
  // Line ends behind the text don't count: in "abc" with one, 2 lies before 3. With a line end
  // between two letters, 2 lies behind 1. Text of line ends alone isn't a line, as nothing else is
  // found in it.
  if (Data.Source == TPasteData::PlainText)
    return Data.Text.find_last_not_of(u"\r\n") < Data.Text.find_first_of(u"\r\n");
  return Text.Doc && Text.Doc->GetStoryEnd(stMainText) == 0 && !Text.Doc->HoldsShapeSelection;
}

// Other programs put an empty paragraph behind a table that they copy.
bool TPastedContent::IsWholeTable() const {
  if (!Values.empty()) return true;
  if (!Text.Doc || !Text.Doc->IsInTable(0)) return false;
  const int behind = Text.Doc->GetTable(0).Last + 1, last = Text.Doc->GetStoryEnd(stMainText);
  // If the table ends at paragraph 7, the content is whole when 7 is the last, or when 8 is and
  // holds nothing.
  return behind > last || (behind == last && IsEmpty(*Text.Doc->Pars[last]));
}

// The copied cells without their formats.
void TPastedContent::TakeValuesOfCells() {
  TDoc& text = *Text.Doc;
  const TTable table = text.GetTable(0);
  TValues values(table.Rows.size());
  size_t columns = 0;
  for (const TTable::TCell& cell : table.Cells) {
    // The paragraph at a row's end is listed among the cells but has no value.
    if (text.IsRowEnd(cell.First)) continue;
    std::vector<std::u16string>& row = values[static_cast<size_t>(cell.Row)];
    // One less than the length leaves out the mark that ends the cell.
    row.push_back(text.GetRangeText({{cell.First, 0}, {cell.Last, text.GetParLength(cell.Last) - 1}}));
    columns = std::max(columns, row.size());
  }
  // Shorter rows get empty values at their end, so that all are equally long: rows of 3 and 2 both
  // become 3.
  for (std::vector<std::u16string>& row : values) row.resize(columns);
  // This drops the document to which text refers, so nothing may use it afterwards.
  TakeValues(std::move(values));
}

void TPastedContent::TakeValues(TValues values) {
  Values = std::move(values);
  const TPasteMode mode = Data.Mode;
  std::u16string text;  // for a place within a cell
  for (const std::vector<std::u16string>& row : Values) {
    // Addresses are compared, not values, because a later row or value may equal the first. Two
    // rows of two become a, tab, b, line end, c, tab, d.
    if (&row != &Values[0]) text += u'\r';
    for (const std::u16string& value : row) text += (&value == &row[0] ? u"" : u"\t") + value;
  }
  Data = TPasteData::FromText(std::move(text));
  Data.Mode = mode;
  Text.Doc.reset();
  // One that ReadFormattedText has already found is kept, with the format that it read from the
  // cells.
  if (!Filling) Filling.emplace();
}

TPasteData TPastedContent::Piece(const TFragment& range) const {
  // An empty range makes empty data, without asking the document to write it.
  return TPasteData::FromRtf(IsFragmentEmpty(range) ? "" : Text.Doc->WriteRanges(range));
}

std::vector<TPasteData> TPastedContent::Paragraphs(size_t most) const {
  std::vector<TPasteData> pieces;
  if (Data.Source == TPasteData::Picture) return {Data};
  if (Data.Source == TPasteData::PlainText) {
    const std::u16string& text = Data.Text;
    const size_t last = text.find_last_not_of(u"\r\n") + 1;
    TPasteData piece = Data;
    piece.Text.clear();
    for (size_t from = 0; from < text.size();) {
      // The piece numbered most takes all that is left up to the last words. From "a", "b" and
      // "c", each with a line end, and most = 2 come "a" and then "b" and "c" with the line end
      // between them, but not the one behind. With most = 0 each line stays alone.
      const size_t start = pieces.size() + 1 == most ? std::max(from, last) : from;
      const size_t end = std::min(text.find_first_of(u"\r\n", start), text.size());
      pieces.push_back(piece);
      pieces.back().Text = text.substr(from, end - from);
      // A carriage return with a line feed is one line end. Counted as two, it would make an empty
      // piece after each line.
      from = end + (text.compare(end, 2, u"\r\n") == 0 ? 2 : 1);
    }
    return pieces;
  }
  const TDoc& doc = *Text.Doc;
  for (const auto& [first, last] : PlacesOfParagraphs(most)) {
    const char16_t mark = doc.Pars[last]->GetLastChar();
    const bool marked = mark == scParEnd || mark == scCellEnd || mark == scSectionBreak;
    // The bool counts as 1, so a mark at the end is left out of the piece.
    pieces.push_back(Piece({{first, 0}, {last, doc.GetParLength(last) - marked}}));
  }
  return pieces;
}

std::vector<TParBlock> TPastedContent::PlacesOfParagraphs(size_t most) const {
  std::vector<TParBlock> places;
  const TDoc& doc = *Text.Doc;
  const int end = doc.GetStoryEnd(stMainText);
  int last = end;
  while (last > 0 && IsEmpty(*doc.Pars[last])) last--;
  for (int par = 0; par <= end; par++) {
    if (doc.IsRowEnd(par)) continue;
    const int first = par;
    // With paragraphs 0 to 5, of which 5 is empty, and most = 2, the places are 0, 1 to 4, and 5:
    // empty ones at the end aren't drawn into the large piece, but get places of their own.
    if (places.size() + 1 == most) par = std::max(par, last);
    places.push_back({first, par});
  }
  return places;
}

// The piece is read completely before anything is replaced. If that fails, Data and Text stay as
// they were and still belong together.
void TPastedContent::TakeWords(TDocFiles& doc, int last) {
  TPasteData words = Data;
  words.Data = Piece({{0, 0}, {last, Text.Doc->GetParLength(last) - 1}}).Data;
  words.Cells = ccNone;
  TPastedText text = Read(doc, words, true);
  if (!text.Doc) return;
  Data = std::move(words);
  Text = std::move(text);
}

// At the beginning of a line, it could also be an empty one that was meant; a heading or an item isn't.
void TPastedContent::LeaveMarkOfOtherWords(bool isAtBeginning) {
  TDoc& text = *Text.Doc;
  if (Origin == poFile || Data.Prepared != piNone || text.GetStoryEnd(stMainText) == 0) return;
  TPar& first = *text.Pars[0];
  if (text.Sections.size() > 1 || !first.EndsWithMark(scParEnd) || text.IsInTable(0) || !IsEmpty(first)) return;
  if (KindOf(first) == mkText && (isAtBeginning || Data.BeginsChapter)) return;
  // Removes the empty paragraph with its mark; the test of the story's end above makes sure that
  // another follows.
  text.DeleteText({{0, 0}, {1, 0}});
  // If only one paragraph is left, it would look like mere words. This makes Describe say that it
  // isn't single.
  BeginsLine = true;
}

TComingText TPastedContent::Describe(const TDoc& text) const {
  const TPar& first = *text.Pars[0];
  // A mark alone has the length 1, and so has a letter without a mark. Only the first is no text.
  const bool hasText = first.Length() > 1 || !first.EndsWithMark(scParEnd);
  return {.IsSingle = text.GetStoryEnd(stMainText) == 0 && !text.IsInTable(0) && !first.GetSectionBreak() && hasText &&
                      !BeginsLine,
          .HasMark = Origin == poFile || EndsPar(text),
          .IsFromElsewhere = Origin == poElsewhere || Origin == poLines,
          .Kind = KindOf(first),
          .FirstIsPart = Data.FirstIsPart,
          .LastIsPart = Data.LastIsPart,
          .BeginsWithTable = text.IsInTable(0) && Data.Cells != ccRows,
          .IsMark = text.GetStoryEnd(stMainText) == 0 && !hasText,
          .EndsWithEmptyLine = Origin != poElsewhere && text.GetStoryEnd(stMainText) > 0 && !EndsBehindColumns(text) &&
                               text.Pars[text.GetStoryEnd(stMainText)]->GetText() == std::u16string(1, scParEnd)};
}

// Those that aren't whole begin among the words of the place.
TComingText TPastedContent::DescribeLines() const {
  // A line with its end is both single and marked. Whole lines, known by poLines, don't begin as
  // part of the words there, and neither does a single one.
  return {.IsSingle = IsOneLine(),
          .HasMark = Data.Text.find_first_of(u"\r\n") != Data.Text.npos,
          .IsFromElsewhere = true,
          .Kind = mkText,
          .FirstIsPart = !IsOneLine() && Origin != poLines};
}

// A piece of words says nothing of what lay under them, but that of a cell does.
std::optional<TDocColor> TPastedContent::FindGround(const TPasteData& piece) const {
  const std::optional<TDocColor> ground = ReadGround(piece.Data, Ground);
  // Paper says no more than a missing ground: both give way to the ground of the whole content. A
  // piece with cell colours still answers nothing, since no value isn't equal to paper.
  return ground == PaperGround ? Ground : ground;
}

// Holds for content without items, too. One item of another kind, such as a tag other than these
// two, is enough for false.
bool NamesNoObjects(const TContent& content) {
  return std::all_of(content.begin(), content.end(), [](const TContentItem& item) {
    return item.IsText() || item.IsProp() || item.IsTag(tkChar) || item.IsTag(tkCellEnd);
  });
}
