// Plain text: encodings and ends of lines.
#include <gtest/gtest.h>

#include "formats/Document.h"
#include "formats/native/text/TextWriter.h"
#include "formats/paste/Copy.h"
#include "foundation/core/DocFormats.h"
#include "foundation/streams/Streams.h"
#include "foundation/text/Encoding.h"

namespace {

// One text and what the reader must find in it by itself. LoadBytes is told only that it is plain
// text, so Codec and Breaks check what was detected, and First checks the decoding.
struct TCase {
  const char* Name;
  std::string Bytes;
  TTextCodec Codec;
  TLineBreakStyle Breaks;
  std::u16string First;  // paragraph, without its mark
  // A break at the very end opens no further paragraph, so "a\nb\n" counts 2, whereas the empty
  // line in "a\r\n\r\nb" does count and gives 3.
  int Pars;
};

// Takes the number of a code page rather than a TTextCodec, so a row may be encoded in one page
// and expected back as another: the latin 9 row is written in 28605 and must be reported as
// tcWindows1252.
std::string InCodePage(std::u16string_view text, unsigned page) { return WideToCodePage(text, page); }

// A text without breaks, or with as many of one kind as of another, as "a\rb\n", is expected to be
// lbCrLf. Otherwise the more frequent kind wins: two \n against one \r\n give lbLf.
TEST(TextReader, FindsEncodingAndLineEnds) {
  const std::string french = "Où est passée la clé ? Elle était là, sur la table près de la fenêtre.";
  const std::u16string cedillas = u"Le garçon va bien, la façade aussi.", polish = u"Źródło leży dość daleko.";
  // š and ž have the same bytes in code pages 1250 and 1252 and cannot tell them apart; of the
  // two, only 1252 has è and ê.
  const std::u16string estonian = u"žest : geste. šahh : échecs. garaaž : garage. köök : élève, forêt, père, hôtel.";
  const std::u16string russian = u"Однажды весною, в час небывало жаркого заката";
  const std::u16string latin9 = u"Le cœur d'une Œuvre : 12 €, 5 k€, L'HAŸ, Škoda, Dušan, Žižek.";
  // These signs share their bytes with letters of the line above: 0xBD is ½ in code page 1252 and
  // œ in Latin 9, 0xB8 is ¸ or ž. The byte alone does not decide, so both lines must come out
  // right.
  const std::u16string signs = u"2½ tasses, ½ litre, ¼h, l´été, franc¸ais, ¨oui¨";
  // Rows with zero bytes state their length, since a plain literal would end at the first one. The
  // byte order mark is a literal of its own because "\xBFa" would take the a as another hex digit.
  // Among the DOS rows, \x15 read as § gives tcDos437 as long as the other bytes exist there; \xB7
  // is À in page 850 only, so that row expects tcDos850.
  const TCase cases[] = {
      {"ascii", "a\nb\n", tcUtf8, lbLf, u"a", 2},
      {"windows", "a\r\n\r\nb", tcUtf8, lbCrLf, u"a", 3},
      {"old mac", "a\rb\r", tcUtf8, lbCr, u"a", 2},
      {"mixed", "a\rb\n", tcUtf8, lbCrLf, u"a", 2},
      {"one differs", "a\nb\r\nc\nd", tcUtf8, lbLf, u"a", 4},
      {"utf-8", french, tcUtf8, lbCrLf, Utf8ToWide(french), 1},
      {"four bytes", "\xF0\x9F\x98\x80", tcUtf8, lbCrLf, u"\U0001F600", 1},
      {"marked",
       "\xEF\xBB\xBF"
       "a",
       tcUtf8WithBom, lbCrLf, u"a", 1},
      {"utf-16",
       std::string("\xFF\xFE"
                   "a\0\xE9\0",
                   6),
       tcUtf16, lbCrLf, u"aé", 1},
      {"big endian",
       std::string("\xFE\xFF"
                   "\0a",
                   4),
       tcUtf16BigEndian, lbCrLf, u"a", 1},
      {"unmarked utf-16", EncodeText(u"Le cœur…", tcUtf16), tcUtf16, lbCrLf, u"Le cœur…", 1},
      {"unmarked big endian", EncodeText(u"Été", tcUtf16BigEndian), tcUtf16BigEndian, lbCrLf, u"Été", 1},
      {"western", InCodePage(Utf8ToWide(french), 1252), tcWindows1252, lbCrLf, Utf8ToWide(french), 1},
      {"cedillas", InCodePage(cedillas, 1252), tcWindows1252, lbCrLf, cedillas, 1},
      {"two languages", InCodePage(estonian, 1252), tcWindows1252, lbCrLf, estonian, 1},
      {"central european", InCodePage(polish, 1250), tcWindows1250, lbCrLf, polish, 1},
      {"cyrillic", InCodePage(russian, 1251), TTextCodec(5), lbCrLf, russian, 1},
      {"cyrillic dos", InCodePage(russian, 866), tcDos866, lbCrLf, russian, 1},
      {"cyrillic unix", InCodePage(russian, 20866), tcKoi8R, lbCrLf, russian, 1},
      {"dos", InCodePage(u"Déjà reçu.", 850), tcDos850, lbCrLf, u"Déjà reçu.", 1},
      {"dos capitals", InCodePage(u"DÉPÔT DES FORÊTS", 850), tcDos850, lbCrLf, u"DÉPÔT DES FORÊTS", 1},
      {"dos german", InCodePage(u"Größe und Länge für Jürgen", 850), tcDos850, lbCrLf, u"Größe und Länge für Jürgen",
       1},
      {"dos table", InCodePage(u"│ Poids │ 3 kg │", 850), tcDos850, lbCrLf, u"│ Poids │ 3 kg │", 1},
      {"dos sentence", InCodePage(u"On est réuni. À l'unanimité, on vote.", 850), tcDos850, lbCrLf,
       u"On est réuni. À l'unanimité, on vote.", 1},
      {"dos measures", InCodePage(u"120 m², ½ hectare", 850), tcDos850, lbCrLf, u"120 m², ½ hectare", 1},
      {"dos signs", InCodePage(u"±5 %, À payer", 850), tcDos850, lbCrLf, u"±5 %, À payer", 1},
      {"dos section", "Loi de 1901, \x15 12 : r\x82serv\x82\tici", tcDos437, lbCrLf,
       u"Loi de 1901, § 12 : réservé\tici", 1},
      {"dos section and capital", "\xB7 PAYER, \x15 12", tcDos850, lbCrLf, u"À PAYER, § 12", 1},
      {"dos section alone", "ART. \x15 12", tcDos437, lbCrLf, u"ART. § 12", 1},
      {"dos printer codes",
       "\x1B"
       "Etitre\x1B"
       "F, d\x82j\x85",
       tcDos850, lbCrLf, u"←Etitre←F, déjà", 1},
      {"american dos", InCodePage(u"╞═══╡ Été", 437), tcDos437, lbCrLf, u"╞═══╡ Été", 1},
      {"macintosh", InCodePage(u"Déjà reçu, l’été.", 10000), tcMacRoman, lbCrLf, u"Déjà reçu, l’été.", 1},
      {"macintosh signs", InCodePage(u"±5 %, À payer", 10000), tcMacRoman, lbCrLf, u"±5 %, À payer", 1},
      {"macintosh spanish", InCodePage(u"¿Qué pasó mañana?", 10000), tcMacRoman, lbCrLf, u"¿Qué pasó mañana?", 1},
      {"dos lines", InCodePage(u"Garçon : 12\r\nMaître : M. Müller", 850), tcDos850, lbCrLf, u"Garçon : 12", 2},
      {"macintosh lines", InCodePage(u"Rue du Château\rHôtel, Mâcon", 10000), tcMacRoman, lbCr, u"Rue du Château", 2},
      {"square metres", InCodePage(u"3 m²", 1252), tcWindows1252, lbCrLf, u"3 m²", 1},
      {"only signs", InCodePage(u"“Oui”… – 5 €, ½ µm", 1252), tcWindows1252, lbCrLf, u"“Oui”… – 5 €, ½ µm", 1},
      {"latin 9", InCodePage(latin9, 28605), tcWindows1252, lbCrLf, latin9, 1},
      {"latin 1 signs", InCodePage(signs, 1252), tcWindows1252, lbCrLf, signs, 1},
      {"bullets", InCodePage(u"· poires\r\n· pommes", 1252), tcWindows1252, lbCrLf, u"· poires", 2},
      {"dots", InCodePage(u"Salut…", 1252), tcWindows1252, lbCrLf, u"Salut…", 1},
      {"nul", std::string("a\0b", 3), tcUtf8, lbCrLf, u"ab", 1},
  };
  for (const TCase& test : cases) {
    TDoc doc;
    // A failed load ends the test, because Pars[0] is read below; the checks that follow let the
    // other rows run on.
    ASSERT_TRUE(doc.LoadBytes(test.Bytes, dfTXT)) << test.Name;
    EXPECT_EQ(doc.TextCodec, test.Codec) << test.Name;
    EXPECT_EQ(doc.LineBreaks, test.Breaks) << test.Name;
    EXPECT_EQ(doc.Pars.Count(), test.Pars) << test.Name;
    std::u16string first = doc.Pars[0]->GetText();
    // A paragraph ended by a break carries the mark, but the last one of a text loaded like this
    // has none, so there may be nothing to remove.
    if (!first.empty() && first.back() == scParEnd) first.pop_back();
    EXPECT_EQ(WideToUtf8(first), WideToUtf8(test.First)) << test.Name;
  }
}

}  // namespace

// Each text has hardly more than one letter or sign to go by, and its byte means something else in
// code page 1252: "dû" would read "d–" and "Prix 5 £" would read "Prix 5 œ". Only the text is
// compared, not the codec that was chosen.
TEST(TextReader, OneAccentTellsTextsOfDos) {
  for (const std::u16string_view text :
       {u"Ça va", u"À l'attention de M. Dupont", u"À PAYER", u"L'île", u"Prix 5 £", u"Il est là", u"dû", u"FRANÇAIS",
        u"NOËL", u"Mâcon", u"Ô temps, suspends ton vol !", u"1ère", u"§ 3"}) {
    TDoc doc;
    ASSERT_TRUE(doc.LoadBytes(InCodePage(text, 850), dfTXT));
    EXPECT_EQ(WideToUtf8(doc.Pars[0]->GetText()), WideToUtf8(text));
  }
}

TEST(TextReader, AWrongEncodingIsCorrectedByOpeningOrInsertingAgain) {
  // Registers itself for as long as it lives, so the question about the encoding is answered here.
  // The destructor must take the pointer back, or it would outlive the object.
  struct TCodecs : TFileQuestions {
    TCodecs() { SetFileQuestions(this); }
    ~TCodecs() override { SetFileQuestions(nullptr); }
    bool AskTextCodec(std::u16string_view, std::string_view, TTextCodec& codec) override {
      // The argument goes both ways: it arrives with the reader's proposal, which is kept for the
      // check, and leaves with the answer that the file is then read in.
      Proposed = std::exchange(codec, Answer);
      return true;
    }
    TTextCodec Answer = tcUtf8, Proposed = tcUtf8;
  } codecs;
  const std::u16string name = Utf8ToWide(testing::TempDir() + "été.txt");
  SaveFileBytes(name, "\xE9t\xE9");
  // What the reader should propose next. The first time it is what it detects, tcWindows1252;
  // afterwards it is the answer given last, also when going from opening the file to inserting it.
  TTextCodec last = tcWindows1252;
  for (const bool inserts : {false, true}) {
    // Byte 0xE9 is й in code page 1251 and é in 1252, so the same three bytes show which answer
    // was used.
    for (const auto& [codec, text] : {std::pair(TTextCodec(5), u"йtй"), {tcWindows1252, u"été"}}) {
      codecs.Answer = codec;
      TDoc doc;
      ASSERT_TRUE(inserts ? Paste(doc, {.Source = TPasteData::File, .Text = name}) : doc.LoadFile(name));
      EXPECT_TRUE(doc.Pars[0]->GetText().starts_with(text)) << codec;
      // Compares with the former value of last and stores the present answer for the next round in
      // one step.
      EXPECT_EQ(codecs.Proposed, std::exchange(last, codec));
    }
  }
}

// A detection that looked only at the beginning would see 100,000 plain letters and answer tcUtf8,
// as for the ascii row above.
TEST(TextReader, AnAccentFarFromTheStartDecidesToo) {
  TDoc doc;
  ASSERT_TRUE(doc.LoadBytes(std::string(100000, 'e') + "t\xE9", dfTXT));
  EXPECT_EQ(doc.TextCodec, tcWindows1252);
  EXPECT_TRUE(doc.Pars[0]->GetText().ends_with(u"té"));
}

// The first saving of an old text must neither change it nor offer to.
TEST(TextReader, OldTextsAreWrittenBackAsTheyWere) {
  for (const TTextCodec codec : {tcDos850, tcDos437, tcMacRoman, tcDos866, tcKoi8R}) {
    // Relies on the order of TTextCodec: the three codecs for French must come before tcDos866,
    // and tcKoi8R behind it.
    const bool french = codec < tcDos866;
    const std::string bytes = EncodeText(
        french ? u"Où est passée la clé ? Là, à côté." : u"Однажды весною, в час небывало жаркого заката", codec);
    TDoc doc;
    ASSERT_TRUE(doc.LoadBytes(bytes, dfTXT));
    EXPECT_EQ(doc.WriteDocument(doc.FileOptions(dfTXT)), bytes) << codec;
  }
  // Bytes below 32 that DOS shows as signs, such as \x14 for ¶ and \x03 for ♥, stand beside a tab
  // and a form feed. Every one must come back as the same byte, with nothing noted as lost.
  const std::string american = "\xC9\xCD\xBB \x15 1, \x14 2:\t\x03 \x1B\x0E\f";
  TDoc doc;
  ASSERT_TRUE(doc.LoadBytes(american, dfTXT));
  EXPECT_EQ(doc.WriteDocument(doc.FileOptions(dfTXT)), american);
  EXPECT_FALSE(doc.LostContent);
}

TEST(TextReader, TheLettersOfLatin9AreSavedInTheEncodingOfTheDocument) {
  TDoc doc;
  // Here the bytes do change: œ is 0xBD in Latin 9 and 0x9C in code page 1252, € is 0xA4 and 0x80.
  // The text stays the same.
  ASSERT_TRUE(doc.LoadBytes("c\xBDur, 12 \xA4", dfTXT));
  EXPECT_EQ(doc.WriteDocument(doc.FileOptions(dfTXT)), "c\x9Cur, 12 \x80");
}

TEST(TextReader, AnEndlessLineOpensAsSeveralParagraphs) {
  // Steps of four letters stop at exactly 5,000,000, which the reader must cut into 3 paragraphs
  // although there is no break in them.
  std::string words;
  while (words.size() < 5'000'000) words += "mot ";
  TDoc doc;
  ASSERT_TRUE(doc.LoadBytes(words, dfTXT));
  EXPECT_EQ(doc.Pars.Count(), 3);
  EXPECT_TRUE(doc.LostContent);  // so the file is kept when the document is saved
}
