"""What the engine answers besides speech: its settings and its languages. Both the port and the socket lead here."""

import re
from http import HTTPStatus
from urllib.parse import unquote

from speech.settings import Settings
from speech.voices import Voice, languages

Answer = tuple[HTTPStatus, dict]

_INSTALL = re.compile(r"/languages/([^/]+)/install")


class Control:
    def __init__(self, voices: list[Voice], settings: Settings) -> None:
        self._voices = voices
        self._settings = settings

    def answer(self, method: str, path: str, body: object) -> Answer:
        match method, path:
            case "GET", "/languages":
                return HTTPStatus.OK, {"languages": languages(self._voices)}
            case "GET", "/settings":
                return HTTPStatus.OK, {"settings": self._settings.values}
            case "PUT", "/settings":
                return self._take_settings(body)
            case "POST", _ if install := _INSTALL.fullmatch(path):
                return self._install(unquote(install[1]))
        return HTTPStatus.NOT_FOUND, {"message": "there is nothing here"}

    def _take_settings(self, values: object) -> Answer:
        try:
            self._settings.replace(values)
        except ValueError as error:
            return HTTPStatus.BAD_REQUEST, {"message": str(error)}
        except OSError as error:
            return HTTPStatus.INTERNAL_SERVER_ERROR, {"message": f"the settings cannot be saved: {error}"}
        return HTTPStatus.OK, {"settings": self._settings.values}

    def _install(self, code: str) -> Answer:
        """Every voice comes with the engine's setup, so a language speaks already or not at all."""
        if any(voice.language == code for voice in self._voices):
            return HTTPStatus.OK, {}
        return HTTPStatus.CONFLICT, {"message": f"The reading engine has no voices for {code}."}
