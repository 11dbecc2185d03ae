// What the driver and the player's page hand each other.

/** The global in which the page's scene script leaves a `SceneBundle`. */
export const BUNDLE_GLOBAL = "corvantaScene";
/** The global function with which the driver shows a frame. It resolves, when the frame can be captured, to whether it may differ from the one before. */
export const SHOW_FRAME_GLOBAL = "corvantaShowFrame";

export type CompiledModule = (require: (specifier: string) => unknown, exports: Record<string, unknown>) => void;

export interface SceneBundle {
  width: number;
  height: number;
  fps: number;
  durationInFrames: number;
  props: Record<string, unknown>;
  assets: string[];
  /** The source has refs or effects, with which it may draw or scroll without changing its markup. */
  touchesElements: boolean;
  /** By their paths in lower case. */
  modules: Record<string, CompiledModule>;
}
