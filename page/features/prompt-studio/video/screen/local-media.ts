import { noChange } from "lit-html";
import { Directive, directive, type ElementPart } from "lit-html/directive.js";

type Media = HTMLImageElement | HTMLVideoElement;

class LocalMedia extends Directive {
  #path: string | undefined;

  override update({ element }: ElementPart, [path, load]: [string, (media: never, path: string) => void]): unknown {
    if (path !== this.#path) (load as (media: Element, path: string) => void)(element, path);
    this.#path = path;
    return noChange;
  }

  render(_path: string, _load: (media: never, path: string) => void): unknown {
    return noChange;
  }
}

/** For `<img ${localMedia(path, load)}>`: calls `load` when the element is drawn and whenever its path changes. */
export const localMedia = directive(LocalMedia) as <Element extends Media>(
  path: string,
  load: (media: Element, path: string) => void,
) => unknown;
