// Names of hosts on the Internet.
#pragma once

#include <string>
#include <string_view>

// "例.jp" gives "xn--fsq.jp", as it goes over the net. Empty for what no host can be called.
std::string AsciiHostName(std::string_view name);
