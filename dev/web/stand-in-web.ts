// A small web on loopback: stored result pages of search engines, some pages to fetch, and the operator relay.
import { readFileSync } from "node:fs";
import { createServer, type IncomingHttpHeaders, type ServerResponse } from "node:http";
import type { AddressInfo } from "node:net";
import { buffer } from "node:stream/consumers";
import { type Answer, deliver, json } from "../gateway/answer.ts";

export interface WebRequest {
  method: string;
  /** With the query. */
  path: string;
  headers: IncomingHttpHeaders;
  body: Buffer;
}

export interface StandInWeb {
  readonly origin: string;
  /** The result pages, for the service that searches them. */
  readonly searchPages: readonly string[];
  readonly relayBaseUrl: string;
  /** Every request so far. */
  readonly asked: WebRequest[];
  /** How much of the endless page was written. */
  readonly endlessBytes: number;
  /** Sets the response for a path. */
  answer(path: string, answer: Answer): void;
  close(): Promise<void>;
}

const endlessPath = "/endless";
/** A reader that never stops has to come to an end too, or its test would not. */
const endOfEndless = 64 * 1024 * 1024;

export async function startStandInWeb(): Promise<StandInWeb> {
  const asked: WebRequest[] = [];
  const answers = new Map<string, Answer>([
    ["/duckduckgo", page("duckduckgo")],
    ["/bing.com", page("bing")],
    ["/article", page("article")],
    ["/relay/health", json({ ok: true })],
    ["/relay/search", json({ sources: [{ url: "https://relay.example/", title: "From the relay" }] })],
    ["/relay/fetch", json({ finalUrl: "", title: "From the relay", markdown: "# Relay\n\nRead by the relay." })],
  ]);
  let endlessBytes = 0;

  async function writeEndlessPage(response: ServerResponse): Promise<void> {
    const piece = `<p>${"on and on ".repeat(6_000)}</p>`;
    response.writeHead(200, { "content-type": "text/html" });
    while (!response.destroyed && endlessBytes < endOfEndless) {
      await new Promise((written) => response.write(piece, written));
      endlessBytes += piece.length;
    }
    response.end();
  }

  const server = createServer(async (incoming, response) => {
    const { method = "GET", url: path = "/", headers } = incoming;
    asked.push({ method, path, headers, body: await buffer(incoming) });
    const { pathname } = new URL(path, "http://127.0.0.1");
    if (pathname === endlessPath) await writeEndlessPage(response);
    else await deliver(response, answers.get(pathname) ?? json({ error: "There is no such page." }, 404));
  });
  await new Promise<void>((listening) => server.listen(0, "127.0.0.1", listening));
  const origin = `http://127.0.0.1:${(server.address() as AddressInfo).port}`;

  return {
    origin,
    searchPages: [`${origin}/duckduckgo`, `${origin}/bing.com`],
    relayBaseUrl: `${origin}/relay/`,
    asked,
    get endlessBytes() {
      return endlessBytes;
    },
    answer: (path, answer) => void answers.set(path, answer),
    close: () =>
      new Promise((closed) => {
        server.close(() => closed());
        server.closeAllConnections();
      }),
  };
}

export function readForm({ headers, body }: WebRequest): Promise<FormData> {
  return new Response(new Uint8Array(body), { headers: { "content-type": headers["content-type"] ?? "" } }).formData();
}

function page(name: "article" | "bing" | "duckduckgo"): Answer {
  const body = readFileSync(new URL(`pages/${name}.html`, import.meta.url));
  return { status: 200, headers: { "content-type": "text/html; charset=utf-8" }, body };
}
