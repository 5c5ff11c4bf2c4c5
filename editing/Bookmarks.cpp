// Bookmarks and hyperlinks.
#include <algorithm>

#include "editing/DocEditing.h"
#include "foundation/settings/Options.h"
#include "foundation/text/Encoding.h"
#include "foundation/text/Tables.h"

// Names, sets and finds bookmarks, and puts hyperlinks round text or takes them off. Both are
// fields whose marks stand in the text: an edit first deletes the fields it supersedes, then takes
// its ranges from the selection or the caret and puts marks round them. The inserting and removing
// edits leave caret and selection in the post actions, while the jumps move the caret at once and
// change no text.
std::u16string TDocEditing::MakeBookmarkName(const TFragment& range) {
  std::u16string name = IsFragmentEmpty(range) ? GetText(GetSentenceAt(Caret)) : GetText(range);
  if (name.size() > 40) name.resize(40);
  if (name.empty()) name = Pars[range.Start.Par]->GetListNumberText().substr(0, 40);
  static constexpr std::u16string_view quotes = u"\"'`«»‘’“”„";
  for (char16_t& c : name) {
    if (c < 32 || IsWordSeparator(c) || quotes.find(c) != std::u16string_view::npos) c = u'_';
  }
  // A leading digit gets an underscore in front, after the cut to 40, so such a name can have 41
  // characters: "2nd part" becomes "_2nd_part".
  if (!name.empty() && name[0] >= u'0' && name[0] <= u'9') name.insert(0, 1, u'_');
  while (!name.empty() && name.back() == u'_') name.pop_back();
  if (!name.empty() && !FindBookmark(name)) return name;
  if (name.empty()) name = u"Signet";
  for (int number = 1;; number++) {
    std::u16string numbered = name + u"_" + Utf8ToWide(std::to_string(number));
    if (!FindBookmark(numbered)) return numbered;
  }
}

// One for each selected range; the further ones get numbers.
void TDocEditing::InsertBookmark(std::u16string_view name) {
  if (TField* old = FindBookmark(name)) DeleteField(*old);
  const TCompoundFragment ranges = HasSelection() ? Selection : TCompoundFragment(TFragment{Caret, Caret});
  std::u16string next(name);
  for (int i = 0, number = 2; i < ranges.Count(); i++) {
    InsertFieldMarks(*NewField(fkBookmark, 0, next), ranges[i], FirstMark, LastMark);
    // The name for the next range is sought after the marks of this one are in. With "a" for three
    // ranges and "a_2" already taken, they become "a", "a_3" and "a_4".
    do next = std::u16string(name) + u"_" + Utf8ToWide(std::to_string(number++));
    while (FindBookmark(next));
  }
  GetPostActions().Caret = Caret;
  GetPostActions().Selection = Selection;
}

bool TDocEditing::GoToBookmark(std::u16string_view name, bool select) {
  const TField* bookmark = FindBookmark(name);
  if (!bookmark) return false;
  const TFragment range = GetFieldRange(*bookmark);
  {
    const TFlagScope still(*this, {sfNoCaretScroll});
    select ? Select(range) : ClearSelection();
    SetCaretAt(range.End.Par, range.End.Offset, INT32_MAX, select ? 0 : cfClearSelection);
  }
  ScrollCaretIntoView(spMiddle);
  SetCaretAt(range.Start.Par, range.Start.Offset);
  return true;
}

void TDocEditing::GoToNextBookmark(bool forward) {
  UpdateFieldIndex();
  if (Bookmarks.IsEmpty()) return;
  const TDocPos from = !HasSelection() ? Caret : forward ? Selection[0].End : Selection[0].Start;
  const TField* target = forward ? Bookmarks[0] : Bookmarks.Last();
  if (forward) {
    // Runs back from the last bookmark while they start behind the caret, so the nearest one wins.
    // With starts at 5, 20 and 40 and the caret at 10, it takes 40, then 20, and stops at 5. If
    // none lies ahead, the first one stays the target: the search wraps round.
    for (int i = Bookmarks.Count() - 1; i >= 0 && from < Bookmarks[i]->Start; i--) target = Bookmarks[i];
  } else {
    for (int i = 0; i < Bookmarks.Count() && Bookmarks[i]->End < from; i++) target = Bookmarks[i];
  }
  GoToBookmark(std::u16string(target->Code), false);
}

void TDocEditing::InsertHyperlink(std::u16string_view code, std::u16string_view text) {
  const TList<TField*> old = GetSelectionContext().Hyperlinks;
  for (TField* link : old) DeleteField(*link);
  const TCompoundFragment ranges = HasSelection() ? Selection : TCompoundFragment(TFragment{Caret, Caret});
  Selection.Reset();
  // From the last range to the first, since new text would shift the positions of ranges behind
  // it.
  for (int i = ranges.Count() - 1; i >= 0; i--) {
    TFragment range = ranges[i];
    if (!text.empty() || ranges.IsCaretOnly()) {
      const TFlagScope keep(*this, {sfKeepFieldOnReplace});
      UpdateInsertFormat(range.Start, true);
      IsFragmentEmpty(range) ? InsertText(text, range.Start) : ReplaceText(range, text);
      range.End = Caret;
    }
    InsertFieldMarks(*NewField(fkField, ftHyperlink, code), range, LastMark, LastMark);
    // An empty range would stand for the caret, and format its word or what is typed next.
    if (!IsFragmentEmpty(range)) FormatFont(TCompoundFragment(range), EditOptions.HLinkFormat);
  }
  GetPostActions().Caret = Caret;
  GetPostActions().Selection.Reset();
}

// The text stays, and looks like what stands beside it.
void TDocEditing::RemoveHyperlink(TField& link) {
  // Taken before the field is deleted, as its marks are what tells the range.
  const TFragment range = GetFieldRange(link);
  const TPar& par = *Pars[range.Start.Par];
  DeleteField(link);
  TCharFormat around;
  // The character in front decides, else the one behind in the same paragraph, else the style. In
  // a paragraph of length 11, mark included, a link from 0 to 10 has no neighbour and takes the
  // style's look.
  if (range.Start.Offset > 0) {
    around = Pars[range.Start.Par]->GetPlainFormat(range.Start.Offset);
  } else if (range.End.Par == range.Start.Par && range.End.Offset < par.Length() - 1) {
    around = Pars[range.End.Par]->GetPlainFormat(range.End.Offset + 1);
  } else if (const TStyle* style = par.GetStyle()) {
    style->ResolveFormat(&around, nullptr);
  }
  if (!IsFragmentEmpty(range)) {
    FormatFont(TCompoundFragment(range), {{cpUnderline, around[cpUnderline]}, {cpColor, around[cpColor]}});
  }
  GetPostActions().Selection.Reset();
  GetPostActions().Caret = Caret;
}
