#!/bin/bash
# setup-env.sh FOLDER: installs the speech engine's interpreter, packages and voice models into FOLDER, or what is
# missing of them. FOLDER/setup.log tells how it went, with a line "##P PERCENT STEP" for every step forward.
# Its exit status says why it failed: see failures.sh.
set -euo pipefail
umask 077
unset PYTHONHOME PYTHONPATH
export LC_ALL=C # the messages of tools are read below

version=2 # of the packages: another number installs them anew
packages=("numpy>=1.24,<3" "sherpa-onnx>=1.13.4,<2")
package_bytes=250000000

here=$(cd "$(dirname "$0")" && pwd)
source "$here/failures.sh"
mkdir -p "$1/models" && cd "$1" && exec >>setup.log 2>&1 || exit "$(cause_of_writing "$1")"

main() {
    say "--- $(date '+%Y-%m-%d %H:%M:%S') setup begins"
    exec 8>>.setup.lock
    flock 8
    trap clean_up EXIT
    progress 1 "Preparing the voice engine"
    need_tools
    install_packages
    install_models
    touch .voice-ready .engine-ready
    end_running_engine
    progress 100 "Ready"
}

say() { echo "$1" || true; }
progress() { say "##P $1 $2"; }

fail() {
    say "setup failed: $2"
    exit "$1"
}

# Whichever step it was that failed: with the disk full, that is the cause.
clean_up() {
    local status=$?
    case $status in 0 | "$NO_NETWORK" | "$NO_SPACE" | "$NO_TOOL") ;; *) status=$(cause_of_writing .) ;; esac
    rm -rf venv.new models/.unpacked
    exit "$status"
}

need_tools() {
    local tool
    for tool in curl bzip2 python3; do
        command -v $tool >/dev/null || fail $NO_TOOL "$tool is missing"
    done
    python3 -c 'import ensurepip, venv' || fail $NO_TOOL "python3-venv is missing"
}

# An environment loses its packages when the system's Python gets a new minor version, while its interpreter still runs.
has_packages() {
    [ "$(cat .engine-env-version 2>/dev/null)" = "$version" ] && venv/bin/python3 -c 'import numpy, sherpa_onnx'
}

install_packages() {
    if has_packages; then return; fi
    rm -rf venv.new
    has_room . $package_bytes || fail $NO_SPACE "there is no room for the packages"
    python3 -m venv venv.new || fail $FAILED "python3 cannot make a virtual environment"
    progress 3 "Installing the voice engine"
    local output cause=$FAILED
    if ! output=$(venv.new/bin/python3 -m pip install --quiet --disable-pip-version-check --no-cache-dir \
        --only-binary :all: --retries 1 --timeout 10 "${packages[@]}" 2>&1); then
        say "$output"
        case $output in
            *"No space left"* | *"quota exceeded"*) cause=$NO_SPACE ;;
            *"connection broken"* | *"Connection"*"Error"* | *"timed out"*) cause=$NO_NETWORK ;;
        esac
        fail $cause "the packages ${packages[*]} could not be installed"
    fi
    rm -rf venv
    mv venv.new venv # whole or not at all: the program takes the interpreter for a finished setup
    echo "$version" >.engine-env-version
    has_packages || fail $FAILED "the installed packages do not load"
}

# Each gets its share of the percentages from 15 to 99.
install_models() {
    local name bytes checksum address total before=0
    total=$(awk '!/^#/ { sum += $2 } END { printf "%d", sum }' "$here/models.txt")
    while read -r -u 7 name bytes checksum address; do
        local archive=models/${address##*/} from=$((15 + 84 * before / total)) to=$((15 + 84 * (before + bytes) / total))
        before=$((before + bytes))
        [ ! -d "models/$name" ] || continue
        [ -e "$archive" ] || download "$address" "$archive" "$bytes" "$checksum" $from $to
        progress $to "Unpacking voices"
        unpack "$archive" "models/$name"
    done 7< <(grep -v '^#' "$here/models.txt")
}

# download ADDRESS FILE BYTES CHECKSUM FROM TO
download() {
    local address=$1 file=$2 bytes=$3 checksum=$4 from=$5 to=$6
    local name=${file##*/} answer offered
    progress "$from" "Downloading voices"
    answer=$(ask --head "$address") || fail "$(cause_of_curl $?)" "$address could not be reached"
    offered=$(tr -d '\r' <<<"$answer" | awk '/^HTTP/ { n = "" } tolower($1) == "content-length:" { n = $2 } END { print n }')

    # Archives get replaced under their names. Only then does the host's own list count: it is often incomplete.
    if [[ $offered =~ ^[1-9][0-9]*$ ]] && [ "$offered" != "$bytes" ]; then
        bytes=$offered
        answer=$(ask "${address%/*}/checksum.txt") || fail "$(cause_of_curl $?)" "$name is new, and there are no checksums"
        checksum=$(tr -d '\r' <<<"$answer" | awk -v name="$name" '$1 == name { sum = $2 } END { print sum }')
        [ ${#checksum} = 64 ] || fail $FAILED "$name is new, and has no checksum yet"
    fi

    /bin/bash "$here/fetch.sh" "$address" "$file" "$bytes" "$checksum" &
    local fetching=$! have
    while sleep 0.5 && kill -0 $fetching 2>/dev/null; do
        have=$(stat -c %s "models/.$name.part" 2>/dev/null) || continue
        progress $((from + (to - from) * have / bytes)) "Downloading voices"
    done
    wait $fetching || fail $? "$name could not be downloaded"
}

ask() { curl --fail --silent --show-error --location --proto-redir =https --connect-timeout 5 --max-time 30 "$@"; }

# unpack ARCHIVE FOLDER: an archive holds one folder of its own name. It is kept only when room was what it lacked.
unpack() {
    local output
    rm -rf models/.unpacked
    mkdir models/.unpacked
    if ! output=$(tar -xjf "$1" -C models/.unpacked 2>&1 && mv "models/.unpacked/$(basename "$1" .tar.bz2)" "$2" 2>&1); then
        say "$output"
        if [[ $output =~ "No space left"|"quota exceeded"|"Wrote only" ]]; then fail $NO_SPACE "there is no room to unpack $1"; fi
        rm "$1"
        fail $FAILED "$1 could not be unpacked"
    fi
    rm "$1"
}

# An engine that started before the voices came does not know them.
end_running_engine() {
    if [ -s tts_server.pid ] && ! flock --nonblock tts_server.pid true; then
        kill "$(cat tts_server.pid)" || true
    fi
}

main
