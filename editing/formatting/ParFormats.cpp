// How paragraph formats change.
#include <map>
#include <set>
#include <vector>

#include "document/model/StateFlags.h"
#include "editing/ActionKinds.h"
#include "editing/Actions.h"
#include "editing/DocEditing.h"
#include "editing/formatting/DropCaps.h"
#include "editing/text/BreakFormat.h"
#include "editing/text/CarriedPictures.h"
#include "editing/text/PictureRoom.h"
#include "editing/undo/ParFormatStep.h"
#include "foundation/core/Progress.h"

// The search goes back only through the entries at the end that belong to this paragraph, so a
// caller has to finish one paragraph before it adds changes for the next.
void TFormatParsOperation::Add(int par, TParProp prop, int32_t value) {
  for (auto known = changes_.rbegin(); known != changes_.rend() && known->Par == par; ++known) {
    if (known->Prop != prop)
      continue;  // two ranges in one paragraph: it changes once, or the undo would not restore it
    known->Value = value;
    return;
  }
  // What the paragraph has already is not recorded, so a step without real changes stays empty and
  // the callers here don't commit it.
  if (Doc.Pars[par]->Format[prop] != value) changes_.push_back({par, prop, value});
}

// Each recorded value changes places with the one in the paragraph, so the same code applies the
// step, takes it back and applies it again. The entries of a paragraph stand together, and it is
// laid out once for all of them.
void TFormatParsOperation::Undo() {
  Doc.TextChanges++;
  // A hidden paragraph that gets another level may come out from under its collapsed heading.
  const auto hidden = std::ranges::find_if(changes_, [&](const TChange& change) {
    return change.Prop == ppOutlineLevel && Doc.GetVisibleParBefore(change.Par) != change.Par;
  });
  if (hidden != changes_.end()) Doc.InvalidateFromPar(hidden->Par);
  // No paragraph follows on this value. With -1, paragraph 0 would look as if the one before it
  // had been invalidated already.
  int previous = INT_MIN;
  for (size_t i = 0; i < changes_.size();) {
    const int index = changes_[i].Par;
    TPar& par = *Doc.Pars[index];
    const bool borders = par.Format[ppBorders] != 0;
    // Stays true only while every change is one of alignment, left or first indent, or tabs, in a
    // paragraph of the main text without anchored shapes or a drop cap. Only such a one may be
    // laid out in place.
    bool framed = false, inLines = !par.Has(pfAnchoredShapes | pfDropCap) && Doc.GetStory(index) == stMainText;
    for (; i < changes_.size() && changes_[i].Par == index; i++) {
      TChange& change = changes_[i];
      const int32_t old = par.Format[change.Prop];
      par.Format.Set(change.Prop, change.Value);
      change.Value = old;
      inLines &= change.Prop == ppAlignment || change.Prop == ppFirstIndent || change.Prop == ppLeftIndent ||
                 change.Prop == ppTabs;
      switch (change.Prop) {
        case ppFirstIndent:
        case ppLeftIndent:
        case ppRightIndent:
          framed |= borders;
          [[fallthrough]];
        case ppTabs:
        case ppList:
        case ppListLevel:
          Doc.StateFlags.set(sfListsStale);
          break;
        case ppBorders:
          framed = true;
          break;
        case ppPageBreakBefore:  // a section's first paragraph may begin its pages
          Doc.StateFlags.set(sfSectionGeometryStale);
          break;
        case ppInTable:
          Doc.ClearTableCaches();
          [[fallthrough]];
        case ppOutlineLevel:
        case ppCollapsed:
          Doc.LevelsChanged(index, 1, 1);
          break;
        default:
          break;
      }
    }
    // Frames join paragraphs with equal borders: both neighbours may look different now.
    if (framed) {
      for (const int neighbour : {index - 1, index + 1}) {
        if (neighbour < 0 || neighbour >= Doc.Pars.Count()) continue;
        Doc.InvalidateFromPar(neighbour);
        Doc.Pars[neighbour]->Relayout(false);
      }
    }
    // After success, previous stays as it was: if 4 was invalidated and 5 laid out in place, 6
    // doesn't follow on 4 and is invalidated itself.
    if (inLines && !framed && Doc.LayOutInPlace(par)) continue;
    // Consecutive paragraphs of the main text are invalidated once, from the first: for 3, 4 and 5
    // that is 3. In other stories each one is.
    if (index != previous + 1 || Doc.GetStory(index) != stMainText) Doc.InvalidateFromPar(index);
    previous = index;
    par.Relayout(false);
  }
  Doc.StateFlags.set(sfDocMapStale);
}

void TDocEditing::SetParFormat(int par, const TParFormat& format) {
  ReportProgress(par);
  auto step = std::make_unique<TFormatParsOperation>(*this);
  // Every property is taken over, Unset ones too, so the format has to be a complete one and not a
  // request.
  for (int prop = 0; prop < ParPropCount; prop++) step->Add(par, TParProp(prop), format[TParProp(prop)]);
  if (!step->IsEmpty()) Commit(std::move(step));
}

// Gathers the changes of all ranges in one step and commits it at the end. Until then the
// paragraphs keep their old formats, on which the indents and the comparisons below rely.
void FormatEachParagraph(TDocEditing& doc, const TCompoundFragment& ranges, const TParFormat& request) {
  auto step = std::make_unique<TFormatParsOperation>(doc);
  std::vector<int> respaced;  // paragraphs whose drop cap has to be fitted again
  std::set<int> indented;     // those whose pictures have to
  for (const TFragment& range : ranges) {
    for (int par = range.Start.Par; par <= std::min(range.End.Par, doc.Pars.Count() - 1); par++) {
      ReportProgress(par);
      const TParFormat& old = doc.Pars[par]->Format;
      TParFormat wanted = request;
      if (doc.IsRowEnd(par)) {
        // The end of a table row takes nothing from the request: it gets the default format and
        // stays in its table.
        wanted = DefaultParFormat();
        wanted.Set(ppInTable, 1);
      }
      if (wanted[ppOutlineLevel] != Unset && IsBreakAlone(*doc.Pars[par]))
        wanted.Set(ppOutlineLevel, BodyText);  // it is no heading before it gets text
      // A request for one of the two indents leaves the other edge of the text where it was: the left one means the
      // leftmost, whichever line has it.
      const int32_t hanging = std::min(old[ppFirstIndent], 0);
      if (wanted[ppFirstIndent] != Unset && wanted[ppLeftIndent] == Unset) {
        // With a left indent of 500 and a first one of -200, the leftmost edge is 300. A request
        // for a first indent of -360 makes the left one 660, one of 100 makes it 300: the edge
        // stays at 300.
        wanted.Set(ppLeftIndent, old[ppLeftIndent] + hanging - std::min(wanted[ppFirstIndent], 0));
      } else if (wanted[ppLeftIndent] != Unset && wanted[ppFirstIndent] == Unset) {
        // With the same -200, a request for 1000 gives a left indent of 1200, so that the first
        // line begins at 1000.
        wanted.Set(ppLeftIndent, wanted[ppLeftIndent] - hanging);
      }
      if (wanted[ppOutlineLevel] == BodyText && old[ppCollapsed] > 0) step->Add(par, ppCollapsed, 0);
      for (int prop = 0; prop < ParPropCount; prop++) {
        // A request can't collapse or open a heading; only the line above, for what becomes body
        // text, changes that here.
        if (prop != ppCollapsed && wanted[TParProp(prop)] != Unset)
          step->Add(par, TParProp(prop), wanted[TParProp(prop)]);
      }
      const auto changes = [&](TParProp prop) { return wanted[prop] != Unset && wanted[prop] != old[prop]; };
      if ((changes(ppLineSpacing) || changes(ppLineSpacingMultiple)) && doc.Pars[par]->GetDropCap())
        respaced.push_back(par);
      if (doc.Pars[par]->Has(pfInlineShapes) &&
          (changes(ppLeftIndent) || changes(ppFirstIndent) || changes(ppRightIndent)))
        indented.insert(par);
    }
  }
  // Has to come before the commit, while the old indents still stand; the pictures are fitted when
  // the new ones do.
  const TPictureRooms pictures = GetPictureRooms(doc, indented);
  if (!step->IsEmpty()) doc.Commit(std::move(step));
  FitPictures(doc, pictures);
  for (const int par : respaced) FitDropCap(doc, par);
}

void TDocEditing::FormatParagraphs(TCompoundFragment ranges, const TParFormat& request) {
  if (request.IsClear()) return;
  if (!ranges.IsCaretOnly()) ranges.Normalize();
  FormatEachParagraph(*this, ranges, request);
}

namespace {

// Paragraphs with equal values change as one.
void StepParProperty(TDocEditing& doc, TCompoundFragment ranges, int delta, TParStep what) {
  if (!ranges.IsCaretOnly()) ranges.Normalize();
  // The comparisons need the order of TParStep: the two indents first, then the steps of the space
  // before, then those of the space after.
  const auto key = [&](int par) {
    const TParFormat& format = doc.Pars[par]->Format;
    if (what <= psHangingIndent) return std::pair(format[ppFirstIndent], format[ppLeftIndent]);
    return std::pair(format[what <= psMoreBefore ? ppSpaceBefore : ppSpaceAfter], int32_t{0});
  };
  int last = -1;  // two ranges may share a paragraph: it takes one step
  for (const TFragment& range : ranges) {
    for (int first = std::max(range.Start.Par, last + 1); first <= range.End.Par; first = last + 1) {
      const TSection* section = doc.GetSection(first);
      // A run ends with its section, too, because the page of its first paragraph sets the limits
      // for all of it.
      for (last = first; last < range.End.Par && key(last + 1) == key(first) && doc.GetSection(last + 1) == section;)
        last++;
      const TParFormat& old = doc.Pars[first]->Format;
      const TPageSetup& page = doc.GetPageSetupSection(first)->PageSetup;
      TParFormat request;
      const int32_t left = old[ppLeftIndent] + delta;
      switch (what) {
        case psIndent: {
          const int32_t hanging = std::min(old[ppFirstIndent], 0);
          // The first line can't pass the margin: a left indent of 500 with a first one of -300,
          // moved by -400, stops at 300 and not at 100. The inner maximum keeps the upper limit
          // from falling below the lower one on a narrow page.
          request.Set(ppLeftIndent, std::clamp(left, -hanging, std::max(-hanging, page.TextWidth())));
          // Set though it doesn't change: with the left indent alone, FormatEachParagraph would
          // add the hanging part once more.
          request.Set(ppFirstIndent, old[ppFirstIndent]);
          break;
        }
        case psHangingIndent: {
          const int32_t clamped = std::clamp(left, 0, page.TextWidth());
          request.Set(ppLeftIndent, clamped);
          // The first line stays where it is: from a left indent of 400 and a first one of 0, a
          // step of 200 gives 600 and -200.
          request.Set(ppFirstIndent, old[ppFirstIndent] + old[ppLeftIndent] - clamped);
          break;
        }
        default: {
          const TParProp prop = what <= psMoreBefore ? ppSpaceBefore : ppSpaceAfter;
          const bool more = what == psMoreBefore || what == psMoreAfter;
          const bool automatic = old[prop] == AutoSpace;
          constexpr int32_t Step = 60, MoreThanAutomatic = 340;  // twips
          // Automatic space is no length to count from, so it goes to a fixed value or to 0. Other
          // space goes by 60 and is held between 0 and two fifths of the page height: 40 less 60
          // gives 0.
          const int32_t changed = automatic ? (more ? MoreThanAutomatic : 0) : old[prop] + (more ? Step : -Step);
          request.Set(prop, std::clamp(changed, 0, page.Height * 2 / 5));
        }
      }
      FormatEachParagraph(doc, TFragment{{first, 0}, doc.GetParEndPos(last)}, request);
    }
  }
}

std::pair<TCharFormat, TParFormat> FormatOf(const TStyle& style) {
  std::pair<TCharFormat, TParFormat> format;
  style.ResolveFormat(&format.first, &format.second, TStyle::ListIndents);
  return format;
}

}  // namespace

void TDocEditing::ResetToStyleFormat(const TCompoundFragment& ranges, bool characters) {
  std::map<const TStyle*, TCompoundFragment> texts;  // of one style all at once
  for (const TFragment& range : ranges) {
    for (int first = range.Start.Par, last; first <= range.End.Par; first = last + 1) {
      for (last = first; last < range.End.Par && Pars[last + 1]->Format[ppStyle] == Pars[first]->Format[ppStyle];)
        last++;
      const TStyle* style = Pars[first]->GetStyle();
      if (!style) continue;
      // Only the first and last paragraph of a range may be selected in part; the run keeps these
      // ends, so that letters outside the selection keep their font.
      const TFragment run{first == range.Start.Par ? range.Start : TDocPos{first, 0},
                          last == range.End.Par ? range.End : GetParEndPos(last)};
      if (characters && !IsFragmentEmpty(run)) {
        texts[style].Gather(run);
      } else if (characters) {
        // Without any text to gather, the run is formatted at once, by itself.
        FormatFont(run, FormatOf(*style).first);
      } else {
        FormatEachParagraph(*this, run, FormatOf(*style).second);
      }
    }
  }
  for (const auto& [style, runs] : texts) FormatFont(runs, FormatOf(*style).first);
}

void TDocActions::StepParProperty(int delta, TParStep what) {
  // The colons are needed: without them the name would mean this method and not the function
  // above. The target is asked for when the step runs.
  const auto step = [&] { ::StepParProperty(doc_, Target(), delta, what); };
  Run(daStepParProperty, [&] { what <= psMoreBefore ? CarryPictures(doc_, Target(), step) : step(); });
}
