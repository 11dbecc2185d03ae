import { html, nothing, type TemplateResult } from "lit-html";
import settings from "../../../../../resources/gateway.json" with { type: "json" };
import type { ImageStudio } from "../../studio/image-studio.ts";
import "./promotion.css";

type Promotion = typeof settings.libraryPromotion;

/** What the media site has on offer. Only its maker can sell that, so it is shown where the settings name its film. */
export function libraryPromotion(
  { page }: ImageStudio,
  { film, address, label, emphasis, title, text, action }: Promotion = settings.libraryPromotion,
): TemplateResult | typeof nothing {
  if (!film || !title) return nothing;
  const isStill = matchMedia("(prefers-reduced-motion: reduce)").matches;
  return html`<section class="library-promotion" aria-label=${label}>
    <div>
      <small>${label}</small>
      <h3><b>${emphasis}</b> ${title}</h3>
      <p>${text}</p>
      ${
        address && action
          ? html`<button type="button" class="button small" @click=${() => void page.api.openExternalUrl(address)}>
              ${action}
            </button>`
          : nothing
      }
    </div>
    <video .muted=${true} loop playsinline preload="metadata" aria-hidden="true" ?autoplay=${!isStill} src=${film}></video>
  </section>`;
}
