// Every heading begins a chapter; then as many chapters as fit are put into one file, those that belong together first.
#include <algorithm>
#include <cstdio>

#include "document/model/SymbolText.h"
#include "formats/interchange/epub/Book.h"
#include "foundation/text/Text.h"

namespace epub {
namespace {

constexpr std::pair<int, std::u16string_view> TitlePages[] = {
    {7, u"Titelblatt"}, {10, u"Título página"}, {12, u"Page de titre"},    {16, u"Titolo pagina"},
    {19, u"Titelblad"}, {20, u"Tittelblad"},    {22, u"Página de título"}, {29, u"Titel siden"}};

// Holds the division while it is being made, for a single call of Run, which moves the chapters
// out at its end. The limit counts positions of the text, as GetParLength does, and not bytes.
class TDivision {
 public:
  TDivision(const TBook& book, int64_t limit) : book_(book), doc_(*book.Doc), limit_(limit) {}

  std::vector<TChapter> Run(const std::u16string& bookTitle) {
    // Each chapter begins right behind the last one and has at least one paragraph, so none is
    // left out or taken twice and the loop comes to its end.
    for (int par = 0; par <= doc_.GetStoryEnd(stMainText); par = chapters_.back().Last + 1) AddChapter(par);
    JoinLoneHeadings();
    JoinWhatFits();
    for (size_t i = 0; i < chapters_.size(); i++) {
      char name[32];
      // The number comes from the chapter's own index, so joined chapters leave gaps: if the
      // second of three is merged, the files are 001.html, 001.html and 003.html. The first
      // chapter is never merged, which keeps i - 1 valid.
      std::snprintf(name, sizeof name, "%.3zu.html", i + 1);
      chapters_[i].File = chapters_[i].Merged ? chapters_[i - 1].File : name;
    }
    // Must come before AddNotes, as chapters of notes may not count here: a text of one chapter
    // with footnotes still takes the book's title.
    if (chapters_[0].Title.empty() && !book_.IsSilent(0))
      chapters_[0].Title = chapters_.size() == 1 ? bookTitle : TitlePage();
    AddNotes();
    if (std::ranges::all_of(chapters_, [](const TChapter& chapter) { return chapter.Title.empty(); })) {
      chapters_[0].Title = bookTitle;
    }
    for (size_t i = 0; i < chapters_.size(); i++) {
      const std::u16string& own = chapters_[i].Title;
      const bool goesOn = i > 0 && chapters_[i].File != "notes.html";  // the notes are those of all chapters
      chapters_[i].PageTitle = !own.empty() ? own : goesOn ? chapters_[i - 1].PageTitle : bookTitle;
    }
    return std::move(chapters_);
  }

 private:
  bool IsHeading(int par) const { return book_.HeadingLevel(par) != BodyText; }
  bool IsWithinTable(int par) const { return doc_.IsInTable(par) && doc_.IsInTable(par - 1); }
  // Inside a table only the first paragraph can fail. The others fit whatever their size, so that
  // the limit doesn't cut a table in two.
  bool Fits(const TChapter& chapter, int par) const {
    return chapter.Size + doc_.GetParLength(par) <= limit_ || IsWithinTable(par);
  }
  void Extend(TChapter& chapter) const { chapter.Size += doc_.GetParLength(++chapter.Last); }
  bool StandsApart(size_t index) const {
    return index == 0 || chapters_[index].Picture || chapters_[index - 1].Picture ||
           book_.ForcesChapter(chapters_[index].First);
  }

  std::u16string TitlePage() const {
    for (const auto& [language, title] : TitlePages) {
      if (language == book_.Language) return std::u16string(title);
    }
    return u"Title page";
  }

  std::u16string HeadingText(int par) const {
    std::u16string number = doc_.Pars[par]->GetListNumberText(),
                   text = GetTextWithSigns(doc_, doc_.GetParRange(par), stPlain);
    TrimSpacesW(number);
    TrimSpacesW(text);
    const bool counted = !number.empty() && !doc_.Pars[par]->GetList()->IsBulletLevel(doc_.Pars[par]->CountedLevel);
    return counted && !text.empty() ? number + u" " + text : text;
  }

  // The first paragraph is taken whatever its size. A chapter that begins only because the limit
  // was reached has no title; Run lets it inherit the page title of the one before.
  void AddChapter(int first) {
    const int end = doc_.GetStoryEnd(stMainText);
    TChapter chapter{first, first, doc_.GetParLength(first)};
    if (IsHeading(first)) chapter.Title = HeadingText(first);
    if (first < end && book_.IsSilent(first) && book_.IsFullPagePicture(first + 1)) Extend(chapter);
    chapter.Picture = book_.IsFullPagePicture(chapter.Last);
    for (int next = chapter.Last + 1; !chapter.Picture && next <= end; next++) {
      if (!Fits(chapter, next) || book_.IsFullPagePicture(next) || book_.ForcesChapter(next)) break;
      if (IsHeading(next) && !IsWithinTable(next)) break;
      Extend(chapter);
    }
    chapters_.push_back(std::move(chapter));
  }

  // A heading stays with the lower one that follows it at once.
  void JoinLoneHeadings() {
    for (size_t i = 1; i < chapters_.size(); i++) {
      const int first = chapters_[i].First;
      // A level 2 heading right behind one of level 1 joins it; right behind another of level 2 it
      // doesn't. The limit isn't asked here.
      chapters_[i].Merged =
          !StandsApart(i) && IsHeading(first) && book_.HeadingLevel(first - 1) < book_.HeadingLevel(first);
    }
  }

  // If each run of chapters between those that stand apart is within the limit, each run becomes
  // one file. Otherwise files are filled in order: with a limit of 100 and headed chapters of 60,
  // 30 and 40, the second joins the first (90), and the third begins a new file (130 would be too
  // much).
  void JoinWhatFits() {
    bool allFit = true;
    int64_t size = 0;
    for (size_t i = 0; i < chapters_.size(); i++) {
      size = (StandsApart(i) ? 0 : size) + chapters_[i].Size;
      allFit &= size <= limit_;
    }
    bool underHeading = false;
    for (size_t i = 0; i < chapters_.size(); i++) {
      TChapter& chapter = chapters_[i];
      const int level = book_.HeadingLevel(chapter.First);
      const bool follows = underHeading && level > 0 && level != BodyText && size + chapter.Size <= limit_;
      chapter.Merged |= !StandsApart(i) && (allFit || follows);
      size = (chapter.Merged ? size : 0) + chapter.Size;
      // Tells of the chapter that opened the file, not of the last one joined to it.
      if (!chapter.Merged) underHeading = level != BodyText;
    }
  }

  // Headings at the very end of the text are those of the notes.
  void AddNotes() {
    const int first = doc_.GetStoryStart(stFootnotes), end = doc_.GetStoryEnd(stEndnotes);
    const TChapter& last = chapters_.back();
    // A merged last chapter shares its file with others and can't be renamed for the notes.
    bool headed = !last.Merged && chapters_.size() > 1;
    for (int par = last.First; par <= last.Last; par++) headed &= IsHeading(par);
    for (int par = first, number = 1; par <= end; par = chapters_.back().Last + 1, number++) {
      // An empty chapter, which Extend fills. When the headings are used instead, Extend goes on
      // from the last paragraph of the text, so the notes must follow it directly.
      if (number > 1 || !headed) chapters_.push_back({par, par - 1});
      TChapter& notes = chapters_.back();
      notes.File = "notes" + (number > 1 ? std::to_string(number) : "") + ".html";
      do Extend(notes);
      while (notes.Last < end && Fits(notes, notes.Last + 1));
    }
  }

  const TBook& book_;
  TDoc& doc_;
  const int64_t limit_;
  std::vector<TChapter> chapters_;
};

}  // namespace

std::vector<TChapter> DivideIntoChapters(const TBook& book, int64_t limit, const std::u16string& bookTitle) {
  return TDivision(book, limit).Run(bookTitle);
}

}  // namespace epub
