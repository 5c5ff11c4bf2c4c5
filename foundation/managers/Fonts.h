// All that the program knows of fonts: the registered faces, which character formats name by handle, and the fonts made
// of a format at a height, with their measures. Measuring a text is one table look-up a character:
//
//   TSharedFont& font = FontManager->SelectFont(format, height);
//   for (char16_t c : text) width += font.GetCharWidth(c);
#pragma once

#include <functional>
#include <memory>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

#include "foundation/containers/Handles.h"
#include "foundation/managers/Formats.h"
#include "platform/Gdi.h"

// A face, installed or only named by a document. Lives as long as the font manager.
struct TRegFont : THandled<TRegFont> {
  std::u16string Name;
  int32_t Charset = 0;      // 2 = symbols
  int32_t PitchFamily = 0;  // as the window system reports it; of a missing face, what a document says, for its files
  bool Available = false;   // installed
  bool Symbol = false;

  bool HasCodePoint(char32_t code) const;  // a glyph of its own, none borrowed from another font
  std::vector<char32_t> CodePoints;        // all that it has, once somebody has read them; emptied by Refresh
};

// How texts are smoothed, as the user chose.
enum TTextRendering : uint8_t { trDefault, trNotSmoothed, trClearType, trClearTypeNatural, trClearTypeSharp };

// A font made for a face, height, weight, slant and horizontal scale. Formats that differ in anything else share it.
class TSharedFont {
 public:
  ~TSharedFont();
  TSharedFont(const TSharedFont&) = delete;
  TSharedFont& operator=(const TSharedFont&) = delete;

  HFONT Handle = nullptr;
  TEXTMETRICW Metrics{};  // of the window system, but for Ascent and Descent below
  int32_t Ascent = 0;     // from the font's own outline metrics
  int32_t Descent = 0;
  int32_t Height = 0;       // Ascent + Descent
  int32_t ExtraAscent = 0;  // what Ascent has more than Metrics says: add it to the y of texts that are drawn
  int32_t UseCount = 0;

  int32_t GetCharWidth(char32_t code) {
    if (code < 0x10000) {
      if (const int32_t* page = pages_[code >> 8].get()) {
        if (const int32_t width = page[code & 0xFF]; width != Unset) return width;
      }
    }
    return MeasureChar(code);
  }
  // How much closer (negative) or wider the second character stands after the first.
  int32_t GetKerning(char16_t first, char16_t second) {
    if (kerning_.empty()) ReadKerning();
    const uint32_t key = static_cast<uint32_t>(first) << 16 | second;
    size_t slot = KerningSlot(key);
    while (kerning_[slot].Key != 0 && kerning_[slot].Key != key) slot = (slot + 1) & (kerning_.size() - 1);
    return kerning_[slot].Amount;
  }

 private:
  friend class TFontManager;
  TSharedFont(const TRegFont& face, int32_t height, int32_t scale, bool bold, bool italic, TTextRendering rendering);
  int32_t MeasureChar(char32_t code);
  void ReadKerning();
  std::unique_ptr<int32_t[]> pages_[256];            // widths of the codes below 0x10000, made as they are met
  std::unordered_map<char32_t, int32_t> farWidths_;  // of those above
  struct TPair {
    uint32_t Key = 0;  // both characters; 0 in a free place
    int32_t Amount = 0;
  };
  size_t KerningSlot(uint32_t key) const { return key * 0x9E3779B97F4A7C15u >> 40 & (kerning_.size() - 1); }
  std::vector<TPair> kerning_;  // a hash table, at most half full; empty until the pairs are first asked for
};

class TFontManager {
 public:
  TFontManager();
  ~TFontManager();

  // The face of that name, registered as not available when the system has none; never null. "Arial CE" and the like
  // give the face without the suffix.
  TRegFont* GetRegFont(std::u16string_view name, int32_t charset = 0, int32_t pitchFamily = 0);
  TRegFont* FindRegFont(std::u16string_view name) const;  // null when not registered
  // The face that a format's cpFont names; the default text face when it names none.
  TRegFont* FontOf(const TCharFormat& format) const;

  std::vector<std::u16string> Favorites;
  // For lists of fonts: the favourites, then the other installed faces by name.
  std::vector<TRegFont*> GetFontList(bool favoritesOnly = false) const;
  std::vector<TRegFont*> GetOfferedFonts() const;  // as the user wants the lists
  // Stores the face of a typed name in font. False when the user has to type again.
  bool ValidateFont(int32_t& font, std::u16string_view name);

  // The font of a format at a height in pixels (of the em; the sign does not matter), selected into dc when one is
  // given. Stays valid until the next Refresh or FreeFonts.
  TSharedFont& SelectFont(const TCharFormat& format, int32_t height, HDC dc = nullptr);
  void FreeFonts(int keep = 0);  // all but the most used
  void SetTextRendering(TTextRendering rendering);

  void AddFontFiles(std::u16string_view folder);  // fonts that a portable installation brings with it
  void Refresh();                                 // the system's fonts have changed
  std::function<void()> OnRefresh;                // everything must be laid out again

  TRegFont* TextFont = nullptr;    // "Times New Roman", the face of the default format
  TRegFont* LabelFont = nullptr;   // "Arial"
  TRegFont* SymbolFont = nullptr;  // "Wingdings"

 private:
  struct TKey {
    uint32_t Font;
    int32_t Height, Scale;
    bool Bold, Italic;
    bool operator==(const TKey&) const = default;
  };
  struct THash {
    size_t operator()(const TKey& key) const {
      const uint64_t mixed = (uint64_t{key.Font} << 32 | static_cast<uint32_t>(key.Height)) * 0x9E3779B97F4A7C15u;
      return mixed ^ mixed >> 32 ^ static_cast<size_t>(key.Scale << 2 | key.Bold << 1 | key.Italic);
    }
  };
  void EnumFonts();
  std::unordered_map<std::u16string, std::unique_ptr<TRegFont>> faces_;  // by name in lower case
  std::unordered_map<TKey, std::unique_ptr<TSharedFont>, THash> fonts_;
  TKey currentKey_{};
  TSharedFont* current_ = nullptr;
  TTextRendering rendering_ = trDefault;
  std::vector<std::u16string> addedFiles_;
};

extern std::unique_ptr<TFontManager> FontManager;  // made by InitGuiManagers
