/*
 * Loads an add-on module into memory and cuts it into named elements without copying their data.
 * Open checks that the file can be read, then its size and signature, and hands the rest to Read.
 * The elements are views into the loaded bytes, so they hold only while the plugin keeps those
 * bytes unchanged.
 */
#include "foundation/sounds/DataPlugin.h"

#include "foundation/core/Host.h"
#include "foundation/files/Environment.h"
#include "foundation/files/Files.h"
#include "foundation/streams/Streams.h"
#include "foundation/text/Encoding.h"
#include "platform/Files.h"

namespace {

constexpr int64_t MaxModuleBytes = 256 << 20;

// The caller must make sure of four bytes. Copying them avoids a read from an unaligned address.
uint32_t NumberAtStart(std::string_view bytes) {
  uint32_t number;
  std::memcpy(&number, bytes.data(), sizeof number);
  return number;
}

}  // namespace

std::optional<TDPElementList> TDPElementList::Read(std::string_view bytes) {
  TDPElementList list;
  while (!bytes.empty()) {
    if (bytes.size() < 6) return {};
    const size_t length = NumberAtStart(bytes), nameLength = static_cast<uint8_t>(bytes[5]);
    // The length counts the kind, the name's length, the name and the data. The second test keeps
    // the subtraction below from wrapping: length 9 with a name of 3 leaves 4 bytes of data, and
    // the next element starts 13 bytes on.
    if (length > bytes.size() - 4 || length < 2 + nameLength) return {};
    list.push_back({bytes.substr(6, nameLength), bytes.substr(6 + nameLength, length - 2 - nameLength)});
    bytes.remove_prefix(4 + length);
  }
  return list;
}

const TDPElement* TDPElementList::Find(std::string_view name) const {
  const auto found = std::ranges::find(*this, name, &TDPElement::Name);
  return found == end() ? nullptr : &*found;
}

bool TDataPlugin::Open(std::u16string_view path, uint32_t signature) {
  const std::string name = "\"" + WideToUtf8(path) + "\"";
  if (!TFileStream(path, OpenForRead | ShareDenyNone).IsOpen()) {
    Host().ShowMessageBox("Impossible d'ouvrir le fichier " + name + ".", bkError, bbOk);
    return false;
  }
  // A file that is too large counts as empty, and so ends in the message about an invalid module.
  bytes_ = GetFileInfo(path).Size <= MaxModuleBytes ? LoadFileBytes(path) : "";
  std::optional<TDPElementList> list;
  if (bytes_.size() >= 4 && NumberAtStart(bytes_) == signature) {
    list = TDPElementList::Read(std::string_view(bytes_).substr(4));
  }
  if (!list) Host().ShowMessageBox("Le fichier " + name + " n'est pas un module additionnel valide.", bkError, bbOk);
  Elements = list.value_or(TDPElementList());
  return list.has_value();
}

std::u16string ResolveDataPluginPath(std::u16string_view path) {
  const std::u16string own = GetAppFolder(UserFolder) + ExtractFileName(path);
  return !GetFileInfo(path).Exists && GetFileInfo(own).Exists ? own : std::u16string(path);
}
