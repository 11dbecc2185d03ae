import { existsSync, readFileSync } from "node:fs";
import { join } from "node:path";
import { expect, test } from "vitest";
import { eventually } from "../../../../shared/eventually.fixture.ts";
import type { ImageToUiAssetEvidence } from "../../../../shared/image-to-ui/documents.ts";
import { ImageToUiError } from "../failure.ts";
import { runImageToUiPython } from "./run-job.ts";
import { supervise } from "./supervise.ts";
import { scriptedJob } from "./worker.fixture.ts";
import { workerCommand } from "./worker-command.ts";

/**
 * The opening and the closing tag come in different pieces, so the page is whole only once they
 * are joined. There is no "done", which lets a test choose how the program goes on.
 */
const page = `send("ready")
send("artifact", operation="html", html="<html>你")
send("artifact", operation="html", html="好</html>")
`;
const assetId = "0b0e3f1c-7c7e-4f0e-9d34-5a1f0a7b2c11";
/**
 * The id is a Python expression, hence the quotes inside the default; a loop can pass one that is
 * computed.
 */
const asset = (id = `"${assetId}"`) =>
  `send("asset", assetId=${id}, role="photo", description="A cup", textBearing=False)\n`;
/**
 * Takes a number or the name of a Python variable and pads it to 12 digits, which gives a valid
 * UUID for each request.
 */
const preview = (last: number | string) =>
  `send("preview", requestId="0b0e3f1c-7c7e-4f0e-9d34-" + str(${last}).zfill(12), path="preview.html")\n`;
const evidence = {
  relativePath: `assets/${assetId}.webp`,
  mimeType: "image/webp",
  sha256: "0".repeat(64),
  sizeBytes: 4,
};
/**
 * Every such error carries the message "secret", so the tests can see whether it reaches the
 * records.
 */
const error = (members: string) => `send("ready")\nsend("error", code="runtime_error", message="secret", ${members})`;

test("the pieces of a page are joined, and the worker is told what the page may load", async () => {
  // Progress serves as the way back for what the worker has received: 0.1 stands for one library
  // in the request.
  const job = scriptedJob(`${page}send("progress", progress=len(request["libraries"]) / 10)\nsend("done")`);
  const progress: number[] = [];
  expect(await runImageToUiPython({ ...job, onProgress: (value) => void progress.push(value) })).toBe(
    "<html>你好</html>",
  );
  expect(progress).toEqual([0.1]);
  expect(JSON.stringify(job.records)).not.toContain("你");
});

// The flood of output has no line feed, so it breaks the 1 MiB limit of an unfinished line long
// before the 16 MiB limit of all output. In the row with status 503 and a content filter, the
// reason has to win over the status.
test.each([
  ["lies about its order", `seq = 1\n${page}`, "generation_failed"],
  ["stops before it is done", page, "generation_failed"],
  ["is done without a whole page", `send("ready")\nsend("done")`, "generation_failed"],
  ["fails after it was done", `${page}send("done")\nsys.exit(1)`, "generation_failed"],
  ["goes on after it was done", `${page}send("done")\nsend("progress", progress=1)`, "generation_failed"],
  ["floods the output", `while True: sys.stdout.write("x" * 65536)`, "generation_failed"],
  ["floods the error output", `while True: sys.stderr.write("x" * 65536)`, "generation_failed"],
  ["asks for pictures that nobody offered", `${page}${asset()}receive()`, "generation_failed"],
  [
    "asks for a second preview too early",
    `send("ready")\n${preview(1)}${preview(2)}time.sleep(60)`,
    "generation_failed",
  ],
  ["was refused for its content", error(`reason="Provider content filter", statusCode=503`), "provider_blocked"],
  ["was cut off by the model", error(`providerCode="stream_interrupted"`), "provider_interrupted"],
  ["asked for an unknown model", error(`statusCode=404, providerCode="model_not_found"`), "provider_invalid"],
  ["met a cooling model", error(`statusCode=429, providerCode="model_cooldown"`), "provider_cooldown"],
  ["ran out of credit", error(`statusCode=429, providerCode="insufficient_quota"`), "provider_unpaid"],
  ["met a busy model", error("statusCode=503"), "provider_unavailable"],
  ["quotes a key", error(`statusCode=503, providerRequestId="AIzaSecret"`), "generation_failed"],
])("a worker that %s ends the job", async (_, program, code) => {
  // Previews are offered but pictures are not, which is what the row on pictures needs.
  const job = scriptedJob(program, { capturePreview: async () => [] });
  await expect(runImageToUiPython(job)).rejects.toMatchObject({ code });
  // Covers the error's message and also the id "AIzaSecret", which the parser refuses before its
  // event can be recorded.
  expect(JSON.stringify(job.records)).not.toMatch(/secret/i);
});

// Asks for 30 previews, as many as `MAX_PREVIEWS` allows, and waits for each answer before the
// next request. The page is then built from the second screenshot and the picture's path, so it
// proves that both answers came back intact.
test("previews and pictures are answered while the worker goes on", async () => {
  const job = scriptedJob(
    `send("ready")
open("preview.html", "w").write("<html></html>")
for n in range(30):
    ${preview("n").trim()}
    shown = receive()
${asset()}made = receive()
send("artifact", operation="html", html="<html>" + shown["images"][1]["data"] + made["relativePath"] + "</html>")
send("done")`,
    {
      capturePreview: async () => ["desktop", "phone"].map((data) => ({ width: 1, height: 1, data })),
      assetRequest: async () => evidence as ImageToUiAssetEvidence,
    },
  );
  expect(await runImageToUiPython(job)).toBe(`<html>phone${evidence.relativePath}</html>`);
});

// The second row orders six pictures with ids of their own, so their number is at fault and not a
// repeated id. The sleep keeps the worker from ending the job by its own exit.
test.each([
  ["repeated", `${asset()}receive()\n${asset()}`],
  ["sixth", `for n in range(6): ${asset(`"0b0e3f1c-7c7e-4f0e-9d34-" + str(n).zfill(12)`)}`],
])("a %s order of a picture ends the job", async (_, orders) => {
  const assetRequest = async () => evidence as ImageToUiAssetEvidence;
  const job = scriptedJob(`send("ready")\n${orders}\ntime.sleep(60)`, { assetRequest });
  await expect(runImageToUiPython(job)).rejects.toMatchObject({ code: "generation_failed" });
});

test("a picture that fails ends the job, and one under way ends with it", async () => {
  const job = scriptedJob(`send("ready")\n${asset()}time.sleep(60)`, {
    // Not a `SupervisorError`, so the job wraps it and the outcome is "generation_failed" instead
    // of this code.
    assetRequest: () => Promise.reject(new ImageToUiError("connection_required")),
  });
  await expect(runImageToUiPython(job)).rejects.toMatchObject({ code: "generation_failed" });

  let ended = false;
  const cancel = new AbortController();
  const waiting = scriptedJob(`send("ready")\n${asset()}time.sleep(60)`, {
    signal: cancel.signal,
    // Settles only when its signal aborts. Cancelling from inside makes sure that the picture is
    // under way at that moment.
    assetRequest: (_, signal) =>
      new Promise((_resolve, reject) => {
        signal.addEventListener("abort", () => {
          ended = true;
          reject(signal.reason);
        });
        cancel.abort();
      }),
  });
  await expect(runImageToUiPython(waiting)).rejects.toMatchObject({ code: "cancelled" });
  // The outcome alone wouldn't show that the picture's own work was told to stop.
  expect(ended).toBe(true);
});

// The worker ignores SIGTERM, and its child runs in a session of its own, so neither a polite
// signal nor one to the worker's process group would end both.
test("a cancelled worker is gone with all that it has started", async () => {
  const cancel = new AbortController();
  const job = scriptedJob(
    `import signal, subprocess
signal.signal(signal.SIGTERM, signal.SIG_IGN)
child = subprocess.Popen(["sleep", "600"], start_new_session=True)
open("pids", "w").write(f"{os.getpid()} {child.pid} ")
while True: pass`,
    { signal: cancel.signal },
  );
  const file = join(job.request.workspace, "pids");
  const running = runImageToUiPython(job);
  // Attached before the abort, so the rejection has a handler by the time it comes.
  const outcome = expect(running).rejects.toMatchObject({ code: "cancelled" });
  // The file exists before its content does; the space at the end shows that both ids were
  // written.
  await eventually(() => expect(existsSync(file) && readFileSync(file, "utf8")).toMatch(/ $/));
  cancel.abort();
  await outcome;
  // A process in state Z is dead and only waits to be collected, so it counts as gone.
  const isRunning = (pid: string) => /^State:\s+[^Z]/m.test(readStatus(pid));
  await eventually(() => expect(readFileSync(file, "utf8").trim().split(" ").filter(isRunning)).toEqual([]));
  // The signal is already aborted here, and a new run has to end as cancelled too.
  await expect(runImageToUiPython(job)).rejects.toMatchObject({ code: "cancelled" });
});

// Calls `supervise` directly, since that lets the test set the time limit: 200 ms against a
// program that sleeps for 600 seconds.
test("a worker that hangs is ended after its time", async () => {
  const job = scriptedJob("time.sleep(600)");
  const options = { ...workerCommand(job), stdout() {}, stderr() {} };
  await expect(supervise(options, undefined, async () => {}, 200)).rejects.toMatchObject({
    code: "generation_failed",
    message: "Image-to-UI generation timed out.",
  });
  await expect(
    supervise({ ...options, executable: "/nowhere/python3" }, undefined, async () => {}),
  ).rejects.toMatchObject({ code: "runtime_unavailable" });
});

function readStatus(pid: string): string {
  try {
    return readFileSync(`/proc/${pid}/status`, "utf8");
  } catch {
    // No status file means no such process, and the empty text matches no running state.
    return "";
  }
}
