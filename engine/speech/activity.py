"""Knows whether the engine is in use, so that it can end when it is not."""

import threading
import time


class Activity:
    """Use it as `with activity:` around whatever counts as use."""

    def __init__(self) -> None:
        self._changed = threading.Condition()
        self._running = 0
        self._last = time.monotonic()

    def __enter__(self) -> None:
        with self._changed:
            self._running += 1

    def __exit__(self, *_) -> None:
        with self._changed:
            self._running -= 1
            self._last = time.monotonic()
            self._changed.notify_all()

    def wait_until_idle(self, seconds: float) -> None:
        """Returns once nothing has run for that long."""
        with self._changed:
            while self._running or time.monotonic() < self._last + seconds:
                self._changed.wait(None if self._running else self._last + seconds - time.monotonic())
