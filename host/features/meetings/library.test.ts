/*
 * Checks recordings and the library of meetings on real files in a test folder. Recordings go
 * through the store, which writes segments, and are then looked at through the library, which
 * lists, renames, reads and deletes them. A kill is played by leaving a host as it is and creating
 * a second one on the same folder. Other tests import a meeting, damage its files directly on
 * disk, and check what the library still offers and what it reports as damaged.
 */
import { existsSync, mkdirSync, readdirSync, readFileSync, symlinkSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { expect, test } from "vitest";
import { type DamagedFile, takeDamagedFiles } from "../../core/storage/damaged-files.ts";
import { createTestDesktop } from "../../test-desktop.fixture.ts";
import { createTestFolder } from "../../test-folder.fixture.ts";
import { createTestHost } from "../../test-host.fixture.ts";
import { importMeeting, succeeded } from "./meetings.fixture.ts";
import { askBeforeEndingRecording } from "./recording/ask-before-quit.ts";

/**
 * The start time is fixed, so the names of folders can be predicted, and two recordings in one
 * folder collide on purpose.
 */
function startRecording(folder = createTestFolder()) {
  const host = createTestHost(folder);
  const store = host.meetingRecordings;
  const { recordingId, meetingDir } = succeeded(
    store.open({ mimeType: "audio/webm" }, new Date(2025, 2, 14, 9, 30, 5)),
  );
  return {
    host,
    store,
    recordingId,
    meetingDir,
    append: (text: string) => store.appendChunk({ recordingId, chunk: Buffer.from(text) }),
    roll: (elapsedMs: number) => store.rollSegment({ recordingId, elapsedMs }),
    listed: async () => succeeded(await host.meetingLibrary.list()).entries,
  };
}

// The offsets are those at which a segment was rolled: the second runs from 600,000 to 900,000 and
// so lasts 300,000 ms. The roll at 900,000 opens a third that gets no sound and is left out,
// though the recording ends at 900,010. The size is 3 + 4 = 7 bytes.
test("a recording is listed once it is finalized, with its segments in place and no empty one", async () => {
  const { store, recordingId, meetingDir, append, roll, listed } = startRecording();
  append("one");
  roll(600_000);
  append("two!");
  roll(900_000);
  expect(await listed()).toEqual([]);
  // A second recording that starts in the same second gets a suffix instead of writing into the
  // first one's folder.
  expect(succeeded(store.open({ mimeType: "" }, new Date(2025, 2, 14, 9, 30, 5))).meetingDir).toBe(`${meetingDir}-2`);

  store.finalize({ recordingId, durationMs: 900_010 });
  expect(await listed()).toMatchObject([{ name: "meeting-20250314-093005", sizeBytes: 7, durationMs: 900_010 }]);
  expect(JSON.parse(readFileSync(join(meetingDir, "recording.json"), "utf8")).segments).toEqual([
    { file: "segment-001.webm", startOffsetMs: 0, durationMs: 600_000, sizeBytes: 3 },
    { file: "segment-002.webm", startOffsetMs: 600_000, durationMs: 300_000, sizeBytes: 4 },
  ]);
  expect(append("late")).toEqual({ ok: false, error: "录音会话不存在或已结束" });
});

// On Linux every write to `/dev/full` fails with ENOSPC, as on a full disk. Where the device
// doesn't exist, the test is skipped.
test.runIf(existsSync("/dev/full"))(
  "neither a full disk nor a discard loses what was written",
  { tags: "posix" },
  async () => {
    const { store, recordingId, meetingDir, append, roll, listed } = startRecording();
    append("one");
    // The link takes the name of the next segment before the roll, so only the second segment
    // meets the full disk.
    symlinkSync("/dev/full", join(meetingDir, "segment-002.webm"));
    roll(600_000);
    expect(append("two")).toMatchObject({ error: expect.stringMatching(/^写入录音数据失败：ENOSPC/) });
    // A discard removes no sound that has reached the disk: the first segment is still listed with
    // its 3 bytes.
    store.discard({ recordingId });
    expect(await listed()).toMatchObject([{ segmentFiles: ["segment-001.webm"], sizeBytes: 3 }]);
  },
);

test("a recording that a kill left open is found by the next host, and one without sound is not kept", async () => {
  const folder = createTestFolder();
  const { append, roll } = startRecording(folder);
  append("one");
  roll(600_000);
  append("two");
  // Creating the second host is what recovers the first recording. Its own recording starts at the
  // same time but gets no chunk, so closing it removes its folder.
  const next = startRecording(folder);
  next.store.closeAll();
  expect(await next.listed()).toMatchObject([
    {
      startedAt: new Date(2025, 2, 14, 9, 30, 5).toISOString(),
      segmentFiles: ["segment-001.webm", "segment-002.webm"],
    },
  ]);
  expect(existsSync(next.meetingDir)).toBe(false);
});

// `hasGaps` marks the transcript as partial, and that has to survive the kill. Only saving it
// again without the flag makes it count as whole.
test("the words of a recording that a kill ended don't pass for its whole transcript", async () => {
  const folder = createTestFolder();
  const { host, append, meetingDir } = startRecording(folder);
  append("one");
  succeeded(await host.meetingLibrary.saveTranscript({ meetingDir, content: "Hello", hasGaps: true }));
  const library = createTestHost(folder).meetingLibrary;
  expect(succeeded(await library.list()).entries).toMatchObject([{ hasTranscript: true, isPartlyTranscribed: true }]);
  succeeded(await library.saveTranscript({ meetingDir, content: "Hello, all of you" }));
  expect(succeeded(await library.list()).entries).toMatchObject([{ hasTranscript: true, isPartlyTranscribed: false }]);
});

// The recording is neither finalized nor closed when the second host renames it, yet its 3 bytes
// have to remain in the list.
test("a recording whose manifest is still unwritten stays in the library under a new name", async () => {
  const folder = createTestFolder();
  const { append, meetingDir } = startRecording(folder);
  append("one");
  const library = createTestHost(folder).meetingLibrary;
  succeeded(await library.rename({ meetingDir, newName: "weekly" }));
  expect(succeeded(await library.list()).entries).toMatchObject([{ name: "weekly", sizeBytes: 3 }]);
});

// Folders in the file name are cut off, with either kind of slash, and so are characters that
// Windows forbids and dots or spaces at the end. If nothing is left, or the name is reserved on
// Windows like CON, the meeting is named after the time.
test.each([
  ["C:\\audio\\Team.WAV", /^Team$/],
  ['a/b:*"c. .mp3', /^bc$/],
  ["???.mp3", /^meeting-\d{8}-\d{6}$/],
  ["CON.mp3", /^meeting-/],
])("the import of %s gets a valid folder", async (fileName, name) => {
  expect((await importMeeting(createTestHost(), fileName)).name).toMatch(name);
});

// 80 characters is the longest name allowed. In UTF-8 this one takes 240 bytes, close to the 255
// that many file systems accept.
test.each(["周".repeat(80), "transcript"])(
  "a meeting renamed to %s keeps its transcript, which can be saved again",
  async (newName) => {
    const host = createTestHost();
    const library = host.meetingLibrary;
    const imported = await importMeeting(host);
    await library.saveTranscript({ ...imported, content: "old" });
    const renamed = succeeded(await library.rename({ ...imported, newName }));
    expect(await library.readTranscript(renamed)).toMatchObject({ content: "old" });
    await library.saveTranscript({ ...renamed, content: "new" });
    expect(await library.readTranscript(renamed)).toMatchObject({ content: "new" });
    // The old path is gone. A late save must fail and not create the folder again, which the next
    // line confirms.
    expect((await library.saveTranscript({ ...imported, content: "late" })).ok).toBe(false);
    expect(readdirSync(library.root)).toEqual([newName]);
  },
);

const zeros = "\0".repeat(4096);

// The third column is the text that can still be shown, or null if there is none; the fourth says
// whether the transcript then counts as partial.
test.each([
  ["of a transcript that is full of zeros nothing is shown", zeros, null, "nothing"],
  ["of an empty transcript nothing is shown", "", null, "nothing"],
  ["of a transcript that has lost its end the rest is shown", `one\ntwo${zeros}`, "one\ntwo", "part"],
])("%s, and it can be transcribed again", async (_, damaged, whole, restored) => {
  const host = createTestHost();
  const library = host.meetingLibrary;
  const meeting = await importMeeting(host);
  const { path } = succeeded(await library.saveTranscript({ ...meeting, content: "one\ntwo\nthree" }));
  writeFileSync(path, damaged);
  // Empties the list of reports, so that what is taken later comes from the read below.
  takeDamagedFiles();
  expect(await library.readTranscript(meeting)).toMatchObject({ exists: whole !== null, content: whole ?? "" });
  const [{ keptAt }] = takeDamagedFiles() as [DamagedFile];
  // The damaged text is kept unchanged in a file of its own, whatever could be restored from it.
  expect(readFileSync(keptAt!, "utf8")).toBe(damaged);
  expect(succeeded(await library.list()).entries).toMatchObject([
    { hasTranscript: whole !== null, isPartlyTranscribed: restored === "part" },
  ]);
  // The damage has been dealt with by the read, so listing the meeting doesn't report it a second
  // time.
  expect(takeDamagedFiles()).toEqual([]);
});

test("a transcript that another program has saved in its own encoding doesn't count as damaged", async () => {
  const host = createTestHost();
  const meeting = await importMeeting(host);
  const { path } = succeeded(await host.meetingLibrary.saveTranscript({ ...meeting, content: "one" }));
  // In UTF-16 each of these characters has a zero as its second byte, so zeros alone must not pass
  // for damage.
  writeFileSync(path, "one\ntwo", "utf16le");
  takeDamagedFiles();
  expect(await host.meetingLibrary.readTranscript(meeting)).toMatchObject({ exists: true });
  // Nothing is reported, and the file still holds what the other program wrote.
  expect([takeDamagedFiles(), readFileSync(path, "utf16le")]).toEqual([[], "one\ntwo"]);
});

test("a list of meetings offers no damaged transcript", async () => {
  const host = createTestHost();
  const meeting = await importMeeting(host);
  const { path } = succeeded(await host.meetingLibrary.saveTranscript({ ...meeting, content: "one" }));
  writeFileSync(path, zeros);
  takeDamagedFiles();
  // No transcript was read before, so the list has to find the damage by itself.
  expect(succeeded(await host.meetingLibrary.list()).entries).toMatchObject([{ hasTranscript: false }]);
  expect(takeDamagedFiles()).toMatchObject([{ restored: "nothing" }]);
});

test("nothing outside a meeting's own folder is read, moved or deleted", { tags: "posix" }, async () => {
  const host = createTestHost();
  const library = host.meetingLibrary;
  const { meetingDir } = await importMeeting(host);
  await importMeeting(host);
  // The root, its parent, a folder inside a meeting and an empty path: only a folder directly
  // under the root counts as a meeting.
  for (const outside of [library.root, join(library.root, ".."), join(meetingDir, "inner"), ""]) {
    expect(await library.deleteMeeting({ meetingDir: outside })).toEqual({ ok: false, error: "非法的会议目录路径" });
  }
  // The third name is one character over the limit of 80.
  for (const newName of ["..", "../x", "a".repeat(81), " "]) {
    expect(await library.rename({ meetingDir, newName })).toEqual({ ok: false, error: "名称包含非法字符或为空" });
  }
  expect(await library.rename({ meetingDir, newName: "weekly-2" })).toEqual({ ok: false, error: "已存在同名录音" });
  // The file exists, but in the folder of the other meeting.
  expect(await library.readAudio({ meetingDir, file: "../weekly-2/segment-001.mp3" })).toMatchObject({
    error: "非法的文件名",
  });

  const { address } = succeeded(await library.readAudio({ meetingDir, file: "segment-001.mp3" }));
  // The range includes both ends, so bytes 1 to 2 make two bytes and the status 206.
  const served = async (url: string) => {
    const response = await library.serveAudio(new Request(url, { headers: { range: "bytes=1-2" } }));
    return [response.status, (await response.arrayBuffer()).byteLength];
  };
  expect(await served(address)).toEqual([206, 2]);
  // The last part of the address is replaced: by a path out of the folder, by the same with an
  // encoded slash, and by a file that is in the folder but isn't audio.
  for (const outside of ["../segment-001.mp3", "..%2Fsegment-001.mp3", "recording.json"])
    expect(await served(address.replace(/[^/]*$/, outside))).toEqual([404, 0]);
  // An address works only with the id that `readAudio` put in it.
  expect(await served(address.replace(/[0-9a-f-]{36}/, "guessed"))).toEqual([404, 0]);

  // Neither a link to a real meeting nor a folder with an incomplete manifest may show up in the
  // list.
  symlinkSync(meetingDir, join(library.root, "link"));
  mkdirSync(join(library.root, "damaged"));
  writeFileSync(join(library.root, "damaged", "recording.json"), '{"startedAt":"2025"}');
  expect(
    succeeded(await library.list())
      .entries.map(({ name }) => name)
      .sort(),
  ).toEqual(["weekly", "weekly-2"]);
});

test("a quit during a recording asks first, and waits until the page has saved what it still holds", async () => {
  const desktop = createTestDesktop();
  const { answers, dialogs, tryQuitting } = desktop;
  const told: string[] = [];
  const host = createTestHost(createTestFolder(), {
    desktop,
    // Plays the page: it saves its last chunk and finalizes as soon as it is told. `store` and
    // `recordingId` are declared further down, which works because this runs only at a quit.
    sendToPage(channel) {
      told.push(channel);
      store.appendChunk({ recordingId, chunk: Buffer.from("the last words") });
      store.finalize({ recordingId, durationMs: 1 });
      return true;
    },
  });
  const store = host.meetingRecordings;
  askBeforeEndingRecording(host);
  // Nothing is being recorded yet, so the quit goes through without a question.
  expect(await tryQuitting()).toBe(true);
  const { recordingId } = succeeded(store.open({ mimeType: "audio/webm" }));
  // The answers for the next two questions: 1 keeps the recording going, 0 lets the program quit.
  answers.push(1, 0);
  expect([await tryQuitting(), store.hasActiveRecording(), told]).toEqual([false, true, []]);
  expect(await tryQuitting()).toBe(true);
  expect(told).toEqual(["meeting:save-and-stop"]);
  // "the last words" has 14 bytes, so the chunk that came after the question was saved before the
  // quit.
  expect(succeeded(await host.meetingLibrary.list()).entries).toMatchObject([{ sizeBytes: 14 }]);
  // The recording has ended, so this quit asks nothing and the number of dialogs stays at two.
  expect([await tryQuitting(), dialogs.length]).toEqual([true, 2]);
});
