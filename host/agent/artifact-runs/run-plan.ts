// The offer to run a generated script once, and the command that does it.
import { existsSync } from "node:fs";
import { dirname, extname, join } from "node:path";
import type { CommandSuggestion } from "../../../shared/agent/command-suggestion.ts";
import type { ExecutionArtifact } from "../../../shared/agent/execution-record.ts";
import type { ApprovalFollowUp } from "../../../shared/approvals/approval-payloads.ts";
import type { ApprovalRequest } from "../../../shared/approvals/approval-request.ts";
import { resolvePythonExecutable } from "../../actions/platform/find-python.ts";
import { ManagedPythonRuntime } from "../../actions/platform/managed-python.ts";
import { corvantaManagedPythonCommand } from "../../actions/platform/python-commands.ts";
import { nowIso, timedId } from "../../core/clock.ts";
import { hostPlatform, type Platform } from "../../core/platform.ts";

export type ArtifactCommandPlan = Pick<CommandSuggestion, "label" | "command" | "executable" | "args" | "reason">;

/** Null for a file that is no script of the platform. */
export function buildRunnableArtifactCommandPlan(
  path: string,
  target: Platform | ManagedPythonRuntime = new ManagedPythonRuntime(),
  resolveInterpreter: (platform: Platform) => string = resolvePythonExecutable,
): ArtifactCommandPlan | null {
  const isPlatform = typeof target === "string";
  const platform = isPlatform ? target : platformOf(path);
  switch (extname(path).toLowerCase()) {
    case ".py": {
      const interpreter =
        isPlatform && platform === "darwin" ? resolveInterpreter(platform) : corvantaManagedPythonCommand(platform);
      const options = [...(platform === "win32" ? ["-B"] : []), "-X", "utf8"];
      const plan = scriptPlan("Python script", "Python script", interpreter, options, path);
      return isPlatform ? plan : boundTo(target, plan);
    }
    case ".js":
    case ".mjs":
    case ".cjs":
      return isRunnableJavaScriptArtifactPath(path)
        ? scriptPlan("JavaScript script", "JavaScript file", "node", [], path)
        : null;
    case ".ps1": {
      const options = ["-NoProfile", "-ExecutionPolicy", "Bypass", "-File"];
      return platform === "win32"
        ? scriptPlan("PowerShell script", "PowerShell script", "powershell.exe", options, path)
        : null;
    }
    default:
      return null;
  }
}

const platformOf = (path: string): Platform => (/^[A-Za-z]:\\/.test(path) ? "win32" : hostPlatform());

function scriptPlan(
  label: string,
  noun: string,
  executable: string,
  options: string[],
  path: string,
): ArtifactCommandPlan {
  return {
    label: `Run generated ${label}`,
    command: [executable, ...options, `"${path}"`].join(" "),
    executable,
    args: [...options, path],
    reason: `Run the generated ${noun} at ${path} once to verify it executes locally.`,
  };
}

function boundTo(runtime: ManagedPythonRuntime, plan: ArtifactCommandPlan): ArtifactCommandPlan {
  const preview: CommandSuggestion = {
    id: "generated-python-artifact-preview",
    ...plan,
    permissionLevel: "approval_required",
  };
  const { label, command, executable, args, reason } = runtime.bindSuggestion(preview).suggestion;
  return { label, command, executable, args, reason };
}

const partOfProject =
  /[\\/](?:assets|components|dist|js|node_modules|public|src|static)[\\/][^\\/]+$|\.(?:config|min|spec|test)\.[cm]?js$/i;

/** The script of a web page, a module or a configuration file does nothing useful under Node. */
export function isRunnableJavaScriptArtifactPath(path: string): boolean {
  return !partOfProject.test(path) && !existsSync(join(dirname(path), "index.html"));
}

export interface ArtifactFollowUp {
  suggestion: CommandSuggestion;
  followUp: ApprovalFollowUp;
  request: ApprovalRequest;
}

/** The approval to run the first script among the artifacts; null when there is none. */
export function buildRunnableArtifactFollowUpApproval(run: {
  artifacts: readonly Pick<ExecutionArtifact, "path" | "kind">[];
  pythonRuntime?: ManagedPythonRuntime;
  sourceActionId: string;
  sessionId: string;
  turnMessageId?: string | null;
}): ArtifactFollowUp | null {
  const { artifacts, pythonRuntime, sourceActionId, sessionId, turnMessageId } = run;
  for (const { path, kind } of artifacts) {
    const isWritten = ["created", "updated", "copied"].includes(kind) && existsSync(path);
    const plan = isWritten && buildRunnableArtifactCommandPlan(path, pythonRuntime);
    if (!plan) continue;

    const suggestion: CommandSuggestion = {
      id: timedId("followup-run"),
      ...plan,
      permissionLevel: "approval_required",
    };
    const title = plan.label;
    const detail = `The generated file ${path} is runnable. Approving this follow-up will run it once and capture its output in the task waterfall.`;
    const followUp: ApprovalFollowUp = {
      id: timedId("followup"),
      kind: "run_generated_artifact",
      title,
      detail,
      commandSuggestion: suggestion,
      sourceActionId,
      sourceArtifactPath: path,
    };
    const request: ApprovalRequest = {
      id: timedId("approval"),
      kind: "command",
      title,
      detail,
      permissionLabel: "Generated artifact run approval",
      sessionId,
      turnMessageId,
      commandId: suggestion.id,
      directSuggestion: suggestion,
      followUp,
      createdAt: nowIso(),
    };
    return { suggestion, followUp, request };
  }
  return null;
}
