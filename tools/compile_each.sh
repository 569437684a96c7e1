#!/usr/bin/env bash
# tools/compile_each.sh: checks that each source of the libraries and programs compiles by itself, as in a CMake build without the options of
# ./test. That one compiles the sources of a folder together, where a source can lack an include that another one has.
set -eo pipefail
. "$(dirname "$0")/setup.sh"
install_missing $packages_to_run
folder=build-each
cmake -G Ninja -DVANTILE_TESTS=OFF -DCMAKE_EXPORT_COMPILE_COMMANDS=ON -S . -B "$folder" >/dev/null
cmake --build "$folder" --target standard >/dev/null  # the header that is compiled once for all sources
echo "Compiling each source by itself"
cd "$folder"
sed -n 's/^  "command": "\(.*\) -o [^ ]* -c \(.*\.cpp\)",$/\1 -fsyntax-only \2/p' compile_commands.json | sed 's/\\\(.\)/\1/g' |
  xargs -d '\n' -P "$(nproc)" -n 1 sh -c
