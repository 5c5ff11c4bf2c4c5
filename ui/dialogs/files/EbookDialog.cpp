/*
 * Asks for the details of an eBook, previews it if wanted, and writes it as an EPUB file.
 * SaveAsEbook leads the way: it gets the file name, brings the document up to date, shows
 * TEbookForm, then applies the cover and exports. The text fields and the cover stay in the form
 * until Options() and Cover->Apply() are called, whereas switches, fonts and margins go straight
 * into the global options, where a preview finds them. SaveAsEbook therefore copies those options
 * before it opens the form and puts them back if the user cancels.
 */
#include <algorithm>

#include "document/model/Pictures.h"
#include "document/model/StateFlags.h"
#include "formats/interchange/epub/Cover.h"
#include "formats/interchange/epub/Ebook.h"
#include "formats/interchange/html/Export.h"
#include "foundation/core/Host.h"
#include "foundation/files/Environment.h"
#include "foundation/graphics/Bitmap.h"
#include "foundation/managers/Fonts.h"
#include "foundation/settings/FileOptions.h"
#include "foundation/settings/GeneralOptions.h"
#include "foundation/text/Encoding.h"
#include "foundation/text/NumberText.h"
#include "foundation/text/Text.h"
#include "platform/System.h"
#include "ui/HelpTopics.h"
#include "ui/dialogs/QuestionForm.h"
#include "ui/dialogs/files/ExFileDialogs.h"
#include "ui/dialogs/files/ExportDialogs.h"
#include "ui/dialogs/references/UpdateQuestions.h"
#include "ui/framework/controls/CheckListBox.h"
#include "ui/framework/controls/ComboBox.h"
#include "ui/framework/controls/Edits.h"
#include "ui/framework/dialogs/MessageBoxes.h"

namespace {

using TOptions = TSaveDocAsEbook_Options;

// Edits the four page margins and their unit. The options keep the numbers as text with a decimal
// point, while the fields show the separator of the user's locale.
class TEbookPgMargForm : public TQuestionForm {
 public:
  TEbookPgMargForm() : TQuestionForm("Marges de page") {
    HelpContext = htEbook;
    for (size_t side = 0; side < edits_.size(); side++) {
      edits_[side] = new TEdit(this);
      edits_[side]->SetWidth(ScaleDialogUnit(70));
      edits_[side]->SetTextW(Utf8ToWide(UseLocaleDecimalSeparator(LoadSaveOptions.EbookMarg[side])));
    }
    units_->SetStyle(csDropDownList);
    units_->SetWidth(ScaleDialogUnit(70));
    for (const char* unit : EbookMarginUnits) units_->Items.Add(unit);
    units_->SetItemIndex(LoadSaveOptions.EbookMargUnit);
    Arrange(InGrid(4, {Label("&Haute :"), edits_[Top], Label("&Basse :"), edits_[Bottom], Label("&Gauche :"),
                       edits_[Left], Label("&Droite :"), edits_[Right], Label("&Unités :"), units_}));
  }

  // Checks and stores in one go, but stores only once all four sides have passed, so a refused
  // value leaves every margin as it was.
  bool ValidateFields() override {
    std::array<std::string, 4> values;
    for (const size_t side : {Top, Left, Right, Bottom}) {
      // text refers into values, so the trimming below changes what will be stored. Both "2,5" and
      // "2.5" are stored as "2.5".
      std::string& text = values[side] = ReplaceCharA(WideToUtf8(edits_[side]->GetTextW()), ',', '.');
      TrimSpacesA(text);
      const bool digits = text.find_first_not_of("0123456789.") == text.npos && std::ranges::count(text, '.') <= 1;
      // ".5" and "12" pass; an empty field, "2.", "1.2.3" and "-1" don't.
      if (digits && !text.empty() && !text.ends_with('.')) continue;
      SetActiveControl(edits_[side]);
      ShowWarning("Le nombre spécifié n'est pas valide.");
      return false;
    }
    LoadSaveOptions.EbookMarg = values;
    LoadSaveOptions.EbookMargUnit = static_cast<uint8_t>(units_->GetItemIndex());
    return true;
  }

 private:
  // The order of the entries in LoadSaveOptions.EbookMarg, which differs from the order on screen.
  // Changing it would give stored margins to other sides.
  enum : size_t { Left, Right, Top, Bottom };
  std::array<TEdit*, 4> edits_;
  TComboBox* const units_ = new TComboBox(this);
};

// Lets the user tick the fonts that must never go into an eBook. The names are stored as one text,
// separated by "|".
void ExecuteEmbeddingDialog() {
  std::vector<std::u16string> excepted, names;
  const std::u16string& stored = LoadSaveOptions.EbookFntEmbedEx;
  // Each step skips the last piece and its separator. "Ab|Cde" gives "Ab" at 0 and "Cde" at 3,
  // then from is 7, past the 6 characters, and the loop ends. Without a further "|" the length is
  // huge, and substr cuts it to what is left.
  for (size_t from = 0; from < stored.size(); from += excepted.back().size() + 1) {
    excepted.push_back(stored.substr(from, stored.find(u'|', from) - from));
  }
  for (const TRegFont* font : FontManager->GetFontList()) names.push_back(font->Name);
  // Excepted fonts that aren't installed are listed too; otherwise OK would drop them from the
  // stored text.
  for (const std::u16string& name : excepted) {
    if (!name.empty() && std::ranges::count(names, name) == 0) names.push_back(name);
  }
  std::ranges::sort(names, [](const auto& a, const auto& b) { return CompareTextW(a, b) < 0; });

  TQuestionForm form("Intégration des polices");
  form.HelpContext = htEbook;
  auto* list = new TCheckListBox(&form);
  list->SetSize(ScaleDialogUnit(300), ScaleDialogUnit(260));
  for (const std::u16string& name : names)
    list->SetChecked(list->Items.AddW(name), std::ranges::count(excepted, name) > 0);
  form.Arrange(InColumn(
      {form.Label("Cochez les cases correspondant aux &polices à ne jamais incorporer dans vos eBooks :"), list}));
  if (form.ShowModal() != mrOk) return;
  std::u16string chosen;
  for (int i = 0; i < list->Items.Count(); i++) {
    // Joins the ticked names in the order of the list, with no separator before the first.
    if (list->GetChecked(i)) chosen += (chosen.empty() ? u"" : u"|") + list->Items.GetW(i);
  }
  LoadSaveOptions.EbookFntEmbedEx = chosen;
}

// None, the document's large pictures, perhaps a file, and the entry that asks for one.
class TCoverBox : public TComboBox {
 public:
  // covers_[i] belongs to item i. The last item, which asks for a file, has no entry, so Items is
  // always one longer than covers_.
  TCoverBox(TComponent* owner, TDoc& doc) : TComboBox(owner) {
    SetStyle(csOwnerDrawFixed);
    SetItemHeight(ScaleDialogUnit(66) - 4);
    SetSize(ScaleDialogUnit(110), ScaleDialogUnit(66) + 4);
    DropDownCount = 5;
    covers_.emplace_back();
    Items.Add("Aucun(e)");
    // If the present cover isn't among the pictures offered, current_ stays 0, the entry for none.
    const TShape* present = FindCover(doc);
    for (const TShape* picture : ListAvailableCovers(doc)) {
      // The count before adding is the index this picture is about to get.
      if (picture == present) current_ = Items.Count();
      covers_.push_back({MakeThumbnail(picture->Graphic->Load()), picture});
      Items.Add("");
    }
    Items.Add("Choisir un\r\nfichier...");
    SetItemIndex(chosen_ = current_);
  }

  // Empty unless the chosen entry came from a file. chosen_ never stands for the last item, so it
  // is a valid index into covers_.
  const std::u16string& ChosenFile() const { return covers_[static_cast<size_t>(chosen_)].FileName; }

  // Does nothing while the choice is still the document's own cover. Choosing none passes a null
  // picture to ChooseCover. doc may be the document itself or a copy made for export.
  void Apply(TDoc& doc) const {
    if (chosen_ == current_) return;
    if (ChosenFile().empty())
      ChooseCover(doc, covers_[static_cast<size_t>(chosen_)].Picture);
    else
      InsertCover(doc, ChosenFile());
  }

 protected:
  void Change() override {
    // The last item is a command, not a choice. With two pictures there are four items, and index
    // 3 is the one that asks.
    if (GetItemIndex() + 1 < Items.Count()) {
      chosen_ = GetItemIndex();
      return;
    }
    // Goes back to the former choice first, so that cancelling the file dialog, or a file that
    // can't be read, leaves it selected.
    SetItemIndex(chosen_);
    for (const std::u16string& file : AskPictureFiles(false)) AddFile(file);
  }

  void DrawItem(int index, const RECT& rect, UINT state) override {
    Canvas.FillRect(rect);
    if (index < 0) return;
    const int x = (rect.left + rect.right) / 2, y = (rect.top + rect.bottom) / 2;
    // The entry for none has no thumbnail, and the last item has no entry in covers_: both are
    // drawn as text.
    if (TBitmap* picture =
            index < std::ssize(covers_) ? covers_[static_cast<size_t>(index)].Thumbnail.get() : nullptr) {
      return Canvas.Draw(x - picture->GetWidth() / 2, y - picture->GetHeight() / 2, picture);
    }
    const std::u16string text = Items.GetW(index);
    RECT lines = rect;
    // Centres the text by its number of lines: with two lines of 16 pixels, it starts 16 above the
    // middle.
    lines.top = y - static_cast<int>(std::ranges::count(text, u'\n') + 1) * Canvas.TextHeight() / 2;
    Canvas.Brush.SetStyle(bsClear);
    DrawTextW(Canvas.GetHandle(), text.data(), static_cast<int>(text.size()), &lines, DT_CENTER | DT_WORDBREAK);
  }

 private:
  // An entry has either a picture of the document or a file name, and the one for none has
  // neither.
  struct TAvailableCover {
    std::unique_ptr<TBitmap> Thumbnail;
    const TShape* Picture = nullptr;
    std::u16string FileName;
  };

  // Scales the longest side to the given size and keeps the proportions: if side is 58, a picture
  // of 1200 by 600 becomes 58 by 29. Smaller pictures are enlarged. A very flat one would round to
  // 0, so each side gets at least 1 pixel.
  static std::unique_ptr<TBitmap> MakeThumbnail(TGraphic* picture) {
    if (!picture || picture->IsEmpty()) return nullptr;
    const int side = ScaleDialogUnit(66) - 8, longest = std::max(picture->GetWidth(), picture->GetHeight());
    const auto fitted = [&](int pixels) { return std::max(1, MulDiv(pixels, side, longest)); };
    auto small = std::make_unique<TBitmap>(fitted(picture->GetWidth()), fitted(picture->GetHeight()));
    small->GetCanvas().StretchDraw({0, 0, small->GetWidth(), small->GetHeight()}, picture);
    return small;
  }

  // Loading the file first shows whether it can be read; on failure the entries and the choice
  // stay as they were.
  void AddFile(const std::u16string& file) {
    TPicture picture;
    try {
      picture.LoadFromFile(file);
    } catch (const std::exception&) {
      return ShowError("Impossible d'ouvrir le fichier " + Quoted(file) + ".");
    }
    // There is at most one file entry, at the end of covers_, and a second file replaces the
    // first. A new one goes in before the last item, which keeps both lists in step: 3 covers and
    // 4 items become 4 and 5, with the file at index 3.
    if (covers_.back().FileName.empty()) {
      Items.Insert(Items.Count() - 1, "");
      covers_.emplace_back();
    }
    covers_.back() = {MakeThumbnail(picture.GetGraphic()), nullptr, file};
    SetItemIndex(chosen_ = static_cast<int>(covers_.size()) - 1);
    // A replaced file keeps its index, so the new thumbnail needs a repaint of its own.
    Invalidate();
  }

  std::vector<TAvailableCover> covers_;
  int current_ = 0, chosen_ = 0;  // the document's, and the user's
};

// One table for building the fields, reading them and finding the one to refuse. edits_ has the
// same order, and the title must stay first to be shown in bold.
constexpr struct {
  std::u16string TOptions::*Member;
  const char *Caption, *Hint;
} Fields[] = {
    {&TOptions::Title, "&Titre :", ""},
    {&TOptions::Author, "&Auteur :", ""},
    {&TOptions::Subject, "Su&jet :", ""},
    {&TOptions::Description, "&Description :", ""},
    {&TOptions::Publisher, "Éditeu&r :", ""},
    {&TOptions::Identifier, "&Identificateur :", "Un numéro d'identification unique, comme un numéro ISBN"},
    {&TOptions::Coverage, "C&hamp d'application :", "Étendue des sujets traités"},
    {&TOptions::Rights, "Dr&oits :", "Informations sur les copyrights"},
    {&TOptions::Date, "Dat&e de publication :",
     "Format de date (aaaa, aaaa-MM, ou bien aaaa-MM-jj).\r\rExemples :\r1995\r2005-05\r2012-07-31"},
    {&TOptions::Price, "Pri&x :", "Exemple : 2,99 euros"},
};

// It changes the user's options at once.
class TEbookForm : public TQuestionForm {
 public:
  TEbookForm(TDoc& doc, const TOptions& options)
      : TQuestionForm("Enregistrer comme eBook"), Cover(new TCoverBox(this, doc)), doc_(doc) {
    HelpContext = htEbook;
    DlgButtons->OkCaption = "Enregistrer";
    std::vector<TLayout> fields;
    for (const auto& field : Fields) {
      TLabel* label = Label(field.Caption);
      // True only for the first field, the title, the one that must be filled in.
      if (edits_.empty()) label->Font.SetStyle(fsBold);
      TEdit* edit = edits_.emplace_back(new TEdit(this));
      edit->SetWidth(ScaleDialogUnit(240));
      edit->SetTextW(options.*field.Member);
      edit->Hint = field.Hint;
      fields.insert(fields.end(), {label, edit});
    }
    fonts_->SetStyle(csDropDownList);
    for (const char* choice : {"Ne pas spécifier", "Spécifier", "Intégrer"}) fonts_->Items.Add(choice);
    fonts_->SetItemIndex(LoadSaveOptions.EbookFntSave);
    fonts_->OnChange = [this](TComponent*) { ControlChange(); };
    TLayout choices = InColumn({
        InGrid(3, {Label("Image de cou&verture :"), Cover, Label(""),  //
                   Label("Poli&ces :"), fonts_, exceptions_,           //
                   AddSwitch("&Marges de page", LoadSaveOptions.Flags, lfEbookMargins), margins_}),
        AddSwitch("Numéroter &les notes en continu", LoadSaveOptions.Flags, lfEbookContinuousNotes),
        AddSwitch("Mettre les appels de notes entre accolades", LoadSaveOptions.Flags, lfEbookNoteBraces),
        AddSwitch("Format ma&nuel des listes", GeneralOptions.FlagsDOff, goEbookManualLists),
        AddSwitch("Limiter les éléments à 300 &Ko", GeneralOptions.FlagsDOff, goEbookSizeLimit),
    });
    DlgButtons->AtLeft = {AddButton("Aperç&u...", [this] { Preview(); })};
    Arrange(InColumn(
        {Label("Veuillez préciser les informations suivantes concernant votre eBook.\rCes informations sont "
               "facultatives à l'exception du \"Titre\" lui-même."),
         InRow({InGroup("Informations", InGrid(2, std::move(fields))), InGroup("Options", std::move(choices))})}));
    // Puts the two buttons in the state that the options call for. It also stores the index of
    // fonts_, so that has to be set before.
    ControlChange();
  }

  TCoverBox* const Cover;

  TOptions Options() const {
    TOptions options;
    // The assignment yields the member itself, which is then trimmed in place. A title made of
    // blanks thus counts as empty.
    for (size_t i = 0; i < edits_.size(); i++) TrimSpacesW(options.*Fields[i].Member = edits_[i]->GetTextW());
    return options;
  }

  // Preview calls this too, so a trial book meets the same conditions as the final one. All fields
  // but the title may be empty.
  bool ValidateFields() override {
    const TOptions options = Options();
    if (options.Title.empty()) return Refuse(&TOptions::Title, "Cette valeur ne peut pas être vide");
    if (!options.Date.empty() && !IsEbookDate(options.Date)) {
      return Refuse(&TOptions::Date,
                    "La date de publication doit suivre un des formats suivants : aaaa, aaaa-MM, ou bien aaaa-MM-jj.");
    }
    // The file was readable when it was chosen, but may have been moved or deleted since.
    return Cover->ChosenFile().empty() || CheckPictureExists(Cover->ChosenFile());
  }

 private:
  // Ties a box to one bit of flags and leaves the other bits alone. The handler outlives this call
  // and keeps referring to flags, so it must be a lasting variable, as the global options are.
  TCheckBox* AddSwitch(std::string_view caption, uint32_t& flags, uint32_t flag) {
    TCheckBox* box = AddCheck(caption, flags & flag);
    box->OnClick = [this, box, &flags, flag](TComponent*) {
      flags = box->GetChecked() ? flags | flag : flags & ~flag;
      ControlChange();
    };
    return box;
  }

  // Reads the switches from the options, not from the boxes, so the handler in AddSwitch has to
  // store its bit first. The items of fonts_ must keep the order of the EbookFntSave values,
  // because the index is stored as it is.
  void ControlChange() {
    LoadSaveOptions.EbookFntSave = static_cast<uint8_t>(fonts_->GetItemIndex());
    margins_->SetEnabled(LoadSaveOptions.Flags & lfEbookMargins);
    exceptions_->SetVisible(LoadSaveOptions.EbookFntSave == efEmbedded);
  }

  // Finds the field by its place in Fields and moves there before the message. The answer is
  // false, so that ValidateFields can return it directly.
  bool Refuse(std::u16string TOptions::*member, std::string_view reason) {
    for (size_t i = 0; i < edits_.size(); i++) {
      if (Fields[i].Member == member) SetActiveControl(edits_[i]);
    }
    ShowInfo(reason);
    return false;
  }

  void Preview() {
    if (!ValidateFields()) return;
    // The cover goes into a copy, so a preview leaves the document unchanged.
    const std::unique_ptr<TDoc> copy = html::MakeExportCopy(doc_);
    Cover->Apply(*copy);
    // The file isn't deleted here, since another program is about to read it.
    const std::u16string book = MakeTempFileName(".epub");
    ExportEbook(*copy, book, Options());
    if (ShellOpen(book)) return;
    ShowInfo(
        "Désolé, mais Veltrano n'a pas trouvé de lecteur de fichiers EPUB sur votre système, ou alors il y a des "
        "difficultés à le lancer.");
  }

  TDoc& doc_;
  std::vector<TEdit*> edits_;  // as Fields
  TComboBox* const fonts_ = new TComboBox(this);
  TButton* const margins_ = AddButton("&Spécifier...", RunModalForm<TEbookPgMargForm>);
  TButton* const exceptions_ = AddButton("Exce&ptions...", ExecuteEmbeddingDialog);
};

}  // namespace

void SaveAsEbook(TDoc& doc) {
  const std::u16string file = AskExportFile(doc, exEbook, EbookFolderSlot);
  if (file.empty() || !BringUpToDate(doc)) return;
  // The name under which the details are proposed and later remembered; the clip notes have a
  // fixed one.
  const std::u16string key = doc.StateFlags[sfClipNotesDoc] ? u"Pique-notes" : doc.FileName;
  // Copied before the form exists, since its controls write to the options as soon as they are
  // used. Of GeneralOptions, the form's switches touch only FlagsDOff.
  const TLoadSaveOptions before = LoadSaveOptions;
  const uint32_t flagsBefore = GeneralOptions.FlagsDOff;
  TEbookForm form(doc, ProposeEbookOptions(doc, key, file));
  if (form.ShowModal() != mrOk) {
    LoadSaveOptions = before;
    GeneralOptions.FlagsDOff = flagsBefore;
    return;
  }
  // Only a picture from a file raises the question below; one that is already in the document
  // needs no new page.
  const bool newPage = !form.Cover->ChosenFile().empty();
  if (newPage &&
      Host().ShowMessageBox("Voulez-vous aussi placer l'image de couverture en première page du document ?\r\r"
                            "Si vous répondez non, elle ne figurera que dans l'eBook.",
                            bkConfirmation, bbYes | bbNo) != mrYes) {
    // Any answer but yes puts the cover into a copy that is exported and dropped, so the document
    // stays without it.
    const std::unique_ptr<TDoc> copy = html::MakeExportCopy(doc);
    form.Cover->Apply(*copy);
    ExportEbook(*copy, file, form.Options());
  } else {
    // Here the choice of cover becomes part of the document as well.
    form.Cover->Apply(doc);
    ExportEbook(doc, file, form.Options());
  }
  // Uses the same key as ProposeEbookOptions above, so these details can be found again next time.
  RememberEbookOptions(doc, key, file, form.Options());
  // Has to come after the export, because it starts from the finished EPUB file.
  ConvertEpubToMobi(file);
}
