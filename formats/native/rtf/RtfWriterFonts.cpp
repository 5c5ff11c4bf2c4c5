// The font table, and letters beyond ASCII. A font has an entry for each character set that its text needs; a letter is
// one byte in the code page of the entry in force, and written as Unicode where none has it.
#include <array>
#include <bit>

#include "formats/native/rtf/RtfWriter.h"
#include "foundation/managers/Fonts.h"
#include "foundation/text/Encoding.h"
#include "platform/Gdi.h"
#include "platform/SymbolFonts.h"

namespace {

// The character sets of the slots that CharScriptClass answers: symbols, then the code pages from 1250 on.
constexpr int Charsets[] = {2, 238, 204, 0, 161, 162, 177, 178, 186};
constexpr int SlotCount = std::size(Charsets), SymbolSlot = 0, WesternSlot = 3;

// 0 when the code page lacks the character.
uint8_t ByteOf(char16_t code, int slot) {
  constexpr char16_t first = 0xA0, end = 0x2200;
  static std::array<std::vector<uint8_t>, SlotCount> pages;
  if (slot == SymbolSlot) return code < 256 ? static_cast<uint8_t>(code) : 0;
  std::vector<uint8_t>& page = pages[static_cast<size_t>(slot)];
  if (page.empty()) {
    page.resize(end);
    for (int byte = 128; byte < 256; byte++) {
      const std::u16string unit =
          CodePageToWide(std::string(1, static_cast<char>(byte)), 1249u + static_cast<unsigned>(slot));
      if (unit.size() == 1 && unit[0] >= first && unit[0] < end) page[unit[0]] = static_cast<uint8_t>(byte);
    }
  }
  return code < end ? page[code] : 0;
}

// The slot whose code page has the character; SymbolSlot for none.
int SlotOf(char16_t code) {
  if (ByteOf(code, WesternSlot)) return WesternSlot;
  const int slot = CharScriptClass(code);
  return slot > SymbolSlot && slot < SlotCount && ByteOf(code, slot) ? slot : SymbolSlot;
}

}  // namespace

TRtfWriter::TUsedFont& TRtfWriter::UseFont(int32_t handle) {
  const TRegFont* face = FontManager->FontOf({{cpFont, handle}});
  TUsedFont*& font = fontsByHandle_[static_cast<int32_t>(face->Handle())];
  if (!font) font = &fonts_.emplace_back(TUsedFont{face});
  return *font;
}

void TRtfWriter::UseLetters(TUsedFont& font, std::u16string_view text) {
  for (const char16_t c : text) {
    if (c >= 128) font.Slots |= 1u << SlotOf(c);
  }
}

void TRtfWriter::NumberFonts() {
  int number = 0;
  for (TUsedFont& font : fonts_) {
    font.Slots = font.Face->Symbol ? 1u << SymbolSlot : font.Slots & ~(1u << SymbolSlot);
    if (font.Slots == 0) font.Slots = 1u << WesternSlot;
    font.Number = number;
    number += std::popcount(font.Slots);
  }
}

void TRtfWriter::WriteFontTable() {
  out_.Group(rw_fonttbl);
  int number = 0;
  for (const TUsedFont& font : fonts_) {
    for (int slot = 0; slot < SlotCount; slot++) {
      if (!(font.Slots >> slot & 1)) continue;
      out_.Open();
      out_.Word(rw_f, number++);
      const int family = font.Face->Available ? 0 : font.Face->PitchFamily & 0xF0;  // others may miss it too
      if (family == FF_ROMAN) out_.Word(rw_froman);
      if (family == FF_SWISS) out_.Word(rw_fswiss);
      if (family == FF_MODERN) out_.Word(rw_fmodern);
      out_.Word(rw_fcharset, Charsets[slot]);
      out_.Text(font.Face->Name);
      out_.Raw(";}");
    }
  }
  out_.Close();
}

// The font is named in that character set, when it has an entry for it.
void TRtfWriter::WriteFont(int32_t handle, int slot) {
  const TUsedFont& font = UseFont(handle);
  if (!(font.Slots >> slot & 1)) slot = font.Slots >> WesternSlot & 1 ? WesternSlot : std::countr_zero(font.Slots);
  out_.Word(rw_f, font.Number + std::popcount(font.Slots & ((1u << slot) - 1)));
  now_.Slot = slot;
}

void TRtfWriter::WriteLetters(std::u16string_view text) {
  for (const char16_t c : text) {
    if (c < 128) {
      out_.Char(c);
      continue;
    }
    if (now_.Slot != SymbolSlot && !ByteOf(c, now_.Slot) && SlotOf(c) != SymbolSlot)
      WriteFont(now_.Char[cpFont], SlotOf(c));
    const uint8_t byte = ByteOf(c, now_.Slot);
    if (byte)
      out_.HighByte(byte);
    else
      out_.Unicode(c);
  }
}

void TRtfWriter::WriteText(std::u16string_view text) {
  // LibreOffice loses the spaces of a paragraph with a raised field.
  if (now_.Slot != SymbolSlot || now_.Char[cpVertPos] > 0) return WriteLetters(text);
  const std::u16string& font = FontManager->FontOf(now_.Char)->Name;
  for (const char16_t c : text) {
    if (c > u' ' && c < 0x100 && CharacterOfSymbol(font, c) != 0)
      WriteSymbol(c, font);
    else
      WriteLetters({&c, 1});
  }
}

// Where the font is missing, LibreOffice shows its symbols if they are fields. So do others write them.
void TRtfWriter::WriteSymbol(char16_t letter, const std::u16string& font) {
  out_.Destination(rw_fldtext);  // for us, who skip the field
  WriteLetters({&letter, 1});
  out_.Close();
  out_.Group(rw_field);
  out_.Destination(rw_fldinst);
  out_.Open();
  const int slot = now_.Slot;
  WriteFont(DefaultCharFormat()[cpFont], WesternSlot);  // in a font of symbols the code would be one
  now_.Slot = slot;
  out_.Text(u"SYMBOL " + Utf8ToWide(std::to_string(letter)) + u" \\f \"" + font + u"\" ");
  out_.Raw("}}");
  out_.Group(rw_fldrslt);
  out_.Raw("}}");
}
