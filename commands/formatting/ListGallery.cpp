/*
 * Holds the list formats the user can pick, draws their previews and keeps them as RTF in the
 * settings. Lists sit on a shelf for their kind, as copies whose pictures belong to one lasting
 * document, so they don't depend on the document they came from. LoadListGallery builds the
 * gallery at its first call, from the stored RTF or else from a built-in set; KeepListGallery has
 * to come before it, for until then the settings aren't read. The default of a kind is an index in
 * LastChoices, apart from the shelves, so Delete and Exchange correct both.
 */
#include "commands/formatting/ListGallery.h"

#include <algorithm>
#include <optional>

#include "document/model/Pictures.h"
#include "formats/Document.h"
#include "foundation/core/DocFormats.h"
#include "foundation/graphics/Canvas.h"
#include "foundation/managers/Fonts.h"
#include "foundation/settings/GeneralOptions.h"
#include "foundation/settings/LastChoices.h"
#include "foundation/settings/OptionsHolder.h"
#include "platform/Look.h"

namespace {

constexpr const char* SettingName = "ListGallery_Fr";
constexpr int32_t IndentStep = 360;

// A reference into LastChoices, so assigning to the result changes the stored choice itself.
int32_t& DefaultOf(TListKind kind) {
  TLastChoices& last = LastChoices;
  return kind == lkBullets ? last.DefBulList : kind == lkNumbers ? last.DefNumList : last.DefOutlList;
}

// Owns the pictures of the bullets, and writes the numbers of previews. It stays to the end of the program.
TDoc& GalleryDoc() {
  static TDoc* const doc = [] {
    auto* made = new TDoc;
    made->LoadBytes("{\\rtf1\\ansi\\deflang1036\\lang1036 \\par}");
    return made;
  }();
  return *doc;
}

// --- The original lists. In their texts the digits stand for the numbers of the levels.

struct TLevelLook {
  int32_t Style;
  std::u16string_view Text;
};

void SetLevel(TAutoList& list, int index, const TLevelLook& look, int32_t left, int32_t hanging) {
  TListLevel& level = list.Levels[static_cast<size_t>(index)];
  level.NumberStyle = look.Style;
  level.NumberText.clear();
  for (const char16_t c : look.Text) {
    // A level's number is stored as a character whose code is the zero-based level: on level 1,
    // "1.#)" becomes 0, '.', 1, ')'. So a digit from 1 to 9 can't stand for itself in these texts.
    level.NumberText += c == u'#' ? static_cast<char16_t>(index) : c >= u'1' && c <= u'9' ? char16_t(c - u'1') : c;
  }
  level.ParFormat = {{ppLeftIndent, left}, {ppFirstIndent, -hanging}};
}

// The looks take turns; "#" is the level's own number.
TAutoList Cycling(std::initializer_list<TLevelLook> looks, bool singleLevel) {
  TAutoList list;
  list.SingleLevel = singleLevel;
  for (int i = 0; i < TAutoList::LevelCount; i++) {
    SetLevel(list, i, looks.begin()[static_cast<size_t>(i) % looks.size()], IndentStep * (i + 2), IndentStep);
  }
  return list;
}

// "1.2.3." or "1.2.3", with room for "1.10.10."
TAutoList Decimal(bool finalStop, bool indented) {
  TAutoList list;
  for (int i = 0; i < TAutoList::LevelCount; i++) {
    // Two characters a level, less one without the final stop: level 2 takes 6, "1.2.3.", or 5,
    // "1.2.3". Its hanging indent is 1080, so the number stands at 1080 when indented and at 0
    // otherwise.
    const size_t length = 2 * static_cast<size_t>(i) + (finalStop ? 2 : 1);
    const int32_t hanging = IndentStep * (i + 1);
    SetLevel(list, i, {nsArabic, std::u16string_view(u"1.2.3.4.5.6.7.8.9.").substr(0, length)},
             indented ? 2 * hanging : hanging, hanging);
  }
  return list;
}

TAutoList Titled(std::initializer_list<TLevelLook> titles) {
  // The titles overwrite the top levels, and the others keep the look of their own index: after
  // two titles, level 2 has the third look, an arabic "#)", and not "a)".
  TAutoList list = Cycling({{nsLowerLetters, u"#)"}, {nsLowerRoman, u"#)"}, {nsArabic, u"#)"}}, false);
  for (int i = 0; const TLevelLook& title : titles) {
    SetLevel(list, i, title, 0, 0);
    list.Levels[static_cast<size_t>(i++)].Follow = followBlank;
  }
  return list;
}

std::unique_ptr<TAutoList> CopyOf(const TAutoList& list) {
  auto copy = std::make_unique<TAutoList>();
  copy->AssignWithPictures(list, GalleryDoc());
  return copy;
}

std::optional<TListGallery> loaded;
bool kept = false;

std::string StoredGallery() {
  if (!kept) return {};
  TSettingsStorage& settings = GetOptionsHolder().GetStorage();
  settings.OpenSection("General");
  return settings.ReadBinary(SettingName);
}

}  // namespace

void TListGallery::Restore() {
  for (const TListKind kind : {lkBullets, lkNumbers, lkMultilevel}) SetDefault(kind, 0);
  AddOriginals();
}

void TListGallery::AddOriginals() {
  // The shelves are emptied first, for Add appends and drops what exceeds Capacity. The order
  // below matters: Restore makes index 0 the default of each kind.
  shelves_ = {};
  for (const char16_t* bullet : {u"•", u"○", u"▪", u"–", u"◆", u"➢", u"✓", u"→"}) {
    Add(Cycling({{nsBullet, bullet}}, true));
  }
  constexpr TLevelLook numbers[] = {{nsArabic, u"#."},       {nsArabic, u"#)"},       {nsUpperRoman, u"#."},
                                    {nsUpperLetters, u"#."}, {nsLowerLetters, u"#)"}, {nsLowerLetters, u"#."},
                                    {nsLowerRoman, u"#."},   {nsArabic, u"#°"}};
  for (const TLevelLook& look : numbers) Add(Cycling({look}, true));
  Add(Decimal(true, true));
  Add(Decimal(false, false));
  Add(Cycling({{nsArabic, u"#)"}, {nsLowerLetters, u"#)"}, {nsLowerRoman, u"#)"}}, false));
  Add(Cycling({{nsUpperRoman, u"#."}, {nsUpperLetters, u"#."}, {nsArabic, u"#."}, {nsLowerLetters, u"#)"}}, false));
  Add(Cycling({{nsBullet, u"•"}, {nsBullet, u"○"}, {nsBullet, u"▪"}}, false));
  Add(Cycling({{nsBullet, u"◆"}, {nsBullet, u"➢"}, {nsBullet, u"–"}}, false));
  Add(Titled({{nsUpperRoman, u"Chapitre #."}, {nsArabic, u"Section #."}, {nsArabic, u"§ #."}}));
  Add(Titled({{nsArabic, u"Article #."}, {nsArabic, u"1.2."}}));
}

int TListGallery::IndexOf(const TAutoList& list) const {
  for (int i = 0; i < Count(list.GetListKind()); i++) {
    if (Get(list.GetListKind(), i).Equals(list)) return i;
  }
  return -1;
}

void TListGallery::Add(const TAutoList& list) {
  TShelf& shelf = shelves_[list.GetListKind()];
  if (shelf.size() < Capacity) shelf.push_back(CopyOf(list));
}

void TListGallery::Replace(int index, const TAutoList& list) {
  // The shelf follows from the new list's kind, so the index must count within that kind; at()
  // throws if it is out of range. References that Get gave to the old list end here.
  shelves_[list.GetListKind()].at(static_cast<size_t>(index)) = CopyOf(list);
}

void TListGallery::Delete(TListKind kind, int index) {
  TShelf& shelf = shelves_[kind];
  shelf.erase(shelf.begin() + index);
  int32_t& chosen = DefaultOf(kind);
  // The lists behind move down by one: with 5 chosen, deleting 3 leaves 4. If the chosen one
  // itself goes, the first takes over.
  if (chosen >= index) chosen = chosen == index ? 0 : chosen - 1;
}

void TListGallery::Exchange(TListKind kind, int a, int b) {
  TShelf& shelf = shelves_[kind];
  std::swap(shelf[static_cast<size_t>(a)], shelf[static_cast<size_t>(b)]);
  int32_t& chosen = DefaultOf(kind);
  // The choice stays with its list, not with its place: when 2 and 5 are exchanged, a choice of 2
  // becomes 2 + 5 - 2 = 5.
  if (chosen == a || chosen == b) chosen = a + b - chosen;
}

void TListGallery::SetDefault(TListKind kind, int index) { DefaultOf(kind) = index; }

// The stored index can lie past the end when fewer lists were read, so it is capped here but not
// changed. For an empty kind, 0 gives min(0, -1) = -1.
int TListGallery::DefaultIndex(TListKind kind) const { return std::min(DefaultOf(kind), Count(kind) - 1); }

// --- In the settings

std::string TListGallery::Write() const {
  TDoc doc;
  doc.LoadBytes("{\\rtf1 }");
  for (const TShelf& shelf : shelves_) {
    for (const auto& list : shelf) {
      TAutoList& copy = *doc.NewAutoList();
      copy.AssignWithPictures(*list, doc);
      TPar& par = *doc.InsertPar(doc.GetStoryEnd(stMainText), stMainText);
      par.Format.Set(ppList, static_cast<int32_t>(copy.Handle()));
      par.Content.AddText(u"-");
      par.Content.AddTag(tkChar, scParEnd);
    }
  }
  doc.StructureChanged();
  return doc.WriteBytes(dfRTF);
}

void TListGallery::Read(const std::string& rtf) {
  TDoc doc;
  // The test of the prefix spares a load when the setting is empty. RTF that loads but has no
  // lists leaves the gallery empty, without the originals.
  if (!rtf.starts_with("{\\rtf") || !doc.LoadBytes(rtf)) return AddOriginals();
  shelves_ = {};
  for (int par = 0; par < doc.Pars.Count(); par++) {
    const TAutoList* list = doc.Pars[par]->GetList();
    if (list) Add(*list);
  }
}

TListGallery& LoadListGallery() {
  if (!loaded) loaded.emplace().Read(StoredGallery());
  return *loaded;
}

void KeepListGallery() {
  kept = true;
  GetOptionsHolder().AddWriter([](TSettingsStorage& file) {
    if (!(GeneralOptions.Flags & gfWriteListGallery)) return;
    file.OpenSection("General");
    // A gallery that wasn't loaded in this session is passed on as the stored bytes, without being
    // parsed and written anew.
    file.WriteBinary(SettingName, loaded ? loaded->Write() : StoredGallery());
  });
}

// --- Previews

namespace {

// Answers its width.
int DrawNumber(TCanvas& canvas, const RECT& row, const TAutoList& list, int index, int size) {
  const TListLevel& level = list.Level(index);
  const int middle = (row.top + row.bottom) / 2;
  if (level.PictureBullet) {
    TGraphic* picture = level.PictureBullet->Graphic ? level.PictureBullet->Graphic->Load() : nullptr;
    if (picture) canvas.StretchDraw({row.left, middle - size / 2, row.left + size, middle + size / 2}, picture);
    // The width counts even if the picture doesn't load, so the bar beside it keeps its place.
    return size;
  }
  TCharFormat format = level.CharFormat;
  FillUnsetCharProps(format, LabelCharFormat());
  const std::u16string text = GalleryDoc().BuildLevelNumberText(list, index);
  const HDC dc = canvas.GetHandle();
  const int saved = SaveDC(dc);
  IntersectClipRect(dc, row.left, row.top - size, row.right, row.bottom + size);
  TSharedFont& font = FontManager->SelectFont(format, size, dc);
  SetBkMode(dc, TRANSPARENT);
  const COLORREF color = format[cpColor] == AutoColor ? Look().Text : static_cast<COLORREF>(format[cpColor]);
  SetTextColor(dc, Look().Dark ? MixColors(color, Look().Text, 128) : color);  // dark colours are meant for paper
  TextOutW(dc, row.left, middle - font.Metrics.tmHeight / 2, text.data(), static_cast<int>(text.size()));
  RestoreDC(dc, saved);
  int width = 0;
  for (const char16_t c : text) width += font.GetCharWidth(c);
  return width;
}

}  // namespace

void DrawListPreview(TCanvas& canvas, const RECT& rect, const TAutoList* list, int markedLevel) {
  const COLORREF bar = MixColors(Look().GrayText, Look().Field, 128);
  FillRoundRect(canvas.GetHandle(), rect, Look().Radius, Look().Field, Look().Border);
  if (!list) {
    canvas.Font.SetColor(static_cast<TColor>(Look().Text));
    canvas.Brush.SetStyle(bsClear);
    canvas.TextOut((rect.left + rect.right - canvas.TextWidth("Aucune")) / 2, canvas.TextTopInRect(rect), "Aucune");
    return;
  }
  RECT inside = rect;
  InflateRect(&inside, -LookPixels(6), -LookPixels(4));
  const int width = inside.right - inside.left, height = inside.bottom - inside.top;
  // Where LookPixels changes nothing, a height of 90 at 15 a row gives 6 rows, and then a size of
  // 90 / 6 * 3 / 4 = 11.
  const int rows = std::clamp(height / LookPixels(list->SingleLevel ? 17 : 15), 2, TAutoList::LevelCount);
  const int size = std::min(LookPixels(13), height / rows * 3 / 4), thickness = LookPixels(2);

  // The deepest number stands in the left half.
  const auto numberPlace = [&](int level) {
    const TParFormat& format = list->Level(level).ParFormat;
    const bool set = format[ppLeftIndent] != Unset && format[ppFirstIndent] != Unset;
    return set ? format[ppLeftIndent] + format[ppFirstIndent] : 0;
  };
  int32_t nearest = INT32_MAX, farthest = INT32_MIN;
  for (int level = 0; level < rows; level++) {
    nearest = std::min(nearest, numberPlace(level));
    farthest = std::max(farthest, numberPlace(level));
  }
  const int room = std::min(width * rows / 22, LookPixels(12) * rows);
  for (int level = 0; level < rows; level++) {
    RECT row{inside.left, inside.top + height * level / rows, inside.right, inside.top + height * (level + 1) / rows};
    // The indents are scaled to the room. With 6 rows in a width of 220 the room is 60; places
    // from 360 to 2160 then put the number at 1080 at 720 * 60 / 1800 = 24. If the places are
    // equal, there is no span to divide by and the rows stay at the left.
    if (farthest > nearest) row.left += MulDiv(numberPlace(level) - nearest, room, farthest - nearest);
    const int number = DrawNumber(canvas, row, *list, level, size);
    // In a list of one level the bar starts at least one and a half sizes in, so that bars beside
    // narrow and wider numbers line up.
    const int left = row.left + std::max(number + size / 3, list->SingleLevel ? size * 3 / 2 : 0);
    const int top = (row.top + row.bottom) / 2;
    const COLORREF color = level == markedLevel && !list->SingleLevel ? Look().Accent : bar;
    if (left < row.right) FillRoundRect(canvas.GetHandle(), {left, top, row.right, top + thickness}, 0, color, color);
  }
}
