// Short fixed programs that ask a runtime what it has. None installs anything or runs a skill's code.
import { resolveNodeExecutable } from "../../../actions/platform/find-node.ts";
import type { ManagedPythonRuntime } from "../../../actions/platform/managed-python.ts";
import { runReadonly } from "../../../actions/platform/probes.ts";

/**
 * The name arrives as an argument and never becomes part of the program's text, so quotes or code
 * in it have no effect.
 */
const NODE_MODULE_PROGRAM = "process.stdout.write(String(require('node:module').isBuiltin(process.argv[1])))";
/**
 * For a name without dots `find_spec` locates the module and doesn't run it; for a dotted one it
 * would import the parent package.
 */
const PYTHON_MODULE_PROGRAM =
  "import importlib.util, sys; print('ready' if importlib.util.find_spec(sys.argv[1]) else 'missing')";
/**
 * Isolated mode ignores Python's environment variables, the user's site folder and the current
 * folder; `-B` keeps Python from writing bytecode files.
 */
const pythonFlags = ["-I", "-B", "-c"];

export interface SkillRuntimeProbeOptions {
  python: ManagedPythonRuntime;
  platform: string;
  nodeExecutablePath?: string;
  run?: typeof runReadonly;
}

export type SkillRuntimeProbe = ReturnType<typeof createSkillRuntimeProbe>;

export function createSkillRuntimeProbe(options: SkillRuntimeProbeOptions) {
  const { python, platform, nodeExecutablePath, run = runReadonly } = options;
  // The pattern allows no dot, so `yaml.loader` fails even though `yaml` may pass. The name must
  // also belong to a package that the managed Python knows.
  const trustedPythonModule = (module: string) =>
    /^[a-z_]\w*$/i.test(module) && python.packageForMissingModule(module) !== null;

  return {
    trustedPythonModule,
    resolveNode: () => resolveNodeExecutable(platform, nodeExecutablePath, run),
    describePython: () => python.describe(),

    /** Only built-in modules count. */
    async hasNodeModule(executable: string, module: string): Promise<boolean> {
      // The `--` ends Node's own options; a module called `--version` is thus looked up as a name.
      return (await run(executable, ["-e", NODE_MODULE_PROGRAM, "--", module])) === "true";
    },

    async hasPythonRuntime(executable: string): Promise<boolean> {
      // Finding the file proves little, so it has to start and print the expected word.
      return (await run(executable, [...pythonFlags, "print('corvanta-python')"])) === "corvanta-python";
    },

    async hasPythonModule(executable: string, module: string): Promise<boolean> {
      // Repeated here so that no caller can reach `find_spec` with a dotted or unknown name.
      if (!trustedPythonModule(module)) return false;
      const { suggestion, environment, error } = python.bindSuggestion({
        id: "skill-runtime-readonly-probe",
        label: "Check installed Python module",
        command: "Host readonly Python module probe",
        executable,
        args: [...pythonFlags, PYTHON_MODULE_PROGRAM, module],
        reason: "Inspect a declared trusted module without installing or running a skill.",
        permissionLevel: "approval_required",
      });
      // If the binding reports an error, nothing is run and the module counts as missing.
      return !error && (await run(suggestion.executable, suggestion.args, environment)) === "ready";
    },
  };
}
