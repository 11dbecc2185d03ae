// Where generated pictures and videos are kept in a workspace.
import { join } from "node:path";
import { resolveGeneratedImageFilename } from "../../../actions/native/image-files.ts";

export const GENERATED_VIDEOS_FOLDER = "generated_videos";

/** Without a workspace, in the folder that the process runs in. */
export function resolveGeneratedImageDir(workspacePath?: string): string {
  return join(workspacePath?.trim() ? workspacePath : process.cwd(), "generated_images");
}

export function resolveGeneratedImageBatchDir(workspacePath: string | undefined, batchId: string): string {
  return join(resolveGeneratedImageDir(workspacePath), batchId);
}

/** "01-icon.png" for the index 0. */
export function resolveGeneratedImageBatchFilename(index: number, requested: string): string {
  return `${String(index + 1).padStart(2, "0")}-${resolveGeneratedImageFilename(requested)}`;
}
