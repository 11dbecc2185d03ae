/*
 * Checks readiness through the real probe, with the Node that runs the tests and a Python
 * environment created on the spot. It therefore needs a `python3` on the path.
 */
import { execFileSync } from "node:child_process";
import { expect, test } from "vitest";
import { ManagedPythonRuntime } from "../../../actions/platform/managed-python.ts";
import { folderWith } from "../../../test-folder.fixture.ts";
import { createSkillRuntimeProbe } from "./runtime-probe.ts";
import { checkSkillRuntimeReadiness } from "./runtime-readiness.ts";

async function check(kind: "node" | "python", modules: string[], python = new ManagedPythonRuntime()) {
  const probe = createSkillRuntimeProbe({ python, platform: "darwin", nodeExecutablePath: process.execPath });
  const { ready, checks } = await checkSkillRuntimeReadiness([{ kind, modules }], probe);
  return [ready, ...checks.map(({ status }) => status)];
}

test("only the modules that are built into Node count", async () => {
  // The repeated name gives a single row, as duplicates are dropped.
  expect(await check("node", ["fs", "fs"])).toEqual([true, "ready"]);
  expect(await check("node", ["zod", "--version"])).toEqual([false, "unsupported-module", "unsupported-module"]);
});

test("only the private Python counts, and only its trusted modules are looked for", async () => {
  // Without an executable path there is no private runtime, whatever Python the machine has.
  expect(await check("python", [])).toEqual([false, "runtime-unavailable"]);

  const folder = folderWith({});
  execFileSync("python3", ["-m", "venv", "--without-pip", folder]);
  const executablePath = `${folder}/bin/python3`;
  const packages = execFileSync(executablePath, ["-c", "import site; print(site.getsitepackages()[0])"]);
  // This module ends the process as soon as it is run, so `ready` below proves that it was found
  // without being imported.
  folderWith({ "yaml.py": "raise SystemExit('a probe imports nothing')" }, packages.toString().trim());
  const python = new ManagedPythonRuntime({ executablePath });
  expect(await check("python", [], python)).toEqual([true, "ready"]);
  // `pandas` is trusted but not installed. `os` exists in every Python but belongs to no trusted
  // package, and the dot rules out `yaml.loader`.
  expect(await check("python", ["yaml", "pandas", "os", "yaml.loader"], python)).toEqual([
    false,
    "ready",
    "module-unavailable",
    "unsupported-module",
    "unsupported-module",
  ]);
});
