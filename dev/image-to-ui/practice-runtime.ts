// The runtime of the image-to-UI generator in a checkout: the machine's own programs, described as a component's are.
import { createHash } from "node:crypto";
import { chmodSync, existsSync, readFileSync, rmSync } from "node:fs";
import { join } from "node:path";
import { canonicalPath } from "../../host/core/path-identity.ts";
import { hostPlatform } from "../../host/core/platform.ts";
import { programsOnPath } from "../../host/core/programs/find-program.ts";
import { runProgram } from "../../host/core/programs/run-program.ts";
import { writeFileAtomicSync } from "../../host/core/storage/atomic-file.ts";
import { IMAGE_TO_UI_CORE } from "../../host/shell/components/catalog/definition.ts";

/** Reads screenshots; without it the engine makes pages without pictures. On Debian the set-up has brought it. */
const pictureLibrary = "pillow==11.3.0";

const notes = "The programs are those of this machine, under the licences that came with them.\n";

export async function writePracticeRuntime(
  dataFolder: string,
): Promise<{ runtimePath: string; [program: string]: string }> {
  const root = canonicalPath(dataFolder);
  if (hostPlatform() === "win32") return namePrograms(root);
  const pythons = [...programsOnPath("python3"), "/usr/bin/python3"].filter(existsSync);
  if (pythons.length === 0) throw new Error("The image-to-UI runtime needs Python 3.");
  const equipped = await findPython(pythons, "PIL");
  const python = equipped ?? (await findPython(pythons)) ?? pythons[0]!;
  const [ffmpeg, ffprobe] = ["ffmpeg", "ffprobe"].map(requireProgram) as [string, string];
  const packages = join(root, "packages");
  if (!equipped) await installPictureLibrary(python, packages);

  const runtimePath = join(root, "runtime");
  rmSync(runtimePath, { recursive: true, force: true });
  const files: Record<string, string> = {
    "bin/python3": script(python, equipped ? "" : `PYTHONPATH=${quoted(packages)} `),
    "bin/ffmpeg": script(ffmpeg),
    "bin/ffprobe": script(ffprobe),
    "engine/worker.py": "# A checkout runs the worker of its resources folder.\n",
    "licenses/NOTICE": notes,
  };
  for (const [path, text] of Object.entries(files)) {
    writeFileAtomicSync(join(runtimePath, path), text);
    if (path.startsWith("bin/")) chmodSync(join(runtimePath, path), 0o755);
  }
  const descriptor = {
    schemaVersion: 1,
    componentId: IMAGE_TO_UI_CORE,
    platform: hostPlatform(),
    arch: process.arch,
    python: { relativePath: "bin/python3" },
    engine: { workerRelativePath: "engine/worker.py" },
    ffmpeg: { relativePath: "bin/ffmpeg" },
    ffprobe: { relativePath: "bin/ffprobe" },
    audit: {
      lockRelativePath: "licenses/NOTICE",
      sbomRelativePath: "licenses/NOTICE",
      thirdPartyRelativePath: "licenses/NOTICE",
      licenseRelativePaths: ["licenses/NOTICE"],
    },
    files: Object.fromEntries(
      Object.keys(files).map((path) => [path, digestOf(readFileSync(join(runtimePath, path)))]),
    ),
  };
  writeFileAtomicSync(join(runtimePath, "image-to-ui-runtime.json"), JSON.stringify(descriptor, null, 2));
  return { runtimePath };
}

/** Windows starts no script in a program's place, so there the machine's own programs are named. */
async function namePrograms(root: string): Promise<{ runtimePath: string; [program: string]: string }> {
  const pythons = ["python3", "python", "py"].flatMap((name) => programsOnPath(name));
  const found = (await findPython(pythons, "PIL")) ?? (await findPython(pythons));
  if (!found) throw new Error("The image-to-UI runtime needs Python 3.");
  const pythonPath = await withPictureLibrary(found, join(root, "python"));
  const [ffmpegPath, ffprobePath] = ["ffmpeg", "ffprobe"].map(requireProgram) as [string, string];
  return { runtimePath: root, pythonPath, ffmpegPath, ffprobePath };
}

/** The worker's environment names no folder of packages, so they lie in a Python of the checkout's own. */
async function withPictureLibrary(python: string, folder: string): Promise<string> {
  if (await findPython([python], "PIL")) return python;
  const own = join(folder, "Scripts", "python.exe");
  const args = ["-m", "venv", "--without-pip", folder];
  if (!existsSync(own)) await runProgram(python, args, { timeoutMs: 60_000 });
  if (!existsSync(own)) return python;
  await installPictureLibrary(python, join(folder, "Lib", "site-packages"));
  return own;
}

function requireProgram(name: string): string {
  const [path] = programsOnPath(name);
  if (!path) throw new Error(`The image-to-UI runtime needs ${name}.`);
  return path;
}

/**
 * The first that can import the module. What lies on the search path may be the script of a version manager, which chooses
 * by the folder that it is called from, so the program itself is asked for its place.
 */
async function findPython(pythons: readonly string[], module = "sys"): Promise<string | undefined> {
  for (const python of pythons) {
    const program = `import sys, ${module}; print(sys.executable)`;
    const { stdout, exitCode } = await runProgram(python, ["-c", program], { timeoutMs: 10_000 });
    if (exitCode === 0 && stdout.trim()) return stdout.trim();
  }
  return undefined;
}

const script = (program: string, setting = "") => `#!/bin/sh\n${setting}exec ${quoted(program)} "$@"\n`;

const quoted = (text: string) => `'${text.replaceAll("'", "'\\''")}'`;

async function installPictureLibrary(python: string, folder: string): Promise<void> {
  if (existsSync(join(folder, "PIL"))) return;
  const install = ["-m", "pip", "install", "--quiet", "--only-binary", ":all:", "--target", folder, pictureLibrary];
  const { exitCode, stderr } = await runProgram(python, install, { timeoutMs: 120_000 });
  if (exitCode === 0) return;
  rmSync(folder, { recursive: true, force: true });
  console.warn(`Generated pages will have no pictures, since ${pictureLibrary} could not be installed. ${stderr}`);
}

const digestOf = (bytes: Buffer) => ({
  size: bytes.length,
  sha256: createHash("sha256").update(bytes).digest("hex"),
});
