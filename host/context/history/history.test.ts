import { expect, test } from "vitest";
import type { ContextItem, ContextMessage } from "../../../shared/context/context-item.ts";
import { buildCompactedItems, COMPACTION_SUMMARY_PREFIX } from "./compacted-items.ts";
import { ContextManager, type ContextPersistence } from "./context-manager.ts";
import { ABORTED_TOOL_OUTPUT, normalizeContextItems } from "./normalize-items.ts";
import { estimateTokenCount } from "./token-estimates.ts";
import { isCutFrom, truncateToolOutputText } from "./truncate-output.ts";

const text = (text: string) => [{ type: "text" as const, text }];
/**
 * The id doubles as the text unless `more` overrides it.
 */
const message = (id: string, more: Partial<ContextMessage> = {}): ContextMessage => ({
  id,
  type: "message",
  role: "user",
  content: text(id),
  ...more,
});
const call = (callId: string): ContextItem => ({
  id: `call-${callId}`,
  type: "function_call",
  callId,
  name: "read_file",
  arguments: { path: "a.txt" },
});
const output = (callId: string): ContextItem => ({
  id: `output-${callId}`,
  type: "function_call_output",
  callId,
  content: text("found"),
  isError: false,
});
const reasoning: ContextItem = { id: "reasoning", type: "reasoning", encryptedContent: "…", model: "m" };

/**
 * Given a failure, each write throws before it is recorded; otherwise `written` keeps the
 * arguments of every call in order.
 */
function openManager(failure?: Error) {
  const written: unknown[][] = [];
  const write = (...change: unknown[]) => {
    if (failure) throw failure;
    written.push(change);
  };
  const persistence: ContextPersistence = { append: write, replace: write };
  return { manager: new ContextManager(persistence), written };
}

const print = (items: readonly ContextItem[]) =>
  items
    .map((item) => {
      if (item.type === "function_call") return `${item.id}: ${item.name}(${JSON.stringify(item.arguments)})`;
      return `${item.id}: ${item.type === "reasoning" ? item.model : JSON.stringify(item.content)}`;
    })
    .join("\n");

// The user's message ends the wait, so the output that arrives later finds no open call and is
// left out. The made-up answer stands before that message, at position 1, which gives its id
// `aborted-1-1`.
test("a model sees a call that was cut short as aborted", () => {
  const { manager } = openManager();
  manager.append("s", [call("1")]);
  manager.append("s", [message("Stop")]);
  manager.append("s", [output("1")]);
  expect(`\n${print(manager.normalizedItems("s"))}\n`).toBe(`
call-1: read_file({"path":"a.txt"})
aborted-1-1: [{"type":"text","text":"${ABORTED_TOOL_OUTPUT}"}]
Stop: [{"type":"text","text":"Stop"}]
`);
});

// The number that ends an aborted id is the length of the normalized list when the answer is
// added: after two calls, `a` gets 2 and `b` gets 3. In the case without partners, `x` was never
// called, the second call of `a` comes while the first is open, and the second output finds
// nothing left to answer.
test.each<[what: string, items: ContextItem[], ids: string]>([
  [
    "outputs may come in any order",
    [call("a"), call("b"), output("b"), output("a")],
    "call-a call-b output-b output-a",
  ],
  [
    "each aborted call has its own place",
    [call("a"), call("b"), message("m")],
    "call-a call-b aborted-a-2 aborted-b-3 m",
  ],
  ["the last call may be open", [message("m"), call("a")], "m call-a aborted-a-2"],
  ["reasoning ends the wait, too", [call("a"), reasoning, output("a")], "call-a aborted-a-1 reasoning"],
  ["what has no partner goes", [output("x"), call("a"), call("a"), output("a"), output("a")], "call-a output-a"],
  ["an id may come again", [call("a"), output("a"), call("a"), output("a")], "call-a output-a call-a output-a"],
])("in the view of a model %s", (_, items, ids) => {
  expect(
    normalizeContextItems(items)
      .map(({ id }) => id)
      .join(" "),
  ).toBe(ids);
});

test("a history changes only through the store, and only once the change lasts", () => {
  const { manager, written } = openManager();
  const added = message("a", { turnId: "t" });
  manager.append("s", [added]);
  // Neither the caller's own object nor a list handed out may share data with the store, so
  // changing them must leave the history as it was.
  added.content = [];
  manager.items("s")[0]!.id = "changed";
  manager.turnItems("s", "t")[0]!.id = "changed";
  expect(manager.items("s")).toEqual([message("a", { turnId: "t" })]);

  manager.insertBefore("s", "a", [message("b")]);
  manager.insertBefore("s", "unknown", [message("c")]);
  // An empty list returns before the persistence is called, which is why `written` holds three
  // entries, not four. The unknown id before it was already turned into a plain append.
  manager.insertBefore("s", "a", []);
  expect(manager.items("s").map(({ id }) => id)).toEqual(["b", "a", "c"]);
  expect(written.map(([, , place]) => place)).toEqual([undefined, "a", undefined]);

  const { manager: failing } = openManager(new Error("disk full"));
  // `load` doesn't write, so it fills the history even where every write fails.
  failing.load("s", [message("a")]);
  for (const change of [
    () => failing.append("s", [message("b")]),
    () => failing.insertBefore("s", "a", [message("b")]),
    () => failing.replace("s", [], "compaction:1"),
  ]) {
    expect(change).toThrow("disk full");
  }
  // The persistence is called before the map is updated, so an error leaves the old history in
  // memory.
  expect(failing.items("s")).toEqual([message("a")]);
});

test("a turn knows its input and its calls", () => {
  const { manager } = openManager();
  const ofTurn = (turnId: string, item: ContextItem): ContextItem => ({ ...item, turnId });
  manager.load("s", [
    message("rules", { turnId: "t", kind: "context_update" }),
    ofTurn("t", call("1")),
    ofTurn("u", call("2")),
    ofTurn("t", output("1")),
    message("prompt", { turnId: "u" }),
  ]);
  // Turn `t` has a user message, but a `context_update` only accompanies an input and doesn't
  // count as one.
  expect([manager.hasTurnInput("s", "t"), manager.hasTurnInput("s", "u")]).toEqual([false, true]);
  expect([...manager.recordedCallIds("s", "t")]).toEqual(["1"]);
  expect([...manager.answeredCallIds("s", "u")]).toEqual([]);
  expect([...manager.recordedCallIds("s", undefined)]).toEqual(["1", "2"]);
  expect(manager.hasPendingCalls("s")).toBe(true);
  const items = manager.items("s");
  // The first item of `u` stands at index 2; nothing belongs to `v`, so the length of the list, 5,
  // comes back.
  expect([manager.turnStartIndex(items, "u"), manager.turnStartIndex(items, "v")]).toEqual([2, 5]);
});

// The second case has 40 characters, or 10 tokens. A limit of 5 keeps 20 of them, 10 on each side;
// each side rounds up to 3 tokens, so 10 - 3 - 3 = 4 are reported as truncated.
test.each([
  ["short", 10, "short"],
  [
    "a\nb\n".repeat(10),
    5,
    "Warning: truncated output (original token count: 10)\nTotal output lines: 21\n\na\nb\na\nb\na\n…4 tokens truncated…b\na\nb\na\nb\n",
  ],
  ["abc", 0, "Warning: truncated output (original token count: 1)\nTotal output lines: 1\n\n…1 tokens truncated…"],
  // Of the two units that may stay on each side, one would be half a character.
  [
    "a😀😀😀b",
    4,
    "Warning: truncated output (original token count: 7)\nTotal output lines: 1\n\na…5 tokens truncated…b",
  ],
])("%j with %i tokens", (original, limit, result) => {
  expect(truncateToolOutputText(original, limit)).toBe(result);
});

// The second cut reads the total and the line count from the first warning, and takes its start
// and end from the text around the old marker, so the notes never nest.
test("a text that is cut again still tells all that is missing, and from what it was cut", () => {
  const text = Array.from({ length: 9_000 }, (_, index) => `line ${index}`).join("\n");
  const once = truncateToolOutputText(text, 5_000);
  const twice = truncateToolOutputText(once, 1_000);
  const [, total, lines, head = "", removed, tail = ""] =
    /count: (\d+)\)\n.*: (\d+)\n\n(.*)…(\d+) tokens truncated…(.*)$/s.exec(twice) ?? [];
  expect([Number(total), lines]).toEqual([estimateTokenCount(text), "9000"]);
  expect(estimateTokenCount(head) + Number(removed) + estimateTokenCount(tail)).toBe(Number(total));
  // The warning and the marker come on top of the tokens kept, so the result may slightly exceed
  // its limit of 1,000.
  expect([text.startsWith(head), text.endsWith(tail), estimateTokenCount(twice) < 1_100]).toEqual([true, true, true]);
  expect([isCutFrom(twice, text), isCutFrom(twice, `Not ${text}`), isCutFrom(text, text)]).toEqual([
    true,
    false,
    false,
  ]);
});

test("a compacted history holds what the user said last, and the summary", () => {
  const long = "x".repeat(60_000);
  // Messages are visited from the newest back, so "newest" goes to the last one. The steering
  // message keeps its own id, which leaves the second id for the summary.
  const ids = ["newest", "summary"];
  const items = buildCompactedItems(
    [
      message("too old"),
      message("cut", { content: text(long), turnId: "1", kind: "steering" }),
      message("skill", { kind: "skill" }),
      message("answer", { role: "assistant" }),
      call("1"),
      output("1"),
      message("earlier summary", { kind: "compaction_summary" }),
      message("whole", { content: [...text(long), ...text("Attached file: a.txt")], turnId: "2" }),
    ],
    "All is well.",
    () => ids.shift()!,
  );
  expect(items).toMatchObject([
    { id: "cut", turnId: "1", kind: "steering" },
    { id: "newest", turnId: "2", kind: "user_input", content: text(`${long}\nAttached file: a.txt`) },
    { id: "summary", kind: "compaction_summary", content: text(`${COMPACTION_SUMMARY_PREFIX}\nAll is well.`) },
  ]);
  // The newest message costs 15,006 tokens, so 4,994 of the 20,000 remain for this one of 15,000.
  // That uses up the budget, and "too old" is dropped.
  expect(items[0]!.content).toEqual(
    text(truncateToolOutputText(long, 20_000 - estimateTokenCount(`${long}\nAttached file: a.txt`))),
  );
});
