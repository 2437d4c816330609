#!/bin/bash
# fetch.sh ADDRESS FILE BYTES CHECKSUM
# Downloads FILE unless it is there. May be stopped at any moment: the next run goes on from .FILE.part.
# Its exit status says why it failed: see failures.sh.
set -euo pipefail
source "$(dirname "$0")/failures.sh"

address=$1 file=$2 bytes=$3 checksum=$4
folder=$(dirname "$file")
part=$folder/.$(basename "$file").part
attempts=5

fail() {
    echo "$(basename "$file"): $2" >&2 || true
    exit "$1"
}

have() { stat -c %s "$part"; }

matches() {
    local tool=sha256sum
    [ ${#checksum} != 40 ] || tool=sha1sum
    echo "$checksum  $part" | $tool --check --status
}

# A download that was cut off goes on at once, as long as each attempt brings something.
download() {
    local attempt before status
    for ((attempt = 0; attempt < attempts; attempt++)); do
        before=$(have) status=0
        curl --fail --silent --show-error --location --proto-redir =https --connect-timeout 10 \
            --speed-limit 1000 --speed-time 60 --continue-at - --output "$part" "$address" || status=$?
        case $status in
            0) return ;;
            33) : >"$part" ;; # the server cannot go on in the middle
            *) [ "$(have)" -gt "$before" ] || break ;;
        esac
    done
    fail "$(cause_of_curl $status)" "could not be downloaded from $address"
}

[ ! -e "$file" ] || exit 0
command -v curl >/dev/null || fail $NO_TOOL "curl is missing"
mkdir -p "$folder" || fail "$(cause_of_writing "$folder")" "its folder cannot be made"

# One download at a time; whoever waited finds the file there. The part is emptied, never removed, so the lock holds.
exec 9>>"$part" || fail "$(cause_of_writing "$folder")" "cannot be written"
flock 9
[ ! -e "$file" ] || exit 0

if [ "$(have)" -gt "$bytes" ]; then : >"$part"; fi
if [ "$(have)" -lt "$bytes" ]; then
    has_room "$folder" $((bytes - $(have))) || fail $NO_SPACE "there is no room for it"
    download
fi
if [ "$(have)" != "$bytes" ] || ! matches; then
    [ "$(have)" -lt "$bytes" ] || : >"$part"
    fail $FAILED "what came from $address is not the expected file"
fi
mv "$part" "$file"
