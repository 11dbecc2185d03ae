/*
 * Lets the model prepare a skill draft for the user and read the files of enabled skills. A draft
 * is previewed and held for its session, without being installed. Reading finds the skill among
 * those of the session, checks its package, and then returns a page of the requested file; each
 * failure on that way ends in one failed step and one error result.
 */
import { dirname } from "node:path";
import { toolErrorResult, toolInputString } from "../../../../shared/agent/tool-input.ts";
import type { ToolCallResult } from "../../../../shared/agent/tool-records.ts";
import type { SkillRegistryEntry } from "../../../../shared/skills/skill-registry.ts";
import { errorMessage } from "../../../../shared/text/error-message.ts";
import type { CorvantaBackendHost } from "../../../corvanta-backend-host.ts";
import { runtimeTurnMessageIdForSession } from "../../../sessions/state/execution-scope.ts";
import { previewSkillInstall, type SkillDraft } from "../../../skills/management/skill-sources.ts";
import { skillsOfSession, workspaceOfSession } from "../../../skills/registry/held-registry.ts";
import { isReadableSkill } from "../../../skills/registry/skill-entries.ts";
import { readSkillResource } from "../../../skills/registry/skill-reader.ts";
import type { InformationalCall } from "../informational-call.ts";

/** Prepares a draft that the user can save in the skill management. What the skill service refuses is thrown. */
export async function prepareSkill(
  host: CorvantaBackendHost,
  { toolCall, ownerId, step }: InformationalCall,
): Promise<ToolCallResult> {
  const session = host.sessions.get(ownerId ?? "");
  if (!session) return toolErrorResult(toolCall, "SKILL_SESSION_UNAVAILABLE");
  // Anything other than "workspace" counts as personal, so a missing or misspelt scope never needs
  // a workspace.
  const scope = toolCall.input.scope === "workspace" ? "workspace" : "personal";
  if (scope === "workspace" && !session.workspacePath) return toolErrorResult(toolCall, "SKILL_WORKSPACE_REQUIRED");

  const markdown = toolInputString(toolCall, "markdown") ?? "";
  const replaceSkillId = toolInputString(toolCall, "replaceSkillId") ?? undefined;
  const draft: SkillDraft = { source: { kind: "draft", markdown }, scope, replaceSkillId };
  const preview = await previewSkillInstall(host, draft, session.workspacePath);
  // The draft is stored only after the preview has succeeded; if that throws, the earlier draft
  // stays. A session holds one draft, and a new one replaces it.
  host.skillDraftBySession.set(session.id, draft);
  step.push("已准备技能草稿", replaceSkillId ?? "新技能草稿", "done");
  const answer = { status: "preview_ready", preview, message: "用户可在技能管理中查看并保存；尚未安装。" };
  return { tool_use_id: toolCall.id, content: JSON.stringify(answer), is_error: false };
}

export async function readSkill(
  host: CorvantaBackendHost,
  { toolCall, ownerId, step }: InformationalCall,
): Promise<ToolCallResult> {
  const skillId = toolInputString(toolCall, "skill") ?? "";
  const path = toolInputString(toolCall, "path");
  const offset = typeof toolCall.input.offset === "number" ? toolCall.input.offset : 1;
  const referenceTo = (name: string) => ({
    ...step.toolRef,
    label: "读取技能",
    target: path ? `${name} · ${path}` : name,
  });

  // Until the skill is found only its id is known, so the first step shows the id. The reference
  // is rebuilt with the name afterwards, and a later failure shows the name too.
  let reference = referenceTo(skillId);
  step.push("正在读取技能", reference.target, "active", reference);
  try {
    const skill = skillsOfSession(host, ownerId).skills.find((one) => one.id === skillId && isReadableSkill(one));
    if (!skill) throw new Error(`${skillId} is not an enabled skill. Use a skill id from <skills_instructions>.`);
    reference = referenceTo(skill.name);
    // The package is checked before its content is read, so text from a changed package does not
    // reach the model.
    if (await isDamaged(host, skill))
      throw new Error(`${skillId} failed package verification; reinstall it before use.`);

    // Binding fixes the workspace as the first argument, so the skill reader has to supply only
    // the rest. It is handed over for skills of workspace scope alone.
    const readProjectFile = host.readProjectFileSync.bind(null, workspaceOfSession(host, ownerId));
    const page = readSkillResource(skill, path, offset, skill.scope === "workspace" ? readProjectFile : undefined);
    if (!page.ok) throw new Error(page.error);
    // Only reading the main file starts the workflow, and only after the read has succeeded. No
    // path, "./skill.md" and ".\SKILL.md" all match, while "docs/SKILL.md" does not.
    if (ownerId && skillId === "ppt-corvanta" && /^(?:\.[\\/])?skill\.md$/i.test(path?.trim() ?? "SKILL.md")) {
      host.activatePptCorvantaWorkflow(ownerId, runtimeTurnMessageIdForSession(host, ownerId));
    }
    step.push("已读取技能", `${skill.name} · ${path ?? "SKILL.md"}`, "done", reference);
    return { tool_use_id: toolCall.id, content: page.content, is_error: false };
  } catch (error) {
    step.push("读取技能失败", errorMessage(error), "failed", reference);
    return toolErrorResult(toolCall, `skills_read failed: ${errorMessage(error)}`);
  }
}

async function isDamaged(
  host: CorvantaBackendHost,
  { packageIdentity, sourcePath, scope }: SkillRegistryEntry,
): Promise<boolean> {
  // System skills, and entries without a package identity or source path, are not inspected and
  // count as undamaged.
  if (!packageIdentity || !sourcePath || scope === "system") return false;
  // The root lies two levels above the source path: /skills/demo/SKILL.md gives /skills.
  const { status } = await host.skillManagement.inspect(packageIdentity, { scope, root: dirname(dirname(sourcePath)) });
  return status === "tampered" || status === "missing";
}
