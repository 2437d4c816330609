"""The user's pronunciations: what the voice is given in place of a written term."""

import re
from dataclasses import dataclass

from speech.sound import Mark


@dataclass(frozen=True)
class _Swap:
    written: int  # where the term begins in the written text
    spoken: int  # where its respelling begins in the spoken text
    spoken_end: int
    written_end: int


class SpokenText:
    """A text with its terms respelled, and the way back to the places in the written text."""

    def __init__(self, written: str, pronunciations: list[dict], language: str) -> None:
        says = _applying(pronunciations, language)
        self.spoken = ""
        self._swaps: list[_Swap] = []
        done = 0
        for match in _pattern(says).finditer(written) if says else ():
            self.spoken += written[done : match.start()]
            begins = len(self.spoken)
            self.spoken += says.get(match.group().lower(), match.group())
            self._swaps.append(_Swap(match.start(), begins, len(self.spoken), match.end()))
            done = match.end()
        self.spoken += written[done:]

    def written_marks(self, marks: list[Mark]) -> list[Mark]:
        return [Mark(self._written_place(mark.at), mark.start) for mark in marks]

    def _written_place(self, spoken: int) -> int:
        shift = 0
        for swap in self._swaps:
            if spoken < swap.spoken:
                break
            if spoken < swap.spoken_end:
                return swap.written
            shift = swap.written_end - swap.spoken_end
        return spoken + shift


def _applying(pronunciations: list[dict], language: str) -> dict[str, str]:
    """Terms in lower case. An entry for the language wins over one without, which reaches English only."""
    wanted = ["", "en"] if language.startswith("en") else [language[:2]]
    return {
        entry["term"].lower(): entry["say"]
        for code in wanted
        for entry in pronunciations
        if entry["lang"].lower() == code and entry["term"] and entry["say"]
    }


def _pattern(terms: dict[str, str]) -> re.Pattern[str]:
    """Whole words only, and none inside an address or a path; of two terms the longer one wins."""
    return re.compile("|".join(map(_whole_word, sorted(terms, key=len, reverse=True))), re.IGNORECASE)


def _whole_word(term: str) -> str:
    before = r"(?<![A-Za-z0-9@/.])" if re.match(r"[A-Za-z0-9]", term) else ""
    after = r"(?![A-Za-z0-9])(?!\.[A-Za-z])" if re.search(r"[A-Za-z0-9]$", term) else ""
    return before + re.escape(term) + after
