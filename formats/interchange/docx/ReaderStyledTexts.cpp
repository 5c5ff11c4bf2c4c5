// Finds the texts of character styles that headers, or the text itself, show by fields.
#include <algorithm>

#include "document/model/FieldCodes.h"
#include "document/model/StyledTexts.h"
#include "formats/interchange/docx/Reader.h"
#include "foundation/text/Text.h"

namespace docx {

namespace {

// Those of fields, each in a line of its own.
void CollectCodes(const TXML* node, std::u16string& codes) {
  // Texts of w:instrText are joined without a break, so a code split over several runs is whole
  // again. A w:fldChar ends the line, which keeps neighbouring fields apart.
  for (const TXML* child : *node) {
    if (child->Name == "w:instrText") codes += child->Text;
    if (child->Name == "w:fldSimple") codes.append(u"\r").append(child->Attr("w:instr")).append(u"\r");
    if (child->Name == "w:fldChar") codes += u'\r';
    CollectCodes(child, codes);
  }
}

struct TPassage {
  const TXML *First, *Last;
  std::u16string Text;
};

// open: whether what comes next belongs to the last one.
void CollectPassages(const TXML* node, std::u16string_view style, std::vector<TPassage>& passages, bool& open) {
  for (const TXML* child : *node) {
    // A passage never goes on into another paragraph. As open is shared by the recursion, it does
    // go on through wrappers such as hyperlinks.
    open &= child->Name != "w:p";
    if (child->Name != "w:r") {
      CollectPassages(child, style, passages, open);
      continue;
    }
    std::u16string text;
    for (const TXML* item : *child) {
      if (item->Name == "w:t") text += item->Text;
    }
    // Runs without text neither end nor extend a passage. Two styled runs "First" and " part"
    // become one passage, "First part"; an unstyled run with text between them makes two.
    if (text.empty()) continue;
    const bool styled = Val(child->FindChild("w:rPr")->FindChild("w:rStyle")) == style;
    if (styled && !open) passages.push_back({.First = child, .Last = child, .Text = {}});
    if (styled) {
      passages.back().Last = child;
      passages.back().Text += text;
    }
    open = styled;
  }
}

}  // namespace

void TReader::FindStyledTexts() {
  std::u16string codes;
  CollectCodes(parts_.Main().Root, codes);
  // Needs sections_ still complete, because Section() removes entries during the walk.
  for (const TXML* section : sections_) {
    for (const TXML* reference : *section) {
      const TRelationship& area = parts_.Main().Related(reference->Attr("r:id"));
      if (!area.External && !area.Target.empty()) CollectCodes(parts_.ByName(area.Target).Root, codes);
    }
  }
  constexpr std::u16string_view keyword = u"STYLEREF ";
  for (size_t at = codes.find(keyword); at != codes.npos; at = codes.find(keyword, at + 1)) {
    // The code reaches to the next line break, or to the end of the text if there is none.
    const std::u16string code = codes.substr(at, codes.find(u'\r', at) - at);
    const TStyleRefField reference = ParseStyleRefField(doc_.Styles, code);
    if (reference.StyleIndex < 0) FindStyledText(reference.StyleName);
  }
}

// Where the style has several texts, each page may show another: a bookmark can't stand for them.
void TReader::FindStyledText(const std::u16string& name) {
  const std::u16string bookmark = BookmarkOfCharStyle(name);
  // Several fields may name the same style; one search is enough.
  if (std::ranges::count(markedTexts_, bookmark, &TMarkedText::Bookmark) > 0) return;
  for (const TXML* style : *parts_.ByKind("styles").Root) {
    // Fields give the name of a style but runs cite its w:styleId, so the name is first looked up
    // among the character styles.
    if (style->Attr("w:type") != u"character" || CompareTextW(Val(style->FindChild("w:name")), name) != 0) continue;
    std::vector<TPassage> passages;
    bool open = false;
    CollectPassages(parts_.Main().Root, style->Attr("w:styleId"), passages, open);
    // True for an empty list as well, without touching passages[0]; hence the second condition
    // below. The bookmark covers the first of several equal passages.
    const bool same =
        std::ranges::all_of(passages, [&](const TPassage& passage) { return passage.Text == passages[0].Text; });
    if (same && !passages.empty()) markedTexts_.push_back({passages[0].First, passages[0].Last, bookmark});
  }
}

}  // namespace docx
