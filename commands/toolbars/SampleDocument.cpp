/*
 * Builds a small document from given styles and paints or measures it with the same layout code as
 * a real one. Paragraphs are added first. Measuring and painting both lay the document out again
 * for their own width, so neither needs the other to have run.
 */
#include "commands/toolbars/SampleDocument.h"

#include <algorithm>

#include "foundation/graphics/Graphics.h"
#include "platform/Gdi.h"

TSampleDocument::TSampleDocument(const TStyleList& styles, int zoom) {
  doc_.Styles = styles;
  doc_.Zoom = zoom;
  // On a screen of 96 pixels per inch, zoom 150 gives a layout at 144.
  doc_.DpiX = doc_.DpiY = ScreenPixelsPerInch * zoom / 100;
}

void TSampleDocument::AddParagraph(std::u16string_view text, const TCharFormat& charFormat,
                                   const TParFormat& parFormat) {
  // The document starts with an empty paragraph, which the first call fills; scParEnd leaves it
  // non-empty, so later calls append.
  TPar& par = doc_.Pars[0]->Content.IsEmpty() ? *doc_.Pars[0] : *doc_.InsertPar(doc_.Pars.Count(), stMainText);
  par.Content.AddWholeFormat(charFormat);
  par.Content.AddText(text);
  par.Content.AddTag(tkChar, scParEnd);
  par.Format = DefaultParFormat();
  OverrideParProps(par.Format, parFormat);
  par.ContentChanged();
}

void TSampleDocument::LayOut(int width) {
  TPageSetup& page = doc_.Sections[0]->PageSetup;
  page.Left = page.Right = page.Top = page.Bottom = page.HeaderDistance = page.FooterDistance = 0;
  page.Width = doc_.PixelsToTwips(width);
  doc_.RenumberLists();
  doc_.ResetLayout();
  doc_.PaginateAll();
}

SIZE TSampleDocument::Measure(int maxWidth) {
  LayOut(maxWidth);
  SIZE size;
  for (int par = 0; par < doc_.Pars.Count(); par++) {
    for (const TLine* line : doc_.Pars[par]->Lines) {
      size.cx = std::max<int>(size.cx, line->GetPixelX(line->CharCount));
      size.cy = doc_.TwipsToPixelsY(line->Top) + line->GetPixelHeight();
    }
  }
  return size;
}

void TSampleDocument::Paint(HDC dc, const RECT& rect) {
  LayOut(rect.right - rect.left);
  const int saved = SaveDC(dc);
  // PaintPage is given no height, so the clip region does the cutting off; RestoreDC gives the
  // caller its own region back.
  IntersectClipRect(dc, rect.left, rect.top, rect.right, rect.bottom);
  doc_.PaintPage(0, dc, rect.left, rect.top);
  RestoreDC(dc, saved);
}
