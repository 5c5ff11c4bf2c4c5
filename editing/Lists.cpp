// Putting paragraphs into automatic lists, taking them out, and changing the lists themselves.
#include <algorithm>
#include <set>

#include "editing/DocEditing.h"

namespace {

// Exchanges what a list definition says.
class TFormatAutoListOperation : public TSubOperation {
 public:
  TFormatAutoListOperation(TDocEditing& doc, TAutoList& list, const TAutoList& definition)
      : TSubOperation(doc), list_(list) {
    other_.AssignLevels(definition);
  }
  // Swaps the two definitions, so a second call brings back the first state and one method serves
  // both directions. Paragraphs anywhere may use the list, hence the rewrap of the whole document.
  void Undo() override {
    TAutoList old;
    old.AssignLevels(list_);
    list_.AssignLevels(other_);
    other_.AssignLevels(old);
    Doc.StateFlags.set(sfListsStale);
    Doc.StateFlags.set(sfDocMapStale);
    Doc.InvalidateFromPar(0);
    Doc.RewrapAll();
  }

 private:
  // Kept by reference: the list has to outlive the operation.
  TAutoList& list_;
  // The definition that the list does not have at the moment.
  TAutoList other_;
};

std::pair<int32_t, int32_t> IndentsOf(const TParFormat& format) {
  return {format[ppFirstIndent], format[ppLeftIndent]};
}

void SetIndents(TParFormat& format, std::pair<int32_t, int32_t> indents) {
  format.Set(ppFirstIndent, indents.first);
  format.Set(ppLeftIndent, indents.second);
}

// The length of a bullet or number that was typed at the start of a paragraph, with the blank behind it.
int32_t TypedPrefixLength(TPar& par) {
  // Returns 0 if nothing was typed that looks like a list. "- milk" gives 2; for "12) milk" the
  // blank is at index 3, and if "12)" parses as a number the result is 4.
  const std::u16string text = par.GetText();
  const auto isBlank = [](char16_t c) { return c == scTab || c == u' ' || c == scNoBreakSpace; };
  // A bullet, a blank and one character of text are the least that counts, and text[2] is read
  // below.
  if (text.size() < 3) return 0;
  static constexpr std::u16string_view bullets = u"*>•-\u2010\u2011\u2013\u2014\u2015";
  const bool bullet = bullets.find(text[0]) != std::u16string_view::npos || text[0] == scNoBreakHyphen ||
                      text[0] == scOptionalHyphen || par.GetSymbolCharIndexes().Contains(0);
  if (bullet && isBlank(text[1]) && text[2] > 32) return 2;
  const auto blank = std::find_if(text.begin(), text.end(), isBlank);
  const auto length = blank - text.begin();
  // A first word of more than 12 characters is not tried as a number.
  if (blank == text.end() || length > 12) return 0;
  const std::u16string_view prefix(text.data(), static_cast<size_t>(length));
  return ParseTypedListNumber(prefix).Proposals.empty() ? 0 : static_cast<int32_t>(length) + 1;
}

}  // namespace

bool TDocEditing::IsStyleList(const TAutoList& list) const {
  for (int i = 0; i < Styles.Count(); i++) {
    if (Styles[i]->ParFormat[ppList] == static_cast<int32_t>(list.Handle())) return true;
  }
  return false;
}

// Both ends are included and the result ascends, which FindNeighbourList needs to measure gaps. It
// is a snapshot, so callers can change list formats while they walk through it.
std::vector<int> TDocEditing::CollectListParagraphs(const TAutoList& list, int firstPar, int lastPar) const {
  std::vector<int> pars;
  for (int par = firstPar; par <= lastPar; par++) {
    if (Pars[par]->GetList() == &list) pars.push_back(par);
  }
  return pars;
}

// Puts the selected paragraphs into the list. A first pass collects the indents of those that are
// in no list yet, and a second one cuts typed bullets or numbers and sets list, level and indents.
// Paragraphs whose style brings a list are left alone.
void TDocEditing::ApplyAutoList(TAutoList& list) {
  const TFragment story = GetStoryRange(GetStory(Caret.Par));
  TCompoundFragment ranges = NewSelectionFragment();
  const auto styleHasList = [&](int par) {
    const TStyle* style = Pars[par]->GetStyle();
    return style && style->HasList();
  };
  bool allEmpty = true;
  std::set<int32_t> indents;  // of what gets a number for the first time: each depth is a level
  for (const TFragment& range : ranges) {
    for (int par = range.Start.Par; par <= range.End.Par; par++) {
      if (GetParLength(par) > 1) allEmpty = false;
      const TParFormat& format = Pars[par]->Format;
      if (!Pars[par]->GetList() && !styleHasList(par)) indents.insert(format[ppLeftIndent] + format[ppFirstIndent]);
    }
  }
  // With one indent there is nothing to tell apart, and with too many the depths would not fit the
  // levels. Indents of 0, 360 and 720 become levels 0, 1 and 2 by their rank in the sorted set.
  const bool deriveLevels = !list.SingleLevel && indents.size() >= 2 && indents.size() <= TAutoList::LevelCount - 1;

  // The indents that the list's paragraphs have agreed on, or those of its definition.
  const auto indentsFor = [&](int level) {
    std::set<std::pair<int32_t, int32_t>> used;
    for (const int par : CollectListParagraphs(list, story.Start.Par, story.End.Par)) {
      if (list.SingleLevel || Pars[par]->Format[ppListLevel] == level) used.insert(IndentsOf(Pars[par]->Format));
    }
    // Paragraphs that disagree, or none at all, fall back to the definition. This is asked anew
    // for each paragraph, so those formatted a moment ago already count.
    return used.size() == 1 ? *used.begin() : IndentsOf(list.Level(level).ParFormat);
  };
  for (int i = ranges.Count() - 1; i >= 0; i--) {
    for (int par = ranges[i].Start.Par; par <= ranges[i].End.Par; par++) {
      const TParFormat old = Pars[par]->Format;
      // A length of 1 is an empty paragraph. It is passed over between others, but gets a number
      // if the whole selection is empty or it is in a list already.
      const bool takesPart = (GetParLength(par) > 1 || allEmpty || Pars[par]->GetList()) && !styleHasList(par);
      if (!takesPart || IsRowEnd(par)) continue;
      int level = Pars[par]->GetList() ? old[ppListLevel] : 0;
      if (deriveLevels && !Pars[par]->GetList()) {
        level = static_cast<int>(std::distance(indents.begin(), indents.find(old[ppLeftIndent] + old[ppFirstIndent])));
      }
      if (const int32_t typed = TypedPrefixLength(*Pars[par]); typed > 0) {
        // The caret is put back by hand after the cut: with 2 characters removed, offset 5 becomes
        // 3 and offset 1 becomes 0.
        const TDocPos caret = Caret;
        CutRange(MakeParFragment(par, 0, typed));
        Caret = caret;
        if (Caret.Par == par) Caret.Offset = std::max(0, Caret.Offset - typed);
        Selection.ShiftInPar({par, 0}, typed, 0);
      }
      TParFormat request;
      request.Set(ppList, list.Handle());
      request.Set(ppListLevel, level);
      const auto wanted = indentsFor(level);
      // An unset left indent means that there is nothing to impose, so the paragraph keeps its
      // own.
      if (wanted.second != Unset) SetIndents(request, wanted);
      FormatParagraphs(TCompoundFragment(GetParRange(par)), request);
    }
  }
  GetPostActions().Selection = Selection;
  GetPostActions().Caret = Caret;
}

// Works on runs of neighbouring paragraphs with the same list and style, so that a run gets its
// new indents in one go. If paragraphs 4 to 6 share a list and 7 has none, 4 to 6 are formatted
// together and 7 is skipped.
void TDocEditing::RemoveListFormat(const TCompoundFragment& ranges) {
  for (const TFragment& range : ranges) {
    for (int first = range.Start.Par, last; first <= range.End.Par; first = last + 1) {
      const TParFormat old = Pars[first]->Format;
      const auto same = [&](int par) {
        return Pars[par]->Format[ppList] == old[ppList] && Pars[par]->Format[ppStyle] == old[ppStyle];
      };
      // The test against the end of the range comes first, so same() is not asked about a
      // paragraph beyond it.
      for (last = first; last < range.End.Par && same(last + 1);) last++;
      const TStyle* style = Pars[first]->GetStyle();
      if (!Pars[first]->GetList() || (style && style->HasList())) continue;
      TParFormat request;
      request.Set(ppList, 0);
      request.Set(ppListLevel, 0);
      // ConvertListNumbersToText sets this flag so that the text stays where the list had put it.
      if (!StateFlags[sfConvertingListToText]) SetIndents(request, PlainIndentsNear(first, last));
      FormatParagraphs(TCompoundFragment(TFragment{{first, 0}, GetParEndPos(last)}), request);
    }
  }
}

// Those of a neighbour that is in no list, or of the style.
std::pair<int32_t, int32_t> TDocEditing::PlainIndentsNear(int first, int last) {
  const TFragment story = GetStoryRange(GetStory(first));
  const int32_t style = Pars[first]->Format[ppStyle];
  const auto plain = [&](int par) {
    return !Pars[par]->GetList() && Pars[par]->Format[ppStyle] == style && !IsRowEnd(par);
  };
  if (first > story.Start.Par && plain(first - 1)) return IndentsOf(Pars[first - 1]->Format);
  if (last < story.End.Par && plain(last + 1)) return IndentsOf(Pars[last + 1]->Format);
  for (int par = first - 1; par >= story.Start.Par; par--) {
    if (plain(par)) return IndentsOf(Pars[par]->Format);
  }
  for (int par = last + 1; par <= story.End.Par; par++) {
    if (plain(par)) return IndentsOf(Pars[par]->Format);
  }
  // No plain paragraph in the story: the defaults, overlaid with what the style says.
  TParFormat format = DefaultParFormat();
  if (const TStyle* own = Pars[first]->GetStyle()) own->ResolveFormat(nullptr, &format);
  return IndentsOf(format);
}

// Looks for a list with an equal definition that the ranges can join, first upwards from their
// end, then downwards, and returns null if there is none. The ranges are taken by value because
// they get normalized, and there must be at least one.
TAutoList* TDocEditing::FindNeighbourList(const TAutoList& definition, TCompoundFragment ranges) {
  ranges.Normalize();
  const int firstPar = ranges[0].Start.Par, lastPar = ranges.Last().End.Par;
  const TStory storyKind = GetStory(lastPar);
  const TFragment story =
      storyKind == stHeadersFooters && EditedField ? GetEditedFieldRange() : GetStoryRange(storyKind);
  const auto isNear = [&](const TAutoList& list) {
    if (list.IsAllBullets() || storyKind == stHeadersFooters) return true;
    // Distance is judged over the whole list, also where it runs outside this story.
    const std::vector<int> pars = CollectListParagraphs(list, 0, GetStoryEnd(stEndnotes));
    if (pars.empty()) return true;
    int distance = INT_MAX, gaps = 0, gapSum = 0;
    for (size_t i = 0; i < pars.size(); i++) {
      for (const int edge : {firstPar, lastPar}) distance = std::min(distance, std::abs(pars[i] - edge));
      if (i > 0 && pars[i] - pars[i - 1] > 1) {
        gaps++;
        gapSum += pars[i] - pars[i - 1];
      }
    }
    if (distance <= 1) return true;
    // A list of one paragraph reaches 10 paragraphs far; a scattered one reaches twice its average
    // gap. Paragraphs 3, 4, 8 and 14 have gaps of 4 and 6, so the limit is 2 * 10 / 2 = 10. A list
    // without gaps has to touch the ranges.
    return pars.size() == 1 ? distance <= 10 : gaps > 0 && distance <= 2 * gapSum / gaps;
  };
  const auto reusable = [&](int par) -> TAutoList* {
    TAutoList* list = Pars[par]->GetList();
    // A list that belongs to a style is not shared with paragraphs that happen to look alike.
    return list && list->Equals(definition) && !IsStyleList(*list) && isNear(*list) ? list : nullptr;
  };
  for (int par = lastPar; par >= story.Start.Par; par--) {
    // The selected paragraphs are about to change, so their own lists do not count; those between
    // two ranges do.
    if (par >= firstPar && ranges.ContainsPosClosed({par, 0})) continue;
    if (TAutoList* list = reusable(par)) return list;
  }
  for (int par = lastPar + 1; par <= story.End.Par; par++) {
    if (TAutoList* list = reusable(par)) return list;
  }
  return nullptr;
}

// Commits the new definition, then hands it to the paragraphs of those levels whose indents
// changed, since paragraphs carry indents of their own.
void TDocEditing::FormatAutoList(TAutoList& list, const TAutoList& definition) {
  TAutoList old;
  // The commit overwrites the list, so the old levels are copied first for the comparison.
  old.AssignLevels(list);
  Commit(std::make_unique<TFormatAutoListOperation>(*this, list, definition));
  for (int level = 0; level < TAutoList::LevelCount; level++) {
    const TParFormat &before = old.Level(level).ParFormat, &after = list.Level(level).ParFormat;
    if (old.SingleLevel == list.SingleLevel && IndentsOf(before) == IndentsOf(after)) continue;
    for (const int par : CollectListParagraphs(list, 0, Pars.Count() - 1)) {
      if (!list.SingleLevel && Pars[par]->Format[ppListLevel] != level) continue;
      FormatParagraphs(TCompoundFragment(GetParRange(par)), after);
    }
    if (list.SingleLevel) break;
  }
  GetPostActions().Selection = Selection;
  GetPostActions().Caret = Caret;
}

// Gives the selected paragraphs of the list a copy of it under a new handle; the others stay with
// the original, so the two can be changed apart.
void TDocEditing::SplitAutoList(const TAutoList& list) {
  TAutoList* copy = NewAutoList();
  copy->AssignWithPictures(list, *this);
  TParFormat request;
  request.Set(ppList, copy->Handle());
  for (const TFragment& range : NewSelectionFragment()) {
    for (int par = range.Start.Par; par <= range.End.Par; par++) {
      if (Pars[par]->GetList() == &list) FormatParagraphs(TCompoundFragment(GetParRange(par)), request);
    }
  }
}

void TDocEditing::RemoveAutoList(const TAutoList& list) {
  // Styles lose the list first: RemoveListFormat skips paragraphs whose style still has one.
  TStyleChange change(Styles);
  for (int i = 0; i < Styles.Count(); i++) {
    if (Styles[i]->ParFormat[ppList] != static_cast<int32_t>(list.Handle())) continue;
    change.Styles[i]->ParFormat.Set(ppList, Unset);
    change.Styles[i]->ParFormat.Set(ppListLevel, Unset);
    change.Changed(i);
  }
  if (!change.ChangedStyles.empty()) ModifyStyles(std::move(change));
  for (const int par : CollectListParagraphs(list, 0, Pars.Count() - 1)) {
    RemoveListFormat(TCompoundFragment(GetParRange(par)));
  }
  GetPostActions().Selection = Selection;
  GetPostActions().Caret = Caret;
}

// What the numbers show becomes ordinary text.
void TDocEditing::ConvertListNumbersToText(const TAutoList& list) {
  // The number paragraphs read below are only current once the lists have been renumbered.
  if (StateFlags[sfListsStale]) RenumberLists();
  for (const int par : CollectListParagraphs(list, 0, Pars.Count() - 1)) {
    const TPar* number = Pars[par]->NumberPar.get();
    if (!number || IsVMergeContinuation(par)) continue;
    TContent content;
    for (const TContentItem& item : number->Content) {
      if (item.IsText()) {
        content.AddText(item.Text);
      } else if (!item.IsTag(tkShape) && !(item.IsTag(tkChar) && item.Value == scParEnd)) {
        content.AddTag(item.Kind, item.Value);
      }
    }
    const int32_t length = content.Length();
    // Leads from the number back to the format in which the paragraph's own text begins.
    content.AddFormat(Pars[par]->GetPlainFormat(0), TCharFormat());
    content.Add(Pars[par]->Content);
    SetParContent(par, std::move(content));
    if (Caret.Par == par) Caret.Offset += length;
  }
  // The list goes last, as the loop above finds its paragraphs and numbers through it.
  const TFlagScope keepIndents(*this, {sfConvertingListToText});
  RemoveAutoList(list);
  GetPostActions().Selection.Reset();
  GetPostActions().Caret = Caret;
}

// One level deeper or higher, for the paragraphs of the ranges that are in a list.
void TDocEditing::StepListLevel(const TCompoundFragment& ranges, int delta) {
  for (const TFragment& range : ranges) {
    for (int par = range.Start.Par; par <= range.End.Par; par++) {
      TAutoList* list = Pars[par]->GetList();
      if (!list) continue;
      const int level = Pars[par]->Format[ppListLevel] + delta;
      if (level < 0 || level >= TAutoList::LevelCount) continue;
      // Where a style stands for the new level, the paragraph takes that style instead of direct
      // formatting.
      if (const int style = Styles.IndexOfListLevel(list->Handle(), level); style >= 0) {
        ApplyStyle(TCompoundFragment(GetParRange(par)), style);
        continue;
      }
      // This has to come before the level is read below, because it rewrites the levels of the
      // same list.
      if (list->SingleLevel) MakeMultilevel(*list, Pars[par]->Format);
      TParFormat request = list->Level(level).ParFormat;
      request.Set(ppList, list->Handle());
      request.Set(ppListLevel, level);
      FormatParagraphs(TCompoundFragment(GetParRange(par)), request);
    }
  }
}

// The further levels look like the first one, each half a centimetre and a bit further in.
void TDocEditing::MakeMultilevel(TAutoList& list, const TParFormat& format) {
  TAutoList definition;
  definition.AssignLevels(list);
  definition.SingleLevel = false;
  SetIndents(definition.Levels[0].ParFormat, IndentsOf(format));
  for (int level = 1; level < TAutoList::LevelCount; level++) {
    TListLevel& next = definition.Levels[static_cast<size_t>(level)];
    next = definition.Levels[0];
    // With a left indent of 360, level 2 gets 360 + 360 * 2 = 1080.
    SetIndents(next.ParFormat, {format[ppFirstIndent], format[ppLeftIndent] + 360 * level});
    for (char16_t& c : next.NumberText) {
      // Characters with a level's index as their code stand for that level's number. The text
      // copied from level 0 has code 0 there, so on level 2 it becomes code 2.
      if (c == 0) c = static_cast<char16_t>(level);
    }
  }
  Commit(std::make_unique<TFormatAutoListOperation>(*this, list, definition));
}
