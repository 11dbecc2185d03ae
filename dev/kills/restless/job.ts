// Every prompt asks for the same job. Each step leaves its name in the workspace, once for each time that it is carried out.
import { existsSync, mkdirSync, readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";

interface Step {
  /** That of its job and a letter, such as "J4c". */
  name: string;
  call: { name: string; input: Record<string, unknown> };
}

const list = "list.txt";
const runs = "runs.txt";

/** A thread's last prompt. It is answered at once: the steps that earlier turns left could use up a turn's rounds. */
export const closingJob = "J0";
export const closingAnswer = "That is all.";

export const promptFor = (job: string) => `Please do ${job}`;
export const jobsAskedIn = (text: string): string[] => text.match(/(?<=^Please do )J\d+$/gm) ?? [];
export const isJob = (name: string) => /^J\d+$/.test(name);

const read = (name: string): Step => ({ name, call: { name: "read_file", input: { path: list } } });
const edit = (name: string): Step => ({
  name,
  call: { name: "edit_file", input: { path: list, old_string: "END", new_string: `${name};\nEND` } },
});
const write = (name: string): Step => ({
  name,
  call: { name: "write_file", input: { path: `${name}.txt`, content: `${name};\n` } },
});
const run = (name: string, command = `echo '${name};' >> ${runs}`): Step => ({
  name,
  call: { name: "run_command", input: { operation: "command", command } },
});
/** Long enough to be stopped before its effect or after it. */
const runSlowly = (name: string) => run(name, `sleep 0.05; echo '${name};' >> ${runs}; sleep 0.05`);

/** The steps of a job, grouped by the reply that asks for them. */
export const repliesOf = (job: string): Step[][] => [
  [read(`${job}a`), run(`${job}b`)],
  [edit(`${job}c`), edit(`${job}d`), write(`${job}e`)],
  [runSlowly(`${job}f`)],
  [edit(`${job}g`)],
];

export function createWorkspace(path: string): void {
  mkdirSync(path);
  writeFileSync(join(path, list), "END\n");
}

/** How often each step of the job that changes something was carried out. */
export function runsOf(job: string, workspace: string): [step: string, times: number][] {
  const textOf = (file: string) =>
    existsSync(join(workspace, file)) ? readFileSync(join(workspace, file), "utf8") : "";
  return repliesOf(job)
    .flat()
    .filter(({ call }) => call.name !== "read_file")
    .map(({ name }) => [name, [list, runs, `${name}.txt`].map(textOf).join("").split(`${name};`).length - 1]);
}
