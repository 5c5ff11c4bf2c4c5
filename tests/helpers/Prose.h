// Documents to measure with: pages full of text.
#pragma once

#include <memory>
#include <random>

#include "tests/helpers/DocBuilder.h"

// Fills a new document with paragraphs of seven sentences each, made of words drawn from a short
// list, through a TDocBuilder. The number of pages is only an estimate, as it sets how many
// paragraphs are made and nothing is laid out here.
constexpr int ProseParsPerPage = 6;  // of about 8 lines each

// Prose with a bold or slanted passage now and then, always the same.
template <class TDocument>
std::unique_ptr<TDocument> MakeProse(int pages) {
  static const std::u16string_view words[] = {
      u"le",   u"vent",   u"soufflait", u"sur",       u"la",       u"colline",   u"et",    u"personne",  u"n’osait",
      u"plus", u"sortir", u"depuis",    u"que",       u"l’été",    u"finissait", u"dans",  u"une",       u"lumière",
      u"où",   u"tout",   u"semblait",  u"d’automne", u"attendre", u"quelque",   u"chose", u"viendrait", u"jamais"};
  // The standard fixes the numbers that mt19937 gives, and taking them with % avoids the
  // distributions, which differ between libraries.
  std::mt19937 random(1);
  auto doc = std::make_unique<TDocument>();
  TDocBuilder b(*doc);
  for (int i = 0; i < pages * ProseParsPerPage; i++) {
    for (int sentence = 0; sentence < 7; sentence++) {
      std::u16string text;
      while (text.size() < 95) text.append(words[random() % std::size(words)]).append(u" ");
      // The text ends in the space after its last word, which becomes the full stop.
      text.back() = u'.';
      const TCharProp prop = random() % 2 ? cpBold : cpItalic;
      // Both numbers are drawn whether or not the sentence is styled, so the draws stay in step.
      const bool styled = random() % 4 == 0;
      if (styled) b.Format({{prop, 1}});
      b.Text(text);
      if (styled) b.Format({{prop, 0}});
      b.Text(u" ");
    }
    b.Par({}, {{ppAlignment, paJustify}, {ppFirstIndent, 340}, {ppSpaceAfter, 120}, {ppWidowControl, 1}});
  }
  return doc;
}
