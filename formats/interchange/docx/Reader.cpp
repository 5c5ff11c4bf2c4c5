/*
 * Walks the XML of the main part and builds the document's text through builder_. Read first takes
 * settings, file properties, notes and sections, which the walk needs at hand, and then passes
 * each node of the body to Element, which sends it to the method for its kind or lets FateOf
 * decide. Formats are resolved by sheets_, from the element's own properties down to the defaults.
 * at_ holds the state of the place being read; Story swaps it for a fresh one while it reads a
 * note. What the document can't keep is reported with builder_.Lose.
 */
#include "formats/interchange/docx/Reader.h"

#include <algorithm>
#include <functional>

#include "document/model/FieldTypes.h"
#include "formats/interchange/docx/Docx.h"
#include "foundation/managers/Fonts.h"
#include "foundation/settings/CollapsedHeadings.h"
#include "foundation/text/Encoding.h"
#include "foundation/text/NumberText.h"

namespace docx {

namespace {

constexpr size_t ElementCost = 32;  // bytes of the document that an element makes, about

// What is done with an element that is neither text nor holds the structure of it.
enum TFate { Walk, Skip, WalkAndLose, WalkChange, SkipReview, SkipForeign };

// An unknown name is walked, so that text inside an unfamiliar wrapper isn't lost. Properties are
// skipped because the method for their parent reads them. Tracked insertions are taken as accepted
// and deletions are left out.
TFate FateOf(std::string_view name) {
  static const std::unordered_map<std::string_view, TFate> fates = {{"w:pPr", Skip},
                                                                    {"w:rPr", Skip},
                                                                    {"w:tblPr", Skip},
                                                                    {"w:tblPrEx", Skip},
                                                                    {"w:tblGrid", Skip},
                                                                    {"w:trPr", Skip},
                                                                    {"w:tcPr", Skip},
                                                                    {"w:sdtPr", Skip},
                                                                    {"w:sdtEndPr", Skip},
                                                                    {"w:ins", WalkChange},
                                                                    {"w:moveTo", WalkChange},
                                                                    {"w:sdt", Walk},
                                                                    {"w:customXml", WalkAndLose},
                                                                    {"w:del", SkipReview},
                                                                    {"w:moveFrom", SkipReview},
                                                                    {"w:altChunk", SkipForeign},
                                                                    {"w:subDoc", SkipForeign},
                                                                    {"w:commentRangeStart", SkipReview},
                                                                    {"w:commentReference", SkipReview},
                                                                    {"w:delText", SkipReview}};
  const auto fate = fates.find(name);
  return fate != fates.end() ? fate->second : Walk;
}

// Takes the run properties of a paragraph's mark, where w:del means that the mark was deleted and
// not the text before it.
bool IsDeleted(const TXML* props) { return Exists(props->FindChild2("w:del", "w:moveFrom")); }

bool HasBackground(const TPart& main) {
  const TXML* background = main.Root->FindChild("w:background");
  const TDocColor color = ToColor(background->Attr("w:color"));
  return background->HasChildren() || (color != AutoColor && color != 0xFFFFFF);
}

bool HasMacros(const TPart& main) {
  return std::ranges::any_of(main.Relationships,
                             [](const auto& entry) { return entry.second.Target.ends_with(u"vbaProject.bin"); });
}

// The control of a form has no text, though it shows some.
std::u16string ShownByControl(const TXML* control) {
  const TXML *box = control->FindChild("w:checkBox"), *list = control->FindChild("w:ddList");
  if (Exists(box)) return IsOn(box->FindChild2("w:checked", "w:default")) ? u"☒" : u"☐";
  // The chosen entry, or else the default, or else the first. The index counts down over the
  // entries: 2 passes two of them and takes the third. One that is negative or beyond the end
  // gives no text.
  int index = NumberVal(list->FindChild("w:result"), NumberVal(list->FindChild("w:default"), 0));
  for (const TXML* entry : *list) {
    if (entry->Name == "w:listEntry" && index-- == 0) return std::u16string(Val(entry));
  }
  return {};
}

// One that the user is to fill in, and none that marks a part of the document.
bool IsFormControl(const TXML* props) {
  for (const TXML* prop : *props) {
    if (IsOneOf(prop->Name, {"w14:checkbox", "w:comboBox", "w:dropDownList", "w:date", "w:text", "w:showingPlcHdr",
                             "w15:repeatingSection"}))
      return true;
  }
  return false;
}

bool IsHidden(const TCharStyle* style) { return style && style->Hidden; }

TDropCap ReadDropCap(const TXML* frame) {
  // Numbers are clamped before they are narrowed to the small fields: w:lines="300" gives 20,
  // where the bare cast would give 44.
  return {.Position = static_cast<uint8_t>(CodeOf(DropCapKinds, frame->Attr("w:dropCap"), 0)),
          .Lines = static_cast<uint8_t>(std::clamp(Number(frame, "w:lines", 0), 0, 20)),
          .Distance = static_cast<int16_t>(std::clamp(Number(frame, "w:hSpace", 0), 0, LongestLength))};
}

}  // namespace

bool Read(TLoadContext& context) {
  TReader(context).Read();
  return true;
}

TReader::TReader(TLoadContext& context)
    : context_(context),
      doc_(context.Doc),
      parts_(context),
      sheets_(context, parts_),
      builder_(context),
      at_{&parts_.Main()} {}

void TReader::Read() {
  const TXML* body = parts_.Main().Root->FindChild("w:body");
  if (!Exists(body)) parts_.Refuse("est endommagé : son texte est introuvable.");
  if (HasBackground(parts_.Main())) builder_.Lose();
  if (HasMacros(parts_.Main())) builder_.Lose(lkMacros);
  ReadSettings();
  // Read without trimming, as blanks belong to the values. ByName heeds that flag only at the
  // first request for a part.
  ReadProperties(parts_.ByType(CorePropertiesType, false).Root);
  ReadProperties(parts_.ByType(ExtendedPropertiesType, false).Root);
  static constexpr std::string_view simple[] = {"vt:lpwstr", "vt:lpstr", "vt:i4", "vt:r8", "vt:bool", "vt:filetime"};
  for (const TXML* property : *parts_.ByType(CustomPropertiesType, false).Root) {
    for (const TXML* value : *property) {
      if (std::ranges::count(simple, value->Name) == 0) continue;  // others consist of more than their text
      doc_.FileProperties.push_back(
          {std::u16string(property->Attr("name")), std::u16string(value->Text), std::string(value->Name)});
    }
  }
  IndexNotes();
  at_.Base = sheets_.DefaultChar;
  // A section's properties stand in its last paragraph, too late for whoever needs them earlier,
  // so they are gathered before the walk. One whose paragraph mark was deleted doesn't count;
  // EndParagraph makes the same distinction, and the two must agree.
  for (const TXML* node : *body) {
    const TXML* props = node->FindChild("w:pPr");
    const TXML* section = node->Name == "w:sectPr" ? node : props->FindChild("w:sectPr");
    if (Exists(section) && !IsDeleted(props->FindChild("w:rPr"))) sections_.push_back(section);
  }
  const int count = body->Count();
  int done = 0;
  for (const TXML* part : *parts_.Main().Root) {
    if (part->Name != "w:body") continue;  // some programs write several
    for (const TXML* node : *part) {
      Element(node);
      // The count is that of the first body, so the progress is capped in case more bodies follow.
      parts_.ShowProgress(std::min(done++, count), count);
    }
  }
  EndLooseText();
  builder_.Finish();
}

void TReader::Children(const TXML* node) {
  for (const TXML* child : *node) Element(child);
}

void TReader::Element(const TXML* node) {
  const std::string_view name = node->Name;
  parts_.Spend(ElementCost + node->Text.size() * sizeof(char16_t));
  if (name == "w:r") return Run(node);
  if (name == "w:p") return Paragraph(node);
  if (RunItem(node)) return;
  if (name == "w:tc") return Cell(node);
  if (name == "w:tr") return Row(node);
  if (name == "w:tbl") {
    // A page number still waiting for a paragraph has to be written before the table, or it would
    // end up behind it.
    LeaveNumber();
    return Table(node);
  }
  if (name == "w:bookmarkStart" || name == "w:bookmarkEnd") return Bookmark(node);
  if (name == "w:fldSimple") return Field(node, node->Attr("w:instr"));
  if (name == "w:hyperlink") {
    // The id is looked up in the part being read, since a note's links have their targets in the
    // relationships of the notes' part.
    return Field(
        node, BuildHyperlinkField({at_.Part->Related(node->Attr("r:id")).Target, std::u16string(node->Attr("w:anchor")),
                                   std::u16string(node->Attr("w:tooltip"))}));
  }
  if (name == "mc:AlternateContent") return Children(ChooseBranch(node));
  if (name == "w:sectPr") {
    if (InFlow()) Section(node);
    return;
  }
  if (name == "w:ruby") return Ruby(node);
  if (name == "m:oMath") return Equation(node);
  if (name == "w:contentPart") return builder_.Lose(lkDrawings);  // of a pen
  if (name == "w:sdt") NoteControl(node->FindChild("w:sdtPr"));
  const TFate fate = FateOf(name);
  if (fate == WalkAndLose) builder_.Lose();
  if (fate == WalkChange || fate == SkipReview) builder_.Lose(lkReview);
  if (fate == SkipForeign) builder_.Lose(lkForeignText);
  if (fate == Walk || fate == WalkAndLose || fate == WalkChange) Children(node);
  // A bookmark that begins with deleted words may go on behind them.
  if (!IsOneOf(name, {"w:del", "w:moveFrom"})) return;
  for (const TXML* mark : *node) {
    if (IsOneOf(mark->Name, {"w:bookmarkStart", "w:bookmarkEnd"})) Bookmark(mark);
  }
}

// The text of a control stays. Missed is what forms need, and what ties it to data of other programs; covers only show
// properties of the document.
void TReader::NoteControl(const TXML* props) {
  const TXML* data = props->FindChild("w:dataBinding");
  if (!Exists(data)) {
    if (IsFormControl(props)) builder_.Lose(lkForms);
    if (Val(props->FindChild("w:tag")).starts_with(u"MENDELEY_")) builder_.Lose(lkCitations);
  } else if (data->Attr("w:xpath").find(u"Properties") == std::u16string_view::npos) {
    builder_.Lose();
  }
}

// Among the properties of paragraphs, runs, tables and sections: tracked changes, and formats that we don't have and
// that change what the user sees.
void TReader::NoteWhatIsLost(const TXML* props) {
  for (const TXML* prop : *props) {
    const std::string_view name = prop->Name;
    // Catches w:pPrChange, w:rPrChange, w:sectPrChange and their like without a list of them.
    if (name.ends_with("Change") ||
        IsOneOf(name, {"w:ins", "w:del", "w:moveFrom", "w:moveTo", "w:cellIns", "w:cellDel"})) {
      builder_.Lose(lkReview);
    }
    if (IsOneOf(name, {"w:bidi", "w:bidiVisual"}) && IsOn(prop)) builder_.Lose();
    if (name == "w:tblpPr") builder_.Lose(lkTablesBesideText);
    if (name == "w:pgBorders" && prop->HasChildren()) builder_.Lose(lkPageBorders);
    if (name == "w:bdr" && DrawsLine(prop)) builder_.Lose(lkBoxedText);
    if (name == "w:specVanish" && IsOn(prop)) builder_.Lose(lkRunInHeads);
    if (name == "w:tcBorders" && (DrawsLine(prop->FindChild("w:tl2br")) || DrawsLine(prop->FindChild("w:tr2bl"))))
      builder_.Lose(lkDiagonals);
    if (name == "w:textDirection" && Val(prop) != u"lrTb") builder_.Lose(lkTurnedText);
  }
}

// --- Paragraphs

namespace {

// Headers and footers have their page number in a frame at the right end of the next paragraph's first line.
bool StandsBesideText(const TXML* frame) {
  // A missing w:y counts as 1 and so passes; a larger one would put the frame below the first
  // line.
  return frame->Attr("w:vAnchor") == u"text" && Number(frame, "w:y", 1) <= 1 && !frame->HasAttr("w:w") &&
         CodeOf(FrameSides, frame->Attr("w:xAlign"), paLeft) == paRight;
}

}  // namespace

void TReader::Paragraph(const TXML* node) {
  // A paragraph inside an open one, as in a text control within a line, adds its contents to the
  // outer one and doesn't end it.
  if (at_.InParagraph) return Children(node);
  const TXML* frame = node->FindChild("w:pPr")->FindChild("w:framePr");
  if (builder_.InHeader() && !InCell() && !at_.Number && StandsBesideText(frame))
    at_.Number = node;
  else
    ReadParagraph(node);
}

void TReader::LeaveNumber() {
  // Cleared before the call, because ReadParagraph comes back here when a paragraph can't take a
  // number, and would go round without end.
  if (const TXML* number = std::exchange(at_.Number, nullptr)) ReadParagraph(number);
}

void TReader::ReadParagraph(const TXML* node) {
  parts_.Spend(sizeof(TPar));
  const TXML* props = node->FindChild("w:pPr");
  NoteWhatIsLost(props);
  // Must come before the children are walked: Bookmark and Run act on what it finds.
  FindDeletedBookmarks(node);
  TParFormat format, table;
  TCharFormat tableChar;
  sheets_.ReadParProps(format, props);
  if (InCell()) {
    // The paragraph may add conditions of its own for the table's style. They hold for this
    // paragraph, so those of the cell are put back afterwards.
    const TConditions outer = at_.Table->Conditions;
    AddConditions(props);
    for (const TTableFormat& each : TableFormats("w:pPr")) sheets_.ReadParProps(table, each.Props);
    for (const TTableFormat& each : TableFormats("w:rPr")) sheets_.ReadRunProps(tableChar, each.Props);
    at_.Table->Conditions = outer;
  }
  format = sheets_.CompleteParFormat(format, table);
  if (const int32_t alignment = EquationAlignment(node); alignment != Unset) format.Set(ppAlignment, alignment);
  format.Set(ppInTable, InCell());
  at_.LeftIndent = std::max(0, format[ppLeftIndent]);
  // The number can share the line only where a tab can push it to the right: in a paragraph that
  // isn't centred or right-aligned, has text and is in no frame. Otherwise it becomes a paragraph
  // of its own, before this one.
  const bool takesNumber = format[ppAlignment] != paRight && format[ppAlignment] != paCenter &&
                           Exists(node->FindChild2("w:r", "w:fldSimple")) && !Exists(props->FindChild("w:framePr"));
  if (!takesNumber) LeaveNumber();
  const TXML* number = std::exchange(at_.Number, nullptr);
  // Left over from a drop cap, whose paragraph ends early in EndParagraph: its page break passes
  // to the paragraph that it belongs to.
  if (at_.PageBreakBefore == 1) format.Set(ppPageBreakBefore, 1);
  if (IsOn(props->FindChild("w15:collapsed")) && FilesKeepCollapsedHeadings() && InFlow()) format.Set(ppCollapsed, 1);
  const TInherited& style = sheets_.ParStyle(format[ppStyle]);
  at_.HiddenStyle = style.Hidden;
  if (style.Boxed) builder_.Lose(lkBoxedText);
  // A table's style changes what every paragraph has, but not what this one's style has of its own.
  at_.Base = style.Char;
  // What the style merely shares with the defaults is unset, so that the table's style can fill
  // it. With a default size of 20 and 18 from the table, a style that says 20 gives 18, and one
  // that says 24 gives 24.
  UnsetEqualCharProps(at_.Base, sheets_.DefaultChar);
  for (const TCharFormat& each : {tableChar, style.Char, sheets_.DefaultChar}) FillUnsetCharProps(at_.Base, each);
  builder_.Filler.Format = at_.Base;

  at_.InParagraph = true;
  at_.PageBreakBefore = format[ppPageBreakBefore];
  if (const TXML* figure = std::exchange(figure_, nullptr)) Drawing(figure);
  FindCaption(node);
  Children(node);
  if (number) {
    // at_.Tabs gets a node along with each tab that is written, so that PlaceTabs can tell what
    // the tab came from. Here the number's frame stands for it.
    at_.Tabs.push_back(number->FindChild("w:pPr")->FindChild("w:framePr"));
    builder_.Special(scTab);
    Children(number);
    format.Set(ppRightIndent, 0);  // kept the text from the number
  }
  at_.InParagraph = false;
  EndParagraph(props, format);
}

void TReader::EndParagraph(const TXML* props, TParFormat format) {
  // A note still waiting for its mark can't take it from the next paragraph, so it gets an empty
  // one.
  if (markedNote_) Text({});
  builder_.EndNoteMark();
  if (builder_.InInstruction()) builder_.Lose();
  if (const TXML* frame = props->FindChild("w:framePr"); Exists(frame)) {
    // A drop cap joins the paragraph that follows, so there is nothing to end here.
    // at_.PageBreakBefore isn't reset on this way out, and so reaches that paragraph.
    if (builder_.EndDropCap(ReadDropCap(frame), format)) return;
    builder_.LeaveFrame(format, CodeOf(FrameSides, frame->Attr("w:xAlign"), paLeft), Number(frame, "w:w", 0));
    builder_.Lose();
  }
  at_.PageBreakBefore = Unset;
  const TXML *mark = props->FindChild("w:rPr"), *section = props->FindChild("w:sectPr");
  // Comes after the text and before the end is written, so that the filler's format is now that of
  // the mark.
  TakeRunFormat(mark, true);
  // With a deleted mark the text runs on into the next paragraph, and its tabs are left to be
  // placed with that one's format.
  if (!IsDeleted(mark)) PlaceTabs(format);
  if (IsOn(mark->FindChild("w:vanish")) && builder_.Filler.IsEmpty()) {  // between two sheets of labels
    constexpr int32_t least = 1;
    for (const TParProp prop : {ppSpaceBefore, ppSpaceAfter, ppLineSpacingMultiple}) format.Set(prop, 0);
    // A negative spacing is exact, so the empty hidden paragraph shrinks to a line one twip high.
    format.Set(ppLineSpacing, -least);
  }
  if (Exists(section) && InFlow() && IsDeleted(mark)) {
    HeadersFooters(section);  // for a section behind it that has none of its own
  } else if (Exists(section) && InFlow()) {
    // The order counts: the properties go to the section that is still open, then it is ended, and
    // then the new one starts from the defaults, so that it inherits nothing from this one.
    Section(section);
    builder_.EndSection(format);
    builder_.Section().AssignFormat(defaultSection_);
  } else if (!IsDeleted(mark)) {
    // Without this call the text stays in the filler, and the next paragraph goes on with it. That
    // is how a deleted mark joins two paragraphs.
    builder_.EndPar(format);
  }
}

// Text that stands in no paragraph, or in one whose mark was deleted, where no other paragraph goes on with it.
void TReader::EndLooseText() {
  if (builder_.Filler.IsEmpty()) return;
  TParFormat format = sheets_.CompleteParFormat({}, {});
  format.Set(ppInTable, InCell());
  builder_.EndPar(format);
}

// --- Runs

void TReader::TakeRunFormat(const TXML* props, bool ofMark) {
  TCharFormat& format = builder_.Filler.Format;
  // Emptied first, as whatever the last run left would count as set. Then it is filled from the
  // strongest source to the weakest: the run's own properties, its character style, and at_.Base,
  // each touching only what is still unset.
  format = {};
  sheets_.ReadRunProps(format, props);
  at_.AsianFont = sheets_.AsianFont(props);
  NoteWhatIsLost(props);
  // The hidden mark of an empty paragraph hides no text, so it isn't reported as a loss.
  const bool isEmptyPar = ofMark && builder_.Filler.IsEmpty();
  if (IsOn(props->FindChild("w:vanish")) && !isEmptyPar) builder_.Lose();
  const TCharStyle* style = sheets_.FindCharStyle(Val(props->FindChild("w:rStyle")));
  // A paragraph's mark holds no answer's place, and shows how the answer will look.
  if (style && !(ofMark && style->Char[cpCharStyle] == PlaceholderStyle)) {
    TCharFormat styled = style->Char;
    // The entries of a table of contents are links without looking so.
    if (style->IsHyperlink && builder_.InField(ftToc)) styled[cpUnderline] = styled[cpColor] = Unset;
    FillUnsetCharProps(format, styled);
    if (style->IsUsers) builder_.Lose(lkCharStyles);
    if (style->Boxed) builder_.Lose(lkBoxedText);
  }
  FillUnsetCharProps(format, at_.Base);
}

void TReader::Run(const TXML* node) {
  const TXML* props = node->FindChild("w:rPr");
  TakeRunFormat(props);
  const bool hidden = at_.HiddenStyle || IsOn(props->FindChild("w:vanish")) ||
                      IsHidden(sheets_.FindCharStyle(Val(props->FindChild("w:rStyle"))));
  // Hidden runs without text, and the instructions of fields, which aren't shown anyway, are not
  // counted.
  if (hidden && Exists(node->FindChild("w:t")) && !builder_.InInstruction()) builder_.Lose(lkHiddenText);
  // A note's own mark is known by its style.
  if (builder_.InNote()) {
    const TCharStyle* style = sheets_.FindCharStyle(Val(props->FindChild("w:rStyle")));
    // A mark typed by hand is text in the reference style at the very start of a note. A run with
    // w:footnoteRef or w:endnoteRef has the automatic mark instead, and the first run in another
    // style ends the mark.
    const bool atStart = builder_.Filler.Story().Count() <= 1 && builder_.Filler.IsEmpty();
    if (!style || !style->IsNoteReference) {
      builder_.EndNoteMark();
    } else if (atStart && Exists(node->FindChild2("w:t", "w:sym")) &&
               !Exists(node->FindChild2("w:footnoteRef", "w:endnoteRef"))) {
      builder_.BeginNoteMark();
    }
  }
  // Bookmarks whose own text was deleted are set round the runs that replaced it, as found by
  // FindDeletedBookmarks. They begin before the run's contents and end behind them.
  for (const TMarkedText& text : markedTexts_) {
    if (text.First == node) builder_.BeginBookmark(text.Bookmark);
  }
  Children(node);
  for (const TMarkedText& text : markedTexts_) {
    if (text.Last == node) builder_.EndBookmark(text.Bookmark);
  }
}

// What stands in runs; false for any other element.
bool TReader::RunItem(const TXML* node) {
  const std::string_view name = node->Name;
  if (name == "w:t") {
    if (!node->Text.empty()) Text(node->Text);
  } else if (name == "w:tab" || name == "w:ptab") {
    at_.Tabs.push_back(node);
    builder_.Special(scTab);
  } else if (name == "w:br" || name == "w:cr") {
    const std::u16string_view type = node->Attr("w:type");
    // Pages and columns can be broken only in the flow of the main text; elsewhere the break
    // becomes one of the line.
    builder_.Special(!InFlow()           ? scLineBreak
                     : type == u"page"   ? scPageBreak
                     : type == u"column" ? scColumnBreak
                                         : scLineBreak);
  } else if (name == "w:noBreakHyphen") {
    builder_.Special(scNoBreakHyphen);
  } else if (name == "w:softHyphen") {
    builder_.Special(scOptionalHyphen);
  } else if (name == "w:sym") {
    Symbol(node);
  } else if (name == "w:fldChar") {
    const std::u16string_view type = node->Attr("w:fldCharType");
    if (type == u"begin") {
      builder_.BeginInstruction();
      if (IsTrue(node->Attr("w:fldLock"))) builder_.LockField();
      if (const TXML* control = node->FindChild("w:ffData"); Exists(control)) {
        const bool isBareText = Exists(control->FindChild("w:textInput")) && !Exists(control->FindChild("w:name"));
        if (!isBareText) builder_.Lose(lkForms);
        // What a check box or list shows is worked out at the field's beginning, but can be
        // written only as its result, so it waits in controlText_ for the next w:fldChar.
        controlText_ = ShownByControl(control);
        if (!controlText_.empty()) builder_.KeepOnlyResult();
      }
    } else {
      // A control may have no "separate", and then "end" must close the instruction before the
      // text is written. The exchange empties controlText_, so with both present the text is still
      // written once.
      if (type == u"separate" || !controlText_.empty()) builder_.EndInstruction();
      if (!controlText_.empty()) Text(std::exchange(controlText_, {}));
      if (type == u"end") builder_.EndField();
    }
  } else if (name == "w:instrText") {
    // Instruction text outside an instruction is dropped, or it would appear in the document as
    // words.
    if (builder_.InInstruction()) builder_.Text(node->Text);
  } else if (name == "w:pgNum") {
    builder_.AddField(u"PAGE", u"1");
  } else if (name == "w:footnoteReference" || name == "w:endnoteReference") {
    NoteReference(node);
  } else if (name == "w:footnoteRef" || name == "w:endnoteRef") {
    builder_.AddNoteMark();
  } else if (name == "w:drawing" || name == "w:pict" || name == "w:object") {
    if (name == "w:object") builder_.Lose();  // its picture stays
    if (name != "w:drawing")
      ShapeContents(node, {});
    else if (node != at_.Figure)
      Drawing(node);
  } else {
    return false;
  }
  return true;
}

void TReader::Text(std::u16string_view text) {
  std::u16string letters;
  if (FontManager->FontOf(builder_.Filler.Format)->Symbol) {
    for (const char16_t c : text) letters += LetterOfSymbolFont(c);
    // From here text is a view of letters, which therefore is declared outside the block.
    text = letters;
  }
  // The first text behind a reference with a mark of its own is that mark and not part of the
  // paragraph. markedNote_ is cleared before the note is read, since the note's own words come
  // through here too.
  if (const TXML* reference = std::exchange(markedNote_, nullptr)) {
    Note(reference, text);
  } else if (!builder_.InInnerField()) {
    builder_.Filler.Text(text, at_.AsianFont);
  }
}

void TReader::Symbol(const TXML* node) {
  const int32_t code = HexToInt(WideToUtf8(node->Attr("w:char")));
  if (code < u' ' || code > 0xFFFF) return;
  TCharFormat& format = builder_.Filler.Format;
  const int32_t font = format[cpFont];
  const std::u16string_view face = node->Attr("w:font");
  // A code in this page belongs to a font with its own set of signs, so the font is asked for with
  // the symbol charset.
  const int32_t charset = (code & 0xFF00) == SymbolPage ? SYMBOL_CHARSET : 0;
  if (!face.empty()) format[cpFont] = static_cast<int32_t>(FontManager->GetRegFont(face, charset)->Handle());
  if (const TXML* field = node->FindChild("vlt:field"); Exists(field)) {
    // Counted before the field is added, so that a note waiting for its mark can begin at the
    // field and have it as the mark.
    const int32_t unit = builder_.Filler.Par().Content.UnitCount();
    builder_.AddField(field->Text, {});
    if (const TXML* reference = std::exchange(markedNote_, nullptr)) {
      builder_.BeginNoteAt(unit, false);
      NoteStory(reference);
    }
  } else {
    Text(std::u16string(1, static_cast<char16_t>(code)));
  }
  // format is the filler's own, so the font has to go back for the rest of the run.
  format[cpFont] = font;
}

// --- Fields and bookmarks

void TReader::Field(const TXML* node, std::u16string_view code) {
  // The same steps that RunItem takes for w:fldChar, here in one go: the code as instruction, then
  // the children as result.
  builder_.BeginInstruction();
  if (IsTrue(node->Attr("w:fldLock"))) builder_.LockField();
  builder_.Text(code);
  builder_.EndInstruction();
  Children(node);
  builder_.EndField();
}

// Those round text that somebody has deleted. Who refers to it must not be led to what follows, but to what was written
// in its place.
void TReader::FindDeletedBookmarks(const TXML* par) {
  // For example, a bookmark round a deleted "old" is followed by an inserted "new". Its id goes
  // into deletedBookmarks_, so that Bookmark passes over it, and its name into markedTexts_ with
  // the first and last run of "new", where Run sets it. The insertion may also come first, as long
  // as no untouched text lies between. Without an insertion the bookmark goes.
  enum TChange { None, Deletion, Insertion };
  struct TOpen {
    std::u16string_view Name;
    bool Kept = false, Deleted = false;
  };
  std::map<std::u16string_view, TOpen> open;
  // Since the last text that nobody has touched:
  std::vector<std::u16string_view> deleted;
  TMarkedText inserted = {};
  const auto endChange = [&] {
    for (const std::u16string_view name : std::exchange(deleted, {})) {
      if (inserted.First) markedTexts_.push_back({inserted.First, inserted.Last, std::u16string(name)});
    }
    inserted = {};
  };
  const std::function<void(const TXML*, TChange)> visit = [&](const TXML* nodes, TChange change) {
    for (const TXML* node : *nodes) {
      const std::u16string_view id = node->Attr("w:id");
      if (node->Name == "w:bookmarkStart") {
        open[id] = {.Name = node->Attr("w:name")};
      } else if (const auto mark = open.find(id); node->Name == "w:bookmarkEnd" && mark != open.end()) {
        // Deleted text and nothing else. A bookmark that was empty from the start has neither flag
        // and stays where it is.
        if (mark->second.Deleted && !mark->second.Kept) {
          deletedBookmarks_.insert(id);
          deleted.push_back(mark->second.Name);
        }
        open.erase(mark);
      } else if (IsOneOf(node->Name, {"w:del", "w:moveFrom"})) {
        visit(node, Deletion);
      } else if (node->Name == "w:ins") {
        visit(node, Insertion);
      } else if (node->HasChildren()) {
        // If text is inserted inside a bookmark that so far holds only deleted words, the bookmark
        // itself still surrounds its replacement. It is marked as kept below, and the run isn't
        // gathered for others.
        const bool replaces =
            std::ranges::any_of(open, [](const auto& mark) { return mark.second.Deleted && !mark.second.Kept; });
        // Untouched text ends a change: what is inserted behind it no longer replaces what was
        // deleted before it.
        if (change == None) endChange();
        if (change == Insertion && node->Name == "w:r" && !replaces) {
          if (!inserted.First) inserted.First = node;
          inserted.Last = node;
        }
        for (auto& [other, state] : open) (change == Deletion ? state.Deleted : state.Kept) = true;
      }
    }
  };
  visit(par, None);
  // A change that reaches the end of the paragraph has no untouched text behind it to close it.
  endChange();
}

void TReader::Bookmark(const TXML* node) {
  const std::u16string_view id = node->Attr("w:id");
  if (deletedBookmarks_.contains(id)) return;
  if (node->Name == "w:bookmarkStart") {
    // The end of a bookmark gives only its id, so the name is remembered here. An end whose
    // beginning wasn't met is ignored.
    builder_.BeginBookmark(std::u16string(bookmarks_[id] = node->Attr("w:name")));
  } else if (const auto name = bookmarks_.find(id); name != bookmarks_.end()) {
    builder_.EndBookmark(std::u16string(name->second));
  }
}

// --- Notes

void TReader::IndexNotes() {
  for (size_t i = 0; i < notes_.size(); i++) {
    // notes_ and NoteKinds run in step, with footnotes at 0 and endnotes at 1; NoteStory relies on
    // that when it uses a bool as index.
    const TNoteKind& kind = NoteKinds[i];
    notes_[i].Part = &parts_.ByKind(kind.Part);
    for (const TXML* note : *notes_[i].Part->Root) {
      if (note->Name == kind.Note) notes_[i].ById.try_emplace(Number(note, "w:id", 0), note);
    }
    const TXML* separator = notes_[i].Part->Root->FindChildWithAttr(kind.Note, "w:type", u"separator");
    // Without a separator of its own the file gets the usual line. If it has one, but no run of
    // its first paragraph holds w:separator, the line was taken away and its bit is cleared.
    bool drawn = !Exists(separator);
    for (const TXML* run : *separator->FindChild("w:p")) drawn |= Exists(run->FindChild("w:separator"));
    if (!drawn) doc_.NoteSeparators &= static_cast<uint8_t>(~kind.SeparatorBit);
  }
}

void TReader::NoteReference(const TXML* node) {
  // An earlier reference that is still without its mark has to be finished first, or this one
  // would overwrite it.
  if (markedNote_) Text({});
  if (!builder_.AllowsNote()) return builder_.Lose();
  if (IsTrue(node->Attr("w:customMarkFollows"))) {
    // Nothing is written yet: the next call of Text brings the mark and starts the note.
    markedNote_ = node;
  } else {
    Note(node, {});
  }
}

void TReader::Note(const TXML* node, std::u16string_view mark) {
  if (builder_.BeginNote(false, mark)) NoteStory(node);
}

void TReader::NoteStory(const TXML* node) {
  const bool endnote = node->Name == "w:endnoteReference";
  if (endnote) builder_.SetEndnote();
  const TNotes& notes = notes_[endnote];
  const auto note = notes.ById.find(Number(node, "w:id", 0));
  // A note that is missing or empty gets a blank. Story then runs on the null node, so that the
  // note is still ended properly.
  if (note == notes.ById.end() || !note->second->HasChildren()) builder_.Text(u" ");
  Story(*notes.Part, note != notes.ById.end() ? note->second : XMLNullNode);
}

void TReader::Story(const TPart& part, const TXML* node) {
  parts_.Spend(2 * sizeof(TField) + sizeof(TPar));
  // A note is read in the middle of a paragraph, so it needs a place of its own. With the old one
  // its paragraphs would be taken as nested and add to the outer text, and its links would be
  // sought in the wrong part. The outer place is put back at the end.
  const TPlace outer = std::exchange(at_, {.Part = &part, .Base = sheets_.DefaultChar});
  Children(node);
  // A page number with no paragraph behind it is still waiting here, and must be written before
  // the story ends.
  LeaveNumber();
  builder_.EndStory(sheets_.CompleteParFormat({}, {}));
  at_ = outer;
}

}  // namespace docx
