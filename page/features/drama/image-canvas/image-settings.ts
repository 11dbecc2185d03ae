/*
 * Works out the model, ratio and resolution that hold for a node, filling in what the node leaves
 * open, and words the picture's size from them. The result of imageSettings is the input of
 * pixelHint. The node card reads its selects from the same function, so the choices and the hint
 * below them agree. Nothing is written back to the node.
 */
import type { DramaRatio } from "../../../../shared/drama/asset-records.ts";
import type { DramaCanvasNode, DramaImageResolution } from "../../../../shared/drama/canvas-records.ts";
import { dramaVelmoraImageModel } from "../../../../shared/drama/image-model.ts";
import type { DramaProjectDocument } from "../../../../shared/drama/project-records.ts";
import { dramaRatio } from "../../../../shared/drama/reading-rules.ts";
import { isPromptCorvantaImage25Model } from "../../../../shared/media/image-models.ts";
import { promptCorvantaImage25Pixels } from "../../../../shared/media/image-sizes.ts";
import { t } from "./texts.ts";

export interface ImageSettings {
  model: string;
  aspectRatio: DramaRatio;
  resolution: DramaImageResolution;
}

/** What the host will draw a node with. */
export const imageSettings = (node: DramaCanvasNode, project: DramaProjectDocument): ImageSettings => ({
  model: dramaVelmoraImageModel(node.imageModel),
  aspectRatio: node.aspectRatio ?? dramaRatio(project),
  resolution: node.resolution ?? "4K",
});

/** The size of the picture, in pixels where the model tells beforehand. */
export function pixelHint({ model, aspectRatio, resolution }: ImageSettings): string {
  if (!isPromptCorvantaImage25Model(model)) return t("sizeLater", { resolution });
  const pixels = promptCorvantaImage25Pixels(aspectRatio, resolution);
  // Without pixels for this pair of ratio and resolution, the hint says that the size isn't
  // supported.
  return pixels ? t("size", { ...pixels }) : t("sizeUnsupported");
}
