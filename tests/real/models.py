"""The real models, as scripts/real-models has left them."""

import os
from pathlib import Path

from support.program import Home

FOLDER = Path(os.environ["QUORVANE_REAL_MODELS"])
LARGE, SMALL, KOKORO = "ggml-large-v3-turbo-q5_0.bin", "ggml-base-q8_0.bin", "kokoro"


def lacks(name: str) -> str:
    """Why it cannot be had; empty when it is there."""
    return "" if (FOLDER / name).exists() else (FOLDER / f"{name}.missing").read_text()


def install_recognition(home: Home) -> None:
    """In the place of the model for checks. Either does the work of one that is missing."""
    had = [name for name in (LARGE, SMALL) if not lacks(name)]
    for name in (LARGE, SMALL):
        place = home.folder / "support/models" / name
        place.unlink()
        if had:
            place.symlink_to(FOLDER / (name if name in had else had[0]))
