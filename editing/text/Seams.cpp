/*
 * Decides from what the caller tells, without shared state, how incoming text joins the paragraphs
 * round it and whose look it takes; FitBlock alone changes what it is given.
 */
#include "editing/text/Seams.h"

#include <algorithm>

bool AreWords(const TComingText& text, const TPlaceForText& place) {
  if (!text.IsSingle || !text.HasMark) return text.IsSingle;
  // A name for the dots that stood there, say.
  if (place.WasText && !place.WasInSeveral && (place.HasTextBefore || place.HasTextBehind)) return true;
  // A sentence goes on with a whole one of plain text.
  const bool inSentence = place.HasTextBefore && !place.WasInSeveral && (place.HasTextBehind || place.IsBehindBlank);
  const bool beforeText = !place.HasTextBefore && place.HasTextBehind;
  if (text.FirstIsPart) return !beforeText && !place.WasInSeveral;
  return text.Kind == mkText && (inSentence || (text.IsFromElsewhere && !beforeText));
}

TJoinedEnds FindJoinedEnds(const TComingText& text, const TPlaceForText& place) {
  const bool endsTextBefore = text.FirstIsPart || (text.IsMark && place.HasTextBehind);
  return {.Before = endsTextBefore && place.HasTextBefore, .Behind = text.LastIsPart && place.HasTextBehind};
}

bool FitBlock(TTextBlock& block, const TParFormat& last, bool takesMark) {
  const bool isOpen = block.Tail.Length() > 0;
  // The mark in the document can serve only a block that ends with open text or with an ordinary
  // paragraph end.
  takesMark &= isOpen || (!block.Pars.empty() && block.Pars.back().Content.LastChar() == scParEnd);
  if (isOpen && !takesMark) block.EndPar(tkChar, scParEnd, last);
  // The last paragraph is opened again: its content becomes the tail and loses its own mark, or
  // there would be two. Items without length may stand behind that mark, so the loop steps back
  // over them.
  if (!isOpen && takesMark) {
    block.Tail = std::move(block.Pars.back().Content);
    block.Pars.pop_back();
    int32_t mark = block.Tail.ItemBefore(block.Tail.UnitCount()).Unit;
    while (block.Tail.ItemAt(mark).Length() == 0) mark = block.Tail.ItemBefore(mark).Unit;
    block.Tail.Delete(mark, TContent::TagUnits);
  }
  return takesMark;
}

bool LooksAsBehind(TParKind before, bool hasTextBefore, TParKind behind) {
  return !hasTextBefore && (before != mkItem || behind == mkHeading || behind == mkBreak);
}

int FindReplacedLine(int line, int lines, int replaced) {
  if (line >= lines - 1 && line > 0) return replaced + line - lines;
  return std::min(line, std::max(0, replaced - 2));
}
