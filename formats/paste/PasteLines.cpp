/*
 * Fits plain text to the spot where it is pasted, then inserts it with the language and look of
 * that spot. FitLines works on both sides: it may move the caret or open a plain line beside a
 * heading or an item, and it trims the text or puts a break in front of it. PasteLines then
 * replaces the selection or inserts at the caret, and lines that land behind a heading get the
 * style of text.
 */
#include "formats/paste/PasteLines.h"

#include <algorithm>

#include "document/model/ParKinds.h"
#include "document/model/StateFlags.h"
#include "document/view/CaretFormat.h"
#include "editing/Actions.h"
#include "editing/text/BreakFormat.h"
#include "editing/text/CaretScope.h"
#include "editing/text/Languages.h"
#include "editing/text/PartedPars.h"
#include "editing/text/RaisedText.h"
#include "editing/text/WholeParagraphs.h"
#include "formats/paste/PastePlace.h"
#include "platform/Nls.h"

namespace {

// That of the place, if the text may be in it; 0 leaves it to the keyboard.
int32_t GetLanguageForText(TDocEditing& doc, std::u16string_view text) {
  // The first letter decides for the whole text; digits or signs alone fit the language of the
  // place.
  const auto letter = std::ranges::find_if(text, IsCharAlphaW);
  const int32_t language = GetCaretLanguage(doc);
  const bool fits = letter == text.end() || IsWrittenWith(*letter, language);
  return fits && !doc.StateFlags[sfFreshDocument] ? language : 0;
}

// Lines of text beside a heading have the style that would follow it.
void TakeStyleOfText(TDocFiles& doc, const TStyle* heading, int first, int last) {
  // A single pasted line ends in the paragraph where it began, so last is below first and nothing
  // changes.
  if (!heading || !heading->IsHeading() || last < first) return;
  // Normal stands in when no style follows or when that is a heading too; if it isn't found, the
  // first style is taken.
  const bool follows = heading->NextStyle >= 0 && !doc.Styles[heading->NextStyle]->IsHeading();
  const TCaretScope stays(doc);
  doc.ApplyStyle(TFragment{{first, 0}, doc.GetParRange(last).End},
                 follows ? heading->NextStyle : std::max(0, doc.Styles.IndexOfId(siNormal)));
}

// In the place of an empty heading, too.
void BeginTextAboveHeading(TDocFiles& doc) {
  const TDocPos place = doc.Caret;
  const TStyle* style = doc.Pars[place.Par]->GetStyle();
  // The break leaves the heading's words in the paragraph below. Before a bare mark there is
  // nothing to part, and the empty heading itself becomes the line.
  if (place.Offset < doc.GetParLength(place.Par) - 1) doc.InsertText(u"\r", place);
  TakeStyleOfText(doc, style, place.Par, place.Par);
  FormatBreakAlone(doc, place.Par);
  PlaceCaret(doc, place);
}

// In the place of an empty item, too. Words before the caret, or behind it, stay one.
void BeginTextBesideItem(TDocFiles& doc) {
  // With the caret between ab and cd, the two breaks leave ab, an empty line and cd, with the
  // caret in the empty one.
  if (!doc.Pars[doc.Caret.Par]->OnlyBreaksBefore(doc.Caret.Offset)) {
    doc.InsertText(u"\r", doc.Caret);
    PlaceCaret(doc, doc.Caret);
  }
  const TDocPos place = doc.Caret;
  if (place.Offset < doc.GetParLength(place.Par) - 1) doc.InsertText(u"\r", place);
  const TFragment line = doc.GetParRange(place.Par);
  doc.ApplyStyle(line, std::max(0, doc.Styles.IndexOfId(siNormal)));
  for (const bool characters : {false, true}) doc.ResetToStyleFormat(line, characters);
  PlaceCaret(doc, place);
}

}  // namespace

void FitLines(TDocFiles& doc, TPastedContent& content) {
  const TComingText lines = content.DescribeLines();
  const bool selected = doc.HasSelection();
  bool beginsLine = false;
  if (selected) {
    DeselectLastMark(doc);
  } else {
    // The caret must have moved before the place is described, or the seams would be judged for
    // the wrong spot.
    if (lines.HasMark && !doc.IsInTable(doc.Caret.Par)) PlaceCaretForPars(doc);
    BringLastParBack(doc);
    const TPlaceForText place = DescribePlace(doc);
    const bool areWords = AreWords(lines, place);
    beginsLine = !areWords && place.HasTextBefore && !FindJoinedEnds(lines, place).Before;
    // Read before a heading loses its style, so only one of the two branches below can run.
    const TParKind kind = KindOf(*doc.Pars[doc.Caret.Par]);
    if (!areWords && !place.HasTextBefore && kind == mkHeading) BeginTextAboveHeading(doc);
    if (!areWords && content.Data.IsTextFile && kind == mkItem) {  // copied lines may be meant as items
      BeginTextBesideItem(doc);
      // The words before the caret are parted already; one more break would leave an empty line.
      beginsLine = false;
    }
  }
  const TDocPos end = doc.HasSelection() ? doc.Selection[0].End : doc.Caret;
  std::u16string& text = content.Data.Text;
  // Of a\r\nb\r\n the first four characters count. Breaks alone give 0, as npos + 1 wraps round:
  // at the caret they stay, over a selection that ends before a mark they go.
  const size_t length = text.find_last_not_of(u"\r\n") + 1;
  const bool endsPar = end.Offset == doc.GetParLength(end.Par) - 1;  // whose mark ends the last line
  if (endsPar && (selected || length > 0)) text.resize(length);
  // Only after the cut, as length was counted without this break.
  if (beginsLine) text.insert(0, 1, u'\r');
}

void PasteLines(TDocFiles& doc, const TPasteData& data, TInsertFlags flags) {
  const TFlagScope language(doc, {sfUseStoredLanguage});
  doc.StoredLanguage = data.Language != 0 ? data.Language : GetLanguageForText(doc, data.Text);
  TCharFormat format = GetTypedFormat(doc);
  LeaveRaisedWord(doc, data.Text, format);
  if (doc.HasSelection()) return doc.ReplaceText(doc.Selection[0], data.Text, flags);
  const TDocPos place = doc.Caret;
  const TPar& par = *doc.Pars[place.Par];
  // Asked before the insertion changes the paragraph. Behind a heading in paragraph 4, "\ra\rb"
  // leaves the caret in 6, and 5 and 6 are restyled.
  const bool isBehind = !par.OnlyBreaksBefore(place.Offset) && place.Offset == par.Length() - 1;
  const TStyle* style = par.GetStyle();
  doc.InsertText(data.Text, place, format, flags);
  if (isBehind) TakeStyleOfText(doc, style, place.Par + 1, doc.Caret.Par);
}
