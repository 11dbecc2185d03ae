import { isVideoCorvantaArtifactReference } from "../../../shared/video/artifact-reference.ts";

/** Returns the file of a video artifact's opaque id, and any other target unchanged. */
export async function resolveVideoCorvantaArtifactTarget(
  target: string,
  resolveArtifact: (id: string) => Promise<string>,
): Promise<string> {
  const id = target.trim();
  if (!/^va_/i.test(id)) return target;
  if (!isVideoCorvantaArtifactReference(id)) {
    throw new TypeError("Video Corvanta artifact reference must be a valid opaque artifact id");
  }
  return resolveArtifact(id);
}
