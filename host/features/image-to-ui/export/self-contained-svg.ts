import { type DefaultTreeAdapterTypes, html, parseFragment } from "parse5";

type Element = DefaultTreeAdapterTypes.Element;

const isFragment = (address: string) => /^#[\w:-]+$/.test(address.trim().replace(/^(["'])(.*)\1$/s, "$2"));

/** Returns true if an SVG text draws itself, without a script, an animation or anything from outside. */
export function selfContainedSvg(text: string): boolean {
  if (/<!(?:doctype|entity)/i.test(text)) return false;
  const { childNodes } = parseFragment(text);
  const elements = childNodes.flatMap(elementsIn);
  return elements.every(isHarmless) && childNodes.some((node) => node.nodeName === "svg");
}

function elementsIn(node: DefaultTreeAdapterTypes.ChildNode): Element[] {
  return "tagName" in node ? [node, ...node.childNodes.flatMap(elementsIn)] : [];
}

function isHarmless({ tagName, namespaceURI, attrs }: Element): boolean {
  if (namespaceURI !== html.NS.SVG) return false;
  if (/^(?:script|foreignobject|image|set|discard|style|animate.*)$/i.test(tagName)) return false;
  return attrs.every(({ name, value }) => {
    if (/^on/i.test(name) || (/^(?:xlink:)?href$/i.test(name) && !isFragment(value))) return false;
    return [...value.matchAll(/url\(([^)]*)\)?/gi)].every(([, address]) => isFragment(address!));
  });
}
