// Paints sample documents into PNG files, to be looked at:
//   cmake --build build/test --target gallery && build/test/gallery FOLDER [NAME or FILE...]
// Each sample is shown as its first page will be printed, as a PDF file, and as a window shows it while one works on
// it.
#include <cstdio>
#include <cstdlib>
#include <filesystem>

#include "document/model/FieldTypes.h"
#include "document/printing/PrintJob.h"
#include "document/view/PageMiniature.h"
#include "formats/Document.h"
#include "foundation/core/StartStop.h"
#include "foundation/graphics/Bitmap.h"
#include "foundation/managers/Colors.h"
#include "foundation/managers/Fonts.h"
#include "foundation/managers/Tabs.h"
#include "foundation/settings/ViewOptions.h"
#include "tests/helpers/DocBuilder.h"
#include "tests/helpers/PictureWindow.h"

namespace {

// Other samples cut this text by position: SaveWork puts its first letter into a drop cap and goes
// on from substr(1), and Lists takes its first 40 or 150 characters. A new text must begin with L
// and have at least 150 characters.
constexpr std::u16string_view Prose =
    u"Le vieux phare dominait la baie depuis plus d'un siècle ; chaque soir, à l'heure où les pêcheurs rentraient, sa "
    u"lumière balayait les vagues et venait mourir sur les façades blanches du port. « Il faudra bien le réparer », "
    u"disait le maire à qui voulait l'entendre, mais personne ne savait où trouver l'argent.";

int32_t Font(std::u16string_view name) { return static_cast<int32_t>(FontManager->GetRegFont(name)->Handle()); }
constexpr TCharFormat Plain{{cpBold, 0}, {cpItalic, 0}, {cpUnderline, 0}, {cpSize, 24}};

// Only the given sides are set; the others keep what a new TBorderSet has. The set is interned,
// and the number returned is what ppBorders takes.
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
  // Each entry sets a single property, and its name is painted in that format, so the picture
  // carries its own legend. Colours have red in the lowest byte: 0x0000FF is the entry named
  // rouge.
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
      // Builds the format that undoes this entry: for {cpBold, 1} only cpBold is set, to its value
      // in DefaultCharFormat, and the rest stays Unset. A full default format would also overwrite
      // the size chosen for the line.
      for (int prop = 0; prop < CharPropCount; prop++) {
        if (format[TCharProp(prop)] != Unset) back[TCharProp(prop)] = DefaultCharFormat()[TCharProp(prop)];
      }
      b.Format(back).Text(u" Hg, ");
    }
    b.Par(u"fin.");
  }
  // The numbers go straight into cpUnderline and are also written out, so a line in the picture
  // can be traced to its value. Each kind comes a second time in bold with a colour of its own.
  for (const int32_t kind : {1, 2, 3, 4, 6, 7, 9, 10, 11, 20, 23, 25, 26, 27, 39, 43, 55}) {
    b.Format({{cpUnderline, kind}, {cpSize, 28}}).Text(u"Souligné page " + Utf8ToWide(std::to_string(kind)));
    b.Format({{cpUnderlineColor, 0xC04000}, {cpBold, 1}}).Text(u" en gras");
    b.Format({{cpUnderline, 0}, {cpUnderlineColor, AutoColor}, {cpBold, 0}}).Text(u"   ");
  }
  b.Par();
  // 𝔄 and 😀 lie beyond U+FFFF and take two UTF-16 units each, so code that splits text by unit
  // would break them.
  b.Text(u"Hors du plan de base : 𝔄𝔅ℭ 😀 et 漢字 ").Special(scNoBreakHyphen).Text(u"fin").Par();
}

void Lists(TDocView& doc) {
  TDocBuilder b(doc);
  // Makes a list and returns its handle for ppList. Level 0 gets the given style and text, deeper
  // levels a letter and a bracket. In NumberText a character whose value is a level number stands
  // for the number of that level, so {1, ')'} on level 1 gives a), b) and so on.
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
  // The text is built from a braced list because its first character is 0, the place of the number
  // of level 0. As a plain literal it would end at that zero when turned into a string_view.
  const int32_t numbers = list(nsArabic, std::u16string{0, u'.'}), roman = list(nsUpperRoman, std::u16string{0, u'.'});
  const int32_t bullets = list(nsBullet, u"•"),
                chapters = list(nsArabic, u"Article " + std::u16string{0, u' ', u':'}, followBlank);
  for (const int32_t handle : {numbers, roman, bullets, chapters}) {
    for (int i = 0; i < 4; i++) {
      // The third item goes to level 1, as true becomes 1 in ppListLevel, and the fourth returns
      // to level 0, where the outer count should go on. The second is longer, to show the hanging
      // indent.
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
  // Edges are positions and not widths: the cells end at 2200, 4400, 6600 and 8800. The row starts
  // at -108, which the left padding of 108 makes up for, so the first text begins at 0. The third
  // cell has borders three times as wide, so that two widths meet at a shared edge.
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
    // All three rows have VMerged in their first cell, but only the top one has VMergeFirst, which
    // marks where the merged cell starts. The heights are 0, -300 and 900 in turn, so it spans
    // unequal rows.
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
  // The last argument is the leader, and the two tables together go through 1 to 6. AddTable
  // returns the handle that ppTabs takes.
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
  // This stop is added after those that lie beyond it. No tab character is meant for it: the text
  // below has three tabs, for the three other stops.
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
  // Relies on a new document already having its first section. Columns and the line between them
  // belong to its Format, line numbers to its PageSetup.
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
  // The colour is set first, because MakeFillPicture has to find it in the properties.
  const auto fill = [](TShape* shape, TDocColor color) {
    shape->Props.SetProp(spFillColor, color);
    shape->MakeFillPicture();
  };
  b.Text(u"Dans le texte ");
  fill(b.Shape(900, 600), 0x00A0FF);
  b.Par(u" comme une lettre.");
  // The rectangle repeats the size as positions: 5500 - 3000 is 2500 and 2300 - 300 is 2000.
  // Change both together.
  fill(b.FloatingShape(2500, 2000, wkSquare, {3000, 300, 5500, 2300}), 0x60C060);
  for (int i = 0; i < 5; i++) b.Par(Prose, {{ppAlignment, paJustify}});
  // With wkNone the text makes no room for the shape, and spBehindDocument puts it underneath, so
  // the three paragraphs added last can run over it.
  TShape* behind = b.FloatingShape(5000, 1200, wkNone, {500, 400, 5500, 1600});
  behind->Props.SetProp(spBehindDocument, 1);
  fill(behind, 0xC0E0FF);
  for (int i = 0; i < 3; i++) b.Par(Prose);
}

void Save(TBitmap& picture, const std::string& folder, const std::string& name) {
  SavePng(picture, Utf8ToWide(folder + "/" + name + ".png"));
}

// What only shows while one works: a header being edited, handles, fields, the spotlight, a dark colour mode.
void SaveWork(const std::string& folder) {
  TDocView doc;
  TDocBuilder b(doc);
  b.HeaderFooter(hsHeader, u"En-tête que l'on modifie").HeaderFooter(hsFooter, u"Pied de page");
  TField* dropCap = b.Begin(fkDropCap);
  dropCap->DropCap = {0, 3, 60, 0};
  b.Format({{cpSize, 88}})
      .Text(u"L")
      .End(dropCap)
      .Format({{cpSize, 24}})
      .Par(Prose.substr(1), {{ppAlignment, paJustify}});
  b.Text(u"Un champ : ").Field(fkField, ftDate, u"DATE", u"26 décembre").Text(u", un signet : ");
  b.Field(fkBookmark, 0, u"ici", u"marqué").Par(u".", {{ppKeepWithNext, 1}});
  TShape* picture = b.FloatingShape(2400, 1500, wkSquare, {4000, 200, 6400, 1700});
  picture->Props.SetProp(spFillColor, 0x60A0F0);
  picture->MakeFillPicture();
  for (int i = 0; i < 4; i++) b.Par(Prose, {{ppAlignment, paJustify}});
  b.Text(u"Avant").Special(scPageBreak).Par(u"après le saut").Par(u"Fin");
  // Declared after the document it shows, so it is destroyed first. Each picture below is taken
  // from this window after a change to the view and a Repaint.
  TPictureWindow window(doc, 900, 700);
  const auto save = [&](const char* name) {
    doc.Repaint();
    Save(window.Picture, folder, std::string("work-") + name);
  };
  doc.PaginateAll();
  doc.SelectedShapes.Add(picture);
  ViewOptions.Flags |= voFormattingMarks;
  save("marks");
  // ViewOptions is shared by the whole program, so the flag is taken back, or the later pictures
  // would show the marks as well.
  ViewOptions.Flags &= ~uint32_t{voFormattingMarks};
  doc.SelectedShapes.Clear();

  doc.EditedField = doc.Sections[0]->HeaderFooters[hsHeader];
  save("header");
  doc.EditedField = nullptr;

  doc.SpotMode = true;
  doc.SetCaretAt(2, 10);
  save("spotlight");
  doc.SpotMode = false;

  TColorScheme dark;
  // Only four colours differ from a default TColorScheme. The manager is shared too, so a default
  // scheme is loaded again after the picture. The selection below is there to show crSelection.
  dark.Colors[crText] = 0xE0E0E0;
  dark.Colors[crPaper] = 0x302820;
  dark.Colors[crSelection] = 0x805030;
  dark.Colors[crPageGap] = 0x101010;
  ColorManager->LoadColorMode(dark);
  doc.Select(1, 3, 1, 200);
  save("dark");
  ColorManager->LoadColorMode(TColorScheme());
  doc.SetPrintPreview(true);
  save("preview");
}

void SaveMiniatures(const std::string& folder) {
  // Four tiles of 200 side by side fill the 800 pixels; another miniature needs a wider bitmap.
  TBitmap picture(800, 200, pf32bit);
  TPageSetup setup, wide, facing, envelope;
  std::swap(wide.Width, wide.Height);
  facing.MirrorMargins = 1;
  envelope.Width = 12472;
  envelope.Height = 6236;
  TSectionFormat columns;
  columns.ColumnCount = 3;
  columns.SeparatorLine = 1;
  // Passed by address below, as is columns, so both must live until the loop has painted.
  const TMiniaturePageNumber number{false, 4};
  const TPageMiniature miniatures[] = {{setup, mtBody, true, &number},
                                       {setup, mtHeadingBodyAndFooting, true, nullptr, &columns},
                                       {facing, mtBody, true, &number},
                                       {envelope, mtEnvelope}};
  int x = 0;
  for (const TPageMiniature& miniature : miniatures) {
    PaintPageMiniature(picture.GetCanvas(), {x, 0, x + 200, 200}, miniature);
    x += 200;
  }
  SavePng(picture, Utf8ToWide(folder + "/miniatures.png"));
}

// Name is both the word on the command line and the start of the file names. Build must work on a
// new document each time: main calls it for the printed page, and SaveWindows again for a document
// of its own.
struct TSample {
  const char* Name;
  void (*Build)(TDocView& doc);
};
constexpr TSample Samples[] = {{"texts", Texts},           {"formats", Formats}, {"lists", Lists},  {"tables", Tables},
                               {"paragraphs", Paragraphs}, {"pages", Pages},     {"shapes", Shapes}};

// The first pages of a document from a file, and all of them as a PDF.
bool SaveFile(const std::filesystem::path& file, const std::string& folder) {
  TDoc doc;
  doc.StateFlags.set(sfEndWithParMark);
  if (!doc.LoadFile(file.u16string())) return false;
  const std::string name = file.stem().string();
  // PageCount is asked again after each Paginate, since the layout decides how many pages there
  // are. Pages count from 0 here and from 1 in file names, so a document of one page gives only
  // name-1.png.
  for (int page = 0; page < 3; page++) {
    doc.Paginate(doc.PageCount(), page);
    if (page < doc.PageCount()) Save(*PaintedPage(doc, page), folder, name + "-" + std::to_string(page + 1));
  }
  return PrintDocument(doc, {.Printer = Utf8ToWide(folder + "/" + name + ".pdf")});
}

// The same document as the user sees it: zoomed, with a selection, with formatting marks.
void SaveWindows(const TSample& sample, const std::string& folder) {
  TDocView doc;
  sample.Build(doc);
  TPictureWindow window(doc, 900, 700);
  // Runs from paragraph 1 to paragraph 3, counted from 0, so a sample needs at least four
  // paragraphs.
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
  // The builders take fonts and tabs from the managers, so these are started before a document is
  // made. Each document lives inside a loop or a function and is gone before DoneGuiManagers.
  StartGraphics();
  InitGuiManagers();
  StartDocument();
  for (const TSample& sample : Samples) {
    // With the folder alone, every sample is painted. Otherwise a sample needs its name among the
    // words. A word may also be a file, which the loop after the samples looks for.
    bool wanted = count == 2;
    for (int i = 2; i < count; i++) wanted |= std::string_view(words[i]) == sample.Name;
    if (!wanted) continue;
    TDocView doc;
    sample.Build(doc);
    Save(*PaintedPage(doc, 0), words[1], sample.Name);
    PrintDocument(doc, {.Printer = Utf8ToWide(std::string(words[1]) + "/" + sample.Name + ".pdf")});
    SaveWindows(sample, words[1]);
  }
  if (count == 2) {
    SaveMiniatures(words[1]);
    SaveWork(words[1]);
  }
  for (int i = 2; i < count; i++) {
    if (std::filesystem::exists(words[i]) && !SaveFile(words[i], words[1])) std::printf("%s: not read\n", words[i]);
  }
  DoneGuiManagers();
  StopGraphics();
  return 0;
}
