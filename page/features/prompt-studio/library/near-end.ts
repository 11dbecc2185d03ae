import { noChange } from "lit-html";
import { AsyncDirective, directive, type ElementPart } from "lit-html/async-directive.js";

class NearEnd extends AsyncDirective {
  #element: Element | undefined;
  #reach = () => {};
  readonly #view = new IntersectionObserver((seen) => seen.at(-1)?.isIntersecting && this.#reach(), {
    scrollMargin: "320px",
  });

  override update({ element }: ElementPart, [reach]: [() => void]): unknown {
    this.#element = element;
    this.#reach = reach;
    this.reconnected();
    return noChange;
  }

  render(_reach: () => void): unknown {
    return noChange;
  }

  override disconnected(): void {
    this.#view.disconnect();
  }

  /** Watched anew after each drawing, so that an end which is still in view is reported again. */
  override reconnected(): void {
    this.#view.disconnect();
    if (this.#element) this.#view.observe(this.#element);
  }
}

/** For the last element of a growing list, `<button ${nearEnd(showMore)}>`: calls `reach` when it comes near the view. */
export const nearEnd = directive(NearEnd);
