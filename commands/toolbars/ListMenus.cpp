// The galleries below the buttons for bullets, numbers and outlines.
#include "commands/Commands.h"
#include "commands/formatting/ListCommands.h"
#include "commands/formatting/ListGallery.h"
#include "commands/toolbars/Galleries.h"
#include "document/view/SelectionQueries.h"
#include "formats/Document.h"
#include "platform/Look.h"
#include "ui/ParagraphCommandIds.h"

// The list kind is the distance of call.Command from cmBullets, so these commands must keep the
// order of TListKind, which also indexes sizes.
void AddListGallery(TMenuItem& items, const TDropDownCall& call) {
  constexpr int Rows = 3;
  constexpr SIZE sizes[] = {{70, 60}, {90, 76}, {120, 100}};  // by kind
  const auto kind = TListKind(call.Command - cmBullets);
  const TListGallery& gallery = LoadListGallery();
  const TPar& par = *call.Doc.Pars[GetFirstSelectedPar(call.Doc)];
  const int level = par.GetList() ? par.Format[ppListLevel] : -1;
  // Index -1 is the entry for no list: its pointer is null, and it is current when the first
  // selected paragraph has no list.
  for (int index = -1; index < gallery.Count(kind); index++) {
    const TAutoList* list = index < 0 ? nullptr : &gallery.Get(kind, index);
    const auto paint = [=](TCanvas& canvas, const RECT& picture) { DrawListPreview(canvas, picture, list, level); };
    // The click asks for the target document anew instead of keeping call.Doc, but it does keep
    // list, so the gallery's lists must stay in place while the menu is open.
    const auto apply = [list, command = call.Command] {
      if (IsCommandEnabled(command)) ApplyGalleryList(*GetCommandTargetDoc(), list);
    };
    const bool current = list && par.GetList() ? list->Equals(*par.GetList()) : !list && !par.GetList();
    AddGalleryEntry(items, {{LookPixels(sizes[kind].cx), LookPixels(sizes[kind].cy)}, paint, {}, current, apply});
  }
  ArrangeMenuColumns(items, Rows);
}
