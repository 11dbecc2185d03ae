"""What earlier tries of the same order have paid for. The host removes it once a page is stored."""

import hashlib
import json
import os

# The host removes the files of this name when it refuses the page.
ANSWER = "answer-"


class Kept:
    """Named values in a folder; without one, nothing is kept."""

    def __init__(self, folder):
        self._folder = folder

    def has(self, name):
        return bool(self._folder) and os.path.exists(os.path.join(self._folder, name))

    def read(self, name):
        if not self.has(name):
            return None
        try:
            with open(os.path.join(self._folder, name), encoding="utf-8") as file:
                return json.load(file)
        except (OSError, ValueError):
            return None

    def write(self, name, value):
        if not self._folder:
            return
        path = os.path.join(self._folder, name)
        try:
            # Whole or not at all: the host may be killed at any moment.
            with open(f"{path}.new", "w", encoding="utf-8") as file:
                json.dump(value, file)
            os.replace(f"{path}.new", path)
        except OSError:
            # A full disk is no reason to end a job that is paid for.
            pass

    def forget_answers(self):
        for name in os.listdir(self._folder) if self._folder else []:
            if name.startswith(ANSWER):
                os.remove(os.path.join(self._folder, name))


def answer_name(question):
    return f"{ANSWER}{hashlib.sha256(json.dumps(question).encode()).hexdigest()}.json"
