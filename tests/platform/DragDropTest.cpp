// Drag and drop within the program, and the clipboard's formats.
#include "platform/DragDrop.h"

#include <gtest/gtest.h>

#include <QBuffer>
#include <QImage>

#include "platform/TestDriver.h"
#include "platform/user/HtmlFormat.h"
#include "platform/user/MimeFormats.h"

namespace {

// The payload dragged in these tests. It offers a single format, so a target may look at
// GetFormats()[0], and it answers a request for another format with an empty string.
class TextData : public DataObject {
 public:
  std::vector<UINT> GetFormats() override { return {CF_UNICODETEXT}; }
  std::string GetData(UINT format) override { return format == CF_UNICODETEXT ? "texte" : ""; }
};

// Gives up when the mouse is over its own window again, and when Esc is pressed.
class Source : public DropSource {
 public:
  // The answer depends on the two arguments alone. Escape is tested first, so it cancels even
  // while the left button is still down; without Escape, a held button goes on and a released one
  // asks for the drop.
  DragAction QueryContinueDrag(bool escapePressed, DWORD keys) override {
    if (escapePressed) return DragAction::Cancel;
    return keys & MK_LBUTTON ? DragAction::Continue : DragAction::Drop;
  }
};

// Writes its calls into log, so that a test can compare their order with one string. DragOver
// leaves no entry, because the number of moves is of no interest.
class Target : public DropTarget {
 public:
  std::string log;
  void DragEnter(DataObject& data, DWORD, POINT, DWORD& effect) override {
    log += "enter ";
    // Reading element 0 needs a source with at least one format, which TextData provides.
    effect = data.GetFormats()[0] == CF_UNICODETEXT ? DROPEFFECT_MOVE : DROPEFFECT_NONE;
  }
  void DragOver(DWORD keys, POINT, DWORD& effect) override {
    effect = keys & MK_CONTROL ? DROPEFFECT_COPY : DROPEFFECT_MOVE;
  }
  void DragLeave() override { log += "leave "; }
  void Drop(DataObject& data, DWORD keys, POINT, DWORD& effect) override {
    log += "drop " + data.GetData(CF_UNICODETEXT);
    effect = keys & MK_CONTROL ? DROPEFFECT_COPY : DROPEFFECT_MOVE;
  }
};

class Dragging : public testing::Test {
 protected:
  // The receiver covers the right half of the frame, from x = 200. The press at (50, 50) therefore
  // lies outside it, and the first move onto it counts as entering. The button must be down before
  // Drag, or QueryContinueDrag would answer Drop at once.
  void SetUp() override {
    WNDCLASSW info;
    info.lpfnWndProc = DefWindowProc;
    info.lpszClassName = u"DragTest";
    RegisterClassW(&info);
    frame = CreateWindowExW(0, u"DragTest", u"", WS_OVERLAPPEDWINDOW | WS_VISIBLE, 0, 0, 400, 200, nullptr, nullptr,
                            nullptr);
    receiver = CreateWindowExW(0, u"DragTest", u"", WS_CHILD | WS_VISIBLE, 200, 0, 200, 200, frame, nullptr, nullptr);
    RegisterDragDrop(receiver, &target);
    RunMessages();
    user.MoveTo(frame, {50, 50});
    user.Press();
    RunMessages();
  }
  void TearDown() override {
    RevokeDragDrop(receiver);
    DestroyWindow(frame);
    RunMessages();
  }
  // Blocks until the drag has ended, which is why both objects can live on the stack, and why a
  // test must schedule its mouse steps with Later beforehand.
  DWORD Drag() {
    TextData data;
    Source source;
    return DoDragDrop(data, source, DROPEFFECT_COPY | DROPEFFECT_MOVE);
  }

  TestDriver user;
  Target target;
  HWND frame = nullptr, receiver = nullptr;
};

}  // namespace

TEST_F(Dragging, ADropReachesItsTargetAndTellsWhatItDid) {
  user.Later([&] { user.MoveTo(receiver, {10, 10}); });
  // This second move stays inside the receiver, so it leads to DragOver and adds nothing to the
  // log. With Ctrl up, the effect remains a move.
  user.Later([&] { user.MoveTo(receiver, {20, 20}); });
  user.Later([&] { user.Release(); });
  EXPECT_EQ(Drag(), DROPEFFECT_MOVE);
  EXPECT_EQ(target.log, "enter drop texte");
}

TEST_F(Dragging, LeavingAndEscapeDropNothing) {
  user.Later([&] { user.MoveTo(receiver, {10, 10}); });
  // Point (10, 10) of the frame is in its left half, outside the receiver, hence the first
  // "leave". The second one comes from Escape, which must tell the target that the drag is over
  // without calling Drop.
  user.Later([&] { user.MoveTo(frame, {10, 10}); });
  user.Later([&] { user.MoveTo(receiver, {10, 10}); });
  user.Later([&] { user.Key(VK_ESCAPE); });
  EXPECT_EQ(Drag(), DROPEFFECT_NONE);
  EXPECT_EQ(target.log, "enter leave enter leave ");
}

TEST(Clipboard, KeepsEveryFormatOfTheProgram) {
  UINT rtf = RegisterClipboardFormatW(u"Rich Text Format"), own = RegisterClipboardFormatW(u"Column Block");
  ASSERT_TRUE(OpenClipboard(nullptr));
  EXPECT_FALSE(OpenClipboard(nullptr));
  // Taken before the clipboard is emptied, so that the later comparison covers the whole change.
  DWORD before = GetClipboardSequenceNumber();
  EmptyClipboard();
  SetClipboardData(rtf, "{\\rtf1 a}");
  SetClipboardData(own, "1");
  CloseClipboard();
  EXPECT_NE(GetClipboardSequenceNumber(), before);
  // The formats are expected in the order in which they were set.
  EXPECT_EQ(GetClipboardFormats(), (std::vector<UINT>{rtf, own}));
  OpenClipboard(nullptr);
  EXPECT_EQ(GetClipboardData(rtf), "{\\rtf1 a}");
  EXPECT_EQ(GetClipboardData(CF_UNICODETEXT), "");
  CloseClipboard();
}

// The offsets count bytes: the fragment has 10 characters but 12 bytes, as each accented letter
// takes two in UTF-8. The three pages are a whole document, a bare fragment, and one whose own
// markers leave x and y outside.
TEST(Clipboard, HtmlOfOthersGetsOffsetsThatPointAtTheFragment) {
  for (std::string page : {"<html><body lang=fr><b>\xC3\xA9t\xC3\xA9</b></body></html>", "<b>\xC3\xA9t\xC3\xA9</b>",
                           "<body>x<!--StartFragment--><b>\xC3\xA9t\xC3\xA9</b><!--EndFragment-->y</body>"}) {
    std::string data = HtmlFormatFromPage(page, "https://example.org/");
    auto offset = [&](const char* key) {
      // Takes the ten characters after the key as a number. The colon in the key keeps the search
      // from stopping at a marker such as <!--StartFragment-->, which has none.
      return static_cast<size_t>(std::stoi(data.substr(data.find(key) + strlen(key), 10)));
    };
    size_t start = offset("StartFragment:"), end = offset("EndFragment:");
    EXPECT_EQ(data.substr(start, end - start), "<b>\xC3\xA9t\xC3\xA9</b>");
    EXPECT_EQ(offset("EndHTML:"), data.size());
    EXPECT_NE(data.find("SourceURL:https://example.org/\r\n"), std::string::npos);
    EXPECT_NE(PageFromHtmlFormat(data).find(data.substr(offset("StartHTML:"))), std::string::npos);
  }
}

TEST(Clipboard, PicturesOfOthersKeepTheirDensity) {
  constexpr int dotsPerMeter = 11811;  // 300 to the inch
  QImage picture(90, 60, QImage::Format_RGB32);
  picture.fill(Qt::red);
  picture.setDotsPerMeterX(dotsPerMeter);
  picture.setDotsPerMeterY(dotsPerMeter);
  for (const auto& [type, format] : {std::pair("image/png", "PNG"), {"image/jpeg", "JPG"}, {"image/bmp", "BMP"}}) {
    QByteArray file;
    QBuffer buffer(&file);
    picture.save(&buffer, format);
    QMimeData offered;
    offered.setData(type, file);
    // PNG is requested whatever type was offered, so the density has to survive the conversion as
    // well. The tolerance of 1 allows for rounding between units.
    const std::string png = ReceivedData(&offered).GetData(RegisterClipboardFormatW(u"PNG"));
    const QImage taken = QImage::fromData(QByteArray::fromStdString(png));
    EXPECT_EQ(taken.size(), picture.size()) << type;
    EXPECT_NEAR(taken.dotsPerMeterX(), dotsPerMeter, 1) << type;
  }
}
