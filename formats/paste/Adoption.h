// Text from elsewhere is loaded into a hidden document of its own. Adopting it moves over what it needs: styles, lists,
// sections, shapes, fields and rows change their owner, and the text becomes a block to insert.
#pragma once

#include <array>
#include <map>
#include <optional>
#include <set>
#include <utility>
#include <vector>

#include "editing/pages/SectionHeaders.h"
#include "formats/DocFiles.h"

// What a whole document brings beside its text, for the section that it ends in.
enum TAdoptedPages : uint8_t {
  apNone,  // but in the place of a whole document: apSetup
  apSetup,
  apAll,  // also that it has no headers
};

// Where lists come from. Moved items know which one they left; numbered ones of another document continue only those
// that they touch.
enum TListOrigin : uint8_t { loCopied, loMoved, loForeign };

// Whether what comes in will be the document's whole text.
bool ReplacesAll(TDocFiles& doc);

class TAdoption {
 public:
  // place: the paragraph that the text will go into. The source must live until Finish. wholePars: also the last one,
  // whose mark stayed behind.
  TAdoption(TDocFiles& doc, TDocFiles& source, int place, TListOrigin origin = loCopied, TAdoptedPages pages = apNone,
            bool wholePars = false);

  TTextBlock Block;
  TParFormat TailFormat;  // of the paragraph that the block's tail comes from
  TCharFormat TailMark;   // of its mark, or what else ends it
  std::vector<TShape*> FloatingShapes;

  // Once the block stands in the text: its notes, headers and footers join their stories, and its lists those beside
  // them. Sections show the given headers.
  void Finish(const TShownHeaders& headers = {});

 private:
  void AdoptStyles(int parCount);  // of the first paragraphs
  void FindStyledLists();
  std::vector<const TPar*> FindTouched(const TAutoList& list) const;
  bool TouchesOthers(const TParFormat& item, const TAutoList& ofStyle) const;
  int32_t PartFromStyle(const TAutoList& list);
  void NumberAsStyle(TParFormat& format, const TPar& par) const;
  bool LeavesNumber(const TPar& par);
  TParFormat AdoptFormat(const TPar& par);
  int FindOwnStyle(const TParFormat& format) const;
  const TStyle* FindListStyle(const TParFormat& format) const;  // of the document, if a paragraph takes its list
  std::optional<TParFormat> FindPlaceInStyles(const TParFormat& own) const;
  int32_t ContinueList(const TPar& par, const TParFormat& place);
  void AdoptList(int32_t handle);
  void AdoptObjects(const TContent& content);
  void AdoptShape(TShape* shape);
  void AdoptSection(TSection* section);
  void AddEmptyHeaders();
  void AdoptHeaders(const TSection& section);
  void AdoptStory(const TField& field, TStory story);
  void KeepListsApart();

  TDocFiles &doc_, &source_;
  const int place_;
  const TListOrigin origin_;
  std::optional<std::set<int>> plainHeadings_;  // styles of the document, once somebody asks
  int parCount_ = 0;                            // of the block
  std::vector<TAutoList*> lists_;
  // For lists of the source: the paragraph whose style decides where they go on, and the format of this style.
  std::map<const TAutoList*, std::pair<TParFormat, TParFormat>> styled_;
  std::map<std::pair<const TAutoList*, const TAutoList*>, const TAutoList*> continued_;  // by source and style
  std::set<std::pair<const TAutoList*, int>> counted_;  // levels of these that have met a paragraph
  const TSection* lastSection_ = nullptr;               // of the source, when the document is to look like it
  std::vector<int> styles_;                             // by index in the source: that in the document
  std::array<TParList, StoryCount> stories_;            // the paragraphs that wait for Finish
  std::array<TField*, StoryCount> lastNote_{};          // the last reference to each kind of note
  int32_t topOrder_ = 0;                                // above the shapes that the document had
};
