#!/usr/bin/env bash
# Writing.sh PROGRAM: the real program on an X server of its own, with a window manager and a French keyboard, used
# through mouse and keys. What it has selected is read from the clipboard.
. "$(dirname "$0")/Desktop.sh"

holds() { copied=$(timeout 10 xclip -o -selection clipboard 2>/dev/null | tr -d '\r' | tr '\n' '|'); [[ $copied =~ ^$1$ ]]; }
# selects PATTERN: paragraph ends are "|" in it.
selects() { xdotool key ctrl+c; eventually holds "$1"; }
# takes PATTERN GESTURE…: what a hand does in one go may fall apart on a busy machine, and is made again.
takes() { xdotool "${@:2}" key ctrl+c sleep 0.1; holds "$1"; }

start_desktop

{
  echo '{\rtf1\paperw11906\margl1417\margr1417\margt20\margb20{\fonttbl{\f0 Liberation Mono;}}\f0\fs24 une ligne assez longue\par bref\par '
  for line in $(seq 100 299); do printf "mot$line %.0s" $(seq 12); echo '\par '; done
  echo 'fin}'
} >"$HOME/lignes.rtf"
"$1" -m -dls -dss "$HOME/lignes.rtf" &
echo "What is typed before the document is there waits for it"
until shows '*Veltrano'; do :; done
kill -STOP $!
xdotool key ctrl+End space v i t e ctrl+shift+Left
kill -CONT $!
eventually shows 'lignes*'
selects 'vite'
xdotool key F6  # the places below are those without the control board

echo "A dead key, also among keys that arrive all at once because the program was busy"
kill -STOP $!
xdotool key ctrl+End space f o r dead_circumflex e t ctrl+shift+Left
kill -CONT $!
selects 'forêt'
offers() { [ "$(timeout 10 xclip -o -selection primary)" = "$1" ]; }  # to the middle button
eventually offers forêt

echo "AltGr types the third character of a key, Ctrl and Alt none"
xdotool key space keydown ISO_Level3_Shift key agrave keyup ISO_Level3_Shift key ctrl+alt+ampersand o ctrl+shift+Left shift+Left
selects '.?@o'

echo "Ctrl is held, also when it was pressed in another program"
window=$(xdotool getactivewindow)
xedit &>/dev/null &
eventually shows xedit
xdotool keydown Control_L windowactivate --sync "$window"
is_back() { [[ $(xdotool getwindowfocus) == "$window" ]]; }
eventually is_back
xdotool key Home shift+Right c keyup Control_L
eventually holds 'une '
kill $!

echo "Up and Down keep their column; Shift and Ctrl select"
xdotool key ctrl+Home ctrl+Right ctrl+Right Down Down Up Up shift+End
selects 'assez longue'
xdotool key Home shift+Down shift+Down
selects 'une ligne assez longue\|bref\|?'

echo "Two clicks take a word, three a paragraph, one in the margin a line; a drag extends"
elsewhere=(key Escape mousemove 500 200 click 1 mousemove)
drag=(mousedown 1 mousemove 420 440 mousemove 420 500 mouseup 1)
eventually takes 'mot10[0-9]' "${elsewhere[@]}" 500 400 click --repeat 2 --delay 20 1
eventually takes '(mot10[0-9] ){12}\|?' "${elsewhere[@]}" 500 400 click --repeat 3 --delay 20 1
eventually takes '(mot10[0-9] ){3,9}\|?' "${elsewhere[@]}" 290 400 click 1
eventually takes '(mot1[01][0-9] ?\|?){20,40}' "${elsewhere[@]}" 400 400 "${drag[@]}"

echo "The wheel, PgDn and the thumb scroll"
leads_to() { takes "mot$1 " "${@:2}" key Home ctrl+shift+Right; }
in_text=(mousemove 500 400 click 1 mousemove 500 430 click 1)  # one may fall between two pages
thumb=(mousemove 1272 690 mousedown 1 mousemove 1272 500 mousemove 1272 300 mouseup 1)
eventually leads_to '1[3-4][0-9]' key ctrl+Home click --repeat 25 --delay 1 5 "${in_text[@]}"
eventually leads_to '2[0-3][0-9]' key ctrl+Home Next Next Next Next Next Next Next
eventually leads_to '1[3-8][0-9]' key ctrl+End "${thumb[@]}" "${in_text[@]}"
