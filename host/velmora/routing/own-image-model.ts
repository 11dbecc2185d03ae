import { velmoraMediaModel } from "../../../shared/account/media-models.ts";
import type { CorvantaBackendHost } from "../../corvanta-backend-host.ts";

/** The name of the user's own picture model, which then makes all pictures, whatever model is asked for. */
export function ownImageModel({ accountModelCatalog }: CorvantaBackendHost): string | undefined {
  const own = accountModelCatalog?.entries.find(({ id }) => id.startsWith("own-image/"));
  return own && velmoraMediaModel(own.id)?.label;
}
