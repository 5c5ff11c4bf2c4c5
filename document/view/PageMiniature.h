// A small drawing of a page with its margins, columns and lines, for the dialogs that change them.
#pragma once

#include "document/model/Sections.h"
#include "foundation/graphics/Canvas.h"

enum TMiniatureText : uint8_t { mtBody, mtHeadingAndBody, mtHeadingBodyAndFooting, mtEnvelope };

struct TMiniaturePageNumber {
  bool AtTop = false;
  uint8_t Alignment = 2;  // 0 left, 1 centre, 2 right, 3 inside, 4 outside
};

struct TPageMiniature {
  TPageSetup PageSetup;
  TMiniatureText Text = mtBody;
  bool Frame = true;
  const TMiniaturePageNumber* PageNumber = nullptr;
  const TSectionFormat* Section = nullptr;  // shows its columns, and one page
};

// Over the canvas's brush. Where measures are unset, because they differ, only the background is drawn.
void PaintPageMiniature(TCanvas& canvas, const RECT& rect, const TPageMiniature& miniature);
