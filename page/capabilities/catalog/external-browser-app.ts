/*
 * Opens a registered web page as a panel within a given surface, with a header to reload it or go
 * back to the catalog. All these apps share one panel element, which is created on first use and
 * drawn over afterwards. The boolean result lets the caller distinguish an opened app from an
 * unknown id.
 */
import { html, render } from "lit-html";
import { keyed } from "lit-html/directives/keyed.js";
import { defineTexts } from "../../texts/texts.ts";

const t = defineTexts({
  refresh: { "zh-CN": "刷新", "en-US": "Refresh" },
  back: { "zh-CN": "返回目录", "en-US": "Back to catalog" },
});

/** By plugin id: the apps that are web pages and open inside the window. None ships. */
export const externalBrowserApps = new Map<string, { title: string; description: string; address: string }>();

/** Returns false, and changes nothing, for a plugin that is no such app. */
export function openExternalBrowserAppPanel(
  surface: HTMLElement,
  pluginId: string,
  backToCatalog: () => void,
): boolean {
  const app = externalBrowserApps.get(pluginId);
  if (!app) return false;
  const id = "external-browser-app-plugin-panel";
  // Finds the panel of an earlier call by its id, or appends a new section. The next line gives a
  // new section that id, without which every opening would add another one.
  const panel = surface.querySelector<HTMLElement>(`#${id}`) ?? surface.appendChild(document.createElement("section"));
  Object.assign(panel, { id, className: "plugin-panel", ariaHidden: "false" });
  // Serves the first drawing and the refresh button alike. Each call makes a new Symbol, which
  // equals no earlier key, so lit discards the old iframe and builds another. With a stable key
  // the address would be unchanged, lit would leave the frame alone, and refreshing would do
  // nothing.
  const load = () =>
    render(
      html`<header class="panel-head">
          <h2>${app.title} <small>${app.description}</small></h2>
          <button type="button" class="button small" @click=${load}>${t("refresh")}</button>
          <button type="button" class="button small" @click=${backToCatalog}>${t("back")}</button>
        </header>
        ${keyed(
          Symbol("a new frame for every load"),
          html`<iframe
            title=${app.title}
            sandbox="allow-forms allow-scripts allow-same-origin allow-popups allow-popups-to-escape-sandbox"
            referrerpolicy="no-referrer"
            src=${app.address}
          ></iframe>`,
        )}`,
      panel,
    );
  load();
  return true;
}
