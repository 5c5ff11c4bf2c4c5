/*
 * Turns one section of a document into French sentences, with links for what can be changed.
 * BuildSectionDescription brings the sections up to date, binds a TDescriber to the one asked for,
 * and calls a member of it for each open group, in the order of a table. Each member returns plain
 * text in which \r ends a line, and the caller adds headings, rules and the last line end. The
 * links carry ids from TSectionLink, some of them computed, so whoever follows a link has to
 * reverse the same arithmetic.
 */
#include "ui/board/pages/SectionDescription.h"

#include "document/model/FieldCodes.h"
#include "document/model/StateFlags.h"
#include "foundation/text/Encoding.h"
#include "foundation/text/ShellTexts.h"
#include "foundation/text/Text.h"
#include "foundation/text/Units.h"
#include "ui/board/BoardText.h"

namespace {

// The order in which the text lists the slots. Link ids are computed from the slot's own value,
// not from its place here, so reordering this changes only the display.
constexpr THeaderSlot SlotOrder[] = {hsHeader, hsFooter, hsEvenHeader, hsEvenFooter, hsFirstHeader, hsFirstFooter};

std::string Change(TSectionLink link) { return MakeLinkText(link, "Changer..."); }
// The index counts from 0 and the shown number from 1: index 2 gives the id slFirstSection + 2 and
// the words "Section 3". These ids have no upper end, which is why slFirstSection must stay the
// last one of its enum.
std::string SectionLink(int index) {
  return MakeLinkText(slFirstSection + index, "Section\u00A0" + std::to_string(index + 1));
}
// Packs slot and action into one id. With slFirstHeaderLink at 18 and four actions, slot 2 with
// hlDelete gives 18 + 4 * 2 + 3 = 29. Six slots counted from 0 fill 18 to 41, right up to
// slTitlePage at 42, so another slot or action means moving the ids after them.
std::string HeaderLink(int slot, THeaderLink link, std::string_view text) {
  return MakeLinkText(slFirstHeaderLink + HeaderLinkCount * slot + link, text);
}
// The no-break space keeps the number and its unit on the same line.
std::string Length(int32_t twips) { return ReplaceTextA(FormatMeasurement(twips), " ", "\u00A0"); }

// "1, 2, 3, ..."
std::string Sample(int count, std::u16string (*write)(int, int), int style) {
  std::string text;
  for (int number = 1; number <= count; number++) text += Plain(write(number, style)) + ", ";
  return text + "...";
}

// Each group is a text without the end of its last line.
class TDescriber {
 public:
  // The index must be that of an existing section, as At does not check it. The object keeps
  // references into the document, so it should not outlive a change to the sections.
  TDescriber(TDoc& doc, int index)
      : doc_(doc), index_(index), section_(At(index)), number_(std::to_string(index + 1)) {}

  std::string Breaks() const;
  std::string PageSetup() const;
  std::string Columns() const;
  std::string PageNumbers() const;
  std::string LineNumbers() const;
  std::string Headers() const;
  std::string Notes() const;

 private:
  const TSection& At(int index) const { return *doc_.Sections[static_cast<size_t>(index)]; }
  // True when the page layout comes from another section than this one. PageSetup then links to
  // index_ - 1, so it counts on this being false for the first section.
  bool ContinuesPage() const { return doc_.GetPageSetupSection(section_) != &section_; }
  std::string Header(THeaderSlot slot) const;
  std::string OwnHeader(const char* const patterns[], THeaderSlot slot, std::string_view show) const;
  bool IsEmpty(const TField& header) const;
  bool IsOnNoPage(const TField& header) const;

  // Members are initialised in the order of declaration, and At reads doc_ to bind section_, so
  // doc_ has to stay above it.
  TDoc& doc_;
  const int index_;
  const TSection& section_;
  const std::string number_;
};

// A break is described by the format of the section it ends: for index 1, the one before is read
// from section 0 and the one after from section 1 itself. The first section has no line for
// "avant", the last none for "après".
std::string TDescriber::Breaks() const {
  const auto kind = [](const TSection& ended, TSectionLink link) {
    // The clamp keeps an unexpected value inside the table. The words are copied because their
    // first letter is changed, and only that one byte, so they should begin with an ASCII letter.
    std::string words = SectionBreakWords[std::clamp<int>(ended.Format.BreakKind, sbContinuous, sbOddPage)];
    words[0] = UpCaseAsciiChar(words[0]);
    return MakeLinkText(link, words);
  };
  // first is the section whose footnotes end the page, second the one pushed to a new page. The
  // callers pass the described section as plain text and its neighbour as a link.
  const auto note = [](const std::string& first, const std::string& second) {
    return "\r\r" + Bold("Note\u00A0:") + " la " + first +
           " comprend des notes de bas de page tout en bas de sa dernière page. Pour ne pas inclure sur la même page "
           "des "
           "notes de bas de page appartenant à des sections différentes, la " +
           second + " commencera sur une nouvelle page en dépit du fait qu'un saut de section continu la précède.";
  };
  std::string text;
  if (index_ > 0) {
    text = kind(At(index_ - 1), slBreakBefore) + " avant.";
    if (At(index_ - 1).EndsPageForFootnotes) text += note(SectionLink(index_ - 1), "section " + number_);
  }
  if (index_ + 1 < std::ssize(doc_.Sections)) {
    // The line end is added only after a "avant" line, so the text of the first section does not
    // begin with an empty line.
    text += (text.empty() ? "" : "\r") + kind(section_, slBreakAfter) + " après.";
    if (section_.EndsPageForFootnotes) text += note("section " + number_, SectionLink(index_ + 1));
  }
  return text;
}

// Gives the values stored in this section even when its pages are shown with those of another; the
// remark then explains the difference.
std::string TDescriber::PageSetup() const {
  const TPageSetup& page = section_.PageSetup;
  const int size = FindPaperSize(page.Width, page.Height);
  // For a custom size the width is written as a bare number, and only the height goes through
  // Length.
  const std::string paper =
      size == CustomPaper
          ? "personnalisé, " + DecimalText(TwipsToMeasureUnits(page.Width) / 100.0) + " x " + Length(page.Height)
          : GetPaperSizeName(size, page.Landscape);
  // Fill receives all its values as text, even for %d, in the order of the placeholders. Changing
  // a sentence means keeping its list in step.
  std::string text =
      Fill("Format du papier\u00A0: %s, %s. %s\r\r", {paper, OrientationWords[page.Landscape != 0], Change(slPaper)}) +
      Fill("Marges\u00A0: gauche %s, haute %s, droite %s, basse %s, en-tête %s, pied de page %s. %s",
           {Length(page.Left), Length(page.Top), Length(page.Right), Length(page.Bottom), Length(page.HeaderDistance),
            Length(page.FooterDistance), Change(slMargins)});
  if (ContinuesPage()) {
    // The neighbour across the break and the section that supplies the layout are looked up
    // separately, since they need not be the same one.
    const std::string before = SectionLink(index_ - 1);
    text += "\r\r" + Bold("Remarque\u00A0:") +
            Fill(
                " Les caractéristiques ci-dessus sont celles de la section %d. Néanmoins, les pages de la section %d "
                "s'affichent actuellement avec les marges et la mise en page de la %s. Cela est dû au fait que la "
                "section %d est séparée de la %s par un saut de section %s. Si vous voulez que les pages de la section "
                "%d s'affichent avec leurs propres caractéristiques, vous devez changer le type de saut de section "
                "séparant la section %d de la %s.\r%s",
                {number_, number_, SectionLink(doc_.GetPageSetupSection(section_)->Index), number_, before,
                 Bold("continu"), number_, number_, before,
                 MakeLinkText(slBreakBefore, "Cliquez ici pour changer le type du saut de section")});
  }
  return text + "\r\r" +
         CheckBoxLink(slMirrorMargins, page.MirrorMargins,
                      "Pages en vis-à-vis pour toutes les sections de ce document");
}

std::string TDescriber::Columns() const {
  const TSectionFormat& format = section_.Format;
  // A count of 0 is also told as one column.
  if (format.ColumnCount <= 1) return "1 colonne. " + Change(slColumns);
  return Fill(
      "%d colonnes\u00A0; %s%s. %s",
      {std::to_string(format.ColumnCount),
       format.EqualWidth ? "largeurs de colonne identiques" : "les colonnes peuvent avoir des largeurs différentes",
       format.SeparatorLine ? "\u00A0; lignes de séparation entre colonnes" : "", Change(slColumns)});
}

std::string TDescriber::PageNumbers() const {
  // A negative start means that numbering goes on from the section before; 0 is a real start and
  // is written as such.
  const int format = section_.PageNumberFormat, start = section_.PageNumberStart;
  return Fill("Format de numérotation par défaut\u00A0: %s\u00A0; %s. %s",
              {Sample(5, NumberToText, format),
               start < 0 ? "la numérotation suit celle de la section précédente"
                         : "la numérotation commence à " + Plain(NumberToText(start, format)),
               Change(slPageNumbers)});
}

std::string TDescriber::LineNumbers() const {
  const TPageSetup& page = section_.PageSetup;
  // An interval of 0 means no line numbers, whatever the other fields hold. Further down, a
  // distance of 0 is told as "Auto".
  if (!page.LineNumberInterval) return "Aucun numéro de ligne. " + Change(slLineNumbers);
  return Fill(
      "Commencer à\u00A0: %d\u00A0; retrait\u00A0: %s\u00A0; incrément\u00A0: %d\u00A0; %s. %s",
      {std::to_string(page.LineNumberStart), page.LineNumberDistance ? Length(page.LineNumberDistance) : "Auto",
       std::to_string(page.LineNumberInterval),
       LineNumberRestarts[std::clamp<int>(page.LineNumberRestart, lnEachPage, lnContinuous)], Change(slLineNumbers)});
}

// --- Headers and footers

bool TDescriber::IsEmpty(const TField& header) const {
  // Two conditions are needed: the first paragraph holds at most its mark, and the field ends no
  // later than the start of the next paragraph. A range from {12, 0} to {13, 0} with a length of 1
  // is empty; one that ends at {14, 0} is not, even if paragraph 12 is.
  const TFragment range = doc_.GetFieldRange(header);
  return doc_.GetParLength(range.Start.Par) <= 1 && range.End <= TDocPos{range.Start.Par + 1, 0};
}

// Known only once all pages are made; the description follows then.
bool TDescriber::IsOnNoPage(const TField& header) const {
  // In draft view or before pagination is complete the answer is false, so the remark stays away
  // rather than being shown too early. Pages are matched by the address of the field.
  return !doc_.IsDraft() && doc_.StateFlags[sfPaginated] && std::ranges::none_of(doc_.Pages, [&](const auto& page) {
    return page->HeaderField == &header || page->FooterField == &header;
  });
}

// The patterns are indexed by slot, and each takes the link that shows, then the one that deletes.
// Used only for a header the section holds itself, which DeleteHeader on the page depends on.
std::string TDescriber::OwnHeader(const char* const patterns[], THeaderSlot slot, std::string_view show) const {
  return Fill(patterns[slot], {HeaderLink(slot, hlShow, show), HeaderLink(slot, hlDelete, "Supprimer")});
}

// The first section has an empty one of each kind as soon as it has any: that counts as none.
std::string TDescriber::Header(THeaderSlot slot) const {
  constexpr std::string_view show = "Afficher\u00A0/\u00A0Modifier";
  const TField* header = section_.GetShownHeader(slot);
  // Walks back to the section that holds the shown header. For index 3 with a header set in index
  // 1, owner goes 3, 2, 1, and the text links to "Section 2".
  int owner = index_;
  while (owner >= 0 && At(owner).HeaderFooters[slot] != header) owner--;
  // This also catches a later section that inherits the empty one of the first: it is offered a
  // new header instead of being told of an inheritance.
  if (!header || (owner == 0 && IsEmpty(*header)))
    return Fill(HeaderFooterNone[slot], {HeaderLink(slot, hlCreate, "Créer")});
  if (owner < index_) {
    return Fill(HeaderFooterInherited[slot],
                {number_, number_, SectionLink(owner),
                 HeaderLink(slot, hlCreateOwn, Fill(HeaderFooterCreate[slot], {number_}))});
  }
  // From here on the header belongs to this section. An empty one in a later section still counts
  // as its own and can be shown or deleted, unlike in the first.
  if (IsEmpty(*header)) return OwnHeader(HeaderFooterEmpty, slot, show);
  const std::string text = OwnHeader(HeaderFooterPresent, slot, show);
  if (!IsOnNoPage(*header)) return text;
  return text + '\r' +
         Gray(Bold("Remarque\u00A0:") + Fill(" actuellement, aucune des pages du document n'utilise %s en question.",
                                             {HeaderFooterWords[IsFooterSlot(slot)]}));
}

std::string TDescriber::Headers() const {
  std::string text;
  // Pages that continue those of another section do not use this section's headers. Any that it
  // holds are still listed, read straight from its slots, because inheritance has no bearing here.
  if (ContinuesPage()) {
    text = Fill(
        "Les pages de la Section %d utilisent les en-têtes et pieds de page de la section précédente car la Section %d "
        "n'est séparée de la section qui la précède que par un %s continu.",
        {number_, number_, Bold("Saut de section")});
    std::string own;
    for (const THeaderSlot slot : SlotOrder) {
      if (section_.HeaderFooters[slot]) own += '\r' + OwnHeader(HeaderFooterPresent, slot, "Afficher");
    }
    if (!own.empty()) {
      text +=
          " Notez toutefois que la Section " + number_ +
          " a des en-têtes et pieds de page spécifiques. Ceux-ci ne sont cependant pas utilisés actuellement dans le "
          "document\u00A0:\r" +
          own;
    }
  } else {
    for (const THeaderSlot slot : SlotOrder) text += Header(slot) + "\r\r";
    text += CheckBoxLink(slTitlePage, section_.PageSetup.TitlePage,
                         "En-tête et pied de page spécifiques de la première page pour la section " + number_);
  }
  return text + "\r\r" +
         CheckBoxLink(slEvenOddHeaders, section_.PageSetup.EvenOddHeaders,
                      "En-têtes et pieds de page spécifiques des pages paires et impaires pour toutes les sections du "
                      "document");
}

std::string TDescriber::Notes() const {
  // restart comes as a ready index because the two kinds limit it differently: footnotes clamp it
  // to the table, while for endnotes the comparison gives 0 or 1, so nrEachPage would read as
  // entry 0.
  const auto describe = [](const char* kind, const TNoteOptions& notes, const char* place, int restart,
                           TSectionLink link) {
    return Fill(
        "Position des notes de %s\u00A0: %s\u00A0; format de numérotation\u00A0: %s\u00A0; commencer la numérotation "
        "à\u00A0: %s\u00A0; "
        "%s. %s\r\r",
        {kind, place, Sample(4, NumberToTextByStyle, notes.NumberStyle),
         Plain(NumberToTextByStyle(notes.StartAt, notes.NumberStyle)), NoteNumberRestarts[restart], Change(link)});
  };
  const TNoteOptions &foot = section_.FootnoteOptions, &end = section_.EndnoteOptions;
  return describe("bas de page", foot, FootnotePlaces[foot.Position == npPageBottom],
                  std::clamp<int>(foot.Restart, nrContinuous, nrEachPage), slFootnoteOptions) +
         describe("fin", end, EndnotePlaces[end.Position == npDocumentEnd], end.Restart == nrEachSection,
                  slEndnoteOptions) +
         CheckBoxLink(slHideEndnotes, section_.PageSetup.NoEndnotes,
                      "Reporter les notes de fin à la section suivante") +
         "\r\r" +
         CheckBoxLink(slFootnoteSeparator, doc_.NoteSeparators & FootnoteSeparator,
                      "Séparateurs de notes de bas de page dans toutes les sections") +
         "\r\r" +
         CheckBoxLink(slEndnoteSeparator, doc_.NoteSeparators & EndnoteSeparator,
                      "Séparateurs de notes de fin dans toutes les sections");
}

}  // namespace

// openGroups has one bit for each group: 34, which is bits 1 and 5, opens the page setup and the
// headers. Closed groups show only their heading. The caller must check the index first.
std::string BuildSectionDescription(TDoc& doc, int index, int openGroups) {
  // The position in this table is also the group's bit and its place in SectionGroups, so the
  // three must keep the same order. Group numbers 0 to 6 lie below the first link id,
  // slBreakBefore, which doubles as the count; a new group shifts it.
  constexpr std::string (TDescriber::*groups[SectionGroupCount])()
      const = {&TDescriber::Breaks,      &TDescriber::PageSetup, &TDescriber::Columns, &TDescriber::PageNumbers,
               &TDescriber::LineNumbers, &TDescriber::Headers,   &TDescriber::Notes};
  // Must come before the describer, which binds a reference to a section and reads the indexes of
  // others.
  doc.UpdateSectionRanges();
  const TDescriber describer(doc, index);
  std::string text;
  // With a single section there are no breaks to tell of, so group 0 is left out entirely.
  for (int group = doc.Sections.size() > 1 ? 0 : 1; group < SectionGroupCount; group++) {
    const bool open = openGroups >> group & 1;
    if (!text.empty()) text += hmRule;
    text += GroupHeading(group, SectionGroups[group], open);
    if (open) text += (describer.*groups[group])() + '\r';
  }
  return text;
}
