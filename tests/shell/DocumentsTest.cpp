#include "tests/shell/ShellTest.h"

TEST_F(ShellTest, NewDocumentTakesTyping) {
  TDoc* doc = Documents.NewDocument();
  ASSERT_TRUE(doc);
  App->ProcessMessages();
  EXPECT_EQ(ActiveDocument(), doc);
  User.Type(u"forêt");
  App->ProcessMessages();
  EXPECT_EQ(TextOf(*doc), u"forêt ");
  EXPECT_NE(doc->DumpPages().find("forêt"), std::string::npos);
}
