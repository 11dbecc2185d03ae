// Films the scene of this folder into resources/opening, a clip for each theme: node dev/opening/render-opening.ts
import { spawn } from "node:child_process";
import { mkdirSync, statSync } from "node:fs";
import { join } from "node:path";
import { chromium, type Page } from "playwright-core";
import { createServer } from "vite";
import { findBrowser } from "../../desktop/checkout/browser.ts";
import { checkout } from "../build/when-outdated.ts";

const framesPerSecond = 60;
/**
 * 0.8 seconds at 60 frames make 48 pictures, the last at about 783 ms. The scene's animations are
 * over by 600 ms, so the clip ends on its finished state.
 */
const durationMs = 800;
const folder = join(checkout, "resources", "opening");

const server = await createServer({ configFile: false, root: checkout, logLevel: "warn" });
await server.listen();
const browser = await chromium.launch({ executablePath: findBrowser() });
const page = await browser.newPage({ deviceScaleFactor: 2 });
await page.goto(new URL("dev/opening/index.html", server.resolvedUrls?.local[0]).href);
// The scene sets `showMoment` last, after its fonts have loaded and its animations exist, so its
// presence means that filming can begin.
await page.waitForFunction(() => "showMoment" in globalThis);
mkdirSync(folder, { recursive: true });
for (const theme of ["dark", "light"]) {
  // This function runs in the page, where the loop's variable doesn't exist, so the theme is
  // handed over as an argument.
  await page.evaluate((theme) => {
    document.documentElement.dataset.theme = theme;
  }, theme);
  const file = join(folder, `opening-${theme}.webm`);
  await film(page, file);
  console.log(`${file}: ${Math.ceil(statSync(file).size / 1_024)} KB`);
}
await browser.close();
await server.close();

async function film(page: Page, file: string): Promise<void> {
  const input = ["-f", "image2pipe", "-framerate", String(framesPerSecond), "-c:v", "png", "-i", "-"];
  // The pixel format has an alpha channel, which keeps the transparent background of the
  // screenshots.
  const output = ["-c:v", "libvpx-vp9", "-pix_fmt", "yuva420p", "-crf", "18", "-b:v", "0"];
  const encoder = spawn("ffmpeg", ["-y", "-loglevel", "error", ...input, ...output, file], {
    stdio: ["pipe", "inherit", "inherit"],
  });
  // Listening starts before the first frame is written, so an early exit isn't missed.
  const ended = new Promise((resolve) => encoder.once("exit", resolve));
  const stage = page.locator("#stage");
  for (let frame = 0; frame < (durationMs / 1_000) * framesPerSecond; frame++) {
    await page.evaluate((time) => showMoment(time), (frame * 1_000) / framesPerSecond);
    encoder.stdin.write(await stage.screenshot({ omitBackground: true }));
  }
  // The end of the input tells ffmpeg that no frame follows. Without it the wait below would not
  // finish.
  encoder.stdin.end();
  if ((await ended) !== 0) throw new Error(`${file} could not be encoded.`);
}
