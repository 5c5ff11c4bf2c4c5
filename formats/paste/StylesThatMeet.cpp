/*
 * Makes text that comes into a document look as text of the same styles looks there, mostly by
 * changing the styles of the content. FollowStyles is the long path: it notes the line distances,
 * finds which styles of the document hold, brings the content's styles into line with them and
 * then writes the distances onto the paragraphs. TakeLooks goes the other way and lets the content
 * change the document's styles. Styles of both sides meet by StoredName, since their indexes
 * differ from list to list. MatchStyles and TakeLetters collect their changes in a TStyleChange
 * and hand it over at the end, if there are any.
 */
#include "formats/paste/StylesThatMeet.h"

#include <algorithm>
#include <numeric>
#include <set>

#include "document/model/ParKinds.h"
#include "editing/formatting/ForeignStyles.h"
#include "editing/formatting/StyleLook.h"
#include "editing/pages/NoteLook.h"
#include "editing/places/ChapterPages.h"
#include "formats/paste/Adoption.h"
#include "formats/paste/OrdinaryStyles.h"
#include "foundation/managers/Fonts.h"
#include "foundation/text/Text.h"

namespace {

// Whether most text of a style is seen to go on with a page, whatever says so: chapters may have page breaks of their
// own. At the top of the document nobody can tell. Where chapters of other texts have kept their breaks, all may.
bool GoesOnWithPage(const TDocFiles& doc, int style) {
  int balance = 0;
  for (int par = 0; par <= doc.GetStoryEnd(stMainText); par++) {
    const TParFormat& format = doc.Pars[par]->Format;
    if (format[ppStyle] != style) continue;
    // One paragraph with a break of its own settles it, however many others run on.
    if (format[ppPageBreakBefore] == 1) return false;
    // At the top of a page counts -1, further down 1, and the beginning of the text 0 unless it
    // counts as beginning a page. Three paragraphs in the middle of pages and one at a top make 2,
    // so the style goes on; a tie or no text at all makes false.
    balance += BeginsPage(doc, par) ? -1 : !BeginsText(doc, par);
  }
  return balance > 0;
}

// Looks at the main text alone, so a style that is used just in notes or headers counts as one
// without text. An empty paragraph is enough.
bool HasTextOfStyle(const TDocFiles& doc, int style) {
  for (int par = 0; par <= doc.GetStoryEnd(stMainText); par++) {
    if (doc.Pars[par]->Format[ppStyle] == style) return true;
  }
  return false;
}

// Bold, colour and the like don't matter here: text that differs from its style in these still has
// the letters of the style.
bool HaveSameLetters(const TCharFormat& one, const TCharFormat& other) {
  return one[cpFont] == other[cpFont] && one[cpSize] == other[cpSize];
}

// In cells, or outside of them. None: there is no ordinary text. A line that somebody has enlarged is a title.
std::optional<TCharFormat> FindLettersByHand(const TDocFiles& doc, bool isText, bool inCells) {
  constexpr int32_t LongestTitle = 80;
  std::optional<TCharFormat> letters;
  // Paragraphs shorter than 2 are skipped below, so the first one that fits is longer than this.
  // Of equally long ones the first wins.
  int32_t longest = 1;
  for (int i = 0; i <= doc.GetStoryEnd(stMainText); i++) {
    TPar& par = *doc.Pars[i];
    const TStyle* style = par.GetStyle();
    if (par.Length() < 2 || IsHeading(par) || doc.IsInTable(i) != inCells || !style || !IsOfOrdinaryText(*style))
      continue;
    TCharFormat said;
    style->ResolveFormat(&said, nullptr);
    // The middle stands for the whole paragraph, so that a first word in other letters doesn't
    // decide.
    const TCharFormat shown = par.GetPlainFormat(par.Length() / 2);
    // An empty format, unlike no value, says that there is ordinary text and that it follows its
    // style. The public FindLettersByHand then doesn't go on to look in cells.
    if (HaveSameLetters(shown, said)) return TCharFormat();
    // A line of 30 characters in size 16 whose style says 12 is passed over as a title, but counts
    // when the caller knows that it is text.
    const bool isTitle = !isText && par.Length() <= LongestTitle && shown[cpSize] > said[cpSize];
    if (par.Length() <= longest || isTitle || FontManager->FontOf(shown)->Symbol) continue;
    longest = par.Length();
    letters = {{cpFont, shown[cpFont]}, {cpSize, shown[cpSize]}};
  }
  return letters;
}

// The chosen styles, with their text, look as those of the same names among the models, but for what was formatted by
// hand. Page breaks and numbers follow rules of their own, unless they are taken, too.
void MatchStyles(TDocFiles& doc, const TStyleList& models, const TChosenStyles& isChosen, bool wholly = false) {
  TStyleChange change(doc.Styles);
  // Styles with fewer ancestors come first, so that each is compared after its bases have changed.
  // If Normal goes from size 10 to 12 and a style built on it shall have 12 too, that style has it
  // by then and needs no size of its own.
  std::vector<int> basesFirst(static_cast<size_t>(doc.Styles.Count()));
  std::iota(basesFirst.begin(), basesFirst.end(), 0);
  std::ranges::stable_sort(basesFirst, {}, [&](int index) { return doc.Styles.GetAncestors(index).size(); });
  for (const int index : basesFirst) {
    TStyle& style = *change.Styles[index];
    const int model = models.FindStyle(style.StoredName);
    if (model < 0 || !isChosen(style)) continue;
    TCharFormat chars, wanted;
    TParFormat par, wantedPar;
    style.ResolveFormat(&chars, &par);
    models[model]->ResolveFormat(&wanted, &wantedPar);
    // What remains in wanted and wantedPar from here on is the difference alone; if both end up
    // clear, the style isn't touched.
    UnsetEqualCharProps(wanted, chars);
    UnsetEqualParProps(wantedPar, par);
    // This is an index into the list of the models and means nothing in this one.
    wantedPar.Set(ppStyle, Unset);
    if (!wholly) wantedPar.Set(ppPageBreakBefore, Unset);
    if (!wholly && (style.HasList() || models[model]->HasList())) {
      // The indents of a numbered style belong to its number, so they stay as they are when the
      // number does. It is enough that one of the two styles has a list.
      for (const TParProp prop : {ppFirstIndent, ppLeftIndent}) wantedPar.Set(prop, Unset);
    }
    const bool takesNumber = wholly && wantedPar[ppList] != Unset;
    if (!takesNumber) wantedPar.Set(ppList, Unset);
    // A level goes along with a new list even if it was equal on both sides and so has been unset
    // above. Without a new list it is dropped.
    wantedPar.Set(ppListLevel, takesNumber ? models[model]->ParFormat[ppListLevel] : Unset);
    if (wanted.IsClear() && wantedPar.IsClear()) continue;
    OverrideCharProps(style.CharFormat, wanted);
    OverrideParProps(style.ParFormat, wantedPar);
    change.Changed(index);
  }
  if (!change.ChangedStyles.empty()) doc.ModifyStyles(std::move(change));
}

using TLetters = std::vector<std::pair<int, TCharFormat>>;  // by index of the style

struct TMeeting {  // of a style in both documents
  // There is how the style looks in the document that the text comes from, Here how it looks in
  // the one that it comes to.
  TCharFormat There, Here;
};

// What a new style had in common with the other one where it comes from, it has in common with that here, too.
TCharFormat KeepInCommon(TCharFormat letters, const TMeeting& other) {
  // If a level is in the same font as the heading above it, and that heading has another font
  // here, the level gets this other font. A colour that just the level has stays.
  for (int i = 0; i < CharPropCount; i++) {
    const auto prop = static_cast<TCharProp>(i);
    if (letters[prop] == other.There[prop]) letters[prop] = other.Here[prop];
  }
  return letters;
}

// Styles that the models lack: levels of headings are like the one above them, but smaller where they were, and what is
// based on nothing is like ordinary text.
TLetters FindNewStyles(const TStyleList& styles, const TStyleList& models, const TChosenStyles& isChosen) {
  const auto lettersOf = [](const TStyle& style) {
    TCharFormat letters;
    style.ResolveFormat(&letters, nullptr);
    return letters;
  };
  TLetters found;
  // The nearest level above that has been dealt with. It carries both looks down, so that a level
  // which was adapted itself is the measure for the next one.
  std::optional<TMeeting> above;
  for (int id = siHeading1; id <= siHeading9; id++) {
    const int index = styles.IndexOfId(id), model = models.IndexOfId(id);
    // A level that the models lack needs one above it to be measured by; without that it keeps its
    // look.
    if (index < 0 || (model < 0 && !above)) continue;
    const TCharFormat there = lettersOf(*styles[index]);
    TCharFormat here = there;
    // A level that both have but that isn't chosen keeps its own look, and hands it on as the look
    // here.
    if (model >= 0 && isChosen(*styles[index])) {
      here = lettersOf(*models[model]);
    } else if (model < 0) {
      here = KeepInCommon(there, *above);
      const int32_t size = there[cpSize], higher = above->There[cpSize], limit = above->Here[cpSize];
      // With heading 1 at 32 there and 24 here, a heading 2 of 28 becomes 28 * 24 / 32 = 21. One
      // of 20 stays, for it is smaller than 24 already.
      if (size < higher && size >= limit) here[cpSize] = size * limit / higher;
      found.emplace_back(index, here);
    }
    above = {there, here};
  }
  const int normal = styles.IndexOfId(siNormal), model = models.IndexOfId(siNormal);
  // Without a Normal on both sides that is chosen, there is nothing to compare ordinary text with,
  // and the headings are all.
  if (normal < 0 || model < 0 || !isChosen(*styles[normal])) return found;
  const TMeeting ordinary{lettersOf(*styles[normal]), lettersOf(*models[model])};
  for (int i = 0; i < styles.Count(); i++) {
    const TStyle& style = *styles[i];
    // Styles that are based on others are left out, for they inherit what their base gets.
    // Headings had their turn above, and those that the models know are the business of
    // MatchStyles.
    if (i == normal || style.BasedOn >= 0 || style.IsHeading() || models.FindStyle(style.StoredName) >= 0) continue;
    found.emplace_back(i, KeepInCommon(lettersOf(style), ordinary));
  }
  return found;
}

void TakeLetters(TDoc& doc, const TLetters& letters) {
  TStyleChange change(doc.Styles);
  for (const auto& [index, wanted] : letters) {
    TCharFormat now, other = wanted;
    // The styles may have changed since the letters were worked out, so they are compared with
    // what each style says now, and just the difference is written.
    change.Styles[index]->ResolveFormat(&now, nullptr);
    UnsetEqualCharProps(other, now);
    if (other.IsClear()) continue;
    OverrideCharProps(change.Styles[index]->CharFormat, other);
    change.Changed(index);
  }
  if (!change.ChangedStyles.empty()) doc.ModifyStyles(std::move(change));
}

// Each with what says how it is measured.
constexpr std::pair<TParProp, TParProp> Distances[] = {
    {ppSpaceBefore, ppSpaceBefore}, {ppSpaceAfter, ppSpaceAfter}, {ppLineSpacing, ppLineSpacingMultiple}};

bool HaveSameLines(const TParFormat& one, const TStyle& style) {
  TParFormat said;
  style.ResolveFormat(nullptr, &said);
  // Equal numbers aren't enough for line spacing: the same value means something else as a
  // multiple than as a distance.
  return std::ranges::all_of(Distances, [&](const auto& distance) {
    return one[distance.first] == said[distance.first] && one[distance.second] == said[distance.second];
  });
}

// Any, if the lines of none stand as its style says. A table whose styles say the same here stays as it was.
const TPar* FindCellOfOtherLines(const TDocFiles& doc, const TDoc& content) {
  if (content.TableRows.Count() == 0 || content.Styles.Count() == 0 || doc.Styles.Count() == 0) return nullptr;
  TParFormat ordinary;
  // The first style on each side stands for ordinary text.
  content.Styles[0]->ResolveFormat(nullptr, &ordinary);
  if (HaveSameLines(ordinary, *doc.Styles[0])) return nullptr;
  const TPar* cell = nullptr;
  for (int i = 0; i <= doc.GetStoryEnd(stMainText); i++) {
    const TPar& par = *doc.Pars[i];
    if (!doc.IsInTable(i) || doc.IsRowEnd(i)) continue;
    // One cell that follows its style is enough to show that the tables here aren't set apart by
    // hand or by a table style.
    if (HaveSameLines(par.Format, *par.GetStyle())) return nullptr;
    if (!cell) cell = &par;
  }
  return cell;
}

// Cells, notes and headers have their lines closer than the text, whatever the styles say: other programs leave that to
// the style of a table. Where nobody has changed them by hand, lines that come to one stand as those at the place, and
// those of a table as in the tables of the document.
std::vector<TParFormat> GetLinesForPlace(const TDocFiles& doc, const TDoc& content, const TPar* place) {
  // What each style of the content says, worked out once and found by the index of the style.
  std::vector<TParFormat> said(static_cast<size_t>(content.Styles.Count())), lines;
  for (size_t i = 0; i < said.size(); i++) content.Styles[static_cast<int>(i)]->ResolveFormat(nullptr, &said[i]);
  const TPar* there = place ? place : FindCellOfOtherLines(doc, content);
  for (int par = 0; par <= content.GetStoryEnd(stMainText); par++) {
    const TParFormat &own = content.Pars[par]->Format, &style = said[static_cast<size_t>(own[ppStyle])];
    // Each paragraph gets an entry, even if it stays empty, because FollowStyles finds them by the
    // number of the paragraph.
    lines.emplace_back();
    // At a place such as a note all paragraphs but the ends of rows are adapted; without one, just
    // those in cells.
    if (!there || content.IsRowEnd(par) || (!place && !content.IsInTable(par))) continue;
    for (const auto& [prop, mode] : Distances) {
      // Judged by the styles that the content brought along, so this has to run before they are
      // changed.
      const bool byHand = own[prop] != style[prop] || own[mode] != style[mode];
      // Lines set by hand are written down as well, so that they outlast the change of the styles.
      // Value and mode go together, since one without the other would be measured wrongly.
      for (const TParProp each : {prop, mode}) lines.back().Set(each, (byHand ? own : there->Format)[each]);
    }
  }
  return lines;
}

// The first table of a document doesn't get the wider lines that its text has here.
void StayClose(TDoc& content, const std::vector<TParFormat>& before) {
  for (size_t par = 0; par < before.size(); par++) {
    TParFormat& now = content.Pars[static_cast<int>(par)]->Format;
    for (const auto& [prop, mode] : Distances) {
      const int32_t was = before[par][prop];
      // Spaces have no mode apart from themselves. Line spacings are compared just while their
      // mode is the same, as a multiple and a distance can't be.
      const bool areAlike = prop == mode || before[par][mode] == now[mode];
      // A cell that had 0 behind it and got 160 from the style goes back to 0. One that became
      // closer stays so.
      if (now[ppInTable] && areAlike && was >= 0 && was < now[prop]) now.Set(prop, was);
    }
  }
}

}  // namespace

TCharFormat FindLettersByHand(const TDocFiles& doc, bool isText) {
  // Cells are asked just when there is no ordinary text outside of them that counts, not when such
  // text follows its style.
  const std::optional<TCharFormat> letters = FindLettersByHand(doc, isText, false);
  return letters ? *letters : FindLettersByHand(doc, isText, true).value_or(TCharFormat());
}

bool HasLettersByHand(const TDocFiles& doc, const TCompoundFragment& ranges) {
  const TCharFormat letters = FindLettersByHand(doc);
  const auto hasThem = [&](const TFragment& range) {
    // A range may end behind the last paragraph, hence the limit.
    for (int par = range.Start.Par; par <= std::min(range.End.Par, doc.Pars.Count() - 1); par++) {
      const int32_t offset = par == range.Start.Par ? range.Start.Offset : 0;
      // One place in each paragraph is looked at, right behind where the range begins in it, and
      // the first match decides.
      if (HaveSameLetters(doc.Pars[par]->GetPlainFormat(offset + 1), letters)) return true;
    }
    return false;
  };
  return !letters.IsClear() && std::ranges::any_of(ranges, hasThem);
}

void SayLetters(TStyleList& styles, const TCharFormat& letters) {
  if (letters.IsClear()) return;
  // Headings come first: what they inherit is written into them while the other styles are still
  // unchanged. Otherwise a heading built on Normal would take the new letters in the second loop.
  for (int i = 0; i < styles.Count(); i++) {
    if (!styles[i]->IsHeading()) continue;
    TCharFormat chars;
    styles[i]->ResolveFormat(&chars, nullptr);
    for (const TCharProp prop : {cpFont, cpSize}) styles[i]->CharFormat[prop] = chars[prop];
  }
  for (int i = 0; i < styles.Count(); i++) {
    if (IsOfOrdinaryText(*styles[i])) OverrideCharProps(styles[i]->CharFormat, letters);
  }
}

void LeaveNote(const TDocFiles& doc, TDoc& content, bool inNote) {
  for (int par = 0; par <= content.GetStoryEnd(stMainText); par++) {  // of several, only the first left its number
    // A mark that still has its note reference stays. What is left of a number goes, with the
    // separator behind it.
    if (content.Pars[par]->GetChar(0) != scNoteMark || content.FindMarkOfKind({par, 0}, fkNoteRef)) continue;
    TFragment number = MakeParFragment(par, 0, 1);
    number.End.Offset += static_cast<int32_t>(GetNoteSeparator(*content.Pars[par], number).size());
    content.DeleteText(number);
  }
  const int normal = content.Styles.IndexOfId(siNormal);
  // If the content has no Normal, the paragraphs keep their note styles, for there is nothing to
  // exchange these for.
  for (int par = 0; par <= content.GetStoryEnd(stMainText) && normal >= 0; par++) {
    const TStyle* style = content.Pars[par]->GetStyle();
    if (!style || (style->Id != siFootnoteText && style->Id != siEndnoteText)) continue;
    const int here = doc.Styles.FindStyle(style->StoredName);
    // Inside a note, it is enough that the document knows the style. Elsewhere its main text must
    // use the style already, or the paragraph becomes Normal.
    if (here < 0 || (!inNote && !HasTextOfStyle(doc, here))) ExchangeStyle(content, content.GetParRange(par), normal);
  }
}

TChosenStyles FindOpenStyles(TDocFiles& doc, bool oneOfSeveral) {
  const bool isEmpty = ReplacesAll(doc);
  if (!isEmpty && !oneOfSeveral) return [](const TStyle&) { return false; };
  TStyleList models = static_cast<TDocEditing&>(doc).LoadTemplateStyles();
  // Otherwise a document whose Normal has another font would seem to have changed each style that
  // inherits it, and none of these would count as open.
  if (!isEmpty && models.Count() > 0) models[0]->Assign(*doc.Styles[0]);  // the others build on what came first
  // The function owns the template's styles but refers to the document, which must outlive it. It
  // reads the styles of the document at each call, so the answer changes with them.
  return [&doc, isEmpty, models = std::move(models)](const TStyle& style) {
    const TStyleList& styles = doc.Styles;
    const int own = styles.FindStyle(style.StoredName), model = models.FindStyle(style.StoredName);
    // In a document with text, Normal and the styles that its main text uses are taken as settled.
    if (own < 0 || model < 0 || (!isEmpty && (style.Id == siNormal || HasTextOfStyle(doc, own)))) return false;
    TCharFormat chars, usual;
    TParFormat par, usualPar;
    styles[own]->ResolveFormat(&chars, &par);
    models[model]->ResolveFormat(&usual, &usualPar);
    return chars == usual && par == usualPar;
  };
}

void FollowPageBreaks(const TDocFiles& doc, TDoc& content) {
  const auto breaks = [](const TStyle& style) {
    TParFormat format;
    style.ResolveFormat(nullptr, &format);
    return format[ppPageBreakBefore];
  };
  for (int own = 0; own < content.Styles.Count(); own++) {
    const int here = doc.Styles.FindStyle(content.Styles[own]->StoredName);
    if (here < 0) continue;
    const int32_t before = breaks(*content.Styles[own]), now = breaks(*doc.Styles[here]);
    // Where the content's style breaks and the one here doesn't, the breaks go only if the text
    // here is seen to go on. The other way round, paragraphs get the break without such a test.
    if (before == now || (before == 1 && !GoesOnWithPage(doc, here))) continue;
    for (int par = 0; par <= content.GetStoryEnd(stMainText); par++) {
      TParFormat& format = content.Pars[par]->Format;
      // A paragraph that differs from its own style was set by hand and keeps what it has.
      if (format[ppStyle] != own || format[ppPageBreakBefore] != before || content.IsInTable(par)) continue;
      format.Set(ppPageBreakBefore, now);
    }
  }
}

void StayOnPage(TDoc& content) {
  for (int par = 0; par <= content.GetStoryEnd(stMainText); par++) {
    if (!content.IsInTable(par)) content.Pars[par]->Format.Set(ppPageBreakBefore, 0);
  }
}

void FollowStyles(TDocFiles& doc, TDoc& content, bool oneOfSeveral, const TPar* place, const std::u16string& ordinary) {
  // Lines and formats have to be noted first: both are measured by the styles as they came, and
  // MatchStyles changes these.
  const std::vector<TParFormat> lines = GetLinesForPlace(doc, content, place);
  std::vector<TParFormat> before;
  for (int par = 0; par <= content.GetStoryEnd(stMainText); par++) before.push_back(content.Pars[par]->Format);
  const TChosenStyles isOpen = FindOpenStyles(doc, oneOfSeveral);
  // A copy, so that letters found by hand can count as those of the styles without changing the
  // document.
  TStyleList seen = doc.Styles;
  SayLetters(seen, FindLettersByHand(doc));
  if (!ordinary.empty()) {  // it looks as Normal first: what was formatted by hand stays apart from what it said
    TStyle& style = *seen.NewStyle();
    style.StoredName = ordinary;
    style.BasedOn = seen.IndexOfId(siNormal);
  }
  const TChosenStyles isKnown = [&](const TStyle& style) { return !isOpen(style); };
  // Has to come before MatchStyles, because it compares with the headings and the Normal that the
  // content brought along.
  const TLetters letters = FindNewStyles(content.Styles, seen, isKnown);
  MatchStyles(content, seen, isKnown);
  TakeLetters(content, letters);
  if (!ordinary.empty()) {
    TStyleChange change(content.Styles);
    // By now the style has the look of Normal here, so its text can become Normal without losing
    // what was set by hand.
    change.Styles.DeleteStyle(change.Styles.FindStyle(ordinary));
    content.ModifyStyles(std::move(change));
  }
  for (int par = 0; par <= content.GetStoryEnd(stMainText); par++) {
    // Comes after all changes of styles, so that these distances have the last word.
    OverrideParProps(content.Pars[par]->Format, lines[static_cast<size_t>(par)]);
  }
  if (doc.TableRows.Count() == 0) StayClose(content, before);
}

void TakeLooks(TDocFiles& doc, const TDoc& content, bool oneOfSeveral) {
  if (!ReplacesAll(doc) && !oneOfSeveral) return;
  // Lists that styles with text belong to. Their other levels are taken too, even if no paragraph
  // uses them yet, and likewise all headings as soon as one is used.
  std::set<int32_t> lists;
  bool hasHeadings = false;
  for (int i = 0; i < content.Styles.Count(); i++) {
    if (!HasTextOfStyle(content, i)) continue;
    if (content.Styles[i]->HasList()) lists.insert(content.Styles[i]->ParFormat[ppList]);
    hasHeadings |= content.Styles[i]->IsHeading();
  }
  // Here even a single enlarged line counts as text, so it keeps Normal from being taken.
  const bool looksAsStyled = FindLettersByHand(content, true).IsClear();
  const auto isMeant = [&, isOpen = FindOpenStyles(doc, oneOfSeveral)](const TStyle& style) {
    // MatchStyles asks just about styles that it has found among the models, and these are made
    // from the styles of the content.
    const int own = content.Styles.FindStyle(style.StoredName);
    if (style.Id == siNormal) return looksAsStyled && isOpen(style);
    const bool isLevel = lists.contains(content.Styles[own]->ParFormat[ppList]) || (hasHeadings && style.IsHeading());
    return (isLevel || HasTextOfStyle(content, own)) && isOpen(style);
  };
  MatchStyles(doc, WithOwnLists(doc, content.Styles), isMeant, true);
}

void TakeLettersOfPlace(TDoc& content, const TCharFormat& place) {
  const int normal = content.Styles.IndexOfId(siNormal);
  const TRegFont* face = TRegFont::FromHandle(static_cast<uint32_t>(place[cpFont]));
  // Without a font that can show ordinary text nothing is taken, not even the size.
  if (normal < 0 || !face || face->Symbol) return;
  TStyleChange change(content.Styles);
  for (const TCharProp prop : {cpFont, cpSize}) change.Styles[normal]->CharFormat[prop] = place[prop];
  change.Changed(normal);
  content.ModifyStyles(std::move(change));
}

void KeepWordsWhole(const TStyleList& styles, TDoc& content, bool always) {
  std::vector<bool> whole;
  for (int own = 0; own < content.Styles.Count(); own++) {
    TParFormat format;
    // A style that isn't known here counts as the first one of the document.
    const int here = std::max(0, styles.FindStyle(content.Styles[own]->StoredName));
    if (here < styles.Count()) styles[here]->ResolveFormat(nullptr, &format);
    whole.push_back(always || format[ppNoHyphenation] == 1);
  }
  // Goes over all paragraphs, not just the main text, and sets the mark without ever taking one
  // away.
  for (int i = 0; i < content.Pars.Count(); i++) {
    TParFormat& format = content.Pars[i]->Format;
    if (whole[static_cast<size_t>(format[ppStyle])]) format.Set(ppNoHyphenation, 1);
  }
}
