// The preview's page. It plays the clip once, or shows the one frame that its address or the driver asks for.
import { bringFonts } from "./fonts.ts";
import { BUNDLE_GLOBAL, type SceneBundle, SHOW_FRAME_GLOBAL } from "./scene-bundle.ts";
import { mountScene, type ShowFrame } from "./stage.ts";
import { closeWaysOut } from "./ways-out.ts";

/**
 * Read as soon as this module runs, so the scene script must have set the global by then.
 */
const bundle: SceneBundle = Reflect.get(globalThis, BUNDLE_GLOBAL);
const target = document.querySelector<HTMLElement>("#target")!;
const stage = document.querySelector<HTMLElement>("#stage")!;
const replay = document.querySelector<HTMLButtonElement>("#replay")!;
const query = new URLSearchParams(location.search);

const nextPaint = () => new Promise(requestAnimationFrame);

function fitWindow(): void {
  // The smaller ratio lets the whole clip fit: 1920 by 1080 in a window of 960 by 1080 gives 0.5.
  // Scaling the stage doesn't change its layout size, so the target gets the scaled one.
  const scale = Math.min(innerWidth / bundle.width, innerHeight / bundle.height);
  Object.assign(target.style, { width: `${bundle.width * scale}px`, height: `${bundle.height * scale}px` });
  stage.style.scale = scale === 1 ? "" : `${scale}`;
}

/** Frames that the machine is too slow for are skipped, so the clip keeps its length. */
async function playOnce(show: ShowFrame): Promise<void> {
  replay.hidden = true;
  const last = bundle.durationInFrames - 1;
  const start = performance.now();
  for (let shown = -1; shown < last; await nextPaint()) {
    // At 30 fps, frame 3 is due after 100 ms. If frame 1 was the last one shown, frame 2 is left
    // out.
    const due = Math.min(last, Math.floor(((performance.now() - start) * bundle.fps) / 1000));
    // A fast screen paints more often than the clip changes, and the same frame isn't rendered
    // again.
    if (due > shown) await show(due);
    shown = due;
  }
  replay.hidden = false;
}

async function showProbeFrame(show: ShowFrame, frame: string): Promise<void> {
  await show(Number(frame));
  await nextPaint();
  // Set after the frame has settled and an animation frame has passed, so whoever waits for the
  // mark doesn't come too early.
  Object.assign(target.dataset, { corvantaProbeFrame: frame, corvantaProbeReady: "true" });
}

function showFailure(error: unknown): void {
  document.querySelector("#failure")!.textContent = String(error);
}

// Must come before `mountScene`, which runs the scene's own code.
closeWaysOut();
bringFonts();
fitWindow();
addEventListener("resize", fitWindow);
/**
 * One promise for all three modes, so the scene is mounted once and a replay reuses it.
 */
const mounted = mountScene(stage, bundle);
const probeFrame = query.get("corvantaProbeFrame");

// The driver may call this at once, since the function itself waits for the mount. A failed mount
// rejects that call.
if (query.has("driven")) Reflect.set(globalThis, SHOW_FRAME_GLOBAL, async (frame: number) => (await mounted)(frame));
else if (probeFrame !== null) mounted.then((show) => showProbeFrame(show, probeFrame)).catch(showFailure);
else {
  const play = () => mounted.then(playOnce).catch(showFailure);
  replay.textContent = navigator.language.startsWith("zh") ? "重播" : "Replay";
  replay.addEventListener("click", play);
  void play();
}
