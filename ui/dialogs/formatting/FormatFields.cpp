/*
 * Provides the fields and samples that the formatting dialogs are built from. A field is given a
 * property, shows Unset as grey or empty, and returns Unset until a value is chosen, so mixed text
 * isn't altered unasked. Lengths go in and out as twips while the field counts in the unit shown,
 * and colours are kept in a list parallel to the items. A sample builds a small document at each
 * painting, lets its Write callback fill it, then lays it out and draws it; ShowChar and ShowPar
 * store the formats and choose that callback.
 */
#include "ui/dialogs/formatting/FormatFields.h"

#include "document/model/Sections.h"
#include "formats/Document.h"
#include "foundation/core/ValueScope.h"
#include "foundation/graphics/ScreenMeasures.h"
#include "foundation/managers/Colors.h"
#include "foundation/managers/Fonts.h"
#include "foundation/settings/ColorModes.h"
#include "foundation/text/Units.h"
#include "platform/Look.h"

TPropertyBox::TPropertyBox(TComponent* owner, std::string_view caption, int32_t value) : TCheckBox(owner) {
  SetCaption(caption);
  // The grey state can be reached by clicking if the value was mixed at the start. Otherwise the
  // box switches between on and off.
  AllowGrayed = value == Unset;
  SetState(value == Unset ? cbGrayed : value ? cbChecked : cbUnchecked);
}

TChoiceBox::TChoiceBox(TComponent* owner, std::initializer_list<const char*> names, int32_t value) : TComboBox(owner) {
  SetStyle(csDropDownList);
  for (const char* name : names) Items.Add(name);
  SetItemIndex(value == Unset ? -1 : value);
}

// The index is the value itself. An item with Unset as its object is the blank entry that allows a
// choice to be withdrawn.
int32_t TChoiceBox::GetProperty() const {
  const int index = GetItemIndex();
  return index < 0 || Items.GetObject(index) == Unset ? Unset : index;
}

TFontBox::TFontBox(TComponent* owner, std::u16string_view name, const char* none) : TComboBox(owner) {
  SetStyle(csDropDownList);
  SetWidth(ScaleDialogUnit(190));
  Items.Add(none);
  for (const TRegFont* font : FontManager->GetOfferedFonts()) Items.AddW(font->Name);
  const int index = name.empty() ? 0 : Items.IndexOfW(name);
  // A font that isn't offered, such as one named in a document but not installed, is added to the
  // list so that it stays chosen. Item 0 stands for no font.
  SetItemIndex(index >= 0 ? index : Items.AddW(name));
}

// ---- Lengths

TLengthEdit::TLengthEdit(TComponent* owner, int32_t twips, int32_t min, int32_t max, TUnit unit)
    : TUpDownEdit(owner), unit_(unit) {
  // Min, Max and Increment count in the unit shown, not in twips, so the limits are converted
  // first.
  Min = ToShown(min);
  Max = ToShown(max);
  if (unit == Points) {
    SetTailString(" pt");
    Increment = 100;
  } else {
    UseMeasureUnit();
    const TMeasureUnit user = GetMeasureUnit();
    // Centimetres and inches are large units, so their arrows take a step ten times finer than the
    // others.
    Increment = user == muCentimetres || user == muInches ? 10 : 100;
  }
  SetTwips(twips);
}

int32_t TLengthEdit::ToShown(int32_t twips) const {
  return unit_ == Points ? TwipsToUnit(twips, muPoints) : TwipsToMeasureUnits(twips);
}

// Remembers the exact twips for GetTwips. The limits are widened before the value is set, as it
// could otherwise fall outside them.
void TLengthEdit::SetTwips(int32_t twips) {
  given_ = twips;
  if (twips == Unset) return SetUndefined(true);
  Min = std::min(Min, ToShown(twips));  // what a document has may stay
  Max = std::max(Max, ToShown(twips));
  SetValue(ToShown(twips));
  ShowAuto();
}

int32_t TLengthEdit::GetTwips() const {
  if (IsUndefined()) return Unset;
  // Where the automatic value is negative, a negative entry can't be a real distance and is read
  // as automatic.
  if (auto_ < 0 && auto_ != Unset && GetValue() < 0) return auto_;
  // Shown values are rounded, so an untouched field returns what it was given. With two decimals,
  // 1000 twips would show as 1.76 cm and come back as 998, and merely pressing OK would alter the
  // document.
  if (given_ != Unset && ToShown(given_) == GetValue()) return given_;
  return unit_ == Points ? UnitToTwips(GetValue(), muPoints) : MeasureUnitsToTwips(GetValue());
}

// Gives one value the meaning "automatic": it may be typed as a word or reached with the arrows,
// and appears as a word. Min is lowered because this value may lie below the normal range.
void TLengthEdit::TakeAuto(int32_t twips) {
  auto_ = twips;
  Min = std::min(Min, ToShown(twips));
  OnParse = [this](std::string_view text, int32_t& value) {
    if (!IsAutoText(text)) return false;
    value = ToShown(auto_);
    return true;
  };
  OnStep = [this](TComponent*) {
    ShowAuto();
    SelectAll();
  };
  ShowAuto();
}

void TLengthEdit::ShowAuto() {
  if (auto_ == Unset || IsUndefined() || GetValue() != ToShown(auto_)) return;
  // Changing the caption would otherwise count as typing. The value underneath stays what it was,
  // and the scope puts LiveCommit back at the end.
  const TValueScope quiet(LiveCommit, false);
  SetCaption("Auto");
}

void LetMixedBeEmptied(const TComponent& form) {
  for (TComponent* component : form.GetOwned()) {
    // The |= keeps a permission that a field already has. Fields with a value don't gain one, so
    // clearing them isn't taken for a mixed state.
    if (auto* field = dynamic_cast<TValEdit*>(component)) field->MayBeEmpty |= field->IsUndefined();
  }
}

// ---- Colours

TColorBox::TColorBox(TComponent* owner, TDocColor color, const char* automatic) : TComboBox(owner) {
  SetStyle(csOwnerDrawFixed);
  // The label decides the swatch: the exact word "Automatique" gives the colour of text, and
  // another label the colour of paper. A reworded label would change the swatch too.
  const TColorRole look = std::string_view(automatic) == "Automatique" ? crText : crPaper;  // or it means "none"
  automatic_ = {AutoColor, automatic, static_cast<TDocColor>(ColorManager->ActivePalette()[look])};
  Choose(color);
}

// The items are made anew: the palette may have changed.
void TColorBox::Choose(TDocColor color) {
  chosen_ = color;
  colors_.clear();
  Items.Clear();
  const auto add = [this](TDocColor value, const std::string& name) {
    // colors_ and Items must grow together, since an index in one is used in the other. A value
    // that is already listed is skipped, so a palette colour isn't repeated when it is the chosen
    // one.
    if (value == Unset || std::ranges::count(colors_, value)) return;
    colors_.push_back(value);
    Items.Add(name);
  };
  // Must come first: DrawItem takes item 0 for the automatic colour.
  add(automatic_.Value, automatic_.Caption);
  for (const TDocColor value : ColorPalette) add(value, GetColorName(value));
  // A colour from outside the palette gets an item of its own, so it can be shown as chosen.
  add(color, GetColorName(color));
  if (mayBeUnset_) {
    colors_.push_back(Unset);
    Items.Add("");
  }
  SetItemIndex(color == Unset ? -1 : static_cast<int>(std::ranges::find(colors_, color) - colors_.begin()));
}

void TColorBox::LetBeUnset() {
  mayBeUnset_ = true;
  Choose(chosen_);
}

void TColorBox::Change() {
  // Stored before the base class tells the listeners, which read the colour at that point. With no
  // item selected the last choice stands.
  if (GetItemIndex() >= 0) chosen_ = colors_[static_cast<size_t>(GetItemIndex())];
  TComboBox::Change();
}

void TColorBox::DropDown() {
  // The list of the combo box is closed at once and the colour palette opens at the field in its
  // place.
  SetDroppedDown(false);
  RECT field;
  GetWindowRect(GetHandle(), &field);
  std::vector<TSpecialColor> specials = {automatic_};
  if (mayBeUnset_) specials.push_back({Unset, "(non précisée)"});
  const std::optional<TDocColor> color = TColorPal(specials, chosen_).DropDown(field);
  // Without a pick the old colour is chosen again and no change is reported. Even then the items
  // are rebuilt.
  Choose(color.value_or(chosen_));
  if (color) Change();
}

void TColorBox::DrawItem(int index, const RECT& rect, UINT state) {
  Canvas.FillRect(rect);
  if (index < 0) return;
  const int inset = LookPixels(4), height = rect.bottom - rect.top;
  // The swatch is half as wide again as it is high: with a height of 24 and an inset of 4 it is 16
  // high and 24 wide.
  const RECT square{rect.left + inset, rect.top + inset, rect.left + inset + (height - 2 * inset) * 3 / 2,
                    rect.bottom - inset};
  const auto item = static_cast<size_t>(index);
  // Item 0 is painted with a substitute, as AutoColor is no colour to fill with. The blank entry
  // for Unset has no swatch.
  if (const TDocColor swatch = item == 0 ? automatic_.Swatch : colors_[item]; swatch != Unset)
    FillRoundRect(Canvas.GetHandle(), square, LookPixels(2), static_cast<COLORREF>(swatch), Look().Border);
  Canvas.Brush.SetStyle(bsClear);
  Canvas.TextOutW(square.right + LookPixels(6), Canvas.TextTopInRect(rect), Items.GetW(index));
}

// ---- Samples

void TDocSample::Paint() {
  const RECT client = GetClientRect();
  const HDC dc = Canvas.GetHandle();
  FillRoundRect(dc, client, Look().Radius, ColorManager->ActivePalette()[crPaper], Look().Border);
  TDoc doc;
  // An empty RTF text gives the new document the section whose page is set up next.
  doc.LoadBytes("{\\rtf1 }");
  TPageSetup& setup = doc.Sections[0]->PageSetup;
  const int margin = PixelsToTwips(LookPixels(10));
  setup.Width = PixelsToTwips(client.right);
  setup.Height = PixelsToTwips(client.bottom);
  setup.Left = setup.Right = margin;
  setup.Top = setup.Bottom = margin / 2;
  setup.HeaderDistance = setup.FooterDistance = 0;
  // Called once the page has the size of the control, so the callback can adjust the margins and
  // measure against the page.
  if (Write) Write(doc);
  doc.StructureChanged();
  doc.RenumberLists();
  // Needs the structure and the list numbers to be settled, as both affect where lines break, and
  // PaintPage needs the finished page.
  doc.Paginate(0, 0);
  const int saved = SaveDC(dc);
  // Keeps text that runs over the page from being drawn across the frame.
  IntersectClipRect(dc, Look().Line, Look().Line, client.right - Look().Line, client.bottom - Look().Line);
  doc.PaintPage(0, dc, 0, 0);
  RestoreDC(dc, saved);
}

TFormatSample::TFormatSample(TComponent* owner) : TDocSample(owner) {
  SetSize(ScaleDialogUnit(380), ScaleDialogUnit(60));
}

void TFormatSample::ShowChar(const TCharFormat& format) {
  charFormat_ = format;
  // Mixed properties have no look of their own, so the sample shows them with their default
  // values.
  FillUnsetCharProps(charFormat_, DefaultCharFormat());
  Write = [this](TDoc& doc) { WriteWords(doc); };
  Invalidate();
}

void TFormatSample::ShowPar(const TCharFormat& charFormat, const TParFormat& parFormat) {
  ShowChar(charFormat);
  parFormat_ = parFormat;
  // Replaces the callback that ShowChar has just set. The sample is only marked for repainting by
  // then, so the painting to come uses this one.
  Write = [this](TDoc& doc) { WriteParagraphs(doc); };
}

void TFormatSample::WriteWords(TDoc& doc) const {
  doc.TypeText(Words.empty() ? u"Portez ce vieux whisky au juge blond." : Words);
  TPageSetup& setup = doc.Sections[0]->PageSetup;
  // Centres one line vertically. A line is taken as 12 twips for each half-point, so size 28 needs
  // 336, and on a page 900 high the top becomes (900 - 336) / 2 = 282.
  setup.Top = std::max(setup.Top, (setup.Height - charFormat_[cpSize] * 12) / 2);
  doc.FormatFont(doc.GetMainTextRange(), charFormat_);
  doc.FormatParagraphs(doc.GetMainTextRange(), {{ppAlignment, paCenter}});
}

void TFormatSample::WriteParagraphs(TDoc& doc) const {
  doc.TypeText(
      u"Paragraphe précédent, qui se termine avant celui que vous mettez en forme ici.\rVoici le paragraphe en "
      u"question. Ses retraits, son alignement et ses espacements sont ceux que vous avez choisis, et il est assez "
      u"long pour montrer l'interligne.\rParagraphe suivant, qui commence après lui.");
  constexpr int smallSize = 14, lineOfSize = 12;  // half-points, and the height of a line for each
  doc.FormatFont(doc.GetMainTextRange(), {{cpSize, smallSize}, {cpColor, RGB(170, 170, 170)}});
  TParFormat format = parFormat_;
  // These depend on the document around the paragraph or could move it off the single page that is
  // painted, so the sample does without them.
  for (const TParProp own : {ppStyle, ppInTable, ppTabs, ppPageBreakBefore, ppKeepWithNext, ppKeepTogether}) {
    format.Set(own, Unset);
  }
  format.Set(ppWidowControl, 0);  // whatever fits is shown
  // Its text is seen, however far down or aside it stands.
  const TPageSetup& setup = doc.Sections[0]->PageSetup;
  // In twips: two small lines of 14 half-points and one of its own at 14 give (28 + 14) * 12 =
  // 504.
  const int lines = (2 * smallSize + charFormat_[cpSize]) * lineOfSize;  // those above, and the first of its own
  const int room = std::max(0, setup.Height - setup.Top - setup.Bottom - lines);
  // Limits the space before to what the page has left, so a large distance can't push the
  // paragraph out of sight.
  format.Set(ppSpaceBefore, std::min(format[ppSpaceBefore], room));
  constexpr TParProp indents[] = {ppFirstIndent, ppLeftIndent, ppRightIndent};
  int aside = 0;
  for (const TParProp indent : indents) aside += std::max(0, format[indent]);
  const int most = setup.TextWidth() * 2 / 3;
  for (const TParProp indent : indents) {
    // Shrinks the indents in proportion if together they take more than two thirds of the width.
    // With 6000 twips of text width and two indents of 3000, most is 4000 and each becomes 2000.
    // Negative ones take no room and stay as they are.
    if (aside > most && format[indent] > 0) format.Set(indent, MulDiv(format[indent], most, aside));
  }
  // Paragraph 1 is the middle one. It is formatted after the whole text was made small and grey,
  // so its own format prevails.
  doc.FormatFont(doc.GetParRange(1), charFormat_);
  doc.FormatParagraphs(doc.GetParRange(1), format);
}

void TPageSample::Paint() {
  Canvas.Brush.SetColor(static_cast<TColor>(Look().Window));
  PaintPageMiniature(Canvas, GetClientRect(), Miniature);
}
