// The framework, started once for the test program, and a loop that runs until the driver's steps are done.
#pragma once

#include <gtest/gtest.h>

#include "foundation/core/System.h"
#include "platform/TestDriver.h"
#include "ui/framework/App.h"
#include "ui/framework/forms/Forms.h"
#include "ui/framework/menus/Menus.h"

class TProgram : public testing::Environment {
 public:
  void SetUp() override {
    StartGraphics();
    StartControls();
    StartMenus();
  }
  void TearDown() override {
    StopMenus();
    StopControls();
    StopGraphics();
  }
};

class FrameworkTest : public testing::Test {
 protected:
  void Run() {
    while (!App->Terminated && App->ProcessMessage()) {
    }
  }

  TestDriver User;
};

// A control that can take the focus and says what happens to it.
class TProbe : public TCustomControl {
 public:
  explicit TProbe(TWinControl* parent, std::string name, std::vector<std::string>& log) : TCustomControl(parent) {
    SetTabStop(true);
    SetSize(60, 20);
    SetParent(parent);
    OnEnter = [name, &log](TComponent*) { log.push_back("enter " + name); };
    OnExit = [name, &log](TComponent*) { log.push_back("exit " + name); };
    OnClick = [name, &log](TComponent*) { log.push_back("click " + name); };
  }
};
