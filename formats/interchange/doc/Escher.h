// The records in which pictures and drawings are stored: a header of eight bytes, then data or further records.
#pragma once

#include <cstdint>
#include <list>

#include "document/model/Shapes.h"
#include "foundation/streams/ByteWriter.h"

namespace worddoc {

// clang-format off
enum TRecordType : uint16_t {
  rtDrawingGroup = 0xF000, rtPictureStore, rtDrawing, rtGroup, rtShape,  // these hold records
  rtDrawingGroupData = 0xF006, rtStoredPicture, rtDrawingData, rtGroupData, rtShapeData, rtProperties,
  rtPlaceInGroup = 0xF00F, rtClientAnchor, rtClientData,
  rtEmf = 0xF01A, rtWmf, rtMacPicture, rtJpeg, rtPng, rtDib, rtCmykJpeg = 0xF02A,
  rtMoreProperties = 0xF121, rtThirdProperties,
};
// clang-format on
constexpr size_t RecordHeaderSize = 8, StoredPictureSize = 36, PictureIdSize = 16, PictureHeaderSize = 68,
                 AnchorSize = 26, OldAnchorSize = 6;
constexpr int32_t Rectangle = 1, PictureFrame = 75;  // types of shapes

// Properties beside those of TShapeProp. Some are sets of bits; the upper half says which of the lower half are given.
enum {
  spRotation = 4,
  spLockBits = 127,
  spTextBox = 128,
  spCropFirst = 256,
  spCropLast = 259,
  spFileName = 261,  // of a picture
  spContrast = 264,
  spBrightness = 265,
  spFillBits = 447,
  spLineBits = 511,
  spDescription = 897,
  spGroupBits = 959
};
constexpr uint32_t AspectLocked = 0x80, BehindText = 0x20, IsRule = 0x800, RuleBits = 0x3800, InCell = 0x8000;
constexpr uint32_t FlippedAcross = 0x40, FlippedDown = 0x80;  // beside a shape's number
constexpr int NamesPicture = 0x4000, HasData = 0x8000;        // in the number of a property

class TEscherRecord {
 public:
  static constexpr int Container = 15;  // as its version
  TEscherRecord(TRecordType type, int version, size_t instance = 0)
      : type_(type), version_(version), instance_(instance) {}

  TByteWriter Data;
  TEscherRecord& AddChild(TRecordType type, int version, size_t instance = 0) {
    return children_.emplace_back(type, version, instance);
  }
  void AddProperty(int id, int64_t value) {
    Data.Word(id).Long(value);
    instance_++;
  }
  size_t GetSize() const {
    size_t size = RecordHeaderSize + Data.Size();
    for (const TEscherRecord& child : children_) size += child.GetSize();
    return size;
  }
  void WriteTo(TByteWriter& out) const {
    out.Word(version_ | instance_ << 4).Word(type_).Long(GetSize() - RecordHeaderSize).Add(Data.Data);
    for (const TEscherRecord& child : children_) child.WriteTo(out);
  }

 private:
  TRecordType type_;
  size_t version_, instance_;
  std::list<TEscherRecord> children_;
};

}  // namespace worddoc
