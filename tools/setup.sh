# Sourced by ./run, ./test and ./format: installs what a fresh Debian machine lacks, and builds.
cd -P "$(dirname "${BASH_SOURCE[0]}")/.."

packages_to_run="g++ cmake ninja-build pkg-config libcairo2-dev libfreetype-dev libfontconfig-dev libgdk-pixbuf-2.0-dev libsdl2-dev libx11-dev
  libxrandr-dev libsqlite3-dev freetds-dev libcrypt-dev libmicrohttpd-dev fonts-liberation2 fonts-dejavu-core"
packages_to_test="$packages_to_run libgtest-dev libbenchmark-dev libcpp-httplib-dev nlohmann-json3-dev chromium chromium-driver xvfb xclip
  poppler-utils libpoppler-cpp-dev locales python3-olefile python3-xlrd python3-dbfread unrtf libwmf-bin fonts-urw-base35 freetds-bin"

# show_percent N: shows how far a task is, in place on a terminal, and in steps of ten percent in a log.
show_percent() {
  if [ -t 1 ]; then
    local text="$1 %"
    [ "$1" != 100 ] || text=""
    printf '%-5s\r' "$text"
  elif [ $(($1 / 10)) != "$shown" ]; then
    shown=$(($1 / 10))
    echo "${shown}0 %"
  fi
}

# install_missing PACKAGE ...
install_missing() {
  local missing root="" shown=0 kind percent
  missing=$(for package in "$@"; do dpkg -s "$package" >/dev/null 2>&1 || echo "$package"; done)
  [ -n "$missing" ] || return 0
  echo "Installing" $missing
  [ "$(id -u)" = 0 ] || root=sudo
  $root apt-get update >/dev/null || {
    printf 'Packages are missing. Let root run this line, and then try again:\n  apt-get update; apt-get install -y --no-install-recommends %s\n' "${missing//$'\n'/ }" >&2
    exit 1
  }
  $root env DEBIAN_FRONTEND=noninteractive apt-get install -y --no-install-recommends -o APT::Status-Fd=1 $missing |
    while IFS=: read -r kind _ percent _; do
      case $kind in
        dlstatus) show_percent $((${percent%.*} / 2)) ;;       # The first half is downloading,
        pmstatus) show_percent $((50 + ${percent%.*} / 2)) ;;  # and the second installing.
      esac
    done
}

# Prints a path of the project without characters that ninja misreads in the names of headers. It would compile everything anew each time.
source_folder() {
  if [[ $PWD =~ [\'\"\&\#\$\;\*\<\>\|\^\`] ]]; then
    local link
    link=${XDG_CACHE_HOME:-$HOME/.cache}/vantile/source-$(cksum <<<"$PWD" | tr ' ' -)
    mkdir -p "${link%/*}"
    ln -sfn "$PWD" "$link"
    echo "$link"
  else
    echo "$PWD"
  fi
}

# build FOLDER [TARGET ...] builds everything, or only these targets. The array `options` holds the CMake options for a new folder.
build() {
  local folder=$1 shown=0 line source
  shift
  source=$(source_folder)
  echo "Building in $folder/"
  # A unity build is fastest for a full build. To edit and rebuild single files, configure another folder without it.
  if [ -f "$folder/CMakeCache.txt" ] && ! grep -qxF "CMAKE_HOME_DIRECTORY:INTERNAL=$source" "$folder/CMakeCache.txt"; then
    # The project has been copied or moved, and this would build the sources in the old place. Other files there are the user's.
    rm -rf "$folder"/{CMakeCache.txt,CMakeFiles,build.ninja,.ninja_deps,.ninja_log}
  fi
  if [ ! -f "$folder/build.ninja" ]; then cmake -G Ninja -DCMAKE_UNITY_BUILD=ON "${options[@]}" -S "$source" -B "$source/$folder" >/dev/null; fi
  NINJA_STATUS="[%f/%t] " cmake --build "$source/$folder" ${1:+--target "$@"} 2>&1 |
    while IFS= read -r line; do
      if [[ $line =~ ^\[([0-9]+)/([0-9]+)\]" " ]]; then
        # Before it builds, ninja checks in two or three steps whether there are new files.
        if ((BASH_REMATCH[2] > 3)); then show_percent $((100 * BASH_REMATCH[1] / BASH_REMATCH[2])); fi
      elif [[ $line != "ninja: no work to do." && $line != "-- "* ]]; then  # CMake begins its progress with "--".
        echo "$line"
      fi
    done
}
