/*
 * Counts words, characters, pages and the like over one or more ranges of a document. Count
 * paginates first when more than the quick figures are wanted; then one TCounter takes the ranges
 * in turn and adds up paragraph by paragraph. It remembers the pages and tables it has met and
 * where it stopped last, so that a page, table, paragraph or line shared by two ranges counts
 * once. For paragraphs and lines this needs the ranges in text order. The envelope functions look
 * at pages already made instead.
 */
#include "document/layout/Statistics.h"

#include <algorithm>
#include <optional>
#include <set>
#include <utility>

#include "document/layout/DocLayout.h"
#include "document/model/Words.h"
#include "foundation/core/Progress.h"
#include "foundation/files/Files.h"
#include "foundation/settings/EditOptions.h"
#include "foundation/text/Tables.h"
#include "platform/Nls.h"

namespace {

class TCounter {
 public:
  TCounter(TDocLayout& doc, TStatsDepth depth) : doc_(doc), depth_(depth) {}
  TDocStats Stats;
  std::optional<int> ProgressFrom;  // the paragraph at the start of the progress bar

  void CountFragment(const TFragment& fragment) {
    if (depth_ > sdQuick) CountPages(fragment);
    for (int par = fragment.Start.Par; par <= fragment.End.Par; par++) {
      const int from = par == fragment.Start.Par ? fragment.Start.Offset : 0;
      const int to = par == fragment.End.Par ? fragment.End.Offset : doc_.GetParLength(par);
      if (ProgressFrom) ReportProgress(par - *ProgressFrom);
      CountPar(par, from, to);
    }
    if (depth_ == sdQuick) return;
    for (const TField* note : doc_.CollectFields(fragment, fkNoteRef)) {
      // A reference without a related note falls under the footnotes.
      ++(note->Related && note->Related->Endnote ? Stats.Endnotes : Stats.Footnotes);
    }
  }

 private:
  // Story by story: the last footnote may stand pages before the end of the text.
  void CountPages(const TFragment& fragment) {
    for (int story = doc_.GetStory(fragment.Start.Par); story <= doc_.GetStory(fragment.End.Par); story++) {
      const std::optional<TFragment> part = IntersectFragments(fragment, doc_.GetStoryRange(TStory(story)));
      if (!part) continue;
      TDocPos start = doc_.ClampToVisible(part->Start), end = doc_.ClampToVisible(part->End);
      start.Line = INT32_MAX;
      doc_.LocatePos(start);
      doc_.LocatePos(end, true);
      // The second value of insert tells whether the page is new: ranges on pages 3 to 5 and then
      // 5 to 6 add three and one.
      for (int page = start.Page; page <= end.Page; page++) Stats.Pages += pages_.insert(page).second;
    }
  }

  void CountPar(int par, int from, int to) {
    // Nothing is remembered of an empty stretch, so a range that ends at offset 0 of a paragraph
    // does not count that paragraph.
    if (doc_.IsRowEnd(par) || doc_.IsVMergeContinuation(par) || from >= to) return;
    const bool again = par == counted_.Par;
    if (!again) text_.emplace(*doc_.Pars[par]);
    const TWordText& text = *text_;
    for (int i = from; i < to; i++) {
      const char16_t c = text[i];
      if (c == scShape) Stats.Pictures++;
      if (c < 32 && c != scNoBreakSpace && c != scNoBreakHyphen) continue;
      Stats.CharsWithSpaces++;
      if (!BlankChars.Contains(c)) Stats.CharsNoSpaces++;
    }
    for (const TShape* shape : doc_.Pars[par]->AnchoredShapes()) {
      // The range is half open: a shape anchored at its end belongs to the range that begins
      // there.
      Stats.Pictures += shape->AnchorChar >= from && shape->AnchorChar < to;
    }
    CountWords(text, from, to);
    // The old end is kept for the corrections below. The new one is stored for a quick count too,
    // since the next range reuses text_ by it.
    const TDocPos counted = std::exchange(counted_, {par, to});
    if (depth_ == sdQuick) return;

    Stats.Paragraphs += !again;
    const TPar& p = *doc_.Pars[par];
    if (p.GetLineCount() > 0) {
      const int first = p.LineAtOffset(from, INT_MAX), last = p.LineAtOffset(to - 1, INT_MAX);
      // With 20 characters to a line, the ranges 0 to 10 and 12 to 30 give one line, then 1 - 0 +
      // 0 = 1 more, because the second begins on the line where the first ended.
      Stats.Lines += last - first + !(again && first == p.LineAtOffset(counted.Offset - 1, INT_MAX));
    }
    if (doc_.IsInTable(par) && tables_.insert(doc_.GetTable(par).First).second) Stats.Tables++;
    Stats.Sentences += CountSentences(text, from, to);
    if (!again) return;
    int sentence, end;
    FindSentence(text, from, sentence, end);
    // The sentence at the start of this range began in the one before and was counted there, so
    // its share is taken back.
    if (sentence < counted.Offset) Stats.Sentences -= CountSentences(text, from, from + 1);
  }

  // A word is counted by its start; an address, if the user wants that, is one word.
  void CountWords(const TWordText& text, int from, int to) {
    int at, last;
    text.WordAt(from, at, last);
    // A range that begins inside a word goes back to the start of it, where an address can be
    // recognized as a whole.
    if (last <= from) at = from;
    const int end = std::min(to, text.MarkOffset());
    while (at < end) {
      if (text.Separates(at)) {
        at++;
        continue;
      }
      Stats.Words++;
      // It is 0 when there is no address, and then only a separator ends the word. Inside an
      // address separators are passed over.
      const int address = EndOfAddress(text, at);
      while (at < text.MarkOffset() && (at < address || !text.Separates(at))) at++;
    }
  }

  static int EndOfAddress(const TWordText& text, int from) {
    if (!(EditOptions.Flags & eoWholeAddresses)) return 0;
    int end = from;
    bool dotted = false;
    while (end < text.MarkOffset() && !BlankOrTabChars.Contains(text[end]) && text[end] >= 32) {
      dotted |= text[end] == u'.' || text[end] == u'@';
      end++;
    }
    while (end > from && AddressTrailChars.Contains(text[end - 1])) end--;
    const auto word =
        std::u16string_view(text.Text()).substr(static_cast<size_t>(from), static_cast<size_t>(end - from));
    return dotted && LooksLikeWebAddress(word) ? end : 0;
  }

  TDocLayout& doc_;
  const TStatsDepth depth_;
  std::set<int> pages_, tables_;
  TDocPos counted_{-1, 0};         // up to there: the next range may lie in the same paragraph, line or sentence
  std::optional<TWordText> text_;  // of that paragraph
};

TDocStats Count(TDocLayout& doc, const TCompoundFragment& fragments, TStatsDepth depth, bool showProgress) {
  if (depth > sdQuick) doc.PaginateAll();
  TCounter counter(doc, depth);
  const int first = fragments[0].Start.Par;
  std::optional<TProgressScope> progress;
  // The bar spans the gaps between the ranges as well: paragraphs 10 to 12 and 40 to 41 make 32
  // steps, reported as 0, 1, 2, 30 and 31.
  if (showProgress) progress.emplace(fragments.Last().End.Par - first + 1, u"Création des statistiques...");
  if (showProgress) counter.ProgressFrom = first;
  for (const TFragment& fragment : fragments) counter.CountFragment(fragment);
  return counter.Stats;
}

}  // namespace

TDocStats ComputeStatistics(TDocLayout& doc, const TCompoundFragment& ranges, TStatsDepth depth, bool showProgress) {
  return Count(doc, ranges, depth, showProgress);
}

TDocStats CountMainText(TDocLayout& doc) { return CountRange(doc, doc.GetMainTextRange()); }
TDocStats CountRange(TDocLayout& doc, const TFragment& range) { return Count(doc, range, sdQuick, false); }

bool HoldsEnvelope(const TPage& page) {
  TList<TLine*> lines;
  page.CollectLines(StorySet(stMainText), lines);
  return std::any_of(lines.begin(), lines.end(), [](const TLine* line) {
    const TStyle* style = line->Par->GetStyle();
    return style && (style->Id == siEnvelopeAddress || style->Id == siEnvelopeReturn);
  });
}

int CountTextPages(TDocLayout& doc) {
  // One page always remains if there is any, even if it is an envelope. An envelope before other
  // text stays in the count.
  int count = doc.PageCount();
  while (count > 1 && HoldsEnvelope(*doc.Pages[static_cast<size_t>(count - 1)])) count--;
  return count;
}
