// Documents of every kind come into all others, as files and through the clipboard. Whatever the pages, headers and
// lists: the text that was there looks as before.
#include <gtest/gtest.h>

#include <map>

#include "editing/Actions.h"
#include "formats/Document.h"
#include "formats/paste/Copy.h"
#include "foundation/files/Files.h"
#include "foundation/text/Encoding.h"
#include "tests/helpers/DescribeDocument.h"

namespace {

// Where the list of the headings begins and what it shows, the format of their style, and the text. Each @ is the name
// of the document.
constexpr struct {
  // Label is written directly behind \levelstartat: it holds the first number and a \leveltext
  // group that Write closes, and null leaves the list out. In the simple kind paragraph 0 is "@a",
  // 1 is "@b@d" and 2 is "@c"; the places in the first test count on such a layout.
  const char *Name, *Label, *Format, *Text;
} Kinds[] = {
    {"simple", nullptr, "", R"(\s1 @a\par\pard @b@d\par @c)"},
    {"empty heading", nullptr, "", R"(\s1 @a\par\pard @b@d\par @c\par\s1)"},
    {"headers", nullptr, "", R"({\header @haut\par}{\footer @pied\par}\s1 @a\par\pard @b@d\par @c)"},
    {"title page", nullptr, "", R"(\titlepg{\headerf @titre\par}{\header @haut\par}\s1 @a\par\pard @b@d\par @c)"},
    {"even pages", nullptr, "", R"(\facingp{\headerl @haut\par}{\headerr @haut\par}\s1 @a\par\pard @b@d\par @c)"},
    {"two sections", nullptr, "", R"({\header @haut\par}\s1 @a\sect\sectd\pard @b@d\par @c)"},
    {"two headers", nullptr, "", R"({\header @haut\par}\s1 @a\sect\sectd{\header @deux\par}\pard @b@d\par @c)"},
    {"two columns", nullptr, "", R"({\header @haut\par}\s1 @a\sect\sectd\sbknone\cols2\pard @b@d\par @c)"},
    {"title above columns", nullptr, "", R"({\header @haut\par}\s1 @a\par\pard\sect\sectd\sbknone\cols2 @b@d\par @c)"},
    {"turned middle", nullptr, "",
     R"(\s1 @a\sect\sectd\lndscpsxn\pgwsxn16838\pghsxn11906\pard @b@d\sect\sectd\pgwsxn11906\pghsxn16838 @c)"},
    {"turned end", nullptr, "",
     R"({\header @haut\par}\s1 @a\sect\sectd\lndscpsxn\pgwsxn16838\pghsxn11906\pard @b@d\par @c)"},
    {"annex", nullptr, "",
     R"(\s1 @a\par\pard @b@d\sect\sectd\lndscpsxn\pgwsxn16838\pghsxn11906{\footer @annexe\par}@c)"},
    {"turned", nullptr, "",
     R"(\sectd\lndscpsxn\pgwsxn16838\pghsxn11906{\footer @pied\par}\s1 @a\par\pard @b@d\par @c)"},
    {"in columns", nullptr, "", R"(\sectd\cols2\s1 @a\par\pard @b@d\par @c)"},
    {"numbered", R"(1{\leveltext\'02\'00.)", "", R"(\s1\ls1 @a\par\pard\f1 @b@d\par @c)"},
    {"numbered from 2", R"(2{\leveltext\'02\'00.)", "", R"(\s1\ls1 @a\par\pard @b@d\par @c)"},
    {"not numbered", R"(1{\leveltext\'00)", "", R"(\s1\ls1 @a\par\pard @b@d\par @c)"},
    {"page breaks", nullptr, R"(\pagebb)", R"(\s1\pagebb @a\par\pard @b@d\par\s1\pagebb @c)"},
};

std::string Write(size_t kind, char name) {
  const auto& [_, label, format, text] = Kinds[kind];
  std::string rtf = R"({\rtf1\paperw11906\paperh16838{\fonttbl{\f0 Arial;}{\f1 Courier;}})", list;
  if (label) {
    rtf += R"({\*\listtable{\list{\listlevel\levelnfc0\levelstartat)" + std::string(label) +
           R"(;}}\listid1}}{\*\listoverridetable{\listoverride\listid1\ls1}})";
    list = R"(\ls1{\*\stloverrides\ls1})";
  }
  // The \par behind the text ends its last paragraph, and \pard\par adds an empty one without
  // style. That is paragraph 3 in the simple kind, one of the places to paste at.
  rtf += R"({\stylesheet{Normal;}{\s1)" + list + format + " heading 1;}}" + text + R"(\par\pard\par})";
  // Replaced last, so the text, the headers and the footers all bear the letter: "@a" becomes "ta"
  // and "@haut" becomes "thaut". The letters s and t tell the words of the two documents apart
  // after they have met.
  std::ranges::replace(rtf, '@', name);
  return rtf;
}

// Page joins header, footer and measures to one string for exact comparison, while Headers keeps
// the first two apart for the looser rules on text that comes in.
struct TLook {
  std::string Page, Label, Font;
  std::vector<std::string> Headers;  // that of the page, and its footer
  int Columns;
  bool Turned, OnTitlePage = false;
};

// Of the words of one document. A title page is the one on which it begins, if any.
std::map<std::string, TLook> Look(TDoc& doc, char name) {
  std::map<std::string, TLook> looks;
  doc.RenumberLists();
  doc.PaginateAll();
  const TPage* start = nullptr;
  const auto look = [&](int index, const std::string& text, size_t offset) {
    TPar& par = *doc.Pars[index];
    const TPage* page = doc.GetPageOfLine(*par.Lines[0]);
    if (!start) start = page;
    const TPageSetup& setup = page->Section->PageSetup;
    // A word that is there twice gets a second pair of headers and measures in the same entry, so
    // its Page no longer equals the one before: duplicated text fails too.
    TLook& look = looks[text.substr(offset, 2)];
    for (const TField* header : {page->HeaderField, page->FooterField}) {
      // No header and an empty one both read as ^p, so the two count as the same look.
      const std::u16string shown = header ? doc.GetText(doc.GetFieldRange(*header), stCodes) : u"^p";
      const bool title = page == start && shown.ends_with(u"titre^p");
      // On the page of the first word found, the header of a title page is noted as if it were the
      // ordinary one: "ttitre^p" becomes "thaut^p". So a text may leave or enter the title page
      // without a difference in Page, and OnTitlePage keeps what is lost by that.
      look.Headers.push_back(title ? WideToUtf8(shown.substr(0, 1)) + "haut^p" : WideToUtf8(shown));
      look.Page += look.Headers.back();
      look.OnTitlePage |= title;
    }
    for (const int32_t measure : {setup.Width, setup.Height, setup.Left, setup.Right, setup.Top, setup.Bottom,
                                  doc.Sections[0]->PageSetup.EvenOddHeaders})
      look.Page += " " + std::to_string(measure);
    // Asked of the section of the paragraph, not of the page: with \sbknone a section goes on in
    // the middle of a page, so one page can hold parts with one column and with two.
    look.Columns = doc.GetSection(index)->Format.ColumnCount;
    look.Turned = setup.Width > setup.Height;
    look.Label = WideToUtf8(par.GetListNumberText());
    // Other headings in front shift the numbers, so only what stands around them counts: "1." and
    // "2." both leave ".".
    std::erase_if(look.Label, [](char c) { return c >= '0' && c <= '9'; });
    look.Font = WideToUtf8(FontManager->FontOf(par.GetPlainFormat(static_cast<int>(offset) + 1))->Name);
  };
  for (int index = 0; index <= doc.GetStoryEnd(stMainText); index++) {
    const std::string text = WideToUtf8(doc.Pars[index]->GetText());
    for (size_t i = text.find(name); i != text.npos; i = text.find(name, i + 1)) look(index, text, i);
  }
  return looks;
}

// What comes in keeps its words, labels and turned pages, and columns that only a part of it has. It has headers where
// the others have some.
TEST(Joining, TheTextThatWasThereKeepsItsLook) {
  for (size_t from = 0; from < std::size(Kinds); from++) {
    const std::u16string name = Utf8ToWide(testing::TempDir() + "apport.rtf");
    SaveFileBytes(name, Write(from, 's'));
    TDoc source;
    ASSERT_TRUE(source.LoadBytes(Write(from, 's')));
    const auto brought = Look(source, 's');
    // The whole has to be copied before the selection shrinks to paragraph 0 and the first two
    // letters of paragraph 1, from which the third way is copied.
    source.SelectRanges(source.GetMainTextRange());
    const TPasteData whole = CopySelection(source);
    source.Select(0, 0, 1, 2);
    const struct {
      const char* Name;
      TPasteData Data;
    } ways[] = {{"file", {.Source = TPasteData::File, .Text = name}}, {"copy", whole}, {"part", CopySelection(source)}};
    for (size_t to = 0; to < std::size(Kinds); to++) {
      TDoc doc;
      ASSERT_TRUE(doc.LoadBytes(Write(to, 't')));
      const auto before = Look(doc, 't');
      // Taken after Look, because that renumbers and paginates the document; each Undo below must
      // come back to exactly this.
      const std::string all = DescribeDocument(doc);
      for (const auto& [way, data] : ways) {
        for (const TDocPos place : {TDocPos{0, 0}, {0, 2}, {1, 0}, {1, 2}, {2, 2}, {3, 0}}) {
          SCOPED_TRACE(std::string(Kinds[from].Name) + " as a " + way + " into " + Kinds[to].Name + " at " +
                       std::to_string(place.Par) + "," + std::to_string(place.Offset));
          doc.SetCaretAt(place.Par, place.Offset, INT32_MAX, cfClearSelection);
          const std::string here = {'t', "abcc"[place.Par]};  // the last, empty one stands on the pages of "c"
          ASSERT_TRUE(Paste(doc, data));
          const auto after = Look(doc, 't');
          const bool joins = place.Offset > 0 &&
                             data.Source != TPasteData::File;  // then the paragraph looks like the one that comes in
          for (const auto& [text, look] : before) {
            const auto now = after.find(text);
            ASSERT_NE(now, after.end()) << text;
            EXPECT_EQ(now->second.Page, look.Page) << text;
            EXPECT_EQ(now->second.Columns, look.Columns) << text;
            EXPECT_TRUE(joins || now->second.Label == look.Label) << text << now->second.Label;
            EXPECT_EQ(now->second.Font, look.Font) << text;
          }
          // A paste in paragraph 0 may change whether "ta" stands on a title page; one further
          // down may not.
          EXPECT_TRUE(place.Par == 0 || after.at("ta").OnTitlePage == before.at("ta").OnTitlePage);
          const auto come = Look(doc, 's');
          for (int par = 0; par < doc.Pars.Count(); par++) {
            EXPECT_TRUE(doc.GetParLength(par) > 1 || doc.Pars[par]->GetListNumberText().empty()) << par;
          }
          const bool keepsPages = data.Source == TPasteData::File || source.Sections.size() > 1;
          for (const auto& [text, look] : brought) {
            // The part lacks some of the words in brought, so nothing below is asked of it.
            if (data.Data == ways[2].Data.Data) break;
            const auto now = come.find(text);
            ASSERT_NE(now, come.end()) << text;
            EXPECT_TRUE(!keepsPages || now->second.Turned || !look.Turned) << text;
            EXPECT_TRUE(source.Sections.size() == 1 || now->second.Columns >= look.Columns) << text;
            for (const size_t part : {0, 1}) {
              const std::string& shown = now->second.Headers[part];
              // A header fits when a word that was there had it on a page turned like that of
              // "ta", like the present one, or at the place itself.
              const bool isOfPlace = std::ranges::any_of(before, [&](const auto& other) {
                const bool turned = other.second.Turned;
                return shown == other.second.Headers[part] &&
                       (turned == before.at("ta").Turned || turned == now->second.Turned || other.first == here);
              });
              // From "turned" as a file into "simple", no page there is turned, so "spied^p" has
              // to stay as the footer. The header is empty, so this rule doesn't bind it.
              const bool keepsOwn = keepsPages && look.Turned && look.Headers[part] != "^p" &&
                                    std::ranges::none_of(before, [](const auto& other) { return other.second.Turned; });
              EXPECT_TRUE((isOfPlace && !keepsOwn) || shown == look.Headers[part]) << text << shown;
            }
            EXPECT_FALSE(now->second.Page.starts_with("^p") && before.at("ta").Page.starts_with("thaut")) << text;
            // Headings take the label of the headings that were there: from "numbered" into
            // "simple", "sa" loses its point, and the other way round it gets one. The remaining
            // words keep theirs.
            const bool isHeading = text == "sa" || (text == "sc" && Kinds[from].Name == std::string("page breaks"));
            EXPECT_TRUE(joins || now->second.Label == (isHeading ? before.at("ta").Label : look.Label))
                << text << now->second.Label;
          }
          // One step has to take back the whole paste. The ASSERT stops here because the later
          // places would otherwise start from another text.
          doc.Undo();
          ASSERT_EQ(FirstDifference(DescribeDocument(doc), all), "");
        }
      }
    }
  }
}

// Whoever changes a header changes it on all pages but those that came with their own.
TEST(Joining, TheTextBehindGoesOnWithTheHeadersBefore) {
  const std::string turned = "\\sectd\\lndscpsxn\\pgwsxn16838\\pghsxn11906 ", upright = "\\sect\\sectd ";
  const std::u16string name = Utf8ToWide(testing::TempDir() + "annexe.rtf");
  for (const std::string own : {"", "{\\header propre\\par}"}) {
    for (const int par : {0, 1, 2}) {
      SCOPED_TRACE(own + std::to_string(par));
      SaveFileBytes(name, "{\\rtf1 " + own + "a\\sect" + turned + "b" + upright + "c\\par}");
      TDoc doc;
      ASSERT_TRUE(doc.LoadBytes("{\\rtf1{\\header ancien\\par}un\\par deux\\par trois" + upright + "quatre\\par}"));
      doc.SetCaretAt(par, 0, INT32_MAX, cfClearSelection);
      ASSERT_TRUE(Paste(doc, {.Source = TPasteData::File, .Text = name}));
      doc.UpdateSectionRanges();
      // Gives the header field itself, not its text, so equal results mean one shared header: a
      // change to it shows on all these pages.
      const auto shown = [&](const char16_t* text) {
        for (int i = 0; i <= doc.GetStoryEnd(stMainText); i++) {
          if (doc.Pars[i]->GetText().starts_with(text)) return doc.GetSection(i)->GetShownHeader(hsHeader);
        }
        return static_cast<TField*>(nullptr);
      };
      // Without this, two missing headers would pass as equal below.
      EXPECT_NE(shown(u"un"), nullptr);
      for (const char16_t* text : {u"deux", u"trois", u"quatre"}) EXPECT_EQ(shown(text), shown(u"un"));
      EXPECT_EQ(shown(u"b") == shown(u"un"), own.empty());
    }
  }
}

}  // namespace
