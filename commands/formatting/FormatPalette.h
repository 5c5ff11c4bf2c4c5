// The format palette: looks that the user keeps at hand, for all documents. The gallery of the format painter, a page
// of the control board and their own keys apply them. Unlike a style, a template leaves no tie with the text.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "commands/keys/HotKeys.h"
#include "foundation/managers/Formats.h"

class TCanvas;
class TDoc;

struct TFormatTemplate {
  std::u16string Name;
  TCharFormat CharFormat;  // what is unset stays as the text has it
  TParFormat ParFormat;
  TKeyWord Key = 0;
  bool operator==(const TFormatTemplate&) const = default;

  void Apply(TDoc& doc) const;  // to the selection, which stays
  void LoadPainter() const;     // and takes it in hand
  void Use(TDoc& doc) const;    // the one or the other: to apply it takes a selection, and no painter in hand
  bool IsInPainter() const;
  std::string Describe() const;
  void Draw(TCanvas& canvas, const RECT& rect) const;  // its name as it looks, on paper
};

class TFormatPalette {
 public:
  std::vector<TFormatTemplate> Templates;

  void AddTemplate(TCharFormat charFormat, const TParFormat& parFormat = {});  // named after its font and size
  void RestoreDefaults();
  bool IsDefault() const;
  const TFormatTemplate* FindKey(TKeyWord key) const;

  std::string Write() const;
  void Read(std::string_view rtf);  // the default palette when that is damaged
};

TFormatPalette& GetFormatPalette();  // read from the settings when it is first needed
void KeepFormatPalette();            // at the start: it is written with them
