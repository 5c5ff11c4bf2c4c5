/*
 * Puts the state of a document into the words, hints and pictures that the status bar shows.
 * GetStatusText and GetStatusHint each choose by panel number, and the helpers before them work
 * out the panels that need the layout, the editing time or the size of files. Word and character
 * figures come from the TTextCounter that the caller passes in, so nothing is counted here and
 * they are those of its last completed count. The text and the hint of a panel must agree on what
 * was counted, and on which documents.
 */
#include "shell/statusbar/StatusTexts.h"

#include <cstdlib>

#include "document/layout/PageLines.h"
#include "document/model/StateFlags.h"
#include "foundation/core/DocFormats.h"
#include "foundation/files/Files.h"
#include "foundation/managers/Languages.h"
#include "foundation/settings/ViewOptions.h"
#include "foundation/text/Encoding.h"
#include "foundation/text/NumberText.h"
#include "foundation/text/ShellTexts.h"
#include "foundation/text/Units.h"
#include "proofing/spelling/BackgroundSpelling.h"
#include "shell/documents/DocDispatcher.h"
#include "shell/statusbar/StatusBar.h"
#include "shell/statusbar/TextCounter.h"
#include "ui/docwindow/DocForm.h"
#include "ui/framework/Glyphs.h"

namespace {

std::string Number(int value) { return std::to_string(value); }

// While the pages are being made anew, their last known number stands.
std::string GetPageCountText(const TDoc& doc) {
  // Without finished pages the larger of PageCount and ScreenPageCount is shown. With 5 and 12
  // that is "12", with 15 and 12 it is "15". From 1000 pages on, a count that is still growing
  // past ScreenPageCount reads "1000+".
  constexpr int most = 1000;
  if (doc.StateFlags[sfPaginated]) return Number(doc.PageCount());
  if (doc.PageCount() <= doc.ScreenPageCount) return Number(doc.ScreenPageCount);
  return doc.PageCount() < most ? Number(doc.PageCount()) : Number(most) + "+";
}

std::string GetPageText(TDoc& doc) {
  int section = 0;
  const int count = static_cast<int>(doc.Sections.size());
  // The search below stops at the last section without comparing it, so a section that isn't found
  // gets the last number and the index never runs past the list.
  const TSection* current = doc.GetSection(doc.Caret.Par);
  while (section + 1 < count && doc.Sections[static_cast<size_t>(section)].get() != current) section++;
  const std::string sections = "Sec " + Number(section + 1) + "/" + Number(count);
  if (doc.IsDraft()) return sections;
  // LocatePos gets a copy, and it is the copy's Page that is read below. Pages and sections count
  // from 0 in the code and from 1 on the bar.
  TDocPos caret = doc.Caret;
  doc.LocatePos(caret);
  return "Page " + Number(caret.Page + 1) + "/" + GetPageCountText(doc) + "   " + sections;
}

// The line on its page and the column in the line.
std::string GetLineText(TDoc& doc) {
  TDocPos caret = doc.Caret;
  doc.LocatePos(caret);
  const TPar* par = doc.Pars[caret.Par];
  // The line may lie outside what the paragraph has at present, for example before it is laid out;
  // then the panel stays empty.
  if (caret.Line >= par->Lines.Count()) return {};
  const TLine& line = *par->Lines[caret.Line];
  // The number is then taken from the following line: with the caret in Lines[0], the page is
  // asked for the number of Lines[1].
  const bool dropCap = line.Has(lfDropCapLine) && par->GetLineCount() > 1;  // it stands beside the next lines
  const TPage* page = doc.GetPageOfLine(line);
  if (!page) return {};
  const TStorySet story = StorySet(doc.GetStory(caret.Par));
  int number = TPageLines(*page, story).NumberOf(par->Lines[caret.Line + (dropCap ? 1 : 0)]);
  // Offset counts from the start of the paragraph. At offset 14, in a line whose first character
  // is 10, this gives column 5.
  const std::string column = "Col. " + Number(caret.Offset - line.FirstChar + 1);
  if (!doc.IsDraft()) {
    // The line's top is measured within its box, so it is converted to a height on the page before
    // it is shown.
    const int32_t top = line.Box->GetTwipsOrigin({0, line.Top}, page).y;
    return "à " + FormatMeasurement(top) + "  Li. " + Number(number) + "  " + column;
  }
  for (int before = 0; before < page->PageIndex; before++) number += TPageLines(*doc.Pages[before], story).Count();
  return "Li. " + Number(number) + "   " + column;
}

std::string GetWritingTimeText(const TDoc& doc) {
  // EditingTime is in milliseconds: 3725000 gives 3725 seconds and so "01:02:05". Hours aren't
  // wrapped at 24, and from 100 on they take three digits.
  const auto seconds = static_cast<int>(doc.EditingTime / 1000);
  const auto twoDigits = [](int value) { return (value < 10 ? "0" : "") + Number(value); };
  return twoDigits(seconds / 3600) + ":" + twoDigits(seconds / 60 % 60) + ":" + twoDigits(seconds % 60);
}

// This also keeps EditingTime from being zero where the speed is divided by it.
bool IsSpeedKnown(const TDoc& doc) {
  constexpr int leastTime = 15000;  // milliseconds
  return doc.EditingTime >= leastTime;
}

// Without a target the panel shows its own name. Otherwise 120 words out of 500 read "120 mots sur
// 500". The plural starts at 2 and goes by the absolute value, since Written may be negative: "-1
// mot", but "-3 mots".
std::string GetTargetText(const TDoc& doc, const TTextCounter& counter) {
  constexpr int words = 2;
  const TWritingTarget& target = doc.WritingTarget;
  if (target.Value <= 0) return StatusPanelNames[pnWritingTarget];
  return "   " + Number(counter.Written) + (target.Kind == words ? " mot" : " caractère") +
         (std::abs(counter.Written) < 2 ? "" : "s") + " sur " + Number(target.Value) + "   ";
}

// The size includes the documents that are selected on their bar.
std::string GetSizeText(TDoc& active) {
  TList<TDoc*> docs = DocDispatcher().Selected;
  if (!docs.Contains(&active)) docs.Add(&active);
  // An optional tells "no file at all" from an empty file: the first leaves the panel empty, the
  // second reads 0 octets.
  std::optional<int64_t> total;
  for (const TDoc* doc : docs) {
    // A document that is untitled or was opened as a copy has no file of its own to measure. It
    // gets -1, which is left out of the sum like any other negative size.
    const int64_t size =
        doc->StateFlags[sfUntitled] || doc->StateFlags[sfOpenedAsCopy] ? -1 : GetFileSizeByName(doc->FileName);
    if (size >= 0) total = total.value_or(0) + size;
  }
  return total ? FormatGroupedNumber(*total) + " octets" : "";
}

}  // namespace

// The order of the array is the order of StateIcons, because the index is what is returned. A
// recovered document hides the first icon, so with the format dfCOD it gives 1 and 2.
std::vector<int> ListStateIcons(const TDoc& doc) {
  const bool recovered = doc.StateFlags[sfRecovered];
  const bool shown[] = {doc.StateFlags[sfRecoveryFileOpen] && !recovered, recovered, doc.Format == dfCOD};
  std::vector<int> icons;
  for (int icon = 0; icon < std::ssize(shown); icon++) {
    if (shown[icon]) icons.push_back(icon);
  }
  return icons;
}

// Three pictures take turns while the pass goes through the document.
int GetSpellingGlyph(TDoc& doc) {
  const TSpellingState state = BackgroundSpelling().GetState(doc);
  constexpr int ParsPerPicture = 200;
  // The picture changes every 200 paragraphs: 450 checked ones give 450 / 200 % 3 = 2, the third
  // picture, and 600 start again with the first. The three waiting glyphs must therefore have
  // consecutive numbers.
  if (state == spsRunning) return glSpellingWait1 + BackgroundSpelling().CountCheckedPars() / ParsPerPicture % 3;
  return state == spsNoErrors ? glSpelling : state == spsErrors ? glSpellingErrors : glSpellingOff;
}

bool OffersBookmarks(TDoc& doc) {
  // The index is refreshed before Bookmarks is read, which is why even a hint needs a document
  // that may be changed.
  doc.UpdateFieldIndex();
  return !doc.Bookmarks.IsEmpty() && !doc.EditedField;
}

std::string GetStatusText(TDoc& doc, int panel, const TTextCounter& counter) {
  const TDocStats& counts = counter.Counts;
  switch (panel) {
    case pnPage:
      return GetPageText(doc);
    case pnLine:
      return GetLineText(doc);
    case pnModified:
      return doc.Modified ? StatusPanelNames[pnModified] : "";
    case pnTyping:
      // The typing mode belongs to TDocForm as a whole, so the panel reads the same whichever
      // document is passed.
      return TypingModes[TDocForm::Overtyping];
    case pnLanguage: {
      const int32_t language = doc.GetCaretCharFormat()[cpLanguage];
      // Unset is no language, and must not reach GetLanguageName.
      return language == Unset ? "" : GetLanguageName(language);
    }
    case pnChars:
      return "Car. : " + FormatGroupedNumber(counts.CharsNoSpaces);
    case pnCharsWithSpaces:
      return "Car. : " + FormatGroupedNumber(counts.CharsWithSpaces);
    case pnWords:
      return "Mots : " + FormatGroupedNumber(counts.Words);
    case pnFileSize:
      return GetSizeText(doc);
    case pnWritingTime:
      return GetWritingTimeText(doc);
    case pnWritingSpeed:
      // 600 characters typed in 120000 milliseconds make 300 a minute. The factor is a
      // floating-point number, so the product can't overflow an int; the fraction is cut off.
      return IsSpeedKnown(doc) ? Number(static_cast<int>(doc.TypedChars * 60000.0 / doc.EditingTime)) + " car./min"
                               : "";
    case pnWritingTarget:
      return GetTargetText(doc, counter);
    case pnZoom:
      return Number(doc.Zoom) + "%";
    default:
      return {};
  }
}

std::string GetStatusHint(TDoc& doc, int panel, const TTextCounter& counter) {
  constexpr const char* options = ".\r\rClic droit pour voir les options.";
  constexpr const char* details = ".\r\rCliquez pour voir les statistiques détaillées.";
  const bool several = !DocDispatcher().Selected.IsEmpty();
  // Picks one of three wordings: 0 for the document alone, 1 with documents selected on their bar,
  // 2 for a selection of text. A text selection comes first because TTextCounter then leaves the
  // other documents out.
  const int counted = doc.HasSelection() ? 2 : several;
  switch (panel) {
    case pnPage:
    case pnLine:
      return std::string(StatusPanelNames[panel]) +
             (OffersBookmarks(doc) ? "\r\rClic droit pour atteindre un signet." : "");
    case pnModified:
      return std::string("Modifié/Non modifié") +
             (doc.Modified ? ".\r\rCliquez pour enregistrer les modifications." : "");
    case pnTyping:
      return "Insertion/Refrappe.\r\rCliquez pour changer de mode.";
    case pnLanguage:
      return std::string("Langue actuelle.\r\rCliquez pour la changer") + options;
    case pnSpelling: {
      const TSpellingState state = BackgroundSpelling().GetState(doc);
      // The state is the index into SpellingStates, so that table has to follow the order of
      // TSpellingState.
      return std::string(SpellingStates[state]) +
             (state == spsErrors ? ".\r\rCliquez pour atteindre la faute suivante" : "") + options;
    }
    case pnChars:
      return std::string(CharCountHints[counted]) + details;
    case pnCharsWithSpaces:
      return std::string(CharSpaceCountHints[counted]) + details;
    case pnWords:
      return std::string(WordCountHints[counted]) + details;
    case pnFileSize:
      // Uses several and not counted, since GetSizeText adds the selected documents even when text
      // is selected.
      return std::string(FileSizeHints[several]) + details;
    case pnWritingTime:
      return std::string("Durée d'écriture (Heures:Minutes:Secondes)") + options;
    case pnWritingSpeed:
      return std::string(StatusPanelNames[panel]) +
             (IsSpeedKnown(doc) ? ""
                                : ".\r\rIl vous faut taper plus de texte pour que cette information soit disponible") +
             options;
    case pnWritingTarget: {
      // Written may still hold a figure from before the target was removed, so the warning asks
      // for a target too.
      const bool shrunk = doc.WritingTarget.Value > 0 && counter.Written < 0;
      return std::string(
                 "Objectif d'écriture.\r\rCliquez pour spécifier le nombre de mots ou de caractères que vous voulez "
                 "ajouter à ce document.") +
             (shrunk ? "\r\rAttention ! Vous avez retiré plus de texte que vous n'en avez ajouté après avoir spécifié "
                       "votre objectif d'écriture."
                     : "");
    }
    case pnZoom:
      return "Facteur de zoom.\r\rCliquez pour afficher les options du zoom.";
    case pnIcons: {
      std::string names;
      for (const int icon : ListStateIcons(doc)) names += (names.empty() ? "" : "\r") + std::string(StateIcons[icon]);
      return names;
    }
    default:
      // Any other panel shows its plain name, so panel has to be an index of StatusPanelNames.
      return StatusPanelNames[panel];
  }
}
