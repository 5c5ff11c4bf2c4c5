/*
 * Runs the keys that belong to values and converts them to and from the lists in the settings.
 * Reading checks each line with ParseLine and turns the lines of a kind round; writing turns them
 * round again, so the order within a kind survives saving and loading. A pressed key ends in Run,
 * which works through commands where it can, so that their usual conditions apply.
 */
#include "commands/keys/ValueHotKeys.h"

#include <algorithm>

#include "commands/CommandTable.h"
#include "editing/text/InsertCharacter.h"
#include "foundation/containers/Strings.h"
#include "foundation/settings/LastChoices.h"
#include "foundation/settings/Settings.h"
#include "foundation/settings/ViewOptions.h"
#include "foundation/text/Encoding.h"
#include "foundation/text/Text.h"
#include "ui/EditCommandIds.h"
#include "ui/FileCommandIds.h"
#include "ui/FontCommandIds.h"
#include "ui/ValueCommandIds.h"
#include "ui/docwindow/MouseTools.h"

namespace {

using TKind = TValueHotKey::TKind;

// The number of the kind is part of the name in the settings, so reordering the enumeration would
// attach stored lists to other kinds.
std::string NameOf(int kind) {
  return kind == TValueHotKey::Symbol ? "SymbolHotKeys" : "ComplexCmdHotKeys" + std::to_string(kind);
}
bool HasFont(int kind) { return kind == TValueHotKey::FontName || kind == TValueHotKey::Symbol; }
bool HasValue(int kind) { return kind != TValueHotKey::FontName; }

// Font, value and key, as far as the kind has them, separated by tabs.
std::optional<TValueHotKey> ParseLine(TKind kind, std::u16string_view line) {
  // A symbol needs two tabs, the other kinds one. For a font, "Arial", a tab and 12548 means
  // Ctrl+1, as 12548 is 0x3104.
  if (std::count(line.begin(), line.end(), u'\t') != HasFont(kind) + HasValue(kind)) return std::nullopt;
  const auto next = [&] {
    const std::u16string_view field = line.substr(0, line.find(u'\t'));
    // The last field has no tab behind it, so the step is limited to what is left.
    line.remove_prefix(std::min(line.size(), field.size() + 1));
    return field;
  };
  TValueHotKey key{kind};
  if (HasFont(kind)) key.Font = next();
  if (HasValue(kind)) key.Value = StrToIntDefW(next(), Unset);
  key.Key = static_cast<TKeyWord>(StrToIntDefW(next(), 0));
  // Symbols run from 32 to 65535 and sizes from 2 to 3276 half-points, which is 1 to 1638 points.
  // For colours only a field that is no number is refused.
  const bool badValue = kind == TValueHotKey::Symbol     ? key.Value < 32 || key.Value > 0xFFFF
                        : kind == TValueHotKey::FontSize ? key.Value < 2 || key.Value > 3276
                                                         : key.Value == Unset;
  if (badValue || (HasFont(kind) && key.Font.empty()) || !IsUsableHotKey(key.Key)) return std::nullopt;
  return key;
}

}  // namespace

void TValueHotKey::Run(TDoc& doc) const {
  if (Kind == Symbol) {
    if (IsCommandEnabled(cmInsertSymbolCode)) InsertCharacter(doc, static_cast<char32_t>(Value), Font);
  } else if (Kind == FontName || Kind == FontSize) {
    ExecuteParamCommand(Kind == FontName ? cmSetFont : cmSetSize, {Font, Value});
  } else {
    const bool highlight = Kind == Highlight;
    (highlight ? LastChoices.HiliteCol : LastChoices.FontCol) = Value;
    // The first press runs the command of the tool. With the tool already active, a selection gets
    // the colour; without one, only the stored colour changes.
    if (GetMouseTool() != (highlight ? mtHighlighter : mtFontColor)) {
      ExecuteCommand(highlight ? cmHighlighter : cmFontColorTool);
    } else if (doc.HasSelection()) {
      ExecuteCommand(highlight ? cmHighlight : cmFontColor);
    }
  }
}

std::vector<TValueHotKey> ReadValueHotKeys(const TSettingsStorage& settings) {
  std::vector<TValueHotKey> keys;
  for (const TKind kind : {TValueHotKey::Symbol, TValueHotKey::FontName, TValueHotKey::FontSize,
                           TValueHotKey::FontColor, TValueHotKey::Highlight}) {
    TStringList lines;
    lines.SetTextW(settings.ReadText(NameOf(kind)));
    // From the last line up, because the front of the list is tried first.
    for (int i = lines.GetCount(); i-- > 0;) {
      if (const std::optional<TValueHotKey> key = ParseLine(kind, lines.GetW(i))) keys.push_back(*key);
    }
  }
  return keys;
}

void WriteValueHotKeys(TSettingsStorage& settings, const std::vector<TValueHotKey>& keys) {
  for (int kind = 0; kind < TValueHotKey::KindCount; kind++) {
    std::string lines;
    // Backwards, to match the reading: keys held as A, B are written B, A and come back as A, B.
    for (auto key = keys.rbegin(); key != keys.rend(); ++key) {
      if (key->Kind != kind) continue;
      if (!lines.empty()) lines += "\r\n";
      if (HasFont(kind)) lines += WideToUtf8(key->Font) + '\t';
      if (HasValue(kind)) lines += std::to_string(key->Value) + '\t';
      lines += std::to_string(key->Key);
    }
    if (!lines.empty()) settings.WriteString(NameOf(kind), lines);
  }
}

std::u16string WithKey(const std::u16string& text, const TValueHotKey& value) {
  // The comparison leaves out the key, so callers need to fill in only kind, font and value.
  const TKeyWord key = GetHotKeyManager().FindValueKey(value);
  return key ? text + Utf8ToWide(" (" + HotKeyToText(key) + ")") : text;
}
