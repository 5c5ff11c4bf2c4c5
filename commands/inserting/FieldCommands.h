// What the commands of fields, tables of contents and indexes share with those that open their dialogs.
#pragma once

#include "commands/CommandTable.h"

TDisabledReason CanInsertMark(const TCommandCall& call);       // in the text or a note
TDisabledReason CanInsertGenerated(const TCommandCall& call);  // in the text
TDisabledReason HasToc(const TCommandCall& call);
TDisabledReason HasTocOfHeadings(const TCommandCall& call);
TDisabledReason HasIndex(const TCommandCall& call);

// The one at the caret or the selection; null for none.
TField* GetSelectedToc(TDoc& doc);
TField* GetSelectedIndex(TDoc& doc);

// The selection stays. plainText: see TClipboardManager::Copy.
void CopyFieldList(TDoc& doc, const TList<TField*>& fields, std::u16string_view plainText = {});
void DeleteFieldList(TDoc& doc, const TList<TField*>& fields);  // with their text

int CountLostFields(TDoc& doc);                 // those that lead nowhere
std::string DescribeLostFields(int64_t count);  // so many of them
