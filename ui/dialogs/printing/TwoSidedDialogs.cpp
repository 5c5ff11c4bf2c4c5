/*
 * Asks how a printer handles two-sided printing, and prompts for paper during such a job. The
 * wizard edits its own copy of the settings one page at a time: a duplex printer leads from the
 * first page to the binding, any other to the feed and then the output side. EditTwoSideOptions
 * hands the copy back on OK. AskTwoSidePass later uses the feed answer to say which way up the
 * half-printed sheets go back.
 */
#include "ui/dialogs/printing/TwoSidedDialogs.h"

#include "foundation/text/Encoding.h"
#include "platform/Look.h"
#include "ui/HelpTopics.h"
#include "ui/dialogs/QuestionForm.h"
#include "ui/framework/core/CustomControl.h"
#include "ui/framework/dialogs/MessageBoxes.h"

namespace {

class TDrawing : public TCustomControl {
 public:
  explicit TDrawing(TComponent* owner) : TCustomControl(owner) {
    // Lets a click on the picture reach OnClick, which the wizard uses to choose the answer beside
    // it.
    StyleFlags |= csClickEvents;
    SetSize(ScaleDialogUnit(128), ScaleDialogUnit(96));
  }
  // The pointer is kept, not the text, so the name must outlive the control. The callers pass
  // string literals or entries of the constant table.
  void Show(const char* name) {
    name_ = name;
    Invalidate();
  }

 protected:
  void Paint() override {
    Canvas.FillRectWithColor(Look().Window, GetClientRect());
    DrawPicture(Canvas.GetHandle(), 0, 0, LoadVectorPicture("pictures", name_, GetWidth(), GetHeight()));
  }

 private:
  const char* name_ = "";
};

TLabel* AddParagraph(TComponent* form, int width, int height, bool bold) {
  auto* label = new TNonDlgLabel(form);
  label->SetAutoSize(false);
  if (bold) label->Font.SetStyle(fsBold);
  label->SetSize(ScaleDialogUnit(width), ScaleDialogUnit(height));
  return label;
}

// --- The wizard: each page has two answers

enum TWizardPage { wpKind, wpFeed, wpOutput, wpBinding };
struct TAnswer {
  const char *Picture, *Text;
};
// Indexed by TWizardPage and then by answer, so the rows must stay in the order of the enum. The
// second answer of each pair is the one Choose receives as true.
constexpr TAnswer Answers[][2] = {
    {{"PrintOneSide",
      "Ceci n'est pas une imprimante duplex, c'est-à-dire qu'elle n'est pas capable d'imprimer automatiquement sur les "
      "deux faces d'une feuille de papier.\nOu bien, ceci est une imprimante duplex, mais vous souhaitez n'imprimer "
      "que sur le recto des feuilles."},
     {"PrintBothSides",
      "Ceci est une imprimante duplex, c'est-à-dire qu'elle est capable d'imprimer automatiquement le recto et le "
      "verso des feuilles (veuillez le vérifier dans le manuel de l'imprimante)."}},
    {{"PrintOnTop", "L'impression se fait sur le recto des feuilles provenant du bac d'alimentation"},
     {"PrintOnBottom", "L'impression se fait sur le verso des feuilles provenant du bac d'alimentation"}},
    {{"OutputFaceUp", "Les feuilles arrivent dans le bac de sortie face imprimée vers le HAUT"},
     {"OutputFaceDown", "Les feuilles arrivent dans le bac de sortie face imprimée vers le BAS"}},
    {{"BindingBook",
      "L'agrafage ou la reliure peuvent se faire aussi bien du côté court que du côté long des pages. Avec Veltrano, "
      "ce choix d'agrafage côté court ou côté long du livre est déterminé par l'orientation initiale de la page."},
     {"BindingTablet",
      "Vous voulez imprimer selon le format bloc-notes avec la reliure ou l'agrafage du côté court de la page. La "
      "présente option inversera le verso des pages à imprimer de façon qu'elles puissent être lues comme un "
      "calendrier."}},
};

constexpr const char* FeedTest =
    "Pour déterminer de quelle façon procède votre imprimante, vous pouvez faire le petit test d'impression "
    "suivant :\r\r"
    "1) placez une feuille de papier dans le bac d'alimentation de votre imprimante.\r"
    "2) Tracez au crayon une croix ou toute autre marque sur la face supérieure de la feuille (recto).\r"
    "3) créez un nouveau document dans Veltrano, et tapez quelques mots.\r"
    "4) faites apparaître la fenêtre de dialogue Imprimer (Fichier | Imprimer...)\r"
    "5) imprimez le document.\r\r"
    "Jetez un coup d'œil sur la page qui vient d'être imprimée.\r\r"
    "a) le texte du document s'est-il imprimé sur le côté de la feuille où vous aviez fait une croix ou une marque au "
    "crayon ? Alors, l'impression se fait sur le recto des feuilles provenant du bac d'alimentation.\r\r"
    "b) le texte du document s'est-il imprimé sur le côté vierge de la feuille (pas de croix ni de marque au crayon) ? "
    "Alors, l'impression se fait sur le verso des feuilles provenant du bac d'alimentation.";

class TTwoSidePrnOptFrm : public TQuestionForm {
 public:
  TTwoSidePrnOptFrm(const TPrinterDuplexInfo& info, std::u16string_view printer)
      : TQuestionForm(Quoted(printer) + " : options d'impression recto verso"), Info(info) {
    HelpContext = htBothSides;
    std::vector<TLayout> cells;
    for (size_t i = 0; i < rows_.size(); i++) {
      TRow& row = rows_[i] = {AddChoice(""), new TDrawing(this), AddParagraph(this, 340, 104, false)};
      row.Choice->SetWidth(ScaleDialogUnit(20));
      // A radio button can also report a click when it loses its tick, so the state is tested
      // first; otherwise the wrong answer could be stored.
      row.Choice->OnClick = [this, i](TComponent*) {
        if (rows_[i].Choice->GetChecked()) Choose(i == 1);
      };
      // The captured row is an element of the member array, not a local, so the reference stays
      // valid as long as the form.
      row.Picture->OnClick = row.Text->OnClick = [&row](TComponent*) { row.Choice->SetChecked(true); };
      cells.insert(cells.end(), {row.Choice, row.Picture, row.Text});
    }
    DlgButtons->AtLeft = {help_};
    DlgButtons->Back = back_;
    Arrange(InColumn({question_, InGrid(3, std::move(cells))}));
    // Needs both rows filled and the buttons in place, as it sets all of them.
    ShowPage(wpKind);
  }

  // A copy that changes with each click. The caller takes it over after OK and ignores it after a
  // cancel.
  TPrinterDuplexInfo Info;

 protected:
  void DlgButtonClick(TComponent* sender, int button) override {
    if (button != dbOk || IsLastPage()) return;
    // OK doubles as the button for the next page. Resetting the result keeps the form open until
    // the last page, where OK is left to close it.
    ModalResult = mrNone;
    // The feed page is tested first. Otherwise the page is wpKind, and its answer decides between
    // binding and feed.
    ShowPage(page_ == wpFeed ? wpOutput : Info.IsDuplex ? wpBinding : wpFeed);
  }

 private:
  bool IsLastPage() const { return page_ == wpOutput || page_ == wpBinding; }
  // Meaningful on the feed and output pages alone; the other two are handled before it is called.
  TFeedFlag FeedFlag() const { return page_ == wpFeed ? fcPrintsOnTop : fcComesOutFaceUp; }

  bool IsSecondChosen() const {
    // In FeedCode a set bit stands for the first answer, so the second one is chosen when the bit
    // is clear.
    return page_ == wpKind      ? Info.IsDuplex
           : page_ == wpBinding ? Info.Binding == bnTablet
                                : !(Info.FeedCode & FeedFlag());
  }
  void Choose(bool second) {
    if (page_ == wpKind) {
      Info.IsDuplex = second;
    } else if (page_ == wpBinding) {
      Info.Binding = second ? bnTablet : bnBook;
    } else {
      // One bit changes and the other is kept: "face down" on the output page clears
      // fcComesOutFaceUp without touching fcPrintsOnTop.
      Info.FeedCode = static_cast<uint8_t>(second ? Info.FeedCode & ~FeedFlag() : Info.FeedCode | FeedFlag());
    }
  }

  void ShowPage(TWizardPage page) {
    // Set before anything else, because the tests and the click handlers below work on the current
    // page.
    page_ = page;
    question_->SetCaption(page == wpBinding
                              ? "Les imprimantes duplex impriment recto verso de deux manières différentes. Veuillez "
                                "sélectionner l'option adéquate ci-dessous :"
                              : "Afin d'imprimer les pages dans l'ordre souhaité, Veltrano a besoin des précisions "
                                "suivantes concernant cette imprimante (veuillez sélectionner l'option adéquate "
                                "ci-dessous) :");
    for (size_t i = 0; i < rows_.size(); i++) {
      rows_[i].Picture->Show(Answers[page][i].Picture);
      rows_[i].Text->SetCaption(Answers[page][i].Text);
    }
    // The bool serves as index: false is row 0, true is row 1.
    TRadioButton* chosen = rows_[IsSecondChosen()].Choice;
    // If this raises a click, Choose writes back the answer just read, so nothing changes.
    chosen->SetChecked(true);
    SetActiveControl(chosen);
    back_->SetEnabled(page != wpKind);
    help_->SetVisible(page == wpFeed);
    DlgButtons->Row[dbOk]->SetCaption(IsLastPage() ? "OK" : "&Suite >");
  }

  struct TRow {
    TRadioButton* Choice;
    TDrawing* Picture;
    TLabel* Text;
  };
  std::array<TRow, 2> rows_;
  TWizardPage page_ = wpKind;
  TLabel* const question_ = AddParagraph(this, 500, 56, true);
  TButton* const help_ = AddButton("&Aide...", [] { ShowInfo(FeedTest); });
  // Retraces the path: output goes back to feed, while feed and binding both came from the first
  // page.
  TButton* const back_ = AddButton("< &Retour", [this] { ShowPage(page_ == wpOutput ? wpFeed : wpKind); });
};

// --- The prompts

std::string DescribePass(int sheets, bool second, bool printsOnTop) {
  const std::string count = std::to_string(sheets);
  // The first pass takes blank sheets, so which side is printed doesn't matter yet.
  if (!second) {
    return "Veuillez placer " + count +
           " feuille(s) vierge(s) dans le bac d'alimentation de votre imprimante, puis appuyez sur OK.";
  }
  // The blank side must face the side the printer prints on: up when it prints on top, down
  // otherwise. Twelve sheets on a printer that prints underneath give "Quand le lot de 12
  // page(s)..." and "BAS".
  return (sheets == 1
              ? "Quand l'impression du premier côté sera achevée, veuillez replacer la ou les feuilles de papier"
              : "Quand le lot de " + count + " page(s) aura été imprimé, veuillez le replacer") +
         " dans le bac d'alimentation, côté non imprimé dirigé vers le " + (printsOnTop ? "HAUT" : "BAS") +
         ". Puis, appuyez sur OK.";
}

constexpr const char* TurningRemark =
    "Notez que selon la marque et le type de votre imprimante, ainsi que l'orientation (portrait ou paysage) du "
    "document en cours, il sera peut-être également nécessaire de faire pivoter le lot de feuilles de 180 degrés avant "
    "de le "
    "réinsérer dans le bac d'alimentation. Pour déterminer quelle est la méthode appropriée à votre imprimante, nous "
    "vous suggérons de faire de courts tests d'impression préalables avec des documents en orientation portrait et "
    "paysage.";

}  // namespace

bool EditTwoSideOptions(TPrinterDuplexInfo& info, std::u16string_view printer) {
  TTwoSidePrnOptFrm form(info, printer);
  if (form.ShowModal() != mrOk) return false;
  // The caller's settings are written on OK alone, so a cancelled wizard leaves them unchanged.
  info = form.Info;
  return true;
}

bool AskTwoSidePass(std::u16string_view printer, int sheets, bool secondPass, const TPrinterDuplexInfo& info) {
  TQuestionForm form("Impression recto verso (" + WideToUtf8(printer) + ")");
  form.HelpContext = htBothSides;
  const bool onTop = info.FeedCode & fcPrintsOnTop;
  auto* picture = new TDrawing(&form);
  // Picture and text both follow secondPass and onTop, and so show the same way of feeding the
  // sheets.
  picture->Show(!secondPass ? "FeedBlankSheets" : onTop ? "FeedBlankSideUp" : "FeedBlankSideDown");
  TLabel* text = AddParagraph(&form, 320, 96, true);
  text->SetCaption(DescribePass(sheets, secondPass, onTop));
  // Turning the sheets matters once one side is printed, so the remark is offered on the second
  // pass.
  if (secondPass)
    form.DlgButtons->AtLeft = {form.AddButton("&Remarque importante...", [] { ShowInfo(TurningRemark); })};
  form.Arrange(InRow({picture, text}));
  return form.ShowModal() == mrOk;
}
