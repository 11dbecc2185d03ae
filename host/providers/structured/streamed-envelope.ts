// Some servers stream although nobody asked for a stream.
import { isRecord } from "../../../shared/rules.ts";
import { StructuredProviderError } from "../provider-errors.ts";
import { readOpenAICompatibleStream } from "../transport/chat-transport.ts";
import { failureMessage } from "../transport/http/http-failure.ts";
import { parseRecord } from "../transport/parse-record.ts";
import { readMessagesStream } from "../transport/streams/messages-stream.ts";
import type { WireProtocol } from "../wire/formats/format-request.ts";

/**
 * The field name is optional because a line that starts with a colon is a comment in an event
 * stream. A JSON envelope begins with a brace and cannot match.
 */
export const isEventStream = (text: string): boolean => /^\s*(?:data|event|id)?:/.test(text);

/** The answer as the protocol sends it whole. */
export async function readStreamedEnvelope(protocol: WireProtocol, text: string): Promise<Record<string, unknown>> {
  // This signal never fires: the text has already arrived in full, and the stream readers merely
  // take one.
  const { signal } = new AbortController();
  const response = new Response(text);
  try {
    // The await keeps a reader's rejection inside this try, where it becomes a provider error.
    if (protocol === "anthropic" && response.body) return await readMessagesStream(response.body, signal);
    return protocol === "responses"
      ? finishedResponse(text)
      : { ...(await readOpenAICompatibleStream(response, undefined, signal)) };
  } catch (failure) {
    throw new StructuredProviderError("provider_request_failed", failureMessage(failure, ""));
  }
}

/** The last event repeats the whole response. */
function finishedResponse(text: string): Record<string, unknown> {
  const events = text.split("\n").map((line) => parseRecord(line.replace(/^data:/, "")));
  // Earlier events can carry a response too, still unfinished, so the search runs from the end.
  const response = events.findLast((event) => isRecord(event?.response))?.response;
  // Without such an event the empty record later reads as empty text.
  return isRecord(response) ? response : {};
}
