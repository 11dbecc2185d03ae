export type Attributes = Readonly<Record<string, string | boolean | null | undefined>>;
export type Child = Node | string | false | null | undefined;

/**
 * Builds an element from its classes or its attributes. An attribute that is false or absent is left out, as is such a
 * child. Texts become text nodes.
 */
export function element<Tag extends keyof HTMLElementTagNameMap>(
  tag: Tag,
  attributes: Attributes | string = {},
  ...children: Child[]
): HTMLElementTagNameMap[Tag] {
  const created = document.createElement(tag);
  if (typeof attributes === "string") created.className = attributes;
  else for (const name in attributes) setAttribute(created, name, attributes[name]);
  for (const child of children) if (child) created.append(child);
  return created;
}

export const button = (attributes: Attributes, ...children: Child[]): HTMLButtonElement =>
  element("button", { type: "button", ...attributes }, ...children);

export const icon = (iconClass: string): HTMLElement => element("i", { class: iconClass, "aria-hidden": "true" });

/** The attributes of a control that shows only an icon. */
export const labelled = (label: string): Attributes => ({ "aria-label": label, "data-tooltip": label });

export const classes = (...names: (string | false | null | undefined)[]): string => names.filter(Boolean).join(" ");

/** Writes only what differs: a write restarts animations and makes the browser compute styles again. */
export function setAttribute(target: Element, name: string, value: Attributes[string]): void {
  const text = value === true ? "" : value === false ? null : (value ?? null);
  if (text === null) target.removeAttribute(name);
  else if (target.getAttribute(name) !== text) target.setAttribute(name, text);
}

export function setText(target: Element, text: string): void {
  if (target.textContent !== text) target.textContent = text;
}

export const findByAttribute = (root: ParentNode, name: string, value: string): HTMLElement | null =>
  root.querySelector(`[${name}="${CSS.escape(value)}"]`);
