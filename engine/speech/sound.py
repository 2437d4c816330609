"""What every synthesiser gives: sound, and where in it the text is being said."""

from collections.abc import Callable
from dataclasses import dataclass
from typing import Protocol

from speech.voices import Voice

# Asked between two steps of a rendering: true once nobody waits for it any more.
Abandoned = Callable[[], bool]


@dataclass(frozen=True)
class Mark:
    """The voice begins to say the text at the character `at`, `start` seconds into the sound."""

    at: int
    start: float


@dataclass(frozen=True)
class Sound:
    """Mono sound of 16-bit samples. Without marks nothing is known about the words in it."""

    samples: bytes
    rate: int
    marks: list[Mark] | None = None

    @property
    def duration(self) -> float:
        return len(self.samples) / 2 / self.rate


class Synthesiser(Protocol):
    """Speaks for the voices that it lists, one text at a time."""

    voices: list[Voice]

    def speak(self, text: str, voice: Voice, speed: float, abandoned: Abandoned) -> Sound: ...
