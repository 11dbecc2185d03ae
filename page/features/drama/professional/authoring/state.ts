import type {
  DramaAuthoringProposal,
  DramaAuthoringTask,
  DramaEpisodePlanningProposal,
  DramaShotCandidate,
} from "../../../../../shared/drama/authoring-records.ts";
import { authoringSource } from "../../../../../shared/drama/authoring-source.ts";
import type { DramaProjectDocument } from "../../../../../shared/drama/project-records.ts";
import { KeptTexts } from "../../kept-texts.ts";
import type { ProfessionalCanvas } from "../rooms.ts";
import { type AuthoringRequest, isSameWork, mergedTasks } from "./tasks.ts";

/** What the canvas knows of the AI's work beyond the draft. Only what the user typed outlives it. */
export interface AuthoringState {
  readonly canvas: ProfessionalCanvas;
  requests: AuthoringRequest[];
  /** Tasks that ended while the user had newer edits, which were kept. */
  readonly preserved: Set<string>;
  /** What the user typed as the wish for a revision, by shot: see `instructionFor`. */
  readonly instructions: Map<string, string>;
  /** The AI's texts as the user edited them, by proposal. */
  readonly candidates: Map<string, DramaShotCandidate[]>;
  /** How an episode is to go on, by the episode, while the plan for it is asked for and judged: see `askForPlanAgain`. */
  readonly continuations: Map<string, string>;
  /** The edit version that a continuity report was made from. Reports of an earlier canvas have none. */
  readonly reportVersions: Map<string, number>;
  /** What a plan was made from, as `authoringSource` gives it. Plans of an earlier canvas have none. */
  readonly planSources: Map<string, string>;
}

export const createAuthoringState = (canvas: ProfessionalCanvas): AuthoringState => ({
  canvas,
  requests: [],
  preserved: new Set(),
  instructions: new KeptTexts("wishes"),
  candidates: new KeptTexts("candidates"),
  continuations: new KeptTexts("continuations"),
  reportVersions: new Map(),
  planSources: new Map(),
});

/** All tasks of the open project. */
export const projectTasks = (state: AuthoringState): DramaAuthoringTask[] =>
  mergedTasks(state.canvas.draft?.authoringTasks, ownRequests(state));

const ownRequests = ({ canvas: { draft }, requests }: AuthoringState): AuthoringRequest[] =>
  requests.filter(({ projectId }) => projectId === draft?.id);

export function episodeTasks(state: AuthoringState): DramaAuthoringTask[] {
  const episodeId = state.canvas.episode()?.id ?? "";
  return projectTasks(state).filter((task) => task.episodeId === episodeId);
}

/** The newest task of this kind and target in the open episode. Every card of the board asks for several at each drawing. */
export function episodeTask(
  state: AuthoringState,
  kind: DramaAuthoringTask["kind"],
  targetId?: string,
): DramaAuthoringTask | undefined {
  const episodeId = state.canvas.episode()?.id ?? "";
  const work = { kind, episodeId, ...(targetId !== undefined && { targetId }) };
  const isWanted = (task: DramaAuthoringTask) => isSameWork(task, work);
  return ownRequests(state).findLast(isWanted) ?? state.canvas.draft?.authoringTasks?.findLast(isWanted);
}

export const isPending = (state: AuthoringState, kind: DramaAuthoringTask["kind"], targetId?: string): boolean =>
  episodeTask(state, kind, targetId)?.status === "running";

/** The newest proposal that waits for the user: for a shot, or for the whole open episode. */
export function pendingProposal({ canvas }: AuthoringState, shotId?: string): DramaAuthoringProposal | undefined {
  const episodeId = canvas.episode()?.id;
  return canvas.draft?.authoringProposals?.findLast(
    (proposal) =>
      proposal.status === "pending" &&
      proposal.episodeId === episodeId &&
      proposal.kind === (shotId === undefined ? "script" : "shot") &&
      proposal.shotId === shotId,
  );
}

/** What the user wants changed in a shot. A new canvas begins with the wish that the waiting texts were made from. */
export const instructionFor = (state: AuthoringState, shotId: string): string =>
  state.instructions.get(shotId) ?? pendingProposal(state, shotId)?.instruction ?? "";

/** Returns true once the draft or the wish differs from what the texts were made from. Undoing the change helps. */
export function isStale(state: AuthoringState, draft: DramaProjectDocument, proposal: DramaAuthoringProposal): boolean {
  const { shotId, instruction = "", sourceFingerprint } = proposal;
  if (shotId !== undefined && instructionFor(state, shotId).trim() !== instruction.trim()) return true;
  return authoringSource(draft, proposal) !== sourceFingerprint;
}

/** Returns true once the episode differs from what the plan was made from, as far as this canvas knows: the host refuses it. */
export function isPlanOutdated({ canvas, planSources }: AuthoringState, plan: DramaEpisodePlanningProposal): boolean {
  const source = planSources.get(plan.id);
  return source !== undefined && !!canvas.draft && authoringSource(canvas.draft, plan) !== source;
}
