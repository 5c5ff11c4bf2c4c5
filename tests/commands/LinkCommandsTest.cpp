// The commands on bookmarks and hyperlinks.
#include "commands/clipboard/ClipboardManager.h"
#include "document/model/FieldCodes.h"
#include "tests/commands/CommandWindow.h"
#include "ui/EditCommandIds.h"

TEST_F(CommandTest, ALinkToABookmarkIsMadeFollowedChangedAndDeleted) {
  TDocBuilder(Doc).Par(u"Voir plus bas.").Par(u"Le but");
  Open();
  // Accepts the name that the command proposes. The link below goes to Le_but and is followed
  // successfully, so the proposal made from "Le but" must have the underscore.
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
  // Open goes to the bookmark in paragraph 1, and back and forward alternate between the two
  // places. The last step leads back into the link, where cmEditLink needs the caret.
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
  // The address of a link within the document is "#" and the bookmark's name. Once the text shows
  // it, the command has nothing left to do and is disabled.
  ExecuteCommand(cmLinkToAddress);
  EXPECT_EQ(text(), u"Voir #Le_but bas.");
  Doc.SetCaretAt(0, 6);
  EXPECT_FALSE(IsCommandEnabled(cmLinkToAddress));
  // Deleting takes the text of the link and one of the two spaces around it, which gives "Voir
  // bas."; cmLinkToText below removes the link alone.
  ExecuteCommand(cmDeleteLink);
  EXPECT_EQ(text(), u"Voir bas.");
  Doc.Undo();
  Doc.SetCaretAt(0, 6, INT32_MAX, cfClearSelection);
  ExecuteCommand(cmLinkToText);
  EXPECT_FALSE(IsCommandEnabled(cmOpenLink));
}

TEST_F(CommandTest, ACopiedLinkIsItsAddressForThoseWhoTakeOnlyText) {
  TDocBuilder(Doc).Par(u"Voir ici.");
  Open();
  Doc.Select(0, 5, 0, 8);
  Doc.Do.InsertHyperlink(BuildHyperlinkField({.Target = u"https://exemple.test/a", .Anchor = u"b"}), {});
  Doc.SetCaretAt(0, 6, INT32_MAX, cfClearSelection);
  ASSERT_TRUE(ExecuteCommand(cmCopyLink));
  EXPECT_EQ(GetClipboardManager().Read(clText).value().Text, u"https://exemple.test/a#b");
  EXPECT_NE(GetClipboardManager().Read(clRtf).value().Data.find("ici"), std::string::npos);
}

TEST_F(CommandTest, AFloatingPictureGetsALinkAndLosesIt) {
  TDocBuilder builder(Doc);
  TShape* shape = builder.FloatingShape(1000, 1000, wkSquare, {0, 0, 1000, 1000});
  builder.Par(u"texte");
  Open();
  CommandHost.EditHyperlink = [](TDoc&, std::string_view, THyperlink& link, std::optional<std::u16string>& text) {
    EXPECT_FALSE(text);
    return link.Target += u"a", true;
  };
  Doc.SelectedShapes.Add(shape);
  EXPECT_FALSE(IsCommandEnabled(cmOpenLink));
  // A reference to the code of the anchor's field, not a copy, so the loop sees what each command
  // has made of it.
  const std::u16string& code = shape->AnchorField->Code;
  // The dialog appends "a" to the target it is given. Inserting therefore makes "a" and editing
  // "aa", which shows that the existing target was passed in. The shape has to stay selected, as
  // the next command works on it.
  for (const auto& [id, link] :
       {std::pair(cmInsertLink, u"HYPERLINK \"a\""), {cmEditLink, u"HYPERLINK \"aa\""}, {cmLinkToText, u""}}) {
    ASSERT_TRUE(ExecuteCommand(id));
    EXPECT_EQ(code, link);
    EXPECT_TRUE(Doc.SelectedShapes.Contains(shape));
  }
  EXPECT_EQ(Doc.GetText(MakeParFragment(0, 0, 5)), u"texte");
  Doc.Undo();
  EXPECT_EQ(code, u"HYPERLINK \"aa\"");
}
