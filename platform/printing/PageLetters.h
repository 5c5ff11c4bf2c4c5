// The letters of a PDF page. They are most of what it consists of, and it takes long to write them out: while the page
// is painted, they are only noted here, and the thread that packs the page writes them among its other instructions.
#pragma once

#include <QByteArray>
#include <QTransform>
#include <vector>

class PageLetters {
 public:
  struct Run {
    qsizetype at;  // behind so many bytes of the other instructions
    int font;
    double em;
    bool embolden;
    QTransform place;  // of its first letter, from the font's units
  };
  struct Letter {
    float x;      // from the run's first one, in the font's units of length
    float width;  // thousandths of the em
    unsigned glyph;
    char32_t says;  // another character than its font's table has for it, or 0
  };

  void StartRun(const Run& run) { runs_.push_back({run, letters_.size()}); }
  void Add(const Letter& letter) { letters_.push_back(letter); }
  void Clear() {
    runs_.clear();
    letters_.clear();
  }

  QByteArray WriteInto(const QByteArray& instructions) const;

 private:
  struct Place {
    Run run;
    size_t first;
  };
  std::vector<Place> runs_;
  std::vector<Letter> letters_;
};
