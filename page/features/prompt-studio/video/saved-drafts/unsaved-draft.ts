// Between two saves, what the user types is kept in the window's own storage: it may close at any moment.
import { isRecord, isText } from "../../../../../shared/rules.ts";
import { readStoredJson, writeStoredJson } from "../../../../controls/stored-value.ts";
import type { VideoStudio } from "../studio.ts";
import type { VideoDraft } from "../video-records.ts";

const KEY = "corvanta.unsaved-video-draft";

export function keepUnsavedDraft({ options }: VideoStudio, draft: VideoDraft): void {
  writeStoredJson(KEY, { account: options.accountIdentity?.(), draft });
}

export const forgetUnsavedDraft = (): void => void writeStoredJson(KEY, null);

/** Undefined also if it was written for another account. */
export function readUnsavedDraft({ options }: VideoStudio): VideoDraft | undefined {
  const stored = readStoredJson(KEY);
  if (!isRecord(stored) || stored.account !== options.accountIdentity?.()) return undefined;
  const { draft } = stored;
  const isReadable = isRecord(draft) && isText(draft.jobId) && isText(draft.prompt) && Array.isArray(draft.references);
  return isReadable ? (draft as unknown as VideoDraft) : undefined;
}
