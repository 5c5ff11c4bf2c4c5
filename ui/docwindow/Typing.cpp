// What is typed goes into the text: characters from the keyboard, from an input method, and by their code.
#include "document/model/StateFlags.h"
#include "editing/ActionKinds.h"
#include "editing/Actions.h"
#include "editing/EditingTime.h"
#include "editing/text/Languages.h"
#include "editing/text/MultipleTyping.h"
#include "foundation/core/Host.h"
#include "foundation/managers/Fonts.h"
#include "foundation/text/Encoding.h"
#include "foundation/text/Tables.h"
#include "foundation/text/Text.h"
#include "platform/InstalledFonts.h"
#include "platform/Keys.h"
#include "platform/Nls.h"
#include "ui/docwindow/DocForm.h"
#include "ui/docwindow/DocFormHost.h"
#include "ui/docwindow/TypingSounds.h"
#include "ui/framework/dialogs/MessageBoxes.h"

void TDocForm::CharacterArrived(TWndMessage& message) {
  keys_.DeadKey = false;
  const auto character = static_cast<char16_t>(message.Key());
  constexpr char16_t DeleteCode = 127;  // of Ctrl+Backspace
  if (!IsReady() || DocFormHost().IsBlocked() || character < 32 || character == DeleteCode) return;
  message.Result = 1;
  if (Doc.PrintPreview) return;
  const std::u16string text = keys_.Complete(character);
  if (text.empty()) return;
  PlayTypingSounds(Doc, character, Overtyping);
  TypeText(text);
}

// Other signs belong to the text before them, these to what will follow.
static bool IsOpeningQuote(TDoc& doc, char16_t sign) {
  const TDocPos place = doc.HasSelection() ? doc.Selection[0].Start : doc.Caret;
  const char16_t before = place.Offset > 0 ? doc.Pars[place.Par]->GetChar(place.Offset - 1) : u' ';
  return QuoteChars.Contains(sign) && (CodeOrBlankChars.Contains(before) || CharPosW(u"([{", before));
}

void TDocForm::TypeText(std::u16string_view text) {
  if (!IsReady() || text.empty()) return;
  CaretKeys.ForgetColumn();
  const char16_t last = text.back();
  {
    const TFlagScope typing(Doc, {sfTypingScroll}, {sfKeepLanguage, sfInWord});
    Doc.StateFlags.set(sfInWord, !IsWordSeparator(last));
    // A letter that the keyboard doesn't have came another way, and so the keyboard says nothing of it. Nor does a
    // quote from a Latin one in Greek or Russian text: whoever writes such a language has its keyboard, too.
    const auto keyboard = static_cast<int32_t>(GetKeyboardLayout() & 0xFFFF);
    const bool foreign = IsWrittenWith(u'a', keyboard) && !IsWrittenWith(u'a', GetCaretLanguage(Doc));
    const bool says = IsCharAlphaW(last) ? IsWrittenWith(last, keyboard) : !foreign && IsOpeningQuote(Doc, last);
    Doc.StateFlags.set(sfKeepLanguage, !says);
    if (!TypeAtAllPlaces(Doc, text)) Doc.Do.TypeText(text, ifOvertype);
  }
  if (!Doc.StateFlags[sfActionChanged]) return;
  if (!Doc.UndoSteps.empty()) Doc.UndoSteps.back()->Flags |= last == u' ' ? ofWordBreak : ofWordChar;
  TickEditingTime(Doc);
  Doc.TypedChars++;
  DocFormHost().CharacterTyped(*this, last);
}

// ---- By code

namespace {

constexpr int MaxCodeDigits = 6;

bool IsHexDigit(char16_t c) { return (c >= u'0' && c <= u'9') || ((c | 0x20) >= u'a' && (c | 0x20) <= u'f'); }

// The pictures that the oldest character set shows for its first codes.
constexpr char16_t OldPictures[] =
    u"\u263A\u263B\u2665\u2666\u2663\u2660\u2022\u25D8\u25CB\u25D9\u2642\u2640\u266A\u266B\u263C\u25BA"
    u"\u25C4\u2195\u203C\u00B6\u00A7\u25AC\u21A8\u2191\u2193\u2192\u2190\u221F\u2194\u25B2\u25BC";

bool IsTypable(char32_t code) { return code >= 32 && code <= 0x10FFFF && (code < 0xD800 || code >= 0xE000); }

bool CheckFontsHold(char32_t code, std::string_view digits) {
  constexpr char32_t SoftHyphen = 0xAD, NoBreakHyphen = 0x2011;  // drawn with another character
  if (code == SoftHyphen || code == NoBreakHyphen || IsCharacterInstalled(code)) return true;
  ShowInfo("Désolé, mais aucune police installée sur votre système ne comprend de caractère de code " +
           std::string(digits) + ".");
  return false;
}

std::u16string FromCode(char32_t code) {
  if (code < 0x10000) return {static_cast<char16_t>(code)};
  return {static_cast<char16_t>(0xD800 + ((code - 0x10000) >> 10)), static_cast<char16_t>(0xDC00 + (code & 0x3FF))};
}

}  // namespace

void TDocForm::ConvertCharCode(std::string_view digits) {
  if (!IsReady() || Doc.PrintPreview || digits.empty()) return;
  if (digits == "X") return ExchangeCharAndCode();
  const bool hexadecimal = digits[0] == 'X';
  if (hexadecimal) digits.remove_prefix(1);
  const size_t zeros = std::min<size_t>(2, std::min(digits.find_first_not_of('0'), digits.size()));
  if (digits.size() > zeros + MaxCodeDigits + 1) return;
  char32_t code = 0;
  for (const char digit : digits) {
    if (!IsHexDigit(static_cast<char16_t>(digit)) || (!hexadecimal && digit > '9')) return;
    const int value = digit <= '9' ? digit - '0' : (digit | 0x20) - 'a' + 10;
    code = code * (hexadecimal ? 16 : 10) + static_cast<char32_t>(value);
  }
  // Without a zero in front the code is one of the old set, with one of the system's, with two of Unicode.
  constexpr unsigned OldSet = 850, System = 1252;
  std::u16string text;
  if (hexadecimal || zeros == 2 || code > 255) {
    if (!IsTypable(code) || !CheckFontsHold(code, digits.substr(zeros))) return;
    text = FromCode(code);
  } else if (code >= 32) {
    text = CodePageToWide(std::string(1, static_cast<char>(code)), zeros == 0 ? OldSet : System);
  } else if (zeros == 0 && code > 0) {
    text = OldPictures[code - 1];
  }
  if (!text.empty()) TypeText(text);
}

// The character before the caret becomes its code, digits become their character. A selection says which ones.
void TDocForm::ExchangeCharAndCode() {
  const TDocPos caret = Doc.Caret;
  TFragment range = MakeParFragment(caret.Par, caret.Offset, caret.Offset);
  const TPar& par = *Doc.Pars[caret.Par];
  if (Doc.HasSelection()) {
    if (!Doc.HasSingleSelection() || Doc.Selection[0].Start.Par != Doc.Selection[0].End.Par) return;
    range = Doc.Selection[0];
  } else {
    constexpr int usual = 4;
    int count = 0;
    while (count < caret.Offset && IsHexDigit(par.GetChar(caret.Offset - count - 1))) count++;
    const int32_t first = caret.Offset - count;  // "1f600", a face
    const bool isPicture = count == usual + 1 && par.GetChar(first) == u'1' && (par.GetChar(first + 1) | 0x20) == u'f';
    range.Start.Offset -= isPicture ? count : std::min(count, usual);
  }
  std::u16string text = Doc.GetText(range);
  const bool isCode =
      text.size() >= 2 && text.size() <= MaxCodeDigits && std::all_of(text.begin(), text.end(), IsHexDigit);
  if (isCode) {
    const char32_t code = static_cast<char32_t>(std::stoul(WideToUtf8(text), nullptr, 16));
    if (IsTypable(code) && CheckFontsHold(code, WideToUtf8(text))) Doc.Do.ReplaceText(range, FromCode(code));
    return;
  }
  if (!Doc.HasSelection()) {
    if (caret.Offset == 0) return;
    const bool pair = caret.Offset > 1 && (par.GetChar(caret.Offset - 1) & 0xFC00) == 0xDC00;
    range.Start.Offset = caret.Offset - (pair ? 2 : 1);
    text = Doc.GetText(range);
  }
  char32_t code = text.size() == 1 ? text[0] : 0;
  if (text.size() == 2 && (text[0] & 0xFC00) == 0xD800) {
    code = 0x10000 + ((text[0] & 0x3FFu) << 10) + (text[1] & 0x3FFu);
  }
  if (code < 32) return;
  char buffer[12];
  std::snprintf(buffer, sizeof buffer, "%.4x", static_cast<unsigned>(code));
  const std::u16string digits = Utf8ToWide(buffer);
  const TInsertFlag flags = Doc.HasSelection() ? ifSelect : ifNone;
  const TRegFont* font = TRegFont::FromHandle(Doc.GetCommonCharFormat(TCompoundFragment(range))[cpFont]);
  Doc.Do.Run(daReplaceText, [&] {
    Doc.ReplaceText(range, digits, flags);
    if (!font || !font->Symbol || Doc.Styles.Count() == 0) return;
    TCharFormat normal;  // a font of symbols has no digits
    Doc.Styles[0]->ResolveFormat(&normal, nullptr);
    const int32_t start = range.Start.Offset;
    Doc.FormatParText(range.Start.Par, start, start + static_cast<int32_t>(digits.size()), {{cpFont, normal[cpFont]}});
  });
}
