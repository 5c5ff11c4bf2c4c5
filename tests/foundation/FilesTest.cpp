/*
 * Checks how file names, sizes, paths and web addresses are turned into text and back, and what
 * happens when a link is followed. Most tests compare tables of input and expected output. Those
 * on links put in a host that records questions and answers no, or a script in place of the
 * desktop's opener, so nothing is really opened.
 */
#include "foundation/files/Files.h"

#include <gtest/gtest.h>

#include <filesystem>

#include "foundation/core/Host.h"
#include "foundation/settings/FileOptions.h"
#include "foundation/settings/GeneralOptions.h"
#include "foundation/streams/Streams.h"
#include "platform/Files.h"

namespace {

TEST(FileTexts, Sizes) {
  // Units go by 1024: 100000 bytes are 97.7 and become 98 Ko. Whole megabytes lose their decimals,
  // but 16777215 is one byte short of 16 Mo and so keeps them, even though they round to 00.
  const std::pair<int64_t, std::u16string_view> cases[] = {
      {65534, u"65 534 octets"}, {2097152, u"2 Mo"}, {100000, u"98 Ko"}, {16777215, u"16,00 Mo"}, {0, u"0 octets"}};
  for (const auto& [bytes, text] : cases) EXPECT_EQ(FormatSizeText(bytes), text) << bytes;
}

TEST(FileTexts, NamesAndMasks) {
  EXPECT_EQ(ExtractFileExt(u"/a.b/c"), u"");
  EXPECT_EQ(ExtractFileExt(u"/a/c.tar.gz"), u".gz");
  // A dot in a title or a date starts no extension, or " Dupré" and "95" would be cut off as such.
  for (const std::u16string_view name : {u"Lettre à M. Dupré", u"PV 12.4.95"}) EXPECT_EQ(ExtractFileExt(name), u"");
  EXPECT_EQ(ChangeFileExt(u"/a.b/c.rtf", u".txt"), u"/a.b/c.txt");
  EXPECT_EQ(StripInvalidFileNameChars(u"a<b>:\"c\"/d|\n?"), u"abcd");
  // The two results are joined: a lone dash gets a blank after it, and an ampersand is doubled so
  // that it shows as itself.
  EXPECT_EQ(EscapeCaption("-") + EscapeCaption("a&b"), "- a&&b");
  const struct {
    std::u16string_view Name, Mask;
    bool Matches;
  } masks[] = {{u"a.RTF", u"*.rtf", true},    {u"a.rtf.bak", u"*.rtf", false},
               {u"abc", u"*.*", true},        {u"abcbc", u"a*bc", true},
               {u"ab", u"a?b", false},        {u"", u"*", true},
               {u"xaaaaab", u"*a*a*b", true}, {u"a", u"", false}};
  // The mask must cover the whole name, so *.rtf fails on a.rtf.bak, while *.* also takes names
  // without a dot. In abcbc the star must give up the first bc and try again with the last. A
  // failure prints the row's index.
  for (const auto& m : masks) EXPECT_EQ(MatchesMask(m.Name, m.Mask), m.Matches) << &m - masks;
}

TEST(FileTexts, ShortenedPaths) {
  // Each character counts as 1, so the widths below are plain lengths. The path has 34 characters
  // and fits into 40. For 30, keeping /zoe would need 31, so it goes too and 27 remain.
  const auto shorten = [](std::u16string_view path, int width) {
    return ShortenPath(
        path, [](std::u16string_view text) { return static_cast<int>(text.size()); }, width, true);
  };
  const std::u16string_view path = u"/home/zoe/lettres/2024/facture.rtf";
  EXPECT_EQ(shorten(path, 40), path);
  EXPECT_EQ(shorten(path, 30), u"/…/lettres/2024/facture.rtf");
  EXPECT_EQ(shorten(path, 14), u"/…/facture.rtf");
  // When even the file name is too wide, its middle is cut, but the beginning and the extension
  // stay, whatever the width.
  EXPECT_EQ(shorten(path, 0), u"/…/factu…e.rtf");
  GeneralOptions.Flags &= ~gfFullFileNames;
  // The text measures 0, so lack of room is not the reason for dropping the folders; the cleared
  // flag is.
  EXPECT_EQ(ShortenPath(
                path, [](std::u16string_view) { return 0; }, 1),
            u"facture.rtf");
}

TEST(Urls, PartsOfAnAddress) {
  // Outer blanks are dropped, the scheme becomes lower case and the path loses its first slash.
  const TURLComponents url = ParseUrl(u" HTTP://www.exemple.fr/a/b;p?q=1#f ");
  EXPECT_EQ(url.Scheme + u"|" + url.Host + u"|" + url.Path + u"|" + url.Params + u"|" + url.Query + u"|" + url.Fragment,
            u"http|www.exemple.fr|a/b|p|q=1|f");
  EXPECT_EQ(ParseUrl(u"//exemple.fr").Scheme, u"http");
  // Without a scheme or a double slash nothing marks a host, so all of it counts as path.
  EXPECT_EQ(ParseUrl(u"www.exemple.fr/a").Path, u"www.exemple.fr/a");
}

TEST(Urls, Resolving) {
  const struct {
    std::u16string_view Base, Relative, Result;
  } cases[] = {
      {u"http://h/a/b/c.html", u"../d.html", u"http://h/a/d.html"},
      {u"http://h/a/b/c.html", u"#x", u"http://h/a/b/c.html#x"},
      {u"http://h/a/b.html", u"/d", u"http://h/d"},
      {u"http://h/a/b.html", u"./../../../d", u"http://h/d"},
      {u"http://h/a/b.html", u"mailto:x@y.fr", u"mailto:x@y.fr"},
      {u"http://h/a/b", u"tel:+33102030405", u"tel:+33102030405"},
      {u"file:///home/zoe/a", u"whatsapp://send?text=a", u"whatsapp://send?text=a"},
      {u"http://h/a/b", u"c/d:e", u"http://h/a/c/d:e"},
      {u"http://h/a?q", u"?r", u"http://h/a?r"},
      {u"file:///home/zoe/page.html", u"images/a.png", u"file:///home/zoe/images/a.png"},
      {u"/home/zoe/page.html", u"a.png", u"/home/zoe/a.png"},
      {u"", u"a", u"a"},
      {u"http://h/a", u"", u"http://h/a"},
  };
  // Surplus ".." steps stop at the root, as in ./../../../d. A colon marks a scheme only before
  // the first slash: tel:+33 stands by itself, but c/d:e is a relative path.
  for (const auto& c : cases) EXPECT_EQ(ResolveUrl(c.Base, c.Relative), c.Result) << &c - cases;
}

TEST(Urls, FilesAsAddresses) {
  const std::u16string path = u"/home/zoé/à 100 %.rtf";
  EXPECT_EQ(FileToUrl(path), "file:///home/zo%C3%A9/%C3%A0%20100%20%25.rtf");
  EXPECT_EQ(UrlToFile(u"file:///home/zo%C3%A9/%C3%A0%20100%20%25.rtf"), path);
  // An address that names a host is no local file. A %00 is refused because a zero character would
  // end the path early in system calls.
  EXPECT_EQ(UrlToFile(u"file://serveur/x"), u"");
  EXPECT_EQ(UrlToFile(u"file:///a%00b"), u"");
  EXPECT_EQ(UrlToFile(u"http://h/x"), u"");
}

TEST(Urls, WhatLooksLikeAnAddress) {
  // Without www the ending decides, which separates exemple.fr from lettre.rtf. An @ after a slash
  // belongs to a folder or file name and makes no mail address.
  const std::pair<std::u16string_view, bool> cases[] = {{u"www.exemple.xyz", true},
                                                        {u"exemple.fr", true},
                                                        {u"zoe@exemple.xyz", true},
                                                        {u"lettre.rtf", false},
                                                        {u"/home/zoe@travail/lettre.rtf", false},
                                                        {u"archives/notes@2024.rtf", false},
                                                        {u"http://x", false},
                                                        {u"M. Dupont.fr", true},
                                                        {u"", false},
                                                        {u"ftp://1.2.3.4", true}};
  for (const auto& [text, looks] : cases) EXPECT_EQ(LooksLikeWebAddress(text), looks);
  EXPECT_EQ(AddHttpIfMissing(u"www.a.fr"), u"http://www.a.fr");
  EXPECT_EQ(AddHttpIfMissing(u"https://a.fr"), u"https://a.fr");
}

// A host that notes what it is asked, and answers no.
struct TCarefulHost : THost {
  TCarefulHost() { SetHost(this); }
  ~TCarefulHost() override { SetHost(nullptr); }
  int ShowOptionalMessageBox(TOptionalMessage message, std::string_view text, TMessageKind, TMessageButtons) override {
    // Notes the number of the message and its first line, closed by a bar, so that one string
    // shows which questions came and in what order.
    Questions += std::to_string(message) + std::string(text.substr(0, text.find('\r'))) + "|";
    return 7;
  }
  // Acts as if /open.rtf were open already; following a link to it therefore raises no question.
  bool ActivateDocument(std::u16string_view fileName) override { return fileName == u"/open.rtf"; }
  bool OpenDocument(std::u16string_view fileName) override {
    Opened = fileName;
    return true;
  }
  std::string Questions;
  std::u16string Opened;
};

TEST(Urls, LinksThatCouldDoHarmAreAskedAbout) {
  TCarefulHost host;
  for (const std::u16string_view target :
       {u"/x/a.sh", u"file:///x/www.prog.com", u"/x/a.desktop", u"/x/b.pl", u"/open.rtf", u" ", u"/x/c.docx"}) {
    OpenHyperlink(target);
  }
  EXPECT_EQ(host.Questions,
            "11Ouverture de /x/a.sh|11Ouverture de /x/www.prog.com|11Ouverture de /x/a.desktop|11Ouverture de /x/b.pl|"
            "11Ouverture de /x/c.docx|");
  for (const std::u16string_view own : {u"/x/a.COD", u"/x/a.vdpr"}) {  // no other program opens them
    OpenHyperlink(own);
    EXPECT_EQ(host.Opened, own);
  }
  // With this flag a linked document is opened here without the question that c.docx raised above.
  LoadSaveOptions.Flags |= lfOpenLinkedDocs;
  OpenHyperlink(u"file:///x/d.docx");
  EXPECT_EQ(host.Opened, u"/x/d.docx");
  LoadSaveOptions.Flags &= ~lfOpenLinkedDocs;
}

TEST(Urls, OnlyKnownSchemesReachTheDesktop) {
  TCarefulHost host;
  const std::u16string folder = CreatePrivateFolder(GetUserFolder(TUserFolder::Temporary), u"VelTest") + u"/";
  const std::u16string desktop = folder + u"xdg-open";
  // The script appends its argument to a log beside itself, so the log shows exactly which links
  // were passed on.
  SaveFileBytes(desktop, "#!/bin/sh\necho \"$1\" >>\"$0.log\"\n");
  std::filesystem::permissions(NativePath(desktop), std::filesystem::perms::owner_all);
  // Copied into a string, because the pointer from getenv may no longer hold once setenv changes
  // the variable.
  const std::string path = getenv("PATH");
  // The folder comes first in the path, so this script is found before any real xdg-open.
  setenv("PATH", (NativePath(folder) + ":" + path).c_str(), 1);
  for (const std::u16string_view link : {u"outil://x/a.pdf", u"http://localhost/a.pdf"}) OpenHyperlink(link);
  setenv("PATH", path.c_str(), 1);
  EXPECT_EQ(LoadFileBytes(desktop + u".log"), "http://localhost/a.pdf\n");
}

TEST(Shortcuts, LeadToTheirTarget) {
  const std::u16string folder = CreatePrivateFolder(GetUserFolder(TUserFolder::Temporary), u"VelTest") + u"/";
  const std::u16string link = folder + u"a" + std::u16string(ShortcutExtension);
  // The line break, the blank and the percent sign all have a meaning in a shortcut file and must
  // come back unchanged.
  CreateShortcut(link, u"/home/zoé/à\n100 %.rtf", u"x\\y");
  EXPECT_TRUE(IsShortcutFile(link));
  EXPECT_EQ(ResolveShortcut(link), u"/home/zoé/à\n100 %.rtf");
  SaveFileBytes(link, "[Desktop Entry]\r\nType=Link\r\nURL=file:///a%20b\r\n");
  EXPECT_EQ(ResolveShortcut(link), u"/a b");
  SaveFileBytes(link, "[Desktop Entry]\nType=Application\nExec=rm -rf /\n");
  // An entry of the type Application names a command and no target, so the shortcut resolves to
  // itself.
  EXPECT_EQ(ResolveShortcut(link), link);
  // The value runs to the end of the line, with the second equals sign in it.
  EXPECT_EQ(ReadUrlShortcut("[InternetShortcut]\r\nURL=http://a.fr/?b=c\r\n"), u"http://a.fr/?b=c");
  DeleteFolderTree(folder);
}

}  // namespace
