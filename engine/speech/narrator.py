"""One request in, the files of its sound and of its word times out."""

import json
import logging
import tempfile
import time
import wave
from pathlib import Path
from threading import Lock

from speech.respelling import SpokenText
from speech.settings import Settings
from speech.sound import Abandoned, Sound, Synthesiser
from speech.voices import Voice
from speech.words import timed_words

log = logging.getLogger("speech")

# The program takes its files away at once. What is older than this was left behind.
_KEPT_SECONDS = 600

_ABANDONED = "nobody waits for it any more"


class Refused(Exception):
    """The request cannot be spoken; the text says why."""


class Narrator:
    def __init__(self, synthesisers: list[Synthesiser], settings: Settings, folder: Path) -> None:
        speakers = [(synthesiser, voice) for synthesiser in synthesisers for voice in synthesiser.voices]
        self.voices = [voice for _, voice in speakers]
        self._speakers = {speaker[1].id: speaker for speaker in speakers}
        self._settings = settings
        self._folder = folder
        self._turn = Lock()  # two at a time would both be late
        folder.mkdir(mode=0o700, parents=True, exist_ok=True)
        self._sweep()

    def render(self, request: object, abandoned: Abandoned) -> dict[str, str]:
        """Gives the paths of the files; raises Refused for a request that cannot be spoken."""
        text, voice_id, speed = _read(request)
        if voice_id not in self._speakers:
            raise Refused(f"no voice {voice_id}")
        synthesiser, voice = self._speakers[voice_id]
        began = time.monotonic()
        spoken = SpokenText(text, self._settings.pronunciations, voice.language)
        sound = self._speak(synthesiser, spoken.spoken, voice, speed, abandoned)
        self._sweep()
        files = {"audio_file": self._write_sound(sound)}
        if sound.marks:
            words = timed_words(text, spoken.written_marks(sound.marks), sound.duration)
            files["words_file"] = self._write_words(words)
        _report(voice, text, sound, time.monotonic() - began)
        return files

    def warm_up(self) -> None:
        """Loads the model of the user's voice, so that the first sentence need not wait for it."""
        voice = self._settings.values.get("voice")
        if voice in self._speakers:
            try:
                self.discard(self.render({"text": "Hello.", "voice": voice}, lambda: False))
            except Exception:
                log.exception("%s does not speak", voice)

    def discard(self, files: dict[str, str]) -> None:
        for path in files.values():
            Path(path).unlink(missing_ok=True)

    def _speak(
        self, synthesiser: Synthesiser, text: str, voice: Voice, speed: float, abandoned: Abandoned
    ) -> Sound:
        with self._turn:
            if abandoned():
                raise Refused(_ABANDONED)
            sound = synthesiser.speak(text, voice, speed, abandoned)
        if abandoned():
            raise Refused(_ABANDONED)
        if not sound.samples:
            raise Refused("the voice gave no sound")
        return sound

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

    def _sweep(self) -> None:
        oldest = time.time() - _KEPT_SECONDS
        for path in self._folder.iterdir():
            try:
                if path.stat().st_mtime < oldest:
                    path.unlink()
            except FileNotFoundError:
                pass  # the program was faster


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
