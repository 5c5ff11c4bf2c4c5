// Puts small Word files together by hand, as other programs write them. Sprms are given as their bytes.
#pragma once

#include <map>
#include <string>
#include <vector>

#include "formats/interchange/doc/Sprms.h"
#include "formats/interchange/doc/Structures.h"
#include "foundation/streams/CompoundFile.h"

namespace worddoc {

inline std::string Sprm(unsigned code, const auto& value) {
  TSprmWriter sprms;
  sprms.Put(code, value);
  return sprms.Data;
}

inline std::string Plc(std::initializer_list<size_t> positions, std::string_view items = {}) {
  TByteWriter plc;
  for (const size_t position : positions) plc.Long(position);
  return plc.Add(items).Data;
}

class TWordFileBuilder {
 public:
  explicit TWordFileBuilder(bool old = false) : Ident(old ? Word6Ident : Word97Ident), old_(old) {}

  std::string Data;  // the data stream
  unsigned Flags = 0, Charset = 0;
  unsigned Ident;
  unsigned Language = 0;

  // A piece and a run, in the story named last; a paragraph when it ends with a mark.
  struct TLook {
    std::string Chars, Par;
    int Style = 0, Modifier = 0;
    bool Wide = false;
  };
  TWordFileBuilder& Text(std::u16string_view text) { return Text(text, {}); }
  TWordFileBuilder& Text(std::u16string_view text, const TLook& look) {
    pieces_.Add(length_).Word(0).Long(look.Wide ? main_.Size() : 2 * main_.Size() | NarrowPiece).Word(look.Modifier);
    for (const char16_t c : text) main_.Number(c, look.Wide ? 2 : 1);
    runs_.emplace_back(main_.Size(), look);
    length_ += text.size();
    lengths_[story_] += text.size();
    return *this;
  }
  TWordFileBuilder& Story(TWordStory story) {  // WordStoryCount: behind all stories
    story_ = story;
    return *this;
  }
  TWordFileBuilder& Block(TFibPlace place, std::string bytes) {
    blocks_[old_ ? place.OldOffset : place.Offset] = std::move(bytes);
    return *this;
  }
  // The sections with their ends and their sprms.
  TWordFileBuilder& Sections(std::vector<std::pair<size_t, std::string>> sections) {
    sections_ = std::move(sections);
    return *this;
  }
  TWordFileBuilder& Style(int sti, int base, std::u16string_view name, std::string_view par, std::string_view chars) {
    TByteWriter style;
    style.Word(sti).Word(1 | base << 4).Word(2).Long(0).Word(name.size()).Utf16(name).Word(0);
    style.Word(par.size() + 2).Word(0).Add(par).Align(2).Word(chars.size()).Add(chars).Align(2);
    styles_.Word(style.Size()).Add(style.Data);
    return Block(StyleSheet, TByteWriter().Word(4).Word(++styleCount_).Word(10).Add(styles_.Data).Data);
  }

  std::string Bytes() const { return TWordFileBuilder(*this).Finish(); }

 private:
  // A page for each run. An old file lists only its first one.
  std::string AddPages(bool ofPars) {
    TPlcWriter table;
    size_t from = FibSize;
    for (const auto& [end, look] : runs_) {
      main_.Align(PageSize);
      if (!old_ || table.Count() == 0) table.Add(from).Number(main_.Size() / PageSize, old_ ? 2 : 4);
      const std::string sprms = ofPars ? TByteWriter().Word(look.Style).Add(look.Par).Align(2).Data : look.Chars;
      main_.Long(std::exchange(from, end)).Long(end).Byte(16).Align(32).Zeros(ofPars && !old_);
      main_.Byte(ofPars ? sprms.size() / 2 : sprms.size()).Add(sprms).Align(PageSize).SetByte(main_.Size() - 1, 1);
    }
    return table.Finish(from);
  }

  std::string Finish() {
    main_.SetWord(0, Ident);
    main_.SetWord(fibVersion, old_ ? 101 : 193);
    main_.SetWord(fibLanguage, Language);
    main_.SetWord(fibFlags, Flags);
    main_.SetWord(fibCharset, Charset);
    main_.SetLong(fibTextStart, FibSize);
    main_.SetLong(fibTextEnd, main_.Size());
    for (const auto& [story, length] : lengths_) {
      if (story == WordStoryCount) continue;
      main_.SetLong(old_ ? StoryPlaces[story].Length.OldOffset : StoryPlaces[story].Length.Offset, length);
    }
    Block(CharPages, AddPages(false));
    Block(ParPages, AddPages(true));
    const std::string pieces = pieces_.Finish(length_);
    if (!old_)
      Block(PieceTable,
            TByteWriter().Byte(1).Word(4).Add(Sprm(sprmCHps, 36)).Byte(2).Long(pieces.size()).Add(pieces).Data);
    TPlcWriter sections;
    size_t start = 0;
    for (const auto& [end, sprms] : sections_) {
      sections.Add(std::exchange(start, end)).Word(0).Long(main_.Size()).Zeros(6);
      main_.Word(sprms.size()).Add(sprms);
    }
    Block(SectionTable, sections.Finish(start));
    TByteWriter own;
    TByteWriter& table = old_ ? main_ : own;
    for (const auto& [at, bytes] : blocks_) {
      main_.SetLong(at, table.Size());
      main_.SetLong(at + 4, bytes.size());
      table.Add(bytes);
    }
    return WriteCompoundFile({{u"WordDocument", main_.Data}, {u"0Table", own.Data}, {u"Data", Data}});
  }

  bool old_;
  TByteWriter main_{FibSize}, styles_;
  TPlcWriter pieces_;
  std::vector<std::pair<size_t, TLook>> runs_;
  std::vector<std::pair<size_t, std::string>> sections_;
  std::map<TWordStory, size_t> lengths_;
  std::map<size_t, std::string> blocks_;
  TWordStory story_ = wsMain;
  size_t length_ = 0, styleCount_ = 0;
};

}  // namespace worddoc
