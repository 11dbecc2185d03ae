import { join } from "node:path";
import { runProgram } from "../../host/core/programs/run-program.ts";

/** Packing runs a bundler, so it gets a process of its own: this one is the host's. */
export async function startCheckoutRuntime(): Promise<{ manifestPath: string }> {
  // Its programs are shell scripts.
  if (process.platform === "win32")
    throw Object.assign(new Error("A checkout's render runtime needs macOS or Linux."), { code: "UNSUPPORTED_SYSTEM" });
  const { stdout, stderr, exitCode } = await runProgram(process.execPath, [join(import.meta.dirname, "build.ts")], {
    // The test runner's "test" would make the bundler take React's development build.
    env: { ...process.env, NODE_ENV: "production" },
    timeoutMs: 300_000,
  });
  if (exitCode !== 0) throw new Error(`The render runtime could not be packed. ${stderr}`);
  return { manifestPath: stdout.trim() };
}
