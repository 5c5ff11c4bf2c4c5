// What the attributes of elements say. Whatever is absent or makes no sense gives the fallback, or changes nothing.
#pragma once

#include "formats/interchange/docx/Vocabulary.h"
#include "foundation/streams/XML.h"

namespace docx {

constexpr int32_t LongestLength = 31680;  // twips

inline bool Exists(const TXML* node) { return node != XMLNullNode; }
inline std::u16string_view Val(const TXML* node) { return node->Attr("w:val"); }

int32_t ToNumber(std::u16string_view text, int32_t fallback);  // one with a unit of length gives twips
inline int32_t Number(const TXML* node, std::string_view attr, int32_t fallback) {
  return ToNumber(node->Attr(attr), fallback);
}
inline int32_t NumberVal(const TXML* node, int32_t fallback) { return ToNumber(Val(node), fallback); }
int32_t HalfPointsVal(const TXML* node, int32_t fallback);  // as sizes of letters are counted

inline bool IsTrue(std::u16string_view text) { return text == u"1" || text == u"true" || text == u"on"; }
inline bool IsOn(const TXML* node) { return Exists(node) && (!node->HasAttr("w:val") || IsTrue(Val(node))); }
inline bool DrawsLine(const TXML* border) { return Exists(border) && Val(border) != u"nil" && Val(border) != u"none"; }

TDocColor ToColor(std::u16string_view text);
TDocColor ReadShading(const TXML* shading, TDocColor fallback);
void ReadBorder(const TXML* node, TBorder& border);
inline const TXML* FindSide(const TXML* node, const TSide& side) { return node->FindChild2(side.Name, side.OtherName); }

// The one to read among the alternatives that mc:AlternateContent offers.
const TXML* ChooseBranch(const TXML* alternatives);

}  // namespace docx
