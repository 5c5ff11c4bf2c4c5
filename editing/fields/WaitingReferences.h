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

// Numbers for the text of a bookmark. Titles repeat, as in the minutes of every month: what stands below tells them
// apart.
struct TBookmarkText {
  uint32_t Par = 0;    // its paragraph, and its place there
  uint32_t Below = 0;  // the text below a heading; 0 for none, also where the same title is no heading

  bool Equals(const TBookmarkText& other) const {
    return Par == other.Par && (Below == other.Below || Below == 0 || other.Below == 0);
  }
};
TBookmarkText DescribeText(TDocModel& doc, const TField& bookmark);
std::u16string LettersAround(TDocModel& doc, const TField& bookmark);  // of its paragraph, with a "|" where it begins
uint32_t NumberOfText(std::u16string_view text);

std::u16string WaitingName(const std::u16string& name, const TBookmarkText& text);
bool IsWaitingName(const std::u16string& name);
// The bookmark that has the name and the paragraph, whatever stands below it by now; null for none.
const TField* FindRevised(TDocModel& doc, const std::u16string& waitingName);

// Finds the bookmark that has a text, and a name or another one that the program made of it. All are read with the
// first question.
class TBookmarksByText {
 public:
  explicit TBookmarksByText(TDocModel& doc) : doc_(doc) {}
  const TField* Find(const std::u16string& waitingName);  // null when it isn't there
  const TField* Find(const std::u16string& name, const TBookmarkText& text) { return Find(WaitingName(name, text)); }

 private:
  TDocModel& doc_;
  bool isRead_ = false;
  std::unordered_multimap<uint32_t, const TField*> bookmarks_;
};

// References keep the names of bookmarks that are deleted with their text, for this may only be on its way to another
// place. The history knows what it said, by names in small letters.
struct TDeletedBookmark {
  TBookmarkText Text;
  std::u16string Letters;  // round it
  struct TPlace {          // of a step, whose number means something there only; else 0
    int32_t List = 0;
    uint32_t Chapter = 0;
  } Place;
};
using TDeletedBookmarks = std::map<std::u16string, TDeletedBookmark>;
void RememberBookmarks(TDocEditing& doc, const TFragment& range);  // before it goes
TDeletedBookmarks RecallBookmarks(const TDocEditing& doc);

void LeadWaitingReferences(TDocEditing& doc);  // to all that have come
// Whoever makes a bookmark of that name means it for those that wait for one.
void LeadWaitingReferencesTo(TDocEditing& doc, const std::u16string& bookmark);

// A chapter came back, revised, while the old one was still there and had the name; then that went. The references to
// it go over to the new one: at once when it was deleted, later when it was cut, as it may come back. The copy of a
// step in another list of another chapter is no successor: who reads "step 1" would look for it beside the reference.
void LeadToSuccessors(TDocEditing& doc);
void LeadToSuccessorsOfDeleted(TDocEditing& doc);  // behind the step that deleted it, and undone with it
