// Several flags of one enumeration, in one value. Where a function takes TFlags<TOpenFlag>, flags of other kinds and
// mere numbers don't compile. Each such enumeration has a name for its sets, and an operator | that makes one:
//   using TOpenFlags = TFlags<TOpenFlag>;
//   constexpr TOpenFlags operator|(TOpenFlag a, TOpenFlag b) { return TOpenFlags(a) | b; }
#pragma once

template <class TEnum>
class TFlags {
 public:
  constexpr TFlags() = default;
  constexpr TFlags(TEnum flag) : bits_(flag) {}

  constexpr explicit operator bool() const { return bits_ != 0; }  // any of them
  friend constexpr TFlags operator|(TFlags a, TFlags b) { return FromBits(a.bits_ | b.bits_); }
  friend constexpr TFlags operator&(TFlags a, TFlags b) { return FromBits(a.bits_ & b.bits_); }
  constexpr TFlags& operator|=(TFlags more) { return *this = *this | more; }
  constexpr TFlags Without(TFlags others) const { return FromBits(bits_ & ~others.bits_); }

 private:
  static constexpr TFlags FromBits(unsigned bits) {
    TFlags flags;
    flags.bits_ = bits;
    return flags;
  }
  unsigned bits_ = 0;
};
