/*
 * Works out the text that a field shows and writes it into the paragraph holding the field.
 * ComputeFieldResult makes a TFieldComputer for one field, which picks a text by the field's type
 * or returns none to leave the old one; ReplaceFieldResult then puts the text between the field's
 * marks. UpdateHeaderFields runs both steps for the fields of a header on a given page. Headers
 * read their totals from counts stored in the document, so UpdatePageFields fills those first and
 * paginates afterwards; sfPageFieldsStale tells that such a pass may be due.
 */
#include "document/layout/FieldResults.h"

#include <algorithm>

#include "document/layout/Box.h"
#include "document/layout/DocLayout.h"
#include "document/layout/Line.h"
#include "document/layout/Statistics.h"
#include "document/model/DatePictures.h"
#include "document/model/FieldCodes.h"
#include "document/model/FieldTypes.h"
#include "document/model/StateFlags.h"
#include "document/model/StyledTexts.h"
#include "document/model/UpdatableFields.h"
#include "foundation/files/Files.h"
#include "foundation/settings/GeneralOptions.h"
#include "foundation/text/Encoding.h"
#include "foundation/text/Text.h"

using namespace std::string_view_literals;

namespace {

// ftRef isn't among them, because a REF is computed only when it asks for a clause number;
// CanUpdateField lets those in through RefersToNumber.
const TFieldTypes Updatable = FieldTypes(
    {ftStyleRef, ftTitle,     ftSubject,  ftAuthor,       ftKeywords, ftComments, ftLastSavedBy, ftCreateDate,
     ftSaveDate, ftPrintDate, ftNumPages, ftNumWords,     ftNumChars, ftFileName, ftDate,        ftTime,
     ftPage,     ftPageRef,   ftSection,  ftSectionPages, ftFileSize, ftNoteRef});

// The results of these would change with the text, too.
constexpr const char* Uncomputed[] = {"REF",         "SEQ",     "IF",         "DOCPROPERTY",
                                      "DOCVARIABLE", "AUTONUM", "AUTONUMLGL", "AUTONUMOUT"};

// The line with the character at a position; under a collapsed heading, that of the heading. Null when it isn't placed.
const TLine* GetLine(TDocLayout& doc, TDocPos pos) {
  if (!doc.Pars[pos.Par]->IsPlaced()) pos = {doc.GetVisibleParBefore(pos.Par), 0};
  const TPar& par = *doc.Pars[pos.Par];
  // The heading found above may be unplaced as well, hence a second test.
  return par.IsPlaced() ? par.Lines[par.LineAtOffset(pos.Offset, INT_MAX)] : nullptr;
}

const TPage* GetLinePage(TDocLayout& doc, const TDocPos& pos) {
  const TLine* line = GetLine(doc, pos);
  return line ? doc.GetPageOfLine(*line) : nullptr;
}

// The number that a page (from 1) shows; it counts from the last section that starts anew.
int NumberPage(TDocLayout& doc, int page, const TSection& section) {
  size_t index = static_cast<size_t>(section.Index);
  while (index > 0 && doc.Sections[index]->PageNumberStart < 0) index--;
  const TSection& first = *doc.Sections[index];
  // The walk back ended at section 0 without a start number, so the plain page count stands.
  if (first.PageNumberStart < 0) return page;
  const TPage* start = GetLinePage(doc, {first.FirstPar, 0});
  // A section that starts at 5 on the page with index 3 shows 4 + 5 - 4 = 5 there and 7 on page 6.
  // While its first paragraph has no page, it counts as beginning on the last one.
  return page + first.PageNumberStart - (start ? start->PageIndex + 1 : doc.PageCount());
}

// Of references to text, those to the number of a clause.
bool RefersToNumber(const TField& field) {
  // One of the three switches is enough. A REF without them is left to keep its text.
  return field.IsField(ftRef) &&
         std::ranges::any_of(u"nrw"sv, [&](char16_t letter) { return HasFieldSwitch(field.Code, letter); });
}

// Serves one field for one computation. GetText sets found_, gone_ and format_, and the rest of
// the class reads them, so it has to run first. The document, the field and the place are held by
// reference and must outlive the object; range_ is taken once, so the field must not move
// meanwhile.
class TFieldComputer {
 public:
  TFieldComputer(TDocLayout& doc, TField& field, const TFieldPlace& place, TFieldUpdate update)
      : doc_(doc),
        field_(field),
        place_(place),
        update_(update),
        range_(doc.GetFieldRange(field)),
        section_(place.Section ? place.Section : doc.GetSection(range_.Start.Par)) {}

  std::optional<TFieldResult> Compute() {
    std::u16string text = GetText();
    // Only the first paragraph of a text is kept; without a \r, find gives npos and all of it
    // stays.
    text = text.substr(0, text.find(u'\r'));
    // A message, an empty text or a code that isn't fully understood doesn't count as real, and
    // then the old result has the first claim.
    const bool real = found_ && !text.empty() && UnderstandsFieldCode(field_.Type, field_.Code);
    if (!real && KeepsOldResult()) return std::nullopt;
    // An empty title under fuRequested gets here only if the old result was empty or "?"; any
    // other old text was kept above.
    if (text.empty()) text = u"Aucun(e)";
    // The case switch of the field applies to results, not to messages.
    return TFieldResult{found_ ? field_.ApplyCaseSwitch(text) : text, format_};
  }

  bool FindsItsTarget() {
    // Its page may not have been made yet.
    if (field_.IsField(ftPageRef)) return doc_.FindBookmark(ParseBookmarkRefField(field_.Code).Bookmark);
    // Run for its effect on found_; the text itself is dropped.
    GetText();
    return found_;
  }

 private:
  bool KeepsOldResult() const {
    if (place_.InHeader && field_.IsField(ftPage)) return false;  // it is the number of another page
    // Stands before the test of gone_, so an automatic update leaves even a dead reference as it
    // was, and only the other kinds replace it by a message.
    if (update_ == fuAutomatic) return true;
    if (gone_) return false;  // nor of any page, note or clause
    const std::u16string old = GetOldText();
    return !old.empty() && old != u"?";
  }

  // After a change of code the old text belongs to another field code and counts as none. So
  // KeepsOldResult can't hold on to it, and neither Date nor FindPlaceWords takes it as a model.
  std::u16string GetOldText() const { return update_ == fuNewCode ? std::u16string() : doc_.GetText(range_, stPlain); }

  // The message takes the place of a result.
  std::u16string Message(std::u16string_view text) {
    found_ = false;
    return std::u16string(text);
  }

  std::u16string LeadNowhere(std::u16string_view text = u"?") {
    // Unlike a plain Message, this also lets go of the old result, which would name a target that
    // no longer exists.
    gone_ = true;
    return Message(text);
  }

  std::u16string GetText() {
    const TDocProps& props = doc_.Props;
    const std::u16string& author = doc_.StateFlags[sfPreviewFields] ? GeneralOptions.UsrName : props.Author;
    switch (field_.Type) {
      case ftTitle:
        return props.Title;
      case ftSubject:
        return props.Subject;
      case ftKeywords:
        return props.Keywords;
      case ftComments:
        return props.Comments;
      case ftAuthor:
        return author;
      case ftLastSavedBy: {
        // With no LastAuthor, an untitled document gives an empty text, which Compute deals with,
        // while a titled one falls back to the author.
        const bool saved = !props.Auto.LastAuthor.empty() || doc_.StateFlags[sfUntitled];
        return doc_.StateFlags[sfPreviewFields] || !saved ? author : props.Auto.LastAuthor;
      }
      case ftCreateDate:
        return Date(props.Auto.Created);
      case ftSaveDate:
        return Date(props.Auto.LastSaved);
      case ftPrintDate:
        return Date(props.Auto.LastPrinted);
      case ftDate:
      case ftTime:
        return Date(Now());
      case ftNumPages:
        return UsesCachedCounts() ? CachedPages(doc_.FieldPageCount) : Number(CountTextPages(doc_));
      case ftNumWords:
        return place_.InHeader ? CachedNumber(doc_.FieldWords) : Number(Counts().Words);
      case ftNumChars:
        return place_.InHeader ? CachedNumber(doc_.FieldChars) : Number(Counts().CharsNoSpaces);
      case ftFileName:
        return HasSwitch(u'p') ? doc_.FileName : ExtractFileName(doc_.FileName);
      case ftFileSize: {
        const int64_t unit = HasSwitch(u'k') ? 1024 : HasSwitch(u'm') ? 1 << 20 : 1;
        // The division drops the rest, so 2047 bytes with the switch k give 1. The cap comes
        // before the cast, which would otherwise cut off high bits.
        return Number(static_cast<int>(std::min<int64_t>(props.Auto.FileSize / unit, INT32_MAX)));
      }
      case ftSection:
        return Number(section_->Index + 1);
      case ftSectionPages:
        if (!UsesCachedCounts()) {
          // Has to run before the next line, which reads the first and last page it brings up to
          // date. Both ends count: pages 3 to 5 make 3.
          doc_.UpdateSectionPages(section_);
          return Number(section_->LastPage - section_->FirstPage + 1);
        }
        return CachedPages(section_->PageCount);
      case ftPage:
        return Number(NumberPage(doc_, GetOwnPage(), *section_), section_->PageNumberFormat);
      case ftPageRef:
        return PageReference();
      case ftNoteRef:
        return NoteReference();
      case ftStyleRef:
        return StyleReference();
      case ftRef:
        return RefersToNumber(field_) ? ClauseReference() : u"";
      default:
        return {};
    }
  }

  bool HasSwitch(char16_t letter) const { return HasFieldSwitch(field_.Code, letter); }
  TDocStats Counts() const { return place_.Counts ? *place_.Counts : CountMainText(doc_); }
  // In UpdatePageFields the flag is set during pagination, so fields in the text, too, show the
  // stored counts and not those of pages still being made.
  bool UsesCachedCounts() const { return place_.InHeader || doc_.StateFlags[sfUseCachedCounts]; }
  std::u16string Number(int number, int format = pnArabic) const {
    return NumberToText(number, GetFieldNumberFormat(field_.Code, format));
  }
  // Before the first full layout nothing is known.
  std::u16string CachedNumber(int number) { return number < 0 ? Message(u"?") : Number(number); }
  // A FieldPageCount of 0 or less means that no full count was made; the -1 then turns into "?"
  // whatever the count passed in.
  std::u16string CachedPages(int count) { return CachedNumber(doc_.FieldPageCount > 0 ? count : -1); }

  // Other programs show a date without a picture in formats of their own, often with the time.
  std::u16string Date(TDateTime date) const {
    const int32_t language = GetLanguage();
    // An old result without a picture stays in its own form while it begins with the right day.
    // ftTime is left out, since its text changes within a day, and so is a date of 0.
    const bool same = GetFieldDatePicture(field_.Code).empty() && !field_.IsField(ftTime) && date != 0 &&
                      BeginsWithDay(GetOldText(), language, date);
    return same ? GetOldText() : field_.DateResult(language, date);
  }

  // The language of the result; where that is marked as of none, of the text round it, then of the document.
  int32_t GetLanguage() const {
    for (const TDocPos& pos : {range_.Start, range_.End}) {
      TPar& par = *doc_.Pars[pos.Par];
      // The character behind the position is asked first, then the one at it; min keeps the offset
      // inside the paragraph.
      for (const int32_t offset : {pos.Offset + 1, pos.Offset}) {
        const int32_t language = par.GetPlainFormat(std::min(offset, par.Length()))[cpLanguage];
        if (language > NoProofing) return language;
      }
    }
    // The paragraphs are searched only when the document has no default language, and the first
    // with a real one decides. If none has, UserLocale is taken below.
    for (int par = 0; doc_.DefaultLanguage == 0 && par < doc_.Pars.Count(); par++) {
      if (const int32_t language = doc_.Pars[par]->GetPlainFormat(1)[cpLanguage]; language > NoProofing)
        return language;
    }
    return doc_.DefaultLanguage > NoProofing ? doc_.DefaultLanguage : static_cast<int32_t>(UserLocale);
  }

  int GetOwnPage() const {  // from 1
    if (place_.Page > 0) return place_.Page;
    // The end of the field decides, so one broken over two pages belongs to the second. A field
    // that isn't placed counts as on the last page.
    const TPage* page = GetLinePage(doc_, {range_.End.Par, std::max(0, range_.End.Offset - 1)});
    return page ? page->PageIndex + 1 : doc_.PageCount();
  }

  std::u16string PageReference() {
    const TBookmarkRefField code = ParseBookmarkRefField(field_.Code);
    const TField* bookmark = doc_.FindBookmark(code.Bookmark);
    const TDocPos target = bookmark ? bookmark->Start : TDocPos();
    const TPage* page = bookmark ? GetLinePage(doc_, target) : nullptr;
    if (!page) {
      if (bookmark) doc_.StateFlags.set(sfPageFieldsStale);  // it may have a page next time
      return LeadNowhere();
    }
    // The section of the target's page, not of the field, gives the start and the format of the
    // number, so the reference reads like the number shown there.
    const TSection& section = *doc_.GetPageSection(page->PageIndex);
    const std::u16string text = Number(NumberPage(doc_, page->PageIndex + 1, section), section.PageNumberFormat);
    // A header or footer repeats on many pages and has no single place to be above or below of.
    if (!code.RelativePosition || doc_.GetStory(range_.Start.Par) == stHeadersFooters) return text;
    const TPlaceWords* found = FindPlaceWords();
    // In an unknown language the first entry serves here, whereas GetDirection gives up.
    const TPlaceWords& words = found ? *found : KnownPlaceWords[0];
    if (GetLinePage(doc_, range_.Start) != page) return std::u16string(words.OnPage) + text;
    // Called only after GetLinePage found a page for the same position, so GetLine can't return
    // null here.
    const auto top = [&](const TDocPos& pos) {
      const TLine* line = GetLine(doc_, pos);
      return line->Box->GetTwipsOrigin({0, line->Top}, page).y;
    };
    const int32_t targetTop = top(target), ownTop = top(range_.Start);
    // At equal height the offsets decide: a target at offset 5 and a field at 20 in the same line
    // give "above".
    const bool above = targetTop < ownTop || (targetTop == ownTop && target.Offset < range_.Start.Offset);
    return std::u16string(above ? words.Above : words.Below);
  }

  std::u16string NoteReference() {
    TField* note = field_.GetReferencedNote(doc_);
    if (!note) return LeadNowhere(u"Impossible de trouver l'appel de note correspondant !");
    const TFragment range = doc_.GetFieldRange(*note);
    const TFlagScope plain(doc_, {sfNoFieldResultFormat});
    const bool endnote = note->Related && note->Related->Endnote;
    // Compute hands format_ on with the text, so this makes the result look like a note mark.
    if (ParseBookmarkRefField(field_.Code).NoteMarkFormat)
      format_ = endnote ? doc_.EndnoteRefFormat : doc_.FootnoteRefFormat;
    // An automatic mark has its number in MarkText; a mark typed by hand is read from the
    // document.
    return note->Flags & ffAutoNumber ? note->MarkText : doc_.GetText(range, stPlain);
  }

  // Empty where there are only breaks, pictures or marks of notes.
  std::u16string GetWords(const TFragment& range) const {
    std::u16string text = doc_.GetText(range, stPlain);
    TrimSpacesW(text);
    return text;
  }

  // A pattern holds a level as a character whose value is the level's index: in one made of 1 and
  // ")", the 1 stands for the number at level 1, as in "a)".
  static bool IsLevel(char16_t c) { return c < TAutoList::LevelCount; }  // in the text of a number

  std::u16string GetParNumber(int index) const {
    TPar& par = *doc_.Pars[index];
    std::u16string number = par.GetListNumberText();
    while (!number.empty() && number.back() <= u' ') number.pop_back();
    const std::u16string& text = par.GetList()->Level(par.CountedLevel).NumberText;
    if (!number.empty() && text.ends_with(u' ')) number += u' ';  // "Chapitre 1 – " in front of "a)"
    if (HasSwitch(u's') || HasSwitch(u't')) {                     // without its words: that of "Chapitre 1 –" is 1
      // Cuts as many characters off each end as the pattern has outside its first and last level.
      // For "Chapitre 1 –", 9 stand before and 2 behind, so 12 - 9 - 2 = 1 character is left: "1".
      // The space put back above keeps both ends in step. A pattern without a level leaves the
      // number whole.
      const auto before = std::ranges::find_if(text, IsLevel) - text.begin();
      const auto behind = std::find_if(text.rbegin(), text.rend(), IsLevel) - text.rbegin();
      if (before < std::ssize(text)) number = number.substr(before, std::max(0l, std::ssize(number) - before - behind));
    }
    return number;
  }

  // Spaces go as well as dots, so "2.1. " becomes "2.1".
  static std::u16string WithoutLastDot(std::u16string number) {
    while (!number.empty() && (number.back() <= u' ' || number.back() == u'.')) number.pop_back();
    return number;
  }

  // The clauses of a list that a paragraph stands in, and itself if it is one: those whose numbers the inner ones don't
  // hold. "a)" stands below "2.", and "2.1" alone.
  std::vector<int> GetClauses(int par, const TAutoList* list) const {
    std::vector<int> clauses;
    // Walks back from the paragraph, and level is the bound that the next clause must lie below.
    // It starts at LevelCount, so the paragraph itself can be the first one taken.
    for (int level = TAutoList::LevelCount; par >= 0 && level > 0; par--) {
      const TPar& above = *doc_.Pars[par];
      const TAutoList* other = above.GetList();
      if (!other || !above.HasVisibleListNumber() || above.CountedLevel >= level) continue;
      if (other != list && !other->Equals(*list, TAutoList::AnyStart)) continue;  // items may begin anew below a clause
      level = above.CountedLevel;
      // Levels already shown in this number need no clause of their own. "2.1" shows level 0, so
      // level drops from 1 to 0 and the walk ends; "a)" shows only level 1, so it goes on to "2.".
      for (const char16_t c : list->Level(level).NumberText) level = std::min(level, IsLevel(c) ? int{c} : level);
      // Inserted in front, so the outermost clause comes first and the paragraph itself last.
      clauses.insert(clauses.begin(), par);
    }
    return clauses;
  }

  struct TPlaceWords {
    int32_t Language;  // any of its countries
    std::u16string_view Above, Below, OnPage;
  };
  // The first entry is also the fallback of PageReference.
  static constexpr TPlaceWords KnownPlaceWords[] = {{0x0C, u"ci-dessus", u"ci-dessous", u"en page "},
                                                    {0x09, u"above", u"below", u"on page "},
                                                    {0x07, u"oben", u"unten", u"auf Seite "}};

  // Those of the old result, or of its language. Null for one that isn't known.
  const TPlaceWords* FindPlaceWords() const {
    // The old wording comes before the language, so a reference that read "above" stays English in
    // a French text.
    const std::u16string old = GetOldText();
    const auto* words = std::ranges::find_if(KnownPlaceWords, [&](const TPlaceWords& each) {
      return old.ends_with(each.Above) || old.ends_with(each.Below) || old.find(each.OnPage) != old.npos;
    });
    // The low 10 bits of a Windows language identifier leave out the country: 0x040C gives 0x0C.
    if (words == std::end(KnownPlaceWords))
      words = std::ranges::find(KnownPlaceWords, GetLanguage() & 0x3FF, &TPlaceWords::Language);
    return words == std::end(KnownPlaceWords) ? nullptr : words;
  }

  // Of a field in a note, that of the note's mark.
  TDocPos GetPlaceInText() const {
    TDocPos place = range_.Start;
    // Goes outward through all enclosing fields. A note's text lies apart from the text it belongs
    // to, so its own position would say nothing about what stands above or below.
    for (const TField* outer = field_.EnclosingAtStart; outer; outer = outer->EnclosingAtStart) {
      if (outer->Kind == fkNote && outer->Related) place = doc_.GetFieldRange(*outer->Related).Start;
    }
    return place;
  }

  std::u16string GetDirection(const TDocPos& target) const {
    const TPlaceWords* words = FindPlaceWords();
    if (!words) return {};
    return std::u16string(target < GetPlaceInText() ? words->Above : words->Below);
  }

  // The number of the paragraph with a bookmark, as far as the reader needs it.
  std::u16string ClauseReference() {
    const TField* bookmark = doc_.FindBookmark(ParseBookmarkRefField(field_.Code).Bookmark);
    if (!bookmark) return LeadNowhere();
    const TPar& target = *doc_.Pars[bookmark->Start.Par];
    // Sets no gone_, since the bookmark exists: an old result may stay.
    if (!target.HasVisibleListNumber()) return Message(u"");
    std::vector<int> clauses = GetClauses(bookmark->Start.Par, target.GetList());
    const bool whole = HasSwitch(u'w'), inHeader = doc_.GetStory(range_.Start.Par) == stHeadersFooters;
    // Only the switch r needs the clauses round the field itself; w overrides it, and a header
    // stands in no clause. Left empty, the list makes each clause below count as unknown.
    const std::vector<int> own = HasSwitch(u'r') && !whole && !inHeader
                                     ? GetClauses(GetPlaceInText().Par, target.GetList())
                                     : std::vector<int>();
    if (HasSwitch(u'n') && !whole) clauses = {clauses.back()};
    std::u16string number;
    for (size_t i = 0; i < clauses.size(); i++) {
      const bool known = i < own.size() && own[i] == clauses[i];
      // Clauses shared with the field's place are left out, but the last is always written. To
      // "a)" under "2.", a field elsewhere under "2." shows "a)", and one under "3." shows "2.a)".
      if (!known || i + 1 == clauses.size()) number += GetParNumber(clauses[i]);
    }
    number = WithoutLastDot(number);
    if (!HasSwitch(u'p') || inHeader) return number;
    const std::u16string direction = GetDirection(bookmark->Start);
    // Without words for the direction the reference would be incomplete, so it counts as not found
    // and an old result is kept.
    return direction.empty() ? Message(u"") : number + u" " + direction;
  }

  // Text of the style in a part of the document: a paragraph that has it, or words in one, where they begin there.
  std::optional<TFragment> FindStyled(const TStyleRefField& code, const TFragment& part, bool last, bool hiddenToo) {
    if (part.Start >= part.End) return std::nullopt;
    const auto find = [&](int par) -> std::optional<TFragment> {
      // The field's own paragraph is no match as a whole, as the field would then quote itself.
      const bool whole = doc_.Pars[par]->Format[ppStyle] == code.StyleIndex && par != range_.Start.Par;
      TList<TFragment> found = FindWordsWithCharStyle(*doc_.Pars[par], code.CharStyle);
      if ((!whole && found.IsEmpty()) || (!hiddenToo && doc_.IsParHidden(par))) return std::nullopt;
      if (code.InsertNumber && !doc_.Pars[par]->HasVisibleListNumber()) return std::nullopt;
      // Not checked against the bounds of the part, so a paragraph that runs over from the page
      // before counts on this one too. With no words in it, the search goes on to the character
      // style.
      if (whole && (code.InsertNumber || !GetWords(doc_.GetParRange(par)).empty())) return doc_.GetParRange(par);
      if (last) std::ranges::reverse(found);
      const auto fits = [&](const TFragment& words) {
        return words.Start >= part.Start && words.Start < part.End && !GetWords(words).empty();
      };
      const auto words = std::ranges::find_if(found, fits);
      return words == found.end() ? std::nullopt : std::optional(*words);
    };
    // A part that ends at offset 0 holds nothing of that paragraph: an end of {7, 0} makes 6 the
    // bottom.
    const int top = part.Start.Par, bottom = part.End.Par - (part.End.Offset == 0);
    for (int i = top; i <= bottom; i++) {
      // Backwards the index is mirrored: from 3 to 6, i = 3 looks at 6 and i = 6 at 3.
      if (const std::optional<TFragment> found = find(last ? bottom + top - i : i)) return found;
    }
    return std::nullopt;
  }

  // What is nearest: on the page first, then above it, then below.
  std::u16string StyleReference() {
    const TStyleRefField code = ParseStyleRefField(doc_.Styles, field_.Code);
    const TDocPos end = doc_.GetParEndPos(doc_.GetStoryEnd(stMainText));
    TFragment page;
    // A page without main text hands over to the one before it. With a place_.Page of 0 the loop
    // doesn't run and the range stays empty.
    for (int i = std::min(place_.Page, doc_.PageCount()) - 1; i >= 0 && page.Start == page.End; i--) {
      const TLine* first = doc_.Pages[static_cast<size_t>(i)]->FirstLine(1 << stMainText);
      if (!first) continue;
      const TLine* last = doc_.Pages[static_cast<size_t>(i)]->LastLine(1 << stMainText);
      page = {{first->Par->GetIndex(), first->FirstChar}, {last->Par->GetIndex(), last->EndChar()}};
    }
    // For a field without a given page, the search starts from the field itself, clipped to the
    // end of the main text.
    const TFragment around = place_.Page > 0 ? page : TFragment{std::min(range_.Start, end), std::min(range_.End, end)};
    // For such a field the page is empty, so this search and the last one find nothing, and the
    // nearest text above wins over that below. Hidden paragraphs on the page itself are the last
    // resort.
    std::optional<TFragment> found = FindStyled(code, page, code.FromBottom, false);
    if (!found) found = FindStyled(code, {{0, 0}, around.Start}, true, true);
    if (!found) found = FindStyled(code, {around.End, end}, false, true);
    if (!found) found = FindStyled(code, page, code.FromBottom, true);
    // Each page would show that message. The blank keeps the format for a heading to come.
    if (!found && place_.InHeader && code.StyleIndex >= 0) return u" ";
    if (!found) return Message(u"Aucun paragraphe de style \"" + code.StyleName + u"\" n'a pu être trouvé !");
    // The words bring their language along, as it may differ from that round the field.
    format_[cpLanguage] = doc_.GetLanguageAt(found->Start.Par, found->Start.Offset);
    if (!code.InsertNumber) return GetWords(*found);
    const std::u16string number = WithoutLastDot(GetParNumber(found->Start.Par));
    if (!number.empty()) return number;
    return Message(u"Le paragraphe le plus proche de style \"" + code.StyleName +
                   u"\" ne comporte pas de numérotation !");
  }

  TDocLayout& doc_;
  TField& field_;
  const TFieldPlace& place_;
  const TFieldUpdate update_;
  const TFragment range_;
  TSection* section_;
  TCharFormat format_;
  bool found_ = true, gone_ = false;
};

}  // namespace

// Unplaced positions count as on the last page; without pages the result is 0.
int FindPageOf(TDocLayout& doc, const TDocPos& pos) {
  const TPage* page = GetLinePage(doc, pos);
  return page ? page->PageIndex : std::max(0, doc.PageCount() - 1);
}

// Pages count from 0 here and from 1 in NumberPage.
int GetPageNumber(TDocLayout& doc, int page) { return NumberPage(doc, page + 1, *doc.GetPageSection(page)); }

std::u16string GetPageNumberText(TDocLayout& doc, int page) {
  return NumberToText(GetPageNumber(doc, page), doc.GetPageSection(page)->PageNumberFormat);
}

// The new text takes the format of the old one's beginning.
TResultChange ReplaceFieldResult(TContent& content, const TField& field, const TFieldResult& result) {
  // The content stays untouched until the whole result has been read; from and to then bound the
  // units to replace. A from of -1 means that no mark of the field was met yet.
  int32_t from = -1, to = -1;
  std::u16string old;
  TCharFormat current = DefaultCharFormat(), before;
  TContent replaced;
  bool written = false, looksOtherwise = false, complex = false;
  for (const TContentItem& item : content) {
    // Followed from the start of the paragraph, so that the format in force is known when the
    // first text of the result comes.
    if (item.IsProp()) current[TCharProp(item.Kind)] = static_cast<int32_t>(item.Value);
    const bool own = item.IsField() && item.Value == field.Handle();
    if (own && item.Kind == tkFieldEnd) {
      to = item.Unit;
      break;
    }
    const bool lineBefore =
        field.IsField(ftPageRef) && item.Length() > 0 && !item.IsText() && item.PlainText() == scTab;
    // Each mark of the field before its end starts the collecting anew, so only what follows the
    // last one is replaced. In a PAGEREF a tab does so too: of "Title, tab, 12" just the 12 goes.
    if (own || (from >= 0 && lineBefore)) {
      from = item.EndUnit();
      replaced.Clear();
      old.clear();
      written = looksOtherwise = complex = false;
    } else if (from >= 0 && !item.IsText()) {
      // Format tags are carried over, while anything else inside, such as another field, makes the
      // result one that can't be replaced.
      complex |= !item.IsProp();
      replaced.AddTag(item.Kind, item.Value);
    } else if (from >= 0) {
      old += item.Text;
      // The first piece of old text gives way to the whole new text and later ones are dropped:
      // "1" and "2" in two formats become "13" in the first.
      if (written) continue;
      written = true;
      before = current;
      OverrideCharProps(current, result.Format);
      looksOtherwise = current != before;
      replaced.AddFormat(current, before);
      replaced.AddText(result.Text);
      // Goes back to the former format behind the new text, so that the tags still to come apply
      // to what they did before.
      replaced.AddFormat(before, current);
      current = before;
    }
  }
  // Also covers a field whose beginning or end lies outside this content.
  if (from < 0 || to < 0 || complex) return rcComplex;
  if (old == result.Text && !looksOtherwise) return rcSame;
  // An old result without text has no place of its own for the new one, which then goes behind the
  // tags kept.
  if (!written) replaced.AddText(result.Text);
  content.Delete(from, to - from);
  content.Insert(from, replaced);
  return rcReplaced;
}

bool CanUpdateField(const TField& field) {
  // The size is tested first because Type is used as an index.
  return field.Kind == fkField && field.Type < Updatable.size() && (Updatable[field.Type] || RefersToNumber(field));
}

// The chapter in "Figure 8-1". References to the caption keep their text, and so must all of its number: else they
// would lead to another figure.
static bool IsPartOfCaption(TDocLayout& doc, const TField& field) {
  if (!field.IsField(ftStyleRef)) return false;
  // The whole paragraph is searched: one SEQ field anywhere in it makes it a caption.
  const TContent& content = doc.Pars[doc.GetFieldRange(field).Start.Par]->Content;
  return std::any_of(content.begin(), content.end(), [](const TContentItem& item) {
    const TField* other = item.IsTag(tkFieldBegin) ? TField::FromHandle(item.Value) : nullptr;
    return other && other->Kind == fkField && other->GetTypeName() == "SEQ";
  });
}

bool IsComputedElsewhere(TDocLayout& doc, const TField& field) {
  if (field.Kind != fkField) return false;
  const std::string name = field.GetTypeName();
  // A name that starts with "=" is a formula. A REF is in the list above, but not when it asks for
  // a clause number.
  return name.starts_with('=') || (std::ranges::count(Uncomputed, name) && !RefersToNumber(field)) ||
         IsPartOfCaption(doc, field);
}

std::optional<TFieldResult> ComputeFieldResult(TDocLayout& doc, TField& field, const TFieldPlace& place,
                                               TFieldUpdate update) {
  // A new code is computed even in a locked field or a caption, since the old text doesn't belong
  // to it.
  if (update != fuNewCode && (field.Flags & ffLocked || IsPartOfCaption(doc, field))) return std::nullopt;
  return TFieldComputer(doc, field, place, update).Compute();
}

TFieldFlaw FindFieldFlaw(TDocLayout& doc, TField& field) {
  if (field.Kind != fkField || field.Flags & ffLocked) return flNone;
  if (field.IsField(ftRef)) {
    const TField* bookmark = doc.FindBookmark(ParseBookmarkRefField(field.Code).Bookmark);
    // The bookmark alone isn't enough for a clause reference: its paragraph must show a number.
    if (!bookmark || (RefersToNumber(field) && !doc.Pars[bookmark->Start.Par]->HasVisibleListNumber()))
      return flLeadsNowhere;
  }
  if ((field.IsField(ftToc) && !CanRebuildToc(doc, field.Code)) || IsComputedElsewhere(doc, field))
    return flNotComputed;
  if (!CanUpdateField(field)) return flNone;
  const bool reference = field.IsField(ftPageRef) || field.IsField(ftNoteRef) || field.IsField(ftStyleRef);
  const TFieldPlace place{.InHeader = doc.GetStory(doc.GetFieldRange(field).Start.Par) == stHeadersFooters};
  if (reference && !TFieldComputer(doc, field, place, fuRequested).FindsItsTarget()) return flLeadsNowhere;
  return UnderstandsFieldCode(field.Type, field.Code) ? flNone : flNotComputed;
}

void UpdateHeaderFields(TDocLayout& doc, TField& headerFooter, int page) {
  // TFieldPlace counts pages from 1, because 0 there means that no page is given.
  const TFieldPlace place{page + 1, doc.GetPageSection(page), true};
  for (TField* field : doc.CollectFieldsInRange(doc.GetFieldRange(headerFooter))) {
    // ReplaceFieldResult works on the content of one paragraph, so a field that runs over several
    // is passed by.
    if (!CanUpdateField(*field) || field->Start.Par != field->End.Par) continue;
    const int par = field->Start.Par;
    const std::optional<TFieldResult> result = ComputeFieldResult(doc, *field, place);
    if (!result || ReplaceFieldResult(doc.Pars[par]->Content, *field, *result) != rcReplaced) continue;
    doc.Pars[par]->ContentChanged();
    doc.Pars[par]->Spelling.reset();  // its marks stand elsewhere now
    // Done for each replacement at once: a longer or shorter text shifts the fields behind it, and
    // the loop may come to them next.
    doc.FieldsMoved(par, par);
  }
}

void TDocLayout::UpdatePageFieldsForPaint(TField& headerFooter, int page) {
  UpdateHeaderFields(*this, headerFooter, page);
}

bool NeedPageFieldUpdate(TDocLayout& doc) {
  if (!doc.StateFlags[sfPaginated] || !doc.StateFlags[sfPageFieldsStale] || doc.StateFlags[sfFieldUpdateBlocked] ||
      doc.IsDraft()) {
    return false;
  }
  const TFieldTypes perPage = FieldTypes({ftPage, ftSection});  // always right: each page gets them anew
  if (doc.StateFlags[sfHeaderFooterChanged] || doc.HeaderFooterHasFieldTypes(Updatable & ~perPage)) return true;
  // No header field depends on the totals, so the flag is cleared here and the next call can
  // return at its first test.
  doc.StateFlags.reset(sfPageFieldsStale);
  return false;
}

void UpdatePageFields(TDocLayout& doc) {
  // Counting goes through the main text, so it is done only when a header shows words or
  // characters.
  if (doc.HeaderFooterHasFieldTypes(FieldTypes({ftNumWords, ftNumChars}))) {
    const TDocStats stats = CountMainText(doc);
    doc.FieldWords = stats.Words;
    doc.FieldChars = stats.CharsNoSpaces;
  }
  // These totals must be stored before Paginate, as the header fields laid out there read them.
  doc.FieldPageCount = CountTextPages(doc);
  doc.UpdateSectionPages();
  const TFlagScope scope(doc, {sfUseCachedCounts, sfKeepWindowLayout, sfKeepShapeSelection}, {sfCaretActive});
  doc.Paginate(0, INT_MAX - 1);
  // Cleared after the layout, because PageReference may set it again during one, and that would
  // call for another pass.
  doc.StateFlags.reset(sfPageFieldsStale);
  doc.StateFlags.reset(sfHeaderFooterChanged);
}
