// The paragraph dialog: alignment, indents, spacing, and how a paragraph behaves where a page ends.
#include "formats/Document.h"
#include "foundation/graphics/ScreenMeasures.h"
#include "platform/Look.h"
#include "ui/HelpTopics.h"
#include "ui/dialogs/Dialogs.h"
#include "ui/dialogs/formatting/FormatFields.h"

namespace {

// The order carries meaning: it is that of the captions of lineKind_, the kinds up to liMultiple
// are stored as multiples of a line, and the first three are indexes into the usual spacings in
// GetFormat.
enum TLineSpacing { liSingle, liOneAndHalf, liDouble, liMultiple, liAtLeast, liExactly };
enum TFirstLine : int32_t { fiNone, fiIndented, fiHanging };
// Half an inch in twips, taken when a kind of first line is chosen while its length is still zero.
constexpr int32_t UsualIndent = 720;
// So 360 is one and a half lines and 480 a double one.
constexpr int32_t SingleLine = 240;  // of ppLineSpacing as a multiple
constexpr int32_t MaxIndent = 31680, MaxSpace = 31680;

// The controls are filled in the constructor, and GetFormat turns them back into a format. As it
// starts from a copy of given_, properties that have no control here come out as they went in.
class TParForm : public TStdDlgForm {
 public:
  TParForm(const TParFormat& format, TFormatExtent extent);
  TParFormat GetFormat() const;

 private:
  TPropertyBox* AddFlag(TParProp prop, const char* caption);
  TLengthEdit* AddLength(int32_t twips, int32_t min, int32_t max, TLengthEdit::TUnit unit = TLengthEdit::UserUnit);
  void LetBeUnset();
  void SpacingKindChanged();
  void Update() { sample_->ShowPar({{cpSize, 14}}, GetFormat()); }  // small: its shape counts

  const TParFormat given_;
  const TFormatExtent extent_;
  TChoiceBox *alignment_, *level_, *firstKind_, *lineKind_;
  TLengthEdit *left_, *right_, *first_, *before_, *after_, *lineHeight_;
  TUpDownEdit* lineMultiple_;
  std::vector<std::pair<TParProp, TPropertyBox*>> flags_;
  // Null until late in the constructor, and Update uses it unchecked, so nothing may call Update
  // before it is made.
  TFormatSample* sample_ = nullptr;
};

TParForm::TParForm(const TParFormat& format, TFormatExtent extent) : given_(format), extent_(extent) {
  HelpContext = htParagraph;
  SetCaption("Paragraphe");
  alignment_ = new TChoiceBox(this, {"À gauche", "Centré", "À droite", "Justifié"}, format[ppAlignment]);
  // The box puts body text first, so stored levels move up by one: a stored 0 is item 1, "Niveau
  // 1". GetFormat moves them back.
  level_ = new TChoiceBox(this,
                          {"Corps de texte", "Niveau 1", "Niveau 2", "Niveau 3", "Niveau 4", "Niveau 5", "Niveau 6",
                           "Niveau 7", "Niveau 8", "Niveau 9"},
                          format[ppOutlineLevel] == Unset      ? Unset
                          : format[ppOutlineLevel] == BodyText ? 0
                                                               : format[ppOutlineLevel] + 1);
  // The left indent that is shown is that of the text's edge, whichever line has it.
  const int32_t first = format[ppFirstIndent];
  // With a left indent of 720 and a first line of -360, the first line starts at 360. That is what
  // left_ shows, beside a hanging length of 360.
  const int32_t hanging = first != Unset ? std::min(first, 0) : 0;
  // Where first lines differ, a full format has no single edge to show and the field stays empty.
  // A partial one may simply lack a first indent, and then the left one is shown as it is.
  const bool known = format[ppLeftIndent] != Unset && (first != Unset || extent == PartialFormat);
  left_ = AddLength(known ? format[ppLeftIndent] + hanging : Unset, -MaxIndent, MaxIndent);
  right_ = AddLength(format[ppRightIndent], -MaxIndent, MaxIndent);
  firstKind_ = new TChoiceBox(this, {"Sans retrait", "En retrait", "En saillie"},
                              first == Unset ? Unset
                              : first > 0    ? fiIndented
                              : first < 0    ? fiHanging
                                             : fiNone);
  // Only the size is shown; the sign is in firstKind_.
  first_ = AddLength(first == Unset ? Unset : std::abs(first), 0, MaxIndent);
  // Kind and length must agree: "none" makes the length 0, the others keep a length above 0 or
  // else take UsualIndent.
  firstKind_->OnChange = [this](TComponent*) {
    const int32_t now = first_->GetTwips(), chosen = firstKind_->GetProperty();
    first_->SetTwips(chosen == Unset ? Unset : chosen == fiNone ? 0 : now > 0 ? now : UsualIndent);
    Update();
  };
  // This replaces the handler that AddLength has set. A length typed while the kind says "none"
  // turns the kind to indented.
  first_->OnValChange = [this](TComponent*) {
    if (first_->GetTwips() > 0 && firstKind_->GetProperty() <= fiNone) firstKind_->SetItemIndex(fiIndented);
    Update();
  };
  before_ = AddLength(format[ppSpaceBefore], 0, MaxSpace, TLengthEdit::Points);
  after_ = AddLength(format[ppSpaceAfter], 0, MaxSpace, TLengthEdit::Points);
  for (TLengthEdit* space : {before_, after_}) space->TakeAuto(AutoSpace);

  const int32_t spacing = format[ppLineSpacing];
  int32_t kind = Unset;
  // Neither property tells the kind alone: 240 is a single line as a multiple, but 12 points as a
  // height.
  if (spacing != Unset && format[ppLineSpacingMultiple] != Unset) {
    // For a height the sign decides: -280 is exactly 14 points, 280 at least 14 points, and 0
    // counts as single.
    kind = !format[ppLineSpacingMultiple]  ? (spacing < 0 ? liExactly
                                              : spacing   ? liAtLeast
                                                          : liSingle)
           : spacing == SingleLine * 3 / 2 ? liOneAndHalf
           : spacing == SingleLine * 2     ? liDouble
           : spacing == SingleLine         ? liSingle
                                           : liMultiple;
  }
  lineKind_ = new TChoiceBox(this, {"Simple", "1,5 ligne", "Double", "Multiple", "Au moins", "Exactement"}, kind);
  // The minimum is 1 because a height of 0 would be read back as single spacing.
  lineHeight_ =
      AddLength(kind == liAtLeast || kind == liExactly ? std::abs(spacing) : 240, 1, MaxSpace, TLengthEdit::Points);
  lineMultiple_ = new TUpDownEdit(this);
  lineMultiple_->Min = 10;
  lineMultiple_->Max = 10000;
  lineMultiple_->SetTailString(" ligne(s)");
  // The field counts hundredths of a line: a spacing of 276 gives 27720 / 240 = 115, and GetFormat
  // makes 276 of that again.
  lineMultiple_->SetValue(kind == liMultiple ? std::clamp((spacing * 100 + 120) / SingleLine, 10, 10000) : 300);
  lineMultiple_->OnValChange = [this](TComponent*) { Update(); };
  lineKind_->OnChange = [this](TComponent*) { SpacingKindChanged(); };
  for (TChoiceBox* box : {alignment_, level_}) box->OnChange = [this](TComponent*) { Update(); };
  for (TChoiceBox* box : {alignment_, level_, firstKind_, lineKind_}) box->SetWidth(ScaleDialogUnit(130));

  TLayout pages = InGrid(
      2, {AddFlag(ppWidowControl, "Éviter veuves et &orphelines"), AddFlag(ppPageBreakBefore, "&Saut de page avant"),
          AddFlag(ppKeepTogether, "&Lignes solidaires"), AddFlag(ppNoHyphenation, "Ne pas &couper les mots"),
          AddFlag(ppKeepWithNext, "&Paragraphes solidaires"),
          AddFlag(ppSuppressLineNumbers, "S&upprimer les numéros de ligne")});
  auto* contextual = AddFlag(ppContextualSpacing, "Pas d'espace entre les paragraphes du même st&yle");
  sample_ = new TFormatSample(this);
  sample_->SetSize(ScaleDialogUnit(400), ScaleDialogUnit(100));

  Arrange(InColumn(
      {InGrid(4, {Label("Ali&gnement :"), alignment_, Label("&Niveau :"), level_}),
       InRow({InGroup("Retraits", InGrid(2, {Label("À g&auche :"), left_, Label("À &droite :"), right_,
                                             Label("Pre&mière ligne :"), firstKind_, Label("D&e :"), first_})),
              InGroup("Espacement", InGrid(2, {Label("A&vant :"), before_, Label("Ap&rès :"), after_,
                                               Label("&Interligne :"), lineKind_, Label("&Hauteur :"), lineHeight_}))}),
       contextual, InGroup("Enchaînements", std::move(pages)), sample_}));
  // This has to follow Arrange, since the parent and the bounds are copied from the field that was
  // laid out.
  lineMultiple_->SetParent(lineHeight_->GetParent());  // they take turns in one place
  lineMultiple_->SetBounds(lineHeight_->GetLeft(), lineHeight_->GetTop(), lineHeight_->GetWidth(),
                           lineHeight_->GetHeight());
  SetActiveControl(alignment_);
  LetMixedBeEmptied(*this);
  if (extent == PartialFormat) LetBeUnset();
  // This shows the right one of the two spacing fields and draws the first sample, so it needs all
  // controls in place.
  SpacingKindChanged();
}

// The height and the multiple are left out: without a kind of spacing GetFormat doesn't read them.
void TParForm::LetBeUnset() {
  for (TChoiceBox* box : {alignment_, level_, firstKind_, lineKind_}) box->LetBeUnset();
  for (TLengthEdit* field : {left_, right_, first_, before_, after_}) field->MayBeEmpty = true;
  for (const auto& [prop, box] : flags_) box->LetBeUnset();
}

TLengthEdit* TParForm::AddLength(int32_t twips, int32_t min, int32_t max, TLengthEdit::TUnit unit) {
  auto* field = new TLengthEdit(this, twips, min, max, unit);
  field->OnValChange = [this](TComponent*) { Update(); };
  return field;
}

// The entry in flags_ is what lets GetFormat store the box's state and LetBeUnset reach it.
TPropertyBox* TParForm::AddFlag(TParProp prop, const char* caption) {
  auto* box = new TPropertyBox(this, caption, given_[prop]);
  box->OnClick = [this](TComponent*) { Update(); };
  flags_.emplace_back(prop, box);
  return box;
}

// For the fixed kinds the height stays visible but disabled; only "Multiple" puts the other field
// in its place.
void TParForm::SpacingKindChanged() {
  const int32_t kind = lineKind_->GetProperty();
  lineHeight_->SetEnabled(kind == liAtLeast || kind == liExactly);
  lineHeight_->SetVisible(kind != liMultiple);
  lineMultiple_->SetVisible(kind == liMultiple);
  Update();
}

TParFormat TParForm::GetFormat() const {
  TParFormat format = given_;
  format.Set(ppAlignment, alignment_->GetProperty());
  const int32_t level = level_->GetProperty();
  format.Set(ppOutlineLevel, level == Unset ? Unset : level ? level - 1 : BodyText);
  const int32_t left = left_->GetTwips();
  int32_t first = first_->GetTwips();
  // Unset is a marker and not a length, so it must not change its sign.
  if (first != Unset && firstKind_->GetProperty() == fiHanging) first = -first;
  // In a full format, an empty left field beside an untouched first line leaves the given left
  // indent alone. Paragraphs that share a left indent of 720 but differ in their first lines thus
  // keep the 720, though the field was empty.
  if (extent_ == PartialFormat || left != Unset || first != given_[ppFirstIndent]) {
    // The reverse of the constructor: an edge at 360 with a first line of -360 is stored as a left
    // indent of 720.
    format.Set(ppLeftIndent, left == Unset || first == Unset ? left : left - std::min(first, 0));
  }
  format.Set(ppRightIndent, right_->GetTwips());
  format.Set(ppFirstIndent, first);
  format.Set(ppSpaceBefore, before_->GetTwips());
  format.Set(ppSpaceAfter, after_->GetTwips());
  const int32_t kind = lineKind_->GetProperty();
  // The two properties only make sense together, so they are unset together.
  if (kind == Unset) {
    for (const TParProp prop : {ppLineSpacing, ppLineSpacingMultiple}) format.Set(prop, Unset);
  } else {
    const bool multiple = kind <= liMultiple;
    constexpr int32_t usual[] = {SingleLine, SingleLine * 3 / 2, SingleLine * 2};
    format.Set(ppLineSpacingMultiple, multiple);
    // Hundredths are rounded to the nearest unit: 115 gives 27650 / 100 = 276. An exact height is
    // stored negative, 12 points as -240.
    format.Set(ppLineSpacing, kind < liMultiple    ? usual[kind]
                              : kind == liMultiple ? (lineMultiple_->GetValue() * SingleLine + 50) / 100
                              : kind == liAtLeast  ? lineHeight_->GetTwips()
                                                   : -lineHeight_->GetTwips());
  }
  for (const auto& [prop, box] : flags_) format.Set(prop, box->GetProperty());
  return format;
}

}  // namespace

// The caller's format changes only on OK.
bool EditParFormat(TDoc&, TParFormat& format, TFormatExtent extent) {
  TParForm form(format, extent);
  if (form.ShowModal() != mrOk) return false;
  format = form.GetFormat();
  return true;
}
