/*
 * Checks that a button pressed while another thread waits to open still acts on the thread on
 * screen. Each case is the label of a button: allow once, send, or pause the task. The three
 * requests behind them share one mock, so the test reads the thread from whichever request was
 * made.
 */
import { expect, onTestFinished, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import type { CorvantaApi } from "../../../../bridge/bridge-api.ts";
import { commandApproval } from "../../../approvals/approval.fixture.ts";
import { openComposer } from "../../../composer/composer.fixture.ts";
import { setComposerText } from "../../../composer/editing/composer-text.ts";
import { el } from "../../elements.ts";
import { lifecycle, recentSession, storedSession } from "../../fake-bridge.fixture.ts";
import { render } from "../../render.ts";
import { state } from "../../state.ts";
import { sessionRuntimeProjectionStore } from "../../stores.ts";
import { cancelThreadOpening, openThreadSoon } from "./thread-opening.ts";

test.each(["允许一次", "发送", "暂停任务"])(
  "%s, pressed right after a click on another thread, acts on the thread that is still shown",
  async (name) => {
    // Never settles, so nothing that follows an answer can disturb the check.
    const asked = vi.fn(() => new Promise<never>(() => {}));
    const requests = {
      resolveApproval: asked,
      enqueuePrompt: asked,
      pauseSession: asked,
    } satisfies Partial<CorvantaApi>;
    const shown = openComposer({ ...requests, getSession: async (id) => storedSession(id) });
    const clicked = crypto.randomUUID();
    state.bootstrap = { ...state.bootstrap!, recentSessions: [recentSession(clicked)] };
    for (const sessionId of [shown, clicked]) {
      // Both threads get an approval, each with its thread's id as its own, so a request for the
      // wrong thread would show.
      const pendingApproval = name === "允许一次" ? commandApproval({ id: sessionId, sessionId }) : null;
      sessionRuntimeProjectionStore.applySessionProjection(lifecycle(sessionId, 1, { pendingApproval }));
      if (sessionId === shown) state.pendingApproval = pendingApproval;
    }
    if (name === "发送") setComposerText("Run the tests");
    render();

    // Only a window that has been clicked tells of its focus.
    await userEvent.click(el.composer);
    el.composer.blur();
    // Clears the pending timer, which could otherwise open the thread during a later test.
    onTestFinished(cancelThreadOpening);
    openThreadSoon(clicked);
    // Nothing is awaited since `openThreadSoon`, so its timer can't have run yet.
    (page.getByRole("button", { name, exact: true }).element() as HTMLElement).click();
    // Throws when no request was made, which fails the test too.
    const [[request]] = asked.mock.calls as unknown as [[string | { sessionId: string }]];
    expect(typeof request === "string" ? request : request.sessionId).toBe(shown);
  },
);
