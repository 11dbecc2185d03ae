import { join } from "node:path";
import type { CorvantaBackendHost } from "../../../corvanta-backend-host.ts";

/** Where the videos of a project's shots lie. */
export const dramaVideoFolder = ({ storageRoot }: CorvantaBackendHost, projectId: string): string =>
  join(storageRoot, "prompt-corvanta-generated", projectId);
