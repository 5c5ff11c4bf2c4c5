/*
 * Keeps the tree of components: an owner announces and deletes what it owns, and its published
 * field with a component's name is set to that component. Notification carries insertions and
 * removals down the tree. WatchRemoval links components that do not share an owner, so that one
 * hears when the other goes.
 */
#include "foundation/core/Classes.h"

#include "foundation/core/Errors.h"
#include "foundation/core/Published.h"
#include "foundation/text/Text.h"

const TClassInfo& TPersistent::Published() {
  static const TClassInfo info("TPersistent", nullptr, nullptr, {});
  return info;
}

const TClassInfo& TComponent::Published() {
  static const TClassInfo info = Describe<This>("TComponent", TPersistent::Published(), {Property("Tag", &This::Tag)});
  return info;
}

TComponent::TComponent(TComponent* owner) {
  if (owner) owner->AddOwned(this);
}

TComponent::~TComponent() {
  while (!watched_.IsEmpty()) {
    TComponent* const watcher = watched_.Last();
    // Taken off before the call, so that each round shortens the list.
    watched_.DeleteLast();
    watcher->Notification(this, opRemoved);
  }
  SetDestroying();
  DestroyOwned();
  if (owner_) owner_->RemoveOwned(this);
}

void TComponent::SetName(std::string_view name) {
  if (name_ == name) return;
  // The field for the old name is emptied while name_ still leads to it.
  SetOwnerField(nullptr);
  name_ = name;
  SetOwnerField(this);
}

void TComponent::SetOwnerField(TComponent* value) {
  if (!owner_ || name_.empty()) return;
  const TPublished* const entry = owner_->ClassInfo().Find(name_);
  if (entry && entry->SetField && !entry->SetField(*owner_, value))
    throw Exception(owner_->ClassInfo().Name + "::" + name_ + " is not declared as a " + ClassInfo().Name);
}

void TComponent::AddOwned(TComponent* component) {
  owned_.Add(component);
  // SetOwnerField looks the field up through owner_, so this comes first.
  component->owner_ = this;
  component->SetOwnerField(component);
  Notification(component, opInserted);
}

void TComponent::RemoveOwned(TComponent* component) {
  Notification(component, opRemoved);
  component->SetOwnerField(nullptr);
  owned_.Remove(component);
  component->owner_ = nullptr;
}

TComponent* TComponent::FindOwned(std::string_view name) const {
  if (name.empty()) return nullptr;
  for (TComponent* component : owned_)
    if (SameTextAscii(component->name_, name)) return component;
  return nullptr;
}

void TComponent::SetDestroying() {
  if (IsDestroying()) return;
  State |= csDestroying;
  for (TComponent* component : owned_) component->SetDestroying();
}

void TComponent::DestroyOwned() {
  while (!owned_.IsEmpty()) {
    TComponent* const component = owned_.Last();
    component->SetOwnerField(nullptr);
    // Without an owner the component's destructor skips RemoveOwned, which would change owned_ and
    // notify the siblings.
    component->owner_ = nullptr;
    owned_.DeleteLast();
    delete component;
  }
}

void TComponent::WatchRemoval(TComponent* other) {
  // Components of one owner already hear of each other through its Notification.
  if (owner_ && owner_ == other->owner_) return;
  if (!watched_.Contains(other)) watched_.Add(other);
  // Both sides are entered, so whichever goes first tells the other.
  if (!other->watched_.Contains(this)) other->watched_.Add(this);
}

void TComponent::Notification(TComponent* component, TComponentOperation operation) {
  if (operation == opRemoved) watched_.Remove(component);
  for (int i = owned_.Count() - 1; i >= 0; --i) owned_[i]->Notification(component, operation);
}
