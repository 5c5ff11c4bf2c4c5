// The options of the document bar, and the commands for the documents that are selected on it. Those that also exist
// for one document or for all are with these.
#include <algorithm>

#include "commands/CommandTable.h"
#include "commands/CommandTables.h"
#include "document/model/FieldCodes.h"
#include "document/model/FieldTypes.h"
#include "document/view/SelectionQueries.h"
#include "document/view/StatisticsReport.h"
#include "editing/Actions.h"
#include "editing/pages/SectionHeaders.h"
#include "foundation/files/Files.h"
#include "foundation/settings/FullScreen.h"
#include "foundation/settings/ViewOptions.h"
#include "shell/ShellCommands.h"
#include "shell/docbar/DocBar.h"
#include "shell/documents/DocDispatcher.h"
#include "shell/window/MainForm.h"
#include "ui/CommandIds.h"

namespace {

// --- The bar

TDisabledReason CanShowBar(const TCommandCall& call) {
  if (!call.Target) return drNoDocument;
  if (ViewOptions.Flags & voHideDocBarForOne && DocDispatcher().Docs.Count() < 2) return drOneDocument;
  return HiddenByFullScreen(feDocBar) && ViewOptions.DocBarPlace != dpToolbars ? drFullScreen : Enabled;
}

TDisabledReason CanSetUpBar(const TCommandCall& call) {
  if (const TDisabledReason reason = CanShowBar(call); reason != Enabled) return reason;
  const bool level = ViewOptions.DocBarPlace == dpTop || ViewOptions.DocBarPlace == dpBottom;
  const bool side = ViewOptions.DocBarPlace >= dpLeft, turned = side && !(ViewOptions.Flags & voLevelDocButtons);
  const bool applies = call.Id == cmVerticalDocButtons ? side
                       : call.Id == cmCenterDocButtons ? ViewOptions.DocBarRows == 1 && (level || turned)
                       : call.Id == cmWideDocBar       ? level
                                                       : true;
  return ViewOptions.DocBarShown && applies ? Enabled : drOtherDocBar;
}

TViewFlag FlagOf(int id) {
  constexpr TViewFlag flags[] = {voFileExtensions, voSortDocBar, voLevelDocButtons, voCenterDocButtons, voWideDocBar};
  return flags[id - cmDocBarExtensions];
}

void SetUpBar(const TCommandCall& call) {
  if (call.Id == cmDocBar) {
    ViewOptions.DocBarShown = !ViewOptions.DocBarShown;
  } else if (call.Id < cmDocBarExtensions) {
    ViewOptions.DocBarPlace = static_cast<uint8_t>(call.Id - cmDocBarInToolbars);
  } else {
    ViewOptions.Flags ^= FlagOf(call.Id);
  }
  MainForm().UpdateUI();
}

TCheckState IsBarSo(const TCommandCall& call) {
  const bool on = call.Id == cmDocBar ? ViewOptions.DocBarShown
                  : call.Id < cmDocBarExtensions
                      ? ViewOptions.DocBarPlace == call.Id - cmDocBarInToolbars
                      : bool(ViewOptions.Flags & FlagOf(call.Id)) != (call.Id == cmVerticalDocButtons);
  return on ? csOn : csOff;
}

// --- The selected documents

TDisabledReason HasSeveralDocuments(const TCommandCall&) {
  return DocDispatcher().Docs.Count() > 1 ? Enabled : drOneDocument;
}

void CloseSelected(const TCommandCall&) {
  const TList<TDoc*>& selected = DocDispatcher().Selected;
  CloseDocuments({selected.begin(), selected.end()});
}

// Links from one of them to a place in another stay within the whole.
void MakeLinksInternal(TDoc& whole, const TList<TDoc*>& parts) {
  for (TField* field : whole.CollectFields(GetTextAndNotesRange(whole), fkField)) {
    if (!field->IsField(ftHyperlink)) continue;
    THyperlink link = ParseHyperlinkField(field->Code);
    if (link.Target.starts_with(u"file://")) link.Target.erase(0, std::u16string_view(u"file://").size());
    if (link.Anchor.empty() || link.Target.empty()) continue;
    const std::u16string folder(link.Target.starts_with(u'/') ? u"" : ExtractFilePath(parts[0]->FileName));
    if (!parts.Contains(DocDispatcher().Find(folder + link.Target))) continue;
    link.Target.clear();
    whole.Do.EditField(*field, BuildHyperlinkField(link));
  }
}

bool HaveSameHeaders(TDoc& doc, const TSection& section, TDoc& other, const TSection& otherSection) {
  const auto shown = GetShownHeaders(doc)[&section], otherShown = GetShownHeaders(other)[&otherSection];
  return std::ranges::equal(shown, otherShown, [&](const TField* a, const TField* b) {
    return GetHeaderLook(doc, a) == GetHeaderLook(other, b);
  });
}

// When the pages differ, the text of the part can't go on where the whole ends.
bool HasOtherPages(TDoc& whole, TDoc& part) {
  const auto shape = [](TDoc& doc, const TSection& section) {
    const TPageSetup& setup = doc.GetPageSetupSection(section)->PageSetup;
    return std::tuple(setup.Width, setup.Height, setup.Left, setup.Right, setup.Top, setup.Bottom,
                      section.Format.ColumnCount);
  };
  const TSection &before = *whole.Sections.back(), &first = *part.Sections[0];
  return part.Sections.size() > 1 || shape(whole, before) != shape(part, first) ||
         !HaveSameHeaders(whole, before, part, first);
}

// What was pasted has left an empty paragraph behind it, which only a table needs.
void BeginSectionAtEnd(TDoc& whole) {
  const int last = whole.GetStoryEnd(stMainText);
  const bool behindTable = last == 0 || whole.IsInTable(last - 1);
  if (behindTable)
    whole.SetCaretAt(last, 0);
  else
    whole.SetCaretAt(last - 1, whole.GetParLength(last - 1) - 1);
  whole.Do.InsertSectionBreak(sbNextPage);
  if (!behindTable) whole.Do.DeleteText(whole.GetParRange(last));
}

void CombineDocuments(const TCommandCall&) {
  const TList<TDoc*> parts = DocDispatcher().Selected;
  TDoc* whole = DocDispatcher().NewDocument();
  if (!whole) return;
  for (TDoc* part : parts) {
    TPasteData text = TPasteData::FromRtf(part->WriteRanges(part->GetMainTextRange()));
    text.PartialWords = true;
    text.OwnPages = part != parts[0] && HasOtherPages(*whole, *part);
    if (text.OwnPages) BeginSectionAtEnd(*whole);
    whole->Paste(text);
  }
  MakeLinksInternal(*whole, parts);
  whole->ClearUndo();
  whole->SavedStep = TDoc::NoStep;
  whole->SetModified(true);
}

void ShowStatistics(const TCommandCall&) {
  const TList<TDoc*>& selected = DocDispatcher().Selected;
  const TStatisticsReport report = DescribeStatistics(std::vector<TDocView*>(selected.begin(), selected.end()));
  PlayEventSound(esStatistics);
  NextBox.Caption = report.Caption;
  ShowInfo(report.Text);
}

}  // namespace

TDisabledReason NeedsSelectedDocuments(const TCommandCall&) {
  return DocDispatcher().Selected.IsEmpty() ? drNoDocumentsSelected : Enabled;
}

void AddDocBarCommands() {
  static const TCommand commands[] = {
      {{cmDocBar}, CanShowBar, SetUpBar, IsBarSo},
      {Numbers(cmDocBarInToolbars, cmDocBarInToolbars + int{dpRight}), CanSetUpBar, SetUpBar, IsBarSo},
      {Numbers(cmDocBarExtensions, cmWideDocBar), CanSetUpBar, SetUpBar, IsBarSo},
      {{cmSelectAllDocuments},
       HasSeveralDocuments,
       [](const TCommandCall&) { DocDispatcher().Select(DocDispatcher().Docs); }},
      {{cmDeselectDocuments}, NeedsSelectedDocuments, [](const TCommandCall&) { DocDispatcher().Select({}); }},
      {{cmCombineSelected}, NeedsSelectedDocuments, CombineDocuments},
      {{cmSelectedStatistics}, NeedsSelectedDocuments, ShowStatistics},
      {{cmCloseSelected}, NeedsSelectedDocuments, CloseSelected},
  };
  AddCommands(commands);
}
