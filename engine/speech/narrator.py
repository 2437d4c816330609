"""One request in, the files of its sound and of its word times out."""

import contextlib
import json
import logging
import tempfile
import time
import wave
from collections.abc import Callable, Iterator
from pathlib import Path
from threading import Lock
from typing import Protocol

from speech.helper import HelperFailed
from speech.respelling import respelled
from speech.settings import Settings
from speech.sound import Sound, joined
from speech.spoken_text import SpokenText
from speech.voices import Voice
from speech.words import timed_words

log = logging.getLogger("speech")

# The program takes its files away at once. What is older than this was left behind.
_KEPT_SECONDS = 600

# True once nobody waits for a rendering any more.
Abandoned = Callable[[], bool]


class Synthesiser(Protocol):
    """Speaks for the voices that it lists, one text at a time."""

    voices: list[Voice]

    def speak(self, text: SpokenText, voice: Voice, speed: float) -> Iterator[Sound]:
        """Piece by piece, with marks that lead into the written text. May raise HelperFailed."""


class Refused(Exception):
    """The request cannot be spoken; the text says why."""


class Narrator:
    """`spare` speaks for any voice whose own synthesiser fails on a text."""

    def __init__(self, synthesisers: list[Synthesiser], spare: Synthesiser, settings: Settings, folder: Path) -> None:
        speakers = [(synthesiser, voice) for synthesiser in synthesisers for voice in synthesiser.voices]
        self.voices = [voice for _, voice in speakers]
        self._speakers = {speaker[1].id: speaker for speaker in speakers}
        self._spare = spare
        self._settings = settings
        self._folder = folder
        self._turn = Lock()  # two at a time would both be late
        folder.mkdir(mode=0o700, parents=True, exist_ok=True)
        self.sweep(_KEPT_SECONDS)

    def render(self, request: object, abandoned: Abandoned) -> dict[str, str]:
        """Gives the paths of the files; raises Refused for a request that cannot be spoken."""
        text, voice_id, speed = _read(request)
        if voice_id not in self._speakers:
            raise Refused(f"no voice {voice_id}")
        synthesiser, voice = self._speakers[voice_id]
        began = time.monotonic()
        spoken = respelled(SpokenText.of(text), self._settings.pronunciations, voice.language).legible()
        sound = self._speak(synthesiser, spoken, voice, speed, abandoned)
        self.sweep(_KEPT_SECONDS)
        files = {"audio_file": self._write_sound(sound)}
        if sound.marks:
            words = timed_words(text, sound.marks, sound.duration)
            files["words_file"] = self._write_words(words)
        _report(voice, text, sound, time.monotonic() - began)
        return files

    def discard(self, files: dict[str, str]) -> None:
        for path in files.values():
            Path(path).unlink(missing_ok=True)

    def sweep(self, older_than: float = 0) -> None:
        """Deletes the files that nobody took, by their age in seconds: they tell what was read."""
        for path in self._folder.glob("*"):
            with contextlib.suppress(FileNotFoundError):  # the program was faster
                if not older_than or time.time() - path.stat().st_mtime > older_than:
                    path.unlink()

    def _speak(
        self, synthesiser: Synthesiser, text: SpokenText, voice: Voice, speed: float, abandoned: Abandoned
    ) -> Sound:
        with self._turn:
            for speaker in dict.fromkeys([synthesiser, self._spare]):
                try:
                    if pieces := list(_while_wanted(speaker.speak(text, voice, speed), abandoned)):
                        return joined(pieces)
                    reason = "there is nothing to say"
                except HelperFailed as failure:
                    reason = str(failure)
                if speaker is not self._spare:
                    log.warning("%s: the formant voice steps in: %s", voice.id, reason)
        raise Refused(f"the voice gave no sound: {reason}")

    def _write_sound(self, sound: Sound) -> str:
        with self._new_file(".wav") as file, wave.open(file, "wb") as out:
            out.setnchannels(1)
            out.setsampwidth(2)
            out.setframerate(sound.rate)
            out.writeframes(sound.samples)
        return file.name

    def _write_words(self, words: list[dict]) -> str:
        with self._new_file(".json") as file:
            file.write(json.dumps(words, ensure_ascii=False).encode("utf-8", "replace"))
        return file.name

    def _new_file(self, suffix: str):
        return tempfile.NamedTemporaryFile(dir=self._folder, suffix=suffix, delete=False)


def _while_wanted(pieces: Iterator[Sound], abandoned: Abandoned) -> Iterator[Sound]:
    while not abandoned():
        piece = next(pieces, None)
        if piece is None:
            return
        yield piece
    raise Refused("nobody waits for it any more")


def _read(request: object) -> tuple[str, str, float]:
    if not isinstance(request, dict):
        raise Refused("the request is no object")
    text, voice = request.get("text"), request.get("voice")
    if not isinstance(text, str) or not isinstance(voice, str):
        raise Refused("text and voice are needed")
    try:
        speed = float(request.get("speed", 1))
    except (TypeError, ValueError):
        raise Refused("speed is no number") from None
    if not 0.25 <= speed <= 4:
        raise Refused("speed is out of range")
    return text, voice, speed


def _report(voice: Voice, text: str, sound: Sound, seconds: float) -> None:
    timed = "with word times" if sound.marks else "without word times"
    log.info("%s: %d characters, %.2f s of sound in %.3f s, %s", voice.id, len(text), sound.duration, seconds, timed)
