// The elementary step for a setting of the document, or of something that outlives the history, like a section.
#pragma once

#include <functional>
#include <memory>
#include <type_traits>
#include <utility>

#include "editing/DocEditing.h"

template <class T>
class TValueOperation : public TSubOperation {
 public:
  TValueOperation(TDocEditing& doc, T& place, T value, std::function<void()> changed)
      : TSubOperation(doc), place_(place), other_(std::move(value)), changed_(std::move(changed)) {}
  void Undo() override {
    std::swap(place_, other_);
    changed_();
  }

 private:
  T& place_;
  T other_;
  std::function<void()> changed_;
};

// Nothing is recorded when the place has that value. changed: runs after each exchange, and says what is stale then.
template <class T>
void CommitValue(TDocEditing& doc, T& place, std::type_identity_t<T> value, std::function<void()> changed) {
  if (place == value) return;
  doc.Commit(std::make_unique<TValueOperation<T>>(doc, place, std::move(value), std::move(changed)));
}
