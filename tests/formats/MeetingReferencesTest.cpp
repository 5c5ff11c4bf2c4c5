// Texts of several authors, with bookmarks of the same names, come together: references lead to the text that they
// meant.
#include <algorithm>
#include <array>

#include "document/model/FieldTypes.h"
#include "editing/Actions.h"
#include "editing/fields/FieldUpdate.h"
#include "editing/fields/NamesInFields.h"
#include "editing/places/Outline.h"
#include "formats/paste/Copy.h"
#include "foundation/core/DocFormats.h"
#include "foundation/files/Files.h"
#include "tests/formats/PasteOutlines.h"

namespace {

// WriteText ends three paragraphs in each chapter: the title, "Plan du ..." and the references.
// SelectChapter counts on it.
constexpr int Length = 3;  // paragraphs of a chapter

std::string Mark(const std::string& name, const std::string& text) {
  return R"({\*\bkmkstart )" + name + "}" + text + R"({\*\bkmkend )" + name + "}";
}

// Each chapter leads to all. In front of a reference stands what it means: "pont:".
std::string WriteText(const std::array<std::string, 2>& titles) {
  // Both texts use the names _Ref1, _Ref2, fig1 and fig2 whatever their titles, so they clash as
  // soon as chapters of both meet.
  std::string rtf = R"({\rtf1 )";
  for (const std::string number : {"1", "2"}) {
    const std::string& title = titles[number == "2"];
    rtf += Mark("_Ref" + number, "Le " + title) + R"(\par Plan du )" + title + Mark("fig" + number, " en couleurs") +
           R"(\par )";
    for (const std::string to : {"1", "2"}) {
      // Four kinds of reference to each chapter: page, link, text and index entry. The entry
      // writes FIG in capitals although the bookmark is fig1 or fig2, so it is found only if case
      // doesn't count. In RTF the doubled backslash stands for one.
      for (const std::string& code : {"PAGEREF _Ref" + to, R"(HYPERLINK \\l "_Ref)" + to + "\"", "REF fig" + to,
                                      R"(XE "mot" \\r "FIG)" + to + "\""})
        rtf += titles[to == "2"] + R"(:{\field{\*\fldinst )" + code + R"(}{\fldrslt 7}} )";
    }
    rtf += R"(\par )";
  }
  return rtf + "}";
}

// The references that lead to another text than they meant, or nowhere though it is there.
std::string FindWrong(TDoc& doc) {
  std::u16string all;
  for (int par = 0; par <= doc.GetStoryEnd(stMainText); par++) all += doc.Pars[par]->GetText();
  std::string wrong;
  doc.UpdateFieldIndex();
  for (const TField* field : doc.Fields) {
    const std::u16string name = GetTargetName(*field);
    if (name.empty()) continue;
    // What stands in front of the field, "... moulin:", loses its colon and then all up to the
    // last space: "moulin" is left. For the first reference of a paragraph rfind finds no space,
    // npos + 1 is 0, and nothing more is erased. The pop_back needs at least one character there,
    // which WriteText provides.
    std::u16string meant = doc.GetText({{field->Start.Par, 0}, field->Start}, stPlain);
    meant.pop_back();
    meant.erase(0, meant.rfind(u' ') + 1);
    const TField* target = doc.FindBookmark(name);
    const std::u16string text = target ? doc.GetText(doc.GetParRange(target->Start.Par), stPlain) : u"nowhere";
    // A reference without a target is right as long as its chapter is not there; it is wrong once
    // the title, such as "Le pont", stands in the text.
    const bool isThere = all.find(u"Le " + meant) != all.npos;
    if (target ? text.find(meant) == text.npos : isThere) wrong += WideToUtf8(field->Code + u" → " + text + u"; ");
  }
  return wrong;
}

// Makes two paragraphs, the marked heading and its text, so decision n of a document, counted from
// 0, begins at paragraph 2n when each text is a single paragraph.
std::string Decision(const std::string& name, const std::string& title, const std::string& text) {
  return R"(\pard\outlinelevel0 )" + Mark(name, title) + R"(\par\pard )" + text + R"(\par )";
}

// The text below the heading to which the first reference leads.
std::u16string TextBelowTarget(TDoc& doc) {
  // Needs at least one PAGEREF in the document. The name is read from the field as it is now, so
  // it doesn't matter whether a paste has changed it. The paragraph mark comes out as a space,
  // hence "en mars " in the comparisons.
  const TList<TField*> references = doc.CollectFields(doc.GetDocumentRange(), fkField, ftPageRef);
  const TField* target = doc.FindBookmark(GetTargetName(*references[0]));
  return target ? doc.GetText(doc.GetParRange(target->Start.Par + 1), stPlain) : u"nowhere ";
}

void SelectChapter(TDoc& doc, int chapter) {
  doc.Select({{chapter * Length, 0}, doc.GetParEndPos(chapter * Length + Length - 1)});
}

}  // namespace

TEST(MeetingReferences, LeadToTheirTextsInAnyOrder) {
  const std::array<std::string, 2> texts{WriteText({"pont", "moulin"}), WriteText({"lavoir", "verger"})};
  const std::u16string name = Utf8ToWide(testing::TempDir() + "chapitre.rtf");
  for (const std::string way : {"copied", "saved as a part", "reopened after each"}) {
    // Starts sorted, so the do loop runs through all 24 orders. Piece / 2 is the text and piece %
    // 2 the chapter: 3 is "verger" of the second text.
    std::array<int, 4> order{0, 1, 2, 3};
    do {
      auto doc = std::make_unique<TDoc>();
      ASSERT_TRUE(doc->LoadBytes(R"({\rtf1\par})"));
      std::string steps = way;
      for (const int piece : order) {
        TDoc source;
        ASSERT_TRUE(source.LoadBytes(texts[static_cast<size_t>(piece / 2)]));
        SelectChapter(source, piece % 2);
        TPasteData chapter = CopySelection(source);
        if (way == "saved as a part") {
          source.WriteSelectionToFile(name, source.FileOptions(dfRTF));
          chapter = {.Source = TPasteData::File, .Text = name};
        }
        doc->SetCaretAt(doc->GetStoryEnd(stMainText), 0);
        ASSERT_TRUE(Paste(*doc, chapter));
        steps += " " + std::to_string(piece);
        EXPECT_EQ(FindWrong(*doc), "") << steps;
        if (way != "reopened after each") continue;
        // Saving and loading drops all that lives in the TDoc alone, so the next piece meets just
        // what the RTF has kept.
        const std::string saved = doc->WriteBytes(dfRTF);
        doc = std::make_unique<TDoc>();
        ASSERT_TRUE(doc->LoadBytes(saved));
      }
    } while (std::ranges::next_permutation(order).found);
  }
}

TEST(MeetingReferences, WaitForTheChapterThatWasCut) {
  const std::u16string name = Utf8ToWide(testing::TempDir() + "autre.rtf");
  SaveFileBytes(name, WriteText({"lavoir", "verger"}));
  for (const int chapter : {0, 1}) {
    TDoc doc;
    ASSERT_TRUE(doc.LoadBytes(WriteText({"pont", "moulin"})));
    SelectChapter(doc, chapter);
    const TPasteData cut = CopySelection(doc);
    doc.Do.DeleteText(doc.Selection);
    // First the other text with the same names, then the chapter itself. In between, the
    // references to the cut chapter may lead nowhere but not to "lavoir" or "verger"; afterwards
    // they must have it back.
    for (const TPasteData& text : {TPasteData{.Source = TPasteData::File, .Text = name}, cut}) {
      doc.SetCaretAt(0, 0);
      ASSERT_TRUE(Paste(doc, text));
      EXPECT_EQ(FindWrong(doc), "") << chapter;
    }
  }
}

// So do the entries of the index, which other programs put behind their words.
TEST(MeetingReferences, GoAlongWithWords) {
  const std::string entry = R"({\xe{moulin}})", reference = R"({\field{\*\fldinst PAGEREF mot}{\fldrslt 1}}\par )";
  for (const int32_t place : {0, 24}) {  // in front of "Jadis", behind "tournait"
    TDoc doc;
    ASSERT_TRUE(doc.LoadBytes(R"({\rtf1 )" + reference + "Jadis le " + Mark("mot", "moulin") + entry + " tournait" +
                              Mark("autre", " ici") + R"(.\par})"));
    // "Jadis le " takes 0 to 8, so 6 to 15 is "le moulin". The index entry stands exactly at the
    // end of the selection and has to move with it. Place 24 is 15 plus the nine characters of "
    // tournait".
    doc.Select(1, 6, 1, 15);
    CopySelectionTo(doc, {1, place}, true);
    const std::u16string text = doc.Pars[1]->GetText();
    const auto word = static_cast<int32_t>(text.find(u"moulin"));
    const TField* target = doc.FindBookmark(u"mot");
    ASSERT_TRUE(target) << place;
    EXPECT_EQ(doc.GetFieldRange(*target).Start, (TDocPos{1, word}));
    const TList<TField*> entries = doc.CollectFields(doc.GetMainTextRange(), fkField, ftXE);
    ASSERT_EQ(entries.Count(), 1);
    EXPECT_EQ(entries[0]->Start, (TDocPos{1, word + 6}));
  }
}

TEST(MeetingReferences, FindANoteThatComesInThePlaceOfItself) {
  TDoc doc;
  ASSERT_TRUE(doc.LoadBytes(R"({\rtf1 un{\super\chftn{\footnote{\super\chftn} )" + Mark("liste", "la liste") +
                            R"(}} deux\par {\field{\*\fldinst PAGEREF liste}{\fldrslt 1}}\par})"));
  // All of the paragraph but its mark. The paste removes the note with the bookmark and brings an
  // equal one, so the reference in paragraph 1 has to find the new one.
  doc.Select(0, 0, 0, doc.GetParLength(0) - 1);
  ASSERT_TRUE(Paste(doc, CopySelection(doc)));
  const TField* target = doc.FindBookmark(GetTargetName(*doc.CollectFields(doc.GetParRange(1), fkField)[0]));
  ASSERT_TRUE(target);
  EXPECT_EQ(doc.GetText(doc.GetFieldRange(*target)), u"la liste");
}

TEST(MeetingReferences, FindANoteAgainThatWasInATextWithTheSameNames) {
  TDoc doc, other;
  ASSERT_TRUE(doc.LoadBytes(R"({\rtf1 un{\super\chftn{\footnote{\super\chftn} )" + Mark("liste", "la liste") +
                            R"(}} deux\par {\field{\*\fldinst PAGEREF liste}{\fldrslt 1}}\par})"));
  ASSERT_TRUE(other.LoadBytes(R"({\rtf1 )" + Mark("liste", "Courses") + R"(\par})"));
  TDoc* from = &doc;
  // The note goes from doc to other, where "liste" already names "Courses", and then back. Each
  // time it is in paragraph 0: it is pasted at {0, 0}, so the second round picks up what the first
  // one left.
  for (TDoc* to : {&other, &doc}) {
    from->Select({{0, 0}, {1, 0}});
    const TPasteData note = CopySelection(*from);
    from->Do.DeleteText(from->Selection);
    to->SetCaretAt(0, 0, INT32_MAX, cfClearSelection);
    ASSERT_TRUE(Paste(*to, note));
    from = to;
  }
  UpdateFieldsOnRequest(doc, doc.GetDocumentRange());
  const TField* target = doc.FindBookmark(GetTargetName(*doc.CollectFields(doc.GetParRange(1), fkField)[0]));
  ASSERT_TRUE(target);
  EXPECT_EQ(doc.GetText(doc.GetFieldRange(*target)), u"la liste");
}

TEST(MeetingReferences, FollowTheirTextThatHasGoneAhead) {
  TDoc doc, other;
  ASSERT_TRUE(doc.LoadBytes(R"({\rtf1 )" + Mark("fig", "Le pont") +
                            R"(\par Voir {\field{\*\fldinst PAGEREF fig}{\fldrslt 1}}\par fin\par})"));
  ASSERT_TRUE(other.LoadBytes(R"({\rtf1 )" + Mark("fig", "La tour") + R"(\par})"));
  // First "Le pont" goes over, then the line that refers to it, which has become paragraph 0 by
  // then. In other the name "fig" already belongs to "La tour", so the reference has to follow its
  // own text and not the name.
  for (int i = 0; i < 2; i++) {
    doc.Select({{0, 0}, {1, 0}});
    other.SetCaretAt(0, 0, INT32_MAX, cfClearSelection);
    ASSERT_TRUE(Paste(other, CopySelection(doc)));
    doc.Do.DeleteText(doc.Selection);
  }
  const TField* target = other.FindBookmark(GetTargetName(*other.CollectFields(other.GetParRange(0), fkField)[0]));
  ASSERT_TRUE(target);
  EXPECT_EQ(other.GetText(other.GetFieldRange(*target)), u"Le pont");
}

// What waits in the clipboard means the step that it left, also when that was written anew or parted in the meantime.
TEST(MeetingReferences, FindTheStepOfTheirDocumentHoweverThatReadsByNow) {
  const std::string reference = R"(Reprendre \'e0 {\field{\*\fldinst PAGEREF geste}{\fldrslt 1}}\par )";
  // The first range takes the reference alone, the second also "r la sonde", the end of the marked
  // step, so that the copy brings a part of it.
  for (const TFragment& cut : {TFragment{{1, 0}, {2, 0}}, TFragment{{0, 4}, {2, 0}}}) {
    TDoc doc;
    ASSERT_TRUE(doc.LoadBytes(R"({\rtf1 )" + Mark("geste", "Poser la sonde") + R"(\par )" + reference + R"(fin\par})"));
    doc.Select(cut);
    const TPasteData copy = CopySelection(doc);
    doc.Do.DeleteText(doc.Selection);
    // Offset 2 lies in the marked words in both cases, as the second cut begins at 4. The step
    // thus reads differently when the reference returns.
    doc.SetCaretAt(0, 2, INT32_MAX, cfClearSelection);
    doc.Do.TypeText(u"x");
    doc.SetCaretAt(doc.GetStoryEnd(stMainText), 0, INT32_MAX, cfClearSelection);
    ASSERT_TRUE(Paste(doc, copy));
    const TList<TField*> references = doc.CollectFields(doc.GetDocumentRange(), fkField, ftPageRef);
    ASSERT_EQ(references.Count(), 1);
    // The name must come back unchanged, for the bookmark in this document is still the one meant.
    EXPECT_EQ(references[0]->Code, u"PAGEREF geste") << cut.Start.Offset;
  }
}

TEST(MeetingReferences, FindTheBookmarkThatIsMadeForThem) {
  TDoc source, doc;
  ASSERT_TRUE(source.LoadBytes(WriteText({"pont", "moulin"})) && doc.LoadBytes(R"({\rtf1 Le moulin neuf\par\par})"));
  source.Select(source.GetParRange(2));
  doc.SetCaretAt(1, 0);
  ASSERT_TRUE(Paste(doc, CopySelection(source)));
  doc.Select(doc.GetParRange(0));
  // The reference came in without a target. It has to keep the name _Ref2, or a bookmark made
  // later under that name wouldn't catch it.
  doc.Do.InsertBookmark(u"_Ref2");
  const TList<TField*> references = doc.CollectFields(doc.GetDocumentRange(), fkField, ftPageRef);
  ASSERT_EQ(references.Count(), 2);
  EXPECT_EQ(references[1]->Code, u"PAGEREF _Ref2");
}

TEST(MeetingReferences, TellDecisionsOfOneTitleApart) {
  struct TCase {
    std::string Name, Title, Text;  // of the decision that is there
    const char16_t* Before;         // where the reference leads until its own decision comes
  };
  // The first shares just the title with the decision that is meant, the second just the name;
  // neither may be taken for it. The third has name, title and text in common and serves until the
  // decision itself comes.
  const TCase cases[] = {
      {"_Ref204", "Formation", "en février", u"nowhere "},
      {"_Ref303", "Garderie", "en février", u"nowhere "},
      {"_Ref303", "Formation", "en mars", u"en mars "},
  };
  for (const auto& [name, title, text, before] : cases) {
    TDoc source, doc;
    ASSERT_TRUE(source.LoadBytes(R"({\rtf1 )" + Decision("_Ref303", "Formation", "en mars") +
                                 Decision("_Ref304", "Tarifs", R"({\field{\*\fldinst PAGEREF _Ref303}{\fldrslt 1}})") +
                                 "}"));
    ASSERT_TRUE(doc.LoadBytes(R"({\rtf1 )" + Decision(name, title, text) + R"(\par})"));
    for (const int first : {2, 0}) {
      source.Select({{first, 0}, source.GetParEndPos(first + 1)});
      doc.SetCaretAt(doc.GetStoryEnd(stMainText), 0);
      ASSERT_TRUE(Paste(doc, CopySelection(source)));
      EXPECT_EQ(TextBelowTarget(doc), first == 0 ? u"en mars " : before) << name << " " << title;
    }
  }
}

TEST(MeetingReferences, FindTitlesThatAreHeadingsInOneTextOnly) {
  const std::string source = R"({\rtf1 )" + Decision("_Ref303", "Formation", R"(en mars\par pour tous)") +
                             Decision("_Ref304", "Tarifs", R"({\field{\*\fldinst PAGEREF _Ref303}{\fldrslt 1}})") + "}";
  std::string plain = source;
  // The 14 characters of \outlinelevel0 go, the space behind them stays and ends \pard instead.
  // What is left are the same texts without headings.
  for (size_t at; (at = plain.find(R"(\outlinelevel0)")) != plain.npos;) plain.erase(at, 14);
  for (const auto& [first, then] : {std::pair(source, plain), std::pair(plain, source)}) {
    TDoc doc;
    ASSERT_TRUE(doc.LoadBytes(R"({\rtf1 Rapport\par})"));
    // The reference is taken from one version, from paragraph 3, and the title with its two
    // paragraphs from the other.
    for (const auto& [bytes, title] : {std::pair(first, 3), std::pair(then, 0)}) {
      TDoc minutes;
      ASSERT_TRUE(minutes.LoadBytes(bytes));
      minutes.Select({{title, 0}, minutes.GetParEndPos(title == 0 ? 2 : 4)});
      doc.SetCaretAt(doc.GetStoryEnd(stMainText), 0);
      ASSERT_TRUE(Paste(doc, CopySelection(minutes)));
    }
    EXPECT_EQ(TextBelowTarget(doc), u"en mars ");
  }
}

TEST(MeetingReferences, ComeBackToAChapterThatWasRevisedInTheMeantime) {
  TDoc doc, other;
  ASSERT_TRUE(doc.LoadBytes(R"({\rtf1 )" + Decision("chap0", "Le moulin", "premier") +
                            R"({\field{\*\fldinst PAGEREF chap0}{\fldrslt 1}}\par fin\par})"));
  ASSERT_TRUE(other.LoadBytes(R"({\rtf1 Notes\par})"));
  doc.Select({{2, 0}, {3, 0}});
  ASSERT_TRUE(Paste(other, CopySelection(doc)));
  doc.Do.DeleteText(doc.Selection);
  doc.SetCaretAt(1, 0, INT32_MAX, cfClearSelection);
  doc.Do.TypeText(u"revu ");
  other.Select(other.GetMainTextRange());
  doc.SetCaretAt(2, 0, INT32_MAX, cfClearSelection);
  ASSERT_TRUE(Paste(doc, CopySelection(other)));
  EXPECT_EQ(TextBelowTarget(doc), u"revu premier ");
}

TEST(MeetingReferences, GoOverToTheRevisedChapterWhenTheOldOneGoes) {
  for (const bool isCut : {true, false}) {
    TDoc revised, doc;
    ASSERT_TRUE(revised.LoadBytes(R"({\rtf1 )" + Decision("chap0", "Le moulin", "revu") + "}"));
    ASSERT_TRUE(doc.LoadBytes(R"({\rtf1 )" + Decision("chap0", "Le moulin", "premier") +
                              Decision("chap1", "Fin", R"({\field{\*\fldinst PAGEREF chap0}{\fldrslt 1}})") + "}"));
    revised.Select({{0, 0}, revised.GetParEndPos(1)});
    doc.SetCaretAt(0, 0);
    ASSERT_TRUE(Paste(doc, CopySelection(revised)));
    // Both chapters now bear the same title: the revised one at 0 and 1, the old one at 2 and 3.
    // The reference stays with the old one as long as that is there.
    EXPECT_EQ(TextBelowTarget(doc), u"premier ");
    if (isCut) {
      doc.Do.DeleteText(TFragment{{2, 0}, {4, 0}});
      EXPECT_EQ(TextBelowTarget(doc), u"nowhere ") << "it may come back";
      UpdateFieldsOnRequest(doc, doc.GetDocumentRange());
    } else {
      const std::vector<THeading> headings = ListHeadings(doc);
      // Deleting in the outline is expected to take the reference over at once, without an update,
      // and a single Undo brings back both the chapter and where the reference led. Heading 1 is
      // the old chapter, as the revised one is heading 0.
      TOutline outline(doc, headings, 8);
      outline.SelectOnly(1);
      outline.Delete(true);
    }
    EXPECT_EQ(TextBelowTarget(doc), u"revu ");
    if (isCut) continue;
    doc.Undo();
    EXPECT_EQ(TextBelowTarget(doc), u"premier ");
  }
}

TEST(MeetingReferences, DontGoOverToTheCopyOfAStepInAnotherChapter) {
  const std::string level = R"({\listlevel\levelnfc0\levelstartat1{\leveltext\'02\'00.;}{\levelnumbers\'01;}})";
  const std::string lists = R"({\*\listtable{\list)" + level + R"(\listid1}{\list)" + level + R"(\listid2}})" +
                            R"({\*\listoverridetable{\listoverride\listid1\ls1}{\listoverride\listid2\ls2}})";
  // Only where the second chapter has the same heading as the first may the reference go over to
  // the copy of "Piquer".
  for (const std::string title : {"Fiche", "Soin"}) {
    TDoc doc;
    ASSERT_TRUE(doc.LoadBytes(R"({\rtf1 )" + lists + R"({\outlinelevel0 Soin\par}\pard\ls1 Laver\par )" +
                              Mark("_Ref1", "Piquer") + R"(\par {\field{\*\fldinst REF _Ref1 \\r}{\fldrslt 2}}\par)" +
                              R"(\pard\outlinelevel0 )" + title + R"(\par\pard\ls2 Poser\par Fin\par})"));
    doc.Select({{2, 0}, {3, 0}});
    const auto step = CopySelection(doc);
    doc.SetCaretAt(6, 0, INT32_MAX, cfClearSelection);
    ASSERT_TRUE(Paste(doc, step));
    doc.Do.DeleteText(TFragment{{2, 0}, {3, 0}});
    UpdateFieldsOnRequest(doc, doc.GetDocumentRange());
    doc.UpdateFieldIndex();
    const TField* reference = *std::ranges::find_if(doc.Fields, [](const TField* f) { return f->Kind == fkField; });
    EXPECT_EQ(doc.FindBookmark(GetTargetName(*reference)) != nullptr, title == "Soin") << "revised";
  }
}
