// What dialogs promise with their fields: the Tab key changes none of them, "OK" without a change leaves the document
// as it was, what was changed is there again when the dialog is opened anew, and Cancel and undo bring everything back.
#include <random>

#include "editing/Actions.h"
#include "foundation/core/DocFormats.h"
#include "foundation/core/Errors.h"
#include "foundation/settings/Options.h"
#include "foundation/text/CommandTexts.h"
#include "foundation/text/Text.h"
#include "tests/helpers/Fixtures.h"
#include "tests/shell/MenuDialogs.h"
#include "ui/EditCommandIds.h"
#include "ui/FileCommandIds.h"
#include "ui/FontCommandIds.h"
#include "ui/ObjectCommandIds.h"
#include "ui/ParagraphCommandIds.h"
#include "ui/framework/controls/Buttons.h"
#include "ui/framework/controls/ComboBox.h"
#include "ui/framework/controls/Labels.h"
#include "ui/framework/controls/Tabs.h"
#include "ui/framework/controls/ValEdits.h"
#include "ui/framework/forms/DialogForms.h"

namespace {

// Opens dialogs over sample documents, works their fields by the keyboard and compares what the
// fields and the document held before and after. Read turns a dialog into names and values in tab
// order, so an index in its list means the same field in FieldsOf. Run feeds the steps of a test
// to the open dialog; Change and GoThereAndBack do their work inside such steps, and ReadAgain
// opens a dialog only to look. The document is mostly compared by its RTF bytes, and undo brings
// it back before the next trial.
struct TFieldState {
  std::string Name, Value;
  bool operator==(const TFieldState&) const = default;
};
using TFieldStates = std::vector<TFieldState>;
using TSteps = std::vector<std::function<void(TForm& dialog)>>;

// A check box gives its state as a number, so grey differs from both ticked and clear. A combo box
// that can't be typed in gives its chosen item, and an edit field its text.
std::string ValueOf(TWinControl* field) {
  if (auto* box = dynamic_cast<TCheckBox*>(field)) return std::to_string(box->GetState());
  if (auto* choice = dynamic_cast<TRadioButton*>(field)) return choice->GetChecked() ? "chosen" : "";
  auto* list = dynamic_cast<TComboBox*>(field);
  return list && !list->IsEditBox() ? list->GetSelectedText() : field->GetCaption();
}

// Lists are no fields: one chooses in them what the fields are about.
std::vector<TWinControl*> FieldsOf(TForm& dialog) {
  TList<TWinControl*> controls;
  dialog.GetTabOrderList(controls);
  std::vector<TWinControl*> fields;
  std::ranges::copy_if(controls, std::back_inserter(fields), [](TWinControl* control) {
    return dynamic_cast<TCheckRadBox*>(control) || dynamic_cast<TEdit*>(control) || dynamic_cast<TComboBox*>(control);
  });
  return fields;
}

TFieldStates Read(TForm& dialog) {
  // Labels name the fields that have no caption of their own, by the control each label gives the
  // focus to. A field without such a label gets an empty name.
  std::map<TWinControl*, std::string> labels;
  for (TComponent* component : dialog.GetOwned()) {
    if (auto* label = dynamic_cast<TLabel*>(component); label && label->GetFocusControl())
      labels[label->GetFocusControl()] = label->GetCaption();
  }
  TFieldStates fields;
  for (TWinControl* field : FieldsOf(dialog)) {
    // The names lose the & of their access key, so that tests can compare them with plain text
    // such as "Langue :".
    const bool hasCaption = dynamic_cast<TCheckRadBox*>(field);
    fields.push_back({RemoveCharA(hasCaption ? field->GetCaption() : labels[field], '&'), ValueOf(field)});
  }
  return fields;
}

// The fields that were changed, and have another value now. One is empty where its value differs among several lines.
std::string FindLost(const TFieldStates& first, const TFieldStates& chosen, const TFieldStates& now) {
  // Goes by index, so first must be at least as long as chosen; now may be shorter, when fields
  // have vanished. A field that went from 1 to 2 and reads 1 again is reported as "1 -> 2 -> 1".
  std::string lost;
  for (size_t i = 0; i < chosen.size(); i++) {
    if (first[i] == chosen[i] || chosen[i].Value == "Taille personnalisée" ||
        (i < now.size() && now[i].Value.empty() && !first[i].Value.empty()))
      continue;
    if (i >= now.size() || now[i] != chosen[i])
      lost += "\n  " + chosen[i].Name + " " + first[i].Value + " -> " + chosen[i].Value + " -> " +
              (i < now.size() ? now[i].Value : "gone");
  }
  return lost;
}

// A command doesn't return while its dialog is open, so Run queues its steps beforehand and they
// are taken one by one while ExecuteCommand is still at work.
class DialogFieldsTest : public MenuDialogs {
 protected:
  // Takes the steps in the dialog of a command, each when the one before has had its effect, and then presses a button.
  // False when the dialog refuses, which it must explain.
  bool Run(int id, TSteps steps, TDlgButtonKind last) {
    // The button is the last step, added to Run's own copy of the list. Where it is missing or
    // can't take the focus, the window is asked to close instead.
    steps.push_back([this, last](TForm& dialog) {
      auto* form = dynamic_cast<TStdDlgForm*>(&dialog);
      TButton* button = form ? form->DlgButtons->Row[last] : nullptr;
      if (button && button->CanTakeFocus())
        User.Click(button->GetHandle());
      else
        PostMessage(dialog.GetHandle(), WM_CLOSE, 0, 0);
    });
    TForm* dialog = nullptr;
    size_t next = 0, tries = 0;
    bool explained = false, refused = false;
    std::function<void()> step = [&] {
      TForm* front = FrontDialog();
      if (!front) return;
      // Each step needs one turn, and 50 more are allowed for messages: with OK alone, the 52nd
      // turn throws instead of going on for ever.
      if (++tries > steps.size() + 50) throw std::logic_error(front->GetCaption() + " can't be left");
      // Queued before anything is done, because an action may open a further dialog and return
      // only when that is closed. The turn queued here is what closes it.
      User.Later(step);
      if (!dialog) dialog = front;
      // Escape closes a menu or message without using up a step, so the remaining steps go on
      // afterwards.
      if (PopupList->InMenuLoop || front != dialog) {
        explained = true;
        return User.Key(VK_ESCAPE);
      }
      if (next < steps.size()) return steps[next++](*front);
      // All steps are used up, the button too, and the dialog is still there: it has refused. A
      // standard dialog must have shown something on the way.
      EXPECT_TRUE(explained || !dynamic_cast<TStdDlgForm*>(front)) << front->GetCaption() << " refuses without a word";
      refused = true;
      PostMessage(front->GetHandle(), WM_CLOSE, 0, 0);
    };
    User.Later(step);
    try {
      ExecuteCommand(id);
    } catch (const EAbort&) {  // a question was given up
    }
    Wait();
    return !refused;
  }

  // Changes a field as a hand would.
  void Change(TWinControl* field) {
    field->FocusWithPage();
    // A field that can't take the focus keeps its value, and FindLost then passes over it as
    // unchanged.
    if (!field->Focused()) return;
    if (dynamic_cast<TCheckRadBox*>(field)) return User.Key(VK_SPACE);
    // One increment up where it fits, else one down: at 10 with a maximum of 10, 11 would be too
    // much, so Down is pressed.
    if (auto* number = dynamic_cast<TUpDownEdit*>(field))
      return User.Key(number->GetValue() + number->Increment <= number->Max ? VK_UP : VK_DOWN);
    if (auto* list = dynamic_cast<TComboBox*>(field))
      return User.Key(list->GetItemIndex() + 1 < list->Items.Count() ? VK_DOWN : VK_UP);
    // What remains is plain text, which gets a 7 at its end: "12" becomes "127".
    User.Key(VK_END);
    User.Type(u"7");
  }

  // Goes through all that a field offers, until it has its value again. False when the keys can't do that.
  bool GoThereAndBack(TWinControl* field) {
    field->FocusWithPage();
    const auto press = [this](int64_t times, WORD key) {
      while (times-- > 0) User.Key(key);
    };
    if (!field->Focused()) return false;
    if (auto* box = dynamic_cast<TCheckBox*>(field)) {
      // Once ticked, this box can't be made grey again by the keys, so it isn't touched.
      if (box->GetState() == cbGrayed && !box->AllowGrayed) return false;
      press(box->AllowGrayed ? 3 : 2, VK_SPACE);
      return true;
    }
    if (auto* choice = dynamic_cast<TRadioButton*>(field)) {
      if (!choice->GetChecked()) return false;
      const TList<TWinControl*>& group = choice->GetParent()->TabOrderList;
      // Right goes to the next button that can be chosen, and from the last to the first, so as
      // many presses as buttons end at the start: with three, 1, 2, 3, 1.
      press(std::ranges::count_if(
                group,
                [](TWinControl* one) { return dynamic_cast<TRadioButton*>(one) != nullptr && one->CanTakeFocus(); }),
            VK_RIGHT);
      return true;
    }
    auto* list = dynamic_cast<TComboBox*>(field);
    const int64_t index = list ? list->GetItemIndex() : -1;
    // No list, or no item chosen: the keys can choose an item but not go back to none.
    if (index < 0) return false;
    // Down to the last item, up to the first, and down to the start: with five items and index 1,
    // that is 3 down, 4 up and 1 down.
    press(list->Items.Count() - 1 - index, VK_DOWN);
    press(list->Items.Count() - 1, VK_UP);
    press(index, VK_DOWN);
    return true;
  }

  TFieldStates ReadAgain(int id) {
    TFieldStates fields;
    // Cancel, so that looking leaves nothing behind. The list stays empty when no dialog comes up.
    Run(id, {[&](TForm& dialog) { fields = Read(dialog); }}, dbCancel);
    return fields;
  }
};

using TGoThere = void (*)(TDoc& doc);

// The dialogs tried with the caret in plain text. The three tests that use this list cover only
// what stands in it, while the Tab test takes its commands from the menus.
const std::vector<int> TextDialogs = {
    cmProperties, cmPageSetup,          cmHyphenation, cmNoteOptions,      cmParagraph,     cmTabs,
    cmBorders,    cmFontDialog,         cmColumns,     cmPageNumberFormat, cmBackupOptions, cmOptions,
    cmDocFormats, cmCustomizeStatusBar, cmSounds,      cmListDialog};

TEST_F(DialogFieldsTest, TheTabKeyChangesNothing) {
  TDoc& doc = OpenLetter();
  const std::pair<const char*, TGoThere> places[] = {{"MAIN", [](TDoc& d) { d.Select(0, 3, 0, 7); }},
                                                     {"TABLE", [](TDoc& d) { d.SetCaretAt(FirstCell, 1); }},
                                                     {"PIC", [](TDoc& d) { d.Select(MakeCharFragment(LastPar, 0)); }}};
  for (const auto& [menu, goThere] : places) {
    for (const int id : CommandsOf({menu})) {
      doc.ClearSelection();
      goThere(doc);
      Wait();
      if (Leaves(id) || id == cmPersonalize || !IsCommandEnabled(id)) continue;
      TFieldStates before, after;
      const auto goRound = [&](TForm& dialog) {
        TList<TWinControl*> controls;
        dialog.GetTabOrderList(controls);
        auto pages = std::ranges::count_if(
            controls, [](TWinControl* control) { return dynamic_cast<TTabSheet*>(control) != nullptr; });
        // Runs once where there are no pages. With three it runs three times, and the third
        // Ctrl+Tab comes back to the first page.
        do {
          for (int i = 0; i < 40; i++) User.Key(VK_TAB);
          if (pages > 0) User.Key(VK_TAB, KeyModifiers::Ctrl);
        } while (--pages > 0);
      };
      Run(id, {[&](TForm& dialog) { before = Read(dialog); }, goRound, [&](TForm& dialog) { after = Read(dialog); }},
          dbCancel);
      // With after as both the first and the present state, a field is reported when its value
      // before the round was another.
      EXPECT_EQ(FindLost(after, before, after), "") << id << " " << GetCommandHint(id);
    }
  }
}

TEST_F(DialogFieldsTest, WhatIsChangedIsThereAgain) {
  const struct {
    TGoThere GoThere;
    std::vector<int> Commands;
  } cases[] = {{[](TDoc& doc) { doc.SetCaretAt(0, 5); }, TextDialogs},
               {[](TDoc& doc) { doc.SetCaretAt(FirstCell, 1); }, {cmTableProps}},
               {[](TDoc& doc) { doc.Select(MakeCharFragment(LastPar, 0)); }, {cmPictureFormat}}};
  TDoc& doc = OpenLetter();
  // From here on undo leads back just to the letter as it was opened.
  doc.ClearUndo();
  for (const auto& [goThere, commands] : cases) {
    for (const int id : commands) {
      SCOPED_TRACE(std::to_string(id) + " " + GetCommandHint(id));
      // OK and undo can leave the selection elsewhere, and the dialog shows what is selected.
      const auto goBack = [&] {
        doc.ClearSelection();
        goThere(doc);
        Wait();
      };
      goBack();
      const std::string bytes = doc.WriteBytes(dfRTF);
      const auto isSame = [&] { return doc.WriteBytes(dfRTF) == bytes; };
      Run(id, {}, dbOk);
      EXPECT_TRUE(isSame()) << "OK alone";
      const TFieldStates first = ReadAgain(id);
      // Each field alone, and then several in any order.
      std::vector<std::vector<size_t>> trials;
      for (size_t i = 0; i < first.size(); i++) {
        // These choose what the others are about.
        if (!first[i].Name.starts_with("Appliquer") && first[i].Name != "Langue :") trials.push_back({i});
      }
      // The fixed seed gives the same combinations in each run, so a failure can be repeated.
      std::mt19937 random(7);
      for (int i = 0; i < 10; i++) {
        std::vector<size_t> several;
        for (int tries = 0; tries < 7; tries++) {
          const size_t field = trials[random() % first.size() % trials.size()][0];
          // Without a name it belongs to a choice, and the whole table's width is for its columns too.
          const bool alone = first[field].Name.empty() || first[field].Name == "Largeur des colonnes :";
          if (!alone && !std::ranges::count(several, field)) several.push_back(field);
        }
        trials.push_back(several);
      }
      for (const std::vector<size_t>& trial : trials) {
        std::string names;
        for (const size_t field : trial) names += first[field].Name + "; ";
        SCOPED_TRACE(names);
        // Undo works on the document and not on these options, so they are copied here and put
        // back after each trial.
        const TGlobalDynamicOptions options = GlobalOptions;
        const TFieldStates before = ReadAgain(id);
        // Cancel comes first: it must change nothing, so the values in before still hold for the
        // OK run after it.
        for (const TDlgButtonKind button : {dbCancel, dbOk}) {
          TFieldStates chosen;
          TSteps steps;
          // Each run opens the dialog anew, so a field is kept as an index and looked up when its
          // step comes; a pointer would belong to a dialog that is gone.
          for (const size_t field : trial)
            steps.push_back([this, field](TForm& dialog) { Change(FieldsOf(dialog)[field]); });
          // Read after all the changes, so that a value which one field has altered in another is
          // compared as well.
          steps.push_back([&](TForm& dialog) { chosen = Read(dialog); });
          const bool accepted = Run(id, steps, button);
          goBack();
          if (button == dbOk && accepted) {
            const std::string lost = FindLost(before, chosen, ReadAgain(id));
            EXPECT_TRUE(lost.empty()) << lost;
          } else if (button == dbCancel) {
            const TFieldStates now = ReadAgain(id);
            // The bytes show only the document; the fields also show settings kept outside it.
            EXPECT_TRUE(isSame() && now == before) << "Cancel" << FindLost(now, before, now);
          }
        }
        while (doc.CanUndo()) doc.Undo();
        GlobalOptions = options;
        goBack();
        EXPECT_TRUE(isSame()) << "undone";
      }
    }
  }
}

TEST_F(DialogFieldsTest, AChoiceThereAndBackChangesNothing) {
  TDoc& doc = OpenLetter();
  doc.Select(MakeCharFragment(LastPar, 0));
  ExecuteCommand(cmWrapSquare);
  TShapeProps placed = doc.Shapes[0]->Props;
  placed.SetProp(spPosH, saCentre);
  placed.SetProp(spPosV, saFar);
  placed.SetProp(spPosRelV, byPage);
  doc.Do.FormatShapes({{doc.Shapes[0], placed}});
  // Done after the formatting, or the undo that ends each dialog would take the picture's position
  // away too.
  doc.ClearUndo();
  std::vector<std::pair<int, TGoThere>> dialogs = {
      {cmTableProps, [](TDoc& d) { d.SetCaretAt(FirstCell, 1); }},
      {cmPictureFormat, [](TDoc& d) { d.SelectedShapes.Add(d.Shapes[0]); }}};
  for (const int id : TextDialogs) dialogs.emplace_back(id, [](TDoc& d) { d.SetCaretAt(0, 5); });
  for (const auto& [id, goThere] : dialogs) {
    SCOPED_TRACE(std::to_string(id) + " " + GetCommandHint(id));
    doc.ClearSelection();
    goThere(doc);
    Wait();
    const std::string bytes = doc.WriteBytes(dfRTF);
    // Opened once just to count the fields, as the steps must be ready before the run.
    const size_t count = ReadAgain(id).size();
    TFieldStates before;
    TSteps steps;
    for (size_t i = 0; i < count; i++) {
      // Made anew for each field and shared by its two steps, which run only after this loop has
      // ended. It stays false for a field that wasn't tried, and the second step then expects
      // nothing of it.
      auto tried = std::make_shared<bool>();
      steps.push_back([&, i, tried](TForm& dialog) {
        before = Read(dialog);
        // Who chooses the colours no longer follows the desktop, and who follows it takes its colours.
        const bool isColors = before[i].Name == "Mode :" || before[i].Name == "Suivre le bureau";
        *tried = !isColors && GoThereAndBack(FieldsOf(dialog)[i]);
      });
      steps.push_back([&, i, tried](TForm& dialog) {
        const TFieldStates now = Read(dialog);
        EXPECT_EQ(*tried ? FindLost(now, before, now) : "", "") << before[i].Name;
      });
    }
    Run(id, steps, dbOk);
    EXPECT_TRUE(doc.WriteBytes(dfRTF) == bytes);
    while (doc.CanUndo()) doc.Undo();
  }
}

TEST_F(DialogFieldsTest, OneWidthForManyPicturesDistortsNone) {
  TDoc& doc = OpenLetter();
  doc.SetCaretAt(LastPar, 0);
  ExecuteParamCommand(cmInsertPicture, {Fixture("pictures/bmp24.bmp")});
  for (int i = 0; i < doc.Shapes.Count(); i++) doc.Shapes[i]->Props.SetProp(spLockAspectRatio, 0);
  const auto typeSizes = [&](const std::vector<const char*>& names) {
    TSteps steps;
    for (const std::string name : names) {
      steps.push_back([=, this](TForm& dialog) {
        const TFieldStates fields = Read(dialog);
        // The name must be the label as shown, without its &; an unknown one would give an index
        // past the last field.
        const auto field = std::ranges::find(fields, name, &TFieldState::Name) - fields.begin();
        FieldsOf(dialog)[static_cast<size_t>(field)]->FocusWithPage();
        // Selects the old number, so that the 1 replaces it instead of being added to it.
        User.Key('A', KeyModifiers::Ctrl);
        User.Type(u"1");
      });
    }
    doc.Select(LastPar, 0, LastPar, 2);
    Run(cmPictureFormat, steps, dbOk);
  };
  const auto heightsToWidths = [&] {
    std::vector<double> ratios;
    for (int i = 0; i < doc.Shapes.Count(); i++) {
      const TShapeProps& props = doc.Shapes[i]->Props;
      // The shown height divided by the shown width: a natural size of 400 by 300 at equal scales
      // gives 0.75. The 1.0 makes it floating point, as whole numbers would give 0.
      ratios.push_back(1.0 * props.NaturalHeight * props.ScaleY / (1.0 * props.NaturalWidth * props.ScaleX));
    }
    return ratios;
  };
  const std::vector<double> before = heightsToWidths();
  ASSERT_EQ(before.size(), 2u);
  typeSizes({"Largeur :"});
  for (size_t i = 0; i < before.size(); i++) EXPECT_NEAR(heightsToWidths()[i], before[i], 0.02);
  typeSizes({"Largeur :", "Hauteur :"});
  for (const double ratio : heightsToWidths()) EXPECT_NEAR(ratio, 1, 0.02);
}

// Two of everything, and each pair differs in all that a dialog shows.
const std::string Patchwork =
    R"({\rtf1\deflang1036{\fonttbl{\f0 Arial;}{\f1 Courier New;}}{\colortbl;\red255\green0\blue0;\red0\green0\blue255;})"
    R"({\stylesheet{\s0 Normal;}{\s1\b heading 1;}{\s2\i Citation;}}{\*\listtable)"
    R"({\list\listtemplateid1\listsimple1{\listlevel\levelnfc23\levelfollow0{\leveltext\'01\u8226 ?;}{\levelnumbers;})"
    R"(\fi-360\li720}\listid1}{\list\listtemplateid2\listsimple1{\listlevel\levelnfc0\levelstartat3\leveljc2)"
    R"(\levelfollow1{\leveltext\'02\'00.;}{\levelnumbers\'01;}\b\fi-500\li1440}\listid2}}{\*\listoverridetable)"
    R"({\listoverride\listid1\listoverridecount0\ls1}{\listoverride\listid2\listoverridecount0\ls2}})"
    R"(\sectd\pgwsxn11906\pghsxn16838\marglsxn1000\margrsxn1000\margtsxn1100\margbsxn1100\headery500\footery500)"
    R"(\pard\plain\fs20 Un\par)"
    R"(\pard\ls1\fi-360\li720\fs24\cf1\lang1036 Deux\par)"
    R"(\pard\ls2\fi-500\li1440\f1\fs32\cf2\b\i\ul\highlight1\lang1033 Trois\par)"
    R"(\pard\plain\s1\b\qc\sb200\sa300\sl360\slmult1\keepn\pagebb\tx1000\tqr\tldot\tx5000)"
    R"(\brdrt\brdrs\brdrw20\brdrcf1\cbpat2\fs40\expnd4\expndtw20\super Quatre\par)"
    R"(\pard\plain\s2\i\qr\ri400\sl-300\slmult0\tqc\tx3000\brdrb\brdrdb\brdrw30\brdrcf2\cbpat1\f1\fs18\strike\caps Cinq\par)"
    R"(\pard\plain Six{\super\chftn{\footnote\pard\plain{\super\chftn} bas}}\par)"
    R"(\sect\sectd\lndscpsxn\pgwsxn16838\pghsxn11906\marglsxn2000\margrsxn1500\margtsxn900\margbsxn700\headery300)"
    R"(\footery800\cols2\colsx500\linebetcol\pgnrestart\pgnstarts5\pgnucrm\linemod5\linex200\linestarts3\linerestart)"
    R"(\titlepg\pard\plain Sept\par\trowd\trgaph70\trrh400\clbrdrt\brdrs\brdrw10\clvertalc\clcbpat1\cellx2000\cellx5000)"
    R"(\pard\intbl a\cell b\cell\row\trowd\trqc\trhdr\trkeep\trrh-900\clbrdrb\brdrdb\brdrw30\clvertalb\cellx3000)"
    R"(\clcbpat2\cellx4000\pard\intbl c\cell d\cell\row\pard\plain Huit\par})";

TEST_F(DialogFieldsTest, OkAloneChangesNothingWhereThePartsDiffer) {
  // Paragraphs count from 0: Un to Six are 0 to 5, the section break ends 6 and Sept is 7. The
  // cells a and b are 8 and 9, c and d are 11 and 12, as the end of each row takes one too, and
  // Huit is 14.
  constexpr int cells = 8, end = 14;
  ASSERT_TRUE(Documents.OpenFile(WriteFile("mosaique.rtf", Patchwork)));
  TDoc& doc = *ActiveDocument();
  doc.SetCaretAt(end, 0);
  for (int i = 0; i < 2; i++) ExecuteParamCommand(cmInsertPicture, {Fixture("pictures/bmp24.bmp")});
  // Only the first picture is set to square wrapping, so the two differ as well.
  doc.Select(MakeCharFragment(end, 0));
  ExecuteCommand(cmWrapSquare);
  doc.ClearUndo();
  const std::string before = doc.WriteBytes(dfRTF);
  std::vector<int> dialogs = TextDialogs;
  dialogs.insert(dialogs.end(), {cmLanguage, cmStylesDialog, cmTableProps, cmPictureFormat});
  std::set<int> opened;
  // The whole text, two pairs of neighbouring paragraphs, the cells of both rows, and the two
  // pictures.
  for (const TFragment& place : {doc.GetMainTextRange(), MakeFragment(0, 0, 1, 2), MakeFragment(1, 0, 2, 2),
                                 MakeFragment(cells, 0, cells + 4, 1), MakeFragment(end, 0, end, 2)}) {
    for (const int id : dialogs) {
      SCOPED_TRACE(std::to_string(place.Start.Par) + ": " + GetCommandHint(id));
      doc.ClearSelection();
      doc.Select(place);
      Wait();
      if (!IsCommandEnabled(id)) continue;
      opened.insert(id);
      Run(id, {}, dbOk);
      EXPECT_TRUE(doc.WriteBytes(dfRTF) == before);
      while (doc.CanUndo()) doc.Undo();
    }
  }
  // A command may be disabled at some of the places; the set proves that each dialog was opened at
  // one of them at least. This holds while the list names no dialog twice.
  EXPECT_EQ(opened.size(), dialogs.size());
}

}  // namespace
