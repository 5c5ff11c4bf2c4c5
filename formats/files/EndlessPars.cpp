// A paragraph of any length, as a file without line breaks or a few bytes of an archive can hold it, opens as several:
// its text is all there, and the pages come one by one.
#include "document/model/TextRuns.h"
#include "formats/files/AfterLoad.h"

namespace {

constexpr int32_t LongestPar = 1 << 21;  // characters, some 700 pages
constexpr size_t LongestWord = 1000;

struct TPart {
  int32_t Unit;        // where it begins
  TCharFormat Format;  // which is in force there
};

// A text is parted behind the last blank before a place, or else there. Never within a character.
int32_t PlaceToPart(std::u16string_view text, int32_t from, int32_t to) {
  const auto end = static_cast<size_t>(to);
  const size_t blank = to > from ? text.rfind(u' ', end - 1) : text.npos;
  if (blank != text.npos && blank >= static_cast<size_t>(from) && end - blank <= LongestWord)
    return static_cast<int32_t>(blank) + 1;
  const bool inPair = to > from && end < text.size() && (text[end] & 0xFC00) == 0xDC00;
  return inPair ? to - 1 : to;
}

std::vector<TPart> FindParts(const TContent& content) {
  std::vector<TPart> parts{{0, DefaultCharFormat()}};
  TCharFormat format = parts[0].Format;
  int32_t length = 0;
  for (const TContentItem& item : content) {
    if (item.IsProp()) format[TCharProp(item.Kind)] = static_cast<int32_t>(item.Value);
    int32_t from = 0;
    while (item.IsText() && length + item.Length() - from > LongestPar) {
      from = PlaceToPart(item.Text, from, from + std::max(0, LongestPar - length));
      parts.push_back({item.Unit + from, format});
      length = 0;
    }
    length += item.Length() - from;
  }
  return parts;
}

void AddPart(TContent& target, const TContent& source, int32_t from, int32_t to) {
  const std::u16string_view units = std::u16string_view(source.Units()).substr(0, static_cast<size_t>(to));
  for (auto unit = static_cast<size_t>(from); unit < units.size();) {
    if (units[unit] == 0) {
      const TContentItem tag = source.ItemAt(static_cast<int32_t>(unit));
      target.AddTag(tag.Kind, tag.Value);
      unit += TContent::TagUnits;
    } else {
      const std::u16string_view rest = units.substr(unit);
      target.AddText(rest.substr(0, TextRunLength(rest)));
      unit += TextRunLength(rest);
    }
  }
}

}  // namespace

void PartEndlessPars(TLoadContext& context) {
  TDocFiles& doc = context.Doc;
  for (TParList& story : context.Stories) {
    for (int index = 0; index < story.Count(); index++) {
      TPar& whole = *story[index];
      if (whole.Length() <= LongestPar) continue;
      const std::vector<TPart> parts = FindParts(whole.Content);
      const TContent content = std::move(whole.Content);
      for (size_t i = 0; i < parts.size(); i++) {
        const bool last = i + 1 == parts.size();
        const int32_t end = last ? content.UnitCount() : parts[i + 1].Unit;
        TPar& par = last ? whole : *story.Insert(index++, std::make_unique<TPar>(doc));
        par.Format = whole.Format;
        for (const TParProp beginning : {ppPageBreakBefore, ppFirstIndent, ppList}) {
          if (i > 0) par.Format.Set(beginning, 0);
        }
        par.Content.Clear();
        par.Content.AddFirstFormat(parts[i].Format);
        AddPart(par.Content, content, parts[i].Unit, end);
        if (!last) par.Content.AddTag(tkChar, scParEnd);
      }
      doc.LostContent = true;
    }
  }
}
