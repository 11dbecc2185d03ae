// What the studio and the director desk in its frame tell each other. The names are the desk's own.
import { isRecord, isText } from "../../../../shared/rules.ts";
import { t } from "./texts.ts";

const ANSWER_TIME_MS = 15_000;

export interface DeskEvents {
  ready(): void;
  /** The user has left the desk from inside it. */
  closed(): void;
}

export interface DeskLine {
  /** From now on only messages of this load count. Returns the word that it must carry. */
  beginLoad(): string;
  /** Until it is called, and after `hangUp`, no message counts at all. */
  expect(origin: string): void;
  hangUp(): void;
  request(action: string, options?: object): Promise<unknown>;
  dispose(): void;
}

interface Request {
  resolve(data: unknown): void;
  reject(error: Error): void;
  timer: ReturnType<typeof setTimeout>;
}

/** Listens to one frame: only to its own window, the expected origin and the current load. */
export function openDeskLine(frame: HTMLIFrameElement, events: DeskEvents): DeskLine {
  const requests = new Map<string, Request>();
  let bridgeNonce = "";
  let origin = "";
  let isReady = false;

  function receive(event: MessageEvent<unknown>): void {
    if (origin === "" || event.source !== frame.contentWindow || event.origin !== origin) return;
    if (!isRecord(event.data) || event.data.bridgeNonce !== bridgeNonce || !isRecord(event.data.message)) return;
    const { type, payload } = event.data.message;
    if (type === "fablyn:director-desk-ready") {
      isReady = true;
      events.ready();
    } else if (type === "fablyn:director-desk-close") events.closed();
    else if (type === "fablyn:director-desk:response" && isRecord(payload)) settle(payload);
  }

  function settle({ requestId, ok, data, error }: Record<string, unknown>): void {
    const request = take(requestId);
    if (ok === true) request?.resolve(data);
    else request?.reject(new Error(isRecord(error) && isText(error.message) ? error.message : t("refused")));
  }

  function take(id: unknown): Request | undefined {
    const request = requests.get(id as string);
    clearTimeout(request?.timer);
    requests.delete(id as string);
    return request;
  }

  addEventListener("message", receive);
  return {
    beginLoad() {
      isReady = false;
      origin = "";
      bridgeNonce = crypto.randomUUID();
      return bridgeNonce;
    },
    expect(expected) {
      origin = expected;
    },
    hangUp() {
      isReady = false;
      origin = "";
    },
    request(action, options = {}) {
      if (!isReady) return Promise.reject(new Error(t("notReady")));
      const requestId = crypto.randomUUID();
      const { promise, resolve, reject } = Promise.withResolvers<unknown>();
      const timer = setTimeout(() => take(requestId)?.reject(new Error(t("noAnswer"))), ANSWER_TIME_MS);
      requests.set(requestId, { resolve, reject, timer });
      const message = { type: "fablyn:director-desk:request", payload: { requestId, action, options } };
      frame.contentWindow?.postMessage({ bridgeNonce, message }, origin);
      return promise;
    },
    dispose() {
      removeEventListener("message", receive);
      for (const id of [...requests.keys()]) take(id)?.reject(new Error(t("closed")));
    },
  };
}
