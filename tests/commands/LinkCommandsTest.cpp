// The commands on bookmarks and hyperlinks.
#include "document/model/FieldCodes.h"
#include "tests/commands/CommandWindow.h"
#include "ui/CommandIds.h"

TEST_F(CommandTest, ALinkToABookmarkIsMadeFollowedChangedAndDeleted) {
  TDocBuilder(Doc).Par(u"Voir plus bas.").Par(u"Le but");
  Open();
  CommandHost.AskBookmarkName = [](TDoc&, std::u16string&) { return true; };
  std::u16string typed = u"plus";
  CommandHost.EditHyperlink = [&](TDoc&, std::string_view, THyperlink& link, std::optional<std::u16string>& text) {
    return link.Anchor = u"Le_but", text = typed, true;
  };
  const auto text = [&] { return Doc.GetText(MakeParFragment(0, 0, Doc.GetParLength(0) - 1)); };
  Doc.SetCaretAt(1, 0);
  ASSERT_TRUE(ExecuteCommand(cmNewBookmark));
  Doc.Select(0, 5, 0, 9);
  ASSERT_TRUE(ExecuteCommand(cmInsertLink));

  Doc.SetCaretAt(0, 6, INT32_MAX, cfClearSelection);
  for (const auto& [id, par] : {std::pair(cmOpenLink, 1), {cmLinkBack, 0}, {cmLinkForward, 1}, {cmLinkBack, 0}}) {
    ASSERT_TRUE(ExecuteCommand(id));
    EXPECT_EQ(Doc.Caret.Par, par) << id;
  }
  ExecuteCommand(cmCloseLinkHistory);
  EXPECT_FALSE(IsCommandEnabled(cmLinkForward));

  typed = u"tout en";
  ASSERT_TRUE(ExecuteCommand(cmEditLink));
  EXPECT_EQ(text(), u"Voir tout en bas.");
  Doc.SetCaretAt(0, 6);
  ExecuteCommand(cmSelectLink);
  EXPECT_TRUE(Doc.Selection == MakeParFragment(0, 5, 12));
  ExecuteCommand(cmLinkToAddress);
  EXPECT_EQ(text(), u"Voir #Le_but bas.");
  Doc.SetCaretAt(0, 6);
  EXPECT_FALSE(IsCommandEnabled(cmLinkToAddress));
  ExecuteCommand(cmDeleteLink);
  EXPECT_EQ(text(), u"Voir  bas.");
  Doc.Undo();
  Doc.SetCaretAt(0, 6, INT32_MAX, cfClearSelection);
  ExecuteCommand(cmLinkToText);
  EXPECT_FALSE(IsCommandEnabled(cmOpenLink));
}
