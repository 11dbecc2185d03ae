"""What passes between the host and this worker: one JSON object a line, in both directions."""

import json
import os
import queue
import sys
import threading
import uuid

VERSION = 1
# In characters. Even if each is escaped, the line stays below the host's limit of 1 MiB.
PIECE = 150_000


class JobError(Exception):
    """Ends the job. The details are those that the host accepts in an error event."""

    def __init__(self, message, code="runtime_error", **details):
        super().__init__(message)
        self.code = code
        self.details = {name: value for name, value in details.items() if value is not None}


class Host:
    def __init__(self):
        self._output = sys.stdout.buffer
        # Whatever a library prints must not get between the messages.
        sys.stdout = sys.stderr
        self._writing = threading.Lock()
        self._seq = 0
        self._job_id = ""
        self._replies = {}

    def read_request(self):
        line = sys.stdin.buffer.readline()
        if not line:
            os._exit(0)
        request = json.loads(line)
        self._job_id = request["jobId"]
        threading.Thread(target=self._listen, daemon=True).start()
        return request

    def send(self, kind, **members):
        with self._writing:
            self._seq += 1
            event = {"version": VERSION, "jobId": self._job_id, "seq": self._seq, "kind": kind, **members}
            # A model can write half of a character pair, which no UTF-8 text can hold.
            line = json.dumps(event, ensure_ascii=False).encode("utf-8", "replace")
            try:
                self._output.write(line + b"\n")
                self._output.flush()
            except OSError:
                os._exit(1)

    def send_page(self, html):
        for start in range(0, len(html), PIECE):
            self.send("artifact", operation="html", html=html[start : start + PIECE])

    def take_screenshots(self):
        """Screenshots of the workspace's preview.html as PNGs in Base64: on a desktop, then on a phone. Maybe none."""
        request_id = str(uuid.uuid4())
        replies = self._expect(request_id)
        self.send("preview", requestId=request_id, path="preview.html")
        return [image["data"] for image in replies.get().get("images", [])]

    def ask_for_pictures(self, assets):
        """Asks for all of them at once. The host ends the job if it can't make one."""
        expected = [self._expect(asset["assetId"]) for asset in assets]
        for asset in assets:
            self.send("asset", **asset)
        return [replies.get() for replies in expected]

    def _expect(self, reply_id):
        return self._replies.setdefault(reply_id, queue.Queue())

    def _listen(self):
        for line in sys.stdin.buffer:
            reply = json.loads(line)
            reply_id = reply.get("requestId") or reply.get("assetId")
            self._expect(reply_id).put(reply)
        # The host is gone, also if it was killed: nobody waits for a page any more.
        os._exit(1)
