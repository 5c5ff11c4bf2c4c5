/*
 * Turns the names used in a sound scheme into event numbers, and event numbers into the group that
 * decides for them. Letter and digit keys are computed from their last character, while the other
 * names are looked up in a table. Both functions work on numbers alone and keep no state, so they
 * rely on the ranges laid out in TEventSound.
 */
#include "foundation/sounds/SoundEvents.h"

#include <utility>

namespace {

// clang-format off
constexpr std::pair<std::string_view, int> Names[] = {
    {"ABOUT", esAbout}, {"ACTIVATEDOC", esDocActivated}, {"AUTOCORRECT", esAutocorrect}, {"AUTOSAVE", esRecoveryCopy},
    {"AUTOSAVEDDOCSFOUND", esRecoveryCopiesFound}, {"AUTOSAVEDDOCSRESTORED", esRecovered}, {"BOLD", esBold},
    {"BULLET", esBullets}, {"CALCULATE", esCalculated}, {"CENTER", esAlignment + 1}, {"CLICK_URL", esLink},
    {"CLIPPYBANK_APPEND", esClipNoteAdded}, {"CLIPPYBANK_CLEAR", esClipNotesCleared}, {"CLIPPYBANK_CUT", esClipNoteCut},
    {"CLIPPYBANK_PASTE", esClipNotesPasted}, {"CLOSEDOC", esClosed}, {"CONFIRMATIONMSG", esConfirmation},
    {"COPY", esCopied}, {"CUT", esCut}, {"DATETIME", esDate}, {"DELETE", esDeleted}, {"DRAGDROP", esDropped},
    {"EMAILDOC", esEmail}, {"ERRORMSG", esError}, {"EXIT", esExit}, {"FORMATBYTEMPLATE", esPainted},
    {"HANDCAPTURE", esHandCapture}, {"HANDRELEASE", esHandRelease}, {"HELP", esHelp}, {"HIDEALL", esFullScreen},
    {"INFORMATIONMSG", esInformation}, {"INS", esOvertype}, {"ITALIC", esItalic}, {"JUSTIFY", esAlignment + 3},
    {"LEFT", esAlignment}, {"MAGNGLASS_ENLARGE", esZoomIn}, {"MAGNGLASS_SHRINK", esZoomOut},
    {"MISSPELLEDWORD", esMisspelled}, {"MOUSE_CLICK", esClick}, {"MOUSE_DOUBLECLICK", esDoubleClick}, {"NEWDOC", esNew},
    {"OPENDOC", esOpened}, {"PASTE", esPasted}, {"PRINTDOC", esPrint}, {"PRINTPREVIEW", esPreview}, {"REDO", esRedone},
    {"RIGHT", esAlignment + 2}, {"RULER_CHANGEMARGIN", esRulerMargin}, {"RULER_DRAGBOX", esRulerIndent},
    {"RULER_DRAGTABSTOP", esTabDragged}, {"RULER_PLACETABSTOP", esTabPlaced}, {"SAVEDOC", esSaved}, {"START", esStart},
    {"STARTDRAG", esDragStarted}, {"STATISTICS", esStatistics}, {"TAB_SWITCH", esTabKind}, {"TEXTFOUND", esTextFound},
    {"TOOLBAR_COMBOBOX_LISTDROP", esBarList}, {"TOOLBAR_DROPDOWNMENU_DROP", esBarMenu}, {"TYPE_BREAK", esBreak},
    {"TYPE_CAPSLOCK", esCapsLock}, {"TYPE_CAPS_NUM_LOCK_WARNING", esLockWarning}, {"TYPE_DEFAULTKEY", esKey},
    {"TYPE_ENDOFLINE_WARNING", esMarginBell}, {"TYPE_NUMLOCK", esNumLock}, {"TYPE_SPACE", esSpace},
    {"UNDERLINE", esUnderline}, {"UNDO", esUndone}, {"WARNINGMSG", esWarning}, {"WORDCOMPLETION", esWordCompletion},
    {"WRITINGTARGET", esTargetReached},
};
// clang-format on

}  // namespace

// Capitals matter, as names are compared exactly.
int EventIdFromName(std::string_view name) {
  // Just one character may follow the prefix; a longer or shorter name goes on to the table.
  if (constexpr std::string_view key = "TYPE_KEY_"; name.starts_with(key) && name.size() == key.size() + 1) {
    const char c = name.back();
    // "TYPE_KEY_C" gives 12100 + 2 = 12102 and "TYPE_KEY_7" gives 12200 + 7 = 12207. Any other
    // character, a small letter too, gives -1 at once.
    return c >= 'A' && c <= 'Z' ? esLetterKey + (c - 'A') : c >= '0' && c <= '9' ? esDigitKey + (c - '0') : -1;
  }
  for (const auto& [known, event] : Names) {
    if (known == name) return event;
  }
  return -1;
}

int GetEventGroup(int event) {
  // The range takes in letters, digits, space, break and the lock keys, so a new key event must
  // have a number from 12000 to 12450 to belong to it. esOvertypingKey (12460) and esLockWarning
  // (12470) lie beyond and stand for themselves.
  if (event >= esKey && event <= esLastKey) return esKey;
  return event == esDoubleClick ? esClick : event;
}
