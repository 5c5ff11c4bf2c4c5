// The scanner: bytes, escapes, control words and groups.
#include "formats/native/rtf/RtfReader.h"

#include <algorithm>
#include <array>
#include <cinttypes>
#include <cstdio>

#include "document/model/FieldCodes.h"
#include "document/model/StateFlags.h"
#include "foundation/core/DocFormats.h"
#include "foundation/core/Progress.h"
#include "foundation/text/Encoding.h"
#include "foundation/text/NumberText.h"
#include "foundation/text/Text.h"
#include "platform/Gdi.h"
#include "platform/Nls.h"

namespace {

constexpr size_t MaxSavedStates = 4096;  // formats in deeper groups are not given back
constexpr size_t MaxGathered = 1 << 20;  // of a name, a title, a field's instruction
constexpr size_t MaxFrames = 256;        // deeper destinations are skipped
// A longer control word is still read to its last letter, but ScanLetters then reports it as
// unknown, so a buffer of this size is enough.
constexpr size_t MaxWordLength = 31;
constexpr ptrdiff_t ProgressStep = 1 << 16;  // bytes

// Bytes that are text as they stand.
constexpr std::array<bool, 256> PlainBytes = [] {
  std::array<bool, 256> plain{};
  // The codes below 32, tabs and line breaks among them, are left out so that Scan sees them one
  // by one; the bytes from 128 up are text in whatever code page holds.
  for (size_t c = 32; c < 256; c++) plain[c] = c != '\\' && c != '{' && c != '}';
  return plain;
}();

bool IsLetter(char c) { return (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z'); }
bool IsDigit(char c) { return c >= '0' && c <= '9'; }

using TMissed = std::pair<std::string_view, TLostKind>;

// Groups of other programs that hold something the user would miss.
constexpr TMissed MissedGroups[] = {{"background", lkOther},
                                    {"mailmerge", lkMergeData},
                                    {"momath", lkObjects},
                                    {"momathpara", lkObjects},
                                    {"mmath", lkObjects}};

// Formats of other programs that change what the user sees.
constexpr TMissed MissedFormats[] = {{"v", lkHiddenText},
                                     {"revised", lkReview},
                                     {"posx", lkOther},
                                     {"posy", lkOther},
                                     {"absw", lkOther},
                                     {"rtlpar", lkOther},
                                     {"cltxtbrl", lkTurnedText},
                                     {"cltxbtlr", lkTurnedText},
                                     {"pgbrdrt", lkPageBorders},
                                     {"pgbrdrl", lkPageBorders},
                                     {"pgbrdrb", lkPageBorders},
                                     {"pgbrdrr", lkPageBorders},
                                     {"cldglu", lkDiagonals},
                                     {"cldgll", lkDiagonals},
                                     {"chbrdr", lkBoxedText},
                                     {"spv", lkRunInHeads},
                                     {"formprot", lkForms},
                                     {"revprot", lkProtection},
                                     {"annotprot", lkProtection},
                                     {"readprot", lkProtection},
                                     {"revisions", lkProtection},
                                     {"vertalc", lkPageAlign},
                                     {"vertalj", lkPageAlign},
                                     {"vertalb", lkPageAlign},
                                     {"pgnhn", lkChapterPages},
                                     {"tposx", lkTablesBesideText},
                                     {"tposxc", lkTablesBesideText},
                                     {"tposxr", lkTablesBesideText},
                                     {"tposy", lkTablesBesideText}};

std::optional<TLostKind> FindMissed(std::span<const TMissed> words, std::string_view word) {
  const auto found = std::ranges::find(words, word, &TMissed::first);
  return found != words.end() ? std::optional(found->second) : std::nullopt;
}

// SkipFallback uses this to tell words that stand for a single character from words that do more.
bool IsSymbol(TRtfWord word) {
  return word == rw_tab || std::any_of(RtfSymbols.begin(), RtfSymbols.end(),
                                       [&](const TRtfValue& symbol) { return symbol.Word == word; });
}

}  // namespace

TRtfReader::TRtfReader(TLoadContext& context)
    : context_(context),
      doc_(context.Doc),
      at_(context.Bytes.data()),
      end_(context.Bytes.data() + context.Bytes.size()),
      builder_(context),
      section_(context.Doc.Sections.back().get()) {
  // The frame of depth 0. EndGroup returns at depth 0 before it pops anything, so Top() still has
  // this one when the outermost group has closed.
  frames_.push_back({rwUnknown, tmBody, true, 0, {}});
  // The state keeps a bare pointer, which stays good because GetCodePage holds its pages by
  // unique_ptr and doesn't replace them.
  state_.CodePage = &GetCodePage(ansiPage_);
  section_->PageSetup.NoEndnotes = 1;
  documentSetup_ = section_->PageSetup;
  defaultLanguage_ = DefaultCharFormat()[cpLanguage];
  constexpr size_t aboveText = 200'000;
  // Looked for ahead of the scan, because words that come before the generator group already
  // depend on the answer.
  fromLibreOffice_ =
      std::string_view(at_, end_).substr(0, aboveText).find("{\\*\\generator LibreOffice") != std::string_view::npos;
  context.StylesNameNoLists = fromLibreOffice_;
  // Unless the text says otherwise. Those in memory are pieces for documents of our own, or templates.
  doc_.StateFlags.set(sfSpacesAddUp, !context.Options.FromMemory || context.Options.Flags & ofTemplate);
}

bool ReadRtf(TLoadContext& context) {
  TRtfReader(context).Read();
  return true;
}

// Groups still open when the bytes run out are closed through EndGroup, so what they gathered
// reaches EndDestination as usual. Each call lowers depth_ by one, which ends the loop.
void TRtfReader::Read() {
  Scan();
  // One closing brace too many ends it as early as a missing end does.
  if (depth_ > 0 || std::string_view(at_, end_).find("\\par") != std::string_view::npos) context_.CutShort = true;
  while (depth_ > 0) EndGroup();
  builder_.Finish();
  ResolveStyleLists();
  for (const auto& section : doc_.Sections) {  // LibreOffice doesn't say which way the paper lies
    TPageSetup& page = section->PageSetup;
    if (fromLibreOffice_ && page.Width > page.Height) page.Landscape = 1;
  }
}

// Hands each run of plain bytes to OnBytes in one piece and sends braces and backslashes to their
// own methods. It stops at the brace that closes the outermost group and leaves at_ behind it,
// where Read looks for more paragraphs.
void TRtfReader::Scan() {
  for (const char* reported = at_; at_ != end_;) {
    if (at_ - reported > ProgressStep && !context_.Options.FromMemory) {
      reported = at_;
      ReportProgress(at_ - context_.Bytes.data());
    }
    const char* run = at_;
    while (run != end_ && PlainBytes[static_cast<uint8_t>(*run)]) ++run;
    if (run != at_) {
      const std::string_view bytes(at_, static_cast<size_t>(run - at_));
      at_ = run;
      // Text outside the outermost group is dropped; at_ has already moved past it.
      if (depth_ == 0) continue;
      OnBytes(bytes);
      // The second half of a character may look like a brace.
      if (at_ != end_ && static_cast<uint8_t>(*at_) >= 32 && EndsInLeadByte(bytes)) OnBytes({at_++, 1});
      continue;
    }
    switch (*at_) {
      case '{':
        ++at_;
        BeginGroup();
        break;
      case '}':
        ++at_;
        EndGroup();
        if (depth_ == 0) return;
        break;
      case '\\':
        ScanBackslash();
        break;
      case '\t':
        ++at_;
        // A raw tab counts as text only in the body and in gathered strings; between hex digits,
        // font names or colors it is mere layout.
        if (Top().Mode == tmBody || Top().Mode == tmGather) OnBytes("\t");
        break;
      default:  // line breaks in the file mean nothing
        ++at_;
    }
  }
}

void TRtfReader::ScanBackslash() {
  // A lone backslash as the last byte can't be an escape and ends the scan.
  if (end_ - at_ < 2) {
    at_ = end_;
    return;
  }
  const char c = at_[1];
  if (IsLetter(c)) {
    // ScanWord has consumed the word with its number and delimiter, so DefineRow starts with at_
    // behind them.
    if (ScanWord() == rw_trowd && Top().InBody) DefineRow();
    return;
  }
  if (c == '\'') return ScanHex();
  // Both bytes are consumed before the choice, so an escape that has no case below vanishes
  // without a trace.
  at_ += 2;
  switch (c) {
    case '\\':
    case '{':
    case '}':
    case ':':
      return OnBytes({&c, 1});
    case '~':
      return AddSpecial(scNoBreakSpace);
    case '-':
      return AddSpecial(scOptionalHyphen);
    case '_':
      return AddSpecial(scNoBreakHyphen);
    case '\t':
      return AddSpecial(scTab);
    case '\r':
    case '\n':
      // This paragraph mark comes without ScanWord, so its two preparations are made here: pending
      // bytes are decoded first, and the number of the word before must not pass for one of this
      // mark.
      FlushMultiByte();
      hasNumber_ = false;
      HandleWord(rw_par);
  }
}

// Letters are stored in lower case, as 'P' (0x50) | 0x20 gives 'p' (0x70). The count runs on past
// the buffer's end while nothing more is stored, so a caller must not use letters and count
// together when this returns false.
bool TRtfReader::ScanLetters(char* letters, size_t& count) {
  count = 0;
  for (; at_ != end_ && IsLetter(*at_); ++at_) {
    if (count < MaxWordLength) letters[count] = static_cast<char>(*at_ | 0x20);
    count++;
  }
  return count <= MaxWordLength;
}

// Leaves the result in number_ and hasNumber_. "-720 " gives -720 and swallows the one space that
// ends the word; a second space would be text. With no digits number_ is 0, and a lone minus still
// sets hasNumber_.
void TRtfReader::ScanNumber() {
  hasNumber_ = false;
  const bool negative = at_ != end_ && *at_ == '-';
  if (negative) {
    ++at_;
    hasNumber_ = true;
  }
  int64_t value = 0;
  for (; at_ != end_ && IsDigit(*at_); ++at_) {
    // Limiting the value at each digit keeps the next multiplication far within 64 bits, however
    // many digits follow, and lets the negated value fit into 32.
    value = std::min<int64_t>(value * 10 + (*at_ - '0'), INT32_MAX);
    hasNumber_ = true;
  }
  number_ = static_cast<int32_t>(negative ? -value : value);
  if (at_ != end_ && *at_ == ' ') ++at_;
}

TRtfWord TRtfReader::ScanWord() {
  ++at_;
  char letters[MaxWordLength];
  size_t count;
  const bool known = ScanLetters(letters, count);
  ScanNumber();
  const TRtfWord word = known ? FindRtfWord({letters, count}) : rwUnknown;
  if (word == rwUnknown) {
    // Only words that FindRtfWord doesn't know get here, and those outside the body are passed
    // over: such a format in the font table, say, is no loss to the text.
    if (known && Flag() && Top().InBody) {
      const auto kind = FindMissed(MissedFormats, {letters, count});
      // LibreOffice protects the "forms" of every document with an index; real ones are known by their fields.
      if (kind && !(fromLibreOffice_ && kind == lkForms)) Lose(*kind);
    }
    return word;
  }
  // The word may change the font, and with it the code page in which the bytes gathered so far
  // must be decoded.
  FlushMultiByte();
  // Raw bytes follow at once and may contain braces and backslashes, so they have to be consumed
  // before Scan goes on.
  if (word == rw_bin)
    ReadBinary();
  else
    HandleWord(word);
  return word;
}

// Neighbouring escapes are joined, so "\'e4\'f6" reaches OnBytes as the two bytes E4 F6 in one
// call rather than two.
void TRtfReader::ScanHex() {
  std::string bytes;
  while (end_ - at_ >= 2 && at_[0] == '\\' && at_[1] == '\'') {
    at_ += 2;
    if (end_ - at_ < 2) break;
    const int high = HexDigitValue(at_[0]), low = HexDigitValue(at_[1]);
    if (high < 0 || low < 0) continue;  // the two characters are text
    bytes += static_cast<char>(high << 4 | low);
    at_ += 2;
  }
  OnBytes(bytes);
}

void TRtfReader::ReadBinary() {
  // A negative number counts as 0 and one too large stops at the end: \bin500 with 200 bytes left
  // takes 200.
  const auto count = std::min<int64_t>(std::max(0, number_), end_ - at_);
  if (picture_ && Top().Mode == tmHex) {
    (Top().Word == rw_jpegdata ? picture_->JpegData : picture_->Data).append(at_, static_cast<size_t>(count));
  }
  // The bytes are passed over even where no picture wants them, as a brace among them would
  // otherwise upset the depth of the groups.
  at_ += count;
}

// What stands behind a Unicode character for programs that know none. It never reaches over a brace, nor over a word
// that is more than a character.
void TRtfReader::SkipFallback() {
  // Each character, escape or symbol word uses up one of the count. With a count of 1, "\'e4x"
  // loses the four bytes of the escape and keeps the x.
  for (int left = state_.UnicodeSkip; left > 0 && at_ != end_;) {
    const char c = *at_;
    if (c == '{' || c == '}') return;
    if (c != '\\') {
      ++at_;
      // Line breaks and other control codes are passed over without being counted as characters.
      if (static_cast<uint8_t>(c) >= 32) left--;
      continue;
    }
    if (end_ - at_ < 2) return;
    if (at_[1] == '\'') {
      at_ += std::min<int64_t>(4, end_ - at_);
    } else if (IsLetter(at_[1])) {
      const char* start = at_++;
      char letters[MaxWordLength];
      size_t count;
      const bool known = ScanLetters(letters, count);
      // Steps over the number and the space that belong to the word. It overwrites number_ and
      // hasNumber_, so a caller that still needs the number of its own word must take it before
      // calling SkipFallback.
      ScanNumber();
      if (!known || !IsSymbol(FindRtfWord({letters, count}))) {
        // Back to the backslash, so that Scan reads the word properly.
        at_ = start;
        return;
      }
    } else {
      at_ += 2;
    }
    left--;
  }
}

// --- Groups

void TRtfReader::BeginGroup() {
  // Pending bytes belong to the frame and font in force before the brace, so they are decoded
  // before the group can change either.
  FlushMultiByte();
  // Raised before anything else, since Push stamps frames with this depth and SkipGroup lowers it
  // again when it finds the closing brace.
  depth_++;
  if (skipFirstGroup_) {
    skipFirstGroup_ = false;
    return SkipGroup();
  }
  const char* at = at_;
  const auto skipBreaks = [&] {
    while (at != end_ && (*at == '\r' || *at == '\n' || *at == ' ')) ++at;
  };
  skipBreaks();
  // "\*" marks a group that a reader may ignore when it doesn't know the word that follows.
  const bool optional = end_ - at >= 2 && at[0] == '\\' && at[1] == '*';
  if (optional) {
    at += 2;
    skipBreaks();
  }
  // A direct child of the style sheet is a style whatever it begins with, even if that is no
  // control word at all, so this comes before the look at the word.
  if (Top().Word == rw_stylesheet && depth_ == Top().Depth + 1) {
    at_ = at;
    return BeginStyle();
  }
  // A group that begins with text or a nested group gets no frame; Scan reads on in the frame
  // around it.
  if (end_ - at < 2 || *at != '\\' || !IsLetter(at[1])) {
    if (optional) SkipGroup();
    return;
  }
  const char* start = at_;
  at_ = at + 1;
  char letters[MaxWordLength];
  size_t count;
  const bool known = ScanLetters(letters, count);
  ScanNumber();
  const TRtfWord word = known ? FindRtfWord({letters, count}) : rwUnknown;
  // Checked before the word is looked at, so with this many frames open even a group that begins
  // with an ordinary format is skipped, and the loss is noted.
  if (frames_.size() >= MaxFrames) {
    Lose();
    return SkipGroup();
  }
  if (word != rwUnknown && BeginDestination(word)) return;
  // A word that was too long is looked up as an empty string, which matches nothing, since its
  // letters and count don't go together.
  if (const auto kind = FindMissed(MissedGroups, {letters, known ? count : 0})) Lose(*kind);
  at_ = start;  // an ordinary word, which is read again
  if (optional) SkipGroup();
}

// Undoes BeginGroup in a fixed order: decode pending bytes, finish the frames of this depth, give
// back the formats, and only then lower the depth. EndDestination thus still sees the state that
// held at the end of the group.
void TRtfReader::EndGroup() {
  FlushMultiByte();
  skipFirstGroup_ = false;
  if (depth_ == 0) return;
  TRtfWord ended = rwUnknown;
  while (Top().Depth == depth_) {
    // The frame is taken off before EndDestination runs, so Top() there is already the frame
    // around the group.
    TFrame frame = std::move(frames_.back());
    frames_.pop_back();
    ended = frame.Word;
    EndDestination(frame);
  }
  if (Top().Word == rw_fonttbl && depth_ == Top().Depth + 1) EndFont();
  // Marks the end of each inner group: {\*\docvar {Name}{Value}} gathers "Name", a null, "Value"
  // and a null, which EndDestination splits again.
  if (Top().Word == rw_docvar && depth_ == Top().Depth + 1) Top().Text += u'\0';
  if (depth_ == 1) {
    builder_.AbandonRow();
    // The outermost group is closing and its unfinished row has just been abandoned, so a
    // paragraph still open must not claim to lie in a table.
    TParFormat last = ParFormat();
    last.Set(ppInTable, 0);
    if (filler_.IsOpen()) Build().ClosePar(last);
  }
  // The last line of LibreOffice's tables of contents ends behind the groups of their field, and keeps its formats
  // there.
  const bool parGoesOn = parDepth_ == depth_ && (ended == rwUnknown || ended == rw_field || ended == rw_fldrslt);
  // If the paragraph goes on, the saved state of this depth is thrown away instead of given back,
  // so that the formats set inside the group stay in force behind it.
  if (!parGoesOn)
    RestoreState();
  else if (!saved_.empty() && saved_.back().Depth == depth_)
    saved_.pop_back();
  // A paragraph that goes on now belongs to the group around this one, which may in turn end
  // before the paragraph does.
  if (parDepth_ == depth_) parDepth_ = parGoesOn ? depth_ - 1 : 0;
  // The calls below have to come after this and after RestoreState, which would put the old state
  // over what they set.
  depth_--;
  // What outlives the group that said it.
  if (ended == rw_fonttbl) SetFont(defaultFont_);
  if (ended == rw_pn) EndOldNumbering();
}

// Consumes the rest of the innermost open group with its closing brace and lowers depth_ itself,
// as EndGroup won't run for it; a caller must not have pushed a frame for the group. If the end
// comes first, depth_ stays raised and Read marks the document as cut short.
void TRtfReader::SkipGroup() {
  for (int open = 1; at_ != end_;) {
    const char c = *at_++;
    if (c == '{') {
      open++;
    } else if (c == '}') {
      if (--open > 0) continue;
      depth_--;
      return;
    } else if (c == '\\' && at_ != end_) {
      // Steps over the escaped character, so that "\{" and "\}" don't count as braces.
      if (!IsLetter(*at_)) {
        ++at_;
        continue;
      }
      char letters[MaxWordLength];
      size_t count;
      // Other words need no care, as their numbers are passed over like text. Only \bin is
      // followed by raw bytes whose braces mean nothing.
      if (!ScanLetters(letters, count) || std::string_view(letters, count) != "bin") continue;
      ScanNumber();
      at_ += std::min<int64_t>(std::max(0, number_), end_ - at_);
    }
  }
}

// Saves the state of the enclosing group at the first change inside a group, so it must be called
// before state_ is altered. Groups that change nothing cost no copy, and later calls at the same
// depth find the copy already made.
void TRtfReader::Touch() {
  charStale_ = true;
  if (!saved_.empty() && saved_.back().Depth == depth_) return;
  SettleParFormat();
  if (saved_.size() < MaxSavedStates) saved_.push_back({depth_, state_});
}

// Does nothing for a group in which Touch saved nothing, since the top entry then belongs to a
// group further out.
void TRtfReader::RestoreState() {
  if (saved_.empty() || saved_.back().Depth != depth_) return;
  state_ = saved_.back().State;
  saved_.pop_back();
  tabsPending_ = bordersPending_ = false;
  chosen_ = {};
  charStale_ = true;
}

// --- Text

TLoadBuilder& TRtfReader::Build() {
  // The format is copied only when text or the like needs it, not at each control word. Content
  // that should carry the current format therefore has to go through Build() and not straight to
  // builder_.
  if (charStale_) filler_.Format = state_.Char;
  charStale_ = false;
  return builder_;
}

// Builds each page's table once and keeps it. Number 0 stands for symbol fonts here, and a page
// that Windows doesn't have is read as 1252.
const TRtfReader::TCodePage& TRtfReader::GetCodePage(unsigned number) {
  if (number != 0 && !IsValidCodePage(number)) number = 1252;
  auto& page = codePages_[number];
  if (!page) {
    page = std::make_unique<TCodePage>();
    page->Number = number;
    // Windows names no lead bytes for UTF-8, so the test in the loop would miss it.
    page->MultiByte = number == CP_UTF8;
    for (int i = 0; i < 256; i++) {
      page->Units[i] = static_cast<char16_t>(i);
      // Byte 0xB7, for example, is looked up as 0xF0B7; the bytes below 128 keep their own value.
      if (i >= 128 && number == 0) page->Units[i] = LetterOfSymbolFont(static_cast<char16_t>(0xF000 + i));
      if (i < 128 || number == 0) continue;  // 0: a symbol font, whose letters are only numbers
      if (IsDBCSLeadByteEx(number, static_cast<BYTE>(i))) page->MultiByte = true;
      const char byte = static_cast<char>(i);
      const std::u16string unit = MultiByteToWideChar(number, {&byte, 1});
      if (!unit.empty()) page->Units[i] = unit[0];
    }
  }
  return *page;
}

// Tells whether the run stops in the middle of a two-byte character. In code page 932 the bytes 41
// 83 take i to 1 and then to 3, past the size of 2, so the next byte belongs to the character even
// if it is a backslash. It relies on OnBytes having just put the run into multiByte_.
bool TRtfReader::EndsInLeadByte(std::string_view bytes) const {
  if (multiByte_.empty()) return false;
  size_t i = 0;
  while (i < bytes.size()) i += IsDBCSLeadByteEx(state_.CodePage->Number, static_cast<BYTE>(bytes[i])) ? 2 : 1;
  return i > bytes.size();
}

// In which code page the text is that is being read.
const TRtfReader::TCodePage& TRtfReader::TextPage() {
  const TFrame& frame = Top();
  const bool hasFont = frame.Mode == tmBody || frame.Word == rw_pntxtb || frame.Word == rw_pntxta;
  if (hasFont) return *state_.CodePage;
  // In the font table a name is read in the charset of its own font. Symbol fonts are excepted, as
  // their names are ordinary letters even if their characters are not.
  const bool saysCharset = frame.Mode == tmFonts && font_.Charset > 0 && font_.Charset != SYMBOL_CHARSET;
  return GetCodePage(saysCharset ? CodePageFromCharset(font_.Charset) : ansiPage_);
}

void TRtfReader::OnBytes(std::string_view bytes) {
  const TTextMode mode = Top().Mode;
  if (mode == tmIgnore || (mode == tmBody && state_.Deleted)) return;
  if (mode == tmHex) return ReadHex(bytes);
  const TCodePage* page = &TextPage();
  // Bytes are held back until FlushMultiByte, because the halves of a character may arrive in
  // separate calls, one as an escape and one as plain text.
  if (page->MultiByte) {
    multiByte_ += bytes;
    return;
  }
  decoded_.resize(bytes.size());
  for (size_t i = 0; i < bytes.size(); i++) decoded_[i] = page->Units[static_cast<uint8_t>(bytes[i])];
  AddText(decoded_);
}

// TextPage() answers for the moment of the flush, not for the moment the bytes came. Whatever
// changes the font, the frame or the group must therefore flush first.
void TRtfReader::FlushMultiByte() {
  if (multiByte_.empty()) return;
  const std::string bytes = std::exchange(multiByte_, {});
  AddText(MultiByteToWideChar(TextPage().Number, bytes));
}

void TRtfReader::AddText(std::u16string_view text) {
  std::u16string& gathered = Top().Text;
  switch (Top().Mode) {
    case tmBody:
      if (state_.Deleted || text.empty()) return;
      // Bookmarks that began in deleted text are held in cutBookmarks_ and get their place here,
      // before the next text that stays.
      PlaceCutBookmarks(state_.Inserted);
      if (InNote()) MarkNote(false);
      return openReference_ ? ExtendReference(text) : Fill().Text(text);
    case tmGather:
      // Bookmark names are gathered even in deleted text, as EndDestination needs them to match
      // starts with ends.
      if (state_.Deleted && Top().Word != rw_bkmkstart && Top().Word != rw_bkmkend) return;
      // The size is checked before adding, so the text can pass the limit by one piece but no
      // further.
      if (gathered.size() < MaxGathered) gathered += text;
      return;
    case tmFonts:
      for (const char16_t c : text) {
        if (c == ';') {
          EndFont();
        } else if (gathered.size() < 256) {
          gathered += c;
        }
      }
      return;
    case tmColors:
      for (const char16_t c : text) {
        // Only the semicolons matter here, the color itself comes in control words. An entry with
        // no words before its semicolon still takes up a place in the table.
        if (c == ';') EndColor();
      }
      return;
    default:
      return;
  }
}

void TRtfReader::AddSpecial(TSpecialChar code) {
  FlushMultiByte();
  if (Top().Mode == tmGather || Top().Mode == tmFonts) {
    if (code == scTab) AddText(u"\t");
    if (code == scNoBreakSpace) AddText(u"\u00A0");
    if (code == scNoBreakHyphen) AddText(u"-");
    return;
  }
  if (Top().Mode != tmBody || state_.Deleted) return;
  // LibreOffice writes the number in the format of its reference, and that of the note's text behind it.
  if (code == scNoteMark && InNote() && fromLibreOffice_ && std::string_view(at_, end_).starts_with("\\pard\\plain")) {
    // The mark isn't set here but left for later, when the format of the note's text is known.
    markFollows_ = true;
    return;
  }
  if (InNote()) MarkNote(code == scNoteMark);
  Fill().Special(code);
}

// --- Frames

TRtfReader::TFrame& TRtfReader::Push(TRtfWord word, TTextMode mode, bool inBody) {
  // The frame takes the depth of the group now open; EndGroup pops it when that depth closes.
  frames_.push_back({word, mode, inBody, depth_, {}});
  return frames_.back();
}

bool TRtfReader::IsIn(TRtfWord word) const {
  return std::any_of(frames_.rbegin(), frames_.rend(), [&](const TFrame& frame) { return frame.Word == word; });
}

// The group that begins with this word. False for an ordinary word; true when the word was dealt with, and perhaps the
// whole group.
bool TRtfReader::BeginDestination(TRtfWord word) {
  // A case that breaks has the rest of its group skipped below. One that returns true lets Scan
  // read on inside the group, unless it skipped the group itself, and the default makes BeginGroup
  // read the word again as an ordinary one.
  switch (word) {
    case rw_info:
    case rw_listtable:
    case rw_listoverridetable:
    case rw_listpicture:
      Push(word, tmIgnore, false);
      return true;
    case rw_stylesheet:
      Push(word, tmIgnore, false);
      context_.StylesHoldOwnSettings = false;
      return true;
    case rw_shpinst:
    case rw_shppict:
    case rw_shpplace:
    case rw_picprop:
    case rw_sp:
    case rw_do:
      Push(word, tmIgnore);
      if (word == rw_do) Lose(lkDrawings);
      return true;
    case rw_title:
    case rw_subject:
    case rw_author:
    case rw_manager:
    case rw_company:
    case rw_category:
    case rw_keywords:
    case rw_doccomm:
    case rw_operator:
    case rw_generator:
    case rw_autosavedorigname:
    case rw_autosavedorigfmt:
    case rw_autosavedoriginal:
    case rw_autosavedorigstamp:
    case rw_leveltext:
    case rw_pntext:
    case rw_pntxtb:
    case rw_pntxta:
    case rw_rxe:
    case rw_txe:
    case rw_docvar:
    case rw_keycode:
    case rw_sn:
      Push(word, tmGather, false);
      return true;
    case rw_sv:
      Push(word, tmGather);
      return true;
    case rw_creatim:
    case rw_revtim:
    case rw_printim:
      date_ = {};
      Push(word, tmIgnore, false);
      return true;
    case rw_fonttbl:
      font_ = {};
      Push(word, tmFonts, false);
      return true;
    case rw_colortbl:
      Push(word, tmColors, false);
      return true;
    case rw_upr:
      skipFirstGroup_ = true;
      return true;
    case rw_ud:
      return true;
    case rw_stloverrides:
    case rw_list:
    case rw_listlevel:
    case rw_listoverride:
    case rw_lfolevel:
    case rw_pn:
      if (!BeginSheetGroup(word)) break;
      return true;

    case rw_fldtext:
      if (state_.Deleted || !Top().InBody || Top().Mode != tmBody) break;
      // The next field to begin is ignored, while text beside it in this group goes into the body.
      skipField_ = true;
      Push(word, tmBody);
      return true;
    case rw_field:
      if (std::exchange(skipField_, false)) {
        // Pushed under another word than rw_field, so that EndDestination doesn't end a field that
        // the builder never began.
        Push(rw_fldtext, tmIgnore, false);
        return true;
      }
      if (state_.Deleted) break;
      if (Top().Word == rw_fldinst) {
        // A field inside an instruction: the text before it is handed over now and the rest when
        // the instruction ends. For IF {PAGE} = 1 the builder gets "IF", the inner field and then
        // "= 1", in that order.
        builder_.Text(std::exchange(Top().Text, {}));
      } else {
        if (!Top().InBody || Top().Mode != tmBody) break;
        builder_.EndInstruction();
      }
      if (InNote()) MarkNote(false);
      builder_.BeginInstruction();
      // Asked after BeginInstruction, so the answer covers the field just begun. Text that stands
      // directly in an inner field is ignored; its instruction is still gathered by a frame of its
      // own.
      Push(word, builder_.InInnerField() ? tmIgnore : tmBody, !builder_.InInnerField());
      return true;
    case rw_fldfullinst:
    case rw_fldinst:
      if (Top().Word != rw_field || !builder_.InInstruction()) break;
      Push(word, tmGather, false);
      return true;
    case rw_formfield:
      Lose(lkForms);
      if (Top().Word != rw_fldinst || builder_.InInnerField()) break;
      control_ = {};
      Push(word, tmIgnore, false);
      return true;
    case rw_ffl:
      if (Top().Word != rw_formfield) break;
      Push(word, tmGather, false);
      return true;
    case rw_fldrslt:
      builder_.EndInstruction();
      Push(word, Top().InBody ? tmBody : tmIgnore);
      return true;
    case rw_bkmkstart:
    case rw_bkmkend:
      if (!Top().InBody) break;
      Push(word, tmGather, false);
      return true;
    case rw_xe:
      if (Top().Mode != tmBody || state_.Deleted || builder_.InHeader()) break;
      // The inner groups \rxe and \txe fill these before the entry ends, so leftovers of the last
      // entry have to go.
      indexText_ = indexRange_ = indexSee_ = {};
      indexBold_ = indexItalic_ = indexOther_ = false;
      Push(word, tmGather, false);
      return true;
    case rw_tc:
      if (Top().Mode != tmBody || state_.Deleted || builder_.InHeader()) break;
      contentsSwitches_.clear();
      Push(word, tmGather, false);
      return true;
    case rw_object:
      if (Top().Mode != tmBody || state_.Deleted) break;
      Lose();  // the object itself; its picture stays
      Push(word, tmIgnore);
      return true;
    case rw_result:
      Push(word, Top().InBody ? tmBody : tmIgnore);
      return true;

    case rw_footnote:
      if (BeginNote()) return true;
      Lose();
      break;
    case rw_header:
    case rw_headerl:
    case rw_headerr:
    case rw_headerf:
    case rw_footer:
    case rw_footerl:
    case rw_footerr:
    case rw_footerf:
      if (BeginHeaderFooter(word)) return true;
      break;
    case rw_ftnsep:
    case rw_aftnsep:
      // Clears the bit of one kind of note and leaves the other as it was.
      doc_.NoteSeparators &= static_cast<uint8_t>(word == rw_ftnsep ? ~FootnoteSeparator : ~EndnoteSeparator);
      Push(word, tmIgnore, false);
      return true;
    case rw_shptxt:
    case rw_dptxbxtext:
      Lose(lkDrawings);  // the box itself; its text stays
      if (!Top().InBody || !builder_.BeginTextBox(InTable())) break;
      // Both words are pushed as rw_shptxt, so one case in EndDestination ends either kind of box.
      BeginStory(rw_shptxt);
      CharWord(rw_plain);  // LibreOffice doesn't say so
      return true;

    case rw_pict:
      if (BeginPicture()) return true;
      break;
    case rw_jpegdata:
      if (!picture_) break;
      // The word of this frame is how ReadBinary tells the JPEG bytes from the other picture data.
      Push(word, tmHex, false);
      return true;
    case rw_shpgrp:
      Lose(lkDrawings);
      [[fallthrough]];
    case rw_shp:
      if (BeginShape(word)) return true;
      break;

    case rw_annotation:
      Lose(lkReview);
      break;
    case rw_file:
      Lose();
      break;
    case rw_fontemb:
      Lose(lkFonts);
      break;
    case rw_aftncn:
    case rw_aftnsepc:
    case rw_atnauthor:
    case rw_atnicn:
    case rw_atnid:
    case rw_atnref:
    case rw_atntime:
    case rw_atrfend:
    case rw_atrfstart:
    case rw_buptim:
    case rw_comment:
    case rw_datafield:
    case rw_falt:
    case rw_filetbl:
    case rw_fnetwork:
    case rw_fontfile:
    case rw_ftncn:
    case rw_ftnsepc:
    case rw_levelnumbers:
    case rw_nextfile:
    case rw_nonesttables:
    case rw_nonshppict:
    case rw_objalias:
    case rw_objclass:
    case rw_objdata:
    case rw_objname:
    case rw_objsect:
    case rw_objtime:
    case rw_pnseclvl:
    case rw_revtbl:
    case rw_shprslt:
    case rw_template:
      break;
    case rw_listtext:
      showsNumber_ = true;
      // A view into the file's own bytes, not a copy. It starts behind the word and at first
      // reaches to the end of the file; once SkipGroup has found the closing brace, what lies
      // behind that brace is cut off again.
      label_ = {at_, end_};
      SkipGroup();
      label_.remove_suffix(static_cast<size_t>(end_ - at_));
      return true;
    case rw_levelrestartafter:
      // The number is used before the group is skipped, as SkipGroup may overwrite number_.
      ListWord(word);
      break;
    default:
      return false;
  }
  SkipGroup();
  return true;
}

// Runs when the frame is already off the stack but the state of its group still holds, so
// state_.Deleted below speaks of the group that is ending.
void TRtfReader::EndDestination(TFrame& frame) {
  TDocProps& props = doc_.Props;
  std::u16string& text = frame.Text;
  switch (frame.Word) {
    case rw_title:
      props.Title = std::move(text);
      break;
    case rw_subject:
      props.Subject = std::move(text);
      break;
    case rw_author:
      props.Author = std::move(text);
      break;
    case rw_manager:
      props.Manager = std::move(text);
      break;
    case rw_company:
      props.Company = std::move(text);
      break;
    case rw_category:
      props.Category = std::move(text);
      break;
    case rw_keywords:
      props.Keywords = std::move(text);
      break;
    case rw_doccomm:
      props.Comments = std::move(text);
      break;
    case rw_operator:
      props.Auto.LastAuthor = std::move(text);
      break;
    case rw_generator:
      if (text.find(u"Office/") != text.npos) context_.IdentifyOpenDocumentStyles();  // LibreOffice, OpenOffice
      break;
    case rw_docvar: {  // the name, then the value, each in a group of its own
      const size_t end = std::min(text.find(u'\0'), text.size());
      // For "Name", null, "Value", null the end is 4 and the value starts at 5; the next line cuts
      // it at its own null. With no null at all the whole text is the name and the value is empty.
      const std::u16string value = text.substr(std::min(end + 1, text.size()));
      context_.Variables[LowerCaseW(text.substr(0, end))] = value.substr(0, value.find(u'\0'));
      break;
    }
    case rw_creatim:
    case rw_revtim:
    case rw_printim:
      EndDate(frame.Word);
      break;
    case rw_autosavedorigname:
      doc_.FileName = text.empty() ? doc_.MakeDefaultName() : std::move(text);
      break;
    case rw_autosavedoriginal:
      if (doc_.StateFlags[sfRecovered]) doc_.FormerOriginal = std::move(text);
      break;
    case rw_autosavedorigstamp: {
      if (!doc_.StateFlags[sfRecovered]) break;
      TFileInfo& file = doc_.FileStamp;
      // Both numbers must be there; with only one the file counts as not existing.
      file.Exists = std::sscanf(WideToUtf8(text).c_str(), "%" SCNd64 " %" SCNd64, &file.Size, &file.Modified) == 2;
      break;
    }
    case rw_autosavedorigfmt:
      for (int format = 0; format < DocFormatCount; format++) {
        if (WideToUtf8(text) == DocFormats[format].ShortName) context_.OriginalFormat = format;
      }
      break;
    case rw_fonttbl:
      EndFont();
      break;
    case rw_stylesheet:
      EndStyles();
      break;
    case rw_s:  // an entry of the style sheet
      EndStyle(std::move(text));
      break;
    case rw_list:
    case rw_listlevel:
    case rw_lfolevel:
    case rw_leveltext:
    case rw_listoverride:
    case rw_pn:
    case rw_pntext:
    case rw_pntxtb:
    case rw_pntxta:
    case rw_keycode:
    case rw_stloverrides:
      EndSheetGroup(frame);
      break;
    case rw_field:
      // Through Build(), so that the end of the field gets the format now in force.
      Build().EndField();
      break;
    case rw_fldfullinst:
    case rw_fldinst:
      // What was gathered since the last inner field, or the whole instruction if it had none.
      builder_.Text(text);
      builder_.EndInstruction();
      break;
    case rw_formfield:
      EndControl();
      break;
    case rw_ffl:
      control_.Entries.push_back(std::move(text));
      break;
    case rw_bkmkstart:
      // The builder isn't told of a bookmark that starts in deleted text; it waits in
      // cutBookmarks_ for text that stays.
      if (state_.Deleted)
        cutBookmarks_.push_back({.Name = std::move(text)});
      else
        builder_.BeginBookmark(text);
      break;
    case rw_bkmkend: {
      // If the start is still waiting, the end is only noted with it, since the builder knows no
      // bookmark of that name yet.
      const auto cut = std::ranges::find(cutBookmarks_, text, &TCutBookmark::Name);
      if (cut != cutBookmarks_.end())
        cut->Ended = true;
      else
        builder_.EndBookmark(text);
      break;
    }
    case rw_rxe:
      indexRange_ = std::move(text);
      break;
    case rw_txe:
      indexSee_ = std::move(text);
      break;
    case rw_xe:
      EndIndexEntry(text);
      break;
    case rw_tc:
      // The entry becomes an ordinary field: the text Intro gives TC "Intro" followed by the
      // switches collected on the way.
      builder_.AddField(u"TC \"" + EscapeFieldArg(text) + u"\"" + contentsSwitches_, {});
      break;
    case rw_footnote:
    case rw_header:
    case rw_shptxt:
      EndStory();
      break;
    case rw_sn:
      // Kept until the value arrives in the \sv group, where SetShapeProp is called with it.
      shapeProp_ = std::move(text);
      break;
    case rw_sv:
      SetShapeProp(text);
      break;
    case rw_pict:
      EndPicture();
      break;
    case rw_shp:
    case rw_shpgrp:
      EndShape(frame.Word);
      break;
    default:
      break;
  }
}

bool TRtfReader::HandleWord(TRtfWord word) {
  // A style sheet that was left open is over where the text begins.
  if (Top().Word == rw_stylesheet && (word == rw_sectd || word == rw_pard)) {
    // Taken off before it is ended, as in EndGroup. The closing brace of the group, if it comes
    // later, then finds no frame for the style sheet and doesn't end it twice.
    TFrame frame = std::move(frames_.back());
    frames_.pop_back();
    EndDestination(frame);
  }
  // Words inside a form field describe the control and must not reach the formats of the text
  // around it.
  if (Top().Word == rw_formfield) {
    ControlWord(word);
    return true;
  }
  switch (Top().Mode) {
    case tmHex:
      return PictureWord(word);
    case tmColors:
    case tmFonts:
      return SheetWord(word);
    default:
      break;
  }
  // Outside the body the sheets get the first say, as the same word can mean something else there
  // than in text. What they refuse goes on to the general handlers.
  if (!Top().InBody && SheetWord(word)) return true;
  // The first handler to return true ends the chain, so the order decides wherever two of them
  // know the same word. Tables, sections and note options are asked only in the body.
  return FormatWord(word) || TextWord(word) || CharWord(word) || ParWord(word) || BorderWord(word) || ShapeWord(word) ||
         (Top().InBody && (TableWord(word) || SectionWord(word) || NoteOptionWord(word))) || DocumentWord(word);
}

// Brings the number of the last word into range: with limits 0 and 100, 250 gives 100. A word
// without a number counts as 0 before the limits apply.
int32_t TRtfReader::Number(int32_t least, int32_t most) const { return std::clamp(number_, least, most); }
