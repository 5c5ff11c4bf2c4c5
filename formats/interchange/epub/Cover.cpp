#include "formats/interchange/epub/Cover.h"

#include <algorithm>

#include "editing/Actions.h"
#include "formats/interchange/html/Export.h"
#include "foundation/core/Errors.h"

namespace {

constexpr std::u16string_view CoverBookmark = u"_ebook_cover";

bool IsCoverCandidate(const TShape* shape) {
  constexpr int Smallest = 200;
  if (!shape || shape->IsHorizontalRule()) return false;
  const SIZE size = html::ShownPixels(*shape);
  return shape->Props.UniformScale || (size.cx >= Smallest && size.cy >= Smallest);
}

void ChangeCover(TDocFiles& doc, const std::function<TFragment()>& change) {
  doc.LeaveHeaderFooter();
  doc.Do.Run(daInsertBookmark, [&] {
    TDocPos caret = doc.Caret;
    TCompoundFragment selection = doc.Selection;
    const int before = doc.Pars.Count();
    if (TField* old = doc.FindBookmark(CoverBookmark)) doc.DeleteField(*old);
    doc.Selection.Reset();
    const TFragment cover = change();
    doc.InsertFieldMarks(*doc.NewField(fkBookmark, 0, CoverBookmark), cover);
    const int added = doc.Pars.Count() - before;
    caret.Par += added;
    for (int i = 0; i < selection.Count() && !selection.IsCaretOnly(); i++) {
      selection[i].Start.Par += added;
      selection[i].End.Par += added;
    }
    doc.GetPostActions().Caret = caret;
    doc.GetPostActions().Selection = selection;
  });
}

}  // namespace

bool IsStruckHeading(TDocFiles& doc, int par) {
  TPar& heading = *doc.Pars[par];
  if (!heading.GetStyle()->IsHeading() || doc.IsNotePar(par)) return false;
  return heading.GetPlainFormat(heading.GetChar(0) == scPageBreak ? 2 : 1)[cpStrikeout] == 1;
}

std::optional<TDocPos> FindCover(TDocFiles& doc) {
  if (const TField* bookmark = doc.FindBookmark(CoverBookmark)) {
    const TFragment range = doc.GetFieldRange(*bookmark);
    const TShape* shape = range.Start < range.End ? doc.GetShapeAt(range.Start) : nullptr;
    return shape && !shape->IsHorizontalRule() ? std::optional(range.Start) : std::nullopt;
  }
  const TDocPos first{IsStruckHeading(doc, 0) ? 1 : 0, 0};
  if (first.Par > doc.GetStoryEnd(stMainText) || doc.IsInTable(first.Par) || doc.GetParLength(first.Par) != 2)
    return {};
  return IsCoverCandidate(doc.GetShapeAt(first)) ? std::optional(first) : std::nullopt;
}

std::vector<TDocPos> ListAvailableCovers(TDocFiles& doc) {
  constexpr size_t Most = 10;
  std::vector<TDocPos> covers;
  for (int par = 0; par <= doc.GetStoryEnd(stMainText); par++) {
    int32_t offset = 0;
    for (const TContentItem& item : doc.Pars[par]->Content) {
      const bool wanted = item.IsTag(tkShape) && covers.size() < Most && !doc.IsInTable(par);
      if (wanted && IsCoverCandidate(TShape::FromHandle(item.Value))) covers.push_back({par, offset});
      offset += item.Length();
    }
  }
  const std::optional<TDocPos> cover = FindCover(doc);
  if (cover && std::ranges::count(covers, *cover) == 0) covers.push_back(*cover);
  return covers;
}

void ChooseCover(TDocFiles& doc, std::optional<TDocPos> picture) {
  ChangeCover(doc, [&] {
    return picture ? MakeParFragment(picture->Par, picture->Offset, picture->Offset + 1) : MakeCaretFragment(0, 0);
  });
}

void InsertCover(TDocFiles& doc, const std::u16string& pictureFile) {
  TShape* shape = doc.CreatePictureShape(pictureFile);
  if (!shape) throw EAbort();
  shape->Props.UniformScale = true;
  ChangeCover(doc, [&] {
    TParFormat centred = DefaultParFormat();
    centred.Set(ppAlignment, paCenter);
    auto par = std::make_unique<TPar>(doc);
    par->Format = centred;
    par->Content.AddTag(tkShape, shape->Handle());
    par->Content.AddTag(tkChar, scParEnd);
    TParList pars;
    pars.Add(std::move(par));
    doc.ReplacePars(0, 0, std::move(pars), stMainText);
    return MakeParFragment(0, 0, 1);
  });
}
