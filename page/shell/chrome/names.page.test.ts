/*
 * Checks which thread and folder the window goes by, and in which order the sources for the
 * default folder are tried.
 */
import { beforeEach, expect, test } from "vitest";
import { bootstrapData, openPage, recentSession, storedSession } from "../fake-bridge.fixture.ts";
import { state } from "../state.ts";
import { activeThreadDisplayName, defaultWorkspacePathForBootstrap, viewedWorkspacePath } from "./names.ts";

beforeEach(() => openPage({}));

test("a thread that is being opened names the window at once", () => {
  const opening = recentSession("b", { title: "Next", workspacePath: "C:\\work\\proj\\" });
  state.bootstrap = bootstrapData({ recentSessions: [opening] });
  state.session = storedSession("a", { title: "Before", workspacePath: "/home/u/old/" });
  expect([activeThreadDisplayName(), viewedWorkspacePath()]).toEqual(["Before", "/home/u/old/"]);
  const left = state.session;
  // `state.session` still holds the old thread, so the new title and folder can only come from the
  // summary in `recentSessions`.
  state.pendingSessionNavigation = { sessionId: "b", arrival: Promise.resolve(true), left };
  expect([activeThreadDisplayName(), viewedWorkspacePath()]).toEqual(["Next", "C:\\work\\proj\\"]);
});

test("the default workspace is what the host names, else what its lists give away", () => {
  const project = { name: "corvanta_workspace", path: " /listed " };
  const initial = recentSession("account-initial-1", { workspacePath: "/initial" });
  expect(defaultWorkspacePathForBootstrap(null)).toBe("");
  // What the host names is returned as it stands, and the listed project isn't consulted.
  expect(defaultWorkspacePathForBootstrap({ defaultWorkspacePath: "", recentProjects: [project] })).toBe("");
  // Sessions come before projects among the candidates.
  expect(defaultWorkspacePathForBootstrap({ recentSessions: [initial], recentProjects: [project] })).toBe("/initial");
  // With empty lists the active project is the last candidate, and its path loses the spaces
  // around it.
  expect(defaultWorkspacePathForBootstrap({ recentProjects: [], activeProject: project })).toBe("/listed");
});
