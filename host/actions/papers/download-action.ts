/*
 * Runs an approved download of paper resources and turns its outcome into an execution record. The
 * request is read back from the suggestion, the destination is checked against the file
 * permissions, and then the download runs with hooks that register its git processes and ask
 * whether the session was stopped. Failures along the way become failed records. A finished
 * download also gets a structured summary with its counts and artifacts.
 */
import { dirname } from "node:path";
import type { CommandSuggestion } from "../../../shared/agent/command-suggestion.ts";
import type { ExecutionRecord } from "../../../shared/agent/execution-record.ts";
import type { TaskResultSummary } from "../../../shared/agent/task-result-summary.ts";
import { errorMessage } from "../../../shared/text/error-message.ts";
import { resolveGitExecutable } from "../../core/programs/git.ts";
import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";
import { FILE_ACCESS_DENIED } from "../../permissions/gate/files/file-call-policy.ts";
import { pathWithinWorkspace } from "../../permissions/security/canonical-path.ts";
import { assessForRun } from "../authority/assessed-targets.ts";
import { isStopped } from "../authority/authority-snapshot.ts";
import { failedAction } from "../native/action-outcome.ts";
import { recordOfRun } from "../results/run-record.ts";
import { registerCommandChild } from "../run/command-registry.ts";
import { type DownloadResult, executePaperResourceDownload } from "./download.ts";
import { type PaperResourceCandidate, paperResourceDownloadRequestFromSuggestion } from "./resource-request.ts";

/** Completes even when single clones fail; the result summary tells which. */
export async function executeNativePaperResourceCommand(
  host: CorvantaBackendHost,
  { id: sessionId }: { id: string },
  suggestion: CommandSuggestion,
  executionId: string,
  startedAt: string,
): Promise<ExecutionRecord> {
  const run = { sessionId, suggestion, executionId, startedAt };
  // A suggestion without a valid payload ends here, before a folder is made or a process started.
  const request = paperResourceDownloadRequestFromSuggestion(suggestion);
  if (!request) {
    const stderr = "Approved paper resource download payload is missing or invalid.";
    return recordOfRun(run, failedAction("Paper resource download payload is missing or invalid.", stderr));
  }
  try {
    // Must come before the download, which creates the folder first thing. It stands inside the
    // try so that a refusal becomes a failed record and not a rejected promise.
    assertMayWriteTo(host, request.destinationRoot);
    const result = await executePaperResourceDownload(request, {
      gitExecutable: resolveGitExecutable(),
      onCloneChild: (program) => registerCommandChild(host, program, run),
      // The download asks this before each resource and after each clone attempt; a stop makes it
      // throw, which ends in the catch below.
      isCancelled: () => isStopped(host, sessionId),
    });
    const { summary, stdout, stderr, artifacts } = result;
    const resultSummary = summarize(result, request.resources);
    // The exit code is 0 even for a partial result. That some clones failed shows in the summary
    // texts and in the status of resultSummary.
    return recordOfRun(run, { status: "completed", exitCode: 0, summary, stdout, stderr, artifacts, resultSummary });
  } catch (error) {
    return recordOfRun(run, failedAction("Paper resource download failed.", errorMessage(error)));
  }
}

/** The card names a folder of the project, whose maker may have linked it to where a clone would be run. */
function assertMayWriteTo(host: CorvantaBackendHost, root: string): void {
  const { decision, allowedPaths } = assessForRun(host, [{ path: root }]);
  // Only a denial stops here; other decisions go on to the test of the path itself.
  if (decision === "deny") throw new Error(FILE_ACCESS_DENIED);
  // A root that is itself among the allowed paths passes at once. Otherwise it is tested against
  // its own parent folder, which a link leading elsewhere does not satisfy.
  if (!allowedPaths.includes(root) && !pathWithinWorkspace(dirname(root), root)) {
    throw new Error(`The folder is a link that leads out of the workspace, so nothing was downloaded: ${root}`);
  }
}

function summarize(result: DownloadResult, resources: PaperResourceCandidate[]): TaskResultSummary {
  const { status, summary, artifacts, failures, successCount } = result;
  // The last artifact is the manifest, since the download lists it after the clones. The first
  // metric counts resources of every kind, the other two just repositories: a web page, one clone
  // and one failed clone give 3, 1 and 1.
  return {
    schemaVersion: 1,
    kind: "document_download",
    status,
    title: "Paper resources",
    detail: summary,
    primaryArtifactPath: artifacts.at(-1)?.path ?? null,
    metrics: [
      { key: "resources", label: "Resources", value: String(resources.length) },
      { key: "cloned", label: "Cloned repositories", value: String(successCount) },
      { key: "failed", label: "Clone failures", value: String(failures.length) },
    ],
    artifacts,
    sources: resources.map(({ label, url }) => ({ title: label, url })),
    warnings: failures,
  };
}
