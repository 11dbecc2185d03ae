/*
 * Asks for confirmation before a project or an episode goes, has the host delete it, then moves
 * the canvas off it. A project is deleted by a direct call to the host, and the canvas changes
 * project only if the deleted one was open. An episode is deleted through canvas.replaceDraft,
 * since the host answers with a project document. Both ways drop the authoring room's record of
 * what was deleted and have the canvas remember its id.
 */
import type { DramaEpisode, DramaProjectDocument } from "../../../../shared/drama/project-records.ts";
import { defineTexts } from "../../../texts/texts.ts";
import { isDramaDeleteOpen, openDramaDeleteConfirmation, runningFact } from "../studio/delete-confirmation.ts";
import type { InnerCanvas } from "./inner-canvas.ts";
import { reportPlace } from "./projects.ts";

const t = defineTexts({
  projectTitle: { "zh-CN": "删除项目“{title}”？", "en-US": "Delete the project “{title}”?" },
  projectText: {
    "zh-CN": "项目、剧集、镜头与创作记录将被移除；素材库与已导出文件保留。",
    "en-US": "Its episodes, shots and creative records are removed. The asset library and exported files are kept.",
  },
  deleteProject: { "zh-CN": "删除项目", "en-US": "Delete project" },
  episodeTitle: { "zh-CN": "删除剧集“{title}”？", "en-US": "Delete the episode “{title}”?" },
  episodeText: {
    "zh-CN": "本集剧本、镜头与创作记录将被移除；素材库与已导出文件保留。",
    "en-US": "Its script, shots and creative records are removed. The asset library and exported files are kept.",
  },
  deleteEpisode: { "zh-CN": "删除剧集", "en-US": "Delete episode" },
  episodes: { "zh-CN": "剧集", "en-US": "Episodes" },
  episodeCount: { "zh-CN": "{count} 集", "en-US": "{count}" },
  shots: { "zh-CN": "镜头", "en-US": "Shots" },
  shotCount: { "zh-CN": "{count} 镜", "en-US": "{count}" },
});

export function askToDeleteProject(canvas: InnerCanvas, project: DramaProjectDocument): void {
  const { onDeleteProject } = canvas.options;
  // A host that passes no handler offers no deletion, and a confirmation that is already open
  // stays the only one.
  if (!onDeleteProject || isDramaDeleteOpen()) return;
  // Read out before the dialog opens: the user may confirm later, and this id decides what is
  // deleted, whichever project is open by then.
  const { id, title, episodes, shots } = project;
  canvas.closeDialog = openDramaDeleteConfirmation({
    title: t("projectTitle", { title }),
    description: t("projectText"),
    confirmLabel: t("deleteProject"),
    details: [
      [t("episodes"), t("episodeCount", { count: episodes.length })],
      [t("shots"), t("shotCount", { count: shots.length })],
      ...runningFact(project),
    ],
    async onConfirm() {
      // A save that arrives after the deletion would fail.
      if (canvas.draft?.id === id) await canvas.current.settled();
      // If the host refuses, the error ends the handler here, so the project stays in the list and
      // nothing is forgotten.
      await onDeleteProject(id);
      // The canvas may have closed during the wait. The deletion stands, but there is no screen
      // left to bring up to date.
      if (canvas.closed) return;
      canvas.rooms.authoring.forget(id);
      canvas.rememberDeleted(id);
      canvas.projects = canvas.projects.filter((listed) => listed.id !== id);
      // With project A open and B deleted, the list is drawn again without B and the draft of A is
      // left alone.
      if (canvas.draft?.id !== id) return canvas.update();
      canvas.guide.dispose();
      // The list was filtered above, so this is the first project that remains, or undefined after
      // the last one has gone.
      canvas.show(canvas.projects[0]);
      await reportPlace(canvas);
    },
  });
}

export function askToDeleteEpisode(canvas: InnerCanvas, episode: DramaEpisode): void {
  const { draft, options } = canvas;
  const { onDeleteEpisode } = options;
  if (!draft || !onDeleteEpisode || isDramaDeleteOpen()) return;
  const { id, title, shotIds } = episode;
  canvas.closeDialog = openDramaDeleteConfirmation({
    title: t("episodeTitle", { title }),
    description: t("episodeText"),
    confirmLabel: t("deleteEpisode"),
    details: [[t("shots"), t("shotCount", { count: shotIds.length })], ...runningFact(draft, episode)],
    async onConfirm() {
      // The callback works on the document it is handed, not on the draft read when the dialog
      // opened. Forgetting comes after the host's answer, so a failed deletion leaves the
      // authoring room's record as it was.
      const isReplaced = await canvas.replaceDraft(async (saved) => {
        const answer = await onDeleteEpisode(saved.id, id);
        canvas.rooms.authoring.forget(saved.id, episode);
        canvas.rememberDeleted(saved.id, id);
        return answer;
      });
      // Without a replaced draft there is no new content to show or report, so the guide stays
      // too.
      if (!isReplaced) return;
      canvas.guide.dispose();
      canvas.showEpisode(canvas.episodeId);
      await reportPlace(canvas);
    },
  });
}
