/*
 * Adds an envelope as a last section and reads the addresses back from one by their paragraph
 * styles alone. MakeEnvelope first prepares the section, then shapes its page, imports the two
 * styles and writes the return address before the delivery address. The order matters, because
 * each step works on the last section or the last paragraph as the step before left it. Both
 * addresses are ordinary paragraphs, placed by left indent and space before, so the height of the
 * first decides the gap above the second.
 */
#include "editing/pages/Envelopes.h"

#include <algorithm>

#include "document/model/StateFlags.h"
#include "document/view/CaretFormat.h"
#include "editing/ActionKinds.h"
#include "editing/Actions.h"
#include "editing/DocEditing.h"
#include "editing/formatting/FormatRequests.h"
#include "editing/text/CaretScope.h"
#include "foundation/settings/ToolOptions.h"

namespace {

// The options give places in ten thousandths of the envelope's width or height.
int32_t ShareOf(int32_t length, int32_t tenThousandths) { return length * tenThousandths / 10000; }

// Without its own, the envelope would show the headers of the letter.
void GiveEmptyHeaders(TDocEditing& doc, TSection& section) {
  TDocEditing::THeaderFooters headers;
  TParList pars;
  for (TField*& field : headers) {
    field = doc.NewField(fkHeaderFooter);
    TPar& par = *pars.Add(std::make_unique<TPar>(doc));
    OverrideParProps(par.Format, {{ppLineSpacing, -1}, {ppLineSpacingMultiple, 0}});  // it mustn't push the text down
    TContent& content = par.Content;
    content.AddTag(tkFieldBegin, field->Handle());
    content.AddTag(cpSize, 2);
    content.AddTag(tkChar, scParEnd);
    content.AddTag(tkFieldEnd, field->Handle());
  }
  // Replaces zero paragraphs, so the new ones go in front of the headers and footers already
  // there.
  doc.ReplacePars(doc.GetStoryStart(stHeadersFooters), 0, std::move(pars), stHeadersFooters);
  doc.SetSectHeaders(section, headers);
}

// The end of the document will be the envelope: the endnotes go to the end of the last section before it.
void KeepEndnotesInLetter(TDocEditing& doc) {
  // The first section's setting stands for the whole document here. This must run before the
  // section break is inserted, while the last section is still the letter's.
  if (doc.StoryCounts[stEndnotes] == 0 || doc.Sections[0]->EndnoteOptions.Position != npDocumentEnd) return;
  for (const auto& section : doc.Sections) {
    TSectionSettings settings = *section;
    settings.EndnoteOptions.Position = npSectionEnd;
    // With three sections, the first two hold their endnotes back and the third shows them.
    settings.PageSetup.NoEndnotes = section != doc.Sections.back();
    doc.SetSectionSettings(*section, settings);
  }
}

// Margins are zero so that indents and space before count from the paper's edges. Only the mirror
// and even/odd settings are carried over from the section.
void ShapePage(TDocEditing& doc, TSection& section) {
  TSectionSettings settings = section;
  settings.Format = {};
  settings.PageNumberStart = -1;
  settings.PageSetup = {.Width = EnvelopeOptions.Width,
                        .Height = EnvelopeOptions.Height,
                        .Landscape = 1,
                        .Left = 0,
                        .Right = 0,
                        .Top = 0,
                        .Bottom = 0,
                        .HeaderDistance = 0,
                        .FooterDistance = 0,
                        .MirrorMargins = section.PageSetup.MirrorMargins,
                        .EvenOddHeaders = section.PageSetup.EvenOddHeaders};
  doc.SetSectionSettings(section, settings);
}

// Must come before WriteAddress, which looks both styles up by id in the document. A style that
// the document already has takes the sheet's look.
void ImportAddressStyles(TDocEditing& doc, const TStyleList& sheet) {
  doc.EnsureBuiltinStyle(siNormal);
  TStyleChange change(doc.Styles);
  TImportStylesInfo info(sheet);
  info.ReplaceExisting = true;
  info.Requested = {sheet.IndexOfId(siEnvelopeAddress), sheet.IndexOfId(siEnvelopeReturn)};
  change.Styles.ImportStyles(info);
  for (const int index : info.Imported) change.Changed(index);
  doc.ModifyStyles(std::move(change));
}

// Text that is empty or only breaks gives an empty string: the search returns npos, and adding 1
// wraps it to 0.
std::u16string WithoutLastBreaks(const std::u16string& text) {
  return text.substr(0, text.find_last_not_of(u"\r\n") + 1);
}

// Writes into the last paragraph. Answers how far down it reaches.
int32_t WriteAddress(TDocEditing& doc, const std::u16string& text, int styleId, int32_t left, int32_t spaceBefore) {
  const int style = doc.Styles.IndexOfId(styleId), first = doc.GetStoryEnd(stMainText);
  TCharFormat chars;
  TParFormat pars;
  doc.Styles[style]->ResolveFormat(&chars, &pars);
  FillUnsetParProps(pars, DefaultParFormat());
  pars.Set(ppStyle, style);
  pars.Set(ppLeftIndent, ShareOf(EnvelopeOptions.Width, left));
  doc.SetParFormat(first, pars);
  // The paragraph is still empty, so this one character is its mark.
  doc.FormatParText(first, 0, 1, chars);
  TCharFormat format = GetFormatThere(doc, {first, 0});
  OverrideCharProps(format, chars);
  doc.InsertText(text, {first, 0}, format);

  int32_t height = spaceBefore;
  // The last paragraph is left out. After the return address that is the empty one which its
  // closing break made for the delivery address.
  for (int index = first; index < doc.GetStoryEnd(stMainText); index++) {
    TPar& par = *doc.Pars[index];
    par.Relayout(true, EnvelopeOptions.Width);
    for (const TLine* line : par.Lines) height += line->Height;
    par.Relayout(false);
  }
  // Only the first paragraph gets the space; the address's other lines follow without it.
  doc.FormatParagraphs(doc.GetParRange(first), {{ppSpaceBefore, spaceBefore}});
  return height;
}

}  // namespace

void MakeEnvelope(TDocEditing& doc, const TEnvelope& envelope, const TStyleList& sheet, bool keepSingleSection) {
  doc.LeaveHeaderFooter();
  doc.Do.Run(daEnvelope, [&] {
    const TFlagScope generated(doc, {sfKeepLanguage});
    const int last = doc.GetStoryEnd(stMainText);
    doc.Selection.Reset();
    // A document counts as empty when its main text is one paragraph with nothing but its mark.
    if (!keepSingleSection || last > 0 || doc.GetParLength(0) > 1) {
      KeepEndnotesInLetter(doc);
      doc.InsertSectionBreak(sbNextPage, {last, doc.GetParLength(last) - 1});
      GiveEmptyHeaders(doc, *doc.Sections.back());
    }
    ShapePage(doc, *doc.Sections.back());
    ImportAddressStyles(doc, sheet);

    const TEnvelopeOptions& at = EnvelopeOptions;
    const std::u16string sender = WithoutLastBreaks(envelope.ReturnAddress);
    const int32_t used = sender.empty() ? 0
                                        : WriteAddress(doc, sender + u"\r\n", siEnvelopeReturn, at.RA_Left,
                                                       ShareOf(at.Height, at.RA_Top));
    // The place is measured from the top of the page, but the space starts below the return
    // address. If the place is at 2400 and the return address, with its own space, reaches 780,
    // the space is 1620. A return address that reaches further down gives 0, and the delivery
    // address follows directly.
    WriteAddress(doc, WithoutLastBreaks(envelope.Address), siEnvelopeAddress, at.DA_Left,
                 std::max(0, ShareOf(at.Height, at.DA_Top) - used));
    doc.SetPosBeforeParMark(doc.Caret, doc.GetStoryEnd(stMainText));
    LeaveCaretAt(doc, doc.Caret);
  });
}

// One paragraph in either style is enough to make the section an envelope, even if its text is
// empty. Paragraphs in other styles are skipped.
std::optional<TEnvelope> ReadEnvelope(TDocModel& doc, int par) {
  if (doc.GetStory(par) != stMainText) return {};
  const TSection& section = *doc.GetSection(par);
  std::optional<TEnvelope> envelope;
  for (int index = section.FirstPar; index <= section.LastPar; index++) {
    const TStyle* style = doc.Pars[index]->GetStyle();
    if (!style || (style->Id != siEnvelopeAddress && style->Id != siEnvelopeReturn)) continue;
    if (!envelope) envelope.emplace();
    std::u16string& text = style->Id == siEnvelopeAddress ? envelope->Address : envelope->ReturnAddress;
    // The length less one leaves out the paragraph mark. Breaks go only between lines, so empty
    // paragraphs at the start of an address leave no trace.
    text += (text.empty() ? u"" : u"\r\n") + doc.GetText(MakeParFragment(index, 0, doc.GetParLength(index) - 1));
  }
  return envelope;
}
