"""Reads the JSON object that a model was asked for, which it may wrap in talk or a code fence."""

import json


def read_object(answer):
    """None if there is no whole object."""
    start = answer.find("{")
    while start >= 0:
        try:
            found, _ = json.JSONDecoder(strict=False).raw_decode(answer, start)
        except ValueError:
            start = answer.find("{", start + 1)
            continue
        return found if isinstance(found, dict) else None
    return None


def within(text, size):
    """The beginning of a text that takes at most so many bytes, without half a character."""
    return str(text).encode("utf-8", "ignore")[:size].decode("utf-8", "ignore").strip()
