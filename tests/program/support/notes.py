"""An application that reads through Quorvane: an editor's window, and a client as a child of that window's process.

    notes.py FOLDER TEXT    starts it
    notes.py FOLDER URL     hands a URL to the one that runs, as its desktop entry does

It takes orders from the pipe FOLDER/orders, one a line, and notes them and all that it is sent in FOLDER/heard.
"""

import json
import os
import select
import socket
import sys
from pathlib import Path
from urllib.parse import parse_qs, urlsplit

CHAPTER = " ".join(f"This is sentence number {number} of a long chapter." for number in range(200))


class Client:
    def __init__(self, folder: Path) -> None:
        self.heard = (folder / "heard").open("ab", buffering=0)
        self.link: socket.socket | None = None
        self.token = None
        self.manner = "read"  # how it answers the shortcut; or "decline", "hang"

    def send(self, **message: object) -> None:
        self.link.sendall(json.dumps(message).encode() + b"\n")

    def obey(self, order: str) -> None:
        if order in ("read", "decline", "hang"):
            self.manner = order
        elif order == "leave":
            self.link = None
        else:  # "hello", or a wake URL
            self.connect(parse_qs(urlsplit(order).query).get("requestId", [None])[0])
        self.heard.write(json.dumps({"obeyed": order}).encode() + b"\n")

    def connect(self, wake: str | None) -> None:
        discovery = Path(os.environ["QUORVANE_TEST_HOME"], "support/Connect/connect.json")
        self.link, self.unfinished = socket.socket(socket.AF_UNIX), b""
        self.link.connect(json.loads(discovery.read_text())["socket"])
        known = {key: value for key, value in {"token": self.token, "wakeRequestId": wake}.items() if value}
        self.send(type="hello", protocol="quorvane-connect", versions=[1], **known,
                  client={"id": "com.example.notes", "name": "<b>Notes</b>", "version": "1"},
                  capabilities=["sentence-events", "hotkey-target"])  # fmt: skip

    def receive(self) -> None:
        data = self.link.recv(65536)
        if not data:
            self.link = None
        *lines, self.unfinished = (self.unfinished + data).split(b"\n")
        for line in lines:
            self.heard.write(line + b"\n")
            message = json.loads(line)
            self.token = message.get("token", self.token)
            if message["type"] == "readRequest" and self.manner == "read":
                self.send(type="read", requestId=message["requestId"], sessionId=message["requestId"], text=CHAPTER)
            elif message["type"] == "readRequest" and self.manner == "decline":
                self.send(type="readDecline", requestId=message["requestId"], reason="noContent")


def serve(folder: Path, window_closed: int) -> None:
    client, orders = Client(folder), os.open(folder / "orders", os.O_RDWR)
    while True:
        ready = select.select([orders, window_closed, *filter(None, [client.link])], [], [])[0]
        if window_closed in ready:
            return
        if orders in ready:
            for order in os.read(orders, 65536).decode().split():
                client.obey(order)
        else:
            client.receive()


def main(folder: Path, argument: str) -> None:
    if "://" in argument:
        (folder / "orders").write_text(argument + "\n")
        return
    window_closed, window_open = os.pipe()
    if os.fork() == 0:
        os.close(window_open)
        return serve(folder, window_closed)
    os.set_inheritable(window_open, True)
    os.execv(Path(__file__).resolve().parents[3] / os.environ.get("QUORVANE_BUILD", "build") / "editor", ["editor", argument, "selected"])


main(Path(sys.argv[1]), sys.argv[2])
