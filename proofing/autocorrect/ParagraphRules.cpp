// The rules that make something else of a whole paragraph: an item of a list, a table, a horizontal rule.
#include <algorithm>
#include <map>
#include <optional>

#include "document/model/FieldCodes.h"
#include "document/model/FieldTypes.h"
#include "document/model/StateFlags.h"
#include "editing/Actions.h"
#include "editing/formatting/Lists.h"
#include "foundation/managers/Fonts.h"
#include "foundation/managers/Tabs.h"
#include "foundation/text/Tables.h"
#include "foundation/text/Text.h"
#include "platform/Nls.h"
#include "proofing/autocorrect/Autocorrect.h"
#include "proofing/autocorrect/Rules.h"
#include "proofing/spelling/Spellchecker.h"

using namespace std::string_view_literals;

TAutoformatModels AutoformatModels;

namespace {

// Behind a dash, a no-break space belongs to what somebody says.
bool IsGap(char16_t c) { return c == scTab || c == u' '; }

// --- Lists

// The list that an item gets, with the level and indents of another item that it follows.
struct TListToBe {
  TAutoList* List;
  std::optional<TParFormat> Followed;
};
using TProposal = TTypedListNumber::TProposal;
using TListMaker = std::function<TListToBe()>;

std::vector<const TAutoList*> Models(TListKind kind) {
  return AutoformatModels.Lists ? AutoformatModels.Lists(kind) : std::vector<const TAutoList*>();
}

// The list that is like a model with a changed first level. Equal bullets make one list; numbers begin anew.
TListMaker ListLike(TDocEditing& doc, const TAutoList& model, std::function<void(TListLevel&)> change) {
  return [&doc, &model, change = std::move(change)]() -> TListToBe {
    TAutoList wanted;
    wanted.AssignWithPictures(model, doc);
    wanted.Levels[0].NoRestart = false;
    change(wanted.Levels[0]);
    for (auto list = doc.AutoLists.rbegin(); list != doc.AutoLists.rend(); ++list) {
      if (!(*list)->Equals(wanted) || doc.IsStyleList(**list)) continue;
      if (wanted.IsBulletLevel(0) || doc.CollectListParagraphs(**list, 0, doc.Pars.Count() - 1).empty())
        return {list->get(), {}};
    }
    TAutoList& made = *doc.NewAutoList();
    made.AssignLevels(wanted);
    return {&made, {}};
  };
}

TListMaker FindPictureBullet(const TRuleSite& site, int32_t& label) {
  constexpr int32_t LargestBullet =
      300;  // twips: a line's height; larger ones are keys and buttons, of which one writes
  label = IsGap(site.At(1)) ? 2 : 1;
  const TShape* picture = site.At(0) == scShape ? site.Doc.GetShapeAt({site.Par, 0}) : nullptr;
  if (!picture || !picture->Graphic || picture->IsHorizontalRule() || !IsWordLetter(site.At(label))) return {};
  const auto models = Models(lkBullets);
  if (models.empty() || picture->GetSize().cx > LargestBullet || picture->GetSize().cy > LargestBullet) return {};
  return ListLike(site.Doc, *models[0],
                  [&doc = site.Doc, picture](TListLevel& level) { level.PictureBullet = CopyShape(*picture, doc); });
}

TListMaker FindBullet(const TRuleSite& site) {
  const char16_t bullet = site.At(0);
  const bool symbol = site.IsSymbolAt(0), dash = DashChars.Contains(bullet);
  if (!(symbol || dash || bullet == u'*' || bullet == u'>' || bullet == u'•')) return {};
  if (!IsGap(site.At(1)) || site.At(2) <= u' ') return {};
  if (bullet == u'>' && site.At(2) >= u'0' && site.At(2) <= u'9') return {};  // "> 60 ans"
  // In French a long dash begins what somebody says.
  if (bullet == u'—' && site.Options().Language == plFrench) return {};
  if (IsMarkOfNote(site)) return {};
  for (int32_t at = 2; at < site.Mark(); at++) {  // several items that share a paragraph
    if (InternalCodeChars.Contains(site.At(at)) && site.At(at + 1) == bullet && site.At(at + 2) == site.At(1))
      return {};
  }
  if (IsOrnament(site.Text)) return {};
  const auto models = Models(lkBullets);
  if (models.empty()) return {};
  const TCharFormat typed = site.Doc.Pars[site.Par]->GetPlainFormat(1);
  return ListLike(site.Doc, *models[0], [=](TListLevel& level) {
    if (!symbol && (bullet == u'*' || bullet == u'•')) return;
    level.PictureBullet.reset();
    level.NumberText = symbol || dash ? (bullet < u' ' ? u'-' : bullet) : u'Ø';
    level.CharFormat[cpFont] = dash ? Unset : static_cast<int32_t>(FontManager->SymbolFont->Handle());
    for (int prop = 0; symbol && prop < cpLanguage; prop++) {
      const int32_t value = typed[TCharProp(prop)];
      if (value != DefaultCharFormat()[TCharProp(prop)]) level.CharFormat[TCharProp(prop)] = value;
    }
  });
}

int32_t LevelOf(const TPar& par) { return par.GetList()->SingleLevel ? 0 : std::max(0, par.Format[ppListLevel]); }

// As it is typed: the number of the level itself stands for that of the first.
std::u16string NumberTextOf(const TPar& par) {
  const int32_t level = LevelOf(par);
  std::u16string text = par.GetList()->Level(level).NumberText;
  for (char16_t& c : text) {
    if (c < TAutoList::LevelCount) c = static_cast<char16_t>(c == level ? 0 : c + 1);
  }
  return text;
}

// The nearest item above that is numbered like this, if this is its next number. Only an item can follow a sub-item.
const TPar* FindItemToFollow(const TRuleSite& site, const TTypedListNumber& typed) {
  TDocEditing& doc = site.Doc;
  std::map<const TAutoList*, int32_t> highest;  // what is deeper has ended there
  for (int par = site.Par - 1; par >= doc.GetStoryStart(doc.GetStory(site.Par)); par--) {
    const TPar& item = *doc.Pars[par];
    const TAutoList* list = item.GetList();
    if (!list || doc.IsStyleList(*list) || (LevelOf(item) > 0 && !doc.Pars[site.Par]->GetList())) continue;
    int32_t& ended = highest.try_emplace(list, TAutoList::LevelCount).first->second;
    if (LevelOf(item) > ended) continue;
    ended = LevelOf(item);
    const int32_t style = list->Level(ended).NumberStyle;
    const auto proposal = std::ranges::find(typed.Proposals, style, &TProposal::Style);
    if (proposal == typed.Proposals.end() || NumberTextOf(item) != typed.NumberText) continue;
    if (doc.StateFlags[sfListsStale]) doc.RenumberLists();
    if (proposal->Start == item.ListNumber + 1) return &item;
    if (typed.Proposals.size() == 1) return nullptr;  // but "II." may be a letter or a number
  }
  return nullptr;
}

TListMaker ListOf(const TPar& item) {
  return [list = item.GetList(), format = item.Format] { return TListToBe{list, format}; };
}

// Whether "A. Introduction" stands right above this "B.", or "I." above "II.": alone, each could be a person.
bool FollowsFirst(const TRuleSite& site, const TTypedListNumber& typed, int32_t style) {
  const TDocEditing& doc = site.Doc;
  if (site.Par == 0 || doc.Pars[site.Par - 1]->GetList() != doc.Pars[site.Par]->GetList()) return false;
  const std::u16string above = doc.Pars[site.Par - 1]->GetText();
  const TTypedListNumber first = ParseTypedListNumber(above.substr(0, above.find_first_of(u" \t")));
  return first.NumberText == typed.NumberText && std::ranges::count(first.Proposals, TProposal{style, 1}) > 0;
}

// "1. Mai", where dates are written so, and several items that share a paragraph: "a) ceci b) cela"
bool IsOrdinaryText(const TRuleSite& site, int32_t label) {
  const TWordBounds first{label, FindWordAround(site.Text, label).To};
  const std::u16string word = LowerCaseW(first.In(site.Text));
  const int language = site.Options().Language;
  const bool mayBeDate = site.At(label - 2) == u'.' && language != plFrench && language != plEnglish;
  for (DWORD month = 0; mayBeDate && month < 12; month++) {
    if (word == LowerCaseW(GetLocaleInfoW(static_cast<LCID>(site.Language), LOCALE_SMONTHNAME1 + month))) return true;
  }
  std::u16string next = u" " + std::u16string(TWordBounds{0, label - 1}.In(site.Text)) + u" ";
  return IsWordLetter(++next[next.size() - 3]) && site.Text.find(next, static_cast<size_t>(label)) != site.Text.npos;
}

TListMaker FindNumber(const TRuleSite& site, int32_t& label, int& firstItem) {
  constexpr int32_t LongestLabel = 12;
  label = static_cast<int32_t>(std::ranges::find_if(site.Text, IsGap) - site.Text.begin()) + 1;
  if (label > LongestLabel + 1 || label >= site.Mark()) return {};
  const std::u16string_view number = TWordBounds{0, label - 1}.In(site.Text);
  const TTypedListNumber typed = ParseTypedListNumber(number);
  if (typed.Proposals.empty()) return {};
  if (const TPar* item = FindItemToFollow(site, typed)) return ListOf(*item);
  if (IsOrdinaryText(site, label) || site.Options().Abbreviations.Matches(number)) return {};

  const bool mayBeName = IsUpperCaseCharW(number[0]) && number.back() == u'.';
  auto first = std::ranges::find(typed.Proposals, mayBeName ? 2 : 1, &TProposal::Start);
  if (first == typed.Proposals.end()) first = std::ranges::find(typed.Proposals, 0, &TProposal::Start);
  const auto models = Models(lkNumbers);
  if (first == typed.Proposals.end() || models.empty()) return {};
  if (mayBeName && !FollowsFirst(site, typed, first->Style)) return {};
  firstItem -= mayBeName;
  const TAutoList* model = *std::ranges::max_element(models, {}, [&](const TAutoList* list) {
    const TListLevel& level = list->Levels[0];
    return level.NumberStyle != first->Style ? 0 : level.NumberText != typed.NumberText ? 1 : 2;
  });
  return ListLike(site.Doc, *model, [proposal = *first, text = typed.NumberText](TListLevel& level) {
    level.Start = std::min(proposal.Start, 1);
    level.NumberStyle = proposal.Style;
    level.NumberText = text;
  });
}

// In an item that Enter has made, a mark of another kind begins a list of its own, "a) Sarajevo", or goes back to one
// above: "2. Citez".
bool MayChangeList(const TRuleSite& site) {
  TPar& par = *site.Doc.Pars[site.Par];
  const TAutoList* list = par.GetList();
  if (!list) return true;
  if (!site.Typing || site.Doc.IsStyleList(*list)) return false;
  const int32_t style = list->Level(LevelOf(par)).NumberStyle;
  const auto blank = static_cast<int32_t>(std::ranges::find_if(site.Text, IsGap) - site.Text.begin());
  const TTypedListNumber typed = ParseTypedListNumber(TWordBounds{0, blank}.In(site.Text));
  if (typed.Proposals.empty()) return !IsBulletStyle(style);
  const bool initial = blank == 2 && site.At(1) == u'.' && IsUpperCaseCharW(site.At(0));
  if (initial && IsBulletStyle(style)) return FindItemToFollow(site, typed);  // "I. Martin, interne"
  const auto begins = [&](const auto& proposal) { return proposal.Style != style; };
  return typed.NumberText != NumberTextOf(par) || FindItemToFollow(site, typed) ||
         std::ranges::any_of(typed.Proposals, begins);  // "(i)" among letters
}

void GiveList(TDocEditing& doc, int par, const TListToBe& wanted) {
  doc.Selection.Reset();
  doc.Caret = {par, 0};
  if (wanted.Followed && doc.Pars[par]->GetList()) {
    TParFormat request;
    for (const TParProp prop : {ppList, ppListLevel, ppFirstIndent, ppLeftIndent})
      request.Set(prop, (*wanted.Followed)[prop]);
    doc.FormatParagraphs(doc.GetParRange(par), request);
  } else if (doc.Pars[par]->GetList() && LevelOf(*doc.Pars[par]) > 0) {
    doc.Do.ApplyAutoList(*wanted.List);  // on this level
  } else {
    doc.ApplyAutoList(*wanted.List);
  }
}

// --- Tables

// For each column the number of its tabs; none when the paragraph is something else.
std::vector<int> CountColumnTabs(const TRuleSite& site) {
  const auto isEdge = [&](int32_t at) { return site.At(at) == u'+' || site.At(at) == u'|'; };
  std::vector<int> columns;
  for (int32_t at = 1; isEdge(0) && at < site.Mark(); at++) {
    int tabs = 0;
    for (; site.At(at) == scTab; at++) tabs++;
    if (tabs == 0 || !isEdge(at) || columns.size() == TRowFormat::MaxCells) return {};
    columns.push_back(tabs);
  }
  return columns;
}

// The edges stand where the typed ones stood.
std::vector<int32_t> FindColumnEdges(const TDocEditing& doc, const TParFormat& format,
                                     const std::vector<int>& columns) {
  constexpr int32_t NarrowestColumn = 180;
  const TTabTable& stops =
      TabManager->BuildEffectiveStops(format[ppTabs], format[ppRightIndent], doc.DefaultTabInterval);
  std::vector<int32_t> edges{format[ppFirstIndent] + format[ppLeftIndent]};
  for (const int tabs : columns) {
    int32_t edge = edges.back();
    for (int i = 0; i < tabs && edge != FarTabStop; i++) edge = stops.NextStop(edge).Position;
    edges.push_back(edge == FarTabStop ? edges.back() + NarrowestColumn : edge);
  }
  return edges;
}

}  // namespace

bool IsMarkOfNote(const TRuleSite& site) {
  constexpr int furthest = 100;
  if (site.At(0) != u'*' || !IsGap(site.At(1))) return false;
  for (int par = site.Par - 1; par >= std::max(0, site.Par - furthest); par--) {
    const std::u16string text = site.Doc.Pars[par]->GetText();
    const size_t at = text.find(u'*');
    if (at == 0 || at == text.npos) continue;
    if (CodeOrBlankChars.Contains(text[at - 1]) && at + 2 < text.size()) continue;  // "un mot *important*"
    if (CodeOrBlankChars.Contains(text[at + 1]) || u",;.:)»"sv.find(text[at + 1]) != u""sv.npos) return true;
  }
  return false;
}

// "II.", "Article 3", "2.3" for "2.3.": but "3" may be a quantity.
static bool RepeatsNumber(std::u16string_view typed, std::u16string_view number) {
  while (number.ends_with(u' ')) number.remove_suffix(1);
  if (std::ranges::all_of(typed, IsWordLetter)) return false;
  return typed == number || (number.ends_with(u'.') && typed == number.substr(0, number.size() - 1));
}

// The labels that one would go on from: "Article 1" for "Article 2", "I." for "II.". A lone "3" may be a quantity, and
// "Partie c" the beginning of a word.
static std::vector<std::u16string> PreviousLabels(const std::u16string& label) {
  const auto last = std::find_if(label.rbegin(), label.rend(), IsWordLetter).base();
  const auto first = std::find_if_not(std::make_reverse_iterator(last), label.rend(), IsWordLetter).base();
  const auto letters = std::count_if(label.begin(), first, IsWordLetter);
  const bool isWord = letters == 0 || letters > 2;  // "Le 13 mai"
  if (last == label.end() && (first == label.begin() || !isWord || IsLowerCaseCharW(*first))) return {};
  std::vector<std::u16string> labels;
  for (const auto& [style, number] : ParseTypedListNumber(std::u16string(first, last) + u'.').Proposals) {
    if (number <= 1 || number > 99 || style == nsLeadingZero) continue;  // years are no labels
    labels.push_back(std::u16string(label.begin(), first) + NumberToTextByStyle(number - 1, style) +
                     std::u16string(last, label.end()));
  }
  return labels;
}

// Who types "2. Méthode" in an item 3, or "1.1" below an item 1, numbers by hand: two numbers are never wanted.
static bool IsNumberedByHand(const TRuleSite& site, std::u16string_view typed) {
  const TPar& item = *site.Doc.Pars[site.Par];
  if (item.GetList()->Level(LevelOf(item)).NumberStyle != nsArabic || !IsDigit(typed[0])) return false;
  std::u16string above = site.Par > 0 ? site.Doc.Pars[site.Par - 1]->GetListNumberText() : u"";
  while (above.ends_with(u' ')) above.pop_back();
  return ParseTypedListNumber(typed).NumberText == NumberTextOf(item) ||
         (above.ends_with(u'.') && (typed == above + u"1" || typed == above + u"1."));
}

// In an item that Enter has made, a label of the text itself ends the list: "Article 2" behind the a) and b) of
// "Article 1".
static bool GoesOnWithText(const TRuleSite& site, const std::u16string& typed) {
  constexpr size_t Longest = 16;
  TDocEditing& doc = site.Doc;
  if (site.Offset < site.Mark() || typed.size() > Longest || doc.IsStyleList(*doc.Pars[site.Par]->GetList()))
    return false;
  if (RepeatsNumber(typed, doc.Pars[site.Par]->GetListNumberText())) return false;
  if (FindItemToFollow(site, ParseTypedListNumber(typed))) return false;
  if (IsNumberedByHand(site, typed)) return true;
  const int first = doc.GetStoryStart(doc.GetStory(site.Par));
  const std::vector<std::u16string> labels = PreviousLabels(typed);
  for (int par = site.Par - 1; par >= first && !labels.empty(); par--) {
    const std::u16string text = doc.Pars[par]->GetText();
    const auto begins = [&](const std::u16string& label) {
      return text.starts_with(label) && label.size() < text.size() && !IsWordLetter(text[label.size()]);
    };
    if (std::ranges::any_of(labels, begins)) return !doc.Pars[par]->GetList();
  }
  return false;
}

TFinding FindTypedList(TRuleSite& site) {
  TDocEditing& doc = site.Doc;
  if (site.Offset < site.Mark() || site.Mark() < 2) return {};
  if (site.Typing && doc.Pars[site.Par]->GetList() && GoesOnWithText(site, site.Text.substr(0, site.Text.size() - 1))) {
    return TCorrection{0, site.Mark(), [&doc, range = TFragment{{site.Par, 0}, doc.GetParEndPos(site.Par + 1)}] {
                         RemoveListFormat(doc, TCompoundFragment(range));
                       }};
  }
  if (!MayChangeList(site)) return {};
  if (!site.Typing && doc.IsInTable(site.Par)) return {};  // "> 60" and "- 2,5" are values
  int32_t label = 0;
  TListMaker make = FindPictureBullet(site, label);
  const int32_t picture = make ? label : 0;
  if (!make && (make = FindBullet(site))) label = 2;
  int first = site.Par;
  if (!make) make = FindNumber(site, label, first);
  if (!make || site.IsInField(0, ftToc)) return {};
  // With the paragraph that Enter has begun, unless that one has taken the style that follows.
  const bool goesOn = site.Typing && doc.Pars[site.Par + 1]->Format[ppStyle] == doc.Pars[site.Par]->Format[ppStyle] &&
                      !IsOrnament(doc.Pars[site.Par + 1]->GetText());
  return TCorrection{0, label, [&doc, make, picture, label, first, par = site.Par, last = site.Par + goesOn] {
                       constexpr int32_t labelAbove = 3;  // "A. "
                       const TListToBe list = make();
                       if (picture > 0) doc.DeleteText(MakeParFragment(par, 0, picture), dfCorrects);
                       for (int item = first; item <= last; item++) {
                         const int32_t length = doc.GetParLength(item);
                         GiveList(doc, item, list);
                         // The list leaves a lone "A." and a "2." far below the "1.", which may belong to the text.
                         const bool stays = picture == 0 && item <= par && doc.GetParLength(item) == length;
                         if (stays)
                           doc.DeleteText(MakeParFragment(item, 0, item < par ? labelAbove : label), dfCorrects);
                       }
                     }};
}

// Any plain bullet stands for the one that the item has, but an asterisk among dashes may be meant: "* fin *". Numbers
// must be the same.
TFinding FindRepeatedLabel(TRuleSite& site) {
  TPar& par = *site.Doc.Pars[site.Par];
  const TAutoList* list = par.GetList();
  if (!list || site.Offset < 2 || !IsGap(site.At(site.Offset - 1))) return {};
  const std::u16string typed(TWordBounds{0, site.Offset - 1}.In(site.Text));
  if (GoesOnWithText(site, typed)) {
    return TCorrection{0, site.Offset, [&doc = site.Doc, range = site.Doc.GetParRange(site.Par)] {
                         RemoveListFormat(doc, TCompoundFragment(range));
                       }};
  }
  const TListLevel& level = list->Level(par.Format[ppListLevel]);
  const auto isDash = [](std::u16string_view text) { return text.size() == 1 && DashChars.Contains(text[0]); };
  const bool dashed = isDash(level.NumberText);
  const bool repeats = IsBulletStyle(level.NumberStyle) ? typed == u"-" || typed == u"–" || typed == u"•" ||
                                                              typed == u">" || (dashed ? isDash(typed) : typed == u"*")
                                                        : RepeatsNumber(typed, par.GetListNumberText());
  const bool speaks = typed == u"—" && level.NumberText != typed && site.Options().Language == plFrench;
  if (!repeats || speaks) return {};
  return TCorrection{0, site.Offset, [&doc = site.Doc, range = MakeParFragment(site.Par, 0, site.Offset)] {
                       doc.DeleteText(range, dfCorrects);
                     }};
}

TFinding FindTypedTable(TRuleSite& site) {
  const std::vector<int> columns = site.Doc.IsInTable(site.Par) ? std::vector<int>() : CountColumnTabs(site);
  if (columns.empty()) return {};
  return TCorrection{
      0, site.Mark(), [&doc = site.Doc, par = site.Par, end = site.Mark(), columns] {
        const std::vector<int32_t> edges = FindColumnEdges(doc, doc.Pars[par]->Format, columns);
        doc.DeleteText(MakeParFragment(par, 0, end), dfCorrects);
        doc.Caret = {par, 0};
        TTableTemplate pattern = AutoformatModels.Table ? AutoformatModels.Table() : TTableTemplate();
        doc.InsertTable(1, static_cast<int>(columns.size()), pattern, edges);
        const TFragment cells{{par, 0}, doc.GetParEndPos(par + static_cast<int>(columns.size()) - 1)};
        doc.FormatParagraphs(cells, {{ppFirstIndent, 0}, {ppLeftIndent, 0}, {ppRightIndent, 0}, {ppAlignment, paLeft}});
      }};
}

// Two dashes do too, when the first is a long one: "--" may have been replaced by it.
TFinding FindTypedRule(TRuleSite& site) {
  const auto isDash = [](char16_t c) { return DashChars.Contains(c); };
  const bool begins =
      isDash(site.At(0)) && isDash(site.At(1)) && (isDash(site.At(2)) || (site.Mark() == 2 && site.At(0) != u'-'));
  const auto belongs = [&](char16_t c) { return isDash(c) || BlankOrTabChars.Contains(c); };
  if (site.Offset < site.Mark() || !begins || !AutoformatModels.Rule ||
      !std::all_of(site.Text.begin(), site.Text.end() - 1, belongs)) {
    return {};
  }
  return TCorrection{0, site.Mark(), [&doc = site.Doc, range = MakeParFragment(site.Par, 0, site.Mark())] {
                       auto rule = std::make_unique<TShape>(doc);
                       rule->Props = AutoformatModels.Rule();
                       rule->MakeFillPicture();
                       TTextBlock block;
                       block.Tail.AddWholeFormat(doc.GetCharFormatAt(range.End));
                       block.Tail.AddTag(tkShape, doc.Shapes.Add(std::move(rule))->Handle());
                       doc.ReplaceWithBlock(range, block);
                     }};
}
