// Fields with their instructions and results, bookmarks, and entries of the index.
#include <algorithm>

#include "document/model/FieldCodes.h"
#include "document/model/Pictures.h"
#include "formats/native/RtfReader.h"
#include "foundation/managers/Fonts.h"
#include "foundation/text/Encoding.h"
#include "foundation/text/Tables.h"
#include "foundation/text/Text.h"

namespace {

constexpr int ftPrivate = 77, ftIncludePicture = 67, ftShape = 95;

bool IsAsciiLetter(char16_t c) { return (c >= 'A' && c <= 'Z') || (c >= 'a' && c <= 'z'); }

// Puts the English words in place of those that translated programs write behind the switches.
void TranslateSwitches(std::u16string& code) {
  // Begins at the first blank, so the keyword stays as it is, and so does all that stands in
  // quotes.
  bool quoted = false;
  for (size_t i = code.find(u' '); i < code.size(); i++) {
    if (code[i] == u'"') quoted = !quoted;
    if (quoted || !(IsAsciiLetter(code[i]) || code[i] >= 0x80)) continue;
    size_t end = i;
    while (end < code.size() && (IsAsciiLetter(code[end]) || code[end] >= 0x80)) end++;
    if (const auto english = EnglishFormatWord(std::u16string_view(code).substr(i, end - i)); !english.empty()) {
      code.replace(i, end - i, Utf8ToWide(english));
      end = i + english.size();
    }
    // The English word may be shorter or longer than the one it replaces; end was moved with it,
    // so the loop goes on right behind the word.
    i = end - 1;
  }
}

bool HoldsTag(const TPar& par, int kind, const TField& field) {
  return std::any_of(par.Content.begin(), par.Content.end(),
                     [&](const TContentItem& item) { return item.IsTag(kind) && item.Value == field.Handle(); });
}

}  // namespace

void TRtfReader::BeginField() {
  TFieldFrame frame;
  // Fields nest, and EndField puts this value back. The frame is pushed before the instruction is
  // known; its Field stays null when none is made of it.
  frame.OuterToc = inToc_;
  fields_.push_back(frame);
  Push(rw_field, tmBody, true);
}

std::optional<std::u16string> TRtfReader::ButtonText(std::u16string_view code) {
  code.remove_prefix(std::min(code.find_first_not_of(u' '), code.size()));
  if (!code.starts_with(u"GOTOBUTTON ") && !code.starts_with(u"MACROBUTTON ")) return std::nullopt;
  // "MACROBUTTON Name Click here" gives "Click here": the second word is the target and is
  // skipped. Without a third word the text is empty, which still differs from nullopt, the answer
  // for other fields.
  const size_t target = code.find_first_not_of(u' ', code.find(u' '));
  const size_t text = code.find(u' ', std::min(target, code.size()));
  return std::u16string(text >= code.size() ? std::u16string_view() : code.substr(text + 1));
}

void TRtfReader::EndInstruction(std::u16string code) {
  if (fields_.back().Plain) return;
  std::erase_if(code, [](char16_t c) { return c < 32 && c != u'\t'; });
  TrimSpacesW(code);
  if (code.empty()) return;
  const size_t blank = std::min(code.find(u' '), code.size());
  const int type = FieldNumber(WideToUtf8(std::u16string_view(code).substr(0, blank)));
  if (type < 0) return Lose();  // its result stays, as text
  // A note is a substory too, but may hold index entries and tables of contents. In a header or
  // footer they make no field, and their result stays as plain text.
  const bool inHeader = InSubStory() && !InNote();
  if ((type == ftXE || type == ftToc) && (inHeader || doc_.StateFlags[sfPasteIntoHeaderFooter])) return;
  const std::string_view keyword = FieldKeyword(type);
  if (keyword != "?") {
    // The keyword takes the spelling that FieldKeyword has for the type. Only the ASCII letters at
    // the start are replaced; what follows them is kept.
    const auto letters = std::find_if_not(code.begin(), code.end(), IsAsciiLetter);
    code.replace(code.begin(), letters, Utf8ToWide(keyword));
  }
  TranslateSwitches(code);

  TField* field = doc_.NewField(fkField, static_cast<uint8_t>(type), code);
  // From here on CloseMarks ends the field if its story is over before EndField comes.
  openMarks_.push_back(field);
  if (type == ftShape) context_.FieldsToDelete.push_back(field);
  if (type == ftToc) inToc_ = true;
  filler_.Begin(*field);
  // The place is noted behind the begin tag. EndField compares it with where the text stands then;
  // taken before Begin, the tag itself would pass for a result.
  TFieldFrame& frame = fields_.back();
  frame.Field = field;
  frame.Par = &filler_.Par();
  frame.ParCount = filler_.Story().Count();
  frame.Length = filler_.Par().Length();
}

void TRtfReader::EndField() {
  // A copy, as the frame is gone after pop_back.
  const TFieldFrame frame = fields_.back();
  fields_.pop_back();
  inToc_ = frame.OuterToc;
  if (!frame.Field) return;
  // Or CloseMarks would write a second end for it.
  std::erase(openMarks_, frame.Field);
  // The paragraph and its length alone wouldn't do: the paragraphs of a text box are put in front
  // of the open one and change only the count.
  const bool empty = filler_.IsOpen() && &filler_.Par() == frame.Par && filler_.Par().Length() == frame.Length &&
                     filler_.Story().Count() == frame.ParCount;
  if (empty) {
    FillEmptyField(*frame.Field);
  } else {
    WriteEnd(*frame.Field);
  }
}

// A field shows something, or it can't be seen and changed.
void TRtfReader::FillEmptyField(TField& field) {
  TContent& content = filler_.Par().Content;
  // Takes the begin tag out again and releases the field. The cases that drop return at once,
  // since the End below would leave an end tag without its beginning.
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
      // The clamp keeps control characters out of the text: a code of 7 becomes 32, a blank.
      const char16_t code = static_cast<char16_t>(std::clamp(symbol.Code, 32, 0xFFFF));
      const int32_t font = state_.Char[cpFont];
      Touch();
      if (!symbol.Font.empty())
        state_.Char[cpFont] = static_cast<int32_t>(FontManager->GetRegFont(symbol.Font)->Handle());
      Fill().Text({&code, 1});
      // The symbol's font holds for this one character. The old one is put back, and charStale_
      // tells that the format has changed once more.
      state_.Char[cpFont] = font;
      charStale_ = true;
      break;
    }
    case ftIncludePicture: {
      auto shape = std::make_unique<TShape>(doc_);
      // A white square of 1440 twips, an inch, stands in for the picture that has no result.
      shape->Props.NaturalWidth = shape->Props.NaturalHeight = 1440;
      shape->Props.SetProp(spFillColor, 0xFFFFFF);
      shape->MakeFillPicture();
      Fill().Tag(tkShape, doc_.Shapes.Add(std::move(shape))->Handle());
      break;
    }
    case ftHyperlink: {
      // A picture in front of an empty link is what the link is on.
      int32_t begin = content.UnitCount();
      while (begin > 0 && !content.ItemBefore(begin).IsTag(tkFieldBegin)) begin = content.ItemBefore(begin).Unit;
      // The loop stops behind the begin tag, and this steps in front of it. If no tag was found,
      // begin falls below 0 and the field is dropped.
      begin -= TContent::TagUnits;
      const TContentItem before = begin > 0 ? content.ItemBefore(begin) : TContentItem();
      if (begin <= 0 || !before.IsTag(tkShape)) return drop();
      const uint32_t shape = before.Value;
      content.Delete(before.Unit, TContent::TagUnits);
      // Deleting the shape's tag moved the begin tag forward by the length of one tag, so the old
      // begin now lies just behind it, inside the link.
      content.InsertTag(begin, tkShape, shape);
      break;
    }
    default: {
      // A button shows its own text; any other field without a result shows a question mark, so
      // that there is something to click on.
      const std::u16string button = ButtonText(field.Code).value_or(u"");
      Fill().Text(button.empty() ? std::u16string(u"?") : button);
    }
  }
  filler_.End(field);
}

// Marks that end at the start of a paragraph end behind the one before, where they didn't begin here.
void TRtfReader::WriteEnd(const TField& field) {
  TParList& story = filler_.Story();
  // The last finished paragraph: with 5 in the story and the last one open, 5 - 1 - 1 = 3. It is
  // below 0 when there is none.
  const int before = story.Count() - 1 - filler_.IsOpen();
  const auto beganHere = [&] { return filler_.IsOpen() && HoldsTag(filler_.Par(), tkFieldBegin, field); };
  // A field that began in this paragraph must end here too, or its end would stand before its
  // beginning. The mark at the end of a table row takes no tag behind it.
  if (filler_.IsEmpty() && before >= 0 && !beganHere() && !story[before]->EndsWithMark(scRowEnd)) {
    story[before]->Content.AddTag(tkFieldEnd, field.Handle());
  } else {
    filler_.End(field);
  }
}

void TRtfReader::InsertField(int type, std::u16string_view code, std::u16string_view result) {
  // The field begins and ends within this call, so it needs neither a frame nor a place among the
  // open marks.
  if (Top().Mode != tmBody || state_.Deleted) return;
  const TField* field = doc_.NewField(fkField, static_cast<uint8_t>(type), code);
  filler_.Begin(*field);
  AddText(result);
  filler_.End(*field);
}

// Ends the marks opened since there were `first` of them, the latest one first, so that they stay
// nested. EndStory passes the count from when its story began, which leaves the marks of the outer
// text open.
void TRtfReader::CloseMarks(size_t first) {
  if (openMarks_.size() <= first) return;
  const TParList& story = filler_.Story();
  // Without an open paragraph the ends go to the last one; asking the filler for its paragraph
  // would begin another just for them.
  const bool behindLast = !filler_.IsOpen() && story.Count() > 0 && !story.Last()->EndsWithMark(scRowEnd);
  TPar& par = behindLast ? *story.Last() : filler_.Par();
  for (; openMarks_.size() > first; openMarks_.pop_back()) {
    par.Content.AddTag(tkFieldEnd, openMarks_.back()->Handle());
  }
}

// --- Bookmarks

void TRtfReader::BeginBookmark(const std::u16string& name) {
  const bool inHeader = InSubStory() && !InNote();
  if (name.empty() || inHeader || doc_.StateFlags[sfPasteIntoHeaderFooter]) return;
  // Names are compared without regard to case, and the first bookmark of a name wins; later ones
  // are ignored.
  const auto [place, fresh] = bookmarks_.try_emplace(LowerCaseW(name));
  if (!fresh) return;
  place->second = doc_.NewField(fkBookmark, 0, name);
  openMarks_.push_back(place->second);
  filler_.Begin(*place->second);
}

void TRtfReader::EndBookmark(const std::u16string& name) {
  const auto place = bookmarks_.find(LowerCaseW(name));
  if (place == bookmarks_.end()) return;
  // One that began outside of a note doesn't end in it.
  const size_t first = stories_.empty() ? 0 : stories_.back()->FirstMark;
  const auto open = std::find(openMarks_.begin() + static_cast<ptrdiff_t>(first), openMarks_.end(), place->second);
  // Also the way out for a second end of the same name, as the first one took the mark off the
  // list.
  if (open == openMarks_.end()) return;
  openMarks_.erase(open);
  WriteEnd(*place->second);
}

// --- Index entries

void TRtfReader::EndIndexEntry(const std::u16string& text) {
  // With indexOther_ set, the text that just ended is the value for \y, and the entry itself was
  // kept in indexText_ before.
  std::u16string entry = indexOther_ ? indexText_ : text, other = indexOther_ ? text : std::u16string();
  for (std::u16string* part : {&entry, &other, &indexRange_, &indexSee_}) TrimSpacesW(*part);
  if (entry.empty()) return;
  std::u16string code = u"XE \"" + EscapeFieldArg(entry) + u"\"";
  const auto add = [&](std::u16string_view name, const std::u16string& value) {
    if (!value.empty()) code += u" " + std::u16string(name) + u" \"" + EscapeFieldArg(value) + u"\"";
  };
  // An entry "Paris" with "France" in indexSee_ and indexBold_ set becomes XE "Paris" \t "France"
  // \b. Empty parts leave no switch.
  add(u"\\r", indexRange_);
  add(u"\\t", indexSee_);
  add(u"\\y", other);
  if (indexBold_) code += u" \\b";
  if (indexItalic_) code += u" \\i";
  const TField* field = doc_.NewField(fkField, ftXE, code);
  filler_.Begin(*field);
  // Ended at once: an index entry shows nothing where it stands, and all it says is in its code.
  filler_.End(*field);
}
