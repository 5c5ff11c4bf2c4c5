// A document in a window of its own, and the few hot keys that every word processor has.
#pragma once

#include <gtest/gtest.h>

#include "document/model/DocModel.h"
#include "editing/Actions.h"
#include "foundation/core/Host.h"
#include "foundation/core/StartStop.h"
#include "foundation/core/System.h"
#include "platform/TestDriver.h"
#include "tests/helpers/DocBuilder.h"
#include "ui/docwindow/DocForm.h"
#include "ui/docwindow/DocFormHost.h"
#include "ui/framework/App.h"
#include "ui/framework/Host.h"
#include "ui/framework/menus/Menus.h"

// Returning true means that the key is dealt with, also where there was nothing to delete.
struct TTestKeys : TInterfaceHost {
  bool HandleHotKey(TWinControl& control, TWndMessage& message) override {
    auto* form = dynamic_cast<TDocForm*>(&control);
    if (!form || message.Msg != CN_KEYDOWN) return false;
    TDoc& doc = form->Doc;
    if (IsKeyDown(VK_CONTROL) && message.Key() == 'Z') return doc.Undo(), true;
    if (IsKeyDown(VK_CONTROL) && message.Key() == 'A') return doc.SelectStory(), true;
    if (message.Key() == VK_RETURN) return doc.Do.TypeText(u"\r"), true;
    if (message.Key() == VK_BACK || message.Key() == VK_DELETE) {
      if (doc.HasSelection()) return doc.Do.DeleteText(doc.Selection), true;
      TDocPos from = doc.Caret, to = doc.Caret;
      // A paragraph's length counts its mark. With "ab", of length 3, Delete at offset 2 does
      // nothing, as 2 + 1 >= 3, so it joins no paragraphs; Backspace stops only where no position
      // lies in front.
      if (message.Key() == VK_BACK ? !doc.PrevPos(from) : to.Offset + 1 >= doc.GetParLength(to.Par)) return true;
      if (message.Key() == VK_DELETE) to.Offset++;
      doc.Do.DeleteText(TFragment{from, to});
      return true;
    }
    return false;
  }
};

// Runs once, after the last test of the program. Without a test that opened windows there is no
// App and nothing to stop. Menus go before controls, the reverse of how they were started.
class TStopControls : public testing::Environment {
  void TearDown() override {
    if (!App) return;
    StopMenus();
    StopControls();
  }
};
// Being inline, it is one variable for all test files that include this header, so the environment
// is registered once. The test framework owns and deletes it.
inline const testing::Environment* const StopsControls = testing::AddGlobalTestEnvironment(new TStopControls);

class DocFormTest : public testing::Test {
 protected:
  static void SetUpTestSuite() {
    // The framework calls this for each suite derived from the fixture, but the static runs its
    // initializer only the first time.
    static const bool started = [] {
      StartGraphics();
      InitGuiManagers();
      StartDocument();
      StartControls();
      StartMenus();
      static TTestKeys keys;
      SetInterfaceHost(&keys);
      // An exception that arrives here would otherwise not fail the test in which it was thrown.
      App->OnException = [](TComponent*, const std::exception& error) { ADD_FAILURE() << error.what(); };
      return true;
    }();
    (void)started;
  }

  // Opens the window on what the document holds by then.
  void Open(int width = 1000, int height = 700) {
    // Text built beforehand stays; only a document without a first paragraph gets a new one.
    if (Doc.GetParLength(0) == 0) Doc.InitNewDocument();
    Form = std::make_unique<TDocForm>(nullptr, Doc);
    Form->SetBounds(0, 0, width, height);
    Form->Show();
    User.Activate(Form->GetHandle());
    Run();
  }
  void Run() {
    while (!App->Terminated && App->ProcessMessage()) {
    }
  }
  void Key(int key, KeyModifiers modifiers = KeyModifiers::None) {
    User.Key(key, modifiers);
    Run();
  }
  void Type(std::u16string_view text) {
    User.Type(text);
    Run();
  }

  // The point in the window, in the middle of the height of the character at a position.
  POINT PointOf(int par, int32_t offset) {
    // LocatePos finds the line that holds the offset, and the column is then counted from the
    // line's first character. The result follows the current scroll position, so ask again after
    // scrolling.
    TDocPos pos{par, offset, 0, INT32_MAX};
    Doc.LocatePos(pos);
    const TLine& line = *Doc.Pars[par]->Lines[pos.Line];
    const TBox& box = *line.Box;
    const POINT text = box.GetAbsolutePixelPos({box.PixelMargins.left, box.PixelMargins.top});
    return Form->DocToViewPixels({text.x + line.GetPixelX(offset - line.FirstChar),
                                  text.y + Doc.TwipsToPixelsY(line.Top) + line.GetPixelHeight() / 2});
  }
  // One less than the length leaves out the paragraph mark.
  std::u16string Text(int par = 0) { return Doc.GetSpanText({{par, 0}, Doc.GetParLength(par) - 1}); }
  std::u16string Selected() { return Doc.HasSelection() ? Doc.GetRangeText(Doc.Selection[0], stPlain) : u""; }

  TestDriver User;
  // Declared before the form, which refers to it, so that the form is destroyed first.
  TDoc Doc;
  std::unique_ptr<TDocForm> Form;
};
