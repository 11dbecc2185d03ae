/*
 * Tests the export of a drama episode with real ffmpeg and ffprobe runs on small synthetic videos,
 * so both tools must be on the path. A helper compiles a project, films one take for each shot and
 * archives the takes with their digests; the tests then damage files, change the choice of takes
 * or take the tools away, and look at the film or the error. The last test needs no media and
 * checks the subtitle and project file texts alone.
 */
import { execFileSync, spawnSync } from "node:child_process";
import { appendFileSync, readFileSync, statSync, truncateSync } from "node:fs";
import { join } from "node:path";
import { expect, test } from "vitest";
import type { DramaGenerationAttempt, DramaProjectDocument } from "../../../../shared/drama/project-records.ts";
import { hashFileSync } from "../../../core/storage/file-digest.ts";
import { createTestFolder } from "../../../test-folder.fixture.ts";
import { createTestHost } from "../../../test-host.fixture.ts";
import { archiveDramaGenerationAttempts } from "../cut/archive-takes.ts";
import { compilePromptCorvantaDramaProject } from "../projects/compile-project.ts";
import { type DramaExport, exportPromptCorvantaDramaDelivery } from "./export-film.ts";
import { buildDramaFcpxml } from "./fcpxml.ts";
import { probe } from "./media-commands.ts";
import { buildSubtitles } from "./subtitles.ts";

const tone = ["-f", "lavfi", "-i", "sine=frequency=440:duration=5"];
const picture = (size: string, rate: number, seconds: number) => [
  ...["-f", "lavfi", "-i", `testsrc=size=${size}:rate=${rate}:duration=${seconds}`],
];

/** A project whose shots have one take each, made by ffmpeg from these arguments. */
function filmedProject(takes: string[][]) {
  const folder = createTestFolder();
  const project: DramaProjectDocument = compilePromptCorvantaDramaProject({
    brief: "雨夜里，邮差送出最后一封信。",
    durationMs: 5_000,
  });
  // The tests count on this brief giving three shots of 5 seconds, so each passes three argument
  // lists.
  const attempts = project.shots.map(({ id: shotId }, index): DramaGenerationAttempt => {
    const outputUri = join(folder, `take-${index}.mp4`);
    execFileSync("ffmpeg", ["-v", "error", ...takes[index]!, "-preset", "ultrafast", outputUri]);
    return {
      ...{ id: `attempt-${index}`, shotId, provider: "velmora", status: "succeeded", createdAt: "2026-01-01" },
      ...{ outputUri, jobId: null, errorMessage: null, takeId: null },
    };
  });
  // Archiving hashes the files as they are now and names the takes take-attempt-0 and so on. A
  // file changed after this no longer matches its take.
  const archived = archiveDramaGenerationAttempts({ attempts, shots: project.shots });
  Object.assign(project, { generationAttempts: archived.attempts, takes: archived.takes });
  // The line breaks are of the Windows kind and enclose an empty line, which would end the cue
  // early in a subtitle file. The expected text has neither.
  Object.assign(project.shots[1]!, { subtitle: "这封信\r\n\r\n是写给你的。" });
  const request: DramaExport = {
    ...{ project, episodeId: project.episodes[0]!.id, storageRoot: folder, deliveryId: "delivery-one" },
    ...{ ffmpegPath: "ffmpeg", ffprobePath: "ffprobe" },
  };
  return { project, request, attempts };
}

test("takes of every kind give a film that is as long as its cut, to the frame, and it is made once", async () => {
  // The first take has 10-bit colour and no sound. The second has an uneven frame rate, since only
  // every third frame is kept, and its picture is shorter than the shot. The third has twice the
  // film's frame rate and runs 2 seconds too long.
  const { request } = filmedProject([
    [...picture("320x180", 24, 5), "-pix_fmt", "yuv420p10le"],
    [...picture("180x320", 30, 3.4), ...tone, "-vf", "select='not(mod(n,3))'", "-fps_mode", "vfr"],
    [...picture("180x180", 60, 7), ...tone],
  ]);
  const { outputDirectory, manifest, project } = await exportPromptCorvantaDramaDelivery(request);
  const film = await probe("ffprobe", join(outputDirectory, "final.mp4"));
  // Three shots of 5 seconds at 30 frames per second make 450 frames. The film has sound although
  // its first take has none.
  expect(film).toMatchObject({ width: 720, height: 1280, frames: 450, fps: 30, hasAudio: true });
  expect(project.delivery).toMatchObject({ status: "delivered", outputUri: join(outputDirectory, "final.mp4") });
  const subtitles = readFileSync(join(outputDirectory, "final.srt"), "utf8");
  // The only cue belongs to the second shot, hence 5 to 10 seconds, yet it is numbered 1.
  expect(subtitles).toBe("1\n00:00:05,000 --> 00:00:10,000\n这封信\n是写给你的。\n");
  expect(manifest).toMatchObject({ durationFrames: 450, artifacts: [{ kind: "mp4" }, { kind: "srt" }, {}] });

  // With tools that can't be started, the export can succeed only by taking the film that is
  // already there.
  const withoutTools = { ...request, ffmpegPath: "/nowhere", ffprobePath: "/nowhere" };
  expect((await exportPromptCorvantaDramaDelivery(withoutTools)).manifest).toEqual(manifest);
  // One added byte makes the stored film unfit for reuse. The export then tries to make it again
  // and fails on the absent tools.
  appendFileSync(join(outputDirectory, "final.srt"), " ");
  await expect(exportPromptCorvantaDramaDelivery(withoutTools)).rejects.toThrow("Media command failed");
});

test("sound that begins later than the picture stays where it was", async () => {
  // The offset applies to the input after it, so the tone runs from 1.5 to 5 seconds.
  const late = ["-itsoffset", "1.5", "-f", "lavfi", "-i", "sine=duration=3.5"];
  const { request } = filmedProject([[...picture("64x64", 30, 5), ...late], ...Array(2).fill(picture("64x64", 30, 5))]);
  const { outputDirectory } = await exportPromptCorvantaDramaDelivery(request);
  // The filter reports stretches of at least half a second below -50 dB, and it writes them to
  // stderr. The first silence_end is the moment the tone begins.
  const listen = ["-i", join(outputDirectory, "final.mp4"), "-af", "silencedetect=n=-50dB:d=0.5", "-f", "null", "-"];
  const silences = spawnSync("ffmpeg", listen, { encoding: "utf8" }).stderr.match(/(?<=silence_end: )[\d.]+/)!;
  expect(Number(silences[0])).toBeCloseTo(1.5, 1);
});

test("a take that can't be used names its shot, and an empty choice is no choice of the newest takes", async () => {
  const { request, project, attempts } = filmedProject(Array(3).fill(picture("64x64", 10, 1)));
  const [first, second] = project.shots;
  const chosen = (selectedTakeIds: string[]) => exportPromptCorvantaDramaDelivery({ ...request, selectedTakeIds });
  // An empty list is taken as a choice that lacks the first shot. Leaving selectedTakeIds out, as
  // further down, falls back to the takes the project has.
  await expect(chosen([])).rejects.toThrow(`missing ${first!.id}`);
  await expect(chosen(["take-attempt-0", "take-attempt-0"])).rejects.toThrow("Duplicate selected take IDs");
  appendFileSync(attempts[1]!.outputUri!, "edited");
  await expect(exportPromptCorvantaDramaDelivery(request)).rejects.toThrow(
    `镜头 2（${second!.id}）：Take take-attempt-1 source sha256 hash mismatch`,
  );
});

test("a take whose file was cut off is refused, not filmed as far as it goes", async () => {
  // Faststart puts the index at the front of the file, so half of it still opens as a video and
  // only the later picture data is gone.
  const whole = [...picture("320x180", 30, 5), "-movflags", "+faststart"];
  const { request, project, attempts } = filmedProject(Array(3).fill(whole));
  const path = attempts[1]!.outputUri!;
  truncateSync(path, statSync(path).size / 2);
  // The digest of the shortened file is recorded, so the hash check passes and the refusal has to
  // come from the media itself.
  project.takes![1]!.sha256 = hashFileSync(path).sha256;
  await expect(exportPromptCorvantaDramaDelivery(request)).rejects.toThrow(`镜头 2（${project.shots[1]!.id}）`);
});

test("another take that is chosen while the film is made stays chosen, and the film isn't called the newest", async () => {
  const { project } = filmedProject(Array(3).fill(picture("64x64", 10, 1)));
  // A second take of the first shot, with the same file under another id. It gets an attempt of
  // its own that refers to it.
  const next = { ...project.takes![0]!, id: "take-next", generationAttemptId: "next" };
  project.generationAttempts.push({ ...project.generationAttempts[0]!, id: "next", takeId: next.id });
  project.takes!.push(next);
  // Finds the first take of each shot, which is the original one, as the new take was pushed to
  // the end.
  const takeIds = project.shots.map(({ id }) => project.takes!.find(({ shotId }) => shotId === id)!.id);
  const save = { projectId: project.id, shots: [], episodeId: project.episodes[0]!.id };
  const host = createTestHost(undefined, {
    async dramaMediaTools() {
      // The delivery waits for its tools, so this save lands while it is under way. The copy made
      // by with() changes the first shot only and leaves takeIds as the delivery was given it.
      host.savePromptCorvantaDramaProject({ ...save, selectedTakeIds: takeIds.with(0, next.id) });
      return { ffmpegPath: "ffmpeg", ffprobePath: "ffprobe" };
    },
  });
  host.promptCorvantaDramaProjects.projects.push(project);
  host.savePromptCorvantaDramaProject({ ...save, selectedTakeIds: takeIds });
  const made = await host.preparePromptCorvantaDramaDelivery({ projectId: project.id, selectedTakeIds: takeIds });
  // The film is kept and reachable, but the status stays draft because the cut now holds another
  // take.
  expect(made.project.delivery).toMatchObject({ status: "draft", outputUri: expect.any(String) });
  expect(made.project.timeline.clips![0]).toMatchObject({ takeId: next.id });
});

test("texts reach the subtitles and the project file whole", () => {
  // 111705 frames at 30 per second are 3723.5 seconds, or 1 hour, 2 minutes and 3.5 seconds, so
  // hours and milliseconds are both tested.
  const clip = { shotId: "a", takeId: "b", startFrame: 0, durationFrames: 111_705, endFrame: 111_705 };
  const timeline = { id: "t", episodeIds: [], durationMs: 0, fps: 30, durationFrames: 111_705, clips: [clip] };
  expect(buildSubtitles([{ subtitle: " 完 " }], timeline)).toBe("1\n00:00:00,000 --> 01:02:03,500\n完\n");
  // A subtitle of spaces alone makes no cue, which leaves the file empty.
  expect(buildSubtitles([{ subtitle: "  " }], timeline)).toBe("");
  // The title holds the characters that XML reserves, and they must come out escaped inside the
  // attribute.
  const xml = buildDramaFcpxml({ title: `A & "B" <C>`, ratio: "16:9", timeline }, ["media/001.mov"]);
  expect(xml).toContain('<project name="A &amp; &quot;B&quot; &lt;C&gt;">');
  expect(xml).toContain('frameDuration="1/30s" width="1280" height="720"/>');
  expect(xml).toContain('src="media/001.mov" suggestedFilename="001.mov"/></asset>');
});
