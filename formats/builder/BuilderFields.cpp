// Fields with their codes and results, and bookmarks.
#include <algorithm>

#include "document/layout/FieldResults.h"
#include "document/model/FieldCodes.h"
#include "document/model/FieldTypes.h"
#include "document/model/StateFlags.h"
#include "formats/builder/EquationText.h"
#include "formats/builder/LoadBuilder.h"
#include "foundation/managers/Fonts.h"
#include "foundation/text/Encoding.h"
#include "foundation/text/Tables.h"
#include "foundation/text/Text.h"

namespace {

bool IsAsciiLetter(char16_t c) { return (c >= 'A' && c <= 'Z') || (c >= 'a' && c <= 'z'); }

// Puts the English words in place of those that translated programs write behind the switches.
void TranslateSwitches(std::u16string& code) {
  bool quoted = false;
  // Starts at the first blank, so the keyword stays as it is, and a code without a blank isn't
  // changed. Text in quotes is passed over.
  for (size_t i = code.find(u' '); i < code.size(); i++) {
    if (code[i] == u'"') quoted = !quoted;
    if (quoted || !(IsAsciiLetter(code[i]) || code[i] >= 0x80)) continue;
    size_t end = i;
    while (end < code.size() && (IsAsciiLetter(code[end]) || code[end] >= 0x80)) end++;
    if (const auto english = EnglishFormatWord(std::u16string_view(code).substr(i, end - i)); !english.empty()) {
      code.replace(i, end - i, Utf8ToWide(english));
      // Goes on behind the English word, so that it isn't looked up again. Its size is in bytes,
      // which fits the wide text only while these words are plain ASCII.
      end = i + english.size();
    }
    i = end - 1;
  }
}

bool HoldsTag(const TPar& par, int kind, const TField& field) {
  return std::any_of(par.Content.begin(), par.Content.end(),
                     [&](const TContentItem& item) { return item.IsTag(kind) && item.Value == field.Handle(); });
}

// Other programs read only decimal codes of symbols from some formats.
void MakeSymbolDecimal(std::u16string& code) {
  // A search that fails gives the largest value, so the smaller result is the one that was found.
  // "SYMBOL 0xF0B7 \f Symbol" becomes "SYMBOL 61623 \f Symbol": only the number is replaced.
  const size_t at = std::min(code.find(u" 0x"), code.find(u" 0X"));
  if (at == code.npos) return;
  const size_t end = std::min(code.find(u' ', at + 1), code.size());
  code.replace(at + 1, end - at - 1, Utf8ToWide(std::to_string(ParseSymbolField(code).Code)));
}

// Writes the code as all others do, and answers its type; -1 for an unknown one.
int NormalizeCode(std::u16string& code) {
  // Cleaning and trimming come before the lookup, so they hold for unknown codes too.
  // EndInstruction relies on that when it takes such a code for the name of a bookmark.
  std::erase_if(code, [](char16_t c) { return c < 32 && c != u'\t'; });
  TrimSpacesW(code);
  const size_t blank = code.starts_with(u'=') ? 1 : std::min(code.find(u' '), code.size());  // a formula needs none
  const int type = FieldNumber(WideToUtf8(std::u16string_view(code).substr(0, blank)));
  if (type < 0) return type;
  const std::string_view keyword = FieldKeyword(type);
  // Whatever spelling the lookup accepted gives way to the usual keyword. The formula's "=" is no
  // letter and stays.
  if (IsAsciiLetter(static_cast<char16_t>(keyword[0]))) {
    const auto letters = std::find_if_not(code.begin(), code.end(), IsAsciiLetter);
    code.replace(code.begin(), letters, Utf8ToWide(keyword));
  }
  TranslateSwitches(code);
  if (type == ftSymbol) MakeSymbolDecimal(code);
  return type;
}

// These only store their result, for fields elsewhere.
bool ShowsNothing(const TField& field) { return field.GetTypeName() == "SET" || field.GetTypeName() == "ASK"; }

// Takes the text out of a field that is still open at the end of the content. Bookmarks in it stay.
std::u16string TakeOutText(TContent& content, const TField& field) {
  // Walks back from the end to the field's begin tag, so the characters are gathered in reverse
  // and turned round at the end. Special characters other than the no-break space become blanks.
  std::u16string text;
  for (int32_t unit = content.UnitCount(); unit > 0;) {
    const TContentItem item = content.ItemBefore(unit);
    unit = item.Unit;
    if (item.IsTag(tkFieldBegin) && item.Value == field.Handle()) break;
    if (!item.IsText() && !item.IsTag(tkChar)) continue;
    const bool isNoBreakSpace = item.IsTag(tkChar) && item.Value == scNoBreakSpace;
    text += item.IsText() ? item.Text[0] : isNoBreakSpace ? u'\u00A0' : u' ';
    // The deleted units lie behind those still to be read, so the position stays valid.
    content.Delete(unit, item.EndUnit() - unit);
  }
  std::ranges::reverse(text);
  return text;
}

// Those that are anchored in a field that is still open at the end of the content. False when there are none.
bool LinkFloatingShapes(const TContent& content, const TField& link) {
  bool any = false;
  for (int32_t unit = content.UnitCount(); unit > 0;) {
    const TContentItem item = content.ItemBefore(unit);
    unit = item.Unit;
    if (!item.IsTag(tkFieldBegin)) continue;
    if (item.Value == link.Handle()) break;
    TField* anchor = TField::FromHandle(item.Value);
    if (anchor->Kind != fkShapeAnchor) continue;
    // An anchor with a code of its own keeps it but still counts as found, so the caller drops the
    // empty link in that case too.
    if (anchor->Code.empty()) anchor->Code = link.Code;
    any = true;
  }
  return any;
}

bool IsTable(int type) { return type == ftToc || type == ftIndex; }

// Moves the end tag of a table of contents or index from in front of the paragraph mark to behind
// it. On the way back it steps over the mark, formatting and the ends of other fields; anything
// else, such as text, means that no table ends here. Only the last such tag is moved.
void EndTableBehindMark(TPar& par) {
  int32_t unit = par.Content.UnitCount();
  if (unit == 0 || !par.EndsWithMark(scParEnd)) return;
  while (unit > 0) {
    const TContentItem item = par.Content.ItemBefore(unit);
    unit = item.Unit;
    if (item.IsProp() || (item.IsTag(tkChar) && item.Value == scParEnd)) continue;
    const TField* field = item.IsTag(tkFieldEnd) ? TField::FromHandle(item.Value) : nullptr;
    if (!field) return;
    if (field->Kind != fkField || !IsTable(field->Type)) continue;
    par.Content.Delete(unit, TContent::TagUnits);
    par.Content.AddTag(tkFieldEnd, field->Handle());
    return;
  }
}

// Stands for a linked picture until that is fetched.
std::unique_ptr<TShape> BlankPicture(TDocModel& doc, int32_t width = 0, int32_t height = 0) {
  auto shape = std::make_unique<TShape>(doc);
  shape->Props.NaturalWidth = shape->Props.NaturalHeight = UsualBlankSize;
  shape->Props.SetProp(spFillColor, 0xFFFFFF);
  shape->MakeFillPicture();
  SetStatedSize(*shape, width, height);
  return shape;
}

}  // namespace

// No value means that the code is no button; an empty text means a button that shows nothing.
// BeginInstruction needs that difference. In "MACROBUTTON Run Click here" the target is "Run" and
// the answer is "Click here".
std::optional<std::u16string> ButtonText(std::u16string_view code) {
  code.remove_prefix(std::min(code.find_first_not_of(u' '), code.size()));
  if (!code.starts_with(u"GOTOBUTTON ") && !code.starts_with(u"MACROBUTTON ")) return std::nullopt;
  const size_t target = code.find_first_not_of(u' ', code.find(u' '));
  const size_t text = code.find(u' ', std::min(target, code.size()));
  return std::u16string(text >= code.size() ? std::u16string_view() : code.substr(text + 1));
}

// The answer is also empty when the code holds no words, so a caller can't tell that from a field
// of another type.
std::u16string ShownVariable(const TField& field) {
  if (field.Kind != fkField || field.GetTypeName() != "DOCVARIABLE") return {};
  const std::vector<std::u16string> words = SplitFieldCode(field.Code);
  return words.empty() ? u"" : words[0];
}

// The frame is pushed even if SetCode then makes no field, so each call needs its EndField. Text
// written in between then stays as plain text.
void TLoadBuilder::BeginField(std::u16string_view code) {
  fields_.emplace_back();
  SetCode(std::u16string(code));
}

void TLoadBuilder::EndTableBefore() {
  // Index of the last finished paragraph: with three in the story and the last one still open, 3 -
  // 1 - 1 = 1. It is negative when there is none.
  const int before = Filler.Story().Count() - 1 - Filler.IsOpen();
  if (before >= 0) EndTableBehindMark(*Filler.Story()[before]);
}

void TLoadBuilder::SetCode(std::u16string code) {
  // A frame gets one field at most; a further code for it is ignored.
  if (!HasOpenField() || fields_.back().Plain || fields_.back().Field) return;
  // Tested before NormalizeCode, which may rewrite the code. It matters only when the type turns
  // out to be unknown.
  const bool isCitation = code.find(u"CITATION ") != code.npos || code.find(u"BIBLIOGRAPHY") != code.npos;
  const int type = NormalizeCode(code);
  if (code.empty()) return;
  if (type < 0) return Lose(isCitation ? lkCitations : lkOther);  // its result stays, as text
  // Some programs keep their data beside the field's code.
  if (code.find(u"EN.CITE") != code.npos && code.find(u'<') == code.npos) Lose(lkCitations);
  if ((type == ftXE || type == ftToc) && (InHeader() || doc_.StateFlags[sfPasteIntoHeaderFooter])) return;
  if (IsTable(type) && Filler.IsEmpty()) EndTableBefore();
  // Dashes are added only where the code states no number format of its own.
  if (type == ftPage && InHeader() && DashesPages && GetFieldNumberFormat(code, -1) < 0) code += u" \\* ArabicDash";

  TField* field = doc_.NewField(fkField, static_cast<uint8_t>(type), code);
  if (fields_.back().Locked) field->Flags = ffLocked;
  // Bookmarks stand in this list too. CloseMarks ends whatever is still in it when the story is
  // over.
  openMarks_.push_back(field);
  if (type == ftShape) context_.FieldsToDelete.push_back(field);
  DropHyphenBehindBreak();
  Filler.Begin(*field);
  TOpenField& frame = fields_.back();
  frame.Field = field;
  // Noted after the begin tag is written: EndField compares paragraph, count and length with these
  // to see whether a result came.
  frame.Par = &Filler.Par();
  frame.ParCount = Filler.Story().Count();
  frame.Length = Filler.Par().Length();
}

// A field inside another's instruction gets a depth above 0 and ends up as text in that
// instruction. Inside the instruction of an outermost button it keeps depth 0 and becomes a field
// of its own.
void TLoadBuilder::BeginInstruction() {
  TOpenField field;
  field.InInstruction = true;
  if (InInstruction()) {
    TOpenField& outer = fields_.back();
    if (outer.Depth > 0 || !ButtonText(outer.Instruction))
      field.Depth = outer.Depth + 1;
    else
      KeepOnlyResult();
  }
  // This may move the frames in memory, so the reference to the outer one must not be used from
  // here on.
  fields_.push_back(std::move(field));
}

void TLoadBuilder::EndInstruction() {
  // The flag is cleared at the first call, so EndField can call this again without harm when the
  // instruction has already ended.
  if (!HasOpenField() || !std::exchange(fields_.back().InInstruction, false)) return;
  std::u16string code = std::exchange(fields_.back().Instruction, {});
  const int depth = fields_.back().Depth;
  if (depth == 0) return SetCode(std::move(code));
  constexpr int deepest = 20;
  if (fields_.back().Plain || depth > deepest) return Lose();
  // What is no keyword is the name of a bookmark.
  const bool isReference = NormalizeCode(code) < 0;
  // A depth above 0 means that the enclosing frame lies right below this one. With "Total" as the
  // name of a bookmark, it receives "{ REF Total }", while a known code goes in as "{ PAGE }".
  // Deeper levels are thus folded into one text, step by step, from the inside out.
  if (!code.empty()) fields_.end()[-2].Instruction += (isReference ? u"{ REF " : u"{ ") + code + u" }";
}

void TLoadBuilder::LockField() {
  if (!HasOpenField()) return;
  // The lock may come before the code: SetCode then reads this when it makes the field. A field
  // that exists already gets its flag below.
  fields_.back().Locked = true;
  if (TField* field = fields_.back().Field) field->Flags = ffLocked;
}

void TLoadBuilder::EndField() {
  if (!HasOpenField()) return;
  // A field without a result part is still in its instruction here, and only this call makes the
  // field.
  EndInstruction();
  const TOpenField frame = std::move(fields_.back());
  fields_.pop_back();
  if (!frame.Field) return;
  // Otherwise CloseMarks would write a second end tag for it.
  std::erase(openMarks_, frame.Field);
  // Both tests are needed for the length to mean anything: it can be compared only within the
  // paragraph where the field began.
  const bool inOnePar = Filler.IsOpen() && &Filler.Par() == frame.Par && Filler.Story().Count() == frame.ParCount;
  if (inOnePar && ShowsNothing(*frame.Field)) frame.Field->MarkText = TakeOutText(Filler.Par().Content, *frame.Field);
  // Measured after the text was taken out, so a SET or ASK that held nothing but text counts as
  // empty here.
  if (inOnePar && Filler.Par().Length() == frame.Length)
    FillEmptyField(*frame.Field);
  else
    WriteEnd(*frame.Field);
}

void TLoadBuilder::AddField(std::u16string_view code, std::u16string_view result) {
  BeginField(code);
  Filler.Text(result);
  EndField();
}

void TLoadBuilder::AddLinkedPicture(std::u16string_view place, int32_t width, int32_t height) {
  // The place stands between quotes in the code, so it is escaped to remain a single argument.
  BeginField(u"INCLUDEPICTURE \"" + EscapeFieldArg(place) + u"\"");
  AddBlankPicture({width, height});
  EndField();
}

void TLoadBuilder::AddBlankPicture(SIZE size) {
  std::unique_ptr<TShape> blank = BlankPicture(doc_, size.cx, size.cy);
  // The key is the shape's address, which has to be taken before the pointer is moved away in the
  // next line.
  context_.LinkedPictureSizes[blank.get()] = size;
  AddShape(std::move(blank));
}

bool TLoadBuilder::InField(int type) const {
  // Looks through all open fields, not just the innermost. Frames whose code gave no field don't
  // count.
  return std::ranges::any_of(fields_, [&](const TOpenField& open) { return open.Field && open.Field->Type == type; });
}

// Most fields without a result show nothing: a blank would stand in the middle of a sentence.
void TLoadBuilder::FillEmptyField(TField& field) {
  TContent& content = Filler.Par().Content;
  // Removes the begin tag and releases the field. Those who call it return without Filler.End, as
  // an end tag would have no beginning, and don't touch the field again.
  const auto drop = [&] {
    for (int32_t unit = content.UnitCount(); unit > 0;) {
      const TContentItem item = content.ItemBefore(unit);
      unit = item.Unit;
      if (!item.IsTag(tkFieldBegin) || item.Value != field.Handle()) continue;
      content.Delete(unit, TContent::TagUnits);
      doc_.FieldObjects.Release(&field);
      return;
    }
  };
  switch (field.Type) {
    case ftXE:
    case ftShape:  // its shape floats, or was left out
      break;
    case ftPrivate:
      return drop();
    case ftSymbol: {
      const TSymbolField symbol = ParseSymbolField(field.Code);
      // Keeps control characters out of the text and the code within one UTF-16 unit: 10 becomes
      // 32, a blank.
      const char16_t code = static_cast<char16_t>(std::clamp(symbol.Code, 32, 0xFFFF));
      const int32_t font = Filler.Format[cpFont];
      if (!symbol.Font.empty())
        Filler.Format[cpFont] = static_cast<int32_t>(FontManager->GetRegFont(symbol.Font)->Handle());
      Filler.Text({&code, 1});
      // The font was changed for the symbol alone; the text that follows goes on in the former
      // one.
      Filler.Format[cpFont] = font;
      break;
    }
    case ftIncludePicture:
      AddShape(BlankPicture(doc_));
      break;
    case ftHyperlink: {
      // The floating shapes now carry the link's code, so the field itself isn't needed any more.
      if (LinkFloatingShapes(content, field)) return drop();
      // A picture in front of an empty link is what the link is on.
      int32_t begin = content.UnitCount();
      while (begin > 0 && !content.ItemBefore(begin).IsTag(tkFieldBegin)) begin = content.ItemBefore(begin).Unit;
      // The loop stopped behind the begin tag; this is the place in front of it, where the picture
      // would end.
      begin -= TContent::TagUnits;
      const TContentItem before = begin > 0 ? content.ItemBefore(begin) : TContentItem();
      if (begin <= 0 || !before.IsTag(tkShape)) return drop();
      const uint32_t shape = before.Value;
      content.Delete(before.Unit, TContent::TagUnits);
      // Deleting the picture moved the begin tag forward by the length of one tag. The old
      // position in front of that tag is therefore now right behind it, and the picture lands
      // inside the link.
      content.InsertTag(begin, tkShape, shape);
      break;
    }
    default: {
      const bool counted = field.GetTypeName().starts_with("AUTONUM");
      // Noted by handle, as the number isn't known yet; the field gets a blank below until then.
      if (counted) context_.UncountedFields.insert(field.Handle());
      if (field.GetTypeName() == "FORMTEXT") {  // a form: there must be room to click into
        Filler.Text(u"\u2002\u2002\u2002\u2002\u2002");
        break;
      }
      if (field.GetTypeName() == "FORMCHECKBOX") {  // a file that doesn't say whether it is ticked
        // The field goes and a plain character takes its place, so this is reported as a loss.
        Lose(lkForms);
        drop();
        return Filler.Text(u"☐");
      }
      if (field.Code.starts_with(u"EQ ")) {
        Formula(EquationOf(field.Code));
        break;
      }
      const std::u16string drawn = ButtonText(field.Code).value_or(u"");
      // What will show something in its line has a blank till then, which keeps the format for it.
      const bool waits = counted || CanUpdateField(field) || field.GetTypeName() == "FORMDROPDOWN";
      // A button shows its text. Without one, fields that will be filled later get the blank and
      // others stay empty.
      Filler.Text(drawn.empty() && waits ? u" " : drawn);
    }
  }
  Filler.End(field);
}

// Marks that end at the start of a paragraph end behind the one before, where they didn't begin here.
void TLoadBuilder::WriteEnd(const TField& field) {
  TParList& story = Filler.Story();
  const int before = story.Count() - 1 - Filler.IsOpen();
  // A field that began in this still empty paragraph must end here too, or its end would stand in
  // front of its beginning.
  const auto beganHere = [&] { return Filler.IsOpen() && HoldsTag(Filler.Par(), tkFieldBegin, field); };
  if (Filler.IsEmpty() && before >= 0 && !beganHere() && !story[before]->EndsWithMark(scRowEnd)) {
    story[before]->Content.AddTag(tkFieldEnd, field.Handle());
  } else {
    Filler.End(field);
  }
}

void TLoadBuilder::CloseMarks() {
  // Only what this story opened is dropped; the frames and marks below its first ones belong to
  // the story around it.
  fields_.resize(story_.FirstField);
  if (openMarks_.size() <= story_.FirstMark) return;
  const TParList& story = Filler.Story();
  const bool behindLast = !Filler.IsOpen() && story.Count() > 0 && !story.Last()->EndsWithMark(scRowEnd);
  TPar& par = behindLast ? *story.Last() : Filler.Par();
  // The last one opened is closed first, so the marks end nested in each other.
  for (; openMarks_.size() > story_.FirstMark; openMarks_.pop_back()) {
    par.Content.AddTag(tkFieldEnd, openMarks_.back()->Handle());
  }
}

// --- Bookmarks

void TLoadBuilder::BeginBookmark(const std::u16string& name) {
  if (name.empty() || doc_.StateFlags[sfPasteIntoHeaderFooter]) return;
  // Refused before the name is entered below, so a bookmark of that name in the main text can
  // still be made.
  if (InHeader()) return Lose();
  // Names differing only in case are the same: after "Total", a "TOTAL" is ignored and the first
  // one stands.
  const auto [place, fresh] = bookmarks_.try_emplace(LowerCaseW(name));
  if (!fresh) return;
  place->second = doc_.NewField(fkBookmark, 0, name);
  openMarks_.push_back(place->second);
  Filler.Begin(*place->second);
}

void TLoadBuilder::EndBookmark(const std::u16string& name) {
  const auto place = bookmarks_.find(LowerCaseW(name));
  if (place == bookmarks_.end()) return;
  // One that began outside of a note doesn't end in it.
  const auto open =
      std::find(openMarks_.begin() + static_cast<ptrdiff_t>(story_.FirstMark), openMarks_.end(), place->second);
  // The name stays in the map after its bookmark has ended, so a second end for it gets this far
  // and is ignored.
  if (open == openMarks_.end()) return;
  // Bookmarks may overlap and end in any order, so this one is taken from wherever it stands in
  // the list.
  openMarks_.erase(open);
  WriteEnd(*place->second);
}
