/*
 * Finds the names of styles and bookmarks in field codes and puts others in their place. Two
 * tables say for each field type where its name stands; GetName reads it there and PutName
 * replaces it, leaving the rest of the code as it was. Hyperlinks and shape anchors aren't in the
 * tables: they name a bookmark by an anchor without a target, and are handled apart.
 */
#include "editing/fields/NamesInFields.h"

#include <algorithm>

#include "document/model/FieldCodes.h"
#include "document/model/FieldTypes.h"
#include "editing/DocEditing.h"
#include "editing/undo/StyleChange.h"
#include "foundation/text/Text.h"

namespace {

// Where a field names one: behind a switch, or else in its first argument.
struct TNamePlace {
  TFieldType Type;
  std::u16string_view Switch;
};
constexpr TNamePlace StylePlaces[] = {{ftStyleRef, u""}, {ftToc, u"\\t"}};
// The first entry has to keep its empty switch, because FindBookmarkPlace also returns it for SET
// and ASK.
constexpr TNamePlace BookmarkPlaces[] = {{ftPageRef, u""}, {ftRef, u""},      {ftNoteRef, u""},
                                         {ftXE, u"\\r"},   {ftIndex, u"\\b"}, {ftToc, u"\\b"}};

using TRename = std::function<std::u16string(const std::u16string&)>;

std::u16string GetName(const TField& field, std::u16string_view behind) {
  const std::vector<std::u16string> arguments = SplitFieldCode(field.Code);
  auto named = std::ranges::find_if(
      arguments, [&](const auto& each) { return behind.empty() ? !each.starts_with(u'\\') : each == behind; });
  // Behind a switch, the name is the argument that follows it. A switch that comes last names
  // nothing, and the result is empty.
  if (named == arguments.end() || (!behind.empty() && ++named == arguments.end())) return {};
  return *named;
}

// The code with another name there.
std::u16string PutName(const TField& field, std::u16string_view behind, const std::u16string& name) {
  const std::u16string named = GetName(field, behind), before = EscapeFieldArg(named);
  std::u16string code = field.Code;
  // The search starts at the switch, or at the first space, so that it can't hit the field type:
  // in "REF REF" it finds the second word, at 4.
  const size_t at = named.empty() ? code.npos : code.find(before, code.find(behind.empty() ? u" " : behind));
  if (name == named || at == code.npos) return code;
  // If no space stands in front, the name is within quotes already and is just escaped; otherwise
  // quotes are added where the new name needs them.
  const bool quoted = code[at - 1] != u' ';
  return code.replace(at, before.size(), quoted ? EscapeFieldArg(name) : QuoteIfNeeded(name));
}

void Rename(TDocEditing& doc, TField& field, std::u16string_view behind, const TRename& rename) {
  const std::u16string named = GetName(field, behind);
  const std::u16string code = named.empty() ? field.Code : PutName(field, behind, rename(named));
  // A field whose code stays the same isn't edited.
  if (code != field.Code) doc.EditField(field, code);
}

// Also of those that store something in a bookmark; null when the field names none.
const TNamePlace* FindBookmarkPlace(const TField& field) {
  if (field.Kind != fkField) return nullptr;
  const auto place = std::ranges::find(BookmarkPlaces, field.Type, &TNamePlace::Type);
  if (place != std::end(BookmarkPlaces)) return place;
  const std::string type = field.GetTypeName();
  return type == "SET" || type == "ASK" ? &BookmarkPlaces[0] : nullptr;
}

bool IsLink(const TField& field) { return field.IsField(ftHyperlink) || field.Kind == fkShapeAnchor; }

TList<TField*> CollectAll(TDocEditing& doc, TFieldType type) {
  return doc.CollectFields(TFragment{{0, 0}, doc.GetParEndPos(doc.Pars.Count() - 1)}, fkField, type);
}

void RenameAll(TDocEditing& doc, std::span<const TNamePlace> places, const TRename& rename) {
  for (const auto& [type, behind] : places) {
    for (TField* field : CollectAll(doc, type)) Rename(doc, *field, behind, rename);
  }
}

}  // namespace

void RenameStylesInFields(TDocEditing& doc, const TStyleList& old, const TStyleChange& change) {
  if (change.NewNames.empty()) return;
  // If "Résumé" is now "Bilan", the example becomes "Titre 1,1,Bilan,2". A number passes through
  // because no style has that name.
  RenameAll(doc, StylePlaces, [&](std::u16string_view list) {  // "Titre 1,1,Résumé,2": the levels between them stay
    std::u16string names;
    // The last piece ends at the size of the list, which puts the next start beyond it and ends
    // the loop.
    for (size_t start = 0, end; start <= list.size(); start = end + 1) {
      end = std::min(list.find_first_of(u",;", start), list.size());
      std::u16string name(list.substr(start, end - start));
      TrimSpacesW(name);
      // The codes still hold the old names, so they are looked up in the list from before the
      // change.
      const int index = old.FindStyle(name);
      const bool renamed = index >= 0 && change.NewNames.contains(old[index]->StoredName);
      // The name was trimmed for the lookup alone: a piece that isn't renamed goes back with its
      // spaces.
      names += renamed ? change.NameNow(*old[index]) : list.substr(start, end - start);
      if (end < list.size()) names += list[end];
    }
    return names;
  });
}

void RenameBookmarkInFields(TDocEditing& doc, const std::u16string& old, const std::u16string& name) {
  // A result of 0 means equal, so any other name is returned as it was.
  RenameAll(doc, BookmarkPlaces, [&](const std::u16string& each) { return CompareTextW(each, old) ? each : name; });
}

bool IsRangeOfField(TDocEditing& doc, const std::u16string& bookmark) {
  return std::ranges::any_of(BookmarkPlaces, [&](const TNamePlace& place) {
    const auto names = [&](const TField* field) { return CompareTextW(GetName(*field, place.Switch), bookmark) == 0; };
    // Only names behind a switch count; a bookmark in the first argument is what the field refers
    // to, not its range.
    return !place.Switch.empty() && std::ranges::any_of(CollectAll(doc, place.Type), names);
  });
}

std::u16string GetTargetName(const TField& field) {
  if (IsLink(field)) {
    const THyperlink link = ParseHyperlinkField(field.Code);
    // With a target, the anchor belongs to another document and names no bookmark here.
    return link.Target.empty() ? link.Anchor : u"";
  }
  const TNamePlace* place = FindBookmarkPlace(field);
  return place ? GetName(field, place->Switch) : u"";
}

std::u16string CodeWithTarget(const TField& field, const std::u16string& name) {
  // Call this only for a field from which GetTargetName got a name: FindBookmarkPlace gives null
  // for one that has no place for a bookmark.
  if (!IsLink(field)) return PutName(field, FindBookmarkPlace(field)->Switch, name);
  THyperlink link = ParseHyperlinkField(field.Code);
  link.Anchor = name;
  return BuildHyperlinkField(link);
}

std::set<std::u16string> CollectBookmarksInFields(TDocEditing& doc) {
  std::set<std::u16string> names;
  for (const auto& [type, behind] : BookmarkPlaces) {
    // Names are kept in lower case, so look them up that way. A field that names nothing adds an
    // empty string.
    for (const TField* field : CollectAll(doc, type)) names.insert(LowerCaseW(GetName(*field, behind)));
  }
  for (const TField* link : CollectAll(doc, ftHyperlink)) {
    if (const THyperlink parts = ParseHyperlinkField(link->Code); parts.Target.empty())
      names.insert(LowerCaseW(parts.Anchor));
  }
  return names;
}
