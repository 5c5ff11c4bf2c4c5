// Text in a rectangle: lines, alignment, access keys and ellipses.
#include <string>

#include "platform/gdi/Context.h"

namespace {

// `key` is an index into `text` once TakeKey has removed the marks, or -1. `width` has tabs
// expanded, and follows any shortening.
struct Line {
  std::u16string text;
  int key = -1;  // the underlined character
  int width = 0;
};

int WidthOf(HDC dc, std::u16string_view text) {
  SIZE size;
  GetTextExtentPoint32W(dc, text.data(), static_cast<int>(text.size()), &size);
  return size.cx;
}

// The width of one tab stop in logical units. It is at least 1 because Pieces divides by it.
int TabWidth(HDC dc, UINT format) {
  TEXTMETRICW metrics;
  GetTextMetricsW(dc, &metrics);
  int characters = format & DT_TABSTOP ? static_cast<int>(format >> 8 & 0xFF) : 8;
  return std::max(1, characters * metrics.tmAveCharWidth);
}

// Width with tabs expanded; `draw` gets each piece and where it starts.
template <class Draw>
int Pieces(HDC dc, std::u16string_view text, UINT format, Draw draw) {
  int x = 0;
  while (true) {
    size_t tab = format & DT_EXPANDTABS ? text.find(u'\t') : text.npos;
    std::u16string_view piece = text.substr(0, tab);
    draw(piece, x);
    x += WidthOf(dc, piece);
    if (tab == text.npos) return x;
    int width = TabWidth(dc, format);
    // Goes to the next stop strictly after `x`: with stops every 56 units, 10 becomes 56 and 56
    // becomes 112.
    x = (x / width + 1) * width;
    text.remove_prefix(tab + 1);
  }
}

// Measures with the same walk that draws, so that alignment and underlines agree with where the
// pieces land.
int LineWidth(HDC dc, std::u16string_view text, UINT format) {
  return Pieces(dc, text, format, [](std::u16string_view, int) {});
}

// Takes the "&" marks out: "&&" is one, any other marks the key that follows it.
void TakeKey(Line& line) {
  std::u16string text;
  for (size_t i = 0; i < line.text.size(); ++i) {
    // Stepping over the mark here makes the line below copy the character after it. "S&ave &&
    // &Exit" becomes "Save & Exit" with key 1: the later mark goes without effect, as would one at
    // the very end.
    if (line.text[i] == u'&' && ++i < line.text.size() && line.text[i] != u'&' && line.key < 0)
      line.key = static_cast<int>(text.size());
    if (i < line.text.size()) text += line.text[i];
  }
  line.text = std::move(text);
}

// The start of the character that ends at `at`: two units back after a low surrogate, so that no
// pair is split. `at` must not be 0.
size_t Before(std::u16string_view text, size_t at) {
  return at > 1 && text[at - 1] >= 0xDC00 && text[at - 1] < 0xE000 ? at - 2 : at - 1;
}

// Cuts the beginning from its end first, and the tail from its front once nothing else is left.
// The dots remain even if they alone are too wide.
void Shorten(HDC dc, Line& line, int width, UINT format) {
  static constexpr std::u16string_view dots = u"...";
  std::u16string_view text = line.text, tail;
  if (format & DT_PATH_ELLIPSIS) {
    // The file's name stays whole as long as it can.
    size_t slash = text.find_last_of(u"/\\");
    if (slash != text.npos) tail = text.substr(slash), text = text.substr(0, slash);
  }
  auto result = [&] { return std::u16string(text).append(dots).append(tail); };
  while (!text.empty() && WidthOf(dc, result()) > width) text = text.substr(0, Before(text, text.size()));
  while (!tail.empty() && WidthOf(dc, result()) > width) tail.remove_prefix(1);
  line.text = result();
  // The dots shift everything behind the kept beginning, so a key keeps its place only inside
  // that.
  if (line.key >= static_cast<int>(text.size())) line.key = -1;
}

// One line's text into as many as the width asks for. Words that are longer than a line stay whole, or break between
// characters as an edit field does.
void Wrap(HDC dc, std::u16string_view text, int width, UINT format, std::vector<Line>& lines) {
  // Measures a part as it will look without its "&" marks. The lines themselves keep them, since
  // DrawTextW takes them out later.
  const auto widthOf = [&](std::u16string_view part) {
    Line line{std::u16string(part)};
    if (!(format & DT_NOPREFIX)) TakeKey(line);
    return LineWidth(dc, line.text, format);
  };
  // Runs at least once, so an empty line still gives a Line and keeps its height.
  do {
    size_t end = text.size(), fits = 0;
    if (widthOf(text) > width) {
      // Tries the places before a space, after a hyphen and at the end. If "one two" is the most
      // that fits of "one two three", 3 and 7 fit and 13 doesn't: `end` is 7, and the space there
      // is dropped.
      for (size_t at = 1; at <= text.size(); ++at) {
        bool between = at == text.size() || text[at] == u' ' || text[at - 1] == u'-';
        if (!between) continue;
        if (widthOf(text.substr(0, at)) <= width)
          fits = at;
        else {
          if (!fits) fits = at;
          break;
        }
      }
      end = fits;
      if (format & DT_EDITCONTROL)
        while (end > 1 && widthOf(text.substr(0, end)) > width) end = Before(text, end);
    }
    lines.push_back({std::u16string(text.substr(0, end))});
    text.remove_prefix(end);
    if (!text.empty() && text[0] == u' ') text.remove_prefix(1);
  } while (!text.empty());
}

}  // namespace

int DrawTextW(HDC dc, const WCHAR* text, int length, RECT* rect, UINT format) {
  if (!dc || !text) return 0;
  std::u16string_view rest =
      length < 0 ? std::u16string_view(text) : std::u16string_view(text, static_cast<size_t>(length));
  TEXTMETRICW metrics;
  GetTextMetricsW(dc, &metrics);
  int lineHeight = metrics.tmHeight + (format & DT_EXTERNALLEADING ? metrics.tmExternalLeading : 0);
  int room = rect->right - rect->left;

  std::vector<Line> lines;
  if (format & DT_SINGLELINE) {
    std::u16string all(rest);
    std::erase_if(all, [](char16_t c) { return c == u'\r' || c == u'\n'; });
    lines.push_back({std::move(all)});
  } else {
    while (true) {
      size_t end = rest.find_first_of(u"\r\n");
      if (format & DT_WORDBREAK)
        Wrap(dc, rest.substr(0, end), room, format, lines);
      else
        lines.push_back({std::u16string(rest.substr(0, end))});
      if (end == rest.npos) break;
      // A carriage return with its line feed is one break. A break at the very end of the text
      // adds no empty line after it.
      end += rest[end] == u'\r' && end + 1 < rest.size() && rest[end + 1] == u'\n' ? 2 : 1;
      if (end >= rest.size()) break;
      rest.remove_prefix(end);
    }
  }
  int widest = 0;
  for (Line& line : lines) {
    if (!(format & DT_NOPREFIX)) TakeKey(line);
    line.width = LineWidth(dc, line.text, format);
    if (format & (DT_END_ELLIPSIS | DT_PATH_ELLIPSIS | DT_WORD_ELLIPSIS) && line.width > room) {
      Shorten(dc, line, room, format);
      line.width = LineWidth(dc, line.text, format);
    }
    widest = std::max(widest, line.width);
  }
  int height = lineHeight * static_cast<int>(lines.size());

  int top = rect->top;
  if (format & DT_SINGLELINE) {
    if (format & DT_VCENTER)
      top += (rect->bottom - rect->top - height) / 2;
    else if (format & DT_BOTTOM)
      top = rect->bottom - height;
  }
  if (format & DT_CALCRECT) {
    rect->bottom = rect->top + height;
    // A right-aligned single line keeps its right edge and moves the left one; otherwise the left
    // edge stays. Nothing is drawn when only the rectangle is asked for.
    if (format & DT_RIGHT && room > 0 && format & DT_SINGLELINE)
      rect->left = rect->right - widest;
    else
      rect->right = rect->left + widest;
    return height;
  }

  // The clip and the alignment set below belong to this call alone; RestoreDC gives the caller's
  // back.
  int saved = SaveDC(dc);
  if (!(format & DT_NOCLIP)) IntersectClipRect(dc, rect->left, rect->top, rect->right, rect->bottom);
  SetTextAlign(dc, TA_LEFT | TA_TOP);
  for (const Line& line : lines) {
    int left = rect->left;
    if (format & DT_CENTER)
      left += (room - line.width) / 2;
    else if (format & DT_RIGHT)
      left = rect->right - line.width;
    if (!(format & DT_PREFIXONLY))
      Pieces(dc, line.text, format, [&](std::u16string_view piece, int x) {
        TextOutW(dc, left + x, top, piece.data(), static_cast<int>(piece.size()));
      });
    if (line.key >= 0 && !(format & DT_HIDEPREFIX)) {
      std::u16string_view before(line.text.data(), static_cast<size_t>(line.key));
      // The bar runs between the widths of the text before the key and with it, so tabs in front
      // of it count.
      int from = left + LineWidth(dc, before, format),
          to = left + LineWidth(dc, line.text.substr(0, before.size() + 1), format);
      int thick = std::max(1, metrics.tmHeight / 16), y = top + metrics.tmAscent + 1;
      Brush ink;
      ink.color = dc->textColor;
      RECT bar{from, y, to, y + thick};
      QRectF area = dc->ToDevice().mapRect(QRectF(ToRect(bar)));
      dc->output->FillArea(dc, area.toRect(), ink, PATCOPY);
    }
    top += lineHeight;
  }
  RestoreDC(dc, saved);
  // Includes the offset of a centred or bottom line: 20 units centred in 100 give 40 + 20 = 60.
  return top - rect->top;
}
