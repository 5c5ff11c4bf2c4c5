// The automatic correction: of what has just been typed, and of a whole text, with a question for each change.
// The rules are in Rules.h, what differs by language in LangOptions.h.
#pragma once

#include <functional>
#include <string>
#include <vector>

#include "document/model/Shapes.h"
#include "document/model/Tables.h"
#include "foundation/managers/FormatTables.h"

class TAutoList;
class TDocEditing;

// A character has gone into the text. pos: behind it; in front of it for "\r" and the other breaks; scCellEnd is
// the key that leaves a cell. The corrections are one step of the history; false when there were none.
bool AutoCorrectTyped(TDocEditing& doc, char16_t typed, TDocPos pos);

// --- The pass

enum TPassAnswer { paAccept = 1, paAcceptAlways, paAutomatic, paReject, paRejectAlways, paCancel };

class TPassQuestions {
 public:
  virtual ~TPassQuestions() = default;
  // The change has been made, and is selected.
  virtual TPassAnswer Ask(const std::string& question, const std::u16string& textBefore) = 0;
  virtual bool IsCancelled() { return false; }  // after each paragraph
};

// The selected paragraphs, or all from the caret's round to it. One undo takes all of it back. Answers the number of
// changes, or -1 when it was cancelled: what had been accepted stays.
int AutoCorrectDocument(TDocEditing& doc, TPassQuestions& user);

// --- What typed lists, tables and rules are made like. That is kept in the rooms above, which answer here.

struct TAutoformatModels {
  std::function<std::vector<const TAutoList*>(TListKind kind)> Lists;  // the default one first
  std::function<TTableTemplate()> Table;
  std::function<TShapeProps()> Rule;
};
extern TAutoformatModels AutoformatModels;
