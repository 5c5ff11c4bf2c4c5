/*
 * Lets the user arrange the toolbars in a dialog that works on the live settings. Most controls
 * change a setting and then call Refresh, which fills the controls from the settings and lays out
 * the bars anew; refreshing_ silences the handlers meanwhile. The bars answer through
 * ToolbarEditing, whose calls reach the dialog as posted messages. Closing without OK puts back
 * what was copied at the opening. While the dialog is open, TConfirmedToolbars exchanges the live
 * settings with those copies for the length of a scope.
 */
#include "shell/window/CustomizeToolbars.h"

#include <algorithm>

#include "commands/CommandTable.h"
#include "commands/menus/CommandMenus.h"
#include "commands/toolbars/CommandBar.h"
#include "commands/toolbars/CommandBarBand.h"
#include "commands/toolbars/ToolbarEditing.h"
#include "commands/toolbars/ToolbarManager.h"
#include "foundation/core/Host.h"
#include "foundation/core/ValueScope.h"
#include "foundation/graphics/ScreenMeasures.h"
#include "foundation/settings/FullScreen.h"
#include "foundation/settings/ViewOptions.h"
#include "foundation/text/CommandTexts.h"
#include "foundation/text/Encoding.h"
#include "foundation/text/Text.h"
#include "platform/Look.h"
#include "shell/docbar/DocBarLayout.h"
#include "shell/window/MainForm.h"
#include "ui/BarCommandIds.h"
#include "ui/FileCommandIds.h"
#include "ui/HelpTopics.h"
#include "ui/framework/App.h"
#include "ui/framework/Screen.h"
#include "ui/framework/controls/CheckListBox.h"
#include "ui/framework/controls/RangeBars.h"
#include "ui/framework/core/ControlDrag.h"
#include "ui/framework/forms/PopupForms.h"
#include "ui/framework/menus/MenuResources.h"

namespace {

// Posted, so that no bar is rebuilt while its own handler runs.
constexpr UINT WM_BARCHOSEN = WM_USER + 1, WM_BARCHANGED = WM_USER + 2;

// Fetched at each call and not kept, as the banded and the classic style have a layout each.
TToolbarSettings& Settings() { return GetToolbarManager().CurrentSettings(); }
// A negative number means that no toolbar is being edited; the bar of the documents has no buttons
// to arrange.
bool HasButtons(int toolbar) { return toolbar >= 0 && toolbar != tbDocuments; }
// These bars may take commands of any category in the dialog's list, the others only those of the
// category with their own number.
bool IsUsersBar(int toolbar) { return toolbar >= tbClassic && toolbar < tbFirstContext; }
bool IsClassicBar(int toolbar) { return ViewOptions.ClassicToolbars && toolbar == tbClassic; }

std::string GetToolbarName(int toolbar) {
  return IsClassicBar(toolbar) ? "Barres d'outils classiques" : ReplaceCharA(CommandCategories[toolbar], '\r', ' ');
}

// The numbers double as categories. In the classic style one entry stands for the classic bars
// together; otherwise the context bars, tbLastContext included, are left out unless they are
// wanted.
std::vector<int> ListToolbars() {
  if (ViewOptions.ClassicToolbars) return {tbClassic, tbDocuments};
  std::vector<int> toolbars;
  for (int i = 0; i < CategoryCount; i++) {
    if (Settings().ShowContextBars || i < tbFirstContext || i > tbLastContext) toolbars.push_back(i);
  }
  return toolbars;
}

// Grayed means that the user can't turn it off. The bar of the documents counts as checked only
// when it is shown among the toolbars, not when it is shown elsewhere. For the others a set bit
// hides: with HiddenBars at 8, toolbar 3 gives 8 >> 3 & 1 = 1 and is unchecked.
TCheckBoxState ToolbarListState(int toolbar) {
  if (IsClassicBar(toolbar)) return cbGrayed;
  const bool shown = toolbar == tbDocuments ? ViewOptions.DocBarShown && ViewOptions.DocBarPlace == dpToolbars
                                            : !(Settings().HiddenBars >> toolbar & 1);
  return shown ? cbChecked : cbUnchecked;
}

// Leaves out what the toolbar already has, and commands with neither an image nor a box to show.
// The separator and the line break are added after that, so they are offered even when the toolbar
// holds some.
std::vector<int> ListAvailableCommands(int toolbar, int category) {
  std::vector<int> commands = GetCategoryCommands(category);
  std::erase_if(commands, [&](int id) {
    return std::ranges::count(Settings().GetCommandList(toolbar), id) || !(HasCommandImage(id) || IsBoxCommand(id));
  });
  commands.insert(commands.end(), {cmBarSeparator, cmBarLineBreak});
  return commands;
}

std::string GetAdvice(int toolbar) {
  std::string advice =
      "Cliquez sur un nom de barre d'outils activée ou sur la barre d'outils elle-même pour la personnaliser.";
  if (CanResizeToolbar(toolbar))
    advice += "\nPour redimensionner la barre d'outils, saisissez et déplacez sa bordure rouge.";
  if (HasButtons(toolbar)) {
    advice +=
        "\nPour réordonner les boutons de la barre d'outils, utilisez le glisser-déplacer."
        "\nPour enlever un bouton de la barre d'outils, glissez-le hors de celle-ci."
        "\nUtilisez la liste des commandes disponibles pour glisser des boutons jusqu'à la barre d'outils.";
  }
  return advice;
}

// The two single options are tested first, because any other id below cmFirstPreviews is taken for
// a hint style, whose value is its distance from cmFirstHintStyle: the id two further on stands
// for style 2. ChangeOption divides the ids in the same way and must be changed along with this.
TCheckState GetOptionState(const TCommandCall& call) {
  const bool on = call.Id == cmCompactSpacing ? Settings().CompactSpacing
                  : call.Id == cmBarNames     ? Settings().ShowBarNames
                  : call.Id < cmFirstPreviews ? Settings().HintStyle == call.Id - cmFirstHintStyle
                                              : Settings().Previews;
  return on ? csOn : csOff;
}

void ChangeOption(int id) {
  TToolbarSettings& layout = Settings();
  if (id == cmCompactSpacing) {
    layout.CompactSpacing ^= true;
    // A side width that has been set is raised to the minimum when it is below it: with a minimum
    // of 72, 60 becomes 72 and 90 stays. A width of 0 is left alone.
    if (layout.SideWidth) layout.SideWidth = std::max(layout.SideWidth, MainForm().CommandBars->GetMinSideWidth());
  } else if (id == cmBarNames) {
    layout.ShowBarNames ^= true;
  } else if (id < cmFirstPreviews) {
    layout.HintStyle = THintStyle(id - cmFirstHintStyle);
  } else {
    layout.Previews ^= true;
  }
}

// On a low screen the dialog makes itself small, so that the toolbars above it stay in sight.
bool IsScreenLow() { return GetWorkArea().bottom - GetWorkArea().top < ScaleDialogUnit(660); }

// Frees itself when it closes. The copies of the settings are made by the field initializers,
// before the constructor's body or any handler can change something.
class TCustomizeToolbarsForm : public TStdDlgForm {
 public:
  TCustomizeToolbarsForm();
  ~TCustomizeToolbarsForm() override;
  void Open();
  void ExchangeSettings();  // with those of the opening, and back

 protected:
  void DlgButtonClick(TComponent* sender, int button) override;
  void Dispatch(TWndMessage& message) override;

 private:
  TLayout MakeStyleControls();
  TLayout MakeOptionControls();
  TLayout MakeCommandControls();
  TNotifyEvent Changing(std::function<void()> change);
  TNotifyEvent ChangingLayout(std::function<void()> change);
  void TakeChecks();
  void ResetLayout();
  void RestoreDocBar();
  void Refresh();
  void RefreshToolbarList();
  void RefreshCommandList();
  void FormClose();

  TRadioButton *banded_ = new TRadioButton(this), *classic_ = new TRadioButton(this);
  TCheckListBox* toolbarList_ = new TCheckListBox(this);
  TCheckBox* contextBars_ = new TCheckBox(this);
  TComboBox *buttonSize_ = new TComboBox(this), *category_ = new TComboBox(this);
  TUpDownEdit* rows_ = new TUpDownEdit(this);
  TTrackBar* brightness_ = new TTrackBar(this);
  TButton* reset_ = new TButton(this);
  TLabel *rowsLabel_ = Label("Nombre de &lignes :"), *categoryLabel_ = Label("Ca&tégorie :");
  TLabel *commandsLabel_ = Label("Commandes disponibles :"), *advice_ = new TLabel(this);
  TScrollBox* commandsBox_ = new TScrollBox(this);
  TCommandBar* commands_ = new TCommandBar(commandsBox_, tbBoard);
  std::vector<int> listed_;  // the toolbars of the list
  // While refreshing_ is set, events of the controls change no setting. confirmed_ becomes true
  // through OK alone, so any other way of closing undoes the changes. maximizedHere_ tells
  // FormClose to give the main window its normal size back.
  bool refreshing_ = false, confirmed_ = false, maximizedHere_ = false;

  // The settings as they were at the opening.
  TToolbarSettings bandedBefore_ = GetToolbarManager().BandedLayout;
  TToolbarSettings classicBefore_ = GetToolbarManager().ClassicLayout;
  TViewOptions viewBefore_ = ViewOptions;
};

// Null unless the dialog is open. Both FormClose and the destructor clear it, so that
// TConfirmedToolbars can't reach a form that is gone.
TCustomizeToolbarsForm* openForm = nullptr;

TCustomizeToolbarsForm::TCustomizeToolbarsForm() : TStdDlgForm(App->MainForm) {
  HelpContext = htToolbars;
  SetCaption("Personnaliser les barres d'outils");
  SetBorderIcons(biSystemMenu);
  // Filling the controls may fire their events, which must not write half-made values into the
  // settings. The real values come with the Refresh in Open.
  const TValueScope filling(refreshing_, true);
  reset_->SetCaption("Configuration &initiale");
  DlgButtons->AtLeft = {reset_};
  Arrange(InRow({MakeStyleControls(), InColumn({InGroup("Options", MakeOptionControls()), MakeCommandControls()})}));
  reset_->OnClick = Changing([this] { ResetLayout(); });
  OnClose = [this](TComponent*, TCloseAction& action) {
    FormClose();
    action = caFree;
  };
}

TCustomizeToolbarsForm::~TCustomizeToolbarsForm() {
  openForm = nullptr;
  // FormClose hides the form and has already cleaned up by then. Without it, ToolbarEditing would
  // keep functions that point to this form.
  if (!GetVisible()) return;  // else the main window goes while it is open
  CustomizingToolbars = false;
  ToolbarEditing = {};
}

// --- The controls

TNotifyEvent TCustomizeToolbarsForm::Changing(std::function<void()> change) {
  // Without the test, the values that Refresh puts into the controls would come back here as
  // changes by the user and start another Refresh.
  return [this, change](TComponent*) {
    if (refreshing_) return;
    change();
    Refresh();
  };
}

// For what belongs to the layout of the current style. The mark is set before Refresh runs, which
// enables the reset button by it.
TNotifyEvent TCustomizeToolbarsForm::ChangingLayout(std::function<void()> change) {
  return Changing([change] {
    change();
    Settings().Customised = true;
  });
}

TLayout TCustomizeToolbarsForm::MakeStyleControls() {
  for (TRadioButton* button : {banded_, classic_}) {
    button->Font.SetStyle(fsBold);
    button->SetCaption(button == banded_ ? "Cl&oisonné" : "Classi&que");
    // Only the style changes here; the Refresh that follows shows the settings that go with it.
    button->OnClick = Changing([this, button] { ViewOptions.ClassicToolbars = button == classic_; });
  }
  toolbarList_->SetSize(ScaleDialogUnit(200), ScaleDialogUnit(140));
  // A click on a name needs the same handler as a check: TakeChecks then finds nothing to change,
  // but Refresh makes the chosen toolbar the one to edit.
  toolbarList_->OnClick = toolbarList_->OnClickCheck = Changing([this] { TakeChecks(); });
  contextBars_->SetCaption("Barres d'outils conte&xtuelles");
  contextBars_->OnClick = ChangingLayout([this] { Settings().ShowContextBars = contextBars_->GetChecked(); });
  return InColumn({Label("Style des barres d'outils :"), InRow({banded_, classic_}),
                   Label("Barres d'outils &actives :"), TLayout(toolbarList_).Growing(), contextBars_});
}

TLayout TCustomizeToolbarsForm::MakeOptionControls() {
  buttonSize_->SetStyle(csDropDownList);
  buttonSize_->SetWidth(ScaleDialogUnit(120));
  for (const char* size : {"petits", "normaux", "grands"}) buttonSize_->Items.Add(size);
  // Without a selection the index is -1, which would turn into 255 as a uint8_t.
  buttonSize_->OnChange = ChangingLayout(
      [this] { Settings().ButtonSize = static_cast<uint8_t>(std::max(0, buttonSize_->GetItemIndex())); });

  rows_->SetSepDigits(0);
  rows_->Min = rows_->Increment = 1;
  rows_->Max = TToolbarSettings::MaxRows;
  rows_->SetWidth(ScaleDialogUnit(44));
  rows_->OnValChange = [this](TComponent*) {  // without a refresh, which would disturb the typing
    // What is invalid while it is being typed is passed over, and the value already in force
    // doesn't mark the layout as customised.
    if (refreshing_ || !rows_->IsValid() || rows_->GetValue() == Settings().Rows) return;
    Settings().Rows = static_cast<uint8_t>(rows_->GetValue());
    // Does by hand what ChangingLayout and Refresh do for the other controls.
    reset_->SetEnabled(Settings().Customised = true);
    ApplyToolbarLayout();
  };

  brightness_->SetRange(0, TToolbarSettings::MaxBrightness);
  brightness_->SetPageSize(1);
  brightness_->SetSize(ScaleDialogUnit(120), ScaleDialogUnit(26));
  brightness_->OnChange =
      ChangingLayout([this] { Settings().Brightness = static_cast<uint8_t>(brightness_->GetPosition()); });

  auto* menu = new TPopupMenu(this);
  LoadMenuResource(*menu, "TBAR2");
  for (TMenuItem* item : menu->GetItems()->GetItems()) {
    // Only entries that carry one of the customizing commands get this handler. It does the work,
    // since the command table has an empty action for them and supplies just their state.
    if (item->Tag >= cmFirstCustomizing) item->OnClick = ChangingLayout([item] { ChangeOption(int(item->Tag)); });
  }
  PrepareMenu(*menu);
  auto* more = new TButton(this);
  more->SetCaption("&Plus d'options ▾");
  more->OnClick = [menu, more](TComponent*) {
    // The checks are brought up to date at each opening, as the options may have changed since the
    // last.
    UpdateMenu(*menu, mpBelowButton);
    const POINT corner = more->ClientToScreen({0, more->GetHeight()});
    menu->Popup(corner.x, corner.y);
  };
  return InGrid(3, {Label("Bo&utons :"), buttonSize_, InRow({rowsLabel_, rows_}), Label("&Brillance des boutons :"),
                    brightness_, TLayout(more).Widening()});
}

TLayout TCustomizeToolbarsForm::MakeCommandControls() {
  const int width = ScaleDialogUnit(520);
  advice_->SetAutoSize(false);
  // The height is fixed once, by the advice for toolbar 0 wrapped at this width, so that the
  // dialog keeps its arrangement when the text changes.
  advice_->SetSize(width, MeasureCaption(advice_->Font, Utf8ToWide(GetAdvice(0)), DT_WORDBREAK, width).cy);
  category_->SetStyle(csDropDownList);
  category_->SetWidth(ScaleDialogUnit(220));
  for (int i = 0; i <= tbHelp; i++) {
    // The category's number goes along as the item's object: the bars left out here shift the
    // positions, so an index in the box isn't a category.
    if (!IsUsersBar(i)) category_->Items.PutObject(category_->Items.Add(GetToolbarName(i)), i);
  }
  category_->SetItemIndex(0);
  // Choosing a category changes no setting, so the list alone is made anew and the bars are left
  // as they are.
  category_->OnChange = [this](TComponent*) { RefreshCommandList(); };
  commandsBox_->SetSize(width, ScaleDialogUnit(IsScreenLow() ? 68 : 130));
  commandsBox_->SetColor(Look().Window);
  commandsBox_->VertScrollBar.Increment = LookPixels(16);
  commands_->IsCommandList = true;
  commands_->Show();
  return InColumn({advice_, InRow({TLayout(commandsLabel_).Widening(), categoryLabel_, category_}),
                   TLayout(commandsBox_).Widening()});
}

// --- Changes

void TCustomizeToolbarsForm::TakeChecks() {
  // Compares each box with the settings and acts only where they differ, so it doesn't matter
  // which one was clicked, or whether any was.
  for (int i = 0; i < std::ssize(listed_); i++) {
    const int toolbar = listed_[i];
    const bool checked = toolbarList_->GetChecked(i);
    if (IsClassicBar(toolbar) || checked == (ToolbarListState(toolbar) == cbChecked)) continue;
    if (toolbar != tbDocuments) {
      // The box differs from the setting, so flipping the bit is right both ways: for toolbar 3
      // the mask is 8, and HiddenBars goes from 0 to 8 or back.
      Settings().HiddenBars ^= 1u << toolbar;
      Settings().Customised = true;
    } else if (checked) {
      ViewOptions.DocBarShown = true;
      ViewOptions.DocBarPlace = dpToolbars;
    } else {
      // Unchecked, the bar of the documents goes back to where it was at the opening. If that was
      // among the toolbars, it would still be there, so it is hidden instead.
      RestoreDocBar();
      if (ViewOptions.DocBarPlace == dpToolbars) ViewOptions.DocBarShown = false;
    }
  }
}

// Takes back these two options only; the rest of ViewOptions stays as it is now.
void TCustomizeToolbarsForm::RestoreDocBar() {
  ViewOptions.DocBarShown = viewBefore_.DocBarShown;
  ViewOptions.DocBarPlace = viewBefore_.DocBarPlace;
}

void TCustomizeToolbarsForm::ResetLayout() {
  constexpr const char* question = "Voulez-vous revenir à la configuration initiale des barres d'outils de Veltrano ?";
  if (Host().ShowMessageBox(question, bkConfirmation, bbYes | bbNo) != mrYes) return;
  // Resets the layout of the current style only. The bar of the documents returns to its state at
  // the opening.
  Settings().Reset();
  RestoreDocBar();
}

void TCustomizeToolbarsForm::Dispatch(TWndMessage& message) {
  if (message.Msg != WM_BARCHOSEN && message.Msg != WM_BARCHANGED) return TStdDlgForm::Dispatch(message);
  // A posted message may still arrive when FormClose has hidden the form. A Refresh would then set
  // ToolbarEditing.Toolbar again, after the editing has ended.
  if (!GetVisible()) return;
  const auto chosen = std::ranges::find(listed_, static_cast<int>(message.WParam));
  // A toolbar that isn't in the list leaves the selection alone. WM_BARCHANGED brings no toolbar,
  // so its parameter is not used.
  if (message.Msg == WM_BARCHOSEN && chosen != listed_.end())
    toolbarList_->SetItemIndex(static_cast<int>(chosen - listed_.begin()));
  Refresh();
}

// --- Showing the state, here and on the bars

void TCustomizeToolbarsForm::Refresh() {
  const TValueScope refreshing(refreshing_, true);
  const TToolbarSettings& layout = Settings();
  (ViewOptions.ClassicToolbars ? classic_ : banded_)->SetChecked(true);
  // Must come before the command list, which reads the ToolbarEditing.Toolbar that is set here.
  RefreshToolbarList();
  RefreshCommandList();
  contextBars_->SetChecked(layout.ShowContextBars);
  buttonSize_->SetItemIndex(layout.ButtonSize);
  rows_->SetValue(layout.Rows);
  // The number of rows has no place in the dialog while the toolbars stand at the side.
  rows_->SetVisible(!ViewOptions.ToolbarSide());
  rowsLabel_->SetVisible(!ViewOptions.ToolbarSide());
  brightness_->SetPosition(layout.Brightness);
  reset_->SetEnabled(layout.Customised);
  // Comes last, when the toolbar to edit is settled.
  ApplyToolbarLayout();
}

void TCustomizeToolbarsForm::RefreshToolbarList() {
  // The items are made anew only when the toolbars to list have changed, with the style or the
  // context bars; otherwise the user's selection stays untouched.
  if (const std::vector<int> toolbars = ListToolbars(); toolbars != listed_) {
    listed_ = toolbars;
    toolbarList_->Items.Clear();
    for (const int toolbar : listed_) toolbarList_->Items.Add(GetToolbarName(toolbar));
    auto chosen = std::ranges::find(listed_, ToolbarEditing.Toolbar);
    // The toolbar edited so far stays chosen if it is still listed and turned on. Otherwise the
    // first one that is turned on takes its place, and failing that, the first of the list.
    if (chosen == listed_.end() || !ToolbarListState(*chosen)) chosen = std::ranges::find_if(listed_, ToolbarListState);
    toolbarList_->SetItemIndex(chosen == listed_.end() ? 0 : static_cast<int>(chosen - listed_.begin()));
  }
  for (int i = 0; i < std::ssize(listed_); i++) toolbarList_->SetState(i, ToolbarListState(listed_[i]));
  const int index = toolbarList_->GetItemIndex();
  // A toolbar that is turned off can be selected but not edited: -1 also hides the command list.
  ToolbarEditing.Toolbar = toolbarList_->GetChecked(index) ? listed_[index] : -1;
}

void TCustomizeToolbarsForm::RefreshCommandList() {
  const int toolbar = ToolbarEditing.Toolbar;
  if (HasButtons(toolbar)) {
    // A user's bar draws on the category chosen in the box; for the others the toolbar's number is
    // the category.
    const int category = IsUsersBar(toolbar) ? static_cast<int>(category_->GetSelectedObject()) : toolbar;
    // Room for a vertical scroll bar is kept free from the start, so that it covers no buttons
    // when it appears.
    commands_->Populate(ListAvailableCommands(toolbar, category), TCommandBar::AnyRows,
                        commandsBox_->GetWidth() - GetSystemMetrics(SM_CXVSCROLL) - LookPixels(4));
    PrepareForEditing(*commands_);
    commands_->Invalidate();
  }
  advice_->SetCaption(GetAdvice(toolbar));
  categoryLabel_->SetVisible(IsUsersBar(toolbar));
  category_->SetVisible(IsUsersBar(toolbar));
  commandsLabel_->SetVisible(HasButtons(toolbar));
  commandsBox_->SetVisible(HasButtons(toolbar));
}

// --- Opening and closing

void TCustomizeToolbarsForm::Open() {
  // Goes through a copy of the list, so that hiding a form can't disturb the loop.
  for (TForm* form : TList<TForm*>(App->Forms)) {
    if (dynamic_cast<TFloatingNonModalForm*>(form)) form->Hide();
  }
  // Only a window of normal size outside full screen is maximized, and only then does closing
  // change it back.
  maximizedHere_ = MainForm().GetWindowState() == wsNormal && !FullScreenMode;
  if (maximizedHere_) MainForm().SetWindowState(wsMaximized);
  CustomizingToolbars = true;
  openForm = this;
  // Both functions hold a pointer to this form, so ToolbarEditing has to be emptied before the
  // form goes.
  ToolbarEditing.OnChoose = [this](int toolbar) { PostMessage(GetHandle(), WM_BARCHOSEN, WPARAM(toolbar), 0); };
  ToolbarEditing.OnChange = [this] { PostMessage(GetHandle(), WM_BARCHANGED, 0, 0); };
  Refresh();

  const RECT area = GetDialogArea();
  RECT bounds{0, 0, GetWidth(), GetHeight()};
  // Centred across and close to the bottom, away from the toolbars: in an area 1920 wide and 1040
  // high, a dialog of 800 by 400 gets left 560 and top 590, or top 640 on a low screen. MoveInto
  // then corrects what would lie outside.
  OffsetRect(&bounds, (area.left + area.right - GetWidth()) / 2, area.bottom - (IsScreenLow() ? 0 : 50) - GetHeight());
  MoveInto(bounds, area);
  SetBoundsRect(bounds);
  Show();
  toolbarList_->SetFocus();
}

void TCustomizeToolbarsForm::DlgButtonClick(TComponent*, int button) {
  // Has to be set before Close, since FormClose decides by it whether to undo the changes.
  confirmed_ = button == dbOk;
  Close();
}

// A second call undoes the first, so the calls must come in pairs. In between, the fields named as
// the earlier settings hold the user's unconfirmed ones, and the dialog must not refresh or close.
void TCustomizeToolbarsForm::ExchangeSettings() {
  std::swap(GetToolbarManager().BandedLayout, bandedBefore_);
  std::swap(GetToolbarManager().ClassicLayout, classicBefore_);
  std::swap(ViewOptions, viewBefore_);
}

void TCustomizeToolbarsForm::FormClose() {
  openForm = nullptr;
  // A button may still be in the middle of a drag; that ends before the editing state it depends
  // on is cleared.
  AbortDrag();
  CustomizingToolbars = false;
  ToolbarEditing = {};
  // Both layouts are put back, as the user may have changed one, switched the style and changed
  // the other. Of the view options, only those the dialog itself sets are restored.
  if (!confirmed_) {
    GetToolbarManager().BandedLayout = bandedBefore_;
    GetToolbarManager().ClassicLayout = classicBefore_;
    ViewOptions.ClassicToolbars = viewBefore_.ClassicToolbars;
    RestoreDocBar();
  }
  Hide();
  // Runs after the settings are final and the editing is over, so that the bars are laid out for
  // normal use.
  ApplyToolbarLayout();
  if (maximizedHere_) MainForm().SetWindowState(wsNormal);
  MainForm().SetFocus();
}

}  // namespace

// Does nothing when the dialog isn't open. It must neither open nor close during the life of this
// object, or only one of the two exchanges would take place.
TConfirmedToolbars::TConfirmedToolbars() {
  if (openForm) openForm->ExchangeSettings();
}

TConfirmedToolbars::~TConfirmedToolbars() {
  if (openForm) openForm->ExchangeSettings();
}

// Nobody keeps the new form: it frees itself on closing.
void AddCustomizeToolbarsCommands() {
  static const TCommand commands[] = {
      {{cmCustomizeToolbars, cmCustomizeToolbarsOfDocBar},
       Always,
       [](const TCommandCall&) { (new TCustomizeToolbarsForm)->Open(); }},
      // The dialog's menu carries them out.
      {Numbers(cmFirstCustomizing, cmLastCustomizing), Always, [](const TCommandCall&) {}, GetOptionState},
  };
  AddCommands(commands);
}
