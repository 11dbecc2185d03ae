import { dirname, join } from "node:path";
import { toolErrorResult, toolInputString } from "../../../../shared/agent/tool-input.ts";
import type { ToolCallResult } from "../../../../shared/agent/tool-records.ts";
import { errorMessage } from "../../../actions/results/run-record.ts";
import type { CorvantaBackendHost } from "../../../corvanta-backend-host.ts";
import { runtimeTurnMessageIdForSession } from "../../../sessions/state/execution-scope.ts";
import type { InformationalCall } from "../informational-call.ts";
import type { ReadableSkill, SkillLibrary } from "./services.ts";

/** Prepares a draft that the user can save in the skill management. What the skill service refuses is thrown. */
export async function prepareSkill(
  host: CorvantaBackendHost,
  { toolCall, ownerId, step }: InformationalCall,
): Promise<ToolCallResult> {
  const session = host.sessions.get(ownerId ?? "");
  if (!session) return toolErrorResult(toolCall, "SKILL_SESSION_UNAVAILABLE");
  const scope = toolCall.input.scope === "workspace" ? "workspace" : "personal";
  if (scope === "workspace" && !session.workspacePath) return toolErrorResult(toolCall, "SKILL_WORKSPACE_REQUIRED");

  const library = skillLibraryOf(host);
  const root = scope === "personal" ? library.root : join(session.workspacePath, ".corvanta", "skills");
  const markdown = toolInputString(toolCall, "markdown") ?? "";
  const replaceSkillId = toolInputString(toolCall, "replaceSkillId") ?? undefined;
  const preview = await library.prepare({ kind: "draft", markdown }, { scope, root }, replaceSkillId);
  library.draftBySession.set(session.id, preview);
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

  let reference = referenceTo(skillId);
  step.push("正在读取技能", reference.target, "active", reference);
  try {
    const library = skillLibraryOf(host);
    const workspacePath = host.sessions.get(ownerId ?? "")?.workspacePath ?? host.activeProject.path;
    const skill = (await library.readableSkills(workspacePath)).find(({ id }) => id === skillId);
    if (!skill) throw new Error(`${skillId} is not an enabled skill. Use a skill id from <skills_instructions>.`);
    reference = referenceTo(skill.name);
    if (await isDamaged(library, skill))
      throw new Error(`${skillId} failed package verification; reinstall it before use.`);

    const page = await library.readSkillResource(skill, path, offset);
    if (!page.ok) throw new Error(page.error);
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
  library: SkillLibrary,
  { packageIdentity, sourcePath, scope }: ReadableSkill,
): Promise<boolean> {
  if (!packageIdentity || !sourcePath || (scope !== "personal" && scope !== "workspace")) return false;
  const { status } = await library.inspect(packageIdentity, { scope, root: dirname(dirname(sourcePath)) });
  return status === "tampered" || status === "missing";
}

function skillLibraryOf({ skillLibrary }: CorvantaBackendHost): SkillLibrary {
  if (!skillLibrary) throw new Error("Skills are not built yet.");
  return skillLibrary;
}
