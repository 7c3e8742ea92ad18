#!/usr/bin/env bash
# Installs what is missing, builds, and runs every test; then the tests with threads under the thread sanitizer
# and each fuzz target for some seconds.
#   ./test.sh                                       everything
#   ./test.sh quick                                 only the tests, under the address and undefined-behaviour sanitizers
#   ./test.sh tests/Engine/Camera [GTEST OPTIONS]   only those of one folder
#   ./test.sh java MapTest [TEST]                   only one suite in Java
#   ./test.sh book                                  writes what guidance says and shows into the book of drives
set -euo pipefail
cd "$(dirname "$0")"
source cmake/packages.sh
install_packages
.ci/check-floors

build() {
    cmake --preset "$1" >/dev/null
    cmake --build "build/$1" --target "${@:2}"
}

case "${1:-}" in
tests/*)
    folder=${1%/}
    build dev "${folder//\//.}"
    UBSAN_OPTIONS=print_stacktrace=1 ASAN_OPTIONS=intercept_tls_get_addr=0 exec "build/dev/tests/${folder//\//.}" --gtest_brief=1 "${@:2}"
    ;;
book)
    VELMOR_WRITE_BOOK=1 ./test.sh tests/SearchSys/src/Navigation --gtest_filter='BookOfDrives.*'
    exec git diff --stat -- tests/SearchSys/src/Navigation/BookOfDrives.txt
    ;;
java)
    build dev java_host java_tests write_card write_bypass_card
    exec tests/native/run_java.sh build/dev "${@:2}"
    ;;
esac

build_and_test() {
    build "$1" all
    ctest --test-dir "build/$1" --output-on-failure --parallel "$(nproc)"
}

build_and_test dev
[ "${1:-}" = quick ] && exit
build_and_test tsan

build fuzz all
seconds=${FUZZ_SECONDS:-5}
find build/fuzz/tests/fuzz -maxdepth 1 -type f -name '*Fuzz' -print0 | sort -z |
    xargs -0 -r -P "$(nproc)" -I{} tests/fuzz/run.sh {} "$seconds"
