/*
 * Runs the started shell in a real browser page against a fake bridge, and checks the command
 * palette, the order in which Escape closes things, typing into the composer and the menus. The
 * shell starts once for all tests, while the shared state is refilled and drawn before each.
 * Whatever a test adds outside that state, such as an element, a dialog or a note of unsaved
 * edits, it has to remove itself.
 */
import { beforeAll, beforeEach, expect, test, vi } from "vitest";
import { userEvent } from "vitest/browser";
import type { MenuAction } from "../../../shared/window/menu-action.ts";
import { approval } from "../../approvals/approval.fixture.ts";
import { summary } from "../../runtime/session-records.fixture.ts";
import { el } from "../elements.ts";
import { bootstrapData, lifecycle, openPage, recentSession, storedSession } from "../fake-bridge.fixture.ts";
import { startShell } from "../glue.ts";
import { render } from "../render.ts";
import { createState, state } from "../state.ts";
import { sessionRuntimeProjectionStore } from "../stores.ts";
import { startChrome } from "./glue.ts";
import { closeTopmost } from "./keys/escape.ts";
import { noteUnsavedEdits } from "./keys/reload.ts";
import { openSecondarySurface } from "./navigation.ts";

const getSession = vi.fn(async (id: string) => storedSession(id));
/**
 * Set when the page subscribes to menu actions; calling it plays the host's part.
 */
let sendMenuAction: (action: MenuAction) => void;

beforeAll(() => {
  openPage({
    getSession,
    onMenuAction(listener) {
      sendMenuAction = listener;
      return () => {};
    },
  });
  startShell();
  startChrome();
});

beforeEach(() => {
  const recentSessions = [recentSession("a", { title: "回测报告" }), recentSession("b", { title: "Landing page" })];
  // The modules all import this one object, so it is refilled in place instead of being replaced.
  Object.assign(state, createState(), { bootstrap: bootstrapData({ recentSessions }) });
  state.preferences = { ...state.preferences, language: "en-US" };
  render();
});

const shownResults = () => [...el.commandPalette.querySelectorAll("strong")].map(({ textContent }) => textContent);

test("the palette finds commands by their group or Chinese name, and opens a thread by name", async () => {
  await userEvent.keyboard("{Control>}k{/Control}");
  expect(shownResults()).toHaveLength(10);
  // The expected title doesn't contain "desk", so the match has to come from the command's group.
  await userEvent.keyboard("desk");
  expect(shownResults()[0]).toBe("New session (/new)");
  // There is no thread yet that a command could act on.
  await userEvent.keyboard("{Control>}a{/Control}/compact");
  expect(shownResults()).toEqual([]);
  // A Chinese query finds the command although the interface, and so the result, is in English.
  await userEvent.keyboard("{Control>}a{/Control}打开设置");
  expect(shownResults()).toEqual(["Open settings (/settings)"]);
  // The first two characters of the title of thread "a" are enough to find it, and Enter opens it.
  await userEvent.keyboard("{Control>}a{/Control}回测{Enter}");
  expect(el.commandPalette.open).toBe(false);
  expect(getSession).toHaveBeenCalledWith("a");
});

test("the palette selects the best match of what is typed; without a match Enter does nothing", async () => {
  // With a thread open, commands that act on one are offered too.
  state.session = storedSession("a");
  await userEvent.keyboard(`{Control>}k{/Control}${"{ArrowDown}".repeat(12)}`);
  const selected = () => el.commandPalette.querySelector("[aria-selected=true] strong")?.textContent;
  expect(selected()).toBe("Command help (/help)");
  // Typing takes the selection from where the arrow keys left it back to the first result.
  await userEvent.keyboard("thread");
  expect(shownResults().indexOf(selected()!)).toBe(0);
  await userEvent.keyboard(" status");
  expect(selected()).toBe("Thread status (/status)");
  // "thread status?" matches nothing, so Enter has nothing to run and the palette stays open until
  // its shortcut is pressed again.
  await userEvent.keyboard("?{Enter}");
  expect(el.commandPalette.open).toBe(true);
  await userEvent.keyboard("{Control>}k{/Control}");
  expect(el.commandPalette.open).toBe(false);
});

test("a thread in which nothing was asked yet is a new chat and a draft", async () => {
  const fresh = recentSession("fresh", { title: "New task for project", updatedAt: "Just now" });
  sessionRuntimeProjectionStore.applySessionProjection(
    lifecycle("fresh", 1, { lifecycleState: "paused", runtimeSummary: summary("draft") }),
  );
  state.bootstrap = bootstrapData({ recentSessions: [fresh] });
  await userEvent.keyboard("{Control>}k{/Control}project");
  const [result] = el.commandPalette.querySelectorAll("#command-palette-results li");
  // The stored title "New task for project" is not shown as it is: the name becomes "New chat" and
  // the project moves to the detail, beside the state from the runtime summary.
  expect(result?.querySelector("strong")?.textContent).toBe("New chat");
  expect(result?.querySelector(".detail")?.textContent).toBe("project | Draft");
});

test("Escape closes one thing at a time, from the top down", async () => {
  openSecondarySurface("settings");
  state.skillDetailOpen = true;
  state.skillManagementOpen = true;
  state.commandPaletteOpen = true;
  render();
  const open = () =>
    [
      el.commandPalette.open && "palette",
      state.skillDetailOpen && "detail",
      state.skillManagementOpen && "management",
      state.activeSecondarySurface !== "none" && "settings",
    ].filter(Boolean);
  // The first entry is taken before any key press, so four presses give five lists, each one
  // shorter than the last.
  const seen = [open()];
  for (let press = 0; press < 4; press++) {
    await userEvent.keyboard("{Escape}");
    seen.push(open());
  }
  expect(seen).toEqual([
    ["palette", "detail", "management", "settings"],
    ["detail", "management", "settings"],
    ["management", "settings"],
    ["settings"],
    [],
  ]);
});

test("Escape closes a dialog before the review and the card beneath it", async () => {
  const session = storedSession("session-1");
  const contentReview = approval({ kind: "content_review", editableText: "Draft" });
  Object.assign(state, { session: { ...session, contentReview }, harnessCollapsed: false, approvalModalOpen: true });
  openSecondarySurface("help");
  const open = () => [state.activeSecondarySurface, state.approvalModalOpen, !state.harnessCollapsed];
  closeTopmost();
  expect(open()).toEqual(["none", true, true]);
  // This one call closes the review and collapses the card beneath it, so both flags change
  // together.
  closeTopmost();
  expect(open()).toEqual(["none", false, false]);
});

test("Escape ends what is under way before it closes the surface around it", async () => {
  openSecondarySurface("help");
  // Stands for a control that uses Escape itself: a key press whose default is prevented must not
  // close the surface. The listener goes after one event, so the second press gets through.
  const take = (event: KeyboardEvent) => event.preventDefault();
  document.addEventListener("keydown", take, { once: true });
  await userEvent.keyboard("{Escape}");
  expect(state.activeSecondarySurface).toBe("help");
  await userEvent.keyboard("{Escape}");
  expect(state.activeSecondarySurface).toBe("none");
});

test("letters that are typed after a click into the conversation reach the composer", async () => {
  const step = el.conversationBody.appendChild(document.createElement("button"));
  // The focus starts on a button in the conversation, then on nothing at all; both times the
  // letters must end up in the composer.
  for (const place of [step, document.body]) {
    place.focus();
    // The body can't take the focus through `focus()`, so whatever the first round left focused is
    // blurred instead.
    if (place === document.body) (document.activeElement as HTMLElement).blur();
    await userEvent.keyboard("hi ");
  }
  step.remove();
  expect(el.composer.textContent).toBe("hi hi ");
});

test("the Escape that ends a word of an input method closes nothing", () => {
  openSecondarySurface("help");
  // `isComposing` marks the key as part of an input method's composition, where Escape belongs to
  // the word and not to the page.
  document.body.dispatchEvent(new KeyboardEvent("keydown", { key: "Escape", isComposing: true, bubbles: true }));
  expect(state.activeSecondarySurface).toBe("help");
});

test("the application menu's actions reach the window, and its reload asks before edits are lost", async () => {
  const shows = (action: MenuAction) => {
    sendMenuAction(action);
    return state.activeSecondarySurface;
  };
  expect(shows("open-recovery")).toBe("settings");
  expect(shows("open-about")).toBe("help");
  // A new thread also closes the surface that the action before it opened.
  expect(shows("new-thread")).toBe("none");
  expect(state.welcomeThreadPending).toBe(true);
  sendMenuAction("toggle-harness-rail");
  sendMenuAction("toggle-left-rail");
  // Compares the whole class attribute, so a class left over from toggling the other rail would
  // fail here too.
  expect(el.shell.className).toBe("sidebar-collapsed");

  noteUnsavedEdits("agenda", true);
  sendMenuAction("reload");
  // Withdrawn at once, so that later tests don't start with unsaved edits.
  noteUnsavedEdits("agenda", false);
  expect(document.querySelector("dialog:modal")?.textContent).toContain("Reload anyway");
  // Dismisses the question, which would otherwise stay modal over the next tests.
  await userEvent.keyboard("{Escape}");
});

test("a menu of the window bar is walked by keyboard and acts on the field that it came from", async () => {
  const field = el.composerPlace.appendChild(document.createElement("input"));
  field.value = "draft";
  field.focus();
  await userEvent.click(el.appMenuBar.querySelector("[data-app-menu=file]")!);
  // Goes on to the neighbouring menu, then to its last item, and runs it.
  await userEvent.keyboard("{ArrowRight}{End}{Enter}");
  expect(document.querySelector(".menu")).toBeNull();
  expect(document.activeElement).toBe(field);
  // All five characters of "draft" are selected, which shows that the item acted on the field
  // although the menu had been opened by a click elsewhere.
  expect([field.selectionStart, field.selectionEnd]).toEqual([0, 5]);
  field.remove();
});

test("a press beside a menu or on its button closes it, one on it doesn't", () => {
  // Sends both events of a real press, since a menu may react to either, and returns the menu that
  // is open afterwards, or null.
  const press = (target: Element) => {
    for (const type of ["pointerdown", "click"]) target.dispatchEvent(new PointerEvent(type, { bubbles: true }));
    return document.querySelector("[role=menu]");
  };
  const menu = press(el.accountMenuButton)!;
  // A separator lies within the menu but does nothing. Getting the same element back proves that
  // the menu wasn't closed and opened anew.
  expect(press(menu.querySelector("[role=separator]")!)).toBe(menu);
  // The button must not let the menu close on the pointerdown only to open it again on the click.
  expect(press(el.accountMenuButton)).toBeNull();
  expect(press(el.accountMenuButton)).not.toBeNull();
  expect(press(el.viewWorkbench)).toBeNull();
});

test("Escape closes a menu and leaves the surface beneath it open", async () => {
  openSecondarySurface("skills");
  await userEvent.click(el.appMenuBar.querySelector("[data-app-menu=help]")!);
  // A single Escape takes the menu alone; "skills" stays for the next one.
  await userEvent.keyboard("{Escape}");
  expect([document.querySelector(".menu"), state.activeSecondarySurface]).toEqual([null, "skills"]);
});
