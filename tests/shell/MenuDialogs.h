// The dialogs that the menus promise, and a letter with a note, a table and a picture for them to work on.
#pragma once

#include <set>

#include "commands/CommandTable.h"
#include "foundation/text/Encoding.h"
#include "tests/helpers/Fixtures.h"
#include "tests/shell/ShellTest.h"
#include "ui/EditCommandIds.h"
#include "ui/FileCommandIds.h"
#include "ui/framework/menus/MenuResources.h"

// Tests derived from this one ask CommandsOf which commands should open a dialog, open the letter
// to give them something to work on, and use FrontDialog to see what came up.
class MenuDialogs : public ShellTest {
 protected:
  // Writes one border for each of the four sides: the word "\brdr" gives \brdrl, \brdrt, \brdrr
  // and \brdrb, each with its style and width.
  static std::string Box(const std::string& word) {
    std::string borders;
    for (const char side : {'l', 't', 'r', 'b'}) borders += word + side + "\\brdrs\\brdrw10";
    return borders;
  }
  static inline const std::string Letter =
      "{\\rtf1" + Box("\\brdr") + R"( Le vent {\b se l\'e8ve} ce soirr , dit-il.\par Demain{\super\chftn}{\footnote)" +
      R"(\chftn  Une note.}, non.\par\trowd)" + Box("\\clbrdr") + "\\cellx2000" + Box("\\clbrdr") +
      R"(\cellx5000\pard\intbl un\cell deux\cell\row\pard\par})";
  // The text before the table takes paragraphs 0 and 1. These numbers go with Letter and must
  // change with it.
  static constexpr int FirstCell = 2, LastPar = 5;

  MenuDialogs() {
    // An exception that reaches the application's handler fails the running test.
    App->OnException = [](TComponent*, const std::exception& error) { ADD_FAILURE() << error.what(); };
  }

  // The commands whose entry promises a dialog.
  static std::set<int> CommandsOf(std::initializer_list<const char*> menus) {
    // A set, as one command may stand in several menus.
    std::set<int> ids;
    for (const char* name : menus) {
      TPopupMenu menu;
      LoadMenuResource(menu, name);
      CollectCommands(*menu.GetItems(), ids);
    }
    return ids;
  }

  TDoc& OpenLetter() {
    EXPECT_TRUE(Documents.OpenFile(WriteFile("lettre.rtf", Letter)));
    // The picture goes in at the caret, so the caret is first put into the empty paragraph after
    // the table.
    ActiveDocument()->SetCaretAt(LastPar, 0);
    ExecuteParamCommand(cmInsertPicture, {Fixture("pictures/bmp24.bmp")});
    return *ActiveDocument();
  }

  TForm* FrontDialog() {
    auto* form = dynamic_cast<TForm*>(FindControl(GetActiveWindow()));
    // Null if the active window is the main form, a hidden form or no form at all.
    return form == &Form || (form && !form->GetVisible()) ? nullptr : form;
  }

  // These start another program.
  static bool Leaves(int id) { return id == cmShowBackups || (id >= cmEmail && id <= cmZipAndEmailAll); }

 private:
  // Goes down through the sub-menus. An entry counts if its caption contains "...", and its Tag is
  // the command number.
  static void CollectCommands(const TMenuItem& holder, std::set<int>& ids) {
    for (const TMenuItem* item : holder.GetItems()) {
      CollectCommands(*item, ids);
      if (item->GetCaption().find("...") != std::string::npos) ids.insert(int(item->Tag));
    }
  }
};
