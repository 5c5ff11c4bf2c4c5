/*
 * Lets the user choose a colour from swatches, two colour fields, three channel numbers or a typed
 * code. Swatches, numbers and code go through Choose, which stores the colour in mixed_ and then
 * has ShowChosen bring the other controls into line; the colour fields work on mixed_ themselves
 * and go to ShowChosen directly. A flag keeps the updates made there from coming back as new
 * choices. The caller's Color changes on OK alone, but a colour added to the user's own swatches
 * is written to CustomColors at once and stays there after a cancel.
 */
#include "ui/framework/dialogs/ColorDialog.h"

#include <charconv>
#include <cstdio>

#include "foundation/core/ValueScope.h"
#include "foundation/settings/ColorModes.h"
#include "platform/Look.h"
#include "ui/framework/controls/ColorPickers.h"
#include "ui/framework/controls/Panels.h"
#include "ui/framework/dialogs/DialogTopics.h"
#include "ui/framework/forms/DialogForms.h"

namespace {

// A row of greys, then eight hues from pale to dark.
std::vector<std::optional<COLORREF>> BasicColors() {
  std::vector<std::optional<COLORREF>> colors;
  for (const int grey : {0, 64, 96, 128, 160, 192, 224, 255}) colors.push_back(RGB(grey, grey, grey));
  // Saturation and brightness: the first three rows grow stronger at full brightness, the last two
  // grow darker. 0.753 and 0.502 of 255 give 192 and 128, levels that the greys have too. With the
  // greys this makes 8 + 5 * 8 = 48 colours.
  constexpr std::pair<double, double> shades[] = {{0.2, 1}, {0.5, 1}, {1, 1}, {1, 0.753}, {1, 0.502}};
  for (const auto& [saturation, brightness] : shades) {
    for (const int degrees : {0, 30, 60, 120, 180, 210, 240, 300})
      colors.push_back(THueColor{degrees / 360.0, saturation, brightness}.ToRGB());
  }
  return colors;
}

std::vector<std::optional<COLORREF>> OwnColors() {
  std::vector<std::optional<COLORREF>> colors;
  // -1 marks an empty place. It still gets an entry, so that index i here and in CustomColors mean
  // the same place; KeepChosen writes back by that index.
  for (const TDocColor color : CustomColors)
    colors.push_back(color == TDocColor(-1) ? std::nullopt : std::optional(static_cast<COLORREF>(color) & White));
  return colors;
}

std::string ColorToCode(COLORREF color) {
  // Room for "#", six digits and the closing null.
  char code[8];
  std::snprintf(code, sizeof code, "#%02X%02X%02X", GetRValue(color), GetGValue(color), GetBValue(color));
  return code;
}

// Takes exactly six hex digits, with or without "#"; a half-typed code or a short one such as
// "#FFF" gives nothing. Red is the high byte here but the low one in a COLORREF, so "#FF8000" is
// split into 255, 128 and 0 and not used as it stands.
std::optional<COLORREF> CodeToColor(std::string_view code) {
  if (code.starts_with('#')) code.remove_prefix(1);
  uint32_t value = 0;
  if (code.size() != 6 || std::from_chars(code.begin(), code.end(), value, 16).ptr != code.end()) return std::nullopt;
  return RGB(value >> 16, value >> 8 & 255, value & 255);
}

class TColorForm : public TStdDlgForm {
 public:
  explicit TColorForm(COLORREF color);
  COLORREF GetChosen() const { return mixed_.ToRGB(); }

 private:
  TValEdit* AddChannel();
  TSwatchGrid* AddSwatches(std::vector<std::optional<COLORREF>> colors);
  void Choose(COLORREF color, TComponent* source);
  void ShowChosen(TComponent* source);
  void KeepChosen();
  void PaintSample();

  const COLORREF proposed_;
  // Declared before shades_ and hues_, which are handed it when they are made: members are
  // initialised in the order of declaration.
  THueColor mixed_;
  bool showing_ = false;
  TSwatchGrid *basic_ = AddSwatches(BasicColors()), *own_ = AddSwatches(OwnColors());
  TColorField* shades_ = new TColorField(this, TColorField::Shades, mixed_);
  TColorField* hues_ = new TColorField(this, TColorField::Hues, mixed_);
  // Red, green, blue: ShowChosen takes the index as the number of the byte in the COLORREF.
  std::array<TValEdit*, 3> channels_{AddChannel(), AddChannel(), AddChannel()};
  TEdit* code_ = new TEdit(this);
  TPaintBox* sample_ = new TPaintBox(this);
};

TColorForm::TColorForm(COLORREF color) : proposed_(color) {
  HelpContext = ColorDialogTopic;
  SetCaption("Couleurs");
  shades_->OnChange = hues_->OnChange = [this](TComponent* sender) { ShowChosen(sender); };
  code_->SetMaxLength(7);
  code_->SetWidth(LookPixels(76));
  code_->OnChange = [this](TComponent* sender) {
    if (const auto typed = CodeToColor(code_->GetCaption())) Choose(*typed, sender);
  };
  sample_->SetSize(LookPixels(64), code_->GetHeight());
  sample_->OnPaint = [this](TComponent*) { PaintSample(); };
  auto* keep = new TButton(this);
  keep->SetCaption("&Ajouter cette couleur");
  keep->SetSize(own_->GetWidth(), DlgButtons->ButtonHeight);
  keep->OnClick = [this](TComponent*) { KeepChosen(); };

  Arrange(InRow({InColumn({Label("Couleurs de &base :"), basic_, Label("Couleurs &personnalisées :"), own_, keep}),
                 InColumn({TLayout(shades_).Growing(), hues_,
                           InGrid(4, {Label("&Rouge :"), channels_[0], Label("&Code :"), code_,  //
                                      Label("&Vert :"), channels_[1], Label("Avant, après :"),
                                      TLayout(sample_).Widening(),  //
                                      Label("B&leu :"), channels_[2]})})}));
  // Comes last, as it fills controls that must all exist by now. With no source, none of them is
  // left out.
  Choose(color, nullptr);
  if (basic_->GetIndex() < 0) SetActiveControl(shades_);
}

TValEdit* TColorForm::AddChannel() {
  auto* field = new TValEdit(this);
  field->SetSepDigits(0);
  field->Max = 255;
  field->SetWidth(LookPixels(48));
  // Set after the field's other properties, since the handler reads all three channels, which are
  // not there until the last one is made.
  field->OnValChange = [this](TComponent* sender) {
    Choose(RGB(channels_[0]->GetValue(), channels_[1]->GetValue(), channels_[2]->GetValue()), sender);
  };
  return field;
}

TSwatchGrid* TColorForm::AddSwatches(std::vector<std::optional<COLORREF>> colors) {
  auto* grid = new TSwatchGrid(this, std::move(colors));
  grid->OnChange = [this, grid](TComponent* sender) {
    // An empty place has no colour to choose, so the current one stays; KeepChosen can then fill
    // that place.
    if (const auto color = grid->Colors[static_cast<size_t>(grid->GetIndex())]) Choose(*color, sender);
  };
  grid->OnDblClick = [this](TComponent*) { ModalResult = mrOk; };
  return grid;
}

void TColorForm::Choose(COLORREF color, TComponent* source) {
  // Without this, setting red first on the way from black to (255, 128, 0) could report (255, 0,
  // 0) and overwrite mixed_ before green had its turn.
  if (showing_) return;
  mixed_.Assign(color);
  ShowChosen(source);
}

// Everywhere but in the field that is being typed in.
void TColorForm::ShowChosen(TComponent* source) {
  const TValueScope showing(showing_, true);
  const COLORREF color = GetChosen();
  for (size_t i = 0; i < channels_.size(); ++i) {
    if (channels_[i] != source) channels_[i]->SetValue(color >> 8 * i & 255);
  }
  // Rewriting the code during typing would turn a finished "ff8000" into "#FF8000" under the
  // user's hands.
  if (code_ != source) code_->SetCaption(ColorToCode(color));
  basic_->ShowColor(color);
  own_->ShowColor(color);
  shades_->Invalidate();
  hues_->Invalidate();
  sample_->Invalidate();
}

// The colour goes to the empty place that was clicked, else to the first empty one; when all are taken the oldest goes.
void TColorForm::KeepChosen() {
  auto& colors = own_->Colors;
  auto place =
      own_->GetIndex() >= 0 ? colors.begin() + own_->GetIndex() : std::find(colors.begin(), colors.end(), std::nullopt);
  // The oldest colour is at the front. Rotating moves it to the end and returns its new position,
  // where it is overwritten; the others move up by one.
  if (place == colors.end()) place = std::rotate(colors.begin(), colors.begin() + 1, colors.end());
  *place = GetChosen();
  own_->SetIndex(static_cast<int>(place - colors.begin()));
  for (size_t i = 0; i < colors.size(); ++i) CustomColors[i] = colors[i] ? static_cast<TDocColor>(*colors[i]) : -1;
}

void TColorForm::PaintSample() {
  RECT rect = sample_->GetClientRect();
  DrawBevelFrame(sample_->Canvas, rect, Look().Border, Look().Border, Look().Line);
  sample_->Canvas.FillRectWithColor(proposed_, rect);
  // The whole sample already has the proposed colour; only the right half is painted over with the
  // chosen one.
  rect.left = (rect.left + rect.right) / 2;
  sample_->Canvas.FillRectWithColor(GetChosen(), rect);
}

}  // namespace

bool TColorDialog::Execute() {
  TColorForm form(ColorToRGB(Color) & White);
  if (form.ShowModal() != mrOk) return false;
  Color = form.GetChosen();
  return true;
}
