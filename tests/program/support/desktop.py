"""What a user does and sees on the virtual desktop: keys, clicks, speech, the clipboard, another program."""

import contextlib
import json
import os
import subprocess
import tempfile
from collections.abc import Iterator
from pathlib import Path

from .checking import BUILD, PATIENCE, SOURCE, check, wait_until
from .program import Home


def output(*command: object) -> str:
    return subprocess.run(list(map(str, command)), capture_output=True, text=True, timeout=PATIENCE).stdout


def user(*actions: object) -> None:
    """In the words of xdotool: user("keydown", "Alt_R"), user("key", "alt+shift+r")."""
    subprocess.run(["xdotool", *map(str, actions)], check=True, timeout=PATIENCE)


def speak(sample: str | Path) -> None:
    """Plays a file of tests/data, or any other, into the microphone, and returns at its end."""
    subprocess.run(["paplay", SOURCE / "tests/data" / sample], check=True, timeout=PATIENCE)


def clipboard() -> str:
    return output("xclip", "-selection", "clipboard", "-out")


def is_in_front(process: subprocess.Popen) -> bool:
    """Whether one of its windows has the keyboard."""
    return output("xdotool", "getactivewindow", "getwindowpid").strip() == str(process.pid)


def notifications(home: Home) -> Path:
    """A file that tells of all that the desktop is asked to show."""
    calls = home.folder / "notifications"
    with calls.open("w") as heard:
        home.start(["dbus-monitor", "member=Notify"], stdout=heard)
    return calls


def keyboard_map() -> str:
    return output("xkbcomp", "-w", "0", os.environ["DISPLAY"], "-")


@contextlib.contextmanager
def keyboard_layout(*arguments: str) -> Iterator[None]:
    """In the words of setxkbmap."""
    subprocess.run(["setxkbmap", *arguments], check=True)
    try:
        yield
    finally:
        subprocess.run(["setxkbmap", "-layout", "us", "-variant", "", "-option", ""], check=True)


class Tray:
    """A system tray in the screen's top left corner. Made before the program starts."""

    def __init__(self, home: Home) -> None:
        place = ["--edge", "top", "--align", "left", "--widthtype", "pixel", "--width", "120", "--height", "24"]
        tray = home.start(["trayer", *place], stderr=subprocess.DEVNULL)
        self._window = wait_until(lambda: output("xdotool", "search", "--onlyvisible", "--pid", tray.pid).strip())

    def choose(self, *keys: str) -> None:
        """Opens the menu of its one icon and presses these keys there, then Return."""
        wait_until(lambda: "Quorvane" in output("xwininfo", "-tree", "-id", self._window))
        before = output("xdotool", "search", "--onlyvisible", "--class", "Quorvane")
        user("mousemove", 12, 12, "click", 1)
        wait_until(lambda: output("xdotool", "search", "--onlyvisible", "--class", "Quorvane") != before)
        user("key", *keys, "Return")


class Editor:
    """A Qt editor with a menu bar in a process of its own, in front when this returns. Wishes: see editor.cpp."""

    def __init__(self, home: Home, text: str = "", *wishes: str) -> None:
        with tempfile.NamedTemporaryFile(dir=home.folder, suffix=".texts", delete=False) as texts:
            self._texts = Path(texts.name)
            self.process = home.start([BUILD / "editor", text, *wishes], stdout=texts)
        check("an editor comes to the front", wait_until(lambda: is_in_front(self.process) and self._has_keyboard()))

    def _has_keyboard(self) -> bool:
        """The window manager may say so a moment before: an Alt key then goes down elsewhere, and up in the menu bar."""
        return output("xdotool", "getwindowfocus", "getwindowpid").strip() == str(self.process.pid)

    def texts(self) -> list[str]:
        """All that it has held, the present text last."""
        return [json.loads(line)[0] for line in self._texts.read_bytes().split(b"\n")[:-1]]

    def text(self) -> str:
        return self.texts()[-1]

    def expect(self, name: str, text: str) -> None:
        check(name, wait_until(lambda: self.text() == text), repr(self.text()))
