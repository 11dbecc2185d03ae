import { EventEmitter } from "node:events";
import { expect, onTestFinished, test, vi } from "vitest";
import { createStandInInstaller } from "../../../dev/releases/stand-in-installer.ts";
import { DesktopUpdaterAdapter } from "./client/updater-adapter.ts";
import type { UpdaterEvents } from "./client/updater-port.ts";
import { sanitizeValue } from "./logs/log-sanitizers.ts";
import { type EndpointConfig, resolveDesktopUpdateEndpoint } from "./source/endpoints.ts";
import { createIntranetCircuit } from "./source/intranet-circuit.ts";
import { isRetryableUpdateError } from "./update-errors.ts";
import { DesktopUpdateService, type UpdateServiceOptions } from "./update-service.ts";

const release = { version: "2.0.0", internalVersion: 2, stagingPercentage: 100, releaseNotes: null };
const endpointAt = (baseUrl: string, more: Partial<EndpointConfig> = {}) =>
  resolveDesktopUpdateEndpoint({ baseUrl, channel: "stable", platform: "darwin", arch: "arm64", ...more });

const createUpdater = () =>
  Object.assign(new EventEmitter<UpdaterEvents>(), {
    autoDownload: true,
    autoInstallOnAppQuit: false,
    setFeedURL: vi.fn(),
    checkForUpdates: vi.fn(async () => ({ updateInfo: release })),
    downloadUpdate: vi.fn(async () => {}),
    quitAndInstall: vi.fn(),
  });

function openService(options: Partial<UpdateServiceOptions> = {}) {
  const updater = createUpdater();
  const metadataLoader = vi.fn(async (_feedUrl: string) => release);
  const retryDelay = vi.fn(async (_delayMs: number) => {});
  const service = new DesktopUpdateService({
    endpoint: endpointAt("https://public.test"),
    identity: { version: "1.0.0", internalVersion: 1 },
    logger: { log() {} },
    getInstallBlockers: () => [],
    quiesceForUpdateRestart: async () => () => {},
    updater,
    metadataLoader,
    retryDelay,
    ...options,
  });
  service.start();
  onTestFinished(() => service.dispose());
  const sources = () => metadataLoader.mock.calls.map(([url]) => new URL(url).hostname);
  return { service, updater, metadataLoader, retryDelay, sources };
}

const withIntranet = () => ({
  intranetEndpoint: endpointAt("https://mirror.test"),
  intranetCircuit: createIntranetCircuit(),
});
const httpError = (statusCode: number) => Object.assign(new Error("Refused"), { statusCode });

test.for([
  [404, []],
  [503, [2_000, 10_000, 30_000]],
] as const)("a feed that answers %i is retried after %o", async ([status, delays]) => {
  const { service, metadataLoader, retryDelay } = openService();
  metadataLoader.mockRejectedValue(httpError(status));
  expect(await service.checkForUpdates()).toMatchObject({ phase: "error", errorContext: "check", errorMessage: null });
  expect(retryDelay.mock.calls.flat()).toEqual(delays);
});

test("a failing intranet is left at once, uses up an attempt, and is skipped by the next check", async () => {
  const { service, metadataLoader, retryDelay, sources } = openService(withIntranet());
  metadataLoader.mockRejectedValue(httpError(503));
  expect((await service.checkForUpdates("automatic")).phase).toBe("idle");
  expect(retryDelay.mock.calls.flat()).toEqual([10_000, 30_000]);
  metadataLoader.mockResolvedValue(release);
  await service.checkForUpdates();
  expect(sources()).toEqual(["mirror.test", ...Array(4).fill("public.test")]);
});

test("after a failed intranet download the public source is checked from the start", async () => {
  const { service, updater, sources } = openService(withIntranet());
  updater.downloadUpdate.mockRejectedValueOnce(httpError(404));
  expect((await service.checkForUpdates()).phase).toBe("downloaded");
  expect(sources()).toEqual(["mirror.test", "public.test"]);
  expect(updater.setFeedURL.mock.lastCall?.[0].url).toContain("public.test");
});

test("a manual request shows the failure of the check that it joins, but not that of a running download", async () => {
  const { service, updater, metadataLoader } = openService();
  metadataLoader.mockRejectedValueOnce(httpError(404));
  void service.checkForUpdates("automatic");
  expect((await service.checkForUpdates()).phase).toBe("error");

  updater.downloadUpdate.mockImplementation(async () => {
    void service.checkForUpdates();
    throw httpError(404);
  });
  expect((await service.checkForUpdates("automatic")).phase).toBe("idle");
});

test("nothing is downloaded when the updater disagrees with the feed or reports an error", async () => {
  const { service, updater } = openService();
  updater.checkForUpdates.mockResolvedValueOnce({ updateInfo: { ...release, internalVersion: 3 } });
  expect((await service.checkForUpdates()).phase).toBe("error");
  updater.checkForUpdates.mockImplementationOnce(async () => {
    updater.emit("error", new Error("Broken"));
    return { updateInfo: release };
  });
  expect((await service.checkForUpdates()).phase).toBe("error");
  expect(updater.downloadUpdate).not.toHaveBeenCalled();
});

test("a burst of connectivity notices gives one check, and none follows disposal", async () => {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  const { service, metadataLoader } = openService();
  metadataLoader.mockRejectedValue(httpError(404));
  for (let notice = 0; notice < 3; notice++) {
    service.notifyConnectivityRestored();
    await vi.advanceTimersByTimeAsync(1_000);
  }
  await vi.advanceTimersByTimeAsync(5_000);
  service.dispose();
  await vi.advanceTimersByTimeAsync(24 * 3_600_000);
  expect(metadataLoader).toHaveBeenCalledOnce();
});

test("on macOS a release that is never prepared is not reported as downloaded", async () => {
  const client = createUpdater();
  client.downloadUpdate.mockImplementation(async () => void client.emit("update-downloaded", release));
  const nativeUpdater = createStandInInstaller(() => {});
  const updater = new DesktopUpdaterAdapter({
    platform: "darwin",
    updater: client,
    nativeUpdater,
    squirrelReadyTimeoutMs: 1,
  });
  const { service } = openService({ updater });
  expect(await service.checkForUpdates()).toMatchObject({ phase: "error", errorContext: "download" });
  expect(client.autoInstallOnAppQuit).toBe(false);
});

test("a refused connection, as fetch reports it, is worth a retry", async () => {
  const error = new TypeError("fetch failed", { cause: Object.assign(new Error(""), { code: "ECONNREFUSED" }) });
  expect(isRetryableUpdateError(error)).toBe(true);
  expect(isRetryableUpdateError(new TypeError("fetch failed", { cause: new Error("certificate expired") }))).toBe(
    false,
  );
});

test.for([
  ["https://me:secret@cdn.test/app/?a#b", "stable", "https://cdn.test/app/stable/macos/arm64"],
  ["http://localhost/qa/macos/arm64", "stable", "http://localhost/qa/macos/arm64"],
  ["https://cdn.test/qa/macos/x64", "qa", "https://cdn.test/qa/macos/x64/qa/macos/arm64"],
  ["https://updates.invalid/disabled/", "stable", undefined],
] as const)("%s in channel %s leads to %s", ([baseUrl, channel, directoryUrl]) => {
  expect(endpointAt(baseUrl, { channel })?.directoryUrl).toBe(directoryUrl);
});

test.for([
  ["http://127.0.0.1", "stable"],
  ["http://127.0.0.1.cdn.test", "qa"],
  ["file:///releases", "qa"],
] as const)("%s is refused in channel %s", ([baseUrl, channel]) => {
  expect(() => endpointAt(baseUrl, { channel, allowTrustedIntranetHttp: true })).toThrow("must use HTTPS");
});

test("logs keep neither secrets nor cycles", () => {
  const error = new Error("GET https://me:hunter2@cdn.test/a?sig=hunter2 failed, token=hunter2");
  error.cause = error;
  const logged = sanitizeValue("", { error, apiKey: "hunter2", url: "https://cdn.test/a?hunter2" });
  expect(JSON.stringify(logged)).not.toContain("hunter2");
  expect(logged).toMatchObject({ error: { cause: "[circular]" }, url: "https://cdn.test/a" });
});
