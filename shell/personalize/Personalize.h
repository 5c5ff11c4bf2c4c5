// "Personnalisation express": nine pages of choices, each of which shows at once in the main window.
#pragma once

void RunPersonalizeWizard(bool firstRun);
void OfferPersonalizing();  // when the program runs for the first time
void AddPersonalizeCommands();
