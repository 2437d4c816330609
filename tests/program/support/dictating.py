"""The voice key and the microphone, as a user works them."""

from .checking import check, wait_until
from .desktop import output, speak, user

VOICE_KEY = 108  # Right Alt; by its name xdotool would press the left one too


def microphone_is_open() -> bool:
    return "Dictation" in output("pactl", "list", "source-outputs")


def begin_take() -> None:
    user("keydown", VOICE_KEY)
    check("the microphone opens", wait_until(microphone_is_open))


def dictate(sample: str) -> None:
    begin_take()
    speak(sample)
    user("keyup", VOICE_KEY)


def tap(times: int) -> None:
    user(*["keydown", VOICE_KEY, "sleep", 0.06, "keyup", VOICE_KEY] * times)  # as long as a finger takes
