import type { OrderingPanel, PanelOrder } from "../../../../shared/media/panel-images.ts";
import type { Session } from "../../../../shared/session/session.ts";
import type { SessionResponse } from "../../../../shared/session/session-response.ts";
import { executionContext } from "../../../core/call-contexts.ts";
import { nowIso } from "../../../core/clock.ts";
import { resolveSessionTitle } from "../../../core/records/session-message.ts";
import type { CorvantaBackendHost } from "../../../corvanta-backend-host.ts";
import { changeSession, currentResponse } from "../../../sessions/state/live-session.ts";

/** Runs a panel's order in a new thread, which is named after the wish. Afterwards the user is back where they were, unless they have moved on. */
export async function runInOwnThread(
  host: CorvantaBackendHost,
  order: Omit<PanelOrder, "orderedAt">,
  wish: string,
  run: (session: Session) => Promise<unknown>,
): Promise<SessionResponse> {
  const viewed = host.activeSessionId;
  const { id } = host.createSessionDraft();
  const panelOrder = { ...order, orderedAt: Date.now() };
  changeSession(host, id, (session) => ({ title: resolveSessionTitle(session, wish), panelOrder }));
  try {
    await executionContext.run(id, () => run(host.sessions.get(id)!));
    host.observeSpecialRouteLifecycle(id, order.panel, undefined);
    const session = host.sessions.get(id);
    if (session) host.upsertRecentSession(session, nowIso());
    // The result tells of a full disk, and a failed save is tried again by itself.
    await host.saved().catch(() => {});
    return currentResponse(host, id);
  } finally {
    host.restorePluginFocus(viewed, id);
  }
}

/** The thread of the panel's last order. */
export function getPanelOrder(host: CorvantaBackendHost, panel: OrderingPanel): SessionResponse | null {
  const session = [...host.sessions.values()].findLast(({ panelOrder }) => panelOrder?.panel === panel);
  return session ? host.composeResponse(session) : null;
}
