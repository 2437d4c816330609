"""The program as a scenario meets it: a home with settings, and a process with a log."""

import contextlib
import json
import os
import re
import shutil
import signal
import subprocess
import tempfile
from pathlib import Path

from .checking import BUILD, PATIENCE, SOURCE, check, test_home, wait_until

PROGRAM = BUILD / "quorvane"
VERSION = re.search(r"project\(Quorvane VERSION (\S+)", (SOURCE / "CMakeLists.txt").read_text())[1]
TERMS = re.search(r"Version ([0-9.]+)", (SOURCE / "resources/en.lproj/Terms.md").read_text())[1]


class Home:
    """A test home with these settings, past the terms, the Welcome window and the notice of a missing tray unless it is
    for a first start. What was started in it ends with it, its speech engine too."""

    def __init__(self, first_start: bool = False, **settings: object) -> None:
        self.folder = Path(tempfile.mkdtemp(prefix="qt.", dir="/tmp"))  # short: sockets lie in it
        self.environment = os.environ | test_home(self.folder)
        self._processes: list[subprocess.Popen] = []
        self._settings = self.folder / "config/config.json"
        self._settings.parent.mkdir()
        if not first_start:
            settings = {"acceptedTermsVersion": TERMS, "onboardingDone": True, "lastRunVersion": VERSION, "naturalVoicesAdopted": True} | settings
            (self.folder / "defaults").write_text(json.dumps({"menuBarHiddenNoticeVersion": VERSION}))
        self._settings.write_text(json.dumps(settings))

    def __enter__(self) -> "Home":
        return self

    def __exit__(self, *_: object) -> None:
        for process in self._processes:
            process.kill()
            process.wait()
        with contextlib.suppress(OSError, ValueError):
            os.kill(int((self.folder / "support/tts_server.pid").read_text()), signal.SIGKILL)
        shutil.rmtree(self.folder, ignore_errors=True)

    def setting(self, name: str) -> object:
        """As it is saved now."""
        return json.loads(self._settings.read_text()).get(name)

    def change(self, **settings: object) -> None:
        """While no program runs in it."""
        self._settings.write_text(json.dumps(json.loads(self._settings.read_text()) | settings))

    def start(self, command: list, environment: dict[str, str] | None = None, **options: object) -> subprocess.Popen:
        self._processes.append(subprocess.Popen(command, env=self.environment | (environment or {}), **options))
        return self._processes[-1]


class Program:
    """Quorvane, started in a home with arguments and further environment variables."""

    def __init__(self, home: Home, *arguments: str, file: Path = PROGRAM, **environment: str) -> None:
        self._environment = home.environment | environment
        self._heard = 0
        with tempfile.NamedTemporaryFile(dir=home.folder, suffix=".log", delete=False) as log:
            self._log = Path(log.name)
            self.process = home.start([file, *arguments], environment, stderr=log)

    def log(self) -> str:
        return self._log.read_text(errors="replace")

    def says(self, text: str) -> bool:
        """Waits for the text in the log, after the one that was last waited for."""
        wait_until(lambda: text in self.log()[self._heard :] or self.process.poll() is not None)
        at = self.log().find(text, self._heard)
        self._heard = at + len(text) if at >= 0 else self._heard
        return at >= 0

    def expect(self, name: str, text: str) -> None:
        check(name, self.says(text), f'no "{text}" in:\n{self.log()[-2000:]}')

    def start_again(self, *arguments: str) -> int:
        again = [PROGRAM, *arguments]
        return subprocess.run(again, env=self._environment, stderr=subprocess.DEVNULL, timeout=PATIENCE).returncode

    def end(self, how: int = signal.SIGTERM) -> int:
        self.process.send_signal(how)
        return self.process.wait(PATIENCE)
