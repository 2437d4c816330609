#!/bin/bash
# fetch-whisper.sh FOLDER [NAME]: downloads a speech-recognition model into FOLDER/models, unless it is there.
# Without a name, the large one. Ends as fetch.sh does.
set -euo pipefail

# Naming the revision keeps the files as they are.
address=https://huggingface.co/ggerganov/whisper.cpp/resolve/5359861c739e955e79d9a303bcbc70fb988958b1

name=${2:-ggml-large-v3-turbo-q5_0.bin}
case $name in
ggml-large-v3-turbo-q5_0.bin) bytes=574041195 sha256=394221709cd5ad1f40c46e6031ca61bce88931e6e088c188294c6d5a55ffa7e2 ;;
ggml-base-q8_0.bin) bytes=81768585 sha256=c577b9a86e7e048a0b7eada054f4dd79a56bbfa911fbdacf900ac5b567cbb7d9 ;;
*)
    echo "$name: no such model" >&2
    exit 1
    ;;
esac

exec /bin/bash "$(dirname "$0")/fetch.sh" "$address/$name" "$1/models/$name" "$bytes" "$sha256"
