import type { SceneBundle } from "./scene-bundle.ts";

/** Elements whose look can change while the markup stays the same. */
const RESTLESS = "video, canvas, input, textarea, select, marquee, animate, animateMotion, animateTransform, set";

/**
 * Returns a function that tells whether the stage may look different than at its last call. A screenshot costs many
 * times what a frame's markup does, and most clips hold still for a good part of their length.
 */
export function watchChanges(stage: HTMLElement, { touchesElements, assets }: SceneBundle): () => boolean {
  if (touchesElements || assets.some((name) => /\.(gif|webp|svg)$/.test(name))) return () => true;
  let isTouched = true;
  const observer = new MutationObserver(() => {
    isTouched = true;
  });
  observer.observe(document, { subtree: true, childList: true, attributes: true, characterData: true });

  return () => {
    const hasChanged = observer.takeRecords().length > 0 || isTouched;
    // An animation that has just ended is no longer listed, but its end still has to be drawn.
    isTouched = stage.querySelector(RESTLESS) !== null || stage.getAnimations({ subtree: true }).length > 0;
    return hasChanged || isTouched;
  };
}
