// The window of the help: the contents as a tree, and a page beside it. It stays usable while a dialog is open.
#pragma once

#include "ui/dialogs/OnlyForm.h"
#include "ui/framework/controls/TreeView.h"
#include "ui/framework/forms/Forms.h"

class THelpWindow : public TForm, public TOnlyForm<THelpWindow> {
 public:
  THelpWindow();
  void ShowPage(int page);  // by its index (HelpPages.h), which is also its key in the tree

  TTreeViewEx* const Contents = new TTreeViewEx(this);
  THyperBox* const Page = new THyperBox(this);

 private:
  bool PreviewChildKey(TControl* child, TWndMessage& message) override;
  void Dispatch(TWndMessage& message) override;
  void PlaceParts();
  void RestorePlacement();
  void SavePlacement();

  THyperBox* const title_ = new THyperBox(this);
};

// Nothing happens for a topic that doesn't exist. A page that is missing is looked for on the site.
void ShowHelpTopic(int topic);
void AddHelpCommands();
