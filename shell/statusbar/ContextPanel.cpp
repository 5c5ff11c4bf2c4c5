/*
 * Shows the active document's occurrence count as a line of links on the status bar and carries
 * out clicks on them. The bar calls Describe, which sets a new caption when the text differs from
 * the last one and answers the width it needs; 0 tells the bar to hide the panel. A click comes
 * back through OnLinkClick to Follow, which looks up the active document anew, acts on it and asks
 * the main form for an update.
 */
#include "shell/statusbar/ContextPanel.h"

#include "commands/Commands.h"
#include "foundation/settings/EditOptions.h"
#include "foundation/text/NumberText.h"
#include "platform/Look.h"
#include "shell/documents/DocDispatcher.h"
#include "shell/window/MainForm.h"
#include "ui/HelpCommandIds.h"
#include "ui/HelpTopics.h"
#include "ui/board/BoardText.h"
#include "ui/framework/Glyphs.h"
#include "ui/framework/Host.h"
#include "ui/framework/controls/Labels.h"

namespace {

enum TLink { lnSelect = 1, lnOptions, lnHelp, lnClose };

constexpr int TicksBeforeShown = 3;  // a count that ends sooner shows only its result

// An empty answer means that there is nothing to show: a finished count of one or none, a running
// count still below TicksBeforeShown, or a document with find highlights or in print preview.
std::string DescribeCount(const TDoc& doc) {
  const TOccurrenceCount& count = doc.OccurrenceCount;
  const bool running = count.State == TOccurrenceCount::Counting && count.Ticks >= TicksBeforeShown;
  const bool finished = count.State == TOccurrenceCount::Finished && count.Count() > 1;
  if ((!running && !finished) || doc.IsFindHighlightActive() || doc.PrintPreview) return {};
  // The dots cycle with the ticks: tick 3 gives one, tick 4 two, tick 5 three and tick 6 one
  // again.
  const std::string dots = running ? std::string(static_cast<size_t>(1 + count.Ticks % 3), '.') : "";
  const std::string number =
      Bold(FormatGroupedNumber(count.Count()) + dots) + (count.Count() > 1 ? " occurrences" : " occurrence");
  std::string text = (doc.EditedField ? "L'en-tête/pied de page actif contient " : "Ce document contient ") +
                     (finished ? MakeLinkText(lnSelect, number) : number) + " du texte sélectionné. ";
  for (const auto& [link, glyph] : {std::pair(lnOptions, glOptions), {lnHelp, glHelp}, {lnClose, glClose}}) {
    text += ' ' + MakeLinkText(link, MakeNumberMark(hmGlyph, glyph));
  }
  return text;
}

}  // namespace

TContextPanel::TContextPanel(TWinControl* statusBar) : THyperBox(statusBar) {
  Framed = Wraps = false;
  TopMargin = 0;
  Hide();
  SetParent(statusBar);
  OnLinkClick = [this](const THyperBoxHLink& link, POINT, bool) { Follow(link.Id); };
  OnLinkHint = [](THintInfo& hint, int link, int) {
    const std::string enter =
        EditOptions.Flags & eoEnterSelectsOccurrences ? "\r\rVous pouvez aussi appuyer sur la touche Entrée." : "";
    const std::string hints[] = {"Cliquez pour sélectionner toutes les occurrences." + enter, "Options",
                                 GetCommandHint(cmHelpContents), "Fermer"};
    // The links are numbered from lnSelect on, so the hints must stand in the order of TLink.
    hint.HintText = hints[link - lnSelect];
    hint.PlaceAbove = true;
  };
  OnHotChange = [this](TComponent*) {
    TDoc* doc = ActiveDocument();
    if (!doc) return;
    // Only the select link previews; moving to another link or off the panel cancels the preview.
    const bool previews = GetHotLink() && GetHotLink()->Id == lnSelect && EditOptions.Flags & eoPreviewOccurrences;
    if (previews)
      doc->StartPreview(doc->OccurrenceCount.Found);
    else
      doc->CancelPreview();
  };
}

int TContextPanel::Describe(const TDoc* doc) {
  // Set on each call, even when the text stays, so that a change of Look reaches the panel.
  SetColor(MixColors(Look().Window, Look().Accent, 24));
  std::string text = doc ? DescribeCount(*doc) : "";
  if (text != text_) {
    LineSpacing = std::max(0, GetParent()->GetHeight() - Look().Line - MeasureCaption(Font, u"A").cy);
    SetCaption(text_ = std::move(text));
  }
  return text_.empty() ? 0 : GetMaxLineWidth() + 2 * TextMargin;
}

void TContextPanel::Follow(int link) {
  TDoc* doc = ActiveDocument();
  if (!doc) return;
  if (link == lnSelect) doc->SelectOccurrences();
  if (link == lnHelp) InterfaceHost().ShowHelpTopic(htOccurrences);
  if (link == lnClose) doc->ClearOccurrences();
  if (link == lnOptions) {
    POINT mouse;
    GetCursorPos(&mouse);
    // The menu opens at the mouse's x but at the panel's lower edge, wherever in the panel the
    // click fell.
    MainForm().EnsurePopupMenu("SELINSTANCES").Popup(mouse.x, ClientToScreen({0, GetHeight()}).y);
  }
  MainForm().RequestUpdate();
}
