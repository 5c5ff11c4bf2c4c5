// What a class lets form descriptions (Forms.h) set: its properties, and a form's fields and event handlers. The
// framework's controls publish theirs; the program's dialogs are arranged in code and need none of this.
//
//   const TClassInfo& TCheckBox::Published() {
//     static const TClassInfo info = Describe<This>("TCheckBox", TWinControl::Published(), {
//         Property("Caption", &This::SetCaption),                          a setter or a field
//         Property("Align", &This::SetAlign, {"alNone", "alTop"}),         an enumeration: names by position, from 0
//         Flags("Anchors", &This::SetAnchors, {"akLeft", "akTop"}),        a set: bit 0, bit 1
//         SubObject("Font", &This::GetFont),                               an object with properties of its own
//         Property("FocusControl", &This::FocusControl),                   another component of the form
//         Property("OnClick", &This::OnClick)});                           an event (std::function)
//     return info;
//   }
//   ... and in a form:  Describe<This>("TZoomForm", TForm::Published(), {FIELD(OkBtn), HANDLER(OkBtnClick)});
#pragma once

#include <any>
#include <functional>
#include <initializer_list>
#include <limits>
#include <string>
#include <string_view>
#include <type_traits>
#include <vector>

#include "foundation/core/Classes.h"

// A value of a form description. Asked for as another kind than it is, it raises Exception.
class TFormValue {
 public:
  enum TKind { Number, Text, Word, List };

  TKind Kind() const { return kind_; }
  int64_t AsNumber() const;  // also a registered constant
  bool AsBool() const;       // true or false
  const std::string& AsText() const;
  std::u16string AsWideText() const;
  const std::string& AsWord() const;       // the name of an element, a component or a method
  std::vector<TFormValue> AsList() const;  // a single value is a list of one
  int PositionIn(const std::vector<std::string>& names) const;

 private:
  friend class TFormParser;
  TKind kind_ = List;
  int64_t number_ = 0;
  std::string text_;
  std::vector<TFormValue> items_;
};

// What a property may ask of the description being read.
class TFormContext {
 public:
  virtual ~TFormContext() = default;
  // Calls set with the component that value names, once the whole form has been read ("none" for null).
  virtual void Refer(const TFormValue& value, std::function<void(TComponent*)> set) = 0;
  // The form's published method that value names: a std::function of the method's own arguments.
  virtual std::any FindHandler(const TFormValue& value) = 0;
  [[noreturn]] virtual void Fail(const std::string& message) = 0;
};

// One published name.
struct TPublished {
  std::string Name;
  std::function<void(TPersistent&, const TFormValue&, TFormContext&)> Set;  // a property
  std::function<TPersistent*(TPersistent&)> GetSubObject;                   // an object with properties of its own
  std::function<bool(TComponent&, TComponent*)> SetField;                   // a form's field; false: of another class
  std::function<std::any(TComponent&)> GetHandler;                          // a std::function bound to the form
};

class TClassInfo {
 public:
  using TCreate = TComponent* (*)(TComponent* owner);
  TClassInfo(std::string name, const TClassInfo* parent, TCreate create, std::vector<TPublished> entries);

  const std::string Name;
  const TClassInfo* const Parent;
  const TCreate Create;                   // null for a class that a description cannot create
  const std::vector<TPublished> Entries;  // of this class alone

  // Searched here, then in the ancestors, ASCII case ignored; null when absent.
  const TPublished* Find(std::string_view name) const;
};

template <typename Class>
TClassInfo Describe(std::string name, const TClassInfo& parent, std::vector<TPublished> entries) {
  TClassInfo::TCreate create = nullptr;
  if constexpr (std::is_base_of_v<TComponent, Class> && std::is_constructible_v<Class, TComponent*>)
    create = [](TComponent* owner) -> TComponent* { return new Class(owner); };
  return TClassInfo(std::move(name), &parent, create, std::move(entries));
}

namespace published {

template <typename T>
struct IsEvent : std::false_type {};
template <typename Signature>
struct IsEvent<std::function<Signature>> : std::true_type {};

// Takes value as a T and hands it to store, at once or (a component) when the form has been read.
template <typename T, typename Store>
void Take(const TFormValue& value, TFormContext& context, Store store) {
  if constexpr (std::is_same_v<T, bool>) {
    store(value.AsBool());
  } else if constexpr (std::is_integral_v<T>) {
    const int64_t number = value.AsNumber();
    if (number < static_cast<int64_t>(std::numeric_limits<T>::min()) ||
        (sizeof(T) < 8 && number > static_cast<int64_t>(std::numeric_limits<T>::max())))
      context.Fail("the number is out of range");
    store(static_cast<T>(number));
  } else if constexpr (std::is_same_v<T, std::string> || std::is_same_v<T, std::string_view>) {
    store(value.AsText());
  } else if constexpr (std::is_same_v<T, std::u16string> || std::is_same_v<T, std::u16string_view>) {
    store(value.AsWideText());
  } else if constexpr (IsEvent<T>::value) {
    const std::any handler = context.FindHandler(value);
    const T* event = std::any_cast<T>(&handler);
    if (!event) context.Fail("the method " + value.AsWord() + " takes other arguments than this event gives");
    store(*event);
  } else {
    static_assert(std::is_pointer_v<T>, "no form description can give a value of this type");
    context.Refer(value, [store, &context, name = value.AsWord()](TComponent* component) {
      T target = dynamic_cast<T>(component);
      if (component && !target) context.Fail(name + " is of another class than this property needs");
      store(target);
    });
  }
}

}  // namespace published

template <typename Class, typename T>
requires(!std::is_function_v<T>) TPublished Property(std::string name, T Class::*field) {
  return {.Name = std::move(name), .Set = [field](TPersistent& object, const TFormValue& value, TFormContext& context) {
            published::Take<T>(value, context, [&object, field](auto&& taken) {
              static_cast<Class&>(object).*field = std::forward<decltype(taken)>(taken);
            });
          }};
}
template <typename Class, typename Result, typename T>
TPublished Property(std::string name, Result (Class::*setter)(T)) {
  return {.Name = std::move(name),
          .Set = [setter](TPersistent& object, const TFormValue& value, TFormContext& context) {
            published::Take<std::remove_cvref_t<T>>(value, context, [&object, setter](auto&& taken) {
              (static_cast<Class&>(object).*setter)(std::forward<decltype(taken)>(taken));
            });
          }};
}

namespace published {

// Hands a number to a field or a setter, whatever its own type is.
template <typename Class, typename T>
requires(!std::is_function_v<T>) void StoreNumber(TPersistent& object, T Class::*field, int64_t number) {
  static_cast<Class&>(object).*field = static_cast<T>(number);
}
template <typename Class, typename Result, typename T>
void StoreNumber(TPersistent& object, Result (Class::*setter)(T), int64_t number) {
  (static_cast<Class&>(object).*setter)(static_cast<std::remove_cvref_t<T>>(number));
}

}  // namespace published

template <typename Member>
TPublished Property(std::string name, Member member, std::vector<std::string> names) {
  return {.Name = std::move(name),
          .Set = [member, names = std::move(names)](TPersistent& object, const TFormValue& value, TFormContext&) {
            published::StoreNumber(object, member, value.PositionIn(names));
          }};
}

template <typename Member>
TPublished Flags(std::string name, Member member, std::vector<std::string> names) {
  return {.Name = std::move(name),
          .Set = [member, names = std::move(names)](TPersistent& object, const TFormValue& value, TFormContext&) {
            int64_t flags = 0;
            for (const TFormValue& item : value.AsList()) flags |= int64_t{1} << item.PositionIn(names);
            published::StoreNumber(object, member, flags);
          }};
}

// The member gives the object or a pointer to it: a field, or a method without arguments.
template <typename Class, typename T>
TPublished SubObject(std::string name, T Class::*member) {
  return {.Name = std::move(name), .GetSubObject = [member](TPersistent& object) -> TPersistent* {
            auto&& part = std::invoke(member, static_cast<Class&>(object));
            if constexpr (std::is_base_of_v<TPersistent, std::remove_cvref_t<decltype(part)>>)
              return &part;
            else
              return &*part;
          }};
}

template <typename Class, typename T>
TPublished Field(std::string name, T* Class::*field) {
  return {.Name = std::move(name), .SetField = [field](TComponent& form, TComponent* component) {
            T* const target = dynamic_cast<T*>(component);
            static_cast<Class&>(form).*field = target;
            return target || !component;
          }};
}

template <typename Class, typename... Arguments>
TPublished Handler(std::string name, void (Class::*method)(Arguments...)) {
  return {
      .Name = std::move(name), .GetHandler = [method](TComponent& form) -> std::any {
        return std::function<void(Arguments...)>([&form = static_cast<Class&>(form), method](Arguments... arguments) {
          (form.*method)(std::forward<Arguments>(arguments)...);
        });
      }};
}

#define FIELD(name) Field(#name, &This::name)
#define HANDLER(name) Handler(#name, &This::name)
