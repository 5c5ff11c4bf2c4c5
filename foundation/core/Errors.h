// How failures travel. An operation that was given up raises EAbort, which nobody shows; anything the user should
// read raises Exception. Both reach the message loop, which shows the message once.
#pragma once

#include <exception>
#include <string>

// Unwinds the current command without a message.
class EAbort : public std::exception {
 public:
  const char* what() const noexcept override { return "aborted"; }
};

// A failure with a message for the user (French, UTF-8).
class Exception : public std::exception {
 public:
  explicit Exception(std::string message) : message_(std::move(message)) {}
  const char* what() const noexcept override { return message_.c_str(); }

 private:
  std::string message_;
};

// What to show for any exception: its message, "Mémoire insuffisante" when memory ran out, empty for EAbort.
std::string ErrorText(const std::exception& error);
