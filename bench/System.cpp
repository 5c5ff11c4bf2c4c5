// What the readers and writers of documents lean on: conversions, comparison, XML, ciphers, icons.
#include <benchmark/benchmark.h>

#include "foundation/files/Encryption.h"
#include "foundation/streams/XML.h"
#include "foundation/text/Encoding.h"
#include "foundation/text/Text.h"
#include "platform/Resources.h"

namespace {

// Each benchmark times one building block by itself, on an input made before the loop, and those
// that work through a large text report bytes a second. Nothing is started beforehand, neither
// graphics nor managers, so only code that can do without them fits here.
void Utf8ToUtf16(benchmark::State& state) {
  std::string text;
  while (text.size() < 1'000'000) text += "Un texte français où passent des accents, l'été. ";
  for (auto _ : state) benchmark::DoNotOptimize(Utf8ToWide(text));
  state.SetBytesProcessed(state.iterations() * static_cast<int64_t>(text.size()));
}
BENCHMARK(Utf8ToUtf16)->Unit(benchmark::kMicrosecond);

void ComparingWords(benchmark::State& state) {
  const TSortLocaleScope french(0x040C);
  // But for case and accents the words agree in nine letters, and the tenth, q against c, decides.
  // The comparison has to go that far.
  for (auto _ : state) benchmark::DoNotOptimize(CompareTextW(u"bibliothèque", u"Bibliothécaire"));
}
BENCHMARK(ComparingWords);

std::string WordXml() {
  std::string xml = "<w:document><w:body>";
  while (xml.size() < 10'000'000) {
    xml +=
        "<w:p w:rsidR=\"00396E3A\"><w:pPr><w:pStyle w:val=\"Normal\"/></w:pPr><w:r><w:rPr><w:b/></w:rPr>"
        "<w:t xml:space=\"preserve\">Un paragraphe comme il y en a des milliers dans un long document. "
        "</w:t></w:r></w:p>";
  }
  return xml + "</w:body></w:document>";
}

void ReadingXml(benchmark::State& state) {
  const std::string xml = WordXml();
  for (auto _ : state) {
    state.PauseTiming();
    // ParseXML takes the text over, so each round needs a copy of its own, made while the clock
    // stands still.
    std::string copy = xml;
    state.ResumeTiming();
    benchmark::DoNotOptimize(ParseXML(std::move(copy)).Root());
  }
  state.SetBytesProcessed(state.iterations() * static_cast<int64_t>(xml.size()));
}
BENCHMARK(ReadingXml)->Unit(benchmark::kMillisecond);

void WritingXml(benchmark::State& state) {
  // The tree is built once, outside the loop, so that parsing is not in the time of writing.
  const TXMLTree tree = ParseXML(WordXml());
  size_t size = 0;
  for (auto _ : state) size = tree.ToText("").size();
  // The bytes are those of the text written, which is the same in each round.
  state.SetBytesProcessed(state.iterations() * static_cast<int64_t>(size));
}
BENCHMARK(WritingXml)->Unit(benchmark::kMillisecond);

void Enciphering(benchmark::State& state) {
  std::string text(1'000'000, 'x');
  TCipher cipher({1}, {2});
  // The buffer is enciphered in place, so from the second round on the input is the output of the
  // round before. Its length does not change.
  for (auto _ : state) cipher.EncryptBuffer(text.data(), text.size());
  state.SetBytesProcessed(state.iterations() * static_cast<int64_t>(text.size()));
}
BENCHMARK(Enciphering)->Unit(benchmark::kMillisecond);

void DrawingAnIcon(benchmark::State& state) {
  uint32_t color = 0;
  // Each round asks for a colour not used before, so a picture kept from an earlier round cannot
  // be the answer.
  for (auto _ : state) benchmark::DoNotOptimize(LoadIconPicture("3340", 24, ++color).Width);
}
BENCHMARK(DrawingAnIcon)->Unit(benchmark::kMicrosecond)->Iterations(2000);

}  // namespace

BENCHMARK_MAIN();
