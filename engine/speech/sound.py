"""What every synthesiser gives: sound, and where in it the text is being said."""

from dataclasses import dataclass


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


def joined(sounds: list[Sound]) -> Sound:
    """One after the other; there is at least one, and all have the same rate. It has marks when each of them has."""
    marks, begins = [], 0.0
    for sound in sounds:
        marks += [Mark(mark.at, begins + mark.start) for mark in sound.marks or []]
        begins += sound.duration
    timed = all(sound.marks is not None for sound in sounds)
    return Sound(b"".join(sound.samples for sound in sounds), sounds[0].rate, marks if timed else None)
