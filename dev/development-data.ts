import { homedir } from "node:os";
import { join } from "node:path";
import {
  resolveDevelopmentDataOverridePaths,
  resolveDevelopmentProfileKey,
} from "../host/shell/development-profile.ts";

/** Where a checkout keeps its data, apart from every other checkout's and from an installed application's. */
export function developmentData(checkout: string): { userData: string; localAppRoot: string } {
  const root = process.env.CORVANTA_DEV_DATA_ROOT ?? join(homedir(), ".corvanta-dev");
  return resolveDevelopmentDataOverridePaths(root, resolveDevelopmentProfileKey({ appRoot: checkout }));
}
