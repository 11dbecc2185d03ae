/*
 * Tests the meeting panel in a real browser, from the library rows and the file import to the
 * saved transcript. Each test mounts the whole panel through openPanel with a fake host, then
 * works it by its Chinese labels as a user would. The fake serves real WAV sound, so fetching,
 * decoding and cutting run for real, while the transcription answers are fixed. What differs
 * between tests is the list of entries and the preflights, which decide whether Workers AI counts
 * as connected.
 */
import { expect, onTestFinished, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import type { MeetingLibraryEntry } from "../../../../shared/meetings/records.ts";
import { followInput } from "../../../controls/floating/dialog-moment.ts";
import type { PanelServices } from "../../panel.ts";
import { mount } from "../panel.ts";
import { encodeWavPcm16 } from "./wav.ts";

/**
 * Already transcribed, as most tests are about a second transcription. The size fits the sound
 * served below: 25 seconds at 16,000 samples of 2 bytes are 800,000 bytes, without the WAV header.
 */
const entry: MeetingLibraryEntry = {
  meetingDir: "/meetings/weekly",
  name: "weekly",
  startedAt: "2026-03-14T09:00:00.000Z",
  durationMs: 0,
  sizeBytes: 800_000,
  mimeType: "audio/wav",
  segmentFiles: ["segment-001.wav"],
  hasTranscript: true,
  transcribedPieces: 0,
  isPartlyTranscribed: false,
  kbImported: false,
};

const FIRST = "half";

/** The service answers the first batch of each file, and no other. */
function openPanel(preflights: object, entries = [entry]) {
  const root = document.body.appendChild(document.createElement("div"));
  onTestFinished(() => root.remove());
  // 25 seconds are cut at 20 and 25, which gives two batches: one that is answered and one that
  // fails.
  const sound = encodeWavPcm16(new Float32Array(25 * 16_000), 16_000);
  const served = { address: URL.createObjectURL(sound), sizeBytes: sound.size, mimeType: "audio/wav" };
  const meetingTranscriptSave = vi.fn(async (_: { content: string; hasGaps?: boolean }) => ({
    ok: true,
    path: "/meetings/weekly/weekly.md",
  }));
  // Stays pending unless a test resolves it, so the host's work seems to go on for as long as the
  // test wants.
  const outcome = Promise.withResolvers<object>();
  const api = {
    meetingWorkOutcome: () => outcome.promise,
    onMeetingTranscribeProgress() {},
    onMeetingSaveAndStop() {},
    onLlmWikiPromotionEnd() {},
    getMeetingMediaPermissions: async () => ({ microphone: "granted", screen: "granted" }),
    // Gives the same array at each call, so a test can replace an element and the next reading of
    // the library shows it.
    meetingLibraryList: async () => ({ ok: true, entries }),
    meetingLibraryImport: async ({ fileName }: { fileName: string }) => ({
      ok: true,
      ...entries.find(({ name }) => fileName.startsWith(name)),
    }),
    // Fails each time, so no test gets a summary.
    meetingSummarize: async () => ({ ok: false, error: "offline" }),
    meetingTranscriptRead: async () => ({ ok: true, exists: true, content: "[00:00] the whole meeting" }),
    meetingLibraryReadAudio: async () => ({ ok: true, ...served }),
    // A batch that follows recognized words brings them as a prompt, and that is how the fake
    // tells later batches from the first.
    meetingLiveTranscribe: async ({ initialPrompt }: { initialPrompt?: string }) =>
      initialPrompt ? { ok: false, error: "offline" } : { ok: true, text: FIRST },
    meetingTranscriptSave,
    meetingNoteTranscription: async () => ({ ok: true }),
  };
  // Only the services that the panel needs in these tests are given, hence the cast.
  const panel = mount(root, {
    api,
    addWindowBarPlace: () => document.createElement("div"),
    accountChanged: { on() {} },
    whileShown: () => new AbortController().signal,
    preflights,
  } as unknown as PanelServices);
  panel.show?.();
  return { meetingTranscriptSave, outcome };
}

async function importFiles(names: readonly string[]): Promise<void> {
  // A FileList can't be constructed directly, so a DataTransfer builds one.
  const files = new DataTransfer();
  for (const name of names) files.items.add(new File(["sound"], `${name}.wav`));
  const input = await vi.waitUntil(() => document.querySelector<HTMLInputElement>(".meeting-upload input"));
  input.files = files.files;
  // Setting files from code fires no event, so the panel has to be told.
  input.dispatchEvent(new Event("change"));
}

test("choosing a transcribed recording shows its text, but not in place of words that aren't saved", async () => {
  const reads = { cfGetConfig: async () => ({ workersAiOAuthStatus: "available" }) };
  openPanel({ reads });
  const chooseRow = () => page.getByRole("listitem").getByText(entry.name, { exact: true }).click();
  await chooseRow();
  await expect.element(page.getByText("the whole meeting")).toBeVisible();
  await page.getByRole("button", { name: "重新转写" }).click();
  await page.getByRole("button", { name: "现在转写" }).click();
  // The save button marks the moment when the new words are there but not yet saved.
  await expect.element(page.getByRole("button", { name: "保存", exact: true })).toBeVisible();
  // The same click that loaded the stored text before must now leave the unsaved words in place.
  await chooseRow();
  await expect.element(page.getByText(FIRST)).toBeVisible();
});

test("choosing a recording without a transcript shows no other one's words", async () => {
  const reads = { cfGetConfig: async () => ({ workersAiOAuthStatus: "available" }) };
  openPanel({ reads }, [entry, { ...entry, meetingDir: "/new", name: "New one", hasTranscript: false }]);
  await page.getByRole("listitem").getByText(entry.name, { exact: true }).click();
  await expect.element(page.getByText("the whole meeting")).toBeVisible();
  await page.getByRole("listitem").getByText("New one").click();
  // Polled, because the old text may take a moment to go after the click.
  await expect.poll(() => page.getByText("the whole meeting").elements()).toEqual([]);
});

test("a second transcription that fails in part replaces the earlier text only when the user saves it", async () => {
  const reads = { cfGetConfig: async () => ({ workersAiOAuthStatus: "available" }) };
  const { meetingTranscriptSave } = openPanel({ reads });
  await page.getByRole("button", { name: "查看转写" }).click();
  await page.getByRole("button", { name: "重新转写" }).click();
  await page.getByRole("button", { name: "现在转写" }).click();
  await expect.element(page.getByText(/1 段转写失败，原来的转写文本未被替换/)).toBeVisible();
  // Checked after the message is visible, when the run has ended and an automatic save would
  // already have been made.
  expect(meetingTranscriptSave).not.toHaveBeenCalled();
  await page.getByRole("button", { name: "保存", exact: true }).click();
  // What was transcribed stays paid for.
  const content = expect.stringMatching(/^\[00:00\] half/);
  // The outer array also fixes the number of calls: one save, made by the button, and marked as
  // having gaps.
  expect(meetingTranscriptSave.mock.calls).toMatchObject([[{ content, hasGaps: true }]]);
});

test("a meeting whose transcript was cut off can be transcribed from its row", async () => {
  const reads = { cfGetConfig: async () => ({ workersAiOAuthStatus: "available" }) };
  // The entry still has a transcript, so only the partial mark can bring the plain button back.
  openPanel({ reads }, [{ ...entry, isPartlyTranscribed: true }]);
  await expect.element(page.getByText(/转写不完整/)).toBeVisible();
  // Without an exact match, the name would also fit the button for transcribing again.
  await page.getByRole("button", { name: "转写", exact: true }).click();
  await page.getByRole("button", { name: "现在转写" }).click();
  await expect.element(page.getByText(FIRST)).toBeVisible();
});

test("the row of a meeting that the host still transcribes after a reload says so until it ends", async () => {
  // The cast lets the element be replaced below by one whose work is over.
  const entries = [{ ...entry, hasTranscript: false, underWay: "transcribing" as "transcribing" | undefined }];
  const { outcome } = openPanel({}, entries);
  await expect.element(page.getByText("转写中…")).toBeVisible();
  await expect.element(page.getByRole("button", { name: "转写", exact: true })).toBeDisabled();
  await expect.element(page.getByRole("button", { name: "删除" })).toBeEnabled();
  // Changed before the outcome resolves, so the panel finds the finished entry when it reads the
  // library again.
  entries[0] = { ...entry, underWay: undefined };
  outcome.resolve({ ok: true });
  await expect.element(page.getByText("已转写")).toBeVisible();
  await expect.element(page.getByText("转写中…")).not.toBeInTheDocument();
});

test("the transcription that led to connecting Workers AI begins once that is done, without another question", async () => {
  // Receives the callback that the panel hands to the connecting dialog. Calling it later plays
  // the part of a user who has finished connecting.
  const connected = Promise.withResolvers<() => unknown>();
  const gates = {
    getSource: () => null,
    cancel() {},
    open: async (_: unknown, restore: () => unknown) => connected.resolve(restore),
  };
  // A configuration without a status counts as not connected, which sends the transcription
  // through the gate.
  openPanel({ gates, reads: { cfGetConfig: async () => ({}) } });
  await page.getByRole("button", { name: "查看转写" }).click();
  await page.getByRole("button", { name: "重新转写" }).click();
  await page.getByRole("button", { name: "现在转写" }).click();
  const resume = await connected.promise;
  // Shows that nothing was transcribed while the connection was pending.
  await expect.element(page.getByText(FIRST)).not.toBeInTheDocument();
  await resume();
  await expect.element(page.getByText(FIRST)).toBeVisible();
});

test("the question about an import waits for a user who renames a meeting, and leaves them their name", async () => {
  followInput();
  // Only these two are faked, so that the test can skip the wait for a pause in typing. Other
  // clocks and timers run on.
  vi.useFakeTimers({ toFake: ["performance", "setTimeout"] });
  onTestFinished(() => void vi.useRealTimers());
  openPanel({});
  await page.getByRole("button", { name: "重命名" }).click();
  await userEvent.keyboard("Mon");
  await importFiles([entry.name]);
  await expect.element(page.getByText(/^已导入/)).toBeVisible();
  // Typed after the import was reported. The question must not take the focus in the middle of the
  // name.
  await userEvent.keyboard("day");
  // Enough quiet time without a key for the question to appear.
  await vi.advanceTimersByTimeAsync(2500);
  await page.getByRole("button", { name: "稍后转写" }).click();
  const field = page.getByRole("textbox", { name: "重命名" });
  await expect.element(field).toHaveFocus();
  // Both halves arrived in the field, and the question and its answer left them there.
  await expect.element(field).toHaveValue("Monday");
  await userEvent.keyboard("{Escape}");
});

test("several files that were imported before Workers AI was connected are asked about in turn", async () => {
  const connected = Promise.withResolvers<() => unknown>();
  // Read afresh at each call of cfGetConfig, so changing it below connects the panel that is
  // already open.
  let workersAiOAuthStatus = "missing";
  const gates = {
    getSource: () => null,
    cancel() {},
    open: async (_: unknown, restore: () => unknown) => connected.resolve(restore),
  };
  const names = ["monday", "friday"];
  openPanel(
    { gates, reads: { cfGetConfig: async () => ({ workersAiOAuthStatus }) } },
    names.map((name) => ({ ...entry, name, meetingDir: `/meetings/${name}`, hasTranscript: false })),
  );
  await importFiles(names);
  await expect.element(page.getByRole("dialog").getByText(/monday/)).toBeVisible();
  await page.getByRole("button", { name: "现在转写" }).click();
  const resume = await connected.promise;
  // Set before resuming, because the configuration may be read again from there on.
  workersAiOAuthStatus = "available";
  await resume();
  await expect.element(page.getByText(FIRST)).toBeVisible();
  // The second file gets its own question, although the first was held up by the connection.
  await expect.element(page.getByRole("dialog").getByText(/friday/)).toBeVisible();
});
