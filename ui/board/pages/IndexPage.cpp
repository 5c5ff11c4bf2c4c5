// The page of the index entries, and the commands for those that are chosen on it.
#include "commands/CommandTable.h"
#include "commands/navigation/NavigationCommands.h"
#include "document/model/FieldCodes.h"
#include "editing/Actions.h"
#include "foundation/settings/GeneralOptions.h"
#include "foundation/text/Encoding.h"
#include "platform/Look.h"
#include "platform/Nls.h"
#include "ui/EditCommandIds.h"
#include "ui/board/InstallBoard.h"
#include "ui/board/pages/MarksPage.h"
#include "ui/dialogs/references/IndexDialogs.h"

namespace {

// "(id : a, gras)"; empty for a plain entry.
std::u16string DescribeEntry(const TField& mark) {
  const TXEOptions entry = ParseXEField(mark.Code);
  std::u16string details;
  // The separator goes in only when something already stands there, so a bold entry of type "a"
  // gives "id : a, gras", and one that is only bold gives "gras".
  const auto add = [&](const std::u16string& detail) { details += (details.empty() ? u"" : u", ") + detail; };
  if (!entry.Type.empty()) add(u"id : " + entry.Type);
  // An entry that has both a cross reference and a page range shows the reference alone.
  if (!entry.CrossReference.empty()) {
    add(u"renvoi : \"" + entry.CrossReference + u'"');
  } else if (!entry.PageRangeBookmark.empty()) {
    add(u"série de pages - signet \"" + entry.PageRangeBookmark + u'"');
  }
  if (entry.Bold || entry.Italic) add(!entry.Italic ? u"gras" : entry.Bold ? u"gras et italique" : u"italique");
  return details.empty() ? details : u'(' + details + u')';
}

// Adds to the shared list of marks a dimmer detail for each entry. details_ runs parallel to the
// rows: the base calls MarksChanged whenever it has refilled them, and the callbacks of the list
// index both alike.
class TIndexPage : public TMarksPage {
 public:
  explicit TIndexPage(TComponent* owner) : TMarksPage(owner, gfSortIndexEntries, cmGoToIndexEntry, cmDeleteIndexEntry) {
    List->EmptyText = "<Aucune marque d'index>";
    // Takes the place of the callback that the base constructor has set, which gives the name
    // alone.
    List->ItemText = [this](int index) { return NameOf(index) + u' ' + details_[static_cast<size_t>(index)]; };
    List->OnDrawItem = [this](int index, RECT rect) {
      // What DrawLabel returns for the name, plus a gap, is where the details begin; they are
      // dropped when 24 scaled pixels or fewer remain.
      rect.left = List->DrawLabel(rect, NameOf(index)) + LookPixels(4);
      if (rect.right - rect.left > LookPixels(24)) List->DrawLabel(rect, details_[static_cast<size_t>(index)], 0, true);
    };
  }

 private:
  const TList<TField*>& CollectMarks(TDoc& doc) override { return doc.GetIndexEntries(); }
  std::u16string GetName(const TField& mark) override { return WithPlainColons(ParseXEField(mark.Code).Text); }
  bool ComesBefore(const std::u16string& a, const std::u16string& b) override {
    // Strictly less, as a sort requires; entries that compare equal keep the order of the text,
    // since the base sorts stably.
    return CompareIndexEntries(a, b, UserLocale) < 0;
  }
  void MarksChanged() override {
    details_.clear();
    for (int i = 0; i < List->GetCount(); i++) details_.push_back(DescribeEntry(GetMark(i)));
  }

  std::vector<std::u16string> details_;
};

// Needs the page to be shown, for the pointer is followed untested; NeedsChosen tests that before
// its first call.
TIndexPage& Page() { return *ShownPage<TIndexPage>(pnIndex); }

TDisabledReason NeedsEntries(const TCommandCall& call) {
  return !call.Target                             ? drNoDocument
         : call.Doc().GetIndexEntries().IsEmpty() ? "il n'y a pas de marque d'index dans le document"
                                                  : Enabled;
}

TDisabledReason NeedsChosen(const TCommandCall& call) {
  if (const TDisabledReason reason = NeedsEntries(call); reason != Enabled) return reason;
  if (!ShownPage(pnIndex)) return drNoIndexEntryChosen;
  // The marks may have changed since the list was last filled, so it is brought up to date before
  // its selection is counted.
  Page().Refresh(call.Doc());
  const size_t count = Page().List->GetSelection().size();
  // Only deletion takes several entries: with three selected it stays enabled, while editing and
  // going to one give a reason.
  return count == 0 ? drNoIndexEntryChosen
         : count > 1 && call.Id != cmDeleteIndexEntry
             ? "plusieurs marques d'index sont sélectionnées sur le volet \"Index\""
             : Enabled;
}

void EditEntry(const TCommandCall& call) {
  TField& entry = Page().GetCurrent();
  std::u16string code = entry.Code;
  // The dialog works on a copy of the code, so cancelling leaves the field untouched.
  if (ExecuteIndexEntryDialog(call.Doc(), code, true) != ieCancel) call.Doc().Do.EditField(entry, code);
}

void DeleteEntries(const TCommandCall& call) {
  // Must precede the deletion: it reads the selection and the rows as they still are, and the next
  // refill finds the neighbour in the memory.
  Page().RememberNeighbour(call.Doc());
  call.Doc().Do.DeleteFields(Page().GetSelected());
}

void GoToEntry(const TCommandCall& call) {
  TDoc& doc = call.Doc();
  doc.LeaveHeaderFooter();
  const TDocPos place = doc.GetFieldRange(Page().GetCurrent()).Start;
  // An entry in a header or footer isn't gone to; the document gets the focus all the same.
  if (doc.GetStory(place.Par) != stHeadersFooters) GoTo(doc, place);
  FocusDocument();
}

TCheckState IsSortedSo(const TCommandCall& call) {
  // The flag set means by name. With it set, the name command compares true with true and is on,
  // the place command false with true and is off; with it clear, the reverse.
  return (call.Id == cmSortIndexEntriesByName) == bool(GeneralOptions.Flags & gfSortIndexEntries) ? csOn : csOff;
}

}  // namespace

void InstallIndexPage() {
  RegisterPage(pnIndex, NewPage<TIndexPage>,
               {cmNewIndexEntryOnBoard, cmEditIndexEntry, cmDeleteIndexEntry, cmAutoIndex, cmSortIndexEntriesByName,
                cmSortIndexEntriesByPlace, cmGoToIndexEntry});
  static const TCommand commands[] = {
      {{cmEditIndexEntry}, NeedsChosen, EditEntry},
      {{cmDeleteIndexEntry}, NeedsChosen, DeleteEntries},
      {{cmSortIndexEntriesByName, cmSortIndexEntriesByPlace},
       NeedsEntries,
       [](const TCommandCall& call) {
         // Choosing the order that is already on flips nothing; the other one toggles the flag.
         // The page sorts anew at its next Refresh, which compares the flag with the order shown.
         GeneralOptions.Flags ^= IsSortedSo(call) == csOn ? 0 : uint32_t{gfSortIndexEntries};
       },
       IsSortedSo},
      {{cmGoToIndexEntry}, NeedsChosen, GoToEntry},
  };
  AddCommands(commands);
}
