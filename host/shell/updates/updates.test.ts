import { once } from "node:events";
import { existsSync, readdirSync, readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { expect, onTestFinished, test, vi } from "vitest";
import { createStandInInstaller } from "../../../dev/releases/stand-in-installer.ts";
import { RELEASE_FILE } from "../../../dev/releases/stand-in-releases.ts";
import type { CommandSuggestion } from "../../../shared/agent/command-suggestion.ts";
import type { ApprovalRequest } from "../../../shared/approvals/approval-request.ts";
import { registerCommandChild } from "../../actions/run/command-registry.ts";
import { startProgram } from "../../core/programs/start-program.ts";
import { runProviderRequest } from "../../sessions/admission/provider-request.ts";
import { addTestSession, createTestHost } from "../../test-host.fixture.ts";
import type { DesktopExit } from "../start/exit-intent.ts";
import { openReleases } from "./releases.fixture.ts";
import { createRestartHooks } from "./restart/restart-hooks.ts";
import { completeUpdateRestart, initializeDesktopUpdateService } from "./start-updates.ts";

async function openUpdates(platform = "darwin") {
  const releases = await openReleases({ platform });
  const setBuild = (corvantaInternalVersion: number) =>
    writeFileSync(join(releases.folder, "package.json"), JSON.stringify({ corvantaInternalVersion }));
  setBuild(120);
  releases.server.publish({ version: "1.5.0", internalVersion: 121, releaseNotes: "更快" });
  const host = createTestHost();
  const install = vi.fn();
  const installer = createStandInInstaller(install);
  const window = {
    isDestroyed: false,
    isVisible: true,
    isFocused: false,
    hide: vi.fn(),
    show: vi.fn(),
    focus: vi.fn(),
  };
  const exit: DesktopExit = { intent: "normal", settled: false };
  const hooks = createRestartHooks(host, { window }, exit);
  const updates = initializeDesktopUpdateService(releases.start(), installer, hooks);
  onTestFinished(() => updates.dispose());
  const phases = new Set<string>();
  updates.subscribe(({ phase }) => phases.add(phase));
  const handoff = join(releases.layout.userStateRoot(), "update-restart-handoff.json");
  return { ...releases, setBuild, host, install, installer, window, exit, updates, phases, handoff };
}

test.for(["darwin", "win32"])("on %s a release is downloaded, waits for any thread, and can be forced", async (os) => {
  const { host, updates, phases, install, handoff, exit, layout, start, setBuild } = await openUpdates(os);
  expect(await updates.checkForUpdates()).toMatchObject({ availableVersion: "1.5.0", releaseNotes: "更快" });
  expect([...phases]).toEqual(["checking", "available", "downloading", "downloaded"]);

  addTestSession(host, "elsewhere");
  host.activeSessionId = addTestSession(host, "viewed").id;
  const request = runProviderRequest(host, "elsewhere", undefined, () => new Promise(() => {})).catch((why) => why);
  expect(await updates.requestRestartToUpdate(false)).toMatchObject({
    phase: "install-blocked",
    installBlockers: [{ kind: "runtime" }],
  });
  expect(existsSync(handoff)).toBe(false);

  await Promise.all([updates.requestRestartToUpdate(true), updates.requestRestartToUpdate(true)]);
  expect(String(await request)).toContain("update-restart");
  expect(install.mock.calls).toEqual([[expect.any(String), { silent: os === "win32", restart: true }]]);
  expect(readFileSync(install.mock.lastCall![0], "utf8")).toBe("a release");
  expect(exit).toEqual({ intent: "update-install", settled: true });
  const left = JSON.parse(readFileSync(handoff, "utf8"));
  expect(left).toMatchObject({ fromInternalVersion: 120, toVersion: "1.5.0", toInternalVersion: 121 });

  setBuild(121);
  completeUpdateRestart(start("1.5.0"));
  const timings = readFileSync(join(layout.systemLogRoot(), "desktop-update-timing.jsonl"), "utf8").trim().split("\n");
  expect(JSON.parse(timings.at(-1)!)).toMatchObject({
    transactionId: left.transactionId,
    details: { versionMatched: true },
  });
  expect(existsSync(handoff)).toBe(false);
});

test.for([
  { version: "1.3.0", internalVersion: 121 },
  { version: "1.4.0", internalVersion: 121 },
  { version: "1.5.0", internalVersion: 120 },
  { version: "1.5.0", internalVersion: 121, stagingPercentage: 0 },
])("%o is not downloaded", async (release) => {
  const { server, updates } = await openUpdates();
  server.publish(release);
  expect((await updates.checkForUpdates()).phase).toBe("not-available");
  expect(server.asked).not.toContain(RELEASE_FILE);
});

test("a release with a wrong digest is not kept, and can be downloaded again", async () => {
  const { server, updates, layout, install } = await openUpdates();
  server.files.set(RELEASE_FILE, Buffer.from("A release"));
  expect(await updates.checkForUpdates()).toMatchObject({ phase: "error", errorCode: "DOWNLOAD_DIGEST_MISMATCH" });
  expect(readdirSync(join(layout.systemRuntimeRoot("updates"), "pending"))).toEqual([]);
  await updates.requestRestartToUpdate(true);
  expect(install).not.toHaveBeenCalled();

  server.files.set(RELEASE_FILE, Buffer.from("a release"));
  expect((await updates.retryUpdateDownload()).phase).toBe("downloaded");
});

test("a release that was exchanged after its download is not installed, and can be downloaded again", async () => {
  const { updates, layout, install } = await openUpdates();
  await updates.checkForUpdates();
  const [file = ""] = readdirSync(join(layout.systemRuntimeRoot("updates"), "pending"));
  writeFileSync(join(layout.systemRuntimeRoot("updates"), "pending", file), "A release");
  await updates.requestRestartToUpdate(true);
  expect(install).not.toHaveBeenCalled();
  await updates.checkForUpdates();
  await updates.requestRestartToUpdate(true);
  expect(install).toHaveBeenCalledTimes(1);
  expect(readFileSync(install.mock.lastCall![0], "utf8")).toBe("a release");
});

test("a forced restart kills a stubborn command, and a failing installer gives everything back", async () => {
  const { host, updates, installer, window, exit, server } = await openUpdates();
  await updates.checkForUpdates();
  const sessionId = addTestSession(host, "building").id;
  const script = "process.on('SIGTERM', () => {}); console.log('ready'); setTimeout(() => {}, 20000)";
  const program = startProgram(process.execPath, ["-e", script]);
  const suggestion = { id: "build", label: "Build", command: "build" } as CommandSuggestion;
  registerCommandChild(host, program, { sessionId, executionId: "run", startedAt: "", suggestion });
  await once(program.child.stdout, "data");

  expect((await updates.requestRestartToUpdate(true)).phase).toBe("installing");
  expect(program.child.signalCode).toBe("SIGKILL");
  installer.failed.emit(new Error("The disk is full."));
  expect(updates.getState()).toMatchObject({ errorContext: "install", errorMessage: "The disk is full." });
  expect(exit).toEqual({ intent: "normal", settled: false });
  expect([window.show.mock.calls.length, window.focus.mock.calls.length]).toEqual([1, 0]);
  expect(host.cancelledSessions.has(sessionId)).toBe(false);
  expect(host.automationAbort.signal.aborted).toBe(false);

  expect((await updates.retryUpdateDownload()).phase).toBe("downloaded");
  expect(server.asked.filter((name) => name === RELEASE_FILE)).toHaveLength(1);
});

test("the waiting approval blocks the restart, and a forced one rejects it", async () => {
  const { host, updates } = await openUpdates();
  await updates.checkForUpdates();
  const sessionId = addTestSession(host, "asking").id;
  host.activeSessionId = sessionId;
  const request = { id: "question", sessionId, kind: "command", title: "运行测试", detail: "", permissionLabel: "" };
  await host.requestApproval(request as ApprovalRequest);
  const { installBlockers } = await updates.requestRestartToUpdate(false);
  expect(installBlockers).toContainEqual({ kind: "approval", label: "有操作等待确认", detail: "运行测试" });

  await updates.requestRestartToUpdate(true);
  expect(host.approvalHistory).toMatchObject([{ decision: "rejected", resolutionReason: "update-restart" }]);
  expect(await host.rejectPendingApprovalForUpdateRestart()).toBe(0);
});
