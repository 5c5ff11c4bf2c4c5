// What a document can be exported as: files for other programs, which this one doesn't open again. A row each, in
// Exports.cpp.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

class TDoc;

enum TExportFormat : uint8_t { exWebPage, exEbook, ExportCount };

struct TExport {
  TExportFormat Id;
  const char* ShortName;  // in the settings
  const char* Name;       // for the user
  std::u16string_view Extension, SecondExtension;
  bool IsText;         // who edits the source of such a file as plain text saves it under its ending
  const char* Filter;  // of the file dialogs
  // Writes with what the dialog would propose; raises an exception when it fails.
  void (*Write)(TDoc& doc, const std::u16string& file);
  std::string_view Advice;  // to somebody who saves a document with such an ending
};

extern const TExport Exports[ExportCount];
