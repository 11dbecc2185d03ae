// The descriptor lists every file of an image-to-UI runtime, and is itself pinned by the signed catalog.
import { lstat, readFile } from "node:fs/promises";
import { join } from "node:path";
import { isRecord } from "../../../../shared/rules.ts";
import { hasMembers, IMAGE_TO_UI_CORE, MAX_DESCRIPTOR_BYTES } from "../catalog/definition.ts";
import { type ComponentInstallation, matchesPin } from "../install/installation-store.ts";
import {
  checkRuntimePath,
  DESCRIPTOR_FILE,
  refuseUndeclaredFiles,
  safePath,
  safeRelativePath,
  verifyDeclaredFiles,
} from "./runtime-files.ts";

/**
 * Checked before the files are gone through, so an oversized list is refused early.
 */
const MAX_DESCRIPTOR_FILES = 100_000;

/** Each tool's member in the descriptor, the member of that which holds its path, and its name among the results. */
const tools = {
  python: { member: "relativePath", result: "pythonPath" },
  engine: { member: "workerRelativePath", result: "workerPath" },
  ffmpeg: { member: "relativePath", result: "ffmpegPath" },
  ffprobe: { member: "relativePath", result: "ffprobePath" },
} as const;
type Tool = keyof typeof tools;
const allTools = Object.keys(tools) as Tool[];

/**
 * Partial, because the schema and the component decide which of the tools are present.
 */
export type ToolPaths = Partial<Record<(typeof tools)[Tool]["result"], string>>;

export interface RuntimeTarget {
  platform: string;
  arch: string;
}

const faulty = (how: string) => new Error(`Screenshot-codegen runtime descriptor ${how}.`);

/** Verifies the whole runtime, in a packaged application also against the catalog's pin, and returns its tools. */
export async function validateRuntimeDescriptor(
  root: string,
  target: RuntimeTarget,
  installation?: ComponentInstallation,
): Promise<ToolPaths> {
  // Comes before the descriptor is read, because everything after this believes what the
  // descriptor says.
  if (installation) await requirePinned(root, installation);
  const descriptor = await readDescriptor(root);
  // Without an installation the runtime is a checkout's, which must be the core.
  const expectedTools = toolsOfSchema(descriptor, installation?.id ?? IMAGE_TO_UI_CORE);
  if (!isFor(descriptor, target)) {
    throw new Error(`Screenshot-codegen descriptor platform does not match ${target.platform}-${target.arch}.`);
  }
  const { audit, files } = descriptor;
  // Works both ways: an expected tool may not be missing, and an unexpected one may not be there.
  // A schema 2 core that also lists ffmpeg is refused.
  const hasItsTools = allTools.every((tool) => (descriptor[tool] !== undefined) === expectedTools.includes(tool));
  if (!hasMembers(audit) || !Array.isArray(audit.licenseRelativePaths) || !isRecord(files) || !hasItsTools) {
    throw faulty("is incomplete");
  }
  const toolFiles = expectedTools.map((tool) => toolFile(descriptor, tool));
  if (Object.keys(files).length > MAX_DESCRIPTOR_FILES) throw faulty("contains too many files");
  const { lockRelativePath, sbomRelativePath, thirdPartyRelativePath, licenseRelativePaths } = audit;
  const auditFiles = [lockRelativePath, sbomRelativePath, thirdPartyRelativePath, ...licenseRelativePaths].map((path) =>
    safeRelativePath(path, "audit path"),
  );
  // Looks at own members only, so a path such as "constructor" doesn't pass by way of the
  // prototype.
  const isDeclared = (path: string) => Object.hasOwn(files, path);
  // A tool that is not in the file list would escape the verification below, although its path is
  // handed out to be run.
  if (!toolFiles.every(isDeclared)) {
    throw new Error("Screenshot-codegen descriptor does not include required file evidence.");
  }
  if (!auditFiles.every(isDeclared)) {
    throw new Error("Screenshot-codegen descriptor does not include required audit artifact evidence.");
  }
  // The two calls complement each other: the first goes from the list to the disk, the second from
  // the disk to the list. They come last, after the checks that need only the descriptor.
  await verifyDeclaredFiles(root, files);
  await refuseUndeclaredFiles(root, files);
  return toolPaths(root, descriptor, expectedTools);
}

/** Looks only for the four tools of a checkout's runtime, so that a start needn't hash it all. */
export async function inspectDevelopmentRuntimeFast(root: string, target: RuntimeTarget): Promise<ToolPaths> {
  const descriptor = await readDescriptor(root);
  const { schemaVersion, componentId } = descriptor;
  // Only schema 1 will do, as it is the one whose core has all four tools.
  if (schemaVersion !== 1 || componentId !== IMAGE_TO_UI_CORE || !isFor(descriptor, target)) throw faulty("is invalid");
  if (!allTools.every((tool) => descriptor[tool])) throw faulty("is incomplete");
  for (const file of allTools.map((tool) => toolFile(descriptor, tool))) {
    const path = safePath(root, file);
    await checkRuntimePath(path);
    // Existence is enough here; the contents are not compared with the descriptor's file list.
    if (!(await lstat(path)).isFile()) throw new Error(`Screenshot-codegen runtime path is not a file: ${file}`);
  }
  return toolPaths(root, descriptor, allTools);
}

async function requirePinned(root: string, { runtimeDescriptor: pin }: ComponentInstallation): Promise<void> {
  // The pin must name the very file that readDescriptor opens, or the check would cover one file
  // and the reading another. An installation without a pin fails here too.
  if (pin?.relativePath !== DESCRIPTOR_FILE) throw faulty("is not pinned by the trusted component catalog");
  const path = safePath(root, pin.relativePath);
  await checkRuntimePath(path);
  if (!matchesPin(path, pin)) throw faulty("does not match the trusted component catalog");
}

async function readDescriptor(root: string): Promise<Record<string, unknown>> {
  const path = join(root, DESCRIPTOR_FILE);
  // A missing file becomes undefined, so that it ends in the same error as a folder, a link or a
  // file that is too large.
  const entry = await lstat(path).catch(() => undefined);
  if (entry) await checkRuntimePath(path);
  // The size is judged before anything is read into memory.
  if (!entry?.isFile() || entry.size > MAX_DESCRIPTOR_BYTES) throw faulty("is missing or too large");
  // A failed read and malformed JSON both become null, which leaves one place to refuse them.
  const descriptor: unknown = await readFile(path, "utf8")
    .then(JSON.parse)
    .catch(() => null);
  if (!hasMembers(descriptor)) throw faulty("is invalid");
  return descriptor;
}

/** Schema 1 had the video tools inside the core; schema 2 makes them a component of their own. */
function toolsOfSchema({ schemaVersion, componentId }: Record<string, unknown>, expectedId: string): Tool[] {
  // Any other id is treated as the video component. Expecting the core, schema 1 gives four tools
  // and schema 2 gives python and engine; expecting video, schema 2 gives the two media tools and
  // schema 1 is refused.
  const isCore = expectedId === IMAGE_TO_UI_CORE;
  if (componentId === expectedId && schemaVersion === 1 && isCore) return allTools;
  if (componentId === expectedId && schemaVersion === 2) return isCore ? ["python", "engine"] : ["ffmpeg", "ffprobe"];
  throw faulty("is untrusted");
}

const isFor = (descriptor: Record<string, unknown>, { platform, arch }: RuntimeTarget) =>
  descriptor.platform === platform && descriptor.arch === arch;

/**
 * Object() turns a missing tool into an empty object, so safeRelativePath receives undefined and
 * the lookup itself doesn't throw.
 */
const toolFile = (descriptor: Record<string, unknown>, tool: Tool) =>
  safeRelativePath(Object(descriptor[tool])[tools[tool].member], "path");

function toolPaths(root: string, descriptor: Record<string, unknown>, present: Tool[]): ToolPaths {
  // For example, python with the relativePath "bin/python3" becomes the member pythonPath, holding
  // that path under the root.
  return Object.fromEntries(present.map((tool) => [tools[tool].result, safePath(root, toolFile(descriptor, tool))]));
}
