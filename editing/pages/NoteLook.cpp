/*
 * Works out how a note begins, and makes notes begin that way. The look comes from nearby notes of
 * the same kind where two of them agree, or else from the style; the first note of its kind may
 * borrow tab and indents from the other kind. BeginAs then gives one note the raising, indents and
 * separator of such a look, and FollowNotes does so for notes in other content.
 */
#include "editing/pages/NoteLook.h"

#include <algorithm>
#include <vector>

#include "document/model/FieldTypes.h"
#include "editing/DocEditing.h"
#include "foundation/text/Tables.h"

namespace {

TNoteLook LookOfStyle(TDocEditing& doc, bool endnote) {
  TNoteLook look{.Text = DefaultCharFormat()};
  if (const int style = doc.Styles.IndexOfId(endnote ? siEndnoteText : siFootnoteText); style >= 0) {
    doc.Styles[style]->ResolveFormat(&look.Text, &look.Par, TStyle::ListIndents);
    look.Par.Set(ppStyle, style);
    FillUnsetParProps(look.Par, DefaultParFormat());
  }
  look.Mark = look.Text;
  OverrideCharProps(look.Mark, endnote ? doc.EndnoteRefFormat : doc.FootnoteRefFormat);
  return look;
}

std::vector<TFragment> FindNumbers(TDocEditing& doc, bool endnote) {
  std::vector<TFragment> numbers;
  for (const TField* mark : doc.CollectFields(doc.GetStoryRange(endnote ? stEndnotes : stFootnotes), fkNoteMark)) {
    const TFragment range = doc.GetFieldRange(*mark);
    // Notes with a sign of their own lack this character, so they are no models and FollowNotes
    // leaves them alone.
    if (doc.Pars[range.Start.Par]->GetChar(range.Start.Offset) == scNoteMark) numbers.push_back(range);
  }
  return numbers;
}

// The nearest look that two notes share, so that one formatted by hand is no model; else that of the only note.
TNoteLook FindSharedLook(TDocEditing& doc, int place, bool endnote) {
  const TNoteLook ofStyle = LookOfStyle(doc, endnote);
  std::vector<TFragment> numbers = FindNumbers(doc, endnote);
  // The place is a gap between two paragraphs. For place 10, paragraphs 9 and 10 both get 1, and 8
  // and 11 both get 3; the stable sort keeps such pairs in the order found.
  const auto distance = [&](const TFragment& number) { return std::abs(2 * (number.Start.Par - place) + 1); };
  std::ranges::stable_sort(numbers, {}, distance);
  std::vector<TNoteLook> looks;
  for (const TFragment& number : numbers) {
    TPar& par = *doc.Pars[number.Start.Par];
    TNoteLook look{par.Format, par.GetPlainFormat(number.End.Offset), ofStyle.Text};
    // A note that stands in a table must neither differ by that nor pass it on.
    look.Par.Set(ppInTable, 0);
    const std::u16string separator = GetNoteSeparator(par, number);
    if (!separator.empty()) look.Separator = separator;
    // Read behind the separator, or at least one character past the number where there is none.
    const TCharFormat text = par.GetPlainFormat(number.End.Offset + std::max(1, static_cast<int>(separator.size())));
    for (const TCharProp prop : {cpFont, cpSize}) look.Text[prop] = text[prop];  // what else it has is emphasis
    // Notes in different languages can still share a look, as the language is made equal before
    // they are compared.
    look.Mark[cpLanguage] = ofStyle.Mark[cpLanguage];
    if (numbers.size() == 1 || std::ranges::find(looks, look) != looks.end()) return look;
    looks.push_back(look);
  }
  return ofStyle;
}

}  // namespace

std::u16string GetNoteSeparator(const TPar& par, const TFragment& number) {
  constexpr std::u16string_view Signs = u".):-–";
  const std::u16string text = par.GetText().substr(static_cast<size_t>(number.End.Offset), 2);
  // Where the blank is expected: at 1 behind a sign, at 0 without one. So ". T" gives a dot and a
  // blank, while ".T" and an empty rest give nothing.
  const size_t blank = !text.empty() && Signs.find(text[0]) != Signs.npos;
  return blank < text.size() && BlankOrTabChars.Contains(text[blank]) ? text.substr(0, blank + 1) : u"";
}

TNoteLook FindNoteLook(TDocEditing& doc, int place, bool endnote) {
  if (!FindNumbers(doc, endnote).empty()) return FindSharedLook(doc, place, endnote);
  TNoteLook look = LookOfStyle(doc, endnote);
  // The place is the end of the other story, so its last notes count first. If that story has no
  // notes, the look of its style comes back, whose separator is a plain blank, and the test below
  // ends the borrowing.
  const TNoteLook other = FindSharedLook(doc, doc.GetStoryEnd(endnote ? stFootnotes : stEndnotes) + 1, !endnote);
  if (!other.Separator.ends_with(scTab)) return look;
  look.Separator = other.Separator;
  look.Mark[cpVertPos] = other.Mark[cpVertPos];
  for (const TParProp indent : {ppFirstIndent, ppLeftIndent}) look.Par.Set(indent, other.Par[indent]);
  return look;
}

void BeginAs(TDocEditing& doc, const TFragment& number, const TNoteLook& look) {
  const TPar& par = *doc.Pars[number.End.Par];
  doc.FormatFont(number, {{cpVertPos, look.Mark[cpVertPos]}});
  if (look.Separator.ends_with(scTab)) {
    const TParFormat indents{{ppFirstIndent, look.Par[ppFirstIndent]}, {ppLeftIndent, look.Par[ppLeftIndent]}};
    doc.FormatParagraphs(doc.GetParRange(number.End.Par), indents);
  }
  const std::u16string separator = GetNoteSeparator(par, number);
  // A number that runs straight into its text gets no separator.
  if (separator == look.Separator || separator.empty()) return;
  const int32_t from = number.End.Offset;
  doc.ReplaceText(MakeParFragment(number.End.Par, from, from + static_cast<int32_t>(separator.size())), look.Separator);
}

void FollowNotes(TDocEditing& doc, TDocEditing& content) {
  for (const bool endnote : {false, true}) {
    const bool hasNotes = !FindNumbers(doc, endnote).empty();
    // One look serves the incoming notes of a kind, taken where the selection starts.
    const TNoteLook look = FindNoteLook(doc, doc.FindNotePlace(doc.GetSelStartPos(), endnote), endnote);
    for (const TFragment& number : FindNumbers(content, endnote)) {
      const TPar& par = *content.Pars[number.End.Par];
      // A first line that isn't indented to the left of the others leaves the tab without its
      // hanging indent.
      const bool lacksIndents = GetNoteSeparator(par, number).ends_with(scTab) && par.Format[ppFirstIndent] >= 0;
      if (hasNotes || lacksIndents) BeginAs(content, number, look);
    }
  }
}
