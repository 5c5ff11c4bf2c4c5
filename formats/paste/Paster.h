// One paste, inside of an action. It chooses the way of what was copied (Paste.cpp): that of text is in PasteText.cpp,
// that of plain text in PasteLines.h, those into tables in PasteCells.h. Where it goes to several places, these are
// served from the last to the first, so that those before stay where they are.
#pragma once

#include <optional>
#include <vector>

#include "editing/formatting/PastedLists.h"
#include "formats/paste/FilePages.h"
#include "formats/paste/PastedContent.h"

// Text that names no objects is read once for all places alike.
struct TRepeatedText {
  TTextBlock Block;
  TPlaceKind Place;
};

struct TDelivery {         // what is known of text on its way
  TPastedText Text{};      // when it was read for this place
  bool ComesBack = false;  // to where it was
  bool IsMoved = false;    // within the document
  bool Replaces = false;   // what was selected, and may be gone by now
  TPlaceInList Item{};     // when that began with one
  bool TakesMark = false;  // that of the last paragraph it replaces, which is no longer selected
  std::optional<TRepeatedText>* Repeated = nullptr;
};
struct TArrived {
  std::optional<TParFormat> LastPar{};  // when the text has one
  bool StandsBelow = false;             // the paragraph at whose end the caret was
};

class TPaster {
 public:
  TPaster(TDocFiles& doc, TPastedContent& content) : doc_(doc), content_(content) {}
  void Run();
  bool LostHeaders() const { return lostHeaders_; }

  // At the caret, or in the place of the selection. The cells of a table get their text so, too.
  TArrived PasteAtCaret(const TPasteData& data, TInsertFlags flags = {}, TDelivery delivery = {});
  // The same, and what stands round it decides whether words or paragraphs come. Several places are served so, too.
  void PasteHere(std::optional<TRepeatedText>* repeated = nullptr);
  void PasteText(std::optional<TRepeatedText>* repeated = nullptr);
  void PasteIntoRanges();
  TInsertFlags FlagsAtOnePlace() const;

 private:
  void ChooseWay();
  bool PasteInTable();  // false when it is text alone that comes
  void FitPages();
  TArrived PasteTextAtCaret(const TPasteData& data, TInsertFlags flags, TDelivery delivery);
  void PasteLink();
  void PasteShapes();
  void PasteColumnBlock();
  void StepAside();

  TDocFiles& doc_;
  TPastedContent& content_;
  TPagesAround around_;  // the place that is served now
  bool lostHeaders_ = false;
  std::vector<TShape*> floating_;  // that were pasted
  bool takesLine_ = false;         // which was made for what comes
  bool hasOthers_ = false;         // places before this one, which may not move
};
