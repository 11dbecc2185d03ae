// Runs inside a generated page, which can forge whatever these functions return.

/** Resolves when every custom element of the page is defined and drawn. */
export async function settleElements() {
  const elements = [...document.querySelectorAll("*")].filter(({ localName }) => localName.includes("-"));
  await Promise.all(
    elements.map(async (element) => {
      // Some names with a hyphen, such as SVG's "font-face", can't be a custom element's.
      await customElements.whenDefined(element.localName).catch(() => {});
      await element.componentOnReady?.();
    }),
  );
}

export async function loadFonts() {
  // The layout starts to load what the page needs. Without a later one the browser never settles `ready`, so a page at
  // rest must not wait for it.
  document.documentElement.getBoundingClientRect();
  if (document.fonts?.status === "loading") await document.fonts.ready;
}

/** Whether a script of the page can't be loaded, without which it may show nothing. */
export async function lacksScripts() {
  const addresses = Array.from(document.scripts, ({ src }) => src).filter((src) => src.startsWith("https:"));
  const loads = await Promise.allSettled(addresses.map((address) => fetch(address, { mode: "no-cors" })));
  return loads.some(({ status }) => status === "rejected");
}

/** Lists where the page shows its own pictures, and how much of each can be seen. */
export async function collectImageToUiAssetVisibility() {
  const elements = [...document.querySelectorAll("*")];
  if (elements.length > 10_000) throw new Error("Preview is too complex");
  await Promise.all([...document.images].map((image) => image.decode().catch(() => {})));

  return elements.flatMap((element) => {
    const sources = sourcesOf(element).filter((source) => source.startsWith("data:image/"));
    if (sources.length === 0) return [];
    const shown = visiblePart(element);
    const area = Math.max(0, shown.right - shown.left) * Math.max(0, shown.bottom - shown.top);
    const width = Math.min(shown.right, innerWidth) - Math.max(shown.left, 0);
    const height = Math.min(shown.bottom, innerHeight) - Math.max(shown.top, 0);
    const firstViewportArea = Math.max(0, width) * Math.max(0, height);
    return sources.map((dataUrl) => ({ dataUrl, area, firstViewportArea, viewportArea: innerWidth * innerHeight }));
  });
}

function sourcesOf(element) {
  if (element instanceof HTMLImageElement) {
    return element.naturalWidth && element.naturalHeight ? [element.currentSrc || element.src] : [];
  }
  const background = getComputedStyle(element).backgroundImage;
  const pictures = background.matchAll(
    /url\(\s*["']?(data:image\/(?:png|webp|jpeg);base64,[A-Za-z0-9+/=]+)["']?\s*\)/g,
  );
  return [...pictures].map(([, source]) => source);
}

function visiblePart(element) {
  let { left, top, right, bottom } = element.getBoundingClientRect();
  let opacity = 1;
  for (let box = element; box; box = box.parentElement) {
    const style = getComputedStyle(box);
    opacity *= Number(style.opacity);
    const isHidden = style.display === "none" || style.visibility !== "visible" || box.hasAttribute("hidden");
    if (isHidden || opacity < 0.05) return { left, top, right: left, bottom };
    if (box === element) continue;
    const edge = box.getBoundingClientRect();
    if (clips(style.overflowY)) [top, bottom] = [Math.max(top, edge.top), Math.min(bottom, edge.bottom)];
    if (clips(style.overflowX)) [left, right] = [Math.max(left, edge.left), Math.min(right, edge.right)];
  }
  return { left, top, right, bottom };
}

function clips(overflow) {
  return ["hidden", "clip", "auto", "scroll"].includes(overflow);
}
