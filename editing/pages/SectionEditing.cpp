// Sections come and go, and change their breaks, columns, page numbers and notes. Also the document's properties.
#include <algorithm>
#include <tuple>

#include "document/model/FieldTypes.h"
#include "document/model/StateFlags.h"
#include "document/view/SelectedSections.h"
#include "document/view/SelectionQueries.h"
#include "editing/ActionKinds.h"
#include "editing/Actions.h"
#include "editing/DocEditing.h"
#include "editing/fields/FieldUpdate.h"
#include "editing/formatting/DropCaps.h"
#include "editing/formatting/FormatRequests.h"
#include "editing/generated/GeneratedText.h"
#include "editing/pages/SectionHeaders.h"
#include "editing/places/CollapsedText.h"
#include "editing/tables/TableChanges.h"
#include "editing/text/BreakFormat.h"
#include "editing/text/CaretScope.h"
#include "editing/text/CarriedPictures.h"
#include "editing/text/JoinedSections.h"
#include "editing/text/PictureRoom.h"
#include "editing/undo/ParMarks.h"
#include "editing/undo/UndoKinds.h"
#include "editing/undo/ValueStep.h"
#include "foundation/core/Host.h"
#include "foundation/settings/EditOptions.h"

namespace {

// The pages of the section are made anew, with those of the sections whose page setup it shares.
std::function<void()> Repaginating(TDocEditing& doc, const TSection& section) {
  // Both captures are references, so the document and the section must outlive whatever holds the
  // callback. The page setup section is looked up when the callback runs, not when it is made:
  // breaks may have come or gone in between. The ranges are refreshed first because FirstPar is
  // read from them.
  return [&doc, &section] {
    doc.UpdateSectionRanges();
    doc.StateFlags.set(sfSectionGeometryStale);
    doc.InvalidateFromPar(doc.GetPageSetupSection(section)->FirstPar);
  };
}

// The program keeps the automatic properties up to date, whatever is undone.
class TChangeDocPropsOperation : public TSubOperation {
 public:
  // Holds the properties that the document does not have at the moment. Undo swaps them with the
  // current ones, so it is its own inverse: a second call brings back what the first one took
  // away.
  TChangeDocPropsOperation(TDocEditing& doc, TDocProps props) : TSubOperation(doc), other_(std::move(props)) {}
  void Undo() override {
    // Must come before the swap. The current automatic properties go into the set about to be
    // installed, so the swap leaves Doc.Props.Auto as it was; without this line an undo would
    // bring back old automatic values too.
    other_.Auto = Doc.Props.Auto;
    std::swap(Doc.Props, other_);
    Doc.StateFlags.set(sfPageFieldsStale);
    Doc.InvalidateFromPar(0);  // headers may show them
  }

 private:
  TDocProps other_;
};

// Tells the layout of a section that came or went with the text.
class TSectionsChangedOperation : public TSubOperation {
 public:
  TSectionsChangedOperation(TDocEditing& doc, int firstPar) : TSubOperation(doc), firstPar_(firstPar) {}
  void Undo() override { Doc.InvalidateFromPar(firstPar_); }

 private:
  int firstPar_;
};

// What pages that follow each other must have in common.
auto Geometry(const TPageSetup& s) {
  // Returns copies, so tuples of an old and a new setup can be compared with ==. TitlePage is left
  // out on purpose: SetPageParamsApart tests it separately, as it parts sections by another rule.
  return std::tuple(s.Width, s.Height, s.Landscape, s.Left, s.Right, s.Top, s.Bottom, s.HeaderDistance,
                    s.FooterDistance);
}

}  // namespace

void TDocEditing::SetDocProps(TDocProps props) {
  // A caller can't change the automatic properties this way. Taking over the current ones also
  // keeps them out of the comparison below, so a set that differs in nothing else commits no
  // operation.
  props.Auto = Props.Auto;
  if (props != Props) Commit(std::make_unique<TChangeDocPropsOperation>(*this, std::move(props)));
}

// --- Breaks

void TDocEditing::SetSectHeaders(TSection& section, const THeaderFooters& headers) {
  // Changes just the section's slots. The header fields and their paragraphs stay in the document,
  // so a caller that drops a field from its slot has to delete it with DeleteHeaderFooter, and
  // after this call, not before.
  CommitValue(*this, section.HeaderFooters, headers, Repaginating(*this, section));
}

// The explicit template argument commits the TSectionSettings part of the section as one value.
// Headers and IsAnnex are no part of it, which is why JoinSections commits those separately.
void TDocEditing::SetSectionSettings(TSection& section, const TSectionSettings& settings) {
  CommitValue<TSectionSettings>(*this, section, settings, Repaginating(*this, section));
}

// The new section is the one in front of the break. It takes the headers along, and the later one inherits them and
// counts its pages on.
TSection* NewSectionBefore(TDocEditing& doc, int par, TBreakKind kind) {
  TSection& later = *doc.GetSection(par);
  auto section = std::make_unique<TSection>(doc);
  section->AssignFormat(later);
  // BreakKind describes the break at the end of a section. The new section ends with the new break
  // and gets its kind, while the later one keeps the kind of the break that ends it.
  section->Format.BreakKind = kind;
  section->HeaderFooters = later.HeaderFooters;
  section->IsAnnex = later.IsAnnex;
  doc.Commit(std::make_unique<TSectionsChangedOperation>(doc, doc.GetPageSetupSection(later)->FirstPar));
  MarkPar(doc, par, 0, pfEndsForOthers);
  // A header field belongs to one slot of one section. The new section already holds the fields,
  // so they leave the later one here; otherwise CollectHeaders would list them twice and deleting
  // one would leave a slot that still points to it.
  doc.SetSectHeaders(later, {});
  CommitValue(doc, later.PageNumberStart, -1, Repaginating(doc, later));
  // The section has no place in the text until the caller puts its handle into a tkSectionBreak
  // mark, as InsertSectionBreak does right after this call. It goes in front of the last entry of
  // Sections, so that the last one stays last wherever the break lies.
  doc.StateFlags.set(sfSectionRangesStale);
  return doc.Sections.insert(doc.Sections.end() - 1, std::move(section))->get();
}

void SetTitlePage(TDocEditing& doc, TSection& section, bool value) {
  // Equal values commit nothing, so the call costs no undo step. Otherwise a copy of the settings
  // is changed and committed whole, never the section itself.
  if (section.PageSetup.TitlePage == int32_t{value}) return;
  TSectionSettings settings = section;
  settings.PageSetup.TitlePage = value;
  doc.SetSectionSettings(section, settings);
}

void TDocEditing::InsertSectionBreak(TBreakKind kind, const TDocPos& place) {
  // A copy, because place may refer to the document's own caret or selection, and the table branch
  // resets the one and sets the other before it splits the table.
  const TDocPos pos = place;
  if (GetStory(pos.Par) != stMainText) return;
  if (IsInTable(pos.Par)) {  // the paragraph that parts the table ends the section
    Selection.Reset();
    Caret = pos;
    SplitTable(*this);
    const int par = Caret.Par;
    // If the caret is still in a table after the split, there is no paragraph between two tables
    // to carry the break, and nothing more is done. Otherwise the end mark of that paragraph is
    // replaced, so no extra paragraph arises and the new section begins at par + 1.
    if (IsInTable(par)) return;
    ReplaceEndMark(*this, par, tkSectionBreak, NewSectionBefore(*this, par, kind)->Handle());
    GetPostActions().Caret = Caret = {par + 1, 0};
    return;
  }
  Pars[pos.Par]->Normalize();
  TTextBlock block;
  block.EndPar(tkSectionBreak, NewSectionBefore(*this, pos.Par, kind)->Handle());
  // At the start of a paragraph the break gets a paragraph of its own in front, with the character
  // format found there but overlaid with the style siNormal. If the document lacks that style, or
  // the paragraph already has it, the format is taken as it is. Elsewhere the paragraph is cut in
  // two, and the second half goes on with the format found at the offset.
  if (pos.Offset == 0) {
    // The style behind it may be, or become, one of headings.
    TCharFormat chars = Pars[pos.Par]->GetPlainFormat(0);
    TParFormat format = Pars[pos.Par]->Format;
    if (const int normal = Styles.IndexOfId(siNormal); normal >= 0 && format[ppStyle] != normal) {
      TCharFormat styleChars;
      TParFormat styleFormat;
      Styles[normal]->ResolveFormat(&styleChars, &styleFormat);
      OverrideCharProps(chars, styleChars);
      OverrideParProps(format, styleFormat);
      format.Set(ppStyle, normal);
    }
    TContent mark;
    mark.AddFirstFormat(chars);
    block.Pars[0].Content.Insert(0, mark);
    MakeBreakAlone(format);
    block.Pars[0].Format = format;
  } else {
    block.Tail.AddFirstFormat(Pars[pos.Par]->GetPlainFormat(pos.Offset));
  }
  InsertBlock(std::move(block), pos);
}

void TDocEditing::SetSectionBreakType(int par, TBreakKind kind) {
  TSection& section = *GetSection(par);
  // Text that doesn't begin a page stands on that of the section before.
  const TPictureColumns pictures = GetPictureColumns(*this, par + 1, GetStoryEnd(stMainText));
  // Pictures and columns are recorded before the commit, since FitPictures and GoAlong need to
  // know how things stood before the break changed. Recording them later would show them the new
  // state.
  const TCarriedPictures carried(*this);
  CommitValue(*this, section.Format.BreakKind, kind, Repaginating(*this, section));
  FitPictures(*this, pictures);
  carried.GoAlong();
}

// The section behind the break lives on, and keeps the break that ends it.
void TDocEditing::JoinSections(TSection& section, TSection& model) {
  // Index and LastPar are read below, so the ranges have to be current. Sections that are not
  // neighbours are left alone: exactly one break must lie between the two, at breakPar, the last
  // paragraph of the earlier one.
  UpdateSectionRanges();
  if (std::abs(section.Index - model.Index) != 1) return;
  const bool modelFirst = model.Index < section.Index;
  TSection &earlier = modelFirst ? model : section, &later = modelFirst ? section : model;
  const int breakPar = earlier.LastPar;

  TSectionSettings settings = model;
  settings.PageSetup = GetPagesOf(*this, model);
  // The joined section begins where the earlier one did, so a title page there survives even if
  // the model has none. For the same reason a model that merely counts on takes the earlier start:
  // with -1 in the model and 5 in the earlier section, the result starts at 5.
  settings.PageSetup.TitlePage |= GetPagesOf(*this, earlier).TitlePage;
  if (settings.PageNumberStart < 0) settings.PageNumberStart = earlier.PageNumberStart;
  settings.Format.BreakKind = later.Format.BreakKind;
  THeaderFooters headers = model.HeaderFooters;
  std::vector<TField*> unused;
  // Only a model that comes later can have shown headers of the other section, and an annex's
  // headers don't reach a later section that is no annex. Say section holds A in a slot: if the
  // model's slot is empty and it inherits, A moves over; if the model has its own B, A goes to
  // unused and is deleted at the end.
  const bool inherits = !modelFirst && (model.IsAnnex || !section.IsAnnex);
  for (size_t slot = 0; slot < headers.size(); slot++) {
    TField* other = section.HeaderFooters[slot];
    if (!headers[slot] && inherits) {
      headers[slot] = other;  // which the model showed
    } else if (other) {
      unused.push_back(other);
    }
  }
  // Has to be made before anything changes, as it records what the sections behind show now.
  // KeepHeaders acts on that after the break is gone. The case arises when the earlier section,
  // which is no annex, gives way to a model that is one.
  TAnnexWithoutHost annex(*this, later, !modelFirst && !earlier.IsAnnex);
  TShownHeaders behind;  // they may go on with headers that go
  if (modelFirst) behind = GetShownHeaders(*this);
  std::erase_if(behind, [&](const auto& shown) { return shown.first->Index <= later.Index; });
  LetWideTablesFollow(*this, section.FirstPar, section.LastPar, settings.Format, settings.PageSetup);
  const TPictureColumns pictures = GetPictureColumns(*this, earlier.FirstPar, later.LastPar);
  const TCarriedPictures carried(*this);
  Commit(std::make_unique<TSectionsChangedOperation>(*this, GetPageSetupSection(earlier)->FirstPar));
  SetSectionSettings(later, settings);
  CommitValue(*this, later.IsAnnex, model.IsAnnex, Repaginating(*this, later));
  // The earlier section lets go of its fields before the later one takes them, so no field sits in
  // two sections at once.
  SetSectHeaders(earlier, {});
  SetSectHeaders(later, headers);
  // An ordinary paragraph end in place of the break is what joins the texts. Only after that do
  // the headers of the sections behind get settled, and the unused fields are deleted last,
  // because KeepShownHeaders may still copy from them.
  ReplaceEndMark(*this, breakPar, tkChar, scParEnd);
  annex.KeepHeaders();
  if (!unused.empty()) KeepShownHeaders(*this, std::move(behind));
  for (TField* header : unused) DeleteHeaderFooter(*header);
  FitPictures(*this, pictures);
  carried.GoAlong();
  LeaveCaretAt(*this, Caret);
}

// --- Formats

void TDocEditing::FormatSections(const TList<TSection*>& sections, const TSectionFormat& request) {
  // Measured once before the loop and applied once after it, so the text is fitted to the final
  // format of all the sections. Pictures in columns are handled inside the loop instead, because
  // they depend on the columns of their own section.
  const TRoomOfText room = GetRoomOfText(*this, tfOfEntries);
  const TCarriedPictures carried(*this);
  for (TSection* section : sections) {
    const TSectionFormat& old = section->Format;
    // With ColumnCount Unset the request says nothing about columns, and the old format is the
    // base. Otherwise the request is the base, and what it leaves Unset is filled in from the old
    // format further down. A count outside 1 to MaxColumns is clamped, so 0 gives one column.
    const bool newColumns = request.ColumnCount != Unset;
    TSectionFormat format = newColumns ? request : old;
    format.ColumnCount = std::clamp(format.ColumnCount, 1, TSectionFormat::MaxColumns);
    // KeepEqualColumns keeps equal widths only where there were several equal columns. Going from
    // one column to three therefore ends with EqualWidth off and three stored widths, while going
    // from two equal ones to three leaves them equal.
    const bool keepEqual = request.EqualWidth == KeepEqualColumns;
    format.EqualWidth = request.EqualWidth == Unset ? old.EqualWidth
                        : keepEqual                 ? old.ColumnCount > 1 && old.EqualWidth
                                                    : request.EqualWidth;
    // Columns that have no widths of their own yet look as they would if they were equal.
    const bool lackWidths = keepEqual || (newColumns ? request.EqualWidth == Unset : old.EqualWidth);
    if (!format.EqualWidth && lackWidths) {
      // A copy with EqualWidth on makes GetColumnExtent compute the equal widths and gaps, which
      // are then stored as the columns' own. Asking with the real format would read the very
      // widths that are lacking.
      TSectionFormat equal = format;
      equal.EqualWidth = 1;
      for (int i = 0; i < format.ColumnCount; i++) {
        const TColumnExtent extent = GetColumnExtent(equal, GetPageSetupSection(*section)->PageSetup, i);
        format.Columns[static_cast<size_t>(i)] = {extent.Width, extent.Spacing};
      }
    }
    format.SeparatorLine = request.SeparatorLine == Unset ? old.SeparatorLine : request.SeparatorLine;
    format.BreakKind = request.BreakKind == Unset ? old.BreakKind : request.BreakKind;
    LetWideTablesFollow(*this, section->FirstPar, section->LastPar, format, GetPageSetupSection(*section)->PageSetup);
    const TPictureColumns pictures = GetPictureColumns(*this, *section);
    CommitValue(*this, section->Format, format, Repaginating(*this, *section));
    FitPictures(*this, pictures);
  }
  carried.GoAlong();
  FitToRoom(*this, room);
}

namespace {

void SetPageNumbering(TDocEditing& doc, const TList<TSection*>& sections, const TPageNumbering& numbering) {
  for (TSection* section : sections) {
    // Unset leaves the section's value alone, so a request may carry a format, a start or both.
    // Each value is committed by itself.
    const auto commit = [&](int32_t& value, int32_t wanted) {
      if (wanted != Unset) CommitValue(doc, value, wanted, Repaginating(doc, *section));
    };
    commit(section->PageNumberFormat, numbering.Format);
    commit(section->PageNumberStart, numbering.Start);
  }
}

void ApplyNoteOptions(TDocEditing& doc, const TList<TSection*>& sections, const TNoteFormats& formats) {
  const auto renumber = [&doc] {
    doc.InvalidateFromPar(0);
    doc.RewrapAll();
  };
  for (const bool endnotes : {false, true}) {
    TCharFormat& own = endnotes ? doc.EndnoteRefFormat : doc.FootnoteRefFormat;
    const TCharFormat& wanted = endnotes ? formats.EndnoteRefFormat : formats.FootnoteRefFormat;
    // Marks that already have the wanted format are skipped, unless FormatsAllMarks asks to even
    // out marks that were formatted by hand.
    if (own == wanted && !formats.FormatsAllMarks) continue;
    doc.UpdateFieldIndex();
    std::vector<TFragment> marks;
    for (const TField* field : doc.Fields) {
      // A reference in the text knows its kind through the note it is related to; the mark in the
      // note itself is recognized by the story it stands in. The places are gathered first, so
      // that the walk over Fields is over before formatting touches the text.
      const bool reference = field->Kind == fkNoteRef && field->Related && field->Related->Endnote == endnotes;
      const bool mark =
          field->Kind == fkNoteMark && doc.GetStory(field->Start.Par) == (endnotes ? stEndnotes : stFootnotes);
      if ((reference || mark) && field->Start.Par == field->End.Par) marks.push_back({field->Start, field->End});
    }
    for (const TFragment& mark : marks) {
      if (!IsFragmentEmpty(mark)) doc.FormatParText(mark.Start.Par, mark.Start.Offset, mark.End.Offset, wanted);
    }
    CommitValue(doc, own, wanted, [] {});
  }
  const auto change = [&](TNoteOptions& options, const TNoteOptions& request) {
    TNoteOptions wanted = options;
    // Starts from what the section has and overwrites just the options that the request sets, then
    // commits them together.
    for (const auto field : NoteOptionFields) {
      if (request.*field != Unset) wanted.*field = request.*field;
    }
    CommitValue(doc, options, wanted, renumber);
  };
  for (TSection* section : sections) {
    change(section->FootnoteOptions, formats.FootnoteOptions);
    change(section->EndnoteOptions, formats.EndnoteOptions);
  }
  // Where the endnotes stand is one choice for the whole document.
  const TNoteOptions everywhere{formats.EndnoteOptions.Position, Unset, Unset, Unset};
  // The other three options are Unset, so this touches nothing but Position, also in sections
  // outside the scope. If Position is Unset as well, the options keep their values.
  for (const auto& section : doc.Sections) change(section->EndnoteOptions, everywhere);
}

void SetNoteSeparator(TDocEditing& doc, uint8_t separators) {
  CommitValue(doc, doc.NoteSeparators, separators, [&doc] { doc.InvalidateFromPar(0); });
}

}  // namespace

// --- Scopes

namespace {

// Answers the first paragraph of the section that begins there. A break at the end of a paragraph goes behind its mark.
int BeginSectionAt(TDocEditing& doc, TDocPos pos) {
  // A section can't begin inside a table row, so it begins with the row. In text, a place at or
  // behind the last character moves on: in a paragraph of length 4, offset 3 is in front of the
  // mark and becomes offset 0 of the next. Empty paragraphs and the last one of the text stay as
  // they are.
  if (doc.IsInTable(pos.Par)) {
    pos = doc.GetRowRange(pos.Par).Start;
  } else if (pos.Offset > 0 && pos.Offset >= doc.GetParLength(pos.Par) - 1 && pos.Par < doc.GetStoryEnd(stMainText)) {
    pos = {pos.Par + 1, 0};
  }
  // Where a section already begins, it is reused; another break would leave an empty section in
  // front.
  if (pos.Offset == 0 && pos.Par == doc.GetSection(pos.Par)->FirstPar) return pos.Par;
  doc.InsertSectionBreak(sbContinuous, pos);
  // Other paper or columns in the middle of the text are no reason for one more title page.
  SetTitlePage(doc, *doc.GetSection(pos.Par + 1), false);
  // Holds in both cases: at offset 0 the break's own paragraph pushes the text down by one, and
  // elsewhere the second half of the cut paragraph is the next one.
  return pos.Par + 1;
}

// Calls apply with each run of sections that the scope covers, which gets breaks of its own where it needs them.
void ForSectionScope(TDocEditing& doc, TApplyScope scope, const std::function<void(const TList<TSection*>&)>& apply) {
  const auto applyTo = [&](int first, int last) { apply(GetRangeSections(doc, MakeFragment(first, 0, last, 0))); };
  // Asked anew at each use, because breaks put in on the way add paragraphs and move the end of
  // the text.
  const auto textEnd = [&] { return doc.GetStoryEnd(stMainText); };
  if (scope == apWholeDocument) return applyTo(0, textEnd());
  TCompoundFragment ranges = doc.HasSelection() ? doc.Selection : TCompoundFragment(TFragment{doc.Caret, doc.Caret});
  doc.ExtendOverFollowingCollapsed(ranges);
  for (TFragment& range : ranges) {
    range.Start = BeforeDropCap(doc, range.Start);
    if (const TDocPos end = BeforeDropCap(doc, range.End); range.Start < end) range.End = end;
  }
  // Ranges that end outside the main text can't get breaks, so whatever the scope, the sections
  // they belong to are used whole.
  const bool inText = ranges.Last().End.Par <= textEnd();
  if (scope == apThisSection || scope == apSelectedSections || !inText) return apply(GetFragmentSections(doc, ranges));

  TDocPos caret = doc.Caret;
  if (scope == apFromHere || !doc.HasSelection()) {
    const int first = BeginSectionAt(doc, ranges[0].Start);
    applyTo(first, textEnd());
    caret = {first, 0};
  } else {
    for (TFragment& range : ranges) {
      if (doc.IsInTable(range.Start.Par)) range.Start = doc.GetRowRange(range.Start.Par).Start;
      if (doc.IsInTable(range.End.Par)) range.End = doc.GetRowRange(range.End.Par).End;
    }
    ranges.Normalize();
    // Runs backwards, as deleting a range shifts those behind it. If one range ends in a row at
    // paragraph 4 and the next begins at 5, they become one; otherwise a break would part the
    // table between them.
    for (int i = ranges.Count() - 1; i > 0; i--) {  // rows that follow each other stay one table
      TFragment& before = ranges[i - 1];
      if (!doc.IsInTable(before.End.Par) || ranges[i].Start.Par > before.End.Par + 1) continue;
      before.End = ranges[i].End;
      ranges.Delete(i);
    }
    // From the last range to the first, so new breaks don't shift ranges still to come. Within a
    // range the break at the end comes first for the same reason. A break that already stands
    // alone there is stepped over, and BeginSectionAt then finds a section beginning behind it.
    for (int i = ranges.Count() - 1; i >= 0; i--) {
      TDocPos end = ranges[i].End;
      if (end.Offset >= doc.GetParLength(end.Par) - 1 && end.Offset > 0) end = {end.Par + 1, 0};
      if (end.Offset == 0 && end.Par <= textEnd() && IsSectionBreakAlone(*doc.Pars[end.Par])) end.Par++;
      const int next = end.Par > textEnd() ? end.Par : BeginSectionAt(doc, end);
      // Counted from the end, because the break at the start moves everything behind it. With the
      // text ending at 20 and next at 12, following is 9; one more paragraph makes the end 21, and
      // the range now reaches 21 - 9 = 12, just in front of the next section at 13.
      const int following = textEnd() + 1 - next;  // paragraphs, which the second break only moves
      const int first = BeginSectionAt(doc, ranges[i].Start);
      applyTo(first, textEnd() - following);
      caret = {std::min(first, textEnd()), 0};
    }
  }
  doc.Selection.Reset();
  LeaveCaretAt(doc, caret);
}

// Pages that look different begin on a sheet of their own. Adds the sections that now end with their page.
void SetPageParamsApart(TDocEditing& doc, const TPageSetup& request, const TList<TSection*>& sections,
                        std::vector<const TSection*>& parted) {
  if (sections.IsEmpty()) return;
  std::vector<TPageSetup> old;
  for (const TSection* section : sections) old.push_back(section->PageSetup);
  doc.SetPageParams(request, sections);
  const TRoomOfText room = GetRoomOfText(doc, tfAll);
  // Compares one aspect of the setups, pair by pair, before and after the change. That needs the
  // copies in old, as SetPageParams has by now changed the sections themselves.
  const auto staySame = [&](const auto& part) {
    return std::ranges::equal(old, sections, {}, part, [&](const TSection* now) { return part(now->PageSetup); });
  };
  const bool sameGeometry = staySame(Geometry);
  if (sameGeometry && staySame([](const TPageSetup& setup) { return setup.TitlePage; })) return;
  doc.UpdateSectionRanges();
  const auto changed = [&](size_t index) { return sections.Contains(doc.Sections[index].get()); };
  for (size_t i = 0; i + 1 < doc.Sections.size(); i++) {
    // If section 1 of 0, 1 and 2 has new geometry, pages must part behind 0 and behind 1. If only
    // its title page changed, a break behind 0 is enough, since what follows 1 may go on as
    // before. Only continuous breaks are replaced.
    const bool parts = changed(i) != changed(i + 1) && (!sameGeometry || changed(i + 1));  // a title page begins there
    if (parts && doc.Sections[i]->Format.BreakKind == sbContinuous) {
      const int par = doc.Sections[i]->LastPar;
      BeginPageBehind(doc, par, sbNextPage);
      doc.UpdateSectionRanges();
      parted.push_back(doc.GetSection(par + SharesTextEvenly(*doc.GetSection(par))));
    }
  }
  FitToRoom(doc, room);  // only now each section has its own page
}

// The break that ends the section takes the place of a page break in front of it, or on either side.
void ReplacePageBreaks(TDocEditing& doc, const TSection& section, bool onBothSides) {
  doc.UpdateSectionRanges();
  TDocPos caret = doc.Caret;
  const int last = section.LastPar, pars = doc.Pars.Count();
  // The deletion behind the break comes first, so last still holds for the second one. The caret
  // moves up by as many paragraphs as really went: from 9 to 8 if one did, not at all if none did.
  // The count is taken again in between to keep the two deletions apart.
  if (onBothSides) DeletePageBreak(doc, {last + 1, 0});
  if (caret.Par > last + 1) caret.Par -= pars - doc.Pars.Count();
  const int left = doc.Pars.Count();
  DeletePageBreakBefore(doc, {last, doc.GetParLength(last) - 1});
  if (caret.Par > last) caret.Par -= left - doc.Pars.Count();
  doc.GetPostActions().Caret = doc.Caret = caret;
}

}  // namespace

// --- The actions

namespace {

// Each selected place becomes a section of its own. Of the thousands that a search selects nobody wants that.
void RunOnPlaces(TDocEditing& doc, TApplyScope scope, TDocAction action, const std::function<void()>& work,
                 std::optional<TUndoKind> kind = {}) {
  constexpr int MostPlaces = 100;
  const int places = doc.Selection.Count();
  const bool many =
      scope == apSelection && places > MostPlaces && doc.GetStory(doc.Selection.Last().End.Par) == stMainText;
  // Asked before the action starts, so declining leaves the document and its undo history alone.
  // Exactly 100 places raise no question. With yes, the selection shrinks to one range from the
  // first place to the last.
  if (many && Host().ShowMessageBox("La sélection compte " + std::to_string(places) +
                                        " passages, qui deviendraient autant de sections. Voulez-vous plutôt mettre en "
                                        "forme tout le texte du premier au dernier ?",
                                    bkConfirmation, bbYes | bbNo) != mrYes) {
    return;
  }
  doc.Do.Run(
      action,
      [&] {
        if (many) doc.Selection = doc.Selection.GetBounds();
        work();
      },
      kind);
}

}  // namespace

// A field keeps its result where there is nothing to show in its place, but not what the user has just taken away.
void TDocActions::SetDocProps(const TDocProps& props) {
  constexpr std::pair<TFieldType, std::u16string TDocProps::*> shown[] = {{ftTitle, &TDocProps::Title},
                                                                          {ftSubject, &TDocProps::Subject},
                                                                          {ftKeywords, &TDocProps::Keywords},
                                                                          {ftComments, &TDocProps::Comments},
                                                                          {ftAuthor, &TDocProps::Author}};
  Run(daSetDocProps, [&] {
    std::vector<TField*> emptied;
    for (const auto& [type, text] : shown) {
      // Picks the fields of properties that had text and are about to lose it. They are collected
      // while Props still holds the old values, and updated after the new ones are in.
      if ((doc_.Props.*text).empty() || !(props.*text).empty()) continue;
      for (TField* field : doc_.CollectFields(doc_.GetDocumentRange(), fkField, type)) emptied.push_back(field);
    }
    doc_.SetDocProps(props);
    if (!emptied.empty()) UpdateResults(doc_, emptied, fuNewCode);
  });
}

void TDocActions::InsertSectionBreak(TBreakKind kind) {
  Run(daTypeText, [&] {
    if (doc_.GetStory(GetFirstSelectedPar(doc_)) != stMainText) return;
    // Outside tables the break replaces the selection, as typed text would. In a table nothing is
    // deleted, and the break goes to the start of the selection.
    if (!doc_.IsInTable(GetFirstSelectedPar(doc_))) {
      doc_.PrepareSelectionForTyping();
      if (doc_.HasSelection()) doc_.ReplaceText(doc_.Selection[0], {});
      doc_.Selection.Reset();
    }
    const TDocPos place = doc_.HasSelection() ? doc_.Selection[0].Start : SkipHiddenText(doc_, doc_.Caret);
    const auto hasTitle = [](const auto& section) { return section->PageSetup.TitlePage == 1; };
    const auto hasText = [&](THeaderSlot slot) {
      return !GetHeaderLook(doc_, doc_.Sections[0]->HeaderFooters[slot]).IsEmpty();
    };
    // Behind a letter with its letterhead, the next letter begins.
    const bool nextLetter = place == TDocPos{doc_.GetStoryEnd(stMainText), doc_.GetParLength(place.Par) - 1} &&
                            (hasText(hsFirstHeader) || hasText(hsFirstFooter));
    // The chapters are like the first one, unless that stands behind a cover.
    const int32_t level = doc_.Pars[place.Par]->Format[ppOutlineLevel];
    const bool nextChapter = level < BodyText && place.Offset == 0 && doc_.Pars[0]->Format[ppOutlineLevel] == level;
    // Has to be found out before the break goes in: the new section copies the settings, so
    // afterwards two sections have a title page and the count of one would fail.
    const bool titleOfAll = !nextLetter && !nextChapter && doc_.GetSection(place.Par)->Index == 0 &&
                            std::ranges::count_if(doc_.Sections, hasTitle) == 1;
    doc_.InsertSectionBreak(kind, BeforeDropCap(doc_, place));
    // The break just made ends the paragraph in front of the caret; there is none if nothing was
    // inserted. One that begins a page makes a page break beside it redundant, whereas a
    // continuous one does not.
    const TSection* ended = doc_.Caret.Par > 0 ? doc_.Pars[doc_.Caret.Par - 1]->GetSectionBreak() : nullptr;
    if (ended && kind != sbContinuous) ReplacePageBreaks(doc_, *ended, false);
    const TDocPos caret = doc_.Caret;
    SetLevelBesideBreak(doc_, caret.Par);
    if (TSection& later = *doc_.GetSection(caret.Par); titleOfAll && later.Index == 1 && hasTitle(&later)) {
      SetTitlePage(doc_, later, false);  // that of the document stays its only one
    }
    // Only a break at the very end of a paragraph leaves an empty one behind it, of length 1. That
    // one takes the following style, as a new paragraph would.
    if (place.Offset == 0 || doc_.IsInTable(place.Par) || doc_.GetParLength(caret.Par) > 1) return;
    TakeNextStyle(doc_, caret.Par);
    doc_.Caret = doc_.GetPostActions().Caret = caret;
  });
}

void TDocActions::SetSectionBreak(int par, TBreakKind kind) {
  Run(daSetSectionBreak, [&] {
    doc_.SetSectionBreakType(par, kind);
    doc_.GetPostActions().Selection.Reset();
  });
}

void TDocActions::JoinSections(TSection& section, TSection& model) {
  Run(daJoinSections, [&] {
    doc_.UpdateSectionRanges();
    // The break stands at the end of the earlier section, whichever of the two that is. Its place
    // is read before the join, after which no section ends there.
    const int par = std::min(section.LastPar, model.LastPar);
    doc_.JoinSections(section, model);
    SetLevelBesideBreak(doc_, par);
  });
}

void TDocActions::ApplySectionFormat(TApplyScope scope, const TPageSetup& request) {
  RunOnPlaces(doc_, scope, daPageSetup, [&] {
    std::vector<const TSection*> parted;
    ForSectionScope(doc_, scope, [&](const auto& sections) { SetPageParamsApart(doc_, request, sections, parted); });
    if (doc_.HasSelection()) return;
    // Waits until the scope is done, because ForSectionScope counts paragraphs while it works and
    // deletions would upset that.
    for (const TSection* section : parted) ReplacePageBreaks(doc_, *section, true);
  });
}

void TDocActions::ApplySectionFormat(TApplyScope scope, const TSectionFormat& request) {
  RunOnPlaces(doc_, scope, daFormatSections, [&] {
    ForSectionScope(doc_, scope, [&](const auto& sections) { doc_.FormatSections(sections, request); });
  });
}

void TDocActions::ApplySectionFormat(TApplyScope scope, const TNoteFormats& formats) {
  const auto work = [&] {
    ForSectionScope(doc_, scope, [&](const auto& sections) { ApplyNoteOptions(doc_, sections, formats); });
  };
  RunOnPlaces(doc_, scope, daFormatSections, work, ukNotes);
}

void TDocActions::SetPageNumbering(const TPageNumbering& numbering) {
  // The sections are found before the action and serve again below for the range of fields. If
  // nothing changed there is no second action. The leading :: reaches the function above, which
  // the method of the same name hides.
  const TList<TSection*> sections = GetNumberedSections(doc_);
  Run(daPageNumbers, [&] { ::SetPageNumbering(doc_, sections, numbering); });
  if (!doc_.StateFlags[sfActionChanged]) return;
  TFragment text = GetPageSetupGroupRange(doc_, MakeFragment(sections[0]->FirstPar, 0, sections.Last()->LastPar, 0));
  text.End = doc_.GetParEndPos(text.End.Par);
  RunChained(ukPageNumbers, [&] {
    Run(daUpdateFields, [&] { doc_.UpdateFieldResults(text, FieldTypes({ftPage, ftPageRef})); });
  });
}

void TDocActions::SetNoteSeparator(uint8_t separators) {
  Run(daNoteSeparator, [&] { ::SetNoteSeparator(doc_, separators); });
}
