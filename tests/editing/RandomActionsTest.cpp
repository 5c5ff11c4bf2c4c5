// Whatever a user does, the document stays whole; undoing all of it gives the first document back, and redoing all of
// it the last, and what the user stops leaves nothing behind. Saved and opened again, it is the same document. A new
// action gets a row in the table below.
#include <gtest/gtest.h>

#include <functional>
#include <map>
#include <random>
#include <sstream>

#include "document/layout/FieldResults.h"
#include "document/model/FieldTypes.h"
#include "document/view/SelectedSections.h"
#include "document/view/SelectionQueries.h"
#include "editing/ActionKinds.h"
#include "editing/fields/BookmarkNames.h"
#include "editing/fields/ExpandedHeadings.h"
#include "editing/formatting/FormatPainter.h"
#include "editing/formatting/FormatRequests.h"
#include "editing/formatting/ShapeFormats.h"
#include "editing/generated/Index.h"
#include "editing/generated/TableOfContents.h"
#include "editing/pages/Envelopes.h"
#include "editing/places/Outline.h"
#include "editing/tables/TableProps.h"
#include "editing/tables/TableSelection.h"
#include "editing/text/InsertCharacter.h"
#include "editing/text/LetterCase.h"
#include "formats/addresses/EnvelopeStyles.h"
#include "formats/paste/Copy.h"
#include "foundation/core/DocFormats.h"
#include "foundation/core/Progress.h"
#include "foundation/core/ValueScope.h"
#include "tests/editing/TestDoc.h"
#include "tests/helpers/Answers.h"
#include "tests/helpers/DescribeDocument.h"
#include "tests/helpers/PictureWindow.h"
#include "tests/helpers/Seeds.h"

using namespace std::string_literals;

namespace {

// One turn: a range of one story is selected, or only the caret stands somewhere.
struct TTurn {
  TDocFiles& Doc;
  TDocActions& Do;
  std::mt19937& Random;
  TFragment Range;  // as it was drawn, also when nothing is selected

  // Gives 0 to limit - 1, and 0 for a limit of 0 or less, so the remainder is defined for an empty
  // list as well. Whoever uses the result as an index must have checked that there is something to
  // index.
  int Below(int limit) { return static_cast<int>(Random() % static_cast<unsigned>(std::max(1, limit))); }
  bool Coin() { return Below(2) == 0; }
  bool InTable() { return IsSelectionInOneTable(Doc); }
  bool InText() { return Doc.GetStory(Doc.Caret.Par) == stMainText; }
  TField* AnyField(TFieldKind kind) {  // null for none
    std::vector<TField*> fields;
    Doc.UpdateFieldIndex();
    std::copy_if(Doc.Fields.begin(), Doc.Fields.end(), std::back_inserter(fields),
                 [&](auto* f) { return f->Kind == kind; });
    return fields.empty() ? nullptr : fields[static_cast<size_t>(Below(static_cast<int>(fields.size())))];
  }
  TField* FieldOfType(TFieldType type) {  // the first one; null for none
    const TList<TField*> fields = Doc.CollectFields(Doc.GetMainTextRange(), fkField, type);
    return fields.IsEmpty() ? nullptr : fields[0];
  }
  TAutoList* CaretList() { return Doc.Pars[Doc.Caret.Par]->GetList(); }
  TShape* AnyShape() {
    // Without shapes no number is drawn. A shape without a paragraph to hang on counts as none, so
    // the result may be null although the document has shapes.
    TShape* shape = Doc.Shapes.Count() == 0 ? nullptr : Doc.Shapes[Below(Doc.Shapes.Count())];
    return shape && shape->AnchorPar ? shape : nullptr;
  }
};

TAutoList MakeList(bool singleLevel) {
  TAutoList list;
  list.SingleLevel = singleLevel;
  // The suffix s keeps the leading zero character: a plain literal would be read up to that zero
  // and leave the text empty.
  list.Levels[0].NumberText = u"\0."s;
  for (TListLevel& level : list.Levels) level.ParFormat = {{ppLeftIndent, 0}, {ppFirstIndent, 0}};
  return list;
}

TFragment DrawRange(TTurn& t);

// Copies any other place: text, or cells, or what floats.
TPasteData CopyAny(TTurn& t, bool cells) {
  TDocFiles& doc = t.Doc;
  // Copying works on the selection, so the document's own selection and caret are set aside here
  // and put back below. The action that pastes then still works at the place of its turn.
  const TCompoundFragment selection = doc.Selection;
  const TDocPos caret = doc.Caret;
  TFragment range = DrawRange(t);
  // With cells, up to nine more ranges are drawn until both ends stand in tables. After that the
  // last one is taken as it is, so a document without tables still gives something to copy.
  for (int tries = 0; cells && tries < 9 && !(doc.IsInTable(range.Start.Par) && doc.IsInTable(range.End.Par));
       tries++) {
    range = DrawRange(t);
  }
  doc.Select(range);
  // A floating shape is taken just when the range is empty. It leaves the list of selected shapes
  // again below, so it does not count as selected when the paste begins.
  if (TShape* shape = t.AnyShape(); shape && !shape->IsInline() && !doc.HasSelection()) doc.SelectedShapes.Add(shape);
  TPasteData data = CopySelection(doc);
  doc.SelectedShapes.Clear();
  doc.Selection = selection;
  doc.Caret = caret;
  doc.SelectionChanged();
  doc.Repaint();
  return data;
}

struct TAction {
  // The name also seeds the generator of the action in TellStory, so names must differ, and a new
  // name gives the action other moments.
  const char* Name;
  void (*Run)(TTurn& t);
};

// clang-format off
const TAction Actions[] = {
    // Text
    {"type", [](TTurn& t) { t.Do.TypeText(u"mot ", t.Coin() ? ifAdjustSpaces : ifNone); }},
    {"enter", [](TTurn& t) { t.Do.TypeText(u"\r"); }},
    {"breaks", [](TTurn& t) { t.Do.TypeText(t.Coin() && t.InText() ? u"a\tb\fc" : u"x\ry\vz", ifSelect); }},
    {"block", [](TTurn& t) {
       TTextBlock block;
       block.Tail.AddText(u"bloc");
       if (t.Coin()) block.EndPar();
       t.Do.InsertBlock(block, t.Coin() ? ifAdjustSpaces : ifNone);
     }},
    {"delete range", [](TTurn& t) { t.Do.DeleteText(t.Range, t.Coin() ? dfAdjustSpaces : dfListFormat); }},
    {"delete selection", [](TTurn& t) { t.Do.DeleteText(t.Doc.Selection, dfTrailingPars | dfSpacesByWord); }},
    {"delete key", [](TTurn& t) { t.Do.DeleteText(MakeCharFragment(t.Doc.Caret.Par, t.Doc.Caret.Offset), dfTrailingPars); }},
    {"delete all", [](TTurn& t) { if (t.Below(4) == 0) t.Do.DeleteText(GetCaretStoryRange(t.Doc), dfTrailingPars); }},
    {"replace", [](TTurn& t) { t.Do.ReplaceText(t.Range, t.Coin() ? u"remplacé" : u"", t.Coin() ? ifAdjustSpaces : ifNone); }},
    {"replace match", [](TTurn& t) { t.Do.ReplaceText(t.Range, u"un\rdeux", ifMatch); }},
    {"join", [](TTurn& t) { t.Do.JoinParagraphs(); }},
    {"split", [](TTurn& t) { t.Do.SplitParagraphs(); }},
    {"sort", [](TTurn& t) { t.Do.SortParagraphs(t.Coin()); }},
    {"case", [](TTurn& t) { t.Do.Run(daChangeCase, [&] { ChangeCase(t.Doc, t.Range, TLetterCase(lcUpper + t.Below(5))); }); }},
    {"collapse", [](TTurn& t) { if (t.Doc.CanCollapseHeading(0)) t.Doc.ToggleCollapse(0); }},
    {"move", [](TTurn& t) { t.Do.MoveParagraphs(t.Coin()); }},
    {"move chapter", [](TTurn& t) {
       for (int i = 0; i < 4; i++) {
         // Up to four paragraphs get one of the two upper outline levels, so that there is
         // something to move even in a document without headings.
         const int par = t.Below(t.Doc.GetStoryEnd(stMainText) + 1);
         t.Do.FormatParagraphs(t.Doc.GetParRange(par), {{ppOutlineLevel, t.Below(2)}});
       }
       const std::vector<THeading> headings = ListHeadings(t.Doc);
       const int count = static_cast<int>(headings.size());
       TOutline outline(t.Doc, headings, BodyText - 1);
       // Gives -1 to count - 1, so with no headings it is -1, for none. The target of the move is
       // drawn in the same way.
       outline.SelectOnly(t.Below(count + 1) - 1);
       const TAnswers answers({});
       outline.MoveBefore(t.Below(count + 1) - 1);
     }},

    // Pasting
    {"paste", [](TTurn& t) { Paste(t.Doc, CopyAny(t, false)); }},
    {"paste cells", [](TTurn& t) { Paste(t.Doc, CopyAny(t, true)); }},
    {"paste as", [](TTurn& t) {
       TPasteData data = CopyAny(t, true);
       data.Mode = TPasteMode(pmCurrentFormat + t.Below(5));
       Paste(t.Doc, data);
     }},
    {"paste lines", [](TTurn& t) {
       TPasteData data = t.Coin() ? TPasteData::FromText(u"a\tb\r\nc\td") : CopyAny(t, false);
       data.ColumnBlock = t.Coin();
       Paste(t.Doc, data);
     }},
    {"paste document", [](TTurn& t) { Paste(t.Doc, TPasteData::FromRtf(t.Doc.WriteBytes(dfRTF))); }},
    {"drag", [](TTurn& t) {
       const TDocPos place = DrawRange(t).Start;
       // Both are null outside headers and footers. The drop is done when the target lies in the
       // header or footer that is being edited, or when neither is in one.
       const bool reached = t.Doc.FindMarkOfKind(place, fkHeaderFooter) == t.Doc.EditedField;
       if (t.Doc.HasSelection() && reached) CopySelectionTo(t.Doc, place, t.Coin());
     }},
    {"duplicate", [](TTurn& t) { if (t.Doc.HasSelection() && !SelectionHasNoteEndMark(t.Doc)) DuplicateSelection(t.Doc); }},
    {"character", [](TTurn& t) { InsertCharacter(t.Doc, u'§', t.Coin() ? u"Symbol" : u""); }},

    // Formats and styles
    {"font", [](TTurn& t) { t.Do.FormatFont(TCharFormat{{cpItalic, t.Below(2)}, {cpSize, 20 + t.Below(9)}}); }},
    {"step size", [](TTurn& t) { t.Do.StepCharProperty(t.Coin() ? StepToLargerSize : -2, cpSize); }},
    {"paragraph", [](TTurn& t) { t.Do.FormatParagraphs(TParFormat{{ppAlignment, t.Below(4)}, {ppSpaceBefore, t.Below(400)}}); }},
    {"keep paragraph", [](TTurn& t) { t.Do.FormatParagraphs(TParFormat{{ppKeepWithNext, t.Below(2)}, {ppPageBreakBefore, t.Below(2)}}); }},
    {"step paragraph", [](TTurn& t) { t.Do.StepParProperty(360, TParStep(t.Below(6))); }},
    {"reset", [](TTurn& t) { t.Do.ResetToStyle(t.Coin()); }},
    {"tabs", [](TTurn& t) { t.Do.FormatTabs(360 + t.Below(720), 0); }},
    {"shrink", [](TTurn& t) { if (t.Below(10) == 0) t.Do.ShrinkOnePage(); }},
    {"page setup", [](TTurn& t) {
       TPageSetup request;
       // Cleared first, so that the request asks for nothing but the left margin, 500 to 2499, and
       // the mirroring that are set next.
       ClearPageSetup(request);
       request.Left = 500 + t.Below(2000);
       request.MirrorMargins = t.Below(2);
       t.Do.PageSetup(request, GetFragmentSections(t.Doc, NewSelectionFragment(t.Doc)));
     }},
    {"painter", [](TTurn& t) { if (t.Coin()) LoadPainterCells(t.Doc); else t.Do.Run(daFormatPainter, [&] { ApplyFormatPainter(t.Doc); }); }},
    {"style", [](TTurn& t) { t.Do.ApplyStyle(t.Below(t.Doc.Styles.Count())); }},
    {"update style", [](TTurn& t) { t.Do.UpdateStyle(); }},
    {"delete style", [](TTurn& t) {
       if (t.Doc.Styles.Count() < 2) return;
       TStyleChange change(t.Doc.Styles);
       // Style 0 is spared: with five styles this gives 1 to 4, which is why there must be at
       // least two.
       const int index = 1 + t.Below(change.Styles.Count() - 1);
       change.Changed(index);
       change.Styles.DeleteStyle(index);
       t.Do.ModifyStyles(std::move(change));
     }},
    {"outline level", [](TTurn& t) { t.Do.SetOutlineLevel(t.Below(BodyText + 1)); }},
    {"language", [](TTurn& t) { t.Do.SetDefaultLanguage(t.Coin() ? 1031 : 0); }},

    // Fields and marks
    {"field", [](TTurn& t) { t.Do.InsertField(t.Coin() ? ftNumWords : ftPage); }},
    {"empty field", [](TTurn& t) { t.Do.InsertFieldObject(*t.Doc.NewField(fkField, ftTitle, u"TITLE")); }},
    {"update fields", [](TTurn& t) { t.Do.UpdateFields(GetTextAndNotesRange(t.Doc), ftNumWords); }},
    {"change field", [](TTurn& t) { if (TField* f = t.AnyField(fkField); f && CanUpdateField(*f)) t.Do.ChangeFieldProps({f}, ftAuthor, {u"\\* Upper"}); }},
    {"delete field", [](TTurn& t) { if (TField* f = t.AnyField(fkField)) t.Do.DeleteFields({f}); }},
    {"rename bookmark", [](TTurn& t) { if (TField* f = t.AnyField(fkBookmark)) t.Do.EditField(*f, u"signet"); }},
    {"delete bookmark", [](TTurn& t) { t.Do.DeleteMark(u"signet"); }},
    {"protect", [](TTurn& t) { if (t.Below(3)) t.Do.ProtectSelection(); else t.Do.Unprotect(t.Doc.ProtectedMarks); }},
    {"bookmark", [](TTurn& t) { t.Do.InsertBookmark(MakeBookmarkName(t.Doc, t.Range)); }},
    {"hyperlink", [](TTurn& t) { t.Do.InsertHyperlink(u"HYPERLINK \"lien\"", t.Coin() ? u"lien" : u""); }},
    {"remove hyperlink", [](TTurn& t) { t.Do.RemoveHyperlink(); }},
    {"note", [](TTurn& t) { t.Do.InsertNote(t.Coin(), t.Coin() ? u"*" : u"", t.Coin() ? u"Symbol" : u""); }},
    {"convert notes", [](TTurn& t) { t.Do.ConvertNotes(t.Doc.GetSelectionContext().Notes); }},
    {"contents", [](TTurn& t) { InsertTableOfContents(t.Doc, {.RightAligned = t.Coin()}, t.FieldOfType(ftToc)); }},
    {"update contents", [](TTurn& t) {
       TField* table = t.FieldOfType(ftToc);
       if (!table) InsertTableOfContents(t.Doc, {}); else if (t.Coin()) RebuildTableOfContents(t.Doc, *table); else DeleteTableOfContents(t.Doc, *table, t.Coin());
     }},
    {"index entry", [](TTurn& t) { if (t.Coin()) InsertIndexEntry(t.Doc, u"XE a:b"); else MarkIndexEntries(t.Doc, {{u"note", u"XE note"}}); }},
    {"index", [](TTurn& t) { InsertIndex(t.Doc, t.Coin() ? u"INDEX \\c 2" : u"INDEX \\h A \\e \"\"", t.FieldOfType(ftIndex)); }},
    {"delete index", [](TTurn& t) { if (TField* index = t.FieldOfType(ftIndex)) DeleteIndex(t.Doc, *index); }},
    {"envelope", [](TTurn& t) { MakeEnvelope(t.Doc, {u"Zoé\r\nParis", t.Coin() ? u"Jo" : u""}, LoadEnvelopeStyles(), true); }},

    {"refresh links", [](TTurn& t) { if (t.Coin()) t.Do.RefreshHyperlinkTexts(); else t.Do.RemoveHyperlinks(); }},
    {"drop cap", [](TTurn& t) { if (t.Below(4)) t.Do.FormatDropCaps({}, {}); else t.Do.RemoveDropCaps(); }},

    // Sections
    {"section break", [](TTurn& t) { t.Do.InsertSectionBreak(TBreakKind(t.Below(4))); }},
    {"break kind", [](TTurn& t) { t.Do.SetSectionBreak(t.Doc.GetSection(0)->LastPar, TBreakKind(t.Below(4))); }},
    {"join sections", [](TTurn& t) {
       t.Doc.UpdateSectionRanges();
       if (t.Doc.Sections.size() < 2 || !t.InText()) return;
       // Draws a section that has another behind it, since first[1] is used as well: with three
       // sections it is 0 or 1. The model decides in which order the two neighbours are handed
       // over.
       const auto first = t.Doc.Sections.begin() + t.Below(static_cast<int>(t.Doc.Sections.size()) - 1);
       const int model = t.Below(2);
       t.Do.JoinSections(*first[1 - model], *first[model]);
     }},
    {"landscape", [](TTurn& t) {
       TPageSetup request;
       ClearPageSetup(request);
       request.Landscape = t.Below(2);
       t.Do.ApplySectionFormat(TApplyScope(t.Below(ApplyScopeCount)), request);
     }},
    {"text columns", [](TTurn& t) {
       t.Do.ApplySectionFormat(TApplyScope(t.Below(ApplyScopeCount)), TSectionFormat{Unset, 1 + t.Below(3), t.Coin() ? 1 : KeepEqualColumns, 300, {}, Unset});
     }},
    {"note options", [](TTurn& t) {
       TNoteFormats formats{{npPageBottom, 0, 1 + t.Below(3), t.Below(3)}, {t.Coin() ? npDocumentEnd : npSectionEnd}, {{cpBold, t.Coin() ? 1 : Unset}}, {{cpItalic, 1}}};
       t.Do.ApplySectionFormat(TApplyScope(t.Below(ApplyScopeCount)), formats);
     }},
    {"note separator", [](TTurn& t) { t.Do.SetNoteSeparator(static_cast<uint8_t>(t.Below(4))); }},
    {"page numbering", [](TTurn& t) { t.Do.SetPageNumbering({t.Below(5), t.Below(4) - 1}); }},
    {"page numbers", [](TTurn& t) { t.Do.InsertPageNumbers({t.Coin(), TPageNumberAlignment(t.Below(5)), t.Coin()}); }},
    {"link header", [](TTurn& t) {
       t.Doc.PaginateAll();
       const int page = t.Below(t.Doc.PageCount());
       t.Doc.EnterHeaderFooterEditing(t.Coin() ? t.Doc.Pages[static_cast<size_t>(page)]->FooterField : nullptr, page);
       t.Do.LinkToPrevious();
     }},
    {"properties", [](TTurn& t) {
       TDocProps props;
       props.Title = t.Coin() ? u"Titre" : u"";
       t.Do.SetDocProps(props);
     }},

    // Lists
    {"list", [](TTurn& t) { t.Do.ApplyAutoList(MakeList(t.Coin())); }},
    {"no list", [](TTurn& t) { t.Do.RemoveListFormat(); }},
    {"list level", [](TTurn& t) { t.Do.StepListLevel(t.Coin() ? 1 : -1); }},
    {"format list", [](TTurn& t) { if (t.CaretList()) t.Do.FormatAutoList(*t.CaretList(), MakeList(t.Coin())); }},
    {"number size", [](TTurn& t) { t.Do.FormatListLevel(t.Coin()); }},
    {"split list", [](TTurn& t) { if (t.CaretList()) t.Do.SplitAutoList(*t.CaretList()); }},
    {"remove list", [](TTurn& t) { if (t.CaretList()) t.Do.RemoveAutoList(*t.CaretList()); }},
    {"numbers to text", [](TTurn& t) { if (t.CaretList()) t.Do.ListNumbersToText(*t.CaretList()); }},

    // Tables
    {"table", [](TTurn& t) { t.Do.InsertTable(1 + t.Below(3), 1 + t.Below(4)); }},
    {"rows", [](TTurn& t) { if (t.InTable()) t.Do.InsertRows(t.Coin()); }},
    {"columns", [](TTurn& t) { if (t.InTable()) t.Do.InsertColumns(t.Coin()); }},
    {"cells", [](TTurn& t) { if (t.InTable()) t.Do.InsertCells(t.Coin()); }},
    {"table marker", [](TTurn& t) {
       if (!t.InTable()) return;
       const int par = GetFirstSelectedPar(t.Doc);
       GetFittedTable(t.Doc, par);
       TTableInsertMarker marker{.Kind = t.Coin() ? marker.Row : marker.Column, .TableRow = t.Doc.GetTableRow(par)};
       marker.Edge = marker.TableRow->CellLeft(t.Doc.GetCellIndex(par));
       t.Do.InsertAtTableMarker(par, marker);
     }},
    {"align table", [](TTurn& t) { t.Do.AlignJoinedTable(t.Doc.Caret.Par); }},
    {"table properties", [](TTurn& t) {
       if (!t.InTable()) return;
       TTableProps props = GetTableProps(t.Doc);
       (t.Coin() ? props.ColumnWidth : props.PreferredWidth) = 500 + t.Below(3000);
       props.HeaderRow = t.Below(2);
       SetTableProps(t.Doc, props);
     }},
    {"delete cells", [](TTurn& t) { if (t.InTable()) t.Do.DeleteCells(TDeleteCells(t.Below(4))); }},
    {"next cell", [](TTurn& t) { if (t.InTable()) t.Do.NextCell(); }},
    {"equalize", [](TTurn& t) { if (t.InTable()) { if (t.Coin()) t.Do.EqualizeColumns(); else t.Do.EqualizeRows(); } }},
    {"merge cells", [](TTurn& t) { if (t.InTable()) t.Do.MergeCells(); }},
    {"split cells", [](TTurn& t) { if (t.InTable()) t.Do.SplitCells(1 + t.Below(3), 1 + t.Below(3)); }},
    {"split table", [](TTurn& t) { if (t.InTable()) t.Do.SplitTable(); }},
    {"table to text", [](TTurn& t) { if (t.InTable()) t.Do.TableToText(t.Coin() ? u';' : u'\0'); }},
    {"text to table", [](TTurn& t) { t.Do.TextToTable(1 + t.Below(3), t.Coin() ? u' ' : u'\0'); }},

    // Shapes
    {"wrap shape", [](TTurn& t) {
       TShape* shape = t.AnyShape();
       if (!shape) return;
       TShapeProps props = shape->Props;
       // An inline shape gets a kind from 1 to wkThrough, a floating one becomes inline. The
       // change is made in a copy of the props, and FormatShapes brings it into the document.
       SetWrapKind(*shape, props, shape->IsInline() ? TWrapKind(1 + t.Below(wkThrough)) : wkInline);
       t.Do.FormatShapes({{shape, props}});
     }},
    {"move shape", [](TTurn& t) {
       TShape* shape = t.AnyShape();
       const TDocPos anchor = t.Doc.Caret;
       if (!shape || shape->IsInline() || !t.InText()) return;
       if (t.Coin()) t.Do.MoveShapeAnchors({shape}, anchor); else t.Do.PlaceShapes({{shape, {900, 900, 2000, 2000}}}, t.Coin() ? &anchor : nullptr);
     }},
    {"restack", [](TTurn& t) { if (TShape* shape = t.AnyShape()) t.Do.RestackShapes({shape}, TRestack(t.Below(4))); }},
    {"delete shape", [](TTurn& t) {
       if (TShape* shape = t.AnyShape(); shape && !shape->IsInline()) t.Doc.SelectedShapes.Add(shape);
       t.Do.DeleteText(t.Doc.Selection, dfShapes);
     }},
};
// clang-format on

// Pictures that hold nothing stay behind when text is copied or saved.
void FillDocument(TDocEditing& doc, bool fullPictures) {
  for (const int id : {siNormal, siHeading1}) doc.EnsureBuiltinStyle(id);
  TAutoList* list = doc.NewAutoList();
  list->AssignLevels(MakeList(false));
  const TParFormat listed{{ppList, static_cast<int32_t>(list->Handle())}};
  TDocBuilder text(doc);
  text.Par(u"Titre", {{ppOutlineLevel, 0}}).Text(u"Du texte, ").Format({{cpBold, 1}}).Text(u"puis du gras");
  TShape* inText = text.Shape(500, 500);
  // This bookmark ends in the next paragraph, behind "signet", so it crosses a paragraph mark and
  // encloses another bookmark.
  const TField* span = text.Begin(fkBookmark, 0, u"long");
  text.Par()
      .Field(fkBookmark, 0, u"signet", u"dans le signet")
      .Text(u" et")
      .End(span)
      .Note(u"Fin", true)
      .Par(u" après");
  text.Row({u"a", u"b", u"c"}).Row({u"d", u"e", u"f"}).Par().Row({u"g", u"h"});
  text.Text(u"Une note").Note(u"Texte de la note").Par(u" suit.", listed);
  TShape* floating = text.FloatingShape(900, 900, wkSquare, {100, 100, 1000, 1000});
  for (TShape* shape : {inText, floating}) {
    if (fullPictures) shape->MakeFillPicture();
  }
  text.Text(u"Une autre").Note(u"Autre note").Par(u"", listed);
  text.HeaderFooter(hsHeader, u"En-tête").HeaderFooter(hsFooter, u"Pied").SectionBreak(sbNextPage, u"Saut");
  std::swap(doc.Sections[0]->HeaderFooters, doc.Sections[1]->HeaderFooters);
  text.HeaderFooter(hsHeader, u"Second").Field(fkField, ftHyperlink, u"HYPERLINK \"a.fr\"", u"a.fr");
  text.Field(fkField, ftNumWords, u"NUMWORDS", u"0").Par();
}

// A few paragraphs of any kinds.
void FillBriefly(TDocEditing& doc, unsigned seed) {
  for (const int id : {siNormal, siHeading1}) doc.EnsureBuiltinStyle(id);
  TAutoList* list = doc.NewAutoList();
  list->AssignLevels(MakeList(false));
  const TParFormat listed{{ppList, static_cast<int32_t>(list->Handle())}};
  const TParFormat heading{{ppStyle, doc.Styles.IndexOfId(siHeading1)}, {ppOutlineLevel, 0}};
  TDocBuilder text(doc);
  // The kinds are drawn with repetition, so one may follow itself. The name of a bookmark is
  // counted on from "a" by the number of field objects, so that a second bookmark gets another
  // letter.
  const std::function<void()> kinds[] = {
      [&] { text.Par(u"ab"); },
      [&] { text.Par(); },
      [&] { text.Par(u"Titre", heading); },
      [&] { text.Par(u"point", listed); },
      [&] {
        // No paragraph follows the row, so two of this kind drawn one after the other stand as
        // adjoining rows.
        text.Row({u"a", u"b"});
      },
      [&] { text.SectionBreak(); },
      [&] { text.SectionBreak(sbNextPage, u"saut"); },
      [&] { text.Text(u"a").Special(scPageBreak).Par(u"b"); },
      [&] { text.Text(u"n").Note(u"Note").Par(); },
      [&] { text.Field(fkField, ftHyperlink, u"HYPERLINK \"a.fr\"", u"a.fr").Par(); },
      [&] { text.Field(fkBookmark, 0, std::u16string(1, u'a' + doc.FieldObjects.Count()), u"cd").Par(); },
  };
  std::mt19937 random(seed);
  for (int i = 0; i < 4; i++) kinds[random() % std::size(kinds)]();
  // The text ends in a plain paragraph whatever was drawn before it, such as a table row or a
  // section break.
  text.Par(u"z");
}

// Ends of paragraphs are where things go wrong.
TFragment DrawRange(TTurn& t) {
  TDocEditing& doc = t.Doc;
  const auto inPar = [&](int par) {
    const int32_t length = doc.GetParLength(par);
    // The length counts the paragraph mark. For "ab" it is 3, and the choice is 0, then 2 in front
    // of the mark, 3 behind it, and two numbers from 0 to 2. So at least three draws in five fall
    // on an edge.
    const int32_t offsets[] = {0, length - 1, length, t.Below(length), t.Below(length)};
    return TDocPos{par, offsets[t.Below(5)]};
  };
  const int par = t.Below(doc.Pars.Count());
  const int reach[] = {0, 1, 3, doc.Pars.Count()};
  // The end lies up to 0, 1, 3 or as many paragraphs further on as there are, but stays within the
  // area of the first. Braces fix the order of the two draws, which the arguments of a function
  // call would not; the same seed has to give the same range.
  TFragment range{inPar(par), inPar(std::min(par + t.Below(1 + reach[t.Below(4)]), doc.GetAreaEnd(par)))};
  if (range.End < range.Start) std::swap(range.Start, range.End);
  // The start may have been drawn behind the mark, where the paragraph has nothing left. In "ab" a
  // start and an end of 3 become 2 to 3, which takes in the mark.
  range.Start.Offset = std::min(range.Start.Offset, doc.GetParLength(par) - 1);
  return range;
}

// The user gives up at some point. What was done by then is taken back, as it is for a command.
int asksUntilStop = 0;
uint64_t StoppingClock() {
  // Throws at the ask whose number was set and counts on below zero afterwards, so it does not
  // throw again while the work is taken back. From 0 the first ask gives -1, and nothing is
  // thrown.
  if (--asksUntilStop == 0) throw EStopped();
  return 0;
}

bool IsStopped(TTurn& t, const TAction& action, int asks) {  // 0: nobody stops it
  TDocFiles& doc = t.Doc;
  const auto lastStep = [&] { return doc.CanUndo() ? doc.UndoSteps[static_cast<size_t>(doc.UndoIndex)]->Id : 0; };
  // Relies on ids that grow from step to step: whatever lies above this one was done by the
  // action. An action may make several steps, as "move chapter" does, and is undone down to this
  // id, which is 0 when there is nothing to undo.
  const int32_t before = lastStep();
  // Stands outside the try block, so it is still in force while a handler undoes the work, and
  // ends on the way out, whichever way that is.
  const TValueScope clock(ProgressClock, StoppingClock);
  asksUntilStop = asks;
  try {
    action.Run(t);
    return false;
  } catch (const EStopped&) {
    while (lastStep() > before) doc.Undo();
    return true;
  } catch (const EAbort&) {  // nothing comes of it, as when a note's number is copied into a note
    return false;
  }
}

std::string Describe(const TFragment& range) {
  const auto place = [](const TDocPos& pos) { return std::to_string(pos.Par) + "," + std::to_string(pos.Offset); };
  return place(range.Start) + "-" + place(range.End);
}

// The pages as the edits have left them, and as they are when all is made anew.
std::pair<std::string, std::string> LayOutAnew(TDocEditing& doc) {
  const auto dump = [&] {
    doc.PaginateAll();
    std::istringstream lines(doc.DumpPages());
    std::string text;
    bool inHeader = false;  // its lines stand on one of its pages, any
    for (std::string line; std::getline(lines, line);) {
      // Lines with four spaces or more belong to the last line with fewer. Behind a line that
      // begins with "  header" they are left out along with it, until another line with fewer
      // spaces ends that state.
      if (!line.starts_with("    ")) inHeader = line.starts_with("  header");
      if (!inHeader) text += line + "\n";
    }
    return text;
  };
  // Taken first, as FreeLayout throws away just what is to be tested. The caller goes on with the
  // new layout.
  std::string kept = dump();
  if (doc.StateFlags[sfDraftWidthChanged]) {  // the window does the same as soon as the user pauses
    doc.FreePages();
    doc.StateFlags.reset(sfDraftWidthChanged);
    kept = dump();
  }
  doc.FreeLayout();
  return {kept, dump()};
}

// Where the cells of all rows begin and end. Widths are shares of the page, and rounded.
using TEdges = std::vector<int32_t>;
TEdges ListEdges(TDocEditing& doc) {
  const TExpandedHeadings text(doc);
  doc.PaginateAll();
  TEdges edges;
  for (int par = 0; par <= doc.GetStoryEnd(stMainText); par++) {
    // A row has one row end, so it is listed once. Three cells give four edges: the left one of
    // the row and the right ones of its cells.
    const TTableRow* row = doc.IsRowEnd(par) ? doc.GetTableRow(par) : nullptr;
    if (!row) continue;
    edges.push_back(row->LeftEdge);
    for (const TTableCell& cell : row->Cells) edges.push_back(cell.RightEdge);
  }
  return edges;
}
bool AreAlike(const TEdges& a, const TEdges& b) {
  // Lists of different lengths are unlike, whatever they hold. Otherwise two edges may lie up to
  // 24 apart, while 25 is too much.
  return std::ranges::equal(a, b, [](int32_t left, int32_t right) { return std::abs(left - right) < 25; });
}

// The edges are held apart from the text, as they are compared with a tolerance and the text
// letter by letter.
struct TState {
  std::string Text;
  TEdges Edges;
};

// Moment gives just the order within the story. Seed feeds a generator of the step's own, so what
// a step draws does not depend on how many numbers others took before it. Explain needs this when
// it leaves steps out.
struct TStep {
  uint32_t Moment, Seed;
  const TAction* Action;
};

// A dozen steps or so in a text that has everything, or a few in a small one: they take a tenth of the time, and find
// as much.
enum TLength { Long, Short };

// Each action enters a story at moments of its own, so that a new one in the list leaves the others where they are.
std::vector<TStep> TellStory(unsigned seed, TLength length) {
  const unsigned rarity = length == Long ? 10 : 28;
  std::vector<TStep> story;
  for (const TAction& action : Actions) {
    // Name and seed together give the generator, so a new row in the table does not shift the
    // numbers of the others. The values of std::hash are up to the standard library, so with
    // another library the same seed may tell another story.
    std::mt19937 random(static_cast<uint32_t>(std::hash<std::string>()(action.Name + std::to_string(seed))));
    // An action gets a step for each draw in a row that is a multiple of rarity: on average 1/9 of
    // a step in a long story and 1/27 in a short one, and now and then two or more.
    while (random() % rarity == 0) {
      const uint32_t moment = random();
      story.push_back({moment, static_cast<uint32_t>(random()), &action});
    }
  }
  std::sort(story.begin(), story.end(), [](auto& a, auto& b) { return a.Moment < b.Moment; });
  return story;
}

// What went wrong; empty when all is well. "Told" gets the steps that were done until then.
std::string FindFaultIn(const std::vector<TStep>& story, unsigned seed, TLength length, std::string& told) {
  told.clear();
  TTestDoc doc;
  // These stories compare the pages with a fresh layout after a step. Their pictures are left
  // empty, and would be lost in saving, so the check with FindLoss at the end is left out for
  // them.
  const bool comparesPages = length == Long && seed % 3 == 0;
  if (length == Long)
    FillDocument(doc, !comparesPages);
  else
    FillBriefly(doc, seed);
  LoadPainterCells(doc);  // none
  // Declared behind doc, so it is destroyed first, as it is made for that document.
  std::optional<TPictureWindow> window;
  if (length == Long && seed % 4 == 0) window.emplace(doc, 400, 300);
  if (seed % 7 == 0) doc.ViewMode = vmDraftPartial;
  const bool comparesWidths = length == Short && !doc.IsDraft();
  const auto describe = [&] { return TState{DumpState(doc), comparesWidths ? ListEdges(doc) : TEdges()}; };
  // Key 0 is the untouched document, the same number that stands for having no step to undo.
  std::map<int32_t, TState> states{{0, describe()}};  // by the last step of each action
  std::string fault = FindFault(doc);
  // Faults of the document come first, then its text, then the widths; the first that is found
  // stays in fault. True means that none was found.
  const auto compare = [&](const char* what, const TState& wanted) {
    const TState found = describe();
    fault = FindFault(doc);
    if (fault.empty() && wanted.Text != found.Text) fault = what + ":\n"s + FirstDifference(wanted.Text, found.Text);
    if (fault.empty() && !AreAlike(wanted.Edges, found.Edges)) fault = what + ": tables have other widths"s;
    return fault.empty();
  };
  for (const TStep& step : story) {
    if (!fault.empty()) return fault;
    std::mt19937 random(step.Seed);
    TTurn t{doc, doc.Do, random, {}};
    const TFragment range = t.Range = DrawRange(t);
    const bool selects = t.Coin();
    // A range that starts in a header or footer opens it for editing; elsewhere this is null. It
    // is set before the caret goes there.
    doc.EditedField = doc.FindMarkOfKind(range.Start, fkHeaderFooter);
    doc.SetCaretAt(range.Start.Par, range.Start.Offset, INT32_MAX, cfClearSelection);
    if (selects) doc.Select(range);
    // Noted before the action runs, so that a step that fails is in the report as well.
    told += "\n  "s + step.Action->Name + (selects ? " selected " : " ") + Describe(range);
    // The second range is drawn even when it is not used. About one selection in four gets it,
    // provided that both lie in the main text.
    if (const TFragment more = DrawRange(t);
        selects && t.Below(4) == 0 && t.InText() && doc.GetStory(more.End.Par) == stMainText) {
      doc.RememberSelection();
      doc.Select(more, slAdd);
      told += " with " + Describe(more);
    }
    // The window shows the state before the action, so that the comparison below sees what the
    // action itself has painted.
    if (window) doc.Repaint();
    doc.StateFlags.reset(sfActionChanged);
    const bool stops = seed % 5 == 0;
    const TState whole = stops ? describe() : TState();
    // The clock stops the action at ask 2 to 31, while 0 lets it run through. An action that asks
    // less often ends normally and goes through the checks below.
    if (IsStopped(t, *step.Action, stops ? 2 + t.Below(30) : 0)) {
      told += " stopped";
      if (!compare("what was stopped left something behind", whole)) return fault;
      continue;
    }
    fault = FindFault(doc);
    if (!fault.empty()) return fault;
    if (window && !doc.IsDraft()) {
      TBitmap shown;
      // The picture is kept as the action left it; Repaint then draws the same state in full.
      // Where the two differ, the action changed something without having it painted.
      shown.Assign(&window->Picture);
      doc.Repaint();
      if (CountDifferences(shown, window->Picture) > 0) return "something was not painted";
    }
    if (comparesPages && !doc.EditedField) {
      const auto [kept, fresh] = LayOutAnew(doc);
      if (kept != fresh) return "pages that are laid out anew differ:\n" + FirstDifference(kept, fresh);
    }
    // Without a change there is no new step, and the state would be filed under the step of an
    // earlier action.
    if (!doc.StateFlags[sfActionChanged]) continue;
    states[doc.UndoSteps[static_cast<size_t>(doc.UndoIndex)]->Id] = describe();
    while (doc.CanUndo() && t.Below(4) == 0) {  // and mostly something else is done in its place
      doc.Undo();
      told += ", undo";
      // An id that was not filed, such as that of a step in the middle of an action, is compared
      // with the document as it is, so that just FindFault can object.
      const auto state = states.find(doc.CanUndo() ? doc.UndoSteps[static_cast<size_t>(doc.UndoIndex)]->Id : 0);
      // It is not known between a deletion and the correction that followed it.
      if (!compare("undone, it differs", state != states.end() ? state->second : describe())) return fault;
    }
  }
  // Steps that were undone last are dropped, or RedoAll would run past the state that is described
  // next.
  doc.ClearRedo();
  const TState last = describe();
  doc.UndoAll();
  if (!compare("with all undone, it differs", states[0])) return fault;
  doc.RedoAll();
  doc.ClearUndo();
  if (!compare("with all done again, it differs", last)) return fault;
  doc.PaginateAll();
  if (!comparesPages) fault = FindLoss(doc);
  return fault.empty() ? "" : "saved and opened again, it differs:\n" + fault;
}

// The fault, and the steps that it takes.
std::string Explain(std::vector<TStep> story, unsigned seed, TLength length) {
  std::string told;
  // Goes from the last step to the first, so that an erased step leaves the indexes still to come
  // as they are. A step is dropped for good when the rest still fails, be it with another fault.
  for (size_t i = story.size(); i-- > 0;) {
    std::vector<TStep> shorter = story;
    shorter.erase(shorter.begin() + static_cast<ptrdiff_t>(i));
    if (!FindFaultIn(shorter, seed, length, told).empty()) story = std::move(shorter);
  }
  // By now told belongs to the last attempt, which may have been a story without a fault, so what
  // is left is run once more.
  const std::string fault = FindFaultIn(story, seed, length, told);
  return "seed " + std::to_string(seed) + ": " + fault + "\nafter" + told;
}

void TellStories(int count, TLength length) {
  ForEachSeed(0, static_cast<unsigned>(count), [length](unsigned seed) {
    const std::vector<TStep> story = TellStory(seed, length);
    std::string told;
    // Shortening is left to the stories that fail, as it runs a story again for each of its steps
    // and once more at the end.
    if (!FindFaultIn(story, seed, length, told).empty()) ADD_FAILURE() << Explain(story, seed, length);
  });
}

}  // namespace

// Besides undo and redo, a third of the seeds compare pages with a fresh layout, and the others
// are saved and opened again. A quarter also have a window and watch the painting.
TEST(History, RandomActionsGoBackAndForth) { TellStories(400, Long); }
// These also compare the edges of table cells after undo and redo, except in the draft view. None
// of them compares pages, so a story that gets to its end is also saved and opened again.
TEST(History, AFewActionsInASmallTextDoSo) { TellStories(1000, Short); }
