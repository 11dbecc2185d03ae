// Turns the model list of a user's own server into one that the application accepts.
import { isCount, isNonBlank, isRecord } from "../../shared/rules.ts";

export interface ListedModel {
  /** What the server calls it. */
  ownId: string;
  /** What the application calls it. */
  id: string;
  contextWindow?: number;
}

/** Lists name no kinds, so the name has to tell that a model can't hold a chat with tools. */
const otherKinds =
  /(?:^|[-_/.:])(?:realtime|live|audio|tts|whisper|transcribe|voxtral|dall-e|image|imagen|veo|sora|lyria|moderation|rerank(?:er)?|guard|ocr|aqa|robotics|computer-use|search|deep-research|babbage|davinci|turbo-instruct)(?:[-_/.:\d]|$)/i;

/** Most servers wrap the list in `data`; some send it bare. `mediaIds` are the user's models for pictures and films. */
export function readModelList(list: unknown, speaksResponses: boolean, mediaIds: unknown[]): ListedModel[] {
  const rows = isRecord(list) ? list.data : list;
  const all = (Array.isArray(rows) ? rows : []).flatMap((row) =>
    isRecord(row) && isNonBlank(row.id) ? { ownId: row.id, contextWindow: contextWindowOf(row) } : [],
  );
  const chatting = all.filter(({ ownId }) => !mediaIds.includes(ownId) && !otherKinds.test(plainName(ownId)));
  const taken = new Set<string>();
  // A server with nothing else serves that model for a reason.
  return (chatting.length > 0 ? chatting : all).map((model) => {
    const name = plainName(model.ownId);
    // The application calls every "gpt-" model on the Responses protocol, so such a model needs another name without it.
    const stem = name.startsWith("gpt-") && !speaksResponses ? `own-${name}` : name;
    let id = stem;
    for (let serial = 2; taken.has(id); serial += 1) id = `${stem}-${serial}`;
    taken.add(id);
    return { ...model, id };
  });
}

/** One id that the application doesn't accept would invalidate the whole list. Local servers name a model by its file. */
function plainName(ownId: string): string {
  const isPath = /^(?:[/.~]|models\/)|\\/.test(ownId);
  const name = (isPath ? ownId.split(/[/\\]/).findLast(Boolean) : ownId) ?? "";
  const accepted = name
    .toLowerCase()
    .replace(/[^a-z0-9._:/@+-]+/g, "-")
    .replace(/^[^a-z0-9]+/, "");
  return accepted.slice(0, 200) || "model";
}

function contextWindowOf(row: Record<string, unknown>): number | undefined {
  const { max_model_len, context_length, context_window, max_context_length, max_input_tokens, meta } = row;
  const stated = [
    max_model_len,
    context_length,
    context_window,
    max_context_length,
    max_input_tokens,
    isRecord(meta) && meta.n_ctx,
  ];
  return stated.filter(isCount).find((tokens) => tokens > 0);
}
