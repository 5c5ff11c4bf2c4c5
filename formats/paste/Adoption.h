// Text from elsewhere is loaded into a hidden document of its own, the copy. Adopting it moves over what it needs:
// styles, lists, sections, shapes, fields and rows change their owner, and the text becomes a block to insert at its
// place in the other document.
#pragma once

#include <array>
#include <map>
#include <optional>
#include <set>
#include <string>
#include <utility>
#include <vector>

#include "editing/formatting/PastedLists.h"
#include "editing/pages/SectionHeaders.h"
#include "formats/DocFiles.h"
#include "formats/paste/PlaceHeadings.h"

// What a whole document brings beside its text, for the section that it ends in.
enum TAdoptedPages : uint8_t {
  apNone,  // but in the place of a whole document: apSetup
  apSetup,
  apAll,  // also that it has no headers
};

// How items come. Those that come back to the place where they were cut return to their lists; all others find theirs
// by PastedLists.h.
enum TListOrigin : uint8_t { loCopied, loMoved, loBack };

// Whether what comes in will be the document's whole text.
bool ReplacesAll(TDocFiles& doc);

class TAdoption {
 public:
  // place: the paragraph that the text will go into. The copy must live until Finish. wholePars: also the last one,
  // whose mark stayed behind.
  TAdoption(TDocFiles& doc, TDocFiles& copy, int place, TListOrigin origin = loCopied, TAdoptedPages pages = apNone,
            bool wholePars = false);

  TTextBlock Block;
  TParFormat TailFormat;  // of the paragraph that the block's tail comes from
  std::vector<TShape*> FloatingShapes;

  // Once the block stands in the text: its notes, headers and footers join their stories, and its lists those beside
  // them, or that of an item that they replace. Sections show the given headers, as KeepShownHeaders says.
  void Finish(const TShownHeaders& headers = {}, const std::set<const TSection*>& newcomers = {},
              const TPlaceInList& replaced = {});
  // The same when its paragraphs went to several cells of a table.
  struct TFilledCell {
    TParBlock Pars;
    TPlaceInList Replaced;  // an item that stood there
  };
  void FinishCells(const std::vector<TFilledCell>& cells);

 private:
  using TLevelOfList = std::pair<int32_t, int>;  // of the copy

  void FindChapters();
  const TPar* FindChapterBefore(const TPar& chapter) const;
  void AdoptStyles(int parCount);  // of the first paragraphs
  void NumberAsOthers(TParFormat& format, const TPar& par);
  void CountAs(TParFormat& format, const TParFormat& heading, const TParFormat& copied);
  bool IsOwn(const TPar& item) const;
  const TParFormat* FindNumbersByHand(const TPar& par) const;
  bool LosesHeadings(const TPar& par);  // whether those of its level, or outer ones, leave its list
  bool LeavesNumber(const TPar& par);
  TParFormat AdoptFormat(const TPar& par);
  int FindOwnStyle(const TParFormat& format) const;
  const TStyle* FindListStyle(const TParFormat& format) const;  // of the document, if a paragraph takes its list
  bool KeepsNumbersByHand(const TParFormat& copied, const TParFormat& place) const;
  const TStyle* FindNumberedStyle(const TParFormat& copied) const;
  int FindLevelByHand(const TPar& par);
  TParFormat FindPlaceByStyle(const TPar& par, const TStyle& numbered);
  std::map<TLevelOfList, TPlaceInList> FindUsedLevels();
  void JoinOuterItems();
  int32_t CopyListOf(const TParFormat& place, const TParFormat& copied);
  void BeginPartsAnew(const TPar& outer, int32_t list);
  void AdoptList(int32_t handle);
  void AdoptObjects(const TContent& content);
  void AdoptShape(TShape* shape);
  void AdoptSection(TSection* section);
  void AddEmptyHeaders();
  void AdoptHeaders(const TSection& section);
  void AdoptStory(const TField& field, TStory story);
  void InsertNotes(TStory story, bool ofCells);
  void FindLists(const std::vector<TPastedLists>& came);

  TDocFiles &doc_, &copy_;
  const int place_;
  const TListOrigin origin_;
  const bool replacesAll_;
  TNumbersOfHeadings headings_;
  std::set<int> numberedInCopy_;                  // styles of headings, of the copy
  std::set<const TPar*> typed_;                   // headings below a number that somebody typed, or with one
  std::map<const TPar*, const TPar*> chapterOf_;  // of its headings that came with the one above them
  // A text of several chapters keeps the numbers that it has, or goes on with those of one that did so before. These
  // lists number its headings.
  bool isWholeText_ = false, goesOn_ = false;
  std::set<const TAutoList*> kept_;
  // Of lists of the copy, the first level that has no numbers here; once somebody asks.
  std::optional<std::map<const TAutoList*, int>> plainLevels_;
  std::optional<std::map<std::pair<int, int32_t>, int>> outermost_;  // levels in the copy, by style and list
  std::set<TLevelOfList> parts_;  // that count below a heading of their list, whatever their style or others here say
  std::map<TLevelOfList, TPlaceInList> joined_;  // and became one of a list of the document
  std::vector<TAutoList*> lists_;
  std::set<int32_t> taken_;  // lists of the copy that text has here, and not a copy of them
  std::map<std::pair<int32_t, int32_t>, TAutoList*> listsOfStyles_;  // like those, for each of the copy; 0: the last
  std::map<const TAutoList*, TLevelOfList> firstItems_;              // with which those began
  const TSection* lastSection_ = nullptr;     // of the copy, when the document is to look like it
  std::vector<int> pieces_;                   // of a gathered text: where those behind the first begin
  std::vector<int> styles_;                   // by index in the copy: that in the document
  std::array<TParList, StoryCount> stories_;  // the paragraphs that wait for Finish
  struct TComingNote {
    const TField* Reference;
    int First;  // of its paragraphs there
  };
  std::array<std::vector<TComingNote>, StoryCount> notes_;
  int32_t topOrder_ = 0;  // above the shapes that the document had
};
