/*
 * Builds complete plugin and expert records from a short id, with defaults for every field that
 * the caller doesn't change.
 */
import type { PluginEntry } from "../../shared/session/workbench-records.ts";
import type { ExpertCatalogEntry } from "../../shared/skills/expert-catalog.ts";

/**
 * The id gets a prefix and the name doesn't: plugin("notes") has the id "plugin-notes" and the
 * name "notes". The changes are spread last, so an id given there is taken as it stands, without
 * the prefix.
 */
export const plugin = (id: string, changes: Partial<PluginEntry> = {}): PluginEntry => ({
  id: `plugin-${id}`,
  name: id,
  description: "",
  version: "1.0.0",
  status: "enabled",
  source: "built-in",
  capabilities: [],
  runtimeHealth: "healthy",
  lastHealthCheckAt: "",
  restartCount: 0,
  ...changes,
});

/**
 * The id also fills the profession, slug and prompt profile, and changing id through changes
 * leaves those three as they were. The first starter prompt is blank, so code that takes the first
 * usable one has to skip it: expert("writer") offers "Ask writer" second.
 */
export const expert = (id: string, changes: Partial<ExpertCatalogEntry> = {}): ExpertCatalogEntry => ({
  id,
  name: "林晓",
  profession: id,
  summary: "",
  category: "办公",
  tags: [],
  sourceSlug: id,
  starterPrompts: [" ", `Ask ${id}`],
  sourceVersion: "1",
  profileDigest: "digest",
  availability: "available",
  promptProfileId: id,
  ...changes,
});
