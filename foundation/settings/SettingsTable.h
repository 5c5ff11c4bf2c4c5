// Says once how a record is kept in the settings file; the same lines then read it and write it. The defaults are those
// of a fresh record, and a value that equals its default is left out of the file.
//
//   void Describe(TSettingsTable<TEditOptions>& t) {
//     t.Int("ColH", &TEditOptions::ColH, 0, 2);
//   }
//   TSettingsTable<TEditOptions> reading(storage, EditOptions, false);
//   Describe(reading);
//
// A field is given as a member, or as a function that finds it in the record.
#pragma once

#include <functional>
#include <limits>
#include <string>
#include <string_view>
#include <type_traits>

#include "foundation/settings/Settings.h"

// A field that shares one integer in the file with up to three others.
template <typename Field>
struct TPackedByte {
  Field Get;
  int Min, Max;
};
template <typename Field>
TPackedByte(Field, int, int) -> TPackedByte<Field>;

template <typename Record>
class TSettingsTable {
 public:
  TSettingsTable(TSettingsStorage& storage, Record& record, bool writing, Record defaults = {})
      : Storage(storage), Value(record), Default(std::move(defaults)), Writing(writing) {}

  TSettingsStorage& Storage;
  Record& Value;
  Record Default;
  const bool Writing;

  // The next field is written even when it has its default.
  TSettingsTable& Always() {
    always_ = Writing;
    return *this;
  }
  bool ShouldWrite(bool isDefault) { return std::exchange(always_, false) || !isDefault; }

  template <typename Field>
  void Int(std::string_view name, Field field, int min = std::numeric_limits<int>::min(),
           int max = std::numeric_limits<int>::max()) {
    auto& value = std::invoke(field, Value);
    auto& normal = std::invoke(field, Default);
    using T = std::remove_reference_t<decltype(value)>;
    if (!Writing)
      value = static_cast<T>(Storage.ReadIntRange(name, min, static_cast<int>(normal), max));
    else if (ShouldWrite(value == normal))
      Storage.WriteInt(name, static_cast<int>(value));
  }

  // Each bit is an option.
  template <typename Field>
  void Bits(std::string_view name, Field field, int min = std::numeric_limits<int>::min(),
            int max = std::numeric_limits<int>::max()) {
    if (Writing) Storage.Share(name, shBits, std::to_string(static_cast<int>(std::invoke(field, Default))));
    Int(name, field, min, max);
  }

  template <typename Field>
  void Bool(std::string_view name, Field field) {
    if (!Writing)
      std::invoke(field, Value) = Storage.ReadBool(name, std::invoke(field, Default));
    else if (ShouldWrite(std::invoke(field, Value) == std::invoke(field, Default)))
      Storage.WriteBool(name, std::invoke(field, Value));
  }

  // Texts of the user (UTF-16) and of the program (UTF-8).
  template <typename Field>
  void Text(std::string_view name, Field field) {
    auto& value = std::invoke(field, Value);
    const auto& normal = std::invoke(field, Default);
    if constexpr (std::is_same_v<decltype(value), std::string&>) {
      if (!Writing)
        value = Storage.ReadString(name, normal);
      else if (ShouldWrite(value == normal))
        Storage.WriteString(name, value);
    } else {
      if (!Writing)
        value = Storage.ReadText(name, normal);
      else if (ShouldWrite(value == normal))
        Storage.WriteText(name, value);
    }
  }

  // A text of the program that old versions cut into parts.
  template <typename Field>
  void LongText(std::string_view name, Field field) {
    if (Writing)
      Text(name, field);
    else
      std::invoke(field, Value) = Storage.ReadLongString(name, std::invoke(field, Default));
  }

  template <typename Field>
  void Path(std::string_view name, Field field) {
    if (Writing)
      Storage.WritePath(name, std::invoke(field, Value));
    else
      std::invoke(field, Value) = Storage.ReadPath(name);
  }

  // The first field stands in the lowest byte. A byte outside its limits becomes its default.
  template <typename... Fields>
  void Packed(std::string_view name, TPackedByte<Fields>... bytes) {
    int shift = 0;
    uint32_t normal = 0;
    ((normal |= Pack(std::invoke(bytes.Get, Default), shift), shift += 8), ...);
    shift = 0;
    if (Writing) {
      uint32_t packed = 0;
      ((packed |= Pack(std::invoke(bytes.Get, Value), shift), shift += 8), ...);
      if (ShouldWrite(packed == normal)) Storage.WriteInt(name, static_cast<int32_t>(packed));
    } else {
      const auto packed = static_cast<uint32_t>(Storage.ReadInt(name, static_cast<int32_t>(normal)));
      ((Unpack(bytes, static_cast<int>(packed >> shift & 0xFF)), shift += 8), ...);
    }
  }

 private:
  bool always_ = false;

  template <typename T>
  static uint32_t Pack(T value, int shift) {
    return static_cast<uint32_t>(static_cast<uint8_t>(value)) << shift;
  }
  template <typename Field>
  void Unpack(const TPackedByte<Field>& byte, int value) {
    auto& field = std::invoke(byte.Get, Value);
    using T = std::remove_reference_t<decltype(field)>;
    field = value >= byte.Min && value <= byte.Max ? static_cast<T>(value) : std::invoke(byte.Get, Default);
  }
};
