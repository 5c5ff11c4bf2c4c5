// Downloads and updates, from a server on this machine.
#include <sodium.h>

#include "commands/CommandTable.h"
#include "editing/Actions.h"
#include "foundation/core/Restart.h"
#include "foundation/core/ValueScope.h"
#include "foundation/files/Environment.h"
#include "foundation/net/Download.h"
#include "foundation/settings/GeneralOptions.h"
#include "platform/Signatures.h"
#include "platform/System.h"
#include "shell/updates/Site.h"
#include "shell/updates/UpdateCheck.h"
#include "shell/updates/UpdateDescription.h"
#include "tests/helpers/WebServer.h"
#include "tests/shell/desktop/Controls.h"
#include "ui/HelpCommandIds.h"

// The first answer breaks off after 1 MB of 5, and the question that follows is answered with
// Retry. The second request must then start at 1 MB, and what ends up in the target must be the
// file as the server has it at that time, even if it has changed meanwhile.
TEST_F(ShellTest, ADownloadGoesOnWhereItBrokeOff) {
  constexpr size_t mega = 1 << 20;
  std::string file(5 * mega, 0), other(4 * mega, 'x');
  // A period of 251 does not divide the megabyte: the byte at 1 MB is 149, not 0. A piece written
  // at the wrong place therefore shows in the comparison.
  for (size_t i = 0; i < file.size(); i++) file[i] = static_cast<char>(i % 251);
  // A server that ignores ranges sends the whole file at the second request, so no third is
  // needed. When the file has become another one, the part already there is useless, and a third
  // request starts again from 0.
  const struct {
    const std::string& Then;
    bool KnowsRanges;
    std::vector<size_t> Asked;
  } cases[] = {{file, true, {0, mega}}, {file, false, {0, mega}}, {other, true, {0, mega, 0}}};
  for (const auto& each : cases) {
    std::vector<size_t> asked;
    const std::u16string target = WriteFile("reçu", "");
    {
      TWebServer server([&](const std::string&, size_t from) {
        asked.push_back(from);
        // The request has been counted just above, so only the very first one goes on to the
        // broken answer.
        if (asked.size() > 1) return TWebServer::Reply(each.Then, each.KnowsRanges ? from : 0);
        const std::string whole = TWebServer::Reply(file);
        return whole.substr(0, whole.size() - 4 * mega);
      });
      TAnswers answers({mrRetry});
      EXPECT_TRUE(HttpDownloadFile({server.Address + u"/a", target}));
    }
    EXPECT_EQ(asked, each.Asked);
    // Compared inside EXPECT_TRUE, so that a failure does not print megabytes.
    EXPECT_TRUE(LoadFileBytes(target) == each.Then);
  }
}

TEST_F(ShellTest, ADownloadThatFailsLeavesNoFile) {
  TWebServer server([](const std::string& path, size_t) -> std::string {
    // No length is announced, so the limit of 1000 bytes can only be noticed while the data
    // arrives.
    if (path == "/endless") return "HTTP/1.1 200 \r\n\r\n" + std::string(2000, 'x');
    if (path == "/local") return "HTTP/1.1 302 \r\nLocation: file:///etc/passwd\r\n\r\n";
    return path == "/missing" ? TWebServer::NotFound : TWebServer::Reply("bonjour");
  });
  const std::u16string target = WriteFile("reçu", "");
  std::u16string named = server.Address;
  named.replace(7, 9, u"localhost");
  // The handler would answer the last two addresses with a short, good reply, so it is the address
  // that gets them refused. In the last one everything before the @ is user information, and the
  // host is localhost.
  for (const std::u16string& address : {server.Address + u"/missing", server.Address + u"/endless",
                                        server.Address + u"/local", named + u"/", server.Address + u"@localhost/"}) {
    EXPECT_FALSE(HttpDownloadFile({address, target, true, true, 1000})) << WideToUtf8(address);
    EXPECT_FALSE(GetFileInfo(target).Exists);
  }
  // The same reply is accepted when no limit is given.
  EXPECT_TRUE(HttpDownloadFile({server.Address + u"/endless", target}));
  EXPECT_EQ(GetFileInfo(target).Size, 2000);
}

namespace {

const std::string Installer = "#!/bin/sh\nprintf %s \"$1\" >\"$HOME/installed\"\n";
// Must stay below Installer, whose hash it takes while the constants of this file are initialised
// in order. The double bar in the details stands for a line break, as the next test shows.
const std::string Description =
    "[General]\r\nUpdate_Count=3\r\nUpdate_URL=setup\r\nUpdate_SHA256=" + Sha256(Installer) +
    "\r\nDetails_URL=file:///bin/"
    "sh\r\n[Update_1]\r\nVersion=4.3.9.0\r\nDetails=vieux\r\n[Update_2]\r\nVersion=4.3.9.5\r\n"
    "Details=un||deux\r\n[Update_3]\r\nVersion=4.4.0.0\r\nRelease_Date=20270131\r\nDetails=neuf\r\n";

}  // namespace

TEST(Updates, NewerVersionsAreListedNewestFirst) {
  const TUpdate update = ReadUpdateDescription(Description);
  EXPECT_EQ(update.Version, u"4.4.0.0");
  EXPECT_EQ(update.Changes, u"Version 4.4.0.0 (sortie le " + ShortDateText(46418) +
                                u")\r\n-------\r\nneuf\r\n\r\nVersion 4.3.9.5 (sortie le " + ShortDateText(0) +
                                u")\r\n-------\r\nun\r\ndeux\r\n\r\n");
  EXPECT_EQ(update.DetailsAddress, u"");
}

TEST_F(ShellTest, OnlyASignedInstallerIsRun) {
  GeneralOptions.LastChkForUpd = 0;
  const TValueScope<TSite> none(Site, {});
  // A last check at 0 would be due, as the loop below shows, so here it is the empty site that
  // prevents it.
  EXPECT_FALSE(IsCommandEnabled(cmUpdate) || IsCommandEnabled(cmWebSite) || IsUpdateCheckDue());

  unsigned char key[crypto_sign_PUBLICKEYBYTES], secret[crypto_sign_SECRETKEYBYTES], signature[crypto_sign_BYTES];
  // sodium_init gives 1 if it has run before, which is no failure.
  ASSERT_GE(sodium_init(), 0);
  crypto_sign_keypair(key, secret);
  crypto_sign_detached(signature, nullptr, reinterpret_cast<const uint8_t*>(Description.data()), Description.size(),
                       secret);
  // First the description is altered, then the installer, and last nothing, since no path is
  // empty. The good round must come last, because its restart command is run after the loop.
  for (const std::string changed : {"/update_veltrano_fr.txt", "/setup", ""}) {
    SCOPED_TRACE(changed);
    TWebServer server([&](const std::string& path, size_t) {
      std::string file = path == "/setup"         ? Installer
                         : path.ends_with(".sig") ? std::string(std::begin(signature), std::end(signature))
                                                  : Description;
      // Flips the lowest bit of the third byte from the end, only in the file named by changed: in
      // the installer "installed" becomes "installee". The signature was made from the unaltered
      // description, and the hash from the unaltered installer.
      file[file.size() - 3] ^= path == changed;
      return TWebServer::Reply(file);
    });
    char digits[2 * sizeof key + 1];
    Site = {server.Address, sodium_bin2hex(digits, sizeof digits, key, sizeof key)};
    GeneralOptions.LastChkForUpd = 0;
    EXPECT_TRUE(IsUpdateCheckDue());

    TAnswers answers({mrOk});
    std::string shown;
    EXPECT_EQ(PressOnUntilDone(shown, RunUpdateCheck), changed.empty());
    // An altered description is refused before its version is shown; an altered installer is
    // noticed only after that.
    EXPECT_EQ(shown.find("La version 4.4.0.0") == shown.npos, changed.ends_with(".txt"));
    ASSERT_EQ(answers.Asked.size(), 1u);
    EXPECT_EQ(answers.Asked[0].find("altérés") == shown.npos, changed.empty());
    ASSERT_EQ(GetRestartCommand().empty(), !changed.empty());
    // A check that failed counts as made too, so it is not repeated at once.
    EXPECT_FALSE(IsUpdateCheckDue());
  }
  // The installer has to survive this, since it is run on the next line.
  DeleteTempFiles();
  EXPECT_EQ(RunProgram(GetRestartCommand()), 0);
  EXPECT_EQ(LoadFileBytes(PathFromNative((Folder / "installed").native())), "-d" + NativePath(ProgramFolder));

  // The unsaved text makes Quit ask. Once that is cancelled, the restart command must be gone, or
  // a later exit would still start the installer.
  Documents.NewDocument()->Do.TypeText(u"à garder");
  TAnswers refusal({mrCancel});
  CommandHost.Quit();
  EXPECT_TRUE(GetRestartCommand().empty());
}
