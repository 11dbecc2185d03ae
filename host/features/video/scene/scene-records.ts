export const SCENE_ENTRYPOINT = "src/Scene.tsx";

export interface SceneModule {
  relativePath: string;
  source: string;
}

export interface VideoCorvantaSceneSourceInput {
  files: readonly SceneModule[];
  assetNames: readonly string[];
  durationSeconds: number;
  props: unknown;
  /** The props that `Scene` must read. */
  requiredSceneProps?: readonly string[];
}

export interface ValidatedVideoCorvantaScene {
  entrypoint: typeof SCENE_ENTRYPOINT;
  /** The entry module comes first. */
  files: (SceneModule & { sha256: string })[];
  props: unknown;
  propsJson: string;
  propsSha256: string;
  assetNames: string[];
  durationSeconds: number;
  durationFrames: number;
  sourceHash: string;
}

export interface AssetAlias {
  alias: string;
  /** The alias with the file's extension. */
  targetName: string;
}

/** The one module of a clip, which still names its assets by their aliases. */
export interface SceneToCheck {
  source: string;
  aliases: AssetAlias[];
  props: unknown;
  durationSeconds: number;
}
