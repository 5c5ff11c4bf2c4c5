/*
 * Answers questions about headers and footers by comparing how they look, through GetHeaderLook,
 * and not by comparing fields, which belong to different documents. Headers and footers are two
 * groups that are judged apart, so text may bring a footer and still leave the header alone.
 * Nearly everything here only reads; ForgetHeaders and FillUp change which field a slot points to,
 * and leave the fields themselves as they are.
 */
#include "formats/paste/ComingHeaders.h"

#include <algorithm>
#include <array>
#include <ranges>
#include <string>
#include <vector>

#include "foundation/text/Text.h"
#include "platform/Nls.h"

bool HasAny(const TDocEditing::THeaderFooters& headers, std::span<const THeaderSlot> slots) {
  return std::ranges::any_of(slots, [&](THeaderSlot slot) { return headers[slot]; });
}

// Only the first section of what comes is asked. If it has nothing in a group, the comparison is
// between what the document's own pages and the shown ones have there. Otherwise just its filled
// slots count: a lone hsHeader that looks like the one shown is no difference, whatever the first
// page shows.
bool BringsHeaders(TDocFiles& content, TDocFiles& doc, const TSection& shownPages, const TSection& ownPages) {
  const TDocEditing::THeaderFooters& headers = content.Sections.front()->HeaderFooters;
  TShownHeaders all = GetShownHeaders(doc);
  const TDocEditing::THeaderFooters &shown = all[&shownPages], &shownByOwn = all[&ownPages];
  return std::ranges::any_of(HeadersAndFooters, [&](const auto& slots) {
    const bool hasAny = HasAny(headers, slots);
    return std::ranges::any_of(slots, [&](THeaderSlot slot) {
      const THeaderLook look = GetHeaderLook(doc, shown[slot]);
      if (!hasAny) return GetHeaderLook(doc, shownByOwn[slot]) != look;
      return headers[slot] && GetHeaderLook(content, headers[slot]) != look;
    });
  });
}

// A header that is there but looks empty counts as none.
bool HasHeaders(TDocFiles& doc, bool footers) {
  return std::ranges::any_of(doc.Sections, [&](const auto& section) {
    for (int slot = 0; slot < HeaderSlotCount; slot++) {
      const TField* header = section->HeaderFooters[static_cast<size_t>(slot)];
      if (IsFooterSlot(slot) == footers && !GetHeaderLook(doc, header).IsEmpty()) return true;
    }
    return false;
  });
}

bool HasMissingHeaders(TDocFiles& content, TDocFiles& doc) {
  return std::ranges::any_of(std::array{false, true},
                             [&](bool footers) { return HasHeaders(content, footers) && !HasHeaders(doc, footers); });
}

void ForgetHeaders(TDoc& content, bool footers) {
  for (const auto& section : content.Sections) {
    for (int slot = 0; slot < HeaderSlotCount; slot++) {
      if (IsFooterSlot(slot) == footers) section->HeaderFooters[static_cast<size_t>(slot)] = nullptr;
    }
  }
}

bool ShowSameHeaders(TDocFiles& doc, const TSection& a, const TSection& b) {
  TShownHeaders shown = GetShownHeaders(doc);
  const auto look = [&](const TField* header) { return GetHeaderLook(doc, header); };
  return std::ranges::equal(shown[&a], shown[&b], {}, look, look);
}

// All or nothing: with just a first header of its own, a section takes over none of the others,
// and its other slots stay empty.
void FillUp(TDocEditing::THeaderFooters& headers, std::span<const THeaderSlot> slots,
            const TDocEditing::THeaderFooters& others) {
  if (HasAny(headers, slots)) return;
  for (const THeaderSlot slot : slots) headers[slot] = others[slot];
}

bool BringsMissingHeaders(TDocFiles& content, TDocFiles& doc, const TSection& pages) {
  return std::ranges::any_of(std::array{false, true}, [&](bool footers) {
    return HasHeaders(content, footers) && ShowsNone(doc, pages, footers);
  });
}

// Only words of three letters or more in hsHeader count: "Dr. Weber" gives "weber". The first word
// of either may stand anywhere in the other.
bool ShareName(TDoc& content, const TSection& a, const TSection& b) {
  const auto wordsOf = [&](const TSection& section) {
    const std::u16string text = LowerCaseW(GetHeaderLook(content, section.GetShownHeader(hsHeader)).Text);
    std::vector<std::u16string> words;
    for (size_t from = 0, to; from < text.size(); from = to + 1) {
      to = from;
      while (to < text.size() && IsCharAlphaW(text[to])) to++;
      if (to - from > 2) words.push_back(text.substr(from, to - from));
    }
    return words;
  };
  const std::vector<std::u16string> words = wordsOf(a), others = wordsOf(b);
  return words.empty() || others.empty() || std::ranges::count(words, others[0]) ||
         std::ranges::count(others, words[0]);
}

// The title is the first paragraph with an outline level, or else the first of the section. It has
// to stand in the header as whole words: "Lettre A" isn't found in "Lettre AB", but the search
// goes on behind that.
bool NamesChapter(TDocEditing& doc, const TField* header, const TSection& section) {
  int par = section.FirstPar;
  while (par <= section.LastPar && doc.Pars[par]->Format[ppOutlineLevel] == BodyText) par++;
  const bool hasHeading = par <= section.LastPar;
  if (!hasHeading) par = section.FirstPar;  // above its text
  const auto isText = [&](int below) {
    return std::ranges::any_of(doc.Pars[below]->GetText(), [](char16_t c) { return c > u' '; });
  };
  // Without a heading, a first paragraph with no visible text below it is no title but the text
  // itself.
  if (!hasHeading && std::ranges::none_of(std::views::iota(par + 1, section.LastPar + 1), isText)) return false;
  const std::u16string text = LowerCaseW(GetHeaderLook(doc, header).Text);
  std::u16string title = LowerCaseW(doc.Pars[par]->GetText());
  std::erase_if(title, [](char16_t c) { return c < u' '; });
  TrimSpacesW(title);
  const auto isLetter = [&](size_t at) { return at < text.size() && IsCharAlphaW(text[at]); };
  // An empty title would be found everywhere, so the search doesn't begin.
  for (size_t at = title.empty() ? text.npos : text.find(title); at != text.npos; at = text.find(title, at + 1)) {
    if ((at == 0 || !isLetter(at - 1)) && !isLetter(at + title.size())) return true;
  }
  return false;
}
