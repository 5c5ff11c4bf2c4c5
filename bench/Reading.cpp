// How long it takes to open and to save a document in RTF and DOCX, and how much memory that takes.
#include <benchmark/benchmark.h>

#include <malloc.h>

#include <random>

#include "document/model/StateFlags.h"
#include "formats/Document.h"
#include "formats/paste/Copy.h"
#include "foundation/core/DocFormats.h"
#include "foundation/core/StartStop.h"
#include "foundation/graphics/Graphics.h"

namespace {

// French prose with a bold passage now and then, about 5,000 bytes a page.
std::string MakeProse(int pages) {
  // Each entry ends with its blank, so words can be joined as they are, and the braces keep the
  // bold to its own word.
  static const std::string_view words[] = {"le ",     "vent ",    "soufflait ",    "sur ",
                                           "la ",     "colline ", "l\\'e9t\\'e9 ", "{\\b lumi\\'e8re} ",
                                           "o\\'f9 ", "jamais ",  "tout "};
  // The standard fixes what this generator gives for a seed, and the remainder below avoids the
  // distributions, which differ between libraries. The text is therefore the same everywhere.
  std::mt19937 random(1);
  std::string text = "{\\rtf1\\ansi\\deff0{\\fonttbl{\\f0\\fcharset0 Times New Roman;}}\n";
  // Seven paragraphs of a hundred words make a page, so 100 pages are 700 paragraphs.
  for (int par = 0; par < pages * 7; par++) {
    text += "\\pard\\qj\\fi340\\sa120 ";
    for (int word = 0; word < 100; word++) text += words[random() % std::size(words)];
    text += "\\par\n";
  }
  return text + "}";
}

void ReadProse(benchmark::State& state) {
  const std::string text = MakeProse(static_cast<int>(state.range(0)));
  // Each round reads into a new document, and the time includes its destruction.
  for (auto _ : state) {
    TDoc doc;
    doc.LoadBytes(text);
    benchmark::DoNotOptimize(doc.Pars.Count());
  }
  state.SetBytesProcessed(state.iterations() * static_cast<int64_t>(text.size()));
}
BENCHMARK(ReadProse)->Arg(100)->Arg(1000)->Unit(benchmark::kMillisecond);

// A megabyte as browsers copy it, with all of its look in each element.
void PasteHtml(benchmark::State& state) {
  // The closing bracket is part of the string, so a tag below needs only its name before it.
  const std::string look =
      " style=\"color: rgb(32, 33, 34); font-family: sans-serif; font-size: 14px; font-weight: 400\">";
  // The header of the clipboard format gives the offset of the HTML. This line is itself 14 bytes
  // long with its line end, so the page starts right after it.
  std::string page = "StartHTML:14\r\n";
  while (page.size() < 1'000'000) {
    // The items, rows and cells are left unclosed, as HTML permits, so the reader has to end them
    // itself.
    page += "<h2" + look + "Titre</h2><p" + look +
            "Le vent <a href=\"http://127.0.0.1/\">soufflait</a> sur la <b>colline</b>.</p><ul" + look +
            "<li>un<li>deux</ul><table" + look + "<tr><td>a<td>b<tr><td colspan=2>c</table>";
  }
  for (auto _ : state) {
    TDoc doc;
    doc.StateFlags.set(sfEndWithParMark);
    doc.LoadBytes("{\\rtf1\\par}");
    Paste(doc, {.Source = TPasteData::Html, .Data = page});
  }
}
BENCHMARK(PasteHtml)->Unit(benchmark::kMillisecond);

// Large blocks are mapped on their own by malloc and are missing from uordblks. hblkhd adds them,
// which matters with strings of megabytes.
size_t UsedMemory() { return mallinfo2().uordblks + mallinfo2().hblkhd; }

// The counters are bytes of memory for each byte of the file: what the document holds, and what writing adds.
void WriteProse(benchmark::State& state) {
  const std::string text = MakeProse(static_cast<int>(state.range(0)));
  // Taken when the text already exists, so that the difference below is the document alone.
  const size_t before = UsedMemory();
  TDoc doc;
  doc.LoadBytes(text);
  const auto size = static_cast<double>(text.size());
  state.counters["document"] = static_cast<double>(UsedMemory() - before) / size;
  size_t written = 0;
  // The capacity counts, not the size, because it is the memory the string really holds. At 1.5
  // the buffer would take half as much again as the file that was read.
  for (auto _ : state) written = doc.WriteDocument(doc.FileOptions(dfRTF)).capacity();
  state.counters["writing"] = static_cast<double>(written) / size;
}
BENCHMARK(WriteProse)->Arg(100)->Arg(1000)->Unit(benchmark::kMillisecond);

// Paragraphs with a note and a bookmark each.
std::string MakeNotes(int count) {
  std::string text = "{\\rtf1 ";
  for (int i = 0; i < count; i++) {
    // The number keeps the names apart, b0, b1 and so on, as a bookmark is known by its name.
    const std::string name = "b" + std::to_string(i);
    text += "{\\*\\bkmkstart " + name + "}texte{\\*\\bkmkend " + name + "}\\chftn{\\footnote\\chftn note}\\par ";
  }
  return text + "}";
}

// The DOCX file is made from RTF by the program's own writer before the clock starts. make chooses
// the text, and BENCHMARK_CAPTURE binds it, so prose and notes share this code.
void ReadDocx(benchmark::State& state, std::string (*make)(int)) {
  TDoc source;
  source.LoadBytes(make(static_cast<int>(state.range(0))));
  const std::string bytes = source.WriteBytes(dfDOCX);
  for (auto _ : state) benchmark::DoNotOptimize(TDoc().LoadBytes(bytes, dfDOCX));
}
BENCHMARK_CAPTURE(ReadDocx, prose, MakeProse)->Arg(1000)->Unit(benchmark::kMillisecond);
// Ten times the notes should take about ten times as long. Much more would point to a search that
// grows with their number.
BENCHMARK_CAPTURE(ReadDocx, notes, MakeNotes)->Arg(2000)->Arg(20000)->Unit(benchmark::kMillisecond);

void WriteDocx(benchmark::State& state, std::string (*make)(int)) {
  TDoc doc;
  doc.LoadBytes(make(static_cast<int>(state.range(0))));
  // The document stays the same, so each round writes the same bytes again.
  for (auto _ : state) benchmark::DoNotOptimize(doc.WriteBytes(dfDOCX));
}
BENCHMARK_CAPTURE(WriteDocx, prose, MakeProse)->Arg(1000)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(WriteDocx, notes, MakeNotes)->Arg(2000)->Arg(20000)->Unit(benchmark::kMillisecond);

}  // namespace

int main(int count, char** words) {
  StartGraphics();
  InitGuiManagers();
  benchmark::Initialize(&count, words);
  benchmark::RunSpecifiedBenchmarks();
}
