/*
 * Exchanges chosen flag bits of one paragraph through an undoable step. The step holds only the
 * bits that differ, so other flags changed in the meantime survive its undo.
 */
#include "editing/undo/ParMarks.h"

#include <memory>
#include <utility>

#include "editing/DocEditing.h"

namespace {

class TParMarksOperation : public TSubOperation {
 public:
  TParMarksOperation(TDocEditing& doc, int par, uint32_t changed, uint32_t flags)
      : TSubOperation(doc), par_(par), changed_(changed), other_(flags) {}
  void Undo() override {
    uint32_t& flags = Doc.Pars[par_]->Flags;
    const uint32_t now = flags & changed_;
    flags = (flags & ~changed_) | std::exchange(other_, now);
  }

 private:
  const int par_;
  const uint32_t changed_;
  uint32_t other_;
};

}  // namespace

void MarkPar(TDocEditing& doc, int par, uint32_t flags, uint32_t others) {
  // With old 0110, flags 0001 and others 0010 the result is 0101, so changed is 0011 and the step
  // keeps 0001.
  const uint32_t old = doc.Pars[par]->Flags, changed = old ^ ((old & ~others) | flags);
  if (changed != 0) doc.Commit(std::make_unique<TParMarksOperation>(doc, par, changed, flags & changed));
}
