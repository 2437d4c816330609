"""A web server on this computer, in the place of a host that the program downloads from."""

import http.server
import re
import threading


class Host(http.server.ThreadingHTTPServer):
    def __init__(self) -> None:
        super().__init__(("127.0.0.1", 0), _Request)
        self.address = f"http://127.0.0.1:{self.server_port}"
        self.files: dict[str, bytes] = {}
        self.cut_at: int | None = None  # no file is sent beyond this byte
        self.resumes = True
        self.sent: list[tuple[str, int]] = []  # which file, from which byte on
        threading.Thread(target=self.serve_forever, daemon=True).start()

    def handle_error(self, *_: object) -> None:
        pass  # a client may hang up


class _Request(http.server.BaseHTTPRequestHandler):
    server: Host

    def do_HEAD(self) -> int | None:
        content = self.server.files.get(self.path[1:])
        if content is None:
            return self.send_error(404)
        begin = int(re.fullmatch(r"bytes=(\d+)-", self.headers.get("Range", "bytes=0-"))[1]) if self.server.resumes else 0
        self.send_response(206 if begin else 200)
        self.send_header("Content-Length", str(len(content) - begin))
        if begin:
            self.send_header("Content-Range", f"bytes {begin}-{len(content) - 1}/{len(content)}")
        self.end_headers()
        return begin

    def do_GET(self) -> None:
        if (begin := self.do_HEAD()) is not None:
            self.server.sent.append((self.path[1:], begin))
            self.wfile.write(self.server.files[self.path[1:]][begin : self.server.cut_at])

    def log_message(self, *_: object) -> None:
        pass
