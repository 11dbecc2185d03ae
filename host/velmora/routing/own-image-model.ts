import { isOwnMediaModel, velmoraMediaModel } from "../../../shared/account/media-models.ts";
import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";

/** The name of the user's own picture model, which then makes all pictures, whatever model is asked for. */
export function ownImageModel({ accountModelCatalog }: CorvantaBackendHost): string | undefined {
  const models = accountModelCatalog?.entries.filter(({ id }) => isOwnMediaModel(id)) ?? [];
  return models.map(({ id }) => velmoraMediaModel(id)!).find(({ kind }) => kind === "image")?.label;
}
