// "Raccourcis clavier". It changes the keys that are in force; ShowHotKeysDialog takes that back when it is cancelled.
#include "commands/CommandTable.h"
#include "commands/formatting/FormatPalette.h"
#include "commands/keys/KeyOwners.h"
#include "foundation/core/Host.h"
#include "foundation/managers/Colors.h"
#include "foundation/managers/Fonts.h"
#include "foundation/settings/ColorModes.h"
#include "foundation/settings/GeneralOptions.h"
#include "foundation/text/CommandTexts.h"
#include "foundation/text/Encoding.h"
#include "foundation/text/Text.h"
#include "foundation/text/Units.h"
#include "platform/Look.h"
#include "ui/FileCommandIds.h"
#include "ui/HelpTopics.h"
#include "ui/ValueCommandIds.h"
#include "ui/dialogs/QuestionForm.h"
#include "ui/dialogs/keys/HotKeyDialogs.h"
#include "ui/framework/controls/HotKeyField.h"
#include "ui/framework/controls/ListBox.h"

namespace {

// The list of categories has those of the commands, then this one, then a category for each kind of value.
constexpr int AllCommands = CategoryCount, FirstValues = AllCommands + 1;
// ShowCategory casts a position in this array to TValueHotKey::TKind, so the names must stand in
// the order of that enum.
constexpr const char* ValueCategories[] = {"Polices", "Tailles de police", "Couleurs de police",
                                           "Couleurs de surlignage"};

// What a key can be given to: a command, or else a value.
struct TTarget {
  std::string Text;
  // Zero means that the target is a value. The methods below branch on this, so exactly one of
  // Command and Value counts.
  int Command = 0;
  TValueHotKey Value{};

  // For a value, Text is just the short label of the list, such as a size; messages need the
  // fuller wording.
  std::string Name() const { return Command ? Text : GetParamCommandText(Value); }
  // A command can have several keys, a value at most one. A zero from FindValueKey means none and
  // becomes an empty list.
  std::vector<TKeyWord> Keys() const {
    if (Command) return GetHotKeyManager().GetCommandKeys(Command);
    const TKeyWord key = GetHotKeyManager().FindValueKey(Value);
    return key ? std::vector{key} : std::vector<TKeyWord>();
  }
  // Values have no original keys, so restoring one amounts to taking its key away.
  std::vector<TKeyWord> DefaultKeys() const {
    return Command ? GetHotKeyManager().GetDefaultKeys(Command) : std::vector<TKeyWord>();
  }
  // The key is freed before it is given, so that its former owner doesn't keep it as well.
  void Give(TKeyWord key) const {
    FreeHotKey(key);
    if (Command) return AddCommandKey(Command, key);
    // Value itself is kept without a key; the new one goes into a copy. Restore depends on that.
    GetHotKeyManager().SetValueKey({Value.Kind, Value.Font, Value.Value, key});
  }
  // A value has no second key to tell apart, so the argument is ignored and its single key goes.
  void Remove(TKeyWord key) const {
    if (Command)
      RemoveCommandKey(Command, key);
    else
      Restore();
  }
  // Value was built without a key, so storing it as it is clears the one in force.
  void Restore() const {
    if (Command)
      RestoreCommandKeys(Command);
    else
      GetHotKeyManager().SetValueKey(Value);
  }
};

// Gives the commands of one category in their table order, or those of all categories sorted by
// name when asked for AllCommands.
std::vector<TTarget> ListCommandsOf(int category) {
  std::vector<TTarget> targets;
  for (int i = 0; i < CategoryCount; i++) {
    if (category != i && category != AllCommands) continue;
    for (const int id : GetCategoryCommands(i)) {
      // Commands that take a parameter get an empty name here and are dropped by the next test,
      // together with those that have no hint.
      const std::string name = id < cmFirstWithParam ? GetCommandHint(id, hfMayBeEmpty) : "";
      // A command may belong to several categories; in the full list it must appear once.
      if (!name.empty() && !std::ranges::count(targets, id, &TTarget::Command)) targets.push_back({name, id});
    }
  }
  if (category != AllCommands) return targets;
  // The texts are UTF-8 and are widened for the comparison. Equal names keep the order of their
  // categories.
  std::ranges::stable_sort(targets, [](const TTarget& a, const TTarget& b) {
    return CompareTextW(Utf8ToWide(a.Text), Utf8ToWide(b.Text)) < 0;
  });
  return targets;
}

// Text is what the list shows, while Value identifies the font, size or colour to the key manager.
// Command stays 0 in all of them.
std::vector<TTarget> ListValues(TValueHotKey::TKind kind) {
  std::vector<TTarget> targets;
  if (kind == TValueHotKey::FontName) {
    for (const TRegFont* font : FontManager->GetOfferedFonts())
      targets.push_back({WideToUtf8(font->Name), 0, {kind, font->Name}});
  } else if (kind == TValueHotKey::FontSize) {
    // Sizes are held in half points: 21 / 2.0 gives 10.5, where an integer division would show 10.
    for (const int32_t size : GeneralOptions.FontSizes)
      targets.push_back({DecimalText(size / 2.0) + " pt", 0, {kind, {}, size}});
  } else {
    for (const TDocColor color : ColorPalette) {
      // As a highlight the automatic colour means no highlight at all, so it gets another name
      // than as a font colour.
      const bool none = color == AutoColor && kind == TValueHotKey::Highlight;
      targets.push_back({none ? "Aucun(e)" : GetColorName(color), 0, {kind, {}, color}});
    }
  }
  return targets;
}

std::string InQuotes(const std::string& text) { return '"' + text + '"'; }
bool Confirm(const std::string& question) {
  return Host().ShowMessageBox(question, bkConfirmation, bbYes | bbNo) == mrYes;
}
void Inform(const std::string& text) { Host().ShowMessageBox(text, bkInformation, bbOk); }

// True when there is no obstacle, or the user lets the key's owner lose it.
bool MayGive(TKeyWord key, const TTarget& target) {
  const std::string name = InQuotes(target.Name()), theKey = "Le raccourci clavier " + InQuotes(HotKeyToText(key));
  // Anything above the low 16 bits makes the key a chord, pressed in two steps.
  if (key >> 16 && target.Command == cmNextMisspelling) {  // it must also work in the spelling menu
    std::string prefixes;
    for (const TKeyWord prefix : ChordPrefixes) prefixes += '\r' + HotKeyToText(prefix);
    Inform("L'opération " + name +
           " ne peut pas être associée à un raccourci clavier contenant l'un des éléments suivants :\r" + prefixes);
    return false;
  }
  // A reserved key is refused outright; a key that merely has an owner or opens a menu can still
  // be taken after a question.
  if (IsReservedHotKey(key)) {
    Inform(theKey + " est réservé. Veuillez choisir un autre raccourci.");
    return false;
  }
  const std::string owner = GetKeyOwnerName(key), menu = GetMenuOpenedBy(key);
  if (owner.empty() && menu.empty()) return true;
  // When the key both opens a menu and has an owner, the question names the menu.
  const std::string use =
      menu.empty() ? " est déjà attribué à la commande " + InQuotes(owner) : " ouvre le menu " + InQuotes(menu);
  return Confirm(theKey + use + ".\rVoulez-vous attribuer ce raccourci clavier à la commande " + name + " ?");
}

// Each row carries its key as its object, which is what the remove button reads back. The
// "Aucun(e)" row carries none, so ShowKeys disables that button when there are no keys.
void ShowKeysIn(TListBox& list, const std::vector<TKeyWord>& keys) {
  list.Items.Clear();
  for (const TKeyWord key : keys) list.Items.PutObject(list.Items.Add(HotKeyToText(key)), key);
  if (keys.empty()) list.Items.Add("Aucun(e)");
}

// Choosing a category fills targets_ and the command list, choosing a command shows its keys, and
// every such step ends in UpdateAssignButton. Changes go straight to the key manager through the
// selected TTarget, so the form holds no pending state apart from the key typed in field_.
class THotKeysFrm : public TQuestionForm {
 public:
  THotKeysFrm();

 protected:
  void DlgButtonClick(TComponent* sender, int button) override;

 private:
  TListBox* AddList(int width, int height);
  // A click on the button works on what is selected, and the keys are shown anew.
  TButton* AddTargetButton(std::string_view caption, std::function<void(const TTarget&)> click);
  const TTarget* Selected() const;
  void AddCategories();
  void ShowCategory();
  void ShowKeys();
  void UpdateAssignButton();
  void Assign();
  void DrawCategory(int index, const RECT& rect);
  void DrawTarget(const TTarget& target, const RECT& rect);

  // Row i of commands_ is targets_[i]. The two are filled together in ShowCategory and must never
  // be sorted or filtered separately.
  std::vector<TTarget> targets_;
  // AddList runs here, before the constructor's body and before the later members exist, so it may
  // use nothing but its arguments and the base form.
  TListBox* const categories_ = AddList(240, 380);
  TListBox* const commands_ = AddList(420, 200);
  TListBox* const current_ = AddList(170, 64);
  TListBox* const original_ = AddList(170, 64);
  THotKey* const field_ = new THotKey(this);
  // These have no value until the constructor creates the buttons, and ShowKeys uses all four.
  TButton *remove_, *choose_, *assign_, *restore_;
};

THotKeysFrm::THotKeysFrm() : TQuestionForm("Raccourcis clavier") {
  HelpContext = htHotKeys;
  SetBorderStyle(bsSizeable);
  AddCategories();
  commands_->SetStyle(lbOwnerDrawFixed);
  commands_->SetItemHeight(LookPixels(28));
  commands_->ShowClippedHints = true;
  commands_->OnClick = [this](TComponent*) { ShowKeys(); };
  commands_->OnDrawItem = [this](TItemControl*, int index, const RECT& rect, UINT) {
    DrawTarget(targets_[static_cast<size_t>(index)], rect);
  };
  // The original keys are there to be read, not selected.
  original_->SetEnabled(false);
  field_->AllowTab = true;
  field_->SetWidth(ScaleDialogUnit(200));
  field_->OnChange = [this](TComponent*) { UpdateAssignButton(); };

  choose_ = AddButton("...", [this] {
    // The key is uninitialised until the dialog returns true, so it is read in that case alone.
    if (TKeyWord key; ExecuteChooseHotKeyDialog(key, true)) field_->SetHotKey(key);
    UpdateAssignButton();
  });
  choose_->SetWidth(ScaleDialogUnit(32));
  choose_->Hint = "Liste des raccourcis disponibles";
  assign_ = AddButton("&Attribuer", [this] { Assign(); });
  field_->UsingButton = assign_;
  // What is removed is the key selected in the list of current keys, not the one typed in the
  // field.
  remove_ = AddTargetButton("&Supprimer", [this](const TTarget& target) {
    target.Remove(static_cast<TKeyWord>(current_->GetSelectedObject()));
  });
  restore_ = AddTargetButton("Rétablir les &originaux", &TTarget::Restore);
  TButton* restoreAll = AddButton("Rétablir &tous les originaux...", [this] {
    if (Confirm("Voulez-vous rétablir les raccourcis clavier originaux de Veltrano ?")) RestoreAllKeys();
    ShowKeys();
  });
  TButton* showAll = AddButton("&Voir tous les raccourcis...", ShowAssignedHotKeys);

  TLayout keys =
      InRow({InColumn({Label("&Raccourci actuel :"), TLayout(current_).Widening(), InRow({remove_})}).Widening(),
             InColumn({Label("Raccourcis originaux :"), TLayout(original_).Widening(), InRow({restore_})}).Widening()});
  TLayout right =
      InColumn({Label("Co&mmandes :"), TLayout(commands_).Growing(), Label("&Nouveau raccourci :"),
                InRow({TLayout(field_).Widening(), choose_, assign_}).Widening(), std::move(keys).Widening()});
  Arrange(InColumn(
      {InRow({InColumn({Label("&Catégories :"), TLayout(categories_).Growing()}).Growing(), std::move(right).Growing()})
           .Growing(),
       InRow({showAll, restoreAll})}));
  // This must come last: it leads to ShowKeys, which needs every button and list to be in place.
  ShowCategory();
}

TListBox* THotKeysFrm::AddList(int width, int height) {
  auto* list = new TListBox(this);
  list->SetSize(ScaleDialogUnit(width), ScaleDialogUnit(height));
  return list;
}

// The click handler dereferences Selected() without a test. That holds because ShowKeys disables
// these buttons when there is no target: both key lists are then empty, and therefore equal.
TButton* THotKeysFrm::AddTargetButton(std::string_view caption, std::function<void(const TTarget&)> click) {
  return AddButton(caption, [this, click = std::move(click)] {
    click(*Selected());
    commands_->SetFocus();  // the button may be disabled now
    ShowKeys();
  });
}

// Null when no row is selected. The pointer leads into targets_ and is good only until
// ShowCategory fills it again.
const TTarget* THotKeysFrm::Selected() const {
  const int index = commands_->GetItemIndex();
  return index < 0 ? nullptr : &targets_[static_cast<size_t>(index)];
}

void THotKeysFrm::AddCategories() {
  categories_->SetStyle(lbOwnerDrawFixed);
  // The category's number is stored with the row, because skipped categories make the two differ:
  // if only category 3 is empty, category 4 stands in row 3.
  const auto add = [this](std::string_view name, int category) {
    categories_->Items.PutObject(categories_->Items.Add(name), category);
  };
  for (int i = 0; i < CategoryCount; i++) {  // the user's own toolbars and the document bar have no commands
    // The names may contain line breaks, but a row has a single line.
    if (!GetCategoryCommands(i).empty()) add(ReplaceCharA(CommandCategories[i], '\r', ' '), i);
  }
  add("Toutes les commandes", AllCommands);
  for (int kind = 0; kind < std::ssize(ValueCategories); kind++) add(ValueCategories[kind], FirstValues + kind);
  categories_->SetItemIndex(0);
  categories_->OnClick = [this](TComponent*) { ShowCategory(); };
  categories_->OnDrawItem = [this](TItemControl*, int index, const RECT& rect, UINT) { DrawCategory(index, rect); };
}

void THotKeysFrm::ShowCategory() {
  const int category = static_cast<int>(categories_->GetSelectedObject());
  // Drawing a row looks it up in targets_, so the old rows go before the vector is replaced.
  commands_->Items.Clear();
  // Numbers below FirstValues are command categories, AllCommands among them. The rest are kinds
  // of value: FirstValues + 2 becomes kind 2.
  targets_ = category < FirstValues ? ListCommandsOf(category)
                                    : ListValues(static_cast<TValueHotKey::TKind>(category - FirstValues));
  for (const TTarget& target : targets_) commands_->Items.Add(target.Text);
  // With -1 Selected() returns null, and ShowKeys then switches off everything that needs a
  // target.
  commands_->SetItemIndex(targets_.empty() ? -1 : 0);
  commands_->SetEnabled(!targets_.empty());
  ShowKeys();
}

// Brings the lower half of the form in line with the selected target. It has to run after each
// change of the selection or of the keys.
void THotKeysFrm::ShowKeys() {
  const TTarget* target = Selected();
  std::vector<TKeyWord> keys, defaults;
  if (target) {
    keys = target->Keys();
    defaults = target->DefaultKeys();
  }
  ShowKeysIn(*current_, keys);
  ShowKeysIn(*original_, defaults);
  if (!keys.empty()) current_->SetItemIndex(0);
  current_->SetEnabled(!keys.empty());
  remove_->SetEnabled(!keys.empty());
  // The order of the keys counts in this comparison. For a value the originals are empty, so the
  // button is enabled whenever it has a key.
  restore_->SetEnabled(keys != defaults);
  choose_->SetEnabled(target != nullptr);
  field_->SetEnabled(target != nullptr);
  // A key typed for one command must not be left standing for the next. The button is then updated
  // explicitly, whether or not setting the field reports a change.
  field_->SetHotKey(0);
  UpdateAssignButton();
}

void THotKeysFrm::UpdateAssignButton() {
  const TKeyWord key = field_->GetHotKey();
  // There must be a key and a target, and the target must not have that key already. Selected() is
  // tested before it is dereferenced, so the order of the conditions matters.
  MakeDefaultWhileEnabled(*this, *assign_, key && Selected() && !std::ranges::count(Selected()->Keys(), key));
}

void THotKeysFrm::Assign() {
  const TKeyWord key = field_->GetHotKey();
  // The focus is read before MayGive, whose message boxes can move it.
  const bool byEnter = field_->Focused(), given = MayGive(key, *Selected());
  // After Enter in the field the user goes back to the commands to pick the next one; after a
  // click, or a refusal, the field is ready for another key.
  if (given && byEnter)
    commands_->SetFocus();
  else
    field_->SetFocus();
  // The refused key stays in the field, since ShowKeys, which would clear it, is not reached.
  if (!given) return;
  Selected()->Give(key);
  ShowKeys();
}

void THotKeysFrm::DlgButtonClick(TComponent*, int button) {
  // An enabled assign button means that a key was typed but not given. It also guarantees a
  // selected target, which the question below dereferences.
  if (button != dbOk || !assign_->GetEnabled()) return;
  if (!Confirm("Voulez-vous vraiment fermer cette boîte de dialogue sans attribuer le raccourci clavier " +
               InQuotes(HotKeyToText(field_->GetHotKey())) + " à la commande " + InQuotes(Selected()->Text) + " ?")) {
    // Takes back the result of the OK button, so the form stays open with the key still in its
    // field.
    ModalResult = mrNone;
  }
}

void THotKeysFrm::DrawCategory(int index, const RECT& rect) {
  TCanvas& canvas = categories_->Canvas;
  canvas.FillRect(rect);
  canvas.TextOutW(rect.left + LookPixels(6), canvas.TextTopInRect(rect), categories_->Items.GetW(index));
  // A line above these two rows sets off the full list from the categories, and the values from
  // the commands.
  if (const intptr_t category = categories_->Items.GetObject(index); category == AllCommands || category == FirstValues)
    canvas.FillRectWithColor(static_cast<TColor>(Look().Border),
                             {rect.left, rect.top, rect.right, rect.top + Look().Line});
}

void THotKeysFrm::DrawTarget(const TTarget& target, const RECT& rect) {
  TCanvas& canvas = commands_->Canvas;
  canvas.FillRect(rect);
  // The square is centred in the row: between 28 and 56, with a side of 18, its top is (28 + 56 -
  // 18) / 2 = 33.
  const int margin = LookPixels(5), side = LookPixels(18), top = (rect.top + rect.bottom - side) / 2;
  const RECT square{rect.left + margin, top, rect.left + margin + side, top + side};
  const TValueHotKey& value = target.Value;
  const bool color = value.Kind == TValueHotKey::FontColor || value.Kind == TValueHotKey::Highlight;
  // Commands have an image and colours a swatch; fonts and sizes have neither, so their text
  // starts where the square would.
  const int left = target.Command || color ? square.right + LookPixels(7) : square.left;
  const std::u16string text = canvas.EllipsizeTextW(Utf8ToWide(target.Text), rect.right - left);
  canvas.TextOutW(left, canvas.TextTopInRect(rect), text);
  if (target.Command) {
    DrawCommandImage(canvas, square, target.Command, true);
  } else if (color) {
    // The automatic colour is no real colour value, so the swatch shows what it stands for in the
    // active palette: the paper for a highlight, the text colour for a font.
    const COLORREF automatic = ColorManager->ActivePalette()[value.Kind == TValueHotKey::Highlight ? crPaper : crText];
    FillRoundRect(canvas.GetHandle(), square, LookPixels(2),
                  value.Value == AutoColor ? automatic : static_cast<COLORREF>(value.Value), Look().Border);
  } else if (value.Kind == TValueHotKey::FontName) {
    // The sample of the font is set flush right in what the name leaves free, with a gap between
    // them; when nothing is left it is omitted.
    const RECT room{left + canvas.TextWidthW(text) + LookPixels(30), rect.top, rect.right - margin, rect.bottom};
    if (room.right <= room.left) return;
    // The font may change only now, after the name has been drawn and measured in the list's own
    // font.
    canvas.Font.SetNameW(value.Font);
    canvas.Font.SetSize(14);
    const std::u16string sample = canvas.EllipsizeTextW(value.Font, room.right - room.left);
    canvas.TextRectW(room, room.right - canvas.TextWidthW(sample), canvas.TextTopInRect(rect), sample);
  }
}

}  // namespace

void ShowHotKeysDialog() {
  // This has to be a copy, not a reference, because the form changes the manager itself while it
  // is open.
  const THotKeyManager keys = GetHotKeyManager();
  // Templates can own keys too, and giving such a key to something else takes it from them, so
  // they are saved along with the manager.
  const std::vector<TFormatTemplate> templates = GetFormatPalette().Templates;
  if (!RunModalForm<THotKeysFrm>()) {
    GetHotKeyManager() = keys;
    GetFormatPalette().Templates = templates;
  }
  Host().RequestUIUpdate();
}

void AddHotKeysCommand() {
  static const TCommand commands[] = {{{cmHotKeys}, Always, [](const TCommandCall&) { ShowHotKeysDialog(); }}};
  AddCommands(commands);
}
