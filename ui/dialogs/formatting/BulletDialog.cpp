// The choice of a bullet among the usual ones, or among all the characters of a font.
#include "document/model/AutoLists.h"
#include "foundation/graphics/FontCodePoints.h"
#include "foundation/graphics/ScreenMeasures.h"
#include "foundation/managers/Fonts.h"
#include "foundation/text/UnicodeBlocks.h"
#include "platform/Look.h"
#include "ui/HelpTopics.h"
#include "ui/dialogs/TileGrid.h"
#include "ui/dialogs/formatting/FormatFields.h"
#include "ui/dialogs/formatting/ListDialogs.h"

namespace {

// Each character must be a single UTF-16 unit, as a tile shows one element of the string. This
// page is added whole, without the split at the grid's capacity that the font's own pages get.
constexpr std::u16string_view UsualBullets = u"•◦·‣⁃–—-*+>»○●◉◎□■▪▫◆◇◊❖▶▷►▸➢➣➤→⇒⇨➔➜✓✔✗✘☐☑☒★☆✦✧✱❋✿❀♠♣♥♦§¶†※☞";

class TBulletForm : public TStdDlgForm {
 public:
  explicit TBulletForm(const TListLevel& level);
  char16_t GetBullet() const;  // 0 when none is chosen
  int32_t GetFont() const { return font_->GetFontName().empty() ? Unset : Format()[cpFont]; }

 private:
  TCharFormat Format() const;
  void ListPages();
  void ShowPage(int page);
  void DrawBullet(int index, const RECT& rect);

  // The character to find again when the font or the page changes, so that a look at another font
  // doesn't lose the choice.
  char16_t wanted_;
  TFontBox* font_;
  TComboBox* page_;
  TTileGrid* grid_;
  std::vector<std::u16string> pages_;  // what fills the grid once
  // The page in the grid. Tile numbers are indices into this string, so it must change together
  // with what the grid is told to show.
  std::u16string shown_;
};

// A level without text looks for a space. No page holds one, since ListPages skips it, and so the
// first tile of the first page is chosen.
TBulletForm::TBulletForm(const TListLevel& level) : wanted_(level.NumberText.empty() ? u' ' : level.NumberText[0]) {
  HelpContext = htLists;
  const bool ownFont = level.CharFormat[cpFont] != Unset;
  font_ = new TFontBox(this, ownFont ? FontManager->FontOf(level.CharFormat)->Name : u"", "(celle du texte)");
  font_->OnChange = [this](TComponent*) { ListPages(); };
  page_ = new TComboBox(this);
  page_->SetStyle(csDropDownList);
  page_->SetWidth(ScaleDialogUnit(220));
  page_->OnChange = [this](TComponent*) { ShowPage(page_->GetItemIndex()); };
  grid_ = new TTileGrid(this, 16, 8, {ScaleDialogUnit(33), ScaleDialogUnit(33)});
  grid_->OnDrawTile = [this](int index, const RECT& rect) { DrawBullet(index, rect); };
  grid_->OnChange = [this](TComponent*) { wanted_ = GetBullet(); };
  // Goes through the OK button, so that a double click ends the dialog in the same way as the
  // button does.
  grid_->OnDblClick = [this](TComponent*) { DlgButtons->Row[dbOk]->Click(); };
  Arrange(InColumn({InRow({Label("&Police :"), font_, Label("&Caractères :"), TLayout(page_).Widening()}), grid_}));
  // Fills page_ and asks grid_ for its capacity, so both must exist by now.
  ListPages();
  SetActiveControl(grid_);
}

// The format in which the tiles are drawn and the font is examined. With no font chosen, or with
// an unknown name, it is the default one.
TCharFormat TBulletForm::Format() const {
  TCharFormat format = DefaultCharFormat();
  const TRegFont* font = FontManager->FindRegFont(font_->GetFontName());
  if (font) format[cpFont] = static_cast<int32_t>(font->Handle());
  return format;
}

// Sorts the characters of the font into pages by Unicode block and splits a block that is too
// large for the grid. With a capacity of 128, a block of 300 characters gives pages of 128, 128
// and 44, the later ones marked (2) and (3).
void TBulletForm::ListPages() {
  pages_.clear();
  page_->Items.Clear();
  // The codes of a symbol font say nothing about its pictures, so it gets neither the usual
  // bullets nor block names.
  const bool symbols = FontManager->FontOf(Format())->Symbol;
  if (!symbols) {
    pages_.emplace_back(UsualBullets);
    page_->Items.Add("Puces usuelles");
  }
  const HDC dc = CreateCompatibleDC(nullptr);
  FontManager->SelectFont(Format(), 16, dc);
  const std::vector<char32_t> codes = GetFontCodePoints(dc);
  DeleteDC(dc);
  const char* name = nullptr;
  int part = 0;
  for (const char32_t code : codes) {
    const TUnicodeBlock* block = FindUnicodeBlock(code);
    // Characters beyond 0xFFFF would need two UTF-16 units, but a bullet and a tile hold one.
    if (!block || code <= U' ' || code > 0xFFFF) continue;
    const char* own = symbols ? "Symboles" : block->Name;
    // Names are compared as pointers, which is enough to see that the block has changed. For the
    // first character name is null, so the left side is true and back() isn't called on an empty
    // list.
    if (own != name || static_cast<int>(pages_.back().size()) == grid_->Capacity()) {
      part = own == name ? part + 1 : 1;
      name = own;
      pages_.emplace_back();
      page_->Items.Add(part > 1 ? std::string(name) + " (" + std::to_string(part) + ")" : name);
    }
    pages_.back() += static_cast<char16_t>(code);
  }
  // The first page that has the character wins, so a usual bullet is shown among the usual ones
  // even if its block is listed too.
  const auto holder = std::ranges::find_if(pages_, [&](const auto& page) { return page.find(wanted_) != page.npos; });
  ShowPage(holder == pages_.end() ? 0 : static_cast<int>(holder - pages_.begin()));
}

// A page out of range, as when a font yields no characters, empties the grid. A page without the
// wanted character starts at its first tile.
void TBulletForm::ShowPage(int page) {
  page_->SetItemIndex(page);
  shown_ = page >= 0 && page < static_cast<int>(pages_.size()) ? pages_[static_cast<size_t>(page)] : u"";
  const size_t place = shown_.find(wanted_);
  grid_->Show(static_cast<int>(shown_.size()), place == shown_.npos ? 0 : static_cast<int>(place));
}

void TBulletForm::DrawBullet(int index, const RECT& rect) {
  const HDC dc = grid_->Canvas.GetHandle();
  FillRoundRect(dc, rect, Look().Radius, Look().Field, Look().Divider);
  // Saved before the font is selected, so that RestoreDC puts back the font, the background mode
  // and the text colour for the next tile.
  const int saved = SaveDC(dc);
  TSharedFont& font = FontManager->SelectFont(Format(), (rect.bottom - rect.top) * 3 / 5, dc);
  const char16_t bullet = shown_[static_cast<size_t>(index)];
  SetBkMode(dc, TRANSPARENT);
  SetTextColor(dc, Look().Text);
  TextOutW(dc, (rect.left + rect.right - font.GetCharWidth(bullet)) / 2,
           (rect.top + rect.bottom - font.Metrics.tmHeight) / 2, &bullet, 1);
  RestoreDC(dc, saved);
}

char16_t TBulletForm::GetBullet() const {
  return grid_->GetIndex() < 0 ? u'\0' : shown_[static_cast<size_t>(grid_->GetIndex())];
}

}  // namespace

bool ChooseBulletSymbol(TListLevel& level) { return ChooseSymbolOf(level, "Symbole de la puce"); }

bool ChooseSymbolOf(TListLevel& level, std::string_view title) {
  TBulletForm form(level);
  form.SetCaption(title);
  // Cancelling, or having no tile chosen, leaves the level untouched.
  if (form.ShowModal() != mrOk || !form.GetBullet()) return false;
  level.NumberText.assign(1, form.GetBullet());
  level.CharFormat[cpFont] = form.GetFont();
  // A level shows either a picture or a character, so the old picture has to go for the chosen one
  // to be seen.
  level.PictureBullet = nullptr;
  return true;
}
