import type { TourActions } from "../tour/tour-actions.ts";
import type { TourController } from "../tour/tour-controller.ts";
import type { GateController, HeldGate } from "./gate-controller.ts";

/** What the buttons of a gate's card do. An action that outlives its gate changes a record that nobody draws any more. */
export function gateActions(gate: HeldGate, gates: GateController, controller: TourController): TourActions {
  return {
    dismiss: gates.cancel,
    "cancel-contextual-gate": gates.cancel,
    "finish-contextual-gate": gates.finish,
    "fallback-contextual-gate": gates.fallback,

    async "authorize-cloudflare"() {
      const { authStatus } = await controller.authorizeCloudflare();
      gate.awaitingAuthorizationCheck = authStatus !== "authorized";
      await gates.refresh(gate);
    },
    async "check-cloudflare"() {
      await controller.checkCloudflare();
      // A check that found nothing leads back to the authorization, or there would be no way to try again.
      gate.awaitingAuthorizationCheck = false;
      await gates.refresh(gate);
    },
    async "open-workers-ai"() {
      await controller.openWorkersAi();
      Object.assign(gate, { step: "configure", stepLocked: true });
    },
    "reopen-workers-ai": controller.openWorkersAi,
    async "configure-workers-ai"(form) {
      await controller.testWorkersAi(form);
      await gates.refresh(gate);
    },
    async "connect-feishu"() {
      const [connecting] = await Promise.allSettled([controller.connectFeishu()]);
      await gates.refresh(gate);
      // The login may serve what the gate is for although the company allows it no calendar and no tasks.
      if (connecting.status === "rejected" && !gate.ready) throw connecting.reason;
    },
  };
}
