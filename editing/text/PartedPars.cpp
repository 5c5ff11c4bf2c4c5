#include "editing/text/PartedPars.h"

#include <utility>

namespace {

class TJoinedPar : public TSubOperation {
 public:
  TJoinedPar(TDocEditing& doc, TParLook look) : TSubOperation(doc), Look(std::move(look)) {}
  void Undo() override {}  // it changes nothing itself

  const TParLook Look;
};

}  // namespace

TParLook::TParLook(TDocEditing& doc, int par)
    : Par(doc.Pars[par]->Format), Mark(doc.Pars[par]->GetPlainFormat(doc.GetParLength(par))) {}

void TParLook::GiveTo(TDocEditing& doc, int par) const {
  TParFormat format = Par;
  format.Set(ppInTable, doc.Pars[par]->Format[ppInTable]);
  doc.SetParFormat(par, format);
  const int32_t mark = doc.GetParLength(par) - 1;
  doc.FormatParText(par, mark, mark + 1, Mark);
}

void RememberLook(TDocEditing& doc, int par) { doc.Commit(std::make_unique<TJoinedPar>(doc, TParLook(doc, par))); }

std::optional<TParLook> FindLookOfJoinedPar(const TDocEditing& doc) {
  if (!doc.CanUndo()) return std::nullopt;
  const TOperation& last = *doc.UndoSteps[static_cast<size_t>(doc.UndoIndex)];
  if (last.CaretAfter != doc.Caret) return std::nullopt;
  for (auto step = last.Steps.rbegin(); step != last.Steps.rend(); ++step) {
    if (const auto* joined = dynamic_cast<const TJoinedPar*>(step->get())) return joined->Look;
  }
  return std::nullopt;
}
