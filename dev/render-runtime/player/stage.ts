import { createElement } from "react";
import { flushSync } from "react-dom";
import { createRoot } from "react-dom/client";
import { Timeline } from "../framework/timeline.ts";
import { watchChanges } from "./changes.ts";
import { loadScene } from "./load-scene.ts";
import type { SceneBundle } from "./scene-bundle.ts";
import { preloadPictures, settle } from "./settle.ts";

/** Resolves, when the frame is drawn whole, to false if it looks like the one before. Rejects with what the scene threw. */
export type ShowFrame = (frame: number) => Promise<boolean>;

export async function mountScene(stage: HTMLElement, bundle: SceneBundle): Promise<ShowFrame> {
  const { width, height, fps, durationInFrames, props } = bundle;
  const failures: unknown[] = [];
  addEventListener("securitypolicyviolation", ({ blockedURI }) => {
    failures.push(new Error(`The scene asked for "${blockedURI}", which is not one of its assets.`));
  });
  // The browser forgets a picture that no element holds.
  document.querySelector("#pictures")!.append(...(await preloadPictures(bundle.assets)));
  const Scene = loadScene(bundle);
  const root = createRoot(stage, { onUncaughtError: (error) => failures.push(error) });
  const hasChanged = watchChanges(stage, bundle);

  return async (frame) => {
    const value = { width, height, fps, durationInFrames, frame };
    flushSync(() => root.render(createElement(Timeline, { value }, createElement(Scene, props))));
    await settle(stage, frame / fps);
    if (failures.length > 0) throw failures[0];
    return hasChanged();
  };
}
