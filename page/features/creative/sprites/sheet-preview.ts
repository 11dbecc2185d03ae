/*
 * Draws a frame of a sheet, or a hint when there is none, on the preview canvas, and runs the loop
 * that plays the frames. The loop and its caller share one `PreviewState`, which is changed in
 * place: the loop sets `frame` and then calls `show`. Speed and active frames are read anew for
 * each animation frame, so changes to them take effect while the sheet plays.
 */
import { coloursOf } from "../canvas/canvas-colours.ts";
import { type Background, drawFrame, frameSize, nextActiveFrame, PAPER } from "./frames.ts";
import { t } from "./texts.ts";

/** The sheet that is shown. */
export interface PreviewState {
  path: string;
  /** Also names the exported files. */
  label: string;
  dataUrl: string;
  image: HTMLImageElement;
  /**
   * Counts from 0, row by row through the sheet, and is also the index into `activeFrames`.
   */
  frame: number;
  playing: boolean;
  fps: number;
  background: Background;
  activeFrames: boolean[];
  /** The animation frame that is asked for; 0 without one. */
  raf: number;
  /** When the frame changed last. */
  lastFrameAt: number;
}

/**
 * The side of a checkerboard square in canvas pixels, also used as the margin of the hint.
 */
const SQUARE = 16;

export function drawPreviewFrame(canvas: HTMLCanvasElement, { image, frame, background }: PreviewState): void {
  const context = canvas.getContext("2d")!;
  drawBackground(canvas, context, background);
  const { width, height } = frameSize(image);
  // The smaller ratio lets the whole frame fit. A frame of 64 by 80 on a canvas of 320 by 320 gets
  // min(5, 4) = 4, so it is drawn 256 by 320, at x 32 and y 0.
  const scale = Math.min(canvas.width / width, canvas.height / height);
  const [x, y] = [(canvas.width - width * scale) / 2, (canvas.height - height * scale) / 2];
  drawFrame(context, image, frame, { x, y, width: width * scale, height: height * scale });
}

export function drawEmptyPreview(canvas: HTMLCanvasElement, background: Background): void {
  const context = canvas.getContext("2d")!;
  drawBackground(canvas, context, background);
  context.fillStyle = background === "light" ? coloursOf(canvas)["slice-line"] : getComputedStyle(canvas).color;
  context.font = "16px sans-serif";
  context.textAlign = "center";
  // The last argument is the greatest width: a longer hint is condensed to keep the margin on both
  // sides.
  context.fillText(t("dropSheet"), canvas.width / 2, canvas.height / 2, canvas.width - 2 * SQUARE);
}

function drawBackground(canvas: HTMLCanvasElement, context: CanvasRenderingContext2D, background: Background): void {
  const { width, height } = canvas;
  // Needed before the early return: on the transparent background nothing else would remove the
  // frame drawn before.
  context.clearRect(0, 0, width, height);
  if (background === "transparent") return;
  const colours = coloursOf(canvas);
  context.fillStyle = background === "light" ? PAPER : colours["canvas-ground"];
  context.fillRect(0, 0, width, height);
  if (background === "light") return;
  context.fillStyle = colours["canvas-placeholder"];
  // Only every other square is painted, and the ground shows between them. The first row starts at
  // 0, 32, 64 and the second at 16, 48, 80.
  for (let y = 0; y < height; y += SQUARE) {
    for (let x = (y / SQUARE) % 2 === 0 ? 0 : SQUARE; x < width; x += 2 * SQUARE)
      context.fillRect(x, y, SQUARE, SQUARE);
  }
}

export interface Playback {
  /** `now` is the clock of animation frames. */
  setPreviewPlaying(preview: PreviewState, playing: boolean): void;
}

/** `show` draws the frame after each change. */
export function createPlayback(show: () => void): Playback {
  function animatePreview(preview: PreviewState, now: number): void {
    // Also ends the loop when `show` itself stops the preview, since another animation frame is
    // asked for after it.
    if (!preview.playing) return;
    // At 10 frames a second a frame stays for at least 100 ms. The lower bound of 1 keeps a speed
    // of 0 from dividing by zero.
    if (now - preview.lastFrameAt >= 1_000 / Math.max(1, preview.fps)) {
      preview.frame = nextActiveFrame(preview.activeFrames, preview.frame);
      preview.lastFrameAt = now;
      show();
    }
    ask(preview);
  }

  function ask(preview: PreviewState): void {
    preview.raf = requestAnimationFrame((now) => animatePreview(preview, now));
  }

  return {
    // The pending request is cancelled first, so starting twice doesn't leave two loops running on
    // one preview. The time is set anew, so the first frame is shown for its full length after a
    // pause.
    setPreviewPlaying(preview, playing) {
      cancelAnimationFrame(preview.raf);
      preview.raf = 0;
      preview.playing = playing;
      if (!playing) return;
      preview.lastFrameAt = performance.now();
      ask(preview);
    },
  };
}
