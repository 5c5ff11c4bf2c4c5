// The font dialog: face, size, colours and effects of characters, with a sample.
#include "commands/toolbars/CommandBoxes.h"
#include "editing/Actions.h"
#include "editing/undo/StyleChange.h"
#include "formats/Document.h"
#include "foundation/graphics/DrawUtils.h"
#include "foundation/graphics/ScreenMeasures.h"
#include "foundation/managers/Fonts.h"
#include "foundation/settings/GeneralOptions.h"
#include "foundation/text/Encoding.h"
#include "foundation/text/Text.h"
#include "foundation/text/Units.h"
#include "platform/Look.h"
#include "ui/HelpTopics.h"
#include "ui/dialogs/DefaultButton.h"
#include "ui/dialogs/Dialogs.h"
#include "ui/dialogs/formatting/FormatFields.h"
#include "ui/framework/dialogs/MessageBoxes.h"

namespace {

constexpr size_t LongestSample = 60;

// Whatever changes in a field leads to Update, which redraws the sample from GetFormat. OK takes
// the same GetFormat, so the sample and the result can't drift apart.
class TFontForm : public TStdDlgForm {
 public:
  TFontForm(const TCharFormat& format, const std::u16string& words, TFormatExtent extent);
  bool ValidateFields() override;
  TCharFormat GetFormat() const;

 private:
  TPropertyBox* AddEffect(TCharProp prop, const char* caption);
  void ExcludeEachOther(TCharProp a, TCharProp b);
  void LetBeUnset();
  bool IsUnset(TCharProp prop, TEdit& field) const;
  void Update();
  int32_t GetSize() const;  // half-points, 0 for what is no size

  // The base of the result and the sign of what was mixed: a property without a field here comes
  // out as it went in.
  const TCharFormat given_;
  // With PartialFormat a property may be left out on purpose, so fields can be emptied even if
  // they started with a value.
  const TFormatExtent extent_;
  const std::u16string words_;  // of the sample
  TEdit* face_;
  TListBox* faces_;
  TEdit* size_;
  TListBox* sizes_;
  TComboBox* underline_;
  TColorBox *color_, *underlineColor_, *highlight_;
  TChoiceBox* position_;
  TUpDownEdit* scale_;
  TLengthEdit *spacing_, *kerning_;
  TUpDownEdit* offset_;
  std::vector<std::pair<TCharProp, TPropertyBox*>> effects_;
  TFormatSample* sample_;
};

// Sizes are counted in half-points, so 21 stands for ten and a half points.
std::string SizeText(int32_t halfPoints) { return DecimalText(halfPoints / 2.0); }

TFontForm::TFontForm(const TCharFormat& format, const std::u16string& words, TFormatExtent extent)
    : given_(format), extent_(extent), words_(words.substr(0, LongestSample)) {
  HelpContext = htFont;
  SetCaption("Police");
  const auto update = [this](TComponent*) { Update(); };

  // A typed name leads the list, and the arrow keys move through it while one types.
  face_ = new TEdit(this);
  faces_ = new TListBox(this);
  faces_->SetSize(ScaleDialogUnit(210), ScaleDialogUnit(130));
  for (const TRegFont* font : FontManager->GetOfferedFonts()) faces_->Items.AddW(font->Name);
  if (format[cpFont] != Unset) face_->SetTextW(FontManager->FontOf(format)->Name);
  faces_->SetItemIndex(faces_->Items.IndexOfW(face_->GetTextW()));
  face_->LinkedList = faces_;
  // The list writes into the edit field and isn't read for the result: GetFormat and
  // ValidateFields look at the text alone.
  faces_->OnClick = [this](TComponent*) { face_->SetTextW(faces_->GetSelectedTextW()); };
  face_->OnChange = [this](TComponent*) {
    // The list follows the first name that begins with what is typed, but the typed text isn't
    // completed. An empty text begins every name and so moves nothing.
    const int found = faces_->Items.IndexOfPrefixW(face_->GetTextW());
    if (found >= 0 && !face_->GetTextW().empty() && found != faces_->GetItemIndex()) faces_->SetItemIndex(found);
    Update();
  };

  size_ = new TEdit(this);
  size_->SetWidth(ScaleDialogUnit(64));
  sizes_ = new TListBox(this);
  sizes_->SetSize(ScaleDialogUnit(64), ScaleDialogUnit(130));
  for (const int32_t size : GeneralOptions.FontSizes) sizes_->Items.Add(SizeText(size));
  if (format[cpSize] != Unset) size_->SetCaption(SizeText(format[cpSize]));
  sizes_->SetItemIndex(sizes_->Items.IndexOfW(size_->GetTextW()));
  size_->LinkedList = sizes_;
  sizes_->OnClick = [this](TComponent*) { size_->SetTextW(sizes_->GetSelectedTextW()); };
  size_->OnChange = [this](TComponent*) {
    // Sizes need an exact match. By prefix, typing 1 on the way to 16 would already jump to 10 or
    // whichever size beginning with 1 comes first.
    const int found = sizes_->Items.IndexOfW(size_->GetTextW());
    if (found >= 0 && found != sizes_->GetItemIndex()) sizes_->SetItemIndex(found);
    Update();
  };

  underline_ = new TComboBox(this);
  underline_->SetStyle(csOwnerDrawFixed);
  // Draws the kind of line itself in place of its name. Nothing is drawn on the background when no
  // item is chosen or the item stands for Unset.
  underline_->OnDrawItem = [](TItemControl* list, int index, const RECT& rect, UINT) {
    list->Canvas.FillRect(rect);
    RECT sample = rect;
    InflateRect(&sample, -LookPixels(8), 0);
    const auto kind = index < 0 ? Unset : static_cast<int32_t>(list->Items.GetObject(index));
    if (kind == 0) list->Canvas.TextOutW(sample.left, list->Canvas.TextTopInRect(rect), u"Aucun");
    // Must follow FillRect, which needs the brush for the background. From here on the brush
    // carries the text colour for the line.
    list->Canvas.Brush.SetColor(list->Canvas.Font.GetColor());
    if (kind > 0) DrawUnderlinePreview(list->Canvas, sample, kind, false);
  };
  for (const int32_t code : UnderlineCodes) underline_->Items.AddObject(UnderlineName(code), code);
  if (format[cpUnderline] != Unset) underline_->SetItemIndex(IndexOfUnderline(format[cpUnderline]));
  underlineColor_ = new TColorBox(this, format[cpUnderlineColor], "Automatique");
  color_ = new TColorBox(this, format[cpColor], "Automatique");
  highlight_ = new TColorBox(this, format[cpHighlight], "Aucun");
  // TChoiceBox gives back the index as the value of the property, so these names must stand in the
  // order of the values of cpVertPos.
  position_ = new TChoiceBox(this, {"Normale", "Exposant", "Indice"}, format[cpVertPos]);
  for (TComboBox* box : {underline_, static_cast<TComboBox*>(underlineColor_), static_cast<TComboBox*>(color_),
                         static_cast<TComboBox*>(highlight_), static_cast<TComboBox*>(position_)}) {
    box->SetWidth(ScaleDialogUnit(150));
    box->OnChange = update;
  }

  scale_ = new TUpDownEdit(this);
  scale_->SetSepDigits(0);
  scale_->SetTailString(" %");
  scale_->Min = 1;
  scale_->Max = 600;
  if (format[cpScale] == Unset)
    scale_->SetUndefined(true);
  else
    scale_->SetValue(format[cpScale]);
  // The limits are 1584 points, written in twips at 20 to the point.
  spacing_ = new TLengthEdit(this, format[cpSpacing], -1584 * 20, 1584 * 20, TLengthEdit::Points);
  // A tenth of the step that TLengthEdit sets for points, as spacing between characters is
  // adjusted finely.
  spacing_->Increment = 10;
  offset_ = new TUpDownEdit(this);
  offset_->SetSepDigits(0);
  offset_->SetTailString(" pt");
  offset_->Increment = 1;
  offset_->Min = -1584;
  offset_->Max = 1584;
  if (format[cpOffset] == Unset)
    offset_->SetUndefined(true);
  else
    offset_->SetValue(format[cpOffset]);
  // The property counts half-points and the field takes twips, ten to each half-point: 24 becomes
  // 240 twips, which are 12 points. Unset is passed on as it is, since its product would look like
  // a length.
  kerning_ = new TLengthEdit(this, format[cpKerning] == Unset ? Unset : format[cpKerning] * 10, 0, 1584 * 20,
                             TLengthEdit::Points);
  for (TUpDownEdit* field : {scale_, static_cast<TUpDownEdit*>(spacing_), offset_, static_cast<TUpDownEdit*>(kerning_)})
    field->OnValChange = update;

  TLayout style = InColumn({AddEffect(cpBold, "&Gras"), AddEffect(cpItalic, "&Italique")});
  TLayout effects = InGrid(3, {AddEffect(cpStrikeout, "&Barré"), AddEffect(cpSmallCaps, "P&etites capitales"),
                               AddEffect(cpOutline, "&Contour"), AddEffect(cpDoubleStrikeout, "Barré &double"),
                               AddEffect(cpAllCaps, "Ma&juscules"), AddEffect(cpEmboss, "&Relief"),
                               AddEffect(cpShadow, "&Ombre"), Label(""), AddEffect(cpEngrave, "E&mpreinte")});
  // These need the boxes in effects_, so they come after the AddEffect calls above. Strikeout and
  // double strikeout can't be ticked together, nor can the two kinds of capitals or of relief.
  ExcludeEachOther(cpStrikeout, cpDoubleStrikeout);
  ExcludeEachOther(cpSmallCaps, cpAllCaps);
  ExcludeEachOther(cpEmboss, cpEngrave);
  // Relief rules out shadow and outline, but these two may still be combined with each other.
  for (const TCharProp relief : {cpEmboss, cpEngrave}) {
    ExcludeEachOther(relief, cpShadow);
    ExcludeEachOther(relief, cpOutline);
  }
  sample_ = new TFormatSample(this);

  Arrange(
      InColumn({InRow({InColumn({Label("&Police :"), face_, faces_}), InColumn({Label("&Taille :"), size_, sizes_}),
                       InColumn({InGroup("Style", std::move(style)), Label("Cou&leur :"), color_,
                                 Label("&Surlignage :"), highlight_})
                           .Growing()}),
                InRow({InGroup("Soulignage et position", InGrid(2, {Label("T&ype :"), underline_, Label("Co&uleur :"),
                                                                    underlineColor_, Label("Positio&n :"), position_})),
                       InGroup("Espacement",
                               InGrid(2, {Label("&Échelle :"), scale_, Label("Entre les c&aractères :"), spacing_,
                                          Label("Décalage :"), offset_, Label("Crénage à partir de :"), kerning_}))}),
                InGroup("Attributs", std::move(effects)), sample_}));
  faces_->SetTopIndex(std::max(0, faces_->GetItemIndex()));
  // Leaves up to three smaller entries in sight above the chosen size: item 10 is shown with item
  // 7 at the top.
  sizes_->SetTopIndex(std::max(0, sizes_->GetItemIndex() - 3));
  SetActiveControl(face_);
  // Looks at which fields are undefined at this moment, so it has to come after they were filled.
  LetMixedBeEmptied(*this);
  if (extent == PartialFormat) LetBeUnset();
  Update();
}

// Gives the fields a way back to no value, which a partial format needs in order to say that it
// doesn't touch a property. Without this, a colour once chosen could be replaced but not
// withdrawn.
void TFontForm::LetBeUnset() {
  underline_->Items.AddObject("", Unset);
  position_->LetBeUnset();
  for (TColorBox* box : {underlineColor_, color_, highlight_}) box->LetBeUnset();
  for (TUpDownEdit* field : std::initializer_list<TUpDownEdit*>{scale_, spacing_, offset_, kerning_})
    field->MayBeEmpty = true;
  for (const auto& [prop, box] : effects_) box->LetBeUnset();
}

// An empty field is an answer if the format may be partial or the text was mixed to begin with. In
// other cases it is an omission: ValidateFields rejects it and GetFormat keeps the given value.
bool TFontForm::IsUnset(TCharProp prop, TEdit& field) const {
  return field.GetTextW().empty() && (extent_ == PartialFormat || given_[prop] == Unset);
}

TPropertyBox* TFontForm::AddEffect(TCharProp prop, const char* caption) {
  auto* box = new TPropertyBox(this, caption, given_[prop]);
  box->OnClick = [this](TComponent*) { Update(); };
  // GetFormat collects the effects from this list, so a box that isn't entered here would have no
  // influence on the result.
  effects_.emplace_back(prop, box);
  return box;
}

// Wraps the click handlers that the two boxes already have, so exclusions add up: the box for
// cpEmboss ends with three, against engraving, shadow and outline. The innermost handler is that
// of AddEffect, so the sample is redrawn after the other boxes were cleared.
void TFontForm::ExcludeEachOther(TCharProp a, TCharProp b) {
  TPropertyBox* boxes[2] = {};
  for (const auto& [prop, box] : effects_) {
    if (prop == a) boxes[0] = box;
    if (prop == b) boxes[1] = box;
  }
  for (int i = 0; i < 2; ++i) {
    boxes[i]->OnClick = [self = boxes[i], other = boxes[1 - i], then = boxes[i]->OnClick](TComponent* sender) {
      // Clearing a box doesn't tick its partner, so both may be off.
      if (self->GetChecked()) other->SetChecked(false);
      then(sender);
    };
  }
}

// Accepts a comma or a point, and after it nothing, 0 or 5. "10,5" gives 2 * 10 + 1 = 21, "12"
// gives 24, while "10.25" and ".5" give 0, the latter because its whole part is missing.
int32_t TFontForm::GetSize() const {
  std::string text = size_->GetCaption();
  TrimSpacesA(text);
  std::replace(text.begin(), text.end(), ',', '.');
  const size_t point = text.find('.');
  const int whole = StrToIntDef(text.substr(0, point), 0);
  const std::string half = point == std::string::npos ? "" : text.substr(point + 1);
  if (whole < 1 || whole > 1638 || (half != "" && half != "0" && half != "5")) return 0;
  return 2 * whole + (half == "5");
}

// The field at fault gets the focus and the dialog stays open. The size is parsed loosely while
// one types, and this is where a text that is no size gets refused.
bool TFontForm::ValidateFields() {
  if (!IsUnset(cpSize, *size_) && !GetSize()) {
    size_->SetFocus();
    ShowWarning("La taille doit être un nombre compris entre 1 et 1638, avec ou sans demi-point.");
    return false;
  }
  int32_t font = 0;
  if (!IsUnset(cpFont, *face_) && !FontManager->ValidateFont(font, face_->GetTextW())) {
    face_->SetFocus();
    return false;
  }
  return TStdDlgForm::ValidateFields();
}

void TFontForm::Update() {
  const std::u16string name = face_->GetTextW();
  // A name counts as missing once no offered font begins with it, so the first letters of a known
  // font don't bring up the message.
  const bool missing = !name.empty() && faces_->Items.IndexOfPrefixW(name) < 0;
  sample_->Words = missing ? u"La police \"" + name + u"\" est indisponible sur ce système" : words_;
  // The message is set in the label format, as the chosen one could be too large or too faint to
  // read.
  sample_->ShowChar(missing ? LabelCharFormat() : GetFormat());
}

TCharFormat TFontForm::GetFormat() const {
  TCharFormat format = given_;
  // Only names that are known: each letter typed would else register a face.
  if (const TRegFont* font = FontManager->FindRegFont(face_->GetTextW()))
    format[cpFont] = static_cast<int32_t>(font->Handle());
  // A size that can't be read gives 0 and leaves the given one, so the sample holds steady during
  // typing.
  if (const int32_t size = GetSize()) format[cpSize] = size;
  // Comes after the font and the size were taken over, because an emptied field must override the
  // value copied from given_.
  if (IsUnset(cpFont, *face_)) format[cpFont] = Unset;
  if (IsUnset(cpSize, *size_)) format[cpSize] = Unset;
  // With no item chosen the given value stays, which is Unset for mixed text. The blank item from
  // LetBeUnset has an index and brings its Unset along as its object.
  if (underline_->GetItemIndex() >= 0) format[cpUnderline] = static_cast<int32_t>(underline_->GetSelectedObject());
  format[cpUnderlineColor] = underlineColor_->GetProperty();
  format[cpColor] = color_->GetProperty();
  format[cpHighlight] = highlight_->GetProperty();
  format[cpVertPos] = position_->GetProperty();
  format[cpScale] = scale_->IsUndefined() ? Unset : scale_->GetValue();
  format[cpSpacing] = spacing_->GetTwips();
  format[cpOffset] = offset_->IsUndefined() ? Unset : offset_->GetValue();
  // The reverse of the constructor: twips back to half-points, where a remainder is dropped, so
  // 245 twips give 24. Unset must not be divided.
  format[cpKerning] = kerning_->GetTwips() == Unset ? Unset : kerning_->GetTwips() / 10;
  for (const auto& [prop, box] : effects_) format[prop] = box->GetProperty();
  return format;
}

bool Run(TFontForm& form, TCharFormat& format) {
  if (form.ShowModal() != mrOk) return false;
  format = form.GetFormat();
  return true;
}

}  // namespace

// The other styles are based on the first.
void SetUsualFont(TDoc& doc, const TCharFormat& format) {
  if (doc.Styles.Count() == 0) return;
  TStyleChange change(doc.Styles);
  TCharFormat before;
  doc.Styles[0]->ResolveFormat(&before, nullptr);
  for (int i = 0; i < CharPropCount; i++) {
    const auto prop = TCharProp(i);
    // Unset means that the dialog holds no single value to pass on. The language is left out
    // because choosing a font doesn't decide it.
    if (prop == cpLanguage || format[prop] == Unset || format[prop] == before[prop]) continue;
    change.Styles[0]->CharFormat[prop] = format[prop];
  }
  change.Changed(0);
  // The edits above went into the change, and the styles of the document are altered here, in one
  // action.
  doc.Do.ModifyStyles(std::move(change));
}

bool EditCharFormat(TDoc& doc, TCharFormat& format, TFormatExtent extent) {
  TFontForm form(format, GetSampleText(doc), extent);
  return Run(form, format);
}

bool EditFontOfText(TDoc& doc, TCharFormat& format, TFormatExtent extent) {
  TFontForm form(format, GetSampleText(doc), extent);
  // The format is read when the button is used, not now, so it includes what was edited by then.
  // The handler refers to the form, which lives until Run has returned.
  AddDefaultButton(form, "Voulez-vous faire de cette police la police par défaut ?",
                   [&](TDoc& model) { SetUsualFont(model, form.GetFormat()); });
  return Run(form, format);
}
