// Measures in the whole application how soon a prompt and the first words of its answer are seen.
import type { Page } from "playwright-core";
import { workbenchOpens } from "../../tests/application.ts";
import { beginFilledWalk, threads } from "./filled-walk.ts";
import { median, milliseconds, now } from "./measure.ts";

const runs = 5;
/** As a model takes at the least, so that the answer doesn't arrive while the prompt is still being drawn. */
const thinkingMs = 400;

export async function benchPromptOnScreen(): Promise<string[]> {
  let firstByteAt = 0;
  const walk = await beginFilledWalk({
    partner() {
      firstByteAt = now() + thinkingMs;
      return { text: "§ is how this answer begins, and so it goes on.", delayMs: thinkingMs, pauseMs: 5 };
    },
  });
  try {
    const { page } = await walk.start();
    await workbenchOpens(page);
    await page.click("#composer-input");
    const taken: Times[] = [];
    for (let count = 1; count <= 2 * runs; count++) {
      await page.emulateMedia({ reducedMotion: count > runs ? "reduce" : "no-preference" });
      taken.push(await sendPrompt(page, count, () => firstByteAt));
    }
    const usual = (name: keyof Times, from = 0) =>
      milliseconds(median(taken.slice(from, from + runs).map((times) => times[name])));
    return [
      `among ${threads} threads a prompt is on screen ${usual("prompt")} after Enter, a typed letter after ` +
        `${usual("key")} (goal: 50 ms)`,
      `its answer's first character ${usual("answer")} after the gateway's first byte, with reduced motion (the text ` +
        `isn't paced) ${usual("answer", runs)}; a bare request to the host and a frame take ${usual("bridge")} (goal: 100 ms)`,
    ];
  } finally {
    await walk.end();
  }
}

type Times = Record<"key" | "bridge" | "prompt" | "answer", number>;

async function sendPrompt(page: Page, count: number, firstByteAt: () => number): Promise<Times> {
  await page.keyboard.type("a prompt as a person types it ", { delay: 30 });
  const key = await fromKeyToScreen(page, "Q", "#composer-input", 1);
  const bridge = await requestAndFrame(page);
  const answerSeen = await watchFor(page, "#message-stream", "§", count);
  const prompt = await fromKeyToScreen(page, "Enter", "#message-stream", count);
  const answer = (await answerSeen()) - firstByteAt();
  await page.locator("#send-button:not(.stop-mode)").waitFor();
  return { key, bridge, prompt, answer };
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
