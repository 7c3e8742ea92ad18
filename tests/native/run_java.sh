#!/usr/bin/env bash
# run_java.sh BUILD SUITE [TEST]: runs Java tests of a build, and shows the end of the engine's log when they fail.
set -uo pipefail
build=$1
folder=$(mktemp -d /tmp/velmor.XXXXXX)  # the path of a phone's storage must be short, whatever TMPDIR is
trap 'rm -rf "$folder"' EXIT
export VELMOR_CERTIFICATES=$folder/certificates.pem
export LIBRARIES=$build/tests/$2  # some suites have an engine of their own
CLASSPATH=$build/tests/java_tests.jar "$build/phone" com.kvo.velmor.tests.Suite "$2" "$build/tests/card" "$folder" \
    "${@:3}" 2>"$folder/log" && exit
tail -n "${LOG_LINES:-60}" "$folder/log"
grep -a '^User: ' "$folder/log" | tail -n 20  # what DayTest has done last
exit 1
