// Writes a document, or a part of it, as RTF. Reading it again gives the same document.
#pragma once

#include <map>
#include <string>
#include <vector>

#include "formats/DocFiles.h"
#include "formats/native/RtfOutput.h"

class TRtfWriter {
 public:
  explicit TRtfWriter(TDocFiles& doc, int flags = 0) : doc_(doc), flags_(flags) {}
  std::string WriteDocument();
  std::string WriteFragments(const TCompoundFragment& fragments);  // what a copy takes

 private:
  // --- What stands in front of the text (RtfWriter.cpp)
  void GatherUsed();
  void WriteHeader();
  void WriteStyles();
  void WriteLists();
  void WriteListLevel(const TListLevel& level);
  void WriteInfo();
  void WriteDate(TRtfWord word, TDateTime date);
  void WriteSettings();
  int ColorIndex(TDocColor color);

  // --- Formats
  void WriteCharProp(TCharProp prop, int32_t value);
  void WriteCharProps(const TCharFormat& format);  // those that are set
  void WriteParFormat(const TParFormat& format, const TParFormat& reference, bool inStyle = false);
  bool HasImpliedOutline(const TParFormat& format) const;  // that of its heading style, which nobody writes
  void WriteBorder(TRtfWord side, const TBorder& border, bool withSpace);

  // --- The text (RtfWriterBody.cpp)
  void WriteSection(const TSection& section, bool first);
  void WriteNoteOptions(const TSection& section);
  void WriteStory(const TField& field);  // a header or footer
  void WriteRange(const TFragment& range);
  void WritePar(int par, int32_t from, int32_t to);
  void WriteRowDefinition(int par);
  void WriteFieldBegin(TField& field, int par, int32_t offset);
  void WriteFieldEnd(TField& field, const TParFormat& parFormat);
  void WriteNote(const TField& reference);
  void ResetFormats();
  void TakeCharFormat(const TCharFormat& format);  // what differs is written
  void TakeParFormat(const TParFormat& format);

  // --- Pictures and shapes (RtfWriterShapes.cpp)
  void WritePicture(TShape& shape);
  void WriteShape(TShape& shape);

  TDocFiles& doc_;
  int flags_;
  TRtfOutput out_;
  std::map<int32_t, int> fonts_;  // by handle: the number in the font table
  std::vector<TDocColor> colors_{AutoColor};
  std::map<int32_t, int> colorIndex_;
  std::map<const TAutoList*, int> lists_;  // numbers from 1
  TCharFormat char_;                       // as the reader has it at this place
  TParFormat par_;
  const TSection* firstSection_ = nullptr;
  struct TOpenField {
    const TField* Field;
    TCharFormat Char;  // what comes back when the group closes
    TParFormat Par;
  };
  std::vector<TOpenField> open_;
  const TField* pendingNote_ = nullptr;
  bool inSymbol_ = false;
};

// The formats that "\pard" stands for.
TParFormat RtfDefaultParFormat();
