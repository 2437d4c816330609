"""Finds the words in a sound that came without times.

espeak-ng says the same text and knows when it says each word. Both sounds are cut into short frames, described by how
they sound whoever speaks, and laid over each other by dynamic time warping; the marks move along.
"""

from functools import cache
from typing import NamedTuple

import numpy as np

from speech.sound import Mark, Sound

_STEP = 0.01  # seconds from frame to frame
_WINDOW = 0.025
_BANDS = 26
_LOWEST_HZ, _HIGHEST_HZ = 80, 3800
_COEFFICIENTS = 13
_SILENCE = 1e-3  # of the loudest frame's power

# In units of the distance between two frames: the same text is about 3.6 apart on the way, another one 4.4, noise 4.6.
_WAITING = 0.4  # added while one sound stands still, so that a way straight on is taken where both are equal
_POOR_MATCH = 4.35
_LEAST_JUDGED = 100  # frames: in a shorter sound the same text may be as far apart as noise

# How far the two may drift apart: three seconds, in long sounds a third of them.
_LEAST_REACH = 300
_REACH = 1 / 3

# A voice is silent for some hundredths of a second within words; from here on (in steps) it pauses.
_PAUSE = 12


class _Frames(NamedTuple):
    """Mel cepstra, each with mean 0 and variance 1, from the first audible frame to the last one."""

    cepstra: np.ndarray
    audible: np.ndarray
    begin: int


def aligned_marks(model: Sound, sound: Sound, trusted: bool = False) -> list[Mark] | None:
    """The marks of `model` where `sound` says the same; None when it is not trusted to, and does not sound like it."""
    source, target = _frames(model), _frames(sound)
    if not model.marks or source is None or target is None:
        return None
    way, distance = _match(source.cepstra, target.cepstra)
    if distance > _POOR_MATCH and len(target.cepstra) >= _LEAST_JUDGED and not trusted:
        return None
    places = np.interp([mark.start / _STEP - source.begin for mark in model.marks], np.arange(len(way)), way)
    return [
        Mark(mark.at, (_past_pause(place, target.audible) + target.begin) * _STEP)
        for mark, place in zip(model.marks, places)
    ]


def _past_pause(place: float, audible: np.ndarray) -> float:
    """A word met in a pause begins after it."""
    silent = int(np.argmax(audible[int(place) :]))
    return place + silent if silent >= _PAUSE else float(place)


def _frames(sound: Sound) -> _Frames | None:
    samples = np.frombuffer(sound.samples, np.int16).astype(np.float32)
    window = int(_WINDOW * sound.rate)
    padded = np.pad(samples, (window // 2, window))  # a frame's number is the time of its middle
    starts = (np.arange(int(len(samples) / sound.rate / _STEP)) * _STEP * sound.rate).astype(int)
    cut = np.lib.stride_tricks.sliding_window_view(padded, window)[starts] * np.hanning(window).astype(np.float32)
    size = 1 << (window - 1).bit_length()
    power = np.abs(np.fft.rfft(cut, size)) ** 2 @ _mel_bands(sound.rate, size)

    loudness = power.sum(axis=1)
    audible = loudness > loudness.max(initial=0) * _SILENCE
    if not audible.any():
        return None
    begin, end = np.flatnonzero(audible)[[0, -1]] + [0, 1]
    heard = power[begin:end]
    cepstra = np.log(heard + heard.max() * 1e-6) @ _cosines()
    return _Frames((cepstra - cepstra.mean(axis=0)) / (cepstra.std(axis=0) + 1e-6), audible[begin:end], int(begin))


@cache
def _mel_bands(rate: int, size: int) -> np.ndarray:
    mels = np.linspace(np.log1p(_LOWEST_HZ / 700), np.log1p(_HIGHEST_HZ / 700), _BANDS + 2)
    low, middle, high = (700 * np.expm1(mels[i : i + _BANDS]) for i in range(3))
    hertz = np.arange(size // 2 + 1)[:, None] * rate / size
    return np.maximum(0, np.minimum((hertz - low) / (middle - low), (high - hertz) / (high - middle)))


@cache
def _cosines() -> np.ndarray:
    return np.cos(np.pi / _BANDS * (np.arange(_BANDS)[:, None] + 0.5) * np.arange(_COEFFICIENTS))


def _match(model: np.ndarray, sound: np.ndarray) -> tuple[np.ndarray, float]:
    """For each frame of `model` the frame of `sound` that it meets first, and the mean distance on that way.

    Only a band around the diagonal is looked at: row i holds the columns from first[i] on.
    """
    rows, columns = len(model), len(sound)
    width = min(columns, max(_LEAST_REACH, int(columns * _REACH)))
    first = np.linspace(0, columns - width, rows).round().astype(int)
    cost = np.full((rows, width), np.inf)
    squares = (sound**2).sum(axis=1)
    for i in range(rows):
        band = slice(first[i], first[i] + width)
        distance = np.sqrt(np.maximum(0, squares[band] + model[i] @ model[i] - 2 * (sound[band] @ model[i])))
        # Walking along the row adds up its distances, so the best place to enter it is a running minimum.
        walked = np.cumsum(distance + _WAITING)
        entered = _entering(cost[i - 1], first[i] - first[i - 1]) if i else np.where(np.arange(width), np.inf, 0)
        cost[i] = np.minimum.accumulate(entered + distance - walked) + walked
    way, steps = _way_back(cost, first)
    return way, cost[-1, -1] / steps


def _entering(above: np.ndarray, shift: int) -> np.ndarray:
    """The cheapest way into each place of a row from the row above, which begins `shift` columns further left."""
    padded = np.pad(above, (1, shift), constant_values=np.inf)
    straight, diagonal = padded[shift + 1 :], padded[shift : shift + len(above)]
    return np.minimum(straight + _WAITING, diagonal)


def _way_back(cost: np.ndarray, first: np.ndarray) -> tuple[np.ndarray, int]:
    width = cost.shape[1]
    way = np.empty(len(cost))
    row, column, steps = len(cost) - 1, first[-1] + width - 1, 1

    def at(row: int, column: int) -> float:
        place = column - first[row]
        return cost[row, place] if row >= 0 and 0 <= place < width else np.inf

    while row or column:
        diagonal, up, left = at(row - 1, column - 1), at(row - 1, column) + _WAITING, at(row, column - 1) + _WAITING
        way[row] = column
        if diagonal <= min(up, left):
            row, column = row - 1, column - 1
        elif up <= left:
            row -= 1
        else:
            column -= 1
        steps += 1
    way[0] = 0
    return way, steps
