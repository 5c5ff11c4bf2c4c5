/*
 * Cuts the code of a field into stretches of text and the braces of the fields inside it.
 * PartFieldCode runs over the code once, pairing braces with a stack, and asks TypeBehind at each
 * closing brace whether the pair encloses a field; a second pass then lays out the parts in order.
 * IF { PAGE } = 1 gives text, beginning, text, end, text.
 */
#include "document/model/InnerFields.h"

#include <algorithm>

#include "foundation/text/Encoding.h"
#include "foundation/text/Tables.h"

namespace {

// Of the field whose code begins behind a brace; -1 when it is no field.
int TypeBehind(std::u16string_view code) {
  code.remove_prefix(std::min(code.find_first_not_of(u' '), code.size()));
  const size_t length = code.starts_with(u'=') ? 1 : code.find_first_of(u" \\\"{}");
  return FieldNumber(WideToUtf8(code.substr(0, length)));
}

}  // namespace

std::vector<TCodePart> PartFieldCode(std::u16string_view code) {
  struct TBrace {
    size_t At;
    TCodePart Part;
  };
  std::vector<TBrace> braces;
  std::vector<size_t> open;  // in braces
  for (size_t i = 0; i < code.size(); i++) {
    if (code[i] == u'\\') {
      i++;  // what follows is text
    } else if (code[i] == u'{') {
      open.push_back(braces.size());
      braces.push_back({i, {TCodePart::Text}});
    } else if (code[i] == u'}' && !open.empty()) {
      TBrace& begin = braces[open.back()];
      open.pop_back();
      const int type = TypeBehind(code.substr(begin.At + 1, i - begin.At - 1));
      // The opening brace stays marked as text, so the second pass skips it and both braces remain
      // in the text around them.
      if (type < 0) continue;
      begin.Part = {TCodePart::FieldBegin, {}, type};
      braces.push_back({i, {TCodePart::FieldEnd}});
    }
  }

  std::vector<TCodePart> parts;
  size_t from = 0;
  const auto addText = [&](size_t to) {
    if (to > from) parts.push_back({TCodePart::Text, code.substr(from, to - from)});
    from = to + 1;
  };
  for (const TBrace& brace : braces) {
    if (brace.Part.Kind == TCodePart::Text) continue;
    addText(brace.At);
    parts.push_back(brace.Part);
  }
  addText(code.size());
  return parts;
}

// Without a field there is at most one part, while even an empty field gives two.
bool HoldsFields(std::u16string_view code) { return code.find(u'{') != code.npos && PartFieldCode(code).size() > 1; }
