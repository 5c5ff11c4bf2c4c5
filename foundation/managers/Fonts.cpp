/*
 * Registers faces by name and keeps a cache of the fonts made from them. A format's cpFont leads
 * through FontOf to a face, and SelectFont makes of it a TSharedFont, which measures characters
 * and reads kerning pairs when first asked. Measuring goes through one shared device context, into
 * which TMeasuring puts a font for a moment. Registered faces are marked missing but not removed,
 * so pointers to them outlive a Refresh; fonts from SelectFont do not.
 */
#include "foundation/managers/Fonts.h"

#include <algorithm>
#include <bit>

#include "foundation/core/Host.h"
#include "foundation/core/OptionalMessages.h"
#include "foundation/managers/FontScripts.h"
#include "foundation/settings/GeneralOptions.h"
#include "foundation/text/Encoding.h"
#include "foundation/text/Text.h"
#include "platform/Files.h"

std::unique_ptr<TFontManager> FontManager;

namespace {

// One context for all measuring. It never draws.
HDC MeasuringDC() {
  static const HDC dc = CreateCompatibleDC(nullptr);
  return dc;
}

// Selects a font for the length of one question.
class TMeasuring {
 public:
  // As a temporary in a call it lives to the end of that statement, so the font is out of the
  // context again before DeleteObject, which cannot delete a selected one.
  explicit TMeasuring(HFONT font) : old_(SelectObject(MeasuringDC(), font)) {}
  ~TMeasuring() { SelectObject(MeasuringDC(), old_); }
  TMeasuring(const TMeasuring&) = delete;
  operator HDC() const { return MeasuringDC(); }

 private:
  HGDIOBJ old_;
};

LOGFONTW DescribeFont(const TRegFont& face, int32_t height) {
  LOGFONTW font;
  font.lfHeight = -std::abs(height);
  font.lfWeight = FW_NORMAL;
  // The name alone says what stands in for a missing face: what documents say of it differs, and is often a guess.
  if (face.Available) font.lfPitchAndFamily = static_cast<BYTE>(face.PitchFamily);
  face.Name.copy(font.lfFaceName, LF_FACESIZE - 1);
  return font;
}

std::u16string FaceKey(std::u16string_view name) {
  std::u16string key(name);
  for (char16_t& c : key)
    c = c < 0x80 ? static_cast<char16_t>(LowCaseAsciiChar(static_cast<char>(c))) : LowerCaseCharW(c);
  return key;
}

}  // namespace

bool TRegFont::HasCodePoint(char32_t code) const {
  const LOGFONTW description = DescribeFont(*this, 16);
  const HFONT font = CreateFontIndirectW(&description);
  char16_t text[2] = {static_cast<char16_t>(code), 0};
  const int length = code < 0x10000 ? 1 : 2;
  if (length == 2) {
    // Splits the code into surrogates. 0xD7C0 is 0xD800 less 0x10000 >> 10, so 0x1F600 gives
    // 0xD83D and 0xDE00.
    text[0] = static_cast<char16_t>(0xD7C0 + (code >> 10));
    text[1] = static_cast<char16_t>(0xDC00 + (code & 0x3FF));
  }
  // Preset to the mark for a missing glyph, so that a failing call also answers no.
  WORD glyphs[2] = {0xFFFF, 0xFFFF};
  GetGlyphIndicesW(TMeasuring(font), text, length, glyphs, GGI_MARK_NONEXISTING_GLYPHS);
  DeleteObject(font);
  return glyphs[0] != 0xFFFF;
}

// --- Fonts in use

TSharedFont::TSharedFont(const TRegFont& face, int32_t height, int32_t scale, bool bold, bool italic,
                         TTextRendering rendering) {
  LOGFONTW font = DescribeFont(face, height);
  font.lfWeight = bold ? FW_BOLD : FW_NORMAL;
  font.lfItalic = italic;
  font.lfQuality = rendering == trDefault       ? DEFAULT_QUALITY
                   : rendering == trNotSmoothed ? NONANTIALIASED_QUALITY
                                                : CLEARTYPE_QUALITY;
  Handle = CreateFontIndirectW(&font);
  GetTextMetricsW(TMeasuring(Handle), &Metrics);
  // lfWidth wants an average width, known once the unscaled font has been made: 8 at a scale of
  // 150 gives 12. At least 1, since 0 would mean the natural width.
  if (scale != 100) {
    font.lfWidth = std::max(1, MulDiv(Metrics.tmAveCharWidth, scale, 100));
    DeleteObject(Handle);
    Handle = CreateFontIndirectW(&font);
  }
  OUTLINETEXTMETRICW outline;
  if (GetOutlineTextMetricsW(TMeasuring(Handle), sizeof outline, &outline) != 0) {
    Metrics = outline.otmTextMetrics;
    // The line gap goes half above and half below, with the odd pixel below; otmMacDescent is
    // negative. Ascent 15, descent -4 and gap 3 give 16 and 6, together 22.
    const int gap = static_cast<int>(outline.otmMacLineGap);
    Ascent = outline.otmMacAscent + gap / 2;
    Descent = gap - gap / 2 - outline.otmMacDescent;
  } else {
    Ascent = Metrics.tmAscent;
    Descent = Metrics.tmDescent;
  }
  Height = Ascent + Descent;
  ExtraAscent = Ascent - Metrics.tmAscent;
}

TSharedFont::~TSharedFont() { DeleteObject(Handle); }

int32_t TSharedFont::MeasureChar(char32_t code) {
  if (code >= 0x10000) {
    if (const auto known = farWidths_.find(code); known != farWidths_.end()) return known->second;
  }
  // Typographic spaces follow the em, whatever the font says.
  const int32_t em = Metrics.tmHeight - Metrics.tmInternalLeading;
  int32_t width = 0;
  // En space, em space and a quarter of an em: 8, 16 and 4 for an em of 16.
  if (code == 0x2002) {
    width = em / 2;
  } else if (code == 0x2003) {
    width = em;
  } else if (code == 0x2005) {
    width = em / 4;
  } else if (ABC abc; GetCharABCWidthsW(TMeasuring(Handle), code, code, &abc)) {
    // The side bearings may be negative; the sum is the advance. If the call fails, the width
    // stays 0 and is stored like any other.
    width = abc.abcA + static_cast<int32_t>(abc.abcB) + abc.abcC;
  }
  if (code >= 0x10000) return farWidths_[code] = width;
  auto& page = pages_[code >> 8];
  // Unset marks widths not yet measured, as 0 is a real one. 0x20AC lies in page 0x20 at place
  // 0xAC.
  if (!page) {
    page.reset(new int32_t[256]);
    std::fill_n(page.get(), 256, Unset);
  }
  return page[code & 0xFF] = width;
}

void TSharedFont::ReadKerning() {
  const TMeasuring dc(Handle);
  std::vector<KERNINGPAIR> pairs(GetKerningPairsW(dc, 0, nullptr));
  pairs.resize(std::min<size_t>(pairs.size(), GetKerningPairsW(dc, static_cast<DWORD>(pairs.size()), pairs.data())));
  // A power of two above twice the pairs, so that slots can be masked and a search meets a free
  // place: 100 pairs get 256. Without pairs there is still one free entry, because GetKerning
  // takes an empty table for one not read yet.
  kerning_.resize(std::bit_ceil(pairs.size() * 2 + 1));
  for (const KERNINGPAIR& pair : pairs) {
    const uint32_t key = uint32_t{pair.wFirst} << 16 | pair.wSecond;
    // GetKerning probes in the same way, so both must change together. A pair listed twice keeps
    // its last amount.
    size_t slot = KerningSlot(key);
    while (kerning_[slot].Key != 0 && kerning_[slot].Key != key) slot = (slot + 1) & (kerning_.size() - 1);
    kerning_[slot] = {key, pair.iKernAmount};
  }
}

// --- Faces

TFontManager::TFontManager() {
  EnumFonts();
  TextFont = GetRegFont(u"Times New Roman");
  LabelFont = GetRegFont(u"Arial");
  SymbolFont = GetRegFont(u"Wingdings", SYMBOL_CHARSET);
  // Whatever the first document that names them says.
  for (const std::u16string_view name :
       {u"Symbol", u"Webdings", u"Wingdings 2", u"Wingdings 3", u"Monotype Sorts", u"MT Extra"}) {
    GetRegFont(name, SYMBOL_CHARSET);
  }
  SetDefaultFonts(TextFont->Handle(), LabelFont->Handle());
}

TFontManager::~TFontManager() {
  FreeFonts();
  for (const std::u16string& file : addedFiles_) RemoveFontResourceW(file.c_str());
}

void TFontManager::EnumFonts() {
  const auto add = [](const LOGFONTW* font, const TEXTMETRICW*, DWORD type, LPARAM manager) {
    const std::u16string_view name = font->lfFaceName;
    if (type == RASTER_FONTTYPE || font->lfCharSet == OEM_CHARSET || name.empty() || name[0] == u'@') return 1;
    TRegFont* face = reinterpret_cast<TFontManager*>(manager)->GetRegFont(name, font->lfCharSet);
    // A face is reported once for every charset it has, and the first report counts. One that a
    // document had registered as missing gets the system's values here.
    if (!face->Available) {
      face->Charset = font->lfCharSet;
      face->PitchFamily = font->lfPitchAndFamily;
      face->Available = true;
      face->Symbol = font->lfCharSet == SYMBOL_CHARSET;
    }
    return 1;
  };
  LOGFONTW all;
  all.lfCharSet = DEFAULT_CHARSET;
  EnumFontFamiliesExW(MeasuringDC(), &all, add, reinterpret_cast<LPARAM>(this), 0);

  // The faces that new documents and most others name count as installed when one with the same widths stands in.
  constexpr std::pair<const char16_t*, const char16_t*> standIns[] = {
      {u"Arial", u"Liberation Sans"}, {u"Times New Roman", u"Liberation Serif"}, {u"Courier New", u"Liberation Mono"}};
  for (const auto& [name, standIn] : standIns) {
    if (const TRegFont* face = FindRegFont(standIn); face && face->Available) GetRegFont(name)->Available = true;
  }
}

TRegFont* TFontManager::FindRegFont(std::u16string_view name) const {
  const std::u16string key = FaceKey(name);
  auto face = faces_.find(key);
  if (face == faces_.end()) {
    // The full name was tried first, so a face registered with its suffix wins; otherwise "Arial
    // CE" is looked up as "arial".
    if (const TFontScript* script = FindFontScript(key)) {
      face = faces_.find(key.substr(0, key.size() - script->Suffix.size()));
    }
  }
  return face == faces_.end() ? nullptr : face->second.get();
}

TRegFont* TFontManager::GetRegFont(std::u16string_view name, int32_t charset, int32_t pitchFamily) {
  if (const size_t first = name.find(u';'); first != 0) name = name.substr(0, first);  // the others are to stand in
  if (TRegFont* face = FindRegFont(name)) {
    if (!face->Available && face->PitchFamily == 0) face->PitchFamily = pitchFamily;
    return face;
  }
  auto face = std::make_unique<TRegFont>();
  face->Name = name;
  face->Charset = charset;
  face->PitchFamily = pitchFamily;
  face->Symbol = charset == SYMBOL_CHARSET;
  // Stored under its full name, so "Arial CE" gets a face of its own if "Arial" is not registered.
  // The map holds pointers, so the face stays in place when the map grows.
  return (faces_[FaceKey(name)] = std::move(face)).get();
}

TRegFont* TFontManager::FontOf(const TCharFormat& format) const {
  TRegFont* face = TRegFont::FromHandle(static_cast<uint32_t>(format[cpFont]));
  return face ? face : TextFont;
}

std::vector<TRegFont*> TFontManager::GetFontList(bool favoritesOnly) const {
  std::vector<TRegFont*> list;
  for (const std::u16string& name : Favorites) {
    if (TRegFont* face = FindRegFont(name)) list.push_back(face);
  }
  if (favoritesOnly) return list;
  const size_t favorites = list.size();
  for (const auto& [key, face] : faces_) {
    // Favourites are at the front already and must not appear twice; the sort below leaves them in
    // the user's order.
    if (face->Available && std::find(list.begin(), list.begin() + static_cast<ptrdiff_t>(favorites), face.get()) ==
                               list.begin() + static_cast<ptrdiff_t>(favorites)) {
      list.push_back(face.get());
    }
  }
  std::sort(list.begin() + static_cast<ptrdiff_t>(favorites), list.end(),
            [](const TRegFont* a, const TRegFont* b) { return CompareTextW(a->Name, b->Name) < 0; });
  return list;
}

std::vector<TRegFont*> TFontManager::GetOfferedFonts() const {
  return GetFontList(GeneralOptions.FlagsDOff & goFavoriteFontsOnly && !Favorites.empty());
}

bool TFontManager::ValidateFont(int32_t& font, std::u16string_view name) {
  if (name.empty()) {
    if (font == Unset) return true;  // a selection in several fonts stays so
    Host().ShowMessageBox("Cette valeur ne peut pas être vide", bkInformation, bbOk);
    return false;
  }
  // Being registered is enough, installed or not. A yes leads to GetRegFont, which registers the
  // name, so the question does not come again for it.
  if (!FindRegFont(name)) {
    const std::string question = "La police \"" + WideToUtf8(name) +
                                 "\" est indisponible sur ce système. Voulez-vous utiliser cette police quand même ?";
    if (Host().ShowOptionalMessageBox(omMissingFont, question, bkConfirmation, bbYes | bbNo) != mrYes) return false;
  }
  font = static_cast<int32_t>(GetRegFont(name)->Handle());
  return true;
}

// --- The cache of fonts

TSharedFont& TFontManager::SelectFont(const TCharFormat& format, int32_t height, HDC dc) {
  const int32_t scale = format[cpScale] > 0 ? format[cpScale] : 100;
  // Bold and italic count when they are exactly 1; any other value gives the plain form.
  const TKey key{static_cast<uint32_t>(format[cpFont]), height, scale, format[cpBold] == 1, format[cpItalic] == 1};
  // Asking again for the font of the last call is answered here without a hash look-up.
  if (!current_ || key != currentKey_) {
    std::unique_ptr<TSharedFont>& font = fonts_[key];
    if (!font) font.reset(new TSharedFont(*FontOf(format), height, scale, key.Bold, key.Italic, rendering_));
    current_ = font.get();
    currentKey_ = key;
  }
  current_->UseCount++;
  if (dc) SelectObject(dc, current_->Handle);
  return *current_;
}

void TFontManager::FreeFonts(int keep) {
  current_ = nullptr;
  if (static_cast<size_t>(keep) >= fonts_.size()) return;
  std::vector<int32_t> uses;
  for (const auto& [key, font] : fonts_) uses.push_back(font->UseCount);
  std::sort(uses.begin(), uses.end(), std::greater<>());
  // Equal counts go together, so fewer than keep may stay: for uses of 9, 5, 5 and 2 and a keep of
  // 2 the limit is 5, and one font is left.
  const int32_t limit = uses[static_cast<size_t>(keep)];  // the first one that has to go
  std::erase_if(fonts_, [limit](const auto& entry) { return entry.second->UseCount <= limit; });
}

void TFontManager::SetTextRendering(TTextRendering rendering) {
  if (rendering == rendering_) return;
  rendering_ = rendering;
  // The rendering goes into a font when it is made and is no part of the key, so cached fonts
  // would go on showing the old one.
  FreeFonts();
}

void TFontManager::AddFontFiles(std::u16string_view folder) {
  for (const TFolderEntry& file : ListFolder(folder)) {
    const std::u16string key = FaceKey(file.Name);
    if (!key.ends_with(u".ttf") && !key.ends_with(u".ttc") && !key.ends_with(u".otf")) continue;
    const std::u16string path = std::u16string(folder) + u"/" + file.Name;
    if (AddFontResourceW(path.c_str()) > 0) addedFiles_.push_back(path);
  }
  if (!addedFiles_.empty()) EnumFonts();
}

void TFontManager::Refresh() {
  for (const auto& [key, face] : faces_) {
    // Marked missing first, since EnumFonts finds faces but does not notice lost ones. The records
    // stay, as formats name them by handle.
    face->Available = false;
    face->CodePoints.clear();
  }
  EnumFonts();
  FreeFonts();
  // Last, so that a new layout measures with new fonts.
  if (OnRefresh) OnRefresh();
}
