#pragma once

// A form with every control that dialogs have, and buttons that open message boxes and file dialogs.
void RunDialogDemo();
