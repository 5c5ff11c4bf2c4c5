// Texts of a document, made fit for their places in a page: none of them can become markup there. All answers are
// UTF-8.
#pragma once

#include <string>
#include <string_view>

class TCharFormat;

namespace html {

std::string HtmlEscapeText(std::u16string_view text);  // a blank in front of another one becomes a no-break space
std::string EscapeAttribute(std::u16string_view text);
std::string CssFontName(std::u16string_view name, char quote);     // in quotes where it needs them
std::string CssFontFamily(const TCharFormat& format, char quote);  // with the kind of its letters, for those without it

// Fit for an attribute.
std::string PercentDecoded(std::string_view text);
std::string DataAddress(std::string_view bytes, std::string_view type);  // "data:image/png;base64,…"
std::string HtmlUrlPath(std::u16string_view path);                       // of a file, or one's own fragment
std::string ForeignFragment(std::u16string_view anchor);                 // with "#": programs may read signs in it
// Where a link leads, with "http://" or "mailto:" if that was left out. Empty for a file, and for what would run a
// script.
std::string WebAddress(std::u16string_view target);
bool IsFileTarget(std::u16string_view target);
// One that the page's own site completes: "/a", "//host/a", "?a=1", "b.php?a=1". Empty for any other.
std::string SiteAddress(std::u16string_view target);

void AddCssDecl(std::string& css, std::string_view name, std::string_view value);  // with ";" between them
const char* DecorationName(bool underlined, bool struck);
std::string DecimalNumber(double value, int decimals);  // with a full stop, and without zeros at the end

}  // namespace html
