// A reference may come into a document without the text that it means. There it waits under a name that tells this
// text: "Ref1_vlt482913". Whatever else is called "Ref1" in this document, it finds its own when that comes, also when
// the document was saved in between.
#pragma once

#include <cstdint>
#include <map>
#include <string>
#include <unordered_map>

class TDocEditing;
class TDocModel;
struct TFragment;
class TField;

// A number for the text of a bookmark, and for its place there.
uint32_t NumberOfText(TDocModel& doc, const TField& bookmark);
uint32_t NumberOfText(std::u16string_view text);

std::u16string WaitingName(const std::u16string& name, uint32_t text);
bool IsWaitingName(const std::u16string& name);

// Finds the bookmark that has a text, and a name or another one that was made of it. All are read with the first
// question.
class TBookmarksByText {
 public:
  explicit TBookmarksByText(TDocModel& doc) : doc_(doc) {}
  const TField* Find(const std::u16string& waitingName);  // null when it isn't there
  const TField* Find(const std::u16string& name, uint32_t text) { return Find(WaitingName(name, text)); }

 private:
  TDocModel& doc_;
  bool isRead_ = false;
  std::unordered_multimap<uint32_t, const TField*> bookmarks_;
};

// References keep the names of bookmarks that are deleted with their text, for this may only be on its way to another
// place. The history knows what it said: the numbers, by names in small letters.
using TDeletedBookmarks = std::map<std::u16string, uint32_t>;
void RememberBookmarks(TDocEditing& doc, const TFragment& range);  // before it goes
TDeletedBookmarks RecallBookmarks(const TDocEditing& doc);

void LeadWaitingReferences(TDocEditing& doc);  // to all that have come
// Whoever makes a bookmark of that name means it for those that wait for one.
void LeadWaitingReferencesTo(TDocEditing& doc, const std::u16string& bookmark);
