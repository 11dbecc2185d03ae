import type { TourFlow } from "../connection-reads.ts";
import { stepControls } from "../tour/tour-cards.ts";
import type { TourButton, TourCard } from "../tour/tour-dialog.ts";
import type { WorkersAiDefaults } from "../tour/workers-ai-steps.ts";
import type { HeldGate } from "./gate-controller.ts";
import { contextualCapabilityGateCopy, t } from "./gate-texts.ts";

export function renderContextualCapabilityGate(
  gate: HeldGate,
  defaults: WorkersAiDefaults,
  missing: ReadonlySet<TourFlow>,
): TourCard {
  const { request, step, ready, fallback, awaitingAuthorizationCheck } = gate;
  const { title, returnLabel, fallbackAction } = contextualCapabilityGateCopy(request);
  // A document's permission is asked for by the task that reads it; nothing can be set up here.
  const isDone = ready || (request.capability === "feishu.docs_read" && step === "configure");
  const controls: Pick<TourCard, "primary"> = isDone
    ? { primary: { action: "finish-contextual-gate", label: returnLabel } }
    : stepControls(step, { awaitingAuthorizationCheck, defaults, missing });
  const other: TourButton | undefined =
    fallback && fallbackAction ? { action: "fallback-contextual-gate", label: fallbackAction } : undefined;
  return {
    services: [request.capability.startsWith("feishu.") ? "feishu" : "cloudflare"],
    kicker: t("kicker"),
    title,
    ...controls,
    // Where the service can't be set up, the fallback is the thing to do next.
    ...(controls.primary?.disabled ? { primary: other } : { secondary: other }),
    later: { action: "cancel-contextual-gate", label: t("later") },
  };
}
