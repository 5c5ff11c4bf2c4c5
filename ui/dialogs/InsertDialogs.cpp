/*
 * Runs two modal dialogs built round a list, one for the date and time and one for the format in
 * which to paste. List items carry the format's number as their object, so results are read from
 * the chosen item and not from its row. Results and remembered options are written after OK, so
 * cancelling leaves them as they were.
 */
#include "ui/dialogs/InsertDialogs.h"

#include "commands/ClipboardManager.h"
#include "document/model/FieldCodes.h"
#include "formats/Document.h"
#include "foundation/graphics/ScreenMeasures.h"
#include "foundation/managers/Languages.h"
#include "foundation/settings/DateTimeOptions.h"
#include "foundation/text/DialogTexts.h"
#include "foundation/text/Encoding.h"
#include "ui/HelpTopics.h"
#include "ui/dialogs/FormatFields.h"

namespace {

// A dialog round a list; a double click in it says OK.
class TListForm : public TStdDlgForm {
 public:
  TListForm(std::string_view title) { SetCaption(title); }
  TListBox* AddList(int width, int height) {
    auto* list = new TListBox(this);
    list->SetSize(ScaleDialogUnit(width), ScaleDialogUnit(height));
    list->OnDblClick = [this](TComponent*) { DlgButtons->Row[dbOk]->Click(); };
    return list;
  }
  using TStdDlgForm::Arrange;
  using TStdDlgForm::Label;
};

}  // namespace

bool ExecuteDateTimeDialog(int32_t& language) {
  TListForm form("Date et heure");
  form.HelpContext = htDateTime;
  TListBox* formats = form.AddList(280, 230);
  auto* languages = new TComboBox(&form);
  languages->SetStyle(csDropDownList);
  GetLangManager().FillLanguageList(languages->Items, false, language);
  languages->SelectObject(language);
  auto* letterCase = new TComboBox(&form);
  letterCase->SetStyle(csDropDownList);
  for (const char* name : DateCases) letterCase->Items.Add(name);
  letterCase->SetItemIndex(DateTimeFormats.CaseMode);
  for (TComboBox* box : {languages, letterCase}) box->SetWidth(ScaleDialogUnit(220));
  auto* asField = new TPropertyBox(&form, "Mettre à jour &automatiquement", DateTimeFormats.AutoUpdate);

  // The handlers below refer to the locals of this function, which is sound because the dialog is
  // modal and closes before they go.
  const auto chosenLanguage = [&] { return static_cast<int32_t>(languages->GetSelectedObject()); };
  languages->OnChange = letterCase->OnChange = [&](TComponent*) {
    const TLangDateTimeFormatInfo& info = DateTimeFormats.GetLangInfo(chosenLanguage());
    // The choice is kept by format number, since the rows are about to be replaced. At the first
    // filling nothing is selected yet, and the language's last used format is taken.
    const intptr_t chosen = formats->GetItemIndex() < 0 ? info.LastFormat : formats->GetSelectedObject();
    formats->Items.Clear();
    for (const auto& format : info.GetFormatList(TLangDateTimeFormatInfo::DatesAndTimes, true)) {
      const std::u16string text = FormatDateTimeW(info.GetFormat(format.Index), static_cast<LCID>(info.Lang), Now());
      formats->Items.AddObjectW(ApplyFieldCase(text, TFieldCase(letterCase->GetItemIndex())), format.Index);
    }
    formats->SelectObject(chosen);
    // The new language may lack that format; the first row then steps in.
    if (formats->GetItemIndex() < 0) formats->SetItemIndex(0);
  };
  // Called once by hand, as the list would otherwise stay empty until the user changed the
  // language or the case.
  languages->OnChange(languages);
  form.Arrange(
      InColumn({form.Label("&Format :"), formats,
                InGrid(2, {form.Label("&Langue :"), languages, form.Label("&Casse :"), letterCase}), asField}));
  if (form.ShowModal() != mrOk) return false;
  language = chosenLanguage();
  // The last format is remembered separately for each language, whereas the case and the automatic
  // update are shared.
  DateTimeFormats.GetLangInfo(language).LastFormat = static_cast<int>(formats->GetSelectedObject());
  DateTimeFormats.CaseMode = static_cast<uint8_t>(letterCase->GetItemIndex());
  DateTimeFormats.AutoUpdate = asField->GetChecked();
  return true;
}

bool ExecutePasteSpecialDialog(const std::vector<TClipFormat>& offered, TClipFormat& format) {
  TListForm form("Collage spécial");
  form.HelpContext = htClipboard;
  TListBox* formats = form.AddList(280, 110);
  for (const TClipFormat each : offered) formats->Items.AddObject(PasteFormats[each], each);
  // The first format offered is preselected, so the order of the caller's list decides what a
  // plain OK pastes.
  formats->SetItemIndex(0);
  form.Arrange(InColumn({form.Label("Coller en tant &que :"), formats}));
  if (form.ShowModal() != mrOk) return false;
  format = TClipFormat(formats->GetSelectedObject());
  return true;
}
