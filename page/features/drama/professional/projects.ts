import type { DramaEpisode, DramaProjectDocument } from "../../../../shared/drama/project-records.ts";
import { defineTexts } from "../../../texts/texts.ts";
import type { InnerCanvas } from "./inner-canvas.ts";

type Project = DramaProjectDocument;

const t = defineTexts({
  episode: { "zh-CN": "第 {number} 集", "en-US": "Episode {number}" },
});

export const nextEpisodeTitle = ({ episodes }: Project): string => t("episode", { number: episodes.length + 1 });

/** The project with one more episode, which is empty. A blank title becomes its number. */
export function withNextEpisode(project: Project, title = ""): Project {
  const episode: DramaEpisode = {
    id: `episode-${crypto.randomUUID()}`,
    title: title.trim() || nextEpisodeTitle(project),
    durationMs: 0,
    shotIds: [],
    // Without one, the story of the project would be told again.
    brief: "",
  };
  return { ...project, episodes: [...project.episodes, episode] };
}

/** Makes the project that an operation needs. The script typed so far moves into its first episode. */
export async function createFirstProject(canvas: InnerCanvas): Promise<void> {
  const project = await canvas.options.onCreateProject(canvas.blankBrief);
  if (canvas.closed) return;
  // With what was typed while the host worked.
  const brief = canvas.blankBrief;
  const [episode, ...others] = project.episodes;
  const isWritten = episode !== undefined && brief.trim() !== "";
  canvas.blankBrief = "";
  canvas.takeWhole(isWritten ? { ...project, episodes: [{ ...episode, brief }, ...others] } : project);
  if (isWritten) canvas.changed();
  await reportPlace(canvas);
}

export async function switchProject(canvas: InnerCanvas, projectId: string, episodeId?: string): Promise<void> {
  canvas.guide.dismiss();
  await canvas.saveAll();
  if (canvas.closed) return;
  canvas.isRailOpen = false;
  if (canvas.draft?.id === projectId) canvas.showEpisode(episodeId);
  else {
    const project = canvas.projects.find(({ id }) => id === projectId);
    if (!project) return;
    canvas.show(project, episodeId);
  }
  await reportPlace(canvas);
}

/** Shows the empty canvas: the project is made from the script that is written there. */
export async function beginProject(canvas: InnerCanvas): Promise<void> {
  await canvas.save();
  if (canvas.closed) return;
  canvas.isRailOpen = false;
  canvas.show(undefined);
  await reportPlace(canvas);
  canvas.rooms.authoring.showScript();
}

/** Makes and opens an episode. */
export async function createNextEpisode(canvas: InnerCanvas, title?: string): Promise<void> {
  const { draft, options } = canvas;
  if (!draft) return canvas.createProject();
  canvas.guide.dismiss();
  const known = new Set(draft.episodes.map(({ id }) => id));
  const make = options.onNewEpisode ?? ((project: Project) => options.onSave(withNextEpisode(project, title)));
  if (!(await canvas.replaceDraft((saved) => make(saved, title)))) return;
  canvas.isRailOpen = false;
  const episodes = canvas.draft?.episodes ?? [];
  canvas.showEpisode((episodes.find(({ id }) => !known.has(id)) ?? episodes.at(-1))?.id);
  await reportPlace(canvas);
}

/** Tells the studio what is open now. */
export const reportPlace = async ({ options, draft, episodeId }: InnerCanvas): Promise<void> => {
  await options.onOpenProject?.(draft?.id ?? "", episodeId);
};

/** The first episode of a film has the film's name, which is shown beside it already. */
export const episodeLabel = ({ title, episodes }: Project, episode: DramaEpisode): string =>
  episode.title === title
    ? t("episode", { number: episodes.findIndex(({ id }) => id === episode.id) + 1 })
    : episode.title;
