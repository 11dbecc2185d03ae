/*
 * Draws the form for one registered MCP server at a time. What the user types is held as a set of
 * changed fields laid over the stored entry, and saving writes the merged result back into the
 * registry. Testing and invoking go to the host by id instead, and its answer replaces the
 * registry in the state, so the row and the foot show the new outcome.
 */
import { html, type TemplateResult } from "lit-html";
import type { McpServerEntry } from "../../../shared/session/workbench-records.ts";
import { segmentedChoice, selectControl, switchControl } from "../../controls/choice.ts";
import { writeMcpServers } from "../../shell/registry-writes.ts";
import type { SettingsPage } from "../settings-page.ts";
import { button, formFoot, sectionHead, settingRow, textRow } from "../surface/layout.ts";
import { reportedSave } from "../surface/reported-save.ts";
import { t } from "./texts.ts";

/**
 * `args` is a list in the registry but a single line of text here, as the user types it.
 */
type McpDraft = Pick<McpServerEntry, "name" | "transport" | "command" | "url" | "notes" | "enabled"> & { args: string };

/**
 * Fields that the form doesn't hold are carried over from the stored entry, and a blank name falls
 * back to the stored one. Arguments are split at whitespace and empty pieces dropped: "  -y
 * server " becomes `["-y", "server"]`.
 */
function editedServer(server: McpServerEntry, draft: McpDraft): McpServerEntry {
  return {
    ...server,
    name: draft.name.trim() || server.name,
    transport: draft.transport,
    command: draft.command.trim(),
    args: draft.args.split(/\s+/).filter(Boolean),
    url: draft.url.trim(),
    notes: draft.notes.trim(),
    enabled: draft.enabled,
  };
}

/** Edits, tests and invokes the MCP servers that are registered. */
export function createMcpForm(page: SettingsPage): () => TemplateResult {
  const { state } = page;
  // Null until the user chooses; the first server is shown then.
  let selectedId: string | null = null;
  // Holds only the fields that were changed. Empty means nothing to save, which is what disables
  // the save button.
  let edits: Partial<McpDraft> = {};

  function selectServer(id: string): void {
    // The edits belong to the server being left, so they must go before the next one is drawn.
    selectedId = id;
    edits = {};
    page.render();
  }

  function edit(change: Partial<McpDraft>): void {
    // Makes a new object for each change instead of altering the old one; `saveMcpRegistry` relies
    // on this to notice typing by identity.
    edits = { ...edits, ...change };
    page.render();
  }

  function saveMcpRegistry(id: string, draft: McpDraft): Promise<boolean> {
    // Remembered before the first await. If `edits` is still this object after the write, nothing
    // was typed meanwhile and it can be emptied.
    const sent = edits;
    const save = async () => {
      await writeMcpServers((servers) =>
        servers.map((server) => (server.id === id ? editedServer(server, draft) : server)),
      );
      // What was typed during the save stays.
      if (edits === sent) edits = {};
    };
    return reportedSave(page, save, {
      saved: "MCP registry saved.",
      failed: "MCP registry could not be saved.",
      lead: "Failed to save MCP registry",
    });
  }

  // Returns a function, since `reportedSave` decides when to run it. Only the id is sent, so edits
  // that aren't saved play no part in a test or an invocation.
  const run = (request: "testMcpServer" | "invokeMcpServer", id: string) => async () => {
    state.mcpRegistry = await corvantaApi[request](id);
  };

  const handleTestMcpServer = (id: string) =>
    reportedSave(page, run("testMcpServer", id), {
      saved: "MCP test completed.",
      failed: "MCP test failed.",
      lead: "Failed to test MCP route",
    });

  const handleInvokeMcpServer = (id: string) =>
    reportedSave(page, run("invokeMcpServer", id), {
      saved: "MCP invocation completed.",
      failed: "MCP invocation failed.",
      lead: t("failedInvokeMcp"),
    });

  return () => {
    const servers = state.mcpRegistry?.servers ?? [];
    // Also covers a selected server that is no longer in the registry: the first one takes its
    // place.
    const server = servers.find(({ id }) => id === selectedId) ?? servers[0];
    if (!server) return html``;
    // The order matters: stored values first, then the joined arguments, then the edits on top.
    // With `edits` at `{ command: "npx" }`, only the command differs from what is stored.
    const draft: McpDraft = { ...server, args: server.args.join(" "), ...edits };
    const field = (name: "name" | "command" | "args" | "url" | "notes") =>
      textRow({ label: t(`mcp.${name}`), value: draft[name], change: (value) => edit({ [name]: value }) });
    const choice = selectControl({
      label: t("mcp.server"),
      value: server.id,
      options: servers.map(({ id, name }) => ({ value: id, label: name })),
      choose: selectServer,
    });
    const transport = segmentedChoice({
      label: t("mcp.transport"),
      value: draft.transport,
      options: (["stdio", "http"] as const).map((value) => ({ value, label: value })),
      choose: (chosen) => edit({ transport: chosen }),
    });
    // Only the fields of the chosen transport are drawn. The others keep their values in the draft
    // and are saved too, so switching between stdio and http loses nothing. In the foot an error
    // message takes precedence over the summary of the last invocation.
    return html`${sectionHead(t("mcp"), t("mcp.lead"))} ${settingRow(t("mcp.server"), server.status, choice)}
    ${field("name")} ${settingRow(t("mcp.transport"), "", transport)}
    ${draft.transport === "stdio" ? [field("command"), field("args")] : field("url")} ${field("notes")}
    ${settingRow(
      t("mcp.enabled"),
      "",
      switchControl(t("mcp.enabled"), draft.enabled, (on) => edit({ enabled: on })),
    )}
    ${formFoot(server.errorMessage ?? server.lastInvocationSummary ?? "", [
      button(t("mcp.invoke"), () => handleInvokeMcpServer(server.id)),
      button(t("mcp.test"), () => handleTestMcpServer(server.id)),
      button(t("save"), () => saveMcpRegistry(server.id, draft), { disabled: Object.keys(edits).length === 0 }),
    ])}`;
  };
}
