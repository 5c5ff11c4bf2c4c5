// A section in French sentences, with links to whatever can be changed about it (BoardText.h).
#pragma once

#include <string>

class TDoc;

// They begin with the groups of SectionGroups.
enum TSectionLink : int {
  slBreakBefore = 7,
  slBreakAfter,
  slColumns,
  slPaper,
  slMargins,
  slMirrorMargins,
  slHideEndnotes,
  slFootnoteSeparator,
  slEndnoteSeparator,
  slPageNumbers,
  slLineNumbers,
  slFirstHeaderLink,  // THeaderLink, for each THeaderSlot
  slTitlePage = 42,
  slEvenOddHeaders,
  slFootnoteOptions,
  slEndnoteOptions,
  slFirstSection,  // and so on
};
enum THeaderLink : int { hlCreate, hlShow, hlCreateOwn, hlDelete, HeaderLinkCount };
constexpr int SectionGroupCount = slBreakBefore;

// openGroups: a bit for each.
std::string BuildSectionDescription(TDoc& doc, int index, int openGroups);
