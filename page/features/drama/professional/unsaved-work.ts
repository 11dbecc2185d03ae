// What the user typed and the host can't have yet. It is kept on this machine, so that no crash takes it away.
import { isRecord, isText } from "../../../../shared/rules.ts";
import { readStoredJson, readStoredValue, writeStoredJson, writeStoredValue } from "../../../controls/stored-value.ts";

const STORY = "corvanta.drama.story";
const EDITS = "corvanta.drama.edits";

/** The story that is written before its project is made. */
export const keptStory = (): string => readStoredValue(STORY) ?? "";

export const keepStory = (story: string): boolean => writeStoredValue(STORY, story);

/** The edits of one project, which wait until the AI has answered. Both texts are the user's part of it. */
export interface KeptEdits {
  projectId: string;
  /** What the host held when they were made. */
  stored: string;
  edited: string;
}

export const keepEdits = (edits: KeptEdits | null): boolean => writeStoredJson(EDITS, edits);

/** The edits that still fit what the host holds of the project. */
export function keptEdits(projectId: string, stored: string): string | undefined {
  const kept = readStoredJson(EDITS);
  if (!isRecord(kept) || kept.projectId !== projectId || kept.stored !== stored) return undefined;
  return isText(kept.edited) ? kept.edited : undefined;
}
