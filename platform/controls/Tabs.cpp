// The tab control: captions in a row (or more), the chosen one underlined. What lies below belongs to the program.
#include <algorithm>

#include "platform/controls/Control.h"

namespace {

// LayOut gives each tab its area and sets rows_. Painting, hit testing and TCM_GETITEMRECT read
// those areas, and TCM_ADJUSTRECT reads the height, so a change to the tabs, the font or the size
// has to be followed by LayOut.
class Tabs : public Control {
 public:
  explicit Tabs(Window& window) : Control(window) {}
  LRESULT Handle(UINT message, WPARAM wParam, LPARAM lParam) override;

 protected:
  void Paint(HDC dc) override;
  void TextChanged() override { LayOut(); }

 private:
  struct Tab {
    std::u16string text;
    // A value of the program's own: it is stored and given back, but not used here.
    LPARAM data = 0;
    QRect area;
  };
  int RowHeight() const { return LineHeight() + LookPixels(11); }
  int Height() const { return rows_ * RowHeight(); }
  bool IsTab(int index) const { return index >= 0 && index < static_cast<int>(tabs_.size()); }
  int TabAt(QPoint point) const;
  void LayOut();
  void Choose(int index);
  void Take(Tab& tab, const TCITEMW& item);

  std::vector<Tab> tabs_;
  // For current_ and hot_, -1 means no tab. rows_ is at least 1, so a control without tabs still
  // has the height of one row.
  int current_ = -1, hot_ = -1, rows_ = 1;
};

// A parent that scrolls may be narrower: it shows all tabs, in as many rows as that takes.
void Tabs::LayOut() {
  MeasureScope dc(Font);
  RECT parent{0, 0, Size().width(), 0};
  if (Self.Parent) GetClientRect(Self.Parent->Handle, &parent);
  const int room = std::min<int>(Size().width(), parent.right);
  int x = 0, row = 0;
  for (Tab& tab : tabs_) {
    RECT text{};
    DrawTextW(dc, tab.text.c_str(), static_cast<int>(tab.text.size()), &text, DT_CALCRECT | DT_SINGLELINE);
    int width = text.right + 2 * LookPixels(10);
    // In a room of 200, tabs 90, 80 and 60 wide put the third on a new row, as it would end at
    // 230. The test for x > 0 keeps a tab wider than the room from leaving an empty row before it.
    if (x > 0 && x + width > room && Self.Style & TCS_MULTILINE) x = 0, ++row;
    tab.area = QRect(x, row * RowHeight(), width, RowHeight());
    x += width;
  }
  rows_ = row + 1;
}

int Tabs::TabAt(QPoint point) const {
  for (size_t i = 0; i < tabs_.size(); ++i)
    if (tabs_[i].area.contains(point)) return static_cast<int>(i);
  return -1;
}

// Takes the user's choice from mouse or keyboard. It ignores indexes that are no tab, so callers
// may pass the -1 of TabAt or step past either end. current_ changes before the parent hears of
// it, so a parent that asks for the selection in its handler gets the new one.
void Tabs::Choose(int index) {
  if (!IsTab(index) || index == current_) return;
  current_ = index;
  Redraw();
  NMHDR header{Self.Handle, static_cast<WPARAM>(Self.Id), TCN_SELCHANGE};
  if (Self.Parent) CallWith(*Self.Parent, WM_NOTIFY, header.idFrom, &header);
}

// Fields that the mask doesn't name keep their value, so a program can change the caption without
// losing its data. A null text becomes an empty one.
void Tabs::Take(Tab& tab, const TCITEMW& item) {
  if (item.mask & TCIF_TEXT) tab.text = item.pszText ? item.pszText : u"";
  if (item.mask & TCIF_PARAM) tab.data = item.lParam;
}

void Tabs::Paint(HDC dc) {
  FillWith(dc, WM_CTLCOLORSTATIC, Area());
  FontScope font(dc, Font);
  SetBkMode(dc, TRANSPARENT);
  HBRUSH line = CreateSolidBrush(Look().Divider), accent = CreateSolidBrush(Look().Accent);
  // The line runs along the bottom of the last row. It is drawn before the tabs, so that the
  // accent mark of a chosen tab in that row covers it.
  RECT under{0, Height() - Look().Line, Size().width(), Height()};
  FillRect(dc, &under, line);
  for (int i = 0; IsTab(i); ++i) {
    RECT area = ToRect(tabs_[i].area), face = area;
    InflateRect(&face, -LookPixels(2), -LookPixels(3));
    if (i == hot_ && i != current_) DrawFlatFace(dc, face, lsHot);
    SetTextColor(dc, !Self.IsEnabled() ? Look().GrayText : i == current_ ? Look().Accent : Look().Text);
    DrawTextW(dc, tabs_[i].text.c_str(), static_cast<int>(tabs_[i].text.size()), &area,
              DT_SINGLELINE | DT_CENTER | DT_VCENTER | (Self.HiddenCues & UISF_HIDEACCEL ? DT_HIDEPREFIX : 0));
    // What follows, the focus frame and the underline, belongs to the chosen tab alone.
    if (i != current_) continue;
    if (HasFocus() && !(Self.HiddenCues & UISF_HIDEFOCUS)) DrawFocusFrame(dc, face);
    RECT mark{area.left + LookPixels(8), area.bottom - LookPixels(2), area.right - LookPixels(8), area.bottom};
    FillRect(dc, &mark, accent);
  }
  DeleteObject(line);
  DeleteObject(accent);
}

LRESULT Tabs::Handle(UINT message, WPARAM wParam, LPARAM lParam) {
  // What wParam and lParam hold depends on the message: index is also the key in WM_KEYDOWN, and
  // item may be read only where the message brings a TCITEMW.
  int index = static_cast<int>(wParam), count = static_cast<int>(tabs_.size());
  auto* item = reinterpret_cast<TCITEMW*>(lParam);
  // Ends the messages that change tabs_: the areas are measured anew before the redraw needs them,
  // and the result is passed through.
  auto changed = [&](LRESULT result) {
    LayOut();
    Redraw();
    return result;
  };
  switch (message) {
    case WM_SIZE:
      LayOut();
      break;
    case WM_MOUSEMOVE: {
      int hot = TabAt(QPoint(GET_X_LPARAM(lParam), GET_Y_LPARAM(lParam)));
      // Redraws when the mouse reaches another tab, not at each movement within one.
      if (std::exchange(hot_, hot) != hot) Redraw();
      break;
    }
    case WM_MOUSELEAVE:
      if (std::exchange(hot_, -1) != -1) Redraw();
      break;
    case WM_LBUTTONDOWN:
    case WM_LBUTTONDBLCLK:
      return Choose(TabAt(QPoint(GET_X_LPARAM(lParam), GET_Y_LPARAM(lParam)))), 0;
    case WM_GETDLGCODE:
      return DLGC_WANTARROWS;
    case WM_KEYDOWN:
      // With no tab chosen, Right goes from -1 to the first tab, while Left asks for -2 and does
      // nothing.
      if (index == VK_LEFT || index == VK_RIGHT) return Choose(current_ + (index == VK_LEFT ? -1 : 1)), 0;
      if (index == VK_HOME || index == VK_END) return Choose(index == VK_HOME ? 0 : count - 1), 0;
      break;
    case TCM_GETITEMCOUNT:
      return count;
    case TCM_GETCURSEL:
      return current_;
    case TCM_SETCURSEL: {
      // A choice made by the program isn't reported to the parent, unlike one that goes through
      // Choose. An index that is no tab clears the selection.
      int before = std::exchange(current_, IsTab(index) ? index : -1);
      Redraw();
      return before;
    }
    case TCM_INSERTITEMW: {
      // An index beyond the end appends the tab, and a negative one puts it first.
      index = std::clamp(index, 0, count);
      Tab tab;
      Take(tab, *item);
      tabs_.insert(tabs_.begin() + index, std::move(tab));
      // The chosen tab stays the same one though its index moves: with 2 chosen, an insertion at 1
      // makes it 3. If none was chosen, the tab at 0 becomes current without a notification.
      if (current_ >= index) ++current_;
      if (current_ < 0) current_ = 0;
      return changed(index);
    }
    case TCM_DELETEITEM:
      if (!IsTab(index)) return false;
      tabs_.erase(tabs_.begin() + index);
      // Deleting the chosen tab leaves none chosen. The next test then compares -1 and changes
      // nothing. Deleting tab 1 while 3 is chosen gives 2.
      if (current_ == index) current_ = -1;
      if (current_ > index) --current_;
      return changed(true);
    case TCM_DELETEALLITEMS:
      tabs_.clear();
      current_ = -1;
      return changed(true);
    case TCM_SETITEMW:
      if (!IsTab(index)) return false;
      Take(tabs_[index], *item);
      return changed(true);
    case TCM_GETITEMW: {
      if (!IsTab(index)) return false;
      const Tab& tab = tabs_[index];
      if (item->mask & TCIF_PARAM) item->lParam = tab.data;
      if (item->mask & TCIF_TEXT && item->cchTextMax > 0) {
        // One unit stays free for the closing zero: a buffer of 5 takes at most 4 units of text.
        size_t length = std::min(tab.text.size(), static_cast<size_t>(item->cchTextMax) - 1);
        std::copy_n(tab.text.data(), length, item->pszText);
        item->pszText[length] = 0;
      }
      return true;
    }
    case TCM_GETITEMRECT:
      if (!IsTab(index)) return false;
      *reinterpret_cast<RECT*>(lParam) = ToRect(tabs_[index].area);
      return true;
    case TCM_ADJUSTRECT: {
      // Converts from the whole control to the room for pages, or back.
      auto* rect = reinterpret_cast<RECT*>(lParam);
      // Only the top edge moves, by the height of all rows; a wParam other than zero converts back
      // to the whole control.
      rect->top += wParam ? -Height() : Height();
      return 0;
    }
  }
  return Control::Handle(message, wParam, lParam);
}

}  // namespace

void RegisterTabs() {
  RegisterClassFor(u"SysTabControl32", ControlProcedure<Tabs>, CS_DBLCLKS | CS_HREDRAW | CS_VREDRAW, IDC_ARROW);
}
