// What dialogs hand to the actions on sections, notes and drop caps.
#pragma once

#include <cstdint>
#include <string>

#include "document/model/Sections.h"

// With this as the EqualWidth of a request, equal columns stay equal, and all others become unequal ones.
constexpr int32_t KeepEqualColumns = -1;

constexpr int32_t TNoteOptions::*NoteOptionFields[] = {&TNoteOptions::Position, &TNoteOptions::NumberStyle,
                                                       &TNoteOptions::StartAt, &TNoteOptions::Restart};
struct TNoteFormats {
  TNoteOptions FootnoteOptions, EndnoteOptions;  // what is unset stays as each section has it
  TCharFormat FootnoteRefFormat, EndnoteRefFormat;
  bool FormatsAllMarks = false;  // also when these stay: some marks may look otherwise
  bool operator==(const TNoteFormats&) const = default;
};

// What is unset stays as each section has it.
struct TPageNumbering {
  int32_t Format = 0;  // TPageNumberFormat
  int32_t Start = -1;  // -1 counts on
};

enum TPageNumberAlignment : int32_t { pgLeft, pgCenter, pgRight, pgInside, pgOutside };
struct TPageNumberPlace {
  bool InFooter = true;
  TPageNumberAlignment Alignment = pgCenter;
  bool OnFirstPage = true;
};

enum TDropCapPosition : int32_t { dpNone, dpDropped, dpInMargin };
// What is unset or empty stays as an existing drop cap has it.
struct TDropCapRequest {
  int32_t Position = Unset;
  int32_t Lines = Unset;
  int32_t Distance = Unset;  // from the text, twips
  std::u16string Font;
  bool operator==(const TDropCapRequest&) const = default;
};
