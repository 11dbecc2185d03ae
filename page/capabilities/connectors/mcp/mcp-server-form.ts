/*
 * Draws the form for adding an MCP server, and adds or removes entries in the registry. Both
 * changes go through the tab's run and follow the same order: read the newest registry, send back
 * the whole list with one entry more or less, then tell the tab's owner if the work still counts.
 * Addresses are compared in the parsed form that validHttpUrl gives, so spellings that differ only
 * in the case of the host count as duplicates.
 */
import { html, type TemplateResult } from "lit-html";
import type { McpRegistry, McpServerEntry } from "../../../../shared/session/workbench-records.ts";
import { defineTexts } from "../../../texts/texts.ts";
import { dialogHead, noticeLine } from "../dialog-parts.ts";
import type { ConnectorsTab } from "../tab-state.ts";
import { t as common } from "../texts.ts";
import { validHttpUrl } from "./http-address.ts";

const t = defineTexts({
  name: { "zh-CN": "名称", "en-US": "Name" },
  address: { "zh-CN": "服务地址", "en-US": "Server address" },
  rules: {
    "zh-CN": "除 localhost 外必须使用 HTTPS。地址不能包含凭据、查询参数或片段。",
    "en-US":
      "HTTPS is required except for localhost HTTP. Addresses cannot contain credentials, query parameters, or fragments.",
  },
  add: { "zh-CN": "添加服务", "en-US": "Add server" },
  duplicate: { "zh-CN": "已存在使用该地址的连接器。", "en-US": "A server with this address already exists." },
});

export function mcpServerForm(tab: ConnectorsTab): TemplateResult {
  const { busy, message } = tab.state;
  const submit = (event: SubmitEvent) => {
    // Without this the browser would submit the form itself and load the page anew.
    event.preventDefault();
    const fields = new FormData(event.target as HTMLFormElement);
    void addServer(tab, String(fields.get("mcp-name")).trim(), String(fields.get("mcp-url")));
  };
  return html`${dialogHead("mcp", common("addServer"))}
    <form novalidate @submit=${submit}>
      <label class="field">
        <span class="label">${t("name")}</span>
        <input name="mcp-name" class="input" autocomplete="off" ?disabled=${busy} />
      </label>
      <label class="field">
        <span class="label">${t("address")}</span>
        <input name="mcp-url" type="url" class="input" autocomplete="off" placeholder="https://example.com/mcp" ?disabled=${busy} />
      </label>
      <small>${t("rules")}</small>
      ${noticeLine(message, "alert")}
      <div class="actions"><button class="button primary" data-action="save-mcp" aria-busy=${busy} ?disabled=${busy}>${t("add")}</button></div>
    </form>`;
}

async function addServer({ state, options, change, run }: ConnectorsTab, name: string, address: string): Promise<void> {
  const { url, error } = validHttpUrl(address);
  if (!url) return change({ message: error });
  // A quick check against the registry already loaded. It finds nothing while that is null, and
  // the check inside run repeats it on fresh data.
  if (hasServerAt(state.registry, url)) return change({ message: t("duplicate") });
  await run(async (isCurrent) => {
    const newest = await options.api.getMcpRegistry();
    if (!isCurrent()) return {};
    if (hasServerAt(newest, url)) return { message: t("duplicate") };
    // The update takes the whole list, so building on an older copy would drop servers added in
    // the meantime.
    const registry = await options.api.updateMcpRegistry({ servers: [...newest.servers, newServer(name, url)] });
    if (isCurrent()) options.onRegistryChange(registry);
    return { registry, modal: null };
  });
}

export function removeServer({ options, run }: ConnectorsTab, { id }: McpServerEntry): Promise<void> {
  return run(async (isCurrent) => {
    const { servers } = await options.api.getMcpRegistry();
    const registry = await options.api.updateMcpRegistry({ servers: servers.filter((other) => other.id !== id) });
    if (isCurrent()) options.onRegistryChange(registry);
    return { registry };
  });
}

/**
 * isOwnServer knows the user's entries by this prefix alone, so changing it would disown those
 * already stored.
 */
const ownIds = "http-";

/** Added by the user, and not one that the registry begins with. */
export const isOwnServer = ({ id }: McpServerEntry): boolean => id.startsWith(ownIds);

function hasServerAt(registry: McpRegistry | null, url: URL): boolean {
  // A stored address that doesn't pass validHttpUrl gives undefined here and so matches nothing.
  return registry?.servers.some((server) => validHttpUrl(server.url).url?.href === url.href) === true;
}

/**
 * An empty name falls back to the host name, and the entry starts out disabled.
 */
const newServer = (name: string, url: URL): McpServerEntry => ({
  id: `${ownIds}${crypto.randomUUID()}`,
  name: name || url.hostname,
  transport: "http",
  command: "",
  args: [],
  url: url.href,
  enabled: false,
  status: "disabled",
  notes: "",
  lastCheckedAt: null,
  errorMessage: null,
  lastInvokedAt: null,
  lastInvocationSummary: null,
});
