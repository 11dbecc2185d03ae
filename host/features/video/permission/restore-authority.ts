/*
 * Rebuilds the host's render permissions from its stored records: the authority of each thread
 * that still qualifies, and the identities of renders and corrections already used. A saved
 * authority is compared with the thread's present frozen context, and what enters the map is a new
 * object built mostly from that context, not the saved one. The threads must be in host.sessions
 * beforehand, since an authority without its thread is skipped.
 */
import { canonicalJson } from "../../../../shared/canonical-json.ts";
import { isNonBlank, isRecord } from "../../../../shared/rules.ts";
import type { VideoCorvantaAttachmentBinding } from "../../../../shared/video/attachment-roles.ts";
import {
  boundAttachments,
  parseEnvelope,
  recommendationVersionOf,
  type VideoCorvantaContextEnvelope,
} from "../../../../shared/video/context/envelope.ts";
import { isOpaqueVideoCorvantaIdentifier } from "../../../../shared/video/identifiers.ts";
import type { VideoCorvantaRenderAuthority } from "../../../../shared/video/render.ts";
import type { StoredRecords } from "../../../core/storage/stored-records.ts";
import type { CorvantaBackendHost } from "../../../corvanta-backend-host.ts";
import { renderableSpec } from "../authority/template-authority.ts";
import { trustedRoots } from "./grant-authority.ts";
import { parsePersistedVideoCorvantaRenderIdentityKey } from "./render-identity.ts";

export function restoreRenderPermissions(host: CorvantaBackendHost, stored: StoredRecords): void {
  // An authority that no longer fits, as after a change of its style, is dropped; the document is not damaged by that.
  for (const [sessionId, saved] of stored.list("videoCorvantaRenderAuthorities", (pair) =>
    Array.isArray(pair) ? pair : null,
  )) {
    const session = host.sessions.get(sessionId);
    const context = parseEnvelope(session?.videoCorvantaContext);
    if (!session || context?.state !== "frozen") continue;
    const authority = normalizePersistedVideoCorvantaRenderAuthority(sessionId, session.workspacePath, context, saved);
    if (authority) host.videoCorvantaRenderAuthorityBySession.set(sessionId, authority);
  }
  // These keys are restored whether or not their authority was kept, so dropping an authority
  // doesn't make its render unspent.
  for (const member of [
    "consumedVideoCorvantaRenderIdentities",
    "videoCorvantaSourceCorrectionUsedIdentities",
  ] as const) {
    for (const key of stored.list(member, parsePersistedVideoCorvantaRenderIdentityKey)) host[member].add(key);
  }
}

/** The saved authority, if it still describes the thread's frozen context. */
export function normalizePersistedVideoCorvantaRenderAuthority(
  sessionId: string,
  workspacePath: string,
  context: VideoCorvantaContextEnvelope,
  saved: unknown,
): VideoCorvantaRenderAuthority | null {
  // The style must be a record before its key is read below, as destructuring a missing one would
  // throw instead of dropping the authority.
  if (!isRecord(saved) || !isRecord(saved.selectedStyle)) return null;
  const { recipeHash, workspaceRoot } = saved;
  const { styleKey } = saved.selectedStyle;
  const { envelopeHash: frozenEnvelopeHash, projectionHashes } = context;
  if (!frozenEnvelopeHash || !projectionHashes.recommendation) return null;
  if (!isOpaqueVideoCorvantaIdentifier(styleKey) || !isOpaqueVideoCorvantaIdentifier(recipeHash)) return null;
  if (!isNonBlank(workspaceRoot) || !isNonBlank(saved.outputRoot)) return null;

  const selectedStyle = {
    styleKey,
    envelopeVersion: recommendationVersionOf(context),
    recommendationProjectionHash: projectionHashes.recommendation,
  };
  // The style key and recipe hash are copied from the saved record, so the comparison below can't
  // reject them. What it does test is the thread id, the consent, the envelope hash, and the
  // style's version and recommendation hash. If the recommendation changed after saving, for
  // example, its hash differs and the result is null.
  const identity = {
    taskId: sessionId,
    generationConsent: "confirmed",
    selectedStyle,
    recipeHash,
    frozenEnvelopeHash,
  } as const;
  if (Object.entries(identity).some(([name, value]) => canonicalJson(saved[name]) !== canonicalJson(value)))
    return null;

  const bindings = boundAttachments(context);
  const clipCustomization = renderableSpec(saved.clipCustomization, styleKey, bindings);
  if (!clipCustomization || !areSavedAs(bindings, saved.confirmedAttachmentBindings)) return null;
  // The saved output root had to be non-blank but is not carried over; the roots come from the
  // thread's workspace path and the saved workspace root. No retry identity survives a restore.
  return {
    ...identity,
    clipCustomization,
    confirmedAttachmentBindings: bindings,
    ...trustedRoots(workspacePath, workspaceRoot),
    verifiedRetryIdentity: null,
  };
}

/** Earlier releases saved one attachment id for each role. */
function areSavedAs(bindings: VideoCorvantaAttachmentBinding[], saved: unknown): boolean {
  // A saved array must equal the bindings in full, order included. Any other value is held against
  // an object keyed by role: a binding of role r to attachment a1 matches an object whose r is a1.
  const byRole = Object.fromEntries(bindings.map(({ role, attachmentId }) => [role, attachmentId]));
  return canonicalJson(saved) === canonicalJson(Array.isArray(saved) ? bindings : byRole);
}
