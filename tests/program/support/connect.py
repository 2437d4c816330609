"""Another application, as the Connect server meets it."""

import itertools
import json
import socket
import time
from pathlib import Path

from .checking import PATIENCE
from .program import Home


def connect_folder(home: Home) -> Path:
    return home.folder / "support/Connect"


class Client:
    """A connection to the program that runs in the home."""

    def __init__(self, home: Home) -> None:
        self.socket = socket.socket(socket.AF_UNIX)
        self.socket.connect(json.loads((connect_folder(home) / "connect.json").read_text())["socket"])
        self.socket.settimeout(PATIENCE)
        self._lines = self.socket.makefile("rb")

    def send(self, type: str, **fields: object) -> None:
        self.socket.sendall(json.dumps({"type": type, **fields}).encode() + b"\n")

    def hello(self, name: str, **fields: object) -> "Client":
        client = {"id": "org.example." + name.lower(), "name": name, "version": "1"}
        self.send("hello", protocol="quorvane-connect", versions=[1], client=client, **fields)
        return self

    def until(self, type: str, **fields: object) -> dict:
        """The next message of that type with these values; empty when the connection ends or the time runs out first."""
        wanted = {"type": type, **fields}.items()
        deadline = time.monotonic() + PATIENCE
        lines = itertools.takewhile(lambda _: time.monotonic() < deadline, self._lines)
        try:
            return next((message for message in map(json.loads, lines) if wanted <= message.items()), {})
        except OSError:
            return {}

    def close(self) -> None:
        self._lines.close()
        self.socket.close()
