// Address books: their manager, their editor, which is also where addresses are chosen, and the import of CSV files.
// What the user changes is saved at once.
#pragma once

#include "formats/addresses/AddressBooks.h"

class TComponent;
class TMemo;

void ExecuteAddressBooksDialog();
bool EnsureAddressBooks();  // offers the manager when there is none; true when there is one then

enum TAddressChoice { acRecipient, acSender, acSeveral, acNone };
// Opens that book, or without one the last that was used. True when addresses were chosen.
bool ExecuteEditAddressBookDialog(std::u16string book, TAddresses& chosen, TAddressChoice choice);

bool ExecuteCsvImportDialog(const std::vector<TCsvRecord>& records, TAddresses& addresses);

TMemo* NewLinesField(TComponent* owner, std::u16string_view text, int width, int height);
