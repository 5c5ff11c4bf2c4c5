#include "editing/fields/CorrectedResults.h"

#include <algorithm>
#include <string_view>

#include "document/layout/FieldResults.h"
#include "document/model/FieldTypes.h"
#include "editing/DocEditing.h"
#include "editing/fields/FieldUpdate.h"
#include "editing/text/CaretScope.h"
#include "editing/undo/ValueStep.h"
#include "foundation/core/ValueScope.h"

namespace {

void SetLocked(TDocEditing& doc, TField& field, bool locked) {
  const int flags = locked ? field.Flags | ffLocked : field.Flags & ~ffLocked;
  CommitValue(doc, field.Flags, static_cast<uint8_t>(flags), [] {});
}

// Other programs compute these anew when they open a document, locked or not. References and the numbers of captions
// stay fields all the same: others count by them. But a reference that leads nowhere would show an error there.
constexpr std::string_view BecomeText[] = {
    "AUTHOR",   "COMMENTS", "CREATEDATE",  "DATE",         "DOCPROPERTY", "EDITTIME", "EQ",   "FILENAME",
    "FILESIZE", "KEYWORDS", "LASTSAVEDBY", "NUMCHARS",     "NUMPAGES",    "NUMWORDS", "PAGE", "PRINTDATE",
    "REVNUM",   "SAVEDATE", "SECTION",     "SECTIONPAGES", "SUBJECT",     "TEMPLATE", "TIME", "TITLE"};

// Whether the text is one that the code gives, and not one that the user writes: a link or an answer.
bool ShowsResult(const TField& field) {
  static constexpr TFieldType written[] = {ftBookmark, ftXE,      ftIndex,          ftToc,       ftSymbol,
                                           ftPrivate,  ftListNum, ftIncludePicture, ftHyperlink, ftShape};
  return field.Kind == fkField && std::ranges::find(written, field.Type) == std::end(written) &&
         field.GetTypeName() != "FORMTEXT";
}

bool LeadsNowhere(TDocEditing& doc, TField& field) {
  if (field.IsField(ftStyleRef)) return false;  // it finds its text elsewhere when there is some
  const TValueScope unlocked(field.Flags, static_cast<uint8_t>(field.Flags & ~ffLocked));
  return FindFieldFlaw(doc, field) == flLeadsNowhere;
}

// The numbers of other pages depend on these, and a table of contents is made anew as a whole.
bool StaysAutomatic(TDocEditing& doc, const TField& field) {
  return DependsOnPages(&field) &&
         (doc.GetStory(field.Start.Par) == stHeadersFooters || doc.FindFieldOfType(field.Start, ftToc));
}

// What is replaced everywhere changes where these take it from, too.
bool QuotesText(const TField& field) { return field.IsField(ftRef) || field.IsField(ftStyleRef); }

}  // namespace

TCorrectedResults::TCorrectedResults(TDocEditing& doc, const TFragment& range, bool wanted, bool everywhere)
    : doc_(doc) {
  if (!wanted || range.Start.Par >= doc.Pars.Count()) return;
  for (TField* field : doc.CollectFieldsInRange(range)) {
    const bool inside = range.Start < field->Start && field->End < range.End;  // it goes with the text
    const bool follows = StaysAutomatic(doc, *field) || (everywhere && QuotesText(*field));
    if (inside || !ShowsResult(*field) || follows) continue;
    results_.push_back({field, doc.GetText({field->Start, field->End}, stPlain)});
  }
}

void TCorrectedResults::Keep() const {
  for (const auto& [field, text] : results_) {
    if (doc_.FieldObjects.Contains(field) && doc_.GetText(doc_.GetFieldRange(*field), stPlain) != text)
      KeepResult(doc_, *field);
  }
}

void KeepResult(TDocEditing& doc, TField& field) {
  if (!std::ranges::count(BecomeText, field.GetTypeName()) && !LeadsNowhere(doc, field))
    return SetLocked(doc, field, true);
  const TCaretScope kept(doc);
  doc.DeleteField(field);
}
void ReleaseResult(TDocEditing& doc, TField& field) { SetLocked(doc, field, false); }
