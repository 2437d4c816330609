"""The reading settings that the program last sent, kept across runs of the engine."""

import json
import logging
import os
from pathlib import Path

log = logging.getLogger("settings")

_PRONUNCIATION = ("term", "say", "lang")


class Settings:
    def __init__(self, path: Path) -> None:
        self._path = path
        self.values = _stored(path)

    @property
    def pronunciations(self) -> list[dict]:
        return self.values.get("pronunciations", [])

    def replace(self, values: object) -> None:
        """Takes over the known members; changes nothing when one is malformed (ValueError) or saving fails (OSError)."""
        checked = _checked(values)
        partial = self._path.with_suffix(".part")
        partial.write_text(json.dumps(checked, allow_nan=False), "utf-8")
        os.replace(partial, self._path)
        self.values = checked


def _stored(path: Path) -> dict:
    try:
        return _checked(json.loads(path.read_text("utf-8")))
    except FileNotFoundError:
        return {}
    except (OSError, ValueError) as error:
        log.warning("%s is not used: %s", path.name, error)
        return {}


def _checked(values: object) -> dict:
    if not isinstance(values, dict):
        raise ValueError("settings are no object")
    known = {key: values[key] for key in ("voice", "speed", "pronunciations") if key in values}
    if not isinstance(known.get("voice", ""), str):
        raise ValueError("voice is no text")
    if isinstance(known.get("speed", 1), bool) or not isinstance(known.get("speed", 1), (int, float)):
        raise ValueError("speed is no number")
    if not _are_pronunciations(known.get("pronunciations", [])):
        raise ValueError("pronunciations are no list of term, say and lang")
    return known


def _are_pronunciations(entries: object) -> bool:
    return isinstance(entries, list) and all(
        isinstance(entry, dict) and all(isinstance(entry.get(key), str) for key in _PRONUNCIATION)
        for entry in entries
    )
