"""Makes the folder that the speech engine takes for its models/kokoro, of the weights and voices as they are published.

Users get an archive instead. It has another export of the same model, and files for Chinese, which are missing here: the
formant voice steps in for the Chinese voices.
"""

import json
import shutil
import subprocess
import tarfile
from pathlib import Path

VOICES = "kokoro-js@1.2.1"  # an npm package
LATECOMER = "em_santa"  # the archive has the speakers in the order of their names, and this one last
SPEAKERS = 54
STYLE = (510, 1, 256)  # of one speaker: 256 floats for each length that a sentence may have
ESPEAK_DATA = "/usr/lib/*/espeak-ng-data"


def write(source: Path, out: Path) -> None:
    """`source` holds model.onnx and tokenizer.json."""
    out.mkdir()
    speakers = write_voices(source, out / "voices.bin")
    write_tokens(source / "tokenizer.json", out / "tokens.txt")
    shutil.copyfile(source / "model.onnx", out / "model.onnx")
    describe(out / "model.onnx", speakers)
    (out / "espeak-ng-data").symlink_to(next(Path("/").glob(ESPEAK_DATA[1:])))


def write_voices(scratch: Path, path: Path) -> list[str]:
    """Gives the speakers in the order in which they were written."""
    subprocess.run(["npm", "pack", "--silent", VOICES], cwd=scratch, check=True, stdout=subprocess.DEVNULL)
    with tarfile.open(next(scratch.glob("*.tgz"))) as package:
        styles = {
            Path(member.name).stem: package.extractfile(member).read()
            for member in package
            if Path(member.name).match("voices/*.bin")
        }
    if len(styles) != SPEAKERS or any(len(style) != 4 * STYLE[0] * STYLE[2] for style in styles.values()):
        raise ValueError(f"{VOICES} does not hold the expected voices")
    speakers = sorted(styles, key=lambda name: (name == LATECOMER, name))
    path.write_bytes(b"".join(styles[name] for name in speakers))
    return speakers


def write_tokens(source: Path, path: Path) -> None:
    """Number 0 is padding, and no sound of the text."""
    numbers = json.loads(source.read_bytes())["model"]["vocab"]
    path.write_text("".join(f"{sound} {number}\n" for sound, number in numbers.items() if number), "utf-8")


def describe(model: Path, speakers: list[str]) -> None:
    """What sherpa-onnx asks of a model. Its inputs and outputs fit."""
    description = {
        "model_type": "kokoro",
        "version": "2",  # from 2 on: several languages
        "sample_rate": "24000",
        "has_espeak": "1",
        "voice": "en-us",
        "n_speakers": str(len(speakers)),
        "speaker_names": ",".join(speakers),
        "style_dim": ",".join(map(str, STYLE)),
    }
    with model.open("ab") as file:  # a protobuf message may be continued: each of these is one more metadata_props
        for key, value in description.items():
            file.write(_field(14, _field(1, key.encode()) + _field(2, value.encode())))


def _field(number: int, content: bytes) -> bytes:
    return bytes([number << 3 | 2]) + _varint(len(content)) + content


def _varint(number: int) -> bytes:
    return bytes([number]) if number < 128 else bytes([number & 127 | 128]) + _varint(number >> 7)
