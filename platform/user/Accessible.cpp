#include "platform/user/Accessible.h"

#include <QGuiApplication>
#include <QTimer>
#include <tuple>

#include "platform/Accessibility.h"
#include "platform/Controls.h"
#include "platform/user/Application.h"
#include "platform/user/Desktop.h"
#include "platform/user/Menu.h"
#include "platform/user/Units.h"

namespace {

// --- The elements made so far: a window, an entry of a menu (-1: the menu itself), or an item of a control

using Key = std::tuple<HWND, HMENU, int>;
std::map<Key, QAccessible::Id> elements;

template <class Element>
QAccessibleInterface* Find(HWND window, HMENU menu, int index) {
  QAccessible::Id& id = elements[{window, menu, index}];
  if (QAccessibleInterface* known = id ? QAccessible::accessibleInterface(id) : nullptr) return known;
  auto* element = new Element(window, menu, index);
  id = QAccessible::registerAccessibleInterface(element);
  return element;
}

LRESULT Ask(HWND window, UINT message, WPARAM wParam = 0, LPARAM lParam = 0) {
  return SendMessage(window, message, wParam, lParam);
}

// --- What the classes of standard controls are

enum class Items : uint8_t { None, List, Combo, Tabs };
struct Kind {
  std::u16string_view ClassName;
  QAccessible::Role Role;
  bool HasCaptionBefore = false;  // its own text is its value
  Items Has = Items::None;
};
constexpr Kind kinds[] = {
    {u"EDIT", QAccessible::EditableText, true},
    {u"STATIC", QAccessible::StaticText},
    {u"LISTBOX", QAccessible::List, true, Items::List},
    {u"ComboLBox", QAccessible::List, true, Items::List},
    {u"COMBOBOX", QAccessible::ComboBox, true, Items::Combo},
    {u"SCROLLBAR", QAccessible::ScrollBar},
    {u"SysTabControl32", QAccessible::PageTabList, false, Items::Tabs},
    {u"msctls_trackbar32", QAccessible::Slider, true},
    {u"msctls_progress32", QAccessible::ProgressBar, true},
    {u"msctls_updown32", QAccessible::SpinBox, true},
    {u"MenuPopup", QAccessible::PopupMenu},
};
constexpr Kind customKind{u"", QAccessible::Client};

const Kind& KindOf(const Window& window) {
  const auto found = std::ranges::find(kinds, std::u16string_view(window.Class->Name), &Kind::ClassName);
  return found == std::end(kinds) ? customKind : *found;
}

QAccessible::Role RoleOf(const Window& window) {
  if (window.Class->Name != u"BUTTON") {
    const QAccessible::Role role = KindOf(window).Role;
    return window.Parent || role != QAccessible::Client ? role
           : window.Owner                               ? QAccessible::Dialog
                                                        : QAccessible::Window;
  }
  switch (window.Style & BS_TYPEMASK) {
    case BS_AUTOCHECKBOX:
    case BS_3STATE:
    case BS_AUTO3STATE:
      return QAccessible::CheckBox;
    case BS_RADIOBUTTON:
    case BS_AUTORADIOBUTTON:
      return QAccessible::RadioButton;
    case BS_GROUPBOX:
      return QAccessible::Grouping;
    default:
      return QAccessible::Button;
  }
}

QString WithoutMarks(std::u16string_view text) {
  QString plain;
  for (size_t i = 0; i < text.size() && text[i] != u'\t'; ++i) {
    if (text[i] == u'&' && ++i == text.size()) break;
    plain += QChar(text[i]);
  }
  return plain;
}

QString TextOf(HWND window) { return QString::fromStdU16String(GetWindowTextW(window)); }

// How far a text is from a field to the right of it or below it, as eyes see them; none elsewhere.
std::optional<int> DistanceToField(const QRect& text, const QRect& field) {
  const bool sameRow = text.top() <= field.bottom() && text.bottom() >= field.top();
  const bool sameColumn = text.left() <= field.right() && text.right() >= field.left();
  const int left = field.left() - text.right(), above = field.top() - text.bottom();
  if (sameRow && left >= 0) return left;
  if (sameColumn && above >= 0) return above;
  return std::nullopt;
}

std::map<HWND, QString> spokenNames;

QString CaptionOf(const Window& window) {
  if (const auto given = spokenNames.find(window.Handle); given != spokenNames.end()) return given->second;
  if (!KindOf(window).HasCaptionBefore || !window.Parent) return WithoutMarks(GetWindowTextW(window.Handle));
  const Window* nearest = nullptr;
  int best = INT32_MAX;
  for (const Window* other : window.Parent->Children) {
    if (!other->IsVisible() || other->Class->Name != u"STATIC" || GetWindowTextW(other->Handle).empty()) continue;
    const std::optional<int> distance = DistanceToField(other->Bounds, window.Bounds);
    if (distance && *distance < best) best = *distance, nearest = other;
  }
  if (nearest) return WithoutMarks(GetWindowTextW(nearest->Handle));
  // A field may be a part of another control, or alone in a frame with a caption.
  return window.Parent->Parent ? CaptionOf(*window.Parent) : QString();
}

bool IsSecret(const Window& window) { return window.Class->Name == u"EDIT" && window.Style & ES_PASSWORD; }

QString ValueOf(const Window& window) {
  const QString text = TextOf(window.Handle);
  return IsSecret(window) ? QString(text.size(), QChar(0x2022)) : text;
}

// --- Items of lists, combo boxes and tabs

struct ItemMessages {
  UINT Count, Current, TextLength, Text;
  QAccessible::Role Role;
};
constexpr ItemMessages itemMessages[] = {
    {},
    {LB_GETCOUNT, LB_GETCURSEL, LB_GETTEXTLEN, LB_GETTEXT, QAccessible::ListItem},
    {CB_GETCOUNT, CB_GETCURSEL, CB_GETLBTEXTLEN, CB_GETLBTEXT, QAccessible::ListItem},
    {TCM_GETITEMCOUNT, TCM_GETCURSEL, 0, 0, QAccessible::PageTab}};

const ItemMessages& MessagesFor(const Window& window) { return itemMessages[static_cast<int>(KindOf(window).Has)]; }

int CountItems(const Window& window) {
  const UINT count = MessagesFor(window).Count;
  return count ? std::max(0, static_cast<int>(Ask(window.Handle, count))) : 0;
}

QString ItemText(const Window& window, int index) {
  const auto item = static_cast<WPARAM>(index);
  if (KindOf(window).Has == Items::Tabs) {
    WCHAR buffer[200] = {};
    TCITEMW tab{TCIF_TEXT, buffer, static_cast<int>(std::size(buffer))};
    Ask(window.Handle, TCM_GETITEMW, item, reinterpret_cast<LPARAM>(&tab));
    return WithoutMarks(buffer);
  }
  const ItemMessages& messages = MessagesFor(window);
  const LRESULT length = Ask(window.Handle, messages.TextLength, item);
  if (length <= 0) return {};
  std::u16string text(static_cast<size_t>(length) + 1, u'\0');
  Ask(window.Handle, messages.Text, item, reinterpret_cast<LPARAM>(text.data()));
  return QString::fromStdU16String(text.substr(0, static_cast<size_t>(length)));
}

// --- The elements

class Element : public QAccessibleInterface {
 public:
  Element(HWND window, HMENU menu, int index) : Handle(window), Menu(menu), Index(index) {}

  bool isValid() const override { return FindWindow(Handle); }
  QObject* object() const override { return nullptr; }
  QWindow* window() const override {
    ::Window* own = FindWindow(Handle);
    return own ? own->Root().Desktop.get() : nullptr;
  }
  void setText(QAccessible::Text, const QString&) override {}
  QAccessibleInterface* childAt(int x, int y) const override {
    for (int i = 0; i < childCount(); ++i)
      if (QAccessibleInterface* part = child(i); part->rect().contains(x, y)) return part;
    return nullptr;
  }
  int indexOfChild(const QAccessibleInterface* part) const override {
    for (int i = 0; i < childCount(); ++i)
      if (child(i) == part) return i;
    return -1;
  }

 protected:
  HWND Handle;
  HMENU Menu;
  int Index;
};

class ItemElement : public Element {
 public:
  using Element::Element;
  bool isValid() const override { return Element::isValid() && Index < CountItems(Self()); }
  QAccessibleInterface* parent() const override { return AccessibleWindow(Handle); }
  QAccessibleInterface* child(int) const override { return nullptr; }
  int childCount() const override { return 0; }
  QString text(QAccessible::Text kind) const override {
    return kind == QAccessible::Name && isValid() ? ItemText(Self(), Index) : QString();
  }
  QRect rect() const override {
    RECT area{};
    const UINT message = KindOf(Self()).Has == Items::List   ? LB_GETITEMRECT
                         : KindOf(Self()).Has == Items::Tabs ? TCM_GETITEMRECT
                                                             : 0;
    if (!message) return {};
    Ask(Handle, message, static_cast<WPARAM>(Index), reinterpret_cast<LPARAM>(&area));
    return ToUnits(ToQRect(area).translated(Self().ClientOrigin()));
  }
  QAccessible::Role role() const override { return MessagesFor(Self()).Role; }
  QAccessible::State state() const override {
    QAccessible::State state;
    state.selectable = state.focusable = true;
    state.selected = Ask(Handle, MessagesFor(Self()).Current) == Index;
    state.focused = state.selected && Input.Focus == Handle;
    state.disabled = !Self().IsEnabled();
    return state;
  }

 private:
  ::Window& Self() const { return *FindWindow(Handle); }
};

std::vector<SpokenButton> (*buttonsOf)(HWND window) = nullptr;

// Only windows of the program's own classes draw buttons.
std::vector<SpokenButton> ButtonsIn(const Window& window) {
  return buttonsOf && &KindOf(window) == &customKind ? buttonsOf(window.Handle) : std::vector<SpokenButton>();
}

class ButtonElement : public Element, public QAccessibleActionInterface {
 public:
  using Element::Element;
  bool isValid() const override { return Element::isValid() && Self(); }
  QAccessibleInterface* parent() const override { return AccessibleWindow(Handle); }
  QAccessibleInterface* child(int) const override { return nullptr; }
  int childCount() const override { return 0; }
  QString text(QAccessible::Text kind) const override {
    const std::optional<SpokenButton> button = Self();
    if (!button) return {};
    if (kind == QAccessible::Name) return WithoutMarks(button->Name);
    return kind == QAccessible::Accelerator ? QString::fromStdU16String(button->Key) : QString();
  }
  QRect rect() const override {
    const std::optional<SpokenButton> button = Self();
    return button ? ToUnits(ToQRect(button->Area).translated(FindWindow(Handle)->ClientOrigin())) : QRect();
  }
  QAccessible::Role role() const override { return QAccessible::Button; }
  QAccessible::State state() const override {
    QAccessible::State state;
    const std::optional<SpokenButton> button = Self();
    if (!button) {
      state.invalid = true;
      return state;
    }
    state.disabled = !button->Enabled;
    state.checked = button->Checked;
    state.checkStateMixed = button->Mixed;
    state.hasPopup = button->OpensMenu;
    return state;
  }
  void* interface_cast(QAccessible::InterfaceType type) override {
    return type == QAccessible::ActionInterface ? static_cast<QAccessibleActionInterface*>(this) : nullptr;
  }
  QStringList actionNames() const override { return {pressAction()}; }
  QStringList keyBindingsForAction(const QString&) const override { return {}; }
  void doAction(const QString&) override {
    const std::optional<SpokenButton> button = Self();
    if (!button || !button->Enabled) return;
    const QPoint middle = ToQRect(button->Area).center();
    PostMessage(Handle, WM_LBUTTONDOWN, MK_LBUTTON, MAKELPARAM(middle.x(), middle.y()));
    PostMessage(Handle, WM_LBUTTONUP, 0, MAKELPARAM(middle.x(), middle.y()));
  }

 private:
  std::optional<SpokenButton> Self() const {
    const ::Window* window = FindWindow(Handle);
    std::vector<SpokenButton> buttons = window ? ButtonsIn(*window) : std::vector<SpokenButton>();
    const auto index = static_cast<size_t>(Index);
    return index < buttons.size() ? std::optional(std::move(buttons[index])) : std::nullopt;
  }
};

class MenuElement : public Element, public QAccessibleActionInterface {
 public:
  using Element::Element;
  bool isValid() const override {
    return Element::isValid() && IsMenu(Menu) && Index < static_cast<int>(Menu->Entries.size());
  }
  QAccessibleInterface* parent() const override {
    if (Index >= 0) return Find<MenuElement>(Handle, Menu, -1);
    if (const auto [above, place] = FindAbove(FindWindow(Handle)->Menu); above) {
      return Find<MenuElement>(Handle, above, place);
    }
    return AccessibleWindow(Handle);
  }
  // An entry has its submenu as its only child.
  int childCount() const override {
    if (!isValid()) return 0;
    return Index < 0 ? static_cast<int>(Menu->Entries.size()) : Entry().Submenu != nullptr;
  }
  QAccessibleInterface* child(int index) const override {
    if (index < 0 || index >= childCount()) return nullptr;
    return Index < 0 ? Find<MenuElement>(Handle, Menu, index) : Find<MenuElement>(Handle, Entry().Submenu, -1);
  }
  QString text(QAccessible::Text kind) const override {
    if (Index < 0 || !isValid()) return {};
    const std::u16string& text = Entry().Text;
    const size_t tab = text.find(u'\t');
    if (kind == QAccessible::Name) return WithoutMarks(text);
    if (kind == QAccessible::Accelerator && tab != text.npos) return QString::fromStdU16String(text.substr(tab + 1));
    return {};
  }
  QRect rect() const override {
    ::Window* window = FindWindow(Handle);
    if (!isValid() || Index < 0 || Menu != window->Menu) return {};
    return ToUnits(Entry().Area.translated(window->ScreenOrigin()));
  }
  QAccessible::Role role() const override {
    if (Index < 0) return Menu == FindWindow(Handle)->Menu ? QAccessible::MenuBar : QAccessible::PopupMenu;
    return Entry().IsSeparator() ? QAccessible::Separator : QAccessible::MenuItem;
  }
  QAccessible::State state() const override {
    QAccessible::State state;
    if (Index < 0 || !isValid()) return state;
    state.disabled = !Entry().IsEnabled();
    state.checked = Entry().State & MFS_CHECKED;
    state.hasPopup = Entry().Submenu != nullptr;
    state.focusable = true;
    return state;
  }
  void* interface_cast(QAccessible::InterfaceType type) override {
    return type == QAccessible::ActionInterface && Index >= 0 ? static_cast<QAccessibleActionInterface*>(this)
                                                              : nullptr;
  }
  QStringList actionNames() const override { return {pressAction()}; }
  QStringList keyBindingsForAction(const QString&) const override { return {}; }
  void doAction(const QString&) override {
    if (isValid() && Entry().IsEnabled() && !Entry().Submenu) PostMessage(Handle, WM_COMMAND, Entry().Id, 0);
  }

 private:
  const MenuEntry& Entry() const { return Menu->Entries[static_cast<size_t>(Index)]; }
  std::pair<HMENU, int> FindAbove(HMENU from) const {
    for (size_t i = 0; IsMenu(from) && i < from->Entries.size(); ++i) {
      if (from->Entries[i].Submenu == Menu) return {from, static_cast<int>(i)};
      if (const auto below = FindAbove(from->Entries[i].Submenu); below.first) return below;
    }
    return {};
  }
};

class WindowElement : public Element,
                      public QAccessibleActionInterface,
                      public QAccessibleValueInterface,
                      public QAccessibleTextInterface {
 public:
  using Element::Element;

  QObject* object() const override { return isValid() && !Self().Parent ? Self().Desktop.get() : nullptr; }
  QAccessibleInterface* parent() const override {
    if (!isValid()) return nullptr;
    return Self().Parent ? AccessibleWindow(Self().Parent->Handle) : QAccessible::queryAccessibleInterface(qApp);
  }
  int childCount() const override {
    if (!isValid()) return 0;
    return HasMenuBar() + static_cast<int>(Parts().size() + ButtonsIn(Self()).size()) + CountItems(Self());
  }
  QAccessibleInterface* child(int index) const override {
    if (index < 0 || index >= childCount()) return nullptr;
    if (HasMenuBar() && index-- == 0) return Find<MenuElement>(Handle, Self().Menu, -1);
    const std::vector<HWND> parts = Parts();
    if (index < static_cast<int>(parts.size())) return AccessibleWindow(parts[static_cast<size_t>(index)]);
    index -= static_cast<int>(parts.size());
    return CountItems(Self()) ? Find<ItemElement>(Handle, nullptr, index) : Find<ButtonElement>(Handle, nullptr, index);
  }
  QString text(QAccessible::Text kind) const override {
    if (!isValid()) return {};
    if (kind == QAccessible::Name) return CaptionOf(Self());
    if (kind == QAccessible::Value && KindOf(Self()).HasCaptionBefore) return ValueOf(Self());
    return {};
  }
  QRect rect() const override {
    return isValid() ? ToUnits(QRect(Self().ScreenOrigin(), Self().Bounds.size())) : QRect();
  }
  QAccessible::Role role() const override { return isValid() ? RoleOf(Self()) : QAccessible::NoRole; }
  QAccessible::State state() const override {
    QAccessible::State state;
    if (!isValid()) {
      state.invalid = true;
      return state;
    }
    const QAccessible::Role role = RoleOf(Self());
    state.disabled = !Self().IsEnabled();
    state.invisible = !Self().IsShown();
    state.focusable = Self().Style & WS_TABSTOP || Input.Focus == Handle;
    state.focused = Input.Focus == Handle;
    state.active = !Self().Parent && Input.Active == Handle;
    if (role == QAccessible::CheckBox || role == QAccessible::RadioButton) {
      const LRESULT check = Ask(Handle, BM_GETCHECK);
      state.checkable = true;
      state.checked = check == BST_CHECKED;
      state.checkStateMixed = check == BST_INDETERMINATE;
    }
    if (role == QAccessible::EditableText) {
      state.readOnly = Self().Style & ES_READONLY;
      state.editable = !state.readOnly;
      state.multiLine = Self().Style & ES_MULTILINE;
      state.passwordEdit = IsSecret(Self());
    }
    return state;
  }
  void* interface_cast(QAccessible::InterfaceType type) override {
    if (!isValid()) return nullptr;
    const QAccessible::Role role = RoleOf(Self());
    if (type == QAccessible::ActionInterface && Self().Class->Name == u"BUTTON" && role != QAccessible::Grouping) {
      return static_cast<QAccessibleActionInterface*>(this);
    }
    if (type == QAccessible::ValueInterface && (role == QAccessible::Slider || role == QAccessible::ProgressBar)) {
      return static_cast<QAccessibleValueInterface*>(this);
    }
    if (type == QAccessible::TextInterface && (role == QAccessible::EditableText || role == QAccessible::ComboBox)) {
      return static_cast<QAccessibleTextInterface*>(this);
    }
    return nullptr;
  }

  QStringList actionNames() const override { return {pressAction()}; }
  QStringList keyBindingsForAction(const QString&) const override { return {}; }
  void doAction(const QString&) override { PostMessage(Handle, BM_CLICK, 0, 0); }

  QVariant currentValue() const override {
    return static_cast<int>(Ask(Handle, RoleOf(Self()) == QAccessible::Slider ? TBM_GETPOS : PBM_GETPOS));
  }
  void setCurrentValue(const QVariant&) override {}
  QVariant minimumValue() const override {
    return RoleOf(Self()) == QAccessible::Slider ? static_cast<int>(Ask(Handle, TBM_GETRANGEMIN)) : 0;
  }
  QVariant maximumValue() const override {
    return RoleOf(Self()) == QAccessible::Slider ? static_cast<int>(Ask(Handle, TBM_GETRANGEMAX)) : 100;
  }
  QVariant minimumStepSize() const override { return 1; }

  void selection(int index, int* start, int* end) const override {
    std::tie(*start, *end) = index == 0 ? Selection() : std::pair(0, 0);
  }
  int selectionCount() const override { return Selection().first != Selection().second; }
  void addSelection(int start, int end) override { setSelection(0, start, end); }
  void removeSelection(int) override { setCursorPosition(cursorPosition()); }
  void setSelection(int, int start, int end) override { Ask(Handle, EM_SETSEL, static_cast<WPARAM>(start), end); }
  int cursorPosition() const override { return Selection().second; }
  void setCursorPosition(int position) override { setSelection(0, position, position); }
  QString text(int start, int end) const override {
    return ValueOf(Self()).mid(start, end < 0 ? -1 : std::max(0, end - start));
  }
  int characterCount() const override { return static_cast<int>(ValueOf(Self()).size()); }
  QRect characterRect(int) const override { return rect(); }
  int offsetAtPoint(const QPoint&) const override { return cursorPosition(); }
  void scrollToSubstring(int start, int end) override { setSelection(0, start, end); }
  QString attributes(int, int* start, int* end) const override {
    *start = 0;
    *end = characterCount();
    return {};
  }

 private:
  ::Window& Self() const { return *FindWindow(Handle); }
  bool HasMenuBar() const { return !Self().Parent && IsMenu(Self().Menu) && MenuBarHeight(Self()) > 0; }
  std::vector<HWND> Parts() const {  // as one reads
    std::vector<::Window*> parts;
    std::ranges::copy_if(Self().Children, std::back_inserter(parts), &::Window::IsVisible);
    std::ranges::stable_sort(parts, {},
                             [](const ::Window* part) { return std::pair(part->Bounds.top(), part->Bounds.left()); });
    std::vector<HWND> handles;
    std::ranges::transform(parts, std::back_inserter(handles), &::Window::Handle);
    return handles;
  }
  std::pair<int, int> Selection() const {
    DWORD start = 0, end = 0;
    if (RoleOf(Self()) == QAccessible::EditableText)
      Ask(Handle, EM_GETSEL, reinterpret_cast<WPARAM>(&start), reinterpret_cast<LPARAM>(&end));
    return {static_cast<int>(start), static_cast<int>(end)};
  }
};

void Tell(QAccessibleInterface* element, QAccessible::Event what) {
  QAccessibleEvent event(element, what);
  QAccessible::updateAccessibility(&event);
}

}  // namespace

QAccessibleInterface* AccessibleWindow(HWND window) { return Find<WindowElement>(window, nullptr, -1); }

bool SomebodyListens() {
  // Asked the first time, Qt connects to the desktop's bus, and the program waits for it: not while it starts.
  static bool begun = false, planned = false;
  if (!begun && !std::exchange(planned, true)) {
    QTimer::singleShot(1000, &Application(), [] {
      begun = true;
      QFocusEvent active(QEvent::FocusIn);
      if (QWindow* window = QGuiApplication::focusWindow()) QCoreApplication::sendEvent(window, &active);
      TellFocus(GetFocus());
    });
  }
  return begun && QAccessible::isActive();
}

void SetSpokenName(HWND window, const std::u16string& name) { spokenNames[window] = QString::fromStdU16String(name); }

void SetSpokenButtons(std::vector<SpokenButton> (*ask)(HWND window)) { buttonsOf = ask; }

void ForgetAccessible(HWND window) {
  spokenNames.erase(window);
  if (elements.empty()) return;
  std::erase_if(elements, [&](const auto& known) {
    if (std::get<HWND>(known.first) != window) return false;
    if (QAccessible::accessibleInterface(known.second)) QAccessible::deleteAccessibleInterface(known.second);
    return true;
  });
}

void TellFocus(HWND handle) {
  if (!SomebodyListens() || !FindWindow(handle)) return;
  Tell(AccessibleWindow(handle), QAccessible::Focus);
}

void TellChange(HWND handle) {
  Window* control = SomebodyListens() ? FindWindow(handle) : nullptr;
  if (!control) return;
  QAccessibleInterface* element = AccessibleWindow(handle);
  const int chosen = CountItems(*control) ? static_cast<int>(Ask(handle, MessagesFor(*control).Current)) : -1;
  if (chosen >= 0) Tell(Find<ItemElement>(handle, nullptr, chosen), QAccessible::Focus);
  if (element->state().checkable) {
    QAccessible::State changed;
    changed.checked = true;
    QAccessibleStateChangeEvent event(element, changed);
    QAccessible::updateAccessibility(&event);
  } else if (auto* text = element->textInterface()) {
    QAccessibleTextCursorEvent event(element, text->cursorPosition());
    QAccessible::updateAccessibility(&event);
    QAccessibleValueChangeEvent value(element, element->text(QAccessible::Value));
    QAccessible::updateAccessibility(&value);
  }
}

void TellMenuChoice(HWND window, HMENU menu, int entry) {
  if (SomebodyListens() && FindWindow(window)) Tell(Find<MenuElement>(window, menu, entry), QAccessible::Focus);
}
