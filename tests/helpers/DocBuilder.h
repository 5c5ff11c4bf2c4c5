// Builds documents in memory for tests, in the order in which one would write them:
//
//   TDocModel doc;
//   TDocBuilder(doc).Par(u"Titre", {{ppOutlineLevel, 0}}).Text(u"Du ").Format({{cpBold, 1}}).Par(u"texte");
//
// and writes a document as text, a line for each paragraph, to be compared as a whole.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "document/model/DocModel.h"
#include "document/model/StateFlags.h"
#include "foundation/text/Encoding.h"
#include "tests/helpers/PrintPositions.h"

// Appends to the end of one story of a document model. What a call writes goes into the current
// paragraph, which Open picks or inserts when none is current. Par, SectionBreak and Row end their
// paragraphs through Close, which sets the properties and forgets the paragraph, so that the next
// call opens another. Begin hands back its field, to be passed to End later. Notes and headers are
// written by a second builder on another story of the same document, so the outer one stays in its
// own paragraph. DumpPar and DumpDocument read the result back as text.
class TDocBuilder {
 public:
  explicit TDocBuilder(TDocModel& doc, TStory story = stMainText) : doc_(doc), story_(story) {}

  // The format of what follows, up to the end of the paragraph; what is unset stays.
  TDocBuilder& Format(const TCharFormat& format) {
    Open().Content.AddWholeFormat(format);
    return *this;
  }
  TDocBuilder& Text(std::u16string_view text) {
    Open().Content.AddText(text);
    return *this;
  }
  TDocBuilder& Special(TSpecialChar code) { return Tag(tkChar, code); }
  TDocBuilder& Tag(int kind, uint32_t value = 0) {
    Open().Content.AddTag(kind, value);
    return *this;
  }

  // Text and the end of its paragraph. The properties are set over the default ones.
  TDocBuilder& Par(std::u16string_view text = {}, const TParFormat& format = {}) {
    // The end mark is part of the content and Close writes none, so it has to go in while the
    // paragraph is still current.
    Text(text).Special(scParEnd);
    return Close(format);
  }
  // A count of zero or less adds nothing. If a paragraph is already current, the first round
  // continues and ends that one.
  TDocBuilder& Pars(int count, std::u16string_view text, const TParFormat& format = {}) {
    while (count-- > 0) Par(text, format);
    return *this;
  }

  // Ends the section, with this paragraph; the next one starts as kind says.
  TDocBuilder& SectionBreak(TBreakKind kind = sbNextPage, std::u16string_view text = {}) {
    auto ended = std::make_unique<TSection>(doc_);
    // The new section stands for what is already written, so it copies the format of the last one,
    // which stays last and goes on to hold what follows.
    ended->AssignFormat(*doc_.Sections.back());
    ended->Format.BreakKind = kind;
    // The handle is taken here because the pointer is empty once it has been moved into the list.
    Text(text).Tag(tkSectionBreak, ended->Handle());
    // Before the last, not after it: a list of A becomes new, A.
    doc_.Sections.insert(doc_.Sections.end() - 1, std::move(ended));
    doc_.StateFlags.set(sfSectionRangesStale);
    // The break tag ends this paragraph in place of scParEnd.
    return Close({});
  }

  // A field round what is written until End.
  TField* Begin(TFieldKind kind, int type = 0, std::u16string_view code = {}) {
    // The field has to exist before its tag, which carries its handle. A type above 255 would lose
    // its upper bits: 256 becomes 0.
    TField* field = doc_.NewField(kind, static_cast<uint8_t>(type), code);
    Tag(tkFieldBegin, field->Handle());
    return field;
  }
  TDocBuilder& End(const TField* field) { return Tag(tkFieldEnd, field->Handle()); }
  // The code is kept in the field itself; only the result stands in the text, between the two
  // tags.
  TDocBuilder& Field(TFieldKind kind, int type, std::u16string_view code, std::u16string_view result) {
    const TField* field = Begin(kind, type, code);
    return Text(result).End(field);
  }

  // A row of cells that each hold one paragraph. Cells without widths share the page's.
  TDocBuilder& Row(const std::vector<std::u16string_view>& cells, const TRowFormat& format = {}) {
    // The row is made first but its handle is written last, in a paragraph of its own. Two cells,
    // a and b, give three paragraphs: a with a cell end, b with a cell end, and the row end, each
    // with ppInTable set. An open paragraph would become part of the first cell.
    TTableRow* row = doc_.TableRows.Add(std::make_unique<TTableRow>(format));
    row->Cells.resize(cells.size());
    for (const std::u16string_view text : cells) Text(text).Tag(tkCellEnd).Close({{ppInTable, 1}});
    return Tag(tkRowEnd, row->Handle()).Close({{ppInTable, 1}});
  }

  // A reference here, and its text in the story of the notes.
  TDocBuilder& Note(std::u16string_view text, bool endnote = false) {
    TField* reference = Begin(fkNoteRef);
    reference->Flags = ffAutoNumber;
    Special(scNoteMark).End(reference);
    // A separate builder, so that par_ here still points to the paragraph with the reference and
    // the text can go on after it.
    TDocBuilder body(doc_, endnote ? stEndnotes : stFootnotes);
    TField* note = body.Begin(fkNote);
    note->Endnote = endnote;
    note->Relate(reference);
    const TField* mark = body.Begin(fkNoteMark);
    // The note's field closes behind the paragraph end but in the same paragraph, since Close
    // comes last.
    body.Special(scNoteMark).End(mark).Text(u" ").Text(text).Special(scParEnd).End(note).Close({});
    return *this;
  }

  // Belongs to the last section, so after a SectionBreak it applies to what follows the break.
  // Filling a slot twice leaves it pointing to the later field, while the earlier text stays in
  // the story.
  TDocBuilder& HeaderFooter(THeaderSlot slot, std::u16string_view text) {
    TDocBuilder area(doc_, stHeadersFooters);
    TField* field = area.Begin(fkHeaderFooter);
    area.Text(text).Special(scParEnd).End(field).Close({});
    doc_.Sections.back()->HeaderFooters[slot] = field;
    return *this;
  }

  // An inline picture frame; lengths in twips.
  TShape* Shape(int32_t width, int32_t height) {
    // The document owns the shape; the caller gets a plain pointer through which to set more
    // properties.
    TShape* shape = doc_.Shapes.Add(std::make_unique<TShape>(doc_));
    shape->Props.NaturalWidth = width;
    shape->Props.NaturalHeight = height;
    Tag(tkShape, shape->Handle());
    return shape;
  }
  // The same on the page, anchored here.
  TShape* FloatingShape(int32_t width, int32_t height, TWrapKind wrap, RECT place) {
    TShape* shape = doc_.Shapes.Add(std::make_unique<TShape>(doc_));
    shape->Props.NaturalWidth = width;
    shape->Props.NaturalHeight = height;
    shape->Props.WrapKind = wrap;
    shape->Props.RelRect = place;
    // No shape tag goes into the text here. An empty field marks the place, and shape and field
    // point to each other.
    TField* anchor = Begin(fkShapeAnchor);
    anchor->Shape = shape;
    shape->AnchorField = anchor;
    End(anchor);
    return shape;
  }

  // Goes through Open, so that without a current paragraph it makes one and formats that. It adds
  // no end mark; callers write theirs before.
  TDocBuilder& Close(const TParFormat& format) {
    OverrideParProps(Open().Format, format);
    par_ = nullptr;
    return *this;
  }

 private:
  TPar& Open() {
    if (!par_) {
      // The main text starts in the document's first paragraph as long as that is empty; otherwise
      // an empty line would stand before all that is built. Pars must hold at least one paragraph.
      const bool fresh = story_ == stMainText && doc_.Pars[0]->Content.IsEmpty();
      par_ = fresh ? doc_.Pars[0] : doc_.InsertPar(doc_.GetStoryEnd(story_) + 1, story_);
    }
    // Told on each call, even for a paragraph already open, because callers change it through the
    // returned reference right afterwards.
    par_->ContentChanged();
    return *par_;
  }

  TDocModel& doc_;
  TStory story_;
  TPar* par_ = nullptr;
};

// "Du {Bold 1}texte¶  Alignment 1"
inline std::string DumpPar(TPar& par) {
  // Indexed by the kind of the item, so the names must keep the order of the property kinds.
  static constexpr const char* charProps[] = {
      "Font",      "Size",      "Bold",    "Italic",  "Strikeout", "DoubleStrikeout", "Underline", "UnderlineColor",
      "CharStyle", "SmallCaps", "AllCaps", "Shadow",  "Outline",   "Emboss",          "Engrave",   "Color",
      "Highlight", "VertPos",   "Scale",   "Spacing", "Offset",    "Kerning",         "Language"};
  // Needs a name for each of the ParPropCount properties, in the order of TParProp, as the loop
  // below indexes it by number.
  static constexpr const char* parProps[] = {"FirstIndent",
                                             "LeftIndent",
                                             "LineSpacing",
                                             "LineSpacingMultiple",
                                             "RightIndent",
                                             "Alignment",
                                             "KeepWithNext",
                                             "KeepTogether",
                                             "PageBreakBefore",
                                             "WidowControl",
                                             "NoHyphenation",
                                             "SpaceBefore",
                                             "SpaceAfter",
                                             "ContextualSpacing",
                                             "SuppressLineNumbers",
                                             "Style",
                                             "OutlineLevel",
                                             "Tabs",
                                             "List",
                                             "ListLevel",
                                             "InTable",
                                             "Collapsed",
                                             "Borders",
                                             "Shading"};
  static constexpr const char* kinds[] = {"field",         "bookmark",  "note",         "noteref", "notemark",
                                          "header/footer", "protected", "shape anchor", "dropcap"};
  // Starts at scParEnd and runs without a gap to scNoBreakHyphen; a code added between them needs
  // its name at the same place.
  static constexpr const char* specials[] = {"¶",      "{section}", "{cell}",  "{row}",  "{column}",  "{line}",
                                             "{page}", "{tab}",     "{shape}", "{nbsp}", "{nbhyphen}"};
  std::string text;
  for (const TContentItem& item : par.Content) {
    if (item.IsText()) {
      text += WideToUtf8(item.Text);
    } else if (item.IsProp()) {
      // Values are stored unsigned; the cast shows 0xFFFFFFFF as -1.
      text += std::string("{") + charProps[item.Kind] + " " + std::to_string(static_cast<int32_t>(item.Value)) + "}";
    } else if (item.IsField()) {
      const TField* field = TField::FromHandle(item.Value);
      // A tag whose handle leads to no field is shown as gone instead of failing, so that the
      // comparison reveals it.
      const std::string kind = field ? kinds[field->Kind] : "gone";
      text += (item.Kind == tkFieldBegin ? "{" : "{/") + kind + "}";
    } else if (item.PlainText() <= scNoBreakHyphen) {
      text += specials[item.PlainText() - scParEnd];
    } else {
      text += item.PlainText() == scNoteMark ? "{notemark}" : "{soft}";
    }
  }
  // Only what differs from the default is written, so a property set to its default value looks
  // the same as one never set.
  for (int prop = 0; prop < ParPropCount; prop++) {
    const int32_t value = par.Format[TParProp(prop)];
    if (value != DefaultParFormat()[TParProp(prop)])
      text += std::string("  ") + parProps[prop] + " " + std::to_string(value);
  }
  return text;
}

// Each line ends in a line feed, the last one too, so an expected text must end in one.
inline std::string DumpDocument(TDocModel& doc) {
  std::string text;
  for (int i = 0; i < doc.Pars.Count(); i++) text += DumpPar(*doc.Pars[i]) + "\n";
  return text;
}
