// "Couleurs personnalisées": which colours the palette has, and in what order.
#include <algorithm>

#include "commands/toolbars/ColorPalette.h"
#include "foundation/graphics/ScreenMeasures.h"
#include "foundation/managers/Colors.h"
#include "foundation/settings/ColorModes.h"
#include "platform/Look.h"
#include "ui/HelpTopics.h"
#include "ui/framework/controls/ListBox.h"
#include "ui/framework/dialogs/ColorDialog.h"
#include "ui/framework/forms/DialogForms.h"

namespace {

// Edits a copy of the palette, which EditPalette writes back on OK alone. Row i of the list is
// always Colors[i], so each change of the vector is followed by ShowColors.
class TEditColPalFrm : public TStdDlgForm {
 public:
  TEditColPalFrm() {
    SetCaption("Couleurs personnalisées");
    HelpContext = htColors;
    list_->SetStyle(lbOwnerDrawFixed);
    list_->SetSize(ScaleDialogUnit(230), ScaleDialogUnit(280));
    list_->OnDrawItem = [this](TItemControl*, int index, const RECT& rect, UINT) { DrawColor(index, rect); };
    list_->OnClick = [this](TComponent*) { UpdateButtons(); };
    list_->OnDblClick = [this](TComponent*) { Change(); };
    TButton* add = AddButton("&Ajouter...", [this] { Add(); });
    change_ = AddButton("&Modifier...", [this] { Change(); });
    // The list still has its old rows when Index() is read again, so the next colour gets the
    // mark. After deleting the last of five, ShowColors lowers 4 to 3.
    delete_ = AddButton("&Supprimer", [this] {
      Colors.erase(Colors.begin() + Index());
      ShowColors(Index());
    });
    up_ = AddButton("Mo&nter", [this] { Move(-1); });
    down_ = AddButton("D&escendre", [this] { Move(1); });
    TButton* restore = AddButton("Par &défaut", [this] {
      Colors = BuiltinPalette();
      ShowColors(0);
    });
    Arrange(InColumn({Label("&Couleurs :"), InRow({list_, InColumn({add, change_, delete_, up_, down_, restore})})}));
    ShowColors(0);
  }

  // Leaves out the automatic colour at the front, which can't be edited. Being a member, the copy
  // is ready when the constructor fills the list.
  std::vector<TDocColor> Colors{ColorPalette.begin() + 1, ColorPalette.end()};

 private:
  TButton* AddButton(std::string_view caption, std::function<void()> click) {
    auto* button = new TButton(this);
    button->SetCaption(caption);
    button->SetSize(ScaleDialogUnit(100), DlgButtons->ButtonHeight);
    // A click can disable its own button, as when a colour reaches the top; the focus then goes to
    // the list, for a disabled button takes no keys.
    button->OnClick = [this, button, click = std::move(click)](TComponent*) {
      click();
      if (!button->GetEnabled()) list_->SetFocus();
    };
    return button;
  }
  int Index() const { return list_->GetItemIndex(); }
  TDocColor& At(int index) { return Colors[static_cast<size_t>(index)]; }

  // Refilling loses the scroll position, so it is put back before the row is marked. An empty list
  // gives min(0, -1) = -1, which marks nothing.
  void ShowColors(int selected) {
    const int top = list_->GetTopIndex();
    list_->Items.Clear();
    for (const TDocColor color : Colors) list_->Items.Add(GetColorName(color));
    list_->SetTopIndex(top);
    list_->SetItemIndex(std::min(selected, list_->Items.Count() - 1));
    UpdateButtons();
  }

  void UpdateButtons() {
    change_->SetEnabled(Index() >= 0);
    delete_->SetEnabled(Index() >= 0);
    up_->SetEnabled(Index() > 0);
    down_->SetEnabled(Index() >= 0 && Index() + 1 < std::ssize(Colors));
  }

  void Add() {
    if (!dialog_.Execute()) return;
    const auto color = static_cast<TDocColor>(dialog_.Color);
    // A colour that is already there isn't added twice; its row is marked instead.
    if (!std::ranges::count(Colors, color)) Colors.push_back(color);
    ShowColors(static_cast<int>(std::ranges::find(Colors, color) - Colors.begin()));
  }

  void Change() {
    // A double click comes here without passing the button, which is disabled when nothing is
    // marked.
    if (Index() < 0) return;
    dialog_.Color = static_cast<TColor>(At(Index()));
    if (!dialog_.Execute()) return;
    At(Index()) = static_cast<TDocColor>(dialog_.Color);
    ShowColors(Index());
  }

  // Has no check of its own: UpdateButtons enables each direction only where there is a neighbour
  // to swap with.
  void Move(int step) {
    std::swap(At(Index()), At(Index() + step));
    ShowColors(Index() + step);
  }

  void DrawColor(int index, const RECT& rect) {
    TCanvas& canvas = list_->Canvas;
    canvas.FillRect(rect);
    const int inset = LookPixels(3), left = rect.left + 2 * inset;
    // As wide as it is high: a row of 20 with an inset of 3 gives 14 by 14.
    const RECT square{left, rect.top + inset, left + rect.bottom - rect.top - 2 * inset, rect.bottom - inset};
    FillRoundRect(canvas.GetHandle(), square, LookPixels(2), static_cast<COLORREF>(At(index)), Look().Border);
    canvas.TextOutW(square.right + LookPixels(7), canvas.TextTopInRect(rect), list_->Items.GetW(index));
  }

  TListBox* const list_ = new TListBox(this);
  TButton *change_, *delete_, *up_, *down_;
  TColorDialog dialog_;
};

}  // namespace

void TColorPal::EditPalette() {
  TEditColPalFrm form;
  if (form.ShowModal() != mrOk) return;
  // Keeps the automatic colour in its place at the front, where Rebuild and this dialog both skip
  // it.
  ColorPalette.resize(1);
  ColorPalette.insert(ColorPalette.end(), form.Colors.begin(), form.Colors.end());
}
