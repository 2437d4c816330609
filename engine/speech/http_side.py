"""The HTTP side: settings and the list of languages, for programs of this user only."""

import json
import logging
import os
import socketserver
from http import HTTPStatus
from http.server import BaseHTTPRequestHandler

from speech.activity import Activity
from speech.control import Control
from speech.guarded_server import GuardedServer

log = logging.getLogger("http")

_LONGEST_BODY = 4 * 1024 * 1024


class ControlServer(GuardedServer, socketserver.TCPServer):
    allow_reuse_address = True
    daemon_threads = True

    def __init__(self, port: int, control: Control, activity: Activity) -> None:
        self.control = control
        self.activity = activity
        super().__init__(("127.0.0.1", port), _Request)

    def is_same_user(self, request, client_address) -> bool:
        """Everybody on this computer reaches the port. The system knows who is at the other end."""
        theirs, ours = (f":{address[1]:04X}" for address in (client_address, self.server_address))
        with open("/proc/net/tcp") as table:
            connections = [line.split() for line in table]
        users = {entry[7] for entry in connections if entry[1].endswith(theirs) and entry[2].endswith(ours)}
        return users == {str(os.getuid())}


class _Request(BaseHTTPRequestHandler):
    server: ControlServer
    timeout = 10

    def _serve(self) -> None:
        if not self._is_local():
            self._reply(HTTPStatus.FORBIDDEN, {"message": "only programs of this computer are answered"})
            return
        with self.server.activity:
            self._reply(*self.server.control.answer(self.command, self.path, self._body()))

    do_GET = do_PUT = do_POST = _serve

    def _is_local(self) -> bool:
        """A web page in a browser sends its origin, or the name that it had pointed to this address."""
        port = self.server.server_address[1]
        hosts = (f"127.0.0.1:{port}", f"localhost:{port}")
        return "Origin" not in self.headers and self.headers.get("Host", "").lower() in hosts

    def _body(self) -> object:
        """None when there is none, or no JSON of a usable length."""
        length = self.headers.get("Content-Length", "")
        try:
            return json.loads(self.rfile.read(int(length))) if 0 < int(length) <= _LONGEST_BODY else None
        except (ValueError, RecursionError):
            return None

    def _reply(self, status: HTTPStatus, content: dict) -> None:
        body = json.dumps(content, ensure_ascii=False).encode("utf-8", "replace")
        self.send_response(status)
        self.send_header("Content-Type", "application/json")
        self.send_header("Content-Length", str(len(body)))
        self.end_headers()
        self.wfile.write(body)

    def log_message(self, format: str, *arguments) -> None:
        log.info(format, *arguments)
