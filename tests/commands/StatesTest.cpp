// What menus, buttons and hints tell of the state of a document.
#include "tests/commands/CommandWindow.h"

namespace {

// The entries that show, one level of them: "Couper|-|*Coller|+Puces" with * for bold and + for checked.
std::string Shown(const TMenuItem& holder) {
  std::string text;
  for (const TMenuItem* item : holder.GetItems()) {
    if (!item->GetVisible()) continue;
    text += std::string(text.empty() ? "" : "|") + (item->GetDefault() ? "*" : "") + (item->GetChecked() ? "+" : "");
    text += item->OnDrawItem ? "picture" : item->GetCaption().substr(0, item->GetCaption().find('\t'));
  }
  return text;
}

std::unique_ptr<TPopupMenu> Popup(std::string_view name, TMenuPlace place = mpContext) {
  auto menu = std::make_unique<TPopupMenu>();
  LoadMenuResource(*menu, name);
  PrepareMenu(*menu);
  UpdateMenu(*menu, place);
  return menu;
}
std::string Shown(std::string_view name) { return Shown(*Popup(name)->GetItems()); }

bool Says(int id, std::string_view words) { return GetCommandExtHint(id).find(words) != std::string::npos; }

void ExpectTidy(const TMenuItem& holder) {
  const std::string shown = "|" + Shown(holder) + "|";
  SCOPED_TRACE(shown);
  EXPECT_FALSE(shown.starts_with("|-|") || shown.ends_with("|-|") || shown == "||");
  EXPECT_EQ(shown.find("|-|-|"), std::string::npos);
  EXPECT_EQ(shown.find("|?|"), std::string::npos);
  for (const TMenuItem* item : holder.GetItems()) {
    if (item->GetCount() && item->GetVisible()) ExpectTidy(*item);
  }
}

}  // namespace

TEST_F(CommandTest, NoMenuShowsAPlaceholderOrAStrayLine) {
  Open();
  for (const char* name : {"MAIN", "BLIST", "NLIST", "CLIPBRD", "TXTFMT", "DROPCAP", "FIELD", "FOOTNOTE", "ENDNOTE",
                           "FOOTENDNOTE", "HEADING", "HLINK", "HR", "PIC", "INSPIC", "SPACEBEFOREAFTER"}) {
    ExpectTidy(*Popup(name)->GetItems());
  }
}

TEST_F(CommandTest, MenusFollowTheDocument) {
  TDocBuilder builder(Doc);
  builder.Par(u"Avant", {{ppSpaceBefore, 240}}).Par(u"Les deux", {{ppSpaceBefore, 240}, {ppSpaceAfter, 240}});
  builder.Field(fkField, ftPageRef, u"PAGEREF R&D", u"1").Field(fkField, ftPageRef, u"PAGEREF b", u"2").Par();
  builder.Text(u"a").Note(u"Une").Text(u"b").Note(u"Deux").SectionBreak(sbOddPage).Par(u"Fin");
  Open();

  Doc.SetCaretAt(0, 1);
  EXPECT_EQ(Shown("SPACEBEFOREAFTER"), "Supprimer l'espacement &avant|A&ugmenter l'espacement après");
  EXPECT_TRUE(Shown("TXTFMT").ends_with("|&Hyperlien..."));
  Doc.SetCaretAt(1, 1);
  EXPECT_TRUE(Shown("SPACEBEFOREAFTER").ends_with("|Supprimer espacement avant && après"));

  Doc.Select(2, 0, 2, 1);
  Doc.GetSelectionContext(ftPageRef);
  EXPECT_EQ(Shown("FIELD"), "&Champ (PAGEREF \"R&&D\")");
  Doc.Select(2, 0, 2, 2);
  Doc.GetSelectionContext(ftPageRef);
  EXPECT_EQ(Shown("FIELD"), "&Champs (PAGEREF) (2)");

  Doc.Select(3, 0, 3, 4);
  EXPECT_EQ(Shown("FOOTNOTE"), "&Notes de bas de page (2)");
  Doc.ClearSelection();
  Doc.SetCaretAt(3, 4);
  EXPECT_EQ(Shown(*FindMenuItemByCommand(*Popup("TXTFMT"), 150310)),
            "&Continu|Page &suivante|Page &paire|+Page &impaire");
  EXPECT_TRUE(Shown("TXTFMT").ends_with("|-|S&aut de section"));

  EXPECT_TRUE(Shown("NEW").starts_with("&Document par défaut|-|*&RTF|MS"));
  EXPECT_FALSE(FindMenuItemByCommand(*Popup("MAIN", mpMenuBar), 1000)->GetDefault());
  EXPECT_EQ(Shown("VSCRLBAR"), "M&asquer");
  EXPECT_TRUE(FindMenuItemByCommand(*Popup("MAIN", mpMenuBar), 6081)->GetChecked());
}

TEST_F(CommandTest, PasteSaysWhatBecomesOfCopiedCells) {
  TRowFormat row;
  for (const int32_t edge : {2000, 4000}) row.Cells.push_back({.RightEdge = edge});
  TDocBuilder(Doc).Row({u"a", u"b"}, row).Row({u"c", u"d"}, row).Par(u"Fin");
  Open();
  const auto pasteAt = [&](int par) {
    Doc.ClearSelection();
    Doc.SetCaretAt(par, 0);
    std::string caption = FindMenuItemByCommand(*Popup("CLIPBRD"), 3360)->GetCaption();
    std::erase(caption, '&');
    return caption;
  };
  const auto copy = [&](int selectCommand) {
    pasteAt(0);
    return ExecuteCommand(selectCommand) && ExecuteCommand(3340);
  };
  ASSERT_TRUE(copy(15953));  // a row
  EXPECT_EQ(pasteAt(3), "Coller comme nouvelles lignes\tCtrl+V");
  EXPECT_NE(Shown("PASTEOPTIONS").find("|*Coller comme nouvelles &lignes|Coller les"), std::string::npos);
  EXPECT_EQ(pasteAt(6), "Coller\tCtrl+V");
  EXPECT_EQ(Shown("PASTEOPTIONS"), "Coller selon format &en cours|Collage &spécial...");
  ASSERT_TRUE(copy(15952));  // a column
  EXPECT_EQ(pasteAt(1), "Coller comme nouvelles colonnes\tCtrl+V");
  EXPECT_EQ(pasteAt(4), "Coller les cellules\tCtrl+V");
}

TEST_F(CommandTest, ButtonsShowOnOffOrMixed) {
  TDocBuilder builder(Doc);
  builder.Format({{cpBold, 1}, {cpUnderline, ulDouble}}).Par(u"Un", {{ppLineSpacing, 240}, {ppLineSpacingMultiple, 0}});
  builder.Par(u"Deux", {{ppAlignment, paCenter}, {ppKeepWithNext, 1}});
  TShape* floating = builder.FloatingShape(500, 500, wkSquare, {0, 0, 500, 500});
  builder.Shape(500, 500);
  builder.Par();
  Open();
  const auto states = [](std::initializer_list<int> ids) {
    std::string text;
    for (const int id : ids) text += "01?"[GetCheckState(id)];
    return text;
  };
  Doc.SetCaretAt(0, 1);
  EXPECT_EQ(states({12120, 12162, 12160, 9080, 9081, 9180, 9200, 9320}), "11010000");
  Doc.Select(0, 0, 1, 2);
  EXPECT_EQ(states({9080, 9081, 9270, 9271}), "???0");
  Doc.Select(2, 0, 2, Doc.GetParLength(2));
  EXPECT_EQ(states({15081, 15082}), "??");
  Doc.ClearSelection();
  Doc.SetCaretAt(0, 1);
  Doc.SelectedShapes = {floating};
  EXPECT_EQ(states({12120, 9080, 9320, 15082, 15081}), "???10");

  // The painter's formats, not those of the text.
  Doc.SelectedShapes.Clear();
  ASSERT_TRUE(ExecuteCommand(702));
  TypingTool.Format = {{cpItalic, 1}};
  EXPECT_EQ(states({702, 12120, 12140, 9080}), "1?1?");
  CommandHost.ActiveDocument = nullptr;
  EXPECT_EQ(states({12120, 12140, 9080}), "000");
}

TEST_F(CommandTest, DetailedHintsSayWhatACommandWouldDo) {
  TDocBuilder(Doc).Text(u"a").Format({{cpSize, 40}}).Par(u"b");
  Open();
  EXPECT_TRUE(Says(9343, "^d^p^pFait descendre les éléments"));
  EXPECT_TRUE(Says(200, "Vous travaillez ensuite dans le nouveau fichier."));
  EXPECT_TRUE(Says(212200, std::string("comme 8") + char(DecimalSeparator) + "5"));
  EXPECT_TRUE(Says(702, "au point d'insertion actuel."));
  EXPECT_TRUE(Says(704, "pour activer le mode Surlignage"));
  ExecuteCommand(705);
  EXPECT_TRUE(Says(705, "Le mode Couleur de police est actif."));
  EXPECT_FALSE(Says(704, "^p^pLe mode"));
  ExecuteCommand(705);

  Doc.SelectStory();
  EXPECT_TRUE(Says(212200, "plusieurs tailles"));
  EXPECT_FALSE(Says(212100, "plusieurs polices"));
  ExecuteCommand(702);
  TypingTool.Format = {{cpBold, 1}, {cpColor, 0xFF}};
  EXPECT_TRUE(Says(12120, "Comme le mode \"pinceau à formats\" est actif"));
  EXPECT_FALSE(Says(12120, "ne fait pas partie"));
  EXPECT_TRUE(Says(12140, "ne fait pas partie"));
  EXPECT_FALSE(Says(12140, "non italiques"));
  EXPECT_TRUE(Says(704, "Pour inclure du surlignage"));
  EXPECT_TRUE(Says(705, "Pour exclure toute couleur de police"));
  SetMouseTool(mtNone);

  EXPECT_FALSE(Says(180, "pique-notes"));
  const TFlagScope notes(Doc, {sfClipNotesDoc});
  EXPECT_TRUE(Says(180, "automatiquement toutes les 3 minute(s)"));
}
