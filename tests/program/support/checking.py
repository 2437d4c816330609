"""What the checks in tests/program/ share that are written in Python."""

import os
import re
import subprocess
import sys
import time
from collections.abc import Callable
from pathlib import Path
from typing import Any, NoReturn

SOURCE = Path(__file__).resolve().parents[3]
BUILD = SOURCE / os.environ.get("QUORVANE_BUILD", "build")
PATIENCE = 60  # seconds, for what takes one at most when the machine has nothing else to do

passed = failed = skipped = 0


def check(name: str, holds: bool, detail: object = "") -> None:
    global passed, failed
    if holds:
        passed += 1
    else:
        failed += 1
        print(f"FAIL  {name} — {detail}", flush=True)


def skip(name: str, reason: object) -> None:
    """For a check that lacks what it needs."""
    global skipped
    skipped += 1
    print(f"SKIPPED  {name} — {reason}", flush=True)


def finish() -> NoReturn:
    print(f"{passed} passed, {failed} failed" + f", {skipped} skipped" * (skipped > 0))
    sys.exit(failed > 0)


def wait_until(condition: Callable[[], Any]) -> Any:
    """What the condition gives once that is true, or when patience has run out."""
    deadline = time.monotonic() + PATIENCE
    while not (found := condition()) and time.monotonic() < deadline:
        time.sleep(0.02)
    return found


def test_home(folder: Path) -> dict[str, str]:
    """Prepares a home with an installed speech engine; the environment that goes with it."""
    lines = subprocess.run([SOURCE / "scripts/test-home", folder], check=True, capture_output=True, text=True).stdout
    return dict(re.findall(r"export (\w+)=(\S+)", lines))
