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
start() { env --default-signal=HUP "$program" -m "$@" 2>/dev/null & }  # nohup may have started the tests
holds() { copied=$(timeout 10 xclip -o -selection clipboard 2>/dev/null); [[ ${copied,,} == "$1 "* ]]; }
is_another() { shows '*.rtf*' && ! shows "$front*"; }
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
start "$HOME"/{0,1,2}.rtf
running=$!
eventually shows '2.rtf*'  # all are open
for word in "${words[@]}"; do
  presses "ctrl+a $(sed 's/./& /g' <<<"$word") space ctrl+a ctrl+c" holds "$word"
  front=$(xdotool getwindowfocus getwindowname | cut -d' ' -f1)
  presses ctrl+F6 is_another
done
if [ $box = open ]; then  # no checker knows Swahili, which the program says as soon as the user pauses
  echo '{\rtf1\lang1089 habari\par}' >"$HOME/swahili.rtf"
  "$program" -m "$HOME/swahili.rtf" 2>/dev/null
  eventually shows Information
fi

copies=$XDG_DATA_HOME/veltrano/Récupération
if [ $end = TERM ]; then rm -rf "$copies"; touch "$copies"; fi  # nothing can be written there any more
case $end in
  KILL) for word in "${words[@]}"; do eventually is_copied $word; done; kill -9 $running ;;
  screen) kill -9 "$screen" ;;
  *) kill -$end $running ;;
esac
wait $running

[ $end = TERM ] && rm "$copies"
[ $end = screen ] && rm "$HOME"/{display,managed} && start_desktop
if [ $end = HUP ]; then  # also the questions of a first start, which nobody answers either
  rm "$XDG_CONFIG_HOME/veltrano/Veltrano.ini"
  start
  running=$!
  eventually shows Confirmation
  kill -HUP $running
  eventually is_over $running
fi
start
eventually shows Confirmation
start
eventually shows 'Doc*'  # and offers nothing
eventually brings_to_front Confirmation
presses Return brings_to_front récupéré
copied=
eventually is_recovered
echo "$end, box $box: every word is back"
