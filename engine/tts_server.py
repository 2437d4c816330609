#!/usr/bin/env python3
"""The speech engine: renders one text at a time into sound with word times, and ends when idle."""

import logging
import logging.handlers
import os
import signal
import socket
import socketserver
import threading
from collections.abc import Callable
from dataclasses import dataclass
from pathlib import Path

from speech.activity import Activity
from speech.control import Control
from speech.espeak import Espeak
from speech.formant import FormantVoices
from speech.narrator import Narrator, Synthesiser
from speech.pid_file import PidFile
from speech.settings import Settings
from speech.socket_side import SpeechServer

log = logging.getLogger("engine")


@dataclass(frozen=True)
class Options:
    folder: Path
    port: int
    idle_seconds: float
    formant: bool

    @staticmethod
    def from_environment() -> "Options":
        return Options(
            folder=Path(os.environ["QUORVANE_DATA_DIR"]),
            port=int(os.environ["QUORVANE_HTTP_PORT"]),
            idle_seconds=float(os.environ.get("QUORVANE_IDLE_TIMEOUT", "1800")),
            formant=os.environ.get("QUORVANE_ENGINE_FORMANT") == "1",
        )


def main() -> None:
    os.umask(0o077)
    options = Options.from_environment()
    options.folder.mkdir(parents=True, exist_ok=True)
    write_log_to(options.folder / "tts.log")
    try:
        run(options)
    except Exception:
        log.exception("ended by an error")
        raise


def write_log_to(path: Path) -> None:
    file = logging.handlers.RotatingFileHandler(path, maxBytes=1_000_000, backupCount=1, encoding="utf-8")
    logging.basicConfig(
        handlers=[file], level=logging.INFO, format="%(asctime)s %(name)s: %(message)s", datefmt="%Y-%m-%d %H:%M:%S"
    )


def run(options: Options) -> None:
    pid_file = PidFile(options.folder / "tts_server.pid")
    if not pid_file.claim():
        log.info("another engine runs already")
        return
    activity = Activity()
    settings = Settings(options.folder / "engine-settings.json")
    espeak = Espeak()
    formant = FormantVoices(espeak)
    synthesisers = [formant] if options.formant else neural_voices(options.folder / "models", espeak)
    narrator = Narrator(synthesisers, formant, settings, options.folder / "speech")
    mark_readiness(options.folder, some=bool(narrator.voices), every=narrator.voices == formant.voices)

    # The program asks for the languages as soon as the socket answers, so the HTTP side comes first.
    control = Control(narrator.voices, settings)
    http = serve_http(options.port, control, activity)
    socket_path = options.folder / "tts.sock"
    speech = SpeechServer(socket_path, narrator, control, activity)
    when_told_to_end(lambda: leave_at_once(narrator, socket_path, pid_file))
    threading.Thread(target=speech.serve_forever, daemon=True).start()
    log.info("ready with %d voices", len(narrator.voices))

    activity.wait_until_idle(options.idle_seconds)
    log.info("idle for %.0f s, ending", options.idle_seconds)
    # From here on a new engine may start beside this one, which still answers whoever came before.
    handle_endings(signal.SIG_DFL)  # socket and pid file may be the new one's
    narrator.sweep()
    if http:
        http.shutdown()
        http.server_close()
    speech.shutdown()
    socket_path.unlink(missing_ok=True)
    pid_file.release()
    speech.answer_waiting()
    speech.server_close()


def neural_voices(models: Path, espeak: Espeak) -> list[Synthesiser]:
    """None at all when what they need is not installed: the engine then answers that it has no voices."""
    try:
        from speech import families, neural  # their packages come with the models

        return [neural.NeuralVoices(family, espeak) for family in families.installed(models)]
    except ImportError as error:
        log.error("no voices: %s", error)
        return []


def mark_readiness(folder: Path, some: bool, every: bool) -> None:
    """Without any voice the program reads with the system's; without every one it runs the setup again."""
    for name, ready in {".voice-ready": some, ".engine-ready": every}.items():
        if ready:
            (folder / name).touch()
        else:
            (folder / name).unlink(missing_ok=True)


def serve_http(port: int, control: Control, activity: Activity) -> socketserver.BaseServer | None:
    """Another user's engine may have the port. The socket answers the same."""
    from speech.http_side import ControlServer  # slow to load: by now espeak-ng's process starts meanwhile

    try:
        server = ControlServer(port, control, activity)
    except OSError as error:
        log.warning("no HTTP side on port %d: %s", port, error)
        return None
    threading.Thread(target=server.serve_forever, daemon=True).start()
    return server


def when_told_to_end(leave: Callable[[], None]) -> None:
    """On a thread of its own: the main one may be going to sleep just then, and would hear of the signal only afterwards."""
    told, telling = socket.socketpair()
    telling.setblocking(False)
    signal.set_wakeup_fd(telling.fileno())

    def wait() -> None:
        with telling:
            told.recv(1)
        leave()

    threading.Thread(target=wait, daemon=True).start()
    handle_endings(lambda *_: None)  # without one there is no waking up


def handle_endings(handler) -> None:
    for number in (signal.SIGTERM, signal.SIGINT, signal.SIGHUP):
        signal.signal(number, handler)


def leave_at_once(narrator: Narrator, socket_path: Path, pid_file: PidFile) -> None:
    log.info("asked to end")
    socket_path.unlink(missing_ok=True)
    narrator.sweep()
    pid_file.release()
    os._exit(0)


if __name__ == "__main__":
    main()
