/*
 * Shows a page's text with links and decides what a link does: ids below the number of groups fold
 * a group, others go to OnFollow. ShowText notes the document and its edit count, and GetDocument
 * compares both before a link is followed or previewed. The functions at the end write the marked
 * text that ShowText takes.
 */
#include "ui/board/BoardText.h"

#include "commands/CommandTable.h"
#include "foundation/core/Host.h"
#include "foundation/text/Encoding.h"
#include "platform/Look.h"
#include "ui/ViewCommandIds.h"
#include "ui/board/InstallBoard.h"
#include "ui/framework/viewers/Markup.h"

namespace {
uint8_t* groupsOfMenu = nullptr;  // of the text whose menu was opened last
}  // namespace

// The bits belong to the caller and must outlive the text; a byte has room for 8 groups.
TBoardText::TBoardText(TBoardPage* page, uint8_t& groups, int groupCount)
    : THyperBox(page), groups_(groups), groupCount_(groupCount) {
  StyleFlags &= ~csSkipTab;
  SetTabStop(true);
  Framed = false;
  SetParent(page);
  TopMargin = LookPixels(2);
  OnLinkClick = [this](const THyperBoxHLink& link, POINT, bool) { Follow(link.Id, link.Id2); };
  OnHotChange = [this](TComponent*) {
    if (TDoc* active = CommandHost.ActiveDocument()) active->CancelPreview();
    const THyperBoxHLink* link = GetHotLink();
    TDoc* doc = GetDocument();
    if (doc && link && WantsHoverPreviews()) Fire(OnPreview, *doc, link->Id, link->Id2);
  };
}

void TBoardText::ShowText(TDoc& doc, const std::string& text) {
  // Noted even when the text turns out to be the same, or its links would stay dead after an edit
  // that changes nothing in it.
  editCount_ = doc.EditCount;
  const bool sameDocument = serial_ == doc.Serial;
  if (sameDocument && text == text_) return;
  for (TDoc* open : CommandHost.Documents()) {
    if (open->Serial == serial_) topLines_[*open] = GetTopLine();
  }
  serial_ = doc.Serial;
  SetCaption(text_ = text);
  SetTopLine(topLines_[doc]);
}

TDoc* TBoardText::GetDocument() const {
  TDoc* doc = CommandHost.ActiveDocument();
  return doc && doc->Serial == serial_ && doc->EditCount == editCount_ ? doc : nullptr;
}

void TBoardText::Follow(int id, int id2) {
  TDoc* doc = GetDocument();
  if (!doc) return;
  doc->CancelPreview();
  if (id < groupCount_) {
    // Flips one bit: group 2 has the value 4, so 5 becomes 1 and that group closes.
    groups_ ^= static_cast<uint8_t>(1 << id);
  } else {
    OnFollow(*doc, id, id2);
    FocusDocument();
  }
  Host().RequestUIUpdate();
}

TPopupMenu* TBoardText::GetPopupMenu() {
  groupsOfMenu = &groups_;
  if (!GetContextMenu()) SetPopupMenu(NewCommandMenu(this, "HYPERBOX"));
  return GetContextMenu();
}

void AddBoardTextCommands() {
  static const TCommand commands[] = {
      {{cmExpandAllGroups, cmCollapseAllGroups},
       NeedsDocument,
       [](const TCommandCall& call) {
         if (groupsOfMenu) *groupsOfMenu = call.Id == cmExpandAllGroups ? 0xFF : 0;
       }},
  };
  AddCommands(commands);
}

// --- Writing

std::string Plain(std::u16string_view text) { return WideToUtf8(WithoutMarkup(text)); }
std::string Bold(std::string_view text) { return char{hmBold} + std::string(text) + char{hmBold}; }
std::string Gray(std::string_view text) { return char{hmGray} + std::string(text) + char{hmGray}; }

std::string GroupHeading(int group, std::string_view title, bool open) {
  // The link covers the sign alone, not the title.
  return MakeLinkText(group, std::string(1, open ? hmExpanded : hmCollapsed)) +
         Bold(std::string(title) + (open ? "\u00A0:" : "")) + '\r';
}

std::string CheckBoxLink(int id, bool checked, std::string_view text) {
  return MakeLinkText(id, std::string(1, checked ? hmChecked : hmUnchecked)) + std::string(text);
}

std::string Fill(std::string_view pattern, std::initializer_list<std::string> texts) {
  std::string result;
  // "%d of %s" with 3 and 7 gives "3 of 7". Inserted texts aren't searched, so a percent sign in
  // them stays. The pattern needs a marker for each text, and any other percent sign before the
  // last marker would be taken for one.
  for (const std::string& text : texts) {
    const size_t place = pattern.find('%');
    result.append(pattern.substr(0, place)).append(text);
    pattern.remove_prefix(place + 2);
  }
  return result.append(pattern);
}
