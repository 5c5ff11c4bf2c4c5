/*
 * Picks the language that typed text gets, and finds the one at the caret or the most frequent
 * one. AdaptTypedLanguage turns to DefaultLanguage, StoredLanguage and the keyboard in that order,
 * and only the first that is available has a say. chosenLanguages is shared by all documents and
 * holds their choices by serial number until SetDefaultLanguage drops those of its document.
 */
#include "editing/text/Languages.h"

#include <map>
#include <set>

#include "document/model/StateFlags.h"
#include "editing/ActionKinds.h"
#include "editing/Actions.h"
#include "editing/DocEditing.h"
#include "editing/undo/ValueStep.h"
#include "foundation/text/Encoding.h"
#include "platform/Keys.h"
#include "platform/Nls.h"

namespace {

enum TScript { srLatin, srGreek, srCyrillic, srOther };

TScript GetScript(int32_t language) {
  // The script is told by the code page alone, so languages whose code page is not listed, such as
  // Hebrew and Thai, count as one script.
  switch (LocaleAnsiCodePage(static_cast<LCID>(language))) {
    case 1250:
    case 1252:
    case 1254:
    case 1257:
    case 1258:
      return srLatin;
    case 1251:
      return srCyrillic;
    case 1253:
      return srGreek;
    default:
      return srOther;
  }
}

TScript GetScriptOfLetter(char16_t letter) {
  if (letter < 0x370 || (letter >= 0x1E00 && letter < 0x1F00)) return srLatin;
  if (letter < 0x400 || (letter >= 0x1F00 && letter < 0x2000)) return srGreek;
  return letter < 0x530 ? srCyrillic : srOther;
}

bool IsWestern(int32_t language) { return LocaleAnsiCodePage(static_cast<LCID>(language)) == 1252; }

std::set<std::pair<int32_t, int32_t>> chosenLanguages;  // a document's serial number, and the language

bool ContinuesWord(TDocEditing& doc) {
  const TDocPos start = doc.GetSelStartPos();
  return start.Offset > 0 && IsCharAlphaW(doc.Pars[start.Par]->GetChar(start.Offset - 1));
}

// Western languages share their keyboards, so these say little. One for another script says it all. Of the others, one
// speaks against the language of the text if the user has a keyboard for that too, and so could have taken it.
bool KeyboardDecides(int32_t keyboard, int32_t language, bool settled) {
  static std::set<int32_t> used;
  // Noted before any return, so that a keyboard counts as the user's even when it decides nothing
  // this time.
  used.insert(keyboard);
  if (language == NoProofing) return false;
  if (GetScript(keyboard) != GetScript(language)) return true;
  // While nothing is settled, a Polish keyboard decides against German text at once, but a German
  // one against Polish text only if a Polish one was used before. Between German and French the
  // keyboard decides nothing.
  return !settled && (!IsWestern(keyboard) || (!IsWestern(language) && used.contains(language)));
}

}  // namespace

// Digits lie below 0x370 and so count as Latin: "5" with Russian gives false.
bool IsWrittenWith(char16_t letter, int32_t language) {
  return language == NoProofing || GetScriptOfLetter(letter) == GetScript(language);
}

void NoteChosenLanguage(const TDocEditing& doc, int32_t language) { chosenLanguages.emplace(doc.Serial, language); }

void SetDefaultLanguage(TDocEditing& doc, int32_t language) {
  // A choice counts as settled in AdaptTypedLanguage and would keep its text from the new default.
  std::erase_if(chosenLanguages, [&](const auto& chosen) { return chosen.first == doc.Serial; });
  CommitValue(doc, doc.DefaultLanguage, language, [] {});
}

void TDocActions::SetDefaultLanguage(int32_t language) {
  Run(daSetDefaultLanguage, [&] { ::SetDefaultLanguage(doc_, language); });
}

void TDocEditing::AdaptTypedLanguage(TCharFormat& format) {
  if (StateFlags[sfKeepLanguage]) return;
  int32_t& language = format[cpLanguage];
  const bool chosen = chosenLanguages.contains({Serial, language});
  const bool open = language == Unset || (StateFlags[sfFreshDocument] && !chosen);
  // A word that has been begun keeps its language against the default and against keyboards of the
  // same script, unless that language is open.
  const bool settled = chosen || (!open && ContinuesWord(*this));
  if (DefaultLanguage != 0) {
    if (!settled) language = DefaultLanguage;
  } else if (StateFlags[sfUseStoredLanguage] && StoredLanguage != 0) {
    language = StoredLanguage;
  } else if (HasWindow()) {
    const auto keyboard = static_cast<int32_t>(GetKeyboardLayout() & 0xFFFF);
    if (open || KeyboardDecides(keyboard, language, settled)) language = keyboard;
  }
}

int32_t GetCaretLanguage(TDocEditing& doc) {
  if (const int32_t language = doc.GetCaretCharFormat()[cpLanguage]; language != Unset) return language;
  const TDocPos start = doc.HasSelection() ? doc.Selection[0].Start : doc.Caret;
  return doc.GetLanguageAt(start.Par, start.Offset + 1);
}

// When two languages are as frequent, the one that had its count first wins.
int32_t GetDominantLanguage(TDocEditing& doc) {
  std::map<int32_t, int> counts;
  int32_t dominant = 0;
  for (int par = 0, most = 0; par <= doc.GetStoryEnd(stEndnotes); par++) {
    const int32_t language = doc.Pars[par]->GetPlainFormat(0)[cpLanguage];
    // Counts grow by one, so a language leads only when it passes the highest count so far:
    // French, German, German, French gives German. Paragraphs with NoProofing are left out; if
    // there are no others, the result is 0.
    if (language == NoProofing || ++counts[language] <= most) continue;
    most++;
    dominant = language;
  }
  return dominant;
}
