// The service and its form: an icon, the text, a row of buttons and, for messages that can be switched off, a check box
// with an explanation that opens below the buttons.
#include "ui/framework/dialogs/MessageBoxes.h"

#include <bit>

#include "foundation/core/Host.h"
#include "foundation/core/Published.h"
#include "foundation/core/System.h"
#include "foundation/graphics/ScreenMeasures.h"
#include "foundation/settings/LastChoices.h"
#include "foundation/sounds/SoundEvents.h"
#include "foundation/text/Encoding.h"
#include "foundation/text/Text.h"
#include "foundation/text/Texts.h"
#include "platform/Look.h"
#include "ui/framework/App.h"
#include "ui/framework/Host.h"
#include "ui/framework/Screen.h"
#include "ui/framework/controls/Buttons.h"
#include "ui/framework/controls/Labels.h"
#include "ui/framework/controls/Panels.h"
#include "ui/framework/dialogs/UnaskedBoxes.h"
#include "ui/framework/viewers/RichViewer.h"

TNextBox NextBox;
uint64_t (*UnaskedBoxClock)() = nullptr;
bool MessagesSuppressed = false;

namespace {

constexpr int ButtonCount = 11;
// The order is that of the bits, and of ButtonCaptions.
constexpr std::array<TModalResult, ButtonCount> buttonResults{mrYes,    mrNo,  mrOk,      mrCancel,   mrAbort, mrRetry,
                                                              mrIgnore, mrAll, mrNoToAll, mrYesToAll, mrNone};

constexpr uint8_t switchedOff = 0x80;

struct TRequest {
  std::string Text;
  int Kind, Buttons, Message;
};

constexpr std::string_view Explanation =
    "En cochant la case \"Ne plus poser la question\", vous avez demandé à Veltrano de ne plus vous poser la présente "
    "question à l'avenir. Veltrano a malgré tout besoin de savoir quelle conduite il doit adopter. Veuillez appuyer "
    "sur le bouton qui vous convient (%s) et Veltrano enregistrera votre choix d'action. Par la suite, cette boîte de "
    "dialogue n'apparaîtra plus. Veltrano choisira automatiquement l'opération qui correspond au choix que vous aurez "
    "fait ici. Faites attention, la réponse que vous allez donner à cette question sera par la suite considérée comme "
    "votre réponse par défaut. Cette question ne vous sera plus posée.^p^p^b^RImportant !^d Si vous avez changé "
    "d'avis, ^Bet si vous voulez que Veltrano vous pose cette question chaque fois que ce sera nécessaire^A, il est "
    "absolument indispensable que vous désactiviez l'option \"Ne plus poser la question\" avant d'appuyer sur %s dans "
    "cette boîte de dialogue.^p^pIl se pourrait que vous vouliez réactiver l'affichage de la présente boîte de "
    "dialogue "
    "plus tard. Vous pourrez le faire à partir de la boîte de dialogue \"Outils | Options > Général > Messages "
    "facultatifs\". Notez que la boîte de dialogue \"Messages facultatifs\" vous permet aussi de modifier les choix "
    "d'action associés par défaut aux messages facultatifs de Veltrano.";

class TBoxIcon : public TGraphicControl {
 public:
  TBoxIcon(TComponent* owner, int kind) : TGraphicControl(owner), kind_(kind) {}

 protected:
  void Paint() override {
    constexpr std::array<const char*, 4> names{"BoxWarning", "BoxError", "BoxInformation", "BoxQuestion"};
    DrawPicture(Canvas.GetHandle(), 0, 0,
                LoadVectorPicture("pictures", names[static_cast<size_t>(kind_)], GetWidth(), GetHeight()));
  }

 private:
  int kind_;
};

std::u16string ToBoxText(std::string_view text) {
  std::u16string wide = Utf8ToWide(text);
  wide = ReplaceTextW(wide, u"\r\n", u"\n");
  for (char16_t& c : wide) {
    if (c == u'\r') c = u'\n';
  }
  // French typography: these signs never stand alone on a line.
  for (const char16_t sign : {u'?', u':', u'!', u';'})
    wide = ReplaceTextW(wide, std::u16string(u" ") + sign, std::u16string(u"\u00A0") + sign);
  return wide;
}

class TMessageDlgForm : public TForm {
  PUBLISHED(TMessageDlgForm)

 public:
  TMessageDlgForm(const TRequest& request, const TNextBox& looks);

 private:
  SIZE AddMessage(const TRequest& request);
  int AddButtons(const TNextBox& looks, int top);
  std::string ListAnswers() const;
  void ShowExplanation(bool show);
  void ButtonPressed(int index);

  const int margin_ = ScaleDialogUnit(18), spacing_ = ScaleDialogUnit(16);
  const int message_, buttons_;
  TCheckBox* checkBox_ = nullptr;
  TRichViewer* explanation_ = nullptr;
  std::array<TButton*, ButtonCount> row_ = {};
};

const TClassInfo& TMessageDlgForm::Published() {
  static const TClassInfo info = Describe<TMessageDlgForm>("TMessageDlgForm", TForm::Published(), {});
  return info;
}

// The number of the first wanted button that is in the set; -1 for none.
int FirstOf(int buttons, std::initializer_list<int> wanted) {
  for (const int button : wanted) {
    if (buttons & button) return std::countr_zero(static_cast<unsigned>(buttons & button));
  }
  return -1;
}

TMessageDlgForm::TMessageDlgForm(const TRequest& request, const TNextBox& looks)
    : message_(request.Message), buttons_(request.Buttons) {
  SetBorderIcons(biSystemMenu);
  SetCaption(!looks.Caption.empty()   ? looks.Caption
             : request.Kind < bkPlain ? MessageCaptions[request.Kind]
                                      : App->GetTitle());
  const SIZE text = AddMessage(request);
  const int top = margin_ + text.cy + spacing_ + ScaleDialogUnit(4), buttonsWidth = AddButtons(looks, top);
  const int height = ScaleDialogUnit(25);
  if (message_ != NotOptional) {
    checkBox_ = CreateControl<TCheckBox>(this);
    checkBox_->SetCaption(buttons_ == bbOk ? DontShowAgain : DontAskAgain);
    checkBox_->MoveTo(margin_, top + (height - checkBox_->GetHeight()) / 2);
    if (buttons_ != bbOk) checkBox_->OnClick = [this](TComponent*) { ShowExplanation(checkBox_->GetChecked()); };
  }
  const int rowWidth = buttonsWidth + (checkBox_ ? checkBox_->GetWidth() + 2 * margin_ : 0);
  constexpr int titleButtons = 60;  // and what stands before the title
  const int title = MeasureCaption(Font, Utf8ToWide(GetCaption()), DT_SINGLELINE | DT_NOPREFIX).cx * 11 / 10;
  const int width =
      std::max({static_cast<int>(text.cx), rowWidth, title + ScaleDialogUnit(titleButtons), ScaleDialogUnit(220)}) +
      2 * margin_;
  SetClientSize(width, top + height + margin_);
  for (TButton* button : row_) {
    if (button) button->SetLeft(button->GetLeft() + width - margin_ - buttonsWidth);
  }
}

// Icon and text; gives the room that they take. The buttons stay on the screen, however long the text is.
SIZE TMessageDlgForm::AddMessage(const TRequest& request) {
  const RECT screen = GetWorkArea();
  const int maxWidth = std::min(ScaleDialogUnit(450), static_cast<int>(screen.right - screen.left) / 2);
  Canvas.Font = Font;
  const std::u16string text = BreakLongWords(Canvas.GetHandle(), ToBoxText(request.Text), maxWidth);
  SIZE size = MeasureCaption(Font, text, DT_WORDBREAK | DT_EXPANDTABS | DT_NOPREFIX, maxWidth);
  size.cy = std::min(size.cy, (screen.bottom - screen.top) * 3 / 4);
  const int icon = request.Kind < bkPlain ? ScaleDialogUnit(32) : 0, left = icon ? icon + spacing_ : 0;
  if (icon) {
    auto* picture = new TBoxIcon(this, request.Kind);
    picture->SetParent(this);
    picture->SetBounds(margin_, margin_, icon, icon);
  }
  const int height = std::max(static_cast<int>(size.cy), icon);
  auto* label = CreateControl<TNonDlgLabel>(this);
  label->SetAutoSize(false);
  label->SetTextW(text);
  label->SetBounds(margin_ + left, margin_ + (height - size.cy) / 2, size.cx, size.cy);
  return {left + size.cx, height};
}

// The buttons stand from the left edge on, all equally wide; gives the width of the row.
int TMessageDlgForm::AddButtons(const TNextBox& looks, int top) {
  std::vector<size_t> order;
  for (size_t i = 0; i < ButtonCount; ++i) {
    if (buttons_ >> i & 1) order.push_back(i);
  }
  std::ranges::stable_partition(order, [&](int index) { return index != looks.LastButton; });
  const int asked = looks.DefaultButton >= 0 ? 1 << looks.DefaultButton : 0;
  const int first = FirstOf(buttons_, {asked, bbOk, bbYes, bbRetry, bbCancel, 1 << order[0]});
  const int cancel = FirstOf(buttons_, {bbCancel, bbNo, bbOk}), gap = ScaleDialogUnit(6);
  int width = ScaleDialogUnit(looks.WideButtons ? 166 : 83);
  for (const size_t i : order) {
    const int index = static_cast<int>(i);
    TButton* button = row_[i] = CreateControl<TButton>(this);
    button->SetCaption(looks.Captions[i].empty() ? ButtonCaptions[i] : looks.Captions[i]);
    button->ModalResult = buttonResults[i];
    button->SetDefault(index == first);
    button->Cancel = index == cancel;
    button->OnClick = [this, index](TComponent*) { ButtonPressed(index); };
    button->FitCaption();
    width = std::max(width, button->GetWidth());
  }
  int x = 0;
  for (const size_t i : order) row_[i]->SetBounds(std::exchange(x, x + width + gap), top, width, row_[i]->GetHeight());
  SetActiveControl(row_[static_cast<size_t>(first)]);
  return x - gap;
}

// The buttons that can be remembered, in a sentence.
std::string TMessageDlgForm::ListAnswers() const {
  std::vector<std::string> captions;
  for (TButton* button : row_) {
    if (button && button->ModalResult != mrCancel) captions.push_back(RemoveCharA(button->GetCaption(), '&'));
  }
  std::string list = ButtonLists[captions.size() - 2];
  for (const std::string& caption : captions) list.replace(list.find("%s"), 2, caption);
  return list;
}

// Tells what switching the question off means, below the buttons.
void TMessageDlgForm::ShowExplanation(bool show) {
  if (!explanation_) {
    explanation_ = new TRichViewer(this);
    explanation_->Margin = ScaleDialogUnit(12);
    explanation_->SetBounds(margin_, GetClientHeight() + Look().Line, GetClientWidth() - 2 * margin_, 0);
    explanation_->SetText(ToBoxText(ReplaceTextA(Explanation, "%s", ListAnswers())));
    explanation_->SetHeight(explanation_->GetTextHeight());
    explanation_->SetParent(this);
    auto* frame = new TBevel(this, bsBox);
    RECT around = explanation_->GetBoundsRect();
    InflateRect(&around, Look().Line, Look().Line);
    frame->Raised = true;
    frame->SetBoundsRect(around);
    frame->SetParent(this);
  }
  explanation_->SetVisible(show);
  const int grown = explanation_->GetHeight() + margin_ + Look().Line;
  RECT bounds = GetBoundsRect();
  bounds.bottom += show ? grown : -grown;
  MoveInto(bounds, GetDialogArea());
  SetBoundsRect(bounds);
}

void TMessageDlgForm::ButtonPressed(int index) {
  const TButton* button = row_[static_cast<size_t>(index)];
  if (!checkBox_ || !checkBox_->GetChecked() || button->ModalResult == mrCancel) return;
  if (button->Cancel && button->InDialogKey && IsKeyDown(VK_ESCAPE)) return;
  LastChoices.OptMsgAnswers[static_cast<size_t>(message_)] = static_cast<uint8_t>(switchedOff | index);
  if (buttons_ != bbOk) return;
  ShowInfo(
      "Vous venez de désactiver un message facultatif.\r\rPour le réactiver, lancez la commande \"Outils | "
      "Options...\", et appuyez sur le bouton \"Messages facultatifs...\" sous l'onglet \"Général\".");
}

// Keeps the keys that were meant for the text away from a box: all of them until the keyboard has been still, and then
// those that write, until the user has turned to the box by a click or by Tab. What they write comes into the text when
// the box has gone, except single letters: they may have been meant for its buttons.
class TQuietKeyboard {
 public:
  TQuietKeyboard() {
    if (!clock_) return;
    App->OnMessage = [this](MSG& message, bool& handled) {
      handled = IsMeantForText(message);
      if (handled) Keep(message);
      if (!handled && outer_) outer_(message, handled);
    };
  }
  ~TQuietKeyboard() {
    if (!clock_) return;
    App->OnMessage = outer_;
    UnaskedBoxClock = clock_;
    if (single_) text_.pop_back();
    while (text_.ends_with(VK_RETURN)) text_.pop_back();  // by which the user has answered
    for (const char16_t c : text_) PostMessage(writing_, c < ' ' ? WM_KEYDOWN : WM_CHAR, c, 0);
  }

 private:
  static constexpr uint64_t Pause = 1000;

  // With Alt, a letter is meant for the box.
  static bool Writes(const MSG& message) {
    if (message.message == WM_CHAR) return message.wParam >= ' ';
    return message.message == WM_KEYDOWN &&
           (message.wParam == VK_SPACE || (message.wParam >= 'A' && message.wParam <= 'Z'));
  }

  bool IsMeantForText(const MSG& message) {
    if (message.message == WM_LBUTTONDOWN) turned_ = true;
    if (message.message < WM_KEYFIRST || message.message > WM_KEYLAST) return false;
    const uint64_t now = clock_();
    const bool paused = now - std::exchange(lastKey_, now) >= Pause;
    begins_ |= paused;
    still_ = (still_ || paused) && (turned_ || !Writes(message));
    if (still_ && message.message == WM_KEYDOWN && message.wParam == VK_TAB) turned_ = true;
    return !still_;
  }

  void Keep(const MSG& message) {
    if (message.message == WM_KEYDOWN) TranslateMessage(&message);  // its letter comes as the next message
    constexpr WPARAM keys[] = {VK_RETURN, VK_TAB, VK_BACK};
    const bool isKey = std::ranges::count(keys, message.wParam) > 0 && !IsKeyDown(VK_CONTROL);
    if (message.message != WM_CHAR || (message.wParam < ' ' && !isKey)) return;
    if (single_ && begins_) text_.pop_back();
    single_ = std::exchange(begins_, false);
    text_ += static_cast<char16_t>(message.wParam);
  }

  uint64_t (*const clock_)() = std::exchange(UnaskedBoxClock, nullptr);  // what the box itself opens was asked for
  const std::function<void(MSG&, bool&)> outer_ = App->OnMessage;
  uint64_t lastKey_ = clock_ ? clock_() : 0;
  bool still_ = false, turned_ = false;
  const HWND writing_ = GetFocus();
  std::u16string text_;
  bool begins_ = false;  // a pause was before the next letter
  bool single_ = false;  // the last one came after a pause, and none behind it
};

TModalResult RunBox(const TRequest& request, const TNextBox& looks) {
  const TQuietKeyboard quiet;
  TMessageDlgForm form(request, looks);
  const TModalResult result = form.ShowModal();
  Host().RequestUIUpdate();
  if (result != mrCancel || request.Buttons & bbCancel) return result;
  return request.Buttons & bbNo ? mrNo : mrOk;
}

TModalResult Ask(TRequest request) {
  const TNextBox looks = std::exchange(NextBox, {});
  if (looks.AlwaysShown) request.Message = NotOptional;
  if (request.Message != NotOptional) {
    const uint8_t answer = LastChoices.OptMsgAnswers[static_cast<size_t>(request.Message)];
    const int button = answer & ~switchedOff;
    if (answer & switchedOff && button < ButtonCount) return buttonResults[static_cast<size_t>(button)];
  }
  if (MessagesSuppressed) return mrCancel;
  if (!request.Buttons) request.Buttons = bbOk;
  try {
    if (App && !App->Terminated) {
      App->BringPopupToFront();
      static_assert(esConfirmation - esWarning == bkConfirmation - bkWarning);  // each kind has its sound
      if (request.Kind < bkPlain) InterfaceHost().PlayEventSound(int{esWarning} + request.Kind);
      return RunBox(request, looks);
    }
  } catch (const std::exception&) {  // the plain box needs less
  }
  ShowErrorBox(request.Text);
  return mrCancel;
}

}  // namespace

TModalResult ShowMessageBox(std::string_view text, TMessageKind kind, TMessageButtons buttons) {
  return Ask({std::string(text), kind, buttons, NotOptional});
}

void ShowInfo(std::string_view text) { ShowMessageBox(text, bkInformation, bbOk); }
void ShowWarning(std::string_view text) { ShowMessageBox(text, bkWarning, bbOk); }
void ShowError(std::string_view text) { ShowMessageBox(text, bkError, bbOk); }

TMessageButtons GetOptionalMessageButtons(int message) {
  switch (message) {
    case omChangedByOther:
    case omSecretOnClipboard:
    case omPageMargins:
    case omSheetMargins:
    case omWhereInClipNotes:
      return bbYes | bbNo | bbCancel;
    case omTwoSidedPaper:
      return bbNo | bbIgnore;
    case omCommandDisabled:
    case omMobiConverter:
    case omAccessBlocked:
      return bbOk;
    default:
      return bbYes | bbNo;
  }
}

TModalResult ShowOptionalMessage(std::string_view text, TMessageKind kind, TOptionalMessage message) {
  if (message == omOpenLinkedFile) NextBox.DefaultButton = std::countr_zero(unsigned{bbNo});  // Enter starts nothing
  return Ask({std::string(text), kind, GetOptionalMessageButtons(message), message});
}
