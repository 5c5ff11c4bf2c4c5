// The print dialog: printer, pages, copies, several pages on a side, both sides, booklets.
#include "commands/CommandHost.h"
#include "commands/Commands.h"
#include "document/layout/Statistics.h"
#include "document/model/StateFlags.h"
#include "document/printing/PrintJob.h"
#include "document/view/ReadingPlace.h"
#include "document/view/SelectionQueries.h"
#include "editing/fields/FieldUpdate.h"
#include "editing/generated/StaleTables.h"
#include "formats/Document.h"
#include "formats/FileFormats.h"
#include "foundation/core/DocumentNames.h"
#include "foundation/core/Errors.h"
#include "foundation/files/Environment.h"
#include "foundation/files/Files.h"
#include "foundation/graphics/ScreenMeasures.h"
#include "foundation/settings/ToolOptions.h"
#include "foundation/text/Encoding.h"
#include "foundation/text/Text.h"
#include "foundation/text/Units.h"
#include "ui/FileCommandIds.h"
#include "ui/HelpTopics.h"
#include "ui/dialogs/Dialogs.h"
#include "ui/dialogs/printing/PrinterChoice.h"
#include "ui/dialogs/printing/SelectedText.h"
#include "ui/dialogs/printing/TwoSidedDialogs.h"
#include "ui/dialogs/references/UpdateQuestions.h"
#include "ui/framework/dialogs/MessageBoxes.h"

namespace {

// "1-3, 7" as pairs of pages from 0; false when it names a page that isn't there.
bool ReadPageRanges(std::string text, int pageCount, std::vector<std::pair<int, int>>& pages) {
  // The appended ';' closes the last range, so the loop needs no special case for the end. "1-3,
  // 7" becomes "1-3;7;" and gives the pairs {0, 2} and {6, 6}.
  text = RemoveCharA(text, ' ') + ';';
  std::replace(text.begin(), text.end(), ',', ';');
  for (size_t start = 0, end; start < text.size(); start = end + 1) {
    end = text.find(';', start);
    const std::string range = text.substr(start, end - start);
    // Doubled separators leave empty pieces, which do no harm: "1;;3" reads as pages 1 and 3. A
    // text made of nothing else leaves the vector empty and the answer is false.
    if (range.empty()) continue;
    const size_t dash = range.find('-');
    // A missing or unreadable number becomes 0, which the range test then refuses: "-3" gives
    // first = 0, and "3-" gives last = 0, less than first.
    const int first = StrToIntDef(range.substr(0, dash), 0);
    const int last = dash == std::string::npos ? first : StrToIntDef(range.substr(dash + 1), 0);
    if (first < 1 || last < first || last > pageCount) return false;
    // Ranges stay in the order typed, and overlapping ones are not merged. They are appended, so
    // the caller must hand over an empty vector; after a failure it still holds the ranges read
    // before the bad one.
    pages.emplace_back(first - 1, last - 1);
  }
  return !pages.empty();
}

constexpr int pagesPerSide[] = {1, 2, 4, 6, 8, 16};

// The pages are counted as they will be printed, whatever the window shows.
struct TPageCounts {
  // The view mode is changed before PaginateAll, because the page count and the caret's page are
  // read from the layout it produces. Locals are destroyed in reverse order, so the temporary view
  // mode ends while the flags object still exists.
  explicit TPageCounts(TDoc& doc) {
    const TFlagScope quiet(doc, {sfDeferWindowUpdate, sfPaintLocked});
    const TTemporaryViewMode layout(doc, vmPageLayout);
    doc.PaginateAll();
    All = doc.PageCount();
    Text = CountTextPages(doc);
    // The position is located in a copy, so the document's own caret is left alone. While a field
    // is being edited the page comes from EditedPage instead.
    TDocPos caret = doc.Caret;
    doc.LocatePos(caret);
    Caret = doc.EditedField ? doc.EditedPage : caret.Page;
  }
  // With five pages of text and two envelopes, All is 7 and Text is 5; the difference is what
  // CountEnvelopes returns.
  int All, Text;  // with the envelopes at the end, and without
  int Caret;      // its page, from 0
};

// The controls hold the choices until OK. ValidateFields then turns them into ranges_ and duplex_,
// and GetSetup combines these with the remaining controls. The three "Before" fields keep what the
// user had chosen while another option forces a control to some other value.
class TPrintForm : public TQuestionForm {
 public:
  explicit TPrintForm(TDoc& doc);
  bool ValidateFields() override;
  TPrintSetup GetSetup();
  int CountEnvelopes() const { return counts_.All - counts_.Text; }
  bool IsSelectionOnly() const { return selection_->GetChecked(); }

 private:
  TComboBox* AddList(std::initializer_list<const char*> items);
  void FillPagesPerSide(bool booklet);
  void BookletChanged();
  void SheetChanged();
  void SidesChanged();
  bool EditPrinterDuplexSettings();
  bool GetPrinterDuplexSettings();
  bool WantsOtherPaper();

  TDoc& doc_;
  // Counted once, before any control is made: the captions, the limits for typed pages and the
  // state of the collate box all depend on it.
  const TPageCounts counts_;
  TPrinterChoice printer_{*this};
  // A working copy. The options wizard changes this list, and GetSetup writes it back to
  // PrintOptions, so cancelling the dialog also drops the printer descriptions entered in it.
  std::string duplexList_ = PrintOptions.DuplexInfo;
  TPrinterDuplexInfo duplex_;
  TLabel* perSideLabel_;
  // Pairs of first and last page, both from 0 and both included. It stays empty when the selection
  // is printed.
  std::vector<std::pair<int, int>> ranges_;
  TComboBox *oddEven_, *perSide_, *paper_, *bookletSize_;
  TRadioButton *all_, *current_, *selection_, *some_;
  TEdit* pages_;
  TCheckBox *reverse_, *collate_, *twoSided_, *booklet_, *cutLines_;
  TUpDownEdit* copies_;
  bool collateBefore_;
  bool twoSidedBefore_ = false;
  int perSideBefore_ = 1;
};

TPrintForm::TPrintForm(TDoc& doc) : TQuestionForm("Imprimer"), doc_(doc), counts_(doc) {
  HelpContext = htPrint;
  all_ = AddChoice("&Toutes les pages (" + std::to_string(counts_.Text) + ")");
  current_ = AddChoice("&Page en cours (" + std::to_string(counts_.Caret + 1) + ")");
  // A caret on an envelope has no page to offer here: with five text pages and the caret on page
  // index 5, 5 < 5 fails and the choice is disabled.
  current_->SetEnabled(counts_.Caret < counts_.Text);
  selection_ = AddChoice("&Sélection");
  selection_->SetEnabled(doc.HasSelection());
  some_ = AddChoice("P&ages :");
  all_->SetChecked(true);
  pages_ = new TEdit(this);
  pages_->SetWidth(ScaleDialogUnit(130));
  ChooseByUse(some_, pages_);
  EnterWhenChosen(some_, pages_);
  auto* explanation = new TNonDlgLabel(this);
  explanation->SetAutoSize(false);
  explanation->SetCaption(
      "Tapez les numéros des pages et/ou des groupes de pages séparés par des points-virgules. Par exemple, 1;3;7-14");
  explanation->SetSize(ScaleDialogUnit(230), ScaleDialogUnit(46));
  oddEven_ = AddList({"Pages paires et impaires", "Pages impaires", "Pages paires"});
  reverse_ = AddCheck("Ordre in&verse (... 3, 2, 1)", false);

  copies_ = AddNumber(1, 1, 9999);
  collate_ = AddCheck("Assemb&ler", PrintOptions.Flags & pfCollate);
  collateBefore_ = collate_->GetChecked();

  perSide_ = AddList({});
  perSide_->SetWidth(ScaleDialogUnit(240));
  // The list was made empty, so it has to be filled before its first item can be chosen.
  FillPagesPerSide(false);
  perSide_->SetItemIndex(0);
  paper_ = AddList({"Identique au format de page"});
  // Paper i lands at list index i + 1, after the entry for the page's own size. GetSetup subtracts
  // 1 again, so -1 means the same paper as the page.
  for (int i = 0; i < CustomPaper; ++i) paper_->Items.Add(GetPaperSizeName(i, false));
  paper_->SetItemIndex(0);
  paper_->SetWidth(ScaleDialogUnit(240));

  twoSided_ = AddCheck("Rect&o verso", PrintOptions.Flags & pfTwoSided);
  booklet_ = AddCheck("&Brochures :", false);
  bookletSize_ = AddList({});
  // A folded sheet carries four pages, hence the steps of 4. The number itself travels as the
  // item's object, with INT_MAX standing for no limit.
  for (int size = 4; size <= 64; size += 4) bookletSize_->Items.AddObject(std::to_string(size), size);
  bookletSize_->Items.AddObject("Max", INT_MAX);
  bookletSize_->SelectObject(PrintOptions.BookletSize);
  // A remembered size that is not in the list, such as 10, falls back to "Max" instead of leaving
  // the list without a choice.
  if (bookletSize_->GetItemIndex() < 0) bookletSize_->SelectObject(INT_MAX);
  bookletSize_->SetWidth(ScaleDialogUnit(66));
  cutLines_ = AddCheck("Lignes de &découpe", PrintOptions.Flags & pfCutLines);

  // The answer of the wizard is not needed here: when it is cancelled, duplexList_ is simply
  // unchanged.
  TButton* options = AddButton("Opt&ions...", [this] {
    if (printer_.WritesFile())
      ShowInfo("Un fichier PDF n'a pas besoin d'options recto verso.");
    else
      EditPrinterDuplexSettings();
  });
  perSideLabel_ = Label("Pages par &feuille :");
  Arrange(InColumn(
      {printer_.GetLayout(),
       InRow(
           {InGroup("Pages à imprimer", InColumn({all_, current_, selection_, InRow({some_, pages_}), explanation,
                                                  InRow({Label("I&mprimer :"), oddEven_}), reverse_})),
            InColumn({InGroup("Exemplaires", InColumn({InRow({Label("Nombre d'e&xemplaires :"), copies_}), collate_})),
                      InGroup("Recto verso",
                              InColumn({InRow({TLayout(twoSided_).Widening(), options}), booklet_,
                                        InRow({Label("Pages par broch&ure :"), bookletSize_}), cutLines_}))})}),
       InGroup("Zoom", InGrid(2, {perSideLabel_, perSide_, Label("Format du papi&er utilisé :"), paper_}))}));

  booklet_->OnClick = [this](TComponent*) { BookletChanged(); };
  twoSided_->OnClick = [this](TComponent*) { SidesChanged(); };
  perSide_->OnChange = [this](TComponent*) { SheetChanged(); };
  // The booklet box starts unticked, so the two controls that depend on it start disabled;
  // BookletChanged switches them from then on.
  for (TWinControl* control : {static_cast<TWinControl*>(bookletSize_), static_cast<TWinControl*>(cutLines_)})
    control->SetEnabled(false);
  // The handlers were attached after the controls got their starting values, so both are run once
  // by hand. Otherwise the label and the collate box would not match a remembered two-sided
  // setting or a document of one page.
  SidesChanged();
  SheetChanged();
}

TComboBox* TPrintForm::AddList(std::initializer_list<const char*> items) {
  auto* list = new TComboBox(this);
  list->SetStyle(csDropDownList);
  for (const char* item : items) list->Items.Add(item);
  // A list made without items gets no choice; its maker fills it and then selects.
  if (items.size()) list->SetItemIndex(0);
  list->SetWidth(ScaleDialogUnit(170));
  return list;
}

// Booklets are folded: their sheets have an even number of pages on a side.
void TPrintForm::FillPagesPerSide(bool booklet) {
  // Clearing the list loses the current choice, so callers read it before and select again
  // afterwards. Booklets are left with 2, 4, 8 and 16, which put 1, 2, 4 and 8 pages on each half
  // of the side.
  perSide_->Items.Clear();
  for (const int count : pagesPerSide) {
    if (!booklet || (count != 1 && count != 6))
      perSide_->Items.AddObject(std::to_string(count) + (count == 1 ? " page" : " pages"), count);
  }
}

void TPrintForm::BookletChanged() {
  const bool on = booklet_->GetChecked();
  bookletSize_->SetEnabled(on);
  cutLines_->SetEnabled(on);
  // Both values are saved before the list is refilled and the two-sided box is ticked, since
  // afterwards the user's own choices could no longer be read.
  if (on) {
    perSideBefore_ = static_cast<int>(perSide_->GetSelectedObject());
    twoSidedBefore_ = twoSided_->GetChecked();
  }
  FillPagesPerSide(on);
  // With 6 pages chosen, ticking the box finds no 6 in the booklet list and falls to its first
  // entry, 2; unticking brings 6 back. With 4 chosen, 4 is kept. A number picked while the booklet
  // is on is dropped when it is switched off.
  perSide_->SelectObject(perSideBefore_);
  if (perSide_->GetItemIndex() < 0) perSide_->SetItemIndex(0);
  // A booklet needs both sides, so the box is ticked and locked; without one it returns to the
  // saved state.
  twoSided_->SetChecked(on || twoSidedBefore_);
  twoSided_->SetEnabled(!on);
  // Called directly, so that the label and the collate box are right whether or not setting a
  // control from code raises its event.
  SidesChanged();
  SheetChanged();
}

void TPrintForm::SidesChanged() {
  perSideLabel_->SetCaption(twoSided_->GetChecked() ? "Pages sur une fa&ce :" : "Pages par &feuille :");
}

// Several pages on a side always come out collated.
void TPrintForm::SheetChanged() {
  const bool several = perSide_->GetSelectedObject() > 1;
  // The tick is saved only while the box is enabled, because a disabled box may show a forced
  // value. Starting unticked with 1 page, going to 4 saves false and forces the tick; going on to
  // 8 saves nothing; back at 1 the box is unticked again.
  if (collate_->GetEnabled()) collateBefore_ = collate_->GetChecked();
  collate_->SetChecked(several || collateBefore_);
  // With a single page of text there is nothing to collate, so the box is locked but keeps the
  // user's choice.
  collate_->SetEnabled(!several && counts_.Text > 1);
}

bool TPrintForm::EditPrinterDuplexSettings() {
  // What the driver reports is just the starting point for a printer without an entry in the list;
  // a stored description takes precedence over it.
  const TPrinterDuplexInfo reported{.IsDuplex = printer_.Can(DC_DUPLEX)};
  TPrinterDuplexInfo info = FindDuplexInfo(duplexList_, printer_.GetName()).value_or(reported);
  if (!EditTwoSideOptions(info, printer_.GetName())) return false;
  StoreDuplexInfo(duplexList_, printer_.GetName(), info);
  return true;
}

bool TPrintForm::GetPrinterDuplexSettings() {
  // Reset first, because validation can run several times. A change to one-sided printing or to a
  // file must not leave the settings of an earlier attempt for GetSetup.
  duplex_ = {};
  if (!twoSided_->GetChecked() || printer_.WritesFile()) return true;
  const std::u16string& name = printer_.GetName();
  if (!FindDuplexInfo(duplexList_, name)) {
    ShowInfo(
        "Les paramètres d'impression recto verso dépendent de l'imprimante utilisée.\rCes paramètres n'ont pas encore "
        "été définis pour l'imprimante " +
        Quoted(name) +
        ".\rVeuillez appuyer sur OK afin d'indiquer quels sont les paramètres appropriés à votre imprimante.\rVeltrano "
        "les mémorisera une fois pour toutes.");
    // Without a description the order of the passes cannot be known, so cancelling the wizard
    // stops the printing and returns to the dialog.
    if (!EditPrinterDuplexSettings()) return false;
  }
  // The entry exists by now: either it was found above, or the wizard has just stored it under
  // this name. That is what allows the dereference without a test.
  duplex_ = *FindDuplexInfo(duplexList_, name);
  // A printer described as not duplex passes whatever its driver says, as its sheets are turned by
  // hand. One described as duplex must also be able to do it according to the driver.
  if (!duplex_.IsDuplex || printer_.Can(DC_DUPLEX)) return true;
  ShowWarning("L'imprimante " + Quoted(name) +
              " est décrite comme une imprimante duplex, mais elle ne propose pas l'impression automatique des deux "
              "faces.\r\rAppuyez sur \"Options...\" pour la décrire autrement, ou décochez \"Recto verso\".");
  return false;
}

// The two sides of a sheet only match when its size is known.
bool TPrintForm::WantsOtherPaper() {
  // Nothing is asked for one-sided printing, for a file, or when a paper was picked from the list,
  // since its size is then known.
  if (!twoSided_->GetChecked() || printer_.WritesFile() || paper_->GetItemIndex() > 0) return false;
  const TPageSetup& page = doc_.Sections[0]->PageSetup;
  // Only the first section's page is looked at. A4 and Letter are taken to be the real paper, and
  // other sizes bring up the question.
  const int code = GetPaperSizeCode(page.Width, page.Height);
  if (code == DMPAPER_A4 || code == DMPAPER_LETTER) return false;
  constexpr const char* question =
      "Veltrano a détecté d'éventuels problèmes concernant le format de page spécifié pour ce document. Pour imprimer "
      "les documents en mode recto verso, Veltrano a besoin de connaître la taille exacte des feuilles de papier se "
      "trouvant dans le bac d'alimentation de l'imprimante.\r\rSi le format de page du document et le format des "
      "feuilles de papier utilisées sont les mêmes, veuillez cliquer sur \"Ignorer\".\r\rSi le format de page du "
      "document "
      "et le format des feuilles de papier utilisées ne sont pas les mêmes, veuillez cliquer sur \"Non\". Vous devrez "
      "alors indiquer quelle est la taille exacte des feuilles de papier se trouvant dans le bac d'alimentation de "
      "l'imprimante.";
  // True sends the user back to choose a paper; every answer other than "Non" goes on with the
  // page size.
  return ShowOptionalMessage(question, bkInformation, omTwoSidedPaper) == mrNo;
}

bool TPrintForm::ValidateFields() {
  if (!GetPrinterDuplexSettings()) return false;
  // ReadPageRanges appends, so the result of an earlier failed attempt has to go first.
  ranges_.clear();
  // The limit is All, not Text, so envelopes can be printed by typing their page numbers although
  // "all pages" leaves them out.
  if (some_->GetChecked() && !ReadPageRanges(pages_->GetCaption(), counts_.All, ranges_)) {
    ShowWarning("Le choix de pages n'est pas correct.");
    pages_->SetFocus();
    return false;
  }
  if (WantsOtherPaper()) {
    paper_->SetFocus();
    paper_->SetDroppedDown(true);
    return false;
  }
  // The envelopes are left out because PrintWithDialog offers them separately after the text.
  if (all_->GetChecked()) ranges_ = {{0, counts_.Text - 1}};
  if (current_->GetChecked()) ranges_ = {{counts_.Caret, counts_.Caret}};
  const int parity = oddEven_->GetItemIndex();  // page 1 is 0 in the ranges
  // A range of two or more pages has both an odd and an even one, so just single pages can be
  // lost. Page 3 is index 2: with even pages wanted, 2 % 2 == 0 equals false and nothing is left;
  // with odd pages wanted, 0 is not equal to true and the page stays.
  const auto leavesNone = [&](const std::pair<int, int>& range) {
    return range.first == range.second && range.first % 2 == (parity == ppOddPages);
  };
  // all_of is true for an empty list, hence the test for emptiness: a selection has no ranges here
  // and must not be refused. The check comes after all three ways of filling ranges_.
  if (parity != ppAllPages && !ranges_.empty() && std::ranges::all_of(ranges_, leavesNone)) {
    ShowWarning("Avec \"" + oddEven_->GetSelectedText() + "\", il ne reste rien à imprimer.");
    oddEven_->SetFocus();
    return false;
  }
  return TQuestionForm::ValidateFields();
}

// Must follow a successful ValidateFields, which fills ranges_ and duplex_. Besides building the
// setup it updates PrintOptions. The two can differ: for a booklet begun with the two-sided box
// unticked, setup.TwoSided is true while pfTwoSided is cleared.
TPrintSetup TPrintForm::GetSetup() {
  // What the dialog has forced is not remembered.
  PrintOptions.Flags =
      static_cast<uint8_t>(((collate_->GetEnabled() ? collate_->GetChecked() : collateBefore_) ? pfCollate : 0) |
                           ((booklet_->GetChecked() ? twoSidedBefore_ : twoSided_->GetChecked()) ? pfTwoSided : 0) |
                           (cutLines_->GetChecked() ? pfCutLines : 0));
  PrintOptions.BookletSize = static_cast<int32_t>(bookletSize_->GetSelectedObject());
  PrintOptions.DuplexInfo = duplexList_;
  TPrintSetup setup{.Duplex = duplex_};
  printer_.Accept(setup);
  // A document that was never saved has no file name and prints under its default one.
  setup.Title = WithoutDocumentEnding(ExtractFileName(doc_.FileName.empty() ? doc_.MakeDefaultName() : doc_.FileName));
  setup.Pages = ranges_;
  setup.Filter = static_cast<TPagesPrinted>(oddEven_->GetItemIndex());
  setup.Reverse = reverse_->GetChecked();
  setup.Copies = copies_->GetValue();
  // Here the box is read as it stands, forced or not, unlike the flag kept in PrintOptions.
  setup.Collate = collate_->GetChecked();
  setup.PagesPerSide = static_cast<int>(perSide_->GetSelectedObject());
  setup.Paper = paper_->GetItemIndex() - 1;
  setup.TwoSided = twoSided_->GetChecked();
  setup.Booklet = booklet_->GetChecked();
  setup.BookletSize = PrintOptions.BookletSize;
  setup.CutLines = cutLines_->GetChecked();
  return setup;
}

struct TQuestions : TPrintQuestions {
  explicit TQuestions(const TPrintSetup& setup) : Setup(setup) {}
  // A reference, so the setup must outlive this object; PrintWithDialog declares it first.
  const TPrintSetup& Setup;
  bool GaveUp = false;  // before any paper was asked for

  // Section 0 stands for margins too small for the chosen sheet layout, any other number for that
  // section's margins. The two cases have separate message identifiers.
  TScaling AskScaling(int section) override {
    const std::string start =
        section
            ? "Les marges de la section " + std::to_string(section) +
                  " ont été définies en dehors de la zone imprimable de votre imprimante. Des fragments de votre "
                  "document pourraient bien ne pas s'imprimer correctement si vous l'imprimez tel quel.\r\rCliquez "
                  "sur \"Oui\" si vous voulez que Veltrano imprime votre document avec mise à l'échelle"
            : "Une ou plusieurs marges de page de votre document sont trop petites pour vos options actuelles "
              "d'impression. Des fragments de votre document pourraient bien ne pas s'imprimer correctement si vous "
              "l'imprimez tel quel avec les options d'impression actuelles.\r\rCliquez sur \"Oui\" si vous voulez "
              "que Veltrano imprime le contenu de votre document avec mise à l'échelle supplémentaire";
    constexpr const char* rest =
        " afin qu'il ne soit pas tronqué à l'impression. Notez que texte et graphismes s'imprimeront avec une taille "
        "légèrement plus petite.\r\rCliquez sur \"Non\" si vous voulez imprimer votre document tel quel malgré tout. "
        "N'oubliez pas que certaines portions de votre document pourraient bien ne pas s'imprimer correctement.\r\r"
        "Cliquez sur \"Annuler\" si vous voulez abandonner l'impression et ajuster les marges de votre document "
        "manuellement.";
    const TModalResult answer =
        ShowOptionalMessage(start + rest, bkConfirmation, section ? omPageMargins : omSheetMargins);
    // Closing the question counts as cancelling: whatever is neither yes nor no gives up.
    GaveUp = answer != mrYes && answer != mrNo;
    return GaveUp ? GiveUp : answer == mrYes ? ScaleDown : AsItIs;
  }
  // A refusal here stops the pass but leaves GaveUp false, so the envelopes are still offered
  // afterwards.
  bool AskTurnPaper(bool secondPass, int sheets) override {
    return AskTwoSidePass(Setup.Printer, sheets, secondPass, Setup.Duplex);
  }
  void TellBookletNeedsPortrait() override {
    GaveUp = true;
    ShowInfo(
        "Désolé, mais les documents en mode Paysage ne peuvent pas être imprimés en tant que brochures.\r\rPour "
        "imprimer ce document en tant que brochure, il vous faut changer l'orientation des pages et adopter le mode "
        "Portrait.\rSi ce document est déjà en mode Portrait, vous pouvez essayer de le réimprimer en plaçant un "
        "nombre de pages différent sur chacune des faces des feuilles.");
  }
};

// Each of them is a section of one page.
void OfferEnvelopes(TDoc& doc, int count) {
  constexpr const char* question =
      "Une ou plusieurs enveloppes sont associées au document actif. Voulez-vous imprimer cette ou ces enveloppes ?";
  if (ShowOptionalMessage(question, bkConfirmation, omPrintEnvelopes) != mrYes) return;
  // This comes before the caret and selection are saved, so what is restored at the end is a place
  // outside the header or footer.
  doc.LeaveHeaderFooter();
  const TDocPos caret = doc.Caret;
  const TCompoundFragment selection = doc.Selection;
  TReadingPlace place(doc);
  const TDocPos end = doc.GetMainTextRange().End;
  // The envelopes are the last sections. With five sections and two envelopes the last index is 4,
  // and 4 + 1 - 2 = 3 is the first envelope; max keeps the index from going below 0.
  const TSection& first = *doc.Sections[static_cast<size_t>(std::max(0, doc.GetSection(end.Par)->Index + 1 - count))];
  doc.SetCaretAt(end.Par, end.Offset - 1, INT32_MAX, cfClearSelection);
  doc.Select(first.FirstPar, 0, end.Par, end.Offset);
  // The command runs while the envelope sections are selected, so the selection has to be in place
  // before it and restored after it.
  ExecuteCommand(cmEnvelopes);
  doc.SelectRanges(selection);
  // Clearing is asked for when there was just a caret; otherwise it would undo the selection
  // restored on the line above.
  doc.SetCaretAt(caret.Par, caret.Offset, INT32_MAX, selection.IsCaretOnly() ? cfClearSelection : 0);
  place.Restore();
}

}  // namespace

void PrintWithDialog(TDoc& doc) {
  // The dialog is skipped only when both switches are given; either one alone still shows it.
  const bool asks = !HasCmdSwitch(swPrint) || !HasCmdSwitch(swNoPrintDialog);
  // Hidden text and updates are settled before the form exists, because its constructor counts the
  // pages and later changes could make the counts wrong.
  if (!OfferHiddenText(doc, asks) || (asks && !BringUpToDate(doc))) return;
  if (!asks) UpdateAllForPrinting(doc);
  TPrintSetup setup;
  bool selection = false;
  int envelopes = 0;
  {
    TPrintForm form(doc);
    // Without the dialog the form is still built, and ValidateFields is called directly: GetSetup
    // needs the ranges and duplex settings it works out from the starting values. Messages may
    // still appear, for instance for a two-sided printer not yet described.
    if (asks ? form.ShowModal() != mrOk : !form.ValidateFields()) return;
    // Everything needed is copied out here, as the form is destroyed at the end of this block,
    // before printing starts.
    setup = form.GetSetup();
    selection = form.IsSelectionOnly();
    envelopes = form.CountEnvelopes();
  }
  TQuestions questions(setup);
  if (selection) {
    // The selection is printed from a temporary document that lives until printing returns. If it
    // can't be loaded, LoadSelection throws and nothing is printed.
    TDoc part;
    LoadSelection(part, doc);
    PrintWithDate(part, [&] { return PrintDocument(part, setup, &questions); });
  } else {
    PrintWithDate(doc, [&] { return PrintDocument(doc, setup, &questions); });
  }
  if (envelopes > 0 && !questions.GaveUp) OfferEnvelopes(doc, envelopes);
}
