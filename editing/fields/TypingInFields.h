// Which fields and bookmarks typed text belongs to, beyond those that it stands in: the ones that held what it takes
// the place of.
#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "document/model/Positions.h"
#include "editing/undo/Undo.h"

class TField;

// What a step that deletes text remembers for the text that will be typed in its place.
class TTypedOver : public TSubOperation {
 public:
  using TSubOperation::TSubOperation;
  void Undo() override {}  // it changes nothing itself

  std::vector<TField*> Erased;  // fields and bookmarks that went because nothing was left in them: the outermost first
  bool Begins = false;          // one lost its beginning
  bool TookSpace = false;       // one lost its end and the space behind it: the next space leads out again
};

struct TFieldsToTypeIn {
  // Before the text is inserted at the caret. overtypes: the character behind it goes.
  TFieldsToTypeIn(TDocEditing& doc, std::u16string_view text, bool overtypes);
  bool Any() const { return Beginning || !Ending.empty() || !Erased.empty(); }
  // After it: they hold what stands there. False when there are none, or it stands in them already.
  bool TakeIn(const TFragment& text) const;

  TDocEditing& Doc;
  std::vector<TField*> Ending;  // at the caret: the innermost last
  std::vector<TField*> Erased;  // these come back
  bool Beginning = false;       // one begins at the caret: the text goes behind its mark
  bool TookSpace = false;
  std::optional<int32_t> LetterOfLink;  // of which the text will be a part, and take its look: the offset behind it
};

// Paragraphs take the place of what is selected: bookmarks that held all of this hold them, as they do words. Where as
// many steps take the place of several, each does so for itself, but for those of which the text is still there.
class TReplacedBookmarks {
 public:
  explicit TReplacedBookmarks(TDocEditing& doc);  // before it goes
  void TakeIn(const TFragment& text) const;       // which is there now

 private:
  struct TBookmark {
    TField* Field;
    bool Begins;  // with the selection
  };
  void TakeInSteps(const TFragment& text) const;

  TDocEditing& doc_;
  std::vector<TBookmark> bookmarks_;
  std::vector<std::u16string> steps_;                // if there are several, and nothing else
  std::vector<std::pair<TField*, size_t>> ofSteps_;  // bookmarks, and the step that each holds
};

// Who writes a heading in front of another one may type first, and part them then. References and index entries stay
// with the old one, as they do where the new paragraph is made first; else with the beginning of what is parted. Before
// the paragraph is parted at the caret.
void MoveMarksWithPushedText(TDocEditing& doc);

// The target of a reference holds the text of its paragraph. What joins this belongs to it: also what was parted from
// it by a key a moment ago.
class TTargetsOfPar {
 public:
  TTargetsOfPar(TDocEditing& doc, int par);  // before its mark goes
  void TakeIn() const;                       // all that stands there now

 private:
  TDocEditing& doc_;
  int par_;
  std::vector<TField*> targets_;
};

bool IsAnswer(const TField& field);  // that is filled in by the user
