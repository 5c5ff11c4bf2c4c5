// How large the text is shown, and how the spotlight lights it.
#include "ui/dialogs/windows/ViewDialogs.h"

#include "formats/Document.h"
#include "foundation/settings/SpotOptions.h"
#include "foundation/settings/ViewOptions.h"
#include "ui/HelpTopics.h"
#include "ui/dialogs/QuestionForm.h"

// The percentage field and the buttons follow each other, with filling keeping one handler from
// setting off the other. The caller's values change only after OK.
bool AskZoom(TDoc& doc, int& zoomMode, int& percent) {
  struct TChoice {
    const char* Caption;
    TZoomMode Mode;
    // 0 marks a mode that fits the page or text, whose percentage has to be worked out.
    int Percent = 0;
    TRadioButton* Button = nullptr;
  } choices[] = {{"&200 %", zmPercent, 200},        {"1&50 %", zmPercent, 150},
                 {"&100 %", zmPercent, 100},        {"&75 %", zmPercent, 75},
                 {"Largeur de &page", zmPageWidth}, {"Largeur du &texte", zmTextWidth},
                 {"Pages &entières", zmWholePage},  {"&Deux pages", zmTwoPages}};
  TQuestionForm form("Zoom");
  form.HelpContext = htViews;
  TUpDownEdit* field = form.AddNumber(percent, 10, 500, " %");
  field->Increment = 5;
  bool filling = false;
  std::vector<TLayout> fixed, fitting;
  for (TChoice& choice : choices) {
    choice.Button =
        form.AddChoice(choice.Caption, choice.Mode == zoomMode && (!choice.Percent || choice.Percent == percent));
    // In draft view the fitting modes are disabled, except for text width in vmDraftPartial.
    choice.Button->SetEnabled(choice.Mode == zmPercent || !doc.IsDraft() ||
                              (choice.Mode == zmTextWidth && doc.ViewMode == vmDraftPartial));
    choice.Button->OnClick = [&](TComponent*) {
      if (filling || !choice.Button->GetChecked()) return;
      // GetFitZoom works on the document's current mode, so the chosen one is put in for the call
      // and the document's own is put back right after.
      const TZoomMode own = std::exchange(doc.ZoomMode, choice.Mode);
      const int result = choice.Percent ? choice.Percent : doc.GetFitZoom();
      doc.ZoomMode = own;
      filling = true;
      field->SetValue(result);
      filling = false;
    };
    (choice.Percent ? fixed : fitting).emplace_back(choice.Button);
  }
  form.Arrange(InColumn({form.InGroup("Facteur de zoom", InRow({InColumn(fixed), InColumn(fitting)})),
                         InRow({form.Label("P&ourcentage :"), field})}));
  field->OnValChange = [&](TComponent*) {
    if (std::exchange(filling, true)) return;
    // A typed 150 checks the button of 150 %, while 120 clears them all. Fitting modes are cleared
    // too, as their 0 lies below the field's minimum of 10.
    for (const TChoice& choice : choices) choice.Button->SetChecked(choice.Percent == field->GetValue());
    filling = false;
  };
  form.SetActiveControl(field);
  if (form.ShowModal() != mrOk) return false;
  // Holds if no button is checked, that is, for a percentage typed freely.
  zoomMode = zmPercent;
  percent = field->GetValue();
  for (const TChoice& choice : choices) {
    if (choice.Button->GetChecked()) zoomMode = choice.Mode;
  }
  return true;
}

bool EditSpotOptions(uint16_t& flags, int32_t& height) {
  TQuestionForm form("Options du spot");
  form.HelpContext = htViews;
  TRadioButton* line = form.AddChoice("La &ligne en cours", !(flags & soParagraph));
  TRadioButton* paragraph = form.AddChoice("Le &paragraphe en cours", flags & soParagraph);
  TUpDownEdit* least = form.AddNumber(height, 0, 999, " px");
  least->Increment = 8;
  TCheckBox* blur = form.AddCheck("&Floutage hors spot", flags & soBlur);
  TCheckBox* dim = form.AddCheck("&Baisse de la lumière hors spot :", SpotDimLevel(flags) > 0);
  auto* level = new TComboBox(&form);
  level->SetStyle(csDropDownList);
  for (const char* name : {"Légère", "Moyenne", "Forte", "Très forte"}) level->Items.Add(name);
  // Dim levels count from 1 and rows from 0: level 3 selects "Forte". Level 0, no dimming, shows
  // the first row in a disabled list.
  level->SetItemIndex(std::max(0, SpotDimLevel(flags) - 1));
  level->SetEnabled(dim->GetChecked());
  dim->OnClick = [&](TComponent*) { level->SetEnabled(dim->GetChecked()); };
  TCheckBox* centre = form.AddCheck("&Centrer le spot verticalement", flags & soCentre);
  TCheckBox* noCaret = form.AddCheck("&Masquer le curseur d'insertion", flags & soHideCaret);
  form.Arrange(InColumn(
      {form.InGroup("Le spot éclaire", InColumn({line, paragraph, InRow({form.Label("&Hauteur minimale :"), least})})),
       form.InGroup("Effets", InColumn({blur, InRow({dim, level}), centre, noCaret}))}));
  if (form.ShowModal() != mrOk) return false;
  const auto flag = [](const auto* box, int value) { return box->GetChecked() ? value : 0; };
  // The flags are built anew from the controls. The row shifts soDim1, so the first row gives
  // soDim1 itself and the third soDim1 << 2; with the box unticked no dim bit is set.
  flags = static_cast<uint16_t>(flag(paragraph, soParagraph) | flag(blur, soBlur) | flag(centre, soCentre) |
                                flag(dim, soDim1 << level->GetItemIndex()) | flag(noCaret, soHideCaret));
  height = least->GetValue();
  return true;
}
