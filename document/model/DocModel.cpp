/*
 * Sets up a document, keeps track of whether it needs saving or is in the middle of an unsafe
 * change, and proposes names for it. The constructor makes the least that the model relies on;
 * InitNewDocument then turns such a fresh object into an untitled document. Names come from a
 * running number or from the first usable sentence of the main text, which passes through
 * CleanTitleText.
 */
#include "document/model/DocModel.h"

#include <algorithm>

#include "document/model/FieldTypes.h"
#include "document/model/StateFlags.h"
#include "document/model/Words.h"
#include "foundation/core/DocFormats.h"
#include "foundation/core/DocumentNames.h"
#include "foundation/core/Host.h"
#include "foundation/files/Files.h"
#include "foundation/graphics/Graphics.h"
#include "foundation/settings/Options.h"
#include "foundation/text/Encoding.h"
#include "foundation/text/Tables.h"
#include "foundation/text/Text.h"

// The one paragraph agrees with StoryCounts, which begins with one in the main text, and
// GetHeaderSection needs at least one section.
TDocModel::TDocModel() {
  static int32_t created = 0;
  Serial = ++created;
  Pars.Add(std::make_unique<TPar>(*this));
  Sections.push_back(std::make_unique<TSection>(*this));
  for (const TDocStateFlag flag : {sfSectionRangesStale, sfSectionGeometryStale, sfFieldIndexStale, sfDocMapStale,
                                   sfCollapsedRangesStale, sfListsStale}) {
    StateFlags.set(flag);
  }
}

TDocModel::~TDocModel() {
  // Otherwise UnsafeDoc would point to a destroyed document, and the depth left over would keep
  // later changes from clearing it.
  if (UnsafeDoc != this) return;
  UnsafeDoc = nullptr;
  unsafeDepth_ = 0;
}

TField* TDocModel::NewField(TFieldKind kind, uint8_t type, std::u16string_view code) {
  return FieldObjects.Add(std::make_unique<TField>(kind, type, code));
}

TAutoList* TDocModel::NewAutoList() {
  AutoLists.push_back(std::make_unique<TAutoList>());
  // The vector holds pointers, so the address returned stays good when it grows.
  return AutoLists.back().get();
}

void TDocModel::SetModified(bool modified) {
  if (modified == Modified) return;
  Modified = modified;
  Host().RequestUIUpdate();
}

bool TDocModel::NeedsSave() const { return Modified || StateFlags[sfUntitled]; }

bool TDocModel::IsTemplate() const { return !StateFlags[sfUntitled] && Host().IsInTemplatesFolder(FileName); }

void TDocModel::InitNewDocument() {
  Props.Author = Props.Auto.LastAuthor = GeneralOptions.UsrName;
  Props.Auto.Created = Props.Auto.LastSaved = Now();
  TPar& first = *Pars[0];
  if (first.Content.IsEmpty()) {
    // The size must come before the paragraph mark, since a property tag acts only on what follows
    // it.
    first.Content.AddTag(cpSize, 20);
    first.Content.AddTag(tkChar, scParEnd);
    first.ContentChanged();
  }
  if (StyleManager) Styles = StyleManager->DefaultSheet;
  for (const TDocStateFlag flag : {sfRevealCaretAtIdle, sfCaretActive, sfFreshDocument, sfResetScrollBarsAtIdle,
                                   sfUntitled, sfAskPropertiesOnSave}) {
    StateFlags.set(flag);
  }
  StateFlags.reset(sfPaginated);
}

TDocModel* TDocModel::UnsafeDoc = nullptr;
int TDocModel::unsafeDepth_ = 0;

void TDocModel::BeginUnsafeChange() {
  UnsafeDoc = this;
  unsafeDepth_++;
}

void TDocModel::EndUnsafeChange() {
  // Changes may be nested; only the outermost end clears the mark.
  if (--unsafeDepth_ == 0) UnsafeDoc = nullptr;
}

void TDocModel::ParChanged(TPar& par) {
  par.Flags &= ~uint32_t{pfLaidOut};
  InvalidateFromPar(par.GetIndex());
}

TSection* TDocModel::GetHeaderSection(int par) { return Sections.back().get(); }

// --- Names

std::u16string CleanTitleText(std::u16string text, bool asTitle) {
  for (char16_t& c : text) {
    if (c < 32 || (!asTitle && (BadNameChars.Contains(c) || BlankChars.Contains(c)))) c = u' ';
  }
  if (!asTitle) {  // "Bilan : 2026" has three blanks now
    const auto [first, last] = std::ranges::unique(text, [](char16_t a, char16_t b) { return a == u' ' && b == u' '; });
    text.erase(first, last);
  }
  TrimSpacesW(text);
  return text;
}

std::u16string TDocModel::MakeDefaultName() const {
  const std::u16string folder = Host().NewDocumentFolder();
  for (int attempt = 0;; attempt++) {
    int& next = GlobalOptions.NewDocIndex;
    // The first 100 attempts go round from 1 to 99, so Doc99 is followed by Doc01; if all of these
    // are open, the numbers go on with 100, 101 and so forth.
    const int number = attempt < 100 ? next : attempt;
    next = next >= 99 ? 1 : next + 1;
    const std::u16string digits = Utf8ToWide((number < 10 ? "0" : "") + std::to_string(number));
    std::u16string name = folder + u"Doc" + digits + std::u16string(DocFormats[Format].Extension());
    if (!Host().IsDocumentOpen(name)) return name;
  }
}

std::u16string TDocModel::MakeTitleFromText(std::u16string_view fallback, bool asTitle) {
  std::u16string text;
  for (int par = 0; par < StoryCounts[stMainText] && text.empty(); par++) {
    // A length of 1 is the paragraph mark alone.
    if (GetParLength(par) < 2 || FindFieldOfType({par, 1}, ftToc)) continue;  // a table of contents names nothing
    text = GetText(GetSentenceAt(*this, {par, 0}), stPlain);
    while (!text.empty() && (text.back() == u'.' || text.back() == u'!' || text.back() == u'?')) text.pop_back();
    text = CleanTitleText(std::move(text), asTitle);
  }
  if (text.empty()) return std::u16string(fallback);
  if (asTitle) return text;
  const std::u16string folder = ExtractFilePath(fallback), extension = DocumentEnding(fallback);
  // At most 100 units, fewer when folder and extension are long: with 200 and 4 there is room for
  // 52.
  const int room = std::clamp(256 - static_cast<int>(folder.size() + extension.size()), 0, 100);
  // The cut may leave a blank at the end, so the text is cleaned again.
  if (static_cast<int>(text.size()) > room) text = CleanTitleText(text.substr(0, static_cast<size_t>(room)), asTitle);
  return folder + text + extension;
}
