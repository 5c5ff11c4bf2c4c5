# For the scripts beside it: a home of their own, and an X server with a window manager and a French keyboard.
set -u
fonts=${XDG_CACHE_HOME:-$HOME/.cache}
unset "${!LC_@}" "${!QT_@}" "${!XDG_@}" "${!GTK_@}" LANGUAGE WAYLAND_DISPLAY XMODIFIERS
[[ ${LANG:-} == fr_* ]] || export LANG=C.UTF-8  # French too, for the program
export HOME=$(mktemp -d) QT_QPA_PLATFORM=xcb
export XDG_RUNTIME_DIR=$HOME XDG_CONFIG_HOME=$HOME/config XDG_DATA_HOME=$HOME/data XDG_CACHE_HOME=$fonts
trap 'exec 2>/dev/null; kill -9 $(jobs -p | tail -n +2); kill $(jobs -p); wait; rm -rf "$HOME"' EXIT

# Repeats a step until it holds, so that nothing depends on the machine's speed. One that never will ends after minutes.
eventually() {
  local end=$((SECONDS + 300))
  while ((SECONDS < end)); do "$@" && return; sleep 0.05; done
  echo "Failed: $* (the clipboard holds \"${copied:-}\", the keyboard is with \"$(xdotool getwindowfocus getwindowname 2>&1)\")"
  ps -o pid,stat,wchan,time,args --ppid $$
  exit 1
}

# presses "KEY…" STEP…: keys that were lost on a busy machine are pressed again, when they can't just be late any more.
presses() {
  local keys=$1 next=$SECONDS
  shift
  comes() {
    "$@" && return
    if ((SECONDS >= next)); then xdotool key $keys; next=$((SECONDS + 60)); fi
    false
  }
  eventually comes "$@"
}

start_desktop() {  # -r: on a busy machine the release of a key comes so late that it would be repeated
  Xvfb -r -displayfd 3 -screen 0 1280x800x24 -noreset 3>"$HOME/display" 2>/dev/null &
  eventually test -s "$HOME/display"
  export DISPLAY=:$(cat "$HOME/display")
  setxkbmap fr
  openbox --startup "touch $HOME/managed" &>/dev/null &
  eventually test -e "$HOME/managed"
}

# shows PATTERN: the window with this title has the keyboard. It is the active one a moment before.
shows() { [[ $(xdotool getwindowfocus getwindowname 2>/dev/null) == $1 ]]; }

# brings_to_front TITLE: keys follow in a call of their own. In the same one xdotool would give them to the window itself,
# which is deaf until it has the focus, and never let go of a key that closes it.
brings_to_front() {
  timeout 10 xdotool search --onlyvisible --name "$1" windowactivate --sync 2>/dev/null
  shows "*$1*"
}
