// The list dialog: a format is taken from the gallery and changed level by level, and the gallery is kept in order.
// Changes of the gallery hold whatever button closes the dialog.
#include "commands/Commands.h"
#include "commands/formatting/ListCommands.h"
#include "commands/formatting/ListGallery.h"
#include "formats/Document.h"
#include "foundation/core/ValueScope.h"
#include "foundation/graphics/ScreenMeasures.h"
#include "foundation/settings/GeneralOptions.h"
#include "foundation/text/Encoding.h"
#include "foundation/text/Text.h"
#include "platform/Look.h"
#include "ui/HelpTopics.h"
#include "ui/ParagraphCommandIds.h"
#include "ui/dialogs/Dialogs.h"
#include "ui/dialogs/TileGrid.h"
#include "ui/dialogs/formatting/FormatFields.h"
#include "ui/dialogs/formatting/ListDialogs.h"
#include "ui/framework/controls/Panels.h"
#include "ui/framework/controls/Tabs.h"
#include "ui/framework/dialogs/MessageBoxes.h"

namespace {

// Edits a list format in a modal form and hands it back on OK. A tile of the gallery is copied
// into List, and the fields then change one level of that copy. ShowLevel carries a level to the
// fields, the handlers of the fields carry it back, and ListChanged then brings the gallery's
// buttons and the preview up to date. The gallery's own buttons work on gallery_ at once, whereas
// List reaches the caller only through the two functions at the end.
constexpr int32_t MaxIndent = 31680;
constexpr char16_t UsualBullet = u'•';

// The order is only that of the drop-down list: the style travels as the object of its item. The
// bullet's row stands for whatever IsBulletStyle accepts.
constexpr std::pair<int32_t, const char*> NumberStyles[] = {
    {nsBullet, "Puce"},
    {nsArabic, "1, 2, 3..."},
    {nsLeadingZero, "01, 02, 03..."},
    {nsUpperRoman, "I, II, III..."},
    {nsLowerRoman, "i, ii, iii..."},
    {nsUpperLetters, "A, B, C..."},
    {nsLowerLetters, "a, b, c..."},
    {nsOrdinal, "1er, 2e, 3e..."},
    {nsCardinalText, "Un, Deux, Trois..."},
    {nsOrdinalText, "Premier, Deuxième..."},
    {nsNone, "Aucun"},
};

// A number's text as the user types it: "%1.%2." stands for the numbers of the first two levels, "%%" for the sign.
std::u16string ShowTemplate(std::u16string_view numberText) {
  std::u16string shown;
  for (const char16_t c : numberText) {
    // In a stored text the codes below LevelCount are places for the numbers of levels: the codes
    // 0, '.', 1, '.' come out as "%1.%2.". A real percent sign is doubled, so that it can't be
    // taken for the start of a place.
    if (c < TAutoList::LevelCount || c == u'%') shown += u'%';
    shown += c < TAutoList::LevelCount ? static_cast<char16_t>(u'1' + c) : c;
  }
  return shown;
}

// The way back from ShowTemplate. The level counts from 0, and only numbers up to that level are
// places: on level 1, "%2)" becomes the code 1 and ')', while "%3" stays as two plain characters.
std::u16string ReadTemplate(std::u16string_view typed, int level) {
  std::u16string text;
  for (size_t i = 0; i < typed.size(); i++) {
    // The blank stands for "no sign pair here" and matches neither test below, so a lone percent
    // sign at the end is kept as it is.
    const char16_t next = typed[i] == u'%' && i + 1 < typed.size() ? typed[i + 1] : u' ';
    if (next >= u'1' && next <= u'1' + level) {
      text += static_cast<char16_t>(typed[++i] - u'1');
    } else if (typed[i] >= u' ') {
      // Characters below the blank are dropped, since the low codes would be read as levels. For
      // "%%" the index first steps to the second sign, so that one remains.
      text += typed[next == u'%' ? ++i : i];
    }
  }
  return text;
}

// An indent that isn't set counts as 0, so that the sums in ShowLevel hold.
int32_t IndentOf(const TListLevel& level, TParProp indent) {
  return level.ParFormat[indent] == Unset ? 0 : level.ParFormat[indent];
}

// "Annuler" brings back neither.
bool ConfirmsForGallery(int command) {
  return ShowMessageBox(GetCommandHint(command) + " ?", bkConfirmation, bbYes | bbNo) == mrYes;
}

class TListForm : public TStdDlgForm {
 public:
  TListForm(TDoc& doc, std::string_view title, const TAutoList* list, int level, const bool* wholeList,
            std::string_view style = {});
  std::unique_ptr<TAutoList> List;  // null for none
  int LevelIndex;
  bool Undecided;          // the paragraphs' lists differ, and the user has chosen none
  bool OnlyEdited = true;  // neither was another list chosen, nor the style linked to a level
  bool IsForWholeList() const { return whole_ && whole_->GetChecked(); }

 private:
  // --- The gallery. Its first tile is "none".
  TLayout MakeGallery();
  TButton* AddButton(const char* caption, int hint, std::function<void()> action);
  // The pages must stand in the order of TListKind, because the page's index is cast to the kind.
  TListKind Kind() const { return TListKind(pages_->GetActivePageIndex()); }
  // An index into the gallery, one less than the tile's because of "none". Callers take whatever
  // is below zero as no format.
  int Chosen() const { return grids_[Kind()]->GetIndex() - 1; }
  void DrawTile(TListKind kind, int index, const RECT& rect);
  void ShowGallery(int chosen);
  void TileChosen();
  void GalleryChanged(int chosen);
  void Move(int step);

  TLayout MakeStyleButtons(std::string_view style);

  // --- The level
  TLayout MakeLevel();
  // Needs a List. A list with a single level uses its first one, whatever LevelIndex says.
  TListLevel& Level() { return List->Levels[static_cast<size_t>(List->SingleLevel ? 0 : LevelIndex)]; }
  void ShowLevel();
  void StyleChosen();
  void FieldChanged();
  void ListChanged();

  TDoc& doc_;
  TListGallery& gallery_ = LoadListGallery();
  TPageControl* pages_;
  std::array<TTileGrid*, TListGallery::KindCount> grids_;
  TButton *add_, *replace_, *delete_, *left_, *right_, *default_, *font_, *symbol_, *picture_, *link_ = nullptr;
  TListBox* levels_;
  TComboBox* style_;
  TEdit* text_;
  TUpDownEdit* start_;
  TChoiceBox *alignment_, *follow_;
  TLengthEdit *numberIndent_, *textIndent_;
  TCheckBox *restart_, *legal_, *whole_ = nullptr;
  TPaintBox* preview_;
  // Set while ShowLevel fills the fields, so that their handlers don't take this for input and
  // write it back into List.
  bool showing_ = false;
};

// A level of Unset says that the paragraphs' lists differ. The clamp turns it into a usable index,
// so Undecided has to keep that fact.
TListForm::TListForm(TDoc& doc, std::string_view title, const TAutoList* list, int level, const bool* wholeList,
                     std::string_view style)
    : LevelIndex(std::clamp(level, 0, TAutoList::LevelCount - 1)), Undecided(level == Unset), doc_(doc) {
  HelpContext = htLists;
  SetCaption(title);
  // A copy, so that cancelling leaves the caller's list as it was.
  if (list) (List = std::make_unique<TAutoList>())->AssignLevels(*list);
  std::vector<TLayout> rows{MakeGallery(), InGroup("Format", MakeLevel())};
  if (wholeList) {
    whole_ = new TPropertyBox(this, "Appliquer à &toute la liste", *wholeList);
    rows.push_back(whole_);
  }
  if (!style.empty()) rows.push_back(MakeStyleButtons(style));
  Arrange(InColumn(std::move(rows)));
  // Without a list, a level below the first suggests the multilevel page.
  pages_->SetActivePageIndex(list ? list->GetListKind() : level > 0 ? lkMultilevel : lkBullets);
  // Both calls reach into the controls that MakeGallery and MakeLevel create, so they come after
  // them.
  ShowGallery(list ? gallery_.IndexOf(*list) : -1);
  ShowLevel();
  SetActiveControl(grids_[Kind()]);
}

// ---- The gallery

TLayout TListForm::MakeGallery() {
  // Two rows have to hold the formats and "none": a capacity of 7 would give 4 columns, thus 8
  // tiles.
  constexpr int Columns = (TListGallery::Capacity + 1) / 2;
  for (const TListKind kind : {lkBullets, lkNumbers, lkMultilevel}) {
    TTileGrid* grid = grids_[kind] = new TTileGrid(this, Columns, 2, {ScaleDialogUnit(86), ScaleDialogUnit(66)});
    grid->OnDrawTile = [this, kind](int index, const RECT& rect) { DrawTile(kind, index - 1, rect); };
    grid->OnDrawEnlarged = [this, kind](int index, TCanvas& canvas, const RECT& rect) {
      DrawListPreview(canvas, rect, &gallery_.Get(kind, index - 1));
    };
    grid->OnChange = [this](TComponent*) { TileChosen(); };
    grid->OnDblClick = [this](TComponent*) { DlgButtons->Row[dbOk]->Click(); };
  }
  pages_ = new TPageControl(this);
  // Turning to another page doesn't change List. A tile is selected there only if List is of that
  // kind and in the gallery.
  pages_->OnChange = [this](TComponent*) {
    ShowGallery(List && List->GetListKind() == Kind() ? gallery_.IndexOf(*List) : -1);
  };
  add_ = AddButton("&Ajouter", cmAddToListGallery, [this] {
    gallery_.Add(*List);
    // List may be of another kind than the open page. The page has to change first, as Kind()
    // below goes by it.
    pages_->SetActivePageIndex(List->GetListKind());
    GalleryChanged(gallery_.Count(Kind()) - 1);
  });
  replace_ = AddButton("&Remplacer", cmReplaceInListGallery, [this] {
    gallery_.Replace(Chosen(), *List);
    GalleryChanged(Chosen());
  });
  delete_ = AddButton("Suppri&mer", cmDeleteFromListGallery, [this] {
    if (!ConfirmsForGallery(cmDeleteFromListGallery)) return;
    gallery_.Delete(Kind(), Chosen());
    // Only the gallery loses the format; List stays as it is and can still be applied or added
    // again.
    GalleryChanged(-1);
  });
  left_ = AddButton("←", cmMoveListLeft, [this] { Move(-1); });
  right_ = AddButton("→", cmMoveListRight, [this] { Move(1); });
  for (TButton* arrow : {left_, right_}) arrow->SetWidth(ScaleDialogUnit(36));
  default_ = AddButton("Par &défaut", cmMakeDefaultList, [this] {
    gallery_.SetDefault(Kind(), Chosen());
    GalleryChanged(Chosen());
  });
  TButton* restore = AddButton("Réta&blir...", cmRestoreListGallery, [this] {
    if (!ConfirmsForGallery(cmRestoreListGallery)) return;
    gallery_.Restore();
    GalleryChanged(-1);
    // GalleryChanged has just set this flag, so clearing it must come last.
    GeneralOptions.Flags &= ~uint32_t{gfWriteListGallery};
  });
  return InColumn({InPages(pages_, {{"Puces", grids_[lkBullets]},
                                    {"Numéros", grids_[lkNumbers]},
                                    {"Hiérarchisation", grids_[lkMultilevel]}}),
                   InRow({Label("Listothèque :"), add_, replace_, delete_, left_, right_, default_, restore})});
}

TButton* TListForm::AddButton(const char* caption, int hint, std::function<void()> action) {
  auto* button = new TButton(this);
  button->SetCaption(caption);
  button->SetSize(ScaleDialogUnit(80), ScaleDialogUnit(25));
  // 0 stands for a button without a hint, such as the one for the font.
  if (hint) button->Hint = GetCommandHint(hint);
  button->OnClick = [action = std::move(action)](TComponent*) { action(); };
  return button;
}

// Each ends the dialog: the style gets the format that is shown, or loses the one it had.
TLayout TListForm::MakeStyleButtons(std::string_view style) {
  link_ = AddButton("Ass&ocier au style", cmLinkStyleList, [this] {
    // Tells ExecuteStyleListDialog to take over the level that is shown, even if List was merely
    // edited.
    OnlyEdited = false;
    DlgButtons->Row[dbOk]->Click();
  });
  TButton* unlink = AddButton("Dissocier du s&tyle", cmUnlinkStyleList, [this] {
    // A null List together with mrOk is how the caller learns that the style has no list any more.
    List = nullptr;
    ModalResult = mrOk;
  });
  // Set once, by the list that the form was opened with, while link_ follows the current List in
  // ShowGallery.
  unlink->SetEnabled(List != nullptr);
  for (TButton* button : {link_, unlink}) {
    button->SetWidth(ScaleDialogUnit(140));
    button->Hint = ReplaceTextA(button->Hint, "%s", style);
  }
  return InRow({link_, unlink});
}

// A dot marks the one that the toolbar's button begins.
void TListForm::DrawTile(TListKind kind, int index, const RECT& rect) {
  // The index is that of the gallery here; below zero it means the tile "none", which is drawn
  // from a null list.
  TCanvas& canvas = grids_[kind]->Canvas;
  DrawListPreview(canvas, rect, index < 0 ? nullptr : &gallery_.Get(kind, index));
  if (index < 0 || index != gallery_.DefaultIndex(kind)) return;
  const int edge = LookPixels(3), side = LookPixels(6);
  const RECT dot{rect.right - edge - side, rect.top + edge, rect.right - edge, rect.top + edge + side};
  FillCircle(canvas.GetHandle(), dot, Look().Accent, Look().Accent);
}

// Selects a tile and enables the buttons that make sense for it. It has to run after each change
// of List, of the gallery or of the page, since the handlers of the buttons rely on it and don't
// check again.
void TListForm::ShowGallery(int chosen) {
  const int count = gallery_.Count(Kind());
  // The gallery's format 2 is tile 3. Below zero, tile 0 is selected only if there is truly no
  // list; with a List from elsewhere, or while undecided, no tile is.
  grids_[Kind()]->Show(count + 1, chosen < 0 && (List || Undecided) ? -1 : chosen + 1);
  // A format that the gallery already holds can be neither added nor put in another's place, which
  // keeps these two buttons from making duplicates.
  const bool known = List && gallery_.IndexOf(*List) >= 0;
  // Room is counted for the kind of List, which needn't be that of the open page.
  add_->SetEnabled(List && !known && gallery_.Count(List->GetListKind()) < TListGallery::Capacity);
  replace_->SetEnabled(List && !known && chosen >= 0 && List->GetListKind() == Kind());
  delete_->SetEnabled(chosen >= 0);
  if (link_) link_->SetEnabled(List != nullptr);
  left_->SetEnabled(chosen > 0);
  right_->SetEnabled(chosen >= 0 && chosen + 1 < count);
  default_->SetEnabled(chosen >= 0 && chosen != gallery_.DefaultIndex(Kind()));
}

void TListForm::TileChosen() {
  Undecided = OnlyEdited = false;
  // A fresh copy each time: the fields change List, and the gallery's format must not change with
  // it.
  List = Chosen() < 0 ? nullptr : std::make_unique<TAutoList>();
  if (List) List->AssignWithPictures(gallery_.Get(Kind(), Chosen()), doc_);
  ShowGallery(Chosen());
  ShowLevel();
}

void TListForm::GalleryChanged(int chosen) {
  GeneralOptions.Flags |= gfWriteListGallery;
  grids_[Kind()]->SetFocus();  // the button may be disabled now
  ShowGallery(chosen);
}

void TListForm::Move(int step) {
  // The arrows are enabled only where there is a neighbour on that side, so the sum stays in
  // range. The selection then follows the moved format.
  gallery_.Exchange(Kind(), Chosen(), Chosen() + step);
  GalleryChanged(Chosen() + step);
}

// ---- The level

TLayout TListForm::MakeLevel() {
  const auto changed = [this](TComponent*) { FieldChanged(); };
  levels_ = new TListBox(this);
  levels_->SetSize(ScaleDialogUnit(44), ScaleDialogUnit(190));
  for (int level = 1; level <= TAutoList::LevelCount; level++) levels_->Items.Add(std::to_string(level));
  levels_->OnClick = [this](TComponent*) {
    // No selected line counts as the first level.
    LevelIndex = std::max(0, levels_->GetItemIndex());
    ShowLevel();
  };
  style_ = new TComboBox(this);
  style_->SetStyle(csDropDownList);
  for (const auto& [style, name] : NumberStyles) style_->Items.AddObject(name, style);
  style_->OnChange = [this](TComponent*) { StyleChosen(); };
  text_ = new TEdit(this);
  text_->SetMaxLength(80);
  text_->Hint = "%1 à %9 représentent les numéros des niveaux 1 à 9.";
  text_->OnChange = [this](TComponent*) {
    if (showing_ || !List) return;
    Level().NumberText = ReadTemplate(text_->GetTextW(), List->SingleLevel ? 0 : LevelIndex);
    // Typed text takes the place of a picture, as the level shows one or the other.
    Level().PictureBullet = nullptr;
    ListChanged();
  };
  start_ = new TUpDownEdit(this);
  start_->SetSepDigits(0);
  start_->Increment = 1;
  start_->Max = INT16_MAX;
  alignment_ = new TChoiceBox(this, {"À gauche", "Centré", "À droite"}, 0);
  follow_ = new TChoiceBox(this, {"Tabulation", "Espace", "Rien"}, 0);
  numberIndent_ = new TLengthEdit(this, 0, -MaxIndent, MaxIndent);
  textIndent_ = new TLengthEdit(this, 0, -MaxIndent, MaxIndent);
  restart_ = new TPropertyBox(this, "Recommencer après un niveau s&upérieur", 1);
  legal_ = new TPropertyBox(this, "Tous les niveaux en chi&ffres arabes", 0);
  for (TUpDownEdit* field : std::initializer_list<TUpDownEdit*>{start_, numberIndent_, textIndent_})
    field->OnValChange = changed;
  for (TComboBox* box : {alignment_, follow_}) box->OnChange = changed;
  for (TCheckBox* box : {restart_, legal_}) box->OnClick = changed;
  for (TControl* field : std::initializer_list<TControl*>{style_, text_, alignment_, follow_})
    field->SetWidth(ScaleDialogUnit(150));

  // Wraps a dialog that edits the level directly. If it returns false nothing is refreshed;
  // otherwise the fields are filled anew before gallery and preview follow.
  const auto editing = [this](std::function<bool()> dialog) {
    return [this, dialog] {
      if (!dialog()) return;
      ShowLevel();
      ListChanged();
    };
  };
  font_ =
      AddButton("&Police...", 0, editing([this] { return EditCharFormat(doc_, Level().CharFormat, PartialFormat); }));
  symbol_ = AddButton("S&ymbole...", cmBulletSymbol, editing([this] { return ChooseBulletSymbol(Level()); }));
  picture_ = AddButton("Ima&ge...", cmBulletPicture, editing([this] { return ChooseBulletPicture(doc_, Level()); }));
  preview_ = new TPaintBox(this);
  preview_->SetSize(ScaleDialogUnit(160), ScaleDialogUnit(190));
  preview_->OnPaint = [this](TComponent*) {
    // Nothing is drawn while undecided, because a null List would be painted as "none".
    if (!Undecided) DrawListPreview(preview_->Canvas, preview_->GetClientRect(), List.get(), LevelIndex);
  };
  return InRow(
      {InColumn({Label("Ni&veau :"), TLayout(levels_).Growing()}),
       InColumn({InGrid(4, {Label("&Style :"), style_, Label("&Commencer à :"), start_, Label("T&exte :"), text_,
                            Label("Retrait du &numéro :"), numberIndent_, Label("A&lignement :"), alignment_,
                            Label("Retrait du te&xte :"), textIndent_, Label("Su&ivi de :"), follow_}),
                 restart_, legal_, InRow({font_, symbol_, picture_})}),
       TLayout(preview_).Growing()});
}

void TListForm::ShowLevel() {
  // Lasts to the end of the method, so that whatever the setters below trigger is ignored.
  const TValueScope showing(showing_, true);
  // Without a list the fields show the values of a default level, and most of them are disabled.
  const TListLevel level = List ? Level() : TListLevel();
  const bool bullet = IsBulletStyle(level.NumberStyle), levels = List && !List->SingleLevel;
  levels_->SetItemIndex(levels ? LevelIndex : 0);
  style_->SelectObject(bullet ? int32_t{nsBullet} : level.NumberStyle);
  text_->SetTextW(level.PictureBullet ? u"" : ShowTemplate(level.NumberText));
  start_->NumberStyle = level.NumberStyle;
  // The same range as the field's Max, so that a stored number beyond it can still be shown.
  start_->SetValue(std::clamp<int32_t>(level.Start, 0, INT16_MAX));
  start_->SetSepDigits(0);  // shows the number anew
  alignment_->SetItemIndex(level.Alignment);
  follow_->SetItemIndex(level.Follow);
  // The number stands at the left indent plus that of the first line, the text at the left indent:
  // with 720 and -360 the fields show 360 and 720.
  numberIndent_->SetTwips(IndentOf(level, ppLeftIndent) + IndentOf(level, ppFirstIndent));
  textIndent_->SetTwips(IndentOf(level, ppLeftIndent));
  restart_->SetChecked(!level.NoRestart);
  legal_->SetChecked(level.Legal);

  for (TControl* field :
       std::initializer_list<TControl*>{style_, text_, alignment_, follow_, numberIndent_, textIndent_, font_}) {
    field->SetEnabled(List != nullptr);
  }
  levels_->SetEnabled(levels);
  start_->SetEnabled(List && !bullet);
  // Both concern the levels above, so the first level and lists with a single level have no use
  // for them.
  for (TCheckBox* box : {restart_, legal_}) box->SetEnabled(levels && !bullet && LevelIndex > 0);
  for (TButton* button : {symbol_, picture_}) button->SetEnabled(bullet);
  preview_->Invalidate();
}

// A bullet is no text for a number, nor the other way round. Where there was none, one is needed.
void TListForm::StyleChosen() {
  if (showing_ || !List || style_->GetItemIndex() < 0) return;
  TListLevel& level = Level();
  const auto style = static_cast<int32_t>(style_->GetSelectedObject());
  // Only nsNone may go with an empty text; with another style the level would show nothing.
  const bool lacksText = level.NumberText.empty() && style != nsNone;
  // Compares with the old style, so NumberStyle may be set only afterwards. From one number style
  // to another, a text such as "%1)" is kept.
  if (lacksText || IsBulletStyle(style) != IsBulletStyle(level.NumberStyle)) {
    const auto own = static_cast<char16_t>(List->SingleLevel ? 0 : LevelIndex);
    // The level's own index is the code for its number: the index 2 gives the code 2 and a full
    // stop, shown as "%3.".
    level.NumberText = IsBulletStyle(style) ? std::u16string{UsualBullet} : std::u16string{own, u'.'};
    // The font belonged to the old text; in a symbol font the digits would come out as signs.
    level.CharFormat[cpFont] = Unset;
    level.PictureBullet = nullptr;
  }
  level.NumberStyle = style;
  ShowLevel();
  ListChanged();
}

// Any of the fields leads here, and all of them are read back together. That is harmless for the
// untouched ones as long as ShowLevel has filled them from the same level.
void TListForm::FieldChanged() {
  if (showing_ || !List) return;
  TListLevel& level = Level();
  // For bullets the field is disabled, and the level keeps the start it had.
  if (start_->GetEnabled()) level.Start = start_->GetValue();
  level.Alignment = static_cast<uint8_t>(std::max(0, alignment_->GetItemIndex()));
  level.Follow = TListFollow(std::max(0, follow_->GetItemIndex()));
  // The first line's indent is derived from both fields, so while either has no value the stored
  // pair stays whole.
  if (!numberIndent_->IsUndefined() && !textIndent_->IsUndefined()) {
    level.ParFormat.Set(ppLeftIndent, textIndent_->GetTwips());
    // Undoes the sum in ShowLevel: a number at 360 and a text at 720 give -360, a hanging indent.
    level.ParFormat.Set(ppFirstIndent, numberIndent_->GetTwips() - textIndent_->GetTwips());
  }
  // The box shows the opposite of NoRestart, so equal values mean that the user has switched it.
  if (level.NoRestart == restart_->GetChecked()) {  // else it keeps the level that the box doesn't show
    level.NoRestart = !level.NoRestart;
    level.RestartAfter = 0;
  }
  level.Legal = legal_->GetChecked();
  ListChanged();
}

void TListForm::ListChanged() {
  // An edited List may no longer match its tile, which is what enables adding and replacing. The
  // tile stays selected as the one to replace.
  ShowGallery(Chosen());
  preview_->Invalidate();
}

}  // namespace

// On cancelling, list, level and wholeList stay untouched. A null list after OK means "none",
// unless level is Unset: then the paragraphs keep their differing lists undecided.
bool ExecuteListDialog(TDoc& doc, std::string_view title, std::unique_ptr<TAutoList>& list, int& level,
                       bool* wholeList) {
  TListForm form(doc, title, list.get(), level, wholeList);
  if (form.ShowModal() != mrOk) return false;
  list = std::move(form.List);
  level = form.Undecided ? Unset : form.LevelIndex;
  if (wholeList) *wholeList = form.IsForWholeList();
  return true;
}

bool ExecuteStyleListDialog(TDoc& doc, std::u16string_view style, std::unique_ptr<TAutoList>& list, int& level) {
  TListForm form(doc, "Style " + Quoted(style) + " - Format de liste", list.get(), level, nullptr, WideToUtf8(style));
  if (form.ShowModal() != mrOk) return false;
  // Whoever has changed the numbers of the clauses leaves the style of their articles on its level.
  if (!list || !form.OnlyEdited) level = form.LevelIndex;
  // Moved only now, because the test above asks whether the style had a list before.
  list = std::move(form.List);
  return true;
}
