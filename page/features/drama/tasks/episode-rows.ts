// What the task centre tells of each episode.
import type { DramaAuthoringTask } from "../../../../shared/drama/authoring-records.ts";
import { isDramaGenerationUnderWay } from "../../../../shared/drama/generation-records.ts";
import type {
  DramaEpisode,
  DramaGenerationAttempt,
  DramaProjectDocument,
} from "../../../../shared/drama/project-records.ts";
import { isDramaSettlementSection } from "../../../../shared/drama/settlement-sections.ts";
import { dramaAuthoringErrorMessage } from "../error-text.ts";
import { sectionTitle } from "../overview/section-titles.ts";
import { dramaStatusLabel } from "../status-labels.ts";
import { active } from "../studio/workspace.ts";
import { t } from "./texts.ts";

/**
 * The counts and `isWorking` come from the attempts at shots, `isWriting` from the AI tasks. An
 * episode that was only written has 0 shots.
 */
export interface EpisodeRow {
  /**
   * Made of both ids, since episodes of two projects may have the same id.
   */
  key: string;
  projectId: string;
  episodeId: string;
  title: string;
  /** Distinct shots that were generated, and those whose last attempt succeeded. */
  shots: number;
  ready: number;
  isWorking: boolean;
  isWriting: boolean;
  /** Where the row's button leads. */
  leadsTo: "plan" | "results" | "shots" | "canvas";
  history: HistoryEntry[];
}

export interface HistoryEntry {
  id: string;
  text: string;
  /** The film of a finished shot. */
  film?: string;
  /** An AI task, which may have a log. */
  taskId?: string;
}

/** The episodes for which something was generated or written, those of projects at work first. */
export function episodeRows(projects: readonly DramaProjectDocument[]): EpisodeRow[] {
  // `active` judges the whole project, so an episode at rest moves up along with a busy one beside
  // it. Within each group the given order stays.
  const atWork = projects.filter(active);
  const atRest = projects.filter((project) => !atWork.includes(project));
  return [...atWork, ...atRest].flatMap((project) =>
    project.episodes.flatMap((episode) => episodeRow(project, episode) ?? []),
  );
}

/**
 * Returns undefined for an episode without attempts and tasks, which `episodeRows` turns into no
 * row.
 */
function episodeRow(project: DramaProjectDocument, episode: DramaEpisode): EpisodeRow | undefined {
  const attempts = project.generationAttempts.filter(({ episodeId, shotId }) =>
    // Older attempts don't name their episode.
    episodeId === undefined ? episode.shotIds.includes(shotId) : episodeId === episode.id,
  );
  // A task that names no episode gets into no row.
  const tasks = project.authoringTasks?.filter(({ episodeId }) => episodeId === episode.id) ?? [];
  if (attempts.length === 0 && tasks.length === 0) return undefined;
  // A `Map` keeps the last value for a key, so attempts must come oldest first. With s1 succeeded,
  // s2 failed, s3 succeeded and s2 running, s2 counts as running: 3 shots, 2 of them ready.
  const last = [...new Map(attempts.map((attempt) => [attempt.shotId, attempt.status])).values()];
  const ready = last.filter((status) => status === "succeeded").length;
  return {
    key: `${project.id}/${episode.id}`,
    projectId: project.id,
    episodeId: episode.id,
    title: episodeName(project, episode),
    shots: last.length,
    ready,
    isWorking: last.some(isDramaGenerationUnderWay),
    isWriting: tasks.some(({ status }) => status === "running"),
    leadsTo: leadOf(episode, last.length, ready),
    history: [...attempts.map(attemptEntry), ...tasks.map((task) => taskEntry(task, episode))],
  };
}

/** The only episode of a quick film has the film's name. */
export const episodeName = ({ title }: DramaProjectDocument, episode: DramaEpisode): string =>
  episode.title === title ? title : `${title} / ${episode.title}`;

/**
 * The order of the checks matters. A pending plan goes before finished shots, and 0 shots must be
 * caught before the comparison, as 0 of 0 would lead to the results.
 */
function leadOf({ planningProposal }: DramaEpisode, shots: number, ready: number): EpisodeRow["leadsTo"] {
  if (planningProposal?.status === "pending") return "plan";
  if (shots === 0) return "canvas";
  return ready === shots ? "results" : "shots";
}

/**
 * With 0 shots the row exists because of its tasks, so it tells of the writing instead of "0 / 0".
 */
export function countLabel({ shots, ready, isWorking, isWriting }: EpisodeRow): string {
  if (shots === 0) return t(isWriting ? "writing" : "written");
  return `${ready} / ${shots}${isWorking ? ` · ${t("working")}` : ""}`;
}

/**
 * The number counts the attempts of the episode, not its shots: a second try at shot 2 that comes
 * fourth is "04".
 */
function attemptEntry({ id, status, outputUri, errorMessage }: DramaGenerationAttempt, position: number): HistoryEntry {
  const text = withReason(`${twoDigits(position + 1)} · ${dramaStatusLabel(status)}`, errorMessage);
  // Without an address the entry has no `film` member at all.
  return { id, text, ...(outputUri && { film: outputUri }) };
}

/**
 * `taskId` repeats the id to mark the entry as a task; entries of attempts lack it.
 */
function taskEntry(task: DramaAuthoringTask, episode: DramaEpisode): HistoryEntry {
  const { id, status, errorMessage } = task;
  return { id, taskId: id, text: withReason(`${taskName(task, episode)} · ${t(`task.${status}`)}`, errorMessage) };
}

/**
 * What `targetId` means depends on the kind: a section for a settlement, a shot for a shot task.
 */
function taskName({ kind, targetId = "" }: DramaAuthoringTask, { shotIds }: DramaEpisode): string {
  if (kind === "settlement") {
    const section = isDramaSettlementSection(targetId) ? sectionTitle(targetId) : t("task.overview");
    return t("task.settlement", { section });
  }
  if (kind !== "shot") return t(`task.${kind}`);
  const position = shotIds.indexOf(targetId);
  // A shot that is no longer in the episode gets no number, and `trim` takes away the space that
  // this may leave at the end.
  return t("task.shot", { number: position === -1 ? "" : twoDigits(position + 1) }).trim();
}

const withReason = (text: string, reason: string | null | undefined): string =>
  reason ? `${text} · ${dramaAuthoringErrorMessage(reason)}` : text;

/**
 * Pads but never cuts: 7 becomes "07", 100 stays "100".
 */
export const twoDigits = (position: number): string => String(position).padStart(2, "0");

/** Entries keep their place while the list is on screen; new ones follow them. */
export function inKnownOrder(known: readonly string[], entries: readonly HistoryEntry[]): HistoryEntry[] {
  // All new entries share the rank after the last known one, and the stable sort keeps them in
  // their given order. With a and b known, c, b, a has the ranks 2, 1, 0 and becomes a, b, c.
  const rankOf = ({ id }: HistoryEntry) => (known.includes(id) ? known.indexOf(id) : known.length);
  return entries.toSorted((left, right) => rankOf(left) - rankOf(right));
}
