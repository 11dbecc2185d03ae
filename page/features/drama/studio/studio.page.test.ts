/*
 * Drives the studio through its own functions on a test host, and reads the outcome from the
 * workspace, the mocked screens and the buttons in the document. Where answers race, a promise
 * holds one back or a poll is left unawaited while the state changes, so that an outdated answer
 * arrives last. The buttons are looked up by their Chinese words, so these tests need that
 * language to be the current one.
 */
import { beforeEach, expect, test, vi } from "vitest";
import { quickFilm } from "../quick/quick-film.fixture.ts";
import { openTestDramaStudio } from "./drama-studio.fixture.ts";
import { act } from "./exclusive-action.ts";
import { openPromptCorvantaDramaProject } from "./opening.ts";
import { refreshProjects } from "./project-poll.ts";
import { authoring, deleteProject } from "./projects.ts";
import { accept } from "./workspace.ts";

// The chosen mode outlives a studio in `localStorage`, and `button` searches the whole document,
// so leftovers would decide the next test.
beforeEach(() => {
  localStorage.clear();
  document.body.replaceChildren();
});

const series = quickFilm({ id: "series", creationMode: "professional" });
/**
 * Joins label and text, so that a button with an icon alone is found too. The first match wins; if
 * there is none, the `!` lets the call of `click` throw.
 */
const button = (name: string) =>
  [...document.querySelectorAll("button")].find(({ textContent, ariaLabel }) =>
    `${ariaLabel}${textContent}`.includes(name),
  )!;

test("the way of working is asked for once, and the next start returns to the same place", async () => {
  const first = openTestDramaStudio();
  await openPromptCorvantaDramaProject(first.workspace);
  // Opening alone stores nothing: the choice is kept once a button is pressed.
  expect(localStorage).toHaveLength(0);
  button("专业制作").click();
  expect(first.screens.renderProfessional).toHaveBeenCalledOnce();
  expect(first.screens.showTutorial).toHaveBeenCalledOnce();

  // A second studio stands for a new start. No button is pressed in it, so the professional screen
  // can come only from what was stored.
  const next = openTestDramaStudio();
  await openPromptCorvantaDramaProject(next.workspace);
  expect(next.screens.renderProfessional).toHaveBeenCalledOnce();
});

test("a user with projects isn't asked, and sees the newest one in the mode that can show it", async () => {
  // The last project in the host's order is the newest, here `series`.
  const { workspace, screens } = openTestDramaStudio([quickFilm(), series]);
  await openPromptCorvantaDramaProject(workspace);
  expect(workspace.currentProjectId).toBe("series");
  expect(screens.renderProfessional).toHaveBeenCalledOnce();
});

test("a project left for quick mode is selected again on the way back", async () => {
  const { workspace } = openTestDramaStudio([quickFilm(), series]);
  await openPromptCorvantaDramaProject(workspace);
  button("快速制作").click();
  await vi.waitFor(() => expect(workspace.professional).toBe(false));
  expect(workspace.currentProjectId).toBeUndefined();
  button("专业制作").click();
  await vi.waitFor(() => expect(workspace.currentProjectId).toBe("series"));
});

test("a deleted project doesn't come back with a list, or a text of the AI, that was asked for before", async () => {
  const held = Promise.withResolvers<void>();
  const { workspace, host } = openTestDramaStudio([quickFilm(), series]);
  await openPromptCorvantaDramaProject(workspace);
  const { projects } = host;
  // Answers with the array that the host had before the deletion, so `series` is still in it.
  const list = vi.fn(() => held.promise.then(() => ({ projects, templates: [] })));
  workspace.api = { ...workspace.api, listPromptCorvantaDramaProjects: list };
  // The raised version gives the poll a reason to ask for the list.
  host.version++;
  const poll = refreshProjects(workspace);
  const text = authoring(workspace, () => held.promise.then(() => series));
  // The deletion must begin after the list was asked for, or the answer wouldn't be an outdated
  // one.
  await vi.waitFor(() => expect(list).toHaveBeenCalled());
  await deleteProject(workspace, "series");
  held.resolve();
  await Promise.all([poll, text]);
  expect(workspace.projects.map(({ id }) => id)).toEqual(["film"]);
  expect(workspace.currentProjectId).toBe("film");
});

test("a list that was asked for before a save doesn't take the save back, and the next one is shown", async () => {
  const { workspace, host, screens } = openTestDramaStudio([quickFilm()]);
  await openPromptCorvantaDramaProject(workspace);
  host.version++;
  // Not awaited: `accept` runs while this poll is under way, and the host still has the old title.
  const poll = refreshProjects(workspace);
  const renamed = quickFilm({ title: "晴天" });
  accept(workspace, renamed);
  await poll;
  expect(workspace.projects).toEqual([renamed]);

  // Now the host has the new title too. Two refreshes may cause one draw between them: the second
  // finds nothing new.
  host.projects = [renamed];
  const draws = vi.mocked(screens.renderQuick).mock.calls.length;
  await refreshProjects(workspace);
  await refreshProjects(workspace);
  expect(screens.renderQuick).toHaveBeenCalledTimes(draws + 1);
});

test("one action runs at a time, with the controls off, and a missing balance leads to its refresh", async () => {
  const { workspace } = openTestDramaStudio();
  const work = Promise.withResolvers<void>();
  const second = vi.fn();
  const running = act(workspace, () => work.promise);
  await act(workspace, second);
  expect(second).not.toHaveBeenCalled();
  expect(workspace.shell.inert).toBe(true);
  // Electron wraps an error of the main process in such a sentence, so the code at its end has to
  // be recognised inside a longer text.
  work.reject(new Error("Error invoking remote method 'drama:generate-shots': Error: velmora_balance_required"));
  await running;
  expect(workspace.shell.inert).toBe(false);
  expect(workspace.statusLine.textContent).toContain("余额不足");
  button("刷新模型与余额").click();
  await vi.waitFor(() => expect(workspace.statusLine.textContent).toContain("余额 $4.00"));
});
