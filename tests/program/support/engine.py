"""The speech engine as the program meets it: a process with a socket and an HTTP side."""

import contextlib
import http.client
import json
import os
import socket
import subprocess
from collections.abc import Iterator
from pathlib import Path

from .checking import PATIENCE, SOURCE, test_home, wait_until


class Engine:
    """An engine in a test home that scripts/test-home has prepared."""

    def __init__(self, home: Path) -> None:
        self.environment = test_home(home)
        self.support = home / "support"
        self.port = int(self.environment["QUORVANE_TEST_PORT"])
        self.socket_path = self.support / "tts.sock"

    def start(self, idle: float = 60, **more: str) -> subprocess.Popen:
        """Returns once the socket answers, or the process has ended."""
        addresses = {
            "QUORVANE_DATA_DIR": str(self.support),
            "QUORVANE_HTTP_PORT": str(self.port),
            "QUORVANE_IDLE_TIMEOUT": str(idle),
        }
        process = subprocess.Popen(
            [self.support / "venv/bin/python3", SOURCE / "engine/tts_server.py"],
            env=os.environ | self.environment | addresses | more,
        )
        wait_until(lambda: self.answers() or process.poll() is not None)
        return process

    @contextlib.contextmanager
    def running(self, **more: str) -> Iterator[subprocess.Popen]:
        process = self.start(**more)
        try:
            yield process
        finally:
            process.terminate()
            process.wait(PATIENCE)

    def answers(self) -> bool:
        try:
            self.connect().close()
        except OSError:
            return False
        return True

    def connect(self) -> socket.socket:
        client = socket.socket(socket.AF_UNIX)
        client.settimeout(PATIENCE)
        client.connect(str(self.socket_path))
        return client

    def send(self, line: bytes) -> dict:
        with self.connect() as client:
            client.sendall(line + b"\n")
            return json.loads(client.makefile().readline())

    def say(self, text: str, voice: str) -> dict:
        return self.send(request(text, voice))

    def words(self, reply: dict) -> list[dict] | None:
        return json.loads(Path(reply["words_file"]).read_text()) if "words_file" in reply else None

    def log(self) -> str:
        return (self.support / "tts.log").read_text()

    def http(self, method: str, path: str, body: str | None = None, **headers: str) -> tuple[int, dict]:
        connection = http.client.HTTPConnection("127.0.0.1", self.port, timeout=PATIENCE)
        connection.request(method, path, body, headers)
        response = connection.getresponse()
        return response.status, json.loads(response.read())


def request(text: str, voice: str) -> bytes:
    return json.dumps({"text": text, "voice": voice, "speed": "1.00", "lang_code": voice[:1]}).encode()
