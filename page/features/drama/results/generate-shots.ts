/*
 * Turns chosen shots into a confirmed order for their videos. The steps build on each other: the
 * editor is saved, the shots are picked from the saved project and checked, the price is quoted
 * and confirmed, and only then is the order sent. Whatever ends the run before that leaves nothing
 * ordered. Afterwards the answered project goes into the workspace and onto the screen, and
 * polling is scheduled.
 */
import { html } from "lit-html";
import type { DramaProjectDocument, DramaShot } from "../../../../shared/drama/project-records.ts";
import { shotTier } from "../../../../shared/drama/reading-rules.ts";
import { shotBindings } from "../../../../shared/drama/shot-bindings.ts";
import { dramaVelmoraVideoSettings } from "../../../../shared/drama/video-settings.ts";
import { expectDialog } from "../../../controls/floating/dialog-moment.ts";
import { confirmPayment, promptPreviews } from "../../prompt-studio/billing/confirm-payment.ts";
import { dramaBillingQuoteLabel } from "../../prompt-studio/billing/drama-quote-label.ts";
import { ownModelNotes, tierLabel } from "../own-model.ts";
import { act } from "../studio/exclusive-action.ts";
import { scheduleRefresh } from "../studio/project-poll.ts";
import { dramaReferenceError } from "../studio/reference-error.ts";
import { creditRecovery, status } from "../studio/status.ts";
import { accept, current, type DramaWorkspace, episodeShots } from "../studio/workspace.ts";
import { uncertainOrderNote } from "../uncertain-order.ts";
import { savePlan } from "./project-editor.ts";
import { hasOlderClip, shotsToOrder } from "./shots-to-order.ts";
import { showProject } from "./show-project.ts";
import { t } from "./texts.ts";

/** Quotes, confirms and orders the videos of shots. Shows its own failures. */
export function generate(workspace: DramaWorkspace, shotIds: readonly string[], regenerate = false): Promise<void> {
  expectDialog();
  return act(workspace, async () => {
    // Comes before the project is read, because saving puts a new one into the workspace. One read
    // earlier would bring old prompts and lengths into the checks and the price.
    await savePlan(workspace);
    const { api, videoBilling, episodeId } = workspace;
    const project = current(workspace);
    if (!project) return;
    const order = shotsToOrder(project, shotIds, regenerate);
    if (order.shots.length === 0) {
      // An empty order has two explanations: a chosen shot was edited after its clip was made, or
      // there is simply nothing to do.
      const isEdited = project.shots.some((shot) => shotIds.includes(shot.id) && hasOlderClip(project, shot));
      return status(workspace, t(isEdited ? "editedSinceGenerated" : "nothingToGenerate"));
    }

    // The first shot with a refusal stops the whole order, and the message names it by its place
    // in the episode.
    for (const shot of order.shots) {
      const refusal = whatIsMissing(project, shot);
      if (refusal) throw new Error(`${t("shot", { number: numberOf(workspace, shot) })}: ${refusal}`);
    }

    // The models are read after the refresh, as the settings of each shot, and so the quote,
    // depend on them.
    await videoBilling.refresh();
    const models = videoBilling.models();
    const quote = videoBilling.quote(order.shots.map((shot) => dramaVelmoraVideoSettings(shotTier(shot), models)));
    if (!quote.allowed) return creditRecovery(workspace, quote.message);
    // Declining ends the run without a message. The edits saved at the start stay saved.
    if (!(await confirm(workspace, project, order.shots, dramaBillingQuoteLabel(videoBilling, quote)))) return;

    // Whether shots are made again is taken from `order`, not from the parameter, so
    // `shotsToOrder` has the last word.
    const answer = await api.generatePromptCorvantaDramaShots({
      projectId: project.id,
      ...(episodeId && { episodeId }),
      shotIds: order.shots.map(({ id }) => id),
      confirmed: true,
      ...(order.regenerate && { regenerate: true }),
    });
    accept(workspace, answer.project);
    showProject(workspace, answer.project);
    workspace.updateTaskNotice();
    scheduleRefresh(workspace);
  });
}

/** Why a shot would be refused after its price was confirmed. The host only says that one of them is. */
function whatIsMissing({ assetRevisions }: DramaProjectDocument, shot: DramaShot): string | undefined {
  // A prompt of nothing but spaces counts as empty.
  if (!shot.prompt.trim()) return t("noPrompt");
  const bindings = shotBindings(shot, assetRevisions);
  const hasFirstFrame = bindings.some(({ role }) => role === "first_frame");
  // Bindings in other roles don't make up for the first frame, and shots in another mode don't
  // need one.
  if (shot.referenceMode === "frames" && !hasFirstFrame) return t("noFirstFrame");
  // An asset of the library goes into all shots at once, whatever else they refer to.
  return dramaReferenceError(shot, bindings);
}

function confirm(
  workspace: DramaWorkspace,
  project: DramaProjectDocument,
  shots: readonly DramaShot[],
  price: string,
): Promise<boolean> {
  const number = (shot: DramaShot) => numberOf(workspace, shot);
  // Sorts a copy, so the list of the order itself stays as it is. Shots 3 and 1 are shown as 1, 3.
  const inPlayingOrder = shots.toSorted((one, other) => number(one) - number(other));
  const previews = inPlayingOrder.map((shot) => {
    const seconds = shot.durationMs / 1000;
    return {
      heading: t("confirmShot", {
        number: number(shot),
        mode: tierLabel(workspace.videoBilling, shotTier(shot)),
        seconds,
      }),
      prompt: shot.prompt,
    };
  });
  return confirmPayment({
    title: t("confirmTitle", { count: shots.length }),
    content: html`<p>${t("confirmCost", { price })}</p>
      ${ownModelNotes(workspace.videoBilling, project, shots)} ${uncertainOrderNote(project, shots)}
      ${promptPreviews(previews)}`,
    cancelLabel: t("change"),
    confirmLabel: t("confirm"),
    mark: "dramaConfirm",
  });
}

/**
 * Counts from 1 within the selected episode. A shot that isn't in it gets 0, because `findIndex`
 * answers -1.
 */
const numberOf = (workspace: DramaWorkspace, { id }: DramaShot): number =>
  episodeShots(workspace).findIndex((shot) => shot.id === id) + 1;
