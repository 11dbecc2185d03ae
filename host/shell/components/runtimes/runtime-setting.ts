import type { DefaultComponentResourceManager } from "../resource-manager.ts";

/** A packaged application gets its runtimes as components; a checkout looks for them in its own "resources". */
export interface RuntimeSetting {
  platform: string;
  arch: string;
  isPackaged: boolean;
  appPath: string;
  resourcesPath: string;
  componentResources: DefaultComponentResourceManager | null;
}
