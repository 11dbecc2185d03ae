// The 3D director desk, in which the user places a shot's cameras and figures. It is a web application of its own, and
// without one its entry is hidden.
import { join } from "node:path";
import { dramaDirectorMembers } from "../../../../bridge/channels/drama.ts";
import type { CorvantaBackendHost } from "../../../corvanta-backend-host.ts";
import type { Subject } from "../../../subject.ts";
import { editedWhenSaved } from "../edited-when-saved.ts";
import { createPromptCorvantaDramaDirectorRuntime, type DramaDirectorRuntime } from "./desk-server.ts";
import { savePromptCorvantaDramaDirection } from "./save-direction.ts";
import { savePromptCorvantaDramaFrame } from "./save-frame.ts";

/**
 * Found from the folder of this module, so the working directory does not matter.
 */
const SHIPPED_DESK = join(import.meta.dirname, "../../../../resources/director-desk");

/**
 * What this subject adds to the host. The operations reach the one runtime through it, so status,
 * start and disposal act on the same server.
 */
export interface DramaDirectorState {
  readonly dramaDirectorRuntime: DramaDirectorRuntime;
}

const operations = {
  // Only looks for a desk and starts nothing. No desk gives false, not an error.
  getPromptCorvantaDramaDirectorStatus: async (host: CorvantaBackendHost): Promise<{ available: boolean }> => ({
    available: await host.dramaDirectorRuntime.inspectAvailable(),
  }),
  // Gives the address of the bridge page, and rejects when no folder holds a whole desk.
  ensurePromptCorvantaDramaDirector: (host: CorvantaBackendHost): Promise<{ url: string }> =>
    host.dramaDirectorRuntime.ensure(),
  savePromptCorvantaDramaDirection,
  savePromptCorvantaDramaFrame,
};

export const dramaDirector: Subject<DramaDirectorState, typeof operations> = {
  operations,
  // The folders are handed over as a function, so each search reads the environment and settings
  // anew. A desk put in place later is found without a restart.
  createState: (host) => ({
    dramaDirectorRuntime: createPromptCorvantaDramaDirectorRuntime({ candidateRoots: () => deskFolders(host) }),
  }),
  // Both saves go through editedWhenSaved, while status and start are passed on as they are, since
  // they change no project.
  answer(door, host) {
    door.answer(dramaDirectorMembers, {
      getPromptCorvantaDramaDirectorStatus: host.getPromptCorvantaDramaDirectorStatus,
      ensurePromptCorvantaDramaDirector: host.ensurePromptCorvantaDramaDirector,
      savePromptCorvantaDramaDirection: editedWhenSaved(host, host.savePromptCorvantaDramaDirection),
      savePromptCorvantaDramaFrame: editedWhenSaved(host, host.savePromptCorvantaDramaFrame),
    });
  },
  dispose: { others: (host) => void host.dramaDirectorRuntime.dispose() },
};

/** The user's own desk, the one that ships, else the practice desk of a checkout. */
async function deskFolders({ options }: CorvantaBackendHost): Promise<string[]> {
  const { standIns } = options;
  const practice = standIns?.has("directorDesk") ? await standIns.settingsOf("directorDesk") : {};
  // The order is the preference, as the search takes the first whole desk. Blank entries are
  // passed over there, so an unset variable does no harm.
  return [process.env.CORVANTA_DIRECTOR_DESK_ROOT ?? "", SHIPPED_DESK, practice.root ?? ""];
}
