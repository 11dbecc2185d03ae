/*
 * Turns the target of a notice into a title, a video address and a way into the project. The
 * project is looked up by id in the host's list, and a target with a productionId is read as a
 * film, one without as a shot. Both readers give a title and a path that may be null, and a null
 * path leaves the video address null too.
 */
import type { TargetOf } from "../../../shared/attention/records.ts";
import type { DramaProjectDocument } from "../../../shared/drama/project-records.ts";
import { TaskAttentionTargetMissingError } from "../../approvals/attention/attention-controller.ts";
import type { DramaResult } from "../../approvals/attention/studios/drama-result-view.ts";
import { defineTexts } from "../../texts/texts.ts";
import type { PageServices } from "../panel.ts";

const t = defineTexts({
  film: { "zh-CN": "{title} · 成片", "en-US": "{title}, the film" },
  shot: { "zh-CN": "{title} · 镜头 {number}", "en-US": "{title}, shot {number}" },
});

type Target = TargetOf<"prompt-drama-result">;

/** What a notice of a shot or a film shows. Throws if it is gone. */
export async function loadDramaResult(page: PageServices, target: Target): Promise<DramaResult> {
  const { projects } = await page.api.listPromptCorvantaDramaProjects();
  const project = projects.find(({ id }) => id === target.projectId);
  if (!project) throw new TaskAttentionTargetMissingError();
  const { path, title } = target.productionId ? filmOf(project, target) : shotOf(project, target);
  return {
    title,
    videoUrl: path ? await page.filmAddress(path) : null,
    // Nothing opens until this is called. If the studio or its drama view doesn't come up, it ends
    // without an error.
    async openDrama() {
      const studio = await page.open("plugin-prompt-corvanta");
      (await studio?.open("drama"))?.openProject(project.id, !target.productionId);
    },
  };
}

/** As it was delivered, whatever the project has exported since. */
function filmOf({ title, delivery, deliveryHistory }: DramaProjectDocument, { deliveryId }: Target) {
  const delivered = deliveryHistory?.find((entry) => entry.delivery.id === deliveryId)?.delivery ?? delivery;
  return { title: t("film", { title }), path: deliveryId ? delivered.outputUri : null };
}

function shotOf({ title, episodes, generationAttempts }: DramaProjectDocument, target: Target) {
  const episode = episodes.find(({ id }) => id === target.episodeId);
  // The first shot has index 0 and becomes 1. A missing episode or shot gives -1 + 1 = 0, and then
  // the title goes without a number.
  const number = (episode?.shotIds.indexOf(target.shotId) ?? -1) + 1;
  const attempt = generationAttempts.find(({ id }) => id === target.attemptId);
  return { title: number > 0 ? t("shot", { title, number }) : title, path: attempt?.outputUri ?? null };
}
