import type { SplatService } from "../../../../../shared/creative/splat-service.ts";
import type { Call, CallAnswer } from "./service-worker.ts";
import type { TaskService } from "./task-service.ts";

/**
 * The service for one run, until the signal aborts. It is reached from a worker: the page's own policy names the addresses
 * that were known when the window opened, and a worker's policy those that are known now.
 */
export function openTaskService(service: SplatService, signal: AbortSignal): TaskService {
  const worker = new Worker(new URL("./service-worker.ts", import.meta.url), { type: "module" });
  const waiting = new Map<number, PromiseWithResolvers<unknown>>();
  let lastId = 0;

  function end(reason: Error): void {
    worker.terminate();
    for (const { reject } of waiting.values()) reject(reason);
    waiting.clear();
  }

  worker.onmessage = ({ data }: MessageEvent<CallAnswer>) => {
    const caller = waiting.get(data.id);
    waiting.delete(data.id);
    if ("failure" in data) caller?.reject(new Error(data.failure));
    else caller?.resolve(data.result);
  };
  worker.onerror = ({ message }) => end(new Error(message || "The service can't be reached."));
  signal.addEventListener("abort", () => end(new Error("The run was stopped.")), { once: true });

  function call<Result>(step: Call["step"], subject: File | string): Promise<Result> {
    const caller = Promise.withResolvers<unknown>();
    const id = ++lastId;
    waiting.set(id, caller);
    worker.postMessage({ id, service, step, subject } satisfies Call);
    return caller.promise as Promise<Result>;
  }

  return {
    uploadImage: (picture) => call("uploadImage", picture),
    executeTask: (taskId) => call("executeTask", taskId),
    getTaskStatus: (taskId) => call("getTaskStatus", taskId),
    downloadPly: (taskId) => call("downloadPly", taskId),
  };
}
