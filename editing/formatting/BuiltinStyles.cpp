// The styles that headers, notes and headings need come into a document when they are first used: from the user's
// template, or else from the program's own sheet.
#include <algorithm>

#include "document/model/ParKinds.h"
#include "document/view/SelectionQueries.h"
#include "editing/ActionKinds.h"
#include "editing/Actions.h"
#include "editing/DocEditing.h"
#include "editing/formatting/ForeignStyles.h"
#include "editing/formatting/HeadingNumbers.h"
#include "editing/formatting/StyleLook.h"
#include "foundation/managers/Tabs.h"

namespace {

// False when the sheet has no such style.
bool ImportBuiltinStyle(TDocEditing& doc, TStyleList sheet, int id, int32_t tabs = Unset) {
  // The sheet is passed by value, and the index found here is still used after WithoutLists, which
  // must therefore leave each style in its place.
  const int index = sheet.IndexOfId(id);
  if (index < 0) return false;
  sheet = WithoutLists(std::move(sheet));
  if (tabs != Unset) sheet[index]->ParFormat.Set(ppTabs, tabs);
  // The import goes into a separate change, so a failed one returns before ModifyStyles and leaves
  // the document's styles as they were.
  TStyleChange change(doc.Styles);
  TImportStylesInfo info(sheet);
  info.Requested = {index};
  if (!change.Styles.ImportStyles(info)) return false;
  doc.ModifyStyles(std::move(change));
  return true;
}

// "Annexe 3" for "Annexe 1": styles of the user's that are named after their levels.
int FindSisterStyle(const TStyleList& styles, const TStyle& style, int from, int to) {
  std::u16string name = style.StoredName;
  // Levels count from 0 and names from 1. Going from level 0 to 2, "Annexe 1" must end in '1' and
  // becomes "Annexe 3".
  if (name.empty() || name.back() != u'1' + from) return -1;
  name.back() = static_cast<char16_t>(u'1' + to);
  const int sister = styles.IndexOfName(name);
  // A matching name is not enough: the sister must itself have the wanted level, or -1 tells the
  // caller to look no further.
  return sister >= 0 && GetOutlineLevel(*styles[sister]) == to ? sister : -1;
}

}  // namespace

void TDocEditing::EnsureBuiltinStyle(int id) {
  if (Styles.IndexOfId(id) >= 0 || ImportBuiltinStyle(*this, LoadTemplateStyles(), id)) return;
  if (StyleManager) ImportBuiltinStyle(*this, StyleManager->DefaultSheet, id);
}

void TDocEditing::EnsureHeaderFooterStyles() {
  for (const int id : {siHeader, siFooter}) {
    if (Styles.IndexOfId(id) >= 0 || ImportBuiltinStyle(*this, LoadTemplateStyles(), id) || !StyleManager) continue;
    // Only the program's own sheet gets computed tabs; a template's styles keep theirs. With a
    // text width of 9000 the stops stand at 4500 and 9000.
    const int32_t width = Sections[0]->PageSetup.TextWidth();
    TTabTable tabs;
    tabs.AddStop(width / 2, tkCenter);
    tabs.AddStop(width, tkRight);
    ImportBuiltinStyle(*this, StyleManager->DefaultSheet, id, TabManager->AddTable(tabs));
  }
}

// Only the first paragraph's style and level are read, so all paragraphs from first to last must
// share both.
void TDocEditing::SetOutlineLevel(int first, int last, int level) {
  const TFragment range{{first, 0}, GetParEndPos(last)};
  const int before = Pars[first]->Format[ppOutlineLevel];
  const TStyle* style = Pars[first]->GetStyle();
  int next = -1;
  if (style && level == BodyText) {
    // A style that is already body text stays: next remains -1, and only the paragraphs' own level
    // changes.
    if (GetOutlineLevel(*style) != BodyText) next = Styles.IndexOfId(siNormal);
  } else if (style && style->IsHeading()) {
    EnsureBuiltinStyle(siHeading1 + level);
    next = Styles.IndexOfId(siHeading1 + level);
  } else if (style && before != BodyText) {
    next = FindSisterStyle(Styles, *style, before, level);
  }
  ApplyStyle(range, next);
  KeepHeadingNumbers(*this, range, level, [&] { FormatParagraphs(range, TParFormat{{ppOutlineLevel, level}}); });
}

// Paragraphs of one style and level change as one.
void TDocActions::SetOutlineLevel(int level) {
  const auto key = [&](int par) {
    return std::pair(doc_.Pars[par]->Format[ppOutlineLevel], doc_.Pars[par]->Format[ppStyle]);
  };
  Run(daFormatParagraphs, [&] {
    const TCompoundFragment ranges = NewSelectionFragment(doc_);
    const TCompoundFragment selection = std::exchange(doc_.Selection, {});  // each step would copy it
    for (const TFragment& range : ranges) {
      for (int first = range.Start.Par, last; first <= range.End.Par; first = last + 1) {
        // The end of a run is found before anything changes in it. Keys A A B A give the runs 0-1,
        // 2 and 3.
        for (last = first; last < range.End.Par && key(last + 1) == key(first);) last++;
        if (key(first).first != level) doc_.SetOutlineLevel(first, last, level);
      }
    }
    doc_.Selection = selection;
  });
}
