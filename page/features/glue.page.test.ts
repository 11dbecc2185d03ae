/*
 * Runs `startFeatures` and `mountTabFrame` in a browser page over a fake bridge, with panels that
 * record their calls. `beforeAll` starts the features once and keeps the `page` that a start
 * receives; the tests drive the window through it. Panels stay mounted from one test to the next,
 * so the first test must run before any other opens `first`. After each test the vetoes are lifted
 * and the surface is closed.
 */
import { render as draw, html } from "lit-html";
import { afterEach, beforeAll, expect, onTestFinished, test, vi } from "vitest";
import { page as screen, userEvent } from "vitest/browser";
import type { Session } from "../../shared/session/session.ts";
import { getComposerText, setComposerText } from "../composer/editing/composer-text.ts";
import { joinComposer, neighbours } from "../composer/neighbours.ts";
import { bindStarterSkill, syncThreadStarterSkillBinding } from "../composer/starter/starter-draft.ts";
import { closeMenusAndSurfaces, openSecondarySurface } from "../shell/chrome/navigation.ts";
import { openPluginPanel } from "../shell/chrome/panels/plugin-panels.ts";
import { setSecondarySurface } from "../shell/chrome/surfaces.ts";
import { bootstrapData, openPage, storedSession } from "../shell/fake-bridge.fixture.ts";
import { render } from "../shell/render.ts";
import { state } from "../shell/state.ts";
import { openNewThreadModal } from "../shell/threads/new-thread.ts";
import { mountTabFrame } from "./frame/tab-frame.ts";
import { startFeatures } from "./glue.ts";
import type { PageServices, PanelServices } from "./panel.ts";
import type { PanelId } from "./panels.ts";
import "../styles/base.css";

/** A panel or tab that lets the test see what it was given and told. */
function trial() {
  // `mount` returns this same object with `page` added, so tests can compare controllers by
  // identity. Until the first mount `page` is undefined, whatever its type says.
  const view = { render: vi.fn(), show: vi.fn(), hide: vi.fn(), page: undefined as unknown as PanelServices };
  const load = vi.fn(async () => ({
    mount(_root: HTMLElement, page: PanelServices, tools?: HTMLElement) {
      if (tools) draw(html`<button>tool</button>`, tools);
      return Object.assign(view, { page });
    },
  }));
  return { view, load };
}

const [first, second, image, video] = [trial(), trial(), trial(), trial()];
const mountStudio = (root: HTMLElement, page: PanelServices) =>
  mountTabFrame(root, page, {
    name: "studio",
    head: () => ({ title: "Studio", icon: "photo", close: page.close }),
    tabs: { image: { label: () => "Image", load: image.load }, video: { label: () => "Video", load: video.load } },
  });

let page: PageServices;
/**
 * The cast is needed because the ids of this test's panels aren't among the real ones.
 */
const open = (name: string) => page.open(`plugin-${name}` as PanelId);
/**
 * Turns the id of the visible panel's root back into the short name, as "first-plugin-panel" into
 * "first"; undefined when no panel is visible.
 */
const shownPanel = () => document.querySelector(".plugin-panel:not(.hidden)")?.id.replace("-plugin-panel", "");

beforeAll(() => {
  // Each thread gets a folder of its own, so opening another thread changes the workspace too.
  openPage({ getSession: async (id) => storedSession(id, { workspacePath: `/projects/${id}` }) });
  state.bootstrap = bootstrapData();
  const panels = {
    "plugin-first": first.load,
    "plugin-second": second.load,
    "plugin-studio": async () => ({ mount: mountStudio }),
    "plugin-broken": () => Promise.reject(new Error("no such module")),
  };
  const brokenStart = () => {
    throw new Error("broken start");
  };
  // The failing start comes first: `page` is set only if `startFeatures` goes on to the next one,
  // and every test depends on that.
  startFeatures(panels, [brokenStart, (services) => (page = services)]);
});

afterEach(() => {
  vi.useRealTimers();
  // A mounted panel keeps its last veto, which would hold up the next test. `image` and `video`
  // have no `page` until the frame's test mounts them.
  for (const { view } of [first, image, video]) view.page?.vetoLeaving(() => true);
  setSecondarySurface("none");
});

test("a panel is loaded at its first opening, mounted once, told when it goes out of sight, and says if it can't open", async () => {
  expect(await openPluginPanel("plugin-unknown")).toBe(false);
  expect(first.load).not.toHaveBeenCalled();

  // The surface closes while the module is still loading. The panel is mounted all the same, but
  // it is no longer wanted, so `open` resolves to undefined and shows nothing.
  const leftEarly = open("first");
  setSecondarySurface("none");
  expect([await leftEarly, shownPanel()]).toEqual([undefined, undefined]);

  // Both calls wait for one load and both get the controller, though the first to finish has
  // already shown the panel.
  expect(await Promise.all([open("first"), open("first")])).toEqual([first.view, first.view]);
  expect(shownPanel()).toBe("first");
  expect(await first.view.page.open("plugin-second" as PanelId)).toBe(second.view);
  expect(shownPanel()).toBe("second");
  // Three openings of `first` took one load. The early one never showed it, and of the two at once
  // only one reached the view's `show`.
  for (const once of [first.load, first.view.show, first.view.hide]) expect(once).toHaveBeenCalledOnce();

  expect(await open("broken")).toBeUndefined();
  await expect.element(screen.getByText("无法打开面板: no such module")).toBeVisible();
});

test("a poll never overlaps itself, outlasts a failure, and ends when its panel is hidden", async () => {
  await open("first");
  // The timers are faked before `poll` starts, since it sets a timer after each run.
  vi.useFakeTimers();
  const signal = first.view.page.whileShown();
  // Holds the first run open. Five seconds pass with a pause of one second, and there is still one
  // call, as the pause hasn't begun.
  const slow = Promise.withResolvers<void>();
  const work = vi.fn().mockReturnValueOnce(slow.promise);
  first.view.page.poll(work, 1_000);
  await vi.advanceTimersByTimeAsync(5_000);
  expect(work).toHaveBeenCalledOnce();
  slow.reject(new Error("offline"));
  // After the failure the second run comes at 1,000 ms and the third at 2,000 ms, which makes
  // three calls.
  await vi.advanceTimersByTimeAsync(2_000);
  expect([work.mock.calls.length, signal.aborted]).toEqual([3, false]);

  page.close();
  // Asked for after the panel was hidden, this poll gets an aborted signal and doesn't run even
  // once; the earlier one has ended too, so the count stays at three.
  first.view.page.poll(work, 1_000);
  await vi.advanceTimersByTimeAsync(5_000);
  expect([work.mock.calls.length, signal.aborted]).toEqual([3, true]);
});

test.each<[string, () => unknown]>([
  ["close", () => page.close()],
  ["back", () => page.back()],
  ["Escape", closeMenusAndSurfaces],
  ["the settings", () => openSecondarySurface("settings")],
  ["another panel", () => open("second")],
  ["a thread", () => page.openThread("a")],
  ["a new thread", () => openNewThreadModal()],
])("unsaved work is asked about once before the user leaves by %s", async (_, leave) => {
  await open("first");
  const refusal = Promise.resolve(false);
  // Refuses the first time and agrees from then on.
  const mayLeave = vi.fn().mockReturnValueOnce(refusal).mockResolvedValue(true);
  first.view.page.vetoLeaving(mayLeave);
  // The second attempt comes while the first still waits for its answer, so it is refused without
  // another call of `mayLeave`.
  await Promise.all([leave(), leave()]);
  // A way of leaving needn't return a promise that can be awaited. One timer turn lets the pending
  // promise steps finish before the check.
  await new Promise((next) => setTimeout(next));
  expect([shownPanel(), state.activeSecondarySurface, mayLeave.mock.calls.length]).toEqual(["first", "skills", 1]);

  await leave();
  await expect.poll(shownPanel).not.toBe("first");
  expect(mayLeave).toHaveBeenCalledTimes(2);
});

test("a panel whose work can't be saved can be left all the same", async () => {
  await open("first");
  // The rejected veto is logged by `createPresence`, which is expected here.
  const error = vi.spyOn(console, "error").mockImplementation(() => {});
  onTestFinished(() => error.mockRestore());
  first.view.page.vetoLeaving(() => Promise.reject(new Error("The disk is full.")));
  page.close();
  await screen.getByRole("button", { name: "留下" }).click();
  expect(shownPanel()).toBe("first");
  // Staying settles the first question, so this attempt calls the veto again and asks anew.
  page.close();
  await screen.getByRole("button", { name: "仍要离开" }).click();
  await expect.poll(shownPanel).toBeUndefined();
});

test("features hear of another thread, folder and account once, and not of a refreshed account", async () => {
  const connect = async (keyHint: string, modelCount: number) => {
    state.account = { connection: { siteId: "production", keyHint, modelCount } } as typeof state.account;
    render();
    await Promise.resolve();
  };
  // Sets the account before anyone listens, so that it counts as known and isn't heard.
  await connect("…aaaa", 1);
  const heard: unknown[] = [];
  page.threadChanged.on((id) => heard.push(id));
  page.workspaceChanged.on((path) => heard.push(path));
  page.accountChanged.on((account) => heard.push(account?.connection.keyHint));
  // Only the model count differs, so nothing is heard; the new key hint on the next line is a
  // change.
  await connect("…aaaa", 2);
  await connect("…bbbb", 2);
  expect(await page.openThread("b")).toBe(true);
  expect(heard).toEqual(["…bbbb", "/projects/b", "b"]);
});

test("filling the composer closes the panel and keeps what the user had typed", async () => {
  setComposerText("mine");
  await open("first");
  page.fillComposer("theirs");
  expect([shownPanel(), getComposerText()]).toEqual([undefined, "mine\ntheirs"]);
});

test("a thread that a panel needs takes over the draft of the welcome surface, with its model and a card's skill", async () => {
  // Keeps the new thread pending, so that the skill can be chosen after `ensureThread` has begun
  // and before the thread exists.
  const made = Promise.withResolvers<Session>();
  // `preference` is declared further down, which works because the function reads it only when
  // called.
  const setSessionModelPreference = vi.fn(async () => preference);
  Object.assign(corvantaApi, { createSessionDraft: () => made.promise, setSessionModelPreference });
  openNewThreadModal();
  const preference = { modelId: "m", reasoningEffort: null };
  state.session = { ...state.session!, modelPreference: preference };
  const ready = page.ensureThread();
  bindStarterSkill("ppt-corvanta");
  made.resolve(storedSession("made"));
  await ready;
  syncThreadStarterSkillBinding();
  expect([state.session.id, state.activeComposerSkillId]).toEqual(["made", "ppt-corvanta"]);
  expect(setSessionModelPreference).toHaveBeenCalledWith({ sessionId: "made", preference });
  // The skill is shared state and would otherwise stay bound in later tests.
  bindStarterSkill(null);
});

test("a thread that a panel needs begins on the model that the composer shows, or without it", async () => {
  const error = vi.spyOn(console, "error").mockImplementation(() => {});
  onTestFinished(() => error.mockRestore());
  const shown = { modelId: "offered", reasoningEffort: null };
  const { currentAccountModelPreference } = neighbours;
  onTestFinished(() => joinComposer({ currentAccountModelPreference }));
  joinComposer({ currentAccountModelPreference: () => shown });
  // The model is refused, yet the thread must still begin; the failure is only logged.
  const setSessionModelPreference = vi.fn(() => Promise.reject(new Error("The model is not available.")));
  Object.assign(corvantaApi, { createSessionDraft: async () => storedSession("next"), setSessionModelPreference });
  openNewThreadModal();
  // The draft's own model differs from the one the composer shows, so the call below proves which
  // of them is used.
  state.session = { ...state.session!, modelPreference: { modelId: "withdrawn", reasoningEffort: null } };
  await page.ensureThread();
  expect(setSessionModelPreference).toHaveBeenCalledWith({ sessionId: "next", preference: shown });
  expect(state.session.id).toBe("next");
});

test("a frame loads each tab when it is first chosen, ends a tab's work when it is left, and respects its veto", async () => {
  const studio = (await open("studio")) as ReturnType<typeof mountStudio>;
  // `open` resolves once the frame is shown, while its first tab may still be loading.
  await expect.poll(() => image.view.show).toHaveBeenCalledOnce();
  expect(video.load).not.toHaveBeenCalled();
  const imageShown = image.view.page.whileShown();

  // Only the next load fails. The failure isn't remembered, so the retry below loads again and
  // succeeds.
  video.load.mockRejectedValueOnce(new Error("no such module"));
  screen.getByRole("tab", { name: "Image" }).element().focus();
  await userEvent.keyboard("{ArrowRight}");
  await expect.element(screen.getByText("无法打开“Video”：no such module")).toBeVisible();
  // The old tab's visit ends before the new one loads, so it is over even though that load failed.
  expect(imageShown.aborted).toBe(true);
  await screen.getByRole("button", { name: "重试" }).click();
  await expect.element(screen.getByRole("tabpanel", { name: "Video" })).toBeInTheDocument();
  // Both tabs have drawn a tool, but a query by role skips hidden elements, so only the current
  // tab's is found.
  await expect.poll(() => screen.getByRole("button", { name: "tool" }).elements()).toHaveLength(1);

  // The frame passes on its current tab's veto, so this one blocks both a change of tab and a
  // change of panel.
  video.view.page.vetoLeaving(async () => false);
  expect([await studio.open("image"), await open("second")]).toEqual([undefined, undefined]);
  expect([studio.current(), shownPanel()]).toEqual(["video", "studio"]);

  // Closing the surface directly doesn't ask the veto, which still refuses.
  setSecondarySurface("none");
  expect(video.view.page.whileShown().aborted).toBe(true);
  // The frame kept its current tab, so reopening shows `video` a second time and leaves `image`
  // alone.
  await open("studio");
  await expect.poll(() => video.view.show).toHaveBeenCalledTimes(2);
  expect(image.view.show).toHaveBeenCalledOnce();
});
