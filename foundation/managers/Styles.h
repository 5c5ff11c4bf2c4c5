// Style sheets: the ordered list of a document's paragraph styles. A style holds only what it sets itself and inherits
// the rest from the style it is based on; paragraphs name their style by its index (ppStyle).
// Built-in styles have an id; documents store their English name, the user sees the French one.
#pragma once

#include <functional>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "foundation/managers/Formats.h"

enum TStyleId : int32_t {
  siUser = -1,
  siNormal = 0,
  siHeading1 = 1,
  siHeading9 = 9,
  siIndex1 = 10,
  siToc1 = 19,
  siToc9 = 27,
  siFootnoteText = 29,
  siHeader = 31,
  siFooter = 32,
  siIndexHeading = 33,
  siEnvelopeAddress = 36,
  siEnvelopeReturn = 37,
  siEndnoteText = 43,
  siTocTitle = 91
};

class TStyleList;

class TStyle {
 public:
  explicit TStyle(
      const TStyleList& owner);  // sets nothing, is based on nothing and followed by itself; not yet in the list
  TStyle(const TStyleList& owner, const TStyle& source);

  int32_t Id = siUser;
  std::u16string StoredName, DisplayName;
  int32_t BasedOn = -1;    // index in the same list, -1 for none
  int32_t NextStyle = -1;  // of the paragraph typed after one of this style
  uint32_t HotKey = 0;
  TCharFormat CharFormat;
  TParFormat ParFormat;  // ppStyle is the style's own index

  // For the reader, writer or editing step that is running; Assign leaves them alone.
  int32_t FileNumber = -1, FileNumber2 = -1, WorkCount = 0, WorkKind = 0;
  uint8_t WorkByte = 0;
  std::string FileId, FileBasedOn, FileNext;
  std::u16string FileMasterPage;
  TCharFormat FileCharFormat;
  TParFormat FileParFormat;

  const TStyleList& Owner() const { return *owner_; }
  void Assign(const TStyle& source);
  bool IsHeading() const { return Id >= siHeading1 && Id <= siHeading9; }
  bool HasList() const { return ParFormat[ppList] != 0 && ParFormat[ppList] != Unset; }
  bool IsLowerCaseBuiltin() const;  // its name is written in lower case to RTF

  enum TResolve : uint8_t {
    FromUnset = 1,     // start from nothing instead of the defaults
    KeepLanguage = 2,  // otherwise the language is left unset
    ListIndents = 4    // indents of the style's list level
  };
  // The formats that the style gives with all that it inherits. Either may be null.
  void ResolveFormat(TCharFormat* charFormat, TParFormat* parFormat, int flags = 0) const;

  std::string GetDescription(bool showBase) const;  // French

 private:
  const TStyleList* owner_;
};

struct TImportStylesInfo;

class TStyleList {
 public:
  TStyleList() = default;
  TStyleList(const TStyleList& source) { Assign(source); }
  TStyleList& operator=(const TStyleList& source) {
    Assign(source);
    return *this;
  }

  int Count() const { return static_cast<int>(styles_.size()); }
  TStyle* operator[](int index) const { return styles_[static_cast<size_t>(index)].get(); }
  void Assign(const TStyleList& source);
  void Clear() { styles_.clear(); }

  TStyle* AddStyle(std::unique_ptr<TStyle> style);  // gives it its index
  TStyle* NewStyle() { return AddStyle(std::make_unique<TStyle>(*this)); }
  void DeleteStyle(int index);  // what was based on it takes its base

  // -1 when none. Of several, the last one.
  int IndexOfId(int32_t id) const;
  int IndexOfHotKey(uint32_t hotKey) const;
  int IndexOfListLevel(int32_t list, int32_t level) const;
  int IndexOfName(std::u16string_view name) const;  // the stored one; case is ignored
  int IndexOfDisplayName(std::u16string_view name) const;
  int FindStyle(std::u16string_view name) const;  // stored, then displayed

  std::vector<int> GetAncestors(int index) const;  // its base, the base's base, ...
  std::vector<int> GetDependents(int index, bool recursive) const;
  bool CanBaseOn(int index, int base) const;  // a change of base that makes sense and closes no circle
  std::u16string MakeUniqueName() const;      // "Style 1", "Style 2", ...

  // "Titre 1,1,Résumé,2": the level of each named style for a table of contents, 0 for the others. Empty when the text
  // names no usable style.
  std::vector<int> ParseLevelStyles(std::u16string_view text) const;

  void Normalize();   // gives double or missing names new ones, and takes double hot keys away
  void CutCircles();  // for lists that come from files: no style is its own ancestor, all indices exist

  // Copies styles in, with those that they need. True when any was imported.
  bool ImportStyles(TImportStylesInfo& info);

 private:
  template <class TTest>
  int LastWhere(TTest test) const;
  std::vector<std::unique_ptr<TStyle>> styles_;
};

enum TReplaceAnswer { raYes, raNo, raYesToAll, raNoToAll, raCancel };

struct TImportStylesInfo {
  explicit TImportStylesInfo(const TStyleList& source) : Source(source) {}
  const TStyleList& Source;
  std::vector<int> Requested;    // indices in Source
  bool ReplaceExisting = false;  // a requested style whose name exists replaces it
  // Asks before each replacement, with the style's display name; raCancel leaves the target as it was.
  std::function<TReplaceAnswer(std::u16string_view)> Ask;
  std::vector<int> Imported;  // result: indices in the target, new or replaced
};

class TStyleManager {
 public:
  TStyleManager();
  TStyleList DefaultSheet;       // what every new document starts from
  bool SuspendIdentify = false;  // IdentifyBuiltinStyles does nothing

  // Recognises built-in styles by their English or French names.
  void IdentifyBuiltinStyles(TStyleList& list) const;
  void EnsureNormalStyle(TStyleList& list) const;

  std::function<std::string(uint32_t)> HotKeyToText;  // installed by the commands
};

extern std::unique_ptr<TStyleManager> StyleManager;  // made by InitGuiManagers, after the font manager
