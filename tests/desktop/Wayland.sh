#!/usr/bin/env bash
# Wayland.sh PROGRAM: the real program on a Wayland desktop, whose screen is the window of an X server: so it
# gets real keys. Nothing tells there when a window is ready; each step may therefore be made again.
. "$(dirname "$0")/Desktop.sh"

start_desktop
printf '%s\n' '[core]' xwayland=true '[shell]' close-animation=none startup-animation=none '[keyboard]' repeat-rate=0 \
  >"$HOME/weston.ini"
text=$HOME/texte.txt

# Weston crashes where it may not remove what another user's X server has left behind: these displays look taken.
for socket in /tmp/.X11-unix/X*; do
  lock=/tmp/.X${socket##*X}-lock
  [ -O "$socket" ] || { [ -e "$lock" ] && [ ! -O "$lock" ]; } || { rm -f "$lock" && printf '%10d\n' $$ >"$lock"; }
done

launch_weston() {  # its keyboard is the X server's
  rm -f "$HOME"/{weston.log,wayland}
  weston --backend=x11-backend.so --use-pixman --fullscreen --socket=wayland --config="$HOME/weston.ini" \
    --log="$HOME/weston.log" &>/dev/null &
  weston=$!
}
weston_listens() {
  kill -0 $weston 2>/dev/null || launch_weston
  grep -qs 'listening on display' "$HOME/weston.log"
}
start_weston() {
  launch_weston
  eventually weston_listens
  x11=$(grep -o 'listening on display :[0-9]*' "$HOME/weston.log" | grep -o ':.*')
  export WAYLAND_DISPLAY=wayland
}
stop() { kill -9 $1; wait $1 2>/dev/null; }

soon() { for try in {1..20}; do "$@" && return; sleep 0.1; done; false; }
holds() { copied=$(timeout 5 wl-paste -t 'text/plain;charset=utf-8' 2>/dev/null); [[ $copied == $1* ]]; }

# gives PATTERN KEY…: in the place of all the text.
gives() { xdotool key --delay 30 Escape ctrl+a "${@:2}" ctrl+s; soon grep -qaE "^\W*$1\s*$" "$text"; }

echo "Hot keys, natively and through the X server of the session"
for keyboard in de ru,fr fr; do
  setxkbmap $keyboard
  start_weston
  for screen in DISPLAY=$x11 -uDISPLAY; do
    echo vide >"$text"
    env -u QT_QPA_PLATFORM $screen "$1" -m -dls -dss "$text" &
    program=$!
    if [ $keyboard = ru,fr ]; then  # by their places: 1, A, 2, Z, Y
      eventually gives 2 10 ctrl+24 11 ctrl+25 ctrl+29
    else
      eventually gives 'zay' z a y ctrl+a w ctrl+z
    fi
    [ $keyboard = fr ] && [ $screen = -uDISPLAY ] || stop $program
  done
  [ $keyboard = fr ] || stop $weston
done

echo "A dead key, AltGr"
eventually gives 'Forêt@' F o r dead_circumflex e t at

echo "The clipboard, in both directions"
copies() { xdotool key ctrl+a ctrl+c; soon holds "$1"; }
eventually copies Forêt@
pastes() {  # a Ctrl+C that the program gets to late takes the clipboard back
  wl-copy 'Collé' &>/dev/null
  for try in 1 2 3 4 5; do gives 'Collé' ctrl+v && return; done
  false
}
eventually pastes

echo "A menu, the full screen, and a dialog that is maximized"
eventually gives '[0-9]+.[0-9]+.[0-9]+' Delete alt+i Down Down Down Return
xdotool key F9 sleep 1
eventually gives 'Grand' G r a n d
xdotool key ctrl+d
eventually copies Courier  # from its first field: it has the keyboard
xdotool key super+shift+comma sleep 1
eventually gives 'Fin' F i n

echo "The desktop dies, and nothing is lost"
writes() {  # another word each time: it is there when no key is still to come
  letters=${letters:-abcdefghijklmnopqrstuvwxyz}
  xdotool key --delay 30 Escape ctrl+a P e r d u ${letters::1} ctrl+a ctrl+c
  soon holds Perdu${letters::1} || { letters=${letters:1}; false; }
}
eventually writes
kill -9 $weston
is_kept() { grep -qs Perdu "$XDG_DATA_HOME"/veltrano/Récupération/*.vad; }
eventually is_kept

echo "Two screens of different scales; a submenu of a menu that the desktop has moved"
wait $program $weston 2>/dev/null
rm -f "$XDG_DATA_HOME"/veltrano/Récupération/*  # the next start would ask about them
openbox --exit  # it would take some of the keys
# rows COLOR LEFT COUNT: how many rows of the picture show so many pixels of this colour, right of there; and the first
rows() {
  xwd -silent -root | perl -e 'binmode STDIN; local $/; my $all = <STDIN>; my @head = unpack("N25", $all);
    my ($width, $height, $line, $start) = (@head[4, 5, 12], $head[0] + 12 * $head[19]);
    my ($color, $left, $rows, $first) = (hex $ARGV[0], $ARGV[1], 0, 0);
    for my $y (0 .. $height - 1) {
      my @pixels = unpack("V*", substr($all, $start + $y * $line + 4 * $left, 4 * ($width - $left)));
      next if grep({ ($_ & 0xffffff) == $color } @pixels) < $ARGV[2];
      $first = $y if !$rows++;
    }
    print "$rows $first"' "$@"
}
MUTTER_DEBUG_NUM_DUMMY_MONITORS=2 MUTTER_DEBUG_DUMMY_MODE_SPECS=640x800 MUTTER_DEBUG_DUMMY_MONITOR_SCALES=2,1 \
  dbus-run-session -- mutter --wayland --nested --no-x11 --wayland-display=mutter &>/dev/null &
eventually test -S "$HOME/mutter"
env -u DISPLAY -u QT_QPA_PLATFORM WAYLAND_DISPLAY=mutter "$1" -m -dls -dss "$text" &
shows_page() { read -r height _ < <(rows ffffff $1 30); ((height > 60)); }
eventually shows_page 0
xdotool key super+shift+Right
moved() { xdotool key space sleep 0.5; shows_page 640; }
eventually moved
chosen() { read height top < <(rows 166cdc 640 200); ((height > 15 && top > $1)); }  # an entry below this place
is_beside() { [ "$(rows 166cdc 640 200)" = "$height $((top + 2 * height))" ]; }
opens_beside() {  # a submenu's last entry, the third, is two rows below the one that it belongs to
  xdotool key Escape Escape Escape mousemove 740 12 mousedown 1 sleep 0.1 mousemove 740 100 sleep 0.1 \
    mousemove 740 300 sleep 0.1 mouseup 1 key alt+i
  soon chosen 0 || return
  first=$top
  xdotool key Down
  soon chosen $first || return
  xdotool key Right Up
  soon is_beside
}
eventually opens_beside
