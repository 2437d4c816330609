"""One engine for each support folder, and its process id for whoever looks for it."""

import fcntl
import os
from pathlib import Path


class PidFile:
    """The lock falls with the process, however that ends."""

    def __init__(self, path: Path) -> None:
        self._file = os.open(path, os.O_RDWR | os.O_CREAT, 0o600)

    def claim(self) -> bool:
        """False when another engine runs."""
        try:
            fcntl.flock(self._file, fcntl.LOCK_EX | fcntl.LOCK_NB)
        except BlockingIOError:
            return False
        os.ftruncate(self._file, 0)
        os.pwrite(self._file, f"{os.getpid()}\n".encode(), 0)
        return True

    def release(self) -> None:
        os.ftruncate(self._file, 0)
        os.close(self._file)
