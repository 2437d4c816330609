"""espeak-ng as a library: sound and the moment at which each word of the text begins. Runs in a helper process."""

import ctypes

from speech.sound import Mark, Sound

_LIBRARY = "libespeak-ng.so.1"
_WORDS_A_MINUTE = 165

_SYNCHRONOUS = 2
_BUFFER_MS = 200
_POSITION_IN_CHARACTERS = 1
_TEXT_IS_UTF8 = 1
_RATE, _PITCH = 1, 3
_END_OF_EVENTS, _WORD = 0, 1


class _EventId(ctypes.Union):
    _fields_ = [("number", ctypes.c_int), ("name", ctypes.c_char_p), ("string", ctypes.c_char * 8)]


class _Event(ctypes.Structure):
    _fields_ = [
        ("type", ctypes.c_int),
        ("unique_identifier", ctypes.c_uint),
        ("text_position", ctypes.c_int),
        ("length", ctypes.c_int),
        ("audio_position", ctypes.c_int),
        ("sample", ctypes.c_int),
        ("user_data", ctypes.c_void_p),
        ("id", _EventId),
    ]


_Callback = ctypes.CFUNCTYPE(ctypes.c_int, ctypes.c_void_p, ctypes.c_int, ctypes.POINTER(_Event))


class Library:
    """It keeps one global state: make one of these a process."""

    def __init__(self) -> None:
        self._library = ctypes.CDLL(_LIBRARY)
        self._on_sound = _Callback(self._collect)  # the library keeps the pointer only
        self._samples = bytearray()
        self._marks: list[Mark] = []
        self._rate = self._library.espeak_Initialize(_SYNCHRONOUS, _BUFFER_MS, None, 0)
        if self._rate <= 0:
            raise OSError("espeak-ng has no voice data")
        self._library.espeak_SetSynthCallback(self._on_sound)

    def say(self, text: str, voice: str, speed: float, pitch: int) -> Sound:
        self._samples, self._marks = bytearray(), []
        if self._library.espeak_SetVoiceByName(voice.encode()) != 0:
            raise OSError(f"espeak-ng has no voice {voice}")
        self._library.espeak_SetParameter(_RATE, round(_WORDS_A_MINUTE * speed), 0)
        self._library.espeak_SetParameter(_PITCH, pitch, 0)
        data = text.encode() + b"\0"
        self._library.espeak_Synth(data, len(data), 0, _POSITION_IN_CHARACTERS, 0, _TEXT_IS_UTF8, None, None)
        return Sound(bytes(self._samples), self._rate, self._marks)

    def _collect(self, samples: int | None, count: int, events) -> int:
        if samples:
            self._samples += ctypes.string_at(samples, 2 * count)
        for event in events:
            if event.type == _END_OF_EVENTS:
                break
            if event.type == _WORD and event.length > 0:
                self._marks.append(Mark(event.text_position - 1, event.sample / self._rate))
        return 0
