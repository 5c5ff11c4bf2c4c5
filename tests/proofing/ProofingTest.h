// French documents without windows, and proofing tools that begin anew in a folder of their own.
#pragma once

#include <gtest/gtest.h>
#include <unistd.h>

#include <algorithm>
#include <filesystem>

#include "document/model/StateFlags.h"
#include "formats/Document.h"
#include "foundation/core/Host.h"
#include "foundation/core/StartStop.h"
#include "foundation/core/ValueScope.h"
#include "foundation/files/Environment.h"
#include "foundation/settings/GeneralOptions.h"
#include "foundation/settings/OptionsHolder.h"
#include "foundation/text/Encoding.h"
#include "platform/Files.h"
#include "proofing/LanguageFiles.h"
#include "proofing/Proofing.h"
#include "proofing/autocorrect/LangOptions.h"
#include "tests/helpers/DocBuilder.h"
#include "tests/helpers/Fixtures.h"

// Gives each proofing test fresh settings and tools, and documents that can be written and read as
// short strings. The fixture is the host itself, so message boxes end up in Messages instead of on
// the screen. Settings start before the proofing tools and end after them; Restart saves in
// between, to show what outlives a session. Make and TextOf are each other's inverse.
constexpr int32_t French = 1036, English = 1033, Spanish = 3082, Swahili = 1089;

class ProofingTest : public testing::Test, public THost {
 protected:
  ProofingTest() {
    // Must come before InitSettings, so that settings are looked for in the test's own folder and
    // not in the user's.
    for (const char* name : {"XDG_DATA_HOME", "XDG_CONFIG_HOME"}) setenv(name, folder_.c_str(), 1);
    LanguageFilesFolder = Fixture("dictionaries/");
    SetHost(this);
    InitSettings();
    StartProofing();
  }
  // Takes down in the reverse order of the constructor; the folder goes last, when nothing writes
  // to it any more.
  ~ProofingTest() override {
    StopProofing();
    DoneSettings();
    SetHost(nullptr);
    std::filesystem::remove_all(folder_);
  }

  void Restart() {
    // Without this, options changed by the test would be lost when the settings are read again.
    GetOptionsHolder().Save();
    StopProofing();
    InitSettings();
    StartProofing();
  }

  TModalResult ShowMessageBox(std::string_view text, TMessageKind, TMessageButtons) override {
    Messages.emplace_back(text);
    return mrOk;
  }
  bool GoesOnBehind(std::u16string_view word, std::u16string_view next, int language) override {
    return GetAutocorrectManager().GetLangOptions(language).GoesOnBehind(word, next);
  }

  // In both directions "|" ends a paragraph, "~" is a no-break space and "¬" an optional hyphen.
  static std::unique_ptr<TDoc> Make(std::string_view text, int32_t language = French) {
    auto doc = std::make_unique<TDoc>();
    doc->StateFlags.set(sfOffscreen);
    TDocBuilder builder(*doc);
    // The added "|" closes the last paragraph: "a|b" makes two paragraphs, "a|" makes "a" and an
    // empty one.
    for (const char16_t c : Utf8ToWide(text) + u'|') {
      builder.Format({{cpLanguage, language}});
      if (c == u'|')
        builder.Par();
      else if (c == u'~')
        builder.Special(scNoBreakSpace);
      else if (c == u'¬')
        builder.Special(scOptionalHyphen);
      else
        builder.Text({&c, 1});
    }
    doc->SetCaretAt(0, 0);
    return doc;
  }
  static std::string TextOf(TDoc& doc) {
    std::u16string text;
    for (int par = 0; par <= doc.GetStoryEnd(stEndnotes); par++) text += doc.Pars[par]->GetText();
    // Drops the mark that Make added, so "a|b" comes back as "a|b".
    text.pop_back();
    for (char16_t& c : text) c = c == scParEnd ? u'|' : c == scNoBreakSpace ? u'~' : c == scOptionalHyphen ? u'¬' : c;
    return WideToUtf8(text);
  }

  std::vector<std::string> Messages;

 private:
  // The process number keeps test programs that run side by side out of each other's folder.
  const std::filesystem::path folder_ =
      std::filesystem::temp_directory_path() / ("veltrano-proofing-" + std::to_string(getpid()));
  const TValueScope<uint16_t> spelling_{GeneralOptions.SCFlags, GeneralOptions.SCFlags};
};
