#include "formats/paste/OrdinaryStyles.h"

#include <algorithm>

#include "document/model/StateFlags.h"
#include "editing/formatting/StyleLook.h"
#include "formats/paste/Adoption.h"
#include "foundation/text/Text.h"

namespace {

constexpr std::u16string_view TextStyle = u"Body Text", ItemStyle = u"List Paragraph";

// Outside of tables.
bool IsOfStyle(const TDocFiles& doc, int par, int style, bool isItem) {
  return doc.Pars[par]->Format[ppStyle] == style && !doc.IsInTable(par) && (!isItem || doc.Pars[par]->GetList());
}

int64_t CountLetters(const TDocFiles& doc, int style, bool ofItems = false) {
  int64_t letters = 0;
  for (int par = 0; par <= doc.GetStoryEnd(stMainText); par++) {
    if (IsOfStyle(doc, par, style, ofItems)) letters += doc.GetParLength(par) - 1;
  }
  return letters;
}

int FindNormal(const TDocFiles& doc) { return std::max(0, doc.Styles.IndexOfId(siNormal)); }

// That of most ordinary text.
int FindTextStyle(const TDocFiles& doc) {
  const int body = doc.Styles.FindStyle(TextStyle), normal = FindNormal(doc);
  return CountLetters(doc, body) > CountLetters(doc, normal) ? body : normal;
}

// The content may not have the style yet.
int AddStyle(TDoc& content, const TStyle& model) {
  const int there = content.Styles.FindStyle(model.StoredName);
  if (there >= 0) return there;
  TStyleChange change(content.Styles);
  const int index = change.Styles.Count();
  TStyle& style = *change.Styles.AddStyle(std::make_unique<TStyle>(change.Styles, model));
  style.BasedOn = FindNormal(content);
  style.NextStyle = index;
  content.ModifyStyles(std::move(change));
  return index;
}

void Exchange(TDoc& content, int from, int to, bool items) {
  for (int par = 0; par <= content.GetStoryEnd(stMainText); par++) {
    if (IsOfStyle(content, par, from, items)) ExchangeStyle(content, content.GetParRange(par), to);
  }
}

// What was based on Normal, and isn't a heading, follows the text.
void CallBodyText(TDoc& content, const TStyle& model) {
  const int normal = FindNormal(content), body = AddStyle(content, model);
  TStyleChange change(content.Styles);
  for (int i = 0; i < change.Styles.Count(); i++) {
    TStyle& other = *change.Styles[i];
    if (i == body || other.BasedOn != normal || other.IsHeading() || CountLetters(content, i) == 0) continue;
    other.BasedOn = body;
    change.Changed(i);
  }
  content.ModifyStyles(std::move(change));
  Exchange(content, normal, body, false);
}

void TakeStyleOfText(const TDocFiles& doc, TDoc& content, std::optional<bool> choseNormal) {
  const int here = doc.Styles.FindStyle(TextStyle), there = content.Styles.FindStyle(TextStyle);
  if (here < 0 && there >= 0) {
    TStyleChange change(content.Styles);
    change.Styles.DeleteStyle(there);
    content.ModifyStyles(std::move(change));
  } else if (here >= 0 && !HasBodyText(content) && FindTextStyle(doc) == here &&
             !choseNormal.value_or(CountLetters(doc, FindNormal(doc)) > 0)) {
    CallBodyText(content, *doc.Styles[here]);
  }
}

void TakeStyleOfItems(const TDocFiles& doc, TDoc& content, bool isCollected) {
  const int here = doc.Styles.FindStyle(ItemStyle), there = content.Styles.FindStyle(ItemStyle);
  if ((here < 0) == (there < 0)) return;
  const TStyle& text = *doc.Styles[FindTextStyle(doc)];
  const int64_t inText = CountLetters(doc, text.ParFormat[ppStyle], true);
  if (here < 0 && inText > 0) Exchange(content, there, AddStyle(content, text), true);
  if (here >= 0 && CountLetters(doc, here, true) > inText && (!isCollected || inText == 0))
    Exchange(content, content.Styles.FindStyle(text.StoredName), AddStyle(content, *doc.Styles[here]), true);
}

}  // namespace

bool IsOfOrdinaryText(const TStyle& style) {
  return style.Id == siNormal || CompareTextW(style.StoredName, TextStyle) == 0;
}

bool HasBodyText(const TDocFiles& doc) { return CountLetters(doc, doc.Styles.FindStyle(TextStyle)) > 0; }

void TakeOrdinaryStyles(TDocFiles& doc, TDoc& content, std::optional<bool> choseNormal, bool isCollected) {
  if (ReplacesAll(doc) || doc.StateFlags[sfClipNotesDoc]) return;
  if (isCollected) {
    choseNormal.reset();
  } else if (!choseNormal && content.Styles.FindStyle(TextStyle) < 0) {
    choseNormal = false;
  }
  TakeStyleOfText(doc, content, choseNormal);
  TakeStyleOfItems(doc, content, isCollected);
}
