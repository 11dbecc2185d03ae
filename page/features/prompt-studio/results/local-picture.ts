import { html, noChange, type TemplateResult } from "lit-html";
import { AsyncDirective } from "lit-html/async-directive.js";
import { type DirectiveResult, directive } from "lit-html/directive.js";
import { dataUrlBlob } from "../../../conversation/media/data-url-blob.ts";
import { fadeIn } from "../look/result-frame.ts";
import { t } from "./texts.ts";

type ReadPicture = (path: string) => Promise<string>;

interface Wanted {
  read: ReadPicture;
  path: string;
  alt: string;
}

/** A 4K picture weighs some 20 MB, so it is kept as a blob, and only for as long as it is shown. */
class LocalPicture extends AsyncDirective {
  #shown: Wanted | undefined;
  #address = "";

  render(read: ReadPicture, path: string, alt: string): unknown {
    if (this.#shown?.path === path) return noChange;
    this.#release();
    this.#shown = { read, path, alt };
    void this.#load(this.#shown);
    return "";
  }

  async #load(wanted: Wanted): Promise<void> {
    const { read, path, alt } = wanted;
    const address = await read(path).then(blobAddress, () => "");
    if (this.#shown !== wanted || !this.isConnected) return URL.revokeObjectURL(address);
    this.#address = address;
    this.setValue(address ? picture(address, alt) : html`<span class="told">${t("unreadable")}</span>`);
  }

  override disconnected(): void {
    this.#release();
  }

  override reconnected(): void {
    if (this.#shown) void this.#load(this.#shown);
  }

  #release(): void {
    URL.revokeObjectURL(this.#address);
    this.#address = "";
  }
}

const picture = (address: string, alt: string): TemplateResult =>
  html`<img src=${address} alt=${alt} @load=${fadeIn} />`;

/** An object address for the picture that a data address holds; any other address as it is. */
export function blobAddress(dataUrl: string): string {
  // A page without a desktop reads pictures from the web.
  return /^data:[^,]*;base64,/.test(dataUrl) ? URL.createObjectURL(dataUrlBlob(dataUrl)) : dataUrl;
}

/** A picture on this machine, or a sentence that says why it isn't there. */
export const localPicture = directive(LocalPicture) as (
  read: ReadPicture,
  path: string,
  alt: string,
) => DirectiveResult;
