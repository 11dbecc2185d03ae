import { existsSync, readdirSync, statSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { expect, onTestFinished, test, vi } from "vitest";
import { executionContext } from "../../core/call-contexts.ts";
import { createMessage } from "../../core/records/session-message.ts";
import { isSessionRunning } from "../../sessions/threads/running-sessions.ts";
import { createTestFolder } from "../../test-folder.fixture.ts";
import { addTestSession, createTestHost } from "../../test-host.fixture.ts";
import { rescanWorkspace } from "./verification.ts";

/** A host whose active thread works on a project with the given build script, or without one. */
async function hostWithProject(build?: string) {
  const folder = createTestFolder();
  if (build) writeFileSync(join(folder, "package.json"), JSON.stringify({ scripts: { build } }));
  const host = createTestHost();
  host.sessions.set("s", { ...addTestSession(host, "s", folder), messages: [createMessage("user", "You", "Hello")] });
  host.activeSessionId = "s";
  host.automationQueue = [];
  await executionContext.run("s", rescanWorkspace, host);
  const tasks = () => Object.fromEntries(host.automationQueue.map(({ title, status }) => [title, status]));
  const allowNpm = () => {
    const settings = host.securityCenterSettings.get();
    host.securityCenterSettings.hydrate({ ...settings, commands: { ...settings.commands, allow: ["npm"] } });
  };
  return { host, folder, tasks, allowNpm, thread: () => host.sessions.get("s")! };
}

test("an idle host builds only where that is allowed, and runs the other tasks meanwhile", async () => {
  const { host, folder, tasks, allowNpm, thread } = await hostWithProject("touch built");
  host.enqueueAutomationTask("mcp-invoke", "Other", "");
  host.enqueueAutomationTask("verification", "Verify", "");
  await host.runBackgroundAutomationCycle();
  await host.runBackgroundAutomationCycle();
  expect([tasks(), existsSync(join(folder, "built"))]).toEqual([{ Verify: "queued", Other: "done" }, false]);

  allowNpm();
  await host.runBackgroundAutomationCycle();
  expect([tasks().Verify, existsSync(join(folder, "built"))]).toEqual(["done", true]);
  expect(thread().runtimeSummary).toMatchObject({ state: "completed", verificationStatus: "passed" });
  expect(thread().messages.at(-1)?.title).toBe("Verification agent");
});

test("a project that doesn't build is tried again within the budget, and then left alone", async () => {
  const { host, allowNpm, thread } = await hostWithProject("echo broken && exit 2");
  allowNpm();
  host.queueRepairLoop("A command failed.");
  for (let cycle = 0; cycle < 10; cycle++) await host.runBackgroundAutomationCycle();
  expect(thread().executionHistory.map(({ stderr }) => stderr.includes("broken"))).toEqual([true, true]);
  expect(host.automationQueue.find(({ kind }) => kind === "verification")).toMatchObject({
    status: "failed",
    retryable: false,
  });
});

test("the page runs the next task; without a build the thread is neither verified nor shown at work", async () => {
  const { host, tasks, thread } = await hostWithProject();
  host.enqueueAutomationTask("verification", "Verify", "");
  await host.runRecoveryAction("automation-run-next");
  expect(tasks()).toEqual({ Verify: "done" });
  expect(thread().runtimeSummary.verificationStatus).toBe("pending");
  expect(thread().runtimeSteps?.[0]?.title).toBe("Change summary check completed (no build executed)");
  expect(isSessionRunning(host, thread())).toBe(false);
});

test("the cycle steps aside for a turn in any thread", async () => {
  const { host, tasks } = await hostWithProject();
  addTestSession(host, "other");
  host.sessionRuntimeRegistry.require("other").claimOperation("operation");
  host.enqueueAutomationTask("mcp-health", "Check", "");
  await host.runBackgroundAutomationCycle();
  expect(tasks()).toEqual({ Check: "queued" });
});

test("a run that throws fails its task instead of leaving it running", async () => {
  const { host, tasks } = await hostWithProject();
  host.providerService.testActiveRoute = () => {
    throw new Error("unreadable");
  };
  host.enqueueAutomationTask("provider-health", "Check", "");
  await host.runBackgroundAutomationCycle();
  expect([tasks(), host.backgroundAutomationBusy]).toEqual([{ Check: "failed" }, false]);
});

test("a degraded tick queues its follow-ups once, and always its successor", async () => {
  const { host } = await hostWithProject();
  host.enqueueAutomationTask("recurring", "Recurring regression smoke", "");
  for (let cycle = 0; cycle < 90; cycle++) await host.runBackgroundAutomationCycle();
  expect(host.automationQueue.filter(({ kind }) => kind === "provider-health").length).toBeLessThanOrEqual(1);
  expect(host.automationQueue.length).toBeLessThanOrEqual(24);
  expect(host.automationQueue.some(({ status }) => status === "queued")).toBe(true);
});

test("an idle host writes nothing in ten minutes, and a check that finds something new is saved", async () => {
  vi.useFakeTimers({ toFake: ["setInterval", "clearInterval", "Date"] });
  onTestFinished(() => void vi.useRealTimers());
  const folder = createTestFolder();
  const host = createTestHost(folder, { backgroundAutomationEnabled: true });
  host.automationQueue = [];
  host.enqueueAutomationTask("recurring", "Recurring regression smoke", "");
  const onDisk = () => {
    host.persistenceScheduler.flush(true);
    const files = readdirSync(folder, { recursive: true, encoding: "utf8" });
    return files.map((name) => `${name} ${statSync(join(folder, name)).ino} ${statSync(join(folder, name)).size}`);
  };
  await vi.advanceTimersByTimeAsync(60_000);
  const before = onDisk();
  await vi.advanceTimersByTimeAsync(10 * 60_000);
  expect(host.automationQueue.filter(({ status }) => status !== "queued")).toHaveLength(11);
  expect(onDisk()).toEqual(before);

  const [server] = host.mcpRegistry.servers;
  host.mcpRegistry = { ...host.mcpRegistry, servers: [{ ...server!, enabled: true, transport: "http", url: "" }] };
  await vi.advanceTimersByTimeAsync(60_000);
  expect(onDisk()).not.toEqual(before);
});

test.each([
  [2, 2, "watch", "watch"],
  [7, 3, "degraded", "healthy"],
  [0, 3, "degraded", "exhausted"],
])("%i successes and %i failures: health %s, quota %s", (successes, failures, health, quotaState) => {
  const host = createTestHost();
  const providerId = host.providerSettings.providers[0]!.id;
  host.providerSettings = { ...host.providerSettings, activeProviderId: providerId };
  for (let index = 0; index < successes + failures; index++) {
    host.recordProviderUsage(providerId, index < successes ? "success" : "failure");
  }
  expect([host.providerUsage[0]?.health, host.routePolicy.quotaState]).toEqual([health, quotaState]);
});
