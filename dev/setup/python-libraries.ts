import { spawnSync } from "node:child_process";
import { existsSync } from "node:fs";
import { join } from "node:path";

/** Python's own installer for Windows brings no "python3". */
const usualPython = process.platform === "win32" ? "python" : "python3";
const libraries = ["pypdf[crypto]==5.1.0", "pillow==11.3.0"];

/**
 * What the tests' programs import, as a setting of the environment. Debian's packages have brought it; elsewhere it lies in
 * a folder of the checkout's own, since many a Python lets nobody install anything into it.
 */
export function pythonLibraries(checkout: string, python = usualPython): { PYTHONPATH?: string } {
  const folder = join(checkout, "node_modules", ".python");
  const hasLibraries = (env = process.env) => spawnSync(python, ["-c", "import pypdf, PIL"], { env }).status === 0;
  if (existsSync("/usr/lib/python3/dist-packages/pypdf") || hasLibraries()) return {};
  const settings = { PYTHONPATH: folder };
  if (hasLibraries({ ...process.env, ...settings })) return settings;
  console.log(`Installing ${libraries.join(", ")} …`);
  const install = ["-m", "pip", "install", "--quiet", "--only-binary", ":all:", "--target", folder, ...libraries];
  const { status } = spawnSync(python, install, { stdio: "inherit" });
  if (status !== 0) console.warn("Tests that read PDF files or pictures in Python will fail without them.");
  return settings;
}
