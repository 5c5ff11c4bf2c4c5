// Giving paragraphs a style, and changing the styles themselves.
#include <algorithm>
#include <bitset>
#include <optional>

#include "document/model/FieldTypes.h"
#include "document/model/StateFlags.h"
#include "document/model/SymbolText.h"
#include "document/view/CaretFormat.h"
#include "editing/ActionKinds.h"
#include "editing/Actions.h"
#include "editing/DocEditing.h"
#include "editing/fields/NamesInFields.h"
#include "editing/formatting/DropCaps.h"
#include "editing/formatting/HeadingNumbers.h"
#include "editing/formatting/Lists.h"
#include "editing/formatting/StyleLook.h"
#include "editing/undo/ParFormatStep.h"
#include "editing/undo/StyleChange.h"
#include "foundation/managers/Fonts.h"

// --- Applying

namespace {

using TCharProps = std::bitset<CharPropCount>;

// A run of text from From up to, not including, To, within which neither the character format nor
// the open brackets change. To is only right once the next stretch has begun or the walk has
// ended.
struct TStretch {
  int32_t From, To;
  bool InHyperlink, InNoteMark;
  TCharFormat Format = {};
};

// How many brackets of each kind are open that have a look of their own.
struct TBrackets {
  // Counters rather than flags, because fields nest: the end of an inner one must not close the
  // outer.
  int Hyperlinks = 0, NoteMarks = 0, Tocs = 0;
  void Count(const TField* field, int step) {
    if (field && field->IsField(ftHyperlink)) Hyperlinks += step;
    if (field && field->IsField(ftToc)) Tocs += step;
    if (field && (field->Kind == fkNoteRef || field->Kind == fkNoteMark)) NoteMarks += step;
  }
  // A link within a table of contents doesn't count as a hyperlink here, so it takes colour and
  // underline from the style like other text.
  TStretch Begin(int32_t offset) const { return {offset, offset, Hyperlinks > 0 && Tocs == 0, NoteMarks > 0}; }
};

// Counts the fields that were opened in earlier paragraphs and still reach into this one. It gives
// FindMixedProps its starting state.
TBrackets FindBracketsAround(TDocEditing& doc, int par) {
  TBrackets open;
  for (const TField* field : doc.CollectFieldsInRange({{par, 0}, {par, 0}})) {
    // A field that begins in this very paragraph is left out, since the walk through its content
    // counts it again.
    if (field->Start.Par < par) open.Count(field, 1);
  }
  return open;
}

// The properties that differ within the visible text of a paragraph from an offset on, and its stretches by their
// formats and what brackets them.
TCharProps FindMixedProps(TPar& par, int32_t from, TBrackets open, std::vector<TStretch>& stretches) {
  par.Normalize();
  TCharProps mixed;
  // "current" is the format at the walk's position, "seen" that of the last visible item. Nothing
  // can be compared until "any" is set.
  TCharFormat current = DefaultCharFormat(), seen;
  bool any = false;
  int32_t offset = 0;
  const auto begin = [&] {
    if (!stretches.empty()) stretches.back().To = offset;
    // A stretch without length is replaced, so several property changes in a row leave one
    // stretch, with the sum of them.
    if (!stretches.empty() && stretches.back().From == offset) stretches.pop_back();
    stretches.push_back(open.Begin(offset));
    stretches.back().Format = current;
  };
  begin();
  for (const TContentItem& item : par.Content) {
    if (item.IsProp()) {
      // A property item changes one property from here on. Like the field items below, it doesn't
      // move the offset.
      current[TCharProp(item.Kind)] = static_cast<int32_t>(item.Value);
      begin();
      continue;
    }
    if (item.IsField()) {
      open.Count(TField::FromHandle(item.Value), item.Kind == tkFieldBegin ? 1 : -1);
      begin();
      continue;
    }
    // Blanks and no-break spaces don't count: a bold space between plain words doesn't make the
    // paragraph mixed.
    const bool visible =
        item.IsText() ? item.Text.find_first_not_of(u" \u00A0") != std::u16string_view::npos : item.IsTag(tkShape);
    if (visible && offset >= from) {
      // Comparing neighbours is enough, as the bits add up. With sizes 10, 12, 10 the size is set
      // at the second item and stays set.
      for (int prop = 0; any && prop < CharPropCount; prop++) {
        if (current[TCharProp(prop)] != seen[TCharProp(prop)]) mixed.set(static_cast<size_t>(prop));
      }
      seen = current;
      any = true;
    }
    offset += item.Length();
  }
  stretches.back().To = offset;
  return mixed;
}

// What a style has to say to a paragraph's text.
struct TCharLook {
  TCharFormat Own;                      // that it sets itself
  TCharFormat Wanted;                   // that the text is to take
  const TCharFormat* Before = nullptr;  // only where the text still looks like this
};

// Gives the paragraph's text the wanted look, stretch by stretch. For each one it strikes from the
// request what must stay, and neighbours with equal requests are formatted in one go. Row ends,
// and looks that want nothing, are passed over.
void ApplyCharLook(TDocEditing& doc, int par, TCharLook look) {
  if (doc.IsRowEnd(par) || look.Wanted.IsClear()) return;
  const TField* dropCap = doc.Pars[par]->GetDropCap();
  // The drop cap's own text is not formatted here. It is adapted at the end, by LetDropCapFollow.
  const int32_t first = dropCap ? doc.GetFieldRange(*dropCap).End.Offset : 0;
  std::vector<TStretch> stretches;
  // What was formatted by hand on a part of the paragraph stays, unless the style has a say in it.
  TCharProps byHand = FindMixedProps(*doc.Pars[par], first, FindBracketsAround(doc, par), stretches);
  // Bold on one word survives a style that says nothing of bold, but not one that sets it.
  for (int prop = 0; prop < CharPropCount; prop++) {
    if (look.Own[TCharProp(prop)] != Unset) byHand.reset(static_cast<size_t>(prop));
  }
  TCharFormat former;  // that it had from its style
  if (look.Before) {
    // With a known former look, each difference from it counts as made by hand, even one that
    // covers the whole paragraph. Own then has no effect.
    byHand.set();
    former = *look.Before;
  } else if (const TStyle* style = doc.Pars[par]->GetStyle()) {
    // This reads the style that the paragraph still has, so callers must change the text before
    // they set the new style.
    style->ResolveFormat(&former, nullptr);
  }
  // Has to be taken before the text changes, as LetDropCapFollow needs the former format.
  const TCharFormat before = FormatBesideDropCap(doc, par);
  int32_t from = first, to = first;
  TCharFormat request;
  const auto apply = [&] {
    if (from < to && !request.IsClear()) doc.FormatParText(par, from, to, request);
  };
  for (const TStretch& stretch : stretches) {
    TCharFormat next = look.Wanted;
    // Links keep their colour and underline, and note marks their raised or lowered position,
    // whatever the style says.
    if (stretch.InHyperlink) next[cpColor] = next[cpUnderline] = Unset;
    if (stretch.InNoteMark) next[cpVertPos] = Unset;
    const bool isSymbol = IsSymbolFormat(stretch.Format) && stretch.Format[cpFont] != former[cpFont];
    if (isSymbol) next[cpFont] = Unset;  // in another font a ticked box would be a letter
    for (int prop = 0; prop < CharPropCount; prop++) {
      const bool differs = stretch.Format[TCharProp(prop)] != former[TCharProp(prop)];
      // Both are needed: the property is open to hand formatting in this paragraph, and this
      // stretch departs from the former style. The other stretches take the new value.
      if (byHand[static_cast<size_t>(prop)] && differs) next[TCharProp(prop)] = Unset;
    }
    if (stretch.To <= first) continue;
    // Stretches 0 to 5 and 5 to 9 with the same request only move "to" on to 9, and are formatted
    // together as 0 to 9. A different request first sends off the one that was gathered.
    if (!(next == request)) {
      apply();
      // A stretch may begin within the drop cap and end behind it. Only the part behind is
      // formatted.
      from = std::max(stretch.From, first);
      request = next;
    }
    to = stretch.To;
  }
  // The last request has no successor to send it off.
  apply();
  LetDropCapFollow(doc, par, before);
}

struct TStyleLook {
  TStyleLook(const TStyleList& styles, int index) {
    styles[index]->ResolveFormat(&Own, nullptr, TStyle::FromUnset);
    styles[index]->ResolveFormat(&Chars, &Pars, TStyle::ListIndents);
    // The style's index travels with its properties, so formatting paragraphs with Pars assigns
    // the style as well.
    Pars.Set(ppStyle, index);
  }
  TCharFormat Own, Chars;
  TParFormat Pars;
};

// The headings of a part may be counted anew, in a list that only looks like that of their styles. A heading behind
// them goes on there.
void GoOnCountingAnew(TDocEditing& doc, int par) {
  // Both are asked for: the paragraph is in a list, and its style has one. Paragraphs numbered
  // only by hand are no headings to go on from.
  const auto listed = [&](int other) {
    const TStyle* style = doc.Pars[other]->GetStyle();
    return doc.Pars[other]->GetList() && style && style->HasList();
  };
  if (!listed(par)) return;
  const TAutoList* own = doc.Pars[par]->GetList();
  // Looks back, within the same story, for the nearest heading of this level or a higher one that
  // decides. If it is in the same list already, nothing is to be done.
  for (int before = par - 1; before >= doc.GetStoryStart(doc.GetStory(par)); before--) {
    const TAutoList* list = doc.Pars[before]->GetList();
    if (list == own) return;
    if (doc.Pars[before]->Format[ppListLevel] > doc.Pars[par]->Format[ppListLevel]) continue;  // it began anew below
    // The list sought looks like this one apart from its starting number, but is not the styles'
    // own.
    if (!listed(before) || !list->Equals(*own, TAutoList::AnyStart) || doc.IsStyleList(*list)) continue;
    return doc.FormatParagraphs(doc.GetParRange(par), {{ppList, static_cast<int32_t>(list->Handle())}});
  }
}

}  // namespace

// Without formats only the style's index is set. With them the text takes the style's look first,
// then the paragraphs get its properties, and last the numbering is joined to the headings before.
// An index out of range does nothing.
void TDocEditing::ApplyStyle(TCompoundFragment ranges, int index, bool withFormats) {
  if (index < 0 || index >= Styles.Count()) return;
  if (ranges.IsCaretOnly()) ranges = TCompoundFragment(GetParRange(Caret.Par));
  ranges.Normalize();
  if (!withFormats) return FormatParagraphs(ranges, TParFormat{{ppStyle, index}});
  DropNextFormat();
  const TStyleLook look(Styles, index);
  int next = 0;  // two ranges may share a paragraph
  for (const TFragment& range : ranges) {
    // For paragraphs 3 to 5 and then 5 to 7, "next" is 6 after the first range, so paragraph 5 is
    // done once.
    for (next = std::max(next, range.Start.Par); next <= range.End.Par; next++)
      ApplyCharLook(*this, next, {look.Own, look.Chars});
  }
  KeepHeadingNumbers(*this, ranges, look.Pars[ppOutlineLevel], [&] { FormatEachParagraph(*this, ranges, look.Pars); });
  // Goes from front to back, after the style's list is set: a heading that has just joined a
  // recounted list is what the next one finds when it looks back.
  for (const TFragment& range : ranges) {
    for (int par = range.Start.Par; par <= range.End.Par && look.Pars[ppList] > 0; par++) GoOnCountingAnew(*this, par);
  }
}

// --- Changing the styles

void TStyleChange::Changed(int index) {
  // Must be called for each style that was altered. ModifyStyles goes by the names gathered here,
  // and by the number of styles, to see whether there is a new sheet to put in place. Dependents
  // are named too, since they inherit the change.
  StyleManager->IdentifyBuiltinStyles(Styles);
  ChangedStyles.push_back(Styles[index]->StoredName);
  for (const int dependent : Styles.GetDependents(index, true)) ChangedStyles.push_back(Styles[dependent]->StoredName);
}

namespace {

// Holds the style sheet that is not in force. Undo swaps it with the document's, so a further call
// brings back what the last one replaced.
class TFormatStyleListOperation : public TSubOperation {
 public:
  TFormatStyleListOperation(TDocEditing& doc, const TStyleList& styles) : TSubOperation(doc), styles_(styles) {}
  void Undo() override {
    std::swap(Doc.Styles, styles_);
    Doc.StateFlags.set(sfDocMapStale);
  }

 private:
  TStyleList styles_;
};

// What the paragraphs of an old style take from the new sheet: whatever the style says differently now.
struct TNewLook {
  // Before is the full look under the old sheet. Now is cut down to what differs from it, plus the
  // style's index.
  TStyleLook Before, Now;
};

// Nothing when they stay as they are. Styles are followed by what they are: "Titre 4" and "Heading 4" are one.
std::optional<TNewLook> FindNewLook(TDocEditing& doc, const TStyleList& old, int index, const TStyleChange& change) {
  // A style that is gone leaves its paragraphs to the nearest one that it was based on.
  int after = doc.Styles.FindStyle(change.NameNow(*old[index]));
  // If C is based on B and B on A, and both C and B are gone, the paragraphs of C go to A. Without
  // a surviving ancestor they get style 0.
  for (const int ancestor : old.GetAncestors(index)) {
    if (after < 0) after = doc.Styles.FindStyle(change.NameNow(*old[ancestor]));
  }
  after = std::max(after, 0);
  TNewLook look{{old, index}, {doc.Styles, after}};
  // Properties that the change leaves alone drop out, so that paragraphs are not formatted with
  // them again.
  UnsetEqualCharProps(look.Now.Chars, look.Before.Chars);
  UnsetEqualParProps(look.Now.Pars, look.Before.Pars);
  if (after == index && look.Now.Chars.IsClear() && look.Now.Pars.IsClear()) return {};
  if (doc.StateFlags[sfConvertingListToText]) {
    for (const TParProp indent : {ppFirstIndent, ppLeftIndent}) look.Now.Pars.Set(indent, Unset);
  }
  // Set again, because an index that stayed the same may have been struck out as equal above.
  look.Now.Pars.Set(ppStyle, after);
  return look;
}

// A paragraph keeps what it has by hand. Some properties make sense only together.
TParFormat WithoutHandFormat(TParFormat wanted, const TParFormat& now, const TParFormat& before) {
  const auto byHand = [&](TParProp prop) { return now[prop] != before[prop]; };
  // Unset in the request means that the paragraph's present value is not touched.
  const auto keep = [&](std::initializer_list<TParProp> props) {
    for (const TParProp prop : props) wanted.Set(prop, Unset);
  };
  const bool ownList = byHand(ppList);
  if (ownList) keep({ppList, ppListLevel});
  // A list brings its indents along, and the two indents belong together: a left indent set by
  // hand also keeps the first one from following the style.
  if (ownList || byHand(ppFirstIndent) || byHand(ppLeftIndent)) keep({ppFirstIndent, ppLeftIndent});
  if (byHand(ppLineSpacing) || byHand(ppLineSpacingMultiple)) keep({ppLineSpacing, ppLineSpacingMultiple});
  for (int prop = 0; prop < ParPropCount; prop++) {
    // The style's index is exempt, as the paragraph has to change over to it in any case.
    if (prop != ppStyle && byHand(TParProp(prop))) keep({TParProp(prop)});
  }
  return wanted;
}

// Takes one pass over the document. "looks" is indexed by the old style numbers, and an empty
// entry means that nothing changes. Texts are changed during the pass, while paragraph formats are
// gathered and set at the end.
void TakeNewLooks(TDocEditing& doc, const std::vector<std::optional<TNewLook>>& looks) {
  std::vector<std::pair<TParFormat, TCompoundFragment>> requests;
  TParFormat request;
  int first = 0;
  // Closes the run of paragraphs from "first" up to, not including, "end". If 0 to 3 and 5 to 6
  // want the same, they end up as two ranges of one request.
  const auto gather = [&](int end) {
    if (first < end && !request.IsClear()) {
      const auto same = std::ranges::find(requests, request, &std::pair<TParFormat, TCompoundFragment>::first);
      const TFragment range{{first, 0}, doc.GetParEndPos(end - 1)};
      if (same == requests.end())
        requests.emplace_back(request, range);
      else
        same->second.Add(range);
    }
    first = end;
  };
  for (int par = 0; par < doc.Pars.Count(); par++) {
    const TParFormat& format = doc.Pars[par]->Format;
    // A negative index becomes a huge number here and fails the check of the size below.
    const auto style = static_cast<size_t>(format[ppStyle]);
    TParFormat next;
    if (style < looks.size() && looks[style]) {
      const TNewLook& look = *looks[style];
      next = WithoutHandFormat(look.Now.Pars, format, look.Before.Pars);
      ApplyCharLook(doc, par, {{}, look.Now.Chars, &look.Before.Chars});
    }
    if (next == request) continue;
    gather(par);
    request = next;
  }
  gather(doc.Pars.Count());
  // Only now, because setting the new style numbers during the pass would mix them with the old
  // ones that "looks" is indexed by.
  for (const auto& [format, ranges] : requests) doc.FormatParagraphs(ranges, format);
}

}  // namespace

// Call it while the paragraph still has its old style, which it reads to tell what was done by
// hand. Nothing happens when the style stays the same or either index is negative.
void LetTextFollow(TDocEditing& doc, int par, int style) {
  const int old = doc.Pars[par]->Format[ppStyle];
  if (old == style || std::min(old, style) < 0 || doc.Styles.Count() == 0) return;
  const TStyleLook now(doc.Styles, style), before(doc.Styles, old);
  TCharFormat chars = now.Chars;
  // Going from size 11 to 14 in the same font, only the size is requested.
  UnsetEqualCharProps(chars, before.Chars);
  ApplyCharLook(doc, par, {{}, chars, &before.Chars});
}

void ExchangeStyle(TDocEditing& doc, const TFragment& range, int index) {
  const TStyleLook now(doc.Styles, index);
  for (int par = range.Start.Par; par <= range.End.Par; par++) {
    const TParFormat& format = doc.Pars[par]->Format;
    const TStyleLook before(doc.Styles, std::max(0, format[ppStyle]));
    // Comes before the paragraph gets its new style, since the old one is read from it.
    LetTextFollow(doc, par, index);
    FormatEachParagraph(doc, doc.GetParRange(par), WithoutHandFormat(now.Pars, format, before.Pars));
  }
}

// The order matters: lists first, then the new sheet, then the paragraphs and fields that depend
// on it, and the style to apply last, as its index counts in the new sheet.
void TDocEditing::ModifyStyles(TStyleChange change) {
  for (const auto& [list, definition] : change.Lists) FormatAutoList(*this, *list, *definition);
  if (!change.ChangedStyles.empty() || change.Styles.Count() != Styles.Count()) {
    // A copy, because the operation replaces the document's sheet, and the old one is still needed
    // to tell what changed.
    const TStyleList old = Styles;
    Commit(std::make_unique<TFormatStyleListOperation>(*this, change.Styles));
    std::vector<std::optional<TNewLook>> looks;
    // FindNewLook falls back on style 0, so there has to be one.
    for (int i = 0; i < old.Count() && Styles.Count() > 0; i++) looks.push_back(FindNewLook(*this, old, i, change));
    TakeNewLooks(*this, looks);
    RenameStylesInFields(*this, old, change);
  }
  if (change.ApplyStyle >= 0) ApplyStyle(Selection, change.ApplyStyle, true);
}

namespace {

// A style's list says how its paragraphs are indented. One that other styles use too is not changed for it, but copied.
void AdoptListIndents(TDocEditing& doc, TParFormat& format, int style) {
  TAutoList* list = format[ppList] == Unset ? nullptr : TAutoList::FromHandle(static_cast<uint32_t>(format[ppList]));
  if (!list) return;
  if (format[ppListLevel] == Unset) format.Set(ppListLevel, 0);
  bool shared = false;
  // The list counts as shared once a paragraph of another style is in it whose style has no list
  // itself.
  for (int par = 0; par < doc.Pars.Count() && !shared; par++) {
    const TPar& other = *doc.Pars[par];
    shared = other.GetList() == list && other.Format[ppStyle] != style && !other.GetStyle()->HasList();
  }
  TAutoList definition;
  // Works on a copy, so that the comparison below can find that nothing changed before the real
  // list is touched.
  definition.AssignWithPictures(*list, doc);
  const int level = list->SingleLevel ? 0 : std::clamp(format[ppListLevel], 0, TAutoList::LevelCount - 1);
  TParFormat& indents = definition.Levels[static_cast<size_t>(level)].ParFormat;
  const TParFormat before = indents;
  for (const TParProp indent : {ppFirstIndent, ppLeftIndent}) {
    if (const int32_t value = doc.GetCaretParFormat()[indent]; value != Unset) indents.Set(indent, value);
  }
  if (indents == before) return;  // it goes on counting with the others
  if (shared) {
    TAutoList* copy = doc.NewAutoList();
    copy->AssignWithPictures(definition, doc);
    format.Set(ppList, copy->Handle());
    // The paragraphs of this style that were in the old list move to the copy. Those of other
    // styles stay and keep their indents.
    for (int par = 0; par < doc.Pars.Count(); par++) {
      if (doc.Pars[par]->GetList() == list && doc.Pars[par]->Format[ppStyle] == style) {
        doc.FormatParagraphs(doc.GetParRange(par), TParFormat{{ppList, format[ppList]}});
      }
    }
  } else {
    FormatAutoList(doc, *list, definition);
  }
}

// A drop cap has a size that its style can't have.
TCharFormat FormatForStyle(TDocEditing& doc) {
  const TDocPos end = doc.HasSelection() ? doc.Selection.Last().End : doc.Caret;
  const TField* dropCap = doc.Pars[end.Par]->GetDropCap();
  const TDocPos behind = dropCap ? doc.GetFieldRange(*dropCap).End : TDocPos{end.Par, 0};
  // At or before the end of the drop cap, the format is taken from the text behind it.
  return dropCap && end <= behind ? doc.Pars[end.Par]->GetPlainFormat(behind.Offset + 1) : doc.GetCaretCharFormat();
}

}  // namespace

void SetStyleLook(TStyleList& styles, int index, TDocEditing& doc) {
  TStyle& style = *styles[index];
  const TParFormat pars = doc.GetCaretParFormat();
  TCharFormat charBase = DefaultCharFormat();
  TParFormat parBase = DefaultParFormat();
  // The base is what the style inherits, or the defaults where it is based on none. If the base
  // has size 11 and the caret bold text of 11, only bold is stored.
  if (style.BasedOn >= 0) styles[style.BasedOn]->ResolveFormat(&charBase, &parBase, TStyle::ListIndents);
  style.CharFormat = FormatForStyle(doc);
  style.ParFormat = pars;
  UnsetEqualCharProps(style.CharFormat, charBase);
  UnsetEqualParProps(style.ParFormat, parBase);
  style.CharFormat[cpLanguage] = style.CharFormat[cpCharStyle] = Unset;
  // The level comes from the heading's number, not from the caret: the first heading gets 0, the
  // third 2.
  if (style.IsHeading()) style.ParFormat.Set(ppOutlineLevel, style.Id - siHeading1);
  // Written even when it equals the base's value. 0 stands for no list, and ApplyStyle looks for
  // numbering to join only above 0.
  style.ParFormat.Set(ppList, std::max(0, pars[ppList]));  // it is not inherited
  style.ParFormat.Set(ppListLevel, style.HasList() ? std::max(0, pars[ppListLevel]) : Unset);
  style.ParFormat.Set(ppStyle, index);
  style.ParFormat.Set(ppInTable, Unset);
  style.ParFormat.Set(ppCollapsed, Unset);
}

int32_t GetOutlineLevel(const TStyle& style) {
  TParFormat format;
  style.ResolveFormat(nullptr, &format);
  return format[ppOutlineLevel];
}

namespace {

// The style takes over the look of the text at the caret.
void UpdateStyleFromCaret(TDocEditing& doc, int index) {
  // A negative index means the style of the paragraph at the caret, which may itself have none.
  if (index < 0) index = doc.Pars[doc.Caret.Par]->Format[ppStyle];
  if (index < 0 || index >= doc.Styles.Count()) return;
  // The changes are made in the sheet held by "change". The document's own is replaced in
  // ModifyStyles, which needs the old one to compare with.
  TStyleChange change(doc.Styles);
  SetStyleLook(change.Styles, index, doc);
  // Follows SetStyleLook, which puts the caret's list into the format that is read and perhaps
  // redirected here.
  AdoptListIndents(doc, change.Styles[index]->ParFormat, index);
  change.Changed(index);
  doc.ModifyStyles(std::move(change));
}

}  // namespace

void TDocActions::UpdateStyle(int index) {
  Run(daUpdateStyles, [&] { UpdateStyleFromCaret(doc_, index); });
}
