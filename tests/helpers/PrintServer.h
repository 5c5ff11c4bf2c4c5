// A print server of the test's own on this machine, with two queues that keep their jobs: "duplex" prints both sides
// and has no borders, "PDF" prints one side and leaves 10 mm.
#pragma once

#include <sys/prctl.h>
#include <sys/wait.h>
#include <unistd.h>

#include <csignal>
#include <filesystem>
#include <fstream>
#include <regex>
#include <string>
#include <vector>

#include "platform/printing/Spooler.h"

// Runs a cupsd process that has its configuration, spool and socket in a temporary folder, and
// points the CUPS clients of this process at it through CUPS_SERVER. The constructor waits for the
// server to answer before it adds the queues; TakeJobs then reads what was printed from the spool
// files and asks the server for the attributes. The folder is named after the process id, so one
// process should have one of these at a time. SpoolerPatience and CUPS_SERVER keep their new
// values when it is gone.
class TPrintServer {
 public:
  TPrintServer() {
    SpoolerPatience = std::chrono::minutes(5);  // a busy machine lets it wait
    for (const char* name : {"spool", "cache", "state", "tmp"}) std::filesystem::create_directories(folder_ / name);
    const std::string here = folder_.string();
    // PreserveJobFiles matters to TakeJobs, which reads the document files of jobs.
    // JobPrivateValues none lets it see the attributes as well.
    std::ofstream(folder_ / "cupsd.conf") << "Listen " << socket_ << "\nBrowsing No\nPreserveJobFiles Yes\n"
                                          << "DefaultAuthType None\n<Policy default>\nJobPrivateValues none\n"
                                          << "<Limit All>\nOrder deny,allow\n</Limit>\n</Policy>\n";
    std::ofstream(folder_ / "cups-files.conf")
        << "FileDevice Yes\nServerRoot " << here << "\nRequestRoot " << here << "/spool\nCacheDir " << here
        << "/cache\nStateDir " << here << "/state\nTempDir " << here << "/tmp\nErrorLog " << here << "/log\nAccessLog "
        << here << "/access\nPageLog " << here << "/pages\nPrintcap " << here << "/printcap\n";
    if ((Process = fork()) == 0) {
      // The server goes when its parent does, even if a crash keeps the destructor from running.
      prctl(PR_SET_PDEATHSIG, SIGKILL);
      // With -f the server stays in the foreground, so Process is the server itself and can be
      // killed and waited for.
      execl("/usr/sbin/cupsd", "cupsd", "-f", "-c", (here + "/cupsd.conf").c_str(), "-s",
            (here + "/cups-files.conf").c_str(), nullptr);
      // Reached only if execl failed. _exit leaves out the exit handlers and buffers that the
      // child has inherited from the tests.
      _exit(1);
    }
    setenv("CUPS_SERVER", socket_.c_str(), 1);
    // Up to 600 tries with 100 ms between them, so a minute or more. LC_ALL=C keeps the answer in
    // English, which the search relies on.
    for (int i = 0; i < 600 && Run("LC_ALL=C lpstat -r").find("is running") == std::string::npos; i++) usleep(100'000);
    AddQueue("duplex", true, 0);
    AddQueue("PDF", false, 10);
  }
  ~TPrintServer() {
    // The server has to be gone before its folder is removed, or it could still write there.
    kill(Process, SIGKILL);
    waitpid(Process, nullptr, 0);
    std::filesystem::remove_all(folder_);
  }

  // Gives what the command writes to its standard output, and an empty text if it can't be
  // started. The longer PATH is for tools such as lpadmin that ordinary users may not have in
  // theirs.
  static std::string Run(const std::string& command) {
    std::string text;
    FILE* pipe = popen(("PATH=$PATH:/usr/sbin; " + command).c_str(), "r");
    for (int c; pipe && (c = fgetc(pipe)) != EOF;) text += static_cast<char>(c);
    if (pipe) pclose(pipe);
    return text;
  }

  struct TJob {
    std::string File;
    std::string Pages;  // the words of each, "-" for a blank one
    std::string Attributes;
    // Finds a line such as " copies (integer) = 2" in the attributes and gives "2". The value ends
    // at the first white space; an option that isn't there gives an empty text.
    std::string Option(const std::string& name) const {
      std::smatch found;
      return std::regex_search(Attributes, found, std::regex(" " + name + R"( \(\w+\) = (\S+))")) ? found.str(1) : "";
    }
  };
  // The jobs that have come since the last call.
  std::vector<TJob> TakeJobs() {
    // The socket's path takes the place of the host in the address, so its slashes have to be
    // escaped.
    const std::string server = std::regex_replace(socket_, std::regex("/"), "%2F");
    std::vector<TJob> jobs;
    for (;; taken_++) {
      const std::string id = std::to_string(taken_ + 1);
      // Job 12 has its first document in spool/d00012-001. The first number without a file ends
      // the search, and taken_ stays there for the next call.
      TJob job{folder_ / "spool" / ("d" + std::string(5 - id.size(), '0') + id + "-001")};
      if (!std::filesystem::exists(job.File)) return jobs;
      job.Attributes = Run("ipptool -tv ipp://" + server + "/jobs/" + id + " get-job-attributes.test");
      // Page ends become line ends, so each page is one line; an empty line becomes "-", and xargs
      // joins them with single spaces. A page with "Un" and a blank one give "Un -".
      job.Pages = Run("pdftotext " + job.File + R"( - | tr '\n\f' ' \n' | sed 's/^ *$/-/' | xargs | tr -d '\n')");
      jobs.push_back(job);
    }
  }

  pid_t Process;

 private:
  void AddQueue(const std::string& name, bool duplex, double millimetres) {
    const std::string file = folder_ / (name + ".ppd");
    std::ofstream ppd(file);
    ppd << "*PPD-Adobe: \"4.3\"\n*FormatVersion: \"4.3\"\n*LanguageVersion: English\n*LanguageEncoding: ISOLatin1\n"
           "*ModelName: \"Essai\"\n*NickName: \"Essai\"\n*cupsFilter2: \"application/pdf application/pdf 0 -\"\n";
    const std::tuple<const char*, double, double> papers[] = {{"A4", 595, 842}, {"A5", 420, 595}, {"EnvDL", 312, 624}};
    for (const char* option : {"PageSize", "PageRegion"}) {
      ppd << "*OpenUI *" << option << ": PickOne\n*Default" << option << ": A4\n";
      for (const auto& [paper, width, height] : papers) ppd << "*" << option << " " << paper << ": \"\"\n";
      ppd << "*CloseUI: *" << option << "\n";
    }
    // Points from millimetres: 10 mm are 28.35 points, so A4 can be printed on from 28.35 to
    // 566.65 across.
    const double border = millimetres * 72 / 25.4;
    for (const auto& [paper, width, height] : papers) {
      ppd << "*PaperDimension " << paper << ": \"" << width << " " << height << "\"\n*ImageableArea " << paper << ": \""
          << border << " " << border << " " << width - border << " " << height - border << "\"\n";
    }
    if (duplex) {
      ppd << "*OpenUI *Duplex: PickOne\n*DefaultDuplex: None\n*Duplex None: \"\"\n*Duplex DuplexNoTumble: \"\"\n"
             "*Duplex DuplexTumble: \"\"\n*CloseUI: *Duplex\n";
    }
    // lpadmin reads the file next, so everything has to be written out by now.
    ppd.close();
    // A queue added without -E refuses jobs until cupsaccept.
    Run("lpadmin -p " + name + " -v file:///dev/null -P " + file + " 2>/dev/null; cupsaccept " + name);
  }

  const std::filesystem::path folder_ = std::filesystem::temp_directory_path() / ("cups-" + std::to_string(getpid()));
  const std::string socket_ = folder_ / "socket";  // a port might be another server's by now
  int taken_ = 0;
};
