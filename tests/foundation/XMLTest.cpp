/*
 * Checks reading XML into a tree, searching that tree and writing it out again. The reader is
 * lenient: broken input gives whatever could be understood, down to an empty text. TXMLReading
 * chooses how blanks and text are treated. Searches that fail return the shared XMLNullNode
 * instead of a null pointer, so calls can be chained without checks, and nothing may ever be
 * stored in that node.
 */
#include "foundation/streams/XML.h"

#include <gtest/gtest.h>

#include "foundation/text/Encoding.h"

namespace {

std::u16string TextOf(std::string_view xml, const TXMLReading& reading = {}) {
  // The tree is a temporary that is gone after this statement, so the text is copied out.
  return std::u16string(ParseXML(std::string(xml), reading)->Text);
}

TEST(XML, TextAndReferences) {
  // Unknown, empty, overflowing and control references vanish, while an & that starts no reference
  // stays as text. A line break with its indentation becomes one space, a wrong end tag closes the
  // open element, and a second root is ignored.
  const struct {
    std::string_view Xml;
    std::u16string_view Text;
  } cases[] = {
      {"<a>x &amp; y&#65;&#x42;&nothing;</a>", u"x & yAB"},
      {"<a>&#128512;&#x1F600;😀</a>", u"😀😀😀"},
      {"<a>un\r\n   deux</a>", u"un deux"},
      {"<a>&#xFFFFFFFFFF;&#;&#x;&#1;&&lt</a>", u"&&lt"},
      {"<a>un<b/>deux</a>", u"undeux"},
      {"<a><![CDATA[<b> & ]]]]>&gt;</a>", u"<b> & ]]>"},
      {"<!DOCTYPE a [<!ENTITY e '>'> ]><?xml?><a>x</a><a>y</a>", u"x"},
      {"<a>x</wrong>y", u"x"},
      {"<a>\xC3", u""},
      {"<a", u""},
      {"", u""},
      {"<>x</>", u""},
  };
  for (const auto& c : cases) EXPECT_EQ(TextOf(c.Xml), c.Text) << c.Xml;
}

TEST(XML, Attributes) {
  // Quoted values may hold slashes, angle brackets and the other quote. The unquoted z=3 is
  // skipped, and neither it nor the stray slash stops the attributes behind them from being read.
  const TXMLTree tree = ParseXML("<a x=\"1/2 > '\" y='&quot;é' z=3 w:v = \"9\" / e=\"\"/>");
  EXPECT_EQ(tree->Attr("x"), u"1/2 > '");
  EXPECT_EQ(tree->Attr("y"), u"\"é");
  EXPECT_FALSE(tree->HasAttr("z"));
  EXPECT_EQ(tree->Attr("w:v"), u"9");
  EXPECT_TRUE(tree->HasAttr("e"));
  EXPECT_FALSE(tree->HasAttr("w:x"));
  // A missing attribute and an empty one both give an empty text; HasAttr tells them apart.
  EXPECT_EQ(tree->Attr("w:x"), u"");
}

TEST(XML, WhereBlanksCount) {
  EXPECT_EQ(TextOf("<a> x </a>"), u" x ");
  EXPECT_EQ(TextOf("<a> x </a>", {.TrimText = true}), u"x");
  // xml:space in the document wins over TrimText.
  EXPECT_EQ(TextOf("<a xml:space=\"preserve\"> x </a>", {.TrimText = true}), u" x ");
  EXPECT_EQ(TextOf("<a>\n  <b/>\n</a>"), u"");
  const TXMLTree odf = ParseXML("<text:list> x <text:span> y </text:span></text:list>", {.OdfText = true});
  EXPECT_EQ(odf->Text, u"x");
  // In ODF mode the list loses its outer blanks, but those of a span count.
  EXPECT_EQ(odf->FindChild("text:span")->Text, u" y ");
  const TXMLTree nodes = ParseXML("<p>a<b/>c</p>", {.TextNodes = true});
  std::string order;
  // Name and text are run together: the text nodes are called content:vlt and hold a and c, while
  // b has no text.
  for (const TXML* child : *nodes.Root()) order += std::string(child->Name) + WideToUtf8(child->Text) + " ";
  EXPECT_EQ(order, "content:vlta b content:vltc ");
}

TEST(XML, Searches) {
  const TXMLTree tree = ParseXML("<r><a k='1'/><b/><a k='2'><c>12</c></a></r>");
  EXPECT_EQ(tree->FindChildWithAttr("a", "k", u"2")->FindChild("c")->GetTextInt(0), 12);
  EXPECT_EQ(tree->FindChild2("z", "b")->Name, "b");
  EXPECT_EQ(tree->FindChild("z"), XMLNullNode);
  EXPECT_EQ(XMLNullNode->FindChild("a")->FindChildByKey(0), XMLNullNode);
  // The node is shared by all failed searches, so what is added to it must be dropped.
  XMLNullNode->AddChild("a")->AddAttr("b", "c");
  EXPECT_FALSE(XMLNullNode->HasChildren() || XMLNullNode->FirstAttr());
}

TEST(XML, WrittenIsReadBack) {
  TXMLTree tree("w:document");
  tree->PreserveSpace = true;
  tree->AddSchemaAttr("xmlns:w", "/wordprocessingml/2006/main");
  TXML* text = tree->AddWChild("t");
  text->AddWVal("\"<é😀>\t'");
  // U+0001 and half a surrogate pair cannot be written in XML and are left out, which leaves two
  // spaces before the c.
  text->SetText(u" a < b & \u0001\xD83D c😀");
  TXML* comment = tree->AddChild("vlt:note");
  comment->IsComment = true;
  // A comment may not contain two hyphens in a row, so the second of a pair is written as a
  // reference and turned back on reading. The text is split from the name at the first equals
  // sign, so later ones survive.
  comment->SetText(u"é --> x=y ----");
  tree->AddChild("empty");
  const std::string xml = tree.ToText(XMLProlog);
  EXPECT_EQ(xml, std::string(XMLProlog) +
                     "<w:document xmlns:w=\"http://schemas.openxmlformats.org/wordprocessingml/2006/main\">"
                     "<w:t w:val=\"&quot;&lt;é😀&gt;&#9;&apos;\" xml:space=\"preserve\"> a &lt; b &amp;  c😀</w:t>"
                     "<!-- vlt:note=é -&#45;> x=y -&#45;-&#45; --><empty/></w:document>");
  const TXMLTree read = ParseXML(xml, {.TrimText = true});
  EXPECT_EQ(read->FindChild("w:t")->Text, u" a < b &  c😀");
  EXPECT_EQ(read->FindChild("w:t")->Attr("w:val"), u"\"<é😀>\t'");
  EXPECT_EQ(read->FindChild("vlt:note")->Text, u"é --> x=y ----");
  // A lone E9 byte is not valid UTF-8, so it is read in the user's code page.
  EXPECT_EQ(ParseXML("<a><!-- vlt:x=\xE9 --></a>")->FindChild("vlt:x")->Text, CodePageToWide("\xE9", UserAnsiCodePage));
}

TEST(XML, DepthAndRepetitionDoNoHarm) {
  std::string deep;
  for (int i = 0; i < 200000; ++i) deep += "<a>x";
  const TXMLTree tree = ParseXML(deep);
  int depth = 0;
  for (const TXML* node = tree.Root(); node != XMLNullNode; node = node->FindChild("a")) ++depth;
  // Elements nested deeper than 1000 levels are not put into the tree as further levels.
  EXPECT_EQ(depth, 1000);
  std::string runs = "<a>";
  for (int i = 0; i < 200000; ++i) runs += "x<b/>";
  EXPECT_EQ(ParseXML(runs)->Text.size(), 200000u);
  TXMLTree built("a");
  TXML* node = built.Root();
  for (int i = 0; i < 200000; ++i) node = node->AddChild("a");
  // The innermost element is written as <a/>, 4 characters, and each of the 200000 around it adds
  // <a></a>, 7 more.
  EXPECT_EQ(built.ToText("").size(), 200000u * 7 + 4);
}

}  // namespace
