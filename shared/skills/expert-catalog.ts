import type { ExpertSelection } from "../session/queue/submission.ts";

/** A persona that the user can pick for a prompt. */
export interface ExpertCatalogEntry {
  id: string;
  name: string;
  /** The title under which the expert is shown. */
  profession: string;
  summary: string;
  category: string;
  tags: string[];
  /** Featured scenes list their members by it. */
  sourceSlug: string;
  starterPrompts: string[];
  sourceVersion: string;
  /** Changes with the expert's instructions and skills, so that a stale selection is noticed. */
  profileDigest: string;
  availability: "available" | "blocked";
  promptProfileId: string;
}

export function canStartExpert({ availability, promptProfileId }: ExpertCatalogEntry): boolean {
  return availability !== "blocked" && promptProfileId !== "";
}

export function expertSelectionOf({ id, sourceVersion, profileDigest }: ExpertCatalogEntry): ExpertSelection {
  return { expertId: id, expertVersion: sourceVersion, profileDigest };
}
