#include "tests/commands/CommandWindow.h"

// "|" ends a paragraph; what stands between "[" and "]" is selected, or the caret is at "^".
TEST_F(CommandTest, ParagraphsAndLettersChangeAsTheirCommandsSay) {
  struct {
    int Command;
    const char16_t *Before, *After;
  } const cases[] = {
      {3920, u"[un|deux||trois|quatre]", u"un deux||trois quatre"},
      {3930, u"[pomme|éclair|Abricot|zeste]|a", u"Abricot|éclair|pomme|zeste|a"},
      {3931, u"[pomme|éclair|Abricot]|a", u"pomme|éclair|Abricot|a"},
      {3935, u"un|deux|tr^ois|quatre", u"un|trois|deux|quatre"},
      {3936, u"un|d[eux|tr]ois|quatre|cinq", u"un|quatre|deux|trois|cinq"},
      {3935, u"u^n|deux", u"un|deux"},
      {3936, u"un|deu^x", u"un|deux"},
      {3980, u"la forêt d'É^mile", u"la forêt D'ÉMILE"},
      {4000, u"[LA FORÊT] D'ÉMILE", u"la forêt D'ÉMILE"},
      {4020, u"[La Forêt]", u"lA fORÊT"},
      {4025, u"[LE VENT. la SNCF roule.]", u"Le vent. La SNCF roule."},
      {4030, u"[le vent se lève]", u"Le Vent Se Lève"},
      {3280, u"un|de^ux|trois", u"un|trois"},
      {3300, u"un deux tr^ois", u"ois"},
      {3320, u"un deux tr^ois|fin", u"un deux tr|fin"},
      {3240, u"un deux ^trois", u"un trois"},
      {3260, u"un ^deux trois", u"un trois"},
      {3220, u"un|^deux", u"undeux"},
      {3200, u"un^|deux", u"undeux"},
      {3200, u"un deux^", u"un deux"},
      {3220, u"^un deux", u"un deux"},
      {3745, u"un [deux] trois", u"un deux trois"},
  };
  Doc.InitNewDocument();
  Open();
  for (const auto& item : cases) {
    Doc.SelectStory();
    Doc.Do.DeleteText(Doc.Selection);
    TDocPos from{-1, 0}, to;
    for (const char16_t* c = item.Before; *c; c++) {
      if (*c == u'[') from = Doc.Caret;
      if (*c == u'|') Doc.Do.TypeText(u"\r");
      if (*c == u']' || *c == u'^') to = Doc.Caret;
      if (std::u16string_view(u"[]^|").find(*c) == std::u16string_view::npos) Doc.Do.TypeText({c, 1});
    }
    Doc.SetCaretAt(to.Par, to.Offset);
    if (from.Par >= 0) Doc.Select(TFragment{from, to});
    ExecuteCommand(item.Command);
    std::u16string text;
    for (int par = 0; par <= Doc.GetStoryEnd(stMainText); par++) text += (par ? u"|" : u"") + Text(par);
    EXPECT_EQ(text, item.After) << item.Command;
  }
}

TEST_F(CommandTest, ATableIsCopiedCutAndPasted) {
  TDocBuilder(Doc).Par(u"avant").Row({u"a", u"b"}).Row({u"c", u"d"}).Par(u"après");
  Open();
  Doc.Select(Doc.GetRowRange(1));
  ExecuteCommand(3340);
  EXPECT_TRUE(IsCommandEnabled(3360));
  Doc.SetCaretAt(0, 0, INT32_MAX, cfClearSelection);
  ExecuteCommand(3360);
  EXPECT_TRUE(Doc.IsInTable(0));
  EXPECT_EQ(Doc.GetTable(0).Rows.size(), 1u);
  Doc.Undo();
  Doc.Select(Doc.GetTableRange(1));
  ExecuteCommand(3420);  // the table goes, not only its text
  EXPECT_EQ(Text(0), u"avant");
  EXPECT_EQ(Text(1), u"après");
}
