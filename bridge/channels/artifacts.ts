/*
 * Ties the calls on artifact files, and the one that launches a spectacle, to channels that share
 * the prefix `artifact:`.
 */
import type {
  ArtifactFileActionRequest,
  ArtifactFileActionResult,
  ArtifactFileCapabilities,
} from "../../shared/window/artifact-files.ts";
import { request } from "../members.ts";

/**
 * Check `started` first: TypeScript then allows `session` in one case and `reason` in the other.
 * `session` is unknown and needs narrowing before use.
 */
export type SpectacleStart = { started: true; session: unknown } | { started: false; reason: string };

export const artifactMembers = {
  getArtifactFileCapabilities: request<[path: string], ArtifactFileCapabilities>(
    "artifact:get-artifact-file-capabilities",
  ),
  performArtifactFileAction: request<[request: ArtifactFileActionRequest], ArtifactFileActionResult>(
    "artifact:perform-artifact-file-action",
  ),
  /** Resolves to null for what is no text, or too long to show. */
  readArtifactText: request<[path: string], string | null>("artifact:read-artifact-text"),
  revealArtifactForSpectacle: request<[path: string], boolean>("artifact:reveal-artifact-for-spectacle"),
};

/**
 * Takes no path, unlike the reveal call above.
 */
export const spectacleMembers = {
  monsterLaunchSpectacle: request<[], SpectacleStart>("artifact:monster-launch-spectacle"),
};
