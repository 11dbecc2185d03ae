/*
 * Appends a pending proposal to the project and discards the pending ones it replaces. It changes
 * the project in place and leaves saving to the task that calls it.
 */
import { randomUUID } from "node:crypto";
import type { DramaAuthoringProposal } from "../../../../shared/drama/authoring-records.ts";
import type { DramaProjectDocument } from "../../../../shared/drama/project-records.ts";
import { nowIso } from "../../../core/clock.ts";

/** Adds texts for the user to accept, in place of those that still wait for the same shots. */
export function proposeShotTexts(
  project: DramaProjectDocument,
  texts: Omit<DramaAuthoringProposal, "id" | "createdAt" | "status">,
): void {
  const earlier = project.authoringProposals ?? [];
  for (const proposal of earlier) {
    // Script proposals have no shot id, so two for the same episode match as undefined on both
    // sides. A proposal for a single shot differs in kind and leaves them waiting.
    const isReplaced =
      proposal.status === "pending" &&
      proposal.kind === texts.kind &&
      proposal.episodeId === texts.episodeId &&
      proposal.shotId === texts.shotId;
    if (isReplaced) proposal.status = "discarded";
  }
  const id = `authoring-proposal-${randomUUID()}`;
  project.authoringProposals = [...earlier, { id, ...texts, createdAt: nowIso(), status: "pending" }];
}
