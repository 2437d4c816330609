"""espeak-ng in the place of every neural voice, so that the whole road can be tried without models."""

from collections import defaultdict

from speech.espeak import LANGUAGES, Espeak, times_words
from speech.sound import Abandoned, Sound
from speech.voices import KOKORO_VOICES, SUPERTONIC_VOICES, Voice

_VARIANTS = {"female": ["f1", "f2", "f3", "f4", "f5"], "male": ["m1", "m2", "m3", "m4", "m5", "m6", "m7"]}
_PITCHES = [50, 38, 62, 44, 56]


class FormantVoices:
    """Each voice id has a variant and pitch of its own within its language."""

    def __init__(self, espeak: Espeak) -> None:
        self.voices = KOKORO_VOICES + SUPERTONIC_VOICES
        self._espeak = espeak
        self._manner = _manners(self.voices)

    def speak(self, text: str, voice: Voice, speed: float, abandoned: Abandoned) -> Sound:
        variant, pitch = self._manner[voice.id]
        sound = self._espeak.say(text, f"{LANGUAGES[voice.language]}+{variant}", speed, pitch, abandoned)
        return sound if times_words(voice.language) else Sound(sound.samples, sound.rate)


def _manners(voices: list[Voice]) -> dict[str, tuple[str, int]]:
    manners: dict[str, tuple[str, int]] = {}
    taken: dict[tuple[str, str], int] = defaultdict(int)
    for voice in voices:
        variants = _VARIANTS[voice.gender]
        turn, variant = divmod(taken[voice.language, voice.gender], len(variants))
        manners[voice.id] = (variants[variant], _PITCHES[turn])
        taken[voice.language, voice.gender] += 1
    return manners
