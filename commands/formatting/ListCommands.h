// What menus and dialogs share with the commands on lists.
#pragma once

#include <functional>
#include <memory>
#include <string_view>

class TAutoList;
class TDoc;
class TParFormat;
struct TListLevel;
struct TStyleChange;

// True when the selected paragraphs may be given a list by hand; else the user was offered to change their style.
bool CheckStyleControlledList(TDoc& doc);
// The list with the indents that its paragraphs really have: those that are selected, or all.
std::unique_ptr<TAutoList> CopyAsUsed(TDoc& doc, const TAutoList& list);

// Gives the selected paragraphs that format, or takes them out of their lists (null). Where a style rules their list,
// it offers to change the style instead.
void ApplyGalleryList(TDoc& doc, const TAutoList* definition);

// The list dialog for a style of a working copy of the document's styles. A changed list is a new one, which takes the
// place of the old one in all of these styles: so the document's own stay as they are. False when nothing changed.
// newName: the style is about to be called so.
bool EditStyleList(TDoc& doc, TStyleChange& change, int style, std::u16string_view newName = {});
// The dialog for the list of a style, given by the room of the dialogs. Null for no list.
extern std::function<bool(TDoc& doc, std::u16string_view style, std::unique_ptr<TAutoList>& list, int& level)>
    AskStyleList;

// The indents that are asked for a style with a list are those of its level, and are taken out of the request.
void IndentStyleList(TStyleChange& change, int style, TParFormat& request);

bool ChooseBulletPicture(TDoc& doc, TListLevel& level);
