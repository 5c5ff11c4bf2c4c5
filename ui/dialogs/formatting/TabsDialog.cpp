// The dialog of tab stops: a paragraph's own, and the distance of the document's default ones.
#include "editing/formatting/ParRuns.h"
#include "formats/Document.h"
#include "foundation/graphics/ScreenMeasures.h"
#include "foundation/managers/Tabs.h"
#include "foundation/text/Units.h"
#include "ui/HelpTopics.h"
#include "ui/dialogs/Dialogs.h"
#include "ui/dialogs/formatting/FormatFields.h"

namespace {

// In twips: from three quarters of a point to 22 inches. The same limits hold for a stop and for
// the default distance.
constexpr int32_t MinPosition = 15, MaxPosition = 31680;

// Edits a copy of the stops. TabManager gets a table only when GetTable is called after a change,
// so a cancelled dialog adds none.
class TTabsForm : public TStdDlgForm {
 public:
  TTabsForm(int32_t interval, int table, int32_t shownStop);
  int32_t GetInterval() const { return interval_->GetTwips(); }
  // Without a change the given table is returned, Unset included; that is how EditTabsOfText knows
  // that differing stops were left alone.
  int GetTable() const { return changed_ ? TabManager->AddTable(stops_) : given_; }
  const TTabTable& GetStops() const { return stops_; }
  bool IsCleared() const { return cleared_; }

 protected:
  void DlgButtonClick(TComponent* sender, int button) override;

 private:
  TButton* AddButton(const char* caption, std::function<void()> action);
  void FillList(int32_t select);
  void ShowStop();
  void SetStop();
  std::pair<int, int> GetChoices() const { return {kind_->GetItemIndex(), leader_->GetItemIndex()}; }

  const int given_;
  TTabTable stops_;
  bool changed_ = false;
  // Stays true when new stops are set afterwards: these then replace the old stops instead of
  // joining them.
  bool cleared_ = false;       // whatever there was
  bool typed_ = false;         // the position, which is not in the list yet
  std::pair<int, int> shown_;  // kind and leader of the chosen stop, or those that were offered
  TLengthEdit *position_, *interval_;
  TListBox* list_;
  TChoiceBox *kind_, *leader_;
};

TTabsForm::TTabsForm(int32_t interval, int table, int32_t shownStop) : given_(table) {
  HelpContext = htTabs;
  SetCaption("Tabulations");
  // Unset means that the paragraphs differ, and the list then starts empty.
  if (table != Unset) stops_ = TabManager->GetTable(table);
  position_ = new TLengthEdit(this, 720, MinPosition, MaxPosition);
  list_ = new TListBox(this);
  list_->SetSize(ScaleDialogUnit(130), ScaleDialogUnit(120));
  list_->OnClick = [this](TComponent*) { ShowStop(); };
  kind_ = new TChoiceBox(this, {"À gauche", "Centrée", "À droite", "Décimale", "Barre"}, tkLeft);
  leader_ = new TChoiceBox(this, {"Aucun", "Points .....", "Tirets -----", "Trait ____"}, 0);
  interval_ = new TLengthEdit(this, interval, MinPosition, MaxPosition);
  auto* set = AddButton("&Définir", [this] { SetStop(); });
  auto* remove = AddButton("&Supprimer", [this] {
    if (list_->GetItemIndex() < 0) return;
    stops_.DeleteStopAt(static_cast<int32_t>(list_->GetSelectedObject()));
    changed_ = true;
    FillList(0);
  });
  auto* clear = AddButton("Supprimer &tout", [this] {
    stops_.Clear();
    changed_ = cleared_ = true;
    FillList(0);
  });
  interval_->SetEnabled(interval != Unset);  // a style has none
  Arrange(InColumn(
      {InRow({InColumn({Label("&Position :"), position_, list_}),
              InColumn({Label("&Alignement :"), kind_, Label("Points de s&uite :"), leader_, set, remove, clear})}),
       InRow({Label("Tabulations par dé&faut tous les :"), interval_})}));
  // The stop asked for comes first, then the leftmost one.
  FillList(shownStop != Unset ? shownStop : stops_.Count() ? stops_[0].Position : 0);
  SetActiveControl(position_);
  // Set only after the first filling, so that the position offered at the start doesn't count as
  // typed.
  position_->OnValChange = [this](TComponent*) { typed_ = true; };
  // A new kind or leader goes at once into a stop that exists. For a position not yet in the list
  // it waits for the button or for OK.
  kind_->OnChange = leader_->OnChange = [this](TComponent*) {
    if (position_->IsValid() && stops_.IndexOfPos(position_->GetTwips()) >= 0) SetStop();
  };
}

TButton* TTabsForm::AddButton(const char* caption, std::function<void()> action) {
  auto* button = new TButton(this);
  button->SetCaption(caption);
  button->SetSize(ScaleDialogUnit(120), ScaleDialogUnit(25));
  button->OnClick = [action = std::move(action)](TComponent*) { action(); };
  return button;
}

// Sorts before it lists. Rows carry their position in twips, so a stop is found by that and not by
// its formatted text.
void TTabsForm::FillList(int32_t select) {
  stops_.SortStops();
  list_->Items.Clear();
  for (const TTabStop& stop : stops_) list_->Items.AddObject(FormatMeasurement(stop.Position), stop.Position);
  list_->SelectObject(select);
  ShowStop();
}

void TTabsForm::ShowStop() {
  const int index =
      list_->GetItemIndex() < 0 ? -1 : stops_.IndexOfPos(static_cast<int32_t>(list_->GetSelectedObject()));
  if (index >= 0) {
    const TTabStop& stop = stops_[index];
    position_->SetTwips(stop.Position);
    // A kind or leader without a caption leaves its box with nothing chosen, which SetStop takes
    // as "don't change".
    kind_->SetItemIndex(stop.Kind <= tkBar ? stop.Kind : -1);
    leader_->SetItemIndex(stop.Leader < 4 ? stop.Leader : -1);
  }
  // Reset after the fields are filled, as filling them may itself set it.
  typed_ = false;
  shown_ = GetChoices();
}

// What the two lists can't name stays as it was.
void TTabsForm::SetStop() {
  if (!position_->Validate()) return;
  const int32_t position = position_->GetTwips();
  TTabStop stop{position};
  // An existing stop is the starting point, so a kind or leader that the boxes can't show
  // survives.
  if (const int index = stops_.IndexOfPos(position); index >= 0) stop = stops_[index];
  if (kind_->GetItemIndex() >= 0) stop.Kind = static_cast<TTabKind>(kind_->GetItemIndex());
  if (leader_->GetItemIndex() >= 0) stop.Leader = static_cast<uint8_t>(leader_->GetItemIndex());
  // The old stop goes first, so that there are never two at one position.
  stops_.DeleteStopAt(position);
  stops_.AddStop(stop);
  changed_ = true;
  FillList(position);
}

// What was typed or chosen and not yet set is meant too.
void TTabsForm::DlgButtonClick(TComponent*, int button) {
  // Typing a position and pressing OK is enough to set it. If neither the position nor a choice
  // was touched, the offered 720 doesn't become a stop; an invalid position is passed over.
  if (button == dbOk && (typed_ || GetChoices() != shown_) && position_->IsValid()) SetStop();
}

}  // namespace

// Interval and table are written only on OK.
bool EditTabs(TDoc&, int32_t& interval, int& tabTable, int32_t shownStop) {
  TTabsForm form(interval, tabTable, shownStop);
  if (form.ShowModal() != mrOk) return false;
  interval = form.GetInterval();
  tabTable = form.GetTable();
  return true;
}

// Paragraphs with different stops keep them, unless all were to go.
bool EditTabsOfText(TDoc& doc, int32_t& interval, int& tabTable, int32_t shownStop) {
  // With one common table the result can simply replace it; only differing paragraphs need what
  // follows.
  if (tabTable != Unset) return EditTabs(doc, interval, tabTable, shownStop);
  TTabsForm form(interval, tabTable, shownStop);
  if (form.ShowModal() != mrOk) return false;
  interval = form.GetInterval();
  tabTable = form.GetTable();
  // With no stop changed, or with all cleared, one result fits all paragraphs, and the caller
  // applies it together with the interval.
  if (tabTable == Unset || form.IsCleared()) return true;
  // Here the new stops are added to those of the paragraphs. The answer is false although OK was
  // pressed, so that the caller doesn't put one table over them all.
  AddTabStops(doc, form.GetStops(), interval);
  return false;  // nothing is left to do
}
