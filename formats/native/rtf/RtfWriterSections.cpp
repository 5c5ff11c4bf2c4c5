// Sections: their pages, columns, headers and footers, and how they number notes and lines.
#include <algorithm>

#include "document/model/StateFlags.h"
#include "document/model/UnusedHeaders.h"
#include "editing/pages/SectionHeaders.h"
#include "editing/text/JoinedSections.h"
#include "editing/text/MoveKeepingPages.h"
#include "formats/native/rtf/RtfWriter.h"
#include "formats/paste/CopiedSections.h"

namespace {

struct TNoteWords {
  TRtfWord Styles[5], Symbols;  // by TListNumberStyle
  TRtfWord Start;
  TRtfWord Restarts[3];  // by TNoteRestart
};
// The words for the document, and those for a section.
constexpr TNoteWords FootnoteWords[] = {
    {{rw_ftnnar, rw_ftnnruc, rw_ftnnrlc, rw_ftnnauc, rw_ftnnalc},
     rw_ftnnchi,
     rw_ftnstart,
     {rw_ftnrstcont, rw_ftnrestart, rw_ftnrstpg}},
    {{rw_sftnnar, rw_sftnnruc, rw_sftnnrlc, rw_sftnnauc, rw_sftnnalc},
     rw_sftnnchi,
     rw_sftnstart,
     {rw_sftnrstcont, rw_sftnrestart, rw_sftnrstpg}},
};
constexpr TNoteWords EndnoteWords[] = {
    {{rw_aftnnar, rw_aftnnruc, rw_aftnnrlc, rw_aftnnauc, rw_aftnnalc},
     rw_aftnnchi,
     rw_aftnstart,
     {rw_aftnrstcont, rw_aftnrestart, rw_aftnrstcont}},
    {{rw_saftnnar, rw_saftnnruc, rw_saftnnrlc, rw_saftnnauc, rw_saftnnalc},
     rw_saftnnchi,
     rw_saftnstart,
     {rw_saftnrstcont, rw_saftnrestart, rw_saftnrstcont}},
};

}  // namespace

bool TRtfWriter::EndsInRange(const TSection& section) const {
  if (doc_.GetStory(ranges_[0].Start.Par) != stMainText) return false;
  const int par = std::clamp(section.LastPar, 0, doc_.GetStoryEnd(stMainText));
  return std::ranges::any_of(
      ranges_, [&](const TFragment& range) { return range.Start.Par <= par && range.End >= doc_.GetParEndPos(par); });
}

// Nobody needs to select the last mark, nor the empty lines there.
bool TRtfWriter::HoldsAllText() const {
  const auto& [start, end] = ranges_[0];
  if (!options_.Range || start != TDocPos{0, 0} || start.Par == end.Par || doc_.GetStory(end.Par) != stMainText)
    return false;
  const std::u16string behind = doc_.GetRangeText({end, doc_.GetMainTextRange().End});
  return std::ranges::none_of(behind, [](char16_t c) { return c > u' '; });
}

// Whether all of it is copied, not a part. Of several paragraphs at the end of the text nobody needs to select the
// mark, nor of a sheet that goes with others.
bool TRtfWriter::IsWhole(const TSection& section) const {
  if (!options_.Range || doc_.GetStory(ranges_[0].Start.Par) != stMainText) return false;
  if (doc_.Sections.size() == 1) return false;  // then it is text
  const bool isLast = &section == doc_.Sections.back().get();
  const bool isSheet = section.FirstPar > 0 && !SharePaper(doc_, section.FirstPar - 1, section.FirstPar);
  return std::ranges::any_of(ranges_, [&](const TFragment& range) {
    const bool withoutMark =
        isLast && (section.FirstPar < section.LastPar || (isSheet && range.Start.Par < section.FirstPar));
    const TDocPos end{section.LastPar, doc_.GetParLength(section.LastPar) - withoutMark};
    return range.Start <= GetStartOfWhole(doc_, section) && end <= range.End && !IsPartOfText(doc_, section, range);
  });
}

// Chapters bring their pages as well when they are copied together with a whole section of the same text.
bool TRtfWriter::BringsPages(const TSection& section) const {
  if (IsWhole(section)) return true;
  const auto isHeading = [&](int par) {
    return par <= doc_.GetStoryEnd(stMainText) && doc_.Pars[par]->Format[ppOutlineLevel] < BodyText;
  };
  const auto holdsChapters = [&](const TFragment& range) {
    const int next = range.End.Par + (range.End.Offset > 0);
    return range.Start.Offset == 0 && isHeading(range.Start.Par) &&
           (isHeading(next) || next > doc_.GetStoryEnd(stMainText));
  };
  return options_.Range && std::ranges::all_of(ranges_, holdsChapters) &&
         std::ranges::any_of(doc_.Sections,
                             [&](const auto& each) { return IsWhole(*each) && AreOneText(doc_, *each, section); });
}

// Whether it is written behind the text that stands before it.
bool TRtfWriter::FollowsItsText(const TSection& section) const {
  return section.FirstPar > 0 && IsWhole(*doc_.GetSection(section.FirstPar - 1));
}

// For the place where it will be pasted.
int32_t TRtfWriter::DescribeCopied(const TSection& section) const {
  const bool inNotes = doc_.StateFlags[sfClipNotesDoc];  // whose own pages are nobody's
  const bool isOwn = &section == doc_.Sections.back().get() || doc_.Pars[section.LastPar]->Has(pfEndsForOthers);
  if (!BringsPages(section) || (inNotes && isOwn)) return csPart;
  const int32_t beginning = FindSectionBeginning(doc_, section);
  if (!IsWhole(section)) return beginning | csOnlyTitle | csOnlyNumber | csIsText;
  const auto isPart = [&] {
    return !inNotes && !std::ranges::all_of(doc_.Sections, [&](const auto& each) { return IsWhole(*each); });
  };
  const auto hasTitle = [](const auto& each) { return each->PageSetup.TitlePage == 1; };
  const bool onlyTitle =
      section.PageSetup.TitlePage == 1 && std::ranges::count_if(doc_.Sections, hasTitle) == 1 && isPart();
  const bool onlyNumber = BeginsNumbersAlone(doc_, section) && isPart();
  return beginning | (onlyTitle ? csOnlyTitle : 0) | (onlyNumber ? csOnlyNumber : 0) |
         (FindTextBeforeSheet(doc_, section) ? csIsText : 0);
}

void TRtfWriter::WriteNoteOptions(const TSection& section, bool ofDocument) {
  const auto write = [&](const TNoteOptions& options, const TNoteWords& words) {
    out_.Word(words.Start, options.StartAt);
    out_.Word(words.Restarts[std::clamp(options.Restart, 0, 2)]);
    out_.Word(options.NumberStyle == nsSymbols ? words.Symbols : words.Styles[std::clamp(options.NumberStyle, 0, 4)]);
  };
  const bool beneath = section.FootnoteOptions.Position == npBeneathText;
  out_.Word(ofDocument ? (beneath ? rw_ftntj : rw_ftnbj) : (beneath ? rw_sftntj : rw_sftnbj));
  write(section.FootnoteOptions, FootnoteWords[!ofDocument]);
  if (ofDocument) out_.Word(section.EndnoteOptions.Position == npSectionEnd ? rw_aendnotes : rw_aenddoc);
  write(section.EndnoteOptions, EndnoteWords[!ofDocument]);
}

void TRtfWriter::WriteNoteSeparators() {
  bool footnotes = false, endnotes = false;
  if (doc_.StoryCounts[stFootnotes] + doc_.StoryCounts[stEndnotes] > 0) {
    for (const TField* reference : doc_.CollectFields(ranges_, fkNoteRef)) {
      (reference->Related && reference->Related->Endnote ? endnotes : footnotes) = true;
    }
  }
  out_.Word(rw_fet, endnotes ? 1 + footnotes : 0);
  if (!footnotes && !endnotes && doc_.NoteSeparators == BothSeparators) return;
  static constexpr std::tuple<TRtfWord, TRtfWord, int> separators[] = {{rw_ftnsep, rw_chftnsep, FootnoteSeparator},
                                                                       {rw_ftnsepc, rw_chftnsepc, FootnoteSeparator},
                                                                       {rw_aftnsep, rw_chftnsep, EndnoteSeparator},
                                                                       {rw_aftnsepc, rw_chftnsepc, EndnoteSeparator}};
  for (const auto& [group, line, bit] : separators) {
    out_.Destination(group);
    out_.Word(rw_pard);
    out_.Word(rw_plain);
    if (doc_.NoteSeparators & bit) out_.Word(line);
    out_.Paragraph();
    out_.Close();
  }
}

void TRtfWriter::WriteSectionEnd(int next, TBreakKind kind) {
  out_.Word(rw_sect);
  out_.Word(rw_sectd);
  WriteBreakKind(kind);
  if (next < doc_.StoryCounts[stMainText]) {
    const TSection& section = *doc_.GetSection(next);
    if (SaysCopied()) out_.Word(rw_copiedsection, DescribeCopied(section));
    WriteSectionFormat(section, false);
  }
  WriteParReset();  // else LibreOffice gives the next paragraph no style
}

void TRtfWriter::WriteBreakKind(TBreakKind kind) {
  if (kind == sbContinuous) out_.Word(rw_sbknone);
  if (kind == sbEvenPage) out_.Word(rw_sbkeven);
  if (kind == sbOddPage) out_.Word(rw_sbkodd);
  sectionBegin_ = kind;
}

// In a section that goes on on the same page LibreOffice takes a page break for the end of the section: it loses the
// real end, and begins the page with an empty line. Elsewhere it doesn't, and what a section says last holds.
void TRtfWriter::WritePageBreak(int par) {
  if (sectionBegin_ != sbContinuous || doc_.GetStory(par) != stMainText) return out_.Word(rw_page);
  out_.Word(rw_sbkpage);
  out_.Word(rw_page);
  out_.Word(rw_sbknone);
}

// LibreOffice drops the empty paragraph in front of a section that goes on, and with it the page break before its mark.
bool TRtfWriter::HidesPageBreak(const TSection& ended, int par) const {
  const TPar& end = *doc_.Pars[par];
  if (BreakKindToWrite(doc_, ended) != sbContinuous || !end.OnlyBreaksBefore(end.Length() - 1)) return false;
  if (end.Length() > 1) return end.GetChar(end.Length() - 2) == scPageBreak;
  if (par == ended.FirstPar || par == 0) return false;
  const TPar& before = *doc_.Pars[par - 1];
  return before.Length() > 1 && before.EndsWithMark(scParEnd) && before.GetChar(before.Length() - 2) == scPageBreak;
}

void TRtfWriter::WriteHeadersAndFooters(const TSection& section, bool first) {
  static constexpr TRtfValue words[] = {{rw_header, hsHeader}, {rw_headerl, hsEvenHeader}, {rw_headerf, hsFirstHeader},
                                        {rw_footer, hsFooter}, {rw_footerl, hsEvenFooter}, {rw_footerf, hsFirstFooter}};
  const bool alone = BringsPages(section) && !FollowsItsText(section);
  auto headers = HeadersToWrite(doc_, section, alone || first);
  // One without any says so, where others of the text have some.
  for (int slot = 0; alone && (options_.ToMemory || !first) && slot < HeaderSlotCount; slot++) {
    const auto hasText = [&](const auto& each) {
      return !GetHeaderLook(doc_, each->HeaderFooters[static_cast<size_t>(slot)]).IsEmpty();
    };
    if (std::ranges::none_of(headers, [&](const auto& header) { return header.first == slot; }) &&
        std::ranges::any_of(doc_.Sections, hasText))
      headers.emplace_back(THeaderSlot(slot), nullptr);
  }
  const bool facing = doc_.Sections[0]->PageSetup.EvenOddHeaders;
  const auto writes = [&](THeaderSlot slot) {
    return (facing && section.HeaderFooters[slot]) ||
           std::ranges::any_of(headers, [&](const auto& header) { return header.first == slot; });
  };
  const bool whole = !options_.Range;
  if (whole && section.IsAnnex) out_.Word(rw_annex);
  for (const auto& [slot, area] : headers) {
    const TField* own = section.HeaderFooters[slot];
    const bool isAsNone = !own || (IsUnusedHeader(doc_, *own) && !section.GetInheritedHeader(slot));
    if (whole && isAsNone) out_.Word(rw_hostheader);  // what follows is said for other programs
    const TRtfWord word = RtfWordFor(words, slot, rw_header);
    const bool odd = (slot == hsHeader && writes(hsEvenHeader)) || (slot == hsFooter && writes(hsEvenFooter));
    out_.Group(!odd ? word : slot == hsHeader ? rw_headerr : rw_footerr);
    const TState outside = now_;
    WriteParReset();
    if (area) {
      WriteRange(doc_.GetFieldRange(*area));
    } else {
      out_.Word(rw_par);
    }
    out_.Close();
    now_ = outside;
  }
}

void TRtfWriter::WriteSectionSettings(const TSection& section, bool first) {
  const TPageSetup page = first ? doc_.GetPageSetupSection(section)->PageSetup : PageSetupToWrite(doc_, section);
  if (first) documentSetup_ = page;
  // The first one says everything: each program has its own idea of a page.
  const auto measure = [&](int32_t TPageSetup::*member, TRtfWord docWord, TRtfWord sectionWord) {
    if (first || page.*member != documentSetup_.*member) out_.Word(first ? docWord : sectionWord, page.*member);
  };
  measure(&TPageSetup::Width, rw_paperw, rw_pgwsxn);
  measure(&TPageSetup::Height, rw_paperh, rw_pghsxn);
  measure(&TPageSetup::Left, rw_margl, rw_marglsxn);
  measure(&TPageSetup::Right, rw_margr, rw_margrsxn);
  measure(&TPageSetup::Top, rw_margt, rw_margtsxn);
  measure(&TPageSetup::Bottom, rw_margb, rw_margbsxn);
  if (page.Landscape) out_.Word(rw_lndscpsxn);
  if (first && page.MirrorMargins) out_.Word(rw_margmirror);
  if (page.HeaderDistance != 720) out_.Word(rw_headery, page.HeaderDistance);
  if (page.FooterDistance != 720) out_.Word(rw_footery, page.FooterDistance);
  if (first && page.EvenOddHeaders) out_.Word(rw_facingp);
  // One that goes on behind another has no first page, even where its text begins one.
  if (page.TitlePage && (first || doc_.GetPageSetupSection(section) == &section)) out_.Word(rw_titlepg);
  if (!page.NoEndnotes) out_.Word(rw_endnhere);
  static constexpr TRtfWord pageNumbers[] = {rw_pgndec, rw_pgnlcltr, rw_pgnucltr, rw_pgnlcrm, rw_pgnucrm};
  out_.Word(pageNumbers[std::clamp(section.PageNumberFormat, 0, 4)]);
  if (section.PageNumberStart >= 0) {
    out_.Word(rw_pgnrestart);
    out_.Word(rw_pgnstarts, section.PageNumberStart);
  } else {
    out_.Word(rw_pgncont);
  }
  const TSectionFormat& format = section.Format;
  if (format.ColumnCount > 1) {
    out_.Word(rw_cols, format.ColumnCount);
    if (format.ColumnSpacing != 720) out_.Word(rw_colsx, format.ColumnSpacing);
    for (int i = 0; !format.EqualWidth && i < format.ColumnCount; i++) {
      const TColumn& column = format.Columns[static_cast<size_t>(i)];
      out_.Word(rw_colno, i + 1);
      out_.Word(rw_colw, column.Width);
      if (i + 1 < format.ColumnCount) out_.Word(rw_colsr, column.Spacing);
    }
    if (format.SeparatorLine) out_.Word(rw_linebetcol);
  }
  WriteNoteOptions(section, false);
  const TPageSetup& lines = section.PageSetup;  // those of its own text
  if (lines.LineNumberInterval > 0) {
    out_.Word(rw_linemod, lines.LineNumberInterval);
    if (lines.LineNumberDistance != 0) out_.Word(rw_linex, lines.LineNumberDistance);
    if (lines.LineNumberStart > 1) out_.Word(rw_linestarts, lines.LineNumberStart);
    if (lines.LineNumberRestart == lnEachSection) out_.Word(rw_linerestart);
    if (lines.LineNumberRestart == lnContinuous) out_.Word(rw_linecont);
  }
}

void TRtfWriter::WriteSectionFormat(const TSection& section, bool first) {
  WriteSectionSettings(section, first);
  const bool hasEnd = EndsInRange(section) || BringsPages(section);
  if (first && !hasEnd && !HoldsAllText()) return;
  if (hasEnd) out_.Word(rw_sectfullsaved);
  // LibreOffice draws the line above the notes only in sections that begin with one.
  if (!first && doc_.StoryCounts[stFootnotes] > 0 && (doc_.NoteSeparators & FootnoteSeparator))
    out_.Raw("{\\upr{\\chftnsep}{\\*\\ud}}");
  WriteHeadersAndFooters(section, first);
}
