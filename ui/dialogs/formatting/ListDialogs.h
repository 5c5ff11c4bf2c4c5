// The dialogs of lists, drop caps and page numbers; see CommandHost.h for what they are given.
#pragma once

#include <memory>
#include <string_view>

class TAutoList;
class TDoc;
struct TDropCapRequest;
struct TListLevel;
struct TPageNumbering;
struct TPageNumberPlace;

bool ExecuteListDialog(TDoc& doc, std::string_view title, std::unique_ptr<TAutoList>& list, int& level,
                       bool* wholeList);
bool ExecuteStyleListDialog(TDoc& doc, std::u16string_view style, std::unique_ptr<TAutoList>& list, int& level);
bool ChooseBulletSymbol(TListLevel& level);
bool ChooseSymbolOf(TListLevel& level, std::string_view title);  // the same for another mark than a bullet
bool ExecuteDropCapDialog(TDropCapRequest& request, std::u16string_view letters);
bool ExecutePageNumberDialog(TPageNumberPlace& place);
bool ExecutePageNumFormatDialog(TPageNumbering& numbering);
