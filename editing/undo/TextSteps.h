// The two steps through which all text comes and goes. They exchange the content itself, so undoing gives back what was
// there to the last tag. Fields, shapes, rows and sections leave the document and return with the tags that name them.
#pragma once

#include "document/model/DocModel.h"
#include "document/model/Par.h"
#include "editing/undo/Undo.h"

class TTextStep : public TSubOperation {
 public:
  using TSubOperation::TSubOperation;
  // What it keeps out of the document, and may bring back.
  virtual void CollectText(std::vector<const TContent*>& text) const = 0;
};

// A stretch of one paragraph: typing costs a few bytes, however long the paragraph.
class TInsDelOperation : public TTextStep {
 public:
  // The paragraph is to hold this content, which is in order (TPar::Normalize).
  TInsDelOperation(TDocEditing& doc, int par, TContent content);
  bool ChangesNothing() const { return count_ == 0 && other_.IsEmpty(); }
  void Undo() override;
  void CollectText(std::vector<const TContent*>& text) const override { text.push_back(&other_); }

 private:
  int par_;
  bool whole_;  // in a header, whose fields show now one page's results and now another's: no place in it is certain
  int32_t unit_ = 0, count_ = 0;  // where the document's side stands now
  TContent other_;
};

// Whole paragraphs, which keep what they know about themselves while they are out.
class TInsDelParsOperation : public TTextStep {
 public:
  TInsDelParsOperation(TDocEditing& doc, TStory story, int first, int count, TParList&& pars);
  void Undo() override;
  void CollectText(std::vector<const TContent*>& text) const override;

 private:
  TStory story_;
  int first_, count_;
  TParList other_;
};

// For an action that failed: what it had made, but not brought into the text.
void DetachLooseObjects(TDocEditing& doc);
