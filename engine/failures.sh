# The exit statuses of the scripts here. The program tells the user the cause by them: on a full disk no log can.
readonly FAILED=1 NO_NETWORK=3 NO_SPACE=4 NO_TOOL=5

# has_room FOLDER BYTES, where the folder need not exist yet.
has_room() {
    local folder=$1
    while [ ! -d "$folder" ]; do folder=$(dirname "$folder"); done
    [ "$(df --output=avail --block-size=1 "$folder" | tail -n 1)" -ge "$2" ]
}

# cause_of_writing FOLDER: why something could not be written there.
cause_of_writing() { if has_room "$1" 10000000; then echo $FAILED; else echo $NO_SPACE; fi; }

# cause_of_curl STATUS
cause_of_curl() {
    case $1 in
        5 | 6 | 7 | 16 | 18 | 28 | 35 | 52 | 55 | 56 | 92) echo $NO_NETWORK ;;
        23) echo $NO_SPACE ;;
        *) echo $FAILED ;;
    esac
}
