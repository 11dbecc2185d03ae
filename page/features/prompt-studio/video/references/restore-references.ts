/*
 * Gives the references of a revision their files back. The one that is already resolved is matched
 * by id and kind and takes its file out of the choice; the others are grouped by kind, role and
 * name, and paired in order with the files left. A reference without a match is missing from the
 * result.
 */
import type { VideoReference } from "../../../../../shared/media/revision/records.ts";
import type { PromptCorvantaVideoReference, VideoDraft } from "../video-records.ts";
import { canonicalVideoReferenceRole } from "./file-kinds.ts";

type SourceReference = Omit<PromptCorvantaVideoReference, "id">;

/**
 * Finds the files of a revision's references among those of the result that it revises. Several of the same name are
 * restored only if there are equally many of them: else nobody could tell which is which.
 */
export function videoRevisionReferences(
  context: readonly VideoReference[],
  source: readonly SourceReference[],
  resolved: VideoDraft["reference"],
): PromptCorvantaVideoReference[] {
  const restored = new Map<VideoReference, PromptCorvantaVideoReference>();
  const unused = new Set(source.filter(({ path }) => path.trim() !== ""));

  const first = context.find(({ id, kind }) => id === resolved?.id && kind === resolved.kind);
  if (first && resolved && resolved.path.trim() !== "") {
    restored.set(first, restore(first, resolved));
    // If this file stayed in the choice, its group would have one candidate too many and would be
    // skipped.
    const used = source.find(({ path }) => path === resolved.path);
    if (used) unused.delete(used);
  }

  // A blank name can't tell files apart, so such a reference is never matched by name.
  const named = context.filter((reference) => !restored.has(reference) && reference.name.trim() !== "");
  for (const [key, members] of Map.groupBy(named, identityOf)) {
    const candidates = [...unused].filter((reference) => identityOf(reference) === key);
    if (candidates.length !== members.length) continue;
    for (const [index, member] of members.entries()) {
      restored.set(member, restore(member, candidates[index]!));
      unused.delete(candidates[index]!);
    }
  }
  // Keeps the order of the context, whatever the order of restoring; the empty array drops a
  // reference without a file.
  return context.flatMap((reference) => restored.get(reference) ?? []);
}

function restore(reference: VideoReference, { path, name }: { path: string; name: string }) {
  const { id, kind } = reference;
  return { id, path, name: reference.name || name, kind, role: canonicalVideoReferenceRole(reference) };
}

/**
 * Both sides go through the same canonical role, so "smart" on a picture equals a recorded
 * "reference_image".
 */
const identityOf = (reference: Pick<VideoReference, "kind" | "role" | "name">): string =>
  [reference.kind, canonicalVideoReferenceRole(reference), reference.name.trim().toLowerCase()].join("\n");
