// What the dialog shows at each step of the first setup and of the replay.
import { cloudflareTourSteps, replayTourSteps } from "../../../shared/preferences/new-user-tour.ts";
import type { StatusTone } from "../catalog/card.ts";
import type { TourFlow } from "../connection-reads.ts";
import { t } from "./texts.ts";
import type { ServiceAction, TourButton, TourCard } from "./tour-dialog.ts";
import type { ReplayStep } from "./tour-progress.ts";
import type { CloudflareStep, FlowStatus, TourState } from "./tour-state.ts";
import { renderWorkersAiBrowserSteps, renderWorkersAiForm, type WorkersAiDefaults } from "./workers-ai-steps.ts";

/**
 * The steps of both flows in one type. Feishu has the single step "connect", which is how a flow
 * is told from a step.
 */
export type SetupStep = CloudflareStep | "connect";

/** What decides the controls of a step, in the tour and in a gate. */
export interface StepContext {
  awaitingAuthorizationCheck: boolean;
  defaults: WorkersAiDefaults;
  /**
   * Flows that can't be connected at present; their buttons are disabled.
   */
  missing: ReadonlySet<TourFlow>;
}

export const flowOf = (step: SetupStep): TourFlow => (step === "connect" ? "feishu" : "cloudflare");

/**
 * The pages step has no service action, as there is nothing to call. The setup gives it a plain
 * Next button instead. The satisfies clause makes the compiler ask for an entry when a step is
 * added.
 */
const stepActions = {
  authorize: "authorize-cloudflare",
  pages: undefined,
  "workers-ai": "open-workers-ai",
  configure: "configure-workers-ai",
  connect: "connect-feishu",
} as const satisfies Record<SetupStep, ServiceAction | undefined>;

/** The button that does a step's work, and what stands above it. */
export function stepControls(step: SetupStep, context: StepContext): Pick<TourCard, "primary" | "detail" | "note"> {
  // After an authorization that didn't end authorized, the same step offers to check it rather
  // than to start another.
  const action = step === "authorize" && context.awaitingAuthorizationCheck ? "check-cloudflare" : stepActions[step];
  const isMissing = context.missing.has(flowOf(step));
  const primary: TourButton | undefined = action && { action, label: t(action), disabled: isMissing };
  // The button stays visible but disabled, with the reason as a note. Returning here also leaves
  // out the step's form or instructions.
  if (isMissing) return { primary, note: t("noFeishuClient") };
  if (step === "configure") return { primary, detail: renderWorkersAiForm(context.defaults) };
  return { primary, detail: step === "workers-ai" ? renderWorkersAiBrowserSteps(false) : undefined };
}

const stepTexts = (step: SetupStep) => ({
  services: [flowOf(step)],
  title: t(`${step}.title`),
  description: t(`${step}.text`),
});

const tones: Partial<Record<string, StatusTone>> = {
  connected: "positive",
  authorized: "positive",
  needs_attention: "warning",
};
/**
 * A status without a tone of its own, such as "skipped" or "in_progress", is shown as neutral.
 */
const shownStatus = (status: FlowStatus | "authorized"): TourCard["status"] => [
  t(`status.${status}`),
  tones[status] ?? "neutral",
];

export const setupOffer = (): TourCard => ({
  services: ["cloudflare", "feishu"],
  kicker: t("setup"),
  title: t("offer.title"),
  description: t("offer.text"),
  progress: { index: 0, count: 2 },
  primary: { action: "choose-cloudflare", label: t("authorize-cloudflare") },
  secondary: { action: "choose-feishu", label: t("chooseFeishu") },
  later: { action: "dismiss", label: t("later") },
});

/**
 * The setup's card for the flow's next open step. Cloudflare counts its own steps, while "connect"
 * is shown as 2 / 2, following on from the offer, which is 1 / 2.
 */
export function setupCard(flow: TourFlow, state: TourState, context: StepContext): TourCard {
  const { nextStep: step, status } = state[flow];
  // Has to come before the controls: "done" isn't a setup step and has neither an action nor texts
  // of that name.
  if (step === "done") return connectedCard(flow, state);
  const controls = stepControls(step, context);
  return {
    ...stepTexts(step),
    ...controls,
    kicker: t("setup"),
    status: shownStatus(status),
    progress:
      step === "connect"
        ? { index: 1, count: 2 }
        : { index: cloudflareTourSteps.indexOf(step), count: cloudflareTourSteps.length },
    primary: controls.primary ?? { action: "confirm-pages", label: t("next") },
    back: { action: "show-offer", label: t("back") },
    later: { action: "skip-flow", label: t("later") },
  };
}

function connectedCard(flow: TourFlow, { allConnected }: TourState): TourCard {
  const finish: TourButton = { action: "dismiss", label: t("finish") };
  const other: TourButton =
    flow === "feishu"
      ? { action: "choose-cloudflare", label: t("authorize-cloudflare") }
      : { action: "choose-feishu", label: t("connect-feishu") };
  // While the other service isn't connected, going on to it is the main button and finishing is
  // the secondary one. Once both are connected, finishing is all that is left.
  return {
    services: [flow],
    kicker: t("setup"),
    title: t(`done.${flow}`),
    description: t("done.text"),
    ...(allConnected ? { primary: finish } : { primary: other, secondary: finish }),
  };
}

export const replayOffer = (): TourCard => ({
  services: ["cloudflare", "feishu"],
  kicker: t("replay"),
  title: t("replay.title"),
  description: t("replay.text"),
  primary: { action: "start-replay", label: t("start-replay") },
  later: { action: "dismiss", label: t("later") },
});

/** The replay walks through every step; one that is still open can be done on the way. */
export function replayCard(replayStep: ReplayStep, state: TourState, context: StepContext): TourCard {
  // Cuts the service off the front: "cloudflare-authorize" becomes "authorize". The pattern ends
  // at the first hyphen, so a step whose own name has a hyphen stays whole.
  const step = replayStep.replace(/^\w+-/, "") as SetupStep;
  const index = replayTourSteps.indexOf(replayStep);
  const isLast = index === replayTourSteps.length - 1;
  const status = replayStatus(step, state);
  // The step's own button is taken out of the controls, because Next or Done is the main button of
  // a replay and the work moves to the second place. A step that is already connected or
  // authorized offers no work, form or note.
  const { primary: work, ...controls } =
    status === "connected" || status === "authorized" ? { primary: undefined } : stepControls(step, context);
  return {
    ...stepTexts(step),
    ...controls,
    kicker: t("replay"),
    status: shownStatus(status),
    progress: { index, count: replayTourSteps.length },
    primary: isLast ? { action: "replay-complete", label: t("finish") } : { action: "replay-next", label: t("next") },
    secondary: work,
    back: index > 0 ? { action: "replay-back", label: t("back") } : undefined,
  };
}

/**
 * The status of the step on view, not of the whole flow. With "workers-ai" as the next Cloudflare
 * step, "authorize" and "pages" show as authorized while "configure" shows as not started.
 */
function replayStatus(step: SetupStep, { cloudflare, feishu }: TourState): FlowStatus | "authorized" {
  if (step === "connect") return feishu.status;
  // A Cloudflare failure shows on each Cloudflare step of the replay, whichever operation caused
  // it.
  if (cloudflare.status === "needs_attention") return cloudflare.status;
  if (step === "authorize" || step === "pages")
    return cloudflare.nextStep === "authorize" ? "not_started" : "authorized";
  return cloudflare.nextStep === "done" ? "connected" : "not_started";
}
