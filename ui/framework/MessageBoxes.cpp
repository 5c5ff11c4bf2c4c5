// The service and its form: an icon, the text, a row of buttons and, for messages that can be switched off, a check box
// with an explanation that opens below the buttons.
#include "ui/framework/MessageBoxes.h"

#include "foundation/core/Published.h"
#include "foundation/core/System.h"
#include "foundation/graphics/ScreenMeasures.h"
#include "foundation/settings/Options.h"
#include "foundation/text/Encoding.h"
#include "foundation/text/Text.h"
#include "foundation/text/Texts.h"
#include "platform/Look.h"
#include "ui/framework/App.h"
#include "ui/framework/Buttons.h"
#include "ui/framework/Host.h"
#include "ui/framework/Labels.h"

// Holds for one box: the form's constructor reads it, and RunBox resets it before the box opens,
// so that a box opened from there starts with the defaults.
TNextBox NextBox;
// While this is set, ShowMessageBox returns mrCancel at once, before it looks at stored answers.
bool MessagesSuppressed = false;

namespace {

constexpr int ButtonCount = 11;
// By the number of the bit, as ButtonCaptions.
constexpr std::array<TModalResult, ButtonCount> buttonResults{mrYes,    mrNo,  mrOk,      mrCancel,   mrAbort, mrRetry,
                                                              mrIgnore, mrAll, mrNoToAll, mrYesToAll, mrNone};

// The top bit of a stored answer; the lower seven hold the number of the button. 0x81 is therefore
// "switched off, answered with button 1", which gives mrNo.
constexpr uint8_t switchedOff = 0x80;
// -1 when the message is not optional. ShowOptionalMessage sets it for the length of its call.
int pendingMessage = -1;  // the optional message that the next box shows

class TBoxIcon : public TGraphicControl {
 public:
  TBoxIcon(TComponent* owner, int kind) : TGraphicControl(owner), kind_(kind) {}

 protected:
  void Paint() override {
    // The kind is the index, so only 0 to 3 may come here; the form makes an icon only for kinds
    // below bkPlain.
    constexpr std::array<const char*, 4> names{"BoxWarning", "BoxError", "BoxInformation", "BoxQuestion"};
    DrawPicture(Canvas.GetHandle(), 0, 0,
                LoadVectorPicture("pictures", names[static_cast<size_t>(kind_)], GetWidth(), GetHeight()));
  }

 private:
  int kind_;
};

std::u16string ToBoxText(std::string_view text) {
  std::u16string wide = Utf8ToWide(text);
  // Pairs are joined first; otherwise the loop below would turn each "\r\n" into two line breaks.
  wide = ReplaceTextW(wide, u"\r\n", u"\n");
  for (char16_t& c : wide) {
    if (c == u'\r') c = u'\n';
  }
  // French typography: these signs never stand alone on a line.
  for (const char16_t sign : {u'?', u':', u'!', u';'})
    wide = ReplaceTextW(wide, std::u16string(u" ") + sign, std::u16string(u"\u00A0") + sign);
  return wide;
}

// The height of a text that is wrapped to a width, and the width that it then takes.
SIZE MeasureWrapped(const TFont& font, std::u16string_view text, int width) {
  TCanvas canvas(ScreenDC);
  canvas.Font = font;
  // DT_CALCRECT draws nothing but changes rect: the height grows with the lines, and the width
  // becomes that of the longest one.
  RECT rect{0, 0, width, 0};
  DrawTextW(canvas.GetHandle(), text.data(), static_cast<int>(text.size()), &rect,
            DT_CALCRECT | DT_WORDBREAK | DT_NOPREFIX);
  canvas.UnselectObjects();
  return {rect.right, rect.bottom};
}

class TMessageDlgForm : public TForm {
  PUBLISHED(TMessageDlgForm)

 public:
  TMessageDlgForm(std::string_view text, int kind, int buttons);

 private:
  TLabel* AddText(std::u16string_view text, const RECT& rect);
  int CaptionWidth(std::string_view caption);
  void ShowExplanation(bool show);
  void ButtonPressed(int index);

  // Copied when the form is made, because ButtonPressed still needs the number and pendingMessage
  // may be reset by then.
  int message_ = pendingMessage;
  int buttons_;
  TCheckBox* checkBox_ = nullptr;
  TLabel* explanation_ = nullptr;
  std::array<TButton*, ButtonCount> row_ = {};
};

const TClassInfo& TMessageDlgForm::Published() {
  static const TClassInfo info = Describe<TMessageDlgForm>("TMessageDlgForm", TForm::Published(), {});
  return info;
}

std::string CaptionOf(int button) {
  const std::string& own = NextBox.Captions[static_cast<size_t>(button)];
  return own.empty() ? ButtonCaptions[button] : own;
}

// The order of wanted is the order of preference; -1 when the box has none of them.
int FirstOf(int buttons, std::initializer_list<int> wanted) {
  for (int bit : wanted) {
    if (buttons >> bit & 1) return bit;
  }
  return -1;
}

// Everything is measured before it is placed: the buttons' common width, then the wrapped text,
// then the client width that holds both. The buttons are set from the right edge, the check box at
// the left in the same row.
TMessageDlgForm::TMessageDlgForm(std::string_view message, int kind, int buttons) : buttons_(buttons) {
  SetVisible(false);
  SetBorderStyle(bsDialog);
  SetBorderIcons(biSystemMenu);
  SetColor(SystemColor(COLOR_BTNFACE));
  const bool hasIcon = kind >= bkWarning && kind < bkPlain;
  SetCaption(!NextBox.Caption.empty() ? NextBox.Caption : hasIcon ? MessageCaptions[kind] : App->GetTitle());

  const int margin = ScaleDialogUnit(18), spacing = ScaleDialogUnit(16), gap = ScaleDialogUnit(6);
  const int buttonHeight = ScaleDialogUnit(25);
  int buttonWidth = ScaleDialogUnit(NextBox.WideButtons ? 166 : 83);
  std::vector<int> order;
  for (int i = 0; i < ButtonCount; ++i) {
    if (!(buttons >> i & 1)) continue;
    // All buttons get the width of the widest caption.
    buttonWidth = std::max(buttonWidth, CaptionWidth(CaptionOf(i)));
    if (i != NextBox.LastButton) order.push_back(i);
  }
  // Kept out of the loop above, so that it stands at the right end whatever its bit. It is added
  // only if the box has it.
  if (NextBox.LastButton >= 0 && buttons >> NextBox.LastButton & 1) order.push_back(NextBox.LastButton);
  // There is no gap after the last button: three of 83 with gaps of 6 take 261.
  const int count = static_cast<int>(order.size()), buttonsWidth = count * (buttonWidth + gap) - gap;

  const std::u16string text = ToBoxText(message);
  RECT screen;
  SystemParametersInfo(SPI_GETWORKAREA, &screen);
  // On a narrow screen half the work area is the limit: 400 for a width of 800.
  const int maxWidth = std::min(ScaleDialogUnit(450), static_cast<int>(screen.right - screen.left) / 2);
  const SIZE textSize = MeasureWrapped(Font, text, maxWidth);
  const int iconSize = hasIcon ? ScaleDialogUnit(32) : 0, textLeft = margin + (hasIcon ? iconSize + spacing : 0);
  const int blockHeight = std::max(static_cast<int>(textSize.cy), iconSize);
  if (hasIcon) {
    auto* icon = new TBoxIcon(this, kind);
    icon->SetParent(this);
    icon->SetBounds(margin, margin, iconSize, iconSize);
  }
  // A text lower than the icon is centred beside it: 16 high next to 32, it starts 8 below the
  // margin. A higher text starts at the margin.
  const int textTop = margin + (blockHeight - textSize.cy) / 2;
  AddText(text, {textLeft, textTop, textLeft + textSize.cx + 4, textTop + textSize.cy});

  const bool onlyOk = buttons == bbOk;
  if (message_ >= 0) {
    checkBox_ = new TCheckBox(this);
    checkBox_->SetCaption(onlyOk ? DontShowAgain : DontAskAgain);
  }
  // Reserved beside the buttons, so that the check box and the row can't overlap.
  const int checkWidth = checkBox_ ? checkBox_->GetWidth() + 2 * margin : 0;
  const int width =
      std::max({textLeft - margin + static_cast<int>(textSize.cx), buttonsWidth + checkWidth, ScaleDialogUnit(220)}) +
      2 * margin;
  const int buttonTop = margin + blockHeight + spacing + ScaleDialogUnit(4);
  SetClientSize(width, buttonTop + buttonHeight + margin);

  int defaultButton = NextBox.DefaultButton;
  // A wanted default that the box lacks is ignored. The choice is then OK, Yes, Retry, Cancel, in
  // this order; with none of these there is no default button.
  if (defaultButton < 0 || !(buttons >> defaultButton & 1)) defaultButton = FirstOf(buttons, {2, 0, 5, 3});
  // Escape presses Cancel, else No, else OK. In a box with Yes and No, Yes is the default and No
  // answers Escape.
  const int cancelButton = FirstOf(buttons, {3, 1, 2});
  int x = width - margin - buttonsWidth;
  for (const int index : order) {
    auto* button = row_[static_cast<size_t>(index)] = new TButton(this);
    button->SetCaption(CaptionOf(index));
    button->SetBounds(x, buttonTop, buttonWidth, buttonHeight);
    button->ModalResult = buttonResults[static_cast<size_t>(index)];
    button->SetDefault(index == defaultButton);
    button->Cancel = index == cancelButton;
    button->OnClick = [this, index](TComponent*) { ButtonPressed(index); };
    button->SetParent(this);
    x += buttonWidth + gap;
  }
  if (defaultButton >= 0) SetActiveControl(row_[static_cast<size_t>(defaultButton)]);

  if (!checkBox_) return;
  checkBox_->MoveTo(margin, buttonTop + (buttonHeight - checkBox_->GetHeight()) / 2);
  checkBox_->SetParent(this);
  // With OK alone there is no choice to explain; ButtonPressed tells the user afterwards how to
  // get the message back.
  checkBox_->OnClick = [this, onlyOk](TComponent*) {
    if (!onlyOk) ShowExplanation(checkBox_->GetChecked());
  };
}

int TMessageDlgForm::CaptionWidth(std::string_view caption) {
  TCanvas canvas(ScreenDC);
  canvas.Font = Font;
  const int width = canvas.TextWidth(RemoveCharA(caption, '&')) + ScaleDialogUnit(24);
  canvas.UnselectObjects();
  return width;
}

TLabel* TMessageDlgForm::AddText(std::u16string_view text, const RECT& rect) {
  auto* label = new TNonDlgLabel(this);
  label->SetAutoSize(false);
  label->SetTextW(text);
  label->SetBoundsRect(rect);
  label->SetParent(this);
  return label;
}

// Tells what switching the question off means, below the buttons.
void TMessageDlgForm::ShowExplanation(bool show) {
  const int margin = ScaleDialogUnit(18), width = GetClientWidth() - 2 * margin;
  if (!explanation_) {
    std::vector<std::string> captions;
    for (const TButton* button : row_) {
      // Cancel is left out because ButtonPressed never stores it. Entries of row_ are null for
      // buttons that the box doesn't have.
      if (button && button->ModalResult != mrCancel)
        captions.push_back("« " + RemoveCharA(const_cast<TButton*>(button)->GetCaption(), '&') + " »");
    }
    std::string list;
    // Two captions are joined as "A ou B", three as "A, B, ou C".
    for (size_t i = 0; i < captions.size(); ++i)
      list += (i == 0 ? "" : i + 1 < captions.size() ? ", " : captions.size() > 2 ? ", ou " : " ou ") + captions[i];
    const std::u16string text = ToBoxText(
        "En cochant la case \"Ne plus poser la question\", vous avez demandé à Veltrano de ne plus vous poser la "
        "présente question à l'avenir. Veltrano a malgré tout besoin de savoir quelle conduite il doit adopter. "
        "Veuillez appuyer sur le bouton qui vous convient (" +
        list +
        ") et Veltrano enregistrera votre choix d'action. "
        "Par la suite, cette boîte de dialogue n'apparaîtra plus. Veltrano choisira automatiquement l'opération qui "
        "correspond au choix que vous aurez fait ici. Faites attention, la réponse que vous allez donner à cette "
        "question sera par la suite considérée comme votre réponse par défaut. Cette question ne vous sera plus "
        "posée.\r\rImportant ! Si vous avez changé d'avis, et si vous voulez que Veltrano vous pose cette question "
        "chaque fois que ce sera nécessaire, il est absolument indispensable que vous désactiviez l'option \"Ne plus "
        "poser la question\" avant d'appuyer sur " +
        list +
        " dans cette boîte de dialogue.\r\rIl se pourrait que vous "
        "vouliez réactiver l'affichage de la présente boîte de dialogue plus tard. Vous pourrez le faire à partir de "
        "la boîte de dialogue \"Outils | Options > Général > Messages facultatifs\". Notez que la boîte de dialogue "
        "\"Messages facultatifs\" vous permet aussi de modifier les choix d'action associés par défaut aux messages "
        "facultatifs de Veltrano.");
    // Read before the form grows, so the text begins just below the present client area.
    const int top = GetClientHeight();
    explanation_ = AddText(text, {margin, top, margin + width, top + MeasureWrapped(Font, text, width).cy});
    explanation_->Hide();
  }
  explanation_->SetVisible(show);
  const int height = explanation_->GetHeight() + margin;
  SetClientSize(GetClientWidth(), GetClientHeight() + (show ? height : -height));
  RECT screen;
  SystemParametersInfo(SPI_GETWORKAREA, &screen);
  // A form that now reaches below the work area moves up, but never above its top edge, where the
  // title bar would be out of reach.
  if (GetTop() + GetHeight() > screen.bottom)
    SetTop(std::max(static_cast<int>(screen.top), static_cast<int>(screen.bottom) - GetHeight()));
}

// Stores the answer if the box is ticked; the button's ModalResult, not this handler, carries the
// result to the caller.
void TMessageDlgForm::ButtonPressed(int index) {
  const TButton* button = row_[static_cast<size_t>(index)];
  if (!checkBox_ || !checkBox_->GetChecked() || button->ModalResult == mrCancel) return;
  // Escape may stand for No here. Leaving the box that way is not a choice to remember, whereas a
  // click on the same button is.
  if (button->Cancel && button->InDialogKey && IsKeyDown(VK_ESCAPE)) return;
  GeneralOptions.OptMsgAnswers[static_cast<size_t>(message_)] = static_cast<uint8_t>(switchedOff | index);
  if (buttons_ != bbOk) return;
  // Needed before ShowInfo: with the number still pending, ShowMessageBox would find the answer
  // stored just now and return without showing anything.
  pendingMessage = -1;
  ShowInfo(
      "Vous venez de désactiver un message facultatif.\r\rPour le réactiver, lancez la commande \"Outils | "
      "Options...\", et appuyez sur le bouton \"Messages facultatifs...\" sous l'onglet \"Général\".");
}

// The caller gets mrCancel only if it offered Cancel. A box closed in another way counts as No
// where there is a No, else as OK.
TModalResult RunBox(std::string_view text, int kind, int buttons) {
  TMessageDlgForm form(text, kind, buttons);
  NextBox = {};
  const TModalResult result = form.ShowModal();
  if (result != mrCancel || buttons & bbCancel) return result;
  return buttons & bbNo ? mrNo : mrOk;
}

}  // namespace

TModalResult ShowMessageBox(std::string_view text, int kind, int buttons) {
  if (MessagesSuppressed) return mrCancel;
  // AlwaysShown asks again even when an answer is stored; the check box is still there.
  if (pendingMessage >= 0 && !NextBox.AlwaysShown) {
    const uint8_t answer = GeneralOptions.OptMsgAnswers[static_cast<size_t>(pendingMessage)];
    const int button = answer & ~switchedOff;
    // The stored byte comes from the settings and may be out of range: 0x8F would mean button 15,
    // so the box is shown instead.
    if (answer & switchedOff && button < ButtonCount) {
      NextBox = {};
      return buttonResults[static_cast<size_t>(button)];
    }
  }
  // Without an application object, or after WM_QUIT, no modal form is run; ShowErrorBox tells the
  // text instead.
  if (!App || App->Terminated) {
    ShowErrorBox(text);
    return mrCancel;
  }
  App->BringPopupToFront();
  constexpr int firstBoxSound = 1000;
  // The sound's number follows the kind, from 1000 upwards; a plain box is silent.
  if (kind < bkPlain) InterfaceHost().PlayEventSound(firstBoxSound + kind);
  try {
    // No buttons at all would leave a box without an answer, so 0 means OK.
    return RunBox(text, kind, buttons ? buttons : int{bbOk});
  } catch (const std::exception&) {
    // If the form can't be built or fails while open, the user still gets the text.
    ShowErrorBox(text);
    return mrCancel;
  }
}

void ShowInfo(std::string_view text) { ShowMessageBox(text, bkInformation, bbOk); }
void ShowWarning(std::string_view text) { ShowMessageBox(text, bkWarning, bbOk); }
void ShowError(std::string_view text) { ShowMessageBox(text, bkError, bbOk); }

// The number is also the index into OptMsgAnswers. Changing the buttons of a message matters for
// answers already stored, since these hold a button's number and are not compared with this list.
int GetOptionalMessageButtons(int message) {
  switch (message) {
    case 3:
    case 8:
    case 18:
    case 19:
    case 20:
    case 26:
    case 27:
      return bbYes | bbNo | bbCancel;
    case 5:
      // Neither is among the preferred defaults, so this box has no default button unless NextBox
      // names one. Escape means No.
      return bbNo | bbIgnore;
    case 21:
    case 29:
    case 39:
    case 43:
    case 45:
      return bbOk;
    default:
      return bbYes | bbNo;
  }
}

TModalResult ShowOptionalMessage(std::string_view text, int kind, int message) {
  struct TPending {
    explicit TPending(int message) { pendingMessage = message; }
    // Runs on every way out, also after an exception, so that a later ordinary box is not taken
    // for this message.
    ~TPending() { pendingMessage = -1; }
  } pending(message);
  return ShowMessageBox(text, kind, GetOptionalMessageButtons(message));
}
