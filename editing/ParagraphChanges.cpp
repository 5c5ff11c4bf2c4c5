/*
 * Edits whole paragraphs, given by their first and last index: joining them, splitting them at
 * their line breaks, sorting them and moving them past a neighbour; it also changes the case of
 * text. Joining and splitting work from the back, so that indexes still to be visited stay valid,
 * while sorting and moving compute an order and let Reorder rebuild the paragraphs from it. The
 * resulting caret and selection are left in the post actions.
 */
#include "editing/ParagraphChanges.h"

#include <algorithm>

#include "document/layout/Line.h"
#include "editing/DocEditing.h"
#include "foundation/text/Text.h"

namespace {

bool IsBlank(TDocEditing& doc, int par) {
  const std::u16string text = doc.Pars[par]->GetText();
  // Control characters count as blank as well, and so does an empty text.
  return std::all_of(text.begin(), text.end(), [](char16_t c) { return c <= u' ' || c == 0xA0; });
}

// The paragraphs from first on, in the order that the numbers give.
void Reorder(TDocEditing& doc, int first, const std::vector<int>& order) {
  // The order holds present indexes and has to name each paragraph of the replaced stretch once.
  // Content and format are copied before ReplacePars takes the originals away.
  TParList pars;
  for (const int index : order) {
    TPar* copy = pars.Add(std::make_unique<TPar>(doc));
    copy->Content = doc.Pars[index]->Content;
    copy->Format = doc.Pars[index]->Format;
  }
  doc.ReplacePars(first, static_cast<int>(order.size()), std::move(pars));
}

void SelectPars(TDocEditing& doc, int first, int last) {
  // Reads the length of the last paragraph, so it is called after the edit with the new indexes.
  TPostActions& todo = doc.GetPostActions();
  todo.Caret = {first, 0};
  todo.Selection = TCompoundFragment(MakeFragment(first, 0, last, doc.GetParLength(last)));
}

bool EndsSection(TDocEditing& doc, int par) { return doc.Pars[par]->GetLastChar() == scSectionBreak; }

}  // namespace

void JoinParagraphs(TDocEditing& doc, int first, int last) {
  doc.Selection.Reset();
  int end = last;
  for (int par = last - 1; par >= first; par--) {
    // Blank paragraphs stay as separators, and a section break is not swallowed. From "a", "b",
    // "", "c" come "a b", "", "c", and end drops from 3 to 2.
    if (IsBlank(doc, par) || IsBlank(doc, par + 1) || EndsSection(doc, par)) continue;
    const int32_t mark = doc.GetParLength(par) - 1;
    const char16_t before = mark > 0 ? doc.Pars[par]->GetChar(mark - 1) : u' ';
    // One blank between the two texts is enough, whichever side brings it.
    const bool spaced = before == u' ' || doc.Pars[par + 1]->GetChar(0) == u' ';
    doc.ReplaceText(MakeFragment(par, mark, par + 1, 0), spaced ? u"" : u" ");
    end--;
  }
  SelectPars(doc, first, end);
}

void SplitParagraphs(TDocEditing& doc, int first, int last) {
  doc.Selection.Reset();
  int end = last;
  for (int par = last; par >= first; par--) {
    doc.LocateParEnd(par);
    // Inserting changes the paragraph and its lines, so the offsets are copied first.
    std::vector<int32_t> starts;
    for (const TLine* line : doc.Pars[par]->Lines) {
      if (line->FirstChar > 0) starts.push_back(line->FirstChar);
    }
    // From the last line to the first: with lines starting at 0, 40 and 78, the split at 78 leaves
    // offset 40 valid. The paragraph becomes three, and end grows by 2.
    for (auto start = starts.rbegin(); start != starts.rend(); ++start) {
      doc.UpdateInsertFormat({par, *start});
      doc.InsertText(u"\r", {par, *start});
      end++;
    }
  }
  SelectPars(doc, first, end);
}

void SortParagraphs(TDocEditing& doc, int first, int last, bool descending) {
  std::vector<std::u16string> texts;
  std::vector<int> order;
  for (int par = first; par <= last; par++) {
    order.push_back(par);
    // Without the paragraph's last character, its end mark, which is no part of what is compared.
    texts.push_back(doc.GetSpanText({{par, 0}, doc.GetParLength(par) - 1}));
  }
  // Equal texts keep their order in both directions, because descending swaps the comparison and
  // does not reverse the result. With "pear", "apple", "fig" at 5 to 7, the order becomes 6, 7, 5.
  std::stable_sort(order.begin(), order.end(), [&](int a, int b) {
    const int compared =
        CompareStrLocaleW(texts[static_cast<size_t>(a - first)], texts[static_cast<size_t>(b - first)]);
    return descending ? compared > 0 : compared < 0;
  });
  // Sorted already: the document, the caret and the selection are left as they are.
  if (std::is_sorted(order.begin(), order.end())) return;
  Reorder(doc, first, order);
  SelectPars(doc, first, last);
}

void MoveParagraphs(TDocEditing& doc, int first, int last, bool up) {
  const TFragment story = doc.GetStoryRange(doc.GetStory(first));
  // Both ends in the same table: its rows move. Otherwise a table that is touched moves as a
  // whole.
  const bool rows = doc.IsInTable(first) && doc.IsInTable(last) && doc.GetTableRange(first) == doc.GetTableRange(last);
  const auto lastParOf = [](const TFragment& range) {
    // A range that ends at offset 0 does not include the paragraph it ends in.
    return range.End.Offset == 0 ? range.End.Par - 1 : range.End.Par;
  };
  if (doc.IsInTable(first)) first = (rows ? doc.GetRowRange(first) : doc.GetTableRange(first)).Start.Par;
  if (doc.IsInTable(last)) last = lastParOf(rows ? doc.GetRowRange(last) : doc.GetTableRange(last));

  // What it changes places with: a paragraph, a table, or another row.
  const int beside = up ? first - 1 : last + 1;
  if (beside < story.Start.Par || beside > lastParOf(story)) return;
  int from = beside, to = beside;
  // Rows do not leave their table.
  if (rows && !(doc.IsInTable(beside) && doc.GetTableRange(beside) == doc.GetTableRange(first))) return;
  // The neighbour is widened to a whole row, table or collapsed stretch, so that the moved
  // paragraphs do not land in the middle of it.
  if (doc.IsInTable(beside)) {
    const TFragment group = rows ? doc.GetRowRange(beside) : doc.GetTableRange(beside);
    from = group.Start.Par;
    to = lastParOf(group);
  } else if (int hiddenFirst, hiddenLast; doc.FindCollapsedRange(beside, hiddenFirst, hiddenLast)) {
    from = hiddenFirst - 1;  // with the heading that hides it
    to = hiddenLast;
  }
  // Both the moved and the passed paragraphs are checked: none may carry a section break to
  // another place.
  for (int par = std::min(first, from); par <= std::max(last, to); par++) {
    if (EndsSection(doc, par)) return;
  }
  // The paragraph that would come last is the neighbour's when moving up and the block's own when
  // moving down.
  if (std::max(last, to) == lastParOf(story) && doc.IsInTable(up ? to : last))
    return;  // a text never ends with a table
  std::vector<int> order;
  const auto add = [&](int a, int b) {
    for (int par = a; par <= b; par++) order.push_back(par);
  };
  up ? add(first, last) : add(from, to);
  up ? add(from, to) : add(first, last);
  Reorder(doc, std::min(first, from), order);
  // Moving 4 to 5 down past 6 gives the order 6, 4, 5, and the block starts at 4 + 6 - 6 + 1 = 5.
  // Moving up, it starts where the neighbour did.
  const int moved = up ? from : first + to - from + 1;
  const TDocPos caret = doc.Caret;
  const bool selected = doc.HasSelection();
  SelectPars(doc, moved, moved + last - first);
  if (!selected) {
    doc.GetPostActions().Selection.Reset();
    // Without a selection the caret travels along: in that example paragraph 5 becomes 6, at the
    // same offset.
    doc.GetPostActions().Caret = {caret.Par + moved - first, caret.Offset};
  }
}

// --- Case

namespace {

bool HasLower(std::u16string_view text) { return std::any_of(text.begin(), text.end(), IsLowerCaseCharW); }

// The first letter in capitals, and the rest too where the text shouted.
void Capitalize(std::u16string& text, size_t from, size_t to, bool lowersRest) {
  bool first = true;
  for (size_t i = from; i < to; i++) {
    // A letter is whatever has two cases, so quotes and brackets in front of a word do not use up
    // the capital.
    const bool letter = UpCaseCharW(text[i]) != LowerCaseCharW(text[i]);
    const bool digit = text[i] >= u'0' && text[i] <= u'9';
    if (first && (letter || digit)) {
      text[i] = UpCaseCharW(text[i]);
      first = false;
    } else if (lowersRest) {
      text[i] = LowerCaseCharW(text[i]);
    }
  }
}

std::u16string ConvertCase(TDocEditing& doc, int par, int32_t from, int32_t to, TLetterCase letterCase) {
  std::u16string text = doc.Pars[par]->GetText();
  // Units are judged by the unchanged text, as capitals already set in this run would blur the
  // picture.
  const std::u16string old = text;
  for (int32_t i = from; i < to; i++) {
    char16_t& c = text[static_cast<size_t>(i)];
    const bool upper = letterCase == lcUpper || (letterCase == lcInverted && IsLowerCaseCharW(c));
    if (letterCase <= lcInverted) c = upper ? UpCaseCharW(c) : LowerCaseCharW(c);
  }
  if (letterCase <= lcInverted) return text;

  for (int32_t i = from; i < to;) {
    TFragment unit =
        letterCase == lcSentences ? doc.GetSentenceAt({par, i}) : MakeFragmentFromSpan(doc.GetWordAt({par, i}));
    const int32_t end = std::min(to, std::max(unit.End.Offset, i + 1));
    const int32_t start = std::max(from, std::min(unit.Start.Offset, i));
    const std::u16string_view whole = std::u16string_view(old).substr(
        static_cast<size_t>(unit.Start.Offset), static_cast<size_t>(std::max(0, unit.End.Offset - unit.Start.Offset)));
    // Capitals inside ordinary text are meant.
    const bool ordinary = HasLower(whole);
    const bool inOrdinaryText = ordinary || HasLower(old);
    if (letterCase == lcSentences) {
      // A sentence that has small letters keeps its other capitals; one entirely in capitals is
      // lowered behind its first letter.
      Capitalize(text, static_cast<size_t>(start), static_cast<size_t>(end), !ordinary);
    } else if (ordinary || !inOrdinaryText) {
      Capitalize(text, static_cast<size_t>(start), static_cast<size_t>(end), true);
    }
    i = end;
  }
  return text;
}

}  // namespace

void ChangeCase(TDocEditing& doc, const TCompoundFragment& ranges, TLetterCase letterCase) {
  for (const TFragment& range : ranges) {
    for (int par = range.Start.Par; par <= range.End.Par; par++) {
      TPar& p = *doc.Pars[par];
      const int32_t from = par == range.Start.Par ? range.Start.Offset : 0;
      // The end of a range may lie beyond the paragraph, so it is clipped.
      const int32_t to = std::min(par == range.End.Par ? range.End.Offset : p.Length(), p.Length());
      const std::u16string text = ConvertCase(doc, par, from, to, letterCase);
      TContent content;
      size_t at = 0;
      for (const TContentItem& item : p.Content) {
        const auto length = static_cast<size_t>(item.Length());
        item.IsText() ? content.AddText(std::u16string_view(text).substr(at, length))
                      : content.AddTag(item.Kind, item.Value);
        at += length;
      }
      // Paragraphs that come out the same are not set again.
      if (!(content == p.Content)) doc.SetParContent(par, std::move(content));
    }
  }
  // Each character is replaced by one other, so the old caret and selection still fit.
  doc.GetPostActions().Selection = doc.Selection;
  doc.GetPostActions().Caret = doc.Caret;
}
