// Bulleted, numbered and outline lists.
#include "commands/formatting/ListCommands.h"

#include <algorithm>
#include <map>
#include <set>

#include "commands/CommandTable.h"
#include "commands/CommandTables.h"
#include "commands/formatting/ListGallery.h"
#include "document/model/Pictures.h"
#include "document/view/FoundRanges.h"
#include "document/view/SelectionQueries.h"
#include "editing/ActionKinds.h"
#include "editing/Actions.h"
#include "editing/formatting/ListItems.h"
#include "editing/formatting/ListLevels.h"
#include "editing/formatting/ListPatterns.h"
#include "editing/formatting/Lists.h"
#include "editing/formatting/NearLists.h"
#include "foundation/core/Host.h"
#include "foundation/settings/ViewOptions.h"
#include "foundation/text/Encoding.h"
#include "platform/Nls.h"
#include "ui/EditCommandIds.h"
#include "ui/ParagraphCommandIds.h"
#include "ui/docwindow/MouseTools.h"

namespace {

// The list and level of the selected paragraphs: null and Unset where they differ.
struct TSelectedList {
  TAutoList* List = nullptr;
  int32_t Level = Unset;
  // List is null both without a list and where lists differ; this tells the two apart.
  bool Mixed = false;
  explicit TSelectedList(const TDoc& doc) {
    const int32_t handle = doc.GetCaretParFormat()[ppList];
    Mixed = handle == Unset;
    if (!Mixed && handle) List = TAutoList::FromHandle(static_cast<uint32_t>(handle));
    // In a single-level list each item counts as level 0, whatever level its paragraph stores. So
    // with a list, Level can be Unset just where the list has several levels.
    Level = List && List->SingleLevel ? 0 : doc.GetCaretParFormat()[ppListLevel];
  }
  // Gives a usable index even when Level is Unset, so whoever cares about the difference has to
  // look at Level first.
  size_t LevelIndex() const { return static_cast<size_t>(std::clamp(Level, 0, TAutoList::LevelCount - 1)); }
};

int32_t HandleOf(const TAutoList& list) { return static_cast<int32_t>(list.Handle()); }

// Looks no further than the story that the caret is in. Items of the same list in another story
// are left out, both from what is counted and from what is changed.
std::vector<int> ParagraphsOf(TDoc& doc, const TAutoList& list) {
  const TFragment story = GetCaretStoryRange(doc);
  return doc.CollectListParagraphs(list, story.Start.Par, story.End.Par);
}

// The copy stands outside the document, so it can be edited, compared or thrown away before
// anything there changes. AddToDocument makes a list of it that paragraphs can refer to.
std::unique_ptr<TAutoList> CopyOf(const TAutoList& list) {
  auto copy = std::make_unique<TAutoList>();
  copy->AssignLevels(list);
  return copy;
}

TAutoList& AddToDocument(TDoc& doc, const TAutoList& definition) {
  TAutoList& list = *doc.NewAutoList();
  list.AssignWithPictures(definition, doc);
  return list;
}

// --- Lists that a style rules

void EditStyleListFormat(TDoc& doc, int style) {
  // The edits gather in the change and reach the document in one go. If the dialog is cancelled or
  // alters nothing, the change is dropped.
  TStyleChange change(doc.Styles);
  if (EditStyleList(doc, change, style)) doc.Do.ModifyStyles(std::move(change));
}

// Explains why nothing was done, and leads to where it can be.
void OfferStyleList(TDoc& doc, int style, const std::string& refusal, std::string_view ofList, std::string_view there) {
  const std::string name = WideToUtf8(doc.Styles[style]->DisplayName);
  const std::string text =
      refusal + "\r\rSi vous voulez modifier les caractéristiques " + std::string(ofList) +
      " des paragraphes sélectionnés, ouvrez la boîte de dialogue \"Format | Style...\", sélectionnez" +
      std::string(there) + " le style associé (\"" + name +
      "\"), cliquez sur \"Modifier...\", puis sur \"Liste...\", et ajustez les caractéristiques du format de liste "
      "associé à ce style selon vos besoins.\r\rVoulez-vous modifier dès maintenant les caractéristiques du format de "
      "liste associé au style \"" +
      name + "\" ?";
  if (Host().ShowMessageBox(text, bkConfirmation, bbYes | bbNo) == mrYes) EditStyleListFormat(doc, style);
}

// For the commands that change the selection's list itself.
template <void (*Run)(const TCommandCall&)>
void UnlessStyleList(const TCommandCall& call) {
  TDoc& doc = call.Doc();
  const TAutoList* list = TSelectedList(doc).List;
  int style = doc.Pars[GetFirstSelectedPar(doc)]->Format[ppStyle];
  // Two things put a list under a style: the first selected paragraph has a style with a list, or
  // some style names the selected list, though this paragraph has another style. The search runs
  // down from the last style and ends at -1 when none does, which lets the command run.
  if (style < 0 || style >= doc.Styles.Count() || !doc.Styles[style]->HasList()) {
    for (style = doc.Styles.Count() - 1; style >= 0; style--) {
      if (list && doc.Styles[style]->ParFormat[ppList] == HandleOf(*list)) break;
    }
  }
  if (style < 0) return Run(call);
  OfferStyleList(doc, style,
                 "La commande \"" + GetCommandHint(call.Id) +
                     "\" s'applique aux listes directement. Par conséquent, elle ne peut pas être appliquée aux puces "
                     "ou numéros sélectionnés car ils sont sous le contrôle des styles. Avec Veltrano, les "
                     "caractéristiques de format de liste associées à un style ne peuvent pas être modifiées "
                     "directement dans la fenêtre de document.",
                 "de format de liste", "");
}

// --- The three buttons, and the dialog

TDisabledReason CanFormatList(const TCommandCall& call) {
  const TDisabledReason reason = CanFormatText(call);
  return reason == Enabled && GetMouseTool() == mtFormatPainter ? drFormatPainter : reason;
}

bool IsOfKind(const TAutoList& list, int level, TListKind kind) {
  // For outline lists the level plays no part. A list of several levels that has bullets at this
  // level therefore counts both as bullets and as an outline list, and both buttons show as on.
  return kind == lkMultilevel ? !list.SingleLevel : list.IsBulletLevel(level) == (kind == lkBullets);
}

TListKind KindOf(const TCommandCall& call) {
  return call.Id == cmBullets ? lkBullets : call.Id == cmNumbers ? lkNumbers : lkMultilevel;
}

TCheckState HasList(const TCommandCall& call) {
  if (!call.Target) return csOff;
  const TDoc& doc = call.Doc();
  const TSelectedList selected(doc);
  if (!selected.Mixed && !selected.List) return csOff;
  // One list at one level answers for the whole selection. Otherwise the paragraphs have to be
  // looked at one by one below.
  if (selected.List && selected.Level != Unset)
    return IsOfKind(*selected.List, selected.Level, KindOf(call)) ? csOn : csOff;
  // The first paragraph that has such a list sets "some", the first that hasn't clears "all"; once
  // both have happened the answer is mixed, and the rest needn't be read. Without any paragraphs
  // the state is off.
  bool some = false, all = true;
  for (const int par : GetItemsToBe(doc)) {
    const TAutoList* list = doc.Pars[par]->GetList();
    const bool has = list && IsOfKind(*list, doc.Pars[par]->Format[ppListLevel], KindOf(call));
    (has ? some : all) = has;
    if (some && !all) return csMixed;
  }
  return some ? csOn : csOff;
}

// Of several selected paragraphs some are in a list of the kind already: the others join it, if it suits them all.
TAutoList* FindListToJoin(const TDoc& doc, TListKind kind) {
  const std::vector<int> items = GetItemsToBe(doc);
  for (const int own : items) {
    TAutoList* list = doc.Pars[own]->GetList();
    // A paragraph outside any list is judged as if it were to come in at the first level. The
    // lambda reads the list, so the null test below has to come before it is used.
    const auto suits = [&](int par) {
      return IsOfKind(*list, doc.Pars[par]->GetList() ? doc.Pars[par]->Format[ppListLevel] : 0, kind);
    };
    if (list && !doc.IsStyleList(*list) && std::ranges::all_of(items, suits)) return list;
  }
  return nullptr;
}

bool IsHeading(const TPar& par) { return par.Format[ppOutlineLevel] < BodyText; }

// What comes between two items that count together is one more of them. Null if there is no such place.
const TPar* FindItemAround(TDoc& doc, const std::vector<int>& pars) {
  // Just paragraphs that are in no list and in no table can become items in between. One that
  // doesn't qualify rules out the whole selection.
  const auto isNew = [&](int par) { return !doc.Pars[par]->GetList() && !doc.IsInTable(par); };
  if (pars.empty() || !std::ranges::all_of(pars, isNew)) return nullptr;
  const TFragment story = GetCaretStoryRange(doc);
  // Walks from the selection in one direction to the nearest numbered item, stepping over plain
  // text and bullets. A change between heading and body text ends the walk without a result.
  const auto next = [&](int par, int step) -> const TPar* {
    for (par += step; par >= story.Start.Par && par <= story.End.Par; par += step) {
      TPar& item = *doc.Pars[par];
      const TAutoList* list = item.GetList();
      if (IsHeading(item) != IsHeading(*doc.Pars[pars.front()])) return nullptr;
      if (list && list->IsNumberedLevel(item.Format[ppListLevel])) return &item;
      // If the paragraph right above the selection introduces a list, what follows it begins one
      // of its own and doesn't continue the numbers further up.
      if (par == pars.front() - 1 && IntroducesList(doc, par)) return nullptr;
    }
    return nullptr;
  };
  const TPar *above = next(pars.front(), -1), *below = next(pars.back(), 1);
  if (!above || !below) return nullptr;
  const int32_t list = above->Format[ppList], level = above->Format[ppListLevel];
  // Both neighbours have to be in the same list at the same level. Between "1." and "2." plain
  // text becomes the new 2, and the old one turns into 3.
  if (below->Format[ppList] != list || below->Format[ppListLevel] != level) return nullptr;
  const bool ofTitles = std::ranges::any_of(above->GetList()->Level(level).NumberText, IsCharAlphaW);  // "Article 1"
  // Levels whose numbers contain words, or that belong to a style, are left alone: the new
  // paragraphs then go the usual way in ToggleList.
  return ofTitles || doc.Styles.IndexOfListLevel(list, level) >= 0 ? nullptr : above;
}

// The new items take level and indents from the neighbour's paragraph, which may differ from what
// its list defines. They are set after the list has been applied, so that they have the last word,
// and both steps make one action.
void JoinItem(TDoc& doc, const std::vector<int>& pars, const TPar& item) {
  TParFormat request;
  for (const TParProp prop : {ppListLevel, ppFirstIndent, ppLeftIndent}) request.Set(prop, item.Format[prop]);
  doc.Do.Run(daApplyAutoList, [&] {
    doc.Do.ApplyOwnList(*item.GetList());
    for (const int par : pars) doc.FormatParagraphs(doc.GetParRange(par), request);
  });
}

// Other programs may leave less room than "10." needs. The text begins where theirs does, and the numbers make way.
void MakeRoomAsIn(const TListLevel& usual, TListLevel& level) {
  const int32_t wanted = usual.ParFormat[ppFirstIndent], own = level.ParFormat[ppFirstIndent];
  const int32_t left = level.ParFormat[ppLeftIndent];
  // Levels with another alignment, without a hanging indent or with enough room already stay as
  // they are. So do those where a value to reckon with is unset.
  if (level.Alignment != 0 || own >= 0 || own <= wanted || wanted == Unset || left == Unset) return;
  // With -360 usual, a level with -200 and a left indent of 720 keeps its text at 720, and its
  // number moves from 520 to 360. With a left indent of 200 the text has to move to 360, or the
  // number would begin left of the margin.
  level.ParFormat.Set(ppLeftIndent, std::max(left, -wanted));
  level.ParFormat.Set(ppFirstIndent, wanted);
}

// The text may have numbers already, with signs or indents that aren't those of the gallery: "1)", or what came from
// another program. New ones look like the nearest, and so can count on; those of the same chapter come first.
std::unique_ptr<TAutoList> LikeNumbersNear(TDoc& doc, const std::vector<int>& pars, const TAutoList& usual) {
  if (pars.empty() || !usual.SingleLevel) return nullptr;
  const TFragment story = GetCaretStoryRange(doc);
  const bool ofHeadings = IsHeading(*doc.Pars[pars.front()]);
  const auto numbersOf = [&](int par) -> const TAutoList* {
    const TPar& item = *doc.Pars[par];
    const TAutoList* list = item.GetList();
    // An item serves as a model if it counts at the first level, in the same number style as the
    // gallery's list and without words in its number. Lists that belong to styles are ruled out
    // below, as are headings for body text and the reverse.
    const bool counts = list && (list->SingleLevel || item.Format[ppListLevel] <= 0) &&
                        list->Levels[0].NumberStyle == usual.Levels[0].NumberStyle &&
                        std::ranges::none_of(list->Levels[0].NumberText, IsCharAlphaW);
    return counts && IsHeading(item) == ofHeadings && !doc.IsStyleList(*list) ? list : nullptr;
  };
  const TAutoList* found = nullptr;
  int rank = 0;
  bool sameChapter = true;
  for (int par = pars.front() - 1; par >= story.Start.Par; par--) {
    // Going up, the first heading ends the chapter for body text, and it stays ended for all that
    // lies above. Headings themselves know no such border.
    sameChapter &= ofHeadings || !IsHeading(*doc.Pars[par]);
    const TAutoList* list = numbersOf(par);
    // Any model is worth 1, the same signs add 1 and the same chapter adds 2. If the gallery has
    // "1.", then "1)" in this chapter gets 3 and beats "1." of the chapter before, which gets 2.
    // Since a higher rank is needed to replace a find, the nearest of equals wins.
    const int own = list ? 1 + (list->Levels[0].NumberText == usual.Levels[0].NumberText) + 2 * sameChapter : 0;
    if (own > rank) found = list, rank = own;
  }
  // What comes after the selection is asked just when nothing before it would do, and there the
  // nearest item is taken without ranking.
  for (int par = pars.back() + 1; par <= story.End.Par && !found; par++) found = numbersOf(par);
  // A model that begins at another number than the gallery's list is refused, because the new list
  // would begin there too.
  if (!found || found->Levels[0].Start != usual.Levels[0].Start) return nullptr;
  std::unique_ptr<TAutoList> like = CopyOf(*found);
  // The model may be the first level of an outline list; the new list takes its look without its
  // hierarchy.
  like->SingleLevel = true;
  MakeRoomAsIn(usual.Levels[0], like->Levels[0]);
  return like;
}

// The same of bullets, where they touch others.
std::unique_ptr<TAutoList> LikeTouchedBullets(TDoc& doc, const std::vector<int>& pars) {
  if (pars.empty()) return nullptr;
  for (const int par : FindTouchedItems(doc, pars)) {
    const TPar& item = *doc.Pars[par];
    const TAutoList& list = *item.GetList();
    // Just a first-level bullet serves as a model, and a heading doesn't lend its bullet to body
    // text or the other way round.
    if (LevelOf(item) == 0 && list.IsBulletLevel(0) && IsHeading(item) == IsHeading(*doc.Pars[pars.front()]))
      return FirstLevelOf(list);
  }
  return nullptr;
}

void ToggleList(const TCommandCall& call) {
  TDoc& doc = call.Doc();
  const TListKind kind = KindOf(call);
  const TListGallery& gallery = LoadListGallery();
  const TCheckState state = HasList(call);
  // With a mixed selection the button completes a list that is there already. If none suits all
  // the paragraphs, the code goes on as though there were no list yet.
  TAutoList* joined = state == csMixed ? FindListToJoin(doc, kind) : nullptr;
  if (joined) {
    if (CheckStyleControlledList(doc)) doc.Do.ApplyOwnList(*joined);
    return;
  }
  // A second click on a button that is on takes the list away, and so does a gallery whose default
  // for this kind is no list.
  if (state == csOn || gallery.DefaultIndex(kind) < 0) return ApplyGalleryList(doc, nullptr);
  const TAutoList& usual = gallery.Get(kind, gallery.DefaultIndex(kind));
  const std::vector<int> pars = GetItemsToBe(doc);
  std::unique_ptr<TAutoList> like;
  // Numbers first try to become part of the list around them, then to look like others in the
  // text. Bullets look just at the items they touch, and outline lists come from the gallery as
  // they are.
  if (kind == lkNumbers) {
    if (const TPar* item = FindItemAround(doc, pars)) return JoinItem(doc, pars, *item);
    like = LikeNumbersNear(doc, pars, usual);
  } else if (kind == lkBullets) {
    like = LikeTouchedBullets(doc, pars);
  }
  ApplyGalleryList(doc, like ? like.get() : &usual);
}

void EditList(const TCommandCall& call) {
  TDoc& doc = call.Doc();
  if (!CheckStyleControlledList(doc)) return;
  const TSelectedList selected(doc);
  // The dialog works on a copy that has the indents the paragraphs really use. A second copy, made
  // before it opens, later tells whether anything was changed.
  std::unique_ptr<TAutoList> list = selected.List ? CopyAsUsed(doc, *selected.List) : nullptr;
  const std::unique_ptr<TAutoList> shown = list ? CopyOf(*list) : nullptr;
  int level = selected.Mixed ? Unset : static_cast<int>(selected.LevelIndex());
  const bool mayChangeAll = selected.List && !doc.IsStyleList(*selected.List);
  // Without a selection the whole list is meant, and with one just if it covers all the items. The
  // dialog gets this choice to change if there is one list that no style rules; otherwise it stays
  // false, so the list may be dereferenced below wherever it is true.
  bool wholeList = mayChangeAll && (!doc.HasSelection() || doc.ListCoveredBySelection(*selected.List, Unset));
  if (!CommandHost.EditList(doc, "Liste", list, level, mayChangeAll ? &wholeList : nullptr)) return;
  // The selection had differing lists and no level was chosen in the dialog, so there is nothing
  // to apply.
  if (level == Unset) return;
  // The dialog returns no list when the format is to be removed. A list that still equals the one
  // shown leads to no action at all.
  if (!list) {
    if (wholeList)
      doc.Do.RemoveAutoList(*selected.List);
    else
      doc.Do.RemoveListFormat();
  } else if (!shown || !shown->Equals(*list)) {
    if (wholeList)
      doc.Do.FormatAutoList(*selected.List, *list);
    else
      doc.Do.Run(shown ? daFormatAutoList : daApplyAutoList, [&] { doc.Do.ApplyAutoList(*list); });
  }
}

// --- Levels

bool GoesUp(const TCommandCall& call) { return call.Id == cmListLevelUp || call.Id == cmNumberLevelUp; }

TDisabledReason CanStepLevel(const TCommandCall& call) {
  const TDisabledReason reason = CanFormatText(call);
  if (reason != Enabled) return reason;
  const bool up = GoesUp(call);
  const TDoc& doc = call.Doc();
  TDisabledReason refusal = up ? "la sélection ne comprend aucun élément de liste de niveau 2 ou supérieur"
                               : "la sélection ne comprend aucun élément de liste de niveau 8 ou inférieur";
  for (const TFragment& range : NewSelectionFragment(doc)) {
    for (int par = range.Start.Par; par <= range.End.Par; par++) {
      const TPar& p = *doc.Pars[par];
      const int32_t level = p.Format[ppListLevel] + (up ? -1 : 1);
      // One item that can move is enough to enable the command. Those outside a list, or already
      // at the end of the range, are passed over.
      if (!p.GetList() || level < 0 || level >= TAutoList::LevelCount) continue;
      const bool ruled = p.GetStyle() && p.GetStyle()->HasList();
      // An item ruled by its style can move just to a level that has a style too, or where the
      // document has items like it. If this is what stopped an item, the refusal says so instead
      // of naming the levels.
      if (!ruled || doc.Styles.IndexOfListLevel(HandleOf(*p.GetList()), level) >= 0 || HasItemsLike(doc, p, level))
        return Enabled;
      refusal =
          "la liste actuelle est sous le contrôle des styles et le niveau de liste visé n'est associé à aucun style";
    }
  }
  return refusal;
}

bool MakesLarger(const TCommandCall& call) { return call.Id == cmLargerBullets || call.Id == cmLargerNumbers; }

TDisabledReason CanResize(const TCommandCall& call) {
  // The order follows the command ids, which have to be consecutive: smaller bullets, larger
  // bullets, smaller numbers, larger numbers. The last line subtracts the first id to find the
  // reason, so larger numbers give index 3.
  constexpr TDisabledReason reasons[] = {
      "la taille de puce actuelle est trop petite", "la taille de puce actuelle est trop grande",
      "la taille de numéro actuelle est trop petite", "la taille de numéro actuelle est trop grande"};
  const TDisabledReason reason = CanFormatText(call);
  if (reason != Enabled) return reason;
  // Just 0 means that there is no list. Where the selection has differing ones the value is Unset,
  // and the question below decides.
  if (call.Doc().GetCaretParFormat()[ppList] == 0) return drNoList;
  return call.Doc().FormatListLevel(MakesLarger(call), false) ? Enabled : reasons[call.Id - cmSmallerBullets];
}

void Resize(const TCommandCall& call) { call.Doc().Do.FormatListLevel(MakesLarger(call)); }

// --- One list

TDisabledReason NeedsList(const TCommandCall& call) {
  const TDisabledReason reason = CanFormatText(call);
  if (reason != Enabled) return reason;
  const TSelectedList selected(call.Doc());
  if (selected.List) return Enabled;
  return selected.Mixed ? "la sélection ne se limite pas à une seule liste automatique" : drNoList;
}

TDisabledReason NeedsLevel(const TCommandCall& call) {
  const TDisabledReason reason = NeedsList(call);
  return reason == Enabled && TSelectedList(call.Doc()).Level == Unset
             ? "la sélection comprend des éléments de liste appartenant à différents niveaux"
             : reason;
}

// The set is in ascending order, so its first member is the highest level in use. FindEarlierItem
// and TakeFurtherLevels both rely on that order.
std::set<int> LevelsOf(TDoc& doc, const TAutoList& list) {
  std::set<int> levels;
  for (const int par : ParagraphsOf(doc, list)) levels.insert(LevelOf(*doc.Pars[par]));
  return levels;
}

// The last item before a selected one with numbers like those of the list's highest level, of this list or another; or
// else with any numbers there; -1 for none. Headings and other items don't go on with each other.
int FindEarlierItem(TDoc& doc, const TAutoList& list, int selected) {
  const std::set<int> levels = LevelsOf(doc, list);
  // The list needs at least one item in the caret's story, or there is no first level to read.
  // Callers pass a list together with one of its items.
  const int level = *levels.begin(), first = GetCaretStoryRange(doc).Start.Par;
  // A list that uses several levels can't go on with a single-level list of a style, because a
  // style's list isn't given further levels.
  const auto lacksLevels = [&](const TAutoList& other) {
    return levels.size() > 1 && other.SingleLevel && doc.IsStyleList(other);
  };
  int found = -1;
  for (int par = selected - 1; par >= first; par--) {
    const TAutoList* other = doc.Pars[par]->GetList();
    // An item of the same list ends the search, even if its numbers look different at its level.
    // CanRejoin takes this as a sign that the list is already being continued.
    if (other == &list) return par;
    if (!other || IsHeading(*doc.Pars[par]) != IsHeading(*doc.Pars[selected]) || lacksLevels(*other)) continue;
    const TListLevel &own = list.Level(level), &its = other->Level(level);
    if (own.NumberStyle == its.NumberStyle && own.NumberText == its.NumberText) return par;
    // Remembers the nearest item with other numbers at that level while the search goes on. An
    // exact match further up still wins: with "a)" close by and "1." behind it, a list with "1."
    // goes on with the latter.
    if (found < 0 && LevelOf(*doc.Pars[par]) == level && other->IsNumberedLevel(level)) found = par;
  }
  return found;
}

// The levels that it has not used yet look as those of the list that joins it.
void TakeFurtherLevels(TDoc& doc, TAutoList& list, const TAutoList& joining) {
  const std::set<int> used = LevelsOf(doc, list), joined = LevelsOf(doc, joining);
  // The comparison needs sorted ranges, which sets are. A list that has used all these levels, or
  // that belongs to a style, stays as it is.
  if (doc.IsStyleList(list) || std::ranges::includes(used, joined)) return;
  // A single-level list has no other levels to fill, so it first gets them, with indents that
  // follow from its own first level.
  const std::unique_ptr<TAutoList> definition =
      list.SingleLevel ? WithFurtherLevels(list, IndentsOf(list.Level(0).ParFormat)) : CopyOf(list);
  // If the list has used level 0 and the joining one levels 0 and 1, just level 1 is taken over.
  // What the reader already sees in the list keeps its look.
  for (const int level : joined) {
    if (!used.contains(level)) definition->Levels[static_cast<size_t>(level)] = joining.Level(level);
  }
  doc.Do.Run(daFormatAutoList, [&] { SetDefinition(doc, list, *definition); });
}

// --- Lists that begin anew or go on with an earlier one, each for itself

struct TSelectedItems {
  // Refers to the list in the document, so it holds just as long as that list does.
  TAutoList& List;
  int First;  // of its items, selected or not
  std::vector<int> Pars;
};

// Of the caret's story, in which they count.
std::vector<TSelectedItems> GetSelectedLists(TDoc& doc) {
  const TFragment story = GetCaretStoryRange(doc);
  const TCompoundFragment selection = NewSelectionFragment(doc);
  std::vector<TSelectedItems> lists;
  // Filled from the start of the story to the end of the selection. Since emplace keeps the
  // earlier entry, each list is left with its first paragraph, even if that one isn't selected.
  std::map<const TAutoList*, int> first;
  std::map<const TAutoList*, size_t> places;
  for (int par = story.Start.Par; par <= selection.GetBounds().End.Par; par++)
    first.emplace(doc.Pars[par]->GetList(), par);
  for (const TFragment& range : selection) {
    for (int par = range.Start.Par; par <= range.End.Par; par++) {
      TAutoList* list = doc.Pars[par]->GetList();
      if (!list || par < story.Start.Par || par > story.End.Par) continue;
      // A list met for the first time gets the next free place, which equals the current size, and
      // so is added. Later paragraphs find the old place. The result has the lists in the order in
      // which the selection reaches them.
      const size_t place = places.emplace(list, lists.size()).first->second;
      if (place == lists.size()) lists.push_back({*list, first[list], {}});
      lists[place].Pars.push_back(par);
    }
  }
  return lists;
}

TDisabledReason CanRejoin(TDoc& doc, const TSelectedItems& items, bool begins) {
  const auto& [list, first, pars] = items;
  if (doc.IsStyleList(list)) return "la liste actuelle est contrôlée par les styles";
  // Bullets show no count, so there is nothing to begin anew or to continue.
  if (std::ranges::all_of(pars, [&](int par) { return list.IsBulletLevel(LevelOf(*doc.Pars[par])); }))
    return drNoEarlierList;
  if (begins) {
    // A list can begin anew just where an item of it precedes the selection. If the first selected
    // one is also the first of the list, it begins there already.
    return first < pars.front() ? Enabled
                                : "les éléments de liste sélectionnés sont les premiers éléments de cette liste";
  }
  const int earlier = FindEarlierItem(doc, list, pars.front());
  if (earlier < 0) return drNoEarlierList;
  // The nearest match is an item of this very list, so joining it would change nothing.
  return doc.Pars[earlier]->GetList() != &list
             ? Enabled
             : "les éléments de liste sélectionnés continuent déjà la liste qui les précède";
}

TDisabledReason CanRejoinLists(const TCommandCall& call) {
  TDisabledReason reason = CanFormatText(call);
  if (reason != Enabled) return reason;
  // With several lists one that can be changed enables the command. If none can, the reason given
  // is that of the last one.
  reason = drNoList;
  for (const TSelectedItems& items : GetSelectedLists(call.Doc())) {
    reason = CanRejoin(call.Doc(), items, call.Id == cmBeginList);
    if (reason == Enabled) break;
  }
  return reason;
}

// A copy that counts anew from the paragraph's level on. What its numbers show of the levels above stays.
TAutoList& BeginAnew(TDoc& doc, const TAutoList& list, int first) {
  const std::unique_ptr<TAutoList> copy = CopyOf(list);
  int level = list.SingleLevel ? 0 : doc.Pars[first]->CountedLevel;
  // Goes up to the items under which this one stands, and lowers the level with each. For an item
  // "2.3.1" the nearest item a level above gives 3 as the start of its level, then the one above
  // that gives 2. Without these starts the copy would show "1.1.1".
  for (int par = first; par-- > 0 && level > 0;) {
    const TPar& above = *doc.Pars[par];
    if (above.GetList() != &list || above.CountedLevel >= level) continue;
    level = above.CountedLevel;
    copy->Levels[static_cast<size_t>(level)].Start = above.ListNumber;
  }
  return AddToDocument(doc, *copy);
}

// The list counts anew: in the selected paragraphs, or from the only one on, as far as no item of a higher level
// follows. Or it goes on with an earlier one: whatever is selected, all that stands behind that.
void Rejoin(TDoc& doc, const TSelectedItems& items, bool begins) {
  const TAutoList& list = items.List;
  const std::vector<int>& pars = items.Pars;
  // The earlier item exists, because RejoinLists asks CanRejoin right before this.
  const int first = pars.front(), earlier = begins ? -1 : FindEarlierItem(doc, list, first);
  TAutoList& other = begins ? BeginAnew(doc, list, first) : *doc.Pars[earlier]->GetList();
  TCompoundFragment ranges;
  // Several selected paragraphs are taken just as they are. A single one draws the later items of
  // its list along, until one stands at a higher level.
  if (begins && pars.size() > 1) {
    for (const int par : pars) ranges.Gather(doc.GetParRange(par));
  } else {
    for (const int par : ParagraphsOf(doc, list)) {
      if (begins && par > first && doc.Pars[par]->CountedLevel < doc.Pars[first]->CountedLevel) break;
      // When a list goes on with an earlier one, all its items behind that move together. If
      // paragraphs 10 to 12 are a list and 7 is the earlier item, selecting 10 moves all three.
      // The ranges are gathered before anything changes, because they are found by membership in
      // the list.
      if (par >= (begins ? first : earlier)) ranges.Gather(doc.GetParRange(par));
    }
  }
  // The new list is a copy of the old, so the paragraphs need just its handle and keep their
  // levels and indents.
  if (begins) return doc.Do.FormatParagraphs(ranges, {{ppList, HandleOf(other)}});
  // The other list has to have all the levels needed before paragraphs are put into it, and before
  // the indents to use are read from it.
  TakeFurtherLevels(doc, other, list);
  const TLevelIndents indents = AgreedIndents(doc, other, GetCaretStoryRange(doc));
  for (const TFragment& range : ranges) {
    for (int par = range.Start.Par; par <= range.End.Par; par++)
      PutIntoList(doc, par, other, LevelOf(*doc.Pars[par]), indents);
  }
}

void RejoinLists(const TCommandCall& call) {
  TDoc& doc = call.Doc();
  const bool begins = call.Id == cmBeginList;
  doc.Do.Run(daFormatAutoList, [&] {
    for (const TSelectedItems& items : GetSelectedLists(doc)) {
      // Asked again for each list, since the command is enabled as soon as one of them allows it,
      // and since a list joined earlier in this loop may have changed what precedes the next.
      if (CanRejoin(doc, items, begins) == Enabled) Rejoin(doc, items, begins);
    }
  });
}

void SelectList(const TCommandCall& call) {
  TDoc& doc = call.Doc();
  const TSelectedList selected(doc);
  // Relies on the order of the ids: those that select a whole list don't come after
  // cmSelectNumberList, those that select a level do. In a single-level list both mean the same,
  // whatever levels the paragraphs store.
  const bool anyLevel = call.Id <= cmSelectNumberList || selected.List->SingleLevel;
  TCompoundFragment fragments;
  for (const int par : ParagraphsOf(doc, *selected.List)) {
    if (anyLevel || doc.Pars[par]->Format[ppListLevel] == selected.Level) fragments.Gather(doc.GetParRange(par));
  }
  doc.ExpandCollapsed(fragments);
  doc.Selection = AsSelection(doc, fragments);
  doc.SelectionChanged();
  doc.Repaint();
}

void RemoveFormat(const TCommandCall& call) { call.Doc().Do.RemoveListFormat(); }

// --- Bullets

TDisabledReason NeedsBullets(const TCommandCall& call) {
  const TDisabledReason reason = CanFormatText(call);
  if (reason != Enabled) return reason;
  const TSelectedList selected(call.Doc());
  // The level has to be known before it can be asked for bullets, so the order of these tests
  // matters.
  return selected.List && selected.Level != Unset && selected.List->IsBulletLevel(selected.Level)
             ? Enabled
             : "aucune liste à puces n'est sélectionnée";
}

TDisabledReason NeedsBulletPicture(const TCommandCall& call) {
  const TDisabledReason reason = NeedsBullets(call);
  if (reason != Enabled) return reason;
  const TSelectedList selected(call.Doc());
  // NeedsBullets has made sure that there are a list and a level, which this line needs.
  return selected.List->Level(selected.Level).PictureBullet
             ? Enabled
             : "les éléments de liste sélectionnés n'utilisent pas d'images comme puces";
}

// Paragraphs that are not selected keep their bullets.
void ChooseBullet(const TCommandCall& call) {
  TDoc& doc = call.Doc();
  const TSelectedList selected(doc);
  // The choice is made on a copy, so cancelling leaves the document as it was. The copy has the
  // indents in use, so that applying it doesn't shift the paragraphs.
  const std::unique_ptr<TAutoList> list = CopyAsUsed(doc, *selected.List);
  TListLevel& level = list->Levels[selected.LevelIndex()];
  if (!(call.Id == cmBulletSymbol ? CommandHost.ChooseBulletSymbol(level) : ChooseBulletPicture(doc, level))) return;
  // If the selection covers all the items of this level, the list itself changes. Otherwise a new
  // list is made for the selected ones.
  if (doc.ListCoveredBySelection(*selected.List, selected.Level)) return doc.Do.FormatAutoList(*selected.List, *list);
  doc.Do.Run(daFormatAutoList, [&] { doc.Do.ApplyOwnList(AddToDocument(doc, *list)); });
}

void CopyBulletPicture(const TCommandCall& call) {
  const TSelectedList selected(call.Doc());
  // The picture is put alone into a temporary document, and the ordinary copy command does the
  // rest there. That way the user's document and its selection aren't touched.
  TDoc holder;
  holder.LoadBytes("{\\rtf1 }");
  TTextBlock block;
  block.Tail.AddTag(
      tkShape, holder.Shapes.Add(CopyShape(*selected.List->Level(selected.Level).PictureBullet, holder))->Handle());
  holder.Do.InsertBlock(block, ifSelect);
  // Directs the command to the temporary document. It is declared after the holder and therefore
  // destroyed before it, so the target doesn't outlive the document it points to.
  const TCommandTarget target(&holder);
  ExecuteCommand(cmCopy);
}

}  // namespace

// True means that the caller may go on. False means that the style rules the list and the user has
// had the offer to edit it there, so the caller has to stop. A style value outside the list of
// styles counts as no obstacle.
bool CheckStyleControlledList(TDoc& doc) {
  const int style = doc.GetCaretParFormat()[ppStyle];
  if (style < 0 || style >= doc.Styles.Count() || !doc.Styles[style]->HasList()) return true;
  OfferStyleList(doc, style,
                 "Le format de liste des paragraphes sélectionnés est sous le contrôle des styles. Aucune mise en "
                 "forme manuelle directe ne peut être appliquée à des listes qui sont sous le contrôle des styles.",
                 "du format de liste", "-y");
  return false;
}

std::unique_ptr<TAutoList> CopyAsUsed(TDoc& doc, const TAutoList& list) {
  // One entry for each level: what its paragraphs have in common. It stays empty for a level
  // without paragraphs.
  std::array<std::optional<TParFormat>, TAutoList::LevelCount> common;
  for (const int par : doc.CollectListParagraphs(list, 0, doc.Pars.Count() - 1)) {
    // With a selection just its paragraphs decide, otherwise all those of the list, in whatever
    // story they stand.
    if (doc.HasSelection() && !IsParInSelection(doc, par)) continue;
    const TParFormat& format = doc.Pars[par]->Format;
    const int level = list.SingleLevel ? 0 : std::clamp(format[ppListLevel], 0, TAutoList::LevelCount - 1);
    std::optional<TParFormat>& shared = common[static_cast<size_t>(level)];
    if (shared)
      UnsetDifferingParProps(*shared, format);
    else
      shared = format;
  }
  std::unique_ptr<TAutoList> copy = CopyOf(list);
  for (size_t level = 0; level < common.size(); level++) {
    const std::optional<TParFormat>& shared = common[level];
    // The two indents belong together, so both have to be agreed on. If two paragraphs have left
    // indents of 720 and 900, that one is unset, and the level keeps both indents of its
    // definition.
    if (!shared || (*shared)[ppFirstIndent] == Unset || (*shared)[ppLeftIndent] == Unset) continue;
    for (const TParProp indent : {ppFirstIndent, ppLeftIndent})
      copy->Levels[level].ParFormat.Set(indent, (*shared)[indent]);
  }
  return copy;
}

// Null stands for no list and removes the format. The style check comes first in either case, so a
// list that a style rules is neither replaced nor removed here.
void ApplyGalleryList(TDoc& doc, const TAutoList* definition) {
  if (!CheckStyleControlledList(doc)) return;
  if (!definition) return doc.Do.RemoveListFormat();
  doc.Do.ApplyAutoList(*definition);
  if (definition->GetListKind() == lkBullets) PlayEventSound(esBullets);
}

// A hook for the dialog that edits a style's list. While it is empty, EditStyleList changes
// nothing and returns false.
decltype(AskStyleList) AskStyleList;

// As an earlier change left it.
static const TAutoList& DefinitionIn(const TStyleChange& change, TAutoList* list) {
  // The change keeps new definitions apart from the lists until it is carried out. Reading the
  // list directly would miss an edit made earlier in the same change.
  const auto changed = change.Lists.find(list);
  return changed != change.Lists.end() ? *changed->second : *list;
}

// Styles on different levels of equal hierarchies count together. The first other list with room for a style, and for
// those that share its own list, takes them all; without one they stay.
static TAutoList* JoinHierarchy(TStyleChange& change, int index, TAutoList* own, const TAutoList& wanted, int level) {
  const TStyleList& styles = change.Styles;
  // The other styles on the list that the edited style has now. Without such a list there are
  // none, and a candidate needs room just for the edited style.
  std::vector<int> others;
  for (int i = 0; own && i < styles.Count(); i++) {
    if (i != index && styles[i]->ParFormat[ppList] == HandleOf(*own)) others.push_back(i);
  }
  for (int i = 0; i < styles.Count(); i++) {
    if (!styles[i]->HasList()) continue;
    TAutoList* list = TAutoList::FromHandle(static_cast<uint32_t>(styles[i]->ParFormat[ppList]));
    // A level of a list can serve one style. The candidate therefore needs an empty place at the
    // wanted level and at each level that the other styles bring along.
    const auto isFree = [&](int32_t place) { return styles.IndexOfListLevel(HandleOf(*list), place) < 0; };
    const auto fits = [&](int other) { return isFree(styles[other]->ParFormat[ppListLevel]); };
    if (list == own || !DefinitionIn(change, list).Equals(wanted) || !isFree(level) ||
        !std::ranges::all_of(others, fits)) {
      continue;
    }
    // The whole group moves, each style at its level, so that the styles go on counting with each
    // other. The edited style isn't among them; the caller sets its list from the result.
    for (const int other : others) {
      styles[other]->ParFormat.Set(ppList, HandleOf(*list));
      change.Changed(other);
    }
    return list;
  }
  // Null if the style had no list, and the caller then makes a new one.
  return own;
}

bool EditStyleList(TDoc& doc, TStyleChange& change, int index, std::u16string_view newName) {
  TStyle& style = *change.Styles[index];
  TAutoList* const old =
      style.HasList() ? TAutoList::FromHandle(static_cast<uint32_t>(style.ParFormat[ppList])) : nullptr;
  TParFormat resolved;
  style.ResolveFormat(nullptr, &resolved);
  // A style that names no level starts with a likely one: the third heading gives 2, other styles
  // take their outline level. The remainder turns body text into 0.
  int level = style.ParFormat[ppListLevel] != Unset ? style.ParFormat[ppListLevel]
              : style.IsHeading()                   ? style.Id - siHeading1
                                                    : resolved[ppOutlineLevel] % BodyText;
  const auto defined = [&](TAutoList* list) -> const TAutoList& { return DefinitionIn(change, list); };
  std::unique_ptr<TAutoList> list = old ? CopyOf(defined(old)) : nullptr;
  if (!AskStyleList || !AskStyleList(doc, newName.empty() ? style.DisplayName : newName, list, level)) return false;

  // Numbers in the place of a hierarchy, or the other way round, are another list: styles that share the old one keep
  // it.
  const bool staysItself = old && list && defined(old).SingleLevel == list->SingleLevel;
  TAutoList* chosen = staysItself ? old : nullptr;
  const bool redefined = chosen && !defined(old).Equals(*list);
  // A hierarchy is looked for when the style needs a list or moves to another level. At its old
  // level in its old list it stays where it is.
  if (list && !list->SingleLevel && (!chosen || level != style.ParFormat[ppListLevel]))
    chosen = JoinHierarchy(change, index, chosen, *list, level);
  if (list && !chosen) chosen = &AddToDocument(doc, *list);
  // The level that came back from the dialog has no meaning in a list that has just one.
  if (list && list->SingleLevel) level = 0;
  // Same list, same level and same definition, or no list before and after: the caller is told
  // that there is nothing to carry out.
  if (!redefined && chosen == old && (!old || level == style.ParFormat[ppListLevel])) return false;
  // The definition moves into the change here, so the steps that read it have to stand above.
  // Other styles that share the list get it as well.
  if (redefined) change.Lists[old] = std::move(list);
  style.ParFormat.Set(ppList, chosen ? HandleOf(*chosen) : 0);
  style.ParFormat.Set(ppListLevel, chosen ? level : Unset);
  if (chosen) {  // those of the level hold
    // Indents set in the style would override those of the list level, so that what was chosen in
    // the dialog wouldn't show.
    style.ParFormat.Set(ppFirstIndent, Unset);
    style.ParFormat.Set(ppLeftIndent, Unset);
  }
  change.Changed(index);
  return true;
}

// The indents of a style with a list belong to the list's level. They are moved there from the
// request, which ends up without them, so that the style doesn't hold a second pair. Without a
// list the request stays as it is.
void IndentStyleList(TStyleChange& change, int index, TParFormat& request) {
  const TStyle& style = *change.Styles[index];
  if (!style.HasList() || (request[ppFirstIndent] == Unset && request[ppLeftIndent] == Unset)) return;
  TAutoList* const old = TAutoList::FromHandle(static_cast<uint32_t>(style.ParFormat[ppList]));
  // Starts from what the change already holds, so that an earlier edit of the same list isn't lost
  // when the entry is replaced below.
  std::unique_ptr<TAutoList> list = CopyOf(DefinitionIn(change, old));
  const int level = list->SingleLevel ? 0 : std::max(0, style.ParFormat[ppListLevel]);
  OverrideParProps(list->Levels[static_cast<size_t>(level)].ParFormat,
                   {{ppFirstIndent, request[ppFirstIndent]}, {ppLeftIndent, request[ppLeftIndent]}});
  for (const TParProp indent : {ppFirstIndent, ppLeftIndent}) request.Set(indent, Unset);
  change.Lists[old] = std::move(list);
}

bool ChooseBulletPicture(TDoc& doc, TListLevel& level) {
  if (!CommandHost.AskFiles) return false;
  const std::vector<std::u16string> files = CommandHost.AskFiles(fqBulletPicture);
  TShape* picture = files.empty() ? nullptr : doc.CreatePictureShape(files[0]);
  // The picture is made in the document and then released from its shapes, so that the level can
  // hold it. Without a file or a picture the level keeps what it had, and the result is false.
  if (picture) level.PictureBullet = doc.Shapes.Release(picture);
  return picture;
}

void AddListCommands() {
  // Hands out the first outline list of the gallery whose levels are all bullets, or all something
  // else, as asked. One picture bullet rules a list out. Null if none fits; otherwise the pointer
  // goes into the gallery.
  FindMultilevelPattern = [](bool bullets) -> const TAutoList* {
    const auto fits = [&](const TListLevel& level) {
      return (level.NumberStyle == nsBullet) == bullets && !level.PictureBullet;
    };
    const TListGallery& gallery = LoadListGallery();
    for (int i = 0; i < gallery.Count(lkMultilevel); i++) {
      if (std::ranges::all_of(gallery.Get(lkMultilevel, i).Levels, fits)) return &gallery.Get(lkMultilevel, i);
    }
    return nullptr;
  };
  using Host = TCommandHost;
  // Commands that alter the selected list itself go through UnlessStyleList, which offers to edit
  // the style instead. The toggles and the list dialog check for style control on their own, and
  // those that begin or continue lists refuse style lists through CanRejoin.
  static const TCommand commands[] = {
      {{cmListDialog}, With<&Host::EditList, CanFormatList>, EditList},
      {{cmBullets, cmNumbers, cmOutlineList}, CanFormatList, ToggleList, HasList},
      {{cmListLevelUp, cmListLevelDown, cmNumberLevelUp, cmNumberLevelDown},
       CanStepLevel,
       [](const TCommandCall& call) { call.Doc().Do.StepListLevel(GoesUp(call) ? -1 : 1); }},
      {{cmBeginList, cmContinueList}, CanRejoinLists, RejoinLists},
      {{cmSmallerBullets, cmLargerBullets, cmSmallerNumbers, cmLargerNumbers}, CanResize, UnlessStyleList<Resize>},
      {{cmBulletsToText, cmNumbersToText},
       NeedsList,
       [](const TCommandCall& call) { call.Doc().Do.ListNumbersToText(*TSelectedList(call.Doc()).List); }},
      {{cmBulletSymbol}, With<&Host::ChooseBulletSymbol, NeedsBullets>, UnlessStyleList<ChooseBullet>},
      {{cmBulletPicture}, With<&Host::AskFiles, NeedsBullets>, UnlessStyleList<ChooseBullet>},
      {{cmCopyBulletPicture}, NeedsBulletPicture, CopyBulletPicture},
      {{cmRemoveBullets, cmRemoveNumbers}, NeedsList, UnlessStyleList<RemoveFormat>},
      {{cmEditBullets, cmEditNumbers}, With<&Host::EditList, NeedsList>, UnlessStyleList<EditList>},
      {{cmSelectBulletList, cmSelectNumberList}, NeedsList, SelectList},
      {{cmSelectBulletLevel, cmSelectNumberLevel}, NeedsLevel, SelectList},
  };
  AddCommands(commands);
}
