// Counts the paragraphs of lists and writes each one's number into a small paragraph of its own, which the layout puts
// in front of the first line.
#include <algorithm>

#include "document/model/DocModel.h"
#include "document/model/FieldCodes.h"
#include "document/model/ListCounters.h"
#include "document/model/StateFlags.h"
#include "foundation/text/Encoding.h"
#include "foundation/text/NumberText.h"

namespace {

// How a level's number is written inside the number of a level.
int32_t StyleWithin(const TListLevel& own, const TListLevel& shown) {
  // In a Legal level the numbers of other levels and its own turn arabic; bullets and the like,
  // and numbers with a leading zero, keep their style.
  return own.Legal && IsNumberStyle(shown.NumberStyle) && shown.NumberStyle != nsLeadingZero ? int32_t{nsArabic}
                                                                                             : shown.NumberStyle;
}

// An item may end with an index; its number, and the blank behind that, stand on the line all the same.
TContent BuildNumber(const TListLevel& level, const std::u16string& text, TCharFormat mark) {
  TContent content;
  mark[cpVertPos] = vpBaseline;
  TCharFormat format = mark;
  // A bullet does not take these properties from the paragraph mark: behind bold text it stays
  // plain, unless the level's own format, laid over it next, says bold.
  if (IsBulletStyle(level.NumberStyle)) {
    for (const TCharProp prop :
         {cpBold, cpItalic, cpStrikeout, cpDoubleStrikeout, cpSmallCaps, cpAllCaps, cpSpacing, cpKerning}) {
      format[prop] = 0;
    }
  }
  OverrideCharProps(format, level.CharFormat);
  // The tab or blank looks like the paragraph mark but has the size of the number.
  TCharFormat behind = mark;
  behind[cpSize] = format[cpSize];
  if (level.PictureBullet || !text.empty()) {
    content.AddFirstFormat(format);
    if (level.PictureBullet) {
      content.AddTag(tkShape, level.PictureBullet->Handle());
    } else {
      content.AddText(text);
    }
    if (level.Follow != followNothing) content.AddFormat(behind, format);
  } else if (level.Follow != followNothing) {
    content.AddFirstFormat(behind);
  }
  if (level.Follow == followTab) content.AddTag(tkChar, scTab);
  if (level.Follow == followBlank) content.AddText(u" ");
  return content;
}

}  // namespace

// Written-out numbers need a language, which is that of the paragraph mark; the mask leaves its
// primary part, so 1033 becomes 9. A style that has no case here and lies outside nsArabic to
// nsLowerLetters gives an empty text.
std::u16string TDocModel::ListNumberText(const TPar& par, int number, int32_t style) {
  const auto words = [&](std::string (*write)(int, int)) {
    const int32_t language = Pars[par.GetIndex()]->GetPlainFormat(par.Length())[cpLanguage];
    return Utf8ToWide(write(std::abs(number), language & 0x3FF));
  };
  switch (style) {
    case nsOrdinal:
      return words(NumberToOrdinal);
    case nsCardinalText:
      return words(NumberToWords);
    case nsOrdinalText:
      return words(NumberToOrdinalWords);
    case nsLeadingZero:
      // 7 becomes 07, while 12 stays as it is.
      return (number >= 0 && number < 10 ? u"0" : u"") + NumberToText(number, pnArabic);
    default:
      return style >= nsArabic && style <= nsLowerLetters ? NumberToTextByStyle(number, style) : std::u16string();
  }
}

// Walks all paragraphs in document order with one set of counters for each list, so paragraphs of
// other lists in between do not disturb a count. Only number paragraphs that really change are
// reported.
void TDocModel::RenumberLists() {
  StateFlags.reset(sfListsStale);
  std::unordered_map<const TAutoList*, TListCounters> lists;
  for (int index = 0; index < Pars.Count(); index++) {
    TPar& par = *Pars[index];
    const TAutoList* list = par.GetList();
    // Such a paragraph is not counted either: the next one in the list goes on from the number
    // before.
    if (!list || par.Length() == 0 || IsVMergeContinuation(index)) {
      if (!par.NumberPar) continue;
      par.NumberPar.reset();
      NumberParChanged(par);
      continue;
    }

    const int counted = list->SingleLevel ? 0 : std::clamp(par.Format[ppListLevel], 0, TAutoList::LevelCount - 1);
    const TListLevel& level = list->Level(counted);
    TListCounters& counters = lists[list];
    // Remains the start value when the level's text has no place for its own number.
    int32_t number = level.Start;
    std::u16string text;
    // A character below LevelCount stands for the number of that level, any other for itself. With
    // arabic styles, the text 0 . 1 on level 1 gives 2.1 for the first paragraph under the second
    // one of level 0.
    for (const char16_t c : level.NumberText) {
      if (c >= TAutoList::LevelCount) {
        text += c;
      } else if (c == counted) {
        number = counters.Next(*list, c);
        text += ListNumberText(par, number, StyleWithin(level, level));
      } else {
        text += ListNumberText(par, counters.Shown(*list, c), StyleWithin(level, list->Level(c)));
      }
    }
    // Comes after the text is built, since Next and Shown read the counters as the paragraphs
    // before left them.
    counters.Count(*list, counted, number);
    par.ListNumber = number;
    par.CountedLevel = static_cast<uint8_t>(counted);

    const TCharFormat mark = par.GetPlainFormat(par.Length());
    TContent content = BuildNumber(level, text, mark);
    // A new number paragraph starts from the whole paragraph format; one that exists keeps its
    // own, and only these three properties follow the paragraph.
    TParFormat format = par.NumberPar ? par.NumberPar->Format : par.Format;
    for (const TParProp prop : {ppFirstIndent, ppLeftIndent, ppTabs}) format.Set(prop, par.Format[prop]);
    if (par.NumberPar && par.NumberPar->Content == content && par.NumberPar->Format == format &&
        par.NumberPar->NumberAlignment == level.Alignment) {
      continue;
    }
    if (!par.NumberPar) {
      par.NumberPar = std::make_unique<TPar>(*this);
      // Marked as normalized from the start, so Normalize returns at once and sets no content
      // flags; that is why pfInlineShapes is added by hand below.
      par.NumberPar->Flags = pfGenerated | pfNormalized;
      par.NumberPar->NumberedPar = &par;
    }
    par.NumberPar->Content = std::move(content);
    par.NumberPar->Format = format;
    par.NumberPar->NumberAlignment = level.Alignment;
    if (level.PictureBullet) {
      par.NumberPar->Flags |= pfInlineShapes;
      // The picture goes by the size the number would have: size 24 and a natural height of 240
      // give a scale of 85. Without a height MulDiv could not divide, so the scale is 100.
      const int32_t size = level.CharFormat[cpSize] == Unset ? mark[cpSize] : level.CharFormat[cpSize];
      const int32_t height = level.PictureBullet->Props.NaturalHeight;
      par.NumberPar->PictureScale = height > 0 ? MulDiv(size * 10, 85, height) : 100;
    }
    NumberParChanged(par);
  }
}

// Shows a level's number without counting paragraphs: each level stands at its start value. In a
// single-level list the level is added, so that level 2 with start 1 shows 3. The first paragraph
// lends its language, so the document must have one.
std::u16string TDocModel::BuildLevelNumberText(const TAutoList& list, int level) {
  const TListLevel& own = list.Level(level);
  std::u16string text;
  for (const char16_t c : own.NumberText) {
    if (c >= TAutoList::LevelCount) {
      text += c;
      continue;
    }
    const TListLevel& shown = list.Level(c);
    text += ListNumberText(*Pars[0], shown.Start + (list.SingleLevel ? level : 0), StyleWithin(own, shown));
  }
  return text;
}
