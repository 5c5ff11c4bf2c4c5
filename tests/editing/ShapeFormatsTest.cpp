// Pictures leave the text and return to it, move, and cover each other.
#include "document/view/SelectedSections.h"
#include "editing/formatting/ShapeFormats.h"

#include <gtest/gtest.h>

#include "document/model/FieldTypes.h"
#include "editing/Actions.h"
#include "editing/DocEditing.h"
#include "tests/helpers/DocBuilder.h"
#include "tests/helpers/PictureWindow.h"

namespace {

// Doc is declared above Builder because members are made in that order and Builder is handed Doc.
// Each test gets a fixture of its own, so no document or undo history is shared.
struct ShapeFormats : testing::Test {
  ShapeFormats() { Doc.StateFlags.set(sfOffscreen); }
  // SetWrapKind changes a copy of the properties while the shape still has its old layout, and
  // FormatShapes brings the copy in as an action that Undo can take back. The layout at the end
  // makes shape->Rect current for the checks that follow.
  void Wrap(TShape* shape, TWrapKind kind) {
    TShapeProps props = shape->Props;
    SetWrapKind(*shape, props, kind);
    Doc.Do.FormatShapes({{shape, props}});
    Doc.PaginateAll();
  }
  TDocEditing Doc;
  TDocBuilder Builder{Doc};
};

}  // namespace

TEST_F(ShapeFormats, APictureFloatsWhereItStoodAndComesBackAsACharacter) {
  TShape* shape = Builder.Par(u"avant").Text(u"ab").Shape(1440, 1440);
  Builder.Par(u"cd");
  TDocBuilder header(Doc, stHeadersFooters);
  header.FloatingShape(100, 100, wkSquare, {0, 0, 100, 100})->Props.ZOrder = 7;
  header.Par();
  Doc.PaginateAll();
  // Offset 2 of paragraph 1 is behind "ab": the left edge of the picture while it is still a
  // character. It has to be measured before Wrap.
  const int32_t left = GetCaretPageSetup(Doc).Left + Doc.Pars[1]->Lines[0]->GetTwipsX(2);

  Wrap(shape, wkSquare);
  EXPECT_EQ(DumpPar(*Doc.Pars[1]), "ab{shape anchor}{/shape anchor}cd¶");
  EXPECT_EQ(shape->Rect.left, left);
  EXPECT_EQ(shape->Props.ZOrder, 0);
  EXPECT_TRUE(Doc.SelectedShapes.Contains(shape) && !Doc.HasSelection());

  const RECT place = shape->Rect;
  TShapeProps props = shape->Props;
  // The origin changes, so the offset must be converted with it, or the picture would jump by the
  // distance between the two origins.
  SetPlacedBy(*shape, props, spPosRelV, 1);
  Doc.Do.FormatShapes({{shape, props}});
  Doc.PaginateAll();
  EXPECT_EQ(shape->Rect, place);
  Doc.Do.MoveShapeAnchors({shape}, {0, 1});
  Doc.PaginateAll();
  EXPECT_EQ(shape->Rect, place);

  // The character comes back where the anchor is by now, between "a" and "vant", and not where the
  // picture was seen.
  Wrap(shape, wkInline);
  EXPECT_EQ(DumpPar(*Doc.Pars[0]), "a{shape}vant¶");
  EXPECT_EQ(Doc.Selection, TCompoundFragment(MakeCharFragment(0, 1)));
  Doc.UndoAll();
  EXPECT_EQ(DumpPar(*Doc.Pars[1]), "ab{shape}cd¶");

  // The dump shows no change of format between picture and "avant", so the returning character
  // takes on the bold of its new surroundings.
  Doc.Do.FormatFont(TCompoundFragment(Doc.GetParRange(0)), {{cpBold, 1}});
  Wrap(shape, wkSquare);
  Doc.Do.MoveShapeAnchors({shape}, {0, 0});
  Wrap(shape, wkInline);
  EXPECT_EQ(DumpPar(*Doc.Pars[0]), "{Bold 1}{shape}avant¶");
}

TEST_F(ShapeFormats, APictureAboveItsTextStaysWhereItIsWhateverItIsPlacedBy) {
  TShape* shape = Builder.Par(u"un").FloatingShape(1440, 1440, wkTopBottom, {0, 0, 1440, 1440});
  Builder.Par(u"deux");
  Doc.PaginateAll();
  const RECT place = shape->Rect;
  // The text "deux" gives way downwards to the picture at its start. The converted offset must not
  // take in the 1440 twips by which that line has moved.
  for (const int32_t origin : {byMargins, byText}) {
    TShapeProps props = shape->Props;
    SetPlacedBy(*shape, props, spPosRelV, origin);
    Doc.Do.FormatShapes({{shape, props}});
    Doc.PaginateAll();
    EXPECT_EQ(shape->Rect, place);
  }
}

TEST_F(ShapeFormats, APictureStaysWithItsTextWhenTheParagraphBeforeIsReplaced) {
  Builder.Par(u"un");
  Builder.FloatingShape(1440, 1440, wkNone, {0, 0, 1440, 1440});
  Builder.Par(u"deux");
  Doc.PaginateAll();
  TTextBlock block;
  block.Tail.AddText(u"neuf");
  block.EndPar();
  // The range ends at {1, 0}, just where the anchor stands. The anchor belongs to the text behind
  // that edge, so it is neither deleted nor drawn into "neuf".
  Doc.ReplaceWithBlock({{0, 0}, {1, 0}}, block);
  EXPECT_EQ(DumpPar(*Doc.Pars[0]), "neuf¶");
  EXPECT_EQ(DumpPar(*Doc.Pars[1]), "{shape anchor}{/shape anchor}deux¶");
}

TEST_F(ShapeFormats, OneBesideTheLastBlankLineStaysInTheTextWhenThatGoes) {
  Builder.Par(u"un").Note(u"note").Par();
  Builder.FloatingShape(900, 900, wkNone, {0, 0, 900, 900});
  Builder.Par();
  // Paragraph 2 has nothing but the anchor and its mark; the anchor must move to the end of
  // paragraph 1, behind the note's reference.
  Doc.DeleteText(Doc.GetParRange(2), dfTrailingPars);
  EXPECT_TRUE(DumpPar(*Doc.Pars[1]).ends_with("{shape anchor}{/shape anchor}¶"));
}

TEST_F(ShapeFormats, APictureThatMadeItsLineHighLeavesTheLineAboveAlone) {
  std::vector<TShape*> pictures;
  // Fifteen heights, one twip apart, give every remainder of a pixel at 96 dpi (15 twips). A
  // picture rounded even slightly too high would reach into the line above and push "avant" aside.
  // The page break keeps the pairs apart.
  for (int height = 1880; height < 1895; height++) {
    pictures.push_back(Builder.Par(u"avant", {{ppPageBreakBefore, 1}}).Shape(2835, height));
    Builder.Par();
  }
  Doc.PaginateAll();
  for (TShape* shape : pictures) {
    Wrap(shape, wkSquare);
    EXPECT_EQ(shape->Props.RelRect.top, 0) << shape->Props.NaturalHeight;
    EXPECT_EQ(Doc.Pars[shape->AnchorPar->GetIndex() - 1]->Lines[0]->GetTwipsX(0), 0);
  }
}

TEST_F(ShapeFormats, OneThatHadNoRoomBesideAnotherStaysBelowIt) {
  const TShape* first = Builder.FloatingShape(4000, 1440, wkSquare, {0, 0, 4000, 1440});
  TShape* second = Builder.Shape(7000, 1440);
  Builder.Par(u"Le texte monte");
  Doc.PaginateAll();
  // Side by side the two would need 4000 + 7000 = 11000 twips, more than the line has. The second
  // therefore has to begin at the first one's bottom, while the text that shared its line rises
  // beside the first.
  Wrap(second, wkSquare);
  EXPECT_EQ(second->Rect.top, first->Rect.bottom);
  EXPECT_LT(Doc.Pars[0]->Lines[0]->Top, 1440);
}

TEST_F(ShapeFormats, ThoseThatLeaveTheTextTogetherDoNotCoverEachOther) {
  TShape *first = Builder.Shape(4000, 1440), *second = Builder.Par().Shape(7000, 1440);
  Builder.Par().Par(u"Un texte");
  Doc.PaginateAll();
  std::vector<TShapeChange> changes;
  for (TShape* shape : {first, second}) {
    changes.push_back({shape, shape->Props});
    // Both changes are worked out while the two are still characters and are applied in one
    // action, so neither can rely on the other's final place.
    SetWrapKind(*shape, changes.back().Props, wkSquare);
  }
  Doc.Do.FormatShapes(changes);
  Doc.PaginateAll();
  EXPECT_EQ(second->Rect.top, first->Rect.bottom);
}

TEST_F(ShapeFormats, ItsLinkAndItsBookmarksStayWithAPicture) {
  TField* bookmark = Builder.Text(u"ab").Begin(fkBookmark, 0, u"signet");
  TField* link = Builder.Begin(fkField, ftHyperlink, u"HYPERLINK \"a.fr\"");
  TShape* shape = Builder.Shape(1440, 1440);
  Builder.End(link).End(bookmark).Par(u"cd").Par(u"ef");
  Doc.PaginateAll();
  const std::string before = DumpPar(*Doc.Pars[0]);
  // The link leaves the text and lives on as the code of the anchor field, while the bookmark
  // stays around the anchor and moves with it. Going inline makes a link from that code again, so
  // the test compares codes and not pointers.
  Wrap(shape, wkSquare);
  EXPECT_EQ(DumpPar(*Doc.Pars[0]), "ab{bookmark}{shape anchor}{/shape anchor}{/bookmark}cd¶");
  EXPECT_EQ(shape->AnchorField->Code, link->Code);
  Doc.Do.MoveShapeAnchors({shape}, {1, 1});
  EXPECT_EQ(DumpPar(*Doc.Pars[1]), "e{bookmark}{shape anchor}{/shape anchor}{/bookmark}f¶");
  Wrap(shape, wkInline);
  EXPECT_EQ(DumpPar(*Doc.Pars[1]), "e{bookmark}{field}{shape}{/field}{/bookmark}f¶");
  const TField* again = Doc.FindFieldOfType({1, 1}, ftHyperlink);
  ASSERT_TRUE(again);
  EXPECT_EQ(again->Code, link->Code);
  Doc.UndoAll();
  EXPECT_EQ(DumpPar(*Doc.Pars[0]), before);
}

TEST_F(ShapeFormats, OneDroppedOnTheEdgeOfAHighLineStandsBelowItWhenThatHasNoRoomToGiveWay) {
  Builder.Par(u"avant").Shape(9000, 7000);
  Builder.Par();
  TShape* shape = Builder.FloatingShape(3800, 2200, wkSquare, {0, 2000, 3800, 4200});
  Builder.Par(u"un").Pars(5, u"deux");
  Doc.PaginateAll();
  const RECT before = shape->Rect;
  const int32_t end = GetCaretPageSetup(Doc).Top + Doc.Pars[0]->Lines[0]->Height + Doc.Pars[1]->Lines[0]->Height;
  const TDocPos anchor{1, 0};
  // The drop begins 75 twips above the bottom of the high line, whose picture of 9000 cannot give
  // way to it. It has to slide down by those 75 and keep its height of 2200.
  Doc.Do.PlaceShapes({{shape, {6000, end - 75, 9800, end + 2125}}}, &anchor);
  for (const bool again : {false, true}) {  // also as the saved file is laid out
    if (again) Doc.ResetLayout();
    Doc.PaginateAll();
    EXPECT_EQ(shape->Rect, (RECT{6000, end, 9800, end + 2200}));
  }
  Doc.Undo();
  Doc.PaginateAll();
  EXPECT_EQ(shape->Rect, before);
}

TEST_F(ShapeFormats, OneDroppedInFrontOfANoteStaysOutOfItsReference) {
  TShape* shape = Builder.FloatingShape(900, 900, wkSquare, {0, 0, 900, 900});
  Builder.Par(u"texte").Note(u"Note").Par();
  Doc.Do.MoveShapeAnchors({shape}, {1, 0});
  EXPECT_TRUE(DumpPar(*Doc.Pars[1]).starts_with("{shape anchor}{/shape anchor}{noteref}"));
}

// The line that has no room beside it any more ends in the second column, until the picture goes there with it.
TEST_F(ShapeFormats, OneDroppedBesideColumnsStaysThere) {
  TShape* shape = Builder.FloatingShape(1100, 1100, wkSquare, {0, 0, 1100, 1100});
  Builder.Par(u"un").SectionBreak(sbContinuous).Text(u"Un texte qui tient sur une ligne de sa colonne.");
  Builder.SectionBreak(sbContinuous).Par(u"fin");
  Doc.UpdateSectionRanges();
  Doc.GetSection(2)->Format.ColumnCount = 2;
  TPictureWindow window(Doc, 900, 900);
  const TDocPos anchor{2, 40};
  Doc.Do.PlaceShapes({{shape, {900, 1000, 2000, 2100}}}, &anchor);
  TBitmap shown;
  // Keeps what the drop has painted before everything is painted anew; no difference means that
  // the partial painting left nothing old behind.
  shown.Assign(&window.Picture);
  Doc.Repaint();
  EXPECT_EQ(CountDifferences(shown, window.Picture), 0);
  Doc.ResetLayout();
  Doc.PaginateAll();
  EXPECT_EQ(shape->Rect, (RECT{900, 1000, 2000, 2100}));
}

TEST_F(ShapeFormats, InADraftOneIsMovedToEitherSideOrTheMiddle) {
  Doc.ViewMode = vmDraftPartial;
  TShape* shape = Builder.FloatingShape(1000, 1000, wkSquare, {0, 0, 1000, 1000});
  Builder.Par(u"texte");
  Doc.PaginateAll();
  const int32_t room = Doc.Pages[0]->Width() - 1000;
  const TDocPos anchor{0, 0};
  for (const int32_t third : {1, 2, 0}) {
    // The free width is shared out as room / 2 for 1, room for 2 and 0 for 0: middle, right and
    // left, expected as DraftAlign 2, 3 and 1.
    const int32_t left = room * third / 2;
    Doc.Do.PlaceShapes({{shape, {left, 0, left + 1000, 1000}}}, &anchor);
    Doc.PaginateAll();
    EXPECT_EQ(shape->DraftAlign, third + 1);
  }
}

TEST_F(ShapeFormats, OneSizedInADraftKeepsItsPlaceOnThePage) {
  // Only the size may be taken from the rectangle shown in the draft. From 500 the picture grows
  // right to 2500; from 8000 it would end at 10000, so its right edge stays at 9000 and the left
  // one goes to 7000.
  for (const auto& [before, after] : {std::pair<RECT, RECT>{{500, 700, 1500, 1700}, {500, 700, 2500, 2200}},
                                      {{8000, 700, 9000, 1700}, {7000, 700, 9000, 2200}}}) {
    TShape* shape = Builder.FloatingShape(1000, 1000, wkSquare, before);
    Builder.Par(u"texte");
    Doc.ViewMode = vmDraftPartial;
    Doc.ResetLayout();
    Doc.PaginateAll();
    const RECT shown = shape->Rect;
    Doc.Do.PlaceShapes({{shape, {shown.left, shown.top, shown.left + 2000, shown.top + 1500}}}, nullptr);
    EXPECT_EQ(shape->Props.RelRect, after);
    EXPECT_EQ(shape->Props.GetProp(spPosH), saAbsolute);
  }
}

TEST_F(ShapeFormats, ADraftHasLongPagesWhenTheLastOneIsGone) {
  Doc.ViewMode = vmDraftPartial;
  Builder.Par(u"texte");
  TDocBuilder header(Doc, stHeadersFooters);
  TField* area = Doc.Sections[0]->HeaderFooters[hsHeader] = header.Begin(fkHeaderFooter);
  Doc.SelectedShapes.Add(header.FloatingShape(100, 100, wkSquare, {0, 0, 100, 100}));
  header.Special(scParEnd).End(area).Close({});
  Doc.PaginateAll();
  const int32_t before = Doc.Pages[0]->Height();
  // dfShapes aims the deletion at the selected picture. It is the only one, and though it is in
  // the header, its going must lengthen the draft page.
  Doc.Do.DeleteText(Doc.Selection, dfShapes);
  Doc.PaginateAll();
  EXPECT_GT(Doc.Pages[0]->Height(), before);
  Doc.Undo();
  Doc.PaginateAll();
  EXPECT_EQ(Doc.Pages[0]->Height(), before);
}

TEST_F(ShapeFormats, AnchorsThatMoveTogetherKeepTheirOrderAndStandInWhatIsThere) {
  TList<TShape*> shapes;
  for (int i = 0; i < 2; i++) {
    shapes.Add(Builder.FloatingShape(500, 500, wkNone, {0, 0, 500, 500}));
    Builder.Par(u"x");
  }
  Builder.Pars(3, u"y");
  Doc.PaginateAll();
  Doc.Selection = TFragment{{2, 0}, {4, 1}};
  Doc.SelectionChanged();
  Doc.Do.InsertBookmark(u"signet");
  Doc.UpdateFieldIndex();
  // Both anchors go to one spot inside the bookmark over paragraphs 2 to 4. They must not cut it,
  // so the index lists the bookmark first and then the anchors in their old order. One Undo takes
  // both back.
  Doc.Do.MoveShapeAnchors(shapes, {3, 0});
  EXPECT_EQ(DumpPar(*Doc.Pars[3]), "{shape anchor}{/shape anchor}{shape anchor}{/shape anchor}y¶");
  EXPECT_TRUE(Doc.FindMarkOfKind({4, 0}, fkBookmark));
  Doc.UpdateFieldIndex();
  EXPECT_EQ(Doc.Fields, TList<TField*>({Doc.Bookmarks[0], shapes[0]->AnchorField, shapes[1]->AnchorField}));
  Doc.Undo();
  EXPECT_EQ(DumpPar(*Doc.Pars[1]), "{shape anchor}{/shape anchor}x¶");
  EXPECT_EQ(DumpPar(*Doc.Pars[3]), "y¶");
}

TEST_F(ShapeFormats, InANoteItStaysInTheText) {
  Builder.Note(u"note").Par();
  TDocBuilder note(Doc, stFootnotes);
  TShape* shape = note.Shape(500, 500);
  note.Par();
  Doc.PaginateAll();
  Wrap(shape, wkSquare);
  EXPECT_TRUE(shape->IsInline());
}

TEST_F(ShapeFormats, Restacking) {
  TList<TShape*> shapes;
  for (int i = 0; i < 4; i++) {
    shapes.Add(Builder.FloatingShape(500, 500, wkNone, {0, 0, 500, 500}));
    shapes[i]->Props.ZOrder = i;
  }
  shapes[1]->Props.SetProp(spBehindDocument, 1);
  Builder.Par(u"texte");
  Doc.PaginateAll();
  // Digit i is the order of shape i, 0 being the bottom. In the first case shape 0 passes shape 1,
  // which is behind the text, and shape 2; the stack becomes 1, 2, 0, 3, hence "2013". Shapes
  // chosen together keep their order among themselves.
  const std::tuple<TList<TShape*>, TRestack, const char*> cases[] = {
      {{shapes[0]}, rsForward, "2013"},  // past the next one on its side of the text
      {{shapes[2], shapes[3]}, rsBackward, "2301"},
      {{shapes[0], shapes[2]}, rsToFront, "2031"},
      {{shapes[3]}, rsToBack, "1230"},
  };
  for (const auto& [chosen, how, expected] : cases) {
    Doc.Do.RestackShapes(chosen, how);
    std::string orders;
    for (const TShape* shape : shapes) orders += std::to_string(shape->Props.ZOrder);
    EXPECT_EQ(orders, expected);
    Doc.Undo();
  }
}
