// Some servers of the Anthropic protocol stream their answer although nobody asked for a stream.
import { isRecord, isText } from "../../../../shared/rules.ts";
import { ModelCallError } from "../../provider-errors.ts";
import { parseRecord } from "../parse-record.ts";
import { readEventStream } from "./answer-body.ts";

type Json = Record<string, unknown>;

/** The message as a server sends it whole, or the error that ended it. */
export async function readMessagesStream(body: ReadableStream<Uint8Array>, signal: AbortSignal): Promise<Json> {
  const message: Json = {};
  const blocks = new Map<unknown, Json>();
  let isFinished = false;
  await readEventStream(
    body,
    (data) => {
      const event = parseRecord(data);
      if (event) isFinished = takeEvent(message, blocks, event);
      return isFinished;
    },
    signal,
  );
  if (!isFinished) {
    const code = Object.keys(message).length > 0 ? "interrupted" : "no_model_server";
    throw new ModelCallError({ code }, "Provider response ended before it was finished.");
  }
  return { ...message, content: [...blocks.values()] };
}

/** Returns true if the stream is finished. */
function takeEvent(message: Json, blocks: Map<unknown, Json>, event: Json): boolean {
  const { type, index, delta, usage } = event;
  switch (type) {
    case "message_start":
      if (isRecord(event.message)) Object.assign(message, event.message);
      break;
    case "content_block_start":
      if (isRecord(event.content_block)) blocks.set(index, { ...event.content_block });
      break;
    case "content_block_delta": {
      const block = blocks.get(index);
      if (!block || !isRecord(delta)) break;
      if (isText(delta.text)) block.text = `${block.text ?? ""}${delta.text}`;
      // The block opens with an empty object, which its JSON text replaces.
      if (isText(delta.partial_json)) block.input = (isText(block.input) ? block.input : "") + delta.partial_json;
      break;
    }
    case "message_delta":
      if (isRecord(delta)) Object.assign(message, delta);
      if (isRecord(usage)) message.usage = { ...(isRecord(message.usage) && message.usage), ...usage };
      break;
    case "error":
      message.error = event.error ?? event;
      return true;
  }
  return type === "message_stop";
}
