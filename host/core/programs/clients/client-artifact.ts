import { z } from "zod";
import pinned from "../../../../resources/outside-programs.json" with { type: "json" };
import type { StandIns } from "../../stand-ins.ts";

const digest = z.string().regex(/^[0-9a-f]{64}$/);

/** One pinned build of an outside service's client. It runs by itself, without an interpreter. */
export const ClientArtifact = z.object({
  platform: z.string(),
  architecture: z.string(),
  artifactKind: z.literal("standalone"),
  /** Also the name of its folder. */
  version: z.string().regex(/^\w[\w.-]*$/),
  archiveUrl: z.url(),
  archiveForm: z.enum(["zip", "tar.gz"]),
  archiveSha256: digest,
  entrypointRelativePath: z.string(),
  entrypointSha256: digest,
});
export type ClientArtifact = z.infer<typeof ClientArtifact>;

export type ClientName = keyof typeof pinned;

/** An entry with a null is the form of a build that nobody has filled in yet, and counts as none. */
function pinnedArtifact(name: ClientName): object | undefined {
  return pinned[name].find(
    (build) =>
      build.platform === process.platform &&
      build.architecture === process.arch &&
      Object.values<string | null>(build).every((value) => value !== null),
  );
}

export const hasClient = (name: ClientName, standIns?: StandIns): boolean =>
  standIns?.has(name) === true || pinnedArtifact(name) !== undefined;

/** A client that the checkout has packed, the user's own or the practice one, comes before the pinned build. */
export async function clientArtifact(name: ClientName, standIns?: StandIns): Promise<ClientArtifact | null> {
  const artifact = standIns?.has(name) ? await standIns.settingsOf(name) : pinnedArtifact(name);
  return artifact ? ClientArtifact.parse(artifact) : null;
}
