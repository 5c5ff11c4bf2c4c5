/*
 * Turns what a reader has just built into a consistent document: bookmarks with valid and distinct
 * names, styles in a fixed form, list levels with indents, marks in notes, section breaks that
 * suit their pages, and floating shapes numbered in the order of painting. BringInOrder runs the
 * passes for one load, and they depend on its order, since they all work on the same TDocFiles and
 * later ones use what earlier ones left. The TLoadContext carries what the reader noted for them,
 * such as fields to delete, aliases of styles and values of variables. Passes that move marks of
 * fields leave sfFieldIndexStale set, and several call UpdateFieldIndex before they rely on
 * positions.
 */
#include "formats/files/AfterLoad.h"

#include <algorithm>
#include <map>
#include <numeric>
#include <optional>
#include <set>

#include "document/model/FieldCodes.h"
#include "document/model/FieldTypes.h"
#include "document/model/PageMeasures.h"
#include "document/model/Pictures.h"
#include "document/model/StateFlags.h"
#include "editing/fields/BookmarkNames.h"
#include "editing/fields/NamesInFields.h"
#include "editing/formatting/ListItems.h"
#include "editing/formatting/StyleLook.h"
#include "editing/text/BreakFormat.h"
#include "formats/builder/LoadBuilder.h"
#include "formats/files/CopiedBookmarks.h"
#include "foundation/core/DocFormats.h"
#include "foundation/text/Encoding.h"
#include "foundation/text/Tables.h"
#include "foundation/text/Text.h"
#include "platform/Nls.h"

namespace {

// The begin and the end of a field both carry its handle, so one comparison finds either. Going
// from the back keeps the units still to be visited in place.
void RemoveMarksIn(TPar& par, const std::set<uint32_t>& handles) {
  for (int32_t unit = par.Content.UnitCount(); unit > 0;) {
    const TContentItem item = par.Content.ItemBefore(unit);
    unit = item.Unit;
    if (!item.IsField() || !handles.contains(item.Value)) continue;
    par.Content.Delete(unit, TContent::TagUnits);
    par.ContentChanged();
  }
}

}  // namespace

// Only the marks go; the text between them stays. Fields are released after the paragraphs have
// been searched, so that no tag is left with the handle of a field that is gone. Pointers to these
// fields can't be used afterwards.
void RemoveMarks(TDocFiles& doc, const std::vector<TField*>& fields) {
  if (fields.empty()) return;
  std::set<uint32_t> handles;
  for (const TField* field : fields) handles.insert(field->Handle());
  for (int i = 0; i < doc.Pars.Count(); i++) RemoveMarksIn(*doc.Pars[i], handles);
  for (TField* field : fields) doc.FieldObjects.Release(field);
  doc.StateFlags.set(sfFieldIndexStale);
}

// An extract is text for any pages, whichever way its own lay.
static void TakePagesOfPlace(TLoadContext& context) {
  auto* target = dynamic_cast<TDocEditing*>(context.Options.InsertInto);
  // This applies to an extract with one section that is inserted into an open document and doesn't
  // come from memory; all others keep their own pages.
  if (!target || !context.IsExtract || context.Options.FromMemory || context.Doc.Sections.size() > 1) return;
  context.Doc.Sections[0]->PageSetup = target->GetPageSetupSection(target->GetSelStartPos().Par)->PageSetup;
}

// A level says where its items stand: as all those do that have it by their style, or else as that does where the file
// leaves it to the style.
static void CompleteIndents(TDocFiles& doc) {
  // Collects, for each level of a list, the different indents of the paragraphs that have the list
  // by their style. A set with one entry means that they all agree.
  std::map<std::pair<TAutoList*, int>, std::set<TIndents>> used;
  for (int i = 0; i < doc.Pars.Count(); i++) {
    const TPar& par = *doc.Pars[i];
    if (par.GetList() && StyleHasList(par)) used[{par.GetList(), LevelOf(par)}].insert(IndentsOf(par.Format));
  }
  for (const auto& [place, indents] : used) {
    const auto& [list, level] = place;
    // If some items stand at 720 and others at 1440, the set has two entries and the level keeps
    // what the file said.
    if (indents.size() == 1) SetIndents(list->Levels[static_cast<size_t>(level)].ParFormat, *indents.begin());
  }
  // Fills only what is still unset, so the order of the calls is the order of precedence: what the
  // paragraphs agreed on or the file stated, then the first style that names the level, then the
  // default.
  const auto complete = [](TListLevel& level, const TParFormat& said) {
    for (const TParProp indent : {ppFirstIndent, ppLeftIndent}) {
      if (level.ParFormat[indent] == Unset) level.ParFormat.Set(indent, said[indent]);
    }
  };
  for (int i = 0; i < doc.Styles.Count(); i++) {
    TParFormat said;
    doc.Styles[i]->ResolveFormat(nullptr, &said);
    TAutoList* list = FindList(doc, static_cast<uint32_t>(said[ppList]));
    // A list with a single level uses entry 0 whatever the style says. For others the level is
    // clamped, because it becomes an index into Levels.
    const int level = list && !list->SingleLevel ? std::clamp(said[ppListLevel], 0, TAutoList::LevelCount - 1) : 0;
    if (list) complete(list->Levels[static_cast<size_t>(level)], said);
  }
  for (const auto& list : doc.AutoLists) {
    for (TListLevel& level : list->Levels) complete(level, DefaultParFormat());
  }
}

// Runs once, after the reader is done. The order matters: what is found by the name of a bookmark
// comes before the names are changed, styles are settled before the lists and indents that build
// on them, and indexes look at section breaks only after some continuous ones have become new
// pages.
void BringInOrder(TLoadContext& context) {
  TDocFiles& doc = context.Doc;
  doc.StructureChanged();
  doc.StateFlags.set(sfSectionRangesStale);
  // This and ReadOwnBookmarks search for names as the file wrote them, which FixBookmarkNames may
  // replace.
  ReadPictureBullets(doc);
  if (doc.Format == dfDOC) ReadOwnBookmarks(context);
  FixBookmarkNames(doc, context.Options.InsertInto, context.CopiedBookmarks);
  RemoveMarks(doc, context.FieldsToDelete);
  NormalizeLoadedStyles(context);
  JoinListInstances(context);
  const bool ownFormat = doc.Format == dfRTF || doc.Format == dfCOD || doc.Format == dfDOC;
  // The flag is only ever added here: a list that already has it keeps it, even if the reader has
  // read the lists.
  for (const auto& list : doc.AutoLists) list->OldNumbering |= !context.ListsRead && ownFormat;
  if (std::ranges::any_of(doc.AutoLists, [](const auto& list) { return list->OldNumbering; }))
    MergeOldStyleLists(context);
  if (context.StylesNameNoLists) NumberHeadingStyles(doc);
  CompleteIndents(doc);
  LoadLinkedPictures(context);
  if (doc.Format == dfDOC) FixNoteMarks(context);
  FixNoteReferences(doc);
  CountNumberFields(context);
  KeepVariables(context);
  FixContinuousSections(doc);
  TakePagesOfPlace(context);
  GiveIndexesTheirBreaks(doc);
  GiveTablesTheirTitles(doc);
  FixLoadedShapes(doc);
  if (context.HasTables) FixLoadedTables(doc);
  // Passes above may have removed paragraphs, moved marks and changed breaks since the first call.
  doc.StructureChanged();
}

// --- Sections

namespace {

// A page that only its style begins goes when the style changes: the section's break may not hold it.
bool OnlyStyleBeginsPage(TDocFiles& doc, const TPar& par, const TSection& ended) {
  // The style is resolved by itself, without the paragraph's own settings. If it doesn't begin a
  // page, the paragraph does so on its own account, and the answer is false.
  TParFormat format;
  if (par.GetStyle()) par.GetStyle()->ResolveFormat(nullptr, &format);
  if (format[ppPageBreakBefore] != 1) return false;
  const TSection &section = *doc.Sections[static_cast<size_t>(ended.Index) + 1],
                 &before = *doc.GetPageSetupSection(ended);
  const bool hasHeaders = std::ranges::any_of(section.HeaderFooters, [](const TField* field) { return field; });
  // The break may stay continuous only if the next section brings nothing that needs a new page:
  // no headers of its own, no new page number, the same title page setting and the same measures.
  // The style then begins the page by itself.
  return !hasHeaders && section.PageNumberStart < 0 && section.PageSetup.TitlePage == before.PageSetup.TitlePage &&
         !HaveOtherMeasures(section.PageSetup, before.PageSetup);
}

}  // namespace

// A continuous break becomes one to the next page in three cases: a page break stands right in
// front of it, the paragraph behind it begins a page, or the paper changes there.
void FixContinuousSections(TDocFiles& doc) {
  doc.UpdateSectionRanges();
  // GetStoryEnd is the index of the last paragraph, which is left out, so paragraph i + 1 exists
  // throughout the loop.
  for (int i = 0; i < doc.GetStoryEnd(stMainText); i++) {
    TSection* ended = doc.Pars[i]->GetSectionBreak();
    if (!ended || ended->Format.BreakKind != sbContinuous) continue;
    TPar& par = *doc.Pars[i];
    const std::u16string text = par.GetText();
    // The last character is the section break itself, so the one before it is looked at.
    const bool endsPage = text.size() > 1 && text[text.size() - 2] == scPageBreak;
    const bool wantsPage = doc.Pars[i + 1]->Format[ppPageBreakBefore] == 1;
    // Only columns in front of a continuous break are of equal height.
    const bool beginsPage =
        wantsPage && ended->Format.ColumnCount < 2 && !OnlyStyleBeginsPage(doc, *doc.Pars[i + 1], *ended);
    // If the next paragraph begins a page anyway, other paper is no further reason to change the
    // break.
    const bool turnsPage =
        !wantsPage && HaveOtherPaper(doc.GetSection(i + 1)->PageSetup, doc.GetPageSetupSection(*ended)->PageSetup);
    if (!endsPage && !beginsPage && !turnsPage) continue;
    ended->Format.BreakKind = sbNextPage;
    // The page break has to go, or it and the new kind of section break would each turn a page and
    // leave an empty one. The section break is a tag of another kind, so the first tkChar from the
    // end is the page break.
    for (int32_t unit = par.Content.UnitCount(); endsPage && unit > 0;) {
      const TContentItem item = par.Content.ItemBefore(unit);
      unit = item.Unit;
      if (!item.IsTag(tkChar)) continue;
      par.Content.Delete(unit, TContent::TagUnits);
      par.ContentChanged();
      break;
    }
  }
  doc.StateFlags.set(sfSectionRangesStale).set(sfSectionGeometryStale);  // columns may have got other pages
  doc.StateFlags.set(sfFieldIndexStale);
}

// Whether another index begins, or ends, with the break of that paragraph.
static bool HasBreakOfOther(const TPar& par, int kind, const TField& index) {
  // A begin is looked for in front of the paragraph's mark and an end behind it: with a length of
  // 5, at offsets 4 and 5. Tags of fields have no length, so several can share one offset.
  const int32_t place = par.Length() - (kind == tkFieldBegin);
  int32_t offset = 0;
  for (const TContentItem& item : par.Content) {
    offset += item.Length();
    const TField* field = offset == place && item.IsTag(kind) ? TField::FromHandle(item.Value) : nullptr;
    if (field && field != &index && field->IsField(ftIndex)) return true;
  }
  return false;
}

// Of two with one break between them the second has it, as when text comes in front of an index.
void GiveIndexesTheirBreaks(TDocFiles& doc) {
  // An index in columns needs a section of its own. Where it lies between two section breaks that
  // aren't part of it, its marks are moved outwards to take both in. All conditions are tested
  // before anything is moved.
  doc.UpdateFieldIndex();
  // Going backwards lets the later of two neighbours take the break between them; HasBreakOfOther
  // then refuses it to the earlier one.
  for (int i = doc.Fields.Count(); i-- > 0;) {
    TField& index = *doc.Fields[i];
    if (!index.IsField(ftIndex) || ParseIndexField(index.Code).Columns <= 0) continue;
    const auto [start, end] = doc.GetFieldRange(index);
    const int32_t left = doc.GetParLength(end.Par) - end.Offset;  // its last mark may not be in it
    // The index may end behind its last paragraph mark or just in front of it. In both cases the
    // break is expected in the next paragraph, which has to exist.
    const bool isInFront = (left == 0 || (left == 1 && doc.Pars[end.Par]->EndsWithMark(scParEnd))) &&
                           end.Par < doc.GetStoryEnd(stMainText);
    const TDocPos mark = isInFront ? TDocPos{end.Par + 1, 0} : end;  // that of an empty paragraph
    // The index must begin a paragraph other than the first, and its end must lie directly in
    // front of a mark. For the next paragraph, offset 0 passes only if its length is 1, so it
    // holds nothing but the break.
    if (start.Par == 0 || start.Offset > 0 || mark.Offset != doc.GetParLength(mark.Par) - 1) continue;
    TPar &before = *doc.Pars[start.Par - 1], &last = *doc.Pars[mark.Par];
    const TSection* ended = before.GetSectionBreak();
    // The break in front must be continuous; the one behind may be of any kind.
    if (!ended || ended->Format.BreakKind != sbContinuous || !last.GetSectionBreak()) continue;
    if (IsSectionBreakAlone(*doc.Pars[start.Par])) continue;  // it has one
    if (HasBreakOfOther(before, tkFieldEnd, index) || HasBreakOfOther(last, tkFieldBegin, index)) continue;
    RemoveMarksIn(*doc.Pars[start.Par], {index.Handle()});
    RemoveMarksIn(*doc.Pars[end.Par], {index.Handle()});
    // The begin goes in front of the break that ends the previous section, the end behind the
    // break that closes the index's own. The units are worked out after the old marks are gone, as
    // their removal shifts them.
    before.Content.InsertTag(before.CharToUnit(before.Length() - 1), tkFieldBegin, index.Handle());
    last.Content.AddTag(tkFieldEnd, index.Handle());
    before.ContentChanged();
    last.ContentChanged();
  }
  doc.StateFlags.set(sfFieldIndexStale);
}

// It may have been changed in another program.
void GiveTablesTheirTitles(TDocFiles& doc) {
  // A table of contents whose options name a title, but which begins only behind the title's
  // paragraph, is extended to take that paragraph in, and its code gets the text that now stands
  // there.
  doc.UpdateFieldIndex();
  for (int i = 0; i < doc.FieldObjects.Count(); i++) {
    TField& table = *doc.FieldObjects[i];
    const TTOC_Options options = table.IsField(ftToc) ? ParseTocField(table.Code) : TTOC_Options();
    const TDocPos start = options.HasTitle ? doc.GetFieldRange(table).Start : TDocPos();
    // Fields without a title come here with the default position and are passed over, as is a
    // table with no paragraph in front of it or one that begins within a paragraph.
    if (start.Par == 0 || start.Offset > 0) continue;
    TPar& title = *doc.Pars[start.Par - 1];
    const auto isTitle = [](const TPar& par) { return par.GetStyle() && par.GetStyle()->Id == siTocTitle; };
    if (isTitle(*doc.Pars[start.Par]) || !isTitle(title) || !title.EndsWithMark(scParEnd)) continue;
    std::u16string text = doc.GetText(doc.GetParRange(start.Par - 1), stPlain);
    TrimSpacesW(text);
    // The title is searched for as the code holds it, escaped and in quotes. If it isn't found,
    // the code stays as it is, but the title still becomes part of the table.
    const std::u16string old = u'"' + EscapeFieldArg(options.Title) + u'"';
    if (const size_t at = table.Code.find(old); at != table.Code.npos)
      table.Code.replace(at, old.size(), u'"' + EscapeFieldArg(text) + u'"');
    TContent& entry = doc.Pars[start.Par]->Content;
    // Only the begin moves, from the first entry to the start of the title. The entry may hold
    // begins of other fields, so the tag is picked by kind and handle.
    const auto begin = std::find_if(entry.begin(), entry.end(), [&](const TContentItem& item) {
      return item.IsTag(tkFieldBegin) && item.Value == table.Handle();
    });
    entry.Delete((*begin).Unit, TContent::TagUnits);
    doc.Pars[start.Par]->ContentChanged();
    title.Content.InsertTag(title.CharToUnit(0), tkFieldBegin, table.Handle());
    title.ContentChanged();
  }
  doc.StateFlags.set(sfFieldIndexStale);
}

// --- Bookmarks

namespace {

// Takes the pictures between two positions out of a paragraph.
void TakePictures(TDocFiles& doc, TPar& par, int32_t from, int32_t to, std::vector<std::shared_ptr<TShape>>& pictures) {
  // Walks through a copy, because the paragraph itself loses tags on the way. A unit in the copy
  // lies too far back by TagUnits for each picture already removed, hence the subtraction. Offsets
  // are those of the copy too, so from and to keep their meaning.
  const TContent content = par.Content;
  int32_t offset = 0, removed = 0;
  for (const TContentItem& item : content) {
    const int32_t at = std::exchange(offset, offset + item.Length());
    TShape* shape = item.IsTag(tkShape) && at >= from && at < to ? TShape::FromHandle(item.Value) : nullptr;
    if (!shape) continue;
    shape->AnchorPar = nullptr;
    // The document gives up its share here; the shape lives on through the list of pictures.
    pictures.push_back(doc.Shapes.Release(shape));
    par.Content.Delete(item.Unit - TContent::TagUnits * removed++, TContent::TagUnits);
  }
  par.ContentChanged();
}

}  // namespace

// Some formats keep the picture bullets of the lists in the text, within a bookmark.
void ReadPictureBullets(TDocFiles& doc) {
  TField* bookmark = doc.FindBookmark(u"_PictureBullets");
  if (!bookmark) return;
  const TFragment range = doc.GetFieldRange(*bookmark);
  std::vector<TField*> marks = {bookmark};
  for (TField* field : doc.CollectFields(range, fkField, ftIncludePicture)) {
    // A picture field that reaches beyond the bookmark keeps its marks.
    if (field->Start >= range.Start && field->End <= range.End) marks.push_back(field);
  }
  // Marks have no length, so the range taken above still fits the text afterwards.
  RemoveMarks(doc, marks);

  std::vector<std::shared_ptr<TShape>> pictures;
  std::vector<int> emptied;  // paragraphs that lay in the bookmark with their marks, and held nothing else
  for (int i = range.Start.Par; i <= range.End.Par && i < doc.Pars.Count(); i++) {
    TPar& par = *doc.Pars[i];
    const int32_t length = par.Length(), from = i == range.Start.Par ? range.Start.Offset : 0;
    const int32_t to = i == range.End.Par ? range.End.Offset : length;
    TakePictures(doc, par, from, to, pictures);
    // The bookmark must have covered the whole paragraph with its mark, and the paragraph must
    // have held more than that mark before. One that was empty from the start stays.
    if (from == 0 && to >= length && length > 1 && par.Length() == 1 && par.EndsWithMark(scParEnd) &&
        par.Content.FieldTags().empty()) {
      emptied.push_back(i);
    }
  }
  // From the last to the first, so that the indexes still in the list stay right.
  for (; !emptied.empty(); emptied.pop_back()) {
    const int par = emptied.back();
    // The last paragraph of the main text can go only if the one before it ends with an ordinary
    // paragraph mark, and not, say, with a section break.
    const bool needed = par == doc.GetStoryEnd(stMainText) && (par == 0 || !doc.Pars[par - 1]->EndsWithMark(scParEnd));
    if (!needed) doc.TakePars(par, 1);
  }
  for (const auto& list : doc.AutoLists) {
    for (TListLevel& level : list->Levels) {
      // PictureIndex counts the pictures in the order of the text, and a negative one counts as 0.
      // Several levels may share one picture; a level whose index lies beyond the list gets none.
      const auto index = static_cast<size_t>(std::max(0, level.PictureIndex));
      if (level.PictureFlags != 0 && !level.PictureBullet && index < pictures.size())
        level.PictureBullet = pictures[index];
    }
  }
}

// Where the format has no place for something of ours, a bookmark's name says it.
void ReadOwnBookmarks(TLoadContext& context) {
  TDocFiles& doc = context.Doc;
  doc.UpdateFieldIndex();
  std::vector<TField*> read;
  for (int i = 0; i < doc.FieldObjects.Count(); i++) {
    TField& field = *doc.FieldObjects[i];
    if (field.Kind != fkBookmark) continue;
    std::vector<int> numbers;  // those between the underscores
    // The search begins at the second character, which skips the leading underscore.
    // "_CursorPos_12_5" gives 12 and 5: at the last underscore no further one is found, and substr
    // takes the rest. What isn't a number counts as 0.
    for (size_t from = field.Code.find(u'_', 1); from != std::u16string::npos;) {
      const size_t to = field.Code.find(u'_', from + 1);
      numbers.push_back(StrToIntDefW(field.Code.substr(from + 1, to - from - 1), 0));
      from = to;
    }
    // The count of numbers has to fit as well; a bookmark with the right beginning and another
    // count stays an ordinary one.
    if (field.Code.starts_with(u"_CursorPos_") && numbers.size() == 2) {
      context.CaretPar = numbers[0];
      context.CaretOffset = numbers[1];
    } else if (field.Code.starts_with(u"_WritingTarget_") && numbers.size() == 3) {
      // The name has the kind first: "_WritingTarget_1_500_2" means kind 1, value 500, relation 2.
      doc.WritingTarget = {.Value = numbers[1], .Relation = numbers[2], .Kind = numbers[0]};
    } else if (field.Code.starts_with(u"_collapsedh_")) {
      doc.Pars[std::min(field.Start.Par, doc.Pars.Count() - 1)]->Format.Set(ppCollapsed, 1);
      doc.StateFlags.set(sfCollapsedRangesStale);
    } else {
      continue;
    }
    read.push_back(&field);
  }
  // Removed only after the loop, which counts through the same field objects that this releases.
  RemoveMarks(doc, read);
}

namespace {

constexpr size_t MaxBookmarkName = MaxBookmarkNameLength;

// Each unfit character becomes one underscore: "1. Intro" turns into "___Intro", as the digit in
// front goes too. Different names can become equal this way, which FixBookmarkNames settles.
std::u16string ValidName(std::u16string name) {
  for (char16_t& c : name) {
    if (c != u'_' && !IsCharAlphaNumericW(c)) c = u'_';
  }
  if (!name.empty() && name[0] >= u'0' && name[0] <= u'9') name[0] = u'_';
  if (name.size() > MaxBookmarkName) name.resize(MaxBookmarkName);
  return name;
}

// The base is shortened to leave room for the ending, so the number is never cut off and the
// result stays within MaxBookmarkName.
std::u16string NumberedName(const std::u16string& name, int number) {
  const std::u16string end = u"_vlt" + Utf8ToWide(std::to_string(number));
  return BaseBookmarkName(name).substr(0, MaxBookmarkName - end.size()) + end;
}

// Replaces the first place where the old text is an argument of its own: "Title" is found in
// "STYLEREF Title" but not in "STYLEREF Title2". The search begins at 1 because the character in
// front is read.
void ReplaceArgument(std::u16string& code, const std::u16string& old, const std::u16string& text) {
  const auto parts = [&](size_t at) { return at >= code.size() || code[at] == u' ' || code[at] == u'"'; };
  for (size_t at = code.find(old, 1); !old.empty() && at != code.npos; at = code.find(old, at + 1)) {
    const size_t end = at + old.size();
    if (!parts(at - 1) || !(parts(end) || code[end] == u'\\')) continue;
    code.replace(at, old.size(), text);
    return;
  }
}

// What takes the place of selected text takes the names of its bookmarks over, also of those in its notes.
bool IsTaken(TDocModel* target, const std::u16string& name) {
  const TField* own = target ? target->FindBookmark(name) : nullptr;
  const auto* doc = dynamic_cast<const TDocView*>(target);
  // Without a single selection nothing is replaced, so a name is taken as soon as the target has
  // it.
  if (!own || !doc || !doc->HasSingleSelection()) return own;
  TFragment selected = doc->Selection[0];
  // A selection up to the end of a paragraph counts as reaching the start of the next, so that a
  // bookmark ending there still lies within it.
  if (selected.End == target->GetParEndPos(selected.End.Par)) selected.End = {selected.End.Par + 1, 0};
  TFragment place = target->GetFieldRange(*own);
  // For a selection that begins outside the notes, a bookmark inside a note is judged by the place
  // of the note's reference, since the note goes with that.
  const TField* note = target->IsNotePar(selected.Start.Par) ? nullptr : target->FindMarkOfKind(place.Start, fkNote);
  if (note && note->Related) place = target->GetFieldRange(*note->Related);
  // The name becomes free only if the bookmark lies wholly within the selection, and the selection
  // doesn't begin in a table.
  return target->IsInTable(selected.Start.Par) || place.Start < selected.Start || selected.End < place.End;
}

}  // namespace

// Works in two rounds: the bookmarks get their final names, then the fields that refer to them
// follow. A reference can stand in front of its bookmark, so one round would not do. Names are
// compared in small letters throughout.
void FixBookmarkNames(TDocFiles& doc, TDocModel* target, const std::vector<int32_t>& copied) {
  if (doc.FieldObjects.Count() == 0) return;
  doc.UpdateFieldIndex();
  std::map<std::u16string, std::u16string> renamed;  // by the old names in small letters
  // The first set holds the names of all bookmarks here, so that a made-up name can't collide with
  // one that comes later. The second holds those given out so far, by which the first bookmark of
  // a name is known.
  std::set<std::u16string> names, taken;
  for (int i = 0; i < doc.FieldObjects.Count(); i++) {
    if (doc.FieldObjects[i]->Kind == fkBookmark) names.insert(LowerCaseW(ValidName(doc.FieldObjects[i]->Code)));
  }
  std::optional<TMeetingNames> meeting;
  if (target) meeting.emplace(copied.empty() ? DescribeBookmarks(doc) : copied, *target);
  for (int i = 0; meeting && i < doc.FieldObjects.Count(); i++) {
    const std::u16string name = GetTargetName(*doc.FieldObjects[i]), key = LowerCaseW(name);
    // Names that fields refer to but no bookmark here has are looked up in the target. Only the
    // first spelling of each is entered.
    if (!name.empty() && !names.contains(LowerCaseW(ValidName(name)))) renamed.emplace(key, meeting->FindTarget(name));
  }
  int counter = 0;
  for (int i = 0; i < doc.FieldObjects.Count(); i++) {
    TField& field = *doc.FieldObjects[i];
    if (field.Kind != fkBookmark) continue;
    std::u16string name = ValidName(field.Code);
    const bool isFirst = taken.insert(LowerCaseW(name)).second;
    const bool isWanted = !meeting || !meeting->IsMissing(name) || meeting->IsMissed(name, LettersAround(doc, field));
    if (!isFirst || IsTaken(target, name) || !isWanted) {
      // The counter runs on through the whole document and is not reset for each name.
      do {
        name = NumberedName(name, ++counter);
      } while (names.contains(LowerCaseW(name)) || IsTaken(target, name) || (meeting && meeting->IsMissing(name)));
      names.insert(LowerCaseW(name));
      taken.insert(LowerCaseW(name));
    }
    if (name == field.Code) continue;
    // References follow the first bookmark of a name. Later ones of the same name get a number,
    // and no field is led to them.
    if (isFirst) renamed[LowerCaseW(field.Code)] = name;
    field.Code = name;
  }
  if (renamed.empty()) return;
  doc.StateFlags.set(sfFieldIndexStale);
  for (int i = 0; i < doc.FieldObjects.Count(); i++) {
    TField& field = *doc.FieldObjects[i];
    const std::u16string old = GetTargetName(field);
    const auto found = old.empty() ? renamed.end() : renamed.find(LowerCaseW(old));
    if (found != renamed.end() && found->second != old) field.Code = CodeWithTarget(field, found->second);
  }
}

// --- Styles

namespace {

// Fields call every style by its name here.
void ResolveStyleAliases(TLoadContext& context) {
  TDocFiles& doc = context.Doc;
  for (int i = 0; i < doc.FieldObjects.Count() && !context.StyleAliases.empty(); i++) {
    TField& field = *doc.FieldObjects[i];
    if (!field.IsField(ftStyleRef)) continue;
    const TStyleRefField reference = ParseStyleRefField(doc.Styles, field.Code);
    const auto alias = context.StyleAliases.find(LowerCaseW(reference.StyleName));
    // If a style has the name itself, that style is meant and the alias is ignored.
    if (reference.StyleIndex >= 0 || alias == context.StyleAliases.end()) continue;
    // Within quotes the new name goes in as it is. Without them it may need its own, or a name
    // with a blank would become two arguments.
    const bool quoted = field.Code.find(u'"' + reference.StyleName) != field.Code.npos;
    ReplaceArgument(field.Code, reference.StyleName, quoted ? alias->second : QuoteIfNeeded(alias->second));
  }
}

// Puts the styles in this order, and tells everyone who names one. Those that are not in it go.
void ArrangeStyles(TDocFiles& doc, const std::vector<int>& order) {
  // The order lists old indexes in their new sequence; places is the reverse, from old to new,
  // with -1 for a style that goes. Of three styles, the order {2, 0} gives {1, -1, 0}.
  std::vector<int> places(static_cast<size_t>(doc.Styles.Count()), -1);
  for (size_t i = 0; i < order.size(); i++) places[static_cast<size_t>(order[i])] = static_cast<int>(i);
  const auto moved = [&](int32_t index) {
    // Values outside the list, such as that for no style, pass unchanged.
    return index >= 0 && index < std::ssize(places) ? places[static_cast<size_t>(index)] : index;
  };
  TStyleList arranged;
  for (const int from : order) {
    TStyle* style = arranged.AddStyle(std::make_unique<TStyle>(arranged, *doc.Styles[from]));
    // The copies still hold old indexes here. One that was based on a style that goes gets -1 and
    // so has no base.
    style->BasedOn = moved(style->BasedOn);
    style->NextStyle = moved(style->NextStyle);
  }
  doc.Styles = arranged;
  for (int i = 0; i < doc.Pars.Count(); i++) {
    TParFormat& format = doc.Pars[i]->Format;
    format.Set(ppStyle, moved(format[ppStyle]));
  }
}

// Some programs write a style of their own beside the one of the same name that came with the text: "Caption" and
// "caption". The one in use keeps the name, and the other one goes, unless it is needed too.
void NameStylesInUse(TLoadContext& context) {
  if (context.Namesakes.empty()) return;
  TDocFiles& doc = context.Doc;
  doc.Styles.Normalize();  // the later ones have other names now
  std::set<const TStyle*> used, renamed;
  for (int i = 0; i < doc.Pars.Count(); i++) {
    const int32_t style = doc.Pars[i]->Format[ppStyle];
    if (style >= 0 && style < doc.Styles.Count()) used.insert(doc.Styles[style]);
  }
  for (const auto& [earlier, later] : context.Namesakes) {
    // The names are swapped only if text uses the later style and not the earlier. If both or
    // neither are in use, the earlier one keeps its name.
    const bool swaps = !used.contains(earlier) && used.contains(later);
    renamed.insert(swaps ? earlier : later);
    if (!swaps) continue;
    std::swap(earlier->StoredName, later->StoredName);
    std::swap(earlier->DisplayName, later->DisplayName);
  }
  // Styles named as a base or as the next one are added only after the swaps: this saves a style
  // from removal but doesn't win it the name. Naming itself doesn't count.
  for (int i = 0; i < doc.Styles.Count(); i++) {
    for (const int named : {doc.Styles[i]->BasedOn, doc.Styles[i]->NextStyle}) {
      if (named != i && named >= 0 && named < doc.Styles.Count()) used.insert(doc.Styles[named]);
    }
  }
  std::vector<int> needed;
  for (int i = 0; i < doc.Styles.Count(); i++) {
    // Only the style left with the changed name can go; other unused styles stay.
    if (!renamed.contains(doc.Styles[i]) || used.contains(doc.Styles[i])) needed.push_back(i);
  }
  ArrangeStyles(doc, needed);
}

// Afterwards index 0 is the normal style, on which NormalizeLoadedStyles relies for paragraphs
// with an invalid one. With it at 3, the order 0 1 2 3 4 becomes 3 0 1 2 4, and the others keep
// their sequence.
void PutNormalFirst(TDocFiles& doc) {
  const int normal = doc.Styles.IndexOfId(siNormal);
  if (normal <= 0) return;
  std::vector<int> order(static_cast<size_t>(doc.Styles.Count()));
  std::iota(order.begin(), order.end(), 0);
  std::rotate(order.begin(), order.begin() + normal, order.begin() + normal + 1);
  ArrangeStyles(doc, order);
}

// For files whose styles state everything in full: what equals the base is unset, so that a later
// change of the base reaches the style. With a left indent of 720 in the base, 720 becomes unset
// and 360 stays.
void KeepOwnSettings(TStyleList& styles) {
  std::vector<TCharFormat> chars(static_cast<size_t>(styles.Count()));
  std::vector<TParFormat> pars(chars.size());
  // All styles are resolved before the first is changed, as each result depends on the ancestors
  // being complete.
  for (int i = 0; i < styles.Count(); i++) {
    styles[i]->ResolveFormat(&chars[static_cast<size_t>(i)], &pars[static_cast<size_t>(i)], TStyle::KeepLanguage);
  }
  for (int i = 0; i < styles.Count(); i++) {
    TStyle& style = *styles[i];
    const int base = style.BasedOn;
    TParFormat basePar = base < 0 ? DefaultParFormat() : pars[static_cast<size_t>(base)];
    // The list and its level are left out of the comparison. What the style itself said of them is
    // saved and put back below.
    for (const TParProp prop : {ppStyle, ppList, ppListLevel}) basePar.Set(prop, Unset);
    style.CharFormat = chars[static_cast<size_t>(i)];
    const int32_t list = style.ParFormat[ppList], level = style.ParFormat[ppListLevel];
    style.ParFormat = pars[static_cast<size_t>(i)];
    UnsetEqualCharProps(style.CharFormat, base < 0 ? DefaultCharFormat() : chars[static_cast<size_t>(base)]);
    UnsetEqualParProps(style.ParFormat, basePar);
    style.ParFormat.Set(ppList, list);
    style.ParFormat.Set(ppListLevel, level);
  }
}

}  // namespace

// Replaces "the opposite of the base" by a plain on or off: inverted bold on a bold base becomes
// 0, on a plain one 1. Circles are cut first, since the order rests on the number of ancestors.
// BringInOrder doesn't call this.
void ResolveStyleToggles(TStyleList& styles) {
  styles.Normalize();
  styles.CutCircles();
  std::vector<std::pair<size_t, int>> order;  // each after its ancestors
  for (int i = 0; i < styles.Count(); i++) order.emplace_back(styles.GetAncestors(i).size(), i);
  std::sort(order.begin(), order.end());
  for (const auto& [depth, index] : order) {
    TStyle& style = *styles[index];
    TCharFormat chars = DefaultCharFormat();
    TParFormat par = DefaultParFormat();
    // The base has fewer ancestors, so its own inverted values have already been replaced.
    if (style.BasedOn >= 0) styles[style.BasedOn]->ResolveFormat(&chars, &par);
    for (const TCharProp prop : {cpBold, cpItalic, cpStrikeout, cpDoubleStrikeout, cpSmallCaps, cpAllCaps, cpShadow,
                                 cpOutline, cpEmboss, cpEngrave}) {
      if (style.CharFormat[prop] == InvertedChar) style.CharFormat[prop] = !chars[prop];
    }
    for (const TParProp prop : {ppKeepWithNext, ppKeepTogether, ppPageBreakBefore, ppWidowControl, ppNoHyphenation,
                                ppContextualSpacing, ppSuppressLineNumbers}) {
      if (style.ParFormat[prop] == InvertedPar) style.ParFormat.Set(prop, !par[prop]);
    }
  }
}

// Brings styles, and then the paragraphs that use them, into the form that the passes after it
// expect. Namesakes come first, since they are held as pointers, and PutNormalFirst may put copies
// in the place of the styles.
void NormalizeLoadedStyles(TLoadContext& context) {
  TDocFiles& doc = context.Doc;
  TStyleList& styles = doc.Styles;
  NameStylesInUse(context);
  StyleManager->EnsureNormalStyle(styles);
  PutNormalFirst(doc);
  if (!context.StylesHoldOwnSettings) KeepOwnSettings(styles);
  for (int i = 0; i < styles.Count(); i++) {
    TStyle& style = *styles[i];
    TParFormat& format = style.ParFormat;
    if (!(context.Options.Flags & ofKeepLanguages)) style.CharFormat[cpLanguage] = Unset;
    style.CharFormat[cpCharStyle] = Unset;
    // The style's own index is written only now that their order is final.
    format.Set(ppStyle, i);
    format.Set(ppInTable, Unset);
    format.Set(ppCollapsed, Unset);
    if (style.IsHeading()) format.Set(ppOutlineLevel, style.Id - siHeading1);
    // A handle that no longer leads to a list counts as no list. The level is then unset; with a
    // list, one outside 0 to 8 becomes 0.
    if (format[ppList] == Unset || !TAutoList::FromHandle(static_cast<uint32_t>(format[ppList]))) format.Set(ppList, 0);
    const int32_t level = format[ppListLevel];
    format.Set(ppListLevel, format[ppList] == 0 ? Unset : level >= 0 && level <= 8 ? level : 0);
  }
  // A loop of its own, because GetOutlineLevel of a base must see the values set above. A level
  // equal to the inherited one is unset; headings keep theirs in any case.
  for (int i = 0; i < styles.Count(); i++) {
    TParFormat& format = styles[i]->ParFormat;
    const int base = styles[i]->BasedOn;
    const int32_t inherited = base < 0 ? BodyText : GetOutlineLevel(*styles[base]);
    if (!styles[i]->IsHeading() && format[ppOutlineLevel] == inherited) format.Set(ppOutlineLevel, Unset);
  }
  for (int i = 0; i < doc.Pars.Count(); i++) {
    const TPar& par = *doc.Pars[i];
    TParFormat& format = doc.Pars[i]->Format;
    if (format[ppStyle] < 0 || format[ppStyle] >= styles.Count()) format.Set(ppStyle, 0);
    const TStyle& style = *styles[format[ppStyle]];
    // The style's list is written into the paragraph as well, unless the file names the list with
    // each paragraph, where a missing one means that there is none.
    if (style.HasList() && format[ppList] <= 0 && !context.ParsNameTheirLists) {
      format.Set(ppList, style.ParFormat[ppList]);
      format.Set(ppListLevel, style.ParFormat[ppListLevel]);
    }
    if (!style.IsHeading()) continue;
    // A break that stands alone is no heading, although it has the style of one.
    format.Set(ppOutlineLevel, IsBreakAlone(par) ? int32_t{BodyText} : style.Id - siHeading1);
  }
  // Comes last, since it looks names up among the final styles.
  ResolveStyleAliases(context);
}

// --- Variables

void KeepVariables(TLoadContext& context) {
  // Variables are stored by names in small letters. A field whose variable the file doesn't hold
  // keeps the MarkText it has.
  for (int i = 0; i < context.Doc.FieldObjects.Count() && !context.Variables.empty(); i++) {
    TField& field = *context.Doc.FieldObjects[i];
    const auto variable = context.Variables.find(LowerCaseW(ShownVariable(field)));
    if (variable != context.Variables.end()) field.MarkText = variable->second;
  }
}

// --- Notes

namespace {

// The paragraph of a note that has its number: mostly the first one, which stands for those without.
TPar* FindNumberedPar(TDocFiles& doc, const TField& note) {
  // A paragraph at whose very start the note ends is no longer part of it.
  for (int par = note.Start.Par; TDocPos{par, 0} < note.End; par++) {
    if (doc.Pars[par]->GetText().find(scNoteMark) != std::u16string::npos) return doc.Pars[par];
  }
  return doc.Pars[note.Start.Par];
}

// In a paragraph of a note: its automatic number; else what its reference reads, or is raised, at the start.
std::pair<int32_t, int32_t> FindNoteMark(TPar& par, std::u16string_view reference) {
  // Answers with a range of characters, which is empty if there is no mark. The automatic number
  // may stand anywhere in the paragraph, the other two only at its start.
  const std::u16string text = par.GetText();
  if (const size_t number = text.find(scNoteMark); number != text.npos) return {number, number + 1};
  if (text.starts_with(reference)) return {0, reference.size()};
  int32_t raised = 0;
  while (raised + 1 < par.Length() && par.GetPlainFormat(raised + 1)[cpVertPos] == vpSuperscript) raised++;
  // If everything up to the paragraph mark is raised, that is how the note looks and not its
  // number. In "1 See" with only the "1" raised, the range is 0 to 1.
  return {0, raised + 1 < par.Length() ? raised : 0};
}

}  // namespace

// Takes the look of references from the character styles made for them, then puts a field round
// the number at the start of each note, where there is none yet.
void FixNoteMarks(TLoadContext& context) {
  TDocFiles& doc = context.Doc;
  for (const auto& style : context.CharStyles) {
    const bool ofFootnotes = IsNoteReferenceStyle(style->StoredName, false);
    if (!ofFootnotes && !IsNoteReferenceStyle(style->StoredName, true)) continue;
    TCharFormat& format = ofFootnotes ? doc.FootnoteRefFormat : doc.EndnoteRefFormat;
    format = style->CharFormat;
    format[cpLanguage] = format[cpCharStyle] = Unset;
    // Here no style lies beneath that could be inverted, so an inverted property is simply on.
    for (int prop = cpBold; prop <= cpEngrave; prop++) {
      if (format[TCharProp(prop)] == InvertedChar && prop != cpUnderlineColor) format[TCharProp(prop)] = 1;
    }
  }
  if (doc.StoryCounts[stFootnotes] + doc.StoryCounts[stEndnotes] == 0) return;
  doc.UpdateFieldIndex();
  // Paragraphs and texts are collected while the field index is valid; the marks added afterwards
  // make its positions stale.
  std::vector<std::pair<TPar*, std::u16string>> notes;
  for (const TField* note : doc.Fields) {
    if (note->Kind != fkNote || !note->Related) continue;
    const TField& reference = *note->Related;
    const auto from = static_cast<size_t>(reference.Start.Offset), to = static_cast<size_t>(reference.End.Offset);
    notes.emplace_back(FindNumberedPar(doc, *note),
                       reference.Flags & ffAutoNumber
                           ? std::u16string(1, scNoteMark)
                           : doc.Pars[reference.Start.Par]->GetText().substr(from, to - from));
  }
  for (const auto& [par, reference] : notes) {
    const auto isMark = [](const auto& tag) { return TField::FromHandle(tag.second)->Kind == fkNoteMark; };
    const auto [from, to] = FindNoteMark(*par, reference);
    // A paragraph that has a mark already, or in which no number was found, is left alone.
    if (from == to || std::ranges::any_of(par->Content.FieldTags(), isMark)) continue;
    const uint32_t mark = doc.NewField(fkNoteMark)->Handle();
    // The end goes in first: the begin stands in front of it and would shift its unit.
    par->Content.InsertTag(par->CharEndUnit(to - 1), tkFieldEnd, mark);
    par->Content.InsertTag(par->CharToUnit(from), tkFieldBegin, mark);
    par->ContentChanged();
  }
  doc.StateFlags.set(sfFieldIndexStale);
}

// A plain reference to a bookmark round a note's reference is made into one to the note: "REF x"
// becomes "NOTEREF x".
void FixNoteReferences(TDocFiles& doc) {
  for (int i = 0; i < doc.FieldObjects.Count(); i++) {
    TField& field = *doc.FieldObjects[i];
    const auto asksFor = [&](char16_t letter) { return HasFieldSwitch(field.Code, letter); };
    if (!field.IsField(ftRef) || !field.Code.starts_with(u"REF ")) continue;
    if (std::ranges::any_of(std::u16string_view(u"nrwp"), asksFor)) continue;  // the number of a clause, or where it is
    const TField* note = field.GetReferencedNote(doc);
    if (!note) continue;
    const TFragment marked = doc.GetFieldRange(*doc.FindBookmark(ParseBookmarkRefField(field.Code).Bookmark));
    // The bookmark must be empty or hold exactly the note's reference. With more text in it, the
    // field shows that text and stays as it is.
    if (!IsFragmentEmpty(marked) && marked != doc.GetFieldRange(*note)) continue;
    field.Type = ftNoteRef;
    field.Code.insert(0, u"NOTE");
  }
}

// --- Shapes

void FixLoadedShapes(TDocFiles& doc) {
  // Inline shapes leave the loop early: they have no outline for wrapping and no place in the
  // order of painting.
  std::vector<TShape*> floating;
  for (int i = 0; i < doc.Shapes.Count(); i++) {
    TShape& shape = *doc.Shapes[i];
    TShapeProps& props = shape.Props;
    if ((doc.Format == dfRTF || doc.Format == dfCOD) && !props.HasProp(spLockAspectRatio)) {
      props.SetProp(spLockAspectRatio, 1);
    }
    if (shape.IsInline()) {
      props.WrapPolygon.clear();
      continue;
    }
    floating.push_back(&shape);
    RECT& rect = props.RelRect;
    // One missing edge makes the whole rectangle useless, so it begins at the corner with the
    // shape's own size.
    if (rect.left == Unset || rect.top == Unset || rect.right == Unset || rect.bottom == Unset) {
      const SIZE size = shape.GetSize();
      rect = {0, 0, size.cx, size.cy};
    }
    // Edges given the wrong way round are swapped, so that width and height aren't negative.
    if (rect.right < rect.left) std::swap(rect.left, rect.right);
    if (rect.bottom < rect.top) std::swap(rect.top, rect.bottom);
    if (!props.HasProp(spLayoutInCell)) props.SetProp(spLayoutInCell, 1);
    const bool tight = props.WrapKind == wkTight || props.WrapKind == wkThrough;
    // Tight wrapping always sets spBehindDocument. Without wrapping the file's choice stays, and
    // for the other kinds it is removed.
    if (tight) {
      props.SetProp(spBehindDocument, 1);
    } else {
      props.WrapPolygon.clear();
      if (props.WrapKind != wkNone) props.RemoveProp(spBehindDocument);
    }
    auto& points = props.WrapPolygon;
    const auto same = [](const POINT& a, const POINT& b) { return a.x == b.x && a.y == b.y; };
    // Repeated neighbours and a last point equal to the first are dropped, as the outline closes
    // by itself: (0,0) (10,0) (10,10) (0,0) becomes three points.
    points.erase(std::unique(points.begin(), points.end(), same), points.end());
    if (points.size() > 1 && same(points.front(), points.back())) points.pop_back();
    if (!props.HasWrapPolygon()) points.clear();
  }
  // Shapes of which neither paints before the other keep the sequence in which they were read.
  std::stable_sort(floating.begin(), floating.end(), [](TShape* a, TShape* b) { return PaintsBefore(*a, *b); });
  int32_t order = 0;
  for (size_t i = 0; i < floating.size(); i++) {
    // The count starts again behind the shapes of headers and footers: two there get 0 and 1, and
    // the next one, in the text, gets 0.
    if (i > 0 && floating[i]->PlacedStory != floating[i - 1]->PlacedStory &&
        floating[i - 1]->PlacedStory == stHeadersFooters) {
      order = 0;
    }
    floating[i]->Props.ZOrder = order++;
  }
}
