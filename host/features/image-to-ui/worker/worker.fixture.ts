/*
 * Builds a job around a Python program given as text, so that a test can script how the worker
 * behaves. The program is written behind a short prelude into a new folder, which also serves as
 * the workspace. The prelude waits for the request on the first line of input, and numbers what is
 * sent from 1.
 */
import { randomUUID } from "node:crypto";
import { writeFileSync } from "node:fs";
import { join } from "node:path";
import { createTestFolder } from "../../../test-folder.fixture.ts";
import type { WorkerRun } from "../models/run-job.ts";

/** A job whose worker is the given Python program. It has `send(kind, **members)`, `receive()` and the `request`. */
export function scriptedJob(program: string, options: Partial<WorkerRun> = {}): WorkerRun & { records: object[] } {
  const workspace = createTestFolder();
  const workerPath = join(workspace, "worker.py");
  // The program joins the prelude at top level, so its outermost lines must not be indented.
  writeFileSync(
    workerPath,
    `import json, os, sys, time
request = json.loads(sys.stdin.readline())
seq = 0
def send(kind, **members):
    global seq
    seq += 1
    print(json.dumps({"version": 1, "jobId": request["jobId"], "seq": seq, "kind": kind, **members}), flush=True)
def receive():
    return json.loads(sys.stdin.readline())
${program}`,
  );
  const records: object[] = [];
  // The options come last and replace whole members: a `request` given there must be complete, and
  // another `onDiagnostic` leaves `records` empty.
  return {
    pythonPath: "/usr/bin/python3",
    workerPath,
    records,
    signal: new AbortController().signal,
    onDiagnostic: (record) => void records.push(record),
    request: {
      jobId: randomUUID(),
      workspace,
      operation: "generate",
      prompt: "A page",
      stack: "html_css",
      inputMode: "text",
      media: [],
      model: {
        id: "practice",
        route: "openai-chat",
        sees: false,
        address: "http://127.0.0.1:1",
        apiKey: "sk-secret-of-the-user",
      },
    },
    ...options,
  };
}
