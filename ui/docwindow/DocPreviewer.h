// Shows what a file holds without opening it for the user: clips, templates, the file dialogs.
// It asks nothing and says nothing, fetches no linked picture, keeps no lock, and enters no list of recent files.
#pragma once

#include <memory>
#include <string_view>

#include "formats/Document.h"

class TDocPreviewer {
 public:
  // False for what is damaged, no ordinary file, or encrypted with none of the KnownPasswords. The document loaded
  // before goes in any case.
  bool Load(std::u16string_view fileName, int format = AnyFormat, bool propertiesOnly = false);
  void Unload() { Doc.reset(); }

  // Draws on a bitmap filled with the colour of paper. With fit the text is as wide as the bitmap; without, the zoom is
  // 100 % and the bitmap becomes as large as the screen, or as the page with a margin.
  void RenderFirstPage(TBitmap& bitmap, bool fit);

  std::unique_ptr<TDoc> Doc;  // null unless one is loaded
};
