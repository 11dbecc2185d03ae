/*
 * Runs one step of the task service for each message and posts the outcome back under the call's
 * `id`, so that answers can come in any order.
 */
import type { SplatService } from "../../../../../shared/creative/splat-service.ts";
import { errorMessage } from "../../../../../shared/text/error-message.ts";
import { createTaskService, type TaskService } from "./task-service.ts";

export interface Call {
  id: number;
  service: SplatService;
  step: keyof TaskService;
  subject: File | string;
}

export type CallAnswer = { id: number } & ({ result: unknown } | { failure: string });

addEventListener("message", async ({ data }: MessageEvent<Call>) => {
  const { id, service, step, subject } = data;
  try {
    // The step is called without its object, so no step may use `this`.
    const run = createTaskService(service)[step] as (subject: File | string) => Promise<unknown>;
    const result = await run(subject);
    // A downloaded model is moved to the receiver, not copied.
    answer({ id, result }, result instanceof ArrayBuffer ? [result] : []);
  } catch (error) {
    answer({ id, failure: errorMessage(error) });
  }
});

const answer = (message: CallAnswer, transfer: Transferable[] = []) => postMessage(message, { transfer });
