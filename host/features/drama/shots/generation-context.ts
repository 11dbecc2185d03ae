/*
 * Composes the background text for an episode's shots from its notes and from the assets that the
 * shots use. Notes come first, in the order of their labels, then for each asset its general looks
 * and its state in this episode. Blank parts leave no line, and without any line there is no
 * heading either.
 */
import type { DramaProjectDocument } from "../../../../shared/drama/project-records.ts";
import { episodeNotes, shotsOfEpisode } from "../../../../shared/drama/reading-rules.ts";
import type { DramaSettlementNotes } from "../../../../shared/drama/settlement-sections.ts";

/**
 * The order here is the order of the lines. A note whose key isn't listed doesn't get into the
 * text.
 */
const noteLabels: readonly [keyof DramaSettlementNotes, string][] = [
  ["characters", "角色与风格"],
  ["environment", "环境与场景"],
  ["storyboard", "分镜补充"],
  ["lighting", "光影与情绪"],
  ["keywords", "情绪关键词"],
  ["cinematography", "镜头与电影感"],
];

/** What all shots of an episode share: its notes, and how the things in them look. Empty when there is nothing to say. */
export function buildDramaGenerationContext(
  project: Pick<DramaProjectDocument, "episodes" | "settlement" | "shots" | "assetRevisions">,
  episodeId: string,
  shotId?: string,
): string {
  const episode = project.episodes.find(({ id }) => id === episodeId);
  const notes = episodeNotes(project, episode);
  const noteLines = noteLabels.flatMap(([name, label]) => {
    const note = notes?.[name]?.trim();
    return note ? [`${label}：${note}`] : [];
  });

  // With a `shotId`, only the assets of that shot are described; the notes stay the same. An
  // unknown episode has no shots and so no asset lines.
  const shots = episode
    ? shotsOfEpisode(project, episode).filter(({ id }) => shotId === undefined || id === shotId)
    : [];
  const used = new Set(shots.flatMap(({ assetRevisionIds }) => assetRevisionIds));
  const assetLines = project.assetRevisions
    .filter(({ id }) => used.has(id))
    .flatMap(({ id, name, bible }) => {
      // Missing parts drop out before joining, so an asset with just an appearance and a style
      // gives these two with one “；” between them.
      const looks = [bible?.appearance, bible?.wardrobe, bible?.environment, bible?.style].filter(Boolean);
      const { assetNotes = {} } = episode ?? {};
      // Asset ids serve as keys here, and `hasOwn` keeps an id such as “constructor” from finding
      // an inherited member.
      const state = Object.hasOwn(assetNotes, id) && assetNotes[id];
      return [
        ...(looks.length > 0 ? [`${name}（${bible?.locked ? "锁定设定" : "共享设定"}）：${looks.join("；")}`] : []),
        ...(state ? [`${name}（本集状态）：${state}`] : []),
      ];
    });

  const lines = [...noteLines, ...assetLines];
  // The leading newline sets the block apart from the text it is put after.
  return lines.length > 0 ? `\n创作总览参考（保留镜头画面描述与动作）：\n${lines.join("\n")}` : "";
}
