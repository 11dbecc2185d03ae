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

export async function readPage() {
  const header = findHeader();
  const headings = [...all("h1"), ...all("h2")];
  const heading = headings.find((one) => isShown(one) && textOf(one) && !header?.contains(one));
  const footer = all("footer, [role=contentinfo], #footer, .footer").findLast(isPageFooter);
  const blocks = findBlocks({ header, heading, footer });
  const fonts = await findFonts();
  await readSprites();
  const { assets, icons } = await findAssets(blocks, header);
  return {
    title: document.title,
    status: performance.getEntriesByType("navigation")[0]?.responseStatus ?? 0,
    text: document.body.innerText.slice(0, 200_000),
    markup: markupOf(header),
    asksForPassword: all("input[type=password]").some(isShown),
    hasBotCheck: all("[id*=challenge], [class*=captcha], [id*=captcha], iframe[src*=captcha]").some(isShown),
    sections: blocks.map((elements) => ({
      ...describeBlock(elements, { header, heading, footer }),
      fields: elements.flatMap(fieldsOf),
      icons: icons.filter(({ drawing }) => elements.some((one) => one.contains(drawing))).map(describeIcon),
    })),
    assets: [...assets, ...fonts.map(({ source }) => ({ source }))],
    fonts,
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
    const { height, width, left, top } = boxOf(element);
    if (styleOf(element).display === "none") return [];
    // An element without a box of its own may hold floated or fixed ones.
    if (height < 8 || isWrapper(element)) return [...element.children].slice(0, 2_000).flatMap(partsOf);
    // "Skip to content" waits above the page until it has the focus.
    const isOnPage = left < innerWidth && left + width > 0 && top + height > 0 && styleOf(element).position !== "fixed";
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
    background: backgroundOf(first),
    textColor: styleOf(title ?? first.querySelector("p, a, li") ?? first).color,
  };
}

/** Often the colour is that of a wrapper: around the block, or as wide as the block within it. */
function backgroundOf(element) {
  const layers = [element];
  const inner = () => layers.at(-1).firstElementChild;
  while (layers.at(-1).childElementCount === 1 && boxOf(inner()).width > 0.9 * boxOf(element).width)
    layers.push(inner());
  for (let outer = element.parentElement; outer; outer = outer.parentElement) layers.push(outer);
  const paints = layers.map((layer) => {
    const { backgroundImage, backgroundColor } = styleOf(layer);
    return backgroundImage === "none" ? backgroundColor : backgroundImage.replace(/url\("[^"]*"\)/g, "a picture");
  });
  return paints.find((paint) => paint !== "rgba(0, 0, 0, 0)") ?? "rgb(255, 255, 255)";
}

function labelText(element) {
  if (!element || !isShown(element)) return "";
  const copy = element.cloneNode(true);
  for (const field of all("select, textarea, button, style, script", copy)) field.remove();
  return copy.textContent.replace(/\s+/g, " ").trim();
}

const fieldSelector = "input, textarea, select";

/** Many forms write a field's label into the element before it, or before what wraps it. */
function textBeside(field) {
  let element = field;
  while (!element.previousElementSibling && all(fieldSelector, element.parentElement).length === 1)
    element = element.parentElement;
  const beside = element.previousElementSibling;
  const isLabel = beside?.matches("span, b, strong, p, div, dt, th, td") && !beside.querySelector(fieldSelector);
  return isLabel && beside.textContent.length < 200 ? beside : null;
}

/** The form fields of a block, each in one line: its kind, its label and whatever else a visitor sees in it. */
function fieldsOf(element) {
  const fields = element.matches(fieldSelector) ? [element] : all(fieldSelector, element);
  return fields.flatMap((field) => {
    const { localName, type } = field;
    if (/^(?:hidden|submit|button|reset|image)$/.test(type)) return [];
    const labels = [...(field.labels ?? [])];
    // A drawn checkbox hides its own field, and shows the label.
    if (![field, ...labels].some(isShown)) return [];
    const named = (field.getAttribute("aria-labelledby") ?? "").split(/\s+/).map((id) => document.getElementById(id));
    const beside = field.placeholder || field.ariaLabel ? null : textBeside(field);
    const label = [...labels, ...named, beside].map(labelText).find(Boolean) ?? "";
    const question = type === "radio" ? labelText(field.closest("fieldset")?.querySelector("legend")) : "";
    const options = localName === "select" ? [...field.options].slice(0, 20).map((option) => option.label.trim()) : [];
    const facts = [
      localName === "input" ? `input type=${type}` : localName,
      label && `label "${label}"`,
      question && `of "${question}"`,
      !label && field.ariaLabel && `name "${field.ariaLabel}"`,
      field.placeholder && `placeholder "${field.placeholder}"`,
      options.length > 0 && `options ${options.map((option) => `"${option}"`).join(", ")}`,
      field.checked && "checked",
      field.required && "required",
    ];
    return facts.filter(Boolean).join(", ");
  });
}

async function read(address) {
  const response = await fetch(address, { signal: AbortSignal.timeout(4_000) });
  if (!response.ok) throw new Error(`${response.status}`);
  return response;
}

/** The start of a text that may have no end. */
async function readText(address) {
  const { body } = await read(address);
  let text = "";
  for await (const part of body.pipeThrough(new TextDecoderStream())) {
    text += part;
    if (text.length > 2_000_000) break;
  }
  return text;
}

/** The web fonts that the page has loaded, as its style sheets declare them. */
async function findFonts() {
  const loaded = new Set(performance.getEntriesByType("resource").map(({ name }) => name));
  const isFont = (address) => /\.(?:woff2?|ttf|otf)(?:[?#]|$)/i.test(address);
  const fonts = new Map();
  function readRules(rules, base) {
    for (const rule of rules) {
      if (rule.cssRules) readRules(rule.cssRules, base);
      if (rule.styleSheet) readSheet(rule.styleSheet, base);
      if (!(rule instanceof CSSFontFaceRule)) continue;
      const value = (name) => rule.style.getPropertyValue(name).trim();
      const addresses = [...value("src").matchAll(/url\((["']?)(.*?)\1\)/g)].map(
        ([, , address]) => URL.parse(address, base)?.href,
      );
      const source = addresses.find((address) => loaded.has(address));
      const family = value("font-family").replace(/^["']|["']$/g, "");
      if (!source || !family) continue;
      const [weight, style, unicodeRange] = ["font-weight", "font-style", "unicode-range"].map(value);
      fonts.set(`${source} ${weight} ${style}`, { source, family, weight, style, unicodeRange });
    }
  }
  function readSheet(sheet, base) {
    try {
      readRules(sheet.cssRules, sheet.href ?? base);
      return true;
    } catch {
      return false;
    }
  }
  // The rules of a sheet on another origin are closed, but the sheet itself often isn't.
  const closed = [...document.styleSheets].filter((sheet) => !readSheet(sheet, document.baseURI));
  const reads = closed.slice(0, 12).map(async ({ href }) => {
    const sheet = new CSSStyleSheet();
    sheet.replaceSync(await readText(href));
    readRules(sheet.cssRules, href);
  });
  await Promise.allSettled(reads);
  const declared = new Set([...fonts.values()].map(({ source }) => source));
  const undeclared = [...loaded].filter((source) => isFont(source) && !declared.has(source));
  return [...fonts.values(), ...undeclared.map((source) => ({ source }))].slice(0, 16);
}

/** The nearest text tells what a small drawing means, and where it belongs. `name` is a text that the font draws as a sign. */
function describeIcon({ source, glyph, name = "", drawing }) {
  const textBy = (element) =>
    textOf(element)
      .replace(name, "")
      .replace(/\p{Co}/gu, "")
      .trim();
  let element = drawing;
  while (element.parentElement && !textBy(element)) element = element.parentElement;
  const label = drawing.getAttribute("aria-label") ?? drawing.querySelector("title")?.textContent ?? "";
  return { source, glyph, beside: (textBy(element) || label).slice(0, 60), size: Math.round(boxOf(drawing).width) };
}

/** The sign of an icon font that an element shows: by its style, as its text, or for a name such as "home". */
function signOf(element, part, { content, fontFamily }) {
  const font = fontFamily.split(",")[0];
  const text = part || element.childNodes.length !== 1 ? "" : (element.firstChild.data ?? "").trim();
  const [, sign = /^\p{Co}$/u.exec(text)?.[0]] = /^"(\p{Co})"(?: \/|$)/u.exec(content) ?? [];
  if (sign) return { glyph: `\\${sign.codePointAt(0).toString(16)} in ${font}` };
  const isName = /icon|symbol/i.test(font) && /^[a-z][a-z\d_]{1,40}$/.test(text);
  return isName ? { glyph: `"${text}" in ${font}`, name: text } : null;
}

/** A small element that shows one part of a sheet with many icons. */
function isCutOut(element, { backgroundPosition, backgroundSize }) {
  const { width, height } = boxOf(element);
  const isSmall = width >= 8 && height >= 8 && width <= 80 && height <= 80;
  return isSmall && !textOf(element) && /-\d/.test(backgroundPosition) && !/cover|contain|%/.test(backgroundSize);
}

async function cutOut(element, { backgroundPosition, backgroundSize }, sheet) {
  const { width, height } = boxOf(element);
  const [left, top] = backgroundPosition.split(" ").map(Number.parseFloat);
  const [wide, high] = backgroundSize.split(" ").map(Number.parseFloat);
  const scale = (wide || (high * sheet.width) / sheet.height || sheet.width) / sheet.width;
  // Twice as large, for sharp screens.
  const canvas = Object.assign(document.createElement("canvas"), { width: 2 * width, height: 2 * height });
  const pen = canvas.getContext("2d");
  pen.scale(2, 2);
  pen.drawImage(sheet, left, top, scale * sheet.width, high || scale * sheet.height);
  const size = `width="${Math.round(width)}" height="${Math.round(height)}"`;
  return `<svg xmlns="http://www.w3.org/2000/svg" ${size}><image ${size} href="${canvas.toDataURL()}"/></svg>`;
}

async function findAssets(blocks, header) {
  const assets = [];
  const icons = [];
  function add(source, element, svg) {
    if (!/^https?:/.test(source ?? "")) return;
    const rendered = boxOf(element);
    const isDrawn = element.checkVisibility({ opacityProperty: true, visibilityProperty: true });
    // One pixel is a tracker.
    if (isDrawn && rendered.width <= 2 && rendered.height <= 2) return;
    const block = blocks.findIndex((elements) => elements.some((one) => one.contains(element)));
    const isBackground = !element.matches("img, video, svg") || source === element.poster;
    assets.push({ source, block, rendered, visible: isDrawn, isBackground, svg });
  }

  function addIcon(drawing, svg) {
    // The same drawing is one file, wherever it stands.
    const source = `${location.origin}/inline-icon-${hashOf(svg)}.svg`;
    const isNew = icons.every((icon) => icon.source !== source);
    if (icons.length >= 120 || svg.length > 200_000 || (isNew && new Set(icons.map((icon) => icon.source)).size > 40))
      return;
    icons.push({ source, drawing });
    if (isNew) add(source, drawing, svg);
  }

  const addresses = /url\("((?:[^"\\]|\\.)+)"\)/g;
  const cutOuts = [];
  let drawings = 0;
  let readIcons = 0;
  for (const element of all("body, body *")) {
    const drawn = element.matches("img") ? drawnInAddress(element.currentSrc) : null;
    if (drawn && isShown(element)) addIcon(element, drawn);
    if (element.matches("img") && element.naturalWidth > 0) add(element.currentSrc, element);
    if (element.matches("video")) for (const source of [element.currentSrc, element.poster]) add(source, element);
    if (element.matches("svg") && !element.parentElement.closest("svg")) {
      const name = drawingName(element, header);
      if (name === "icon" && ++readIcons <= 400) addIcon(element, standaloneSvg(element));
      else if (name && name !== "icon" && drawings < 8)
        add(`${location.origin}/inline-${name}-${++drawings}.svg`, element, standaloneSvg(element));
    }
    for (const part of [null, "::before", "::after"]) {
      const style = getComputedStyle(element, part);
      const { backgroundImage, maskImage, backgroundColor } = style;
      for (const [, source] of backgroundImage.matchAll(addresses)) {
        const svg = drawnInAddress(source.replace(/\\(.)/g, "$1"));
        if (svg && isShown(element)) addIcon(element, svg);
        else if (!part && !svg && isShown(element) && isCutOut(element, style))
          cutOuts.push({ element, style, source });
        else add(source, element);
      }
      // A mask has its shape from the drawing, and its colour from the background.
      for (const [, source] of maskImage.matchAll(addresses)) {
        const svg = drawnInAddress(source.replace(/\\(.)/g, "$1"));
        const filled = "svg:not([fill]), [fill]:not([fill=none]) { fill: currentColor }";
        const drawn = "[stroke]:not([stroke=none]) { stroke: currentColor }";
        const colours = `<style>* { color: ${backgroundColor} } ${filled} ${drawn}</style>`;
        if (!svg) add(source, element);
        else if (isShown(element))
          addIcon(
            element,
            svg.replace(/<svg\b[^>]*>/, (tag) => tag + colours),
          );
      }
      const sign = icons.length < 120 && signOf(element, part, style);
      if (sign && isShown(element)) icons.push({ ...sign, drawing: element });
    }
  }
  const sheets = new Map();
  for (const { element, style, source } of cutOuts.slice(0, 120)) {
    if (!sheets.has(source)) {
      const sheet = read(source).then(async (response) => createImageBitmap(await response.blob()));
      sheets.set(source, await sheet.catch(() => null));
    }
    const sheet = sheets.get(source);
    if (sheet) addIcon(element, await cutOut(element, style, sheet));
    else add(source, element);
  }
  icons.sort(({ drawing }, { drawing: other }) =>
    drawing.compareDocumentPosition(other) & Node.DOCUMENT_POSITION_PRECEDING ? 1 : -1,
  );
  const siteIcons = all("link[rel~=icon], link[rel=apple-touch-icon]").map((link) => link.href);
  return { assets: [...assets.slice(0, 300), ...siteIcons.slice(0, 2).map((source) => ({ source }))], icons };
}

const hashOf = (text) =>
  [...text].reduce((hash, sign) => (Math.imul(hash, 31) + sign.codePointAt(0)) >>> 0, 7).toString(36);

/** The markup of a drawing that is written into an address, as many small icons are. */
function drawnInAddress(address) {
  const [, encoding, data] = /^data:image\/svg\+xml([^,]*),(.*)$/is.exec(address ?? "") ?? [];
  try {
    const svg = data && (/;base64/i.test(encoding) ? atob(data) : decodeURIComponent(data));
    return svg && /<svg[\s>]/.test(svg) && svg.length < 100_000 ? svg : null;
  } catch {
    return null;
  }
}

/** Null for a drawing that isn't worth a file, or that refers to another file. */
function drawingName(svg, header) {
  const isWhole = all("use", svg).every((use) => symbolOf(use));
  if (!isShown(svg) || !isWhole || svg.outerHTML.length > 200_000) return null;
  const link = svg.closest("a");
  const saysLogo = /logo|brand/i.test([svg, svg.parentElement, link ?? svg].map(wordsOf).join(" "));
  if (header?.contains(svg) && (saysLogo || link?.getAttribute("href") === "/")) return "logo";
  const { width, height } = boxOf(svg);
  if (width >= 120 && height >= 120) return "drawing";
  const isIcon = width >= 8 && height >= 8 && width <= 160 && height <= 160 && svg.childElementCount > 0;
  return isIcon ? "icon" : null;
}

/** Files with many drawings, by their addresses. */
const sprites = new Map();

/** The file and the name of what `use` shows. The file is null for a part of the page itself. */
function targetOf(use) {
  const [, file, id] = /^([^#]*)#(.+)/.exec(use.getAttribute("href") ?? use.getAttribute("xlink:href") ?? "") ?? [];
  return { file: file ? URL.parse(file, document.baseURI)?.href : null, id };
}

async function readSprites() {
  const files = new Set(all("use").flatMap((use) => targetOf(use).file ?? []));
  const reads = [...files].slice(0, 8).map(async (file) => {
    sprites.set(file, new DOMParser().parseFromString(await readText(file), "image/svg+xml"));
  });
  await Promise.allSettled(reads);
}

function symbolOf(use) {
  const { file, id } = targetOf(use);
  const owner = file ? sprites.get(file) : document;
  return (id && owner?.getElementById(id)) || null;
}

/** A file has none of the page's style sheets, so the colours are written into it. */
function standaloneSvg(svg) {
  const copy = svg.cloneNode(true);
  const copies = [copy, ...all("*", copy)];
  for (const [index, original] of [svg, ...all("*", svg)].entries()) {
    const { fill, stroke, color } = styleOf(original);
    if (copies[index].style) Object.assign(copies[index].style, { fill, stroke, color });
  }
  // What a drawing takes from elsewhere in the page comes along. A symbol can show others, and even itself.
  for (let left = 40; left > 0 && copy.querySelector("use"); left--) {
    const use = copy.querySelector("use");
    const symbol = symbolOf(use);
    const isSymbol = symbol?.localName === "symbol";
    const own = document.createElementNS("http://www.w3.org/2000/svg", isSymbol ? "svg" : "g");
    for (const name of ["viewBox", "preserveAspectRatio", "fill", "stroke", "stroke-width"]) {
      if (symbol?.hasAttribute(name)) own.setAttribute(name, symbol.getAttribute(name));
    }
    for (const name of ["x", "y", "width", "height", "transform"]) {
      if (use.hasAttribute(name)) own.setAttribute(name, use.getAttribute(name));
    }
    if (symbol) own.append(...(isSymbol ? [...symbol.childNodes] : [symbol]).map((node) => node.cloneNode(true)));
    use.replaceWith(own);
  }
  const named = new Set([...copy.outerHTML.matchAll(/url\((?:&quot;|["'])?#([^"')&]+)/g)].map(([, id]) => id));
  for (const id of named) {
    const part = copy.querySelector(`[id="${CSS.escape(id)}"]`) ? null : document.getElementById(id);
    if (part instanceof SVGElement) copy.append(part.cloneNode(true));
  }
  const { width, height } = boxOf(svg);
  copy.setAttribute("xmlns", "http://www.w3.org/2000/svg");
  if (!copy.hasAttribute("width")) copy.setAttribute("width", Math.round(width));
  if (!copy.hasAttribute("height")) copy.setAttribute("height", Math.round(height));
  return new XMLSerializer().serializeToString(copy);
}

function sampleStyles(blocks, heading) {
  const firstShown = (selector) => all(selector).filter(isShown).slice(0, 2);
  const sampled = [
    document.body,
    heading,
    ...[
      "nav a",
      "h2",
      "h3",
      "p",
      "[class*=btn], button",
      "[class*=card]",
      "label",
      "input:not([type=hidden]), select, textarea",
    ].flatMap(firstShown),
    ...blocks.map(([first]) => first),
  ];
  return sampled.filter(Boolean).map((element) => {
    const style = styleOf(element);
    const values = {
      color: style.color,
      background: style.backgroundColor,
      font: `${style.fontWeight} ${style.fontSize}/${style.lineHeight} ${style.fontFamily.split(",").slice(0, 5).join()}`,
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
    // What somebody has typed is no text of the page.
    if (node.matches("textarea")) return;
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
