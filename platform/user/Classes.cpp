// Window classes, and the calls of window procedures.
#include <algorithm>

#include "platform/Nls.h"
#include "platform/user/Window.h"

namespace {

std::map<std::u16string, std::shared_ptr<WindowClass>> classes;  // by lower-case name

std::u16string KeyOf(std::u16string_view name) {
  std::u16string key(name);
  // Only A to Z are folded; other letters, such as "Ä" and "ä", stay different.
  for (char16_t& c : key)
    if (c >= 'A' && c <= 'Z') c += 'a' - 'A';
  return key;
}

}  // namespace

std::shared_ptr<const WindowClass> FindClass(const WCHAR* name) {
  // Runs once, at the first lookup. What it calls must not come back to FindClass, whose static is
  // still being made then; RegisterClassW therefore uses the map directly.
  static bool standardClassesThere = (RegisterStandardClasses(), true);
  (void)standardClassesThere;
  auto found = classes.find(KeyOf(name));
  return found == classes.end() ? nullptr : found->second;
}

ATOM RegisterClassW(const WNDCLASSW* info) {
  if (!info->lpszClassName || !info->lpfnWndProc) return 0;
  auto [place, added] = classes.try_emplace(KeyOf(info->lpszClassName));
  // A name that is taken, in whatever case, keeps its first class.
  if (!added) return 0;
  place->second = std::make_shared<WindowClass>(WindowClass{info->lpszClassName, info->style, info->lpfnWndProc,
                                                            info->hIcon, info->hCursor, info->hbrBackground});
  static ATOM lastAtom = 0xBFFF;
  // Atoms run from 0xC000 to 0xFFFF; the next step overflows to 0 and starts again at 0xC000, as 0
  // means failure.
  return ++lastAtom ? lastAtom : (lastAtom = 0xC000);
}

bool GetClassInfoW(const WCHAR* name, WNDCLASSW* info) {
  auto found = FindClass(name);
  // The name handed out points into the registered class, in the spelling it was registered with.
  if (!found) return false;
  *info = {found->Style, found->Procedure, found->Icon, found->Cursor, found->Background, found->Name.c_str()};
  return true;
}

void RegisterClassFor(const WCHAR* name, WNDPROC procedure, UINT style, int cursor) {
  WNDCLASSW info;
  info.style = style;
  info.lpfnWndProc = procedure;
  info.hCursor = LoadCursor(cursor);
  info.lpszClassName = name;
  RegisterClassW(&info);
}
