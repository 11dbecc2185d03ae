import type { Session } from "../../../shared/session/session.ts";

/** The picture of which "a bit brighter" speaks: an earlier prompt has attached it, or it was made since. */
export function newestPicture({ messages }: Session): string | undefined {
  const pictures = messages.flatMap(({ blocks = [] }) =>
    blocks.flatMap((block) => {
      if (block.kind === "image") return block.path;
      if (block.kind !== "image_gallery") return [];
      return block.items.flatMap(({ path, status }) => (status === "completed" ? path : []));
    }),
  );
  return pictures.at(-1);
}
