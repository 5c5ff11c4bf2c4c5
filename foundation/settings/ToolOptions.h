// What single tools keep: envelopes, printing, web pages, the clip library, the automatic correction, the search. See
// Options.h.
#pragma once

#include <cstdint>
#include <limits>
#include <string>
#include <vector>

#include "foundation/managers/Formats.h"

struct TEnvelopeOptions {
  std::u16string LastAddrBook, LastAddr, CSVNames, RetAddr;
  std::string CSVTemplate, AddrFont;
  int32_t Width = 9184, Height = 6463;
  int32_t DA_Left = 4000, DA_Top = 5000, RA_Left = 1000,
          RA_Top = 1000;  // delivery and return address, 10000ths of the size
  bool ShowReturnAddress = false;
  uint8_t Unassigned[2] = {0, 5};
};
extern TEnvelopeOptions EnvelopeOptions;

enum TPrintFlag : uint8_t { pfCollate = 1, pfTwoSided = 2, pfCutLines = 4 };
struct TPrintOptions {
  uint8_t Flags = pfCollate | pfCutLines;
  std::string DuplexInfo;
  int32_t BookletSize = std::numeric_limits<int32_t>::max();  // pages; the greatest number for one booklet
};
extern TPrintOptions PrintOptions;

struct TSaveAsWebOptions {
  bool SepFldr = true;  // pictures in a folder of their own
  TDocColor BkClr = Unset;
  std::u16string BkImg;
};
extern TSaveAsWebOptions SaveAsWebOptions;

enum TClipLibraryFlag : uint8_t { clThumbnails = 1, clPreview = 2, clCompletion = 4 };  // the last: while typing
struct TClipLibraryOptions {
  uint8_t Flags = clThumbnails | clPreview;
  std::u16string RecentClip, AddTextClip_RecentFolder, AddGraphicClip_RecentFolder = u"Images";
};
extern TClipLibraryOptions ClipLibraryOptions;

enum TAutocorrectFlag : uint16_t {  // AutocorrectOptions.Flags
  acWhileTyping = 0x1,
  acTwoCapitals = 0x2,
  acSentenceCapital = 0x4,
  acCapsLock = 0x8,
  acSpaces = 0x10,
  acReplace = 0x20,
  acOrdinals = 0x40,
  acFractions = 0x80,
  acAddresses = 0x100,
  acLists = 0x200,
  acLearnFromChecker = 0x400,  // what the spelling dialog replaces always
  acTables = 0x800,
  acRules = 0x1000,
};

struct TAutocorrectGeneralOptions {
  uint16_t Flags = acWhileTyping | acTwoCapitals | acSentenceCapital | acCapsLock | acSpaces | acReplace | acOrdinals |
                   acFractions | acAddresses | acLists | acTables | acRules;
  std::vector<std::u16string> FileExts;  // sorted; names that end so are left alone
  TAutocorrectGeneralOptions();
};
extern TAutocorrectGeneralOptions AutocorrectOptions;

struct TFindReplaceOptions {
  uint8_t Size = 0;  // 1: the dialog is reduced to its texts and what it does with them
  uint8_t FindTextFlags = 0;
  std::vector<std::u16string> Batches;        // sorted; searches for many texts at once
  std::vector<std::u16string> Find, Replace;  // histories, the last first
};
extern TFindReplaceOptions FindReplaceOptions;
