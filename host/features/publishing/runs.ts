import { type PublishingRun, RUN_STOPPED, type RunState } from "../../../shared/publishing/runs.ts";
import { errorMessage } from "../../../shared/text/error-message.ts";
import { pathIdentity } from "../../core/path-identity.ts";
import { waitForAbortableProvider } from "../../core/wait-for-abortable-provider.ts";
import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";

/** "page" is the build of a project whose page was edited. */
export type HostRun = PublishingRun | "login" | "page";

/** Runs work that `stopPublishing` and the host's end can stop. */
export async function whilePublishing<Result>(
  host: CorvantaBackendHost,
  kind: HostRun,
  work: (signal: AbortSignal) => Promise<Result>,
): Promise<Result> {
  const run = { kind, controller: new AbortController() };
  host.publishingRuns.add(run);
  try {
    return await work(run.controller.signal);
  } finally {
    host.publishingRuns.delete(run);
  }
}

/** Each build changes the files that another run of the same project reads or publishes. A stop ends the wait too. */
export async function inTurnOfProject<Result>(
  { projectsInTurn }: CorvantaBackendHost,
  project: string,
  signal: AbortSignal | undefined,
  work: () => Promise<Result>,
): Promise<Result> {
  const begun = Promise.withResolvers<void>();
  const result = projectsInTurn.withLock(pathIdentity(project), async () => {
    begun.resolve();
    signal?.throwIfAborted();
    return work();
  });
  // After a stop nobody waits for it.
  result.catch(() => {});
  if (signal) await waitForAbortableProvider(begun.promise, signal);
  return result;
}

/** Notes in `run` how far the work is and how it ends. */
export async function whileNoted<Progress, Answer>(
  run: RunState<Progress, Answer>,
  report: (progress: Progress) => void,
  work: (onProgress: (progress: Progress) => void) => Promise<Answer>,
): Promise<Answer> {
  try {
    const answer = await work((progress) => {
      run.progress = progress;
      report(progress);
    });
    run.outcome = { endedAt: Date.now(), answer };
    return answer;
  } catch (error) {
    run.outcome = { endedAt: Date.now(), failure: errorMessage(error) };
    throw error;
  }
}

export const stateOf = <Progress, Answer>(
  run: RunState<Progress, Answer> | undefined,
): RunState<Progress, Answer> | undefined => run && { progress: run.progress, outcome: run.outcome };

/** Without a kind, all runs are stopped. */
export function stopPublishing(host: CorvantaBackendHost, kind?: HostRun): void {
  for (const run of host.publishingRuns) {
    if (!kind || run.kind === kind) run.controller.abort(new Error(RUN_STOPPED));
  }
}
