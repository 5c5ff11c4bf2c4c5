// What is asked of headers and footers when text comes with its pages: whether it brings any, and others than those
// that are shown there.
#pragma once

#include <span>

#include "editing/pages/SectionHeaders.h"
#include "formats/Document.h"

inline constexpr THeaderSlot HeadersAndFooters[][3] = {{hsHeader, hsEvenHeader, hsFirstHeader},
                                                       {hsFooter, hsEvenFooter, hsFirstFooter}};

bool HasAny(const TDocEditing::THeaderFooters& headers, std::span<const THeaderSlot> slots);
// Whether they are others than those shown. Where there are none, those of the document's own pages take their place.
bool BringsHeaders(TDocFiles& content, TDocFiles& doc, const TSection& shownPages, const TSection& ownPages);
bool HasHeaders(TDocFiles& doc, bool footers);
bool HasMissingHeaders(TDocFiles& content, TDocFiles& doc);
void ForgetHeaders(TDoc& content, bool footers);
bool ShowSameHeaders(TDocFiles& doc, const TSection& a, const TSection& b);
// Pages that bring no headers show those of others; footers likewise.
void FillUp(TDocEditing::THeaderFooters& headers, std::span<const THeaderSlot> slots,
            const TDocEditing::THeaderFooters& others);
// Headers or footers come, and these pages have none.
bool BringsMissingHeaders(TDocFiles& content, TDocFiles& doc, const TSection& pages);
// Whether the header of one begins with a word of the other's, such as a firm's name. So they do where one has none.
bool ShareName(TDoc& content, const TSection& a, const TSection& b);
// Whether a header holds the title of the section's first chapter, as "Lettre A" does. That may be formatted by hand.
bool NamesChapter(TDocEditing& doc, const TField* header, const TSection& section);
