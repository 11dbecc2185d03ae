"""Calls the model through the user's gateway, on the interface that the gateway has for it, and streams the answer."""

import http.client
import json
import math
import os
import re
import ssl
import time
import urllib.error
import urllib.parse
import urllib.request

from .kept import Kept, answer_name
from .messages import JobError

# A model may think for minutes before its first word.
SILENCE_SECONDS = 300
PAUSES_BEFORE_RETRY = (2, 6)
# An answer that breaks off after so many characters is worth being continued.
WORTH_CONTINUING = 2_000
MOST_CONTINUATIONS = 3

CONTINUE = (
    "Your answer was cut off. Continue it exactly where it stopped, with the very next character. "
    "Repeat nothing, and add no introduction and no code fence."
)

INCOMPLETE = "Provider stream incomplete"
THOUGHTS = re.compile(r"^\s*<think(?:ing)?>.*?</think(?:ing)?>\s*", re.DOTALL)


class Answer:
    def __init__(self, text="", is_whole=False):
        self.text = text
        self.is_whole = is_whole

    @property
    def is_worth_continuing(self):
        return len(self.text) >= WORTH_CONTINUING


def interrupted():
    return JobError("The stream broke off", reason=INCOMPLETE, providerCode="stream_interrupted")


class Model:
    def __init__(self, model, host, kept=Kept(None)):
        self._kept = kept
        self._id = model["id"]
        self._key = model["apiKey"]
        self._address = model["address"].rstrip("/")
        self._wire = WIRES[model["route"]]
        self._host = host
        self.sees = model["sees"]

    def ask(self, system, text, pictures=(), on_text=lambda length: None, until=math.inf):
        """The whole answer to one question. Pictures are pairs of type and Base64. `until` is a time of `monotonic`."""
        question = ("user", text, list(pictures) if self.sees else [])
        name = answer_name([self._id, system, question])
        answer = Answer(**(self._kept.read(name) or {}))
        streams = 0
        try:
            while not answer.is_whole:
                if streams > MOST_CONTINUATIONS:
                    raise interrupted()
                streams += 1
                turns = [question, ("assistant", answer.text, []), ("user", CONTINUE, [])] if answer.text else [question]
                for _ in self._stream(system, turns, answer, on_text, until):
                    # The host may be killed at any moment, and the next try goes on from here.
                    self._keep(name, answer)
        finally:
            self._keep(name, answer)
        # Some servers leave the model's thoughts in its answer.
        text = THOUGHTS.sub("", answer.text)
        if not text.strip():
            raise JobError("The model answered nothing", reason="empty engine output")
        return text

    def _keep(self, name, answer):
        self._kept.write(name, vars(answer) if answer.is_whole or answer.is_worth_continuing else None)

    def _stream(self, system, turns, answer, on_text, until):
        """Adds to the answer what the model sends, and yields whenever there is much more of it."""
        if time.monotonic() >= until:
            # The gateway would bill a question whose answer nobody waits for.
            raise JobError("No time is left")
        usage = {}
        end = None
        told = len(answer.text)
        try:
            silence = max(1, min(SILENCE_SECONDS, until - time.monotonic()))
            for event in self._events(*self._wire.request(self._id, system, turns), silence):
                if time.monotonic() > until:
                    raise JobError("The answer takes too long")
                text, event_end = self._wire.read(event, usage)
                answer.text += text
                if text:
                    on_text(len(answer.text))
                if len(answer.text) >= told + WORTH_CONTINUING:
                    told = len(answer.text)
                    yield
                # The usage may follow the end.
                end = event_end or end
        except (OSError, http.client.HTTPException, ValueError):
            # A value error is an answer in another form, such as the page of a proxy.
            if end is None and not answer.text:
                raise JobError("The gateway can't be reached", statusCode=503) from None
        if usage:
            self._host.send("diagnostic", stage="provider_usage", usage=usage)
        if end == "blocked":
            answer.text = ""
            raise JobError("The content was refused", reason="Provider content filter")
        if end is None and not answer.is_worth_continuing:
            raise interrupted()
        answer.is_whole = end == "whole"

    def _events(self, path, body, silence):
        with self._open(path, body, silence) as response:
            if "event-stream" not in response.headers.get("content-type", ""):
                # Some servers answer whole, whatever they were asked for.
                yield json.load(response)
                return
            data = []
            for line in response:
                line = line.decode("utf-8", "replace").rstrip("\r\n")
                if line.startswith("data:"):
                    data.append(line[5:].lstrip())
                elif not line and data:
                    text, data = "\n".join(data), []
                    if text == "[DONE]":
                        return
                    event = json.loads(text)
                    if isinstance(event.get("error"), dict):
                        raise refusal(event["error"].get("code"), event, {})
                    yield event

    def _open(self, path, body, silence):
        headers = {"content-type": "application/json", "accept": "text/event-stream", "authorization": f"Bearer {self._key}"}
        request = urllib.request.Request(self._address + path, json.dumps(body).encode(), headers)
        for pause in (*PAUSES_BEFORE_RETRY, None):
            try:
                return opener_for(self._address).open(request, timeout=silence)
            except urllib.error.HTTPError as error:
                failure = refusal(error.code, read_json(error), error.headers)
                # Nothing is billed for these, and they often pass.
                if error.code not in (408, 429, 500, 502, 503, 504, 529) or is_cooling(failure) or pause is None:
                    raise failure from None
            except urllib.error.URLError:
                if pause is None:
                    raise
            time.sleep(pause)


class ChatWire:
    @staticmethod
    def request(model, system, turns):
        messages = [{"role": "system", "content": system}]
        for role, text, pictures in turns:
            seen = [{"type": "image_url", "image_url": {"url": data_address(picture)}} for picture in pictures]
            messages.append({"role": role, "content": [{"type": "text", "text": text}, *seen] if seen else text})
        return "/v1/chat/completions", {"model": model, "messages": messages, "stream": True}

    @staticmethod
    def read(event, usage):
        keep_usage(usage, event.get("usage"), "prompt_tokens", "completion_tokens", "total_tokens")
        choice = (event.get("choices") or [{}])[0]
        text = (choice.get("delta") or choice.get("message") or {}).get("content") or ""
        ends = {None: None, "": None, "length": "cut", "content_filter": "blocked"}
        return text, ends.get(choice.get("finish_reason"), "whole")


class ResponsesWire:
    @staticmethod
    def request(model, system, turns):
        messages = []
        for role, text, pictures in turns:
            kind = "output_text" if role == "assistant" else "input_text"
            seen = [{"type": "input_image", "image_url": data_address(picture), "detail": "high"} for picture in pictures]
            messages.append({"role": role, "content": [{"type": kind, "text": text}, *seen]})
        return "/v1/responses", {"model": model, "instructions": system, "input": messages, "stream": True, "store": False}

    @staticmethod
    def read(event, usage):
        kind = event.get("type")
        if kind == "response.output_text.delta":
            return event.get("delta", ""), None
        if kind == "error":
            raise refusal(None, {"error": event}, {})
        # A server that doesn't stream answers with the response itself.
        response = event if event.get("object") == "response" else event.get("response") or {}
        keep_usage(usage, response.get("usage"), "input_tokens", "output_tokens", "total_tokens")
        status = response.get("status")
        if status == "failed":
            raise refusal(None, response, {})
        if status not in ("completed", "incomplete"):
            return "", None
        text = "" if response is not event else "".join(
            part.get("text", "")
            for item in response.get("output", [])
            if item.get("type") == "message"
            for part in item.get("content", [])
        )
        why = (response.get("incomplete_details") or {}).get("reason")
        return text, "whole" if status == "completed" else "blocked" if why == "content_filter" else "cut"


class NativeWire:
    @staticmethod
    def request(model, system, turns):
        contents = [
            {
                "role": "model" if role == "assistant" else role,
                "parts": [{"text": text}, *({"inlineData": {"mimeType": kind, "data": data}} for kind, data in pictures)],
            }
            for role, text, pictures in turns
        ]
        path = f"/v1beta/models/{urllib.parse.quote(model, safe='')}:streamGenerateContent?alt=sse"
        return path, {"systemInstruction": {"parts": [{"text": system}]}, "contents": contents}

    @staticmethod
    def read(event, usage):
        keep_usage(usage, event.get("usageMetadata"), "promptTokenCount", "candidatesTokenCount", "totalTokenCount")
        if (event.get("promptFeedback") or {}).get("blockReason"):
            return "", "blocked"
        candidate = (event.get("candidates") or [{}])[0]
        parts = (candidate.get("content") or {}).get("parts") or []
        text = "".join(part.get("text", "") for part in parts if not part.get("thought"))
        ends = {None: None, "STOP": "whole", "MAX_TOKENS": "cut"}
        return text, ends.get(candidate.get("finishReason"), "blocked")


WIRES = {
    "openai-chat": ChatWire,
    "openai-chat-vision": ChatWire,
    "openai-responses": ResponsesWire,
    "gemini-native": NativeWire,
}


def data_address(picture):
    kind, data = picture
    return f"data:{kind};base64,{data}"


def keep_usage(usage, reported, *names):
    for own_name, name in zip(("inputTokens", "outputTokens", "totalTokens"), names):
        count = (reported or {}).get(name)
        if isinstance(count, int) and 0 <= count <= 100_000_000:
            usage[own_name] = count


def refusal(status, body, headers):
    """The failure with what tells its cause, in the short form that the host accepts."""
    error = body.get("error") if isinstance(body, dict) else None
    error = error if isinstance(error, dict) else {}
    code = error.get("code") or error.get("status")
    status = status if isinstance(status, int) and 100 <= status <= 599 else None
    blocked = re.search(r"content_(filter|policy)|safety|sensitive", str(code), re.IGNORECASE)
    said = error.get("message")
    return JobError(
        said if isinstance(said, str) else "",
        reason="Provider content filter" if blocked else None,
        statusCode=status,
        providerCode=identifier(code),
        providerType=identifier(error.get("type")),
        providerRequestId=identifier(headers.get("x-oneapi-request-id") or headers.get("x-request-id")),
    )


def identifier(value):
    """Nothing but a short name reaches the host's log, and never a key."""
    text = str(value) if value else ""
    may_be_key = re.search(r"(?<![a-z0-9])(?:[spr]k|gh[a-z]|xox|akia|aiza|eyj)", text, re.IGNORECASE)
    return text if re.fullmatch(r"[A-Za-z0-9][A-Za-z0-9._-]{0,63}", text) and not may_be_key else None


def is_cooling(failure):
    return failure.details.get("providerCode") == "model_cooldown"


def read_json(response):
    try:
        body = json.loads(response.read(65_536))
        # Google wraps its error in a list.
        return body[0] if isinstance(body, list) and body else body
    except (ValueError, OSError):
        return {}


class NoRedirect(urllib.request.HTTPRedirectHandler):
    """A redirect would take the key to another server."""

    def redirect_request(self, *_):
        return None


def opener_for(address):
    context = ssl.create_default_context()
    if os.environ.get("NODE_EXTRA_CA_CERTS"):
        context.load_verify_locations(os.environ["NODE_EXTRA_CA_CERTS"])
    handlers = [NoRedirect, urllib.request.HTTPSHandler(context=context)]
    if urllib.parse.urlsplit(address).hostname in ("127.0.0.1", "localhost", "::1"):
        handlers.append(urllib.request.ProxyHandler({}))
    return urllib.request.build_opener(*handlers)
