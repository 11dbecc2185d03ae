// Single frames of scenes, drawn exactly as a render draws them: for posters, and for tests that need no MP4.
import { mkdtemp, realpath, rm } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import ts from "typescript-api";
import { findBrowser } from "../../desktop/checkout/browser.ts";
import { SCENE_ENTRYPOINT } from "../../host/features/video/scene/scene-records.ts";
import { bundlePlayer } from "./bundle.ts";
import { Browser, LOCKED_BROWSER_SWITCHES } from "./driver/browser.ts";
import { writePreview } from "./driver/preview.ts";
import { ScenePage } from "./driver/scene-page.ts";

export interface StillScene {
  /** Not checked here. It names its assets with their extensions. */
  source: string;
  props: unknown;
  durationFrames: number;
  /** The file of each asset, by its name. */
  assets?: Record<string, string>;
}

export interface Studio extends AsyncDisposable {
  /** PNG pictures of 1920 × 1080. Rejects with what the scene threw. Several calls may run at once. */
  stills(scene: StillScene, frames: readonly number[]): Promise<Buffer[]>;
  still(scene: StillScene, frame: number): Promise<Buffer>;
}

export async function openStudio({ frameLimitMs }: { frameLimitMs?: number } = {}): Promise<Studio> {
  const tools = { ts, player: await bundlePlayer() };
  const root = await mkdtemp(join(await realpath(tmpdir()), "corvanta-stills-"));
  const browser = new Browser(findBrowser(), LOCKED_BROWSER_SWITCHES);
  let scenes = 0;

  async function stills({ source, assets = {}, ...scene }: StillScene, frames: readonly number[]): Promise<Buffer[]> {
    const folder = join(root, `${++scenes}`);
    const modules = [{ relativePath: SCENE_ENTRYPOINT, source }];
    await writePreview(folder, { ...scene, sceneHash: "still", modules, assets }, tools);
    await using page = new ScenePage(browser, folder, { format: "png" }, frameLimitMs);
    await page.open();
    const pictures: Buffer[] = [];
    for (const frame of frames) pictures.push(await page.capture(frame));
    return pictures;
  }

  return {
    stills,
    still: async (scene, frame) => (await stills(scene, [frame]))[0]!,
    async [Symbol.asyncDispose]() {
      await browser[Symbol.asyncDispose]();
      await rm(root, { recursive: true, force: true });
    },
  };
}
