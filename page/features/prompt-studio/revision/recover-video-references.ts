/*
 * Matches the references of a video draft to the attachments that the thread remembers, and
 * returns them with the paths found there, beside the ids that stay without a file. Two passes
 * share `used` and `found`: the first goes by id, the second by kind and normalized name, so an
 * entry taken in one is no longer free in the other. The result keeps the order of the input,
 * whichever pass found the file.
 */
import {
  REFERENCE_TYPES,
  type ReferenceKind,
  type VideoReferenceRole,
} from "../../../../shared/media/reference-limits.ts";
import type { VideoReference } from "../../../../shared/media/revision/records.ts";
import type { PromptAttachmentSnapshot } from "../../../../shared/session/queue/submission.ts";
import type { Session } from "../../../../shared/session/session.ts";
import type { PromptCorvantaVideoReference } from "../video/video-records.ts";

type SoughtReference = VideoReference & { role: VideoReferenceRole };

/**
 * Finds the files of a draft's references in its thread: by id, and by name where the thread knows no such id. References
 * of one name are found together or not at all, since nothing else tells them apart.
 */
export function recoveredVideoReferences(
  { attachmentMemory = [] }: Session,
  references: readonly SoughtReference[],
): { references: PromptCorvantaVideoReference[]; unavailableReferenceIds: string[] } {
  const used = new Set<PromptAttachmentSnapshot>();
  const found = new Map<SoughtReference, PromptAttachmentSnapshot>();
  const isFree = (entry: PromptAttachmentSnapshot, kind: ReferenceKind) =>
    !used.has(entry) && entry.path.trim() !== "" && videoAttachmentKind(entry) === kind;
  const take = (reference: SoughtReference, entry: PromptAttachmentSnapshot) => {
    used.add(entry);
    found.set(reference, entry);
  };

  // A reference whose id is known but whose entry is taken, has no path or is of another kind does
  // not go on to the search by name. It ends up among the missing.
  const unknown = references.filter((reference) => {
    const entry = attachmentMemory.find(({ id }) => id === reference.id);
    if (entry && isFree(entry, reference.kind)) take(reference, entry);
    return !entry;
  });

  const named = unknown.filter(({ name }) => videoReferenceName(name));
  const groups = Map.groupBy(named, ({ kind, name }) => `${kind}:${videoReferenceName(name)}`);
  for (const group of groups.values()) {
    const [{ kind, name }] = group as [SoughtReference];
    const candidates = attachmentMemory.filter(
      (entry) => isFree(entry, kind) && videoReferenceName(entry.name) === videoReferenceName(name),
    );
    // References "cat.png" and "CAT.PNG" of one kind form one group. With two free attachments of
    // that name they are paired in list order; with one or three, neither is found.
    if (candidates.length !== group.length) continue;
    for (const [index, reference] of group.entries()) take(reference, candidates[index]!);
  }

  const missing = references.filter((reference) => !found.has(reference));
  return {
    references: references.flatMap((reference) => {
      const entry = found.get(reference);
      if (!entry) return [];
      const { id, kind, role } = reference;
      const { path, size } = entry;
      return [{ id, path, name: reference.name || entry.name, kind, role, ...(size !== null && { size }) }];
    }),
    unavailableReferenceIds: [...new Set(missing.map(({ id }) => id))],
  };
}

export function videoAttachmentKind({
  mimeType,
  name,
  path,
}: Pick<PromptAttachmentSnapshot, "mimeType" | "name" | "path">): ReferenceKind | null {
  const family = /^(image|video|audio)\//i.exec(mimeType ?? "")?.[1]?.toLowerCase();
  if (family) return family as ReferenceKind;
  // The path counts only where the name is empty. Without a usable MIME type, "Clip.MP4" is looked
  // up as ".mp4".
  const extension = /\.[^.]*$/.exec(name || path)?.[0].toLowerCase();
  return REFERENCE_TYPES[extension ?? ""]?.kind ?? null;
}

/** Systems write one name in different Unicode forms and letter cases. */
const videoReferenceName = (name: string): string => name.trim().normalize("NFC").toLowerCase();
