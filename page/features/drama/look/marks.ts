import { Directive, type DirectiveResult, directive, type ElementPart } from "lit-html/directive.js";

/** Attributes by which other screens, the tutorial and tests find an element. An absent value leaves its attribute out. */
export type Marks = Readonly<Record<string, string | number | boolean | undefined>>;

class MarkElement extends Directive {
  #set: Marks = {};

  override render(_marks: Marks | undefined): void {}

  override update({ element }: ElementPart, [marks = {}]: [Marks | undefined]): void {
    for (const name of Object.keys(this.#set)) if (marks[name] === undefined) element.removeAttribute(name);
    for (const [name, value] of Object.entries(marks)) {
      if (value !== undefined && value !== this.#set[name]) element.setAttribute(name, String(value));
    }
    this.#set = marks;
  }
}

/** Puts a component's `marks` onto its element: `<button ${marked(marks)}>`. */
export const marked = directive(MarkElement) as (marks: Marks | undefined) => DirectiveResult;
