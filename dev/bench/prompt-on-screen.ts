// Measures in the whole application how soon a prompt and the first words of its answer are seen.
import type { Page } from "playwright-core";
import { workbenchOpens } from "../../tests/application.ts";
import { beginFilledWalk, threads } from "./filled-walk.ts";
import { median, milliseconds, now } from "./measure.ts";

const runs = 11;
/** As a model takes at the least, so that the answer doesn't arrive while the prompt is still being drawn. */
const thinkingMs = 400;

export async function benchPromptOnScreen(): Promise<string[]> {
  let firstByteAt = 0;
  const walk = await beginFilledWalk({
    partner() {
      firstByteAt = now() + thinkingMs;
      return { text: "§ is how this answer begins, and so it goes on.", delayMs: thinkingMs, pauseMs: 30 };
    },
  });
  try {
    const { page } = await walk.start();
    await workbenchOpens(page);
    const times = { key: [] as number[], prompt: [] as number[], bridge: [] as number[], answer: [] as number[] };
    await page.click("#composer-input");
    for (let run = 1; run <= runs; run++) {
      await page.keyboard.type("a prompt ");
      times.key.push(await fromKeyToScreen(page, "Q", "#composer-input", 1));
      const answerSeen = await watchFor(page, "#message-stream", "§", run);
      times.prompt.push(await fromKeyToScreen(page, "Enter", "#message-stream", run));
      times.answer.push((await answerSeen()) - firstByteAt);
      await page.locator("#send-button:not(.stop-mode)").waitFor();
      times.bridge.push(await requestAndFrame(page));
    }
    const shown = (name: keyof typeof times) => milliseconds(median(times[name]));
    return [
      `among ${threads} threads a prompt is on screen ${shown("prompt")} after Enter, a typed letter after ` +
        `${shown("key")} (goal: 50 ms)`,
      `its answer's first character ${shown("answer")} after the gateway's first byte; a bare request to the host and ` +
        `a frame take ${shown("bridge")} (goal: 100 ms)`,
    ];
  } finally {
    await walk.end();
  }
}

/** Until the letter Q stands in the place that many times. */
async function fromKeyToScreen(page: Page, key: string, place: string, count: number): Promise<number> {
  const seen = await watchFor(page, place, "Q", count);
  const pressed = await page.evaluateHandle(() => ({
    at: new Promise<number>((resolve) => {
      const note = ({ timeStamp }: Event) => resolve(performance.timeOrigin + timeStamp);
      addEventListener("keydown", note, { once: true, capture: true });
    }),
  }));
  await page.keyboard.press(key);
  return (await seen()) - (await pressed.evaluate(({ at }) => at));
}

/** Returns a function that waits for the end of the first frame in which the place holds the mark that many times. */
async function watchFor(page: Page, place: string, mark: string, count: number): Promise<() => Promise<number>> {
  const watch = await page.evaluateHandle(
    ({ place, mark, count }) => ({
      at: new Promise<number>((resolve) => {
        requestAnimationFrame(function look() {
          const { value, textContent } = document.querySelector(place) as HTMLTextAreaElement;
          if ((value ?? textContent).split(mark).length <= count) return void requestAnimationFrame(look);
          // A task that a frame queues runs when that frame is painted.
          setTimeout(() => resolve(performance.timeOrigin + performance.now()));
        });
      }),
    }),
    { place, mark, count },
  );
  return () => watch.evaluate(({ at }) => at);
}

function requestAndFrame(page: Page): Promise<number> {
  return page.evaluate(async () => {
    const start = performance.now();
    await corvantaApi.getSession("none");
    await new Promise((painted) => requestAnimationFrame(() => setTimeout(painted)));
    return performance.now() - start;
  });
}
