// How changes are remembered. Whatever changes a document is a TSubOperation: a small object that keeps the other state
// and exchanges it with the document's, so that the same call undoes the change and, called again, redoes it. All of
// them that belong to one action of the user make one TOperation, a step of the history.
#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <utility>
#include <vector>

#include "document/model/Fragments.h"
#include "platform/Types.h"

class TDocEditing;
class TPar;
class TShape;
enum TUndoKind : uint8_t;

const char* UndoName(TUndoKind kind);  // follows "Annuler" and "Rétablir"

class TSubOperation {
 public:
  explicit TSubOperation(TDocEditing& doc) : Doc(doc) {}
  virtual ~TSubOperation() = default;
  TSubOperation(const TSubOperation&) = delete;
  TSubOperation& operator=(const TSubOperation&) = delete;

  virtual void Undo() = 0;
  virtual void Redo() { Undo(); }

 protected:
  TDocEditing& Doc;
};

enum TOperationFlag : uint8_t {
  ofWordChar = 1,    // a letter typed, or deleted by a key
  ofWordBreak = 2,   // the same for a space
  ofChained = 4,     // undone and redone together with the step before
  ofScrolled = 8,    // the caret was brought into view
  ofEditPlace = 16,  // its place counts as one where the user worked
  ofInField = 32,    // what it typed or deleted stood at the end of a link or bookmark, and so does what follows
};

class TOperation {
 public:
  TOperation(TDocEditing& doc, TUndoKind kind);
  ~TOperation();
  TOperation(const TOperation&) = delete;
  TOperation& operator=(const TOperation&) = delete;

  TDocEditing& Doc;
  int32_t Id;  // grows over all documents, from 1
  uint8_t Flags = 0;
  bool KeyboardDeletion = false;
  TUndoKind Kind;
  std::vector<std::unique_ptr<TSubOperation>> Steps;
  TCompoundFragment SelectionBefore, SelectionAfter;
  TDocPos CaretBefore, CaretAfter;
  std::vector<TShape*> ShapesBefore, ShapesAfter;  // the selected ones
  std::vector<TDocPos> PlacesBefore, PlacesAfter;  // of typing at several places
  std::vector<const TPar*> OpenedHeadings;         // that were collapsed before
  // Where the mouse took hold of something and where it left it, to be scrolled to: twips from the first line of a
  // paragraph.
  struct TDragged {
    int Par;
    POINT From, To;
  };
  std::optional<TDragged> Dragged;

  // What belongs to this step in another document, as when text was dragged there.
  TOperation* Partner = nullptr;
  bool UndoneTogether = false;  // otherwise each is made again alone
  TDocEditing *ActivateOnUndo = nullptr, *ActivateOnRedo = nullptr;

  bool IsLong() const { return Steps.size() >= 50; }
  bool IsMarkOnly() const;  // nothing that a user would mind losing
  void Undo();
  void Redo();
  void RollBack(size_t kept = 0);  // takes back and forgets the elementary steps behind the first ones
};
