// The dialog that inserts symbols: all the characters of a font, and those that typography has names for.

#include <algorithm>
#include <numeric>

#include "commands/CommandTable.h"
#include "commands/inserting/FavoriteSymbols.h"
#include "commands/keys/ValueHotKeys.h"
#include "commands/toolbars/CommandBoxes.h"
#include "editing/text/InsertCharacter.h"
#include "foundation/graphics/FontCodePoints.h"
#include "foundation/graphics/ScreenMeasures.h"
#include "foundation/managers/Fonts.h"
#include "foundation/settings/LastChoices.h"
#include "foundation/text/DialogTexts.h"
#include "foundation/text/Encoding.h"
#include "foundation/text/UnicodeBlocks.h"
#include "platform/Look.h"
#include "ui/EditCommandIds.h"
#include "ui/HelpTopics.h"
#include "ui/dialogs/OnlyForm.h"
#include "ui/dialogs/TileGrid.h"
#include "ui/dialogs/inserting/InsertDialogs.h"
#include "ui/dialogs/keys/OwnKeyDialog.h"
#include "ui/docwindow/DocFormHost.h"
#include "ui/framework/controls/AdvComboBox.h"
#include "ui/framework/controls/ScrollBarEx.h"
#include "ui/framework/controls/Tabs.h"
#include "ui/framework/forms/PopupForms.h"

namespace {

// A code above U+FFFF becomes two UTF-16 units, so the text may be longer than one char16_t.
std::u16string TextOf(char32_t code) {
  std::u16string text;
  AppendUtf16(text, code);
  return text;
}

// An empty font name means the font of the text: that at the caret of the target document, or the
// default one without a document. The answer for an empty name can therefore change while the
// dialog is open.
const TRegFont& FaceOf(const TFontChar& symbol) {
  if (!symbol.Font.empty()) return *FontManager->GetRegFont(symbol.Font);
  TDoc* doc = GetCommandTargetDoc();
  return *FontManager->FontOf(doc ? doc->GetCaretCharFormat() : DefaultCharFormat());
}

// The characters of a font in rows, one of them chosen.
class TCharGrid : public TCustomControl, public TPartChooser {
 public:
  // The visible part, 112 characters. The size of the control, the steps of the keys and the
  // scrolling all follow from these two.
  static constexpr int Columns = 16, Rows = 7;

  explicit TCharGrid(TComponent* owner) : TCustomControl(owner), bar_(new TScrollBarEx(this)) {
    SetTabStop(true);
    const int width = ScaleDialogUnit(14);
    // The extra pixel closes the grid with a line at the right and at the bottom; the scroll bar
    // stands beyond it.
    SetSize(Columns * cell_ + 1 + width, Rows * cell_ + 1);
    bar_->SetParent(this);
    bar_->SetBounds(Columns * cell_ + 1, 0, width, GetHeight());
    bar_->OnScroll = [this](TComponent*) { Invalidate(); };
  }

  TNotifyEvent OnChange;
  // 0 means that the font has no characters to show.
  char32_t GetCode() const { return codes_.empty() ? 0 : codes_[static_cast<size_t>(chosen_)]; }

  // Finds the first character at or after the start of the block, which is enough because codes_
  // is ascending: if that one lies beyond the end, the font has none of the block.
  bool HasAnyOf(const TUnicodeBlock& block) const {
    const auto next = std::lower_bound(codes_.begin(), codes_.end(), block.First);
    return next != codes_.end() && *next <= block.Last;
  }

  void SetFace(const TRegFont& face) {
    // Remembered before the codes change, so that the same character, or the next one, is chosen
    // in the new font.
    const char32_t code = GetCode();
    // The font must be set in the canvas before its characters are read, since they are taken from
    // the canvas handle. The negative height is that of the characters without their leading: a
    // cell of 28 gives -16.
    Canvas.Font.SetName(WideToUtf8(face.Name));
    Canvas.Font.SetHeight(-cell_ * 3 / 5);
    codes_ = GetFontCodePoints(Canvas.GetHandle());
    // Spaces and control characters would be empty cells.
    std::erase_if(codes_, [](char32_t c) { return c <= u' ' || (c >= 0x7F && c <= 0x9F); });
    if (face.Symbol && !face.Available) {  // what is drawn in its place has other codes
      // Gives 0xFF - 0x20 = 223 codes, from 0x21 to 0xFF, in place of those just read.
      codes_.resize(0xFF - u' ');
      std::iota(codes_.begin(), codes_.end(), U'!');
    }
    // The last row of 223 characters is (223 - 1) / 16 = 13, counted from 0.
    bar_->SetScroll(0, (static_cast<int>(codes_.size()) - 1) / Columns, Rows, 0);
    ShowCode(code);
  }

  // Shows a character, or the next one that the font has.
  void ShowCode(char32_t code) {
    // A code beyond the last one gives an index past the end, which Choose clamps to the last
    // character.
    Choose(static_cast<int>(std::lower_bound(codes_.begin(), codes_.end(), code) - codes_.begin()));
    // Choose scrolls no further than it must; here the row of the character is brought to the top
    // as far as the bar allows.
    bar_->SetPosition(chosen_ / Columns);
  }

  // In pixels of the control, counted from the first visible row. After scrolling by the bar or
  // the wheel the part can lie outside the grid.
  RECT GetChosenPart() override {
    const int x = chosen_ % Columns * cell_, y = (chosen_ / Columns - bar_->GetPosition()) * cell_;
    return {x, y, x + cell_, y + cell_};
  }

  TWheelKind GetWheelKind() const override { return wkScrolls; }
  void ScrollByWheel(int direction, int, bool) override { bar_->SetPosition(bar_->GetPosition() + direction); }

 protected:
  void Paint() override {
    const TLook& look = Look();
    // The whole area gets the colour of the lines, and the cells painted over it leave one pixel
    // free at the left and the top.
    Canvas.FillRectWithColor(look.Divider, {0, 0, Columns * cell_ + 1, Rows * cell_ + 1});
    Canvas.Brush.SetStyle(bsClear);
    for (int place = 0; place < Columns * Rows; place++) {
      const int index = bar_->GetPosition() * Columns + place;
      const int x = place % Columns * cell_, y = place / Columns * cell_;
      const RECT rect{x + 1, y + 1, x + cell_, y + cell_};
      const bool chosen = index == chosen_, lit = chosen && Focused();
      Canvas.FillRectWithColor(lit ? look.Selection : chosen ? look.InactiveSelection : look.Field, rect);
      // Cells after the last character are painted but stay empty.
      if (index >= static_cast<int>(codes_.size())) continue;
      const std::u16string text = TextOf(codes_[static_cast<size_t>(index)]);
      Canvas.Font.SetColor(lit ? look.SelectionText : look.Text);
      Canvas.Brush.SetStyle(bsClear);
      Canvas.TextRectW(rect, x + (cell_ - Canvas.TextWidthW(text)) / 2, Canvas.TextTopInRect(rect), text);
    }
  }

  void MouseDown(TMouseButton, TShiftState, int x, int y) override {
    SetFocus();
    // The closing line belongs to the last row or column: without std::min a click on its pixel
    // would give column 16, which is the first of the next row.
    Choose((bar_->GetPosition() + std::min(y / cell_, Rows - 1)) * Columns + std::min(x / cell_, Columns - 1));
  }

  void KeyDown(WORD& key, TShiftState) override {
    constexpr std::pair<WORD, int> steps[] = {{VK_LEFT, -1},
                                              {VK_RIGHT, 1},
                                              {VK_UP, -Columns},
                                              {VK_DOWN, Columns},
                                              {VK_PRIOR, -Columns * Rows},
                                              {VK_NEXT, Columns * Rows},
                                              {VK_HOME, -0x200000},
                                              {VK_END, 0x200000}};
    for (const auto& [stepKey, step] : steps) {
      // Choose keeps the result in range: Up from index 5 asks for -11 and gets 0.
      if (stepKey == key) Choose(chosen_ + step);
    }
    NotifyChanged();
  }

  void Dispatch(TWndMessage& message) override {
    TCustomControl::Dispatch(message);
    // Without this the dialog would use the arrow keys to move between its controls. It follows
    // the inherited handling so that its result stands.
    if (message.Msg == WM_GETDLGCODE) message.Result = DLGC_WANTARROWS;
    // The chosen cell has another colour while the grid has the focus.
    if (message.Msg == WM_SETFOCUS || message.Msg == WM_KILLFOCUS) Invalidate();
  }

 private:
  // All changes of the choice come through here. It keeps chosen_ in range, at 0 for an empty
  // font, and tells the form even if the index is the same as before.
  void Choose(int index) {
    chosen_ = std::clamp(index, 0, std::max(0, static_cast<int>(codes_.size()) - 1));
    const int row = chosen_ / Columns;
    // Scrolls just enough to show the row. With the bar at 0 and row 9 chosen, the position is
    // clamped to 3..9 and becomes 3, which puts row 9 at the bottom.
    bar_->SetPosition(std::clamp(bar_->GetPosition(), row - Rows + 1, row));
    Invalidate();
    Fire(OnChange, this);
  }

  const int cell_ = ScaleDialogUnit(28);
  TScrollBarEx* bar_;
  std::vector<char32_t> codes_;  // ascending
  int chosen_ = 0;
};

// A window that stays open while the user writes. The list of fonts drives the grid through
// ShowFace, and the grid drives the range, the favourites, the buttons and the code through
// ShowChosen. Since the text may change meanwhile, the font is worked out again by Chosen whenever
// it is needed.
class TInsertSymbolForm : public TFloatingNonModalForm, public TOnlyForm<TInsertSymbolForm> {
 public:
  TInsertSymbolForm();
  void Open();
  void FontsChanged();

 protected:
  void DlgButtonClick(TComponent* sender, int button) override;

 private:
  TLayout MakeSymbolPage();
  void RefillFontList();
  void ShowFontChar(const TFontChar& symbol);
  void ShowFace();
  void ShowChosen();
  void DrawFavorite(const TFontChar& symbol, const RECT& rect);
  void ToggleFavorite();
  void ChooseKey();
  // The first line, "(police du texte)", gives an empty name, as FaceOf expects it.
  std::u16string ChosenFont() const { return faces_->GetItemIndex() > 0 ? faces_->GetSelectedTextW() : u""; }
  // The font of the text may be another one by now, and what is written beside a sign leaves the font of symbols: a
  // sign of one needs it by name.
  TFontChar Chosen() const {
    const TFontChar asked{ChosenFont(), grid_->GetCode()};
    const TRegFont& now = FaceOf(asked);
    // If neither the face in the grid nor the present one is a symbol font, the choice stays as
    // asked, and an empty name goes on following the text. If either is one, the face that the
    // grid shows is named, as the same code would be another sign elsewhere.
    const bool stays = !shown_ || !(now.Symbol || shown_->Symbol);
    return {stays ? asked.Font : shown_->Name, asked.Code};
  }
  TValueHotKey ChosenForKey() const {
    // A key is bound to the real name of the face, also when the font of the text is chosen, so it
    // doesn't depend on the caret later.
    return {TValueHotKey::Symbol, FaceOf(Chosen()).Name, static_cast<int32_t>(grid_->GetCode())};
  }

  const TRegFont* shown_ = nullptr;  // the face of the grid
  TCharGrid* grid_ = new TCharGrid(this);
  TPageControl* pages_ = new TPageControl(this);
  TAdvComboBox* faces_ = new TAdvComboBox(this);
  TComboBox* ranges_ = new TComboBox(this);
  TTileGrid* favorites_ = new TTileGrid(this, TCharGrid::Columns, 1, {ScaleDialogUnit(28), ScaleDialogUnit(30)});
  TButton *favorite_ = new TButton(this), *key_ = new TButton(this);
  TLabel* favoritesTitle_ = Label("Fa&voris : aucun");
  TLabel* code_ = new TNonDlgLabel(this);
  TListBox* named_ = new TListBox(this);
};

TInsertSymbolForm::TInsertSymbolForm() : TFloatingNonModalForm("Symbole ou caractère") {
  HelpContext = htSymbols;
  DlgButtons->Buttons |= 1 << dbOk;
  DlgButtons->OkCaption = "&Insérer";
  for (const TNamedChar& named : NamedChars) named_->Items.AddObject(named.Name, named.Code);
  named_->SetItemIndex(0);
  // A double click in any of the three goes the way of the Insert button.
  grid_->OnDblClick = favorites_->OnDblClick =
      named_->OnDblClick = [this](TComponent* sender) { DlgButtonClick(sender, dbOk); };
  Arrange(InPages(pages_, {{"Symboles", MakeSymbolPage()}, {"Caractères spéciaux", TLayout(named_).Growing()}}));
}

TLayout TInsertSymbolForm::MakeSymbolPage() {
  for (TComboBox* box : {static_cast<TComboBox*>(faces_), ranges_}) {
    box->SetStyle(csDropDownList);
    box->SetWidth(ScaleDialogUnit(300));
  }
  faces_->OnChange = [this](TComponent*) { ShowFace(); };
  new TComboBoxHint(faces_, LookPixels(80), LookPixels(80), [this](TComponent* window) {
    PaintSymbolPreview(static_cast<TComboBoxHint&>(*window), FaceOf(Chosen()), grid_->GetCode());
  });
  // The object is the first code of the block, which the font may lack; ShowCode then goes to the
  // next character that it has.
  ranges_->OnChange = [this](TComponent*) { grid_->ShowCode(static_cast<char32_t>(ranges_->GetSelectedObject())); };
  grid_->OnChange = [this](TComponent*) { ShowChosen(); };
  favorites_->OnDrawTile = [this](int index, const RECT& rect) {
    DrawFavorite(FavoriteSymbols[static_cast<size_t>(index)], rect);
  };
  // A favourite brings its own font, so the list of fonts and the grid change with it.
  favorites_->OnChange = [this](TComponent*) {
    ShowFontChar(FavoriteSymbols[static_cast<size_t>(favorites_->GetIndex())]);
  };
  favorite_->OnClick = [this](TComponent*) { ToggleFavorite(); };
  key_->SetCaption("Raccourci &clavier...");
  key_->OnClick = [this](TComponent*) { ChooseKey(); };
  for (TButton* button : {favorite_, key_}) button->SetSize(ScaleDialogUnit(140), DlgButtons->ButtonHeight);
  code_->SetCaption(" ");
  // ShowChosen writes texts of different lengths here, with or without a key, so the width is
  // fixed.
  code_->SetAutoSize(false);
  code_->SetWidth(ScaleDialogUnit(160));
  return InColumn({InGrid(2, {Label("&Police :"), faces_, Label("P&lage :"), ranges_}), grid_, favoritesTitle_,
                   favorites_, InRow({favorite_, key_, code_})});
}

// Opens on the symbol that was inserted last, or clicked in the text.
void TInsertSymbolForm::Open() {
  const int32_t code = LastChoices.InsSymbol_Char;
  RefillFontList();
  constexpr const char16_t* richFont = u"Arial Unicode MS";
  // Neither a character nor a font is remembered. ShowFace stores the font as soon as it is shown,
  // but the character is stored only when it is inserted.
  const bool firstTime = code <= u' ' && LastChoices.InsSymbol_Font.empty();
  ShowFontChar({firstTime && FontManager->FindRegFont(richFont) ? richFont : LastChoices.InsSymbol_Font,
                code > u' ' ? static_cast<char32_t>(code) : U'¡'});
  // The page used last stays open, so the control to start with is the one on that page.
  ShowPlaced(pages_->GetActivePageIndex() > 0 ? static_cast<TWinControl&>(*named_) : *grid_);
}

void TInsertSymbolForm::FontsChanged() {
  // Must come before the list is refilled, as Chosen reads the font from its selected line.
  const TFontChar chosen = Chosen();
  RefillFontList();
  ShowFontChar(chosen);
}

void TInsertSymbolForm::RefillFontList() {
  faces_->Items.Clear();
  faces_->Items.Add("(police du texte)");
  for (const TRegFont* face : FontManager->GetFontList()) faces_->Items.AddW(face->Name);
}

void TInsertSymbolForm::ShowFontChar(const TFontChar& symbol) {
  // A font that isn't in the list, such as that of a favourite, is added so that its name can be
  // selected and kept. An empty name isn't found, and index 0 is the font of the text.
  if (!symbol.Font.empty() && faces_->Items.IndexOfW(symbol.Font) < 0) faces_->Items.AddW(symbol.Font);
  faces_->SetItemIndex(std::max(0, faces_->Items.IndexOfW(symbol.Font)));
  ShowFace();
  grid_->ShowCode(symbol.Code);
}

void TInsertSymbolForm::ShowFace() {
  const TRegFont& face = FaceOf({ChosenFont(), 0});
  LastChoices.InsSymbol_Font = ChosenFont();
  // Set before the grid changes, because SetFace calls back into ShowChosen, and Chosen compares
  // with this face.
  shown_ = &face;
  grid_->SetFace(face);
  ranges_->Items.Clear();
  for (const TUnicodeBlock& block : UnicodeBlocks) {
    // The codes of a symbol font say nothing about Unicode blocks, so the list stays empty for it
    // and is disabled.
    if (!face.Symbol && grid_->HasAnyOf(block)) ranges_->Items.AddObject(block.Name, block.First);
  }
  ranges_->SetEnabled(ranges_->Items.Count() > 0);
  // The call made through SetFace still saw the old ranges; this one selects the right one in the
  // new list.
  ShowChosen();
}

void TInsertSymbolForm::ShowChosen() {
  const char32_t code = grid_->GetCode();
  const TUnicodeBlock* block = FindUnicodeBlock(code);
  // -1 selects no range if the character belongs to no known block.
  ranges_->SelectObject(block ? static_cast<intptr_t>(block->First) : -1);
  const int count = static_cast<int>(FavoriteSymbols.size());
  const int index = static_cast<int>(std::ranges::find(FavoriteSymbols, Chosen()) - FavoriteSymbols.begin());
  favoritesTitle_->SetCaption(count > 0 ? "Fa&voris :" : "Fa&voris : aucun");
  favorites_->Show(count, index < count ? index : -1);
  favorites_->SetEnabled(count > 0);
  favorite_->SetCaption(index < count ? "Retirer des &favoris" : "Ajouter aux &favoris");
  // A full grid of favourites takes no more, but one of them can still be removed.
  favorite_->SetEnabled(code && (index < count || count < favorites_->Capacity()));
  key_->SetEnabled(code && code <= 0xFFFF);
  char number[16];
  // At least four digits: 0xBB gives U+00BB, and 0x1F600 gives U+1F600.
  snprintf(number, sizeof number, "U+%04X", static_cast<unsigned>(code));
  const TKeyWord key = GetHotKeyManager().FindValueKey(ChosenForKey());
  code_->SetCaption(key ? number + ("   " + HotKeyToText(key)) : number);
}

void TInsertSymbolForm::DrawFavorite(const TFontChar& symbol, const RECT& rect) {
  TCanvas& canvas = favorites_->Canvas;
  FillRoundRect(canvas.GetHandle(), rect, Look().Radius, Look().Field, Look().Divider);
  canvas.Font.SetNameW(FaceOf(symbol).Name);
  // The negative height is that of the characters, three fifths of the tile: a tile 30 high gives
  // -18.
  canvas.Font.SetHeight(-(rect.bottom - rect.top) * 3 / 5);
  canvas.Font.SetColor(Look().Text);
  canvas.Brush.SetStyle(bsClear);
  const std::u16string text = TextOf(symbol.Code);
  canvas.TextRectW(rect, (rect.left + rect.right - canvas.TextWidthW(text)) / 2, canvas.TextTopInRect(rect), text);
}

void TInsertSymbolForm::ToggleFavorite() {
  // std::erase tells how many it removed; 0 means that the symbol was no favourite yet, so it is
  // added at the end.
  if (std::erase(FavoriteSymbols, Chosen()) == 0) FavoriteSymbols.push_back(Chosen());
  ShowChosen();
}

void TInsertSymbolForm::ChooseKey() {
  TValueHotKey symbol = ChosenForKey();
  // The key in use now is filled in first, so the dialog opens with it. It is replaced only if the
  // dialog is confirmed.
  symbol.Key = GetHotKeyManager().FindValueKey(symbol);
  if (ExecuteOwnKeyDialog(TextOf(grid_->GetCode()), symbol.Key)) GetHotKeyManager().SetValueKey(symbol);
  ShowChosen();
}

void TInsertSymbolForm::DlgButtonClick(TComponent* sender, int button) {
  // OK isn't passed on to the base class, so inserting leaves the window open for more symbols.
  if (button != dbOk) return TFloatingNonModalForm::DlgButtonClick(sender, button);
  // Tested at the click because the window may have outlived the state in which it was opened; the
  // document is dereferenced only after this.
  if (!IsCommandEnabled(cmInsertSymbol)) return;
  TDoc& doc = *GetCommandTargetDoc();
  // The named characters go in without a font, and they don't change what the dialog opens on next
  // time.
  if (pages_->GetActivePageIndex() > 0) return InsertCharacter(doc, static_cast<char32_t>(named_->GetSelectedObject()));
  LastChoices.InsSymbol_Char = static_cast<int32_t>(grid_->GetCode());
  InsertCharacter(doc, grid_->GetCode(), Chosen().Font);
  if (grid_->GetCode() == u'»') DocFormHost().CharacterInserted(doc, u'»', doc.Caret);  // the space before it clings
}

}  // namespace

void RefreshSymbolFonts() {
  // Find gives null if the form doesn't exist, and then nothing has to be done: Open fills the
  // list of fonts itself.
  if (TInsertSymbolForm* form = TInsertSymbolForm::Find()) form->FontsChanged();
}

void AddSymbolCommands() {
  // Static, so the table outlives this call.
  static const TCommand commands[] = {
      {{cmInsertSymbol}, NeedsText, [](const TCommandCall&) { TInsertSymbolForm::Get().Open(); }}};
  AddCommands(commands);
}
