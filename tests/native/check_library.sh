#!/usr/bin/env bash
# check_library.sh LIBRARY README: the library exports its load hook alone, finds all that it needs, and needs nothing
# that the README does not name.
set -euo pipefail
library=$1
fail() { echo "$*"; exit 1; }

exported=$(nm --dynamic --defined-only --format=just-symbols "$library")
[ "$exported" = JNI_OnLoad ] || fail "exported: $exported"

! ldd -r "$library" 2>&1 | grep -E 'undefined symbol|not found' || fail "the library can't be loaded"

for needed in $(objdump -p "$library" | awk '$1 == "NEEDED" { sub(/\.so.*/, "", $2); print $2 }'); do
    case $needed in libasan | libubsan | ld-linux*) continue ;; esac
    grep -qF "\`$needed\`" "$2" || fail "the README does not name $needed"
done
