// Pictures, filled rectangles and horizontal rules: in the text like a character, or floating on the page with the text
// flowing round them. Their properties have the numbers under which files exchange them. Lengths are twips.
#pragma once

#include <climits>
#include <cstdint>
#include <memory>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "document/model/Objects.h"
#include "foundation/containers/Handles.h"
#include "foundation/managers/Formats.h"
#include "platform/Types.h"

class TBox;
class TDocGraphic;
class TDocModel;
class TField;
class TLine;
class TPage;
class TPar;

enum TShapeProp : int32_t {
  spShapeType = 1,
  spLockAspectRatio = 120,
  spPib = 260,
  spFillColor = 385,
  spFilled = 443,
  spLine = 508,
  spWrapPolygonVertices = 899,
  spWrapDistLeft = 900,  // distances are in EMU, 635 to the twip
  spWrapDistTop = 901,
  spWrapDistRight = 902,
  spWrapDistBottom = 903,
  spPosH = 911,     // 0 absolute, 1 left, 2 centre, 3 right
  spPosRelH = 912,  // 0 margins, 1 page, 2 column, 3 character, 4 left margin, 5 right margin, 6 inside, 7 outside
  spPosV = 913,     // 0 absolute, 1 top, 2 centre, 3 bottom
  spPosRelV = 914,  // 0 margins, 1 page, 2 paragraph, 3 line, 4 top margin, 5 bottom margin, 6 inside, 7 outside
  spRulePercent = 915,
  spRuleAlign = 916,
  spRuleHeight = 917,
  spRuleWidth = 918,
  spLayoutInCell = 944,
  spStandardRule = 946,
  spNoShadeRule = 947,
  spHorizRule = 948,
  spBehindDocument = 954,
  spFullWidth = 0x10000,  // natural size and scale of a picture before it was shrunk into its column or cell
  spFullHeight,
  spFullScaleX,
  spFullScaleY,
};

// Values of spPosH and spPosV, and of spPosRelH and spPosRelV. Near is left or top.
enum TShapeAlign : int32_t { saAbsolute, saNear, saCentre, saFar };
enum TShapeBase : int32_t { byMargins, byPage, byText, byLine, byNearMargin, byFarMargin, byInside, byOutside };
constexpr bool FollowsText(int32_t base) { return base == byText || base == byLine; }

enum TWrapKind : int32_t { wkInline, wkTopBottom, wkSquare, wkNone, wkTight, wkThrough };
enum TWrapSide : int32_t { wsBoth, wsLeft, wsRight, wsLarger };

constexpr int32_t EmuPerTwip = 635;
constexpr int32_t WrapPolygonUnits = 21600;  // the whole width or height

class TShapeProps {
 public:
  int32_t NaturalWidth = 0, NaturalHeight = 0;  // of the picture at 100 %
  int32_t ScaleX = 100, ScaleY = 100;           // percent
  bool UniformScale = false;                    // UniformScaleValue stands for both
  int32_t UniformScaleValue = 100;
  int32_t WrapKind = wkInline;
  int32_t WrapSide = wsBoth;
  std::vector<POINT> WrapPolygon;  // in units of WrapPolygonUnits; empty: the whole rectangle
  int32_t ZOrder = 0;
  RECT RelRect = Nowhere;             // from what the shape is placed by
  std::u16string Title, Description;  // what a picture shows, for those who can't see it; carried only

  static constexpr RECT Nowhere = {Unset, Unset, Unset, Unset};

  bool HasProp(int32_t id) const;
  int32_t GetProp(int32_t id) const;  // or the property's default
  // A default value, or Unset, takes the property away, except for spLockAspectRatio and spLayoutInCell.
  void SetProp(int32_t id, int32_t value);
  void RemoveProp(int32_t id) { SetProp(id, Unset); }
  const std::vector<std::pair<int32_t, int32_t>>& Props() const { return props_; }  // by number
  bool operator==(const TShapeProps&) const = default;

  bool HasWrapPolygon() const;  // other than the rectangle
  void GetScale(int32_t& x, int32_t& y) const;
  std::u16string GetAlternativeText() const;  // title and description, for formats that have one text
  std::string WriteRtfProps() const;

 private:
  std::vector<std::pair<int32_t, int32_t>> props_;
};

class TShape : public THandled<TShape>, public TDocObject {
 public:
  explicit TShape(TDocModel& doc);
  ~TShape();
  TShape(const TShape&) = delete;
  TShape& operator=(const TShape&) = delete;

  TDocModel* Doc;
  TShapeProps Props;
  std::unique_ptr<TDocGraphic> Graphic;

  // The anchor: where the shape's tag or anchor field stands. Kept by TPar::Normalize.
  TPar* AnchorPar = nullptr;
  int32_t AnchorChar = 0;
  TField* AnchorField = nullptr;  // of a floating shape

  bool Deleted = false;         // out of the text, kept for undo
  bool AnchorSelected = false;  // the anchor's paragraph is wholly selected

  // Its place, kept by the layout.
  TPage* PlacedPage = nullptr;
  uint8_t PlacedStory = 0;
  int PlacedColumn = 0;  // where its anchor was then
  int32_t AnchorLineStart = 0;
  RECT Rect{};                  // on the page, or in RelativeBox
  TBox* RelativeBox = nullptr;  // of a table cell
  RECT StoredRect{};            // on the page, from a reader or the mouse: counts once; all 0: none
  uint8_t DraftAlign = 0;       // in the draft views: 1 left, 2 centre, 3 right

  bool IsInline() const { return Props.WrapKind == wkInline; }
  int32_t GetWrapKind() const;  // in the draft views only two are left
  bool IsBehindText() const;
  bool IsHorizontalRule() const;
  SIZE GetSize() const;              // scaled
  SIZE GetNaturalPixelSize() const;  // each side at most 4000
  RECT GetPixelRect() const;
  int32_t GetScaleToFit(SIZE room) const;          // the largest, percent
  void FitScale(SIZE room, bool always = false);   // shrinks the picture into it, with eoShrinkPictures or always
  void MakeFillPicture();                          // one pixel of the fill colour
  bool MovesWithText(TShapeProp reference) const;  // sideways by spPosRelH, up and down by spPosRelV
  void MoveDown(int32_t delta);                    // with its text

  // --- Placing and flowing (document/layout/ShapePlacement.cpp)
  bool IsPlaced() const;
  TLine* GetAnchorLine();  // lays out as far as needed; null when the anchor is hidden
  // top0: where the anchor paragraph's first line stands in the box; Unset: where it is on the page.
  RECT PlaceFromRelative(const RECT& relRect, TBox& box, int32_t top0);
  RECT RelativeFromRect(const RECT& rect, TBox& box, int32_t top0);
  void ConvertPlacement(bool toFloating);  // after a change between inline and floating
  RECT GetWrapBounds() const;
  void ApplyWrapSides(RECT& rect, const TPage& page) const;  // the room that text leaves free
  const std::vector<RECT>& GetWrapRects();                   // the polygon as rectangles, in units of 8 twips
  void ForgetWrapRects() { wrapRects_.clear(); }

 private:
  std::vector<RECT> wrapRects_;
};

std::unique_ptr<TShape> CopyShape(const TShape& source,
                                  TDocModel& doc);  // with a picture of its own, without an anchor

// Headers' shapes first, then by stacking order: how they are painted.
bool PaintsBefore(const TShape& a, const TShape& b);
