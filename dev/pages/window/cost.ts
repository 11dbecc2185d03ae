// The main window with made-up threads. `dev/bench/render.ts` opens it.
import { startChrome } from "../../../page/shell/chrome/glue.ts";
import { bootstrapData, openPage, recentSession, storedSession } from "../../../page/shell/fake-bridge.fixture.ts";
import { startShell } from "../../../page/shell/glue.ts";
import { render } from "../../../page/shell/render.ts";
import { startSidebar } from "../../../page/shell/sidebar/glue.ts";
import { state } from "../../../page/shell/state.ts";

declare global {
  /** Milliseconds that each of several passes takes, layout included, after a thread's title has changed. */
  var measureRender: (threads: number) => Promise<number[]>;
}

const workspaces = 20;

openPage({});
startShell();
startChrome();
startSidebar();

globalThis.measureRender = async (threads) => {
  state.session = storedSession("thread-0");
  state.activeSessionId = "thread-0";
  state.projectsExpanded = true;
  state.bootstrap = bootstrapData({
    recentSessions: Array.from({ length: threads }, (_, index) => {
      const workspaceName = `project-${index % workspaces}`;
      return recentSession(`thread-${index}`, { workspaceName, workspacePath: `/projects/${workspaceName}` });
    }),
  });
  for (const { workspacePath } of state.bootstrap.recentSessions)
    state.expandedSidebarWorkspacePaths.add(workspacePath);
  render();

  const times: number[] = [];
  for (let pass = 0; pass < 60; pass++) {
    await new Promise(requestAnimationFrame);
    renameThread(pass);
    const start = performance.now();
    render();
    document.body.getBoundingClientRect();
    times.push(performance.now() - start);
  }
  return times;
};

/** As after a refresh: all records are new ones, and one of them differs. */
function renameThread(renamed: number): void {
  const bootstrap = state.bootstrap!;
  const recentSessions = bootstrap.recentSessions.map((thread, index) =>
    index === renamed ? { ...thread, title: `Renamed ${renamed}` } : { ...thread },
  );
  state.bootstrap = { ...bootstrap, recentSessions };
}
