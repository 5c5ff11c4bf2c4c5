// The name and the format that the user gives a file.
#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "commands/CommandHost.h"
#include "document/model/Fragments.h"
#include "foundation/core/DocFormats.h"

struct TSaveTarget {
  std::u16string Name;
  TDocFormat Format;
  bool Move = false;  // the old file goes
};

TDocFormat DefaultFormat();
TDocFormat RicherFormat();  // what to propose in the place of a format that the user has just refused
TSaveTarget InFormat(const std::u16string& name, TDocFormat format);
std::u16string InDocumentFolder(std::u16string_view name);

bool MayBeInsert(std::u16string_view name);  // the user knows why not
// Asks until the name is one that may be taken, and the user accepts what the format loses. range: what is saved, if
// not the whole document.
TSaveTarget AskTarget(TDoc& doc, TSaveKind kind, std::string_view title, TSaveTarget target,
                      const std::optional<TCompoundFragment>& range = {});
