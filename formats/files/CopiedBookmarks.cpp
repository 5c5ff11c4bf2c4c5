#include "formats/files/CopiedBookmarks.h"

#include <algorithm>
#include <optional>
#include <unordered_map>

#include "document/model/DocModel.h"
#include "document/model/FieldCodes.h"
#include "document/model/FieldTypes.h"
#include "editing/undo/Memory.h"
#include "foundation/text/Text.h"
#include "platform/Nls.h"

namespace {

uint32_t NumberOf(std::u16string_view text) {
  uint32_t number = 2166136261;
  for (const char16_t c : text) number = (number ^ c) * 16777619;
  return number;
}

// Of its whole paragraph, but for the digits: figures are numbered anew when one comes before them.
uint32_t NumberOfText(TDocModel& doc, const TField& bookmark) {
  std::u16string text = doc.GetText(doc.GetParRange(doc.GetFieldRange(bookmark).Start.Par), stPlain);
  std::erase_if(text, [](char16_t c) { return !IsCharAlphaW(c); });
  return NumberOf(text);
}

std::optional<uint32_t> FindText(const std::vector<int32_t>& described, const std::u16string& name) {
  const auto number = static_cast<int32_t>(NumberOf(LowerCaseW(name)));
  for (size_t i = 1; i < described.size(); i += 2) {
    if (described[i - 1] == number) return static_cast<uint32_t>(described[i]);
  }
  return std::nullopt;
}

struct TMissingTexts {
  std::vector<int32_t> Described;
};

}  // namespace

std::u16string BaseBookmarkName(std::u16string name) {
  const size_t length = name.size();
  while (!name.empty() && name.back() >= u'0' && name.back() <= u'9') name.pop_back();
  if (name.size() < length && name.size() >= 5 && name.ends_with(u"_vlt")) name.erase(name.size() - 4);
  return name;
}

std::vector<int32_t> DescribeBookmarks(TDocModel& doc, const TCompoundFragment& copied) {
  std::vector<int32_t> described;
  if (doc.CollectFields(copied, fkField).IsEmpty() && doc.CollectFields(copied, fkBookmark).IsEmpty()) return described;
  doc.UpdateFieldIndex();
  for (const TField* bookmark : doc.Bookmarks) {
    described.push_back(static_cast<int32_t>(NumberOf(LowerCaseW(bookmark->Code))));
    described.push_back(static_cast<int32_t>(NumberOfText(doc, *bookmark)));
  }
  return described;
}

std::map<std::u16string, int> FindNamesakes(const std::vector<int32_t>& described, TDocModel& doc) {
  std::unordered_map<uint32_t, uint32_t> texts;
  for (size_t i = 1; i < described.size(); i += 2)
    texts.emplace(static_cast<uint32_t>(described[i - 1]), static_cast<uint32_t>(described[i]));
  std::map<std::u16string, int> namesakes;
  size_t common = 0;
  if (!texts.empty()) doc.UpdateFieldIndex();
  for (const TField* bookmark : doc.Bookmarks) {
    const auto found = texts.find(NumberOf(LowerCaseW(bookmark->Code)));
    if (found == texts.end()) continue;
    if (found->second == NumberOfText(doc, *bookmark))
      common++;
    else
      namesakes.emplace(bookmark->Code, static_cast<int>((found->first ^ found->second) % 1000000));
  }
  if (namesakes.size() <= common + 1) namesakes.clear();  // a single title may be a new one
  return namesakes;
}

const TField* FindUnderOtherName(const std::vector<int32_t>& described, const std::u16string& name, TDocModel& doc) {
  const std::optional<uint32_t> text = FindText(described, name);
  const auto isIt = [&](const TField* bookmark) { return text && NumberOfText(doc, *bookmark) == *text; };
  const TField* own = doc.FindBookmark(name);
  if (!own || isIt(own)) return nullptr;
  const std::u16string base = BaseBookmarkName(name);
  for (const TField* bookmark : doc.Bookmarks) {
    if (bookmark != own && BaseBookmarkName(bookmark->Code) == base && isIt(bookmark)) return bookmark;
  }
  return nullptr;
}

std::u16string GetTargetName(const TField& field) {
  constexpr std::string_view types[] = {"REF", "PAGEREF", "NOTEREF", "SET",
                                        "ASK"};  // the last two store something there
  if (field.IsField(ftHyperlink)) return ParseHyperlinkField(field.Code).Anchor;
  const bool names = field.Kind == fkField && std::ranges::find(types, field.GetTypeName()) != std::end(types);
  return names ? ParseBookmarkRefField(field.Code).Bookmark : u"";
}

void RememberMissingTexts(TDocEditing& doc, TDocModel& copy, const std::vector<int32_t>& described) {
  TMissingTexts missing;
  for (int i = 0; i < copy.FieldObjects.Count() && !described.empty(); i++) {
    const std::u16string name = GetTargetName(*copy.FieldObjects[i]);
    const std::optional<uint32_t> text = name.empty() ? std::nullopt : FindText(described, name);
    if (!text || copy.FindBookmark(name) || doc.FindBookmark(name)) continue;
    missing.Described.push_back(static_cast<int32_t>(NumberOf(LowerCaseW(name))));
    missing.Described.push_back(static_cast<int32_t>(*text));
  }
  if (!missing.Described.empty()) Remember(doc, std::move(missing));
}

std::vector<int32_t> RecallMissingTexts(const TDocEditing& doc) {
  std::vector<int32_t> described;  // the last ones first
  FindMemory<TMissingTexts>(doc, [&](const TMissingTexts& missing) {
    described.insert(described.end(), missing.Described.begin(), missing.Described.end());
    return false;
  });
  return described;
}

bool IsOtherText(const std::vector<int32_t>& missing, const std::u16string& name, TDocModel& copy,
                 const TField& bookmark) {
  const std::optional<uint32_t> text = FindText(missing, name);
  return text && *text != NumberOfText(copy, bookmark);
}
