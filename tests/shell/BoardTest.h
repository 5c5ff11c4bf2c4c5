// The shell with its control board, and a user who reads and clicks what the board shows.
#pragma once

#include <set>

#include "commands/Commands.h"
#include "foundation/settings/GeneralOptions.h"
#include "foundation/settings/ViewOptions.h"
#include "tests/shell/ShellTest.h"
#include "ui/BarCommandIds.h"
#include "ui/board/BoardList.h"
#include "ui/board/BoardPage.h"
#include "ui/framework/viewers/HyperBox.h"

// A pane is printed as its name on the tab.
inline void PrintTo(TPane pane, std::ostream* out) { *out << GetCommandHint(int{cmPaneTab} + pane); }

class BoardTest : public ShellTest {
 protected:
  void SetUp() override {
    ShellTest::SetUp();
    ViewOptions.ControlBoardShown = true;
  }
  void TearDown() override {
    for (TDoc* doc : Documents.Docs) doc->Modified = false;
    ShellTest::TearDown();
    ViewOptions = view_;
    GeneralOptions.Flags = flags_;
  }

  TDoc& Open(const std::string& rtf, TPane pane) {
    Documents.OpenFile(WriteFile("texte " + std::to_string(++opened_) + ".rtf", "{\\rtf1 " + rtf + "}"));
    ShowPaneOnItsBoard(pane);
    Settle();
    return *ActiveDocument();
  }
  // Lets some time pass, until the pages have done all that they put off: what a page shows, and what a click on it
  // changes, is only there afterwards.
  void Settle() {
    for (int i = 0; i < 4; i++) Wait(400);
  }

  template <class T>
  static T* Find(TWinControl& parent) {  // the first of its kind
    for (TWinControl* child : parent.WindowChildren) {
      T* found = dynamic_cast<T*>(child);
      if (found || (found = Find<T>(*child))) return found;
    }
    return nullptr;
  }
  static std::vector<TControl*> ControlsOf(TWinControl& parent) {  // and of what is in them
    std::vector<TControl*> controls;
    for (int i = 0; i < parent.GetControlCount(); i++) {
      controls.push_back(parent.GetControl(i));
      if (auto* window = dynamic_cast<TWinControl*>(controls.back())) {
        const std::vector<TControl*> inside = ControlsOf(*window);
        controls.insert(controls.end(), inside.begin(), inside.end());
      }
    }
    return controls;
  }
  static TBoardList& ListOf(TPane pane) { return *Find<TBoardList>(*FindPage(pane)); }
  static THyperBox& TextOn(TPane pane) { return *Find<THyperBox>(*FindPage(pane)); }
  static POINT Middle(const RECT& rect) { return {(rect.left + rect.right) / 2, (rect.top + rect.bottom) / 2}; }
  static bool Says(THyperBox& box, std::u16string_view words) {
    std::u16string text = box.GetTextW();
    std::ranges::replace(text, u'\u00A0', u' ');
    std::erase_if(text, [](char16_t c) { return c < u' '; });
    return text.find(words) != std::u16string::npos;
  }

  // A link with this id, wherever it has to be scrolled to.
  static std::optional<POINT> FindLink(THyperBox& box, int id, size_t skipped = 0) {
    std::set<int> seen;
    for (int top = 0; top < std::ssize(box.GetLines()); top += std::max(1, box.GetVisibleLines())) {
      box.SetTopLine(top);
      for (int y = 2; y < box.GetHeight(); y += 6) {
        for (int x = 2; x < box.GetWidth(); x += 6) {
          const THyperBoxHLink* link = box.LinkAtPoint({x, y});
          if (link && link->Id == id && seen.insert(link->Id2).second && seen.size() > skipped) return POINT{x, y};
        }
      }
    }
    return std::nullopt;
  }
  void Follow(THyperBox& box, int id, size_t skipped = 0) {
    const std::optional<POINT> place = FindLink(box, id, skipped);
    ASSERT_TRUE(place) << "no link " << id;
    User.Click(box.GetHandle(), *place);
    Settle();
  }

  // Answers a prompt with each text in turn; gives up when none was taken.
  void AnswerPrompt(int command, const std::vector<std::u16string>& texts) {
    for (const std::u16string& text : texts) {
      User.Later([this, text] {
        User.Key('A', KeyModifiers::Ctrl);
        User.Type(text);
        User.Key(VK_RETURN);
      });
    }
    User.Later([this] { User.Key(VK_ESCAPE); });
    EXPECT_TRUE(ExecuteCommand(command));
    RunMessages();
    Settle();
  }

 private:
  const TViewOptions view_ = ViewOptions;
  const uint32_t flags_ = GeneralOptions.Flags;
  static inline int opened_ = 0;
};
