// What the user asks of the AI. The user goes on working meanwhile; afterwards it is judged whether the answer still fits.
import type { DramaAuthoringTask } from "../../../../../shared/drama/authoring-records.ts";
import { authoringSource } from "../../../../../shared/drama/authoring-source.ts";
import type { DramaProjectDocument, DramaShot } from "../../../../../shared/drama/project-records.ts";
import { episodeBrief } from "../../../../../shared/drama/reading-rules.ts";
import { dramaAuthoringErrorMessage } from "../../error-text.ts";
import { type AuthoringState, instructionFor, isPending, isPlanOutdated } from "./state.ts";
import { type AuthoringRequest, isSameWork } from "./tasks.ts";
import { t } from "./texts.ts";

type Project = DramaProjectDocument;

interface Answer {
  answer: Project;
  /** The draft as it was sent. */
  sent: Project;
  /** The edit version that was sent. */
  version: number;
  episodeId: string;
  /** Says in the list of tasks that the user's newer texts were kept. */
  markPreserved(): void;
}

/** The script of the open episode, or what was typed while there is none. */
export function writtenScript({ canvas }: AuthoringState): string {
  const episode = canvas.episode();
  return canvas.draft && episode ? episodeBrief(canvas.draft, episode) : canvas.blankBrief;
}

export async function refineEpisode(state: AuthoringState, show: () => void): Promise<void> {
  const { canvas } = state;
  const episode = canvas.episode();
  if (canvas.draft && !episode?.shotIds.length) return;
  const brief = writtenScript(state);
  const send = (project: Project, episodeId: string) => canvas.options.onRefine(project, episodeId, brief);
  const take = ({ version, markPreserved }: Answer) => {
    if (canvas.isDirty || canvas.editVersion !== version) markPreserved();
    canvas.status(t("polishReady"));
  };
  await request(state, { kind: "script", send, take, show });
}

export async function reviewEpisode(
  state: AuthoringState,
  kind: "plan" | "continuity",
  show: () => void,
  appendBrief?: string,
): Promise<void> {
  const { canvas } = state;
  const { onPlan, onCheckContinuity } = canvas.options;
  if (!(kind === "plan" ? onPlan : onCheckContinuity)) return;
  if (kind === "plan" && !appendBrief && !writtenScript(state).trim()) {
    canvas.status(t("noScript"));
    return;
  }
  const send = (project: Project, episodeId: string) => {
    if (kind === "plan") rememberContinuation(state, appendBrief);
    if (kind === "continuity") return onCheckContinuity!(project, episodeId);
    return appendBrief ? onPlan!(project, episodeId, { appendBrief }) : onPlan!(project, episodeId);
  };
  const take = ({ answer, sent, version, episodeId, markPreserved }: Answer) => {
    const ofEpisode = ({ id }: { id: string }) => id === episodeId;
    const { planningProposal, continuityReport } = answer.episodes.find(ofEpisode) ?? {};
    const episode = canvas.draft?.episodes.find(ofEpisode);
    // Neither is an edit: the host has them already.
    if (episode && kind === "plan" && planningProposal) {
      episode.planningProposal = structuredClone(planningProposal);
      state.planSources.set(planningProposal.id, authoringSource(sent, { episodeId }));
      if (isPlanOutdated(state, planningProposal)) markPreserved();
    }
    if (episode && kind === "continuity" && continuityReport) {
      episode.continuityReport = structuredClone(continuityReport);
      state.reportVersions.set(continuityReport.id, version);
    }
  };
  await request(state, { kind, send, take, show });
}

/** The same plan once more: a continuation stays one, since a plan of the whole episode would drop its finished shots. */
export const askForPlanAgain = (state: AuthoringState, show: () => void): Promise<void> =>
  reviewEpisode(state, "plan", show, state.continuations.get(placeOf(state)));

export function rememberContinuation(state: AuthoringState, appendBrief?: string): void {
  if (appendBrief) state.continuations.set(placeOf(state), appendBrief);
  else state.continuations.delete(placeOf(state));
}

const placeOf = ({ canvas }: AuthoringState) => `${canvas.draft?.id} ${canvas.episode()?.id}`;

export async function reviseShot(state: AuthoringState, shotId: string): Promise<void> {
  const { canvas } = state;
  const { onReviseShot } = canvas.options;
  const shotOf = (project: Project | undefined) => project?.shots.find(({ id }) => id === shotId);
  if (!onReviseShot || !shotOf(canvas.draft) || !canvas.episode()) return;
  const instruction = instructionFor(state, shotId);
  const send = (project: Project, episodeId: string) => onReviseShot(project, episodeId, shotId, instruction);
  const take = ({ answer, sent, markPreserved }: Answer) => {
    const [shot, before, after] = [canvas.draft, sent, answer].map(shotOf);
    if (shot && before && !hasSameTexts(shot, before)) markPreserved();
    else if (shot && after && !answer.authoringProposals?.some((proposal) => proposal.shotId === shotId)) {
      // The host has written the new texts already, without a proposal.
      Object.assign(shot, structuredClone(after));
    }
    canvas.status(t("revisionReady"));
  };
  await request(state, { kind: "shot", targetId: shotId, send, take });
}

const hasSameTexts = (a: DramaShot, b: DramaShot) =>
  a.prompt.trim() === b.prompt.trim() && (a.subtitle ?? "").trim() === (b.subtitle ?? "").trim();

interface Request {
  kind: "plan" | "continuity" | "script" | "shot";
  targetId?: string;
  send(saved: Project, episodeId: string): Promise<Project>;
  take(answer: Answer): void;
  /** Opens the view of the result. */
  show?(): void;
}

/** Saves, asks and takes the answer, as a task that the user sees. One request of a kind and target runs at a time. */
async function request(state: AuthoringState, { kind, targetId, send, take, show }: Request): Promise<void> {
  const { canvas } = state;
  if (canvas.closed || canvas.isBusy || isPending(state, kind, targetId)) return;
  const task = begin(state, kind, targetId);
  // The last failure is no longer news.
  canvas.status("");
  canvas.update();
  try {
    if (!canvas.draft) await canvas.createProject();
    const episodeId = canvas.episode()?.id;
    const projectId = canvas.draft?.id;
    if (canvas.closed || !projectId || !episodeId) return drop(state, task);
    Object.assign(task, { projectId, episodeId });
    canvas.update();
    const sent = await canvas.save();
    if (!sent || !canvas.accepts(projectId, episodeId)) return drop(state, task);
    const version = canvas.editVersion;
    const answer = await send(sent, episodeId);
    if (!canvas.accepts(projectId, episodeId)) return drop(state, task);
    const shown = complete(state, task, answer);
    take({ answer, sent, version, episodeId, markPreserved: () => state.preserved.add(shown.id) });
    canvas.merge(answer);
    if (canvas.episode()?.id === episodeId && !isTyping(canvas.element)) show?.();
  } catch (error) {
    fail(state, task, error);
  } finally {
    if (!canvas.closed) canvas.update();
  }
}

/** A view that opened now would take the field away under the user's hands. The list of tasks leads to it as well. */
const isTyping = (element: HTMLElement) =>
  element.contains(document.activeElement) &&
  document.activeElement?.matches("input:not([type=checkbox]), textarea") === true;

function begin(state: AuthoringState, kind: Request["kind"], targetId: string | undefined): AuthoringRequest {
  const { canvas } = state;
  const now = new Date().toISOString();
  const task: AuthoringRequest = {
    id: `authoring-${crypto.randomUUID()}`,
    kind,
    episodeId: canvas.episode()?.id ?? "",
    status: "running",
    createdAt: now,
    updatedAt: now,
    ...(canvas.draft && { projectId: canvas.draft.id }),
    ...(targetId !== undefined && { targetId }),
  };
  // An earlier try would come back into the list once this one is gone.
  state.requests = [...state.requests.filter((request) => !isSameWork(request, task)), task];
  return task;
}

function drop(state: AuthoringState, task: AuthoringRequest): void {
  state.requests = state.requests.filter((request) => request !== task);
}

/** Returns the record that goes on showing the task. */
function complete(state: AuthoringState, task: AuthoringRequest, answer: Project): DramaAuthoringTask {
  const stored = answer.authoringTasks?.findLast((record) => isSameWork(record, task));
  if (stored && stored.status !== "running") {
    drop(state, task);
    return stored;
  }
  return Object.assign(task, { status: "succeeded", updatedAt: new Date().toISOString() } as const);
}

function fail(state: AuthoringState, task: AuthoringRequest, error: unknown): void {
  const { canvas } = state;
  const { projectId, episodeId } = task;
  if (canvas.closed || (projectId && canvas.isDeleted(projectId, episodeId))) {
    drop(state, task);
    return;
  }
  const errorMessage = dramaAuthoringErrorMessage(error);
  Object.assign(task, { status: "failed", errorMessage, updatedAt: new Date().toISOString() } as const);
  if (projectId && !canvas.accepts(projectId, episodeId)) return;
  canvas.status(error);
  if (task.kind === "script" || task.kind === "shot") canvas.guide.dismiss();
}
