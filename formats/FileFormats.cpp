/*
 * Finds the functions that recognise, read and write a format, by its number or by the bytes of a
 * file. One constant table ties them together: detection walks it from the top and takes the first
 * row whose test accepts the bytes, while lookups by number hand out a copy of the row. Which
 * formats can be saved follows from the same table: those whose row has a writer.
 */
#include "formats/FileFormats.h"

#include <algorithm>
#include <vector>

#include "formats/LoadContext.h"
#include "formats/files/Detection.h"
#include "formats/interchange/doc/Doc.h"
#include "formats/interchange/docx/Docx.h"
#include "formats/interchange/html/ClipboardPage.h"
#include "formats/interchange/odt/Odt.h"
#include "formats/native/rtf/RtfWriter.h"
#include "formats/native/text/TextWriter.h"
#include "foundation/core/DocFormats.h"

namespace {

struct TFormatCode {
  int Id;
  bool (*Recognises)(std::string_view bytes);
  TReader Read;
  TWriter Write;
};

// The order is that in which a file is tried.
constexpr TFormatCode Formats[] = {
    {dfRTF, IsRtf, ReadRtf, WriteRtf},

    {dfDOCX, docx::Recognises, docx::Read, docx::Write},

    {dfCOD, IsEncrypted, ReadRtf, WriteEncryptedRtf},  // deciphered before it is read

    {dfDOC, worddoc::Recognises, worddoc::Read, worddoc::Write},

    {dfODT, odt::Recognises, odt::Read, nullptr},

    {dfWRI, IsWri, ReadWri, nullptr},

    {dfTXT, [](std::string_view) { return true; }, ReadText, WriteText},

    {ClipboardHtml, nullptr, html::ReadClipboardHtml, nullptr},  // never that of a file
};

// An unknown number gives a row of null pointers, so ReaderOf and WriterOf answer null for it.
TFormatCode CodeOf(int format) {
  const auto row = std::ranges::find(Formats, format, &TFormatCode::Id);
  return row != std::end(Formats) ? *row : TFormatCode{};
}

}  // namespace

// A row without a test, and a number without a row, match any bytes.
bool HasFormat(std::string_view bytes, int format) {
  const TFormatCode code = CodeOf(format);
  return !code.Recognises || code.Recognises(bytes);
}

// The result is used without a check for the end, because the row of plain text accepts
// everything. Stricter tests must therefore stand in front of that row; one behind it would never
// be asked.
int DetectFormat(std::string_view bytes) {
  return std::ranges::find_if(Formats,
                              [&](const TFormatCode& code) { return code.Recognises && code.Recognises(bytes); })
      ->Id;
}

TReader ReaderOf(int format) { return CodeOf(format).Read; }
TWriter WriterOf(int format) { return CodeOf(format).Write; }

bool IsReadable(const TDocFiles& doc, std::u16string_view fileName) {
  if (!IsGarbled(doc.Format, fileName)) return true;
  const char16_t start = doc.Pars[0]->GetChar(0);
  const bool empty = start == 0 || (start == scParEnd && doc.GetStoryEnd(stMainText) == 0);
  return FormatByName(fileName) == dfDOC && !doc.LostContent && !empty && start != u'<' && start != u'{';
}

int FormatOfCopy(const TDocFiles& doc) { return doc.Format == dfCOD ? dfCOD : dfRTF; }

std::span<const TDocFormat> SavableFormats() {
  // Built at the first call and left unchanged, so the span stays valid.
  static const std::vector<TDocFormat> savable = [] {
    std::vector<TDocFormat> formats;
    for (const TDocFormatFacts& format : DocFormats) {
      if (IsSavableFormat(format.Id)) formats.push_back(format.Id);
    }
    return formats;
  }();
  return savable;
}
