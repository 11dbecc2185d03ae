/*
 * Turns the output of one worker, which arrives in chunks of any size, into a checked result.
 * `push` cuts the text into lines, and each line is parsed, checked against the job and the order
 * of events, and handed to the callback. `finish` comes after the last chunk and gives out the
 * joined page or the proposal. All state belongs to one call of the factory, so each job needs a
 * checker of its own.
 */
import type { ImageToUiProposal } from "../../../../shared/image-to-ui/operations.ts";
import type { ImageToUiRunRequest } from "../run-request.ts";
import { WORKER_LIMITS } from "./limits.ts";
import { type ImageToUiWorkerEvent, isJobId, parseEvent } from "./parse-event.ts";

export interface WorkerResult {
  ok: true;
  /** Empty for a proposal. */
  html: string;
  proposal?: ImageToUiProposal;
}

export type ImageToUiWorkerProtocol = ReturnType<typeof createImageToUiWorkerProtocol>;

/** Checks all that the worker of one job writes. After the first violation nothing more is accepted. */
export function createImageToUiWorkerProtocol(
  jobId: string,
  onEvent: (event: ImageToUiWorkerEvent) => void,
  operation: ImageToUiRunRequest["operation"] = "generate",
) {
  if (!isJobId(jobId)) throw new Error("ImageToUI worker jobId is required");
  // What followed the last line feed: the start of a line whose rest is yet to come.
  let partialLine = "";
  let nextSeq = 1;
  const pieces: string[] = [];
  let htmlBytes = 0;
  let proposal: ImageToUiProposal | undefined;
  let isReady = false;
  let isCompleted = false;
  let hasFailed = false;

  function accept(line: string): void {
    if (isCompleted) throw new Error("events after done are not allowed");
    if (line === "") throw new Error("blank frame");
    // The 1 stands for the line feed that the split took away.
    if (Buffer.byteLength(line) + 1 > WORKER_LIMITS.frame) throw new Error("frame too large");
    const event = parseEvent(line);
    if (event.jobId !== jobId) throw new Error("jobId mismatch");
    if (event.seq !== nextSeq) throw new Error("duplicate or out-of-order sequence");
    nextSeq += 1;
    if (event.kind === "ready" && isReady) throw new Error("duplicate ready event");
    if (event.kind !== "ready" && !isReady) throw new Error("ready event required first");
    // Only a first "ready" or an event after it gets this far.
    isReady = true;

    if (event.kind === "artifact") {
      if (operation !== "generate") throw new Error("unexpected artifact");
      pieces.push(event.html);
      htmlBytes += Buffer.byteLength(event.html);
      if (htmlBytes > WORKER_LIMITS.html) throw new Error("HTML artifact too large");
    }
    if (event.kind === "proposal") {
      if (operation !== "revise-prompt" || proposal) throw new Error("unexpected proposal");
      proposal = event.proposal;
    }
    // The caller learns from an error event why the job fails, so it hears of it before the check fails.
    onEvent(event);
    if (event.kind === "error") throw new Error(`worker error: ${event.code}`);
    if (event.kind === "done") {
      if (!hasResult()) throw new Error("done requires valid artifact");
      isCompleted = true;
    }
  }

  // Looks at the joined text because a tag may be split between two pieces, such as "<ht" and
  // "ml>". Only the presence of both tags is checked, not what stands between them.
  function hasResult(): boolean {
    if (operation === "revise-prompt") return proposal !== undefined;
    const html = pieces.join("");
    return /<html\b/i.test(html) && /<\/html\s*>/i.test(html);
  }

  /** Lets the work fail only once. */
  function guarded<Result>(work: () => Result): Result {
    if (hasFailed) throw new Error("protocol is already failed");
    try {
      return work();
    } catch (error) {
      hasFailed = true;
      throw error;
    }
  }

  return {
    push(chunk: string): void {
      guarded(() => {
        // With `{"a` held back, the chunk `":1}` plus a line feed and `{` gives the line `{"a":1}`
        // and leaves `{` for the next call.
        const lines = (partialLine + chunk).split("\n");
        partialLine = lines.pop() ?? "";
        // Lines before a bad one have already reached the callback when the bad one throws.
        for (const line of lines) accept(line.replace(/\r$/, ""));
        // Without this, a worker that never ends its line would make the held text grow without
        // bound.
        if (Buffer.byteLength(partialLine) <= WORKER_LIMITS.frame) return;
        partialLine = "";
        throw new Error("partial frame too large");
      });
    },
    /** Returns what the worker has made, once it has exited. */
    finish(exitCode: number): WorkerResult {
      return guarded(() => {
        if (partialLine !== "") throw new Error("incomplete final frame");
        // Both are needed: a worker may report "done" and still exit with an error.
        if (exitCode !== 0 || !isCompleted) throw new Error("worker did not complete successfully");
        // The page is empty for a proposal, as artifacts are refused in that operation.
        return { ok: true, html: pieces.join(""), ...(proposal && { proposal }) };
      });
    },
  };
}
