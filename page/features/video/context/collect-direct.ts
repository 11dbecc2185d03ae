/*
 * Builds the context of a directly typed request from its text and attachments alone. The intent
 * becomes the objective and the attachments are added as confirmed, within their limit. The
 * derived state and the host's limits come last, since they work on the finished content.
 */
import type { VideoCorvantaContextCollection } from "../../../../shared/video/context/classification.ts";
import { budgetAttachments, type ContextAttachment, material } from "./attachments.ts";
import { empty, revision, setObjective, text, withDerivedState } from "./envelope.ts";
import { withinHostLimits } from "./host-limits.ts";

/** The context of a request that is typed in the workbench. */
export function collectDirectVideoCorvantaContext(input: {
  intent: string;
  attachments?: readonly ContextAttachment[];
}): VideoCorvantaContextCollection {
  const { attachments = [] } = input;
  const intent = text(input.intent);
  // Ties the objective's provenance to the record below, so both must use the same ID.
  const id = "plugin-input";
  const ids = attachments.map((attachment) => attachment.id);
  const start = empty("direct", null, revision(ids, "", intent));
  const aimed = setObjective(start, intent, "explicit_invocation", "explicit", [
    { kind: "plugin_input", sourceId: id },
  ]);
  const materials = attachments.map((attachment) => material(attachment, "plugin", "confirmed", "explicit"));
  return {
    envelope: withinHostLimits(withDerivedState(budgetAttachments(aimed, materials, "oldest"))),
    records: intent ? [{ id, kind: "invocation", role: "user", text: intent, authority: "explicit_invocation" }] : [],
  };
}
