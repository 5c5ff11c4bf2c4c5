/*
 * Remembers for a section the one whose pages its text belongs to, and uses that to turn the
 * section back into text. BecomeGuest writes the pair down, GetHome reads it, and LeaveAsText
 * joins sections only where the two differ.
 */
#include "editing/text/Guests.h"

#include <algorithm>

#include "editing/DocEditing.h"
#include "editing/pages/SectionHeaders.h"
#include "editing/text/ParagraphMoves.h"
#include "editing/undo/Memory.h"

namespace {

struct TGuest {
  const TSection *Section, *Home;
};

const TSection* RecallHome(const TDocEditing& doc, const TSection& section) {
  const auto* guest = FindMemory<TGuest>(doc, [&](const TGuest& each) { return each.Section == &section; });
  return guest ? guest->Home : nullptr;
}

}  // namespace

void BecomeGuest(TDocEditing& doc, const TSection& section, const TSection& home) {
  Remember(doc, TGuest{&section, &home});
}

const TSection& GetHome(TDocEditing& doc, const TSection& section) {
  const TSection* home = doc.Sections.size() > 1 ? RecallHome(doc, section) : nullptr;
  // Another section that holds paragraphs will do, even if it is not the home; an empty one, with
  // FirstPar behind LastPar, doesn't count.
  const auto isLikeIt = [&](const auto& each) {
    return each.get() != &section && each->FirstPar <= each->LastPar && LookAlike(doc, *each, section);
  };
  return home && std::ranges::any_of(doc.Sections, isLikeIt) ? *home : section;
}

void LeaveAsText(TDocEditing& doc, const TParBlock& pars) {
  TSection& guest = *doc.GetSection(pars.First);
  if (guest.FirstPar != pars.First || guest.LastPar != pars.Last || &GetHome(doc, guest) == &guest) return;
  const bool isLast = guest.LastPar == doc.GetStoryEnd(stMainText);
  // A guest of paragraphs 4 to 6 joins the section of paragraph 7, or that of 3 where 6 ends the
  // main text.
  TSection& beside = *doc.GetSection(isLast ? guest.FirstPar - 1 : guest.LastPar + 1);
  if (!LookAlike(doc, guest, beside)) return;
  if (isLast) BecomeGuest(doc, guest, guest);  // the last section lives on, with the text in front of it
  doc.JoinSections(guest, beside);
  doc.UpdateSectionRanges();
}
