#!/usr/bin/env python3
"""The speech engine: renders one text at a time into sound with word times, and ends when idle."""

import logging
import logging.handlers
import os
import signal
import threading
from dataclasses import dataclass
from pathlib import Path

from speech.activity import Activity
from speech.espeak import Espeak
from speech.formant import FormantVoices
from speech.http_side import ControlServer
from speech.narrator import Narrator
from speech.pid_file import PidFile
from speech.settings import Settings
from speech.socket_side import SpeechServer
from speech.sound import Synthesiser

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
    narrator = Narrator(synthesisers(options), settings, options.folder / "speech")
    mark_readiness(options.folder, ready=bool(narrator.voices))

    # The program asks for the languages as soon as the socket answers, so the HTTP side comes first.
    control = serve_control(options.port, narrator, settings, activity)
    socket_path = options.folder / "tts.sock"
    speech = SpeechServer(socket_path, narrator, activity)
    when_told_to_end(lambda *_: leave_at_once(socket_path, pid_file))
    threading.Thread(target=speech.serve_forever, daemon=True).start()
    log.info("ready with %d voices", len(narrator.voices))
    narrator.warm_up()

    activity.wait_until_idle(options.idle_seconds)
    log.info("idle for %.0f s, ending", options.idle_seconds)
    # From here on a new engine may start beside this one, which still answers whoever came before.
    when_told_to_end(signal.SIG_DFL)  # socket and pid file may be the new one's
    if control:
        control.shutdown()
        control.server_close()
    speech.shutdown()
    socket_path.unlink(missing_ok=True)
    pid_file.release()
    speech.answer_waiting()
    speech.server_close()


def synthesisers(options: Options) -> list[Synthesiser]:
    """None at all when what they need is not installed: the engine then answers that it has no voices."""
    try:
        espeak = Espeak()
        if options.formant:
            return [FormantVoices(espeak)]
        from speech import sherpa  # its packages come with the models

        return sherpa.installed(options.folder / "models", espeak)
    except (ImportError, OSError) as error:
        log.error("no voices: %s", error)
        return []


def mark_readiness(folder: Path, ready: bool) -> None:
    """Without a voice the program must not wait for this engine: it then reads with the system's voices."""
    for name in (".voice-ready", ".engine-ready"):
        if ready:
            (folder / name).touch()
        else:
            (folder / name).unlink(missing_ok=True)


def serve_control(port: int, narrator: Narrator, settings: Settings, activity: Activity) -> ControlServer | None:
    try:
        control = ControlServer(port, narrator.voices, settings, activity)
    except OSError as error:
        log.error("no HTTP side on port %d: %s", port, error)
        return None
    threading.Thread(target=control.serve_forever, daemon=True).start()
    return control


def when_told_to_end(handler) -> None:
    for number in (signal.SIGTERM, signal.SIGINT, signal.SIGHUP):
        signal.signal(number, handler)


def leave_at_once(socket_path: Path, pid_file: PidFile) -> None:
    log.info("asked to end")
    socket_path.unlink(missing_ok=True)
    pid_file.release()
    os._exit(0)


if __name__ == "__main__":
    main()
