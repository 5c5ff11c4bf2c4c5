/*
 * Keeps one drawing object for each distinct description and shares it among the fonts, pens or
 * brushes described alike. Setters of described properties build a new description and pass it to
 * SetData, which gets the matching node from the cache; Use swaps it in and reports the change.
 * GetHandle makes the system's object on first demand and leaves it in the node for the other
 * users. StartGraphics has to come first, since it measures the screen and fills in the default
 * font.
 */
#include "foundation/graphics/Graphics.h"

#include "foundation/core/Published.h"
#include "foundation/core/System.h"
#include "foundation/graphics/Canvas.h"
#include "foundation/graphics/ScreenScale.h"
#include "foundation/text/Encoding.h"

HDC ScreenDC;
int ScreenPixelsPerInch = 96, ScreenPixelsPerInchRaw = 96;
TFontDescription DefaultFontDescription;

namespace {

// The live descriptions of one kind. A few dozen at most, so a walk finds them fastest.
template <class TDescription>
class TResourceMan {
 public:
  using TNode = TResourceNode<TDescription>;

  // Returns the node of an equal description or makes one. The list holds weak owners only, so the
  // cache keeps nothing alive: when the last user lets go, the deleter takes out the entry and
  // deletes the node with its handle.
  std::shared_ptr<TNode> Acquire(const TDescription& description) {
    for (const auto& entry : nodes_) {
      if (entry.Node->Description == description) {
        if (auto node = entry.Owner.lock()) return node;
      }
    }
    auto node = std::shared_ptr<TNode>(new TNode(description), [this](TNode* dying) {
      std::erase_if(nodes_, [dying](const TEntry& entry) { return entry.Node == dying; });
      delete dying;
    });
    nodes_.push_back({node.get(), node});
    return node;
  }

  // Uses Color, which font descriptions don't have, so it can be called for pens and brushes only.
  // The nodes stay with their users, and the next GetHandle makes a new object in the new colour.
  void FreeSystemColorHandles() {
    for (const auto& entry : nodes_) {
      if (entry.Node->Description.Color & SystemColor(0)) entry.Node->FreeHandle();
    }
  }

 private:
  struct TEntry {
    TNode* Node;
    std::weak_ptr<TNode> Owner;
  };
  std::vector<TEntry> nodes_;
};

// Never destroyed: fonts and canvases in static objects may die after anything else.
template <class TDescription>
TResourceMan<TDescription>& Cache() {
  static auto& cache = *new TResourceMan<TDescription>;
  return cache;
}

}  // namespace

// Bit 31 marks a system colour, whose low byte is the index: 0x80000008 becomes GetSysColor(8).
// Other values are returned as they are.
COLORREF ColorToRGB(TColor color) {
  return color & SystemColor(0) ? GetSysColor(static_cast<int>(color & 0xFF)) : color;
}

template <class TDescription>
TGraphicsObject<TDescription>::TGraphicsObject(const TDescription& description)
    : resource_(Cache<TDescription>().Acquire(description)) {}

template <class TDescription>
TDescription TGraphicsObject<TDescription>::GetData() const {
  TDescription description = resource_->Description;
  // If an adopted handle stayed in, a changed description would still carry it, and GetHandle
  // would return the old font instead of making one with the new height or style.
  description.Handle = nullptr;
  return description;
}

template <class TDescription>
void TGraphicsObject<TDescription>::Use(std::shared_ptr<TNode> node) {
  // The same node means an equal description, so setting a property to the value it already has
  // doesn't call OnChange.
  if (node == resource_) return;
  resource_.swap(node);  // the old one lives until OnChange has let go of its handle
  Changed();
}

template <class TDescription>
void TGraphicsObject<TDescription>::SetData(const TDescription& description) {
  Use(Cache<TDescription>().Acquire(description));
}

template class TGraphicsObject<TFontDescription>;
template class TGraphicsObject<TPenDescription>;
template class TGraphicsObject<TBrushDescription>;

// --- Fonts

const TClassInfo& TFont::Published() {
  static const TClassInfo info =
      Describe<This>("TFont", TPersistent::Published(),
                     {Property("Name", &This::SetName), Property("Size", &This::SetSize),
                      Property("Height", &This::SetHeight), Property("Color", &This::SetColor),
                      Flags("Style", &This::SetStyle, {"fsBold", "fsItalic", "fsUnderline", "fsStrikeOut"})});
  return info;
}

TFont::TFont() : TGraphicsObject(DefaultFontDescription) {}
TFont::TFont(const TFont& source) : TGraphicsObject(source), color_(source.color_) {}

// Can call OnChange twice, for the description and then for the colour; during the first call the
// font still has its old colour.
TFont& TFont::operator=(const TFont& source) {
  Use(source.resource_);
  SetColor(source.color_);
  return *this;
}

void TFont::Assign(const TPersistent* source) {
  if (auto* font = dynamic_cast<const TFont*>(source)) {
    *this = *font;
  } else {
    TPersistent::Assign(source);
  }
}

HFONT TFont::GetHandle() const {
  if (!resource_->Handle) {
    const TFontDescription& description = resource_->Description;
    LOGFONTW font;
    font.lfHeight = description.Height;
    font.lfWeight = description.Style & fsBold ? FW_BOLD : FW_NORMAL;
    font.lfItalic = (description.Style & fsItalic) != 0;
    font.lfUnderline = (description.Style & fsUnderline) != 0;
    font.lfStrikeOut = (description.Style & fsStrikeOut) != 0;
    // The name "Default" is resolved only here, so the description and GetName keep it.
    const std::u16string& face =
        description.FaceName == u"Default" ? DefaultFontDescription.FaceName : description.FaceName;
    face.copy(font.lfFaceName, LF_FACESIZE - 1);
    resource_->Handle = CreateFontIndirectW(&font);
  }
  return resource_->Handle;
}

void TFont::SetHandle(HFONT handle) { SetData(FontDataFromHandle(handle)); }

void TFont::SetColor(TColor color) {
  if (color == color_) return;
  color_ = color;
  Changed();
}

void TFont::SetHeight(int pixels) {
  TFontDescription description = GetData();
  description.Height = pixels;
  SetData(description);
}

int TFont::GetSize() const { return -MulDiv(GetHeight(), 72, ScreenPixelsPerInch); }
// An inch has 72 points. At 96 pixels to the inch, 9 points give MulDiv(9, 96, 72) = 12 and so a
// height of -12, which GetSize turns back into 9.
void TFont::SetSize(int points) { SetHeight(-MulDiv(points, ScreenPixelsPerInch, 72)); }

std::string TFont::GetName() const { return WideToUtf8(GetNameW()); }
void TFont::SetName(std::string_view name) { SetNameW(Utf8ToWide(name)); }

void TFont::SetNameW(std::u16string_view name) {
  if (name.empty()) return;
  TFontDescription description = GetData();
  description.FaceName = name.substr(0, LF_FACESIZE - 1);
  SetData(description);
}

void TFont::SetStyle(TFontStyles style) {
  TFontDescription description = GetData();
  description.Style = style;
  SetData(description);
}

TFontDescription FontDataFromHandle(HFONT handle) {
  TFontDescription description = DefaultFontDescription;
  LOGFONTW font;
  if (!handle || GetObjectW(handle, sizeof font, &font) == 0) return description;
  description.Handle = handle;
  description.Height = font.lfHeight;
  // The weight is reduced to bold or not: 700 and above is bold, 600 is not.
  description.Style =
      static_cast<TFontStyles>((font.lfWeight >= FW_BOLD ? fsBold : 0) | (font.lfItalic ? fsItalic : 0) |
                               (font.lfUnderline ? fsUnderline : 0) | (font.lfStrikeOut ? fsStrikeOut : 0));
  description.FaceName = font.lfFaceName;
  return description;
}

// --- Pens

TPen::TPen() : TGraphicsObject(TPenDescription()) {}
TPen::TPen(const TPen& source) : TGraphicsObject(source) {}

TPen& TPen::operator=(const TPen& source) {
  Use(source.resource_);
  return *this;
}

void TPen::Assign(const TPersistent* source) {
  if (auto* pen = dynamic_cast<const TPen*>(source)) {
    *this = *pen;
  } else {
    TPersistent::Assign(source);
  }
}

HPEN TPen::GetHandle() const {
  // A system colour is looked up now and fixed in the pen, which is why RefreshSystemColorObjects
  // has to drop such handles.
  if (!resource_->Handle) resource_->Handle = CreatePen(PS_SOLID, GetWidth(), ColorToRGB(GetColor()));
  return resource_->Handle;
}

void TPen::SetColor(TColor color) {
  TPenDescription description = GetData();
  description.Color = color;
  SetData(description);
}

void TPen::SetWidth(int pixels) {
  if (pixels < 0) return;
  TPenDescription description = GetData();
  description.Width = pixels;
  SetData(description);
}

// --- Brushes

TBrush::TBrush() : TGraphicsObject(TBrushDescription()) {}
TBrush::TBrush(const TBrush& source) : TGraphicsObject(source) {}

TBrush& TBrush::operator=(const TBrush& source) {
  Use(source.resource_);
  return *this;
}

void TBrush::Assign(const TPersistent* source) {
  if (auto* brush = dynamic_cast<const TBrush*>(source)) {
    *this = *brush;
  } else {
    TPersistent::Assign(source);
  }
}

HBRUSH TBrush::GetHandle() const {
  if (!resource_->Handle) {
    const LOGBRUSH brush{GetStyle() == bsClear ? BS_NULL : BS_SOLID, ColorToRGB(GetColor()), 0};
    resource_->Handle = CreateBrushIndirect(&brush);
  }
  return resource_->Handle;
}

void TBrush::SetColor(TColor color) { SetData({.Color = color}); }
// Clear brushes are all given white, so they share one node. The former colour is lost: going back
// to bsSolid gives a white brush.
void TBrush::SetStyle(TBrushStyle style) { SetData({.Color = style == bsClear ? White : GetColor(), .Style = style}); }

// --- Start and stop

void MeasureScreen() {
  ScreenPixelsPerInchRaw = GetDeviceCaps(ScreenDC, LOGPIXELSY);
  ScreenPixelsPerInch = ScaleByUIScale(ScreenPixelsPerInchRaw);
}

void StartGraphics() {
  if (ScreenDC) return;
  ScreenDC = GetDC(nullptr);
  MeasureScreen();
  DefaultFontDescription = FontDataFromHandle(GetStockObject(DEFAULT_GUI_FONT));
  // The stock font belongs to the system. If its handle stayed in, the node of a default font
  // would adopt it and delete it with its last user.
  DefaultFontDescription.Handle = nullptr;
}

void StopGraphics() {
  if (!ScreenDC) return;
  TCanvas::UnselectAllObjects();
  ReleaseDC(nullptr, ScreenDC);
  ScreenDC = nullptr;
}

void RefreshSystemColorObjects() {
  // GDI doesn't delete a pen or brush that is still selected into a device context, so the
  // canvases let go of theirs before the handles are freed.
  TCanvas::UnselectAllObjects();
  Cache<TPenDescription>().FreeSystemColorHandles();
  Cache<TBrushDescription>().FreeSystemColorHandles();
}

// The result is cut to whole pixels: 5 at 120 pixels to the inch gives 600 / 96 = 6.
int ScaleFrom96Dpi(int value) { return value * ScreenPixelsPerInch / 96; }
