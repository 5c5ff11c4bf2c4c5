// Pictures in the text, and shapes on the page.
#include "document/layout/Box.h"
#include "document/layout/DocLayout.h"
#include "document/layout/Line.h"
#include "document/layout/ShapeFlow.h"
#include "document/model/Pictures.h"
#include "document/view/ShapeDrawing.h"
#include "formats/native/rtf/RtfWriter.h"
#include "foundation/text/Tables.h"

namespace {

constexpr int32_t LargestScale = 1000;  // that files can state, in percent

// Each byte gives two lower-case digits, the high half first: 0x4F becomes "4f". Through uint8_t a
// byte from 0x80 up stays positive; as a signed char it would index in front of the digits.
void AddHex(std::string& text, std::string_view bytes) {
  static constexpr char digits[] = "0123456789abcdef";
  size_t at = text.size();
  text.resize(at + bytes.size() * 2);
  for (const char c : bytes) {
    const auto byte = static_cast<uint8_t>(c);
    text[at++] = digits[byte >> 4];
    text[at++] = digits[byte & 15];
  }
}

int32_t RuleHeight(const TShapeProps& props) {
  const int32_t height = props.GetProp(spRuleHeight);
  return height >= 2 && height <= 31680 ? height : 30;
}

// Where a shape stands for programs that know neither alignment nor the properties that say what it is placed by.
struct TPlainPlace {
  RECT Rect;
  int32_t Across, Down;  // TShapeBase
};

// Starts with the place that the properties state, and puts in the result of the layout only for
// the directions that such programs would get wrong. In a table both directions count as placed by
// the text, whatever the properties say.
TPlainPlace PlainPlace(TShape& shape) {
  const TShapeProps props = shape.Props;
  const bool inTable = shape.AnchorPar && shape.AnchorPar->Format[ppInTable] == 1;
  const auto base = [&](TShapeProp prop) { return inTable ? byText : props.GetProp(prop); };
  TPlainPlace place{props.RelRect, base(spPosRelH), base(spPosRelV)};
  // Without a layout to take a place from, the stated one has to do.
  if (shape.RelativeBox || !shape.IsPlaced() || shape.Doc->IsDraft()) return place;
  const bool across = props.GetProp(spPosH) > saAbsolute, down = props.GetProp(spPosV) > saAbsolute;
  // An alignment across is resolved here in every case, one down only in a table; outside of
  // tables the top and bottom are taken from the page further below.
  if (across || (down && inTable)) {
    TBox& box = *shape.GetAnchorLine()->Box;  // of a cell it holds what is placed by its text
    // In a table the place counts from the cell: with the cell at 2000 and the shape at 2500, 500
    // is left. Elsewhere nothing is taken off.
    const POINT cell = inTable ? box.GetTwipsOrigin({0, 0}, box.Page) : POINT{};
    RECT placed = shape.Rect;
    OffsetRect(&placed, -cell.x, -cell.y);
    placed = shape.RelativeFromRect(placed, box, Unset);
    // The properties leave this function as they came, whatever happened to them on the way;
    // WriteShape goes on reading them through a reference.
    shape.Props = props;
    if (across) place.Rect.left = placed.left, place.Rect.right = placed.right;
    if (down && inTable) place.Rect.top = placed.top, place.Rect.bottom = placed.bottom;
  }
  // Outside of tables a shape that is aligned down, or stands by something that neither follows
  // the text nor is the page, gets its top and bottom on the page. One that follows the text
  // without alignment keeps its distance, so it can still move with it.
  if (!inTable && (down || !(FollowsText(place.Down) || place.Down == byPage))) {
    place.Rect.top = shape.Rect.top;
    place.Rect.bottom = shape.Rect.bottom;
    // Base and numbers have to change together, as WriteShape writes the word for the base from
    // this.
    place.Down = byPage;
  }
  return place;
}

// Where a file says nothing of its proportions, a picture keeps them.
TShapeProps StatedProps(const TShape& shape) {
  // A copy, so that writing a file adds no property to the shape.
  TShapeProps props = shape.Props;
  if (!props.HasProp(spLockAspectRatio)) props.SetProp(spLockAspectRatio, 0);
  return props;
}

// Makes {\sp{\sn name}{\sv value}}. The value comes from a callback, as it can be anything from a
// number to the whole group of a picture.
void WriteProp(TRtfOutput& out, std::string_view name, const std::function<void()>& writeValue) {
  out.Group(rw_sp);
  out.Group(rw_sn);
  out.Raw(" " + std::string(name) + "}");
  out.Group(rw_sv);
  out.Raw(" ");
  writeValue();
  out.Raw("}}");
}

void WriteAlternativeText(TRtfOutput& out, const TShapeProps& props) {
  const std::u16string text = props.GetAlternativeText();
  if (text.empty()) return;
  WriteProp(out, "wzDescription", [&] {
    for (const char16_t c : text) out.Char(c);
  });
}

}  // namespace

// Serves pictures in the text and also the "pib" property of shapes on the page. Only the former
// carry their properties in here; for the latter WriteShape has written them already.
void TRtfWriter::WritePicture(TShape& shape) {
  out_.Group(rw_pict);
  if (shape.IsInline()) {
    out_.Destination(rw_picprop);
    out_.Raw(" " + StatedProps(shape).WriteRtfProps());
    WriteAlternativeText(out_, shape.Props);
    out_.Close();
  }
  // A shape without a graphic still gets its group and its sizes, with no data behind them.
  TDocGraphic* graphic = shape.Graphic.get();
  const TPictureKind kind = graphic ? graphic->Kind : pkNone;
  const std::string data = graphic ? graphic->ReadData() : std::string();
  if (kind == pkMetafile) {
    if (graphic->IsWindowsMetafile)
      out_.Word(rw_wmetafile, graphic->MappingMode);
    else
      out_.Word(rw_emfblip);
  } else {
    out_.Word(kind == pkJpeg ? rw_jpegblip : rw_pngblip);
  }
  const TShapeProps& props = shape.Props;
  SIZE size = {props.NaturalWidth, shape.IsHorizontalRule() ? RuleHeight(props) : props.NaturalHeight};
  int32_t x = 100, y = 100;
  props.GetScale(x, y);
  // One scale beyond the limit is enough to give up both: the size of the shape itself then goes
  // out as the natural one, at 100 percent.
  if (std::max(x, y) > LargestScale) {
    size = shape.GetSize();
    x = y = 100;
  }
  // From twips to hundredths of a millimetre: 1440 become 2540. The product needs 64 bits, since
  // it leaves 32 from 845467 twips on. The goals below stay in twips.
  out_.Word(rw_picw, int64_t{size.cx} * 2540 / 1440);
  out_.Word(rw_pich, int64_t{size.cy} * 2540 / 1440);
  out_.Word(rw_picwgoal, size.cx);
  out_.Word(rw_pichgoal, size.cy);
  if (x != 100) out_.Word(rw_picscalex, x);
  if (y != 100) out_.Word(rw_picscaley, y);
  if (props.UniformScale) out_.Word(rw_zoomtofitpage);
  // A reader takes exactly this many bytes behind the one blank that ends the word, braces and
  // backslashes included. So the count has to be that of the data, and nothing may come between.
  if (binary_) out_.Word(rw_bin, static_cast<int64_t>(data.size()));
  out_.Raw(" ");
  if (binary_)
    out_.Raw(data);
  else
    AddHex(out_.Bytes, data);
  out_.Close();
}

// Nests the shape in {\shp{\*\shpinst ...}}, and that in the result of a field when the shape is a
// link. The place is said twice, with plain words for simple readers and with properties for the
// others.
void TRtfWriter::WriteShape(TShape& shape) {
  const std::u16string link = shape.AnchorField ? shape.AnchorField->Code : u"";
  if (!link.empty()) {
    out_.Group(rw_field);
    out_.Destination(rw_fldinst);
    WriteCode(u" " + link + u" ");
    out_.Close();
    out_.Group(rw_fldrslt);
  }
  out_.Group(rw_shp);
  out_.Destination(rw_shpinst);
  const TShapeProps& props = shape.Props;
  const auto [rect, across, down] = PlainPlace(shape);
  // Where no edges are stated, the rectangle starts at 0 and is as large as the shape.
  out_.Word(rw_shpleft, rect.left == Unset ? 0 : rect.left);
  out_.Word(rw_shptop, rect.top == Unset ? 0 : rect.top);
  out_.Word(rw_shpright, rect.right == Unset ? shape.GetSize().cx : rect.right);
  out_.Word(rw_shpbottom, rect.bottom == Unset ? shape.GetSize().cy : rect.bottom);
  const bool inHeader = shape.AnchorPar && doc_.GetStory(shape.AnchorPar->GetIndex()) == stHeadersFooters;
  out_.Word(rw_shpfhdr, inHeader);
  out_.Word(rw_shpwr, props.WrapKind);
  // LibreOffice puts text at the sides wherever this is said.
  if (props.WrapKind != wkTopBottom && props.WrapKind != wkNone) out_.Word(rw_shpwrk, props.WrapSide);
  // Else it hides the text, as it knows this only in front of the order.
  if (props.WrapKind == wkNone && props.GetProp(spBehindDocument) > 0) out_.Word(rw_shpfblwtxt, 1);
  out_.Word(rw_shpz, props.ZOrder);
  out_.Word(RtfWordFor(RtfShapeBases[0], across, rw_shpbxcolumn));
  out_.Word(rw_shpbxignore);  // by those that know the property
  out_.Word(RtfWordFor(RtfShapeBases[1], down, rw_shpbypara));
  out_.Word(rw_shpbyignore);
  const auto prop = [&](std::string_view name, const auto& value) { WriteProp(out_, name, value); };
  TShapeProps stated = StatedProps(shape);
  // True when PlainPlace has replaced a stated top by one on the page.
  const bool byOthers = props.RelRect.top != Unset && props.RelRect.top != rect.top;
  // Without an alignment, readers of the property would measure the new top from the old base. A
  // shape that is aligned needs its own base for that, and keeps it.
  if (byOthers && props.GetProp(spPosV) <= saAbsolute) stated.SetProp(spPosRelV, down);
  for (const auto& [id, value] : stated.Props()) {
    const std::string_view name = ShapePropName(id);
    // The picture is no number; it follows as a group of its own at the end. Properties without a
    // name cannot be written.
    if (id != spPib && !name.empty()) prop(name, [&, number = value] { out_.Raw(std::to_string(number)); });
  }
  // LibreOffice cuts a picture to an outline of its own where none is said.
  const std::vector<POINT> polygon = props.WrapKind == wkTight ? GetWrapPolygon(shape) : props.WrapPolygon;
  if (!polygon.empty()) {
    prop("pWrapPolygonVertices", [&] {
      // The first point is written again at the end to close the outline, so four points are
      // counted as five.
      out_.Raw("8;" + std::to_string(polygon.size() + 1));
      const auto point = [&](const POINT& p) {
        out_.Raw(";(" + std::to_string(p.x) + "," + std::to_string(p.y) + ")");
      };
      for (const POINT& p : polygon) point(p);
      point(polygon.front());
    });
  }
  // With a stated top of 300 that came to stand at 1740 on the page, the words above say 1740 and
  // this group keeps the 300 with its own base.
  if (byOthers) {  // what holds here
    out_.Destination(rw_shpplace);
    out_.Word(rw_shptop, props.RelRect.top);
    out_.Word(rw_shpbottom, props.RelRect.bottom);
    prop(ShapePropName(spPosRelV), [&] { out_.Raw(std::to_string(props.GetProp(spPosRelV))); });
    out_.Close();
  }
  WriteAlternativeText(out_, props);
  if (shape.Graphic) prop("pib", [&] { WritePicture(shape); });
  // Closes \shpinst and \shp, and for a link \fldrslt and \field too.
  out_.Raw(link.empty() ? "}}" : "}}}}");
}

// Those of paragraphs that stay behind, and this one's when only a piece of it is copied.
void TRtfWriter::WriteChosenShapes(int par) {
  // Whether another paragraph, inside one of the copied ranges, holds the anchor. Its shape then
  // waits for that paragraph.
  const auto hasOwnPlace = [&](int other) {
    return other != par && std::ranges::any_of(ranges_, [&](const TFragment& range) {
             return other >= range.Start.Par && other <= range.End.Par;
           });
  };
  const TPar& there = *doc_.Pars[par];
  // The list is emptied before the loop, so that shapes which have to wait can be added to it
  // again meanwhile.
  for (TShape* shape : std::exchange(chosenShapes_, {})) {
    if (options_.Beside->Contains(shape)) continue;
    if (shape->AnchorPar && hasOwnPlace(shape->AnchorPar->GetIndex())) {
      chosenShapes_.Add(shape);
      continue;
    }
    const TShapeProps props = shape->Props;
    const TLine* line = there.IsPlaced() ? there.Lines[0] : nullptr;
    // The shape is about to hang on another paragraph, so its distances are worked out anew from
    // the first line there. That takes a layout with both on the same page; otherwise the stated
    // ones go out.
    if (shape->AnchorPar != &there && line && line->Box && shape->IsPlaced() && line->Box->Page == shape->PlacedPage) {
      const RECT place = shape->RelativeFromRect(shape->Rect, *line->Box, GetTopBeforeShapes(*line));
      shape->Props.RelRect = place;
    }
    WriteShape(*shape);
    // The new place was for the file only; the document keeps its own.
    shape->Props = props;
  }
}

// Those that come with the paragraph, and are anchored behind its text, beside a mark or a break that stays.
void TRtfWriter::WriteShapesOfRest(const TPar& par, const std::vector<TFormatRun>& written) {
  for (TShape* shape : par.AnchoredShapes()) {
    // A shape whose field begins among the written runs is left out here.
    const auto isOf = [&](const TFormatRun& run) {
      return run.Item.IsTag(tkFieldBegin) && TField::FromHandle(run.Item.Value) == shape->AnchorField;
    };
    if (options_.Beside->Contains(shape) && std::ranges::none_of(written, isOf)) WriteShape(*shape);
  }
}

void TRtfWriter::WriteSelectedShapes() {
  out_.Word(rw_shpsel);
  for (TShape* shape : doc_.SelectedShapes) {
    if (shape->IsInline())
      WritePicture(*shape);
    else
      WriteShape(*shape);
  }
  // In RTF a backslash before a line end means the same as \par.
  out_.Raw("\\\n");
}
