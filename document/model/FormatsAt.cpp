// Which character format applies at a place, and which one is common to some ranges.
#include <algorithm>
#include <optional>
#include <utility>

#include "document/model/DocModel.h"
#include "document/model/FieldTypes.h"
#include "document/model/StateFlags.h"

// Text typed behind a hyperlink does not look like the link, nor is it raised behind a note reference: what is special
// about a field's result ends with it, and is taken from the text around.
// In front of the first text, also behind the break that brings it to the top of its column, it looks like this.
TCharFormat TDocModel::GetCharFormatAtOffset(int par, int32_t offset) {
  TPar& p = *Pars[par];
  const bool begins = offset == 0 || (offset < p.Length() - 1 && p.OnlyBreaksBefore(offset));
  TCharFormat format = p.GetPlainFormat(offset + begins);
  if (StateFlags[sfNoFieldResultFormat] || !p.Has(pfFields)) return format;
  if (const TField* dropCap = p.GetDropCap(); dropCap && GetFieldRange(*dropCap).End == TDocPos{par, offset}) {
    format = p.GetPlainFormat(++offset);
  }

  const TField* field = FindFieldAt({par, offset - !begins});
  if (!field) return format;
  const TFragment range = GetFieldRange(*field);
  const TDocPos place{par, offset};
  const bool touches = begins ? range.Start == place && range.End.Par == par : range.End == place;
  if (!touches) return format;

  std::optional<TCharFormat> outside;
  if (!begins && range.Start.Par == par) {
    for (int32_t at = range.Start.Offset; at > 0 && !outside;) {
      const TField* around = FindFieldAt({par, at - 1});
      if (!around) {
        outside = p.GetPlainFormat(at);
        break;
      }
      const TDocPos start = around->Start;
      if (start.Par != par) break;
      at = std::min(at - 1, start.Offset);
    }
  }
  // What is raised in front of a note, an exponent say, goes on behind it only where the text there is raised too.
  const bool isNote = field->Kind == fkNoteRef || field->Kind == fkNoteMark;
  if ((!outside || (isNote && (*outside)[cpVertPos] != vpBaseline)) && range.End.Par == par) {
    for (int32_t at = range.End.Offset; at < p.Length();) {
      const TField* around = FindFieldAt({par, at});
      if (!around) {
        outside = p.GetPlainFormat(at + 1);
        break;
      }
      if (around->End.Par != par) break;
      at = std::max(at + 1, around->End.Offset);
    }
  }
  if (!outside) return format;
  const auto take = [&](TCharProp prop) { format[prop] = (*outside)[prop]; };
  if (isNote) {
    take(cpVertPos);
  } else if (field->IsField(ftSymbol)) {
    take(cpFont);
  } else if (field->IsField(ftHyperlink)) {
    take(cpUnderline);
    take(cpColor);
  }
  return format;
}

TParFormat TDocModel::GetCommonParFormat(const TCompoundFragment& fragments) const {
  std::optional<TParFormat> common;
  for (const TFragment& fragment : fragments) {
    for (int par = fragment.Start.Par; par <= fragment.End.Par; par++) {
      if (IsRowEnd(par)) continue;
      if (!common) {
        common = Pars[par]->Format;
      } else {
        UnsetDifferingParProps(*common, Pars[par]->Format);
      }
    }
  }
  return common.value_or(TParFormat());
}

TCharFormat TDocModel::GetCommonCharFormat(const TCompoundFragment& fragments) {
  std::optional<TCharFormat> common;
  // Ranges mostly follow each other: in the same paragraph the next one is looked for from where the last one began.
  int lastPar = -1;
  TContentPlace lastPlace;
  TCharFormat lastFormat;
  for (const TFragment& fragment : fragments) {
    for (int par = fragment.Start.Par; par <= fragment.End.Par; par++) {
      TPar& p = *Pars[par];
      const int32_t from = par == fragment.Start.Par ? fragment.Start.Offset : 0;
      const int32_t to = par == fragment.End.Par ? fragment.End.Offset : p.Length();
      if (p.Length() == 0 || IsRowEnd(par) || (from == to && !IsFragmentEmpty(fragment))) continue;
      p.Normalize();
      const int32_t first = std::min(from, p.Length() - 1), last = std::max(first, std::min(to, p.Length()) - 1);
      TContentPlace place = p.Content.PlaceBefore(first);
      const bool follows = par == lastPar && lastPlace.Offset <= first && lastPlace.Unit > place.Unit;
      TCharFormat format = follows ? lastFormat : *place.Format;
      if (follows) place = lastPlace;
      int32_t offset = place.Offset;
      auto item = p.Content.From(place).begin();
      for (; offset + item->Length() <= first; ++item) {
        if (item->IsProp()) format[TCharProp(item->Kind)] = static_cast<int32_t>(item->Value);
        offset += item->Length();
      }
      lastPar = par;
      lastPlace.Unit = item->Unit;
      lastPlace.Offset = offset;
      lastFormat = format;
      for (; offset + item->Length() <= last; ++item) {
        if (item->IsProp()) {
          int32_t& value = format[TCharProp(item->Kind)];
          if (value != static_cast<int32_t>(item->Value)) value = Unset;
        }
        offset += item->Length();
      }
      if (common) {
        UnsetDifferingCharProps(*common, format);
      } else {
        common = format;
      }
    }
  }
  return common.value_or(DefaultCharFormat());
}
