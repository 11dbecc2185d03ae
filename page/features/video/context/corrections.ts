// The user's changes to an envelope. A recommendation stays valid across those that it can't see.
import { PICTURE_ROLES, type VideoCorvantaAttachmentRole } from "../../../../shared/video/attachment-roles.ts";
import {
  activeKeys,
  type VideoCorvantaContextEnvelope as Envelope,
  type ItemStatus,
  itemsOf,
  LIMITS,
  recommendationVersionOf,
} from "../../../../shared/video/context/envelope.ts";
import { budgetAttachments, type ContextAttachment, material } from "./attachments.ts";
import { revision, setObjective, text, withDerivedState } from "./envelope.ts";
import { withinHostLimits } from "./host-limits.ts";

/**
 * Counts on from the version before the change. With version 4 and a recommendation version of 3,
 * a change that the recommendation shows gives 5 and 5, and any other gives 5 and 3. The caller
 * decides which it is: a wrong false would let an outdated recommendation pass as current.
 */
function finalizeVideoCorvantaCorrection(before: Envelope, next: Envelope, recommendationVisible: boolean): Envelope {
  const version = before.version + 1;
  const recommendationVersion = recommendationVisible ? version : recommendationVersionOf(before);
  return withinHostLimits(withDerivedState({ ...next, version, refresh: { ...next.refresh, recommendationVersion } }));
}

/**
 * Merges one level deep. A map passed here replaces the whole earlier map, so callers spread the
 * earlier entries into it.
 */
const withOverrides = (envelope: Envelope, overrides: Partial<Envelope["userOverrides"]>): Envelope => ({
  ...envelope,
  userOverrides: { ...envelope.userOverrides, ...overrides },
});

const withChosenRole = (envelope: Envelope, attachmentId: string, role: VideoCorvantaAttachmentRole): Envelope =>
  withOverrides(envelope, { attachmentRoles: { ...envelope.userOverrides.attachmentRoles, [attachmentId]: role } });

export function setVideoCorvantaObjectiveOverride(envelope: Envelope, rawValue: string): Envelope {
  const value = text(rawValue);
  // A repeat counts as one only once the user has confirmed the value. The same words in an
  // objective read from the chat still go through, because they raise its authority.
  const isRepeat = envelope.objective?.authority === "user_confirmed_override" && envelope.objective.value === value;
  // Too long a value is turned away here. setObjective would keep the old objective but note an
  // omission, and the version would rise for nothing.
  if (value === "" || value.length > LIMITS.objective || isRepeat) return envelope;
  const next = setObjective(envelope, value, "user_confirmed_override", "explicit", [
    { kind: "plugin_input", sourceId: "user-override-objective" },
  ]);
  return finalizeVideoCorvantaCorrection(envelope, withOverrides(next, { objective: next.objective }), true);
}

export function setVideoCorvantaAttachmentRole(
  envelope: Envelope,
  attachmentId: string,
  role: VideoCorvantaAttachmentRole,
): Envelope {
  const held = envelope.attachments.find((attachment) => attachment.attachmentId === attachmentId);
  if (!held) return envelope;
  const confirmed = { ...held, role, matchStatus: "confirmed", confidence: "explicit" } as const;
  // Keeps the attachment's place in the list. Its status becomes confirmed whatever it was, also
  // when it had been excluded.
  const next = { ...envelope, attachments: envelope.attachments.with(envelope.attachments.indexOf(held), confirmed) };
  return finalizeVideoCorvantaCorrection(envelope, withChosenRole(next, attachmentId, role), true);
}

export function addVideoCorvantaMediaAttachment(
  envelope: Envelope,
  attachment: ContextAttachment,
  role: VideoCorvantaAttachmentRole,
): Envelope {
  if (!PICTURE_ROLES.some((known) => known === role)) throw new TypeError("unsupported Clip Corvanta media role");
  const picked = { ...material(attachment, "plugin", "confirmed", "explicit"), role };
  const next = budgetAttachments(envelope, [...envelope.attachments, picked], "newest");
  // The revision of a direct context is a hash over its attachments and objective, so a new file
  // changes it. It is taken after the budget, from the attachments that are left.
  if (next.source.kind === "direct") {
    const ids = next.attachments.map(({ attachmentId }) => attachmentId);
    next.source = { ...next.source, revision: revision(ids, "", next.objective?.value ?? "") };
  }
  return finalizeVideoCorvantaCorrection(envelope, withChosenRole(next, attachment.id, role), true);
}

export const addVideoCorvantaLogoAttachment = (envelope: Envelope, attachment: ContextAttachment): Envelope =>
  addVideoCorvantaMediaAttachment(envelope, attachment, "logo");

export function setVideoCorvantaItemStatus(envelope: Envelope, itemId: string, status: ItemStatus): Envelope {
  // withOverrides makes a new envelope, so the loop below can assign its lists without touching
  // the caller's. An id that no list holds still gets its status recorded, and the version rises.
  const next = withOverrides(envelope, { itemStatuses: { ...envelope.userOverrides.itemStatuses, [itemId]: status } });
  const override = { status, authority: "user_confirmed_override", confidence: "explicit" } as const;
  for (const key of activeKeys)
    next[key] = next[key].map((item) => (item.id === itemId ? { ...item, ...override } : item));
  // The recommendation doesn't show an item of generation scope, so it outlives a change to one.
  const scope = itemsOf(envelope).find(({ id }) => id === itemId)?.scope;
  return finalizeVideoCorvantaCorrection(envelope, next, scope === "recommendation");
}

export function dismissVideoCorvantaUncertainty(envelope: Envelope, uncertaintyId: string): Envelope {
  const index = envelope.uncertainties.findIndex(({ id }) => id === uncertaintyId);
  if (index < 0) return envelope;
  const next = { ...envelope, uncertainties: envelope.uncertainties.toSpliced(index, 1) };
  // The recommendation shows just the first uncertainty. Dropping the one at index 0 moves the
  // next into its place or leaves none, while dropping the one at index 1 changes nothing that it
  // shows.
  return finalizeVideoCorvantaCorrection(envelope, next, index === 0);
}

/** The user goes on with the chat as it was read, without a fresh check. */
export function acceptVideoCorvantaSavedSnapshot(envelope: Envelope): Envelope {
  // Consent is kept as the revision it was given for, not as a flag, so it no longer matches once
  // the source has another revision.
  const refresh = { ...envelope.refresh, savedSnapshotConsentRevision: envelope.source.revision };
  return finalizeVideoCorvantaCorrection(envelope, { ...envelope, refresh }, false);
}
