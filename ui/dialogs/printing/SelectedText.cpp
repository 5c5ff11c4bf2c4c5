#include "ui/dialogs/printing/SelectedText.h"

#include <vector>

#include "document/model/StateFlags.h"
#include "document/view/SelectionQueries.h"
#include "formats/Document.h"
#include "formats/FileFormats.h"
#include "foundation/core/Errors.h"

namespace {

std::vector<TPar*> FindNumberedPars(TDoc& doc, const TCompoundFragment& ranges) {
  std::vector<TPar*> numbered;
  for (const TFragment& range : ranges) {
    for (int par = range.Start.Par; par <= range.End.Par; par++) {
      if (par == range.End.Par && range.End.Offset == 0 && par > range.Start.Par) break;
      if (doc.Pars[par]->HasVisibleListNumber()) numbered.push_back(doc.Pars[par]);
    }
  }
  return numbered;
}

// Each paragraph gets a list of its own, which doesn't count, but says what the whole text says there.
void KeepListNumbers(TDoc& part, TDoc& doc) {
  const std::vector<TPar*> from = FindNumberedPars(doc, doc.Selection);
  const std::vector<TPar*> to = FindNumberedPars(part, TCompoundFragment(part.GetMainTextRange()));
  if (from.size() != to.size()) return;
  for (size_t i = 0; i < to.size(); i++) {
    std::u16string text = from[i]->GetListNumberText();
    TAutoList& list = *part.NewAutoList();
    list.AssignLevels(*to[i]->GetList());
    TListLevel& level = list.Levels[list.SingleLevel ? 0 : static_cast<size_t>(to[i]->Format[ppListLevel])];
    if (level.Follow != followNothing && !text.empty()) text.pop_back();
    level.NumberText = text;
    to[i]->Format.Set(ppList, static_cast<int32_t>(list.Handle()));
  }
}

void KeepNoteNumbers(TDoc& part, TDoc& doc) {
  doc.UpdateFieldIndex();
  for (const bool endnotes : {false, true}) {
    const TField* first = nullptr;
    for (int i = 0; i < doc.FieldObjects.Count(); i++) {
      const TField* field = doc.FieldObjects[i];
      const bool counts = field->Kind == fkNoteRef && field->Flags & ffAutoNumber && field->Related &&
                          field->Related->Endnote == endnotes && doc.Selection.ContainsPos(field->Start);
      if (counts && (!first || field->Start < first->Start)) first = field;
    }
    TNoteOptions& options = endnotes ? part.Sections[0]->EndnoteOptions : part.Sections[0]->FootnoteOptions;
    if (first && options.Restart == nrContinuous) options.StartAt = first->Counter;
  }
}

}  // namespace

void LoadSelection(TDoc& part, TDoc& doc) {
  part.StateFlags.set(sfQuietLoad);
  if (!part.LoadBytes(doc.WriteSelection(), FormatOfCopy(doc))) throw Exception("Impossible d'imprimer la sélection.");
  part.Props.Title = doc.Props.Title;
  const int first = GetFirstSelectedPar(doc);
  TSectionSettings settings = *doc.GetSection(first);
  settings.PageSetup = doc.GetPageSetupSection(first)->PageSetup;
  if (doc.GetStory(first) == stHeadersFooters) settings.Format = {};  // they span the columns
  part.Sections[0]->AssignFormat(settings);
  KeepListNumbers(part, doc);
  KeepNoteNumbers(part, doc);
  part.StructureChanged();
}
