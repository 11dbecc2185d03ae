/*
 * Gathers the ids that identify a generation from an answer's body and headers, and returns only
 * those it finds. Ids read from the answer go through safeSupportId, while the task id is taken as
 * the caller gives it. The gateway's own request id is settled first, because an upstream id
 * counts only if it differs from the gateway's.
 */
import type { VelmoraSupport } from "../../../shared/account/media-billing.ts";
import { safeSupportId } from "../../../shared/account/support-id.ts";
import { memberAt } from "../media/media-failure.ts";

const upstreamAnswers = ["", ".task", ".data", ".output", ".data.output"].map((path) => `provider_response${path}`);

/** The numbers by which the gateway and its upstream provider know a generation. */
export function supportInfo(body: unknown, headers?: Headers, taskId?: string): VelmoraSupport {
  const firstSafe = (record: unknown, ...names: string[]) =>
    names.map((name) => safeSupportId(memberAt(record, name))).find(Boolean);
  const requestId = safeSupportId(headers?.get("X-Oneapi-Request-Id")) ?? firstSafe(body, "request_id");
  /** In the gateway's own answer the plain names mean the gateway's own numbers. */
  const upstreamId = (own: string | undefined, name: string, ...plainNames: string[]) =>
    [
      firstSafe(body, name),
      ...upstreamAnswers.map((path) => firstSafe(memberAt(body, path), name, ...plainNames)),
    ].find((id) => id && id !== own);
  // Each place offers at most one id. If provider_response repeats the gateway's task id and
  // provider_response.data holds another, the first is passed over and the second returned.
  const providerTaskId = upstreamId(taskId, "provider_task_id", "task_id", "id");
  const providerRequestId = upstreamId(requestId, "provider_request_id", "request_id");
  return {
    ...(taskId && { velmoraTaskId: taskId }),
    ...(requestId && { velmoraRequestId: requestId }),
    ...(providerTaskId && { providerTaskId }),
    ...(providerRequestId && { providerRequestId }),
  };
}
