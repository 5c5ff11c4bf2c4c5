// The formats that a document's file can have, and the facts about each. What reads and writes them stands in
// formats/FileFormats.h.
#pragma once

#include <cstdint>
#include <span>
#include <string>
#include <string_view>

#include "foundation/core/EnumTable.h"

enum TDocFormat : uint8_t { dfRTF, dfDOC, dfDOCX, dfODT, dfCOD, dfWRI, dfTXT, DocFormatCount };

// What a file of a format may be called, and its type for desktops and mail programs.
struct TFileEnding {
  std::u16string_view Extension;
  std::string_view MimeType;
};

inline constexpr TFileEnding RtfEndings[] = {{u".rtf", "application/rtf"}},
                             DocEndings[] = {{u".doc", "application/msword"}, {u".dot", "application/msword-template"}},
                             DocxEndings[] =
                                 {{u".docx", "application/vnd.openxmlformats-officedocument.wordprocessingml.document"},
                                  {u".docm", "application/vnd.ms-word.document.macroEnabled.12"},
                                  {u".dotx", "application/vnd.openxmlformats-officedocument.wordprocessingml.template"},
                                  {u".dotm", "application/vnd.ms-word.template.macroEnabled.12"}},
                             OdtEndings[] = {{u".odt", "application/vnd.oasis.opendocument.text"},
                                             {u".ott", "application/vnd.oasis.opendocument.text-template"}},
                             CodEndings[] = {{u".cod", "application/x-veltrano-encrypted"}},
                             WriEndings[] = {{u".wri", "application/x-mswrite"}},
                             TxtEndings[] = {{u".txt", "text/plain"}};

struct TDocFormatFacts {
  TDocFormat Id;
  const char* ShortName;                 // in the settings and in recovery copies
  const char* Name;                      // for the user
  std::span<const TFileEnding> Endings;  // the first is that of new files
  size_t TemplateIndex;                  // in TDefDocTemplates
  bool CanBeDefault;                     // the format of new documents
  bool HasStyles;                        // without them a document looks like the user's template for its format
  bool PlainText;  // characters only, in an encoding of the user's choice: neither looks nor properties

  constexpr std::u16string_view Extension() const { return Endings[0].Extension; }
};

inline constexpr TDocFormatFacts DocFormats[] = {
    {dfRTF, "RTF", "Document RTF", RtfEndings, 0, true, true, false},
    {dfDOC, "DOC", "Document MS Word DOC", DocEndings, 1, true, true, false},
    {dfDOCX, "DOCX", "Document MS Word DOCX", DocxEndings, 2, true, true, false},
    {dfODT, "ODT", "OpenDocument ODF", OdtEndings, 0, false, true, false},
    {dfCOD, "COD", "Document COD crypté", CodEndings, 3, true, true, false},
    {dfWRI, "WRI", "Document MS Write", WriEndings, 0, false, false, false},
    {dfTXT, "TXT", "Texte pur", TxtEndings, 4, true, false, true},
};
static_assert(HasRowForEach(DocFormats, DocFormatCount));

constexpr bool IsPlainText(int format) { return format < DocFormatCount && DocFormats[format].PlainText; }

// The format that a file should have by its name, in any case; DocFormatCount when it says nothing.
TDocFormat FormatByName(std::u16string_view fileName);
inline bool IsDocumentExtension(std::u16string_view fileName) { return FormatByName(fileName) != DocFormatCount; }
// Any bytes can be read as plain text, also the ruins of something else: its name tells.
bool IsGarbled(TDocFormat read, std::u16string_view fileName);

// For file dialogs.
std::string DocumentMasks();   // "*.rtf;*.doc;…"
std::string DocumentFilter();  // all documents, and all files
std::string FilterOf(TDocFormat format);
