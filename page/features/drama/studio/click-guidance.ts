import "./click-guidance.css";

/** By control. */
const guided = new WeakMap<Element, () => void>();

/** Marks the one control to press next, until it is pressed. Returns the function that takes the mark away. */
export function attachCorvantaClickGuidance(target: Element, { animate = true } = {}): () => void {
  const known = guided.get(target);
  if (known && target.querySelector(":scope > [data-click-guidance-border]")) return known;
  // A render has replaced what the control held.
  known?.();

  const border = createBorder();
  function dispose(): void {
    border.remove();
    target.classList.remove("corvanta-click-guidance");
    target.removeAttribute("data-click-guidance");
    target.removeEventListener("click", dispose, { capture: true });
    guided.delete(target);
  }
  target.append(border);
  target.classList.add("corvanta-click-guidance");
  target.setAttribute("data-click-guidance", animate ? "animate" : "static");
  target.addEventListener("click", dispose, { capture: true });
  guided.set(target, dispose);
  return dispose;
}

export function removeCorvantaClickGuidance(target: Element): void {
  guided.get(target)?.();
}

function createBorder(): SVGElement {
  const create = (name: string, attributes: Record<string, string>) => {
    const element = document.createElementNS("http://www.w3.org/2000/svg", name);
    for (const [attribute, value] of Object.entries(attributes)) element.setAttribute(attribute, value);
    return element;
  };
  const border = create("svg", { "data-click-guidance-border": "true", "aria-hidden": "true", focusable: "false" });
  const size = "calc(100% - 2px)";
  // With this length, the dashes of the style sheet are percentages of the way round.
  border.append(create("rect", { x: "1", y: "1", width: size, height: size, rx: "7", pathLength: "100" }));
  return border;
}
