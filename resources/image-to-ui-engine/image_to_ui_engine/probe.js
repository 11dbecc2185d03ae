// Only screenshots come back from a preview. So that a blank page can be explained and mended, the page draws what it
// knows of itself into the first rows of its own picture, one bit a pixel.
(() => {
  const errors = new Set();
  const said = new Set();
  const keep = (texts, text) => texts.size < 3 && texts.add(String(text).slice(0, 200));
  let isOffline = false;

  // What a library from another server throws reaches the page's own handlers without its message.
  const listen = EventTarget.prototype.addEventListener;
  EventTarget.prototype.addEventListener = function (type, listener, ...options) {
    if (type !== "DOMContentLoaded" || typeof listener !== "function")
      return listen.call(this, type, listener, ...options);
    const watched = function (event) {
      try {
        return listener.call(this, event);
      } catch (error) {
        keep(errors, error);
        throw error;
      }
    };
    return listen.call(this, type, watched, ...options);
  };
  addEventListener(
    "error",
    (event) => {
      if (event.message && event.message !== "Script error.") keep(errors, event.message.replace("Uncaught ", ""));
      if (event.target.localName === "script") isOffline = true;
    },
    true,
  );
  addEventListener("unhandledrejection", (event) => keep(errors, event.reason));
  // Vue warns of what breaks a page. Other warnings, and React's, are advice to developers.
  const isTelling = { error: (text) => !text.startsWith("Warning:"), warn: (text) => text.startsWith("[Vue") };
  for (const level of ["error", "warn"]) {
    const log = console[level];
    console[level] = (...parts) => {
      const text = parts.map(String).join(" ");
      if (isTelling[level](text)) keep(said, text);
      log.apply(console, parts);
    };
  }

  const canvas = document.createElement("canvas");

  /** For each picture that the page holds as a data address: the length of the address, its area, and that on the first screen. */
  function pictures() {
    const seen = {};
    const add = (address, { left, top, right, bottom }) => {
      const width = Math.max(0, Math.min(right, innerWidth) - Math.max(left, 0));
      const first = width * Math.max(0, Math.min(bottom, innerHeight) - Math.max(top, 0));
      const [area = 0, onFirst = 0] = seen[address.length] ?? [];
      seen[address.length] = [Math.max(area, (right - left) * (bottom - top)), Math.max(onFirst, first)].map(
        Math.round,
      );
    };
    for (const element of document.querySelectorAll("body, body *")) {
      if (element.checkVisibility && !element.checkVisibility({ opacityProperty: true, visibilityProperty: true }))
        continue;
      const box = element.getBoundingClientRect();
      if (element.localName === "img" && element.naturalWidth > 0 && element.currentSrc.startsWith("data:image/webp")) {
        add(element.currentSrc, box);
      }
      const ground = getComputedStyle(element).backgroundImage;
      for (const [, address] of ground.matchAll(/url\("?(data:image\/webp[^")]*)/g)) add(address, box);
    }
    return seen;
  }

  function draw() {
    if (!document.body) return;
    canvas.remove();
    const tooWide = document.documentElement.scrollWidth - innerWidth;
    const report = JSON.stringify({ isOffline, errors: [...errors], said: [...said], tooWide, pictures: pictures() });
    const bytes = new TextEncoder().encode(report);
    const bits = [0xa5, 0xc3, bytes.length >> 8, bytes.length & 255, ...bytes].flatMap((byte) =>
      Array.from({ length: 8 }, (_, bit) => (byte >> (7 - bit)) & 1),
    );
    canvas.width = innerWidth;
    canvas.height = Math.ceil(bits.length / innerWidth);
    canvas.style.cssText = `all:initial;position:fixed;left:0;top:0;width:${canvas.width}px;height:${canvas.height}px;z-index:2147483647;pointer-events:none`;
    const context = canvas.getContext("2d");
    context.fillRect(0, 0, canvas.width, canvas.height);
    context.fillStyle = "#fff";
    for (const [at, bit] of bits.entries())
      if (bit) context.fillRect(at % innerWidth, Math.floor(at / innerWidth), 1, 1);
    document.documentElement.append(canvas);
  }
  // Frameworks go on drawing after the page has loaded, and nobody tells when the picture is taken.
  function keepDrawing() {
    const start = performance.now();
    draw();
    setTimeout(keepDrawing, 30 + 4 * (performance.now() - start));
  }
  addEventListener("load", keepDrawing);
  addEventListener("resize", draw);
})();
