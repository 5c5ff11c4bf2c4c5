// The page "Couleurs" of the options. It changes ColorModes() itself, so that every choice shows at once.
#include "foundation/settings/ColorModes.h"
#include "platform/Look.h"
#include "platform/System.h"
#include "ui/dialogs/options/InterfaceColor.h"
#include "ui/dialogs/options/OptionsEditorForm.h"
#include "ui/framework/controls/ListBox.h"
#include "ui/framework/dialogs/ColorDialog.h"

namespace {

// Looks up the mode on every call, so it follows a change of Current. Assigning through the
// reference changes the settings themselves, with no copy to give back on cancel.
TColorMode& CurrentMode() { return ColorModes().Modes[ColorModes().Current]; }

// Belongs to the form, because its handlers keep using it long after Layout has returned. Handlers
// write to the settings and call Apply, and Refresh brings the controls back in line with them.
class TColorsPage : public TComponent {
 public:
  explicit TColorsPage(TQuestionForm& form) : TComponent(&form), form_(form) {
    mode_->SetStyle(csDropDownList);
    // The position in the list is the index into Modes, so the order is fixed; the desktop's
    // answer below also counts on 0 for light and 1 for dark.
    for (const char* name : {"Clair", "Sombre", "Personnalisé"}) mode_->Items.Add(name);
    mode_->OnChange = [this](TComponent*) {
      ColorModes().Current = static_cast<uint8_t>(mode_->GetItemIndex());
      // A mode chosen by hand would be overruled by the desktop, so following ends.
      ColorModes().FollowSystem = false;
      Apply();
    };
    follow_->OnClick = [this](TComponent*) {
      // Stores the new state and goes on only when it turns from off to on. Switching it off keeps
      // the mode as it is.
      if (std::exchange(ColorModes().FollowSystem, follow_->GetChecked()) || !follow_->GetChecked()) return;
      ColorModes().Current = DesktopIsDark();
      Apply();
    };
    // The colour box has already applied its colour when it reports a change, so only the buttons
    // and lists here need an update.
    color_->OnChange = [this](TComponent*) { Refresh(); };

    for (const TNamedScheme& scheme : GetBuiltinColorSchemes()) schemes_->Items.Add(scheme.Name);
    Prepare(*schemes_, [this](int index, const RECT& rect) { DrawScheme(index, rect); });
    schemes_->OnClick = [this](TComponent*) {
      if (schemes_->GetItemIndex() < 0) return;
      CurrentMode().Scheme = GetBuiltinColorSchemes()[static_cast<size_t>(schemes_->GetItemIndex())].Scheme;
      Apply();
    };

    for (const char* name : ColorRoleNames) roles_->Items.Add(name);
    Prepare(*roles_, [this](int index, const RECT& rect) {
      // The role's number is also its row in the list, so the names must stay in the order of
      // TColorRole.
      DrawEntry(*roles_, index, rect, {CurrentMode().Scheme.GetColor(TColorRole(index))});
    });
    roles_->SetItemIndex(0);
    roles_->OnClick = [this](TComponent*) { Refresh(); };
    roles_->OnDblClick = [this](TComponent*) { EditRole(); };
    Refresh();
  }

  TLayout Layout() {
    return InColumn(
        {form_.InGroup("Mode de couleur",
                       InRow({form_.Label("&Mode :"), mode_, follow_, TLayout(form_.Label("")).Widening(),
                              form_.Label("&Interface :"), color_, restore_})),
         InRow({form_.InGroup("Jeux de couleurs des documents", TLayout(schemes_).Growing()),
                form_.InGroup("Éléments", InRow({TLayout(roles_).Growing(),
                                                 InColumn({form_.AddButton("M&odifier...", [this] { EditRole(); }),
                                                           standard_})}))})});
  }

 private:
  static void Prepare(TListBox& list, std::function<void(int index, const RECT& rect)> draw) {
    list.SetStyle(lbOwnerDrawFixed);
    list.SetItemHeight(ScaleDialogUnit(19));
    list.SetSize(ScaleDialogUnit(280), ScaleDialogUnit(240));
    list.OnDrawItem = [draw](TItemControl* control, int index, const RECT& rect, UINT) {
      control->Canvas.FillRect(rect);
      // Without an entry only the background is cleared; the drawing functions use the index
      // unchecked.
      if (index >= 0) draw(index, rect);
    };
  }

  static void DrawEntry(TListBox& list, int index, const RECT& rect, std::initializer_list<COLORREF> colors) {
    // The swatches are squares inside the row. At a scale of one, a row of 19 leaves 19 - 2 * 3 =
    // 13 pixels; four of them put the text at 4 + 4 * 15 + 6 = 70 from the left.
    const int inset = LookPixels(3), size = rect.bottom - rect.top - 2 * inset;
    int x = rect.left + LookPixels(4);
    for (const COLORREF color : colors) {
      FillRoundRect(list.Canvas.GetHandle(), {x, rect.top + inset, x + size, rect.bottom - inset}, LookPixels(2), color,
                    Look().Border);
      x += size + LookPixels(2);
    }
    // Keeps the text from painting a box of the brush colour behind it.
    list.Canvas.Brush.SetStyle(bsClear);
    list.Canvas.TextOutW(x + LookPixels(6), list.Canvas.TextTopInRect(rect), list.Items.GetW(index));
  }

  void DrawScheme(int index, const RECT& rect) {
    const TColorScheme& scheme = GetBuiltinColorSchemes()[static_cast<size_t>(index)].Scheme;
    DrawEntry(
        *schemes_, index, rect,
        {scheme.GetColor(crPaper), scheme.GetColor(crText), scheme.GetColor(crSelection), scheme.GetColor(crPageGap)});
  }

  // Without a selection the first role counts, which keeps the index into Colors valid.
  TColorRole Role() const { return TColorRole(std::max(0, roles_->GetItemIndex())); }

  void SetRole(int32_t color) {
    CurrentMode().Scheme.Colors[Role()] = color;
    // The focus leaves the button "Par défaut" before Refresh disables it, as it does when the
    // colour becomes -1.
    form_.SetActiveControl(roles_);
    Apply();
  }

  void EditRole() {
    TColorDialog dialog;
    dialog.Color = static_cast<TColor>(CurrentMode().Scheme.GetColor(Role()));
    if (dialog.Execute()) SetRole(static_cast<int32_t>(dialog.Color));
  }

  void RestoreMode() {
    // Replaces the whole mode, its interface colour included, and not just the scheme of the
    // documents.
    CurrentMode() = BuiltinColorModes()[ColorModes().Current];
    form_.SetActiveControl(mode_);
    Apply();
  }

  void Apply() {
    Refresh();
    ApplyColorMode();
  }

  void Refresh() {
    mode_->SetItemIndex(ColorModes().Current);
    follow_->SetChecked(ColorModes().FollowSystem);
    const std::vector<TNamedScheme>& schemes = GetBuiltinColorSchemes();
    // A scheme is selected only if it equals the current one entirely; after one role was changed,
    // no row may be marked.
    const auto same = std::ranges::find(schemes, CurrentMode().Scheme, &TNamedScheme::Scheme);
    schemes_->SetItemIndex(same == schemes.end() ? -1 : static_cast<int>(same - schemes.begin()));
    standard_->SetEnabled(CurrentMode().Scheme.Colors[Role()] != -1);
    restore_->SetEnabled(CurrentMode() != BuiltinColorModes()[ColorModes().Current]);
  }

  // Must stay the first member: the initialisers of the controls below use it, and members are set
  // up in the order of their declaration.
  TQuestionForm& form_;
  TComboBox* const mode_ = new TComboBox(&form_);
  TCheckBox* const follow_ = form_.AddCheck("&Suivre le bureau", ColorModes().FollowSystem);
  TGUIColorPalComboBox* const color_ = new TGUIColorPalComboBox(&form_);
  TListBox* const schemes_ = new TListBox(&form_);
  TListBox* const roles_ = new TListBox(&form_);
  TButton* const standard_ = form_.AddButton("Par &défaut", [this] { SetRole(-1); });
  TButton* const restore_ = form_.AddButton("&Rétablir ce mode", [this] { RestoreMode(); });
};

}  // namespace

TLayout TOptionsEditorForm::ColorsPage() { return (new TColorsPage(*this))->Layout(); }
