"""The models of Kokoro and Supertonic, run by sherpa-onnx."""

import os
from functools import lru_cache
from pathlib import Path

import sherpa_onnx

from speech.espeak import LANGUAGES, Espeak
from speech.neural import Audio, NeuralVoices, Progress
from speech.sound import Synthesiser
from speech.voices import KOKORO_VOICES, SUPERTONIC_VOICES, Voice


def installed(models: Path, espeak: Espeak) -> list[Synthesiser]:
    families = {"kokoro": Kokoro, "supertonic": Supertonic}
    return [NeuralVoices(make(models / name), espeak) for name, make in families.items() if (models / name).is_dir()]


class Kokoro:
    voices = KOKORO_VOICES

    def __init__(self, folder: Path) -> None:
        self._folder = folder
        self._model = lru_cache(maxsize=2)(self._load)  # a reading may change between two languages

    def generate(self, text: str, voice: Voice, speed: float, progress: Progress) -> Audio:
        return self._model(voice.language).generate(text, sid=voice.speaker, speed=speed, callback=progress)

    def _load(self, language: str) -> sherpa_onnx.OfflineTts:
        english = "gb" if language == "en-GB" else "us"
        by_lexicon = language[:2] in ("en", "zh")
        lexicons = [f"lexicon-{english}-en.txt", "lexicon-zh.txt"] if by_lexicon else []
        config = sherpa_onnx.OfflineTtsKokoroModelConfig(
            model=str(self._folder / "model.onnx"),
            voices=str(self._folder / "voices.bin"),
            tokens=str(self._folder / "tokens.txt"),
            data_dir=str(self._folder / "espeak-ng-data"),
            lexicon=",".join(str(self._folder / name) for name in lexicons),
            lang="" if by_lexicon else LANGUAGES[language],
        )
        return _opened(kokoro=config)


class Supertonic:
    voices = SUPERTONIC_VOICES

    def __init__(self, folder: Path) -> None:
        self._folder = folder
        self._model = lru_cache(maxsize=1)(self._load)

    def generate(self, text: str, voice: Voice, speed: float, progress: Progress) -> Audio:
        manner = sherpa_onnx.GenerationConfig()
        manner.sid = voice.speaker
        manner.speed = speed
        manner.extra = {"lang": voice.language[:2]}
        return self._model().generate(text, manner, callback=progress)

    def _load(self) -> sherpa_onnx.OfflineTts:
        parts = ("duration_predictor", "text_encoder", "vector_estimator", "vocoder")
        config = sherpa_onnx.OfflineTtsSupertonicModelConfig(
            **{part: str(self._folder / f"{part}.int8.onnx") for part in parts},
            tts_json=str(self._folder / "tts.json"),
            unicode_indexer=str(self._folder / "unicode_indexer.bin"),
            voice_style=str(self._folder / "voice.bin"),
        )
        return _opened(supertonic=config)


def _opened(**family) -> sherpa_onnx.OfflineTts:
    threads = max(1, (os.cpu_count() or 2) // 2)  # the other half listens, or belongs to the user
    config = sherpa_onnx.OfflineTtsConfig(
        model=sherpa_onnx.OfflineTtsModelConfig(num_threads=threads, provider="cpu", **family),
        max_num_sentences=1,
    )
    if not config.validate():
        raise RuntimeError("the voice model is incomplete")
    return sherpa_onnx.OfflineTts(config)
