/*
 * Tests how the generator's programs are prepared: asking the user, installing, checking, and what
 * is reported meanwhile. A fake component stands for the downloads and collects its calls, while
 * the real RuntimePreparation runs on top of it. The last two tests add the real consent file in a
 * temporary folder and the delayed start under fake timers.
 */
import { mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, onTestFinished, test, vi } from "vitest";
import type { ImageToUiRuntimePreparation } from "../../../../shared/image-to-ui/operations.ts";
import type { ImageToUiRuntimePaths } from "../models/runtime-port.ts";
import type { ImageToUiRuntimeComponent } from "./component.ts";
import { createImageToUiPreloadConsent } from "./consent-store.ts";
import { type ImageToUiPreparationOptions, RuntimePreparation } from "./prepare.ts";
import { createImageToUiStartupPreload } from "./startup.ts";

const core = { pythonPath: "/runtime/python3", workerPath: "/runtime/worker.py" };
const video = { ffmpegPath: "/runtime/ffmpeg", ffprobePath: "/runtime/ffprobe" };

/** A component of which the core or nothing is installed at first. */
function prepared(options: Partial<ImageToUiPreparationOptions> = {}, hasCore = false) {
  // Shared by the inspection and the installation below, so that after an install the component
  // reports the core as present.
  let installed: ImageToUiRuntimePaths | null = hasCore ? core : null;
  const component = {
    inspectInstalledRuntime: async () => installed,
    // Stays null even after an installation, so the paths of these tools can only come from what
    // installVideoRuntime returns.
    inspectInstalledVideoRuntime: async () => null,
    installRuntime: vi.fn<ImageToUiRuntimeComponent["installRuntime"]>(async (listener) => {
      listener({ phase: "downloading", receivedBytes: 42, totalBytes: 100, percentage: 42.5 });
      // The component's own "ready" isn't the end: the phases expected below reach "ready" only
      // after "verifying".
      listener({ phase: "ready", receivedBytes: 100, totalBytes: 100, percentage: 100 });
      installed = core;
      return core;
    }),
    installVideoRuntime: vi.fn<ImageToUiRuntimeComponent["installVideoRuntime"]>(async () => video),
    // The core counts 100 bytes and the tools for recordings 50, so a download of both is
    // announced as 150.
    downloadSize: (target: string) => (target === "core" ? 100 : 50),
  };
  const states: ImageToUiRuntimePreparation[] = [];
  const confirmInstall = vi.fn(async () => true);
  const runtime = new RuntimePreparation({
    component,
    confirmInstall,
    shutdownSignal: new AbortController().signal,
    isEnabled: () => true,
    // Passes by default, and reports support for recordings as soon as it is given a path to
    // ffmpeg.
    check: async ({ ffmpegPath }) => ({ available: true, video: ffmpegPath !== undefined }),
    preparationDiagnostic: (state) => void states.push(state),
    ...options,
  });
  // Each state becomes a short text such as "core queued", so that a test can compare the whole
  // sequence at once.
  return { runtime, component, confirmInstall, phases: () => states.map(({ target, phase }) => `${target} ${phase}`) };
}

test("two who want the same share one download, and another target has to wait", async () => {
  const { runtime, component, confirmInstall, phases } = prepared();
  // Nothing is awaited between the two calls, so the second arrives while the first is under way.
  // Without an argument the target is the core.
  const [first, second] = [runtime.install(), runtime.install("core")];
  expect(runtime.preparation).toMatchObject({ target: "core", phase: "queued" });
  await expect(runtime.install("video")).rejects.toMatchObject({ code: "busy" });
  expect(await Promise.all([first, second])).toEqual([true, true]);
  expect(component.installRuntime).toHaveBeenCalledOnce();
  expect(confirmInstall).toHaveBeenCalledWith({ target: "core", downloadBytes: 100, background: false });
  expect(phases()).toEqual(["core queued", "core downloading", "core verifying", "core ready"]);
  expect(await runtime.readiness()).toEqual({ available: true, video: false });

  // The core is now installed, so this call leaves no preparation behind and the count of
  // questions stays at one.
  await runtime.install();
  expect([runtime.preparation, confirmInstall.mock.calls.length]).toEqual([undefined, 1]);
});

test("the tools for recordings bring the core along, and their failure leaves it as it was", async () => {
  // Nothing is installed here, so the user is asked for 100 + 50 = 150 bytes.
  const both = prepared();
  await both.runtime.install("video");
  expect(both.confirmInstall).toHaveBeenCalledWith({ target: "video", downloadBytes: 150, background: false });
  expect(both.runtime.paths).toEqual({ ...core, ...video });

  // Here the core is there from the start, and only the second download fails. The core must stay
  // usable with its paths unchanged.
  const { runtime, component, phases } = prepared({}, true);
  component.installVideoRuntime.mockRejectedValue(new Error("No network"));
  await expect(runtime.install("video")).rejects.toMatchObject({ code: "runtime_unavailable" });
  expect(phases().at(-1)).toBe("video failed");
  expect([await runtime.readiness(), runtime.paths]).toEqual([{ available: true, video: false }, core]);
});

test("nothing is downloaded without consent, and a runtime that fails its check isn't ready", async () => {
  const declined = prepared({ confirmInstall: async () => false });
  await expect(declined.runtime.install()).rejects.toMatchObject({ code: "cancelled" });
  expect(declined.component.installRuntime).not.toHaveBeenCalled();
  // The explicit undefined replaces the fake component, because the options are spread last.
  await expect(prepared({ component: undefined }).runtime.install()).rejects.toMatchObject({
    code: "runtime_unavailable",
  });

  // The download succeeds, but the check afterwards rejects. Installed files alone don't make the
  // runtime available.
  const broken = prepared({ check: () => Promise.reject(new Error("No Python")) });
  await expect(broken.runtime.install()).rejects.toMatchObject({ code: "runtime_unavailable" });
  expect((await broken.runtime.readiness()).available).toBe(false);
});

test("a start only looks", async () => {
  const { runtime, component, phases } = prepared();
  // Two calls at once lead to a single "core verifying", and no preparation remains visible
  // afterwards.
  await Promise.all([runtime.prepareStartup(), runtime.prepareStartup()]);
  expect([phases(), runtime.preparation]).toEqual([["core verifying"], undefined]);
  expect(component.installRuntime).not.toHaveBeenCalled();
});

test("in the background the user is asked once, and never after a file that can't be read", async () => {
  const root = mkdtempSync(join(tmpdir(), "corvanta-consent-"));
  onTestFinished(() => rmSync(root, { recursive: true }));
  const preloadConsent = createImageToUiPreloadConsent(root);
  const confirmInstall = vi.fn(async () => true);
  // Builds a new preparation with nothing installed each time, as after a restart. Only the
  // consent file and the counted question are shared, so an answer can be remembered only through
  // the file.
  const prepareAgain = () => prepared({ preloadConsent, confirmInstall }).runtime.prepare("core", true);
  await prepareAgain();
  await prepareAgain();
  expect(confirmInstall).toHaveBeenCalledOnce();
  // Broken JSON is read as a refusal and not as "never asked", so the next attempt is cancelled
  // without another question.
  writeFileSync(join(root, "runtime-preload-consent.json"), "{");
  await expect(prepareAgain()).rejects.toMatchObject({ code: "cancelled" });
  expect(confirmInstall).toHaveBeenCalledOnce();
});

test("the preparation at a start waits ten seconds, and not for an application that quits", async () => {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  const run = vi.fn(async () => {});
  const quit = new AbortController();
  // Starts the same preload twice, which must still lead to one run.
  const start = (signal: AbortSignal) => {
    const preload = createImageToUiStartupPreload({ signal, enabled: () => true, run });
    preload.start();
    preload.start();
  };
  start(quit.signal);
  // Comes before the wait is over, so this preload must never run.
  quit.abort();
  start(new AbortController().signal);
  // One millisecond short of ten seconds nothing may have run. The further minute would reveal a
  // second run, either from the repeated start or from the preload that was aborted.
  await vi.advanceTimersByTimeAsync(9_999);
  expect(run).not.toHaveBeenCalled();
  await vi.advanceTimersByTimeAsync(60_000);
  expect(run).toHaveBeenCalledOnce();
});
