// Between two saves, what the user types is kept in the window's own storage: it may close at any moment.
import { isRecord, isText } from "../../../../../shared/rules.ts";
import { readStoredJson, writeStoredJson } from "../../../../controls/stored-value.ts";
import type { VideoStudio } from "../studio.ts";
import type { VideoDraft } from "../video-records.ts";

/** Another account's draft waits for its return. */
const keyOf = ({ options }: VideoStudio) => `corvanta.unsaved-video-draft ${options.accountIdentity?.() ?? ""}`;

export const keepUnsavedDraft = (studio: VideoStudio, draft: VideoDraft): void =>
  void writeStoredJson(keyOf(studio), draft);

export const forgetUnsavedDraft = (studio: VideoStudio): void => void writeStoredJson(keyOf(studio), null);

export function readUnsavedDraft(studio: VideoStudio): VideoDraft | undefined {
  const draft = readStoredJson(keyOf(studio));
  const isReadable = isRecord(draft) && isText(draft.jobId) && isText(draft.prompt) && Array.isArray(draft.references);
  return isReadable ? (draft as unknown as VideoDraft) : undefined;
}
