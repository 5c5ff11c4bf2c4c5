// The dialog that finds and replaces. It holds the search, also while it is hidden: keys and menus repeat it from here.
#pragma once

#include <array>
#include <optional>

#include "proofing/SavedSearches.h"
#include "proofing/SearchScope.h"
#include "ui/dialogs/OnlyForm.h"
#include "ui/framework/forms/PopupForms.h"

class TDoc;
class TDocEditing;

enum TFindSide : int { fsFind, fsReplace };

// The first ones are in the order of their commands.
enum TFindAction : int { faFindNext, faReplaceNext, faRepeat, faReplaceFollowing, faReplaceAll, faFindPrevious };

class TFindReplaceForm : public TFloatingNonModalForm, public TOnlyForm<TFindReplaceForm> {
 public:
  TFindReplaceForm();

  void ShowSide(TFindSide side);  // shows it, with the focus where Begin wants it
  // Takes the selected words as what to look for, unless the user is already at work in `fields`. Returns the side to
  // type in next: the replacement only when what it replaces was typed or selected.
  TFindSide Begin(TDoc* doc, TFindSide side, const TWinControl& fields);
  std::u16string GetText(TFindSide side) const { return texts_[side]->GetTextW(); }
  void SetText(TFindSide side, std::u16string_view text) { texts_[side]->SetTextW(text); }
  void TakeTexts(bool replacing);             // into Criteria and the histories
  void TakeClipboard(TSearch& search) const;  // if the replacement holds it
  void RunAction(TFindAction action);
  TSavedSearch GetSearch() const;  // as it is typed now
  void RunSearch(const TSavedSearch& search);

  std::array<TSearchCriteria, 2> Criteria;  // by TFindSide; the texts are those of the last action
  void ShowOptions();                       // after a change of Criteria, or of FindReplaceOptions

 protected:
  void Dispatch(TWndMessage& message) override;

 private:
  TButton* AddButton(std::string_view caption, std::function<void(TButton&)> click);
  TCheckBox* AddOption(std::string_view caption, TFindFlag flag);
  void ArrangeControls();
  int GetMostHeight() const;
  void FitScreenAgain();
  void ShowFormats();
  void ShowFormatMenu(TButton& button);
  void ShowCodeMenu(TButton& button);
  void ShowSavedMenu(TButton& button);
  void Tell(const std::string& text, bool important);
  bool ChooseScope(TDocEditing& doc);
  bool Finish(TSearch& search);  // false when the user has stopped it
  void GoToNext(TDocEditing& doc, const TSearch& search, bool forward);

  std::array<TComboBox*, 2> texts_;
  std::array<TLabel*, 2> formats_;
  std::vector<std::pair<TCheckBox*, TFindFlag>> options_;
  TCheckBox* inSelection_;
  std::vector<TLayout> upperRow_;
  std::array<std::vector<TControl*>, 2> extras_;  // check boxes and buttons, hidden while the dialog is reduced
  TButton* reduce_;
  int arrangedFor_ = 0;  // what GetMostHeight answered then
  std::optional<TSearchScope> scope_;
  TLabel* status_;
  TFindSide side_ = fsFind;  // that was typed in last
  TFindAction lastAction_ = faFindNext;
};

std::string DescribeCriteria(const TSearchCriteria& criteria);  // but for the text
// What was found and not replaced was left alone, because something would have been lost with it.
std::string TellReplacements(int count, int found, int documents = 1);

// With eoFindPanelFirst, the page of the control board takes the dialog's place.
extern std::function<bool(TFindSide side)> ShowFindPage;  // false when it can't show

// Where replacements go: the document in front, or those that the board's page says while it shows.
extern std::function<std::vector<TDoc*>()> GetSearchedDocuments;

void AddFindCommands();
