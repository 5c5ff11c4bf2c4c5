/*
 * Leads through the nine pages and keeps the main window in step. The constructor builds all pages
 * at once and sizes the dialog for the largest. GoTo changes the page, and ShowPage fills the
 * controls from the settings through showers_. A control's handler goes through ControlChange,
 * which alters the setting, lays the windows out and shows the page again. Meanwhile a timer
 * frames the page's subject or types the sentence.
 */
#include "shell/personalize/PersonalizeForm.h"

#include <cstdlib>

#include "commands/CommandHost.h"
#include "commands/toolbars/CommandBarBand.h"
#include "foundation/core/Host.h"
#include "foundation/core/ValueScope.h"
#include "foundation/text/CommandTexts.h"
#include "platform/Look.h"
#include "shell/docbar/DocBar.h"
#include "shell/window/MainForm.h"
#include "ui/HelpTopics.h"
#include "ui/board/ControlBoard.h"
#include "ui/docwindow/DocForm.h"
#include "ui/docwindow/rulers/Ruler.h"
#include "ui/framework/Host.h"
#include "ui/framework/Screen.h"

namespace {

// One entry for each page, in the order of TPage. Zero means that the page has no topic: its info
// button is hidden and help falls back to htWizard.
constexpr int PageTopics[] = {htToolbars, 0, htDocumentBar, 0, htControlBoard, 0, htRulers, 0, htBackups};
constexpr int BlinkMilliseconds = 1000, FastestKey = 100, SlowestKey = 800;

void UseTitleFont(TCanvas& canvas) {
  canvas.Font.SetSize(16);
  canvas.Font.SetStyle(fsBold);
  canvas.Font.SetColor(static_cast<TColor>(Look().Text));
  canvas.Brush.SetStyle(bsClear);
}

}  // namespace

TPersonalizeForm::TPersonalizeForm(TDemonstration& demonstration, const TCharFormat& font, bool firstRun)
    : TQuestionForm("Personnalisation express"), demonstration_(demonstration), font_(font), firstRun_(firstRun) {
  // Set until the constructor ends, so that a handler fired while the controls are being built or
  // first filled changes no setting.
  const TValueScope building(updating_, true);
  auto* body = new TPanel(this);
  body->SetBevelOuter(bvNone);
  std::vector<TLayout> layouts;
  SIZE size{ScaleDialogUnit(PageWidth), ScaleDialogUnit(230)};
  for (int page = 0; TPanel * &panel : pages_) {
    panel = new TPanel(this);
    panel->SetBevelOuter(bvNone);
    panel->SetVisible(false);
    // The layouts are kept for the second loop: no page can be placed before all are measured and
    // the greatest width and height are known.
    TLayout& layout = layouts.emplace_back(MakePage(TPage(page++)));
    layout.SetParent(panel);
    const SIZE needed = layout.Measure();
    size = {std::max(size.cx, needed.cx), std::max(size.cy, needed.cy)};
  }
  body->SetSize(size.cx, size.cy);
  title_->SetSize(size.cx, ScaleDialogUnit(45));
  title_->OnPaint = [this](TComponent*) { PaintTitle(); };
  steps_->SetSize(ScaleDialogUnit(132), title_->GetHeight() + LookPixels(8) + size.cy);
  steps_->OnPaint = [this](TComponent*) { PaintSteps(); };
  info_ = AddButton("Plus d'&infos...", [this] { InterfaceHost().ShowHelpTopic(HelpContext); });
  back_ = AddButton("< &Retour", [this] { GoTo(page_ - 1); });
  DlgButtons->AtLeft = {info_};
  DlgButtons->Back = back_;
  Arrange(InRow({steps_, InColumn({title_, body})}));
  for (size_t page = 0; TPanel * panel : pages_) {
    panel->SetBounds(0, 0, size.cx, size.cy);
    panel->SetParent(body);
    layouts[page++].Place(panel->GetClientRect());
  }
  // Low on the screen, it leaves the first lines of the page in sight.
  const RECT area = GetDialogArea();
  KeepPosition = true;
  // Centred across, with three quarters of the free height above: in an area 1000 high, a dialog
  // of 600 starts 300 down.
  SetBounds((area.left + area.right - GetWidth()) / 2, area.top + (area.bottom - area.top - GetHeight()) * 3 / 4,
            GetWidth(), GetHeight());
  GoTo(pgStyle);
}

void TPersonalizeForm::DlgButtonClick(TComponent*, int button) {
  // On the last page the result is left alone and the dialog closes; before that it is cleared,
  // and the same button goes one page on.
  if (button == dbOk && page_ == PageCount - 1) return;
  ModalResult = mrNone;
  if (button == dbOk) return GoTo(page_ + 1);
  const std::string question = std::string("Voulez-vous vraiment annuler la personnalisation de Veltrano ?") +
                               (firstRun_ ? " Dans ce cas, Veltrano utilisera sa configuration par défaut." : "");
  if (Host().ShowMessageBox(question, bkConfirmation, bbYes | bbNo) == mrYes) ModalResult = mrCancel;
}

void TPersonalizeForm::GoTo(int page) {
  demonstration_.EndBlink();
  demonstration_.EraseText();
  // page_ is still the page being left, so documents are made only on the way forward. The text
  // page also needs one of the wizard's own to type in, even if ten are open already.
  if (page > page_ && (page == pgDocBar || page == pgText)) demonstration_.MakeDocuments(page == pgText);
  if (page == pgText) demonstration_.ApplyDemoFont(font_);
  page_ = page;
  if (IsWindowVisible(GetHandle())) ::SetActiveWindow(GetHandle());  // new documents have asked for the focus
  SetActiveControl(DlgButtons->Row[dbOk]);
  ShowPage();
  MainForm().UpdateUI();
  // Setting a timer with the same window and number replaces the running one, so a new page begins
  // its demonstration after 100 ms and doesn't wait out the old delay.
  SetTimer(GetHandle(), DemonstrationTimer, FastestKey, nullptr);
}

void TPersonalizeForm::ShowPage() {
  const TValueScope updating(updating_, true);
  // The showers run for hidden pages too. Setting a control may fire its handler, which
  // ControlChange then drops because updating_ is set.
  for (const auto& show : showers_) show();
  for (int page = 0; TPanel * panel : pages_) panel->SetVisible(page++ == page_);
  HelpContext = PageTopics[page_] ? PageTopics[page_] : htWizard;
  info_->SetVisible(PageTopics[page_] != 0);
  back_->SetVisible(page_ > 0);
  DlgButtons->Row[dbOk]->SetCaption(page_ == PageCount - 1 ? "&Terminer" : "&Suite >");
  steps_->Invalidate();
  title_->Invalidate();
}

void TPersonalizeForm::ControlChange(const std::function<void()>& change) {
  if (updating_) return;
  // The frames go first, as the change may do away with a control that carries one. ShowPage comes
  // last because one setting can decide whether other controls are visible.
  demonstration_.EndBlink();
  change();
  CommandHost.RelayoutWindows();
  ShowPage();
}

// --- In the main window

void TPersonalizeForm::Dispatch(TWndMessage& message) {
  if (message.Msg == WM_TIMER && message.WParam == DemonstrationTimer) return Demonstrate();
  TQuestionForm::Dispatch(message);
}

void TPersonalizeForm::Demonstrate() {
  // A Windows timer repeats until it is stopped, so a tick skipped here is followed by others and
  // the demonstration starts once the dialog is visible.
  if (!IsWindowVisible(GetHandle())) return;
  const bool types = page_ == pgText;
  if (types)
    demonstration_.TypeNextCharacter();
  else
    demonstration_.Blink(ListSubjects());
  // Keys follow each other after 100 to 799 ms, at random like someone's typing. Frames change
  // once a second: one second there, one second gone.
  const int delay = types ? FastestKey + std::rand() % (SlowestKey - FastestKey) : BlinkMilliseconds;
  SetTimer(GetHandle(), DemonstrationTimer, static_cast<UINT>(delay), nullptr);
}

std::vector<TWinControl*> TPersonalizeForm::ListSubjects() const {
  if (page_ == pgStyle || page_ == pgButtons || page_ == pgAutoHide) return {MainForm().CommandBars};
  if (page_ == pgDocBar) return {MainForm().DocBar};
  if (page_ == pgBoard) return {GetControlBoard(0), GetControlBoard(1)};
  std::vector<TWinControl*> rulers;
  if (page_ != pgRulers || !ActiveDocForm()) return rulers;
  // The cast gives null for a part that isn't a ruler. It goes into the list all the same, since
  // Blink passes over nulls.
  for (TComponent* part : ActiveDocForm()->GetOwned()) rulers.push_back(dynamic_cast<TRuler*>(part));
  return rulers;
}

// --- Painting

void TPersonalizeForm::PaintSteps() {
  TCanvas& canvas = steps_->Canvas;
  const TLook& look = Look();
  const int width = steps_->GetWidth() - ScaleDialogUnit(12), height = steps_->GetHeight();
  const COLORREF tint = MixColors(look.Window, look.Accent, 28);
  FillRoundRect(canvas.GetHandle(), {0, 0, width, height}, look.Radius, tint, tint);
  UseTitleFont(canvas);
  const int line = canvas.TextHeight(), picture = ScaleDialogUnit(88);
  // Room is kept for three lines, two of text and one for the bar. With a height of 480 and lines
  // of 24, the text starts at (480 - 72) * 3 / 4 = 306.
  int top = (height - 3 * line) * 3 / 4;
  DrawPicture(canvas.GetHandle(), (width - picture) / 2, top - ScaleDialogUnit(20) - picture,
              LoadVectorPicture("pictures", "Personalize", picture, picture));
  for (const std::string& text :
       {std::string("Étape"), std::to_string(page_ + 1) + " de " + std::to_string(PageCount)}) {
    canvas.TextOut((width - canvas.TextWidth(text)) / 2, top, text);
    top += line;
  }
  RECT bar{width / 8, top + line / 2, width - width / 8, top + line / 2 + LookPixels(8)};
  FillRoundRect(canvas.GetHandle(), bar, look.Radius, look.Field, look.Border);
  // Multiplied before the division, which drops fractions: on the third of nine pages, 90 pixels
  // give 90 * 3 / 9 = 30.
  bar.right = bar.left + (bar.right - bar.left) * (page_ + 1) / PageCount;
  FillRoundRect(canvas.GetHandle(), bar, look.Radius, look.Accent, look.Accent);
}

void TPersonalizeForm::PaintTitle() {
  TCanvas& canvas = title_->Canvas;
  RECT rect = title_->GetClientRect();
  UseTitleFont(canvas);
  // A title too wide for its line shrinks by one point at a time, but not below the size of the
  // dialog's own font.
  while (canvas.TextWidth(WizardPages[page_]) > rect.right && canvas.Font.GetSize() > Font.GetSize())
    canvas.Font.SetSize(canvas.Font.GetSize() - 1);
  canvas.TextOut(0, canvas.TextTopInRect(rect) - LookPixels(4), WizardPages[page_]);
  rect.top = rect.bottom - Look().Line;
  canvas.FillRectWithColor(static_cast<TColor>(Look().Divider), rect);
}
