#include "formats/files/RecoveryCopies.h"

#include "foundation/files/Environment.h"
#include "foundation/files/Files.h"
#include "platform/Files.h"

std::u16string MakeRecoveryCopy(std::u16string_view document) {
  constexpr int recoveryCopy = 1;
  const std::u16string made = MakeTempFileNameOfKind(recoveryCopy);
  const std::u16string named = ChangeFileExt(made, u" ") + ExtractFileName(document) + ExtractFileExt(made);
  return RenameFile(made, named) ? named : made;  // a name may be too long
}

std::u16string DocumentOfRecoveryCopy(std::u16string_view path) {
  const std::u16string name = ChangeFileExt(ExtractFileName(path), u"");
  return name.substr(name.find(u' ') + 1);
}
