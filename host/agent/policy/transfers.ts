/*
 * Turns a request to copy or move into a plan with resolved paths, or refuses it with a message
 * that says what to change. Both paths are resolved first, then held against the policy, and only
 * then looked up on the disk through the probes. The final destination is worked out last, since
 * it depends on what exists there. Nothing is copied or moved here.
 */
import { toolInputString } from "../../../shared/agent/tool-input.ts";
import type { ToolCallUse } from "../../../shared/agent/tool-records.ts";
import { pathKey, pathRulesOf } from "../../core/path-identity.ts";
import { hostPlatform } from "../../core/platform.ts";
import { isAllowedPath, liesIn, PATH_NOT_ALLOWED } from "./path-policy.ts";
import { type FilePolicyContext, resolveToolPath } from "./policy-context.ts";
import { diskProbes, mentionsExactPath, type PathProbes } from "./prompt-paths.ts";
import type { TransferOperation } from "./run-command-operation.ts";
import { accept, reject, type ToolCallValidation } from "./validation.ts";
import { isWindowsDriveRoot, windowsDriveNaturalGrant } from "./windows-drive-grants.ts";

/** Checks a copy or move and puts the plan that the host will carry out into the call, as `action_plan`. */
export function validateTransfer(
  toolCall: ToolCallUse,
  context: FilePolicyContext,
  operation: TransferOperation,
  platform: NodeJS.Platform = hostPlatform(),
  { isFile, isDirectory }: PathProbes = diskProbes,
): ToolCallValidation {
  const refuse = (message: string) => reject(toolCall, message);
  const { basename, dirname, join } = pathRulesOf(platform);

  const givenSource = toolInputString(toolCall, "source_path");
  const givenDestination = toolInputString(toolCall, "destination_path");
  if (!givenSource || !givenDestination) {
    return refuse("Provide complete source_path and destination_path metadata for the transfer.");
  }
  const sourcePath = resolveToolPath(givenSource, context.workspacePath, platform);
  const destination = resolveToolPath(givenDestination, context.workspacePath, platform);
  if (!sourcePath || !destination) {
    return refuse("Use absolute paths or select a workspace before transferring an item.");
  }

  // Words such as "D盘" grant something only on win32. Elsewhere this is null, and `isAllowedPath`
  // alone decides.
  const grantOf = (path: string) =>
    platform === "win32" ? windowsDriveNaturalGrant(context.currentPrompt, path) : null;
  // If the prompt only says "复制到D盘" and the call gives `D:\stuff`, the grant is for the root while
  // the child name appears nowhere in the prompt, so the call is refused.
  const isInvented = !mentionsExactPath(context.currentPrompt, destination) && !isWindowsDriveRoot(destination);
  if (grantOf(destination) === "drive_root" && isInvented) {
    return refuse("Use the requested Windows drive root as destination_path instead of inventing a child name.");
  }
  const isAllowed = (path: string) => isAllowedPath(path, context, platform) || grantOf(path) === "named_directory";
  if (!isAllowed(sourcePath) || !isAllowed(destination)) return refuse(PATH_NOT_ALLOWED);

  const isFolderTransfer = operation.endsWith("_directory");
  if (isFolderTransfer && !isDirectory(sourcePath))
    return refuse("Provide a source_path that exists and is a directory.");
  if (!isFolderTransfer && !isFile(sourcePath)) return refuse("Provide a source_path that exists and is a file.");

  // A trailing separator marks a folder even if none exists yet: source `a.txt` with destination
  // `out/` ends as `out/a.txt`. Plain `out` does so only if it is already a directory; otherwise
  // it is the new name itself.
  const isNamedFolder = grantOf(destination) === "named_directory" || /[\\/]$/.test(givenDestination);
  if (isNamedFolder && isFile(destination))
    return refuse("Choose a destination folder path that is not an existing file.");
  const destinationPath =
    isNamedFolder || isDirectory(destination) ? join(destination, basename(sourcePath)) : destination;
  const isTaken = isFile(destinationPath) || isDirectory(destinationPath);

  // Judged on the final path: moving `a` into an existing `a/b` would give `a/b/a`, which lies
  // inside the source.
  if (isFolderTransfer && liesIn(destinationPath, sourcePath, platform)) {
    return refuse("Choose a destination_path outside the source directory.");
  }
  if (isFolderTransfer && isTaken) return refuse("Choose a final destination directory that does not already exist.");
  // For a file this has to come before the check for a taken path. Its own path is always taken,
  // and the message would then miss the real reason.
  if (pathKey(sourcePath, platform) === pathKey(destinationPath, platform)) {
    return refuse("Choose a destination_path different from the source_path.");
  }
  if (isTaken)
    return refuse("Choose a destination_path that does not already exist; a copy or move never replaces a file.");

  const { command: _command, ...others } = toolCall.input;
  // The fields after the spread win, so an `action_plan` sent by the model is replaced by the one
  // built here from checked paths.
  return accept(toolCall, {
    ...others,
    operation,
    source_path: sourcePath,
    destination_path: destinationPath,
    action_plan: {
      kind: operation,
      sourcePath,
      destinationPath,
      ...(!isDirectory(dirname(destinationPath)) && { createParentDirectories: true }),
    },
  });
}
