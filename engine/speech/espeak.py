"""espeak-ng, which speaks where no model does and tells the models when a word is said."""

import logging
from dataclasses import replace

from speech.helper import Helper, HelperFailed
from speech.sound import Sound
from speech.spoken_text import SpokenText

log = logging.getLogger("espeak")

_PATIENCE = 5  # seconds, for what takes some milliseconds

# Every other language goes by its first two letters. The plain "cmn" reads characters as English words and digits.
_VOICES = {"en-US": "en-us", "en-GB": "en-gb-x-rp", "pt-BR": "pt-br", "zh-CN": "cmn-latn-pinyin"}


class Espeak:
    """One text at a time. Its process starts at once, so that the first sentence need not wait for it."""

    def __init__(self) -> None:
        self._library = Helper("speech.espeak_library:Library", patience=_PATIENCE)
        self._library.start()

    def say(self, text: SpokenText, voice: str, speed: float = 1.0, pitch: int = 50) -> Sound:
        """Says the text in a voice such as "en-us+f2"; raises HelperFailed when the second try fails, too."""
        try:
            sound = self._library.call("say", text.text, voice, speed, pitch)
        except HelperFailed as failure:
            log.warning("%s; once more, with long words broken up", failure)
            text = text.broken_up()
            sound = self._library.call("say", text.text, voice, speed, pitch)
        return replace(sound, marks=text.placed(sound.marks))


def espeak_voice(language: str) -> str:
    return _VOICES.get(language, language[:2])


def times_words(language: str) -> bool:
    """espeak-ng reads no Japanese characters: it marks whole clauses there."""
    return not language.startswith("ja")
