// A document with everything in it, at random; the same seed gives the same one.
#pragma once

#include <random>

#include "document/model/Borders.h"
#include "document/model/DocModel.h"
#include "document/model/StateFlags.h"
#include "tests/helpers/DocBuilder.h"

// Builds its whole document in the constructor: the first section's setup, 1 to 40 blocks, a last
// paragraph and perhaps some headers and footers. Text goes in through the builder b_, while list
// and table records are made in doc itself and referred to by their handles. The random choices
// all come from random_ by way of Number, so a draw that is added, removed or moved changes the
// documents that the seeds stand for.
template <class TDocument>
class TRandomDoc {
 public:
  explicit TRandomDoc(unsigned seed) : random_(seed), b_(doc) {
    if (Chance(4)) doc.ViewMode = Chance(2) ? vmDraftPartial : vmDraftNoLayout;
    SetUpSection(*doc.Sections[0]);
    for (int i = Number(1, 40); i > 0; i--) AddBlock();
    b_.Par(Words());
    // Paragraphs may have been given ppCollapsed straight through their format, so the collapsed
    // ranges have to be worked out anew.
    doc.StateFlags.set(sfCollapsedRangesStale);
    for (int i = 0; i < HeaderSlotCount; i++) {
      if (Chance(8)) b_.HeaderFooter(THeaderSlot(i), Words());
    }
  }
  TDocument doc;

  // Both ends are possible results, and low must not be above high. How the standard library gets
  // from random_ to the number is its own affair, so another library may make other documents from
  // the same seed.
  int Number(int low, int high) { return std::uniform_int_distribution(low, high)(random_); }
  // True once in so many times: Chance(4) in a quarter of the calls, Chance(1) in all of them.
  // Each call uses up a draw, whatever it answers.
  bool Chance(int in) { return Number(1, in) == 1; }
  // Mostly sensible, now and then anything.
  int32_t Measure(int32_t high) { return Chance(12) ? Number(-40000, 40000) : Number(0, high); }

  std::u16string Words() {
    std::u16string text;
    // One text in six is empty. Most others have up to 25 words, and one in twenty of them up to
    // 300.
    for (int i = Chance(6) ? 0 : Number(1, Chance(20) ? 300 : 25); i > 0; i--) {
      // A word is one letter repeated, mostly 1 to 12 times; one in sixty has 80 to 300 letters,
      // with no place to break inside. The index runs over seven plain letters, an accented one
      // and an ideograph.
      text += std::u16string(static_cast<size_t>(Chance(60) ? Number(80, 300) : Number(1, 12)),
                             u"aeinrst\u00E9\u4E2D"[Number(0, 8)]);
      text += Chance(20) ? u'-' : u' ';
    }
    return text;
  }

 private:
  TCharFormat CharFormat() {
    TCharFormat format;
    // Sets a property one time in eight and otherwise leaves it out of the format, so that most
    // formats name only a few.
    const auto set = [&](TCharProp prop, int32_t low, int32_t high) {
      if (Chance(8)) format[prop] = Number(low, high);
    };
    set(cpSize, 2, Chance(20) ? 3000 : 60);
    for (const TCharProp prop : {cpBold, cpItalic, cpSmallCaps, cpAllCaps}) set(prop, 0, 1);
    set(cpVertPos, 0, 2);
    set(cpScale, 1, 600);
    set(cpSpacing, -200, 200);
    set(cpOffset, -100, 100);
    set(cpKerning, 0, 40);
    return format;
  }

  TParFormat ParFormat() {
    TParFormat format;
    const auto flag = [&](TParProp prop, int in) {
      if (Chance(in)) format.Set(prop, 1);
    };
    if (Chance(4)) format.Set(ppLeftIndent, Measure(3000));
    if (Chance(4)) format.Set(ppFirstIndent, Number(-1500, 1500));
    if (Chance(6)) format.Set(ppRightIndent, Measure(3000));
    if (Chance(3)) format.Set(ppAlignment, Number(0, 3));
    if (Chance(4)) format.Set(ppSpaceBefore, Chance(4) ? AutoSpace : Measure(600));
    if (Chance(4)) format.Set(ppSpaceAfter, Chance(4) ? AutoSpace : Measure(600));
    if (Chance(5)) {
      // The spacing comes from the same range whether it is a multiple or not, and may be negative
      // or zero.
      format.Set(ppLineSpacingMultiple, Number(0, 1));
      format.Set(ppLineSpacing, Number(-600, 900));
    }
    flag(ppKeepWithNext, 6);
    flag(ppKeepTogether, 8);
    flag(ppPageBreakBefore, 25);
    flag(ppWidowControl, 3);
    flag(ppContextualSpacing, 8);
    flag(ppSuppressLineNumbers, 9);
    if (Chance(8)) format.Set(ppOutlineLevel, Number(0, 8));
    flag(ppCollapsed, 10);
    if (Chance(10)) {
      TBorderSet borders;
      for (TBorder& border : borders.Borders) border = {Number(0, 120), Chance(3) ? bsNone : bsSingle, 0, Measure(100)};
      // The format holds a number, not the borders themselves; interning the set gives that
      // number.
      format.Set(ppBorders, InternBorderSet(borders));
    }
    if (Chance(8)) {
      // A new list is made when there is none and then one time in five, so that several
      // paragraphs often share a list and its numbering goes on.
      if (doc.AutoLists.empty() || Chance(5)) {
        TAutoList* list = doc.NewAutoList();
        for (TListLevel& level : list->Levels) {
          // Either a bullet or a text of two characters, the code 0 and a dot. The braces matter:
          // with round brackets it would be a dot repeated no times.
          level.NumberText = Chance(3) ? u"\u2022" : std::u16string{0, u'.'};
          level.Alignment = static_cast<uint8_t>(Number(0, 2));
          level.Follow = TListFollow(Number(0, 2));
        }
      }
      format.Set(ppList, static_cast<int32_t>(doc.AutoLists.back()->Handle()));
      format.Set(ppListLevel, Number(0, 8));
      // The list was set in the format directly, so the lists have to be brought up to date before
      // they are used.
      doc.StateFlags.set(sfListsStale);
    }
    return format;
  }

  void SetUpSection(TSection& section) {
    TPageSetup& setup = section.PageSetup;
    if (Chance(3)) {
      const bool anything = Chance(12);
      for (int32_t* size : {&setup.Width, &setup.Height}) *size = anything ? Number(0, 40000) : Number(8000, 20000);
      for (int32_t* margin :
           {&setup.Left, &setup.Right, &setup.Top, &setup.Bottom, &setup.HeaderDistance, &setup.FooterDistance}) {
        *margin = anything ? Number(0, 20000) : Number(0, 2000);
      }
      // Size and margins are drawn without regard to each other: a width of 0 may come with 20000
      // on either side. The clamping comes after all of them, since it needs the whole setup.
      ClampPageSetup(setup);
    }
    setup.TitlePage = Chance(6);
    setup.EvenOddHeaders = Chance(6);
    setup.MirrorMargins = Chance(6);
    setup.LineNumberInterval = Chance(6) ? Number(0, 5) : 0;
    setup.LineNumberRestart = Number(0, 2);
    TSectionFormat& format = section.Format;
    // Two sections in three have one column. Of the rest, one in eight may have up to 64 and the
    // others up to 4.
    format.ColumnCount = Chance(3) ? Number(1, Chance(8) ? 64 : 4) : 1;
    format.ColumnSpacing = Measure(1500);
    format.EqualWidth = !Chance(4);
    // All the columns get a width and a gap, also those beyond ColumnCount and those of sections
    // with equal widths.
    for (TColumn& column : format.Columns) column = {Number(0, 5000), Number(0, 1000)};
    section.FootnoteOptions = {Number(0, 3), 0, Number(0, 3), Number(0, 2)};
    section.EndnoteOptions = {Number(0, 3), 2, Number(0, 3), Number(0, 2)};
  }

  void AddBlock() {
    // Of the 15 numbers one makes a table, one a section break and 13 a paragraph.
    switch (Number(0, 14)) {
      case 0:
        AddTable();
        break;
      case 1:
        b_.SectionBreak(TBreakKind(Number(0, 3)), Words());
        // The break comes first, so that the last section is the one after it and not the one it
        // closes.
        SetUpSection(*doc.Sections.back());
        break;
      default:
        AddPar();
    }
  }

  void AddPar() {
    if (Chance(20)) {
      // End needs the field that Begin returned. The size goes back to 24 afterwards, or the rest
      // of the paragraph would be as large as the drop cap.
      const TField* drop = b_.Begin(fkDropCap);
      b_.Format({{cpSize, Number(20, 200)}}).Text(u"A").End(drop).Format({{cpSize, 24}});
    }
    for (int i = Number(0, 4); i > 0; i--) {
      if (Chance(2)) b_.Format(CharFormat());
      b_.Text(Words());
      // Numbers 7 to 14 add nothing, so a little over half of the passages are followed by plain
      // text or the paragraph's end.
      switch (Number(0, 14)) {
        case 0:
          b_.Special(scTab);
          break;
        case 1:
          b_.Special(scLineBreak);
          break;
        case 2:
          b_.Special(Chance(2) ? scPageBreak : scColumnBreak);
          break;
        case 3:
          b_.Special(Chance(2) ? scNoBreakSpace : scOptionalHyphen);
          break;
        case 4:
          b_.Note(Words(), Chance(3));
          break;
        case 5:
          AddShape(*b_.Shape(Measure(6000), Measure(6000)));
          break;
        case 6: {
          // The corner is drawn first and the extent added to it, so the rectangle is never inside
          // out, though it may have no width or height. Negative corners put the shape partly
          // outside.
          const int32_t left = Number(-500, 8000), top = Number(-500, 8000);
          const RECT place{left, top, left + Number(0, 7000), top + Number(0, 7000)};
          AddShape(*b_.FloatingShape(Measure(6000), Measure(6000), TWrapKind(Number(1, 5)), place));
          break;
        }
        default:
          break;
      }
    }
    b_.Par({}, ParFormat());
  }

  void AddShape(TShape& shape) {
    shape.Props.UniformScale = Chance(4);
    if (Chance(6)) shape.Props.SetProp(spHorizRule, 1);
    if (Chance(4)) shape.Props.SetProp(spPosH, Number(0, 3));
    if (Chance(4)) shape.Props.SetProp(spPosV, Number(0, 3));
    shape.Props.SetProp(spPosRelH, Number(0, 7));
    shape.Props.SetProp(spPosRelV, Number(0, 7));
    shape.Props.WrapSide = Number(0, 3);
    if (Chance(4)) shape.Props.WrapPolygon = {{0, 0}, {21600, 10000}, {10000, 21600}, {0, 15000}};
  }

  void AddTable() {
    const int columns = Number(1, Chance(20) ? 63 : 5), rows = Number(1, Chance(10) ? 80 : 8);
    const bool merged = Chance(3);
    TRowFormat row;
    row.Alignment = Number(0, 2);
    row.LeftEdge = Chance(5) ? Number(-2000, 2000) : 0;
    row.CellPadding = {Number(0, 200), Number(0, 100), Number(0, 200), Number(0, 100)};
    for (int r = 0; r < rows; r++) {
      // The row format is used again for each row; this gives it fresh cells, so no merging or
      // borders are carried over from the row above.
      row.Cells.assign(static_cast<size_t>(columns), {});
      row.Height = Chance(6) ? Measure(3000) : 0;
      row.KeepTogether = Chance(6);
      row.HeaderRow = r < 2 && Chance(3);
      for (int c = 0; c < columns; c++) {
        TTableCell& cell = row.Cells[static_cast<size_t>(c)];
        // Usually the columns share 9000 evenly: with 4 of them the edges are at 2250, 4500, 6750
        // and 9000 from the left one. One cell in forty takes its own step, so an edge can lie
        // before its neighbour's.
        cell.RightEdge = row.LeftEdge + (c + 1) * (Chance(40) ? Number(0, 3000) : 9000 / columns);
        cell.VertAlign = static_cast<uint8_t>(Number(0, 2));
        // Only the first column is merged downwards. The top row has to begin a merged cell,
        // having nothing above it; a later row begins another one time in three.
        if (merged && c == 0) cell.VMerged = true, cell.VMergeFirst = r == 0 || Chance(3);
        for (TBorder& border : cell.Borders) border = {Number(0, 100), Chance(4) ? bsNone : bsSingle, 0, 0};
      }
      // Stores a copy of the row and keeps the record, whose handle goes into the row's end mark
      // below.
      TTableRow* record = doc.TableRows.Add(std::make_unique<TTableRow>(row));
      for (int c = 0; c < columns; c++) {
        // One cell in six gets paragraphs before its last one, which the cell's end mark closes.
        for (int i = Chance(6) ? Number(1, 6) : 0; i > 0; i--) {
          TParFormat format = ParFormat();
          format.Set(ppInTable, 1);
          b_.Par(Words(), format);
        }
        b_.Text(columns > 10 ? u"x" : Words());
        if (Chance(30)) b_.Note(Words());
        b_.Tag(tkCellEnd).Close({{ppInTable, 1}});
      }
      b_.Tag(tkRowEnd, record->Handle()).Close({{ppInTable, 1}});
    }
    // A paragraph outside the table follows it, so that two tables drawn one after the other stay
    // apart.
    b_.Par(Words());
  }

  std::mt19937 random_;
  TDocBuilder b_;
};
