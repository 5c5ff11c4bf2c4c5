// The EDIT control: one line, or many with wrapping and scroll bars.
#include <algorithm>

#include "platform/Clipboard.h"
#include "platform/SelectedText.h"
#include "platform/controls/ComboParts.h"
#include "platform/controls/Control.h"
#include "platform/controls/EditText.h"

namespace {

constexpr uintptr_t scrollTimer = 1;
// Starts at 1 because 0 is what the menu returns when nothing is chosen, and what the separators
// carry.
enum MenuCommand : UINT { mcUndo = 1, mcCut, mcCopy, mcPaste, mcDelete, mcSelectAll };

// The text, caret, anchor and undo steps live in text_; lines_ is derived from it by LayOut and
// goes stale as soon as the text changes. Edits by the user therefore end in Changed, which copies
// the text to the window, lays it out, scrolls and tells the parent. Moves of the caret need no
// layout and go through ScrollToCaret and PlaceCaret.
class EditField : public Control {
 public:
  explicit EditField(Window& window) : Control(window) {}
  LRESULT Handle(UINT message, WPARAM wParam, LPARAM lParam) override;

 protected:
  void Paint(HDC dc) override;
  void TextChanged() override { LayOut(); }

 private:
  // Positions in UTF-16 units. "ab\r\ncd" gives {0, 2} and {4, 6}; where a line is merely wrapped,
  // its end equals the start of the next one.
  struct Line {
    int start, end;  // without its break
  };

  bool IsMultiline() const { return Self.Style & ES_MULTILINE; }
  bool IsReadOnly() const { return Self.Style & ES_READONLY; }
  bool Wraps() const { return IsMultiline() && !(Self.Style & (ES_AUTOHSCROLL | WS_HSCROLL)); }
  int Padding() const { return LookPixels(IsMultiline() ? 4 : 5); }
  int Width() const { return std::max(1, Size().width() - leftMargin_ - rightMargin_ - 2 * Padding()); }
  // Counts whole lines, and at least one, so that paging and clamping work in a window that is too
  // small.
  int VisibleLines() const { return std::max(1, (Size().height() - 2 * Top()) / std::max(1, lineHeight_)); }
  int Top() const { return IsMultiline() ? LookPixels(2) : (Size().height() - lineHeight_) / 2; }

  std::u16string Shown(int start, int end) const;
  std::vector<int> Extents(const Line& line) const;  // [i]: width of the first i + 1 units
  int XOf(int position) const;                       // from the line's start
  int LineStartX(const Line& line) const;            // by the alignment
  int LineOf(int position) const;
  int PositionAt(QPoint point) const;

  void LayOut();
  void UpdateScrollBars();
  void ScrollToCaret();
  void ScrollTo(int line, int x);
  void PlaceCaret();
  void Changed();
  void MoveCaret(int position, bool extend, bool keepColumn = false);
  void Type(WCHAR character);
  void Insert(std::u16string text, bool typed = false);
  void Delete(int to);
  void Copy();
  void Cut();
  void Paste();
  bool Key(int key);
  void Press(QPoint point, bool twice);
  void DragTo(QPoint point);
  void ShowMenu(LPARAM at);
  void Scroll(int code, bool vertical);

  EditText text_;
  // Holds at least one line, even for an empty text, because LineOf and PositionAt index it
  // without asking.
  std::vector<Line> lines_{{0, 0}};
  int lineHeight_ = 1;
  int firstLine_ = 0, scrollX_ = 0;
  int leftMargin_ = 0, rightMargin_ = 0;
  int limit_ = 0x7FFFFFFE;
  WCHAR passwordChar_ = 0, firstHalf_ = 0;
  int column_ = -1;  // kept by moves up and down
  bool selecting_ = false, byWords_ = false;
  int wordStart_ = 0, wordEnd_ = 0;  // of the word that a double click chose
  // The place of the last double click, packed like a mouse message; a single press resets it to
  // 0.
  LPARAM lastPress_ = 0;
  DWORD lastPressTime_ = 0;
};

// A password keeps its number of units, so positions in the text also fit the shown string and its
// extents.
std::u16string EditField::Shown(int start, int end) const {
  if (!passwordChar_) return text_.Text().substr(start, end - start);
  return std::u16string(static_cast<size_t>(end - start), passwordChar_);
}

std::vector<int> EditField::Extents(const Line& line) const {
  std::u16string shown = Shown(line.start, line.end);
  std::vector<int> extents(shown.size());
  if (shown.empty()) return extents;
  MeasureScope dc(Font);
  SIZE size;
  GetTextExtentExPointW(dc, shown.c_str(), static_cast<int>(shown.size()), 0, nullptr, extents.data(), &size);
  if (shown.find(u'\t') == shown.npos) return extents;
  SIZE stop;  // tabs reach to the next one
  GetTextExtentPoint32W(dc, u"00000000", 8, &stop);
  // Tabs push what follows to the right, and moved carries that shift along. With stops at 64 and
  // measured extents of 8, 16 and 24 for "a\tb", the tab ends at 64, the shift becomes 48 and the
  // "b" ends at 72.
  int before = 0, moved = 0;
  for (size_t i = 0; i < shown.size(); ++i) {
    int extent = extents[i] + moved;
    if (shown[i] == '\t') extent = (before / stop.cx + 1) * stop.cx;
    moved = extent - extents[i];
    extents[i] = before = extent;
  }
  return extents;
}

int EditField::XOf(int position) const {
  const Line& line = lines_[LineOf(position)];
  if (position <= line.start) return 0;
  std::vector<int> extents = Extents(line);
  // An extent is the right edge of its unit, so the x of a position is the extent of the unit
  // before it.
  return extents[std::min(position, line.end) - line.start - 1];
}

int EditField::LineStartX(const Line& line) const {
  int x = leftMargin_ + Padding() - scrollX_;
  // Alignment counts only while the view is not scrolled; after that the line starts from the left
  // edge, less the scrolled distance. With a width of 200 and a text of 120, right alignment adds
  // 80 and centring 40.
  if (!(Self.Style & (ES_CENTER | ES_RIGHT)) || scrollX_) return x;
  std::vector<int> extents = Extents(line);
  int room = std::max(0, Width() - (extents.empty() ? 0 : extents.back()));
  return x + (Self.Style & ES_RIGHT ? room : room / 2);
}

int EditField::LineOf(int position) const {
  // Finds the first line that starts after the position and steps back one. With lines {0, 5} and
  // {5, 9}, position 5 belongs to the second. This relies on lines_ being sorted and starting at
  // 0.
  auto after =
      std::upper_bound(lines_.begin(), lines_.end(), position, [](int p, const Line& line) { return p < line.start; });
  return static_cast<int>(after - lines_.begin()) - 1;
}

int EditField::PositionAt(QPoint point) const {
  // Division rounds towards zero, so a point just above the text would count as the first visible
  // line; the separate -1 yields the line before, which lets a drag upwards scroll.
  int number = IsMultiline() ? firstLine_ + (point.y() - Top() < 0 ? -1 : (point.y() - Top()) / lineHeight_) : 0;
  const Line& line = lines_[std::clamp(number, 0, static_cast<int>(lines_.size()) - 1)];
  int x = point.x() - LineStartX(line), before = 0, position = line.start;
  for (int extent : Extents(line)) {
    // The middle of a character decides. With extents 10 and 20, an x of 14 passes the first
    // middle at 5 but not the second at 15, so the caret goes between the two.
    if (x < (before + extent) / 2) break;
    before = extent;
    ++position;
  }
  // The end of a wrapped line is the start of the next one, except for the eye.
  return position;
}

// Breaks the text into lines, at its line ends and where the width asks for it.
void EditField::LayOut() {
  // Measured anew each time, since a change of font arrives here too, through TextChanged.
  lineHeight_ = LineHeight();
  lines_.clear();
  const std::u16string& text = text_.Text();
  int length = text_.Length();
  if (!IsMultiline()) {
    lines_.push_back({0, length});
  } else {
    for (int start = 0;;) {
      int end = start;
      while (end < length && text[end] != '\r' && text[end] != '\n') ++end;
      // Spans everything up to the next line end. Wrapping cuts pieces off its front, and what is
      // left over is added after the loop.
      Line line{start, end};
      if (Wraps() && end > start) {
        // Measured once for the whole stretch; base is the width of the pieces already cut off.
        // With a width of 50 and 10 for each character, "abc def gh" is cut after 4 units, base
        // becomes 40, the next cut comes at 8, and {8, 10} remains.
        std::vector<int> extents = Extents(line);
        int from = start, base = 0;
        while (from < end && extents.back() - base > Width()) {
          int fit = from;
          while (fit < end && extents[fit - start] - base <= Width()) ++fit;
          int cut = fit;
          while (cut > from && text[cut - 1] != ' ') --cut;
          // Without a blank to cut at, the word is split where the width ends. At least one unit
          // is taken, or a character wider than the field would keep the loop from ending.
          if (cut == from) cut = std::max(fit, from + 1);  // one long word
          while (cut < end && text[cut] == ' ') ++cut;     // blanks hang over the edge
          // Only blanks stick out beyond the edge here, so the rest stays a single line.
          if (cut >= end) break;
          lines_.push_back({from, cut});
          base = extents[cut - start - 1];
          from = cut;
        }
        line.start = from;
      }
      lines_.push_back(line);
      // A text that ends with a line end goes round once more and gets an empty last line, where
      // the caret can stand.
      if (end >= length) break;
      // "\r\n" counts as one line end, and so does a lone "\r" or "\n".
      start = text[end] == '\r' && end + 1 < length && text[end + 1] == '\n' ? end + 2 : end + 1;
    }
  }
  // Comes before the caret, because it clamps firstLine_ to the new number of lines and PlaceCaret
  // reads that.
  UpdateScrollBars();
  PlaceCaret();
}

void EditField::UpdateScrollBars() {
  SCROLLINFO info;
  // SIF_DISABLENOSCROLL greys a bar that is not needed instead of hiding it, which keeps the
  // client width, and with it the wrapping, as it is.
  info.fMask = SIF_RANGE | SIF_PAGE | SIF_POS | SIF_DISABLENOSCROLL;
  // Done with or without a scroll bar: when lines vanish, the view must not stay beyond the end.
  // With 10 lines and 4 visible, the first line is at most 6.
  firstLine_ = std::clamp(firstLine_, 0, std::max(0, static_cast<int>(lines_.size()) - VisibleLines()));
  if (Self.Style & WS_VSCROLL) {
    info.nMax = static_cast<int>(lines_.size()) - 1;
    info.nPage = static_cast<UINT>(VisibleLines());
    info.nPos = firstLine_;
    SetScrollInfo(Self.Handle, SB_VERT, &info, true);
  }
  if (Self.Style & WS_HSCROLL) {
    int widest = 0;
    for (const Line& line : lines_)
      if (std::vector<int> extents = Extents(line); !extents.empty()) widest = std::max(widest, extents.back());
    info.nMax = widest + LookPixels(8);
    info.nPage = static_cast<UINT>(Width());
    info.nPos = scrollX_;
    SetScrollInfo(Self.Handle, SB_HORZ, &info, true);
  }
}

void EditField::ScrollTo(int line, int x) {
  line = std::clamp(line, 0, std::max(0, static_cast<int>(lines_.size()) - VisibleLines()));
  // There is no upper bound for x here; ScrollToCaret and Scroll limit it where that is needed.
  x = std::max(0, x);
  // Leaves without a redraw when the view stays put, so callers that changed the selection redraw
  // and place the caret themselves.
  if (line == firstLine_ && x == scrollX_) return;
  firstLine_ = line;
  scrollX_ = x;
  if (Self.Style & WS_VSCROLL) SetScrollPos(Self.Handle, SB_VERT, line, true);
  if (Self.Style & WS_HSCROLL) SetScrollPos(Self.Handle, SB_HORZ, x, true);
  PlaceCaret();
  Redraw();
}

void EditField::ScrollToCaret() {
  int line = LineOf(text_.Caret), first = firstLine_, x = XOf(text_.Caret), scroll = scrollX_;
  if (line < first) first = line;
  if (line >= first + VisibleLines()) first = line - VisibleLines() + 1;
  if (!Wraps()) {
    // A step beyond the edge brings some more of the text into view.
    if (x < scroll) scroll = x - Width() / 4;
    // With a width of 200, a caret at 260 scrolls to 110, which leaves a quarter of the width
    // ahead of it. At the end of the line nothing follows, and 60 is enough.
    if (x > scroll + Width()) scroll = x - Width() + (x == XOf(lines_[line].end) ? 0 : Width() / 4);
    std::vector<int> extents = Extents(lines_[line]);
    int widest = extents.empty() ? 0 : extents.back();
    // Pulls the view back when text was deleted, so that no empty room stays at the right while
    // text is hidden at the left. A negative value becomes 0 in ScrollTo.
    if (!IsMultiline()) scroll = std::min(scroll, std::max(0, widest - Width()));
  }
  ScrollTo(first, scroll);
}

void EditField::PlaceCaret() {
  if (!HasFocus()) return;
  int line = LineOf(text_.Caret);
  int x = LineStartX(lines_[line]) + XOf(text_.Caret);
  // The x is kept inside the window, so a caret just past the edge still shows. The y is not, so a
  // caret in a line scrolled away stays out of sight.
  SetCaretPos(std::clamp(x, 0, std::max(0, Size().width() - 1)), Top() + (line - firstLine_) * lineHeight_);
}

void EditField::Changed() {
  // Set first, so that the window already has the new text when the parent hears of it. The layout
  // has to precede ScrollToCaret, which looks the caret up in lines_.
  Self.Text = text_.Text();
  LayOut();
  ScrollToCaret();
  Redraw();
  Notify(EN_UPDATE);
  // The parent may destroy the field while it handles the first notification.
  if (Alive()) Notify(EN_CHANGE);
}

void EditField::MoveCaret(int position, bool extend, bool keepColumn) {
  // Extending keeps the anchor and moves the caret alone; otherwise both meet at the position and
  // nothing is selected.
  text_.Select(extend ? text_.Anchor : position, position);
  if (!keepColumn) column_ = -1;
  ScrollToCaret();
  PlaceCaret();
  Redraw();
}

void EditField::Insert(std::u16string text, bool typed) {
  // A field with one line takes the text up to its first line end. If there is none, find gives
  // npos, and the size is the smallest of the three.
  if (!IsMultiline()) text.resize(std::min({text.find(u'\r'), text.find(u'\n'), text.size()}));
  if (Self.Style & ES_NUMBER) std::erase_if(text, [](char16_t c) { return c < '0' || c > '9'; });
  // The selection is about to be replaced, so its length counts as free: with a limit of 10, a
  // full field and 3 units selected, 3 fit.
  int room = limit_ - (text_.Length() - (text_.End() - text_.Start()));
  if (static_cast<int>(text.size()) > room) {
    text.resize(std::max(0, room));
    // The cut may fall inside a surrogate pair; its first half alone would be no character.
    if (!text.empty() && text.back() >= 0xD800 && text.back() < 0xDC00) text.pop_back();
    Notify(EN_MAXTEXT);
    // With no room at all the selection stays, rather than being replaced by nothing.
    if (!Alive() || text.empty()) return;
  }
  if (text.empty() && !text_.HasSelection()) return;
  text_.Replace(text, typed);
  Changed();
}

void EditField::Delete(int to) {
  if (IsReadOnly()) return;
  // The target counts only when nothing is selected. Passing the caret itself thus means "the
  // selection or nothing".
  if (!text_.HasSelection()) text_.Select(text_.Caret, to);
  if (!text_.HasSelection()) return;
  text_.Replace({});
  Changed();
}

void EditField::Type(WCHAR character) {
  if (IsReadOnly()) return;
  bool alt = GetKeyState(VK_MENU) < 0;
  switch (character) {
    case '\b':
      return Delete(GetKeyState(VK_CONTROL) < 0 ? text_.PreviousWord(text_.Caret) : text_.Previous(text_.Caret));
    case 0x7F:
      return Delete(text_.PreviousWord(text_.Caret));  // with Ctrl
    case '\r':
    case '\n':
      if (IsMultiline()) Insert(u"\r\n");
      return;
    case '\t':
      if (IsMultiline()) Insert(u"\t", true);
      return;
  }
  // The two halves of a rare character come one after the other, and belong together.
  if (character >= 0xD800 && character < 0xDC00) {
    firstHalf_ = character;
    return;
  }
  std::u16string typed(1, character);
  // Takes the kept half and forgets it in one step, so a first half that is not followed by its
  // partner is dropped. A matching pair goes in with a single Insert.
  if (WCHAR first = std::exchange(firstHalf_, u'\0'); first && character >= 0xDC00 && character < 0xE000)
    typed.insert(typed.begin(), first);
  // Control characters that were not handled above, such as the 3 that Ctrl+C produces, are not
  // text.
  if (character >= ' ' && !alt) Insert(typed, true);
}

void EditField::Copy() {
  // Opening comes last, so the clipboard is taken only when there is something to copy. A password
  // is not given out.
  if (!text_.HasSelection() || passwordChar_ || !OpenClipboard(Self.Handle)) return;
  std::u16string selected(text_.Selected());
  EmptyClipboard();
  SetClipboardData(CF_UNICODETEXT, std::string(reinterpret_cast<const char*>(selected.data()), selected.size() * 2));
  CloseClipboard();
}

void EditField::Cut() {
  Copy();
  // In a read-only field this leaves the text alone, because Delete refuses, and Cut amounts to
  // Copy.
  if (!passwordChar_) Delete(text_.Caret);
}

void EditField::Paste() {
  if (IsReadOnly() || !OpenClipboard(Self.Handle)) return;
  std::string data = GetClipboardData(CF_UNICODETEXT);
  // Closed before Insert, because that notifies the parent, whose handlers may want the clipboard
  // themselves.
  CloseClipboard();
  std::u16string text(data.size() / 2, u'\0');
  std::memcpy(text.data(), data.data(), text.size() * 2);
  // Clipboard text usually ends with a null character, which must not get into the field.
  if (size_t end = text.find(u'\0'); end != std::u16string::npos) text.resize(end);
  if (!text.empty()) Insert(std::move(text));
}

// Tells whether the key was used. WM_KEYDOWN passes the others on, to the combo box if the field
// is part of one.
bool EditField::Key(int key) {
  bool shift = GetKeyState(VK_SHIFT) < 0, control = GetKeyState(VK_CONTROL) < 0;
  int caret = text_.Caret, line = LineOf(caret);
  auto toLine = [&](int number) {
    // The first move up or down notes the x of the caret, and further ones reuse it. From x 120
    // through a line that ends at 40, the caret so returns to 120 in the next long line.
    if (column_ < 0) column_ = LineStartX(lines_[line]) + XOf(caret);
    number = std::clamp(number, 0, static_cast<int>(lines_.size()) - 1);
    int position = PositionAt(QPoint(column_, Top() + (number - firstLine_) * lineHeight_));
    if (number != line) MoveCaret(position, shift, true);
  };
  switch (key) {
    case VK_LEFT:
      // A plain arrow key only drops the selection: with 3 to 7 selected, Left goes to 3 and Right
      // to 7.
      if (text_.HasSelection() && !shift && !control) return MoveCaret(text_.Start(), false), true;
      return MoveCaret(control ? text_.PreviousWord(caret) : text_.Previous(caret), shift), true;
    case VK_RIGHT:
      if (text_.HasSelection() && !shift && !control) return MoveCaret(text_.End(), false), true;
      return MoveCaret(control ? text_.NextWord(caret) : text_.Next(caret), shift), true;
    case VK_HOME:
      return MoveCaret(control ? 0 : lines_[line].start, shift), true;
    case VK_END: {
      // The end of a wrapped line is already the start of the next, so End stops one unit earlier:
      // with {0, 4} and {4, 8} it goes to 3 and stays in its line.
      bool wrapped = line + 1 < static_cast<int>(lines_.size()) && lines_[line + 1].start == lines_[line].end;
      return MoveCaret(control ? text_.Length() : lines_[line].end - (wrapped ? 1 : 0), shift), true;
    }
    case VK_UP:
      return IsMultiline() ? toLine(line - 1), true : false;
    case VK_DOWN:
      return IsMultiline() ? toLine(line + 1), true : false;
    case VK_PRIOR:
    case VK_NEXT: {
      if (!IsMultiline()) return false;
      // One line of the old page stays in view: 10 visible lines move the caret by 9.
      int page = (key == VK_NEXT ? 1 : -1) * std::max(1, VisibleLines() - 1);
      toLine(line + page);
      return true;
    }
    case VK_DELETE:
      if (shift) return Cut(), true;
      return Delete(control ? text_.NextWord(caret) : text_.Next(caret)), true;
    case VK_INSERT:
      if (control) Copy();
      if (shift) Paste();
      return true;
  }
  // Ctrl with Alt is how AltGr appears, which types characters and is no shortcut.
  if (!control || GetKeyState(VK_MENU) < 0) return false;
  switch (key) {
    case 'A':
      text_.Select(0, text_.Length());
      // Does not scroll to the caret, so the view stays where the user was reading.
      return Redraw(), PlaceCaret(), true;
    case 'C':
      return Copy(), true;
    case 'X':
      return Cut(), true;
    case 'V':
      return Paste(), true;
    case 'Z':
      if (!IsReadOnly() && (shift ? text_.Redo() : text_.Undo())) Changed();
      return true;
    case 'Y':
      if (!IsReadOnly() && text_.Redo()) Changed();
      return true;
  }
  return false;
}

void EditField::Press(QPoint point, bool twice) {
  HWND handle = Self.Handle;
  if (!HasFocus()) SetFocus(handle);
  // Taking the focus runs handlers that may destroy the window. The handle is looked up first, as
  // Self may be gone by then.
  if (!FindWindow(handle) || Self.Destroying) return;
  int position = PositionAt(point);
  LPARAM place = MAKELPARAM(point.x(), point.y());
  DWORD now = static_cast<DWORD>(GetMessageTime());
  // A third click is a press at the very place of a double click, soon after it. The unsigned
  // difference stays right when the message time wraps round.
  bool third = !twice && lastPress_ == place && now - lastPressTime_ <= GetDoubleClickTime();
  lastPress_ = twice ? place : 0;
  lastPressTime_ = now;
  byWords_ = twice;
  if (twice) {
    text_.SelectWordAt(position);
    wordStart_ = text_.Start();
    wordEnd_ = text_.End();
  } else if (third) {  // the whole line
    const Line& line = lines_[LineOf(position)];
    text_.Select(line.start, line.end);
  } else {
    text_.Select(GetKeyState(VK_SHIFT) < 0 ? text_.Anchor : position, position);
  }
  column_ = -1;
  // After a third click no drag begins, so a small movement of the mouse does not undo the choice
  // of the line.
  selecting_ = !third;
  if (selecting_) {
    SetCapture(handle);
    SetTimer(handle, scrollTimer, 50, nullptr);
  }
  ScrollToCaret();
  PlaceCaret();
  Redraw();
}

void EditField::DragTo(QPoint point) {
  int position = PositionAt(point);
  if (byWords_) {
    // Looks up the word under the mouse in a copy, which leaves the real selection alone.
    EditText word = text_;
    word.SelectWordAt(position);
    // The word chosen first stays selected in both directions. If it is 10 to 15, dragging back
    // into a word from 3 to 6 puts the anchor at 15 and the caret at 3; dragging on into one from
    // 20 to 24 selects 10 to 24.
    if (position < wordStart_)
      text_.Select(wordEnd_, word.Start());
    else
      text_.Select(wordStart_, std::max(wordEnd_, position > wordEnd_ ? word.End() : wordEnd_));
  } else {
    text_.Select(text_.Anchor, position);
  }
  ScrollToCaret();
  PlaceCaret();
  Redraw();
}

void EditField::ShowMenu(LPARAM at) {
  HWND handle = Self.Handle;
  POINT point{GET_X_LPARAM(at), GET_Y_LPARAM(at)};
  // A position of -1 means that the keyboard asked for the menu, which then opens below the caret.
  if (at == -1) {
    GetCaretPos(&point);
    point.y += lineHeight_;
    ClientToScreen(handle, &point);
  }
  SetFocus(handle);
  bool canWrite = !IsReadOnly(), selected = text_.HasSelection(), canCopy = selected && !passwordChar_;
  const struct {
    UINT id;
    const char16_t* text;
    bool enabled;
  } entries[] = {{mcUndo, u"&Annuler\tCtrl+Z", canWrite && text_.CanUndo()},
                 {0, nullptr, false},
                 {mcCut, u"Co&uper\tCtrl+X", canWrite && canCopy},
                 {mcCopy, u"&Copier\tCtrl+C", canCopy},
                 {mcPaste, u"C&oller\tCtrl+V", canWrite && IsClipboardFormatAvailable(CF_UNICODETEXT)},
                 {mcDelete, u"&Supprimer\tSuppr", canWrite && selected},
                 {0, nullptr, false},
                 {mcSelectAll, u"&Tout sélectionner\tCtrl+A", text_.Length() > 0}};
  HMENU menu = CreatePopupMenu();
  for (const auto& entry : entries) {
    MENUITEMINFOW info;
    info.fMask = MIIM_TYPE | MIIM_STATE | MIIM_ID;
    info.fType = entry.text ? MFT_STRING : MFT_SEPARATOR;
    info.fState = entry.enabled ? MFS_ENABLED : MFS_GRAYED;
    info.wID = entry.id;
    if (entry.text) info.dwTypeData = entry.text;
    // Position 100 lies beyond the last entry, so each one is appended.
    InsertMenuItemW(menu, 100, true, &info);
  }
  int command = TrackPopupMenuEx(menu, TPM_RETURNCMD | TPM_NONOTIFY, point.x, point.y, handle, nullptr);
  DestroyMenu(menu);
  // The menu handles messages while it is open, and the window may be destroyed meanwhile.
  if (!FindWindow(handle)) return;
  switch (command) {
    case mcUndo:
      // Needs no check for a read-only field, since the entry is greyed there.
      if (text_.Undo()) Changed();
      break;
    case mcCut:
      SendMessage(handle, WM_CUT, 0, 0);
      break;
    case mcCopy:
      SendMessage(handle, WM_COPY, 0, 0);
      break;
    case mcPaste:
      SendMessage(handle, WM_PASTE, 0, 0);
      break;
    case mcDelete:
      SendMessage(handle, WM_CLEAR, 0, 0);
      break;
    case mcSelectAll:
      SendMessage(handle, EM_SETSEL, 0, -1);
      break;
  }
}

void EditField::Scroll(int code, bool vertical) {
  SCROLLINFO info;
  info.fMask = SIF_ALL;
  GetScrollInfo(Self.Handle, vertical ? SB_VERT : SB_HORZ, &info);
  int position = vertical ? firstLine_ : scrollX_, line = vertical ? 1 : LookPixels(16),
      page = static_cast<int>(info.nPage);
  switch (code) {
    case SB_LINEUP:
      position -= line;
      break;
    case SB_LINEDOWN:
      position += line;
      break;
    case SB_PAGEUP:
      position -= page;
      break;
    case SB_PAGEDOWN:
      position += page;
      break;
    case SB_THUMBTRACK:
    case SB_THUMBPOSITION:
      // Taken from the scroll info because the position in the message has only 16 bits.
      position = info.nTrackPos;
      break;
    case SB_TOP:
      position = 0;
      break;
    case SB_BOTTOM:
      position = info.nMax;
      break;
  }
  // ScrollTo limits lines but not x, so the right end is kept here: a maximum of 499 with a page
  // of 200 allows 300.
  if (!vertical) position = std::min(position, std::max(0, info.nMax + 1 - page));
  ScrollTo(vertical ? position : firstLine_, vertical ? scrollX_ : position);
}

void EditField::Paint(HDC dc) {
  RECT area = Area();
  // Goes first for two reasons: whoever answers may set the text colour that is read below, and
  // the clipping that follows would leave the margins unfilled.
  FillWith(dc, IsReadOnly() || !Self.IsEnabled() ? WM_CTLCOLORSTATIC : WM_CTLCOLOREDIT, area);
  FontScope font(dc, Font);
  COLORREF color = Self.IsEnabled() ? GetTextColor(dc) : Look().GrayText;
  bool showsSelection = (HasFocus() || Self.Style & ES_NOHIDESEL) && text_.HasSelection();
  COLORREF selection = HasFocus() ? Look().Selection : Look().InactiveSelection;
  COLORREF selectedText = HasFocus() ? Look().SelectionText : color;
  SetBkMode(dc, TRANSPARENT);
  int clipLeft = leftMargin_ + (scrollX_ ? 0 : Padding() / 2);
  IntersectClipRect(dc, clipLeft, 0, area.right - rightMargin_, area.bottom);
  // One line more than fits, for the one that is cut off at the bottom.
  int last = std::min(static_cast<int>(lines_.size()), firstLine_ + VisibleLines() + 1);
  for (int number = firstLine_; number < last; ++number) {
    const Line& line = lines_[number];
    int y = Top() + (number - firstLine_) * lineHeight_, x = LineStartX(line);
    std::u16string shown = Shown(line.start, line.end);
    std::vector<int> extents = Extents(line);
    auto at = [&](int position) { return position <= line.start ? 0 : extents[position - line.start - 1]; };
    // The part of the selection in this line. Selecting 3 to 12 gives 3 to 5 in {0, 5}, 7 to 10 in
    // {7, 10} and nothing in {12, 15}.
    int from = std::clamp(text_.Start(), line.start, line.end), to = std::clamp(text_.End(), line.start, line.end);
    // Puts the whole line into the first of the three pieces written below.
    if (!showsSelection) from = to = line.end;
    auto write = [&](int start, int end, COLORREF ink) {
      SetTextColor(dc, ink);
      // Writes the stretches between tabs one by one, each at its own extent, so a tab leaves a
      // gap and no glyph is drawn for it.
      while (start < end) {
        const auto tab = std::find(shown.begin() + (start - line.start), shown.begin() + (end - line.start), u'\t');
        const int next = line.start + static_cast<int>(tab - shown.begin());
        TextOutW(dc, x + at(start), y, shown.c_str() + (start - line.start), next - start);
        start = next + 1;
      }
    };
    // In an empty line from equals to; the second condition still gives it a band when the
    // selection runs across its end.
    if (from < to || (showsSelection && text_.Start() <= line.end && text_.End() > line.end && IsMultiline())) {
      // A selected line end shows as a blank.
      int extra = text_.End() > line.end && IsMultiline() ? LookPixels(4) : 0;
      RECT band{x + at(from), y, x + at(to) + extra, y + lineHeight_};
      HBRUSH brush = CreateSolidBrush(selection);
      FillRect(dc, &band, brush);
      DeleteObject(brush);
    }
    write(line.start, from, color);
    write(from, to, selectedText);
    write(to, line.end, color);
  }
}

LRESULT EditField::Handle(UINT message, WPARAM wParam, LPARAM lParam) {
  QPoint point(GET_X_LPARAM(lParam), GET_Y_LPARAM(lParam));
  // A released button or key ends a step of selecting, and the result is then offered. The bytes
  // are copied into the function, as the view would not outlive a change of the text.
  const bool selects = message == WM_LBUTTONUP || message == WM_KEYUP;
  if (selects && text_.HasSelection() && !passwordChar_) {
    const std::u16string_view text = text_.Selected();
    OfferSelectedText(
        [bytes = std::string(reinterpret_cast<const char*>(text.data()), 2 * text.size())] { return bytes; });
  }
  switch (message) {
    case WM_NCCREATE: {
      LRESULT result = Control::Handle(message, wParam, lParam);
      // The base class goes first, because the initial text is taken from the window.
      text_.SetText(Self.Text);
      if (Self.Style & ES_PASSWORD) passwordChar_ = 0x25CF;
      if (Self.Style & WS_VSCROLL) Self.Style |= ES_AUTOVSCROLL;
      return result;
    }
    case WM_SETTEXT: {
      auto* text = reinterpret_cast<const WCHAR*>(lParam);
      text_.SetText(text ? text : u"");
      Self.Text = text_.Text();
      firstLine_ = scrollX_ = 0;
      LayOut();
      Redraw();
      // A field with several lines tells only what the user changes.
      if (!IsMultiline()) {
        Notify(EN_UPDATE);
        if (Alive()) Notify(EN_CHANGE);
      }
      return true;
    }
    case WM_SIZE:
      LayOut();
      break;
    case WM_GETDLGCODE:
      // With several lines, Enter and Tab belong to the text; with one, a dialog may use them for
      // its buttons and for moving on.
      return DLGC_WANTCHARS | DLGC_HASSETSEL | DLGC_WANTARROWS | (IsMultiline() ? DLGC_WANTALLKEYS : 0);
    case WM_SETFOCUS: {
      DWORD width = 1;
      SystemParametersInfo(SPI_GETCARETWIDTH, &width);
      CreateCaret(Self.Handle, nullptr, static_cast<int>(width), lineHeight_);
      PlaceCaret();
      ShowCaret(Self.Handle);
      Control::Handle(message, wParam, lParam);
      // The parent hears last, when caret and frame are done, because its handler may change or
      // destroy the field.
      Notify(EN_SETFOCUS);
      return 0;
    }
    case WM_KILLFOCUS:
      DestroyCaret();
      Control::Handle(message, wParam, lParam);
      Notify(EN_KILLFOCUS);
      return 0;
    case WM_KEYDOWN:
      if (Key(static_cast<int>(wParam))) return 0;
      [[fallthrough]];
    case WM_SYSKEYDOWN:
      if (Self.Style & ES_INCOMBO && Self.Parent) return Call(*Self.Parent, message, wParam, lParam);
      break;
    case WM_CHAR:
      Type(static_cast<WCHAR>(wParam));
      return 0;
    case WM_LBUTTONDOWN:
    case WM_LBUTTONDBLCLK:
      Press(point, message == WM_LBUTTONDBLCLK);
      return 0;
    case WM_MOUSEMOVE:
      if (selecting_) DragTo(point);
      break;
    case WM_TIMER:
      // A mouse held still outside the field sends no moves, so the timer repeats the drag and the
      // text keeps scrolling.
      if (wParam == scrollTimer && selecting_) {
        POINT mouse;
        GetCursorPos(&mouse);
        ScreenToClient(Self.Handle, &mouse);
        RECT area = Area();
        if (!PtInRect(&area, mouse)) DragTo(ToQPoint(mouse));
      }
      return 0;
    case WM_LBUTTONUP:
      if (selecting_) ReleaseCapture();
      return 0;
    // The one place where selecting ends: releasing the button leads here through ReleaseCapture,
    // and so does losing the capture to another window.
    case WM_CAPTURECHANGED:
      selecting_ = false;
      KillTimer(Self.Handle, scrollTimer);
      return 0;
    case WM_MOUSEWHEEL:
      // When all lines fit, the wheel is left to the default handling, which can pass it on to the
      // parent.
      if (!IsMultiline() || static_cast<int>(lines_.size()) <= VisibleLines()) break;
      ScrollTo(firstLine_ + WheelLines(wParam, 3), scrollX_);
      return 0;
    case WM_VSCROLL:
    case WM_HSCROLL:
      Scroll(LOWORD(wParam), message == WM_VSCROLL);
      return 0;
    case WM_CONTEXTMENU:
      ShowMenu(lParam);
      return 0;
    case WM_CUT:
      Cut();
      return 0;
    case WM_COPY:
      Copy();
      return 0;
    case WM_PASTE:
      Paste();
      return 0;
    case WM_CLEAR:
      if (text_.HasSelection()) Delete(text_.Caret);
      return 0;
    case WM_UNDO:
    case EM_UNDO:
      if (IsReadOnly() || !text_.Undo()) return false;
      Changed();
      return true;
    case EM_CANUNDO:
      return text_.CanUndo();
    case EM_GETSEL:
      if (wParam) *reinterpret_cast<DWORD*>(wParam) = static_cast<DWORD>(text_.Start());
      if (lParam) *reinterpret_cast<DWORD*>(lParam) = static_cast<DWORD>(text_.End());
      // The packed answer has 16 bits for each end and stops at 65535; larger positions come
      // through the pointers.
      return static_cast<LRESULT>(MAKELONG(std::min(text_.Start(), 0xFFFF), std::min(text_.End(), 0xFFFF)));
    case EM_SETSEL: {
      int start = static_cast<int>(wParam), end = static_cast<int>(lParam);
      // A negative start drops the selection at the caret, and a negative end means the end of the
      // text. The view does not move; EM_SCROLLCARET does that.
      if (start < 0)
        text_.Select(text_.Caret, text_.Caret);
      else
        text_.Select(start, end < 0 ? text_.Length() : end);
      PlaceCaret();
      Redraw();
      return true;
    }
    case EM_SCROLLCARET:
      ScrollToCaret();
      return true;
    case EM_REPLACESEL:
      // Insert does not look at ES_READONLY, so a program can write where the user can't.
      Insert(reinterpret_cast<const WCHAR*>(lParam));
      return 0;
    case EM_LIMITTEXT:
      // Zero stands for the largest limit. Text that is already longer stays, since the limit is
      // applied on inserting.
      limit_ = wParam ? static_cast<int>(std::min<WPARAM>(wParam, 0x7FFFFFFE)) : 0x7FFFFFFE;
      return 0;
    case EM_SETREADONLY:
      Self.Style = wParam ? Self.Style | ES_READONLY : Self.Style & ~ES_READONLY;
      Redraw();
      return true;
    case EM_SETPASSWORDCHAR:
      passwordChar_ = static_cast<WCHAR>(wParam);
      // The mask character has other widths than the text, so wrapping and scroll range change
      // with it.
      LayOut();
      Redraw();
      return 0;
    case EM_SETMARGINS:
      if (wParam & EC_LEFTMARGIN) leftMargin_ = LOWORD(static_cast<uintptr_t>(lParam));
      if (wParam & EC_RIGHTMARGIN) rightMargin_ = HIWORD(static_cast<uintptr_t>(lParam));
      LayOut();
      Redraw();
      return 0;
  }
  return Control::Handle(message, wParam, lParam);
}

}  // namespace

// Without CS_DBLCLKS no double clicks would arrive, and choosing words and lines with the mouse
// depends on them.
void RegisterEdit() { RegisterClassFor(u"EDIT", ControlProcedure<EditField>, CS_DBLCLKS, IDC_IBEAM); }
