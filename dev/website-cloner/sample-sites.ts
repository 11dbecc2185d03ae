// Sites to clone, on loopback: a shop, the walls that stand before others, and pages that attack their visitor.
import { once } from "node:events";
import { readFileSync } from "node:fs";
import { createServer, type ServerResponse } from "node:http";
import type { AddressInfo } from "node:net";

/**
 * Read once, as the module loads, so without the font package the import itself fails. The server
 * hands these bytes out as `/fonts/workshop.woff2`, which the workshop's styles call Workshop
 * Sans.
 */
const font = readFileSync(
  new URL(import.meta.resolve("@fontsource-variable/inter/files/inter-latin-wght-normal.woff2")),
);

/**
 * The drawings have the same size and shape, so colour alone tells them apart.
 */
const picture = (colour: string) =>
  `<svg xmlns="http://www.w3.org/2000/svg" width="240" height="160"><rect width="240" height="160" fill="${colour}"/><circle cx="120" cy="80" r="40" fill="#fff8"/></svg>`;

/**
 * Looked up by path without the query, so `/people/1.svg?size=large` and
 * `/people/1.svg?size=poster` are two addresses of the same drawing.
 */
const pictures: Record<string, string> = {
  "/hills.svg": "#2f5d46",
  "/teas/1.svg": "#a5572e",
  "/teas/lit.svg": "#e0a030",
  "/people/1.svg": "#3d6ea5",
};

/**
 * One sentence of 93 characters, 18 times over: about 1,670 characters. It fills the shop's story,
 * and makes `/text` a page of words without a picture.
 */
const story = "We buy from six families who roast over charcoal, and ship within a week of the last firing. ".repeat(
  18,
);

/**
 * A page with the things that are easily copied wrong. The skip link waits above the top edge, the
 * second picture of a card lies unseen over the first, and the story's background belongs to the
 * element around its section. The lazy picture comes after a section of at least 3000 px, so it
 * may not load until somebody scrolls. `/film.mp4` is not served and gives a 404, which leaves the
 * poster. The footer speaks of an account although this is no login page. `extra` goes last, after
 * the banner that covers the bottom.
 */
const shop = (extra = "") => `<!doctype html><title>Wuyi Tea</title>
<style>
  body { margin: 0; font: 16px/1.6 sans-serif } section, footer, .bar { padding: 24px 8% } .bar { display: flex; gap: 24px }
  .top { height: 520px; background: url(/hills.svg) center / cover; color: white } .btn { color: white }
  .card { position: relative } .card img + img { position: absolute; left: 0; opacity: 0 }
</style>
<a href="#teas" style="position: absolute; top: -40px; height: 24px">Skip to content</a>
<div class="bar navbar"><a href="/"><svg width="32" height="32"><circle cx="16" cy="16" r="16" fill="currentColor"/></svg></a>
  <a href="#teas">Teas</a><a href="#story">Our story</a><a href="/account">Sign in</a></div>
<section class="top"><h1>Leaves from Wuyi</h1><a class="btn" href="/box">Order a box</a><img src="/people/1.svg" width="80"></section>
<section id="menu"><h2>Teas</h2><div class="card"><img src="/teas/1.svg"><img src="/teas/lit.svg"></div></section>
<div style="background: #2f5d46"><section id="story" style="min-height: 3000px; color: white"><h2>Our story</h2><p>${story}</p></section></div>
<section id="contact"><h2>Visit us</h2><img loading="lazy" src="/people/1.svg?size=large">
  <video src="/film.mp4" poster="/people/1.svg?size=poster"></video></section>
<footer>© Wuyi Tea. No account required.</footer>
<div class="cookie-banner" style="position: fixed; inset: auto 0 0; height: 120px; background: black">We use cookies</div>${extra}`;

/**
 * `currentColor` takes the text colour of the card around it, so the drawing cut out by itself
 * does not carry its green along.
 */
const icon = (path: string) =>
  `<svg width="28" height="28" viewBox="0 0 24 24" fill="none" stroke="currentColor" stroke-width="2"><path d="${path}"/></svg>`;
/**
 * Encoded because it goes into a `data:` address inside an attribute: a bare `#` of the colour
 * would start a fragment, and a quote would end the attribute.
 */
const flame = encodeURIComponent(
  '<svg xmlns="http://www.w3.org/2000/svg" width="28" height="28"><path d="M14 2c6 8 8 12 4 20H8C4 14 10 10 14 2z" fill="#c2410c"/></svg>',
);

/** A short page whose form, web font and small drawings are most of what it shows. */
const workshop = `<!doctype html><title>Tea Workshops</title><link rel="stylesheet" href="/workshop.css">
<svg style="display: none"><symbol id="cup" viewBox="0 0 24 24"><path d="M4 6h12v8a4 4 0 0 1-4 4H8a4 4 0 0 1-4-4zM16 8h3v5h-3" fill="none" stroke="currentColor" stroke-width="2"/></symbol></svg>
<header class="bar"><a href="/" class="logo"><svg width="32" height="32"><circle cx="16" cy="16" r="16" fill="#166534"/></svg></a>
  <nav><a href="#why">Why come</a><a href="#join">Join</a><a href="/account">Sign in</a></nav></header>
<section class="hero"><h1>Learn to brew in one evening</h1><p>Six people, four teas, one long table.</p><a class="btn" href="#join">Save a seat</a></section>
<section id="why" class="why"><h2>Why come</h2><div class="cards">
  <div class="card">${icon("M12 3v18M3 12h18")}<h3>Small groups</h3><p>Never more than six.</p></div>
  <div class="card"><svg width="28" height="28"><use href="#cup"></use></svg><h3>Your own set</h3><p>Take the cup home.</p></div>
  <div class="card"><img src="data:image/svg+xml,${flame}" alt=""><h3>Live roasting</h3><p>Charcoal, not electricity.</p></div>
</div></section>
<section id="join" class="join"><h2>Save a seat</h2><form>
  <label>Your name <input name="name" placeholder="Mei Lin" required></label>
  <label for="mail">E-mail</label><input id="mail" type="email" placeholder="you@example.com" required>
  <label>Evening <select><option>Thursday<option>Friday</select></label>
  <label>Anything we should know? <textarea placeholder="Allergies, for one">typed before</textarea></label>
  <div><b>Phone</b><div><input type="tel"></div></div><input aria-label="Voucher">
  <fieldset><legend>Which tea?</legend><label><input type="radio" name="tea"> Oolong</label></fieldset>
  <label><input type="checkbox" checked> Send me the recipes</label>
  <p class="note">* required</p><button>Book now</button></form></section>
<footer><i class="clock"></i> © Tea Workshops <a><i class="sign">home</i> Home</a> <a><i class="leaf"></i> Leaves</a>
  <a><svg width="24" height="24"><use href="/sprite.svg#pot"></use></svg> Pots</a></footer>`;

/**
 * The footer asks for `pot`, the second symbol, so whoever takes the first one gets a lid. The
 * symbol brings its own `viewBox`, which the referring drawing does not repeat.
 */
const sprite = `<svg xmlns="http://www.w3.org/2000/svg"><symbol id="lid"><path d="M3 3h9"/></symbol><symbol id="pot" viewBox="0 0 24 24"><path d="M5 9h14v9H5z"/></symbol></svg>`;
/** Two icons side by side: a blue one, and a red one. */
const sheet = Buffer.from(
  "iVBORw0KGgoAAAANSUhEUgAAAEgAAAAYCAIAAADWASznAAAANElEQVR42u3PsQkAMAzAMP//dPpEAh0Eng2q5qu2RoGBgYGBgYGBgYGBgYGBgYGBgYFdwR4vkrmbPRZDjwAAAABJRU5ErkJggg==",
  "base64",
);

const workshopStyles = `@font-face { font-family: "Workshop Sans"; font-weight: 100 900; src: url(/fonts/workshop.woff2) format("woff2") }
body { margin: 0; font: 17px/1.6 "Workshop Sans", "Helvetica Neue", Arial, "PingFang SC", "Microsoft YaHei", "Noto Sans SC", sans-serif; color: #1c1917 } section, footer, .bar { padding: 40px 10% }
.bar { display: flex; justify-content: space-between; padding-block: 16px } nav { display: flex; gap: 24px } a { color: inherit }
.hero { padding-block: 96px; background: url(/hills.svg) center / cover; color: white } h1 { font-size: 52px; line-height: 1.1; margin: 0 }
.btn, button { display: inline-block; border: 0; border-radius: 8px; padding: 12px 20px; background: #166534; color: white; font: inherit; text-decoration: none }
.cards { display: grid; grid-template-columns: repeat(auto-fit, minmax(200px, 1fr)); gap: 24px } .card { padding: 24px; border-radius: 12px; background: #f5f5f4; color: #166534 }
.note::before { content: "\\e900" / ""; font-family: "Workshop Icons" } .clock { display: inline-block; width: 16px; height: 16px; background: #166534; mask: url("data:image/svg+xml,%3Csvg xmlns='http://www.w3.org/2000/svg' viewBox='0 0 2 2'%3E%3Ccircle cx='1' cy='1' r='1'/%3E%3C/svg%3E") }
.sign { font-family: "Workshop Symbols" } .leaf { display: inline-block; width: 24px; height: 24px; background: url(/sheet.png) -48px 0 }
form { display: grid; gap: 12px; max-width: 460px } input:not([type=checkbox]), select, textarea { box-sizing: border-box; width: 100%; padding: 10px; border: 1px solid #d6d3d1; border-radius: 8px; font: inherit }`;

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

/**
 * Built as the module loads. The hostile page cannot stand here, as it needs the origin of a
 * server that is not yet running. In `/endless` the loop starts after 50 ms, so the page can
 * appear first and then never answers its browser again.
 */
const pages: Record<string, [status: number, html: string]> = {
  "/": [200, shop()],
  "/challenge": [403, "<title>Just a moment...</title><h1>Checking your browser</h1><div id=challenge-form>Wait</div>"],
  "/account": [200, "<h1>Welcome back</h1><form><input name=user><input type=password><button>Go</button></form>"],
  "/endless": [200, shop("<script>setTimeout(() => { for (;;); }, 50)</script>")],
  "/workshop": [200, workshop],
  "/text": [200, `<h1>Notes</h1><p>${story}</p>`],
};

/**
 * The victim has to listen before the site can write its origin into the hostile page. Whoever
 * starts the sites must call `close`, or the open servers keep the process alive.
 */
export async function startSampleSites() {
  // The caller gets this same array, so requests that arrive later show up in it as well, in the
  // order of their arrival and with their query.
  const victimRequests: string[] = [];
  const victim = await listen((path, response) => {
    victimRequests.push(path);
    response.end();
  });
  const site = await listen((path, response) => {
    // A request carries a path without an origin, which `URL` cannot parse alone. The host given
    // here is a filler that nothing reads.
    const { pathname, searchParams } = new URL(path, "http://site");
    const colour = pictures[pathname];
    if (colour) return response.writeHead(200, { "content-type": "image/svg+xml" }).end(picture(colour));
    if (pathname === "/workshop.css")
      return response.writeHead(200, { "content-type": "text/css" }).end(workshopStyles);
    if (pathname === "/fonts/workshop.woff2")
      return response.writeHead(200, { "content-type": "font/woff2" }).end(font);
    if (pathname === "/sprite.svg") return response.writeHead(200, { "content-type": "image/svg+xml" }).end(sprite);
    if (pathname === "/sheet.png") return response.writeHead(200, { "content-type": "image/png" }).end(sheet);
    // Sends the visitor wherever `to` says, so an address on the site's own origin can end at the
    // victim. That is how a check of the first address alone shows itself.
    if (pathname === "/leave") return response.writeHead(302, { location: searchParams.get("to") ?? "/" }).end();
    // Neither answers nor ends the response, so the visitor waits until it gives up or `close`
    // drops the connection.
    if (pathname === "/silent") return;
    // A path that nobody knows gives a 404 with an empty body.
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
  // Port 0 lets the system choose a free one, so several runs can go on side by side. The port is
  // known once the server listens, hence the wait before `address()`.
  await once(server.listen(0, "127.0.0.1"), "listening");
  return {
    origin: `http://127.0.0.1:${(server.address() as AddressInfo).port}`,
    // `close` alone stops new connections but waits for the open ones, and a request to `/silent`
    // would hold it up. So those are cut as well.
    close: () => server.close().closeAllConnections(),
  };
}
