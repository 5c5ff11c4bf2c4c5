// The history beyond one undo: what counts as modified, failed and nested actions, and what is forgotten.
#include <gtest/gtest.h>

#include <stdexcept>

#include "document/model/FieldTypes.h"
#include "editing/ActionKinds.h"
#include "editing/EditingTime.h"
#include "editing/places/RecentPlaces.h"
#include "editing/text/Languages.h"
#include "foundation/core/Mistakes.h"
#include "foundation/core/ValueScope.h"
#include "foundation/settings/DocInfo.h"
#include "tests/editing/TestDoc.h"
#include "tests/helpers/PictureWindow.h"

// A matching step count is not enough to call the document unmodified. The content has to be what
// was saved, so a branch typed over the saved step must leave it modified for good.
TEST(History, KnowsWhereItWasSaved) {
  TTestDoc doc;
  TDocBuilder(doc).Par();
  doc.Do.TypeText(u"un");
  doc.SavedStep = doc.UndoIndex;
  doc.Undo();
  EXPECT_TRUE(doc.Modified);
  doc.Redo();
  EXPECT_FALSE(doc.Modified);
  doc.Redo();  // there is none
  EXPECT_EQ(doc.Caret, (TDocPos{0, 2}));
  doc.Undo();
  // Typing drops the redo step for "un", the saved one. The undo and redo below then end as many
  // steps in as the save did, but on "deux" instead.
  doc.Do.TypeText(u"deux");
  doc.Undo();
  doc.Redo();
  EXPECT_TRUE(doc.Modified);
}

TEST(History, AFailedActionIsTakenBackAndANestedOneJoinsTheOuter) {
  TTestDoc doc;
  TDocBuilder(doc).Field(fkBookmark, 0, u"ici", u"un").Par(u" deux");
  const std::string before = DumpState(doc);
  const auto failing = [&] {
    // Mixes changes to the text with objects that are not in it yet. The rollback has to deal with
    // both, as the dumped state must match again.
    doc.Do.Run(daFormatFont, [&] {
      doc.DetachMarksBeforeDelete(MakeParFragment(0, 1, 4));
      doc.FormatFont(doc.GetParRange(0), {{cpBold, 1}});
      doc.NewField(fkNoteRef);  // these were to come into the text
      doc.TableRows.Add(std::make_unique<TTableRow>());
      throw std::runtime_error("failed");
    });
  };
  EXPECT_THROW(failing(), std::runtime_error);
  EXPECT_EQ(DumpState(doc), before);
  EXPECT_EQ(FindFault(doc), "");
  EXPECT_FALSE(doc.CanUndo() || doc.IsRecording() || doc.StateFlags[sfInEditAction]);

  doc.Do.Run(daPaste, [&] {
    doc.TypeText(u"a");
    doc.Do.TypeText(u"b\r");
    // The exception is caught inside the outer action, which goes on. The inner rollback may take
    // back its own changes but not the "a" and "b\r" before it, and must leave the outer action's
    // flags set.
    EXPECT_THROW(failing(), std::runtime_error);
    EXPECT_TRUE(doc.StateFlags[sfInEditAction] && doc.StateFlags[sfPaintLocked]);
    doc.TypeText(u"c");
  });
  EXPECT_EQ(Text(doc), u"ab|cun deux|");
  // One undo is enough, because the nested typing made no step of its own.
  doc.Undo();
  EXPECT_EQ(DumpState(doc), before);
}

// A mistake of the program, but not one for which users pay.
TEST(History, WhatChangesOutsideOfActionsCanBeUndone) {
  struct : TTestDoc {
    bool HasWindow() const override { return true; }
  } doc;
  TDocBuilder(doc).Field(fkBookmark, 0, u"ici", u"un").Par(u" deux").Par(u"trois");
  const std::string before = DumpState(doc);
  // Static, so that the lambda needs no capture and can convert to a plain function pointer.
  static int mistakes;
  const TValueScope notes(
      OnMistake, +[](const char*) { mistakes++; });
  // Called on the document itself instead of through Do, so no action is open. It keeps "u" of the
  // first paragraph and "ois" of the second.
  doc.DeleteText(MakeFragment(0, 1, 1, 2));
  EXPECT_GT(mistakes, 0);
  doc.Do.TypeText(u"x");
  // Takes back the "x" alone. The stray deletion has a step of its own, which the next undo
  // reverts.
  doc.Undo();
  EXPECT_EQ(Text(doc), u"uois|");
  doc.Undo();
  EXPECT_EQ(DumpState(doc), before);
  doc.Redo();
  EXPECT_EQ(Text(doc), u"uois|");
}

TEST(History, AFailedActionLeavesPicturesToTheirParagraphs) {
  TTestDoc doc;
  TDocBuilder builder(doc);
  builder.Shape(100, 100);
  builder.Par();
  ASSERT_EQ(FindFault(doc), "");
  const auto failing = [&] {
    doc.Do.Run(daFormatFont, [&] {
      // The exception destroys this copy before Run gets control back, so the picture must not
      // stay tied to it.
      TPar copy(doc);
      copy.Content = doc.Pars[0]->Content;
      copy.Normalize();  // takes the picture for its own
      throw std::runtime_error("failed");
    });
  };
  EXPECT_THROW(failing(), std::runtime_error);
  EXPECT_EQ(FindFault(doc), "");
}

TEST(History, ADocumentStaysMarkedWhenAnActionCannotBeTakenBack) {
  struct TOneWay : TSubOperation {
    using TSubOperation::TSubOperation;
    void Redo() override {}
    void Undo() override { throw std::runtime_error("stuck"); }
  };
  TTestDoc doc;
  TDocBuilder(doc).Par();
  // Taking back the commit throws as well. Both exceptions have the same type, so the test leaves
  // open which one comes out of Run.
  const auto work = [&] {
    doc.Commit(std::make_unique<TOneWay>(doc));
    throw std::runtime_error("failed");
  };
  EXPECT_THROW(doc.Do.Run(daPaste, work), std::runtime_error);
  EXPECT_EQ(TDocModel::UnsafeDoc, &doc);
}

TEST(History, FreesWhatNoStepCanBringBack) {
  TTestDoc doc;
  TDocBuilder builder(doc);
  // Handles are kept instead of pointers because they can still be looked up after the object is
  // freed.
  const uint32_t picture = builder.Shape(100, 100)->Handle();
  builder.Par();
  doc.Do.DeleteText(MakeCharFragment(0, 0));
  const uint32_t field = doc.Do.InsertField(ftPage)->Handle();
  doc.Undo();
  EXPECT_TRUE(TField::FromHandle(field));
  // Until here a redo could bring the field back. Typing discards that step and frees the field,
  // while the picture lives on, since undoing its deletion still needs it.
  doc.Do.TypeText(u"a");
  EXPECT_FALSE(TField::FromHandle(field));
  EXPECT_TRUE(TShape::FromHandle(picture));
  doc.ClearUndo();
  EXPECT_FALSE(TShape::FromHandle(picture));
}

TEST(History, WhatCameBackForAnUndoneStepStaysWithItsDeletion) {
  TTestDoc doc;
  TDocBuilder(doc).Field(fkBookmark, 0, u"sig", u"Titre").Par();
  const std::string before = DumpState(doc);
  doc.Do.DeleteText(MakeParFragment(0, 0, 5));
  doc.Do.TypeText(u"A");  // in the bookmark's place, which takes it in
  ASSERT_EQ(doc.FieldObjects.Count(), 1);
  doc.Undo();
  // Discards the undone "A" step, which had brought the bookmark back. The bookmark must survive
  // that, because the first deletion still has to restore it.
  doc.Do.TypeText(u"\r");
  doc.Undo();
  doc.Undo();
  EXPECT_EQ(DumpState(doc), before);
}

TEST(History, AStepTakesItsPartnerAlong) {
  TTestDoc source, target;
  TDocBuilder(source).Par(u"mot");
  TDocBuilder(target).Par();
  target.Do.TypeText(u"mot");
  source.Do.DeleteText(MakeParFragment(0, 0, 3));
  // Links the two steps both ways, as when text moves from one document to the other. Undo in the
  // target then also returns "mot" to the source, and redo in the source repeats both halves.
  source.UndoSteps[0]->Partner = target.UndoSteps[0].get();
  target.UndoSteps[0]->Partner = source.UndoSteps[0].get();
  target.Undo();
  EXPECT_EQ(Text(source) + Text(target), u"mot||");
  source.Redo();
  EXPECT_EQ(Text(source) + Text(target), u"|mot|");

  target.Do.TypeText(u"s");  // the text comes back alone, and stays when the other one goes and returns
  source.Undo();
  // The first undo removes "s", the second "mot". The partner in the source is already undone and
  // must not be undone again.
  for (int i = 0; i < 2; i++) target.Undo();
  EXPECT_EQ(Text(source) + Text(target), u"mot||");
  target.Redo();
  EXPECT_EQ(Text(source) + Text(target), u"mot|mot|");
}

TEST(RecentPlaces, TheLastFiveStayWithTheirText) {
  TTestDoc doc;
  TDocBuilder(doc).Pars(7, u"texte");
  const TPictureWindow window(doc, 200, 150);
  for (const int par : {6, 5, 4, 3, 2, 1}) {
    doc.SetCaretAt(par, 2);
    Type(doc, u"ab");
  }
  doc.SetCaretAt(0, 0);
  // The break moves the remembered places down a paragraph, so the one typed in paragraph 1 is now
  // at {2, 4}. The sixth visit below shows the round starting again after five places.
  Type(doc, u"\r");  // and the one in 5 is the oldest now
  std::vector<TDocPos> visited;
  for (int i = 0; i < 6; i++) {
    GoToRecentPlace(doc);
    visited.push_back(doc.Caret);
  }
  EXPECT_EQ(visited, (std::vector<TDocPos>{{2, 4}, {3, 4}, {4, 4}, {5, 4}, {1, 0}, {2, 4}}));
}

TEST(EditingTime, ALongPauseCountsOneSecond) {
  TTestDoc doc, later;
  // The gap of 30000 counts in full, the one of 30001 as 1000. With 1000 for the first tick that
  // makes 32000.
  for (const int64_t now : {5000, 35000, 65001}) TickEditingTime(doc, now);
  // The shared name is what lets the second document find the time stored by the first.
  doc.FileName = later.FileName = u"/lettre.rtf";
  StoreEditingTime(doc);
  RecallEditingTime(later);
  EXPECT_EQ(later.EditingTime, 32000);
  // The list outlives both documents, so it is emptied for the tests that follow.
  WritingDataList.clear();
}

TEST(Languages, TheDefaultOneIsTypedAndTheFirstOfEqualsDominates) {
  constexpr int32_t German = 1031, Italian = 1040;
  TTestDoc doc;
  TDocBuilder builder(doc);
  // Two paragraphs each make a tie, which Italian wins by coming first.
  for (const int32_t language : {Italian, German, Italian, German}) builder.Format({{cpLanguage, language}}).Par(u"x");
  EXPECT_EQ(GetDominantLanguage(doc), Italian);
  doc.Do.SetDefaultLanguage(German);
  // Setting the same language again must add no step.
  doc.Do.SetDefaultLanguage(German);
  EXPECT_EQ(doc.UndoSteps.size(), 1u);
  // The letter takes the default language and so tips the tie to German.
  doc.Do.TypeText(u"a");
  EXPECT_EQ(GetDominantLanguage(doc), German);
}
