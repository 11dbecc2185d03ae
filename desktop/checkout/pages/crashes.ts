// A dead process takes along what it has drawn, but neither the window nor the application.
import type { CDPSession, Page } from "playwright-core";

/** Playwright's own side of a page, as far as it is needed here. */
interface InnerPage {
  delegate: { _mainFrameSession: object };
}

/**
 * Playwright gives up a page for good when any process in it dies, also that of a foreign frame. In truth the browser
 * keeps its sessions: the rest of the page runs on, and a dead page can be loaded again.
 */
export function outliveCrashes(page: Page): void {
  const { _connection } = page as unknown as { _connection: { toImpl(page: Page): InnerPage } };
  Object.getPrototypeOf(_connection.toImpl(page).delegate._mainFrameSession)._onTargetCrashed = () => {};
}

/** The page can't see that the process of one of its frames has died, so the frame's element gets a "crash" event. */
export async function tellOfDeadFrames(devtools: CDPSession): Promise<void> {
  devtools.on("Target.targetCrashed", async ({ targetId }) => {
    try {
      const { backendNodeId } = await devtools.send("DOM.getFrameOwner", { frameId: targetId });
      const { object } = await devtools.send("DOM.resolveNode", { backendNodeId });
      const functionDeclaration = "function () { this.dispatchEvent(new Event('crash')); }";
      await devtools.send("Runtime.callFunctionOn", { objectId: object.objectId, functionDeclaration });
    } catch {
      // The frame has gone meanwhile, or stands in another foreign one.
    }
  });
  await devtools.send("Target.setDiscoverTargets", { discover: true, filter: [{ type: "iframe" }] });
}
