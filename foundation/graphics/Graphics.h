// Fonts, pens and brushes: small descriptions whose drawing object is made when a device context first needs it and is
// shared by everything that is described alike. The canvas that selects them is in Canvas.h.
#pragma once

#include <functional>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "foundation/core/Classes.h"
#include "platform/Gdi.h"

// 0x00BBGGRR, or a system colour: bit 31 and the index that GetSysColor takes.
using TColor = uint32_t;
constexpr TColor SystemColor(int index) { return 0x80000000u | static_cast<uint32_t>(index); }
constexpr TColor WindowTextColor = SystemColor(8);
constexpr TColor DefaultColor = 0x20000000;
constexpr TColor Black = 0, White = 0xFFFFFF;
COLORREF ColorToRGB(TColor color);

enum TFontStyle : uint8_t { fsBold = 1, fsItalic = 2, fsUnderline = 4, fsStrikeOut = 8 };
using TFontStyles = uint8_t;
enum TBrushStyle : uint8_t { bsSolid, bsClear };

// What makes two objects share one handle. Handle is 0 unless the handle came from outside and was adopted.
struct TFontDescription {
  HFONT Handle = nullptr;
  int32_t Height = 0;  // pixels; negative = height of the characters without the space above them
  TFontStyles Style = 0;
  std::u16string FaceName;
  bool operator==(const TFontDescription&) const = default;
};

struct TPenDescription {
  HPEN Handle = nullptr;
  TColor Color = Black;
  int32_t Width = 1;
  bool operator==(const TPenDescription&) const = default;
};

struct TBrushDescription {
  HBRUSH Handle = nullptr;
  TColor Color = White;
  TBrushStyle Style = bsSolid;
  bool operator==(const TBrushDescription&) const = default;
};

// The drawing object of one description; it is deleted with its last user.
template <class TDescription>
struct TResourceNode {
  explicit TResourceNode(const TDescription& description) : Description(description), Handle(description.Handle) {}
  ~TResourceNode() { FreeHandle(); }
  TResourceNode(const TResourceNode&) = delete;
  TResourceNode& operator=(const TResourceNode&) = delete;
  void FreeHandle() {
    if (Handle) DeleteObject(Handle);
    Handle = nullptr;
  }

  const TDescription Description;
  HGDIOBJ Handle;  // null until first needed
};

// Fonts, pens and brushes have this in common: a change of what they describe calls OnChange.
template <class TDescription>
class TGraphicsObject : public TPersistent {
 public:
  std::function<void()> OnChange;

  TDescription GetData() const;  // without an adopted handle
  void SetData(const TDescription& description);

 protected:
  using TNode = TResourceNode<TDescription>;
  explicit TGraphicsObject(const TDescription& description);
  TGraphicsObject(const TGraphicsObject& source) : TPersistent(), resource_(source.resource_) {}
  void Use(std::shared_ptr<TNode> node);
  void Changed() {
    if (OnChange) OnChange();
  }
  std::shared_ptr<TNode> resource_;
};

class TFont : public TGraphicsObject<TFontDescription> {
  PUBLISHED(TFont)
  TFont();
  TFont(const TFont& source);
  TFont& operator=(const TFont& source);  // everything but OnChange
  void Assign(const TPersistent* source) override;

  HFONT GetHandle() const;
  void SetHandle(HFONT handle);  // adopts it: it is deleted when no font uses it any more
  TColor GetColor() const { return color_; }
  void SetColor(TColor color);  // not part of the description: fonts that differ only in colour share a handle
  int GetHeight() const { return resource_->Description.Height; }
  void SetHeight(int pixels);
  int GetSize() const;  // points
  void SetSize(int points);
  std::string GetName() const;  // UTF-8; "Default" stands for the face of the system's messages
  void SetName(std::string_view name);
  const std::u16string& GetNameW() const { return resource_->Description.FaceName; }
  void SetNameW(std::u16string_view name);  // an empty name is ignored
  TFontStyles GetStyle() const { return resource_->Description.Style; }
  void SetStyle(TFontStyles style);

 private:
  TColor color_ = WindowTextColor;
};

class TPen : public TGraphicsObject<TPenDescription> {
 public:
  TPen();
  TPen(const TPen& source);
  TPen& operator=(const TPen& source);
  void Assign(const TPersistent* source) override;

  HPEN GetHandle() const;
  TColor GetColor() const { return resource_->Description.Color; }
  void SetColor(TColor color);
  int GetWidth() const { return resource_->Description.Width; }
  void SetWidth(int pixels);  // a negative width is ignored
};

class TBrush : public TGraphicsObject<TBrushDescription> {
 public:
  TBrush();
  TBrush(const TBrush& source);
  TBrush& operator=(const TBrush& source);
  void Assign(const TPersistent* source) override;

  HBRUSH GetHandle() const;
  TColor GetColor() const { return resource_->Description.Color; }
  void SetColor(TColor color);  // a clear brush becomes solid
  TBrushStyle GetStyle() const { return resource_->Description.Style; }
  void SetStyle(TBrushStyle style);  // a clear brush is white
};

// The description of a font handle made elsewhere.
TFontDescription FontDataFromHandle(HFONT handle);

// Made by StartGraphics, which runs before anything draws or measures.
extern HDC ScreenDC;
extern int ScreenPixelsPerInch;     // at the scale of the user interface
extern int ScreenPixelsPerInchRaw;  // without it
extern TFontDescription DefaultFontDescription;
void StartGraphics();
void StopGraphics();

// For the window framework, when the system's colours have changed.
void RefreshSystemColorObjects();

// Sizes are designed at 96 pixels to the inch.
int ScaleFrom96Dpi(int value);
