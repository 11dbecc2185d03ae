// Measures what a long thread costs: opening it, and a frame while an answer streams into it.
import { readFileSync } from "node:fs";
import { join } from "node:path";
import type { Page } from "playwright-core";
import { openBuiltPage } from "./built-page.ts";

const pages = join(import.meta.dirname, "..", "pages");
const sample = readFileSync(join(pages, "markdown", "sample.md"), "utf8");
/**
 * Earlier turns get only the start of the sample, while the answer that streams in is the whole of
 * it.
 */
const earlierAnswer = sample.slice(0, 600);
const longThread = 300;
const frames = 180;
const runs = 5;

export async function benchConversation(): Promise<string[]> {
  const { page, close } = await openBuiltPage(join(pages, "conversation"), "cost.html");
  try {
    await page.waitForFunction(() => "streamAnswer" in globalThis);
    const short: Run[] = [];
    const long: Run[] = [];
    // Short and long threads take turns, so a slow spell of the machine falls on both and distorts
    // their ratio less.
    for (let run = 0; run < runs; run++) {
      short.push(await measure(page, 1));
      long.push(await measure(page, longThread));
    }
    const [shortFrame, longFrame] = [median(short, "frame"), median(long, "frame")];
    return [
      `opening a thread of ${longThread} turns takes ${median(long, "opening").toFixed(0)} ms (goal: 200 ms)`,
      `while an answer streams in it, a frame costs ${longFrame.toFixed(1)} ms (goal: 8 ms), ` +
        `${(longFrame / shortFrame).toFixed(2)} times the ${shortFrame.toFixed(1)} ms in a thread of one (goal: 1.5)`,
    ];
  } finally {
    await close();
  }
}

/**
 * Both figures are in milliseconds.
 */
interface Run {
  opening: number;
  frame: number;
}

/** A frame's cost is all that the page's thread does: script, style, layout and paint. */
async function measure(page: Page, turns: number): Promise<Run> {
  const opening = await page.evaluate(([count, text]) => openThread(count, text), [turns, earlierAnswer] as const);
  const devtools = await page.context().newCDPSession(page);
  // Switched on after the thread is open, so the opening isn't part of a frame's cost. Thread
  // ticks count the time the thread works, not the time it waits.
  await devtools.send("Performance.enable", { timeDomain: "threadTicks" });
  await page.evaluate(([text, count]) => streamAnswer(text, count), [sample, frames] as const);
  const { metrics } = await devtools.send("Performance.getMetrics");
  await devtools.detach();
  // The total is in seconds and covers the whole stream: 1.44 s over 180 frames is 8 ms a frame.
  const seconds = metrics.find(({ name }) => name === "TaskDuration")!.value;
  return { opening, frame: (seconds * 1000) / frames };
}

/**
 * Sorts a new list, so the runs keep their order. Of five values it takes the third. With an even
 * number it would take the upper of the middle two, and it needs at least one.
 */
function median(measured: readonly Run[], figure: keyof Run): number {
  return measured.map((run) => run[figure]).sort((a, b) => a - b)[Math.floor(measured.length / 2)]!;
}
