// The text: paragraphs with their runs, fields, bookmarks and notes.
#include "document/layout/Box.h"
#include "document/layout/Line.h"
#include "document/model/FieldCodes.h"
#include "document/model/FieldTypes.h"
#include "document/model/InnerFields.h"
#include "document/model/StyledTexts.h"
#include "formats/interchange/docx/Writer.h"
#include "foundation/core/Progress.h"
#include "foundation/managers/Fonts.h"
#include "foundation/text/Encoding.h"

namespace docx {

namespace {

// Turns a range of paragraphs into the XML of body text. WriteStory walks the range, hands tables
// to WriteTable and the rest to WriteParagraph, which splits a paragraph into runs, rearranges
// them and passes them to Run, WriteSpecial or the field methods. They share the state behind
// story_: text gathers in its Text until EndRun or an element that follows it writes it out, and
// OpenFields holds what still needs an end. A note's body, written from within a paragraph, has a
// state of its own while the outer one waits.
bool IsMark(const TFormatRun& run) {
  const char16_t code = run.Item.IsText() || run.Item.IsField() ? 0 : run.Item.PlainText();
  return code == scParEnd || code == scSectionBreak || code == scCellEnd;
}

// The reference to a note is written where it begins: in front of it stands what encloses its mark.
void PutBookmarksBeforeNotes(std::vector<TFormatRun>& runs) {
  const auto begins = [](const TFormatRun& run, TFieldKind kind) {
    const TField* field = run.Item.Kind == tkFieldBegin ? TField::FromHandle(run.Item.Value) : nullptr;
    return field && field->Kind == kind;
  };
  for (auto run = runs.begin(); run != runs.end(); ++run) {
    if (!begins(*run, fkNoteRef)) continue;
    const auto isOther = [&](const TFormatRun& next) { return !begins(next, fkBookmark); };
    // Turns the reference behind the bookmarks that begin right after it: N B1 B2 text becomes B1
    // B2 N text. The loop then meets N once more, but with no bookmark next to it the rotation
    // moves nothing.
    std::rotate(run, run + 1, std::find_if(run + 1, runs.end(), isOther));
  }
}

// Other programs show no drop cap in whose frame there is anything else.
void PutEntriesBehindDropCap(std::vector<TFormatRun>& runs, const TField& dropCap) {
  const auto isEntry = [](const TFormatRun& run) {
    const TField* field = run.Item.IsField() ? TField::FromHandle(run.Item.Value) : nullptr;
    return field && field->IsField(ftXE);
  };
  const auto end = std::ranges::find_if(
      runs, [&](const TFormatRun& run) { return run.Item.IsTag(tkFieldEnd) && run.Item.Value == dropCap.Handle(); });
  // Begins and ends of entries both count, and the partition is stable, so they move behind the
  // letter's end in their old order. If that end isn't among the runs, nothing moves.
  if (end != runs.end()) std::stable_partition(runs.begin(), end + 1, std::not_fn(isEntry));
}

TCharFormat Difference(TCharFormat format, const TCharFormat& base) {
  const int32_t underline = format[cpUnderline];
  UnsetEqualCharProps(format, base);
  // With a red underline over a base underlined alike in black, only the colour would be left, and
  // the element would name no kind of line.
  if (format[cpUnderlineColor] != Unset) format[cpUnderline] = underline;  // they share an element
  format[cpCharStyle] = Unset;
  return format;
}

// The letter stands in a frame, which is a paragraph of its own.
TParFormat DropCapFrame(const TParFormat& par, const TDropCap& cap) {
  TParFormat frame = DefaultParFormat();
  for (const TParProp prop : {ppStyle, ppPageBreakBefore}) frame.Set(prop, par[prop]);
  // A hanging first line takes the letter out with it, an indented one doesn't: left 720 with
  // first -360 gives 360, with first 200 it stays 720.
  frame.Set(ppLeftIndent, par[ppLeftIndent] + std::min(0, par[ppFirstIndent]));
  frame.Set(ppKeepWithNext, 1);
  if (cap.VerticalOffset < 0) {
    frame.Set(ppLineSpacing, cap.VerticalOffset);
    frame.Set(ppLineSpacingMultiple, 0);
  }
  return frame;
}

// A lone page break for which the page has no room left. Other programs would give it a page of its own.
bool EndsFullPage(TDocFiles& doc, int index) {
  TPar& par = *doc.Pars[index];
  // Two characters are the break and the mark behind it, so no text is lost when the paragraph is
  // left out. Without a laid-out line in a box there is no telling where it stands.
  if (doc.IsDraft() || par.Length() != 2 || par.GetChar(0) != scPageBreak || par.Has(pfFields) || par.Lines.IsEmpty() ||
      !par.Lines[0]->Box)
    return false;
  const TLine& line = *par.Lines[0];
  const TBox& box = *line.Box;
  const TPageSetup& page = doc.GetPageSetupSection(index)->PageSetup;
  const int32_t top = box.GetTwipsOrigin({box.Margins.left, box.Margins.top}, box.Page).y;
  // All in twips: on a page 15840 high with a bottom margin of 1440, a line of 280 that begins at
  // 14200 ends at 14480, below the limit of 14400.
  return top + line.Top + line.Height > page.Height - page.Bottom;
}

}  // namespace

void TWriter::WriteStory(TOutputPart& part, TXML* parent, int first, int last) {
  TStoryState story{.Part = &part, .LastPar = last};
  TStoryState* outer = std::exchange(story_, &story);
  bool beginsPage = false;
  for (int par = first; par <= last; par++) {
    if (!outer && !options_.ToMemory) ReportProgress(par);
    if (doc_.IsInTable(par)) {
      par = WriteTable(parent, par);
    } else if (!outer && par < last && !doc_.IsInTable(par + 1) && EndsFullPage(doc_, par)) {
      // The paragraph is left out and its break becomes a property of the next. So there must be a
      // next one, and outside a table, since the flag is handed to WriteParagraph and not to
      // WriteTable.
      beginsPage = true;
    } else {
      WriteParagraph(parent, par, std::exchange(beginsPage, false));
    }
  }
  story_ = outer;
}

void TWriter::WriteFieldStory(TOutputPart& part, TXML* parent, const TField& field) {
  const TFragment range = NoteBodyRange(doc_, field);
  WriteStory(part, parent, range.Start.Par, range.End.Par);
}

// --- Paragraphs

// mark: what ends it, if anything.
void TWriter::BeginParagraph(TXML* parent, const TParProps& props, const TFormatRun* mark) {
  const TCharFormat markFormat = mark ? Difference(mark->Format, story_->Base) : TCharFormat();
  const TSection* section = mark && mark->Item.IsTag(tkSectionBreak) ? TSection::FromHandle(mark->Item.Value) : nullptr;
  story_->Par = parent->AddChild("w:p");
  // Asks for the element even when the paragraph itself has nothing to say, if a frame, a section
  // or the mark's format must go inside. Otherwise it may be the null node, and WriteRunProps
  // returns at once because the format is clear.
  TXML* node = WriteParProps(story_->Par, props, section || props.DropCap || !markFormat.IsClear());
  WriteRunProps(node, markFormat);
  if (section) WriteSection(node, *section);
  for (const TField* field : std::exchange(story_->LateEnds, {})) WriteFieldEnd(*field, story_->Par);
}

void TWriter::WriteParagraph(TXML* parent, int index, bool beginsPage) {
  TStoryState& story = *story_;
  TPar& par = *doc_.Pars[index];
  par.Normalize();
  std::vector<TFormatRun> runs = SplitIntoRuns(par, 0, par.Length(), true);
  const TField* dropCap = par.GetDropCap();
  if (dropCap) PutEntriesBehindDropCap(runs, *dropCap);
  PutBookmarksBeforeNotes(runs);
  PutIndexBetweenBreaks(doc_, runs, story.IndexBegin);
  PutTableBehindTitle(par, runs, story.IndexBegin);
  PartBreakFromField(runs);
  PartPageBreaks(runs);
  // Looked for after the last rearrangement, because the loop compares positions with it to tell
  // what stands behind the mark.
  const auto markRun = std::ranges::find_if(runs, IsMark);
  const TFormatRun* mark = markRun != runs.end() ? &*markRun : nullptr;
  story.Base = styles_[static_cast<size_t>(std::clamp(par.Format[ppStyle], 0, doc_.Styles.Count() - 1))].Char;

  TParFormat format = GetParFormatForOthers(doc_, index);
  if (beginsPage) format.Set(ppPageBreakBefore, 1);
  TParProps props = OwnParProps(dropCap ? DropCapFrame(format, dropCap->DropCap) : format);
  if (dropCap) props.DropCap = &dropCap->DropCap;
  // A drop cap makes two paragraphs of one. The first holds the letter in its frame and goes
  // without the mark, or a section break would be written twice.
  BeginParagraph(parent, props, dropCap ? nullptr : mark);

  // Whether a field's end behind the mark can wait for the next paragraph. At the end of a cell it
  // can't, since what follows stands outside the cell.
  const bool hasNext = index < story.LastPar && !par.EndsWithMark(scCellEnd);
  for (auto run = runs.begin(); run != runs.end(); ++run) {
    const TField* field = run->Item.IsField() ? TField::FromHandle(run->Item.Value) : nullptr;
    if (run->Item.IsText() && story.Symbol) continue;
    if (run->Item.IsText()) {
      Run(run->Format);
      story.Text += run->Item.Text;
    } else if (!field) {
      if (!run->Item.IsField()) WriteSpecial(*run, index);
    } else if (run->Item.Kind == tkFieldBegin) {
      // Field characters take the look of the first thing from here on that isn't a field's begin
      // or end; failing that, the begin's own format serves.
      const auto first = std::find_if(run, runs.end(), [](const TFormatRun& next) { return !next.Item.IsField(); });
      WriteFieldBegin(*field, (first != runs.end() ? first : run)->Format, index);
    } else if (field == dropCap) {
      EndRun();
      TParFormat rest = par.Format;
      // The frame has the page break already; here it would send the rest of the text to another
      // page.
      rest.Set(ppPageBreakBefore, 0);
      rest.Set(ppFirstIndent, std::min(0, rest[ppFirstIndent]));  // it would part the letter from its word
      BeginParagraph(parent, OwnParProps(rest), mark);
    } else if (run > markRun && hasNext) {
      story.LateEnds.push_back(field);
    } else {
      WriteFieldEnd(*field, run > markRun ? parent : story.Par);
    }
  }
  while (index == story.LastPar && !story.OpenFields.empty()) WriteFieldEnd(*story.OpenFields.back(), story.Par);
  EndRun();
}

// --- Runs

TXML* TWriter::Run(const TCharFormat& format) {
  // Gives the open run if the format is the same, else closes it and opens another. Only the
  // format is compared, so ReferenceStyle may change only while no run is open.
  TStoryState& story = *story_;
  if (story.Run && format == story.Format) return story.Run;
  EndRun();
  story.Format = format;
  story.Run = story.Par->AddChild("w:r");
  TCharFormat base = story.Base;
  const TNoteKind* note = story.ReferenceStyle;
  if (note) OverrideCharProps(base, doc_.*note->Format);
  const auto style = charStyles_.find(format[cpCharStyle]);
  WriteRunProps(story.Run, Difference(format, base),
                note                         ? notes_[static_cast<size_t>(note - NoteKinds)].StyleId
                : style != charStyles_.end() ? style->second.Id
                                             : std::u16string());
  return story.Run;
}

// The letters of symbol fonts are pictures, which other programs know by their codes only.
void TWriter::WriteText() {
  const std::u16string text = std::exchange(story_->Text, {});
  const TRegFont& font = *FontManager->FontOf(story_->Format);
  const auto isPicture = [&](char16_t c) {
    return font.Symbol && ((c > u' ' && c <= 0xFF && c != 0xA0) || (c & 0xFF00) == SymbolPage);
  };
  for (auto at = text.begin(); at != text.end();) {
    // Each picture becomes an element by itself, while other characters go out together: "a b" in
    // a symbol font gives a symbol, a text of one space and another symbol.
    const auto end = isPicture(*at) ? at + 1 : std::find_if(at, text.end(), isPicture);
    if (isPicture(*at))
      AddSymbol(font, *at);
    else
      story_->Run->AddChild("w:t")->SetText(std::u16string(at, end));
    at = end;
  }
}

TXML* TWriter::AddSymbol(const TRegFont& font, int code) {
  TXML* node = story_->Run->AddChild("w:sym");
  node->AddAttrW("w:font", font.Name);
  char digits[16];
  // A code below 0x100 in a symbol font is moved to the symbol page: 0x61 keeps its low byte and
  // gets the page's high byte. Other codes go out as they are.
  std::snprintf(digits, sizeof(digits), "%04X",
                static_cast<unsigned>(font.Symbol && code < 0x100 ? code | SymbolPage : code));
  node->AddAttr("w:char", digits);
  return node;
}

void TWriter::EndRun() {
  WriteText();
  story_->Run = nullptr;
}

void TWriter::WriteSpecial(const TFormatRun& run, int par) {
  // Writes the waiting text first, or it would come to stand behind the element added next.
  const auto inRun = [&] {
    TXML* node = Run(run.Format);
    WriteText();
    return node;
  };
  switch (const char16_t code = run.Item.PlainText()) {
    case scNoBreakSpace:
      Run(run.Format);
      story_->Text += u'\u00A0';
      break;
    case scTab:
      // In a document with many notes, LibreOffice loses the first one of a header when it stands in a run with text.
      if (doc_.GetStory(par) == stHeadersFooters) EndRun();
      [[fallthrough]];
    case scNoBreakHyphen:
    case scOptionalHyphen:
      inRun()->AddChild(code == scTab ? "w:tab" : code == scNoBreakHyphen ? "w:noBreakHyphen" : "w:softHyphen");
      break;
    case scLineBreak:
    case scPageBreak:
    case scColumnBreak:
      inRun()->AddChild("w:br")->AddAttr("w:type", code == scPageBreak     ? "page"
                                                   : code == scColumnBreak ? "column"
                                                                           : "textWrapping");
      break;
    case scNoteMark:  // in the text the reference stands for it
      if (doc_.IsNotePar(par)) inRun()->AddChild(NoteKinds[doc_.GetStory(par) == stEndnotes].Mark);
      break;
    case scShape:
      if (TShape* shape = TShape::FromHandle(run.Item.Value)) WriteShape(inRun(), *shape);
      break;
    default:
      break;
  }
}

// --- Fields and notes

TXML* TWriter::WriteFieldChar(std::string_view type, TCharFormat format) {
  // The run is closed on both sides, so that each field character stands in one by itself. The
  // node is returned for further attributes and children.
  EndRun();
  format[cpFont] = Unset;  // that of symbols would garble the code
  TXML* run = Run(format);
  run->AddChild("w:fldChar")->AddAttr("w:fldCharType", type);
  EndRun();
  return run;
}

// Programs that need another code know nothing of Word 2013's namespace.
void TWriter::WriteFieldCode(const TField& field) {
  const std::u16string forOthers = IndexCodeForOthers(field);
  if (forOthers.empty()) {
    const std::u16string code = u" " + GetWrittenCode(doc_, field) + u" ";
    // A code may hold fields of its own, whose begin and end characters part its text into several
    // runs.
    for (const TCodePart& part : PartFieldCode(code)) {
      if (part.Kind == TCodePart::Text)
        Run(story_->Format)->AddChild("w:instrText")->SetText(std::u16string(part.Code));
      else
        WriteFieldChar(part.Kind == TCodePart::FieldBegin ? "begin" : "end", story_->Format);
    }
    return;
  }
  const auto add = [](TXML* parent, const std::u16string& code) {
    parent->AddChild("w:instrText")->SetText(u" " + code + u" ");
  };
  TXML* run = Run(story_->Format);
  TXML* alternatives = run->AddChild("mc:AlternateContent");
  TXML* choice = alternatives->AddChild("mc:Choice");
  choice->AddAttr("Requires", "w15");
  add(choice, field.Code);
  add(alternatives->AddChild("mc:Fallback"), forOthers);
}

// first: the format of the first character inside.
void TWriter::WriteFieldBegin(const TField& field, const TCharFormat& first, int par) {
  TStoryState& story = *story_;
  // Were the run left open, text behind a bookmark could join it and come to stand in front of the
  // bookmark's start.
  EndRun();
  // Kinds that return instead of breaking are not entered in OpenFields, and WriteFieldEnd then
  // writes no end for them.
  switch (field.Kind) {
    case fkField: {
      if (field.IsField(ftSymbol)) return WriteSymbol(field, first);
      TXML* begin = WriteFieldChar("begin", first)->FindChild("w:fldChar");
      if (IsLockedForOthers(doc_, field) || NamesLostStyle(doc_, field)) begin->AddAttr("w:fldLock", "true");
      // Else LibreOffice gives what follows the field the look of what stands in front of it.
      if (field.GetTypeName() == "FORMTEXT") begin->AddChild("w:ffData")->AddChild("w:textInput");
      WriteFieldCode(field);
      if (!field.IsField(ftXE)) WriteFieldChar("separate", first);
      EndRun();
      break;
    }
    case fkBookmark: {
      if (field.Flags & ffHidden) return;
      TXML* start = story.Par->AddChild("w:bookmarkStart");
      start->AddAttrInt("w:id", field.OwnerSlot);
      start->AddAttrW("w:name", field.Code);
      break;
    }
    case fkNoteRef:
      WriteNote(field, first);
      break;
    case fkNoteMark:
      story.ReferenceStyle = &NoteKinds[doc_.GetStory(par) == stEndnotes];
      break;
    case fkShapeAnchor:
      if (field.Shape) WriteShape(Run(first), *field.Shape);
      return EndRun();
    default:
      return;
  }
  story.OpenFields.push_back(&field);
}

// parent: where the end of a bookmark goes, the paragraph or what holds it.
void TWriter::WriteFieldEnd(const TField& field, TXML* parent) {
  // Comes before the check below, since WriteSymbol doesn't enter its field among the open ones.
  if (story_->Symbol == &field) story_->Symbol = nullptr;
  // Not open means that no begin was written, or that the end has been written already.
  if (std::erase(story_->OpenFields, &field) == 0) return;
  EndRun();
  if (field.Kind == fkField) {  // in the format of the result, which some programs take from here
    Run(story_->Format)->AddChild("w:fldChar")->AddAttr("w:fldCharType", "end");
    EndRun();
  }
  if (field.Kind == fkBookmark) parent->AddChild("w:bookmarkEnd")->AddAttrInt("w:id", field.OwnerSlot);
  if (field.IsNotePart()) story_->ReferenceStyle = nullptr;
}

// Other programs would show a field's result beside the symbol that they make of its code.
void TWriter::WriteSymbol(const TField& field, const TCharFormat& format) {
  const TSymbolField symbol = ParseSymbolField(field.Code);
  const TRegFont* font = symbol.Font.empty() ? FontManager->FontOf(format) : FontManager->GetRegFont(symbol.Font, 1);
  Run(format);
  AddOwnItem(AddSymbol(*font, symbol.Code), "vlt:field", WideToUtf8(field.Code));
  EndRun();
  // Until the field's end clears this, WriteParagraph skips the text of the result.
  story_->Symbol = &field;
}

void TWriter::WriteNote(const TField& reference, const TCharFormat& format) {
  const TField* body = reference.Related;
  if (!body) return;
  const TNoteKind& kind = NoteKinds[body->Endnote];
  TOutputPart& part = NotesPart(body->Endnote);
  // Footnotes and endnotes count apart, so the first of either kind gets 2.
  const int id = notes_[body->Endnote].NextId++;
  TXML* note = part.Tree->AddChild(kind.Note);
  note->AddAttrInt("w:id", id);
  WriteFieldStory(part, note, *body);

  // Set only after the body, which has a state of its own. It holds for the runs of the reference
  // until WriteFieldEnd clears it.
  story_->ReferenceStyle = &kind;
  TXML* node = Run(format)->AddChild(kind.Reference);
  // A mark that isn't numbered automatically is text in the runs that follow, and the attribute
  // keeps readers from adding a number.
  if (!(reference.Flags & ffAutoNumber)) node->AddAttrInt("w:customMarkFollows", 1);
  node->AddAttrInt("w:id", id);
}

}  // namespace docx
