/*
 * Makes the ordinary text of pasted content and that of the document agree on one style. Styles
 * are weighed by the letters written in them in the main text, outside of tables. List items that
 * stand close are moved to their own style first; then the text either moves from Normal to the
 * document's Body Text, or the name of the content's style is handed back for the caller to deal
 * with. Changes are made in the content, while the document is only read.
 */
#include "formats/paste/OrdinaryStyles.h"

#include <algorithm>

#include "document/model/StateFlags.h"
#include "editing/formatting/StyleLook.h"
#include "formats/paste/Adoption.h"
#include "foundation/text/Text.h"

namespace {

constexpr std::u16string_view TextStyle = u"Body Text", ItemStyle = u"List Paragraph";

// Outside of tables.
bool IsOfStyle(const TDocFiles& doc, int par, int style) {
  return doc.Pars[par]->Format[ppStyle] == style && !doc.IsInTable(par);
}

int64_t CountLetters(const TDocFiles& doc, int style, bool withItems = true) {
  int64_t letters = 0;
  for (int par = 0; par <= doc.GetStoryEnd(stMainText); par++) {
    // The paragraph's mark isn't counted, so empty paragraphs weigh nothing.
    if (IsOfStyle(doc, par, style) && (withItems || !doc.Pars[par]->GetList())) letters += doc.GetParLength(par) - 1;
  }
  return letters;
}

// Without a style of that id, the first one stands in.
int FindNormal(const TDocFiles& doc) { return std::max(0, doc.Styles.IndexOfId(siNormal)); }

// That of most ordinary text.
int FindTextStyle(const TDocFiles& doc) {
  const int body = doc.Styles.FindStyle(TextStyle), normal = FindNormal(doc);
  // Items are left out, and if both have as many letters it is Normal.
  return CountLetters(doc, body, false) > CountLetters(doc, normal, false) ? body : normal;
}

// The content may not have the style yet.
int AddStyle(TDoc& content, const TStyle& model) {
  const int there = content.Styles.FindStyle(model.StoredName);
  if (there >= 0) return there;
  TStyleChange change(content.Styles);
  const int index = change.Styles.Count();
  TStyle& style = *change.Styles.AddStyle(std::make_unique<TStyle>(change.Styles, model));
  // The copy still has indexes from the document's list of styles, which mean other styles in this
  // one.
  style.BasedOn = FindNormal(content);
  style.NextStyle = index;
  content.ModifyStyles(std::move(change));
  return index;
}

// What was based on Normal, and isn't a heading, follows the text.
void CallBodyText(TDoc& content, const TStyle& model) {
  // AddStyle commits a change of its own, so it has to be done before the next one is begun, which
  // then starts with the new style in it.
  const int normal = FindNormal(content), body = AddStyle(content, model);
  TStyleChange change(content.Styles);
  for (int i = 0; i < change.Styles.Count(); i++) {
    TStyle& other = *change.Styles[i];
    if (i == body || other.BasedOn != normal || other.IsHeading() || CountLetters(content, i) == 0) continue;
    other.BasedOn = body;
    change.Changed(i);
  }
  content.ModifyStyles(std::move(change));
  for (int par = 0; par <= content.GetStoryEnd(stMainText); par++) {
    if (IsOfStyle(content, par, normal)) ExchangeStyle(content, content.GetParRange(par), body);
  }
}

// Whether a style makes words bold, red or the like. Then somebody has a use of his own for it.
bool StandsOut(const TDoc& content, int style) {
  TCharFormat own, ordinary;
  content.Styles[style]->ResolveFormat(&own, nullptr);
  content.Styles[FindNormal(content)]->ResolveFormat(&ordinary, nullptr);
  // Font, size and spacing are made equal first, so they don't count: a larger Body Text doesn't
  // stand out, a red one does.
  for (const TCharProp prop : {cpFont, cpSize, cpKerning, cpSpacing, cpScale}) own[prop] = ordinary[prop];
  return own != ordinary;
}

std::u16string TakeStyleOfText(const TDocFiles& doc, TDoc& content, bool staysNormal) {
  const int here = doc.Styles.FindStyle(TextStyle), there = content.Styles.FindStyle(TextStyle);
  if (here < 0 && there >= 0 && !StandsOut(content, there)) return content.Styles[there]->StoredName;
  if (here >= 0 && !HasBodyText(content) && FindTextStyle(doc) == here && !staysNormal)
    CallBodyText(content, *doc.Styles[here]);
  return {};
}

// Items that stood close to each other would get the spaces of the text here.
void KeepItemsClose(const TDocFiles& doc, TDoc& content) {
  const int here = doc.Styles.FindStyle(ItemStyle);
  if (here < 0 || content.Styles.FindStyle(ItemStyle) >= 0) return;
  const auto hasSpaces = [](const TParFormat& format) {
    return format[ppContextualSpacing] != 1 && (format[ppSpaceBefore] != 0 || format[ppSpaceAfter] != 0);
  };
  TParFormat text;
  doc.Styles[FindTextStyle(doc)]->ResolveFormat(nullptr, &text);
  if (!hasSpaces(text)) return;
  std::optional<int> close;
  for (int par = 0; par <= content.GetStoryEnd(stMainText); par++) {
    const TPar& item = *content.Pars[par];
    const bool isPlain = item.GetList() && item.GetStyle() && IsOfOrdinaryText(*item.GetStyle());
    if (!isPlain || content.IsInTable(par) || hasSpaces(item.Format)) continue;
    // Added when the first item needs it, so that content without such items gets no new style.
    if (!close) close = AddStyle(content, *doc.Styles[here]);
    ExchangeStyle(content, content.GetParRange(par), *close);
  }
}

}  // namespace

bool IsOfOrdinaryText(const TStyle& style) {
  return style.Id == siNormal || CompareTextW(style.StoredName, TextStyle) == 0;
}

bool HasBodyText(const TDocFiles& doc) { return CountLetters(doc, doc.Styles.FindStyle(TextStyle)) > 0; }

std::u16string TakeOrdinaryStyles(TDocFiles& doc, TDoc& content, std::optional<bool> choseNormal, bool isCollected) {
  if (ReplacesAll(doc) || doc.StateFlags[sfClipNotesDoc]) return {};
  const bool isKnown = !isCollected && (choseNormal || content.Styles.FindStyle(TextStyle) < 0);
  // If Body Text comes and nobody says whether Normal was chosen, or the text is from the clip
  // notes, a single letter in Normal here is enough to keep it.
  const bool staysNormal = isKnown ? choseNormal.value_or(false) : CountLetters(doc, FindNormal(doc)) > 0;
  // Goes first: CallBodyText moves whatever is still in Normal outside of tables, items too, and
  // those that have their own style by then are spared.
  KeepItemsClose(doc, content);
  return TakeStyleOfText(doc, content, staysNormal);
}
