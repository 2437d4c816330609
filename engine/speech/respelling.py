"""The user's pronunciations: what the voice is given in place of a written term."""

import re

from speech.spoken_text import SpokenText


def respelled(text: SpokenText, pronunciations: list[dict], language: str) -> SpokenText:
    says = _applying(pronunciations, language)
    return text.replaced(_pattern(says), lambda term: says.get(term.lower(), term)) if says else text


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
