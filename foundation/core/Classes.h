// The base of objects that copy themselves into one another (TPersistent) and of components (TComponent), which have a
// name and an owner that destroys them. Forms and their controls are such components.
#pragma once

#include <cstdint>
#include <functional>
#include <string>
#include <string_view>

#include "foundation/containers/List.h"

class TClassInfo;
class TComponent;
class TFormValue;

using TNotifyEvent = std::function<void(TComponent* sender)>;

// Stands in every class that form descriptions name; what its descriptions may set is told in its source (Published.h).
#define PUBLISHED(Class)                \
 public:                                \
  using This = Class;                   \
  static const TClassInfo& Published(); \
  const TClassInfo& ClassInfo() const override { return This::Published(); }

class TPersistent {
 public:
  TPersistent() = default;
  virtual ~TPersistent() = default;
  TPersistent(const TPersistent&) = delete;
  TPersistent& operator=(const TPersistent&) = delete;

  static const TClassInfo& Published();
  virtual const TClassInfo& ClassInfo() const { return Published(); }
  // A property that the class's table does not know; the name is empty when the description gives the whole object one
  // value ("Items = ..."). False when it is not known here either.
  virtual bool ReadExtraProperty(std::string_view name, const TFormValue& value) { return false; }

  // Makes this object like source (null is ignored): by default source knows how, through AssignTo.
  virtual void Assign(const TPersistent* source) {
    if (source) source->AssignTo(*this);
  }
  virtual void AssignTo(TPersistent& destination) const {}
};

enum TComponentState : uint8_t {
  csLoading = 1,    // from its creation by the form reader until EndLoading
  csReading = 2,    // while its own properties and children are read
  csDestroying = 8  // it or its owner is being destroyed
};

enum TComponentOperation { opInserted, opRemoved };

class TComponent : public TPersistent {
  PUBLISHED(TComponent)
  explicit TComponent(TComponent* owner = nullptr);
  // Destroys what it owns, last to first, after telling those that watch it. A class whose Notification must still hear
  // of its own parts calls DestroyOwned in its own destructor.
  ~TComponent() override;

  TComponent* GetOwner() const { return owner_; }
  const std::string& GetName() const { return name_; }
  // Also sets the field that the owner's class publishes under this name.
  void SetName(std::string_view name);
  bool IsLoading() const { return (State & csLoading) != 0; }
  bool IsDestroying() const { return (State & csDestroying) != 0; }

  uint8_t State = 0;  // TComponentState flags
  intptr_t Tag = 0;   // free for the user

  const TList<TComponent*>& GetOwned() const { return owned_; }
  void AddOwned(TComponent* component);
  void RemoveOwned(TComponent* component);
  // The first owned component of that name, ASCII case ignored; null for none.
  TComponent* FindOwned(std::string_view name) const;
  void SetDestroying();
  void DestroyOwned();

  // Both hear of the other's destruction. Nothing to do between components of one owner, which hear of each other.
  void WatchRemoval(TComponent* other);
  // An owned or watched component appeared or goes. Called on from owner to owned; overrides call the inherited one.
  virtual void Notification(TComponent* component, TComponentOperation operation);

  // The form reader has read the last description of the whole form.
  virtual void EndLoading() { State &= static_cast<uint8_t>(~csLoading); }
  // For components that lie in one another: where the reader puts a new one, and where its brothers go.
  virtual void SetParentComponent(TComponent* parent) {}
  virtual TComponent* GetParentComponent() { return this; }

 private:
  void SetOwnerField(TComponent* value);

  TComponent* owner_ = nullptr;
  std::string name_;
  TList<TComponent*> owned_;
  TList<TComponent*> watched_;
};
