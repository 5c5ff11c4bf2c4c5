// A growable byte buffer: paragraph contents, serialised records, files read whole.
// Values of several bytes are little-endian and need no alignment. Positions and lengths are in bytes; the caller keeps
// them inside 0..Length().
#pragma once

#include <cstdint>
#include <cstring>
#include <string>
#include <string_view>
#include <type_traits>
#include <vector>

class TMemory {
 public:
  TMemory() = default;
  explicit TMemory(int length) : bytes_(static_cast<size_t>(length)) {}
  virtual ~TMemory() = default;
  TMemory(const TMemory&) = default;
  TMemory(TMemory&&) = default;
  TMemory& operator=(const TMemory&) = default;
  TMemory& operator=(TMemory&&) = default;

  int Length() const { return static_cast<int>(bytes_.size()); }
  uint8_t* Data() { return bytes_.data(); }
  const uint8_t* Data() const { return bytes_.data(); }
  uint8_t& operator[](int position) { return bytes_[static_cast<size_t>(position)]; }
  uint8_t operator[](int position) const { return bytes_[static_cast<size_t>(position)]; }
  std::string_view AsString() const { return {reinterpret_cast<const char*>(Data()), bytes_.size()}; }
  bool operator==(const TMemory& other) const { return bytes_ == other.bytes_; }

  // New bytes are zero.
  void SetLength(int length) { bytes_.resize(static_cast<size_t>(length)); }
  void EnsureLength(int length) {
    if (length > Length()) SetLength(length);
  }
  void Clear() { bytes_.clear(); }

  void AssignBytes(const void* source, int count);
  void AssignString(std::string_view text) { AssignBytes(text.data(), static_cast<int>(text.size())); }
  void AssignWideString(std::u16string_view text) { AssignBytes(text.data(), static_cast<int>(text.size() * 2)); }

  void AppendByte(uint8_t value) { bytes_.push_back(value); }
  void AppendWord(uint16_t value) { Append(value); }
  void AppendDWord(uint32_t value) { Append(value); }
  void AppendBytes(const void* source, int count) { InsertBytes(source, Length(), count); }
  void AppendString(std::string_view text) { AppendBytes(text.data(), static_cast<int>(text.size())); }
  void AppendWideString(std::u16string_view text) { AppendBytes(text.data(), static_cast<int>(text.size() * 2)); }
  void AppendMemory(const TMemory& other) { AppendBytes(other.Data(), other.Length()); }
  // The source may lie inside this buffer.
  void InsertBytes(const void* source, int position, int count);
  void DeleteBytes(int position, int count);

  // Any plain record or number, at any position.
  template <typename T>
  T Read(int position) const {
    static_assert(std::is_trivially_copyable_v<T>);
    T value;
    std::memcpy(&value, &bytes_[static_cast<size_t>(position)], sizeof(T));
    return value;
  }
  template <typename T>
  void Write(int position, const T& value) {
    static_assert(std::is_trivially_copyable_v<T>);
    std::memcpy(&bytes_[static_cast<size_t>(position)], &value, sizeof(T));
  }
  template <typename T>
  void Append(const T& value) {
    const int position = Length();
    SetLength(position + static_cast<int>(sizeof(T)));
    Write(position, value);
  }

  // A file that cannot be read gives an empty buffer.
  void LoadFromFile(std::u16string_view fileName);
  // The old file stays whole until the new one is; a failure raises EAbort.
  void SaveToFile(std::u16string_view fileName) const;

 private:
  std::vector<uint8_t> bytes_;
};

// Takes values one after the other from bytes that came from outside. Where there are too few, it raises EAbort.
class TByteReader {
 public:
  explicit TByteReader(std::string_view bytes) : rest_(bytes) {}
  bool AtEnd() const { return rest_.empty(); }
  size_t Left() const { return rest_.size(); }
  std::string_view ReadBytes(size_t count);
  template <typename T>
  T Read() {
    static_assert(std::is_trivially_copyable_v<T>);
    T value;
    std::memcpy(&value, ReadBytes(sizeof(T)).data(), sizeof(T));
    return value;
  }

 private:
  std::string_view rest_;
};
