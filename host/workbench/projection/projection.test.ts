/*
 * Checks what a host hands to the page: the bootstrap payload, session responses, signals,
 * diagnostics and the results of recovery actions. Most tests open a host, put draft sessions or
 * tasks on it and read the outcome through the host's own methods; one uses a scripted host, whose
 * thread can be asked and answers. Code is run in a session's execution context to act for that
 * session, or to put a different session in the way of the one under test.
 */
import { expect, test } from "vitest";
import type { AutomationTask } from "../../../shared/session/workbench-records.ts";
import { startScriptedHost } from "../../agent/turn/scripted-host.fixture.ts";
import { executionContext } from "../../core/call-contexts.ts";
import { createRuntimeSummary } from "../../core/records/runtime-summary.ts";
import { CorvantaBackendHost } from "../../corvanta-backend-host.ts";
import type { HostOptions } from "../../host-options.ts";
import { openHost } from "../../sessions/admission/working-host.fixture.ts";
import { createAutomationTask } from "../../sessions/automation/automation-task.ts";
import { createTestFolder } from "../../test-folder.fixture.ts";

const open = () => openHost().host;

test("a workbench without a session starts ready for the first task", () => {
  // The blank id has to be treated as no id; taken literally it would throw as an unknown session.
  const bootstrap = open().getBootstrapData(" ");
  expect(bootstrap).toMatchObject({
    activeSessionId: null,
    starterSession: null,
    runtimeSummary: { state: "draft", currentPhase: "Ready", nextStep: "Describe the first task." },
    runtimeSteps: [],
    executionHistory: [],
    sessionLifecycleProjections: [],
    queue: null,
    taskChain: null,
    compaction: null,
    permissionAccess: { sessionId: null, grants: [] },
  });
  // The key itself has to be absent, which the partial match above doesn't show.
  expect(bootstrap).not.toHaveProperty("contextBudget");
});

test("the page sees the workbench from the session that it shows, whatever else is at work", () => {
  const host = open();
  const shown = host.createSessionDraft("/projects/shown");
  const other = host.createSessionDraft("/projects/other");
  const build = () => host.getBootstrapData(shown.id);
  // The call is made from within the other session's context, so the test fails if the payload
  // takes its values from the caller's context.
  const bootstrap = executionContext.run(other.id, build);
  expect(bootstrap).toMatchObject({
    activeSessionId: shown.id,
    activeProject: { path: "/projects/shown" },
    starterSession: { id: shown.id },
    queue: { sessionId: shown.id },
    contextBudget: { status: "unknown" },
  });
  // Pairs of id and revision are compared with the host's own map: a full answer covers each
  // session there, at its current revision.
  const revisions = bootstrap.sessionLifecycleProjections.map(({ sessionId, revision }) => [sessionId, revision]);
  expect(new Map(revisions as [string, number][])).toEqual(host.runtimeEventSequenceBySession);
  // The draft made last is the active session, and it is the one shown when no id is given.
  expect(host.getBootstrapData().activeSessionId).toBe(other.id);
  expect(() => host.getBootstrapData("gone")).toThrow("Session gone is not owned by this host.");
});

test("a refresh tells only of the sessions with news since the page's first answer", () => {
  const host = open();
  const [old, busy] = [host.createSessionDraft("/old"), host.createSessionDraft("/busy")];
  const told = (isRefresh?: boolean) =>
    host.getBootstrapData(undefined, isRefresh).sessionLifecycleProjections.map(({ sessionId }) => sessionId);
  // This full answer records both revisions, and the refreshes below are measured against them.
  expect(told()).toEqual([old.id, busy.id]);
  const added = host.createSessionDraft("/work");
  // The step has to be pushed in the context of the busy session, so that its revision moves and
  // not that of the draft just added.
  executionContext.run(busy.id, () => host.pushRuntimeStep("runtime", "Step", "", "done"));
  // The old session is unchanged and left out. The busy one has moved on, and the added one was
  // never recorded.
  expect(told(true)).toEqual([busy.id, added.id]);
  // The busy session is the one that remains: a refresh doesn't renew the record, so it still
  // counts as news, while the added one is deleted.
  expect(host.deleteSession({ sessionId: added.id }).bootstrap.sessionLifecycleProjections).toHaveLength(1);
});

test("a response is made of its own session's values", () => {
  const host = open();
  const [first, second] = [host.createSessionDraft("/projects/first"), host.createSessionDraft("/projects/second")];
  // Summary and signals are set in the session's context, so the two sessions hold different
  // values of the same host members.
  const plan = (id: string, nextStep: string) =>
    executionContext.run(id, () => {
      host.setRuntimeSummary("planning", { nextStep });
      host.signals = [{ title: "Next step", value: nextStep }];
    });
  plan(first.id, "One");
  plan(second.id, "Two");
  // The response for the first session is asked for in the context of the second. Without a switch
  // of context the signals would read "Two".
  const response = executionContext.run(second.id, () => host.composeResponse(first));
  expect(response).toMatchObject({
    session: { id: first.id, lifecycleState: "active" },
    runtimeSummary: { nextStep: "One" },
    sessionLifecycleProjection: { sessionId: first.id },
    signals: [{ value: "One" }],
  });
});

test("a session that can't go on says why, and leaves the page its task chain", () => {
  const host = open();
  const held = host.createSessionDraft("/work");
  held.title = "Kept";
  const reason = "The requested approval is no longer available.";
  const response = host.composeUnavailableResponse(held.id, reason);
  expect(response.session).toMatchObject({ id: held.id, title: "Kept", summary: reason });
  // The reason belongs in the answer only; the record that the host keeps must not take it over as
  // its summary.
  expect(held.summary).not.toBe(reason);
  expect(response).not.toHaveProperty("taskChain");
  // An unknown id is kept in the answer, and the reason also appears as a message, since there is
  // no thread to show.
  expect(host.composeUnavailableResponse("gone", reason).session).toMatchObject({
    id: "gone",
    title: "Session unavailable",
    summary: reason,
    messages: [{ role: "assistant", content: reason }],
  });
  // With no id at all, one is made up, so that the answer still has a session with an id.
  expect(host.composeUnavailableResponse(null, reason).session.id).toMatch(/^session-unavailable-/);
});

test("a runtime that has nothing to show takes over what its session shows", () => {
  const host = open();
  const session = host.createSessionDraft("/work");
  // Only the record is changed here. The runtime is still a draft, which is the condition for
  // taking over the record's summary.
  session.runtimeSummary = createRuntimeSummary("completed", { nextStep: "Look at it" });
  expect(host.getLiveContinuationOwner(session.id)?.runtime.getRuntimeSummary()).toMatchObject({
    state: "completed",
    nextStep: "Look at it",
  });
  expect(host.getLiveContinuationOwner("gone")).toBeNull();
});

// The focus is the first five words of the prompt, with runs of white space made into single
// spaces; a blank prompt gives "Idle".
test.each([
  ["Write a short story about two cats", "Write a short story about"],
  ["  Fix\n it ", "Fix it"],
  [" ", "Idle"],
])("the latest focus of %j is %j", (prompt, focus) => {
  const signals = open().buildSignals(prompt);
  // The number of signals is fixed here, so adding or removing one means changing this line.
  expect(signals).toHaveLength(22);
  expect(signals).toContainEqual({ title: "Latest focus", value: focus });
});

test("diagnostics list the evaluation log where the logs have a folder", () => {
  const folder = createTestFolder();
  const locations = (options: HostOptions) =>
    new CorvantaBackendHost(folder, undefined, options)
      .getDiagnosticsSnapshot()
      .logLocations.map(({ id, recording }) => `${id} ${recording}`);
  // Without a log root there is no evaluation folder, hence no third entry. With one the entry
  // appears, but its mirror stays off unless it is switched on separately.
  expect(locations({})).toEqual(["shell true", "backend false"]);
  expect(locations({ debugLogRoot: folder, debugLogEnabled: true })).toEqual([
    "shell true",
    "backend true",
    "evaluation false",
  ]);
});

test("an unknown recovery action fails and changes nothing", async () => {
  // Plain objects inherit toString, so a simple lookup in the table of actions would find a
  // function. Only a check for own keys refuses it.
  const host = open();
  const { signals } = host;
  await expect(host.runRecoveryAction("toString")).rejects.toThrow("Unknown recovery action: toString");
  // The same array, not just an equal one, shows that the signals were not built again.
  expect(host.signals).toBe(signals);
});

test("a reset of the provider route keeps the providers and their keys", async () => {
  const host = open();
  const settings = host.providerService.getSettings();
  const [first, ...others] = settings.providers;
  // The provider gets a key and is enabled and active, so the test can tell what the reset takes
  // away from what it must keep.
  const own = { ...first!, apiKey: "key", enabled: true };
  host.providerService.updateSettings({ ...settings, activeProviderId: own.id, providers: [own, ...others] });

  const { message, bootstrap, diagnostics } = await host.runRecoveryAction("reset-provider-route");
  expect(message).toBe("Provider routing was reset to local fallback.");
  // No account provider is present, so the reset ends without an active provider: the key stays
  // while the provider is switched off.
  expect(bootstrap.providerSettings.activeProviderId).toBeNull();
  expect(bootstrap.providerSettings.providers[0]).toMatchObject({ id: own.id, apiKey: "key", enabled: false });
  expect(diagnostics.provider).toMatchObject({ routeLabel: "Local runbook", healthy: true, reason: "disabled" });
});

test("after each recovery action the thread rests as before, and the account's model answers", async () => {
  const thread = await startScriptedHost();
  await thread.ask("One", { text: "First." });
  for (const action of ["refresh-workspace", "clear-command-history", "reset-provider-route"]) {
    await thread.host.runRecoveryAction(action, thread.sessionId);
    expect(thread.session().runtimeSummary?.state).toBe("completed");
  }
  // A second turn shows that the route still leads to a model after the three actions, the reset
  // among them.
  await thread.ask("Two", { text: "Second." });
  expect(thread.answer()).toBe("Second.");
});

test("a refresh without a workspace says what is missing", async () => {
  const host = open();
  const { message } = await host.runRecoveryAction("refresh-workspace");
  expect(message).toBe("No workspace is currently selected.");
});

/**
 * The later spread wins, so a test names only the members that matter to it.
 */
const task = (title: string, more: Partial<AutomationTask> = {}): AutomationTask => ({
  ...createAutomationTask("verification", title, "Detail.", "queued"),
  ...more,
});

test("at most eight queued tasks run at once, one after the other", async () => {
  const host = open();
  host.automationQueue = Array.from({ length: 10 }, (_, index) => task(`${index}`));
  let running = 0;
  host.executeAutomationTask = async ({ title, attempts, status }) => {
    running += 1;
    await Promise.resolve();
    expect([running, attempts, status]).toEqual([1, 1, "running"]);
    running -= 1;
    return title;
  };
  expect((await host.runRecoveryAction("automation-run-all")).message).toBe("0 1 2 3 4 5 6 7");
  // Eight of the ten were marked as running before they were executed, which leaves two queued.
  expect(host.automationQueue.filter(({ status }) => status === "queued")).toHaveLength(2);
});

test("only a failed task with attempts left is queued again", async () => {
  const host = open();
  // The first has used 1 of 2 attempts and may go again; the second has used 2 of 2; the third is
  // marked as not retryable, whatever its attempts.
  host.automationQueue = [
    task("again", { status: "failed", attempts: 1, maxAttempts: 2 }),
    task("used up", { status: "failed", attempts: 2, maxAttempts: 2 }),
    task("for good", { status: "failed", retryable: false }),
  ];
  const { message } = await host.runRecoveryAction("automation-retry-failed");
  expect(message).toBe("Queued 1 failed automation task(s) for safe retry.");
  expect(host.automationQueue.map(({ status }) => status)).toEqual(["queued", "failed", "failed"]);
});
