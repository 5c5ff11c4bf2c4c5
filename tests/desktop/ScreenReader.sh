#!/usr/bin/env bash
# ScreenReader.sh PROGRAM: what a screen reader is told of the menus and of a dialog. Needs a D-Bus session of its own.
. "$(dirname "$0")/Desktop.sh"
start_desktop
"$1" -m -dls -dss &
eventually xdotool search --onlyvisible --name Doc01 >/dev/null
dialog_opens() { xdotool key ctrl+d sleep 1; xdotool search --onlyvisible --name '^Police$' >/dev/null; }
eventually dialog_opens
/usr/bin/python3 "$(dirname "$0")/ScreenReader.py"
