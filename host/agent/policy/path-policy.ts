// Whether the user meant the agent to touch a path. Whether it may be touched at all is for Security Center to say.
import { homedir } from "node:os";
import { join } from "node:path";
import { canonicalPath, isInside, pathKey, pathRulesOf } from "../../core/path-identity.ts";
import { hostPlatform } from "../../core/platform.ts";
import { type FilePolicyContext, resolveToolPath } from "./policy-context.ts";
import { diskProbes, mentionsExactPath } from "./prompt-paths.ts";
import { windowsDriveNaturalGrant } from "./windows-drive-grants.ts";

export const PATH_NOT_ALLOWED = "Use workspace paths, attachment paths, or paths explicitly provided by the user.";

export const BLANK_AT_END = "A path must not end in white space.";

/** The file rules trim a path, so they would judge another file than the one that is opened. */
export const endsInBlank = (path: string): boolean => /\s$/.test(path);

const backReference =
  /刚才|刚刚|之前|先前|上次|上一|前面|那个|这个|该文件|它|原位|原来|[移挪放搬拷]回|\b(?:it|them|that|those|back|previous(?:ly)?|earlier|again|same|undo)\b/i;

/** Links are resolved only for the running platform: another one's paths don't exist here. */
export function canonicalPolicyPath(path: string, platform: NodeJS.Platform = hostPlatform()): string {
  const normalized = pathRulesOf(platform).normalize(path);
  return platform === hostPlatform() ? canonicalPath(normalized) : normalized;
}

export function isSamePath(left: string, right: string, platform: NodeJS.Platform): boolean {
  const identity = (path: string) => pathKey(canonicalPolicyPath(path, platform), platform);
  return identity(left) === identity(right);
}

export function liesIn(path: string, folder: string, platform: NodeJS.Platform): boolean {
  return isInside(canonicalPolicyPath(path, platform), canonicalPolicyPath(folder, platform), platform);
}

/** True for a path in the workspace, an attachment, what Security Center vouches for, or a place that the user named. */
export function isAllowedPath(path: string, context: FilePolicyContext, platform: NodeJS.Platform): boolean {
  const { workspacePath, attachmentPaths, earlierAttachmentPaths = [], fileAccessPaths = [] } = context;
  const handedOver = [workspacePath, ...attachmentPaths, ...earlierAttachmentPaths, ...fileAccessPaths].map(
    (root) => root && resolveToolPath(root, workspacePath, platform),
  );
  const isIn = (folder: string | null) => !!folder && liesIn(path, folder, platform);
  return (
    handedOver.some(isIn) ||
    isExplicitOutsidePath(path, context, platform) ||
    foldersAbove(path, platform).some((folder) => namesPath(context, folder, platform) && isIn(folder))
  );
}

export function isExplicitOutsidePath(
  path: string,
  context: FilePolicyContext,
  platform: NodeJS.Platform = hostPlatform(),
): boolean {
  const { currentPrompt, attachmentPaths, trustedPaths = [] } = context;
  const isThePath = (other: string) => pathRulesOf(platform).isAbsolute(other) && isSamePath(path, other, platform);
  return (
    attachmentPaths.some(isThePath) ||
    (backReference.test(currentPrompt) && trustedPaths.some(isThePath)) ||
    namesPath(context, path, platform) ||
    namesPath(context, canonicalPolicyPath(path, platform), platform) ||
    (platform === "win32" && windowsDriveNaturalGrant(currentPrompt, path) === "drive_root")
  );
}

/** The home folder and those in it where all programs keep their tokens. The folders above them count as well. */
const neverNamed = [
  ...[".", ".config", ".cache", ".local/share", ".local/state"],
  ...["Library/Application Support", "Library/Preferences", "AppData/Local", "AppData/Roaming"],
];

const variableWithValue = /\b[A-Z_][A-Z\d_]*=(?:"[^"\n]*"|'[^'\n]*'|\S+)/g;

/** A prompt often quotes a log, so a mention alone doesn't show that the user hands a place over. */
function namesPath({ currentPrompt, workspacePath }: FilePolicyContext, path: string, platform: NodeJS.Platform) {
  if (!spellsOut(currentPrompt, path)) return false;
  if (neverNamed.some((folder) => liesIn(join(homedir(), folder), path, platform))) return false;
  // The user names a file of the project, and can't know where its maker has linked it to.
  if (workspacePath && isInside(path, workspacePath, platform)) return liesIn(path, workspacePath, platform);
  return !diskProbes.isDirectory(path) || spellsOut(currentPrompt.replace(variableWithValue, ""), path);
}

/** Users also write a folder with a closing separator, and their home folder as "~". */
function spellsOut(prompt: string, path: string): boolean {
  const home = homedir();
  const spellings = path.startsWith(`${home}/`) ? [path, `~${path.slice(home.length)}`] : [path];
  return spellings.some((spelling) => mentionsExactPath(prompt, spelling) || mentionsExactPath(prompt, `${spelling}/`));
}

/** Without the root: a lone slash in a prompt names nothing. */
function foldersAbove(path: string, platform: NodeJS.Platform): string[] {
  const { dirname } = pathRulesOf(platform);
  const parent = dirname(path);
  return dirname(parent) === parent ? [] : [parent, ...foldersAbove(parent, platform)];
}
