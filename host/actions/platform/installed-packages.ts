import { existsSync, writeFileSync } from "node:fs";
import { delimiter, join } from "node:path";

/**
 * Each Python loads this file as it starts, however a command has called it, and takes the packages that were installed
 * for its own version. That of a virtual environment doesn't: it has its own packages.
 */
const startFile = `import os, sys

machine = {"aarch64": "arm64"}.get(os.uname().machine, os.uname().machine)
scope = "-".join(["darwin", machine, sys.implementation.cache_tag])
sys.path.insert(0, os.path.join(os.path.dirname(__file__), scope))
`;

/** Lets every system interpreter find the packages that were installed for it after an approval. */
export function withInstalledPackages(environment: NodeJS.ProcessEnv, packagesRoot: string): NodeJS.ProcessEnv {
  if (!existsSync(packagesRoot)) return environment;
  const path = join(packagesRoot, "usercustomize.py");
  if (!existsSync(path)) writeFileSync(path, startFile);
  return { ...environment, PYTHONPATH: [environment.PYTHONPATH, packagesRoot].filter(Boolean).join(delimiter) };
}
