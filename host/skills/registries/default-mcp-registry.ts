/*
 * Builds the starting list of MCP servers, laying each server's own fields over one blank,
 * disabled entry. Figma starts enabled and connected, while the other two stay switched off. Its
 * check and invocation times and the registry's update time share a single clock reading.
 */
import type { McpRegistry, McpServerEntry } from "../../../shared/session/workbench-records.ts";
import { nowIso } from "../../core/clock.ts";

/** What the user finds in the registry at first, and may change there. */
export function createDefaultMcpRegistry(): McpRegistry {
  const now = nowIso();
  return {
    servers: [
      {
        ...untouchedServer("figma", "Figma", "http", "plugin-managed"),
        enabled: true,
        status: "connected",
        notes: "Figma plugin tools are available in this desktop environment.",
        lastCheckedAt: now,
        lastInvokedAt: now,
        lastInvocationSummary: "Desktop-managed Figma tools are ready.",
      },
      {
        ...untouchedServer("stitch", "Google Stitch", "http", "https://stitch.googleapis.com/mcp"),
        status: "configured",
        notes: "Use for design-generation workflows when explicitly enabled.",
      },
      {
        ...untouchedServer("custom-local", "Custom local MCP", "stdio", ""),
        notes: "Reserved for user-provided stdio MCP servers.",
      },
    ],
    lastUpdatedAt: now,
  };
}

/**
 * Callers spread this first and write their own fields after it, so theirs win; the other way
 * round Figma would end up disabled. Each call makes a new args array, so no two servers share
 * one.
 */
function untouchedServer(id: string, name: string, transport: McpServerEntry["transport"], url: string) {
  return {
    id,
    name,
    transport,
    command: "",
    args: [],
    url,
    enabled: false,
    status: "disabled" as const,
    notes: "",
    lastCheckedAt: null,
    errorMessage: null,
    lastInvokedAt: null,
    lastInvocationSummary: null,
  };
}
