#!/usr/bin/env bash
# AtHome.sh BUILD: the real program, installed from the folder where it was built, among the desktop's own tools.
. "$(dirname "$0")/Desktop.sh"
start_desktop
unset XDG_RUNTIME_DIR
export QT_LOGGING_RULES='*.warning=false' TMPDIR=$HOME XDG_DATA_DIRS=$HOME/system:/usr/share
holds() { "$@" || { echo "Failed: $*"; exit 1; }; }
quit() { xdotool key alt+F4; wait $program; }

echo "A program that was only built registers nothing; an installed one does at its first start"
folder="$HOME/mes outils 100%/Veltrano" entry=$XDG_DATA_HOME/applications/veltrano.desktop
mkdir -p "$XDG_CONFIG_HOME/veltrano" "$HOME/system/applications"
printf '[Desktop Entry]\nType=Application\nName=Autre\nExec=true\nMimeType=application/rtf;\n' >"$HOME/system/applications/autre.desktop"
update-desktop-database "$HOME/system/applications"
default=$(xdg-mime query default application/rtf)
"$1/veltrano" -sd -dss
holds test ! -e "$entry"
cmake --install "$1" --prefix "$folder" >/dev/null
"$folder/veltrano" -sd -dss
holds desktop-file-validate "$entry"
holds test "$(grep -cE '^application/(rtf|x-veltrano-project)=veltrano' "$XDG_DATA_HOME/applications/mimeinfo.cache")" = 2
holds grep -q 'x-veltrano-project:\*.vdpr' "$XDG_DATA_HOME/mime/globs2"
holds test "$(xdg-mime query default application/rtf)" = "$default" -a ! -e "$XDG_CONFIG_HOME/mimeapps.list"

echo "Files that are handed over are read before the sender ends"
perl -MCompress::Zlib -e 'sub element { pack("V/a", pack("C C/a a*", 0, @_)) } print pack("V", 0xAFE54C04);
  print element("SOUND", element("EVENT", "SAVEDOC") . element("WAVE",
    compress("RIFF\0\0\0\0WAVEfmt " . pack("V vvVVvv", 16, 1, 2, 44100, 0, 4, 16) . "data" . pack("V/a", $_ x 2000))))
  for "mute", "loud"' >"$HOME/deux.asn"
printf '[General]\nRunCount=1\n[Sounds\\General Settings]\nSoundScheme=%s\n' "$HOME/deux.asn" >"$XDG_CONFIG_HOME/veltrano/Veltrano.ini"
echo "pcm.!default { type file; slave.pcm { type null } file \"$HOME/heard\"; format raw }" >"$HOME/alsa.conf"
ALSA_CONFIG_PATH=$HOME/alsa.conf "$folder/veltrano" -m &
program=$!
eventually shows 'Doc*'
holds test "$(grep -cE 'libasound|libcurl' /proc/$program/maps)" = 0
{ echo '{\rtf1'; yes 'Une ligne de plus.\par' | head -50000; echo '}'; } >"$HOME/grand.rtf"
for name in b c; do echo "{\\rtf1 $name}" >"$HOME/$name.rtf"; done
"$folder/veltrano" "$HOME"/{grand,b,c}.rtf
rm "$HOME/b.rtf"
eventually shows 'c.rtf*'
presses ctrl+w shows 'b.rtf*'
presses ctrl+w shows 'grand.rtf*'

echo "Saving plays the later of a scheme's two sounds for it"
xdotool key 1 ctrl+s
eventually grep -qs loudloud "$HOME/heard"
holds test "$(sed 's/loud//g' "$HOME/heard" | tr -d '\0')" = ""

echo "A new scale of the desktop is followed at once"
measure_dialog() {
  xdotool key ctrl+d
  eventually shows Police
  eval "$(xdotool getactivewindow getwindowgeometry --shell)"
  xdotool key Escape
  eventually shows 'grand.rtf*'
}
measure_dialog
before=$WIDTH
xprop -root -f RESOURCE_MANAGER 8s -set RESOURCE_MANAGER 'Xft.dpi: 120'
grows() { measure_dialog; ((WIDTH > before * 11 / 10)); }
eventually grows

echo "It isn't removed while it runs; then all of it is, and nothing else"
uninstall() {
  "$folder/veltrano" -ui &
  for title in "$@"; do eventually shows "$title"; xdotool key Return; done
  wait $!
}
uninstall Information
holds test -e "$folder/veltrano"
eventually brings_to_front grand.rtf
quit
uninstall Confirmation Information
holds test ! -e "$HOME/mes outils 100%" -a ! -e "$entry" -a -e "$XDG_DATA_HOME/veltrano/Utilisateur/Basic.asn"
