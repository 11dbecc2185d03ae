"""The prompts, with the addresses of the library files that the host allows for the stack of a job."""

from pathlib import Path

from .page import tag_of

FOLDER = Path(__file__).parent / "prompts"


def prompt(name, **values):
    text = read(name)
    # Whoever writes or changes a script has to keep to them.
    for key, value in {"scripts": read("scripts"), **values}.items():
        text = text.replace(f"{{{{{key}}}}}", str(value))
    return text


def read(name):
    return (FOLDER / f"{name}.txt").read_text("utf-8").strip()


def stack_prompt(request):
    tags = {name: tag_of(library) for name, library in request["libraries"].items()}
    return prompt(request["stack"], **tags)
