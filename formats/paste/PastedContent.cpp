// The content of a paste: it is read for its place, which changes nothing there.
#include <algorithm>

#include "document/layout/FieldResults.h"
#include "document/model/FieldCodes.h"
#include "document/model/FieldTypes.h"
#include "document/model/ParKinds.h"
#include "document/model/StateFlags.h"
#include "document/view/CaretFormat.h"
#include "document/view/SelectionQueries.h"
#include "editing/Actions.h"
#include "editing/fields/TypingInFields.h"
#include "editing/formatting/ListItems.h"
#include "editing/pages/NoteLook.h"
#include "editing/tables/QuotedLists.h"
#include "editing/text/BreakFormat.h"
#include "editing/text/CarriedPictures.h"
#include "editing/text/ManyEdits.h"
#include "formats/FileFormats.h"
#include "formats/native/rtf/CopyLabel.h"
#include "formats/native/text/DrawnColumns.h"
#include "formats/native/text/TextWriter.h"
#include "formats/paste/Adoption.h"
#include "formats/paste/LetterColors.h"
#include "formats/paste/Paster.h"
#include "formats/paste/StylesThatMeet.h"
#include "formats/pictures/PictureBytes.h"
#include "foundation/core/DocFormats.h"
#include "foundation/core/Errors.h"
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
bool EndsWithMark(const TDoc& content) {
  const TPar& last = *content.Pars[content.GetStoryEnd(stMainText)];
  const char16_t mark = last.GetLastChar();
  return last.Length() == 0 || mark == scParEnd || mark == scRowEnd || mark == scSectionBreak;
}

// What lay under copied words; several cells may each have had another colour.
std::optional<TDocColor> ReadGround(const std::string& rtf, std::optional<TDocColor> unsaid) {
  const TCopyLabel label = ReadCopyLabel(rtf);
  if (label.CellColor) return std::nullopt;
  return label.Ground ? label.Ground : unsaid;
}

// Cells of a spreadsheet come without a table of fonts. Their text takes font and size of the place; beside a heading,
// those of ordinary text.
void TakeFontOfPlace(TDocFiles& doc, const std::string& rtf, TDoc& content) {
  const TCopyLabel label = ReadCopyLabel(rtf);
  if (label.Fonts) return;
  TCharFormat there = GetFormatForText(doc);
  if (content.IsInTable(0) && IsHeading(*doc.Pars[doc.GetSelStartPos().Par]))
    doc.Styles[std::max(0, doc.Styles.IndexOfId(siNormal))]->ResolveFormat(&there, nullptr);
  if (!FontManager->FontOf(there)->Symbol) content.FormatFont(content.GetDocumentRange(), {{cpFont, there[cpFont]}});
  if (!label.FontSize) content.FormatFont(content.GetDocumentRange(), {{cpSize, there[cpSize]}});
}

// Values that fill a table look like those beside them, unless some of them have a font or size of their own. True when
// they do. Programs put an empty paragraph of another size behind their table.
bool TakeFontOfTable(TDocFiles& doc, TDoc& content) {
  std::optional<TCharFormat> first;
  const int last = content.GetTable(0).Last;
  for (int par = 0; par <= last; par++) {
    content.Pars[par]->Normalize();
    int32_t offset = 0;
    for (const TContentItem& item : content.Pars[par]->Content) {
      if (item.IsText()) {
        const TCharFormat format = content.Pars[par]->GetPlainFormat(offset + 1);
        if (!first) first = format;
        if (format[cpFont] != (*first)[cpFont] || format[cpSize] != (*first)[cpSize]) return false;
      }
      offset += item.Length();
    }
  }
  const TCharFormat there = GetFormatForText(doc);
  if (!first || FontManager->FontOf(there)->Symbol || FontManager->FontOf(*first)->Symbol) return false;
  content.FormatFont(content.GetDocumentRange(), {{cpFont, there[cpFont]}, {cpSize, there[cpSize]}});
  return true;
}

}  // namespace

int TPaster::GetPlace() const { return data_.AtCaret ? doc_.Caret.Par : GetFirstSelectedPar(doc_); }

TPaster::TPlaceKind TPaster::GetPlaceKind() const {
  const int place = GetPlace();
  return {doc_.GetStory(place), doc_.IsNotePar(place), doc_.IsInTable(place) && !doc_.IsRowEnd(place)};
}

// Who wrote a text, and when, stays as it is shown: the document into which it comes would answer otherwise.
static void KeepOrigin(TDoc& content, const TDocProps& props) {
  const TValueScope other(content.Props, props);
  for (int i = 0; i < content.FieldObjects.Count(); i++) {
    TField& field = *content.FieldObjects[i];
    if (!field.IsField(ftCreateDate) && !field.IsField(ftAuthor)) continue;
    const std::optional<TFieldResult> result = ComputeFieldResult(content, field);
    if (result && result->Text != content.GetText(content.GetFieldRange(field), stPlain)) field.Flags |= ffLocked;
  }
}

// On web pages the larger of two spaces counts. Where the document adds them up, that one alone comes.
static void LeaveSmallerSpaces(TDoc& content) {
  for (int par = 1; par <= content.GetStoryEnd(stMainText); par++) {
    const int32_t above = content.Pars[par - 1]->Format[ppSpaceAfter], own = content.Pars[par]->Format[ppSpaceBefore];
    if (content.IsInTable(par - 1) != content.IsInTable(par) || std::min(above, own) <= 0) continue;
    content.Pars[par]->Format.Set(ppSpaceBefore, std::max(0, own - above));
  }
}

std::unique_ptr<TDoc> TPaster::Load(const TPasteData& data, bool tables, bool asks) {
  const TPlaceKind place = GetPlaceKind();
  auto content = std::make_unique<TDoc>();
  TStateFlags& flags = content->StateFlags;
  flags.set(sfOffscreen).set(sfAllowFinalCellEnd).set(sfQuietLoad, data.Own || !asks);
  flags.set(sfPasteIntoSubStory, place.Story != stMainText);
  flags.set(sfPasteIntoHeaderFooter, place.Story == stHeadersFooters);
  flags.set(sfPasteIntoNote, place.InNote);
  flags.set(sfPasteIntoTable, place.InCell);
  flags.set(sfFlattenTables, place.InCell && !tables);

  TDocOpeningOptions options =
      TDocOpeningOptions::FromBytes(data.Data, data.Source == TPasteData::Html ? ClipboardHtml : FormatOfCopy(doc_));
  if (data.Source == TPasteData::File && data.Data.empty()) options = {.FileName = data.Text};
  options.Flags = ofForPaste | ofReadOnly | (data.Prepared != piNone ? ofPreparedItem : ofNone);
  options.InsertInto = &doc_;
  std::optional<TValueScope<TCompoundFragment>> atCaret;  // the selected text stays
  if (data_.AtCaret || data_.ColumnBlock) atCaret.emplace(doc_.Selection, TFragment{doc_.Caret, doc_.Caret});
  if (!content->Load(options)) return nullptr;
  atCaret.reset();
  asked_ |= options.AskedForPictures;
  if (content->Pars.Count() == 1 && content->GetParLength(0) == 0 && content->Shapes.Count() == 0) return nullptr;
  if (data.Source == TPasteData::Html && doc_.StateFlags[sfSpacesAddUp]) LeaveSmallerSpaces(*content);
  if (place.InCell) {
    StayOnPage(*content);
  } else if (!IsPlainText(content->Format) && place.Story == stMainText) {
    FollowPageBreaks(doc_, *content);
  }
  if (!IsPlainText(content->Format) && data.Prepared == piNone) {
    const int par = data_.AtCaret ? doc_.Caret.Par : GetFirstSelectedPar(doc_);
    const bool isText = place.Story == stMainText && !place.InCell;
    const bool isOrdinary = ReadCopyLabel(data.Data).IsOrdinary.has_value();
    if (isOrdinary || data.Source == TPasteData::File)
      SayLetters(content->Styles, FindLettersByHand(*content, isOrdinary));
    LeaveNote(doc_, *content, place.InNote);
    FollowStyles(doc_, *content, data.OneOfSeveral, isText ? nullptr : doc_.Pars[par]);
    if (!ReplacesAll(doc_)) FollowNotes(doc_, *content);
  }
  if (!content->Hyphenation.Automatic) {
    KeepWordsWhole(doc_.Styles, *content, doc_.Hyphenation.Automatic && data.Source == TPasteData::File);
  }
  if (data.Prepared == piNone) KeepOrigin(*content, doc_.Props);
  if (data.Source == TPasteData::Rtf && data.Prepared == piNone) TakeFontOfPlace(doc_, data.Data, *content);
  if (doc_.DefaultLanguage != 0) content->FormatFont(content->GetDocumentRange(), {{cpLanguage, doc_.DefaultLanguage}});
  tableRooms_ = GetTableRooms(*content, ReadCopyLabel(data.Data).Width);
  return content;
}

bool TPaster::Prepare() {
  if (data_.Source == TPasteData::Html && data_.Mode == pmCurrentFormat) {
    content_ = Load(data_, true, false);  // no text needs the pictures that it names
    TakeCurrentFormat();
    if (data_.Source == TPasteData::PlainText) return true;
    content_.reset();  // it is more than text
  }
  if (data_.Source == TPasteData::Rtf && !IsPlainText(doc_.Format) && ReadCopyLabel(data_.Data).IsPlainText)
    TakePlainText();
  if (data_.Source == TPasteData::PlainText) {
    if (!data_.Items.empty() && doc_.Pars[GetPlace()]->GetList()) data_.Text = data_.Items;
    FindValues();
  }
  if (data_.Source == TPasteData::PlainText || data_.Source == TPasteData::Link) return !data_.Text.empty();
  if (data_.Source == TPasteData::Picture) {
    picture_ = std::make_unique<TShape>(doc_);
    return SetInsertedPicture(*picture_, data_.Data);
  }
  if (content_ && readFor_ == GetPlaceKind()) return true;
  content_ = Load(data_, true);
  if (!content_) return false;
  readFor_ = GetPlaceKind();
  if (data_.Cells == ccNone && static_cast<uint32_t>(content_->TableSelection) <= ccTable) {
    data_.Cells = TCopiedCells(content_->TableSelection);
  }
  fillsIn_ = data_.Cells == ccNone && !data_.Own && data_.Prepared == piNone && data_.Source != TPasteData::File;
  takesFonts_ = fillsIn_ && readFor_->InCell && IsWholeTable() && TakeFontOfTable(doc_, *content_);
  if (fillsIn_) common_ = content_->GetCommonCharFormat(content_->GetDocumentRange());
  const auto namesThisProgram = [&] {
    return data_.Data.find("{\\*\\generator " + GetProgramAndVersion()) != std::string::npos;
  };
  foreign_ |= data_.Source == TPasteData::Html || (data_.Source == TPasteData::File && data_.Prepared == piNone) ||
              (data_.Source == TPasteData::Rtf && !data_.Own && !namesThisProgram());
  // These are read once, whatever questions that takes.
  if (data_.Source == TPasteData::Html || (data_.Source == TPasteData::Rtf && asked_)) {
    data_.Source = TPasteData::Rtf;
    data_.Data = content_->WriteBytes(dfRTF);
    data_.Own = true;
  } else if (data_.Source == TPasteData::File) {
    TakeFile();
  }
  ground_ = ReadGround(data_.Data, foreign_ && !isFile_ ? std::nullopt : std::optional(PaperGround));
  TakeCurrentFormat();
  return true;
}

// As the text or the formatted content that it holds.
void TPaster::TakeFile() {
  const TPasteData asked = data_;
  isWholeText_ = asked.Prepared == piNone;
  const bool plain = IsPlainText(content_->Format);
  const std::u16string text = plain ? GatherText(*content_, {}) : u"";
  if (plain && !HasDrawnColumns(text)) {
    data_ = TPasteData::FromText(text);
    content_.reset();
  } else {
    isFile_ = !plain && asked.Prepared == piNone;
    data_ = TPasteData::FromRtf(content_->WriteBytes(dfRTF));
  }
  data_.Prepared = asked.Prepared;
  data_.Select = asked.Select;
  data_.AtCaret = asked.AtCaret;
  data_.BehindOther = asked.BehindOther;
  data_.PartialWords = asked.Prepared == piNone || asked.Prepared == piKeepFont;  // a sign belongs to its word
}

void TPaster::TakeCurrentFormat() {
  if (data_.Mode != pmCurrentFormat || !content_) return;
  if (IsSelectionInOneTable(doc_) && IsWholeTable())
    TakeValuesOfCells();
  else if (content_->TableRows.Count() == 0)
    TakeTextAlone();
}

// Programs may offer no plain text beside their own.
void TPaster::TakeTextAlone() {
  std::u16string text = GatherText(*content_, {});
  if (text.find_first_not_of(u"\r\n ") == text.npos) return;  // a picture, say
  text.resize(text.find_last_not_of(u"\r\n") + 1);
  const TPasteMode mode = data_.Mode;
  data_ = TPasteData::FromText(text);
  data_.Mode = mode;
  content_.reset();
}

// What was copied where no text has a format looks like its new place. Whole lines of it stay lines.
void TPaster::TakePlainText() {
  const std::unique_ptr<TDoc> content = Load(data_, true);
  if (!content) return;
  data_.Source = TPasteData::PlainText;
  data_.Text = GatherText(*content, {});
  const bool areLines = content->GetStoryEnd(stMainText) > 0;
  isWholeText_ = areLines && !data_.FirstIsPart;
  if (areLines && !data_.LastIsPart && !data_.Text.ends_with(u'\n')) data_.Text += u'\n';
}

// Other programs put an empty paragraph behind a table that they copy.
bool TPaster::IsWholeTable() const {
  if (!values_.empty()) return true;
  if (!content_ || !content_->IsInTable(0)) return false;
  const int behind = content_->GetTable(0).Last + 1, last = content_->GetStoryEnd(stMainText);
  return behind > last || (behind == last && IsEmpty(*content_->Pars[last]));
}

// Lines with equally many tabs. A single one without an end may be a piece of text: it needs cells that wait for it.
void TPaster::FindValues() {
  values_.clear();
  std::vector<std::vector<std::u16string>> rows = ReadQuotedLines(data_.Text, u'\t');
  const size_t count = rows[0].size();
  if (count < 2 || std::ranges::any_of(rows, [&](const auto& row) { return row.size() != count; })) return;
  if (data_.Text.find_first_of(u"\r\n") == std::u16string::npos && !HasCellsForLine(static_cast<int>(count))) return;
  values_ = std::move(rows);
  fillsIn_ = true;
}

// The copied cells without their formats.
void TPaster::TakeValuesOfCells() {
  const TTable table = content_->GetTable(0);
  std::vector<std::vector<std::u16string>> values(table.Rows.size());
  size_t columns = 0;
  for (const TTable::TCell& cell : table.Cells) {
    if (content_->IsRowEnd(cell.First)) continue;
    std::vector<std::u16string>& row = values[static_cast<size_t>(cell.Row)];
    row.push_back(content_->GetRangeText({{cell.First, 0}, {cell.Last, content_->GetParLength(cell.Last) - 1}}));
    columns = std::max(columns, row.size());
  }
  for (std::vector<std::u16string>& row : values) row.resize(columns);
  TakeValues(std::move(values));
}

void TPaster::TakeValues(std::vector<std::vector<std::u16string>> values) {
  values_ = std::move(values);
  const TPasteMode mode = data_.Mode;
  std::u16string text;  // for a place within a cell
  for (const std::vector<std::u16string>& row : values_) {
    if (&row != &values_[0]) text += u'\r';
    for (const std::u16string& value : row) text += (&value == &row[0] ? u"" : u"\t") + value;
  }
  data_ = TPasteData::FromText(std::move(text));
  data_.Mode = mode;
  content_.reset();
  fillsIn_ = true;
}

TPasteData TPaster::Piece(const TFragment& range) {
  return TPasteData::FromRtf(IsFragmentEmpty(range) ? "" : content_->WriteRanges(range));
}

std::vector<TPasteData> TPaster::Paragraphs(size_t most) {
  std::vector<TPasteData> pieces;
  if (data_.Source == TPasteData::Picture) return {data_};
  if (data_.Source == TPasteData::PlainText) {
    const std::u16string& text = data_.Text;
    const size_t last = text.find_last_not_of(u"\r\n") + 1;
    TPasteData piece = data_;
    piece.Text.clear();
    for (size_t from = 0; from < text.size();) {
      const size_t start = pieces.size() + 1 == most ? std::max(from, last) : from;
      const size_t end = std::min(text.find_first_of(u"\r\n", start), text.size());
      pieces.push_back(piece);
      pieces.back().Text = text.substr(from, end - from);
      from = end + (text.compare(end, 2, u"\r\n") == 0 ? 2 : 1);
    }
    return pieces;
  }
  const int end = content_->GetStoryEnd(stMainText);
  int last = end;
  while (last > 0 && IsEmpty(*content_->Pars[last])) last--;
  for (int par = 0; par <= end; par++) {
    if (content_->IsRowEnd(par)) continue;
    const int first = par;
    if (pieces.size() + 1 == most) par = std::max(par, last);
    const char16_t mark = content_->Pars[par]->GetLastChar();
    const bool marked = mark == scParEnd || mark == scCellEnd || mark == scSectionBreak;
    pieces.push_back(Piece({{first, 0}, {par, content_->GetParLength(par) - marked}}));
  }
  return pieces;
}

// All that comes in up to the mark of a paragraph.
void TPaster::TakeWords(int last) {
  TPasteData words = data_;
  words.Data = Piece({{0, 0}, {last, content_->GetParLength(last) - 1}}).Data;
  words.Cells = ccNone;
  if (std::unique_ptr<TDoc> content = Load(words, true)) {
    data_ = std::move(words);
    content_ = std::move(content);
  }
}

// The mark behind words that were not copied themselves says only that the rest begins a line. Without words before the
// place, it could also be an empty line that was meant; that of a heading or an item isn't.
void TPaster::LeaveMarkOfOtherWords() {
  if (isFile_ || data_.Prepared != piNone || content_->GetStoryEnd(stMainText) == 0) return;
  TPar& first = *content_->Pars[0];
  if (content_->Sections.size() > 1 || !first.EndsWithMark(scParEnd) || content_->IsInTable(0) || !IsEmpty(first))
    return;
  const TDocPos place = doc_.GetSelStartPos();
  if (KindOf(first) == mkText && doc_.Pars[place.Par]->OnlyBreaksBefore(place.Offset)) return;
  content_->DeleteText({{0, 0}, {1, 0}});
  beginsLine_ = true;
}

TComingText TPaster::Describe(const TDoc& content) const {
  const TPar& first = *content.Pars[0];
  const bool hasText = first.Length() > 1 || !first.EndsWithMark(scParEnd);
  return {.IsSingle = content.GetStoryEnd(stMainText) == 0 && !content.IsInTable(0) && !first.GetSectionBreak() &&
                      hasText && !beginsLine_,
          .HasMark = isFile_ || EndsWithMark(content),
          .IsFromElsewhere = foreign_ && !isFile_,
          .Kind = KindOf(first),
          .FirstIsPart = data_.FirstIsPart,
          .LastIsPart = data_.LastIsPart,
          .BeginsWithTable = content.IsInTable(0) && (data_.Cells == ccNone || data_.Cells == ccTable)};
}

// A piece of words says nothing of what lay under them, but that of a cell does.
std::optional<TDocColor> TPaster::FindGround(const TPasteData& data) const {
  const std::optional<TDocColor> ground = ReadGround(data.Data, ground_);
  return ground == PaperGround ? ground_ : ground;
}
