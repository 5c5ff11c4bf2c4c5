#include "editing/text/FontChoice.h"

#include "document/model/DocModel.h"
#include "foundation/managers/Fonts.h"
#include "platform/Accents.h"
#include "platform/InstalledFonts.h"

namespace {

constexpr char32_t SymbolPage = 0xF000;
constexpr int ParsToSearch = 1000;  // for the fonts that a document uses

bool IsInSymbolPage(char32_t code) { return (code & ~0xFFu) == SymbolPage; }
// Latin, Greek and Cyrillic letters, phonetic signs, punctuation, currencies.
bool IsInMostTextFaces(char32_t code) { return code < 0x530 || (code >= 0x1D00 && code < 0x2150); }
const TRegFont* FaceOf(int32_t font) { return TRegFont::FromHandle(static_cast<uint32_t>(font)); }
bool IsTextFace(const TRegFont* face) { return face && !face->Symbol; }

}  // namespace

char16_t TFontChoice::PlainCode(char16_t code) const {
  const TRegFont* face = FaceOf(current_);
  return face && face->Symbol && IsInSymbolPage(code) ? static_cast<char16_t>(code - SymbolPage) : code;
}

bool TFontChoice::Has(int32_t font, char32_t character) {
  const TRegFont* face = FaceOf(font);
  if (!face) return false;
  if (face->Symbol) {  // its letters are pictures: no substitute for them
    if (IsInSymbolPage(character)) return character >= SymbolPage + 32;
    if (character < 256 || !face->Available) return character < 256 && font == wanted_;
  }
  const auto [entry, isNew] = known_.try_emplace({font, character});
  if (isNew) entry->second = face->HasCodePoint(character);
  return entry->second;
}

// What the face that is asked for may have wherever it is installed stays in it, even if what stands in for it here
// lacks it. Drawing finds another face then. Of a face that counts as installed, it is known what it has.
bool TFontChoice::StaysInWanted(char32_t character) {
  const TRegFont* face = FaceOf(wanted_);
  if (!face || Has(wanted_, character)) return true;
  return !face->Symbol && (!face->Available || (IsInMostTextFaces(character) && !IsFaceInstalled(face->Name)));
}

int32_t TFontChoice::Choose(char32_t character) {
  if (IsAccent(character)) return current_;  // it stands on the letter before
  if (StaysInWanted(character)) return current_ = wanted_;
  return Has(current_, character) ? current_ : current_ = FindSubstitute(character);
}

// The font is one that the document uses already, else a favourite, a common one, any; never one of symbols, which on
// another machine may have other signs.
int32_t TFontChoice::FindSubstitute(char32_t character) {
  for (int index = doc_.Pars.Count() - 1; index >= std::max(0, doc_.Pars.Count() - ParsToSearch); index--) {
    for (const TContentItem& item : doc_.Pars[index]->Content) {
      const auto font = static_cast<int32_t>(item.Value);
      if (item.IsTag(cpFont) && IsTextFace(FaceOf(font)) && Has(font, character)) return font;
    }
  }
  std::vector<TRegFont*> faces = FontManager->GetFontList(true);
  for (const char16_t* name : {u"Arial", u"Times New Roman", u"Verdana", u"Tahoma", u"Microsoft Sans Serif", u"Georgia",
                               u"Cambria", u"Calibri", u"Arial Unicode MS"}) {
    faces.push_back(FontManager->FindRegFont(name));
  }
  for (TRegFont* face : FontManager->GetFontList()) faces.push_back(face);
  for (const TRegFont* face : faces) {
    if (IsTextFace(face) && face->Available && Has(face->Handle(), character)) return face->Handle();
  }
  return current_;
}
