// Brings what a checkout needs and then runs a script of this folder under the packaged Node. It is plain JavaScript
// without packages, since it runs before any is there and under whatever Node the machine has.
import { spawn, spawnSync } from "node:child_process";
import { existsSync, readFileSync, statSync } from "node:fs";
import { delimiter, dirname, join } from "node:path";
import { fileURLToPath } from "node:url";
import { bringSystemPrograms } from "./system-programs.mjs";

const checkout = join(dirname(fileURLToPath(import.meta.url)), "..", "..");
const [script, ...rest] = process.argv.slice(2);

try {
  requirePlainPath();
  requireNodeBuild();
  bringPackages();
  bringSystemPrograms();
} catch (error) {
  console.error(error.message);
  process.exit(1);
}

const binaries = join(checkout, "node_modules", ".bin");
const isWindows = process.platform === "win32";
// The program itself, here and first on the PATH. Windows' scripts for it need a shell, which would stand between the
// program and Ctrl+C, and the one for PowerShell doesn't work.
const node = join(checkout, "node_modules", "node", "bin", isWindows ? "node.exe" : "node");
const flags = [
  "--disable-warning=ExperimentalWarning",
  // The collector stops the host while it copies the young objects that are still in use. Left to grow, their space
  // makes that a tenth of a second whenever much is read and kept, such as a large knowledge base.
  "--max-semi-space-size=4",
];
const child = spawn(node, [...flags, script, ...rest], {
  cwd: checkout,
  stdio: "inherit",
  env: {
    ...process.env,
    PATH: [dirname(node), binaries, process.env.PATH].join(delimiter),
    // Keeps what Node has made of the sources, which saves a start some hundred milliseconds.
    NODE_COMPILE_CACHE: join(checkout, "node_modules", ".cache", "node"),
  },
});
// The terminal sends its signals to the whole group; the script ends in its own order, and this process with it.
// Windows has no signals to pass on: `kill` would end the script in the middle of its work.
for (const signal of ["SIGINT", "SIGTERM", "SIGHUP"]) process.on(signal, () => isWindows || child.kill(signal));
child.on("exit", (code, signal) => process.exit(signal ? 1 : code));

/** The bundler reads paths as addresses, which end there. */
function requirePlainPath() {
  const [mark] = /[#?]/.exec(checkout) ?? [];
  if (mark)
    throw new Error(`Corvanta can't be built in a folder with "${mark}" in its path. Move it out of ${checkout}`);
}

/** The packaged Node has no build for Windows on ARM, which also runs the one for x64. */
function requireNodeBuild() {
  if (process.platform === "win32" && process.arch === "arm64")
    throw new Error(
      "Corvanta needs Node for x64, which Windows on ARM runs too. " +
        "Install with: winget install --force --architecture x64 OpenJS.NodeJS.LTS\nThen open a new terminal.",
    );
}

function bringPackages() {
  const installed = join(checkout, "node_modules", ".package-lock.json");
  const lock = join(checkout, "package-lock.json");
  const isCurrent =
    existsSync(installed) &&
    existsSync(join(checkout, "node_modules", ".bin", "node")) &&
    statSync(installed).mtimeMs >= statSync(lock).mtimeMs - 1;
  if (isCurrent || sameVersions(installed, lock)) return;
  console.log("Installing the packages …");
  // On Windows npm is a script, which only a shell starts.
  const { status } = spawnSync("npm ci --no-fund --no-audit --loglevel=error", {
    cwd: checkout,
    stdio: "inherit",
    shell: true,
  });
  if (status !== 0) throw new Error("The packages could not be installed; npm says why above.");
}

/** A checkout of another commit touches the lock file without changing what it asks for. */
function sameVersions(installed, lock) {
  if (!existsSync(installed) || !existsSync(join(checkout, "node_modules", ".bin", "node"))) return false;
  const versions = (file) =>
    JSON.stringify(
      Object.entries(JSON.parse(readFileSync(file, "utf8")).packages)
        .filter(([name, entry]) => name && !entry.optional)
        .map(([name, entry]) => [name, entry.version]),
    );
  return versions(installed) === versions(lock);
}
