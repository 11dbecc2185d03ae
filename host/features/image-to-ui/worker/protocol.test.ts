/*
 * Feeds text to the protocol checker and compares the message of the first error it throws. Most
 * cases go through one helper that puts a "ready" in front and fills in the members all events
 * share, so a row of the table names only what matters to it. The last tests push raw text
 * instead, to reach the rules on line ends, sizes and order that whole events can't break.
 */
import { expect, test } from "vitest";
import { createImageToUiWorkerProtocol } from "./protocol.ts";

const jobId = "job-1";
/**
 * Has to match the UUID pattern of the parser, or the asset and preview rows would fail for the
 * wrong reason.
 */
const assetId = "0b0e3f1c-7c7e-4f0e-9d34-5a1f0a7b2c11";
const asset = { assetId, role: "photo", description: "A cup", textBearing: false };
const usage = { inputTokens: 12 };

/** What the checker says to events that are numbered in their order, after a "ready". */
function complaint(operation: "generate" | "revise-prompt", ...events: object[]): string {
  const protocol = createImageToUiWorkerProtocol(jobId, () => {}, operation);
  const all = [{ kind: "ready" }, ...events];
  try {
    for (const [index, event] of all.entries()) {
      // The event is spread last so that a row can replace the version, job id or number given
      // here. The line ends in a carriage return too, which the checker has to strip.
      protocol.push(`${JSON.stringify({ version: 1, jobId, seq: index + 1, ...event })}\r\n`);
    }
    // Only says that no push threw; `finish` isn't called.
    return "none";
  } catch (error) {
    return (error as Error).message;
  }
}

const proposal = { summary: "", proposedPrompt: "A page", preserved: [], conflicts: [] };

// The event under test is the second one, so its right number is 2 and a `seq` of 3 leaves a gap.
test.each([
  ["unsupported version", { version: 2, kind: "done" }],
  ["jobId mismatch", { jobId: "other", kind: "done" }],
  ["duplicate or out-of-order sequence", { seq: 3, kind: "done" }],
  ["unknown event kind", { kind: "toString" }],
  ["unknown field", { kind: "done", html: "" }],
  ["duplicate ready event", { kind: "ready" }],
  ["invalid provider usage", { kind: "diagnostic", stage: "code_generation", usage }],
  ["invalid provider usage", { kind: "diagnostic", stage: "provider_usage" }],
  ["none", { kind: "diagnostic", stage: "provider_usage", usage }],
  ["invalid diagnostic", { kind: "diagnostic", stage: "asset_plan", assetCount: 6 }],
  ["invalid provider diagnostics", { kind: "error", code: "runtime_error", providerRequestId: "AIzaSy" }],
  ["invalid error diagnostics", { kind: "error", code: "runtime_error", exceptionType: "No such file" }],
  ["worker error: cancelled", { kind: "error", code: "cancelled" }],
  ["invalid progress", { kind: "progress", progress: 1.1 }],
  ["invalid preview", { kind: "preview", requestId: assetId, path: "/etc/passwd" }],
  ["invalid asset", { kind: "asset", ...asset, assetId: "../up" }],
  ["invalid asset reference", { kind: "asset", ...asset, referencePath: "assets/other.reference.png" }],
  ["none", { kind: "asset", ...asset, referencePath: `assets/${assetId}.reference.png` }],
  ["unexpected proposal", { kind: "proposal", proposal }],
  ["done requires valid artifact", { kind: "done" }],
])("%s: %j", (expected, event) => {
  expect(complaint("generate", event)).toBe(expected);
});

test("a proposal comes once, and without a page", () => {
  const made = { kind: "proposal", proposal };
  expect(complaint("revise-prompt", made, { kind: "done" })).toBe("none");
  expect(complaint("revise-prompt", made, made)).toBe("unexpected proposal");
  // The operation is what rules the page out here, before its content counts.
  expect(complaint("revise-prompt", { kind: "artifact", operation: "html", html: "" })).toBe("unexpected artifact");
  expect(complaint("revise-prompt", { kind: "proposal", proposal: { ...proposal, extra: 1 } })).toBe(
    "invalid proposal",
  );
});

// The line feed counts towards a frame's size, so 1,048,576 spaces and a line feed are one byte
// too many. An unfinished line has no line feed yet, so it takes 1,048,577 spaces to break the
// limit.
test.each([
  ["blank frame", "\r\n"],
  ["invalid JSON", "{\n"],
  ["ready event required first", `{"version":1,"jobId":"${jobId}","seq":1,"kind":"done"}\n`],
  ["frame too large", `${" ".repeat(1024 * 1024)}\n`],
  ["partial frame too large", " ".repeat(1024 * 1024 + 1)],
])("%s ends the job for good", (expected, output) => {
  const protocol = createImageToUiWorkerProtocol(jobId, () => {});
  expect(() => protocol.push(output)).toThrow(expected);
  // An empty chunk breaks no rule by itself, so this error can only come from the earlier failure.
  expect(() => protocol.push("")).toThrow("protocol is already failed");
  expect(() => protocol.finish(0)).toThrow("protocol is already failed");
});

// An unfinished line is held back without an error, so the fault shows only at the end, even with
// exit code 0.
test("output that ends inside a line is no result", () => {
  const protocol = createImageToUiWorkerProtocol(jobId, () => {});
  protocol.push("{");
  expect(() => protocol.finish(0)).toThrow("incomplete final frame");
});
