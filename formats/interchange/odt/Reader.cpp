/*
 * Turns the content of an OpenDocument text package into a document by walking its XML once and
 * handing what it finds to builder_. Element is the hub: it sends a node to the method for its
 * kind, which mostly calls Children and so comes back to Element. What depends on the
 * surroundings, such as the open paragraph, list or shape, is kept in at_ and put back on the way
 * out; the current character format is builder_.Filler.Format. Styles come resolved from sheets_.
 * What can't be kept is reported through Lose while its text is kept where possible.
 */
#include "formats/interchange/odt/Reader.h"

#include <numbers>

#include "formats/interchange/odt/Odt.h"
#include "formats/pictures/PictureBytes.h"
#include "foundation/graphics/TurnedBitmap.h"
#include "foundation/text/Encoding.h"

namespace odt {

namespace {

constexpr size_t ElementCost = 32;  // bytes of the document that an element makes, about
constexpr std::string_view TextNode = "content:vlt";

// The manifest is looked at first, so that a locked document is reported as such and not as a
// damaged one, since encrypted content can't be read as XML.
const TXML* ReadContent(office::TPackage& package) {
  for (const TXML* entry : *package.ReadXML(u"META-INF/manifest.xml", {})) {
    if (entry->Attr("manifest:full-path") == u"content.xml" && Exists(entry->FindChild("manifest:encryption-data"))) {
      package.Refuse("est protégé par un mot de passe : Veltrano ne sait pas le déchiffrer.");
    }
  }
  const TXML* content = package.ReadXML(u"content.xml", {.TextNodes = true, .OdfText = true});
  if (!Exists(content->FindChild("office:body"))) package.Refuse("est endommagé : son texte est introuvable.");
  return content;
}

// Elements whose text is not that of the document.
bool IsSkipped(std::string_view name) {
  // These go without a report of a loss, unlike those of IsLeftOut. Some are used elsewhere: Frame
  // reads the title and description of a picture by itself.
  return name.ends_with("-decls") || name.ends_with("-source") || name.ends_with("-configuration") ||
         IsOneOf(name, {"svg:title", "svg:desc", "text:number", "office:event-listeners", "draw:enhanced-geometry"});
}

// Elements whose children aren't visited and whose loss is reported. Tracked changes and forms
// count just when they hold something, as an empty one loses nothing.
bool IsLeftOut(const TXML* node) {
  return IsOneOf(node->Name, {"office:annotation", "office:binary-data", "text:script", "text:toc-mark",
                              "text:toc-mark-start", "draw:object", "draw:object-ole"}) ||
         (IsOneOf(node->Name, {"text:tracked-changes", "office:forms"}) && node->HasChildren());
}

// Of an element that is left out, or of a shape whose text alone stays.
TLostKind LossOf(std::string_view name) {
  if (IsOneOf(name, {"office:annotation", "text:tracked-changes"})) return lkReview;
  if (name == "office:binary-data") return lkPictures;
  if (IsOneOf(name, {"draw:control", "draw:plugin", "draw:floating-frame", "draw:applet"})) return lkObjects;
  const bool isDrawing = IsOneOf(name, {"draw:text-box", "draw:custom-shape", "draw:line", "draw:connector",
                                        "draw:rect", "draw:ellipse", "draw:circle", "draw:polyline", "draw:polygon",
                                        "draw:path", "draw:g", "draw:caption", "draw:measure", "dr3d:scene"});
  return isDrawing ? lkDrawings : lkOther;
}

// One that the user is to fill in, and none that marks a part of the document.
bool IsFormControl(const TXML* node) {
  constexpr const char* Kinds[] = {"loext:checkbox", "loext:combobox",   "loext:dropdown",
                                   "loext:date",     "loext:plain-text", "loext:showing-place-holder"};
  return node->Name == "loext:content-control" &&
         std::ranges::any_of(Kinds, [&](const char* kind) { return node->Attr(kind) == u"true"; });
}

// The control of a form has no text, though it shows some.
std::u16string ShownByControl(const TXML* control) {
  // The selected index may come before the entries it refers to, so the entry is picked after the
  // loop. With entries "A" and "B", an index of 1 shows "B". Without an index the first entry
  // shows, and an index past the end shows nothing.
  std::vector<std::u16string_view> entries;
  size_t selected = 0;
  const bool box = control->Attr("field:type").ends_with(u"FORMCHECKBOX");
  for (const TXML* param : *control) {
    const std::u16string_view name = param->Attr("field:name"), value = param->Attr("field:value");
    if (name == u"Checkbox_Checked" && value == u"true") return u"☒";
    if (name == u"Dropdown_ListEntry") entries.push_back(value);
    if (name == u"Dropdown_Selected") selected = static_cast<size_t>(std::max(0, ToNumber(value, 0)));
  }
  return box ? u"☐" : std::u16string(selected < entries.size() ? entries[selected] : std::u16string_view());
}

// A frame round a picture, and another brightness than that of its file.
bool HasLostLook(const TXML* look) {
  // An attribute that is absent is no loss, nor is one that states the usual value.
  constexpr std::pair<std::string_view, std::u16string_view> usual[] = {
      {"fo:border", u"none"}, {"draw:luminance", u"0%"}, {"draw:contrast", u"0%"}, {"draw:color-mode", u"standard"}};
  return std::ranges::any_of(usual, [&](const auto& each) {
    const auto& [name, value] = each;
    return look->HasAttr(name) && look->Attr(name) != value;
  });
}

}  // namespace

bool Recognises(std::string_view bytes) {
  constexpr std::string_view types[] = {"application/vnd.oasis.opendocument.text",
                                        "application/vnd.oasis.opendocument.text-template",
                                        "application/vnd.oasis.opendocument.text-web"};  // LibreOffice's, of a web page
  // The whole entry must equal a type. A test of the beginning would not do, as the first type
  // also begins the names of other kinds of document.
  return std::ranges::count(types, office::ReadSmallEntry(TUnpackedZip(bytes), u"mimetype")) > 0;
}

bool Read(TLoadContext& context) {
  TReader(context).Read();
  return true;
}

// The order matters: the package must be open before its content is read, and sheets_ needs both.
// C++ initialises members in the order of their declaration, so the class must declare them
// likewise. ReadSettings runs before sheets_ and builder_ exist and must not use them.
TReader::TReader(TLoadContext& context)
    : context_(context),
      doc_(context.Doc),
      package_(context),
      content_(ReadContent(package_)),
      sheets_(context, package_, content_, ReadSettings()),
      builder_(context) {}

void TReader::Read() {
  ReadNoteOptions();
  const TXML* text = content_->FindChild("office:body")->FindChild("office:text");
  // Done before the walk, because a reference may stand before the note it points to, and Note
  // must know by then whether to set a bookmark.
  FindReferredNotes(text);
  const int count = text->Count();
  int done = 0;
  for (const TXML* node : *text) {
    Element(node);
    package_.ShowProgress(done++, count);
  }
  // Columns at the end of the text are filled evenly, as those with text below them.
  if (!hasMasterPage_ || (fillsEvenly_ && builder_.Section().Format.ColumnCount > 1))
    StartSectionIfDue(sheets_.ParStyle({}), false);
  builder_.Finish();
  LinkOutlineEntries();
  RetargetChapters();
  ReadProperties();
}

void TReader::Children(const TXML* node) {
  for (const TXML* child : *node) Element(child);
}

// The order of the tests carries meaning. Exact names come before the tests of endings and
// beginnings, and whatever matches nothing is entered through Children, so text within unknown
// elements is kept.
void TReader::Element(const TXML* node) {
  const std::string_view name = node->Name;
  // Charges the element and its text against the budget of the package before anything is made of
  // them.
  package_.Spend(ElementCost + node->Text.size() * sizeof(char16_t));
  const bool isText = name == TextNode || name.starts_with("text:");
  // Frame asks for this after a picture with its caption below. The break waits for the first
  // visible text, so a picture that nothing follows gets no empty line.
  if (at_.UnderPicture && isText && TextOf(node).find_first_not_of(u" \t") != std::u16string::npos) {
    at_.UnderPicture = false;
    builder_.Special(scLineBreak);
  }
  if (TextElement(node)) return;
  if (name == "text:p" || name == "text:h" || name == "text:list") {
    // A paragraph within a paragraph, as in a text box, can't be built while the outer one is
    // open. Paragraph reads it once that one has ended.
    if (at_.Par) return at_.Deferred.push_back(node);
    return name == "text:list" ? List(node) : Paragraph(node);
  }
  if (name == "text:list-item" || name == "text:list-header") return ListItem(node);
  if (name == "text:note") return Note(node);
  if (name == "text:a" || name == "draw:a") return Hyperlink(node);
  if (name == "text:section") return Section(node);
  // Counts between paragraphs alone; within one it clears the flag, and Paragraph asks
  // HoldsPageEnd about such breaks instead.
  if (name == "text:soft-page-break") pageEnded_ = !at_.Par;
  if (name == "table:table") return Table(node);
  if (name == "table:table-cell") return Cell(node);
  if (name.starts_with("text:alphabetical-index-mark") || name.starts_with("text:user-index-mark"))
    return IndexMark(node);
  if (name.ends_with("-ref")) return Reference(node);
  if (Field(node) || IsSkipped(name)) return;
  if (IsLeftOut(node)) return builder_.Lose(LossOf(name));
  // From here on a report doesn't end the work: the children are still read, so the text stays
  // though its special role is lost.
  if (name.starts_with("text:hidden-")) builder_.Lose(lkHiddenText);
  if (IsFormControl(node)) builder_.Lose(lkForms);
  if (name.ends_with("-index")) builder_.Lose(lkReferences);
  const bool shape = name.starts_with("draw:") || name.starts_with("dr3d:");
  // Once set, the flag holds for whatever lies within the shape, and it is put back below for the
  // siblings.
  const bool outside = std::exchange(at_.InShape, at_.InShape || shape);
  if (shape && name != "draw:frame") builder_.Lose(LossOf(name));
  if (name == "draw:frame")
    Frame(node);
  else
    Children(node);
  at_.InShape = outside;
}

// What a line is made of; false for any other element.
bool TReader::TextElement(const TXML* node) {
  const std::string_view name = node->Name;
  if (name == TextNode) {
    // White space counts within a paragraph, but between the tags of a shape or outside of
    // paragraphs it is mere layout of the XML and is dropped.
    if ((at_.Par && !at_.InShape) || node->Text.find_first_not_of(u" \t") != std::u16string_view::npos)
      builder_.Text(node->Text);
    if (!openEntries_.empty()) markedText_ += node->Text;
  } else if (name == "text:span") {
    const TFormats style = sheets_.TextStyle(node->Attr("text:style-name"));
    if (style.Hidden) builder_.Lose(lkHiddenText);
    if (style.Boxed) builder_.Lose(lkBoxedText);
    Formatted(node, style.Char);
  } else if (name == "text:s") {
    // A missing count means one space. Counts out of range add nothing but still return true, as
    // the element has been dealt with. The spaces are charged one by one, since a short element
    // can stand for up to 65535 of them.
    const int32_t count = node->HasAttr("text:c") ? ToNumber(node->Attr("text:c"), 0) : 1;
    if (count < 1 || count > 65535) return true;
    package_.Spend(static_cast<size_t>(count) * ElementCost);
    builder_.Text(std::u16string(static_cast<size_t>(count), u' '));
  } else if (name == "text:tab") {
    builder_.Special(scTab);
  } else if (name == "text:line-break") {
    // The tab keeps a justified line from being stretched.
    if (at_.Par && (*at_.Par)[ppAlignment] == paJustify && (*at_.Par)[ppTabs] == 0 && !at_.HasTab) {
      builder_.Special(scTab);
      at_.HasTab = true;
    }
    builder_.Special(scLineBreak);
  } else if (name == "field:fieldmark-start") {  // LibreOffice keeps so what it can't compute
    const TXML* code = node->FindChildWithAttr("field:param", "field:name", u"vnd.oasis.opendocument.field.code");
    // STYLEREF alone becomes a field here. Its result is the text that follows, up to the end
    // mark, where the flag tells that there is a field to close. Other marks return false and go
    // through the later tests of Element.
    at_.InStyleRef = code->Attr("field:value").starts_with(u"STYLEREF");
    if (!at_.InStyleRef) return false;
    builder_.BeginInstruction();
    builder_.Text(code->Attr("field:value"));
    builder_.EndInstruction();
  } else if (name == "field:fieldmark-end") {
    if (std::exchange(at_.InStyleRef, false)) builder_.EndField();
  } else if (name == "field:fieldmark") {
    builder_.Text(ShownByControl(node));
    builder_.Lose(lkForms);
  } else if (name == "text:ruby-text") {  // the sounds above a word follow it: "東 (tō)"
    builder_.Text(u" (" + TextOf(node) + u")");
    builder_.Lose();
  } else if (IsOneOf(name, {"text:bookmark", "text:bookmark-start", "text:bookmark-end", "text:reference-mark",
                            "text:reference-mark-start", "text:reference-mark-end"})) {
    const std::u16string bookmark(node->Attr("text:name"));
    // A name without an ending passes both tests and marks a single point. "-start" passes just
    // the first and "-end" just the second.
    if (!name.ends_with("-end")) builder_.BeginBookmark(bookmark);
    if (!name.ends_with("-start")) builder_.EndBookmark(bookmark);
  } else {
    return false;
  }
  at_.HasTab |= name == "text:tab";
  return true;
}

// The format is resolved against the one around it, so nested percentages build on each other: 50%
// within 24 half points is 12, and 50% within that is 6. After the swap, format holds the outer
// one, which is put back once the children are read.
void TReader::Formatted(const TXML* node, TCharFormat format) {
  InheritCharFormat(format, builder_.Filler.Format);
  std::swap(format, builder_.Filler.Format);
  Children(node);
  builder_.Filler.Format = format;
}

// --- Paragraphs and lists

void TReader::Paragraph(const TXML* node) {
  // The steps depend on their order: list and outline settle the format, then breaks and sections
  // come, then the text, and EndPar closes the paragraph with the finished format.
  package_.Spend(sizeof(TPar));
  const TParStyle& style = sheets_.ParStyle(StyleNameOf(node));
  if (style.Hidden) builder_.Lose(lkHiddenText);
  TParFormat format = style.Par;
  format.Set(ppOutlineLevel, OutlineLevelOf(node));
  if (format[ppShading] == AutoColor) format.Set(ppShading, at_.Ground);
  if (at_.List.List)
    TakeListFormat(format, style);
  else
    TakeOutlineFormat(format, style, node);
  // Shapes that lie on a page stand in front of the text, whose first paragraph says what that page is like.
  const bool inFlow = builder_.IsInFlow(false), hasBreaks = inFlow && !at_.KeepsPage;
  bool beginsColumn = hasBreaks && style.Before == brColumn;
  if (at_.KeepsPage) format.Set(ppPageBreakBefore, 0);
  if (inFlow && (hasMasterPage_ || !at_.InShape)) {
    // A break behind an earlier paragraph was left here for the next one in the flow. Taking it
    // clears it, so it works once.
    const TBreak due = std::exchange(breakDue_, brNone);
    if (due == brPage) format.Set(ppPageBreakBefore, 1);
    beginsColumn |= due == brColumn;
    // The exchange stands first, so the flag is cleared even if the paragraph itself begins a
    // page. Otherwise it would count again for the next paragraph.
    const bool pageEnded = std::exchange(pageEnded_, false) || format[ppPageBreakBefore] == 1;
    StartSectionIfDue(style, pageEnded || (!pageBehindCover_.empty() && HoldsPageEnd(node)));
  }

  // The ground on which Formatted resolves the spans, so it must be set before the children are
  // read.
  builder_.Filler.Format = style.Char;
  at_.HasTab = at_.UnderPicture = false;
  // Must follow StartSectionIfDue, since the section it may begin decides how many columns there
  // are. With one column there is nothing to break.
  if (beginsColumn && builder_.Section().Format.ColumnCount > 1 && !at_.InShape) builder_.Special(scColumnBreak);
  // The first paragraph of a note carries its mark. A first line with an indent of its own gets a
  // tab behind the mark, to set the text apart from it.
  if (at_.NeedsNoteMark) {
    NoteMark();
    if (format[ppFirstIndent] != 0) builder_.Special(scTab);
  }
  const bool inShape = std::exchange(at_.InShape, false);
  // While this is set, Element defers inner paragraphs. It points to a local variable, so it must
  // be cleared before the method returns.
  at_.Par = &format;
  Children(node);
  at_.Par = nullptr;
  at_.InShape = inShape;
  builder_.EndPar(format);

  if (!at_.Deferred.empty()) {
    // The deferred elements are read in a fresh place, so they belong to no list or paragraph of
    // this one, and KeepsPage stops them from breaking the page. They may defer others in turn,
    // which is why the list being walked is kept in outer.
    const TPlace outer = std::exchange(at_, {.KeepsPage = true});
    for (const TXML* deferred : outer.Deferred) Element(deferred);
    at_ = outer;
    at_.Deferred.clear();
  }
  // The next paragraph in the flow takes this up. The larger value stays, so a break that is
  // already due isn't lost to a style that asks for none.
  if (hasBreaks && !at_.InShape) breakDue_ = std::max(breakDue_, style.Behind);
}

// The first paragraph of an item takes the number. Those behind it get no list but keep the left
// indent, so they line up with it. Levels deeper than the model knows are treated as its last.
void TReader::TakeListFormat(TParFormat& format, const TParStyle& style) {
  TAutoList* list = at_.List.List;
  const int index = std::min(at_.ListDepth, TAutoList::LevelCount - 1);
  const TParFormat& level = list->Level(index).ParFormat;
  const bool numbered = std::exchange(at_.ItemBegins, false);
  // A style that names this list is tied to it when first used so. This comes before BeginAnew, so
  // that the style points to the list itself and not to a copy that restarts.
  if (TStyle& own = *doc_.Styles[format[ppStyle]];
      numbered && !own.HasList() && sheets_.NamesList(format[ppStyle], *at_.List.Style)) {
    own.ParFormat.Set(ppList, static_cast<int32_t>(list->Handle()));
    own.ParFormat.Set(ppListLevel, index);
  }
  if (numbered && !at_.ItemStart.empty()) list = BeginAnew(*list, index, ToNumber(at_.ItemStart, 1));
  format.Set(ppList, numbered ? static_cast<int32_t>(list->Handle()) : 0);
  format.Set(ppListLevel, numbered ? index : 0);
  // In some list styles the indent of the level is added to that of the paragraph: 360 and 720
  // give 1080. In others it replaces the paragraph's, unless the paragraph's style states a left
  // indent. The first line follows the level just when there is a number for it to make room for.
  if (at_.List.Style->AddsIndent[static_cast<size_t>(index)]) {
    format.Set(ppLeftIndent, format[ppLeftIndent] + level[ppLeftIndent]);
    if (level[ppFirstIndent] != Unset && numbered)
      format.Set(ppFirstIndent, format[ppFirstIndent] + level[ppFirstIndent]);
  } else if (!style.OwnLeftIndent) {
    if (level[ppLeftIndent] != Unset) format.Set(ppLeftIndent, level[ppLeftIndent]);
    if (level[ppFirstIndent] != Unset && numbered) format.Set(ppFirstIndent, level[ppFirstIndent]);
  }
}

// Outside of lists the outline numbers all headings, whatever their style, and the paragraphs of the styles that belong
// to it.
void TReader::TakeOutlineFormat(TParFormat& format, const TParStyle& style, const TXML* node) {
  TAutoList* outline = sheets_.Outline;
  if (!outline) return;
  // A list that the style already brought along stays. A level without number text numbers
  // nothing, so its headings are left as they are.
  if (format[ppList] <= 0 && node->Name == "text:h" && format[ppOutlineLevel] != BodyText) {
    const TListLevel& level = outline->Level(format[ppOutlineLevel]);
    if (level.NumberText.empty() || style.LeavesOutline) return;
    format.Set(ppList, static_cast<int32_t>(outline->Handle()));
    format.Set(ppListLevel, format[ppOutlineLevel]);
    for (const TParProp indent : {ppLeftIndent, ppFirstIndent}) {
      if (level.ParFormat[indent] != Unset && !style.OwnLeftIndent) format.Set(indent, level.ParFormat[indent]);
    }
  }
  if (format[ppList] <= 0) return;
  if (style.LeavesOutline || node->Attr("text:is-list-header") == u"true") {
    format.Set(ppList, 0);
  } else if (node->Attr("text:restart-numbering") == u"true") {
    const int level = format[ppListLevel],
              start = ToNumber(node->Attr("text:start-value"), outline->Level(level).Start);
    format.Set(ppList, static_cast<int32_t>(BeginAnew(*outline, level, start)->Handle()));
  }
}

// The paragraphs behind that one count with it, though they name the old list.
TAutoList* TReader::BeginAnew(TAutoList& list, int level, int32_t start) {
  // The new list copies the levels and differs in one start number. Both are entered as instances
  // of the same definition, and BeginsAnew tells which level restarts. Callers pass the list
  // itself and not an earlier copy, so later restarts share that definition too.
  package_.Spend(sizeof(TAutoList));
  const auto handle = static_cast<int32_t>(list.Handle());
  TAutoList* anew = doc_.NewAutoList();
  anew->AssignLevels(list);
  anew->Levels[static_cast<size_t>(level)].Start = std::max(0, start);
  context_.ListInstances[handle].Definition = handle;
  TListInstance& instance = context_.ListInstances[static_cast<int32_t>(anew->Handle())];
  instance.Definition = handle;
  instance.BeginsAnew.set(static_cast<size_t>(level));
  return anew;
}

void TReader::List(const TXML* node) {
  const TList outer = at_.List;
  // The outermost list alone decides which list is meant; those within it just go a level deeper.
  // It may continue the last list or the last of its style, use the outline, or continue one by
  // its id, in this order. An unknown style or id yields an empty entry, so that a new list is
  // made.
  if (++at_.ListDepth == 0) {
    const std::u16string_view style = node->Attr("text:style-name");
    if (node->Attr("text:continue-numbering") == u"true") at_.List = style.empty() ? lastList_ : listsByStyle_[style];
    if (!at_.List.List && sheets_.Outline && sheets_.IsOutline(style)) {
      at_.List = {sheets_.Outline, &sheets_.ListStyle(style)};
    }
    if (!at_.List.List && node->HasAttr("text:continue-list")) at_.List = listsById_[node->Attr("text:continue-list")];
    if (!at_.List.List) {
      package_.Spend(sizeof(TAutoList));
      at_.List = {doc_.NewAutoList(), &sheets_.ListStyle(style)};
      at_.List.List->AssignLevels(at_.List.Style->List);
    }
    // Remembered in three ways, one for each way in which a later list can name the one it
    // continues.
    lastList_ = listsByStyle_[style] = listsById_[node->Attr("xml:id")] = at_.List;
  }
  Children(node);
  at_.ListDepth--;
  at_.List = outer;
}

void TReader::ListItem(const TXML* node) {
  // A header gets no number, and neither does an item deeper than the model has levels.
  at_.ItemBegins = node->Name == "text:list-item" && at_.ListDepth < TAutoList::LevelCount;
  at_.ItemStart = node->Attr("text:start-value");
  Children(node);
  // An item that held no paragraph would otherwise pass its number on to the next paragraph.
  at_.ItemBegins = false;
}

// --- Notes

void TReader::Note(const TXML* node) {
  const bool atEnd = node->Attr("text:note-class") != u"footnote";
  if (!atEnd) fillsEvenly_ = false;  // what follows columns with footnotes begins a page
  // The bookmark is empty and stands right before the mark, so references have a place to point
  // to.
  if (const auto referred = referredNotes_.find(node->Attr("text:id")); referred != referredNotes_.end()) {
    builder_.BeginBookmark(referred->second);
    builder_.EndBookmark(referred->second);
  }
  const TXML* citation = node->FindChild("text:note-citation");
  // Without a label the citation is merely the number counted when the document was saved, so the
  // mark stays empty. A label without text becomes "?", as an empty mark would not tell that it
  // had one.
  std::u16string mark = citation->HasAttr("text:label") ? TextOf(citation) : u"";
  if (mark.empty() && citation->HasAttr("text:label")) mark = u"?";
  const TCharFormat format = builder_.Filler.Format;
  const size_t marked = markedText_.size();  // the note is no part of it
  // Raised for the mark alone. The format is put back before the body is read and once more at the
  // end, as the body changes it.
  builder_.Filler.Format[cpVertPos] = vpSuperscript;
  if (builder_.BeginNote(atEnd, mark)) {
    builder_.Filler.Format = format;
    Story(node->FindChild("text:note-body"));
  } else {
    builder_.Lose();
  }
  // Cuts off what the body added to the text of open index entries.
  markedText_.resize(marked);
  builder_.Filler.Format = format;
}

void TReader::NoteMark() {
  at_.NeedsNoteMark = false;
  const int32_t position = std::exchange(builder_.Filler.Format[cpVertPos], vpSuperscript);
  builder_.AddNoteMark();
  builder_.Filler.Format[cpVertPos] = position;
}

// Begins with a fresh place, so that the story's paragraphs are built at once and not deferred,
// though the paragraph around the note is still open. The outer place comes back at the end.
void TReader::Story(const TXML* node) {
  package_.Spend(2 * sizeof(TField) + sizeof(TPar));
  TPlace outer = std::exchange(at_, {.NeedsNoteMark = builder_.InNote()});
  Children(node);
  // No paragraph of the body took the mark, as in an empty note, so it is added here.
  if (at_.NeedsNoteMark) {
    NoteMark();
    builder_.Text(u" ");
  }
  builder_.EndStory();
  at_ = std::move(outer);
}

// --- Pictures and text boxes

// "rect(0cm, 1cm, 0cm, 2cm)" is cut off at the top, right, bottom and left.
void TReader::Crop(TShape& shape, std::u16string_view clip) {
  std::array<double, 4> cuts{};
  clip.remove_prefix(std::min(clip.find(u'('), clip.size()));
  // Missing or unreadable lengths count as 0, and so do negative ones, which would add space round
  // the picture.
  for (double& cut : cuts) {
    clip.remove_prefix(std::min(clip.find_first_not_of(u"( ,"), clip.size()));
    const std::u16string_view length = clip.substr(0, clip.find_first_of(u" ,)"));
    cut = std::max(0, ToTwips(length));
    clip.remove_prefix(length.size());
  }
  if (cuts == std::array<double, 4>{}) return;
  builder_.Lose();  // what can't be seen
  // Twips to a pixel: 15 at 96 pixels to the inch. A picture 400 pixels wide is then 6000 twips,
  // and a cut of 1440 takes 0.24 of it. The cuts are passed on as such shares, beginning at the
  // left, not at the top.
  const double pixel = 1440 / PixelsPerInch(shape.Graphic->ReadData());
  const SIZE size = shape.Graphic->GetPixelSize();
  const double width = size.cx * pixel, height = size.cy * pixel;
  if (width > 0 && height > 0)
    CropPicture(shape, {cuts[3] / width, cuts[0] / height, cuts[1] / width, cuts[2] / height});
}

// "rotate (-1.5707963)" turns it clockwise, by radians, and "horizontal" mirrors it before.
void TReader::Turn(TShape& shape, std::u16string_view transform, std::u16string_view mirror) {
  // Without "rotate" nothing is left to parse and the picture isn't turned. Without a bracket,
  // find gives npos, and adding 1 makes that 0, so nothing is removed.
  transform.remove_prefix(std::min(transform.find(u"rotate"), transform.size()));
  transform.remove_prefix(std::min(transform.find(u'(') + 1, transform.size()));
  const auto angle = office::ParseMeasure(transform);
  // Quarter turns, clockwise: -1.5707963 gives 1. Other angles are rounded to the nearest quarter
  // and reported, while the tolerance lets through an angle written with few decimals.
  const double turns = angle ? -angle->Number / (std::numbers::pi / 2) : 0;
  if (std::abs(turns - std::round(turns)) > 0.001) builder_.Lose(lkPictureLook);
  const auto mirrored = [&](std::u16string_view way) { return mirror.find(way) != std::u16string_view::npos; };
  TurnPicture(shape, OrientationOf(mirrored(u"horizontal"), mirrored(u"vertical"), office::Rounded(turns)));
}

// It holds one thing in several forms, the best first. Wherever it stands on the page, its picture joins the text.
void TReader::Frame(const TXML* node) {
  const TXML* look =
      sheets_.Automatic(u"graphic", node->Attr("draw:style-name"))->FindChild("style:graphic-properties");
  const bool inLine = node->Attr("text:anchor-type") == u"as-char";
  if (!inLine) builder_.Lose();
  const int32_t width = ToTwips(node->Attr("svg:width")), height = ToTwips(node->Attr("svg:height"));
  bool shown = false;
  for (const TXML* child : *node) {
    const std::u16string target = office::Unescaped(child->Attr("xlink:href"));
    // Text boxes, objects and images without a target go the common way, and Element reads or
    // reports them.
    if (child->Name != "draw:image" || target.empty()) {
      Element(child);
    } else if (shown) {
      continue;
    } else if (target.starts_with(u"../") || target.starts_with(u'/') || target.find(u':') != std::u16string::npos) {
      builder_.AddLinkedPicture(target.substr(target.starts_with(u"../") ? 3 : 0), width,
                                height);  // the package counts as a folder
      shown = true;
    } else if (std::unique_ptr<TShape> shape = package_.ReadPicture(office::ResolvePath({}, target))) {
      // The crop comes first, as it is measured on the picture's own size, while the stated size
      // is that of what remains. The turn follows once both are settled.
      Crop(*shape, look->Attr("fo:clip"));
      SetStatedSize(*shape, width, height);
      Turn(*shape, node->Attr("draw:transform"), look->Attr("style:mirror"));
      if (HasLostLook(look)) builder_.Lose(lkPictureLook);
      if (!inLine && !look->Attr("style:wrap").empty() && look->Attr("style:wrap") != u"none")
        builder_.Lose(lkPicturePlaces);
      shape->Props.Title = TextOf(node->FindChild("svg:title"));
      shape->Props.Description = TextOf(node->FindChild("svg:desc"));
      builder_.AddShape(std::move(shape));
      shown = true;
    }
  }
  // So captions are joined to their picture.
  at_.UnderPicture |= shown && node->Attr("text:anchor-type") == u"paragraph" && look->Attr("style:wrap") == u"none" &&
                      look->Attr("style:vertical-pos") == u"top";
  // Nothing was shown, so the loss is named after what the frame held. A frame with just a text
  // box adds no report here, as Element has dealt with its contents.
  if (shown) return;
  if (const TXML* object = node->FindChild2("draw:object", "draw:object-ole"); Exists(object))
    builder_.Lose(Equation(object) ? lkEquations : lkObjects);
  else if (!node->FindChild("draw:image")->Attr("xlink:href").empty())
    builder_.Lose(lkPictures);
}

}  // namespace odt
