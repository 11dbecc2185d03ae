import type { Signal } from "../../../shared/signal.ts";

/** A service to be released at quit; one that was never built is skipped. */
export interface Release {
  name: string;
  run(): unknown;
}

/**
 * Releases the services in their order when the application quits. A failing one doesn't keep the next from its turn,
 * and nobody waits for a promise: what has to be on disk is written synchronously.
 */
export function releaseAtQuit(
  beforeQuit: Signal,
  releases: readonly Release[],
  writeDebugLog: (message: string) => void,
) {
  beforeQuit.on(() => {
    for (const { name, run } of releases) {
      const failed = (error: unknown) => writeDebugLog(`${name} was not released in order: ${error}`);
      try {
        const result = run();
        if (result instanceof Promise) result.catch(failed);
      } catch (error) {
        failed(error);
      }
    }
  });
}
