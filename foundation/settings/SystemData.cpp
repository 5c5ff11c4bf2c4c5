#include "foundation/settings/SystemData.h"

#include "foundation/core/Errors.h"
#include "foundation/core/System.h"
#include "foundation/files/Environment.h"
#include "foundation/text/Text.h"

TSysData SysData;

namespace {

// Each record: the tag, of which only the lowest byte counts, the length, and the data.
constexpr int HeaderSize = 8;

// Where the first record of a tag begins, -1 when there is none. An unknown tag finds the end of the last whole record.
constexpr int AnyEnd = -1;
int FindRecord(const TMemory& data, int tag) {
  int64_t position = 0;
  while (position + HeaderSize <= data.Length()) {
    const int64_t end = position + HeaderSize + data.Read<uint32_t>(static_cast<int>(position) + 4);
    if (end > data.Length()) break;
    if (data[static_cast<int>(position)] == tag) return static_cast<int>(position);
    position = end;
  }
  return tag == AnyEnd ? static_cast<int>(position) : -1;
}

}  // namespace

void TSysData::Validate() { SetLength(FindRecord(*this, AnyEnd)); }

std::string TSysData::ReadRecord(TSysDataTag tag) const {
  const int position = FindRecord(*this, tag);
  if (position < 0) return {};
  return std::string(AsString().substr(static_cast<size_t>(position) + HeaderSize, Read<uint32_t>(position + 4)));
}

void TSysData::WriteRecord(TSysDataTag tag, std::string_view bytes) {
  if (const int position = FindRecord(*this, tag); position >= 0) {
    const auto length = static_cast<int>(Read<uint32_t>(position + 4));
    if (length == static_cast<int>(bytes.size())) {
      std::copy(bytes.begin(), bytes.end(), Data() + position + HeaderSize);
      return;
    }
    DeleteBytes(position, HeaderSize + length);
  }
  AppendDWord(tag);
  AppendDWord(static_cast<uint32_t>(bytes.size()));
  AppendString(bytes);
}

double TSysData::GetSaveTime() const {
  const std::string bytes = ReadRecord(sdSaveTime);
  double time = 0;
  if (bytes.size() == sizeof time) std::memcpy(&time, bytes.data(), sizeof time);
  return time;
}

int TSysData::GetInterfaceScale() const {
  const int scale = StrToIntDef(ReadRecord(sdInterfaceScale), 100);
  return scale >= 100 && scale <= 150 ? scale : 100;
}

void TSysData::Save() {
  const double now = Now();
  WriteRecord(sdSaveTime, {reinterpret_cast<const char*>(&now), sizeof now});
  try {
    SaveToFile(Path);
  } catch (const EAbort&) {
    // What it holds is a convenience, and the old file is whole.
  }
}

void LoadSysData() {
  SysData.Path = GetAppFolder(AppDataFolder) + u"vlt.dat";
  SysData.LoadFromFile(SysData.Path);
  SysData.Validate();
}
