/*
 * Brings a stored context to the current shape and then has it checked. A video whose settings are
 * just a ratio and a duration is rebuilt first; other values go to the check as they are. The
 * rebuilding doesn't judge anything, so an old record with bad values still ends as null.
 */
import { isNonBlank, isRecord } from "../../rules.ts";
import { isReferenceKind, isVideoReferenceRole } from "../reference-limits.ts";
import { normalizePromptCorvantaRevisionContext } from "../revision/context.ts";
import { isInOwnVideoDraft } from "../revision/identity.ts";
import type { PromptCorvantaRevisionContext } from "../revision/records.ts";
import { isLegacyVideoSettings } from "../revision/video-settings.ts";
import { DEFAULT_VIDEO_PROVIDER } from "../video-providers.ts";

/** Checks a context as it may be stored: a video may be an incomplete draft, or from the time of a single provider. */
export function normalizeLegacyVideoContext(value: unknown): PromptCorvantaRevisionContext | null {
  const isLegacy =
    isRecord(value) && value.mediaType === "video" && isRecord(value.settings) && isLegacyVideoSettings(value.settings);
  const current = isLegacy ? migrate(value, value.settings as Record<string, unknown>) : value;
  const checked = normalizePromptCorvantaRevisionContext(current, { allowIncompleteVideoDraft: true });
  return checked.ok ? checked.context : null;
}

function migrate(old: Record<string, unknown>, { ratio, durationSeconds }: Record<string, unknown>) {
  const { schemaVersion, contextVersion, mediaType, sessionId, jobId, prompt, preservedConstraints } = old;
  const references = migrateReferences(old);
  const isAdaptive = ratio === "adaptive";
  // Old settings have no mode, so it is derived. An adaptive draft in its own thread counts as
  // "reference" even while it has no references.
  const mode = references.length > 0 || (isAdaptive && isInOwnVideoDraft(old)) ? "reference" : "text";
  // Adaptive settings of 5 seconds with one reference come out as "reference", "2K", "16:9" and 5.
  const settings = {
    providerId: DEFAULT_VIDEO_PROVIDER,
    mode,
    resolution: "2K",
    ratio: mode === "reference" && isAdaptive ? "16:9" : ratio,
    durationSeconds,
    generateAudio: null,
  };
  return {
    schemaVersion,
    contextVersion,
    mediaType,
    sessionId,
    jobId,
    prompt,
    settings,
    references,
    preservedConstraints,
  };
}

function migrateReferences({
  references,
  referenceKind: kind,
  referenceName: name,
}: Record<string, unknown>): unknown[] {
  // A filled list wins over the older single reference, which is used only if there is no list or
  // an empty one.
  if (Array.isArray(references) && references.length > 0) return references.map(withCurrentRole);
  return isReferenceKind(kind) && isNonBlank(name) ? [withCurrentRole({ id: "legacy-reference", name, kind })] : [];
}

function withCurrentRole(item: unknown): unknown {
  // Malformed items pass unchanged and are left to the later check. An image with the unknown role
  // "smart" becomes "reference_image"; a known role stays.
  if (!isRecord(item) || !isReferenceKind(item.kind) || isVideoReferenceRole(item.role)) return item;
  return { ...item, role: `reference_${item.kind}` };
}
