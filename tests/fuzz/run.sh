#!/usr/bin/env bash
# Runs one fuzz target for some seconds on its seeds (tests/fuzz/seeds/NAME) and prints its output only if it fails.
#   tests/fuzz/run.sh build/fuzz/tests/fuzz/PngFuzz 60
set -euo pipefail
target=$1
seconds=$2
name=$(basename "$target")
work=$(mktemp -d)
trap 'rm -rf "$work"' EXIT
mkdir "$work/found"
seeds="$(dirname "$0")/seeds/$name"
[ -d "$seeds" ] || seeds=
if ! "$target" -max_total_time="$seconds" -timeout=10 -rss_limit_mb=2048 -artifact_prefix="$PWD/build/fuzz/$name-" \
    "$work/found" $seeds >"$work/log" 2>&1; then
    tail -n 60 "$work/log"
    echo "FAILED: $name"
    exit 1
fi
echo "$name: $(grep -oE 'Done [0-9]+ runs' "$work/log" || true)"
