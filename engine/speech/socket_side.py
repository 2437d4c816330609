"""The Unix socket: one line with a request, one line with the answer."""

import json
import logging
import os
import select
import socket
import socketserver
import struct
from pathlib import Path

from speech.activity import Activity
from speech.control import Control
from speech.guarded_server import GuardedServer
from speech.narrator import Narrator, Refused

log = logging.getLogger("socket")

_LONGEST_REQUEST = 4 * 1024 * 1024


class SpeechServer(GuardedServer, socketserver.UnixStreamServer):
    def __init__(self, path: Path, narrator: Narrator, control: Control, activity: Activity) -> None:
        self.narrator = narrator
        self.control = control
        self.activity = activity
        path.unlink(missing_ok=True)
        super().__init__(str(path), _Request)

    def server_bind(self) -> None:
        super().server_bind()
        os.chmod(self.server_address, 0o600)

    def answer_waiting(self) -> None:
        """Serves those who had connected when the accepting ended."""
        while select.select([self], [], [], 0)[0]:
            self.handle_request()

    def is_same_user(self, request, client_address) -> bool:
        peer = struct.Struct("iII")  # process, user, group
        return peer.unpack(request.getsockopt(socket.SOL_SOCKET, socket.SO_PEERCRED, peer.size))[1] == os.getuid()


class _Request(socketserver.StreamRequestHandler):
    server: SpeechServer
    timeout = 30

    def handle(self) -> None:
        try:
            line = self.rfile.readline(_LONGEST_REQUEST + 1)
        except (TimeoutError, ConnectionError):
            return
        if line:  # whoever only asks whether the engine is up sends nothing
            with self.server.activity:
                self._answer(line)

    def _answer(self, line: bytes) -> None:
        files: dict[str, str] = {}
        try:
            match _parsed(line):
                case {"method": str(method), "path": str(path)} as request:
                    code, body = self.server.control.answer(method, path, request.get("body"))
                    answer = {"status": "ok", "code": code, "body": body}
                case request:
                    files = self.server.narrator.render(request, self._is_gone)
                    answer = {"status": "ok"} | files
        except Refused as reason:
            log.info("refused: %s", reason)
            answer = {"status": "error", "message": str(reason)}
        except Exception as error:
            log.exception("rendering failed")
            answer = {"status": "error", "message": str(error)}
        try:
            self.wfile.write(json.dumps(answer).encode() + b"\n")
        except OSError:
            self.server.narrator.discard(files)

    def _is_gone(self) -> bool:
        poll = select.poll()
        poll.register(self.connection, 0)
        return bool(poll.poll(0))  # hanging up is reported unasked


def _parsed(line: bytes) -> object:
    if len(line) > _LONGEST_REQUEST:
        raise Refused("the request is too long")
    try:
        return json.loads(line)
    except (ValueError, RecursionError):
        raise Refused("the request is no JSON") from None
