import type { PromptLibraryCase } from "../../../../../shared/media/library.ts";
import type { ImageStudio } from "../../studio/image-studio.ts";
import { addReadyMadePicture } from "../add-ready-made.ts";

/** Resolves to true if the selected task has the picture as a reference afterwards. Rejects if it can't be had. */
export async function usePromptCorvantaFavoriteImage(
  studio: ImageStudio,
  item: PromptLibraryCase | undefined,
  isTargetCurrent: () => boolean,
): Promise<boolean> {
  if (item?.mediaType !== "image") return false;
  const { slug } = item;
  const outcome = await addReadyMadePicture(studio, {
    referenceId: `library-reference-${slug}`,
    isCurrent: isTargetCurrent,
    async prepare() {
      const picture = await studio.page.api.materializePromptCorvantaLibraryReference({ slug });
      return picture.slug === slug ? picture : undefined;
    },
  });
  if (outcome === "full") throw new Error("参考图数量已满，请先移除一张。");
  if (outcome === "unusable") throw new Error("收藏图片无法用作参考图。");
  return outcome === "added" || outcome === "present";
}
