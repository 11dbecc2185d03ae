/*
 * Feeds made-up provider answers to the two transport readers and checks the answer they build,
 * what an observer hears meanwhile and the error that ends a bad one. Records become event lines
 * through `events`, those become the body of a `Response` through `streamed`, and the reader takes
 * that in place of a connection. The last group goes round the readers and hands bare JSON lines
 * to the reducers, which fill one accumulator, to put a bound on the processor time. The tests
 * share constants and builders; what a test changes, it makes for itself.
 */
import { expect, test } from "vitest";
import { processorMs } from "../../../../shared/processor-time.fixture.ts";
import { readOpenAICompatibleStream } from "../chat-transport.ts";
import { readOpenAIResponsesStream } from "../responses-transport.ts";
import { reduceOpenAIStreamDataLine } from "./chat-stream.ts";
import { reduceResponsesStreamDataLine } from "./responses-stream.ts";
import type { ProviderStreamObserver, ResponseProgress } from "./stream-observer.ts";
import { createOpenAIStreamAccumulator, type DataLineReducer } from "./streamed-answer.ts";

/**
 * Nothing keeps the controller, so this signal can never abort a read.
 */
const { signal } = new AbortController();

/** A body that arrives in the given chunks. */
function streamed(...chunks: (string | Uint8Array)[]): Response {
  // All chunks are queued before the first read, and the stream does not join them: the reader
  // meets the same breaks that the test chose.
  const start = (controller: ReadableStreamDefaultController<Uint8Array>) => {
    for (const chunk of chunks) controller.enqueue(Buffer.from(chunk));
    controller.close();
  };
  return new Response(new ReadableStream({ start }));
}

/**
 * JSON.stringify escapes line breaks inside strings, so a record stays on its one `data:` line.
 * The blank line after it ends the event.
 */
const events = (...records: object[]) => records.map((record) => `data: ${JSON.stringify(record)}\n\n`).join("");
/**
 * A finish reason that is not given is undefined, and JSON leaves it out.
 */
const chunk = (delta: object, finish_reason?: string) => ({ choices: [{ delta, finish_reason }] });

/** Notes all that an observer is told. */
function listen() {
  // Text, reasoning in brackets and tool pieces go into one list, so that the order between the
  // kinds is checked too.
  const heard: unknown[] = [];
  const progress: ResponseProgress[] = [];
  const observer: ProviderStreamObserver = {
    onTextDelta: (text) => heard.push(text),
    onReasoningDelta: (text) => heard.push(`(${text})`),
    onToolArgsDelta: (piece) => heard.push(piece),
    onResponseProgress: (event) => progress.push(event),
  };
  return { heard, progress, observer };
}

test("a chat answer is put together from chunks that break anywhere", async () => {
  // The line with broken JSON stands between good ones. It must be skipped without failing the
  // answer, and the `event:` line and the mixed line ends must leave no trace.
  const text = `event: x\r\n${events(chunk({ reasoning_content: "Hm" }), chunk({ content: "你好" }))}data: {broken\r\n`;
  // No line break follows `[DONE]`, so the reader has to take the rest of its buffer when the body
  // ends. The finish reason `done` below shows that it did.
  const bytes = Buffer.from(`${text}${events(chunk({ content: "!" })).replaceAll("\n", "\r\n")}data: [DONE]`);
  const { heard, progress, observer } = listen();
  // Cuts after every seventh byte. One falls at byte 112, after two of the three bytes of 好, so
  // decoding each chunk by itself would spoil the character.
  const chunks = Array.from({ length: Math.ceil(bytes.length / 7) }, (_, at) => bytes.subarray(at * 7, at * 7 + 7));
  const answer = await readOpenAICompatibleStream(streamed(...chunks), observer, signal);
  expect(answer).toEqual({ choices: [{ message: { content: "你好!" } }] });
  expect(heard).toEqual(["(Hm)", "你好", "!"]);
  // The three characters are 你好! as a string counts them. In bytes they would be 7, and the
  // reasoning is not counted.
  expect(progress).toEqual([
    { phase: "headers", format: "sse", status: 200 },
    { phase: "first_chunk", format: "sse" },
    { phase: "complete", format: "sse", finishReason: "done", outputCharacters: 3 },
  ]);
});

/**
 * Three different counts, so that a mix-up between them would show.
 */
const usage = { prompt_tokens: 1, completion_tokens: 2, total_tokens: 3 };

test.each([
  ["stop", "Hello", undefined],
  ["length", "Hello, world", "output_limit"],
  ["content_filter", "Hello, world", "content_filter"],
])("a chat with the finish reason %s gives %j", async (finishReason, content, earlyEnd) => {
  const { progress, observer } = listen();
  // Text follows the chunk that has the finish reason. After `stop` it is dropped and "Hello"
  // stays; after `length` or `content_filter` it is still added. The usage comes last, in a record
  // without choices, and must be read in all three cases.
  const response = streamed(
    events(chunk({ content: "Hello" }, finishReason), chunk({ content: ", world" }), { usage }),
  );
  const answer = await readOpenAICompatibleStream(response, observer, signal);
  const reported = { promptTokens: 1, completionTokens: 2, totalTokens: 3 };
  // toEqual treats an undefined member as absent, so the `stop` row fits whether or not `earlyEnd`
  // is set.
  expect(answer).toEqual({ usage: reported, earlyEnd, choices: [{ message: { content } }] });
  expect(progress.at(-1)).toMatchObject({ finishReason });
});

test("tool calls are ordered by their index", async () => {
  // `more` lands beside the function, not in it, since id and type belong to the call.
  const piece = (index: number | undefined, made: object, more?: object) => ({ index, function: made, ...more });
  const { heard, observer } = listen();
  // Call 1 begins before call 0 and goes on after it. Its pieces '{"x"' and ':1}' must still join
  // to '{"x":1}', which only the index makes possible.
  const response = streamed(
    events(
      chunk({ tool_calls: [piece(1, { name: "b", arguments: '{"x"' }, { id: "2", type: "custom" })] }),
      chunk({ tool_calls: [piece(0, { name: "a", arguments: "{}" }), piece(1, { arguments: ":1}" })] }),
      chunk({}, "tool_calls"),
    ),
  );
  const { choices } = await readOpenAICompatibleStream(response, observer, signal);
  // Call 0 came without an id and a type: the type becomes "function", the id stays undefined.
  expect(choices).toEqual([
    {
      message: {
        content: "",
        tool_calls: [
          { id: undefined, type: "function", function: { name: "a", arguments: "{}" } },
          { id: "2", type: "custom", function: { name: "b", arguments: '{"x":1}' } },
        ],
      },
    },
  ]);
  // The observer hears the pieces as they arrive, not by index. The last one had no name of its
  // own, so "b" comes from what was gathered before.
  expect(heard).toEqual([
    { index: 1, name: "b", argsDelta: '{"x"' },
    { index: 0, name: "a", argsDelta: "{}" },
    { index: 1, name: "b", argsDelta: ":1}" },
  ]);
});

test("an error inside a chat stream fails the answer, whatever came before it", async () => {
  const error = { code: "overloaded", message: "Try later." };
  // The error stands between good text and an orderly end, and neither may turn it into an answer.
  const response = streamed(events(chunk({ content: "Hel" }), { error }), "data: [DONE]\n");
  await expect(readOpenAICompatibleStream(response, undefined, signal)).rejects.toThrow(
    "Provider response failed: overloaded: Try later.",
  );
});

test("a page that is no answer is not taken for an empty one", async () => {
  const read = (text: string) => readOpenAICompatibleStream(streamed(text), undefined, signal);
  await expect(read("<html>Welcome</html>")).rejects.toMatchObject({ failure: { code: "web_page" } });
  await expect(read("Welcome")).rejects.toMatchObject({ failure: { code: "no_model_server" } });
  // A lone `[DONE]` is an event, so this empty answer is accepted: the two texts above fail for
  // having no event, not for having no content.
  expect(await read("data: [DONE]")).toEqual({ choices: [{ message: { content: "" } }] });
});

test("an observer that fails at a piece still gets the next one", async () => {
  const heard: string[] = [];
  // What the callback throws must neither reject the read nor stop later calls.
  const onTextDelta = (text: string) => {
    heard.push(text);
    throw new Error("The page is gone");
  };
  await readOpenAICompatibleStream(
    streamed(events(chunk({ content: "a" }), chunk({ content: "b" }, "stop"))),
    { onTextDelta },
    signal,
  );
  expect(heard).toEqual(["a", "b"]);
});

test("a server that does not stream is read too", async () => {
  const { progress, observer } = listen();
  const choices = [{ message: { content: "Hello" }, finish_reason: "stop" }];
  // The choices come back as the server gave them, finish reason included, while the usage gets
  // its new member names.
  expect(await readOpenAICompatibleStream(Response.json({ choices, usage }), observer, signal)).toEqual({
    choices,
    usage: { promptTokens: 1, completionTokens: 2, totalTokens: 3 },
  });
  expect(progress).toEqual([
    { phase: "headers", format: "json", status: 200 },
    { phase: "first_chunk", format: "json" },
    { phase: "complete", format: "json", finishReason: "stop", outputCharacters: 5 },
  ]);
  // Valid JSON with status 200 is still refused when it has no choices.
  await expect(readOpenAICompatibleStream(Response.json({ status: "busy" }), observer, signal)).rejects.toThrow(
    "Provider returned an invalid chat response.",
  );
});

test("a stream that goes silent ends with the caller's abort and lets its connection go", async () => {
  const caller = new AbortController();
  let isClosed = false;
  // Gives one chunk and never closes, so only the abort can end the read. `cancel` runs when the
  // reader gives the body up.
  const body = new ReadableStream<Uint8Array>({
    start: (controller) => controller.enqueue(Buffer.from(events(chunk({ content: "Hel" })))),
    cancel: () => {
      isClosed = true;
    },
  });
  // Aborting from the first delta makes sure that the read is under way. The reason given here is
  // the very error that the caller must get.
  const onTextDelta = () => caller.abort(new Error("Stopped by the person"));
  await expect(readOpenAICompatibleStream(new Response(body), { onTextDelta }, caller.signal)).rejects.toThrow(
    "Stopped by the person",
  );
  expect(isClosed).toBe(true);
});

/**
 * Has no call id and no arguments unless `more` adds them. Missing arguments are expected to come
 * out as "{}".
 */
const functionCall = (more: object) => ({ type: "function_call", name: "read", ...more });
const itemDone = (output_index: number, item: object) => ({ type: "response.output_item.done", output_index, item });
const textDelta = (delta: string) => ({ type: "response.output_text.delta", delta });
const message = (text: string) => ({ type: "message", content: [{ type: "output_text", text }] });
/**
 * The finished response repeats its items in full, which is how text or a call could be counted
 * twice.
 */
const completed = (...output: object[]) => ({ type: "response.completed", response: { status: "completed", output } });

/**
 * Without calls `false` is spread, which adds nothing: an answer of text alone must have no
 * `tool_calls`, not an empty list.
 */
const answered = (content: string, ...calls: [id: unknown, args: string][]) => ({
  choices: [
    {
      message: {
        content,
        ...(calls.length > 0 && {
          tool_calls: calls.map(([id, args]) => ({
            id,
            type: "function",
            function: { name: "read", arguments: args },
          })),
        }),
      },
    },
  ],
});

// A row holds a name, the events and the answer. The same item can be told as pieces, as a
// finished item and in the finished response, and must count once. Finished arguments replace the
// pieces: '{"a":' followed by '{"a":1}' gives the latter, not both joined. An incomplete response
// that names no reason counts as cut at the limit.
test.each([
  ["text that came in pieces is not added again", [textDelta("Hi"), completed(message("Hi"))], answered("Hi")],
  [
    "text that came only with its finished item",
    [itemDone(0, message("Hi")), completed(message("Hi"))],
    answered("Hi"),
  ],
  ["text that came only with the finished response", [completed(message(""), message("Hi"))], answered("Hi")],
  ["a call that came only at the end", [completed(functionCall({ call_id: "1" }))], answered("", ["1", "{}"])],
  [
    "a call whose finished arguments replace the pieces",
    [
      { type: "response.output_item.added", output_index: 4, item: functionCall({ call_id: "1", arguments: "" }) },
      { type: "response.function_call_arguments.delta", output_index: 4, delta: '{"a":' },
      itemDone(4, functionCall({ call_id: "1", arguments: '{"a":1}' })),
      completed(functionCall({ call_id: "1", arguments: '{"a":1}' })),
    ],
    answered("", ["1", '{"a":1}']),
  ],
  [
    "a call without an id, told twice",
    [itemDone(0, functionCall({ arguments: "{}" })), completed(functionCall({ arguments: "{}" }))],
    answered("", [expect.stringMatching(/^response-call-0-\w+/), "{}"]),
  ],
  [
    "reasoning, kept once",
    [
      itemDone(0, { type: "reasoning", encrypted_content: "r" }),
      textDelta("Hi"),
      completed({ type: "reasoning", encrypted_content: "r" }),
    ],
    { reasoning_items: ["r"], ...answered("Hi") },
  ],
  [
    "an answer that was cut at the token limit",
    [
      textDelta("Hi"),
      { type: "response.incomplete", response: { usage: { input_tokens: 1, output_tokens: 1, total_tokens: 2 } } },
    ],
    { ...answered("Hi"), earlyEnd: "output_limit" },
  ],
  [
    "an answer that a filter cut",
    [textDelta("Hi"), { type: "response.incomplete", response: { incomplete_details: { reason: "content_filter" } } }],
    { ...answered("Hi"), earlyEnd: "content_filter" },
  ],
])("a Responses stream gives %s", async (_, records, expected) => {
  expect(await readOpenAIResponsesStream(streamed(events(...records)), undefined, signal)).toEqual(expected);
});

// The failure is matched as a part of the message, so the first row may leave out its beginning.
test.each([
  [{ type: "response.failed", response: { error: { code: "full", message: "Later." } } }, "failed: full: Later."],
  [{ type: "error" }, "Provider response failed: error"],
  [completed(), "Provider returned an empty Responses result (finish: completed)."],
  [{ type: "response.created" }, "Provider returned an empty Responses result (finish: transport_eof)."],
])("a Responses stream fails at %j", async (record, failure) => {
  // `[DONE]` is no finish in this protocol: after `response.created` alone the end is still told
  // as `transport_eof`.
  const response = streamed(events(record), "data: [DONE]\n");
  await expect(readOpenAIResponsesStream(response, undefined, signal)).rejects.toThrow(failure);
});

test("a whole Responses answer must be complete", async () => {
  const whole = (body: object) => readOpenAIResponsesStream(Response.json(body), undefined, signal);
  expect(await whole({ status: "completed", output: [message("Hi")] })).toEqual(answered("Hi"));
  // In a stream an incomplete response gives an answer with an early end. Here the same status
  // fails even with text, and so does a completed body without output.
  for (const body of [{ status: "incomplete", output: [message("Hi")] }, { status: "completed" }]) {
    await expect(whole(body)).rejects.toThrow("Provider returned an incomplete Responses result.");
  }
});

/**
 * If each of 20,000 steps went through all earlier ones, that would be about 200 million visits.
 */
const many = 20_000;
const call = (index: number, made: object) => chunk({ tool_calls: [{ index, ...made }] });
/**
 * Holds 20,000 closing brackets inside the string and one that closes the object. Cut after each,
 * it makes 20,001 pieces of which only the last completes the JSON, so parsing anew at every
 * bracket would cost quadratic time.
 */
const code = JSON.stringify({ content: "{}\n".repeat(many) });

test.each<[string, DataLineReducer, object[], number]>([
  [
    "many calls",
    reduceOpenAIStreamDataLine,
    Array.from({ length: many }, (_, index) => [
      call(index, { id: `call-${index}`, function: { name: "read_file", arguments: "{" } }),
      call(index, { function: { arguments: "}" } }),
    ]).flat(),
    many,
  ],
  [
    "a long text with many closing brackets",
    reduceOpenAIStreamDataLine,
    [...code.matchAll(/[^}]*\}/g)].map(([piece]) => call(0, { function: { name: "write_file", arguments: piece } })),
    1,
  ],
  [
    "many calls of the other protocol",
    reduceResponsesStreamDataLine,
    Array.from({ length: many }, (_, output_index) => {
      // Each call is told its "{}" three times and must end with one: "{}{}" would not parse in
      // the last check.
      const item = { type: "function_call", call_id: `call-${output_index}`, name: "read_file", arguments: "{}" };
      return [
        { type: "response.output_item.added", output_index, item },
        { type: "response.function_call_arguments.delta", output_index, delta: "{}" },
        { type: "response.output_item.done", output_index, item },
      ];
    }).flat(),
    many,
  ],
])("%s: read in linear time", (_, reduce, pieces, calls) => {
  const answer = createOpenAIStreamAccumulator();
  // Made before the measurement, so that only the reducers are timed.
  const lines = pieces.map((piece) => JSON.stringify(piece));
  expect(processorMs(() => lines.map((line) => reduce(answer, line)))).toBeLessThan(3_000);
  expect(answer.toolCalls.length).toBe(calls);
  // JSON.parse throws at arguments that are cut or doubled, and an object it returns is truthy.
  expect([...answer.toolCalls].every(({ argsBuffer }) => JSON.parse(argsBuffer))).toBe(true);
});
