// The dialog that inserts symbols: all the characters of a font, and those that typography has names for.

#include <algorithm>

#include "commands/CommandTable.h"
#include "editing/InsertCharacter.h"
#include "foundation/graphics/FontCodePoints.h"
#include "foundation/graphics/ScreenMeasures.h"
#include "foundation/managers/Fonts.h"
#include "foundation/text/DialogTexts.h"
#include "foundation/text/Encoding.h"
#include "platform/Look.h"
#include "ui/CommandIds.h"
#include "ui/HelpTopics.h"
#include "ui/dialogs/InsertDialogs.h"
#include "ui/dialogs/OnlyForm.h"
#include "ui/framework/PopupForms.h"
#include "ui/framework/ScrollBarEx.h"
#include "ui/framework/Tabs.h"

namespace {

// Gives the text as UTF-16, since the canvas draws and measures it in that form; a code above
// U+FFFF becomes two units.
std::u16string TextOf(char32_t code) {
  std::u16string text;
  AppendUtf16(text, code);
  return text;
}

// The characters of a font in rows, one of them chosen.
class TCharGrid : public TCustomControl {
 public:
  static constexpr int Columns = 16, Rows = 7;

  // Each cell spans cell_ pixels including the divider on its left and top, so one more pixel
  // closes the grid on the right and at the bottom. The scroll bar stands beyond that pixel.
  explicit TCharGrid(TComponent* owner) : TCustomControl(owner), bar_(new TScrollBarEx(this)) {
    SetTabStop(true);
    const int width = ScaleDialogUnit(14);
    SetSize(Columns * cell_ + 1 + width, Rows * cell_ + 1);
    bar_->SetParent(this);
    bar_->SetBounds(Columns * cell_ + 1, 0, width, GetHeight());
    bar_->OnScroll = [this](TComponent*) { Invalidate(); };
  }

  TNotifyEvent OnChange;
  // Answers 0 while the list is empty, as it is before the first SetFace, so callers need no check
  // of their own.
  char32_t GetCode() const { return codes_.empty() ? 0 : codes_[static_cast<size_t>(chosen_)]; }

  // Keeps the chosen character across a change of font. The code has to be read first, because
  // chosen_ is only an index and means another character once codes_ is replaced.
  void SetFace(const TRegFont& face) {
    const char32_t code = GetCode();
    Canvas.Font.SetName(WideToUtf8(face.Name));
    Canvas.Font.SetHeight(-cell_ * 3 / 5);
    // The list is read from the canvas handle, so the font's name and height must be set on the
    // canvas before this.
    codes_ = GetFontCodePoints(Canvas.GetHandle());
    // Drops the control characters and the space, which would show as empty cells. Erasing keeps
    // the order, on which the binary search in ShowCode depends.
    std::erase_if(codes_, [](char32_t c) { return c <= u' ' || (c >= 0x7F && c <= 0x9F); });
    // The upper limit is the index of the last row: 200 characters give 199 / 16 = 12. For an
    // empty list, -1 / 16 is cut to 0, so the limit doesn't become negative.
    bar_->SetScroll(0, (static_cast<int>(codes_.size()) - 1) / Columns, Rows, 0);
    ShowCode(code);
  }

  // Or the next one that the font has.
  void ShowCode(char32_t code) {
    // A code behind the last one of the font gives the index codes_.size(), which Choose brings
    // back to the last character.
    Choose(static_cast<int>(std::lower_bound(codes_.begin(), codes_.end(), code) - codes_.begin()));
    // Choose scrolls only as far as it must; this asks for the row of the character at the top
    // instead.
    bar_->SetPosition(chosen_ / Columns);
  }

  TWheelKind GetWheelKind() const override { return wkScrolls; }
  void ScrollByWheel(int direction, int, bool) override { bar_->SetPosition(bar_->GetPosition() + direction); }

 protected:
  void Paint() override {
    const TLook& look = Look();
    // The whole area is filled with the divider colour first; the cells painted over it leave one
    // pixel free at the left and top, and these pixels are the grid lines.
    Canvas.FillRectWithColor(look.Divider, {0, 0, Columns * cell_ + 1, Rows * cell_ + 1});
    Canvas.Brush.SetStyle(bsClear);
    for (int place = 0; place < Columns * Rows; place++) {
      const int index = bar_->GetPosition() * Columns + place;
      // Place 18 is column 18 % 16 = 2 in visible row 18 / 16 = 1.
      const int x = place % Columns * cell_, y = place / Columns * cell_;
      const RECT rect{x + 1, y + 1, x + cell_, y + cell_};
      const bool chosen = index == chosen_, lit = chosen && Focused();
      Canvas.FillRectWithColor(lit ? look.Selection : chosen ? look.InactiveSelection : look.Field, rect);
      // Places behind the last character still get their background, but there is no code to draw
      // in them.
      if (index >= static_cast<int>(codes_.size())) continue;
      const std::u16string text = TextOf(codes_[static_cast<size_t>(index)]);
      Canvas.Font.SetColor(lit ? look.SelectionText : look.Text);
      Canvas.Brush.SetStyle(bsClear);
      Canvas.TextRectW(rect, x + (cell_ - Canvas.TextWidthW(text)) / 2, Canvas.TextTopInRect(rect), text);
    }
  }

  void MouseDown(TMouseButton, TShiftState, int x, int y) override {
    SetFocus();
    // The closing divider line would count as a 17th column or an 8th row, so it is taken as part
    // of the last one. With the bar at 2, a click in visible row 3 and column 5 chooses (2 + 3) *
    // 16 + 5 = 85. Choose turns a click behind the last character into that character.
    Choose((bar_->GetPosition() + std::min(y / cell_, Rows - 1)) * Columns + std::min(x / cell_, Columns - 1));
  }

  // Steps may lead outside the list, because Choose clamps the result: Up from index 5 gives -11
  // and so the first character. The steps for Home and End exceed the number of Unicode code
  // points (0x110000), so they reach either end from anywhere without overflowing an int.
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
      if (stepKey == key) Choose(chosen_ + step);
    }
  }

  void Dispatch(TWndMessage& message) override {
    TCustomControl::Dispatch(message);
    // Set after the inherited handling so that this answer stands. Without it the dialog would use
    // the arrow keys to move the focus between controls.
    if (message.Msg == WM_GETDLGCODE) message.Result = DLGC_WANTARROWS;
    // The colour of the chosen cell depends on the focus, so it must be painted again when the
    // focus comes or goes.
    if (message.Msg == WM_SETFOCUS || message.Msg == WM_KILLFOCUS) Invalidate();
  }

 private:
  // Mouse, keys and ShowCode all change the choice through here, which keeps chosen_ within
  // codes_, or at 0 when that is empty. OnChange fires even if the index stays the same, since
  // after a change of font the same index can mean another character.
  void Choose(int index) {
    chosen_ = std::clamp(index, 0, std::max(0, static_cast<int>(codes_.size()) - 1));
    const int row = chosen_ / Columns;
    // Scrolls just enough to make the row visible: for index 200, row 12, a bar at 0 moves to 12 -
    // 7 + 1 = 6, so the row becomes the lowest one shown. A bar already between 6 and 12 stays.
    bar_->SetPosition(std::clamp(bar_->GetPosition(), row - Rows + 1, row));
    Invalidate();
    Fire(OnChange, this);
  }

  const int cell_ = ScaleDialogUnit(28);
  TScrollBarEx* bar_;
  std::vector<char32_t> codes_;  // ascending
  int chosen_ = 0;
};

// The form stays open beside the text, so the target document can change meanwhile. It is
// therefore asked for anew at each use and no pointer to it is kept.
class TInsertSymbolForm : public TFloatingNonModalForm, public TOnlyForm<TInsertSymbolForm> {
 public:
  TInsertSymbolForm();
  void Open() {
    // The caret may stand in another font than at the last opening, so the grid is filled again
    // before the form appears.
    ShowFace();
    ShowPlaced(pages_->GetActivePageIndex() > 0 ? static_cast<TWinControl&>(*named_) : *grid_);
  }

 protected:
  void DlgButtonClick(TComponent* sender, int button) override;

 private:
  void ShowFace();
  TCharGrid* grid_ = new TCharGrid(this);
  TPageControl* pages_ = new TPageControl(this);
  TComboBox* faces_ = new TComboBox(this);
  TListBox* named_ = new TListBox(this);
};

TInsertSymbolForm::TInsertSymbolForm() : TFloatingNonModalForm("Symbole ou caractère") {
  HelpContext = htSymbols;
  DlgButtons->Buttons |= 1 << dbOk;
  DlgButtons->OkCaption = "&Insérer";
  faces_->SetStyle(csDropDownList);
  faces_->SetWidth(ScaleDialogUnit(220));
  // Item 0 stands for the font at the caret; ShowFace treats only the items behind it as fonts of
  // their own.
  faces_->Items.Add("(police du texte)");
  for (const TRegFont* face : FontManager->GetFontList()) faces_->Items.AddW(face->Name);
  // A remembered font that isn't in the list falls back to item 0.
  faces_->SetItemIndex(std::max(0, faces_->Items.IndexOfW(GeneralOptions.InsSymbol_Font)));
  faces_->OnChange = [this](TComponent*) { ShowFace(); };
  // The placeholder has six digits and the size is then fixed, so the longest code, U+10FFFF, fits
  // and the row doesn't move as codes change.
  TLabel* code = Label("U+000000");
  code->SetAutoSize(false);
  grid_->OnChange = [this, code](TComponent*) {
    char text[16];
    snprintf(text, sizeof text, "U+%04X", static_cast<unsigned>(grid_->GetCode()));
    code->SetCaption(text);
  };
  // The code travels with the item as its object; DlgButtonClick reads it back from there.
  for (const TNamedChar& named : NamedChars) named_->Items.AddObject(named.Name, named.Code);
  named_->SetItemIndex(0);
  grid_->OnDblClick = named_->OnDblClick = [this](TComponent* sender) { DlgButtonClick(sender, dbOk); };
  Arrange(InPages(pages_, {{"Symboles", InColumn({InRow({Label("&Police :"), faces_, code}), grid_})},
                           {"Caractères spéciaux", TLayout(named_).Growing()}}));
  ShowFace();
  // Needs the list that ShowFace has just filled. A remembered code below 0xA1, such as 0x41, is
  // raised to 0xA1, so the grid opens behind the ASCII characters.
  grid_->ShowCode(static_cast<char32_t>(std::max(GeneralOptions.InsSymbol_Char, 0xA1)));
}

void TInsertSymbolForm::ShowFace() {
  const TDoc* doc = GetCommandTargetDoc();
  const bool own = faces_->GetItemIndex() > 0;
  // An empty name records that the font of the text is used; the same value goes to
  // InsertCharacter later.
  GeneralOptions.InsSymbol_Font = own ? faces_->GetSelectedTextW() : u"";
  grid_->SetFace(own ? *FontManager->GetRegFont(GeneralOptions.InsSymbol_Font)
                     : *FontManager->FontOf(doc ? doc->CaretCharFormat : DefaultCharFormat()));
}

void TInsertSymbolForm::DlgButtonClick(TComponent* sender, int button) {
  // OK is handled here and not passed on to the base class, so several symbols can be inserted one
  // after the other.
  if (button != dbOk) return TFloatingNonModalForm::DlgButtonClick(sender, button);
  // Double clicks come here too, without passing through the command. The document is dereferenced
  // right below, which relies on this check.
  if (!IsCommandEnabled(cmInsertSymbol)) return;
  TDoc& doc = *GetCommandTargetDoc();
  // Named characters go in without a font name and leave the remembered character of the grid as
  // it is.
  if (pages_->GetActivePageIndex() > 0) return InsertCharacter(doc, static_cast<char32_t>(named_->GetSelectedObject()));
  GeneralOptions.InsSymbol_Char = static_cast<int32_t>(grid_->GetCode());
  InsertCharacter(doc, grid_->GetCode(), GeneralOptions.InsSymbol_Font);
}

}  // namespace

void AddSymbolCommands() {
  static const TCommand commands[] = {
      {{cmInsertSymbol}, NeedsText, [](const TCommandCall&) { TInsertSymbolForm::Get().Open(); }}};
  AddCommands(commands);
}
