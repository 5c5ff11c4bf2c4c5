// The answers that commands give to the rooms below them: keys, pictures and context menus. The shell derives its own
// hosts from these and adds the rest.
#pragma once

#include "ui/docwindow/DocFormHost.h"
#include "ui/framework/Host.h"

struct TCommandInterfaceHost : TInterfaceHost {
  bool HandleHotKey(TWinControl& control, TWndMessage& message) override;
  bool IsChordPrefix(uint32_t keyWord) override;
  bool DrawCommandImage(TCanvas& canvas, const RECT& box, int imageIndex, bool enabled) override;
  void PrepareCommandMenu(TPopupMenu& menu) override;
};

struct TCommandDocFormHost : TDocFormHost {
  bool RunCommand(int command) override;
  bool RunParamCommand(int command, int value) override;
  bool IsCustomizing() override;
  std::unique_ptr<DataObject> OfferSelection(TDoc& doc) override;
  TDropKind InspectDrop(DataObject& data) override;
  void InsertDropped(TDoc& doc, DataObject& data, bool asLinks) override;
  bool IsCommandEnabled(int command) override;
  std::string GetCommandHint(int command) override;
  bool CheckOwnList(TDoc& doc) override;
  void PickFormat(const TCharFormat& format) override;
  void ShowContextMenu(TDocForm& form, const std::vector<std::string_view>& menus, POINT screen,
                       const RECT* avoid) override;

 protected:
  static std::vector<TPopupMenu*> LoadContextMenus(const std::vector<std::string_view>& names);  // null for a line
};
