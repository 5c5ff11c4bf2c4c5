// Giving paragraphs a style, and changing the styles themselves.
#include <algorithm>
#include <bitset>
#include <optional>

#include "document/model/CaretFormat.h"
#include "editing/DocEditing.h"
#include "editing/undo/StyleChange.h"

// --- Applying

namespace {

using TCharProps = std::bitset<CharPropCount>;

struct TStretch {
  int32_t From, To;
  bool InHyperlink, InNoteMark;
};

// How many brackets of each kind are open that have a look of their own.
struct TBrackets {
  int Hyperlinks = 0, NoteMarks = 0, Tocs = 0;
  void Count(const TField* field, int step) {
    if (field && field->IsField(ftHyperlink)) Hyperlinks += step;
    if (field && field->IsField(ftToc)) Tocs += step;
    if (field && (field->Kind == fkNoteRef || field->Kind == fkNoteMark)) NoteMarks += step;
  }
  TStretch Begin(int32_t offset) const { return {offset, offset, Hyperlinks > 0 && Tocs == 0, NoteMarks > 0}; }
};

TBrackets FindBracketsAround(TDocEditing& doc, int par) {
  TBrackets open;
  for (const TField* field : doc.CollectFieldsInRange({{par, 0}, {par, 0}})) {
    if (field->Start.Par < par) open.Count(field, 1);
  }
  return open;
}

// The properties that differ within the visible text of a paragraph from an offset on, and its stretches by what
// brackets them.
TCharProps FindMixedProps(TPar& par, int32_t from, TBrackets open, std::vector<TStretch>& stretches) {
  par.Normalize();
  TCharProps mixed;
  TCharFormat current = DefaultCharFormat(), seen;
  bool any = false;
  int32_t offset = 0;
  stretches.push_back(open.Begin(0));
  for (const TContentItem& item : par.Content) {
    if (item.IsProp()) {
      current[TCharProp(item.Kind)] = static_cast<int32_t>(item.Value);
      continue;
    }
    if (item.IsField()) {
      open.Count(TField::FromHandle(item.Value), item.Kind == tkFieldBegin ? 1 : -1);
      const TStretch next = open.Begin(offset);
      if (stretches.back().InHyperlink == next.InHyperlink && stretches.back().InNoteMark == next.InNoteMark) continue;
      stretches.back().To = offset;
      stretches.push_back(next);
      continue;
    }
    const bool visible =
        item.IsText() ? item.Text.find_first_not_of(u" \u00A0") != std::u16string_view::npos : item.IsTag(tkShape);
    if (visible && offset >= from) {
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

// own: what the style sets itself; wanted: what the text is to take.
void ApplyCharStyle(TDocEditing& doc, int par, const TCharFormat& own, TCharFormat wanted) {
  if (doc.IsRowEnd(par) || wanted.IsClear()) return;
  const TField* dropCap = doc.Pars[par]->GetDropCap();
  const int32_t first = dropCap ? doc.GetFieldRange(*dropCap).End.Offset : 0;
  std::vector<TStretch> stretches;
  const TCharProps mixed = FindMixedProps(*doc.Pars[par], first, FindBracketsAround(doc, par), stretches);
  // What was formatted by hand on a part of the paragraph stays, unless the style has a say in it.
  for (int prop = 0; prop < CharPropCount; prop++) {
    if (mixed[static_cast<size_t>(prop)] && own[TCharProp(prop)] == Unset) wanted[TCharProp(prop)] = Unset;
  }
  for (const TStretch& stretch : stretches) {
    TCharFormat request = wanted;
    if (stretch.InHyperlink) request[cpColor] = request[cpUnderline] = Unset;
    if (stretch.InNoteMark) request[cpVertPos] = Unset;
    const int32_t from = std::max(stretch.From, first);
    if (from < stretch.To) doc.FormatParText(par, from, stretch.To, request);
  }
}

struct TStyleLook {
  TStyleLook(const TStyleList& styles, int index) {
    styles[index]->ResolveFormat(&Own, nullptr, TStyle::FromUnset);
    styles[index]->ResolveFormat(&Chars, &Pars, TStyle::ListIndents);
    Pars.Set(ppStyle, index);
  }
  TCharFormat Own, Chars;
  TParFormat Pars;
};

void ApplyLook(TDocEditing& doc, const TFragment& range, const TStyleLook& look) {
  for (int par = range.Start.Par; par <= range.End.Par; par++) ApplyCharStyle(doc, par, look.Own, look.Chars);
  doc.FormatParagraphs(range, look.Pars);
}

}  // namespace

void TDocEditing::ApplyStyle(TCompoundFragment ranges, int index, bool withFormats) {
  if (index < 0 || index >= Styles.Count()) return;
  if (ranges.IsCaretOnly()) ranges = TCompoundFragment(GetParRange(Caret.Par));
  ranges.Normalize();
  if (!withFormats) return FormatParagraphs(ranges, TParFormat{{ppStyle, index}});
  DropNextFormat();
  const TStyleLook look(Styles, index);
  for (const TFragment& range : ranges) ApplyLook(*this, range, look);
}

// --- Changing the styles

void TStyleChange::Changed(int index) {
  ChangedStyles.push_back(Styles[index]->StoredName);
  for (const int dependent : Styles.GetDependents(index, true)) ChangedStyles.push_back(Styles[dependent]->StoredName);
}

namespace {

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

// What the paragraphs of an old style are to take from the new sheet; nothing when they stay as they are.
std::optional<TStyleLook> FindNewLook(TDocEditing& doc, const TStyleList& old, int before, const TStyleChange& change) {
  const auto changed = [&](const TStyle& style) {
    return std::find(change.ChangedStyles.begin(), change.ChangedStyles.end(), change.NameNow(style)) !=
           change.ChangedStyles.end();
  };
  // A style that is gone leaves its paragraphs to the nearest one that it was based on.
  int after = doc.Styles.IndexOfName(change.NameNow(*old[before]));
  const bool gone = after < 0;
  for (const int ancestor : old.GetAncestors(before)) {
    if (after < 0) after = doc.Styles.IndexOfName(change.NameNow(*old[ancestor]));
  }
  after = std::max(after, 0);
  if (!gone && !changed(*old[before]) && after == before) return {};
  TStyleLook look(doc.Styles, after);
  if (change.WholeFormats && changed(*old[before])) return look;

  // Only what the style says differently now: formatting by hand stays.
  const TStyleLook was(old, before);
  const TParFormat whole = look.Pars;
  UnsetEqualCharProps(look.Chars, was.Chars);
  UnsetEqualParProps(look.Pars, was.Pars);
  for (const TParProp indent : {ppFirstIndent, ppLeftIndent}) {
    if (doc.Styles[after]->HasList() && changed(*old[before])) look.Pars.Set(indent, whole[indent]);
    if (doc.StateFlags[sfConvertingListToText]) look.Pars.Set(indent, Unset);
  }
  look.Pars.Set(ppStyle, after);
  return look;
}

}  // namespace

void TDocEditing::ModifyStyles(TStyleChange change) {
  for (const auto& [list, definition] : change.Lists) FormatAutoList(*list, *definition);
  if (!change.ChangedStyles.empty() || change.Styles.Count() != Styles.Count()) {
    const TStyleList old = Styles;
    Commit(std::make_unique<TFormatStyleListOperation>(*this, change.Styles));
    std::vector<std::optional<TStyleLook>> looks;
    for (int i = 0; i < old.Count() && Styles.Count() > 0; i++) looks.push_back(FindNewLook(*this, old, i, change));
    const auto hasOwnList = [&](int par) {
      const TParFormat& format = Pars[par]->Format;
      const int style = format[ppStyle];
      return format[ppList] != 0 && style >= 0 && style < old.Count() &&
             format[ppList] != old[style]->ParFormat[ppList];
    };
    for (int first = 0, last; first < Pars.Count(); first = last + 1) {
      const int style = Pars[first]->Format[ppStyle];
      const bool ownList = hasOwnList(first);
      const auto alike = [&](int par) { return Pars[par]->Format[ppStyle] == style && hasOwnList(par) == ownList; };
      for (last = first; last + 1 < Pars.Count() && alike(last + 1);) last++;
      if (style < 0 || style >= std::ssize(looks) || !looks[static_cast<size_t>(style)]) continue;
      TStyleLook look = *looks[static_cast<size_t>(style)];
      // A list that was given to paragraphs of a style without one stays, and with it their indents.
      if (ownList && look.Pars[ppList] <= 0) {
        for (const TParProp prop : {ppList, ppListLevel, ppFirstIndent, ppLeftIndent}) look.Pars.Set(prop, Unset);
      }
      ApplyLook(*this, {{first, 0}, GetParEndPos(last)}, look);
    }
  }
  if (change.ApplyStyle >= 0) ApplyStyle(Selection, change.ApplyStyle, true);
  GetPostActions().Selection = Selection;
  GetPostActions().Caret = Caret;
}

// A style's list says how its paragraphs are indented. One that other styles use too is not changed for it, but copied.
void TDocEditing::AdoptListIndents(TParFormat& format, int style) {
  TAutoList* list = format[ppList] == Unset ? nullptr : TAutoList::FromHandle(static_cast<uint32_t>(format[ppList]));
  if (!list) return;
  if (format[ppListLevel] == Unset) format.Set(ppListLevel, 0);
  bool shared = false;
  for (int par = 0; par < Pars.Count() && !shared; par++) {
    const TPar& other = *Pars[par];
    shared = other.GetList() == list && other.Format[ppStyle] != style && !other.GetStyle()->HasList();
  }
  TAutoList definition;
  definition.AssignWithPictures(*list, *this);
  const int level = list->SingleLevel ? 0 : std::clamp(format[ppListLevel], 0, TAutoList::LevelCount - 1);
  TParFormat& indents = definition.Levels[static_cast<size_t>(level)].ParFormat;
  const TParFormat before = indents;
  for (const TParProp indent : {ppFirstIndent, ppLeftIndent}) {
    if (CaretParFormat[indent] != Unset) indents.Set(indent, CaretParFormat[indent]);
  }
  if (shared) {
    TAutoList* copy = NewAutoList();
    copy->AssignWithPictures(definition, *this);
    format.Set(ppList, copy->Handle());
  } else if (indents != before) {
    FormatAutoList(*list, definition);
  }
}

// The style takes over the look of the text at the caret.
void TDocEditing::UpdateStyleFromCaret(int index) {
  if (index < 0) index = Pars[Caret.Par]->Format[ppStyle];
  if (index < 0 || index >= Styles.Count()) return;
  TStyleChange change(Styles);
  TStyle& style = *change.Styles[index];
  TCharFormat charBase = DefaultCharFormat();
  TParFormat parBase = DefaultParFormat();
  if (style.BasedOn >= 0) change.Styles[style.BasedOn]->ResolveFormat(&charBase, &parBase, TStyle::ListIndents);
  style.CharFormat = CaretCharFormat;
  style.ParFormat = CaretParFormat;
  UnsetEqualCharProps(style.CharFormat, charBase);
  UnsetEqualParProps(style.ParFormat, parBase);
  const int level = style.IsHeading() ? style.Id - siHeading1 : CaretParFormat[ppOutlineLevel];
  style.ParFormat.Set(ppOutlineLevel, level == BodyText ? Unset : level);
  style.ParFormat.Set(ppStyle, index);
  style.ParFormat.Set(ppList, std::max(0, CaretParFormat[ppList]));  // it is not inherited
  AdoptListIndents(style.ParFormat, index);
  style.CharFormat[cpLanguage] = Unset;
  style.ParFormat.Set(ppInTable, Unset);
  style.ParFormat.Set(ppCollapsed, Unset);
  change.Changed(index);
  change.WholeFormats = true;
  ModifyStyles(std::move(change));
}
