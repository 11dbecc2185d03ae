// Sends an approved write, if its files and its target are still what the user saw.
import { basename } from "node:path";
import { canonicalJson } from "../../../../shared/canonical-json.ts";
import { isNonBlank } from "../../../../shared/rules.ts";
import type { WecomRequest } from "../catalog/operation-spec.ts";
import { codeOf, ensure } from "../errors.ts";
import { stageInputs } from "../files/stage-inputs.ts";
import { leavesOf, membersOf, recordsOf } from "../json.ts";
import { WecomCommandFailure } from "../runtime/decode-failure.ts";
import { isTargetUnchanged } from "../targets/fingerprint.ts";
import { WECOM_REFERENCE_TTL_MS } from "../targets/remembered-references.ts";
import { assertWriteEvidence } from "../targets/write-evidence.ts";
import { invoke, type WecomCall } from "./invoke.ts";
import type { WecomApprovalEvidence, WecomOperationResult } from "./records.ts";

const ONLY_OWN_PART =
  "Others take part in these to-dos, so only the user's own part is finished. Say so, and ask before finishing them for everybody (finished_all).";

export const OUTCOME_UNKNOWN = "WECOM_REMOTE_OUTCOME_UNKNOWN";

/**
 * Throws if the approval no longer fits or the write fails as a whole. If the answer refuses
 * single items, that is returned as a result instead.
 */
export async function sendWrite(
  call: WecomCall,
  request: WecomRequest,
  evidence: WecomApprovalEvidence,
  beforeSending?: () => Promise<void>,
): Promise<WecomOperationResult> {
  const { operation } = request;
  const { parameters, files } = await stageInputs(request.parameters, call.staging, Object.keys(evidence.files));
  ensure(canonicalJson(files) === canonicalJson(evidence.files), "WECOM_APPROVAL_MISMATCH");
  ensure(await isTargetUnchanged(call, request, evidence), "WECOM_APPROVAL_MISMATCH");
  // Runs after both checks and before the try, so an error thrown here goes out with its own code
  // and nothing has been sent.
  await beforeSending?.();
  call.signal?.throwIfAborted();

  let data: unknown;
  try {
    // From here on the write may have arrived. An error, also one from checking the answer, keeps
    // its code only if wasRefused knows that nothing changed; otherwise it becomes the unknown
    // outcome.
    data = await invoke(call, operation, parameters);
    assertWriteEvidence(request, data);
  } catch (error) {
    throw wasRefused(error) ? error : new Error(OUTCOME_UNKNOWN);
  }

  const items = recordsOf(membersOf(data).items);
  // Only an explicit false counts as refused. One false among three items gives "partial", three
  // give "failed", and an answer without items goes on as accepted.
  const refused = items.filter(({ success }) => success === false).length;
  if (refused > 0) {
    return refused < items.length
      ? { outcome: "partial", operation, data, errorCode: "WECOM_PARTLY_REJECTED" }
      : { outcome: "failed", operation, data, errorCode: "WECOM_REMOTE_REJECTED" };
  }
  // Comes after the refusals, so a partial result carries no such warning.
  if (leavesOf(data).some(([key, value]) => key === "ask_finish_all" && value)) {
    return { outcome: "succeeded", operation, data, warnings: [ONLY_OWN_PART] };
  }
  if (operation !== "media.upload") return { outcome: "succeeded", operation, data };
  // Taken once, so that the expiry lies exactly one reference lifetime after the capture.
  const capturedAt = Date.now();
  const mediaUpload = {
    sourceBasename: basename(String(parameters.file_path)),
    ...(isNonBlank(parameters.type) && { type: parameters.type }),
    capturedAt,
    expiresAt: capturedAt + WECOM_REFERENCE_TTL_MS,
  };
  return { outcome: "succeeded", operation, data, mediaUpload };
}

/** A client that hangs, dies, babbles or loses its connection may have sent the write. */
function wasRefused(error: unknown): boolean {
  if (error instanceof WecomCommandFailure) return error.changedNothing;
  // The runner found another login, and started nothing.
  return codeOf(error) === "WECOM_ACCOUNT_CHANGED";
}
