/*
 * Lets references keep their meaning when text is copied from one document into another. The
 * source writes its bookmark names and texts as a flat list of numbers; TMeetingNames reads that
 * list at the destination and compares it with the bookmarks there and the deleted ones that the
 * history recalls. Its constructor counts how many common names agree, and FindTarget and IsMissed
 * decide each single reference by its own text and by that count.
 */
#include "formats/files/CopiedBookmarks.h"

#include <optional>

#include "editing/DocEditing.h"
#include "editing/fields/NamesInFields.h"
#include "foundation/text/Text.h"
#include "platform/System.h"

namespace {

int32_t NumberOfName(const std::u16string& name) { return static_cast<int32_t>(NumberOfText(LowerCaseW(name))); }

// Another one than any that is open elsewhere has.
int32_t NumberOfDocument(const TDocModel& doc) {
  // Documents of one run differ by their serial alone, those of different runs by the process
  // number too. Process 0x1234 and serial 5 give 0x12340005.
  const uint32_t run = GetCurrentProcessId(), serial = static_cast<uint32_t>(doc.Serial);
  return static_cast<int32_t>(run << 16 ^ run >> 16 ^ serial);
}

std::map<std::u16string, std::optional<TDeletedBookmark>> CollectMissing(TDocModel& doc) {
  std::map<std::u16string, std::optional<TDeletedBookmark>> names;
  doc.UpdateFieldIndex();
  for (const TField* field : doc.Fields) {
    const std::u16string name = GetTargetName(*field);
    if (!name.empty() && !doc.FindBookmark(name)) names.emplace(LowerCaseW(name), std::nullopt);
  }
  // A document that is no TDocEditing has no history to ask, so its missing names stay without a
  // text.
  const auto* history = names.empty() ? nullptr : dynamic_cast<const TDocEditing*>(&doc);
  for (const auto& [name, text] : history ? RecallBookmarks(*history) : TDeletedBookmarks()) {
    if (const auto found = names.find(name); found != names.end()) found->second = text;
  }
  return names;
}

}  // namespace

std::vector<int32_t> DescribeBookmarks(TDocModel& doc) {
  // First the document, then three numbers for each name, so two bookmarks make 7 in all. The
  // constructor of TMeetingNames counts on this order.
  std::vector<int32_t> described{NumberOfDocument(doc)};
  const auto describe = [&](const std::u16string& name, const TBookmarkText& text) {
    described.insert(described.end(),
                     {NumberOfName(name), static_cast<int32_t>(text.Par), static_cast<int32_t>(text.Below)});
  };
  doc.UpdateFieldIndex();
  for (const TField* bookmark : doc.Bookmarks) describe(bookmark->Code, DescribeText(doc, *bookmark));
  for (const auto& [name, text] : CollectMissing(doc)) {
    // A missing name whose text the history doesn't recall is left out, so the destination learns
    // nothing about it.
    if (text) describe(name, text->Text);
  }
  return described;
}

std::vector<int32_t> DescribeBookmarks(TDocModel& doc, const TCompoundFragment& copied) {
  const bool any = !doc.CollectFields(copied, fkField).IsEmpty() || !doc.CollectFields(copied, fkBookmark).IsEmpty();
  return any ? DescribeBookmarks(doc) : std::vector<int32_t>();
}

TMeetingNames::TMeetingNames(const std::vector<int32_t>& coming, TDocModel& doc)
    : doc_(doc), bookmarks_(doc), missing_(CollectMissing(doc)), isOwn_(coming[0] == NumberOfDocument(doc)) {
  // i is the last place of a group: at 3, the name stands at 1 and its text at 2 and 3. The list
  // must not be empty, for its first number is read above.
  for (size_t i = 3; i < coming.size(); i += 3)
    texts_.emplace(coming[i - 2],
                   TBookmarkText{static_cast<uint32_t>(coming[i - 1]), static_cast<uint32_t>(coming[i])});
  int same = 0, revised = 0, other = 0;
  const auto compare = [&](const std::u16string& name, const auto& getText) {
    const std::optional<TBookmarkText> text = FindText(name);
    if (!text) return;
    const TBookmarkText there = getText();
    (text->Equals(there) ? same : text->Par == there.Par ? revised : other)++;
  };
  for (const TField* bookmark : doc.Bookmarks) compare(bookmark->Code, [&] { return DescribeText(doc, *bookmark); });
  for (const auto& [name, text] : missing_) {
    if (text) compare(name, [&] { return text->Text; });
  }
  // A single other title is enough when nothing is the same, as 2 > 1; a single revised text is
  // not, as 1 > 1 fails. Without common names both answers are false.
  isOtherText_ = 2 * other + revised > same + 1;
  isVersion_ = same > other;
}

std::optional<TBookmarkText> TMeetingNames::FindText(const std::u16string& name) const {
  const auto found = texts_.find(NumberOfName(name));
  return found == texts_.end() ? std::nullopt : std::optional(found->second);
}

// The text below a heading may have been revised since; another title is only that of a version.
bool TMeetingNames::AreOneText(const TBookmarkText& coming, const TBookmarkText& there) const {
  if (coming.Equals(there)) return true;
  return coming.Par == there.Par ? !isOtherText_ : isVersion_;
}

bool TMeetingNames::IsMissing(const std::u16string& name) const { return missing_.contains(LowerCaseW(name)); }

bool TMeetingNames::IsMissed(const std::u16string& name, const std::u16string& letters) const {
  const auto found = missing_.find(LowerCaseW(name));
  if (found == missing_.end()) return false;
  const auto& deleted = found->second;
  if (deleted && deleted->Letters.find(letters) != letters.npos) return true;  // it comes back, or a part of it
  const std::optional<TBookmarkText> coming = FindText(name);
  // Unless both texts are known, the verdict on the whole text decides.
  return coming && deleted ? AreOneText(*coming, deleted->Text) : !isOtherText_;
}

std::u16string TMeetingNames::FindTarget(const std::u16string& name) {
  if (IsWaitingName(name)) {
    const TField* target = bookmarks_.Find(name);
    if (!target && !isOtherText_) target = FindRevised(doc_, name);
    return target ? target->Code : name;
  }
  const TField* own = doc_.FindBookmark(name);
  // If the bookmark is gone, even a copy from this document goes on to be looked up by its text.
  if (own && isOwn_) return name;
  const std::optional<TBookmarkText> text = FindText(name);
  // It has lost its text long ago, or is only a part of another one.
  if (!text) return isOtherText_ && (own || IsMissing(name)) ? WaitingName(name, {}) : name;
  if (const TField* target = bookmarks_.Find(name, *text)) return target->Code;
  // A bookmark that only shares the name must not catch the reference, which then gets a waiting
  // name made with the text it meant.
  return own && AreOneText(*text, DescribeText(doc_, *own)) ? name : WaitingName(name, *text);
}
