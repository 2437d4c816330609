"""A text on its way to a voice. However it is mended or cut, each character knows its place in the written text."""

import re
from collections.abc import Callable, Iterable, Iterator, Sequence
from dataclasses import dataclass

from speech.sound import Mark

_ILLEGIBLE = re.compile("[\0-\x08\x0e-\x1f\x7f\ud800-\udfff]")
_LONG_WORD = re.compile(r"[^\s\u4e00-\u9fff]{40}(?=[^\s\u4e00-\u9fff])")
_DOTTED_LETTERS = re.compile(r"(?:[^\W\d]\s?\.\W{0,3}){8,}")  # espeak-ng makes one word of "a.b. c.d."

# Where a piece may end, the best place first.
_PIECE_ENDS = [re.compile(rf"(?s).*(?:{end})") for end in (r"[.!?;:]\s|[。！？；।]", r",\s|[，、—]", r"\s")]


@dataclass(frozen=True)
class SpokenText:
    text: str
    places: Sequence[int]

    @staticmethod
    def of(written: str) -> "SpokenText":
        return SpokenText(written, range(len(written)))

    def __getitem__(self, span: slice) -> "SpokenText":
        return SpokenText(self.text[span], self.places[span])

    def placed(self, marks: list[Mark]) -> list[Mark]:
        """Marks in this text as marks in the written one."""
        return [Mark(self.places[mark.at], mark.start) for mark in marks if 0 <= mark.at < len(self.places)]

    def replaced(self, pattern: re.Pattern[str], by: str | Callable[[str], str]) -> "SpokenText":
        """What comes in the place of a match stands, all of it, for the match's beginning."""
        matches = pattern.finditer(self.text)
        return self._edited((*match.span(), by if isinstance(by, str) else by(match[0])) for match in matches)

    def legible(self) -> "SpokenText":
        """Without what is no character to a library."""
        return self.replaced(_ILLEGIBLE, " ")

    def broken_up(self) -> "SpokenText":
        """Without the long words that crash espeak-ng."""
        runs = _DOTTED_LETTERS.finditer(self.text)
        apart = self._edited((at, at + 1, " ") for run in runs for at in range(*run.span()) if self.text[at] == ".")
        return apart._edited((word.end(), word.end(), " ") for word in _LONG_WORD.finditer(apart.text))

    def split(self, between: re.Pattern[str]) -> Iterator["SpokenText"]:
        begin = 0
        for match in between.finditer(self.text):
            yield self[begin : match.start()]
            begin = match.end()
        yield self[begin:]

    def cut_behind(self, beginnings: re.Pattern[str]) -> Iterator["SpokenText"]:
        begin = 0
        for match in beginnings.finditer(self.text):
            yield self[begin : match.end()]
            begin = match.end()
        yield self[begin:]

    def pieces(self, limit: int, weight: Callable[[str], int] = len) -> Iterator["SpokenText"]:
        """None is blank, and the characters of none weigh more than the limit. A space ends those that go on."""
        begin = 0
        while begin < len(self.text):
            end = self._piece_end(begin, limit, weight)
            piece = self.text[begin:end]
            if piece.strip():
                last = begin + len(piece.rstrip())
                yield self[end - len(piece.lstrip()) : last + self.text.startswith(" ", last)]
            begin = end

    def _piece_end(self, begin: int, limit: int, weight: Callable[[str], int]) -> int:
        load = 0
        for end in range(begin, len(self.text)):
            load += weight(self.text[end])
            if load > limit:
                ends = (pattern.match(self.text, begin + (end - begin) // 3, end) for pattern in _PIECE_ENDS)
                return next((match.end() for match in ends if match), end)
        return len(self.text)

    def _edited(self, edits: Iterable[tuple[int, int, str]]) -> "SpokenText":
        parts: list[str] = []
        places: list[int] = []
        done = 0
        for begin, end, new in edits:
            parts += [self.text[done:begin], new]
            places += [*self.places[done:begin], *[self.places[begin]] * len(new)]
            done = end
        return SpokenText("".join(parts) + self.text[done:], [*places, *self.places[done:]]) if parts else self
