// The dialogs that format and print documents. Each takes a record and changes it when the user says OK; then it
// answers true. In formats, what is unset is mixed in the selection, and stays unset unless the user chooses something.
#pragma once

#include "document/model/Sections.h"
#include "foundation/containers/List.h"
#include "foundation/managers/Formats.h"

class TDoc;

// Gives the commands (CommandHost) these dialogs, and the printer "PDF" the question for its file.
void InstallDialogs();

// A partial format says only some things, as what is searched for does: all its fields can be emptied.
enum TFormatExtent : bool { WholeFormat, PartialFormat };
bool EditCharFormat(TDoc& doc, TCharFormat& format, TFormatExtent extent = WholeFormat);
// The same, and it can be made the font of new documents.
bool EditFontOfText(TDoc& doc, TCharFormat& format, TFormatExtent extent = WholeFormat);
bool EditParFormat(TDoc& doc, TParFormat& format, TFormatExtent extent = WholeFormat);
bool EditBorders(TDoc& doc, TParFormat& format);        // and shading
bool EditBordersOfText(TDoc& doc, TParFormat& format);  // the same, also of paragraphs whose borders differ
bool EditTabs(TDoc& doc, int32_t& interval, int& tabTable, int32_t shownStop = Unset);
bool EditTabsOfText(TDoc& doc, int32_t& interval, int& tabTable, int32_t shownStop);  // also where the stops differ
bool EditPageSetup(TDoc& doc, TPageSetup& setup, TApplyScope& scope);
void EditStyles(TDoc& doc);
void PrintWithDialog(TDoc& doc);

bool AskFontScale(int& percent);
// any: the entry that stands for no language, if there is one.
bool ExecuteChooseLangDialog(int32_t& language, std::string_view title, std::string_view any = {});
bool AskLanguage(int32_t& language);
void AddDefaultLanguageCommand();

// The password of an encrypted document, in UTF-8.
bool AskOpeningPassword(std::u16string_view fileName, std::string& password);
bool AskSavingPassword(std::u16string_view fileName, std::string& password);
