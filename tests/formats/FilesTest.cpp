// Documents from files: encrypted ones, those cut short, pictures.
#include <gtest/gtest.h>
#include <sys/inotify.h>
#include <unistd.h>

#include "document/layout/FieldResults.h"
#include "document/model/Pictures.h"
#include "document/model/Shapes.h"
#include "document/model/StateFlags.h"
#include "formats/Document.h"
#include "formats/interchange/html/ClipboardPage.h"
#include "formats/interchange/html/Export.h"
#include "formats/paste/Copy.h"
#include "formats/pictures/PictureBytes.h"
#include "formats/pictures/PictureExport.h"
#include "foundation/core/DocFormats.h"
#include "foundation/core/Host.h"
#include "foundation/core/ValueScope.h"
#include "foundation/files/Encryption.h"
#include "foundation/files/Environment.h"
#include "foundation/graphics/Bitmap.h"
#include "foundation/graphics/Graphics.h"
#include "foundation/graphics/PNG.h"
#include "foundation/managers/Fonts.h"
#include "foundation/text/Encoding.h"
#include "tests/helpers/Fixtures.h"

namespace {

// Puts the bytes in a new temporary file and hands back its name, so that a test goes through
// LoadFile and its checks of the file, not just through LoadBytes.
std::u16string Write(std::string_view bytes) {
  const std::u16string name = MakeTempFileNameOfKind(0);
  SaveFileBytes(name, bytes);
  return name;
}

// Stands in for the user: it registers itself as host and as the one asked about files for as long
// as it lives. Declare it before the documents that need it, so that it outlives them, and keep
// only one alive, since the first to be destroyed clears both registrations.
struct TAnswers : THost, TFileQuestions {
  TAnswers() {
    SetHost(this);
    SetFileQuestions(this);
  }
  ~TAnswers() override {
    SetHost(nullptr);
    SetFileQuestions(nullptr);
  }
  // Keeps the text so that tests can count the messages, and gives the same answer whatever the
  // buttons are.
  int ShowMessageBox(std::string_view text, TMessageKind kind, TMessageButtons buttons) override {
    Messages.emplace_back(text);
    return 6;
  }
  int ShowOptionalMessageBox(TOptionalMessage, std::string_view text, TMessageKind kind,
                             TMessageButtons buttons) override {
    return ShowMessageBox(text, kind, buttons);
  }
  // Runs Meanwhile before it answers, so a test can change the file while the question is open.
  // Passwords are used up from the front; once none is left, it answers false, as if the user had
  // cancelled.
  bool AskPassword(std::u16string_view fileName, std::string& password) override {
    if (Meanwhile) Meanwhile();
    if (Passwords.empty()) return false;
    password = Passwords.front();
    Passwords.erase(Passwords.begin());
    return true;
  }
  // An empty Template means there is none to load, and the answer is false.
  bool LoadDefaultTemplate(TDocFiles& into, int) override { return !Template.empty() && into.LoadBytes(Template); }
  std::vector<std::string> Messages, Passwords;
  std::string Template;
  std::function<void()> Meanwhile;
};

// Builds an encrypted file in memory: header, encrypted body, encrypted check value. The body is
// taken by value because EncryptBuffer works in place.
std::string Encrypt(std::string body, std::string_view password) {
  TCipher cipher;
  const TEncryptionHeader header = TCipher::MakeHeader(password, false, cipher);
  cipher.EncryptBuffer(body.data(), body.size());
  // Taken only after the body has gone through the cipher, then encrypted with that same cipher.
  // The order of these calls has to match the order of the parts in the file.
  TCipherKey check = cipher.CheckValue();
  cipher.EncryptBuffer(check.data(), check.size());
  return std::string(header.begin(), header.end()) + body + std::string(check.begin(), check.end());
}

// The first password differs from the right one in its last letter only, so the question is put
// twice and one message appears in between.
TEST(Files, EncryptedDocumentsAskForTheirPassword) {
  const std::u16string name = Write(Encrypt("{\\rtf1 secret\\par}", "mot de passe"));
  TAnswers answers;
  answers.Passwords = {"mot de passa", "mot de passe"};
  TDoc doc;
  ASSERT_TRUE(doc.LoadFile(name));
  EXPECT_EQ(doc.Format, dfCOD);
  // The text of a paragraph includes its end mark, here \x02.
  EXPECT_EQ(doc.Pars[0]->GetText(), u"secret\x02");
  EXPECT_EQ(DecryptString(doc.Password), "mot de passe");
  EXPECT_EQ(answers.Messages.size(), 1u);  // the wrong one
  TDoc refused;
  refused.StateFlags.set(sfQuietLoad);   // the first one holds the file
  // Both passwords were used up by the first document, so AskPassword answers false and the load
  // fails without adding a message.
  EXPECT_FALSE(refused.LoadFile(name));  // nobody knows it
  EXPECT_EQ(answers.Messages.size(), 1u);
}

TEST(Files, WhatOthersWriteWhileThePasswordIsAskedForIsNoticed) {
  const std::u16string name = Write(Encrypt("{\\rtf1 ancien\\par}", "x"));
  TAnswers answers;
  answers.Passwords = {"x"};
  // The new content is written under another name and then moved over the old file, so the name
  // leads to a different file by the time the password is given.
  answers.Meanwhile = [&] {
    SaveFileBytes(name + u".2", Encrypt("{\\rtf1 plus récent\\par}", "x"));
    MoveFileExW(name + u".2", name);
  };
  TDoc doc;
  ASSERT_TRUE(doc.LoadFile(name));
  // The document must keep the stamp of the file it read. Had it taken the stamp after the
  // question, the two would agree and the change would go unnoticed.
  EXPECT_FALSE(GetFileInfo(name).SameAs(doc.FileStamp));
}

TEST(Files, FilesInUseAndCutShort) {
  TAnswers answers;
  // The closing brace is missing, which is how the loader can tell that the file was cut short.
  const std::u16string name = Write("{\\rtf1 abc");
  TDoc first, second;
  ASSERT_TRUE(first.LoadFile(name));
  EXPECT_EQ(first.FileName, name);
  EXPECT_TRUE(first.LostContent);
  EXPECT_EQ(answers.Messages.size(), 1u);
  ASSERT_TRUE(second.LoadFile(name));  // the first one holds the file
  // While the first document has the file open, the second still loads its content, but as a copy
  // that holds no file of its own.
  EXPECT_TRUE(second.StateFlags[sfOpenedAsCopy]);
  EXPECT_FALSE(second.File);
  TDoc none;
  EXPECT_FALSE(none.LoadFile(u"/nowhere/at/all.rtf"));
}

// As file managers make them.
TEST(Files, AnEmptyFileIsANewDocumentOfItsName) {
  // With no bytes to go by, the ending alone decides the format; an ending that isn't known, such
  // as .xyz, gives plain text.
  const std::pair<const char*, TDocFormat> cases[] = {{".docx", dfDOCX}, {".doc", dfDOC}, {".odt", dfODT},
                                                      {".rtf", dfRTF},   {".txt", dfTXT}, {".xyz", dfTXT}};
  for (const auto& [ending, format] : cases) {
    TAnswers answers;
    const std::u16string name = Utf8ToWide(testing::TempDir() + "vide" + ending);
    SaveFileBytes(name, "");
    TDoc doc;
    ASSERT_TRUE(doc.LoadFile(name));
    EXPECT_EQ(doc.Format, format) << ending;
    EXPECT_TRUE(answers.Messages.empty());
  }
}

TEST(Files, ADateOfCreationThatOnlyTheTextKnowsStays) {
  TAnswers answers;
  // Once without any date of creation, once with one that is all zeros. In both cases the field
  // can't be computed, so the 1994 in the text has to stay.
  for (const std::string info : {"", "{\\info{\\creatim\\yr0\\mo0\\dy0}}"}) {
    TDoc doc;
    ASSERT_TRUE(
        doc.LoadFile(Write("{\\rtf1" + info + "{\\field{\\*\\fldinst CREATEDATE \\\\@ yyyy}{\\fldrslt 1994}}\\par}")));
    EXPECT_FALSE(ComputeFieldResult(doc, *doc.FieldObjects[0])) << info;
  }
}

TEST(Files, SpacesBetweenParagraphsAddUpWhereTheyDid) {
  TAnswers answers;
  for (const TDocFormat format : {dfRTF, dfDOC, dfDOCX}) {
    // Both values are tried, since a format that dropped the flag would still pass with false, the
    // value after loading plain RTF.
    for (const bool addUp : {false, true}) {
      TDoc doc, again;
      doc.LoadBytes("{\\rtf1 a\\par}");
      EXPECT_FALSE(doc.StateFlags[sfSpacesAddUp]);
      doc.StateFlags.set(sfSpacesAddUp, addUp);
      const std::u16string name = MakeTempFileNameOfKind(0);
      doc.SaveFile(name, format);
      ASSERT_TRUE(again.LoadFile(name));
      EXPECT_EQ(again.StateFlags[sfSpacesAddUp], addUp) << format;
      // The same document once more, this time through memory and into a document that already has
      // content.
      again.LoadBytes(doc.WriteDocument({}));
      EXPECT_EQ(again.StateFlags[sfSpacesAddUp], addUp) << format;
    }
  }
}

TEST(Files, ColumnsMadeWithTabsStandInLineInAFixedFont) {
  TAnswers answers;
  // Tab stops lie eight characters apart. Seven digits leave room before the first stop, so x
  // stands at one interval; eight digits reach it, so the tab goes on to the second; three tabs
  // and seven digits lead to the fourth.
  const std::u16string name = Write("1234567\tx\n12345678\tx\n\t\t\t1234567\tx\n");
  // Sizes in half-points, odd ones included, because rounding the character width could shift the
  // columns there.
  for (const std::string format : {"16", "17", "19", "20", "21", "22", "24", "31"}) {
    answers.Template = "{\\rtf1{\\fonttbl{\\f0 Courier New;}}\\fs" + format + " a\\par}";
    TDoc doc;
    ASSERT_TRUE(doc.LoadFile(name));
    doc.PaginateAll();
    // Where the x stands: the last position is the end mark, so x is at the length less two. In
    // the first paragraph that is 10 - 2 = 8.
    const auto place = [&](int par) { return doc.Pars[par]->Lines[0]->GetTwipsX(doc.GetParLength(par) - 2); };
    // The interval is as wide as eight characters. At 10 points a Courier New character takes
    // about 120 twips, which makes about 960.
    EXPECT_NEAR(doc.DefaultTabInterval, doc.Pars[1]->Lines[0]->GetTwipsX(8), 10) << format;
    EXPECT_NEAR(place(0), doc.DefaultTabInterval, 2) << format;
    EXPECT_NEAR(place(1), 2 * doc.DefaultTabInterval, 2) << format;
    EXPECT_NEAR(place(2), 4 * doc.DefaultTabInterval, 2) << format;
  }
  answers.Template = "{\\rtf1{\\fonttbl{\\f0 Arial;}} a\\par}";
  TDoc other;
  ASSERT_TRUE(other.LoadFile(name));
  // In a proportional font eight characters have no fixed width, so the interval stays at 720
  // twips, half an inch.
  EXPECT_EQ(other.DefaultTabInterval, 720);
}

TEST(Files, LinesOfEightyColumnsStayWhole) {
  TAnswers answers;
  answers.Template = R"({\rtf1\paperw11906\margl1417\margr1417{\fonttbl{\f0 Courier New;}}\fs22 a\par})";
  // The text is 11906 - 2 * 1417 = 9072 twips wide. At 11 points a character takes about 132
  // twips, so 68 columns fit as they are. For 80 columns 9 points will do (84 fit), for 90 it
  // takes 8 points (94 fit). 120 columns would need 6 points; there the size stays and the line
  // wraps.
  for (const auto& [columns, size] : {std::pair{68, 22}, {80, 18}, {90, 16}, {120, 22}}) {
    TDoc doc;
    // The x's, a space and the y add up to exactly the number of columns.
    ASSERT_TRUE(doc.LoadFile(Write(std::string(static_cast<size_t>(columns) - 2, 'x') + " y\nfin\n")));
    doc.PaginateAll();
    EXPECT_EQ(doc.Pars[0]->GetPlainFormat(0)[cpSize], size) << columns;
    // The size has to be in the style as well, not just in the characters loaded.
    EXPECT_EQ(doc.Styles[0]->CharFormat[cpSize], size) << columns;
    EXPECT_EQ(doc.Pars[0]->GetLineCount(), size == 22 && columns > 68 ? 2 : 1) << columns;
  }
}

TEST(Files, AnInsertedTextKeepsItsFontWhereColumnsNeedIt) {
  TAnswers answers;
  answers.Template = R"({\rtf1{\fonttbl{\f0 Courier New;}}\fs18 a\par})";
  // Frames, columns lined up with spaces and tables drawn with bars need the fixed font. Double
  // spaces after a sentence don't, even where they line up from row to row, nor do a plain indent
  // or a single bar.
  const std::pair<std::string, const char*> cases[] = {
      {"\xC9\xCD\xCD\xBB\r\n\xBA"
       "12\xBA\r\n\xC8\xCD\xCD\xBC\r\n",
       "Courier New"},
      {"Nom       Ville\nAbel      Tours\nPetit     Nantes\n", "Courier New"},
      {"| a  | b |\n|----|---|\n| cd | e |\n", "Courier New"},
      {"Un mot.  Un autre.\nUn mot.  Un autre.\nUn mot.  Un autre.\n", "Arial"},
      {"     Titre\n\n     Suite\n     Fin | ici\n", "Arial"},
  };
  for (const auto& [text, font] : cases) {
    TDoc doc;
    ASSERT_TRUE(doc.LoadBytes(R"({\rtf1{\fonttbl{\f0 Arial;}}\f0 avant\par apr\'e8s\par})"));
    doc.SetCaretAt(1, 0);
    ASSERT_TRUE(Paste(doc, {.Source = TPasteData::File, .Text = Write(text)}));
    EXPECT_EQ(WideToUtf8(FontManager->FontOf(doc.Pars[1]->GetPlainFormat(1))->Name), font) << text;
    // The paragraph that followed the caret must not pick up the font of what was inserted before
    // it.
    EXPECT_EQ(WideToUtf8(FontManager->FontOf(doc.Pars.Last()->GetPlainFormat(3))->Name), "Arial") << text;
  }
}

TEST(Files, PicturesAreWhatTheirBytesSayWhateverTheirFileCallsThem) {
  for (const std::u16string name : {u"frames.gif", u"bmp8.bmp", u"vector.emf"}) {
    for (const TPictureKind called : {pkJpeg, pkPng}) {
      TDoc doc;
      ASSERT_TRUE(doc.LoadBytes("{\\rtf1 a\\par}"));
      const std::u16string file = Fixture("pictures/") + name;
      TShape* shape = doc.CreatePictureShape(file);
      ASSERT_TRUE(shape);
      doc.Pars[0]->Content.InsertTag(0, tkShape, shape->Handle());
      // Set before the data is stored, so that the bytes lie under a kind that contradicts them.
      shape->Graphic->Kind = called;
      shape->Graphic->StoreData(LoadFileBytes(file));
      for (const TDocFormat format : {dfDOC, dfDOCX}) {
        TDoc again;
        ASSERT_TRUE(again.LoadBytes(doc.WriteBytes(format), format));
        ASSERT_EQ(again.Shapes.Count(), 1) << NativePath(name) << format;
        // Judged by the bytes, as Kind is the very thing that was wrong.
        EXPECT_EQ(KindOfPicture(again.Shapes[0]->Graphic->ReadData()), pkPng);
      }
      // Every JPEG file starts with FF D8 and every PNG file with 89 and "PNG", so these show that
      // the picture was really converted.
      EXPECT_TRUE(PictureFileBytes(*doc.Shapes[0], pfJpeg).starts_with("\xFF\xD8"));
      EXPECT_TRUE(PictureFileBytes(*doc.Shapes[0], pfPng).starts_with("\x89PNG"));
    }
  }
}

TEST(Files, PicturesOfEveryKindComeBackFromASavedDocument) {
  const TValueScope scaled(ScreenPixelsPerInch, 144);  // the desktop's scale makes no picture larger
  for (const std::u16string name : {u"frames.gif", u"bmp8.bmp", u"colour.jpg", u"vector.wmf", u"vector.emf"}) {
    TDoc doc, again;
    ASSERT_TRUE(doc.LoadBytes("{\\rtf1 a\\par}"));
    TShape* shape = doc.CreatePictureShape(Fixture("pictures/") + name);
    ASSERT_TRUE(shape);
    doc.Pars[0]->Content.InsertTag(0, tkShape, shape->Handle());
    ASSERT_TRUE(again.LoadBytes(doc.WriteBytes(dfRTF)));
    ASSERT_EQ(again.Shapes.Count(), 1);
    TDocGraphic& graphic = *again.Shapes[0]->Graphic;
    EXPECT_TRUE(graphic.SameData(*shape->Graphic));
    // 15 twips to the pixel is 96 pixels to the inch; going by the 144 set above would give 10.
    EXPECT_EQ(graphic.GetPixelSize().cx * 15, shape->Props.NaturalWidth);
    // An enhanced metafile has the signature " EMF" at byte 40, so whatever comes back as a
    // metafile has to be of that kind.
    EXPECT_TRUE(graphic.Kind != pkMetafile || graphic.ReadData().substr(40, 4) == " EMF");
  }
}

TEST(Files, AScanIsAsLargeAsThePaperWas) {
  using namespace std::string_literals;
  std::string scan = LoadFileBytes(Fixture("pictures/colour.jpg"));
  // Byte 13 of a JFIF file holds the unit, 1 for inches, followed by the two densities in two
  // bytes each; octal 310 is 200. The s suffix keeps the zero bytes in the string.
  scan.replace(13, 5, "\1\0\310\0\310"s);  // 200 to the inch
  // An Exif segment whose only entry is the orientation, 6 for a quarter turn. It goes in at byte
  // 20, right behind the JFIF segment, and must not hide the density given there.
  const std::string turned = "\xFF\xE1\0\"Exif\0\0MM\0*\0\0\0\x08\0\1\1\x12\0\3\0\0\0\1\0\6\0\0\0\0\0\0"s;
  std::string bitmap = LoadFileBytes(Fixture("pictures/bmp24.bmp"));
  // A bitmap has its pixels per metre at byte 38, lowest byte first: 0x1EC2 is 7874, and 200 to
  // the inch is 200 / 0.0254 = 7874.
  bitmap.replace(38, 8, "\xC2\x1E\0\0\xC2\x1E\0\0"s);  // the same to the metre
  for (const std::string& file : {scan, std::string(scan).insert(20, turned), bitmap}) {
    TDoc doc;
    const TShape* shape = doc.CreatePictureShape(Write(file));
    ASSERT_TRUE(shape);
    const SIZE pixels = shape->Graphic->GetPixelSize();
    // At 200 to the inch a pixel is 7.2 twips, so 100 pixels would make 720.
    EXPECT_EQ(shape->Props.NaturalWidth, MulDiv(pixels.cx, 1440, 200));
    EXPECT_EQ(shape->Props.NaturalHeight, MulDiv(pixels.cy, 1440, 200));
  }
}

TEST(Files, PicturesOfOtherKindsComeInAsPng) {
  for (const std::u16string name : {u"foreign.webp", u"foreign.avif", u"foreign.tif", u"foreign.svg"}) {
    TDoc doc;
    const TShape* shape = doc.CreatePictureShape(Fixture("pictures/") + name);
    ASSERT_TRUE(shape) << WideToUtf8(name);
    EXPECT_EQ(shape->Graphic->Kind, pkPng);
    EXPECT_EQ(shape->Props.NaturalWidth, 11 * 15);
    EXPECT_EQ(shape->Props.NaturalHeight, 9 * 15);
    const std::unique_ptr<TBitmap> bitmap = shape->Graphic->GetBitmap();
    // Three bytes to the pixel, so this is the last of the 11 in the first row, which has to be
    // red.
    const uint8_t* corner = bitmap->GetScanLine(0) + 3 * 10;  // blue, green, red
    EXPECT_TRUE(corner[2] > 200 && corner[0] < 60 && corner[1] < 60) << WideToUtf8(name);
  }
}

TEST(Files, ADrawingBringsInNoOtherFile) {
  TDoc doc;
  const TShape* shape = doc.CreatePictureShape(
      Write("<svg xmlns='http://www.w3.org/2000/svg' xmlns:xlink='http://www.w3.org/1999/xlink' width='9' height='9'>"
            "<image xlink:href='" +
            FixtureFile("pictures/bmp24.bmp") + "' width='9' height='9'/></svg>"));
  ASSERT_TRUE(shape);
  // The drawing itself is accepted, but a single colour shows that nothing of the linked picture
  // was painted.
  EXPECT_EQ(shape->Graphic->GetColourCount(), 1);
}

TEST(Files, PicturesOfAnEncryptedDocumentNeverLieOnTheDisk) {
  TDoc doc, again;
  ASSERT_TRUE(doc.LoadBytes("{\\rtf1 a\\par}"));
  TShape* shape = doc.CreatePictureShape(Fixture("pictures/colour.jpg"));
  ASSERT_TRUE(shape);
  doc.Pars[0]->Content.InsertTag(0, tkShape, shape->Handle());
  // Noted before saving, while the picture still has a file whose disappearance can be checked.
  const std::u16string copy = shape->Graphic->FileName();
  const std::string data = shape->Graphic->ReadData();
  // The second document gets the password in advance, as no TAnswers is there to be asked.
  again.Password = doc.Password = EncryptString("mot de passe");
  const std::u16string name = Write("");
  doc.SaveFile(name, dfCOD);
  EXPECT_FALSE(GetFileInfo(copy).Exists);
  EXPECT_EQ(shape->Graphic->ReadData(), data);
  // Lets go of the file, which the next document would otherwise open as a copy.
  doc.File.reset();
  ASSERT_TRUE(again.LoadFile(name));
  ASSERT_EQ(again.Shapes.Count(), 1);
  EXPECT_TRUE(again.Shapes[0]->Graphic->FileName().empty());
  EXPECT_TRUE(again.Shapes[0]->Graphic->SameData(*shape->Graphic));
  EXPECT_GT(again.Shapes[0]->Graphic->GetPixelSize().cx, 0);

  // Nor do those of its copies, not even for a moment.
  const int watch = inotify_init1(IN_NONBLOCK);
  ASSERT_GE(inotify_add_watch(watch, WideToUtf8(GetTempFolder()).c_str(), IN_CREATE), 0);
  again.Selection = again.GetDocumentRange();
  DuplicateSelection(again);
  EXPECT_EQ(again.Shapes.Count(), 2);
  // The picture must really be in the page; otherwise the silence of the watch would prove
  // nothing.
  EXPECT_NE(html::MakeClipboardHtml(CopySelection(again).Data).find("<img"), std::string::npos);
  EXPECT_EQ(html::MakeExportCopy(again)->Shapes.Count(), 2);
  char event[4096];
  // No event means that no file was created in the temporary folder, not even one deleted again
  // straight away.
  EXPECT_LT(read(watch, event, sizeof event), 0);
  close(watch);
}

TEST(Files, PicturesAreCompressedAndComeBack) {
  TPNGImage picture;
  picture.SetPixelFormat24();
  picture.SetSize(20, 20);
  for (int y = 0; y < 20; y++) {
    // A row is 60 bytes, 20 pixels of three. The values wrap at 256 and give far more than the
    // four colours allowed after compressing.
    for (int x = 0; x < 60; x++) picture.GetScanLine(y)[x] = static_cast<uint8_t>(y * y * 13 + x * x * 7);
  }
  TMemoryStream stream;
  picture.SaveToStream(stream);
  TDoc doc;
  ASSERT_TRUE(doc.LoadBytes("{\\rtf1 a\\par}"));
  TShape* shape = doc.CreatePictureShape(Write(stream.Bytes()));
  ASSERT_TRUE(shape);
  EXPECT_EQ(shape->Props.NaturalWidth, 300);
  const std::string before = shape->Graphic->ReadData();
  doc.CompressPictures(1);
  EXPECT_LE(shape->Graphic->GetColourCount(), 4);
  doc.Undo();
  // Undo has to bring back the very bytes, not just a picture that looks the same.
  EXPECT_EQ(shape->Graphic->ReadData(), before);
}

}  // namespace
