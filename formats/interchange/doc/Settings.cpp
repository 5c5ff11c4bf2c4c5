/*
 * Carries document options, properties and section settings between the program's own structures
 * and the binary Word format. ReadProperties takes the DOP and the associated texts first, then
 * lets the two property sets replace what they hold, so the order of its steps decides which
 * source wins. ReadSection starts from document-wide settings, lays the section's sprms over them
 * and limits the note options last. In the other direction the Write functions return bytes and
 * leave their placing to the caller. The same offset and member tables serve both directions, so a
 * changed entry changes reading and writing together.
 */
#include "formats/interchange/doc/Settings.h"

#include <algorithm>

#include "document/layout/FormerRules.h"
#include "foundation/settings/ProgramVersion.h"
#include "foundation/streams/PropertySet.h"
#include "foundation/text/Encoding.h"
#include "foundation/text/Text.h"

namespace worddoc {
namespace {

// clang-format off
enum TDopField {
  // Byte offsets within the DOP. DopSize is the size WriteDop asks for and has to stay above the
  // last offset, dopRules at 512.
  dopPages = 0, dopFootnotes = 2, dopHyphenation = 5, dopMargins = 6, dopTab = 0x0A, dopHyphenZone = 0x0E,
  dopHyphenLimit = 0x10, dopLanguage = 0x12, dopCreated = 0x14, dopSaved = 0x18, dopPrinted = 0x1C, dopWords = 0x26,
  dopCharsWithSpaces = 0x2A, dopPageCount = 0x2E, dopEndnotes = 0x34, dopEndnotePlace = 0x36, dopZoom = 0x52,
  dopView = 0x19A, dopChars = 0x1AA, dopFootnoteStyle = 0x1EC, dopEndnoteStyle = 0x1EE, dopRules = 0x200, DopSize = 544
};
// clang-format on
constexpr int SpacesAddUpRule = 4;
// The position is the two-bit code in the file. ReadDop indexes with a value masked to 0 to 3, so
// there must be four entries.
constexpr TZoomMode ZoomModes[] = {zmPercent, zmWholePage, zmPageWidth, zmTextWidth};

// The texts by their numbers in the three places that have some.
using TTextNumber = std::pair<uint32_t, std::u16string TDocProps::*>;
// The numbers are positions in the list of associated texts and index it directly, so they must
// stay below AssociatedCount.
constexpr TTextNumber AssociatedNumbers[] = {{2, &TDocProps::Title},
                                             {3, &TDocProps::Subject},
                                             {4, &TDocProps::Keywords},
                                             {5, &TDocProps::Comments},
                                             {6, &TDocProps::Author}};
// The order differs from the associated texts: here 4 is the author and 5 the keywords, there 4 is
// the keywords and 6 the author.
constexpr TTextNumber SummaryNumbers[] = {{2, &TDocProps::Title},
                                          {3, &TDocProps::Subject},
                                          {4, &TDocProps::Author},
                                          {5, &TDocProps::Keywords},
                                          {6, &TDocProps::Comments}};
constexpr TTextNumber DocumentSummaryNumbers[] = {
    {2, &TDocProps::Category}, {14, &TDocProps::Manager}, {15, &TDocProps::Company}};
constexpr std::pair<uint32_t, int32_t TAutoDocProps::*> SummaryCounts[] = {
    {14, &TAutoDocProps::Pages}, {15, &TAutoDocProps::Words}, {16, &TAutoDocProps::CharsWithSpaces}};
// Used for writing only. On reading, the dates come from the DOP.
constexpr std::pair<uint32_t, TDateTime TAutoDocProps::*> SummaryDates[] = {
    {11, &TAutoDocProps::LastPrinted}, {12, &TAutoDocProps::Created}, {13, &TAutoDocProps::LastSaved}};
enum { AssociatedLastAuthor = 7, AssociatedCount = 18 };
// SummaryPars and SummaryVersion are numbers in the document summary set, the others in the
// summary set. So SummaryPars doesn't clash with the comments, which are also 6.
enum { SummaryLastAuthor = 8, SummaryRevision = 9, SummaryProgram = 18, SummaryPars = 6, SummaryVersion = 29 };

// Falls back to the author when nobody is recorded as the last one. The result refers into `props`
// and must not outlive it.
const std::u16string& LastAuthor(const TDocProps& props) {
  return props.Auto.LastAuthor.empty() ? props.Author : props.Auto.LastAuthor;
}
std::u16string Digits(int32_t number) { return Utf8ToWide(std::to_string(number)); }

// What files say of notes is limited to what we have.
void Limit(TNoteOptions& notes, bool endnotes) {
  // A start shares a 16-bit word with two bits for the restart, which leaves 14 bits: 0x3FFF << 2
  // | 3 is just 0xFFFF.
  notes.StartAt = std::clamp(notes.StartAt, 1, 0x3FFF);
  // Endnotes can't restart on each page, so their limit is lower. The comparison relies on the
  // order of the enumeration's values.
  if (notes.Restart > (endnotes ? nrEachSection : nrEachPage)) notes.Restart = nrContinuous;
  if (endnotes && notes.Position != npSectionEnd) notes.Position = npDocumentEnd;
  if (!endnotes && notes.Position != npBeneathText) notes.Position = npPageBottom;
}

// Needs a first section to exist already, as that receives the page and note options.
void ReadDop(TDocFiles& doc, TBytes dop) {
  TSection& section = *doc.Sections[0];
  section.PageSetup.EvenOddHeaders = dop.Byte(dopPages) & 1;
  section.PageSetup.MirrorMargins = dop.Byte(dopMargins) >> 5 & 1;
  // Separate words for the number styles need a DOP of at least 0x1F0 bytes. In a shorter one they
  // are four-bit fields in the word at dopEndnotePlace, the footnotes' from bit 2 and the
  // endnotes' from bit 6.
  const bool hasStyles = dop.Data.size() >= dopEndnoteStyle + 2;
  const int footnotes = dop.Word(dopFootnotes), endnotes = dop.Word(dopEndnotes), place = dop.Word(dopEndnotePlace);
  // The order is position, number style, start, restart. A footnote word of 6 gives start 1 (6 >>
  // 2) and restart 2 (6 & 3). The values are taken as they are; ReadSection limits its own copy.
  section.FootnoteOptions = {dop.Byte(dopPages) >> 5 & 3, hasStyles ? dop.Word(dopFootnoteStyle) : place >> 2 & 15,
                             footnotes >> 2, footnotes & 3};
  section.EndnoteOptions = {place & 3, hasStyles ? dop.Word(dopEndnoteStyle) : place >> 6 & 15, endnotes >> 2,
                            endnotes & 3};

  // The programs that knew no such rule, and wrote less, always added them.
  doc.StateFlags.set(sfSpacesAddUp, dop.Data.size() <= dopRules || dop.Byte(dopRules) & SpacesAddUpRule);
  doc.StateFlags.set(sfFormerRules);
  // Zero or a negative interval leaves the default that the document already has.
  if (dop.Short(dopTab) > 0) doc.DefaultTabInterval = dop.Short(dopTab);
  if (dop.Word(dopLanguage) >= NoProofing) doc.DefaultLanguage = dop.Word(dopLanguage);
  // Bits 3 to 11 hold the percentage and bits 12 and 13 the mode. 8992 is 100 << 3 | 2 << 12, so
  // it gives 100 percent and ZoomModes[2], the page width.
  const int32_t zoom = dop.Word(dopZoom) >> 3 & 511;
  doc.Zoom = zoom >= 10 && zoom <= 500 ? zoom : 100;
  doc.ZoomMode = ZoomModes[dop.Word(dopZoom) >> 12 & 3];
  doc.Hyphenation = {(dop.Byte(dopHyphenation) & 16) != 0, (dop.Byte(dopHyphenation) & 8) != 0, dop.Word(dopHyphenZone),
                     dop.Word(dopHyphenLimit)};
  TAutoDocProps& props = doc.Props.Auto;
  props.Created = DttmToDateTime(dop.Long(dopCreated));
  props.LastSaved = DttmToDateTime(dop.Long(dopSaved));
  props.LastPrinted = DttmToDateTime(dop.Long(dopPrinted));
  props.Words = static_cast<int32_t>(dop.Long(dopWords));
  props.CharsWithSpaces = static_cast<int32_t>(dop.Long(dopCharsWithSpaces));
  props.Chars = static_cast<int32_t>(dop.Long(dopChars));
  props.Pages = dop.Word(dopPageCount);
}

// Leaves `value` alone when the number is missing or holds another type. That keeps what an
// earlier source gave, and std::get from throwing.
template <class T>
void Take(const TPropertySet& set, uint32_t number, T& value) {
  if (set.contains(number) && std::holds_alternative<T>(set.at(number))) value = std::get<T>(set.at(number));
}

// For numbers that are stored as text. The present value is also the default for the conversion,
// so a missing entry doesn't reset it.
void TakeDigits(const TPropertySet& set, uint32_t number, int32_t& value) {
  std::u16string digits;
  Take(set, number, digits);
  value = StrToIntDefW(digits, value);
}

}  // namespace

// --- The document

void ReadProperties(TDocFiles& doc, const TWordFile& file, const TCompoundFile& container) {
  // Without a settings block the document keeps the options it came with.
  if (const TBytes dop = file.Block(Settings); !dop.Data.empty()) ReadDop(doc, dop);
  TDocProps& props = doc.Props;
  std::vector<std::u16string> texts = ReadStrings(file.Block(AssociatedTexts), file.Old, file.CodePage);
  // A file may have fewer texts than the positions used below. The missing ones become empty
  // instead of being read past the end.
  texts.resize(AssociatedCount);
  for (const auto& [number, text] : AssociatedNumbers) props.*text = texts[number];
  props.Auto.LastAuthor = texts[AssociatedLastAuthor];
  // For old files the DOP and the associated texts are the only sources; the property sets are not
  // looked at.
  if (file.Old) return;

  const auto read = [&](const TPropertySetKind& kind) {
    return ReadPropertySet(kind, container.Read(kind.StreamName));
  };
  const TPropertySet summary = read(SummaryInformation), more = read(DocumentSummaryInformation);
  // From here on the sets replace what the DOP and the associated texts gave, but only where they
  // have a value of the right type.
  for (const auto& [number, text] : SummaryNumbers) Take(summary, number, props.*text);
  for (const auto& [number, count] : SummaryCounts) Take(summary, number, props.Auto.*count);
  for (const auto& [number, text] : DocumentSummaryNumbers) Take(more, number, props.*text);
  Take(summary, SummaryLastAuthor, props.Auto.LastAuthor);
  TakeDigits(summary, SummaryRevision, props.Auto.Revision);
  TakeDigits(more, SummaryVersion, props.Auto.Version);
}

// Takes the note, header and margin options from the first section, where ReadDop puts them. The
// bit layouts here must mirror the ones there.
std::string WriteDop(TDocFiles& doc) {
  const TSection& section = *doc.Sections[0];
  const TNoteOptions &footnotes = section.FootnoteOptions, &endnotes = section.EndnoteOptions;
  TByteWriter dop(DopSize);
  // Bit 0 is for even and odd headers, bits 5 and 6 for the footnote position: position 1 with
  // such headers gives 33.
  dop.SetByte(dopPages, section.PageSetup.EvenOddHeaders | footnotes.Position << 5);
  dop.SetByte(dopMargins, section.PageSetup.MirrorMargins << 5);
  dop.SetWord(dopFootnotes, footnotes.StartAt << 2 | footnotes.Restart);
  dop.SetWord(dopFootnoteStyle, footnotes.NumberStyle);
  dop.SetWord(dopEndnotes, endnotes.StartAt << 2 | endnotes.Restart);
  // Only the position goes here. The number styles have their own words, which ReadDop prefers in
  // a DOP of this size.
  dop.SetWord(dopEndnotePlace, endnotes.Position);
  dop.SetWord(dopEndnoteStyle, endnotes.NumberStyle);

  // ReadDop takes the rule as set when the DOP ends before this byte, so a cleared flag survives
  // only because DopSize reaches beyond it.
  dop.SetByte(dopRules, doc.StateFlags[sfSpacesAddUp] ? SpacesAddUpRule : 0);
  dop.SetWord(dopTab, doc.DefaultTabInterval);
  dop.SetWord(dopLanguage, doc.DefaultLanguage);
  // The cap goes by the order of the enumeration. A mode missing from ZoomModes would be found at
  // index 4, which doesn't fit into the two bits for it.
  const TZoomMode mode = std::min(doc.GetOwnZoomMode(), zmWholePage);
  dop.SetWord(dopZoom, (doc.GetOwnZoom() & 511) << 3 | (std::ranges::find(ZoomModes, mode) - ZoomModes) << 12);
  dop.SetWord(dopView, 18);
  dop.SetByte(dopHyphenation, doc.Hyphenation.Automatic << 4 | doc.Hyphenation.Capitals << 3);
  dop.SetWord(dopHyphenZone, doc.Hyphenation.Zone);
  dop.SetWord(dopHyphenLimit, doc.Hyphenation.ConsecutiveLimit);
  const TAutoDocProps& props = doc.Props.Auto;
  dop.SetLong(dopCreated, DateTimeToDttm(props.Created));
  dop.SetLong(dopSaved, DateTimeToDttm(props.LastSaved));
  dop.SetLong(dopPrinted, DateTimeToDttm(props.LastPrinted));
  dop.SetLong(dopWords, props.Words);
  dop.SetLong(dopCharsWithSpaces, props.CharsWithSpaces);
  dop.SetLong(dopChars, props.Chars);
  dop.SetWord(dopPageCount, props.Pages);
  return dop.Data;
}

std::string WriteAssociatedTexts(const TDocProps& props) {
  // Entries without a number of ours stay empty but are still written, because a reader finds the
  // texts by position.
  std::array<std::u16string, AssociatedCount> texts;
  for (const auto& [number, text] : AssociatedNumbers) texts[number] = props.*text;
  texts[AssociatedLastAuthor] = LastAuthor(props);
  return WriteStrings(texts);
}

std::string WriteSummary(const TDocProps& props) {
  TPropertySet set = {{SummaryProgram, Utf8ToWide(GetProgramAndVersion())}, {SummaryLastAuthor, LastAuthor(props)}};
  for (const auto& [number, text] : SummaryNumbers) set[number] = props.*text;
  for (const auto& [number, count] : SummaryCounts) set[number] = props.Auto.*count;
  for (const auto& [number, date] : SummaryDates) {
    // Zero stands for no date, and is left out rather than written as a real one.
    if (props.Auto.*date != 0) set[number] = props.Auto.*date;
  }
  // Written as text, since TakeDigits accepts nothing else when the file is read again.
  if (props.Auto.Revision > 0) set[SummaryRevision] = Digits(props.Auto.Revision);
  return WritePropertySet(SummaryInformation, set);
}

std::string WriteDocumentSummary(const TDocFiles& doc) {
  TPropertySet set = {{SummaryPars, doc.StoryCounts[stMainText]}};
  for (const auto& [number, text] : DocumentSummaryNumbers) set[number] = doc.Props.*text;
  if (doc.Props.Auto.Version != 0) set[SummaryVersion] = Digits(doc.Props.Auto.Version);
  return WritePropertySet(DocumentSummaryInformation, set);
}

// --- Sections

namespace {

constexpr std::pair<TSprmCode, int32_t TPageSetup::*> PageMeasures[] = {
    {sprmSXaPage, &TPageSetup::Width},
    {sprmSYaPage, &TPageSetup::Height},
    {sprmSDxaLeft, &TPageSetup::Left},
    {sprmSDxaRight, &TPageSetup::Right},
    {sprmSDyaTop, &TPageSetup::Top},
    {sprmSDyaBottom, &TPageSetup::Bottom},
    {sprmSDyaHdrTop, &TPageSetup::HeaderDistance},
    {sprmSDyaHdrBottom, &TPageSetup::FooterDistance}};
// Pairs a code with a note kind and one of its options, so that one loop reads and one writes
// them. The endnotes' position has no row: it is taken from the document alone.
constexpr struct {
  TSprmCode Code;
  TNoteOptions TSectionSettings::*Notes;
  int32_t TNoteOptions::*Option;
} NoteOptions[] = {{sprmSFpc, &TSectionSettings::FootnoteOptions, &TNoteOptions::Position},
                   {sprmSNfcFtnRef, &TSectionSettings::FootnoteOptions, &TNoteOptions::NumberStyle},
                   {sprmSNFtn, &TSectionSettings::FootnoteOptions, &TNoteOptions::StartAt},
                   {sprmSRncFtn, &TSectionSettings::FootnoteOptions, &TNoteOptions::Restart},
                   {sprmSNfcEdnRef, &TSectionSettings::EndnoteOptions, &TNoteOptions::NumberStyle},
                   {sprmSNEdn, &TSectionSettings::EndnoteOptions, &TNoteOptions::StartAt},
                   {sprmSRncEdn, &TSectionSettings::EndnoteOptions, &TNoteOptions::Restart}};
// The position is the code in the file. Since sbNextPage appears twice, the column break can be
// read but is never written.
constexpr TBreakKind SectionStarts[] = {sbContinuous, sbNextPage /* the next column */, sbNextPage, sbEvenPage,
                                        sbOddPage};
constexpr int32_t UsualDistance = 720, LandscapeCode = 2;

// Applies one sprm to what the earlier ones left, so the last of a kind wins. Page borders are the
// exception: they add up. The gutter and the page number restart are left to ReadSection.
void ApplySectionSprm(TWordSection& section, const TSprm& sprm) {
  TSectionSettings& settings = section.Settings;
  TPageSetup& page = settings.PageSetup;
  TSectionFormat& format = settings.Format;
  const int32_t value = sprm.Int();
  // A value beyond the limit counts as 0, not as the limit: a line number interval of 150 turns
  // line numbers off.
  const auto upTo = [&](int32_t most) { return value <= most ? value : 0; };
  for (const auto& [code, measure] : PageMeasures) {
    if (code == sprm.Code) page.*measure = std::abs(sprm.Signed());  // a negative margin doesn't give way to a header
  }
  for (const auto& each : NoteOptions) {
    if (each.Code == sprm.Code) settings.*each.Notes.*each.Option = value;
  }
  if (sprm.IndexIn(sprmSBrc80, 4) >= 0 || sprm.IndexIn(sprmSBrc, 4) >= 0) {
    section.HasPageBorders |= DrawsLine(sprm.Operand);
  }
  // Byte 0 of the operand is the column and the next two bytes are its measure. The check comes
  // first because the column is used as an index.
  if (sprm.IndexIn(sprmSDxaColWidth, 2) >= 0 && sprm.Operand.Byte(0) < TSectionFormat::MaxColumns) {
    TColumn& column = format.Columns[sprm.Operand.Byte(0)];
    (sprm.Code == sprmSDxaColWidth ? column.Width : column.Spacing) = std::max<int32_t>(0, sprm.Operand.Short(1));
  }
  // clang-format off
  switch (sprm.Code) {
    case sprmSBOrientation: page.Landscape = value == LandscapeCode; break;
    case sprmSVjc: section.AlignsPages = value != 0; break;
    case sprmSIHeadingPgn: section.NumbersPagesByChapter = value != 0; break;
    case sprmSFTitlePage: page.TitlePage = value != 0; break;
    // The sprm says that endnotes are placed here, our flag that they are not, hence the reversal.
    case sprmSFEndnote: page.NoEndnotes = value == 0; break;
    case sprmSLnc: page.LineNumberRestart = std::min<int32_t>(value, lnContinuous); break;
    case sprmSNLnnMod: page.LineNumberInterval = upTo(100); break;
    case sprmSDxaLnn: page.LineNumberDistance = upTo(31680); break;
    // The file counts from 0 and we from 1. Anything above 32766 falls back to 0 and so becomes 1.
    case sprmSLnnMin: page.LineNumberStart = upTo(32766) + 1; break;
    // Stored as the number of columns less one, so 1 means two columns. The cap keeps the count
    // within what TSectionFormat can hold.
    case sprmSCcolumns: format.ColumnCount = std::min(value + 1, TSectionFormat::MaxColumns); break;
    case sprmSFEvenlySpaced: format.EqualWidth = value != 0; break;
    case sprmSDxaColumns: format.ColumnSpacing = std::max(0, sprm.Signed()); break;
    case sprmSLBetween: format.SeparatorLine = value != 0; break;
    case sprmSNfcPgn:
      settings.PageNumberFormat = WordNfcToNumberFormat(value);
      section.DashesPages = value == NumberInDashes;
      break;
    case sprmSPgnStart: settings.PageNumberStart = value; break;
    case sprmSBkc: section.Start = value < std::ssize(SectionStarts) ? SectionStarts[value] : sbNextPage; break;
    case sprmSGprfIhdt: section.HeaderSlots = sprm.Value(); break;
  }
  // clang-format on
}

}  // namespace

// Sprms state only what differs from Word's defaults, so those must be in place first: a page of
// 12240 by 15840 twips is 8.5 by 11 inches, and side margins of 1800 are 1.25 inches.
TWordSection ReadSection(const TSprms& sprms, const TSectionSettings& ofDocument) {
  TWordSection section;
  TSectionSettings& settings = section.Settings;
  settings.PageSetup = {.Width = 12240,
                        .Height = 15840,
                        .Left = 1800,
                        .Right = 1800,
                        .Top = 1440,
                        .Bottom = 1440,
                        .MirrorMargins = ofDocument.PageSetup.MirrorMargins,
                        .EvenOddHeaders = ofDocument.PageSetup.EvenOddHeaders};
  settings.FootnoteOptions = ofDocument.FootnoteOptions;
  settings.EndnoteOptions = ofDocument.EndnoteOptions;
  settings.PageNumberStart = 1;
  // The restart and the gutter are collected and applied after the loop, since sprms may come in
  // another order. A left margin that followed the gutter would otherwise overwrite the sum.
  bool restarts = false;
  int32_t binding = 0;
  for (const TSprm& sprm : sprms) {
    ApplySectionSprm(section, sprm);
    if (sprm.Code == sprmSDzaGutter) binding = std::max(0, sprm.Signed());
    if (sprm.Code == sprmSFPgnRestart) restarts = sprm.Value() != 0;
  }
  // -1 means that the numbers go on from the section before. A start without the restart flag is
  // therefore dropped, and a flag without a start gives 1.
  if (!restarts) settings.PageNumberStart = -1;
  settings.PageSetup.Left += binding;  // of which its room is a part here
  // Done last, so that values from the document and from the section's sprms are both covered.
  Limit(settings.FootnoteOptions, false);
  Limit(settings.EndnoteOptions, true);
  return section;
}

std::string WriteSection(const TSectionSettings& section, int32_t start) {
  const TPageSetup& page = section.PageSetup;
  const TSectionFormat& format = section.Format;
  TSprmWriter sprms;
  if (page.Landscape) sprms.Put(sprmSBOrientation, LandscapeCode);
  for (const auto& [code, measure] : PageMeasures) {
    const bool isDistance = code == sprmSDyaHdrTop || code == sprmSDyaHdrBottom;
    // Only header and footer distances may be left out, when they are the usual 720. Page size and
    // margins are always written.
    if (!isDistance || page.*measure != UsualDistance) sprms.Put(code, page.*measure);
  }
  if (page.TitlePage) sprms.Put(sprmSFTitlePage, 1);
  if (page.NoEndnotes) sprms.Put(sprmSFEndnote, 0);
  if (start != sbNextPage) sprms.Put(sprmSBkc, std::ranges::find(SectionStarts, start) - SectionStarts);
  // A single column needs none of this, as the count is one when no sprm says otherwise.
  if (format.ColumnCount > 1) {
    sprms.Put(sprmSCcolumns, format.ColumnCount - 1);
    if (!format.EqualWidth) sprms.Put(sprmSFEvenlySpaced, 0);
    if (format.ColumnSpacing != UsualDistance) sprms.Put(sprmSDxaColumns, format.ColumnSpacing);
    for (int i = 0; i < format.ColumnCount; i++) {
      const TColumnExtent column = GetColumnExtent(format, page, i);
      // Packs the column into the low byte and the measure above it, as ApplySectionSprm unpacks
      // them: column 1 with a width of 4000 gives 1 | 4000 << 8, or 1024001.
      sprms.Put(sprmSDxaColWidth, i | column.Width << 8);
      sprms.Put(sprmSDxaColSpacing, i | column.Spacing << 8);
    }
    if (format.SeparatorLine) sprms.Put(sprmSLBetween, 1);
  }
  sprms.Put(sprmSNfcPgn, NumberFormatToWordNfc(section.PageNumberFormat));
  if (section.PageNumberStart >= 0) {
    // The start has no effect without this flag; ReadSection would set it back to -1.
    sprms.Put(sprmSFPgnRestart, 1);
    sprms.Put(sprmSPgnStart, section.PageNumberStart);
  }
  for (const auto& each : NoteOptions) sprms.Put(each.Code, section.*each.Notes.*each.Option);
  // An interval of 0 means no line numbers, so their other settings are left out as well.
  if (page.LineNumberInterval > 0) {
    sprms.Put(sprmSNLnnMod, page.LineNumberInterval);
    sprms.Put(sprmSLnc, page.LineNumberRestart);
    sprms.Put(sprmSDxaLnn, page.LineNumberDistance);
    // Undoes the + 1 of ApplySectionSprm: a start of 1 is written as 0.
    sprms.Put(sprmSLnnMin, page.LineNumberStart - 1);
  }
  return sprms.Data;
}

}  // namespace worddoc
