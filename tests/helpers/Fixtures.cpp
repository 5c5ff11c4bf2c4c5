#include "tests/helpers/Fixtures.h"

// FIXTURES, their folder, is defined for this file alone: the others compile alike in every clone.
std::string FixtureFile(std::string_view name) { return std::string(FIXTURES "/").append(name); }

std::u16string Fixture(std::string_view name) {
  const std::string file = FixtureFile(name);
  return {file.begin(), file.end()};
}
