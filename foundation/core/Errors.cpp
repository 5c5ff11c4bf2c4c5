#include "foundation/core/Errors.h"

#include <new>

std::string ErrorText(const std::exception& error) {
  if (dynamic_cast<const EAbort*>(&error)) return {};
  if (dynamic_cast<const std::bad_alloc*>(&error)) return "Mémoire insuffisante";
  return error.what();
}
