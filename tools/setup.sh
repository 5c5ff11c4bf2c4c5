# Installs what is missing from Debian's packages. Sourced by ./run and ./test with the packages to look for.
install_missing() {
  local missing=()
  for package in "$@"; do
    dpkg-query -W -f '${db:Status-Status}\n' "$package" 2>/dev/null | grep -qx installed || missing+=("$package")
  done
  [ ${#missing[@]} -eq 0 ] && return 0
  echo "Installation de : ${missing[*]}"
  local sudo=
  [ "$(id -u)" -eq 0 ] || sudo=sudo
  $sudo apt-get update -qq
  $sudo env DEBIAN_FRONTEND=noninteractive apt-get install -y -qq --no-install-recommends "${missing[@]}" >/dev/null
}

PROGRAM_PACKAGES=(g++ cmake ninja-build ccache mold qt6-base-dev libxkbcommon-dev libxcb1-dev libfreetype-dev libfontconfig-dev libicu-dev
  zlib1g-dev libjpeg-dev libqt6svg6-dev breeze-icon-theme libqt6widgets6 libqt6printsupport6 fonts-liberation fonts-crosextra-carlito
  fonts-crosextra-caladea fonts-dejavu-core xdg-utils curl)
TEST_PACKAGES=(libgtest-dev xvfb xauth xdotool x11-xkb-utils openbox xclip poppler-utils unzip)
BENCH_PACKAGES=(libbenchmark-dev python3 xvfb openbox libxtst6 abiword)
