#include "document/layout/EditedHeader.h"

TEditedHeaderLayout::TEditedHeaderLayout(TDocLayout& doc) : doc_(doc), range_(doc.GetEditedFieldRange()) {
  for (int par = range_.Start.Par; par <= range_.End.Par; par++) {
    for (TShape* shape : doc.Pars[par]->AnchoredShapes()) shapes_.emplace_back(shape, shape->Rect);
    layouts_.push_back(doc.Pars[par]->DetachLayout());
  }
}

TEditedHeaderLayout::~TEditedHeaderLayout() {
  int par = range_.Start.Par;
  for (auto& layout : layouts_) doc_.Pars[par++]->RestoreLayout(std::move(layout));
  doc_.FieldsMoved(range_.Start.Par, range_.End.Par);
  if (doc_.EditedPage >= doc_.PageCount()) return;
  TPage* page = doc_.Pages[static_cast<size_t>(doc_.EditedPage)].get();
  for (const auto& [shape, rect] : shapes_) {
    if (!page->Shapes.Contains(shape)) continue;
    shape->Rect = rect;
    shape->PlacedPage = page;
  }
}
