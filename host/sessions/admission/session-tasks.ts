import { executionAbortContext } from "../../core/call-contexts.ts";
import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";

/**
 * Does work of the session that can be told to stop. Whoever stops it, through the task's controller, may wait until it
 * has; the work must therefore end all its waiting when its signal fires.
 */
export async function runInterruptibleSessionTask<Result>(
  host: CorvantaBackendHost,
  sessionId: string,
  work: (signal: AbortSignal) => Promise<Result>,
): Promise<Result> {
  const controller = new AbortController();
  const outer = executionAbortContext.getStore();
  const signal = outer ? AbortSignal.any([controller.signal, outer]) : controller.signal;
  const { promise: settled, resolve: settle } = Promise.withResolvers<void>();
  const task = { controller, signal, settled };
  const tasks = host.interruptibleSessionTasks.get(sessionId) ?? new Set();
  host.interruptibleSessionTasks.set(sessionId, tasks.add(task));
  try {
    signal.throwIfAborted();
    return await executionAbortContext.run(signal, work, signal);
  } finally {
    tasks.delete(task);
    if (tasks.size === 0 && host.interruptibleSessionTasks.get(sessionId) === tasks) {
      host.interruptibleSessionTasks.delete(sessionId);
    }
    settle();
  }
}
