"""Stands in for the package sherpa-onnx 1.13.4: the part of its interface that the engine uses, with its refusals.

espeak-ng makes the sound. What it is asked goes to asked.jsonl in the support folder, one line each time.
"""

import ctypes
import json
import os
import re
import sys
import unicodedata
from array import array
from dataclasses import dataclass, field
from functools import cache
from pathlib import Path
from types import SimpleNamespace

_KOKORO_LANGUAGES = "en-us en-gb-x-rp es fr hi it pt-br".split()
_SUPERTONIC_LANGUAGES = "en ko es pt fr ja ar bg cs da de el et fi hi hr hu id it lt lv nl pl ro ru sk sl sv tr uk vi".split()
_MOST_TOKENS = 509


@dataclass(kw_only=True)
class OfflineTtsKokoroModelConfig:
    model: str
    voices: str
    tokens: str
    data_dir: str
    lexicon: str = ""
    lang: str = ""


@dataclass(kw_only=True)
class OfflineTtsSupertonicModelConfig:
    duration_predictor: str
    text_encoder: str
    vector_estimator: str
    vocoder: str
    tts_json: str
    unicode_indexer: str
    voice_style: str


@dataclass(kw_only=True)
class OfflineTtsModelConfig:
    kokoro: OfflineTtsKokoroModelConfig | None = None
    supertonic: OfflineTtsSupertonicModelConfig | None = None
    num_threads: int = 1
    provider: str = "cpu"


@dataclass(kw_only=True)
class OfflineTtsConfig:
    model: OfflineTtsModelConfig
    rule_fsts: str = ""
    max_num_sentences: int = 1
    silence_scale: float = 0.2

    def files(self) -> list[Path]:
        named = [value for key, value in vars(self.model.kokoro or self.model.supertonic).items() if key != "lang"]
        return [Path(name) for names in [*named, self.rule_fsts] for name in names.split(",") if name]

    def validate(self) -> bool:
        return all(file.exists() for file in self.files())


@dataclass(slots=True)
class GenerationConfig:
    sid: int = 0
    speed: float = 1.0
    num_steps: int = 5
    _extra: dict = field(default_factory=dict)

    @property
    def extra(self) -> dict:
        return dict(self._extra)

    @extra.setter
    def extra(self, whole: dict) -> None:
        self._extra = dict(whole)


class OfflineTts:
    def __init__(self, config: OfflineTtsConfig) -> None:
        self._config = config
        self._kokoro = config.model.kokoro
        damaged = any(file.is_file() and file.read_bytes() == b"damaged" for file in config.files())
        if damaged or (self._kokoro and not self._kokoro.lang and not self._kokoro.lexicon):
            os._exit(255)
        _note(loaded="kokoro" if self._kokoro else "supertonic")

    def generate(self, text: str, manner: GenerationConfig, callback=None) -> SimpleNamespace:
        print(text, file=sys.stderr)
        language = manner.extra.get("lang") or (self._kokoro and self._kokoro.lang) or "en-us"
        rules = [Path(rule).name for rule in self._config.rule_fsts.split(",") if rule]
        _note(text=text, lang=language, sid=manner.sid, rules=rules, silence=self._config.silence_scale)
        known = language in (_KOKORO_LANGUAGES if self._kokoro else _SUPERTONIC_LANGUAGES)
        if not known or not any(character.isalnum() for character in text):
            return SimpleNamespace(samples=[], sample_rate=0)

        chinese = self._kokoro and "zh" in self._kokoro.lexicon
        sound = _espeak().say(unicodedata.normalize("NFC", text), "cmn-latn-pinyin" if chinese else language, manner.speed, 50)
        if self._kokoro and any(_tokens(sentence) > _MOST_TOKENS for sentence in re.split(r"[.!?]\s|。", text)):
            os._exit(255)
        return SimpleNamespace(samples=[sample / 32768 for sample in array("h", sound.samples)], sample_rate=sound.rate)


@cache
def _espeak():
    from speech.espeak_library import Library

    return Library()


def _tokens(text: str) -> int:
    """One for each sign of the phonetic alphabet, in the voice that spoke last; four for a Chinese character."""
    phonemes = ctypes.CDLL("libespeak-ng.so.1").espeak_TextToPhonemes
    phonemes.restype = ctypes.c_char_p
    others, chinese = re.subn("[\u4e00-\u9fff]", "", text)
    data = others.encode()
    rest, count = ctypes.c_char_p(data), 4 * chinese
    while rest.value:
        count += 1 + len(phonemes(ctypes.byref(rest), 1, 2).decode())
    return count


def _note(**facts: object) -> None:
    with Path(os.environ["QUORVANE_DATA_DIR"], "asked.jsonl").open("a") as file:
        print(json.dumps(facts), file=file)
