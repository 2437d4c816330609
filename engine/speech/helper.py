"""Keeps an object in a process of its own: some texts crash the libraries that speak, or never let them return."""

import pickle
import socket
import subprocess
import sys
from pathlib import Path


class HelperFailed(Exception):
    """The text says why, and never what was to be spoken."""


class Helper:
    """The object is `maker(*arguments)`, where `maker` is a name such as "speech.sherpa:Kokoro". One call at a time."""

    def __init__(self, maker: str, *arguments: object, patience: float) -> None:
        self._making = (maker, arguments)
        self._patience = patience
        self._process: subprocess.Popen | None = None

    def start(self) -> None:
        """Does not wait. Without it the first call starts the process."""
        if self._process:
            self._process.kill()
            self._process.wait()
            self._connection.close()
        self._connection, theirs = socket.socketpair()
        with theirs:
            self._process = subprocess.Popen(
                [sys.executable, "-EB" if sys.dont_write_bytecode else "-E", "-m", "speech.helper_process"],
                cwd=Path(__file__).parents[1],
                stdin=theirs,
                stdout=subprocess.DEVNULL,
                stderr=subprocess.DEVNULL,  # the libraries print the user's text
            )
        self._connection.settimeout(self._patience)
        self._connection.sendall(pickle.dumps(self._making))

    def call(self, method: str, *arguments: object):
        """What the object's method gives. A process that dies or hangs over it is replaced at once."""
        if not self._process or self._process.poll() is not None:
            self.start()
        try:
            self._connection.sendall(pickle.dumps((method, arguments)))
            with self._connection.makefile("rb") as answers:
                result, failure = pickle.load(answers)
        except (EOFError, OSError, pickle.UnpicklingError) as error:
            self.start()
            raise HelperFailed("its process hung" if isinstance(error, TimeoutError) else "its process died") from None
        if failure:
            raise HelperFailed(failure)
        return result
