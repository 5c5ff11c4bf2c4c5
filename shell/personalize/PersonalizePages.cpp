// What stands on the wizard's pages: each control with the setting that it shows and changes.
#include "commands/Commands.h"
#include "commands/keys/ValueHotKeys.h"
#include "commands/toolbars/ToolbarManager.h"
#include "foundation/files/Environment.h"
#include "foundation/files/Files.h"
#include "foundation/managers/Fonts.h"
#include "foundation/settings/ColorModes.h"
#include "foundation/settings/FileOptions.h"
#include "foundation/settings/ViewOptions.h"
#include "foundation/sounds/SoundManager.h"
#include "platform/Look.h"
#include "platform/System.h"
#include "shell/docbar/DocBarLayout.h"
#include "shell/personalize/PersonalizeForm.h"
#include "ui/ViewCommandIds.h"
#include "ui/board/Panes.h"
#include "ui/dialogs/files/DocumentDialogs.h"
#include "ui/dialogs/options/InterfaceColor.h"
#include "ui/framework/controls/AdvComboBox.h"

namespace {

// The list of sizes runs over this range, so entry 0 is 8 pt and entry 8 is 16 pt.
constexpr int SmallestPoints = 8, LargestPoints = 16;

TToolbarSettings& Toolbars() { return GetToolbarManager().CurrentSettings(); }
// Depends on the mode in force: after a change of mode the same call gives another scheme, so the
// reference mustn't be kept across one.
TColorScheme& CurrentScheme() { return ColorModes().Modes[ColorModes().Current].Scheme; }

// The pointer to member picks the field, and the cast turns the int that Choice hands over back
// into the field's type. The layout is applied last, when both fields are set.
template <class TField>
void ChangeToolbars(TField TToolbarSettings::*field, int value) {
  Toolbars().*field = static_cast<TField>(value);
  Toolbars().Customised = true;
  ApplyToolbarLayout();
}

// Changes the one bit and keeps the rest: with flags 0101 and flag 0010, on gives 0111 and off
// gives 0101.
void SetFlag(uint32_t& flags, uint32_t flag, bool on) { flags = on ? flags | flag : flags & ~flag; }

// The typewriter isn't offered where the user has a scheme of his own, which it would replace.
bool OffersTypewriter() {
  // Two things must hold: the scheme's file exists in the user's folder, and the settings name no
  // scheme or this very one, as they do once the typewriter has been turned on.
  const std::u16string& scheme = SoundManager().Settings.SchemePath;
  return GetFileInfo(GetAppFolder(UserFolder).append(BasicSchemeName)).Exists &&
         (scheme.empty() || ExtractFileName(scheme) == BasicSchemeName);
}

void SetTypewriter(bool on) {
  TSoundSettings& sounds = SoundManager().Settings;
  sounds.SchemePath = on ? BasicSchemeName : u"";
  // Sounds listed as disabled would stay silent in the new scheme, so the list is emptied. A
  // cancelled wizard brings it back, since its caller has saved the sound settings as a whole.
  if (on) sounds.Disabled.clear();
  SoundManager().LoadScheme();
}

// A template so that the list of fonts can be a TAdvComboBox with the same style and width. In
// this style the user picks but can't type, so a choice is always a position in Items.
template <class TList = TComboBox>
TList* NewList(TComponent* owner) {
  auto* list = new TList(owner);
  list->SetStyle(csDropDownList);
  list->SetWidth(ScaleDialogUnit(240));
  return list;
}

void PaintFontName(TComponent* sender) {
  // The cast isn't checked, so this may only be given to a TComboBoxHint as its painter.
  auto& hint = *static_cast<TComboBoxHint*>(sender);
  const std::u16string name = hint.Combo->GetSelectedTextW();
  TCanvas& canvas = hint.Canvas;
  canvas.Font.SetNameW(name);
  canvas.Font.SetSize(LargestPoints);
  canvas.Font.SetColor(static_cast<TColor>(Look().Text));
  canvas.FillRectWithColor(static_cast<TColor>(Look().Field), hint.GetClientRect());
  canvas.Brush.SetStyle(bsClear);
  const int margin = LookPixels(10);
  // The margin is taken off on both sides: at a width of 260 and a margin of 10, a name longer
  // than 240 is shortened.
  canvas.TextOutW(margin, canvas.TextTopInRect(hint.GetClientRect()),
                  canvas.EllipsizeTextW(WithKey(name, {TValueHotKey::FontName, name}), hint.GetWidth() - 2 * margin));
}

}  // namespace

// Called once for each page by the constructor. The getters and setters given here are kept in
// handlers and showers_ and run long after this returns, so they must read the live settings at
// each call and may not capture a local variable by reference.
TLayout TPersonalizeForm::MakePage(TPage page) {
  switch (page) {
    // Choice works with ints, so the bool travels as 0 or 1: with ClassicToolbars set, the getter
    // gives 1 and the second button is checked.
    case pgStyle:
      return Explained(
          "Les barres d'outils cloisonnées rangent les boutons par thèmes, sur plusieurs lignes. La barre classique "
          "aligne les plus courants et prend moins de place.",
          {Choice(
              "Style", {{"&Cloisonné", false}, {"Cl&assique", true}}, [] { return ViewOptions.ClassicToolbars; },
              [](int classic) { ExecuteCommand(classic ? cmClassicToolbars : cmPartitionedToolbars); })});
    case pgButtons:
      return Explained(
          "De grands boutons sont plus faciles à viser ; de petits laissent plus de place au texte.",
          {InRow({Choice(
                      "Taille", {{"&Petits", 0}, {"&Normaux", 1}, {"&Grands", 2}}, [] { return Toolbars().ButtonSize; },
                      [](int size) { ChangeToolbars(&TToolbarSettings::ButtonSize, size); }),
                  Choice(
                      "Espacement", {{"&Compact", true}, {"Nor&mal", false}}, [] { return Toolbars().CompactSpacing; },
                      [](int compact) { ChangeToolbars(&TToolbarSettings::CompactSpacing, compact); })})});
    case pgDocBar: {
      // The getter returns the masked bits, and the conversion to bool makes true of anything but
      // zero, whichever bit the flag is.
      TCheckBox* notForOne = Check(
          "&Pas de barre des documents pour un seul document", [] { return ViewOptions.Flags & voHideDocBarForOne; },
          [](bool on) { SetFlag(ViewOptions.Flags, voHideDocBarForOne, on); });
      // Check has no parameter like the wanted of Choice, so the box gets a second shower, which
      // hides it while the bar is off.
      showers_.push_back([notForOne] { notForOne->SetVisible(ViewOptions.DocBarShown); });
      return Explained("Chaque document ouvert y a son bouton : un clic suffit pour passer de l'un à l'autre.",
                       {Check(
                            "&Afficher la barre des documents", [] { return ViewOptions.DocBarShown; },
                            [](bool on) { ViewOptions.DocBarShown = on; }),
                        Choice(
                            "Position",
                            {{"&Haut", dpTop},
                             {"&Bas", dpBottom},
                             {"&Gauche", dpLeft},
                             {"&Droite", dpRight},
                             {"I&ntégrée dans les barres d'outils", dpToolbars}},
                            [] { return ViewOptions.DocBarPlace; },
                            [](int place) { ViewOptions.DocBarPlace = TDocBarPlace(place); }, &ViewOptions.DocBarShown),
                        notForOne});
    }
    // The box is read from the command's check state. Unticking it runs the command that shows the
    // toolbars, not the hiding one a second time.
    case pgAutoHide:
      return Explained(
          "Les barres d'outils peuvent s'effacer pendant que vous écrivez. Elles reviennent dès que la souris "
          "s'approche de leur place.",
          {Check(
              "Barres d'outils &masquées automatiquement", [] { return GetCheckState(cmAutoHideToolbars) == csOn; },
              [](bool on) { ExecuteCommand(on ? cmAutoHideToolbars : cmShowToolbars); })});
    case pgBoard:
      return Explained(
          "À côté de la page, il montre les titres, les signets, les styles et les résultats des recherches.",
          {Check(
               "&Afficher le pupitre de commande", [] { return ViewOptions.ControlBoardShown; },
               [](bool on) { ViewOptions.ControlBoardShown = on; }),
           Choice(
               "Position", {{"&Gauche", bmLeft}, {"&Droite", bmRight}, {"G&auche && Droite", bmBoth}},
               [] { return ViewOptions.BoardMode; }, [](int mode) { SetBoardMode(TBoardMode(mode)); },
               &ViewOptions.ControlBoardShown)});
    case pgColors:
      return MakeColorsPage();
    case pgRulers: {
      TCheckBox* rulers = AddCheck("&Afficher les règles");
      // Connected by hand and not through Check, because the box can have a third state. A click
      // gives both rulers the same value, so the grey state ends with it.
      rulers->OnClick = [this, rulers](TComponent*) {
        ControlChange([&] { NormalControls.HorizontalRuler = NormalControls.VerticalRuler = rulers->GetChecked(); });
      };
      showers_.push_back([rulers] {
        // Counts the visible rulers: two tick the box, one makes it grey, none clears it.
        const int shown = NormalControls.HorizontalRuler + NormalControls.VerticalRuler;
        rulers->SetState(shown == 2 ? cbChecked : shown == 1 ? cbGrayed : cbUnchecked);
      });
      return Explained("Les règles servent à déplacer les marges, les retraits et les tabulations avec la souris.",
                       {rulers});
    }
    case pgText:
      return MakeTextPage();
    // Stands for pgBackups, the only page without a case of its own. A page added to TPage would
    // get these controls too until it has its case.
    default: {
      // The dialog runs within ControlChange, so the page is shown again afterwards and its box
      // agrees with the flag, whatever was chosen there.
      TButton* more =
          AddButton("&Personnaliser...", [this] { ControlChange([] { ExecuteBackupDialog(LoadSaveOptions); }); });
      // Ticking the box leads through ControlChange to ShowPage, so the button is enabled or
      // greyed at once.
      showers_.push_back([more] { more->SetEnabled(LoadSaveOptions.Flags & lfBackups); });
      return Explained(
          "Quand vous enregistrez un document, Veltrano peut garder ses versions précédentes, pour que vous puissiez "
          "y revenir.",
          {Check(
               "&Création automatique de sauvegardes", [] { return LoadSaveOptions.Flags & lfBackups; },
               [](bool on) { SetFlag(LoadSaveOptions.Flags, lfBackups, on); }),
           more});
    }
  }
}

TLayout TPersonalizeForm::MakeColorsPage() {
  TComboBox *modes = NewList(this), *schemes = NewList(this);
  // The position in this list is used as the index of the mode, so the names must stay in the
  // order of ColorModes().Modes.
  for (const char* name : {"Clair", "Sombre", "Perso"}) modes->Items.Add(name);
  Connect(
      modes, [] { return ColorModes().Current; },
      [](int mode) {
        ColorModes().Current = static_cast<uint8_t>(mode);
        // The desktop counts as 0 or 1. On a dark one, choosing entry 1 keeps the flag and entry 0
        // clears it; entry 2 matches neither and clears it in any case. A flag that is off stays
        // off.
        ColorModes().FollowSystem &= mode == int{DesktopIsDark()};  // else the next start would undo the choice
        ApplyColorMode();
      });
  // The handlers below refer to this list after the method has ended, so it must outlive the form
  // and keep its order: a position in the box is an index in it.
  const std::vector<TNamedScheme>& known = GetBuiltinColorSchemes();
  for (const TNamedScheme& scheme : known) schemes->Items.Add(scheme.Name);
  Connect(
      schemes,
      [&known] {
        const auto same = std::ranges::find(known, CurrentScheme(), &TNamedScheme::Scheme);
        // A scheme that equals none of the known ones, such as one with a single colour altered,
        // gives -1 and leaves the box without a selection.
        return same == known.end() ? -1 : static_cast<int>(same - known.begin());
      },
      [&known](int index) {
        // Replaces the scheme of the current mode alone; the other modes keep theirs.
        CurrentScheme() = known[static_cast<size_t>(index)].Scheme;
        ApplyColorMode();
      });
  auto* color = new TGUIColorPalComboBox(this);
  // This box has no getter here, so it is painted anew at each show, which lets it follow a change
  // of mode made in the list above it.
  showers_.push_back([color] { color->Invalidate(); });
  return Explained(
      "Chaque mode a sa couleur pour l'interface et son jeu de couleurs pour les documents.",
      {Labelled({{"&Mode :", modes}, {"Couleur de l'&interface :", color}, {"&Jeu de couleurs :", schemes}}),
       Check(
           "Clair ou sombre comme le &bureau", [] { return ColorModes().FollowSystem; },
           [](bool on) {
             ColorModes().FollowSystem = on;
             // Turning the box on brings in the desktop's colours at once; turning it off changes
             // just the flag, and the mode in force stays.
             if (on) ExecuteCommand(cmAutomaticColors);
           })});
}

TLayout TPersonalizeForm::MakeTextPage() {
  auto* faces = NewList<TAdvComboBox>(this);
  faces->DropDownCount = 16;
  new TComboBoxHint(faces, ScaleDialogUnit(260), ScaleDialogUnit(56), PaintFontName);
  for (const TRegFont* font : FontManager->GetOfferedFonts()) faces->Items.AddW(font->Name);
  // The current font may be missing from the offered ones. It is then put at the top, so that the
  // getter finds it and the box isn't empty.
  if (const std::u16string& usual = FontManager->FontOf(font_)->Name; faces->Items.IndexOfW(usual) < 0)
    faces->Items.InsertW(0, usual);
  Connect(
      faces, [this, faces] { return faces->Items.IndexOfW(FontManager->FontOf(font_)->Name); },
      [this, faces](int index) {
        // font_ holds a handle, so the chosen name is looked up first. Only the form's copy and
        // the sample text change; the caller stores the font once the wizard is finished.
        font_[cpFont] = FontManager->GetRegFont(faces->Items.GetW(index))->Handle();
        demonstration_.ApplyDemoFont(font_);
      });
  TComboBox* sizes = NewList(this);
  for (int points = SmallestPoints; points <= LargestPoints; points++) sizes->Items.Add(std::to_string(points) + " pt");
  Connect(
      sizes,
      [this] {
        // Sizes are kept in half points: 24 is 12 pt and gives entry 12 - 8 = 4. An odd value such
        // as 21, or one outside 16 to 32, has no entry and gives -1.
        const int size = font_[cpSize];
        return size % 2 == 0 && size >= 2 * SmallestPoints && size <= 2 * LargestPoints ? size / 2 - SmallestPoints
                                                                                        : -1;
      },
      [this](int index) {
        // The way back: entry 4 gives 2 * (8 + 4) = 24.
        font_[cpSize] = 2 * (SmallestPoints + index);
        demonstration_.ApplyDemoFont(font_);
      });
  TCheckBox* sounds = Check(
      "&Associer la frappe au clavier à des sons de machine à écrire",
      [] { return SoundManager().HasEventSound(esKey); }, SetTypewriter);
  sounds->SetVisible(OffersTypewriter());
  return Explained("Choisissez la police de vos nouveaux documents.",
                   {Labelled({{"&Police :", faces}, {"Tai&lle :", sizes}}), sounds});
}

// --- Controls that stand for a setting

TLayout TPersonalizeForm::Explained(std::string_view text, std::vector<TLayout> controls) {
  TLabel* label = AddText(text, PageWidth);
  // The extra height leaves a gap between the explanation and the first control.
  label->SetHeight(label->GetHeight() + LookPixels(6));
  controls.insert(controls.begin(), label);
  return InColumn(std::move(controls));
}

TLayout TPersonalizeForm::Labelled(std::vector<std::pair<const char*, TWinControl*>> fields) {
  std::vector<TLayout> cells;
  for (const auto& [caption, field] : fields) {
    TLabel* label = Label(caption);
    // A label can't take the focus, so the key marked in its caption is passed on to the field
    // beside it.
    label->SetFocusControl(field);
    cells.insert(cells.end(), {label, field});
  }
  // The cells alternate between label and field, so three fields make six cells and the grid gets
  // three rows of two.
  return InGrid(2, std::move(cells));
}

// Ties a box to a setting both ways: a click hands its state to set, and each ShowPage reads it
// back through get. If set leaves the setting unchanged, the box returns to what get says.
TCheckBox* TPersonalizeForm::Check(std::string_view caption, std::function<bool()> get, std::function<void(bool)> set) {
  TCheckBox* box = AddCheck(caption);
  // The outer lambda copies box and set, as the parameters are gone when the click comes. The
  // inner one may use references, since ControlChange runs it before it returns.
  box->OnClick = [=, this](TComponent*) { ControlChange([&] { set(box->GetChecked()); }); };
  showers_.push_back([=] { box->SetChecked(get()); });
  return box;
}

TLayout TPersonalizeForm::Choice(std::string_view title, std::vector<std::pair<const char*, int>> values,
                                 std::function<int()> get, std::function<void(int)> set, const bool* wanted) {
  auto* group = new TGroupBox(this);
  group->SetCaption(title);
  // The pointer is kept and read at each show, so the flag must outlive the form; both callers
  // that pass one give a field of ViewOptions.
  if (wanted) showers_.push_back([=] { group->SetVisible(*wanted); });
  std::vector<TLayout> buttons;
  for (const auto& entry : values) {
    const int value = entry.second;
    TRadioButton* button = AddChoice(entry.first);
    button->OnClick = [=, this](TComponent*) { ControlChange([&] { set(value); }); };
    // Each button compares the setting with its own value, so a setting that matches none leaves
    // the whole group unchecked.
    showers_.push_back([=] { button->SetChecked(get() == value); });
    buttons.push_back(button);
  }
  return TLayout(group, InColumn(std::move(buttons)));
}

// Here get and set deal in positions in the list, not in values as with Choice; each caller
// translates them itself, and get may return -1 for no selection.
void TPersonalizeForm::Connect(TComboBox* list, std::function<int()> get, std::function<void(int)> set) {
  list->OnChange = [=, this](TComponent*) {
    // Without a selection the index is -1, which the setters would use to look up an entry, so
    // such a change isn't passed on.
    if (list->GetItemIndex() >= 0) ControlChange([&] { set(list->GetItemIndex()); });
  };
  showers_.push_back([=] { list->SetItemIndex(get()); });
}
