"""Neural voices, whatever model they come from, timed by forced alignment."""

import logging
from collections.abc import Iterator
from dataclasses import replace
from typing import Protocol

from speech.alignment import aligned_marks
from speech.espeak import Espeak, espeak_voice, times_words
from speech.helper import HelperFailed
from speech.sound import Mark, Sound
from speech.spoken_text import SpokenText
from speech.voices import KOKORO, Voice

log = logging.getLogger("neural")


class Family(Protocol):
    """The voices of one model."""

    voices: list[Voice]

    def pieces(self, text: SpokenText, voice: Voice) -> Iterator[SpokenText]:
        """The text as the model has to be given it."""

    def generate(self, text: str, voice: Voice, speed: float) -> Sound:
        """Without samples, and maybe without a rate, when it finds nothing to say."""


class NeuralVoices:
    def __init__(self, family: Family, espeak: Espeak) -> None:
        self.voices = family.voices
        self._family = family
        self._espeak = espeak

    def speak(self, text: SpokenText, voice: Voice, speed: float) -> Iterator[Sound]:
        for piece in self._family.pieces(text, voice):
            sound = self._family.generate(piece.text, voice, speed)
            if sound.samples:
                yield replace(sound, marks=self._marks(piece, voice, speed, sound))
            elif any(character.isalnum() for character in piece.text):
                raise HelperFailed("the model said nothing")

    def _marks(self, text: SpokenText, voice: Voice, speed: float, sound: Sound) -> list[Mark] | None:
        if not times_words(voice.language):
            return None
        likeness = "+f2" if voice.gender == "female" else ""
        try:
            model = self._espeak.say(text, espeak_voice(voice.language) + likeness, speed)
            marks = aligned_marks(model, sound, trusted=voice.provider == KOKORO)  # it says each sound that it is given
        except HelperFailed:
            marks = None
        if marks is None:
            log.info("%s: the words could not be found in the sound", voice.id)
        return marks
