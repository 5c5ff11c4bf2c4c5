// How character formats change: of ranges, or of what will be typed next.
#include <algorithm>

#include "document/model/StateFlags.h"
#include "document/model/Words.h"
#include "document/view/CaretFormat.h"
#include "editing/ActionKinds.h"
#include "editing/Actions.h"
#include "editing/DocEditing.h"
#include "editing/formatting/DropCaps.h"
#include "foundation/settings/EditOptions.h"
#include "foundation/settings/GeneralOptions.h"

namespace {

// What excludes each other: switching one on switches the others off.
void ResolveExclusions(TCharFormat& request) {
  // Each exclusion is listed in both directions, because the loop below only reads a pair from
  // left to right.
  static constexpr std::pair<TCharProp, TCharProp> excluding[] = {{cpStrikeout, cpDoubleStrikeout},
                                                                  {cpDoubleStrikeout, cpStrikeout},
                                                                  {cpSmallCaps, cpAllCaps},
                                                                  {cpAllCaps, cpSmallCaps},
                                                                  {cpShadow, cpEmboss},
                                                                  {cpShadow, cpEngrave},
                                                                  {cpOutline, cpEmboss},
                                                                  {cpOutline, cpEngrave},
                                                                  {cpEmboss, cpShadow},
                                                                  {cpEmboss, cpOutline},
                                                                  {cpEmboss, cpEngrave},
                                                                  {cpEngrave, cpShadow},
                                                                  {cpEngrave, cpOutline},
                                                                  {cpEngrave, cpEmboss}};
  // The tests read this copy, so that a property switched off by one pair can't influence a later
  // one. Two excluding properties that are both asked for stay as asked.
  const TCharFormat wanted = request;
  for (const auto& [on, off] : excluding) {
    if (wanted[on] > 0 && !(wanted[off] > 0)) request[off] = 0;
  }
}

// Offsets within one paragraph, with To behind the last unit. Properties that are Unset in the
// request stay as they are in the text. To must be greater than From, since FormatStretches looks
// for an end before it looks for a beginning.
struct TStretch {
  int32_t From, To;
  TCharFormat Request;
};

// Stretches of a paragraph, in their order: their own tags for the requested properties go, and what follows keeps its
// look.
TContent FormatStretches(const TContent& old, const std::vector<TStretch>& stretches) {
  // The old content is copied item by item, while current follows the format it would have had
  // without the request. In "abcdef" with a request for bold from 2 to 4, the result is "ab", the
  // bold tag, "cd", a tag with the old value, "ef".
  TContent content;
  TCharFormat current = DefaultCharFormat();
  auto next = stretches.begin();
  bool inside = false;
  int32_t offset = 0;
  const auto cross = [&] {
    // Ends come before beginnings, so that of two adjoining stretches, such as 0-4 and 4-9, one
    // closes and the other opens in the same call.
    if (inside && offset == next->To) {
      for (int prop = 0; prop < CharPropCount; prop++) {
        // Only what was requested has to be put back. The value comes from current, which also
        // knows the tags that were dropped inside the stretch.
        if (next->Request[TCharProp(prop)] != Unset)
          content.AddTag(prop, static_cast<uint32_t>(current[TCharProp(prop)]));
      }
      ++next;
      inside = false;
    }
    if (!inside && next != stretches.end() && offset == next->From) {
      content.AddWholeFormat(next->Request);
      inside = true;
    }
  };
  for (const TContentItem& item : old) {
    cross();
    if (item.IsText()) {
      for (std::u16string_view rest = item.Text; !rest.empty(); cross()) {
        const int32_t stop = next == stretches.end() ? INT32_MAX : inside ? next->To : next->From;
        // Text is cut at the next border. At least one unit is taken each time, so the loop always
        // comes to an end.
        const auto count = std::min(rest.size(), static_cast<size_t>(std::max(1, stop - offset)));
        content.AddText(rest.substr(0, count));
        rest.remove_prefix(count);
        offset += static_cast<int32_t>(count);
      }
      continue;
    }
    if (item.IsProp()) {
      // The value is noted before the tag may be dropped, because the end of the stretch has to
      // restore it.
      current[TCharProp(item.Kind)] = static_cast<int32_t>(item.Value);
      if (inside && next->Request[TCharProp(item.Kind)] != Unset) continue;
    }
    content.AddTag(item.Kind, item.Value);
    offset += item.Length();
  }
  return content;
}

// Changes a paragraph once for all of its stretches that come in the order of the text.
class TTextFormatter {
 public:
  explicit TTextFormatter(TDocEditing& doc) : doc_(doc) {}
  void Format(int par, int32_t from, int32_t to, const TCharFormat& request) {
    // Stretches wait here until one comes for another paragraph or begins before the end of the
    // last, because FormatStretches walks the content only once. The last ones are written by
    // Finish alone, which users have to call.
    if (par != par_ || (!stretches_.empty() && from < stretches_.back().To)) Finish();
    par_ = par;
    stretches_.push_back({from, to, request});
  }
  void Finish() {
    if (stretches_.empty()) return;
    doc_.Pars[par_]->Normalize();
    // The list is emptied while it is handed over, so a second Finish does nothing.
    doc_.SetParContent(par_, FormatStretches(doc_.Pars[par_]->Content, std::exchange(stretches_, {})));
  }

 private:
  TDocEditing& doc_;
  int par_ = -1;
  std::vector<TStretch> stretches_;
};

// Its drop cap, when a stretch of a paragraph holds more than that: it keeps its own size and place.
const TField* FindDropCap(TDocEditing& doc, int par, int32_t from, int32_t to) {
  const TField* dropCap = doc.Pars[par]->GetDropCap();
  // With a drop cap at 0-1, a range of 0-10 finds it, while 0-1 doesn't: formatted alone, it is
  // treated like other text.
  return dropCap && from == 0 && doc.GetFieldRange(*dropCap).End.Offset < to ? dropCap : nullptr;
}

// Whether the text beside a drop cap is formatted as a whole, and its lines may come to be of another height.
bool HoldsLinesOfDropCap(TDocEditing& doc, int par, int32_t from, int32_t to) {
  // The length counts the paragraph mark, so the text is whole with or without it.
  return to >= doc.GetParLength(par) - 1 && FindDropCap(doc, par, from, to);
}

// A stretch of a paragraph, in parts: what the text gets, drop caps and the marks of its notes don't always, unless
// they are formatted alone.
std::vector<TStretch> SplitByRequest(TDocEditing& doc, int par, int32_t from, int32_t to, const TCharFormat& request) {
  std::vector<TStretch> parts;
  const TFragment whole = MakeParFragment(par, from, to);
  // Cuts out a field as a part of its own and moves from behind it; fields must therefore come in
  // text order. With a range of 0-10 and a note mark at 4-5 the parts are 0-4, then 4-5 without
  // the given properties, and 5-10 remains.
  const auto spare = [&](const TField& field, std::initializer_list<TCharProp> props) {
    const TFragment range = doc.GetFieldRange(field);
    // Skipped are fields that begin in what is already split or reach beyond the range. A field
    // that is the whole range gets the full request.
    if (range.Start < TDocPos{par, from} || whole.End < range.End || range == whole) return;
    if (from < range.Start.Offset) parts.push_back({from, range.Start.Offset, request});
    parts.push_back({range.Start.Offset, range.End.Offset, request});
    for (const TCharProp prop : props) parts.back().Request[prop] = Unset;
    from = range.End.Offset;
  };
  // The drop cap begins at 0, so it has to be spared before any note. Its size and offset come
  // from measuring the lines.
  if (const TField* dropCap = FindDropCap(doc, par, from, to)) spare(*dropCap, {cpSize, cpOffset});
  // Only a request for the baseline would bring the note marks down into the line. Other vertical
  // positions reach them like the rest of the text.
  if (request[cpVertPos] == vpBaseline && doc.Pars[par]->Has(pfFields)) {
    for (const TField* field : doc.CollectFields(whole)) {
      if (field->Kind == fkNoteRef || field->Kind == fkNoteMark) spare(*field, {cpVertPos});
    }
  }
  if (from < to) parts.push_back({from, to, request});
  return parts;
}

// Whether there are letters, and not only signs of symbol fonts.
bool HoldLetters(TDocEditing& doc, const TCompoundFragment& ranges) {
  return std::ranges::any_of(ranges, [&](const TFragment& range) {
    for (int par = range.Start.Par; par <= std::min(range.End.Par, doc.Pars.Count() - 1); par++) {
      const TList<int32_t> symbols = doc.Pars[par]->GetSymbolCharIndexes();
      const std::u16string text = doc.Pars[par]->GetText();
      const int32_t to = par == range.End.Par ? range.End.Offset : static_cast<int32_t>(text.size());
      for (int32_t at = par == range.Start.Par ? range.Start.Offset : 0; at < to; at++) {
        // Blanks and control characters don't count as letters. A selection of symbols alone
        // therefore gives false, and FormatFont then changes their font too.
        if (text[static_cast<size_t>(at)] > u' ' && !symbols.Contains(at)) return true;
      }
    }
    return false;
  });
}

// In another font a ticked box would be a letter.
std::vector<TStretch> KeepSymbols(TPar& par, const TStretch& whole) {
  // The last part is cut at each symbol in turn, which needs the indexes in ascending order. For
  // 0-6 with a symbol at 2 the parts are 0-2, 2-3 without the font, and 3-6.
  std::vector<TStretch> parts{whole};
  for (const int32_t symbol : par.GetSymbolCharIndexes()) {
    if (symbol < whole.From || symbol >= whole.To) continue;
    parts.back().To = symbol;
    parts.push_back({symbol, symbol + 1, whole.Request});
    parts.back().Request[cpFont] = Unset;
    parts.push_back({symbol + 1, whole.To, whole.Request});
  }
  // A symbol at the beginning or end of the stretch, or two side by side, leave parts of no
  // length.
  std::erase_if(parts, [](const TStretch& part) { return part.From == part.To; });
  return parts;
}

}  // namespace

// Applies the request as it is: unlike FormatFont it resolves no exclusions and spares neither
// drop caps nor notes. The drop cap code relies on this to set sizes.
void TDocEditing::FormatParText(int index, int32_t from, int32_t to, const TCharFormat& request) {
  TTextFormatter text(*this);
  text.Format(index, from, to, request);
  text.Finish();
}

void TDocEditing::FormatFont(TCompoundFragment ranges, TCharFormat request, bool clearSelection) {
  constexpr auto AnyHighlight = static_cast<int32_t>(0xFE000000);  // can be looked for, but not given
  if (request[cpHighlight] == AnyHighlight) request[cpHighlight] = Unset;
  if (request.IsClear()) return;
  ResolveExclusions(request);

  if (ranges.IsCaretOnly()) {
    const TDocSpan word = GetWordAt(*this, Caret);
    const int32_t end = word.Pos.Offset + word.Length;
    // A language counts for the word also when the caret stands at its ends. With a word at 4-9
    // and the caret at 4, a request for bold misses it.
    const bool atEnds = StateFlags[sfFormatCaretWord] && request[cpLanguage] != Unset;
    const bool inside = atEnds ? Caret.Offset >= word.Pos.Offset && Caret.Offset <= end
                               : Caret.Offset > word.Pos.Offset && Caret.Offset < end;
    const bool takesWord = EditOptions.Flags & eoFormatWithoutSelection || StateFlags[sfFormatCaretWord];
    // A length of 1 is the paragraph mark alone. Whether a format is waiting must be asked here,
    // before ChooseNextFormat below can change the answer.
    const bool empty = GetParLength(Caret.Par) == 1 && !IsRowEnd(Caret.Par), waiting = HasNextFormat(*this);
    if (takesWord && word.Length > 0 && inside) {
      ranges = TCompoundFragment(MakeFragmentFromSpan(word));
    } else if (takesWord && empty) {
      ranges = TCompoundFragment(GetParRange(Caret.Par));
    }
    const bool none = ranges.IsCaretOnly();
    // A waiting format is kept up to date even when a word or an empty paragraph is formatted as
    // well.
    if (none || waiting) {  // what is typed next will look so
      TCharFormat next = GetCaretCharFormat();
      TCharFormat look = request;
      // A language by itself is no change of look, so it doesn't take the character style away.
      look[cpLanguage] = Unset;
      if (!look.IsClear()) next[cpCharStyle] = -1;  // text behind a headword, that looks otherwise, is none
      OverrideCharProps(next, request);
      ChooseNextFormat(*this, next);
    }
    if (none) return;
    // The mark of an empty paragraph also takes over what was waiting; the request's own values
    // win.
    if (waiting && empty) FillUnsetCharProps(request, GetCaretCharFormat());
  } else {
    ranges.Normalize();
  }

  TTextFormatter text(*this);
  std::vector<int> resized;  // paragraphs whose drop cap has to be fitted again
  const bool resizes = request[cpSize] != Unset || request[cpFont] != Unset;
  // Decided once for all ranges and before any text changes, so that each paragraph is treated
  // alike.
  const bool keepsSymbols = request[cpFont] != Unset && !ranges.IsCaretOnly() && HoldLetters(*this, ranges);
  for (const TFragment& range : ranges) {
    for (int par = range.Start.Par; par <= std::min(range.End.Par, Pars.Count() - 1); par++) {
      const int32_t from = par == range.Start.Par ? range.Start.Offset : 0;
      const int32_t to = par == range.End.Par ? range.End.Offset : GetParLength(par);
      if (from >= to || IsRowEnd(par)) continue;
      for (const TStretch& part : SplitByRequest(*this, par, from, to, request)) {
        for (const TStretch& each : keepsSymbols ? KeepSymbols(*Pars[par], part) : std::vector{part})
          text.Format(par, each.From, each.To, each.Request);
      }
      // Only noted here: the formatter may still hold this paragraph's stretches, and the drop cap
      // has to be measured against the new fonts.
      if (resizes && HoldsLinesOfDropCap(*this, par, from, to)) resized.push_back(par);
    }
  }
  // Must come before the fitting, which reads the paragraphs' formats and sets their contents
  // itself.
  text.Finish();
  for (const int par : resized) FitDropCap(*this, par);
  if (clearSelection) GetPostActions().Selection.Reset();
}

namespace {

// A delta is one of the two steps through the list of sizes, a plain difference when smaller than
// StepToLargerSize, or else a percentage on top of that constant. StepToLargerSize + 150 makes 30
// of 20.
int32_t StepSize(int32_t value, int delta) {
  const std::vector<int32_t>& sizes = GeneralOptions.FontSizes;
  if (delta == StepToSmallerSize) {
    // Both searches need ascending sizes. In 16, 18, 20 the value 19 goes down to 18, and 16 stays
    // because nothing smaller is listed.
    const auto next = std::lower_bound(sizes.begin(), sizes.end(), value);
    return next == sizes.begin() ? value : *(next - 1);
  }
  if (delta == StepToLargerSize) {
    const auto next = std::upper_bound(sizes.begin(), sizes.end(), value);
    return next == sizes.end() ? value : *next;
  }
  if (std::abs(delta) < StepToLargerSize) return value + delta;
  // Multiplied in 64 bits, since the product may exceed 32 before the division.
  return static_cast<int32_t>(int64_t{value} * (delta - StepToLargerSize) / 100);
}

int32_t StepValue(TCharProp prop, int32_t value, int delta) {
  switch (prop) {
    case cpSize:
      // The limits hold for every kind of step, percentages included.
      return std::clamp(StepSize(value, delta), 2, 2000);
    case cpSpacing:
      // The value is first brought to an even number, towards zero: 5 with a delta of 2 gives 6,
      // and -5 gives -2.
      return std::clamp(value / 2 * 2 + delta, -20000, 20000);
    default:
      return std::clamp(value + delta, -1000, 1000);
  }
}

void StepCharProperty(TDocEditing& doc, const TCompoundFragment& ranges, int delta, TCharProp prop) {
  if (ranges.IsCaretOnly()) {
    TCharFormat request;
    // A caret has one value to start from, and FormatFont decides whether a word, an empty
    // paragraph or the next typed text gets the result.
    request[prop] = StepValue(prop, doc.GetCaretCharFormat()[prop], delta);
    doc.FormatFont(ranges, request);
    return;
  }
  // Each run of one value takes its own step, so that differences stay.
  TTextFormatter text(doc);
  std::vector<std::pair<int32_t, int32_t>> runs;  // where a value begins
  int known = -1;                                 // the paragraph of the runs
  std::vector<int> resized;                       // paragraphs whose drop cap has to be fitted again
  for (const TFragment& range : ranges) {
    for (int index = range.Start.Par; index <= range.End.Par; index++) {
      TPar& par = *doc.Pars[index];
      if (doc.IsRowEnd(index)) continue;
      int32_t from = index == range.Start.Par ? range.Start.Offset : 0;
      const int32_t to = index == range.End.Par ? range.End.Offset : par.Length();
      const TField* dropCap = prop == cpSize || prop == cpOffset ? FindDropCap(doc, index, from, to) : nullptr;
      // Has to be asked before from moves behind the drop cap, because FindDropCap only finds one
      // in a range that begins at 0.
      if (prop == cpSize && HoldsLinesOfDropCap(doc, index, from, to)) resized.push_back(index);
      if (dropCap) from = doc.GetFieldRange(*dropCap).End.Offset;
      // The runs are collected once for a paragraph, so several ranges in it all step from the
      // values it had at first.
      if (index != std::exchange(known, index)) {
        par.Normalize();
        runs.clear();
        int32_t offset = 0, value = DefaultCharFormat()[prop];
        for (const TContentItem& item : par.Content) {
          if (item.IsTag(prop)) value = static_cast<int32_t>(item.Value);
          // Tags without length take no offsets and begin no run. "ab" in 20 and "cd" in 24 give
          // the runs (0, 20) and (2, 24).
          if (item.Length() == 0) continue;
          if (runs.empty() || runs.back().second != value) runs.emplace_back(offset, value);
          offset += item.Length();
        }
      }
      for (size_t i = 0; i < runs.size(); i++) {
        // The part of the run that lies in the range; a run outside it gives start >= end and is
        // passed over.
        const int32_t start = std::max(from, runs[i].first);
        const int32_t end = std::min(to, i + 1 < runs.size() ? runs[i + 1].first : par.Length());
        TCharFormat request;
        request[prop] = StepValue(prop, runs[i].second, delta);
        if (start < end) text.Format(index, start, end, request);
      }
    }
  }
  text.Finish();
  for (const int par : resized) FitDropCap(doc, par);
}

}  // namespace

bool TDocEditing::ShrinkOnePage() {
  // The count to beat must be that of a finished layout, so all pages are laid out first.
  PaginateAll();
  const int pages = PageCount();
  const TCompoundFragment text(GetMainTextRange());
  TCompoundFragment shrinking = text;  // a drop cap keeps the size of its lines
  for (const TField* dropCap : CollectFields(text, fkDropCap)) shrinking.Subtract(GetFieldRange(*dropCap));
  // Steps recorded earlier in the same action must survive a failure, so only those from here on
  // are rolled back.
  const size_t before = IsRecording() ? openSteps_.back()->Steps.size() : 0;
  // Ends when all text beside the drop caps has size 2, the least that StepValue gives: further
  // steps would change nothing.
  while (GetCommonCharFormat(shrinking)[cpSize] != 2) {
    StepCharProperty(*this, text, -1, cpSize);
    PostActions.FirstPage = 0;
    FreePages();
    // The new count is needed at once to decide on another step, so the pages are laid out here
    // within the loop.
    PaginateAll();
    if (PageCount() < pages) return true;
  }
  if (IsRecording()) openSteps_.back()->RollBack(before);
  return false;
}

void TDocActions::StepCharProperty(int delta, TCharProp prop) {
  Run(daStepCharProperty, [&] { ::StepCharProperty(doc_, Target(), delta, prop); });
  // At a caret the step may have changed only the format of what is typed next.
  if (HasNextFormat(doc_)) CaretFormatChanged();
}
