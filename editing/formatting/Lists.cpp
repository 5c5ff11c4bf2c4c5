// Putting paragraphs into automatic lists, taking them out, and changing the lists themselves.
#include <algorithm>
#include <map>
#include <set>

#include "document/model/StateFlags.h"
#include "document/view/SelectionQueries.h"
#include "editing/ActionKinds.h"
#include "editing/Actions.h"
#include "editing/DocEditing.h"
#include "editing/formatting/DropCaps.h"
#include "editing/formatting/ListLevels.h"
#include "editing/formatting/Lists.h"
#include "editing/formatting/NearLists.h"
#include "editing/formatting/TypedMarks.h"
#include "editing/text/CaretScope.h"
#include "editing/text/CarriedPictures.h"
#include "editing/text/PictureRoom.h"
#include "editing/undo/ParFormatStep.h"
#include "editing/undo/UndoKinds.h"

namespace {

TCharFormat MarkFormat(TPar& par) { return par.GetPlainFormat(par.Length()); }

// What all paragraphs of a list have in common at one level: their format, and that of their marks.
struct TLevelFormats {
  TParFormat Par;
  TCharFormat Mark;
};

// The first paragraph of a level gives the starting values, and each further one unsets what
// differs, so a property stays set only where all agree.
std::map<int, TLevelFormats> GetListLevelFormats(TDocEditing& doc, const TAutoList& list) {
  std::map<int, TLevelFormats> levels;
  for (const int index : doc.CollectListParagraphs(list, 0, doc.Pars.Count() - 1)) {
    TPar& par = *doc.Pars[index];
    TLevelFormats& common = levels.try_emplace(LevelOf(par), TLevelFormats{par.Format, MarkFormat(par)}).first->second;
    UnsetDifferingParProps(common.Par, par.Format);
    UnsetDifferingCharProps(common.Mark, MarkFormat(par));
    // These say where a paragraph belongs, not how it looks. SplitAutoList applies the result to
    // items of a new list, and a kept ppList would send them back to the old one.
    for (const TParProp prop : {ppStyle, ppOutlineLevel, ppList, ppListLevel, ppInTable}) common.Par.Set(prop, Unset);
  }
  return levels;
}

}  // namespace

// Compares as int32_t, because paragraph formats hold the unsigned handle in a signed property.
bool TDocEditing::IsStyleList(const TAutoList& list) const {
  for (int i = 0; i < Styles.Count(); i++) {
    if (Styles[i]->ParFormat[ppList] == static_cast<int32_t>(list.Handle())) return true;
  }
  return false;
}

// Both bounds are included, and the result is in ascending order: callers take its front as the
// beginning of the list, and FindLevelsToTake searches it by halves.
std::vector<int> TDocEditing::CollectListParagraphs(const TAutoList& list, int firstPar, int lastPar) const {
  std::vector<int> pars;
  for (int par = firstPar; par <= lastPar; par++) {
    if (Pars[par]->GetList() == &list) pars.push_back(par);
  }
  return pars;
}

bool IsOrnament(std::u16string_view text) {
  const char16_t signs[] = {text[0], u' ', scTab, scNoBreakSpace, 0};
  // True when nothing but the first sign and blanks comes before the last character. For "* * *"
  // and its closing mark the size is 6 and the first other character is at 5. With "--" and a mark
  // the size is 3, which is too short.
  return text.size() > 3 && text.find_first_not_of(signs) == text.size() - 1;
}

// Gives the paragraphs that a list would take in, each once and in ascending order. Rows' ends and
// paragraphs numbered by their style are left out, so the result may be empty even with a
// selection.
std::vector<int> GetItemsToBe(const TDocEditing& doc) {
  std::vector<int> pars;
  bool allEmpty = true;
  for (const TFragment& range : NewSelectionFragment(doc)) {
    for (int par = range.Start.Par; par <= range.End.Par; par++) {
      if (!pars.empty() && par <= pars.back()) continue;  // several ranges may lie in one paragraph
      // A length of 1 is the closing mark alone.
      if (doc.GetParLength(par) > 1) allEmpty = false;
      if (!doc.IsRowEnd(par) && !StyleShowsNumbers(*doc.Pars[par])) pars.push_back(par);
    }
  }
  // Headings whose list shows nothing stay so among other text.
  const auto isOfStyle = [&](int par) { return StyleHasList(*doc.Pars[par]); };
  if (!std::ranges::all_of(pars, isOfStyle)) std::erase_if(pars, isOfStyle);
  // Blank paragraphs between others get no number, unless they are in a list already. When the
  // whole selection is blank they stay, so that a list can be started on an empty line.
  if (!allEmpty) std::erase_if(pars, [&](int par) { return doc.GetParLength(par) <= 1 && !doc.Pars[par]->GetList(); });
  return pars;
}

// A new list begins with the number that was typed: text refers to "article 3.2". Deeper levels begin with 1 again
// where a higher one follows.
static void BeginAt(TDocEditing& doc, TAutoList& list, const std::vector<int>& numbers, int highest) {
  TAutoList definition;
  definition.AssignLevels(list);
  // Here highest is the topmost level among the new items. With "3.2" typed in front of the first
  // and a highest of 1, level 0 starts at 3 and level 1 at 2; with a highest of 0 only the 3 is
  // used.
  for (int level = 0; level <= highest && level < std::ssize(numbers); level++) {
    const auto at = static_cast<size_t>(level);
    // A typed 1 leaves the start of the definition as it is, and bullets have nothing to count.
    if (numbers[at] != 1 && list.IsNumberedLevel(level)) definition.Levels[at].Start = numbers[at];
  }
  if (!definition.Equals(list)) SetDefinition(doc, list, definition);
}

// Everything is measured before the first paragraph changes: the typed marks, the levels that
// follow from them, and whether the list is new. The marks and levels run parallel to the items.
void TDocEditing::ApplyAutoList(TAutoList& list) {
  const std::vector<int> items = GetItemsToBe(*this);
  const std::vector<TTypedMark> marks = GetTypedMarks(*this, items, list);
  const std::vector<int> levels = FindLevelsToTake(*this, list, items, marks);
  const TFragment story = GetStoryRange(GetStory(Caret.Par));
  const bool hasSubItems = std::ranges::any_of(levels, [](int level) { return level > 0; });
  // Must come before the indents for all levels are asked for below, as a list of one level has no
  // deeper ones to offer.
  if (list.SingleLevel && hasSubItems) MakeMultilevel(*this, list, AgreedIndents(*this, list, story)[0]);
  // Asked before any item is put in. A list that has items keeps its start, since another number
  // would renumber them.
  const bool isNew = CollectListParagraphs(list, 0, Pars.Count() - 1).empty();
  if (isNew && !items.empty()) BeginAt(*this, list, marks.front().Numbers, *std::ranges::min_element(levels));
  // Taken once for all items, so that those put in first do not influence the later ones.
  const TLevelIndents agreed = AgreedIndents(*this, list, story);
  for (size_t item = 0; item < items.size(); item++) {
    const int par = items[item];
    if (marks[item].Length > 0) DeleteTypedMark(*this, par, marks[item].Length);
    PutIntoList(*this, par, list, levels[item], agreed);
  }
}

// Tells whether each item of the list, or of one level, lies in the selection. For a list of one
// level the level is ignored; a level without items counts as covered, but a list without any does
// not.
bool TDocEditing::ListCoveredBySelection(const TAutoList& list, int32_t level) {
  std::vector<int> pars = CollectListParagraphs(list, 0, Pars.Count() - 1);
  if (pars.empty()) return false;
  if (level != Unset && !list.SingleLevel) std::erase_if(pars, [&](int par) { return LevelOf(*Pars[par]) != level; });
  const TCompoundFragment ranges = NewSelectionFragment(*this);
  return std::all_of(pars.begin(), pars.end(), [&](int par) {
    return std::any_of(ranges.begin(), ranges.end(),
                       [&](const TFragment& range) { return range.Start.Par <= par && par <= range.End.Par; });
  });
}

namespace {

// The indents of a neighbour that is in no list, or else of the style.
TIndents PlainIndentsNear(TDocEditing& doc, int first, int last) {
  const TFragment story = doc.GetStoryRange(doc.GetStory(first));
  const int32_t style = doc.Pars[first]->Format[ppStyle];
  const auto plain = [&](int par) {
    return !doc.Pars[par]->GetList() && doc.Pars[par]->Format[ppStyle] == style && !doc.IsRowEnd(par);
  };
  // The direct neighbours come first, the one before ahead of the one behind. Only then are the
  // farther paragraphs of the story searched, backwards and then forwards.
  if (first > story.Start.Par && plain(first - 1)) return IndentsOf(doc.Pars[first - 1]->Format);
  if (last < story.End.Par && plain(last + 1)) return IndentsOf(doc.Pars[last + 1]->Format);
  for (int par = first - 1; par >= story.Start.Par; par--) {
    if (plain(par)) return IndentsOf(doc.Pars[par]->Format);
  }
  for (int par = last + 1; par <= story.End.Par; par++) {
    if (plain(par)) return IndentsOf(doc.Pars[par]->Format);
  }
  // No plain paragraph of this style is left in the story, so the style is resolved on top of the
  // defaults.
  TParFormat format = DefaultParFormat();
  if (const TStyle* own = doc.Pars[first]->GetStyle()) own->ResolveFormat(nullptr, &format);
  return IndentsOf(format);
}

}  // namespace

void RemoveListFormat(TDocEditing& doc, const TCompoundFragment& ranges) {
  for (const TFragment& range : ranges) {
    for (int first = range.Start.Par, last; first <= range.End.Par; first = last + 1) {
      const TParFormat old = doc.Pars[first]->Format;
      const auto same = [&](int par) {
        return doc.Pars[par]->Format[ppList] == old[ppList] && doc.Pars[par]->Format[ppStyle] == old[ppStyle];
      };
      // Paragraphs of one list and style form a run and get the same indents. The whole run is
      // needed to find the neighbours on both sides of it.
      for (last = first; last < range.End.Par && same(last + 1);) last++;
      const TStyle* style = doc.Pars[first]->GetStyle();
      // Items whose style has a list stay in it. RemoveAutoList therefore takes the list from the
      // styles before it comes here.
      if (!doc.Pars[first]->GetList() || (style && style->HasList())) continue;
      TParFormat request;
      request.Set(ppList, 0);
      request.Set(ppListLevel, 0);
      // When numbers become text, the paragraphs keep their indents.
      if (!doc.StateFlags[sfConvertingListToText]) SetIndents(request, PlainIndentsNear(doc, first, last));
      FormatEachParagraph(doc, TFragment{{first, 0}, doc.GetParEndPos(last)}, request);
    }
  }
}

void FormatAutoList(TDocEditing& doc, TAutoList& list, const TAutoList& definition) {
  // A copy, because list itself is changed below and the old indents are still compared
  // afterwards.
  TAutoList old;
  old.AssignLevels(list);
  if (list.Equals(definition)) return;
  const std::vector<int> items = doc.CollectListParagraphs(list, 0, doc.Pars.Count() - 1);
  // Items on deeper levels need a definition that has these. The extended one is no longer of a
  // single level, so this calls itself once at most.
  if (definition.SingleLevel && std::ranges::any_of(items, [&](int par) { return LevelOf(*doc.Pars[par]) > 0; }))
    return FormatAutoList(doc, list, *WithFurtherLevels(definition, IndentsOf(definition.Level(0).ParFormat)));
  // Before the definition changes, while the items still show where they stood.
  const std::vector<int> levels = FindLevelsToTake(doc, definition, items);
  SetDefinition(doc, list, definition);
  const TLevelIndents agreed = AgreedIndents(doc, list, doc.GetDocumentRange());
  for (size_t item = 0; item < items.size(); item++) {
    const int par = items[item];
    const bool ofStyle = StyleHasList(*doc.Pars[par]);
    // The levels found are for items of a former list of one level, which could not show any
    // depth. Others stay where they are, and so do those whose list comes from their style.
    const int level = old.SingleLevel && !ofStyle ? levels[item] : LevelOf(*doc.Pars[par]);
    TParFormat format = list.Level(level).ParFormat;
    // A new kind of list or new indents of the level override what the paragraphs had. If both are
    // as before, the items keep the indents they have agreed on.
    if (old.SingleLevel != list.SingleLevel || IndentsOf(old.Level(level).ParFormat) != IndentsOf(format)) {
      if (!ofStyle) format.Set(ppListLevel, level);
      doc.FormatParagraphs(doc.GetParRange(par), format);
    } else if (!ofStyle) {
      PutIntoList(doc, par, list, level, agreed);
    }
  }
}

// Without apply nothing is changed, and the result tells whether the command would have an effect.
// Each list is handled once, with the levels that the selection touches.
bool TDocEditing::FormatListLevel(bool larger, bool apply) {
  constexpr int32_t LeastStep = 4, Smallest = 8, Largest = 144;  // half-points
  std::map<uint32_t, std::set<int>> used;                        // levels, by list
  for (const TFragment& range : NewSelectionFragment(*this)) {
    for (int par = range.Start.Par; par <= range.End.Par; par++) {
      if (const TAutoList* list = Pars[par]->GetList()) used[list->Handle()].insert(LevelOf(*Pars[par]));
    }
  }
  // A level without a size of its own has those of its paragraphs' marks.
  const auto sizeOf = [&](const TAutoList& list, int level) {
    int32_t size = list.Level(level).CharFormat[cpSize];
    if (size != Unset) return size;
    for (const int par : CollectListParagraphs(list, 0, Pars.Count() - 1)) {
      if (LevelOf(*Pars[par]) != level) continue;
      const int32_t mark = MarkFormat(*Pars[par])[cpSize];
      // Growing starts from the largest mark and shrinking from the smallest, so that no mark
      // moves the wrong way when all get one size.
      size = size == Unset ? mark : larger ? std::max(size, mark) : std::min(size, mark);
    }
    return size;
  };
  bool changes = false;
  for (const auto& [handle, levels] : used) {
    TAutoList& list = *TAutoList::FromHandle(handle);
    TAutoList definition;
    definition.AssignLevels(list);
    for (const int level : levels) {
      // A step is 15 percent, but at least 4: a size of 24 gives 3.6, rounded to 4, and so 28; a
      // size of 60 gives 9, and so 69.
      const int32_t size = sizeOf(list, level), step = std::max(LeastStep, MulDiv(size, 15, 100));
      const int32_t next = larger ? std::min(size + step, Largest) : std::max(size - step, Smallest);
      // A size that is beyond the limit already would be pulled back by it: enlarging 200 gives
      // 144. Such a level stays as it is.
      if (larger ? next > size : next < size) definition.Levels[static_cast<size_t>(level)].CharFormat[cpSize] = next;
    }
    if (definition.Equals(list)) continue;
    changes = true;
    if (apply) SetDefinition(*this, list, definition);
  }
  return changes;
}

namespace {

// The selection gets its own copy.
void SplitAutoList(TDocEditing& doc, const TAutoList& list) {
  // Collected first, since ApplyAutoList takes the selected items out of the old list.
  const std::map<int, TLevelFormats> formats = GetListLevelFormats(doc, list);
  TAutoList* copy = doc.NewAutoList();
  copy->AssignWithPictures(list, doc);
  doc.ApplyAutoList(*copy);
  for (const int par : doc.CollectListParagraphs(*copy, 0, doc.Pars.Count() - 1)) {
    const auto common = formats.find(LevelOf(*doc.Pars[par]));
    if (common == formats.end()) continue;
    doc.FormatParagraphs(doc.GetParRange(par), common->second.Par);
    // The last character is the closing mark; the text before it keeps its own format.
    doc.FormatParText(par, doc.GetParLength(par) - 1, doc.GetParLength(par), common->second.Mark);
  }
}

void RemoveAutoList(TDocEditing& doc, const TAutoList& list) {
  const std::vector<int> pars = doc.CollectListParagraphs(list, 0, doc.Pars.Count() - 1);
  std::vector<TIndents> indents;
  // Taken before the styles change, because that can change the indents which are restored below.
  for (const int par : pars) indents.push_back(IndentsOf(doc.Pars[par]->Format));
  TStyleChange change(doc.Styles);
  for (int i = 0; i < doc.Styles.Count(); i++) {
    if (doc.Styles[i]->ParFormat[ppList] != static_cast<int32_t>(list.Handle())) continue;
    change.Styles[i]->ParFormat.Set(ppList, 0);
    change.Styles[i]->ParFormat.Set(ppListLevel, Unset);
    change.Changed(i);
  }
  // Before RemoveListFormat, which passes over paragraphs whose style has a list.
  if (!change.ChangedStyles.empty()) doc.ModifyStyles(std::move(change));
  if (pars.empty()) return;
  RemoveListFormat(doc, RangesOf(doc, pars));
  for (size_t i = 0; doc.StateFlags[sfConvertingListToText] && i < pars.size(); i++) {
    TParFormat request{{ppList, 0}, {ppListLevel, 0}};  // whatever their style says
    SetIndents(request, indents[i]);
    doc.FormatParagraphs(doc.GetParRange(pars[i]), request);
  }
  doc.GetPostActions().Selection.Reset();
  // The caret goes to the first former item, unless it is in another story or a field is being
  // edited.
  doc.GetPostActions().Caret =
      doc.GetStory(pars[0]) == doc.GetStory(doc.Caret.Par) && !doc.EditedField ? TDocPos{pars[0], 0} : doc.Caret;
}

// What the numbers show becomes ordinary text.
void ConvertListNumbersToText(TDocEditing& doc, const TAutoList& list) {
  // The numbers are copied from NumberPar, so they have to be up to date.
  doc.RenumberLists();
  // All numbers are collected before the first is inserted, so that each is copied as the intact
  // list shows it.
  std::vector<std::pair<int, TTextBlock>> numbers;
  for (const int par : doc.CollectListParagraphs(list, 0, doc.Pars.Count() - 1)) {
    const TPar* number = doc.Pars[par]->NumberPar.get();
    if (!number || number->Length() == 0) continue;
    TContent& text = numbers.emplace_back(par, TTextBlock()).second.Tail;
    text.AddWholeFormat(DefaultCharFormat());
    for (const TContentItem& item : number->Content) {
      if (item.IsText()) {
        text.AddText(item.Text);
      } else if (item.IsTag(tkShape)) {
        // Each number gets a shape of its own, sized by the scale at which the number showed the
        // picture.
        TShape* picture = doc.Shapes.Add(CopyShape(*TShape::FromHandle(item.Value), doc));
        picture->Props.UniformScale = false;
        picture->Props.ScaleX = picture->Props.ScaleY = number->PictureScale;
        text.AddTag(tkShape, picture->Handle());
      } else {
        text.AddTag(item.Kind, item.Value);
      }
    }
    text.AddWholeFormat(DefaultCharFormat());  // the paragraph's own tags count from there
  }
  TDocPos caret = doc.Caret;
  for (auto& [par, block] : numbers) {
    // Text goes in at the start of the paragraph, so a caret there moves by its length. This is
    // measured before the block is moved away.
    if (caret.Par == par) caret.Offset += block.Tail.Length();
    if (TField* dropCap = doc.Pars[par]->GetDropCap()) RemoveDropCap(doc, *dropCap);
    doc.InsertBlock(std::move(block), {par, 0});
  }
  doc.Selection.Reset();
  doc.Caret = caret;
  // The flag has to be set while RemoveAutoList runs: it makes the items keep their indents and
  // enter no list by their style.
  const TFlagScope keepIndents(doc, {sfConvertingListToText});
  RemoveAutoList(doc, list);
  // RemoveAutoList asks for the caret at the first former item, so the place wanted here is given
  // after it.
  LeaveCaretAt(doc, doc.Caret);
}

// "Il comprend :" begins numbers of its own, unless the list behind is that already.
bool AreIntroduced(const TDocEditing& doc, const TAutoList& definition, const std::vector<int>& items) {
  // Bullets do not count, so it makes no difference to them where a list begins.
  if (items.empty() || definition.IsAllBullets()) return false;
  const TFragment story = doc.GetStoryRange(doc.GetStory(items.front()));
  if (items.front() == story.Start.Par || !IntroducesList(doc, items.front() - 1)) return false;
  const TAutoList* behind = items.back() < story.End.Par ? doc.Pars[items.back() + 1]->GetList() : nullptr;
  // A list that follows and began before the items is an older one, and they start anew. If it
  // first begins behind them, they may join it.
  return !behind || doc.CollectListParagraphs(*behind, story.Start.Par, story.End.Par).front() < items.front();
}

// The list with several levels that text touches, when all its items say what they would say by the definition.
TAutoList* FindTouchedLevels(TDocEditing& doc, const TAutoList& definition, const std::vector<int>& items) {
  const auto isItem = [&](int par) { return doc.Pars[par]->GetList() != nullptr; };
  if (definition.SingleLevel || items.empty() || std::ranges::any_of(items, isItem)) return nullptr;
  TAutoList* touched = FindTouchedList(doc, definition, items, CountsOthers(doc, items.front()));
  if (!touched || touched->SingleLevel || doc.IsStyleList(*touched)) return nullptr;
  // Each item is compared on its own level in both definitions. One that would change what it says
  // rules the list out.
  const auto saysTheSame = [&](int par) {
    const int level = LevelOf(*doc.Pars[par]);
    return SayTheSame(definition, level, *touched, level);
  };
  const std::vector<int> others = doc.CollectListParagraphs(*touched, 0, doc.Pars.Count() - 1);
  return std::ranges::all_of(others, saysTheSame) ? touched : nullptr;
}

// An introduced list is always new. Otherwise a neighbour comes first, then a touched list of
// several levels, and only then is the definition copied into a new list of the document.
TAutoList& ContinuedOrNew(TDocEditing& doc, const TAutoList& definition) {
  const std::vector<int> items = GetItemsToBe(doc);
  const bool begins = AreIntroduced(doc, definition, items);
  TAutoList* found = begins ? nullptr : FindNeighbourList(doc, definition, NewSelectionFragment(doc));
  if (!found && !begins) found = FindTouchedLevels(doc, definition, items);
  if (found) return *found;
  TAutoList& list = *doc.NewAutoList();
  list.AssignWithPictures(definition, doc);
  return list;
}

// The list of the item to which a sub-item belongs.
TAutoList* ListOfParent(const TDocEditing& doc, int par) {
  // Goes back to the nearest item on a higher level, past plain paragraphs and deeper items. Null
  // when the story begins or a paragraph closes with another mark than scParEnd before one is
  // found.
  const int first = doc.GetStoryStart(doc.GetStory(par)), level = LevelOf(*doc.Pars[par]);
  for (int before = par - 1; before >= first && doc.Pars[before]->EndsWithMark(scParEnd); before--) {
    TAutoList* list = doc.Pars[before]->GetList();
    if (list && LevelOf(*doc.Pars[before]) < level) return list;
  }
  return nullptr;
}

// Sub-items count with the item above them when it is numbered in the wanted way, unless they do already: then they are
// to look different from now on.
TAutoList& ListToApply(TDocEditing& doc, const TAutoList& definition) {
  const std::vector<int> items = GetItemsToBe(doc);
  if (!definition.SingleLevel || items.empty()) return ContinuedOrNew(doc, definition);
  const auto levelOf = [&](int par) { return LevelOf(*doc.Pars[par]); };
  // The paragraph, not its level: the first among those that stand highest.
  const int highest = *std::ranges::min_element(items, {}, levelOf);
  if (levelOf(highest) == 0) {
    const bool begins = AreIntroduced(doc, definition, items);
    // Items on the first level may join a list that they touch, but not when a sentence introduces
    // them or when they have sub-items.
    TAutoList* touched = begins || HaveSubItems(doc, items)
                             ? nullptr
                             : FindTouchedList(doc, definition, items, CountsOthers(doc, items.front()));
    return touched ? *touched : ContinuedOrNew(doc, definition);
  }
  TAutoList* parents = ListOfParent(doc, highest);
  const bool bullets = definition.IsBulletLevel(0);
  // Uses parents without asking for null; the condition below does so first.
  const auto fits = [&](int par) {
    return doc.Pars[par]->GetList() != parents && parents->IsBulletLevel(levelOf(par)) == bullets;
  };
  if (parents && !doc.IsStyleList(*parents) && FirstLevelOf(*parents)->Equals(*FirstLevelOf(definition)) &&
      std::ranges::all_of(items, fits)) {
    return *parents;
  }
  // Indents of -360 and 1080 put the mark at 720. The new list gets its sub-items there, so the
  // marks stay where they stand.
  const auto [first, left] = IndentsOf(doc.Pars[highest]->Format);
  return ContinuedOrNew(doc, *ForSubItems(definition, levelOf(highest), first + left));
}

}  // namespace

// --- The actions

void TDocActions::ApplyOwnList(TAutoList& list) {
  // Applies this very list, where ApplyAutoList below takes a definition and looks for a suitable
  // list first.
  Run(daApplyAutoList, [&] { CarryPictures(doc_, Target(), [&] { doc_.ApplyAutoList(list); }); });
}

void TDocActions::FormatListLevel(bool larger) {
  Run(daFormatListLevel, [&] { doc_.FormatListLevel(larger, true); });
}

// Numbers alone in cells that are too narrow for their indents stand at the edge: other programs would wrap them.
static std::unique_ptr<TAutoList> FitToCells(TDocEditing& doc, const TAutoList& definition) {
  auto fitted = std::make_unique<TAutoList>();
  fitted->AssignLevels(definition);
  const std::vector<int> items = GetItemsToBe(doc);
  const int32_t indent = definition.Level(0).ParFormat[ppLeftIndent];
  // All items have to be alone in their cells' paragraphs and have no more width than the indent.
  // One with text, or outside a table, keeps the definition as it is.
  const bool areNarrow = !items.empty() && std::ranges::all_of(items, [&](int par) {
    return doc.IsInTable(par) && doc.GetParLength(par) == 1 && GetPictureRoom(doc, par).cx <= indent;
  });
  if (!areNarrow) return fitted;
  SetIndents(fitted->Levels[0].ParFormat, {});
  fitted->Levels[0].Follow = followNothing;
  return fitted;
}

void TDocActions::ApplyAutoList(const TAutoList& definition) {
  // The list is chosen first, by the items as they are, and then applied to them. The fitted
  // definition lives until the end of this statement, and a new list takes its own copy.
  const auto apply = [&] { doc_.ApplyAutoList(ListToApply(doc_, *FitToCells(doc_, definition))); };
  Run(daApplyAutoList, [&] { CarryPictures(doc_, Target(), apply); });
}

void TDocActions::RemoveListFormat() {
  const auto remove = [&] { ::RemoveListFormat(doc_, NewSelectionFragment(doc_)); };
  Run(daRemoveListFormat, [&] { CarryPictures(doc_, Target(), remove); });
}

void TDocActions::StepListLevel(int delta) {
  const auto step = [&] { StepListLevels(doc_, NewSelectionFragment(doc_), delta); };
  Run(
      daStepParProperty, [&] { CarryPictures(doc_, Target(), step); }, ukFormatList);
}

void TDocActions::FormatAutoList(TAutoList& list, const TAutoList& definition) {
  Run(daFormatAutoList, [&] { ::FormatAutoList(doc_, list, definition); });
}

void TDocActions::SplitAutoList(const TAutoList& list) {
  Run(daSplitAutoList, [&] { ::SplitAutoList(doc_, list); });
}

void TDocActions::RemoveAutoList(const TAutoList& list) {
  Run(daRemoveAutoList, [&] { ::RemoveAutoList(doc_, list); });
}

void TDocActions::ListNumbersToText(const TAutoList& list) {
  Run(daListNumbersToText, [&] { ConvertListNumbersToText(doc_, list); });
}
