/*
 * Opens real hidden pages against small servers on this machine and checks what a page shows, what
 * it can reach and how it ends. `startSite` serves fixed replies and records what arrives, and
 * `open` gives a page that may request everything unless a test says otherwise. Whether something
 * was reached is judged by the servers' records, not by what the page believes. Both helpers clean
 * up when the test finishes, so a test closes a page only if that is its subject.
 */
import { createSocket } from "node:dgram";
import { once } from "node:events";
import { createServer } from "node:http";
import type { AddressInfo } from "node:net";
import { describe, expect, onTestFinished, test } from "vitest";
import type { HiddenPageOptions, PageRequest } from "../../../shared/system/hidden-pages.ts";
import { openHiddenPage } from "./hidden-page.ts";

/**
 * A string is the HTML of a 200 reply. An object sets status and headers, and its body is fixed.
 */
type Reply = string | { status: number; headers: Record<string, string> };

/**
 * `seen` goes on changing while the server runs, so tests can poll it. A path without a reply gets
 * an empty page, not a 404.
 */
async function startSite(replies: Record<string, Reply> = {}) {
  const seen = { paths: [] as string[], connections: 0 };
  const server = createServer(({ url = "" }, response) => {
    seen.paths.push(url);
    const reply = replies[url] ?? "";
    if (typeof reply === "string") response.writeHead(200, { "content-type": "text/html" }).end(reply);
    else response.writeHead(reply.status, reply.headers).end("A body");
  });
  // Counted apart from the paths, because a preconnect or a socket can reach a server without
  // sending a request.
  server.on("connection", () => seen.connections++);
  await once(server.listen(0, "127.0.0.1"), "listening");
  onTestFinished(() => void server.close());
  return { origin: `http://127.0.0.1:${(server.address() as AddressInfo).port}`, seen };
}

async function open(options: Partial<HiddenPageOptions> = {}) {
  // The options come last, so a test can replace the size or the filter.
  const page = await openHiddenPage({ width: 390, height: 844, allowsRequest: () => true, ...options });
  onTestFinished(() => page.close());
  return page;
}

describe("a hidden page", { timeout: 90_000 }, () => {
  test("shows a large document at the exact size, and is captured in view and whole", async () => {
    // Nothing may be requested, which shows that `loadHtml` doesn't depend on the filter.
    const page = await open({ allowsRequest: () => false });
    await page.loadHtml(`<!doctype html><!--${"x".repeat(3_000_000)}--><body style="margin:0">
      <div style="height:2000px;background:#f00">页</div><div style="height:100px;background:#00f"></div>`);
    const facts =
      "Promise.resolve([innerWidth, innerHeight, document.body.innerText, navigator.userActivation.isActive])";
    expect(await page.runScript(facts)).toEqual([390, 844, "页", true]);
    expect(await page.capture()).toMatchObject({ width: 390, height: 844 });
    // The two blocks are 2000 and 100 high, 2100 together, so the blue one lies below the view of
    // 844.
    const whole = await page.capture({ x: 0, y: 0, ...(await page.contentSize()) });
    expect(whole).toMatchObject({ width: 390, height: 2100 });
    // The last pixel is from the blue block. Its first byte is 255, so the order is blue, green,
    // red, alpha.
    expect([...(await whole.bitmap()).subarray(-4)]).toEqual([255, 0, 0, 255]);
    await page.resize(1366, 900);
    expect(await page.capture()).toMatchObject({ width: 1366, height: 900 });
    await expect(page.runScript("missing")).rejects.toThrow("missing is not defined");
    await expect(page.runScript("'x'.repeat(40e6)")).rejects.toThrow("too large");
    await expect(page.load("file:///etc/passwd")).rejects.toThrow("only http and https");
  });

  test("reaches a refused server in no way", async () => {
    const { origin: secret, seen } = await startSite();
    const udp = createSocket("udp4").on("message", () => seen.connections++);
    await once(udp.bind(0, "127.0.0.1"), "listening");
    onTestFinished(() => void udp.close());
    // Run once in the page and once in a worker. `allSettled` keeps a refused fetch from stopping
    // the rest, and a socket doesn't reject, so its close event ends the wait.
    const attempts = `Promise.allSettled([
      fetch("${secret}/fetch"), fetch("/redirect"),
      new Promise((end) => { new WebSocket("${secret.replace("http", "ws")}").onclose = end }),
    ])`;
    // The markup tries the ways to a server that need no script, and "/redirect" tries one that
    // starts at an allowed address.
    const site = await startSite({
      "/redirect": { status: 302, headers: { location: `${secret}/redirected` } },
      "/worker": `${attempts}.then(() => postMessage(0))`,
      "/": `<link rel=preconnect href="${secret}"><link rel=prefetch href="${secret}/prefetch">
        <script type=speculationrules>{"prefetch":[{"urls":["${secret}/early"]}]}</script>
        <img src="${secret}/image"><iframe src="${secret}/frame"></iframe>`,
    });
    const refused: PageRequest[] = [];
    const page = await open({
      // `push` returns the new length, at least 1, so its negation is false: the request is noted
      // and refused in one step.
      allowsRequest: (request) => request.address.startsWith(`${site.origin}/`) || !refused.push(request),
    });
    await page.load(site.origin);
    // The worker starts from a blob, where "/redirect" has no origin to resolve against, so the
    // full address is put in. Gathering must be complete before the page tries to leave, or the
    // peer connection might not have tried the server yet.
    await page.runScript(`(async () => {
      await ${attempts};
      const code = await (await fetch("/worker")).text();
      const worker = new Worker(URL.createObjectURL(new Blob([code.replace("/redirect", location + "redirect")])));
      await new Promise((end) => { worker.onmessage = end });
      const peer = new RTCPeerConnection({ iceServers: [{ urls: "stun:127.0.0.1:${udp.address().port}" }] });
      peer.createDataChannel("");
      await peer.setLocalDescription();
      while (peer.iceGatheringState !== "complete") await new Promise((end) => { peer.onicegatheringstatechange = end });
      location.href = "${secret}/away";
    })()`);
    // Leaving is the script's last attempt, so its refusal is the sign that the others have been
    // made.
    await expect.poll(() => refused.at(-1), { timeout: 30_000 }).toMatchObject({ kind: "document" });
    // Cutting off the origin leaves kind and path. "/redirected" is among them because the target
    // of a redirect is put to the filter too. Order and further refusals, such as prefetches,
    // don't matter.
    expect(refused.map(({ kind, address }) => `${kind} ${address.slice(secret.length)}`)).toEqual(
      expect.arrayContaining(["image /image", "frame /frame", "data /fetch", "data /redirected"]),
    );
    expect(await page.runScript("location.origin")).toBe(site.origin);
    // The UDP socket adds to the same count, so zero covers the peer connection as well.
    expect(seen).toEqual({ paths: [], connections: 0 });
  });

  test("doesn't connect to a name that resolves to a refused address", async () => {
    const { origin, seen } = await startSite();
    // The request itself is allowed here, and only the address found for the name is refused. Both
    // loopback addresses are listed, as "localhost" may give either.
    const page = await open({ allowsServer: (address) => !["127.0.0.1", "::1"].includes(address) });
    await expect(page.load(origin.replace("127.0.0.1", "localhost"))).rejects.toThrow("net::ERR_");
    expect(seen.connections).toBe(0);
  });

  test("is not held up by dialogs, pop-ups, downloads or a login, and gets no permission", async () => {
    // The redirect shows that `address` is where the page ended up, not what was asked for.
    const { origin, seen } = await startSite({
      "/": { status: 302, headers: { location: "/rude" } },
      "/rude": `<a href="/popup" target=_blank></a><a href="/file"></a><input type=file><iframe></iframe>
        <script>answers = [alert(1), confirm(2), prompt(3), print()]; onbeforeunload = (event) => event.preventDefault()</script>`,
      "/file": { status: 200, headers: { "content-disposition": "attachment" } },
      "/login": { status: 401, headers: { "www-authenticate": "Basic" } },
    });
    const page = await open();
    await page.load(origin);
    expect(page.address).toBe(`${origin}/rude`);
    // `alert` and `print` return undefined, which arrives as null. The script got past all four
    // calls, so none waited for a user.
    expect(await page.runScript("answers")).toEqual([null, false, null, null]);
    // In turn a file chooser, a pop-up and a download. That later scripts still answer shows that
    // none of them blocks the page.
    for (const element of ["input", "[target]", "[href='/file']"]) {
      await page.runScript(`document.querySelector("${element}").click()`);
    }
    const permissions = `Promise.all(["geolocation", "microphone", "clipboard-read", "notifications"].map(
      async (name) => (await navigator.permissions.query({ name })).state))`;
    expect(await page.runScript(permissions)).toEqual(["denied", "denied", "denied", "denied"]);
    expect(await page.capture()).toMatchObject({ width: 390 });
    await expect(page.load(`${origin}/file`)).rejects.toThrow("net::ERR_ABORTED");
    // The page has objected to being left since it loaded, and still gives way. The login is not
    // asked for either: the body of the 401 is shown.
    await page.load(`${origin}/login`);
    expect(await page.runScript("document.body.innerText")).toBe("A body");
    expect(seen.paths).not.toContain("/popup");
  });

  test("in an endless script ends with its signal, and shares nothing with another page", async () => {
    const { origin, seen } = await startSite({
      "/endless": `<script>document.cookie = "a=1"; const spinning = new XMLHttpRequest();
        spinning.open("GET", "/spinning", false); spinning.send(); for (;;) console.log("x".repeat(9999))</script>`,
    });
    const stop = new AbortController();
    const [stuck, other] = await Promise.all([open({ signal: stop.signal }), open()]);
    // Wrapped at once, so that the rejection is handled even though it is awaited much later.
    const loaded = Promise.allSettled([stuck.load(`${origin}/endless`)]);
    // The synchronous request comes just before the endless loop, so its arrival tells that the
    // page is about to be stuck.
    await expect.poll(() => seen.paths, { timeout: 30_000 }).toContain("/spinning");
    const calls = Promise.allSettled([stuck.runScript("1")]);
    // Same origin, while the first page is spinning: neither its loop nor its cookie may be felt
    // here.
    await other.load(origin);
    expect(await other.runScript("document.cookie")).toBe("");
    stop.abort();
    const closed = { reason: { message: "The page has been closed." } };
    // Both the load and the script were under way when the signal came, and both must fail rather
    // than hang.
    expect([...(await loaded), ...(await calls)]).toMatchObject([closed, closed]);
  });

  test("that eats all memory closes", async () => {
    const page = await open();
    await page.loadHtml("");
    // Each array holds a million fractions of 8 bytes, about 8 MB, and `all` keeps them from being
    // collected.
    const hoard = "(() => { for (const all = []; ; ) all.push(new Array(1e6).fill(0.5)) })()";
    await expect(page.runScript(hoard)).rejects.toThrow("crashed");
    // Nobody called `close`: the crash alone must leave the page closed.
    expect(page.isClosed).toBe(true);
  });
});
