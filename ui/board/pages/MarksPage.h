// What the pages of bookmarks and of index entries share: a list of marks in the text, by name or as they stand, which
// remembers for each document what was chosen in it.
#pragma once

#include "foundation/settings/GeneralOptions.h"
#include "ui/board/BoardList.h"
#include "ui/board/BoardPage.h"

class TMarksPage : public TBoardPage {
 public:
  void Refresh(TDoc& doc) override;
  void LayoutControls(int width, int height) override { List->SetBounds(0, 0, width, height); }

  TBoardList* const List;
  TField& GetMark(int index) const { return *shown_[static_cast<size_t>(index)].Field; }
  TField& GetCurrent() const { return GetMark(List->GetItemIndex()); }
  TList<TField*> GetSelected() const;
  void RememberNeighbour(TDoc& doc);  // of the selected ones, which are about to go

 protected:
  TMarksPage(TComponent* owner, TGeneralFlag sortFlag, int goToCommand, int deleteCommand);

  virtual const TList<TField*>& CollectMarks(TDoc& doc) = 0;  // in the order of the text
  virtual std::u16string GetName(const TField& mark) = 0;
  virtual bool ComesBefore(const std::u16string& a, const std::u16string& b) = 0;
  virtual void MarksChanged() {}
  void Choose(const TDoc& doc, int index);
  const std::u16string& NameOf(int index) const { return shown_[static_cast<size_t>(index)].Name; }

 private:
  struct TMark {
    TField* Field;
    uint32_t Handle;
    std::u16string Code, Name;
  };
  struct TMemory {
    uint32_t Chosen = 0;  // a handle
    int TopRow = 0;
  };
  void Refill(TDoc& doc, const TList<TField*>& marks);
  void PreviewMark(TDoc& doc, int index);

  const TGeneralFlag sortFlag_;
  std::vector<TMark> inText_, shown_;
  int32_t serial_ = 0;
  bool sorted_ = false;
  TPerDocument<TMemory> memories_;
};
