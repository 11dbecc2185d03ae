import type { ServerResponse } from "node:http";
import { setTimeout as wait } from "node:timers/promises";

/** How an answer travels. */
export interface Delivery {
  /** Before the first byte. */
  delayMs?: number;
  /** The first byte also waits for this, so that a test decides when the answer comes. */
  heldUntil?: Promise<unknown>;
  /** Before every further piece of the body. */
  pauseMs?: number;
  /** Stops the body before the piece of that number, until the promise settles. */
  heldMidway?: { piece: number; until: Promise<unknown> };
  /** The connection breaks where the body would end, or at once when there is none. */
  cut?: boolean;
}

export interface Answer extends Delivery {
  status: number;
  headers?: Record<string, string>;
  /** Text and bytes go as they are, a list of them piece by piece, anything else as JSON. */
  body?: unknown;
}

export function json(body: unknown, status = 200): Answer {
  // A list of texts would be taken for the pieces of a body.
  return { status, body: Array.isArray(body) ? JSON.stringify(body) : body };
}

export function bytes(body: Uint8Array, type: string): Answer {
  return { status: 200, headers: { "content-type": type, "content-length": String(body.length) }, body };
}

/** A refusal in the form that all three model protocols share. */
export function refusal(status: number, code: string, message: string): Answer {
  return json({ error: { message, type: "gateway_error", code } }, status);
}

/** Each record as one event, under its name when its protocol has names. */
export function eventStream(records: readonly (Record<string, unknown> | string)[]): Answer {
  const event = (record: Record<string, unknown> | string) => {
    if (typeof record === "string") return `data: ${record}\n\n`;
    const name = typeof record.type === "string" ? `event: ${record.type}\n` : "";
    return `${name}data: ${JSON.stringify(record)}\n\n`;
  };
  return { status: 200, headers: { "content-type": "text/event-stream" }, body: records.map(event) };
}

export async function deliver(response: ServerResponse, answer: Answer): Promise<void> {
  const { delayMs = 0, pauseMs = 0, cut = false, status, headers } = answer;
  const pieces = piecesOf(answer.body);
  await pause(delayMs);
  await answer.heldUntil;
  if (cut && pieces.length === 0) return void response.destroy();
  response.writeHead(status, { "content-type": "application/json", ...headers });
  for (const [index, piece] of pieces.entries()) {
    if (index > 0) await pause(pauseMs);
    if (index === answer.heldMidway?.piece) await answer.heldMidway.until;
    if (response.destroyed) return;
    await new Promise((written) => response.write(piece, written));
  }
  if (cut) response.destroy();
  else response.end();
}

function piecesOf(body: unknown): (string | Uint8Array)[] {
  const isPiece = (value: unknown) => typeof value === "string" || value instanceof Uint8Array;
  if (body === undefined) return [];
  if (Array.isArray(body) && body.every(isPiece)) return body;
  return [isPiece(body) ? (body as string | Uint8Array) : JSON.stringify(body)];
}

// An answer that still waits never keeps a finished test alive.
async function pause(ms: number): Promise<void> {
  if (ms > 0) await wait(ms, undefined, { ref: false });
}
