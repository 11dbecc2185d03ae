import { expect, onTestFinished, test, vi } from "vitest";
import type { PanelServices } from "../../panel.ts";
import { Assistant } from "../assistant.ts";

test("a logout while the microphone is being opened leaves none open", async () => {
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
  Object.assign(assistant.settings, { systemAudio: false, live: false });
  const { capture } = assistant;
  const started = capture.startRecording();
  void capture.stopRecording();
  const { stream } = new AudioContext().createMediaStreamDestination();
  microphone.resolve(stream);
  await started;
  await expect.poll(() => capture.phase).toBe("idle");
  expect(stream.getTracks().map(({ readyState }) => readyState)).toEqual(["ended"]);
});
