/*
 * Detaches the line layouts of an edited header or footer and notes its shapes' rectangles in the
 * constructor, and hands both back in the destructor, which needs the paragraphs at the same
 * indices as before.
 */
#include "document/layout/EditedHeader.h"

TEditedHeaderLayout::TEditedHeaderLayout(TDocLayout& doc) : doc_(doc), range_(doc.GetEditedFieldRange()) {
  for (int par = range_.Start.Par; par <= range_.End.Par; par++) {
    for (TShape* shape : doc.Pars[par]->AnchoredShapes()) shapes_.emplace_back(shape, shape->Rect);
    layouts_.push_back(doc.Pars[par]->DetachLayout());
  }
}

TEditedHeaderLayout::~TEditedHeaderLayout() {
  TPage* page = doc_.EditedPage < doc_.PageCount() ? doc_.Pages[static_cast<size_t>(doc_.EditedPage)].get() : nullptr;
  // That page may have another one now: then nobody edits this one any more.
  if (page && page->HeaderField != doc_.EditedField && page->FooterField != doc_.EditedField) return;
  int par = range_.Start.Par;
  for (auto& layout : layouts_) doc_.Pars[par++]->RestoreLayout(std::move(layout));
  doc_.FieldsMoved(range_.Start.Par, range_.End.Par);
  if (!page) return;
  for (const auto& [shape, rect] : shapes_) {
    // Asked before the pointer is used: a shape no longer on the page is left alone.
    if (!page->Shapes.Contains(shape)) continue;
    shape->Rect = rect;
    shape->PlacedPage = page;
  }
}
