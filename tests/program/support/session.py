"""A session manager of the X11 kind, so that a scenario can log its user out."""

import ctypes
import select
import threading
from ctypes import POINTER, byref, c_char_p, c_int, c_ulong, c_void_p

from .checking import wait_until

_sm, _ice = ctypes.CDLL("libSM.so.6"), ctypes.CDLL("libICE.so.6")
for _maker in (_ice.IceComposeNetworkIdList, _ice.IceAcceptConnection):
    _maker.restype = c_void_p
_Callback = ctypes.CFUNCTYPE(c_int, c_void_p, c_void_p, c_void_p, c_void_p)
_NewClient = ctypes.CFUNCTYPE(c_int, c_void_p, c_void_p, POINTER(c_ulong), POINTER(c_void_p), c_void_p)
_Anyone = ctypes.CFUNCTYPE(c_int, c_char_p)

# What a manager hears of a client, in libSM's order.
REGISTERED, SAVED, MESSAGES = 0, 5, 10


class Session:
    """For the program that is started with its environment."""

    def __init__(self) -> None:
        self._client: int | None = None  # the latest
        self._is_ending = False
        heard = {REGISTERED: self._registered, SAVED: self._saved}
        self._callbacks = [_Callback(heard.get(message, lambda *_: 1)) for message in range(MESSAGES)]
        self._new_client, self._anyone = _NewClient(self._welcome), _Anyone(lambda _: 1)
        self._ignore = ctypes.CFUNCTYPE(None, c_void_p)(lambda _: None)
        _ice.IceSetIOErrorHandler(self._ignore)  # a program that ends closes its connection
        _sm.SmsInitialize(b"checks", b"1", self._new_client, None, self._anyone, 0, None)
        count, doors = c_int(), POINTER(c_void_p)()
        if not _ice.IceListenForConnections(byref(count), byref(doors), 0, None):
            raise OSError("no session manager can listen here")
        address = ctypes.string_at(_ice.IceComposeNetworkIdList(count, doors)).decode()
        self.environment = {"SESSION_MANAGER": address}
        for door in doors[: count.value]:
            _ice.IceSetHostBasedAuthProc(c_void_p(door), self._anyone)
        threading.Thread(target=self._serve, args=[doors[: count.value]], daemon=True).start()

    def log_out(self) -> None:
        wait_until(lambda: self._client)
        self._is_ending = True
        _sm.SmsSaveYourself(c_void_p(self._client), 1, 1, 0, 0)  # local, shutting down, no questions, not fast

    def _serve(self, doors: list[int]) -> None:
        open_doors = {_ice.IceGetListenConnectionNumber(c_void_p(door)): door for door in doors}
        connections: dict[int, int] = {}
        while True:
            for ready in select.select([*open_doors, *connections], [], [])[0]:
                if ready in open_doors:
                    connection = _ice.IceAcceptConnection(c_void_p(open_doors[ready]), byref(c_int()))
                    connections[_ice.IceConnectionNumber(c_void_p(connection))] = connection
                elif _ice.IceProcessMessages(c_void_p(connections[ready]), None, None) != 0:
                    del connections[ready]

    def _welcome(self, _client: int, _data: int, wanted: object, callbacks: object, _reason: int) -> int:
        wanted[0] = (1 << MESSAGES) - 1
        for message, callback in enumerate(self._callbacks):
            callbacks[2 * message] = ctypes.cast(callback, c_void_p)
        return 1

    def _registered(self, client: int, *_: object) -> int:
        _sm.SmsRegisterClientReply(c_void_p(client), b"1")
        self._client = client
        return 1

    def _saved(self, client: int, *_: object) -> int:
        if self._is_ending:
            _sm.SmsDie(c_void_p(client))
        return 1
