// A few values that must hold even when settings are neither loaded nor saved, in "vlt.dat": the user's folder and the
// interface's scale. Records of any other tag are kept as they are.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

#include "foundation/containers/Memory.h"

enum TSysDataTag : uint8_t {
  sdSaveTime = 1,             // days since 30 December 1899, a double
  sdUserFolder = 6,           // in force, UTF-8; empty for the standard place
  sdRequestedUserFolder = 7,  // from the next start on
  sdInterfaceScale = 8        // percent, in digits
};

class TSysData : public TMemory {
 public:
  std::u16string Path;

  void Validate();                                // cuts what follows the last whole record
  std::string ReadRecord(TSysDataTag tag) const;  // empty when there is none
  void WriteRecord(TSysDataTag tag, std::string_view bytes);
  double GetSaveTime() const;
  int GetInterfaceScale() const;  // 100 to 150
  void Save();                    // also notes the time; a failure leaves the old file
};

extern TSysData SysData;
void LoadSysData();
