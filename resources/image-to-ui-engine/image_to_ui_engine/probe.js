// Only screenshots come back from a preview. So that a blank page can be explained and mended, the page draws what it
// knows of itself into the first rows of its own picture, one bit a pixel.
(() => {
  const errors = [];
  const note = (text) => errors.length < 3 && errors.push(String(text).slice(0, 200));
  let isOffline = false;
  addEventListener(
    "error",
    (event) => {
      if (event.message) note(event.message);
      if (event.target.localName === "script") isOffline = true;
    },
    true,
  );
  addEventListener("unhandledrejection", (event) => note(event.reason));
  const log = console.error;
  const said = [];
  console.error = (...parts) => {
    said.push(parts.map(String).join(" ").slice(0, 200));
    log.apply(console, parts);
  };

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
    const report = JSON.stringify({ isOffline, errors, said: said.slice(0, 2), tooWide, pictures: pictures() });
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
