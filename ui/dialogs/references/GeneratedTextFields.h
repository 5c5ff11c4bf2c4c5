// Fields that the dialogs of tables of contents, indexes and index entries share.
#pragma once

#include "editing/fields/BookmarkNames.h"
#include "formats/Document.h"
#include "foundation/graphics/ScreenMeasures.h"
#include "ui/dialogs/formatting/FormatFields.h"

// The document's bookmarks, behind an entry that stands for none of them.
class TBookmarkBox : public TChoiceBox {
 public:
  TBookmarkBox(TComponent* owner, TDoc& doc, std::u16string_view name, const char* none)
      : TChoiceBox(owner, {none}, 0) {
    SetWidth(ScaleDialogUnit(210));
    for (const std::u16string& each : GetBookmarkNames(doc)) Items.AddW(each);
    const int index = name.empty() ? 0 : Items.IndexOfW(name);
    SetItemIndex(index >= 0 ? index : Items.AddW(name));
  }
  std::u16string GetBookmark() const { return GetItemIndex() > 0 ? Items.GetW(GetItemIndex()) : std::u16string(); }
};

inline TChoiceBox* NewLeaderBox(TComponent* owner, int leader) {
  return new TChoiceBox(owner, {"(aucun)", "..........", "----------", "__________"}, leader);
}

inline TEdit* NewTextField(TComponent* owner, std::u16string_view text, int width = 210) {
  auto* field = new TEdit(owner);
  field->SetWidth(ScaleDialogUnit(width));
  field->SetTextW(text);
  return field;
}

// Makes the empty text of a TDocSample a whole document, which can have several pages, with the styles of another one.
inline void PrepareSample(TDoc& sample, const TStyleList& styles) {
  sample.Pars[0]->Content.AddTag(tkChar, scParEnd);
  sample.Pars[0]->ContentChanged();
  sample.Styles = styles;
  for (int i = 0; i < styles.Count(); i++) {
    for (const TParProp own : {ppList, ppTabs, ppPageBreakBefore}) sample.Styles[i]->ParFormat.Set(own, Unset);
  }
}
