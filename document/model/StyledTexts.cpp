/*
 * Finds text by its character style, which stands in the content as a cpCharStyle tag and holds
 * until the next such tag. Paragraphs are normalized before their CharStyles summary is read, and
 * that summary spares most walks through content that can't match. The searches over a whole
 * document build on this, one paragraph after the other.
 */
#include "document/model/StyledTexts.h"

#include <algorithm>

#include "document/model/DocModel.h"
#include "document/model/FieldCodes.h"
#include "document/model/FieldTypes.h"
#include "document/model/Fields.h"
#include "document/model/Placeholders.h"

TList<TFragment> FindWordsWithCharStyle(TPar& par, int32_t style) {
  TList<TFragment> found;
  par.Normalize();
  // CharStyles has one bit for each remainder of 32, so styles 3 and 35 share one. A clear bit
  // rules the style out; a set one still needs the walk below.
  if (style < 0 || !(par.CharStyles & 1u << style % 32)) return found;
  const int index = par.GetIndex();
  int32_t offset = 0;
  bool styled = false;
  for (const TContentItem& item : par.Content) {
    if (item.IsTag(cpCharStyle)) styled = static_cast<int32_t>(item.Value) == style;
    const TDocPos start{index, offset}, end{index, offset += item.Length()};
    if (!styled || start == end) continue;
    // Adjoining pieces become one passage: items of 3 and 4 characters from offset 2 on give 2 to
    // 9.
    if (!found.IsEmpty() && found.Last().End == start)
      found.Last().End = end;
    else
      found.Add({start, end});
  }
  return found;
}

bool HasCharStyle(TDocModel& doc, int32_t style) {
  for (int par = 0; par < doc.Pars.Count(); par++) {
    if (!FindWordsWithCharStyle(*doc.Pars[par], style).IsEmpty()) return true;
  }
  return false;
}

std::set<int32_t> GetWrittenCharStyles(TDocModel& doc) {
  std::set<int32_t> shown = {PlaceholderStyle}, written;
  for (int i = 0; i < doc.FieldObjects.Count(); i++) {
    const TField& field = *doc.FieldObjects[i];
    if (field.IsField(ftStyleRef)) shown.insert(ParseStyleRefField(doc.Styles, field.Code).CharStyle);
  }
  for (int i = 0; i < doc.Pars.Count(); i++) {
    TPar& par = *doc.Pars[i];
    par.Normalize();
    if (par.CharStyles == 0) continue;
    for (const TContentItem& item : par.Content) {
      if (item.IsTag(cpCharStyle)) written.insert(static_cast<int32_t>(item.Value));
    }
  }
  // Usual styles are dropped unless they are PlaceholderStyle or a STYLEREF field names them.
  std::erase_if(written, [&](int32_t style) {
    return style < 0 || (!shown.contains(style) && IsUsualCharStyle(GetCharStyleName(style)));
  });
  return written;
}

bool NamesLostStyle(TDocModel& doc, const TField& field) {
  if (!field.IsField(ftStyleRef)) return false;
  const TStyleRefField reference = ParseStyleRefField(doc.Styles, field.Code);
  const bool level = reference.StyleName.size() == 1;  // of headings, which every program has
  // The search through the text comes last, as it may visit each paragraph.
  return reference.StyleIndex < 0 && !level && !HasCharStyle(doc, reference.CharStyle);
}
