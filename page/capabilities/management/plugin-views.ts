// The apps of the management dialog, as rows or as cards.

import { html, nothing, type TemplateResult } from "lit-html";
import { repeat } from "lit-html/directives/repeat.js";
import type { PluginEntry } from "../../../shared/session/workbench-records.ts";
import { isAppIncluded, SOCIAL_SOURCE_PLUGIN_ID } from "../../../shared/skills/apps-not-included.ts";
import { translated } from "../../texts/fixed-texts.ts";
import { catalogCard, statusLabel } from "../catalog/card.ts";
import { notIncludedLabel } from "../catalog/not-included.ts";
import { displayPluginListName, pluginCatalogIcon, prioritizePluginCatalog } from "../catalog/plugin-presentation.ts";
import { matchesSearch } from "../hub/hub-state.ts";
import { menuButton } from "./menu-button.ts";
import { t } from "./texts.ts";

export interface PluginActions {
  selectedId: string | null;
  open(pluginId: string): void;
  toggle(pluginId: string): void;
  openDocumentation(pluginId: string): void;
}

/**
 * Ordering comes first and the filter keeps it, so a search narrows the list without moving the
 * plugins that remain. The capabilities are spread into the list of fields, so each is matched as
 * a text of its own.
 */
export function filteredPlugins(plugins: readonly PluginEntry[], search: string): PluginEntry[] {
  return prioritizePluginCatalog(plugins).filter(({ name, description, version, status, source, capabilities }) =>
    matchesSearch(search, [name, description, version, status, source, ...capabilities]),
  );
}

/**
 * The id is the key, so lit-html moves a row's elements along with its plugin when the order
 * changes. Ids must be unique within the list, since `repeat` doesn't support duplicate keys.
 */
export function renderPluginList(plugins: readonly PluginEntry[], actions: PluginActions): TemplateResult {
  return html`<div id="plugin-catalog-list" class="management-rows">
    ${repeat(
      plugins,
      ({ id }) => id,
      (plugin) => pluginRow(plugin, actions),
    )}
  </div>`;
}

export function renderPluginGrid(plugins: readonly PluginEntry[], actions: PluginActions): TemplateResult {
  return html`<div class="catalog-grid">${repeat(
    plugins,
    ({ id }) => id,
    (plugin) => pluginCard(plugin, actions),
  )}</div>`;
}

/**
 * A row can open and toggle its plugin; the documentation link belongs to the card alone.
 */
function pluginRow(plugin: PluginEntry, { selectedId, open, toggle }: PluginActions): TemplateResult {
  const { id, name, description, status, capabilities, version, source } = plugin;
  // Joining an empty list gives an empty string, which `||` turns into the pending text, so the
  // label never stands without a value.
  const abilities = `${t("pluginCapabilities")}: ${capabilities.join(", ") || t("pluginPending")}`;
  // An entry that stands for several plugins has its source for a version.
  const facts = [abilities, ...new Set([version, source].map(translated))];
  // This goes in after the set has merged equal version and source texts. An app that isn't
  // included, with version "1.0" and source "local", reads: capabilities · 1.0 · local · the note.
  if (!isAppIncluded(id)) facts.push(notIncludedLabel());
  // Two kinds of entry get no switch: a plugin that is still to come, and the social source
  // whatever its status.
  const canSwitch = status !== "coming_soon" && id !== SOCIAL_SOURCE_PLUGIN_ID;
  const toggleButton = html`<button type="button" class="button small" @click=${() => toggle(id)}>
    ${t(status === "enabled" ? "disable" : "enable")}
  </button>`;
  return html`<article class="catalog-row status-${status} ${id === selectedId ? "active" : ""}" data-plugin-id=${id}>
    ${pluginCatalogIcon(id)}
    <div>
      <h3><button type="button" @click=${() => open(id)}>${name}</button></h3>
      <p>${description}</p>
      <small>${facts.join(" · ")}</small>
    </div>
    ${statusLabel(t(`status.${status}`), status === "enabled" ? "positive" : "neutral")} ${canSwitch ? toggleButton : nothing}
  </article>`;
}

function pluginCard(plugin: PluginEntry, { selectedId, open, openDocumentation }: PluginActions): TemplateResult {
  const { id, description, status } = plugin;
  // A plugin that is still to come keeps its foot button, but disabled and with the status as its
  // text instead of "open".
  const isClosed = status === "coming_soon";
  // The note about an app that isn't included takes the place of the status only while the plugin
  // is enabled; otherwise the status is shown. The uninstall entry is disabled for each plugin, so
  // its `choose` has nothing to do.
  return catalogCard({
    mark: pluginCatalogIcon(id),
    title: displayPluginListName(plugin),
    subtitle: status === "enabled" && !isAppIncluded(id) ? notIncludedLabel() : t(`status.${status}`),
    corner: menuButton(t("pluginActions"), [
      { label: t("docs"), choose: () => openDocumentation(id) },
      { label: t("uninstallSystem"), disabled: true, choose() {} },
    ]),
    text: description,
    active: id === selectedId,
    foot: html`<button type="button" class="button small" ?disabled=${isClosed} @click=${() => open(id)}>
      ${t(isClosed ? "status.coming_soon" : "open")}
    </button>`,
  });
}
