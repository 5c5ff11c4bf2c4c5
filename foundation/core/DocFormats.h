// The formats that a document's file can have, and the facts about each. What reads and writes them stands in
// formats/FileFormats.h.
#pragma once

#include <cstdint>
#include <string_view>

#include "foundation/core/EnumTable.h"

enum TDocFormat : uint8_t { dfRTF, dfDOC, dfDOCX, dfODT, dfCOD, dfWRI, dfTXT, DocFormatCount };

struct TDocFormatFacts {
  TDocFormat Id;
  const char* ShortName;  // in the settings and in recovery copies
  const char* Name;       // for the user
  std::u16string_view Extension;
  const char* Filter;    // of the file dialogs
  size_t TemplateIndex;  // in TDefDocTemplates
  bool CanBeDefault;     // the format of new documents
  bool HasStyles;        // without them a document looks like the user's template for its format
  bool PlainText;        // characters only, in an encoding of the user's choice: neither looks nor properties
};

inline constexpr TDocFormatFacts DocFormats[] = {
    {dfRTF, "RTF", "Document RTF", u".rtf", "Document RTF (*.rtf)|*.rtf", 0, true, true, false},
    {dfDOC, "DOC", "Document MS Word DOC", u".doc", "Document MS Word DOC (*.doc)|*.doc", 1, true, true, false},
    {dfDOCX, "DOCX", "Document MS Word DOCX", u".docx", "Document MS Word DOCX (*.docx)|*.docx", 2, true, true, false},
    {dfODT, "ODT", "OpenDocument ODF", u".odt", "OpenDocument ODF (*.odt)|*.odt", 0, false, true, false},
    {dfCOD, "COD", "Document COD crypté", u".cod", "Document COD crypté (*.cod)|*.cod", 3, true, true, false},
    {dfWRI, "WRI", "Document MS Write", u".wri", "Document MS Write (*.wri)|*.wri", 0, false, false, false},
    {dfTXT, "TXT", "Texte pur", u".txt", "Texte pur (*.txt)|*.txt", 4, true, false, true},
};
static_assert(HasRowForEach(DocFormats, DocFormatCount));

constexpr bool IsPlainText(int format) { return format < DocFormatCount && DocFormats[format].PlainText; }

inline constexpr const char* DocumentFilter =
    "Tous les types de document|*.rtf;*.doc;*.docx;*.docm;*.dot;*.dotx;*.dotm;*.odt;*.ott;*.cod;*.wri;*.txt|Tous les "
    "fichiers (*.*)|*.*";

bool HasDocumentExtension(std::u16string_view fileName);  // one of these, in any case
// Any bytes can be read as plain text, also the ruins of something else: its name tells.
bool IsGarbled(TDocFormat read, std::u16string_view fileName);
