/*
 * Decides where renders may be written and names the folder of each. The output root is checked as
 * text and for links before anything is created, and its real location again afterwards. The
 * folder name is cut from a digest of a JSON array, so the pairs ("a", "bc") and ("ab", "c") don't
 * become the same text.
 */
import { mkdir, realpath } from "node:fs/promises";
import { isAbsolute, resolve } from "node:path";
import type { VideoCorvantaRenderAuthority } from "../../../../shared/video/render.ts";
import { assertExistingFoldersAreReal, isWithin, lstatIfPresent } from "../files/link-free-path.ts";
import { sha256OfText } from "../files/text-digest.ts";

type Roots = Pick<VideoCorvantaRenderAuthority, "workspaceRoot" | "outputRoot">;

const ESCAPES = "Video Corvanta output root escapes the trusted task workspace";
const UNSAFE_COMPONENT = "Video Corvanta output root contains an unsafe path component";

/** The name of a render's folder in the workspace. */
export const renderScope = (taskId: string, frozenEnvelopeHash: string): string =>
  `corvanta-video-${sha256OfText(JSON.stringify([taskId, frozenEnvelopeHash])).slice(0, 12)}`;

/** Makes the folder in which renders get theirs, and returns its real path: the workspace may lie below a link. */
export async function prepareOutputParent(authority: Roots): Promise<string> {
  // Must precede `mkdir`, which would follow an existing link and create folders beyond it.
  const parent = await assertOutputAuthority(authority);
  await mkdir(parent, { recursive: true, mode: 0o700 });
  return assertPhysicalOutputAuthority(authority.workspaceRoot, parent);
}

async function assertOutputAuthority({ workspaceRoot, outputRoot }: Roots): Promise<string> {
  if (!isAbsolute(workspaceRoot) || !isAbsolute(outputRoot)) {
    throw new Error("Video Corvanta output root authority is invalid");
  }
  if (!isWithin(workspaceRoot, outputRoot)) throw new Error(ESCAPES);
  // `lstat` doesn't follow links, so a workspace that is itself a link is refused. One that
  // doesn't exist yet passes and is created later.
  if ((await lstatIfPresent(resolve(workspaceRoot)))?.isDirectory() === false) throw new Error(UNSAFE_COMPONENT);
  await assertExistingFoldersAreReal(workspaceRoot, outputRoot, UNSAFE_COMPONENT);
  return resolve(outputRoot);
}

async function assertPhysicalOutputAuthority(workspaceRoot: string, outputRoot: string): Promise<string> {
  const real = await realpath(outputRoot);
  // Both sides are resolved. If /a links to /b, the workspace /a/w and the output /b/w/videos only
  // compare correctly as /b/w and /b/w/videos.
  if (!isWithin(await realpath(workspaceRoot), real)) throw new Error(ESCAPES);
  return real;
}
