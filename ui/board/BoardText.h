// The text with links in which a page describes something, and what helps to write one
// (ui/framework/viewers/HyperText.h). Whatever comes from a document goes into it through Plain.
#pragma once

#include "ui/board/BoardPage.h"
#include "ui/framework/viewers/HyperBox.h"

class TBoardText : public THyperBox {
 public:
  // It has groups that fold, each with a bit that says that it is open. The link of a group's sign has its number.
  TBoardText(TBoardPage* page, uint8_t& groups, int groupCount);

  // Each document has its own place in it. The links hold for the document as it is now: after an edit they do nothing
  // until the text is shown anew.
  void ShowText(TDoc& doc, const std::string& text);

  std::function<void(TDoc& doc, int id, int id2)> OnFollow;
  std::function<void(TDoc& doc, int id, int id2)> OnPreview;  // the mouse rests on a link

  void Follow(int id, int id2 = 0);

 protected:
  TPopupMenu* GetPopupMenu() override;

 private:
  TDoc* GetDocument() const;  // null unless the text describes the active one as it is

  uint8_t& groups_;
  const int groupCount_;
  std::string text_;
  int32_t serial_ = 0, editCount_ = 0;
  TPerDocument<int> topLines_;
};

std::string Plain(std::u16string_view text);
std::string Bold(std::string_view text);
std::string Gray(std::string_view text);
std::string GroupHeading(int group, std::string_view title, bool open);  // with the end of its line
std::string CheckBoxLink(int id, bool checked, std::string_view text);
// Puts the texts where the pattern has "%s" or "%d", in their order.
std::string Fill(std::string_view pattern, std::initializer_list<std::string> texts);
