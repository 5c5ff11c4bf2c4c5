/*
 * Joins page paths to the site's address, adding a slash where the path doesn't start with one.
 */
#include "shell/updates/Site.h"

TSite Site{u"" SITE, SITE_KEY};

std::u16string TSite::Page(std::u16string_view path) const {
  return Address + (path.starts_with(u'/') ? u"" : u"/") + std::u16string(path);
}
