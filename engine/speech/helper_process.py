"""The other end of a Helper. Its standard input is a socket that carries pickles both ways.

The first sentence waits for this process: it imports little.
"""

import importlib
import os
import pickle
import select
import threading


def main() -> None:
    threading.Thread(target=_end_with_engine, daemon=True).start()
    calls, answers = open(0, "rb"), open(0, "wb")
    maker, arguments = pickle.load(calls)
    module, name = maker.split(":")
    made, failure = _tried(lambda: getattr(importlib.import_module(module), name)(*arguments))
    while True:
        method, arguments = pickle.load(calls)
        pickle.dump((None, failure) if failure else _tried(lambda: getattr(made, method)(*arguments)), answers)
        answers.flush()


def _tried(action) -> tuple[object, str | None]:
    try:
        return action(), None
    except (ImportError, OSError) as error:
        return None, str(error)
    except Exception as error:
        return None, type(error).__name__  # its message may quote the text


def _end_with_engine() -> None:
    """Also in the middle of a call."""
    hang_up = select.poll()
    hang_up.register(0, 0)
    hang_up.poll()
    os._exit(0)


if __name__ == "__main__":
    main()
