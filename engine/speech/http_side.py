"""The HTTP side: settings and the list of languages, for programs of this computer only."""

import json
import logging
import os
import re
import socketserver
from http import HTTPStatus
from http.server import BaseHTTPRequestHandler
from urllib.parse import unquote

from speech.activity import Activity
from speech.settings import Settings
from speech.voices import Voice, languages

log = logging.getLogger("http")

_LONGEST_BODY = 4 * 1024 * 1024
_INSTALL = re.compile(r"/languages/([^/]+)/install")


class ControlServer(socketserver.ThreadingTCPServer):
    allow_reuse_address = True
    daemon_threads = True

    def __init__(self, port: int, voices: list[Voice], settings: Settings, activity: Activity) -> None:
        self.voices = voices
        self.settings = settings
        self.activity = activity
        super().__init__(("127.0.0.1", port), _Request)

    def handle_error(self, request, client_address) -> None:
        log.exception("a request failed")


class _Request(BaseHTTPRequestHandler):
    server: ControlServer
    timeout = 10

    def do_GET(self) -> None:
        self._serve({"/settings": self._settings, "/languages": self._languages})

    def do_PUT(self) -> None:
        self._serve({"/settings": self._take_settings})

    def do_POST(self) -> None:
        install = _INSTALL.fullmatch(self.path)
        self._serve({self.path: lambda: self._install(unquote(install[1]))} if install else {})

    def _serve(self, routes: dict) -> None:
        if not self._is_local():
            self._reply(HTTPStatus.FORBIDDEN, {"message": "only programs of this computer are answered"})
        elif self.path not in routes:
            self._reply(HTTPStatus.NOT_FOUND, {"message": "there is nothing here"})
        elif self.path == "/settings" and not self._is_same_user():
            self._reply(HTTPStatus.FORBIDDEN, {"message": "these settings are another user's"})
        else:
            with self.server.activity:
                routes[self.path]()

    def _is_local(self) -> bool:
        """A web page in a browser sends its origin, or the name that it had pointed to this address."""
        port = self.server.server_address[1]
        hosts = (f"127.0.0.1:{port}", f"localhost:{port}")
        return "Origin" not in self.headers and self.headers.get("Host", "").lower() in hosts

    def _is_same_user(self) -> bool:
        """Everybody on this computer reaches the port. The system knows who is at the other end."""
        theirs, ours = (f":{address[1]:04X}" for address in (self.client_address, self.server.server_address))
        with open("/proc/net/tcp") as table:
            connections = [line.split() for line in table]
        users = {entry[7] for entry in connections if entry[1].endswith(theirs) and entry[2].endswith(ours)}
        return users == {str(os.getuid())}

    def _settings(self) -> None:
        self._reply(HTTPStatus.OK, {"settings": self.server.settings.values})

    def _languages(self) -> None:
        self._reply(HTTPStatus.OK, {"languages": languages(self.server.voices)})

    def _take_settings(self) -> None:
        length = self.headers.get("Content-Length", "")
        if not length.isdecimal() or int(length) > _LONGEST_BODY:
            self._reply(HTTPStatus.BAD_REQUEST, {"message": "the body has no usable length"})
            return
        try:
            self.server.settings.replace(json.loads(self.rfile.read(int(length))))
        except (ValueError, RecursionError) as error:
            self._reply(HTTPStatus.BAD_REQUEST, {"message": str(error)})
        else:
            self._settings()

    def _install(self, code: str) -> None:
        """Every voice comes with the engine's setup, so a language speaks already or not at all."""
        if any(voice.language == code for voice in self.server.voices):
            self._reply(HTTPStatus.OK, {})
        else:
            self._reply(HTTPStatus.CONFLICT, {"message": f"The reading engine has no voices for {code}."})

    def _reply(self, status: HTTPStatus, content: dict) -> None:
        body = json.dumps(content, ensure_ascii=False).encode("utf-8", "replace")
        self.send_response(status)
        self.send_header("Content-Type", "application/json")
        self.send_header("Content-Length", str(len(body)))
        self.end_headers()
        self.wfile.write(body)

    def log_message(self, format: str, *arguments) -> None:
        log.info(format, *arguments)
