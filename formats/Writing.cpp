/*
 * Turns the model of a document into what writers of files can put down in order. SplitIntoRuns
 * gives the content of a paragraph as runs with their full formats, and moves the marks of fields
 * so that these nest. Other functions adjust such runs for breaks and tables, reword field codes,
 * or give the formats, headers, sections and rows as a file should state them. They mostly return
 * copies or change the caller's runs. A field that has to begin in the next paragraph is handed on
 * through the caller's optional run.
 */
#include "formats/Writing.h"

#include <algorithm>
#include <unordered_set>
#include <utility>

#include "document/model/FieldCodes.h"
#include "document/model/FieldTypes.h"
#include "document/model/PageMeasures.h"
#include "document/model/StateFlags.h"
#include "document/model/UnusedHeaders.h"
#include "editing/generated/Index.h"
#include "editing/text/BreakFormat.h"
#include "formats/FileFormats.h"
#include "formats/builder/LoadBuilder.h"
#include "foundation/core/DocFormats.h"
#include "foundation/core/Errors.h"
#include "foundation/managers/Tabs.h"
#include "foundation/settings/FileOptions.h"
#include "foundation/text/Encoding.h"
#include "foundation/text/Text.h"

namespace {

// Null for an item of another kind, so callers needn't look at the kind first.
const TField* FieldOf(const TContentItem& item, int kind) {
  return item.IsTag(kind) ? TField::FromHandle(item.Value) : nullptr;
}

bool IsTable(const TField* field) { return field && (field->IsField(ftToc) || field->IsField(ftIndex)); }

// Tags without length may stand in front of the field, but text may not. An index behind the last
// paragraph is allowed, and gives false.
bool BeginsWithTable(const TDocModel& doc, int par) {
  if (par >= doc.Pars.Count()) return false;
  for (const TContentItem& item : doc.Pars[par]->Content) {
    if (item.Length() > 0) return false;
    if (IsTable(FieldOf(item, tkFieldBegin))) return true;
  }
  return false;
}

// Each within the bookmark that names it.
void AddStoredValues(std::vector<TFormatRun>& runs) {
  // Goes by index, since the insertion below invalidates iterators. A field has a value to add
  // when it is a real field with a stored text, and that text isn't the value of a variable: those
  // go out by GetShownVariables.
  for (size_t i = 0; i < runs.size(); i++) {
    const TField* field = FieldOf(runs[i].Item, tkFieldBegin);
    if (!field || field->Kind != fkField || field->MarkText.empty() || !ShownVariable(*field).empty()) continue;
    const auto place =
        std::find_if(runs.begin() + static_cast<ptrdiff_t>(i) + 1, runs.end(), [](const TFormatRun& run) {
          // Passes the bookmarks that begin right behind the field: field, bookmark, text becomes
          // field, bookmark, value, text. The value takes the format of the field's beginning.
          const TField* inner = FieldOf(run.Item, tkFieldBegin);
          return !inner || inner->Kind != fkBookmark;
        });
    TFormatRun value = runs[i];
    value.Item = {.Text = field->MarkText};
    runs.insert(place, value);
  }
}

// Files know no fields that overlap. So where they meet, the first ends before the next begins; where several begin,
// the longest comes first, and a symbol, whose text is in its code, last.
void PartFields(std::vector<TFormatRun>& runs, TDocModel& doc) {
  const auto begunBy = [](const TFormatRun& run) {
    const TField* field = FieldOf(run.Item, tkFieldBegin);
    return field && field->Kind == fkField ? field : nullptr;
  };
  // Only marks between here and the current run may change places. Text and other characters are
  // never crossed, so no field gains or loses any.
  auto place = runs.begin();  // behind the last text
  for (auto run = place; run != runs.end(); ++run) {
    const auto isPartner = [&](const TFormatRun& other) { return other.Item.Value == run->Item.Value; };
    // Whether the field that begins with other has to begin behind the current run. If one field
    // ends at 5 and the next at 9, the second moves in front of the first. A field that has ended
    // within this stretch already is left where it is.
    const auto belongsBehind = [&](const TFormatRun& other) {
      const TField *before = begunBy(other), *field = begunBy(*run);
      const auto endsIt = [&](const TFormatRun& end) { return FieldOf(end.Item, tkFieldEnd) == before; };
      if (!before || std::any_of(place, run, endsIt)) return false;
      return before->IsField(ftSymbol) || (field && doc.GetFieldRange(*before).End < doc.GetFieldRange(*field).End);
    };
    if (!run->Item.IsField()) {
      place = run + 1;
    } else if (run->Item.Kind == tkFieldBegin) {
      // When nothing belongs behind it, the search gives the run itself and the rotation moves
      // nothing.
      std::rotate(std::find_if(place, run, belongsBehind), run, run + 1);
    } else if (const auto begin = std::find_if(place, run, isPartner); begin != run) {  // nothing is in it
      const auto isSymbol = [](const TFormatRun& other) {
        const TField* field = FieldOf(other.Item, tkFieldBegin);
        return field && field->IsField(ftSymbol);
      };
      // The end of an empty field goes right behind its beginning, so that no other field gets
      // between the two. That of an empty bookmark or other mark goes only in front of the first
      // symbol that begins after it.
      std::rotate(begunBy(*begin) ? begin + 1 : std::find_if(begin, run, isSymbol), run, run + 1);
    } else if (std::any_of(place, run, begunBy)) {
      // The field began before the last text, and others have begun since: text, begin B, end A
      // becomes text, end A, begin B. Moving place on keeps several such ends in their order.
      std::rotate(place++, run, run + 1);
    }
  }
}

// A table of contents or an index in front of another one ends with its last entry: other programs would count the
// title of the next one among its entries. So it does in front of a section break, else they would lose the page
// numbers of that section's headers and footers.
void EndTables(std::vector<TFormatRun>& runs, const TPar& par) {
  // Without a paragraph mark among the runs there is nothing to do, and the loop doesn't start.
  auto mark = std::ranges::find_if(
      runs, [](const TFormatRun& run) { return run.Item.IsTag(tkChar) && run.Item.Value == scParEnd; });
  for (auto run = mark; run != runs.end(); ++run) {
    const int next = par.GetIndex() + 1;
    const bool endsSection = next < par.Doc->Pars.Count() && par.Doc->Pars[next]->EndsWithMark(scSectionBreak);
    const TField* ended = FieldOf(run->Item, tkFieldEnd);
    if (ended && ended->IsField(ftHyperlink)) break;  // it holds the mark, and the table holds it
    if (!IsTable(ended) || !(endsSection || BeginsWithTable(*par.Doc, next))) continue;
    // The end moves in front of the paragraph mark, which shifts by one place; mark follows it, so
    // that further ends line up behind the first.
    std::rotate(mark++, run, run + 1);
  }
}

// An index in columns of its own, from the break in front of them to the one behind. Behind a second one in front it
// would seem to begin with that.
bool HoldsItsBreaks(TDocModel& doc, const TField& field) {
  // Without a column count in its code the index has no sections of its own.
  if (!field.IsField(ftIndex) || ParseIndexField(field.Code).Columns <= 0) return false;
  const auto [start, end] = doc.GetFieldRange(field);
  const int last = end.Offset == 0 ? end.Par - 1 : end.Par;
  const TSection* before = doc.Pars[start.Par]->GetSectionBreak();
  // The field has to begin right in front of a continuous section break, and its last paragraph
  // has to end with a break too. That it spans more than one paragraph is tested before the next
  // one is looked at, which therefore exists.
  return before && before->Format.BreakKind == sbContinuous && start.Offset == doc.GetParLength(start.Par) - 1 &&
         last > start.Par && !IsSectionBreakAlone(*doc.Pars[start.Par + 1]) && doc.Pars[last]->GetSectionBreak() &&
         (end.Offset == 0 || end.Offset == doc.GetParLength(last)) && !doc.IsInTable(start.Par + 1);
}

// Of what begins at an edge of the positions from..to, all that stands in front of the text behind it. An index entry
// goes with its words, also where other programs put it: behind them.
bool BeginsWithin(const TPar& par, int32_t from, int32_t to, int32_t at, const TField& field) {
  auto* doc = field.IsField(ftXE) && (at == from || at == to) ? dynamic_cast<TDocEditing*>(par.Doc) : nullptr;
  if (doc && from < to) {
    const TFragment words = FindIndexedWords(*doc, field.Code, {par.GetIndex(), at});
    // When the words end where the entry stands, it belongs to the stretch that ends there and
    // holds them. With words at 4 to 8 and the entry at 8, it goes with 3 to 8 and not with 8 to
    // 12, so it isn't written twice.
    if (words.Start.Offset < at && words.End.Offset == at) return at == to && words.Start.Offset >= from;
  }
  // What begins at 8 is left by 3 to 8 to the stretch that starts there, except at the end of the
  // paragraph, where no other follows.
  return at < to || to == par.Length();
}

}  // namespace

// Gives the content between two offsets, each piece with the format in force there. Items that
// only change the format yield no run. Writers may ask for a paragraph in several stretches; the
// rules at the edges decide which one gets a mark that stands there.
std::vector<TFormatRun> SplitIntoRuns(const TPar& par, int32_t from, int32_t to, bool withValues) {
  const TContentPlace place = par.Content.PlaceBefore(from);
  // A copy, because it is brought up to date with each property on the way.
  TCharFormat format = *place.Format;
  std::vector<TFormatRun> runs;
  int32_t start = place.Offset;
  const auto endsItem = [&](const TContentItem& item) {
    return par.GetList() && (item.IsTag(tkCellEnd) || (item.IsTag(tkChar) && item.Value == scParEnd));
  };
  for (const TContentItem& item : par.Content.From(place)) {
    if (item.IsProp()) {
      format[TCharProp(item.Kind)] = static_cast<int32_t>(item.Value);
      continue;
    }
    const int32_t end = start + item.Length();
    // At the end position the loop goes on through marks without length, and stops at the first
    // item that has one.
    if (start > to || (start == to && end > start)) break;
    const TField* begun = start >= from ? FieldOf(item, tkFieldBegin) : nullptr;
    // Marks without length count at both edges, but beginnings of fields must also pass
    // BeginsWithin. Items with length count as soon as they reach beyond from.
    if (start == end ? start >= from && (!begun || BeginsWithin(par, from, to, start, *begun)) : end > from) {
      TFormatRun run{item, format};
      if (item.IsText()) {
        const auto skipped = static_cast<size_t>(std::max(0, from - start));
        // Cuts a text to the stretch: for an item at 10 to 20 and a stretch of 12 to 15, two
        // characters are skipped and three kept.
        run.Item.Text = item.Text.substr(skipped, static_cast<size_t>(std::min(to, end) - start) - skipped);
      }
      // Word shows the number of a paragraph in the format of its mark, so a raised or lowered
      // mark would take the number with it.
      if (endsItem(item)) run.Format[cpVertPos] = vpBaseline;
      runs.push_back(run);
    }
    start = end;
  }
  // Stored values are text, so they have to be in place before PartFields looks which marks have
  // no text between them. EndTables comes last, as it puts ends in front of the paragraph mark,
  // which PartFields doesn't cross.
  if (withValues) AddStoredValues(runs);
  PartFields(runs, *par.Doc);
  EndTables(runs, par);
  return runs;
}

// Other programs know a built-in style by the name that it has in their language, or by the English one, in the case
// that their kind of file gives it.
static std::u16string NameForOthers(const TStyle& style, int level) {
  // Names and levels alternate: a style shown as Titre and stored as Title gives "Titre,2,Title,2"
  // for level 2, with "title,2" added if files write it in lower case.
  std::vector<std::u16string> names{style.DisplayName};
  if (CompareTextW(style.StoredName, style.DisplayName) != 0) names.push_back(style.StoredName);
  if (style.IsLowerCaseBuiltin()) names.push_back(LowerCaseW(style.StoredName));
  std::u16string named;
  for (const std::u16string& name : names)
    named += (named.empty() ? u"" : u",") + name + u"," + Utf8ToWide(std::to_string(level));
  return named;
}

// In a table of chosen styles headings that follow each other are known by their levels only.
static std::u16string NameStylesForOthers(const TStyleList& styles, std::u16string code) {
  const size_t from = code.find(u"\\t \"");
  // A code without a list of styles stays as it is, and so does one that already has a range of
  // headings, as a second range would clash with it.
  if (from == code.npos || HasFieldSwitch(code, u'o')) return code;
  // Begins behind the opening quote; the loop then steps over escaped characters, so that a quote
  // within a name doesn't end the list.
  size_t to = from + 4;
  while (to < code.size() && code[to] != u'"') to += code[to] == u'\\' ? 2 : 1;
  // The closing quote is missing.
  if (to >= code.size()) return code;
  const std::vector<int> levels = styles.ParseLevelStyles(ParseTocField(code).Styles);
  std::vector<int> headings;
  const auto isOwnLevel = [&](const TStyle& style, int level) {
    return style.IsHeading() && style.Id - siHeading1 + 1 == level;
  };
  // Collects the headings that are listed at their own level, as the second heading at level 2.
  // Level 0 means that a style isn't listed.
  for (size_t i = 0; i < levels.size(); i++) {
    if (isOwnLevel(*styles[static_cast<int>(i)], levels[i])) headings.push_back(levels[i]);
  }
  const auto [first, last] = std::ranges::minmax_element(headings);
  // True when the levels have no gap: 1, 2, 3 gives 3 - 1 + 1 = 3, the count, and is written as a
  // range. For 1 and 3 that makes 3 against a count of 2, so both go by name. The test for empty
  // must come first, since there is no minimum then.
  const bool byLevel = !headings.empty() && *last - *first + 1 == std::ssize(headings);
  std::u16string named;
  for (size_t i = 0; i < levels.size(); i++) {
    const TStyle& style = *styles[static_cast<int>(i)];
    if (levels[i] == 0 || (byLevel && isOwnLevel(style, levels[i]))) continue;
    named += (named.empty() ? u"" : u",") + NameForOthers(style, levels[i]);
  }
  std::u16string written;
  if (byLevel) written = Utf8ToWide("\\o \"" + std::to_string(*first) + "-" + std::to_string(*last) + "\"");
  if (byLevel && !named.empty()) written += u' ';
  if (!named.empty()) written += u"\\t \"" + EscapeFieldArg(named) + u"\"";
  // Replaces everything from the backslash to the closing quote. Headings 1 and 2 with one more
  // style at level 3 become a range "1-2", followed by a list with that style alone.
  return written.empty() ? code : code.replace(from, to + 1 - from, written);
}

// LibreOffice adds an empty level to an index entry whenever it writes one, and shows those that it finds.
static std::u16string WithoutEmptyLevels(std::u16string code) {
  const std::u16string text = EscapeFieldArg(ParseXEField(code).Text);
  // Between the text of the entry and its closing quote only colons and spaces are removed: "word:
  // " becomes "word". If the text isn't found in this form, or something else follows it, the code
  // stays.
  const size_t at = code.find(text), from = at + text.size();
  const size_t to = at == code.npos ? at : code.find_first_not_of(u": ", from);
  if (to != code.npos && code[to] == u'"') code.erase(from, to - from);
  return code;
}

// Whether a locked field has to stay locked in the file: true unless its result is the one that
// updating would give. That is worked out only for plain references and for counted sequences;
// other locked fields stay so.
bool IsLockedForOthers(TDocFiles& doc, const TField& field) {
  if (!(field.Flags & ffLocked)) return false;
  const std::vector<std::u16string> words = SplitFieldCode(field.Code);
  if (words.empty()) return true;
  const std::u16string result = doc.GetText(doc.GetFieldRange(field), stPlain);
  if (field.IsField(ftRef)) {
    // A reference with other switches may show something else than the text of its bookmark, so it
    // isn't compared, and stays locked. So does one whose bookmark is gone.
    const TField* quoted = words.size() == 1 || words[1] == u"\\h" ? doc.FindBookmark(words[0]) : nullptr;
    return !quoted || doc.GetText(doc.GetFieldRange(*quoted), stPlain) != result;
  }
  // A sequence that sets its own number can't be checked by counting.
  if (field.GetTypeName() != "SEQ" || field.Code.find(u"\\r") != std::u16string::npos) return true;
  doc.UpdateFieldIndex();
  int number = 0;
  for (const TField* each : doc.Fields) {
    const bool counts = each->Kind == fkField && each->GetTypeName() == "SEQ";
    const std::vector<std::u16string> code = counts ? SplitFieldCode(each->Code) : std::vector<std::u16string>();
    // Counts the fields of the same name up to this one, which is included. The third of them
    // should show 3: with that result it needn't be locked, with 7 it must.
    number += !code.empty() && code[0] == words[0];
    if (each == &field) break;
  }
  return result != Utf8ToWide(std::to_string(number));
}

// LibreOffice counts the captions of a sequence only by a name without quotes.
static std::u16string WithPlainName(std::u16string code) {
  const std::vector<std::u16string> words = SplitFieldCode(code);
  const std::u16string name = words.empty() ? u"" : QuoteIfNeeded(words[0]), quoted = u'"' + name + u'"';
  // A name that needs its quotes, such as one with a space, comes back changed from QuoteIfNeeded
  // and is left alone.
  const size_t at = code.find(quoted);
  return at == code.npos || name.empty() || name != words[0] ? code : code.replace(at, quoted.size(), name);
}

// The code of a field as it goes into a file; the field itself keeps its own. The kinds are tried
// one after the other, and a code that needs no change is returned as it is.
std::u16string GetWrittenCode(TDocFiles& doc, const TField& field) {
  std::u16string code = field.Code;
  if (field.IsField(ftToc)) return NameStylesForOthers(doc.Styles, code);
  if (field.IsField(ftXE)) return WithoutEmptyLevels(code);
  if (code.starts_with(u"SEQ ")) return WithPlainName(code);
  if (const std::optional<std::u16string> text = ButtonText(code)) {
    std::u16string shown = doc.GetRangeText(doc.GetFieldRange(field), stPlain);
    // The text becomes part of a code, where paragraph marks and other control characters have no
    // place.
    std::ranges::replace_if(
        shown, [](char16_t c) { return c < u' '; }, u' ');
    TrimSpacesW(shown);
    if (shown.empty() || shown == *text) return code;
    // The old text is the end of the code, so cutting off its length leaves the rest of the
    // command, to which the shown text is added.
    code.resize(code.size() - text->size());
    return code + (code.ends_with(u' ') ? u"" : u" ") + shown;
  }
  const TStyleRefField reference = field.IsField(ftStyleRef) ? ParseStyleRefField(doc.Styles, code) : TStyleRefField();
  const TStyle* style = reference.StyleIndex >= 0 ? doc.Styles[reference.StyleIndex] : nullptr;
  // From here on the code refers to a style by name. For a heading the name is replaced with the
  // number of its level, which Word understands in any language.
  if (!style || !style->IsHeading()) return code;
  const std::vector<std::u16string> arguments = SplitFieldCode(code);
  const auto name = std::ranges::find_if(arguments, [](const auto& each) { return !each.starts_with(u'\\'); });
  const std::u16string written = name != arguments.end() ? EscapeFieldArg(*name) : u"";
  // The search starts at the first space, so that the name isn't found within the type of the
  // field.
  size_t from = code.find(written, code.find(u' ')), length = written.size();
  if (written.empty() || from == code.npos) return code;
  // The quotes go with the name: STYLEREF "Heading 2" becomes STYLEREF 2.
  if (code[from - 1] == u'"') from--, length += 2;
  return code.replace(from, length, 1, static_cast<char16_t>(u'1' + style->Id - siHeading1));
}

// The first mark found in the notes decides for all of them. One on the baseline asks for the
// style called an anchor; a document without such notes gets the usual style.
std::u16string_view NoteReferenceStyleName(TDocFiles& doc, bool endnotes) {
  doc.UpdateFieldIndex();
  const auto mark = std::ranges::find_if(doc.Fields, [&](const TField* field) {
    return field->Kind == fkNoteMark && doc.GetStory(field->Start.Par) == (endnotes ? stEndnotes : stFootnotes);
  });
  const bool usual = mark == doc.Fields.end() ||
                     doc.Pars[(*mark)->Start.Par]->GetPlainFormat((*mark)->Start.Offset + 1)[cpVertPos] != vpBaseline;
  if (endnotes) return usual ? u"Endnote Reference" : u"Endnote Anchor";
  return usual ? u"Footnote Reference" : u"Footnote Anchor";
}

std::map<std::u16string, std::u16string> GetShownVariables(TDocFiles& doc) {
  std::map<std::u16string, std::u16string> variables;
  doc.UpdateFieldIndex();
  for (const TField* field : doc.Fields) {
    const std::u16string name = field->MarkText.empty() ? u"" : ShownVariable(*field);
    // When several fields show the same variable, emplace keeps the value of the first.
    if (!name.empty()) variables.emplace(name, field->MarkText);
  }
  return variables;
}

// Call this for the paragraphs in their order with the same begin: the start of an index that is
// taken out of one paragraph is put in front of the next. There it stands behind the section
// break, as the end is put in front of the closing one.
void PutIndexBetweenBreaks(TDocModel& doc, std::vector<TFormatRun>& runs, std::optional<TFormatRun>& begin) {
  // Taken before begin is emptied. It makes the search below pass over the run just inserted,
  // which would otherwise be taken out again.
  const ptrdiff_t begun = begin.has_value();
  if (begin) runs.insert(runs.begin(), *std::exchange(begin, std::nullopt));
  const auto mark = std::ranges::find_if(runs, [](const TFormatRun& run) { return run.Item.IsTag(tkSectionBreak); });
  if (mark == runs.end()) return;
  const auto find = [&](auto from, auto to, int kind) {
    return std::find_if(from, to, [&](const TFormatRun& run) {
      const TField* field = FieldOf(run.Item, kind);
      return field && HoldsItsBreaks(doc, *field);
    });
  };
  if (const auto end = find(mark, runs.end(), tkFieldEnd); end != runs.end()) {
    // The end of the index stood behind the break and now comes right before it, with the runs
    // between the two moving back.
    std::rotate(mark, end, end + 1);
  } else if (const auto start = find(runs.begin() + begun, mark, tkFieldBegin); start != mark) {
    // Copied before it is erased from the runs.
    begin = *start;
    runs.erase(start);
  }
}

// Takes the start of a table of contents out of the paragraph with its title, for the caller to
// put behind it. This happens only if the table reaches beyond that paragraph; else nothing would
// be left for it to hold.
void PutTableBehindTitle(TPar& par, std::vector<TFormatRun>& runs, std::optional<TFormatRun>& begin) {
  if (!par.GetStyle() || par.GetStyle()->Id != siTocTitle || !par.EndsWithMark(scParEnd)) return;
  const auto table = std::ranges::find_if(runs, [&](const TFormatRun& run) {
    const TField* field = FieldOf(run.Item, tkFieldBegin);
    return field && field->IsField(ftToc) && ParseTocField(field->Code).HasTitle &&
           TDocPos{par.GetIndex() + 1, 0} < par.Doc->GetFieldRange(*field).End;
  });
  if (table == runs.end()) return;
  begin = *table;
  runs.erase(table);
}

// The code of a typed index without its headings and run-in entries. Empty when the field is no
// index, has no type, or has neither of the two.
std::u16string IndexCodeForOthers(const TField& field) {
  TIndexOptions index = field.IsField(ftIndex) ? ParseIndexField(field.Code) : TIndexOptions();
  if (index.Type.empty() || !(index.Headings || index.RunIn)) return {};
  index.Headings = index.RunIn = false;
  return BuildIndexField(index);
}

// Puts an optional hyphen between a column or page break that leads the runs and a field beginning
// behind it. The hyphen shows only where a line is broken at it.
void PartBreakFromField(std::vector<TFormatRun>& runs) {
  const auto isText = [](const TFormatRun& run) { return run.Item.Length() > 0; };
  const auto isBreak = [](const TFormatRun& run) {
    return run.Item.IsTag(tkChar) && (run.Item.Value == scColumnBreak || run.Item.Value == scPageBreak);
  };
  const auto text = std::ranges::find_if(runs, [&](const TFormatRun& run) { return isText(run) && !isBreak(run); });
  // The search goes backwards from the first real text to the nearest break. Without one, base()
  // gives the beginning of the runs, which the test below takes as nothing to do.
  const auto last = std::find_if(std::reverse_iterator(text), runs.rend(), isBreak).base();  // behind it
  const auto isField = [](const TFormatRun& run) {
    const TField* field = FieldOf(run.Item, tkFieldBegin);
    return field && field->Kind == fkField;
  };
  if (last == runs.begin() || std::none_of(last, text, isField)) return;
  // A copy of the break, so that the hyphen has its format.
  TFormatRun hyphen = *(last - 1);
  hyphen.Item.Value = scOptionalHyphen;
  runs.insert(last, hyphen);
}

void PartPageBreaks(std::vector<TFormatRun>& runs) {
  const auto isBreak = [](const TFormatRun& run) { return run.Item.IsTag(tkChar) && run.Item.Value == scPageBreak; };
  for (auto run = runs.begin(); run != runs.end(); ++run) {
    if (run == runs.begin() || !isBreak(*run) || !isBreak(*(run - 1))) continue;
    TFormatRun hyphen = *run;
    hyphen.Item.Value = scOptionalHyphen;
    // The insertion invalidates the iterator, so the loop goes on from the returned one, moved to
    // the second break. Three breaks in a row thus get two hyphens, one in each gap.
    run = runs.insert(run, hyphen) + 1;
  }
}

// Lists of all styles come first, even of styles that no paragraph uses, then those of the
// paragraphs in the range. Each appears once, at its first use; a handle without a list is passed
// over.
std::vector<const TAutoList*> UsedLists(const TDocFiles& doc, int firstPar, int lastPar) {
  std::vector<const TAutoList*> lists;
  std::unordered_set<const TAutoList*> seen;
  const auto use = [&](const TParFormat& format) {
    const TAutoList* list = format[ppList] > 0 ? TAutoList::FromHandle(static_cast<uint32_t>(format[ppList])) : nullptr;
    if (list && seen.insert(list).second) lists.push_back(list);
  };
  for (int i = 0; i < doc.Styles.Count(); i++) use(doc.Styles[i]->ParFormat);
  // The range may reach beyond the last paragraph.
  for (int i = firstPar; i <= std::min(lastPar, doc.Pars.Count() - 1); i++) use(doc.Pars[i]->Format);
  return lists;
}

TParFormat GetWrittenParFormat(TDocFiles& doc, int par) {
  TParFormat format = doc.Pars[par]->Format;
  // The content of a cell that continues a merged one isn't shown. A number there would be counted
  // by the reader of the file, and shift those that follow.
  if (format[ppList] != 0 && doc.IsVMergeContinuation(par)) OverrideParProps(format, {{ppList, 0}, {ppListLevel, 0}});
  return format;
}

// Outside tables the paragraph's own setting holds. In a table a row stays with the next one only
// if its paragraphs agree, so a single one that is set doesn't bind the row.
bool KeepsWithNext(TDocFiles& doc, int par) {
  if (doc.Pars[par]->Format[ppKeepWithNext] != 1 || !doc.IsInTable(par)) return doc.Pars[par]->Format[ppKeepWithNext];
  // The rows are in order, so the first whose last paragraph isn't before par is the one that
  // holds it. That last paragraph itself isn't asked in the loop.
  const auto row = std::ranges::lower_bound(doc.GetTable(par).Rows, par, {}, &TTable::TRow::Last);
  for (int i = row->First; i < row->Last; i++) {
    if (doc.Pars[i]->Format[ppKeepWithNext] != 1) return false;
  }
  return true;
}

TParFormat GetParFormatForOthers(TDocFiles& doc, int par) {
  TParFormat format = GetWrittenParFormat(doc, par);
  format.Set(ppKeepWithNext, KeepsWithNext(doc, par));
  // As soon as one section numbers its lines, paragraphs of notes, headers and footers are told
  // not to take part.
  const auto numbersLines = [](const auto& section) { return section->PageSetup.LineNumberInterval > 0; };
  if (doc.GetStory(par) != stMainText && std::ranges::any_of(doc.Sections, numbersLines))
    format.Set(ppSuppressLineNumbers, 1);
  return format;
}

TParFormat WithListTab(TParFormat format) {
  const int32_t indent = format[ppLeftIndent];
  // Only a list paragraph with a hanging first line needs the stop. With an indent of 720 and a
  // first line of -360, the text behind the number is to begin at 720, so the stop goes there.
  if (format[ppList] == 0 || format[ppFirstIndent] >= 0 || indent <= 0) return format;
  // A copy of the table of stops: paragraphs with the same one aren't changed, and this format
  // gets the number of the extended table.
  TTabTable tabs = TabManager->GetTable(format[ppTabs]);
  if (tabs.HasStopAt(indent)) return format;
  tabs.AddStop(indent, tkList);
  tabs.SortStops();
  format.Set(ppTabs, TabManager->AddTable(tabs));
  return format;
}

namespace {

// The file will take the place of the document itself.
bool StandsIn(const TDocFiles& doc) {
  return doc.StateFlags[sfWritingRecoveryCopy] || doc.StateFlags[sfSavingClipNotes];
}

}  // namespace

// Whether two ranges consist of whole cells and lie in the same row.
bool ShareRow(TDocFiles& doc, const TFragment& before, const TFragment& behind) {
  const auto lastPar = [](const TFragment& range) { return range.End.Offset > 0 ? range.End.Par : range.End.Par - 1; };
  const auto holdsCells = [&](const TFragment& range) {
    // A range has to begin where its first cell does and reach at least the end of its last one,
    // and that must not be the mark of the row's end.
    return doc.IsInTable(range.Start.Par) && range.Start == doc.GetCellRange(range.Start.Par).Start &&
           !doc.IsRowEnd(lastPar(range)) && range.End >= doc.GetCellRange(lastPar(range)).End;
  };
  return holdsCells(before) && holdsCells(behind) &&
         doc.GetRowRange(before.Start.Par) == doc.GetRowRange(lastPar(behind));
}

// A copy made for other purposes doesn't record the caret, whatever the settings say. A file that
// stands in for the document does in any case.
bool KeepsCaret(const TDocFiles& doc, const TDocSavingOptions& options) {
  return StandsIn(doc) || (LoadSaveOptions.Flags & lfKeepCaret && !(options.Flags & soCopy));
}

// Unlike the caret, the target is also kept in backups; a document without one has nothing to
// keep.
bool KeepsWritingTarget(const TDocFiles& doc, const TDocSavingOptions& options) {
  return doc.WritingTarget.Value != 0 &&
         (StandsIn(doc) || doc.StateFlags[sfWritingBackup] || !(options.Flags & soCopy));
}

// Makes a document of its own from a part, by writing it as RTF in memory and reading that again.
// The options are passed by value, so those of the caller don't change.
std::unique_ptr<TDocFiles> ExtractPart(TDocFiles& doc, TDocSavingOptions options) {
  options.Format = dfRTF;
  options.ToMemory = false;
  // Marks the result as a copy, which KeepsCaret and KeepsWritingTarget look at.
  options.Flags |= soCopy;
  auto part = std::make_unique<TDocFiles>();
  part->StateFlags.set(sfEndWithParMark).set(sfQuietLoad);
  if (!part->LoadBytes(doc.WriteDocument(options), FormatOfCopy(doc)))
    throw Exception("La sélection ne peut pas être enregistrée.");
  return part;
}

// The headers and footers that a section has to state in the file, in the order of their text. A
// null field means that the slot must be stated as empty, because the section would otherwise take
// over that of the one before.
std::vector<std::pair<THeaderSlot, const TField*>> HeadersToWrite(TDocFiles& doc, const TSection& section, bool alone) {
  const TSection* before = section.Index > 0 ? doc.Sections[static_cast<size_t>(section.Index) - 1].get() : nullptr;
  // The first ordinary section behind an annex may show other headers than the annex does. A file
  // would let it inherit those of the annex, so each slot that differs is stated.
  const bool behindAnnex = before && before->IsAnnex && !section.IsAnnex;
  const bool hasTitlePage =
      std::ranges::any_of(doc.Sections, [](const auto& each) { return each->PageSetup.TitlePage; });
  std::vector<std::pair<THeaderSlot, const TField*>> headers;
  for (size_t slot = 0; slot < HeaderSlotCount; slot++) {
    const TField* shown = section.GetShownHeader(slot);
    // What nobody has written in is said only where it hides the header of an earlier section. LibreOffice would draw
    // the borders of a blank one for left or first pages on a cover, also where these have none of their own.
    const bool isIdle = slot == hsFirstHeader || slot == hsFirstFooter ? !hasTitlePage
                        : slot == hsEvenHeader || slot == hsEvenFooter ? !doc.Sections[0]->PageSetup.EvenOddHeaders
                                                                       : false;
    const auto isUnused = [&](const TField& header) {
      const bool isRuled = doc.Pars[doc.GetFieldRange(header).Start.Par]->Format[ppBorders] > 0;
      return (isIdle && isRuled && IsBlankHeader(doc, header)) || IsUnusedHeader(doc, header);
    };
    const auto isUsed = [&](const auto& earlier) {
      const TField* header = earlier->HeaderFooters[slot];
      return header && !isUnused(*header);
    };
    // An unused header is left out only if no earlier section has a used one in the same slot;
    // otherwise leaving it out would let the earlier one show through.
    if (shown && isUnused(*shown) && std::none_of(doc.Sections.begin(), doc.Sections.begin() + section.Index, isUsed))
      continue;
    // With alone set, there is no section before to inherit from, so whatever is shown counts,
    // also when it comes from an earlier one.
    if (section.HeaderFooters[slot] || (alone && shown) || (behindAnnex && before->GetShownHeader(slot) != shown))
      headers.emplace_back(THeaderSlot(slot), shown);
  }
  std::ranges::stable_sort(headers, {}, [&](const auto& header) {
    // Slots without a field have no position and go to the end, where the stable sort keeps their
    // order.
    return header.second ? doc.GetFieldRange(*header.second).Start : TDocPos{INT_MAX, 0};
  });
  return headers;
}

// The kind of break to write at the end of a section. A continuous one becomes a page break when
// the next section has a page setup of its own, as paper and margins can't change within a page.
// Sections with several columns keep theirs.
TBreakKind BreakKindToWrite(TDocFiles& doc, const TSection& ended) {
  const auto kind = TBreakKind(ended.Format.BreakKind);
  const auto next = static_cast<size_t>(ended.Index) + 1;
  if (kind != sbContinuous || ended.Format.ColumnCount > 1 || next >= doc.Sections.size()) return kind;
  const TSection& section = *doc.Sections[next];
  return doc.GetPageSetupSection(section) == &section ? sbNextPage : kind;
}

// If the paper of the section differs from that of the section whose setup is shown, the shown one
// is written. Line numbers and the setting for endnotes still come from the section itself.
TPageSetup PageSetupToWrite(TDocFiles& doc, const TSection& section) {
  const TPageSetup &own = section.PageSetup, &shown = doc.GetPageSetupSection(section)->PageSetup;
  if (!HaveOtherPaper(own, shown)) return own;
  TPageSetup pages = WithLineNumbersOf(section, shown);
  pages.NoEndnotes = own.NoEndnotes;
  return pages;
}

TFragment NoteBodyRange(TDocFiles& doc, const TField& note) {
  TFragment body = doc.GetFieldRange(note);
  // An end at the start of the next paragraph is moved back to the end of the last one that
  // belongs to the note, so that callers don't take in one paragraph too many.
  if (body.End.Offset == 0 && body.End.Par > body.Start.Par) body.End = doc.GetParEndPos(body.End.Par - 1);
  return body;
}

// The sixteen colours of Word's highlighter. Only exact values match; a shade in between has to be
// written in another way.
bool IsStandardHighlight(TDocColor color) {
  constexpr TDocColor colors[] = {0x000000, 0xFF0000, 0xFFFF00, 0x00FF00, 0xFF00FF, 0x0000FF, 0x00FFFF, 0xFFFFFF,
                                  0x800000, 0x808000, 0x008000, 0x800080, 0x000080, 0x008080, 0x808080, 0xC0C0C0};
  return std::ranges::find(colors, color) != std::end(colors);
}

// Tables that have become one may differ in width: who reads that all rows have the same would change them.
static bool HaveOneWidth(const TList<TTableRow*>& rows, int32_t available) {
  constexpr int32_t Rounding = 20;
  // Without a preferred width in the first row there is nothing to compare with.
  if (rows.IsEmpty() || rows[0]->PreferredWidth <= 0) return true;
  // The edges are taken over all rows together, so a row that sticks out on either side widens the
  // whole.
  int32_t left = INT32_MAX, right = INT32_MIN;
  for (const TTableRow* row : rows) {
    left = std::min(left, row->LeftEdge);
    if (row->CellCount() > 0) right = std::max(right, row->CellRight(row->CellCount() - 1));
  }
  // A preferred width of 5000 is the whole available one. With 9000 available and 2500 preferred,
  // 4500 is expected: edges 4510 apart still pass, those 4600 apart don't.
  return right <= left || std::abs(right - left - MulDiv(available, rows[0]->PreferredWidth, 5000)) <= Rounding;
}

// The row that holds the paragraph, with its edges worked out. The copies are kept for one table
// at a time, so a result is valid only until a paragraph of another table is asked for, and the
// document must not change in between. Null where the table has no format for the row.
const TRowFormat* TFittedRows::Get(int par) {
  const TTable& table = doc_.GetTable(par);
  // A row can be used as it stands when it has no preferred width and the right edge of each cell
  // is known.
  const auto fits = [](const TTable::TRow& row) {
    return !row.Row || (row.Row->PreferredWidth <= 0 &&
                        std::ranges::find(row.Row->Cells, Unset, &TTableCell::RightEdge) == row.Row->Cells.end());
  };
  // Notes the new table while comparing it with the last one, by its first paragraph.
  if (table.First != std::exchange(table_, table.First)) {
    rows_.clear();
    asTheyAre_ = std::ranges::all_of(table.Rows, fits);
  }
  const auto index = static_cast<size_t>(table.CellAt(par).Row);
  if (asTheyAre_) return table.Rows[index].Row;
  if (rows_.empty()) {
    TList<TTableRow*> copies;
    for (const TTable::TRow& row : table.Rows) {
      // The copies keep fitting from touching the document. A null takes the place of a row
      // without a format, so that the indexes still match those of the table.
      rows_.push_back(row.Row ? std::make_unique<TTableRow>(static_cast<const TRowFormat&>(*row.Row)) : nullptr);
      if (!row.Row) continue;
      rows_.back()->TargetWidth = row.Row->TargetWidth;
      copies.Add(rows_.back().get());
    }
    // In the main text the first column of the section limits the table; elsewhere, as in headers
    // and notes, the width of the text on the page does.
    const int32_t width = doc_.GetStory(par) == stMainText ? doc_.GetSection(par)->GetColumnExtent(0).Width
                                                           : doc_.GetPageSetupSection(par)->PageSetup.TextWidth();
    FitTableRowsToWidth(copies, width);
    if (!HaveOneWidth(copies, width)) {
      // The stated width would be wrong for some rows, so it is dropped and the edges alone speak.
      for (TTableRow* row : copies) row->PreferredWidth = 0;
    }
  }
  return rows_[index].get();
}
