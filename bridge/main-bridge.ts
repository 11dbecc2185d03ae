// Runs in the main window's page before the page's own scripts and leaves one object there, `corvantaApi`.
import type { PageTransport } from "../shared/window/page-transport.ts";
import { viewedThreadKey } from "../shared/window/viewed-thread.ts";
import { accountMembers } from "./channels/account.ts";
import { desktopMembers } from "./channels/desktop.ts";
import { sessionMembers } from "./channels/session.ts";
import { createBridge } from "./create-bridge.ts";
import { readAhead } from "./read-ahead.ts";

const scope = globalThis as unknown as { corvantaTransport?: PageTransport };
const desktop = scope.corvantaTransport;
// Frames of other pages have no transport and get no bridge.
if (desktop) {
  delete scope.corvantaTransport;
  const { transport, ask } = readAhead(desktop, sessionMembers.onRuntimeEvent.channel);
  Object.defineProperty(globalThis, "corvantaApi", { value: createBridge(transport, globalThis) });
  // Not before: the host would build its answers first and hand the page its script after them.
  document.addEventListener("readystatechange", askFirstQuestions, { once: true });

  function askFirstQuestions(): void {
    const viewedThread = localStorage.getItem(viewedThreadKey);
    ask([
      [accountMembers.getAccountBootstrap.channel],
      [desktopMembers.getBrandAssets.channel],
      [sessionMembers.getBootstrapData.channel, ...(viewedThread ? [viewedThread] : [])],
      [desktopMembers.getShellInfo.channel],
      [desktopMembers.getDiagnostics.channel],
      [desktopMembers.getRecentLogs.channel],
    ]);
  }
}
