/*
 * Rewrites the codes of STYLEREF and TOC fields after styles were renamed. For each field it picks
 * the argument that names styles, has WithNewNames translate this piece by piece through the old
 * style list, and puts the result where the old text stood, leaving the rest of the code alone.
 */
#include "editing/fields/StyleNames.h"

#include <algorithm>

#include "document/model/FieldCodes.h"
#include "document/model/FieldTypes.h"
#include "editing/DocEditing.h"
#include "editing/undo/StyleChange.h"
#include "foundation/text/Text.h"

namespace {

// "Titre 1,1,Résumé,2": the levels between the names stay.
std::u16string WithNewNames(std::u16string_view list, const TStyleList& old, const TStyleChange& change) {
  std::u16string names;
  for (size_t start = 0, end; start <= list.size(); start = end + 1) {
    end = std::min(list.find_first_of(u",;", start), list.size());
    std::u16string name(list.substr(start, end - start));
    TrimSpacesW(name);
    const int index = old.FindStyle(name);
    const bool renamed = index >= 0 && change.NewNames.contains(old[index]->StoredName);
    // A piece that isn't renamed, such as a level, is copied with its spaces; separators stay as
    // they were, comma or semicolon.
    names += renamed ? change.NameNow(*old[index]) : list.substr(start, end - start);
    if (end < list.size()) names += list[end];
  }
  return names;
}

}  // namespace

void RenameStylesInFields(TDocEditing& doc, const TStyleList& old, const TStyleChange& change) {
  if (change.NewNames.empty()) return;
  const TFragment all{{0, 0}, doc.GetParEndPos(doc.Pars.Count() - 1)};
  for (const TFieldType type : {ftStyleRef, ftToc}) {
    for (TField* field : doc.CollectFields(all, fkField, type)) {
      const std::vector<std::u16string> arguments = SplitFieldCode(field->Code);
      auto named = std::ranges::find(arguments, u"\\t");
      if (type == ftToc && named != arguments.end()) ++named;
      if (type == ftStyleRef)
        named = std::ranges::find_if(arguments, [](auto& each) { return !each.starts_with(u'\\'); });
      if (named == arguments.end()) continue;
      const std::u16string names = WithNewNames(*named, old, change), before = EscapeFieldArg(*named);
      // The search starts at the switch or the first space, so that the same letters in the
      // field's type aren't hit.
      const size_t at = field->Code.find(before, field->Code.find(type == ftToc ? u"\\t" : u" "));
      if (names == *named || at == field->Code.npos) continue;
      // Behind a space the name stood bare and may need quotes now; otherwise they are there
      // already.
      const bool quoted = field->Code[at - 1] != u' ';
      std::u16string code = field->Code;
      doc.EditField(*field, code.replace(at, before.size(), quoted ? EscapeFieldArg(names) : QuoteIfNeeded(names)));
    }
  }
}
