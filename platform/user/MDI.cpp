// Frames with document windows: the client area that holds them (class "MDICLIENT"), which of them is active, and how
// frame and documents share menu bar and title.
#include "platform/user/MDI.h"

#include <algorithm>

#include "platform/Look.h"
#include "platform/user/Desktop.h"

namespace {

struct ClientData : ControlData {
  HWND Active = nullptr;
};

ClientData* DataOf(Window* client) { return client ? dynamic_cast<ClientData*>(client->Data.get()) : nullptr; }

Window* ClientOf(Window& frame) {
  for (Window* child : frame.Children)
    if (DataOf(child)) return child;
  return nullptr;
}

Window* ActiveDocument(Window* client) {
  ClientData* data = DataOf(client);
  return data ? FindWindow(data->Active) : nullptr;
}

// The document that fills the frame, if one does.
Window* FullDocument(Window& frame) {
  if (frame.Parent) return nullptr;
  Window* document = ActiveDocument(ClientOf(frame));
  return document && document->IsVisible() && document->State == ShowState::Maximized ? document : nullptr;
}

// Title and menu bar of the frame tell of a document that fills it.
void UpdateFrame(Window& client) {
  Window& frame = client.Root();
  Window* document = FullDocument(frame);
  if (frame.Desktop) {
    std::u16string title = document && !document->Text.empty() ? document->Text + u" - " + frame.Text : frame.Text;
    frame.Desktop->setTitle(QString::fromStdU16String(title));
  }
  if (frame.Menu && frame.IsShown()) DrawMenuBar(frame.Handle);
}

void Activate(Window& client, Window* document) {
  ClientData* data = DataOf(&client);
  HWND before = data->Active, handle = HandleOf(document);
  if (before == handle) return;
  Window* old = FindWindow(before);
  bool fills = old && old->State == ShowState::Maximized && old->IsVisible();
  data->Active = handle;
  if (old) {
    Call(*old, WM_NCACTIVATE, false);
    if (FindWindow(before))
      Call(*old, WM_MDIACTIVATE, reinterpret_cast<WPARAM>(before), reinterpret_cast<LPARAM>(handle));
    if (data->Active != handle) return;
  }
  if (!document || !FindWindow(handle)) return UpdateFrame(client);
  // One document fills the frame, the next one does so too.
  if (fills && document->State == ShowState::Normal && document->Style & WS_MAXIMIZEBOX)
    ShowWindow(handle, SW_SHOWMAXIMIZED);
  if (!FindWindow(handle)) return;
  RaiseWindow(*document);
  if (fills && FindWindow(before) && old->State == ShowState::Maximized) ShowWindow(before, SW_SHOWNOACTIVATE);
  Call(*document, WM_NCACTIVATE, true);
  if (FindWindow(handle))
    Call(*document, WM_MDIACTIVATE, reinterpret_cast<WPARAM>(before), reinterpret_cast<LPARAM>(handle));
  UpdateFrame(client);
  Window* focus = FindWindow(Input.Focus);
  if (FindWindow(handle) && data->Active == handle && Input.Active == client.Root().Handle &&
      !(focus && document->Contains(*focus)))
    SetFocus(handle);
}

Window* NextDocument(Window& client, Window* from, bool backwards) {
  std::vector<Window*> documents;
  for (Window* child : client.Children)
    if (child->IsVisible() && child->IsEnabled()) documents.push_back(child);
  if (documents.empty()) return nullptr;
  if (backwards) return documents.back();
  auto place = std::find(documents.begin(), documents.end(), from);
  return place == documents.end() || place + 1 == documents.end() ? documents.front() : place[1];
}

void MoveTo(Window& window, const QRect& bounds) {
  if (window.State != ShowState::Normal) ShowWindow(window.Handle, SW_SHOWNOACTIVATE);
  SetWindowPos(window.Handle, nullptr, bounds.x(), bounds.y(), bounds.width(), bounds.height(),
               SWP_NOZORDER | SWP_NOACTIVATE);
}

std::vector<Window*> OpenDocuments(Window& client) {
  std::vector<Window*> documents;
  for (Window* child : client.Children)
    if (child->IsVisible() && child->State != ShowState::Minimized) documents.push_back(child);
  return documents;
}

void Tile(Window& client, bool besideEachOther) {
  std::vector<Window*> documents = OpenDocuments(client);
  int count = static_cast<int>(documents.size());
  if (!count) return;
  // Columns of (nearly) equal height, or rows of equal width.
  int major = std::max(1, static_cast<int>(std::sqrt(count))), index = 0;
  if (count <= 3) major = 1;
  QSize size = client.Client.size();
  int groups = besideEachOther ? (count + major - 1) / major : major;
  for (int group = 0; group < groups; ++group) {
    int inGroup = count / groups + (group >= groups - count % groups ? 1 : 0);
    for (int i = 0; i < inGroup; ++i, ++index) {
      int left = size.width() * group / groups, right = size.width() * (group + 1) / groups;
      int top = size.height() * i / inGroup, bottom = size.height() * (i + 1) / inGroup;
      MoveTo(*documents[index], QRect(left, top, right - left, bottom - top));
    }
  }
}

void Cascade(Window& client) {
  std::vector<Window*> documents = OpenDocuments(client);
  int step = GetSystemMetrics(SM_CYFRAME) + GetSystemMetrics(SM_CYSIZE);
  QSize size(client.Client.width() * 3 / 4, client.Client.height() * 3 / 4);
  int steps = std::max(1, client.Client.height() / 4 / step + 1), place = 0;
  for (auto document = documents.rbegin(); document != documents.rend(); ++document, ++place)
    MoveTo(**document, QRect(QPoint(place % steps * step, place % steps * step), size));
}

HWND CreateDocument(Window& client, const MDICREATESTRUCTW& create) {
  DWORD style = create.style | WS_CHILD | WS_CLIPSIBLINGS;
  if (!(client.Style & MDIS_ALLCHILDSTYLES))
    style |= WS_CLIPCHILDREN | WS_CAPTION | WS_SYSMENU | WS_THICKFRAME | WS_MINIMIZEBOX | WS_MAXIMIZEBOX | WS_VISIBLE;
  QSize area = client.Client.size();
  int x = create.x, y = create.y, width = create.cx, height = create.cy;
  if (x == CW_USEDEFAULT) {
    int step = GetSystemMetrics(SM_CYCAPTION), count = static_cast<int>(client.Children.size());
    x = y = count % 6 * step;
  }
  if (width == CW_USEDEFAULT) width = area.width() * 3 / 4, height = area.height() * 3 / 4;
  Window* active = ActiveDocument(&client);
  bool fills = active && active->State == ShowState::Maximized && active->IsVisible();
  HWND handle = CreateWindowExW(WS_EX_MDICHILD, create.szClass, create.szTitle, style & ~WS_VISIBLE, x, y, width,
                                height, client.Handle, nullptr, const_cast<MDICREATESTRUCTW*>(&create));
  Window* document = FindWindow(handle);
  if (!document) return nullptr;
  if (style & WS_VISIBLE) {
    ShowWindow(handle, fills ? SW_SHOWMAXIMIZED : SW_SHOW);
    if (FindWindow(handle)) Activate(client, document);
  }
  return FindWindow(handle) ? handle : nullptr;
}

void RemoveDocument(Window& client, HWND handle) {
  Window* document = FindWindow(handle);
  if (!document || document->Parent != &client) return;
  if (ActiveDocument(&client) == document) {
    Window* next = NextDocument(client, document, false);
    HWND nextHandle = next == document ? nullptr : HandleOf(next);
    Activate(client, FindWindow(nextHandle));
  }
  DestroyWindow(handle);
  if (FindWindow(client.Handle)) UpdateFrame(client);
}

LRESULT ClientProcedure(HWND handle, UINT message, WPARAM wParam, LPARAM lParam) {
  Window* found = FindWindow(handle);
  if (!found) return 0;
  Window& client = *found;
  Window* document = FindWindow(reinterpret_cast<HWND>(wParam));
  switch (message) {
    case WM_NCCREATE:
      client.Data = std::make_unique<ClientData>();
      break;
    case WM_ERASEBKGND: {
      RECT area{0, 0, client.Client.width(), client.Client.height()};
      FillRect(reinterpret_cast<HDC>(wParam), &area, GetSysColorBrush(COLOR_APPWORKSPACE));
      return true;
    }
    case WM_SIZE:
      for (Window* child : std::vector<Window*>(client.Children))
        if (child->State == ShowState::Maximized)
          MoveWindow(child->Handle, 0, 0, client.Client.width(), client.Client.height(), true);
      break;
    case WM_SETFOCUS:
      if (Window* active = ActiveDocument(&client); active && active->IsVisible()) SetFocus(active->Handle);
      return 0;
    case WM_PARENTNOTIFY: {
      UINT event = LOWORD(wParam);
      if (event != WM_LBUTTONDOWN && event != WM_RBUTTONDOWN && event != WM_MBUTTONDOWN) break;
      QPoint point(GET_X_LPARAM(lParam), GET_Y_LPARAM(lParam));
      for (Window* child : client.Children)
        if (child->IsVisible() && child->Bounds.contains(point)) {
          if (child->IsEnabled()) Activate(client, child);
          break;
        }
      return 0;
    }
    case WM_MDICREATE:
      return reinterpret_cast<LRESULT>(CreateDocument(client, *reinterpret_cast<const MDICREATESTRUCTW*>(lParam)));
    case WM_MDIDESTROY:
      RemoveDocument(client, reinterpret_cast<HWND>(wParam));
      return 0;
    case WM_MDIACTIVATE:
      if (document && document->Parent == &client) Activate(client, document);
      return 0;
    case WM_MDIGETACTIVE: {
      Window* active = ActiveDocument(&client);
      if (lParam) *reinterpret_cast<BOOL*>(lParam) = active && active->State == ShowState::Maximized;
      return reinterpret_cast<LRESULT>(HandleOf(active));
    }
    case WM_MDIMAXIMIZE:
      ShowWindow(reinterpret_cast<HWND>(wParam), SW_SHOWMAXIMIZED);
      return 0;
    case WM_MDIRESTORE:
      ShowWindow(reinterpret_cast<HWND>(wParam), SW_SHOWNORMAL);
      return 0;
    case WM_MDINEXT: {
      Window* from = document ? document : ActiveDocument(&client);
      Window* next = NextDocument(client, from, lParam);
      if (next && next != from) {
        if (from && !lParam)
          SetWindowPos(from->Handle, HWND_BOTTOM, 0, 0, 0, 0, SWP_NOMOVE | SWP_NOSIZE | SWP_NOACTIVATE);
        Activate(client, next);
      }
      return 0;
    }
    case WM_MDITILE:
      Tile(client, wParam == MDITILE_VERTICAL);
      return true;
    case WM_MDICASCADE:
      Cascade(client);
      return true;
    case WM_MDIICONARRANGE:
      for (Window* child : std::vector<Window*>(client.Children))
        if (child->State == ShowState::Minimized && child->IsVisible()) {
          ShowWindow(child->Handle, SW_SHOWNOACTIVATE);
          ShowWindow(child->Handle, SW_SHOWMINNOACTIVE);
        }
      return 0;
    case WM_MDISETMENU: {
      HMENU before = GetMenu(client.Root().Handle);
      if (wParam) SetMenu(client.Root().Handle, reinterpret_cast<HMENU>(wParam));
      return reinterpret_cast<LRESULT>(before);
    }
  }
  return DefWindowProc(handle, message, wParam, lParam);
}

constexpr struct {
  WPARAM command;
  int place;  // counted from the right
} buttons[] = {{SC_CLOSE, 0}, {SC_RESTORE, 1}, {SC_MINIMIZE, 2}};

QRect ButtonArea(const Window& frame, int place, int barHeight) {
  int width = GetSystemMetrics(SM_CXSIZE);
  return QRect(frame.Bounds.width() - (place + 1) * width, 0, width, std::min(barHeight, GetSystemMetrics(SM_CYMENU)));
}

}  // namespace

void RegisterMDIClient() { RegisterClassFor(u"MDICLIENT", ClientProcedure, CS_DBLCLKS, IDC_ARROW); }

bool ComesBackMaximized(const Window& window) {
  const Window* active = ActiveDocument(window.Parent);
  return window.WasMaximized || (active && active->WasMaximized);
}

bool IsActiveDocument(const Window& window) { return window.Parent && ActiveDocument(window.Parent) == &window; }

int DocumentButtonsWidth(Window& frame) { return FullDocument(frame) ? 3 * GetSystemMetrics(SM_CXSIZE) : 0; }

void DrawDocumentButtons(Window& frame, HDC dc, int barHeight) {
  if (!FullDocument(frame)) return;
  DrawCross(dc, ToRect(ButtonArea(frame, 0, barHeight)), Look().Text);
  DrawSign(dc, ToRect(ButtonArea(frame, 1, barHeight)), {{4.5, 6.5}, {9.5, 6.5}, {9.5, 11.5}, {4.5, 11.5}, {4.5, 6.5}},
           1.3f, Look().Text);
  DrawSign(dc, ToRect(ButtonArea(frame, 2, barHeight)), {{4.5, 8.5}, {11.5, 8.5}}, 1.3f, Look().Text);
}

bool PressDocumentButton(Window& frame, QPoint screen) {
  Window* document = FullDocument(frame);
  if (!document) return false;
  for (const auto& button : buttons)
    if (ButtonArea(frame, button.place, MenuBarHeight(frame)).contains(screen - frame.ScreenOrigin())) {
      PostMessage(document->Handle, WM_SYSCOMMAND, button.command, 0);
      return true;
    }
  return false;
}

LRESULT DefFrameProc(HWND handle, HWND clientHandle, UINT message, WPARAM wParam, LPARAM lParam) {
  Window* frame = FindWindow(handle);
  Window* client = FindWindow(clientHandle);
  if (frame && client) {
    switch (message) {
      case WM_SIZE:
        if (wParam != SIZE_MINIMIZED) MoveWindow(clientHandle, 0, 0, GET_X_LPARAM(lParam), GET_Y_LPARAM(lParam), true);
        return 0;
      case WM_SETFOCUS:
        SetFocus(clientHandle);
        return 0;
      case WM_SETTEXT: {
        LRESULT result = DefWindowProc(handle, message, wParam, lParam);
        UpdateFrame(*client);
        return result;
      }
      case WM_NCACTIVATE:
        if (Window* active = ActiveDocument(client)) Call(*active, message, wParam, lParam);
        break;
    }
  }
  return DefWindowProc(handle, message, wParam, lParam);
}

LRESULT DefMDIChildProc(HWND handle, UINT message, WPARAM wParam, LPARAM lParam) {
  Window* document = FindWindow(handle);
  Window* client = document ? document->Parent : nullptr;
  if (DataOf(client)) {
    switch (message) {
      case WM_SETTEXT:
      case WM_SIZE: {
        LRESULT result = DefWindowProc(handle, message, wParam, lParam);
        if (ActiveDocument(client) == document) UpdateFrame(*client);
        return result;
      }
      case WM_CHILDACTIVATE:
      case WM_SETFOCUS:
        Activate(*client, document);
        return 0;
      case WM_CLOSE:
        Call(*client, WM_MDIDESTROY, reinterpret_cast<WPARAM>(handle));
        return 0;
      case WM_SYSCOMMAND:
        if ((wParam & 0xFFF0) == SC_NEXTWINDOW || (wParam & 0xFFF0) == SC_PREVWINDOW) {
          Call(*client, WM_MDINEXT, reinterpret_cast<WPARAM>(handle), (wParam & 0xFFF0) == SC_PREVWINDOW);
          return 0;
        }
        break;
    }
  }
  return DefWindowProc(handle, message, wParam, lParam);
}

bool TranslateMDISysAccel(HWND handle, const MSG* message) {
  Window* active = ActiveDocument(FindWindow(handle));
  if (!active || message->message != WM_KEYDOWN || GetKeyState(VK_CONTROL) >= 0 || GetKeyState(VK_MENU) < 0)
    return false;
  bool shift = GetKeyState(VK_SHIFT) < 0;
  int key = static_cast<int>(message->wParam);
  WPARAM command = key == VK_F4 ? SC_CLOSE : key != VK_F6 && key != VK_TAB ? 0 : shift ? SC_PREVWINDOW : SC_NEXTWINDOW;
  if (command) SendMessage(active->Handle, WM_SYSCOMMAND, command, 0);
  return command;
}
