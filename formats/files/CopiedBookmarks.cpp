#include "formats/files/CopiedBookmarks.h"

#include <optional>

#include "editing/DocEditing.h"
#include "editing/fields/NamesInFields.h"
#include "foundation/text/Text.h"

namespace {

int32_t NumberOfName(const std::u16string& name) { return static_cast<int32_t>(NumberOfText(LowerCaseW(name))); }

std::set<std::u16string> CollectMissing(TDocModel& doc) {
  std::set<std::u16string> names;
  doc.UpdateFieldIndex();
  for (const TField* field : doc.Fields) {
    const std::u16string name = GetTargetName(*field);
    if (!name.empty() && !doc.FindBookmark(name)) names.insert(LowerCaseW(name));
  }
  return names;
}

}  // namespace

std::vector<int32_t> DescribeBookmarks(TDocModel& doc) {
  std::vector<int32_t> described;
  doc.UpdateFieldIndex();
  for (const TField* bookmark : doc.Bookmarks) {
    described.push_back(NumberOfName(bookmark->Code));
    described.push_back(static_cast<int32_t>(NumberOfText(doc, *bookmark)));
  }
  return described;
}

std::vector<int32_t> DescribeBookmarks(TDocModel& doc, const TCompoundFragment& copied) {
  const bool any = !doc.CollectFields(copied, fkField).IsEmpty() || !doc.CollectFields(copied, fkBookmark).IsEmpty();
  return any ? DescribeBookmarks(doc) : std::vector<int32_t>();
}

TMeetingNames::TMeetingNames(const std::vector<int32_t>& coming, TDocModel& doc)
    : doc_(doc), bookmarks_(doc), missing_(CollectMissing(doc)) {
  for (size_t i = 1; i < coming.size(); i += 2) texts_.emplace(coming[i - 1], static_cast<uint32_t>(coming[i]));
  int same = 0, other = 0;
  const auto compare = [&](const std::u16string& name, auto getText) {
    if (const std::optional<uint32_t> text = FindText(name)) (*text == getText() ? same : other)++;
  };
  for (const TField* bookmark : doc.Bookmarks) compare(bookmark->Code, [&] { return NumberOfText(doc, *bookmark); });
  const auto* history = missing_.empty() ? nullptr : dynamic_cast<const TDocEditing*>(&doc);
  for (const auto& [name, text] : history ? RecallBookmarks(*history) : TDeletedBookmarks()) {
    if (missing_.contains(name)) compare(name, [&] { return text; });
  }
  isOtherText_ = 2 * other > same + 2;
}

std::optional<uint32_t> TMeetingNames::FindText(const std::u16string& name) const {
  const auto found = texts_.find(NumberOfName(name));
  return found == texts_.end() ? std::nullopt : std::optional(found->second);
}

bool TMeetingNames::IsMissing(const std::u16string& name) const { return missing_.contains(LowerCaseW(name)); }

std::u16string TMeetingNames::FindTarget(const std::u16string& name) {
  if (IsWaitingName(name)) {
    const TField* target = bookmarks_.Find(name);
    return target ? target->Code : name;
  }
  const bool isUsed = doc_.FindBookmark(name);
  const std::optional<uint32_t> text = FindText(name);
  // It has lost its text long ago, or is only a part of another one.
  if (!text) return isOtherText_ && (isUsed || IsMissing(name)) ? WaitingName(name, 0) : name;
  if (const TField* target = bookmarks_.Find(name, *text)) return target->Code;
  return isUsed && !isOtherText_ ? name : WaitingName(name, *text);
}
