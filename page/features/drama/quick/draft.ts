import { DRAMA_RATIOS, type DramaRatio } from "../../../../shared/drama/asset-records.ts";
import type { DramaProjectDocument } from "../../../../shared/drama/project-records.ts";
import { DEFAULT_DRAMA_RATIO, dramaRatio, shotTier } from "../../../../shared/drama/reading-rules.ts";
import { quickShots } from "../../../../shared/drama/shots-to-generate.ts";

/** Of the whole film, which has three shots of the same length. */
export const QUICK_DURATIONS = [15_000, 30_000, 45_000] as const;
export const QUICK_SHOT_COUNT = 3;
export const MAX_QUICK_REFERENCES = 9;

/** What the user has written and chosen for a film that isn't planned yet. */
export interface QuickDraft {
  id: string;
  /** The film whose idea is being changed; absent for a new one. */
  projectId?: string;
  brief: string;
  ratio: DramaRatio;
  durationMs: (typeof QUICK_DURATIONS)[number];
  /** In the order in which they were chosen. */
  assetRevisionIds: string[];
}

/** A remembered draft. Anything else gives a fresh one, with the text if it is a text. */
export function readQuickDraft(value?: unknown): QuickDraft {
  if (isDraft(value)) {
    const { id, projectId, brief, ratio, durationMs, assetRevisionIds } = value;
    return {
      id: typeof id === "string" && id ? id : crypto.randomUUID(),
      ...(typeof projectId === "string" && { projectId }),
      brief,
      ratio,
      durationMs,
      assetRevisionIds: assetRevisionIds.filter((entry) => typeof entry === "string"),
    };
  }
  return {
    id: crypto.randomUUID(),
    brief: typeof value === "string" ? value : "",
    ratio: DEFAULT_DRAMA_RATIO,
    durationMs: 45_000,
    assetRevisionIds: [],
  };
}

type Remembered = Omit<QuickDraft, "id" | "projectId" | "assetRevisionIds"> & {
  id?: unknown;
  projectId?: unknown;
  assetRevisionIds: unknown[];
};

function isDraft(value: unknown): value is Remembered {
  if (typeof value !== "object" || value === null) return false;
  const { brief, ratio, durationMs, assetRevisionIds } = value as Record<string, unknown>;
  return (
    typeof brief === "string" &&
    DRAMA_RATIOS.some((known) => known === ratio) &&
    QUICK_DURATIONS.some((known) => known === durationMs) &&
    Array.isArray(assetRevisionIds)
  );
}

/** An empty draft isn't worth listing. */
export const hasContent = ({ brief, assetRevisionIds }: QuickDraft): boolean =>
  brief !== "" || assetRevisionIds.length > 0;

/** The idea of a film, to be changed. Planning it then updates this film. */
export function draftOfProject(project: DramaProjectDocument): QuickDraft {
  const [first] = project.shots;
  const filmLength = first && first.durationMs * QUICK_SHOT_COUNT;
  return {
    id: crypto.randomUUID(),
    projectId: project.id,
    brief: project.brief,
    ratio: dramaRatio(project),
    durationMs: QUICK_DURATIONS.find((known) => known === filmLength) ?? 45_000,
    assetRevisionIds: [...new Set(project.shots.flatMap((shot) => shot.assetRevisionIds))],
  };
}

/** True if the quick screens can show a project: one episode of three shots alike. All others belong on the canvas. */
export function isQuickProject(project: DramaProjectDocument): boolean {
  const [episode, ...others] = project.episodes;
  if (project.creationMode === "professional" || !episode || others.length > 0) return false;
  const shots = quickShots(project);
  return (
    episode.shotIds.length === QUICK_SHOT_COUNT &&
    shots.length === QUICK_SHOT_COUNT &&
    shots.every((shot) => shotTier(shot) === "H3" && shot.durationMs === shots[0]?.durationMs)
  );
}
