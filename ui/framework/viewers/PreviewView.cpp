/*
 * Loads pictures and shows one of three things: a picture fitted to the view, something of a fixed
 * size that two bars scroll, or a word for nothing. The Show methods set what is to be shown and
 * end in Arrange, which works out size_, room_ and the bars; Paint draws from these and keeps the
 * scaled copy in fitted_. Of picture_ and paint_ at most one is set, and Arrange and Paint go by
 * which.
 */
#include "ui/framework/viewers/PreviewView.h"

#include <cmath>

#include "foundation/graphics/JPEG.h"
#include "platform/Files.h"
#include "platform/Look.h"
#include "platform/PictureImport.h"

namespace {

std::shared_ptr<TGraphic> LoadFromBytes(std::string_view bytes) {
  try {
    TCustomMemoryStream stream(bytes.data(), static_cast<int64_t>(bytes.size()));
    std::shared_ptr<TGraphic> picture = LoadPicture(stream);
    if (auto* photo = dynamic_cast<TJPEGImage*>(picture.get())) photo->TurnUpright();  // as it will stand in the text
    // An empty picture counts as a failed one, so the caller tries the import next.
    return picture->GetWidth() > 0 && picture->GetHeight() > 0 ? picture : nullptr;
  } catch (const std::exception&) {
    return nullptr;
  }
}

}  // namespace

std::shared_ptr<TGraphic> LoadPreviewPicture(std::u16string_view path) {
  const TFileInfo info = GetFileInfo(path);
  if (info.Folder || info.Size <= 0) return nullptr;  // pipes and devices have no size
  try {
    const std::string bytes = LoadFileBytes(path);
    if (std::shared_ptr<TGraphic> picture = LoadFromBytes(bytes)) return picture;
    // What can't be loaded directly is converted to PNG and then goes the same way.
    return LoadFromBytes(ImportPicture(bytes).Png);
  } catch (const std::exception&) {
    return nullptr;
  }
}

SIZE FitSize(SIZE size, SIZE room) {
  // At least 1, so nothing is enlarged. 400 by 300 in 200 by 200 gives 2 and 1.5; the larger one
  // makes it 200 by 150.
  const double divisor = std::max({1.0, 1.0 * size.cx / std::max(1, room.cx), 1.0 * size.cy / std::max(1, room.cy)});
  if (divisor == 1) return size;
  const auto side = [&](int length) { return std::max(2, static_cast<int>(std::lround(length / divisor))); };
  return {side(size.cx), side(size.cy)};
}

std::unique_ptr<TBitmap> ScaledCopy(TGraphic& picture, SIZE size, TColor background) {
  auto copy = std::make_unique<TBitmap>(size.cx, size.cy, pf24bit);
  const RECT whole{0, 0, size.cx, size.cy};
  // Shows through where the picture is transparent, or where it fails to draw.
  copy->GetCanvas().FillRectWithColor(background, whole);
  try {
    copy->GetCanvas().StretchDraw(whole, &picture);
  } catch (const std::exception&) {  // damaged behind its header: it stays blank
  }
  return copy;
}

TPreviewView::TPreviewView(TComponent* owner)
    : TCustomControl(owner), HorzBar(new TScrollBarEx(this, false)), VertBar(new TScrollBarEx(this)) {
  StyleFlags |= csAcceptsControls | csOpaque;
  NoEraseBackground = true;
  for (TScrollBarEx* bar : {HorzBar, VertBar}) {
    bar->TrackColor = DefaultColor;
    bar->Hide();
    bar->SetParent(this);
    bar->OnScroll = [this](TComponent*) { Invalidate(); };
  }
}

void TPreviewView::ShowNothing() { ShowScrolling({}, DefaultColor, nullptr); }

void TPreviewView::ShowFitted(std::shared_ptr<TGraphic> picture, bool enlarge) {
  // Drops the old scaled copy, which Paint would otherwise take for the new picture when the sizes
  // are equal.
  ShowNothing();
  picture_ = std::move(picture);
  enlarges_ = enlarge;
  Arrange();
}

void TPreviewView::ShowScrolling(std::shared_ptr<TGraphic> picture, TColor background) {
  // The painter shares the picture and so keeps it alive while it is shown. The pointer must not
  // be null, as the size is read here.
  ShowScrolling({picture->GetWidth(), picture->GetHeight()}, background,
                [this, picture](POINT corner) { Canvas.Draw(corner.x, corner.y, picture.get()); });
}

void TPreviewView::ShowScrolling(SIZE size, TColor background, std::function<void(POINT)> paint) {
  picture_.reset();
  fitted_.reset();
  size_ = size;
  background_ = background;
  paint_ = std::move(paint);
  HorzBar->SetPosition(0);
  VertBar->SetPosition(0);
  Arrange();
}

// Each bar takes room from the other.
void TPreviewView::Arrange() {
  const RECT client = HandleAllocated() ? GetClientRect() : TControl::GetClientRect();
  room_ = {client.right, client.bottom};
  if (picture_) {
    // Pictures are as large on every screen.
    SIZE own{LookPixels(picture_->GetWidth()), LookPixels(picture_->GetHeight())};
    // One step more than fits, which FitSize then takes back: 120 by 100 in 500 by 400 gives a
    // factor of 5, so 600 by 500, fitted to 480 by 400.
    const int factor = enlarges_ ? std::max(1, std::min(room_.cx / own.cx, room_.cy / own.cy) + 1) : 1;
    size_ = FitSize({own.cx * factor, own.cy * factor}, room_);
  }
  const int bar = VertBar->GetWidth();
  // In a room of 300 by 200 with bars of 16, 290 by 250 needs the upright bar; that leaves 284 of
  // the width, so it needs the other one too.
  const bool across = !picture_ && size_.cx > room_.cx - (size_.cy > room_.cy ? bar : 0);
  if (across) room_.cy -= bar;
  const bool down = !picture_ && size_.cy > room_.cy;
  if (down) room_.cx -= bar;
  HorzBar->SetBounds(0, room_.cy, room_.cx, bar);
  HorzBar->SetScroll(0, size_.cx - 1, room_.cx, HorzBar->GetPosition());
  HorzBar->SmallChange = std::max(1, room_.cx / 20);
  HorzBar->SetVisible(across);
  VertBar->SetBounds(room_.cx, 0, bar, room_.cy);
  VertBar->SetScroll(0, size_.cy - 1, room_.cy, VertBar->GetPosition());
  VertBar->SmallChange = std::max(1, room_.cy / 20);
  VertBar->SetVisible(down);
  Invalidate();
}

void TPreviewView::Paint() {
  const RECT client = GetClientRect();
  Canvas.FillRectWithColor(GetColor(), client);
  if (background_ != DefaultColor) Canvas.FillRectWithColor(background_, {0, 0, room_.cx, room_.cy});
  // Centred across when narrower than the room, but at the top; a fitted picture is centred both
  // ways.
  const POINT corner{std::max(0, room_.cx - size_.cx) / 2 - HorzBar->GetPosition(), -VertBar->GetPosition()};
  if (picture_) {
    // Scaled again only when the size has changed, not at each repaint.
    if (!fitted_ || fitted_->GetWidth() != size_.cx || fitted_->GetHeight() != size_.cy) {
      fitted_ = ScaledCopy(*picture_, size_, RGB(255, 255, 255));
    }
    Canvas.Draw(corner.x, (room_.cy - size_.cy) / 2, fitted_.get());
  } else if (paint_) {
    paint_(corner);
  } else {
    constexpr std::string_view none = "Aucun(e)";
    Canvas.Font = Font;
    Canvas.Font.SetColor(Look().GrayText);
    Canvas.Brush.SetStyle(bsClear);
    Canvas.TextOut((client.right - Canvas.TextWidth(none)) / 2, Canvas.TextTopInRect(client), none);
  }
}

void TPreviewView::KeyDown(WORD& key, TShiftState shift) {
  TCustomControl::KeyDown(key, shift);
  // A tenth of the old view stays in sight.
  const int page = room_.cy * 9 / 10;
  const std::tuple<WORD, TScrollBarEx*, int> moves[] = {
      {VK_LEFT, HorzBar, -HorzBar->SmallChange},
      {VK_RIGHT, HorzBar, HorzBar->SmallChange},
      {VK_UP, VertBar, -VertBar->SmallChange},
      {VK_DOWN, VertBar, VertBar->SmallChange},
      {VK_PRIOR, VertBar, -page},
      {VK_NEXT, VertBar, page},
      {VK_HOME, VertBar, -size_.cy},
      {VK_END, VertBar, size_.cy},
  };
  for (const auto& [own, bar, distance] : moves) {
    if (key == own) bar->SetPosition(bar->GetPosition() + distance);
  }
}

void TPreviewView::Dispatch(TWndMessage& message) {
  TControlWatch watch(this);
  TCustomControl::Dispatch(message);
  // Handlers run by the base class may have destroyed the view.
  if (watch.Gone()) return;
  // Added to what the base class answered, so it has to come after it.
  if (message.Msg == WM_GETDLGCODE) message.Result |= DLGC_WANTARROWS;
  if (message.Msg == WM_SIZE) Arrange();
}
