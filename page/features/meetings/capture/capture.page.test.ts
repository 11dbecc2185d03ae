/*
 * Runs recordings in a real browser, with silent streams from an `AudioContext` in place of the
 * devices and a fake host. The tests cover a stop during the start, the keyboard focus after the
 * start, and the order of saving at the end. Each fake `api` holds just the methods that its test
 * needs, hence the casts to `PanelServices`.
 */
import { expect, onTestFinished, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import type { PanelServices } from "../../panel.ts";
import { Assistant } from "../assistant.ts";
import { mount } from "../panel.ts";

test("a logout while the microphone is being opened leaves none open", async () => {
  // Held back by hand, so that the stop can arrive while the microphone is still being opened.
  const microphone = Promise.withResolvers<MediaStream>();
  vi.spyOn(navigator.mediaDevices, "getUserMedia").mockReturnValue(microphone.promise);
  onTestFinished(() => void vi.restoreAllMocks());
  const meetingRecorderFinalize = vi.fn(async () => ({ ok: true }));
  const api = {
    getMeetingMediaPermissions: async () => ({ microphone: "granted", screen: "granted" }),
    meetingRecorderOpen: async () => ({ ok: true, recordingId: "one", meetingDir: "/meetings/one" }),
    meetingRecorderAppendChunk: async () => ({ ok: true }),
    meetingRecorderFinalize,
    meetingLibraryList: async () => ({ ok: true, entries: [] }),
  };
  const assistant = new Assistant({ api, preflights: {} } as unknown as PanelServices, () => {});
  // Without the system's sound and live text, the microphone is the only input to wait for.
  Object.assign(assistant.settings, { systemAudio: false, live: false });
  const { capture } = assistant;
  // Not awaited yet: it can't finish before the microphone's promise is resolved below.
  const started = capture.startRecording();
  void capture.stopRecording();
  const { stream } = new AudioContext().createMediaStreamDestination();
  microphone.resolve(stream);
  await started;
  await expect.poll(() => capture.phase).toBe("idle");
  // A track is "live" until it is stopped, so "ended" proves that the late stream was released and
  // not just ignored.
  expect(stream.getTracks().map(({ readyState }) => readyState)).toEqual(["ended"]);
});

test("the space bar doesn't end the recording that it has just begun", async () => {
  vi.spyOn(navigator.mediaDevices, "getUserMedia").mockImplementation(
    async () => new AudioContext().createMediaStreamDestination().stream,
  );
  // The system's sound is on by default. Its refusal makes the recording go on with the microphone
  // alone.
  vi.spyOn(navigator.mediaDevices, "getDisplayMedia").mockRejectedValue(new DOMException("", "NotAllowedError"));
  const root = document.body.appendChild(document.createElement("div"));
  onTestFinished(() => {
    root.remove();
    vi.restoreAllMocks();
  });
  const panel = mount(root, {
    api: {
      onMeetingTranscribeProgress() {},
      onMeetingSaveAndStop() {},
      onLlmWikiPromotionEnd() {},
      getMeetingMediaPermissions: async () => ({ microphone: "granted", screen: "granted" }),
      meetingRecorderReportCaptureEvent: async () => ({ ok: true }),
      meetingRecorderOpen: async () => ({ ok: true, recordingId: "one", meetingDir: "/meetings/one" }),
      meetingRecorderAppendChunk: async () => ({ ok: true }),
      meetingRecorderFinalize: async () => ({ ok: true }),
      meetingLibraryList: async () => ({ ok: true, entries: [] }),
    },
    addWindowBarPlace: () => document.createElement("div"),
    accountChanged: { on() {} },
    preflights: {},
    whileShown: () => new AbortController().signal,
  } as unknown as PanelServices);
  panel.show?.();
  await page.getByRole("button", { name: "开始录音" }).click();
  await page.getByRole("button", { name: "仅录音" }).click();
  const stop = page.getByRole("button", { name: "停止录音" });
  await expect.element(stop).toBeVisible();
  // A focused button is pressed by the space bar, so focus here would let the next key end the
  // recording.
  await expect.element(stop).not.toHaveFocus();
  await userEvent.keyboard(" ");
  await expect.element(stop).toBeVisible();
  // The counterpart: after Tab has moved the focus to the stop button, the same key does end the
  // recording.
  await userEvent.keyboard("{Tab} ");
  await expect.element(page.getByRole("button", { name: "开始录音" })).toBeVisible();
});

test("the live text is saved with each batch and before the recording is finalized, after which the window may close", async () => {
  const calls: string[] = [];
  // Builds a host method that notes its name when called. Only the two whose order matters use it.
  const answer = (name: string, result: object) => async () => {
    calls.push(name);
    return { ok: true, ...result };
  };
  const api = {
    getMeetingMediaPermissions: async () => ({ microphone: "granted", screen: "granted" }),
    meetingRecorderOpen: async () => ({ ok: true, recordingId: "one", meetingDir: "/meetings/one" }),
    meetingRecorderAppendChunk: async () => ({ ok: true }),
    meetingLiveTranscribe: async () => ({ ok: true, text: "We release on Friday." }),
    meetingTranscriptSave: answer("transcript", { path: "/meetings/one/one.md" }),
    meetingRecorderFinalize: answer("recording", {}),
    meetingSummarize: async () => ({ ok: false, error: "offline" }),
    meetingLibraryList: async () => ({ ok: true, entries: [] }),
  };
  const { stream } = new AudioContext().createMediaStreamDestination();
  vi.spyOn(navigator.mediaDevices, "getUserMedia").mockResolvedValue(stream);
  onTestFinished(() => void vi.restoreAllMocks());
  const { capture, settings } = new Assistant({ api, preflights: {} } as unknown as PanelServices, () => {});
  settings.systemAudio = false;
  await capture.startRecording();
  // Live text is on by default, so `live` is set once the recording has started.
  const { run } = capture.recording!.live!;
  // A batch is handed in directly, which spares the test the wait for recorded sound.
  run.handleLiveBatchBlob(new Blob(["sound"]), 0);
  await run.waitForLiveBatchesSettled();
  // `splice(0)` also empties the list, so that the next check sees only what follows the stop.
  expect(calls.splice(0)).toEqual(["transcript"]);
  void capture.stopRecording();
  // The text is saved once more at the stop, ahead of the finalizing. Only the first two calls are
  // compared, so later saves don't matter.
  await expect.poll(() => calls.slice(0, 2)).toEqual(["transcript", "recording"]);
});
