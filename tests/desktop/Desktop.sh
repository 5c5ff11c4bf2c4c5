# For the scripts beside it: a home of their own, and an X server with a window manager and a French keyboard.
set -u
fonts=${XDG_CACHE_HOME:-$HOME/.cache}
unset "${!LC_@}" "${!QT_@}" "${!XDG_@}" "${!GTK_@}" LANGUAGE WAYLAND_DISPLAY XMODIFIERS
[[ ${LANG:-} == fr_* ]] || export LANG=C.UTF-8  # French too, for the program
export HOME=$(mktemp -d) QT_QPA_PLATFORM=xcb
export XDG_RUNTIME_DIR=$HOME XDG_CONFIG_HOME=$HOME/config XDG_DATA_HOME=$HOME/data XDG_CACHE_HOME=$fonts
trap 'exec 2>/dev/null; kill -9 $(jobs -p | tail -n +2); kill $(jobs -p); wait; rm -rf "$HOME"' EXIT

# Repeats a step until it holds, so that nothing depends on the machine's speed.
eventually() {
  local end=$((SECONDS + ${patience:-60}))
  while ((SECONDS < end)); do "$@" && return; sleep 0.05; done
  echo "Failed: $* (the clipboard holds \"${copied:-}\")"
  exit 1
}

start_desktop() {
  Xvfb -displayfd 3 -screen 0 1280x800x24 -noreset 3>"$HOME/display" 2>/dev/null &
  eventually test -s "$HOME/display"
  export DISPLAY=:$(cat "$HOME/display")
  setxkbmap fr
  openbox --startup "touch $HOME/managed" &>/dev/null &
  eventually test -e "$HOME/managed"
}
