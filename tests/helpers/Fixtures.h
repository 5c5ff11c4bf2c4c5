// The files that tests read: those below tests/fixtures, by their names there.
#pragma once

#include <string>
#include <string_view>

std::string FixtureFile(std::string_view name);
std::u16string Fixture(std::string_view name);
