"""From marks in the sound to the words as they are written, each with its time."""

import re
import unicodedata
from collections.abc import Iterator
from dataclasses import dataclass

from speech.sound import Mark

# Scripts without spaces are timed character by character; a long dash parts two words like a space.
_UNSPACED = "\u3040-\u30ff\u3400-\u4dbf\u4e00-\u9fff\uf900-\ufaff\U00020000-\U0003ffff"
_TOKEN = re.compile(f"[{_UNSPACED}]|[^\\s—…{_UNSPACED}]+")
_SPOKEN_SIGNS = "%‰&@#§"


@dataclass
class _Token:
    text: str
    begin: int
    end: int
    start: float | None = None


def timed_words(text: str, marks: list[Mark], duration: float) -> list[dict]:
    """Every written word once, also where the voice says more ("$1,250"), in rising order."""
    tokens = list(_tokens(text))
    if not tokens:  # a voice may name marks that are no words
        return []
    _place(marks, tokens)
    _fill(tokens, duration)
    ends = [token.start for token in tokens[1:]] + [duration]
    return [{"t": token.text, "s": round(token.start, 3), "e": round(end, 3)} for token, end in zip(tokens, ends)]


def _tokens(text: str) -> Iterator[_Token]:
    for match in _TOKEN.finditer(text):
        begin, end = match.span()
        while begin < end and _is_silent(text[begin]):
            begin += 1
        while end > begin and _is_silent(text[end - 1]):
            end -= 1
        if begin < end:
            yield _Token(text[begin:end], begin, end)


def _is_silent(character: str) -> bool:
    return unicodedata.category(character).startswith("P") and character not in _SPOKEN_SIGNS


def _place(marks: list[Mark], tokens: list[_Token]) -> None:
    """A word starts at its first mark. Marks that lead back belong to what is being said already."""
    current = 0
    for mark in marks:
        reached = next((i for i in range(current, len(tokens)) if mark.at < tokens[i].end), len(tokens))
        if reached < len(tokens) and tokens[reached].start is None:
            tokens[reached].start = mark.start
        current = min(reached, len(tokens) - 1)


def _fill(tokens: list[_Token], duration: float) -> None:
    """Voices run short words together ("of the"): those share the time of their group by their letters."""
    if tokens and tokens[0].start is None:
        tokens[0].start = 0.0
    known = [i for i, token in enumerate(tokens) if token.start is not None]
    for first, following in zip(known, known[1:] + [len(tokens)]):
        begins = tokens[first].start
        ends = tokens[following].start if following < len(tokens) else duration
        letters = sum(len(token.text) for token in tokens[first:following])
        said = 0
        for token in tokens[first:following]:
            token.start = begins + (ends - begins) * said / letters
            said += len(token.text)
