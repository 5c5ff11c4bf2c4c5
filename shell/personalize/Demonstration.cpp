/*
 * Draws red frames round controls of the main window and types a sentence into documents opened
 * for the purpose. Blink hangs a painter on each control and EndBlink takes it off. MakeDocuments
 * fills docs_, whose last entry gets the text, and End closes them. A pointer in docs_ is looked
 * up in the dispatcher before it is followed.
 */
#include "shell/personalize/Demonstration.h"

#include "editing/Actions.h"
#include "foundation/core/DocFormats.h"
#include "foundation/settings/Options.h"
#include "foundation/sounds/SoundManager.h"
#include "platform/Look.h"
#include "shell/documents/DocDispatcher.h"
#include "ui/docwindow/TypingSounds.h"

namespace {

constexpr int WantedDocuments = 10;
constexpr std::u16string_view Sentence = u"Lorem ipsum dolor sit amet, consectetur adipiscing elit.";

// Paints on the control itself or on one within it, whichever has just been painted.
void PaintWizardFrame(TWinControl& control, TWinControl& painted, HDC dc) {
  constexpr COLORREF red = 0x0000FF;
  POINT corner{};
  // The DC belongs to the window just painted, so the corner is mapped into its coordinates: a
  // child at (10, 5) sees the frame begin at (-10, -5) and draws just its own part of it.
  MapWindowPoints(control.GetHandle(), painted.GetHandle(), &corner, 1);
  RECT frame = control.GetClientRect();
  OffsetRect(&frame, corner.x, corner.y);
  const HBRUSH brush = CreateSolidBrush(red);
  for (int ring = LookPixels(3); ring > 0; ring--) {
    FrameRect(dc, &frame, brush);
    InflateRect(&frame, -1, -1);
  }
  DeleteObject(brush);
}

void Redraw(TWinControl& control) {
  if (control.HandleAllocated())
    RedrawWindow(control.ExistingHandle(), nullptr, nullptr, RDW_INVALIDATE | RDW_ERASE | RDW_ALLCHILDREN);
}

}  // namespace

void TDemonstration::Blink(const std::vector<TWinControl*>& controls) {
  // A call while frames stand only removes them, so calling this at regular times makes them
  // blink.
  if (!framed_.empty()) return EndBlink();
  for (TWinControl* control : controls) {
    if (!control || !control->GetVisible()) continue;
    control->OnAfterPaint = [control](TWinControl* painted, HDC dc) { PaintWizardFrame(*control, *painted, dc); };
    Redraw(*control);
    framed_.push_back(control);
  }
}

void TDemonstration::EndBlink() {
  for (TWinControl* control : std::exchange(framed_, {})) {
    control->OnAfterPaint = nullptr;
    Redraw(*control);
  }
}

void TDemonstration::MakeDocuments(bool atLeastOne) {
  const TMuteScope mute;
  TDocDispatcher& documents = DocDispatcher();
  if (docs_.empty()) nextNumber_ = GlobalOptions.NewDocIndex;
  // The limit is worked out anew on each turn. With twelve documents open, none of them from here,
  // atLeastOne lets one more be made; docs_ is then no longer empty, the limit falls back to ten
  // and the loop ends.
  while (documents.Docs.Count() < (atLeastOne && docs_.empty() ? documents.MaxDocuments : WantedDocuments)) {
    GlobalOptions.ViewMode = vmPageLayout;
    TDoc* doc = documents.NewDocument(dfRTF);
    if (!doc) break;
    docs_.push_back(doc);
  }
}

TDoc* TDemonstration::TypingDocument() const {
  return !docs_.empty() && DocDispatcher().Docs.Contains(docs_.back()) ? docs_.back() : nullptr;
}

// The document never counts as modified: nothing asks about it, and no recovery copy is made of it.
void TDemonstration::ApplyDemoFont(const TCharFormat& font) {
  font_ = font;
  TDoc* doc = TypingDocument();
  if (!doc) return;
  TCharFormat format = font;
  format[cpLanguage] = NoProofing;
  doc->Do.FormatFont(TCompoundFragment(doc->GetMainTextRange()), format);
  doc->SelectionChanged();
  doc->SetModified(false);
}

void TDemonstration::TypeNextCharacter() {
  TDoc* doc = TypingDocument();
  if (!doc) return;
  if (typed_ == Sentence.size()) return EraseText();
  if (typed_ == 0) ApplyDemoFont(font_);
  PlayTypingSounds(*doc, Sentence[typed_], false);
  doc->Do.TypeText(Sentence.substr(typed_++, 1));
  doc->SetModified(false);
}

void TDemonstration::EraseText() {
  TDoc* doc = TypingDocument();
  // The count returns to zero even when the document is gone, so typing begins again with the
  // first character.
  if (!std::exchange(typed_, 0) || !doc) return;
  doc->UndoAll();
  doc->SetModified(false);
}

void TDemonstration::End() {
  EndBlink();
  if (docs_.empty()) return;
  const TMuteScope mute;
  for (; !docs_.empty(); docs_.pop_back()) {
    if (DocDispatcher().Docs.Contains(docs_.back())) DocDispatcher().Unregister(*docs_.back());
  }
  GlobalOptions.NewDocIndex = nextNumber_;
}
