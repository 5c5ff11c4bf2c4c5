/*
 * Lets styles outlive the document they come from: one function gives them copies of their lists
 * in another document, the other takes the lists off.
 */
#include "editing/formatting/ForeignStyles.h"

#include <map>

#include "document/model/DocModel.h"

TStyleList WithOwnLists(TDocModel& doc, const TStyleList& foreign) {
  TStyleList styles = foreign;
  std::map<const TAutoList*, TAutoList*> copies;
  for (int i = 0; i < styles.Count(); i++) {
    if (!styles[i]->HasList()) continue;
    const TAutoList* list = TAutoList::FromHandle(static_cast<uint32_t>(styles[i]->ParFormat[ppList]));
    // Styles that shared a list share its one copy, too. Where the handle leads to none, the style
    // ends with 0.
    TAutoList*& copy = copies[list];
    if (list && !copy) (copy = doc.NewAutoList())->AssignWithPictures(*list, doc);
    styles[i]->ParFormat.Set(ppList, copy ? static_cast<int32_t>(copy->Handle()) : 0);
  }
  return styles;
}

TStyleList WithoutLists(TStyleList foreign) {
  for (int i = 0; i < foreign.Count(); i++) {
    foreign[i]->ParFormat.Set(ppList, 0);
    foreign[i]->ParFormat.Set(ppListLevel, Unset);
  }
  return foreign;
}
