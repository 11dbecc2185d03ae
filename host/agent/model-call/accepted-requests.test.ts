// Whole turns whose requests real servers once refused. The stand-in gateway refuses them too.
import { expect, test } from "vitest";
import { changeSession } from "../../sessions/state/live-session.ts";
import { calling, modelOnWire, onePixel, startScriptedHost } from "../turn/scripted-host.fixture.ts";

const files = { "a.txt": "alpha", "b.txt": "beta", "a.png": onePixel };
/**
 * The default id is deliberate: calls in separate replies may share it, while two calls in one
 * reply need distinct ids, hence "call_1" further down.
 */
const read = (path: string, id = "call_0") => ({ id, name: "read_file", input: { path } });

test("blank optional fields count as absent, and a blank required one as given", async () => {
  const thread = await startScriptedHost({ wire: "responses", files });
  // The edit stops at an approval, so no third reply is scripted. Its schema requires new_string,
  // so "" survives there as a deletion of "lph".
  await thread.ask(
    "Go on with a.txt as you see fit",
    calling("read_file", { path: "a.txt", resource_ref: "" }),
    calling("edit_file", { path: "a.txt", old_string: "lph", new_string: "", replace_all: null, evidence_refs: null }),
  );
  expect(thread.toolResults()).toEqual([expect.stringContaining("alpha")]);
  // toEqual would overlook a key set to undefined, but a leftover null or "" in an optional field
  // fails here.
  expect(thread.approval()?.providerContinuation?.previousToolCalls[0]?.input).toEqual({
    path: expect.stringContaining("a.txt"),
    old_string: "lph",
    new_string: "",
  });
});

test("each round goes back with its own signature, also across an approval and a restart", async () => {
  const thread = await startScriptedHost({ wire: "signedChat", files });
  const write = { id: "call_0", name: "write_file", input: { path: "c.txt", content: "gamma" } };
  await thread.ask(
    "Make something",
    { toolCalls: [read("a.txt"), read("b.txt", "call_1")] },
    { toolCalls: [write] },
    { text: "Done." },
  );
  // The turn is waiting for approval of write_file, so both signatures have to outlive the process
  // before the next request can carry them.
  await thread.restart();
  await thread.decide("approve");
  expect(thread.answer()).toBe("Done.");
  const sent = JSON.stringify(thread.gateway.asked.findLast(({ method }) => method === "POST")?.body);
  const signatures = [...sent.matchAll(/"thought_signature":"(.*?)"/g)].map(([, signature]) => atob(signature!));
  // The first round made two calls but counts one signature, so the list has one entry per round,
  // not per call.
  expect(signatures).toEqual(["thought of read_file", "thought of write_file"]);
});

test("a thread whose turns use the same call id goes on with another model", async () => {
  const thread = await startScriptedHost({ files });
  // Both replies use "call_0". With one id already recorded, withUnusedCallIds renames the second
  // to "call_0-1", so that each result still pairs with its own call.
  for (const path of ["a.txt", "b.txt"])
    await thread.ask("Look around", { toolCalls: [read(path)] }, { text: "I see." });
  changeSession(thread.host, thread.sessionId, () => ({
    modelPreference: { modelId: modelOnWire.messages, reasoningEffort: null },
  }));
  await thread.ask("And now?", { text: "Both are short." });
  expect([thread.requests().at(-1)?.model, thread.answer()]).toEqual([modelOnWire.messages, "Both are short."]);
  expect(thread.toolResults()).toEqual([expect.stringContaining("alpha"), expect.stringContaining("beta")]);
});

test("a picture from a tool, and the host's note behind a result, keep the roles of a chat in order", async () => {
  const thread = await startScriptedHost({ files });
  // The blank third reply does not end the turn: the host asks once more, and "Done." answers
  // that.
  await thread.ask(
    "Go on as you see fit",
    calling("view_image", { path: "a.png" }),
    { toolCalls: [read("a.txt")] },
    { text: "" },
    { text: "Done." },
  );
  expect(thread.answer()).toBe("Done.");
  // The note has to sit inside the tool result, after "alpha", rather than follow as a message of
  // its own. The s flag lets the pattern cross line breaks.
  expect(thread.requests().at(-1)?.turns.at(-1)).toMatchObject({
    kind: "result",
    text: expect.stringMatching(/alpha.*\[system\]/s),
  });
});
