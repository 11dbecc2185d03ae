// The stages of a deploy or an upload, as the host reports them.
import { html, type TemplateResult } from "lit-html";
import type { PagesDeployProgress, PublishingRun, R2UploadProgress } from "../../../../shared/publishing/runs.ts";
import type { BadgeTone } from "../../../controls/content/badges.ts";
import { progressLine } from "../../../controls/content/progress.ts";
import { showToast } from "../../../controls/floating/toasts.ts";
import { type TextKey, t } from "./texts.ts";
import type { Run, Workbench } from "./workbench.ts";

type Progress = PagesDeployProgress | R2UploadProgress;

/**
 * "idle" stands for the lack of a run, since `Run` itself has no such state. The literal types
 * kept by `as const` let an entry serve as a `BadgeTone`.
 */
const tones = { idle: "neutral", active: "accent", done: "success", failed: "error" } as const;

/**
 * A null run counts as idle: with no deploy yet this gives "deploy.idle" and "neutral", and after
 * a failed upload "upload.failed" and "error".
 */
export function runBadge(bench: Workbench, kind: PublishingRun): [TextKey, BadgeTone] {
  const state = bench[kind]?.state ?? "idle";
  return [`${kind}.${state}`, tones[state]];
}

export const startRun = <Reported>(progress: Reported): Run<Reported> => ({
  state: "active",
  progress,
  startedAt: Date.now(),
});

/** Starts a run, or joins one that goes on already. */
export type Ask<Reported, Answer> = (onProgress: (progress: Reported) => void) => Promise<Answer>;

/** Draws the run while `work` lasts. `work` returns true if it achieved everything, and never rejects. */
export async function followRun<Reported>(
  bench: Workbench,
  kind: PublishingRun,
  run: Run<Reported>,
  work: Ask<Reported, boolean>,
): Promise<void> {
  // The elapsed seconds are worked out at each render, so they would stand still between two
  // reports without this clock. A hidden panel skips the redraw, but the clock keeps ticking until
  // the work ends.
  const clock = setInterval(() => bench.isShown && bench.render(), 1_000);
  // There is no `finally` here: if `work` rejected, the clock would go on and the run would stay
  // "active". Reports are written into the `run` that was passed in, so it has to be the object
  // the bench holds for them to be drawn.
  const isDone = await work((progress) => {
    run.progress = progress;
    bench.render();
  });
  clearInterval(clock);
  run.state = isDone ? "done" : "failed";
  bench.render();
  const address = kind === "deploy" && isDone ? bench.deployed?.url : "";
  // A visible panel shows the outcome itself. The address is filled in for a finished deploy, and
  // `trim` drops the blank that an empty one leaves.
  if (!bench.isShown) showToast(`${t(`${kind}Label.${run.state}`)} ${address}`.trim(), isDone ? "positive" : "danger");
}

export function runProgress(
  bench: Workbench,
  kind: PublishingRun,
  stages: readonly Progress["stage"][],
  restingLabel?: TextKey,
): TemplateResult {
  const run: Run<Progress> | null = bench[kind];
  // The position of the current stage decides the look of the others. With three stages and the
  // second one active, `reached` is 1 and the items read done, active, pending; had the run failed
  // there, the second would read failed. Without a run, -1 leaves every stage pending, and a
  // finished run lies past the last one, so that all are done.
  const reached = !run ? -1 : run.state === "done" ? stages.length : stages.indexOf(run.progress.stage);
  const stateOf = (at: number) => (at < reached ? "done" : at === reached ? run?.state : "pending");
  return html`<div id="cloudflare-${kind}-progress" class="cloudflare-progress" data-state=${run?.state ?? "idle"}>
    <ol aria-label=${t(`${kind}Progress`)}>
      ${stages.map((stage, at) => html`<li data-state=${stateOf(at)}>${t(`stage.${stage}`)}</li>`)}
    </ol>
    ${run?.state === "active" ? activeLine(bench, kind, run) : html`<p role="status">${t(restingLabel ?? `${kind}Label.${run?.state ?? "idle"}`)}</p>`}
  </div>`;
}

function activeLine({ isInstalling, page }: Workbench, kind: PublishingRun, { progress, startedAt }: Run<Progress>) {
  // The stop button leaves the run's state alone; that changes once the work in `followRun`
  // settles. Seconds are rounded down, so 2,900 ms shows as 2.
  return html`${progressLine({
    text: t(isInstalling ? "installing" : `doing.${progress.stage}`),
    count: progress.count,
    action: { label: t("stop"), run: () => page.api.cfStopPublishing(kind) },
  })}<time>${t("seconds", { seconds: Math.floor((Date.now() - startedAt) / 1000) })}</time>`;
}
