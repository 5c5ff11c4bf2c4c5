// Answers the questions of the program, and remembers them.
#pragma once

#include <string>
#include <vector>

#include "foundation/core/Host.h"

struct TAnswers : THost {
  // Before is taken from Host() ahead of SetHost, so that the destructor can put the former host
  // back. Nested objects must therefore end in reverse order.
  explicit TAnswers(std::vector<int> answers) : Next(std::move(answers)), Before(Host()) { SetHost(this); }
  ~TAnswers() override { SetHost(&Before); }
  int ShowMessageBox(std::string_view text, TMessageKind kind, TMessageButtons buttons) override {
    Asked.emplace_back(text);
    // Answers are used up from the front, one for each question; when none is left, the answer is
    // mrCancel. The question is recorded either way.
    if (Next.empty()) return mrCancel;
    const int answer = Next.front();
    Next.erase(Next.begin());
    return answer;
  }
  int ShowOptionalMessageBox(TOptionalMessage message, std::string_view text, TMessageKind kind,
                             TMessageButtons buttons) override {
    return ShowMessageBox(text, kind, buttons);
  }
  void RequestUIUpdate() override { Before.RequestUIUpdate(); }
  bool IsDocumentOpen(std::u16string_view fileName) override { return Before.IsDocumentOpen(fileName); }
  std::u16string NewDocumentFolder() override { return Before.NewDocumentFolder(); }
  std::vector<std::string> Asked;
  std::vector<int> Next;
  THost& Before;
};
