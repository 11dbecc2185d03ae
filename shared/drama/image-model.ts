import { velmoraMediaModel } from "../account/media-models.ts";

/** Older canvases name the models by their public names. */
const gatewayModels: Readonly<Record<string, string>> = {
  "gpt-image-2": "gpt-image-2-c",
  "gpt-image-2.5-flare": "gpt-image-2.5-flare-c",
  "gpt-image-2.5-sunburst": "gpt-image-2.5-sunburst-c",
};

/** The gateway model that draws for the image canvas of a drama. */
export function dramaVelmoraImageModel(model = "gpt-image-2-c"): string {
  const id = Object.hasOwn(gatewayModels, model) ? gatewayModels[model]! : model;
  if (velmoraMediaModel(id)?.kind !== "image") throw new Error("Invalid canvas image model");
  return id;
}
