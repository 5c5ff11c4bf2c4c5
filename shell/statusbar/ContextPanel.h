// On the status bar: how often the selected text stands in the document, with a link that selects it everywhere.
#pragma once

#include "ui/framework/viewers/HyperBox.h"

class TDoc;

class TContextPanel : public THyperBox {
 public:
  explicit TContextPanel(TWinControl* statusBar);

  int Describe(const TDoc* doc);  // answers the width that it needs; 0 when it has nothing to say

 private:
  void Follow(int link);

  std::string text_;
};
