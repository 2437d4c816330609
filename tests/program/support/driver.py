"""The program's own driver for the windows of first use (src/shell/UIDriver.h)."""

import tempfile
from pathlib import Path

from .checking import check, wait_until
from .program import Home, Program


class DrivenProgram(Program):
    def __init__(self, home: Home, *arguments: str, **environment: str) -> None:
        self._folder = Path(tempfile.mkdtemp(dir=home.folder))
        self._commands = 0
        self.screen: list[str] = []  # the lines of the last reply
        super().__init__(home, *arguments, QUORVANE_UI_DRIVER=str(self._folder), **environment)

    def ask(self, *fields: object) -> str:
        """The result line."""
        self._commands += 1
        draft, reply = self._folder / "draft", self._folder / f"res.{self._commands}"
        draft.write_text("\t".join(map(str, fields)))
        draft.rename(self._folder / f"cmd.{self._commands}")
        wait_until(lambda: reply.exists() or self.process.poll() is not None)
        result, *self.screen = reply.read_text().splitlines() if reply.exists() else ["error: no reply"]
        return result

    def do(self, *fields: object) -> None:
        """Without it the scenario cannot go on."""
        if not (result := self.ask(*fields)).startswith("ok"):
            raise RuntimeError(f"{fields}: {result} {self.screen}\n{self.log()[-2000:]}")

    def shows(self, name: str, *beginnings: str) -> None:
        """Waits until lines that begin so are all in one reply."""

        def are_shown() -> bool:
            self.do("state")
            return all(any(line.startswith(beginning) for line in self.screen) for beginning in beginnings)

        check(name, wait_until(are_shown), self.screen)
