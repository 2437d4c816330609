# shellcheck shell=bash
# What the checks in tests/program/ share, which source this: a home of their own, whose speech engine ends with them.
set -euo pipefail
cd "$(dirname "${BASH_SOURCE[0]}")/../../.."

build=${QUORVANE_BUILD:-build}
home=$(mktemp -d /tmp/qt.XXXXXX)
end_engine() {
    local pid
    pid=$(cat "$home/support/tts_server.pid" 2>/dev/null) || return 0
    [ -n "$pid" ] && kill "$pid" && tail --pid="$pid" -f /dev/null
}
trap 'end_engine || :; rm -rf "$home"' EXIT
eval "$(scripts/test-home "$home")"

passed=0 failed=0

# check NAME COMMAND…: that the command succeeds
check() {
    if "${@:2}"; then
        ((++passed))
    else
        ((++failed))
        echo "FAIL  $1"
    fi
}

# expect TEXT ARGUMENTS…: that the program prints the text and succeeds when it is run with these arguments
expect() {
    local output status=0
    output=$("$build/quorvane" "${@:2}" 2>"$home/log") || status=$?
    check "quorvane ${*:2} — expected \"$1\" and status 0, not $status, with: $(grep FAIL <<<"$output" || head -n 3 <<<"$output")" \
        succeeded_with "$status" "$output" "$1"
}
succeeded_with() { [[ $1 == 0 && $2 == *"$3"* ]]; }

finish() {
    echo "$passed passed, $failed failed"
    [ "$failed" = 0 ]
}
