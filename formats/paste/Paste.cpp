// Pasting: reading the content, choosing the way, and the ways that need no table.
#include <algorithm>

#include "document/layout/FieldResults.h"
#include "document/model/FieldCodes.h"
#include "document/model/FieldTypes.h"
#include "document/model/ParKinds.h"
#include "document/model/StateFlags.h"
#include "document/view/CaretFormat.h"
#include "document/view/FoldedSelection.h"
#include "document/view/SelectionQueries.h"
#include "editing/ActionKinds.h"
#include "editing/Actions.h"
#include "editing/Refusals.h"
#include "editing/fields/Prompts.h"
#include "editing/fields/TypingInFields.h"
#include "editing/formatting/DropCaps.h"
#include "editing/formatting/Lists.h"
#include "editing/formatting/PastedLists.h"
#include "editing/pages/NoteLook.h"
#include "editing/places/CollapsedText.h"
#include "editing/tables/QuotedLists.h"
#include "editing/text/BreakFormat.h"
#include "editing/text/CaretScope.h"
#include "editing/text/CarriedPictures.h"
#include "editing/text/JoinedText.h"
#include "editing/text/Languages.h"
#include "editing/text/ManyEdits.h"
#include "editing/text/MultipleTyping.h"
#include "editing/text/PictureRoom.h"
#include "editing/text/RaisedText.h"
#include "editing/text/SpaceAtGap.h"
#include "editing/text/WholeParagraphs.h"
#include "editing/undo/UndoKinds.h"
#include "formats/FileFormats.h"
#include "formats/native/text/DrawnColumns.h"
#include "formats/native/text/TextWriter.h"
#include "formats/paste/Adoption.h"
#include "formats/paste/LetterColors.h"
#include "formats/paste/Paster.h"
#include "formats/paste/StylesThatMeet.h"
#include "formats/pictures/PictureBytes.h"
#include "foundation/core/DocFormats.h"
#include "foundation/core/Errors.h"
#include "foundation/core/Host.h"
#include "foundation/core/Progress.h"
#include "foundation/core/ValueScope.h"
#include "foundation/managers/Fonts.h"
#include "foundation/settings/EditOptions.h"
#include "foundation/settings/ProgramVersion.h"
#include "foundation/text/Encoding.h"
#include "foundation/text/Tables.h"
#include "foundation/text/Text.h"
#include "platform/Nls.h"

namespace {

// Perhaps a mark and blanks, but neither text nor shapes.
bool IsEmpty(TPar& par) {
  par.Normalize();
  const auto isBlank = [](char16_t c) { return c == scParEnd || BlankChars.Contains(c); };
  return std::ranges::all_of(par.GetText(), isBlank) && !par.Has(pfAnchoredShapes);
}

// That of the place, if the text may be in it; 0 leaves it to the keyboard.
int32_t GetLanguageForText(TDocEditing& doc, std::u16string_view text) {
  const auto letter = std::ranges::find_if(text, IsCharAlphaW);
  const int32_t language = doc.GetCaretLanguage();
  const bool fits = letter == text.end() || IsWrittenWith(*letter, language);
  return fits && !doc.StateFlags[sfFreshDocument] ? language : 0;
}

bool NamesNoObjects(const TTextBlock& block) {
  return NamesNoObjects(block.Tail) && std::ranges::all_of(block.Pars, [](const TTextBlock::TBlockPar& par) {
           return (!par.Format || (*par.Format)[ppList] <= 0) && NamesNoObjects(par.Content);
         });
}

bool EndsSection(const TPar& par) { return par.EndsWithMark(scSectionBreak); }

// All text of paragraphs, but a mark that stays: the last one of the text, or of a header, and that above a table do
// also when selected.
bool HoldsWholeLines(TDocFiles& doc, const TFragment& range) {
  const int last = range.End.Par;
  if (range.Start.Offset > 0 || last >= doc.Pars.Count()) return false;
  if (!doc.Pars[last]->EndsWithMark(scParEnd) && !EndsSection(*doc.Pars[last])) return false;
  const int32_t mark = doc.GetParLength(last) - 1;
  const bool stays = last == doc.GetAreaEnd(last) || (!doc.IsInTable(last) && doc.IsInTable(last + 1));
  return range.End.Offset > 0 && (range.End.Offset == mark || (range.End.Offset > mark && stays));
}

// With another one behind it: what comes between them leaves no empty one.
bool EndsLineOfText(TDocFiles& doc, const TDocPos& pos) {
  return pos.Offset == doc.GetParLength(pos.Par) - 1 && doc.Pars[pos.Par]->EndsWithMark(scParEnd) &&
         pos.Par < doc.GetStoryEnd(stMainText) && !doc.IsInTable(pos.Par + 1);
}

// A section's end may have an empty paragraph without a mark behind it.
bool EndsWithMark(const TDoc& content) {
  const TPar& last = *content.Pars[content.GetStoryEnd(stMainText)];
  const char16_t mark = last.GetLastChar();
  return last.Length() == 0 || mark == scParEnd || mark == scRowEnd || mark == scSectionBreak;
}

// Whole paragraphs that would make the words before them a part of their heading, list or table, or take from a heading
// there what it is; and a whole document, unless it comes into a sentence. A file of a single paragraph goes on with
// the sentence behind a space.
bool BeginsApart(TDocFiles& doc, TDoc& content, bool isFile) {
  const TPar &place = *doc.Pars[doc.Caret.Par], &first = *content.Pars[0];
  const bool isSingle = content.GetStoryEnd(stMainText) == 0;
  if (isFile) return !isSingle || !BlankChars.Contains(place.GetChar(doc.Caret.Offset - 1));
  if (content.HoldsLastSection && !isSingle && doc.Caret.Offset == place.Length() - 1) return true;
  return IsHeading(first) || content.IsInTable(0) || first.GetList() || IsHeading(place);
}

// What comes back there continues the words from which it was cut.
bool WasCutHere(const TDocFiles& doc) {
  if (!doc.CanUndo()) return false;
  const TCompoundFragment& cut = doc.UndoSteps[static_cast<size_t>(doc.UndoIndex)]->SelectionBefore;
  return !cut.IsCaretOnly() && cut[0].Start.Par == doc.Caret.Par &&
         std::abs(cut[0].Start.Offset - doc.Caret.Offset) <= 1;  // a space may have come or gone there
}

// Cells of a spreadsheet come without a table of fonts. Their text takes font and size of the place; beside a heading,
// those of ordinary text.
void TakeFontOfPlace(TDocFiles& doc, const std::string& rtf, TDoc& content) {
  if (rtf.find("\\fonttbl") != rtf.npos) return;
  TCharFormat there = GetFormatForText(doc);
  if (content.IsInTable(0) && IsHeading(*doc.Pars[doc.GetSelStartPos().Par]))
    doc.Styles[std::max(0, doc.Styles.IndexOfId(siNormal))]->ResolveFormat(&there, nullptr);
  if (!FontManager->FontOf(there)->Symbol) content.FormatFont(content.GetDocumentRange(), {{cpFont, there[cpFont]}});
  if (rtf.find("\\fs") == rtf.npos) content.FormatFont(content.GetDocumentRange(), {{cpSize, there[cpSize]}});
}

// Values that fill a table look like those beside them, unless some of them have a font or size of their own. True when
// they do.
bool TakeFontOfTable(TDocFiles& doc, TDoc& content) {
  std::optional<TCharFormat> first;
  for (int par = 0; par <= content.GetStoryEnd(stMainText); par++) {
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

// What this program says of the place where something was copied.
std::optional<int32_t> ReadOfPlace(const std::string& rtf, std::string_view word) {
  const size_t at = rtf.find(word);
  return at == rtf.npos ? std::nullopt : std::optional(std::atoi(rtf.c_str() + at + word.size()));
}

// What lay under copied words; several cells may each have had another colour.
std::optional<TDocColor> ReadGround(const std::string& rtf, std::optional<TDocColor> unsaid) {
  if (rtf.find("\\clcbpat") != rtf.npos) return std::nullopt;
  const std::optional<TDocColor> ground = ReadOfPlace(rtf, "\\copiedground");
  return ground ? ground : unsaid;
}

struct TPastedPictures {
  TPictureColumns FromColumns;   // those that follow the change of their column
  std::vector<TShape*> Fitting;  // those that may not be larger than their new place
};

// A piece of text doesn't say on which pages it stood. Of its pictures, those had room there that would be cut here.
TPastedPictures CollectPictures(TDocFiles& doc, int place, TDoc& content, bool alone) {
  const bool knowsPages = content.HoldsLastSection || content.Sections.size() > 1, intoCell = doc.IsInTable(place);
  const TPageSetup& paper = doc.GetPageSetupSection(place)->PageSetup;
  const int32_t widest = doc.GetSection(place)->Format.ColumnCount > 1 ? 0 : paper.Width - paper.Left;
  TPastedPictures pictures;
  for (const auto& [picture, columns] : GetPictureColumns(content, 0, content.Pars.Count() - 1)) {
    const int par = picture->AnchorPar->GetIndex();
    const bool inCell = content.IsInTable(par);
    const SIZE size = picture->GetSize(), room = GetPictureRoom(content, par);
    const bool hadRoom = (size.cx <= room.cx && size.cy <= room.cy) || (!knowsPages && size.cx > widest);
    if (alone || intoCell || inCell || hadRoom) pictures.Fitting.push_back(picture);
    if (!alone && !intoCell && (!inCell || knowsPages)) pictures.FromColumns.emplace_back(picture, columns);
  }
  return pictures;
}

// Arrows on screenshots, as they lie there on pages like those where they come to.
TCarriedPictures FindCarried(TDocFiles& doc, int place, TDoc& content) {
  if (!content.HoldsLastSection && content.Sections.size() == 1)
    content.Sections[0]->PageSetup = doc.GetPageSetupSection(place)->PageSetup;
  return TCarriedPictures(content);
}

}  // namespace

bool NamesNoObjects(const TContent& content) {
  return std::all_of(content.begin(), content.end(), [](const TContentItem& item) {
    return item.IsText() || item.IsProp() || item.IsTag(tkChar) || item.IsTag(tkCellEnd);
  });
}

bool TDocFiles::Paste(TPasteData data) { return PasteInto(*this, std::move(data)) != ptNothing; }

TPasted PasteInto(TDocFiles& doc, TPasteData data) {
  doc.CancelPreview();
  if (!data.AtCaret && SelectionHasNoteEndMark(doc)) {
    Host().ShowMessageBox(NoteEndSelected, bkInformation, bbOk);
    return ptAll;
  }
  TPaster paster(doc, std::move(data));
  if (!paster.Prepare()) return ptNothing;
  if (doc.StateFlags[sfPasteInReplace])
    paster.Run();
  else
    doc.Do.Run(daPaste, [&] { paster.Run(); });
  doc.StateFlags.reset(sfKeepShapeSelection);
  return paster.LostHeaders() ? ptWithoutHeaders : ptAll;
}

// --- The content

TPaster::TPlaceKind TPaster::GetPlaceKind() const {
  const int place = data_.AtCaret ? doc_.Caret.Par : GetFirstSelectedPar(doc_);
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

std::unique_ptr<TDoc> TPaster::Load(const TPasteData& data, bool tables) {
  const TPlaceKind place = GetPlaceKind();
  auto content = std::make_unique<TDoc>();
  TStateFlags& flags = content->StateFlags;
  flags.set(sfOffscreen).set(sfAllowFinalCellEnd).set(sfQuietLoad, data.Own);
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
    FollowStyles(doc_, *content, data.Source == TPasteData::File, data.OneOfSeveral);
    if (!ReplacesAll(doc_)) FollowNotes(doc_, *content);
  }
  if (!content->Hyphenation.Automatic) {
    KeepWordsWhole(doc_.Styles, *content, doc_.Hyphenation.Automatic && data.Source == TPasteData::File);
  }
  if (data.Prepared == piNone) KeepOrigin(*content, doc_.Props);
  if (data.Source == TPasteData::Rtf && data.Prepared == piNone) TakeFontOfPlace(doc_, data.Data, *content);
  if (doc_.DefaultLanguage != 0) content->FormatFont(content->GetDocumentRange(), {{cpLanguage, doc_.DefaultLanguage}});
  tableRooms_ = GetTableRooms(*content, ReadOfPlace(data.Data, "\\copiedwidth"));
  return content;
}

bool TPaster::Prepare() {
  if (data_.Source == TPasteData::PlainText) {
    if (!data_.Items.empty() && doc_.Pars[FindPlace()]->HasVisibleListNumber()) data_.Text = data_.Items;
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
  if (!readFor_) hasOtherLists_ = (data_.Source == TPasteData::Rtf || data_.Prepared != piNone) && HasOtherLists();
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
  ground_ = ReadGround(data_.Data, foreign_ && !isFile_ ? std::nullopt : std::optional(PaperGround));
  if (data_.Mode == pmCurrentFormat && IsSelectionInOneTable(doc_) && IsWholeTable()) TakeValuesOfCells();
  if (data_.Mode == pmCurrentFormat && content_ && content_->TableRows.Count() == 0) TakeTextAlone();
  return true;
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

// Whether its lists are those of another document. Deeper items alone count below what they come to. Copies name their
// lists by the handles.
bool TPaster::HasOtherLists() const {
  bool found = false;
  for (int par = 0; par <= content_->GetStoryEnd(stMainText); par++) {
    const TAutoList* list = content_->Pars[par]->GetList();
    if (!list || content_->Pars[par]->Format[ppListLevel] > 0) continue;
    const TAutoList* source = TAutoList::FromHandle(static_cast<uint32_t>(list->Id));
    const bool isOwn = std::ranges::any_of(doc_.AutoLists, [&](const auto& own) { return own.get() == source; });
    if (isOwn && data_.Prepared == piNone) return false;
    found = true;
  }
  return found;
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

// --- Choosing the way

void TPaster::Run() {
  const TProgressWatch unseen;  // what comes along is in the document before its text is
  if (data_.AtCaret) PlaceCaret(doc_.Caret);
  if (!doc_.StateFlags[sfPasteInReplace]) {
    ChooseWay();
  } else if (content_ && content_->HoldsShapeSelection) {
    if (doc_.HasSelection()) doc_.DeleteText(doc_.Selection[0]);
    PasteShapes();
  } else {
    PasteAtCaret(data_, ifMatch);
  }
  StepAside();
}

// The last paragraphs were cut a moment ago, and the caret stands behind the one that was before them: others come in
// their place.
static bool LostLastParsHere(const TDocFiles& doc) {
  if (!doc.CanUndo()) return false;
  const TOperation& last = *doc.UndoSteps[static_cast<size_t>(doc.UndoIndex)];
  if (last.SelectionBefore.IsCaretOnly()) return false;
  const int end = doc.GetStoryEnd(stMainText);
  const TFragment gone = last.SelectionBefore.Last();
  return gone.Start == TDocPos{end + 1, 0} && doc.Caret == TDocPos{end, doc.GetParLength(end) - 1};
}

// Whoever pastes over whole paragraphs gives them other words: the next one stays apart, and plain text looks like that
// which it replaces.
void TPaster::TakePlaceOfPars() {
  const bool isPlain = data_.Source == TPasteData::PlainText;
  const size_t lineEnd = data_.Text.ends_with(u"\r\n") ? 2 : data_.Text.ends_with(u'\r') || data_.Text.ends_with(u'\n');
  const bool ends =
      isPlain ? lineEnd > 0 : content_ && content_->Pars[content_->GetStoryEnd(stMainText)]->EndsWithMark(scParEnd);
  if (!isPlain && content_ && EndsSection(*content_->Pars[content_->GetStoryEnd(stMainText)])) return;
  if (!isPlain && ends && !EndsSection(*doc_.Pars[doc_.Selection.Last().End.Par])) return;
  const TCompoundFragment before = doc_.Selection;
  DeselectLastMark(doc_);
  const bool leavesMark = doc_.Selection != before ||
                          (doc_.HasSingleSelection() && HoldsWholeLines(doc_, doc_.Selection[0]) && !data_.Select);
  if (ends && leavesMark) data_.Text.resize(data_.Text.size() - lineEnd);
}

static bool EndsWithRow(TDocModel& doc, const TFragment& range) {
  return doc.IsRowEnd(range.End.Offset == 0 && range.End.Par > range.Start.Par ? range.End.Par - 1 : range.End.Par);
}

// An empty last line behind what came in is neither a heading nor an item.
static void LeavePlainLine(TDocFiles& doc) {
  const int par = doc.Caret.Par, normal = doc.Styles.IndexOfId(siNormal);
  if (par != doc.GetStoryEnd(stMainText) || doc.GetParLength(par) > 1 || doc.IsInTable(par) || normal < 0) return;
  if (!doc.Pars[par]->GetList() && !IsHeading(*doc.Pars[par])) return;
  const TPostActions after = doc.GetPostActions();
  const TDocPos caret = doc.Caret;
  doc.ApplyStyle(doc.GetParRange(par), normal);
  if (doc.Pars[par]->GetList()) RemoveListFormat(doc, doc.GetParRange(par));
  doc.Caret = caret;
  doc.GetPostActions().Caret = after.Caret;
  doc.GetPostActions().Selection = after.Selection;
}

// Lines of text below a heading have the style that would follow it.
static void FollowHeading(TDocFiles& doc, int heading, int last) {
  const TStyle* style = doc.Pars[heading]->GetStyle();
  if (!style || !style->IsHeading() || last <= heading) return;
  const bool follows = style->NextStyle >= 0 && !doc.Styles[style->NextStyle]->IsHeading();
  const TPostActions after = doc.GetPostActions();
  const TDocPos caret = doc.Caret;
  doc.ApplyStyle(TFragment{{heading + 1, 0}, doc.GetParRange(last).End},
                 follows ? style->NextStyle : std::max(0, doc.Styles.IndexOfId(siNormal)));
  doc.Caret = caret;
  doc.GetPostActions().Caret = after.Caret;
  doc.GetPostActions().Selection = after.Selection;
}

bool TPaster::IsOfWords() const {
  if (data_.Source == TPasteData::PlainText) return data_.Text.find(u'\r') == data_.Text.npos;
  return content_ && content_->Pars.Count() == 1 && !content_->Pars[0]->EndsWithMark(scParEnd);
}

// Behind a break, text begins as at the beginning of its paragraph.
static bool IsBehindWords(const TDocFiles& doc, const TDocPos& pos) {
  return !doc.Pars[pos.Par]->OnlyBreaksBefore(pos.Offset);
}

bool TPaster::ComesBelowWords() {
  return content_ && !IsOfWords() && !doc_.HasSelection() && IsBehindWords(doc_, doc_.Caret) && !WasCutHere(doc_) &&
         (data_.BehindOther || BeginsApart(doc_, *content_, isFile_));
}

// A single paragraph that was copied whole is words to those behind which it takes the place of others. That of a page
// is so wherever it joins text, as a numbered clause does.
void TPaster::JoinSinglePar() {
  if (isFile_ || !content_ || content_->GetStoryEnd(stMainText) > 0 || content_->IsInTable(0)) return;
  const TPar& par = *content_->Pars[0];
  if (!par.EndsWithMark(scParEnd)) return;
  const TDocPos place = doc_.GetSelStartPos();
  const bool selected = doc_.HasSingleSelection() && doc_.Selection[0].End < doc_.GetParEndPos(place.Par);
  const bool emptyItem = doc_.Pars[place.Par]->GetList() && doc_.GetParLength(place.Par) == 1;
  if (!selected || place.Offset == 0 || data_.Prepared != piNone) {
    if (!foreign_ || par.GetList() || IsHeading(par)) return;
    if (!selected && (doc_.HasSelection() || (place.Offset == 0 && !emptyItem))) return;
  }
  TakeWords(0);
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

// A single cell that was copied is words to those that it replaces.
void TPaster::TakeTextOfCell() {
  if (!content_ || !content_->IsInTable(0)) return;
  const int last = content_->GetCellRange(0).End.Par;
  if (content_->GetTable(0).Last != last + 1) return;
  const TFragment &range = doc_.Selection[0], cell = doc_.GetCellRange(range.Start.Par);
  if (range.Start == cell.Start && range.End >= TDocPos{cell.End.Par, cell.End.Offset - 1}) return;
  TakeWords(last);
}

// Several paragraphs that were selected up to their last word: a chapter, what stands before a heading, and a list
// before text don't run into that.
static bool EndsApartFrom(TDoc& content, const TPar& next) {
  const TPar& last = *content.Pars[content.GetStoryEnd(stMainText)];
  if (last.GetSectionBreak()) return false;
  return IsHeading(*content.Pars[0]) || IsHeading(next) || (last.GetList() && !next.GetList());
}

// Headings, items and tables that take the place of words leave those before them what they are.
void TPaster::MakeRoomBehindWords() {
  if (!content_ || isFile_ || data_.Prepared != piNone || !doc_.HasSingleSelection()) return;
  const TFragment range = doc_.Selection[0];
  const TPar &place = *doc_.Pars[range.Start.Par], &first = *content_->Pars[0];
  const bool inText = range.Start.Offset > 0 && range.End < doc_.GetParEndPos(range.Start.Par);
  if (!inText || place.GetList() || IsHeading(place)) return;
  if (!content_->IsInTable(0) && !first.GetList() && !IsHeading(first)) return;
  doc_.DeleteText(range, dfAdjustSpaces);
  PlaceCaret(doc_.Caret);
}

// What comes to the end of an item leaves no empty one behind it: that would count. Only an empty line is meant to.
bool TPaster::JoinsItem() const {
  const bool isEmptyLine = content_ && content_->GetStoryEnd(stMainText) == 0 && IsEmpty(*content_->Pars[0]);
  return doc_.Pars[doc_.GetSelStartPos().Par]->GetList() && !isEmptyLine && !WasCutHere(doc_);
}

// The mark behind words that were not copied themselves says only that the rest begins a line. Without words before the
// place, it could also be an empty line that was meant; that of a heading or an item isn't.
void TPaster::LeaveMarkOfOtherWords() {
  if (!content_ || isFile_ || data_.Prepared != piNone || content_->GetStoryEnd(stMainText) == 0) return;
  if (content_->Sections.size() > 1 || (!doc_.HasSelection() && WasCutHere(doc_))) return;
  TPar& first = *content_->Pars[0];
  if (!first.EndsWithMark(scParEnd) || content_->IsInTable(0) || !IsEmpty(first)) return;
  const TDocPos start = doc_.GetSelStartPos();
  const bool behindWords = IsBehindWords(doc_, start);
  if ((!behindWords && !first.GetList() && !IsHeading(first)) || doc_.Selection.Count() > 1) return;
  if (behindWords && doc_.HasSelection()) {
    doc_.DeleteText(doc_.Selection[0]);
    PlaceCaret(doc_.Caret);
  }
  content_->DeleteText({{0, 0}, {1, 0}});
  beginsLine_ = true;
}

static bool IsOneLine(const TPasteData& data, const TDoc* content) {
  if (data.Source == TPasteData::PlainText)
    return data.Text.find_last_not_of(u"\r\n") < data.Text.find_first_of(u"\r\n");
  return content && content->GetStoryEnd(stMainText) == 0 && !content->HoldsShapeSelection;
}

// Paragraphs, but not entries of a table, nor what corrects one.
bool TPaster::IsTextOfItsOwn() const {
  if (isWholeText_) return true;
  if (!content_) return data_.Source == TPasteData::PlainText && !IsOneLine(data_, nullptr);
  const TStyle* style = content_->Pars[0]->GetStyle();
  if (content_->HoldsShapeSelection || (style && style->Id >= siIndex1 && style->Id <= siToc9)) return false;
  return IsOneLine(data_, content_.get()) ? !doc_.HasSelection() && EndsWithMark(*content_) : true;
}

// The next update of a table of contents, or an index, would take away what came into it.
void TPaster::LeaveGeneratedText() {
  if (doc_.Selection.Count() > 1 || !IsTextOfItsOwn()) return;
  const TDocPos start = doc_.GetSelStartPos();
  for (const TFieldType type : {ftToc, ftIndex}) {
    const TField* table = doc_.FindFieldOfType(start, type);
    if (!table || start <= doc_.GetFieldRange(*table).Start) continue;
    const TDocPos end = doc_.GetFieldRange(*table).End;
    TDocPos below{end.Par + (end.Offset > 0), 0};
    if (doc_.HasSelection()) {  // the lines behind the table stay apart from it
      const TFragment selected = doc_.Selection[0];
      if (below < selected.End) doc_.DeleteText({below, selected.End});
      const TDocPos last = std::min(selected.End, {below.Par - 1, doc_.GetParLength(below.Par - 1) - 1});
      doc_.DeleteText({start, last});
      below.Par -= last.Par - start.Par;
    }
    if (below.Par > doc_.GetStoryEnd(stMainText)) below = {below.Par - 1, doc_.GetParLength(below.Par - 1) - 1};
    return PlaceCaret(below);
  }
}

void TPaster::ChooseWay() {
  if (data_.Source == TPasteData::Link) return PasteLink();
  if (doc_.HasSingleSelection() && IsOneLine(data_, content_.get())) LeaveFoldedText(doc_, doc_.Selection);
  JoinSinglePar();
  const bool inTable = IsSelectionInOneTable(doc_);
  if (!inTable) LeaveGeneratedText();
  if (content_ && content_->HoldsShapeSelection) return PasteShapes();
  if (data_.ColumnBlock && !doc_.EditedField) return PasteColumnBlock();
  if (inTable && doc_.HasSelection()) {
    if (const TFragment& range = doc_.Selection[0];
        doc_.HasSingleSelection() && doc_.InSameCell(range.Start.Par, range.End.Par)) {
      TakeTextOfCell();
      TakePlaceOfPars();
    }
    if (doc_.HasSelection()) return PasteOverCells();
  }
  if (inTable && !values_.empty() && IsOrdinary()) return PasteAtCell(pmPaste);
  if (inTable && content_ && data_.Mode != pmCurrentFormat) return PasteAtCell(data_.Mode);
  if (doc_.Selection.Count() > 1 && CollectTypingPlaces(doc_).size() > 1) return PasteIntoRanges();

  if (!inTable) LeaveMarkOfOtherWords();
  const bool words = IsOfWords() && !beginsLine_, isPlain = data_.Source == TPasteData::PlainText;
  if (!words && !inTable) MakeRoomBehindWords();
  const bool selected = doc_.HasSelection();
  // Rows at the end of what is pasted join those that follow the selected ones.
  const bool rowsForRows = selected && content_ && content_->IsRowEnd(content_->GetStoryEnd(stMainText)) &&
                           EndsWithRow(doc_, doc_.Selection.Last());
  if (selected) TakePlaceOfPars();
  const bool overLines =
      !inTable && !data_.Select && doc_.HasSingleSelection() && HoldsWholeLines(doc_, doc_.Selection[0]);
  if (!words && !inTable && !selected) PlaceCaretForPars();
  const bool ends = !words && !inTable && !doc_.HasSelection() && LostLastParsHere(doc_);
  if (ends) {
    const int end = doc_.GetStoryEnd(stMainText);
    InsertEmptyPar(doc_, end + 1);
    PlaceCaret({end + 1, 0});
  }
  if (content_ && data_.OwnPages) FaceAlike(doc_, *content_);
  if (content_ && !data_.OwnPages) {
    around_ = !foreign_ && BringsSectionEndBack(doc_, *content_)
                  ? TakeSectionEndBack(doc_, *content_)
                  : KeepPagesApart(doc_, *content_, isFile_, data_.BehindOther);
  }
  if (around_.EndsAsContent) content_->HoldsLastSection = true;
  const bool beginsText = isPlain && isWholeText_ && !selected && BeginLineOfText();
  const bool behindWords = !words && content_ && !doc_.HasSelection() && IsBehindWords(doc_, doc_.Caret) && !inTable;
  const bool endsLine = behindWords && EndsLineOfText(doc_, doc_.Caret);
  const bool endsWithMark = content_ && EndsWithMark(*content_);
  const bool endsItem = behindWords && JoinsItem() && doc_.Caret.Offset == doc_.GetParLength(doc_.Caret.Par) - 1;
  const TDocPos place = doc_.GetSelStartPos(), placeEnd = doc_.HasSelection() ? doc_.Selection[0].End : doc_.Caret;
  const TParFormat format = doc_.Pars[place.Par]->Format;
  const bool takesLine = place.Offset == 0 && placeEnd >= TDocPos{place.Par, doc_.GetParLength(place.Par) - 1};
  const bool apart = behindWords && (beginsLine_ || ComesBelowWords());
  const bool goesOnBelow = apart && endsLine && (isFile_ || endsWithMark);
  if (apart) {
    if (goesOnBelow) {
      doc_.Caret = {doc_.Caret.Par + 1, 0};
    } else {
      doc_.UpdateInsertFormat(doc_.Caret);
      doc_.InsertText(u"\r", doc_.Caret);
    }
    PlaceCaret(doc_.Caret);
  }
  const bool staysApart = content_ && !words && !isFile_ && !data_.Select && !endsWithMark && !WasCutHere(doc_) &&
                          EndsApartFrom(*content_, *doc_.Pars[doc_.GetSelStartPos().Par]);
  if ((data_.Prepared != piNone && !words) || staysApart) StandAboveText();
  const TPar& line = *doc_.Pars[doc_.GetSelStartPos().Par];
  const bool fillsItem = !words && !data_.Select && !doc_.HasSelection() && line.Length() == 1 &&
                         (line.GetList() || (line.GetSectionBreak() && WasCutHere(doc_))) && endsWithMark;
  const int first = doc_.Caret.Par;
  const bool readForTable = doc_.IsInTable(GetFirstSelectedPar(doc_));
  PasteAtCaret(data_, FlagsAtOnePlace(), doc_.IsInTable(FindPlace()) || readForTable ? nullptr : std::move(content_));
  if (beginsText) FollowHeading(doc_, first, doc_.Caret.Par - (doc_.Caret.Offset == 0));
  const bool leavesLine = overLines || (isFile_ ? !inTable && doc_.Pars[doc_.Caret.Par]->GetSectionBreak()
                                        : apart ? !goesOnBelow
                                                : (foreign_ && endsLine) || endsItem);
  if (((leavesLine || fillsItem) && endsWithMark) || (overLines && isPlain)) TakeEmptyLineAway();
  const bool goesOn = (foreign_ && !selected) || ((foreign_ || hasOtherLists_) && takesLine);
  if (goesOn && !isFile_ && !words && format[ppList] > 0)
    ContinueWithItems(doc_, format, first, doc_.Caret.Par - (doc_.Caret.Offset == 0));
  if (apart || isFile_) LeavePlainLine(doc_);
  if (const int par = doc_.Caret.Par; rowsForRows && doc_.GetParLength(par) == 1 && !doc_.IsInTable(par))
    doc_.DeleteText({{par, 0}, {par + 1, 0}});
  const int last = doc_.GetStoryEnd(stMainText);
  if (ends && doc_.GetParLength(last) == 1) doc_.DeleteText(doc_.GetParRange(last), dfTrailingPars);
}

// --- The ordinary way

namespace {

// Whoever pastes there completes the word.
bool IsInsideWord(const TDocModel& doc, const TDocPos& pos) {
  if (pos.Par >= doc.Pars.Count()) return false;
  const TPar& par = *doc.Pars[pos.Par];
  return pos.Offset > 0 && pos.Offset < par.Length() && IsCharAlphaW(par.GetChar(pos.Offset - 1)) &&
         IsCharAlphaW(par.GetChar(pos.Offset));
}

}  // namespace

// What is dropped, or doubled, is selected afterwards. It goes between words, but a single letter into one: "É".
TInsertFlags TPaster::FlagsAtOnePlace() const {
  const TFragment place = doc_.HasSelection() ? doc_.Selection[0] : TFragment{doc_.Caret, doc_.Caret};
  std::u16string text = data_.Text;
  if (content_) text = content_->GetStoryEnd(stMainText) == 0 ? content_->Pars[0]->GetText() : u"";
  if (text.size() == 2 && text[1] < u' ') text.pop_back();  // the paragraph's mark
  const bool letter = text.size() == 1 && IsCharAlphaW(text[0]) && (content_ || text[0] > u'z');  // "N" is a value
  const bool spaces = IsOrdinary() && EditOptions.Flags & eoSmartSpacing && !data_.PartialWords && !letter &&
                      !IsInsideWord(doc_, place.Start) && !IsInsideWord(doc_, place.End) &&
                      data_.Source != TPasteData::Picture;
  // A part of "02 99 12 34 56" that is cut and put back stands apart again.
  const bool numbersApart = data_.Select || (!doc_.HasSelection() && IsWordGone(doc_));
  return (spaces ? ifAdjustSpaces : ifNone) | (data_.Select ? ifSelect : ifNone) |
         (numbersApart ? ifNumbersApart : ifNone) | (doc_.HasSelection() ? ifNone : FindTouchedEndsOfCut(doc_));
}

// The lines of a text file, too, stand below the words behind which they come.
bool TPaster::BeginLineOfText() {
  if (IsOneLine(data_, nullptr) || !IsBehindWords(doc_, doc_.Caret)) return false;
  if (doc_.Caret.Offset == doc_.GetParLength(doc_.Caret.Par) - 1) {
    data_.Text.resize(data_.Text.find_last_not_of(u"\r\n") + 1);
  }
  data_.Text.insert(0, 1, u'\r');
  return true;
}

// The last paragraph of an item comes without its mark, and would become a part of the text before which it is put.
void TPaster::StandAboveText() {
  const TDocPos place = doc_.Caret;
  if (doc_.HasSelection() || IsBehindWords(doc_, place) || doc_.GetParLength(place.Par) == place.Offset + 1) return;
  doc_.UpdateInsertFormat(place);
  doc_.InsertText(u"\r", place);
  PlaceCaret(place);
}

// What comes in whole paragraphs comes in front of the drop cap before the caret, and behind the text that is hidden
// under the heading there. A picture stands in the heading itself.
void TPaster::PlaceCaretForPars() {
  if (const TDocPos start = BeforeDropCap(doc_, doc_.Caret); start != doc_.Caret) return PlaceCaret(start);
  if (data_.Source == TPasteData::Picture) return;
  const TDocPos behind = SkipHiddenText(doc_, doc_.Caret);
  if (behind == doc_.Caret) return;
  if (behind.Par == doc_.GetStoryEnd(stMainText)) {
    doc_.UpdateInsertFormat(behind);
    doc_.InsertText(u"\r", behind);
  }
  PlaceCaret({behind.Par + 1, 0});
}

// What ended the line, or the cell, before the paste stands alone now.
void TPaster::TakeEmptyLineAway() {
  const int par = doc_.Caret.Par, before = par - 1;
  if (doc_.GetParLength(par) > 1 || doc_.Caret.Offset > 0 || doc_.IsRowEnd(par) || before < 0) return;
  if (doc_.Pars[before]->GetSectionBreak()) return;  // the line begins other pages
  if (doc_.IsInTable(before) ? !doc_.InSameCell(before, par) : doc_.IsInTable(par)) return;
  const TParFormat format = doc_.Pars[before]->Format;
  const TDocPos end{before, doc_.GetParLength(before) - 1};
  const TCompoundFragment selected = doc_.GetPostActions().Selection;
  doc_.DeleteText({end, doc_.Caret});
  doc_.SetParFormat(before, format);
  PlaceCaret(end);
  if (data_.Select && !selected.IsCaretOnly()) doc_.GetPostActions().Selection = TFragment{selected[0].Start, end};
}

void TPaster::PlaceCaret(const TDocPos& pos) {
  doc_.Selection.Reset();
  doc_.Caret = pos;
  UpdateCaretCharFormat(doc_);
  doc_.GetPostActions().Caret = pos;
  doc_.GetPostActions().Selection.Reset();
}

void TPaster::Choose(const TFragment& range) {
  PlaceCaret(range.Start);
  if (!IsFragmentEmpty(range)) doc_.Selection = TCompoundFragment(range);
}

// Rows and sections that are pasted over go first: only then is it known what kind of place remains. Behind the end of
// a row is no cell any more.
int TPaster::FindPlace() {
  doc_.PrepareSelectionForTyping();
  SelectPrompt(doc_);
  if (doc_.HasSelection()) {
    const TFragment range = doc_.Selection[0];
    const int first = range.Start.Par, last = std::min(range.End.Par, doc_.GetAreaEnd(first));
    const bool rows = (doc_.IsInTable(first) || doc_.IsInTable(last)) && !doc_.InSameCell(first, last);
    const bool sections = doc_.GetStory(first) == stMainText && doc_.Sections.size() > 1 && !doc_.IsInTable(first) &&
                          (first < last || range.End.Offset == doc_.GetParLength(last));
    if (rows || sections) {
      doc_.ReplaceText(range, u"");
      PlaceCaret(doc_.Caret);
    }
  }
  if (!doc_.HasSelection()) doc_.SkipRowEndAtCaret();
  return GetFirstSelectedPar(doc_);
}

void TPaster::PastePicture(TInsertFlags flags) {
  std::unique_ptr<TShape> shape = CopyShape(*picture_, doc_);
  FitNewPicture(*shape, doc_.GetCaretTextAreaSize());
  TTextBlock block;
  block.Tail.AddFormat(doc_.InsertFormat, TCharFormat());
  block.Tail.AddTag(tkShape, doc_.Shapes.Add(std::move(shape))->Handle());
  doc_.InsertBlockAtCaret(block, flags);
}

void TPaster::PasteLink() {
  FindPlace();
  const TDocPos start = doc_.GetSelStartPos();
  const bool several = doc_.Selection.Count() > 1;
  doc_.InsertHyperlink(BuildHyperlinkField({.Target = data_.Text}), data_.Text);
  if (data_.Select && !several) doc_.GetPostActions().Selection = TFragment{start, doc_.Caret};
}

// Words of a link that come into it again are a part of it, and no link of their own. One that shows its address leads
// elsewhere as long as a piece of that is missing.
static void JoinLinkAround(TDocFiles& doc, const TFragment& place, TDoc& content) {
  const std::optional<int32_t> letter =  // of a link that has just lost its first or last words
      IsFragmentEmpty(place) && content.Pars.Count() == 1 ? TFieldsToTypeIn(doc, u"", false).LetterOfLink
                                                          : std::nullopt;
  const TField* around = doc.FindFieldOfType(letter ? TDocPos{place.Start.Par, *letter - 1} : place.Start, ftHyperlink);
  if (!around) return;
  const TFragment range = doc.GetFieldRange(*around);
  const bool rests = letter || range.Start < place.Start || (!IsFragmentEmpty(place) && place.End < range.End);
  if (!rests) return;
  const bool showsAddress = around->Code.find(doc.GetText(range)) != std::u16string::npos;
  for (TField* link : content.CollectFields(content.GetDocumentRange(), fkField, ftHyperlink)) {
    if (showsAddress || link->Code == around->Code) content.DeleteField(*link);
  }
}

// What came from a link and stands beside the rest of it again belongs to it.
static void JoinLinksInRow(TDocFiles& doc, const TDocPos& start) {
  const TPostActions after = doc.GetPostActions();
  const TDocPos end = doc.Caret;
  const TFragment touched{{start.Par, std::max(0, start.Offset - 1)}, {end.Par, end.Offset + 1}};
  TField* last = nullptr;
  for (TField* link : doc.CollectFields(touched, fkField, ftHyperlink)) {
    if (last && last->Code == link->Code) {
      const TFragment range = doc.GetFieldRange(*last), next = doc.GetFieldRange(*link);
      if (range.End.Par == next.Start.Par && range.End <= next.Start &&
          doc.GetText({range.End, next.Start}).find_first_not_of(u' ') == std::u16string::npos) {
        doc.DeleteField(*link);
        doc.DeleteField(*last);
        doc.InsertFieldMarks(*last, {range.Start, next.End});
        continue;
      }
    }
    last = link;
  }
  doc.Caret = end;
  doc.GetPostActions().Caret = after.Caret;
  doc.GetPostActions().Selection = after.Selection;
}

// A bookmark of the document, and one of the same name in what takes the place of the selected text.
struct TNamesakes {
  TField *Own, *Pasted;
  bool HeldText;  // the document's own, until now
};
static std::vector<TNamesakes> FindNamesakes(TDocFiles& doc, TDoc& content) {
  std::vector<TNamesakes> namesakes;
  content.UpdateFieldIndex();
  for (TField* pasted : content.Bookmarks) {
    if (TField* own = doc.FindBookmark(pasted->Code))
      namesakes.push_back({own, pasted, !IsFragmentEmpty(doc.GetFieldRange(*own))});
  }
  return namesakes;
}

// Those that have outlived their text hold what came in its place.
static void PartNamesakes(TDocFiles& doc, const std::vector<TNamesakes>& namesakes) {
  const TPostActions after = doc.GetPostActions();
  for (const auto& [own, pasted, heldText] : namesakes) {
    if (!doc.FieldObjects.Contains(own)) continue;
    doc.DeleteField(heldText && IsFragmentEmpty(doc.GetFieldRange(*own)) ? *own : *pasted);
  }
  doc.GetPostActions().Caret = after.Caret;
  doc.GetPostActions().Selection = after.Selection;
}

std::optional<TParFormat> TPaster::PasteAtCaret(const TPasteData& data, TInsertFlags flags,
                                                std::unique_ptr<TDoc> content, bool wholePars) {
  const int place = FindPlace();
  TDocPos start = doc_.GetSelStartPos();
  doc_.UpdateInsertFormat(start);
  if (data.Source == TPasteData::Picture) return PastePicture(flags), std::nullopt;
  if (data.Source == TPasteData::PlainText) {
    const TFlagScope language(doc_, {sfUseStoredLanguage});
    doc_.StoredLanguage = data.Language != 0 ? data.Language : GetLanguageForText(doc_, data.Text);
    doc_.AdaptTypedLanguage(doc_.InsertFormat);
    LeaveRaisedWord(doc_, data.Text);
    if (doc_.HasSelection())
      doc_.ReplaceText(doc_.Selection[0], data.Text, flags);
    else
      doc_.InsertText(data.Text, doc_.Caret, flags);
    return std::nullopt;
  }
  if (data.Data.empty()) return std::nullopt;
  const TStory story = doc_.GetStory(place);
  const bool inTable = doc_.IsInTable(place);
  if (repeated_ && repeated_->Story == story && repeated_->InTable == inTable) {
    InsertBlock(repeated_->Block, flags, ground_);
    return std::nullopt;
  }
  if (!content) {
    content = Load(data, false);
    if (content && beginsLine_) content->DeleteText({{0, 0}, {1, 0}});
  }
  if (!content) return std::nullopt;

  const bool isPicture = content->GetParLength(0) == 1 && content->GetShapeAt({0, 0});
  if (isPicture) {
    TCharFormat format = doc_.InsertFormat;
    format[cpCharStyle] = Unset;  // an index in another sheet of styles
    format[cpOffset] = Unset;     // somebody has put it at the height of its words
    content->FormatFont(content->GetParRange(0), format);
    flags = flags.Without(ifAdjustSpaces);
  }
  const bool tableFirst = content->IsInTable(0);
  if (tableFirst) flags = flags.Without(ifAdjustSpaces);
  const bool hasRows = content->TableRows.Count() > 0;
  const TParFormat there = doc_.Pars[place]->Format;
  TParFormat parFormat = there;
  TCharFormat charFormat = doc_.InsertFormat;
  const TStyle* normal = doc_.Styles.Count() > 0 ? doc_.Styles[std::max(0, doc_.Styles.IndexOfId(siNormal))] : nullptr;
  if (normal && !IsBehindWords(doc_, start) && IsHeading(*doc_.Pars[place]) && (hasRows || content->Pars.Count() > 1)) {
    normal->ResolveFormat(&charFormat, &parFormat);  // text above a heading isn't one
    charFormat[cpLanguage] = doc_.InsertFormat[cpLanguage];
    parFormat.Set(ppInTable, inTable);
  }
  JoinLinkAround(doc_, doc_.HasSelection() ? doc_.Selection[0] : TFragment{start, start}, *content);
  const bool hasLinks = content->CollectFields(content->GetDocumentRange(), fkField, ftHyperlink).Count() > 0;
  const std::vector<TNamesakes> namesakes = FindNamesakes(doc_, *content);
  TPastedPictures pictures = CollectPictures(doc_, place, *content, isPicture);
  const TCarriedPictures onOthers = FindCarried(doc_, place, *content);
  const TAdoptedPages pages = data.OwnPages ? apAll : around_.EndsAsContent ? apSetup : apNone;
  const TPar& first = *content->Pars[0];
  const bool joinsItems = doc_.Pars[place]->GetList() && first.GetList() && !IsHeading(first);
  const bool listsApart = foreign_ || (hasOtherLists_ && !joinsItems);
  if (data.Prepared == piNone) TakeLooks(doc_, *content, isFile_, data.OneOfSeveral);
  if (data.Prepared == piBlend) TakeLettersOfPlace(*content, charFormat);
  TAdoption adoption(doc_, *content, place, pages, wholePars || beginsLine_);
  if (tableFirst && start.Offset > 0) {  // a table begins a paragraph of its own
    TTextBlock mark;
    mark.EndPar();
    adoption.Block.Pars.insert(adoption.Block.Pars.begin(), mark.Pars[0]);
  }
  if (repeats_ && !tableFirst && NamesNoObjects(adoption.Block)) repeated_ = {adoption.Block, story, inTable};
  // A piece of words says nothing of what lay under them, but that of a cell does.
  const std::optional<TDocColor> ground = ReadGround(data.Data, ground_);
  InsertBlock(std::move(adoption.Block), flags, ground == PaperGround ? ground_ : ground, wholePars);
  PartNamesakes(doc_, namesakes);
  if (hasLinks) JoinLinksInRow(doc_, start);
  // The end of an item is none of the list into which it is put.
  if (data.Prepared != piNone && start.Par < doc_.Caret.Par) FormatLastPar(adoption.TailFormat);
  adoption.Finish(listsApart, around_.Headers);
  // Those of headers may have stayed behind.
  std::erase_if(pictures.FromColumns, [&](const auto& picture) { return picture.first->Doc != &doc_; });
  std::erase_if(pictures.Fitting, [&](const TShape* picture) { return picture->Doc != &doc_; });
  FitPictures(doc_, pictures.FromColumns);
  ShrinkPictures(doc_, pictures.Fitting);
  onOthers.GoAlongIn(doc_);
  for (const int par : {start.Par, doc_.Caret.Par}) {
    if (hasRows && doc_.IsInTable(par)) doc_.FormatTableRows(par, {});  // they may have joined others of another width
  }
  if (hasRows && !inTable) FitTables(doc_, start.Par, doc_.Caret.Par, tableRooms_);
  FitIndents(doc_, start.Par, doc_.Caret.Par, there);
  floating_.insert(floating_.end(), adoption.FloatingShapes.begin(), adoption.FloatingShapes.end());
  // What follows would bring back the selection that was replaced.
  if (data.Prepared != piNone) doc_.Selection = doc_.GetPostActions().Selection;
  // Paragraphs that are selected up to their last word are all as they were on an empty line.
  const TStyle* lastStyle = doc_.Styles.Count() > 0 ? doc_.Styles[std::max(0, adoption.TailFormat[ppStyle])] : nullptr;
  const bool looksApart = adoption.TailFormat[ppList] > 0 || (lastStyle && lastStyle->IsHeading());
  if (data.Prepared == piNone && (looksApart || !IsBehindWords(doc_, start)) &&
      (start.Par < doc_.Caret.Par || beginsLine_))
    FormatLastPar(adoption.TailFormat);
  if (data.Prepared == piBlend || data.Prepared == piKeepFont) BlendIn({start, doc_.Caret}, parFormat, charFormat);
  if (data.Prepared != piNone) doc_.UpdateFieldResults(TFragment{start, doc_.Caret}, FieldTypes({}).set());
  return adoption.TailFormat;
}

// A paragraph brings its format along, but what joins the words of a list's item belongs to that item, and a file of
// one paragraph, a mere mark, or text of another program, to the words before it.
void TPaster::InsertBlock(TTextBlock block, TInsertFlags flags, std::optional<TDocColor> ground, bool keepsColors) {
  const TDocPos start = doc_.GetSelStartPos();
  const bool joins = start.Offset > 0 && !block.Pars.empty();
  const auto isMark = [&] {
    const TContent& first = block.Pars[0].Content;
    return std::none_of(first.begin(), first.end(), [](const TContentItem& item) { return item.IsText(); });
  };
  if (joins && (isFile_ || foreign_ || doc_.Pars[start.Par]->GetList() || (isMark() && !WasCutHere(doc_))))
    block.Pars[0].Format.reset();
  if (!keepsColors) KeepReadable(block, ground, doc_, start.Par);
  doc_.InsertBlockAtCaret(std::move(block), flags);
  // The end of a section may have lost the text in front of it to the paragraphs that came in.
  const TDocPos end = doc_.Caret;
  if (start.Par == end.Par || end.Offset > 0 || !IsBreakAlone(*doc_.Pars[end.Par])) return;
  const TCaretScope kept(doc_);
  FormatBreakAlone(doc_, end.Par);
}

// The last paragraph of an item came without its mark. Where nothing follows its text, it looks like itself all the
// same.
void TPaster::FormatLastPar(const TParFormat& format) {
  const int last = doc_.Caret.Par;
  const int32_t mark = doc_.GetParLength(last) - 1;
  if (doc_.Caret.Offset == 0 || doc_.Caret.Offset < mark) return;
  doc_.SetParFormat(last, format);
  // Its mark looks like its text. That of an item, from which the number has its look, is like the one before.
  TPar &par = *doc_.Pars[last], &before = *doc_.Pars[std::max(0, last - 1)];
  const bool goesOn = par.GetList() && before.GetList() == par.GetList();
  doc_.FormatParText(last, mark, mark + 1, goesOn ? before.GetPlainFormat(before.Length()) : par.GetPlainFormat(mark));
}

// What the item doesn't say otherwise than the default, it takes from the text round it, and with it any indents. Those
// of lists make room for their numbers. Paragraphs with a style of their own look as that says.
void TPaster::BlendIn(const TFragment& range, const TParFormat& parFormat, const TCharFormat& charFormat) {
  if (!(range.Start < range.End)) return;
  const TPostActions after = doc_.GetPostActions();
  const auto isStyled = [&](int par) {
    const TStyle* style = doc_.Pars[par]->GetStyle();
    return range.End.Par > range.Start.Par && style && style->Id != siNormal &&
           doc_.Pars[par]->Format[ppStyle] != parFormat[ppStyle];
  };
  if (range.End.Par > range.Start.Par) {
    TParFormat request = doc_.GetCommonParFormat(range);
    for (int i = 0; i < ParPropCount; i++) {
      const auto prop = TParProp(i);
      request.Set(prop, request[prop] == DefaultParFormat()[prop] ? parFormat[prop] : Unset);
    }
    for (const TParProp prop : {ppLineSpacing, ppLineSpacingMultiple}) request.Set(prop, parFormat[prop]);
    for (const TParProp prop : {ppStyle, ppTabs, ppInTable}) request.Set(prop, Unset);
    TParFormat inList = request;
    const bool indented = parFormat[ppFirstIndent] != 0 || parFormat[ppLeftIndent] != 0;
    for (const TParProp prop : {ppFirstIndent, ppLeftIndent}) {
      request.Set(prop, indented ? parFormat[prop] : Unset);
      inList.Set(prop, Unset);
    }
    TParFormat inCell = inList;  // which has its own place
    inCell.Set(ppRightIndent, Unset);
    for (int par = range.Start.Par; par <= range.End.Par; par++) {
      if (isStyled(par)) continue;
      const TStyle* style = doc_.Pars[par]->GetStyle();
      const bool ownIndents = doc_.Pars[par]->GetList() || (style && style->Id != siNormal);
      const bool inNewCell = doc_.IsInTable(par) && !parFormat[ppInTable];
      doc_.FormatParagraphs(doc_.GetParRange(par), inNewCell ? inCell : ownIndents ? inList : request);
    }
  }
  TFragment words = range;  // without the spaces that now part them from others
  const auto isSpace = [&](int par, int32_t offset) { return doc_.Pars[par]->GetChar(offset) == u' '; };
  while (words.Start < words.End && isSpace(words.Start.Par, words.Start.Offset)) words.Start.Offset++;
  while (words.Start < words.End && words.End.Offset > 0 && isSpace(words.End.Par, words.End.Offset - 1))
    words.End.Offset--;
  TCharFormat request = doc_.GetCommonCharFormat(words);
  const TRegFont* face = TRegFont::FromHandle(static_cast<uint32_t>(charFormat[cpFont]));
  const bool takesFont = data_.Prepared != piKeepFont && face && !face->Symbol;
  for (int i = 0; i < CharPropCount; i++) {
    const auto prop = TCharProp(i);
    const bool takes =
        prop == cpFont ? takesFont : prop == cpSize || prop == cpLanguage || request[prop] == DefaultCharFormat()[prop];
    request[prop] = takes && request[prop] != Unset ? charFormat[prop] : Unset;
  }
  for (int par = range.Start.Par; par <= range.End.Par; par++) {
    const int32_t from = par == range.Start.Par ? range.Start.Offset : 0;
    const int32_t length = doc_.GetParLength(par), end = par == range.End.Par ? range.End.Offset : length;
    const int32_t to = par > range.Start.Par && end > 0 && end == length - 1 ? length : end;  // with a mark of its own
    if (from < to && !isStyled(par)) doc_.FormatFont(MakeParFragment(par, from, to), request);
  }
  doc_.GetPostActions().Caret = doc_.Caret = after.Caret;
  doc_.GetPostActions().Selection = after.Selection;
}

// Shapes that were copied without text are anchored at the caret.
void TPaster::PasteShapes() {
  PlaceCaret(doc_.GetSelStartPos());
  const int place = FindPlace();
  const TDocPos pos = doc_.Caret;
  floating_ = TAdoption(doc_, *content_, place).FloatingShapes;
  for (TShape* shape : floating_) doc_.InsertFieldMarks(*shape->AnchorField, {pos, pos});
  PlaceCaret(pos);
  doc_.SelectedShapes.Clear();
  for (TShape* shape : floating_) doc_.SelectedShapes.Add(shape);
  doc_.StateFlags.set(sfKeepShapeSelection);
}

// The shapes that were pasted hide none of those that were there.
void TPaster::StepAside() {
  constexpr int32_t Near = 36, Step = 180;
  if (floating_.empty() || !doc_.HasWindow()) return;
  const TPostActions asked = doc_.GetPostActions();
  const TDocPos caret = doc_.Caret;
  const TList<TShape*> selected = doc_.SelectedShapes;
  if (doc_.StateFlags[sfListsStale]) doc_.RenumberLists();
  doc_.StateFlags.reset(sfFloatingShapesCached);
  if (asked.FirstPage != TPostActions::None) doc_.Paginate(asked.FirstPage, asked.FirstPage);

  std::vector<TShapePlace> moves;
  for (TShape* shape : floating_) {
    if (!doc_.Shapes.Contains(shape) || !shape->GetAnchorLine() || doc_.IsInTable(shape->AnchorPar->GetIndex()))
      continue;
    RECT rect = shape->Rect;
    const auto hides = [&](const TShape* other) {
      return !other->IsInline() && other->PlacedPage == shape->PlacedPage &&
             std::abs(other->Rect.left - rect.left) < Near && std::abs(other->Rect.top - rect.top) < Near &&
             std::ranges::find(floating_, other) == floating_.end();
    };
    for (int i = 0; i < doc_.Shapes.Count(); i++) {
      if (!hides(doc_.Shapes[i])) continue;
      OffsetRect(&rect, Step, Step);
      i = -1;
    }
    if (rect.left != shape->Rect.left) moves.push_back({shape, rect});
  }
  for (const auto& [shape, rect] : moves) {
    const TDocPos anchor{shape->AnchorPar->GetIndex(), shape->AnchorChar};
    doc_.PlaceShape(*shape, rect, &anchor);
  }
  doc_.Caret = caret;
  doc_.GetPostActions().Caret = asked.Caret;
  doc_.GetPostActions().Selection = asked.Selection;
  doc_.SelectedShapes = selected;
}

// --- Several places

void TPaster::PasteIntoRanges() {
  TCompoundFragment ranges = doc_.Selection;
  LeaveFoldedText(doc_, ranges);
  doc_.ExtendOverFollowingCollapsed(ranges);
  doc_.SplitAtCells(ranges);
  std::vector<TFragment> places;
  for (const TFragment& range : ranges) {
    if (!doc_.IsRowEnd(range.Start.Par) && !doc_.IsVMergeContinuation(range.Start.Par)) places.push_back(range);
  }
  repeats_ = true;
  const auto paste = [&](size_t, const TFragment& place) {
    Choose(place);
    const TDocPos end{place.End.Par, std::min(place.End.Offset, doc_.GetParLength(place.End.Par) - 1)};
    const bool fillsCell = EndsCell(end) && (foreign_ || (place.Start.Offset == 0 && place.End.Offset > 0));
    const bool leavesLine = fillsCell || HoldsWholeLines(doc_, place);
    PasteAtCaret(data_, ranges.Count() == 1 ? FlagsAtOnePlace() : ifNone);
    if (leavesLine) TakeEmptyLineAway();
  };
  EditPlaces(doc_, ukPaste, places, paste, nullptr, plLast);
}

// Pastes below the caret, line after line; where the text or the cell ends too early, paragraphs are added.
void TPaster::PasteColumnBlock() {
  const std::vector<TPasteData> pieces = Paragraphs();
  PlaceCaret(doc_.GetSelStartPos());
  FindPlace();
  TDocPos pos = doc_.Caret;
  doc_.LocatePos(pos);
  const TLine& first = *doc_.Pars[pos.Par]->Lines[pos.Line];
  const int32_t x = first.GetPixelX(pos.Offset - first.FirstChar);
  const bool inCell = doc_.IsInTable(pos.Par);
  const int last = (inCell ? doc_.GetCellRange(pos.Par) : GetCaretStoryRange(doc_)).End.Par;

  std::vector<TDocPos> places;
  for (int par = pos.Par; par <= last && places.size() < pieces.size(); par++) {
    if (doc_.IsRowEnd(par) || doc_.IsParHidden(par)) continue;
    doc_.LocateParEnd(par);
    const auto& lines = doc_.Pars[par]->Lines;
    for (int i = par == pos.Par ? pos.Line : 0; i < lines.Count() && places.size() < pieces.size(); i++) {
      places.push_back({par, lines[i]->FirstChar + lines[i]->CharIndexAtX(x)});
    }
  }
  if (const size_t missing = pieces.size() - places.size(); missing > 0) {
    const TDocPos end{last, doc_.GetParLength(last) - 1};
    doc_.UpdateInsertFormat(end);
    doc_.InsertText(std::u16string(missing, u'\r'), end);
    for (int par = last + 1; places.size() < pieces.size(); par++) places.push_back({par, 0});
  }
  for (size_t i = pieces.size(); i-- > 0;) {
    PlaceCaret(places[i]);
    PasteAtCaret(pieces[i]);
  }
}
