#!/usr/bin/env bash
# Installs what is missing, builds the engine as it ships, writes the sample storage card and runs the engine on it.
# What the run made lies in out/.
set -euo pipefail
cd "$(dirname "$0")"
source cmake/packages.sh
install_packages

cmake --preset release >/dev/null
cmake --build build/release --target make_card make_gallery tour
rm -rf out
mkdir -p out/card
build/release/tests/make_card out/card
build/release/tests/make_gallery out/card out/gallery
build/release/tour out/card "$PWD/out" 2>out/engine.log
echo "The log and what was made lie in out/:"
ls out
