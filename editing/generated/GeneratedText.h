// What tables of contents and indexes have in common: each is a field round paragraphs that the program writes, and
// writes anew in the place of the old ones.
#pragma once

#include <map>

#include "editing/DocEditing.h"

constexpr TDocColor ErrorColor = 0xC0;  // dark red: what the user has to mend

// What paragraphs have otherwise than their style says.
struct TEntryLook {
  TCharFormat Chars;
  TParFormat Pars;
};
using TEntryLooks = std::map<int, TEntryLook>;  // by the id of the style

// One paragraph in one of the built-in styles, on its way into the text.
class TStyledPar {
 public:
  TStyledPar(TDocEditing& doc, int styleId, int32_t language, const TEntryLooks& looks = {});

  // What is set in `special` holds over the style.
  void Add(std::u16string_view text, const TCharFormat& special = {});
  void AddShape(const TShape& shape, const TCharFormat& special);
  void Begin(const TField& field) { par_->Content.AddTag(tkFieldBegin, field.Handle()); }
  void End(const TField& field) { par_->Content.AddTag(tkFieldEnd, field.Handle()); }
  std::unique_ptr<TPar> Finish(const TSection* endedSection = nullptr);

 private:
  void Switch(const TCharFormat& special);
  std::unique_ptr<TPar> par_;
  TCharFormat style_ = DefaultCharFormat(), current_ = DefaultCharFormat();
};

// What remains of a text when other programs have set its blanks and marks: for comparing.
std::u16string LettersOf(std::u16string_view text);

// The paragraph in front of which new ones go; one that holds text before the place is split there. At its end, that
// leaves a plain line.
int MakeRoomForPars(TDocEditing& doc, TDocPos place);

// Puts paragraphs in front of one, with the field round them, and deletes the old field with its text. The caret goes
// behind a new field, and to the last line of one that it stood in.
void PutGeneratedText(TDocEditing& doc, int par, TParList&& pars, const TField& field, TField* old);

// With its text, the paragraph that it would leave empty, and the sections that it brought.
void DeleteGeneratedText(TDocEditing& doc, TField& field);

// Where a right tab stands in that paragraph: at the end of its cell, or else of the first of these columns.
int32_t GetRightTabPosition(TDocEditing& doc, int par, const TSectionFormat& columns);

// The style gets that one stop, unless it has such a one already, and maybe further left. Others in front of it only
// stay when the text uses them.
void GiveRightTab(TStyleChange& change, int styleId, int32_t position, int leader, bool usesOthers = false);

// The styles of entries change. Other tables and indexes, which may be wider, keep the stops that they have.
void ModifyEntryStyles(TDocEditing& doc, TStyleChange change);

// How much room the text has where tables and indexes stand, by paragraph.
using TEntryWidths = std::map<int, int32_t>;
TEntryWidths GetEntryWidths(TDocEditing& doc);

// Before: how much there was. No page number of a table or an index stands beyond the margin, and those that stood at
// it, when the text had other widths, still do: in the text and in its styles. A right stop further left stays where it
// was set. Other columns made by tabs follow the width, as the columns of a table do.
void FitTabs(TDocEditing& doc, const TEntryWidths& before = {});

// The same for whoever changes pages or columns. Wide indents, as that of the addressee of a letter, follow the width,
// too, and are the same again when it is.
struct TRoomOfText {
  TEntryWidths Tabs, Indents;
};
enum TTabsThatFollow { tfAll, tfOfEntries };  // on other paper; in other columns
TRoomOfText GetRoomOfText(TDocEditing& doc, TTabsThatFollow tabs);
void FitToRoom(TDocEditing& doc, const TRoomOfText& before);

// The stop for the text behind a number, or a hanging indent, which is one as well, would be that of the page where an
// entry ends in front of it. On its one line, such an entry looks the same without: its format, as the style has it,
// loses them.
void KeepPageAtRight(const TPar& entry, TParFormat& format);
