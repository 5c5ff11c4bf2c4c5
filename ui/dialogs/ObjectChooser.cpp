// The palette beside the browse buttons of a document, on which the user picks what they jump between.
#include "commands/CommandTable.h"
#include "commands/toolbars/CommandBar.h"
#include "foundation/text/ShellTexts.h"
#include "platform/Look.h"
#include "ui/EditCommandIds.h"
#include "ui/dialogs/windows/ViewDialogs.h"
#include "ui/docwindow/DocForm.h"
#include "ui/framework/App.h"
#include "ui/framework/controls/ScrollBarEx.h"
#include "ui/framework/forms/PassingForm.h"

namespace {

// Search, heading, link, footnote, table, page; picture, field, bookmark, endnote, section.
constexpr int Kinds[] = {cmBrowseSearches, cmBrowseHeadings,  cmBrowseLinks,    cmBrowseFootnotes,
                         cmBrowseTables,   cmBrowsePages,     BarNewRow,        cmBrowsePictures,
                         cmBrowseFields,   cmBrowseBookmarks, cmBrowseEndnotes, cmBrowseSections};

// While the palette exists, the button of the scroll bar that opened it is kept down; the
// destructor releases it.
class TFloatingToolbar : public TPassingForm {
 public:
  explicit TFloatingToolbar(TScrollBarEx* opener)
      : TPassingForm(App->MainForm, false), opener_(opener), watch_(opener) {
    // The opener is null when FindBrowseBar found no bar with room for the button.
    if (opener) opener->KeepDown(sbButton2);
    SetCaption(ObjectChooserTitle);
    const int margin = LookPixels(6);
    auto* title = CreateControl<TNonDlgLabel>(this);
    title->Font.SetColor(SystemColor(COLOR_GRAYTEXT));
    title->SetCaption(ObjectChooserTitle);
    title->MoveTo(2 * margin, margin);
    auto* bar = new TCommandBar(this, tbBoard);
    bar->Populate(Kinds, TCommandBar::AnyRows, INT16_MAX);
    bar->SetBounds(margin, title->GetBoundsRect().bottom + margin / 2, bar->GetUsedWidth(), bar->GetHeight());
    for (TControl* button : bar->PlainChildren) {
      // The button's Tag holds its command number, which gives both the fixed hint and the command
      // to execute.
      button->OnHintRequest = nullptr;
      button->Hint = GetCommandHint(static_cast<int>(button->Tag));
      button->OnClick = [this](TComponent* sender) {
        Dismiss();
        ExecuteCommand(static_cast<int>(sender->Tag));
      };
    }
    bar->UpdateButtonStates();
    bar->Show();
    SetSize(bar->GetBoundsRect().right + margin + 2, bar->GetBoundsRect().bottom + margin + 2);
  }
  ~TFloatingToolbar() override {
    // The scroll bar can be destroyed before the palette, so the watch is asked before opener_ is
    // touched.
    if (!watch_.Gone()) opener_->KeepDown(sbNoPart);
  }

 private:
  TScrollBarEx* const opener_;
  TControlWatch watch_;
};

// The one that has room for the browse buttons, if any.
TScrollBarEx* FindBrowseBar(TDocForm& window) {
  for (TWinControl* child : window.WindowChildren) {
    auto* bar = dynamic_cast<TScrollBarEx*>(child);
    if (!bar || !bar->Vertical || !bar->GetVisible()) continue;
    // An empty rectangle means that this bar shows no such button, and the search goes on.
    if (const RECT button = bar->GetPartRect(sbButton2); !IsRectEmpty(&button)) return bar;
  }
  return nullptr;
}

void ShowBrowseChooser(const TCommandCall& call) {
  // The cast of a null pointer gives null, so a call without a target ends here just like one
  // whose window is no TDocForm.
  auto* window = dynamic_cast<TDocForm*>(call.Target ? call.Doc().Window : nullptr);
  if (!window) return;
  TScrollBarEx* bar = FindBrowseBar(*window);
  auto* chooser = new TFloatingToolbar(bar);
  // Without a bar the palette is placed by the bottom right corner of the client area.
  const POINT corner = bar ? bar->ClientToScreen({bar->GetPartRect(sbButton2).left, bar->GetPartRect(sbButton2).top})
                           : window->ClientToScreen({window->GetClientWidth(), window->GetClientHeight()});
  // Keeps the palette from reaching below the client area: with its bottom at 900, a corner at 860
  // and a height of 80, top is min(860, 820) = 820.
  const int top =
      std::min<int>(corner.y, window->ClientToScreen({0, window->GetClientHeight()}).y - chooser->GetHeight());
  // The right edge lies at the corner, so the palette opens to the left of the button.
  chooser->ShowAt({corner.x - chooser->GetWidth(), top, corner.x, top + chooser->GetHeight()});
}

}  // namespace

void AddObjectChooserCommand() {
  // Registered with Always, which is why ShowBrowseChooser itself tests for a target.
  static const TCommand commands[] = {{{cmChooseObject}, Always, ShowBrowseChooser}};
  AddCommands(commands);
}
