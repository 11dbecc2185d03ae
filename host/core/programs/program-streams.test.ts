/*
 * Runs real Node child processes through the byte and text runners, and feeds `createOutputReader`
 * directly, to pin down what happens at stream edges. The process tests cover raw bytes, a size
 * limit, unread input and extra pipes; the reader tests cover text cut at awkward places.
 */
import { buffer } from "node:stream/consumers";
import { expect, test } from "vitest";
import { createOutputReader } from "./output-text.ts";
import { runProgram, runProgramForBytes } from "./run-program.ts";
import { startProgram } from "./start-program.ts";

const node = process.execPath;
const timeoutMs = 60_000;

test("bytes pass through a program unchanged", async () => {
  // These bytes aren't valid UTF-8, so decoding them on the way would change them. There are
  // exactly `maxBytes` of them, and a size equal to the limit is still kept.
  const input = Buffer.from([0xff, 0, 0xc3, 0x28]);
  const args = ["-e", "process.stdin.pipe(process.stdout)"];
  const outcome = await runProgramForBytes(node, args, { input, maxBytes: 4, timeoutMs });
  expect(outcome).toMatchObject({ stdout: input, exitCode: 0 });
});

test("endless binary output ends the program", async () => {
  const args = ["-e", "setInterval(() => process.stdout.write('x'.repeat(999)))"];
  // The third write brings the total to 2,997 bytes, past 2,000. The limit then ends the program,
  // not the timer, so `timedOut` stays false.
  const outcome = await runProgramForBytes(node, args, { maxBytes: 2_000, timeoutMs });
  expect(outcome).toMatchObject({ stdout: null, timedOut: false });
});

test("a program may leave its input unread", async () => {
  const outcome = await runProgram(node, ["-e", "process.exit(3)"], { input: new Uint8Array(4_000_000), timeoutMs });
  expect(outcome).toMatchObject({ exitCode: 3, startError: null });
});

test("extra pipes are the descriptors 3 and 4", async () => {
  const { pipes, closed } = startProgram(node, ["-e", "fs.writeSync(4, fs.readFileSync(3))"], { extraPipes: 2 });
  // Ending the pipe matters: `readFileSync(3)` returns only at the end of the file.
  pipes[0]!.end("ping");
  expect(String(await buffer(pipes[1]!))).toBe("ping");
  await closed;
});

test("a line that isn't UTF-8 is read in the system's encoding, wherever the pieces of the output begin", () => {
  const bytes = Buffer.concat([
    Buffer.from("目录\n"),
    Buffer.from("cfb5cdb3d5d2b2bbb5bd0a", "hex"),
    Buffer.from("ok 完成\nend"),
  ]);
  // Size 1 splits every multibyte character, while 100 delivers all 31 bytes at once. "end" has no
  // line break, so it arrives through `readRest`.
  for (const size of [1, 4, 5, 100]) {
    const { read, readRest } = createOutputReader(() => "gb18030");
    const pieces = Array.from({ length: Math.ceil(bytes.length / size) }, (_, index) =>
      read(bytes.subarray(index * size, (index + 1) * size)),
    );
    expect(pieces.join("") + readRest()).toBe("目录\n系统找不到\nok 完成\nend");
  }
});

test("a line too long to be held loses no character where it is cut", () => {
  const { read, readRest } = createOutputReader(() => "gb18030");
  const text = "完".repeat(50_000);
  const bytes = Buffer.from(text);
  // 70,000 bytes without a line break exceed the 65,536 that are held. Since each character takes
  // three bytes, the first read stops at 69,999 and keeps one byte for the next.
  expect(read(bytes.subarray(0, 70_000)) + read(bytes.subarray(70_000)) + readRest()).toBe(text);
});
