// What menus, buttons and hints tell of the state of a document.
#include "foundation/settings/ViewOptions.h"
#include "tests/commands/CommandWindow.h"
#include "ui/BarCommandIds.h"
#include "ui/EditCommandIds.h"
#include "ui/FileCommandIds.h"
#include "ui/FontCommandIds.h"
#include "ui/ObjectCommandIds.h"
#include "ui/ParagraphCommandIds.h"
#include "ui/ValueCommandIds.h"
#include "ui/ViewCommandIds.h"

namespace {

// The entries that show, one level of them: "Couper|-|*Coller|+Puces" with * for bold and + for checked.
std::string Shown(const TMenuItem& holder) {
  std::string text;
  for (const TMenuItem* item : holder.GetItems()) {
    if (!item->GetVisible()) continue;
    text += std::string(text.empty() ? "" : "|") + (item->GetDefault() ? "*" : "") + (item->GetChecked() ? "+" : "");
    // Entries that draw themselves are told as "picture". A caption is cut at its tab, so
    // shortcuts stay out of the comparisons; without a tab, find gives npos and substr keeps the
    // whole caption.
    text += item->OnDrawItem ? "picture" : item->GetCaption().substr(0, item->GetCaption().find('\t'));
  }
  return text;
}

// Builds the menu anew on each call, so that it tells of the document as it is at that moment. The
// caller owns the result: an item found in an unnamed Popup is gone at the end of the full
// expression and has to be read in the same statement.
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
  // With bars at both ends, each entry stands between two of them, and the first and last can be
  // searched for like the others. "-|Couper" becomes "|-|Couper|", which begins with a stray line,
  // and a level with no visible entry becomes "||".
  const std::string shown = "|" + Shown(holder) + "|";
  SCOPED_TRACE(shown);
  EXPECT_FALSE(shown.starts_with("|-|") || shown.ends_with("|-|") || shown == "||");
  EXPECT_EQ(shown.find("|-|-|"), std::string::npos);
  EXPECT_EQ(shown.find("|?|"), std::string::npos);
  for (const TMenuItem* item : holder.GetItems()) {
    // Submenus are checked level by level. Hidden ones are passed over, since nobody can open
    // them.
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
  // Paragraph 0 has space before it but none after, so the menu offers to remove the one and to
  // add the other.
  EXPECT_EQ(Shown("SPACEBEFOREAFTER"), "Supprimer l'espacement &avant|A&ugmenter l'espacement après");
  EXPECT_TRUE(Shown("TXTFMT").ends_with("|&Hyperlien..."));
  Doc.SetCaretAt(1, 1);
  EXPECT_TRUE(Shown("SPACEBEFOREAFTER").ends_with("|Supprimer espacement avant && après"));

  // Each field shows a single character, so offsets 0 to 1 hold the first field and 0 to 2 hold
  // both. With one field the menu gives its code, with two only the type and the count.
  Doc.Select(2, 0, 2, 1);
  Doc.GetSelectionContext(ftPageRef);
  // The ampersand of the code is doubled, since a single one in a menu caption would underline the
  // next letter.
  EXPECT_EQ(Shown("FIELD"), "&Champ (PAGEREF \"R&&D\")");
  Doc.Select(2, 0, 2, 2);
  Doc.GetSelectionContext(ftPageRef);
  EXPECT_EQ(Shown("FIELD"), "&Champs (PAGEREF) (2)");

  // The paragraph begins with "a", a note mark, "b" and another mark, so these four characters
  // hold both notes.
  Doc.Select(3, 0, 3, 4);
  EXPECT_EQ(Shown("FOOTNOTE"), "&Notes de bas de page (2)");
  Doc.ClearSelection();
  // Offset 4 lies behind the second note, right before the section break. There the menu offers
  // the kinds of break, with the odd page checked as it was built.
  Doc.SetCaretAt(3, 4);
  EXPECT_EQ(Shown(*FindMenuItemByCommand(*Popup("TXTFMT"), cmSectionBreakMenu)),
            "&Continu|Page &suivante|Page &paire|+Page &impaire");
  EXPECT_TRUE(Shown("TXTFMT").ends_with("|-|S&aut de section"));

  EXPECT_TRUE(Shown("NEW").starts_with("&Document par défaut|-|*&RTF|MS"));
  // The same command is the default in the popup of new documents but not in the menu bar.
  EXPECT_FALSE(FindMenuItemByCommand(*Popup("MAIN", mpMenuBar), cmNewRtf)->GetDefault());
  EXPECT_EQ(Shown("VSCRLBAR"), "M&asquer");
  EXPECT_TRUE(FindMenuItemByCommand(*Popup("MAIN", mpMenuBar), cmVerticalScrollBar)->GetChecked());
}

TEST_F(CommandTest, PasteSaysWhatBecomesOfCopiedCells) {
  TRowFormat row;
  for (const int32_t edge : {2000, 4000}) row.Cells.push_back({.RightEdge = edge});
  TDocBuilder(Doc).Row({u"a", u"b"}, row).Row({u"c", u"d"}, row).Par(u"Fin");
  Open();
  // Puts the caret into the paragraph and returns the caption that Paste has there, without its
  // ampersands but with the shortcut behind the tab. Each row takes three paragraphs, two cells
  // and the row end, so 3 is the cell "c" and 6 is "Fin".
  const auto pasteAt = [&](int par) {
    Doc.ClearSelection();
    Doc.SetCaretAt(par, 0);
    std::string caption = FindMenuItemByCommand(*Popup("CLIPBRD"), cmPaste)->GetCaption();
    std::erase(caption, '&');
    return caption;
  };
  const auto copy = [&](int selectCommand) {
    // Called only to clear the selection and to put the caret into the first cell; the caption is
    // dropped.
    pasteAt(0);
    return ExecuteCommand(selectCommand) && ExecuteCommand(cmCopy);
  };
  ASSERT_TRUE(copy(cmSelectRow));  // a row
  EXPECT_EQ(pasteAt(3), "Coller comme nouvelles lignes\tCtrl+V");
  // Inside the table a copied row goes in as new rows by default, with other ways to paste it
  // beside that. Behind the table, at "Fin", Paste has its plain caption again.
  EXPECT_NE(Shown("PASTEOPTIONS").find("|*Coller comme nouvelles &lignes|Coller les"), std::string::npos);
  EXPECT_EQ(pasteAt(6), "Coller\tCtrl+V");
  EXPECT_EQ(Shown("PASTEOPTIONS"), "Coller selon format &en cours|Collage &spécial...");
  ASSERT_TRUE(copy(cmSelectColumn));  // a column
  for (const int par : {1, 4}) EXPECT_EQ(pasteAt(par), "Coller comme nouvelles colonnes\tCtrl+V");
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
    // The state serves as an index into the string: 0 for off, 1 for on and 2 for mixed.
    for (const int id : ids) text += "01?"[GetCheckState(id)];
    return text;
  };
  Doc.SetCaretAt(0, 1);
  // The text has a double underline, so the button of that kind is on and the plain one off.
  EXPECT_EQ(states({cmBold, cmUnderlineDouble, cmUnderline, cmAlignLeft, cmAlignCenter, cmSingleSpacing,
                    cmOneAndHalfSpacing, cmBullets}),
            "11010000");
  Doc.Select(0, 0, 1, 2);
  // One paragraph is aligned left and the other centred, so both buttons are mixed, as is keeping
  // with the next, which only one has. Neither keeps its lines together, so that one is plainly
  // off.
  EXPECT_EQ(states({cmAlignLeft, cmAlignCenter, cmKeepWithNext, cmKeepLines}), "???0");
  Doc.Select(2, 0, 2, Doc.GetParLength(2));
  // The paragraph holds a floating shape and an inline one, so neither way of wrapping holds for
  // both.
  EXPECT_EQ(states({cmWrapInline, cmWrapSquare}), "??");
  Doc.ClearSelection();
  Doc.SetCaretAt(0, 1);
  Doc.SelectedShapes = {floating};
  // With a shape selected, the buttons for text can tell neither on nor off, while those for
  // wrapping follow the shape.
  EXPECT_EQ(states({cmBold, cmAlignLeft, cmBullets, cmWrapSquare, cmWrapInline}), "???10");

  // The painter's formats, not those of the text.
  Doc.SelectedShapes.Clear();
  ASSERT_TRUE(ExecuteCommand(cmFormatPainter));
  TypingTool.Format = {{cpItalic, 1}};
  // The painter holds only italic. What it does not hold shows as mixed, not as off, whatever the
  // text at the caret has.
  EXPECT_EQ(states({cmFormatPainter, cmBold, cmItalic, cmAlignLeft}), "1?1?");
  CommandHost.ActiveDocument = nullptr;
  // Without an active document all of them are off, even italic, which the painter still holds.
  EXPECT_EQ(states({cmBold, cmItalic, cmAlignLeft}), "000");
}

TEST_F(CommandTest, TheMenuKeyLeadsToAPictureBesideTheSelectedText) {
  TDocBuilder builder(Doc);
  TShape* floating = builder.FloatingShape(500, 500, wkSquare, {0, 0, 500, 500});
  builder.Par(u"Un");
  Open();
  Doc.SelectStory();
  // The keys are queued before the menu opens, because the menu runs its own message loop and Key
  // does not return until it is closed.
  for (const char16_t* key : {u"i", u"s"}) User.Later([=, this] { User.Type(key); });  // "Image | Sélectionner"
  Key(VK_APPS);
  EXPECT_EQ(Doc.SelectedShapes.Count(), 1);
  EXPECT_TRUE(Doc.SelectedShapes.Contains(floating));
  EXPECT_FALSE(Doc.HasSelection());
}

TEST_F(CommandTest, DetailedHintsSayWhatACommandWouldDo) {
  // The two letters differ in size but not in font, which the hints for a selection tell apart
  // further down.
  TDocBuilder(Doc).Text(u"a").Format({{cpSize, 40}}).Par(u"b");
  Open();
  EXPECT_TRUE(Says(cmNumberLevelDown, "^d^p^pFait descendre les éléments"));
  EXPECT_TRUE(Says(cmSaveAs, "Vous travaillez ensuite dans le nouveau fichier."));
  // The separator is taken from the settings, so the test also passes where 8.5 is written with a
  // point.
  EXPECT_TRUE(Says(cmSetSize, std::string("comme 8") + char(DecimalSeparator) + "5"));
  EXPECT_TRUE(Says(cmFormatPainter, "au point d'insertion actuel."));
  EXPECT_TRUE(Says(cmHighlighter, "pour activer le mode Surlignage"));
  ExecuteCommand(cmFontColorTool);
  EXPECT_TRUE(Says(cmFontColorTool, "Le mode Couleur de police est actif."));
  // While one tool is active, the hint of the other no longer speaks of its own mode.
  EXPECT_FALSE(Says(cmHighlighter, "^p^pLe mode"));
  // The second call puts the tool away, so that the checks below start without one.
  ExecuteCommand(cmFontColorTool);

  Doc.SelectStory();
  EXPECT_TRUE(Says(cmSetSize, "plusieurs tailles"));
  EXPECT_FALSE(Says(cmSetFont, "plusieurs polices"));
  ExecuteCommand(cmFormatPainter);
  // The painter now holds bold and a font colour, but neither italic nor highlighting. The hints
  // offer to leave out what it holds and to take in what it lacks.
  TypingTool.Format = {{cpBold, 1}, {cpColor, 0xFF}};
  EXPECT_TRUE(Says(cmBold, "Comme le mode \"pinceau à formats\" est actif"));
  EXPECT_FALSE(Says(cmBold, "ne fait pas partie"));
  EXPECT_TRUE(Says(cmItalic, "ne fait pas partie"));
  EXPECT_FALSE(Says(cmItalic, "non italiques"));
  EXPECT_TRUE(Says(cmHighlighter, "Pour inclure du surlignage"));
  EXPECT_TRUE(Says(cmFontColorTool, "Pour exclure toute couleur de police"));
  // Puts the painter away, since the hints below are about saving and no longer about formats.
  SetMouseTool(mtNone);

  EXPECT_FALSE(Says(cmSave, "pique-notes"));
  // The flag holds until the end of the test. With it the same command speaks of saving by itself
  // at intervals.
  const TFlagScope notes(Doc, {sfClipNotesDoc});
  EXPECT_TRUE(Says(cmSave, "automatiquement toutes les 3 minute(s)"));
}
