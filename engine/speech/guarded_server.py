"""Whom the engine's two servers talk to: its own user, on a bounded number of connections."""

import logging
import socketserver
import threading

log = logging.getLogger("server")

MOST_CONNECTIONS = 64


class GuardedServer(socketserver.ThreadingMixIn):
    """Any other connection is closed without a word."""

    request_queue_size = MOST_CONNECTIONS

    def __init__(self, *arguments) -> None:
        self._places = threading.BoundedSemaphore(MOST_CONNECTIONS)
        super().__init__(*arguments)

    def is_same_user(self, request, client_address) -> bool:
        raise NotImplementedError

    def verify_request(self, request, client_address) -> bool:
        return self.is_same_user(request, client_address) and self._places.acquire(blocking=False)

    def process_request_thread(self, request, client_address) -> None:
        try:
            super().process_request_thread(request, client_address)
        finally:
            self._places.release()

    def handle_error(self, request, client_address) -> None:
        log.exception("a request failed")
