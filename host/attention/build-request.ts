import { expectedId } from "../../shared/attention/record-ids.ts";
import type { TaskAttentionRequest } from "../../shared/attention/records.ts";
import { parseRequest } from "../../shared/attention/validation.ts";

/** Gives the request its id. Returns null if the store would refuse it, as for an id that is empty or too long. */
export function buildRequest(request: Omit<TaskAttentionRequest, "id">): TaskAttentionRequest | null {
  return parseRequest({ id: expectedId(request.status, request.target), ...request });
}

/** Leaves out a number that the store would refuse. */
export const safeAmount = (value: number | null | undefined): number | undefined =>
  typeof value === "number" && Number.isFinite(value) && value >= 0 ? value : undefined;

export function elapsedBetween(startMs: number | undefined, endMs: number | undefined): number | undefined {
  const [start, end] = [safeAmount(startMs), safeAmount(endMs)];
  return start === undefined || end === undefined ? undefined : safeAmount(end - start);
}
