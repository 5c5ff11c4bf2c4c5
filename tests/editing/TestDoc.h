// A document to edit without a window, and what every edit must leave true of it.
#pragma once

#include <algorithm>
#include <string>

#include "document/model/StateFlags.h"
#include "editing/Actions.h"
#include "formats/DocFiles.h"
#include "tests/helpers/DocBuilder.h"

struct TTestDoc : TDocFiles {
  TTestDoc() { StateFlags.set(sfOffscreen); }
};

// Key by key.
inline void Type(TDocEditing& doc, std::u16string_view text) {
  for (const char16_t c : text) {
    doc.Do.TypeText({&c, 1});
    if (c >= 32) doc.UndoSteps.back()->Flags |= c == u' ' ? ofWordBreak : ofWordChar;
  }
}

// The text of a story, with "|" for the marks of paragraphs.
inline std::u16string Text(TDocModel& doc, TStory story = stMainText) {
  std::u16string text;
  for (int par = doc.GetStoryStart(story); par <= doc.GetStoryEnd(story); par++) text += doc.Pars[par]->GetText();
  std::replace(text.begin(), text.end(), char16_t{scParEnd}, u'|');
  return text;
}

// Marks are paired, tables whole, indexes true: empty when all is well.
std::string FindFault(TDocView& doc);

// All that undoing must give back, to the last tag: text, formats, fields, rows, sections, shapes and styles.
std::string DumpState(TDocModel& doc);

// Saves the document and opens it again: the first line that has changed, as it was and as it is; empty when all is
// there. The document is of no use afterwards.
std::string FindLoss(TDocFiles& doc);
