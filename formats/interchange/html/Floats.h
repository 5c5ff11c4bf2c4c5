// What stands beside the text or on a picture on paper, as far as a page of any width and height can keep it.
#pragma once

#include <map>
#include <set>
#include <vector>

#include "formats/Document.h"

namespace html {

class TFloats {
 public:
  explicit TFloats(TDoc& doc);  // lays the document out when it has floating pictures, and frees the layout again

  TShapeAlign SideOf(const TShape& picture) const;    // where it is nearest; in the middle only between the lines
  bool StandsUnderText(const TShape& picture) const;  // of its own paragraph, between this one and the next
  // A picture in front of the text or behind it that lies on another one belongs to that.
  bool LiesOnAnother(const TShape& picture) const;
  std::vector<TShape*> LyingOn(const TShape& picture) const;  // the lowest first
  std::string PlaceOnAnother(const TShape& picture) const;    // declarations
  int32_t OutdentOf(const TShape& picture) const;             // how far it stands out at the left of the text
  // A picture that stands below another one on paper doesn't get beside it in a wide window, where lines are few. Its
  // paragraph waits for the end of the other one too, if it begins below that: steps keep their pictures beside them.
  std::string ClearOf(const TShape& picture) const;  // declarations
  std::string ClearOf(int par) const;
  // Something may float at the left of the paragraph, however wide the page is.
  bool MayStandBeside(int par) const { return besideFloats_.contains(par); }

 private:
  struct TPlace {
    RECT Rect;     // on the page
    int32_t Left;  // of the text around it
    int32_t Right;
    int32_t FirstLine;  // the end of its paragraph's; above everything when the anchor stands further down
    int Page;
    TShape* Below = nullptr;  // the picture on which it lies
  };
  void FindPlaces(TDoc& doc);
  void FindClearing(TDoc& doc);
  void FindTextBeside(TDoc& doc);

  std::map<const TShape*, TPlace> places_;
  std::vector<TShape*> lying_;  // the lowest first
  std::set<const TShape*> clearing_;
  std::map<int, std::set<TShapeAlign>> clearingPars_;
  std::set<int> besideFloats_;
};

}  // namespace html
