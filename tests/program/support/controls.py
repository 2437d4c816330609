"""Finds a program's controls as a screen reader does, by their names, so that a scenario can click them."""

import contextlib
import subprocess
from collections.abc import Iterator

import gi

from .checking import wait_until
from .desktop import user

gi.require_version("Atspi", "2.0")
from gi.repository import Atspi, GLib  # noqa: E402


def _showing(parent: Atspi.Accessible) -> Iterator[Atspi.Accessible]:
    parent.clear_cache()
    for child in filter(None, map(parent.get_child_at_index, range(parent.get_child_count()))):
        child.clear_cache()
        if child.get_state_set().contains(Atspi.StateType.SHOWING):
            yield child
            yield from _showing(child)


def _role(control: Atspi.Accessible) -> str:
    """By its older name, where a newer library has another."""
    return {"button": "push button"}.get(name := control.get_role_name(), name)


def _at_rest(control: Atspi.Accessible) -> Atspi.Rect:
    """Where it lies once its window has stopped moving."""
    places = []

    def has_stopped() -> bool:
        area = control.get_extents(Atspi.CoordType.SCREEN)
        places.append((area.x, area.y, area.width, area.height))
        return places[-4:] == [places[-1]] * 4  # so many looks outlast several frames

    wait_until(has_stopped)
    return control.get_extents(Atspi.CoordType.SCREEN)


class Controls:
    def __init__(self, process: subprocess.Popen) -> None:
        self._pid = process.pid

    def all(self) -> list[Atspi.Accessible]:
        """What its windows show now."""
        desktop = Atspi.get_desktop(0)
        desktop.clear_cache()
        for program in filter(None, map(desktop.get_child_at_index, range(desktop.get_child_count()))):
            with contextlib.suppress(GLib.Error):  # programs and controls go while they are asked
                if program.get_process_id() == self._pid:
                    return list(_showing(program))
        return []

    def shown(self, name: str, role: str | None = None) -> Atspi.Accessible | None:
        with contextlib.suppress(GLib.Error):
            for control in self.all():
                if control.get_name() == name and role in (None, _role(control)):
                    return control
        return None

    def find(self, name: str, role: str | None = None) -> Atspi.Accessible:
        """Waits for it; without it the scenario cannot go on."""
        if control := wait_until(lambda: self.shown(name, role)):
            return control
        raise LookupError(f'no "{name}" among {[(c.get_role_name(), c.get_name()) for c in self.all()]}')

    def _usable(self, name: str, role: str | None) -> Atspi.Accessible:
        control = self.find(name, role)
        wait_until(lambda: control.clear_cache() or control.get_state_set().contains(Atspi.StateType.ENABLED))
        return control

    def click(self, name: str, role: str | None = None) -> None:
        click(_at_rest(self._usable(name, role)))

    def press(self, name: str, role: str | None = None) -> None:
        """As a screen reader does: another window may lie over it."""
        self._usable(name, role).do_action(0)

    def click_beside(self, neighbour: str, name: str) -> None:
        """For a name that several windows have: the one that shares a parent with the neighbour."""
        controls = _showing(self.find(neighbour).get_parent())
        click(next(c for c in controls if c.get_name() == name).get_extents(Atspi.CoordType.SCREEN))


def click(area: Atspi.Rect, button: int = 1) -> None:
    user("mousemove", area.x + area.width // 2, area.y + area.height // 2, "click", button)
