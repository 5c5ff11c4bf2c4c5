/*
 * Keeps lists of styles, works out the full format of a style and copies styles from one list to
 * another. Styles refer to each other by index, so deleting and importing must keep BasedOn,
 * NextStyle and the ppStyle in each paragraph format in step with the positions. ResolveFormat
 * follows BasedOn to the root and lays each style's own properties over those of its ancestors.
 * Built-in styles are recognised by name; the shared manager does this and also holds the default
 * sheet, from which a list can take its normal style.
 */
#include "foundation/managers/Styles.h"

#include <algorithm>

#include "foundation/managers/FormatTables.h"
#include "foundation/text/Encoding.h"
#include "foundation/text/StyleNames.h"
#include "foundation/text/Tables.h"
#include "foundation/text/Text.h"
#include "foundation/text/Units.h"

namespace {

// Names are compared by the language's rules, ignoring case. Those in ASCII don't need the rules, which take a
// megabyte once they are loaded.
bool SameName(std::u16string_view a, std::u16string_view b) {
  const auto isAscii = [](char16_t c) { return c < 0x80; };
  const bool plain = std::all_of(a.begin(), a.end(), isAscii) && std::all_of(b.begin(), b.end(), isAscii);
  return plain ? CompareOrdinalW(a, b, true) == 0 : CompareTextW(a, b) == 0;
}

// A paragraph's left edge is where its leftmost line begins: the left indent, less what the first line hangs out.
int32_t Hanging(int32_t firstIndent) { return firstIndent != Unset ? std::min(firstIndent, 0) : 0; }

// Lets own override what a style inherits. An indent that comes alone keeps the other one's place on the page.
void MergeStyleParFormat(TParFormat& format, const TParFormat& own) {
  const int32_t first = own[ppFirstIndent], left = own[ppLeftIndent];
  // Read before OverrideParProps changes format, since the corrections below need the inherited
  // values.
  const int32_t oldFirst = format[ppFirstIndent], oldLeft = format[ppLeftIndent];
  // Here both is also true when neither indent is set; the plain override is enough then, as it is
  // when nothing was inherited.
  const bool both = (first != Unset) == (left != Unset), none = oldFirst == Unset && oldLeft == Unset;
  OverrideParProps(format, own);
  if (both || none) return;
  if (first != Unset) {
    // Inherited indents of -240 and 480 begin at 240. An own first-line indent of 0 makes the left
    // one 480 - 240 - 0 = 240, so the paragraph still begins there.
    if (oldLeft != Unset) format.Set(ppLeftIndent, oldLeft + Hanging(oldFirst) - Hanging(first));
  } else {
    // An own left indent of 720 over an inherited first-line indent of -240 becomes 960, so that
    // the hanging line begins at 720.
    format.Set(ppLeftIndent, left - Hanging(oldFirst));
  }
}

}  // namespace

// --- One style

TStyle::TStyle(const TStyleList& owner) : NextStyle(owner.Count()), owner_(&owner) { ParFormat.Set(ppList, 0); }
// The owner is the list that the copy goes into; BasedOn is looked up there, not in the list of
// the source.
TStyle::TStyle(const TStyleList& owner, const TStyle& source) : owner_(&owner) { Assign(source); }

// The owner stays as it is. BasedOn and NextStyle are copied as bare indices, so they fit only if
// both lists number their styles alike or the caller translates them, as TStyleImport does.
void TStyle::Assign(const TStyle& source) {
  Id = source.Id;
  StoredName = source.StoredName;
  DisplayName = source.DisplayName;
  BasedOn = source.BasedOn;
  NextStyle = source.NextStyle;
  HotKey = source.HotKey;
  CharFormat = source.CharFormat;
  ParFormat = source.ParFormat;
}

bool TStyle::IsLowerCaseBuiltin() const {
  return (Id >= siHeading1 && Id <= siToc9) || (Id >= siFootnoteText && Id <= 44) || Id == 46;
}

// Either output may be null. With FromUnset the records start empty instead of from the defaults,
// so that a value shows that the style or an ancestor sets it.
void TStyle::ResolveFormat(TCharFormat* charFormat, TParFormat* parFormat, int flags) const {
  std::vector<const TStyle*> chain{this};
  // The bound on the length ends the walk even when BasedOn runs in a circle.
  while (chain.back()->BasedOn >= 0 && chain.size() <= static_cast<size_t>(owner_->Count())) {
    chain.push_back((*owner_)[chain.back()->BasedOn]);
  }
  // The root has to come first, so that each style overrides what it is based on.
  std::reverse(chain.begin(), chain.end());

  if (charFormat) {
    *charFormat = flags & FromUnset ? TCharFormat() : DefaultCharFormat();
    for (const TStyle* style : chain) OverrideCharProps(*charFormat, style->CharFormat);
    if (!(flags & KeepLanguage)) (*charFormat)[cpLanguage] = Unset;
  }
  if (!parFormat) return;
  TParFormat& format = *parFormat;
  format = {};
  if (!(flags & FromUnset)) {
    format = DefaultParFormat();
    format.Set(ppWidowControl, 0);
    // Being in a table or collapsed belongs to a paragraph's place; left unset, they change
    // nothing when the result is laid over a paragraph.
    format.Set(ppInTable, Unset);
    format.Set(ppCollapsed, Unset);
  }
  for (const TStyle* style : chain) MergeStyleParFormat(format, style->ParFormat);
  format.Set(ppList, ParFormat[ppList]);  // it is not inherited
  // The indents of the list's level replace the merged ones. An unset level is a negative number,
  // which max turns into level 0.
  if (HasList() && flags & ListIndents && FormatTables) {
    const TParFormat level = FormatTables->GetLevelFormat(ParFormat[ppList], std::max(format[ppListLevel], 0));
    format.Set(ppFirstIndent, level[ppFirstIndent]);
    format.Set(ppLeftIndent, level[ppLeftIndent]);
  }
  if (flags & FromUnset) {
    if (!HasList()) format.Set(ppListLevel, Unset);
  } else {
    if (format[ppOutlineLevel] == Unset) format.Set(ppOutlineLevel, BodyText);
    if (!HasList()) format.Set(ppListLevel, 0);
  }
}

// With showBase, the base's name stands for all that is inherited and the style's own properties
// follow a plus sign; a style without a base is described with the defaults instead.
std::string TStyle::GetDescription(bool showBase) const {
  const bool hasBase = BasedOn >= 0;
  std::string text =
      DescribeFormat(&CharFormat, &ParFormat, "; ", DescribeFrench | (showBase && !hasBase ? DescribeDefaults : 0));
  if (showBase && hasBase) {
    const std::string base = WideToUtf8((*owner_)[BasedOn]->DisplayName);
    text = text.empty() ? base : base + " + " + text;
  }
  if (const std::string key = HotKey && StyleManager->HotKeyToText ? StyleManager->HotKeyToText(HotKey) : "";
      !key.empty()) {
    text += (text.empty() ? "" : "\r\n") + ("Raccourci clavier : " + key);
  }
  return text;
}

// --- The list

void TStyleList::Assign(const TStyleList& source) {
  // Clearing the list would otherwise destroy the very styles to be copied.
  if (&source == this) return;
  styles_.clear();
  for (const auto& style : source.styles_) styles_.push_back(std::make_unique<TStyle>(*this, *style));
}

TStyle* TStyleList::AddStyle(std::unique_ptr<TStyle> style) {
  // Before the push, Count() is the index that the style is about to get.
  style->ParFormat.Set(ppStyle, Count());
  styles_.push_back(std::move(style));
  return styles_.back().get();
}

// Styles based on the deleted one pass to its base, and those that named it as the next style are
// followed by themselves.
void TStyleList::DeleteStyle(int index) {
  const int base = (*this)[index]->BasedOn;
  for (int i = 0; i < Count(); i++) {
    TStyle& style = *(*this)[i];
    if (style.BasedOn == index) style.BasedOn = base;
    if (style.NextStyle == index) style.NextStyle = i;
    // Must come after the redirection, to shift the new indices too: if style 3 is deleted and was
    // based on 5, its dependents get 5 and then 4, where that base ends up.
    if (style.BasedOn > index) style.BasedOn--;
    if (style.NextStyle > index) style.NextStyle--;
  }
  styles_.erase(styles_.begin() + index);
  for (int i = index; i < Count(); i++) (*this)[i]->ParFormat.Set(ppStyle, i);
}

// Searches from the end, so the last match wins; without a match the index runs down to -1.
template <class TTest>
int TStyleList::LastWhere(TTest test) const {
  int index = Count() - 1;
  while (index >= 0 && !test(*(*this)[index])) index--;
  return index;
}

int TStyleList::IndexOfId(int32_t id) const {
  return LastWhere([id](const TStyle& style) { return style.Id == id; });
}
int TStyleList::IndexOfHotKey(uint32_t hotKey) const {
  return LastWhere([hotKey](const TStyle& style) { return style.HotKey == hotKey; });
}
// Compares the style's own properties, so a level that is merely inherited doesn't count.
int TStyleList::IndexOfListLevel(int32_t list, int32_t level) const {
  return LastWhere([list, level](const TStyle& style) {
    return style.ParFormat[ppList] == list && style.ParFormat[ppListLevel] == level;
  });
}
int TStyleList::IndexOfName(std::u16string_view name) const {
  return LastWhere([name](const TStyle& style) { return SameName(style.StoredName, name); });
}
int TStyleList::IndexOfDisplayName(std::u16string_view name) const {
  return LastWhere([name](const TStyle& style) { return SameName(style.DisplayName, name); });
}
// Stored names go first, so a style that is only displayed under a name can't hide the one stored
// under it.
int TStyleList::FindStyle(std::u16string_view name) const {
  const int index = IndexOfName(name);
  return index >= 0 ? index : IndexOfDisplayName(name);
}

// The nearest ancestor comes first. The bound on the size ends the walk in a circle.
std::vector<int> TStyleList::GetAncestors(int index) const {
  std::vector<int> ancestors;
  for (int base = (*this)[index]->BasedOn; base >= 0 && ancestors.size() < styles_.size();
       base = (*this)[base]->BasedOn) {
    ancestors.push_back(base);
  }
  return ancestors;
}

// Each dependent is followed by its own dependents. The recursion has no bound, so it needs a list
// without circles, as CutCircles leaves it.
std::vector<int> TStyleList::GetDependents(int index, bool recursive) const {
  std::vector<int> dependents;
  for (int i = Count() - 1; i >= 0; i--) {
    if ((*this)[i]->BasedOn != index) continue;
    dependents.push_back(i);
    if (!recursive) continue;
    const std::vector<int> further = GetDependents(i, true);
    dependents.insert(dependents.end(), further.begin(), further.end());
  }
  return dependents;
}

// A base that descends from the style would close a circle. The present base is refused as well,
// since it would change nothing; -1 is accepted for a style that has a base.
bool TStyleList::CanBaseOn(int index, int base) const {
  if (base == index || base == (*this)[index]->BasedOn) return false;
  const std::vector<int> dependents = GetDependents(index, true);
  return std::find(dependents.begin(), dependents.end(), base) == dependents.end();
}

std::u16string TStyleList::MakeUniqueName() const {
  for (int number = 1;; number++) {
    const std::u16string name = Utf8ToWide("Style " + std::to_string(number));
    if (FindStyle(name) < 0) return name;
  }
}

// Gives one level per style of the list, 0 for those not mentioned, or an empty vector when no
// entry is usable. A name without a number counts as level 1: "Intro,Part,2" puts Intro at 1 and
// Part at 2.
std::vector<int> TStyleList::ParseLevelStyles(std::u16string_view text) const {
  std::vector<std::u16string> entries(1);
  for (const char16_t c : text) {
    if (c == u',') {
      entries.emplace_back();
    } else {
      entries.back() += c;
    }
  }
  for (std::u16string& entry : entries) TrimSpacesW(entry);
  std::vector<int> levels(styles_.size());
  bool found = false;
  for (size_t i = 0; i < entries.size(); i++) {
    const int index = FindStyle(entries[i]);
    const int given = i + 1 < entries.size() ? StrToIntDefW(entries[i + 1], -1) : -1;
    // The number is used up even if it proves out of range below; otherwise it would be read as
    // the next name.
    if (given >= 0) i++;
    const int level = given >= 0 ? given : 1;
    if (level < 1 || level > 9 || index < 0) continue;
    const int32_t id = (*this)[index]->Id;
    if ((id >= siToc1 && id <= siToc9) || id == siTocTitle) continue;
    int& own = levels[static_cast<size_t>(index)];
    if (own == 0) own = level;  // the first mention of a style wins
    found = true;
  }
  return found ? levels : std::vector<int>();
}

// The first holder of a name or a hot key keeps it; later ones get a new name or lose the key.
void TStyleList::Normalize() {
  for (int i = 0; i < Count(); i++) {
    TStyle& style = *(*this)[i];
    const auto earlier = [&](auto same) {
      return std::any_of(styles_.begin(), styles_.begin() + i, [&](const auto& other) { return same(*other); });
    };
    if (style.StoredName.empty() ||
        earlier([&](const TStyle& other) { return SameName(other.StoredName, style.StoredName); })) {
      // MakeUniqueName looks through the whole list, so the new name doesn't meet that of a later
      // style either.
      style.StoredName = style.DisplayName = MakeUniqueName();
    }
    // Styles without a key share 0, for which this changes nothing.
    if (earlier([&](const TStyle& other) { return other.HotKey == style.HotKey; })) style.HotKey = 0;
  }
}

void TStyleList::CutCircles() {
  for (int i = 0; i < Count(); i++) {
    TStyle& style = *(*this)[i];
    // Every index is brought into range before the second loop, which uses BasedOn to walk the
    // list.
    if (style.BasedOn < -1 || style.BasedOn >= Count()) style.BasedOn = -1;
    if (style.NextStyle < 0 || style.NextStyle >= Count()) style.NextStyle = i;
  }
  for (int i = 0; i < Count(); i++) {
    // Without a circle the walk leaves the list after at most Count() steps. A style that only
    // leads into a circle loses its base too if it is reached before the circle is cut.
    int steps = 0, index = i;
    while (index >= 0 && steps <= Count()) index = (*this)[index]->BasedOn, steps++;
    if (index >= 0) (*this)[i]->BasedOn = -1;  // the walk would never end
  }
}

// --- Import

// One run of TStyleList::ImportStyles. Copied styles keep the indices of the source in BasedOn and NextStyle until
// these are translated by importing what they name.
class TStyleImport {
 public:
  // Without an Ask function no question is put, and MayReplace agrees to everything.
  TStyleImport(TStyleList& target, TImportStylesInfo& info) : target_(target), info_(info), asking_(info.Ask) {}

  bool Run() {
    for (size_t i = 0; i < info_.Requested.size() && !cancelled_; i++) Import(info_.Requested[i], true);
    info_.Requested.clear();
    return !cancelled_;
  }

 private:
  // Returns the target's index for a style of the source, copying it when its name is new there.
  // An existing one is overwritten only if it was requested itself; as a base or next style it is
  // used as it stands.
  int Import(int sourceIndex, bool requested) {
    const TStyle& source = *info_.Source[sourceIndex];
    int index = target_.IndexOfName(source.StoredName);
    if (index < 0) {
      index = target_.Count();
      // A style that came in as another's base and is requested later in the same run is thus
      // neither asked about nor copied again.
      visited_.push_back(index);
      target_.AddStyle(std::make_unique<TStyle>(target_, source));
    } else if (requested && info_.ReplaceExisting && !keepAll_ && !WasVisited(index) && MayReplace(source)) {
      visited_.push_back(index);
      target_[index]->Assign(source);
      // Assign brought along the source's index, which means another place here.
      target_[index]->ParFormat.Set(ppStyle, index);
    } else {
      return index;
    }
    info_.Imported.push_back(index);
    // The style is in the target by now, so links that lead back to it find its name and end the
    // recursion.
    if (source.BasedOn >= 0) {
      const int base = Import(source.BasedOn, false);
      target_[index]->BasedOn = base;
    }
    if (source.NextStyle >= 0) {
      const int next = Import(source.NextStyle, false);
      target_[index]->NextStyle = next;
    }
    return index;
  }

  bool WasVisited(int index) const { return std::find(visited_.begin(), visited_.end(), index) != visited_.end(); }

  // Comes last in the condition in Import, so the question is put only for styles that would
  // really be replaced. After raNoToAll, keepAll_ stops Import before it gets here.
  bool MayReplace(const TStyle& source) {
    if (!asking_) return true;
    const TReplaceAnswer answer = info_.Ask(source.DisplayName);
    if (answer == raYesToAll || answer == raNoToAll) asking_ = false;
    keepAll_ = answer == raNoToAll;
    cancelled_ = answer == raCancel;
    return answer == raYes || answer == raYesToAll;
  }

  TStyleList& target_;
  TImportStylesInfo& info_;
  std::vector<int> visited_;
  bool asking_, keepAll_ = false, cancelled_ = false;
};

bool TStyleList::ImportStyles(TImportStylesInfo& info) {
  // The run changes a copy, so that cancelling halfway leaves this list untouched.
  TStyleList work(*this);
  if (!TStyleImport(work, info).Run()) {
    info.Imported.clear();
    return false;
  }
  for (int i = 0; i < work.Count(); i++) {
    // An import neither removes nor moves styles, so equal indices mean the same style. Assigning
    // in place keeps pointers to the existing styles valid.
    if (i < Count()) {
      (*this)[i]->Assign(*work[i]);
    } else {
      AddStyle(std::make_unique<TStyle>(*this, *work[i]));
    }
  }
  // Comes before Normalize because it rewrites stored names: the French and the English name of
  // one built-in style become equal, and the later style then has to be renamed.
  StyleManager->IdentifyBuiltinStyles(*this);
  CutCircles();
  Normalize();
  return !info.Imported.empty();
}

// --- The manager

std::unique_ptr<TStyleManager> StyleManager;

TStyleManager::TStyleManager() {
  const auto add = [this](int32_t id, const TCharFormat& charFormat, const TParFormat& parFormat, int basedOn = -1) {
    TStyle* style = DefaultSheet.NewStyle();
    style->StoredName = Utf8ToWide(BuiltinStyleNamesEn[id]);
    style->BasedOn = basedOn;
    // Properties that the given lists don't mention are Unset and leave alone what NewStyle has
    // put in.
    OverrideCharProps(style->CharFormat, charFormat);
    OverrideParProps(style->ParFormat, parFormat);
    return style;
  };
  // Must be added first: the styles below are based on index 0, and EnsureNormalStyle requests
  // that index.
  add(siNormal, {{cpFont, LabelCharFormat()[cpFont]}, {cpSize, 20}}, {});
  for (int n = 0; n < 9; n++) add(siHeading1 + n, {}, {{ppOutlineLevel, n}, {ppListLevel, n}}, 0)->NextStyle = 0;
  add(siHeader, {}, {}, 0);
  add(siFooter, {}, {}, 0);
  add(siTocTitle, {{cpSize, 24}, {cpBold, 1}}, {{ppAlignment, paCenter}, {ppKeepWithNext, 1}, {ppSpaceBefore, 120}});
  for (int n = 0; n < 9; n++) add(siToc1 + n, {}, {{ppLeftIndent, n * 240}});
  for (int n = 0; n < 9; n++) {
    // The first level begins at 480 - 240 = 240 twips, and each further one 240 twips later.
    add(siIndex1 + n, {}, {{ppFirstIndent, -240}, {ppLeftIndent, (n + 2) * 240}, {ppWidowControl, 1}}, 0);
  }
  add(siIndexHeading, {{cpBold, 1}},
      {{ppAlignment, paCenter}, {ppKeepWithNext, 1}, {ppSpaceBefore, 144}, {ppSpaceAfter, 72}}, 0);
  add(siFootnoteText, {{cpSize, 20}}, {}, 0);
  add(siEndnoteText, {{cpSize, 20}}, {}, 0);
  // So far the styles have only their stored names from here; this adds the ids and the French
  // display names.
  IdentifyBuiltinStyles(DefaultSheet);
}

void TStyleManager::IdentifyBuiltinStyles(TStyleList& list) const {
  if (SuspendIdentify) return;
  for (int i = 0; i < list.Count(); i++) {
    TStyle& style = *list[i];
    style.Id = BuiltinStyleByFrenchName(style.StoredName);
    if (style.Id < 0) style.Id = BuiltinStyleByEnglishName(style.StoredName);
    if (style.Id < 0) {
      // A translated name that another style of the list already bears is not used, so that the
      // two are not shown alike.
      const std::u16string_view french = FrenchNameOfWordStyle(style.StoredName);
      style.DisplayName = french.empty() || list.IndexOfName(french) >= 0 ? style.StoredName : french;
      continue;
    }
    style.StoredName = Utf8ToWide(BuiltinStyleNamesEn[style.Id]);
    style.DisplayName = Utf8ToWide(BuiltinStyleNamesFr[style.Id]);
    // Heading ids count from 1, outline levels from 0.
    if (style.IsHeading()) style.ParFormat.Set(ppOutlineLevel, style.Id - 1);
  }
}

// A list that lacks the name of the default sheet's first style gets a copy at its end, so the
// normal style need not have index 0 there.
void TStyleManager::EnsureNormalStyle(TStyleList& list) const {
  TImportStylesInfo info(DefaultSheet);
  info.Requested = {0};
  list.ImportStyles(info);
}
