import type { ImageToUiRevision } from "../../../../shared/image-to-ui/documents.ts";

type Node = Pick<ImageToUiRevision, "id" | "parentId" | "generation">;

/** Whether the revision may follow these, which are in order of creation. */
export function isNextRevision(earlier: readonly Node[], revision: Node): boolean {
  if (earlier.some(({ id }) => id === revision.id)) return false;
  if (earlier.length === 0) return revision.parentId === null;
  return hasPlace(earlier, revision);
}

/** A later revision follows an earlier one, or is the other alternative of the project's first generation. */
export function hasPlace(earlier: readonly Node[], { parentId, generation }: Omit<Node, "id">): boolean {
  if (parentId !== null) return earlier.some(({ id }) => id === parentId);
  const group = generation?.variantGroup;
  return (
    group !== undefined &&
    earlier.some(
      (root) =>
        root.parentId === null &&
        root.generation?.variantGroup === group &&
        root.generation.variant !== generation?.variant,
    )
  );
}
