import { resolve } from "node:path";
import type { VideoCorvantaArtifactKind, VideoCorvantaRenderResult } from "../../../../shared/video/render.ts";
import {
  allowedRetryOperations,
  assertCompleteArtifactSet,
  type RenderRegistration,
  type TerminalArtifact,
} from "../files/artifacts.ts";
import { inspectStoredPath, type VideoCorvantaStoredPathIdentity } from "../files/file-identity.ts";

/** Only a verified artifact has a path and an identity. */
export interface PinnedArtifact {
  kind: VideoCorvantaArtifactKind;
  path: string | null;
  verified: boolean;
  identity: VideoCorvantaStoredPathIdentity | null;
}

export interface VideoCorvantaRenderRecord extends Omit<RenderRegistration, "artifacts"> {
  renderId: string;
  artifacts: (PinnedArtifact & { artifactId: string })[];
}

/** Digests whole files and folders, so it runs before a change is queued. */
export async function pinArtifacts(artifacts: readonly TerminalArtifact[]): Promise<PinnedArtifact[]> {
  assertCompleteArtifactSet(artifacts);
  return Promise.all(
    artifacts.map(async ({ kind, path, verificationState }) =>
      verificationState === "verified"
        ? { kind, path: resolve(path), verified: true, identity: await inspectStoredPath(path) }
        : { kind, path: null, verified: false, identity: null },
    ),
  );
}

/** The device is left out: its number can change when the computer restarts. */
export const sameStoredPath = (one: PinnedArtifact["identity"], other: PinnedArtifact["identity"]): boolean =>
  one !== null &&
  other !== null &&
  (["realPath", "type", "inode", "contentsSha256"] as const).every((field) => one[field] === other[field]);

/** Rejects if the artifact can't be inspected. */
export const isUnchanged = async ({ path, identity }: PinnedArtifact): Promise<boolean> =>
  path !== null && sameStoredPath(identity, await inspectStoredPath(path));

export function publicRender(render: VideoCorvantaRenderRecord): VideoCorvantaRenderResult {
  const operations = allowedRetryOperations(render);
  return {
    status: render.status,
    artifacts: render.artifacts.map(({ kind, artifactId, verified }) => ({ kind, artifactId, verified })),
    ...(operations.length > 0 && { retry: { renderId: render.renderId, operations } }),
  };
}
