// Whether an enumeration of bits gives names to some of them. Only the compiler knows: it writes a value without a name
// as a number.
#pragma once

#include <string_view>

template <auto Value>
constexpr bool HasName() {
  return std::string_view(__PRETTY_FUNCTION__).find("Value = (") == std::string_view::npos;
}

template <auto Bits, int Bit = 0>
constexpr bool HoldsNoNamedBit() {
  if constexpr (Bit < 32) {
    using TBits = decltype(Bits);
    constexpr auto value = static_cast<TBits>(static_cast<unsigned long long>(Bits) & 1ull << Bit);
    if constexpr (static_cast<unsigned long long>(value) != 0 && HasName<value>()) return false;
    return HoldsNoNamedBit<Bits, Bit + 1>();
  }
  return true;
}
