// What the buttons and boxes of the toolbars say when the mouse rests on them: their name, or a longer explanation
// beside the bar, or first the one and then the other, as the toolbar layout's style of hints has it.
#pragma once

class TControl;

// The control's Tag is its command. conciseOnly: it never shows the explanation.
void GiveCommandHint(TControl& control, bool conciseOnly = false);

int GetShownHintTopic();  // of the detailed hint that is on the screen; 0 for none
