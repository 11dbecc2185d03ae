/*
 * Has the application clone pages from local sample sites and build a game demo, approving each
 * permission card as a user would. A small shell script takes the place of npm, so install and
 * build run without packages, while the error it reports can be provoked from a test. The tests
 * share one page and one workspace, and each waits for the running turn to end before the next one
 * sends.
 */
import { appendFileSync, existsSync, mkdirSync, readFileSync, writeFileSync } from "node:fs";
import { delimiter, join } from "node:path";
import type { Page } from "playwright-core";
import { afterAll, beforeAll, expect, test } from "vitest";
import { startSampleSites } from "../dev/website-cloner/sample-sites.ts";
import { beginWalk, openFolder, send, signIn, type Walk, workbenchOpens } from "./application.ts";

/** Three browsers on a busy machine. */
const CAPTURE_MS = 180_000;

/** Refuses to build before an install, and while a source holds the type error. */
const npm = `#!/bin/sh
[ "$1" = install ] && exec mkdir -p node_modules
[ -d node_modules ] || { echo "sh: next: command not found"; exit 127; }
grep -rl "count: number = 'three'" src | sed "s/.*/.\\/&:1:7 Type error: Type 'string' is not assignable to type 'number'./" | grep . && exit 1
mkdir -p out && echo "<h1>Built</h1>" > out/index.html
`;

/**
 * Started while the module loads, before the hooks run; afterAll closes them.
 */
const sites = await startSampleSites();
let walk: Walk;
let page: Page;
let workspace: string;

beforeAll(async () => {
  walk = await beginWalk();
  const programs = join(walk.dataFolder, "programs");
  workspace = join(walk.dataFolder, "work");
  for (const folder of [programs, workspace]) mkdirSync(folder);
  writeFileSync(join(programs, "npm"), npm, { mode: 0o755 });
  // The folder with the script stands first in PATH, so it is found before an installed npm, while
  // other programs are still found behind it.
  ({ page } = await walk.start({ PATH: programs + delimiter + process.env.PATH }));
  await signIn(page);
  await workbenchOpens(page);
  await openFolder(page, workspace);
});
afterAll(async () => {
  sites.close();
  await walk.end();
});

const card = (text: string | RegExp) => page.locator("#permission-approval", { hasText: text });

/**
 * The click itself waits for the card, so the long limit covers the work that comes before it.
 */
async function allow(text: string | RegExp): Promise<void> {
  await card(text).getByRole("button", { name: "允许一次" }).click({ timeout: CAPTURE_MS });
}

/**
 * While a turn runs, the send button is in stop mode; its return marks the end of the turn.
 */
const rests = () => page.locator("#send-button:not(.stop-mode)").waitFor();

test("a site is captured, written, built, repaired and delivered", { timeout: 2 * CAPTURE_MS }, async () => {
  await send(page, `把这个网页照原样复刻下来 ${sites.origin}/workshop`);
  await allow("website_cloner_evidence");
  await card("node_project").waitFor({ timeout: CAPTURE_MS });
  const screenshot = page.locator(".block-image-gallery img").first();
  await expect.poll(() => screenshot.evaluate((image: HTMLImageElement) => image.naturalWidth)).toBeGreaterThan(0);
  await allow("node_project");

  // The card is awaited but not yet allowed. While the application waits for the answer, the
  // written project can be read and changed without a race.
  await card(/npm.*install/).waitFor();
  const project = join(workspace, "127-0-0-1-clone");
  const file = (path: string) => readFileSync(join(project, path), "utf8");
  expect(file("public/images/hills.svg")).toContain("#2f5d46");
  // What the page shows beside its texts: a form, a web font and small drawings.
  expect(file("src/lib/site-data.ts")).toMatch(/"label": "E-mail",\s+"placeholder": "you@example.com"/);
  expect(file("src/app/fonts.css")).toContain('font-family: "Workshop Sans"');
  // The s flag lets the dot cross lines, and without the m flag ^ means the start of the file: the
  // import must come first, the font may be used anywhere after it.
  expect(file("src/app/globals.css")).toMatch(/^@import ".\/fonts.css";.*"Workshop Sans"/s);
  const icons = [...file("src/lib/site-data.ts").matchAll(/"icon": "(.*?)"/g)].map(([, path]) => path!);
  // Comparing with six times true checks the number of icons as well as their content.
  expect(icons.map((path) => /<(?:path|circle|image)/.test(file(`public${path}`)))).toEqual(Array(6).fill(true));
  // This is the exact text that the npm script searches for. The build then fails and names the
  // file, which leads to the request to change Footer.tsx below.
  appendFileSync(join(project, "src/components/Footer.tsx"), "const count: number = 'three'\n");
  await allow(/npm.*install/);
  await allow("Footer.tsx");
  // The script writes this file only after its search finds no type error, so its existence proves
  // the repair.
  await expect.poll(() => existsSync(join(project, "out/index.html"))).toBe(true);
  await rests();
  await page.getByText("网站已经重建好").waitFor();
  await page.locator(".artifact-project-card").getByRole("button", { name: "预览" }).click();
  await page.getByText("桌面预览 · 已载入").waitFor();
  await page.getByRole("button", { name: "返回会话" }).click();
});

test("a challenge is refused with its reason", { timeout: 2 * CAPTURE_MS }, async () => {
  await send(page, `复刻 ${sites.origin}/challenge`);
  await allow("website_cloner_evidence");
  await page.getByText("目标网站启用了人机验证").filter({ visible: true }).first().waitFor({ timeout: CAPTURE_MS });
  await rests();
});

test("a game demo is a folder with a project", async () => {
  await send(page, "/game-live-demo 接星星");
  await allow("game_live_demo");
  await page.getByText("即可试玩").filter({ visible: true }).first().waitFor();
  expect(existsSync(join(workspace, "game-demo/src/main.jsx"))).toBe(true);
  await rests();
});
