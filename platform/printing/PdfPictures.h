// The pictures of a PDF file. Each stands in it once, with as many points as paper can show where it is largest.
#pragma once

#include <QImage>
#include <functional>
#include <map>

class PdfPictures {
 public:
  // Writes a stream into the file, and answers its number.
  using Writer = std::function<int(const QByteArray& dictionary, const QByteArray& bytes)>;
  explicit PdfPictures(Writer write) : write_(std::move(write)) {}

  // Both answer the name by which pages draw the picture, in a place of this size.
  QByteArray Use(const QImage& image, QSizeF inches);
  QByteArray UseJpeg(const QByteArray& file, QSizeF inches);  // empty for a file that can't be read

  QByteArray Finish();  // what the pages' resources say of all of them

 private:
  struct Stream {
    QByteArray dictionary, bytes;
  };
  struct Picture {
    QByteArray name;
    int object = 0;  // 0 while it waits to be written
    Stream colors, mask;
    QSizeF largest;      // place so far, in inches
    bool whole = false;  // it has all its points
  };
  static bool IsFineFor(const Picture& picture, QSizeF inches);
  void Keep(Picture& picture, Stream colors, Stream mask, QSizeF inches, bool whole);
  void WriteWaiting();

  const Writer write_;
  std::map<QByteArray, Picture> pictures_;  // by what they show: the same memory may hold one after the other
  int named_ = 0;
  qsizetype waiting_ = 0;  // bytes
};
