import { join } from "node:path";
import type { HostOptions } from "../../../host-options.ts";
import type { RuntimeSetting } from "./runtime-setting.ts";

/** Where a packaged application has its own git and ripgrep. A checkout has neither, and uses the system's. */
export function carriedProgramPaths({
  platform,
  arch,
  resourcesPath,
}: RuntimeSetting): Pick<HostOptions, "gitExecutablePath" | "ripgrepExecutablePath"> {
  const [git, ripgrep] = platform === "win32" ? ["cmd/git.exe", "rg.exe"] : ["bin/git", "rg"];
  return {
    gitExecutablePath: join(resourcesPath, "git", `${platform}-${arch}`, git),
    ripgrepExecutablePath: join(resourcesPath, "ripgrep", `${platform}-${arch}`, ripgrep),
  };
}
