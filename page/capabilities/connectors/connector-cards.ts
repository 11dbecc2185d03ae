/*
 * Draws the tab's list: a toolbar with the search, a card for each outside service and a row for
 * each MCP server. The search narrows both groups, and the cards get their status from the
 * Cloudflare state, the Feishu state or the WeCom connection's own snapshot. Nothing is kept here;
 * clicks go to the tab, which changes its state and draws the list again.
 */
import { html, nothing, type TemplateResult } from "lit-html";
import type { McpServerEntry } from "../../../shared/session/workbench-records.ts";
import { emptyState } from "../../controls/content/empty-state.ts";
import { icon } from "../../controls/icon.ts";
import { helpButton } from "../../controls/panels/panel-head.ts";
import { catalogCard, type StatusTone, statusLabel } from "../catalog/card.ts";
import { searchBox } from "../catalog/search-box.ts";
import { matchesSearch } from "../hub/hub-state.ts";
import { marks, noticeLine } from "./dialog-parts.ts";
import { feishuStatus } from "./feishu/feishu-dialog.ts";
import { isOwnServer, removeServer } from "./mcp/mcp-server-form.ts";
import type { ConnectorsTab, Service } from "./tab-state.ts";
import { t } from "./texts.ts";
import type { WecomConnection } from "./wecom/wecom-connection.ts";
import { wecomLabel } from "./wecom/wecom-dialog.ts";

/**
 * The order matters, because the pair is spread into the arguments of statusLabel.
 */
type Status = [text: string, tone: StatusTone];

export function connectorCards(tab: ConnectorsTab, wecom: WecomConnection): TemplateResult {
  const { searchQuery, registry, message, modal } = tab.state;
  // The service's id is searched along with its translated name and text, so "wecom" is looked for
  // in any language.
  const services = (["cloudflare", "feishu", "wecom"] as const).filter((service) =>
    matchesSearch(searchQuery, [service, t(service), t(`${service}.text`)]),
  );
  // Until the registry has been read there are no servers to show. The hint that none exist waits
  // for a registry that is really empty, and a search without matches doesn't bring it up.
  const servers = (registry?.servers ?? []).filter((server) =>
    matchesSearch(searchQuery, [server.name, addressOf(server)]),
  );
  return html`<div class="capability-connectors-toolbar catalog-heading">
      <h1>${t("title")}</h1>
      ${helpButton("connectors")}
      <span class="end">
        ${searchBox({
          label: t("search"),
          text: searchQuery,
          change: (text, composingSearch) => tab.change({ searchQuery: text, composingSearch }),
        })}
        <button type="button" class="icon-button small" data-action="retry-refresh" aria-label=${t("refresh")} data-tooltip=${t("refresh")} @click=${tab.refresh}>
          ${icon("refresh")}
        </button>
      </span>
    </div>
    ${modal ? nothing : noticeLine(message, "alert")}
    <div class="catalog-grid">
      ${services.map((service) => serviceCard(tab, service, statusOf(tab, wecom, service)))}
      ${services.length + servers.length > 0 ? nothing : emptyState("ti ti-plug-off", t("noMatch"))}
    </div>
    <div class="catalog-heading">
      <h2>${t("servers")}</h2>
      <button type="button" class="button small end" data-action="new-mcp" @click=${() => tab.openModal("mcp-new")}>
        ${icon("plus")}${t("addServer")}
      </button>
    </div>
    <p class="hint">${t("servers.hint")}</p>
    ${servers.map((server) => serverRow(tab, server))} ${registry?.servers.length === 0 ? emptyState("ti ti-plug", t("noServers")) : nothing}`;
}

/**
 * WeCom keeps its state in a connection of its own, so it is passed in beside the tab.
 */
function statusOf({ state }: ConnectorsTab, wecom: WecomConnection, service: Service): Status {
  if (service === "feishu") return feishuStatus(state);
  if (service === "wecom") {
    const { state: phase } = wecom.snapshot;
    return [wecomLabel(phase), phase === "connected" ? "positive" : phase === "failed" ? "warning" : "neutral"];
  }
  const phase = state.cloudflareConnector?.phase;
  if (phase === "error") return [t("needsAttention"), "warning"];
  // The configuration counts only when there is no snapshot. With the phase "disconnected" the
  // card says "not connected" even if the configuration is authorized.
  const isConnected = phase === "connected" || (!phase && state.cloudflare?.authStatus === "authorized");
  return isConnected ? [t("connected"), "positive"] : [t("notConnected"), "neutral"];
}

/**
 * The service's id picks the mark, the texts and the dialog alike, since each service has a modal
 * of the same name.
 */
function serviceCard(tab: ConnectorsTab, service: Service, status: Status): TemplateResult {
  return catalogCard({
    mark: marks[service],
    title: html`<button type="button" data-connector=${service} @click=${() => tab.openModal(service)}>${t(service)}</button>`,
    subtitle: t(`${service}.kind`),
    text: t(`${service}.text`),
    foot: html`${statusLabel(...status)}${icon("chevron-right")}`,
  });
}

/**
 * A server without a url is shown by its command line: command "node" with args ["server.js",
 * "--quiet"] gives "node server.js --quiet". The search uses the same string.
 */
const addressOf = ({ url, command, args }: McpServerEntry) => url || [command, ...args].join(" ");

function serverRow(tab: ConnectorsTab, server: McpServerEntry): TemplateResult {
  // The registry calls a server connected as soon as it has an address; none is ever contacted.
  const known = server.status === "connected" ? "configured" : server.status;
  // Being disabled hides every other status, so a disabled server with an error gets a neutral
  // label and no warning.
  const status = server.enabled ? known : "disabled";
  return html`<article class="catalog-row">
    ${marks.mcp}
    <div><h3>${server.name}</h3><p><code>${addressOf(server)}</code></p></div>
    ${statusLabel(t(`server.${status}`), status === "error" ? "warning" : "neutral")}
    ${isOwnServer(server) ? removeButton(tab, server) : nothing}
  </article>`;
}

/**
 * The name is part of the label, which keeps the icon buttons of several rows apart for screen
 * readers.
 */
const removeButton = (tab: ConnectorsTab, server: McpServerEntry) =>
  html`<button
    type="button"
    class="icon-button small"
    aria-label=${t("removeServer", { name: server.name })}
    data-tooltip=${t("removeServer", { name: server.name })}
    ?disabled=${tab.state.busy}
    @click=${() => removeServer(tab, server)}
  >
    ${icon("trash")}
  </button>`;
