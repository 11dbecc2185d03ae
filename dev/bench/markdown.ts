// Measures what a long answer costs the page, beside a well-known renderer.
import { readFileSync } from "node:fs";
import { join } from "node:path";
import { chromium } from "playwright-core";
import { build } from "vite";
import { findBrowser } from "../../desktop/checkout/browser.ts";
import type { MarkdownCost } from "../pages/markdown/cost.ts";

const pages = join(import.meta.dirname, "..", "pages", "markdown");
const origin = "https://markdown.invalid";
const length = 100_000;
const pieces = 1_000;

export async function benchMarkdown(): Promise<string[]> {
  const files = await builtFiles();
  const browser = await chromium.launch({ executablePath: findBrowser(), chromiumSandbox: process.getuid?.() !== 0 });
  try {
    const page = await browser.newPage({ viewport: { width: 1560, height: 980 } });
    await page.route(`${origin}/**`, (route) => {
      const path = new URL(route.request().url()).pathname.slice(1);
      const body = files.get(path);
      return body === undefined ? route.fulfill({ status: 404 }) : route.fulfill({ body, contentType: typeOf(path) });
    });
    await page.goto(`${origin}/cost.html`);
    await page.waitForFunction(() => "measureMarkdown" in globalThis);
    return report(
      await page.evaluate(([text, count]) => measureMarkdown(text, count), [longAnswer(), pieces] as const),
    );
  } finally {
    await browser.close();
  }
}

function report({ whole, reference, pieces: times }: MarkdownCost): string[] {
  const sorted = times.toSorted((a, b) => a - b);
  const median = sorted[Math.floor(sorted.length / 2)]!;
  return [
    `a Markdown answer of 100 KB at once: ${ms(whole)}; markdown-it: ${ms(reference)} (goal: no slower)`,
    `the same in ${pieces} pieces: ${ms(median)} a piece, ${ms(sorted.at(-1)!)} at most (goal: 8 ms)`,
  ];
}

const ms = (time: number) => `${time.toFixed(1)} ms`;

/** The sample over and over, with other numbers each time, so that nothing is met twice. */
function longAnswer(): string {
  const sample = readFileSync(join(pages, "sample.md"), "utf8");
  let text = "";
  for (let year = 2025; text.length < length; year++) text += `${sample.replaceAll("2025", String(year))}\n`;
  return text.slice(0, length);
}

async function builtFiles(): Promise<Map<string, string | Buffer>> {
  const result = await build({
    configFile: false,
    logLevel: "error",
    publicDir: false,
    root: pages,
    build: {
      write: false,
      target: "esnext",
      assetsInlineLimit: 0,
      rolldownOptions: { input: join(pages, "cost.html") },
    },
  });
  const outputs = [result].flat().flatMap((built) => ("output" in built ? built.output : []));
  return new Map(
    outputs.map((file) => [file.fileName, file.type === "chunk" ? file.code : Buffer.from(file.source as Uint8Array)]),
  );
}

function typeOf(path: string): string {
  if (path.endsWith(".html")) return "text/html; charset=utf-8";
  if (path.endsWith(".js")) return "text/javascript";
  return path.endsWith(".css") ? "text/css" : "application/octet-stream";
}
