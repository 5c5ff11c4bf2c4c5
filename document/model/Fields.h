// Everything that brackets text in a document: fields, bookmarks, notes and their references, headers and footers,
// protected ranges, anchors of floating shapes, drop caps. The paragraphs hold a begin and an end tag with the field's
// handle; where these stand is worked out when somebody asks (TDocModel::UpdateFieldIndex).
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

#include "document/model/Objects.h"
#include "document/model/Positions.h"
#include "foundation/containers/Handles.h"
#include "foundation/core/System.h"

class TDocModel;
class TSection;
class TShape;

enum TFieldKind : uint8_t {
  fkField,         // a typed field; its range is the result
  fkBookmark,      // Code is its name
  fkNote,          // the body of a footnote or endnote
  fkNoteRef,       // its reference in the text
  fkNoteMark,      // the number at the start of the body
  fkHeaderFooter,  // one header or footer
  fkProtected,
  fkShapeAnchor,  // an empty range
  fkDropCap,      // the first characters of a paragraph
};

enum TFieldFlag : uint8_t {
  ffAutoNumber = 1,  // of a note reference
  ffHidden = 2,      // of a bookmark: neither listed nor saved
  ffLocked = 4,      // the field keeps its result
  ffFastPlace = 8,   // a hidden bookmark of the fast navigation
};

struct TDropCap {
  uint8_t Position = 0;  // dropped into the text, or in the margin
  uint8_t Lines = 0;
  int16_t Distance = 0;        // from the text, twips
  int32_t VerticalOffset = 0;  // twips
};

class TField : public THandled<TField>, public TDocObject {
 public:
  explicit TField(TFieldKind kind, uint8_t type = 0, std::u16string_view code = {})
      : Kind(kind), Type(type), Code(code) {}
  ~TField();
  TField(const TField&) = delete;
  TField& operator=(const TField&) = delete;

  TFieldKind Kind;
  uint8_t Type;          // TFieldType (FieldTypes.h)
  bool Endnote = false;  // of an fkNote
  uint8_t Flags = 0;     // TFieldFlag

  // Valid after UpdateFieldIndex, and in what a question gave, also for Related; else ask TDocModel::GetFieldRange.
  TDocPos Start, End;
  TStoryPar StartPar, EndPar;          // always valid
  TField* EnclosingAtStart = nullptr;  // the innermost field still open where this one begins

  std::u16string Code;  // keyword, arguments and switches; or a bookmark's name

  TShape* Shape = nullptr;    // of an fkShapeAnchor
  TDropCap DropCap;           // of an fkDropCap
  TField* Related = nullptr;  // a note's body and its reference name each other: set with Relate
  int32_t Counter = 0;        // the number last given to a note reference
  std::u16string MarkText;    // what a note's reference and mark show

  int32_t FileNumber = -1;  // of the reader or writer

  bool IsField(int type) const { return Kind == fkField && Type == type; }
  bool IsNotePart() const { return Kind == fkNote || Kind == fkNoteRef || Kind == fkNoteMark; }
  void Relate(TField* other);

  // The keyword of the type; that of the code when the type has none.
  std::string GetTypeName() const;
  // Whether a PAGEREF or NOTEREF is also a link.
  bool HasHyperlinkSwitch() const;

  // Results, shaped by the switches of the code.
  std::u16string ApplyCaseSwitch(std::u16string_view text) const;
  std::u16string NumberResult(int number, int defaultFormat) const;  // TPageNumberFormat
  std::u16string DateResult(int language, TDateTime date) const;
  // Numbers a note reference in the style of its section; true when the mark changed.
  bool SetNoteNumber(const TSection& section, int number);

  // The note reference that a NOTEREF field points to; null when there is none.
  TField* GetReferencedNote(TDocModel& doc) const;
};
