/*
 * Prepares a copy of a document to be cut into the files of an e-book. The constructor works in a
 * fixed order: it finds the cover and the bookmarks for contents and start, splits paragraphs
 * around breaks, rules and full-page pictures, then takes the highest heading level and numbers
 * the fields. The queries on single paragraphs rely on that state. Paragraph indices of the source
 * don't hold for the copy, since paragraphs are inserted.
 */
#include "formats/interchange/epub/Book.h"
#include "editing/text/Languages.h"

#include <algorithm>

#include "document/model/FieldCodes.h"
#include "document/model/FieldTypes.h"
#include "document/model/StateFlags.h"
#include "formats/interchange/epub/Cover.h"
#include "foundation/files/Environment.h"
#include "foundation/settings/FileOptions.h"
#include "foundation/text/Encoding.h"

namespace epub {
namespace {

// The keys are the low ten bits of a Windows language identifier: 0x0407 & 0x3FF is 7, so "de".
// LanguageCode searches from the front, so the order is free, and answers "en" for a key that is
// missing.
constexpr std::pair<int, const char*> LanguageCodes[] = {
    {1, "ar"},  {2, "bg"},  {3, "ca"},  {4, "zh"},  {5, "cs"},  {6, "da"},  {7, "de"},  {8, "el"},  {9, "en"},
    {10, "es"}, {11, "fi"}, {12, "fr"}, {13, "he"}, {14, "hu"}, {15, "is"}, {16, "it"}, {17, "ja"}, {18, "ko"},
    {19, "nl"}, {20, "no"}, {21, "pl"}, {22, "pt"}, {24, "ro"}, {25, "ru"}, {26, "sh"}, {27, "sk"}, {28, "sq"},
    {29, "sv"}, {30, "th"}, {31, "tr"}, {32, "ur"}, {33, "id"}, {34, "uk"}, {35, "be"}, {36, "sl"}, {37, "et"},
    {38, "lv"}, {39, "lt"}, {41, "fa"}, {42, "vi"}, {43, "hy"}, {44, "az"}, {45, "eu"}, {47, "mk"}, {54, "af"},
    {55, "ka"}, {56, "fo"}, {57, "hi"}, {62, "ms"}, {63, "kk"}, {64, "ky"}, {65, "sw"}, {67, "uz"}, {68, "tt"},
    {69, "bn"}, {71, "gu"}, {72, "or"}, {73, "ta"}, {74, "te"}, {75, "kn"}, {76, "ml"}, {77, "as"}, {78, "mr"},
    {79, "sa"}, {80, "mn"}, {86, "gl"}, {89, "sd"}, {96, "ks"}, {97, "ne"}, {118, "la"}};

// Alone in its paragraph, in front of all that is shown.
bool BeginsBook(TDocFiles& doc, const TShape& picture) {
  if (!picture.IsInline() || picture.AnchorPar->Length() > 2) return false;
  for (int par = 0; par < picture.AnchorPar->GetIndex(); par++) {
    if (doc.GetParLength(par) > 1 && !IsStruckHeading(doc, par)) return false;
  }
  return true;
}

// A picture of the text stays there too.
TShape* CopyToFront(TDocFiles& doc, const TShape& picture) {
  std::unique_ptr<TShape> copy = CopyShape(picture, doc);
  copy->Props.WrapKind = wkInline;
  TPar& par = *doc.InsertPar(0, stMainText);
  TShape* cover = doc.Shapes.Add(std::move(copy));
  par.Content.AddTag(tkShape, cover->Handle());
  par.Content.AddTag(tkChar, scParEnd);
  par.ContentChanged();
  doc.StructureChanged();
  return cover;
}

}  // namespace

TBook::TBook(TDocFiles& source) : Doc(html::MakeExportCopy(source)), Language(GetDominantLanguage(*Doc) & 0x3FF) {
  const bool notes = Doc->GetStoryEnd(stEndnotes) > Doc->GetStoryEnd(stMainText);
  if (notes && !(LoadSaveOptions.Flags & lfEbookContinuousNotes)) {
    Doc->PaginateAll();  // notes get the numbers that they have on paper
    Doc->FreeLayout();
  }
  if (TShape* cover = FindCover(*Doc)) {
    if (!BeginsBook(*Doc, *cover)) cover = CopyToFront(*Doc, *cover);
    // SeparatePars and IsFullPagePicture know a full-page picture by this flag, so it has to be
    // set before the splitting.
    cover->Props.UniformScale = true;
    Cover = cover;
  }
  FindContents();
  SeparatePars();
  for (int par = 0; par <= Doc->GetStoryEnd(stMainText); par++) {
    if (const int level = html::HeadingLevel(*Doc, par)) topLevel_ = std::min(topLevel_, level);
  }
  // Numbering waits until fields and paragraphs are final, because the numbers become the ids that
  // links in the pages point to.
  Doc->UpdateFieldIndex();
  for (int i = 0; i < Doc->Fields.Count(); i++) Doc->Fields[i]->FileNumber = i;
}

std::string TBook::LanguageCode() const {
  const auto found = std::ranges::find(LanguageCodes, Language, &std::pair<int, const char*>::first);
  return found == std::end(LanguageCodes) ? "en" : found->second;
}

void TBook::FindContents() {
  const TList<TField*> tables = Doc->CollectFields(Doc->GetMainTextRange(), fkField, ftToc);
  if (!tables.IsEmpty()) {
    const TFragment range = Doc->GetFieldRange(*tables[0]);
    const TList<TField*> links = Doc->CollectFields(range, fkField, ftHyperlink);
    if (!links.IsEmpty()) Start = Doc->FindBookmark(ParseHyperlinkField(links[0]->Code).Anchor);
    Contents = Doc->NewField(fkBookmark, 0, Utf8ToWide(MakeUniqueId()));
    TPar& first = *Doc->Pars[range.Start.Par];
    // Both go in at place 0, the end first, so that the begin comes to stand in front of it: an
    // empty bookmark at the start of the paragraph.
    for (const TTagKind kind : {tkFieldEnd, tkFieldBegin}) first.Content.InsertTag(0, kind, Contents->Handle());
    first.ContentChanged();
    Doc->StateFlags.set(sfFieldIndexStale);
  }
  // Bookmarks with these names win over what was found above, and "start" wins over "text" since
  // it is looked up last.
  if (const TField* own = Doc->FindBookmark(u"toc")) Contents = own;
  for (const std::u16string_view name : {u"text", u"start"}) {
    if (const TField* own = Doc->FindBookmark(name)) Start = own;
  }
}

void TBook::SeparatePars() {
  // From the back, so that the paragraphs which SplitPar inserts don't shift those still to come.
  for (int par = Doc->GetStoryEnd(stEndnotes); par >= 0; par--) {
    std::vector<int32_t> cuts;
    int32_t offset = 0;
    const bool inFlow = Doc->GetStory(par) == stMainText && !Doc->IsInTable(par);
    for (const TContentItem& item : Doc->Pars[par]->Content) {
      const TShape* shape = item.IsTag(tkShape) ? TShape::FromHandle(item.Value) : nullptr;
      const bool alone = shape && (shape->IsHorizontalRule() || (shape->Props.UniformScale && inFlow));
      if (offset > 0 && (alone || (item.IsTag(tkChar) && item.Value == scPageBreak))) cuts.push_back(offset);
      offset += item.Length();
      // No cut if just the paragraph end follows. Two letters, a picture, two letters and the end
      // make six positions: cuts at 2 and 3 give three paragraphs.
      if (alone && offset < Doc->GetParLength(par) - 1) cuts.push_back(offset);
    }
    cuts.erase(std::unique(cuts.begin(), cuts.end()), cuts.end());
    // The last cut comes first, so that the offsets in front of it stay valid in the head.
    for (auto cut = cuts.rbegin(); cut != cuts.rend(); ++cut) SplitPar(par, *cut);
  }
  Doc->StructureChanged();
}

// Needs an offset above 0. The rest, with the old paragraph end, moves to a new paragraph behind,
// and the head gets an end of its own. The tail loses page break and list, or the break would come
// twice and the item would be numbered again.
void TBook::SplitPar(int par, int32_t offset) {
  TPar& head = *Doc->Pars[par];
  TPar& tail = *Doc->InsertPar(par + 1, Doc->GetStory(par));
  tail.Format = head.Format;
  tail.Format.Set(ppPageBreakBefore, 0);
  tail.Format.Set(ppList, 0);
  tail.Content = head.GetPiece(offset, head.Length());
  tail.ContentChanged();
  const int32_t unit = head.CharEndUnit(offset - 1);
  head.Content.Delete(unit, head.Content.UnitCount() - unit);
  head.Content.AddTag(tkChar, scParEnd);
  head.ContentChanged();
}

// With headings of the levels 2 and 3, topLevel_ is 2, and they become 0 and 1.
int TBook::HeadingLevel(int par) const {
  const int level = html::HeadingLevel(*Doc, par);
  return level > 0 ? level - topLevel_ : BodyText;
}

bool TBook::IsSilent(int par) const {
  TPar& text = *Doc->Pars[par];
  text.Normalize();
  const bool loneBreak = text.Length() == 2 && text.GetChar(0) == scPageBreak && !text.Has(pfAnchoredShapes);
  return loneBreak || IsStruckHeading(*Doc, par);
}

bool TBook::IsFullPagePicture(int par) const {
  const TShape* shape = Doc->Pars[par]->GetChar(0) == scShape ? Doc->GetShapeAt({par, 0}) : nullptr;
  return shape && shape->Props.UniformScale && !shape->IsHorizontalRule() && !Doc->IsInTable(par);
}

// A lone page break leaves it to the paragraph behind it to begin the chapter, unless it is the
// last. A column break counts as a page break where the section has one column. A heading that
// closes the main text in front of endnotes begins a chapter for them.
bool TBook::ForcesChapter(int par) const {
  if (par == 0 || (Doc->IsInTable(par) && Doc->IsInTable(par - 1))) return false;
  const TPar &text = *Doc->Pars[par], &before = *Doc->Pars[par - 1];
  const bool last = par == Doc->GetStoryEnd(stMainText);
  const TSection* ended = before.GetSectionBreak();
  return text.Format[ppPageBreakBefore] == 1 ||
         (text.GetChar(0) == scColumnBreak && Doc->GetSection(par)->Format.ColumnCount == 1) ||
         (text.GetChar(0) == scPageBreak && (text.Length() > 2 || last)) ||
         (before.Length() == 2 && before.GetChar(0) == scPageBreak) ||
         (ended && ended->Format.BreakKind != sbContinuous) ||
         (last && Doc->GetStoryEnd(stEndnotes) > par && HeadingLevel(par) != BodyText);
}

}  // namespace epub
