// What a package says about the document as a whole, and about its sections.
#include "document/layout/FormerRules.h"
#include "formats/interchange/docx/Reader.h"
#include "foundation/text/Encoding.h"
#include "foundation/text/IsoDates.h"
#include "foundation/text/Text.h"

namespace docx {

namespace {

// The fallback goes through the same limits as the value read. Negative lengths pass, so a caller
// that can't use them applies abs or max itself.
int32_t Length(const TXML* node, std::string_view attr, int32_t fallback) {
  return std::clamp(Number(node, attr, fallback), -LongestLength, LongestLength);
}

// A value out of range gives way to the fallback and isn't moved to the nearest limit: a w:countBy
// of 250 becomes 0 in ReadPage, not 100.
int32_t Within(int32_t value, int32_t least, int32_t most, int32_t fallback) {
  return value >= least && value <= most ? value : fallback;
}

// An option that the element doesn't name keeps the value it had, so settings of the document can
// be read first and those of a section laid over them. An absent position code likewise leaves the
// earlier position, while number style and restart go back to fixed defaults.
void ReadNoteOptions(TNoteOptions& options, const TXML* props) {
  for (const TXML* prop : *props) {
    if (prop->Name == "w:numFmt") options.NumberStyle = CodeOf(NoteNumberStyles, Val(prop), nsArabic);
    if (prop->Name == "w:numRestart") options.Restart = CodeOf(NoteRestarts, Val(prop), nrContinuous);
    if (prop->Name == "w:numStart") options.StartAt = std::clamp(NumberVal(prop, 1), 1, 16383);
    if (prop->Name == "w:pos") options.Position = CodeOf(NotePositions, Val(prop), options.Position);
  }
}

void ReadNoteOptions(TSectionSettings& section, const TXML* props) {
  ReadNoteOptions(section.FootnoteOptions, props->FindChild("w:footnotePr"));
  ReadNoteOptions(section.EndnoteOptions, props->FindChild("w:endnotePr"));
}

// The room for the binding is a part of the margin here.
void ReadPage(TPageSetup& page, const TXML* props, bool gutterAtTop) {
  // Sizes and margins that aren't stated fall back to what the page already holds, so the caller
  // must pass a page filled with sensible values.
  const TXML *size = props->FindChild("w:pgSz"), *margins = props->FindChild("w:pgMar");
  page.Width = Length(size, "w:w", page.Width);
  page.Height = Length(size, "w:h", page.Height);
  const std::u16string_view orient = size->Attr("w:orient");  // some only write the sizes
  // A stated orientation decides even against the measures. Without one, a page of 15840 by 12240
  // counts as landscape, and a square one doesn't.
  page.Landscape = orient == u"landscape" || (orient.empty() && page.Width > page.Height);
  // The file may give these two a minus sign, which is dropped here: -1440 is read as 1440. Left
  // and right keep theirs.
  page.Top = std::abs(Length(margins, "w:top", page.Top));
  page.Bottom = std::abs(Length(margins, "w:bottom", page.Bottom));
  // Both side margins must be read before the gutter is added, as reading replaces the field. A
  // w:left of 1800 with a w:gutter of 360 ends as 2160; a negative gutter adds nothing.
  page.Left = Length(margins, "w:left", page.Left);
  page.Right = Length(margins, "w:right", page.Right);
  (gutterAtTop ? page.Top : page.Left) += std::max(0, Length(margins, "w:gutter", 0));
  page.HeaderDistance = std::max(0, Length(margins, "w:header", page.HeaderDistance));
  page.FooterDistance = std::max(0, Length(margins, "w:footer", page.FooterDistance));
  page.TitlePage = IsOn(props->FindChild("w:titlePg"));
  page.NoEndnotes = IsOn(props->FindChild("w:noEndnote"));
  const TXML* lines = props->FindChild("w:lnNumType");
  page.LineNumberInterval = Within(Number(lines, "w:countBy", 0), 0, 100, 0);
  page.LineNumberDistance = Within(Number(lines, "w:distance", 0), 0, LongestLength, 0);
  // The file's number is one less than the one kept: 4 gives 5, and a missing attribute gives 1.
  // The range is checked after the addition, so 32767 comes out as 1.
  page.LineNumberStart = Within(Number(lines, "w:start", 0) + 1, 1, 32767, 1);
  page.LineNumberRestart = CodeOf(LineNumberRestarts, lines->Attr("w:restart"), lnEachPage);
}

void ReadColumns(TSectionFormat& format, const TXML* columns) {
  format.ColumnCount = std::clamp(Number(columns, "w:num", 1), 1, TSectionFormat::MaxColumns);
  format.SeparatorLine = IsTrue(columns->Attr("w:sep"));
  format.ColumnSpacing = std::max(0, Length(columns, "w:space", 720));
  // The single w:col elements count only where w:equalWidth is present and false. Otherwise the
  // number and spacing read above are the result.
  if (!columns->HasAttr("w:equalWidth") || IsTrue(columns->Attr("w:equalWidth"))) return;
  size_t count = 0;
  for (const TXML* column : *columns) {
    const int32_t width = Length(column, "w:w", 0);
    // Columns without a width are passed over, and those beyond the capacity of the array are
    // dropped, so count never runs past its end.
    if (width > 0 && count < format.Columns.size())
      format.Columns[count++] = {width, std::max(0, Length(column, "w:space", 720))};
  }
  // What was really read replaces w:num: a w:num of 3 with two usable columns gives 2. With fewer
  // than two there is nothing to differ, so the widths count as equal.
  format.ColumnCount = std::max(1, static_cast<int>(count));
  format.EqualWidth = count < 2;
}

}  // namespace

// Has to run before the sections are read: Section() and GetTextWidth() use gutterAtTop_, and the
// page flags and note options go into defaultSection_, from which the builder's section is filled
// at the end.
void TReader::ReadSettings() {
  const TXML* settings = parts_.ByKind("settings").Root;
  const TXML* protection = settings->FindChild("w:documentProtection");
  if (IsTrue(protection->Attr("w:enforcement")))
    builder_.Lose(protection->Attr("w:edit") == u"forms" ? lkForms : lkProtection);
  if (IsOn(settings->FindChild("w:trackRevisions"))) builder_.Lose(lkProtection);
  if (Exists(settings->FindChild("w:mailMerge"))) builder_.Lose(lkMergeData);
  THyphenation& hyphenation = doc_.Hyphenation;
  hyphenation.Automatic = IsOn(settings->FindChild("w:autoHyphenation"));
  hyphenation.Capitals = !IsOn(settings->FindChild("w:doNotHyphenateCaps"));
  hyphenation.Zone = std::clamp(NumberVal(settings->FindChild("w:hyphenationZone"), 360), 0, LongestLength);
  hyphenation.ConsecutiveLimit = std::clamp(NumberVal(settings->FindChild("w:consecutiveHyphenLimit"), 0), 0, 32767);
  // The lower limit also keeps the interval from being zero: a stated 0 becomes 15, a missing
  // element gives 720.
  doc_.DefaultTabInterval = std::clamp(NumberVal(settings->FindChild("w:defaultTabStop"), 720), 15, LongestLength);
  const TXML* zoom = settings->FindChild("w:zoom");
  doc_.ZoomMode = TZoomMode(CodeOf(ZoomModes, Val(zoom), zmPercent));
  doc_.Zoom = std::clamp(Number(zoom, "w:percent", 100), 10, 500);
  defaultSection_.PageSetup.EvenOddHeaders = IsOn(settings->FindChild("w:evenAndOddHeaders"));
  defaultSection_.PageSetup.MirrorMargins = IsOn(settings->FindChild("w:mirrorMargins"));
  gutterAtTop_ = IsOn(settings->FindChild("w:gutterAtTop"));
  const TXML* rules = settings->FindChild("w:compat");
  doc_.StateFlags.set(sfSpacesAddUp, IsOn(rules->FindChild("w:doNotUseHTMLParagraphAutoSpacing")));
  const TXML* mode = rules->FindChildWithAttr("w:compatSetting", "w:name", u"compatibilityMode");
  // A file that names no mode is read as 0 and so falls under the former rules, as does 14; from
  // 15 on they are off. Table() depends on this flag for the left edge.
  doc_.StateFlags.set(sfFormerRules, NumberVal(mode, 0) < 15);
  // Names are put in lower case, so a lookup must do the same. Of two names that differ in case
  // alone, the later value stays.
  for (const TXML* variable : *settings->FindChild("w:docVars"))
    context_.Variables[LowerCaseW(variable->Attr("w:name"))] = variable->Attr("w:val");
  ReadNoteOptions(defaultSection_, settings);
  builder_.Section().AssignFormat(defaultSection_);
}

// Elements are told apart by name alone and matched against tables of pointers to members, so a
// new property needs an entry in a table and no new branch. Unknown elements are ignored.
void TReader::ReadProperties(const TXML* root) {
  TDocProps& props = doc_.Props;
  for (const TXML* node : *root) {
    const std::string_view name = node->Name;
    for (const auto& [element, member] : TextProperties) {
      if (name == element) props.*member = node->Text;
    }
    for (const auto& [element, member] : NumberProperties) {
      // The comparison serves as the fallback number: 1 for the revision, 0 for the other counts.
      if (name == element) props.Auto.*member = node->GetTextInt(member == &TAutoDocProps::Revision);
    }
    for (const auto& [element, member] : DateProperties) {
      // A date that can't be parsed leaves the field as it was.
      if (name == element) props.Auto.*member = IsoTextToDateTime(WideToUtf8(node->Text)).value_or(props.Auto.*member);
    }
    for (const auto& [element, member] : WritingTargetItems) {
      if (name == element) doc_.WritingTarget.*member = node->GetTextInt(0);
    }
    if (name == "cp:lastModifiedBy") props.Auto.LastAuthor = node->Text;
    if (name == "vlt:caretPosPar") context_.CaretPar = node->GetTextInt(0);
    if (name == "vlt:caretPosChar") context_.CaretOffset = node->GetTextInt(0);
    if (name == "vlt:tblSelType") {
      context_.IsExtract = true;
      doc_.TableSelection = node->GetTextInt(ccNone);
    }
  }
}

void TReader::Section(const TXML* props) {
  parts_.Spend(sizeof(TSection));
  // sections_ holds the sections that the walk hasn't finished. The properties of a section come
  // after its text, so its entry goes away here, and the front then belongs to the text that
  // follows.
  if (!sections_.empty() && sections_.front() == props) sections_.pop_front();
  NoteWhatIsLost(props);
  const std::u16string_view alignment = Val(props->FindChild("w:vAlign"));
  if (!alignment.empty() && alignment != u"top") builder_.Lose(lkPageAlign);
  TSection& section = builder_.Section();
  // The page must be complete before HeadersFooters() at the end, because GetTextWidth() measures
  // header text by the builder's section.
  ReadPage(section.PageSetup, props, gutterAtTop_);
  ReadColumns(section.Format, props->FindChild("w:cols"));
  ReadNoteOptions(section, props);
  const TXML* numbers = props->FindChild("w:pgNumType");
  // -1 stands for no stated start, and lower numbers are raised to it.
  section.PageNumberStart = std::clamp(Number(numbers, "w:start", -1), -1, 1000000);
  section.PageNumberFormat = CodeOf(PageNumberFormats, numbers->Attr("w:fmt"), pnArabic);
  builder_.DashesPages = numbers->Attr("w:fmt") == u"numberInDash";
  if (Number(numbers, "w:chapStyle", 0) > 0) builder_.Lose(lkChapterPages);
  builder_.SetSectionStart(CodeOf(SectionStarts, Val(props->FindChild("w:type")), sbNextPage));
  HeadersFooters(props);
}

void TReader::HeadersFooters(const TXML* section) {
  for (const TXML* prop : *section) {
    if (prop->Name == "w:headerReference") HeaderFooter(prop, HeaderSlots);
    if (prop->Name == "w:footerReference") HeaderFooter(prop, FooterSlots);
  }
}

// Of the lines where the walk is.
int32_t TReader::GetTextWidth() const {
  // A copy, since the properties of the coming section are read over it just to measure. In the
  // body the front of sections_ describes the lines being walked; in a header the builder's
  // section has already been filled by Section().
  TSectionSettings section = builder_.Section();
  if (builder_.InHeader()) return section.PageSetup.TextWidth();
  if (!sections_.empty()) {
    ReadPage(section.PageSetup, sections_.front(), gutterAtTop_);
    ReadColumns(section.Format, sections_.front()->FindChild("w:cols"));
  }
  return GetColumnExtent(section.Format, section.PageSetup, 0).Width;
}

void TReader::HeaderFooter(const TXML* reference, office::TKeywords slots) {
  const TRelationship& related = parts_.Main().Related(reference->Attr("r:id"));
  // An external target is turned into an empty name, so that it isn't looked up as a part of the
  // package. A part without content ends the call before a header is begun.
  const TPart& part = parts_.ByName(related.External ? std::u16string() : related.Target);
  if (!part.Root->HasChildren()) return;
  // An absent type takes the first slot of the list, so the order of HeaderSlots and FooterSlots
  // matters.
  const auto slot = THeaderSlot(CodeOf(slots, reference->Attr("w:type"), slots.front().Code));
  if (builder_.BeginHeaderFooter(slot))
    Story(part, part.Root);
  else
    builder_.Lose();
}

}  // namespace docx
