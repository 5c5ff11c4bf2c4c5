/*
 * Opens the streams of a Word document and answers which text it has and which sprms apply at a
 * CP. The constructor settles the version, the code page and the story ranges, and chooses the
 * streams that the other methods read. ReadText must run next: it builds Text, the pieces and the
 * runs of formats. CharSprms and ParSprms then turn a CP into an fc through its piece, look up the
 * run there and add the piece's modifier. Inconsistent input sets Damaged on the way, while
 * reading goes on with what there is.
 */
#include "formats/interchange/doc/WordFile.h"

#include <algorithm>

#include "foundation/text/Encoding.h"

namespace worddoc {

constexpr size_t LeastAlignment = 64;                // of a stream in its file
constexpr uint8_t IsModifier = 1, IsPieceTable = 2;  // what comes next in the block of the piece table

bool IsMainStream(TBytes bytes) {
  const uint16_t ident = bytes.Word(0);
  const bool known = ident == Word6Ident || ident == Word97Ident ||
                     std::ranges::find(AsianIdents, ident, &TAsianIdent::Ident) != std::end(AsianIdents);
  return known && bytes.Word(fibVersion) > 100;
}

std::string ReadMainStream(const TCompoundFile& container, size_t limit) {
  constexpr size_t latestText = 4096;  // so that two bytes by chance don't make a document
  std::string stream = container.Read(u"WordDocument", limit);
  const TBytes remains{container.Remains()};
  // Without a stream of that name, the container's remains are tried at steps of 64 bytes. The
  // first place that looks like a main stream is taken, up to the limit.
  for (size_t start = 0; stream.empty() && start < remains.Data.size(); start += LeastAlignment) {
    const TBytes rest{remains.Data.substr(start)};
    if (IsMainStream(rest) && rest.Long(fibTextStart) <= latestText) stream = rest.Part(0, limit);
  }
  return stream;
}

TWordFile::TWordFile(const TCompoundFile& container) : main_(ReadMainStream(container)) {
  // Older files keep this setting, with their tables and data in the main stream; the return
  // further down leaves it unchanged.
  Main = Table = Data = {main_};
  constexpr int macintosh = 256;
  Old = Main.Word(0) != Word97Ident;
  CodePage = Old && Main.Word(fibCharset) == macintosh ? 10000 : 1252;
  for (const auto& [ident, codePage] : AsianIdents) {
    if (Main.Word(0) == ident) Asian = true, CodePage = codePage;
  }
  // Both ways to write Chinese share one of them.
  constexpr unsigned taiwan = 950, china = 936, inChina = 0x0804, inSingapore = 0x1004;
  const unsigned language = Main.Word(fibLanguage);
  if (CodePage == taiwan && (language == inChina || language == inSingapore)) CodePage = china;
  uint32_t length = 0;
  for (size_t story = 0; story < WordStoryCount; story++) {
    const TFibPlace place = StoryPlaces[story].Length;
    Stories[story].From = length;
    // Each length is capped to what is left up to INT32_MAX, so the sum can't overflow and the
    // ranges stay in ascending order.
    length += std::min(Main.Long(Old ? place.OldOffset : place.Offset), uint32_t{INT32_MAX} - length);
    Stories[story].To = length;
  }
  if (Old || HasFlag(ffEncrypted)) return;
  Table.Data = table_ = container.Read(HasFlag(ffTable1) ? u"1Table" : u"0Table");
  if (table_.empty()) FindTable(container.Remains());
  Data.Data = data_ = container.Read(u"Data");
}

// The table stream begins where its piece table fits.
void TWordFile::FindTable(std::string_view remains) {
  for (size_t start = 0; start < remains.size(); start += LeastAlignment) {
    Table.Data = remains.substr(start);
    if (Block(PieceTable).Byte(0) != IsPieceTable) continue;  // to look behind modifiers at each place could take long
    std::vector<std::string_view> modifiers;
    const TPlc pieces = ReadPieceTable(modifiers);
    // The pieces must end where the stories do or one character later. The subtraction is
    // unsigned: with stories ending at 100, ends of 100 and 101 pass, while 99 wraps to a huge
    // number and fails.
    if (pieces.Count() > 0 && pieces.Position(0) == 0 && pieces.Position(pieces.Count()) - Stories.back().To <= 1)
      return;
  }
  Table.Data = {};
}

// Reaches from the block's start to the end of the table stream, not just over its stated size;
// Block does that cut. Places with offset 0 or size 0 give nothing.
TBytes TWordFile::TableFrom(TFibPlace place) const {
  const size_t at = Old ? place.OldOffset : place.Offset;
  return {at == 0 || Main.Long(at + 4) == 0 ? "" : Table.Part(Main.Long(at), Table.Data.size())};
}

TBytes TWordFile::Block(TFibPlace place) const {
  return {TableFrom(place).Part(0, Main.Long((Old ? place.OldOffset : place.Offset) + 4))};
}

TPlc TWordFile::Plc(TFibPlace place, size_t itemSize) const {
  const TBytes block = Block(place);
  // A PLC that is cut short is dropped whole, because its count comes from its size: a smaller
  // count would look for the items among the positions.
  const bool whole = block.Data.size() == Main.Long((Old ? place.OldOffset : place.Offset) + 4);
  return {whole ? block : TBytes(), itemSize};
}

// --- The text

void TWordFile::ReadText() {
  const uint32_t length = Stories.back().To;
  // Behind all stories a mark repeats that of the last paragraph. A quick save leaves the paragraph's format to it.
  const bool savedQuickly = HasFlag(ffComplex);
  if (!Old || savedQuickly) ReadPieces(length + savedQuickly);
  if (pieces_.empty()) {
    const size_t start = Main.Long(fibTextStart);
    // Two bytes per character are assumed if the text's area has room for them: 1000 characters
    // from 1536 need an end of at least 3536.
    const bool wide = Asian || (!Old && Main.Long(fibTextEnd) >= start + 2 * size_t{length});
    AddPiece({.Cp = 0, .End = length, .Fc = start, .Width = wide ? 2u : 1u});
    Damaged |= !Old || savedQuickly;  // what stands in the order of its bytes is an older wording
  }
  const auto read = static_cast<uint32_t>(Text.size());
  constexpr size_t deadStretch = 8;
  // Bytes that couldn't be read become NULs in AddPiece, so a run of eight counts as damage too.
  Damaged |= read < length || Text.find(std::u16string(deadStretch, u'\0')) != Text.npos;
  for (TCpRange& story : Stories) story = {std::min(story.From, read), std::min(story.To, read)};
  charRuns_ = ReadRuns(CharPages, false);
  parRuns_ = ReadRuns(ParPages, true);
}

// With the modifiers in front of it.
TPlc TWordFile::ReadPieceTable(std::vector<std::string_view>& modifiers) const {
  const TBytes block = Block(PieceTable);
  size_t at = 0;
  // A modifier is a type byte, a word with its size, and its sprms. Their order matters, since
  // pieces name them by index.
  for (; block.Byte(at) == IsModifier; at += 3 + size_t{block.Word(at + 1)}) {
    modifiers.push_back(block.Part(at + 3, block.Word(at + 1)));
  }
  const std::string_view table = block.Part(at + 5, block.Long(at + 1));
  return {{block.Byte(at) == IsPieceTable && table.size() == block.Long(at + 1) ? table : ""}, 8};
}

void TWordFile::ReadPieces(uint32_t length) {
  std::vector<std::string_view> modifiers;
  const TPlc table = ReadPieceTable(modifiers);
  for (size_t i = 0; i < table.Count(); i++) {
    const TBytes item = table.Item(i);
    const uint32_t fc = item.Long(2);
    const bool narrow = fc & NarrowPiece;
    // Cp is taken from the text read so far, not from the table, so that pieces join without gaps.
    // A narrow fc of 0x40000C00 means 0xC00 / 2, byte 1536.
    TPiece piece{.Cp = static_cast<uint32_t>(Text.size()),
                 .End = std::min(table.Position(i + 1), length),
                 .Fc = narrow ? (fc & ~NarrowPiece) / 2 : fc,
                 .Width = narrow || (Old && !Asian) ? 1u : 2u};
    const unsigned modifier = item.Word(6);
    // An even modifier holds one sprm: its number in bits 1 to 7, its operand in the high byte.
    // 0x010E is sprm 7 with operand 1. An odd one holds an index into the list of modifiers.
    if (modifier % 2 == 0) {
      piece.Short = {ShortSprmCode(modifier >> 1 & 0x7F, Old), {item.Part(7, 1)}};
    } else if (modifier / 2 < modifiers.size()) {
      piece.List = modifiers[modifier / 2];
    }
    AddPiece(piece);
  }
}

void TWordFile::AddPiece(TPiece piece) {
  // Pieces may share their bytes, but not without end.
  piece.End = static_cast<uint32_t>(std::min<size_t>(piece.End, 4 * Main.Data.size()));
  // Dropping empty and backward pieces keeps their ends strictly ascending, as the search in
  // PieceAt requires.
  if (piece.End <= piece.Cp) return;
  const std::string_view bytes = Main.Part(piece.Fc, (piece.End - piece.Cp) * piece.Width);
  if (Asian) {
    for (size_t i = 0; i + 1 < bytes.size(); i += 2) {
      // The lead byte is stored second, so the two are swapped before conversion; with a lead of 0
      // the other byte stands alone. Just one UTF-16 unit is kept for each pair, or CPs would
      // shift.
      const char both[] = {bytes[i + 1], bytes[i]};
      const std::u16string letter = CodePageToWide(both[0] ? std::string_view(both, 2) : bytes.substr(i, 1), CodePage);
      Text += letter.empty() ? u'?' : letter[0];
    }
  } else if (piece.Width == 2) {
    Text += ReadUtf16(bytes);
  } else {
    // Code page 28591 is ISO 8859-1: in older files each byte keeps its value as a character, and
    // CodePage isn't applied here.
    Text += CodePageToWide(bytes, Old ? 28591 : CodePage);
  }
  Damaged |= Text.size() < piece.End;
  Text.resize(piece.End);  // what is missing shows as nothing
  pieces_.push_back(piece);
}

std::vector<TCpRange> TWordFile::Parts(TWordStory story, const TPlc& starts) const {
  const TCpRange whole = Stories[story];
  std::vector<TCpRange> parts;
  uint32_t end = std::min(starts.Position(0), whole.Length());
  for (size_t i = 1; i <= starts.Count(); i++) {
    // The positions count from the story's start. Clamping keeps parts in order and inside the
    // story: with length 50, positions 0, 20, 10, 60 give 0-20, an empty part at 20, and 20-50.
    const uint32_t start = std::exchange(end, std::clamp(starts.Position(i), end, whole.Length()));
    parts.push_back({whole.From + start, whole.From + end});
  }
  return parts;
}

// --- Formats. They apply to runs of bytes in the main stream, listed on pages of their own.

std::vector<TWordFile::TRun> TWordFile::ReadRuns(TFibPlace pages, bool ofPars) {
  const TPlc table = Plc(pages, Old ? 2 : 4);
  std::vector<TRun> runs;
  // Kept beyond the loop, since the search for unlisted pages goes on behind the last listed one.
  // Such a page must begin where the last run ends, and must add runs, or the search stops.
  size_t page = 0;
  for (size_t i = 0; i < table.Count(); i++) {
    Damaged |= !ReadPage(page = table.Item(i).Long(0) & 0x3FFFFF, ofPars, runs);
  }
  // A file that was saved whole need not list all of its pages: they follow each other.
  while (!HasFlag(ffComplex) && !runs.empty() && runs.back().End < Main.Long(fibTextEnd) &&
         Main.Long(++page * PageSize) == runs.back().End && ReadPage(page, ofPars, runs)) {
  }
  return runs;
}

bool TWordFile::ReadPage(size_t number, bool ofPars, std::vector<TRun>& runs) const {
  const TBytes page{Main.Part(number * PageSize, PageSize - 1)};
  // The page's last byte is its number of runs. In front stand one more position than runs, then
  // the entries, whose first byte is half the offset of the sprms, 0 for none.
  const size_t count = Main.Byte((number + 1) * PageSize - 1), before = runs.size();
  const size_t entrySize = !ofPars ? 1 : Old ? 7 : 13;
  for (size_t i = 0; i < count && 4 * (count + 1) + i * entrySize < page.Data.size(); i++) {
    // Starting no earlier than the last run's end keeps runs ascending without overlap, which
    // RunAt's search relies on.
    TRun run{std::max<size_t>(page.Long(4 * i), runs.empty() ? 0 : runs.back().End), page.Long(4 * i + 4)};
    if (run.End <= run.Fc) continue;
    if (size_t at = 2 * size_t{page.Byte(4 * (count + 1) + i * entrySize)}; at != 0) {
      size_t size = page.Byte(at++);
      // Older files count in words. In newer ones 5 means 9 bytes, while a 0 sends the reader to
      // the next byte, where 6 means 12.
      if (ofPars) size = Old ? 2 * size : size == 0 ? 2 * size_t{page.Byte(at++)} : 2 * size - 1;
      run.Sprms = page.Part(at, size);
    }
    runs.push_back(run);
  }
  return runs.size() > before;
}

const TWordFile::TPiece& TWordFile::PieceAt(uint32_t cp) const {
  // Finds the first piece that ends behind cp, so cp must be less than the size of Text.
  return *std::ranges::upper_bound(pieces_, cp, {}, &TPiece::End);
}

// A gap between runs is one without sprms.
TWordFile::TRun TWordFile::RunAt(const std::vector<TRun>& runs, size_t fc) {
  const auto run = std::ranges::upper_bound(runs, fc, {}, &TRun::End);
  return run == runs.end() ? TRun{fc, fc + UINT32_MAX} : run->Fc > fc ? TRun{fc, run->Fc} : *run;
}

void TWordFile::AddModifier(uint32_t cp, TSprms& sprms) const {
  const TPiece& piece = PieceAt(cp);
  // Callers append these behind the sprms of the run, so the piece's changes come last in the
  // list.
  if (piece.Short.Code != sprmNone) sprms.push_back(piece.Short);
  ParseSprms(piece.List, Old, sprms);
}

uint32_t TWordFile::CharSprms(uint32_t cp, TSprms& sprms) const {
  const TPiece& piece = PieceAt(cp);
  const size_t fc = piece.Fc + (cp - piece.Cp) * piece.Width;
  const TRun run = RunAt(charRuns_, fc);
  sprms.clear();
  ParseSprms(run.Sprms, Old, sprms);
  AddModifier(cp, sprms);
  // Returns the CP up to which these sprms hold: the end of the piece or of the run, whichever is
  // nearer. Rounding up makes the answer greater than cp even when a run ends inside a character:
  // 5 bytes of width 2 count as 3.
  return static_cast<uint32_t>(std::min<size_t>(piece.End, cp + (run.End - fc + piece.Width - 1) / piece.Width));
}

TSprms TWordFile::ParSprms(uint32_t markCp) const {
  const uint32_t behindStories = Stories.back().To;
  if (HasFlag(ffComplex) && markCp + 1 == Stories[wsMain].To && behindStories < Text.size()) markCp = behindStories;
  const TPiece& piece = PieceAt(markCp);
  const TBytes list{RunAt(parRuns_, piece.Fc + (markCp - piece.Cp) * piece.Width).Sprms};
  // The paragraph's style heads its list without a code, so it is turned into a sprm and put
  // first.
  TSprms sprms = {{sprmPIstd, {list.Part(0, Old ? 1 : 2)}}};
  ParseSprms(list.Part(2, PageSize), Old, sprms);
  // A list that doesn't fit on a page is elsewhere, and names no further one.
  const auto huge =
      std::ranges::find_if(sprms, [](const TSprm& sprm) { return sprm.IndexIn(sprmPHugePapx80, 2) >= 0; });
  if (huge != sprms.end()) {
    // The offset is copied out before ParseSprms runs, because adding to sprms may invalidate
    // huge.
    const size_t at = huge->Value();
    ParseSprms(Data.Part(at + 2, Data.Word(at)), Old, sprms);
  }
  AddModifier(markCp, sprms);
  return sprms;
}

}  // namespace worddoc
