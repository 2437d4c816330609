"""Neural voices, whatever model they come from, timed by forced alignment."""

import logging
from collections.abc import Callable, Sequence
from dataclasses import replace
from typing import Protocol

import numpy as np

from speech.alignment import aligned_marks
from speech.espeak import LANGUAGES, Espeak, times_words
from speech.sound import Abandoned, Mark, Sound
from speech.voices import Voice

log = logging.getLogger("neural")

# Gets each finished piece and how far it is; 0 as the answer ends the rendering.
Progress = Callable[[np.ndarray, float], int]


class Audio(Protocol):
    samples: Sequence[float]  # from -1 to 1
    sample_rate: int


class Family(Protocol):
    """The voices of one model."""

    voices: list[Voice]

    def generate(self, text: str, voice: Voice, speed: float, progress: Progress) -> Audio: ...


class NeuralVoices:
    def __init__(self, family: Family, espeak: Espeak) -> None:
        self.voices = family.voices
        self._family = family
        self._espeak = espeak

    def speak(self, text: str, voice: Voice, speed: float, abandoned: Abandoned) -> Sound:
        audio = self._family.generate(text, voice, speed, lambda *_: int(not abandoned()))
        samples = np.clip(np.asarray(audio.samples) * 32767, -32768, 32767).astype(np.int16)
        sound = Sound(samples.tobytes(), audio.sample_rate)
        if abandoned() or not times_words(voice.language):
            return sound
        return replace(sound, marks=self._marks(text, voice, speed, sound))

    def _marks(self, text: str, voice: Voice, speed: float, sound: Sound) -> list[Mark] | None:
        likeness = "+f2" if voice.gender == "female" else ""
        marks = aligned_marks(self._espeak.say(text, LANGUAGES[voice.language] + likeness, speed), sound)
        if marks is None:
            log.info("%s: the words could not be found in the sound", voice.id)
        return marks
