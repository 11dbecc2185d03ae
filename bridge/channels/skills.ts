import type { SessionResponse } from "../../shared/session/session-response.ts";
import type { McpRegistry, PluginRegistry } from "../../shared/session/workbench-records.ts";
import type {
  SkillApplyRequest,
  SkillInstallPreview,
  SkillPreviewRequest,
  SkillRemoveRequest,
  SkillSelection,
  SkillSourceKind,
} from "../../shared/skills/skill-install.ts";
import type { SkillInstallReceipt, SkillRemoveReceipt } from "../../shared/skills/skill-receipts.ts";
import type { SkillRegistry } from "../../shared/skills/skill-registry.ts";
import { request } from "../members.ts";

/** An update carries the whole list and returns the registry as the host now holds it. */
export const skillMembers = {
  getSkillRegistry: request<[], SkillRegistry>("skill:get-skill-registry"),
  updateSkillRegistry: request<[settings: Pick<SkillRegistry, "skills">], SkillRegistry>("skill:update-skill-registry"),
  runSkillExecution: request<[request: { skillId: string }], SessionResponse>("skill:run-skill-execution"),
  getMcpRegistry: request<[], McpRegistry>("skill:get-mcp-registry"),
  updateMcpRegistry: request<[settings: Pick<McpRegistry, "servers">], McpRegistry>("skill:update-mcp-registry"),
  testMcpServer: request<[serverId: string], McpRegistry>("skill:test-mcp-server"),
  invokeMcpServer: request<[serverId: string], McpRegistry>("skill:invoke-mcp-server"),
  updatePluginRegistry: request<[settings: Pick<PluginRegistry, "plugins">], PluginRegistry>(
    "plugin:update-plugin-registry",
  ),
};

/** Installing and removing skills. The host asks the user in a dialog of its own before it changes anything. */
export const skillManagementMembers = {
  /** Null when the user cancels the picker. */
  selectSkillInstallSource: request<[kind: SkillSourceKind], SkillSelection | null>(
    "skill:select-skill-install-source",
  ),
  previewSkillInstall: request<[request: SkillPreviewRequest], SkillInstallPreview>("skill:preview-skill-install"),
  /** The draft that the agent last prepared in the session. */
  getSkillInstallDraft: request<[sessionId: string], SkillInstallPreview | null>("skill:get-skill-install-draft"),
  applySkillInstall: request<[request: SkillApplyRequest], SkillInstallReceipt>("skill:apply-skill-install"),
  removeSkill: request<[request: SkillRemoveRequest], SkillRemoveReceipt>("skill:remove-skill"),
};
