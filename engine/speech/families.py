"""Kokoro and Supertonic: what each has to be given so that it says what is written."""

import importlib.util
import re
import unicodedata
from collections.abc import Iterator
from pathlib import Path

from speech.espeak import espeak_voice
from speech.helper import Helper
from speech.neural import Family
from speech.sound import Sound
from speech.spoken_text import SpokenText
from speech.voices import KOKORO_VOICES, SUPERTONIC_VOICES, Voice

_PATIENCE = 60  # seconds, to load a model and say one piece
_LONGEST_PIECE = 200  # in letters

# Nothing stops Kokoro within a piece, and a listener who has jumped on or chosen another voice waits for its end.
_LONG_CLAUSES = re.compile(r"(?s).{60,}?[,;:—]\s+(?=.{40})")

_TITLES = "Mr Mrs Ms Dr Prof St Mt Jr Sr Sra Srta Dra Mme Mlle Sig Dott Hr Fr vs".split()
_TITLE_STOP = re.compile("(?:%s)" % "|".join(rf"(?<=\b{title})" for title in _TITLES) + r"\.(?=\s+\w)")
_INNER_STOP = re.compile(r"(?<=\b[A-Za-z])\.(?=\s+\w)|(?<=[^\W\d])\.(?=\s+[a-zß-öø-ÿ\d])")  # "J. Lee", "etc. and"
_ELLIPSIS = re.compile(r"(?:…|\.\.\.)[.…]*\s*")
_COLON_IN_NUMBER = re.compile(r"(?<=\d):(?=\d)")
_FULL_HOUR = re.compile(r"(?<=\d)(?<!:\d\d):00(?![:\d])")  # "nine zero zero"
_CURRENCIES = {"$": ("dollar", "cent", "cents"), "€": ("euro", "cent", "cents"), "£": ("pound", "penny", "pence")}
_MONEY = re.compile(r"(?<!\w)([$€£])(\d+(?:,\d{3})*)(\.\d+)?( thousand| (?:m|b|tr)illion)?(?!\w|[.,]\d)")
_KOKORO_LETTERS = re.compile(r"[\0-\u024f\u0900-\u097f]")  # Latin and Devanagari
_AFTER_SENTENCE = re.compile(r"(?<=[.!?])(?<!\d\.)\s+")  # but not after an ordinal number: "3. Mai"


def installed(models: Path) -> list[Family]:
    if not importlib.util.find_spec("sherpa_onnx"):  # only the helpers load it
        raise ImportError("the package sherpa-onnx is missing")
    families = {"kokoro": Kokoro, "supertonic-3": Supertonic}
    return [make(models / name) for name, make in families.items() if (models / name).is_dir()]


class Kokoro:
    voices = KOKORO_VOICES

    def __init__(self, folder: Path) -> None:
        self._model = Helper("speech.sherpa:Kokoro", folder.absolute(), patience=_PATIENCE)

    def pieces(self, text: SpokenText, voice: Voice) -> Iterator[SpokenText]:
        """It would make a comma of the colon, and has an espeak-ng of its own to crash."""
        if voice.language.startswith("en"):
            text = text.replaced(_MONEY, _money_as_said).replaced(_FULL_HOUR, "")
        for clauses in _mended(text).replaced(_COLON_IN_NUMBER, " ").broken_up().cut_behind(_LONG_CLAUSES):
            yield from clauses.pieces(_LONGEST_PIECE, _weight)

    def generate(self, text: str, voice: Voice, speed: float) -> Sound:
        chinese = voice.language == "zh-CN"  # its characters go to a lexicon, what stands between them is English
        language = "en-us" if chinese else espeak_voice(voice.language)
        goes_on = text.endswith(" ") and text[-2].isalnum()
        return self._model.call("generate", text.strip(), voice.speaker, speed, language, chinese, goes_on)


class Supertonic:
    voices = SUPERTONIC_VOICES

    def __init__(self, folder: Path) -> None:
        self._model = Helper("speech.sherpa:Supertonic", folder.absolute(), patience=_PATIENCE)

    def pieces(self, text: SpokenText, voice: Voice) -> Iterator[SpokenText]:
        """It would drop the space after each stop within a piece."""
        for sentence in _mended(text).split(_AFTER_SENTENCE):
            yield from sentence.pieces(_LONGEST_PIECE)

    def generate(self, text: str, voice: Voice, speed: float) -> Sound:
        """It knows letters and their accents only apart."""
        decomposed = unicodedata.normalize("NFKD", text.strip())
        return self._model.call("generate", decomposed, voice.speaker, speed, voice.language[:2])


def _mended(text: SpokenText) -> SpokenText:
    """An ellipsis would glue its neighbours into one word, and any stop would end a sentence."""
    return text.replaced(_ELLIPSIS, ", ").replaced(_TITLE_STOP, "").replaced(_INNER_STOP, "")


def _money_as_said(written: str) -> str:
    """Else "$3.50" is "dollar three point five zero"."""
    sign, whole, fraction, scale = _MONEY.match(written).groups("")
    unit, hundredth, hundredths = _CURRENCIES[sign]
    if scale or len(fraction) not in (0, 3):
        return f"{whole}{fraction}{scale} {unit}s"
    units = f"{whole} {unit}" + "s" * (whole != "1")
    if not (small := fraction.lstrip(".0")):
        return units
    coins = f"{small} {hundredth if small == '1' else hundredths}"
    return coins if whole == "0" else f"{units} {coins}"


def _weight(character: str) -> int:
    """In letters, by the sounds that it may take: at 510 of them Kokoro's process ends."""
    kind = unicodedata.category(character)
    if kind[0] in "NS" or character in "%&@#*/\\":
        return 8
    if "\u4e00" <= character <= "\u9fff":
        return 3
    if kind[0] not in "PZ" and not _KOKORO_LETTERS.match(character):
        return 16  # it is spelled out, with the name of its script
    return 2 if kind == "Lu" else 1
