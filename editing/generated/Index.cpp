// From the entries of a document to the lines of its index, and from these to paragraphs.
#include "editing/generated/Index.h"

#include <algorithm>
#include <map>
#include <set>

#include "document/layout/FieldResults.h"
#include "document/model/FieldCodes.h"
#include "document/model/FieldTypes.h"
#include "editing/ActionKinds.h"
#include "editing/Actions.h"
#include "editing/fields/ExpandedHeadings.h"
#include "editing/generated/GeneratedText.h"
#include "editing/text/BreakFormat.h"
#include "editing/text/SmartSpacing.h"
#include "editing/undo/UndoKinds.h"
#include "foundation/text/Encoding.h"
#include "foundation/text/PrimaryLanguages.h"
#include "foundation/text/Tables.h"
#include "foundation/text/Text.h"
#include "platform/Accents.h"
#include "platform/Nls.h"

namespace {

// Deeper levels share the style of the ninth: ComposeLines caps the level, and FindLooks only
// looks at siIndexHeading and at the nine styles from siIndex1.
constexpr int LevelCount = 9;
const TCharFormat ErrorFormat{{cpBold, 1}, {cpColor, ErrorColor}};

// --- What the entries say

struct TPages {
  // A single page has Last equal to First, and then AddPageText writes no hyphen. Readers see
  // texts made from these numbers, or one more in the error message.
  int First, Last;  // from 0
  // The order of the map is the order in the line: by first page, then by last, so 3 comes before
  // 3-5. Equal ranges fall together, so two entries on one page give one number.
  bool operator<(const TPages& other) const { return std::tie(First, Last) < std::tie(other.First, other.Last); }
};

// All entries of one text.
struct TTopic {
  std::map<TPages, TCharFormat> Pages;  // as the first entry on them wants them to look
  // Being sets, they name a reference or an error once, however many entries repeat it.
  std::set<std::u16string> CrossReferences, Errors;
};

// "chat : noir:" is "chat", "noir"; "gris\\: souris" is one level.
std::vector<std::u16string> SplitLevels(std::u16string_view text) {
  std::vector<std::u16string> levels;
  // The step over `end` skips the colon. In "chat : noir:" the second colon is the last character,
  // so `start` reaches the size and the loop ends without a third level.
  for (size_t start = 0, end; start < text.size(); start = end + 1) {
    end = start + FindLevelEnd(text.substr(start));
    std::u16string level = WithPlainColons(text.substr(start, end - start));
    TrimSpacesW(level);
    // Blank levels are dropped, so "a::b" is "a", "b". A text of colons and blanks alone gives no
    // level at all, and CollectTopics then skips the entry.
    if (!level.empty()) levels.push_back(std::move(level));
  }
  return levels;
}

bool SameType(std::u16string_view a, std::u16string_view b) {
  const auto plain = [](std::u16string_view type) { return LowerCaseW(type) == u"i." ? std::u16string_view() : type; };
  return plain(a) == plain(b);
}

// Each way through adds a page range, a reference or an error, so a topic in the map has something
// to print behind its name.
void AddEntry(TDocEditing& doc, TTopic& topic, const TField& field, const TXEOptions& entry) {
  if (!entry.CrossReference.empty()) {
    topic.CrossReferences.insert(entry.CrossReference);
    return;
  }
  const int page = FindPageOf(doc, field.Start);
  TPages pages{page, page};
  if (!entry.PageRangeBookmark.empty()) {
    const TField* range = doc.FindBookmark(entry.PageRangeBookmark);
    if (!range) {
      topic.Errors.insert(u"Erreur : signet invalide (\"" + entry.PageRangeBookmark +
                          u"\") pour l'entrée d'index à la page " + Utf8ToWide(std::to_string(page + 1)) + u"!");
      return;
    }
    TDocPos last = range->End;
    // The end of a bookmark lies behind its last character. One that ends where the next page
    // begins would count that page too, hence the step back. An empty bookmark has no character to
    // step back to.
    if (range->Start < last) doc.PrevPos(last);
    pages = {FindPageOf(doc, range->Start), FindPageOf(doc, last)};
  }
  // try_emplace leaves a range alone that is already there, so the first entry in the order of
  // doc.Fields decides its look. Unset instead of 0 leaves bold and italic to the style.
  topic.Pages.try_emplace(pages, TCharFormat{{cpBold, entry.Bold ? 1 : Unset}, {cpItalic, entry.Italic ? 1 : Unset}});
}

using TTopics = std::vector<std::pair<std::vector<std::u16string>, TTopic>>;  // sorted by their levels

TTopics CollectTopics(TDocEditing& doc, const TIndexOptions& options) {
  // Null when no such bookmark is found; the entries of the whole document then count.
  const TField* part = doc.FindBookmark(options.Bookmark);
  std::map<std::vector<std::u16string>, TTopic> byText;
  doc.UpdateFieldIndex();
  for (const TField* field : doc.Fields) {
    if (!field->IsField(ftXE) || (part && !PosInFragmentClosed(field->Start, {part->Start, part->End}))) continue;
    const TXEOptions entry = ParseXEField(field->Code);
    std::vector<std::u16string> levels = SplitLevels(WithJoinedAccents(entry.Text));
    if (!levels.empty() && SameType(entry.Type, options.Type)) AddEntry(doc, byText[std::move(levels)], *field, entry);
  }
  TTopics topics(std::make_move_iterator(byText.begin()), std::make_move_iterator(byText.end()));
  // Levels compare one by one as the language sorts them, and a text comes before those that add
  // levels to it: "chat" before "chat", "noir". ComposeLines needs that to put subentries under
  // their entry.
  const auto before = [&](const std::u16string& a, const std::u16string& b) {
    return a != b && CompareIndexEntries(a, b, static_cast<uint32_t>(options.Language)) < 0;
  };
  // Different texts that the language ranks alike stay in the order of the map. The same entries
  // so give the same lines each time, which the comparisons in InsertIndex and IsIndexStale rely
  // on.
  std::ranges::stable_sort(topics, [&](const auto& a, const auto& b) {
    return std::ranges::lexicographical_compare(a.first, b.first, before);
  });
  return topics;
}

// --- The lines

struct TRun {
  std::u16string Text;
  TCharFormat Format = {};
  bool operator==(const TRun&) const = default;
};

// One paragraph to be. The lines of two rounds are compared with their formats, to see whether the
// index has come to rest.
struct TIndexLine {
  int Style;  // its id
  std::vector<TRun> Runs = {};
  bool operator==(const TIndexLine&) const = default;
};

void AddPageText(TDocEditing& doc, std::vector<TRun>& runs, const TTopic& topic, const TIndexOptions& options) {
  // The line already holds the entry and the sign behind it. Only runs from here on count, so the
  // first page, reference or error gets no separator.
  const size_t start = runs.size();
  const auto separate = [&](const char16_t* separator) {
    if (runs.size() > start) runs.push_back({separator});
  };
  for (const auto& [pages, format] : topic.Pages) {
    separate(u", ");
    runs.push_back({GetPageNumberText(doc, pages.First), format});
    // The end goes into the same run as the start, so "5-7" has one look throughout.
    if (pages.Last != pages.First) runs.back().Text += u"-" + GetPageNumberText(doc, pages.Last);
  }
  const std::u16string see = PrimaryLanguageOf(options.Language) == plFrench    ? u"Voir"
                             : PrimaryLanguageOf(options.Language) == plEnglish ? u"See"
                                                                                : u"";
  for (const std::u16string& reference : topic.CrossReferences) {
    separate(u". ");
    // In French "Voir chien" becomes an italic "Voir" and an upright " chien". The blank in the
    // comparison keeps "Voirie" whole. In other languages than these two `see` is empty and the
    // whole reference stays upright.
    const size_t italic = reference.starts_with(see + u" ") ? see.size() : 0;
    runs.push_back({reference.substr(0, italic), {{cpItalic, 1}}});
    runs.push_back({reference.substr(italic)});
  }
  for (const std::u16string& error : topic.Errors) {
    separate(u". ");
    runs.push_back({error, ErrorFormat});
  }
}

// Case and accents do not count, so "é" and "E" are one letter, unless the language treats the
// accented one as a letter of its own.
constexpr DWORD LettersOnly = NORM_IGNORECASE | NORM_IGNORENONSPACE;

// "école" stands under "E", "œuvre" under "O", and "Łódź" under "L". What the language sorts behind all words of the
// plain letter is a letter of its own: the Polish "ł", the Czech "ch".
std::u16string InitialOf(const std::u16string& text, LCID language) {
  // The first half of a surrogate pair is no character by itself, so both halves are the initial.
  // text[0] exists because SplitLevels drops empty levels.
  if ((text[0] & 0xFC00) == 0xD800) return text.substr(0, 2);
  const auto [first, end] = ReadWithAccents(text, 0);
  const char16_t letter = LCMapCharW(language, LCMAP_UPPERCASE, first);
  // U+FFFF behind the plain letter stands for the last conceivable word under it; what sorts after
  // that belongs elsewhere.
  const auto standsBehind = [&](const std::u16string& initial, const std::u16string& plain) {
    return CompareStringW(language, LettersOnly, initial, plain + u'\uFFFF') == CSTR_GREATER_THAN;
  };
  // The accented letters are tried after Z. Swedish sorts "Ä" behind all of "Z", so it gets that
  // far and keeps its own heading; in German it already stops at "A". The base letter at the end
  // serves other alphabets.
  const std::u16string letters = std::u16string(u"ABCDEFGHIJKLMNOPQRSTUVWXYZÄÅÆÖØ") + FoldToBaseLetter(letter);
  const auto plainOf = [&](const std::u16string& initial) {
    for (const char16_t c : letters) {
      const std::u16string plain{c};
      // The first test rules out letters that sort after the initial, the second those whose words
      // all come before it. What remains is the letter that the initial falls under.
      if (CompareStringW(language, NORM_IGNORECASE, plain, initial) != CSTR_GREATER_THAN &&
          !standsBehind(initial, plain)) {
        return plain;
      }
    }
    return initial;
  };
  // Two characters are tried as well. For the Czech "chleba" the plain letter is "C", but "Ch"
  // sorts behind all of "C"; no candidate holds it, so it is its own initial. In English "Ch"
  // stays within "C". A text of one letter adds nothing to the pair.
  const std::u16string plain = plainOf({letter}), pair = letter + text.substr(end, 1);
  return standsBehind(pair, plain) ? plainOf(pair) : plain;
}

bool HaveOneInitial(const std::u16string& a, const std::u16string& b, LCID language) {
  return CompareStringW(language, LettersOnly, InitialOf(a, language), InitialOf(b, language)) == CSTR_EQUAL;
}

std::vector<TIndexLine> ComposeLines(TDocEditing& doc, const TIndexOptions& options) {
  // The view and the headings have to be set before PaginateAll, as the page numbers read below
  // come from that layout.
  const TTemporaryViewMode pages(doc, vmPageLayout);
  const TExpandedHeadings text(doc);
  doc.PaginateAll();
  const auto language = static_cast<LCID>(options.Language);
  const bool spacesColon = GetSignSpacing(options.Language).Spaced.find(u':') != std::u16string_view::npos;
  std::vector<TIndexLine> lines;
  std::vector<std::u16string> previous;
  for (const auto& [levels, topic] : CollectTopics(doc, options)) {
    if (options.Headings && (previous.empty() || !HaveOneInitial(previous[0], levels[0], language))) {
      lines.push_back({siIndexHeading, {{InitialOf(levels[0], language)}}});
    }
    // How many leading levels the entry before has already written. After "chat", "gris" only
    // "noir" of "chat", "noir" is new. A level without an entry of its own still gets its name,
    // but no pages.
    const auto shared = static_cast<size_t>(std::ranges::mismatch(levels, previous).in1 - levels.begin());
    for (size_t level = shared; level < levels.size(); level++) {
      if (!options.RunIn || level == 0) {
        lines.push_back({siIndex1 + std::min(static_cast<int>(level), LevelCount - 1)});
      } else if (level > shared || level == previous.size()) {  // the first one under its entry
        lines.back().Runs.push_back({spacesColon ? u" : " : u": "});
      } else {
        lines.back().Runs.push_back({u"; "});
      }
      lines.back().Runs.push_back({levels[level]});
    }
    lines.back().Runs.push_back({options.TabSeparator && !options.RunIn ? u"\t" : u", "});
    AddPageText(doc, lines.back().Runs, topic, options);
    previous = levels;
  }
  return lines;
}

// --- The paragraphs

// What the user did by hand to all lines of one style.
TEntryLooks FindLooks(TDocEditing& doc, const TField& index) {
  TEntryLooks looks;
  const TFragment range = doc.GetFieldRange(index);
  for (int par = range.Start.Par; TDocPos{par, 0} < range.End; par++) {
    const TStyle* style = doc.Pars[par]->GetStyle();
    if (!style || (style->Id != siIndexHeading && (style->Id < siIndex1 || style->Id >= siIndex1 + LevelCount)))
      continue;
    TEntryLook look{doc.GetCommonCharFormat(MakeParFragment(par, 0, std::max(1, doc.GetParLength(par) - 1))),
                    doc.Pars[par]->Format};
    TEntryLook plain{DefaultCharFormat(), DefaultParFormat()};
    style->ResolveFormat(&plain.Chars, &plain.Pars, TStyle::ListIndents);
    // WriteIndex made the same change to its entries. Making it here too keeps it from passing for
    // something the user did.
    if (look.Pars[ppFirstIndent] == 0) KeepPageAtRight(*doc.Pars[par], plain.Pars);
    UnsetEqualCharProps(look.Chars, plain.Chars);
    UnsetEqualParProps(look.Pars, plain.Pars);
    // The first line of a style gives the look, and each later one takes away what it does not
    // share.
    const auto [known, isNew] = looks.try_emplace(style->Id, look);
    if (isNew) continue;
    UnsetDifferingCharProps(known->second.Chars, look.Chars);
    UnsetDifferingParProps(known->second.Pars, look.Pars);
  }
  for (auto& [id, look] : looks) {
    // These the program decides itself each time it writes, so the old values must not hold over
    // the new ones: the language comes from the options, ppKeepWithNext from LeadsTo, the tabs
    // from PrepareStyles.
    look.Chars[cpLanguage] = look.Chars[cpCharStyle] = Unset;
    for (const TParProp own : {ppStyle, ppTabs, ppOutlineLevel, ppList, ppListLevel, ppInTable, ppCollapsed,
                               ppKeepWithNext, ppPageBreakBefore}) {
      look.Pars.Set(own, Unset);
    }
  }
  return looks;
}

void PrepareStyles(TDocEditing& doc, const std::vector<TIndexLine>& lines, const TIndexOptions& options,
                   int32_t right) {
  std::set<int> ids{siNormal};
  for (const TIndexLine& line : lines) ids.insert(line.Style);
  for (const int id : ids) doc.EnsureBuiltinStyle(id);
  if (!options.TabSeparator || options.RunIn) return;
  // Made only now, when the styles exist, as IndexOfId has to find each of them below.
  TStyleChange change(doc.Styles);
  for (const int id : ids) {
    if (id == siNormal || id == siIndexHeading) continue;
    change.Styles[change.Styles.IndexOfId(id)]->ParFormat.Set(ppTabs, 0);  // the columns may be wider than they were
    GiveRightTab(change, id, right, options.Leader);
  }
  ModifyEntryStyles(doc, std::move(change));
}

// Page numbers that need the whole line would run into their entry, as the tab between them has no width then.
bool RunsIntoPages(TPar& entry) {
  // In twips, so 3 points.
  constexpr int32_t LeastGap = 60;
  const std::u16string text = entry.GetText();
  const size_t tab = text.find(char16_t{scTab});
  // With a blank in front of the tab the two are already parted. That keeps PartFromPages from
  // adding a second one, and IsIndexStale from finding a mended entry stale forever.
  if (tab == text.npos || (tab > 0 && BlankChars.Contains(text[tab - 1]))) return false;
  // A copy is laid out on a single line without a limit, so that entry and pages are measured side
  // by side even where the real paragraph would wrap.
  TPar line(*entry.Doc);
  line.Content = entry.Content;
  line.Format = entry.Format;
  line.Relayout(true, NoWidthLimit);
  const auto at = static_cast<int32_t>(tab);
  return line.Lines[0]->GetTwipsX(at + 1) - line.Lines[0]->GetTwipsX(at) < LeastGap;
}

void PartFromPages(TPar& entry) {
  if (!RunsIntoPages(entry)) return;
  TContent blank;
  blank.AddText(u" ");
  for (const TContentItem& item : entry.Content) {
    // Returns at once: only the first tab matters, and the loop must not go on over content that
    // has just changed.
    if (item.Kind == tkChar && item.Value == scTab) return entry.Content.Insert(item.Unit, blank);
  }
}

// A letter stays with its first entry, and an entry with the first one under it.
bool LeadsTo(const TIndexLine& line, const TIndexLine& next) {
  // A higher style id is a deeper level, so siIndex1 holds on to a following siIndex1 + 1, but not
  // to another siIndex1. The heading is no level, so its id must not be compared.
  return line.Style == siIndexHeading || (next.Style != siIndexHeading && next.Style > line.Style);
}

// The section that an index brought with its columns, and may have got pages of its own since; null for none.
TSection* FindOwnSection(TDocEditing& doc, const TField& index) {
  const TFragment range = doc.GetFieldRange(index);
  // A range that ends at offset 0 does not reach into that paragraph; its last one is the one
  // before.
  const int last = range.End.Par - (range.End.Offset == 0);
  TSection* section = doc.GetSection(last);
  // WriteIndex puts a plain paragraph with a section break in front of the entries, inside the
  // field. An own section therefore begins behind the first paragraph of the field; one that
  // begins earlier belongs to the text around it.
  return doc.Pars[last]->EndsWithMark(scSectionBreak) && section->FirstPar > range.Start.Par ? section : nullptr;
}

TField& WriteIndex(TDocEditing& doc, const std::vector<TIndexLine>& lines, const std::u16string& code,
                   const TIndexOptions& options, TField* old) {
  const int par = MakeRoomForPars(doc, old ? doc.GetFieldRange(*old).Start : doc.GetSelStartPos());
  const bool ownSection = options.Columns > 0 && !doc.IsInTable(par);
  TSection* known = ownSection && old ? FindOwnSection(doc, *old) : nullptr;
  // The section to copy: that of the old index, with what the user has changed in it, or else the
  // one around the place.
  const int model = known ? known->LastPar : par;
  TSectionFormat columns = doc.GetSection(model)->Format;
  if (ownSection && !known) columns.BreakKind = sbContinuous;
  // Columns of an old index are only reset when the field asks for another number than before.
  // Otherwise widths set by hand survive an update.
  if (ownSection && (!known || ParseIndexField(old->Code).Columns != options.Columns)) {
    columns.ColumnCount = options.Columns;
    columns.EqualWidth = 1;
  }
  // Has to come before PrepareStyles, which changes the styles that the old lines are compared
  // with, and before PutGeneratedText, which deletes those lines.
  const TEntryLooks looks = old ? FindLooks(doc, *old) : TEntryLooks();
  PrepareStyles(doc, lines, options, GetRightTabPosition(doc, model, columns));

  TParList pars;
  TSection *before = nullptr, *own = nullptr;  // the text before the index, and the index
  TSection& parted = *doc.GetSection(par);
  TSection* behind = known ? doc.Sections[static_cast<size_t>(known->Index) + 1].get() : nullptr;
  // A copy, taken before the section breaks of the old index go, and put back once the new text
  // stands.
  const TSectionSettings settingsBehind = behind ? *behind : TSectionSettings();
  if (ownSection) {
    before = NewSectionBefore(doc, par,
                              known ? static_cast<TBreakKind>(doc.GetSection(par)->Format.BreakKind) : sbContinuous);
    own = NewSectionBefore(doc, model, sbContinuous);
    own->Format = columns;
  }
  // This paragraph carries the break that ends the section in front; the last line below carries
  // the one that ends the index.
  if (before) pars.Add(TStyledPar(doc, siNormal, options.Language).Finish(before));
  for (const TIndexLine& line : lines) {
    TStyledPar styled(doc, line.Style, options.Language, looks);
    for (const TRun& run : line.Runs) styled.Add(run.Text, run.Format);
    const bool last = &line == &lines.back();
    pars.Add(styled.Finish(last ? own : nullptr));
    TParFormat& format = pars.Last()->Format;
    if (!last && LeadsTo(line, *(&line + 1))) format.Set(ppKeepWithNext, 1);
    if (!options.TabSeparator || options.RunIn) continue;
    // First the format, then the blank: PartFromPages measures the entry with the format that it
    // finds.
    KeepPageAtRight(*pars.Last(), format);
    PartFromPages(*pars.Last());
  }
  TField& index = *doc.NewField(fkField, ftIndex, code);
  PutGeneratedText(doc, par, std::move(pars), index, old);
  if (behind) doc.SetSectionSettings(*behind, settingsBehind);
  if (ownSection && !known) {  // the title stays in front
    for (TSection* section : {own, &parted}) SetTitlePage(doc, *section, false);
  }
  return index;
}

std::vector<TIndexLine> NoLines() { return {{siNormal, {{u"Aucune entrée d'index n'a été trouvée.", ErrorFormat}}}}; }

// The language decides sorting, headings and the words of references. Without a \z switch it is
// that of the text at the place.
TIndexOptions OptionsOf(TDocEditing& doc, std::u16string_view code, TDocPos place) {
  TIndexOptions options = ParseIndexField(code);
  if (!HasFieldSwitch(code, u'z')) options.Language = doc.GetLanguageAt(place.Par, place.Offset);
  return options;
}

}  // namespace

// An index that stands in front of its entries moves them, and is then made again. That need not come to an end.
void InsertIndex(TDocEditing& doc, std::u16string code, TField* old) {
  constexpr int MostRebuilds = 5;
  const TDocPos place = old ? doc.GetFieldRange(*old).Start : doc.GetSelStartPos();
  // Outside the main text nothing happens, not even an empty step to undo.
  if (doc.GetStory(place.Par) != stMainText) return;
  const TIndexOptions options = OptionsOf(doc, code, place);
  const auto compose = [&] {
    std::vector<TIndexLine> lines = ComposeLines(doc, options);
    return lines.empty() ? NoLines() : lines;
  };
  std::vector<TIndexLine> lines = compose();
  // `old` becomes the index just written, so that the next round replaces it instead of adding
  // another.
  const auto write = [&] { doc.Do.Run(daInsertIndex, [&] { old = &WriteIndex(doc, lines, code, options, old); }); };
  write();
  for (int i = 0; i < MostRebuilds; i++) {
    // An index of two pages in front of "chat" moves it from 3 to 5. The next round finds 5 and
    // writes again; the one after finds the same lines and stops. After the fifth rebuild the last
    // version stays, settled or not. `lines` already holds the new ones when `write` runs.
    const std::vector<TIndexLine> written = std::exchange(lines, compose());
    if (lines == written) break;
    doc.Do.RunChained(ukIndex, write);
  }
}

bool IsIndexStale(TDocEditing& doc, const TField& index, TFieldUpdate update) {
  const TIndexOptions options = OptionsOf(doc, index.Code, index.Start);
  std::vector<TIndexLine> lines = ComposeLines(doc, options);
  if (lines.empty() && update == fuAutomatic) return false;
  if (lines.empty()) lines = NoLines();
  // Only letters are compared, since blanks and marks may differ when another program wrote the
  // index. A change of format alone does not make it stale.
  std::u16string wanted;
  for (const TIndexLine& line : lines) {
    for (const TRun& run : line.Runs) wanted += LettersOf(run.Text);
  }
  std::u16string written;
  const TFragment range = doc.GetFieldRange(index);
  const bool hasTabs = options.TabSeparator && !options.RunIn;
  bool runsInto = false;  // on narrower pages than before
  for (int par = range.Start.Par; TDocPos{par, 0} < range.End; par++) {
    written += LettersOf(doc.Pars[par]->GetText());
    runsInto = runsInto || (hasTabs && RunsIntoPages(*doc.Pars[par]));
  }
  return runsInto || wanted != written;
}

void DeleteIndex(TDocEditing& doc, TField& index) {
  doc.Do.Run(daDeleteText, [&] { DeleteGeneratedText(doc, index); });
}
