// .wri files: text in one piece, and behind it pages of 128 bytes that say up to which place each format reaches.
// Offsets and sizes come from the file and are checked where they are used.
#include <algorithm>
#include <cstring>

#include "document/model/Pictures.h"
#include "formats/LoadContext.h"
#include "foundation/managers/Fonts.h"
#include "foundation/managers/Tabs.h"
#include "foundation/streams/Bytes.h"
#include "foundation/text/Encoding.h"
#include "foundation/text/Text.h"

namespace {

constexpr size_t PageSize = 128;
constexpr unsigned Latin1 = 28591;

// Walks over the runs of a kind of property pages.
class TRuns {
 public:
  TRuns(TBytes file, size_t page, size_t lastPage) : file_(file), page_(page * PageSize), last_(lastPage * PageSize) {}

  size_t End = 0;     // where the run ends
  std::string Props;  // what differs from the defaults; empty when nothing does

  // The run that covers a place in the text. False when there is none.
  bool MoveTo(size_t place) {
    while (End <= place) {
      if (page_ >= last_ || page_ + PageSize > file_.Data.size()) return false;
      if (run_ >= file_.Byte(page_ + PageSize - 1)) {
        page_ += PageSize;
        run_ = 0;
        continue;
      }
      const size_t at = page_ + 4 + run_++ * 6;
      End = file_.Long(at);
      const size_t offset = file_.Word(at + 4);
      Props.clear();
      if (offset == 0xFFFF || offset + 4 >= PageSize) continue;
      const size_t props = page_ + 4 + offset;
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

std::vector<TWriFont> ReadFonts(TBytes file) {
  constexpr std::pair<std::u16string_view, unsigned> suffixes[] = {
      {u" ce", 1250}, {u" cyr", 1251}, {u" greek", 1253}, {u" tur", 1254}, {u" baltic", 1257}};
  std::vector<TWriFont> fonts;
  size_t page = file.Word(28);
  if (page == 0 || page >= file.Word(96)) return fonts;
  for (size_t at = page * PageSize + 2; at < file.Data.size() && fonts.size() < 512;) {
    const size_t length = file.Word(at);
    if (length == 0) break;
    if (length == 0xFFFF) {
      at = ++page * PageSize;
      continue;
    }
    std::string_view name = file.Part(at + 3, std::min<size_t>(length, 33));
    name = name.substr(0, name.find('\0'));
    const std::u16string wide = CodePageToWide(name, 1252), lower = LowerCaseW(wide);
    unsigned codePage = 1252;
    for (const auto& [suffix, number] : suffixes) {
      if (lower.ends_with(suffix)) codePage = number;
    }
    const TRegFont* face = FontManager->GetRegFont(wide, 0, file.Byte(at + 2) & 0x73);
    fonts.push_back({face->Handle(), face->Symbol ? Latin1 : codePage});  // a symbol's letter is only a number
    at += length + 2;
  }
  return fonts;
}

class TWriReader {
 public:
  explicit TWriReader(TLoadContext& context)
      : context_(context),
        file_{context.Bytes},
        textEnd_(std::min<size_t>(file_.Long(14), context.Bytes.size())),
        charRuns_(file_, (textEnd_ + PageSize - 1) / PageSize, file_.Word(18)),
        parRuns_(file_, file_.Word(18), file_.Word(96)),
        fonts_(ReadFonts(file_)),
        filler_(context.Doc, context.Stories[stMainText]) {}

  void Read() {
    for (size_t at = PageSize; at < textEnd_;) {
      if (!parRuns_.MoveTo(at)) parRuns_ = TRuns(file_, 0, 0), parRuns_.End = textEnd_;
      const size_t end = std::min(parRuns_.End, textEnd_);
      const TBytes props{parRuns_.Props};
      const uint8_t flags = props.Byte(16);
      if (flags & 0x10) {
        ReadPicture(file_.Part(at, end - at));
      } else if (flags & 0x06) {
        context_.Doc.LostContent = true;  // a header or footer
      } else {
        ReadText(at, end, ReadParFormat(props));
      }
      at = end;
    }
    if (filler_.IsOpen()) filler_.Close(DefaultParFormat());
  }

 private:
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
    TCharFormat& format = filler_.Format = DefaultCharFormat();
    codePage_ = 1252;
    const TBytes props{charRuns_.Props};
    if (props.Data.empty()) return;
    const size_t font = (props.Byte(4) & 7u) << 6 | props.Byte(1) >> 2;
    if (font < fonts_.size()) {
      format[cpFont] = static_cast<int32_t>(fonts_[font].Face);
      codePage_ = fonts_[font].CodePage;
    }
    format[cpBold] = props.Byte(1) & 1;
    format[cpItalic] = props.Byte(1) >> 1 & 1;
    if (props.Data.size() > 2) format[cpSize] = std::clamp<int32_t>(props.Byte(2), 2, 255);
    format[cpUnderline] = props.Byte(3) & 1;
    const auto position = static_cast<int8_t>(props.Byte(5));
    format[cpVertPos] = position > 0 ? vpSuperscript : position < 0 ? vpSubscript : vpBaseline;
  }

  void ReadText(size_t from, size_t end, const TParFormat& format) {
    while (from < end) {
      if (!charRuns_.MoveTo(from)) charRuns_ = TRuns(file_, 0, 0), charRuns_.End = textEnd_;
      ReadCharFormat();
      const size_t runEnd = std::min(charRuns_.End, end);
      std::string_view run = file_.Part(from, runEnd - from);
      while (!run.empty()) {
        const size_t length = std::min(run.find_first_of("\r\n\f"), run.size());
        filler_.Text(CodePageToWide(run.substr(0, length), codePage_));
        if (length == run.size()) break;
        if (run[length] == '\f') filler_.Special(scPageBreak);
        if (run[length] == '\r') {
          filler_.Special(scParEnd);
          filler_.Close(format);
        }
        run.remove_prefix(length + 1);
      }
      from = runEnd;
    }
    if (filler_.IsOpen()) filler_.Par().Format = format;
  }

  void ReadPicture(std::string_view bytes) {
    const TBytes header{bytes};
    const uint16_t mode = header.Word(0);
    const std::string_view data = header.Part(40, header.Long(32));
    if (mode == 0xE3 || mode == 0xE4 || data.empty()) {  // bitmaps and objects
      context_.Doc.LostContent = true;
      return;
    }
    auto shape = std::make_unique<TShape>(context_.Doc);
    shape->Props.NaturalWidth = std::max<int32_t>(15, header.Word(10));
    shape->Props.NaturalHeight = std::max<int32_t>(15, header.Word(12));
    shape->Props.ScaleX = std::clamp(header.Word(36) / 10, 1, 1000);
    shape->Props.ScaleY = std::clamp(header.Word(38) / 10, 1, 1000);
    TDocGraphic& graphic = *shape->Graphic;
    graphic.Kind = pkMetafile;
    graphic.IsWindowsMetafile = true;
    graphic.MappingMode = mode & 15;
    graphic.SourceWidth = header.Word(2);
    graphic.SourceHeight = header.Word(4);
    graphic.StoreData(data);
    filler_.Tag(tkShape, context_.Doc.Shapes.Add(std::move(shape))->Handle());
    filler_.Special(scParEnd);
    filler_.Close(DefaultParFormat());
  }

  TLoadContext& context_;
  TBytes file_;
  size_t textEnd_;
  TRuns charRuns_, parRuns_;
  std::vector<TWriFont> fonts_;
  TParFiller filler_;
  unsigned codePage_ = 1252;
};

}  // namespace

bool ReadWri(TLoadContext& context) {
  if (!context.Doc.StateFlags[sfSkipContent]) TWriReader(context).Read();
  return true;
}
