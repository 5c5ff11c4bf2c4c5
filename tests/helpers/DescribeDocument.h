// All of a document that its file should hold, as text without any handle or index: two documents are the same when
// their descriptions are. A line for each paragraph, row, section and style.
#pragma once

#include <algorithm>
#include <map>
#include <string>
#include <utility>
#include <vector>

#include "document/model/Pictures.h"
#include "formats/DocFiles.h"
#include "formats/Writing.h"
#include "foundation/managers/Fonts.h"
#include "foundation/managers/Tabs.h"
#include "foundation/text/Encoding.h"
#include "foundation/text/Tables.h"
#include "foundation/text/Text.h"

// Every Add appends to text_, so the order of calls is the order of the description. An object
// serves for one call of Describe, which moves the text out, while lists_ keeps the numbers given
// to lists.
class TDescriber {
 public:
  explicit TDescriber(TDocFiles& doc) : doc_(doc) {}

  // Goes from the body through headers, sections and styles to properties and settings. The
  // document is not left untouched: its section ranges are brought up to date, and each paragraph
  // is normalized before it is read.
  std::string Describe() {
    doc_.UpdateSectionRanges();
    for (int i = 0; i < doc_.GetStoryStart(stHeadersFooters); i++) DescribePar(i);
    // The order in which the texts of headers stand has no meaning.
    for (const auto& section : doc_.Sections) {
      for (const TField* header : section->HeaderFooters) {
        if (!header) continue;
        const TFragment range = NoteBodyRange(doc_, *header);
        for (int i = range.Start.Par; i <= range.End.Par; i++) DescribePar(i);
      }
    }
    // Paragraphs of the header story that no section's HeaderFooters reach are not described
    // above, but they still change this count.
    Add("header paragraphs " + std::to_string(doc_.StoryCounts[stHeadersFooters]) + "\n");
    for (const auto& section : doc_.Sections) DescribeSection(*section);
    // Some formats have an order of their own for styles.
    std::vector<std::string> styles;
    for (int i = 0; i < doc_.Styles.Count(); i++) styles.push_back(DescribeStyle(*doc_.Styles[i]));
    std::ranges::sort(styles);
    for (const std::string& style : styles) Add(style);
    const TDocProps& p = doc_.Props;
    for (const auto* value :
         {&p.Title, &p.Subject, &p.Author, &p.Manager, &p.Company, &p.Category, &p.Keywords, &p.Comments}) {
      Add("[" + WideToUtf8(*value) + "]");
    }
    const THyphenation& h = doc_.Hyphenation;
    Add("\nsettings");
    AddAll({doc_.DefaultTabInterval, doc_.NoteSeparators, doc_.DefaultLanguage, h.Automatic, h.Capitals, h.Zone,
            h.ConsecutiveLimit, doc_.WritingTarget.Value});
    AddFormat(doc_.FootnoteRefFormat, TCharFormat());
    AddFormat(doc_.EndnoteRefFormat, TCharFormat());
    return std::move(text_);
  }

 private:
  void Add(std::string_view text) { text_ += text; }
  void Add(std::string_view name, int64_t value) { text_ += " " + std::string(name) + "=" + std::to_string(value); }

  void AddAll(std::initializer_list<int64_t> values) {
    for (const int64_t value : values) Add(" " + std::to_string(value));
  }

  // Only properties that differ from base are written, as their number and value in braces. The
  // character style is left out and a font is written by its name, because a handle may differ
  // between two documents that look the same.
  void AddFormat(const TCharFormat& format, const TCharFormat& base) {
    for (int i = 0; i < CharPropCount; i++) {
      const TCharProp prop = TCharProp(i);
      if (format[prop] == base[prop] || prop == cpCharStyle) continue;
      if (prop == cpFont && format[prop] != Unset) {
        Add("{" + WideToUtf8(FontManager->FontOf(format)->Name) + "}");
      } else {
        Add("{" + std::to_string(i) + ":" + std::to_string(format[prop]) + "}");
      }
    }
  }

  // An invisible border is always a dash, whatever colour or width it still carries, so such
  // leftovers make no difference. Only paragraph borders are written with their spacing.
  void AddBorder(const TBorder& border, bool spaced = false) {
    if (!border.IsVisible()) return Add(" -");
    Add(" " + std::to_string(border.Style) + "/" + std::to_string(border.Width) + "/" + std::to_string(border.Color));
    if (spaced) Add("/" + std::to_string(border.Space));
  }

  // Tabs, borders, lists and styles are held as handles or indexes, so what they refer to is
  // written instead. std::max(0, ...) turns a negative value into handle 0.
  void AddFormat(const TParFormat& format, const TParFormat& base) {
    for (int i = 0; i < ParPropCount; i++) {
      const TParProp prop = TParProp(i);
      if (format[prop] == base[prop]) continue;
      if (prop == ppTabs) {
        Add(" tabs");
        for (const TTabStop& stop : TabManager->GetTable(std::max(0, format[prop]))) {
          Add(" " + std::to_string(stop.Position) + "/" + std::to_string(stop.Kind) + "/" +
              std::to_string(stop.Leader));
        }
      } else if (prop == ppBorders) {
        Add(" borders");
        for (const TBorder& border : GetBorderSet(std::max(0, format[prop])).Borders) AddBorder(border, true);
      } else if (prop == ppList) {
        const TAutoList* list = TAutoList::FromHandle(static_cast<uint32_t>(std::max(0, format[prop])));
        if (list) AddList(*list, format[ppListLevel]);
      } else if (prop == ppStyle) {
        const int32_t style = format[prop];
        // Style 0 and an index outside the table add nothing.
        if (style > 0 && style < doc_.Styles.Count()) Add(" style " + WideToUtf8(doc_.Styles[style]->StoredName));
      } else {
        Add("p" + std::to_string(i), format[prop]);
      }
    }
  }

  void AddList(const TAutoList& list, int level) {
    const TListLevel& l = list.Level(level);
    std::u16string text = l.NumberText;
    for (char16_t& c : text) {
      // Values below 9 stand for level numbers and are not printable; they become digits, so {0,
      // '.'} is written as a readable 0 and a full stop.
      if (c < 9) c = static_cast<char16_t>(u'0' + c);
    }
    Add(" list(" + WideToUtf8(text) + ")");
    // A list gets the next free number at its first use and keeps it, as emplace leaves an
    // existing entry alone. Lists met in the order A, B, A give 0, 1, 0, whatever their handles.
    Add("which", lists_.emplace(&list, lists_.size()).first->second);
    AddAll({list.SingleLevel, l.Alignment, l.Follow, l.NoRestart, l.RestartAfter, l.Legal});
    if (l.PictureBullet) AddShape(*l.PictureBullet);
    Add("start", l.Start);
    Add("style", l.NumberStyle);
    AddFormat(l.CharFormat, TCharFormat());
    Add("left", l.ParFormat[ppLeftIndent]);
    Add("first", l.ParFormat[ppFirstIndent]);
  }

  void AddShape(const TShape& shape) {
    const std::string data = shape.Graphic->ReadData();
    const SIZE size = shape.IsHorizontalRule() ? SIZE{} : shape.GetSize();  // a rule gets one from the layout
    // The data is represented by its length and at most five digits of its hash. std::hash need
    // only agree within one run of a program, so compare descriptions there and do not store them.
    Add("<picture " + std::to_string(shape.Graphic->Kind) + " " + std::to_string(data.size()) + " bytes " +
        std::to_string(std::hash<std::string>()(data) % 100000) + " " + std::to_string(size.cx) + "x" +
        std::to_string(size.cy));
    if (!shape.IsInline()) {
      const RECT& r = shape.Props.RelRect;
      Add(" floats " + std::to_string(shape.Props.WrapKind));
      AddAll({shape.Props.WrapSide, shape.Props.ZOrder});
      for (const POINT& point : shape.Props.WrapPolygon) AddAll({point.x, point.y});
      // An aligned shape gets 0 in place of its left edge, but its width still counts: edges 4000
      // and 6400 give 2400 as the third value in either case.
      const auto left = shape.Props.GetProp(spPosH) > 0 ? 0 : r.left;  // else its alignment places it
      for (const auto side : {left, r.top, r.right - r.left, r.bottom}) Add(" " + std::to_string(side));
    }
    for (const auto& [id, value] : shape.Props.Props()) {
      if (value != ShapePropDefault(id)) Add(" " + std::to_string(id) + ":" + std::to_string(value));
    }
    Add(">");
  }

  void DescribePar(int index) {
    TPar& par = *doc_.Pars[index];
    par.Normalize();
    const TStory story = doc_.GetStory(index);
    if (story != stHeadersFooters && index == doc_.GetStoryStart(story)) Add("story " + std::to_string(story) + "\n");
    TCharFormat format = DefaultCharFormat(), shown = format;
    // format follows each property item, while shown holds what was last written. The difference
    // goes out only before text, a mark or the like, so bold switched on and off again with
    // nothing between leaves no trace.
    const auto show = [&] {
      AddFormat(format, shown);
      shown = format;
    };
    for (const TContentItem& item : par.Content) {
      if (item.IsProp()) {
        format[TCharProp(item.Kind)] = static_cast<int32_t>(item.Value);
      } else if (item.IsText()) {
        show();
        Add(WideToUtf8(item.Text));
      } else if (item.IsField()) {
        const TField* field = TField::FromHandle(item.Value);
        if (!field) continue;
        if (item.Kind == tkFieldEnd) {
          Add("/" + std::to_string(field->Kind) + ">");
        } else {
          Add("<" + std::to_string(field->Kind) + " " + WideToUtf8(GetWrittenCode(doc_, *field)) + " ");
          // For other kinds of field a difference in Flags does not count.
          if (field->Kind == fkNoteRef || field->Kind == fkField) Add("flags", field->Flags);
          if (const TDropCap& cap = field->DropCap; field->Kind == fkDropCap) {
            AddAll({cap.Position, cap.Lines, cap.Distance, cap.VerticalOffset});
          }
          if (field->Shape) AddShape(*field->Shape);
        }
      } else if (item.IsTag(tkShape)) {
        if (const TShape* shape = TShape::FromHandle(item.Value)) AddShape(*shape);
      } else if (item.IsTag(tkRowEnd)) {
        DescribeRow(*TTableRow::FromHandle(item.Value));
      } else {
        // Whether the mark of a list item is raised shows nowhere, and other programs would raise the number with it.
        if (par.GetList() && (item.PlainText() == scParEnd || item.PlainText() == scCellEnd))
          format[cpVertPos] = vpBaseline;
        // The format of a section break is not written, so a difference there does not count.
        if (item.PlainText() != scSectionBreak) show();
        Add("<" + std::to_string(item.PlainText()) + ">");
      }
    }
    AddFormat(par.Format, DefaultParFormat());
    text_ += "\n";
  }

  void DescribeRow(const TTableRow& row) {
    Add("row");
    Add("left", row.LeftEdge);
    Add("height", row.Height);
    Add("align", row.Alignment);
    Add("width", row.PreferredWidth);
    Add("header", row.HeaderRow);
    Add("keep", row.KeepTogether);
    AddAll({row.TableShading, row.TablePatternColor, row.TableShadingPercent});
    for (const TBorder& border : row.TableBorders) AddBorder(border);
    for (const int32_t padding : row.CellPadding) Add(" " + std::to_string(padding));
    for (const TTableCell& cell : row.Cells) {
      Add(" |");
      Add("right", cell.RightEdge);
      // 0 is a cell that is not merged, 3 the first of a vertical merge and 1 one that continues
      // it.
      Add("merge", cell.VMerged + 2 * cell.VMergeFirst);
      Add("align", cell.VertAlign);
      AddAll({cell.Shading, cell.PatternColor, cell.ShadingPercent, cell.RelativeWidth});
      for (const int32_t padding : cell.Padding) Add(padding == Unset ? " -" : " " + std::to_string(padding));
      for (const TBorder& border : cell.Borders) AddBorder(border);
    }
  }

  std::string StyleName(int index) const {
    return index >= 0 && index < doc_.Styles.Count() ? WideToUtf8(doc_.Styles[index]->StoredName) : "none";
  }

  // The Add functions write only to text_, so it is set aside and emptied, then put back as the
  // finished line is taken out. Describe can thus sort the lines before it adds them.
  std::string DescribeStyle(const TStyle& style) {
    const std::string before = std::exchange(text_, {});
    Add("style " + WideToUtf8(style.StoredName) + " on " + StyleName(style.BasedOn));
    Add(" next " + StyleName(style.NextStyle));
    Add("key", style.HotKey);
    AddFormat(style.CharFormat, TCharFormat());
    AddFormat(style.ParFormat, TParFormat());
    return std::exchange(text_, before) + "\n";
  }

  void DescribeSection(const TSection& section) {
    const TPageSetup& s = section.PageSetup;
    Add("section");
    AddAll({s.Width, s.Height, s.Landscape, s.Left, s.Right, s.Top, s.Bottom, s.HeaderDistance, s.FooterDistance});
    AddAll({s.MirrorMargins, s.EvenOddHeaders, s.TitlePage, s.NoEndnotes, section.PageNumberFormat,
            section.PageNumberStart});
    // Details of line numbers count only where numbering is on. In the same way columns are listed
    // only when there are two or more, and the break kind is left out for the last section.
    if (s.LineNumberInterval > 0)
      AddAll({s.LineNumberInterval, s.LineNumberDistance, s.LineNumberStart, s.LineNumberRestart});
    const TSectionFormat& format = section.Format;
    if (&section != doc_.Sections.back().get()) Add("break", format.BreakKind);
    Add("columns", format.ColumnCount);
    for (int i = 0; format.ColumnCount > 1 && i < format.ColumnCount; i++) {
      const TColumnExtent column = section.GetColumnExtent(i);
      AddAll({column.Start, column.Width, format.SeparatorLine});
    }
    for (const TNoteOptions& notes : {section.FootnoteOptions, section.EndnoteOptions}) {
      AddAll({notes.Position, notes.NumberStyle, notes.StartAt, notes.Restart});
    }
    for (const TField* area : section.HeaderFooters) Add(area ? " +" : " -");
    text_ += "\n";
  }

  TDocFiles& doc_;
  std::string text_;
  std::map<const TAutoList*, int64_t> lists_;  // in the order of their use: which paragraphs count together
};

inline std::string DescribeDocument(TDocFiles& doc) { return TDescriber(doc).Describe(); }

// The first line in which two descriptions differ, as both have it; empty when they are equal.
inline std::string FirstDifference(const std::string& a, const std::string& b) {
  if (a == b) return {};
  size_t line = 0, i = 0;
  for (; i < a.size() && i < b.size() && a[i] == b[i]; i++) {
    if (a[i] == '\n') line = i + 1;
  }
  constexpr size_t around = 150;
  // Keeps the difference in view in a long line: when it lies 400 characters in, the start moves
  // to 250 and the text runs to 550 at most, which is 150 on either side.
  if (i - line > around) line = i - around;
  const auto text = [&](const std::string& s) {
    // Both texts agree up to line, so it is never past the end of either and substr is valid even
    // when one stops first. Without a further line break find gives npos, and the limit of 300
    // applies.
    return s.substr(line, std::min(s.find('\n', line) - line, 2 * around));
  };
  return text(a) + "\n" + text(b);
}
