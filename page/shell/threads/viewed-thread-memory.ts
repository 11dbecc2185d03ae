// A restart or reload comes back to the thread that was being read, or to the new one for which a prompt was half written.
import { isReusableWorkspaceDraft } from "../../../shared/session/untouched-draft.ts";
import { viewedThreadKey } from "../../../shared/window/viewed-thread.ts";
import { readStoredJson, readStoredValue, writeStoredJson, writeStoredValue } from "../../controls/stored-value.ts";
import { draftWorkspacePath } from "../selectors.ts";
import { state } from "../state.ts";

const newThreadKey = "corvanta.newThreadFolder";

export const rememberViewedThread = (sessionId: string): void => void writeStoredValue(viewedThreadKey, sessionId);

export const rememberedThread = (): string | null => readStoredValue(viewedThreadKey);

/** Of a thread that nobody has used the host keeps nothing, so its folder is noted for as long as it has a draft. */
export function rememberNewThread(draft: string): void {
  if (!state.session) return;
  const isNew = draft.trim() !== "" && isReusableWorkspaceDraft(state.session);
  writeStoredJson(newThreadKey, isNew ? draftWorkspacePath() : null);
}

/** The folder of the new thread to which the kept draft belongs; empty for the default one. */
export function rememberedNewThread(): string | null {
  const folder = readStoredJson(newThreadKey);
  return typeof folder === "string" ? folder : null;
}
