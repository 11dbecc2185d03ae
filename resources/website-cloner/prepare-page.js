// Runs inside the site that is captured, and brings it into the state in which a visitor has seen all of it.
// biome-ignore-all lint/performance/useDomNodeTextContent: only the text that is shown counts

const wait = (ms) => new Promise((resolve) => setTimeout(resolve, ms));
const scrollToHeight = (top) => window.scrollTo({ top, left: 0, behavior: "instant" });

/** Lazy pictures and sections that fade in appear only when they have been in view. */
export async function scrollThrough() {
  // A page that draws itself by script may still be empty after its load.
  for (let tries = 0; tries < 20 && (document.body?.innerText.trim().length ?? 0) < 40; tries++) await wait(250);
  const pageHeight = () => document.documentElement.scrollHeight;
  const deadline = Date.now() + 10_000;
  for (let top = 0, steps = 0; top < pageHeight() && steps < 50 && Date.now() < deadline; steps++) {
    scrollToHeight(top);
    await wait(100);
    top += Math.max(innerHeight * 0.8, pageHeight() / 40);
  }
  const pictures = [...document.images].slice(0, 500);
  for (const picture of pictures) picture.loading = "eager";
  const loads = [document.fonts.ready, ...pictures.map((picture) => picture.decode())];
  await Promise.race([Promise.allSettled(loads), wait(6_000)]);
}

export async function returnToTop() {
  scrollToHeight(0);
  await wait(300);
  for (const animation of document.getAnimations()) {
    if (Number.isFinite(animation.effect?.getComputedTiming().endTime) && animation.playbackRate) animation.finish();
  }
}

const overlayKinds = [
  ["chat widget", /chat|messenger|support|客服/i],
  ["cookie notice", /cookie|consent|gdpr/i],
  ["dialog", /dialog|modal|popup|newsletter/i],
];

/** Hides what floats over the page, so that the screenshots show the page itself, and returns what it was. */
export function hideOverlays() {
  const overlays = [];
  for (const element of [...document.querySelectorAll("body *")].slice(0, 20_000)) {
    if (getComputedStyle(element).position !== "fixed" || element.querySelector("h1, main")) continue;
    const words = ["id", "class", "role", "title", "aria-label"].map((name) => element.getAttribute(name)).join(" ");
    const kind = overlayKinds.find(([, pattern]) => pattern.test(`${element.localName} ${words}`))?.[0];
    if (!kind || !element.checkVisibility({ opacityProperty: true, visibilityProperty: true })) continue;
    // A sign-in form over the page is a wall, and has to be seen as one.
    if (element.querySelector("input[type=password]")) continue;
    const { left, top, right, bottom } = element.getBoundingClientRect();
    const inView = (from, to, size) => Math.max(0, Math.min(to, size) - Math.max(from, 0)) / size;
    const percent = Math.round(100 * inView(left, right, innerWidth) * inView(top, bottom, innerHeight));
    if (percent > 0) overlays.push({ kind, percent });
    element.style.setProperty("display", "none", "important");
  }
  return overlays.slice(0, 6);
}
