// Measures the capture of a site against the least that it has to do: three pages, each loaded and pictured once.
import { openHiddenPage } from "../../desktop/checkout/hidden-pages/hidden-page.ts";
import { captureWebsiteClonerEvidence } from "../../host/features/website-cloner/capture/capture-site.ts";
import { VIEWPORTS } from "../../host/features/website-cloner/capture/capture-viewport.ts";
import { startSampleSites } from "../website-cloner/sample-sites.ts";
import { median, milliseconds, watchEventLoop } from "./measure.ts";

const ROUNDS = 3;

export async function benchWebsiteCapture(): Promise<string[]> {
  const { origin: url, close } = await startSampleSites();
  // The same opener serves the bare screenshots and the capture, so the two differ in what they do
  // with a page and not in the kind of page.
  const hiddenPages = { open: openHiddenPage };
  async function picture(size: { width: number; height: number }): Promise<void> {
    const page = await hiddenPages.open({ ...size, allowsRequest: () => true });
    await page.load(url);
    // The size is asked for after loading, when the content has its height, so the picture covers
    // the whole page and not just the viewport.
    await page.capture({ x: 0, y: 0, ...(await page.contentSize()) });
    await page.close();
  }
  const rounds = [];
  for (let round = 0; round < ROUNDS; round++) {
    // The sizes are pictured side by side, so the floor is about as long as the slowest of them,
    // not their sum.
    const floor = await watchEventLoop(() => Promise.all(Object.values(VIEWPORTS).map(picture)));
    // The capture's figures lie at the top of the record and the floor's one level below, which
    // keeps their equal names apart.
    rounds.push({ ...(await watchEventLoop(() => captureWebsiteClonerEvidence({ url, hiddenPages }))), floor });
  }
  close();
  const took = median(rounds.map((round) => round.took));
  const floor = median(rounds.map((round) => round.floor.took));
  return [
    `a landing page at three sizes takes ${milliseconds(took)}: ${(took / floor).toFixed(2)} times three bare screenshots (${milliseconds(floor)})`,
    `meanwhile the host stands still for ${milliseconds(median(rounds.map((round) => round.stall)))} at most`,
  ];
}
