// What the checking of spelling as one writes must be told; the proofing tools install one. Without it no text is
// marked.
#pragma once

#include "document/model/Par.h"

class TDocView;

class TSpellWatcher {
 public:
  virtual ~TSpellWatcher() = default;
  // Text that was not checked yet is about to be shown.
  virtual void CheckSpellingToPaint(TDocView& doc, const TFragment& range) {}
  // The mark of a word that is still being typed is not shown.
  virtual bool IsPending(const TDocView& doc, int par, const TSpellMark& mark) { return false; }
  virtual void EditedText(TDocView& doc) {}  // or undid, or redid; the caret is in its place, nothing is painted yet
  virtual void CaretMoved(TDocView& doc) {}
};

inline TSpellWatcher* SpellWatcher = nullptr;
