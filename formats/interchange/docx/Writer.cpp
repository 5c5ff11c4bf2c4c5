/*
 * Builds the package of a document, or of a range that is first extracted into a document of its
 * own. The constructor of TWriter settles what several parts have to agree on: the numbers of the
 * lists, which notes are used and which layout rules the file asks for. Write then makes settings,
 * properties, numbering and styles before the body. Sections add their headers and footers as they
 * are written, and the parts for notes are made when first asked for. Pack turns the result into
 * the string that is returned.
 */
#include "formats/interchange/docx/Writer.h"

#include <map>

#include "document/layout/FormerRules.h"
#include "document/layout/Line.h"
#include "document/model/FieldCodes.h"
#include "document/model/FieldTypes.h"
#include "formats/interchange/docx/Docx.h"
#include "foundation/settings/ProgramVersion.h"
#include "foundation/text/Encoding.h"
#include "foundation/text/IsoDates.h"
#include "foundation/text/Text.h"

namespace docx {

namespace {

// "dc:title" belongs to the core properties, "Company" to the extended ones.
bool IsCoreProperty(std::string_view name) { return name.find(':') != std::string_view::npos; }

void WriteProperties(TXML* root, const TDocProps& props, bool core) {
  for (const auto& [name, member] : TextProperties) {
    if (IsCoreProperty(name) == core && !(props.*member).empty()) root->AddChild(name)->SetText(props.*member);
  }
  for (const auto& [name, member] : NumberProperties) {
    if (IsCoreProperty(name) == core && props.Auto.*member > 0) root->AddChild(name)->SetTextInt(props.Auto.*member);
  }
}

void WriteNoteOptions(TXML* props, const TNoteOptions& options, bool endnotes) {
  // True when the place and the kind of notes agree. The bottom of the page with endnotes compares
  // true with false, so w:pos is left out and the reader uses its default.
  const bool fits = endnotes == (options.Position == npSectionEnd || options.Position == npDocumentEnd);
  if (fits) AddVal(props, "w:pos", NameOf(NotePositions, options.Position));
  AddVal(props, "w:numFmt", NameOf(NoteNumberStyles, options.NumberStyle));
  AddVal(props, "w:numStart", options.StartAt);
  AddVal(props, "w:numRestart", NameOf(NoteRestarts, options.Restart));
}

void WritePage(TXML* props, const TPageSetup& page) {
  TXML* size = props->AddChild("w:pgSz");
  size->AddAttrInt("w:w", page.Width);
  size->AddAttrInt("w:h", page.Height);
  if (page.Landscape) size->AddAttr("w:orient", "landscape");
  TXML* margins = props->AddChild("w:pgMar");
  // The schema requires all seven attributes, hence the gutter of 0.
  const std::pair<std::string_view, int32_t> distances[] = {
      {"w:top", page.Top},   {"w:right", page.Right},           {"w:bottom", page.Bottom},
      {"w:left", page.Left}, {"w:header", page.HeaderDistance}, {"w:footer", page.FooterDistance},
      {"w:gutter", 0}};
  for (const auto& [name, twips] : distances) margins->AddAttrInt(name, twips);
  if (page.LineNumberInterval <= 0) return;
  TXML* lines = props->AddChild("w:lnNumType");
  lines->AddAttrInt("w:countBy", page.LineNumberInterval);
  if (page.LineNumberDistance > 0) lines->AddAttrInt("w:distance", page.LineNumberDistance);
  // The format keeps one less than the first number shown: a start at 1 is written as 0.
  lines->AddAttrInt("w:start", page.LineNumberStart - 1);
  if (page.LineNumberRestart != lnEachPage)
    lines->AddAttrW("w:restart", NameOf(LineNumberRestarts, page.LineNumberRestart));
}

void WriteColumns(TXML* props, const TSectionFormat& format) {
  TXML* columns = props->AddChild("w:cols");
  // A single column has nothing to be unequal to, whatever the flag says. The loop below runs just
  // for unequal ones.
  const bool unequal = !format.EqualWidth && format.ColumnCount > 1;
  if (unequal) columns->AddAttrInt("w:equalWidth", 0);
  if (format.SeparatorLine) columns->AddAttrInt("w:sep", 1);
  columns->AddAttrInt("w:space", format.ColumnSpacing);
  if (format.ColumnCount > 1) columns->AddAttrInt("w:num", format.ColumnCount);
  for (int i = 0; unequal && i < format.ColumnCount; i++) {
    TXML* column = columns->AddChild("w:col");
    column->AddAttrInt("w:w", format.Columns[static_cast<size_t>(i)].Width);
    // Nothing follows the last column, so it has no space after it.
    if (i + 1 < format.ColumnCount) column->AddAttrInt("w:space", format.Columns[static_cast<size_t>(i)].Spacing);
  }
}

// LibreOffice hides text that a tab puts behind the right indent, as prices in a menu, unless the file keeps to the
// former rules.
bool HasTextBehindIndent(const TDocFiles& doc) {
  // Looks for a visible character directly after a tab and beyond the width of the line. Starting
  // at 1 keeps i - 1 within the line; blanks and control characters don't count.
  const auto leadsBehindIndent = [](const TLine* line) {
    const auto charAt = [&](int32_t i) { return line->Par->GetChar(line->FirstChar + i); };
    for (int32_t i = 1; i < line->CharCount; i++) {
      if (line->GetTwipsX(i) > line->Width && charAt(i - 1) == scTab && charAt(i) > u' ') return true;
    }
    return false;
  };
  // Works on the lines of the layout, so a paragraph that has none counts as having no such text.
  for (int i = 0; i < doc.Pars.Count(); i++) {
    if (std::ranges::any_of(doc.Pars[i]->Lines, leadsBehindIndent)) return true;
  }
  return false;
}

// Where the former rules let a line go on. In LibreOffice they hide the dotted lines to sign on that end with a cell.
bool HasStopBehindIndent(TDocFiles& doc) {
  for (int i = 0; i < doc.Pars.Count(); i++) {
    const TPar& par = *doc.Pars[i];
    const TTabTable& stops = TabManager->GetTable(par.Format[ppTabs]);
    if (stops.Count() == 0 || par.Format[ppInTable] == 1 || par.GetText().find(scTab) == std::u16string::npos) continue;
    // A negative indent doesn't widen the line here. With a text width of 9000 and an indent of
    // 500, a left stop at 8600 lies behind 8500 and counts.
    const int32_t width = doc.GetPageSetupSection(i)->PageSetup.TextWidth() - std::max(0, par.Format[ppRightIndent]);
    if (std::ranges::any_of(stops, [&](auto& stop) { return stop.Kind == tkLeft && stop.Position > width; }))
      return true;
  }
  return false;
}

}  // namespace

std::string Write(TDocFiles& doc, const TDocSavingOptions& options) {
  if (!options.Range) return TWriter(doc, options).Write();
  // The writer works on this extract, which therefore has to live until Write has returned.
  const std::unique_ptr<TDocFiles> part = ExtractPart(doc, options);
  const TDocPos end = options.Range->Last().End;
  // Text to be inserted that stops at either edge of a paragraph gets one more paragraph, with
  // nothing but its end mark. A range that ends inside a paragraph or in a table doesn't.
  if (options.Flags & soInsert && !doc.IsInTable(end.Par) && (end.Offset == 0 || end == doc.GetParEndPos(end.Par))) {
    part->InsertPar(part->StoryCounts[stMainText], stMainText)->Content.AddTag(tkChar, scParEnd);
  }
  return TWriter(*part, options).Write();
}

TWriter::TWriter(TDocFiles& doc, const TDocSavingOptions& options)
    : doc_(doc),
      options_(options),
      out_(options.FileName),
      lists_(UsedLists(doc)),
      formerRules_((doc.StateFlags[sfFormerRules] && HasStopBehindIndent(doc)) || HasTextBehindIndent(doc)) {
  for (const TAutoList* list : lists_) {
    // Counts from 1, because a numbering of 0 means "no list" in the format.
    listNumbers_.emplace(list->Handle(), static_cast<int>(listNumbers_.size()) + 1);
    if (const int level = FindLevelsApart(doc, *list); level > 0) apart_.push_back({list, level});
  }
  // The indexes are those of NoteKinds: footnotes, then endnotes.
  notes_[0].Used = doc.StoryCounts[stFootnotes] > 0;
  notes_[1].Used = doc.StoryCounts[stEndnotes] > 0;
}

std::string TWriter::Write() {
  doc_.UpdateSectionRanges();
  WriteSettings();
  WriteCoreProperties();
  WriteExtendedProperties();
  WriteCustomProperties();
  // Has to come before the numbering and the styles, which are written from here on.
  PrepareStyles();
  WriteNumbering();
  WriteStyles();
  WriteFontTable();
  TXML* body = out_.Main().Tree->AddChild("w:body");
  WriteStory(out_.Main(), body, 0, doc_.GetStoryEnd(stMainText));
  // The last section stands at the end of the body itself. Text to be inserted goes without it, so
  // it doesn't bring the layout of its page along.
  if (!(options_.Flags & soInsert)) WriteSection(body, *doc_.Sections.back());
  for (const bool endnotes : {false, true}) {
    // The same condition as in WriteSettings, whose entries refer to the separators in this part.
    // If the two differed, the settings could name notes that don't exist. For a part that the
    // story has already made, the call changes nothing.
    if (notes_[endnotes].Used || doc_.NoteSeparators != BothSeparators) NotesPart(endnotes);
  }
  return out_.Pack();
}

void TWriter::WriteSettings() {
  TXML* root = out_.AddPart("settings", "w:settings").Tree.Root();
  // The format has mirrored margins and headers for even pages once per file, so the first section
  // decides for all of them.
  const TSection& first = *doc_.Sections.front();
  const THyphenation& hyphenation = doc_.Hyphenation;
  AddVal(root, "w:zoom", NameOf(ZoomModes, doc_.GetOwnZoomMode()))->AddAttrInt("w:percent", doc_.GetOwnZoom());
  if (first.PageSetup.MirrorMargins) AddFlag(root, "w:mirrorMargins");
  AddVal(root, "w:defaultTabStop", doc_.DefaultTabInterval);
  if (hyphenation.Automatic) AddFlag(root, "w:autoHyphenation");
  if (hyphenation.ConsecutiveLimit > 0) AddVal(root, "w:consecutiveHyphenLimit", hyphenation.ConsecutiveLimit);
  AddVal(root, "w:hyphenationZone", hyphenation.Zone);
  if (!hyphenation.Capitals) AddFlag(root, "w:doNotHyphenateCaps");
  if (first.PageSetup.EvenOddHeaders) AddFlag(root, "w:evenAndOddHeaders");
  for (const bool endnotes : {false, true}) {
    if (!notes_[endnotes].Used && doc_.NoteSeparators == BothSeparators) continue;
    TXML* props = root->AddChild(NoteKinds[endnotes].Options);
    WriteNoteOptions(props, endnotes ? first.EndnoteOptions : first.FootnoteOptions, endnotes);
    // The ids that NotesPart gives to the separator and the continuation separator.
    for (const int separator : {0, 1}) props->AddChild(NoteKinds[endnotes].Note)->AddAttrInt("w:id", separator);
  }
  TXML* compat = root->AddChild("w:compat");
  if (doc_.StateFlags[sfSpacesAddUp]) AddFlag(compat, "w:doNotUseHTMLParagraphAutoSpacing");
  TXML* rules = compat->AddChild("w:compatSetting");
  rules->AddAttr("w:name", "compatibilityMode");
  rules->AddAttr("w:uri", "http://schemas.microsoft.com/office/word");
  // 14 asks for the former layout rules, 15 for the newer ones.
  rules->AddAttrInt("w:val", formerRules_ ? 14 : 15);
  const auto variables = GetShownVariables(doc_);
  TXML* list = variables.empty() ? nullptr : root->AddChild("w:docVars");
  for (const auto& [name, value] : variables) {
    TXML* variable = list->AddChild("w:docVar");
    variable->AddAttrW("w:name", name);
    variable->AddAttrW("w:val", value);
  }
}

void TWriter::WriteCoreProperties() {
  TXML* root = out_.AddCoreProperties();
  const TDocProps& props = doc_.Props;
  WriteProperties(root, props, true);
  const std::u16string& lastAuthor = props.Auto.LastAuthor.empty() ? props.Author : props.Auto.LastAuthor;
  if (!lastAuthor.empty()) root->AddChild("cp:lastModifiedBy")->SetText(lastAuthor);
  for (const auto& [name, member] : DateProperties) {
    const TDateTime date = props.Auto.*member;
    // A date that isn't set is left out, and so is a last saving that would lie before the
    // creation.
    if (date <= 0 || (member == &TAutoDocProps::LastSaved && date < props.Auto.Created)) continue;
    TXML* node = root->AddChild(name);
    if (name.starts_with("dcterms:")) node->AddAttr("xsi:type", "dcterms:W3CDTF");
    node->SetText(Utf8ToWide(DateTimeToIsoText(date)));
  }
}

void TWriter::WriteExtendedProperties() {
  TXML* root = out_.AddExtendedProperties();
  WriteProperties(root, doc_.Props, false);
  root->AddChild("Paragraphs")->SetTextInt(doc_.StoryCounts[stMainText]);
  root->AddChild("Application")->SetText(u"Veltrano Word Processor");
  AddOwnItem(root, "vlt:appVersion", GetVersionText());
  const auto item = [&](std::string_view name, int32_t value) { AddOwnItem(root, name, std::to_string(value)); };
  if (KeepsCaret(doc_, options_)) {
    const TDocPos caret = doc_.GetCaretInText();
    // Zero isn't written, so a missing item stands for the first paragraph or the first character.
    if (caret.Par > 0) item("vlt:caretPosPar", caret.Par);
    if (caret.Offset > 0) item("vlt:caretPosChar", caret.Offset);
  }
  if (KeepsWritingTarget(doc_, options_)) {
    for (const auto& [name, member] : WritingTargetItems) item(name, doc_.WritingTarget.*member);
  }
  if (options_.Range) item("vlt:tblSelType", doc_.TableSelection);
}

// Those that came with the file, and those that fields show: others look for them when they bring the fields up to
// date.
void TWriter::WriteCustomProperties() {
  // Names that a field takes from the document itself. The bars at both ends make whole names
  // match: "|page|" isn't found, "|pages|" is.
  static constexpr std::u16string_view builtIn =
      u"|author|bytes|category|characters|characterswithspaces|comments|company|createtime|hyperlinkbase|keywords|"
      u"lastprinted|lastsavedby|lastsavedtime|lines|manager|nameofapplication|odmadocid|pages|paragraphs|"
      u"revisionnumber|security|subject|template|title|totaleditingtime|words|";
  // Lower case makes fields for "Client" and "client" one property.
  std::map<std::u16string, std::pair<std::u16string, std::u16string>> shown;  // by their names in lower case
  doc_.UpdateFieldIndex();
  for (const TField* field : doc_.Fields) {
    if (!field->IsField(ftDocProperty)) continue;
    const std::vector<std::u16string> words = SplitFieldCode(field->Code);
    // Without a name, or with a switch in its place, the field shows no property.
    if (words.empty() || words[0].empty() || words[0][0] == u'\\') continue;
    const std::u16string key = LowerCaseW(words[0]);
    if (builtIn.find(u'|' + key + u'|') != builtIn.npos) continue;
    // The first field with a name wins; later ones change nothing.
    shown.try_emplace(key, words[0], doc_.GetText(doc_.GetFieldRange(*field)));
  }
  // Made with the first property, so a document without any gets no such part.
  TXML* root = nullptr;
  int id = 2;  // the first that is free
  const auto write = [&](const std::u16string& name, std::string_view type, const std::u16string& text) {
    if (!root) root = out_.AddCustomProperties();
    TXML* node = root->AddChild("property");
    node->AddAttr("fmtid", "{D5CDD505-2E9C-101B-9397-08002B2CF9AE}");
    node->AddAttrInt("pid", id++);
    node->AddAttrW("name", name);
    node->AddChild(type)->SetText(text);
  };
  for (const auto& property : doc_.FileProperties) {
    shown.erase(LowerCaseW(property.Name));  // a field may show an older value
    write(property.Name, property.Type, property.Text);
  }
  for (const auto& [key, property] : shown) write(property.first, "vt:lpwstr", property.second);
}

TOutputPart& TWriter::NotesPart(bool endnotes) {
  // A reference to the pointer, so that the assignment below is remembered and later calls return
  // the same part.
  TOutputPart*& part = notes_[endnotes].Part;
  if (part) return *part;
  const TNoteKind& kind = NoteKinds[endnotes];
  part = &out_.AddPart(kind.Part, "w:" + std::string(kind.Part));
  // The separators take 0 and 1, so the ids of real notes have to begin at 2.
  int id = 0;
  for (const std::string_view type : {"separator", "continuationSeparator"}) {
    TXML* note = part->Tree->AddChild(kind.Note);
    note->AddAttr("w:type", type);
    note->AddAttrInt("w:id", id++);
    TXML* par = note->AddChild("w:p");
    WriteParProps(par, {{{ppSpaceAfter, 0}, {ppLineSpacing, 240}, {ppLineSpacingMultiple, 1}}});
    // A separator that was taken away leaves an empty paragraph, since the note itself must still
    // exist for the settings.
    if (doc_.NoteSeparators & kind.SeparatorBit) par->AddChild("w:r")->AddWChild(type);
  }
  return *part;
}

// --- Sections

void TWriter::WriteSection(TXML* parent, const TSection& section) {
  // The schema fixes the order of the children, so the calls below can't be moved freely.
  TXML* props = parent->AddChild("w:sectPr");
  WriteHeadersAndFooters(props, section);
  WriteNoteOptions(props->AddChild("w:footnotePr"), section.FootnoteOptions, false);
  WriteNoteOptions(props->AddChild("w:endnotePr"), section.EndnoteOptions, true);
  // The kind of break is kept with the section before it, while the format wants it in the section
  // that begins there. The first section has none before it and counts as starting on a new page.
  const int32_t start =
      section.Index > 0 ? BreakKindToWrite(doc_, *doc_.Sections[static_cast<size_t>(section.Index) - 1]) : sbNextPage;
  if (start != sbNextPage) AddVal(props, "w:type", NameOf(SectionStarts, start));
  WritePage(props, PageSetupToWrite(doc_, section));
  TXML* numbers = props->AddChild("w:pgNumType");
  numbers->AddAttrW("w:fmt", NameOf(PageNumberFormats, section.PageNumberFormat));
  // A negative start means that the numbers go on from the section before.
  if (section.PageNumberStart >= 0) numbers->AddAttrInt("w:start", section.PageNumberStart);
  WriteColumns(props, section.Format);
  if (section.PageSetup.NoEndnotes) AddFlag(props, "w:noEndnote");
  if (section.PageSetup.TitlePage && doc_.GetPageSetupSection(section) == &section) AddFlag(props, "w:titlePg");
}

void TWriter::WriteHeadersAndFooters(TXML* props, const TSection& section) {
  for (const auto& [slot, area] : HeadersToWrite(doc_, section)) {
    const bool footer = IsFooterSlot(slot);
    const std::string kind = footer ? "footer" : "header";
    TOutputPart& part =
        out_.AddPart(kind, footer ? "w:ftr" : "w:hdr", kind + std::to_string(footer ? ++footerCount_ : ++headerCount_));
    TXML* reference = props->AddWChild(kind + "Reference");
    reference->AddAttrW("w:type", NameOf(footer ? FooterSlots : HeaderSlots, slot));
    reference->AddAttr("r:id", out_.Main().Ids[part.Name]);
    if (area) {
      WriteFieldStory(part, part.Tree.Root(), *area);
    } else {
      // A slot without text still gets a part with an empty paragraph, because a section without
      // the reference would show the header or footer of the one before.
      part.Tree.Root()->AddChild("w:p");
    }
  }
}

}  // namespace docx
