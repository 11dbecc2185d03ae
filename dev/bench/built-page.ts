/*
 * Bundles an HTML page with Vite in memory and opens it in a browser, without a server and without
 * writing the bundle to disk. The built files are kept in a map by name, and the browser's
 * requests to a made-up origin are answered from it. The caller gets the page and has to close it,
 * which ends the browser.
 */
import { join } from "node:path";
import { chromium, type Page } from "playwright-core";
import { build } from "vite";
import { findBrowser } from "../../desktop/checkout/browser.ts";

/**
 * Names under "invalid" never resolve, so nothing but the route below can answer.
 */
const origin = "https://page.invalid";

export interface BuiltPage {
  page: Page;
  close(): Promise<void>;
}

/** Builds a page of this checkout as it would ship and opens it in a window of the usual size. */
export async function openBuiltPage(folder: string, name: string): Promise<BuiltPage> {
  const files = await buildFiles(folder, name);
  // Chromium doesn't start as root with its sandbox on. Where getuid doesn't exist, as on Windows,
  // the sandbox stays on.
  const browser = await chromium.launch({ executablePath: findBrowser(), chromiumSandbox: process.getuid?.() !== 0 });
  const page = await browser.newPage({ viewport: { width: 1560, height: 980 } });
  // Has to be in place before the page is opened, as the document itself comes through it.
  await page.route(`${origin}/**`, (route) => {
    const path = new URL(route.request().url()).pathname.slice(1);
    const body = files.get(path);
    return body === undefined ? route.fulfill({ status: 404 }) : route.fulfill({ body, contentType: typeOf(path) });
  });
  await page.goto(`${origin}/${name}`);
  return { page, close: () => browser.close() };
}

async function buildFiles(folder: string, name: string): Promise<Map<string, string | Buffer>> {
  const result = await build({
    configFile: false,
    logLevel: "error",
    publicDir: false,
    root: folder,
    build: { write: false, target: "esnext", assetsInlineLimit: 0, rolldownOptions: { input: join(folder, name) } },
  });
  // Vite returns one result or a list of them, or a watcher, which has no output.
  const outputs = [result].flat().flatMap((built) => ("output" in built ? built.output : []));
  return new Map(
    outputs.map((file) => [file.fileName, file.type === "chunk" ? file.code : Buffer.from(file.source as Uint8Array)]),
  );
}

/**
 * Browsers refuse a module script that isn't served with a JavaScript type.
 */
function typeOf(path: string): string {
  if (path.endsWith(".html")) return "text/html; charset=utf-8";
  if (path.endsWith(".js")) return "text/javascript";
  return path.endsWith(".css") ? "text/css" : "application/octet-stream";
}
