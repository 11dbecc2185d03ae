/*
 * Turns a project folder into an install command, a build command and one approval that carries
 * both; nothing is run here. An `Invoke` function chooses the executable and arguments for the
 * platform: npm itself, or on Windows a PowerShell script that first enters the folder. The
 * approval holds the install as its direct suggestion and the build as its retry suggestion, and
 * the code that continues the approval reads them back from there.
 */
import { existsSync } from "node:fs";
import { dirname, join } from "node:path";
import type { CommandSuggestion } from "../../../../shared/agent/command-suggestion.ts";
import type { ApprovalRequest } from "../../../../shared/approvals/approval-request.ts";
import { websiteSteps } from "../../../../shared/website-cloner/website-phases.ts";
import { buildShellInvocation, createPlatformRuntime } from "../../../actions/platform/platform-runtime.ts";
import { nowIso, uniqueMoment } from "../../../core/clock.ts";
import { hostPlatform } from "../../../core/platform.ts";

export interface BuildVerification {
  installSuggestion: CommandSuggestion;
  buildSuggestion: CommandSuggestion;
  request: ApprovalRequest;
}

/**
 * Returns just these two fields because `command` below spreads them into a full suggestion.
 */
type Invoke = (platform: string, directory: string, args: string[]) => Pick<CommandSuggestion, "executable" | "args">;

const invokeNpm: Invoke = (platform, directory, args) => {
  const { npmExecutable } = createPlatformRuntime(platform);
  if (platform !== "win32") return { executable: npmExecutable, args };
  // With 'Continue' a failed Set-Location would not end the script, so `$?` is checked, or npm
  // would run in whatever folder the shell began in. `$&$&` writes each quote twice, which
  // PowerShell reads as one literal quote: `Ann's` becomes `Ann''s`. A null exit code means that
  // no program ran, which counts as a failure.
  const script = [
    "$ErrorActionPreference = 'Continue'",
    // PowerShell also ends such a string at a typographic quote.
    `Set-Location -LiteralPath '${directory.replace(/['‘’‚‛]/g, "$&$&")}'; if (-not $?) { exit 1 }`,
    [npmExecutable, ...args].join(" "),
    "if ($null -eq $LASTEXITCODE) { exit 1 }",
    "exit $LASTEXITCODE",
  ];
  return buildShellInvocation(platform, script.join("; "));
};

/** For full access: the command rules can judge this form, which they can't a PowerShell script. */
export const invokeNpmPlainly: Invoke = (platform, directory, args) =>
  platform === "win32"
    ? {
        executable: "cmd.exe",
        args: ["/d", "/s", "/c", [createPlatformRuntime(platform).npmExecutable, ...args].join(" ")],
      }
    : invokeNpm(platform, directory, args);

/**
 * Looks from the parent upwards, so the project's own package.json doesn't count. At the root
 * `dirname` returns its argument, which ends the recursion with false.
 */
function liesInPackage(directory: string): boolean {
  const parent = dirname(directory);
  return parent !== directory && (existsSync(join(parent, "package.json")) || liesInPackage(parent));
}

export function buildWebsiteClonerBuildVerificationApproval(
  sessionId: string,
  turnMessageId: string | null,
  projectLabel: string,
  projectDirectory: string,
  platform: string = hostPlatform(),
  invoke = invokeNpm,
): BuildVerification {
  // One moment goes into the ids of both commands and of the approval, so they can be matched.
  const moment = uniqueMoment();
  // As a workspace of the package around it, npm would rewrite that one's lock file, run its scripts and obey its .npmrc.
  const alone = liesInPackage(projectDirectory) ? ["--no-workspaces"] : [];
  const command = (stage: "install" | "build", args: string[], reason: string): CommandSuggestion => ({
    id: `website-cloner-${stage}-${moment}`,
    label: websiteSteps[stage],
    command: `${createPlatformRuntime(platform).npmExecutable} ${args.join(" ")} (in ${projectDirectory})`,
    ...invoke(platform, projectDirectory, args),
    reason,
    permissionLevel: "approval_required",
    workingDirectory: projectDirectory,
    // With "production" npm would leave out the compiler.
    environment: { NODE_ENV: null },
  });
  const installSuggestion = command(
    "install",
    ["install", ...alone],
    "Install project dependencies before running the verification build.",
  );
  const buildSuggestion = command(
    "build",
    ["run", "build", ...alone],
    "Verify the generated project builds and produces the static export.",
  );
  // `retrySuggestion` is no second try of the install here: it is the build, which follows once
  // the install has succeeded.
  const request: ApprovalRequest = {
    id: `approval-build-verify-${moment}`,
    kind: "command",
    title: "安装依赖并构建验证",
    permissionLabel: "本地构建验证授权",
    detail: [
      `将在 ${projectDirectory} 内依次执行：`,
      "1. npm install（安装依赖，将在项目目录产生 node_modules）",
      "2. npm run build（构建 Next static export，产出 out/）",
      `构建通过后 ${projectLabel} 才视为可发布。跳过则项目保持"已写入未验证"状态。`,
    ].join("\n"),
    sessionId,
    turnMessageId,
    createdAt: nowIso(),
    directSuggestion: installSuggestion,
    retrySuggestion: buildSuggestion,
  };
  return { installSuggestion, buildSuggestion, request };
}
