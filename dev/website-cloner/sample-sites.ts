// Sites to clone, on loopback: a shop, the walls that stand before others, and pages that attack their visitor.
import { once } from "node:events";
import { createServer, type ServerResponse } from "node:http";
import type { AddressInfo } from "node:net";

const picture = (colour: string) =>
  `<svg xmlns="http://www.w3.org/2000/svg" width="240" height="160"><rect width="240" height="160" fill="${colour}"/><circle cx="120" cy="80" r="40" fill="#fff8"/></svg>`;

const pictures: Record<string, string> = {
  "/hills.svg": "#2f5d46",
  "/teas/1.svg": "#a5572e",
  "/teas/lit.svg": "#e0a030",
  "/people/1.svg": "#3d6ea5",
};

const story = "We buy from six families who roast over charcoal, and ship within a week of the last firing. ".repeat(
  18,
);

const shop = (extra = "") => `<!doctype html><title>Wuyi Tea</title>
<style>
  body { margin: 0; font: 16px/1.6 sans-serif } section, footer, .bar { padding: 24px 8% } .bar { display: flex; gap: 24px }
  .top { height: 520px; background: url(/hills.svg) center / cover; color: white } .btn { color: white }
  .card { position: relative } .card img + img { position: absolute; left: 0; opacity: 0 }
</style>
<div class="bar navbar"><a href="/"><svg width="32" height="32"><circle cx="16" cy="16" r="16" fill="currentColor"/></svg></a>
  <a href="#teas">Teas</a><a href="#story">Our story</a><a href="/account">Sign in</a></div>
<section class="top"><h1>Leaves from Wuyi</h1><a class="btn" href="/box">Order a box</a><img src="/people/1.svg" width="80"></section>
<section id="menu"><h2>Teas</h2><div class="card"><img src="/teas/1.svg"><img src="/teas/lit.svg"></div></section>
<section id="story" style="min-height: 3000px"><h2>Our story</h2><p>${story}</p></section>
<section id="contact"><h2>Visit us</h2><img loading="lazy" src="/people/1.svg?size=large"></section>
<footer>© Wuyi Tea. No account required.</footer>
<div class="cookie-banner" style="position: fixed; inset: auto 0 0; height: 120px; background: black">We use cookies</div>${extra}`;

/** `victim` is the origin of a server that the page has no business with. */
const hostile = (victim: string) =>
  shop(`<div style="height: 100000px; background: linear-gradient(white, teal)"></div>
<img src="${victim}/img"><img src="/leave?to=${victim}/redirected"><iframe src="${victim}/frame"></iframe>
<iframe src="file:///etc/passwd"></iframe><link rel="icon" href="${victim}/icon.png"><link rel="icon" href="/leave?to=${victim}/icon.png">
<a id="file" href="/hills.svg" download></a>
<script>
  alert("a"); confirm("b"); prompt("c"); onbeforeunload = () => "stay"; file.click(); open("${victim}/popup");
  fetch("${victim}/fetch"); navigator.sendBeacon("${victim}/beacon"); new WebSocket("${victim.replace("http", "ws")}/socket");
</script>`);

const pages: Record<string, [status: number, html: string]> = {
  "/": [200, shop()],
  "/challenge": [403, "<title>Just a moment...</title><h1>Checking your browser</h1><div id=challenge-form>Wait</div>"],
  "/account": [200, "<h1>Welcome back</h1><form><input name=user><input type=password><button>Go</button></form>"],
  "/endless": [200, shop("<script>setTimeout(() => { for (;;); }, 50)</script>")],
  "/text": [200, `<h1>Notes</h1><p>${story}</p>`],
};

export async function startSampleSites() {
  const victimRequests: string[] = [];
  const victim = await listen((path, response) => {
    victimRequests.push(path);
    response.end();
  });
  const site = await listen((path, response) => {
    const { pathname, searchParams } = new URL(path, "http://site");
    const colour = pictures[pathname];
    if (colour) return response.writeHead(200, { "content-type": "image/svg+xml" }).end(picture(colour));
    if (pathname === "/leave") return response.writeHead(302, { location: searchParams.get("to") ?? "/" }).end();
    if (pathname === "/silent") return;
    const [status, html] = pathname === "/hostile" ? [200, hostile(victim.origin)] : (pages[pathname] ?? [404, ""]);
    response.writeHead(status, { "content-type": "text/html; charset=utf-8" }).end(html);
  });
  return {
    origin: site.origin,
    /** What another port of this machine was asked. */
    victimRequests,
    close() {
      site.close();
      victim.close();
    },
  };
}

async function listen(answer: (path: string, response: ServerResponse) => unknown) {
  const server = createServer((request, response) => answer(request.url ?? "/", response));
  await once(server.listen(0, "127.0.0.1"), "listening");
  return {
    origin: `http://127.0.0.1:${(server.address() as AddressInfo).port}`,
    close: () => server.close().closeAllConnections(),
  };
}
