/*
 * Rebuilds a generated page from its parsed form, so that nothing is judged by matching raw text.
 * Whole elements go first, then links and scripts are held against the listed library addresses,
 * then attributes are cleaned and forms become plain boxes. A content policy is put on top last,
 * as a second barrier that the browser itself enforces while the page runs.
 */
import { LIBRARY_FILES, LIBRARY_ORIGINS, type LibraryFile } from "../../../../shared/image-to-ui/library-files.ts";

const { cssFramework, packages, libraries } = LIBRARY_ORIGINS;

/**
 * Inline code and eval are allowed because the page's own scripts are kept; connect-src is what
 * makes their fetch calls fail.
 */
const POLICY = [
  "default-src 'none'",
  "connect-src 'none'",
  `script-src 'unsafe-inline' 'unsafe-eval' ${cssFramework} ${packages}`,
  "img-src data: blob:",
  `style-src 'unsafe-inline' ${packages} ${libraries}`,
  `font-src data: ${libraries}`,
  "form-action 'none'",
  "base-uri 'none'",
].join("; ");

/**
 * The DOM adds a slash to an address that is only a host, so that slash is dropped on both sides
 * of the comparison. Longer paths keep theirs.
 */
const plain = (address: string) => address.toLowerCase().replace(/^(https:\/\/[^/]+)\/$/, "$1");
const addressesOf = (kind: LibraryFile["kind"]) =>
  new Set(
    Object.values<LibraryFile>(LIBRARY_FILES)
      .filter((file) => file.inline && file.kind === kind)
      .map(({ address }) => plain(address)),
  );
const scripts = addressesOf("script");
const styles = addressesOf("style");

const submitting = "target ping download formaction formtarget action method enctype".split(" ");
/**
 * The type must be followed by a semicolon: "data:image/png;base64,AAAA" passes,
 * "data:image/svg+xml;base64,AAAA" doesn't.
 */
const isRaster = (address: string) => /^data:image\/(?:png|jpeg|gif|webp|avif);/i.test(address.trim());

/**
 * Turns a generated page into one that can be shown inside the panel: it can't navigate, submit or frame anything, and
 * loads nothing but the public libraries.
 */
export function safePreview(html: string): string {
  const page = new DOMParser().parseFromString(html, "text/html");
  const all = <Found extends Element = HTMLElement>(selector: string) => page.querySelectorAll<Found>(selector);

  // A base has to go before the loops below, because link.href and script.src are resolved against
  // it.
  for (const element of all("base, iframe, frame, object, embed, meta[http-equiv='refresh' i]")) element.remove();
  for (const link of all<HTMLLinkElement>("link")) {
    if (!styles.has(plain(link.href)) || link.rel.toLowerCase() !== "stylesheet") link.remove();
  }
  for (const script of all("script")) {
    // A script inside an SVG names its source in href and has no src property.
    const source = script instanceof HTMLScriptElement ? script.src : (script.getAttribute("href") ?? "");
    if (script.hasAttribute("src") || source) {
      if (!scripts.has(plain(source))) {
        script.remove();
        continue;
      }
    }
    removeAttributes(script, (name) => name !== "src");
  }
  for (const element of all("*")) cleanAttributes(element);
  // Runs after the attributes are cleaned, so action and method are gone already and only
  // novalidate is left to skip. The fields are moved, not copied.
  for (const form of all("form")) {
    const box = page.createElement("div");
    for (const { name, value } of form.attributes) if (name !== "novalidate") box.setAttribute(name, value);
    box.append(...form.childNodes);
    form.replaceWith(box);
  }

  // A policy in a meta governs only what comes after it, hence its place at the very start of the
  // head.
  const policy = page.createElement("meta");
  policy.httpEquiv = "Content-Security-Policy";
  policy.content = POLICY;
  // The parser has made a head, whatever the text held.
  page.head.prepend(policy);
  return `<!doctype html>\n${page.documentElement.outerHTML}`;
}

function cleanAttributes(element: Element): void {
  const isPicture = /^(?:img|image)$/i.test(element.localName);
  const isStyle = element.localName === "link";
  removeAttributes(element, (name, value) => {
    if (name.startsWith("on") || submitting.includes(name) || name === "xlink:href") return true;
    if (name === "poster" || name === "background") return true;
    if (name === "href" && /^(?:a|area)$/i.test(element.localName)) return true;
    // A link's href was checked before. Elsewhere a reference within the page, such as "#icon",
    // stays, and a picture may also hold raster data.
    if (name === "href") return !isStyle && !value.startsWith("#") && !(isPicture && isRaster(value));
    return isPicture && (name === "srcset" || (name === "src" && !isRaster(value)));
  });
}

function removeAttributes(element: Element, isRemoved: (name: string, value: string) => boolean): void {
  // Goes over a copy, because the live attribute list shrinks with each removal and would skip
  // entries.
  for (const attribute of [...element.attributes]) {
    if (isRemoved(attribute.name.toLowerCase(), attribute.value)) element.removeAttributeNode(attribute);
  }
}
