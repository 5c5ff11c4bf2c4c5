// Paragraphs as wholes: joined, split at their lines, sorted.
#include <algorithm>

#include "document/layout/Line.h"
#include "document/view/SelectionQueries.h"
#include "editing/ActionKinds.h"
#include "editing/Actions.h"
#include "editing/DocEditing.h"
#include "editing/text/ManyEdits.h"
#include "editing/text/ParagraphMoves.h"
#include "editing/undo/UndoKinds.h"
#include "foundation/core/Host.h"
#include "foundation/core/OptionalMessages.h"
#include "foundation/core/Progress.h"
#include "foundation/settings/EditOptions.h"
#include "foundation/text/Encoding.h"
#include "foundation/text/Tables.h"
#include "foundation/text/Texts.h"
#include "platform/Nls.h"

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

bool IsDigit(char16_t c) { return c >= u'0' && c <= u'9'; }

// "1 250,50", written so that texts with numbers in them compare by their values: by sign, length, digits, decimals.
std::u16string ReadNumber(std::u16string_view text, size_t& at, bool negative) {
  constexpr size_t Longest = 99, Decimals = 12;
  const auto take = [&](size_t from) {
    const auto digits = text.substr(std::min(from, text.size()));
    return digits.substr(0, static_cast<size_t>(std::ranges::find_if_not(digits, IsDigit) - digits.begin()));
  };
  std::u16string whole(take(at));
  at += whole.size();
  const bool grouped = whole.size() <= 3;
  while (grouped && at < text.size() && BlankChars.Contains(text[at]) && take(at + 1).size() == 3) {
    whole += take(at + 1);
    at += 4;
  }
  const std::u16string_view decimals = at < text.size() && text[at] == u',' ? take(at + 1) : u"";
  if (!decimals.empty()) at += 1 + decimals.size();
  whole.erase(0, whole.find_first_not_of(u'0'));
  const size_t length = std::min(whole.size(), Longest);
  std::u16string key = {u'5', char16_t(u'0' + length / 10), char16_t(u'0' + length % 10)};
  key += whole;
  key += decimals.substr(0, Decimals);
  key.resize(3 + whole.size() + Decimals, u'0');
  for (char16_t& digit : key) digit = negative ? char16_t(u'0' + u'9' - digit) : digit;
  return key;
}

constexpr char16_t ColumnEnds[] = {scTab, scLineBreak, 0};

// A sign counts in front of a column, where no dash can be meant.
std::u16string MakeSortKey(std::u16string_view text) {
  constexpr std::u16string_view Ends = ColumnEnds, Signs = u"+-−";
  const auto is = [](std::u16string_view set, char16_t c) { return set.find(c) != set.npos; };
  std::u16string key;
  for (size_t at = 0; at < text.size();) {
    const bool starts = at == 0 || is(Ends, text[at - 1]);
    const bool hasSign = starts && is(Signs, text[at]) && at + 1 < text.size() && IsDigit(text[at + 1]);
    const bool negative = hasSign && text[at] != u'+';
    if (hasSign) at++;
    if (IsDigit(text[at]))
      key += ReadNumber(text, at, negative);
    else
      key += text[at++];
  }
  return key;
}

// Each paragraph with the deeper items of its list, which go along. Those in front, whose item isn't there, stay.
std::vector<TParBlock> GroupItems(const TDocEditing& doc, int from, int to) {
  const auto level = [&](int par) { return doc.Pars[par]->GetList() ? doc.Pars[par]->Format[ppListLevel] : Unset; };
  int32_t top = TAutoList::LevelCount;
  for (int par = from; par <= to; par++) {
    if (level(par) != Unset) top = std::min(top, level(par));
  }
  std::vector<TParBlock> groups;
  for (int par = from; par <= to; par++) {
    if (level(par) <= top)
      groups.push_back({par, par});
    else if (!groups.empty())
      groups.back().Last = par;
  }
  return groups;
}

// Only a plain mark stands between it and the next one.
bool RunsOn(TDocEditing& doc, int par) {
  return par < doc.GetAreaEnd(par) && doc.Pars[par]->EndsWithMark(scParEnd) &&
         doc.IsInTable(par) == doc.IsInTable(par + 1);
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
    doc.UpdateInsertFormat(start.Start, true);
    doc.InsertText(u"\r", start.Start, EditOptions.Flags & eoSmartSpacing ? ifAdjustSpaces : ifNone);
  });
  last += static_cast<int>(starts.size());
  doc.SetPosBeforeParMark(doc.GetPostActions().Caret, last);
  doc.GetPostActions().Selection = TCompoundFragment(TFragment{{first, 0}, doc.GetParEndPos(last)});
}

// Column by column, and line by line: "cale" comes before "calé", whatever stands behind the tab.
int CompareColumns(LCID locale, DWORD flags, std::u16string_view a, std::u16string_view b) {
  for (;;) {
    const size_t endA = std::min(a.find_first_of(ColumnEnds), a.size());
    const size_t endB = std::min(b.find_first_of(ColumnEnds), b.size());
    const int order = CompareStringW(locale, flags, a.substr(0, endA), b.substr(0, endB)) - CSTR_EQUAL;
    if (order != 0 || endA == a.size() || endB == b.size())
      return order != 0 ? order : static_cast<int>(endA < a.size()) - static_cast<int>(endB < b.size());
    a.remove_prefix(endA + 1);
    b.remove_prefix(endB + 1);
  }
}

// Lists in one language have its order, others the user's.
LCID FindLocaleToSortBy(TDocEditing& doc, int first, int last) {
  const int32_t language = doc.Pars[first]->GetPlainFormat(1)[cpLanguage];
  for (int par = first; par <= last; par++) {
    if (doc.Pars[par]->GetPlainFormat(1)[cpLanguage] != language) return UserLocale;
  }
  return language == Unset || language == NoProofing ? UserLocale : static_cast<LCID>(language);
}

bool SortParagraphs(TDocEditing& doc, int first, int last, bool descending) {
  bool sorted = false;
  for (int from = first, to; from <= last; from = to + 1) {
    for (to = from; to < last && RunsOn(doc, to);) to++;
    if (doc.IsNotePar(from) && doc.Pars[from]->HasNoteMark()) from++;  // a note begins with its number
    int end = to;
    while (end > from && IsBlankPar(*doc.Pars[end])) end--;  // the empty line behind a list is none of it
    if (end <= from) continue;
    sorted = true;
    struct TLine {
      std::u16string Key, Text;
      TParBlock Pars;
    };
    std::vector<TLine> lines;
    for (const auto& pars : GroupItems(doc, from, end)) {
      const std::u16string text = TextOf(*doc.Pars[pars.First]);
      lines.push_back({MakeSortKey(text), text, pars});
    }
    const LCID locale = FindLocaleToSortBy(doc, from, end);
    std::stable_sort(lines.begin(), lines.end(), [&](const TLine& a, const TLine& b) {
      ReportProgress(from);
      int order = CompareColumns(locale, NORM_IGNORECASE, a.Key, b.Key);  // "DUPONT" and "Dupont" are one name
      if (order == 0) order = CompareColumns(locale, 0, a.Key, b.Key);
      if (order == 0) order = CompareColumns(locale, 0, a.Text, b.Text);
      return descending ? order > 0 : order < 0;
    });
    std::vector<TParBlock> blocks;
    for (const TLine& line : lines) blocks.push_back(line.Pars);
    if (!std::is_sorted(blocks.begin(), blocks.end())) Rearrange(doc, blocks);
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

void TDocActions::SortParagraphs(bool descending) {
  const TParBlock pars = GetSelectedPars(doc_);
  bool sorted = false;
  Run(daSortParagraphs, [&] { sorted = ::SortParagraphs(doc_, pars.First, pars.Last, descending); });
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
