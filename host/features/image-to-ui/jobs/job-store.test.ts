/*
 * Checks the job list as it survives restarts on disk, and the binding of a drawn rectangle to its
 * page. A restart is played by a second ImageToUiJobs on the same folder, since an instance reads
 * the file only when it is built. Each test has a folder of its own, so no list leaks into another
 * test.
 */
import { readdirSync, readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { expect, test } from "vitest";
import type { ImageToUiJobStatus } from "../../../../shared/image-to-ui/jobs.ts";
import { createTestFolder } from "../../../test-folder.fixture.ts";
import { ImageToUiJobs } from "./job-store.ts";
import { bindImageToUiSelection } from "./selection.ts";

/**
 * Pads the index to the twelve digits of a UUID's last group: idOf(2) ends in 000000000002. The
 * fixed 4 and 8 keep the result within the pattern of ids.ts.
 */
const idOf = (index: number) => `00000000-0000-4000-8000-${String(index).padStart(12, "0")}`;
const job = (index: number, change: Partial<ImageToUiJobStatus> = {}): ImageToUiJobStatus => ({
  jobId: idOf(index),
  phase: "succeeded",
  progress: 1,
  ...change,
});

test("the next start finds a running job interrupted, and tells it only once", async () => {
  const folder = createTestFolder();
  const jobs = new ImageToUiJobs(folder);
  await jobs.upsert(job(1, { phase: "running", progress: 0.4, requestedVariants: 2 }));
  await jobs.upsert(job(2));
  await jobs.upsert(job(1, { phase: "running", progress: 0.5, requestedVariants: 2 }));
  // The second status of job 1 replaced the first in its place, so job 2 is still the last one
  // created.
  expect(await jobs.latest()).toEqual(job(2));

  // The count of completed variants was never given: storing fills in 0 as soon as
  // requestedVariants is set.
  const interrupted = job(1, { phase: "interrupted", progress: 0.5, requestedVariants: 2, completedVariants: 0 });
  const next = new ImageToUiJobs(folder);
  expect(next.interrupted).toEqual([interrupted]);
  expect(await next.all()).toEqual([interrupted, job(2)]);
  // The start before this one has already written the new phase to disk, so no live job is left to
  // report.
  expect(new ImageToUiJobs(folder).interrupted).toEqual([]);
});

test("the oldest jobs are forgotten, and the fullest list can be read again", async () => {
  const folder = createTestFolder();
  const jobs = new ImageToUiJobs(folder);
  const full = {
    documentId: idOf(1),
    revisionId: idOf(2),
    errorCode: "provider_interrupted",
    requestedVariants: 2,
  } as const;
  for (let index = 0; index < 52; index += 1) await jobs.upsert(job(index, full));
  const stored = await new ImageToUiJobs(folder).all();
  // Indexes 0 to 51 make 52 jobs; the limit of 50 drops 0 and 1.
  expect([stored.length, stored[0]?.jobId]).toEqual([50, idOf(2)]);
});

test("an impossible status is refused, and a damaged file makes way for the next job", async () => {
  const folder = createTestFolder();
  const jobs = new ImageToUiJobs(folder);
  // Without requestedVariants the most that may be completed is 1, so 2 is refused.
  await expect(jobs.upsert(job(1, { completedVariants: 2 }))).rejects.toMatchObject({ code: "storage_error" });
  // This is valid JSON, but its entry has no id or phase, which condemns the whole file.
  writeFileSync(join(folder, "jobs.json"), "[{}]");
  await new ImageToUiJobs(folder).upsert(job(1));
  expect(await new ImageToUiJobs(folder).all()).toEqual([job(1)]);
  const [aside = ""] = readdirSync(folder).filter((name) => name.startsWith("jobs.json.corrupt-"));
  expect(readFileSync(join(folder, aside), "utf8")).toBe("[{}]");
});

// The rectangle starts at x = 90, so a width of 300 ends exactly on the edge at 390, and 301
// passes it. In the last case it would fit, but 1280 by 800 is no viewport of a capture.
test.each([
  [{ width: 390, height: 844 }, 300, true],
  [{ width: 390, height: 844 }, 301, false],
  [{ width: 1280, height: 800 }, 300, false],
])("a rectangle on %o that is %i wide", (viewport, width, isValid) => {
  const request = { documentId: idOf(1), revisionId: idOf(2), viewport, rect: { x: 90, y: 0, width, height: 10 } };
  const bind = () => bindImageToUiSelection(request, "<html>");
  if (isValid) expect(bind()).toMatchObject({ ...request, contentHash: expect.stringMatching(/^[0-9a-f]{64}$/) });
  else expect(bind).toThrow(expect.objectContaining({ code: "invalid_request" }));
});
