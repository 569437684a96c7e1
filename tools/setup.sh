# Sourced by ./test, ./run and ./format: installs what a fresh Debian machine lacks, and builds.
cd "$(dirname "${BASH_SOURCE[0]}")/.."

packages="g++ cmake ninja-build pkg-config clang-format libgtest-dev libbenchmark-dev libcairo2-dev libfreetype-dev libfontconfig-dev libsdl2-dev
  libsdl2-image-dev libsqlite3-dev libcrypt-dev libx11-dev fonts-liberation2 xvfb xclip poppler-utils bsdextrautils locales python3-olefile
  python3-xlrd python3-dbfread unrtf libwmf-bin fonts-urw-base35 chromium chromium-driver libmicrohttpd-dev libcpp-httplib-dev
  nlohmann-json3-dev"

install_missing() {
  local missing
  missing=$(for package in $packages; do dpkg -s "$package" >/dev/null 2>&1 || echo "$package"; done)
  [ -n "$missing" ] || return 0
  echo "Installing" $missing
  local root=""
  [ "$(id -u)" = 0 ] || root=sudo
  { $root apt-get update && DEBIAN_FRONTEND=noninteractive $root apt-get install -y --no-install-recommends $missing; } >/dev/null
}

# build FOLDER [CMake option ...] builds everything, or only the target in the variable `target`. It prints only errors.
build() {
  local folder=$1
  shift
  echo "Building in $folder/"
  # A unity build is fastest for a full build. To edit and rebuild single files, configure another folder without it.
  if [ ! -f "$folder/build.ninja" ]; then cmake -G Ninja -DCMAKE_UNITY_BUILD=ON -S . -B "$folder" "$@" >/dev/null; fi
  cmake --build "$folder" ${target:+--target "$target"} -- --quiet | { grep -v "no work to do" || true; }
}
