// Drop-down menus whose entries are pictures of what they will do, side by side in columns.
#pragma once

#include "commands/toolbars/ToolbarMenus.h"

struct TGalleryEntry {
  SIZE Picture;  // pixels
  std::function<void(TCanvas& canvas, const RECT& picture)> Paint;
  std::u16string Caption;  // below it; may be empty
  bool Current = false;    // the selection has it
  std::function<void()> Click;
};
void AddGalleryEntry(TMenuItem& items, TGalleryEntry entry);
int GetGalleryEntryHeight(int pictureHeight, bool withCaption);

// A gallery has as many rows as there is room for below or above the button, and columns of equal length.
int CountGalleryRows(int entryHeight, const RECT& button);
void ArrangeMenuColumns(TMenuItem& items, int maxRows);

void AddColumnPresets(TMenuItem& items, const TDropDownCall& call);
void AddTableGallery(TMenuItem& items, const TDropDownCall& call);
void AddListGallery(TMenuItem& items, const TDropDownCall& call);
