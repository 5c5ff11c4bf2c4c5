// Which language new text is in, and which one a document is in.
#include <map>

#include "document/model/StateFlags.h"
#include "editing/Actions.h"
#include "editing/DocEditing.h"
#include "editing/undo/ValueStep.h"
#include "foundation/text/Encoding.h"
#include "platform/Keys.h"

void TDocEditing::SetDefaultLanguage(int32_t language) {
  CommitValue(*this, DefaultLanguage, language, [] {});
}

void TDocActions::SetDefaultLanguage(int32_t language) {
  Run(daSetDefaultLanguage, [&] { doc_.SetDefaultLanguage(language); });
}

// Western languages share their keyboards, so these say little; one for another script says it all.
void TDocEditing::AdaptTypedLanguage(TCharFormat& format) {
  if (StateFlags[sfKeepLanguage]) return;
  int32_t& language = format[cpLanguage];
  if (DefaultLanguage != 0) {
    language = DefaultLanguage;
  } else if (StateFlags[sfUseStoredLanguage] && StoredLanguage != 0) {
    language = StoredLanguage;
  } else if (HasWindow()) {
    constexpr unsigned Western = 1252;
    const auto keyboard = static_cast<LCID>(GetKeyboardLayout() & 0xFFFF);
    const bool follows = language == Unset || StateFlags[sfFreshDocument] || LocaleAnsiCodePage(keyboard) != Western ||
                         LocaleAnsiCodePage(static_cast<LCID>(language)) != Western;
    if (follows) language = static_cast<int32_t>(keyboard);
  }
}

int32_t TDocEditing::GetCaretLanguage() {
  if (CaretCharFormat[cpLanguage] != Unset) return CaretCharFormat[cpLanguage];
  const TDocPos start = HasSelection() ? Selection[0].Start : Caret;
  return GetLanguageAt(start.Par, start.Offset + 1);
}

// When two languages are as frequent, the one that had its count first wins.
int32_t TDocEditing::GetDominantLanguage() {
  std::map<int32_t, int> counts;
  int32_t dominant = 0;
  for (int par = 0, most = 0; par <= GetStoryEnd(stEndnotes); par++) {
    const int32_t language = Pars[par]->GetPlainFormat(0)[cpLanguage];
    if (++counts[language] <= most) continue;
    most++;
    dominant = language;
  }
  return dominant;
}
