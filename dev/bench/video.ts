// Measures a whole render against the least that it has to do: a screenshot for each frame, and their encoding.
import { join } from "node:path";
import { findBrowser } from "../../desktop/checkout/browser.ts";
import { CHECKOUT_RUNTIME } from "../../host/features/video/wiring/video-renderer.ts";
import { VIDEO_CORVANTA_VIDEO_PROFILE } from "../../shared/video/limits.ts";
import { Browser, LOCKED_BROWSER_SWITCHES } from "../render-runtime/driver/browser.ts";
import { encodeMp4, FRAME_FORMAT } from "../render-runtime/driver/encoder.ts";
import { AVATAR_GRID, openTrialRenderer } from "../render-runtime/renderer.fixture.ts";
import { median, milliseconds, watchEventLoop } from "./measure.ts";

const ROUNDS = 3;

export async function benchVideo(): Promise<string[]> {
  const trial = openTrialRenderer();
  try {
    // A packaged application doesn't pack its runtime.
    await trial.standIns.settingsOf(CHECKOUT_RUNTIME);
    // Done once and ahead of the rounds, so that the installation has its own figure and doesn't
    // weigh on the first render.
    const first = await watchEventLoop(() => trial.renderer.prepare());
    const rounds = [];
    // The bare encoding and the real render take turns, so a machine that slows down midway
    // affects both sides of the ratio.
    for (let round = 0; round < ROUNDS; round++) {
      const floor = await watchEventLoop(() => encodeBlankPage(join(trial.folder, "blank.mp4")));
      const render = await watchEventLoop(async () => {
        // A render that was turned down early would look fast, so any other outcome ends the
        // benchmark with the collected faults.
        if ((await trial.render(AVATAR_GRID)).status !== "complete") throw new Error(trial.faults.join("\n"));
      });
      rounds.push({ ...render, floor: floor.took });
    }
    // Each median is taken by itself, so the time and the stalls reported may come from different
    // rounds.
    const took = median(rounds.map((round) => round.took));
    const floor = median(rounds.map((round) => round.floor));
    const stall = median(rounds.map((round) => round.stall));
    const ownStall = median(rounds.map((round) => round.ownStall));
    return [
      `installing the runtime takes ${milliseconds(first.took)}; the host stands still for ${milliseconds(first.stall)} at most`,
      `a clip of ${AVATAR_GRID.frames} frames, checked, verified and published, takes ${milliseconds(took)}: ${(took / floor).toFixed(2)} times as many screenshots of a blank page and their encoding (${milliseconds(floor)}; the aim is 1.5)`,
      `meanwhile the host stands still for ${milliseconds(stall)} at most, ${milliseconds(ownStall)} of it its own work (the aim is 20 ms)`,
    ];
  } finally {
    trial.close();
  }
}

/**
 * The least work for a clip: as many screenshots as the real one has frames, at the same size,
 * passed through the same encoder. The browser is disposed of when the function is left, also
 * after an error.
 */
async function encodeBlankPage(file: string): Promise<void> {
  await using browser = new Browser(findBrowser(), LOCKED_BROWSER_SWITCHES);
  const { targetId } = await browser.send<{ targetId: string }>("Target.createTarget", {
    url: "about:blank",
    newWindow: true,
  });
  // A flat session shares the browser's one connection, so the page's commands below carry the
  // session id to reach it.
  const { sessionId } = await browser.send<{ sessionId: string }>("Target.attachToTarget", { targetId, flatten: true });
  // A scale factor of 1 makes one page pixel one picture pixel, so the screenshots have the
  // profile's exact size.
  const { width, height } = VIDEO_CORVANTA_VIDEO_PROFILE;
  await browser.send(
    "Emulation.setDeviceMetricsOverride",
    { width, height, deviceScaleFactor: 1, mobile: false },
    sessionId,
  );
  // A generator takes the next screenshot when the encoder asks for it, so taking and encoding
  // overlap instead of following each other.
  async function* screenshots(): AsyncGenerator<Buffer> {
    for (let frame = 0; frame < AVATAR_GRID.frames; frame++) {
      const format = { ...FRAME_FORMAT, optimizeForSpeed: true };
      const { data } = await browser.send<{ data: string }>("Page.captureScreenshot", format, sessionId);
      yield Buffer.from(data, "base64");
    }
  }
  // Has to be awaited here: returning earlier would dispose of the browser while screenshots are
  // still being taken from it.
  await encodeMp4("ffmpeg", screenshots(), file);
}
