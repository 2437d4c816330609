"""The models of Kokoro and Supertonic, run by sherpa-onnx. Each class lives in a helper process."""

import os
from functools import cache
from pathlib import Path

import numpy as np
import sherpa_onnx

from speech.sound import Sound

_QUIET = 0.01  # of the loudest sample
_BEFORE_SPEECH, _AFTER_SPEECH = 0.08, 0.32  # seconds of quiet that stay
_BETWEEN_WORDS = 0.12  # after a piece within a phrase


class Kokoro:
    def __init__(self, folder: Path) -> None:
        self._folder = folder
        self._model = cache(self._load)

    def generate(self, text: str, speaker: int, speed: float, language: str, chinese: bool, goes_on: bool) -> Sound:
        sound = _sound(self._model(chinese).generate(text, _manner(speaker, speed, language)))
        return _with_short_pauses(sound, goes_on)

    def _load(self, chinese: bool) -> sherpa_onnx.OfflineTts:
        """One serves all languages but Chinese, whose rules would turn the digits of every text into Chinese."""
        config = sherpa_onnx.OfflineTtsKokoroModelConfig(
            model=str(self._folder / "model.onnx"),
            voices=str(self._folder / "voices.bin"),
            tokens=str(self._folder / "tokens.txt"),
            data_dir=str(self._folder / "espeak-ng-data"),
            lexicon=str(self._folder / "lexicon-zh.txt") if chinese else "",
            lang="en-us",
        )
        rules = [str(self._folder / f"{rule}-zh.fst") for rule in ("phone", "date", "number") if chinese]
        return _opened(rules, kokoro=config)


class Supertonic:
    def __init__(self, folder: Path) -> None:
        parts = ("duration_predictor", "text_encoder", "vector_estimator", "vocoder")
        config = sherpa_onnx.OfflineTtsSupertonicModelConfig(
            **{part: str(folder / f"{part}.int8.onnx") for part in parts},
            tts_json=str(folder / "tts.json"),
            unicode_indexer=str(folder / "unicode_indexer.bin"),
            voice_style=str(folder / "voice.bin"),
        )
        self._model = _opened([], supertonic=config)

    def generate(self, text: str, speaker: int, speed: float, language: str) -> Sound:
        manner = _manner(speaker, speed, language)
        manner.num_steps = 8  # as its makers run this model
        return _sound(self._model.generate(text, manner))


def _opened(rules: list[str], **family) -> sherpa_onnx.OfflineTts:
    cores = len(os.sched_getaffinity(0))
    threads = max(min(cores, 2), cores // 2)  # the other half listens, or belongs to the user
    config = sherpa_onnx.OfflineTtsConfig(
        model=sherpa_onnx.OfflineTtsModelConfig(num_threads=threads, provider="cpu", **family),
        rule_fsts=",".join(rules),
        max_num_sentences=1,
        silence_scale=1.0,  # else every pause is cut to a fifth
    )
    if not config.validate():
        raise FileNotFoundError("the voice model is incomplete")
    return sherpa_onnx.OfflineTts(config)


def _manner(speaker: int, speed: float, language: str) -> sherpa_onnx.GenerationConfig:
    manner = sherpa_onnx.GenerationConfig()
    manner.sid = speaker
    manner.speed = speed
    manner.extra = {"lang": language}  # whole: setting one key changes only a copy
    return manner


def _sound(audio) -> Sound:
    samples = np.clip(np.asarray(audio.samples) * 32767, -32768, 32767).astype(np.int16)
    return Sound(samples.tobytes(), audio.sample_rate)


def _with_short_pauses(sound: Sound, goes_on: bool) -> Sound:
    """Kokoro is silent before and after all that it says in one go: 0.9 s between pieces, 1.6 s at a Chinese comma."""
    samples = np.frombuffer(sound.samples, np.int16)
    level = np.abs(samples.astype(np.int32))
    loud = np.flatnonzero(level > level.max(initial=0) * _QUIET)
    at = np.arange(len(samples))
    until, since = at + _BEFORE_SPEECH * sound.rate, at - _AFTER_SPEECH * sound.rate
    near_speech = np.searchsorted(loud, until) > np.searchsorted(loud, since)
    if goes_on and len(loud):
        near_speech[loud[-1] + int(_BETWEEN_WORDS * sound.rate) :] = False
    return Sound(samples[near_speech].tobytes(), sound.rate)
