#!/bin/bash
# setup-env.sh FOLDER: installs the speech engine's interpreter, packages and voice models into FOLDER.
# FOLDER/setup.log tells how it went, with a line "##P PERCENT STEP" for every step forward.
set -euo pipefail
umask 077
unset PYTHONHOME PYTHONPATH

version=1 # of the packages: another number installs them anew
packages=("numpy>=1.24,<3" "sherpa-onnx>=1.13,<2")
voices=https://github.com/k2-fsa/sherpa-onnx/releases/download/tts-models

here=$(cd "$(dirname "$0")" && pwd)
mkdir -p "$1/models"
cd "$1"
exec >>setup.log 2>&1

main() {
    echo "--- $(date '+%Y-%m-%d %H:%M:%S') setup begins"
    exec 8>>.setup.lock
    flock 8
    trap 'rm -rf venv.new models/.unpacked' EXIT
    progress 1 "Preparing the voice engine"
    install_packages
    install_model kokoro kokoro-multi-lang-v1_0 15 75
    install_model supertonic sherpa-onnx-supertonic-tts-int8-2026-03-06 75 99
    touch .voice-ready .engine-ready
    end_running_engine
    progress 100 "Ready"
}

progress() { echo "##P $1 $2"; }

fail() {
    echo "setup failed: $1"
    exit 1
}

install_packages() {
    [ "$(cat .engine-env-version 2>/dev/null)" != "$version" ] || [ ! -x venv/bin/python3 ] || return 0
    rm -rf venv.new
    python3 -m venv venv.new || fail "python3 cannot make a virtual environment (on Debian the package python3-venv does)"
    progress 3 "Installing the voice engine"
    venv.new/bin/python3 -m pip install --quiet --disable-pip-version-check --only-binary :all: \
        --retries 1 --timeout 10 "${packages[@]}" || fail "the packages ${packages[*]} could not be installed"
    rm -rf venv
    mv venv.new venv # whole or not at all: the program takes the interpreter for a finished setup
    echo "$version" >.engine-env-version
}

# install_model NAME ARCHIVE FROM TO: the percentages are its share of the whole setup.
install_model() {
    local name=$1 archive=$2.tar.bz2 from=$3 to=$4
    [ ! -d "models/$name" ] || return 0
    progress "$from" "Downloading voices"
    local checksum bytes
    checksum=$(ask "$voices/checksum.txt" | grep -F "$archive" | grep -oEm1 '[0-9a-f]{64}') ||
        fail "no checksum of $archive could be read from $voices/checksum.txt"
    bytes=$(ask --head "$voices/$archive" | tr -d '\r' | awk 'tolower($1) == "content-length:" { n = $2 } END { print n }')
    [ "${bytes:-0}" -gt 0 ] || fail "$voices/$archive could not be reached"

    /bin/bash "$here/fetch.sh" "$voices/$archive" "models/$archive" "$bytes" "$checksum" &
    local fetching=$!
    while sleep 1 && kill -0 $fetching 2>/dev/null; do
        local done_bytes
        done_bytes=$(stat -c %s "models/.$archive.part" 2>/dev/null || echo 0)
        progress $((from + (to - from) * done_bytes / bytes)) "Downloading voices"
    done
    wait $fetching || fail "$archive could not be downloaded"

    progress "$to" "Unpacking voices"
    rm -rf models/.unpacked
    mkdir models/.unpacked
    tar -xjf "models/$archive" -C models/.unpacked || fail "$archive could not be unpacked"
    mv "models/.unpacked/$2" "models/$name"
    rm "models/$archive"
}

ask() { curl --fail --silent --show-error --location --connect-timeout 5 --max-time 30 "$@"; }

# An engine that started before the voices came does not know them.
end_running_engine() {
    if [ -s tts_server.pid ] && ! flock --nonblock tts_server.pid true; then
        kill "$(cat tts_server.pid)" || true
    fi
}

main
