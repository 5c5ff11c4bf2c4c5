// The shell as the program makes it, with folders of its own, driven by a user who needs no screen.
#pragma once

#include <gtest/gtest.h>

#include <cstdlib>
#include <filesystem>

#include "document/model/DocModel.h"
#include "foundation/core/Host.h"
#include "foundation/core/StartStop.h"
#include "foundation/settings/GeneralOptions.h"
#include "foundation/settings/OptionsHolder.h"
#include "foundation/settings/ToolOptions.h"
#include "foundation/settings/ViewOptions.h"
#include "platform/TestDriver.h"
#include "proofing/LanguageFiles.h"
#include "proofing/autocorrect/Autocorrect.h"
#include "shell/Program.h"
#include "shell/ShellHosts.h"
#include "shell/documents/DocDispatcher.h"
#include "shell/window/MainForm.h"
#include "tests/helpers/Answers.h"
#include "tests/helpers/Fixtures.h"
#include "tests/helpers/PrintPositions.h"
#include "ui/framework/App.h"
#include "ui/framework/menus/Menus.h"

class ShellTest : public testing::Test {
 protected:
  static void SetUpTestSuite() {
    Folder = std::filesystem::temp_directory_path() / ("veltrano-shell-" + std::to_string(getpid()));
    std::filesystem::create_directories(Folder);
    std::filesystem::permissions(Folder, std::filesystem::perms::owner_all);
    for (const char* name : {"XDG_DATA_HOME", "XDG_CONFIG_HOME", "XDG_RUNTIME_DIR", "HOME"})
      setenv(name, Folder.c_str(), 1);
    if (std::getenv("DARK")) {  // for pictures: see tests/helpers/InspectDialogs.cpp
      std::filesystem::create_directories(Folder / "gtk-3.0");
      WriteFile("gtk-3.0/settings.ini", "gtk-application-prefer-dark-theme=true\n");
    }
    LanguageFilesFolder = Fixture("dictionaries/");
    StartWindowsUnit();
    StartProgram();
    // Text stays as it is typed, and nothing checks it: ProofingTest.cpp switches these on again.
    AutocorrectOptions.Flags &= ~acWhileTyping;
    GeneralOptions.SCFlags &= ~scCheckWhileTyping;
  }
  static void TearDownTestSuite() {
    StopProgram();
    std::filesystem::remove_all(Folder);
  }

  void SetUp() override {
    Form.Background.Clock = [] { return Time; };
    ViewOptions.ControlBoardShown = false;  // for the tests that are about it
    Form.StartupEnded();
    User.Activate(Form.GetHandle());
    App->ProcessMessages();
  }
  void TearDown() override {
    Documents.CloseAll();
    User.Activate(nullptr);  // else the next program of this process would never hear that it is the active one
    App->ProcessMessages();
  }

  // The user does nothing for so long.
  void Wait(uint64_t milliseconds = 0) {
    App->ProcessMessages();
    App->OnIdle();
    Time += milliseconds;
    for (int i = 0; i < 2; i++) {  // work asks for an update, an update for a count
      App->OnIdle();
      App->ProcessMessages();
    }
  }

  // What the user would read.
  static std::u16string TextOf(TDoc& doc) { return doc.GetRangeText(doc.GetMainTextRange(), stPlain); }

  static std::u16string WriteFile(const std::string& name, std::string_view bytes) {
    const std::u16string path = PathFromNative((Folder / name).string());
    SaveFileBytes(path, bytes);
    return path;
  }

  static inline std::filesystem::path Folder;
  static inline uint64_t Time = 1;  // of the work in the background
  TDocDispatcher Documents;
  TMainForm Form;
  TestDriver User;
};
