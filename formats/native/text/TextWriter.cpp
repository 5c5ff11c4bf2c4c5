/*
 * Turns a document into one text whose lines end with "\n", and that text into the bytes of an
 * encoding. A save goes from WriteText through GatherText to GatherTexts, which walks the
 * paragraphs with ForEachPar; then the line ends are replaced and EncodeText makes the bytes.
 * DecodeText is the way back, which FindMissingChars also needs for its test. The last part writes
 * nothing: it looks through the same kind of ranges for formats and objects that a text can't
 * hold.
 */
#include "formats/native/text/TextWriter.h"

#include <algorithm>
#include <bitset>
#include <map>

#include "document/model/ParKinds.h"
#include "document/model/StateFlags.h"
#include "document/model/SymbolText.h"
#include "formats/Writing.h"
#include "formats/native/text/Latin9.h"
#include "foundation/managers/Fonts.h"
#include "foundation/text/Encoding.h"
#include "platform/Nls.h"
#include "platform/SymbolFonts.h"

namespace {

// The codecs before UsualCodecCount must follow their code pages without a gap, as the number is
// just added: 1250 needs the codec of value 4. Those behind them must stand in the order of old.
unsigned CodePageOf(TTextCodec codec) {
  constexpr unsigned old[] = {850, 437, 10000, 866, 20866};
  return codec < UsualCodecCount ? 1246u + static_cast<unsigned>(codec) : old[codec - UsualCodecCount];
}

// A dash stays; what is drawn rather than written becomes a star.
std::u16string BulletText(TPar& par) {
  const TListLevel& level = par.GetList()->Level(par.Format[ppListLevel]);
  // In a symbol font the code of a character doesn't tell which sign is seen.
  const bool symbols = level.CharFormat[cpFont] != Unset && IsSymbolFont(*FontManager->FontOf(level.CharFormat));
  const char16_t bullet = level.NumberText.size() == 1 && !symbols ? level.NumberText[0] : u'*';
  constexpr char16_t firstSign = 0x2190;  // arrows, shapes, and what fonts have of their own
  // An en dash (U+2013) passes. An "o" used as a bullet doesn't, nor does a character below the
  // blank, which stands for the number of a level.
  const bool written = bullet > u' ' && bullet < firstSign && bullet != u'•' && !IsCharAlphaNumericW(bullet);
  return {written ? bullet : u'*', u' '};
}

// Headings stand at the margin, and so do clauses: their numbers, as "2.1.3", name their item.
bool StandsAtMargin(const TPar& par, const TAutoList& list, int level) {
  // A character below the level count stands for the number of that level. "2.1.3" at level 2 thus
  // holds 0 and 1 beside its own 2, and so shows outer numbers.
  if (std::ranges::any_of(list.Level(level).NumberText, [&](char16_t c) { return c < level; })) return true;
  for (int i = 0; i < par.Doc->Styles.Count(); i++) {
    const TStyle& style = *par.Doc->Styles[i];
    const TParFormat& format = style.ParFormat;
    if (style.IsHeading() && format[ppList] == par.Format[ppList] && format[ppListLevel] == level) return true;
  }
  return false;
}

// Other sub-items stand to the right of their item.
void AddLabel(TPar& par, std::u16string& text) {
  const TAutoList* list = par.GetList();
  if (!list) return;
  // Each level from 1 to that of the item adds four blanks, unless it stands at the margin: an
  // item at level 2 below a clause at level 1 gets four, not eight.
  const int last =
      list->SingleLevel || IsHeading(par) ? 0 : std::min(par.Format[ppListLevel], TAutoList::LevelCount - 1);
  for (int level = 1; level <= last; level++) {
    if (!StandsAtMargin(par, *list, level)) text += u"    ";
  }
  text += list->IsBulletLevel(par.Format[ppListLevel]) ? BulletText(par) : par.GetListNumberText();
}

std::u16string_view TextOf(TDocFiles& doc, int par, char16_t code) {
  switch (code) {
    case scParEnd:
    case scSectionBreak:
    case scColumnBreak:
    case scLineBreak:
      return u"\n";
    case scCellEnd:
      // The paragraph behind the last cell is the end of the row, so three cells give two tabs and
      // one line end. The row end itself then adds nothing.
      return par + 1 < doc.Pars.Count() && doc.IsRowEnd(par + 1) ? u"\n" : u"\t";
    case scTab:
      return u"\t";
    case scPageBreak:
      return u"\f";
    case scShape:
      return u" ";
    case scNoBreakSpace:
      return u"\u00A0";
    case scNoBreakHyphen:
      return u"\u2011";
    case scOptionalHyphen:
      return u"\u00AD";
    default:
      return u"";
  }
}

// Calls visit for every paragraph that the ranges touch.
template <class TVisit>
void ForEachPar(TDocFiles& doc, const TCompoundFragment& ranges, TVisit visit) {
  // Offsets are cut to the paragraph and empty parts skipped, so a range that ends at offset 0
  // doesn't touch its last paragraph.
  for (const TFragment& range : ranges) {
    for (int par = range.Start.Par; par <= std::min(range.End.Par, doc.Pars.Count() - 1); par++) {
      const int32_t length = doc.GetParLength(par);
      const int32_t from = par == range.Start.Par ? range.Start.Offset : 0;
      const int32_t to = par == range.End.Par ? std::min(range.End.Offset, length) : length;
      if (from < to) visit(par, from, to);
    }
  }
}

}  // namespace

std::vector<std::u16string> GatherTexts(TDocFiles& doc, const TCompoundFragment& ranges, bool labels) {
  if (labels && doc.StateFlags[sfListsStale]) doc.RenumberLists();
  std::vector<std::u16string> texts;
  for (const TFragment& range : ranges) {
    // The range before is reached by its address, so ranges must lie side by side in memory. The
    // first one always begins a text, which back() relies on.
    const bool goesOn = &range != &ranges[0] && ShareRow(doc, *(&range - 1), range);
    std::u16string& text = goesOn ? texts.back() : texts.emplace_back();
    ForEachPar(doc, range, [&](int index, int32_t from, int32_t to) {
      TPar& par = *doc.Pars[index];
      // An item gets its label if it is taken from its first character to its last, with or
      // without the mark at the end. A part of it comes without.
      if (labels && from == 0 && to >= par.Length() - 1 && !doc.IsRowEnd(index)) AddLabel(par, text);
      for (const auto& [item, format] : SplitIntoRuns(par, from, to)) {
        const TRegFont& font = *FontManager->FontOf(format);
        if (item.IsText() && IsSymbolFont(font))
          text += TextOfSymbols(font.Name, item.Text);
        else if (item.IsText())
          text += item.Text;
        else if (item.Length() == 1)
          text += TextOf(doc, index, item.PlainText());
      }
    });
  }
  return texts;
}

std::u16string GatherText(TDocFiles& doc, const TDocSavingOptions& options) {
  std::u16string text;
  for (const std::u16string& part :
       GatherTexts(doc, options.Range.value_or(doc.GetMainTextRange()), !options.ToMemory)) {
    // Ranges that end inside a paragraph bring no line end, and their words would run into those
    // of the next.
    if (!text.empty() && text.back() != u'\n') text += u'\n';
    text += part;
  }
  // A file ends without the last mark, unless the one that the text came from had it.
  const bool keepsEnd = options.ToMemory || (!options.Range && doc.FinalLineBreak);
  // One mark goes, so an empty line at the end stays: "a\n\n" becomes "a\n".
  if (!keepsEnd && text.ends_with(u'\n')) text.pop_back();
  return text;
}

std::string WriteText(TDocFiles& doc, const TDocSavingOptions& options) {
  // TLineBreakStyle is the index, so the order here must be the same.
  static constexpr std::u16string_view lineEnds[] = {u"\r\n", u"\r", u"\n", u"\n\r"};
  std::u16string text;
  for (const char16_t c : GatherText(doc, options)) {
    if (c == u'\n')
      text += lineEnds[options.LineBreaks];
    else
      text += c;
  }
  return std::string(options.ToMemory ? "" : ByteOrderMark(options.Codec)) + EncodeText(text, options.Codec);
}

// --- Encodings

namespace {

// DOS showed signs for the bytes of control characters. Those that texts use as such stand here for themselves.
constexpr std::u16string_view DosSigns(u"\0☺☻♥♦♣♠•◘\t\n♂\f\r♫☼►◄↕‼¶§▬↨↑↓\x1A←∟↔▲▼", 32);

bool IsDos(TTextCodec codec) { return codec == tcDos850 || codec == tcDos437 || codec == tcDos866; }

// The signs that have no other byte in the code page become their control characters.
std::u16string WithDosControls(std::u16string_view text, unsigned codePage) {
  std::u16string units(text);
  for (char16_t& c : units) {
    const size_t control = c < 0x80 ? DosSigns.npos : DosSigns.find(c);
    if (control == DosSigns.npos) continue;
    // The way there and back shows whether the code page has a byte for the sign. "§" is at 21 in
    // DosSigns: 850 has it elsewhere and it stays, 437 doesn't and it becomes byte 21, which
    // DecodeText makes "§" again.
    if (CodePageToWide(WideToCodePage({&c, 1}, codePage), codePage)[0] != c) c = static_cast<char16_t>(control);
  }
  return units;
}

}  // namespace

std::string_view ByteOrderMark(TTextCodec codec) {
  return codec == tcUtf8WithBom      ? "\xEF\xBB\xBF"
         : codec == tcUtf16          ? "\xFF\xFE"
         : codec == tcUtf16BigEndian ? "\xFE\xFF"
                                     : "";
}

std::string EncodeText(std::u16string_view text, TTextCodec codec) {
  if (codec <= tcUtf8WithBom) return WideToUtf8(text);
  // Must come before the next test, which DOS codecs pass as well: their signs would not become
  // control characters there.
  if (IsDos(codec)) return WideToCodePage(WithDosControls(text, CodePageOf(codec)), CodePageOf(codec));
  if (codec >= tcWindows1250) return WideToCodePage(text, CodePageOf(codec));
  std::string bytes;
  bytes.reserve(2 * text.size());
  for (const char16_t c : text) {
    // Shifting makes the result independent of the machine's byte order: "A" gives 41 00 for
    // tcUtf16, else 00 41.
    const char low = static_cast<char>(c), high = static_cast<char>(c >> 8);
    if (codec == tcUtf16)
      bytes.append({low, high});
    else
      bytes.append({high, low});
  }
  return bytes;
}

std::u16string DecodeText(std::string_view bytes, TTextCodec codec) {
  if (codec <= tcUtf8WithBom) return Utf8ToWide(bytes);
  if (codec >= tcWindows1250) {
    std::u16string text = CodePageToWide(bytes, CodePageOf(codec));
    if (codec == tcWindows1252) RestoreLatin9Letters(text);
    if (!IsDos(codec)) return text;
    // Undoes WithDosControls: what is still below 32 after the conversion is a position in
    // DosSigns.
    for (char16_t& c : text) c = c < DosSigns.size() ? DosSigns[c] : c;
    return text;
  }
  // Two bytes make one unit, so an odd one at the end is left out: five bytes give two units.
  std::u16string text(bytes.size() / 2, 0);
  for (size_t i = 0; i < text.size(); i++) {
    const auto first = static_cast<uint8_t>(bytes[2 * i]), second = static_cast<uint8_t>(bytes[2 * i + 1]);
    text[i] = static_cast<char16_t>(codec == tcUtf16 ? second << 8 | first : first << 8 | second);
  }
  return text;
}

// A character is missing if it doesn't come back from encoding and decoding as it was, so a
// look-alike or a "?" in its place counts, too. The Unicode codecs need no test.
std::u16string FindMissingChars(std::u16string_view text, TTextCodec codec) {
  std::u16string missing;
  if (codec < tcWindows1250) return missing;
  std::bitset<0x10000> seen;
  for (size_t i = 0; i < text.size(); i++) {
    const bool pair = (text[i] & 0xFC00) == 0xD800 && i + 1 < text.size();
    const std::u16string_view letter = text.substr(i, pair ? 2 : 1);
    i += pair;
    if (seen[letter.back()]) continue;
    seen.set(letter.back());
    if (DecodeText(EncodeText(letter, codec), codec) != letter) missing += letter;
  }
  return missing;
}

// --- Losses

namespace {

// Moves at behind what it has read, one unit or two; at must be inside the text. In hex, D83D DE00
// gives 10000 + F400 + 200 = 1F600. A first half that ends the text is returned as it is.
char32_t NextCodePoint(std::u16string_view text, size_t& at) {
  const char16_t first = text[at++];
  if ((first & 0xFC00) != 0xD800 || at == text.size()) return first;
  return 0x10000u + ((first & 0x3FFu) << 10) + (text[at++] & 0x3FFu);
}

// Whether the text has other fonts than the one of its last mark. Those that the program itself has taken, for
// characters which that font lacks, don't count.
bool HasChosenFonts(TDocFiles& doc, const TCompoundFragment& pars) {
  TPar& last = *doc.Pars[std::min(pars[pars.Count() - 1].End.Par, doc.Pars.Count() - 1)];
  const auto usual = static_cast<uint32_t>(last.GetPlainFormat(last.Length())[cpFont]);
  const TRegFont* usualFace = TRegFont::FromHandle(usual);
  std::map<char32_t, bool> known;  // asking a font takes time
  const auto usualHas = [&](char32_t code) {
    const auto [entry, isNew] = known.try_emplace(code);
    if (isNew) entry->second = !usualFace || usualFace->HasCodePoint(code);
    return entry->second;
  };
  bool chosen = false;
  ForEachPar(doc, pars, [&](int par, int32_t, int32_t) {
    // Each paragraph counts its formats from the default one, so the font of the paragraph before
    // must not be carried over.
    auto font = static_cast<uint32_t>(DefaultCharFormat()[cpFont]);
    for (const TContentItem& item : doc.Pars[par]->Content) {
      if (chosen) return;
      if (item.IsTag(cpFont)) font = item.Value;
      if (!item.IsText() || font == usual) continue;
      const TRegFont* face = TRegFont::FromHandle(font);
      // A symbol font counts at once. Another font counts as soon as the usual one has a character
      // of the text, since it wasn't needed for that: a Greek word doesn't count where the usual
      // font lacks Greek, but does with a digit in it.
      chosen = face && face->Symbol;
      for (size_t at = 0; at < item.Text.size() && !chosen;) chosen = usualHas(NextCodePoint(item.Text, at));
    }
  });
  return chosen;
}

}  // namespace

bool WouldLoseFormatting(TDocFiles& doc, const std::optional<TCompoundFragment>& range) {
  TCompoundFragment pars = range.value_or(doc.GetMainTextRange());
  // Paragraphs are judged whole, but one in which the range ends at offset 0 stays out. Parts that
  // were widened may overlap, hence Normalize.
  for (TFragment& part : pars) {
    part.Start.Offset = 0;
    if (part.End.Offset > 0) part.End = doc.GetParEndPos(part.End.Par);
  }
  pars.Normalize();
  // Where the text differs, the common format is Unset. One bold word is thus a loss, while text
  // that is bold throughout is none. What is set to 0 below no longer counts as a difference.
  TParFormat parFormat = doc.GetCommonParFormat(pars);
  TCharFormat charFormat = doc.GetCommonCharFormat(pars);
  parFormat.Set(ppWidowControl, 0);
  charFormat[cpLanguage] = 0;
  if (charFormat[cpFont] == Unset && !HasChosenFonts(doc, pars)) charFormat[cpFont] = 0;
  bool lost = parFormat.HasUnset() || charFormat.HasUnset();
  // Tabs, page breaks and the special blanks and hyphens come back as they were.
  constexpr char16_t lostCodes[] = {scColumnBreak, scLineBreak, scNoteMark, 0};
  ForEachPar(doc, pars, [&](int par, int32_t, int32_t) {
    // The search takes a bare pointer, so the 0 must stay last in lostCodes: it ends the set.
    lost = lost || doc.Pars[par]->GetText().find_first_of(lostCodes) != std::u16string::npos;
  });
  return lost;
}

TLostObjects FindLostObjects(TDocFiles& doc, const std::optional<TCompoundFragment>& range) {
  TLostObjects lost;
  ForEachPar(doc, range.value_or(doc.GetMainTextRange()), [&](int par, int32_t from, int32_t to) {
    int32_t offset = 0;
    for (const TContentItem& item : doc.Pars[par]->Content) {
      // An item belongs to the range if it begins there. The offset has to move on before others
      // are skipped, or later items would be misplaced.
      const bool inside = offset >= from && offset < to;
      offset += item.Length();
      if (!inside) continue;
      const TField* field = item.IsTag(tkFieldBegin) ? TField::FromHandle(item.Value) : nullptr;
      lost.Pictures |= item.IsTag(tkShape) || (field && field->Kind == fkShapeAnchor);
      lost.Tables |= item.IsTag(tkCellEnd);
      lost.Notes |= field && field->Kind == fkNoteRef;
      lost.Fields |= field && field->Kind == fkField;
    }
  });
  if (range) return lost;
  // An empty header or footer has just its mark, of length 1, and is no loss.
  ForEachPar(doc, doc.GetStoryRange(stHeadersFooters),
             [&](int, int32_t, int32_t length) { lost.Headers |= length > 1; });
  return lost;
}

// Without a range, the objects include headers and footers, while formats are compared in the main
// text.
bool HoldsMoreThanText(TDocFiles& doc) { return WouldLoseFormatting(doc, {}) || FindLostObjects(doc, {}).Any(); }

std::vector<std::string> TLostObjects::Names() const {
  std::vector<std::string> names;
  // The first pair gives its type to the others, which are bare braces. The result keeps this
  // order, and is empty if nothing is lost.
  for (const auto& [is, name] : {std::pair{Pictures, "les images"},
                                 {Notes, "les notes"},
                                 {Headers, "les en-têtes et les pieds de page"},
                                 {Tables, "les tableaux, sauf leur texte"},
                                 {Fields, "les champs et les hyperliens, sauf leur texte"}}) {
    if (is) names.push_back(name);
  }
  return names;
}
