#include "formats/paste/StylesThatMeet.h"

#include <algorithm>
#include <numeric>
#include <set>

#include "document/model/ParKinds.h"
#include "editing/formatting/ForeignStyles.h"
#include "formats/paste/Adoption.h"
#include "foundation/managers/Fonts.h"
#include "foundation/text/Text.h"

namespace {

// What was inserted before may have brought its own page breaks along.
bool IsUsed(const TDocFiles& doc, int style, int32_t breaks) {
  for (int par = 0; par < doc.Pars.Count(); par++) {
    const TParFormat& format = doc.Pars[par]->Format;
    if (format[ppStyle] == style && format[ppPageBreakBefore] == breaks) return true;
  }
  return false;
}

bool HasTextOfStyle(const TDocFiles& doc, int style) {
  for (int par = 0; par <= doc.GetStoryEnd(stMainText); par++) {
    if (doc.Pars[par]->Format[ppStyle] == style) return true;
  }
  return false;
}

// Whether a style says something itself, or takes it from the ordinary text.
template <class TProp>
bool SaysItself(const TStyle& style, TProp prop) {
  const auto says = [&](const TStyle& each) {
    if constexpr (std::is_same_v<TProp, TCharProp>)
      return each.CharFormat[prop] != Unset;
    else
      return each.ParFormat[prop] != Unset;
  };
  const TStyleList& styles = style.Owner();
  return says(style) || std::ranges::any_of(styles.GetAncestors(style.ParFormat[ppStyle]), [&](int base) {
           return styles[base]->Id != siNormal && says(*styles[base]);
         });
}

// Other programs have a style of its own for it.
bool IsOfOrdinaryText(const TStyle& style) {
  return style.Id == siNormal || CompareTextW(style.StoredName, u"Body Text") == 0;
}

bool IsOrdinaryText(const TPar& par) {
  const TStyle* style = par.GetStyle();
  return (!style || IsOfOrdinaryText(*style)) && !par.Format[ppInTable];
}

// As the ordinary text of a document looks, whatever its style says: its longest paragraph tells. Where a clause comes
// without any, only the letters are known: its own.
struct TOrdinaryLook {
  TCharFormat Chars;
  TParFormat Par;
};

TOrdinaryLook GetOrdinaryLook(const TDocFiles& doc) {
  TPar *ordinary = nullptr, *other = nullptr;
  for (int i = 0; i <= doc.GetStoryEnd(stMainText); i++) {
    TPar* par = doc.Pars[i];
    TPar*& longest = IsOrdinaryText(*par) ? ordinary : other;
    if (!IsHeading(*par) && par->Length() > (longest ? longest->Length() : 1)) longest = par;
  }
  const auto charsOf = [](TPar& par) { return par.GetPlainFormat(par.Length() / 2); };
  if (ordinary) return {charsOf(*ordinary), ordinary->Format};
  TOrdinaryLook look;
  for (const TCharProp prop : {cpFont, cpSize}) look.Chars[prop] = other ? charsOf(*other)[prop] : Unset;
  return look;
}

// Two styles that look as the ordinary text of their documents go on doing so, but headings stand above it.
struct TOrdinaryLooks {
  TOrdinaryLook Here, There;
  bool Follows = false;  // the text here looks as that there, too

  void LeaveTo(TCharFormat& wanted, TParFormat& wantedPar, const TStyle& style, const TStyle& other) const {
    if (style.IsHeading() || Follows) return;
    TCharFormat chars;
    TParFormat par;
    style.ResolveFormat(&chars, &par);
    const auto leave = [&](auto prop, int32_t own, int32_t here, int32_t theirs, int32_t there) {
      return (!SaysItself(style, prop) || own == here) && (!SaysItself(other, prop) || theirs == there);
    };
    for (int i = 0; i < CharPropCount; i++) {
      const auto prop = TCharProp(i);
      if (leave(prop, chars[prop], Here.Chars[prop], wanted[prop], There.Chars[prop])) wanted[prop] = Unset;
    }
    for (int i = 0; i < ParPropCount; i++) {
      const auto prop = TParProp(i);
      if (leave(prop, par[prop], Here.Par[prop], wantedPar[prop], There.Par[prop])) wantedPar.Set(prop, Unset);
    }
  }
};

// The chosen styles, with their text, look as those of the same names among the models, but for what was formatted by
// hand. Ordinary text may keep its look; page breaks follow rules of their own, and numbers do unless they are taken,
// too.
void MatchStyles(TDocFiles& doc, const TStyleList& models, const TChosenStyles& isChosen, const TOrdinaryLooks& looks,
                 bool withNumbers = false) {
  TStyleChange change(doc.Styles);
  std::vector<int> basesFirst(static_cast<size_t>(doc.Styles.Count()));
  std::iota(basesFirst.begin(), basesFirst.end(), 0);
  std::ranges::stable_sort(basesFirst, {}, [&](int index) { return doc.Styles.GetAncestors(index).size(); });
  for (const int index : basesFirst) {
    TStyle& style = *change.Styles[index];
    const int model = models.FindStyle(style.StoredName);
    const bool isOrdinary = style.Id == siNormal || (IsOfOrdinaryText(style) && !withNumbers);
    if ((isOrdinary && !looks.Follows) || model < 0 || !isChosen(style)) continue;
    TCharFormat chars, wanted;
    TParFormat par, wantedPar;
    style.ResolveFormat(&chars, &par);
    models[model]->ResolveFormat(&wanted, &wantedPar);
    UnsetEqualCharProps(wanted, chars);
    UnsetEqualParProps(wantedPar, par);
    looks.LeaveTo(wanted, wantedPar, style, *models[model]);
    for (const TParProp prop : {ppStyle, ppPageBreakBefore}) wantedPar.Set(prop, Unset);
    if (!withNumbers && (style.HasList() || models[model]->HasList())) {
      for (const TParProp prop : {ppFirstIndent, ppLeftIndent}) wantedPar.Set(prop, Unset);
    }
    const bool takesNumber = withNumbers && wantedPar[ppList] != Unset;
    if (!takesNumber) wantedPar.Set(ppList, Unset);
    wantedPar.Set(ppListLevel, takesNumber ? models[model]->ParFormat[ppListLevel] : Unset);
    if (wanted.IsClear() && wantedPar.IsClear()) continue;
    OverrideCharProps(style.CharFormat, wanted);
    OverrideParProps(style.ParFormat, wantedPar);
    change.Changed(index);
  }
  if (!change.ChangedStyles.empty()) doc.ModifyStyles(std::move(change));
}

// Text takes the look of a document of whose own some looks as its styles say. Where somebody has given all of
// it another look by hand, they know nothing of that.
bool LooksAsStyled(const TDocFiles& doc) {
  const int normal = doc.Styles.IndexOfId(siNormal);
  if (normal < 0) return false;
  TCharFormat said;
  doc.Styles[normal]->ResolveFormat(&said, nullptr);
  bool hasText = false;
  for (int i = 0; i <= doc.GetStoryEnd(stMainText); i++) {
    if (!IsOrdinaryText(*doc.Pars[i]) || doc.Pars[i]->Length() < 2) continue;
    const TCharFormat& shown = doc.Pars[i]->GetPlainFormat(1);
    if (shown[cpFont] == said[cpFont] && shown[cpSize] == said[cpSize]) return true;
    hasText = true;
  }
  return !hasText;
}

// Cells, notes and headers have their lines closer than the text, whatever the styles say: other programs leave that to
// the style of a table. Where nobody has changed them by hand, lines that come to one stand as those at the place. A
// table that comes between paragraphs keeps its own.
std::vector<TParFormat> GetLinesForPlace(const TDoc& content, const TPar* place) {
  constexpr std::pair<TParProp, TParProp> Distances[] = {
      {ppSpaceBefore, ppSpaceBefore}, {ppSpaceAfter, ppSpaceAfter}, {ppLineSpacing, ppLineSpacingMultiple}};
  std::vector<TParFormat> said(static_cast<size_t>(content.Styles.Count())), lines;
  for (size_t i = 0; i < said.size(); i++) content.Styles[static_cast<int>(i)]->ResolveFormat(nullptr, &said[i]);
  for (int par = 0; par <= content.GetStoryEnd(stMainText); par++) {
    const TParFormat &own = content.Pars[par]->Format, &style = said[static_cast<size_t>(own[ppStyle])];
    lines.emplace_back();
    if (content.IsRowEnd(par) || (!place && !content.IsInTable(par))) continue;
    for (const auto& [prop, mode] : Distances) {
      const bool byHand = own[prop] != style[prop] || own[mode] != style[mode];
      for (const TParProp each : {prop, mode}) lines.back().Set(each, (byHand || !place ? own : place->Format)[each]);
    }
  }
  return lines;
}

}  // namespace

TChosenStyles FindOpenStyles(TDocFiles& doc, bool oneOfSeveral) {
  const bool isEmpty = ReplacesAll(doc);
  if (!isEmpty && !oneOfSeveral) return [](const TStyle&) { return false; };
  return [&doc, isEmpty, models = static_cast<TDocEditing&>(doc).LoadTemplateStyles()](const TStyle& style) {
    const TStyleList& styles = doc.Styles;
    const int own = styles.FindStyle(style.StoredName), model = models.FindStyle(style.StoredName);
    if (own < 0 || model < 0 || (!isEmpty && HasTextOfStyle(doc, own))) return false;
    TCharFormat chars, usual;
    TParFormat par, usualPar;
    styles[own]->ResolveFormat(&chars, &par);
    models[model]->ResolveFormat(&usual, &usualPar);
    return chars == usual && par == usualPar;
  };
}

void FollowPageBreaks(const TDocFiles& doc, TDoc& content) {
  const auto breaks = [](const TStyle& style) {
    TParFormat format;
    style.ResolveFormat(nullptr, &format);
    return format[ppPageBreakBefore];
  };
  for (int own = 0; own < content.Styles.Count(); own++) {
    const int here = doc.Styles.FindStyle(content.Styles[own]->StoredName);
    if (here < 0) continue;
    const int32_t before = breaks(*content.Styles[own]), now = breaks(*doc.Styles[here]);
    if (before == now || (before == 1 && !IsUsed(doc, here, now))) continue;
    for (int par = 0; par <= content.GetStoryEnd(stMainText); par++) {
      TParFormat& format = content.Pars[par]->Format;
      if (format[ppStyle] != own || format[ppPageBreakBefore] != before || content.IsInTable(par)) continue;
      format.Set(ppPageBreakBefore, now);
    }
  }
}

void StayOnPage(TDoc& content) {
  for (int par = 0; par <= content.GetStoryEnd(stMainText); par++) {
    if (!content.IsInTable(par)) content.Pars[par]->Format.Set(ppPageBreakBefore, 0);
  }
}

void FollowStyles(TDocFiles& doc, TDoc& content, bool oneOfSeveral, const TPar* place) {
  const std::vector<TParFormat> lines = GetLinesForPlace(content, place);
  const TChosenStyles isOpen = FindOpenStyles(doc, oneOfSeveral);
  const TOrdinaryLooks looks{GetOrdinaryLook(content), GetOrdinaryLook(doc), LooksAsStyled(doc)};
  MatchStyles(
      content, doc.Styles, [&](const TStyle& style) { return !isOpen(style); }, looks);
  for (int par = 0; par <= content.GetStoryEnd(stMainText); par++) {
    OverrideParProps(content.Pars[par]->Format, lines[static_cast<size_t>(par)]);
  }
}

void TakeLooks(TDocFiles& doc, const TDoc& content, bool isFile, bool oneOfSeveral) {
  if (!ReplacesAll(doc) && !oneOfSeveral) return;
  std::set<int32_t> lists;
  bool hasHeadings = false;
  for (int i = 0; i < content.Styles.Count(); i++) {
    if (!HasTextOfStyle(content, i)) continue;
    if (content.Styles[i]->HasList()) lists.insert(content.Styles[i]->ParFormat[ppList]);
    hasHeadings |= content.Styles[i]->IsHeading();
  }
  const auto isMeant = [&, isOpen = FindOpenStyles(doc, oneOfSeveral)](const TStyle& style) {
    const int own = content.Styles.FindStyle(style.StoredName);
    const bool isLevel = lists.contains(content.Styles[own]->ParFormat[ppList]) || (hasHeadings && style.IsHeading());
    return (isLevel || HasTextOfStyle(content, own)) && isOpen(style);
  };
  MatchStyles(doc, WithOwnLists(doc, content.Styles), isMeant, {.Follows = isFile}, true);
}

void TakeLettersOfPlace(TDoc& content, const TCharFormat& place) {
  const int normal = content.Styles.IndexOfId(siNormal);
  const TRegFont* face = TRegFont::FromHandle(static_cast<uint32_t>(place[cpFont]));
  if (normal < 0 || !face || face->Symbol) return;
  TStyleChange change(content.Styles);
  for (const TCharProp prop : {cpFont, cpSize}) change.Styles[normal]->CharFormat[prop] = place[prop];
  change.Changed(normal);
  content.ModifyStyles(std::move(change));
}

void KeepWordsWhole(const TStyleList& styles, TDoc& content, bool always) {
  std::vector<bool> whole;
  for (int own = 0; own < content.Styles.Count(); own++) {
    TParFormat format;
    const int here = std::max(0, styles.FindStyle(content.Styles[own]->StoredName));
    if (here < styles.Count()) styles[here]->ResolveFormat(nullptr, &format);
    whole.push_back(always || format[ppNoHyphenation] == 1);
  }
  for (int i = 0; i < content.Pars.Count(); i++) {
    TParFormat& format = content.Pars[i]->Format;
    if (whole[static_cast<size_t>(format[ppStyle])]) format.Set(ppNoHyphenation, 1);
  }
}
