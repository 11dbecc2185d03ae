/** Returns the file of a video artifact's opaque id, and any other target unchanged. */
export async function resolveVideoCorvantaArtifactTarget(
  target: string,
  resolveArtifact: ((id: string) => string | Promise<string>) | undefined,
): Promise<string> {
  if (!/^va_/i.test(target.trim())) return target;
  if (!/^va_[0-9a-f]{32}$/.test(target)) {
    throw new Error("Video Corvanta artifact reference must be a valid opaque artifact id");
  }
  if (!resolveArtifact) throw new Error("Unknown Video Corvanta artifact");
  return resolveArtifact(target);
}
