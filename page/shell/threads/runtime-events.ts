import type { RuntimeEvent } from "../../../shared/session/runtime-event.ts";
import { renderPlace } from "../render.ts";
import { state } from "../state.ts";
import { sessionRuntimeProjectionStore } from "../stores.ts";
import { projectBootstrapLifecycle } from "./responses.ts";
import { refreshSettledSubmission } from "./settled-work.ts";

/** The sidebar shows at once where a thread stands; the viewed one is read again when work on it has ended. */
export function handleRuntimeEvent(event: RuntimeEvent): void {
  const { accepted } = sessionRuntimeProjectionStore.applyEvent(event);
  if (!accepted || !state.bootstrap || event.type !== "runtime_step") return;
  state.bootstrap = projectBootstrapLifecycle(state.bootstrap);
  renderPlace("sidebar");
  void refreshSettledSubmission(event);
}
