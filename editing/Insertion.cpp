// New text: typed, inserted as a block, or in the place of other text.
#include <algorithm>

#include "editing/DocEditing.h"
#include "foundation/managers/Fonts.h"
#include "foundation/text/Tables.h"

namespace {

// The font for a character that the current one lacks: one that the document uses already, or a common one.
int32_t FindSubstituteFont(const TDocModel& doc, int32_t font, char32_t character) {
  const auto has = [&](const TRegFont* face) { return face && face->HasCodePoint(character); };
  if (has(TRegFont::FromHandle(static_cast<uint32_t>(font)))) return font;
  // Searches from the end of the document and gives up after 1000 paragraphs, to bound the time
  // spent on one character.
  for (int index = doc.Pars.Count() - 1, seen = 0; index >= 0 && seen < 1000; index--, seen++) {
    for (const TContentItem& item : doc.Pars[index]->Content) {
      if (item.IsTag(cpFont) && has(TRegFont::FromHandle(item.Value))) return static_cast<int32_t>(item.Value);
    }
  }
  for (const char16_t* name : {u"Arial", u"Times New Roman", u"Verdana", u"Tahoma", u"Microsoft Sans Serif", u"Georgia",
                               u"Cambria", u"Calibri", u"Arial Unicode MS"}) {
    const TRegFont* face = FontManager->FindRegFont(name);
    if (has(face)) return face->Handle();
  }
  // No font has the character: the current one stays.
  return font;
}

}  // namespace

// Turns plain text into a block, with paragraph breaks, special codes and font changes as tags,
// and hands it to InsertBlock. A font tag is written only where the font changes.
void TDocEditing::InsertText(std::u16string_view text, const TDocPos& pos, int flags) {
  TCharFormat format = InsertFormat;
  const int32_t firstFont = format[cpFont];
  const bool inTable = IsInTable(pos.Par) && !(flags & ifKeepBreaks);
  TTextBlock block;
  block.Tail.AddFormat(format, TCharFormat());

  // A run of ordinary characters in one font.
  size_t runStart = 0, at = 0;
  const auto flush = [&] {
    if (at > runStart) block.Tail.AddText(text.substr(runStart, at - runStart));
  };
  while (at < text.size()) {
    const char16_t c = text[at];
    if (c == u'\r' || c == u'\n') {
      flush();
      block.EndPar();
      block.Tail.AddFormat(format, DefaultCharFormat());
      // The codes 13 and 10 add up to 23 in either order, so "\r\n" and "\n\r" make one break,
      // while "\n\n" makes two.
      const bool pair = at + 1 < text.size() && text[at + 1] + c == '\r' + '\n';
      runStart = at += pair ? 2 : 1;
      continue;
    }
    // Control characters without a special code are left out. In a table cell, page and column
    // breaks become line breaks unless ifKeepBreaks is set.
    if (int code = CharToSpecialCode(c); code || c < 32) {
      flush();
      if (inTable && (code == scPageBreak || code == scColumnBreak)) code = scLineBreak;
      if (code) block.Tail.AddTag(tkChar, static_cast<uint32_t>(code));
      runStart = ++at;
      continue;
    }
    const bool pair = c >= 0xD800 && c < 0xDC00 && at + 1 < text.size();
    const char32_t character = pair ? 0x10000u + ((c - 0xD800u) << 10) + (text[at + 1] - 0xDC00u) : c;
    const TRegFont* first = TRegFont::FromHandle(static_cast<uint32_t>(firstFont));
    int32_t font = format[cpFont];
    // After a substitute, the text returns to its first font as soon as that one has the character
    // again.
    if (font != firstFont && first && first->HasCodePoint(character)) {
      font = firstFont;
    } else if (const TRegFont* face = TRegFont::FromHandle(static_cast<uint32_t>(font));
               face && !face->HasCodePoint(character)) {
      font = FindSubstituteFont(*this, font, character);
    }
    if (font != format[cpFont]) {
      flush();
      runStart = at;
      format[cpFont] = font;
      block.Tail.AddTag(cpFont, static_cast<uint32_t>(font));
    }
    at += pair ? 2 : 1;
  }
  flush();
  // The text was empty or held only characters that were left out.
  if (block.IsEmpty()) {
    GetPostActions().Caret = Caret;
    return;
  }
  // The block now ends in the format of what follows; ifOwnEndFormat keeps InsertBlock from adding
  // it a second time.
  block.Tail.AddFormat(FormatAfter, format);
  InsertBlock(std::move(block), pos, flags | ifOwnEndFormat);
}

// The block's first part joins what stands before the place, its tail what stands behind it.
void TDocEditing::InsertAtMarks(TTextBlock&& block, const TDocPos& pos, TDocPos& end) {
  if (pos.Par >= Pars.Count()) {  // behind the last paragraph: only whole ones fit
    TParList pars;
    // A paragraph of the block without a format of its own takes that of the one before it, the
    // first one that of the document's last paragraph.
    TParFormat format = Pars.Last()->Format;
    for (TTextBlock::TBlockPar& part : block.Pars) {
      TPar* par = pars.Add(std::make_unique<TPar>(*this));
      par->Content = std::move(part.Content);
      format = par->Format = part.Format.value_or(format);
    }
    const int count = pars.Count();
    ReplacePars(Pars.Count(), 0, std::move(pars));
    end = {pos.Par + count, 0};
    return;
  }
  TPar& par = *Pars[pos.Par];
  par.Normalize();
  // New text goes behind all field marks at the place. DetachMarksBeforeDelete counts on this when
  // it chooses which marks to lift.
  int32_t unit = pos.Offset == 0 ? 0 : par.CharEndUnit(pos.Offset - 1);
  while (unit < par.Content.UnitCount() && par.Content.ItemAt(unit).IsField()) unit += TContent::TagUnits;

  if (block.Pars.empty()) {
    end = {pos.Par, pos.Offset + block.Tail.Length()};
    TContent content = par.Content;
    content.Insert(unit, block.Tail);
    SetParContent(pos.Par, std::move(content));
    return;
  }
  // With "ab|cd", a block of one paragraph "X" and the tail "Y" give "abX" and "Ycd", and `end` is
  // one character into the second. The last paragraph keeps the old format.
  TParList pars;
  TParFormat format = par.Format;
  for (TTextBlock::TBlockPar& part : block.Pars) {
    TPar* added = pars.Add(std::make_unique<TPar>(*this));
    if (pars.Count() == 1) added->Content = par.Content.Copy(0, unit);
    added->Content.Add(part.Content);
    format = added->Format = part.Format.value_or(format);
    added->Format.Set(ppCollapsed, 0);
  }
  TPar* last = pars.Add(std::make_unique<TPar>(*this));
  last->Content = std::move(block.Tail);
  // Taken before the rest of the old paragraph is added, so that it marks the end of the new text.
  end = {pos.Par + pars.Count() - 1, last->Length()};
  last->Content.Add(par.Content.Copy(unit, par.Content.UnitCount() - unit));
  last->Format = par.Format;
  last->Format.Set(ppCollapsed, 0);
  ReplacePars(pos.Par, 1, std::move(pars));
}

void TDocEditing::InsertBlock(TTextBlock block, const TDocPos& place, int flags) {
  // Nothing stands beside the mark that ends a row.
  TDocPos pos = place.Par < Pars.Count() && IsRowEnd(place.Par) ? TDocPos{place.Par + 1, 0} : place;
  // The place is held in front of the paragraph mark: in a paragraph of length 5 the offset is at
  // most 4.
  if (pos.Par < Pars.Count()) pos.Offset = std::min(pos.Offset, std::max(0, GetParLength(pos.Par) - 1));
  const bool marks = !StateFlags[sfNoInsertMarkHandling];
  if (marks) {
    if (block.ParCount() > 0) {
      // Tells DetachMarksBeforeDelete that the block brings paragraph breaks, on which the fate of
      // bookmarks, drop caps and shape anchors depends.
      const TFlagScope breaks(*this, {sfBlockWithBreaks});
      DetachMarksBeforeDelete({pos, pos}, true);
    } else {
      DetachMarksBeforeDelete({pos, pos}, true);
    }
  }
  if (!(flags & ifOwnEndFormat)) block.Tail.AddFormat(FormatAfter, TCharFormat());

  TDocPos end;
  InsertAtMarks(std::move(block), pos, end);
  GetPostActions().Selection.Reset();
  // The caret must be set before ReattachMarks, which copies it into the post actions.
  Caret = end;
  if (marks) ReattachMarks(end, end);

  TDocPos start = pos;
  // The end is adjusted first, while the start still holds. For text from 3 to 6, a space removed
  // before the end gives 5; one inserted at the start moves the text to 4 and 6. A space inserted
  // at the end puts the caret at 7, outside the selection.
  if (flags & ifAdjustSpaces) {
    const TSpacesAdjusted atEnd = AdjustSpacesAtSeam(end);
    end.Offset -= atEnd.RemovedBefore;
    const TSpacesAdjusted atStart = AdjustSpacesAtSeam(start);
    if (end.Par == start.Par) end.Offset += atStart.Inserted - atStart.RemovedBefore - atStart.RemovedAfter;
    start.Offset += atStart.Inserted - atStart.RemovedBefore;
    Caret = end;
    Caret.Offset += atEnd.Inserted;
  }
  if (flags & ifSelect) GetPostActions().Selection = TCompoundFragment({start, end});
  GetPostActions().Caret = Caret;
}

void TDocEditing::SkipRowEndAtCaret() {
  if (IsRowEnd(Caret.Par) && Caret.Par + 1 < Pars.Count()) Caret = {Caret.Par + 1, 0};
}

void TDocEditing::PrepareSelectionForTyping() {
  const auto collapse = [&](const TDocPos& pos) {
    Caret = pos;
    Selection.Reset();
  };
  if (!HasSelection() || StateFlags[sfRawTableEdit]) return;
  // Several ranges, or one with the end mark of a note, are not typed over: typing goes on behind
  // the first range.
  if (Selection.Count() > 1 || RangeHasNoteEndMark(Selection[0])) return collapse(Selection[0].End);
  TFragment& range = Selection[0];
  if (!CrossesTableRows(range)) return;
  if (range != GetCellRange(range.Start.Par)) return collapse(range.End);
  // One whole cell: its text is typed over, its mark stays.
  range.End.Offset--;
  // An empty cell has no text to type over, so just the caret goes there.
  if (IsFragmentEmpty(range)) collapse(range.Start);
}

void TDocEditing::TypeText(std::u16string_view text, int flags) {
  PrepareSelectionForTyping();
  if (HasSelection()) {
    const TFragment range = Selection[0];
    ReplaceText(range, text, flags);
    return;
  }
  SkipRowEndAtCaret();
  UpdateInsertFormat(Caret);
  InsertText(text, Caret, flags);

  const bool replaces = text.size() == 1 && (text[0] == u'\t' || text[0] >= 32);
  const bool overtyping = Window && Window->IsOvertyping() && !StateFlags[sfNoOvertype];
  // The new character is in already, so the one behind the caret is the old one to delete. The
  // paragraph mark is never overtyped.
  if (replaces && overtyping && Caret.Offset < GetParLength(Caret.Par) - 1) {
    DeleteText(MakeCharFragment(Caret.Par, Caret.Offset), flags);
  }
  // The caret stands right before the mark of the new paragraph: Enter was pressed at the end of
  // the old one.
  if (text == u"\r" && Caret.Offset == GetParLength(Caret.Par) - 1) FollowParagraph();
}

// The new paragraph takes the style that follows its own; after an empty list item there is no list any more.
void TDocEditing::FollowParagraph() {
  const TDocPos caret = Caret;
  const TStyle* style = Pars[caret.Par]->GetStyle();
  const int next = style ? style->NextStyle : -1;
  if (next >= 0 && next != Pars[caret.Par]->Format[ppStyle]) {
    ApplyStyle(TCompoundFragment(GetParRange(caret.Par)), next);
    StateFlags.reset(sfKeepInsertFormat);
  }
  // A length of 1 means that the paragraph holds nothing but its mark. The list format goes from
  // it and from the new paragraph.
  if (caret.Par > 0 && GetParLength(caret.Par - 1) == 1 && Pars[caret.Par - 1]->GetList()) {
    RemoveListFormat(TCompoundFragment(TFragment{{caret.Par - 1, 0}, GetParEndPos(caret.Par)}));
    StateFlags.set(sfKeepInsertFormat);
  }
  // The formatting calls above may have moved the caret.
  Caret = GetPostActions().Caret = caret;
  Selection.Reset();
  GetPostActions().Selection.Reset();
}

void TDocEditing::InsertBlockAtCaret(const TTextBlock& block, int flags) {
  PrepareSelectionForTyping();
  if (HasSelection()) {
    const TFragment range = Selection[0];
    ReplaceWithBlock(range, block, flags);
    return;
  }
  SkipRowEndAtCaret();
  InsertBlock(block, Caret, flags);
}

// The text is deleted and something inserted in its place; marks that outlive the deletion are put back round it.
void TDocEditing::ReplaceRange(TFragment range, int flags, const std::function<void(const TDocPos&)>& insert) {
  const TStory story = GetStory(range.Start.Par);
  const bool inHeader = EditedField && story == stHeadersFooters;
  const int last = inHeader ? GetEditedFieldRange().End.Par : GetStoryEnd(story);
  if (range.End.Par > last) range.End = GetParEndPos(last);  // the last mark of a story stays
  // The final mark of the story is left out too, but the end is never moved before the start.
  if (range.End.Par == last && range.End.Offset >= GetParLength(range.End.Par)) {
    range.End.Offset =
        std::max(GetParLength(range.End.Par) - 1, range.Start.Par == range.End.Par ? range.Start.Offset : 0);
  }
  if (IsInTable(range.End.Par) && range.End == GetCellRange(range.End.Par).End) range.End.Offset--;  // the cell stays
  // With the start moved to the end nothing is deleted, and the new text goes in at the end.
  if (!StateFlags[sfRawTableEdit] && CrossesTableRows(range)) range.Start = range.End;  // rows are never cut
  const TSavedDropCap dropCap = SaveDropCapForEdit(range.Start);
  UpdateInsertFormat(range.Start);
  const int32_t highlight = InsertFormat[cpHighlight];
  {
    const TFlagScope replacing(*this, {sfReplacing});
    const bool marks = !StateFlags[sfKeepMarksOnReplace];
    if (marks) DetachMarksBeforeDelete(range, false);
    // The formats at the edges must be read before the text is gone, and copied, as DeleteText may
    // fill RangeEndFormats anew. The first is for the new text, the second for what follows it.
    GetRangeEndFormats(range);
    const std::array<TCharFormat, 2> formats = RangeEndFormats;
    // Spaces and selection are left to the insertion, which gets the full flags from its caller.
    DeleteText(range, flags & ~(ifAdjustSpaces | ifSelect));
    InsertFormat = formats[0];
    InsertFormat[cpHighlight] = highlight;
    FormatAfter = formats[1];
    // The marks at this place are already on the stack, so InsertBlock must not lift any itself.
    const TFlagScope own(*this, {sfNoInsertMarkHandling});
    insert(range.Start);
    // The insertion has left the caret behind the new text, so the marks go to either side of it.
    if (marks) ReattachMarks(range.Start, Caret);
  }
  // Detaching the marks may have deleted note references and listed their notes for this call.
  DeleteOrphanedNotes();
  RestoreDropCapAfterEdit(dropCap);
  if (!(flags & ifSelect)) GetPostActions().Selection.Reset();
}

void TDocEditing::ReplaceText(TFragment range, std::u16string_view text, int flags) {
  ReplaceRange(range, flags, [&](const TDocPos& pos) { InsertText(text, pos, flags); });
}

void TDocEditing::ReplaceWithBlock(TFragment range, const TTextBlock& block, int flags) {
  ReplaceRange(range, flags, [&](const TDocPos& pos) { InsertBlock(block, pos, flags); });
}
