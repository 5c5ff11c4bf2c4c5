// The date and time formats offered for each language: the system's own (Tables.h) where the user has not changed them.
#pragma once

#include <cstdint>
#include <string>
#include <vector>

class TSettingsStorage;

struct TLangDateTimeFormatInfo {
  // Indices that the language does not have become its defaults. -1 stands for the default.
  TLangDateTimeFormatInfo(int32_t lang, std::vector<std::u16string> overrides = {}, int dateFmt = -1, int timeFmt = -1,
                          int lastFormat = -1);

  int32_t Lang;
  int DefDateFmt, DefTimeFmt;
  int LastFormat;                         // last chosen in the dialog, not stored
  std::vector<std::u16string> Overrides;  // by format; empty for the built-in one

  struct TFormat {
    std::u16string Text;
    int Index;
  };
  enum TWhich { Dates = 1, Times = 2, DatesAndTimes = 3 };
  std::vector<TFormat> GetFormatList(TWhich which, bool dropDuplicates) const;
  std::u16string GetFormat(int index) const;
  bool IsCustomized() const;
};

struct TDateTimeFormatInfo {
  std::vector<TLangDateTimeFormatInfo> Languages;
  uint8_t CaseMode = 0;     // letter case of inserted dates
  bool AutoUpdate = false;  // dates are inserted as fields

  TLangDateTimeFormatInfo& GetLangInfo(int32_t lang);  // made when missing
  void Load(TSettingsStorage& storage);
  void Save(TSettingsStorage& file) const;
};
extern TDateTimeFormatInfo DateTimeFormats;  // copy it to be able to go back
