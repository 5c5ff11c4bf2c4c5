#pragma once

#include <map>
#include <set>
#include <string>
#include <vector>

#include "editing/DocEditing.h"

// Its only paragraph, which has no text. It looks like the document's style for headers, or for footers.
TParList EmptyHeader(TDocModel& doc, const TField& header, size_t slot);

using TShownHeaders = std::map<const TSection*, TDocEditing::THeaderFooters>;
TShownHeaders GetShownHeaders(TDocEditing& doc);
// Whether several chapters go on with it, or all text: whoever comes among them does so, too. Else it is a section's
// own.
bool IsCommonHeader(TDocEditing& doc, const TField* header, size_t slot, const TShownHeaders& shown);
// Sections have come behind others: they go on with the headers and footers that they showed, or get copies of them.
// From those that are new in the text, each section keeps its own.
void KeepShownHeaders(TDocEditing& doc, TShownHeaders before, const std::set<const TSection*>& newcomers = {});

// Whether even pages show other headers or footers than odd ones.
bool HasFacingHeaders(TDocEditing& doc);
// Even pages get headers and footers of their own, which are those that they show.
void FaceHeaders(TDocEditing& doc);

// An annex takes the place of the pages before it. Those behind it keep what they showed of them.
class TAnnexWithoutHost {
 public:
  TAnnexWithoutHost(TDocEditing& doc, TSection& annex, bool losesHost);
  void KeepHeaders();  // before those of the host are deleted

 private:
  TDocEditing& doc_;
  TSection& annex_;
  TShownHeaders behind_;
};

// What a header or footer shows, whatever its formats.
struct THeaderLook {
  std::u16string Text;  // with the codes of fields: a page number looks the same on all pages
  std::vector<const TShape*> Pictures;
  bool IsEmpty() const { return Text.empty() && Pictures.empty(); }
  bool operator==(const THeaderLook& other) const;
};
THeaderLook GetHeaderLook(TDocEditing& doc, const TField* header);  // null: like an empty one

// Files without headers, or without footers, may place them at the very edge, where nothing can be printed.
bool StandAtEdge(const TSection& section, bool footers);
void MoveFromEdge(TDocEditing& doc, TSection& section, bool footers);
bool ShowsNone(TDocEditing& doc, const TSection& section, bool footers);  // but for empty ones

// Pages, columns and headers: the text of one section could as well stand in the other.
bool LookAlike(TDocEditing& doc, const TSection& a, const TSection& b);
bool DifferOnlyInHeaders(const TSection& a, const TSection& b);  // or not at all
