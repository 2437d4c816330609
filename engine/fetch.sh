#!/bin/bash
# fetch.sh ADDRESS FILE BYTES CHECKSUM
# Downloads FILE unless it is there. May be stopped at any moment: the next run goes on from .FILE.part.
set -euo pipefail

address=$1 file=$2 bytes=$3 checksum=$4
part=$(dirname "$file")/.$(basename "$file").part

fail() {
    echo "$(basename "$file"): $1" >&2
    exit 1
}

has() { [ "$(stat -c %s "$part")" "$1" "$bytes" ]; }

matches() {
    local tool=sha256sum
    [ ${#checksum} != 40 ] || tool=sha1sum
    echo "$checksum  $part" | $tool --check --status
}

mkdir -p "$(dirname "$file")" || fail "its folder cannot be made"
[ ! -e "$file" ] || exit 0

# One download at a time; whoever waited finds the file there. The part is emptied, never removed, so the lock holds.
exec 9>>"$part" || fail "cannot be written"
flock 9
[ ! -e "$file" ] || exit 0

if has -gt; then : >"$part"; fi
if has -lt; then
    curl --fail --silent --show-error --location --proto-redir =https --connect-timeout 10 \
        --speed-limit 1000 --speed-time 60 --continue-at - --output "$part" "$address" ||
        fail "could not be downloaded from $address"
fi
if ! has -eq || ! matches; then
    has -lt || : >"$part"
    fail "what came from $address is not the expected file"
fi
mv "$part" "$file"
