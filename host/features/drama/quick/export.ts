/*
 * Joins the takes chosen for a quick production into one film and records the outcome on the
 * production. An export works from the production's snapshot and selectedTakeIds and ends in
 * endProduction, which writes the status and reports it for attention. Making the film takes time,
 * so the project is looked up again afterwards, as it may have changed or gone. A broken take can
 * be exchanged for a newer one of the same shot, and the export then starts over. Otherwise the
 * production stays at delivery_failed until the retry sets it back to assembling.
 */
import { brokenClipMessage } from "../../../../shared/drama/broken-clip.ts";
import type { DramaProjectDocument, DramaQuickProduction } from "../../../../shared/drama/project-records.ts";
import type { InDramaProject } from "../../../../shared/drama/requests.ts";
import { sameShots } from "../../../../shared/drama/same-shot.ts";
import { isSamePlain } from "../../../../shared/same-plain.ts";
import { promptDramaQuickDeliveryAttentionFromTerminal } from "../../../attention/drama-attention.ts";
import { copyPlainData } from "../../../core/storage/plain-copy.ts";
import type { CorvantaBackendHost } from "../../../corvanta-backend-host.ts";
import { mergedHistory } from "../cut/merged-history.ts";
import { BrokenTakeError } from "../delivery/export-film.ts";
import { dramaProject } from "../projects/find-project.ts";
import { changeProduction } from "./reconcile.ts";
import { quickProductionSnapshot } from "./submitted-project.ts";

/** Makes the film of the chosen takes. Never fails: the production tells how it went. */
export async function exportQuickProduction(host: CorvantaBackendHost, projectId: string): Promise<void> {
  const project = dramaProject(host, projectId);
  const production = project?.quickProduction;
  if (!project || !production) return;
  const { id, episodeId, selectedTakeIds } = production;
  /** The production as it is now, unless another one has taken its place. */
  const current = () => {
    // Undefined when the project has gone or has another production by now; the outcome of this
    // export is then dropped.
    const stored = dramaProject(host, projectId);
    return stored?.quickProduction?.id === id ? { project: stored, production: stored.quickProduction } : undefined;
  };
  try {
    // The id is set once and kept through retries and restarts, because restoreDelivered finds a
    // finished film by it. Production "quick-7" gets "quick-delivery-quick-7".
    if (!production.deliveryId) changeProduction(host, production, { deliveryId: `quick-delivery-${id}` });
    const deliveryId = production.deliveryId!;
    if (restoreDelivered(project, production)) return endProduction(host, project, production, "delivered");

    const submitted = quickProductionSnapshot(project, production);
    const order = { projectId, episodeId, selectedTakeIds };
    await host.preparePromptCorvantaDramaDelivery(order, undefined, submitted, deliveryId);
    const now = current();
    if (!now) return;
    const { timeline, delivery } = now.project;
    // Timeline and delivery are kept together because restoreDelivered puts both back. The entry
    // itself schedules no save; the change in endProduction does.
    now.project.deliveryHistory = mergedHistory(now.project.deliveryHistory, [
      copyPlainData({ episodeId, timeline, delivery }),
    ]);
    endProduction(host, now.project, now.production, "delivered");
  } catch (error) {
    // After a quit the production still says "assembling", and the next start goes on.
    const now = host.disposed ? undefined : current();
    // The second run reads selectedTakeIds afresh. It can't repeat for ever on one take: once the
    // shot's newest take is the broken one, replaceBrokenTake returns false.
    if (now && replaceBrokenTake(host, now.project, now.production, error))
      return exportQuickProduction(host, projectId);
    if (now) endProduction(host, now.project, now.production, "delivery_failed", reasonOf(error));
  }
}

export async function retryPromptCorvantaDramaQuickDelivery(
  host: CorvantaBackendHost,
  { projectId, productionId }: InDramaProject & { productionId: string },
): Promise<{ project: DramaProjectDocument }> {
  const production = dramaProject(host, projectId)?.quickProduction;
  if (production?.id !== productionId) throw new Error("快捷成片不存在");
  if (production.status !== "delivery_failed") throw new Error("当前快捷成片无需重试导出");
  // Set before the export is awaited, so a second request meanwhile finds "assembling" and is
  // refused. A renewed failure doesn't reject here: the caller reads it from the production in the
  // returned project.
  changeProduction(host, production, { status: "assembling" });
  await host.exportQuickProduction(projectId);
  const project = dramaProject(host, projectId);
  if (!project) throw new Error("短剧项目不存在");
  return { project };
}

/** True when the film was made before, and the application ended before the production was told. */
function restoreDelivered(project: DramaProjectDocument, { deliveryId, snapshot }: DramaQuickProduction): boolean {
  const made = project.deliveryHistory?.find(({ delivery }) => delivery.id === deliveryId);
  if (!made) return false;
  // Follows the snapshot's order, so shots added or moved since don't count as a change: project
  // shots c, b, a against a snapshot of a, b give a, b.
  const pick = <Entry extends { id: string }>(entries: readonly Entry[], wanted: readonly Entry[]) =>
    wanted.flatMap(({ id }) => entries.find((entry) => entry.id === id) ?? []);
  const isUnchanged =
    sameShots(pick(project.shots, snapshot.shots), snapshot.shots) &&
    isSamePlain(pick(project.assetRevisions, snapshot.assetRevisions), snapshot.assetRevisions);
  // After an edit the project keeps its present delivery and timeline. The answer is true all the
  // same, so the film isn't made twice.
  if (isUnchanged) Object.assign(project, copyPlainData({ delivery: made.delivery, timeline: made.timeline }));
  return true;
}

/** Joining the same clips again never helps a broken one. */
const reasonOf = (error: unknown) =>
  error instanceof BrokenTakeError ? brokenClipMessage(error.shotNumber) : "成片导出失败，请重试导出。";

/** True if the user has made the shot again since, as a broken clip asks for. The film then takes the new clip. */
function replaceBrokenTake(
  host: CorvantaBackendHost,
  { generationAttempts }: DramaProjectDocument,
  production: DramaQuickProduction,
  error: unknown,
): boolean {
  if (!(error instanceof BrokenTakeError)) return false;
  const { takeId: broken } = error;
  const shotId = generationAttempts.find(({ takeId }) => takeId === broken)?.shotId;
  const newest = generationAttempts.findLast((made) => made.shotId === shotId && made.status === "succeeded");
  if (!newest?.takeId || newest.takeId === broken) return false;
  // The new take keeps the old one's place in the film: a, b, c with b broken and d as the newest
  // becomes a, d, c.
  changeProduction(host, production, {
    attemptIds: [...production.attemptIds, newest.id],
    selectedTakeIds: production.selectedTakeIds.map((id) => (id === broken ? newest.takeId! : id)),
  });
  return true;
}

function endProduction(
  host: CorvantaBackendHost,
  project: DramaProjectDocument,
  production: DramaQuickProduction,
  status: "delivered" | "delivery_failed",
  errorMessage?: string,
): void {
  // The user may have deleted the episode while its film was made.
  if (production.status === "cancelled") return;
  changeProduction(host, production, { status, ...(errorMessage && { errorMessage }) });
  // Read after the change, which writes into this same object, so completedAt is the time that was
  // just set.
  const { id: productionId, deliveryId, updatedAt: completedAt } = production;
  const reported = { ...project, takes: project.takes ?? [] };
  const event = { project: reported, productionId, status, completedAt, ...(deliveryId && { deliveryId }) };
  host.recordTaskAttention(promptDramaQuickDeliveryAttentionFromTerminal(event));
}
