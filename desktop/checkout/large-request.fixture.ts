// A process whose page sends bytes to the host and asks for long texts, and that prints what arrived.
import { hash } from "node:crypto";
import type { BrowserWindow } from "./browser-window.ts";
import { createTestDesktop, openTestWindow } from "./test-window.fixture.ts";

const desktop = createTestDesktop(process.argv[2] ?? "");
desktop.schemes.register("pages", () => new Response("<body>", { headers: { "content-type": "text/html" } }));
// Answers in the form that the page's own `digest` uses, a name and a hexadecimal sum, so that
// `arrived` and `sent` can be compared.
desktop.requests.handle("digests", (_sender, files) =>
  (files as { name: string; bytes: Uint8Array }[]).map(({ name, bytes }) => `${name} ${hash("sha256", bytes)}`),
);
/**
 * Each pair is three UTF-16 units and seven bytes of UTF-8, which makes 3,145,728 units and
 * 7,340,032 bytes. A character cut between two chunks would show.
 */
const text = "图𠮷".repeat(2 ** 20);
// The undefined property shows whether a key without a value survives the way, which plain JSON
// would drop.
desktop.requests.handle("texts", (_sender, isPlain) => (isPlain ? text : { text, missing: undefined }));
const list = Array.from({ length: 20_000 }, (_, number) => ({ number, text: "客户", missing: undefined }));
desktop.requests.handle("lists", () => ({ data: { list, empty: {} }, date: null }));
// Compares on the host, so the long text is checked on its way in as well.
desktop.requests.handle("echo", (_sender, given) => given === text);
const window = (await openTestWindow(desktop, () => {})) as BrowserWindow;
const loaded = new Promise<void>((resolve) => window.finishedLoading.on(resolve));
await window.load("pages://page/index.html");
await loaded;
/**
 * `keptMeanwhile` is read before the first await, while the request is under way, and `keptAfter`
 * at the very end. The third file starts at byte 7 of a larger buffer, so sending the whole buffer
 * would change its sum.
 */
const outcome = await window.runScript(`(async () => {
  const noise = (length) => Uint8Array.from({ length }, () => Math.random() * 256);
  const files = [
    { name: "small", bytes: noise(10) },
    { name: "large", bytes: noise(1_000_001) },
    { name: "part of a buffer", bytes: noise(900_000).subarray(7, 7 + 2 ** 19) },
  ];
  const digest = async ({ name, bytes }) => {
    const sum = new Uint8Array(await crypto.subtle.digest("SHA-256", bytes));
    return name + " " + [...sum].map((byte) => byte.toString(16).padStart(2, "0")).join("");
  };
  const answer = corvantaTransport.request("digests", files);
  const keptMeanwhile = corvantaBlobs.size;
  const arrived = await answer;
  const plain = await corvantaTransport.request("texts", true);
  const { text, ...others } = await corvantaTransport.request("texts", false);
  const isWhole = plain === "图𠮷".repeat(2 ** 20) && text === plain;
  const fetched = performance.getEntriesByType("resource").filter(({ name }) => name.includes("/answers/")).length;
  const { data, date } = await corvantaTransport.request("lists");
  const isListWhole = data.list.length === 20_000 && data.list.every((one, at) => one.number === at && "missing" in one);
  const isTextTaken = await corvantaTransport.request("echo", plain);
  const answers = { isWhole, others: Object.keys(others), fetched, isListWhole, isTextTaken, empty: data.empty, date };
  return { answers, arrived, sent: await Promise.all(files.map(digest)), keptMeanwhile, keptAfter: corvantaBlobs.size };
})()`);
/**
 * Not awaited here, because it resolves only after three messages, which the loop below sends. The
 * long one is shortened to its length and its other keys, [3145728, "missing"] if it arrives
 * whole.
 */
const heard = window.runScript(`new Promise((resolve) => {
  const heard = [];
  corvantaTransport.listen("news", (news) => {
    heard.push(news.text ? [news.text.length, ...Object.keys(news).slice(1)] : news);
    if (heard.length === 3) resolve(heard);
  });
})`);
// The long message stands between two short ones, so the printed order shows whether a short one
// overtakes it.
for (const news of ["first", { text, missing: undefined }, "last"]) void window.send("news", news);
console.log(JSON.stringify({ ...(outcome as object), heard: await heard }));
desktop.application.quit();
