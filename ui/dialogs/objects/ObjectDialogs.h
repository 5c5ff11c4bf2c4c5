// The dialogs of tables, pictures, horizontal rules and templates. They change what they are given, and answer true
// when the user said OK.
#pragma once

#include <cstdint>
#include <string>
#include <vector>

class TShapeProps;
struct TNewTable;
struct TShapeChange;
struct TTableProps;

void InstallObjectDialogs();  // in CommandHost

bool AskNewTable(TNewTable& table);
bool AskTableToText(char16_t& separator);
bool AskSplitCells(int& columns, int& rows, int mostColumns);
bool AskInsertCells(bool& shiftDown);
bool AskDeleteCells(bool& shiftLeft);
bool EditTableProps(TTableProps& props, bool cellsSelected);

bool ExecutePictureFormatDialog(std::vector<TShapeChange>& pictures);
bool ExecuteHorizRuleDialog(TShapeProps& props, int32_t textWidth);
bool AskApplyTemplate(std::u16string& fileName, bool& styles, bool& pageSetup);
