import { type PublishingRun, RUN_STOPPED, type RunState } from "../../../shared/publishing/runs.ts";
import { errorMessage } from "../../../shared/text/error-message.ts";
import { isInside, pathIdentity } from "../../core/path-identity.ts";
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

/** A run that waits for a project or works on it. */
export interface ProjectTurn {
  folder: string;
  ended: Promise<unknown>;
}

/**
 * Each build changes the files that another run of the same project reads or publishes, and that of a workspace runs those
 * of its packages. A stop ends the wait too.
 */
export async function inTurnOfProject<Result>(
  { projectsInTurn }: CorvantaBackendHost,
  project: string,
  signal: AbortSignal | undefined,
  work: () => Promise<Result>,
): Promise<Result> {
  const folder = pathIdentity(project);
  const earlier = [...projectsInTurn].filter((turn) => isInside(turn.folder, folder) || isInside(folder, turn.folder));
  const begun = Promise.withResolvers<void>();
  const result = Promise.all(earlier.map(({ ended }) => ended)).then(() => {
    begun.resolve();
    signal?.throwIfAborted();
    return work();
  });
  // After a stop nobody waits for it, and a failure reaches only its own caller.
  const turn = { folder, ended: result.catch(() => {}) };
  projectsInTurn.add(turn);
  void turn.ended.then(() => projectsInTurn.delete(turn));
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
