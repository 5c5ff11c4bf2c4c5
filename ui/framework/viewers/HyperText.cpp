/*
 * Breaks a marked-up text into lines of measured pieces in one pass. TLineBreaker takes rest_ from
 * the front: a control character changes the style, opens or closes a link, ends the line or adds
 * a sign; anything else is read as a word or a blank. Pieces gather in line_ until EndLine moves
 * it to result_, which Run hands over, so a breaker serves once.
 */
#include "ui/framework/viewers/HyperText.h"

#include <charconv>

#include "foundation/text/Encoding.h"
#include "platform/Look.h"

// MakeLinkText(7, "Voir") gives 01 02 7 03 Voir 01. The text itself must hold no 01 or 05, which
// would end the link early.
std::string MakeLinkText(int id, std::string_view text) {
  return "\x01\x02" + std::to_string(id) + "\x03" + std::string(text) + "\x01";
}

std::string MakeLinkText2(int id, int id2, std::string_view text) {
  return "\x01\x02" + std::to_string(id) + ":" + std::to_string(id2) + "\x03" + std::string(text) + "\x01";
}

std::string MakeNumberMark(THyperMark mark, uint32_t number) {
  return static_cast<char>(mark) + std::to_string(number) + static_cast<char>(mark);
}

std::u16string THyperBoxLine::GetText() const {
  std::u16string text;
  for (const THyperPiece& piece : Pieces) text += piece.Text;
  return text;
}

namespace {

// from_chars leaves the value alone when there are no digits or the number is too large, and stops
// at the first other character: "7:3" gives 7.
int64_t ToNumber(std::string_view digits, int64_t otherwise) {
  std::from_chars(digits.begin(), digits.end(), otherwise);
  return otherwise;
}

int SignWidth(char16_t mark) { return LookPixels(mark == hmUnchecked || mark == hmChecked ? 21 : 16); }

class TLineBreaker {
 public:
  TLineBreaker(std::u16string_view text, const TFont& font, int width) : rest_(text), width_(width) {
    canvas_.Font = font;
  }
  THyperText Run() &&;

 private:
  bool Skip(char16_t mark);
  std::string TakeUntil(char16_t mark);
  void ReadMark(char16_t mark);
  void ReadLink(bool inert);
  void ReadWord();
  void Add(THyperPiece piece);
  void AddSign(char16_t mark, uint32_t number = 0);
  void BreakAtLastBlank();
  void EndLine();
  int Indent() const { return (indent1_ ? LookPixels(12) : 0) + (indent2_ ? LookPixels(22) : 0); }
  // An empty line counts the indent in force, since Left is set only with its first piece. With
  // blanks over the edge the result is negative.
  int Room() const { return width_ - (line_.Pieces.empty() ? Indent() : line_.Left + line_.Width); }

  std::u16string_view rest_;
  const int width_;
  TCanvas canvas_{ScreenDC};
  THyperPiece style_;  // of what comes next
  bool indent1_ = false, indent2_ = false, center_ = false;
  THyperBoxLine line_;
  bool lineCentered_ = false;
  THyperText result_;
};

THyperText TLineBreaker::Run() && {
  while (!rest_.empty()) {
    if (const char16_t first = rest_[0]; first < u' ') {
      rest_.remove_prefix(1);
      ReadMark(first);
    } else {
      ReadWord();
    }
  }
  // A line end at the very end of the text adds no empty line after it.
  if (!line_.Pieces.empty()) EndLine();
  return std::move(result_);
}

bool TLineBreaker::Skip(char16_t mark) {
  if (!rest_.starts_with(mark)) return false;
  rest_.remove_prefix(1);
  return true;
}

std::string TLineBreaker::TakeUntil(char16_t mark) {
  // Without a closing mark this takes all that is left.
  const std::u16string_view taken = rest_.substr(0, rest_.find(mark));
  rest_.remove_prefix(taken.size());
  Skip(mark);
  return WideToUtf8(taken);
}

void TLineBreaker::ReadMark(char16_t mark) {
  // Takes text from rest_, so it is called only for marks that have a number. Without digits a
  // colour goes back to the usual one.
  const auto number = [&](int64_t otherwise) { return static_cast<uint32_t>(ToNumber(TakeUntil(mark), otherwise)); };
  const std::pair<char16_t, bool&> switches[] = {
      {hmBold, style_.Bold}, {hmGray, style_.Gray}, {hmIndent1, indent1_}, {hmIndent2, indent2_}, {hmCenter, center_}};
  for (auto& [own, state] : switches) {
    if (mark == own) state = !state;
  }
  switch (mark) {
    case hmLink:
    case hmInertLink:
      return ReadLink(mark == hmInertLink);
    case hmExpanded:
    case hmCollapsed:
    case hmUnchecked:
    case hmChecked:
    case hmGap:
      return AddSign(mark);
    case hmGlyph:
    case hmSwatch:
      return AddSign(mark, number(0));
    case hmColor:
      style_.Color = number(DefaultColor);
      return;
    case hmBackground:
      style_.BackColor = number(DefaultColor);
      return;
    case hmRule:
      if (!line_.Pieces.empty()) EndLine();
      line_.Pieces.push_back({hmRule});
      [[fallthrough]];
    case hmLineEnd:
      return EndLine();
  }
}

void TLineBreaker::ReadLink(bool inert) {
  if (std::exchange(style_.Link, -1) >= 0) return;  // the mark that closes it
  THyperBoxHLink link{inert};
  if (Skip(hmId)) {
    const std::string ids = TakeUntil(hmIdEnd);
    link.Id = static_cast<int>(ToNumber(ids, 0));
    if (const size_t colon = ids.find(':'); colon != ids.npos)
      link.Id2 = static_cast<int>(ToNumber(ids.substr(colon + 1), 0));
  }
  if (Skip(hmHint)) link.Hint = TakeUntil(hmHint);
  // Read before the push, so it is the new link's index; each piece copies it from style_ until
  // the link closes.
  style_.Link = static_cast<int>(result_.Links.size());
  result_.Links.push_back(std::move(link));
}

// One blank, or as much of a word as the line takes.
void TLineBreaker::ReadWord() {
  constexpr size_t longest = 256;  // so that an endless word is not measured whole for each of its lines
  size_t length = 1;
  while (rest_[0] != u' ' && length < std::min(rest_.size(), longest) && rest_[length] > u' ') ++length;
  // If the cut falls before the second half of a surrogate pair, that half is taken too.
  const auto keepPairWhole = [&] { length += length < rest_.size() && (rest_[length] & 0xFC00) == 0xDC00; };
  keepPairWhole();
  canvas_.Font.SetStyle(style_.Bold ? fsBold : 0);
  THyperPiece piece = style_;
  piece.Width = canvas_.TextWidthW(rest_.substr(0, length));
  // Blanks may stand over the edge, as EndLine drops them; a word goes to the next line together
  // with what is joined to it.
  if (rest_[0] != u' ' && piece.Width > Room()) BreakAtLastBlank();
  if (rest_[0] != u' ' && piece.Width > Room()) {
    int fit = 0;
    SIZE size;
    GetTextExtentExPointW(canvas_.GetHandle(), rest_.data(), static_cast<int>(length), std::max(0, Room()), &fit,
                          nullptr, &size);
    // Nothing was taken from rest_, so Run reads the same word again on an empty line, where at
    // least one character is used and the loop gets on.
    if (!fit && !line_.Pieces.empty()) return EndLine();
    length = static_cast<size_t>(std::max(1, fit));
    keepPairWhole();
    piece.Width = canvas_.TextWidthW(rest_.substr(0, length));
  }
  piece.Text = rest_.substr(0, length);
  rest_.remove_prefix(length);
  Add(std::move(piece));
}

void TLineBreaker::AddSign(char16_t mark, uint32_t number) {
  THyperPiece piece = style_;
  piece.Mark = mark;
  piece.Number = number;
  piece.Width = SignWidth(mark);
  if (piece.Width > Room()) BreakAtLastBlank();
  if (piece.Width > Room() && !line_.Pieces.empty()) EndLine();
  Add(std::move(piece));
}

// The first piece settles what holds for the whole line.
void TLineBreaker::Add(THyperPiece piece) {
  if (line_.Pieces.empty()) {
    line_.Left = Indent();
    line_.BackColor = piece.BackColor;
    lineCentered_ = center_;
  }
  line_.Width += piece.Width;
  line_.Pieces.push_back(std::move(piece));
}

void TLineBreaker::BreakAtLastBlank() {
  auto& pieces = line_.Pieces;
  const auto blank = std::find_if(pieces.rbegin(), pieces.rend(), [](const auto& piece) { return piece.Text == u" "; });
  if (blank == pieces.rend()) return;
  // What follows the last blank moves on together, as a word that turns bold halfway is two
  // pieces. EndLine comes before Add, so that the new line gets its own indent.
  std::vector<THyperPiece> moved(blank.base(), pieces.end());
  pieces.erase(blank.base(), pieces.end());
  EndLine();
  for (THyperPiece& piece : moved) Add(std::move(piece));
}

void TLineBreaker::EndLine() {
  // An empty line has no piece to take its background from.
  if (line_.Pieces.empty()) line_.BackColor = style_.BackColor;
  while (!line_.Pieces.empty() && line_.Pieces.back().Text == u" ") line_.Pieces.pop_back();
  line_.Width = 0;
  // Counted again without the blanks dropped at the end, so that they don't shift a centred line:
  // 60 wide in 200, with an indent of 12, it moves by (200 - 12 - 60) / 2 = 64.
  for (const THyperPiece& piece : line_.Pieces) line_.Width += piece.Width;
  result_.MaxLineWidth = std::max(result_.MaxLineWidth, line_.Left + line_.Width);
  if (std::exchange(lineCentered_, false)) line_.Left += std::max(0, width_ - line_.Left - line_.Width) / 2;
  result_.Lines.push_back(std::exchange(line_, {}));
}

}  // namespace

THyperText BreakHyperText(std::u16string_view text, const TFont& font, int width) {
  return TLineBreaker(text, font, width).Run();
}
