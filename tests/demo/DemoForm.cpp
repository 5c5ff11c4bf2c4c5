/*
 * Builds a window whose pages hold one sample or more of the framework's controls, menus and
 * dialogs, set to states worth looking at. The constructor loads the menus, then has each page
 * function create its controls and hand back a TLayout, and arranges these together. Afterwards
 * everything happens in handlers, which mostly report through Tell what was clicked or chosen.
 * They capture pointers to controls by value, since the local variables of a page function are
 * gone by the time a handler runs. The graphics, controls and menus must have been started before
 * the form is constructed, and stopped only after it is destroyed.
 */
#include "tests/demo/DemoForm.h"

#include "foundation/core/Errors.h"
#include "foundation/settings/GeneralOptions.h"
#include "foundation/settings/LastChoices.h"
#include "foundation/text/Encoding.h"
#include "platform/Look.h"
#include "tests/demo/LookSheet.h"
#include "ui/framework/App.h"
#include "ui/framework/Glyphs.h"
#include "ui/framework/controls/AdvComboBox.h"
#include "ui/framework/controls/HotKeyField.h"
#include "ui/framework/controls/Panels.h"
#include "ui/framework/controls/RangeBars.h"
#include "ui/framework/controls/SpeedButton.h"
#include "ui/framework/controls/Tabs.h"
#include "ui/framework/controls/TreeView.h"
#include "ui/framework/dialogs/ColorDialog.h"
#include "ui/framework/dialogs/FileDialogs.h"
#include "ui/framework/dialogs/MessageBoxes.h"
#include "ui/framework/forms/PopupForms.h"
#include "ui/framework/menus/MenuResources.h"
#include "ui/framework/viewers/RichViewer.h"

namespace {

// Serves any control that has Items and SetItemIndex, here combo boxes and a list box. It returns
// the control with its own type, so that creating and filling fit into one expression. The index
// counts from 0, so 3 selects "Avril".
template <typename T>
T* WithMonths(T* control) {
  control->Items.SetText(
      "Janvier\nFévrier\nMars\nAvril\nMai\nJuin\nJuillet\nAoût\nSeptembre\nOctobre\nNovembre\nDécembre");
  control->SetItemIndex(3);
  return control;
}

// Opens another of its kind, as deep as one likes.
class TNestedForm : public TStdDlgForm {
 public:
  // The depth is copied into the handler, which opens the next level with depth + 1. That form is
  // a temporary and lives until its ShowModal returns, so the levels end from the innermost
  // outwards, and each open one keeps its place on the stack.
  explicit TNestedForm(int depth) {
    SetCaption("Niveau " + std::to_string(depth));
    auto* number = new TUpDownEdit(this);
    auto* deeper = new TButton(this);
    deeper->SetCaption("&Une autre...");
    deeper->OnClick = [depth](TComponent*) { TNestedForm(depth + 1).ShowModal(); };
    Arrange(InRow({Label("&Nombre de 0 à 1 :"), number, deeper}));
  }
};

// Takes the dialog by reference to the base, so that a TSaveDialog can be passed as well and keeps
// its own type. Only FileName is reported, even when several files were selected; a cancelled
// dialog gives the fixed text.
std::string ChooseFile(TOpenDialog&& dialog) {
  // Captions and patterns alternate between the bars, so this makes three kinds of file.
  dialog.Filter = "Documents RTF (*.rtf)|*.rtf|Texte (*.txt)|*.txt|Tous les fichiers|*.*";
  dialog.MultiSelect = true;
  return dialog.Execute() ? WideToUtf8(dialog.FileName) : "aucun fichier";
}

}  // namespace

TDemoForm::TDemoForm() {
  App->MainForm = this;
  SetCaption("Démonstration");
  SetBorderStyle(bsSizeable);
  SetAutoScroll(false);
  AddMenu();
  // The elements of a braced list are evaluated from left to right, so the pages and their
  // controls are created in the order of the tabs.
  Arrange(InColumn({InPages(new TPageControl(this), {{"Champs", FieldsPage()},
                                                     {"Listes", ListsPage()},
                                                     {"Textes", TextsPage()},
                                                     {"Barres et cadres", BarsPage()},
                                                     {"Dialogues", DialogsPage()},
                                                     {"Dessin", new TLookSheet(this)}}),
                    new TBevel(this, bsTopLine), last_}));
}

// The items found by number are used without a test for null, so the MAIN resource must contain
// 180, 120, 160, 240 and 290. Each of them shows another state: a shortcut after the tab, default,
// disabled, checked, and with a glyph.
void TDemoForm::AddMenu() {
  auto* menu = new TMainMenu;
  LoadMenuResource(*menu, "MAIN");
  FindMenuItemByCommand(*menu, 180)->SetCaption("Enre&gistrer\tCtrl+S");
  FindMenuItemByCommand(*menu, 120)->SetDefault(true);
  FindMenuItemByCommand(*menu, 160)->SetEnabled(false);
  FindMenuItemByCommand(*menu, 240)->SetChecked(true);
  FindMenuItemByCommand(*menu, 290)->GlyphIndex = glSpelling;
  // Picks the menu items from all that the form owns at this moment. An item with a submenu is
  // passed over, since it only opens its children. The caption is read at the click, so a later
  // change of it is reported correctly.
  for (TComponent* component : GetOwned()) {
    auto* item = dynamic_cast<TMenuItem*>(component);
    if (item && !item->GetCount()) item->OnClick = [this, item](TComponent*) { Tell("Menu : " + item->GetCaption()); };
  }
  SetMenu(menu);
  // The popup menu has to be set before the next line can fill it through GetContextMenu. It is
  // filled after the loop above, so its items get no handler from there. The "Menu" button of
  // BarsPage opens this same menu.
  SetPopupMenu(new TPopupMenu(this));
  LoadMenuResource(*GetContextMenu(), "CLIPBRD");
}

TLayout TDemoForm::FieldsPage() {
  auto* text = Captioned<TEdit>("Une ligne de texte");
  text->Hint = "Une info-bulle : quelques mots qui disent à quoi sert ce que la souris survole.";
  auto* locked = Captioned<TEdit>("Désactivé");
  locked->SetEnabled(false);
  auto* secret = Captioned<TEdit>("sésame");
  secret->SetPasswordChar(u'•');
  auto* length = new TUpDownEdit(this);
  length->SetTailString(" cm");
  // The upper limit comes before the value, so that 250 is within the range when it is set.
  length->Max = 2000;
  length->SetValue(250);
  auto* memo = Captioned<TMemo>("Plusieurs lignes.\r\nLa deuxième est assez longue pour passer à la suivante.");
  memo->SetScrollBars(ssVertical);
  auto* portrait = Captioned<TRadioButton>("&Portrait");
  portrait->SetChecked(true);
  auto* mixed = Captioned<TCheckBox>("Trois état&s");
  // The grayed state is the third one; it has to be allowed for the user to come back to it by
  // clicking.
  mixed->AllowGrayed = true;
  mixed->SetState(cbGrayed);
  auto* unavailable = Captioned<TCheckBox>("Indisponible");
  unavailable->SetEnabled(false);
  // The grid has two columns, so labels and fields must alternate. The ampersands mark the access
  // keys, which should differ within a page; the disabled field has none, as it could not take the
  // focus.
  return InColumn({InRow({InGrid(2, {Label("Te&xte :"), text, Label("Désactivé :"), locked, Label("&Mot de passe :"),
                                     secret, Label("Lar&geur :"), length, Label("Ra&ccourci :"), new THotKey(this)}),
                          TLayout(memo).Widening()}),
                   InRow({InGroup("Orientation", InColumn({portrait, Captioned<TRadioButton>("Pa&ysage"),
                                                           Captioned<TRadioButton>("A&u mieux")})),
                          InGroup("Options", InColumn({Captioned<TCheckBox>("&Recto verso"), mixed, unavailable}))})});
}

TLayout TDemoForm::ListsPage() {
  auto* choice = WithMonths(new TComboBox(this));
  choice->SetStyle(csDropDownList);
  auto* previewed = WithMonths(new TAdvComboBox(this));
  // The hint gets its combo box as first argument and is not kept here. The function paints the
  // selected month in large letters each time it is called, so it always takes the current choice.
  // A negative font height means the height of the characters without the leading above them.
  new TComboBoxHint(previewed, LookPixels(180), LookPixels(50), [previewed](TComponent* sender) {
    auto& hint = static_cast<TComboBoxHint&>(*sender);
    hint.Canvas.Font.SetHeight(-LookPixels(24));
    hint.Canvas.TextOutW(LookPixels(10), hint.Canvas.TextTopInRect(hint.GetClientRect()),
                         previewed->GetSelectedTextW());
  });
  auto* editable = WithMonths(new TComboBox(this));
  // The list names its type because previewed is a TAdvComboBox, and a plain braced list of
  // different pointer types would not compile. The handlers come after WithMonths, so the first
  // selection is not reported.
  for (TComboBox* combo : std::initializer_list<TComboBox*>{editable, choice, previewed})
    combo->OnChange = [this, combo](TComponent*) { Tell("Choisi : " + combo->GetCaption()); };

  auto* list = WithMonths(new TListBox(this));
  list->SetMultiSelect(true);
  list->SelectAllKey = true;
  auto* tree = new TTreeViewEx(this);
  // Keys are handed out in one sequence and must be unique, because the selection is stored as a
  // key and looked up by it. The first part gets 0, its chapters 1, 3 and 5, and their summaries
  // 2, 4 and 6; the second part goes on with 7, and the last summary has 20.
  int key = 0;
  for (const char* part : {"Première partie", "Deuxième partie", "Annexes"}) {
    TTreeNodeEx& branch = tree->Root.Add(part, key++);
    for (const char* chapter :
         {"Introduction", "Un chapitre dont le titre ne tient pas dans la largeur", "Conclusion"}) {
      branch.Add(chapter, key).Add("Résumé", key + 1);
      key += 2;
    }
    // The parts stay open and show their chapters, while the summaries below these are folded
    // away.
    for (const auto& chapter : branch.Children) chapter->Collapsed = true;
  }
  // This is key 1, the first chapter of the first part. The handler uses the node it finds without
  // a test, so the selected key must belong to a node of the tree.
  tree->SelectedKey = tree->Root.Children[0]->Children[0]->Key;
  tree->OnChange = [this, tree](TComponent*) { Tell("Nœud : " + tree->Root.FindByKey(tree->SelectedKey)->Text); };
  return InColumn(
      {InGrid(2, {Label("&Mois :"), editable, Label("&Liste :"), choice, Label("Avec a&perçu :"), previewed}),
       InRow({InColumn({Label("Plu&sieurs :"), TLayout(list).Growing()}),
              InColumn({Label("A&rbre :"), TLayout(tree).Growing()})})});
}

TLayout TDemoForm::TextsPage() {
  auto* viewer = Captioned<TRichViewer>(
      "Un texte en ^bgras^b, en ^iitalique^i ou ^usouligné^u, qui passe à la ligne quand la fenêtre est trop étroite "
      "pour lui.^p^p^b^RRouge^d, ^Bbleu^A, ^Gvert^A, ^Cbleu barbeau^A et ^Dcramoisi^A.");
  viewer->SetHeight(LookPixels(84));
  auto* box = new THyperBox(this);
  // Some literals are cut in two because a hexadecimal escape takes every hex digit that follows:
  // joined, the 2 after \x02 and the C of "Cette" after \x0F would become part of the escape. Keep
  // the cuts when changing the text.
  std::string text = "\x16\x0CMise en forme\x0C\x16\x11" + MakeLinkText(1, "\x06") +
                     "\x0C Police\x0C\r\x15Le texte est en " +
                     "\x01\x02"
                     "2\x03\x04Ouvre le choix de la police\x04Liberation Serif, 12 points\x01, de couleur " +
                     MakeNumberMark(hmSwatch, RGB(200, 60, 40)) + MakeLinkText(3, "brique") +
                     ". \x0F"
                     "Cette remarque est en gris, et assez longue pour passer à la ligne suivante.\x0F\r" +
                     MakeLinkText(4, "\x09Suivre le curseur") + "\r" + MakeLinkText(5, "\x08Tout montrer") + "\x15\x11";
  // The folders get the links 11 to 22, clear of the low numbers used above, so that the number
  // reported by the click handler tells which link it was.
  for (int i = 1; i <= 12; ++i)
    text += MakeNumberMark(hmGlyph, glFolder) + " " + MakeLinkText(10 + i, "Dossier " + std::to_string(i)) + "\r";
  box->SetCaption(text);
  box->OnLinkClick = [this](THyperBoxHLink link, POINT, bool) { Tell("Lien " + std::to_string(link.Id)); };
  return InColumn({viewer, TLayout(box).Growing()});
}

TLayout TDemoForm::BarsPage() {
  auto* progress = new TProgressBar(this);
  progress->SetParams(4, 0, 10);
  auto* track = new TTrackBar(this);
  track->SetPosition(4);
  // Both bars start at 4, and the progress bar then follows the track bar. Its range is 0 to 10.
  track->OnChange = [=](TComponent*) { progress->SetPosition(track->GetPosition()); };
  auto* scroll = new TScrollBar95(this);
  scroll->LargeChange = scroll->GetPageSize();
  scroll->OnChange = [this, scroll](TComponent*) { Tell("Position " + std::to_string(scroll->GetPosition())); };

  auto* sticky = Captioned<TSpeedButton>("Enfoncé");
  sticky->SetDown(true);
  // The button does not stay down by itself here: each click reverses the state, starting from
  // down.
  sticky->OnClick = [sticky](TComponent*) { sticky->SetDown(!sticky->GetDown()); };
  auto* flat = Captioned<TSpeedButton>("Plat");
  flat->SetFlat(true);
  flat->OnDrawGlyph = [](TSpeedButton* button, const RECT& box) { DrawGlyph(button->Canvas, box, glSound); };
  auto* dropping = Captioned<TSpeedButton>("Menu");
  dropping->DropArrow = true;
  dropping->OnClick = [this, dropping](TComponent*) {
    // The lower left corner of the button, turned into screen coordinates because Popup places the
    // menu on the screen. PopupComponent is set before the menu opens, as it tells which control
    // the menu was opened for.
    const POINT below = dropping->ClientToScreen({0, dropping->GetHeight()});
    GetContextMenu()->PopupComponent = dropping;
    GetContextMenu()->Popup(below.x, below.y);
  };
  for (TSpeedButton* button : {sticky, flat, dropping}) button->SetWidth(LookPixels(84));

  auto* panel = Captioned<TPanel>("Panneau");
  auto* image = new TImage(this);
  image->Picture.SetGraphic(&GetPositionSample(4));
  image->SetCenter(true);
  auto* painted = new TPaintBox(this);
  // The colours are asked for at each painting and not kept, so a repaint uses those of the
  // current look.
  painted->OnPaint = [painted](TComponent*) {
    FillRoundRect(painted->Canvas.GetHandle(), painted->GetClientRect(), LookPixels(24), Look().Hot, Look().Accent);
  };
  for (TControl* control : std::initializer_list<TControl*>{panel, image, painted})
    control->SetSize(LookPixels(100), LookPixels(70));
  auto* tabs = new TTabControl(this);
  tabs->Tabs.SetText("Jour\nSemaine\nMois");
  tabs->SetSize(LookPixels(300), LookPixels(26));
  return InColumn({InGrid(2, {Label("&Curseur :"), TLayout(track).Widening(), Label("Avancement :"), progress,
                              Label("Défilement :"), scroll, Label("Boutons :"), InRow({sticky, flat, dropping}),
                              Label("Onglets :"), tabs, Label("Cadres :"), InRow({panel, image, painted})})});
}

// Makes a button that runs the action and reports the text it returns. The action is moved into
// the handler and lives as long as that does. If it throws, Tell is not reached and the exception
// leaves the handler.
TLayout TDemoForm::Action(std::string_view caption, std::function<std::string()> action) {
  auto* button = Captioned<TButton>(caption);
  button->OnClick = [this, action = std::move(action)](TComponent*) { Tell("Réponse : " + action()); };
  return TLayout(button).Widening();
}

TLayout TDemoForm::DialogsPage() {
  // The inner function copies the pointers to the texts and not the characters, so only literals
  // or other lasting strings may be passed.
  const auto box = [this](const char* caption, const char* text, TMessageKind kind, TMessageButtons buttons) {
    return Action(caption, [=] { return std::to_string(ShowMessageBox(text, kind, buttons)); });
  };
  const auto optional = [this](const char* caption, int message) {
    return Action(caption, [=] {
      return std::to_string(ShowOptionalMessage("Continuer ?", bkConfirmation, TOptionalMessage(message)));
    });
  };
  // Sets all the stored answers of optional messages back to 0, not just those of the two messages
  // offered on this page.
  const auto reset = [] {
    LastChoices.OptMsgAnswers.fill(0);
    return "oubliées";
  };
  const auto folder = [] {
    std::u16string path;
    return BrowseForFolder({}, path) ? WideToUtf8(path) : "aucun dossier";
  };
  // The colour is reported as one decimal number with red in the lowest byte: RGB(30, 120, 200) is
  // 30 + 120 * 256 + 200 * 65536 = 13137950.
  const auto color = [] {
    TColorDialog dialog{RGB(30, 120, 200)};
    return dialog.Execute() ? std::to_string(dialog.Color) : "aucune couleur";
  };
  // Show returns at once, unlike ShowModal, so the form must outlive this function and is created
  // with new. The answer is reported while it is still open.
  const auto popup = [this] {
    auto* form = new TPopupStayOnTopForm(this);
    auto* panel = CreateControl<TPanel>(form);
    panel->SetCaption("Cliquez ailleurs.");
    panel->SetBevelOuter(bvNone);
    panel->SetAlign(alClient);
    // The middle third of the window's width, starting at half its height: over a window 900 wide
    // it begins 300 from the left and is 300 wide.
    form->SetBounds(GetLeft() + GetWidth() / 3, GetTop() + GetHeight() / 2, GetWidth() / 3, LookPixels(60));
    form->Show();
    return "ouverte";
  };
  // The buttons are single bits, so 2 * bbHelp - 1 sets bbHelp and every bit below it. The
  // function that throws has to name its return type, since one without a return statement would
  // give void and not fit Action. The stacked forms begin at level 1, and their result is reported
  // once the outermost is closed.
  return InColumn(
      {InGroup(
           "Messages",
           InGrid(3, {box("A&vertissement", "La première ligne.\r\rLettres & enveloppes.", bkWarning, bbOk | bbCancel),
                      box("E&rreur", "Le disque est plein.", bkError, bbAbort | bbRetry | bbIgnore),
                      box("I&nformation", "Le document est enregistré.", bkInformation, bbOk),
                      box("&Question", "Voulez-vous tout remplacer ?", bkConfirmation, bbYes | bbNo | bbCancel),
                      box("Onze &boutons", "Sans icône.", bkPlain, TMessageButtons(2 * bbHelp - 1)),
                      Action("E&xception", []() -> std::string { throw Exception("Une erreur inattendue."); }),
                      optional("Question fac&ultative", 3), optional("&Message facultatif", 21),
                      Action("Oublier les réponses", reset)})),
       InGroup("Autres fenêtres",
               InGrid(3, {Action("&Lire un fichier...", [] { return ChooseFile(TOpenDialog()); }),
                          Action("Enre&gistrer...", [] { return ChooseFile(TSaveDialog()); }),
                          Action("Do&ssier...", folder), Action("&Couleur...", color),
                          Action("Em&pilées...", [] { return std::to_string(TNestedForm(1).ShowModal()); }),
                          Action("Surgissante", popup)}))});
}
