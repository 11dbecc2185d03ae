// Reads the body of a provider's answer while it arrives.
import { readBody } from "../../../core/http/read-body.ts";
import { letOthersRun } from "../../../core/time-slices.ts";
import { ModelCallError } from "../../provider-errors.ts";
import { isWebPage } from "../http/http-failure.ts";
import type { AnswerFormat, ProviderStreamObserver } from "./stream-observer.ts";

/** What an answer is, whatever its header says: some servers send one JSON for a stream, or a stream for one JSON. */
export async function recognizeAnswer(response: Response): Promise<{ format: AnswerFormat; answer: Response }> {
  if (!response.body) return { format: "sse", answer: response };
  const reader = response.body.getReader();
  const pieces: Uint8Array[] = [];
  let start = "";
  while (!start) {
    const { done, value } = await reader.read();
    if (done) break;
    pieces.push(value);
    start = Buffer.concat(pieces).toString("utf8").trimStart();
  }
  if (isWebPage(start)) {
    await reader.cancel();
    throw new ModelCallError({ code: "web_page" }, "Provider answered with a web page.");
  }
  const body = new ReadableStream<Uint8Array>({
    async pull(controller) {
      const piece = pieces.shift() ?? (await reader.read()).value;
      if (piece) controller.enqueue(piece);
      else controller.close();
    },
    cancel: (reason) => reader.cancel(reason),
  });
  return { format: /^[{[]/.test(start) ? "json" : "sse", answer: new Response(body, response) };
}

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
    for (const line of lines) {
      if (takeLine(line.trim())) return;
      await letOthersRun();
      signal.throwIfAborted();
    }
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
