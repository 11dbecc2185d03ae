import { join } from "node:path";
import type { StandIns } from "../../host/core/stand-ins.ts";

export interface PracticeService {
  /**
   * Anybody can have the real one, so it is replaced only under CORVANTA_PRACTICE=1. Any other stand-in is always offered,
   * and its feature uses it while the settings name no real service.
   */
  isPublic: boolean;
  /** Gets the path of a folder for its own data, which may not exist yet. Returns the settings for the feature. */
  start(folder: string): Promise<Record<string, string>>;
}

export function createStandIns(
  services: Record<string, PracticeService>,
  dataFolder: string,
  env: NodeJS.ProcessEnv,
): StandIns {
  const offered = new Map(
    Object.entries(services).filter(([, { isPublic }]) => !isPublic || env.CORVANTA_PRACTICE === "1"),
  );
  const started = new Map<string, Promise<Record<string, string>>>();
  return {
    has: (name) => offered.has(name),
    async settingsOf(name) {
      const service = offered.get(name);
      if (!service) throw new Error(`There is no stand-in for ${name}.`);
      const settings =
        started.get(name) ??
        service.start(join(dataFolder, "practice", name)).catch((error) => {
          // The next use tries again.
          started.delete(name);
          throw error;
        });
      started.set(name, settings);
      return settings;
    },
  };
}
