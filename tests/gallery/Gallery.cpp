// Paints sample documents into PNG files, to be looked at:
//   cmake --build build/test --target gallery && build/test/gallery FOLDER [NAME...]
// Each sample is shown as its first page will be printed, as a PDF file, and as a window shows it while one works on it.
#include <cstdio>
#include <cstdlib>
#include <map>

#include "document/printing/PrintJob.h"
#include "foundation/core/StartStop.h"
#include "foundation/managers/Fonts.h"
#include "foundation/managers/Tabs.h"
#include "tests/helpers/DocBuilder.h"
#include "tests/helpers/PictureWindow.h"

namespace {

constexpr std::u16string_view Prose =
    u"Le vieux phare dominait la baie depuis plus d'un siècle ; chaque soir, à l'heure où les pêcheurs rentraient, sa "
    u"lumière balayait les vagues et venait mourir sur les façades blanches du port. « Il faudra bien le réparer », "
    u"disait le maire à qui voulait l'entendre, mais personne ne savait où trouver l'argent.";

int32_t Font(std::u16string_view name) { return static_cast<int32_t>(FontManager->GetRegFont(name)->Handle()); }
constexpr TCharFormat Plain{{cpBold, 0}, {cpItalic, 0}, {cpUnderline, 0}, {cpSize, 24}};

int32_t Borders(int32_t width, TDocColor color, std::initializer_list<TBorderSide> sides) {
  TBorderSet set;
  for (const TBorderSide side : sides) set[side] = {width, bsSingle, color, 80};
  return InternBorderSet(set);
}
constexpr std::initializer_list<TBorderSide> AllSides{sideLeft, sideTop, sideRight, sideBottom, sideBetween};

void Texts(TDocView& doc) {
  TDocBuilder b(doc);
  b.Format({{cpSize, 48}, {cpBold, 1}}).Par(u"Le phare de la baie", {{ppAlignment, paCenter}, {ppSpaceAfter, 240}});
  for (const TParAlignment alignment : {paLeft, paJustify, paRight, paCenter}) {
    b.Par(Prose, {{ppAlignment, alignment}, {ppFirstIndent, alignment == paJustify ? 360 : 0}, {ppSpaceAfter, 120}});
  }
  for (const std::u16string_view name : {u"Arial", u"Courier New", u"Calibri", u"Cambria", u"Georgia"}) {
    b.Format({{cpFont, Font(name)}}).Par(std::u16string(name) + u" : Voix ambiguë d'un cœur qui préfère les jattes");
  }
  for (const int32_t size : {12, 16, 20, 28, 40, 72}) b.Format({{cpSize, size}}).Text(u"Affüg ");
  b.Par();
  for (const int32_t spacing : {180, 240, 360}) {
    b.Par(Prose,
          {{ppLineSpacing, spacing}, {ppLineSpacingMultiple, 1}, {ppAlignment, paJustify}, {ppSpaceBefore, 120}});
  }
  b.Par(Prose, {{ppLineSpacing, -220}, {ppLineSpacingMultiple, 0}, {ppSpaceBefore, 120}});
}

void Formats(TDocView& doc) {
  TDocBuilder b(doc);
  const std::pair<const char16_t*, TCharFormat> formats[] = {
      {u"gras", {{cpBold, 1}}},
      {u"italique", {{cpItalic, 1}}},
      {u"barré", {{cpStrikeout, 1}}},
      {u"barré double", {{cpDoubleStrikeout, 1}}},
      {u"Petites Capitales", {{cpSmallCaps, 1}}},
      {u"majuscules", {{cpAllCaps, 1}}},
      {u"ombre", {{cpShadow, 1}}},
      {u"contour", {{cpOutline, 1}}},
      {u"relief", {{cpEmboss, 1}}},
      {u"gravure", {{cpEngrave, 1}}},
      {u"rouge", {{cpColor, 0x0000FF}}},
      {u"surligné", {{cpHighlight, 0x00FFFF}}},
      {u"blanc sur noir", {{cpHighlight, 0}}},
      {u"exposant", {{cpVertPos, vpSuperscript}}},
      {u"indice", {{cpVertPos, vpSubscript}}},
      {u"large", {{cpScale, 150}}},
      {u"étroit", {{cpScale, 66}}},
      {u"espacé", {{cpSpacing, 60}}},
      {u"serré", {{cpSpacing, -20}}},
      {u"levé", {{cpOffset, 6}}},
      {u"baissé", {{cpOffset, -6}}},
  };
  for (const int32_t size : {24, 56}) {
    for (const auto& [name, format] : formats) {
      b.Format({{cpSize, size}}).Text(u"Hg ").Format(format).Text(name);
      TCharFormat back;
      for (int prop = 0; prop < CharPropCount; prop++) {
        if (format[TCharProp(prop)] != Unset) back[TCharProp(prop)] = DefaultCharFormat()[TCharProp(prop)];
      }
      b.Format(back).Text(u" Hg, ");
    }
    b.Par(u"fin.");
  }
  for (const int32_t kind : {1, 2, 3, 4, 6, 7, 9, 10, 11, 20, 23, 25, 26, 27, 39, 43, 55}) {
    b.Format({{cpUnderline, kind}, {cpSize, 28}}).Text(u"Souligné page " + Utf8ToWide(std::to_string(kind)));
    b.Format({{cpUnderlineColor, 0xC04000}, {cpBold, 1}}).Text(u" en gras");
    b.Format({{cpUnderline, 0}, {cpUnderlineColor, AutoColor}, {cpBold, 0}}).Text(u"   ");
  }
  b.Par();
  b.Text(u"Hors du plan de base : 𝔄𝔅ℭ 😀 et 漢字 ").Special(scNoBreakHyphen).Text(u"fin").Par();
}

void Lists(TDocView& doc) {
  TDocBuilder b(doc);
  const auto list = [&](int32_t style, std::u16string_view text, TListFollow follow = followTab) {
    TAutoList* made = doc.NewAutoList();
    for (size_t i = 0; i < made->Levels.size(); i++) {
      TListLevel& level = made->Levels[i];
      level.NumberStyle = i == 0 ? style : nsLowerLetters;
      level.NumberText = i == 0 ? std::u16string(text) : std::u16string{static_cast<char16_t>(i), u')'};
      level.Follow = follow;
      const auto indent = static_cast<int32_t>(360 * (i + 1));
      level.ParFormat.Set(ppLeftIndent, indent);
      level.ParFormat.Set(ppFirstIndent, -360);
    }
    return static_cast<int32_t>(made->Handle());
  };
  const int32_t numbers = list(nsArabic, std::u16string{0, u'.'}), roman = list(nsUpperRoman, std::u16string{0, u'.'});
  const int32_t bullets = list(nsBullet, u"•"),
                chapters = list(nsArabic, u"Article " + std::u16string{0, u' ', u':'}, followBlank);
  for (const int32_t handle : {numbers, roman, bullets, chapters}) {
    for (int i = 0; i < 4; i++) {
      const bool inner = i == 2;
      b.Par(i == 1 ? Prose.substr(0, 150) : Prose.substr(0, 40),
            {{ppList, handle}, {ppListLevel, inner}, {ppLeftIndent, inner ? 720 : 360}, {ppFirstIndent, -360}});
    }
  }
  doc.RenumberLists();
}

void Tables(TDocView& doc) {
  TDocBuilder b(doc);
  b.Par(u"Bordures de tous les genres :", {{ppSpaceAfter, 120}});
  const auto row = [](int32_t width, int32_t style, TDocColor color, TDocColor shading) {
    TRowFormat format;
    format.LeftEdge = -108;
    format.CellPadding = {108, 0, 108, 0};
    for (int i = 0; i < 4; i++) {
      TTableCell cell;
      cell.RightEdge = 2200 * (i + 1);
      cell.Shading = i == 1 ? shading : AutoColor;
      cell.Borders.fill({i == 2 ? 3 * width : width, style, color, 0});
      format.Cells.push_back(cell);
    }
    return format;
  };
  const std::vector<std::u16string_view> texts{u"Pommes", u"Une cellule dont le texte prend plusieurs lignes",
                                               u"12,50 €", u"fin"};
  for (const int32_t width : {5, 15, 30, 60}) b.Row(texts, row(width, bsSingle, AutoColor, 0xCCFFCC));
  b.Par(u"Doubles, pointillées, colorées :", {{ppSpaceBefore, 120}, {ppSpaceAfter, 120}});
  for (const int32_t style : {bsDouble, bsDotted, bsDashed, bsThick}) b.Row(texts, row(20, style, 0xC04000, 0x800000));
  b.Par(u"Sans bordures :", {{ppSpaceBefore, 120}, {ppSpaceAfter, 120}});
  for (int i = 0; i < 2; i++) b.Row(texts, row(0, bsNone, AutoColor, AutoColor));
  b.Par(u"Fusion verticale et hauteurs fixes :", {{ppSpaceBefore, 120}, {ppSpaceAfter, 120}});
  for (int i = 0; i < 3; i++) {
    TRowFormat format = row(10, bsSingle, AutoColor, AutoColor);
    format.Cells[0].VMerged = true;
    format.Cells[0].VMergeFirst = i == 0;
    format.Cells[0].VertAlign = 1;
    format.Height = i == 1 ? -300 : i == 2 ? 900 : 0;
    format.Cells[3].VertAlign = 2;
    b.Row(texts, format);
  }
  b.Par(u"Suite du texte.");
}

void Paragraphs(TDocView& doc) {
  TDocBuilder b(doc);
  const int32_t box = Borders(15, AutoColor, AllSides), thick = Borders(60, 0xC04000, {sideLeft});
  const int32_t rules = Borders(10, 0x0000FF, {sideTop, sideBottom});
  b.Pars(2, Prose, {{ppBorders, box}, {ppSpaceAfter, 120}})
      .Par(u"Entre deux cadres.", {{ppSpaceBefore, 120}, {ppSpaceAfter, 120}});
  b.Par(Prose, {{ppBorders, thick}, {ppShading, 0xF0F0F0}, {ppLeftIndent, 400}, {ppRightIndent, 400}});
  b.Par(u"Entre deux.", {{ppSpaceBefore, 120}, {ppSpaceAfter, 120}});
  b.Par(Prose, {{ppBorders, rules}, {ppSpaceAfter, 240}});
  b.Pars(2, Prose, {{ppShading, 0x80FFFF}, {ppSpaceBefore, 120}, {ppSpaceAfter, 120}});
  b.Par(u"Texte automatique sur fond sombre", {{ppShading, 0x602000}, {ppAlignment, paCenter}});
  TTabTable tabs;
  tabs.AddStop(3000, tkLeft, 1);
  tabs.AddStop(6000, tkCenter, 2);
  tabs.AddStop(9000, tkRight, 3);
  const int32_t stops = TabManager->AddTable(tabs);
  for (const char16_t* name : {u"Un", u"Quatre-vingts", u"Mille"}) {
    b.Text(name).Special(scTab).Text(u"points").Special(scTab).Text(u"tirets").Special(scTab).Par(u"ligne",
                                                                                                  {{ppTabs, stops}});
  }
  TTabTable more;
  more.AddStop(3000, tkLeft, 4);
  more.AddStop(6000, tkLeft, 5);
  more.AddStop(9000, tkDecimal, 6);
  more.AddStop(4500, tkBar);
  const int32_t others = TabManager->AddTable(more);
  for (const char16_t* price : {u"1,5", u"12,25", u"1234"}) {
    b.Text(u"a")
        .Special(scTab)
        .Text(u"épaisse")
        .Special(scTab)
        .Text(u"médians")
        .Special(scTab)
        .Par(price, {{ppTabs, others}});
  }
}

void Pages(TDocView& doc) {
  doc.Sections[0]->Format.ColumnCount = 2;
  doc.Sections[0]->Format.SeparatorLine = 1;
  doc.Sections[0]->PageSetup.LineNumberInterval = 5;
  TDocBuilder b(doc);
  b.HeaderFooter(hsHeader, u"Le phare de la baie").HeaderFooter(hsFooter, u"Pied de page");
  b.Text(u"Une note").Note(u"La première note, avec un peu de texte.").Par(u" et une autre");
  for (int i = 0; i < 8; i++) b.Par(Prose, {{ppAlignment, paJustify}, {ppFirstIndent, 300}});
  b.Text(u"Une dernière").Note(u"La seconde note.").Par(u" note.");
}

void Shapes(TDocView& doc) {
  TDocBuilder b(doc);
  const auto fill = [](TShape* shape, TDocColor color) {
    shape->Props.SetProp(spFillColor, color);
    shape->MakeFillPicture();
  };
  b.Text(u"Dans le texte ");
  fill(b.Shape(900, 600), 0x00A0FF);
  b.Par(u" comme une lettre.");
  fill(b.FloatingShape(2500, 2000, wkSquare, {3000, 300, 5500, 2300}), 0x60C060);
  for (int i = 0; i < 5; i++) b.Par(Prose, {{ppAlignment, paJustify}});
  TShape* behind = b.FloatingShape(5000, 1200, wkNone, {500, 400, 5500, 1600});
  behind->Props.SetProp(spBehindDocument, 1);
  fill(behind, 0xC0E0FF);
  for (int i = 0; i < 3; i++) b.Par(Prose);
}

struct TSample {
  const char* Name;
  void (*Build)(TDocView& doc);
};
constexpr TSample Samples[] = {{"texts", Texts},           {"formats", Formats}, {"lists", Lists},  {"tables", Tables},
                               {"paragraphs", Paragraphs}, {"pages", Pages},     {"shapes", Shapes}};

void Save(TBitmap& picture, const std::string& folder, const std::string& name) {
  SavePng(picture, Utf8ToWide(folder + "/" + name + ".png"));
}

// The same document as the user sees it: zoomed, with a selection, with formatting marks.
void SaveWindows(const TSample& sample, const std::string& folder) {
  TDocView doc;
  sample.Build(doc);
  TPictureWindow window(doc, 900, 700);
  doc.Select(1, 10, 3, 30);
  doc.Repaint();
  Save(window.Picture, folder, std::string(sample.Name) + "-selection");
  doc.ClearSelection();
  ViewOptions.Flags |= voFormattingMarks | voMarginLimits;
  doc.SetZoom(150);
  doc.ScrollTo(150, 150);
  doc.Repaint();
  Save(window.Picture, folder, std::string(sample.Name) + "-marks");
  ViewOptions.Flags &= ~uint32_t{voFormattingMarks | voMarginLimits};
  doc.SetZoom(50);
  doc.Repaint();
  Save(window.Picture, folder, std::string(sample.Name) + "-half");
}

}  // namespace

int main(int count, char** words) {
  if (count < 2) {
    std::puts("gallery FOLDER [NAME...]");
    return 2;
  }
  StartGraphics();
  InitGuiManagers();
  StartDocument();
  for (const TSample& sample : Samples) {
    bool wanted = count == 2;
    for (int i = 2; i < count; i++) wanted |= std::string_view(words[i]) == sample.Name;
    if (!wanted) continue;
    TDocView doc;
    sample.Build(doc);
    Save(*PaintedPage(doc, 0), words[1], sample.Name);
    PrintDocument(doc, {.Printer = Utf8ToWide(std::string(words[1]) + "/" + sample.Name + ".pdf")});
    SaveWindows(sample, words[1]);
  }
  DoneGuiManagers();
  StopGraphics();
  return 0;
}
