/*
 * Checks that a draft follows its owner through navigation, restarts, a crash and the older
 * storage keys. A restart is played within one module instance: the present draft is stored, the
 * state replaced, the drafts read back and the workbench fetched again. Most checks compare the
 * composer and the place in view through one tuple.
 */
import { expect, test } from "vitest";
import { eventually } from "../../../shared/eventually.fixture.ts";
import type { Session } from "../../../shared/session/session.ts";
import { mergeComposerAttachments } from "../../composer/attachments/attachment-list.ts";
import { attachment, openComposer, skill } from "../../composer/composer.fixture.ts";
import { getComposerText, setComposerText } from "../../composer/editing/composer-text.ts";
import { bootstrapData, recentSession, storedSession } from "../fake-bridge.fixture.ts";
import { createState, state } from "../state.ts";
import { refreshBootstrap } from "./bootstrap-refresh.ts";
import { forgetDraft, keepDrafts, noteUsedThread } from "./drafts.ts";
import { enterWelcomeSurface, openNewThreadModal } from "./new-thread.ts";
import { handleOpenSession } from "./open-thread.ts";
import { applySessionView } from "./session-view.ts";
import { handleWelcomeProjectSelection } from "./workspaces.ts";

/**
 * Such a thread owns a draft under its own id, whereas `unused` shows the new chat's.
 */
const used = (id: string) => storedSession(id, { lifecycleState: "completed" });
const unused = storedSession("unused", { workspacePath: "/projects/site" });
/**
 * A skill id that can't be found is dropped when a draft is shown, so the restarted page gets
 * planner with its data.
 */
const skillRegistry = { skills: [skill("planner")], lastUpdatedAt: "" };

/**
 * A null effort passes the check on reading a stored draft; a missing one would lose the model.
 */
const model = { modelId: "m", reasoningEffort: null };
const lawyer = { expertId: "contract-reviewer", expertVersion: "1", profileDigest: "d" };

/**
 * Text, attachment paths, skill or else expert, and the place: the chosen folder for a new chat,
 * the thread's id otherwise.
 */
const shown = () => [
  getComposerText(),
  state.composerAttachments.map(({ path }) => path),
  state.activeComposerSkillId ?? state.activeComposerExpert,
  state.welcomeThreadPending ? state.welcomeProjectSelectionPath : state.session?.id,
];

function write(text: string, path: string): void {
  setComposerText(text);
  mergeComposerAttachments([attachment(path)]);
}

/** The page ends, and the next one starts with the thread that the host used last. */
async function restart({ crashed = false } = {}): Promise<void> {
  // After a crash only what was stored earlier is there to read.
  if (!crashed) dispatchEvent(new Event("pagehide"));
  setComposerText("");
  // Assigned in place, because other modules hold this same object. With no thread in view, a
  // draft write still queued from the line above stores nothing.
  Object.assign(state, createState());
  const starterSession = used("a");
  const bootstrap = bootstrapData({ starterSession, skillRegistry, approvalHistory: [] });
  Object.assign(corvantaApi, { getBootstrapData: async () => bootstrap });
  // Has to come before the refresh, which shows a thread and so overwrites the stored present
  // draft.
  keepDrafts();
  await refreshBootstrap(false);
}

test("each thread keeps its draft, and so does the new chat, over every way there and over restarts", async () => {
  openComposer();
  applySessionView(used("a"));
  // 14 characters 5,000 times, so 70,000 in all.
  const long = "a pasted line\n".repeat(5_000);
  write(long, "/for/a.md");
  state.activeComposerSkillId = "planner";
  const draftOfA = [long, ["/for/a.md"], "planner", "a"];

  openNewThreadModal("/projects/site");
  expect(shown()).toEqual(["", [], null, "/projects/site"]);
  write("an idea", "/for/new.md");
  state.activeComposerExpert = lawyer;
  state.session = { ...state.session!, modelPreference: model };
  const idea = ["an idea", ["/for/new.md"], lawyer];

  applySessionView(used("b"));
  expect(shown()).toEqual(["", [], null, "b"]);
  // An older record, of a time when nobody had used the thread.
  applySessionView(storedSession("a"));
  // Leaving the thread noted it as used, which outweighs what the older record says.
  expect(shown()).toEqual(draftOfA);
  openNewThreadModal();
  expect(shown()).toEqual([...idea, "/projects/site"]);
  openNewThreadModal("/projects/other");
  // Both places belong to the new chat, so only the folder changes and the draft stays in the
  // composer.
  expect(shown()).toEqual([...idea, "/projects/other"]);
  expect(state.session.modelPreference).toEqual(model);
  applySessionView(unused);
  expect(shown()).toEqual([...idea, "unused"]);

  await restart();
  // The host offers thread a, but the page ended in the new chat's draft, so it returns there, in
  // the folder of the unused thread shown last.
  expect(shown()).toEqual([...idea, "/projects/site"]);
  applySessionView(used("a"));
  expect(shown()).toEqual(draftOfA);
  await restart();
  expect(shown()).toEqual(draftOfA);
  forgetDraft("a");
  applySessionView(used("b"));
  applySessionView(used("a"));
  expect(shown()).toEqual(["", [], null, "a"]);
});

test.each([
  ['"/projects/site"', "/projects/site"],
  ["null", "a"],
])("the draft of an earlier version with the folder %s is taken over once, for %s", async (folder, place) => {
  openComposer();
  applySessionView(used("a"));
  dispatchEvent(new Event("pagehide"));
  // A stored present draft would take precedence over the older keys.
  localStorage.removeItem("corvanta.present-draft");
  localStorage.setItem("corvanta.composer-draft", "an idea");
  localStorage.setItem("corvanta.newThreadFolder", folder);
  // Without a thread in view, the pagehide in restart can't write the present draft again.
  state.session = null;
  await restart();
  expect(shown()).toEqual(["an idea", [], null, place]);
  setComposerText("");
  await restart();
  // The older keys were removed when first read, so the emptied text doesn't come back.
  expect(getComposerText()).toBe("");
});

test("a new chat without a draft keeps its folder over a restart, and the next one is in no project", async () => {
  openComposer();
  enterWelcomeSurface("/projects/site");
  setComposerText("an idea");
  applySessionView(used("a"));
  openNewThreadModal();
  setComposerText("");
  await restart();
  // A folder alone is enough to return to the new chat.
  expect(shown()).toEqual(["", [], null, "/projects/site"]);
  openNewThreadModal();
  // An empty draft doesn't count as one, so its folder isn't reused.
  expect(shown()).toEqual(["", [], null, ""]);
  await restart();
  expect(shown()).toEqual(["", [], null, "a"]);
});

test("a crash after the first prompt of a new chat leads back to the thread that it has begun", async () => {
  openComposer();
  keepDrafts();
  enterWelcomeSurface("/projects/site");
  setComposerText("");
  // Lets the queued write store the new chat as present; otherwise the crash would have nothing to
  // lead back to it.
  await Promise.resolve();
  // Maps the welcome id to a and stores the draft under a at once, before the thread is even
  // shown.
  noteUsedThread("a", state.session!.id);
  applySessionView(used("a"));
  await restart({ crashed: true });
  expect(shown()).toEqual(["", [], null, "a"]);
});

test("a new chat that moves to another folder goes on without its expert", () => {
  openComposer();
  openNewThreadModal("/projects/site");
  state.activeComposerExpert = lawyer;
  handleWelcomeProjectSelection("/projects/site");
  expect(state.activeComposerExpert).toBe(lawyer);
  handleWelcomeProjectSelection("/projects/other");
  expect(state.activeComposerExpert).toBeNull();
});

test("a listed thread without a prompt has a draft of its own, unless it is unused, also before its record is there", async () => {
  // Held open so that the first checks run with only the list entries known.
  const reading = Promise.withResolvers<Session>();
  openComposer({ getSession: () => reading.promise });
  const recentSessions = [
    recentSession("named", { lifecycleState: "draft" }),
    recentSession("unused", { lifecycleState: "draft", isUnused: true }),
  ];
  state.bootstrap = bootstrapData({ recentSessions });
  openNewThreadModal();
  setComposerText("an idea");
  state.activeComposerExpert = lawyer;

  void handleOpenSession("named");
  expect(shown()).toEqual(["", [], null, "named"]);
  setComposerText("for the plans");
  void handleOpenSession("unused");
  expect(shown()).toEqual(["an idea", [], lawyer, "unused"]);
  void handleOpenSession("named");
  reading.resolve(storedSession("named", { customTitle: "Plans" }));
  await eventually(() => expect(state.session?.customTitle).toBe("Plans"));
  // The record has the same owner as the list entry, so its arrival leaves the composer alone.
  expect(getComposerText()).toBe("for the plans");
});
