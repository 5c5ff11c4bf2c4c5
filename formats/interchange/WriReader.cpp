// .wri files: text in one piece, and behind it pages of 128 bytes that say up to which place each format reaches.
// Offsets and sizes come from the file and are checked where they are used.
#include <algorithm>
#include <array>
#include <utility>

#include "document/model/Pictures.h"
#include "document/model/StateFlags.h"
#include "formats/LoadContext.h"
#include "formats/builder/LoadBuilder.h"
#include "formats/pictures/DeviceBitmap.h"
#include "formats/pictures/PictureBytes.h"
#include "foundation/managers/FontScripts.h"
#include "foundation/managers/Fonts.h"
#include "foundation/managers/Tabs.h"
#include "foundation/streams/Bytes.h"
#include "foundation/text/Encoding.h"
#include "foundation/text/Text.h"

namespace {

// Page numbers in the header count from the start of the file: page 5 begins at byte 640.
constexpr size_t PageSize = 128;
constexpr unsigned Latin1 = 28591;

// Walks over the runs of a kind of property pages.
class TRuns {
 public:
  TRuns(TBytes file, size_t page, size_t lastPage) : file_(file), page_(page * PageSize), last_(lastPage * PageSize) {}

  // Places are offsets in the file. As this starts at 0, the first call of MoveTo loads a run even
  // for place 0.
  size_t End = 0;     // where the run ends
  std::string Props;  // what differs from the defaults; empty when nothing does

  // The run that covers a place in the text. False when there is none.
  bool MoveTo(size_t place) {
    // The walk goes only forward. A place in front of the current run gets that run, so whoever
    // goes back in the text needs a new TRuns.
    while (End <= place) {
      if (page_ >= last_ || page_ + PageSize > file_.Data.size()) return false;
      if (run_ >= file_.Byte(page_ + PageSize - 1)) {
        page_ += PageSize;
        run_ = 0;
        continue;
      }
      // Each entry has six bytes, the run's end and the offset of its properties, behind four
      // bytes at the start of the page. Run 2 stands at byte 16 of its page.
      const size_t at = page_ + 4 + run_++ * 6;
      End = file_.Long(at);
      const size_t offset = file_.Word(at + 4);
      Props.clear();
      // Such a run has the defaults, so Props stays empty. The loop then tests End again and stops
      // if the run covers the place.
      if (offset == 0xFFFF || offset + 4 >= PageSize) continue;
      const size_t props = page_ + 4 + offset;
      // The first byte gives the length, and the part must not leave the page: at offset 100 the
      // properties begin at byte 104, and at most 23 bytes can follow.
      Props = file_.Part(props + 1, std::min<size_t>(file_.Byte(props), page_ + PageSize - props - 1));
    }
    return true;
  }

 private:
  TBytes file_;
  size_t page_, last_;
  size_t run_ = 0;
};

struct TWriFont {
  uint32_t Face;
  unsigned CodePage;
};

// The order is kept, for ReadCharFormat uses the font's number as the index. That number has nine
// bits, hence at most 512 fonts.
std::vector<TWriFont> ReadFonts(TBytes file) {
  std::vector<TWriFont> fonts;
  size_t page = file.Word(28);
  if (page == 0 || page >= file.Word(96)) return fonts;
  for (size_t at = page * PageSize + 2; at < file.Data.size() && fonts.size() < 512;) {
    const size_t length = file.Word(at);
    if (length == 0) break;
    // This mark says that the list goes on at the start of the next page. The two bytes passed
    // over above stand only in front of the first page's fonts.
    if (length == 0xFFFF) {
      at = ++page * PageSize;
      continue;
    }
    std::string_view name = file.Part(at + 3, std::min<size_t>(length, 33));
    name = name.substr(0, name.find('\0'));
    const std::u16string wide = CodePageToWide(name, 1252);
    const TFontScript* script = FindFontScript(wide);
    const TRegFont* face = FontManager->GetRegFont(wide, 0, file.Byte(at + 2) & 0x73);
    // A symbol's letter is only a number.
    fonts.push_back({face->Handle(), face->Symbol ? Latin1 : script ? script->CodePage : 1252});
    at += length + 2;
  }
  return fonts;
}

// Walks over the parts of an object that was put into the text.
class TObjectParts {
 public:
  // The parts have no index: one is found only by reading all in front of it, also those that
  // nobody needs.
  explicit TObjectParts(std::string_view bytes) : bytes_{bytes} {}
  uint32_t Number() { return bytes_.Long(std::exchange(at_, at_ + 4)); }
  std::string_view Part() {  // its length stands in front of it
    const uint32_t length = Number();
    return bytes_.Part(std::exchange(at_, at_ + length), length);
  }

 private:
  TBytes bytes_;
  size_t at_ = 0;
};

// A paragraph's range in the file, End excluded. The properties are a copy, since the walker that
// found them overwrites its own with the next run.
struct TWriPar {
  size_t Start, End;
  std::string Props;

  // RunningHead has two bits, and either of them makes a header or footer. Footer is bit 0, so
  // that masking with it gives 0 or 1, the index in ReadRunningHeads.
  enum TFlag : uint8_t { Footer = 1, RunningHead = 6, OnFirstPage = 8, Picture = 0x10 };
  uint8_t Flags() const { return TBytes{Props}.Byte(16); }
};

// FindPars first divides the text into paragraphs; then the running heads are read and after them
// the body, both through ReadPar. Meanwhile charRuns_ has to follow the text in the same order.
class TWriReader {
 public:
  explicit TWriReader(TLoadContext& context)
      : context_(context),
        file_{context.Bytes},
        textEnd_(std::min<size_t>(file_.Long(14), context.Bytes.size())),
        charRuns_(CharRuns()),
        fonts_(ReadFonts(file_)),
        builder_(context) {}

  void Read() {
    const std::vector<TWriPar> pars = FindPars();
    // Must come before the running heads, as ReadPar takes the margins off their indents.
    ReadPage();
    ReadRunningHeads(pars);
    charRuns_ = CharRuns();
    for (const TWriPar& par : pars) {
      if (!(par.Flags() & TWriPar::RunningHead)) ReadPar(par);
    }
    // Text that ends without a carriage return leaves its paragraph open.
    if (builder_.Filler.IsOpen()) builder_.ClosePar(openFormat_);
    builder_.Finish();
  }

 private:
  // These pages begin at the first page boundary at or behind the text's end, and stop where those
  // of the paragraphs begin. A text that ends at 300 has them from page 3 on, byte 384.
  TRuns CharRuns() const { return {file_, (textEnd_ + PageSize - 1) / PageSize, file_.Word(18)}; }

  std::vector<TWriPar> FindPars() const {
    std::vector<TWriPar> pars;
    TRuns runs(file_, file_.Word(18), file_.Word(96));
    // The text begins behind a header of 128 bytes. Paragraphs adjoin, and what no run covers
    // becomes a last one with the defaults. A run that was found ends behind the place, so the
    // loop moves on.
    for (size_t at = PageSize; at < textEnd_; at = pars.back().End) {
      const bool found = runs.MoveTo(at);
      pars.push_back({at, found ? std::min(runs.End, textEnd_) : textEnd_, found ? runs.Props : ""});
    }
    return pars;
  }

  // Some files say nothing about their page.
  void ReadPage() {
    const size_t section = file_.Word(22) * PageSize;
    // Equal page numbers mean that there is no section. The first byte counts those behind it: the
    // page number takes bytes 7 and 8, the measures below go up to byte 16.
    if (file_.Word(22) >= file_.Word(24) || file_.Byte(section) < 8) return;
    const int first = file_.Word(section + 7);
    if (first > 1 && first < INT16_MAX) builder_.Section().PageNumberStart = first;
    const int32_t height = file_.Word(section + 3), width = file_.Word(section + 5);
    const int32_t top = file_.Word(section + 9), textHeight = file_.Word(section + 11);
    const int32_t left = file_.Word(section + 13), textWidth = file_.Word(section + 15);
    // The file gives the size of the text area, not the right and bottom margins. With a width of
    // 12240, 1800 on the left and 8640 of text, 1800 remain on the right; this test keeps them
    // from turning negative.
    const bool fits = textWidth > 0 && textHeight > 0 && left + textWidth <= width && top + textHeight <= height;
    if (file_.Byte(section) < 16 || !fits) return;
    TPageSetup& page = builder_.Section().PageSetup;
    page.Width = width;
    page.Height = height;
    page.Landscape = width > height;
    page.Left = headLeft_ = left;
    page.Right = headRight_ = width - left - textWidth;
    page.Top = top;
    page.Bottom = height - top - textHeight;
  }

  // They stand in front of the text, each ended by a blank line.
  void ReadRunningHeads(const std::vector<TWriPar>& pars) {
    std::array<std::vector<TWriPar>, 2> heads;  // the header, the footer
    bool differs = false;                       // the first page
    for (const TWriPar& par : pars) {
      if (par.Flags() & TWriPar::RunningHead) heads[par.Flags() & TWriPar::Footer].push_back(par);
    }
    // Cuts off the blank lines at the end, at most two bytes each. If what is left doesn't begin
    // with the mark for the first page, that page must differ.
    for (std::vector<TWriPar>& head : heads) {
      while (!head.empty() && head.back().End - head.back().Start <= 2) head.pop_back();
      differs |= !head.empty() && !(head[0].Flags() & TWriPar::OnFirstPage);
    }
    // The first page then has slots of its own, so a header that it shows too is read twice, once
    // for each slot.
    if (differs) builder_.Section().PageSetup.TitlePage = 1;
    const auto read = [&](const std::vector<TWriPar>& head, THeaderSlot slot) {
      if (head.empty() || !builder_.BeginHeaderFooter(slot)) return;
      charRuns_ = CharRuns();
      for (const TWriPar& par : head) ReadPar(par);
      builder_.EndStory(openFormat_);
    };
    for (const bool footer : {false, true}) {
      const std::vector<TWriPar>& head = heads[footer];
      read(head, footer ? hsFooter : hsHeader);
      if (differs && !head.empty() && head[0].Flags() & TWriPar::OnFirstPage) {
        read(head, footer ? hsFirstFooter : hsFirstHeader);
      }
    }
  }

  void ReadPar(const TWriPar& par) {
    openFormat_ = ReadParFormat({par.Props});
    if (par.Flags() & TWriPar::RunningHead) {
      openFormat_.Set(ppLeftIndent, openFormat_[ppLeftIndent] - headLeft_);
      openFormat_.Set(ppRightIndent, openFormat_[ppRightIndent] - headRight_);
    }
    if (par.Flags() & TWriPar::Picture)
      ReadPicture(file_.Part(par.Start, par.End - par.Start));
    else
      ReadText(par.Start, par.End);
  }

  static TParFormat ReadParFormat(TBytes props) {
    TParFormat format = DefaultParFormat();
    if (props.Data.empty()) return format;
    format.Set(ppAlignment, props.Byte(1) & 3);
    format.Set(ppRightIndent, props.Short(4));
    format.Set(ppLeftIndent, props.Short(6));
    format.Set(ppFirstIndent, props.Short(8));
    const int32_t spacing = props.Short(10);
    if (spacing > 0) format.Set(ppLineSpacing, spacing);
    TTabTable tabs;
    for (size_t at = 22; at < 22 + 14 * 4 && props.Word(at) != 0; at += 4) {
      tabs.AddStop(props.Word(at), props.Byte(at + 2) & 7 ? tkDecimal : tkLeft);
    }
    tabs.SortStops();
    format.Set(ppTabs, TabManager->AddTable(tabs));
    return format;
  }

  void ReadCharFormat() {
    TCharFormat& format = builder_.Filler.Format = DefaultCharFormat();
    codePage_ = 1252;
    const TBytes props{charRuns_.Props};
    if (props.Data.empty()) return;
    // Three bits from byte 4 stand above six from byte 1. With 1 and 0x0D the font is 64 + 3 = 67,
    // and the low bits of 0x0D make it bold but not italic.
    const size_t font = (props.Byte(4) & 7u) << 6 | props.Byte(1) >> 2;
    if (font < fonts_.size()) {
      format[cpFont] = static_cast<int32_t>(fonts_[font].Face);
      codePage_ = fonts_[font].CodePage;
    }
    format[cpBold] = props.Byte(1) & 1;
    format[cpItalic] = props.Byte(1) >> 1 & 1;
    // A list too short for a size keeps the default one instead of the smallest.
    if (props.Data.size() > 2) format[cpSize] = std::clamp<int32_t>(props.Byte(2), 2, 255);
    format[cpUnderline] = props.Byte(3) & 1;
    const auto position = static_cast<int8_t>(props.Byte(5));
    format[cpVertPos] = position > 0 ? vpSuperscript : position < 0 ? vpSubscript : vpBaseline;
  }

  void ReadText(size_t from, size_t end) {
    constexpr char pageNumber = 1;
    constexpr std::string_view marks("\r\n\f\1", 4);
    while (from < end) {
      // Behind the last run the rest of the text has the defaults. A walker without pages whose
      // run ends with the text gives that, also for the paragraphs to come.
      if (!charRuns_.MoveTo(from)) charRuns_ = TRuns(file_, 0, 0), charRuns_.End = textEnd_;
      ReadCharFormat();
      const size_t runEnd = std::min(charRuns_.End, end);
      std::string_view run = file_.Part(from, runEnd - from);
      while (!run.empty()) {
        const size_t length = std::min(run.find_first_of(marks), run.size());
        builder_.Text(CodePageToWide(run.substr(0, length), codePage_));
        if (length == run.size()) break;
        if (run[length] == '\f') builder_.Break(scPageBreak, false);
        if (run[length] == '\r') builder_.EndPar(openFormat_);
        if (run[length] == pageNumber) builder_.AddField(u"PAGE", u"1");
        run.remove_prefix(length + 1);
      }
      from = runEnd;
    }
  }

  // --- Pictures

  void ReadPicture(std::string_view bytes) {
    constexpr uint16_t bitmap = 0xE3, object = 0xE4;
    const TBytes header{bytes};
    const uint16_t mode = header.Word(0);
    auto shape = std::make_unique<TShape>(context_.Doc);
    const bool known = mode == object   ? ReadObject(*shape, bytes.substr(std::min<size_t>(40, bytes.size())))
                       : mode == bitmap ? SetBitmap(*shape, header.Part(16, 14), header.Part(40, header.Long(32)))
                                        : SetMetafile(*shape, bytes, header.Part(40, header.Long(32)));
    if (!known) return context_.Lose(lkPictures);
    shape->Props.NaturalWidth = std::max<int32_t>(15, header.Word(10));
    shape->Props.NaturalHeight = std::max<int32_t>(15, header.Word(12));
    shape->Props.ScaleX = std::clamp(header.Word(36) / 10, 1, 1000);
    shape->Props.ScaleY = std::clamp(header.Word(38) / 10, 1, 1000);
    openFormat_.Set(ppLeftIndent, openFormat_[ppLeftIndent] + header.Word(8));
    builder_.AddShape(std::move(shape));
    // ReadText, which ends the other paragraphs, isn't called for a picture, so this does it.
    builder_.EndPar(openFormat_);
  }

  // The header begins with the mapping mode and the size.
  static bool SetMetafile(TShape& shape, std::string_view header, std::string_view data) {
    if (data.empty()) return false;
    TDocGraphic& graphic = *shape.Graphic;
    graphic.Kind = pkMetafile;
    graphic.IsWindowsMetafile = true;
    graphic.MappingMode = TBytes{header}.Word(0) & 15;
    graphic.SourceWidth = TBytes{header}.Word(2);
    graphic.SourceHeight = TBytes{header}.Word(4);
    graphic.StoreData(data);
    return true;
  }

  static bool SetBitmap(TShape& shape, std::string_view header, std::string_view rows) {
    const TBytes facts{header};
    const std::string png = DeviceBitmapToPng({.Width = facts.Word(2),
                                               .Height = facts.Word(4),
                                               .RowBytes = facts.Word(6),
                                               .Planes = facts.Byte(8),
                                               .Bits = facts.Byte(9)},
                                              rows);
    return !png.empty() && SetPicture(shape, png);
  }

  // What it looks like, which stands behind the object itself; a drawing of Paint is its own picture. Some objects are
  // nothing but a picture.
  bool ReadObject(TShape& shape, std::string_view bytes) {
    constexpr uint32_t linked = 1, embedded = 2;
    TObjectParts object(bytes);
    object.Number();  // of the version
    uint32_t kind = object.Number();
    std::string_view name = object.Part(), own;
    if (kind == linked || kind == embedded) {
      context_.Lose();  // what one could edit
      for (int place = 0; place < 2; place++) object.Part();
      own = object.Part();
      if (kind == linked) object.Number(), object.Number();
      object.Number();
      kind = object.Number();
      // No picture stands behind the object then, so its own data is tried as one.
      if (kind == 0) return SetPicture(shape, own);
      name = object.Part();
    }
    for (int side = 0; side < 2; side++) object.Number();
    const std::string_view data = object.Part();
    if (name.starts_with("METAFILEPICT"))
      return SetMetafile(shape, data, data.substr(std::min<size_t>(8, data.size())));
    if (name.starts_with("BITMAP")) return SetBitmap(shape, data, data.substr(std::min<size_t>(14, data.size())));
    return name.starts_with("DIB") && SetPicture(shape, DibToPng(data));
  }

  TLoadContext& context_;
  // The order of these members matters: the text's end is read through file_, and CharRuns() needs
  // both.
  TBytes file_;
  size_t textEnd_;
  TRuns charRuns_;
  std::vector<TWriFont> fonts_;
  TLoadBuilder builder_;
  TParFormat openFormat_ = DefaultParFormat();  // of the paragraph being read
  int32_t headLeft_ = 0, headRight_ = 0;        // the margins: headers and footers are indented from the paper's edges
  unsigned codePage_ = 1252;
};

}  // namespace

bool ReadWri(TLoadContext& context) {
  // Only tells that pages are missing; what is there is read all the same. 20 pages need 2560
  // bytes.
  context.CutShort = TBytes{context.Bytes}.Word(96) * PageSize > context.Bytes.size();
  if (!context.Doc.StateFlags[sfSkipContent]) TWriReader(context).Read();
  return true;
}
