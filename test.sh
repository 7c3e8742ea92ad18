#!/usr/bin/env bash
# Installs what is missing, builds, and runs every test; then the tests with threads under the thread sanitizer
# and each fuzz target for some seconds.
#   ./test.sh            everything
#   ./test.sh quick      only the tests, under the address and undefined-behaviour sanitizers
set -euo pipefail
cd "$(dirname "$0")"
source cmake/packages.sh
install_packages

build_and_test() {
    cmake --preset "$1" >/dev/null
    cmake --build "build/$1"
    ctest --test-dir "build/$1" --output-on-failure --parallel "$(nproc)"
}

build_and_test dev
[ "${1:-}" = quick ] && exit
build_and_test tsan

cmake --preset fuzz >/dev/null
cmake --build build/fuzz
seconds=${FUZZ_SECONDS:-5}
find build/fuzz/tests/fuzz -maxdepth 1 -type f -name '*Fuzz' -print0 | sort -z |
    xargs -0 -r -P "$(nproc)" -I{} tests/fuzz/run.sh {} "$seconds"
