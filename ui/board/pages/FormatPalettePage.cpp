// The page of the format palette: its templates as they look, to be applied, added, changed and put in order.
#include <algorithm>

#include "commands/CommandTable.h"
#include "commands/formatting/FormatPalette.h"
#include "commands/text/ToolCommands.h"
#include "foundation/core/Host.h"
#include "foundation/settings/GeneralOptions.h"
#include "foundation/settings/ViewOptions.h"
#include "foundation/text/Encoding.h"
#include "platform/Look.h"
#include "ui/EditCommandIds.h"
#include "ui/FileCommandIds.h"
#include "ui/HelpTopics.h"
#include "ui/ObjectCommandIds.h"
#include "ui/board/BoardList.h"
#include "ui/board/InstallBoard.h"
#include "ui/board/PageControls.h"
#include "ui/dialogs/Dialogs.h"
#include "ui/dialogs/keys/OwnKeyDialog.h"
#include "ui/docwindow/MouseTools.h"
#include "ui/framework/controls/Edits.h"
#include "ui/framework/dialogs/MessageBoxes.h"
#include "ui/framework/dialogs/StringPrompt.h"
#include "ui/framework/viewers/Markup.h"

namespace {

std::vector<TFormatTemplate>& Templates() { return GetFormatPalette().Templates; }

int chosen = 0;  // the commands go by it also while the page isn't shown

// Needs at least one template: with none, the upper bound would be -1, below the lower one. The
// commands that come here therefore test HasTemplates first. The corrected number is also stored,
// so chosen can be used as an index right after a call.
TFormatTemplate& Chosen() {
  chosen = std::clamp(chosen, 0, static_cast<int>(Templates().size()) - 1);
  return Templates()[static_cast<size_t>(chosen)];
}

// Swaps neighbours and lets the choice go along: with 2 chosen and a step of -1, templates 2 and 1
// change places and 1 is chosen. The reference stays valid, as the vector keeps its size. Refresh
// disables the buttons at either end.
void MoveChosen(int step) {
  TFormatTemplate& moved = Chosen();
  chosen += step;
  std::swap(moved, Chosen());
  Host().RequestUIUpdate();
}

// Shows the palette from shown_, a copy that Refresh compares with the real one to see whether the
// list must be filled again. Drawing and hints read the copy, so a row number always fits it;
// choosing, moving and the commands work on the palette itself, by way of chosen.
class TFormatPalettePage : public TBoardPage {
 public:
  explicit TFormatPalettePage(TComponent* owner);
  void Refresh(TDoc& doc) override;
  void LayoutControls(int width, int height) override;

 private:
  void DrawTemplate(const TFormatTemplate& shown, RECT rect);

  TBoardList* const list_ = new TBoardList(this);
  TCheckBox* samples_;
  TSpeedButton *up_, *down_;
  std::vector<TFormatTemplate> shown_;
  // Place of the template that is in the format painter, or the number of templates when none is;
  // -1 makes the first Refresh repaint.
  int inPainter_ = -1;
};

TFormatPalettePage::TFormatPalettePage(TComponent* owner) : TBoardPage(owner) {
  list_->SetParent(this);
  list_->EmptyText = "La palette est vide. Ajoutez-y la mise en forme de la sélection.";
  list_->OnDrawItem = [this](int index, const RECT& rect) { DrawTemplate(shown_[static_cast<size_t>(index)], rect); };
  list_->ItemHint = [this](int index) { return WithoutMarkup(shown_[static_cast<size_t>(index)].Describe()); };
  list_->OnChange = [this](TDoc&) {
    chosen = list_->GetItemIndex();
    Host().RequestUIUpdate();
  };
  list_->OnActivate = [](TDoc& doc) {
    // Chosen mustn't be called on an empty palette, and no command test stands in front of this
    // handler.
    if (!Templates().empty()) Chosen().Use(doc);
    FocusDocument();
  };
  // Goes by the command, so the key asks for the same confirmation.
  list_->OnDelete = [](TDoc&) { ExecuteCommand(cmDeleteFormatTemplate); };
  samples_ = AddCheckBox(*this, "Aperçus", GeneralOptions.FlagsDOn & goPaletteSamples, [](bool on) {
    // Clears the one bit before setting it, which leaves the other options in the word alone.
    GeneralOptions.FlagsDOn = (GeneralOptions.FlagsDOn & ~goPaletteSamples) | (on ? goPaletteSamples : 0u);
    Host().RequestUIUpdate();
  });
  up_ = AddIconButton(*this, cmMoveParagraphsUp, "Monter le modèle sélectionné", [] { MoveChosen(-1); });
  down_ = AddIconButton(*this, cmMoveParagraphsDown, "Descendre le modèle sélectionné", [] { MoveChosen(1); });
}

void TFormatPalettePage::LayoutControls(int, int) {
  TPageLayout layout(*this);
  // The list takes what the rule and the line of controls below it leave.
  layout.Add(list_, layout.GetRoom() - TPageLayout::RuleHeight() - TPageLayout::LineHeight());
  layout.AddRule();
  layout.AddLine({samples_}, {up_, down_});
}

void TFormatPalettePage::Refresh(TDoc&) {
  const int count = static_cast<int>(Templates().size());
  const int inPainter =
      static_cast<int>(std::ranges::find_if(Templates(), &TFormatTemplate::IsInPainter) - Templates().begin());
  // The bold name or accent frame has to move to another row even if the templates themselves are
  // unchanged.
  if (std::exchange(inPainter_, inPainter) != inPainter) list_->Invalidate();
  const int height = samples_->GetChecked() ? LookPixels(40) : FieldHeight(Font);
  // The exchange stands first so that the new height is stored in every case, whatever the
  // templates compare to.
  if (std::exchange(list_->RowHeight, height) != height || shown_ != Templates()) {
    // Five templates where four were shown make the last, number 4, the chosen one.
    if (Templates().size() == shown_.size() + 1) chosen = count - 1;  // one was added
    shown_ = Templates();
    list_->SetCount(count);
  }
  // Gives -1 for an empty palette, which a clamp from 0 to -1 couldn't do. After the last of three
  // is deleted, 2 becomes 1.
  chosen = std::min(std::max(chosen, 0), count - 1);
  if (list_->GetItemIndex() != chosen) {
    list_->SetItemIndex(chosen);
    if (chosen >= 0) list_->ScrollIntoView(chosen);
  }
  // With an empty palette chosen is -1 and both buttons are off.
  up_->SetEnabled(chosen > 0);
  down_->SetEnabled(chosen + 1 < count);
}

void TFormatPalettePage::DrawTemplate(const TFormatTemplate& shown, RECT rect) {
  TCanvas& canvas = list_->Canvas;
  if (shown.Key) {
    const std::u16string key = Utf8ToWide(HotKeyToText(shown.Key));
    RECT place = rect;
    // The key gets its own width and a margin at the right edge, and the name or sample ends where
    // it begins: from a right edge of 200, a key of 50 with a margin of 16 starts at 134.
    rect.right = place.left = rect.right - canvas.TextWidthW(key) - LookPixels(16);
    list_->DrawLabel(place, key, 0, true);
  }
  if (!samples_->GetChecked()) {
    list_->DrawLabel(rect, shown.Name, shown.IsInPainter() ? fsBold : 0);
    return;
  }
  InflateRect(&rect, -LookPixels(6), -LookPixels(4));
  shown.Draw(canvas, rect);
  FillRoundRect(canvas.GetHandle(), rect, 0, CLR_NONE, shown.IsInPainter() ? Look().Accent : Look().Divider);
}

// --- Commands

TDisabledReason WithoutPainter(const TCommandCall&) {
  return GetMouseTool() == mtFormatPainter ? drFormatPainter : Enabled;
}
TDisabledReason HasTemplates(const TCommandCall&) {
  return Templates().empty() ? "la palette de formats est vide" : Enabled;
}
TDisabledReason IsChanged(const TCommandCall&) {
  return GetFormatPalette().IsDefault() ? "la palette de formats par défaut est déjà chargée" : Enabled;
}
TDisabledReason HasSelection(const TCommandCall& call) { return call.Doc().HasSelection() ? Enabled : drNoSelection; }

// Runs the tests from left to right and stops at the first that objects, whose reason is returned.
// The order thus decides what the user reads: with the painter on and the palette empty,
// All<WithoutPainter, HasTemplates> names the painter.
template <TDisabledReason (*... Tests)(const TCommandCall&)>
TDisabledReason All(const TCommandCall& call) {
  TDisabledReason reason = Enabled;
  return (void)(((reason = Tests(call)) == Enabled) && ...), reason;
}

void AddTemplate(const TCommandCall& call) {
  TDoc& doc = call.Doc();
  // Taken before the addition, the size is the index that a template added at the end will have.
  chosen = static_cast<int>(Templates().size());
  // The caret's paragraph format is kept only if the selection spans paragraphs; otherwise the
  // template gets an empty TParFormat.
  GetFormatPalette().AddTemplate(doc.GetCaretCharFormat(),
                                 SpansParagraphs(doc) ? doc.GetCaretParFormat() : TParFormat());
}

void EditTemplate(const TCommandCall& call) {
  // The dialogs work on a copy, so cancelling one, or leaving the name empty, changes nothing in
  // the palette.
  TFormatTemplate edited = Chosen();
  const bool changed = call.Id == cmTemplateFont        ? EditCharFormat(call.Doc(), edited.CharFormat, PartialFormat)
                       : call.Id == cmTemplateParagraph ? EditParFormat(call.Doc(), edited.ParFormat, PartialFormat)
                       : call.Id == cmTemplateName
                           ? PromptForString(edited.Name, {.Title = "Nom du modèle", .HelpContext = htFormatPainter})
                           : ExecuteOwnKeyDialog(edited.Name, edited.Key);
  if (changed && !edited.Name.empty()) Chosen() = edited;
}

void DeleteTemplate(const TCommandCall&) {
  const std::string question =
      "Voulez-vous vraiment supprimer le modèle \"" + WithoutMarkup(WideToUtf8(Chosen().Name)) + "\" ?";
  // chosen is within range here because the question above has called Chosen().
  if (ShowMessageBox(question, bkConfirmation, bbYes | bbNo) == mrYes) Templates().erase(Templates().begin() + chosen);
}

void RestoreDefaults(const TCommandCall&) {
  const char* question = "Voulez-vous rétablir la palette de formats par défaut ? Vos propres modèles seront perdus.";
  if (ShowMessageBox(question, bkConfirmation, bbYes | bbNo) == mrYes) GetFormatPalette().RestoreDefaults();
}

void TogglePainter(const TCommandCall&) {
  if (GetMouseTool() == mtFormatPainter)
    ExecuteCommand(cmNoTool);
  else
    Chosen().LoadPainter();
  FocusDocument();
}

void ApplyTemplate(const TCommandCall& call) {
  Chosen().Apply(call.Doc());
  FocusDocument();
}

}  // namespace

void InstallFormatPalettePage() {
  RegisterPage(pnFormatPalette, NewPage<TFormatPalettePage>,
               {cmAddFormatTemplate, cmPickFormat, cmEditFormatTemplate, cmDeleteFormatTemplate, cmApplyFormatTemplate,
                cmPaintWithTemplate, cmRestoreFormatPalette});
  // cmPaintWithTemplate does without WithoutPainter, since the same command also puts the painter
  // away.
  static const TCommand commands[] = {
      {{cmAddFormatTemplate}, All<WithoutPainter, CanFormatText>, AddTemplate},
      {{cmEditFormatTemplate},
       All<WithoutPainter, HasTemplates>,
       [](const TCommandCall& call) { CommandHost.DropDown(call.Id); }},
      {{cmTemplateFont, cmTemplateParagraph, cmTemplateName, cmTemplateKey},
       All<NeedsText, HasTemplates>,
       EditTemplate},
      {{cmDeleteFormatTemplate}, All<WithoutPainter, HasTemplates>, DeleteTemplate},
      {{cmRestoreFormatPalette}, All<WithoutPainter, IsChanged>, RestoreDefaults},
      {{cmPaintWithTemplate},
       All<HasTemplates, NeedsText>,
       TogglePainter,
       [](const TCommandCall&) { return GetMouseTool() == mtFormatPainter ? csOn : csOff; }},
      {{cmApplyFormatTemplate}, All<WithoutPainter, HasTemplates, CanFormatText, HasSelection>, ApplyTemplate},
  };
  AddCommands(commands);
}
