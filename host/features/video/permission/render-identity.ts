// A thread and its frozen context name the one render that the user permitted.
import { isText } from "../../../../shared/rules.ts";
import { isOpaqueVideoCorvantaIdentifier } from "../../../../shared/video/identifiers.ts";

export const videoCorvantaRenderIdentityKey = (taskId: string, frozenEnvelopeHash: string): string =>
  JSON.stringify([taskId, frozenEnvelopeHash]);

/** Reads back only what `videoCorvantaRenderIdentityKey` writes for two identifiers. */
export function parsePersistedVideoCorvantaRenderIdentityKey(key: unknown): string | null {
  const [, taskId, hash] = (isText(key) && /^\["(.*)","(.*)"\]$/.exec(key)) || [];
  const isKey = isOpaqueVideoCorvantaIdentifier(taskId) && isOpaqueVideoCorvantaIdentifier(hash);
  return isKey ? videoCorvantaRenderIdentityKey(taskId, hash) : null;
}
