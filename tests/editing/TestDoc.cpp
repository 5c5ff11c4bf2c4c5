/*
 * Checks a document's state for tests, in three independent ways. FindFault runs structural checks
 * one after another and gives the first contradiction as text, or an empty string when none is
 * found; the paragraph check goes first because the later ones index by paragraph and story.
 * DumpState turns the state into text, so that two moments of the same document can be compared.
 * FindLoss writes the document as RTF, reads it into a second one, brings both to a common form
 * and gives the first difference. FindLoss changes the document it is given and does not put it
 * back, so whatever needs the old content must come before it.
 */
#include "tests/editing/TestDoc.h"

#include <map>
#include <numeric>
#include <set>

#include "document/layout/FieldResults.h"
#include "document/model/FieldTypes.h"
#include "document/model/UnusedHeaders.h"
#include "editing/fields/ExpandedHeadings.h"
#include "editing/places/ChapterPages.h"
#include "editing/text/JoinedSections.h"
#include "editing/text/PartedBreaks.h"
#include "formats/files/AfterLoad.h"
#include "foundation/core/DocFormats.h"
#include "tests/helpers/DescribeDocument.h"

namespace {

std::string In(int par) { return " in paragraph " + std::to_string(par); }

// Walks the paragraphs once and carries two values along: the cell ends met since the last row
// end, and whether a row is still open. Each paragraph must end with exactly one mark, and a table
// row is a run of cells closed by a paragraph that holds nothing but the row's end.
std::string FindFaultInParagraphs(TDocModel& doc) {
  // The counts must add up before anything else is asked, since the ends of stories are used as
  // paragraph indexes below.
  if (std::accumulate(doc.StoryCounts.begin(), doc.StoryCounts.end(), 0) != doc.Pars.Count()) return "wrong counts";
  if (doc.StoryCounts[stMainText] == 0) return "no text";
  if (!doc.Pars[doc.GetStoryEnd(stMainText)]->EndsWithMark(scParEnd)) return "no paragraph at the end of the text";
  // This counts on the codes of the ending marks lying next to each other, from scParEnd to
  // scRowEnd.
  const auto ends = [](char16_t c) { return c >= scParEnd && c <= scRowEnd; };
  int cells = 0;
  bool inRow = false;
  for (int par = 0; par < doc.Pars.Count(); par++) {
    const std::u16string text = doc.Pars[par]->GetText();
    if (text.empty() || !ends(text.back())) return "no mark at the end" + In(par);
    // Empty text has been turned away by the line above, so there is a last character to leave out
    // here.
    if (std::any_of(text.begin(), text.end() - 1, ends)) return "a mark inside" + In(par);
    const char16_t mark = text.back();
    if ((mark == scCellEnd || mark == scRowEnd) && !doc.IsInTable(par)) return "a cell outside of a table" + In(par);
    if (!doc.IsInTable(par) && inRow) return "an unfinished row" + In(par);
    if (mark == scSectionBreak && (doc.IsInTable(par) || doc.GetStory(par) != stMainText))
      return "a section break" + In(par);
    // A document without any styles has nothing for the index to point to, so it is not checked.
    if (doc.Styles.Count() > 0 && doc.Pars[par]->Format[ppStyle] >= doc.Styles.Count())
      return "no such style" + In(par);
    // Any table paragraph other than a row's end leaves the row open. The next paragraph outside
    // of a table, or the end of the document, then reports it.
    inRow = doc.IsInTable(par) && mark != scRowEnd;
    cells += mark == scCellEnd;
    if (mark != scRowEnd) continue;
    const TTableRow* row = doc.GetTableRow(par);
    if (text.size() > 1) return "text beside the end of a row" + In(par);
    // The exchange compares and starts the next row at zero in one step. With three cell ends
    // before the row's end, cells is 3, CellCount() must be 3, and the next row counts from 0
    // again.
    if (!row || std::exchange(cells, 0) != row->CellCount()) return "a row with other cells than it says" + In(par);
  }
  return inRow ? "an unfinished row at the end" : "";
}

// A file keeps the share of the page that a table takes, and opening it gives the table that width. Tables that have
// come together keep their own, and others have yet to be fitted to new pages.
std::string FindFaultInWidths(TDocModel& doc) {
  for (int par = 0; par <= doc.GetStoryEnd(stMainText); par++) {
    if (!doc.IsInTable(par)) continue;
    const TList<TTableRow*> rows = doc.GetTableRows(par);
    int32_t left = INT32_MAX, right = INT32_MIN;
    for (const TTableRow* row : rows) {
      left = std::min(left, row->LeftEdge);
      right = std::max(right, row->Cells.back().RightEdge);
    }
    // The first row speaks for the table. With a room of 9000 and a share of half of
    // FullTableWidth, the width comes to 4500; edges that lie 4520 apart still pass, 4521 do not.
    const int32_t room = rows[0]->AvailableWidth, share = rows[0]->PreferredWidth;
    const int32_t width = MulDiv(room, share, FullTableWidth);
    // A table is measured only if every row has the same share and already aims at the width
    // worked out here. One differing row exempts the whole table.
    const auto isFitted = [&](const TTableRow* row) {
      return row->PreferredWidth == share && row->TargetWidth == width;
    };
    if (width > 0 && std::ranges::all_of(rows, isFitted) && std::abs(right - left - width) > 20)
      return "a table of " + std::to_string(right - left) + " that says " + std::to_string(width) + In(par);
    // Goes on behind the table, so that its rows are measured once and not again for each
    // paragraph.
    par = doc.GetTable(par).Last;
  }
  return {};
}

// The document owns what its tags name, each once, and nothing else.
std::string FindFaultInObjects(TDocModel& doc) {
  // Handles by kind of tag. A field's begin and end carry the same handle, and separate sets keep
  // them from looking like a duplicate. Asking for a kind that never occurred gives an empty set,
  // so the counts at the end also work for a document without such objects.
  std::map<int, std::set<uint32_t>> named;
  int anchored = 0;
  for (int par = 0; par < doc.Pars.Count(); par++) {
    for (const TContentItem& item : doc.Pars[par]->Content) {
      // Counts on the order of the kinds: those before tkSectionBreak are passed over here, like
      // text and cell ends, and everything else must name an object.
      if (item.IsText() || item.Kind < tkSectionBreak || item.Kind == tkCellEnd) continue;
      if (!named[item.Kind].insert(item.Value).second) return "an object named twice" + In(par);
      const TShape* shape = item.Kind == tkShape ? TShape::FromHandle(item.Value) : nullptr;
      if (item.IsField()) {
        const TField* field = TField::FromHandle(item.Value);
        if (!field || !doc.FieldObjects.Contains(field)) return "the mark of no field" + In(par);
        // A begin has just been put into this set and passes; an end passes only if its begin came
        // earlier in the text.
        if (!named[tkFieldBegin].contains(item.Value)) return "an end in front of its begin" + In(par);
        // An anchored shape is reached through its field, so it is counted at the begin alone, or
        // the end mark would count it twice.
        if (field->Kind == fkShapeAnchor && item.Kind == tkFieldBegin) shape = field->Shape, anchored++;
      }
      doc.Pars[par]->Normalize();
      if (shape && (!doc.Shapes.Contains(shape) || shape->AnchorPar != doc.Pars[par])) return "a lost shape" + In(par);
    }
  }
  if (named[tkFieldBegin] != named[tkFieldEnd]) return "a field with one mark";
  if (std::ssize(named[tkFieldBegin]) != doc.FieldObjects.Count()) return "a field without marks";
  if (std::ssize(named[tkRowEnd]) != doc.TableRows.Count()) return "a row that is not in the text";
  // Only a surplus is reported here, so a shape that no mark names passes, unlike the rows and
  // fields above.
  if (std::ssize(named[tkShape]) + anchored > doc.Shapes.Count()) return "a shape that is not the document's";
  // The last section ends with the text and has no break: three breaks make four sections.
  if (named[tkSectionBreak].size() + 1 != doc.Sections.size()) return "a section without a break";
  return {};
}

// What the document has kept up to date must be what it would find anew.
std::string FindFaultInIndexes(TDocModel& doc) {
  // Reads the same facts twice, once from what is kept and once after everything has been marked
  // stale. Each kind goes into its own row of plain numbers, so that comparing two vectors is
  // enough, and the row's index picks the name for the message.
  const auto describe = [&] {
    doc.UpdateFieldIndex();
    doc.UpdateSectionRanges();
    // Lists already known to be stale are renumbered first. A later difference therefore means
    // numbers that went out of date with no flag set.
    if (doc.StateFlags[sfListsStale]) doc.RenumberLists();
    std::array<std::vector<int>, 6> facts;
    const auto add = [&](const TFragment& r, size_t fact = 0) {
      facts[fact].insert(facts[fact].end(), {r.Start.Par, r.Start.Offset, r.End.Par, r.End.Offset});
    };
    for (const TField* field : doc.Fields) add({field->Start, field->End});
    for (int par = 0; par < doc.Pars.Count(); par++) {
      // Asks for the fields at the start of each paragraph, which tests the lookup by position
      // besides the list itself. These and the protected ranges share the first row, so a
      // difference in any of them is reported as fields.
      for (const TField* field : doc.CollectFieldsInRange({{par, 0}, {par, 0}})) add({field->Start, field->End});
    }
    for (const TFragment& range : doc.ProtectedRanges) add(range);
    for (const auto& section : doc.Sections) facts[1].insert(facts[1].end(), {section->FirstPar, section->LastPar});
    for (int par = 0; par < doc.Pars.Count(); par++) {
      const TPar* number = doc.Pars[par]->NumberPar.get();
      // The hash stands for the text of the number, and 0 for a paragraph without one. Hashes are
      // compared only within this run.
      facts[2].push_back(number ? static_cast<int>(std::hash<std::u16string>()(number->Content.Units())) : 0);
    }
    for (const auto& [first, last] : doc.GetCollapsedRanges()) facts[3].insert(facts[3].end(), {first, last});
    for (const TField* bookmark : doc.Bookmarks) {
      add({bookmark->Start, bookmark->End}, 4);
      // Looks each bookmark up by its name as well, so that the list and the lookup must both
      // agree with the rebuilt ones.
      add(doc.GetFieldRange(*doc.FindBookmark(bookmark->Code)), 4);
    }
    for (int par = 0; par < doc.Pars.Count(); par++) {
      add(doc.GetCellRange(par), 5);
      add(doc.GetRowRange(par), 5);
      facts[5].insert(facts[5].end(), {doc.GetCellIndex(par), doc.GetVMergeOriginPar(par)});
    }
    return facts;
  };
  const auto kept = describe();
  // Must stand between the two calls: without it the second would read the same kept values and
  // find nothing.
  doc.StateFlags.set(sfFieldIndexStale).set(sfSectionRangesStale).set(sfListsStale).set(sfCollapsedRangesStale);
  doc.ClearTableCaches();
  const auto found = describe();
  static constexpr const char* names[] = {"fields",    "sections", "list numbers", "collapsed headings",
                                          "bookmarks", "tables"};
  for (size_t i = 0; i < kept.size(); i++) {
    if (kept[i] != found[i]) return std::string("stale ") + names[i];
  }
  return {};
}

// Notes and headers fill their stories, paragraph by paragraph; notes in the order of their references.
std::string FindFaultInStories(TDocModel& doc) {
  // The paragraph where the next note or header has to begin. If the footnotes start at 40 and the
  // first note covers 40 and 41, next becomes 42 and the following one must start at {42, 0}.
  // After the last it must equal the number of paragraphs, so no gap can hide anywhere. This needs
  // doc.Fields in the order of the text.
  int next = doc.GetStoryStart(stFootnotes);
  const TField* previous = nullptr;
  std::set<const TField*> headers;
  for (const auto& section : doc.Sections) headers.insert(section->HeaderFooters.begin(), section->HeaderFooters.end());
  // Slots without a header put a null into the set, which would otherwise be left over and
  // reported at the end.
  headers.erase(nullptr);
  for (const TField* field : doc.Fields) {
    const int par = field->Start.Par;
    if (doc.GetStory(par) != doc.GetStory(field->End.Par)) return "a field in two stories" + In(par);
    if (field->Kind == fkShapeAnchor && field->Start != field->End) return "text in an anchor" + In(par);
    if (field->Kind == fkNoteRef || field->Kind == fkNote) {
      // Checked for notes and references alike, before the order of notes follows Related further
      // down.
      if (!field->Related || !doc.FieldObjects.Contains(field->Related)) return "half a note" + In(par);
    }
    if (field->Kind != fkNote && field->Kind != fkHeaderFooter) continue;
    if (field->Start != TDocPos{next, 0} || field->End != doc.GetParEndPos(field->End.Par))
      return "a stray note or header" + In(par);
    next = field->End.Par + 1;
    if (field->Kind == fkHeaderFooter) {
      // Each header is crossed off when met, so one that comes up twice fails here too, and what
      // remains at the end belongs to a section but not to the text.
      if (!headers.erase(field)) return "the header of no section" + In(par);
      continue;
    }
    if (doc.GetStory(par) != (field->Endnote ? stEndnotes : stFootnotes)) return "a note in the wrong story" + In(par);
    // Footnotes and endnotes are ordered separately, so the first endnote is not compared with the
    // last footnote.
    if (previous && previous->Endnote == field->Endnote && field->Related->Start < previous->Related->Start) {
      return "a note out of order" + In(par);
    }
    previous = field;
  }
  if (!headers.empty()) return "a section's header is gone";
  return next == doc.Pars.Count() ? "" : "text outside of notes and headers" + In(next);
}

// The layout writes the results of fields into headers, and headings collapse, without any step in the history.
std::string DumpUndoablePar(TDocModel& doc, int index) {
  // Works on a copy, so dumping leaves the paragraph itself as it is.
  TPar par(doc);
  par.Content = doc.Pars[index]->Content;
  par.Format = doc.Pars[index]->Format;
  par.Format.Set(ppCollapsed, 0);
  if (doc.GetStory(index) != stHeadersFooters) return DumpPar(par);
  for (const auto& [kind, handle] : par.Content.FieldTags()) {
    const TField& field = *TField::FromHandle(handle);
    // A page number that reads 3 in one dump and 4 in the next becomes a question mark in both.
    if (CanUpdateField(field)) ReplaceFieldResult(par.Content, field, {u"?", {}});
  }
  return DumpPar(par);
}

// Whatever a file says in another way, or not at all.
void TidyUp(TDocFiles& doc) {
  for (const TField* symbol :
       doc.CollectFields(doc.GetDocumentRange(), fkField, ftSymbol)) {  // its code names the font
    doc.FormatFont(doc.GetFieldRange(*symbol), {{cpFont, DefaultCharFormat()[cpFont]}});
  }
  doc.UpdateFieldIndex();
  // Collected first and removed in one go, so that doc.Fields is not being walked while marks
  // disappear.
  std::vector<TField*> marks;
  for (TField* field : doc.Fields) {
    const TStory story = doc.GetStory(field->Start.Par);
    // A field that ends at the very start of a paragraph belongs to the one before: from {4, 3} to
    // {6, 0} the last paragraph is 5. An empty field at {6, 0} stays in 6.
    const int last = field->End.Par - (field->End.Offset == 0 && field->Start < field->End);
    const TDocPos lastMark{last, doc.GetParLength(last) - 1};  // of a note: in no file
    // Outside of the main text the end is held in front of the last mark. In a paragraph of length
    // 8, a field from {5, 7} to {5, 8} covers nothing but that mark; its end becomes {5, 7}, equal
    // to its start, and it counts as empty.
    const TDocPos end = story == stMainText ? field->End : std::min(field->End, lastMark);
    const bool isEmpty = field->Kind == fkField && field->Type != ftXE && field->Start == end;
    const bool isLost = field->Kind == fkBookmark && story == stHeadersFooters;
    if (isEmpty || isLost || field->Kind == fkProtected) marks.push_back(field);
  }
  RemoveMarks(doc, marks);
  for (int par = 0; par < doc.Pars.Count(); par++) {  // hidden by the cell above: other programs would count them
    if (doc.IsVMergeContinuation(par)) doc.Pars[par]->Format.Set(ppList, 0);
  }
  FixLoadedTables(doc);
  FixLoadedShapes(doc);
  for (const auto& section : doc.Sections) {
    section->PageSetup = PageSetupToWrite(doc, *section);                                      // on which it shows
    if (doc.GetPageSetupSection(*section) != section.get()) section->PageSetup.TitlePage = 0;  // it begins no page
  }
  FixContinuousSections(doc);
  // All shapes get the same type and order, so differences in these do not count as a loss.
  for (int i = 0; i < doc.Shapes.Count(); i++) {
    doc.Shapes[i]->Props.SetProp(spShapeType, 75);
    doc.Shapes[i]->Props.ZOrder = 0;
  }
}

// A section has empty headers as soon as somebody looks for them: as long as nobody writes in them, and they hide no
// others, they are as none, also to a file.
void DropUnusedHeaders(TDocFiles& doc) {
  for (const auto& section : doc.Sections) {
    for (size_t slot = 0; slot < HeaderSlotCount; slot++) {
      TField*& header = section->HeaderFooters[slot];
      if (!header || !IsUnusedHeader(doc, *header) || section->GetInheritedHeader(slot)) continue;
      // The paragraph has to be found while the header's field still has its marks. The slot is
      // emptied before RemoveMarks runs, since arguments are evaluated before the call.
      const int par = doc.GetFieldRange(*header).Start.Par;
      RemoveMarks(doc, {std::exchange(header, nullptr)});
      doc.TakePars(par, 1);
    }
  }
}

// Fields apart from the text: the order of marks at one place has no meaning, nor on which side of a row's end they
// stand, or of the last mark of a note, or of a table of contents or an index.
std::string DescribeContent(TDocFiles& doc) {
  // Gives equal places one spelling. The end of a paragraph and any row's end move on to the next
  // start: if paragraph 3 has length 10 and 4 is a row's end, {3, 10} becomes {5, 0}. Notes and
  // headers stop at the end of their area unless in a table. In headers only the offset is
  // written, without the paragraph.
  const auto place = [&](TDocPos pos) {
    const TStory story = doc.GetStory(pos.Par);
    while ((story == stMainText || pos.Par < doc.GetAreaEnd(pos.Par) || doc.IsInTable(pos.Par)) &&
           pos.Par + 1 < doc.Pars.Count() && (pos.Offset == doc.GetParLength(pos.Par) || doc.IsRowEnd(pos.Par))) {
      pos = {pos.Par + 1, 0};
    }
    if (story != stMainText) pos.Offset = std::min(pos.Offset, doc.GetParLength(pos.Par) - 1);
    return (story == stHeadersFooters ? "" : std::to_string(pos.Par) + ",") + std::to_string(pos.Offset) + " ";
  };
  // An end in the middle of a paragraph is kept. Otherwise empty paragraphs are stepped over
  // backwards: with an end at {12, 0} and 10 and 11 empty, the result is the end of 9.
  const auto endOfTable = [&](const TField& table) {  // that of its last entry
    int par = table.End.Par - (table.End.Offset == 0);
    if (table.End.Offset > 0 && table.End.Offset < doc.GetParLength(par) - 1) return table.End;
    while (par > table.Start.Par && doc.GetParLength(par) == 1 && doc.Pars[par]->EndsWithMark(scParEnd)) par--;
    return doc.GetParEndPos(par);
  };
  doc.UpdateFieldIndex();
  std::vector<TField*> marks;
  // Sorted, so the order in which marks were met is lost, while two equal ones still count as two.
  std::multiset<std::string> texts;
  for (TField* field : doc.Fields) {
    if (field->Kind != fkField && field->Kind != fkBookmark && field->Kind != fkDropCap) continue;
    marks.push_back(field);
    const bool isTable = field->IsField(ftToc) || field->IsField(ftIndex);
    texts.insert(place(field->Start) + place(isTable ? endOfTable(*field) : field->End) + WideToUtf8(field->Code) +
                 "\n");
  }
  RemoveMarks(doc, marks);
  for (int par = doc.GetStoryStart(stHeadersFooters); par < doc.Pars.Count(); par++) {
    TTableRow* row = doc.IsRowEnd(par) ? doc.GetTableRow(par) : nullptr;  // it fits the page where it was seen last
    for (int cell = 0; row && cell < row->CellCount(); cell++) row->Cells[static_cast<size_t>(cell)].RightEdge = 0;
  }
  std::string text = DescribeDocument(doc);
  for (const std::string_view mark : {"<5  ", "/5>", "<3   flags=1", "/3>", "/7>"}) {
    // Searches from the front after each removal, since joining the two sides may form the same
    // piece again. Every round shortens the text, so the loop ends.
    for (size_t at; (at = text.find(mark)) != text.npos;) text.erase(at, mark.size());
  }
  return std::accumulate(texts.begin(), texts.end(), text);
}

// Numbers(1, 0) gives " 1 0", and flags come out as 0 or 1. At least one value is needed, as an
// empty pack has no sum.
template <class... T>
std::string Numbers(T... values) {
  return ((" " + std::to_string(values)) + ...);
}

}  // namespace

std::string FindFault(TDocView& doc) {
  for (const auto check :
       {FindFaultInParagraphs, FindFaultInObjects, FindFaultInIndexes, FindFaultInStories, FindFaultInWidths}) {
    if (std::string fault = check(doc); !fault.empty()) return fault;
  }
  if (doc.Caret.Par >= doc.Pars.Count() || doc.Caret.Offset > doc.GetParLength(doc.Caret.Par)) return "a lost caret";
  return TDocModel::UnsafeDoc ? "a change that has not ended" : "";
}

// The handles of objects are part of the text, so equal dumps mean the same objects in the same
// places and not merely similar ones. That suits one document at two moments, not two documents.
std::string DumpState(TDocModel& doc) {
  // Only these flags of a paragraph are compared; the others may differ between two equal dumps.
  constexpr uint32_t marks =
      uint32_t{pfBeginning} | pfPartedBreak | pfEndsForOthers | pfAddedForOthers | pfCameWithOthers;
  std::string text;
  for (int par = 0; par < doc.Pars.Count(); par++) {
    doc.Pars[par]->Normalize();
    text += DumpUndoablePar(doc, par) + Numbers(doc.Pars[par]->Flags & marks);
    for (const TContentItem& item : doc.Pars[par]->Content) {
      if (item.IsText() || item.Kind < tkSectionBreak) continue;
      text += " #" + std::to_string(item.Value);
      // A shape comes from its own tag or from the begin of its field, so that the end mark does
      // not print it again.
      const TShape* shape = item.Kind == tkShape ? TShape::FromHandle(item.Value) : nullptr;
      if (const TField* field = item.Kind == tkFieldBegin ? TField::FromHandle(item.Value) : nullptr) {
        text += Numbers(field->Type, field->Endnote) + " " + WideToUtf8(field->Code);
        shape = field->Shape;
      }
      if (shape) text += Numbers(shape->Props.WrapKind, shape->Props.ZOrder, shape->Props.ScaleX, shape->Props.ScaleY);
      if (const TTableRow* row = item.Kind == tkRowEnd ? TTableRow::FromHandle(item.Value) : nullptr) {
        text += Numbers(row->Height, row->HeaderRow);
        for (const TTableCell& cell : row->Cells) text += Numbers(cell.VMerged, cell.VMergeFirst);
      }
    }
    text += "\n";
  }
  doc.UpdateSectionRanges();
  for (const auto& section : doc.Sections) {
    const TPageSetup& page = section->PageSetup;
    text += "section" + Numbers(section->Format.BreakKind, section->Format.ColumnCount, section->PageNumberStart,
                                page.Width, page.Left, page.MirrorMargins, page.TitlePage);
    // An empty slot prints 0, which keeps the later slots in their places.
    for (const TField* field : section->HeaderFooters) text += Numbers(field ? field->Handle() : 0);
    text += "\n";
  }
  for (int i = 0; i < doc.Styles.Count(); i++) {
    const TStyle& style = *doc.Styles[i];
    text +=
        WideToUtf8(style.StoredName) + Numbers(style.BasedOn, style.CharFormat[cpSize], style.ParFormat[ppList]) + ";";
  }
  return text + Numbers(doc.DefaultLanguage, doc.DefaultTabInterval, doc.NoteSeparators) + "\n";
}

std::string FindLoss(TDocFiles& doc) {
  // Holds until the function returns, so none of the changes below are recorded.
  const TDocEditing::TRecordingPause unrecorded(doc);
  // Comes before writing, so that what a file cannot say is gone from both sides of the
  // comparison.
  TidyUp(doc);
  GiveIndexesTheirBreaks(doc);
  TTestDoc again;
  // Has to be set before loading to have any say in it.
  again.StateFlags.set(sfEndWithParMark);
  if (!again.LoadBytes(doc.WriteBytes(dfRTF))) return "all of it";
  // Only a window hides the pages below collapsed headings; and tables have the edges of their columns on pages, not
  // those that the draft view rounds.
  for (TDocFiles* each : {&doc, static_cast<TDocFiles*>(&again)}) {
    DropUnusedHeaders(*each);
    each->EditedField = nullptr;
    each->ViewMode = vmPageLayout;
    each->ResetLayout();  // tidying up was no action, which would have done so
    // Lives to the end of the round, so the headings stay open for the pages and their headers.
    // The layout is reset again after it, because the pages must be made with the headings open.
    const TExpandedHeadings text(*each);
    each->ResetLayout();
    each->PaginateAll();
    for (const auto& page : each->Pages) {
      for (TField* area : {page->HeaderField, page->FooterField}) {
        if (area) page->LayoutHeaderFooter(area);  // as for painting it
      }
    }
  }
  TidyUp(again);
  // Describing takes marks out of a document too, but each call has its own, so it does not matter
  // which runs first.
  return FirstDifference(DescribeContent(doc), DescribeContent(again));
}
