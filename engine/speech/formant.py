"""espeak-ng in the place of the neural voices: where a model fails, and to try the whole road without models."""

from collections import defaultdict
from collections.abc import Iterator

from speech.espeak import Espeak, espeak_voice, times_words
from speech.sound import Sound
from speech.spoken_text import SpokenText
from speech.voices import KOKORO_VOICES, SUPERTONIC_VOICES, Voice

_VARIANTS = {"female": ["f1", "f2", "f3", "f4", "f5"], "male": ["m1", "m2", "m3", "m4", "m5", "m6", "m7"]}
_PITCHES = [50, 38, 62, 44, 56]
_LONGEST_PIECE = 1000  # characters: a moment's work


class FormantVoices:
    """Each voice id has a variant and pitch of its own within its language."""

    def __init__(self, espeak: Espeak) -> None:
        self.voices = KOKORO_VOICES + SUPERTONIC_VOICES
        self._espeak = espeak
        self._manner = _manners(self.voices)

    def speak(self, text: SpokenText, voice: Voice, speed: float) -> Iterator[Sound]:
        variant, pitch = self._manner[voice.id]
        for piece in text.pieces(_LONGEST_PIECE):
            sound = self._espeak.say(piece, f"{espeak_voice(voice.language)}+{variant}", speed, pitch)
            if sound.samples:
                yield sound if times_words(voice.language) else Sound(sound.samples, sound.rate)


def _manners(voices: list[Voice]) -> dict[str, tuple[str, int]]:
    manners: dict[str, tuple[str, int]] = {}
    taken: dict[tuple[str, str], int] = defaultdict(int)
    for voice in voices:
        variants = _VARIANTS[voice.gender]
        turn, variant = divmod(taken[voice.language, voice.gender], len(variants))
        manners[voice.id] = (variants[variant], _PITCHES[turn])
        taken[voice.language, voice.gender] += 1
    return manners
