// Reads the body of a provider's answer while it arrives.
import { readBody } from "../../../core/http/read-body.ts";
import type { AnswerFormat, ProviderStreamObserver } from "./stream-observer.ts";

/** Reads an answer that is one JSON document. */
export async function readProviderJson(
  { body }: Response,
  signal: AbortSignal,
  observer?: ProviderStreamObserver,
): Promise<unknown> {
  if (!body) throw new Error("Provider response body is missing.");
  const chunks: Uint8Array[] = [];
  for await (const chunk of observedBody(body, "json", signal, observer)) chunks.push(chunk);
  return JSON.parse(new TextDecoder().decode(Buffer.concat(chunks)));
}

/**
 * Reads server-sent events until the body ends or `takeData` says that the answer is complete. Each data line is an
 * event of its own here; names, ids and comments mean nothing to the protocols.
 */
export async function readEventStream(
  body: ReadableStream<Uint8Array>,
  takeData: (data: string) => boolean,
  signal: AbortSignal,
  observer?: ProviderStreamObserver,
): Promise<void> {
  const takeLine = (line: string) => line.startsWith("data:") && takeData(line.slice("data:".length).trim());
  const decoder = new TextDecoder();
  let unfinished = "";
  for await (const chunk of observedBody(body, "sse", signal, observer)) {
    const lines = decoder.decode(chunk, { stream: true }).split("\n");
    lines[0] = unfinished + lines[0];
    unfinished = lines.pop() ?? "";
    if (lines.some((line) => takeLine(line.trim()))) return;
  }
  takeLine((unfinished + decoder.decode()).trim());
}

async function* observedBody(
  body: ReadableStream<Uint8Array>,
  format: AnswerFormat,
  signal: AbortSignal,
  observer?: ProviderStreamObserver,
): AsyncGenerator<Uint8Array> {
  let isFirst = true;
  for await (const chunk of readBody(body, signal)) {
    if (isFirst) observer?.onResponseProgress?.({ phase: "first_chunk", format });
    isFirst = false;
    yield chunk;
  }
}
