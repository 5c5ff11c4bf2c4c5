/*
 * Puts the state of a document into the short French texts and hints of the status bar.
 * GetStatusText is asked for each shown panel at every update and works its answer out anew,
 * except for the counts, which the caller passes in because they are costly. An empty answer makes
 * a left panel vanish. HasStateIcon is shared by the text, the hint and the painting of the icon
 * panel, so that the three agree.
 */
#include "shell/StatusTexts.h"

#include "document/layout/Statistics.h"
#include "formats/Document.h"
#include "foundation/managers/Languages.h"
#include "foundation/settings/Files.h"
#include "foundation/text/Encoding.h"
#include "foundation/text/ShellTexts.h"
#include "foundation/text/Units.h"
#include "shell/StatusBar.h"
#include "ui/docwindow/DocForm.h"

namespace {

std::string Number(int value) { return std::to_string(value); }

std::string GetPageText(TDoc& doc) {
  int section = 0;
  const int count = static_cast<int>(doc.Sections.size());
  const TSection* current = doc.GetSection(doc.Caret.Par);
  while (section + 1 < count && doc.Sections[static_cast<size_t>(section)].get() != current) section++;
  const std::string sections = "Sec " + Number(section + 1) + "/" + Number(count);
  // A draft has no page numbers to show, so the section must do.
  if (doc.IsDraft()) return sections;
  // A copy is located, which leaves the document's own caret as it is.
  TDocPos caret = doc.Caret;
  doc.LocatePos(caret);
  const char* more = doc.StateFlags[sfPaginated] ? "" : "+";  // the rest is still being laid out
  // The caret may stand on a page that PageCount doesn't include yet: on the fifth page with three
  // counted, this gives "5/5+" rather than "5/3+".
  return "Page " + Number(caret.Page + 1) + "/" + Number(std::max(caret.Page + 1, doc.PageCount())) + more + "   " +
         sections;
}

// The line on its page and the column in the line.
std::string GetLineText(TDoc& doc) {
  TDocPos caret = doc.Caret;
  doc.LocatePos(caret);
  const TPar* par = doc.Pars[caret.Par];
  // The paragraph has no such line laid out, so there is no number to give.
  if (caret.Line >= par->Lines.Count()) return {};
  const TLine& line = *par->Lines[caret.Line];
  const TPage* page = doc.GetPageOfLine(line);
  // Right as it stands if the line has no page, since the loop is then skipped and lines count
  // from the start of the paragraph.
  int number = caret.Line + 1;
  // Walks back until a line of another page turns up. With the caret in the third line of its
  // paragraph and the last two of five lines before it on the same page, the number is 3 + 2 = 5.
  for (int before = caret.Par; page && before >= 0; before--) {
    const TList<TLine*>& lines = doc.Pars[before]->Lines;
    const int last = before == caret.Par ? caret.Line : lines.Count() - 1;
    int other = last;
    while (other >= 0 && doc.GetPageOfLine(*lines[other]) == page) other--;
    if (before != caret.Par) number += last - other;
    if (other >= 0) {
      if (before == caret.Par) number = last - other;
      break;
    }
  }
  return "Li. " + Number(number) + "  Col. " + Number(caret.Offset - line.FirstChar + 1);
}

std::string GetSizeText(const TDoc& doc) {
  // -1 stands for a document without a file of its own, whose size would mislead. An empty file
  // still shows "0 octets".
  const int64_t size =
      doc.StateFlags[sfUntitled] || doc.StateFlags[sfOpenedAsCopy] ? -1 : GetFileSizeByName(doc.FileName);
  return size < 0 ? "" : std::to_string(size) + " octets";
}

}  // namespace

// The first two exclude each other: a recovered document shows the second icon even if its
// recovery file is open. Any number above 1 asks for the format.
bool HasStateIcon(const TDoc& doc, int icon) {
  return icon == 0   ? doc.StateFlags[sfRecoveryFileOpen] && !doc.StateFlags[sfRecovered]
         : icon == 1 ? doc.StateFlags[sfRecovered]
                     : doc.Format == dfCOD;
}

std::string GetStatusText(TDoc& doc, int panel, const TDocStats& counts) {
  switch (panel) {
    case pnPage:
      return GetPageText(doc);
    case pnLine:
      return GetLineText(doc);
    case pnModified:
      return doc.Modified ? StatusPanelNames[pnModified] : "";
    case pnTyping:
      return TypingModes[TDocForm::Overtyping];
    case pnIcons: {
      int icons = 0;
      for (int i = 0; i < 3; i++) icons += HasStateIcon(doc, i);
      return std::string(static_cast<size_t>(6 * icons), ' ');  // room for them
    }
    case pnLanguage: {
      const int32_t language = doc.CaretCharFormat[cpLanguage];
      return language == Unset ? "" : GetLanguageName(language);
    }
    case pnChars:
      return "Car. : " + Number(counts.CharsNoSpaces);
    case pnCharsWithSpaces:
      return "Car. : " + Number(counts.CharsWithSpaces);
    case pnWords:
      return "Mots : " + Number(counts.Words);
    case pnFileSize:
      return GetSizeText(doc);
    case pnZoom:
      return Number(doc.Zoom) + "%";
    // Panels that show a picture or the slider; the bar gives them a fixed width.
    default:
      return {};
  }
}

std::string GetStatusHint(const TDoc& doc, int panel) {
  constexpr const char* details = ".\r\rCliquez pour voir les statistiques détaillées.";
  const bool selection = doc.HasSelection();
  switch (panel) {
    case pnModified:
      return doc.Modified ? "Modifié.\r\rCliquez pour enregistrer les modifications." : "Non modifié";
    case pnTyping:
      return "Insertion/Refrappe.\r\rCliquez pour changer de mode.";
    case pnLanguage:
      return "Langue actuelle.\r\rCliquez pour la changer.";
    case pnChars:
      // The texts for a selection stand at index 2, those for the whole document at 0.
      return std::string(CharCountHints[selection ? 2 : 0]) + details;
    case pnCharsWithSpaces:
      return std::string(CharSpaceCountHints[selection ? 2 : 0]) + details;
    case pnWords:
      return std::string(WordCountHints[selection ? 2 : 0]) + details;
    // The file's size has nothing to do with a selection, so the first text always serves.
    case pnFileSize:
      return std::string(FileSizeHints[0]) + details;
    case pnZoom:
      return "Facteur de zoom.\r\rCliquez pour afficher les options du zoom.";
    case pnIcons: {
      std::string names;
      for (int i = 0; i < 3; i++) {
        if (HasStateIcon(doc, i)) names += (names.empty() ? "" : "\r") + std::string(StateIcons[i]);
      }
      return names;
    }
    default:
      // The panel is an index here, so pnNone must be kept out beforehand, as GetPanelHint does.
      return StatusPanelNames[panel];
  }
}
