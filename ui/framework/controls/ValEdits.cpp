/*
 * Edit fields for one integer, shown as digits, with decimals and a tail, or as letters, Roman
 * numerals or signs. In the plain style value_ is scaled by 10 to the power of sepDigits_;
 * FormatValue makes the text from it and Parse reads it back. Text written by the program is set
 * with LiveCommit off, while typing reaches Change, which commits it and fires OnValChange.
 * TUpDownEdit adds a native pair of arrows as a sibling control and turns their clicks and the
 * keys into calls of Step.
 */
#include "ui/framework/controls/ValEdits.h"

#include "foundation/core/Published.h"
#include "foundation/core/System.h"
#include "foundation/core/ValueScope.h"
#include "foundation/text/Encoding.h"
#include "foundation/text/NumberText.h"
#include "foundation/text/Text.h"
#include "foundation/text/Units.h"
#include "platform/Controls.h"
#include "platform/Look.h"
#include "ui/framework/App.h"
#include "ui/framework/dialogs/MessageBoxes.h"

const TClassInfo& TValEdit::Published() {
  static const TClassInfo info = Describe<This>(
      "TValEdit", TEdit::Published(),
      {Property("Max", &This::Max), Property("Min", &This::Min), Property("SepDigits", &This::SetSepDigits),
       Property("TailString", &This::SetTailString), Property("OnValChange", &This::OnValChange)});
  return info;
}
const TClassInfo& TUpDown::Published() {
  static const TClassInfo info = Describe<This>("TUpDown", TWinControl::Published(), {});
  return info;
}
const TClassInfo& TUpDownEdit::Published() {
  static const TClassInfo info =
      Describe<This>("TUpDownEdit", TValEdit::Published(), {Property("Increment", &This::Increment)});
  return info;
}

bool IsAutoText(std::string_view text) { return CompareTextW(Utf8ToWide(text), u"Auto") == 0; }

namespace {

// Notes are also marked by signs: one of these, then two of them, three...
constexpr char16_t symbols[] = u"*\u2020\u2021\u00A7";

// The four signs take turns, and each full round adds one more: 6 gives (6 - 1) / 4 + 1 = 2 of the
// second sign. Above 1000, which already takes 250 signs, digits are used; below 1 there is
// nothing.
std::u16string SymbolText(int number) {
  constexpr int most = 1000;
  if (number < 1) return {};
  if (number > most) return Utf8ToWide(std::to_string(number));
  return std::u16string(static_cast<size_t>((number - 1) / 4 + 1), symbols[(number - 1) % 4]);
}

bool RepeatsOne(std::u16string_view text) {
  return !text.empty() && text.find_first_not_of(text[0]) == std::u16string_view::npos;
}

// The number without its separator, with exactly `digits` decimals; empty when there is no digit.
std::string NormalizeNumberText(std::string text, size_t digits) {
  if (text.find_first_of("0123456789") == std::string::npos) return {};
  if (!digits) return text;
  const char own = static_cast<char>(DecimalSeparator);
  // A comma or a point is taken too when the own separator is absent. With two digits, 12 becomes
  // 1200, 1,5 becomes 150 and 1,239 becomes 123: further decimals are cut, not rounded.
  size_t separator = text.find(own);
  if (separator == std::string::npos) separator = text.find(',');
  if (separator == std::string::npos) separator = text.find('.');
  if (separator == std::string::npos) return text + std::string(digits, '0');
  std::string decimals = text.substr(separator + 1);
  if (decimals.find_first_not_of("0123456789") != std::string::npos) return "?";
  while (decimals.size() < digits) decimals += '0';
  return text.substr(0, separator) + decimals.substr(0, digits);
}

}  // namespace

TValEdit::TValEdit(TComponent* owner) : TEdit(owner) {
  SetWidth(LookPixels(70));
  ShowValue();
}

void TValEdit::SetSepDigits(int digits) {
  // The bound of 9 keeps ten to that power, 1000000000, inside 32 bits for the page keys of
  // TUpDownEdit. The stored value is untouched; only its text changes.
  sepDigits_ = static_cast<uint8_t>(std::clamp(digits, 0, 9));
  ShowValue();
}

void TValEdit::SetTailString(std::string_view text) {
  tail_ = text;
  ShowValue();
}

std::string TValEdit::FormatValue(int32_t value) const {
  switch (value > 0 || NumberStyle == vsTwoDigits ? NumberStyle : int{vsPlain}) {  // there is no Roman zero
    case vsUpperRoman:
      return IntToRoman(value);
    case vsLowerRoman:
      return LowerCaseAsciiA(IntToRoman(value));
    case vsUpperLetters:
      return NumberToLetters(value);
    case vsLowerLetters:
      return LowerCaseAsciiA(NumberToLetters(value));
    case vsSymbols:
      return WideToUtf8(SymbolText(value));
    case vsTwoDigits:
      return (value >= 0 && value < 10 ? "0" : "") + std::to_string(value);
  }
  if (NumberStyle) return std::to_string(value);
  std::string digits = std::to_string(std::abs(int64_t{value}));
  if (sepDigits_ > 0) {
    // Zeros in front guarantee a digit before the separator: with two places, -5 becomes 005 and
    // then -0.05. Trailing zeros go, so 1250 shows 12.5 and 1200 just 12.
    const size_t places = sepDigits_;
    while (digits.size() <= places) digits.insert(digits.begin(), '0');
    std::string decimals = digits.substr(digits.size() - places);
    digits.erase(digits.size() - places);
    decimals.erase(decimals.find_last_not_of('0') + 1);
    if (!decimals.empty()) digits += static_cast<char>(DecimalSeparator) + decimals;
  }
  return (value < 0 ? "-" : "") + digits + tail_;
}

// The value can be written even when the result is false, so callers may use it only after true.
bool TValEdit::Parse(int32_t& value) {
  std::string text = GetCaption();
  TrimSpacesA(text);
  const bool digits = !text.empty() && text[0] >= '0' && text[0] <= '9';  // they do for any style
  if (digits) {
  } else if (NumberStyle == vsSymbols) {
    const std::u16string wide = Utf8ToWide(text);
    if (!RepeatsOne(wide)) return false;
    const size_t place = std::u16string_view(symbols).find(wide[0]);
    // Undoes SymbolText: three of the second sign give 1 + 1 + 2 * 4 = 10.
    value = static_cast<int32_t>(place + 1 + (wide.size() - 1) * 4);
    return place != std::u16string_view::npos;
  }
  if (NumberStyle == vsUpperRoman || NumberStyle == vsLowerRoman)
    return (value = RomanToInt(UpperCaseAsciiA(text), 0)) > 0;
  if (NumberStyle == vsUpperLetters || NumberStyle == vsLowerLetters) {
    const std::u16string wide = Utf8ToWide(UpperCaseAsciiA(text));
    if (!RepeatsOne(wide) || wide[0] < u'A' || wide[0] > u'Z') return false;
    // Each further letter adds 26: BB is 1 + 1 + 26 = 28.
    value = static_cast<int32_t>(wide[0] - u'A' + 1 + (wide.size() - 1) * 26);
    return true;
  }
  std::string tail = tail_;
  TrimSpacesA(tail);
  // The tail is matched without its outer spaces, so 12 cm and 12cm are both read when the tail is
  // cm with a space before it. OnParse sees the text without the tail and may settle the value
  // before the digits are looked at.
  if (const size_t found = tail.empty() ? std::string::npos : text.find(tail); found != std::string::npos)
    text.erase(found, tail.size());
  TrimSpacesA(text);
  if (OnParse && OnParse(text, value)) return true;
  text = NormalizeNumberText(text, NumberStyle ? 0 : sepDigits_);
  // Eleven characters hold a sign and ten digits, which fits the 64-bit sum; the comparison at the
  // end then rejects what does not fit into 32 bits, such as 3000000000.
  if (text.empty() || text.size() > 11) return false;
  int64_t number = 0;
  size_t at = text[0] == '-' || text[0] == '+';
  if (at == text.size()) return false;
  for (; at < text.size(); ++at) {
    if (text[at] < '0' || text[at] > '9') return false;
    number = number * 10 + text[at] - '0';
  }
  if (text[0] == '-') number = -number;
  value = static_cast<int32_t>(number);
  return value == number;
}

bool TValEdit::IsValid() {
  int32_t value = 0;
  return Parse(value) && (!RangeCheck || (value >= Min && value <= Max));
}

bool TValEdit::Validate() {
  if (IsValid()) return true;
  FocusWithPage();
  SelectAll();
  int32_t value = 0;
  if (Parse(value)) {
    ShowWarning("Le nombre doit être compris entre " + FormatValue(Min) + " et " + FormatValue(Max) + ".");
  } else {
    ShowWarning("Le nombre spécifié n'est pas valide.");
  }
  return false;
}

bool TValEdit::ValidateOrUndefined() { return (undefined_ && GetTextW().empty()) || Validate(); }

void TValEdit::ShowValue() {
  // Change stops early while LiveCommit is off, so the text written here is not committed as if it
  // had been typed.
  const TValueScope quiet(LiveCommit, false);
  SetCaption(undefined_ ? std::string() : FormatValue(value_));
}

void TValEdit::SetValue(int32_t value) {
  if (RangeCheck && (value < Min || value > Max)) return;
  int32_t shown = 0;
  // An equal value is not enough to stop: the field may still hold unreadable text, which has to
  // be replaced by the number.
  if (!undefined_ && value == value_ && Parse(shown) && shown == value) return;
  value_ = value;
  undefined_ = false;
  // While properties are being read the text waits for EndLoading, when the digits and the tail
  // are known as well.
  if (!(State & csReading)) ShowValue();
  Fire(OnValChange, this);
}

void TValEdit::SetUndefined(bool value) {
  undefined_ = value;
  ShowValue();
}

void TValEdit::CommitText() {
  int32_t value = 0;
  undefined_ = (undefined_ || MayBeEmpty) && GetTextW().empty();
  // Text that is half typed or fails the range check leaves the last good value in place.
  if (IsValid() && Parse(value)) value_ = value;
}

void TValEdit::Change() {
  TControlWatch watch(this);
  TEdit::Change();
  if (watch.Gone() || !LiveCommit) return;
  CommitText();
  Fire(OnValChange, this);
}

void TValEdit::UseMeasureUnit() { SetTailString(GetUnitSuffix()); }
int32_t TValEdit::GetLengthValue() const { return MeasureUnitsToTwips(value_); }
void TValEdit::SetLengthValue(int32_t twips) { SetValue(TwipsToMeasureUnits(twips)); }

void TValEdit::EndLoading() {
  TEdit::EndLoading();
  ShowValue();
}

// ---- Arrows

TUpDown::TUpDown(TComponent* owner) : TWinControl(owner) {
  StyleFlags = csSkipTab;
  SetSize(LookPixels(17), LookPixels(25));
}

void TUpDown::CreateParams(TCreateParams& params) {
  TWinControl::CreateParams(params);
  params.ClassName = u"msctls_updown32";
}

void TUpDown::CreateWnd() {
  TWinControl::CreateWnd();
  // The position rests at 0 between -1 and 1, so a click moves it one step to either end. Dispatch
  // puts it back to 0, or a second click the same way would find no room to move.
  SendMessage(ExistingHandle(), UDM_SETRANGE, 0, MAKELPARAM(1, -1));
}

void TUpDown::Dispatch(TWndMessage& message) {
  if (message.Msg != CN_VSCROLL) return TWinControl::Dispatch(message);
  const int direction = static_cast<int16_t>(HIWORD(message.WParam));
  SendMessage(ExistingHandle(), UDM_SETPOS, 0, 0);
  if (direction) Fire(OnStep, direction);
}

TUpDownEdit::TUpDownEdit(TComponent* owner) : TValEdit(owner), UpDown(new TUpDown(owner)) {
  UpDown->OnStep = [this](int direction) { Step(direction * Increment); };
}

void TUpDownEdit::SetParent(TWinControl* parent) {
  TValEdit::SetParent(parent);
  if (IsDestroying()) return;
  UpDown->SetParent(parent);
  UpDown->SetBounds(GetLeft() + GetWidth() + 1, GetTop(), UpDown->GetWidth(), GetHeight());
}

void TUpDownEdit::SetBounds(int left, int top, int width, int height) {
  TValEdit::SetBounds(left, top, width, height);
  if (UpDown) UpDown->SetBounds(GetLeft() + GetWidth() + 1, GetTop(), UpDown->GetWidth(), GetHeight());
}

void TUpDownEdit::Step(int32_t delta) {
  if (!delta) return;
  const int32_t step = std::abs(delta), value = GetValue();
  // The step starts from a multiple of its size: 12 up by 10 gives 12 - 2 + 10 = 20. 64 bits hold
  // the sum near the limits until it is brought between Min and Max.
  const int64_t next = int64_t{value} - value % step + delta;
  const bool plus = GetCaption().starts_with('+');
  {
    const TValueScope quiet(LiveCommit, false);
    SetValue(static_cast<int32_t>(std::max<int64_t>(Min, std::min<int64_t>(next, Max))));
    // FormatValue writes no plus, so one that stood in the text is put back. With LiveCommit off
    // this second change of the text does not fire OnValChange again.
    if (plus && GetValue() >= 0 && !GetCaption().starts_with('+')) SetCaption('+' + GetCaption());
  }
  SelectAll();
  Fire(OnStep, this);
}

void TUpDownEdit::Dispatch(TWndMessage& message) {
  switch (message.Msg) {
    case CN_KEYDOWN: {
      if (IsKeyDown(VK_CONTROL) || IsKeyDown(VK_MENU)) break;  // those go through the pages of a dialog
      int32_t whole = 1;
      // The page keys move by one whole unit: with two decimals that is 100, shown as 1.
      for (int i = 0; i < GetSepDigits(); ++i) whole *= 10;
      const WORD key = message.Key();
      const int32_t delta = key == VK_PRIOR  ? whole
                            : key == VK_NEXT ? -whole
                            : key == VK_UP   ? Increment
                            : key == VK_DOWN ? -Increment
                                             : 0;
      if (!delta) break;
      message.Result = 1;
      return Step(delta);
    }
    case CM_ENABLED_CHANGED:
      UpDown->SetEnabled(GetEnabled());
      break;
    case CM_VISIBLE_CHANGED:
      UpDown->SetVisible(GetVisible());
      break;
  }
  TValEdit::Dispatch(message);
}
