import type { DRAMA_LOG_TYPES, DramaGenerationLogEntry } from "../../../../shared/drama/generation-records.ts";
import type { DramaProjectDocument } from "../../../../shared/drama/project-records.ts";
import { episodeName, twoDigits } from "./episode-rows.ts";
import { t } from "./texts.ts";

export type LogFilter = "all" | (typeof DRAMA_LOG_TYPES)[number];

/** By project, as the host listed them last. */
export type GenerationLogs = Map<string, readonly DramaGenerationLogEntry[]>;

type ListLogs = (request: { projectId: string }) => Promise<{ entries: DramaGenerationLogEntry[] }>;

/** Reads the logs of all projects at once. Those that can't be read keep what was known. Returns false if there are any. */
export async function readGenerationLogs(
  logs: GenerationLogs,
  projects: readonly DramaProjectDocument[],
  list: ListLogs,
): Promise<boolean> {
  const ids = projects.map(({ id }) => id);
  for (const known of logs.keys()) if (!ids.includes(known)) logs.delete(known);
  const answers = await Promise.allSettled(ids.map((projectId) => list({ projectId })));
  for (const [position, answer] of answers.entries()) {
    if (answer.status === "fulfilled") logs.set(ids[position]!, answer.value.entries);
  }
  return answers.every(({ status }) => status === "fulfilled");
}

export interface LogRow {
  projectId: string;
  entry: DramaGenerationLogEntry;
  /** The project, then the episode and the shot if the entry names them. */
  context: string;
}

/** The newest first. */
export function logRows(logs: GenerationLogs, projects: readonly DramaProjectDocument[], filter: LogFilter): LogRow[] {
  return projects
    .flatMap((project) =>
      (logs.get(project.id) ?? []).map((entry) => {
        const episode = project.episodes.find(({ id }) => id === entry.episodeId);
        const place = episode ? episodeName(project, episode) : project.title;
        const shot = episode && entry.targetId ? episode.shotIds.indexOf(entry.targetId) + 1 : 0;
        const context = shot > 0 ? `${place} · ${t("shot", { number: twoDigits(shot) })}` : place;
        return { projectId: project.id, entry, context };
      }),
    )
    .filter(({ entry }) => filter === "all" || entry.type === filter)
    .sort((left, right) => compareTexts(right.entry.updatedAt, left.entry.updatedAt));
}

const compareTexts = (left: string, right: string): number => (left === right ? 0 : left < right ? -1 : 1);
