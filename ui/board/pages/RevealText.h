// What the page "Mise en forme" says: the formatting of some text in French sentences, or how two fragments differ.
// The second id of a link is a place in Targets, which says what the link is about.
#pragma once

#include <set>
#include <string>

#include "editing/formatting/RevealedFormatting.h"

class TDoc;

// They begin with the groups of FormattingGroups.
enum TRevealLink : int {
  rlDirectOnly = 50,
  rlCaretStyle = 60,  // these four edit a style
  rlUnusedStyle,
  rlStyleOfFont,
  rlStyleOfParagraph,
  rlDeleteStyle = 65,
  rlDeleteUnusedStyles,
  rlChooseStyle = 70,
  rlChooseStyleOfOne,
  rlSelect = 200,
  rlFirstObjectKind = 1000,  // as in ObjectKinds; these select, like the next ones
  rlFirstFieldType = 3000,
  rlShapes = 4100,
  rlShape,
  rlSubjectFont = 4900,
  rlFont = 5000,
  rlFontOfStyle = 5100,
  rlRemoveFont = 6000,
  rlRemoveParagraph = 6100,
  rlFontIntoStyle = 6200,
  rlParagraphIntoStyle = 6220,
  rlSubjectParagraph = 6250,
  rlParagraph = 6350,
  rlParagraphOfStyle = 6400,
  rlExpand = 7000,
  rlCollapse,
  rlSelectOne = 8000,
  rlFontOfOne = 9000,
  rlRemoveFontOfOne = 10000,
  rlParagraphOfOne = 10100,
  rlRemoveParagraphOfOne = 10200,
  rlSelectStyle = 10500,
  rlSubjectLanguage = 11000,
  rlLanguage = 12000,
  rlLanguageOfOne = 13000,
  rlCompareOk = 20000,
  rlCompareClose,
  rlCompareApply = 20005,
};
constexpr int RevealGroupCount = 8;

struct TRevealTarget {
  TCompoundFragment Ranges;
  TCharFormat CharFormat;  // what is said about them
  TParFormat ParFormat;
  int Style = -1;
  std::string Key;  // of a list of fragments that opens and closes
  std::vector<TShape*> Shapes;
  bool WithMarks = false;  // it can only be seen with the formatting marks
};

struct TRevealText {
  std::string Text;
  std::vector<TRevealTarget> Targets;
};

// The order is that of the texts in ShellTexts.h.
enum TRevealSubject : uint8_t { rsDocument, rsHeader, rsFooter, rsSelection, rsCaret };
TRevealSubject GetRevealSubject(TDoc& doc);
TRevealSubject GetWholeSubject(TDoc& doc);  // what it is when the user asks for all
TCompoundFragment GetSubjectRanges(TDoc& doc);

// analysis: kept by the caller, so that it is made again only after a change. openLists: keys.
TRevealText BuildRevealGroups(TDoc& doc, TRevealedFormatting& analysis, const std::set<std::string>& openLists);
std::vector<int> CollectUnusedStyles(TDoc& doc);  // by name; a style counts as used with any that is based on it

struct TComparison {
  enum TState { None, WantsFirst, WantsSecond, Shown } State = None;
  std::array<TFragment, 2> Fragments;
};
TRevealText BuildComparison(TDoc& doc, const TComparison& comparison);
