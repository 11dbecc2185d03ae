/*
 * Tests transcription through a whole host that talks to a fixture in place of Cloudflare.
 * `behaviour.before` sees each request and can refuse it or hold it back, and `asked` lists what
 * was sent; a path with "/run/" is taken as a piece of sound on its way to the model. The tests
 * follow pieces from a partial run to a complete one, and check what is left after failures,
 * deletion and work that was cut off. The sound is made by `ffmpeg`, which must be installed.
 */
import { execFileSync } from "node:child_process";
import { existsSync, readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { expect, test } from "vitest";
import { refusal } from "../../../dev/cloudflare/answers.ts";
import { startPublishingHost } from "../publishing/publishing.fixture.ts";
import { noteWork } from "./meeting-folder.ts";
import { importMeeting, succeeded } from "./meetings.fixture.ts";

/**
 * `source` is a generator of lavfi, and "-" sends the result to stdout. Node's default limit of 1
 * MiB is too small: 200 s of 16-bit mono WAV at 8 kHz are about 3.2 MB.
 */
const sound = (source: string, format: string) =>
  execFileSync("ffmpeg", ["-v", "error", "-f", "lavfi", "-i", source, "-f", format, "-"], { maxBuffer: 2 ** 26 });

async function startConnectedHost() {
  const started = await startPublishingHost();
  await started.connect();
  // Each piece is heard as the same words, so the tests tell pieces apart by their time labels and
  // by the number of requests.
  started.cloudflare.behaviour.spokenText = "周五上线";
  return started;
}

test("a later segment that fails twice keeps the earlier ones, shifted to their place", async () => {
  const { host, cloudflare } = await startConnectedHost();
  const store = host.meetingRecordings;
  const { recordingId, meetingDir } = succeeded(store.open({ mimeType: "audio/webm" }));
  const chunk = sound("sine=d=2", "wav");
  // Four segments that end at 10, 20, 30 and 40 minutes. The duration given at the end is 3,723 s,
  // the 1:02:03 of the transcript.
  for (const segment of [1, 2, 3, 4]) {
    store.appendChunk({ recordingId, chunk });
    store.rollSegment({ recordingId, elapsedMs: segment * 600_000 });
  }
  store.finalize({ recordingId, durationMs: 3_723_000 });
  let [requests, allowed] = [0, 2];
  const longWork = () => host.getDesktopUpdateInstallActivity().unsafeBackgroundTasks;
  cloudflare.behaviour.before = (path) => {
    if (!path.includes("/run/")) return;
    // Soft, because a throw in here would reach the host as a failed request instead of ending the
    // test.
    expect.soft(longWork()).toEqual(["正在转写会议录音"]);
    // The first two requests pass. The third segment is refused twice, as requests 3 and 4, and
    // the fourth segment isn't sent.
    return ++requests > allowed ? refusal(429, 3036, "Limit") : undefined;
  };

  const { transcriptPath, vttPath, partial } = succeeded(await host.transcribeMeetingRecording({ meetingDir }));
  expect([partial, requests]).toEqual([true, 4]);
  expect(longWork()).toEqual([]);
  expect(readFileSync(transcriptPath, "utf8")).toContain(
    "- 时长: 1:02:03\n- 语言: 自动检测\n\n**[00:00]** 周五上线\n\n**[10:00]** 周五上线\n\n> ⚠ 第 3 段起转写失败：转写请求失败（HTTP 429）：请求过于频繁",
  );
  // The second cue starts at ten minutes, although the service counts each segment from zero.
  expect(readFileSync(vttPath, "utf8")).toBe(
    "WEBVTT\n\n00:00:00.000 --> 00:00:02.000\n周五上线\n\n00:10:00.000 --> 00:10:02.000\n周五上线\n\n",
  );

  const listed = async () => succeeded(await host.meetingLibrary.list()).entries[0]?.transcribedPieces;
  // The two pieces that were heard are kept for the next run.
  expect(await listed()).toBe(2);

  allowed = 100;
  succeeded(await host.transcribeMeetingRecording({ meetingDir }));
  // A complete transcript needs its pieces no longer. The count of 6 below is the 4 requests of
  // the first run and one each for segments 3 and 4.
  expect(await listed()).toBe(0);
  // What was heard the first time isn't paid for again.
  expect(requests).toBe(6);
  const whole = [transcriptPath, vttPath].map((path) => readFileSync(path, "utf8"));
  // With the pieces gone, this run starts from the beginning and fails at its third segment. Its
  // text would be shorter than the saved one, so both files must stay as they are.
  allowed = requests + 2;
  expect(await host.transcribeMeetingRecording({ meetingDir })).toMatchObject({
    error: expect.stringContaining("已保留原来更完整的转写文本：转写请求失败（HTTP 429）"),
  });
  expect([transcriptPath, vttPath].map((path) => readFileSync(path, "utf8"))).toEqual(whole);
});

test.each(["wav", "flac"])("a long %s file is cut into pieces", async (format) => {
  const { host } = await startConnectedHost();
  const meeting = await importMeeting(host, `long.${format}`, sound("anoisesrc=d=200:r=8000", format));
  succeeded(await host.transcribeMeetingRecording({ ...meeting, language: "zh" }));
  // The file lasts 200 s, so a label at 180 s shows that a later piece was put in its place.
  expect(succeeded(await host.meetingLibrary.readTranscript(meeting)).content).toContain("**[03:00]** 周五上线");
});

test("of a video only the sound is sent, and nothing if it has none", async () => {
  const { host, cloudflare } = await startConnectedHost();
  // Writes fragmented MP4, which can go to a pipe; the plain `mp4` format needs an output it can
  // seek in.
  const video = (source: string) => sound(source, "ismv");
  const spoken = await importMeeting(host, "call.mp4", video("color=s=16x16:d=1[out0];sine=d=1[out1]"));
  succeeded(await host.transcribeMeetingRecording(spoken));
  const mute = await importMeeting(host, "mute.mp4", video("color=s=16x16:d=1"));
  // Forgets the requests of the spoken video, so that the check below sees those of the mute one
  // alone.
  cloudflare.asked.length = 0;
  expect(await host.transcribeMeetingRecording(mute)).toMatchObject({ error: expect.stringContaining("没有音轨") });
  expect(cloudflare.asked.join()).not.toContain("/run/");
});

test("silence, a broken file and a manifest that names a foreign file leave no transcript", async () => {
  const { host, cloudflare } = await startConnectedHost();
  const silent = await importMeeting(host, "silent.wav", sound("anullsrc=d=1", "wav"));
  // The service answers, but without words, which is an error and not an empty transcript.
  expect(await host.transcribeMeetingRecording(silent)).toEqual({ ok: false, error: "没有识别到语音。" });
  const broken = await importMeeting(host);
  // This file gets as far as the service and is refused there. The changed manifest below has to
  // fail earlier, before any sound is sent.
  expect(await host.transcribeMeetingRecording(broken)).toMatchObject({ error: expect.stringContaining("HTTP 400") });

  const manifest = join(broken.meetingDir, "recording.json");
  // The new name leads out of the meeting's folder and into a neighbour's.
  writeFileSync(manifest, readFileSync(manifest, "utf8").replace("segment-001.mp3", "../silent/segment-001.wav"));
  cloudflare.asked.length = 0;
  expect(await host.transcribeMeetingRecording(broken)).toEqual({ ok: false, error: "非法的文件名" });
  expect(cloudflare.asked.join()).not.toContain("/run/");
  expect(succeeded(await host.meetingLibrary.list()).entries.map((entry) => entry.hasTranscript)).toEqual([
    false,
    false,
  ]);
});

test("what the window has transcribed of a file outlives it, until the transcript is saved", async () => {
  const { host, cloudflare } = await startConnectedHost();
  const { meetingDir } = await importMeeting(host);
  const chunk = { chunk: sound("sine=d=1", "wav"), mimeType: "audio/wav", ofFile: { meetingDir, offsetMs: 20_000 } };
  const pieces = async () => succeeded(await host.meetingLibrary.list()).entries[0]?.transcribedPieces;
  succeeded(await host.transcribeMeetingLiveChunk(chunk));
  cloudflare.asked.length = 0;
  // Another prompt still gets the kept text: the piece is known by its sound and place, whatever
  // hint comes along.
  const again = succeeded(await host.transcribeMeetingLiveChunk({ ...chunk, initialPrompt: "会议" }));
  expect(again.text).toContain("周五上线");
  expect(cloudflare.asked.join()).not.toContain("/run/");
  expect(await pieces()).toBe(1);
  // A transcript with gaps leaves the piece for a later run; only the one without gaps below
  // clears it.
  succeeded(await host.meetingLibrary.saveTranscript({ meetingDir, content: "周五上线", hasGaps: true }));
  expect(await pieces()).toBe(1);
  succeeded(await host.meetingLibrary.saveTranscript({ meetingDir, content: "周五上线" }));
  expect(await pieces()).toBe(0);
});

test("a meeting that is being transcribed says so, refuses a second run, and is left alone once it is deleted", async () => {
  const { host, cloudflare } = await startConnectedHost();
  const meeting = await importMeeting(host, "long.wav", sound("anoisesrc=d=200:r=8000", "wav"));
  const sent = Promise.withResolvers<void>();
  const answered = Promise.withResolvers<undefined>();
  let requests = 0;
  cloudflare.behaviour.before = (path) => {
    // The first piece is answered at once. The second is held until `answered` resolves, which
    // keeps the run under way for the checks in between.
    if (!path.includes("/run/") || ++requests === 1) return;
    sent.resolve();
    return answered.promise;
  };
  const first = host.transcribeMeetingRecording(meeting);
  // The mark is there while the work really runs, so the list must say `underWay` and not
  // `cutOff`.
  await noteWork(meeting.meetingDir, "transcribing", true);
  await sent.promise;
  const [entry] = succeeded(await host.meetingLibrary.list()).entries;
  expect([entry?.underWay, entry?.cutOff]).toEqual(["transcribing", undefined]);
  const busy = { ok: false, error: expect.stringContaining("正在转写") };
  expect(await host.transcribeMeetingRecording(meeting)).toEqual(busy);
  expect(await host.summarizeMeetingSource(meeting)).toEqual(busy);
  expect(await host.meetingLibrary.rename({ ...meeting, newName: "other" })).toEqual(busy);

  // Unlike the rename, a deletion is let through during the work. The late answer must then
  // neither lead to a third request nor bring the folder back.
  succeeded(await host.meetingLibrary.deleteMeeting(meeting));
  answered.resolve(undefined);
  expect([await first, requests]).toEqual([{ ok: false, error: "该会议已删除" }, 2]);
  expect(existsSync(meeting.meetingDir)).toBe(false);
});

test("a piece that is asked for again while it is on its way is sent once, and not kept for a deleted meeting", async () => {
  const { host, cloudflare } = await startConnectedHost();
  const { meetingDir } = await importMeeting(host);
  const answered = Promise.withResolvers<undefined>();
  const sent = Promise.withResolvers<void>();
  let requests = 0;
  cloudflare.behaviour.before = (path) => {
    if (!path.includes("/run/")) return;
    requests++;
    sent.resolve();
    return answered.promise;
  };
  const chunk = { chunk: sound("sine=d=1", "wav"), mimeType: "audio/wav", ofFile: { meetingDir, offsetMs: 0 } };
  // Both calls are made before either is awaited, so the second meets the first still on its way
  // and shares its request.
  const both = [1, 2].map(() => host.transcribeMeetingLiveChunk(chunk));
  await sent.promise;
  succeeded(await host.meetingLibrary.deleteMeeting({ meetingDir }));
  answered.resolve(undefined);
  // Both callers still get their text, although the meeting is gone and nothing is stored for it.
  expect(await Promise.all(both)).toMatchObject([{ ok: true }, { ok: true }]);
  expect([requests, existsSync(meetingDir)]).toEqual([1, false]);
});

test("work that is killed is known after the next start", async () => {
  const { host } = await startConnectedHost();
  const { meetingDir } = await importMeeting(host);
  const cutOff = async () => succeeded(await host.meetingLibrary.list()).entries[0]?.cutOff;
  // A mark without running work is what a killed process leaves behind, so nothing has to be
  // killed here.
  await noteWork(meetingDir, "transcribing", true);
  expect(await cutOff()).toBe("transcribing");
  await noteWork(meetingDir, "transcribing", false);
  expect(await cutOff()).toBeUndefined();
});
