// What a document is read into. The driver (files/Load.cpp) fills in the upper half, the reader of the format the
// lower one; then the driver puts the stories together and brings everything in order (files/AfterLoad.h).
#pragma once

#include <array>
#include <bitset>
#include <map>
#include <memory>
#include <set>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

#include "formats/DocFiles.h"
#include "foundation/core/Flags.h"

// Programs for OpenDocument files have names of their own for some built-in styles, also in other formats. The usual
// name; empty when the given one is none of these.
std::u16string_view BuiltinNameOfOpenDocumentStyle(std::u16string_view name);

// What a file holds and the document can't, as the user is told when it has opened.
enum TLostKind : int {
  lkOther = 0,  // is not told then: the first saving asks
  lkReview = 1,
  lkMacros = 2,
  lkHiddenText = 4,
  lkForeignText = 8,
  lkTables = 0x10,
  lkPictures = 0x40,
  lkForms = 0x80,
  lkTurnedText = 0x100,
  lkFonts = 0x200,
  lkPageBorders = 0x400,
  lkDiagonals = 0x800,
  lkBoxedText = 0x1000,
  lkCharStyles = 0x2000,
  lkPictureLook = 0x4000,
  lkPageAlign = 0x8000,
  lkTablesBesideText = 0x10000,
  lkReferences = 0x20000,
  lkDrawings = 0x40000,  // text boxes too
  lkEquations = 0x80000,
  lkObjects = 0x100000,  // charts, and other things without a picture
  lkProtection = 0x200000,
  lkChapterPages = 0x400000,    // page numbers with that of the chapter
  lkInnerTables = 0x800000,     // in the cells of others
  lkCitations = 0x1000000,      // that another program keeps up to date
  lkRunInHeads = 0x2000000,     // headings with text behind them on their line
  lkPicturePlaces = 0x4000000,  // of those beside or in front of the text
  lkMergeData = 0x8000000,      // the table of addresses that a form letter takes its names from
};
using TLostKinds = TFlags<TLostKind>;

// Many files count all paragraphs of a list's definition together, whichever of its instances they name. Only one that
// states a start begins anew, once: with its first paragraph on such a level.
struct TListInstance {
  int32_t Definition = 0;
  std::bitset<TAutoList::LevelCount> BeginsAnew;
  std::bitset<TAutoList::LevelCount> Redefined;  // levels whose numbers look otherwise, and count on
};

// Of a paragraph that describes its own numbering: the number that the file shows, and whether it is one of an outline,
// whose levels go together.
struct TShownNumber {
  int32_t Number = 0;
  bool InOutline = false;
};

struct TLoadContext {
  TLoadContext(TDocFiles& doc, TDocOpeningOptions& options) : Doc(doc), Options(options) {}

  TDocFiles& Doc;
  TDocOpeningOptions& Options;
  std::string_view Bytes;               // the whole file, deciphered
  const TDocFiles* Template = nullptr;  // gives plain text its formats; null when there is none

  // The paragraphs read so far, without those of the document itself.
  std::array<TParList, StoryCount> Stories;
  std::vector<TField*> FieldsToDelete;                    // marks that only the file needed
  std::vector<std::unique_ptr<TStyle>> CharStyles;        // named by cpCharStyle; kept while loading only
  std::map<std::u16string, std::u16string> StyleAliases;  // in lower case: the names that they stand for
  std::vector<std::pair<TStyle*, TStyle*>> Namesakes;     // styles of one name, in the order of the file
  bool ListsRead = false;  // with definitions; else they come from old numbered paragraphs
  std::unordered_map<int32_t, TListInstance> ListInstances;  // by the handles of their lists; others count alone
  std::unordered_map<int32_t, TShownNumber> ShownNumbers;    // by the handles of the lists made of them
  bool StylesHoldOwnSettings = true;  // else their full formats, which are cut down to what differs from their base
  bool ParsNameTheirLists = false;    // else a style that has a list imposes it
  bool StylesNameNoLists = false;     // those of LibreOffice in RTF: only their paragraphs say that they are numbered
  std::unordered_map<const TShape*, SIZE> LinkedPictureSizes;  // as the file states them
  std::set<uint32_t> UncountedFields;  // handles of those that number their paragraph, and came without the number
  std::map<std::u16string, std::u16string> Variables;  // of the document, by their names in lower case
  std::vector<int32_t> CopiedBookmarks;  // what a copy says of those of its document: see files/CopiedBookmarks.h
  bool HasTables = false;
  bool IsExtract = false;             // a selection was saved as this file
  bool CutShort = false;              // the file ends too early
  bool Damaged = false;               // some of it is dead
  TLostKinds Lost;                    // of what is left out, or becomes something else
  int CaretPar = 0, CaretOffset = 0;  // where the caret stood when it was saved
  int OriginalFormat = -1;            // of the document whose recovery copy this is

  void Lose(TLostKind kind = lkOther) {
    Doc.LostContent = true;
    Lost |= kind;
  }
  void AddStyleAliases(std::u16string_view aliases, const std::u16string& name);  // "h1,H1"
  void NameStyle(TStyle& style, std::u16string_view name);
  // As built-in ones, unless the file has both. Those of a list of figures have names that nobody else gives.
  void IdentifyOpenDocumentStyles(bool onlyFigures = false);
};

// Files have the letters of symbol fonts on a page of private characters; documents have them below 0x100, except for
// the two that would be taken for a no-break space and an optional hyphen there.
constexpr char16_t LetterOfSymbolFont(char16_t c) {
  const bool isMoved = c >= 0xF020 && c <= 0xF0FF && c != 0xF0A0 && c != 0xF0AD;
  return static_cast<char16_t>(isMoved ? c - 0xF000 : c);
}

// Readers build paragraphs with this: a format is remembered, and written as tags only where text follows it.
class TParFiller {
 public:
  TParFiller(TDocFiles& doc, TParList& story) : doc_(&doc), story_(&story) {}

  TCharFormat Format = DefaultCharFormat();  // of what is added next

  // The open paragraph; opens one at the end of the story when there is none.
  TPar& Par() { return par_ ? *par_ : Open(); }
  bool IsOpen() const { return par_ != nullptr; }
  bool IsEmpty() const { return !par_ || par_->Length() == 0; }
  TParList& Story() const { return *story_; }

  // No-break spaces and the like become the special characters that they are.
  void Text(std::u16string_view text);
  // The letters of East Asia among it take a font of their own; Unset for none.
  void Text(std::u16string_view text, int32_t asianFont);
  void Special(TSpecialChar code) { Tag(tkChar, code); }
  void Tag(int kind, uint32_t value = 0) { Sync().Content.AddTag(kind, value); }
  void Begin(const TField& field) { Par().Content.AddTag(tkFieldBegin, field.Handle()); }
  void End(const TField& field) { Par().Content.AddTag(tkFieldEnd, field.Handle()); }
  // Ends the paragraph, whose mark was written before.
  void Close(const TParFormat& format) {
    Par().Format = format;
    par_ = nullptr;
  }
  // The open paragraph goes, without a trace.
  void Drop();

 private:
  TPar& Open();
  TPar& Sync() {
    TPar& par = Par();
    if (!(Format == written_)) {
      par.Content.AddFormat(Format, written_);
      written_ = Format;
    }
    return par;
  }

  TDocFiles* doc_;
  TParList* story_;
  TPar* par_ = nullptr;
  TCharFormat written_;  // in force at the end of the paragraph
};

// The readers. False when nothing could be made of the file.
bool ReadRtf(TLoadContext& context);
bool ReadText(TLoadContext& context);
bool ReadWri(TLoadContext& context);
