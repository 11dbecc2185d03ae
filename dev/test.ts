// Everything that decides what lands: types, lint and import rules, then all tests. `npm test -- words` runs only the
// test files whose path holds one of the words.
import { spawnSync } from "node:child_process";
import { globSync } from "node:fs";
import { buildHost } from "./build/build-host.ts";
import { buildPage } from "./build/build-page.ts";
import { checkout } from "./build/when-outdated.ts";
import { pythonLibraries } from "./setup/python-libraries.ts";

const words = process.argv.slice(2);

// Who names tests waits for their answer first; who runs all wants to know at once that a type is wrong.
if (words.length === 0) check();
// Only the walks start the built application.
const walks = globSync("tests/**/*.test.ts");
if (words.length === 0 || walks.some((walk) => words.some((word) => walk.includes(word))))
  await Promise.all([buildPage(), buildHost()]);
const libraries = pythonLibraries(checkout);
run("vitest", ["run", ...(words.length === 0 ? ["--reporter=dot"] : words)], libraries);
if (words.length > 0) check();

function check(): void {
  run("tsc", []);
  run("biome", ["check", "--error-on-warnings"]);
}

function run(program: string, args: string[], settings = {}): void {
  // Building has set this to "production", in which tests would load other packages than they expect.
  const env = { ...process.env, ...settings, NODE_ENV: undefined };
  const { status } = spawnSync(program, args, { stdio: "inherit", env, shell: process.platform === "win32" });
  if (status !== 0) process.exit(status ?? 1);
}
