import { access, constants, mkdir, statfs } from "node:fs/promises";
import { canonicalPath, isInside } from "../../core/path-identity.ts";
import { MAX_IMAGE_BYTES } from "./media-input.ts";

/** Makes the folder of a result, and fails if the result could not be stored there. To be called before paying. */
export async function prepareOutputFolder(
  folder: string,
  workspace: string,
  neededBytes = MAX_IMAGE_BYTES,
): Promise<void> {
  // A cloned project can bring a link under the folder's name.
  if (workspace && isInside(folder, workspace) && !isInside(canonicalPath(folder), canonicalPath(workspace))) {
    throw new Error("velmora_output_outside_workspace");
  }
  await mkdir(folder, { recursive: true });
  await access(folder, constants.W_OK);
  // Some network and sync folders report no size, or refuse the question.
  const disk = await statfs(folder).catch(() => null);
  if (disk?.blocks && disk.bavail * disk.bsize < neededBytes) {
    throw Object.assign(new Error("There is no room for the result."), { code: "ENOSPC" });
  }
}
