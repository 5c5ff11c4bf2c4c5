// Fields within the code of another one. In the code they stand in braces, as their author would type them:
// IF { PAGE } = 1 "…". Files have real fields there.
#pragma once

#include <cstdint>
#include <string_view>
#include <vector>

struct TCodePart {
  enum TKind : uint8_t { Text, FieldBegin, FieldEnd } Kind;
  std::u16string_view Code;  // of a Text
  int Type = -1;             // of the field that begins (TFieldType)
};
// A brace that belongs to no field is text.
std::vector<TCodePart> PartFieldCode(std::u16string_view code);
bool HoldsFields(std::u16string_view code);
