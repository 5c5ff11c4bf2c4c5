// The list of what a search has found in one or several documents. Each match has a row, whose text is only made when
// it comes into view: so many cost no more than a few.
#pragma once

#include "proofing/Search.h"
#include "ui/board/BoardList.h"
#include "ui/board/BoardPage.h"

// What was found in one document.
struct TFindResult {
  int32_t EditCount = -1;  // of the document when its search began
  std::unique_ptr<TSearch> Search;
  std::vector<int> Listed;            // the matches that no collapsed heading hides
  TCompoundFragment SkippedHeadings;  // those that hide something
  bool Folded = false;                // in a list of several documents

  bool IsBegun(const TDoc& doc) const { return Search && EditCount == doc.EditCount; }
  bool IsCurrent(const TDoc& doc) const { return IsBegun(doc) && Search->IsFinished(); }
  int Count() const { return static_cast<int>(Listed.size()); }
  TFragment GetRange(int index) const { return Search->GetRange(Listed[static_cast<size_t>(index)]); }
  TCompoundFragment GetRanges() const;
  void Collect(TDoc& doc, const TSearchCriteria& criteria, int flags);  // a little; may raise a TPatternError
};

class TFindResultList : public TBoardList {
 public:
  static constexpr int MostMatches = 32767;  // of one document

  TFindResultList(TComponent* owner, TPerDocument<TFindResult>& results);

  void ShowResults(const std::vector<TDoc*>& docs, bool withNames);
  void ShowMessage(std::string text);
  void MarkSelected(const TDoc& doc);  // the match that is selected in its text
  bool GoToFirst();                    // false when nothing is listed
  std::function<void(TDoc& doc, int match)> OnReplace;
  TNotifyEvent OnFold;  // a document's matches were hidden or shown

 protected:
  void MouseDown(TMouseButton button, TShiftState shift, int x, int y) override;

 private:
  enum TKind : uint8_t { Name, SelectSkipped, ExpandSkipped, TooMany, Match };
  struct TRow {
    TKind Kind;
    int32_t Doc;    // its serial number
    int Index = 0;  // of the match; of a text that takes several rows, the first line in this one
  };

  TDoc* GetDocument(const TRow& row) const;  // null when it was closed or edited since
  std::string GetText(const TRow& row, TDoc& doc);
  void AddText(TKind kind, TDoc& doc);
  int GetNarrowestTextWidth() const;
  RECT GetReplaceRect(int index) const;
  void DrawRow(int index, RECT rect);
  void Follow(const TRow& row);

  TPerDocument<TFindResult>& results_;
  std::vector<TRow> rows_;
  std::map<int, std::string> drawn_;  // by row: what stays to be seen while the document is searched again
};
