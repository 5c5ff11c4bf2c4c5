// What a step leaves for the next one to know, such as the look of a word that it deleted. It changes nothing itself,
// and holds as long as the caret stands where the step left it.
#pragma once

#include <memory>
#include <optional>
#include <utility>

#include "editing/DocEditing.h"

template <class T>
class TMemory : public TSubOperation {
 public:
  TMemory(TDocEditing& doc, T value) : TSubOperation(doc), Value(std::move(value)) {}
  void Undo() override {}

  const T Value;
};

template <class T>
void Remember(TDocEditing& doc, T value) {
  doc.Commit(std::make_unique<TMemory<T>>(doc, std::move(value)));
}

// The step goes on elsewhere: what it has left so far holds for a place where the caret won't be.
struct TGoesElsewhere {};

template <class T>
std::optional<T> RecallFrom(const TOperation& operation) {
  for (auto step = operation.Steps.rbegin(); step != operation.Steps.rend(); ++step) {
    if (dynamic_cast<const TMemory<TGoesElsewhere>*>(step->get())) break;
    if (const auto* memory = dynamic_cast<const TMemory<T>*>(step->get())) return memory->Value;
  }
  return std::nullopt;
}

template <class T>
std::optional<T> Recall(const TDocEditing& doc) {
  if (!doc.CanUndo()) return std::nullopt;
  const TOperation& last = *doc.UndoSteps[static_cast<size_t>(doc.UndoIndex)];
  return last.CaretAfter == doc.Caret ? RecallFrom<T>(last) : std::nullopt;
}

// Of all that the history still holds, with the step that is under way, and wherever the caret is, the last one that is
// meant; null for none.
template <class T>
const T* FindMemory(const TDocEditing& doc, const auto& isMeant) {
  const auto find = [&](const TOperation* operation) -> const T* {
    if (!operation) return nullptr;
    for (auto step = operation->Steps.rbegin(); step != operation->Steps.rend(); ++step) {
      const auto* memory = dynamic_cast<const TMemory<T>*>(step->get());
      if (memory && isMeant(memory->Value)) return &memory->Value;
    }
    return nullptr;
  };
  for (auto open = doc.GetOpenSteps().rbegin(); open != doc.GetOpenSteps().rend(); ++open) {
    if (const T* found = find(*open)) return found;
  }
  for (int i = doc.UndoIndex; i >= 0; i--) {
    if (const T* found = find(doc.UndoSteps[static_cast<size_t>(i)].get())) return found;
  }
  return nullptr;
}
