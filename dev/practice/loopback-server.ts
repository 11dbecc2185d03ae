import { createServer, type IncomingHttpHeaders } from "node:http";
import type { AddressInfo } from "node:net";
import { buffer } from "node:stream/consumers";
import { type Answer, deliver, json } from "../gateway/answer.ts";
import { isFromForeignPage } from "../gateway/own-callers.ts";

export interface ServiceRequest {
  method: string;
  url: URL;
  headers: IncomingHttpHeaders;
  body: string;
  /** The same as it was sent: a form with files holds more than text. */
  bytes: Buffer<ArrayBuffer>;
}

export type LoopbackServer = Awaited<ReturnType<typeof startLoopbackServer>>;

/** The server of a small stand-in, for the service at the origin `replaced`. It doesn't keep the process alive. */
export async function startLoopbackServer(
  respond: (request: ServiceRequest) => Answer | Promise<Answer>,
  replaced?: string,
) {
  const asked: ServiceRequest[] = [];
  const scripts = new Map<string, Answer[]>();
  const server = createServer(async (incoming, response) => {
    const { method = "GET", url = "/", headers } = incoming;
    // It may hold what the user practises with, and pass requests on to a real service.
    if (isFromForeignPage(incoming, replaced)) return response.writeHead(403).end();
    try {
      const bytes = (await buffer(incoming)) as Buffer<ArrayBuffer>;
      const request = { method, url: new URL(url, "http://127.0.0.1"), headers, body: bytes.toString(), bytes };
      asked.push(request);
      await deliver(response, scripts.get(`${method} ${request.url.pathname}`)?.shift() ?? (await respond(request)));
    } catch {
      await deliver(response, json({ error: "internal" }, 500));
    }
  });
  await new Promise<void>((listening) => server.unref().listen(0, "127.0.0.1", listening));
  return {
    origin: `http://127.0.0.1:${(server.address() as AddressInfo).port}`,
    /** Every request so far. */
    asked,
    /** The next answers to a request such as "GET /api/jobs", in place of the service's own. */
    script: (route: string, ...answers: Answer[]) => void scripts.set(route, answers),
    close: () => void server.close().closeAllConnections(),
  };
}
