// The styles that headers, notes and headings need come into a document when they are first used: from the user's
// template, or else from the program's own sheet.
#include <algorithm>

#include "document/model/ParKinds.h"
#include "document/view/SelectionQueries.h"
#include "editing/ActionKinds.h"
#include "editing/Actions.h"
#include "editing/DocEditing.h"
#include "editing/formatting/ForeignStyles.h"
#include "editing/formatting/ListItems.h"
#include "editing/formatting/StyleLook.h"
#include "foundation/managers/Tabs.h"

namespace {

// False when the sheet has no such style.
bool ImportBuiltinStyle(TDocEditing& doc, TStyleList sheet, int id, int32_t tabs = Unset) {
  const int index = sheet.IndexOfId(id);
  if (index < 0) return false;
  sheet = WithoutLists(std::move(sheet));
  if (tabs != Unset) sheet[index]->ParFormat.Set(ppTabs, tabs);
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
  if (name.empty() || name.back() != u'1' + from) return -1;
  name.back() = static_cast<char16_t>(u'1' + to);
  const int sister = styles.IndexOfName(name);
  return sister >= 0 && GetOutlineLevel(*styles[sister]) == to ? sister : -1;
}

// How the list of a heading numbers those of another level: as it does the others there. Else by that level, where its
// levels are those of headings; a list of one level counts on. Among others without any it has no number.
TParFormat FindNumberOfLevel(const TDocEditing& doc, int heading, int level) {
  const TParFormat& own = doc.Pars[heading]->Format;
  const TAutoList* list = doc.Pars[heading]->GetList();
  if (!list) return {};
  TParFormat number;
  bool hasOthers = false, haveNumbers = false;
  for (int par = 0; par <= doc.GetStoryEnd(stMainText); par++) {
    const TParFormat& other = doc.Pars[par]->Format;
    if (other[ppOutlineLevel] != level) continue;
    hasOthers = true;
    haveNumbers |= doc.Pars[par]->GetList() && ShowsNumbers(other);
    if (other[ppList] != own[ppList]) continue;
    for (const TParProp prop : {ppList, ppListLevel, ppFirstIndent, ppLeftIndent, ppTabs})
      number.Set(prop, other[prop]);
    return number;
  }
  if (hasOthers == haveNumbers && (list->SingleLevel || own[ppListLevel] == own[ppOutlineLevel]))
    number = {{ppList, own[ppList]}, {ppListLevel, list->SingleLevel ? 0 : level}};
  return number;
}

// The text below a heading that counts in its list, on deeper levels.
std::vector<int> FindItemsBelow(const TDocModel& doc, int heading) {
  const TPar& above = *doc.Pars[heading];
  std::vector<int> items;
  const int last = above.GetList() && IsHeading(above) ? doc.GetStoryEnd(doc.GetStory(heading)) : heading;
  for (int par = heading + 1; par <= last && !IsHeading(*doc.Pars[par]); par++) {
    const TPar& item = *doc.Pars[par];
    if (item.GetList() == above.GetList() && LevelOf(item) > LevelOf(above)) items.push_back(par);
  }
  return items;
}

void ShiftItems(TDocEditing& doc, const std::vector<int>& items, int levels) {
  if (items.empty() || levels == 0) return;
  const TAutoList& list = *doc.Pars[items.front()]->GetList();
  const TLevelIndents indents = AgreedIndents(doc, list, doc.GetDocumentRange());
  for (const int par : items) {
    const int level = std::clamp(LevelOf(*doc.Pars[par]) + levels, 0, TAutoList::LevelCount - 1);
    const int style = StyleHasList(*doc.Pars[par]) ? doc.Styles.IndexOfListLevel(list.Handle(), level) : -1;
    if (style >= 0 && GetOutlineLevel(*doc.Styles[style]) == BodyText)
      doc.ApplyStyle(doc.GetParRange(par), style);
    else
      PutIntoList(doc, par, list, level, indents);
  }
}

}  // namespace

void TDocEditing::EnsureBuiltinStyle(int id) {
  if (Styles.IndexOfId(id) >= 0 || ImportBuiltinStyle(*this, LoadTemplateStyles(), id)) return;
  if (StyleManager) ImportBuiltinStyle(*this, StyleManager->DefaultSheet, id);
}

void TDocEditing::EnsureHeaderFooterStyles() {
  for (const int id : {siHeader, siFooter}) {
    if (Styles.IndexOfId(id) >= 0 || ImportBuiltinStyle(*this, LoadTemplateStyles(), id) || !StyleManager) continue;
    const int32_t width = Sections[0]->PageSetup.TextWidth();
    TTabTable tabs;
    tabs.AddStop(width / 2, tkCenter);
    tabs.AddStop(width, tkRight);
    ImportBuiltinStyle(*this, StyleManager->DefaultSheet, id, TabManager->AddTable(tabs));
  }
}

void TDocEditing::SetOutlineLevel(int first, int last, int level) {
  const TFragment range{{first, 0}, GetParEndPos(last)};
  const int before = Pars[first]->Format[ppOutlineLevel];
  const TStyle* style = Pars[first]->GetStyle();
  const bool numberedByStyle = style && style->HasList();
  int next = -1;
  if (style && level == BodyText) {
    if (GetOutlineLevel(*style) != BodyText) next = Styles.IndexOfId(siNormal);
  } else if (style && style->IsHeading()) {
    EnsureBuiltinStyle(siHeading1 + level);
    next = Styles.IndexOfId(siHeading1 + level);
  } else if (style && before != BodyText) {
    next = FindSisterStyle(Styles, *style, before, level);
  }
  const TAutoList* const list = Pars[last]->GetList();
  const int levelInList = LevelOf(*Pars[last]);
  const std::vector<int> below = FindItemsBelow(*this, last);
  std::vector<TParFormat> numbers;  // of headings that were numbered by hand
  for (int par = first; par <= last && level != BodyText && !numberedByStyle; par++)
    numbers.push_back(FindNumberOfLevel(*this, par, level));
  ApplyStyle(range, next);
  FormatParagraphs(range, TParFormat{{ppOutlineLevel, level}});
  for (size_t i = 0; i < numbers.size(); i++) {
    const int par = first + static_cast<int>(i);
    if (!Pars[par]->GetList() && !numbers[i].IsClear()) FormatParagraphs(GetParRange(par), numbers[i]);
  }
  if (level != BodyText && Pars[last]->GetList() == list) ShiftItems(*this, below, LevelOf(*Pars[last]) - levelInList);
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
        for (last = first; last < range.End.Par && key(last + 1) == key(first);) last++;
        if (key(first).first != level) doc_.SetOutlineLevel(first, last, level);
      }
    }
    doc_.Selection = selection;
  });
}
