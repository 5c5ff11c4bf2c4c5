// The main function of the benchmarks that need the whole program: it has folders of its own, and no screen.
#pragma once

#include <benchmark/benchmark.h>
#include <unistd.h>

#include <filesystem>

#include "foundation/core/StartStop.h"
#include "shell/Program.h"
#include "shell/documents/DocDispatcher.h"
#include "shell/window/MainForm.h"
#include "ui/framework/App.h"

// prepare gets the folder, and opens the documents.
inline void RunShellBenchmarks(int argc, char** argv, void (*prepare)(const std::filesystem::path& folder)) {
  const auto folder = std::filesystem::temp_directory_path() / ("veltrano-bench-" + std::to_string(getpid()));
  std::filesystem::create_directories(folder);
  std::filesystem::permissions(folder, std::filesystem::perms::owner_all);
  for (const char* name : {"XDG_DATA_HOME", "XDG_CONFIG_HOME", "XDG_RUNTIME_DIR", "HOME"})
    setenv(name, folder.c_str(), 1);
  StartWindowsUnit();
  StartProgram();
  {
    TDocDispatcher documents;
    TMainForm form;
    form.StartupEnded();
    prepare(folder);
    benchmark::Initialize(&argc, argv);
    benchmark::RunSpecifiedBenchmarks();
    for (TDoc* doc : documents.Docs) doc->Modified = false;
    documents.CloseAll();
    App->ProcessMessages();
  }
  StopProgram();
  std::filesystem::remove_all(folder);
}
