// What documents give to the rooms below them when the program starts.
#include "document/model/Borders.h"
#include "document/model/DocModel.h"
#include "foundation/text/Encoding.h"

namespace {

// Callers that know only TFormatTables reach lists and borders through this adapter. The integers
// are handles, looked up afresh at each call; nothing is kept here.
class TDocFormatTables : public TFormatTables {
 public:
  TListKind GetListKind(int32_t list) const override {
    const TAutoList* autoList = Find(list);
    // Where no list is found for the handle, the caller still gets a usable answer: bullets here,
    // a default TParFormat in GetLevelFormat.
    return autoList ? autoList->GetListKind() : lkBullets;
  }
  TParFormat GetLevelFormat(int32_t list, int32_t level) const override {
    const TAutoList* autoList = Find(list);
    return autoList ? autoList->Level(level).ParFormat : TParFormat();
  }
  std::array<TBorderLook, 5> GetBorderLooks(int32_t borders) const override {
    std::array<TBorderLook, 5> looks;
    for (size_t side = 0; side < looks.size(); side++) {
      const TBorder& border = GetBorderSet(borders).Borders[side];
      looks[side] = {border.Width, border.Style, border.Color};
    }
    return looks;
  }

 private:
  static const TAutoList* Find(int32_t list) { return TAutoList::FromHandle(static_cast<uint32_t>(list)); }
};

}  // namespace

void StartDocument() {
  // Static because FormatTables keeps its address after this function returns; an ordinary local
  // would leave that pointer dangling.
  static const TDocFormatTables tables;
  FormatTables = &tables;
  SetDefaultLanguage(static_cast<int32_t>(UserLocale));
}
