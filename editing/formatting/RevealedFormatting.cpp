/*
 * Takes text apart into entries, one for each value of a property, and puts them to two uses.
 * Update fills the lists for given ranges: TAnalysis walks through paragraphs and their content,
 * and its three TEntries gather the ranges of equal values. SelectSameFormatting does the same
 * walk over the text and its notes, then intersects the ranges of the values at the caret until
 * only text that has them all is left. Ranges have to come in ascending order, since joining looks
 * at nothing but the last range of an entry.
 */
#include "editing/formatting/RevealedFormatting.h"

#include <algorithm>
#include <array>
#include <map>
#include <optional>

#include "document/model/FieldCodes.h"
#include "document/model/FieldTypes.h"
#include "document/view/FoundRanges.h"
#include "document/view/SelectionQueries.h"
#include "editing/DocEditing.h"
#include "foundation/core/Host.h"

namespace {

// The property that only means something together with this one; ParPropCount for none.
TParProp SecondProp(int prop) {
  return prop == ppLeftIndent ? ppFirstIndent : prop == ppLineSpacing ? ppLineSpacingMultiple : ParPropCount;
}

// Unset also for a property that stands alone, so that single values and pairs are stored and
// found by the same key.
int32_t SecondKey(const TParFormat& format, int prop) {
  return SecondProp(prop) == ParPropCount ? Unset : format[SecondProp(prop)];
}

// The first-line indent and the line spacing multiple are second keys of their partners; as
// entries of their own they would appear twice.
bool IsListed(TParProp prop) {
  constexpr TParProp unlisted[] = {ppFirstIndent, ppLineSpacingMultiple, ppList, ppListLevel, ppInTable, ppCollapsed};
  return std::ranges::find(unlisted, prop) == std::end(unlisted);
}

bool IsListedSpecial(char16_t c) {
  return c == scSectionBreak || (c >= scColumnBreak && c <= scNoBreakHyphen) || c == scOptionalHyphen || c == 0x2002 ||
         c == 0x2003 || c == 0x2005 || c == 0x2013 || c == 0x2014;
}

// A hyperlink that has a target isn't looked into, even if it names an anchor too: only one that
// leads within this document can miss its bookmark here.
bool IsBroken(TDocModel& doc, const TField& field) {
  if (field.IsField(ftHyperlink)) {
    const THyperlink link = ParseHyperlinkField(field.Code);
    return link.Target.empty() && !link.Anchor.empty() && !doc.FindBookmark(link.Anchor);
  }
  if (!field.IsField(ftPageRef) && !field.IsField(ftNoteRef)) return false;
  return !doc.FindBookmark(ParseBookmarkRefField(field.Code).Bookmark);
}

// Fills one list, with ranges that come in the order of the text.
class TEntries {
 public:
  TEntries(const TDocModel& doc, std::vector<TRevealedEntry>& list) : doc_(doc), list_(list) {}

  // joins: a range that follows the last one of its entry makes that longer.
  void Add(int id, int32_t value, int32_t secondKey, int style, const TFragment& range, bool joins = true) {
    // The map holds indexes rather than pointers, because list_ may move its entries as it grows.
    // Nothing may be taken out of list_ or reordered while this object fills it.
    const auto [place, isNew] = places_.try_emplace({id, value, secondKey, style}, list_.size());
    if (isNew) return list_.push_back({id, value, secondKey, style, range});
    TCompoundFragment& ranges = list_[place->second].Ranges;
    if (joins && Follows(ranges.Last().End, range.Start)) {
      ranges.Last().End = range.End;
    } else {
      ranges.Add(range);
    }
  }

  // It has no format of its own, and parts nothing.
  void PassRowEnd(int par) {
    // If paragraph 6 ends a row, an entry that reached the end of 5 now reaches the end of 6, and
    // the same value from the start of 7 can join it. Otherwise each row would begin a new range.
    for (TRevealedEntry& entry : list_) {
      TDocPos& end = entry.Ranges.Last().End;
      if (Follows(end, {par, 0})) end = doc_.GetParEndPos(par);
    }
  }

 private:
  bool Follows(const TDocPos& end, const TDocPos& start) const {
    if (end.Par == start.Par) return end.Offset >= start.Offset;
    // Between two paragraphs nothing may be left out: the first is covered to its end, the second
    // from offset 0. Different stories stay apart, though their paragraphs have successive
    // indexes.
    return start.Offset == 0 && end.Par == start.Par - 1 && end == doc_.GetParEndPos(end.Par) &&
           doc_.GetStory(end.Par) == doc_.GetStory(start.Par);
  }

  const TDocModel& doc_;
  std::vector<TRevealedEntry>& list_;
  std::map<std::array<int32_t, 4>, size_t> places_;
};

class TAnalysis {
 public:
  TAnalysis(TDocEditing& doc, TRevealedFormatting& result, bool directOnly, const TCharFormat& typingFormat)
      : doc_(doc),
        result_(result),
        chars_(doc, result.Chars),
        pars_(doc, result.Pars),
        specials_(doc, result.Specials),
        directOnly_(directOnly),
        typingFormat_(typingFormat) {}

  void AddRange(const TFragment& range) {
    for (int par = range.Start.Par; par <= range.End.Par; par++) {
      const int32_t from = par == range.Start.Par ? range.Start.Offset : 0;
      const int32_t to = par == range.End.Par ? range.End.Offset : doc_.GetParLength(par);
      // A range that ends at offset 0 covers nothing of its last paragraph, whose format must not
      // be listed then.
      if (from >= to) continue;
      // As ranges ascend, only the last table found can be the one that holds this paragraph, so
      // its further cells don't add it again.
      if (doc_.IsInTable(par) && (result_.Tables.empty() || result_.Tables.back().End.Par < par)) {
        result_.Tables.push_back(doc_.GetTableRange(par));
      }
      if (doc_.IsRowEnd(par)) {
        chars_.PassRowEnd(par);
        pars_.PassRowEnd(par);
      } else if (!doc_.IsVMergeContinuation(par)) {
        ResolveStyle(*doc_.Pars[par]);
        AddParagraph(doc_.Pars[par]->Format, MakeParFragment(par, from, to));
        AddContent(par, from, to);
      }
    }
  }

 private:
  // Without directOnly_, style_ stays -1, and equal values make one entry whatever the style of
  // their paragraphs.
  void ResolveStyle(const TPar& par) {
    if (!directOnly_ || std::exchange(style_, par.Format[ppStyle]) == style_) return;
    // A paragraph without a style is compared with these defaults.
    styleChars_ = DefaultCharFormat();
    stylePar_ = DefaultParFormat();
    if (const TStyle* style = par.GetStyle()) style->ResolveFormat(&styleChars_, &stylePar_, TStyle::ListIndents);
  }

  void AddParagraph(const TParFormat& whole, const TFragment& range) {
    TParFormat format = whole;
    if (directOnly_) UnsetEqualParProps(format, stylePar_);
    format.Set(ppStyle, whole[ppStyle]);
    for (int i = 0; i < ParPropCount; i++) {
      const auto prop = TParProp(i);
      if (!IsListed(prop) || (format[prop] == Unset && SecondKey(format, prop) == Unset)) continue;
      // Both values come from the whole format, even if just one differs from the style. With
      // indents of 720 and 0 in the style and 720 and 360 in the paragraph, only the 360 is left
      // in format, but the entry says 720 with 360.
      pars_.Add(prop, whole[prop], SecondKey(whole, prop), style_, range);
    }
  }

  void AddRun(TCharFormat format, const TFragment& range) {
    if (IsFragmentEmpty(range)) return;
    OverrideCharProps(format, typingFormat_);
    // This has to come before the values of the style are taken out, or a language that equals the
    // style's would be lost.
    chars_.Add(cpLanguage, format[cpLanguage], Unset, -1, range);
    if (directOnly_) UnsetEqualCharProps(format, styleChars_);
    for (int i = 0; i < cpLanguage; i++) {
      const int32_t value = format[TCharProp(i)];
      if (i != cpCharStyle && value != Unset) chars_.Add(i, value, Unset, style_, range);
    }
  }

  void AddSpecial(int code, int par, int32_t offset) {
    // Equal characters that follow each other keep a range each: three in a row are one entry with
    // three ranges.
    specials_.Add(code, code, Unset, -1, MakeCharFragment(par, offset), false);
  }

  void AddContent(int par, int32_t from, int32_t to) {
    // The walk begins at the start of the paragraph, also when from lies further on, because
    // property items in front of it decide how the text there looks.
    TCharFormat format = DefaultCharFormat();
    int32_t offset = 0, runStart = from;
    for (const TContentItem& item : doc_.Pars[par]->Content) {
      if (offset >= to) break;
      if (item.IsProp()) {
        // A change of format closes the run before it. With from at 5 and changes at 0 and 8, the
        // runs are 5 to 8 and 8 to the end. Several changes at one offset close only one run,
        // since runStart has moved there with the first.
        if (offset > runStart) AddRun(format, MakeParFragment(par, std::exchange(runStart, offset), offset));
        format[TCharProp(item.Kind)] = static_cast<int32_t>(item.Value);
      }
      const int32_t end = offset + item.Length();
      for (int32_t at = std::max(offset, from); at < std::min(end, to); at++) {
        const char16_t c = item.IsText() ? item.Text[static_cast<size_t>(at - offset)] : item.PlainText();
        if (!IsListedSpecial(c)) continue;
        const TShape* shape = c == scShape ? TShape::FromHandle(item.Value) : nullptr;
        AddSpecial(shape && shape->IsHorizontalRule() ? HorizontalRuleCode : c, par, at);
      }
      offset = end;
    }
    AddRun(format, MakeParFragment(par, runStart, to));
  }

  TDocEditing& doc_;
  TRevealedFormatting& result_;
  TEntries chars_, pars_, specials_;
  const bool directOnly_;
  const TCharFormat typingFormat_;
  int style_ = -1;
  TCharFormat styleChars_;
  TParFormat stylePar_;
};

// --- The same formatting

// Both are sorted.
TCompoundFragment Intersect(const TCompoundFragment& a, const TCompoundFragment& b) {
  TCompoundFragment common;
  // Whichever range ends first can meet nothing further, so that side moves on. From 0-10 and
  // 20-30 against 5-25 come 5-10 and 20-25.
  for (int i = 0, j = 0; i < a.Count() && j < b.Count(); (a[i].End < b[j].End ? i : j)++) {
    if (const std::optional<TFragment> range = IntersectFragments(a[i], b[j])) common.Gather(*range);
  }
  return common;
}

// What the ranges of several entries share.
class TCommonRanges {
 public:
  void Narrow(const std::vector<TRevealedEntry>& entries, int id, int32_t value, int32_t secondKey = Unset) {
    const auto entry = std::ranges::find_if(
        entries, [&](const TRevealedEntry& e) { return e.Id == id && e.Value == value && e.SecondKey == secondKey; });
    if (entry == entries.end()) {
      // No text has this value, so nothing can match any more, whatever conditions follow.
      ranges_.emplace();
    } else {
      ranges_ = ranges_ ? Intersect(*ranges_, entry->Ranges) : entry->Ranges;
    }
  }
  TCompoundFragment Get() const { return ranges_.value_or(TCompoundFragment()); }

 private:
  // No value means that no condition has come yet: the first one takes over the ranges of its
  // entry whole. If none comes at all, Get returns an empty result and not the whole text.
  std::optional<TCompoundFragment> ranges_;
};

TCompoundFragment FindSameFormatting(TDocEditing& doc, bool withCharacters, bool withParagraphs) {
  TRevealedFormatting all;
  // Styles must not split the entries here, because Narrow takes the first one that fits and would
  // miss the ranges of the others.
  TAnalysis(doc, all, false, {}).AddRange(GetTextAndNotesRange(doc));
  TCommonRanges common;
  const TCharFormat letters = doc.GetCaretCharFormat();
  for (int i = 0; withCharacters && i < cpLanguage; i++) {
    const int32_t value = letters[TCharProp(i)];
    if (i != cpCharStyle && value != Unset) common.Narrow(all.Chars, i, value);
  }
  const TParFormat format = doc.GetCaretParFormat();
  for (int i = 0; withParagraphs && i < ParPropCount; i++) {
    const auto prop = TParProp(i);
    // A pair counts only if both halves are known: with one left indent but differing first-line
    // indents, neither is a condition.
    const bool mixed = format[prop] == Unset || (SecondProp(prop) != ParPropCount && SecondKey(format, prop) == Unset);
    if (IsListed(prop) && prop != ppStyle && !mixed)
      common.Narrow(all.Pars, prop, format[prop], SecondKey(format, prop));
  }
  return AsSelection(doc, common.Get());
}

}  // namespace

TParFormat TRevealedEntry::AsParFormat() const {
  TParFormat format{{TParProp(Id), Value}};
  if (SecondProp(Id) != ParPropCount) format.Set(SecondProp(Id), SecondKey);
  return format;
}

bool TRevealedFormatting::Update(TDocEditing& doc, const TCompoundFragment& ranges, int options) {
  const bool typing = options & roTypingFormat && !doc.HasSelection();
  // Everything that the result depends on. The typing format is part of it because it can change
  // while the document and the caret stay as they are.
  TSubject subject{doc.Serial, doc.EditCount, options, ranges, typing ? doc.GetCaretCharFormat() : TCharFormat()};
  if (subject == subject_) return false;
  *this = {};
  TAnalysis analysis(doc, *this, options & roDirectOnly, subject.TypingFormat);
  for (const TFragment& range : ranges) analysis.AddRange(range);
  Fields = doc.CollectFields(ranges);
  for (TField* field : Fields) {
    if (IsBroken(doc, *field)) BrokenReferences.Add(field);
  }
  if (doc.HasFloatingShapes()) Shapes = CollectShapesInSelection(doc, ranges);
  // Stored last, since the reset above has cleared it along with the lists.
  subject_ = std::move(subject);
  return true;
}

void SelectSameFormatting(TDocEditing& doc, bool withCharacters, bool withParagraphs) {
  const TCompoundFragment found = FindSameFormatting(doc, withCharacters, withParagraphs);
  // Finding no more than what is selected already counts as finding nothing, and the selection
  // stays.
  if (found.IsCaretOnly() || doc.SameSelection(found, withCharacters ? doc.Selection : NewSelectionFragment(doc))) {
    Host().ShowMessageBox(
        "Ce document ne contient aucun fragment dont la mise en forme serait identique à celle de la sélection "
        "actuelle.",
        bkInformation, bbOk);
    return;
  }
  doc.SelectRanges(found);
  Host().ShowMessageBox(
      "Veltrano a trouvé " + std::to_string(doc.Selection.Count()) + " fragment(s) à la mise en forme identique.",
      bkInformation, bbOk);
}
