// The properties of shapes that documents hold, by name and number.
#include "foundation/text/Tables.h"
#include "foundation/text/Text.h"

namespace {

// Can't be mistaken for a default in the table, where the others are 0 or positive. It also
// answers for an unknown id.
constexpr int32_t None = INT32_MIN;

// Both searches run from the top and stop at the first match, so names (case ignored) and ids must
// stay unique. The order of rows is free.
constexpr struct {
  const char* Name;
  int Id;
  int32_t Default;
} ShapeProps[] = {
    {"alignHR", 916, 0},
    {"dxHeightHR", 917, None},
    {"dxWidthHR", 918, None},
    {"dxWrapDistLeft", 900, 114305},
    {"dxWrapDistRight", 902, 114305},
    {"dyWrapDistBottom", 903, 0},
    {"dyWrapDistTop", 901, 0},
    {"fBehindDocument", 954, 0},
    {"fFilled", 443, None},
    {"fHorizRule", 948, None},
    {"fillColor", 385, 0xFFFFFF},
    {"fLayoutInCell", 944, 1},
    {"fLine", 508, None},
    {"fLockAspectRatio", 120, 0},
    {"fNoshadeHR", 947, None},
    {"fStandardHR", 946, None},
    {"fullHeight", 0x10001, None},
    {"fullScaleX", 0x10002, None},
    {"fullScaleY", 0x10003, None},
    {"fullWidth", 0x10000, None},
    {"pctHR", 915, None},
    {"pib", 260, None},
    {"posh", 911, 0},
    {"posrelh", 912, 2},
    {"posrelv", 914, 2},
    {"posv", 913, 0},
    {"pWrapPolygonVertices", 899, None},
    {"shapeType", 1, None},
};

}  // namespace

// "FLINE" gives 508, like "fLine".
int ShapePropId(std::string_view name) {
  for (const auto& prop : ShapeProps)
    if (SameTextAscii(prop.Name, name)) return prop.Id;
  return -1;
}

// The view points at a literal of the table and stays valid for the whole run.
std::string_view ShapePropName(int id) {
  for (const auto& prop : ShapeProps)
    if (prop.Id == id) return prop.Name;
  return {};
}

// Id 900 gives 114305. Id 260, known but without a default, and an unlisted id both give
// INT32_MIN, so only ShapePropName tells them apart.
int32_t ShapePropDefault(int id) {
  for (const auto& prop : ShapeProps)
    if (prop.Id == id) return prop.Default;
  return None;
}
