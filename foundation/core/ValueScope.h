// Gives a variable another value until the scope is left, however it is left.
#pragma once

#include <utility>

template <typename T>
class TValueScope {
 public:
  TValueScope(T& variable, T value) : variable_(variable), before_(std::exchange(variable, std::move(value))) {}
  ~TValueScope() { variable_ = std::move(before_); }
  TValueScope(const TValueScope&) = delete;
  TValueScope& operator=(const TValueScope&) = delete;

 private:
  T& variable_;
  T before_;
};
