// Paragraphs as wholes: joined, split at their lines, sorted.
#include <algorithm>
#include <array>

#include "document/layout/Line.h"
#include "document/view/SelectionQueries.h"
#include "editing/ActionKinds.h"
#include "editing/Actions.h"
#include "editing/DocEditing.h"
#include "editing/formatting/MixedLists.h"
#include "editing/generated/PlainText.h"
#include "editing/text/BreakFormat.h"
#include "editing/text/ManyEdits.h"
#include "editing/text/ParagraphMoves.h"
#include "editing/text/PartedBreaks.h"
#include "editing/text/SortKeys.h"
#include "editing/undo/ParFormatStep.h"
#include "editing/undo/UndoKinds.h"
#include "foundation/core/Host.h"
#include "foundation/core/OptionalMessages.h"
#include "foundation/core/Progress.h"
#include "foundation/settings/EditOptions.h"
#include "foundation/text/Encoding.h"
#include "foundation/text/Tables.h"

namespace {

std::u16string TextOf(const TPar& par) {
  std::u16string text = par.GetText();
  text.pop_back();  // its mark
  return text;
}

bool IsBlankPar(const TPar& par) {
  const std::u16string text = TextOf(par);
  return std::all_of(text.begin(), text.end(), [](char16_t c) { return BlankChars.Contains(c); });
}

// The blanks in front of its text.
int32_t IndentLength(const TPar& par) {
  const std::u16string text = TextOf(par);
  const auto start = std::ranges::find_if_not(text, [](char16_t c) { return BlankOrTabChars.Contains(c); });
  return start == text.end() ? 0 : static_cast<int32_t>(start - text.begin());
}

int32_t LevelOf(const TPar& par) { return par.GetList() ? par.Format[ppListLevel] : Unset; }

int32_t TopLevel(const TDocEditing& doc, int from, int to) {
  int32_t top = TAutoList::LevelCount;
  for (int par = from; par <= to; par++) {
    if (doc.Pars[par]->GetList()) top = std::min(top, LevelOf(*doc.Pars[par]));
  }
  return top;
}

int32_t OutlineOf(const TDocEditing& doc, int par) { return doc.Pars[par]->Format[ppOutlineLevel]; }

// The highest one of which there are several chapters; otherwise that of text.
int32_t ChapterLevel(const TDocEditing& doc, int from, int to) {
  std::array<int, BodyText + 1> counts{};
  for (int par = from; par <= to; par++) counts[static_cast<size_t>(std::clamp(OutlineOf(doc, par), 0, +BodyText))]++;
  const auto several = std::find_if(counts.begin(), counts.end() - 1, [](int count) { return count > 1; });
  return static_cast<int32_t>(several - counts.begin());
}

// Each paragraph with the deeper items of its list, which go along, or each chapter with its text. Those in front,
// whose item or heading isn't there, stay.
std::vector<TParBlock> GroupItems(const TDocEditing& doc, int from, int to, int32_t chapter) {
  const int32_t top = TopLevel(doc, from, to);
  std::vector<TParBlock> groups;
  for (int par = from; par <= to; par++) {
    if (chapter < BodyText ? OutlineOf(doc, par) == chapter : LevelOf(*doc.Pars[par]) <= top)
      groups.push_back({par, par});
    else if (!groups.empty())
      groups.back().Last = par;
  }
  return groups;
}

// The first one may stand below a title. Where all others begin a page, it does so as well when it has left that place.
void ShareFirstPage(TDocEditing& doc, const std::vector<TParBlock>& sorted) {
  const auto first = std::ranges::min_element(sorted, {}, &TParBlock::First);
  const auto breaks = [&](const TParBlock& chapter) { return doc.Pars[chapter.First]->Format[ppPageBreakBefore] == 1; };
  if (first == sorted.begin() || breaks(*first) || std::ranges::count_if(sorted, breaks) + 1 < std::ssize(sorted))
    return;
  for (const auto& [chapter, value] : {std::pair(*first, 1), {sorted.front(), 0}})
    FormatEachParagraph(doc, doc.GetParRange(chapter.First), {{ppPageBreakBefore, value}});
}

// Only a plain mark stands between it and the next one.
bool RunsOn(TDocEditing& doc, int par) {
  return par < doc.GetAreaEnd(par) && doc.Pars[par]->EndsWithMark(scParEnd) &&
         doc.IsInTable(par) == doc.IsInTable(par + 1);
}

// With the deeper items behind the last one, which belong to it, or the rest of its chapter.
TParBlock WithWholeItems(TDocEditing& doc, TParBlock pars) {
  const int32_t top = TopLevel(doc, pars.First, pars.Last), chapter = ChapterLevel(doc, pars.First, pars.Last);
  const auto isPart = [&](const TPar& next) {
    if (chapter < BodyText) return next.Format[ppOutlineLevel] > chapter;
    return doc.Pars[pars.Last]->GetList() && LevelOf(next) > top;
  };
  while (RunsOn(doc, pars.Last) && isPart(*doc.Pars[pars.Last + 1])) pars.Last++;
  return pars;
}

// The first and the last paragraph that hold something selected, or the caret's.
TParBlock GetSelectedPars(const TDocEditing& doc) {
  const auto [start, end] = NewSelectionFragment(doc).GetBounds();
  return {start.Par, end.Offset == 0 && end.Par > start.Par ? end.Par - 1 : end.Par};
}

// Blank paragraphs separate groups, and stay.
void JoinParagraphs(TDocEditing& doc, int first, int last) {
  std::vector<TFragment> marks;
  for (int par = first; par < last; par++) {
    if (!RunsOn(doc, par) || IsBlankPar(*doc.Pars[par]) || IsBlankPar(*doc.Pars[par + 1])) continue;
    const std::u16string text = TextOf(*doc.Pars[par]);
    size_t end = text.size();  // of several blanks there, nobody has seen more than one
    while (end > 1 && BlankChars.Contains(text[end - 1]) && BlankChars.Contains(text[end - 2])) end--;
    marks.push_back(MakeFragment(par, static_cast<int32_t>(end), par + 1, IndentLength(*doc.Pars[par + 1])));
  }
  const auto join = [&](size_t, const TFragment& mark) { doc.DeleteText(mark, dfAdjustSpaces); };
  EditPlaces(doc, ukJoinParagraphs, marks, join, nullptr, plFirst, esLetters);
  last -= static_cast<int>(marks.size());
  doc.GetPostActions().Selection = TCompoundFragment(TFragment{{first, 0}, doc.GetParEndPos(last)});
}

// At the ends of their lines.
void SplitParagraphs(TDocEditing& doc, int first, int last) {
  doc.LocateParEnd(last);
  std::vector<TFragment> starts;
  for (int par = first; par <= last; par++) {
    for (int line = doc.Pars[par]->Has(pfDropCap) ? 2 : 1; line < doc.Pars[par]->GetLineCount(); line++) {
      const int32_t offset = doc.Pars[par]->Lines[line]->FirstChar;
      // The mark takes the place of a line break.
      const bool broken = offset > 0 && doc.Pars[par]->GetChar(offset - 1) == scLineBreak;
      if (offset > 0 && offset < doc.GetParLength(par) - 1)
        starts.push_back(MakeParFragment(par, offset - broken, offset));
    }
  }
  if (starts.empty()) return;
  EditPlaces(doc, ukSplitParagraphs, starts, [&](size_t, const TFragment& start) {
    if (!IsFragmentEmpty(start)) doc.DeleteText(start);
    doc.InsertText(u"\r", start.Start, EditOptions.Flags & eoSmartSpacing ? ifAdjustSpaces : ifNone);
  });
  last += static_cast<int>(starts.size());
  doc.SetPosBeforeParMark(doc.GetPostActions().Caret, last);
  doc.GetPostActions().Selection = TCompoundFragment(TFragment{{first, 0}, doc.GetParEndPos(last)});
}

// Lists in one language have its order, others the user's.
LCID FindLocaleToSortBy(TDocEditing& doc, int first, int last) {
  const int32_t language = doc.Pars[first]->GetPlainFormat(1)[cpLanguage];
  for (int par = first; par <= last; par++) {
    if (doc.Pars[par]->GetPlainFormat(1)[cpLanguage] != language) return UserLocale;
  }
  return language == Unset || language == NoProofing ? UserLocale : static_cast<LCID>(language);
}

// Chapters are sorted as wholes, within those above them. The heading of mere text stays where it is.
bool SortParagraphs(TDocEditing& doc, int first, int last, bool descending) {
  bool sorted = false;
  const int32_t chapter = ChapterLevel(doc, first, last);
  for (int from = first, to; from <= last; from = to + 1) {
    to = from;
    if (chapter == BodyText && OutlineOf(doc, from) < BodyText) continue;
    while (to < last && RunsOn(doc, to) && OutlineOf(doc, to + 1) >= chapter) to++;
    if (doc.IsNotePar(from) && doc.Pars[from]->HasNoteMark()) from++;  // a note begins with its number
    int end = to;
    // The empty line behind a list is none of it, nor is the end of its page.
    while (end > from && (IsBlankPar(*doc.Pars[end]) || IsBreakAlone(*doc.Pars[end]))) end--;
    if (end <= from) continue;
    sorted = true;
    struct TLine {
      std::u16string Key, Text;
      TParBlock Pars;
    };
    std::vector<TLine> lines;
    const LCID locale = FindLocaleToSortBy(doc, from, end);
    std::vector<std::u16string> texts;
    for (const auto& pars : GroupItems(doc, from, end, chapter)) {
      std::u16string& text = texts.emplace_back(TPlainText(TextOf(*doc.Pars[pars.First])).Text);
      if (std::erase(text, char16_t{scShape}) > 0) text.erase(0, text.find_first_not_of(u' '));  // a sign, perhaps
      lines.push_back({{}, texts.back(), pars});
    }
    const TSortKeys keys(locale, texts);
    for (TLine& line : lines) line.Key = keys.Make(line.Text);
    std::stable_sort(lines.begin(), lines.end(), [&](const TLine& a, const TLine& b) {
      ReportProgress(from);
      int order = CompareColumns(locale, NORM_IGNORECASE, a.Key, b.Key);  // "DUPONT" and "Dupont" are one name
      if (order == 0) order = CompareColumns(locale, 0, a.Key, b.Key);
      if (order == 0) order = CompareColumns(locale, 0, a.Text, b.Text);
      return descending ? order > 0 : order < 0;
    });
    std::vector<TParBlock> blocks;
    for (const TLine& line : lines) blocks.push_back(line.Pars);
    if (std::is_sorted(blocks.begin(), blocks.end())) continue;
    if (chapter < BodyText) ShareFirstPage(doc, blocks);
    Rearrange(doc, blocks, true);
    JoinMixedLists(doc, from, end);
  }
  doc.GetPostActions().Caret = {doc.Caret.Par, 0};
  doc.GetPostActions().Selection = TCompoundFragment(TFragment{{first, 0}, doc.GetParEndPos(last)});
  return sorted;
}

}  // namespace

void TDocActions::JoinParagraphs() {
  const TParBlock pars = GetSelectedPars(doc_);
  Run(daJoinParagraphs, [&] { ::JoinParagraphs(doc_, pars.First, pars.Last); });
}

void TDocActions::SplitParagraphs() {
  const TParBlock pars = GetSelectedPars(doc_);
  Run(daSplitParagraphs, [&] { ::SplitParagraphs(doc_, pars.First, pars.Last); });
}

// Pictures and notes can differ where the words are the same.
static bool HoldsObjects(const TPar& par) {
  for (const TContentItem& item : par.Content) {
    const TField* field = item.IsTag(tkFieldBegin) ? TField::FromHandle(item.Value) : nullptr;
    if (item.IsTag(tkShape) || (field && (field->Kind == fkNoteRef || field->Shape))) return true;
  }
  return false;
}

bool IsTableLeftBehind(TDocEditing& doc) {
  const int last = WithWholeItems(doc, GetSelectedPars(doc)).Last;
  return ChapterLevel(doc, GetSelectedPars(doc).First, last) < BodyText && last < doc.GetAreaEnd(last) &&
         doc.IsInTable(last + 1);
}

void TDocActions::SortParagraphs(bool descending) {
  const TParBlock pars = WithWholeItems(doc_, GetSelectedPars(doc_));
  bool sorted = false;
  Run(daSortParagraphs, [&] {
    TPartedBreaks breaks(doc_);  // those behind the last one stay there
    breaks.PartBefore(pars.Last + 1);
    sorted = ::SortParagraphs(doc_, pars.First, pars.Last, descending);
    breaks.Join();
  });
  if (!sorted) return;
  TCompoundFragment duplicates;
  for (int par = pars.First; par < pars.Last; par++) {
    const TPar &one = *doc_.Pars[par], &next = *doc_.Pars[par + 1];
    if (RunsOn(doc_, par) && TextOf(one) == TextOf(next) && !HoldsObjects(one) && !HoldsObjects(next)) {
      duplicates.Gather(doc_.GetParRange(par + 1));
    }
  }
  if (duplicates.IsCaretOnly()) return;
  const int answer = Host().ShowOptionalMessageBox(
      omDuplicateParagraphs,
      "La sélection actuelle contient plusieurs paragraphes au contenu identique. Voulez-vous que Veltrano sélectionne "
      "les éléments en double ?",
      bkConfirmation, bbYes | bbNo);
  if (answer != mrYes) return;
  doc_.SelectRanges(duplicates);
}
