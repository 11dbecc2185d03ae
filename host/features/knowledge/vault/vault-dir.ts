import { join } from "node:path";
import type { CorvantaBackendHost } from "../../../corvanta-backend-host.ts";

/** Can be asked while the states are still being created. */
export function vaultDirOf({ options, storageRoot }: CorvantaBackendHost): string {
  return options.storageLayout?.userWikiRoot() ?? join(storageRoot, "corvanta-wiki");
}
