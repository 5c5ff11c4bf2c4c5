// All of a document that its file should hold, as text without any handle or index: two documents are the same when
// their descriptions are. A line for each paragraph, row, section and style.
#pragma once

#include <string>

#include "document/model/Pictures.h"
#include "formats/DocFiles.h"
#include "foundation/managers/Fonts.h"
#include "foundation/managers/Tabs.h"
#include "foundation/text/Encoding.h"
#include "foundation/text/Text.h"

class TDescriber {
 public:
  explicit TDescriber(TDocFiles& doc) : doc_(doc) {}

  std::string Describe() {
    doc_.UpdateSectionRanges();
    for (int i = 0; i < doc_.Pars.Count(); i++) DescribePar(i);
    for (const auto& section : doc_.Sections) DescribeSection(*section);
    for (int i = 0; i < doc_.Styles.Count(); i++) {
      const TStyle& style = *doc_.Styles[i];
      Add("style " + WideToUtf8(style.StoredName) + " on " + std::to_string(style.BasedOn));
      AddFormat(style.CharFormat, TCharFormat());
      AddFormat(style.ParFormat, TParFormat());
      text_ += "\n";
    }
    const TDocProps& p = doc_.Props;
    for (const auto* value :
         {&p.Title, &p.Subject, &p.Author, &p.Manager, &p.Company, &p.Category, &p.Keywords, &p.Comments}) {
      Add("[" + WideToUtf8(*value) + "]");
    }
    return std::move(text_);
  }

 private:
  void Add(std::string_view text) { text_ += text; }
  void Add(std::string_view name, int64_t value) { text_ += " " + std::string(name) + "=" + std::to_string(value); }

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

  void AddBorder(const TBorder& border) {
    if (!border.IsVisible()) return Add(" -");
    Add(" " + std::to_string(border.Style) + "/" + std::to_string(border.Width) + "/" + std::to_string(border.Color));
  }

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
        for (const TBorder& border : GetBorderSet(std::max(0, format[prop])).Borders) AddBorder(border);
      } else if (prop == ppList) {
        const TAutoList* list = TAutoList::FromHandle(static_cast<uint32_t>(std::max(0, format[prop])));
        if (list) AddList(*list, format[ppListLevel]);
      } else if (prop == ppStyle) {
        const int32_t style = format[prop];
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
      if (c < 9) c = static_cast<char16_t>(u'0' + c);
    }
    Add(" list(" + WideToUtf8(text) + ")");
    Add("start", l.Start);
    Add("style", l.NumberStyle);
    AddFormat(l.CharFormat, TCharFormat());
    Add("left", l.ParFormat[ppLeftIndent]);
    Add("first", l.ParFormat[ppFirstIndent]);
  }

  void AddShape(const TShape& shape) {
    const std::string data = shape.Graphic->ReadData();
    const SIZE size = shape.GetSize();
    Add("<picture " + std::to_string(shape.Graphic->Kind) + " " + std::to_string(data.size()) + " bytes " +
        std::to_string(std::hash<std::string>()(data) % 100000) + " " + std::to_string(size.cx) + "x" +
        std::to_string(size.cy));
    if (!shape.IsInline()) {
      const RECT& r = shape.Props.RelRect;
      Add(" floats " + std::to_string(shape.Props.WrapKind));
      for (const auto side : {r.left, r.top, r.right, r.bottom}) Add(" " + std::to_string(side));
    }
    for (const auto& [id, value] : shape.Props.Props()) Add(" " + std::to_string(id) + ":" + std::to_string(value));
    Add(">");
  }

  void DescribePar(int index) {
    TPar& par = *doc_.Pars[index];
    par.Normalize();
    if (index == doc_.GetStoryStart(doc_.GetStory(index))) Add("story " + std::to_string(doc_.GetStory(index)) + "\n");
    TCharFormat format = DefaultCharFormat(), shown = format;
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
          Add("<" + std::to_string(field->Kind) + " " + WideToUtf8(field->Code) + " ");
          if (field->Shape) AddShape(*field->Shape);
        }
      } else if (item.IsTag(tkShape)) {
        if (const TShape* shape = TShape::FromHandle(item.Value)) AddShape(*shape);
      } else if (item.IsTag(tkRowEnd)) {
        DescribeRow(*TTableRow::FromHandle(item.Value));
      } else {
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
    Add("shading", row.TableShading);
    for (const int32_t padding : row.CellPadding) Add(" " + std::to_string(padding));
    for (const TTableCell& cell : row.Cells) {
      Add(" |");
      Add("right", cell.RightEdge);
      Add("merge", cell.VMerged + 2 * cell.VMergeFirst);
      Add("align", cell.VertAlign);
      Add("shading", cell.Shading);
      for (const TBorder& border : cell.Borders) AddBorder(border);
    }
  }

  void DescribeSection(const TSection& section) {
    const TPageSetup& s = section.PageSetup;
    Add("section");
    for (const int32_t value : {s.Width,
                                s.Height,
                                s.Landscape,
                                s.Left,
                                s.Right,
                                s.Top,
                                s.Bottom,
                                s.HeaderDistance,
                                s.FooterDistance,
                                s.MirrorMargins,
                                s.EvenOddHeaders,
                                s.TitlePage,
                                s.LineNumberInterval,
                                section.Format.BreakKind,
                                section.Format.ColumnCount,
                                section.PageNumberFormat,
                                section.PageNumberStart,
                                section.FootnoteOptions.Position,
                                section.FootnoteOptions.NumberStyle,
                                section.EndnoteOptions.NumberStyle}) {
      Add(" " + std::to_string(value));
    }
    for (const TField* area : section.HeaderFooters) Add(area ? " +" : " -");
    text_ += "\n";
  }

  TDocFiles& doc_;
  std::string text_;
};

inline std::string DescribeDocument(TDocFiles& doc) { return TDescriber(doc).Describe(); }

// The first line in which two descriptions differ, as both have it; empty when they are equal.
inline std::string FirstDifference(const std::string& a, const std::string& b) {
  if (a == b) return {};
  size_t line = 0, i = 0;
  for (; i < a.size() && i < b.size() && a[i] == b[i]; i++) {
    if (a[i] == '\n') line = i + 1;
  }
  const auto text = [&](const std::string& s) { return s.substr(line, s.find('\n', line) - line); };
  return text(a) + "\n" + text(b);
}
