#!/usr/bin/env bash
# Installs what is missing, builds what ships and writes the sample storage card into build/card.
set -euo pipefail
cd "$(dirname "$0")"
source cmake/packages.sh
install_packages

cmake --preset release >/dev/null
cmake --build build/release --target engine make_card
build/release/tests/make_card build/card
echo "The sample storage card lies in $PWD/build/card"
