/*
 * Runs a modal pad with one button for each fast place. A click and a digit key both end in
 * TogglePlace, which gives a free number to the caret's place and closes the pad, or frees a used
 * one and leaves it open. The buttons keep no state of their own but the hint: whether a number is
 * used is looked up in the shared places at each painting.
 */
#include "ui/docwindow/FastNavPad.h"

#include "editing/places/FastPlaces.h"
#include "formats/Document.h"
#include "foundation/files/Files.h"
#include "foundation/graphics/ScreenMeasures.h"
#include "foundation/settings/GeneralOptions.h"
#include "foundation/text/Encoding.h"
#include "platform/Look.h"
#include "ui/HelpTopics.h"
#include "ui/framework/App.h"
#include "ui/framework/forms/DialogForms.h"

namespace {

constexpr int ButtonSize = 40;  // dialog units
constexpr COLORREF UsedColor = RGB(176, 196, 222), FreeColor = RGB(255, 250, 205);

constexpr const char* Explanation =
    "Si vous voulez pouvoir revenir rapidement à l'emplacement actuel du document, assignez-lui un numéro en appuyant "
    "sur la touche numérique correspondante du clavier principal, ou bien cliquez sur le bouton concerné ci-dessous.\r"
    "Par la suite, au cours de votre navigation dans le document, il vous suffira d'appuyer sur la combinaison de "
    "touches Ctrl+numéro de l'emplacement visé pour vous y rendre : Ctrl+1, Ctrl+2, Ctrl+3, etc.\r\r"
    "Pour annuler l'association entre un emplacement du document et son numéro de navigation éclair, appuyez sur la "
    "touche numérique correspondante du clavier principal, ou bien cliquez sur le bouton concerné ci-dessous.";

std::string DescribePlace(int number) {
  std::optional<TFastPlace> place = FindFastPlace(number);
  if (!place) return {};
  TDocEditing& doc = *place->Doc;
  const bool folder = GeneralOptions.Flags & gfFullFileNames;
  // The page is known only after the place has been located; a draft is described by its paragraph
  // instead and needs no locating. Both count from 0, so paragraph 4 is shown as 5.
  if (!doc.IsDraft()) doc.LocatePos(place->Start);
  return WideToUtf8(folder ? std::u16string_view(doc.FileName) : ExtractFileName(doc.FileName)) +
         (doc.IsDraft() ? " (paragraphe " : " (page ") +
         std::to_string(1 + (doc.IsDraft() ? place->Start.Par : place->Start.Page)) +
         ")\r\rCliquez pour ôter cet emplacement de la navigation éclair.";
}

class TPlaceButton : public TCustomControl {
 public:
  TPlaceButton(TComponent* owner, int number) : TCustomControl(owner), number_(number) {
    SetSize(ScaleDialogUnit(ButtonSize), ScaleDialogUnit(ButtonSize));
    Hint = DescribePlace(number);
  }

 protected:
  void Paint() override {
    RECT rect = GetClientRect();
    Canvas.FillRectWithColor(Look().Window, rect);
    // Looked up anew each time, so after a change Invalidate is enough to show the other colour.
    const COLORREF face = FindFastPlace(number_) ? UsedColor : FreeColor;
    const COLORREF dimmed = FindFastPlace(number_) ? Look().Selection : Look().Button;
    FillRoundRect(Canvas.GetHandle(), rect, Look().Radius, Look().Dark ? dimmed : face, Look().Border);
    Canvas.Font = Font;
    Canvas.Font.SetStyle(fsBold);
    Canvas.Font.SetSize(16);
    Canvas.Font.SetColor(Look().Dark ? Look().Text : RGB(0, 0, 0));
    const HDC dc = Canvas.GetHandle();
    const auto digit = static_cast<WCHAR>(u'0' + number_);
    SetBkMode(dc, TRANSPARENT);
    DrawTextW(dc, &digit, 1, &rect, DT_CENTER | DT_VCENTER | DT_SINGLELINE);
  }

 private:
  const int number_;
};

class TFastNavForm : public TStdDlgForm {
 public:
  explicit TFastNavForm(TDoc& doc) : doc_(doc) {
    SetCaption("Navigation éclair");
    HelpContext = htFastNavigation;
    DlgButtons->Buttons = 0;
    std::vector<TLayout> row;
    for (int i = 1; i <= FastPlaceCount; i++) {  // as on the keyboard
      // The row reads 1 to 9 and then 0: with ten places the last step gives 10 % 10 = 0. The
      // number is also the index in buttons_.
      const int number = i % FastPlaceCount;
      TPlaceButton* button = buttons_[static_cast<size_t>(number)] = new TPlaceButton(this, number);
      button->OnClick = [this, number](TComponent*) { TogglePlace(number); };
      row.push_back(button);
    }
    TLabel* text = Label(Explanation);
    text->SetAutoSize(false);
    // The width is that of the row of buttons with their gaps. DT_CALCRECT then finds the height
    // of the wrapped text, for which the canvas needs the label's font; with automatic sizing on,
    // the label would not keep to this.
    RECT room{0, 0, FastPlaceCount * ScaleDialogUnit(ButtonSize + 6), 0};
    const std::u16string wide = text->GetTextW();
    Canvas.Font = text->Font;
    DrawTextW(Canvas.GetHandle(), wide.data(), static_cast<int>(wide.size()), &room, DT_WORDBREAK | DT_CALCRECT);
    text->SetSize(room.right, room.bottom);
    Arrange(InColumn({text, InRow(std::move(row))}));
  }

 protected:
  void Dispatch(TWndMessage& message) override {
    // Key presses end here and don't reach the base class, so Escape has to be handled as well.
    // The codes '0' to '9' are those of the main keyboard's row; the numeric pad sends others and
    // does nothing.
    if (message.Msg != WM_KEYDOWN) return TStdDlgForm::Dispatch(message);
    if (message.Key() == VK_ESCAPE) ModalResult = mrCancel;
    if (message.Key() >= '0' && message.Key() <= '9') TogglePlace(message.Key() - '0');
  }

 private:
  void TogglePlace(int number) {
    // The numbers are common to all documents: one used elsewhere counts as used here, and the
    // first press frees it. It takes a second press to give it to this document's caret.
    if (!FindFastPlace(number)) {
      SetFastPlace(doc_, number);
      ModalResult = mrOk;
      return;
    }
    FreeFastPlace(number);
    // The hint may be on the screen just now and describes the place that has gone.
    App->CancelHint();
    buttons_[static_cast<size_t>(number)]->Hint.clear();
    buttons_[static_cast<size_t>(number)]->Invalidate();
  }

  TDoc& doc_;
  std::array<TPlaceButton*, FastPlaceCount> buttons_{};
};

}  // namespace

void OpenFastNavPad(TDoc& doc) { TFastNavForm(doc).ShowModal(); }
