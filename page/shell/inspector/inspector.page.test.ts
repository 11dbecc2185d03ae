/*
 * Exercises the inspector through a page whose bridge is faked by openPage, with answers that each
 * test chooses. Most tests set the viewed workspace on the shared state, run a load or an action,
 * and then check the state or the rendered elements. Promises that a test settles by hand fix the
 * order in which answers arrive, so races are replayed without timers.
 */
import { render } from "lit-html";
import { expect, test, vi } from "vitest";
import type { ExecutionRecord } from "../../../shared/agent/execution-record.ts";
import type { ApprovalHistoryEntry } from "../../../shared/approvals/approval-request.ts";
import { eventually } from "../../../shared/eventually.fixture.ts";
import type { WorkspaceTreeEntry } from "../../../shared/workspace/workspace-tree.ts";
import { setLanguage } from "../../texts/texts.ts";
import { el } from "../elements.ts";
import { openPage, storedSession } from "../fake-bridge.fixture.ts";
import { state } from "../state.ts";
import { handleRestoreCheckpoint } from "../turns/requests/workspace-actions.ts";
import { buildAuditEntries } from "./audit.ts";
import { renderWorkspaceTree } from "./files/file-tree.ts";
import { isTreeExpanded, refreshWorkspaceTree, setTreeExpanded, takeNewFiles } from "./files/tree-loading.ts";
import { renderRepositoryView } from "./repository-view.ts";

const file = (path: string): WorkspaceTreeEntry => ({ name: path, path, kind: "file" });
/**
 * Without the second argument, children is undefined, which is how the loader recognises a folder
 * at the depth limit.
 */
const folder = (path: string, children?: WorkspaceTreeEntry[]): WorkspaceTreeEntry => ({
  ...file(path),
  kind: "directory",
  children,
});

function view(workspacePath: string): void {
  state.session = storedSession(workspacePath, { workspacePath });
}

test("a late answer never shows one workspace's files under another's thread", async () => {
  const late = Promise.withResolvers<WorkspaceTreeEntry[]>();
  openPage({
    getWorkspaceTree: async ({ workspacePath }) => (workspacePath === "/old" ? late.promise : [file("/new/a")]),
  });
  view("/old");
  // Not awaited: this load must still be waiting when the next one begins. By the time its answer
  // comes, the newer load has finished and it is no longer the latest, so the answer is dropped.
  const overtaken = refreshWorkspaceTree();
  view("/new");
  await refreshWorkspaceTree();
  late.resolve([file("/old/secret")]);
  await overtaken;
  expect(state.workspaceTree).toEqual([file("/new/a")]);

  // The state still holds the tree of /new here, as nothing has been loaded for /third; the panel
  // must not show those rows.
  view("/third");
  renderWorkspaceTree();
  expect(el.fileTreePanel.querySelector("[role=treeitem]")).toBeNull();
});

test("before its first message a new thread's folder is described by nothing of the thread before", () => {
  openPage({});
  // Each text of the earlier thread contains "old", so a single pattern below detects any of them
  // leaking through.
  state.commitHelper = { canCommit: true, lastCommitSummary: "Old work.", suggestedMessage: "chore(old)" } as never;
  Object.assign(state, { welcomeThreadPending: true, welcomeProjectSelectionPath: "/new" });
  const view = document.createElement("div");
  render(renderRepositoryView(), view);
  expect(view.textContent).toContain("new");
  expect(view.textContent).not.toMatch(/old/i);
  expect(view.querySelector("form")).toBeNull();
});

test("eight folders open by themselves unless they were folded, and one at the depth limit is read when opened", async () => {
  const folders = Array.from({ length: 10 }, (_, index) => folder(`/p/${index}`, [folder(`/p/${index}/deep`)]));
  openPage({
    getWorkspaceTree: async ({ workspacePath }) => (workspacePath === "/p" ? folders : [file(`${workspacePath}/a`)]),
  });
  view("/p");
  // Must come before the load. An explicit false counts as a choice already made, so opening the
  // first folders leaves it alone.
  setTreeExpanded("/p/1", false);
  await refreshWorkspaceTree();
  // One digit per folder: indexes 0 to 7 are the first eight, of which 1 stays folded, and 8 and 9
  // lie beyond them. The folded one still uses up a place, so six folders follow it and not seven.
  expect(folders.map(({ path }) => Number(isTreeExpanded(path))).join("")).toBe("1011111100");

  renderWorkspaceTree();
  // The first row at level 2 is /p/0/deep, which came without children, so opening it sends a
  // request for that folder alone.
  el.fileTreePanel.querySelector<HTMLElement>("[aria-level='2']")?.click();
  await eventually(() => expect(state.workspaceTree[0]?.children?.[0]?.children).toEqual([file("/p/0/deep/a")]));
});

test("what another program writes is taken into the tree, and a failed look leaves it", async () => {
  const getWorkspaceTree = vi.fn(async () => [file("/p/a")]);
  openPage({ getWorkspaceTree });
  view("/p");
  await refreshWorkspaceTree();
  getWorkspaceTree.mockResolvedValueOnce([file("/p/a"), file("/p/b")]);
  await takeNewFiles();
  getWorkspaceTree.mockRejectedValueOnce(new Error("No disk"));
  await takeNewFiles();
  // The failed second look keeps the two files of the first look and reports no error.
  expect([state.workspaceTree, state.lastError]).toEqual([[file("/p/a"), file("/p/b")], null]);
});

test("a tree that can't be read says so", async () => {
  openPage({ getWorkspaceTree: () => Promise.reject(new Error("No disk")) });
  vi.spyOn(console, "error").mockImplementationOnce(() => {});
  view("/p");
  await refreshWorkspaceTree();
  // The root is recorded even after a failure, so followViewedWorkspace sees /p as handled and
  // doesn't ask again.
  expect([state.lastError?.reason, state.workspaceTreeRoot]).toEqual(["No disk", "/p"]);
});

test("a checkpoint is restored once, however often its button is pressed while the thread is at work", async () => {
  const idle = Promise.withResolvers<never>();
  const restoreCheckpoint = vi.fn(() => idle.promise);
  openPage({ restoreCheckpoint });
  view("/p");
  vi.spyOn(console, "error").mockImplementationOnce(() => {});
  // Both calls start before either can finish, which is what a double press amounts to.
  const restored = [handleRestoreCheckpoint("saved"), handleRestoreCheckpoint("saved")];
  expect(restoreCheckpoint).toHaveBeenCalledOnce();
  idle.reject(new Error("gone"));
  await Promise.all(restored);
  expect(state.restoringCheckpoints).toEqual([]);
});

test("the audit holds six commands and four approvals", () => {
  setLanguage("en-US");
  const time = "2026-01-05T09:00:00.000Z";
  const command = { label: "Build", summary: "Done.", stdout: "", stderr: "oops", finishedAt: time } as ExecutionRecord;
  const approval = {
    title: "Run",
    detail: "",
    decision: "pending",
    permissionLabel: "",
    createdAt: time,
    resolvedAt: null,
  } as ApprovalHistoryEntry;
  const entries = buildAuditEntries(Array(7).fill(command), Array(5).fill(approval));
  // The language is shared by the tests of this module, so it is set back before an assertion can
  // fail and skip this.
  setLanguage("zh-CN");
  expect(entries.map(({ key }) => key[0]).join("")).toBe("ccccccaaaa");
  // The empty stdout gets no heading of its own.
  expect(entries[0]?.output).toBe("Done.\n\nSTDERR\noops");
  expect(entries[6]?.output).toMatch(/^Run\nDecision: pending\n.*Resolved: pending$/s);
});
