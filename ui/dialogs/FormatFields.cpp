/*
 * Turns stored property values into what controls show and back again, with Unset as a grayed box,
 * an empty choice or an undefined number. A dialog constructs a field with the value it has and
 * later reads it with GetProperty or GetTwips, so an untouched mixed value comes back as Unset.
 * The sample keeps copies of the formats it is given and, at each painting, applies them to a
 * small document of its own.
 */
#include "ui/dialogs/FormatFields.h"

#include "document/model/Sections.h"
#include "formats/Document.h"
#include "foundation/graphics/ScreenMeasures.h"
#include "foundation/managers/Colors.h"
#include "foundation/text/Units.h"
#include "platform/Look.h"

TPropertyBox::TPropertyBox(TComponent* owner, std::string_view caption, int32_t value) : TCheckBox(owner) {
  SetCaption(caption);
  // The grayed state can be reached only if the value was mixed to begin with; a property that is
  // on or off can't be made mixed.
  AllowGrayed = value == Unset;
  SetState(value == Unset ? cbGrayed : value ? cbChecked : cbUnchecked);
}

TChoiceBox::TChoiceBox(TComponent* owner, std::initializer_list<const char*> names, int32_t value) : TComboBox(owner) {
  SetStyle(csDropDownList);
  for (const char* name : names) Items.Add(name);
  SetItemIndex(value == Unset ? -1 : value);
}

// ---- Lengths

TLengthEdit::TLengthEdit(TComponent* owner, int32_t twips, int32_t min, int32_t max, TUnit unit)
    : TUpDownEdit(owner), unit_(unit) {
  // The limits must be in place before SetTwips, which widens them if the given length lies
  // outside.
  Min = ToShown(min);
  Max = ToShown(max);
  if (unit == Points) {
    SetTailString(" pt");
    Increment = 100;
  } else {
    UseMeasureUnit();
    const TMeasureUnit user = GetMeasureUnit();
    Increment = user == muCentimetres || user == muInches ? 10 : 100;
  }
  SetTwips(twips);
}

int32_t TLengthEdit::ToShown(int32_t twips) const {
  return unit_ == Points ? TwipsToUnit(twips, muPoints) : TwipsToMeasureUnits(twips);
}

void TLengthEdit::SetTwips(int32_t twips) {
  given_ = twips;
  // An unset length leaves the limits as they are, since Unset is no measure to convert.
  if (twips == Unset) return SetUndefined(true);
  Min = std::min(Min, ToShown(twips));  // what a document has may stay
  Max = std::max(Max, ToShown(twips));
  SetValue(ToShown(twips));
}

// Converting to the shown unit rounds, so converting back could change a length nobody touched. As
// long as the field shows what given_ would show, given_ itself is returned.
int32_t TLengthEdit::GetTwips() const {
  if (IsUndefined()) return Unset;
  if (given_ != Unset && ToShown(given_) == GetValue()) return given_;
  return unit_ == Points ? UnitToTwips(GetValue(), muPoints) : MeasureUnitsToTwips(GetValue());
}

// ---- Colours

TColorBox::TColorBox(TComponent* owner, TDocColor color, const char* automatic) : TComboBox(owner) {
  SetStyle(csOwnerDrawFixed);
  colors_.assign(BasicColors.begin(), BasicColors.end());
  // A colour outside the basic ones is added at the end, so that it can be shown and returned.
  // Items are filled in the order of colors_, which lets one index serve both.
  if (color != Unset && std::find(colors_.begin(), colors_.end(), color) == colors_.end()) colors_.push_back(color);
  for (const TDocColor item : colors_) Items.Add(item == AutoColor ? std::string(automatic) : GetColorName(item));
  SetItemIndex(color == Unset ? -1
                              : static_cast<int>(std::find(colors_.begin(), colors_.end(), color) - colors_.begin()));
}

TDocColor TColorBox::GetProperty() const {
  const int index = GetItemIndex();
  return index < 0 ? Unset : colors_[static_cast<size_t>(index)];
}

void TColorBox::DrawItem(int index, const RECT& rect, UINT state) {
  Canvas.FillRect(rect);
  if (index < 0) return;
  const int inset = LookPixels(4), height = rect.bottom - rect.top;
  // The swatch is half as wide again as it is high: in a row 24 high with an inset of 4, it
  // measures 24 by 16.
  const RECT square{rect.left + inset, rect.top + inset, rect.left + inset + (height - 2 * inset) * 3 / 2,
                    rect.bottom - inset};
  const TDocColor color = colors_[static_cast<size_t>(index)];
  FillRoundRect(Canvas.GetHandle(), square, LookPixels(2),
                color == AutoColor ? Look().Field : static_cast<COLORREF>(color), Look().Border);
  Canvas.Brush.SetStyle(bsClear);
  Canvas.TextOutW(square.right + LookPixels(6), Canvas.TextTopInRect(rect), Items.GetW(index));
}

// ---- The sample

TFormatSample::TFormatSample(TComponent* owner) : TCustomControl(owner) {
  SetSize(ScaleDialogUnit(380), ScaleDialogUnit(60));
}

void TFormatSample::ShowChar(const TCharFormat& format) {
  charFormat_ = format;
  // Properties that are mixed get default values, in the sample alone.
  FillUnsetCharProps(charFormat_, DefaultCharFormat());
  Invalidate();
}

// Nothing sets paragraphs_ back, so from the first call on Paint uses the text with three
// paragraphs.
void TFormatSample::ShowPar(const TCharFormat& charFormat, const TParFormat& parFormat) {
  ShowChar(charFormat);
  parFormat_ = parFormat;
  paragraphs_ = true;
}

void TFormatSample::Paint() {
  const RECT client = GetClientRect();
  FillRoundRect(Canvas.GetHandle(), client, Look().Radius, RGB(255, 255, 255), Look().Border);
  const HDC dc = Canvas.GetHandle();

  TDoc doc;
  doc.LoadBytes(
      paragraphs_
          ? "{\\rtf1\\ansi\\uc1{\\colortbl;\\red170\\green170\\blue170;}\\fs14\\cf1 Paragraphe pr\\u233?c\\u233?dent, "
            "qui se termine avant celui que vous mettez en forme ici.\\par\\cf0 Voici le paragraphe en "
            "question. Ses retraits, son alignement et ses espacements sont ceux que vous avez choisis, et il "
            "est assez long pour montrer l'interligne.\\par\\cf1 Paragraphe suivant, qui commence apr\\u232?s lui.}"
          : "{\\rtf1\\ansi Portez ce vieux whisky au juge blond.}");
  TPageSetup& setup = doc.Sections[0]->PageSetup;
  const int margin = PixelsToTwips(LookPixels(10));
  setup.Width = PixelsToTwips(client.right);
  setup.Height = PixelsToTwips(client.bottom);
  setup.Left = setup.Right = margin;
  setup.Top = setup.Bottom = margin / 2;
  // Centres one line of text. cpSize times 12 is 1.2 times the font size in twips: 24 half points
  // are 240 twips, and the line takes 288. On a page 900 high, the top margin becomes 306.
  if (!paragraphs_) setup.Top = std::max(setup.Top, (setup.Height - charFormat_[cpSize] * 12) / 2);
  setup.HeaderDistance = setup.FooterDistance = 0;
  doc.StructureChanged();
  if (paragraphs_) {
    TParFormat format = parFormat_;
    // These are taken out because styles, lists and tables of the real document have no
    // counterpart here, and a page break would push the paragraph off the one page that is
    // painted.
    for (const TParProp own : {ppStyle, ppList, ppListLevel, ppInTable, ppTabs, ppPageBreakBefore})
      format.Set(own, Unset);
    // Index 1 is the paragraph in question, between its two gray neighbours.
    const TFragment middle = doc.GetParRange(std::min(1, doc.Pars.Count() - 1));
    doc.FormatFont(middle, charFormat_);
    doc.FormatParagraphs(middle, format);
  } else {
    doc.FormatFont(doc.GetMainTextRange(), charFormat_);
    doc.FormatParagraphs(doc.GetMainTextRange(), {{ppAlignment, paCenter}});
  }
  doc.PaginateAll();
  const int saved = SaveDC(dc);
  // Keeps the page from painting over the border; RestoreDC then lifts the clipping.
  IntersectClipRect(dc, Look().Line, Look().Line, client.right - Look().Line, client.bottom - Look().Line);
  doc.PaintPage(0, dc, 0, 0);
  RestoreDC(dc, saved);
}
