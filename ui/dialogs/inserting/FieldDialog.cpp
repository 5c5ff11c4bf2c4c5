// The dialog of fields: what one is to show, and how. It opens on an existing one too.
#include <algorithm>

#include "document/model/FieldCodes.h"
#include "document/model/FieldTypes.h"
#include "editing/ActionKinds.h"
#include "editing/Actions.h"
#include "editing/fields/BookmarkNames.h"
#include "editing/undo/UndoKinds.h"
#include "formats/Document.h"
#include "foundation/settings/DateTimeOptions.h"
#include "foundation/text/DialogTexts.h"
#include "foundation/text/Encoding.h"
#include "foundation/text/Text.h"
#include "platform/System.h"
#include "ui/HelpTopics.h"
#include "ui/dialogs/QuestionForm.h"
#include "ui/dialogs/formatting/FormatFields.h"
#include "ui/dialogs/inserting/InsertDialogs.h"

namespace {

// What the second list offers for a field. ListVariants turns the kind into lines and LabelOf into
// the label beside them. Several types share one kind, as the title and the author share fvCase.
enum TVariants { fvNumber, fvDate, fvTime, fvCase, fvFileName, fvFileSize, fvBookmark, fvStyle, fvFootnote, fvEndnote };

// A switch with a check box of its own, kept out of the list of variants. A Letter of 0 is an
// empty place: its box is hidden and never ticked by ShowArguments.
struct TSwitch {
  char16_t Letter = 0;
  const char* Caption = "";
};
constexpr TSwitch AsLink{u'h', "Insérer comme &hyperlien"}, AsReference{u'f', "&Mettre en forme comme l'appel de note"};

// Type is no key, as ftNoteRef has two rows. Switches[i] belongs to the check box switches_[i] of
// the form.
struct TFieldChoice {
  TFieldType Type;
  const char* Name;
  TVariants Variants;
  std::array<TSwitch, 2> Switches = {};
};
// The order matters. The place of a row is its index in the list of fields, and the endnote row of
// ftNoteRef must follow the footnote row directly, since the constructor finds the first by type
// and steps one further for an endnote.
constexpr TFieldChoice FieldChoices[] = {
    {ftPage, "Numéro de page", fvNumber},
    {ftNumPages, "Nombre de pages", fvNumber},
    {ftSection, "Numéro de section", fvNumber},
    {ftSectionPages, "Nombre de pages de la section", fvNumber},
    {ftPageRef, "Page d'un signet", fvBookmark, {AsLink, {u'p', "« ci-dessus », « ci-dessous » ou « en &page »"}}},
    {ftNoteRef, "Numéro d'une note de bas de page", fvFootnote, {AsLink, AsReference}},
    {ftNoteRef, "Numéro d'une note de fin", fvEndnote, {AsLink, AsReference}},
    {ftStyleRef, "Texte d'un style", fvStyle, {{{u'n', "Le &numéro du paragraphe"}, {u'l', "Le &dernier de la page"}}}},
    {ftDate, "Date", fvDate},
    {ftTime, "Heure", fvTime},
    {ftCreateDate, "Date de création", fvDate},
    {ftSaveDate, "Date d'enregistrement", fvDate},
    {ftPrintDate, "Date d'impression", fvDate},
    {ftTitle, "Titre", fvCase},
    {ftSubject, "Sujet", fvCase},
    {ftAuthor, "Auteur", fvCase},
    {ftKeywords, "Mots clés", fvCase},
    {ftComments, "Commentaires", fvCase},
    {ftLastSavedBy, "Dernier enregistrement par", fvCase},
    {ftFileName, "Nom du fichier", fvFileName},
    {ftFileSize, "Taille du fichier", fvFileSize},
    {ftNumWords, "Nombre de mots", fvNumber},
    {ftNumChars, "Nombre de caractères", fvNumber},
};

// Name is the line in the list, Arguments what the field's code is to say. With a Reference,
// Arguments stays empty and MarkNote supplies a bookmark's name after OK.
struct TVariant {
  std::u16string Name, Arguments;
  TField* Reference = nullptr;  // of a note that has no bookmark yet
};

const char* LabelOf(TVariants kind) {
  if (kind == fvFootnote || kind == fvEndnote) return NotePrompts[kind == fvEndnote];
  return kind == fvBookmark ? "&Signet :" : kind == fvStyle ? "&Style :" : "&Variante :";
}

// Walks the notes of one story. Related leads from a note to its reference in the text, which is
// what a bookmark has to enclose; a note without one can't be referred to and is skipped.
std::vector<TVariant> ListNotes(TDoc& doc, bool endnotes) {
  constexpr size_t Shown = 80;
  doc.PaginateAll();  // which numbers them
  std::vector<TVariant> notes;
  for (const TField* note : doc.CollectFields(doc.GetStoryRange(endnotes ? stEndnotes : stFootnotes), fkNote)) {
    if (!note->Related || note->Endnote != endnotes) continue;
    // The cut comes before the trimming, so that a space left at the end by the cut goes too.
    std::u16string text = doc.GetText(doc.GetParRange(note->Start.Par), stPlain).substr(0, Shown);
    TrimSpacesW(text);
    // A note numbered 3 that begins with "Voir" is listed as "3 Voir"; one that isn't numbered
    // automatically shows its text alone.
    if (note->Related->Flags & ffAutoNumber) text.insert(0, note->Related->MarkText + u" ");
    notes.push_back({text, u"", note->Related});
    const TFragment reference = doc.GetFieldRange(*note->Related);
    // A visible bookmark that starts exactly where the reference does replaces the entry by one
    // that names it, so no new bookmark has to be made. If there are several, the last one
    // collected stays.
    for (const TField* mark : doc.CollectFields(reference, fkBookmark)) {
      if (mark->Start == reference.Start && !(mark->Flags & ffHidden)) notes.back() = {text, QuoteIfNeeded(mark->Code)};
    }
  }
  return notes;
}

std::vector<TVariant> ListVariants(TDoc& doc, TVariants kind) {
  std::vector<TVariant> variants;
  switch (kind) {
    case fvNumber:
      return {{u"1, 2, 3", u""},
              {u"a, b, c", u"\\* alphabetic"},
              {u"A, B, C", u"\\* ALPHABETIC"},
              {u"i, ii, iii", u"\\* roman"},
              {u"I, II, III", u"\\* ROMAN"}};
    case fvFileName:
      return {{u"Le nom seul", u""}, {u"Avec son dossier", u"\\p"}};
    case fvFileSize:
      return {{u"En octets", u""}, {u"En kilo-octets", u"\\k"}, {u"En mégaoctets", u"\\m"}};
    case fvCase:
      // The index in DateCases is used as a TFieldCase, so the texts must keep the order of that
      // enumeration.
      for (int i = fcNone; i <= fcCaps; i++) variants.push_back({Utf8ToWide(DateCases[i]), CaseSwitch(TFieldCase(i))});
      break;
    case fvDate:
    case fvTime: {
      // The start of the selection decides the language, both for the formats offered and for the
      // names in their samples.
      const int32_t language = doc.GetLanguageAt(doc.GetSelStartPos().Par, doc.GetSelStartPos().Offset);
      const auto which = kind == fvDate ? TLangDateTimeFormatInfo::Dates : TLangDateTimeFormatInfo::Times;
      const TLangDateTimeFormatInfo& formats = DateTimeFormats.GetLangInfo(language);
      for (const auto& format : formats.GetFormatList(which, true)) {
        const std::u16string picture = formats.GetFormat(format.Index);
        // The user sees the present moment in this format, while the code gets the picture itself.
        variants.push_back({FormatDateTimeW(picture, static_cast<LCID>(language), Now()), DateSwitch(picture)});
      }
      break;
    }
    case fvBookmark:
      for (const std::u16string& name : GetBookmarkNames(doc)) variants.push_back({name, QuoteIfNeeded(name)});
      break;
    case fvStyle:
      for (int i = 0; i < doc.Styles.Count(); i++) {
        // The list shows DisplayName but the code takes StoredName, escaped and in quotes, so that
        // a name with spaces stays one argument.
        variants.push_back({doc.Styles[i]->DisplayName, u"\"" + EscapeFieldArg(doc.Styles[i]->StoredName) + u"\""});
      }
      break;
    case fvFootnote:
    case fvEndnote:
      return ListNotes(doc, kind == fvEndnote);
  }
  return variants;
}

// What a code says, without the switches that have check boxes.
std::vector<std::u16string> WordsOf(std::u16string_view arguments, const TFieldChoice& choice) {
  // The "? " stands where a code has its type. For a page reference, "Plan \h" and "Plan" give the
  // same words, so a ticked box doesn't keep its line in the list from being found.
  std::vector<std::u16string> words = SplitFieldCode(u"? " + std::u16string(arguments));
  for (const TSwitch& option : choice.Switches) std::erase(words, std::u16string{u'\\', option.Letter});
  return words;
}

// A choice in fields_ refills variants_, options_ and the check boxes through ShowChoice. Line i
// of options_ is variants_[i], so the two must change together.
class TFieldForm : public TQuestionForm {
 public:
  TFieldForm(TDoc& doc, int type, const std::u16string& arguments);
  const TFieldChoice& Choice() const { return FieldChoices[std::max(0, fields_->GetItemIndex())]; }
  // Needs at least one variant; an index of -1 counts as 0. OK is disabled while there is none,
  // and the form opens either on the first field, which has numbers, or with a line that
  // ShowArguments found or added.
  const TVariant& Variant() const { return variants_[static_cast<size_t>(std::max(0, options_->GetItemIndex()))]; }
  std::u16string GetSwitches() const;

 private:
  TListBox* AddList(int width, int height);
  void ShowChoice();
  void ShowArguments(const std::u16string& arguments);

  TDoc& doc_;
  TListBox *fields_, *options_;
  TLabel* label_;
  std::array<TCheckBox*, 2> switches_;
  std::vector<TVariant> variants_;
};

TFieldForm::TFieldForm(TDoc& doc, int type, const std::u16string& arguments)
    : TQuestionForm(type ? "Modifier le champ" : "Insérer un champ"), doc_(doc) {
  HelpContext = htFields;
  fields_ = AddList(240, 300);
  options_ = AddList(300, 200);
  // Arrange runs before ShowChoice sets the real captions, so the label and the boxes need some
  // text for the layout.
  label_ = Label(LabelOf(fvFootnote));
  for (TCheckBox*& box : switches_) box = AddCheck(AsReference.Caption);
  for (const TFieldChoice& choice : FieldChoices) fields_->Items.Add(choice.Name);
  Arrange(InRow({InColumn({Label("&Champ :"), fields_}),
                 InColumn({label_, TLayout(options_).Growing(), switches_[0], switches_[1]})}));

  const TFieldChoice* choice = std::ranges::find(FieldChoices, type, &TFieldChoice::Type);
  // The arguments are put into a temporary field just to learn which note they lead to, and so
  // whether the footnote or the endnote row is meant.
  const TField* note = TField(fkField, ftNoteRef, u"NOTEREF " + arguments).GetReferencedNote(doc);
  if (type == ftNoteRef && note && note->Related && note->Related->Endnote) choice++;
  // A type that isn't in the table opens on the first field without its arguments.
  // ExecuteFieldDialog still leaves its code alone if nothing is changed before OK.
  const bool known = choice != std::end(FieldChoices);
  fields_->SetItemIndex(known ? static_cast<int>(choice - FieldChoices) : 0);
  fields_->OnClick = [this](TComponent*) { ShowChoice(); };
  ShowChoice();
  // Must follow ShowChoice, which fills the variants searched here and unticks the boxes.
  if (known) ShowArguments(arguments);
  SetActiveControl(known ? options_ : fields_);
}

TListBox* TFieldForm::AddList(int width, int height) {
  auto* list = new TListBox(this);
  list->SetSize(ScaleDialogUnit(width), ScaleDialogUnit(height));
  list->OnDblClick = [this](TComponent*) {
    // Both lists share this handler, and a field such as a bookmark's page may have nothing to
    // choose from.
    if (!variants_.empty()) DlgButtons->Row[dbOk]->Click();
  };
  return list;
}

// Rebuilds all that depends on the field, so the variant and the ticks of the field shown before
// are lost.
void TFieldForm::ShowChoice() {
  variants_ = ListVariants(doc_, Choice().Variants);
  label_->SetCaption(LabelOf(Choice().Variants));
  options_->Items.Clear();
  for (const TVariant& variant : variants_) options_->Items.AddW(variant.Name);
  options_->SetItemIndex(0);
  for (size_t i = 0; i < switches_.size(); i++) {
    switches_[i]->SetCaption(Choice().Switches[i].Caption);
    switches_[i]->SetVisible(Choice().Switches[i].Letter != 0);
    switches_[i]->SetChecked(false);
  }
  DlgButtons->Row[dbOk]->SetEnabled(!variants_.empty());
}

// What the list can't say is added to it as it is written.
void TFieldForm::ShowArguments(const std::u16string& arguments) {
  for (size_t i = 0; i < switches_.size(); i++) {
    switches_[i]->SetChecked(Choice().Switches[i].Letter &&
                             HasFieldSwitch(u"? " + arguments, Choice().Switches[i].Letter));
  }
  const std::vector<std::u16string> words = WordsOf(arguments, Choice());
  const auto same = [&](const TVariant& variant) {
    // Lines that would make a new bookmark are left out: their empty Arguments would match a code
    // that has no arguments.
    return !variant.Reference && WordsOf(variant.Arguments, Choice()) == words;
  };
  const auto index = static_cast<int>(std::ranges::find_if(variants_, same) - variants_.begin());
  // No line says this, so one is added. For a page number with "\* Arabic" the words are "\*" and
  // "Arabic"; a bare switch is kept as it is, other words are quoted where needed. The index,
  // equal to the old size, is then that of the new line.
  if (index == std::ssize(variants_)) {
    std::u16string own;
    for (const std::u16string& word : words)
      own += (own.empty() ? u"" : u" ") + (word.size() == 2 && word[0] == u'\\' ? word : QuoteIfNeeded(word));
    variants_.push_back({own.empty() ? u"(par défaut)" : own, own});
    options_->Items.AddW(variants_.back().Name);
    DlgButtons->Row[dbOk]->SetEnabled(true);
  }
  options_->SetItemIndex(index);
}

// Two ticked boxes h and p give " \h \p". The leading space lets the result be put straight after
// the arguments.
std::u16string TFieldForm::GetSwitches() const {
  std::u16string text;
  for (size_t i = 0; i < switches_.size(); i++) {
    if (switches_[i]->GetChecked()) text += {u' ', u'\\', Choice().Switches[i].Letter};
  }
  return text;
}

// No other document has a note of this name, to which the reference would lead when it is pasted there alone.
std::u16string MarkNote(TDoc& doc, const TField& reference) {
  // Any 32-bit number may come, so the name has at most 16 characters: 6 of "_Note_" and 10 of
  // 4294967295.
  uint32_t number = 0;
  GetRandomBytes(&number, sizeof number);
  const std::u16string name = u"_Note_" + Utf8ToWide(std::to_string(number));
  const auto mark = [&] { doc.InsertFieldMarks(*doc.NewField(fkBookmark, 0, name), doc.GetFieldRange(reference)); };
  doc.Do.Run(daInsertBookmark, mark, ukInsertField);
  return name;
}

}  // namespace

bool ExecuteFieldDialog(TDoc& doc, int& type, std::u16string& arguments) {
  TFieldForm form(doc, type, arguments);
  const auto choose = [&] {
    // Strings are copied, so what was shown first can be compared after the lists have been
    // refilled. The address of the row tells the two kinds of ftNoteRef apart, which the type
    // couldn't.
    return std::tuple(&form.Choice(), form.Variant().Name, form.Variant().Arguments, form.GetSwitches());
  };
  const auto shown = choose();
  if (form.ShowModal() != mrOk) return false;
  if (type && choose() == shown) return true;  // the code stays as it is written
  type = form.Choice().Type;
  const TVariant& variant = form.Variant();
  // MarkNote changes the document, so it is called only here, after OK and a real change.
  arguments = (variant.Reference ? MarkNote(doc, *variant.Reference) : variant.Arguments) + form.GetSwitches();
  return true;
}
