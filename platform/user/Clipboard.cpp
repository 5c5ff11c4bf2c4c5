/*
 * Keeps the program's clipboard on top of Qt's. Between opening and closing, what is set gathers
 * in a set of its own, which the program itself can already read; closing hands it to Qt as a
 * whole and makes the opener the owner. Reading takes that set first, then Qt's content, after
 * asking the owner if it is another program. Each change that Qt reports raises a number and is
 * posted to the listening windows, for foreign data once its owner has been asked.
 */
#include "platform/Clipboard.h"

#include <QClipboard>
#include <QGuiApplication>
#include <algorithm>
#include <map>

#include "platform/SelectedText.h"
#include "platform/user/Application.h"
#include "platform/user/ClipboardOwner.h"
#include "platform/user/MimeFormats.h"
#include "platform/user/Window.h"

namespace {

// What the program has put on the clipboard.
class OwnData : public DataObject {
 public:
  std::vector<std::pair<UINT, std::string>> Items;
  std::map<UINT, std::string (*)(DataObject&)> Renderers;  // of the items that are still empty
  std::vector<UINT> GetFormats() override {
    std::vector<UINT> formats;
    for (const auto& item : Items) formats.push_back(item.first);
    return formats;
  }
  std::string GetData(UINT format) override {
    // The renderer is taken out before it is called, so it runs only once, and asking for the same
    // format from within it doesn't call it again.
    if (const auto waiting = Renderers.extract(format)) {
      std::ranges::find(Items, format, &std::pair<UINT, std::string>::first)->second = waiting.mapped()(*this);
    }
    // The two kinds of bitmaps hold the same bytes.
    for (const auto& [own, data] : Items)
      if (own == format || (own == CF_BITMAP && format == CF_DIB) || (own == CF_DIB && format == CF_BITMAP))
        return data;
    return {};
  }
};

class SelectedText : public DataObject {
 public:
  explicit SelectedText(std::function<std::string()> text) : text_(std::move(text)) {}
  std::vector<UINT> GetFormats() override { return {CF_UNICODETEXT}; }
  std::string GetData(UINT format) override { return format == CF_UNICODETEXT ? text_() : std::string(); }

 private:
  std::function<std::string()> text_;
};

std::vector<std::u16string> names;  // of registered formats, from firstRegistered on
constexpr UINT firstRegistered = 0xC000;

bool isOpen = false;
HWND opener = nullptr, clipboardOwner = nullptr;
std::unique_ptr<OwnData> written;  // since EmptyClipboard
DWORD sequence = 1;
std::vector<HWND> listeners;

// Told by the type of the object: Qt gives back the very one that was set here as long as this
// program holds the clipboard.
bool HoldsOwnData() { return dynamic_cast<const OfferedData*>(QGuiApplication::clipboard()->mimeData()); }

void ContentChanged() {
  // Raised before the messages go out, so a listener that compares numbers finds the new one.
  ++sequence;
  for (HWND listener : listeners) PostMessage(listener, WM_CLIPBOARDUPDATE, 0, 0);
}

// What another program puts there counts from when that program answers for it.
QClipboard& Board() {
  // Qt's clipboard can't be had before the application object exists.
  Application();
  static QClipboard* board = [] {
    QClipboard* made = QGuiApplication::clipboard();
    QObject::connect(made, &QClipboard::dataChanged, [] {
      if (HoldsOwnData()) return ContentChanged();
      clipboardOwner = nullptr;
      AskClipboardOwner(ContentChanged);
    });
    // What was there before the program counts as a change too, but no listener is told.
    AskClipboardOwner([] { ++sequence; });
    return made;
  }();
  return *board;
}

// Null when there is none, or its owner doesn't answer in time.
const QMimeData* Content(int milliseconds) {
  QClipboard& board = Board();
  // Own data needs no asking, and so no waiting.
  return HoldsOwnData() || ClipboardOwnerAnswers(milliseconds) ? board.mimeData() : nullptr;
}

}  // namespace

// The text is made only when somebody asks for it, so whatever the function refers to must live as
// long as the offer.
void OfferSelectedText(std::function<std::string()> text) {
  QClipboard& board = Board();
  if (!board.supportsSelection()) return;
  board.setMimeData(new OfferedData(std::make_unique<SelectedText>(std::move(text))), QClipboard::Selection);
}

UINT RegisterClipboardFormatW(const WCHAR* name) {
  auto found = std::find(names.begin(), names.end(), name);
  if (found == names.end()) found = names.insert(names.end(), name);
  // The number is the place in the list: the first name gets 0xC000, the third 0xC002. Names are
  // never removed, so numbers stay valid. Upper and lower case count as different here.
  return firstRegistered + static_cast<UINT>(found - names.begin());
}

std::u16string GetClipboardFormatNameW(UINT format) {
  // The first test keeps the subtraction from wrapping around for smaller numbers.
  return format >= firstRegistered && format - firstRegistered < names.size() ? names[format - firstRegistered]
                                                                              : std::u16string();
}

bool OpenClipboard(HWND owner) {
  if (isOpen) return false;
  Board();
  isOpen = true;
  opener = owner;
  return true;
}

bool CloseClipboard() {
  if (!isOpen) return false;
  isOpen = false;
  if (written) {
    // Set before the data goes to Qt, whose report of the change makes listeners look. If nothing
    // was written, content and owner stay as they were.
    clipboardOwner = opener;
    Board().setMimeData(new OfferedData(std::move(written)));
  }
  return true;
}

bool EmptyClipboard() {
  if (!isOpen) return false;
  // Other programs still see the old content until CloseClipboard; if nothing is set until then,
  // an empty set replaces it.
  written = std::make_unique<OwnData>();
  return true;
}

HWND GetClipboardOwner() { return clipboardOwner; }

bool SetClipboardData(UINT format, std::string data) {
  if (!isOpen) return false;
  // Even without EmptyClipboard a new set begins, so closing replaces all the old content, not
  // just this format.
  if (!written) written = std::make_unique<OwnData>();
  // One item per format: setting it again replaces the data and moves it to the end of the list.
  std::erase_if(written->Items, [&](const auto& item) { return item.first == format; });
  written->Items.emplace_back(format, std::move(data));
  return true;
}

bool SetClipboardRenderer(UINT format, std::string (*render)(DataObject&)) {
  // The empty item makes the format appear in lists before anything is rendered.
  if (!SetClipboardData(format, {})) return false;
  written->Renderers[format] = render;
  return true;
}

std::string GetClipboardData(UINT format) {
  if (written) return written->GetData(format);
  return isOpen ? ReceivedData(Content(1000)).GetData(format) : std::string();
}

std::vector<UINT> GetClipboardFormats() {
  // Works without opening, and gives a foreign owner just 50 ms, against a second for the data
  // itself.
  return written ? written->GetFormats() : ReceivedData(Content(50)).GetFormats();
}

bool IsClipboardFormatAvailable(UINT format) {
  std::vector<UINT> formats = GetClipboardFormats();
  return std::find(formats.begin(), formats.end(), format) != formats.end();
}

DWORD GetClipboardSequenceNumber() {
  // Changes are counted only once Board has connected to Qt's clipboard.
  Board();
  return sequence;
}

bool AddClipboardFormatListener(HWND window) {
  Board();
  if (!FindWindow(window) || std::find(listeners.begin(), listeners.end(), window) != listeners.end()) return false;
  listeners.push_back(window);
  return true;
}

// For a window that goes: nothing more is posted to it. Data it has put on the clipboard stays
// there, without an owner.
void ForgetClipboardListener(HWND window) {
  std::erase(listeners, window);
  if (clipboardOwner == window) clipboardOwner = nullptr;
}
