#!/usr/bin/env bash
# run_tests.sh PROGRAM OPTIONS...: runs a test program. About once in a thousand runs the leak checker's own tracer
# crashes after all tests have passed, which says nothing about leaks: then the program runs once more.
set -euo pipefail
output=$(mktemp)
trap 'rm -f "$output"' EXIT

"$@" >"$output" 2>&1 && code=0 || code=$?
cat "$output"
grep -q '^\[  PASSED  \]' "$output" && grep -q 'LeakSanitizer has encountered a fatal error' "$output" || exit $code
exec "$@"
