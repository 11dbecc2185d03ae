/*
 * Draws the whole page in a browser from made-up data and saves two screenshots. It starts the
 * shell, chrome and sidebar over a fake bridge, writes straight into the shared state object, and
 * calls render() to bring those writes onto the page. The first picture has an error notice and a
 * running task, the second an expanded, scrolled sidebar without the error. Nothing is asserted,
 * so the test fails only when a step throws or times out.
 */
import { test } from "vitest";
import { page, userEvent } from "vitest/browser";
import "../styles/page.css";
import { bootstrapData, openPage, recentSession, storedSession, lifecycle } from "./fake-bridge.fixture.ts";
import { startShell } from "./glue.ts";
import { startChrome } from "./chrome/glue.ts";
import { startSidebar } from "./sidebar/glue.ts";
import { render } from "./render.ts";
import { setRuntimeError } from "./notices.ts";
import { state } from "./state.ts";
import { installTooltips } from "../controls/tooltips.ts";

test("look", async () => {
  await page.viewport(1560, 980);
  openPage({ getSession: async (id) => storedSession(id) });
  document.body.classList.remove("velmora-login-active");
  document.documentElement.dataset.theme = "dark";
  startShell(); startChrome(); startSidebar(); installTooltips();
  const states = ["active", "awaiting_approval", "awaiting_authorization", "verifying", "paused", "completed", "failed", "draft"] as const;
  // The remainders spread the samples: eight lifecycle states in turn, twelve workspaces with five
  // threads each, and an English title for every third thread. Updates lie 50 minutes apart, so
  // t59 is about two days old. Thread t1 gets project-1 and the title that the open session
  // repeats below.
  const recentSessions = Array.from({ length: 60 }, (_, i) => recentSession(`t${i}`, {
    title: i % 3 ? `整理第 ${i} 份会议纪要并发给团队` : `Thread number ${i} with a name`, lifecycleState: states[i % 8]!, updatedAt: new Date(Date.now() - i * 3_000_000).toISOString(),
    workspaceName: `项目 ${i % 12}`, workspacePath: i % 12 === 0 ? "/work/corvanta_workspace" : `/work/project-${i % 12}`, lastPrompt: "把三份表合并成一份。" }));
  state.bootstrap = bootstrapData({ recentSessions });
  state.session = storedSession("t1", { workspacePath: "/work/project-1", title: "整理第 1 份会议纪要并发给团队" });
  state.activeSessionId = "t1";
  state.harnessCollapsed = false;
  state.runtimeSummary = lifecycle("t1", 1).runtimeSummary;
  state.operationSessionId = "t1"; state.submitting = true;
  state.planPhases = [{ name: "读取三份表", status: "done" }, { name: "合并并去重", status: "active" }, { name: "按地区汇总", status: "next" }, { name: "写出报告", status: "planned" }];
  state.session.messages = [{ id: "u", role: "user", title: "You", content: "把三份表合并成一份。", timestampLabel: "2026-01-05 09:00:00" }];
  setRuntimeError("Failed to open the selected thread", new Error("Error invoking remote method 'x': Error: The workspace folder /work/project-1 could not be read: permission denied"));
  render();
  // A fixed pause, not a condition: the picture holds whatever has been drawn by then.
  await new Promise((r) => setTimeout(r, 500));
  await page.screenshot({ path: "/work/main/dist/z1.png" });
  state.projectsExpanded = true; state.collapsedWorkspacePaths.add("/work/project-2"); state.collapsedWorkspacePaths.add("/work/project-3"); 
  state.expandedSidebarWorkspacePaths.add("/work/project-1"); state.lastError = null; state.taskDockCollapsed = true; render();
  // Scrolling follows render(), so the offset applies to the list with its newly expanded groups.
  document.querySelector("#workspace-thread-tree")!.scrollTop = 400;
  await new Promise((r) => setTimeout(r, 300));
  await page.screenshot({ path: "/work/main/dist/z2.png" });
  void userEvent;
});
