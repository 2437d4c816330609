#!/bin/bash
# fetch-whisper.sh FOLDER: downloads the speech-recognition model into FOLDER/models, unless it is there.
set -euo pipefail

name=ggml-large-v3-turbo-q5_0.bin
address=https://huggingface.co/ggerganov/whisper.cpp/resolve/main/$name

exec /bin/bash "$(dirname "$0")/fetch.sh" "$address" "$1/models/$name" 574041195 e050f7970618a659205450ad97eb95a18d69c9ee
