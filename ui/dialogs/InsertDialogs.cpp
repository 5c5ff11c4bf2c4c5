#include "ui/dialogs/InsertDialogs.h"

#include "commands/ClipboardManager.h"
#include "document/model/FieldCodes.h"
#include "formats/Document.h"
#include "foundation/graphics/ScreenMeasures.h"
#include "foundation/managers/Languages.h"
#include "foundation/settings/DateTimeOptions.h"
#include "foundation/text/DialogTexts.h"
#include "foundation/text/Encoding.h"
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

// --- Fields

enum TFieldOptions { foNone, foNumber, foDate, foTime, foText, foFileName, foBookmark, foStyle };
struct TFieldChoice {
  TFieldType Type;
  const char* Name;
  TFieldOptions Options;
};
constexpr TFieldChoice FieldChoices[] = {
    {ftPage, "Numéro de page", foNumber},
    {ftNumPages, "Nombre de pages", foNumber},
    {ftSection, "Numéro de section", foNumber},
    {ftSectionPages, "Nombre de pages de la section", foNumber},
    {ftPageRef, "Page d'un signet", foBookmark},
    {ftStyleRef, "Texte d'un style", foStyle},
    {ftDate, "Date", foDate},
    {ftTime, "Heure", foTime},
    {ftCreateDate, "Date de création", foDate},
    {ftSaveDate, "Date d'enregistrement", foDate},
    {ftPrintDate, "Date d'impression", foDate},
    {ftTitle, "Titre", foText},
    {ftSubject, "Sujet", foText},
    {ftAuthor, "Auteur", foText},
    {ftKeywords, "Mots clés", foText},
    {ftComments, "Commentaires", foText},
    {ftLastSavedBy, "Dernier enregistrement par", foText},
    {ftFileName, "Nom du fichier", foFileName},
    {ftFileSize, "Taille du fichier", foNone},
    {ftNumWords, "Nombre de mots", foNumber},
    {ftNumChars, "Nombre de caractères", foNumber},
};

struct TFieldVariant {
  std::u16string Name, Arguments;
};

std::vector<TFieldVariant> GetVariants(TDoc& doc, TFieldOptions options) {
  std::vector<TFieldVariant> variants;
  switch (options) {
    case foNone:
      return {{u"Octets", u""}};
    case foNumber:
      return {{u"1, 2, 3", u""},
              {u"a, b, c", u"\\* alphabetic"},
              {u"A, B, C", u"\\* ALPHABETIC"},
              {u"i, ii, iii", u"\\* roman"},
              {u"I, II, III", u"\\* ROMAN"}};
    case foFileName:
      return {{u"Le nom seul", u""}, {u"Avec son dossier", u"\\p"}};
    case foText:
      for (int i = fcNone; i <= fcCaps; i++) variants.push_back({Utf8ToWide(DateCases[i]), CaseSwitch(TFieldCase(i))});
      break;
    case foDate:
    case foTime: {
      const int32_t language = doc.GetLanguageAt(doc.GetSelStartPos().Par, doc.GetSelStartPos().Offset);
      const auto which = options == foDate ? TLangDateTimeFormatInfo::Dates : TLangDateTimeFormatInfo::Times;
      const TLangDateTimeFormatInfo& formats = DateTimeFormats.GetLangInfo(language);
      for (const auto& format : formats.GetFormatList(which, true)) {
        const std::u16string picture = formats.GetFormat(format.Index);
        variants.push_back({FormatDateTimeW(picture, static_cast<LCID>(language), Now()), DateSwitch(picture)});
      }
      break;
    }
    case foBookmark:
      doc.UpdateFieldIndex();
      for (const TField* bookmark : doc.Bookmarks) variants.push_back({bookmark->Code, bookmark->Code});
      break;
    case foStyle:
      for (int i = 0; i < doc.Styles.Count(); i++) {
        variants.push_back({doc.Styles[i]->DisplayName, u"\"" + EscapeFieldArg(doc.Styles[i]->StoredName) + u"\""});
      }
  }
  return variants;
}

}  // namespace

bool ExecuteFieldDialog(TDoc& doc, int& type, std::u16string& arguments) {
  TListForm form("Insérer un champ");
  TListBox *fields = form.AddList(220, 250), *options = form.AddList(240, 250);
  for (const TFieldChoice& choice : FieldChoices) fields->Items.Add(choice.Name);
  form.Arrange(InRow({InColumn({form.Label("&Champ :"), fields}), InColumn({form.Label("&Variante :"), options})}));
  std::vector<TFieldVariant> variants;
  fields->OnClick = [&](TComponent*) {
    variants = GetVariants(doc, FieldChoices[fields->GetItemIndex()].Options);
    options->Items.Clear();
    for (const TFieldVariant& variant : variants) options->Items.AddW(variant.Name);
    options->SetItemIndex(0);
    form.DlgButtons->Row[dbOk]->SetEnabled(!variants.empty());
  };
  fields->SetItemIndex(0);
  fields->Click();
  if (form.ShowModal() != mrOk || variants.empty()) return false;
  type = FieldChoices[fields->GetItemIndex()].Type;
  arguments = variants[static_cast<size_t>(std::max(0, options->GetItemIndex()))].Arguments;
  return true;
}

bool ExecuteDateTimeDialog(int32_t& language) {
  TListForm form("Date et heure");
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

  const auto chosenLanguage = [&] { return static_cast<int32_t>(languages->GetSelectedObject()); };
  languages->OnChange = letterCase->OnChange = [&](TComponent*) {
    const TLangDateTimeFormatInfo& info = DateTimeFormats.GetLangInfo(chosenLanguage());
    const intptr_t chosen = formats->GetItemIndex() < 0 ? info.LastFormat : formats->GetSelectedObject();
    formats->Items.Clear();
    for (const auto& format : info.GetFormatList(TLangDateTimeFormatInfo::DatesAndTimes, true)) {
      const std::u16string text = FormatDateTimeW(info.GetFormat(format.Index), static_cast<LCID>(info.Lang), Now());
      formats->Items.AddObjectW(ApplyFieldCase(text, TFieldCase(letterCase->GetItemIndex())), format.Index);
    }
    formats->SelectObject(chosen);
    if (formats->GetItemIndex() < 0) formats->SetItemIndex(0);
  };
  languages->OnChange(languages);
  form.Arrange(
      InColumn({form.Label("&Format :"), formats,
                InGrid(2, {form.Label("&Langue :"), languages, form.Label("&Casse :"), letterCase}), asField}));
  if (form.ShowModal() != mrOk) return false;
  language = chosenLanguage();
  DateTimeFormats.GetLangInfo(language).LastFormat = static_cast<int>(formats->GetSelectedObject());
  DateTimeFormats.CaseMode = static_cast<uint8_t>(letterCase->GetItemIndex());
  DateTimeFormats.AutoUpdate = asField->GetChecked();
  return true;
}

bool ExecutePasteSpecialDialog(const std::vector<TClipFormat>& offered, TClipFormat& format) {
  TListForm form("Collage spécial");
  TListBox* formats = form.AddList(280, 110);
  for (const TClipFormat each : offered) formats->Items.AddObject(PasteFormats[each], each);
  formats->SetItemIndex(0);
  form.Arrange(InColumn({form.Label("Coller en tant &que :"), formats}));
  if (form.ShowModal() != mrOk) return false;
  format = TClipFormat(formats->GetSelectedObject());
  return true;
}
