/*
 * Carries one job from request to outcome: it starts a worker, writes the request as a single
 * line, passes the output through the protocol checker and has preview and picture requests
 * answered along the way. Faults found in the callbacks can't be thrown to the caller, so `fail`
 * rejects a promise that races with the work. One abort controller marks the job as over, stops
 * work for the worker and makes late output count for nothing. If the job fails after a page was
 * written to the workspace, that page is the result.
 */
import { readFile } from "node:fs/promises";
import { join } from "node:path";
import { LIBRARY_FILES, type LibraryFile } from "../../../../shared/image-to-ui/library-files.ts";
import { IMAGE_TO_UI_STACKS, type ImageToUiStack } from "../../../../shared/image-to-ui/stacks.ts";
import { isText } from "../../../../shared/rules.ts";
import { textStart } from "../../../core/cut-text.ts";
import { settlesWithin } from "../../../core/settles-within.ts";
import { withoutKey } from "../../../providers/provider-errors.ts";
import type { WorkerRun } from "../models/run-job.ts";
import { checkImageToUiPath } from "../projects/path-guard.ts";
import { CLOSE_GRACE_MS, WORKER_LIMITS } from "./limits.ts";
import type { ImageToUiWorkerEvent } from "./parse-event.ts";
import { type ImageToUiExecutor, type ImageToUiProcess, INCOMPLETE, SupervisorError } from "./process.ts";
import { createImageToUiWorkerProtocol } from "./protocol.ts";
import { providerFailureCode } from "./provider-flags.ts";
import { supervise } from "./supervise.ts";
import { workerCommand } from "./worker-command.ts";
import { WorkerRequests } from "./worker-requests.ts";

/** Runs one job in a worker of its own. Resolves with the page, or with the proposal as JSON. */
export async function runImageToUiPython(options: WorkerRun & { executor?: ImageToUiExecutor }): Promise<string> {
  const { request, signal, onProgress } = options;
  const { jobId, operation, workspace } = request;
  // Tells the worker whether it may order pictures, which takes both a page to generate and a
  // caller that can supply them.
  const assetEnabled = operation === "generate" && options.assetRequest !== undefined;
  // JSON escapes line feeds inside texts, so the one at the end is the only one and marks the end
  // of the request.
  const requestLine = `${JSON.stringify({ ...request, assetEnabled, libraries: librariesOf(request.stack) })}\n`;
  if (Buffer.byteLength(requestLine) > WORKER_LIMITS.request) {
    throw new SupervisorError("generation_failed", "Image-to-UI request is too large.");
  }

  /** Pictures and previews that are being made for the worker end with it. */
  const lifetime = new AbortController();
  const endLifetime = () => lifetime.abort();
  // Never resolves; it only carries the first failure into the race below.
  const failed = Promise.withResolvers<never>();
  // Without a handler, a rejection that no race is waiting for would count as unhandled.
  failed.promise.catch(() => {});
  let worker: ImageToUiProcess | undefined;
  // Set while an error event is being accepted and read by `fail` right after, when the checker
  // throws for that same event.
  let providerFailure: ReturnType<typeof providerFailureCode>;
  let reason: string | undefined;
  let stdoutBytes = 0;
  let stderrBytes = 0;

  function diagnose(record: Record<string, unknown>): void {
    try {
      options.onDiagnostic(record);
    } catch {
      // The log is no reason to fail a paid job.
    }
  }
  /** Ends the job for what the worker, or the work for it, did wrong. */
  function fail(cause: unknown): void {
    // The first failure decides. Once it or a cancel has ended the lifetime, later ones are only
    // consequences.
    if (lifetime.signal.aborted) return;
    failed.reject(
      cause instanceof SupervisorError
        ? cause
        : new SupervisorError(providerFailure ?? "generation_failed", INCOMPLETE, { cause, reason }),
    );
    // Comes after the rejection, so the race has its cause before the worker's exit can let `work`
    // go on.
    worker?.kill();
    endLifetime();
  }
  const requests = new WorkerRequests(options, {
    signal: lifetime.signal,
    // Looks the worker up at the time of the reply, as there is none yet when this object is made.
    reply: (text) => worker?.write(text),
    fail,
  });
  const protocol = createImageToUiWorkerProtocol(jobId, accept, operation);

  // Runs inside `protocol.push`, so whatever it throws fails the checker as well.
  function accept(event: ImageToUiWorkerEvent): void {
    if (event.kind === "progress") onProgress?.(event.progress);
    if (event.kind === "error") {
      providerFailure = providerFailureCode(event);
      const isUnknown = event.statusCode !== undefined && !providerFailure;
      // Kept only if the service answered with a status that maps to no known failure. The key is
      // removed before the cut to 300, since a key cut in half might no longer be recognized.
      if (isUnknown && isText(event.message)) reason = textStart(withoutKey(event.message, request.model.apiKey), 300);
    }
    diagnose(describe(event));
    if (event.kind === "preview") requests.preview(event.requestId);
    if (event.kind === "asset") requests.asset(event);
  }
  function takeOutput(text: string): void {
    if (lifetime.signal.aborted) return;
    // Counts the whole job's output, all kinds of events together, and does so before the text is
    // parsed.
    stdoutBytes += Buffer.byteLength(text);
    try {
      if (stdoutBytes > WORKER_LIMITS.output) throw new Error("Worker output too large");
      protocol.push(text);
    } catch (error) {
      fail(error);
    }
  }
  /** Only counted: it may quote anything, also the request with its key. */
  function countErrorOutput(text: string): void {
    if (lifetime.signal.aborted) return;
    stderrBytes += Buffer.byteLength(text);
    diagnose({ phase: "worker_stderr", stderrBytes });
    if (stderrBytes > WORKER_LIMITS.errorOutput) fail(new Error("Worker error output too large"));
  }
  async function work(started: ImageToUiProcess): Promise<number> {
    worker = started;
    // The process has to be stored first, as a reply or a kill goes through the variable.
    worker.write(requestLine);
    await worker.closed;
    diagnose({ phase: "worker_exit", exitCode: worker.exitCode, stdoutBytes, stderrBytes });
    // A preview or picture may still be in the making when the worker exits, and its failure
    // should count before the output is judged.
    await requests.settled();
    // The code is null if a signal ended the worker; 1 makes `finish` refuse the result.
    return worker.exitCode ?? 1;
  }

  signal.addEventListener("abort", endLifetime);
  diagnose({ phase: "worker_start" });
  try {
    const { executor } = options;
    // Ends with the worker's exit or with the first failure, whichever comes sooner.
    const exitCode = await supervise(
      { ...workerCommand(options), cwd: workspace, stdout: takeOutput, stderr: countErrorOutput, executor },
      signal,
      (started) => Promise.race([work(started), failed.promise]),
    );
    // Throws if the output stopped short, so an exit code of 0 alone makes no result.
    const { html, proposal } = protocol.finish(exitCode);
    return proposal ? JSON.stringify(proposal) : html;
  } catch (error) {
    diagnose({ phase: "worker_failure", stdoutBytes, stderrBytes });
    // Tried before the error is looked at, so a written page wins over whichever failure led here.
    // An empty page counts as none.
    const written = await readWrittenPage(workspace);
    if (written) return written;
    if (error instanceof SupervisorError) throw error;
    throw new SupervisorError("generation_failed", INCOMPLETE, { cause: error });
  } finally {
    // Needed after a success too: it stops requests that are still open and lets `takeOutput` drop
    // text that arrives late.
    endLifetime();
    signal.removeEventListener("abort", endLifetime);
    // Whoever gets the outcome removes the workspace, in which nothing may be written any more.
    await settlesWithin(requests.settled(), CLOSE_GRACE_MS);
  }
}

/** The page as it was before its review, which costs a second call. None if the job ended earlier. */
async function readWrittenPage(workspace: string): Promise<string | undefined> {
  const path = join(workspace, "written.json");
  try {
    checkImageToUiPath(workspace, path);
    // The file holds the page as a JSON string, so half-written content fails to parse and counts
    // as no page.
    const html: unknown = JSON.parse(await readFile(path, "utf8"));
    return isText(html) ? html : undefined;
  } catch {
    return undefined;
  }
}

/** The files that the page may load, by name. */
function librariesOf(stack: ImageToUiStack): Record<string, Pick<LibraryFile, "address" | "kind">> {
  const { libraries } = IMAGE_TO_UI_STACKS[stack];
  return Object.fromEntries(libraries.map((name) => [name, { ...LIBRARY_FILES[name] }]));
}

/** The event without its ids and without the texts that a model has written. */
function describe(event: ImageToUiWorkerEvent): Record<string, unknown> {
  const record = { phase: "worker_event", eventKind: event.kind };
  switch (event.kind) {
    case "progress":
      return { ...record, progress: event.progress };
    case "error": {
      // The first members are named only to keep them out of `details`. A member added to the
      // error event will reach the log unless it is named here as well.
      const { version, jobId, seq, kind, code, message, ...details } = event;
      return { ...record, errorCode: code, ...details };
    }
    case "diagnostic": {
      const { version, jobId, seq, kind, ...details } = event;
      return { ...record, ...details };
    }
    default:
      // Of pages, proposals, previews and pictures only the kind is recorded.
      return record;
  }
}
