// Runs inside the site that is captured. The host checks all that it returns (`page-report.ts`).
// biome-ignore-all lint/performance/useDomNodeTextContent: only the text that is shown counts

const MOST_BLOCKS = 24;

const styleOf = (element) => getComputedStyle(element);
const isShown = (element) => element.checkVisibility({ visibilityProperty: true });
const all = (selector, root = document) => [...root.querySelectorAll(selector)].slice(0, 20_000);
const wordsOf = (element) => `${element.id} ${element.getAttribute("class") ?? ""}`;
const textOf = (element) => (element.innerText ?? "").replace(/\s+/g, " ").trim();

function boxOf(element) {
  const { left, top, width, height } = element.getBoundingClientRect();
  return { left: left + scrollX, top: top + scrollY, width, height };
}

export function readPage() {
  const header = findHeader();
  const headings = [...all("h1"), ...all("h2")];
  const heading = headings.find((one) => isShown(one) && textOf(one) && !header?.contains(one));
  const footer = all("footer, [role=contentinfo], #footer, .footer").findLast(isPageFooter);
  const blocks = findBlocks({ header, heading, footer });
  return {
    title: document.title,
    status: performance.getEntriesByType("navigation")[0]?.responseStatus ?? 0,
    text: document.body.innerText.slice(0, 200_000),
    markup: markupOf(header),
    asksForPassword: all("input[type=password]").some(isShown),
    hasBotCheck: all("[id*=challenge], [class*=captcha], [id*=captcha], iframe[src*=captcha]").some(isShown),
    sections: blocks.map((elements) => describeBlock(elements, { header, heading, footer })),
    assets: findAssets(blocks, header),
    styles: sampleStyles(blocks, heading),
    links: [...new Set(all("a[href]").map((link) => link.href))].filter((link) => /^https?:/.test(link)).slice(0, 200),
    requests: performance
      .getEntriesByType("resource")
      .flatMap(({ initiatorType, name }) => (["fetch", "xmlhttprequest"].includes(initiatorType) ? name : []))
      .slice(0, 12),
  };
}

/** The bar at the top. A `header` that fills the screen is the hero, and the bar lies inside or above it. */
function findHeader() {
  const named = "[class*=nav i], [id*=nav i], [class*=header i], [id*=header i], [class*=topbar i]";
  const isBar = (element) => {
    const { top, width, height } = boxOf(element);
    return isShown(element) && top < 160 && width > innerWidth / 2 && height >= 16 && height <= 220;
  };
  return all("header, nav, [role=banner], [role=navigation]").find(isBar) ?? all(named).find(isBar);
}

function isPageFooter(element) {
  const isOutermost = !element.parentElement.closest("footer, article, blockquote");
  return isShown(element) && isOutermost && boxOf(element).width > innerWidth / 2;
}

/** The page's blocks from top to bottom. A block is one element, or a run of small ones such as a heading and its text. */
function findBlocks({ header, heading, footer }) {
  const pageHeight = Math.max(document.documentElement.scrollHeight, innerHeight);
  const isLandmark = (element) => element === header || element === footer;

  function isWrapper(element) {
    if (isLandmark(element) || element.childElementCount === 0 || element.matches("table, pre, p, ul, ol, svg"))
      return false;
    const { height } = boxOf(element);
    const isOneSection = element.matches("section") && all("h1, h2", element).length === 1;
    // A hero that carries the bar stays whole, or its background would belong to no block.
    const isHero = element.contains(heading) && height <= 1.3 * innerHeight && height < 0.7 * pageHeight;
    return (
      element.matches("body, main") ||
      element.contains(footer) ||
      all(":scope > section", element).length > 1 ||
      (!isHero && element.contains(header)) ||
      (height > 0.6 * pageHeight && height > innerHeight && !isOneSection) ||
      (element.contains(heading) && height > 2.25 * innerHeight)
    );
  }

  function partsOf(element) {
    const { height, width, left } = boxOf(element);
    if (styleOf(element).display === "none") return [];
    // An element without a box of its own may hold floated or fixed ones.
    if (height < 8 || isWrapper(element)) return [...element.children].slice(0, 2_000).flatMap(partsOf);
    const isOnPage = left < innerWidth && left + width > 0 && styleOf(element).position !== "fixed";
    const hasContent = textOf(element) || element.matches("img, video") || element.querySelector("img, svg, video");
    return isShown(element) && isOnPage && (hasContent || height > 200) ? [element] : [];
  }

  const blocks = [];
  let run = null;
  for (const part of partsOf(document.body).filter((element) => element !== header)) {
    const isWhole = part === footer || part.matches("section, article, header, aside, nav, footer");
    if (blocks.at(-1)?.[0] === footer && footer) blocks.at(-1).push(part);
    else if (isWhole || (boxOf(part).height >= 200 && part.matches("div"))) {
      // The heading above a large block is its own.
      const isItsHeading = !isWhole && run?.every((element) => element.matches("h1, h2, h3"));
      if (isItsHeading) run.push(part);
      else blocks.push([part]);
      run = null;
    } else if (run && !part.matches("h1, h2")) run.push(part);
    else {
      run = [part];
      blocks.push(run);
    }
  }
  const found = header ? [[header], ...blocks] : blocks;
  return found.length > MOST_BLOCKS ? [...found.slice(0, MOST_BLOCKS - 1), found.at(-1)] : found;
}

function describeBlock(elements, { header, heading, footer }) {
  const [first] = elements;
  const boxes = elements.map(boxOf);
  const top = Math.min(...boxes.map((box) => box.top));
  const classes = [...first.classList].slice(0, 2).map((name) => `.${CSS.escape(name)}`);
  const title = first.matches("h1, h2, h3") ? first : first.querySelector("h1, h2, h3");
  return {
    landmark: (first === header && "header") || (first === footer && "footer") || null,
    labels: [first.id, first.getAttribute("aria-label"), ...first.classList, title && textOf(title)].filter(Boolean),
    tagName: first.localName,
    text: elements.map(textOf).join(" ").slice(0, 4_000),
    selector: first.localName + (first.id ? `#${CSS.escape(first.id)}` : classes.join("")),
    top,
    height: Math.max(...boxes.map((box) => box.top + box.height)) - top,
    containsPrimaryHeading: elements.some((element) => element.contains(heading)),
  };
}

function findAssets(blocks, header) {
  const assets = [];
  function add(source, element, svg) {
    if (!/^https?:/.test(source ?? "")) return;
    const rendered = boxOf(element);
    const isDrawn = element.checkVisibility({ opacityProperty: true, visibilityProperty: true });
    // One pixel is a tracker.
    if (isDrawn && rendered.width <= 2 && rendered.height <= 2) return;
    const block = blocks.findIndex((elements) => elements.some((one) => one.contains(element)));
    const isBackground = !element.matches("img, video, svg");
    assets.push({ source, block, rendered, visible: isDrawn, isBackground, svg });
  }

  let drawings = 0;
  for (const element of all("body, body *")) {
    if (element.matches("img") && element.naturalWidth > 0) add(element.currentSrc, element);
    if (element.matches("video")) for (const source of [element.currentSrc, element.poster]) add(source, element);
    if (element.matches("svg") && drawings < 8) {
      const name = drawingName(element, header);
      if (name) add(`${location.origin}/inline-${name}-${++drawings}.svg`, element, standaloneSvg(element));
    }
    for (const part of [null, "::before", "::after"]) {
      const { backgroundImage } = getComputedStyle(element, part);
      for (const [, source] of backgroundImage.matchAll(/url\("([^"]+)"\)/g)) add(source, element);
    }
  }
  const icons = all("link[rel~=icon], link[rel=apple-touch-icon]").map((link) => link.href);
  const fonts = performance
    .getEntriesByType("resource")
    .flatMap(({ name }) => (/\.(?:woff2?|ttf|otf)(?:[?#]|$)/i.test(name) ? name : []));
  return [...assets.slice(0, 300), ...[...icons.slice(0, 2), ...fonts.slice(0, 6)].map((source) => ({ source }))];
}

/** Only a logo or an illustration is worth a file. One that refers to another part of the page can't be one. */
function drawingName(svg, header) {
  if (!isShown(svg) || svg.querySelector("use") || svg.outerHTML.length > 200_000) return null;
  const link = svg.closest("a");
  const saysLogo = /logo|brand/i.test([svg, svg.parentElement, link ?? svg].map(wordsOf).join(" "));
  if (header?.contains(svg) && (saysLogo || link?.getAttribute("href") === "/")) return "logo";
  const { width, height } = boxOf(svg);
  return width >= 120 && height >= 120 ? "drawing" : null;
}

/** A file has none of the page's style sheets, so the colours are written into it. */
function standaloneSvg(svg) {
  const copy = svg.cloneNode(true);
  const copies = [copy, ...all("*", copy)];
  for (const [index, original] of [svg, ...all("*", svg)].entries()) {
    const { fill, stroke, color } = styleOf(original);
    if (copies[index].style) Object.assign(copies[index].style, { fill, stroke, color });
  }
  return new XMLSerializer().serializeToString(copy);
}

function sampleStyles(blocks, heading) {
  const firstShown = (selector) => all(selector).filter(isShown).slice(0, 2);
  const sampled = [
    document.body,
    heading,
    ...["nav a", "h2", "h3", "p", "[class*=btn], button", "[class*=card]"].flatMap(firstShown),
    ...blocks.map(([first]) => first),
  ];
  return sampled.filter(Boolean).map((element) => {
    const style = styleOf(element);
    const values = {
      color: style.color,
      background: style.backgroundColor,
      font: `${style.fontWeight} ${style.fontSize}/${style.lineHeight} ${style.fontFamily.slice(0, 80)}`,
      padding: style.padding,
      gap: style.gap,
      radius: style.borderRadius,
      shadow: style.boxShadow,
    };
    const telling = Object.entries(values).filter(
      ([, value]) => !/^(?:0px|none|normal|rgba\(0, 0, 0, 0\))$/.test(value),
    );
    return `${element.localName}: ${telling.map(([name, value]) => `${name}=${value}`).join("; ")}`;
  });
}

/** What is shown, as a list: [tag, class, role] opens an element, a string is text, and null closes one. */
function markupOf(header) {
  const tokens = [];
  function visit(node) {
    if (tokens.length > 30_000) return;
    if (node.nodeType === Node.TEXT_NODE && node.data.trim()) tokens.push(node.data.replace(/\s+/g, " "));
    if (node.nodeType !== Node.ELEMENT_NODE || node.matches("svg, noscript")) return;
    if (styleOf(node).display === "none") return;
    // The labels of the navigation are read from `header`, which many pages use for their hero.
    const tag = node === header ? "header" : node.localName.replace(/^header$/, "div");
    const isButton = node.matches("input[type=submit], input[type=button]");
    tokens.push([isButton ? "button" : tag, node.getAttribute("class") ?? "", node.getAttribute("role") ?? ""]);
    if (isButton) tokens.push(node.value);
    for (const child of node.childNodes) visit(child);
    tokens.push(null);
  }
  visit(document.body);
  return tokens;
}
