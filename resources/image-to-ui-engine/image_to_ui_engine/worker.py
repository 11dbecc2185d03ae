"""The engine of the image-to-UI generator. The host starts one for each job and speaks with it in JSON lines."""

import json
import os
import sys

if __package__ in (None, ""):
    # The host starts this file by its path.
    sys.path.insert(0, os.path.dirname(os.path.dirname(os.path.abspath(__file__))))

from image_to_ui_engine.generate import generate
from image_to_ui_engine.messages import Host, JobError
from image_to_ui_engine.pictures import can_crop
from image_to_ui_engine.revise_prompt import revise_prompt

OPERATIONS = {"generate": generate, "revise-prompt": revise_prompt}


def main():
    if "--check" in sys.argv[1:]:
        print(json.dumps({"version": 1, "ready": True, "crops": can_crop()}))
        return 0
    host = Host()
    request = host.read_request()
    host.send("ready")
    try:
        OPERATIONS[request["operation"]](request, host)
    except JobError as error:
        host.send("error", code=error.code, message=str(error), **error.details)
        return 1
    except Exception as error:  # noqa: BLE001
        # No traceback: it could quote the request, and with it the key.
        host.send("error", code="runtime_error", message="", exceptionType=type(error).__name__, reason="generation_error")
        return 1
    host.send("done")
    return 0


if __name__ == "__main__":
    code = main()
    sys.stdout.flush()
    # The thread that listens to the host would keep the process alive.
    os._exit(code)
