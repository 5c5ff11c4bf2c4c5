// Writes the tokens of RTF, with a blank only where a control word would run into the text behind it.
#pragma once

#include <charconv>
#include <cstdint>
#include <string>
#include <string_view>

#include "formats/native/rtf/RtfWords.h"

class TRtfOutput {
 public:
  std::string Bytes;
  bool RawText = false;  // compact: bytes above 127 stand for themselves, and paragraphs begin no new line

  void Raw(std::string_view text) {
    Bytes += text;
    afterWord_ = false;
  }
  void Words(std::string_view words) {  // as they were written before
    Bytes += words;
    afterWord_ = true;
  }
  void Open() { Raw("{"); }
  void Close() { Raw("}"); }
  void Word(TRtfWord word) {
    Bytes += '\\';
    Bytes += RtfWordText(word);
    afterWord_ = true;
  }
  void Word(TRtfWord word, int64_t number) {
    Word(word);
    char digits[24];
    Bytes.append(digits, std::to_chars(digits, std::end(digits), number).ptr);
  }
  void Flag(TRtfWord word, bool on) {
    if (on)
      Word(word);
    else
      Word(word, 0);
  }
  void Group(TRtfWord word) {
    Open();
    Word(word);
  }
  void Destination(TRtfWord word) {  // one that other programs may skip
    Raw("{\\*");
    Word(word);
  }
  void Paragraph() {
    if (RawText)
      Raw("\\\n");
    else
      Word(rw_par);
  }
  void Char(char16_t c) {
    if (c == '\t') return Word(rw_tab);
    if (c < 32) return Hex(static_cast<uint8_t>(c));
    if (c >= 128) return Unicode(c);
    if (c == '\\' || c == '{' || c == '}') {
      Bytes += '\\';
    } else if (afterWord_) {
      Bytes += ' ';
    }
    Bytes += static_cast<char>(c);
    afterWord_ = false;
  }
  void HighByte(uint8_t byte) {
    if (!RawText) return Hex(byte);
    if (afterWord_) Bytes += ' ';
    Bytes += static_cast<char>(byte);
    afterWord_ = false;
  }
  void Hex(uint8_t byte) {
    static constexpr char digits[] = "0123456789abcdef";
    Bytes += {'\\', '\'', digits[byte >> 4], digits[byte & 15]};
    afterWord_ = false;
  }
  void Unicode(char16_t c) { Word(rw_u, static_cast<int16_t>(c)); }
  void Text(std::u16string_view text) {
    for (const char16_t c : text) Char(c);
  }
  // {\word text}; nothing for an empty text.
  void Info(TRtfWord word, std::u16string_view text, bool ignorable = false) {
    if (text.empty()) return;
    if (ignorable)
      Destination(word);
    else
      Group(word);
    Text(text);
    Close();
  }

 private:
  bool afterWord_ = false;
};
