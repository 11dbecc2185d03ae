/*
 * Tests how a meeting's transcript becomes a summary in a knowledge vault, and what later edits,
 * renames, filings, deletions and failures do to it. Most tests take a temporary vault from
 * openVault, run its summarize with a scripted `complete` in place of the model, and then look at
 * the source manifest, the stored files or the summary read back. Where a script records its
 * questions, their order shows which answers were reused from an earlier run.
 */
import { readdirSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { expect, test, vi } from "vitest";
import type { MeetingLibraryEntry } from "../../../shared/meetings/records.ts";
import { createTestFolder } from "../../test-folder.fixture.ts";
import { createTestHost } from "../../test-host.fixture.ts";
import { readSourceManifest, updateSourceManifest } from "../knowledge/sources/source-manifest.ts";
import { enrichLibraryEntries } from "./library/knowledge-facts.ts";
import { importMeeting, succeeded } from "./meetings.fixture.ts";
import { planSummaryChunks } from "./summary/chunks.ts";
import { type SummaryInput, summarizeMeetingToSource } from "./summary/summarize-meeting.ts";
import {
  forgetMeetingSummary,
  readMeetingSummarySource,
  renameMeetingSummary,
  saveMeetingSummarySource,
} from "./summary/summary-file.ts";
import { hasTranscriptGaps } from "./transcription/kept-speech.ts";
import { renderTranscriptMarkdown } from "./transcription/transcript-markdown.ts";

/**
 * The transcript has three lines of three characters, so a chunkChars of 3 makes three parts.
 * `changes` is spread last and can replace any of the defaults, `complete` included.
 */
function openVault() {
  const vaultDir = createTestFolder();
  const meeting = {
    meetingDir: "/meetings/周会",
    meetingName: "周会",
    startedAt: "2025-03-13T23:30:05.000Z",
    transcript: "aaa\nbbb\nccc",
  };
  return {
    vaultDir,
    summarize: (changes: Partial<SummaryInput> = {}) =>
      summarizeMeetingToSource({ vaultDir, ...meeting, complete: async () => "## 会议主题\n上线", ...changes }),
    sources: async () => (await readSourceManifest(vaultDir)).sources,
  };
}

// The limit is 4 characters, newlines included: "ab\nc" has 4 and stays whole, "ab\ncd" has 5 and
// splits, losing the newline. A line of ten digits is cut into 4, 4 and 2, and its rest isn't
// joined with the line after it.
test.each([
  ["ab\nc", ["ab\nc"]],
  ["ab\ncd", ["ab", "cd"]],
  ["a\n0123456789\nb", ["a", "0123", "4567", "89", "b"]],
])("%j is cut between lines", (transcript, chunks) => {
  expect(planSummaryChunks(transcript, 4)).toEqual(chunks);
});

// Only a real date standing alone counts, apart from white space around it. February 30 and a date
// inside a sentence fall back to the start, 23:30 UTC on March 13, which is 07:30 on March 14 in
// Shanghai.
test.each([
  [" 2024-03-05\n", "20240305"],
  ["2024-02-30", "20250314"],
  ["是 2024-03-05", "20250314"],
])("the date answer %j dates the article %s, in the user's own time", async (answer, day) => {
  vi.stubEnv("TZ", "Asia/Shanghai");
  const { suggestedArticleId } = await openVault().summarize({ complete: async () => answer });
  expect(suggestedArticleId).toBe(`50_Meetings/${day}-周会`);
});

// English words within Chinese speech don't change its language, and Japanese gets the English
// headings.
test.each([
  ["会议照常。请大家 review 这个 PR，deadline 是周五。", "## 会议主题"],
  ["We ship on Friday. Ann writes the notes.", "## Topic"],
  ["金曜日にリリースします。田中さんがメモを書きます。", "## Topic"],
])("the summary of %j is asked for in the meeting's language", async (said, heading) => {
  const facts = { startedAt: "", durationMs: 0, sizeBytes: 0, mimeType: "", segments: [] };
  // The failure note is Chinese in each row, so this also checks that the note doesn't decide the
  // language.
  const transcript = renderTranscriptMarkdown([{ text: said, startOffsetMs: 0 }], facts, "第 2 段起转写失败");
  const complete = vi.fn(async () => "summary");
  await openVault().summarize({ transcript, complete });
  expect(complete).toHaveBeenCalledWith(expect.stringContaining(heading), expect.objectContaining({ phase: "part" }));
});

test("minutes of a transcript with gaps say so, and count as outdated once it is completed", async () => {
  const host = createTestHost();
  const { knowledgeBaseVaultDir: vaultDir, meetingLibrary: library } = host;
  const { meetingDir, name: meetingName } = await importMeeting(host);
  succeeded(await library.saveTranscript({ meetingDir, content: "[00:00] （该片段转写失败）\nDone.", hasGaps: true }));
  const transcript = succeeded(await library.readTranscript({ meetingDir })).content;
  const { sourceId, content } = await summarizeMeetingToSource({
    ...{ vaultDir, meetingDir, meetingName, startedAt: "", transcript, hasGaps: hasTranscriptGaps(meetingDir) },
    complete: async () => "## Topic",
  });
  expect(content).toMatch(/^> ⚠ Some of the recording .*\n\n## Topic$/);
  const lack = async () => succeeded(await readMeetingSummarySource(vaultDir, sourceId)).lack;
  expect(await lack()).toBe("untranscribed");
  // Saved without hasGaps, the transcript counts as complete, so what the summary lacks changes
  // from missing speech to a newer transcript.
  succeeded(await library.saveTranscript({ meetingDir, content: "[00:00] Ann\nDone." }));
  expect(await lack()).toBe("newer_transcript");
});

test("a meeting whose new summary isn't filed yet still counts as filed, and as one to file again", async () => {
  const { vaultDir, summarize, sources } = openVault();
  const { sourceId } = await summarize({ transcript: "earlier" });
  writeFileSync(join(vaultDir, "minutes.md"), "");
  await updateSourceManifest(vaultDir, ([first]) => [{ ...first!, promotedArticleId: "minutes" }]);
  const again = await summarize({ previousSourceId: sourceId });
  // The entry itself says it isn't imported, so a true below has to come from the manifest and the
  // article file.
  const entry = { name: "周会", sourceId: again.sourceId, kbImported: false } as MeetingLibraryEntry;
  const facts = async () => enrichLibraryEntries(vaultDir, [entry], await sources())[0];
  expect(await facts()).toMatchObject({ kbImported: true, promotedArticleId: null, needsReimport: true });
  rmSync(join(vaultDir, "minutes.md"));
  expect(await facts()).toMatchObject({ kbImported: false, needsReimport: false });
});

test("a failed run keeps the good summary, and the next one asks only for what is missing", async () => {
  const { vaultDir, summarize, sources } = openVault();
  const { sourceId } = await summarize({ transcript: "earlier" });
  await saveMeetingSummarySource(vaultDir, { sourceId, content: "# 我的标题\n\n改过的总结 \n" });
  const asked: string[] = [];
  const complete: SummaryInput["complete"] = async (_, stage) => {
    asked.push(stage.phase === "part" ? String(stage.index) : stage.phase);
    // Fails the second question of the first run, and any question for a date.
    if (asked.length === 2 || stage.phase === "date") throw new Error("超时");
    return "总结";
  };

  await expect(summarize({ chunkChars: 3, complete })).rejects.toThrow("超时。原文已留档，可重试。");
  // The page asks before a new summary replaces such a one.
  const edited = { content: "# 我的标题\n\n改过的总结", isEdited: true };
  expect(await readMeetingSummarySource(vaultDir, sourceId)).toMatchObject(edited);
  const next = await summarize({ chunkChars: 3, complete });
  // The first run asks for parts 1 and 2 and fails on 2. The second begins at 2, as the answer for
  // part 1 was kept, and the failing date question at its end doesn't make it fail.
  expect(asked).toEqual(["1", "2", "2", "3", "merge", "date"]);
  expect(await sources()).toMatchObject([{ sourceId: next.sourceId, status: "ready" }]);
  expect(await readMeetingSummarySource(vaultDir, next.sourceId)).toMatchObject({ isEdited: false });
  for (const folder of ["normalized", "originals"]) {
    expect(readdirSync(join(vaultDir, ".sources", folder))).toEqual([`${next.sourceId}.md`]);
  }
});

test("a summary that the user edits while a new one is written stays, and the new one is paid for once", async () => {
  const { vaultDir, summarize, sources } = openVault();
  const { sourceId } = await summarize({ transcript: "earlier" });
  const asked: string[] = [];
  const complete: SummaryInput["complete"] = async (_, { phase }) => {
    asked.push(phase);
    // The edit lands between the start of the run and the filing of its result, which is what
    // makes the run refuse to overwrite it.
    if (phase === "part") await saveMeetingSummarySource(vaultDir, { sourceId, content: "李四负责" });
    return "新的总结";
  };
  await expect(summarize({ complete })).rejects.toThrow("已保留修改后的内容");
  expect(await readMeetingSummarySource(vaultDir, sourceId)).toMatchObject({ content: "李四负责", isEdited: true });
  expect(await summarize({ complete })).toMatchObject({ content: "新的总结" });
  // The first part and date belong to the first run. The second run has the summary text already
  // and asks for the date alone.
  expect([asked, await sources()]).toMatchObject([["part", "date", "date"], [{ status: "ready" }]]);
});

test("a summary goes by the new name of its meeting until it is filed", async () => {
  const { vaultDir, summarize, sources } = openVault();
  // The same answer serves as summary and as date, which fixes the day in the article id whatever
  // the time zone.
  const { sourceId } = await summarize({ complete: async () => "2025-03-14" });
  await saveMeetingSummarySource(vaultDir, { sourceId, content: "改过的总结" });
  await renameMeetingSummary(vaultDir, "/meetings/周会", { meetingDir: "/meetings/发布会", name: "发布会" });
  const named = { originalName: "发布会", suggestedArticleId: "50_Meetings/20250314-发布会" };
  expect(await sources()).toMatchObject([{ ...named, originalPath: "/meetings/发布会" }]);
  const kept = { content: "改过的总结", isEdited: true };
  expect(await readMeetingSummarySource(vaultDir, sourceId)).toMatchObject(kept);
  const file = join(vaultDir, ".sources", "normalized", `${sourceId}.md`);
  expect(readFileSync(file, "utf8")).toContain("# 发布会\n");
});

test("a new meeting leaves the filed minutes of an earlier one of the same name alone", async () => {
  const { vaultDir, summarize, sources } = openVault();
  const { sourceId } = await summarize({ transcript: "last week" });
  writeFileSync(join(vaultDir, "minutes.md"), "");
  await updateSourceManifest(vaultDir, ([first]) => [{ ...first!, promotedArticleId: "minutes" }]);
  // No previousSourceId is given, so this becomes a new source despite the same folder and name,
  // and it doesn't inherit the article.
  await summarize();
  expect(await sources()).toMatchObject([{ sourceId, promotedArticleId: "minutes" }, { previousArticleId: null }]);
});

test("a deleted meeting leaves neither its transcript nor minutes that could still be filed", async () => {
  const { vaultDir, summarize, sources } = openVault();
  await summarize();
  // Renamed first, to show that the summary is found by its present folder and not by the one it
  // was made under.
  await renameMeetingSummary(vaultDir, "/meetings/周会", { meetingDir: "/meetings/发布会", name: "发布会" });
  await forgetMeetingSummary(vaultDir, "/meetings/发布会");
  expect(await sources()).toEqual([]);
  for (const folder of ["normalized", "originals"]) expect(readdirSync(join(vaultDir, ".sources", folder))).toEqual([]);
});

test("a source that is added while the model works stays in the manifest", async () => {
  const { summarize, sources } = openVault();
  await summarize({
    // The inner run files its source while the outer one still waits for its answer, so "other"
    // comes first in the manifest.
    complete: async () => (await summarize({ meetingDir: "/meetings/other", meetingName: "other" })).content,
  });
  expect((await sources()).map(({ originalName }) => originalName)).toEqual(["other", "周会"]);
});
