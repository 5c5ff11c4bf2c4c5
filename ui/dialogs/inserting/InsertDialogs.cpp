/*
 * Runs the modal dialogs for dates and times and for pasting in a chosen format. The date dialog
 * works on a copy of DateTimeFormats: changing the language or the case refills its list of
 * samples, and its two buttons change the default or the text of a format in that copy. OK writes
 * the copy back to the shared settings, Cancel drops it. List lines carry format numbers as their
 * objects, so the choice doesn't depend on a line's position.
 */
#include "ui/dialogs/inserting/InsertDialogs.h"

#include "commands/clipboard/ClipboardManager.h"
#include "document/model/FieldCodes.h"
#include "formats/Document.h"
#include "foundation/graphics/ScreenMeasures.h"
#include "foundation/managers/Languages.h"
#include "foundation/settings/DateTimeOptions.h"
#include "foundation/text/DialogTexts.h"
#include "foundation/text/Encoding.h"
#include "ui/HelpTopics.h"
#include "ui/dialogs/QuestionForm.h"
#include "ui/dialogs/formatting/FormatFields.h"
#include "ui/dialogs/proofing/ProofingDialogs.h"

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

// The one that "Insérer la date" takes, or "Insérer l'heure".
void MakeDefaultFormat(TLangDateTimeFormatInfo& info, int index) {
  // The numbers of the time formats must follow those of the dates: whatever is at or above the
  // first time format counts as a time.
  const bool time = index >= info.GetFormatList(TLangDateTimeFormatInfo::Times, false).front().Index;
  (time ? info.DefTimeFmt : info.DefDateFmt) = index;
}

// A format without a text is again as it was made.
void EditDateFormat(TLangDateTimeFormatInfo& info, int index) {
  TQuestionForm form("Format de date et d'heure");
  form.HelpContext = htDateTime;
  auto* picture = new TEdit(&form);
  picture->SetWidth(ScaleDialogUnit(340));
  picture->SetMaxLength(120);
  auto* sample = new TNonDlgLabel(&form);
  // A fresh info of the same language has no overrides, so this is the built-in text even if the
  // format was changed before.
  const std::u16string original = TLangDateTimeFormatInfo(info.Lang).GetFormat(index);
  // An empty box previews the original, which is also what an empty override stands for.
  picture->OnChange = [&](TComponent*) {
    const std::u16string typed = picture->GetTextW();
    sample->SetTextW(u"Aperçu : " +
                     FormatDateTimeW(typed.empty() ? original : typed, static_cast<LCID>(info.Lang), Now()));
  };
  picture->SetTextW(info.GetFormat(index));
  // Called by hand so that the sample has its text before Arrange lays out the form.
  picture->OnChange(picture);
  form.Arrange(InColumn(
      {form.Label("&Format :"), InRow({picture, form.AddButton("&Rétablir", [&] { picture->SetTextW(original); })}),
       sample, form.Label("Jour : d, dd, ddd, dddd.   Mois : M, MM, MMM, MMMM.   Année : yy, yyyy."),
       form.Label("Heure : H, HH.   Minutes : mm.   Secondes : ss.   Autre texte : 'entre apostrophes'.")}));
  if (form.ShowModal() != mrOk) return;
  // Text equal to the original is stored as an empty override. The number must lie within
  // Overrides, as at() throws otherwise.
  info.Overrides.at(static_cast<size_t>(index)) = picture->GetTextW() == original ? u"" : picture->GetTextW();
}

}  // namespace

bool ExecuteDateTimeDialog(int32_t& language) {
  TListForm form("Date et heure");
  form.HelpContext = htDateTime;
  TListBox* formats = form.AddList(280, 230);
  auto* languages = new TComboBox(&form);
  FillLanguageBox(*languages, language);
  auto* letterCase = new TComboBox(&form);
  letterCase->SetStyle(csDropDownList);
  // Positions in this list are read back as TFieldCase and stored as CaseMode, so DateCases must
  // keep the order of the enumeration.
  for (const char* name : DateCases) letterCase->Items.Add(name);
  letterCase->SetItemIndex(DateTimeFormats.CaseMode);
  for (TComboBox* box : {languages, letterCase}) box->SetWidth(ScaleDialogUnit(220));
  auto* asField = new TPropertyBox(&form, "&Mise à jour automatique", DateTimeFormats.AutoUpdate);

  const auto chosenLanguage = [&] { return static_cast<int32_t>(languages->GetSelectedObject()); };
  // Defaults and edited texts go into this copy, so Cancel undoes them together.
  TDateTimeFormatInfo edited = DateTimeFormats;
  // Refills the list for a new language or case, and also after one of the buttons has changed a
  // format.
  languages->OnChange = letterCase->OnChange = [&](TComponent*) {
    const TLangDateTimeFormatInfo& info = edited.GetLangInfo(chosenLanguage());
    // Read before the list is cleared. On the first run nothing is selected and the language's
    // LastFormat is taken; later the format chosen so far is kept, even across languages.
    const intptr_t chosen = formats->GetItemIndex() < 0 ? info.LastFormat : formats->GetSelectedObject();
    formats->Items.Clear();
    for (const auto& format : info.GetFormatList(TLangDateTimeFormatInfo::DatesAndTimes, true)) {
      const std::u16string text = FormatDateTimeW(info.GetFormat(format.Index), static_cast<LCID>(info.Lang), Now());
      const bool usual = format.Index == info.DefDateFmt || format.Index == info.DefTimeFmt;
      formats->Items.AddObjectW(
          ApplyFieldCase(text, TFieldCase(letterCase->GetItemIndex())) + (usual ? u"   (par défaut)" : u""),
          format.Index);
    }
    formats->SelectObject(chosen);
    // The new language may not offer that format; the first line is then chosen.
    if (formats->GetItemIndex() < 0) formats->SetItemIndex(0);
  };
  // Fills the list for the first time, after both boxes have their values.
  languages->OnChange(languages);
  const auto editing = [&](std::string_view caption, void (*edit)(TLangDateTimeFormatInfo & info, int index)) {
    auto* button = new TButton(&form);
    button->SetCaption(caption);
    button->SetSize(ScaleDialogUnit(100), form.DlgButtons->ButtonHeight);
    // The pointer edit is copied, as the parameter is gone when the button is clicked. The
    // language and the format are looked up at the click, so the button acts on what is chosen
    // then.
    button->OnClick = [&, edit](TComponent*) {
      edit(edited.GetLangInfo(chosenLanguage()), static_cast<int>(formats->GetSelectedObject()));
      languages->OnChange(languages);
    };
    return button;
  };
  form.Arrange(InColumn(
      {form.Label("&Format :"),
       InRow({formats, InColumn({editing("Par &défaut", MakeDefaultFormat), editing("M&odifier...", EditDateFormat)})}),
       InGrid(2, {form.Label("&Langue :"), languages, form.Label("&Casse :"), letterCase}), asField}));
  if (form.ShowModal() != mrOk) return false;
  language = chosenLanguage();
  // Comes before the three lines below, whose values it would otherwise overwrite with those from
  // when the dialog opened.
  DateTimeFormats = edited;
  DateTimeFormats.GetLangInfo(language).LastFormat = static_cast<int>(formats->GetSelectedObject());
  DateTimeFormats.CaseMode = static_cast<uint8_t>(letterCase->GetItemIndex());
  DateTimeFormats.AutoUpdate = asField->GetChecked();
  return true;
}

bool ExecutePasteSpecialDialog(const std::vector<TClipFormat>& offered, TClipFormat& format) {
  TListForm form("Collage spécial");
  form.HelpContext = htClipboard;
  TListBox* formats = form.AddList(280, 110);
  // The format is the line's object because the offered ones may be just a part of PasteFormats,
  // in another order.
  for (const TClipFormat each : offered) formats->Items.AddObject(PasteFormats[each], each);
  // The caller's order decides what is proposed: the first format offered.
  formats->SetItemIndex(0);
  form.Arrange(InColumn({form.Label("Coller en tant &que :"), formats}));
  if (form.ShowModal() != mrOk) return false;
  format = TClipFormat(formats->GetSelectedObject());
  return true;
}
