# Installs what is missing from Debian's packages. Sourced by ./run and ./test with the packages to look for.
list_missing() {
  for package in "$@"; do
    dpkg-query -W -f '${db:Status-Status}\n' "$package" 2>/dev/null | grep -qx installed || echo "$package"
  done
}

install_missing() {
  local missing=($(list_missing "$@"))
  [ ${#missing[@]} -eq 0 ] && return 0
  echo "Installation de : ${missing[*]}"
  local sudo=
  [ "$(id -u)" -eq 0 ] || sudo=sudo
  local waiting=(-o DPkg::Lock::Timeout=600)  # seconds for another apt to end
  $sudo apt-get "${waiting[@]}" update -qq
  $sudo env DEBIAN_FRONTEND=noninteractive apt-get "${waiting[@]}" install -y -qq --no-install-recommends "${missing[@]}" >/dev/null
  missing=($(list_missing "$@"))  # a virtual name would be asked for again at every start
  [ ${#missing[@]} -eq 0 ] || { echo "Toujours absent après l'installation : ${missing[*]}" >&2; return 1; }
}

PROGRAM_PACKAGES=(
  g++ cmake ninja-build ccache mold
  qt6-base-dev qt6-svg-dev qt6-image-formats-plugins libavif-dev
  libxkbcommon-dev libxkbcommon-x11-dev libxcb1-dev libxcb-xkb-dev
  qt6-wayland libwayland-dev
  libfreetype-dev libfontconfig-dev libicu-dev zlib1g-dev libdeflate-dev libjpeg-dev
  libcups2-dev libasound2-dev libcanberra0 libcurl4-openssl-dev libsodium-dev
  libhunspell-dev hunspell-fr libhyphen-dev hyphen-fr libmythes-dev mythes-fr
  fonts-liberation fonts-crosextra-carlito fonts-crosextra-caladea fonts-dejavu-core breeze-icon-theme
  xdg-utils shared-mime-info desktop-file-utils)
TEST_PACKAGES=(
  libgtest-dev xvfb xauth xdotool x11-xkb-utils openbox xclip poppler-utils unzip perl
  weston xwayland mutter wl-clipboard x11-apps x11-utils dbus-daemon at-spi2-core python3-pyatspi
  cups-daemon cups-client cups-ipp-utils cups-server-common)
BENCH_PACKAGES=(libbenchmark-dev python3 xvfb openbox libxtst6 abiword)
