// Giving paragraphs a style, and changing the styles themselves.
#include <algorithm>
#include <bitset>

#include "editing/DocEditing.h"
#include "editing/StyleChange.h"

// --- Applying

namespace {

using TCharProps = std::bitset<CharPropCount>;

// A piece of a paragraph from From up to, but not including, To, in characters. ApplyStyle formats
// each piece by itself, because links and note marks keep some properties of their own.
struct TStretch {
  int32_t From, To;
  bool InHyperlink, InNoteMark;
};

// The properties that differ within the visible text of a paragraph, and its stretches by what brackets them.
TCharProps FindMixedProps(TPar& par, std::vector<TStretch>& stretches) {
  par.Normalize();
  TCharProps mixed;
  // Property items change current as they are passed; seen is the format of the last visible item.
  // Comparing neighbours is enough, since a property that varies at all must change between two of
  // them.
  TCharFormat current = DefaultCharFormat(), seen;
  bool any = false;
  int hyperlinks = 0, noteMarks = 0, tocs = 0;
  int32_t offset = 0;
  // Links inside a table of contents don't count as links, so they take the style's colour and
  // underline like other text.
  const auto state = [&] { return std::pair(hyperlinks > 0 && tocs == 0, noteMarks > 0); };
  stretches.push_back({0, 0, false, false});
  for (const TContentItem& item : par.Content) {
    if (item.IsProp()) {
      current[TCharProp(item.Kind)] = static_cast<int32_t>(item.Value);
      continue;
    }
    if (item.IsField()) {
      const TField* field = TField::FromHandle(item.Value);
      const int step = item.Kind == tkFieldBegin ? 1 : -1;
      if (field && field->IsField(ftHyperlink)) hyperlinks += step;
      if (field && field->IsField(ftToc)) tocs += step;
      if (field && (field->Kind == fkNoteRef || field->Kind == fkNoteMark)) noteMarks += step;
      const auto [inLink, inMark] = state();
      // Fields that change neither state don't cut the stretch. One that ends up empty does no
      // harm, as ApplyStyle skips it.
      if (stretches.back().InHyperlink == inLink && stretches.back().InNoteMark == inMark) continue;
      stretches.back().To = offset;
      stretches.push_back({offset, offset, inLink, inMark});
      continue;
    }
    // Blanks don't count: a bold space between plain words doesn't make bold a mixed property.
    const bool visible =
        item.IsText() ? item.Text.find_first_not_of(u" \u00A0") != std::u16string_view::npos : item.IsTag(tkShape);
    if (visible) {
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

}  // namespace

void TDocEditing::ApplyStyle(TCompoundFragment ranges, int index, bool withFormats) {
  if (index < 0 || index >= Styles.Count()) return;
  // Without a selection the style goes to the whole paragraph at the caret.
  if (ranges.IsCaretOnly()) {
    ranges = TCompoundFragment(GetParRange(Caret.Par));
  } else {
    ranges.Normalize();
  }
  TParFormat parFormat;
  if (withFormats) {
    // own tells what the style has a say in, with the rest Unset; whole is the complete look. Both
    // are needed to decide about mixed properties.
    TCharFormat own, whole;
    Styles[index]->ResolveFormat(&own, nullptr, TStyle::FromUnset);
    Styles[index]->ResolveFormat(&whole, &parFormat, TStyle::ListIndents);
    StateFlags.reset(sfCaretFormatStale);
    for (const TFragment& range : ranges) {
      for (int par = range.Start.Par; par <= range.End.Par; par++) {
        if (IsRowEnd(par)) continue;
        std::vector<TStretch> stretches;
        const TCharProps mixed = FindMixedProps(*Pars[par], stretches);
        const TField* dropCap = Pars[par]->GetDropCap();
        // Text up to the end of a drop cap keeps its format.
        const int32_t first = dropCap ? GetFieldRange(*dropCap).End.Offset : 0;
        for (const TStretch& stretch : stretches) {
          TCharFormat request = whole;
          // What was formatted by hand on a part of the paragraph stays, unless the style has a say in it.
          for (int prop = 0; prop < CharPropCount; prop++) {
            // With one bold word and a style silent about bold, the word stays bold. A paragraph
            // that is bold throughout isn't mixed, and takes the style's weight.
            if (mixed[static_cast<size_t>(prop)] && own[TCharProp(prop)] == Unset) request[TCharProp(prop)] = Unset;
          }
          if (stretch.InHyperlink) request[cpColor] = request[cpUnderline] = Unset;
          if (stretch.InNoteMark) request[cpVertPos] = Unset;
          const int32_t from = std::max(stretch.From, first);
          if (from < stretch.To) FormatParText(par, from, stretch.To, request);
        }
      }
    }
  }
  // Without withFormats this is the only property in the request, so the paragraphs change their
  // style but not their look.
  parFormat.Set(ppStyle, index);
  FormatParagraphs(ranges, parFormat);
}

// --- Changing the styles

void TStyleChange::Changed(int index) {
  // Kept by name, because an index may mean another style once the sheets are exchanged.
  // Dependents are listed too, as they may inherit what changed.
  ChangedStyles.push_back(Styles[index]->StoredName);
  for (const int dependent : Styles.GetDependents(index, true)) ChangedStyles.push_back(Styles[dependent]->StoredName);
}

namespace {

// Exchanges the style sheets. The first time it also brings the paragraphs of the changed styles in line; these changes
// are steps of their own, which go back and forth with it.
class TFormatStyleListOperation : public TSubOperation {
 public:
  TFormatStyleListOperation(TDocEditing& doc, TStyleChange change) : TSubOperation(doc), change_(std::move(change)) {}

  // The first call records the paragraph changes in pars_; later ones only replay them. The old
  // sheet is copied before the exchange, since Reapply compares the two.
  void Redo() override {
    const TStyleList old = Doc.Styles;
    Exchange();
    if (pars_) {
      pars_->Redo();
      return;
    }
    pars_ = Doc.BeginOperation(8);
    Reapply(old);
    Doc.EndOperation();
  }
  void Undo() override {
    // The reverse order of Redo: the paragraphs go back while the sheet they were changed under is
    // still in place. Redo must have run before, or there is no pars_.
    pars_->Undo();
    Exchange();
  }

 private:
  void Exchange() {
    // change_ holds whichever sheet is not in use, so the same swap serves both directions.
    std::swap(Doc.Styles, change_.Styles);
    Doc.StateFlags.set(sfDocMapStale);
  }
  void Reapply(const TStyleList& old) {
    for (int par = 0; par < Doc.Pars.Count(); par++) {
      // An index into the old sheet, while after is one into the new. If neither the style nor an
      // ancestor is found by name, the paragraph falls to style 0.
      const int before = Doc.Pars[par]->Format[ppStyle];
      if (before < 0 || before >= old.Count()) continue;
      // A style that is gone leaves its paragraphs to the nearest one that it was based on.
      int after = Doc.Styles.IndexOfName(old[before]->StoredName);
      for (const int ancestor : old.GetAncestors(before)) {
        if (after >= 0) break;
        after = Doc.Styles.IndexOfName(old[ancestor]->StoredName);
      }
      after = std::max(after, 0);
      const std::vector<std::u16string>& names = change_.ChangedStyles;
      const bool changed = std::find(names.begin(), names.end(), Doc.Styles[after]->StoredName) != names.end();
      // A style that only moved, say from 5 to 4, still needs its paragraphs renumbered; Restyle
      // then sets nothing but the index.
      if (!changed && after == before) continue;
      Restyle(par, *old[before], after, changed);
    }
  }
  // Only what the style says differently now: formatting by hand stays.
  void Restyle(int par, const TStyle& old, int index, bool changed) {
    TParFormat parRequest;
    if (changed) {
      TCharFormat charBefore, charRequest;
      TParFormat parBefore;
      old.ResolveFormat(&charBefore, &parBefore, TStyle::ListIndents);
      Doc.Styles[index]->ResolveFormat(&charRequest, &parRequest, TStyle::ListIndents);
      // If the style goes from size 20 to 24 and stays plain, only the size is left in the
      // request, and a word made bold by hand remains bold. The size is set on the whole
      // paragraph.
      UnsetEqualCharProps(charRequest, charBefore);
      UnsetEqualParProps(parRequest, parBefore);
      if (!charRequest.IsClear()) Doc.FormatParText(par, 0, Doc.GetParLength(par), charRequest);
    }
    parRequest.Set(ppStyle, index);
    Doc.FormatParagraphs(TCompoundFragment(Doc.GetParRange(par)), parRequest);
  }

  TStyleChange change_;
  std::unique_ptr<TOperation> pars_;
};

}  // namespace

void TDocEditing::ModifyStyles(TStyleChange change) {
  // Read before change is moved away.
  const int apply = change.ApplyStyle;
  // Without changed names and with the same number of styles there is nothing to commit, but the
  // style may still be applied.
  if (!change.ChangedStyles.empty() || change.Styles.Count() != Styles.Count()) {
    Commit(std::make_unique<TFormatStyleListOperation>(*this, std::move(change)));
  }
  if (apply >= 0) ApplyStyle(Selection, apply, true);
  GetPostActions().Selection = Selection;
  GetPostActions().Caret = Caret;
}

// The style takes over the look of the text at the caret.
void TDocEditing::UpdateStyleFromCaret(int index) {
  // A negative index stands for the style of the caret's paragraph.
  if (index < 0) index = Pars[Caret.Par]->Format[ppStyle];
  if (index < 0 || index >= Styles.Count()) return;
  TStyleChange change(Styles);
  TStyle& style = *change.Styles[index];
  TCharFormat charBase = DefaultCharFormat();
  TParFormat parBase = DefaultParFormat();
  // What the style would look like without settings of its own: its base style resolved, or else
  // the defaults.
  if (style.BasedOn >= 0) change.Styles[style.BasedOn]->ResolveFormat(&charBase, &parBase, TStyle::ListIndents);
  style.CharFormat = CaretCharFormat;
  style.ParFormat = CaretParFormat;
  // Only the differences are stored, so the style goes on following its base. If both have size 24
  // and the caret's text is also bold, just bold is kept.
  UnsetEqualCharProps(style.CharFormat, charBase);
  UnsetEqualParProps(style.ParFormat, parBase);
  // A heading's level comes from its id, whatever the caret's paragraph had: siHeading1 + 2 gives
  // 2.
  if (style.IsHeading()) style.ParFormat.Set(ppOutlineLevel, style.Id - siHeading1);
  style.ParFormat.Set(ppStyle, index);
  // Language, table membership and collapsing belong to the particular text, and would otherwise
  // spread to every paragraph of the style.
  style.CharFormat[cpLanguage] = Unset;
  style.ParFormat.Set(ppInTable, Unset);
  style.ParFormat.Set(ppCollapsed, Unset);
  // Needed before ModifyStyles, which would commit nothing without it, as the number of styles is
  // the same.
  change.Changed(index);
  ModifyStyles(std::move(change));
}

void TDocEditing::EnsureBuiltinStyle(int id) {
  // Nothing happens if the style is there already, so repeated calls add no further step.
  if (Styles.IndexOfId(id) >= 0 || !StyleManager) return;
  const int source = StyleManager->DefaultSheet.IndexOfId(id);
  if (source < 0) return;
  TStyleChange change(Styles);
  TImportStylesInfo info(StyleManager->DefaultSheet);
  info.Requested = {source};
  if (change.Styles.ImportStyles(info)) ModifyStyles(std::move(change));
}
