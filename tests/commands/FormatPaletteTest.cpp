// The templates of the format palette: kept, and applied by their keys.
#include "commands/formatting/FormatPalette.h"

#include "foundation/settings/ViewOptions.h"
#include "tests/commands/CommandWindow.h"
#include "ui/FileCommandIds.h"

TEST_F(CommandTest, ThePaletteComesBackFromTheSettingsOrIsTheDefaultOne) {
  TFormatPalette palette, read;
  palette.RestoreDefaults();
  palette.AddTemplate(LabelCharFormat(true), DefaultParFormat());
  // VK_F1 + 8 is F9.
  palette.Templates.back().Key = MakeKeyWord(ssCtrl | ssAlt, VK_F1 + 8);
  const std::string stored = palette.Write();
  read.Read(stored);
  EXPECT_EQ(read.Templates, palette.Templates);
  // No RTF at all, RTF that breaks off, and whole RTF with other contents. The stored text must be
  // longer than 200 characters, or the subtraction would wrap round and nothing would be cut off.
  for (const std::string& damaged :
       {std::string("rien"), stored.substr(0, stored.size() - 200), std::string("{\\rtf1 3\\par}")}) {
    read.Templates.clear();
    read.Read(damaged);
    EXPECT_TRUE(read.IsDefault());
  }
  // An empty palette is a valid one and is not replaced by the default.
  read.Read(TFormatPalette().Write());
  EXPECT_TRUE(read.Templates.empty());
}

TEST_F(CommandTest, TheKeyOfATemplateAppliesItOrLoadsThePainter) {
  TDocBuilder(Doc).Par(u"un deux");
  Open();
  // The palette is global, hence RestoreDefaults at the end.
  GetFormatPalette().Templates = {
      {u"Essai", {{cpBold, 1}}, {{ppAlignment, paRight}}, MakeKeyWord(ssCtrl | ssAlt, VK_F1 + 8)}};
  const std::string before = DumpDocument(Doc);
  Doc.Select(0, 3, 0, 7);
  GetHotKeyManager().KeyDown(ssCtrl | ssAlt, VK_F1 + 8);
  EXPECT_EQ(Selected(), u"deux");
  EXPECT_EQ(Doc.GetCaretCharFormat()[cpBold], 1);
  EXPECT_EQ(Doc.GetCaretParFormat()[ppAlignment], paRight);
  // One step takes back both the character and the paragraph format.
  Doc.Undo();
  EXPECT_EQ(DumpDocument(Doc), before);

  // Without a selection the same key puts the template into the painter, and while it is there no
  // format can be picked.
  Doc.ClearSelection();
  GetHotKeyManager().KeyDown(ssCtrl | ssAlt, VK_F1 + 8);
  EXPECT_TRUE(GetFormatPalette().Templates[0].IsInPainter());
  EXPECT_FALSE(IsCommandEnabled(cmPickFormat));
  GetFormatPalette().RestoreDefaults();
}

TEST_F(CommandTest, AFormatIsPickedFromTheText) {
  TDocBuilder(Doc).Text(u"un ").Format({{cpItalic, 1}}).Par(u"deux");
  Open();
  GetFormatPalette().Templates.clear();
  ExecuteCommand(cmPickFormat);
  // Character 5 lies within "deux", which starts at 3 and is italic.
  User.Click(Form->GetHandle(), PointOf(0, 5));
  Run();
  ASSERT_EQ(GetFormatPalette().Templates.size(), 1u);
  EXPECT_EQ(GetFormatPalette().Templates[0].CharFormat[cpItalic], 1);
  EXPECT_EQ(GetMouseTool(), mtNone);
  GetFormatPalette().RestoreDefaults();
}
