// Master pages and sections; the settings and properties of the document.
#include "document/model/StateFlags.h"
#include "formats/interchange/odt/Reader.h"
#include "foundation/text/Encoding.h"
#include "foundation/text/IsoDates.h"

namespace odt {

namespace {

// Turns master pages and text sections into sections of the document, and reads its settings, note
// options and properties. Table and Section only note what is due; StartSectionIfDue acts on it
// when a paragraph comes. ApplyMasterPage then joins the right, left and first pages into page_,
// from which the section gets its format, and HeaderFooter fills their headers and footers. page_
// also carries the note options from one section to the next, so ReadNoteOptions has to run before
// the first section begins.
constexpr std::u16string_view StandardPage = u"Standard";

const TXML* Setting(const TXML* parent, std::string_view element, std::u16string_view name) {
  return parent->FindChildWithAttr(element, "config:name", name);
}

// An area without the attribute is shown; only "false" hides it.
bool IsShown(const TXML* area) { return Exists(area) && area->Attr("style:display") != u"false"; }

// Replaces the columns of the section, or leaves them as they are if the element gives no count.
// The page's width and side margins must be set before, as the widths are shares of the text
// width.
void ReadColumns(TSectionSettings& section, const TXML* props) {
  const TXML* columns = props->FindChild("style:columns");
  if (!columns->HasAttr("fo:column-count")) return;
  TSectionFormat& format = section.Format;
  format.ColumnCount = std::clamp(ToNumber(columns->Attr("fo:column-count"), 1), 1, TSectionFormat::MaxColumns);
  format.ColumnSpacing = std::max(0, ToTwips(columns->Attr("fo:column-gap")));
  const TXML* line = columns->FindChild("style:column-sep");
  format.SeparatorLine = Exists(line) && line->Attr("style:style") != u"none";
  const auto count = static_cast<size_t>(format.ColumnCount);
  size_t found = 0;
  int32_t total = 0;
  for (const TXML* column : *columns) {
    if (column->Name != "style:column" || found == count) continue;
    // The cap keeps the sum of the shares within 32 bits for up to 127 columns.
    const int32_t share = std::clamp(ToNumber(column->Attr("style:rel-width"), 0), 0, 1 << 24);
    const bool spaced = column->HasAttr("fo:end-indent");
    // The gap between two columns is the end indent of the one and the start indent of the next:
    // 100 and 200 make 300.
    if (found > 0) format.Columns[found - 1].Spacing += std::max(0, ToTwips(column->Attr("fo:start-indent")));
    // Width holds the bare share until the loop below turns it into a length, which needs the
    // total.
    format.Columns[found++] = {share,
                               spaced ? std::max(0, ToTwips(column->Attr("fo:end-indent"))) : format.ColumnSpacing};
    total += share;
  }
  // Shares are of use only if there is one for each of several columns and they don't add up to
  // zero.
  format.EqualWidth = count == 1 || found < count || total == 0;
  for (size_t i = 0; i < count && !format.EqualWidth; i++) {
    TColumn& column = format.Columns[i];
    // Each column gives up half of the gap on either side. With a text width of 9000, shares 1 and
    // 2 and a gap of 300, the columns get 2850 and 5850, which with the gap make 9000 again.
    column.Width = MulDiv(column.Width, section.PageSetup.TextWidth(), total);
    if (i + 1 < count) column.Width -= column.Spacing / 2;
    if (i > 0) column.Width -= format.Columns[i - 1].Spacing / 2;
    column.Width = std::max(1, column.Width);
  }
}

// Headers and footers stand within the margins here, and outside of them in our documents. text: its height.
void MakeRoom(const TXML* style, std::string_view gap, int32_t text, int32_t& margin, int32_t& distance) {
  const TXML* props = style->FindChild("style:header-footer-properties");
  if (!props->HasAttr(gap)) return;
  // The old margin is where the header or footer begins, so it must be taken before the margin
  // grows.
  distance = std::max(0, margin);
  if (props->Attr("style:dynamic-spacing") == u"true") text = 0;  // it may grow into the gap
  // With a margin of 1000, a text height of 276, a gap of 200 and a least height of 400, the
  // margin becomes 1476. With dynamic spacing the text adds nothing and the least height decides:
  // 1400.
  margin += std::max(text + ToTwips(props->Attr(gap)), ToTwips(props->Attr("fo:min-height")));
}

// Lengths that the layout lacks keep the values section came with. The order matters: columns need
// the side margins, and MakeRoom adds to the top and bottom margins read here.
void ReadPageLayout(TSectionSettings& section, const TXML* layout, int32_t headerText, int32_t footerText) {
  static constexpr std::pair<std::string_view, int32_t TPageSetup::*> lengths[] = {
      {"fo:page-width", &TPageSetup::Width}, {"fo:page-height", &TPageSetup::Height},
      {"fo:margin-left", &TPageSetup::Left}, {"fo:margin-right", &TPageSetup::Right},
      {"fo:margin-top", &TPageSetup::Top},   {"fo:margin-bottom", &TPageSetup::Bottom}};
  const TXML* props = layout->FindChild("style:page-layout-properties");
  TPageSetup& page = section.PageSetup;
  for (const auto& [name, member] : lengths) {
    if (props->HasAttr(name)) page.*member = ToTwips(props->Attr(name));
  }
  page.Landscape = props->HasAttr("style:print-orientation") && props->Attr("style:print-orientation") != u"portrait";
  section.PageNumberFormat = ToPageNumberFormat(props->Attr("style:num-format"));
  ReadColumns(section, props);
  MakeRoom(layout->FindChild("style:header-style"), "fo:margin-bottom", headerText, page.Top, page.HeaderDistance);
  MakeRoom(layout->FindChild("style:footer-style"), "fo:margin-top", footerText, page.Bottom, page.FooterDistance);
}

bool AreNear(int32_t one, int32_t other) { return std::abs(one - other) < 57; }  // a millimetre

// Text flows over such pages without a change; how far it is from their top and bottom is left to headers and footers.
bool HaveOneWidth(const TSectionSettings& one, const TSectionSettings& other) {
  // Of the columns only their number is compared, not their widths or gaps.
  const TPageSetup &a = one.PageSetup, &b = other.PageSetup;
  return AreNear(a.Width, b.Width) && AreNear(a.Height, b.Height) && AreNear(a.Left, b.Left) &&
         AreNear(a.Right, b.Right) && one.Format.ColumnCount == other.Format.ColumnCount;
}

// Its lines are numbered throughout or not at all.
void ReadLineNumbers(TPageSetup& page, const TXML* props) {
  // No configuration means no numbers, but one that lacks the attribute turns them on.
  if (!Exists(props) || props->Attr("text:number-lines") == u"false") return;
  page.LineNumberInterval = std::clamp(ToNumber(props->Attr("text:increment"), 1), 1, 100);
  page.LineNumberDistance = std::max(0, ToTwips(props->Attr("text:offset")));
  page.LineNumberRestart = props->Attr("text:restart-on-page") == u"true" ? lnEachPage : lnContinuous;
}

// A size of 24 gives 276.
int32_t LineHeight(const TParStyle& style) { return MulDiv(style.Char[cpSize], 23, 2); }  // about

// The height stands at the element round the image, not at the image itself, so each level looks
// for an image among its children and then goes down into them.
int32_t PictureHeight(const TXML* node) {  // of the highest
  int32_t height = Exists(node->FindChild("draw:image")) ? ToTwips(node->Attr("svg:height")) : 0;
  for (const TXML* child : *node) height = std::max(height, PictureHeight(child));
  return height;
}

}  // namespace

// --- The document

bool TReader::ReadSettings() {
  constexpr TKeyword zoomModes[] = {{u"1", zmTextWidth}, {u"2", zmWholePage}, {u"3", zmPageWidth}};
  const TXML* settings = package_.ReadXML(u"settings.xml", {.TrimText = true})->FindChild("office:settings");
  const TXML* view = Setting(Setting(settings, "config:config-item-set", u"ooo:view-settings"),
                             "config:config-item-map-indexed", u"Views")
                         ->FindChild("config:config-item-map-entry");
  doc_.ZoomMode = TZoomMode(CodeOf(zoomModes, Setting(view, "config:config-item", u"ZoomType")->Text, zmPercent));
  doc_.Zoom = std::clamp(Setting(view, "config:config-item", u"ZoomFactor")->GetTextInt(100), 10, 500);
  const TXML* rules = Setting(settings, "config:config-item-set", u"ooo:configuration-settings");
  // Only the text "false" turns a rule off, so one that isn't in the file counts as on.
  const auto isOn = [&](std::u16string_view rule) {
    return Setting(rules, "config:config-item", rule)->Text != u"false";
  };
  doc_.StateFlags.set(sfSpacesAddUp, isOn(u"AddParaTableSpacing"));
  return isOn(u"TabsRelativeToIndent");
}

void TReader::ReadNoteOptions() {
  constexpr TKeyword positions[] = {
      {u"page", npPageBottom}, {u"document", npDocumentEnd}, {u"section", npSectionEnd}, {u"text", npBeneathText}};
  constexpr TKeyword restarts[] = {{u"document", nrContinuous}, {u"chapter", nrEachSection}, {u"page", nrEachPage}};
  for (const auto& [kind, options] :
       {std::pair{u"footnote", &page_.FootnoteOptions}, {u"endnote", &page_.EndnoteOptions}}) {
    const TXML* node = sheets_.Styles->FindChildWithAttr("text:notes-configuration", "text:note-class", kind);
    if (node->HasAttr("style:num-format")) options->NumberStyle = ToNumberStyle(node->Attr("style:num-format"));
    options->Position = CodeOf(positions, node->Attr("text:footnotes-position"), options->Position);
    options->Restart = CodeOf(restarts, node->Attr("text:start-numbering-at"), options->Restart);
    // The file counts from 0 and StartAt from 1: a value of 4 makes the first note number 5, and
    // no value makes it 1.
    options->StartAt = std::clamp(ToNumber(node->Attr("text:start-value"), 0) + 1, 1, 16383);
  }
}

void TReader::ReadProperties() {
  TDocProps& props = doc_.Props;
  const std::pair<std::string_view, std::u16string*> texts[] = {{"dc:title", &props.Title},
                                                                {"dc:subject", &props.Subject},
                                                                {"meta:initial-creator", &props.Author},
                                                                {"dc:description", &props.Comments},
                                                                {"dc:creator", &props.Auto.LastAuthor}};
  const std::pair<std::string_view, TDateTime*> dates[] = {{"meta:creation-date", &props.Auto.Created},
                                                           {"dc:date", &props.Auto.LastSaved},
                                                           {"meta:print-date", &props.Auto.LastPrinted}};
  // An element that occurs twice overwrites the text or date before it, except for keywords, which
  // are joined: "a" and "b" give "a, b". A date that can't be read leaves the old value.
  for (const TXML* node : *package_.ReadXML(u"meta.xml", {})->FindChild("office:meta")) {
    for (const auto& [name, text] : texts) {
      if (node->Name == name) *text = node->Text;
    }
    for (const auto& [name, date] : dates) {
      if (node->Name == name) *date = IsoTextToDateTime(WideToUtf8(node->Text)).value_or(*date);
    }
    if (node->Name == "meta:keyword") props.Keywords.append(props.Keywords.empty() ? u"" : u", ").append(node->Text);
  }
}

// --- Sections. They begin with a paragraph, so that none is left empty.

void TReader::Table(const TXML* node) {
  builder_.Lose(lkTables);
  const TXML* style = sheets_.Automatic(u"table", node->Attr("table:style-name"));
  const TXML* props = style->FindChild("style:table-properties");
  // Within a paragraph or outside the flow a table can't begin a page, so its breaks and master
  // page are ignored there.
  const bool inFlow = !at_.Par && builder_.IsInFlow(false);
  if (inFlow) {
    // In front of the first section there is nothing to break from. Of two breaks that meet, the
    // greater value stays.
    if (hasMasterPage_) breakDue_ = std::max(breakDue_, ToBreak(props->Attr("fo:break-before")));
    if (!style->Attr("style:master-page-name").empty()) {
      // It waits for the first paragraph read, mostly one in the table's cells, and goes before
      // the master page of that paragraph's style. The page number belongs to the same style and
      // must be taken with it.
      dueMasterPage_ = style->Attr("style:master-page-name");
      duePageNumber_ = PageNumberOf(props);
    }
  }
  Children(node);
  if (inFlow) breakDue_ = std::max(breakDue_, ToBreak(props->Attr("fo:break-after")));
}

// Its colour stays with the text, which may be white.
void TReader::Cell(const TXML* node) {
  const TXML* style = sheets_.Automatic(u"table-cell", node->Attr("table:style-name"));
  const TDocColor own = ToColor(style->FindChild("style:table-cell-properties")->Attr("fo:background-color"));
  // A cell without a colour shows that of the cell round it, so the outer one stays in force. Both
  // values are put back afterwards for the text that follows.
  const TDocColor outer = std::exchange(at_.Ground, own != AutoColor ? own : at_.Ground);
  const bool keepsPage = std::exchange(at_.KeepsPage, true);
  Children(node);
  at_.KeepsPage = keepsPage;
  at_.Ground = outer;
}

void TReader::Section(const TXML* node) {
  if (node->HasAttr("text:display") && node->Attr("text:display") != u"true") builder_.Lose();
  // A section within another, in a paragraph or outside the flow gives only its content and starts
  // nothing.
  if (section_ || at_.Par || !builder_.IsInFlow(false)) return Children(node);
  section_ = sheets_.Automatic(u"section", node->Attr("text:style-name"))->FindChild("style:section-properties");
  fillsEvenly_ = section_->Attr("text:dont-balance-text-columns") != u"true";
  // The first paragraph within clears the flag through StartSectionIfDue. If it is still set after
  // the children, there was no paragraph and the earlier state returns; if it was cleared, it is
  // set again, so that the text behind gets a section of its own.
  const bool wasDue = std::exchange(sectionDue_, true);
  Children(node);
  sectionDue_ = wasDue || !sectionDue_;  // unless it had no paragraph
  section_ = nullptr;
}

bool TReader::HoldsPageEnd(const TXML* node) {
  for (const TXML* child : *node) {
    if (child->Name == "text:soft-page-break" || HoldsPageEnd(child)) return true;
  }
  return false;
}

// Pages that are only for one side begin there.
int32_t TReader::StartOf(std::u16string_view masterPage) const {
  constexpr TKeyword sides[] = {{u"left", sbEvenPage}, {u"right", sbOddPage}};
  const TXML* layout = sheets_.PageLayout(sheets_.MasterPage(masterPage)->Attr("style:page-layout-name"));
  return CodeOf(sides, layout->Attr("style:page-usage"), sbNextPage);
}

// Starts a section before a paragraph if a master page or a text section calls for one. The master
// page is the first of these that is named: that of a table, that of the paragraph's style, the
// one behind a cover if a page begins here, and the standard one if there is no section yet.
void TReader::StartSectionIfDue(const TParStyle& style, bool beginsPage) {
  if (dueMasterPage_.empty()) {
    dueMasterPage_ = style.MasterPage;
    duePageNumber_ = style.PageNumber;
  }
  if (dueMasterPage_.empty() && beginsPage) dueMasterPage_ = pageBehindCover_;
  if (dueMasterPage_.empty() && !hasMasterPage_) dueMasterPage_ = StandardPage;
  const std::u16string_view masterPage = std::exchange(dueMasterPage_, {});
  // The flag must be cleared even when a master page is named, so the exchange stands first in the
  // condition.
  if (!std::exchange(sectionDue_, false) && masterPage.empty()) return;
  package_.Spend(sizeof(TSection));
  if (hasMasterPage_) builder_.EndSectionBefore();
  // Without a master page only a text section has begun or ended, and the text goes on upon the
  // same page with the same page format.
  builder_.SetSectionStart(masterPage.empty() ? sbContinuous : StartOf(masterPage));
  if (masterPage.empty()) {
    builder_.Section().AssignFormat(page_);
  } else {
    ApplyMasterPage(masterPage);
    // This comes after ApplyMasterPage, which may have set the number to 1.
    if (duePageNumber_ != Unset) builder_.Section().PageNumberStart = duePageNumber_;
  }
  // The section's own columns replace those of the master page, so they are read last, when the
  // page width is known.
  if (section_) ReadColumns(builder_.Section(), section_);
}

TReader::TMasterPages TReader::MasterPages(std::u16string_view name) const {
  const TXML* master = sheets_.MasterPage(name);
  if (!Exists(master)) master = sheets_.FirstMasterPage;
  // A page that names no successor follows itself.
  const auto next = [&](const TXML* page) {
    const TXML* other = sheets_.MasterPage(page->Attr("style:next-style-name"));
    return Exists(other) ? other : page;
  };
  // A cover leads to another page that doesn't lead back. If First names Standard and Standard
  // names itself, First is the cover; if Left and Right name each other, there is none.
  const TXML* cover =
      next(master) != master && next(next(master)) != master ? std::exchange(master, next(master)) : nullptr;
  const TXML* other = next(next(master)) == master ? next(master) : master;
  // Behind a cover the next page is the second one, a left page.
  const bool startsLeft =
      cover || sheets_.PageLayout(master->Attr("style:page-layout-name"))->Attr("style:page-usage") == u"left";
  return {cover, startsLeft ? other : master, startsLeft ? master : other};
}

// Our documents have this for all sections or for none.
bool TReader::LeftPagesDiffer() const {
  // Left pages differ if they have a master page of their own, or a header or footer of their own
  // on the shared one.
  const auto differ = [&](std::u16string_view name) {
    const TMasterPages pages = MasterPages(name);
    return pages.Left != pages.Right || IsShown(pages.Left->FindChild("style:header-left")) ||
           IsShown(pages.Left->FindChild("style:footer-left"));
  };
  const TXML* automatic = content_->FindChild("office:automatic-styles");
  // All styles that name a master page are searched, since the answer is needed at the first
  // section and has to hold for the later ones.
  for (const TXML* styles : {automatic, sheets_.Styles}) {
    for (const TXML* style : *styles) {
      const std::u16string_view name = style->Attr("style:master-page-name");
      if (!name.empty() && differ(name)) return true;
    }
  }
  return differ(StandardPage);
}

// About, if each of its paragraphs has one line.
int32_t TReader::TextHeight(const TXML* area, bool withPictures) {
  if (!IsShown(area)) return 0;
  int32_t height = 0;
  // Styles are looked up as for a header, and the flag is off afterwards whatever it was before; a
  // caller that needs it must set it again.
  sheets_.InHeader = true;
  for (const TXML* node : *area) {
    if (node->Name != "text:p" && node->Name != "text:h") continue;
    const TParStyle& style = sheets_.ParStyle(node->Attr("text:style-name"));
    // Two paragraphs of size 24 with a space of 100 behind each make 752. Lists and tables in the
    // area aren't counted.
    height += std::max(LineHeight(style), withPictures ? PictureHeight(node) : 0) + style.Par[ppSpaceBefore] +
              style.Par[ppSpaceAfter];
  }
  sheets_.InHeader = false;
  return height;
}

// own: "-left" or "-first", whose header and footer go before those of all pages.
TReader::TPageKind TReader::PageKind(const TXML* masterPage, const std::string& own) {
  // A hidden or lacking area of its own gives way to the common one, so two kinds of page without
  // areas of their own return the same node. ApplyMasterPage compares these pointers.
  const auto area = [&](const std::string& kind) {
    const TXML* node = masterPage->FindChild2("style:" + kind + own, "loext:" + kind + own);
    return IsShown(node) ? node : masterPage->FindChild("style:" + kind);
  };
  const TXML* layout = sheets_.PageLayout(masterPage->Attr("style:page-layout-name"));
  TPageKind page = {area("header"), area("footer"), {}};
  ReadPageLayout(page.Settings, layout, TextHeight(page.Header), TextHeight(page.Footer));
  const TXML* look = layout->FindChild("style:page-layout-properties");
  for (const char* border : {"fo:border", "fo:border-top", "fo:border-bottom", "fo:border-left", "fo:border-right"}) {
    if (look->HasAttr(border) && look->Attr(border) != u"none") builder_.Lose(lkPageBorders);
  }
  return page;
}

void TReader::ApplyMasterPage(std::u16string_view name) {
  const TMasterPages pages = MasterPages(name);
  TPageKind right = PageKind(pages.Right, ""), left = PageKind(pages.Left, "-left"),
            first = PageKind(pages.Cover ? pages.Cover : pages.Right, "-first");
  pageBehindCover_ = {};
  // A cover of another width can't share a section with the pages behind it. The section then has
  // the cover's looks throughout, and the next master page waits for a paragraph that begins a
  // page.
  if (pages.Cover && !HaveOneWidth(first.Settings, right.Settings)) {
    pageBehindCover_ = pages.Cover->Attr("style:next-style-name");
    right = left = first;
  }
  // Swapping the side margins shows whether left pages mirror the right ones: 1000 and 1500 on the
  // left match 1500 and 1000 on the right.
  TSectionSettings turned = left.Settings;
  std::swap(turned.PageSetup.Left, turned.PageSetup.Right);
  const TXML* layout = sheets_.PageLayout(pages.Right->Attr("style:page-layout-name"));
  const bool alike = HaveOneWidth(left.Settings, right.Settings), mirrored = HaveOneWidth(turned, right.Settings);
  if (!alike && !mirrored) builder_.Lose();

  // The exchange drops everything the page layout doesn't hold, so the note options are put back
  // and the line numbers read anew.
  const TSectionSettings before = std::exchange(page_, right.Settings);
  page_.FootnoteOptions = before.FootnoteOptions;
  page_.EndnoteOptions = before.EndnoteOptions;
  TPageSetup& setup = page_.PageSetup;
  ReadLineNumbers(setup, sheets_.Styles->FindChild("text:linenumbering-configuration"));
  setup.TitlePage = first.Header != right.Header || first.Footer != right.Footer ||
                    !AreNear(first.Settings.PageSetup.Top, setup.Top) ||
                    !AreNear(first.Settings.PageSetup.Bottom, setup.Bottom);
  // Both values are settled at the first section and copied from then on.
  setup.EvenOddHeaders = hasMasterPage_ ? before.PageSetup.EvenOddHeaders : LeftPagesDiffer();
  setup.MirrorMargins = hasMasterPage_ ? before.PageSetup.MirrorMargins
                                       : layout->Attr("style:page-usage") == u"mirrored" || (mirrored && !alike);

  struct TShown {
    const TPageKind& Page;
    THeaderSlot Header, Footer;
  };
  std::vector<TShown> kinds = {{right, hsHeader, hsFooter}};
  if (setup.EvenOddHeaders) kinds.push_back({left, hsEvenHeader, hsEvenFooter});
  if (setup.TitlePage) kinds.push_back({first, hsFirstHeader, hsFirstFooter});
  for (const TShown& kind : kinds) {  // the section has the least of their margins
    const TPageSetup& own = kind.Page.Settings.PageSetup;
    // If the right page has a top margin of 1000 and the first page 1600, the section gets 1000,
    // and HeaderFooter makes up the other 600 on the first page.
    setup.Top = std::min(setup.Top, own.Top);
    setup.Bottom = std::min(setup.Bottom, own.Bottom);
    if (IsShown(kind.Page.Header)) setup.HeaderDistance = std::min(setup.HeaderDistance, own.HeaderDistance);
    if (IsShown(kind.Page.Footer)) setup.FooterDistance = std::min(setup.FooterDistance, own.FooterDistance);
  }
  builder_.Section().AssignFormat(page_);
  // A new number format starts again from 1, unless the style gives a number, which
  // StartSectionIfDue sets later.
  if (hasMasterPage_ && page_.PageNumberFormat != before.PageNumberFormat) builder_.Section().PageNumberStart = 1;
  hasMasterPage_ = true;
  // HeaderFooter measures against page_, so its margins and distances must be final by now.
  for (const TShown& kind : kinds) {
    HeaderFooter(kind.Page.Header, kind.Header, kind.Page.Settings.PageSetup);
    HeaderFooter(kind.Page.Footer, kind.Footer, kind.Page.Settings.PageSetup);
  }
}

// Where the page has none, an empty one keeps that of the pages before from going on. Space around its text makes up
// for what the margins of this page have more than those of its section.
void TReader::HeaderFooter(const TXML* node, THeaderSlot slot, const TPageSetup& page) {
  const bool footer = IsFooterSlot(slot), shown = IsShown(node) && node->HasChildren();
  const auto margin = footer ? &TPageSetup::Bottom : &TPageSetup::Top;
  const auto distance = footer ? &TPageSetup::FooterDistance : &TPageSetup::HeaderDistance;
  const TPageSetup& section = page_.PageSetup;
  // True if this page's margin is greater than the section's, so that even a page without text
  // here needs a paragraph to fill the difference.
  const bool reachesOn = !AreNear(page.*margin, section.*margin);
  if ((!shown && !hasArea_[slot] && !reachesOn) || !builder_.BeginHeaderFooter(slot)) return;
  hasArea_[slot] = shown || reachesOn;
  const TParList& pars = context_.Stories[stHeadersFooters];
  // All headers and footers share one list of paragraphs; the count before the story is the index
  // of its first one.
  const int first = pars.Count();
  sheets_.InHeader = true;
  Story(shown ? node : XMLNullNode);
  sheets_.InHeader = false;

  const int32_t outside = shown ? page.*distance - section.*distance : 0;
  const int32_t height = shown ? TextHeight(node, true) : LineHeight(sheets_.ParStyle({}));
  // What is left of the margin after the distance, the outer space and the text. With a page
  // margin of 1600 and distance of 900, a section distance of 700 and a text height of 276,
  // outside is 200 and inside 424: 700, 200, 276 and 424 make 1600.
  const int32_t inside = reachesOn ? page.*margin - section.*distance - outside - height : 0;
  const auto addSpace = [](TPar& par, TParProp space, int32_t more) {
    if (more > 0) par.Format.Set(space, std::max(0, par.Format[space]) + more);
  };
  // The page's edge is above a header but below a footer, so the two spaces change places.
  addSpace(*pars[first], ppSpaceBefore, footer ? inside : outside);
  addSpace(*pars.Last(), ppSpaceAfter, footer ? outside : inside);
}

}  // namespace odt
