// The styles of a package: of paragraphs, text, lists and pages. Common paragraph styles become those of the document;
// automatic ones stand for direct formats.
#pragma once

#include <array>
#include <map>
#include <unordered_map>

#include "formats/interchange/office/Keywords.h"
#include "formats/interchange/office/Package.h"

namespace odt {

using office::CodeOf;
using office::IsOneOf;
using office::TKeyword;

constexpr int32_t LongestLength = 31680;  // twips

inline bool Exists(const TXML* node) { return node != XMLNullNode; }
std::u16string TextOf(const TXML* node);
int32_t ToNumber(std::u16string_view text, int32_t fallback);
int32_t ToTwips(std::u16string_view length);
TDocColor ToColor(std::u16string_view text);             // AutoColor for none
int32_t ToPageNumberFormat(std::u16string_view letter);  // TPageNumberFormat
int32_t ToNumberStyle(std::u16string_view letter);       // TListNumberStyle
int32_t ToOutlineLevel(std::u16string_view number);
int32_t OutlineLevelOf(const TXML* par);
std::u16string StyleNameOf(const TXML* par);  // a heading without a style has that of its level
int32_t PageNumberOf(const TXML* props);      // of the page that begins there; Unset when the numbers go on

// Before a paragraph or a table, or behind it. The stronger one is the larger.
enum TBreak : uint8_t { brUnsaid, brNone, brColumn, brPage };
TBreak ToBreak(std::u16string_view value);

// A size below 0 is a percentage of the one that is inherited.
struct TFormats {
  TCharFormat Char;
  TParFormat Par;
  bool Hidden = false, Boxed = false;
  TBreak Before = brUnsaid, Behind = brUnsaid;
};
void InheritCharFormat(TCharFormat& format, const TCharFormat& base);

struct TParStyle : TFormats {  // with all that it inherits
  bool OwnLeftIndent = false;
  bool LeavesOutline = false;  // its paragraphs have the number of a list, or none, though they are headings
  int32_t PageNumber = Unset;  // of the page that it begins
  std::u16string_view MasterPage;
  std::u16string_view ListName;  // not inherited
};

struct TListStyle {
  TAutoList List;
  std::array<bool, TAutoList::LevelCount> AddsIndent = {};  // to the paragraph's, in the older manner
};

class TSheets {
 public:
  TSheets(TLoadContext& context, office::TPackage& package, const TXML* content, bool tabsFromIndent);

  // Headers and footers have automatic styles of their own.
  bool InHeader = false;
  const TParStyle& ParStyle(std::u16string_view name);  // the first one for an unknown name
  TFormats TextStyle(std::u16string_view name);
  const TListStyle& ListStyle(std::u16string_view name);
  bool NamesList(int parStyle, const TListStyle& list);  // whether a style of the document numbers its paragraphs so
  const TXML* Automatic(std::u16string_view kind,
                        std::u16string_view name) const;  // kind: a family, or an element's name
  const TXML* Common(std::u16string_view kind, std::u16string_view name) const;
  const TXML* MasterPage(std::u16string_view name) const { return Common(u"style:master-page", name); }
  const TXML* PageLayout(std::u16string_view name) const;
  std::u16string DatePicture(std::u16string_view name) const;
  bool IsOutline(std::u16string_view listStyle) const {
    return !listStyle.empty() && listStyle == Styles->FindChild("text:outline-style")->Attr("style:name");
  }

  const TXML* Styles;  // office:styles
  const TXML* FirstMasterPage;
  TAutoList* Outline = nullptr;  // numbers the headings; null when it shows nothing

 private:
  using TKey = std::pair<std::u16string, std::u16string_view>;
  using TIndex = std::map<TKey, const TXML*>;
  static void AddToIndex(TIndex& index, const TXML* parent);
  static const TXML* Find(const TIndex& index, std::u16string_view kind, std::u16string_view name);
  const TXML* WellKnown(std::u16string_view family, std::u16string_view name) const;

  // --- Properties.cpp
  TFormats ReadFormats(const TXML* style);
  void ReadTextProperties(TFormats& formats, const TXML* props);
  void ReadParProperties(TFormats& formats, const TXML* props);
  int32_t Font(std::u16string_view name);

  // --- Sheets.cpp
  void AddWellKnownStyles(const TXML* content);
  void ReadCommonStyles();
  TParStyle Inherit(const TXML* node, const TFormats& base);
  void ResolveCommonStyle(int index, const std::vector<const TXML*>& nodes);
  void LinkOutline();
  void ReadLevels(TListStyle& style, const TXML* node);
  void ReadPictureBullet(TListLevel& level, const TXML* node);

  TLoadContext& context_;
  TDocFiles& doc_;
  office::TPackage& package_;
  const bool tabsFromIndent_;
  TIndex common_, automatic_, ofHeaders_;
  TXMLTree wellKnown_;
  std::vector<const TXML*> missing_;  // styles that the file names, but doesn't define
  TParStyle defaults_;
  std::vector<const TParStyle*> commonStyles_;  // by index in the document
  std::unordered_map<const TXML*, TParStyle> parStyles_;
  std::unordered_map<const TXML*, TFormats> textStyles_;
  std::unordered_map<const TXML*, TListStyle> listStyles_;
  std::unordered_map<std::u16string_view, int32_t> fonts_;
};

}  // namespace odt
