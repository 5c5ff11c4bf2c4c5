// "Par défaut...": what a dialog shows goes into the template of new documents, after a question, and then holds for
// the document in hand as if "OK" had been clicked.
#pragma once

#include <functional>
#include <string_view>

#include "foundation/managers/Formats.h"

class TDoc;
class TStdDlgForm;

// Left of the row of buttons, in a dialog that is arranged. apply is given the template.
void AddDefaultButton(TStdDlgForm& form, std::string_view question, std::function<void(TDoc&)> apply);

// What the font dialog's button does to the template.
void SetUsualFont(TDoc& doc, const TCharFormat& format);

// The shell's ChangeDefaultTemplate; without it there is no such button.
extern bool (*DefaultTemplateChanger)(std::string_view question, const std::function<void(TDoc&)>& apply);
