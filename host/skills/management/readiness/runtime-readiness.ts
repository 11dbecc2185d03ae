/*
 * Turns a skill's runtime requirements into rows, each with a status, a reason and the executable
 * that was asked. For each requirement the runtime is found first; if that succeeds, its modules
 * are looked up one after another through the probe. The result is ready when every row is, and an
 * error becomes a row of its own.
 */
import type { SkillRuntimeRequirement } from "../../../../shared/skills/skill-package.ts";
import { errorMessage } from "../../../../shared/text/error-message.ts";
import type { SkillRuntimeProbe } from "./runtime-probe.ts";

type RuntimeKind = SkillRuntimeRequirement["kind"];

export interface SkillRuntimeCheck {
  kind: RuntimeKind;
  /** Null for a row about the runtime itself. */
  module: string | null;
  status: "ready" | "runtime-unavailable" | "unsupported-module" | "module-unavailable";
  executable: string | null;
  reason: string | null;
}

export interface SkillRuntimeReadiness {
  ready: boolean;
  checks: SkillRuntimeCheck[];
}

/** Whether this machine, as it is, can meet the requirements. Never throws. */
export async function checkSkillRuntimeReadiness(
  requirements: readonly SkillRuntimeRequirement[],
  probe: SkillRuntimeProbe,
): Promise<SkillRuntimeReadiness> {
  const checks: SkillRuntimeCheck[] = [];
  for (const requirement of requirements) {
    try {
      // Rows are added as they arrive, so those found before an error are kept.
      for await (const check of checksOf(requirement, probe)) checks.push(check);
    } catch (error) {
      checks.push(unavailable(requirement.kind, errorMessage(error)));
    }
  }
  // Without requirements there are no rows, and `every` on an empty list gives true.
  return { ready: checks.every(({ status }) => status === "ready"), checks };
}

async function* checksOf(
  { kind, modules }: SkillRuntimeRequirement,
  probe: SkillRuntimeProbe,
): AsyncGenerator<SkillRuntimeCheck> {
  const executable = kind === "node" ? await probe.resolveNode() : privatePython(probe);
  // One row stands for the whole requirement here; its modules can't be judged without a runtime.
  if (!executable) {
    yield unavailable(kind, `${kind} runtime is unavailable; no software was installed.`);
    return;
  }
  if (modules.length === 0) {
    // Node has already been resolved with the probe's runner, while Python's path comes from a
    // description and has yet to be tried. A failed try still names the executable.
    yield kind === "node" || (await probe.hasPythonRuntime(executable))
      ? { kind, module: null, status: "ready", executable, reason: null }
      : { ...unavailable(kind, "Python runtime probe failed; no software was installed."), executable };
  }
  // The set drops duplicates and keeps the order: `fs, fs` gives one row.
  for (const module of new Set(modules)) {
    const status = await moduleStatus(probe, kind, executable, module);
    const reason = status === "ready" ? null : `${module}: ${status}; no package installation was attempted.`;
    yield { kind, module, status, executable, reason };
  }
}

/** A system Python never counts. */
function privatePython(probe: SkillRuntimeProbe): string | null {
  // Both conditions count, so an available Python of another scope is treated like none at all.
  const { available, scope, executablePath } = probe.describePython();
  return available && scope === "corvanta-private" ? executablePath : null;
}

async function moduleStatus(
  probe: SkillRuntimeProbe,
  kind: RuntimeKind,
  executable: string,
  module: string,
): Promise<SkillRuntimeCheck["status"]> {
  if (kind === "node") return (await probe.hasNodeModule(executable, module)) ? "ready" : "unsupported-module";
  // Asked separately, because `hasPythonModule` answers false both for a module that isn't trusted
  // and for one that isn't installed.
  if (!probe.trustedPythonModule(module)) return "unsupported-module";
  return (await probe.hasPythonModule(executable, module)) ? "ready" : "module-unavailable";
}

function unavailable(kind: RuntimeKind, reason: string): SkillRuntimeCheck {
  return { kind, module: null, status: "runtime-unavailable", executable: null, reason };
}
