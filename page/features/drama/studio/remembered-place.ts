// Where the user was in the drama studio, and what they were about to make.
import { isRecord } from "../../../../shared/rules.ts";
import { readStoredJson, readStoredValue, writeStoredJson, writeStoredValue } from "../../../controls/stored-value.ts";
import { hasContent, type QuickDraft, readQuickDraft } from "../quick/draft.ts";
import type { DramaPlace, DramaWorkspace } from "./workspace.ts";

const PLACE = "corvanta.drama.workspace.v1";
const ENTRY = "corvanta.drama.entry";

export type DramaMode = "quick" | "professional";

export const modeOf = ({ professional }: Pick<DramaWorkspace, "professional">): DramaMode =>
  professional ? "professional" : "quick";

/** What the user chose when they first came, or changed to since. */
export function readDramaEntryChoice(): DramaMode | undefined {
  // Storage may hold any text; anything but the two modes counts as no choice.
  const stored = readStoredValue(ENTRY);
  return stored === "quick" || stored === "professional" ? stored : undefined;
}

export function rememberDramaEntryChoice(mode: DramaMode): void {
  writeStoredValue(ENTRY, mode);
}

/** Called at every change of the selection or the draft. */
export function rememberWorkspace(workspace: DramaWorkspace): void {
  const { entryRequired, professional, currentProjectId, episodeId, professionalContext } = workspace;
  // Until the user has chosen, nothing is written. A stored `professional` flag, even `false`,
  // would count as a known mode at the next start, and the question would not be asked again.
  if (entryRequired) return;
  writeStoredJson(PLACE, {
    professional,
    projectId: currentProjectId,
    episodeId,
    quickDraft: workspace.quickDraftState,
    quickDrafts: workspace.quickDrafts,
    professionalContext,
  });
}

type Remembered = Pick<
  DramaWorkspace,
  | "entryRequired"
  | "professional"
  | "currentProjectId"
  | "episodeId"
  | "professionalContext"
  | "quickDraftState"
  | "quickDrafts"
>;

export function readRememberedPlace(): Remembered {
  const stored = readStoredJson(PLACE);
  // Anything that isn't a record becomes an empty one, so every field below falls back by itself.
  const place = isRecord(stored) ? stored : {};
  const choice = readDramaEntryChoice();
  // The mode stored with the place outranks the entry choice: `professional: false` opens quick
  // mode even if the choice says "professional". The choice decides only when the place has no
  // boolean, and the entry is required only when both are missing.
  const isModeKnown = typeof place.professional === "boolean";
  return {
    entryRequired: !choice && !isModeKnown,
    professional: isModeKnown ? place.professional === true : choice === "professional",
    currentProjectId: textOf(place.projectId),
    episodeId: textOf(place.episodeId),
    professionalContext: readPlace(place.professionalContext),
    quickDraftState: readQuickDraft(place.quickDraft),
    quickDrafts: readDrafts(place.quickDrafts),
  };
}

const textOf = (value: unknown): string | undefined => (typeof value === "string" ? value : undefined);

function readPlace(value: unknown): DramaPlace | undefined {
  // A place needs a project id that isn't empty; the episode may be missing.
  const projectId = isRecord(value) ? textOf(value.projectId) : undefined;
  return isRecord(value) && projectId ? { projectId, episodeId: textOf(value.episodeId) } : undefined;
}

/**
 * Reads each stored draft anew and leaves out those without content. The stored keys are ignored:
 * the result is keyed by each draft's own id, so of two drafts with the same id the later one
 * stays.
 */
function readDrafts(value: unknown): Record<string, QuickDraft> {
  const drafts = Object.values(isRecord(value) ? value : {})
    .map((draft) => readQuickDraft(draft))
    .filter(hasContent);
  return Object.fromEntries(drafts.map((draft) => [draft.id, draft]));
}
