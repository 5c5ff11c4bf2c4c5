#!/usr/bin/env bash
# Survival.sh PROGRAM: what was typed outlives every end that the user didn't choose, also while a box that nobody answers
# stands open. Each end has a home and an X server of its own; all of them come at once.
if [ $# = 1 ]; then
  for end in TERM HUP KILL screen; do
    for box in none open; do "$0" "$1" $end $box & ends+=($!); done
  done
  for end in "${ends[@]}"; do wait "$end" || failed=1; done
  exit ${failed:-0}
fi
program=$1 end=$2 box=$3
. "$(dirname "$0")/Desktop.sh"
export TMPDIR=$HOME

words=(lundi mardi jeudi)
title() { xdotool getactivewindow getwindowname 2>/dev/null; }
shows() { [[ $(title) == $1 ]]; }
in_front() { shows "$1*" || { shows '*.rtf*' && xdotool key ctrl+F6 sleep 0.3 && shows "$1*"; }; }
is_typed() {
  xdotool key Escape ctrl+a ctrl+c sleep 0.1
  [[ $(timeout 10 xclip -o -selection clipboard 2>/dev/null) == *${1:1}* ]]  # it may have become a capital
}
is_written_in() {  # a late Ctrl+F6 may have brought another document in front, in which the word then stands
  in_front "$1" && { is_typed "$2" || { xdotool key ctrl+End type "$2 " && is_typed "$2"; }; }
}
is_over() { ! kill -0 $1 2>/dev/null; }
is_copied() { grep -qsi "$1" "$XDG_DATA_HOME"/veltrano/Récupération/*.vad; }
is_recovered() {
  xdotool key Escape ctrl+F6 ctrl+a ctrl+c sleep 0.3  # Escape: a key too early may have been answered by a box
  copied+=$(timeout 10 xclip -o -selection clipboard 2>/dev/null)
  for word in "${words[@]}"; do [[ ${copied,,} == *$word* ]] || return 1; done
}

start_desktop
screen=$(jobs -p | head -1)
mkdir -p "$XDG_CONFIG_HOME/veltrano"
printf '[General]\nRunCount=1\n[LoadSave]\nAutoSave=1\n' >"$XDG_CONFIG_HOME/veltrano/Veltrano.ini"
for file in 0 1 2; do echo "{\\rtf1 \\par}" >"$HOME/$file.rtf"; done
"$program" -m "$HOME"/{0,1,2}.rtf 2>/dev/null &
running=$!
eventually shows '2.rtf*'  # all are open
for file in 0 1 2; do eventually is_written_in $file.rtf "${words[file]}"; done
if [ $box = open ]; then  # no checker knows Swahili, which the program says as soon as the user pauses
  echo '{\rtf1\lang1089 habari\par}' >"$HOME/swahili.rtf"
  "$program" -m "$HOME/swahili.rtf" 2>/dev/null
  eventually shows Information
fi

copies=$XDG_DATA_HOME/veltrano/Récupération
if [ $end = TERM ]; then rm -rf "$copies"; touch "$copies"; fi  # nothing can be written there any more
case $end in
  KILL) patience=150; for word in "${words[@]}"; do eventually is_copied $word; done; kill -9 $running ;;
  screen) kill -9 "$screen" ;;
  *) kill -$end $running ;;
esac
wait $running

[ $end = TERM ] && rm "$copies"
[ $end = screen ] && rm "$HOME"/{display,managed} && start_desktop
if [ $end = HUP ]; then  # also the questions of a first start, which nobody answers either
  rm "$XDG_CONFIG_HOME/veltrano/Veltrano.ini"
  "$program" -m 2>/dev/null &
  running=$!
  eventually shows Confirmation
  kill -HUP $running
  eventually is_over $running
fi
"$program" -m 2>/dev/null &
eventually shows Confirmation
"$program" -m 2>/dev/null &
eventually shows 'Doc*'  # and offers nothing
xdotool search --onlyvisible --name Confirmation windowactivate --sync key Return
eventually shows '*rtf*'
copied=
eventually is_recovered
echo "$end, box $box: every word is back"
