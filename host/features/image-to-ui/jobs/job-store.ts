/*
 * Keeps a short list of job statuses in memory and mirrors it in a JSON file under the given root.
 * The constructor reads the file once, turns jobs that were still live into interrupted ones and
 * writes that back; later questions are answered from memory. An upsert checks the status, reduces
 * it to the stored fields, writes the whole list and only then replaces the one in memory. Text
 * from disk passes through the same check and reduction, so both ways in obey the same rules.
 */
import { lstatSync, mkdirSync, readFileSync } from "node:fs";
import { join } from "node:path";
import { IMAGE_TO_UI_CODES, IMAGE_TO_UI_PHASES, type ImageToUiJobStatus } from "../../../../shared/image-to-ui/jobs.ts";
import { isOneOf, isRecord, isSafeInteger } from "../../../../shared/rules.ts";
import { writeFileAtomicSync } from "../../../core/storage/atomic-file.ts";
import { setAside } from "../../../core/storage/damaged-files.ts";
import { ImageToUiError } from "../failure.ts";
import { isImageToUiId } from "../ids.ts";
import { checkImageToUiPath } from "../projects/path-guard.ts";

const fileName = "jobs.json";
const MAX_JOBS = 50;
/**
 * Compared with the file's size before it is read, so an oversized file is never loaded. Longer
 * stored statuses need a look at this limit too: 50 full ones must stay below it.
 */
const MAX_BYTES = 64 * 1024;

const isPhase = isOneOf(IMAGE_TO_UI_PHASES);
const isCode = isOneOf(IMAGE_TO_UI_CODES);

export const isLive = ({ phase }: Pick<ImageToUiJobStatus, "phase">) => phase === "queued" || phase === "running";

/** Remembers how the last jobs went, the oldest first. */
export class ImageToUiJobs {
  readonly #root: string;
  readonly #path: string;
  #jobs: ImageToUiJobStatus[];
  /** The jobs that the last run of the application left in the middle. */
  readonly interrupted: readonly ImageToUiJobStatus[];

  constructor(root: string) {
    this.#root = root;
    this.#path = join(root, fileName);
    mkdirSync(root, { recursive: true });
    const stored = this.#read();
    // Only a live job becomes a new object. The next line finds the interrupted ones by that
    // difference in identity, so copying the others here would report them all.
    this.#jobs = stored.map((job) => (isLive(job) ? { ...job, phase: "interrupted" } : job));
    this.interrupted = this.#jobs.filter((job, index) => job !== stored[index]);
    // Without this write the following start would find the same jobs live and report them again.
    if (this.interrupted.length > 0) this.#write(this.#jobs);
  }

  async get(jobId: string): Promise<ImageToUiJobStatus | undefined> {
    return this.#jobs.find((job) => job.jobId === jobId);
  }

  /** The job that was created last. */
  async latest(): Promise<ImageToUiJobStatus | undefined> {
    // An update keeps a job's place in the list, so this isn't necessarily the job that changed
    // last.
    return this.#jobs.at(-1);
  }

  async all(): Promise<ImageToUiJobStatus[]> {
    // A copy of the list, so a caller's sorting or removing doesn't reach the stored order. The
    // statuses in it are shared.
    return [...this.#jobs];
  }

  has(jobId: string): boolean {
    return this.#jobs.some((job) => job.jobId === jobId);
  }

  async upsert(status: ImageToUiJobStatus): Promise<ImageToUiJobStatus> {
    if (!valid(status)) throw storageError("Invalid job status");
    const job = project(status);
    // A known job is replaced where it stands. Only a new one is appended, and only then can the
    // oldest fall out: with 50 stored, the 51st pushes out the first, even if that one is still
    // live.
    const jobs = this.has(job.jobId)
      ? this.#jobs.map((known) => (known.jobId === job.jobId ? job : known))
      : [...this.#jobs, job].slice(-MAX_JOBS);
    // The file goes first: if writing throws, memory still holds the old list and both agree.
    // Nothing is awaited between reading the list and replacing it, so two upserts can't overwrite
    // each other's job.
    this.#write(jobs);
    this.#jobs = jobs;
    return job;
  }

  #read(): ImageToUiJobStatus[] {
    checkImageToUiPath(this.#root, this.#path);
    // lstat doesn't follow a symbolic link, so a link in the file's place fails the isFile check
    // below instead of being read. A file that is absent is simply an empty list.
    const found = lstatSync(this.#path, { throwIfNoEntry: false });
    if (!found) return [];
    if (!found.isFile()) throw storageError("Invalid jobs file");
    try {
      // A file that is too large is treated like one that can't be parsed: both give null and are
      // set aside. An error while reading or setting aside becomes a storage_error instead.
      const jobs = found.size > MAX_BYTES ? null : parseJobs(readFileSync(this.#path, "utf8"));
      if (jobs) return jobs;
      // The list only tells how jobs went: without it the next one can run all the same.
      setAside(this.#path);
      return [];
    } catch (cause) {
      throw storageError("The jobs file could not be read", cause);
    }
  }

  #write(jobs: readonly ImageToUiJobStatus[]): void {
    checkImageToUiPath(this.#root, this.#path);
    const found = lstatSync(this.#path, { throwIfNoEntry: false });
    if (found && !found.isFile()) throw storageError("Invalid jobs file");
    try {
      // The mode lets only the file's owner read and write it.
      writeFileAtomicSync(this.#path, `${JSON.stringify(jobs)}\n`, { mode: 0o600 });
    } catch (cause) {
      throw storageError("The jobs file could not be written", cause);
    }
  }
}

/** Null for a text that is no list of jobs. */
function parseJobs(text: string): ImageToUiJobStatus[] | null {
  try {
    const jobs: unknown = JSON.parse(text);
    // One bad entry makes the whole list null, as does a list of more than 50.
    return Array.isArray(jobs) && jobs.length <= MAX_JOBS && jobs.every(valid) ? jobs.map(project) : null;
  } catch {
    return null;
  }
}

function valid(status: unknown): status is ImageToUiJobStatus {
  if (!isRecord(status)) return false;
  const { jobId, phase, progress, documentId, revisionId, errorCode, requestedVariants, completedVariants } = status;
  const isAbsentOr = (value: unknown, isValid: (value: unknown) => boolean) => value === undefined || isValid(value);
  // The upper limit depends on the same status: with requestedVariants 2 the count may be 0, 1 or
  // 2, and without it 0 or 1.
  const isVariantCount = (most: number) => (value: unknown) => isSafeInteger(value) && value >= 0 && value <= most;
  return (
    isImageToUiId(jobId) &&
    isPhase(phase) &&
    Number.isFinite(progress) &&
    (progress as number) >= 0 &&
    (progress as number) <= 1 &&
    isAbsentOr(documentId, isImageToUiId) &&
    isAbsentOr(revisionId, isImageToUiId) &&
    isAbsentOr(errorCode, isCode) &&
    isAbsentOr(requestedVariants, isOneOf<unknown>([1, 2])) &&
    isAbsentOr(completedVariants, isVariantCount((requestedVariants as number | undefined) ?? 1))
  );
}

/** What is stored of a status, which may say more while its job runs. */
function project(status: ImageToUiJobStatus): ImageToUiJobStatus {
  // Picks fields by name, so a new field of the status is lost on storing until it is added here
  // and in the check above. A completedVariants without requestedVariants is dropped.
  const { jobId, phase, progress, documentId, revisionId, errorCode, requestedVariants, completedVariants } = status;
  return {
    jobId,
    phase,
    progress,
    ...(documentId && { documentId }),
    ...(revisionId && { revisionId }),
    ...(errorCode && { errorCode }),
    ...(requestedVariants && { requestedVariants, completedVariants: completedVariants ?? 0 }),
  };
}

const storageError = (message: string, cause?: unknown) => new ImageToUiError("storage_error", message, { cause });
