import { expect, test, vi } from "vitest";
import { userEvent } from "vitest/browser";
import { bootstrapData, openPage, storedSession } from "../../fake-bridge.fixture.ts";
import { draftChanged } from "../../signals.ts";
import { state } from "../../state.ts";
import { refreshBootstrap } from "../../threads/bootstrap-refresh.ts";
import { enterWelcomeSurface } from "../../threads/new-thread.ts";
import { applySessionView } from "../../threads/session-view.ts";
import { handlePageKey } from "./page-keys.ts";
import { keepComposerDraft, noteUnsavedEdits, reloadWorkbenchPreservingComposerDraft } from "./reload.ts";

test("what stands in the composer outlasts the page, and what was sent doesn't come back", async () => {
  let text = "";
  const composer = {
    getComposerText: () => text,
    setComposerText(next: string) {
      text = next;
    },
  };
  const nextStartAfter = async (last: string) => {
    draftChanged.emit();
    text = last;
    await Promise.resolve();
    text = "";
    keepComposerDraft(composer);
    return text;
  };
  keepComposerDraft(composer);
  expect(await nextStartAfter("half a thought")).toBe("half a thought");
  expect(await nextStartAfter("")).toBe("");
});

test("a start opens the new thread for which a prompt was half written, and otherwise the last one", async () => {
  const last = storedSession("last", { lifecycleState: "completed" });
  // The host keeps no thread that nobody has used.
  const unused = storedSession("unused", { workspacePath: "/projects/site" });
  let text = "";
  keepComposerDraft({ getComposerText: () => text, setComposerText() {} });
  const folderAfter = async (go: () => void, draft: string) => {
    go();
    text = draft;
    dispatchEvent(new Event("pagehide"));
    openPage({ getBootstrapData: async () => bootstrapData({ starterSession: last }) });
    await refreshBootstrap(false);
    return state.welcomeThreadPending ? state.welcomeProjectSelectionPath : null;
  };
  openPage({});
  expect(await folderAfter(() => enterWelcomeSurface("/projects/site"), "an idea")).toBe("/projects/site");
  expect(await folderAfter(() => applySessionView(unused), "an idea")).toBe("/projects/site");
  expect(await folderAfter(() => enterWelcomeSurface(), "an idea")).toBe("");
  expect(await folderAfter(() => enterWelcomeSurface(), " ")).toBeNull();
  expect(await folderAfter(() => applySessionView(last), "an idea")).toBeNull();
});

test("a reload asks before it loses a panel's edits, and so does its key", async () => {
  openPage({});
  const reload = vi.fn();
  const press = () => {
    const event = new KeyboardEvent("keydown", { key: "r", ctrlKey: true, cancelable: true });
    handlePageKey(event);
    return event.defaultPrevented;
  };
  expect(press()).toBe(false);
  noteUnsavedEdits("agenda", true);
  for (const [answer, times] of [
    ["{Escape}", 0],
    ["{Shift>}{Tab}{/Shift}{Enter}", 1],
  ] as const) {
    const asked = reloadWorkbenchPreservingComposerDraft(reload);
    await userEvent.keyboard(answer);
    await asked;
    expect(reload).toHaveBeenCalledTimes(times);
  }
  expect(press()).toBe(true);
  await userEvent.keyboard("{Escape}");
  noteUnsavedEdits("agenda", false);
  expect(press()).toBe(false);
});
