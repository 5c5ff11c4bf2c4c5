/*
 * Writes a table of contents or a list of captions as generated paragraphs in a field, and judges
 * whether an existing one still fits its document. Inserting and rebuilding both fill a
 * TTableRequest and go through MakeTable; there WriteTable finds the headings by TLevels, prepares
 * the styles, bookmarks the headings and writes an entry for each, and a chained step then fills
 * in the page numbers. The check for staleness uses the same search for headings, but compares
 * instead of writing. AnalyseTableOfContents reads the options back from the code and the look of
 * a table, so that changes made by hand outlive a rebuild.
 */
#include "editing/generated/TableOfContents.h"

#include <algorithm>
#include <bitset>
#include <set>

#include "document/layout/FieldResults.h"
#include "document/model/FieldTypes.h"
#include "document/model/UpdatableFields.h"
#include "editing/ActionKinds.h"
#include "editing/Actions.h"
#include "editing/fields/BookmarkNames.h"
#include "editing/fields/ExpandedHeadings.h"
#include "editing/fields/NamesInFields.h"
#include "editing/formatting/ListItems.h"
#include "editing/formatting/StyleLook.h"
#include "editing/generated/GeneratedText.h"
#include "editing/undo/UndoKinds.h"
#include "foundation/core/Host.h"
#include "foundation/core/OptionalMessages.h"
#include "foundation/managers/Tabs.h"
#include "foundation/text/Encoding.h"
#include "foundation/text/Tables.h"
#include "foundation/text/Text.h"
#include "platform/Nls.h"

namespace {

constexpr int LevelCount = 9;
using TLevelSet = std::bitset<LevelCount + 1>;  // from 1
constexpr int32_t LevelIndent = 240;
constexpr int siTableOfFigures = 35;
constexpr std::u16string_view TableBookmark = u"_Table_des_matières";

// Captions stand in the style that other programs have for them, where a document has it.
int EntryStyleId(const TStyleList& styles, const TTOC_Options& options, int level) {
  return !options.Captions.empty() && styles.IndexOfId(siTableOfFigures) >= 0 ? siTableOfFigures : siToc1 + level - 1;
}

// The way back from EntryStyleId. The style for captions counts as level 1, which is also the only
// level that TLevels gives to captions.
int LevelOfEntry(const TStyle* style) {  // 0 when it isn't the style of one
  if (!style) return 0;
  if (style->Id == siTableOfFigures) return 1;
  return style->Id >= siToc1 && style->Id <= siToc9 ? style->Id - siToc1 + 1 : 0;
}

// --- The headings

struct THeading {
  int Par;
  int Level;  // from 1
  std::u16string Bookmark = {};
};

// Whether a paragraph is counted under a name; only to repeat the number doesn't count.
bool IsCaption(const TPar& par, const std::u16string& name) {
  return std::any_of(par.Content.begin(), par.Content.end(), [&](const TContentItem& item) {
    const TField* field = item.IsTag(tkFieldBegin) ? TField::FromHandle(item.Value) : nullptr;
    if (!field || field->Kind != fkField || field->GetTypeName() != "SEQ") return false;
    const std::vector<std::u16string> arguments = SplitFieldCode(field->Code);
    return !arguments.empty() && CompareTextW(arguments[0], name) == 0 && !HasFieldSwitch(field->Code, u'c');
  });
}

// Which paragraphs the table lists, and on which level.
class TLevels {
 public:
  // Three sources are tried in turn: captions by name, then the styles listed in the options, then
  // outline levels. byStyle_ is indexed like the style list, with 0 for a style that isn't listed;
  // for captions it plays no part.
  TLevels(const TStyleList& styles, const TTOC_Options& options)
      : captions_(options.Captions), byStyle_(styles.ParseLevelStyles(options.Styles)) {
    if (!captions_.empty()) {
      Deepest = 1;
      return;
    }
    if (!byStyle_.empty()) {
      Deepest = std::ranges::max(byStyle_);
      for (int i = 0; i < styles.Count(); i++) {
        if (byStyle_[static_cast<size_t>(i)] > 0) Names += (Names.empty() ? u"" : u", ") + styles[i]->DisplayName;
      }
      return;
    }
    // Must be set before the loop below, as OfOutline compares with it. If styles were named but
    // none gave a level, the default depth applies, and outline levels set on single paragraphs
    // are not looked at.
    Deepest = options.Styles.empty() ? std::clamp(options.Levels, 1, LevelCount) : TTOC_Options().Levels;
    Names = u"comme \"Titre 1\", \"Titre 2\", etc.";
    byParagraph_ = options.Styles.empty() && options.UseOutlineLevels;
    for (int i = 0; i < styles.Count(); i++) byStyle_.push_back(OfOutline(GetOutlineLevel(*styles[i])));
  }

  int Of(const TPar& par) const {  // 0 for none
    // True becomes level 1.
    if (!captions_.empty()) return IsCaption(par, captions_);
    const auto style = static_cast<size_t>(par.Format[ppStyle]);
    // The level of the style wins over the paragraph's own outline level, which only counts where
    // the style has none. A negative style index becomes huge as size_t and fails the test like
    // any other that is out of range.
    if (style < byStyle_.size() && byStyle_[style] > 0) return byStyle_[style];
    return byParagraph_ ? OfOutline(par.Format[ppOutlineLevel]) : 0;
  }

  int Deepest;
  std::u16string Names;  // of the styles, for the user who has applied none

 private:
  // Outline levels count from 0, those of the table from 1: with Deepest 3, the values 0 to 2
  // become 1 to 3, and everything else becomes 0.
  int OfOutline(int32_t level) const { return level >= 0 && level < Deepest ? level + 1 : 0; }
  const std::u16string captions_;
  std::vector<int> byStyle_;
  bool byParagraph_ = false;
};

bool IsStructureMark(char16_t c) { return c >= scParEnd && c <= scPageBreak; }

// Such as "Chapitre 1", which is a title by itself.
bool HasWordInNumber(const TPar& par) {
  const TAutoList* list = par.HasVisibleListNumber() ? par.GetList() : nullptr;
  return list && HasWords(list->Level(par.Format[ppListLevel]));
}

std::vector<THeading> FindHeadings(TDocEditing& doc, const TLevels& levels, const TFragment& range, const TField* old) {
  // The old table is left out of the search, or its own paragraphs could be listed as headings.
  const TFragment table = old ? doc.GetFieldRange(*old) : TFragment();
  std::vector<THeading> headings;
  for (int par = range.Start.Par; par <= std::min(range.End.Par, doc.GetStoryEnd(stMainText)); par++) {
    const int level = levels.Of(*doc.Pars[par]);
    if (level == 0 || doc.IsRowEnd(par) || PosInFragment({par, 0}, table)) continue;
    const auto isBlank = [](char16_t c) { return IsStructureMark(c) || BlankOrTabChars.Contains(c); };
    const bool empty = std::ranges::all_of(doc.Pars[par]->GetText(), isBlank);
    // A heading without text is listed only if its number brings a word along, so that its entry
    // has something to show.
    if (!empty || HasWordInNumber(*doc.Pars[par])) headings.push_back({par, level});
  }
  return headings;
}

// Behind a page break that stands in front of its title.
int32_t FindTitle(const std::u16string& heading) {
  // The search stops in front of the last character, the paragraph's mark, so the result always
  // points into the text. A page break followed by "Titre" gives 1, and a paragraph that holds
  // nothing but its mark gives 0. The text must not be empty.
  return static_cast<int32_t>(std::find_if_not(heading.begin(), heading.end() - 1, IsStructureMark) - heading.begin());
}

// All names are chosen before the first bookmark comes, so that the fields are not indexed anew for each heading.
void MarkHeadings(TDocEditing& doc, std::vector<THeading>& headings) {
  std::vector<std::pair<TFragment, std::u16string>> lacking;
  std::set<std::u16string> taken;
  for (THeading& heading : headings) {
    for (const TField* field : doc.CollectFieldsInRange(doc.GetParRange(heading.Par))) {
      // The first visible bookmark that begins in the heading's own paragraph is used again. This
      // way a rebuild adds no second one, and links that already lead there stay good.
      const bool own = field->Kind == fkBookmark && !(field->Flags & ffHidden) && field->Start.Par == heading.Par;
      if (own && heading.Bookmark.empty()) heading.Bookmark = field->Code;
    }
    if (!heading.Bookmark.empty()) continue;
    const std::u16string text = doc.Pars[heading.Par]->GetText();
    const int32_t first = FindTitle(text);
    const auto end = static_cast<int32_t>(text.size()) - 1;
    const std::u16string proposal =
        MakeBookmarkName(doc, MakeParFragment(heading.Par, first, std::max(end, first + 1)));
    heading.Bookmark = proposal;
    // A name must be free in the document and among those chosen in this run, which the document
    // doesn't know yet. Names are compared in lower case. Each further try numbers the proposal
    // itself, not the previous try, so numbers don't pile up.
    for (int number = 1; doc.FindBookmark(heading.Bookmark) || !taken.insert(LowerCaseW(heading.Bookmark)).second;) {
      heading.Bookmark = NumberedBookmarkName(proposal, number++);
    }
    lacking.emplace_back(MakeParFragment(heading.Par, first, end), heading.Bookmark);
  }
  for (const auto& [range, name] : lacking) doc.InsertFieldMarks(*doc.NewField(fkBookmark, 0, name), range);
}

// --- An entry

struct TPiece {
  std::u16string Text;
  // Null for a piece of text.
  const TShape* Picture;
  TCharFormat Format;
};

// The text of a heading on one line, without the references of its notes. A drop cap looks like the text behind it.
std::vector<TPiece> ReadHeading(TPar& par) {
  // The items are read in order, and format is carried along: a property item changes it for all
  // pieces that follow.
  par.Normalize();
  std::vector<TPiece> pieces;
  TCharFormat format = DefaultCharFormat();
  const TField* dropCap = par.GetDropCap();
  size_t initials = 0;  // pieces of the drop cap
  int references = 0;
  bool blank = false;  // is owed for a tab or a break
  for (const TContentItem& item : par.Content) {
    if (item.IsProp()) format[TCharProp(item.Kind)] = static_cast<int32_t>(item.Value);
    const TField* field = item.IsField() ? TField::FromHandle(item.Value) : nullptr;
    // Counts how many references are open. While there is one, the items are skipped, so the marks
    // of notes don't get into the entry.
    if (field && field->Kind == fkNoteRef) references += item.Kind == tkFieldBegin ? 1 : -1;
    // Set at the beginning of the drop cap and again at its end. The second value stays: the
    // number of pieces up to the end of the drop cap.
    if (field && field == dropCap) initials = pieces.size();
    if (item.Length() == 0 || references > 0) continue;
    const char16_t code = item.IsText() ? u'\0' : item.PlainText();
    const TShape* picture = code == scShape ? TShape::FromHandle(item.Value) : nullptr;
    // Nothing is owed at the start of the heading. The blank is only written when another piece
    // follows, so several breaks in a row give one blank, and a tab at the end gives none.
    if (IsStructureMark(code) || code == scTab) blank = !pieces.empty();
    const bool noBreak = code == scNoBreakSpace || code == scNoBreakHyphen;
    if (!item.IsText() && !noBreak && (!picture || picture->IsHorizontalRule())) continue;
    if (std::exchange(blank, false)) pieces.push_back({u" ", nullptr, format});
    pieces.push_back({noBreak ? std::u16string(1, code) : std::u16string(item.Text), picture, format});
  }
  // The second condition covers a heading that is nothing but a drop cap: there is no piece behind
  // it whose format could be taken.
  for (size_t i = 0; i < initials && initials < pieces.size(); i++) pieces[i].Format = pieces[initials].Format;
  return pieces;
}

std::u16string GetTitleLetters(TPar& heading) {
  std::u16string letters;
  // Reads the heading just as WriteEntry does, so that the letters of an unchanged entry and its
  // heading agree.
  for (const TPiece& piece : ReadHeading(heading)) letters += LettersOf(piece.Text);
  return letters;
}

// What makes a heading look like one stays behind; what sets some of its words apart comes along, and so does a font
// of symbols.
void KeepEmphasis(std::vector<TPiece>& pieces, TPar& heading) {
  if (pieces.empty()) return;
  TCharFormat style = DefaultCharFormat(), common = pieces[0].Format;
  if (heading.GetStyle()) heading.GetStyle()->ResolveFormat(&style, nullptr);
  // Leaves in common only what all pieces share. In a heading that is italic throughout, italics
  // are common and are dropped below; if just one word is italic, that word keeps them.
  for (const TPiece& piece : pieces) UnsetDifferingCharProps(common, piece.Format);
  for (TPiece& piece : pieces) {
    const TCharFormat whole = piece.Format;
    UnsetEqualCharProps(piece.Format, style);
    UnsetEqualCharProps(piece.Format, common);
    // The size never comes along, so that the entry has that of its own style. The language does,
    // although it was most likely taken out as common to all pieces.
    piece.Format[cpSize] = Unset;
    piece.Format[cpLanguage] = whole[cpLanguage];
    // In a heading with symbols even a font that all pieces share is kept, since the same
    // characters would show other signs in the font of the entry.
    if (heading.Has(pfSymbolText) && whole[cpFont] != style[cpFont]) piece.Format[cpFont] = whole[cpFont];
  }
}

// A place for the text behind the number: a stop of its own, or the indent of the lines below. A wide number, as that
// of "Annexe A –", may reach beyond it.
bool HasStopForText(TDocEditing& doc, int styleId, const TEntryLooks& looks, const std::u16string& number) {
  TStyledPar entry(doc, styleId, doc.DefaultLanguage, looks);
  entry.Add(number);
  const std::unique_ptr<TPar> line = entry.Finish();
  line->Flags |= pfGenerated;
  // The number is laid out alone and without a limit to the width, so it stays on the first line
  // and its end can be measured there.
  line->Relayout(true, NoWidthLimit);
  const int32_t end = line->Lines[0]->GetTwipsX(static_cast<int32_t>(number.size()));
  const TParFormat& format = line->Format;
  // With a left indent of 480 and a hanging first line, a number that ends at 300 has its place at
  // the indent. One that ends at 900 needs a stop of its own behind 900; a right stop doesn't
  // count, as that is where the page goes.
  return (format[ppFirstIndent] < 0 && end < format[ppLeftIndent]) ||
         std::ranges::any_of(TabManager->GetTable(format[ppTabs]),
                             [&](const TTabStop& stop) { return stop.Kind != tkRight && stop.Position > end; });
}

std::unique_ptr<TPar> WriteEntry(TDocEditing& doc, const THeading& heading, const TTOC_Options& options,
                                 const TEntryLooks& looks, bool numberTabs) {
  TPar& source = *doc.Pars[heading.Par];
  std::vector<TPiece> pieces = ReadHeading(source);
  KeepEmphasis(pieces, source);
  const int style = EntryStyleId(doc.Styles, options, heading.Level);
  TStyledPar entry(doc, style, source.GetPlainFormat(0)[cpLanguage], looks);
  // The entry is tied to its heading by the bookmark alone, so MarkHeadings must have run before.
  const TField& link = *doc.NewField(fkField, ftHyperlink, BuildHyperlinkField({.Anchor = heading.Bookmark}));
  entry.Begin(link);
  std::u16string number = source.GetListNumberText();
  // The number is measured without its closing blank, which the tab would replace. Where the tab
  // would find no stop, the blank stays.
  if (numberTabs && number.ends_with(u' ') && HasStopForText(doc, style, looks, number.substr(0, number.size() - 1)))
    number.back() = scTab;
  entry.Add(number);
  for (const TPiece& piece : pieces) {
    if (!piece.Picture)
      entry.Add(piece.Text, piece.Format);
    else if (options.Captions.empty())  // else it is what the caption belongs to
      entry.AddShape(*piece.Picture, piece.Format);
  }
  const bool hasPage = options.HasPages(heading.Level);
  if (hasPage) {
    const TField& page = *doc.NewField(fkField, ftPageRef, u"PAGEREF " + QuoteIfNeeded(heading.Bookmark));
    entry.Add(options.RightAligned ? u"\t" : u" ");
    entry.Begin(page);
    // Stands in for the page number until MakeTable updates the page references in its second
    // step.
    entry.Add(u"?");
    entry.End(page);
  }
  entry.End(link);
  std::unique_ptr<TPar> par = entry.Finish();
  if (hasPage && options.RightAligned) KeepPageAtRight(*par, par->Format);
  return par;
}

std::u16string ExplainNoHeadings(TDocEditing& doc, const TTOC_Options& options, const TLevels& levels) {
  const std::u16string name = u"\"" + options.Bookmark + u"\"";
  // A missing bookmark is reported first, since then neither captions nor headings were looked
  // for.
  if (!options.Bookmark.empty() && !doc.FindBookmark(options.Bookmark)) return u"Le signet " + name + u" n'existe pas.";
  if (!options.Captions.empty()) return u"Aucune légende \"" + options.Captions + u"\" ne se trouve dans ce document.";
  return (options.Bookmark.empty()
              ? u"Aucun paragraphe de titre ne se trouve dans ce document."
              : u"Le fragment de document associé au signet " + name + u" ne contient aucun paragraphe de titre.") +
         u" Veuillez créer des titres en appliquant des styles de niveau hiérarchique (" + levels.Names + u").";
}

// --- The styles

void ImportTocStyles(TStyleChange& change, TStyleList sheet, const std::vector<int>& ids, bool replace) {
  for (int i = 0; i < sheet.Count(); i++) {  // the lists of another document can't come along
    sheet[i]->ParFormat.Set(ppList, 0);
    sheet[i]->ParFormat.Set(ppListLevel, Unset);
  }
  TImportStylesInfo info(sheet);
  info.ReplaceExisting = replace;
  for (const int id : ids) {
    // Styles that the sheet doesn't have are passed over; EnsureTocStyles fills such gaps from its
    // next source.
    if (const int index = sheet.IndexOfId(id); index >= 0) info.Requested.push_back(index);
  }
  change.Styles.ImportStyles(info);
  for (const int index : info.Imported) change.Changed(index);
}

// Each level looks like the one above it, a little further right.
void AddDefaultTocStyle(TStyleChange& change, int id) {
  TStyleList& styles = change.Styles;
  const int above = id > siToc1 && id <= siToc9 ? styles.IndexOfId(id - 1) : -1;
  const int base = above >= 0 ? above : styles.IndexOfId(siNormal);
  ImportTocStyles(change, StyleManager->DefaultSheet, {id}, false);
  const int index = styles.IndexOfId(id);
  if (index < 0 || base < 0) return;
  styles[index]->BasedOn = base;
  if (id == siTocTitle) return;
  TParFormat inherited;
  styles[base]->ResolveFormat(nullptr, &inherited);
  // A level based on the one above it goes 240 further in than that one. Without it the base is
  // the normal style, and the whole distance is added at once: level 3 gets 2 * 240 = 480.
  styles[index]->ParFormat.Set(ppLeftIndent, inherited[ppLeftIndent] + (above >= 0 ? 1 : id - siToc1) * LevelIndent);
}

void EnsureTocStyles(TDocEditing& doc, TStyleChange& change, int deepest, const TStyleList* templateStyles) {
  std::vector<int> ids{siTocTitle};
  for (int level = 0; level < deepest; level++) ids.push_back(siToc1 + level);
  const auto missing = [&](int id) { return change.Styles.IndexOfId(id) < 0; };
  // The sources in order of rank: a template that was asked for replaces what is there, the
  // document's own template only adds what is missing, and the built-in defaults fill the rest.
  // The ids of the levels rise, so that AddDefaultTocStyle finds the level above already in place.
  if (templateStyles) ImportTocStyles(change, *templateStyles, ids, true);
  if (std::ranges::any_of(ids, missing)) ImportTocStyles(change, doc.LoadTemplateStyles(), ids, false);
  for (const int id : ids) {
    if (missing(id)) AddDefaultTocStyle(change, id);
  }
}

TList<TField*> CollectInnerFields(TDocEditing& doc, const TFragment& table, TFieldType type) {
  TList<TField*> inner;
  for (TField* field : doc.CollectFields(table, fkField, type)) {
    // A field that begins in front of the table and only reaches into it isn't one of its own.
    if (PosInFragment(field->Start, table)) inner.Add(field);
  }
  return inner;
}

// The paragraphs that show how the entries of a table look. Where other programs have found none yet, a sentence that
// says so may stand in their style.
std::vector<int> FindEntries(TDocEditing& doc, const TField& table) {
  const TFragment range = doc.GetFieldRange(table);
  std::vector<int> entries;
  for (int par = range.Start.Par; TDocPos{par, 0} < range.End; par++) {
    if (LevelOfEntry(doc.Pars[par]->GetStyle()) > 0 && !LettersOf(doc.Pars[par]->GetText()).empty())
      entries.push_back(par);
  }
  // Two or more are taken as real entries. A single one is checked further: a tab or a page
  // reference proves it, else it must end with the title of one of the headings. If it doesn't,
  // the table counts as having no entries.
  if (entries.size() != 1) return entries;
  const std::u16string text = doc.Pars[entries[0]]->GetText();
  if (text.find(scTab) != text.npos || !CollectInnerFields(doc, range, ftPageRef).IsEmpty()) return entries;
  const TLevels levels(doc.Styles, ParseTocField(table.Code));
  const auto isNamed = [&](const THeading& heading) {
    const std::u16string title = GetTitleLetters(*doc.Pars[heading.Par]);
    return !title.empty() && LettersOf(text).ends_with(title);
  };
  if (std::ranges::none_of(FindHeadings(doc, levels, doc.GetMainTextRange(), &table), isNamed)) entries.clear();
  return entries;
}

// What the user did by hand to the first paragraph of a style becomes the style's, and so outlives the paragraph.
void TakeStylesFromTable(TDocEditing& doc, TStyleChange& change, const TField& field) {
  std::map<int32_t, int> firstPars;  // by the id of their style: levels before those that are based on them
  for (const int par : FindEntries(doc, field)) firstPars.try_emplace(doc.Pars[par]->GetStyle()->Id, par);
  const TFragment table = doc.GetFieldRange(field);
  for (int par = table.Start.Par; TDocPos{par, 0} < table.End; par++) {
    const TStyle* style = doc.Pars[par]->GetStyle();
    if (style && style->Id == siTocTitle) firstPars.try_emplace(siTocTitle, par);
  }
  for (const auto& [id, par] : firstPars) {
    const int index = doc.Pars[par]->Format[ppStyle];
    // Only formatting that the whole paragraph shares is taken, so one bold word doesn't make the
    // style bold. The mark at the end is left out, unless the paragraph holds nothing else.
    TCharFormat chars = doc.GetCommonCharFormat(MakeParFragment(par, 0, std::max(1, doc.GetParLength(par) - 1)));
    TParFormat pars = doc.Pars[par]->Format;
    TCharFormat styleChars;
    TParFormat stylePars;
    // Read from the styles as changed so far. Since levels come before those based on them, a
    // change that one level has passed on isn't found again as a difference of the next.
    change.Styles[index]->ResolveFormat(&styleChars, &stylePars, TStyle::ListIndents);
    TParFormat shown = stylePars;
    // WriteEntry adjusts its paragraphs in the same way. Doing so to the style's format first
    // keeps that adjustment from being taken for something the user did.
    KeepPageAtRight(*doc.Pars[par], shown);
    if (pars[ppFirstIndent] == 0) stylePars = shown;
    stylePars.Set(ppTabs, shown[ppTabs]);
    UnsetEqualCharProps(chars, styleChars);
    UnsetEqualParProps(pars, stylePars);
    chars[cpLanguage] = chars[cpCharStyle] = Unset;
    for (const TParProp own : {ppStyle, ppOutlineLevel, ppList, ppListLevel, ppInTable, ppCollapsed})
      pars.Set(own, Unset);
    // A page break in front of an entry belongs to that one paragraph, but in front of the title
    // it is a part of the look.
    if (id != siTocTitle) pars.Set(ppPageBreakBefore, Unset);
    if (chars.IsClear() && pars.IsClear()) continue;
    OverrideCharProps(change.Styles[index]->CharFormat, chars);
    OverrideParProps(change.Styles[index]->ParFormat, pars);
    change.Changed(index);
  }
}

// Other tables in the same styles look as they did: what is this one's alone goes on its own paragraphs.
TEntryLooks KeepOtherTables(TDocEditing& doc, TStyleChange& change, const TField& field) {
  // The indices of styles that other tables use, together with all styles these are based on,
  // since a change to a base would show there too.
  std::set<int> shared;
  for (const TField* other : doc.CollectFields(doc.GetMainTextRange(), fkField, ftToc)) {
    const TFragment table = doc.GetFieldRange(*other);
    for (int par = table.Start.Par; other != &field && TDocPos{par, 0} < table.End; par++) {
      const int style = doc.Pars[par]->Format[ppStyle];
      if (!shared.insert(style).second) continue;
      for (const int base : doc.Styles.GetAncestors(style)) shared.insert(base);
    }
  }
  // Keeps the look that this table is to have, before the shared styles go back to what the
  // document has. The difference between the two is what its paragraphs must carry themselves.
  const TStyleList wanted = change.Styles;
  for (const int style : shared) {
    change.Styles[style]->CharFormat = doc.Styles[style]->CharFormat;
    change.Styles[style]->ParFormat = doc.Styles[style]->ParFormat;
  }
  TEntryLooks looks;
  for (int i = 0; i < wanted.Count(); i++) {
    if (wanted[i]->Id != siTocTitle && LevelOfEntry(wanted[i]) == 0) continue;
    TEntryLook look, said;
    wanted[i]->ResolveFormat(&look.Chars, &look.Pars, TStyle::ListIndents);
    change.Styles[i]->ResolveFormat(&said.Chars, &said.Pars, TStyle::ListIndents);
    UnsetEqualCharProps(look.Chars, said.Chars);
    UnsetEqualParProps(look.Pars, said.Pars);
    looks[wanted[i]->Id] = look;
  }
  std::set<int32_t> written;
  for (const int par : FindEntries(doc, field)) written.insert(doc.Pars[par]->GetStyle()->Id);
  TCharFormat above;  // a level that is new has the letters of the others
  // Goes down from level 1 and remembers font and size of the last level that has entries. If
  // levels 1 and 2 were written and 3 is new, 3 gets the letters of 2 wherever they differ from
  // the style.
  for (int id = siToc1; id <= siToc9; id++) {
    TCharFormat& chars = looks[id].Chars;
    if (written.contains(id))
      above = {{cpFont, chars[cpFont]}, {cpSize, chars[cpSize]}};
    else
      OverrideCharProps(chars, above);
  }
  return looks;
}

// --- The table

// Words that were written in front of the title, in its line, are a part of it.
TDocPos FindTableStart(TDocEditing& doc, const TField& table) {
  const TDocPos start = doc.GetFieldRange(table).Start;
  const TStyle* style = doc.Pars[start.Par]->GetStyle();
  const std::u16string before = doc.Pars[start.Par]->GetText().substr(0, static_cast<size_t>(start.Offset));
  const auto isText = [](char16_t c) { return c >= u' ' || c == scNoBreakSpace; };  // nothing that a title would lose
  const bool isTitle = style && style->Id == siTocTitle && std::ranges::all_of(before, isText);
  return isTitle ? TDocPos{start.Par, 0} : start;
}

// Removes the bookmarks that lie on a table as a whole, and returns their names: links to it lead there.
std::vector<std::u16string> TakeTableBookmarks(TDocEditing& doc, const TField& table) {
  const TFragment range = doc.GetFieldRange(table);
  std::vector<TField*> marks;
  // The marks are gathered before any is deleted. One that begins with the table but ends in a
  // paragraph behind it covers more than the table, and stays.
  for (TField* field : doc.CollectFieldsInRange({range.Start, range.Start})) {
    const bool same = field->Start == range.Start && field->End.Par <= range.End.Par;
    if (field->Kind == fkBookmark && !(field->Flags & ffHidden) && same) marks.push_back(field);
  }
  std::vector<std::u16string> names;
  for (TField* mark : marks) {
    names.push_back(mark->Code);
    doc.DeleteField(*mark);
  }
  return names;
}

std::u16string MakeTableBookmarkName(TDocEditing& doc) {
  std::u16string name(TableBookmark);
  for (int number = 2; doc.FindBookmark(name); number++) name = NumberedBookmarkName(TableBookmark, number);
  return name;
}

// Code is kept apart from Options: a rebuild passes the code of the old table unchanged, while the
// options also reflect what was read from its look. KeepsLook requires Old, which PrepareStyles
// then dereferences.
struct TTableRequest {
  TTOC_Options Options;
  std::u16string Code;
  TField* Old = nullptr;
  bool KeepsLook = false;  // of the old one
  TLevelSet NumberTabs;    // between the numbers of headings and their texts
  const TStyleList* TemplateStyles = nullptr;
};

TEntryLooks PrepareStyles(TDocEditing& doc, const TTableRequest& request, int par, int deepest) {
  // All steps work on this change, which the document only gets at the end. The look of the old
  // table is taken first, before styles are added; KeepOtherTables comes last, as it must compare
  // the finished styles, tabs included.
  TStyleChange change(doc.Styles);
  if (request.KeepsLook) TakeStylesFromTable(doc, change, *request.Old);
  EnsureTocStyles(doc, change, deepest, request.TemplateStyles);
  const int32_t right = GetRightTabPosition(doc, par, doc.GetSection(par)->Format);
  for (int level = 1; level <= deepest && request.Options.RightAligned; level++) {
    if (!request.Options.HasPages(level)) continue;
    const int id = EntryStyleId(change.Styles, request.Options, level);
    // In a table that keeps its look, each level keeps its leader.
    TParFormat format;
    if (const int index = change.Styles.IndexOfId(id); index >= 0)
      change.Styles[index]->ResolveFormat(nullptr, &format);
    // The stop for the page is taken to be the last one in the style, so its leader is the one to
    // keep.
    const TTabTable& own = TabManager->GetTable(format[ppTabs]);
    GiveRightTab(change, id, right,
                 request.KeepsLook && own.Count() > 0 ? own[own.Count() - 1].Leader : request.Options.Leader,
                 request.NumberTabs[static_cast<size_t>(level)]);
  }
  const TEntryLooks looks = request.KeepsLook ? KeepOtherTables(doc, change, *request.Old) : TEntryLooks();
  ModifyEntryStyles(doc, std::move(change));
  return looks;
}

TField& WriteTable(TDocEditing& doc, const TTableRequest& request, TDocPos place) {
  const TTOC_Options& options = request.Options;
  // FindTableStart has found words in front of the field that belong to the title. The field is
  // set anew around them, so that they are replaced together with the table instead of being left
  // beside the new title.
  if (request.Old && place < doc.GetFieldRange(*request.Old).Start) {
    const TDocPos end = doc.GetFieldRange(*request.Old).End;
    doc.DeleteField(*request.Old);
    doc.InsertFieldMarks(*request.Old, {place, end});
  }
  // Taken off before the text is replaced, and put around the new table at the end under the same
  // names, so links to the table still work.
  std::vector<std::u16string> names =
      request.Old ? TakeTableBookmarks(doc, *request.Old) : std::vector<std::u16string>();
  // Comes before the search for headings: paragraphs added here would shift the indices that
  // FindHeadings returns. For the same reason the entries are collected in pars and only put into
  // the document once all headings have been read.
  const int par = MakeRoomForPars(doc, place);
  const int32_t language = doc.GetLanguageAt(par, 0);
  doc.EnsureBuiltinStyle(siNormal);

  const TLevels levels(doc.Styles, options);
  const TField* part = doc.FindBookmark(options.Bookmark);
  std::vector<THeading> headings;
  // A bookmark that is named but gone doesn't widen the search to the whole text. The list stays
  // empty, and the table shows the explanation instead.
  if (part || options.Bookmark.empty()) {
    headings = FindHeadings(doc, levels, part ? doc.GetFieldRange(*part) : doc.GetMainTextRange(), request.Old);
  }

  TParList pars;
  TEntryLooks looks;
  const auto add = [&](int styleId, std::u16string_view text, const TCharFormat& special = {}) {
    TStyledPar line(doc, styleId, language, looks);
    line.Add(text, special);
    pars.Add(line.Finish());
  };
  if (headings.empty()) {
    add(siNormal, ExplainNoHeadings(doc, options, levels), {{cpBold, 1}, {cpColor, ErrorColor}});
  } else {
    // The lambda above holds looks by reference, so the title and the entries written from here on
    // get what this returns.
    looks = PrepareStyles(doc, request, par, levels.Deepest);
    MarkHeadings(doc, headings);
    if (options.HasTitle && !options.Title.empty()) add(siTocTitle, options.Title);
    for (const THeading& heading : headings)
      pars.Add(WriteEntry(doc, heading, options, looks, request.NumberTabs[static_cast<size_t>(heading.Level)]));
  }
  const int count = pars.Count();
  TField& table = *doc.NewField(fkField, ftToc, request.Code);
  PutGeneratedText(doc, par, std::move(pars), table, request.Old);
  // A paragraph of length 1 holds only its mark, and can serve as the gap behind the table unless
  // it carries a section break.
  const bool hasRoom = doc.GetParLength(par + count) == 1 && !doc.Pars[par + count]->GetSectionBreak();
  if (!request.Old && !headings.empty() && !hasRoom) {  // between it and the text
    pars = {};
    add(siNormal, u"");
    pars[0]->Format.Set(ppInTable, doc.IsInTable(par));
    doc.ReplacePars(par + count, 0, std::move(pars), stMainText);
  }
  if (names.empty()) names.push_back(MakeTableBookmarkName(doc));
  for (const std::u16string& name : names)
    doc.InsertFieldMarks(*doc.NewField(fkBookmark, 0, name), doc.GetFieldRange(table));
  return table;
}

// Behind the line at whose end the caret stands, else in front of it.
TDocPos FindPlaceForTable(TDocEditing& doc) {
  const TDocPos caret = doc.HasSelection() ? doc.Selection.Last().End : doc.Caret;
  // In an empty paragraph the caret is at its end as well, so the table takes that place.
  return caret.Offset >= doc.GetParLength(caret.Par) - 1 ? caret : TDocPos{caret.Par, 0};
}

// The page numbers need pages that hold the table, so they come with a step of their own.
void MakeTable(TDocEditing& doc, const TTableRequest& request) {
  const TDocPos place = request.Old ? FindTableStart(doc, *request.Old) : FindPlaceForTable(doc);
  // Tables are only made in the main text; for a caret in a note or a header nothing happens.
  if (doc.GetStory(place.Par) != stMainText) return;
  TField* table = nullptr;
  doc.Do.Run(daInsertToc, [&] { table = &WriteTable(doc, request, place); });
  doc.Do.RunChained(ukToc, [&] { doc.Do.UpdateFields(doc.GetFieldRange(*table), ftPageRef); });
}

// The levels whose entries hold more tabs than the one in front of the page. One that the table doesn't have yet will
// look like the others.
TLevelSet FindNumberTabs(TDocEditing& doc, const TFragment& table, const TTOC_Options& options) {
  TLevelSet met, tabs;
  for (int par = table.Start.Par; TDocPos{par, 0} < table.End; par++) {
    const auto level = static_cast<size_t>(LevelOfEntry(doc.Pars[par]->GetStyle()));
    if (level == 0) continue;
    met.set(level);
    // One tab is expected in front of the page, if the level has pages there. An entry made of
    // "1", tab, "Titre", tab, "5" has two, so one of them belongs to the number.
    const int pageTabs = options.RightAligned && options.HasPages(static_cast<int>(level));
    if (std::ranges::count(doc.Pars[par]->GetText(), char16_t{scTab}) > pageTabs) tabs.set(level);
  }
  // If some level has such tabs, those without entries get them too. If none has, the set stays
  // empty.
  return tabs.any() ? tabs | ~met : tabs;
}

// A heading that was written anew, or changed places with one of the same text, has another bookmark than its entry.
bool LeadsTo(TDocEditing& doc, int entry, const THeading& heading) {
  const auto isThere = [&](std::u16string_view name) {
    const TField* bookmark = doc.FindBookmark(name);
    return bookmark && bookmark->Start.Par <= heading.Par && heading.Par <= bookmark->End.Par;
  };
  const TFragment range = doc.GetParRange(entry);
  // An entry without any fields passes, as there is nothing in it that could lead elsewhere. A
  // link with a target of its own leads out of the document and isn't checked either.
  return std::ranges::all_of(CollectInnerFields(doc, range, ftPageRef),
                             [&](auto* page) { return isThere(ParseBookmarkRefField(page->Code).Bookmark); }) &&
         std::ranges::all_of(CollectInnerFields(doc, range, ftHyperlink), [&](auto* link) {
           const THyperlink parts = ParseHyperlinkField(link->Code);
           return !parts.Target.empty() || isThere(parts.Anchor);
         });
}

// The places that the entries name, each once; null where one is gone.
std::vector<const TField*> FindNamedPlaces(TDocEditing& doc, const TFragment& table) {
  std::vector<const TField*> places;
  for (const TField* link : CollectInnerFields(doc, table, ftHyperlink)) {
    if (const THyperlink parts = ParseHyperlinkField(link->Code); parts.Target.empty())
      places.push_back(doc.FindBookmark(parts.Anchor));
  }
  // The page references are only asked when no link names a place, since an entry with both would
  // otherwise count twice.
  if (!places.empty()) return places;
  for (const TField* page : CollectInnerFields(doc, table, ftPageRef))
    places.push_back(doc.FindBookmark(ParseBookmarkRefField(page->Code).Bookmark));
  return places;
}

// Everything that the entries named is gone. Those that never named a place may have come from headings that only
// another program knows.
bool LeadsNowhere(TDocEditing& doc, const TFragment& table) {
  const std::vector<const TField*> places = FindNamedPlaces(doc, table);
  return !places.empty() && std::ranges::none_of(places, std::identity());
}

// A heading was deleted or moved.
bool LeadsAstray(TDocEditing& doc, const TFragment& table) {
  const std::vector<const TField*> places = FindNamedPlaces(doc, table);
  // The null test must come first: the comparison by start would dereference the places that are
  // gone.
  return !std::ranges::all_of(places, std::identity()) || !std::ranges::is_sorted(places, {}, &TField::Start);
}

// Captions are known by their fields, so that one which names no place can be told by its text.
bool ListsOtherCaptions(TDocEditing& doc, const TFragment& table, const std::vector<std::u16string>& titles) {
  auto next = titles.begin();
  for (int par = table.Start.Par; TDocPos{par, 0} < table.End; par++) {
    const std::u16string text = doc.Pars[par]->GetText();
    const size_t tab = text.rfind(scTab);
    if (tab == text.npos) continue;
    // Entries and titles are gone through in step, so one entry too many or one out of order shows
    // at once. One too few isn't noticed here; the caller looks for missing titles itself.
    if (next == titles.end() || !LettersOf(text.substr(0, tab)).ends_with(*next++)) return true;
  }
  return false;
}

// An entry whose page was deleted, or has got text behind it: a slip rather than a correction.
bool IsPageSpoilt(TDocEditing& doc, int entry, const std::u16string& behindTab) {
  const TList<TField*> pages = CollectInnerFields(doc, doc.GetParRange(entry), ftPageRef);
  // With a page field "12", an entry that ends in "12" is sound, but one that ends in "12 bis" is
  // not, as the field doesn't end with that. Where there is no page field, only a missing page
  // counts.
  return behindTab.empty() ||
         (!pages.IsEmpty() &&
          !LettersOf(doc.GetRangeText(doc.GetFieldRange(*pages.Last()), stPlain)).ends_with(behindTab));
}

// Entries whose pages are plain text, as some programs write them: no update of fields reaches these.
bool HasWrongPages(TDocEditing& doc, const TFragment& table, const std::vector<THeading>& headings,
                   const std::vector<std::u16string>& titles) {
  std::vector<std::pair<TDocPos, std::u16string>> pages;  // by the titles that should be on them
  size_t next = 0;
  for (int par = table.Start.Par; TDocPos{par, 0} < table.End; par++) {
    const std::u16string text = doc.Pars[par]->GetText();
    const size_t tab = text.rfind(scTab);
    const std::u16string page = tab == text.npos ? u"" : LettersOf(text.substr(tab));
    if (page.empty() || !std::ranges::all_of(page, IsCharAlphaNumericW)) continue;
    const std::u16string entry = LettersOf(text.substr(0, tab));
    // The search goes on behind the last title that was found, so two headings of the same name
    // are matched in their order. An entry without a match is skipped and doesn't move the start.
    size_t found = next;
    while (found < titles.size() && !entry.ends_with(titles[found])) found++;
    if (found == titles.size()) continue;
    next = found + 1;
    const int heading = headings[found].Par;
    // Entries with a page reference are left out, because an update of fields sets those right.
    if (CollectInnerFields(doc, doc.GetParRange(par), ftPageRef).IsEmpty())
      pages.emplace_back(TDocPos{heading, FindTitle(doc.Pars[heading]->GetText())}, page);
  }
  // Spares the document the full pagination below when there is nothing to compare.
  if (pages.empty()) return false;
  const TTemporaryViewMode view(doc, vmPageLayout);
  const TExpandedHeadings whole(doc);
  doc.PaginateAll();
  return std::ranges::any_of(
      pages, [&](const auto& page) { return GetPageNumberText(doc, FindPageOf(doc, page.first)) != page.second; });
}

}  // namespace

void InsertTableOfContents(TDocEditing& doc, const TTOC_Options& options, TField* old,
                           const TStyleList* templateStyles) {
  TLevelSet numberTabs;  // a table that keeps its styles keeps those, too
  // When the styles come from a template, its look replaces the old one, and the tabs behind
  // numbers aren't carried over.
  if (old && !templateStyles)
    numberTabs = FindNumberTabs(doc, doc.GetFieldRange(*old), AnalyseTableOfContents(doc, *old));
  MakeTable(doc, {.Options = options,
                  .Code = BuildTocField(options),
                  .Old = old,
                  .NumberTabs = numberTabs,
                  .TemplateStyles = templateStyles});
}

void RebuildTableOfContents(TDocEditing& doc, TField& table) {
  const TTOC_Options options = AnalyseTableOfContents(doc, table);
  MakeTable(doc, {.Options = options,
                  .Code = table.Code,
                  .Old = &table,
                  .KeepsLook = true,
                  .NumberTabs = FindNumberTabs(doc, doc.GetFieldRange(table), options)});
}

bool IsTableOfContentsStale(TDocEditing& doc, const TField& table, TFieldUpdate update) {
  if (!CanRebuildToc(doc, table.Code)) return false;
  const TTOC_Options options = AnalyseTableOfContents(doc, table);
  const TLevels levels(doc.Styles, options);
  const TField* part = doc.FindBookmark(options.Bookmark);
  // Without its bookmark a rebuild would only put an explanation in place of the entries, so the
  // table is left as it is.
  if (!part && !options.Bookmark.empty()) return false;
  std::u16string wanted, written, all;
  std::vector<std::u16string> titles;
  const std::vector<THeading> headings =
      FindHeadings(doc, levels, part ? doc.GetFieldRange(*part) : doc.GetMainTextRange(), &table);
  for (const THeading& heading : headings) {
    TPar& par = *doc.Pars[heading.Par];
    // Each heading adds its level as a character code, then the letters of its number and title.
    // The entries are put together in the same way in written, so one comparison finds a change of
    // text, level or order.
    wanted += static_cast<char16_t>(heading.Level) + LettersOf(par.GetListNumberText());
    wanted += titles.emplace_back(GetTitleLetters(par));
  }
  std::vector<int> entries;
  const TFragment range = doc.GetFieldRange(table);
  for (int par = range.Start.Par; TDocPos{par, 0} < range.End; par++) {
    // Takes in all paragraphs, whatever their style, for tables whose entries are in styles that
    // aren't known here.
    all += LettersOf(doc.Pars[par]->GetText());
    const int level = LevelOfEntry(doc.Pars[par]->GetStyle());
    if (level == 0) continue;
    entries.push_back(par);
    std::u16string text = doc.Pars[par]->GetText();
    // What follows the end of the table in its last paragraph is no part of the entry.
    if (par == range.End.Par) text.resize(static_cast<size_t>(range.End.Offset));
    if (options.HasPages(level)) {
      // If there is no separator, rfind gives npos, and the min turns that into the size: the page
      // is empty and the text stays whole. A spoilt page only makes the table stale when the user
      // has asked for the update.
      const size_t page = std::min(text.rfind(options.RightAligned ? char16_t{scTab} : u' '), text.size());
      if (update == fuRequested && IsPageSpoilt(doc, par, LettersOf(text.substr(page)))) return true;
      text.resize(page);
    }
    written += static_cast<char16_t>(level) + LettersOf(text);
  }
  // With no heading left, an automatic update keeps the table rather than replace it by an
  // explanation. On request it is replaced, but only if all places that it names are gone.
  if (headings.empty()) return update == fuRequested && LeadsNowhere(doc, range);
  const auto leads = [&](int entry, const THeading& heading) { return LeadsTo(doc, entry, heading); };
  // Of entries in styles of another program, all that can be told is whether a heading is missing, or what they name.
  const auto isMissing = [&](const std::u16string& title) { return all.find(title) == all.npos; };
  const auto isOther = [&] {
    return std::ranges::any_of(titles, isMissing) || LeadsAstray(doc, range) ||
           (!options.Captions.empty() && options.PageNumbers && ListsOtherCaptions(doc, range, titles));
  };
  const bool otherHeadings =
      written.empty() ? isOther() : wanted != written || !std::ranges::equal(entries, headings, leads);
  // Comes last, because it may have to paginate the whole document.
  return otherHeadings || (options.PageNumbers && HasWrongPages(doc, range, headings, titles));
}

TTOC_Options AnalyseTableOfContents(TDocEditing& doc, const TField& table) {
  constexpr int Dots = 1;
  TTOC_Options options = ParseTocField(table.Code);
  if (!options.RightAligned && !HasFieldSwitch(table.Code, u'p')) {  // other programs need no switch for that
    options.RightAligned = true;
    options.Leader = Dots;
  }
  const TFragment range = doc.GetFieldRange(table);
  const auto endsWithNumber = [&](int par, char16_t before) {
    const std::u16string text = doc.Pars[par]->GetText();
    // If the separator is missing, the min gives the size of the text, the page is empty, and the
    // answer is no. Only the digits 0 to 9 count, so a page in Roman numerals isn't recognised
    // here.
    const std::u16string page = LettersOf(text.substr(std::min(text.rfind(before), text.size())));
    return !page.empty() && std::ranges::all_of(page, [](char16_t c) { return c >= u'0' && c <= u'9'; });
  };
  const auto hasPageAtTab = [&](int par) { return endsWithNumber(par, scTab); };  // also at no stop, or at a left one
  const auto hasPageAtBlank = [&](int par) { return endsWithNumber(par, u' '); };
  std::vector<int> entries = FindEntries(doc, table);
  // Entries on levels that have no pages can't tell how the pages are set.
  std::erase_if(entries, [&](int par) { return options.WithoutPages.Has(LevelOfEntry(doc.Pars[par]->GetStyle())); });
  if (!entries.empty()) {
    const TPar& entry = *doc.Pars[entries[0]];
    const TTabTable& tabs = TabManager->GetTable(entry.Format[ppTabs]);
    const auto stop = std::ranges::find(tabs, tkRight, &TTabStop::Kind);
    const bool hasStop = stop != tabs.end() && entry.GetText().find(scTab) != std::u16string::npos;
    options.RightAligned = hasStop || (options.PageNumbers && std::ranges::any_of(entries, hasPageAtTab));
    // Leaders that the options don't know are mapped to one they do: 4 becomes 3, and 5, 6 and
    // anything above become 1.
    constexpr int nearest[] = {0, 1, 2, 3, 3, Dots, Dots};
    if (hasStop) options.Leader = nearest[std::min<int>(stop->Leader, 6)];
    const bool plain = options.PageNumbers && HasFieldSwitch(table.Code, u'p');  // as other programs write them
    options.PageNumbers = options.RightAligned || !CollectInnerFields(doc, range, ftPageRef).IsEmpty() ||
                          (plain && std::ranges::all_of(entries, hasPageAtBlank));
  }
  // The user may have changed the title or taken it away; the code of other programs doesn't name it.
  const int first = range.Start.Par;
  const auto hasTab = [&](int par) { return doc.Pars[par]->GetText().find(scTab) != std::u16string::npos; };
  const bool hasEntry = TDocPos{first + 1, 0} < range.End && hasTab(first + 1);
  if (LevelOfEntry(doc.Pars[first]->GetStyle()) > 0) {
    options.HasTitle = false;
  } else if (!hasTab(first) && (hasEntry || (options.HasTitle && !entries.empty()))) {
    options.Title = doc.GetText({FindTableStart(doc, table), doc.GetParEndPos(first)}, stPlain);
    TrimSpacesW(options.Title);
    options.HasTitle = !options.Title.empty();
  }
  return options;
}

void DeleteTableOfContents(TDocEditing& doc, TField& table, bool withText) {
  const TFragment range = doc.GetFieldRange(table);
  TList<TField*> inner = CollectInnerFields(doc, range, ftHyperlink);
  // The names must be gathered now, while the links can still be read. Page references join the
  // list only after the loop, which parses each item as a link.
  std::vector<std::u16string> bookmarks;
  for (const TField* link : inner) {
    if (const THyperlink parts = ParseHyperlinkField(link->Code); parts.Target.empty())
      bookmarks.push_back(parts.Anchor);
  }
  for (const TField* bookmark : doc.Bookmarks) {
    if (doc.GetFieldRange(*bookmark).Start == range.Start) bookmarks.push_back(bookmark->Code);
  }
  inner.AddList(CollectInnerFields(doc, range, ftPageRef));

  const TUndoKind kind = withText ? ukDelete : ukDeleteFields;
  const auto remove = [&] {
    if (withText) return DeleteGeneratedText(doc, table);
    // Without the text only the fields go, those of the entries and the table itself; the
    // paragraphs stay as ordinary text.
    inner.Add(&table);
    doc.Do.DeleteFields(inner);
  };
  doc.Do.Run(daDeleteToc, remove, kind);

  // Asked after the table is gone, so that its own links no longer count as a need. The names in
  // this set are in lower case, and each bookmark is looked up accordingly.
  const std::set<std::u16string> needed = CollectBookmarksInFields(doc);  // by other tables, and by references
  TList<TField*> unused;
  for (const std::u16string& name : bookmarks) {
    TField* bookmark = needed.contains(LowerCaseW(name)) ? nullptr : doc.FindBookmark(name);
    if (bookmark) unused.Add(bookmark);
  }
  const char* const question =
      "Veltrano est en train de supprimer une table des matières.\r\rVoulez-vous que les signets correspondants soient "
      "eux aussi supprimés ?";
  if (unused.IsEmpty() ||
      Host().ShowOptionalMessageBox(omTocBookmarks, question, bkConfirmation, bbYes | bbNo) != mrYes)
    return;
  // Chained to the deletion of the table and under the same kind, though the user is only asked
  // after the first step is done.
  doc.Do.RunChained(kind, [&] { doc.Do.DeleteFields(unused); });
}
