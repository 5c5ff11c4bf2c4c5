// Fields and links.
#include <set>

#include "document/model/FieldCodes.h"
#include "document/model/FieldTypes.h"
#include "formats/interchange/odt/Reader.h"
#include "foundation/settings/EditOptions.h"
#include "foundation/text/Encoding.h"
#include "foundation/text/Text.h"

namespace odt {

namespace {

// Turns field, reference, index and link elements into fields of the builder: the code is built
// from the attributes, and what the element holds is mostly walked between BeginField and EndField
// as the result. Reference needs the names that FindReferredNotes has gathered, so that pass comes
// first. A table of contents sets outlineLimit_, which Hyperlink stores with each outline link.
// LinkOutlineEntries and RetargetChapters go over the paragraphs of the main text and the finished
// fields, so they belong after the walk.
enum TSwitch { NoSwitch, DateFormat, NumberFormat };
struct TFieldElement {
  std::string_view Name;
  std::u16string_view Code;
  TSwitch Switch = NoSwitch;
};
// Date and time of one event share a code; what tells them apart is the date picture that Field
// adds. The code of a chapter is replaced there, and that of a table of contents is completed.
constexpr TFieldElement FieldElements[] = {
    {"text:title", u"TITLE"},
    {"text:subject", u"SUBJECT"},
    {"text:initial-creator", u"AUTHOR"},
    {"text:keywords", u"KEYWORDS"},
    {"text:description", u"COMMENTS"},
    {"text:creator", u"LASTSAVEDBY"},
    {"text:creation-date", u"CREATEDATE", DateFormat},
    {"text:creation-time", u"CREATEDATE", DateFormat},
    {"text:modification-date", u"SAVEDATE", DateFormat},
    {"text:modification-time", u"SAVEDATE", DateFormat},
    {"text:print-date", u"PRINTDATE", DateFormat},
    {"text:print-time", u"PRINTDATE", DateFormat},
    {"text:date", u"DATE", DateFormat},
    {"text:time", u"TIME", DateFormat},
    {"text:page-number", u"PAGE", NumberFormat},
    {"text:page-count", u"NUMPAGES", NumberFormat},
    {"text:word-count", u"NUMWORDS", NumberFormat},
    {"text:character-count", u"NUMCHARS", NumberFormat},
    {"text:file-name", u"FILENAME"},
    {"text:chapter", u"STYLEREF"},
    {"text:table-of-content", u"TOC \\h \\o"},
    {"text:sequence", u"SEQ", NumberFormat},
};

// What a reference to a bookmark shows of it.
constexpr std::pair<std::u16string_view, std::u16string_view> ReferenceFormats[] = {
    {u"page", u"PAGEREF %"},      {u"text", u"REF %"},
    {u"number", u"REF % \\r"},    {u"number-no-superior", u"REF % \\n"},
    {u"direction", u"REF % \\p"}, {u"number-all-superior", u"REF % \\w"},
};

// The word behind a switch "\*".
std::u16string_view NumberWord(std::u16string_view letter) {
  // ToPageNumberFormat gives the index into this list, so the words must stay in the order of its
  // values.
  constexpr std::u16string_view usual[] = {u"Arabic", u"alphabetic", u"ALPHABETIC", u"roman", u"ROMAN"};
  constexpr std::pair<std::u16string_view, std::u16string_view> words[] = {
      {u"1st", u"Ordinal"}, {u"One", u"CardText"}, {u"First", u"OrdText"}};
  const auto* word = std::ranges::find(words, letter, &std::pair<std::u16string_view, std::u16string_view>::first);
  return word != std::end(words) ? word->second : usual[ToPageNumberFormat(letter)];
}

// Builds the entry from up to two keys and the text: keys "Animals" and "Cats" with the text
// "Lion" give "Animals:Cats:Lion". An empty key adds no level. Colons within a part are marked, as
// a bare one divides levels.
std::u16string IndexEntry(const TXML* mark, std::u16string_view text) {
  std::u16string levels;
  for (const std::u16string_view key : {mark->Attr("text:key1"), mark->Attr("text:key2")})
    levels += key.empty() ? u"" : WithMarkedColons(key) + u':';
  return BuildXEField({.Text = levels + WithMarkedColons(text),
                       .Type = std::u16string(mark->Attr("text:index-name")),
                       .Bold = mark->Attr("text:main-entry") == u"true"});
}

// The styles of which a table is made besides, or instead of, the headings: "Légende,1".
std::u16string StylesOfContents(const TXML* source, int deepest) {
  if (source->Attr("text:use-index-source-styles") != u"true") return {};
  std::u16string styles;
  // Name and level alternate in one list, with a comma between all of them.
  const auto add = [&](std::u16string_view name, int level) {
    styles.append(styles.empty() ? u"" : u",").append(name).append(u",").append(Utf8ToWide(std::to_string(level)));
  };
  for (const TXML* level : *source) {
    if (level->Name != "text:index-source-styles") continue;
    // Style names in the file write a blank as _20_, so "Text_20_body" goes into the list as "Text
    // body".
    for (const TXML* style : *level)
      add(ReplaceTextW(style->Attr("text:style-name"), u"_20_", u" "), ToNumber(level->Attr("text:outline-level"), 1));
  }
  // An empty result makes Field fall back on the plain range of outline levels. Otherwise the list
  // takes the place of that range, so the headings must be added to it: "Légende,1" with deepest 2
  // becomes "Légende,1,Heading 1,1,Heading 2,2".
  if (styles.empty() || source->Attr("text:use-outline-level") == u"false") return styles;
  for (int level = 1; level <= deepest; level++) add(u"Heading " + Utf8ToWide(std::to_string(level)), level);
  return styles;
}

// The number of another page, or a page's with something added.
bool IsOfOtherPage(const TXML* number) {
  const std::u16string_view page = number->Attr("text:select-page");
  return page == u"next" || page == u"previous" || ToNumber(number->Attr("text:page-adjust"), 0) != 0;
}

std::u16string StyleRef(std::u16string_view style) { return u"STYLEREF \"" + EscapeFieldArg(style) + u"\""; }

}  // namespace

// True means that the element has been dealt with, its children included; after false nothing of
// it has been read.
bool TReader::Field(const TXML* node) {
  const auto field = std::ranges::find(FieldElements, node->Name, &TFieldElement::Name);
  // A fixed one is never to change: it is its text.
  if (field == std::end(FieldElements) || node->Attr("text:fixed") == u"true") return false;
  // PAGE can't express another page's number, so in the flow the saved text is kept instead and
  // the loss is noted.
  if (node->Name == "text:page-number" && IsOfOtherPage(node) && builder_.IsInFlow(false)) {
    builder_.Lose(lkReferences);
    return false;
  }
  std::u16string code(field->Code);
  if (node->Name == "text:sequence") code += u" " + QuoteIfNeeded(node->Attr("text:name"));
  // Without a picture for the data style the code goes without a switch.
  if (field->Switch == DateFormat) {
    const std::u16string picture = sheets_.DatePicture(node->Attr("style:data-style-name"));
    if (!picture.empty()) code += u" " + DateSwitch(picture);
  } else if (field->Switch == NumberFormat && node->HasAttr("style:num-format")) {
    code.append(u" \\* ").append(NumberWord(node->Attr("style:num-format")));
  } else if (node->Name == "text:file-name" && node->Attr("text:display") == u"full") {
    code += u" \\p";
  } else if (node->Name == "text:chapter") {
    // The heading's name stands for the level here; RetargetChapters may put another style in its
    // place once the uses of styles can be counted.
    code = StyleRef(u"Heading " + Utf8ToWide(std::to_string(ToNumber(node->Attr("text:outline-level"), 1))));
    const std::u16string_view shown = node->Attr("text:display");
    const std::u16string text = TextOf(node);
    // The first blank parts number from name, if a digit stands before it: "2.1 Methods" becomes
    // two fields, "2.1" and "Methods", while "Methods 2" stays one.
    const size_t blank = text.find(u' ');
    if (shown == u"number" || shown == u"plain-number") {
      code += u" \\n";
    } else if (shown.ends_with(u"number-and-name") && text.find_first_of(u"0123456789") < blank && blank != text.npos) {
      builder_.AddField(code + u" \\n", text.substr(0, blank));
      builder_.Text(u" ");
      builder_.AddField(code, text.substr(blank + 1));
      return true;
    }
  } else if (node->Name == "text:table-of-content") {
    if (at_.Par) return false;  // its paragraphs come later
    const TXML* source = node->FindChild("text:table-of-content-source");
    // A table without a level keeps the limit of the one before it. The range ends at BodyText,
    // the level of text that is no heading.
    outlineLimit_ = std::clamp(ToNumber(source->Attr("text:outline-level"), outlineLimit_), 1, BodyText);
    if (const std::u16string styles = StylesOfContents(source, outlineLimit_); !styles.empty())
      code = u"TOC \\h \\t \"" + EscapeFieldArg(styles) + u"\"";
    else
      code += u" \"1-" + Utf8ToWide(std::to_string(outlineLimit_)) + u"\"";
  }
  // While the children of a table of contents are read its field is open, by which Hyperlink knows
  // that its links take no link format.
  builder_.BeginField(code);
  Children(node);
  builder_.EndField();
  return true;
}

// Gives each note that is referred to a bookmark name: id "ftn3" gets "_Refftn3". Further
// references to the same note change nothing. The keys are views into the tree, which must outlive
// the map.
void TReader::FindReferredNotes(const TXML* node) {
  for (const TXML* child : *node) FindReferredNotes(child);
  if (node->Name != "text:note-ref") return;
  const std::u16string_view id = node->Attr("text:ref-name");
  referredNotes_.emplace(id, u"_Ref" + std::u16string(id));
}

void TReader::Reference(const TXML* node) {
  const auto* format = std::ranges::find(ReferenceFormats, node->Attr("text:reference-format"),
                                         &std::pair<std::u16string_view, std::u16string_view>::first);
  const std::u16string_view name = node->Attr("text:ref-name");
  const auto note = node->Name == "text:note-ref" ? referredNotes_.find(name) : referredNotes_.end();
  const bool toNote = note != referredNotes_.end();
  // Without a known format, a name and a target of a known kind there is no field: the text stays
  // and the loss is noted.
  const bool known = format != std::end(ReferenceFormats) && node->HasAttr("text:ref-name") &&
                     (toNote || IsOneOf(node->Name, {"text:bookmark-ref", "text:reference-ref"}));
  if (!known) {
    builder_.Lose(lkReferences);
    return Children(node);
  }
  // NOTEREF shows the mark of the note, where REF would show bookmarked text. Other formats are
  // the same for notes, so "page" still gives PAGEREF.
  const std::u16string_view code = toNote && format->first == u"text" ? u"NOTEREF %" : format->second;
  builder_.BeginField(ReplaceTextW(code, u"%", QuoteIfNeeded(toNote ? note->second : name)) + u" \\h");
  Children(node);
  builder_.EndField();
}

// A mark names its entry, or two of them stand round it.
void TReader::IndexMark(const TXML* node) {
  const std::u16string_view id = node->Attr("text:id");
  if (node->Name.ends_with("-end")) {
    // Taking the entry out also closes it; an end without a start does nothing.
    const auto open = openEntries_.extract(id);
    if (!open) return;
    // With "big red cat" gathered and a start at 8, the entry is "cat". The limit keeps substr
    // from throwing if the start lies beyond the text.
    const std::u16string_view words =
        std::u16string_view(markedText_).substr(std::min(open.mapped().From, markedText_.size()));
    package_.Spend(words.size() * sizeof(char16_t));
    if (TField* field = TField::FromHandle(open.mapped().Field)) field->Code = IndexEntry(open.mapped().Mark, words);
    // Open entries hold offsets into this text, so it may be emptied only when none is left, and
    // after the words, a view into it, have been used.
    if (openEntries_.empty()) markedText_.clear();
    return;
  }
  builder_.BeginField(IndexEntry(node, node->Attr("text:string-value")));
  // The field is written at the start mark with what is known there; its handle lets the end mark
  // replace the code when the words have been read.
  if (node->Name.ends_with("-start") && builder_.OpenField())
    openEntries_[id] = {node, builder_.OpenField()->Handle(), markedText_.size()};
  builder_.EndField();
}

void TReader::Hyperlink(const TXML* node) {
  if (!node->HasAttr("xlink:href")) return Children(node);
  const std::u16string_view address = node->Attr("xlink:href");
  // Without a hash sign the whole address is the target and the anchor is empty; both limits keep
  // substr within the string.
  const size_t hash = std::min(address.find(u'#'), address.size());
  THyperlink link{office::TargetOfLink(address.substr(0, hash)),
                  std::u16string(address.substr(std::min(hash + 1, address.size())))};
  if (link.Target.empty()) link.Anchor = office::Unescaped(link.Anchor);
  builder_.BeginField(BuildHyperlinkField(link));
  const std::u16string_view outline = u"|outline";
  if (link.Anchor.size() > outline.size() && link.Anchor.ends_with(outline)) {
    // The limit is stored with the link because a later table of contents may change it.
    outlineLinks_.emplace_back(builder_.OpenField()->Handle(), outlineLimit_);
  }
  const bool inShape = std::exchange(at_.InShape, at_.InShape || node->Name == "draw:a");
  Formatted(node, builder_.InField(ftToc) ? TCharFormat() : EditOptions.HLinkFormat);
  at_.InShape = inShape;
  builder_.EndField();
}

// Such links are paired with the headings in their order, and each of these gets a bookmark.
void TReader::LinkOutlineEntries() {
  // Names are compared in lower case, so that a new bookmark can't differ from an old one in case
  // alone.
  std::set<std::u16string> names;
  for (int i = 0; i < doc_.FieldObjects.Count() && !outlineLinks_.empty(); i++) {
    if (doc_.FieldObjects[i]->Kind == fkBookmark) names.insert(LowerCaseW(doc_.FieldObjects[i]->Code));
  }
  const TParList& pars = context_.Stories[stMainText];
  // Both run on from link to link: each paired link uses up one heading, and no number is tried
  // twice. Levels count from 0, so a limit of 2 takes the two highest.
  int par = 0, counter = 0;
  for (const auto& [handle, limit] : outlineLinks_) {
    TField* field = TField::FromHandle(handle);
    if (!field || !field->IsField(ftHyperlink)) continue;  // it was empty
    THyperlink link = ParseHyperlinkField(field->Code);
    if (names.contains(LowerCaseW(link.Anchor))) continue;
    while (par < pars.Count() && pars[par]->Format[ppOutlineLevel] >= limit) par++;
    if (par == pars.Count()) return;
    do link.Anchor = u"h" + Utf8ToWide(std::to_string(++counter));
    while (names.contains(link.Anchor));
    const TField* bookmark = doc_.NewField(fkBookmark, 0, link.Anchor);
    // Both tags go in at position 0, so the end must be first: the begin then lands in front of
    // it.
    for (const TTagKind tag : {tkFieldEnd, tkFieldBegin}) pars[par]->Content.InsertTag(0, tag, bookmark->Handle());
    field->Code = BuildHyperlinkField(link);
    par++;
  }
}

// A chapter is named by its level, a STYLEREF field by a style: the one that most paragraphs of that level have.
void TReader::RetargetChapters() {
  const TStyleList& styles = doc_.Styles;
  std::vector<int> uses(static_cast<size_t>(styles.Count()));
  const TParList& pars = context_.Stories[stMainText];
  for (int i = 0; i < pars.Count(); i++) uses[static_cast<size_t>(pars[i]->Format[ppStyle])]++;
  std::array<int, BodyText + 1> most = {};
  std::unordered_map<std::u16string, std::u16string> codes;
  for (int i = 0; i < styles.Count(); i++) {
    const auto level = static_cast<size_t>(styles[i]->ParFormat[ppOutlineLevel]);
    // Body text and unused styles don't count. On a tie the later style wins: uses of 3, 5 and 5
    // choose the third.
    if (level == BodyText || uses[static_cast<size_t>(i)] < std::max(1, most[level])) continue;
    most[level] = uses[static_cast<size_t>(i)];
    codes[StyleRef(u"Heading " + Utf8ToWide(std::to_string(level + 1)))] = StyleRef(styles[i]->DisplayName);
  }
  for (int i = 0; i < doc_.FieldObjects.Count(); i++) {
    TField& field = *doc_.FieldObjects[i];
    if (field.IsField(ftStyleRef) && codes.contains(field.Code)) field.Code = codes[field.Code];
  }
}

}  // namespace odt
